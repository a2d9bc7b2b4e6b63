/*
 * Takes the measures of one staff in one line of music and derives from them its spaces, its size
 * and its lyric rows. The constructor gathers one measure per bar column, and the other methods
 * mostly walk that list from left to right. Hit tests subtract the left edge of rect, so
 * UpdateRect has to run before them whenever the staff has moved. MakeRoomForWords alters the
 * space below or the height of the words, which the height and lyric getters then reflect.
 */
#include "Score/Layout/StaffLine.h"

#include "Score/Chunks/Notes/VerticalEventChunk.h"
#include "Score/Layout/LyricRow.h"
#include "Score/Layout/NoteExtents.h"
#include "Score/Layout/SystemLine.h"
#include "Score/Measure.h"
#include "Score/Part.h"
#include "Score/Staff.h"
#include "Score/System.h"

#include <algorithm>

namespace vx {

namespace {

constexpr int32_t StepsOfFiveLines = 8;
constexpr int32_t StepsOfThreeLines = 4;
constexpr int32_t FarthestBottomLine = 32; // steps from the usual one; only damaged files go beyond

int32_t BottomLineOf(const CMeasure& measure)
{
    return std::clamp(measure.GetBottomLinePosition(), ReferenceStep - FarthestBottomLine,
                      ReferenceStep + FarthestBottomLine);
}

// Neighbouring lines lie two steps apart: five lines put the top one 2 * 5 - 2 = 8 steps above the
// bottom one, and a single line gives 0.
int32_t TopLineOf(const CMeasure& measure) { return BottomLineOf(measure) + 2 * measure.GetLineCount() - 2; }

} // namespace

int32_t FindTypicalStaffSpace(const std::vector<int32_t>& staffSpaces)
{
    // The iterators below are dereferenced, which needs at least one element.
    if (staffSpaces.empty())
        return 0;
    // The mean without the smallest and the largest, which are those of ossias and tablatures
    const auto [smallest, largest] = std::minmax_element(staffSpaces.begin(), staffSpaces.end());
    int64_t sum = 0;
    int count = 0;
    for (const int32_t space : staffSpaces) {
        // Every staff of an extreme size drops out, not just one of each: of 5, 5, 7, 8 and 9 only
        // 7 and 8 count, which gives 7 after the division.
        if (space != *smallest && space != *largest) {
            sum += space;
            ++count;
        }
    }
    // Of only two sizes the usual one counts: a single ossia must not make all words of a score smaller.
    const bool mostAreLarge =
        2 * size_t(std::count(staffSpaces.begin(), staffSpaces.end(), *largest)) > staffSpaces.size();
    // With 10, 10 and 6 nothing is left between the extremes, and 2 * 2 > 3 chooses 10. A tie such
    // as 10 and 6 is no majority and gives 6.
    return count > 0 ? int32_t(sum / count) : mostAreLarge ? *largest : *smallest;
}

// The line needs at least one column, because the spaces, the staff space and the first positions
// are read from the first measure.
StaffLine::StaffLine(SystemLine& line, CStaff& staff)
    : line(line), staff(staff), displayItems(line.GetPart().GetItemPools().hitItems, *this),
      barlineItems(line.GetPart().GetItemPools().hitItems, *this),
      lyricItems(line.GetPart().GetItemPools().hitItems, *this), handles(line.GetPart().GetItemPools().handles, *this)
{
    measures.reserve(line.GetColumns().size());
    for (const SystemColumn& column : line.GetColumns())
        measures.push_back(column.bar->GetMeasure(staff.GetIndex()));

    const CMeasure& first = FirstMeasure();
    spaceAbove = BoundedSpace(first.GetParam(CMeasure::SpaceAbove));
    spaceBelow = BoundedSpace(first.GetParam(CMeasure::SpaceBelow));
    // The lower bound of 1 also keeps the division by the staff space in MakeRoomForWords from
    // meeting zero.
    staffSpace = std::clamp(first.GetParam(CMeasure::LineSpacing), 1, UnitsPerInch);
    topPosition = TopLineOf(first);
    bottomPosition = BottomLineOf(first);
    for (CMeasure* measure : measures) {
        // Each measure is handed the spacing of the first one, so the staff has a single size
        // along the whole line.
        measure->SetRowLineSpacing(staffSpace);
        topPosition = std::max(topPosition, TopLineOf(*measure));
        bottomPosition = std::min(bottomPosition, BottomLineOf(*measure));
    }
    // Staves of up to three lines take the room of five.
    if (topPosition - bottomPosition <= StepsOfThreeLines) {
        // Three lines span 4 steps and are widened to 8, counted from ReferenceStep wherever their
        // own lines lie. Four lines span 6 and keep their positions.
        bottomPosition = ReferenceStep;
        topPosition = ReferenceStep + StepsOfFiveLines;
    }
}

StaffLine::~StaffLine() = default;

// What it shows

bool StaffLine::IsOssia() const { return staff.IsOssia(); }

int StaffLine::GetStaffIndex() const { return staff.GetIndex(); }

int StaffLine::GetNormalIndex() const { return staff.GetNormalIndex(); }

CVerticalEventChunk* StaffLine::FirstVerticalEvent() const
{
    return static_cast<CVerticalEventChunk*>(FirstChunk(nullptr, tags::VerticalEvent));
}

CMeasureChunk* StaffLine::FirstChunk(const CMeasureChunk* after, RecordTag wanted) const
{
    // An element whose measure is not in this line makes the search start at the end, so the
    // result is null.
    auto measure =
        after == nullptr ? measures.begin() : std::find(measures.begin(), measures.end(), after->GetMeasure());
    // The element is forgotten after its own measure, so that the following ones are searched from
    // their beginning.
    for (; measure != measures.end(); ++measure, after = nullptr) {
        if (CMeasureChunk* chunk = (*measure)->FindNextChunkByTag(after, wanted))
            return chunk;
    }
    return nullptr;
}

bool StaffLine::HasVoice(int voice) const
{
    return std::any_of(measures.begin(), measures.end(),
                       [&](const CMeasure* measure) { return measure->HasVoice(voice); });
}

// Its size

int32_t StaffLine::GetHeightOfMissingLines(const CMeasure& measure, bool below) const
{
    const Extent lines = ExtentOfLines(measure);
    // Both differences are taken outwards, so room beyond the measure's own lines is positive on
    // either side.
    return below ? lines.bottom - (PositionOnOwnStaff + bottomPosition) * HeightOfStep
                 : (PositionOnOwnStaff + topPosition) * HeightOfStep - lines.top;
}

void StaffLine::ScaleSpaces(double factor)
{
    // Fractions are cut off, and a second call scales what the first one left.
    spaceAbove = static_cast<int32_t>(spaceAbove * factor);
    spaceBelow = static_cast<int32_t>(spaceBelow * factor);
}

int32_t StaffLine::ClefWidth(size_t column) const
{
    return measures[column]->GetStartClefWidth(staffSpace, column == 0);
}

int32_t StaffLine::KeyWidth(size_t column) const
{
    return measures[column]->GetKeySignatureWidth(staffSpace, column == 0);
}

int32_t StaffLine::GetWidth() const
{
    int32_t width = 0;
    for (const CMeasure* measure : measures)
        width += measure->GetSystemWidth();
    return width;
}

int32_t StaffLine::OssiaValueAt(int32_t x) const
{
    // Both ends belong to a range, and where two overlap the first one wins. The list is filled
    // only when the items of an ossia staff are built.
    for (const OssiaRange& range : ossiaRanges) {
        if (range.from <= x && x <= range.to)
            return range.ossiaId;
    }
    return 0;
}

// Places on the canvas

StaffLine::MeasureHit StaffLine::MeasureAt(int32_t x, bool clamp) const
{
    x -= rect.left;
    if (x < 0)
        return {clamp ? measures.front() : nullptr, x};
    for (CMeasure* measure : measures) {
        // An x on the edge between two measures belongs to the right one. With widths of 300 and
        // 200, an x of 350 from the left edge gives the second measure and 50. Clamped beyond the
        // end, x stays larger than the last width.
        if (x < measure->GetSystemWidth() || (clamp && measure == measures.back()))
            return {measure, x};
        x -= measure->GetSystemWidth();
    }
    return {};
}

StaffLine::MeasureHit StaffLine::XInMeasure(const CMeasure& wanted, int32_t x) const
{
    x -= rect.left;
    for (CMeasure* measure : measures) {
        // The x is not checked against the width, so it may be negative or lie beyond the measure.
        if (measure == &wanted)
            return {measure, x};
        x -= measure->GetSystemWidth();
    }
    return {};
}

// Lyrics

void StaffLine::MakeRoomForWords(const StaffLine* below)
{
    const int verseCount = MaxLyricLineCount();
    if (verseCount == 0)
        return;
    highestLyricPosition = FindClearLyricPosition(*this, verseCount);
    const int32_t lacking = FindRoomForWords(*this, verseCount, below);
    // Following a scan, the lacking length becomes a height: one staff space is two steps, so a
    // lack of one staff space raises the words by 2 * HeightOfStep. The product is formed in 64
    // bits before the division.
    if (!staff.GetPart().pageSetup.FollowsScan())
        spaceBelow += lacking;
    else // There the staves stay where the paper has them, and the words between them.
        highestLyricPosition += static_cast<int32_t>(int64_t{lacking} * 2 * HeightOfStep / GetStaffSpace());
}

int32_t StaffLine::GetLyricPosition() const
{
    // The lower of the two counts. Until MakeRoomForWords has found a limit it is INT32_MAX, and
    // the measure's own value holds.
    return std::min(FirstMeasure().GetParam(CMeasure::BasePosition), highestLyricPosition);
}

int StaffLine::MaxLyricLineCount() const
{
    size_t most = 0;
    const CVerticalEventChunk* before = FindSyllablesBefore(FirstMeasure());
    for (size_t verse = 0; before != nullptr && verse < before->GetLyrics().size(); ++verse) {
        // A hyphen carried over from the line before needs its row even if no event here has that
        // verse. If only the third verse brings one, the count starts at 3.
        if (BringsHyphenAlong(FirstMeasure(), static_cast<int>(verse)))
            most = verse + 1;
    }
    for (const CMeasure* measure : measures) {
        if (!measure->HasLyrics())
            continue;
        for (const CVerticalEventChunk* event : measure->CollectVerticalEvents())
            most = std::max(most, event->GetLyrics().size());
    }
    return static_cast<int>(most);
}

bool StaffLine::IsLyricLineEmpty(int verse) const
{
    for (const CMeasure* measure : measures) {
        for (const CVerticalEventChunk* event : measure->CollectVerticalEvents()) {
            if (!event->GetLyric(verse).IsEmpty())
                return false;
        }
    }
    return true;
}

} // namespace vx
