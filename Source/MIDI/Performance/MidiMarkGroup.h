#pragma once

#include "MIDI/Performance/MidiNoteGroup.h"

#include <memory>
#include <vector>

namespace vx {

/// Plays a mark on the notes of one measure. That measure owns it and makes it anew whenever it is derived, so a group
/// holds values, never objects of the score, and is applied once. What it has generated goes with it.
///
/// One that reaches over the barline is registered with the next measure too, and the two are always rendered together.
class CMidiMarkGroup : public CMidiNoteGroup
{
public:
    CMidiMarkGroup(Kind kind, CMidiMeasure& home);
    ~CMidiMarkGroup() override;

    bool AddNote(CMidiNote& note) override; ///< A note that is tied into the next measure takes the group there.
    void ReachIntoNextMeasure();

    void Apply(CMidiMeasure& measure) override;
    std::vector<CMidiMeasure*> CollectMeasures() const override { return GetMeasures(); }
    void RegisterChange(CMidiMeasure&) override { RegisterAllChanges(); }
    void OnEventDeleted(CMidiTrackEvent& event) override;

protected:
    virtual void Prepare() {}               ///< Runs before the first note is changed.
    virtual void Play(CMidiNote& note) = 0; ///< Gets each of its notes that sounds and has no earlier ornament.

    /// Goes on beyond the barline with a tied note, at most to the end of the next measure. Ornaments end at the
    /// barline.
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

    CMidiMeasure& home;

private:
    CMidiNote& Generate(const CMidiNote& model, CMidiMeasure& measure, int32_t offset, int32_t length);

    std::vector<CMidiTrackEvent*> generated;
};

/// Makes the groups for the articulations, ornaments, trills and slurs on the derived notes of a measure.
std::vector<std::unique_ptr<CMidiNoteGroup>> MakeMarkGroups(CMidiMeasure& measure);

} // namespace vx
