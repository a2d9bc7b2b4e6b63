#include "MIDI/Performance/PlayingStyles.h"

#include "MIDI/Midi.h"
#include "MIDI/Performance/MidiMarkGroup.h"
#include "MIDI/Performance/WrittenTicks.h"
#include "Score/Chunks/Notes/VerticalEventChunk.h"
#include "Score/Chunks/Spanners/BeamChunkData.h"
#include "Score/DocumentSettings.h"
#include "Score/ScoreDocument.h"

#include <cmath>
#include <ctime>
#include <random>

namespace vx {

namespace {

/// Plays each pair of eighths under a beam long and short, as two to one. A pair may stand across a barline.
class CStyleSwing : public CMidiMarkGroup
{
public:
    explicit CStyleSwing(CMidiMeasure& home) : CMidiMarkGroup(Kind::Swing, home)
    {
        for (const CVerticalEventChunk* event : home.GetScoreMeasure()->CollectVerticalEvents()) {
            for (const CDurationChunk* stem = nullptr; (stem = event->NextVoiceChunk(stem)) != nullptr;) {
                if (stem->HasBeam())
                    AddBeamed(*stem);
            }
        }
    }

private:
    void AddBeamed(const CDurationChunk& stem)
    {
        AddChord(stem);
        if (stem.GetBeam()->GetFirstStem()->GetMeasure() != stem.GetMeasure())
            ReachIntoPreviousMeasure();
        if (stem.GetBeam()->GetLastStem()->GetMeasure() != stem.GetMeasure())
            ReachIntoNextMeasure();
    }

    static bool IsStraightEighth(const CDurationChunk& stem)
    {
        return stem.GetDurationCode() == duration::Eighth && stem.GetDots() == 0 && !stem.GetTupletRatio() &&
               stem.GetGraceKind() == 0 && MidiMeasureOf(stem.GetMeasure()) != nullptr;
    }

    static const CMidiSystem& BarOf(const CDurationChunk& stem)
    {
        return MidiMeasureOf(stem.GetMeasure())->GetSystem();
    }

    static bool IsPair(const CDurationChunk& first, const CDurationChunk& second)
    {
        return IsStraightEighth(first) && IsStraightEighth(second) &&
               BarOf(first).GetStartTime() + WrittenTicks(first, BarOf(first)).end ==
                   BarOf(second).GetStartTime() + WrittenTicks(second, BarOf(second)).start;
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
    static const CDurationChunk* FindSwungPair(const CDurationChunk& stem)
    {
        const std::vector<CDurationChunk*>& stems = stem.GetBeam()->GetStems();
        for (size_t index = 0; index + 1 < stems.size(); ++index) {
            const CDurationChunk* first = stems[index];
            if (!IsPair(*first, *stems[index + 1]))
                continue;
            const CDurationChunk* second = stems[++index];
            if (first == &stem || second == &stem)
                return HasTie(*first) || HasTie(*second) ? nullptr : first;
        }
        return nullptr;
    }

    void Play(CMidiNote& note) override
    {
        const CDurationChunk& stem = *note.GetNoteChunk()->GetStem();
        const CDurationChunk* first = FindSwungPair(stem);
        if (first == nullptr)
            return;
        const int32_t shift = WrittenTicks(*first, BarOf(*first)).GetLength() / 3;
        if (first == &stem)
            return SetPlayedLength(note, note.GetDuration() + shift);
        const int32_t length = std::min(note.GetDuration() * 2 / 3, home.GetDuration() - note.GetTimeOffset() - shift);
        if (length > 0) {
            note.SetDuration(length);
            note.SetTimeOffset(note.GetTimeOffset() + shift);
        }
    }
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
        thread_local std::minstd_rand generator(static_cast<unsigned>(std::time(nullptr)));
        const double even = generator() % Range * 2.0 / Range - 1;
        return static_cast<int32_t>(std::clamp<double>(even * std::abs(even) * amount, -MostTicks / 8, MostTicks / 8));
    }

    void Play(CMidiNote& note) override
    {
        if (note.GetPrevTiedNote() != nullptr)
            return;
        const int32_t offset = std::abs(note.GetTimeOffset() + Draw(mostTicks));
        const int32_t end = note.GetNextTiedNote() != nullptr
                                ? note.GetTimeOffset() + note.GetDuration()
                                : std::min(offset + note.GetDuration(), home.GetDuration());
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
