#pragma once

#include <cstdint>

namespace vx {

/// The marks at a note, as they are found: the bits of CLocStem::marks.
namespace NoteMark {
enum : std::uint32_t
{
    None = 0,
    UpBow = 0x1,
    DownBow = 0x2,
    FermataAbove = 0x4,
    FermataBelow = 0x8,
    AccentAbove = 0x10,
    AccentBelow = 0x20,
    StrongAccentAbove = 0x40,
    StrongAccentBelow = 0x80,
    TenutoAbove = 0x100,
    TenutoBelow = 0x200,
    StaccatoAbove = 0x400,
    StaccatoBelow = 0x800,
    InvertedMordentAbove = 0x1000,
    InvertedMordentBelow = 0x2000,
    MordentAbove = 0x4000,
    MordentBelow = 0x8000,
    Turn = 0x10000, ///< above
    AfterLast = 0x20000
};

enum Trait
{
    IsBelow = 1,      ///< it stands below its note
    LikeLetters = 2,  ///< an A, a v, the dots of an i or an ü, a serif: it is no mark in a sung word
    LikeWholeNote = 4 ///< wide, round or hollow: it is erased before whole notes are looked for
};

/// What else on a page a mark looks like.
struct Likeness
{
    std::uint32_t mark;
    int traits;
    std::uint32_t stroke;    ///< the mark for which one of its strokes passes
    std::uint32_t fromBelow; ///< the mark that the next staff takes it for, if it looks like one above a note
};

/// A row for each mark. The staccato comes before the tenuto: its dot tells whose a portato between two staves is.
constexpr Likeness Likenesses[] = {
    {UpBow, LikeLetters, None, None},
    {DownBow, LikeLetters, None, None},
    {FermataAbove, 0, None, None},
    {FermataBelow, IsBelow | LikeLetters, None, None},
    {AccentAbove, LikeLetters, TenutoAbove, None},
    {AccentBelow, IsBelow | LikeLetters, TenutoBelow, AccentAbove},
    {StrongAccentAbove, LikeLetters, StaccatoAbove, None},
    {StrongAccentBelow, IsBelow | LikeLetters, StaccatoBelow, UpBow},
    {StaccatoAbove, LikeLetters, None, None},
    {StaccatoBelow, IsBelow | LikeLetters, None, StaccatoAbove},
    {TenutoAbove, LikeLetters, None, None},
    {TenutoBelow, IsBelow | LikeLetters, None, TenutoAbove},
    {InvertedMordentAbove, LikeWholeNote, None, None},
    {InvertedMordentBelow, IsBelow | LikeWholeNote, None, InvertedMordentAbove},
    {MordentAbove, LikeWholeNote, None, None},
    {MordentBelow, IsBelow | LikeWholeNote, None, MordentAbove},
    {Turn, 0, None, None},
};

constexpr std::uint32_t AllWith(int traits)
{
    std::uint32_t marks = None;
    for (const Likeness& row : Likenesses)
        marks |= (row.traits & traits) == traits ? row.mark : None;
    return marks;
}
static_assert(AllWith(0) == AfterLast - 1, "a mark has no row in Likenesses");
constexpr std::uint32_t AllBelow = AllWith(IsBelow), AllLikeLetters = AllWith(LikeLetters),
                        AllLikeWholeNotes = AllWith(LikeWholeNote);
} // namespace NoteMark

/// The number of the bit of one mark.
constexpr int MarkIndex(std::uint32_t mark) { return mark > 1 ? 1 + MarkIndex(mark >> 1) : 0; }

} // namespace vx
