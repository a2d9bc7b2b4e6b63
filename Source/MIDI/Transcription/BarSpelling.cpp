#include "MIDI/Transcription/BarSpelling.h"

#include <algorithm>
#include <cstdlib>
#include <iterator>
#include <limits>
#include <optional>

namespace vx {

// In the circle of fifths C has the place 0, G 1 and F -1. B sharp has the place 12, although it sounds like C.

namespace {

constexpr int MiddleOfCMajor = 2; // from F to B
constexpr int HalfScale = 3;
constexpr int PlacesInSemitone = 5; // up to C from B

/// Returns the place, among those of the names that the key can have, that is nearest to another one.
int PlaceNearest(int key, int middle)
{
    constexpr int FifthsInSemitone = 7;
    constexpr int FurthestBelow = 5;
    const int above = (key * FifthsInSemitone - middle + FurthestBelow) % SemitonesInOctave;
    return middle - FurthestBelow + (above + SemitonesInOctave) % SemitonesInOctave;
}

int LetterAt(int place)
{
    constexpr int StepsInFifth = 4;
    return (place * StepsInFifth % StepsInOctave + StepsInOctave) % StepsInOctave;
}

/// The places of a plain triad surround its fifth when it is major, and its root when it is minor. Returns that key;
/// null for other chords.
std::optional<int> FindMiddleOfTriad(const std::set<int>& chord)
{
    constexpr int MinorThird = 3;
    constexpr int MajorThird = 4;
    constexpr int Fifth = 7;
    for (const int root : chord) {
        for (const int third : {MinorThird, MajorThird}) {
            if (chord == std::set<int>{root, (root + third) % SemitonesInOctave, (root + Fifth) % SemitonesInOctave})
                return third == MajorThird ? root + Fifth : root;
        }
    }
    return std::nullopt;
}

} // namespace

BarSpelling::BarSpelling(int keyValue, int32_t quarter, const Notes& bar, const Notes& before, const Notes& after)
    : middleOfSignature(MiddleOfCMajor + keyValue), middleOfBar(FindMiddleOfBar(bar, before, after)),
      middleOfScale(HasOwnScale(bar) ? middleOfBar : middleOfSignature)
{
    for (const Notes* notes : {&bar, &after}) {
        for (const Note& note : *notes) {
            if (note.isOwn)
                ownKeys[note.start].insert(note.key);
        }
    }

    std::map<int32_t, Chord> sounding;
    for (const Note& note : bar) {
        if (note.isOwn)
            sounding[note.start];
    }
    for (const Notes* notes : {&before, &bar}) {
        for (const Note& note : *notes) {
            for (auto at = sounding.lower_bound(note.start);
                 at != sounding.end() && (at->first == note.start || at->first < note.end); ++at)
                at->second.insert(note.key % SemitonesInOctave);
        }
    }
    for (const Note& note : bar) {
        if (note.isOwn)
            places[{note.key, note.start}] = ChoosePlace(note.start, note.key, sounding[note.start]);
    }
    UniteRepeatedKeys(quarter / 2);
}

/// Whether the bar is in a key far from the signature. One or two notes that are struck again and again do not tell.
bool BarSpelling::HasOwnScale(const Notes& bar) const
{
    constexpr size_t EnoughToTell = 3;
    Chord keys;
    for (const Note& note : bar)
        keys.insert(note.key % SemitonesInOctave);
    return keys.size() >= EnoughToTell && std::abs(middleOfBar - middleOfSignature) > HalfScale;
}

/// Returns the place to which the names of all notes lie nearest, in a key that is not too far away. A note beside the
/// bar has half the weight of one in it, a note of another staff half that of an own one, and each step away from the
/// signature weighs as much as an own note.
int BarSpelling::FindMiddleOfBar(const Notes& bar, const Notes& before, const Notes& after) const
{
    constexpr int FurthestModulation = 6;
    constexpr int MostAccidentals = 6;
    constexpr int WeightOfSignature = 4;
    int weights[SemitonesInOctave] = {};
    for (const Notes* notes : {&bar, &before, &after}) {
        for (const Note& note : *notes)
            weights[note.key % SemitonesInOctave] += (notes == &bar ? 2 : 1) * (note.isOwn ? 2 : 1);
    }

    int nearest = middleOfSignature;
    int least = std::numeric_limits<int>::max();
    for (int away = 0; away <= FurthestModulation; ++away) {
        for (const int middle : {middleOfSignature - away, middleOfSignature + away}) {
            if (away > 0 && std::abs(middle - MiddleOfCMajor) > MostAccidentals)
                continue;
            int sum = WeightOfSignature * away;
            for (int key = 0; key < SemitonesInOctave; ++key)
                sum += weights[key] * std::abs(PlaceNearest(key, middle) - middle);
            if (sum < least) {
                least = sum;
                nearest = middle;
            }
        }
    }
    return nearest;
}

BarSpelling::Chord BarSpelling::OwnChordAt(int32_t start) const
{
    Chord chord;
    for (const int key : ownKeys.at(start))
        chord.insert(key % SemitonesInOctave);
    return chord;
}

int BarSpelling::ChoosePlace(int32_t start, int key, const Chord& sounding) const
{
    const Chord own = OwnChordAt(start);
    for (const Chord* chord : {&own, &sounding}) {
        if (const std::optional<int> middle = FindMiddleOfTriad(*chord))
            return PlaceNearest(key, PlaceNearest(*middle, middleOfScale));
    }

    // Other chords have their harmony's names, also where one of their notes rises by a semitone.
    constexpr size_t NotesOfChord = 3;
    if (IsInScale(key))
        return PlaceNearest(key, middleOfScale);
    if (own.size() < NotesOfChord && LeadsUpwards(start, key))
        return PlaceNearest(key + 1, middleOfScale) + PlacesInSemitone;
    return PlaceNearest(key, middleOfBar);
}

bool BarSpelling::IsInScale(int key) const
{
    return std::abs(PlaceNearest(key, middleOfScale) - middleOfScale) <= HalfScale;
}

/// Whether it rises to the scale by a semitone, perhaps after it was repeated.
bool BarSpelling::LeadsUpwards(int32_t start, int key) const
{
    auto next = ownKeys.upper_bound(start);
    while (next != ownKeys.end() && next->second.count(key) != 0 && next->second.count(key + 1) == 0)
        ++next;
    return IsInScale(key + 1) && next != ownKeys.end() && next->second.count(key + 1) != 0;
}

/// Of the names that a key has in short succession, the one nearest to the signature stands for all.
void BarSpelling::UniteRepeatedKeys(int32_t longestGap)
{
    const auto isNearer = [&](const auto& a, const auto& b) {
        return std::abs(a.second - middleOfSignature) < std::abs(b.second - middleOfSignature);
    };
    for (auto first = places.begin(); first != places.end();) {
        auto behind = std::next(first);
        for (int32_t last = first->first.second; behind != places.end() && behind->first.first == first->first.first &&
                                                 behind->first.second - last <= longestGap;
             ++behind)
            last = behind->first.second;
        const int place = std::min_element(first, behind, isNearer)->second;
        for (; first != behind; ++first)
            first->second = place;
    }
}

SpelledPitch BarSpelling::Spell(int32_t start, int key) const
{
    const auto place = places.find({key, start});
    return SpellWithLetter(key, LetterAt(place != places.end() ? place->second : PlaceNearest(key, middleOfScale)));
}

} // namespace vx
