#pragma once

#include "MIDI/Performance/MidiNoteGroup.h"

#include <memory>
#include <vector>

namespace vx {

class CDurationChunk;
class CNoteBaseChunk;
class CTrillChunkData;

/// Plays a mark on the notes of one measure. That measure owns it and makes it anew whenever it is derived, so a group
/// is applied once, and may look at objects of the score only until then. What it has generated goes with it.
///
/// One that reaches over the barline is registered with the next measure too, and the two are always rendered together.
class CMidiMarkGroup : public CMidiNoteGroup
{
public:
    CMidiMarkGroup(Kind kind, CMidiMeasure& home);
    ~CMidiMarkGroup() override;

    bool AddNote(CMidiNote& note) override;   ///< A note that is tied into the next measure takes the group there.
    void AddHead(const CNoteBaseChunk& head); ///< Does nothing when the head has no note.
    void AddChord(const CDurationChunk& stem);
    void ReachIntoNextMeasure();
    void ReachIntoPreviousMeasure();

    void Apply(CMidiMeasure& measure) override;
    std::vector<CMidiMeasure*> CollectMeasures() const override { return GetMeasures(); }
    void RegisterChange(CMidiMeasure&) override { RegisterAllChanges(); }
    void OnEventDeleted(CMidiTrackEvent& event) override;

protected:
    virtual void Prepare() {}        ///< Runs before the first note is changed.
    virtual void Play(CMidiNote&) {} ///< Gets each of its notes that sounds and has no earlier ornament.

    /// Goes on beyond the barline with a tied note, at most to the end of the next measure, when the group reaches
    /// there. An ornament never reaches into the next note.
    void SetPlayedLength(CMidiNote& note, int32_t length);

    /// One note of an ornament, in ticks from the start of the written note.
    struct Stroke
    {
        int32_t start;
        int32_t length;
        int32_t key;
    };
    /// Plays the strokes in place of the note, which becomes the first of them. A tie goes on from the last one if that
    /// has its key and reaches it; else the tied note is struck anew.
    void Replace(CMidiNote& note, const std::vector<Stroke>& strokes);

    /// Adds a copy of the model that follows another note as part of its ornament. It begins at a time of the part, in
    /// a measure that the group is registered with, and is tied over the barlines.
    CMidiNote& GenerateAcrossBars(const CMidiNote& model, int32_t time, int32_t length, CMidiNote& before);
    CMidiTrackEvent& Generate(std::unique_ptr<CMidiTrackEvent> event, CMidiMeasure& measure, int32_t offset);
    const std::vector<CMidiTrackEvent*>& GetGenerated() const { return generated; }

    CMidiMeasure& home;

private:
    CMidiNote& GenerateNote(const CMidiNote& model, CMidiMeasure& measure, int32_t offset, int32_t length);

    std::vector<CMidiTrackEvent*> generated;
    bool applied = false;
};

/// Returns the trill that lasts as long as a note is held, through all its ties: one whose sign has no wavy line. Null
/// for none.
const CTrillChunkData* FindTrillOverTies(const CNoteBaseChunk& firstNote);

/// Makes the groups for the marks and playing styles on the derived notes of a measure.
std::vector<std::unique_ptr<CMidiNoteGroup>> MakeMarkGroups(CMidiMeasure& measure);

} // namespace vx
