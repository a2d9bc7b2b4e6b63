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
    static constexpr uint32_t Framed = 1;
    static constexpr uint32_t FrameShape = 6; ///< These bits are 0 for an ellipse.
    static constexpr uint32_t Rectangle = 2;

    CString name;
    FontDescription font;
    uint32_t colour = 0; ///< 0x00BBGGRR
    uint32_t frame = 0;  ///< Bit 0 frames the text: in an ellipse when bits 1 and 2 are 0, else in a rectangle.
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

    /// Resets the standard styles, named in the user's language. The styles behind them stay.
    void SetDefaults();

    /// Returns the default style when there is none with this index.
    const tagETextStyle& GetStyle(int index) const;
    int FindEqualStyle(const tagETextStyle& style) const; ///< Returns -1 when there is none.
    /// Returns TitleStyle or ComposerStyle for a style of such headings, also for one that they have brought from
    /// another score, and else -1.
    int FindStyleOfHeadings(int index) const;
    /// Headings stay as large when the music gets another size.
    bool IsOfHeadings(int index) const { return FindStyleOfHeadings(index) >= 0; }

    // Texts from another score keep their looks.
    int FindOrAddStyle(const CETextStyleMgr& other, int index);
    /// Returns for each of the other's styles its index here.
    std::vector<int> MergeStyles(const CETextStyleMgr& other);

    // Styles of texts that were read from a page, by the height of their letters
    int FindRecognitionStyle(int height, bool italic) const; ///< Returns -1 when there is none.
    int AddRecognitionStyle(int height, bool italic);

    void ReadStyles(CEnfInStream& stream);
    void WriteStyles(CEnfOutStream& stream) const;
};

/// For styles that have been put in another order, or deleted: returns the index that a text has now. The list has it
/// by the former one, or -1.
int32_t FindNewStyle(int32_t former, const std::vector<int>& newIndices);

} // namespace vx
