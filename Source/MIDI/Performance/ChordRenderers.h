#pragma once

#include "MIDI/Performance/MidiMarkGroup.h"

/// The groups for symbols that join several chords or notes. Each is made for a measure that has just been derived, and
/// looks at its symbol only until it has been applied.
namespace vx {

class CArpeggioChunk;
class CGlissChunkData;
class CLongTremoloChunkData;
class CRelativeDynamicChunkData;

/// Sends the mean velocity of a chord as modulation, for sampled instruments that take their loudness from that.
class CMidiVelocityAsMod : public CMidiMarkGroup
{
public:
    explicit CMidiVelocityAsMod(CMidiMeasure& home) : CMidiMarkGroup(Kind::VelocityAsModulation, home) {}

private:
    void Prepare() override;
};

/// Returns how loud the notes of a hairpin or a crescendo are at a time of the part. That goes evenly from its first
/// chord to its last, or to the end of its only one.
int32_t FindVelocity(const CRelativeDynamicChunkData& line, int32_t time);

/// One measure of such a line.
class CMidiCrescendo : public CMidiMarkGroup
{
public:
    CMidiCrescendo(CMidiMeasure& home, const CRelativeDynamicChunkData& line);

    /// A line from an earlier bar comes before those that begin here: a hairpin within a long "cresc." counts.
    int32_t GetStartTime() const override { return CMidiMarkGroup::GetStartTime() - barsBefore; }

private:
    void Play(CMidiNote& note) override;

    const CRelativeDynamicChunkData& line;
    const int barsBefore; ///< so many of the line
};

/// One staff of an arpeggio. Each key of the whole line begins a little later than the one before, and ends as written.
class CMidiArpeggio : public CMidiMarkGroup
{
public:
    CMidiArpeggio(CMidiMeasure& home, const CArpeggioChunk& arpeggio);

private:
    void Prepare() override;
    void Play(CMidiNote& note) override;

    const CArpeggioChunk& arpeggio;
    std::vector<int32_t> keys; ///< in the order in which they are struck
    int32_t spread = 0;
};

/// Plays every semitone between two notes. Its member is the first of them.
class CMidiGlissando : public CMidiMarkGroup
{
public:
    CMidiGlissando(CMidiMeasure& home, const CGlissChunkData& glissando);

private:
    void Play(CMidiNote& note) override;

    const CGlissChunkData& glissando;
};

/// Returns the time from one stroke of a tremolo to the next, in ticks. In a triplet there are as many to a note as
/// elsewhere.
double FindTremoloInterval(const CMidiMeasure& home, const CDurationChunk& chord, int strokeCount);

/// Plays two chords in turns for as long as both last.
class CMidiAltTremolo : public CMidiMarkGroup
{
public:
    CMidiAltTremolo(CMidiMeasure& home, const CLongTremoloChunkData& tremolo);

private:
    void Prepare() override;

    const CLongTremoloChunkData& tremolo;
};

} // namespace vx
