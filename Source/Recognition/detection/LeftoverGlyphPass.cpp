#include "Recognition/detection/LeftoverGlyphPass.h"

#include "Framework/Threads/SharedWork.h"
#include "Recognition/SignSizes.h"
#include "Recognition/beams/StemBeams.h"
#include "Recognition/detection/CandidateSegmentation.h"
#include "Recognition/lines/StaffGauge.h"
#include "Recognition/lines/ThinStrokes.h"
#include "Recognition/localisation/LocMgrSet.h"
#include "Recognition/localisation/PlaceQueries.h"
#include "Recognition/localisation/StaffOfMark.h"
#include "Recognition/localisation/SymbolErasure.h"
#include "Recognition/localisation/TextQueries.h"
#include "Recognition/marks/DynamicSpotter.h"
#include "Recognition/marks/RepeatedDigits.h"
#include "Recognition/marks/TrillTest.h"
#include "Recognition/marks/Turns.h"
#include "Recognition/neural/ImageOperations.h"
#include "Recognition/neural/SymbolCodes.h"
#include "Recognition/neural/Trevakin.h"
#include "Recognition/notes/AccidentalFinder.h"
#include "Recognition/notes/LooseTremolos.h"

#include <QScopeGuard>

#include <climits>
#include <cmath>
#include <set>
#include <tuple>

