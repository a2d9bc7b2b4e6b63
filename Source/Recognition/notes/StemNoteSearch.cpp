// The last search for heads along a stem, for hollow ones that their slots have missed.

#include "Recognition/beams/StemBeams.h"
#include "Recognition/localisation/LocMgrSet.h"
#include "Recognition/neural/SymbolCodes.h"
#include "Recognition/neural/Trevakin.h"
#include "Recognition/notes/LedgerLines.h"
#include "Recognition/notes/NoteheadFinder.h"
#include "Recognition/notes/NoteheadTests.h"

namespace vx {

namespace {

constexpr int LargestOverlap = 199;             // per mille, with a head that is there
constexpr int HighestStep = -1, LowestStep = 9; // that need no ledger line
constexpr double ShortestBareStem = 2.5;        // spaces: a shorter stroke without a head is a letter or an accidental
constexpr int LeastHeadInk = 350, LeastFilledCore = 850; // per mille
constexpr float SureMargin = 0.3f;

// The paper inside a ring: its sides in spaces, and how much of its box it fills. Between staff lines and strokes there
// are corners, and so more of it.
constexpr double NarrowestHole = 1, WidestHole = 1.5, LowestHole = 0.6;
constexpr int LeastHolePercent = 45, MostHolePercent = 81, MostClosedHolePercent = 91;

class StemNoteSearch
{
public:
    StemNoteSearch(const CLocStem& stem, const StaffLocData& staff)
        : stem(stem), staff(staff), space(staff.context.Space()),
          stemBox(WithMargin(stem.stemRect)), beams{WithMargin(BeamedStemPart(stem, CLocStem::Upper)),
                                                    WithMargin(BeamedStemPart(stem, CLocStem::Lower))},
          lines(staff.context.LinesAt(stem.stemRect.Center().x)),
          headSize(MedianOfSlots(&CRect::Width), MedianOfSlots(&CRect::Height))
    {}

    const FixedList<CLocNote, CLocStem::MostNotes>& Run()
    {
        if (lines.lineCount == 5) {
            SearchStaff();
            SearchLedgerLines();
        }
        if (stem.notes.IsEmpty() && found.IsEmpty() && stem.stemRect.Height() >= ShortestBareStem * space)
            SearchEnds();
        return found;
    }

    /// In old print half notes are so thin and so round that the network does not know them, and their stems may hang
    /// from the right side, too. Worn ones are open beside the stem, and where their outline is thinnest.
    std::optional<CLocNote> FindRing(bool mayBeWorn) const
    {
        const CRect& rect = stem.stemRect;
        if (rect.Height() < ShortestBareStem * space ||
            staff.owner.engine->RecognizeStemMiddle(SquareAround(rect, 3 * space)).code !=
                trevakin::SymbolCode::StemMiddle)
            return std::nullopt;
        const NoteSlot* slot = SlotOfRing(false, std::nullopt);
        for (int gap = 0; slot == nullptr && mayBeWorn && gap <= space / 3; gap += std::max(space / 6, 1))
            slot = SlotOfRing(false, gap);
        if (slot == nullptr)
            slot = SlotOfRing(true, std::nullopt);
        if (slot == nullptr)
            return std::nullopt;
        return CLocNote::In({slot->rect, slot->rect.Center().y < rect.Center().y, slot->position}, false);
    }

private:
    CRect WithMargin(CRect rect) const
    {
        if (!rect.IsEmpty())
            rect.Grow(0, (space + 1) / 2);
        return rect;
    }

    int MedianOfSlots(int (CRect::*side)() const) const
    {
        FixedList<int, CLocStem::MostSlots> sizes;
        for (const NoteSlot& slot : stem.noteSlots)
            sizes.Add((slot.rect.*side)());
        std::sort(sizes.begin(), sizes.end());
        return sizes[sizes.Count() / 2];
    }

    void SearchStaff()
    {
        Span slotSteps{LowestStep + 1, HighestStep};
        for (const NoteSlot& slot : stem.noteSlots)
            if (const int step = PositionOfStep(0) - slot.position; step >= HighestStep && step <= LowestStep) {
                TestCandidate(slot);
                slotSteps = {std::min(slotSteps.first, step), std::max(slotSteps.end, step + 1)};
            }
        const int last = std::min(LowestStep, NearestStaffStep(lines, stemBox.bottom - 1));
        for (int step = std::max(HighestStep, NearestStaffStep(lines, stemBox.top)); step <= last; ++step)
            if (step < slotSteps.first || step >= slotSteps.end)
                TryPosition(step, StaffStepY(lines, step));
    }

