#pragma once

#include "Framework/Core/String.h"
#include "MIDI/MidiRangeSelectionObject.h"
#include "MIDI/MidiTypes.h"

#include <array>
#include <memory>
#include <unordered_map>
#include <utility>
#include <vector>

namespace vx {

class CEditTransaction;
class CMidiInstrumentList;
class CMidiPart;
class CMidiPlaybackSession;
class CMidiSystem;
class CMidiTempo;
class CMidiTrack;
class CMidiTrackEvent;
class CScore;
class CScoreDocument;

/// The times and lengths of free events, by their ids.
using MidiEventPlaces = std::unordered_map<int32_t, std::pair<int32_t, int32_t>>;

/// The root of a document's MIDI model: parts, which are grids of bars and tracks, whose measures hold the events. The
/// document owns it; it owns its parts.
///
/// The model either mirrors the document's score, object by object, or is free: then it holds what a MIDI file had.
/// Only the GUI thread touches it.
class CMidi : public CMidiRangeSelectionObject
{
public:
    static constexpr int32_t DefaultDivision = 120;
    static constexpr int32_t MostDivision = 0x7FFF;
    static constexpr int PortCount = 32;
    static constexpr uint32_t FullPortVolume = 0xFFFF;

    explicit CMidi(CScoreDocument& document);
    ~CMidi() override;

    /// Tells whoever keeps it whether this is the same model, when another may have got its address.
    const std::shared_ptr<const void> identity = std::make_shared<char>();

    CScoreDocument& GetDocument() const { return document; }
    CEditTransaction& GetEditTransaction() const;
    CMidiInstrumentList& GetInstrumentList() const;
    int32_t NextObjectId();

    // Parts and tracks. Null outside the range; given null, the walks begin at their end of the model.
    const std::vector<std::unique_ptr<CMidiPart>>& GetParts() const { return parts; }
    int GetPartCount() const { return static_cast<int>(parts.size()); }
    CMidiPart* GetPart(int index) const;
    CMidiPart* FindPartById(int32_t partId) const;
    CMidiPart* GetNextPart(const CMidiPart* part) const;
    CMidiPart* GetPreviousPart(const CMidiPart* part) const;
    std::vector<CMidiTrack*> CollectTracks() const; ///< of all parts, in their order
    CMidiTrack* GetFirstTrack() const { return GetNextTrack(nullptr); }
    CMidiTrack* GetNextTrack(const CMidiTrack* track) const;
    CMidiTrack* GetPreviousTrack(const CMidiTrack* track) const;

    /// A new part has its special track and no bars.
    CMidiPart& CreatePart(int index, int32_t partId = NoId);
    void RemovePart(CMidiPart& part);
    void RemoveAllParts();

    /// 0 while all events of a part stand in its special track, as they do in a file of format 0; else 1.
    int GetFileFormat() const { return fileFormat; }
    void SetFileFormat(int format) { fileFormat = format; }
    /// Turns format 0 into format 1: one new track for each channel, or one for all. It cannot be undone.
    void SplitTracks(bool byChannel);

    // The score (Performance/ScoreFollower.cpp)
    CScore* GetScore() const; ///< null for a free model
    /// Builds the model from the score, and follows its changes from then on. Null ends that and keeps the parts.
    void AttachScore(CScore* score);
    /// Gives the automatic drum track to this part, or to none, and returns it.
    CMidiTrack* SetDrumTrackPart(CMidiPart* part);

    // Changes are collected and worked off together. The document does it at the end of each edit; call it yourself to
    // see what a change of the score has done to the model before then.
    void FlushChanges();
    /// The same for playing and saving, which may come before the score is shown: signs count from the notes at whose
    /// heads the layout puts them.
    void FlushChangesAfterLayout();
    bool playsMarks = true; ///< While it is off, measures are derived without their slurs, ornaments and so on.
    void RerenderAll();
    void RegisterStructureChange() { structureChanged = true; } ///< parts, bars or staves of the score came or went
    void RegisterInstrumentChange() { instrumentsChanged = true; }

    // Time
    int32_t GetDivision() const { return division; } ///< ticks in a quarter note
    /// Free events keep their places in their bars, to the nearest tick; or they get those that are given.
    void ApplyDivision(int32_t newDivision, const MidiEventPlaces* given = nullptr);
    void ChangeDivisionWithUndo(CEditTransaction& transaction, int32_t newDivision);
    /// The length of a written value (see DurationLength), times numerator / denominator.
    int32_t NoteValueTicks(int32_t code, int32_t dots = 0, int32_t numerator = 1, int32_t denominator = 1) const;
    int32_t GetEndTime() const; ///< of the longest part
    int GetMeasureCount() const;

