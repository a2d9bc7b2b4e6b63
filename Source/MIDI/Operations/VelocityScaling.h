#pragma once

/// Makes the selected notes louder or softer, longer or shorter, by factors. Tracks that cannot be edited are left
/// alone. In a score, the measures must be written back afterwards (MidiWriteBack.h).
namespace vx {

class CEditTransaction;
class CMidiMeasure;
class CMidiPart;
class CMidiTrack;

struct NoteFactors
{
    double velocity = 1;
    double duration = 1;

    bool ChangeNothing() const { return velocity == 1 && duration == 1; }
};

void ScaleVelocityDurationInMeasure(CEditTransaction& transaction, CMidiMeasure& measure, NoteFactors factors);
void ScaleVelocityDurationInTrack(CEditTransaction& transaction, CMidiTrack& track, NoteFactors factors);
void ScaleVelocityDurationInPart(CEditTransaction& transaction, CMidiPart& part, NoteFactors factors);

} // namespace vx
