/*
 * Connects libtiff to a CFile through callbacks. The constructor hands over the stream itself as
 * the handle for file access and as the data of the error handlers, so each callback finds its
 * file and counters through that pointer, and the object must stay where it is while the TIFF is
 * open. Failures of the file reach libtiff as return values; libtiff's own errors and warnings add
 * to complaints, which a caller can compare before and after a step.
 */
#include "ImageEditor/TiffStream.h"

#include "Framework/Core/Exception.h"
#include "Framework/Platform/Log.h"

#include <cstdarg>
#include <cstdio>

namespace vx {
namespace {

// As large as the largest image: whatever asks for more is a damaged file.
constexpr tmsize_t MaxAllocation = tmsize_t(1) << 30;

} // namespace

/// What libtiff calls. No exception may pass through it.
struct TiffStream::Calls
{
    // Turns a thrown CException into the value that stands for failure: -1 when reading, writing
    // or seeking, 0 for the size.
    template <class Result, class Action>
    static Result Try(Result failure, Action action)
    {
        try {
            return action();
        }
        catch (CException* exception) {
            exception->Discard();
            return failure;
        }
    }

    // A stream must be placed anew between reading and writing.
    static tmsize_t Read(thandle_t handle, void* buffer, tmsize_t size)
    {
        CFile& file = static_cast<TiffStream*>(handle)->file;
        return Try(tmsize_t(-1), [&] {
            file.Seek(0, CFile::Current);
            return tmsize_t(file.Read(buffer, size_t(size)));
        });
    }

    static tmsize_t Write(thandle_t handle, void* buffer, tmsize_t size)
    {
        CFile& file = static_cast<TiffStream*>(handle)->file;
        return Try(tmsize_t(-1), [&] {
            file.Seek(0, CFile::Current);
            return tmsize_t(file.Write(buffer, size_t(size)));
        });
    }

    static toff_t Seek(thandle_t handle, toff_t offset, int whence)
    {
        CFile& file = static_cast<TiffStream*>(handle)->file;
        return Try(toff_t(-1), [&] {
            // libtiff passes a step backwards as a large unsigned offset; the cast makes it
            // negative again.
            file.Seek(int64_t(offset), whence == SEEK_SET   ? CFile::Begin
                                       : whence == SEEK_END ? CFile::End
                                                            : CFile::Current);
            return toff_t(file.Position());
        });
    }

    static toff_t Size(thandle_t handle)
    {
        CFile& file = static_cast<TiffStream*>(handle)->file;
        return Try(toff_t(0), [&] { return toff_t(file.Length()); });
    }

    // The file belongs to the caller and stays open when libtiff closes its side.
    static int Close(thandle_t) { return 0; }

    static int ReportError(TIFF*, void* data, const char* module, const char* format, va_list arguments)
    {
        auto* stream = static_cast<TiffStream*>(data);
        ++stream->complaints;
        // The flag is set and tested in one go, so later errors are counted but not logged. Longer
        // texts are cut to 499 characters.
        if (!std::exchange(stream->hasReportedError, true)) {
            char text[500];
            std::vsnprintf(text, sizeof text, format, arguments);
            VX_LOG(Warning) << stream->file.FullPath() << ": " << module << ": " << text;
        }
        // Anything but 0 tells libtiff that the message is dealt with, which keeps its global
        // handler from printing it too.
        return 1;
    }

    static int CountWarning(TIFF*, void* data, const char*, const char*, va_list)
    {
        ++static_cast<TiffStream*>(data)->complaints;
        return 1;
    }
};

TiffStream::TiffStream(CFile& file, const char* mode) : file(file)
{
    file.Seek(0, CFile::Begin);
    TIFFOpenOptions* options = TIFFOpenOptionsAlloc();
    TIFFOpenOptionsSetMaxSingleMemAlloc(options, MaxAllocation);
    TIFFOpenOptionsSetErrorHandlerExtR(options, Calls::ReportError, this);
    TIFFOpenOptionsSetWarningHandlerExtR(options, Calls::CountWarning, this);
    // Without functions for mapping, libtiff gets the contents through Read. It copies the
    // options, so they can be freed at once, also when opening fails and tiff is null.
    tiff = TIFFClientOpenExt(file.FullPath(), mode, this, Calls::Read, Calls::Write, Calls::Seek, Calls::Close,
                             Calls::Size, nullptr, nullptr, options);
    TIFFOpenOptionsFree(options);
}

TiffStream::~TiffStream()
{
    // Closing may still write what is pending through the callbacks, which is why the file has to
    // be open until then.
    if (tiff != nullptr)
        TIFFClose(tiff);
}

} // namespace vx
