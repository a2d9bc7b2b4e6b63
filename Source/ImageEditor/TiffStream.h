#pragma once

#include "Framework/IO/File.h"

#include <tiffio.h>

namespace vx {

/// Lets libtiff work on an open file, which must outlive the stream. Of libtiff's errors the first goes to the log:
/// one damaged page can bring thousands.
class TiffStream
{
public:
    /// The mode is libtiff's: "r", "w" or "a".
    TiffStream(CFile& file, const char* mode);
    ~TiffStream();
    TiffStream(const TiffStream&) = delete;
    TiffStream& operator=(const TiffStream&) = delete;

    bool IsOpen() const { return tiff != nullptr; } ///< false when the file is no TIFF file
    TIFF* Get() const { return tiff; }
    int CountComplaints() const { return complaints; } ///< libtiff's errors and warnings so far

private:
    struct Calls;

    CFile& file;
    TIFF* tiff = nullptr;
    bool hasReportedError = false;
    int complaints = 0;
};

} // namespace vx
