#pragma once

#include "Framework/Core/String.h"
#include "MIDI/Midi.h"
#include "MIDI/Operations/MidiAtomOperation.h"

#include <memory>
#include <utility>
#include <vector>

/// Operations on the bars, tracks and instruments of a free model. Bars and tracks come and go empty, with their
/// measures; what is in them has operations of its own.
namespace vx {

/// Inserts or deletes what a place describes. A Place has `bool Insert(CMidi&) const` and `bool Delete(CMidi&) const`.
template <class Place, bool Inserts>
class MidiPlaceOperation : public CMidiAtomOperation
{
public:
    explicit MidiPlaceOperation(Place place) : place(std::move(place)) {}

    std::unique_ptr<CAtomOperation> CreateInverse() const override
    {
        return std::make_unique<MidiPlaceOperation<Place, !Inserts>>(place);
    }

private:
    bool ApplyTo(CMidi& midi) override { return Inserts ? place.Insert(midi) : place.Delete(midi); }

    const Place place;
};

struct MidiSystemPlace
{
    MidiIdPath path;

    bool Insert(CMidi& midi) const;
    bool Delete(CMidi& midi) const;
};
using COpMidiSystemIns = MidiPlaceOperation<MidiSystemPlace, true>;
using COpMidiSystemDel = MidiPlaceOperation<MidiSystemPlace, false>;

struct MidiTrackPlace
{
    MidiIdPath path;
    int index;
    CString name;

    bool Insert(CMidi& midi) const;
    bool Delete(CMidi& midi) const;
};
using COpMidiTrackIns = MidiPlaceOperation<MidiTrackPlace, true>;
using COpMidiTrackDel = MidiPlaceOperation<MidiTrackPlace, false>;

/// It holds the instrument itself, which so comes back with all that it had.
struct MidiInstrumentPlace
{
    std::shared_ptr<CMidiInstrument> instrument;

    bool Insert(CMidi& midi) const;
    bool Delete(CMidi& midi) const;
};
using COpMidiInstrumentIns = MidiPlaceOperation<MidiInstrumentPlace, true>;
using COpMidiInstrumentDel = MidiPlaceOperation<MidiInstrumentPlace, false>;

class COpMidiInstrumentChg : public CMidiAtomOperation
{
public:
    COpMidiInstrumentChg(MidiInstrumentRef instrument, uint8_t from, uint8_t to)
        : instrument(instrument), from(from), to(to)
    {}
    std::unique_ptr<CAtomOperation> CreateInverse() const override;

private:
    bool ApplyTo(CMidi& midi) override;

    const MidiInstrumentRef instrument;
    const uint8_t from;
    const uint8_t to;
};

/// Takes an instrument to another port and channel, also while it sounds.
class COpMidiInstrumentMove : public CMidiAtomOperation
{
public:
    using Place = std::pair<int32_t, uint8_t>;

    COpMidiInstrumentMove(MidiInstrumentRef instrument, Place from, Place to)
        : instrument(instrument), from(from), to(to)
    {}
    std::unique_ptr<CAtomOperation> CreateInverse() const override;

private:
    bool ApplyTo(CMidi& midi) override;

    const MidiInstrumentRef instrument;
    const Place from;
    const Place to;
};

/// Gives a run of bars their metres. The time line must stay long enough for all events.
class COpMidiTimeSignatureChg : public CMidiAtomOperation
{
public:
    COpMidiTimeSignatureChg(const CMidiSystem& first, const MidiMetre& metre); ///< Up to the next time signature.
    COpMidiTimeSignatureChg(const MidiIdPath& first, std::vector<MidiMetre> from, std::vector<MidiMetre> to)
        : first(first), from(std::move(from)), to(std::move(to))
    {}
    std::unique_ptr<CAtomOperation> CreateInverse() const override;

private:
    bool ApplyTo(CMidi& midi) override;

    const MidiIdPath first;
    std::vector<MidiMetre> from;
    const std::vector<MidiMetre> to;
};

/// Coarser ticks cannot tell where all events stood, so undo goes by what has been kept.
class COpMidiDivisionChg : public CMidiAtomOperation
{
public:
    COpMidiDivisionChg(const CMidi& midi, int32_t to);
    COpMidiDivisionChg(int32_t from, int32_t to, std::shared_ptr<const MidiEventPlaces> former, bool restores)
        : from(from), to(to), former(std::move(former)), restores(restores)
    {}
    std::unique_ptr<CAtomOperation> CreateInverse() const override;

private:
    bool ApplyTo(CMidi& midi) override;

    const int32_t from;
    const int32_t to;
    const std::shared_ptr<const MidiEventPlaces> former; ///< Where the events stood before the first change.
    const bool restores = false;
};

} // namespace vx
