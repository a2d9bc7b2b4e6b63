// Small notes before a stem. Needs the notes with their accidentals.

#include "Recognition/notes/GraceNotes.h"

#include "ImageEditor/Image.h"
#include "Recognition/builder/ScoreBuilder.h"
#include "Recognition/detection/LinearGlyphClassifier.h"
#include "Recognition/localisation/LocMgrSet.h"
#include "Recognition/localisation/TextQueries.h"
#include "Recognition/neural/SymbolCodes.h"
#include "Recognition/neural/Trevakin.h"
#include "Recognition/notes/CueNotes.h"
#include "Recognition/notes/NoteheadTests.h"
#include "Recognition/notes/SmallNotes.h"
#include "Recognition/notes/StemPasses.h"
#include "Recognition/page/RegionFill.h"
#include "Recognition/signatures/AccidentalSpotter.h"

#include <map>

namespace vx {

namespace {

constexpr double Plausible = 0.2, Certain = 0.5, Unmistakable = 0.9; // heads
constexpr double FullHeadInk = 0.82;                                 // of that of a usual head
// In spaces
constexpr double UsualStem = 2, LongestStem = 4.2;               // without a beam
constexpr double WidestGapToNote = 0.7, HighestStepToNote = 1.5; // of a small quarter
constexpr double WidestGapWhenSure = 1.5, HighestStepWhenSure = 3, WidestOverlap = 0.3;
constexpr double HighestStepWhenCrossed = 7; // an octave and a half from an acciaccatura to its note
constexpr double LongestLedgerLine = 3.5;
constexpr double WidestFlag = 0.9;

bool IsGraceNote(const CRect& box, const CRunLengthImage& page)
{
    const char label = GraceNoteGlyphClassifier().Classify(GlyphImage(page, box));
    return label == '1' || label == '2';
}

/// The gap and the step are in spaces.
bool StandsBeforeNote(const SmallNote& note, const StaffLocData& staff, double widestGap, double highestStep)
{
    const int space = staff.context.Space();
    const auto isNext = [&](const CLocStem& stem) {
        CRect heads; // Its stem may have taken the small head for one of its own.
        for (const CLocNote& head : stem.notes)
            if (!MostlyOverlaps(head.headRect, note.head))
                heads.UnionWith(head.headRect);
        const int gap = heads.left - note.stem.right;
        return !heads.IsEmpty() && gap >= -WidestOverlap * space && gap <= widestGap * space &&
               std::abs(heads.Center().y - note.head.Center().y) <= highestStep * space;
    };
    return std::any_of(staff.stems.begin(), staff.stems.end(), isNext);
}

/// Whether it is a small quarter: without a flag, close before a note that is higher or lower.
bool LeadsToNote(const SmallNote& note, const StaffLocData& staff)
{
    return note.certainty >= Unmistakable ? StandsBeforeNote(note, staff, WidestGapWhenSure, HighestStepWhenSure)
                                          : StandsBeforeNote(note, staff, WidestGapToNote, HighestStepToNote);
}

class GraceNoteSearch
{
public:
    GraceNoteSearch(StaffLocData& staff, const CueBars& cues, const HeadSizes& sizes)
        : staff(staff), set(staff.owner), cues(cues), sizes(sizes)
    {}

    void Run(const std::vector<SmallNote>& notes)
    {
        all = &notes;
        for (auto first = notes.begin(), end = first; first != notes.end(); first = end) {
            std::vector<int> lines; // of the beam, behind each note
            for (end = first + 1; end != notes.end(); ++end)
                if (const int count = BeamLinesBetween(end[-1], *end, staff.context); count > 0)
                    lines.push_back(count);
                else
                    break;
            if (cues.Hold(staff, first->stem.left) ||
                LiesInTextBesideStaff(set, first->Box())) // the h of a fat "change"
                continue;
            if (lines.empty())
                TakeSingle(*first);
            else
                TakeRun(&*first, lines);
        }
    }

private:
    void TakeRun(const SmallNote* notes, const std::vector<int>& lines)
    {
        const int count = int(lines.size()) + 1;
        const Span beamed{notes[0].stem.left, notes[count - 1].stem.right};
        if (std::any_of(notes, notes + count,
                        [&](const SmallNote& note) { return HasLineBeyond(note.head, beamed); }) ||
            std::none_of(notes, notes + count, [](const SmallNote& note) { return note.certainty >= Certain; }))
            return;
        const int beam = set.graceNotes.GetCount() + 1;
        for (int i = 0; i < count; ++i)
            if (auto* record = Take(notes[i], true, std::max(i > 0 ? lines[i - 1] : 0, i + 1 < count ? lines[i] : 0)))
                record->beam = beam;
    }

