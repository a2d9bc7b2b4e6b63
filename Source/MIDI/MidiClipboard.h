#pragma once

#include "MIDI/ChannelState.h"
#include "MIDI/Events/MidiTrackEvent.h"
#include "MIDI/MidiInstrumentList.h"
#include "MIDI/Operations/LastingControls.h"
#include "MIDI/Operations/MidiAtomOperation.h"
#include "MIDI/Transcription/CopiedPlayer.h"

#include <map>
#include <memory>
#include <optional>
#include <set>
#include <utility>
#include <vector>

namespace vx {

class ChannelSetter;
struct ChannelEntrance;

/// The program's clipboard for MIDI events, apart from that for scores. It keeps copies that need no document.
///
/// It works on the events whose saved selection is set (CMidiRangeSelectionObject::SaveSelectionAll). Each cut, delete
/// and paste is one undo step of the target's document. Notes that it changes in a score stay free MIDI notes: the
/// caller has the touched measures written back as notation.
class MidiClipboard
{
public:
    enum class PasteMode
    {
        Add,
        Replace,
        MakeRoom ///< Moves all that comes later, in all tracks.
    };

    struct PasteOptions
    {
        int32_t time = 0;
        int trackIndex = 1; ///< Where the first copied track goes. The special track always goes to the special track.
        int repetitions = 1;
        PasteMode mode = PasteMode::Add;
        bool allToOneTrack = false;
        bool createTracks = false; ///< Pastes into new tracks behind the last one.
    };

    struct Span
    {
        int32_t start;
        int32_t end;
    };

    bool IsEmpty() const { return tracks.empty(); }
    int GetFirstTrack() const { return firstTrack; } ///< The index that the first copied track had.
    /// That of the bars that were selected; else from the first event to the last, or to the last end of a note.
    int32_t GetLength() const { return length; }

    // These return false, and keep what the clipboard holds, when neither bars nor events to copy are selected.
    bool CopyPart(const CMidiPart& part);
    bool CopyTrack(const CMidiTrack& track);

    void CutPart(CMidiPart& part);
    void CutTrack(CMidiTrack& track);
    void DeletePart(CMidiPart& part);
    void DeleteTrack(CMidiTrack& track);

    /// Returns false, and changes nothing, when the clipboard is empty or the part would grow too long.
    bool Paste(CMidiPart& part, const PasteOptions& options);

    /// Returns the measures that the last cut, delete or paste has changed, by bar and track, as far as they still
    /// exist.
    std::vector<CMidiMeasure*> GetTouchedMeasures(const CMidi& midi) const;

private:
    struct CopiedInstrument
    {
        MidiInstrumentSettings settings;
        int voice;
        int transposition; ///< In semitones from the written to the sounding note.
    };

    struct CopiedEvent
    {
        std::unique_ptr<CMidiTrackEvent> event; ///< A note has the length of its whole tie chain.
        int32_t time;
        std::optional<CopiedInstrument> instrument = std::nullopt;
        int32_t writtenVelocity = 0; ///< Of a note, for other scores.
    };
    struct CopiedTrack
    {
        std::vector<CopiedEvent> events;
        bool isChosen = false; ///< Bars may be chosen without any event. What is not only lies between others.
        std::optional<CopiedPlayer> player = std::nullopt; ///< None when no notes are copied.
    };

    /// Who plays what a paste brings into a MIDI file.
    struct PastedSounds
    {
        bool areForeign = false; ///< The notes come from another file, or go into new tracks.
        bool inNewTracks = false;
        bool areGuests = false; ///< They set nothing on channels with other notes. Else they bring all that they set.
        std::map<int, int> channels; ///< By those of the copies; -1 for one that found none.
        std::map<std::pair<int, int>, CMidiInstrument*> instruments; ///< By channels and programs of the copies.
        /// What is set on these belongs to notes that stay where the copies go.
        std::set<CMidiInstrument::PortAndChannel> settledChannels;
        std::map<int, std::set<int>> programs; ///< of the copied notes, by their channels
    };

    /// Selected bars give only what begins in them; what sounds into them is selected as well.
    static CopiedTrack CopySelected(const CMidiTrack& track, const std::optional<Span>& bars);
    bool Keep(std::vector<CopiedTrack> copied, int firstIndex, const CMidiPart& from, const std::optional<Span>& bars);
    int32_t ToTicksOf(const CMidi& target, int32_t copiedTicks) const;
    void Delete(const std::vector<CMidiTrack*>& from);
    SoundingBars ClearForPaste(CMidiPart& part, const std::vector<CMidiTrack*>& targets, Span range, PasteMode mode);
    PastedSounds DescribeSounds(const CMidiPart& part, const SoundingBars& sounding, const PasteOptions& options) const;
    static CMidiTrack* CreateTrack(CMidiPart& part, const std::optional<CopiedPlayer>& player);
    std::vector<CMidiTrack*> MapTracks(CMidiPart& part, const PasteOptions& options) const;
    static CMidiInstrument* MapInstrument(const CopiedEvent& copied, CMidiTrack& target, PastedSounds& sounds);
    std::vector<ChannelEntrance> CollectEntrances(const std::vector<CMidiTrack*>& targets, PastedSounds& sounds) const;
    bool HoldsMusic() const;
    void PasteRepetitions(const CMidiPart& part, const std::vector<CMidiTrack*>& targets, Span range, int repetitions,
                          ChannelSetter& setter, PastedSounds& sounds);
    void PasteTrack(const CopiedTrack& copied, CMidiTrack& target, int32_t time, PastedSounds& sounds);
    /// Copied bars whose tempo changes within them begin in the one that they had there.
    void OpenWithTempo(const CMidiPart& part, int32_t time) const;
    void Touch(const CMidiTrack& track, int32_t start, int32_t end);

    std::vector<CopiedTrack> tracks; ///< The first is the special track.
    int firstTrack = 0;
    int32_t length = 0;
    bool holdsBars = false;           ///< Whole ones, with the silence at their start and end.
    int32_t tempoBefore = 0;          ///< In which those bars began, in microseconds for a quarter note.
    ChannelStates statesBefore;       ///< How the channels were set when those bars began,
    ChannelStates earlyStates;        ///< and when their players came in.
    std::weak_ptr<const void> source; ///< See CMidi::identity.
    int32_t division = 1;             ///< The ticks in a quarter note where the events were copied.
    std::vector<MidiIdPath> touched;
};

} // namespace vx
