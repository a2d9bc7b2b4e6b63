#pragma once

#include <exception>

namespace vx::trevakin {

class Exception : public std::exception
{};
class IOException : public virtual Exception
{};
class FileException : public virtual Exception
{};

/// A table of weights that is missing, cut short or of another shape.
class FileReadException : public IOException, public FileException
{
public:
    const char* what() const noexcept override { return "a network's weight table cannot be read"; }
};

} // namespace vx::trevakin