    void TakeSingle(const SmallNote& note)
    {
        // Only in tiny print are stems as short as the strokes of dynamics and of accidentals in brackets.
        const int space = staff.context.Space();
        const bool isShort = note.stem.Height() < UsualStem * space;
        if (note.certainty < Plausible || FreeLength(note, staff, sizes) > LongestStem * space ||
            (isShort && !StandsBeforeNote(note, staff, WidestGapWhenSure, HighestStepWhenCrossed)) ||
            (note.certainty < Certain && !IsGraceNote(note.Box(), set.Image()) && (isShort || !IsCrossedOut(note))) ||
            (note.certainty < Unmistakable && IsQuarterRest(note.Box(), staff)) || HasFullHead(note) ||
            StandsInSmallStaff(note.head))
            return;
        const int flags = CountFlags(note, staff);
        if ((flags == 0 && (!LeadsToNote(note, staff) || IsQuarterRest(note.Box(), staff))) ||
            ((flags == 0 || note.certainty < Unmistakable) && IsDotAtAccidental(note)) || IsOfAccidental(note))
            return;
        Take(note, flags == 0 || !HasSlash(note, staff.context), flags);
    }

    /// The dot of the note before it, which touches the sign of the next one.
    bool IsDotAtAccidental(const SmallNote& note) const
    {
        const auto touchesDot = [&](const CLocNote& head) {
            return head.HasAccidental() && head.accRect.Contains(note.stem.Center()) &&
                   !head.accRect.Contains(note.head.Center());
        };
        return std::any_of(staff.stems.begin(), staff.stems.end(), [&](const CLocStem& stem) {
            return std::any_of(stem.notes.begin(), stem.notes.end(), touchesDot);
        });
    }

    /// Whole notes are found later, and only then take the accidentals that stand before them. The lower strokes of a
    /// natural look like a small head.
    bool IsOfAccidental(const SmallNote& note) const
    {
        const int space = staff.context.Space();
        const CPoint head = note.head.Center();
        const AccidentalSpotter spotter(staff.context, *set.engine);
        const auto holdsHead = [&](const SpottedAccidental& sign) {
            return sign.IsPlain() && sign.rect.Contains(head);
        };
        const auto isInRow = [&](int y) {
            const AccidentalSpotter::Row signs = spotter.Along(y, {head.x - space, head.x + space});
            return std::any_of(signs.begin(), signs.end(), holdsHead);
        };
        return isInRow(head.y - space / 2) || isInRow(head.y - space);
    }

    /// Only small notes have a stroke through their flag. But the signs of a sharp, a rest or an f cross each other,
    /// too, and those need no note behind them.
    bool IsCrossedOut(const SmallNote& note) const
    {
        return StandsBeforeNote(note, staff, WidestGapWhenSure, HighestStepWhenCrossed) &&
               CountFlags(note, staff) > 0 && HasSlash(note, staff.context);
    }

    /// Ledger lines lie between the staff and the head: others are those of a small staff, or of the own beam.
    bool HasLineBeyond(const CRect& head, const Span& beamed) const
    {
        const int space = staff.context.Space(), x = head.Center().x, reach = 3 * space / 4;
        const StaffSegment own = staff.context.LinesAt(x);
        if (head.bottom > own.Top() && head.top < own.Bottom())
            return false;
        const int first = head.bottom <= own.Top() ? head.top - reach : head.bottom;
        for (int y = first; y < first + reach; ++y)
            if (const auto row = set.Image().RowRunAt(x, y);
                row.black && row.Length() > LongestLedgerLine * space &&
                (row.start < beamed.first - space / 4 || row.end > beamed.end + space / 4))
                return true;
        return false;
    }

    /// One above the own staff, that shows how to play a trill.
    bool StandsInSmallStaff(const CRect& head) const
    {
        const int space = staff.context.Space(), x = head.Center().x;
        const StaffSegment own = staff.context.LinesAt(x);
        if (head.bottom > own.Top() - space && head.top < own.Bottom() + space)
            return false;
        int lines = 0;
        for (int y = head.top - space; y < head.bottom + space; ++y)
            lines +=
                set.Image().RowRunAt(x, y).Length() > LongestLedgerLine * space && set.Image().IsBlack(x, y) &&
                !(set.Image().IsBlack(x, y - 1) && set.Image().RowRunAt(x, y - 1).Length() > LongestLedgerLine * space);
        return lines > 1;
    }

