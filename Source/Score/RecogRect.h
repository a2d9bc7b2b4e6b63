#pragma once

#include "Framework/Core/Geometry.h"

namespace vx {

class CEnfInStream;
class CEnfOutStream;

/// Where something was recognised: a rectangle on one of the part's page images.
struct RecogRect
{
    static constexpr int32_t NoPage = -1;

    CRect rect;
    int32_t page = NoPage; ///< The index of the page image.

    bool IsRecognized() const { return page != NoPage; }
    bool HasPlace() const { return IsRecognized() && !rect.IsEmpty(); } ///< Templates name a page without one.
    void Unite(const RecogRect& other);                                 ///< Keeps its own page, if it has one.

    void Read(CEnfInStream& stream);
    void Write(CEnfOutStream& stream) const;
};

constexpr bool operator==(const RecogRect& a, const RecogRect& b) { return a.rect == b.rect && a.page == b.page; }
constexpr bool operator!=(const RecogRect& a, const RecogRect& b) { return !(a == b); }

} // namespace vx
