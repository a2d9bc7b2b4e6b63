#pragma once

#include "Framework/Core/Object.h"
#include "Framework/Core/String.h"
#include "MIDI/MidiClipboard.h"
#include "MIDI/MidiHint.h"
#include "MIDI/MidiTypes.h"

#include <memory>

/// What all windows on a document's MIDI model have in common, whichever class of view they derive from.
namespace vx {

class CCmdUI;
class CEditTransaction;
class CMidi;
class CMidiProgramChange;
class CMidiSystem;
class CMidiTrackEvent;
class CVexmora4Doc;
class CView;
class LayoutRenewal;

/// In the order in which the user is offered them.
enum class MidiViewKind
{
    PianoRoll,
    EventList,
    Overview,
    Karaoke
};

// The objects that come with some codes of MidiHint. Hints about tracks and parts come in the middle of a change: a
// view only lets go of what goes, and looks at the model later.

/// With TrackRemoving and TrackRemoved.
struct CMidiTrackRemoveHint : CObject
{
    CMidiTrack* track = nullptr;
};

/// With PartRemoving and PartRemoved. The part's tracks go with it, without hints of their own.
struct CMidiPartRemoveHint : CObject
{
    CMidiPart* part = nullptr;
};

/// With ViewScrolled.
struct CSynchronizeHint : CObject
{
    int32_t time = 0; ///< At the left edge of the view that has scrolled.
    int partIndex = 0;
};

/// The second base class of each MIDI view; the first is a CView. OnDocumentUpdate gets the codes of MidiHint.
class CMidiView
{
public:
    virtual ~CMidiView() = default;

    CView& GetView();
    CVexmora4Doc* GetMidiDocument() const; ///< Null without a document.
    CMidi* GetMidi() const;                ///< Likewise.
    void Update(CView* sender, int64_t hint, CObject* object);
    virtual void OnEditEnded() {} ///< The model may have changed, whether or not a hint follows.

    /// Events are shown as they are notated, and can be edited; otherwise as they are played.
    bool IsNotatedMode() const { return notated; }
    virtual void SetNotatedMode(bool on) { notated = on; }
    ValueMode GetValueMode() const { return notated ? ValueMode::Original : ValueMode::Current; }

    /// Ends what the mouse is doing, and closes the step that it has open. Whatever else edits calls this first.
    virtual void EndDrag() {}

    // Commands: see MidiViewCommands.h
    void OnShowActualPlayback();
    void OnUpdateShowActualPlayback(CCmdUI* ui);
    virtual void OnSnap(int command);
    void OnUpdateSnap(CCmdUI* ui);
    void OnSynchronize();
    void OnUpdateSynchronize(CCmdUI* ui);
    void OnHistoryCommand(int command); ///< Undo, Redo, and their lists.
    void OnUpdateHistoryCommand(CCmdUI* ui);

    // Dialogs (MidiViewDialogs.cpp). Given a track, the key that is shown and set is that of the track.
    void OnSelect();
    void OnFileSettings(CMidiPart& part, const CMidiTrack* track);
    void EditBar(CMidiSystem& system, const CMidiTrack* track);
    void EditEvent(CMidiTrackEvent& event);

protected:
    void SetChildFrameTitleSuffix(const CString& text);
    /// Closes the frame from the event loop, because the command or hint that asks for it is still running.
    void CloseFrameLater();

private:
    bool notated = true;
    bool isClosing = false;
};

// The edits of the two classes below (MidiViewEdits.cpp) work on the selected events. Each is one step of the history,
// brings the notation up to date, and tells all views. They return false when there is nothing to work on.

/// A view that shows one part.
class CMidiPerPartView
{
public:
    virtual ~CMidiPerPartView() = default;

    virtual CMidiPart* GetPart() const = 0; ///< May be null.
    virtual void SetPart(CMidiPart* part) = 0;

    bool CopyPart();
    bool Cut();
    bool Erase();
    bool Paste(int32_t time); ///< Into the tracks with the numbers that were copied from.
    bool PasteWithOptions(const MidiClipboard::PasteOptions& options);
    bool PasteSpecial(int32_t time, int trackIndex); ///< This and the next ask in a dialog.
    bool ScaleVelocityDuration();
    bool SnapSelection(); ///< To the model's snap grid.
};

/// A view that shows one track.
class CMidiPerTrackView
{
public:
    virtual ~CMidiPerTrackView() = default;

    virtual CMidiTrack* GetTrack() const = 0; ///< May be null.
    virtual void SetTrack(CMidiTrack* track) = 0;
    virtual int GetVoice() const { return 0; } ///< Of the track's staff, for new events.

    bool CopyTrack();
    bool Cut();
    bool Erase();
    bool Paste(int32_t time);
    bool PasteWithOptions(MidiClipboard::PasteOptions options); ///< All goes into this track, whatever they say.
    bool PasteSpecial(int32_t time);
    bool ScaleVelocityDuration();
    bool SnapSelection();
};

int32_t GetSnapSize(const CMidiView& view);
/// Returns the nearest line of the snap grid, or the reference when that is nearer still.
int32_t SnapTime(const CMidiView& view, int32_t time, int32_t reference = 0);
bool IsEventShownInView(const CMidiView& view, const CMidiTrackEvent& event);

/// Without a part the view gets that of the track, else the first.
void AssignMidiViewPartAndTrack(CMidiView& view, CMidiPart* part, CMidiTrack* track);
bool HasLeadingTracks(const CMidi& midi);               ///< The first track of each part is only for tempos and metres.
bool IsMusicTrack(const CMidiTrack& track);             ///< No leading track, or one into which a file has put notes.
CMidiTrack* FindFirstMusicTrack(const CMidiPart* part); ///< Where a view of one track begins; may be null.
CMidiTrack* FindNeighbour(const CMidiTrack& track);     ///< The next one, else the one before, else null.
CMidiPart* FindNeighbour(const CMidiPart& part);

/// After the step of an edit has ended: lays a score out anew, and tells all views.
void ShowMidiEdit(CMidi& midi);
/// Within the step of an edit: writes the notes of a score back as notation, or gives free events their instruments.
void BringUpToDate(CEditTransaction& transaction, CMidiTrack& track);
void BringUpToDate(CEditTransaction& transaction, CMidiPart& part);
/// For an edit that gives notes other heights or times: the signs of a score follow when it calls RunNearby at the end
/// of its step. Null for a MIDI file.
std::unique_ptr<LayoutRenewal> WatchSigns(const CMidiPart& part);

/// For a new event: the instrument of the staff's voice, or what a free track plays at that time. It is made if need
/// be.
CMidiInstrument& ChooseInstrument(CEditTransaction& transaction, CMidiTrack& track, int voice, int32_t time);
/// Returns the program change at exactly that time. If there is none, it inserts one with the program that is in force,
/// in the step that the caller has opened. Null when the track has no bar there, or refuses it.
CMidiProgramChange* FindOrCreateProgramChange(CEditTransaction& transaction, CMidiTrack& track, int voice,
                                              int32_t time);

} // namespace vx
