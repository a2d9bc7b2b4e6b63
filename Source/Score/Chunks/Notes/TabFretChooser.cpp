#include "Score/Chunks/Notes/TabFretChooser.h"

#include <algorithm>
#include <cstdlib>
#include <limits>
#include <numeric>

namespace vx {

namespace {

// What a way to play the chord costs, beside 1 for each fret that it lies up the neck or away from the hand
constexpr int CostBelowString = 10000;
constexpr int CostBeyondReach = 1000;
constexpr int CostOfStretchedFret = 100;
constexpr int EasyStretch = 3; // frets

/// The low strings cannot be reached far up the neck.
int HighestReachableFret(int string) { return string < 2 ? 12 : string == 2 ? 14 : 24; }

/// Tries every way. Those are many only for chords that no hand can stop.
class TabFretChooser
{
public:
    TabFretChooser(const std::vector<int>& keys, const std::vector<int>& openStrings, int referenceFret)
        : keys(keys), openStrings(openStrings), referenceFret(referenceFret)
    {}

    std::vector<int> Assign()
    {
        TryFrom(0);
        return best;
    }

private:
    void TryFrom(int lowestFreeString)
    {
        const int keysLeft = int(keys.size() - strings.size());
        if (keysLeft == 0) {
            if (const int cost = Cost(); cost < bestCost) {
                bestCost = cost;
                best = strings;
            }
            return;
        }
        for (int string = lowestFreeString; string + keysLeft <= int(openStrings.size()); ++string) {
            strings.push_back(string);
            TryFrom(string + 1);
            strings.pop_back();
        }
    }

    int Cost() const
    {
        int cost = 0;
        std::vector<int> stopped;
        for (size_t note = 0; note < keys.size(); ++note) {
            const int fret = keys[note] - openStrings[size_t(strings[note])];
            cost += fret < 0 ? CostBelowString : fret > HighestReachableFret(strings[note]) ? CostBeyondReach : 0;
            cost += std::abs(referenceFret - fret) + fret;
            if (fret != 0)
                stopped.push_back(fret);
        }
        if (stopped.empty())
            return cost;
        const auto [lowest, highest] = std::minmax_element(stopped.begin(), stopped.end());
        const int stretch = *highest - *lowest;
        return cost + *lowest + (stretch > EasyStretch ? stretch * CostOfStretchedFret : 0);
    }

    const std::vector<int>& keys;
    const std::vector<int>& openStrings;
    int referenceFret;
    std::vector<int> strings; ///< of the keys that are placed so far
    std::vector<int> best;
    int bestCost = std::numeric_limits<int>::max();
};

} // namespace

std::vector<int> ChooseTabStrings(const std::vector<int>& keys, const std::vector<int>& openStrings, int referenceFret)
{
    // The fourth string of a ukulele and the fifth of a banjo are tuned higher than the next one.
    std::vector<int> fromLowest(openStrings.size());
    std::iota(fromLowest.begin(), fromLowest.end(), 0);
    std::stable_sort(fromLowest.begin(), fromLowest.end(),
                     [&](int a, int b) { return openStrings[size_t(a)] < openStrings[size_t(b)]; });
    std::vector<int> rising;
    for (const int string : fromLowest)
        rising.push_back(openStrings[size_t(string)]);

    std::vector<int> strings = TabFretChooser(keys, rising, referenceFret).Assign();
    for (int& string : strings)
        string = fromLowest[size_t(string)];
    return strings;
}

/// Open strings need a finger afterwards, or none any more.
bool CanMoveHand(const std::vector<StringFret>& chord, int frets)
{
    const auto stretchOf = [&](int moved) {
        int lowest = std::numeric_limits<int>::max(), highest = 0;
        for (const StringFret& note : chord) {
            if (note.fret + moved > 0)
                lowest = std::min(lowest, note.fret + moved);
            highest = std::max(highest, note.fret + moved);
        }
        return std::max(highest - lowest, 0);
    };
    return stretchOf(frets) <= std::max(stretchOf(0), EasyStretch) &&
           std::all_of(chord.begin(), chord.end(), [&](const StringFret& note) {
               return note.fret + frets >= 0 && note.fret + frets <= HighestReachableFret(note.string);
           });
}

} // namespace vx
