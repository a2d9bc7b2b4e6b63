/*
 * Learns from the digits already read on a page what its type looks like, looks for the same ink
 * around the staves, and puts what it finds into the page's list of single digits. DigitType packs
 * the page into bits when it is built. Learn then sets the window and the models, and the search
 * may begin only after it has returned true. A place goes through ever dearer tests: a running
 * count of ink, a rough comparison with one model of a value, then an exact one with all models.
 * FindRepeatedDigits settles which of the overlapping places stay.
 */
#include "Recognition/marks/RepeatedDigits.h"

#include "Framework/Threads/SharedWork.h"
#include "Recognition/localisation/LocMgrSet.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstdint>
#include <iterator>
#include <numeric>
#include <utility>
#include <vector>

namespace vx {

namespace {

// FewestDigits counts the digits of all values together, FewestOfValue the samples of one value
// that have to agree. MostKnown bounds the work of TakeModels, which compares all pairs.
constexpr size_t FewestDigits = 8, FewestOfValue = 2, MostModels = 4, MostKnown = 12;
constexpr int HighestFinger = 5;
// A row of the window has to fit into one 64-bit word, and its rows into the fixed array in
// Compare.
constexpr int WidestWindow = 64, HighestWindow = 128; // pixels
// Digits outside these shares teach nothing: with a usual height of 30 pixels, samples from 27 to
// 34 count.
constexpr double LeastOfUsualHeight = 0.9, MostOfUsualHeight = 1.15;
constexpr double LeastOfScrap = 0.65;                     // likewise, of what is a digit at all
constexpr double LeastLikenessOfModels = 0.7;             // the ink that two digits share, of all that they have
constexpr double LeastLikeness = 0.7, SureLikeness = 0.8; // of a place on the page to its model
constexpr double LeastLead = 0.03;                        // over the model of the next best value
constexpr double LeastLikenessOfOne = 0.78;               // what is left of a stem or a barline is a bare stroke, too
constexpr double LeastRoughLikeness = 0.55;               // near the best place
constexpr double LeastInk = 0.7, MostInk = 1.35;          // of that of the models
constexpr double FarthestFinger = 7;                      // spaces from the staff
constexpr int Margin = 2;                                 // pixels around a digit

/// A place of the page, a bit for each pixel.
using Rows = std::vector<std::uint64_t>;

/// What the fingers of a page look like. All are compared within a window that has room for the widest one.
class DigitType
{
public:
    // The two extra words of a row hold its remainder and a spare, since RowAt may read one word
    // beyond that of x. For a width of 130 there are four words, and x = 129 reads the third and
    // the fourth.
    explicit DigitType(const CLocMgrSet& set)
        : set(set), image(set.Image()), wordsPerRow(image.Width() / 64 + 2), bits(size_t(wordsPerRow) * image.Height())
    {
        for (int y = 0; y < image.Height(); ++y)
            image.ForEachBlackRunOfRow(y, 0, image.Width(), [&](const Run& run) {
                // The lowest bit is the leftmost pixel, so a shift to the right moves ink to the
                // left.
                for (int x = run.start; x < run.end; ++x)
                    bits[size_t(y) * wordsPerRow + x / 64] |= std::uint64_t(1) << x % 64;
            });
    }

    struct Model
    {
        int value;
        CSize size;
        int inkCount;
        Rows rows;
    };

