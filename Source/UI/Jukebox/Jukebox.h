#pragma once

#include "Framework/Core/String.h"
#include "MIDI/Playback/MidiPlayback.h"

#include <QTimer>

#include <memory>
#include <vector>

namespace vx {

class CScoreDocument;

class CJukeboxListener
{
public:
    virtual ~CJukeboxListener() = default;

    virtual void OnCurrentChanged() = 0; ///< a piece has begun, or the list is over
    virtual void OnLoadStarted() = 0;
    virtual void OnLoadFinished() = 0;
};

/// Plays a list of files one after the other. Each is read into a document without a window while the one before it
/// plays; one that is broken is skipped without a word. There is one jukebox, on the GUI thread.
class CJukebox : private CMidiPlaybackListener
{
public:
    CJukebox();
    ~CJukebox() override;

    static bool KnowsFormat(const CString& path); ///< of scores, MIDI and MusicXML files
    std::vector<CString> playlist;                ///< paths; change it only while the jukebox is stopped
    int pauseSeconds = 2;                         ///< between two pieces

    void AddListenerAndPlay(CJukeboxListener* newListener); ///< from the top, once the event loop has run
    void RemoveListenerAndStop();
    bool TogglePause(); ///< also between two pieces; returns whether it is paused now
    bool IsPlaying() const;

    // Indices in the list, or its length where there is no such piece
    size_t GetCurrentIndex() const { return current.index; }
    size_t GetNextIndex() const { return next.index; }
    CString GetEntryName(size_t index) const; ///< without the folder

private:
    struct Piece
    {
        size_t index = 0;
        std::unique_ptr<CScoreDocument> document;
    };

    void OnPlaybackStarted(bool started) override;
    void OnPlaybackStopped() override;

    void PlayNext();
    void LoadNextDocument(size_t from);
    void Stop();
    void Tell(void (CJukeboxListener::*news)());

    Piece current; ///< has no document between two pieces
    Piece next;
    bool isRunning = false;
    bool isPaused = false;
    bool isNextLoaded = false; ///< or known not to exist
    CJukeboxListener* listener = nullptr;
    QTimer nextTimer;
};

CJukebox& GetJukebox();  ///< made when first asked for
void DeleteJukebox();    ///< before the sound system stops
bool IsJukeboxPlaying(); ///< the documents' own commands to play are grey then

} // namespace vx
