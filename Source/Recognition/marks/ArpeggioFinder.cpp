// Finds the arpeggios of the printed page before anything else does: the waves beside a close chord look like parts of
// clefs, rests and sharps.

#include "Framework/Threads/SharedWork.h"
#include "Recognition/localisation/LocMgrSet.h"
#include "Recognition/marks/Arpeggios.h"
#include "Recognition/neural/SymbolCodes.h"
#include "Recognition/neural/Trevakin.h"

#include <optional>

namespace vx {

namespace {

// In spaces
constexpr double Thickest = 0.65;                         // a quarter rest has thicker parts
constexpr double NarrowestSwing = 0.2;                    // of the middle of the line
constexpr double LeastMoveOfEdge = 0.05;                  // from one side to the other, of both edges
constexpr double MostLean = 0.2;                          // from one wave to the next
constexpr double WidestLine = 1.1;                        // with its swing
constexpr double ShortestTurn = 0.25, LongestTurn = 0.75; // from one side to the other
constexpr double WidestHead = 1.8;                        // two lines so close are the sides of whole notes
constexpr double HalfHead = 0.62, HalfWholeNote = 0.9;    // where a head beside the line has its middle
constexpr double WidestGap = 0.48;                        // between the line and its chord, where no accidentals stand
constexpr int FarthestFromStaff = 5;                      // chords on ledger lines are rolled, too
// Of a line with one wave, which only its chord tells from dirt
constexpr double WidestGapBesideChord = 1.2, HighestShortLine = 2.2, MostShiftFromChord = 0.6;

constexpr double MostRowsAtRest = 0.5; // a wavy line has about a quarter, a stem three

constexpr size_t FewestTurns = 4;
constexpr size_t TurnsOfOneWave = 2;
constexpr int LeastHeadWindows = 4; // several show the same head
constexpr float SureMargin = 0.5F;

class WavyLineTracer
{
public:
    explicit WavyLineTracer(const StaveParams& staff, size_t fewestTurns = FewestTurns)
        : image(*staff.image), s(staff.Space()), fewestTurns(fewestTurns)
    {}

    /// The box of the wavy line that a run of a row belongs to.
    std::optional<CRect> LineThrough(const Run& run, int y) const
    {
        std::vector<Run> rows = Follow(run, y, -1);
        const int top = y - int(rows.size());
        std::reverse(rows.begin(), rows.end());
        rows.push_back(run);
        const std::vector<Run> lower = Follow(run, y, +1);
        rows.insert(rows.end(), lower.begin(), lower.end());
        if (!IsWavy(rows))
            return {};
        CRect box(run.start, top, run.end, top + int(rows.size()));
        for (const Run& row : rows)
            box.left = std::min(box.left, row.start), box.right = std::max(box.right, row.end);
        if (box.Width() > WidestLine * s)
            return {};
        box.top = EndBeyond(box, box.top, -1);
        box.bottom = EndBeyond(box, box.bottom - 1, +1) + 1;
        box.Grow(1, s / 4); // its ends are thin
        return box;
    }

    bool IsThin(const Run& run) const { return run.Length() <= Thickest * s; }

private:
    /// Where the line ends after all: a wave may have come loose, or touch a line or a head.
    int EndBeyond(const CRect& box, int end, int direction) const
    {
        for (int y = end + direction; std::abs(y - end) <= s / 2; y += direction)
            image.ForEachBlackRunOfRow(y, box.left, box.right, [&](const Run& run) {
                if (run.start >= box.left - 1 && run.end <= box.right + 1)
                    end = y;
            });
        return end;
    }

    /// The edges of a line are ragged, so beside its first and last row it leaves pieces of any length.
    bool IsAtLine(int x, int y) const
    {
        const auto isLine = [&](int row) {
            const Run run = image.RowRunAt(x, row);
            return run.black && run.Length() > 2 * s;
        };
        return isLine(y - 1) || isLine(y) || isLine(y + 1);
    }

