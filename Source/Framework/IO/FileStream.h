#pragma once

#include "Framework/Core/Exception.h"
#include "Framework/IO/File.h"
#include "Framework/Platform/ErrorCodes.h"

#include <QByteArray>

namespace vx {

/// The C library's stream behind a file, and the bytes it reads when the file is built into the program.
class CFile::Stream
{
public:
    explicit Stream(std::FILE* file, const QByteArray& contents = {}) : contents(contents), file(file) {}
    ~Stream() { Close(); }
    Stream(const Stream&) = delete;
    Stream& operator=(const Stream&) = delete;

    std::FILE* Get() const { return file; }

    /// False when the system did not take all that was written, now or earlier.
    bool Close()
    {
        std::FILE* closing = std::exchange(file, nullptr);
        return closing == nullptr || std::fclose(closing) == 0;
    }

    /// Throws for the call that has just failed.
    [[noreturn]] void Fail(const char* path)
    {
        const int32_t error = GetLastErrorCode();
        if (firstError == 0)
            firstError = error;
        ThrowFileException(error, path);
    }
    int32_t firstError = 0;

private:
    QByteArray contents;
    std::FILE* file;
};

} // namespace vx
