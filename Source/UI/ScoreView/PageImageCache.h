#pragma once

#include "Framework/Core/Geometry.h"
#include "Framework/GDI/Bitmap.h"
#include "Score/PageImageList.h"

#include <list>

namespace vx {

class CScore;
class ScorePage;

bool HasPageImages(const CScore& score);
const PageImage* FindPageImage(const ScorePage& page); ///< Returns null when the page was not scanned.

/// The scanned pages that a view has shown last, at the size that they have there. An edit of the score leaves them.
class PageImageCache
{
public:
    /// Returns null for an image that cannot be read. The bitmap lasts until the next call.
    const CBitmap* Get(const PageImage& source, CSize size);
    void Clear() { entries.clear(); }

private:
    struct Entry
    {
        PageImage source;
        CSize size;
        CBitmap bitmap; ///< Empty when the image could not be read.
    };

    std::list<Entry> entries; ///< The one that was asked for last comes first.
};

} // namespace vx