    /// The runs of the following rows. Where a staff line hides the line, the last run stands for it.
    std::vector<Run> Follow(Run run, int y, int direction) const
    {
        std::vector<Run> rows;
        for (int hidden = 0; hidden <= s / 2;) {
            y += direction;
            const int reach = 1 + hidden;
            std::optional<Run> next;
            int met = 0;
            image.ForEachBlackRunOfRow(y, run.start - reach, run.end + reach, [&](const Run& other) {
                next = other;
                ++met;
            });
            const bool isSeen = met == 1 && IsThin(*next);
            const bool isHidden = !isSeen && IsAtLine(run.Middle(), y);
            if (!isSeen && !isHidden)
                break;
            hidden = isHidden ? hidden + 1 : 0;
            run = isHidden ? run : *next;
            rows.push_back(run);
        }
        return rows;
    }

    bool IsWavy(const std::vector<Run>& rows) const
    {
        const auto middle = [&](int i) { return rows[i].start + rows[i].end; };
        const int swing = int(2 * NarrowestSwing * s);
        std::vector<int> turns;
        int extreme = 0, direction = 0;
        for (int i = 1; i < int(rows.size()); ++i) {
            const int beyond = middle(i) - middle(extreme);
            if (direction == 0 ? std::abs(beyond) >= swing : direction * beyond <= -swing) {
                if (direction != 0)
                    turns.push_back(extreme);
                direction = beyond > 0 ? 1 : -1, extreme = i;
            }
            else if (direction * beyond > 0)
                extreme = i;
        }
        if (turns.size() < fewestTurns)
            return false;
        const int mean = (turns.back() - turns.front()) / int(turns.size() - 1);
        for (size_t i = 1; i < turns.size(); ++i)
            if (const int distance = turns[i] - turns[i - 1]; 2 * distance < mean || distance > 2 * mean)
                return false;
        // Between ledger lines, whose ragged edges seem to move it from side to side, a stem stays where it is.
        const int step = std::max(2, s / 4);
        int still = 0;
        for (int i = step; i < int(rows.size()); ++i)
            still += std::abs(middle(i) - middle(i - step)) <= 1;
        if (still > MostRowsAtRest * rows.size())
            return false;
        // A stem gets wider on one side only, where the ragged edges of the staff lines begin.
        const auto moves = [&](size_t i, int Run::*edge) {
            return std::abs(rows[turns[i]].*edge - rows[turns[i - 1]].*edge) >= LeastMoveOfEdge * s;
        };
        for (size_t i = 1; i < turns.size(); ++i)
            if (!moves(i, &Run::start) || !moves(i, &Run::end))
                return false;
        // The stem of a short rest, with its hooks, leans.
        for (size_t i = 2; i < turns.size(); ++i)
            if (std::abs(middle(turns[i]) - middle(turns[i - 2])) > 2 * MostLean * s)
                return false;
        return mean >= ShortestTurn * s && mean <= LongestTurn * s;
    }

