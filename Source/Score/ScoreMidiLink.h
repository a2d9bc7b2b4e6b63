#pragma once

#include <type_traits>

namespace vx {

class CMeasure;
class CMeasureChunk;
class CMidiInstrument;
class CPart;
class CScore;
class CStaff;
class CSystem;

/// What the score tells the MIDI model that plays it. The MIDI side installs it; until then, and for a score without a
/// MIDI model, nothing has a partner and the score is complete without.
///
/// The receiver makes and removes the partners (CScoreSyncObject::SetPartner), each with the id of its score object. It
/// is told everything, also of scores that are not played: it looks whether the owner has a partner.
class IScoreMidiLink
{
public:
    virtual ~IScoreMidiLink() = default;

    static void Install(IScoreMidiLink* link) { installed = link; } ///< at the start of the program; not owned

    /// How the score tells it: IScoreMidiLink::Tell(&IScoreMidiLink::BarAdded, *this);
    template <class Object>
    static void Tell(void (IScoreMidiLink::*event)(Object&), std::common_type_t<Object>& object)
    {
        if (installed != nullptr)
            (installed->*event)(object);
    }

    // The tree. Added: the object has its place. Removing: it still has.
    virtual void PartAdded(CPart& part) = 0;
    virtual void PartRemoving(CPart& part) = 0;
    virtual void BarAdded(CSystem& bar) = 0;
    virtual void BarRemoving(CSystem& bar) = 0;
    virtual void StaffAdded(CStaff& staff) = 0;
    virtual void StaffRemoving(CStaff& staff) = 0;
    virtual void MeasureAdded(CMeasure& measure) = 0;
    virtual void MeasureRemoving(CMeasure& measure) = 0;
    virtual void ChunkAdded(CMeasureChunk& chunk) = 0;
    virtual void ChunkRemoving(CMeasureChunk& chunk) = 0;

    // Changes
    virtual void TempoChanged(CScore& score) = 0;     ///< the default tempo
    virtual void DrumTrackChanged(CScore& score) = 0; ///< its plan or its part
    virtual void BarChanged(CSystem& bar) = 0;        ///< its metre, whether it follows it, or how often it plays
    virtual void KeyChanged(CMeasure& measure) = 0;
    virtual void
    MeasureChanged(CMeasure& measure) = 0; ///< notes sound differently: clef, accidentals, dynamics, repeat
    virtual void InstrumentChanged(CMidiInstrument& instrument) = 0;

    /// Before the score is saved: brings up to date what it stores for the MIDI model (see CScore::midiValues).
    virtual void PrepareSaving(CScore& score) = 0;

private:
    static inline IScoreMidiLink* installed = nullptr;
};

} // namespace vx
