/*
 * Holds the text styles of a score as one list, addressed by index: the standard styles stand at
 * fixed places in front, and the user's own follow from FirstOwnStyle on. SetDefaults renews the
 * front part, ReadStyles and WriteStyles exchange the list with a score's stream. To take over
 * text from another score, MergeStyles finds or adds its styles here and returns a table of new
 * indices, which FindNewStyle then applies to a single index.
 */
#include "Score/Layout/ETextStyleMgr.h"

#include "Framework/IO/EnfInStream.h"
#include "Framework/IO/EnfOutStream.h"

#include <QObject>

#include <algorithm>
#include <tuple>

namespace vx {

namespace {

constexpr uint16_t FirstVersionWithRehearsalStyle = 586;
// The numbers in ReadStyle alone take 5 * 4 + 8 + 2 * 4 = 36 bytes, and two strings come on top.
// ReadStyles uses this to refuse a count that the stream cannot hold.
constexpr size_t SmallestStyle = 40; // bytes in a file

constexpr int32_t Bold = 700;

struct StandardLook
{
    const char* name; ///< the blank in front puts it at the head of sorted lists
    int32_t height;
    int32_t weight;
    bool italic;
    uint8_t characterSet;
    uint32_t colour;
    uint32_t frame;
};

// The order is that of the style indices, as MakeStandardStyle looks up its row by index. Names
// are only marked for translation here and translated when a style is made.
constexpr StandardLook StandardLooks[CETextStyleMgr::FirstOwnStyle] = {
    {QT_TRANSLATE_NOOP("QObject", "Default"), -16, 0, false, 1, 0, 0},
    {QT_TRANSLATE_NOOP("QObject", "Lyric"), -13, 0, false, 1, 0xFF0000, 0},
    {QT_TRANSLATE_NOOP("QObject", " Title"), -32, Bold, true, 1, 0, 0},
    {QT_TRANSLATE_NOOP("QObject", " Composer"), -18, Bold, true, 1, 0, 0},
    {QT_TRANSLATE_NOOP("QObject", " Part names"), -12, Bold, true, 1, 0, 0},
    {QT_TRANSLATE_NOOP("QObject", " Rehearsal Marks"), -16, Bold, false, 0, 0, 1},
};

tagETextStyle MakeStandardStyle(int index)
{
    const StandardLook& look = StandardLooks[index];
    tagETextStyle style;
    style.name = QObject::tr(look.name);
    style.font.height = look.height;
    style.font.weight = look.weight;
    style.font.italic = look.italic;
    style.font.characterSet = look.characterSet;
    style.font.SetFaceName("Times New Roman");
    style.colour = look.colour;
    style.frame = look.frame;
    return style;
}

// WriteStyle has the same fields in the same order; a change to one of them needs the same change
// in the other.
void ReadStyle(CEnfInStream& stream, tagETextStyle& style)
{
    FontDescription& font = style.font;
    style.name = stream.ReadString();
    for (int32_t* number : {&font.height, &font.width, &font.escapement, &font.orientation, &font.weight})
        *number = stream.Read<int32_t>();
    for (uint8_t* number : {&font.italic, &font.underline, &font.strikeOut, &font.characterSet, &font.outPrecision,
                            &font.clipPrecision, &font.quality, &font.pitchAndFamily})
        *number = stream.Read<uint8_t>();
    stream.ReadStringToBuffer(font.faceName, sizeof font.faceName);
    style.colour = stream.Read<uint32_t>();
    style.frame = stream.Read<uint32_t>();
}

void WriteStyle(CEnfOutStream& stream, const tagETextStyle& style)
{
    const FontDescription& font = style.font;
    stream.WriteString(style.name);
    for (const int32_t number : {font.height, font.width, font.escapement, font.orientation, font.weight})
        stream.Write<int32_t>(number);
    for (const uint8_t number : {font.italic, font.underline, font.strikeOut, font.characterSet, font.outPrecision,
                                 font.clipPrecision, font.quality, font.pitchAndFamily})
        stream.Write<uint8_t>(number);
    stream.WriteString(font.faceName);
    stream.Write<uint32_t>(style.colour);
    stream.Write<uint32_t>(style.frame);
}

} // namespace

// Weight, strike-out, character set and some other numbers of the font are not compared, so a bold
// and a light style can be equal. FindOrAddStyle therefore looks at the weight itself.
bool operator==(const tagETextStyle& a, const tagETextStyle& b)
{
    const auto looks = [](const tagETextStyle& style) {
        return std::make_tuple(style.colour, style.frame, style.font.height, style.font.width, style.font.italic,
                               style.font.underline, std::string_view(style.font.faceName));
    };
    return looks(a) == looks(b) && a.name == b.name;
}

void CETextStyleMgr::SetDefaults()
{
    // The list only grows here, so own styles behind the standard ones are kept.
    if (styles.size() < FirstOwnStyle)
        styles.resize(FirstOwnStyle);
    for (int i = 0; i < FirstOwnStyle; ++i)
        styles[i] = MakeStandardStyle(i);
}

// An index out of range gives the default style, and an empty list a plain one, so callers need no
// check. The reference may become invalid when a style is added.
const tagETextStyle& CETextStyleMgr::GetStyle(int index) const
{
    static const tagETextStyle plain;
    if (styles.empty())
        return plain;
    return styles[index >= 0 && static_cast<size_t>(index) < styles.size() ? index : DefaultStyle];
}

int CETextStyleMgr::FindEqualStyle(const tagETextStyle& style) const
{
    const auto found = std::find(styles.begin(), styles.end(), style);
    return found == styles.end() ? -1 : static_cast<int>(found - styles.begin());
}

// An own style counts as the title or composer style if it has the same name. An empty name
// matches neither, and -1 means no heading.
int CETextStyleMgr::FindStyleOfHeadings(int index) const
{
    for (const int standard : {TitleStyle, ComposerStyle}) {
        if (index == standard || (index >= FirstOwnStyle && !GetStyle(index).name.IsEmpty() &&
                                  GetStyle(index).name == GetStyle(standard).name))
            return standard;
    }
    return -1;
}

int CETextStyleMgr::FindOrAddStyle(const CETextStyleMgr& other, int index)
{
    constexpr int32_t Bold = 700;
    const tagETextStyle& style = other.GetStyle(index);
    const auto found = std::find_if(styles.begin(), styles.end(), [&](const tagETextStyle& own) {
        // Only the two sides of 700 are told apart: weights of 400 and 500 match, 600 and 700 do
        // not. For a standard style of the other list the weight is ignored.
        const bool areBothBold = (own.font.weight >= Bold) == (style.font.weight >= Bold);
        return own == style && (areBothBold || index < FirstOwnStyle); // The others are those of the score.
    });
    if (found != styles.end())
        return static_cast<int>(found - styles.begin());
    // Copied before the list grows, as the style may lie in this very list when other is this
    // manager.
    styles.push_back(tagETextStyle(style));
    return static_cast<int>(styles.size()) - 1;
}

std::vector<int> CETextStyleMgr::MergeStyles(const CETextStyleMgr& other)
{
    // Entry i is the place here of style i there. Equal styles of the other list may share one
    // place.
    std::vector<int> places(other.styles.size());
    for (size_t i = 0; i < places.size(); ++i)
        places[i] = FindOrAddStyle(other, static_cast<int>(i));
    return places;
}

int CETextStyleMgr::FindRecognitionStyle(int height, bool italic) const
{
    // Starts behind the standard styles, so none of them is returned. Heights are stored negative:
    // 14 looks for -14.
    for (size_t i = FirstOwnStyle; i < styles.size(); ++i) {
        if (styles[i].font.height == -height && (styles[i].font.italic != 0) == italic)
            return static_cast<int>(i);
    }
    return -1;
}

// Adds without looking for an equal one, so FindRecognitionStyle has to be asked first if doubles
// are unwanted.
int CETextStyleMgr::AddRecognitionStyle(int height, bool italic)
{
    tagETextStyle style = GetStyle(DefaultStyle);
    style.name = QObject::tr("Recognition %1").arg(height);
    style.font.height = -height;
    style.font.italic = italic;
    styles.push_back(style);
    return static_cast<int>(styles.size()) - 1;
}

void CETextStyleMgr::ReadStyles(CEnfInStream& stream)
{
    const uint32_t count = stream.Read<uint32_t>();
    // Checked before resize, so a wrong count neither reserves a huge list nor changes the styles
    // already there.
    if (!stream.CanHold(count, SmallestStyle))
        return;
    styles.resize(count);
    for (tagETextStyle& style : styles)
        ReadStyle(stream, style);
    // Older files lack the rehearsal style. It is put in at its fixed index, and the styles from
    // there on move up by one. A shorter list is filled up first, because insert needs a place
    // within the list or at its end.
    if (stream.GetVersion() < FirstVersionWithRehearsalStyle) {
        if (styles.size() < RehearsalStyle)
            styles.resize(RehearsalStyle);
        styles.insert(styles.begin() + RehearsalStyle, MakeStandardStyle(RehearsalStyle));
    }
}

void CETextStyleMgr::WriteStyles(CEnfOutStream& stream) const
{
    stream.Write<uint32_t>(static_cast<uint32_t>(styles.size()));
    for (const tagETextStyle& style : styles)
        WriteStyle(stream, style);
}

int32_t FindNewStyle(int32_t former, const std::vector<int>& newIndices)
{
    // A negative index becomes a huge unsigned one and so fails the range test. With {0, 1, 7}, 2
    // becomes 7, while -1 and 3 become the default style.
    const auto old = static_cast<size_t>(former);
    return std::max<int32_t>(old < newIndices.size() ? newIndices[old] : -1, CETextStyleMgr::DefaultStyle);
}

} // namespace vx