    /// From what the network has read; false when that is too little.
    bool Learn()
    {
        std::vector<int> heights;
        for (const SingleDigitList::Digit& digit : set.singleDigits.Digits())
            heights.push_back(digit.box.height);
        if (heights.size() < FewestDigits)
            return false;
        std::sort(heights.begin(), heights.end());
        // The median, so that a few scraps or tall misreadings do not shift it.
        usual = heights[heights.size() / 2];
        std::vector<SingleDigitList::Digit> alike;
        std::copy_if(set.singleDigits.Digits().begin(), set.singleDigits.Digits().end(), std::back_inserter(alike),
                     [&](const SingleDigitList::Digit& digit) {
                         // The range of values also guards the arrays below, which have the value
                         // as their index.
                         return digit.value >= 0 && digit.value <= HighestFinger &&
                                digit.box.height >= LeastOfUsualHeight * usual &&
                                digit.box.height <= MostOfUsualHeight * usual;
                     });
        for (const SingleDigitList::Digit& digit : alike)
            window.cx = std::max(window.cx, digit.box.width + 2 * Margin);
        // A sample taller than this loses rows at its top and bottom: of 46 pixels in a window of
        // 44, one at either end. Its full size stays in the model.
        window.cy = usual + 2 * Margin;
        // Has to come before the first model is cut out, because RowAt cannot mask more than 64
        // columns.
        if (window.cx > WidestWindow || window.cy > HighestWindow)
            return false;
        std::array<std::vector<Model>, HighestFinger + 1> known;
        for (const SingleDigitList::Digit& digit : alike)
            if (known[digit.value].size() < MostKnown)
                known[digit.value].push_back(ModelAt(digit));
        // Goes by value, so the models of one value stand next to each other. IsRoughlyDigit
        // relies on that.
        for (const std::vector<Model>& ofValue : known)
            TakeModels(ofValue);
        return !models.empty();
    }

    struct Match
    {
        int value = 0;
        // Likeness is the ink that both have, divided by the ink that either has, from 0 to 1.
        // Lead is its distance to the best other value.
        double likeness = 0, lead = 0;
        CPoint place{}; ///< of the window
        CSize size{};   ///< of the model
        XYWHRect Box(CSize window) const
        {
            // Undoes the centring of ModelAt with the same rounding: in a window 24 pixels wide, a
            // model of 11 begins 6 pixels from the left.
            return {place.x + (window.cx - size.cx) / 2, place.y + (window.cy - size.cy) / 2, size.cx, size.cy};
        }
    };

    /// The likest digit with its window near that place.
    Match Find(CPoint place, int reach) const
    {
        // One slot for a value, so the second best below is another digit and not the same one a
        // pixel further. Values without models stay at 0.
        std::array<Match, HighestFinger + 1> best;
        for (int dy = -reach; dy <= reach; ++dy)
            for (int dx = -reach; dx <= reach; ++dx)
                Compare({place.x + dx, place.y + dy}, best);
        Match first, second;
        for (const Match& each : best)
            if (each.likeness > first.likeness)
                second = std::exchange(first, each);
            else if (each.likeness > second.likeness)
                second = each;
        // Two values that are equally like the place give a lead of 0, which FindOnStaff refuses.
        first.lead = first.likeness - second.likeness;
        return first;
    }

    /// On all staves, the likest first. Each place may be among them several times.
    std::vector<Match> FindAll() const
    {
        std::vector<std::vector<Match>> found(set.StaffCount());
        // A staff writes to its own element alone, so the shared work needs no lock.
        ShareWork(set.StaffCount(), [&](int staff) {
            set.StopIfCancelled();
            found[staff] = FindOnStaff(set.Staves()[staff]);
        });
        std::vector<Match> all;
        for (const std::vector<Match>& ofStaff : found)
            all.insert(all.end(), ofStaff.begin(), ofStaff.end());
        // The lists were joined in the order of the staves, and equal matches keep that order, so
        // the result does not depend on which staff was done first.
        std::stable_sort(all.begin(), all.end(),
                         [](const Match& a, const Match& b) { return a.likeness > b.likeness; });
        return all;
    }

