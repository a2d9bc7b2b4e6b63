#pragma once

#include <QString>

#include <stdexcept>
#include <vector>

namespace vx {

class CScoreDocument;

/// Ends the run with the message that the program would show.
struct Refusal : std::runtime_error
{
    explicit Refusal(const QString& message) : std::runtime_error(message.toStdString()) {}
};

/// A kind of file that scorecheck opens or writes. Both functions throw when they fail; either may be null.
struct Format
{
    const char* extensions; ///< In small letters, with blanks between them.
    void (*open)(CScoreDocument& emptyDocument, const QString& path);
    void (*write)(CScoreDocument& document, const QString& path);
};

const std::vector<Format>& GetFormats();

} // namespace vx
