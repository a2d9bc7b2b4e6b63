// Needs the staves, the text, and the page as it was printed. Looks above and below each staff for chains of dashes,
// and reads what stands before them.

#include "Recognition/lines/OctaveLineRecogniser.h"

#include "Recognition/builder/ScoreBuilder.h"
#include "Recognition/localisation/LocMgrSet.h"
#include "Recognition/localisation/TextQueries.h"
#include "Recognition/ocr/TextOcr.h"

#include <cstdlib>
#include <optional>

namespace vx {

namespace {

constexpr int BandInStaves = 2;                         // its height, where no other staff of the system limits it
constexpr int SpacesOfText = 5, SpacesAroundText = 2;   // before the first dash, and above and below it
constexpr int RoomOfClef = 3;                           // spaces, over which the number of the bar stands
constexpr int ShortestLine = 3;                         // spaces, of dashes that have run into each other
constexpr double LowestEight = 0.9, HighestEight = 2.6; // spaces

using Chain = std::vector<CRect>;

/// The boxes of the connected pieces of ink, cut to the band, from left to right.
std::vector<CRect> FindComponents(const CRunLengthImage& image, const CRect& band)
{
    std::vector<CRect> boxes; // one for each run; a piece's is that of its first run
    std::vector<size_t> parents;
    const auto rootOf = [&](size_t run) {
        while (parents[run] != run)
            run = parents[run] = parents[parents[run]];
        return run;
    };
    std::vector<Span> runs;
    size_t rowAbove = 0;
    for (int y = band.top; y < band.bottom; ++y) {
        const size_t row = runs.size();
        image.ForEachBlackRunOfRow(y, band.left, band.right, [&](const Run& run) {
            parents.push_back(runs.size());
            runs.push_back({run.start, run.end});
            boxes.emplace_back(run.start, y, run.end, y + 1);
            while (rowAbove < row && runs[rowAbove].end < run.start)
                ++rowAbove;
            for (size_t above = rowAbove; above < row && runs[above].first <= run.end; ++above) {
                const size_t own = rootOf(runs.size() - 1), other = rootOf(above);
                parents[std::max(own, other)] = std::min(own, other);
                boxes[std::min(own, other)].UnionWith(CRect(boxes[std::max(own, other)]));
            }
        });
        rowAbove = row;
    }
    std::vector<CRect> components;
    for (size_t run = 0; run < runs.size(); ++run)
        if (parents[run] == run)
            components.push_back(boxes[run]);
    std::stable_sort(components.begin(), components.end(), [](auto& a, auto& b) { return a.left < b.left; });
    return components;
}

bool IsDash(const CRect& box, const CRect& band, int space)
{
    return box.Height() <= space / 2 && box.top > band.top && box.bottom < band.bottom - 1 && box.Width() >= 2 &&
           box.Width() * box.Height() > 4;
}

/// Where a heavy scan has closed some of the gaps, the dashes differ in width.
bool Continues(const CRect& last, const CRect& dash, int space)
{
    const auto areAlike = [](int a, int b) { return a < 2 * b + 2 && b < 2 * a + 2; };
    const int gap = dash.left - last.right;
    return areAlike(last.Height(), dash.Height()) && (areAlike(last.Width(), dash.Width()) || 4 * gap < space) &&
           std::abs(last.top - dash.top) <= last.Height() && gap > 0 && gap < 2 * space && gap < 3 * dash.Width();
}

/// Whether it is one of the two strokes of "=", as behind the note of a metronome mark.
bool IsOfEqualsSign(const std::vector<CRect>& components, const CRect& dash, int space)
{
    const int slack = std::max(2, dash.Width() / 6);
    return std::any_of(components.begin(), components.end(), [&](const CRect& other) {
        const int distance = std::abs(other.top - dash.top);
        return std::abs(other.left - dash.left) <= slack && std::abs(other.right - dash.right) <= slack &&
               std::abs(other.Height() - dash.Height()) <= slack && distance > dash.Height() && distance < space;
    });
}

std::vector<Chain> GroupDashes(const std::vector<CRect>& components, const CRect& band, int space)
{
    std::vector<Chain> chains;
    for (const CRect& dash : components) {
        if (!IsDash(dash, band, space) || IsOfEqualsSign(components, dash, space))
            continue;
        const auto chain = std::find_if(chains.begin(), chains.end(),
                                        [&](const Chain& other) { return Continues(other.back(), dash, space); });
        (chain == chains.end() ? chains.emplace_back() : *chain).push_back(dash);
    }
    // Two dots may be specks, or what is left of a letter; a dotted line has more. Over a single note there is room for
    // one dash.
    const auto isNoLine = [](const Chain& chain) {
        const auto isDot = [](const CRect& dash) { return dash.Width() <= dash.Height(); };
        return chain.size() == 1 ? chain[0].Width() < 2 * chain[0].Height()
                                 : chain.size() == 2 && std::any_of(chain.begin(), chain.end(), isDot);
    };
    chains.erase(std::remove_if(chains.begin(), chains.end(), isNoLine), chains.end());
    return chains;
}

/// A slur is bent.
bool IsStraight(const Chain& pieces)
{
    const auto rowOf = [](const CRect& piece) { return piece.top + piece.bottom; };
    const CRect& middle = pieces[pieces.size() / 2];
    return std::abs(rowOf(middle) - (rowOf(pieces.front()) + rowOf(pieces.back())) / 2) <= middle.Height();
}

/// In a coarse or heavy scan the gaps are closed, and the dashes are one thin line. Its pieces make a chain like any
/// other; none for what is no such line, as the bracket of an ending, which begins with a hook.
Chain PiecesOfLine(const CRunLengthImage& image, const CRect& box, int space)
{
    Chain pieces;
    const int width = std::max(2, space / 2);
    for (int x = box.left; x + width <= box.right && box.Width() >= ShortestLine * space; x += width) {
        const std::vector<Span> rows = image.Rows({x, box.top, x + width, box.bottom}).StretchesAtLeast(1);
        const auto goesOn = [&](const Span& ink) { // Notes may stand under the line.
            return pieces.empty() ||
                   (box.top + ink.first <= pieces.back().bottom && box.top + ink.end >= pieces.back().top);
        };
        const auto line = std::find_if(rows.begin(), rows.end(), goesOn);
        if (line == rows.end() || 2 * line->Length() > space)
            break;
        pieces.emplace_back(x, box.top + line->first, x + width, box.top + line->end);
    }
    if (pieces.size() > 3 && pieces.back().Height() > 2 * pieces[pieces.size() - 2].Height())
        pieces.pop_back(); // It holds the hook.
    const bool isLine = pieces.size() > 2 && box.right - pieces.back().right < space && IsStraight(pieces);
    return isLine ? pieces : Chain();
}

bool IsEight(const CLocMgrSet& set, const CRect& glyph)
{
    CTextOcr& reader = set.ShortReader();
    reader.RecognizeWord(set.pageImages, glyph);
    return !reader.SymbolResults().empty() && reader.SymbolResults().front().Recognized[0] == '8';
}

/// Whether a letter stands closely before a glyph: then that is no 8, but an "s" or an "e" of "cresc." or "poco a
/// poco".
bool FollowsLetter(const std::vector<CRect>& components, const CRect& glyph, int space)
{
    return std::any_of(components.begin(), components.end(), [&](const CRect& other) {
        const int gap = glyph.left - other.right;
        const bool isBracket = 3 * other.Width() < other.Height();
        return other.left < glyph.left && gap > -space / 2 && gap < space && 2 * other.Height() >= space &&
               other.top < glyph.bottom && other.bottom > glyph.top && other.Width() < 3 * space && !isBracket;
    });
}

/// An octave line ends with a hook, the bracket before the number of a tuplet only begins with one. The stem of a note
/// is longer.
bool EndsInHook(const CRunLengthImage& image, const CRect& line, int space)
{
    const auto hasStroke = [&](int direction) {
        const int edge = direction > 0 ? line.bottom : line.top - 1;
        const auto inkWithin = [&](int from, int to, const Span& columns) {
            const int first = edge + direction * from, last = edge + direction * to;
            return image.Columns(
                image.Clipped({columns.first, std::min(first, last), columns.end, std::max(first, last) + 1}));
        };
        const int left = line.right - space / 4;
        const Profile hook = inkWithin(1, space, {left, line.right + space / 2});
        const int x = left + hook.IndexOfMax({0, hook.Size()});
        return hook.max > space / 3 && inkWithin(5 * space / 3, 2 * space, {x - 1, x + 2}).total == 0;
    };
    return hasStroke(1) || hasStroke(-1);
}

/// The number of a tuplet has a line on both sides.
bool HasLineBefore(const CRunLengthImage& image, const std::vector<CRect>& components, const CRect& line, int space)
{
    return std::any_of(components.begin(), components.end(), [&](const CRect& other) {
        return other.Width() >= space && other.right < line.left && line.left - other.right < SpacesOfText * space &&
               2 * other.Height() < 3 * space && other.bottom > line.top - space / 2 &&
               other.top < line.bottom + space / 2 && other.Width() > other.Height() &&
               !EndsInHook(image, other, space);
    });
}

/// The 8 before the first dash, with or without letters behind it.
std::optional<CRect> ReadOctaveMark(const CLocMgrSet& set, const std::vector<CRect>& components, const CRect& dash,
                                    int space)
{
    const CRect around(dash.left - SpacesOfText * space, dash.top - SpacesAroundText * space, dash.left + space / 2,
                       dash.bottom + SpacesAroundText * space);
    for (const CRect& glyph : components) {
        const bool isInReach = glyph.left >= around.left && glyph.right <= around.right && glyph.top >= around.top &&
                               glyph.bottom <= around.bottom && glyph.top < dash.bottom + space / 2 &&
                               glyph.bottom > dash.top - space / 2;
        if (isInReach && glyph.Height() >= LowestEight * space && glyph.Height() <= HighestEight * space &&
            !FollowsLetter(components, glyph, space) && IsEight(set, glyph))
            return glyph;
    }
    return std::nullopt;
}

/// Where a line ends that goes on behind its last dash. Some of its gaps may be closed, also before the hook.
int FollowLine(const CRunLengthImage& image, const CRect& lastDash, int space)
{
    const Profile ink = image.Columns(image.Clipped({lastDash.right, lastDash.top, image.Width(), lastDash.bottom}));
    int length = 0;
    for (int x = 0; x < ink.Size() && x - length <= space / 2; ++x)
        if (ink[x] > 0)
            length = x + 1;
    return lastDash.right + length;
}

/// The dash that carries the hook is too high to be one of the chain, so the hook may lie a whole dash behind that.
struct LineEnd
{
    LineEnd(const CRunLengthImage& image, const Chain& chain, int space) : x(FollowLine(image, chain.back(), space))
    {
        const CRect& dash = chain[chain.size() > 2 ? chain.size() - 2 : chain.size() - 1];
        const int step = chain.size() > 1 ? chain[1].right - chain[0].right + 2 : 2 * space;
        const int left = x - space / 2, right = x + std::clamp(step, space / 2, 2 * space);
        const auto strokeOf = [&](int top, int bottom) {
            const Profile columns = image.Columns({left, top, right, bottom});
            return std::pair(columns.Max({0, columns.Size()}), left + columns.IndexOfMax({0, columns.Size()}));
        };
        const auto up = strokeOf(dash.top - space, dash.top), down = strokeOf(dash.bottom, dash.bottom + space);
        if (std::max(up.first, down.first) <= space / 2)
            return;
        hook = down.first < up.first ? OctaveLineRecogniser::Up : OctaveLineRecogniser::Down;
        x = std::max(x, down.first < up.first ? up.second : down.second);
    }