    bool Knows(int value) const
    {
        return std::any_of(models.begin(), models.end(), [=](const Model& model) { return model.value == value; });
    }
    CSize Window() const { return window; }
    int UsualHeight() const { return usual; }

private:
    /// The window goes over the staff and its surroundings, and keeps count of the ink in it.
    std::vector<Match> FindOnStaff(const StaffRecord& staff) const
    {
        // Needs at least one model, as the iterators are dereferenced below.
        const auto [fewest, most] = std::minmax_element(
            models.begin(), models.end(), [](const Model& a, const Model& b) { return a.inkCount < b.inkCount; });
        // With the lightest model at 100 pixels and the heaviest at 200, a window may hold 70 to
        // 270. The columns at its edges lie in the margin of a digit, so a stem or barline there
        // rules the place out.
        const int leastInk = int(LeastInk * fewest->inkCount), mostInk = int(MostInk * most->inkCount),
                  mostAtEdge = window.cy / 3, reach = int(FarthestFinger * staff.space);
        // Both bottom and right are limits for the upper left corner of the window, not for its
        // far side. That keeps the row added last within the page, too.
        const int top = std::max(0, std::min(staff.First().Top(), staff.Last().Top()) - reach),
                  bottom = std::min(image.Height() - window.cy,
                                    std::max(staff.First().Bottom(), staff.Last().Bottom()) + reach),
                  left = std::max(0, staff.xStart), right = std::min(image.Width(), staff.xEnd) - window.cx;
        std::vector<Match> found;
        if (left >= right)
            return found;
        std::vector<int> columns(image.Width()); // their ink within the rows of the window
        const auto count = [&](int row, int sign) {
            image.ForEachBlackRunOfRow(row, left, right + window.cx, [&](const Run& run) {
                for (int x = std::max(run.start, left); x < std::min(run.end, right + window.cx); ++x)
                    columns[x] += sign;
            });
        };
        for (int row = top; row < top + window.cy && top < bottom; ++row)
            count(row, 1);
        // Moving down takes the row above out of the counts and adds the new lowest one: from y =
        // 10 to 11, a window of 44 rows loses row 10 and gains row 54. Odd rows are skipped inside
        // the loop, since the counts must follow them as well.
        for (int y = top; y < bottom; ++y, count(y - 1, -1), count(y + window.cy - 1, 1)) {
            if (y % 2 != 0)
                continue;
            // One column short of the window: the loop adds the last one on entry and takes the
            // first one off as it moves on.
            int sum = std::accumulate(columns.begin() + left, columns.begin() + left + window.cx - 1, 0);
            for (int x = left; x < right; sum -= columns[x++]) {
                sum += columns[x + window.cx - 1];
                // The cheap tests stand first, as this runs at all columns. Odd places may be left
                // out because Find looks one pixel around.
                const bool mayBeDigit = x % 2 == 0 && sum >= leastInk && sum <= mostInk && columns[x] <= mostAtEdge &&
                                        columns[x + window.cx - 1] <= mostAtEdge && IsRoughlyDigit({x, y}, sum);
                if (!mayBeDigit || IsFound(found, {x, y}))
                    continue;
                const Match match = Find({x, y}, 1);
                if (match.lead >= LeastLead &&
                    match.likeness >= (match.value == 1 ? LeastLikenessOfOne : LeastLikeness))
                    found.push_back(match);
            }
        }
        return found;
    }

    std::uint64_t RowAt(int x, int y) const
    {
        // Joins two words where the window crosses their border: x = 70 takes the upper 58 bits of
        // the second word and the lowest 6 of the third. Shifts by 64 are undefined, hence the
        // separate cases for shift 0 and for a window of full width.
        const std::uint64_t* const packed = &bits[size_t(y) * wordsPerRow + x / 64];
        const int shift = x % 64;
        const std::uint64_t row = shift == 0 ? packed[0] : packed[0] >> shift | packed[1] << (64 - shift);
        return window.cx == WidestWindow ? row : row & ((std::uint64_t(1) << window.cx) - 1);
    }

