// Worn digits fall apart, and others touch a slur or each other, so that they are no glyphs of their own. But all
// fingers of a page have one size and stand at their notes. There the network is asked about every place with enough
// ink. What is a digit remains the same one when the window is moved a little; a scrap does not.

#include "Framework/Threads/SharedWork.h"
#include "Recognition/localisation/LocMgrSet.h"
#include "Recognition/localisation/PlaceQueries.h"
#include "Recognition/marks/FingersInUse.h"
#include "Recognition/neural/SymbolCodes.h"
#include "Recognition/neural/Trevakin.h"
#include "Recognition/ocr/LineKinds.h"
#include "Recognition/ocr/OcrTexts.h"

#include <algorithm>
#include <map>
#include <set>

namespace vx {

namespace {

constexpr int CoarseGrid = 3;       // steps
constexpr int Reach = 2;            // steps, by which a window is moved to all sides
constexpr int FewestAnswers = 9;    // of the 25 windows, that agree
constexpr float LeastMargin = 0.9f; // of an answer that counts
constexpr int MostCover = 100;      // per mille, by another sign

// Per mille of a window
constexpr int LeastInk = 250, LeastInkBesideMark = 200;
constexpr double LeastPartOfThinInk = 0.8; // where the usual digit has hardly as much

// Of the ink that others with the same value have. Many a scrap is a stroke like a 1.
constexpr double LeastPartOfInk = 0.58, LeastPartOfStroke = 0.75;
constexpr double LeastPartOfHeight = 0.75; // of the usual one

// In spaces, from the heads or from the stem. Some fingers stand left of their heads.
constexpr double FarthestAbove = 5, FarthestLeft = 2.5, FarthestRight = 1;

/// In steps, the middle of a window.
using Place = std::pair<int, int>;

constexpr int NoDigit = -1;

struct FoundFinger
{
    int answers; ///< that agree
    Place place;
    int value;
};

class FingerSearch
{
public:
    FingerSearch(const CLocMgrSet& set, int height, int usualInk)
        : set(set), height(height),
          leastInk(std::min(LeastInk, int(LeastPartOfThinInk * PerMille(usualInk, width * height))))
    {}

    XYWHRect BoxAt(const Place& place) const
    {
        return {place.first * step - width / 2, place.second * step - height / 2, width, height};
    }

    /// The foot of a 2 and the beam of a 4 stick out.
    XYWHRect BoxWithEdges(const Place& place) const
    {
        const XYWHRect box = BoxAt(place);
        return {box.x - width / 8, box.y - step / 2, width + width / 4, height + step};
    }

    /// The corner of a slur looks like a 2, a 4 or a 5 to one window, and like nothing to those around it. Two dots
    /// are lower than a digit.
    bool IsScrap(const SingleDigitList::Digit& digit) const
    {
        constexpr int FewestSure = 3, FewestAroundDoubtful = 5;
        if (digit.value == 1 || digit.value == 3) // a worn 1, or the slanted 3 of a triplet
            return false;
        const int fewest = AnswerTo(digit.box) == NoDigit ? FewestAroundDoubtful : FewestSure;
        int sure = 0;
        ForEachNear({digit.box.CentreX() / step, digit.box.CentreY() / step}, [&](const Place& near) {
            if (sure < fewest)
                sure += AnswerTo(BoxAt(near)) != NoDigit;
        });
        return sure < fewest || digit.box.height < LeastPartOfHeight * height;
    }

    /// The surest first. One finger is found at several places beside each other.
    std::vector<FoundFinger> Find(const std::function<bool(const XYWHRect&)>& isKnown)
    {
        const std::set<Place> places = PlacesAtNotes(isKnown);
        Ask(places);
        std::set<Place> around;
        for (const Place& place : places)
            if (answers[place] > 0)
                ForEachNear(place, [&](const Place& near) { around.insert(near); });
        Ask(around);
        std::vector<FoundFinger> found;
        for (const auto& [place, value] : answers) {
            int count = 0;
            ForEachNear(place, [&, value = value](const Place& near) {
                const auto answer = answers.find(near);
                count += answer != answers.end() && answer->second == value;
            });
            if (value > 0 && count >= FewestAnswers)
                found.push_back({count, place, value});
        }
        std::stable_sort(found.begin(), found.end(),
                         [](const FoundFinger& a, const FoundFinger& b) { return a.answers > b.answers; });
        return found;
    }

private:
    template <class Visit>
    static void ForEachNear(const Place& place, Visit visit)
    {
        for (int x = -Reach; x <= Reach; ++x)
            for (int y = -Reach; y <= Reach; ++y)
                visit(Place(place.first + x, place.second + y));
    }