namespace vx {

namespace {

namespace Code = trevakin::SymbolCode;

constexpr float LeastMargin = 0.5f;
constexpr double LeastBarInItsSpace = 0.7;                        // of its height
constexpr int LeastPartOfWholeNotes = 700, LeastPartOfHead = 500; // per mille, of a rest that is none
constexpr int Ink = 0;
constexpr double ThicknessOfHead = 0.45, ThicknessOfSmallHead = 0.33; // spaces
constexpr double LeastInkOfSign = 0.25;                               // of a square space

/// All in spaces.
struct RestRule
{
    int code, kind;
    double leastHeight, beyondStaff;
};
constexpr RestRule RestRules[] = {
    {Code::QuarterRest, RestKind::Quarter, 1.5, 0.5},
    {Code::EighthRest, RestKind::Eighth, 1.5, 0.5},
    {Code::SixteenthRest, RestKind::Sixteenth, 2, 0.5},
    {Code::ThirtySecondRest, RestKind::ThirtySecond, 2, 0.25}, // its knobs may touch the outer lines
    {Code::SixtyFourthRest, RestKind::SixtyFourth, 2, 0},
    {Code::HundredTwentyEighthRest, RestKind::HundredTwentyEighth, 2, 0},
};

struct AccidentalRule
{
    int code, accidental;
    bool hasBowlBelow;
};
constexpr AccidentalRule AccidentalRules[] = {
    {Code::Sharp, AccidentalCode::Sharp, false},
    {Code::Flat, AccidentalCode::Flat, true},
    {Code::Natural, AccidentalCode::Natural, false},
    {Code::DoubleFlat, AccidentalCode::DoubleFlat, true},
    {Code::DoubleSharp, AccidentalCode::DoubleSharp, false},
};

/// The thin black run at a row, or the nearer one beside it; a white run when there is none.
Run SliceNear(const CRunLengthImage& image, int x, int y, int halfSpace)
{
    const Run here = image.ColumnRunAt(x, y);
    if (here.black)
        return here.Length() <= halfSpace ? here : Run();
    const Run above = image.ColumnRunAt(x, here.start - 1), below = image.ColumnRunAt(x, here.end);
    const auto isThin = [&](const Run& run) { return run.black && run.Length() < halfSpace; };
    const bool takesAbove = isThin(above) && (!isThin(below) || y - above.end <= below.start - y);
    const Run& nearer = takesAbove ? above : below;
    const int distance = takesAbove ? y - above.end : below.start - y;
    return isThin(nearer) && distance <= std::max(2, 2 * halfSpace / 3) ? nearer : Run();
}

bool HasSizeOfSymbol(const XYWHRect& box, int s)
{
    return std::min(box.width, box.height) > s / 2 && box.width < 11 * s / 2 && box.height < 10 * s;
}

/// A whole or a half rest lies in the second space from the top.
int KindOfRestBar(const XYWHRect& box, const StaveParams& staff)
{
    const StaffSegment lines = staff.LinesAt(box.CentreX());
    const int s = staff.Space(), upper = lines.lineY[1], lower = lines.lineY[2];
    if (lines.lineCount != 5 || box.height > s || box.width > 2 * s || box.width <= box.height ||
        VerticalOverlap(box, {0, upper, 1, lower - upper + 1}) < LeastBarInItsSpace * box.height)
        return RestKind::None;
    return lower - box.Bottom() + 1 <= box.y - upper ? RestKind::Half : RestKind::Whole;
}

/// What is left of two whole notes above each other looks like a quarter rest, the rim of a head on a line like a half
/// rest.
bool LiesOnNotes(const StaffLocData& staff, const CRect& rest)
{
    const auto lieMostlyOn = [&](const CRect& heads, int leastPart) {
        return PerMille(RectIntersectionArea(heads, rest), rest.Width() * rest.Height()) >= leastPart;
    };
    return std::any_of(staff.stems.begin(), staff.stems.end(), [&](const CLocStem& stem) {
        return stem.stemless ? lieMostlyOn(stem.notesRect, LeastPartOfWholeNotes)
                             : std::any_of(stem.notes.begin(), stem.notes.end(), [&](const CLocNote& note) {
                                   return lieMostlyOn(note.headRect, LeastPartOfHead);
                               });
    });
}

/// Thin pieces that are no symbols of their own: the bracket of an accidental that was read, at whose height there is
/// no room for another one, and the side of a head that is wider than it was read.
bool IsPartOfReadNote(const CRect& rect, const StaffLocData& staff)
{
    constexpr double Widest = 0.75, FarthestFromSign = 0.5, HighestSide = 1.3, FarthestFromHead = 0.15; // spaces
    const double s = staff.context.Space();
    const auto isBeside = [&](const CRect& other, double distance) {
        return std::max(other.left - rect.right, rect.left - other.right) <= distance * s &&
               2 * std::abs(rect.Center().y - other.Center().y) <= s;
    };
    return rect.Width() <= Widest * s && std::any_of(staff.stems.begin(), staff.stems.end(), [&](const CLocStem& stem) {
               return std::any_of(stem.notes.begin(), stem.notes.end(), [&](const CLocNote& note) {
                   return (note.HasAccidental() && isBeside(note.accRect, FarthestFromSign)) ||
                          (rect.Height() <= HighestSide * s && isBeside(note.headRect, FarthestFromHead));
               });
           });
}

/// A natural before a flat or a sharp takes back one of two, and says nothing that the other does not.
bool BelongsToAccidental(const CRect& natural, const StaffLocData& staff)
{
    const int farthest = staff.context.Space() / 2;
    return std::any_of(staff.stems.begin(), staff.stems.end(), [&](const CLocStem& stem) {
        return std::any_of(stem.notes.begin(), stem.notes.end(), [&](const CLocNote& note) {
            return note.HasAccidental() && std::abs(note.accRect.left - natural.right) <= farthest &&
                   std::abs(note.accRect.Center().y - natural.Center().y) <= 2 * farthest;
        });
    });
}

/// The shortest line of a beam is only a stub beside a stem. Where it was missed, the measure has shown the length.
bool IsStubOfBeam(const CRect& rect, const StaffLocData& staff)
{
    constexpr double Widest = 1.3, Highest = 1.1, FarthestFromStem = 0.5, FarthestFromBeam = 1; // spaces
    const double s = staff.context.Space();
    const auto isNear = [&](const CRect& beams) {
        const int y = rect.Center().y;
        return !beams.IsEmpty() && std::max(beams.top - y, y - beams.bottom) <= FarthestFromBeam * s;
    };
    return rect.Width() <= Widest * s && rect.Height() <= Highest * s &&
           std::any_of(staff.stems.begin(), staff.stems.end(), [&](const CLocStem& stem) {
               const int distance = std::max(stem.stemRect.left - rect.right, rect.left - stem.stemRect.right);
               return std::abs(distance) <= FarthestFromStem * s &&
                      (isNear(BeamedStemPart(stem, CLocStem::Upper)) || isNear(BeamedStemPart(stem, CLocStem::Lower)));
           });
}

void EraseStaffLines(CPageEraser& page, const StaffLineSlices& lines)
{
    lines.SlicesInRect({0, 0, INT_MAX, INT_MAX}, [&](const XYWHRect& slice) { page.EraseRect(RectFromXYWH(slice)); });
}

CPageEraser WithoutStaffLines(CPageEraser page, const StaffLineSlices& lines)
{
    EraseStaffLines(page, lines);
    page.RebuildRuns();
    return page;
}

/// Whether it is large enough for most of a head or of the bar of a rest, and no slur that runs into a line of the
/// staff: that leaves most of its flat box white, while a beam fills it, or it makes one flat piece with the line,
/// which is longer than a head and not as high. Close to the lines that says enough; farther out, where dynamics,
/// hairpins and words stand, it has to be a whole head, or taller than wide.
bool MayBeOfNote(const InkPiece& piece, const StaveParams& staff)
{
    constexpr double LeastArea = 0.6, SmallestSide = 0.6, Near = 1.1, Farthest = 3; // spaces
    constexpr double LeastSlimness = 1.4, MostSlimness = 7;                         // a barline is slimmer
    constexpr double LowestHead = 0.8, HighestHead = 1.3, WidestHead = 2.3;         // spaces, with a ledger line
    const StaffSegment lines = staff.LinesAt(piece.rect.Center().x);
    const int y = piece.rect.Center().y, outside = std::max(lines.Top() - y, y - lines.Bottom());
    const double s = staff.Space(), width = piece.rect.Width() / s, height = piece.rect.Height() / s;
    const bool isWholeHead = height >= LowestHead && height <= HighestHead && width <= WidestHead;
    const int restBar = KindOfRestBar(RectToXYWH(piece.rect), staff);
    const bool holdsLine = std::any_of(lines.lineY.begin(), lines.lineY.begin() + lines.lineCount,
                                       [&](int line) { return piece.rect.top <= line && line < piece.rect.bottom; });
    const bool isSlur = width > 2 * height && (2 * piece.area < piece.rect.Width() * piece.rect.Height() ||
                                               (holdsLine && height < LowestHead && restBar == RestKind::None));
    return piece.area >= LeastArea * s * s && std::min(width, height) >= SmallestSide &&
           height <= MostSlimness * width && !isSlur && restBar != RestKind::Whole && // which an empty bar gets
           (outside <= Near * s || (outside <= Farthest * s && (isWholeHead || height >= LeastSlimness * width)));
}

/// A grace note with its stem and its flag is as tall as others are wide: nothing else that is left has its size.
bool MayBeGraceNote(const InkPiece& piece, const StaveParams& staff)
{
    constexpr double LeastArea = 0.65, Narrowest = 0.7, Widest = 1.5, Lowest = 2.3, Highest = 3.6; // spaces
    const double s = staff.Space(), width = piece.rect.Width() / s, height = piece.rect.Height() / s;
    return piece.area >= LeastArea * s * s && width >= Narrowest && width <= Widest && height >= Lowest &&
           height <= Highest;
}

/// Small notes come in groups, and may have accidentals: what is left right beside one, as large as its head, is
/// another of them. The rectangles are those of the small notes.
bool StandsBySmallNote(const InkPiece& piece, const std::vector<Rect16>& smallNotes, const StaveParams& staff)
{
    constexpr double LeastArea = 0.25, Narrowest = 0.4, Widest = 1.1, Lowest = 0.55, Highest = 1.7; // spaces
    constexpr double FarthestBeside = 1.5;
    const double s = staff.Space(), width = piece.rect.Width() / s, height = piece.rect.Height() / s;
    return piece.area >= LeastArea * s * s && width >= Narrowest && width <= Widest && height >= Lowest &&
           height <= Highest && std::any_of(smallNotes.begin(), smallNotes.end(), [&](CRect note) {
               note.Grow(int(FarthestBeside * s), int(s / 2));
               return note.Contains(piece.rect.Center());
           });
}

/// Words keep clear of the staves, and no stroke of theirs is as thick as a head.
bool IsInText(const InkPiece& piece, double thickness, const CLocMgrSet& set, const StaveParams& staff)
{
    constexpr double ThickestLetter = 0.6; // spaces
    const StaffSegment lines = staff.LinesAt(piece.rect.Center().x);
    const bool reachesIntoStaff = piece.rect.bottom > lines.Top() + 1 && piece.rect.top < lines.Bottom() - 1;
    return set.OverlapsText(RectToXYWH(piece.rect)) &&
           !(reachesIntoStaff && thickness >= ThickestLetter * staff.Space());
}

} // namespace

StaffLineSlices::StaffLineSlices(const CLocMgrSet& set)
{
    for (const StaffRecord& staff : set.Staves().staves)
        for (int line = 0; line < staff.LineCount(); ++line) {
            Line& found = lines.emplace_back();
            for (int k = 1; k < staff.segmentCount; ++k) {
                const StaffSegment &from = staff.segments[k - 1], &to = staff.segments[k];
                const int rise = to.lineY[line] - from.lineY[line], rows = rise > 0 ? rise + 1 : rise - 1;
                for (int x = from.x; x < to.x; ++x) {
                    const int y = from.lineY[line] + rows * (x - from.x) / (to.x - from.x + 1);
                    if (const Run run = SliceNear(set.UnerasedImage(), x, y, staff.space / 2); run.black) {
                        const Span& rows = found.rows;
                        found.rows = found.slices.empty()
                                         ? Span{run.start, run.end}
                                         : Span{std::min(rows.first, run.start), std::max(rows.end, run.end)};
                        found.slices.push_back({x, run.start, 1, run.Length()});
                    }
                }
            }
        }
}

LeftoverGlyphPass::LeftoverGlyphPass(CLocMgrSet& set, CPageEraser remainder)
    : set(set), slices(set), page(WithoutStaffLines(std::move(remainder), slices)), ink(page.InkImage())
{}

void LeftoverGlyphPass::FindFreedSigns()
{
    constexpr double LowestLetter = 1.2, NarrowestLetter = 0.7; // spaces
    const CLocMgrSet::ShownPage alone(set, page.Runs());
    EraseSlurs();
    const trevakin::Image withSlurs = std::exchange(ink, page.InkImage());
    const auto showSlurs = qScopeGuard([&] { ink = withSlurs; });
    trevakin::Trevakin engine = *set.engine;
    engine.onQuestion = nullptr;
    engine.SetPageImage(std::make_shared<trevakin::Image>(ink));
    const trevakin::Trevakin* const printed = std::exchange(set.engine, &engine);
    const auto showPrinted = qScopeGuard([&] { set.engine = printed; });

    const std::vector<Rect16> glyphs = FreeGlyphs();
    FindTurns(set, glyphs);
    AddFreedDigits(glyphs);
    const std::vector<XYWHRect> sureDigits = FindRepeatedDigits(set);

    std::vector<Rect16> tall; // Each of these signs has a tall letter.
    std::copy_if(glyphs.begin(), glyphs.end(), std::back_inserter(tall), [&](const Rect16& glyph) {
        const int s = set.NearestStaff(glyph)->context.Space();
        const auto& digits = set.singleDigits.Digits();
        return glyph.Height() >= LowestLetter * s && glyph.Height() <= sizes::TallestLetter * s &&
               glyph.Width() >= NarrowestLetter * s && !LiesInWord(set, glyph) &&
               std::none_of(digits.begin(), digits.end(),
                            [&](const auto& digit) { return RectsOverlap(RectFromXYWH(digit.box), glyph); });
    });
    TakeDynamics(set, SpotDynamics(set, tall));
    const TrillTest test(set);
    const std::vector<XYWHRect> trills =
        ShareResults(int(tall.size()), [&](int i) { return test.Run(RectToXYWH(tall[i])); });
    for (const XYWHRect& trill : trills)
        if (!trill.IsEmpty() && !set.trills.Overlaps(trill))
            set.trills.AddRect(StaffOfTrill(set, RectFromXYWH(trill))->staffIndex, test.WithWave(trill));
    set.singleDigits.FindAtNotes(sureDigits);
}

/// Digits and trills that touch one would be a single glyph with it.
void LeftoverGlyphPass::EraseSlurs()
{
    constexpr int FarthestSlur = 8, ShortestSlur = 5; // spaces
    constexpr double LeastBulge = 0.4;                // likewise; brackets and hairpins are straight
    const auto slursAt = [&](int index) {
        const StaffRecord& staff = set.Staves()[index];
        const int reach = FarthestSlur * staff.space;
        int top = std::min(staff.First().Top(), staff.Last().Top()) - reach,
            bottom = std::max(staff.First().Bottom(), staff.Last().Bottom()) + reach;
        if (index > 0) // up to the middle between two staves
            top = std::max(top, (set.Staves()[index - 1].First().Bottom() + staff.First().Top()) / 2);
        if (index + 1 < set.StaffCount())
            bottom = std::min(bottom, (staff.First().Bottom() + set.Staves()[index + 1].First().Top()) / 2);
        std::vector<ThinStroke> slurs =
            FindThinStrokes(StaffGauge(set, index), set.Image().Clipped({staff.xStart, top, staff.xEnd, bottom}));
        slurs.erase(std::remove_if(slurs.begin(), slurs.end(),
                                   [&](const ThinStroke& stroke) {
                                       return stroke.Width() < ShortestSlur * staff.space ||
                                              std::abs(stroke.Bulge()) < LeastBulge * staff.space;
                                   }),
                    slurs.end());
        return slurs;
    };
    for (const std::vector<ThinStroke>& slurs : ShareResults(set.StaffCount(), slursAt))
        for (const ThinStroke& slur : slurs)
            for (const ThinStroke::Point& point : slur.points) {
                const int y = int(std::lround(point.y)), half = slur.thickness / 2 + 1;
                const vx::Run run = page.Runs().ColumnRunAt(point.x, y);
                const bool isAlone = run.black && run.Length() <= slur.thickness + half;
                page.EraseRect(isAlone ? CRect(point.x, run.start, point.x + 1, run.end)
                                       : CRect(point.x, y - half, point.x + 1, y + half + 1));
            }
    page.RebuildRuns();
}

/// Scraps look like digits, too, but all fingers of a page have one size.
void LeftoverGlyphPass::AddFreedDigits(const std::vector<Rect16>& glyphs)
{
    constexpr size_t FewestKnown = 5;
    constexpr double Lowest = 0.9, Highest = 1.15; // of the usual height
    std::vector<int> heights;
    for (const SingleDigitList::Digit& digit : set.singleDigits.Digits())
        heights.push_back(digit.box.height);
    if (heights.size() < FewestKnown)
        return;
    std::sort(heights.begin(), heights.end());
    const int usual = heights[heights.size() / 2];
    const auto isMark = [&](const Rect16& glyph) { // A strong accent loses its thin side with a staff line.
        const StaffLocData& staff = *set.NearestStaff(glyph);
        return std::any_of(staff.stems.begin(), staff.stems.end(), [&](const CLocStem& stem) {
            for (int mark = 0; mark < CLocStem::MarkKinds; ++mark)
                if (stem.marks >> mark & 1 &&
                    2 * RectIntersectionArea(stem.markRects[mark], glyph) > glyph.Width() * glyph.Height())
                    return true;
            return false;
        });
    };
    for (const Rect16& glyph : glyphs) {
        const auto& known = set.singleDigits.Digits();
        if (glyph.Height() >= Lowest * usual && glyph.Height() <= Highest * usual && !isMark(glyph) &&
            std::none_of(known.begin(), known.end(),
                         [&](const auto& digit) { return RectsOverlap(RectFromXYWH(digit.box), glyph); }))
            set.singleDigits.TryAdd(RectToXYWH(glyph), set.NearestStaff(glyph)->staffIndex);
    }
}

/// Around the staves, each with all the ink that hangs together. A piece may hold several, as a trill and the bracket
/// around its fingers.
std::vector<Rect16> LeftoverGlyphPass::FreeGlyphs()
{
    constexpr int LargestGlyph = 5; // spaces
    std::vector<Rect16> glyphs;
    for (const Rect16& piece : CollectCandidates(page.Runs(), set.Staves(), false)) {
        const int largest = LargestGlyph * set.NearestStaff(piece)->context.Space();
        std::vector<CRect> seen;
        for (int y = piece.top; y < piece.bottom; ++y)
            for (int x = piece.left; x < piece.right; ++x) {
                const auto holdsIt = [&](const CRect& glyph) { return glyph.Contains(CPoint(x, y)); };
                if (ink.Row(y)[x] != Ink || std::any_of(seen.begin(), seen.end(), holdsIt))
                    continue;
                const XYWHRect box = fill.Fill({x, y}, {largest, largest});
                seen.push_back(box.IsEmpty() ? CRect(x, y, piece.right, y + 1) : RectFromXYWH(box));
                if (!box.IsEmpty() && !set.trills.Overlaps(box) && !set.rests.Overlaps(box))
                    glyphs.push_back(RectFromXYWH(box));
            }
    }
    const auto isBefore = [](const Rect16& a, const Rect16& b) {
        return std::tie(a.left, a.top, a.right, a.bottom) < std::tie(b.left, b.top, b.right, b.bottom);
    };
    std::sort(glyphs.begin(), glyphs.end(), isBefore);
    glyphs.erase(std::unique(glyphs.begin(), glyphs.end()), glyphs.end());
    return glyphs;
}

void LeftoverGlyphPass::Run(const std::vector<XYWHRect>& candidates)
{
    const auto isBefore = [](const XYWHRect& a, const XYWHRect& b) {
        return std::tie(a.x, a.y, a.width, a.height) < std::tie(b.x, b.y, b.width, b.height);
    };
    std::set<XYWHRect, decltype(isBefore)> glyphs(isBefore);
    for (const XYWHRect& candidate : candidates)
        if (set.IsInsidePage(candidate) && !set.OverlapsText(candidate))
            glyphs.insert(Refine(candidate));

    std::vector<trevakin::SymbolData> answers;
    for (const XYWHRect& box : glyphs)
        if (const StaffLocData* staff = set.NearestStaff(RectFromXYWH(box));
            staff && HasSizeOfSymbol(box, staff->context.Space()) && !set.OverlapsText(box))
            static_cast<XYWHRect&>(answers.emplace_back()) = box;
    ShareWork(int(answers.size()), [&](int i) {
        const XYWHRect box = answers[i];
        answers[i] = *set.engine->RecognizeMusicalSymbol(box);
        static_cast<XYWHRect&>(answers[i]) = box;
    });
    for (const trevakin::SymbolData& glyph : answers) {
        if (glyph.margin < LeastMargin)
            continue;
        StaffLocData& staff = *set.NearestStaff(RectFromXYWH(glyph));
        StoreRest(glyph, staff);
        StoreAccidental(glyph, staff);
        StorePedal(glyph, staff);
    }
    for (const auto& staff : set.EachStaff())
        for (const LooseTremolo& tremolo : FindLooseTremolos(set.UnerasedImage(), *staff))
            tremolos.push_back(tremolo.rect);
    // Where a slur that was read meets a line of the staff, both together are as thick as a head.
    set.longSymbols.MarkOccupied(page);
    ink = page.InkImage();
    for (const trevakin::SymbolData& glyph : answers) {
        slices.SlicesInRect(glyph, [&](const XYWHRect& slice) { FillImageRect(ink, slice, Ink); });
        StoreUnread(glyph);
    }
    FindUnreadRemains();
}

bool LeftoverGlyphPass::IsOfTremolo(const CRect& rect) const
{
    return std::any_of(tremolos.begin(), tremolos.end(),
                       [&](const CRect& strokes) { return MostlyOverlaps(strokes, rect); });
}

/// The box of the ink that hangs on the candidate's first pixel, also across the staff lines that have been taken out.
XYWHRect LeftoverGlyphPass::Refine(const XYWHRect& candidate)
{
    set.StopIfCancelled();
    const std::optional<CPoint> seed = FindZeroFromTop(ink, candidate);
    const StaffLocData* staff = set.NearestStaff(RectFromXYWH(candidate));
    if (!seed || !staff)
        return {};
    const int h = staff->context.height;
    const XYWHRect window{std::max(seed->x - h / 2, 0), seed->y - h, h, 2 * h};
    for (XYWHRect box;;) {
        const XYWHRect grown = fill.Fill(*seed, {}, window);
        if (grown == box)
            return box;
        box = grown;
        slices.SlicesInRect({box.x, box.y - 1, box.width, box.height + 2},
                            [&](const XYWHRect& slice) { FillImageRect(ink, slice, Ink); });
    }
}

void LeftoverGlyphPass::StoreUnread(const trevakin::SymbolData& glyph)
{
    const CRect rect = RectFromXYWH(glyph);
    const StaffLocData& staff = *set.NearestStaff(rect);
    if (glyph.code == Code::Natural && BelongsToAccidental(rect, staff))
        return;
    if ((IsLikeNote(rect, staff) || IsStrayAccidental(glyph, staff)) && IsAmongMusic(rect, staff) &&
        !IsStubOfBeam(rect, staff) && !IsOfTremolo(rect) && !set.IsExplained(rect))
        set.unread.AddRect(staff.staffIndex, rect);
}

/// It is as thick as a head, and not as flat as a tie on a staff line. Within the lines that says enough; around them,
/// where the letters of dynamics, fermatas and fingers stand, a note with its stem or its flag is the taller one.
bool LeftoverGlyphPass::IsLikeNote(const CRect& glyph, const StaffLocData& staff) const
{
    constexpr double SmallestHead = 0.7, LowestNote = 1.5, FarthestOutside = 3; // spaces
    constexpr double LeastSlimness = 1.4, MostSlimness = 5;                     // a barline is slimmer
    constexpr double LeastSlimnessOfHead = 2 / 3., HighestHead = 1.3;           // that rests on an outer line
    const StaffSegment lines = staff.context.LinesAt(glyph.Center().x);
    const int y = glyph.Center().y, outside = std::max(lines.Top() - y, y - lines.Bottom());
    const double s = staff.context.Space(), slimness = double(glyph.Height()) / glyph.Width();
    const bool hasSizeOfHead = outside <= (glyph.Height() <= HighestHead * s ? s / 2 : 0) &&
                               std::min(glyph.Width(), glyph.Height()) >= SmallestHead * s &&
                               slimness >= LeastSlimnessOfHead;
    const bool hasShapeOfNote = outside <= FarthestOutside * s && glyph.Height() >= LowestNote * s &&
                                slimness >= LeastSlimness && slimness <= MostSlimness;
    return (hasSizeOfHead || hasShapeOfNote) && ThicknessOfInk(ink, glyph) >= ThicknessOfHead * s;
}

/// What was printed must be explained by what was read. Once all of that is erased, the lost notes, rests and
/// accidentals stay, though they touched other symbols.
void LeftoverGlyphPass::FindUnreadRemains()
{
    CPageEraser remainder;
    remainder.Attach(set.UnerasedImage());
    EraseStaffLines(remainder, slices);
    EraseAllSymbols(set, remainder);
    const trevakin::Image left = remainder.InkImage();
    const std::vector<Rect16> smallNotes = set.graceNotes.Rects();
    for (const InkPiece& piece : FindInkPieces(left)) {
        const StaffLocData* const staff = set.NearestStaff(piece.rect);
        if (staff == nullptr || IsOfTremolo(piece.rect) ||
            piece.area < LeastInkOfSign * staff->context.Space() * staff->context.Space() ||
            !IsAmongMusic(piece.rect, *staff) || IsPartOfReadNote(piece.rect, *staff))
            continue;
        const double space = staff->context.Space(), thickness = ThicknessOfInk(left, piece.rect);
        const bool isSmallOne =
            thickness >= ThicknessOfSmallHead * space &&
            (MayBeGraceNote(piece, staff->context) || StandsBySmallNote(piece, smallNotes, staff->context));
        if (!IsInText(piece, thickness, set, staff->context) &&
            ((MayBeOfNote(piece, staff->context) && thickness >= ThicknessOfHead * space) || isSmallOne ||
             IsRestOrAccidental(piece.rect, *staff)))
            set.unread.AddRect(staff->staffIndex, piece.rect);
    }
}

/// Of what is thinner than a head, the network has to know the shape.
bool LeftoverGlyphPass::IsRestOrAccidental(const CRect& rect, const StaffLocData& staff) const
{
    constexpr float LeastMarginOfSign = 0.9f;
    constexpr double Narrowest = 0.55, Lowest = 1; // spaces
    const int s = staff.context.Space();
    if (rect.Width() < Narrowest * s || rect.Height() < Lowest * s || !staff.InStaffBand(rect, s / 2))
        return false;
    const trevakin::SymbolData glyph = *set.engine->RecognizeMusicalSymbol(RectToXYWH(rect));
    return glyph.margin >= LeastMarginOfSign && glyph.code >= Code::QuarterRest && glyph.code <= Code::DoubleFlat;
}

bool LeftoverGlyphPass::IsAmongMusic(const CRect& rect, const StaffLocData& staff) const
{
    // The keys of a system stand below each other. Where worn print hides one of them, the others show its place.
    const StaffRange system = set.SystemOfStaff(staff.staffIndex);
    for (int other = system.first; other < system.end; ++other)
        if (StandsBeforeMusic(set, other, rect))
            return false;
    return staff.context.LineCount() == 5 && !StandsBehindMusic(set, staff.staffIndex, rect);
}

/// Also one of a small note.
bool LeftoverGlyphPass::IsStrayAccidental(const trevakin::SymbolData& glyph, const StaffLocData& staff) const
{
    constexpr float LeastMarginOfStray = 0.85f;
    constexpr double Narrowest = 0.5, Widest = 1.4, Lowest = 1.3, Highest = 4.4, FarthestOutside = 2.7; // spaces
    const double s = staff.context.Space();
    const StaffSegment lines = staff.context.LinesAt(glyph.CentreX());
    const int outside = std::max(lines.Top() - glyph.CentreY(), glyph.CentreY() - lines.Bottom());
    const std::vector<Rect16> small = set.graceNotes.Rects();
    return (glyph.code == Code::Sharp || glyph.code == Code::Flat || glyph.code == Code::Natural) &&
           glyph.margin >= LeastMarginOfStray && glyph.width >= Narrowest * s && glyph.width <= Widest * s &&
           glyph.height >= Lowest * s && glyph.height <= Highest * s && outside <= FarthestOutside * s &&
           std::none_of(small.begin(), small.end(),
                        [&](const CRect& rect) { return RectsOverlap(rect, RectFromXYWH(glyph)); });
}

void LeftoverGlyphPass::StoreRest(const trevakin::SymbolData& glyph, const StaffLocData& staff)
{
    const int s = staff.context.Space();
    const CRect rect = RectFromXYWH(glyph);
    int kind = RestKind::None;
    if (glyph.code == Code::WholeRest || glyph.code == Code::HalfRest)
        kind = KindOfRestBar(glyph, staff.context);
    for (const RestRule& rule : RestRules)
        if (rule.code == glyph.code && glyph.height > rule.leastHeight * s &&
            staff.InStaffBand(rect, int(rule.beyondStaff * s)))
            kind = rule.kind;
    if (kind != RestKind::None && !LiesOnNotes(staff, rect))
        set.rests.AddRest(staff.staffIndex, rect, kind);
}

void LeftoverGlyphPass::StoreAccidental(const trevakin::SymbolData& glyph, StaffLocData& staff)
{
    // A double sharp is as large as a head. Remains of a head with its slur resemble it.
    const bool isTooLarge =
        glyph.code == Code::DoubleSharp && std::max(glyph.width, glyph.height) > 3 * staff.context.Space() / 2;
    // What is left of a long one, above or below the part that belongs to its row, is no further one.
    const auto isRestOfIt = [&](const CLocNote& note) {
        return note.HasAccidental() && RectsMeet(note.accRect, RectFromXYWH(glyph)) &&
               std::abs(note.accRect.Center().x - glyph.CentreX()) < staff.context.Space() / 3;
    };
    const auto hasItsRest = [&](const CLocStem& stem) {
        return std::any_of(stem.notes.begin(), stem.notes.end(), isRestOfIt);
    };
    const bool isFlat = glyph.code == Code::Flat || glyph.code == Code::DoubleFlat;
    if (std::any_of(staff.stems.begin(), staff.stems.end(), hasItsRest) ||
        (isFlat && !HasStemOfFlat(set.Image(), RectFromXYWH(glyph))))
        return;
    for (const AccidentalRule& rule : AccidentalRules) {
        if (rule.code != glyph.code || isTooLarge)
            continue;
        const int y = glyph.y + (rule.hasBowlBelow ? 2 * glyph.height / 3 : (glyph.height - 1) / 2);
        if (CLocNote* note = staff.FindNoteAtPosition({glyph.Right() - 1, y});
            note && note->accidental == AccidentalCode::None &&
            !set.pedalPed.LeavesPiece(RectFromXYWH(glyph), staff.context.Space()))
            note->accidental = rule.accidental, note->accRect = RectFromXYWH(glyph);
    }
}

void LeftoverGlyphPass::StorePedal(const trevakin::SymbolData& glyph, const StaffLocData& staff)
{
    const StaveParams& context = staff.context;
    if (!set.options.pedals || glyph.y <= context.LinesAt(glyph.CentreX()).Bottom() ||
        std::max(glyph.width, glyph.height) >= context.height || glyph.height <= context.Space())
        return;
    for (CPedalSymbol* pedal : std::initializer_list<CPedalSymbol*>{&set.pedalPed, &set.pedalStar})
        if (pedal->NetworkCode() == glyph.code)
            pedal->AddIfNotCovered(staff.staffIndex, RectFromXYWH(glyph));
}

} // namespace vx
