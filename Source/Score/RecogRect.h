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
    int32_t page = NoPage; ///< counted from 0

    bool IsRecognized() const { return page != NoPage; }
    void Unite(const RecogRect& other); ///< the page stays, unless there was none

    void Read(CEnfInStream& stream);
    void Write(CEnfOutStream& stream) const;
};

constexpr bool operator==(const RecogRect& a, const RecogRect& b) { return a.rect == b.rect && a.page == b.page; }
constexpr bool operator!=(const RecogRect& a, const RecogRect& b) { return !(a == b); }

} // namespace vx
