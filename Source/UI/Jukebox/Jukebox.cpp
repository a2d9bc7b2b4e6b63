/*
 * Plays a playlist with two slots: the piece that sounds and the one read ahead. A single-shot
 * timer leads into PlayNext, which moves next into current and starts it. The player's start
 * notice then reads the following file, and its stop notice frees the finished document and sets
 * the timer again. Stop puts both indices at the playlist's length, which stands for no piece.
 */
#include "UI/Jukebox/Jukebox.h"

#include "Framework/Commands/VXQtActionManager.h"
#include "Framework/Core/Paths.h"
#include "Framework/Dialogs/ProgressInterface.h"
#include "Framework/IO/EnfInStream.h"
#include "Framework/Platform/Log.h"
#include "Framework/Threads/Guard.h"
#include "IO/MusicXML_Import/MusicXMLImport.h"
#include "MIDI/Files/MidiFileReader.h"
#include "MIDI/Midi.h"
#include "Score/Files/EnfReadContext.h"
#include "Score/Operations/EditTransaction.h"
#include "Score/Score.h"
#include "Score/ScoreDocument.h"

#include <algorithm>
#include <iterator>
#include <utility>

namespace vx {

namespace {

std::unique_ptr<CJukebox> theJukebox;

template <size_t Count>
bool HasExtension(const CString& path, const char* const (&extensions)[Count])
{
    return std::any_of(std::begin(extensions), std::end(extensions),
                       [&](const char* extension) { return TextEqualsIgnoreCase(FileExtensionOf(path), extension); });
}

constexpr const char* OfScores[] = {".enf"};
constexpr const char* OfMusicXml[] = {".xml", ".musicxml"};
constexpr const char* OfMidi[] = {".mid", ".midi", ".rmi", ".kar"};

// Imports MusicXML inside an edit transaction; whatever has another extension is read as a score
// stream, so the caller has to sort out MIDI files first.
bool ReadScoreQuietly(CScoreDocument& document, const CString& path)
{
    if (HasExtension(path, OfMusicXml)) {
        CProgressInterface unseen;
        CEditTransaction building(document, nullptr);
        return MusicXMLImporter(document.GetScore(), unseen).Import(building, path);
    }
    const auto context = std::make_shared<EnfReadContext>();
    context->document = &document;
    CEnfInStream stream(path, context);
    return stream.LoadFile() && document.GetScore().Load(stream) == ScoreLoadResult::Loaded;
}

std::unique_ptr<CScoreDocument> ReadQuietly(const CString& path)
{
    auto document = std::make_unique<CScoreDocument>();
    if (HasExtension(path, OfMidi))
        return CMidiFileReader(path).ReadFile(document->GetMidi()) ? std::move(document) : nullptr;
    if (!ReadScoreQuietly(*document, path))
        return nullptr;
    // A score is attached to the document's MIDI after it has loaded; a MIDI file fills that MIDI
    // directly and returns above.
    document->GetMidi().AttachScore(&document->GetScore());
    return document;
}

} // namespace

CJukebox& GetJukebox()
{
    if (theJukebox == nullptr)
        theJukebox = std::make_unique<CJukebox>();
    return *theJukebox;
}

void DeleteJukebox() { theJukebox.reset(); }

// Looks at the pointer instead of calling GetJukebox, so that asking does not make a jukebox.
bool IsJukeboxPlaying() { return theJukebox != nullptr && theJukebox->IsPlaying(); }

CJukebox::CJukebox()
{
    nextTimer.setSingleShot(true);
    QObject::connect(&nextTimer, &QTimer::timeout, [this] { RunGuarded([this] { PlayNext(); }); });
}

CJukebox::~CJukebox() { RemoveListenerAndStop(); }

bool CJukebox::KnowsFormat(const CString& path)
{
    return HasExtension(path, OfScores) || HasExtension(path, OfMusicXml) || HasExtension(path, OfMidi);
}

CString CJukebox::GetEntryName(size_t index) const { return PathFileNamePart(playlist.at(index)); }

bool CJukebox::IsPlaying() const { return current.document != nullptr && current.document->GetMidi().IsPlaying(); }

void CJukebox::Tell(void (CJukeboxListener::*news)())
{
    if (listener != nullptr)
        (listener->*news)();
}

// Starting and stopping

void CJukebox::AddListenerAndPlay(CJukeboxListener* newListener)
{
    // Stop ends an earlier run and its registration with the player, and leaves next at the end of
    // the list, so next.index has to be set to 0 after it.
    Stop();
    listener = newListener;
    isRunning = true;
    next.index = 0;
    GetMidiPlayback().AddListener(this);
    Tell(&CJukeboxListener::OnLoadStarted);
    // A delay of 0 lets the event loop run before the first file is read, which blocks the thread.
    nextTimer.start(0);
}

void CJukebox::RemoveListenerAndStop()
{
    listener = nullptr;
    Stop();
}

void CJukebox::Stop()
{
    // Stop is also called when nothing runs, as from the destructor; the exchange keeps each
    // RemoveListener paired with one AddListener.
    if (std::exchange(isRunning, false))
        GetMidiPlayback().RemoveListener(this);
    nextTimer.stop();
    isPaused = isNextLoaded = false;
    current = {playlist.size(), nullptr};
    next = {playlist.size(), nullptr};
}

bool CJukebox::TogglePause()
{
    if (!isRunning)
        return false;
    // The flag must change before StopPlayback: OnPlaybackStopped sees it and keeps the document,
    // where it would otherwise drop it and go on to the next piece. Between two pieces there is no
    // document, so the timer is held instead, and resuming starts the next piece without the rest
    // of the pause.
    isPaused = !isPaused;
    if (current.document != nullptr && isPaused)
        current.document->GetMidi().StopPlayback();
    else if (current.document != nullptr)
        current.document->GetMidi().Play();
    else if (isPaused)
        nextTimer.stop();
    else
        nextTimer.start(0);
    return isPaused;
}

// From piece to piece

void CJukebox::PlayNext()
{
    // True for the first piece, or when a piece ended before its successor was read.
    if (!isNextLoaded)
        LoadNextDocument(next.index);
    // The new value is built from the old index: with next at 2, current becomes piece 2 and next
    // starts looking from 3.
    current = std::exchange(next, {next.index + 1, nullptr});
    isNextLoaded = false;
    if (current.document != nullptr)
        return current.document->GetMidi().Play();
    // Stop comes first, so that the listener finds both indices at the playlist's length.
    Stop();
    Tell(&CJukeboxListener::OnCurrentChanged);
}

void CJukebox::LoadNextDocument(size_t from)
{
    // With files 1 and 2 unreadable, a search from 1 ends at 3. If none is left, the index equals
    // the playlist's length and the document is null, which PlayNext takes as the end.
    for (next.index = from; next.index < playlist.size(); ++next.index) {
        if ((next.document = ReadQuietly(playlist[next.index])) != nullptr)
            break;
        VX_LOG(Warning) << "The jukebox cannot read " << playlist[next.index];
    }
    isNextLoaded = true;
    Tell(&CJukeboxListener::OnLoadFinished);
}

// The player also tells of other documents, and tells late: what counts is how things stand now.
void CJukebox::OnPlaybackStarted(bool started)
{
    if (!started)
        return OnPlaybackStopped();
    // Resuming after a pause also starts playback, but next is loaded by then and is not read
    // again. The listener is told twice: before the slow read, to show the new piece, and after
    // it, since skipped files may have moved next.
    if (current.document != nullptr && !isNextLoaded) {
        Tell(&CJukeboxListener::OnCurrentChanged);
        LoadNextDocument(next.index);
        Tell(&CJukeboxListener::OnCurrentChanged);
    }
    GetAcceleratorManager().ScheduleUpdate();
}

void CJukebox::OnPlaybackStopped()
{
    GetAcceleratorManager().ScheduleUpdate();
    // Ignores a stop that belongs to another document, to a pause, or to a moment already past
    // because the piece plays again.
    if (current.document == nullptr || isPaused || IsPlaying())
        return;
    current.document.reset();
    // After the last piece the delay is 0 instead of, say, 2 * 1000 ms, so PlayNext finds nothing
    // and ends the run at once.
    nextTimer.start(next.index < playlist.size() ? pauseSeconds * 1000 : 0);
}

} // namespace vx
