#pragma once

#include "Framework/IO/File.h"
#include "ImageEditor/ToolkitImage.h"

#include <functional>
#include <memory>

namespace vx {

class TiffReader;

// Files of page images: TIFF with any number of pages, BMP with one. In the images that are read a set bit is ink and
// grey goes from 0 black to 255 white, whatever the file calls black.

/// How a file stores its pages: the number of its TIFF compression, or BMP. A TIFF file that was read can have others.
enum ImageFileFormat : int
{
    TiffUncompressed = 1,
    TiffGroup4 = 4, ///< only for black and white pages
    TiffLzw = 5,
    TiffPackBits = 32773,
    BmpFormat = 1024 ///< a single page
};

/// Why no page came from a file.
enum ImageFileError : int
{
    ImageFileNotOpened = -1,
    ImageFilePageMissing = -2006,
    ImageFileNotReadable = -2010,
    ImageFileCompressedBmp = -2040,
};

// Reading: 0 or an ImageFileError
/// All pages, or none. When another page follows, it asks whether to go on, and tells how many it has.
int OpenImageFilePages(const CString& path, ImageList& pages, int& format,
                       const std::function<bool(int count)>& goesOn = nullptr);
int OpenImageFilePage(const CString& path, int index, ToolkitImage& page); ///< counted from 0
int GetImageFilePageCount(const CString& path, int& count);                ///< 0 pages when it fails

/// Stays open while its pages are read one by one, in any order.
class ImageFile
{
public:
    explicit ImageFile(const CString& path);
    ~ImageFile();
    ImageFile(const ImageFile&) = delete;
    ImageFile& operator=(const ImageFile&) = delete;

    const CString& GetPath() const { return path; }
    bool IsCurrent() const;                      ///< whether the path still leads to the file as it was opened
    int ReadPage(int index, ToolkitImage& page); ///< as OpenImageFilePage

private:
    const CString path;
    FileStatusRecord opened;
    CFile file;
    std::unique_ptr<TiffReader> tiff; ///< Null until a page has been read, and for a BMP file.
};

/// Called, on the reading thread, for a page (counted from 0) that was read although some of its rows are damaged and
/// have become white. The program sets it once, at its start, and tells the user.
inline void (*onRowsLost)(const CString& path, int pageIndex) = nullptr;
/// The same for the last page that is there, when the file should have more, as after half a copy.
inline void (*onPagesLost)(const CString& path, int lastPageIndex) = nullptr;

// Writing: 0 or an ImageResult. After a failure the old file is still there as it was. The format may also be one of
// the numbers by which the saving dialogs know the TIFF formats.
/// After a failure, `reason` is what the system says about it, if anything.
int WriteImageList(const CString& path, const ImageList& pages, int format, CString* reason = nullptr);
/// Writes one page to a new TIFF file, or adds it to the one that is there.
int WriteTiffImage(const CString& path, const ToolkitImage& page, int format, bool append);

} // namespace vx