    std::set<Place> PlacesAtNotes(const std::function<bool(const XYWHRect&)>& isKnown) const
    {
        std::set<Place> places;
        const int grid = CoarseGrid * step;
        for (int staff = 0; staff < set.StaffCount(); ++staff)
            for (const CLocStem& stem : set.StaffData(staff).stems) {
                const double s = set.StaffData(staff).context.Space();
                const int right = int(stem.notesRect.right + FarthestRight * s) / grid,
                          bottom = int(stem.boundRect.bottom + FarthestAbove * s) / grid;
                for (int x = int(stem.notesRect.left - FarthestLeft * s) / grid; x <= right; ++x)
                    for (int y = int(stem.boundRect.top - FarthestAbove * s) / grid; y <= bottom; ++y) {
                        const Place place(CoarseGrid * x, CoarseGrid * y);
                        const XYWHRect box = BoxAt(place);
                        if (places.count(place) == 0 && set.IsInsidePage(box) &&
                            set.Image().BlackPerMille(box) >= leastInk && !isKnown(box))
                            places.insert(place);
                    }
            }
        return places;
    }

    int AnswerTo(const XYWHRect& box) const
    {
        XYWHRect square = SingleDigitList::SquareAround(box);
        if (!set.IsInsidePage(box))
            return NoDigit;
        set.ClipToPage(square);
        const trevakin::SymbolData answer = set.engine->RecognizeSingleDigit(square);
        const bool isSure = answer.margin >= LeastMargin && trevakin::IsDigitCode(answer.code);
        return isSure ? answer.code - trevakin::SymbolCode::Digit0 : NoDigit;
    }

    void Ask(const std::set<Place>& places)
    {
        std::vector<Place> open;
        for (const Place& place : places)
            if (answers.count(place) == 0)
                open.push_back(place);
        const std::vector<int> values = ShareResults(int(open.size()), [&](int i) { return AnswerTo(BoxAt(open[i])); });
        for (size_t i = 0; i < open.size(); ++i)
            answers[open[i]] = values[i];
    }

