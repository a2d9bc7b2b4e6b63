#pragma once

#include "ImageEditor/TiffStream.h"
#include "ImageEditor/ToolkitImage.h"

#include <optional>

namespace vx {

/// Reads a TIFF file page by page; the first is the current one after opening. Pages have 1 or 8 bits per sample and up
/// to four samples. Whatever the file calls black, ink is ink in the images: palettes and negatives become grey levels.
class TiffReader
{
public:
    explicit TiffReader(CFile& file) : file(file), stream(file, "r") {}
    bool IsOpen() const { return stream.IsOpen(); } ///< false when the file is no TIFF file

    // The current page
    bool GoToPage(int index); ///< counted from 0; false when there is no such page
    bool GoToNextPage();
    int GetCompression() const;                                   ///< its TIFF number
    bool CanReadPage() const { return FindLayout().has_value(); } ///< by its kind; the log tells why not

    /// Damaged rows are white; the image is empty when the page can't be read, or has lost most of its rows.
    ToolkitImage ReadPage();

private:
    /// How a page lies in the file.
    struct Layout
    {
        int width = 0, height = 0;
        int samples = 1;
        int planes = 1; ///< as many as samples when each stands in rows of its own
        int photometric = 0;
        PixelType type = PixelType::Unknown;

        bool IsBilevel() const { return type == PixelType::Bilevel; }
        int LineSize() const { return IsBilevel() ? (width + 7) / 8 : width * (samples / planes); }
    };

    std::optional<Layout> FindLayout() const;
    int ReadRows(const Layout& layout, ToolkitImage& image); ///< the number of good ones
    std::string PageName() const;

    CFile& file;
    TiffStream stream;
    int doubtfulRows = 0; ///< Of the last page: fax rows are read somehow, also when their codes make no sense.
};

} // namespace vx
