/*
 * Makes the groups that give a measure its playing style, as the page settings of the document ask
 * for it: swung eighths, and small random changes of time and velocity. AddStyleGroups appends a
 * group for each setting that is on. A group gathers its notes from the home measure when it is
 * made, and its Play later changes them one by one. Swing decides by the written chords, the
 * random style by the times that a note has when its turn comes.
 */
#include "MIDI/Performance/PlayingStyles.h"

#include "MIDI/Midi.h"
#include "MIDI/Performance/MidiMarkGroup.h"
#include "MIDI/Performance/WrittenTicks.h"
#include "Score/BeamGroups.h"
#include "Score/Chunks/Notes/VerticalEventChunk.h"
#include "Score/Chunks/Signs/TimeSignatureChunk.h"
#include "Score/Chunks/Spanners/BeamChunkData.h"
#include "Score/DocumentSettings.h"
#include "Score/ScoreDocument.h"

#include <cmath>
#include <ctime>
#include <random>

namespace vx {

namespace {

/// In compound time eighths go by threes.
bool IsCompound(const CTimeSignatureChunk& metre)
{
    const auto [numerator, denominator] = metre.GetSignature();
    return denominator >= 8 && GetBeatsPerGroup(numerator, denominator) != 2;
}

/// Plays two eighths under a beam that fill a beat long and short, as two to one.
class CStyleSwing : public CMidiMarkGroup
{
public:
    explicit CStyleSwing(CMidiMeasure& home) : CMidiMarkGroup(Kind::Swing, home)
    {
        const CTimeSignatureChunk* metre = home.GetScoreMeasure()->GetTimeSignature();
        // The group then has no notes and changes nothing.
        if (metre != nullptr && IsCompound(*metre))
            return;
        if (metre != nullptr)
            FindBeats(*metre);
        for (const CVerticalEventChunk* event : home.GetScoreMeasure()->CollectVerticalEvents()) {
            for (const CDurationChunk* stem = nullptr; (stem = event->NextVoiceChunk(stem)) != nullptr;) {
                // Only beamed chords are added, and FindSwungPair relies on it when it asks for
                // the beam.
                if (stem->HasBeam())
                    AddChord(*stem);
            }
        }
    }

private:
    /// An upbeat ends with a beat, and so does what a repeat sign has left of a bar.
    void FindBeats(const CTimeSignatureChunk& metre)
    {
        const CMidiSystem& bar = home.GetSystem();
        // In a metre of 1920 ticks an upbeat of 720 lacks 1200.
        const int32_t missing = bar.ScoreLengthToTicks(metre.GetMeasureLength()) - bar.GetLength();
        if (missing <= 0)
            return;
        // From here on the result depends on the length of the bar before.
        ReachIntoPreviousMeasure();
        // The missing ticks count as lying in front in the first bar, or when the bar before has
        // exactly that length and the two make up one full bar. Otherwise beats are counted from
        // the barline.
        if (bar.GetPrevious() == nullptr || bar.GetPrevious()->GetLength() == missing)
            missingBefore = missing;
    }

    static bool IsStraightEighth(const CDurationChunk& stem)
    {
        return stem.GetDurationCode() == duration::Eighth && stem.GetDots() == 0 && !stem.GetTupletRatio() &&
               stem.GetGraceKind() == 0;
    }

    bool IsPair(const CDurationChunk& first, const CDurationChunk& second) const
    {
        const CMidiSystem& bar = home.GetSystem();
        const WrittenTicks time(first, bar);
        // The first eighth must begin on a beat and the second exactly at its end, in the same
        // bar. With 1200 ticks before the bar and 480 to a beat, an eighth at 0 is off the beat,
        // but one at 240 gives 1440 and opens a pair.
        return IsStraightEighth(first) && IsStraightEighth(second) &&
               &first.GetMeasure()->GetSystem() == &second.GetMeasure()->GetSystem() &&
               (missingBefore + time.start) % home.GetMidi().GetDivision() == 0 &&
               time.end == WrittenTicks(second, bar).start;
    }

    static bool HasTie(const CDurationChunk& stem)
    {
        for (const CNoteBaseChunk* note = nullptr; (note = stem.GetNextNote(note)) != nullptr;) {
            if (note->GetNextTiedNote() != nullptr || note->GetPrevTiedNote() != nullptr)
                return true;
        }
        return false;
    }

