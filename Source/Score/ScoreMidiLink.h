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

/// What the score tells the MIDI model that plays it. The MIDI side installs the receiver; a score is complete without.
///
/// The receiver makes and removes the partners (CScoreSyncObject::SetPartner), each with the id of its score object. It
/// also hears of scores that are not played, on any thread, and knows them by the partner that they lack.
///
/// Nothing is told while records are bound. An object that is made or restored by an operation is told as added once,
/// when it is complete, and what it holds is not told again.
class IScoreMidiLink
{
public:
    virtual ~IScoreMidiLink() = default;

    /// Call it at the start of the program. The caller keeps owning the link.
    static void Install(IScoreMidiLink* link) { installed = link; }
    static IScoreMidiLink* GetInstalled() { return installed; }

    /// While one lives, its thread tells nothing.
    class Silence
    {
    public:
        Silence() { ++silences; }
        ~Silence() { --silences; }
        Silence(const Silence&) = delete;
        Silence& operator=(const Silence&) = delete;
    };

    /// The score reports an event like this: IScoreMidiLink::Tell(&IScoreMidiLink::BarAdded, *this);
    template <class Object>
    static void Tell(void (IScoreMidiLink::*event)(Object&), std::common_type_t<Object>& object)
    {
        if (installed != nullptr && silences == 0)
            (installed->*event)(object);
    }
    /// Runs a function that builds an object in silence, then reports the object that it returns.
    template <class Object, class Build>
    static void TellAfter(void (IScoreMidiLink::*event)(Object&), Build build)
    {
        Object* built = nullptr;
        {
            const Silence silence;
            built = &build();
        }
        Tell(event, *built);
    }

    // "Added" comes when the object is in the score, "Removing" while it still is.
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

    // Changes. One edit may report the same object several times.
    virtual void TempoChanged(CScore& score) = 0;     ///< The default tempo has changed.
    virtual void DrumTrackChanged(CScore& score) = 0; ///< Its plan or its part has changed.
    virtual void BarChanged(CSystem& bar) = 0;        ///< Also for its metre, its barlines and their jumps.
    virtual void StaffChanged(CStaff& staff) = 0;
    virtual void KeyChanged(CMeasure& measure) = 0;
    virtual void
    MeasureChanged(CMeasure& measure) = 0; ///< Also for anything in it, and for the spanners that cross it.
    virtual void InstrumentChanged(CMidiInstrument& instrument) = 0;

    /// Before the score is saved: brings up to date what it stores for the MIDI model (see CScore::midiValues).
    virtual void PrepareSaving(CScore& score) = 0;

private:
    static inline IScoreMidiLink* installed = nullptr;
    static inline thread_local int silences = 0;
};

} // namespace vx