    void SearchLedgerLines()
    {
        const int x = stem.stemRect.Center().x, reach = (3 * space + 1) / 2;
        for (const bool above : {true, false})
            if (above ? stem.stemRect.top <= lines.Top() : stem.stemRect.bottom >= lines.Bottom())
                for (const LedgerStack& stack :
                     ScanLedgerLines(staff.owner.Image(), staff, {x - reach, x + reach + 1}, above))
                    ForEachLedgerPlace(stack, staff.context,
                                       [&](int step, const XYWHRect& place) { TryPosition(step, place.y); });
    }

    /// A stem cannot be without a head: where one belongs, the network alone may decide.
    void SearchEnds()
    {
        if (staff.owner.engine->RecognizeStemMiddle(SquareAround(stem.stemRect, 3 * space)).code !=
            trevakin::SymbolCode::StemMiddle)
            return;
        for (const NoteSlot& slot : stem.noteSlots) {
            const int endY = slot.rightOfStem ? stem.stemRect.top : stem.stemRect.bottom;
            const XYWHRect box = RectToXYWH(slot.rect),
                           core{box.CentreX() - space / 6, box.CentreY() - space / 4, space / 3, space / 2};
            if (std::abs(box.CentreY() - endY) > 2 * space / 3 || staff.owner.Image().BlackPerMille(box) < LeastHeadInk)
                continue;
            if (const trevakin::SymbolData answer = AskNetwork(slot);
                answer.code == trevakin::SymbolCode::Notehead && answer.margin >= SureMargin)
                found.Add(CLocNote::In(slot, staff.owner.Image().BlackPerMille(core) >= LeastFilledCore));
        }
    }

    const NoteSlot* SlotOfRing(bool rightOfStem, std::optional<int> closedGap) const
    {
        const NoteSlot* nearest = nullptr;
        int least = space / 2;
        for (const NoteSlot& slot : stem.noteSlots) {
            const int y = slot.rect.Center().y;
            if (slot.rightOfStem == rightOfStem &&
                std::min(std::abs(y - stem.stemRect.top), std::abs(y - stem.stemRect.bottom)) <= space)
                if (const std::optional<int> row = RowOfRing(slot, closedGap); row && std::abs(*row - y) < least)
                    nearest = &slot, least = std::abs(*row - y);
        }
        return nearest;
    }

    /// The middle of the paper that a round outline closes in next to the stem; a staff line may part it. With a gap,
    /// paper that is no higher counts as ink, and so do the columns of the stem beyond its end.
    std::optional<int> RowOfRing(const NoteSlot& slot, std::optional<int> closedGap) const
    {
        const int width = 5 * space / 2, height = 2 * space, beyond = space / 3; // the outline may cross the stem
        const CRect area({slot.rightOfStem ? stem.stemRect.left - beyond : stem.stemRect.right + beyond - width,
                          slot.rect.Center().y - height / 2},
                         CSize(width, height));
        const CRunLengthImage& image = staff.owner.Image();
        if (!image.IsOnPage(area))
            return std::nullopt;

        // Take away the paper that hangs together with that outside.
        std::vector<bool> inside(width * height);
        std::vector<CPoint> outside;
        const auto visit = [&](int column, int row) {
            if (column >= 0 && row >= 0 && column < width && row < height && inside[row * width + column]) {
                inside[row * width + column] = false;
                outside.emplace_back(column, row);
            }
        };
        const auto isClosed = [&](int x, int y) {
            return closedGap && ((x >= stem.stemRect.left && x < stem.stemRect.right) ||
                                 image.ColumnRunAt(x, y).Length() <= *closedGap);
        };
        for (int row = 0; row < height; ++row) {
            const auto first = inside.begin() + row * width;
            std::fill_n(first, width, true);
            image.ForEachBlackRunOfRow(area.top + row, area.left, area.right, [&](const vx::Run& run) {
                std::fill(first + std::max(run.start - area.left, 0), first + std::min(run.end - area.left, width),
                          false);
            });
            for (int column = 0; closedGap && column < width; ++column)
                if (first[column] && isClosed(area.left + column, area.top + row))
                    first[column] = false;
        }
        for (int column = 0; column < width; ++column)
            visit(column, 0), visit(column, height - 1);
        for (int row = 0; row < height; ++row)
            visit(0, row), visit(width - 1, row);
        while (!outside.empty()) {
            const CPoint at = outside.back();
            outside.pop_back();
            visit(at.x - 1, at.y), visit(at.x + 1, at.y), visit(at.x, at.y - 1), visit(at.x, at.y + 1);
        }

        CRect hole;
        int pixels = 0;
        for (int i = 0; i < width * height; ++i)
            if (inside[i])
                ++pixels, hole.UnionWith({CPoint(i % width, i / width), CSize(1, 1)});
        const auto isWithin = [](double value, double least, double most) { return value >= least && value <= most; };
        const bool isRing = isWithin(hole.Width(), NarrowestHole * space, WidestHole * space) &&
                            hole.Height() >= LowestHole * space &&
                            isWithin(100. * pixels / (hole.Width() * hole.Height()), LeastHolePercent,
                                     closedGap ? MostClosedHolePercent : MostHolePercent);
        return isRing ? std::optional(area.top + hole.Center().y) : std::nullopt;
    }