    const CLocMgrSet& set;
    const int height, width = 4 * height / 5, step = std::max(height / 11, 1);
    const int leastInk; ///< per mille of a window
    std::map<Place, int> answers;
};

/// The knob of a 3 has been taken for a staccato dot, and the foot of a 2 for a tenuto. Such a digit has other ink,
/// too.
bool IsMark(const CLocMgrSet& set, const CRect& digit, const CLocStem& stem)
{
    for (int mark = 0; mark < CLocStem::MarkKinds; ++mark)
        if (CRect common = digit; stem.marks >> mark & 1 && common.IntersectWith(stem.markRects[mark]) &&
                                  PerMille(set.Image().BlackCount(digit) - set.Image().BlackCount(common),
                                           digit.Width() * digit.Height()) < LeastInkBesideMark)
            return true;
    return false;
}

bool IsOtherSign(const CLocMgrSet& set, const XYWHRect& box)
{
    const CRect digit = RectFromXYWH(box);
    const auto covers = [&](const CRect& rect) {
        return PerMille(RectIntersectionArea(rect, digit), box.Area()) >= MostCover;
    };
    const auto isOfStem = [&](const CLocStem& stem) {
        return covers(stem.flagRect) || IsMark(set, digit, stem) ||
               std::any_of(stem.notes.begin(), stem.notes.end(), [&](const CLocNote& note) {
                   return covers(note.headRect) || covers(note.accRect) || covers(note.dotsRect);
               });
    };
    const auto isCovered = [&](const CLocMgr* kind) { return kind->IsCovered(box, MostCover); };
    const std::initializer_list<const CLocMgr*> kinds = {
        &set.clefs,      &set.keySignatures, &set.timeSignatures, &set.rests,         &set.trills,
        &set.graceNotes, &set.trash,         &set.guitarBoxes,    &set.pedalPed,      &set.pedalStar,
        &set.jumps,      &set.tabNumbers,    &set.octaveLines,    &set.measureRepeats};
    if (std::any_of(kinds.begin(), kinds.end(), isCovered) ||
        std::any_of(set.dynamics.all.begin(), set.dynamics.all.end(), isCovered))
        return true;
    for (int staff = 0; staff < set.StaffCount(); ++staff)
        if (const std::vector<CLocStem>& stems = set.StaffData(staff).stems;
            std::any_of(stems.begin(), stems.end(), isOfStem))
            return true;
    return false;
}

/// The steep end of a slur looks like a 1, but goes on for at least half its height. Where a slur only touches a 1, it
/// is wider than high.
bool IsPieceOfStroke(const CRunLengthImage& page, const XYWHRect& box)
{
    const auto goesOn = [&](int y, int step) {
        Run stroke;
        page.ForEachBlackRunOfRow(y, box.x, box.Right(), [&](const Run& run) { stroke = run; });
        for (int rows = 0; stroke.black && stroke.Length() <= box.width / 2; ++rows) {
            if (2 * rows > box.height)
                return true;
            y += step;
            Run next;
            page.ForEachBlackRunOfRow(y, stroke.start, stroke.end,
                                      [&](const Run& run) { next = page.RowRunAt(run.start, y); });
            stroke = next;
        }
        return false;
    };
    return goesOn(box.y, -1) || goesOn(box.Bottom() - 1, 1);
}

/// A finger close behind a direction, as in "legato 4", is still the last letter of it.
bool IsLetter(const CLocMgrSet& set, const CRect& glyph, int value)
{
    const auto holdsIt = [&](const SymbolResult& word) {
        const std::string_view letters = WithoutPunctuation(std::string_view(word.Recognized));
        const bool isBehind =
            word.rect.right - glyph.right < glyph.Width() / 2 && !letters.empty() && letters.back() == '0' + value;
        return word.rect.Contains(glyph.Center()) && HasWord(word.Recognized) && !isBehind;
    };
    return std::any_of(set.TextLines().begin(), set.TextLines().end(),
                       [&](const LineResult& line) { return std::any_of(line.begin(), line.end(), holdsIt); });
}

} // namespace

void SingleDigitList::FindAtNotes(const std::vector<XYWHRect>& sure)
{
    std::vector<int> heights, values, allInks;
    std::map<int, std::vector<int>> inks; // by their values
    for (const Digit& digit : digits) {
        heights.push_back(digit.box.height);
        values.push_back(digit.value);
        allInks.push_back(set.Image().BlackCount(digit.box));
        inks[digit.value].push_back(allInks.back());
    }
    if (!AreFingerings(values))
        return;
    const auto median = [](std::vector<int>& sizes) {
        const auto middle = sizes.begin() + long(sizes.size() / 2);
        std::nth_element(sizes.begin(), middle, sizes.end());
        return *middle;
    };
    const auto isKnown = [&](const XYWHRect& box) {
        return std::any_of(digits.begin(), digits.end(), [&](const Digit& digit) {
            return 4 * std::abs(digit.box.CentreX() - box.CentreX()) < 3 * box.width &&
                   4 * std::abs(digit.box.CentreY() - box.CentreY()) < 3 * box.height;
        });
    };
    const auto hasInkOfDigit = [&](const XYWHRect& box, int value) {
        const bool isOverFinger = std::any_of(digits.begin(), digits.end(), [&](const Digit& digit) {
            return 2 * std::abs(digit.box.CentreX() - box.CentreX()) < box.width &&
                   2 * std::abs(digit.box.CentreY() - box.CentreY()) < 3 * box.height;
        });
        const bool mayBeStroke = value == 1 && !isOverFinger;
        return inks.count(value) == 0 ||
               set.Image().BlackCount(box) >= (mayBeStroke ? LeastPartOfStroke : LeastPartOfInk) * median(inks[value]);
    };
    FingerSearch search(set, median(heights), median(allInks));
    const auto isSure = [&](const Digit& digit) {
        return std::any_of(sure.begin(), sure.end(), [&](const XYWHRect& box) {
            return 2 * RectIntersectionArea(RectFromXYWH(box), RectFromXYWH(digit.box)) > digit.box.Area();
        });
    };
    digits.erase(std::remove_if(digits.begin(), digits.end(),
                                [&](const Digit& digit) { return !isSure(digit) && search.IsScrap(digit); }),
                 digits.end());
    for (const FoundFinger& finger : search.Find(isKnown)) {
        const XYWHRect box = search.BoxAt(finger.place);
        const CRect rect = RectFromXYWH(box);
        const StaffLocData& staff = *set.NearestStaff(rect);
        if (!isKnown(box) && hasInkOfDigit(box, finger.value) && !StandsAtStartOfStaff(set, staff.staffIndex, rect) &&
            !IsHookOfBracket(set.Image(), box, staff.context.Space()) && !IsOtherSign(set, box) &&
            !IsLetter(set, rect, finger.value) && !(finger.value == 1 && IsPieceOfStroke(set.UnerasedImage(), box)))
            digits.push_back({search.BoxWithEdges(finger.place), finger.value});
    }
}

} // namespace vx