    bool IsFull(const CLocNote& head) const
    {
        return head.filled ? set.Image().BlackCount(head.headRect) >= FullHeadInk * cues.FullInk(staff)
                           : IsPlainlyHollow(head, staff);
    }

    /// A small note may touch the head behind it, which has a stem of its own.
    bool HasOtherStem(const CLocNote& head, const SmallNote& note) const
    {
        return std::any_of(staff.stems.begin(), staff.stems.end(), [&](const CLocStem& stem) {
            return !RectsOverlap(stem.stemRect, note.stem) &&
                   std::any_of(stem.notes.begin(), stem.notes.end(),
                               [&](const CLocNote& other) { return MostlyOverlaps(other.headRect, head.headRect); });
        });
    }

    /// A staff line that crosses the opening of a hollow head closes a corner of it beside the stem. The rest of its
    /// ring leads on from there, while a small note stands clear of its accidental.
    bool IsCornerOf(const CLocNote& head, const SmallNote& note) const
    {
        const CRect beside(std::max(head.headRect.left, note.head.left - staff.context.Space() / 4), head.headRect.top,
                           note.head.left, head.headRect.bottom);
        return !head.filled && !beside.IsEmpty() &&
               set.Image().Columns(beside).min * staff.context.LineCount() > staff.context.LineSum();
    }

    /// Then the patch is a stroke of its tremolo, or a part of the head. Heads of a chord that touch each other make a
    /// stroke, too, which goes through the middle of them.
    bool HasFullHead(const SmallNote& note) const
    {
        return std::any_of(staff.stems.begin(), staff.stems.end(), [&](const CLocStem& stem) {
            const bool isSameStem = RectsOverlap(stem.stemRect, note.stem);
            return std::any_of(stem.notes.begin(), stem.notes.end(), [&](const CLocNote& head) {
                const bool isThisOne = RectsOverlap(head.headRect, note.head);
                const bool goesThroughHead =
                    isThisOne && std::abs(note.stem.Center().x - head.headRect.Center().x) < head.headRect.Width() / 3;
                const bool isPart = !isThisOne || note.certainty < Unmistakable || IsCornerOf(head, note);
                return (goesThroughHead || (isSameStem && isPart)) && IsFull(head) &&
                       !(note.certainty >= Unmistakable && !isThisOne && HasOtherStem(head, note));
            });
        });
    }

    /// Also the copies that the neighbours have of those between the staves.
    template <class Test>
    void RemoveStems(Test test)
    {
        const int last = std::min(staff.staffIndex + 1, set.StaffCount() - 1);
        for (int owner = std::max(staff.staffIndex - 1, 0); owner <= last; ++owner)
            for (int index = set.StaffData(owner).StemCount() - 1; index >= 0; --index)
                if (test(set.StaffData(owner).stems[index]))
                    set.RemoveStemRecord(owner, index);
    }

    void TakeAccidental(const SmallNote& note, CLocMgrGraceNotes::Record& record)
    {
        const SpottedAccidental accidental = FindSmallAccidental(note, staff);
        const auto isChord = [&](const SmallNote& other) { return other.Box().Contains(accidental.rect.Center()); };
        if (accidental.code == AccidentalCode::None || std::any_of(all->begin(), all->end(), isChord))
            return;
        record.accidental = accidental.code;
        record.accRect = accidental.rect;
        // A stroke of the accidental may have taken the small head for a hollow one of its own.
        const auto isThisHead = [&](const CLocNote& head) { return RectsOverlap(head.headRect, note.head); };
        RemoveStems([&](const CLocStem& stem) {
            return RectsOverlap(stem.stemRect, accidental.rect) &&
                   std::all_of(stem.notes.begin(), stem.notes.end(), isThisHead);
        });
    }

    CLocMgrGraceNotes::Record* Take(const SmallNote& note, bool isLong, int flags)
    {
        const auto isThisHead = [&](const CLocNote& head) { return MostlyOverlaps(head.headRect, note.head); };
        RemoveStems([&](const CLocStem& stem) { // A steep flag passes for a stem of the same head.
            return MostlyOverlaps(stem.stemRect, note.stem) ||
                   (!stem.notes.IsEmpty() && std::all_of(stem.notes.begin(), stem.notes.end(), isThisHead));
        });
        auto* record = set.graceNotes.AddGroup(staff.staffIndex, note.Box(), PositionOf(note, staff.context), isLong);
        if (record != nullptr) {
            for (CLocStem& stem : staff.stems)
                for (CLocNote& head : stem.notes) // Its stem and its slur look like a flat.
                    if (head.HasAccidental() &&
                        (note.Box().Contains(head.accRect.Center()) || head.accRect.Contains(note.stem.Center())))
                        head.ClearAccidental();
            record->code = CLocMgrGraceNotes::QuarterCode + flags;
            TakeAccidental(note, *record);
            for (const SmallNote& head : FindUpperHeads(note, staff, sizes))
                TakeAccidental(head, set.graceNotes.AddUpperHead(*record, PositionOf(head, staff.context)));
        }
        return record;
    }

