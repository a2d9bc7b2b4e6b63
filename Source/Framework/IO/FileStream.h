#pragma once

#include "Framework/IO/File.h"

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

    int32_t writeError = 0; ///< Of the first write that failed; 0 when none has.

private:
    QByteArray contents;
    std::FILE* file;
};

} // namespace vx
