#include "Recognition/notes/LooseTremolos.h"

#include "Score/ScoreUnits.h"

#include <optional>

namespace vx {

namespace {

constexpr int FewestStrokes = 2, MostStrokes = 4; // between quarters, a single one may be a rest

// In spaces
constexpr double ShortestWay = 1.8, LongestWay = 20; // from note to note
constexpr double ThinnestStroke = 0.3, ThickestStroke = 0.85;
constexpr double ShortestStroke = 0.6;
constexpr double NearestEnd = 0.1, FarthestEnd = 1.5; // of a stroke, from its notes; it may reach over whole ones
constexpr int ReachBesideHeads = 3;

class StrokeFinder
{
public:
    StrokeFinder(const CRunLengthImage& image, const StaveParams& staff)
        : image(image), s(staff.Space()),
          thinnest(std::max(int(ThinnestStroke * s), 2 * staff.LineSum() / std::max(staff.LineCount(), 1)))
    {}

    /// All strokes between two notes, whose sides are the ends of the way.
    std::optional<LooseTremolo> Find(const CLocStem& first, const CLocStem& second) const
    {
        const Span way{SideOf(first).right, SideOf(second).left};
        if (way.Length() < ShortestWay * s || way.Length() > LongestWay * s)
            return std::nullopt;
        CRect both = first.notesRect;
        both.UnionWith(second.notesRect);
        if (first.stemless)
            both.Grow(0, ReachBesideHeads * s);
        else
            both.UnionWith(first.stemRect), both.UnionWith(second.stemRect);
        LooseTremolo tremolo{&first, &second, 0, {}};
        const int x = (way.first + way.end) / 2;
        image.ForEachBlackRunOfColumn(x, both.top, both.bottom, [&](const Run& run) {
            if (const CRect stroke = StrokeAt(x, run, way, first.stemless ? -FarthestEnd : NearestEnd);
                !stroke.IsEmpty())
                ++tremolo.strokes, tremolo.rect.UnionWith(stroke);
        });
        return tremolo.strokes >= (first.stemless ? 1 : FewestStrokes) && tremolo.strokes <= MostStrokes
                   ? std::optional(tremolo)
                   : std::nullopt;
    }

private:
    static const CRect& SideOf(const CLocStem& note) { return note.stemless ? note.notesRect : note.stemRect; }

    bool IsThick(const Run& run) const
    {
        return run.black && run.Length() >= thinnest && run.Length() <= ThickestStroke * s;
    }

    CRect StrokeAt(int x, const Run& run, Span way, double nearestEnd) const
    {
        if (!IsThick(run))
            return {};
        const std::optional<int> left = EndOf(x, run, -1), right = EndOf(x, run, +1);
        const auto isNear = [&](int gap) { return gap >= nearestEnd * s && gap <= FarthestEnd * s; };
        if (!left || !right || *right - *left < ShortestStroke * s || !isNear(*left - way.first) ||
            !isNear(way.end - *right))
            return {};
        return {*left, run.start, *right, run.end};
    }

    /// Nothing when the ink leads to a stem, as a beam does, or gets as thick as a head.
    std::optional<int> EndOf(int x, Run run, int step) const
    {
        while (IsThick(run)) {
            x += step;
            run = image.ColumnRunAt(x, run.Middle());
        }
        return run.black && run.Length() > ThickestStroke * s ? std::nullopt : std::optional(x);
    }

    const CRunLengthImage& image;
    const int s;
    const int thinnest; ///< of a stroke: lines of the staff are thinner
};

bool MayHaveTremolo(const CLocStem& note)
{
    const int code = note.DurationCode(note.FreeEnd());
    return !note.notes.IsEmpty() && !note.HasBeams() &&
           (note.stemless ? code == duration::Whole : code == duration::Quarter);
}

} // namespace

std::vector<LooseTremolo> FindLooseTremolos(const CRunLengthImage& image, const StaffLocData& staff)
{
    std::vector<const CLocStem*> notes;
    for (const CLocStem& stem : staff.stems)
        notes.push_back(&stem);
    std::sort(notes.begin(), notes.end(),
              [](const CLocStem* a, const CLocStem* b) { return a->notesRect.left < b->notesRect.left; });
    const StrokeFinder finder(image, staff.context);
    std::vector<LooseTremolo> tremolos;
    for (size_t i = 1; i < notes.size(); ++i)
        if (MayHaveTremolo(*notes[i - 1]) && MayHaveTremolo(*notes[i]) && notes[i - 1]->stemless == notes[i]->stemless)
            if (const std::optional<LooseTremolo> tremolo = finder.Find(*notes[i - 1], *notes[i])) {
                tremolos.push_back(*tremolo);
                ++i;
            }
    return tremolos;
}

} // namespace vx
