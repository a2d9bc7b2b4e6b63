#pragma once

#include "Framework/Core/Geometry.h"
#include "Framework/GDI/Bitmap.h"
#include "Score/PageImageList.h"

#include <QColor>
#include <QTimer>

#include <list>
#include <memory>

namespace vx {

class CScore;
class ImageFile;
class ScorePage;

bool HasPageImages(const CScore& score);
/// Returns the index of the part's page image on which most bars of the page were recognised. When pages are deleted,
/// the later ones get other numbers than their scans. Pages without such bars have the one with their number.
size_t FindIndexOfImage(const ScorePage& page);
const PageImage* FindPageImage(const ScorePage& page); ///< Returns null when the page was not scanned.

/// The scanned pages that a view has shown last, fitted into the size of the page there, but no larger than the scans
/// are. An edit of the score leaves them.
class PageImageCache
{
public:
    static constexpr QRgb PrintedInk = 0xFF000000;
    static constexpr QRgb FaintInk = 0xFF78B4FF; ///< Notation stands out from it.

    explicit PageImageCache(QRgb ink = PrintedInk);
    ~PageImageCache();

    /// Returns null for an image that cannot be read. The bitmap lasts until the next call.
    const CBitmap* Get(const PageImage& source, CSize size);
    void Clear();

private:
    struct Entry
    {
        PageImage source;
        CSize size;
        CBitmap bitmap; ///< Empty when the image could not be read.
    };

    void LoadScaled(Entry& entry);

    const QRgb ink;
    std::list<Entry> entries;        ///< The one that was asked for last comes first.
    std::unique_ptr<ImageFile> file; ///< The last one: it mostly has the next page too.
    QTimer idle;                     ///< closes it, so that the stick on which it lies can be taken out
};

} // namespace vx
