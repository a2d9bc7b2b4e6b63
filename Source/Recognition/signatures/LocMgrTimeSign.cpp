/*
 * Gathers the time signatures that are read staff by staff into one entry for each place in a
 * system, then weeds out those that their surroundings speak against. Readings come in through
 * AddStaffSignature or through the sweep in CollectSignatures, and both fill the inherited
 * records. The passes that drop entries judge them by the barlines, clefs, key signatures and
 * stems of the set, so those have to be found before the pass that asks for them. What is left
 * goes to the score builder, except signatures at the very end of a staff.
 */
#include "Recognition/signatures/LocMgrTimeSign.h"

#include "Framework/Threads/SharedWork.h"
#include "Recognition/builder/ScoreBuilder.h"
#include "Recognition/localisation/LocMgrSet.h"
#include "Recognition/signatures/TimeSignatureScan.h"
#include "Recognition/signatures/TimeSignatureSweep.h"

namespace vx {

namespace {

constexpr double WidestGapBefore = 2.5;  // spaces, to the symbol that it follows
constexpr int WidestGapBehindUpbeat = 4; // spaces, to the barline
constexpr int WidestHeader = 14;         // spaces: a clef and seven accidentals, which may not have been read

/// One that leaves the staff by most of a space, which no stroke of a time signature does.
bool HasStemThrough(const StaffLocData& staff, const CRect& rect)
{
    // With a space of 20 the tolerance is 15: a stem that touches the rectangle but stays within
    // 15 of the staff does not count.
    return std::any_of(staff.stems.begin(), staff.stems.end(), [&](const CLocStem& stem) {
        return RectsOverlap(stem.stemRect, rect) && !staff.InStaffBand(stem.stemRect, staff.context.Space() * 3 / 4);
    });
}

/// Whether a block stands between two columns that is low and wide.
bool HoldsWholeRest(const CRunLengthImage& image, const StaveParams& staff, Span columns)
{
    // With a space of 20, a column needs 5 more ink than LineSum, and 16 to 40 such columns in a
    // row make a rest. The upper limit keeps out longer stretches of ink, the lower one narrow
    // strokes.
    const int s = staff.Space();
    const StaffSegment lines = staff.LinesAt(columns.first);
    const std::vector<Span> blocks = image.Columns({columns.first, lines.OuterTop(), columns.end, lines.OuterBottom()})
                                         .StretchesAtLeast(staff.LineSum() + s / 4);
    return std::any_of(blocks.begin(), blocks.end(),
                       [&](const Span& block) { return block.Length() >= s * 4 / 5 && block.Length() <= 2 * s; });
}

} // namespace

void CLocMgrTimeSign::TimeSignatureEntry::AddElement(const CRect& element)
{
    // An element that meets a known one is ignored altogether, so the rectangle does not grow by
    // it either.
    if (std::none_of(elements.begin(), elements.end(), [&](const CRect& known) { return RectsMeet(known, element); })) {
        elements.push_back(element);
        rect.UnionWith(element);
    }
}

bool CLocMgrTimeSign::HasElementAt(const CRect& rect) const
{
    for (int i = 0; i < GetCount(); ++i)
        for (const CRect& element : EntryAt(i).elements)
            if (RectsMeet(element, rect))
                return true;
    return false;
}

bool CLocMgrTimeSign::HasEntryInColumn(int staff, const CRect& rect) const
{
    return std::any_of(records.begin(), records.end(),
                       [&](const auto& entry) { return AreAtOnePlace(*entry, staff, rect); });
}

CLocMgrTimeSign::TimeSignatureEntry& CLocMgrTimeSign::AddEntry(int staff, int numerator, int denominator)
{
    // The records have to be of this type, as EntryAt and the lambdas below cast down to it
    // without a check. The rectangle is empty until the first element is added.
    TimeSignatureEntry& entry = Append<TimeSignatureEntry>(staff, CRect());
    entry.numerator = numerator;
    entry.denominator = denominator;
    return entry;
}

void CLocMgrTimeSign::AddStaffSignature(bool firstStaff, int staff, const CRect& rect, int numerator, int denominator)
{
    // Lower staves join the last entry, so no other entry may be added between the staves of one
    // signature.
    TimeSignatureEntry& entry =
        firstStaff || records.empty() ? AddEntry(staff, numerator, denominator) : EntryAt(GetCount() - 1);
    // The first staff decides: if it says 3/4 and the second 4/4, the second is ignored.
    // sweptStaves stays 0 here, which makes such an entry give way to one from the sweep.
    if (entry.numerator == numerator && entry.denominator == denominator)
        entry.AddElement(rect);
}

void CLocMgrTimeSign::CollectSignatures()
{
    // Only the search is shared out. The merging below changes the records and runs in staff
    // order, so that a new entry belongs to the topmost staff that shows it.
    const std::vector<std::vector<FoundTimeSignature>> swept =
        ShareResults(set.StaffCount(), [&](int staff) { return FindTimeSignaturesOnStaff(set, staff); });
    for (int staff = 0; staff < set.StaffCount(); ++staff)
        for (const FoundTimeSignature& found : swept[staff])
            AddCandidate(staff, RectFromXYWH(found.box), found.numerator, found.denominator);
    RemoveDuplicates();
    // Comes after the duplicates are merged, so that all elements of a reading count. An entry
    // stays if its elements are at least the staves of the system divided by LeastShareOfStaves.
    RemoveIf([&](const TLocMgrData& record) {
        const int seen = int(static_cast<const TimeSignatureEntry&>(record).elements.size());
        return LeastShareOfStaves * seen < set.SystemOfStaff(record.staff).Count();
    });
}

bool CLocMgrTimeSign::AreAtOnePlace(const TLocMgrData& entry, int staff, const CRect& rect) const
{
    // Rectangles that merely touch at their sides are at two places. The height plays no part, as
    // the staves lie below each other.
    return set.SystemOfStaff(staff).Contains(entry.staff) &&
           HorizontalOverlap(RectToXYWH(entry.rect), RectToXYWH(rect)) > 0;
}

void CLocMgrTimeSign::AddCandidate(int staff, const CRect& rect, int numerator, int denominator)
{
    TimeSignatureEntry* entry = nullptr;
    for (int i = 0; i < GetCount() && !entry; ++i)
        if (TimeSignatureEntry& other = EntryAt(i);
            other.numerator == numerator && other.denominator == denominator && AreAtOnePlace(other, staff, rect))
            entry = &other;
    if (!entry)
        entry = &AddEntry(staff, numerator, denominator);
    // Counts even if the element is already known, so an entry of the scan gains weight when the
    // sweep confirms it.
    ++entry->sweptStaves;
    entry->AddElement(rect);
}

void CLocMgrTimeSign::RemoveDuplicates()
{
    for (int i = 0; i < GetCount(); ++i)
        for (int j = i + 1; j < GetCount(); ++j) {
            if (!AreAtOnePlace(EntryAt(i), EntryAt(j).staff, EntryAt(j).rect))
                continue;
            // Pairs compare by their first member, and by the second only on a tie: two swept
            // staves with two elements beat none with four.
            const auto weight = [&](int k) { return std::pair(EntryAt(k).sweptStaves, EntryAt(k).elements.size()); };
            // The stronger one moves to i, so that j is always the one to remove. On a tie the
            // earlier one stays.
            if (weight(i) < weight(j))
                std::swap(records[i], records[j]);
            // Elements pass on only between equal readings. Those of another reading would count
            // as votes for the wrong time.
            if (EntryAt(i).numerator == EntryAt(j).numerator && EntryAt(i).denominator == EntryAt(j).denominator)
                for (const CRect& element : EntryAt(j).elements)
                    EntryAt(i).AddElement(element);
            RemoveAt(j);
            // Starts again behind i, because the entry there may be another one or have grown, and
            // may now overlap some that were passed before. Each restart follows a removal, so the
            // loop ends.
            j = i;
        }
}

void CLocMgrTimeSign::DropUpbeats(const BarlineTable& barlines)
{
    RemoveIf([&](const TLocMgrData& record) {
        const StaffRange system = set.SystemOfStaff(record.staff);
        // A single staff that speaks for a real signature is enough to keep the entry.
        for (int i = system.first; i < system.end; ++i) {
            const StaveParams& staff = set.StaffData(i).context;
            const auto isBehind = [&](const BarlineEntry& line) { return line.x0 >= record.rect.right; };
            // Takes the first match, so the row must run from left to right for this to be the
            // nearest barline.
            const auto next = std::find_if(barlines[i].begin(), barlines[i].end(), isBehind);
            // With a space of 20, an entry stays if it begins less than 280 behind the start of
            // the staff, if no barline follows, or if the next one is more than 80 away.
            if (record.rect.left - staff.record->xStart < WidestHeader * staff.Space() || next == barlines[i].end() ||
                next->x0 - record.rect.right > WidestGapBehindUpbeat * staff.Space())
                return false;
            const StaffSegment lines = staff.LinesAt(record.rect.right);
            const CRect between(record.rect.right + staff.Space() * 3 / 2, lines.OuterTop(), next->x0,
                                lines.OuterBottom());
            // One column with over half a space of ink beyond the lines is taken for a symbol in
            // the bar. If the barline is nearer than one and a half spaces, the rectangle is empty
            // and tells nothing.
            if (!between.IsEmpty() && set.Image().Columns(between).max > staff.LineSum() + staff.Space() / 2)
                return false;
            // A whole rest is only about half a space high and can slip under the limit above,
            // hence the separate test.
            if (HoldsWholeRest(set.Image(), staff, {record.rect.right, next->x0}))
                return false;
        }
        return true;
    });
}

void CLocMgrTimeSign::DropMisplaced(const BarlineTable& barlines)
{
    // They are only noted at first, since opensSystem compares each entry with all others. If they
    // were removed at once, a later one could become the first of its system.
    std::vector<const TLocMgrData*> misplaced;
    for (int i = 0; i < GetCount(); ++i) {
        const TimeSignatureEntry& entry = EntryAt(i);
        const StaffRecord& staff = set.Staves()[entry.staff];
        const StaffRange system = set.SystemOfStaff(entry.staff);
        // x is the right edge of the other symbol, which may overlap the entry. With a space of 20
        // and an entry from 300 to 330, it may lie from 251 to 329.
        const auto follows = [&](int x) {
            return x < entry.rect.right && entry.rect.left - x < WidestGapBefore * staff.space;
        };
        const auto isBehind = [&](const CLocMgr& symbols) {
            for (int k = 0; k < symbols.GetCount(); ++k)
                if (system.Contains(symbols.GetAt(k).staff) && follows(symbols.GetAt(k).rect.right))
                    return true;
            return false;
        };
        // Barlines are looked up on the entry's own staff only, clefs and key signatures on any
        // staff of the system.
        const BarlineRow& row = barlines[entry.staff];
        const bool isBehindBarline =
            std::any_of(row.begin(), row.end(), [&](const BarlineEntry& line) { return follows(line.x1); });
        const bool opensSystem = entry.rect.left - staff.xStart < WidestHeader * staff.space &&
                                 std::none_of(records.begin(), records.end(), [&](const auto& other) {
                                     return system.Contains(other->staff) && other->rect.left < entry.rect.left;
                                 });
        const bool isInPlace = isBehindBarline || opensSystem || isBehind(set.keySignatures) || isBehind(set.clefs);
        const auto isNote = [&](const CRect& element) { return HasStemThrough(*set.NearestStaff(element), element); };
        const auto isAccidental = [&](const CRect& element) { // the back of a flat bends like that of a C
            return entry.numerator == 0 && set.keySignatures.Overlaps(RectToXYWH(element));
        };
        // One element that passes is enough to keep an entry that is in place. One without
        // elements is dropped, as all_of is true for an empty list.
        if (!isInPlace || std::all_of(entry.elements.begin(), entry.elements.end(), isNote) ||
            std::all_of(entry.elements.begin(), entry.elements.end(), isAccidental))
            misplaced.push_back(&entry);
    }
    RemoveIf([&](const TLocMgrData& record) { return std::count(misplaced.begin(), misplaced.end(), &record) > 0; });
}

void CLocMgrTimeSign::DropAccidentals()
{
    const auto isAccidental = [&](const CRect& element) {
        // Looks only at the stems of the staff nearest to the element, and needs their notes with
        // the accidentals already assigned.
        const std::vector<CLocStem>& stems = set.NearestStaff(element)->stems;
        return std::any_of(stems.begin(), stems.end(), [&](const CLocStem& stem) {
            return std::any_of(stem.notes.begin(), stem.notes.end(), [&](const CLocNote& note) {
                return note.HasAccidental() && RectsOverlap(note.accRect, element);
            });
        });
    };
    RemoveIf([&](const TLocMgrData& record) {
        const auto& entry = static_cast<const TimeSignatureEntry&>(record);
        return entry.numerator == 0 && std::all_of(entry.elements.begin(), entry.elements.end(), isAccidental);
    });
}

void CLocMgrTimeSign::RemoveNotesUnderTimeSignatures()
{
    for (int i = 0; i < GetCount(); ++i) {
        const StaffRange system = set.SystemOfStaff(EntryAt(i).staff);
        for (const CRect& element : EntryAt(i).elements)
            for (int staff = system.first; staff < system.end; ++staff)
                set.RemoveStemsUnder(staff, element);
    }
}

bool CLocMgrTimeSign::IsTrailingCourtesy(const TimeSignatureEntry& entry) const
{
    const StaffRecord& staff = set.Staves()[entry.staff];
    // Within one staff height of the end: on a staff that is 80 high and ends at 2000, a right
    // edge beyond 1920.
    return entry.rect.right > staff.xEnd - staff.Last().OuterHeight();
}

void CLocMgrTimeSign::EmitSymbol(int index, CScoreBuilder& builder, int cursor)
{
    // A courtesy signature is left out here but stays among the records.
    if (const TimeSignatureEntry& time = EntryAt(index); !IsTrailingCourtesy(time))
        builder.AddTimeSignature(cursor, time.rect, time.numerator, time.denominator);
}

} // namespace vx
