#pragma once

#include "Recognition/beams/BeamLine.h"
#include "Recognition/notes/NoteMarks.h"

#include <array>
#include <cstdint>

namespace vx {

/// The height of a head on its staff is a position code: 132 in the middle, and one more for each half space upwards.
constexpr int MiddlePosition = 132;
/// Of a step counted down from the top line of five.
constexpr int PositionOfStep(int step) { return 136 - step; }

/// The position of the middle of a rectangle.
int StaffPositionOf(const StaveParams& staff, const CRect& rect);

/// The accidentals of located heads. The score knows them by the same numbers.
namespace AccidentalCode {
enum : int
{
    None = -1,
    Natural = 8,
    Flat = 32,
    DoubleFlat = 48,
    Sharp = 128,
    DoubleSharp = 192,
};
}

/// A list that has its room in itself, so that a stem never allocates.
template <class Item, int Capacity>
class FixedList
{
public:
    int Count() const { return count; }
    bool IsFull() const { return count == Capacity; }
    Item* begin() { return items.data(); }
    Item* end() { return items.data() + count; }
    const Item* begin() const { return items.data(); }
    const Item* end() const { return items.data() + count; }
    Item& operator[](int index) { return items[index]; }
    const Item& operator[](int index) const { return items[index]; }

    bool Add(const Item& item) ///< false when it is full
    {
        if (IsFull())
            return false;
        items[count++] = item;
        return true;
    }
    bool IsEmpty() const { return count == 0; }
    template <class Test>
    bool RemoveIf(Test test) ///< whether any went
    {
        const int before = count;
        count = int(std::remove_if(begin(), end(), test) - begin());
        return count < before;
    }
    void Erase(Item* first, Item* last) { count = int(std::move(last, end(), first) - begin()); }
    void Clear() { count = 0; }

private:
    std::array<Item, Capacity> items{};
    int count = 0;
};

/// A place beside a stem where a head may be.
struct NoteSlot
{
    CRect rect;
    bool rightOfStem = false;
    int position = 0;
};

/// A located head, with what stands before and behind it.
struct CLocNote
{
    static CLocNote In(const NoteSlot& slot, bool filled);

    CRect headRect;
    int position = 0;
    bool leftOfStem = false;
    bool filled = false;
    bool isDiamond = false;
    double score = 0; ///< the higher wins among heads at one position

    int accidental = AccidentalCode::None;
    CRect accRect;
    int dots = 0;
    CRect dotsRect;
    int staffShift = 0; ///< -1 or +1 when it belongs to the staff above or below, into which its stem reaches

    /// Whether both stand on one stem, as C and C sharp do, and neither is a part of something beside it.
    bool IsUnisonWith(const CLocNote& other) const;
    bool HasAccidental() const { return accidental != AccidentalCode::None; }
    void ClearAccidental() { accidental = AccidentalCode::None, accRect = {}; }
};

/// The beams at one end of a stem.
struct StemEnd
{
    enum Side
    {
        Left,
        Right
    };

    std::array<int, 2> beams{};     ///< the lines that leave it to the left and to the right
    int beamY = 0;                  ///< where the outermost one meets the stem
    std::array<int, 2> lastBeamY{}; ///< and the innermost ones
    int beamThickness = 0;          ///< negative at the lower end
    int strokeEnd = 0;              ///< the row where the stem ended before it was fitted to the beam
    double slope = 0;

    int LineCount() const { return std::max(beams[Left], beams[Right]); }
    bool HasBeams() const { return LineCount() > 0; }
};

/// The rectangles of a note's marks, by that number. Each holds the whole sign: later passes erase it there,
/// and tell the wedge of a very short note from a dot by its height (IsWedge).
using MarkRects = std::array<CRect, MarkIndex(NoteMark::AfterLast)>;

/// A located stem with its heads and all that hangs on them; or heads without a stem. Its staff's StaffLocData owns it.
struct CLocStem
{
    static constexpr int MostNotes = 16, MostSlots = 96, MarkKinds = MarkIndex(NoteMark::AfterLast);
    enum End
    {
        Upper,
        Lower
    };

    static CLocStem At(const CRect& stroke);

    End FreeEnd() const { return pointsDown ? Lower : Upper; }
    bool HasBeams() const { return ends[Upper].HasBeams() || ends[Lower].HasBeams(); }
    /// As in the score: 1 a breve, 2 a whole note, 3 a half, 4 a quarter, and one more for each beam at that end, or
    /// flag.
    int DurationCode(End end) const;

    // Its heads. An index outside them throws CLocExc_BadNumNote.
    CLocNote& NoteAt(int index);
    void AddNote(const CLocNote& note);                    ///< throws CLocExc_NoEmptyNote when there is no room
    void AddStemlessNote(int position, const CRect& head); ///< the same
    void RemoveNoteAt(int index);
    void RemoveNotesByFill(bool keepFilled);
    bool HasPosition(int position) const;
    int FilledNotes() const;
    int LeftNotes() const;
    int RightNotes() const { return notes.Count() - LeftNotes(); }
    /// Their indices from the top down; of two at one position, the right one first.
    FixedList<int, MostNotes> OrderedNotes() const;

    // What follows from the heads
    void UpdateNoteRects();
    void UpdateBoundRect(); ///< and those of the notes
    void UpdateDirection();
    void UpdateDots();

    bool valid = false;   ///< it has been localised
    bool shared = false;  ///< it reaches into a neighbouring staff, which has a copy
    bool probe = false;   ///< it is localised only as a test, which must leave no trace
    bool emitted = false; ///< it is in the score
    bool stemless = false;
    bool isBreve = false; ///< it is stemless, between two strokes
    bool pointsDown = false;
    bool filledHeads = true; ///< at least one is filled

    CRect stemRect;
    CRect notesRect;
    CRect notesAccRect; ///< with the accidentals
    CRect boundRect;    ///< with dots, marks and flags too

    std::array<StemEnd, 2> ends{};
    std::array<BeamLine, 2> segments{}; ///< the beam or flag traced from each end
    FixedList<NoteSlot, MostSlots> noteSlots;
    FixedList<NoteSlot, MostSlots> candidates; ///< solid patches beside it, which the network has yet to see
    FixedList<CLocNote, MostNotes> notes;

    int ledgerCount = 0;
    CRect ledgerRect;
    int dots = 0;
    int dotsRight = 0;
    int flags = 0;
    CRect flagRect;
    int tremoloStrokes = 0;
    CRect tremoloRect;
    std::uint32_t marks = 0; ///< NoteMark bits
    MarkRects markRects{};
};

} // namespace vx
