#include "Recognition/notes/CueNotes.h"

#include "Framework/Threads/SharedWork.h"
#include "Recognition/localisation/LocMgrSet.h"
#include "Recognition/neural/SymbolCodes.h"
#include "Recognition/neural/Trevakin.h"
#include "Recognition/notes/NoteheadTests.h"
#include "Recognition/notes/StemLocalisation.h"

namespace vx {

namespace {

constexpr double LeastFullFilled = 0.82, LeastFullHollow = 0.5; // of the ink of a full filled head
constexpr double SmallSizes[] = {0.7, 0.63};                    // of a full head
constexpr int ShortestStem = 2;                                 // of such heads
constexpr double FarthestHead = 0.75;                           // spaces from the end of its stem
constexpr int LeastInk = 350;                                   // per mille of its square
constexpr float SureMargin = 0.9f;

int SmallSpace(const StaffLocData& staff) { return int(SmallSizes[0] * staff.context.Space() + 0.5); }

/// Of the filled heads of a page, in square spaces. Even a page with many small notes has some full ones.
double InkOfFullHeads(const CLocMgrSet& page)
{
    std::vector<double> inks;
    for (int index = 0; index < page.StaffCount(); ++index) {
        const StaffLocData& staff = page.StaffData(index);
        for (const CLocStem& stem : staff.stems)
            for (const CLocNote& note : stem.notes)
                if (note.filled)
                    inks.push_back(double(page.Image().BlackCount(note.headRect)) /
                                   (staff.context.Space() * staff.context.Space()));
    }
    std::sort(inks.begin(), inks.end());
    return inks.empty() ? 0 : inks[inks.size() * 4 / 5];
}

/// The columns from one barline to the next.
std::vector<Span> BarsOf(const StaffLocData& staff)
{
    const CLocMgrBarline& barlines = staff.owner.barlines;
    std::vector<Span> bars{{staff.context.record->xStart, staff.context.record->xEnd}};
    for (int i = 0; i < barlines.GetCount(); ++i)
        if (const auto& line = barlines.BarlineAt(i); line.markerOnly && line.staff == staff.staffIndex) {
            const int x = std::clamp(int(line.rect.left), bars.back().first, bars.back().end);
            bars.push_back({x, bars.back().end});
            bars[bars.size() - 2].end = x;
        }
    return bars;
}

/// A filled or a hollow one, if the networks are sure. They know a small head when they see it as large as others.
std::optional<bool> IsFilledHead(const CRect& head, const StaffLocData& staff)
{
    const trevakin::Trevakin& engine = *staff.owner.engine;
    for (const double size : SmallSizes) {
        const XYWHRect window = NetSquare(head, int(size * staff.context.Space() + 0.5));
        const trevakin::SymbolData first = engine.RecognizeNotehead(window),
                                   second = engine.RecognizeSolidNotehead(window);
        if (first.code != trevakin::SymbolCode::OtherSymbol && first.code == second.code &&
            std::min(first.margin, second.margin) >= SureMargin)
            return first.code == trevakin::SymbolCode::FilledNotehead;
    }
    return std::nullopt;
}

std::optional<CLocNote> FindSmallHead(const CLocStem& stem, const StaffLocData& staff)
{
    const int side = SmallSpace(staff);
    std::optional<CLocNote> best;
    int mostInk = LeastInk;
    for (const NoteSlot& slot : stem.noteSlots) {
        const int y = slot.rect.Center().y, end = slot.rightOfStem ? stem.stemRect.top : stem.stemRect.bottom;
        const int left = slot.rightOfStem ? stem.stemRect.right : stem.stemRect.left - side;
        const CRect head(CPoint(left, y - side / 2), CSize(side, side));
        const int ink = staff.owner.Image().BlackPerMille(RectToXYWH(head));
        if (std::abs(y - end) <= FarthestHead * staff.context.Space() && ink > mostInk)
            if (const std::optional<bool> isFilled = IsFilledHead(head, staff)) {
                best = CLocNote::In({head, slot.rightOfStem, slot.position}, *isFilled);
                mostInk = ink;
            }
    }
    return best;
}

bool IsStem(const CLocStem& stem, const StaffLocData& staff)
{
    const auto isStemMiddle = [&](int space) {
        return staff.owner.engine->RecognizeStemMiddle(SquareAround(stem.stemRect, 3 * space)).code ==
               trevakin::SymbolCode::StemMiddle;
    };
    return stem.stemRect.Height() >= ShortestStem * SmallSpace(staff) &&
           (stem.HasBeams() || isStemMiddle(SmallSpace(staff)) || isStemMiddle(staff.context.Space()));
}

} // namespace

CueBars::CueBars(const CLocMgrSet& page) : fullInk(InkOfFullHeads(page))
{
    for (int index = 0; index < page.StaffCount(); ++index) {
        const StaffLocData& staff = page.StaffData(index);
        const double usual = FullInk(staff);
        const auto isSmall = [&](const CLocNote& note) {
            return page.Image().BlackCount(note.headRect) < (note.filled ? LeastFullFilled : LeastFullHollow) * usual;
        };
        for (const Span& columns : BarsOf(staff)) {
            Bar bar{index, columns};
            bool onlySmall = true;
            for (const CLocStem& stem : staff.stems)
                if (stem.stemRect.left >= columns.first && stem.stemRect.left < columns.end && !stem.notes.IsEmpty()) {
                    onlySmall &= std::all_of(stem.notes.begin(), stem.notes.end(), isSmall);
                    bar.hasPlainNote |= !stem.HasBeams() && stem.flags == 0;
                }
            if (onlySmall)
                bars.push_back(bar);
        }
    }
}

double CueBars::FullInk(const StaffLocData& staff) const
{
    return fullInk * staff.context.Space() * staff.context.Space();
}

const CueBars::Bar* CueBars::BarAt(const StaffLocData& staff, int x) const
{
    const auto bar = std::find_if(bars.begin(), bars.end(), [&](const Bar& bar) {
        return bar.staff == staff.staffIndex && x >= bar.columns.first && x < bar.columns.end;
    });
    return bar == bars.end() ? nullptr : &*bar;
}

bool CueBars::HasOnlySmallHeads(const StaffLocData& staff, int x) const { return BarAt(staff, x) != nullptr; }

bool CueBars::Hold(const StaffLocData& staff, int x) const
{
    const Bar* bar = BarAt(staff, x);
    return bar != nullptr && bar->hasPlainNote;
}

void FindCueHeads(const CLocMgrSet& page)
{
    const CueBars cues(page);
    ShareWork(page.StaffCount(), [&](int index) {
        StaffLocData& staff = page.StaffData(index);
        for (CLocStem& stem : staff.stems) {
            // Through the usual window, a small filled head looks hollow, because of the paper around it.
            const bool looksHollow = stem.notes.Count() == 1 && !stem.filledHeads;
            if ((!stem.notes.IsEmpty() && !looksHollow) || !cues.HasOnlySmallHeads(staff, stem.stemRect.left))
                continue;
            const std::optional<CLocNote> head = FindSmallHead(stem, staff);
            if (head && (looksHollow ? head->filled : IsStem(stem, staff))) {
                stem.notes.Clear();
                CompleteWithHead(stem, *head, staff);
            }
        }
    });
}

} // namespace vx