    Model ModelAt(const SingleDigitList::Digit& digit) const
    {
        Model model{digit.value, {digit.box.width, digit.box.height}, 0, {}};
        // At the border of the page the window is pushed inwards, and the digit is then not in its
        // middle.
        const int x = std::clamp(digit.box.x - (window.cx - digit.box.width) / 2, 0, image.Width() - window.cx),
                  y = std::clamp(digit.box.y - (window.cy - digit.box.height) / 2, 0, image.Height() - window.cy);
        for (int row = 0; row < window.cy; ++row) {
            model.rows.push_back(RowAt(x, y + row));
            model.inkCount += __builtin_popcountll(model.rows.back());
        }
        return model;
    }

    /// Those that are most like the others of their value. One that was misread is unlike them.
    void TakeModels(const std::vector<Model>& known)
    {
        std::vector<std::pair<double, const Model*>> ranked;
        for (const Model& model : known) {
            double likeness = 0;
            // A sample is not compared with itself, which would always give 1. One without a
            // partner stays at 0 and is dropped.
            for (const Model& other : known)
                if (&other != &model)
                    likeness = std::max(likeness, Likeness(model, other));
            if (likeness >= LeastLikenessOfModels)
                ranked.push_back({likeness, &model});
        }
        std::stable_sort(ranked.begin(), ranked.end(), [](const auto& a, const auto& b) { return a.first > b.first; });
        if (ranked.size() >= FewestOfValue)
            for (size_t i = 0; i < std::min(ranked.size(), MostModels); ++i)
                models.push_back(*ranked[i].second);
    }

    static bool IsFound(const std::vector<Match>& found, CPoint place)
    {
        // Spares the exact comparison close to a sure match. A weaker one does not block its
        // surroundings, where a better place may follow.
        return std::any_of(found.begin(), found.end(), [&](const Match& match) {
            return match.likeness >= SureLikeness && std::abs(match.place.x - place.x) <= 4 &&
                   std::abs(match.place.y - place.y) <= 4;
        });
    }

    /// By the first model of each value.
    bool IsRoughlyDigit(CPoint place, int inkCount) const
    {
        for (size_t i = 0; i < models.size(); ++i) {
            const Model& model = models[i];
            // The shared ink is at most the smaller count and the joint ink at least the larger
            // one. With 100 and 200 pixels the likeness cannot pass 0.5, so the rows need no look.
            if ((i > 0 && models[i - 1].value == model.value) ||
                std::min(inkCount, model.inkCount) < LeastRoughLikeness * std::max(inkCount, model.inkCount))
                continue;
            int both = 0;
            for (int row = 0; row < window.cy; ++row)
                both += __builtin_popcountll(model.rows[row] & RowAt(place.x, place.y + row));
            // The bracket is the ink that either has: 100 and 120 pixels with 80 in common make
            // 140, and 80 of 140 is enough.
            if (both >= LeastRoughLikeness * (inkCount + model.inkCount - both))
                return true;
        }
        return false;
    }

    /// At the best of the places around.
    double Likeness(const Model& a, const Model& b) const
    {
        double best = 0;
        for (int dy = -Margin; dy <= Margin; ++dy)
            for (int dx = -Margin; dx <= Margin; ++dx) {
                int both = 0, any = 0;
                // Only rows that both windows have after the shift are compared, which keeps y +
                // dy within b.
                for (int y = std::max(0, -dy); y < window.cy - std::max(0, dy); ++y) {
                    const std::uint64_t row = dx < 0 ? b.rows[y + dy] << -dx : b.rows[y + dy] >> dx;
                    both += __builtin_popcountll(a.rows[y] & row);
                    any += __builtin_popcountll(a.rows[y] | row);
                }
                best = std::max(best, any > 0 ? both / double(any) : 0);
            }
        return best;
    }

