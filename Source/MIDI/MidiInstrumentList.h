#pragma once

#include "MIDI/MidiInstrument.h"

#include <memory>
#include <set>
#include <vector>

namespace vx {

class CScoreDocument;

/// All instruments of a document.
class CMidiInstrumentList
{
public:
    explicit CMidiInstrumentList(CScoreDocument& document) : document(document) {}
    ~CMidiInstrumentList(); ///< instruments that a staff still holds belong to no list then

    const std::vector<std::shared_ptr<CMidiInstrument>>& GetInstruments() const { return instruments; }
    CMidiInstrument* FindById(int32_t id) const;

    /// The first one on the channel; with a program, one that also has that, if there is any. Null when there is none.
    CMidiInstrument* FindByChannel(int channel, int preferredProgram = -1) const;
    /// One that no event uses, and that is not for drums: the given one if it is free. -1 when there is none.
    int FindFreeChannel(int preferred = 0, const std::set<int>& except = {}) const;
    int GetNameTable() const; ///< whose names the programs have, see GetInstrumentName

    CMidi* GetMidi() const { return midi; }
    void SetMidi(CMidi* model) { midi = model; } ///< only for the model

    std::shared_ptr<CMidiInstrument> NewInstrument();
    /// A new instrument that is fixed to a channel, as those of MIDI files are.
    CMidiInstrument& NewChannelInstrument(int channel, int port = 0);
    /// Takes an instrument and gives it an id when it has none; does nothing when it is here already.
    void Add(std::shared_ptr<CMidiInstrument> instrument);
    void Delete(CMidiInstrument& instrument);

    /// Plays automatic drum tracks and percussion staves. Made when it is first asked for.
    const std::shared_ptr<CMidiInstrument>& GetDrumInstrument();

    CMidiInstrument* GetSolo() const { return solo; }
    void SetSolo(CMidiInstrument* instrument); ///< one of this list, or null

    /// When an instrument has come into use or gone out of use, sorts the list and gives out ports and channels anew.
    /// Returns false when they do not fit, or cannot change because the instruments are playing.
    bool UpdatePortAssignment();
    void MarkAllChanged();

    // The output (MidiInstrumentOutput.cpp)
    void ReadMixerStateAt(int32_t time);
    void SendAllSetups() const;
    void ReleaseAllSustain() const;

    // Edits (Operations/MidiInstrumentEdits.cpp)
    /// The instrument of a voice of the track's staff, or on a free track that of a channel, which is made if need be.
    CMidiInstrument& GetTrackInstrument(CEditTransaction& transaction, CMidiTrack& track, int number, int program,
                                        bool drum);
    /// For the first event of a free track, which so leaves the sounds of all others alone.
    CMidiInstrument& GetInstrumentForNewTrack(CEditTransaction& transaction, CMidiTrack& track);
    void DeleteUnusedWithUndo(CEditTransaction& transaction);

private:
    CMidi* midi = nullptr;
    CScoreDocument& document;
    std::vector<std::shared_ptr<CMidiInstrument>> instruments;
    std::shared_ptr<CMidiInstrument> drumInstrument;
    CMidiInstrument* solo = nullptr;
};

struct MidiInstrumentSettings
{
    int program = 0;
    int port = 0;
    int channel = 0;
    bool drum = false;
    bool fixedAssignment = true;
};

CMidiInstrument& InsertMidiInstrumentOp(CEditTransaction& transaction, const MidiInstrumentSettings& settings);

} // namespace vx
