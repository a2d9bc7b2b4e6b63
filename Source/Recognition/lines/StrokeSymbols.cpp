// What the seeds cannot give. A short or steep symbol has no long run, the apex of an arc may lie in a staff line, and
// an arm that is traced by rows ends at the first stem. So the thin strokes of the staff are followed by columns, too:
// a bent one completes an arc or is a new one, and two straight ones that meet are a hairpin.

#include "Recognition/SignSizes.h"
#include "Recognition/lines/LongSymbolRecognizer.h"
#include "Recognition/lines/StaffGauge.h"
#include "Recognition/lines/ThinStrokes.h"
#include "Recognition/localisation/LocMgrSet.h"
#include "Recognition/localisation/TextQueries.h"
#include "Recognition/marks/Articulations.h"

#include <cmath>

namespace vx {

namespace {

// In spaces
constexpr double LeastBulge = 0.13;
constexpr double TinyArc = 1.3, LeastBulgeOfTinyArc = 0.05;  // only a tie is so short
constexpr double SmallTie = 1.8;                             // may run into the ledger lines of its heads
constexpr double ShortArc = 5;                               // letters and signs have such curves too
constexpr double FarthestAcross = 1.6, FarthestFromNote = 2; // the end of a short arc
constexpr double NarrowestWedge = 2.3;                       // an accent is narrower, and so may a hairpin be
constexpr double NarrowestShortWedge = 1;
constexpr double LeastMouth = 0.5, WidestMouth = 2.5, WidestTip = 0.3;
constexpr int WidestSignatures = 16; // a clef, seven flats and the rest behind them

// Of the length of an arc's chord
constexpr double LeastBulgeOfLength = 0.015, MostBulgeOfLength = 0.4;
constexpr double SteepestChord = 2.2;

constexpr double MostFilled = 0.15;  // of the columns in the open half of a wedge
constexpr double MostCovered = 0.35; // of its columns; more are so in a word, or in a ledger line

constexpr int LeastPartInFrame = 700; // per mille of an arc, hairpin or pedal line

bool BulgesLessThan(const ThinStroke& stroke, double pixels)
{
    return std::abs(stroke.Bulge()) < std::max(pixels, LeastBulgeOfLength * stroke.Chord().Length());
}

/// An open head with its ledger lines looks like a short hairpin. The lines of a real one pass no head between them.
bool LiesOnHead(const StaffLocData& staff, const CArcheInfo& hairpin)
{
    const CRect& box = hairpin.innerRect;
    const auto liesBetweenLines = [&](const CRect& head) {
        const int x = head.Center().x, upper = hairpin.upperLine.YAt(x), lower = hairpin.lowerLine.YAt(x);
        return x >= box.left && x < box.right &&
               std::min(head.bottom, lower) - std::max(head.top, upper) >= std::min(head.Height(), lower - upper);
    };
    return std::any_of(staff.stems.begin(), staff.stems.end(), [&](const CLocStem& stem) {
        return std::any_of(stem.notes.begin(), stem.notes.end(), [&](const CLocNote& note) {
            return liesBetweenLines(note.headRect) ||
                   3 * RectIntersectionArea(note.headRect, box) > box.Width() * box.Height();
        });
    });
}

/// The two beams of small notes may seem to meet in the line behind them. Their stems pass through such a wedge.
bool CrossesSmallStems(const CLocMgrSet& set, const CRect& hairpin)
{
    const std::vector<Rect16> notes = set.graceNotes.Rects();
    return std::any_of(notes.begin(), notes.end(), [&](const CRect& note) {
        return RectsOverlap(note, hairpin) && note.bottom > hairpin.bottom && note.Center().x > hairpin.left &&
               note.Center().x < hairpin.right;
    });
}

/// An arc ends at the heads that it runs into, though it may seem to go on along their rims. False when nothing else is
/// left.
bool TrimAtHeads(const StaffGauge& staff, ThinStroke& stroke)
{
    std::vector<ThinStroke::Point>& points = stroke.points;
    const int mostBeyond = staff.space / 2;
    for (const CLocStem& stem : staff.set.StaffData(staff.index).stems)
        for (const CLocNote& note : stem.notes) {
            const auto isInside = [&](ThinStroke::Point point) {
                return note.headRect.Contains({point.x, int(point.y)});
            };
            const auto first = std::find_if(points.begin(), points.end(), isInside);
            const auto behind = std::find_if(points.rbegin(), points.rend(), isInside).base();
            if (first == points.end())
                continue;
            if (points.end() - behind <= mostBeyond)
                points.erase(first, points.end());
            else if (first - points.begin() <= mostBeyond)
                points.erase(points.begin(), behind);
        }
    return !points.empty() && 2 * stroke.Width() > staff.space;
}

/// The hook of a rest may point at the end of a beam, into which it is then followed.
int ColumnsInBeams(const StaffGauge& staff, const ThinStroke& stroke)
{
    const auto isInBeam = [&](ThinStroke::Point point) {
        const std::vector<CLocBeamPage>& beams = staff.set.beams.Beams();
        return std::any_of(beams.begin(), beams.end(), [&](const CLocBeamPage& beam) {
            if (point.x < beam.x1 || point.x > beam.x2)
                return false;
            const double depth = point.y - beam.YAt(point.x);
            return 0 <= depth && depth < beam.thickness;
        });
    };
    return int(std::count_if(stroke.points.begin(), stroke.points.end(), isInBeam));
}

/// Whether it lies where a ledger line would.
bool IsAtLedgerLine(const StaffGauge& staff, CPoint point)
{
    const StaffSegment lines = staff.params.LinesAt(point.x);
    const int step = NearestStaffStep(lines, point.y);
    return step % 2 == 0 && !staff.Holds(point) && std::abs(StaffStepY(lines, step) - point.y) <= staff.line;
}

bool IsBentLikeArc(const StaffGauge& staff, const ThinStroke& stroke)
{
    const ArcSegment chord = stroke.Chord();
    const double bulge = std::abs(stroke.Bulge());
    return !BulgesLessThan(stroke, LeastBulge * staff.space) && bulge <= MostBulgeOfLength * chord.Length() &&
           std::abs(chord.to.y - chord.from.y) <= SteepestChord * stroke.Width() &&
           stroke.Dent() <= std::min(bulge / 2, 1 + sizes::DeepestDent * staff.space + bulge / 10);
}

/// A tie between notes on ledger lines may begin and end in those lines, along which it is then followed. Returns what
/// is between them.
ThinStroke WithoutLedgerLines(const StaffGauge& staff, ThinStroke stroke)
{
    std::vector<ThinStroke::Point>& points = stroke.points;
    const auto leavesLine = [&](ThinStroke::Point end) {
        const bool isThere = IsAtLedgerLine(staff, {end.x, int(std::lround(end.y))});
        return [=](ThinStroke::Point point) { return !isThere || std::abs(point.y - end.y) >= 1; };
    };
    const auto last = std::find_if(points.rbegin(), points.rend(), leavesLine(points.back())).base();
    const auto first = std::find_if(points.begin(), last, leavesLine(points.front()));
    if (first < last)
        points.erase(last, points.end()), points.erase(points.begin(), first);
    return stroke;
}

/// Whether it is bent, and stands between two heads at one position that follow each other closely.
bool IsTinyTie(const StaffGauge& staff, const ThinStroke& stroke)
{
    const ArcSegment chord = stroke.Chord();
    if (BulgesLessThan(stroke, (IsAtLedgerLine(staff, chord.from) ? LeastBulge : LeastBulgeOfTinyArc) * staff.space) ||
        3 * std::abs(chord.to.y - chord.from.y) > stroke.Width())
        return false;
    const int side = stroke.Bulge() > 0 ? 1 : -1;
    const auto positionsAt = [&](CPoint end, int outwards) {
        std::vector<int> positions;
        for (const CLocStem& stem : staff.set.StaffData(staff.index).stems)
            for (const CLocNote& note : stem.notes) {
                const int across = (note.headRect.Center().x - end.x) * outwards,
                          off = (end.y - note.headRect.Center().y) * side;
                if (across >= 0 && across <= FarthestAcross * staff.space && off >= 0 &&
                    off <= FarthestAcross * staff.space)
                    positions.push_back(note.position);
            }
        return positions;
    };
    const std::vector<int> left = positionsAt(chord.from, -1), right = positionsAt(chord.to, 1);
    return std::find_first_of(left.begin(), left.end(), right.begin(), right.end()) != left.end();
}

CArcheInfo ArcOf(const StaffGauge& staff, const ThinStroke& stroke)
{
    CArcheInfo arc;
    arc.followed = true;
    arc.convexDown = stroke.Bulge() > 0;
    arc.start = stroke.Chord().from;
    arc.end = stroke.Chord().to;
    const int side = arc.convexDown ? 1 : -1;
    const double apex = std::max_element(stroke.points.begin(), stroke.points.end(), [side](auto a, auto b) {
                            return side * a.y < side * b.y;
                        })->y;
    for (const ThinStroke::Point& point : stroke.points)
        if (std::abs(point.y - apex) <= 1)
            arc.apexRect.UnionWith({CPoint(point.x, int(apex) - stroke.thickness / 2), CSize(1, stroke.thickness + 1)});
    arc.UpdateInnerRect();
    arc.kind = std::abs(arc.end.y - arc.start.y) < staff.beam ? CArcheInfo::Tie : CArcheInfo::Slur;
    arc.staff = staff.StaffForSymbol(side, arc.apexRect.Center());
    return arc;
}

bool IsPieceOf(const StaffGauge& staff, const CArcheInfo& arc, const ThinStroke& stroke)
{
    const ArcSegment chord = stroke.Chord();
    const auto passes = [&](CPoint point) { return stroke.Passes(point, staff.beam / 2); };
    const auto areNear = [&](CPoint a, CPoint b) {
        return std::abs(a.x - b.x) < staff.space && 2 * std::abs(a.y - b.y) < staff.space;
    };
    if (arc.IsHairpin())
        return false;
    if (passes(arc.apexRect.Center()) ||
        (areNear(arc.start, chord.from) && areNear(arc.end, chord.to) && arc.convexDown == (stroke.Bulge() > 0)))
        return true;

    // An arm that was traced as an arc of its own
    const int shared = std::min(arc.end.x, chord.to.x) - std::max(arc.start.x, chord.from.x);
    return !arc.followed && !arc.betweenNotes && shared > staff.space && (passes(arc.start) || passes(arc.end));
}

/// Two lines that come together at one end.
std::optional<CArcheInfo> WedgeOf(const StaffGauge& staff, const ArcSegment& upper, const ArcSegment& lower)
{
    const int s = staff.space;
    const auto opening = [&](int x) { return lower.YAt(x) - upper.YAt(x); };
    const int left = std::min(upper.from.x, lower.from.x), right = std::max(upper.to.x, lower.to.x);
    const bool opensRight = opening(right) > opening(left);
    const int mouth = opensRight ? right : left, tip = opensRight ? left : right;
    const int shared = std::min(upper.to.x, lower.to.x) - std::max(upper.from.x, lower.from.x);

    // One that goes on from the system before, or into the next one, is open at both ends.
    const StaffRecord& record = *staff.params.record;
    const bool isCut = opensRight ? left < record.xStart + WidestSignatures * s : right > record.xEnd - 2 * s;
    if (right - left < NarrowestShortWedge * s || 2 * shared < right - left || opening(mouth) < LeastMouth * s ||
        opening(mouth) > WidestMouth * s || opening(tip) < -WidestTip * s ||
        opening(tip) > (isCut ? opening(mouth) - WidestTip * s : WidestTip * s))
        return std::nullopt;

    // The tops and the feet of letters have more ink between them.
    const int half = (right - left) / 2, first = opensRight ? left + half : left;
    int filled = 0;
    for (int x = first; x < first + half; ++x)
        filled += staff.image.IsBlack(x, (upper.YAt(x) + lower.YAt(x)) / 2);
    if (filled > MostFilled * half)
        return std::nullopt;

    CArcheInfo wedge;
    wedge.kind = opensRight ? CArcheInfo::Crescendo : CArcheInfo::Decrescendo;
    wedge.upperLine = upper;
    wedge.lowerLine = lower;
    wedge.apexRect = wedge.innerRect = {left, upper.YAt(mouth), right, lower.YAt(mouth)};
    return wedge.IsBetweenStaffMisplaced(staff) ? std::nullopt : std::optional(wedge);
}

/// Whether a note, or the edge of the system, is near enough for an arc to end there.
bool MayEndAt(const StaffGauge& staff, CPoint end, bool isStart, int leeway = 1)
{
    bool isOutermost = true, hasNotes = false;
    for (const CLocStem& stem : staff.set.StaffData(staff.index).stems) {
        if (stem.notes.IsEmpty())
            continue;
        hasNotes = true;
        CRect around = BoundsOf(stem.notesRect, stem.stemless ? stem.notesRect : stem.stemRect);
        isOutermost &= isStart ? around.left > end.x : around.right < end.x;
        around.right = std::max(around.right, stem.dotsRight);
        around.Grow(int(leeway * FarthestAcross * staff.space), int(leeway * FarthestFromNote * staff.space));
        if (around.Contains(end))
            return true;
    }
    for (CRect grace : staff.set.graceNotes.Rects()) {
        grace.Grow(int(FarthestAcross * staff.space), int(FarthestFromNote * staff.space));
        if (grace.Contains(end))
            return true;
    }
    return isOutermost && hasNotes;
}

/// Whether it runs through the middle of an accidental, as the ledger lines on both sides seem to do with its bar. A
/// slur keeps clear of accidentals, touches their tips or crosses the long stem of a flat.
bool CrossesAccidental(const CArcheInfo& arc, const CLocNote& note)
{
    const CRect& accidental = note.accRect;
    const int x = accidental.Center().x, y = arc.YAt(x);
    const bool isFlat = note.accidental == AccidentalCode::Flat || note.accidental == AccidentalCode::DoubleFlat;
    return !accidental.IsEmpty() && x > arc.start.x && x < arc.end.x && !(isFlat && y < accidental.Center().y) &&
           2 * std::abs(y - accidental.Center().y) < accidental.Height() * 2 / 3;
}

/// Whether it is a curve of a note, an arpeggio, a clef, a key, a rest or a chord diagram.
bool IsPartOfSymbol(const StaffGauge& staff, const CArcheInfo& arc)
{
    const auto holds = [&](CRect rect, int perMille = 750) {
        rect.Grow(staff.space / 4, staff.space / 4);
        return PerMille(RectIntersectionArea(rect, arc.innerRect), arc.innerRect.Width() * arc.innerRect.Height()) >
               perMille;
    };
    const CLocMgrSet& set = staff.set;
    if (CRect apex = arc.apexRect; set.GuitarSymbolAt(apex))
        return true;
    for (const CLocStem& stem : set.StaffData(staff.index).stems)
        if ((stem.flags > 0 && holds(stem.flagRect)) ||
            std::any_of(stem.notes.begin(), stem.notes.end(), [&](const CLocNote& note) {
                // The rim of an open head may seem to go on in the bar of its accidental, or in its dot. An arc that
                // comes from the line before may hang over the accidental, and has its top above it.
                CRect all = note.headRect;
                all.UnionWith(note.accRect);
                all.UnionWith(note.dotsRect);
                const int top = (arc.convexDown ? arc.innerRect.bottom : arc.innerRect.top);
                if (arc.innerRect.Width() < ShortArc * staff.space && CrossesAccidental(arc, note))
                    return true;
                return holds(all) && all.top - staff.line <= top && top <= all.bottom + staff.line;
            }))
            return true;
    const std::vector<Rect16> arpeggios = set.arpeggios.Rects();
    if (std::any_of(arpeggios.begin(), arpeggios.end(),
                    [&](const CRect& rect) { return rect.Contains(arc.start) || rect.Contains(arc.end); }))
        return true;
    for (const CLocMgr* kind : std::initializer_list<const CLocMgr*>{&set.clefs, &set.rests, &set.timeSignatures})
        for (int i = 0; i < kind->GetCount(); ++i)
            if (holds(kind->GetAt(i).rect))
                return true;
    // The bars of its sharps go on in each other, and in the staff line before them.
    for (int i = 0; i < set.keySignatures.GetCount(); ++i)
        if (holds(set.keySignatures.GetAt(i).rect, 500))
            return true;
    return false;
}

} // namespace

void CLongSymbolRecognizer::TakeThinStrokes(const StaffGauge& staff, std::vector<ThinStroke>& strokes)
{
    std::vector<ArcSegment> lines;
    for (ThinStroke& stroke : strokes) {
        set.StopIfCancelled();
        if (stroke.thickness > sizes::ThickestArc * staff.beam ||
            stroke.covered + ColumnsInBeams(staff, stroke) > MostCovered * stroke.Width() ||
            !TrimAtHeads(staff, stroke))
            continue;
        if (BulgesLessThan(stroke, sizes::MostBulgeOfLine * staff.space) && !staff.Holds(stroke.Chord().from))
            lines.push_back(stroke.Chord());
        const ThinStroke bare = WithoutLedgerLines(staff, stroke);
        if (bare.Width() >= TinyArc * staff.space && IsBentLikeArc(staff, bare))
            AddOrCompleteArc(staff, IsBentLikeArc(staff, stroke) ? stroke : bare);
        else if (stroke.Width() < SmallTie * staff.space && IsTinyTie(staff, stroke))
            AddOrCompleteArc(staff, stroke);
    }
    for (const ArcSegment& upper : lines)
        for (const ArcSegment& lower : lines)
            if (const std::optional<CArcheInfo> wedge = WedgeOf(staff, upper, lower)) {
                if (wedge->apexRect.Width() < NarrowestWedge * staff.space)
                    shortWedges.push_back(*wedge);
                else
                    AddOrCompleteHairpin(*wedge);
            }
}

void CLongSymbolRecognizer::AddOrCompleteArc(const StaffGauge& staff, const ThinStroke& stroke)
{
    CArcheInfo arc = ArcOf(staff, stroke);
    const auto isPieceOfIt = [&](const CArcheInfo& known) { return IsPieceOf(staff, known, stroke); };
    for (const CArcheInfo& known : arcs)
        if (isPieceOfIt(known)) {
            arc.betweenNotes |= known.betweenNotes;
            if (known.followed && known.start.x < arc.start.x) // from another of its columns, it got further
                arc.start = known.start;
            if (known.followed && known.end.x > arc.end.x)
                arc.end = known.end;
        }
    arc.UpdateInnerRect();
    arcs.erase(std::remove_if(arcs.begin(), arcs.end(), isPieceOfIt), arcs.end());
    AddArc(arc);
}

void CLongSymbolRecognizer::AddOrCompleteHairpin(CArcheInfo hairpin)
{
    for (size_t i = arcs.size(); i-- > 0;)
        if (arcs[i].kind == hairpin.kind && MostlyOverlaps(arcs[i].apexRect, hairpin.apexRect)) {
            hairpin.apexRect = hairpin.innerRect = BoundsOf(arcs[i].apexRect, hairpin.apexRect);
            arcs.erase(arcs.begin() + i);
        }
    AddArc(hairpin);
}

void CLongSymbolRecognizer::DropStrayArcs()
{
    // On bent paper a straight line is an arc too.
    std::vector<CRect> straightLines;
    for (const CArcheInfo& arc : arcs)
        if (arc.IsHairpin())
            straightLines.push_back(arc.apexRect);
    for (const CEnding& ending : endings)
        straightLines.push_back({ending.rect.left, ending.rect.top, ending.rect.right, ending.rect.top});

    const auto liesOnEnding = [&](const CArcheInfo& hairpin) { // of which it has taken the long line
        const CRect& wedge = hairpin.innerRect;
        const int middle = wedge.Center().x, reach = set.Staves()[hairpin.staff].space / 4;
        return std::any_of(endings.begin(), endings.end(), [&](const CEnding& ending) {
            const int shared = std::min(ending.rect.right, wedge.right) - std::max(ending.rect.left, wedge.left);
            return 2 * shared > wedge.Width() && (std::abs(hairpin.upperLine.YAt(middle) - ending.rect.top) <= reach ||
                                                  std::abs(hairpin.lowerLine.YAt(middle) - ending.rect.top) <= reach);
        });
    };
    const auto isLineOfFrame = [&](const CRect& rect) {
        return set.trash.IsCovered(RectToXYWH(rect), LeastPartInFrame);
    };
    const auto liesInSungWords = [&](const CRect& arc) { // such as in the "ess" of a syllable, or over an "n"
        const int y = arc.Center().y;
        return LiesInSungWord(set, {arc.left, y}) && LiesInSungWord(set, {arc.right - 1, y});
    };
    set.longPedals.RemoveIf([&](const CLocMgr::TLocMgrData& pedal) {
        // The line behind a syllable that is held seems to have the last letter for its hook.
        const int y = pedal.rect.Center().y;
        return isLineOfFrame(pedal.rect) || LiesInSungWord(set, {pedal.rect.left, y}) ||
               LiesInSungWord(set, {pedal.rect.right - 1, y});
    });
    const auto liesInTurn = [&](const CArcheInfo& arc) {
        const std::vector<CLocStem>& stems = set.StaffData(arc.staff).stems;
        return std::any_of(stems.begin(), stems.end(), [&](const CLocStem& stem) {
            return stem.marks & NoteMark::Turn &&
                   stem.markRects[MarkIndex(NoteMark::Turn)].Contains(arc.apexRect.Center());
        });
    };
    const auto isStray = [&](const CArcheInfo& arc) {
        if (isLineOfFrame(arc.innerRect) || liesInTurn(arc))
            return true;
        if (arc.IsHairpin())
            return LiesOnHead(set.StaffData(arc.staff), arc) || CrossesSmallStems(set, arc.innerRect) ||
                   liesOnEnding(arc) || liesInSungWords(arc.innerRect);
        if (arc.betweenNotes)
            return false;
        if (!arc.followed) // It only has the run of one: heads, ledger lines and beams make such too.
            return true;
        const StaffGauge staff(set, arc.staff);
        const auto holdsIt = [&](CRect rect) {
            return rect.Grow(staff.beam, staff.beam), Encloses(rect, arc.innerRect);
        };
        const bool isAtNotes = arc.innerRect.Width() >= ShortArc * staff.space
                                   ? MayEndAt(staff, arc.start, true, 2) || MayEndAt(staff, arc.end, false, 2)
                                   : MayEndAt(staff, arc.start, true) && MayEndAt(staff, arc.end, false);
        return !isAtNotes || std::any_of(straightLines.begin(), straightLines.end(), holdsIt) ||
               IsPartOfSymbol(staff, arc) || (LiesInWord(set, arc.innerRect) && liesInSungWords(arc.innerRect)) ||
               set.pedalPed.HasCurve(arc.innerRect, staff.space);
    };
    arcs.erase(std::remove_if(arcs.begin(), arcs.end(), isStray), arcs.end());
}

} // namespace vx