    /// About the part of a slot that is a space wide and next to the stem.
    trevakin::SymbolData AskNetwork(const NoteSlot& slot) const
    {
        const int left = slot.rightOfStem ? slot.rect.left : slot.rect.right - space;
        const XYWHRect window = NetSquare({left, slot.rect.top, left + space, slot.rect.bottom}, space);
        const trevakin::Trevakin& engine = *staff.owner.engine;
        return slot.position % 2 ? engine.RecognizeStemNoteInSpace(window) : engine.RecognizeStemNoteOnLine(window);
    }

    void TryPosition(int step, int y)
    {
        const auto holdsRow = [&](const CRect& rect) { return y >= rect.top && y < rect.bottom; };
        if (!holdsRow(stemBox) || std::any_of(beams.begin(), beams.end(), holdsRow))
            return;
        for (const bool right : {false, true}) {
            const CPoint corner(right ? stem.stemRect.right : stem.stemRect.left - headSize.cx, y - headSize.cy / 2);
            NoteSlot slot{{corner, headSize}, right, PositionOfStep(step)};
            if (TestCandidate(slot))
                continue;
            slot.rect.Offset(right ? -stem.stemRect.Width() : stem.stemRect.Width(), 0);
            TestCandidate(slot);
        }
    }

    /// Whether the place has the shape of a head, whatever the network then says.
    bool TestCandidate(const NoteSlot& slot)
    {
        const auto isThere = [&](const CLocNote& note) {
            return note.position == slot.position || OverlapOfSmaller(note.headRect, slot.rect) > LargestOverlap;
        };
        if (!staff.owner.Image().IsOnPage(slot.rect) || std::any_of(stem.notes.begin(), stem.notes.end(), isThere))
            return false;
        const std::optional<CLocNote> shape = FindNoteheadBesideStem(slot, staff, false);
        if (!shape)
            return false;
        if (!shape->filled && AskNetwork(slot).code == trevakin::SymbolCode::Notehead)
            found.Add(CLocNote::In({shape->headRect, slot.rightOfStem, slot.position}, false));
        return true;
    }

    const CLocStem& stem;
    const StaffLocData& staff;
    const int space;
    const CRect stemBox;
    const std::array<CRect, 2> beams;
    const StaffSegment lines;
    const CSize headSize;
    FixedList<CLocNote, CLocStem::MostNotes> found;
};

} // namespace

void SearchMissedHeads(CLocStem& stem, const StaffLocData& staff)
{
    StemNoteSearch search(stem, staff);
    for (const CLocNote& head : search.Run())
        stem.AddNote(head);
}

std::optional<CLocNote> FindRingAtEnd(const CLocStem& stem, const StaffLocData& staff, bool mayBeWorn)
{
    return stem.notes.IsEmpty() && stem.noteSlots.Count() > 0 ? StemNoteSearch(stem, staff).FindRing(mayBeWorn)
                                                              : std::nullopt;
}

} // namespace vx
