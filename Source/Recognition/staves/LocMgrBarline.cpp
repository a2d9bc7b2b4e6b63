#include "Recognition/staves/LocMgrBarline.h"

#include "Recognition/SignSizes.h"
#include "Recognition/builder/ScoreBuilder.h"
#include "Recognition/localisation/LocMgrSet.h"
#include "Recognition/staves/StrokeTests.h"
#include "Score/Chunks/Signs/BarlineChunk.h"

namespace vx {

namespace {

constexpr int ColumnTolerance = 2;      // pixels between strokes of one barline
constexpr int SearchedColumns = 3;      // on each side of its middle, for a part that no stroke covers
constexpr int LeastBlackPerMille = 901; // of such a part

/// Strokes above each other.
struct StrokeColumn
{
    std::vector<XYWHRect> strokes;
    XYWHRect bounds;

    bool Takes(XYWHRect stroke) const
    {
        stroke.Inflate(ColumnTolerance, 0);
        return HorizontalOverlap(stroke, bounds) > 0;
    }
    void Add(const XYWHRect& stroke)
    {
        CRect both;
        both.Union(RectFromXYWH(bounds), RectFromXYWH(stroke));
        bounds = RectToXYWH(both);
        strokes.push_back(stroke);
    }
};

/// A stroke between the staves may join a column, but never begins one.
std::vector<StrokeColumn> GroupByColumn(std::vector<XYWHRect> strokes, const CLocMgrSet& set)
{
    const auto isOnStaff = [&](const XYWHRect& stroke) { return !set.StavesOverlapping(stroke).empty(); };
    std::stable_partition(strokes.begin(), strokes.end(), isOnStaff);
    std::vector<StrokeColumn> columns;
    for (const XYWHRect& stroke : strokes) {
        const auto column = std::find_if(columns.begin(), columns.end(),
                                         [&](const StrokeColumn& other) { return other.Takes(stroke); });
        if (column != columns.end())
            column->Add(stroke);
        else if (isOnStaff(stroke))
            columns.emplace_back().Add(stroke);
    }
    return columns;
}

/// The sides of whole notes that fill all spaces of a staff make a stroke as high as a barline, but it bulges out in
/// each of them.
bool IsSideOfHeads(int x, const StaffRecord& staff, const CRunLengthImage& image)
{
    const StaffSegment lines = StaffLinesAt(staff, x);
    const int nearLine = staff.space / 5, leastBulge = std::max(1, staff.space / 10);
    int left = 0, right = 0; // spaces with a bulge there
    for (int i = 1; i < lines.lineCount; ++i) {
        const Run middle = image.RowRunAt(x, (lines.lineY[i - 1] + lines.lineY[i]) / 2),
                  upper = image.RowRunAt(x, lines.lineY[i - 1] + nearLine),
                  lower = image.RowRunAt(x, lines.lineY[i] - nearLine);
        if (!middle.black || !upper.black || !lower.black)
            return false;
        left += std::min(upper.start, lower.start) - middle.start >= leastBulge;
        right += middle.end - std::max(upper.end, lower.end) >= leastBulge;
    }
    return lines.lineCount > 1 && std::max(left, right) == lines.lineCount - 1;
}

/// The rests of two voices above each other reach both ends of a staff, too, but leave paper between them.
bool HasGap(const StrokeColumn& column, Span rows, int least, const CRunLengthImage& image)
{
    const int x = column.bounds.CentreX();
    const auto isBare = [&](int y) {
        const auto holdsRow = [&](const XYWHRect& stroke) { return y >= stroke.y && y < stroke.Bottom(); };
        return std::none_of(column.strokes.begin(), column.strokes.end(), holdsRow) &&
               image.BlackCount(CRect(x - SearchedColumns, y, x + SearchedColumns + 1, y + 1)) == 0;
    };
    int bare = 0;
    for (int y = rows.first; y < rows.end; ++y)
        bare += isBare(y);
    return bare >= least;
}

/// Whether the strokes reach both ends of a staff; or one, with more than half of it, and the page shows the rest.
bool Crosses(const StrokeColumn& column, const StaffRecord& staff, const CRunLengthImage& image)
{
    const int x = column.bounds.CentreX(), margin = (staff.space + 2) / 4;
    const StaffSegment lines = StaffLinesAt(staff, x);
    const int top = lines.OuterTop() + margin, bottom = lines.OuterBottom() - margin + 1;
    int coveredTop = bottom, coveredBottom = top;
    for (const XYWHRect& stroke : column.strokes)
        if (stroke.y < bottom && stroke.Bottom() > top)
            coveredTop = std::min(coveredTop, stroke.y), coveredBottom = std::max(coveredBottom, stroke.Bottom());

    const bool lacksTop = coveredTop > top, lacksBottom = coveredBottom < bottom;
    if (lacksTop == lacksBottom)
        return !lacksTop && !HasGap(column, {top, bottom}, staff.space / 2, image);
    const Rect16 lacking = image.Clipped(
        {x - SearchedColumns, lacksTop ? top : coveredBottom, x + SearchedColumns + 1, lacksTop ? coveredTop : bottom});
    return 2 * lacking.Height() < bottom - top &&
           PerMille(image.ColumnProfile(lacking).max, lacking.Height()) >= LeastBlackPerMille;
}

/// What is left of a staff behind its last barline is no bar if it is shorter than this. The lines of a tablature stand
/// farther apart, but its last bar may be as short as any other.
int LeastLastBar(const RecogStaff& staff)
{
    return staff.lineCount > 5 ? staff.rect.Height() / 2 : staff.rect.Height();
}

} // namespace

void CLocMgrBarline::AddSorted(int staff, const CRect& rect, bool markerOnly, BarlineStyle style)
{
    const auto place = std::find_if(records.begin(), records.end(), [&](const auto& other) {
        return other->staff > staff || (other->staff == staff && other->rect.left >= rect.left);
    });
    auto record = std::make_unique<Record>(staff, rect, int(style));
    record->markerOnly = markerOnly;
    records.insert(place, std::move(record));
}

void CLocMgrBarline::RemoveBarlinesIn(int staff, const CRect& symbol)
{
    if (set.SystemOfStaff(staff).Count() > 1)
        return;
    const int slack = set.Staves()[staff].space / 4, left = symbol.left - set.Staves()[staff].First().x;
    RemoveIf([&](const TLocMgrData& record) {
        return record.staff == staff && !static_cast<const Record&>(record).markerOnly &&
               record.rect.left >= left - slack && record.rect.left < left + symbol.Width();
    });
}

bool CLocMgrBarline::ClosesSection(int staff) const
{
    const StaffRange system = set.SystemOfStaff(staff);
    const StaffRecord& lines = set.Staves()[system.end - 1];
    for (int i = 0; i < GetCount(); ++i) {
        const Record& barline = BarlineAt(i);
        const auto style = BarlineStyle(barline.value);
        if (!barline.markerOnly && system.Contains(barline.staff) &&
            (style == BarlineStyle::Double || style == BarlineStyle::Final || style == BarlineStyle::EndRepeat) &&
            lines.First().x + barline.rect.left > lines.xEnd - sizes::WidestCourtesySigns * lines.space)
            return true;
    }
    return false;
}

std::vector<CRect> CLocMgrBarline::DotsBeforeRepeats(int staff) const
{
    std::vector<CRect> dots;
    const StaffRecord& record = set.Staves()[staff];
    for (int i = 0; i < GetCount(); ++i) {
        const Record& barline = BarlineAt(i);
        const auto style = BarlineStyle(barline.value);
        if (barline.markerOnly || !set.SystemOfStaff(barline.staff).Contains(staff) ||
            (style != BarlineStyle::EndRepeat && style != BarlineStyle::EndAndStartRepeat))
            continue;
        const int x = record.First().x + barline.rect.left;
        const StaffSegment lines = StaffLinesAt(record, x);
        dots.emplace_back(x - record.space, lines.Top() + record.space, x, lines.Bottom() - record.space);
    }
    return dots;
}

/// A line may end within a bar, which goes on in the next one. Then the last barline does not close the line, as notes
/// stand behind it.
void CLocMgrBarline::SplitUnclosedLines()
{
    constexpr size_t FewestNotes = 2;
    for (const StaffRange& system : set.Staves().Systems()) {
        const StaffRecord& staff = set.Staves()[system.first];
        int last = 0;
        for (const auto& record : records)
            if (record->staff == system.first && static_cast<const Record&>(*record).markerOnly)
                last = std::max(last, record->rect.left);
        const int x = last - staff.First().x;
        const bool isKnown = std::any_of(records.begin(), records.end(), [&](const auto& record) {
            return record->staff == system.first && !static_cast<const Record&>(*record).markerOnly &&
                   std::abs(record->rect.left - x) <= staff.space;
        });
        size_t notes = 0;
        for (int index = system.first; index < system.end; ++index)
            for (const CLocStem& stem : set.StaffData(index).stems)
                notes += !stem.notes.IsEmpty() && stem.notesRect.left > last + staff.space / 2;
        if (!isKnown && last > staff.xStart + staff.First().OuterHeight() && notes >= FewestNotes)
            AddSorted(system.first, {x, 0, 0, 0}, false, BarlineStyle::Single);
    }
}

void CLocMgrBarline::Complete()
{
    SplitUnclosedLines();
    const StaffTable& table = set.Staves();
    const std::vector<StrokeColumn> columns = GroupByColumn(candidates, set);
    systemBarlines.clear();
    for (const StaffRange& system : table.Systems())
        for (const StrokeColumn& column : columns) {
            const auto first = table.staves.begin() + system.first, end = first + system.Count();
            const int x = column.bounds.CentreX();
            const auto isCrossed = [&](const StaffRecord& staff) {
                return staff.ossiaStaff ||
                       (staff.xStart <= x && x <= staff.xEnd && Crosses(column, staff, set.Image()) &&
                        !IsChordOfNumbers(set.Image(), staff, {x, 0, x + 1, 0}) &&
                        !IsSideOfHeads(x, staff, set.Image()));
            };
            if (!std::all_of(first, end, isCrossed))
                continue;
            const int top = StaffLinesAt(*first, x).Top(), bottom = StaffLinesAt(end[-1], x).Bottom();
            systemBarlines.push_back({{column.bounds.x, top, column.bounds.width, bottom - top + 1}, system.first});
        }
}

void CLocMgrBarline::RemoveBarlinesOn(const std::vector<Rect16>& symbols)
{
    for (Rect16 symbol : symbols) {
        symbol.Grow(0, 0, 1, 1);
        const auto met = std::find_if(systemBarlines.begin(), systemBarlines.end(), [&](const TSystemBarline& barline) {
            return RectIntersectionArea(barline.bounds, RectToXYWH(symbol)) > 0;
        });
        if (met != systemBarlines.end())
            systemBarlines.erase(met);
    }
}

void CLocMgrBarline::EmitSymbol(int index, CScoreBuilder& builder, int cursor)
{
    const Record& record = BarlineAt(index);
    if (record.markerOnly)
        return;
    const RecogStaff& staff = builder.CursorStaff(cursor);
    const int x = staff.rect.left + record.rect.left - builder.CursorSystem(cursor).rect.left;
    if (CBarlineChunk* barline = builder.SplitBarAt(cursor, x, LeastLastBar(staff)))
        barline->SetParam(CBarlineChunk::KindParam, record.value);
}

void CLocMgrBarline::EmitAll(CScoreBuilder& builder, int cursor)
{
    CLocMgr::EmitAll(builder, cursor);
    // These are plain. One that stands at a barline which is there already is a line of that, and leaves its kind.
    for (const TSystemBarline& barline : systemBarlines)
        if (builder.SetCursorToStaff(cursor, barline.firstStaff))
            builder.SplitBarAt(cursor, barline.bounds.CentreX() - builder.CursorSystem(cursor).rect.left,
                               LeastLastBar(builder.CursorStaff(cursor)));
}

void CLocMgrBarline::RemoveAll()
{
    CLocMgr::RemoveAll();
    candidates.clear();
    systemBarlines.clear();
}

int CLocMgrBarline::MaxOverlap(const XYWHRect& box) const
{
    int most = CLocMgr::MaxOverlap(box);
    for (const TSystemBarline& barline : systemBarlines)
        most = std::max(most, RectIntersectionArea(box, barline.bounds));
    return most;
}

} // namespace vx
