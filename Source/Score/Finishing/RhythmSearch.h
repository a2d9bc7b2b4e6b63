#pragma once

#include <array>
#include <cstdint>
#include <limits>
#include <optional>
#include <vector>

namespace vx {

/// What a chord or a rest may be. The first of its values is the one that was read, and costs nothing.
struct RhythmValue
{
    int32_t code;
    int32_t dots;
    int32_t length; ///< outside its group; 0 for a speck that was taken for a rest
    int cost = 0;
};

struct RhythmSound
{
    static constexpr int NoGroup = -1, NoBeam = -1, MostBeams = 4;

    std::vector<RhythmValue> values;
    int group = NoGroup;
    bool opensGroup = false;
    int beam = NoBeam; ///< a number below MostBeams that is free again behind its last note
    bool opensBeam = false, closesBeam = false;
    int hand = 0;
    int costOfGap = 0; ///< for beginning when nothing else of its hand ends
};

/// Sounds that stand exactly above one another, eight at most.
struct RhythmMoment
{
    static constexpr int Never = 1000;

    std::vector<RhythmSound> sounds;
    int32_t position = 0;
    int costOfJoining = Never; ///< for beginning together with the moment before
    int costOfFollowing = 0;
    int costOfEntry = Never;    ///< for a voice that enters while others sound, and has no rest before it
    int costOfNothing = Never;  ///< for what takes no time, such as a speck that was taken for a rest
    int32_t startToFillBar = 0; ///< of a voice that has all further moments, when it enters beside a whole note
    // As the other staves say
    int32_t earliest = 0;
    int32_t latest = std::numeric_limits<int32_t>::max();
};

/// Neighbours that may be a tuplet: so many in the time of so many.
struct RhythmGroup
{
    int actual, normal;
    int costOfTuplet, costOfPlain;
    int32_t lengthOfFirst = 0; ///< when it is a tuplet, where the first was read as something else
};

struct Rhythm
{
    struct Moment
    {
        std::vector<int> values; ///< for each sound the index of its value; none for a speck
        int32_t time = 0;
        bool joins = false;
        int32_t silence = 0; ///< since the moment before, of a voice that enters late and has no rest for it
    };
    std::vector<Moment> moments;
    std::vector<bool> tuplets; ///< by group
    int cost = 0;
    bool lacksNote = false; ///< It does not fill the bar, as something was not found at all.
};

/// The likeliest rhythm for a bar; nothing when all that make sense are too far from what was read. Each moment begins
/// when the next of all that sounds has ended.
std::optional<Rhythm> FindRhythm(const std::vector<RhythmMoment>& moments, const std::vector<RhythmGroup>& groups,
                                 int32_t barLength);

/// Whether one that takes back any of its guesses is about as likely.
bool HasRival(const Rhythm& rhythm, const std::vector<RhythmMoment>& moments, const std::vector<RhythmGroup>& groups,
              int32_t barLength);

/// When a sound ends that begins then. The lengths in tuplets are rounded down.
int32_t EndOfSound(int32_t start, int32_t length, const RhythmGroup& tuplet);

/// What has been read of the two hands of a piano.
struct HandToRead
{
    std::vector<RhythmMoment> moments;
    std::vector<RhythmGroup> groups;
};
using HandsToRead = std::array<HandToRead, 2>;

/// The likeliest rhythm of both together. A hand is silent where its voice has gone over to the other one. The width of
/// a head says what still stands above one another.
std::optional<std::array<Rhythm, 2>> FindRhythmOfHands(const HandsToRead& hands, int32_t barLength, int32_t headWidth);

} // namespace vx
