// Clefs, key signatures and time signatures on the page: how much room they take, and how they are drawn, hit and
// dragged.

#include "MIDI/NoteNames.h"
#include "Score/Chunks/EditMode.h"
#include "Score/Chunks/Signs/ClefKinds.h"
#include "Score/Chunks/Signs/KeySignatureChunk.h"
#include "Score/Chunks/Signs/TimeSignatureChunk.h"
#include "Score/Drawing/ScoreDrawContext.h"
#include "Score/Drawing/StaffSymbols.h"
#include "Score/Drawing/TablatureRhythm.h"
#include "Score/Layout/HitItem.h"
#include "Score/Layout/PaintItem.h"
#include "Score/Layout/StaffLine.h"
#include "Score/Measure.h"
#include "Score/Staff.h"

#include <algorithm>

namespace vx {

namespace {

// The hit items of all cover the staff.
constexpr int32_t BelowStaff = HeightAt(-1);
// Position 4 is the middle line, so -1 and 9 reach one step past the outer lines of a five-line
// staff.
constexpr int32_t AboveStaff = HeightAt(9);

/// Each string's note, without its octave, on its line.
void DrawTuning(ScoreDrawContext& context, const CClefChunk& clef, int x)
{
    const CMeasure& measure = *clef.GetMeasure();
    // Strings are numbered from the bottom line upward and lines lie two positions apart, so
    // string 3 is written 6 above the bottom line.
    for (int string = 0; string < measure.GetLineCount(); ++string) {
        // Whatever follows the first dash is cut off; a name without a dash stays whole.
        const QString name = MidiNoteName(clef.GetStringPitch(string)).ToQString().section(u'-', 0, 0);
        DrawOutlinedText(context, x, measure.GetBottomLinePosition() + 2 * string, name);
    }
}

/// The note positions of a key's accidentals, from one of them up to before another.
std::vector<int> AccidentalPositions(CClefChunk::Kind clef, CKeySignatureChunk::Kind kind, int first, int end)
{
    const std::array<int8_t, 7>& steps = CClefChunk::GetKeySignaturePositions(clef, kind == CKeySignatureChunk::Flats);
    std::vector<int> positions;
    // The table holds seven steps, so a larger end is cut to seven, and a first at or past the end
    // gives an empty list. A negative first must not be passed, since it would become a huge
    // index.
    for (int index = first; index < std::min(end, int(steps.size())); ++index)
        positions.push_back(NotePositionAt(steps[size_t(index)]));
    return positions;
}

/// What clefs and keys answer alike: the first and the last of the commands are those that make them.
bool TakesTool(const ToolQuery& tool, bool isOwnCommand)
{
    // Insert needs a command of the sign's own kind, while Delete also accepts command 0, which
    // names no particular sign.
    return tool.picks || tool.HasAny(editmode::Select) || tool.TogglesHidden() ||
           (tool.HasAny(editmode::Insert) && isOwnCommand) ||
           (tool.HasAny(editmode::Delete) && (isOwnCommand || tool.command == 0));
}

} // namespace

// Clefs

int32_t CClefChunk::CheckPosition(int32_t wanted) const
{
    // It never gives way to the other side: beyond a note it would change how that reads.
    const CMeasure& measure = *GetMeasure();
    const int32_t clearance = measure.GetLayoutClearance();
    // A quarter more than the layout's clearance: 40 gives a margin of 50.
    const int32_t margin = clearance + clearance / 4;
    for (const RecordTag obstacle : {tags::VerticalEvent, tags::Clef}) {
        const CMeasureChunk* next = measure.FindNextChunkByTag(this, obstacle);
        // The clef stops a margin short of its neighbour, but is not pushed back behind where it
        // stands. At 100 with 300 wanted, a note at 200 and a margin of 50 give 150; a note at 120
        // would give 70, which is raised to 100. The strict comparison also keeps the bounds of
        // std::clamp in order. The second pass starts from the result of the first, so the nearer
        // obstacle decides.
        if (wanted > GetPosition() && next != nullptr)
            wanted = std::clamp(next->GetPosition() - margin, GetPosition(), wanted);
        const CMeasureChunk* previous = measure.FindPrevChunkByTag(this, obstacle);
        if (wanted < GetPosition() && previous != nullptr)
            wanted = std::clamp(previous->GetPosition() + margin, wanted, GetPosition());
    }
    return wanted;
}

int32_t CClefChunk::GetTopPosition() const
{
    const ClefKind& looks = GetClefKind(kind);
    return NotePositionAt(looks.line + looks.above);
}

int32_t CClefChunk::GetBottomPosition() const
{
    const ClefKind& looks = GetClefKind(kind);
    return NotePositionAt(looks.line - looks.below);
}

void CClefChunk::AddHandleRects(HitItemList& items, int32_t x, int32_t unit, uint32_t flags)
{
    const bool opensLine = (flags & HitItem::AtLineStart) != 0;
    // Without this return, the clef at the very start of the line would get two items and be drawn
    // twice.
    if (!opensLine && GetPosition() == 0 && (flags & HitItem::InFirstMeasure) != 0)
        return; // it has the item that opens the line
    if (!opensLine)
        x += GetLinearX();
    // The left edge is also the anchor, from which Draw and AddDisplayItems place the sign and its
    // handle.
    items.Add(*this, x, BelowStaff, x + GetWidth(unit, !opensLine), AboveStaff, x, flags);
}

void CClefChunk::Draw(ScoreDrawContext& context, const HitItem& item, uint32_t drawFlags, bool) const
{
    const ChunkColour colour(context, drawFlags);
    const ClefKind& looks = GetClefKind(kind);
    // A tablature clef with known strings shows their tuning in place of its glyph; without
    // pitches it falls back to the glyph.
    if (kind == Tablature && !stringPitches.empty())
        DrawTuning(context, *this, item.anchor);
    else
        DrawClef(context, looks.glyph, item.anchor, NotePositionAt(looks.line), !item.Has(HitItem::AtLineStart));
}

void CClefChunk::AddDisplayItems(PaintItemList& handles, const HitItem& item)
{
    if (!item.Has(HitItem::AtLineStart | HitItem::RepeatedClef))
        handles.Add(item.anchor, HeightAt(4), PaintItem::Horizontally, *this, PaintItem::PositionHandle);
}

bool CClefChunk::IsCommandEnabled(const HitItem&, const ToolQuery& tool) const
{
    const ClefKind* wanted = FindClefOfCommand(tool.command);
    // A clef without pitches refuses each tool, even selection, and a command for such a clef does
    // not count as an own command for the others.
    return GetClefKind(kind).HasPitches() && TakesTool(tool, wanted != nullptr && wanted->HasPitches());
}

// Key signatures

int32_t CKeySignatureChunk::GetWidth(int32_t unit, bool atLineStart) const
{
    // A key that repeats the one before takes no room inside a line, and the zero width makes
    // AddHandleRects leave out its item. At the start of a line the key is measured in full, but
    // without naturals.
    if (!atLineStart && previous != nullptr && previous->kind == kind && previous->count == count)
        return 0;
    const int naturals = atLineStart ? 0 : GetNaturalCount();
    // The half unit separates naturals from new accidentals, so it is needed only when both are
    // there. With a unit of 80, three naturals and two accidentals take 400 + 40 + 40 = 480.
    const int32_t gap = naturals > 0 && count > 0 ? unit / 2 : 0;
    return unit * (count + naturals) + gap + unit / 2;
}

void CKeySignatureChunk::AddHandleRects(HitItemList& items, int32_t x, int32_t unit, uint32_t flags,
                                        const CClefChunk* clef)
{
    const int32_t width = GetWidth(unit, (flags & HitItem::AtLineStart) != 0);
    // The item carries the kind of clef in spare[0], because the accidentals' heights depend on it
    // and Draw is not given the clef. Without a clef, treble is assumed.
    if (width != 0)
        items.Add(*this, x, BelowStaff, x + width, AboveStaff, x, flags).spare[0] =
            clef != nullptr ? clef->GetKind() : CClefChunk::Treble;
}

void CKeySignatureChunk::Draw(ScoreDrawContext& context, const HitItem& item, uint32_t drawFlags, bool) const
{
    const auto clef = CClefChunk::Kind(item.spare[0]);
    if (!GetClefKind(clef).HasPitches())
        return;
    std::vector<int> naturals;
    // The naturals cancel the last accidentals of the previous key, at that key's own positions.
    // If it had four and two are to be cancelled, indices 2 and 3 are taken.
    if (previous != nullptr && !item.Has(HitItem::AtLineStart))
        naturals = AccidentalPositions(clef, previous->kind, previous->count - GetNaturalCount(), previous->count);
    const ChunkColour colour(context, drawFlags);
    DrawKeySignature(context, item.anchor, kind, naturals, AccidentalPositions(clef, kind, 0, count));
}

bool CKeySignatureChunk::IsCommandEnabled(const HitItem&, const ToolQuery& tool) const
{
    // The range test needs the key commands to stay contiguous, with the natural key first and
    // seven flats last.
    const bool isOwnCommand = tool.command >= commands::PaletteKeyNatural && tool.command <= commands::PaletteKeyFlat7;
    return tool.HasAny(editmode::Properties) || TakesTool(tool, isOwnCommand);
}

// Time signatures

int32_t CTimeSignatureChunk::GetWidth(int32_t unit) const
{
    const int32_t longer = std::max(numerator, denominator);
    // The longer number sets the width for both: 12/8 has two digits, so a unit of 80 gives 80 * 7
    // / 2 = 280. Multiplying before halving keeps the half units that integer division would lose.
    const int32_t digits = longer < 10 ? 1 : longer < 100 ? 2 : 3;
    return unit * (1 + 3 * digits) / 2;
}

void CTimeSignatureChunk::AddHandleRects(HitItemList& items, int32_t x, int32_t unit)
{
    items.Add(*this, x, BelowStaff, x + GetWidth(unit), AboveStaff, x);
}

void CTimeSignatureChunk::Draw(ScoreDrawContext& context, const HitItem& item, uint32_t drawFlags, bool) const
{
    const bool onTablature = item.GetStaffLine().GetStaff().IsTablature();
    if (onTablature && !ShowsTablatureRhythm(context, drawFlags))
        return;
    const ChunkColour colour(context, drawFlags);
    // Both numbers are centred on the item, so its width from GetWidth also decides where they
    // stand.
    DrawTimeSignature(context, (item.left + item.right) / 2, numerator, denominator, onTablature);
}

} // namespace vx
