#include "Recognition/notes/LooseTremolos.h"

#include "Score/ScoreUnits.h"

#include <algorithm>
#include <optional>

namespace vx {

namespace {

constexpr int FewestStrokes = 2, MostStrokes = 4; // between quarters, a single one may be a rest

// In spaces
constexpr double ShortestWay = 1.1, LongestWay = 30; // from note to note
constexpr double ThinnestStroke = 0.3, ThickestStroke = 0.85;
constexpr double ShortestStroke = 0.6;
constexpr double LeastOfLongest = 0.75;               // strokes of one tremolo
constexpr double NearestEnd = 0.1, FarthestEnd = 1.5; // of a stroke, from its notes; it may reach over whole ones
constexpr double LeastOfWay = 0.45;                   // of a stroke that ends farther from them
constexpr int ReachBesideHeads = 3;

class StrokeFinder
{
public:
    StrokeFinder(const CRunLengthImage& image, const StaveParams& staff)
        : image(image), staff(staff), s(staff.Space()),
          thinnest(std::max(int(ThinnestStroke * s), 2 * staff.LineSum() / std::max(staff.LineCount(), 1)))
    {}

    /// All strokes between two notes, whose sides are the ends of the way.
    std::optional<LooseTremolo> Find(const CLocStem& first, const CLocStem& second) const
    {
        const Span way{SideOf(first).right, SideOf(second).left};
        const bool areApart = first.notesRect.right < second.notesRect.left; // or else it is a chord of two voices
        if (!areApart || way.Length() < ShortestWay * s || way.Length() > LongestWay * s)
            return std::nullopt;
        CRect both = first.notesRect;
        both.UnionWith(second.notesRect);
        if (first.stemless)
            both.Grow(0, ReachBesideHeads * s);
        else
            both.UnionWith(first.stemRect), both.UnionWith(second.stemRect);
        // Those of whole notes may end before the middle of the way.
        for (const int x : {(way.first + way.end) / 2, way.first + way.Length() / 4})
            if (const std::vector<CRect> strokes = StrokesAt(x, way, both, first.stemless);
                int(strokes.size()) >= (first.stemless ? 1 : FewestStrokes) && int(strokes.size()) <= MostStrokes &&
                !CrossesBarline(way)) {
                LooseTremolo tremolo{&first, &second, int(strokes.size()), {}};
                for (const CRect& stroke : strokes)
                    tremolo.rect.UnionWith(stroke);
                return tremolo;
            }
        return std::nullopt;
    }

private:
    /// What looks like a stroke there is a tie along a line of the staff.
    bool CrossesBarline(Span way) const
    {
        for (int x = way.first; x < way.end; ++x) {
            const StaffSegment lines = staff.LinesAt(x);
            const Run run = image.ColumnRunAt(x, (lines.Top() + lines.Bottom()) / 2);
            if (run.black && run.start <= lines.Top() && run.end >= lines.Bottom())
                return true;
        }
        return false;
    }

    static const CRect& SideOf(const CLocStem& note) { return note.stemless ? note.notesRect : note.stemRect; }

    /// They are equally long: what is shorter is the edge of a head.
    std::vector<CRect> StrokesAt(int x, Span way, const CRect& both, bool mayReachOverNotes) const
    {
        std::vector<CRect> strokes;
        int longest = 0;
        image.ForEachBlackRunOfColumn(x, both.top, both.bottom, [&](const Run& run) {
            if (const CRect stroke = StrokeAt(x, run, way, mayReachOverNotes ? -FarthestEnd : NearestEnd);
                !stroke.IsEmpty())
                strokes.push_back(stroke), longest = std::max(longest, stroke.Width());
        });
        strokes.erase(std::remove_if(strokes.begin(), strokes.end(),
                                     [&](const CRect& stroke) { return stroke.Width() < LeastOfLongest * longest; }),
                      strokes.end());
        return strokes;
    }

    bool IsThick(const Run& run) const
    {
        return run.black && run.Length() >= thinnest && run.Length() <= ThickestStroke * s;
    }

    CRect StrokeAt(int x, const Run& run, Span way, double nearestEnd) const
    {
        if (!IsThick(run))
            return {};
        const std::optional<CRect> first = EndOf(x, run, -1), last = EndOf(x, run, +1);
        if (!first || !last || last->right - first->left < ShortestStroke * s)
            return {};
        const bool spansWay = last->right - first->left >= LeastOfWay * way.Length();
        const auto isNear = [&](int gap) { return gap >= nearestEnd * s && (spansWay || gap <= FarthestEnd * s); };
        if (!isNear(first->left - way.first) || !isNear(way.end - last->right))
            return {};
        CRect stroke = *first;
        stroke.UnionWith(*last);
        return stroke;
    }

    /// The last column; nothing when the ink leads to a stem, as a beam does, or gets as thick as a head.
    std::optional<CRect> EndOf(int x, Run run, int step) const
    {
        CRect column;
        while (IsThick(run)) {
            column = {x, run.start, x + 1, run.end};
            x += step;
            run = image.ColumnRunAt(x, run.Middle());
        }
        return run.black && run.Length() > ThickestStroke * s ? std::nullopt : std::optional(column);
    }

    const CRunLengthImage& image;
    const StaveParams& staff;
    const int s;
    const int thinnest; ///< of a stroke: lines of the staff are thinner
};

bool MayHaveTremolo(const CLocStem& note)
{
    const int code = note.DurationCode(note.FreeEnd());
    return !note.notes.IsEmpty() && !note.HasBeams() &&
           (note.stemless ? code == duration::Whole : code == duration::Half || code == duration::Quarter);
}

/// Both are written as long as the whole tremolo.
bool MayShareTremolo(const CLocStem& first, const CLocStem& second)
{
    return MayHaveTremolo(first) && MayHaveTremolo(second) && first.stemless == second.stemless &&
           first.filledHeads == second.filledHeads;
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
        if (MayShareTremolo(*notes[i - 1], *notes[i]))
            if (const std::optional<LooseTremolo> tremolo = finder.Find(*notes[i - 1], *notes[i])) {
                tremolos.push_back(*tremolo);
                ++i;
            }
    return tremolos;
}

} // namespace vx
