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

/// Whether texts look the same to the user, who also sees the name. Weight and strike-out do not count.
bool operator==(const tagETextStyle& a, const tagETextStyle& b);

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

    CETextStyleMgr() { SetDefaults(); }

    std::vector<tagETextStyle> styles;

    /// The standard styles, named in the user's language; styles behind them stay.
    void SetDefaults();

    /// The default style when there is none with this index.
    const tagETextStyle& GetStyle(int index) const;
    int FindEqualStyle(const tagETextStyle& style) const; ///< -1 when there is none

    // Texts from another score keep their looks.
    int FindOrAddStyle(const CETextStyleMgr& other, int index);
    std::vector<int> MergeStyles(const CETextStyleMgr& other); ///< for each of its styles, the index here

    // Styles of texts that were read from a page, by the height of their letters
    int FindRecognitionStyle(int height, bool italic) const; ///< -1 when there is none
    int AddRecognitionStyle(int height, bool italic);

    void ReadStyles(CEnfInStream& stream);
    void WriteStyles(CEnfOutStream& stream) const;
};

} // namespace vx