    StaffLocData& staff;
    CLocMgrSet& set;
    const CueBars& cues;
    const HeadSizes& sizes;
    const std::vector<SmallNote>* all = nullptr; // of the staff
};

} // namespace

CLocMgrGraceNotes::Record* CLocMgrGraceNotes::AddGroup(int staff, const CRect& rect, int position, bool isLong)
{
    if (std::any_of(records.begin(), records.end(),
                    [&](const auto& other) { return MostlyOverlaps(other->rect, rect); }))
        return nullptr;
    Record& note = Append<Record>(staff, rect, position);
    note.isLong = isLong;
    return &note;
}

CLocMgrGraceNotes::Record& CLocMgrGraceNotes::AddUpperHead(const Record& lowest, int position)
{
    Record& head = Append<Record>(lowest.staff, lowest.rect, position);
    head.code = lowest.code;
    head.isUpperHead = true;
    return head;
}

std::vector<Rect16> CLocMgrGraceNotes::Rects() const
{
    std::vector<Rect16> rects;
    for (int i = 0; i < GetCount(); ++i) {
        rects.push_back(NoteAt(i).rect);
        if (!NoteAt(i).accRect.IsEmpty())
            rects.push_back(NoteAt(i).accRect);
    }
    return rects;
}

void CLocMgrGraceNotes::EmitAll(CScoreBuilder& builder, int cursor)
{
    Sort();
    std::map<int, CBeamChunkData*> beams;
    std::vector<const Record*> upperHeads;      // of the next note
    for (int i = GetCount() - 1; i >= 0; --i) { // from left to right, as the stems of a beam have to be
        const Record& note = NoteAt(i);
        if (!builder.SetCursorToStaff(cursor, note.staff))
            continue;
        if (note.isUpperHead) {
            upperHeads.push_back(&note);
            continue;
        }
        CBeamChunkData* beam = nullptr;
        if (note.beam != 0) {
            const auto [known, isNew] = beams.emplace(note.beam, nullptr);
            if (isNew) {
                int last = i;
                for (int other = i; other >= 0; --other)
                    if (NoteAt(other).beam == note.beam)
                        last = other;
                if (last != i)
                    known->second = builder.NewBeam(cursor, note.rect.top, GetAt(last).rect.top);
            }
            beam = known->second;
        }
        if (builder.AddGraceNote(cursor, note.rect, note.value, note.accidental, note.isLong, note.code, beam))
            for (const Record* head : upperHeads)
                builder.AddNoteToStem(head->value, head->accidental, 0, head->rect);
        upperHeads.clear();
    }
}

void CLocMgrGraceNotes::MarkOccupied(CPageEraser& eraser) const
{
    // The last of several notes under one beam has no flag, and right behind it stands its main note.
    const auto endsBeam = [&](const Record& note) {
        int before = 0, behind = 0;
        for (int i = 0; i < GetCount(); ++i)
            if (const Record& other = NoteAt(i); other.beam == note.beam) {
                before += other.rect.right < note.rect.right;
                behind += other.rect.right > note.rect.right;
            }
        return note.beam != 0 && before > 0 && behind == 0;
    };
    for (int i = 0; i < GetCount(); ++i) {
        const Record& note = NoteAt(i);
        eraser.EraseRect(note.rect);
        eraser.EraseRect(note.accRect);
        if (note.code > QuarterCode && !endsBeam(note)) {
            CRect flags = note.rect;
            flags.right += int(WidestFlag * set.StaffData(note.staff).context.Space());
            flags.bottom -= flags.Height() / 4;
            eraser.EraseRect(flags);
        }
    }
}

void FindGraceNotes(CLocMgrSet& set)
{
    const CueBars cues(set);
    const HeadSizes sizes(set);
    for (const auto& staff : set.EachStaff()) {
        std::vector<SmallNote> notes = FindSmallNotes(*staff, sizes);
        GiveCommonSize(notes, staff->context);
        GraceNoteSearch(*staff, cues, sizes).Run(notes);
    }
    set.beams.DropBeamsThroughSmallHeads();
}

} // namespace vx
