#pragma once

#include "Framework/Core/String.h"
#include "Framework/GDI/Font.h"

#include <cstdint>
#include <vector>

namespace vx {

class CEnfInStream;
class CEnfOutStream;

/// How texts look. Texts name their style by its index in the score's list.
struct tagETextStyle
{
    CString name;
    FontDescription font;
    uint32_t colour = 0; ///< 0x00BBGGRR
    uint32_t frame = 0;  ///< bit 0: framed; bits 1 and 2: 0 for an ellipse, else a rectangle
};

/// The text styles of a score, or of the library. A value. The first six always have the same use.
class CETextStyleMgr
{
public:
    enum StandardStyle
    {
        DefaultStyle,
        LyricStyle,
        TitleStyle,
        ComposerStyle,
        PartNameStyle,
        RehearsalStyle,
        FirstOwnStyle
    };

    CETextStyleMgr();

    std::vector<tagETextStyle> styles;

    /// The default style when there is none with this index.
    const tagETextStyle& GetStyle(int index) const;

    void ReadStyles(CEnfInStream& stream);
    void WriteStyles(CEnfOutStream& stream) const;
};

} // namespace vx