    // As the first part counts and writes times; see CMidiPart
    BarBeatTick TimeToMeasureBeatTick(int32_t time) const;
    int32_t MeasureBeatTickToTime(const BarBeatTick& place) const;
    CString FormatTime(int32_t time) const;
    int32_t ParseTime(const CString& text) const;

    // Tempo
    /// The tempo before any other. In a model of a score it is the score's default tempo and stands in the first bar.
    CMidiTempo& GetTempoEvent();
    bool IsTempoEvent(const CMidiTrackEvent& event) const;
    void UpdateTempoEvent();
    void ForgetTempoEvent() { tempoEvent = nullptr; } ///< only for the event, when its measure lets it go
    CMidiTempo* FindTempoAt(int32_t time) const;      ///< the last one strictly before the time
    /// Who goes back from the end of one bar to an earlier one has the tempo again in which that was played. Returns
    /// null for a way forward, on which the tempo stays, and when there was no other one since.
    CMidiTempo* FindTempoBehindJump(const CMidiSystem& left, const CMidiSystem& entered) const;
    int64_t TicksToMilliseconds(int32_t ticks); ///< at the tempo of GetTempoEvent

    // Instruments
    bool UpdateInstrumentAssignment();
    /// Fixes all instruments that play notes to their ports and channels, or frees them.
    void SetNativeDeviceFlag(bool on);
    bool GetNativeDeviceFlag() const { return nativeDeviceFlag; }

    // Playing (MidiPlaying.cpp)
    struct PlayRange
    {
        int firstBar = 0; ///< counted from 0; both are included, in either order
        int lastBar = 0;
        bool wholePiece = true;
        bool loop = false;
    };
    PlayRange playRange;
    int32_t GetPlayRangeStart() const; ///< in ticks; -1 when there is no bar to play
    int32_t GetPlayRangeEnd() const;

    CMidiPlaybackSession& GetPlaybackSession(); ///< made when first asked for
    CMidiPlaybackSession* FindPlaybackSession() const { return session.get(); }
    bool IsPlaying() const;
    bool IsPlayingFromView() const;
    bool IsPlaybackIdle() const; ///< paused: it has played and has not been rewound
    bool HasTheOutput() const;   ///< No other model plays, whose channels must stay as they are.
    void Play();
    void PlayFromView();
    void ActivatePlaybackSession();
    void StopPlayback();  ///< keeps the position
    void ResetPlayback(); ///< stops, rewinds and lifts all pedals
    void StopForEdit();   ///< comes before every change of parts, tracks or bars

    int GetMasterTranspose() const { return masterTranspose; }
    void SetMasterTranspose(int semitones); ///< at most two octaves either way

    // The left (A) and right (B) volume of each output port; 0 for a port that does not exist
    uint32_t GetPortVolumeA(int port) const;
    uint32_t GetPortVolumeB(int port) const;
    void SetPortVolumeA(uint32_t volume, int port);
    void SetPortVolumeB(uint32_t volume, int port);

    // What the views share
    void SetSnap(uint32_t command);
    uint32_t GetSnapCommand() const { return snapCommand; }
    int32_t GetSnapTicks() const { return snapTicks; }
    int32_t GetCursorTime() const { return cursorTime; } ///< -1 until the user clicks into a ruler
    void SetCursorTime(int32_t time) { cursorTime = time; }

    void SelectRange(int32_t start, int32_t end, uint32_t channelMask) override;

private:
    void VisitContainers(const ContainerVisitor& visit) override;
    void RenumberParts();
    void StartPlaying(bool scrubbing);
    void FollowStructure();
    void FinishFollowing();

    struct PortVolume
    {
        uint32_t left = FullPortVolume;
        uint32_t right = FullPortVolume;
    };

    CScoreDocument& document;
    std::vector<std::unique_ptr<CMidiPart>> parts;
    int32_t division = DefaultDivision;
    int fileFormat = 1;

    CMidiTempo* tempoEvent = nullptr;
    std::unique_ptr<CMidiTempo> unplacedTempoEvent; ///< owns the tempo event while no measure does

    bool structureChanged = false;
    bool instrumentsChanged = false;
    bool flushing = false;

    std::unique_ptr<CMidiPlaybackSession> session;
    std::array<PortVolume, PortCount> portVolumes;
    int masterTranspose = 0;
    bool nativeDeviceFlag = false;

    uint32_t snapCommand;
    int32_t snapTicks = 1;
    int32_t cursorTime = -1;
};

} // namespace vx