    const CRunLengthImage& image;
    const int s;
    const size_t fewestTurns;
};

} // namespace

bool IsSideOfHeads(const CLocMgrSet& set, const CRect& line, int staff)
{
    if (set.engine == nullptr)
        return false;
    const int s = set.StaffData(staff).context.Space();
    const auto countHeads = [&](double x, auto recognize, int code) {
        int count = 0;
        for (int y = line.top + s / 2; y < line.bottom - s / 4; y += std::max(1, s / 4)) {
            const trevakin::SymbolData answer = recognize({int(x) - 3 * s / 2, y - 3 * s / 2, 3 * s, 3 * s});
            count += answer.code == code && answer.margin >= SureMargin;
        }
        return count;
    };
    const trevakin::Trevakin& engine = *set.engine;
    const auto asNotehead = [&](const XYWHRect& rect) { return engine.RecognizeNotehead(rect); };
    const auto asWholeNote = [&](const XYWHRect& rect) { return engine.RecognizeWholeNote(rect); };
    // Those of an arpeggio's own chord stand farther right. Half notes there may pass for whole ones that are close.
    const auto areClose = [&](double halfHead, auto recognize, int code) {
        const int beside = std::max(countHeads(line.left + halfHead * s, recognize, code),
                                    countHeads(line.right - halfHead * s, recognize, code));
        const double chord = line.right + WidestGap * s;
        return beside >= LeastHeadWindows && beside > countHeads(chord + halfHead * s, recognize, code) &&
               beside > countHeads(chord + HalfHead * s, asNotehead, trevakin::SymbolCode::Notehead) &&
               beside > countHeads(chord + HalfHead * s, asNotehead, trevakin::SymbolCode::FilledNotehead);
    };
    return areClose(HalfHead, asNotehead, trevakin::SymbolCode::Notehead) ||
           areClose(HalfWholeNote, asWholeNote, trevakin::SymbolCode::WholeNote);
}

void FindArpeggios(CLocMgrSet& set)
{
    struct Line
    {
        CRect rect;
        int staff;
        CPoint start; ///< a place in it, from which it was traced
    };
    const auto onStaves = ShareResults(set.StaffCount(), [&](int index) {
        std::vector<Line> found;
        const StaveParams& staff = set.StaffData(index).context;
        if (staff.LineCount() != 5)
            return found;
        const WavyLineTracer tracer(staff);
        const int s = staff.Space(), left = staff.record->xStart + 2 * s;
        const StaffSegment middle = staff.LinesAt((left + staff.record->xEnd) / 2);
        for (int y = middle.Top() - FarthestFromStaff * s; y < middle.Bottom() + FarthestFromStaff * s; y += s / 2)
            set.Image().ForEachBlackRunOfRow(y, left, staff.record->xEnd, [&](const Run& run) {
                if (const std::optional<CRect> line = tracer.IsThin(run) ? tracer.LineThrough(run, y) : std::nullopt)
                    found.push_back({*line, index, {run.Middle(), y}});
            });
        return found;
    });
    std::vector<Line> lines;
    for (const std::vector<Line>& found : onStaves)
        for (const Line& line : found)
            if (std::none_of(lines.begin(), lines.end(),
                             [&](const Line& known) { return known.rect.Contains(line.start); }))
                lines.push_back(line);
    const auto isSide = [&](const Line& line) { return IsSideOfHeads(set, line.rect, line.staff); };
    lines.erase(std::remove_if(lines.begin(), lines.end(), isSide), lines.end());
    // Two beside each other are the sides of whole notes.
    const auto hasNeighbour = [&](const Line& line) {
        return std::any_of(lines.begin(), lines.end(), [&](const Line& other) {
            const int distance = std::abs(other.rect.left - line.rect.left);
            return distance > 0 && distance <= WidestHead * set.StaffData(line.staff).context.Space() &&
                   other.rect.top < line.rect.bottom && line.rect.top < other.rect.bottom;
        });
    };
    for (const Line& line : lines)
        if (!hasNeighbour(line)) {
            set.arpeggios.Add(line.rect, line.staff);
            set.barlines.RemoveBarlinesIn(line.staff, line.rect); // as high as the staff, it passes for one
        }
}

/// The line of a single wave before a chord; empty when there is none.
static CRect ShortLineBefore(const CLocStem& chord, const StaveParams& staff)
{
    const int s = staff.Space(), end = chord.notesAccRect.left, middle = chord.notesRect.Center().y;
    const WavyLineTracer tracer(staff, TurnsOfOneWave);
    CRect found;
    for (int y = middle - s / 4; y <= middle + s / 4 && found.IsEmpty(); ++y)
        staff.image->ForEachBlackRunOfRow(y, end - int(WidestGapBesideChord * s), end, [&](const Run& run) {
            const std::optional<CRect> line =
                run.end <= end && tracer.IsThin(run) ? tracer.LineThrough(run, y) : std::nullopt;
            if (line && line->right <= end + 1 && line->Height() <= HighestShortLine * s &&
                std::abs(line->Center().y - middle) <= MostShiftFromChord * s)
                found = *line;
        });
    return found;
}

void FindShortArpeggios(CLocMgrSet& set)
{
    const auto isDigit = [&](const CRect& line) {
        const auto& digits = set.singleDigits.Digits();
        return std::any_of(digits.begin(), digits.end(),
                           [&](const auto& digit) { return RectsOverlap(RectFromXYWH(digit.box), line); });
    };
    for (int index = 0; index < set.StaffCount(); ++index) {
        const StaffLocData& staff = set.StaffData(index);
        for (const std::vector<CLocStem>* chords : {&staff.stems, &staff.extraStems})
            for (const CLocStem& chord : *chords)
                if (chord.notes.Count() > 1)
                    if (const CRect line = ShortLineBefore(chord, staff.context);
                        !line.IsEmpty() && !set.arpeggios.Touch(line) && !isDigit(line))
                        set.arpeggios.Add(line, index);
    }
}

} // namespace vx
