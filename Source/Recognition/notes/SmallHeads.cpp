#include "Recognition/notes/SmallHeads.h"

#include "Recognition/localisation/LocMgrSet.h"
#include "Recognition/neural/SymbolCodes.h"
#include "Recognition/neural/Trevakin.h"
#include "Recognition/notes/NoteheadTests.h"

#include <cmath>

namespace vx {

namespace {

// In spaces
constexpr double ProbedColumn = 0.3;                      // from the stroke
constexpr double ReachInwards = 1.3, ReachOutwards = 0.3; // of the rows in which a head may be, from the end
constexpr double LeastHeight = 0.35, MostHeight = 1.35;   // where it is probed
constexpr int MostRowsBeforeLine = 2;                     // where it slopes
constexpr double LowestInSpace = 0.52;
constexpr double LineBesideHead = 0.15;                 // at least
constexpr double RaggedEdge = 0.12, LeastOfStem = 0.12; // of a stem
constexpr double LedgerBeforeStem = 0.3, LedgerBehindStem = 0.4;
constexpr double LeastEdge = 0.27, MostWidth = 1.7;
constexpr double UsualLine = 0.12;   // its thickness in clean print
constexpr double ThickestNeck = 0.6; // of the height of the head, where it touches an accidental
constexpr double NarrowestHead = 0.33, LowestHead = 0.46, HighestHead = 0.97; // The bars of an accidental are lower.
// Of the area of a full head
constexpr double LeastArea = 0.15, MostArea = 0.72, LeftByCut = 0.8;
constexpr double LeastFullArea = 0.8, UsualFullArea = 1.05; // in square spaces

constexpr float SureMargin = 0.8F;
constexpr double CertainInHeavyPrint = 0.7;         // where small heads are as high as full ones elsewhere
constexpr double WindowSizes[] = {0.7, 0.82, 0.95}; // of its height

double LineThickness(const StaveParams& staff) { return double(staff.LineSum()) / std::max(staff.LineCount(), 1); }

/// So much more ink than clean print has on both sides of a stroke together.
double ExcessOfInk(const StaveParams& staff) { return std::max(0.0, LineThickness(staff) - UsualLine * staff.Space()); }

/// A stem that leans, or whose edge is ragged, goes on in the next columns beside the head. So does the ledger line of
/// a higher or lower note behind it.
void CutStemOff(CRect& head, bool isLeftOfStroke, const StaveParams& staff)
{
    const StaffSegment lines = staff.LinesAt(head.Center().x);
    const auto crossesStem = [&](int y) {
        if (y > lines.Top() - staff.Space() / 2 && y < lines.Bottom() + staff.Space() / 2)
            return false;
        const Run row = staff.image->RowRunAt(isLeftOfStroke ? head.right - 1 : head.left, y);
        const int behind = isLeftOfStroke ? row.end - head.right : head.left - row.start;
        return row.black && behind >= LedgerBehindStem * staff.Space();
    };
    const auto isOfStem = [&](int y) {
        const bool isLedger = crossesStem(y - 1) || crossesStem(y) || crossesStem(y + 1); // its edge is ragged, too
        const int columns = std::max(int((isLedger ? LedgerBeforeStem : RaggedEdge) * staff.Space()), 1);
        return staff.image->BlackCount(CRect(head.left + (isLeftOfStroke ? 0 : columns), y,
                                             head.right - (isLeftOfStroke ? columns : 0), y + 1)) == 0;
    };
    int top = head.top, bottom = head.bottom;
    while (top < bottom - 1 && isOfStem(top))
        ++top;
    while (bottom - 1 > top && isOfStem(bottom - 1))
        --bottom;
    const bool isStem =
        bottom - top < head.Height() - LeastOfStem * staff.Space(); // less is the edge of the head itself
    const bool hasLedgerAbove = crossesStem(head.top), hasLedgerBelow = crossesStem(head.bottom - 1);
    if (isStem || hasLedgerAbove)
        head.top = top;
    if (isStem || hasLedgerBelow)
        head.bottom = bottom;
}

/// A head in a space may touch the lines above and below it: leaves out the rows that go on beside it.
void CutLinesOff(HeadPatch& patch, bool isLeftOfStroke, const StaveParams& staff)
{
    CRect& head = patch.rect;
    const int reach = int(LineBesideHead * staff.Space());
    const auto isLine = [&](int y) {
        const Run run = staff.image->RowRunAt(head.Center().x, y);
        return run.black && (isLeftOfStroke ? head.left - run.start : run.end - head.right) >= reach;
    };
    const auto innerEdge = [&](int edge, int inwards) { // where the line ends that begins at an edge, or close to it
        int y = edge;
        while (std::abs(y - edge) <= MostRowsBeforeLine && !isLine(y))
            y += inwards;
        if (!isLine(y))
            return edge;
        while (isLine(y) && std::abs(y - edge) < head.Height() / 2)
            y += inwards;
        return y;
    };
    const int top = innerEdge(head.top, 1), bottom = innerEdge(head.bottom - 1, -1) + 1;
    if (head.Height() == bottom - top || bottom - top < LowestInSpace * staff.Space())
        return; // One on a line may lie a little beside it.
    head.top = top, head.bottom = bottom;
    patch.area = double(staff.image->BlackCount(head)) / (head.Height() * staff.Space());
    patch.isCut = true;
}

/// In heavy print, the accidental before a head touches it. The head is narrow there. Returns false, and leaves all
/// columns, when there is no such place before the next stroke.
bool CutAtNeck(std::vector<Run>& columns, int height)
{
    const auto isThinner = [](const Run& a, const Run& b) { return a.Length() < b.Length(); };
    const auto neck = std::min_element(columns.begin() + columns.size() / 2, columns.end(), isThinner);
    if (neck == columns.end() || neck->Length() > ThickestNeck * height)
        return false;
    columns.erase(neck, columns.end());
    return true;
}

HeadPatch PatchOf(const std::vector<Run>& columns, int first, int outwards, const Run& middle, const StaveParams& staff)
{
    HeadPatch patch{{first, middle.start, first + 1, middle.end}};
    int area = 0;
    for (size_t i = 0; i < columns.size(); ++i) {
        const Run& run = columns[i];
        const int x = first + outwards * int(i);
        area += std::min(run.Length(), middle.Length() + 2);
        patch.rect.left = std::min(patch.rect.left, x);
        patch.rect.right = std::max(patch.rect.right, x + 1);
        if (run.Length() <= middle.Length() + 2) {
            patch.rect.top = std::min(patch.rect.top, run.start);
            patch.rect.bottom = std::max(patch.rect.bottom, run.end);
        }
    }
    patch.area = double(area) / (staff.Space() * staff.Space());
    CutStemOff(patch.rect, outwards < 0, staff);
    CutLinesOff(patch, outwards < 0, staff);
    return patch;
}

} // namespace

std::optional<HeadPatch> FindHeadPatch(const CRect& stroke, CLocStem::End end, const StaveParams& staff)
{
    const CRunLengthImage& image = *staff.image;
    const int space = staff.Space();
    const bool isLower = end == CLocStem::Lower;
    const int outwards = isLower ? -1 : 1, first = isLower ? stroke.left - 1 : stroke.right;
    const int top = isLower ? stroke.bottom - int(ReachInwards * space) : stroke.top - int(ReachOutwards * space);
    const int bottom = top + int((ReachInwards + ReachOutwards) * space);

    Run middle;
    image.ForEachBlackRunOfColumn(first + outwards * int(ProbedColumn * space), top, bottom, [&](const Run& run) {
        if (run.Length() >= LeastHeight * space && run.Length() <= MostHeight * space && (isLower || !middle.black))
            middle = run; // the nearest one to the end
    });
    if (!middle.black)
        return std::nullopt;

    const double leastEdge = std::max(LeastEdge * space, std::floor(LineThickness(staff)) + 2);
    std::vector<Run> columns; // from the stroke on
    for (int y = middle.Middle(); int(columns.size()) <= MostWidth * space;) {
        const Run run = image.ColumnRunAt(first + outwards * int(columns.size()), y);
        const bool isStroke = run.Length() > MostHeight * space;
        if (!run.black || run.Length() < leastEdge || (isStroke && CutAtNeck(columns, middle.Length())))
            return PatchOf(columns, first, outwards, middle, staff);
        if (!isStroke)
            y = run.Middle();
        columns.push_back(run);
    }
    return std::nullopt;
}

HeadSizes::HeadSizes(const CLocMgrSet& page)
{
    std::vector<double> areas[2];
    for (int index = 0; index < page.StaffCount(); ++index) {
        const StaffLocData& staff = page.StaffData(index);
        for (const CLocStem& stem : staff.stems)
            if (!stem.notes.IsEmpty() && stem.filledHeads)
                if (const auto head = FindHeadPatch(stem.stemRect, stem.pointsDown ? CLocStem::Upper : CLocStem::Lower,
                                                    staff.context))
                    areas[head->isCut].push_back(head->area);
    }
    for (const bool isCut : {false, true}) {
        std::vector<double>& own = areas[isCut];
        std::sort(own.begin(), own.end());
        if (!own.empty()) // Even a page with many small notes has some full ones.
            fullAreas[isCut] = own[own.size() * 4 / 5];
    }
    // In a few lines of chords, whose heads touch each other, none but the small ones may have been measured.
    if (std::max(fullAreas[false], fullAreas[true]) < LeastFullArea)
        fullAreas[false] = UsualFullArea;
    // But they may all be of one kind.
    fullAreas[false] = std::max(fullAreas[false], fullAreas[true]);
    fullAreas[true] = std::max(fullAreas[true], LeftByCut * fullAreas[false]);
}

bool HeadSizes::IsSmall(const HeadPatch& head) const
{
    const double full = fullAreas[head.isCut];
    return head.area >= LeastArea * full && head.area <= MostArea * full;
}

bool IsPlainlyHollow(const CLocNote& head, const StaffLocData& staff)
{
    const XYWHRect window = NetSquare(head.headRect, staff.context.Space());
    const auto isHollow = [](const trevakin::SymbolData& answer) {
        return answer.code == trevakin::SymbolCode::Notehead && answer.margin >= SureMargin;
    };
    return !head.filled && isHollow(staff.owner.engine->RecognizeNotehead(window)) &&
           isHollow(staff.owner.engine->RecognizeSolidNotehead(window));
}

double CertaintyOfSmallHead(const HeadPatch& head, const StaffLocData& staff)
{
    const double space = staff.context.Space();
    if (head.rect.Width() < NarrowestHead * space || head.rect.Height() < LowestHead * space ||
        head.rect.Height() > HighestHead * space + ExcessOfInk(staff.context))
        return -1;
    double sum = 0;
    for (const double size : WindowSizes) {
        const XYWHRect window = NetSquare(head.rect, int(size * head.rect.Height()));
        for (const trevakin::SymbolData& answer :
             {staff.owner.engine->RecognizeNotehead(window), staff.owner.engine->RecognizeSolidNotehead(window)})
            sum += answer.code == trevakin::SymbolCode::FilledNotehead ? answer.margin : -answer.margin;
    }
    const double certainty = sum / (2 * std::size(WindowSizes));
    return head.rect.Height() > HighestHead * space && certainty < CertainInHeavyPrint ? -1 : certainty;
}

} // namespace vx
