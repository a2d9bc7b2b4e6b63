// The mark that presses the pedal, and the star that releases it.

#include "Recognition/builder/ScoreBuilder.h"
#include "Recognition/localisation/LocMgrSet.h"
#include "Recognition/marks/Symbol.h"
#include "Recognition/neural/SymbolCodes.h"
#include "Recognition/neural/Trevakin.h"
#include "Score/Chunks/Signs/PedalChunk.h"

#include <climits>

namespace vx {

namespace {

constexpr double LeastStarDensity = 0.4;
constexpr double DarkestCurl = 0.7; // ink of a column

// Of the curve over the P, in spaces
constexpr double WidestCurve = 3.5;
constexpr double EndReach = 0.4;
constexpr int LeastInkAtEnds = 250; // per mille
constexpr double NearestMiddle = 0.6, FarthestMiddle = 2.2, HighestMiddle = 0.6,
                 LowestMiddle = 1.4; // of the whole sign
constexpr double SizeOfWindow = 4.1; // that shows the whole sign to the network
constexpr int StepsInSpace = 5, LeastWindows = 5, LeastWindowsOnNotes = 2;

constexpr double LeastStemOfFlat = 0.72; // of the height above its bowl
constexpr double HighestPiece = 2.3;     // in spaces; a whole flat, sharp or natural is higher

/// Behind the tall P there is at most one gap, and behind that only the full stop. Where the letters touch, the P may
/// be all curls.
bool HasColumnsOfPed(const Profile& ink, int height, int space)
{
    if (ink.min > 0 && ink.max < DarkestCurl * height)
        return true;
    if (ink.IndexOfMax({0, ink.Size()}) >= ink.Size() / 3)
        return false;
    if (ink.min > 0)
        return true;
    int limit = int(0.9 * height), gaps = 0;
    bool isBehindP = false;
    for (int i = 0; i < ink.Size(); ++i) {
        if (ink[i] == ink.max)
            gaps = 0, isBehindP = true;
        gaps += ink[i] == 0 && (i == 0 || ink[i - 1] > 0);
        if (ink[i] == 0 && isBehindP)
            limit = space / 2;
        if (gaps > 1 || ink[i] > limit)
            return false;
    }
    return true;
}

} // namespace

void CPedalSymbol::EmitSymbol(int index, CScoreBuilder& builder, int cursor)
{
    // It stands below the hands that it sounds with, however near the next line is.
    builder.SetCursorToStaffAbove(cursor, GetAt(index).rect.Center());
    const bool presses = networkCode == trevakin::SymbolCode::PedalDown;
    builder.AddPedal(cursor, GetAt(index).rect, presses ? CPedalChunk::Press : CPedalChunk::Release);
}

CPedalPed::CPedalPed(CLocMgrSet& set)
    : CPedalSymbol(set, trevakin::SymbolCode::PedalDown, 3, {278, 167, 25, 13, 0, 5}, 45)
{}

bool CPedalPed::HasShape(const MeasuredGlyph& glyph) const
{
    const CRect& box = glyph.box;
    const int s = glyph.staff.Space();
    if (glyph.Width() < 2.9 || glyph.Width() > 3.8 || glyph.Height() < 1.62 || glyph.Height() > 2.3 ||
        box.bottom < glyph.staff.LinesAt(box.Center().x).Top())
        return false;

    // Its letters join at the foot.
    const Profile rows = glyph.image.Rows(box);
    if (rows.max < 1.6 * s - 3 || rows.Max({3 * rows.Size() / 4, rows.Size()}) + 3 < rows.max ||
        !HasColumnsOfPed(glyph.image.Columns(box), box.Height(), s))
        return false;
    for (int y = box.top + box.Height() / 3; box.bottom - y > 0.2 * s; ++y)
        if (glyph.image.BlackCount(CRect(box.left, y, box.Center().x + 1, y + 1)) == 0)
            return false;
    return true;
}

bool CPedalPed::HasCurve(const CRect& arc, int space) const
{
    // Unlike a slur, it goes on at both ends.
    const int reach = int(EndReach * space);
    const auto goesOnIn = [&](int left) {
        const CRect beyond(left, arc.bottom - reach, left + reach, arc.bottom + reach);
        return set.Image().BlackPerMille(RectToXYWH(set.Image().Clipped(beyond))) >= LeastInkAtEnds;
    };
    if (arc.Width() > WidestCurve * space || !goesOnIn(arc.left - reach) || !goesOnIn(arc.right))
        return false;

    return IsSeenFrom({arc.left + int(NearestMiddle * space), arc.top + int(HighestMiddle * space),
                       arc.left + int(FarthestMiddle * space), arc.top + int(LowestMiddle * space)},
                      space, LeastWindows);
}

bool CPedalPed::EndsInFlat(CPoint bowl, int space) const
{
    // The stem of a flat stands straight, the stroke over the d is bent.
    const CRect aboveBowl = set.Image().Clipped(
        {bowl.x - 7 * space / 10, bowl.y - 8 * space / 5, bowl.x + space / 10, bowl.y - 7 * space / 10});
    const CRect middles(bowl.x - 8 * space / 5, bowl.y - space, bowl.x - 2 * space / 5, bowl.y - space / 5);
    return set.Image().ColumnProfile(aboveBowl).max < LeastStemOfFlat * aboveBowl.Height() &&
           IsSeenFrom(middles, space, LeastWindowsOnNotes);
}

bool CPedalPed::LeavesPiece(const CRect& piece, int space) const
{
    CRect middles(piece.Center(), piece.Center());
    middles.Grow(8 * space / 5, space);
    return piece.Height() < HighestPiece * space && IsSeenFrom(middles, space, LeastWindowsOnNotes);
}

/// A single window may deceive the network.
bool CPedalPed::IsSeenFrom(const CRect& middles, int space, int leastWindows) const
{
    const int side = int(SizeOfWindow * space);
    int windows = 0;
    for (int i = 0; middles.left + i * space / StepsInSpace <= middles.right; ++i)
        for (int j = 0; middles.top + j * space / StepsInSpace <= middles.bottom; ++j) {
            const XYWHRect window{middles.left + i * space / StepsInSpace - side / 2,
                                  middles.top + j * space / StepsInSpace - side / 2, side, side};
            windows += set.IsInsidePage(window) && set.engine->RecognizePedalMark(window).code == NetworkCode();
            if (windows >= leastWindows)
                return true;
        }
    return false;
}

CPedalStar::CPedalStar(CLocMgrSet& set)
    : CPedalSymbol(set, trevakin::SymbolCode::PedalRelease, INT_MAX, {227, 8, 5, 2, 0, 0}, 35)
{}

bool CPedalStar::HasShape(const MeasuredGlyph& glyph) const
{
    const CRect& box = glyph.box;
    const int s = glyph.staff.Space();
    const Profile rows = glyph.image.Rows(box);
    if (glyph.Width() < 0.7 || glyph.Height() < 0.7 || glyph.Density() < LeastStarDensity || rows.min == 0 ||
        box.bottom < set.StaffData(0).context.LinesAt(box.Center().x).Top())
        return false;
    for (int i = 0; i < rows.Size(); ++i)
        if (rows[i] == box.Width() && std::abs(box.Height() - 2 * i) > 0.4 * s)
            return false;

    // No stem stands at its left.
    const Run first = glyph.image.BlackRunFrom(box.left, box.Center().y);
    for (int x = first.start; x < first.end; ++x)
        if (glyph.image.ColumnRunAt(x, box.Center().y).Length() > 2 * s)
            return false;
    return true;
}

} // namespace vx
