#include "Recognition/marks/TrillTest.h"

#include "Recognition/localisation/LocMgrSet.h"
#include "Recognition/localisation/PlaceQueries.h"
#include "Recognition/marks/Words.h"
#include "Recognition/neural/SymbolCodes.h"
#include "Recognition/neural/Trevakin.h"
#include "Recognition/page/RegionFill.h"

namespace vx {

namespace {

// Width to height, per mille
constexpr int WidestLoneT = 750, WidestKnob = 1500, NarrowestTrill = 800, WidestTrill = 1500;
constexpr int LeastInkAtTopLeft = 100; // per mille
constexpr int LeastCoverByWord = 700;  // per mille

constexpr double UsualWidth = 2.45; // spaces

// The wavy line behind it, in spaces
constexpr double ThickestWave = 0.8, HighestWave = 1.1, ShortestWave = 1;
constexpr double ShortestTouchingWave = 2; // anything may touch a letter
constexpr int FewestTurnsOfWave = 3;       // a slur has one

// The same above the start of a line, without letters
constexpr int ShortestWaveAlone = 3, HighestWaveAboveStaff = 9, WidestStartOfLine = 20, FarthestWaveFromEnd = 3;

XYWHRect Joined(const XYWHRect& a, const XYWHRect& b)
{
    CRect both;
    both.Union(RectFromXYWH(a), RectFromXYWH(b));
    return RectToXYWH(both);
}

XYWHRect ProbeBehind(const XYWHRect& box)
{
    return {box.Right(), box.y + box.height / 4, box.height / 3, box.height / 3};
}
int LargestLetter(int space) { return 11 * space / 4 + 2; } // both, where they touch; heavy ink makes them wider

/// Follows a thin stroke that goes up and down within a narrow band, as no slur does. Returns the column where it ends;
/// that of the start when there is none.
int EndOfWave(const CRunLengthImage& image, CPoint start, int space)
{
    const int thickest = int(ThickestWave * space), highest = int(HighestWave * space), least = std::max(1, space / 8);
    Run run = image.ColumnRunAt(start.x, start.y);
    int x = start.x, top = run.start, bottom = run.end;
    int extreme = run.Middle(), direction = 0, turns = 0;
    while (run.black && run.Length() <= thickest && x < image.Width()) {
        top = std::min(top, run.start);
        bottom = std::max(bottom, run.end);
        if (bottom - top > highest)
            break;
        const int step = run.Middle() - extreme, way = step > 0 ? 1 : -1;
        if (std::abs(step) >= least && way != direction)
            direction = way, ++turns;
        if (way == direction)
            extreme = run.Middle();
        const Run last = std::exchange(run, {});
        image.ForEachBlackRunOfColumn(++x, last.start - 1, last.end + 1, [&](const Run& met) { run = met; });
    }
    return turns >= FewestTurnsOfWave ? x : start.x;
}

/// The wavy line above the start of a staff, behind its clef and key; empty without one.
CRect WaveAtStartOfLine(const CLocMgrSet& set, int staff)
{
    const StaveParams& params = set.StaffData(staff).context;
    const int s = params.Space();
    for (int x = params.record->xStart + s; x < params.record->xStart + WidestStartOfLine * s; ++x) {
        const int top = params.LinesAt(x).Top();
        int end = x;
        CRect wave;
        set.UnerasedImage().ForEachBlackRunOfColumn(
            x, top - HighestWaveAboveStaff * s, top - s / 2, [&](const Run& run) {
                if (const int reach = EndOfWave(set.UnerasedImage(), {x, run.Middle()}, s); reach > end)
                    end = reach, wave = {x, run.Middle() - s / 2, end, run.Middle() + s / 2};
            });
        if (end - x >= ShortestWaveAlone * s && !StandsBeforeMusic(set, staff, wave))
            return wave;
    }
    return {};
}

} // namespace

void FindTrillsThatGoOn(CLocMgrSet& set)
{
    const std::vector<StaffRange> systems = set.Staves().Systems();
    for (size_t i = 0; i + 1 < systems.size(); ++i)
        for (int rank = 0; rank < systems[i].Count() && systems[i].Count() == systems[i + 1].Count(); ++rank) {
            const int staff = systems[i].first + rank, next = systems[i + 1].first + rank;
            const int s = set.Staves()[staff].space, end = set.Staves()[staff].xEnd;
            for (int index = 0; index < set.trills.GetCount(); ++index) {
                CLocMgr::TLocMgrData& trill = set.trills.GetAt(index);
                if (trill.staff != staff || trill.rect.Width() < ShortestWaveAlone * s ||
                    trill.rect.right < end - FarthestWaveFromEnd * s)
                    continue;
                if (const CRect wave = WaveAtStartOfLine(set, next);
                    !wave.IsEmpty() && !set.trills.Overlaps(RectToXYWH(wave))) { // one that has letters is another
                    trill.value |= CLocMgrTrill::GoesOnInNextLine;
                    set.trills.Add(next, wave, CLocMgrTrill::ComesFromLineBefore);
                    break;
                }
            }
        }
}

XYWHRect TrillTest::Run(const XYWHRect& candidate) const
{
    const XYWHRect free = PartAboveStaff(candidate);
    const StaveParams* staff = StaffBelow(free);
    if (!staff || HangsOnSmallNote(free, staff->Space()))
        return {};
    const int s = staff->Space(), wave = StartOfWave(free, s);
    XYWHRect trill = RunWithin({0, wave}, free, *staff);
    // The arm of the r may lead into the wave.
    if (const int usualEnd = free.x + int(UsualWidth * s); trill.IsEmpty() && wave < usualEnd)
        trill = RunWithin({0, usualEnd}, free, *staff);
    if (const int top = BottomOfFinger(free, s); trill.IsEmpty() && top > free.y)
        trill = RunWithin({top, wave}, {free.x, top, free.width, free.Bottom() - top}, *staff);
    return trill;
}

/// Right below a high one, its slur crosses a ledger line as the letter t does its bar.
bool TrillTest::HangsOnSmallNote(const XYWHRect& candidate, int space) const
{
    const CRect box = RectFromXYWH(candidate);
    const std::vector<Rect16> notes = set.graceNotes.Rects();
    return std::any_of(notes.begin(), notes.end(), [&](const CRect& note) {
        return note.left < box.right && note.right > box.left && std::abs(box.top - note.bottom) < space;
    });
}

/// With its letters within those borders.
XYWHRect TrillTest::RunWithin(Borders borders, const XYWHRect& candidate, const StaveParams& staff) const
{
    const int s = staff.Space();
    XYWHRect box = LetterIn(
        {candidate.x, candidate.y, (std::min(candidate.Right(), borders.right) - candidate.x) / 2, candidate.height},
        LargestLetter(s), borders);
    if (box.height < s)
        return {};
    box = Joined(box, FindR(box, s, borders));

    // The knob of the r may have come loose.
    const XYWHRect knob = LetterIn(ProbeBehind(box), box.height / 2, borders);
    if (const int least = std::max(2, (box.height + 2) / 5); // specks are smaller
        knob.Area() >= least * least && PerMille(knob.width, knob.height) <= WidestKnob)
        box = Joined(box, knob);

    const int shape = PerMille(box.width, box.height), side = 2 * std::max(box.width, box.height);
    if (box.width < (3 * s + 2) / 4 || shape < NarrowestTrill || shape > WidestTrill || !HasWeightOfTrill(box))
        return {};
    if (HasLetterBefore(staff, RectFromXYWH(box)) || StandsWithinWord(box))
        return {};
    const auto looksLikeTrill = [&](int size) {
        XYWHRect square{box.CentreX() - size / 2, box.CentreY() - size / 2, size, size};
        set.ClipToPage(square);
        return set.engine->RecognizeTrill(square).code == trevakin::SymbolCode::Trill;
    };
    return looksLikeTrill(side) || (borders.top > 0 && looksLikeTrill(side * 7 / 8)) ? box : XYWHRect();
}

CRect TrillTest::WithWave(const XYWHRect& trill) const
{
    CRect all = RectFromXYWH(trill);
    const StaveParams* staff = StaffBelow(trill);
    const int s = staff != nullptr ? staff->Space() : 0;
    for (int x = all.right - s / 2; x < trill.Right() + s && all.right == trill.Right(); ++x)
        set.Image().ForEachBlackRunOfColumn(x, all.top, all.bottom, [&](const vx::Run& run) {
            if (const int end = EndOfWave(set.Image(), {x, run.Middle()}, s); end - x >= ShortestWave * s)
                all.right = end;
        });
    return all;
}

CRect TrillTest::WithoutNeighbours(const CRect& word, int space) const
{
    XYWHRect letters = RectToXYWH(word);
    letters.width = std::min(letters.width, int(UsualWidth * space));
    return WithWave(letters);
}

/// A slur that begins at the foot of the letters may be one glyph with them, and reach into the staff.
XYWHRect TrillTest::PartAboveStaff(XYWHRect candidate) const
{
    for (const int staff : set.StavesOverlapping(candidate)) {
        const int top = set.StaffData(staff).context.LinesAt(candidate.CentreX()).OuterTop();
        candidate.height = std::min(candidate.height, top - 1 - candidate.y);
    }
    return candidate;
}

/// The row where the letters may begin below a finger that touches them; the top of a glyph that is not high enough.
int TrillTest::BottomOfFinger(const XYWHRect& candidate, int space) const
{
    const int least = 5 * space / 4;
    int row = candidate.y, narrowest = std::max(2, space / 6) + 1;
    if (candidate.height > LargestLetter(space) && candidate.height < 2 * LargestLetter(space))
        for (int y = candidate.y + least; y < candidate.Bottom() - least; ++y)
            if (const int ink = set.Image().BlackCount(CRect{candidate.x, y, candidate.Right(), y + 1});
                ink < narrowest)
                narrowest = ink, row = y;
    return row;
}

/// Null for a candidate that touches a staff, or lies below the last one.
const StaveParams* TrillTest::StaffBelow(const XYWHRect& candidate) const
{
    if (!set.IsInsidePage(candidate) || !set.StavesOverlapping(candidate).empty())
        return nullptr;
    for (int i = 0; i < set.StaffCount(); ++i)
        if (const StaveParams& staff = set.StaffData(i).context;
            staff.LinesAt(candidate.CentreX()).Bottom() >= candidate.y)
            return &staff;
    return nullptr;
}

/// The column where a wavy line touches the letters, or the width of the page.
int TrillTest::StartOfWave(const XYWHRect& candidate, int space) const
{
    const CRunLengthImage& image = set.Image();
    for (int x = candidate.x + space; x < candidate.x + LargestLetter(space); ++x) {
        std::optional<vx::Run> only;
        int runs = 0;
        image.ForEachBlackRunOfColumn(x, candidate.y, candidate.Bottom(),
                                      [&](const vx::Run& run) { only = run, ++runs; });
        if (runs == 1 && EndOfWave(image, {x, only->Middle()}, space) - x >= ShortestTouchingWave * space)
            return x;
    }
    return image.Width();
}

/// The box of the ink that is nearest to the middle of a probe, within the borders; empty when that is larger than a
/// letter.
XYWHRect TrillTest::LetterIn(XYWHRect probe, int largest, Borders borders) const
{
    set.ClipToPage(probe);
    if (probe.IsEmpty() || largest <= 0)
        return {};
    CRect around = RectFromXYWH(probe);
    around.Grow(largest + 1, largest + 1); // No ink beyond it can belong to a letter of that size.
    around.right = std::min(around.right, borders.right);
    around.top = std::max(around.top, borders.top);
    const auto longestRun = [&](int y) {
        int longest = 0;
        set.Image().ForEachBlackRunOfRow(y, probe.x, probe.x + largest,
                                         [&](const vx::Run& run) { longest = std::max(longest, run.Length()); });
        return longest;
    };
    for (int y = probe.CentreY(); y < around.bottom; ++y) // A letter may stand on a beam, whose edge may be uneven.
        if (longestRun(y) > largest + largest / 4)
            for (around.bottom = y; y - around.bottom < largest / 8 && longestRun(around.bottom - 1) > largest / 4;)
                --around.bottom;
    around = set.Image().Clipped(around);
    if (around.IsEmpty() || probe.Right() > borders.right)
        return {};
    const trevakin::Image ink = MakeInkImage(set.Image(), around);
    const std::optional<CPoint> seed =
        FindZeroSpiral(ink, {probe.x - around.left, probe.y - around.top, probe.width, probe.height});
    XYWHRect letter = seed ? RegionFill(ink).Fill(*seed, {largest, largest}) : XYWHRect();
    if (!letter.IsEmpty())
        letter.x += around.left, letter.y += around.top;
    return letter;
}

XYWHRect TrillTest::FindR(const XYWHRect& t, int space, Borders borders) const
{
    if (PerMille(t.width, t.height) > WidestLoneT)
        return {};
    const XYWHRect r = LetterIn(ProbeBehind(t), t.height, borders);
    const bool standsBeside = r.x >= t.CentreX() && r.Right() <= t.CentreX() + LargestLetter(space) - t.width / 2 &&
                              r.y >= t.y && r.Bottom() <= t.y + t.height * 6 / 5 && 2 * r.height >= t.height;
    return standsBeside ? r : XYWHRect();
}

/// A word was read there, and has nearly as much ink on both sides. A staccato beside a finger looks like the knob of
/// the r, but nobody is sure of a digit where a trill is.
bool TrillTest::StandsWithinWord(const XYWHRect& box) const
{
    const auto ink = [&](int shift) {
        return set.Image().BlackPerMille({box.x + shift, box.y, box.width, box.height});
    };
    const bool isAmongLetters = 4 * std::min(ink(-box.width), ink(box.width)) >= 3 * ink(0);
    const auto isSureDigit = [](const SymbolResult& word) {
        return std::isdigit(uint8_t(word.Recognized[0])) != 0 && word.SureLetters.FindAnyOf("!") == 0;
    };
    const auto isThere = [&](const SymbolResult& word) {
        return PerMille(RectIntersectionArea(RectToXYWH(word.rect), box), box.Area()) >= LeastCoverByWord &&
               (isAmongLetters || isSureDigit(word));
    };
    return std::any_of(set.TextLines().begin(), set.TextLines().end(),
                       [&](const LineResult& line) { return std::any_of(line.begin(), line.end(), isThere); });
}

/// The t is the heavier letter, although a thin flourish may stand before it. Farthest left reaches its crossbar, but
/// the foot of the f of "fp".
bool TrillTest::HasWeightOfTrill(const XYWHRect& box) const
{
    const CRunLengthImage& image = set.Image();
    if (image.BlackCount(XYWHRect{box.x, box.y, box.width / 8, 2 * box.height / 3}) == 0)
        return false;
    const Profile columns = image.Columns(RectFromXYWH(box)), rows = image.Rows(RectFromXYWH(box));
    const auto thirds = [](const Profile& ink) {
        const int size = ink.Size(), third = size / 3, middle = (size - third) / 2;
        return std::array{ink.Sum({0, third}), ink.Sum({middle, middle + third}), ink.Sum({size - third, size})};
    };
    const auto [left, centre, right] = thirds(columns);
    const auto [top, middle, bottom] = thirds(rows);
    return 4 * columns.Sum({0, box.width / 2}) >= 3 * columns.Sum({box.width - box.width / 2, box.width}) &&
           bottom <= std::max(top, middle) && right <= std::max(left, centre) &&
           image.BlackPerMille({box.x, box.y, box.width / 2, box.height / 4}) >= LeastInkAtTopLeft;
}

} // namespace vx