    int x;
    OctaveLineRecogniser::Hook hook = OctaveLineRecogniser::None;
};

int DistanceFromMiddle(const StaffRecord& staff, const CRect& line)
{
    const StaffSegment lines = StaffLinesAt(staff, line.left);
    return std::abs(lines.Top() + lines.Bottom() - line.top - line.bottom);
}

} // namespace

void OctaveLineRecogniser::Run()
{
    const StaffTable& table = set.Staves();
    for (int index = 0; index < table.Count(); ++index) {
        const StaffRecord& staff = table[index];
        if (staff.LineCount() != 5)
            continue;
        const int middle = (staff.xStart + staff.xEnd) / 2, reach = BandInStaves * staff.First().Height();
        const StaffSegment lines = StaffLinesAt(staff, middle);
        const StaffRange system = set.SystemOfStaff(index);
        int top = lines.Top() - reach, bottom = lines.Bottom() + reach;
        // Where digits stand on the line of a tablature, they make dashes of it.
        const int margin = staff.space / 2;
        const int upper = index > 0 ? StaffLinesAt(table[index - 1], middle).Bottom() + margin : 0;
        const int lower = index + 1 < table.Count() ? StaffLinesAt(table[index + 1], middle).Top() - margin : 0;
        if (index > system.first || (upper > top && upper < lines.Top()))
            top = upper;
        if (index + 1 < system.end || (lower < bottom && lower > lines.Bottom()))
            bottom = lower;
        ScanBand(index, set.Image().Clipped({staff.xStart, top, staff.xEnd, lines.Top()}));
        ScanBand(index, set.Image().Clipped({staff.xStart, lines.Bottom(), staff.xEnd, bottom}));
    }
    FilterLines();
}

void OctaveLineRecogniser::ScanBand(int staff, const CRect& band)
{
    const int space = set.Staves()[staff].space;
    const std::vector<CRect> components = FindComponents(set.Image(), band);
    const auto addLine = [&](const Chain& chain, int firstColumn) {
        const LineEnd end(set.Image(), chain, space);
        if (chain.size() == 1 && end.hook == None)
            return;
        std::optional<CRect> line = ReadOctaveMark(set, components, chain.front(), space);
        if (!line || line->left < firstColumn)
            return;
        // A hyphen and the syllable behind it look like a dash and its hook.
        if (chain.size() == 1 && LiesInRowOfVerse(set, line->Center()))
            return;
        line->right = std::max(line->right, end.x - space / 2);
        Add(staff, *line, end.hook);
    };
    // The number of a bar may stand before the line of an ending that goes on, or before a speck.
    const int afterNumber = set.Staves()[staff].xStart + RoomOfClef * space;
    for (const Chain& chain : GroupDashes(components, band, space))
        addLine(chain, chain.size() == 1 ? afterNumber : band.left);
    for (const CRect& box : components)
        if (const Chain line = PiecesOfLine(set.Image(), box, space);
            !line.empty() && !HasLineBefore(set.Image(), components, line.front(), space))
            addLine(line, afterNumber);
}

/// A hook points at its staff. Some printers turn it away from the system, which shows where no other staff is in reach
/// or near. A line between two staves that both have found belongs to the nearer one. Without a hook, a line between
/// two systems mostly stands above the high notes of the lower one, and may be far from its staff.
void OctaveLineRecogniser::FilterLines()
{
    const StaffTable& table = set.Staves();
    RemoveIf([&](const TLocMgrData& line) {
        const bool isAbove = line.rect.top < StaffLinesAt(table[line.staff], line.rect.left).Top();
        if (line.value != (isAbove ? Up : Down))
            return false;
        const int other = line.staff + (isAbove ? -1 : 1);
        if (set.SystemOfStaff(line.staff).Contains(other))
            return true;
        if (other < 0 || other >= table.Count())
            return false;
        const int distance = DistanceFromMiddle(table[other], line.rect);
        return distance < 2 * DistanceFromMiddle(table[line.staff], line.rect) &&
               distance < (2 * BandInStaves + 1) * table[other].First().Height();
    });
    for (const auto& line : records) {
        const int next = line->staff + 1;
        if (line->value == None && next < table.Count() && next == set.SystemOfStaff(line->staff).end &&
            line->rect.top > StaffLinesAt(table[line->staff], line->rect.left).Bottom() &&
            DistanceFromMiddle(table[next], line->rect) < 2 * DistanceFromMiddle(table[line->staff], line->rect))
            line->staff = next;
    }
    const auto distanceOf = [&](const TLocMgrData& line) { return DistanceFromMiddle(table[line.staff], line.rect); };
    for (int i = GetCount() - 1; i >= 0; --i) {
        const TLocMgrData& line = GetAt(i);
        const auto isBetter = [&](const auto& other) {
            // A speck may have cut a line: then its dashes begin twice behind the same 8.
            return other.get() != &line && RectsMeet(other->rect, line.rect) &&
                   (other->staff == line.staff ? other->rect.Width() >= line.rect.Width()
                                               : distanceOf(*other) <= distanceOf(line));
        };
        if (std::any_of(records.begin(), records.end(), isBetter))
            RemoveAt(i);
    }
}

void OctaveLineRecogniser::EmitSymbol(int index, CScoreBuilder& builder, int cursor)
{
    builder.AddOctaveLine(cursor, GetAt(index).rect);
}

} // namespace vx