    /// Returns the first stem of the pair that this one belongs to; null when it is played straight.
    const CDurationChunk* FindSwungPair(const CDurationChunk& stem) const
    {
        const std::vector<CDurationChunk*>& stems = stem.GetBeam()->GetStems();
        for (size_t index = 1; index < stems.size(); ++index) {
            const CDurationChunk& first = *stems[index - 1];
            const CDurationChunk& second = *stems[index];
            // Neighbouring eighths start half a beat apart, so a stem cannot belong to two pairs
            // and the first match decides. A tie on either chord keeps the whole pair straight;
            // moving one half alone would spoil the rhythm.
            if ((&first == &stem || &second == &stem) && IsPair(first, second))
                return HasTie(first) || HasTie(second) ? nullptr : &first;
        }
        return nullptr;
    }

    void Play(CMidiNote& note) override
    {
        const CDurationChunk& stem = *note.GetNoteChunk()->GetStem();
        const CDurationChunk* first = FindSwungPair(stem);
        if (first == nullptr)
            return;
        // For eighths of 240 ticks the shift is 80. The first then lasts 320, and the second
        // starts 80 later and lasts 160.
        const int32_t shift = WrittenTicks(*first, home.GetSystem()).GetLength() / 3;
        if (first == &stem)
            return SetPlayedLength(note, note.GetDuration() + shift);
        // The second note must also end within the bar. If no room is left, it stays as it is.
        const int32_t length = std::min(note.GetDuration() * 2 / 3, home.GetDuration() - note.GetTimeOffset() - shift);
        if (length > 0) {
            note.SetDuration(length);
            note.SetTimeOffset(note.GetTimeOffset() + shift);
        }
    }

    int32_t missingBefore = 0; ///< ticks of the metre that lie before the bar
};

/// Moves each note a little in time and velocity, by small amounts more often than by large ones. A note keeps its
/// length, unless a tie or the barline holds its end.
class CMidiRandomStyle : public CMidiMarkGroup
{
public:
    CMidiRandomStyle(CMidiMeasure& home, int32_t mostTicks, int32_t mostVelocityPercent)
        : CMidiMarkGroup(Kind::Random, home), mostTicks(mostTicks), mostVelocityPercent(mostVelocityPercent)
    {
        for (CMidiNote* note : home.CollectNotes()) {
            if (note->GetNoteChunk() != nullptr)
                CMidiNoteGroup::AddNote(*note);
        }
    }

private:
    /// From minus the amount up to it.
    static int32_t Draw(double amount)
    {
        constexpr unsigned Range = 32768;
        // Seeded once in each thread and then running on, so a measure sounds a little different
        // each time it is rendered.
        thread_local std::minstd_rand generator(static_cast<unsigned>(std::time(nullptr)));
        const double even = generator() % Range * 2.0 / Range - 1;
        // Multiplying by its own size keeps the sign and favours small values: 0.5 becomes 0.25,
        // so an amount of 20 gives 5. The limit holds however large the setting is.
        return static_cast<int32_t>(std::clamp<double>(even * std::abs(even) * amount, -MostTicks / 8, MostTicks / 8));
    }

    void Play(CMidiNote& note) override
    {
        // The later notes of a chain stay in place, since a moved start would tear the tie.
        if (note.GetPrevTiedNote() != nullptr)
            return;
        // A start before the barline is mirrored into the bar: offset 3 with a draw of -8 gives 5.
        const int32_t offset = std::abs(note.GetTimeOffset() + Draw(mostTicks));
        // A tied note keeps its end, where the next one takes over. Others move as a whole and are
        // cut at the barline.
        const int32_t end = note.GetNextTiedNote() != nullptr
                                ? note.GetTimeOffset() + note.GetDuration()
                                : std::min(offset + note.GetDuration(), home.GetDuration());
        // Nothing would be left to sound, so the note keeps its time and velocity.
        if (offset >= end)
            return;
        note.SetTimeOffset(offset);
        note.SetDuration(end - offset);
        note.SetCurrentVelocity(note.GetVelocity() + Draw(mostVelocityPercent * (MostMidiData / 100.0)), false);
    }

    const int32_t mostTicks;
    const int32_t mostVelocityPercent;
};

} // namespace

// Both styles may be on together. With swing the measure must have its measure in the score, which
// the constructor reads without a test.
void AddStyleGroups(CMidiMeasure& measure, std::vector<std::unique_ptr<CMidiNoteGroup>>& groups)
{
    const CScoreDocument& document = measure.GetMidi().GetDocument();
    if (document.GetPageBool(setting::Swing))
        groups.push_back(std::make_unique<CStyleSwing>(measure));
    if (document.GetPageBool(setting::Randomize)) {
        groups.push_back(std::make_unique<CMidiRandomStyle>(measure, document.GetPageInt(setting::RandomStartTime),
                                                            document.GetPageInt(setting::RandomVelocity)));
    }
}

} // namespace vx