    void Compare(CPoint place, std::array<Match, HighestFinger + 1>& best) const
    {
        // Find also tries places beside the one it was given, and those may leave the page.
        if (place.x < 0 || place.y < 0 || place.x + window.cx > image.Width() || place.y + window.cy > image.Height())
            return;
        std::array<std::uint64_t, HighestWindow> page{};
        for (int row = 0; row < window.cy; ++row)
            page[row] = RowAt(place.x, place.y + row);
        for (const Model& model : models) {
            int both = 0, any = 0;
            for (int row = 0; row < window.cy; ++row) {
                both += __builtin_popcountll(model.rows[row] & page[row]);
                any += __builtin_popcountll(model.rows[row] | page[row]);
            }
            // Keeps the best over all places tried so far, since best is carried from call to
            // call. Find fills in the lead.
            if (const double likeness = both / double(std::max(any, 1)); likeness > best[model.value].likeness)
                best[model.value] = {model.value, likeness, 0, place, model.size};
        }
    }

    const CLocMgrSet& set;
    const CRunLengthImage& image;
    const int wordsPerRow;
    Rows bits;
    int usual = 0; ///< height
    CSize window{};
    // Grouped by value, with the most typical sample of a value first.
    std::vector<Model> models;
};

bool SharesPlace(const XYWHRect& a, const XYWHRect& b)
{
    // More than a quarter of the smaller box: two boxes of 10 by 20 pixels share a place from 51
    // common pixels on.
    return 4 * RectIntersectionArea(RectFromXYWH(a), RectFromXYWH(b)) > std::min(a.Area(), b.Area());
}

bool StandSideBySide(const XYWHRect& a, const XYWHRect& b)
{
    // Negative where the two overlap. A digit that is already within the row has a gap far below
    // the limit and is not joined again.
    const int gap = std::max(a.x - b.Right(), b.x - a.Right());
    return 3 * gap <= a.height && gap > -a.width / 3 && 3 * std::abs(a.y - b.y) <= a.height;
}

/// With all digits that stand beside each other there.
CRect RowAround(const XYWHRect& box, const std::vector<std::pair<XYWHRect, int>>& found)
{
    CRect row = RectFromXYWH(box);
    // Repeats until nothing is added, as a digit may reach the row only through a neighbour that
    // comes later in the list.
    for (int width = 0; width != row.Width();) {
        width = row.Width();
        for (const auto& digit : found)
            if (StandSideBySide(digit.first, RectToXYWH(row)))
                row.UnionWith(RectFromXYWH(digit.first));
    }
    return row;
}

} // namespace

std::vector<XYWHRect> FindRepeatedDigits(CLocMgrSet& set)
{
    DigitType type(set);
    if (!type.Learn())
        return {};
    // After learning, which needs the full list, and before the old readings are looked up below,
    // where a scrap would count as one.
    set.singleDigits.DropLowerThan(LeastOfScrap * type.UsualHeight());
    std::vector<std::pair<XYWHRect, int>> found;
    for (const DigitType::Match& match : type.FindAll()) {
        const XYWHRect box = match.Box(type.Window());
        // The likest come first, so a weaker match gives way to a better one at its place.
        if (std::none_of(found.begin(), found.end(), [&](const auto& other) { return SharesPlace(other.first, box); }))
            found.push_back({box, match.value});
    }
    std::vector<XYWHRect> sure;
    for (const auto& [box, value] : found) {
        const auto& known = set.singleDigits.Digits();
        // Looked up anew for each box, because TakeKnown changes the list and makes old iterators
        // invalid.
        const auto old = std::find_if(known.begin(), known.end(), [&, box = box](const SingleDigitList::Digit& digit) {
            return SharesPlace(digit.box, box);
        });
        const bool isSame = old != known.end() && old->value == value;
        // A reading other than 0 is overruled only where its own value has models, which were
        // compared here and lost. A 5 without models stays.
        const bool isMisread = old != known.end() && (old->value == 0 || type.Knows(old->value));
        if (isSame || ((old == known.end() || isMisread) &&
                       set.singleDigits.TakeKnown(box, value, set.NearestStaff(RectFromXYWH(box))->staffIndex,
                                                  RowAround(box, found))))
            sure.push_back(box);
    }
    return sure;
}

} // namespace vx
