#pragma once

#include "App/AutosaveOrigin.h"
#include "Framework/Document/Document.h"
#include "MIDI/Drums/DrumData.h"
#include "Score/Operations/UndoHistory.h"
#include "Score/ScoreDocument.h"

#include <functional>

namespace vx {

class AutosaveCounter;
class CEnfInStream;
class CEnfOutStream;
class CPart;
class CVexmora4View;

enum class ScoreLoadResult;

enum class SaveFormat
{
    Enf,
    MidiFormat0,
    MidiFormat1,
    MusicXml
};

/// A document of music with its windows. A score document has a score and the MIDI model that follows it; a MIDI
/// document has only the model, and its score stays empty.
class CVexmora4Doc : public CDocument, public CScoreDocument
{
    VX_CREATABLE_CLASS(CVexmora4Doc, CDocument)

public:
    CVexmora4Doc();
    ~CVexmora4Doc() override;

    // What it is: Vexmora4Doc.cpp

    bool IsScoreDocument() const { return isScore; }
    /// While it is being filled or written, perhaps by another thread, its views leave it alone.
    bool IsBusy() const;
    /// Marks the document as busy for as long as it lives.
    class BusyScope
    {
    public:
        explicit BusyScope(CVexmora4Doc& document) : count(++document.busyCount) {}
        ~BusyScope() { --count; }
        BusyScope(const BusyScope&) = delete;
        BusyScope& operator=(const BusyScope&) = delete;

    private:
        int& count;
    };
    CVexmora4View* FindMainScoreView() const; ///< The first pane that shows the score, or null.

    /// An edit in the history needs no mark: its undo takes the modification back.
    bool IsModified() const override { return CDocument::IsModified() || !GetHistory().IsAsSaved(); }
    void SetModified(bool on) override;
    bool HasUnsavedWork() const;                 ///< Also in the middle of an edit, or while something is typed.
    bool IsClosing() const { return isClosing; } ///< Its windows may still become active, one after another.
    /// When its score is for one player, its title says who that is, behind that of the score that it comes from. Other
    /// music that has no title goes by the name of its part. A player may have several staves, when the whole that they
    /// were taken from has more.
    void NameAfterPlayer(const CString& source, const CPart* whole = nullptr);
    bool ShowPreferences(); ///< Returns whether the user has changed one of the document's settings.

    // MIDI views: Vexmora4DocMidiViews.cpp
    static void RegisterMidiViewCommands();
    void UpdateMidiViews(const MidiHint& hint) override;
    void EditEnded() override;

    // Commands and playing: Vexmora4DocCommands.cpp

    static void RegisterCommands();
    void StartPlayback(); ///< From where it was paused. Another document that plays stops.
    void PausePlayback();
    void OnPlaybackPlayPause();
    void OnPlaybackStop(); ///< Also goes back to the beginning.
    void OnPlaybackRewind();
    void OnCloseDocument() override;
    static void RegisterPerformanceCommands(); ///< Vexmora4DocPerformance.cpp

    // New documents. Whoever asks the application for one says how it is filled, mostly with one of these.

    bool OnNewDocument() override;
    bool NewScore(bool isDrumPattern); ///< Asks the user what it is to be, unless it is one for a drum pattern.
    bool NewScoreFromPages();          ///< Asks for the pages and recognises them.
    bool NewMidiDocument();
    ScoreLoadResult Retrieve(const CString& autosavePath); ///< Does not tell the user of a damaged file.
    /// The file that it was autosaved from, when it was retrieved; otherwise its own.
    AutosaveOrigin GetOrigin() const;
    void BecomeScoreDocument();       ///< When the score is complete.
    static void EditScoreStructure(); ///< Makes new scores out of the open ones: Vexmora4DocStructure.cpp.
    bool InitAsCopy(const CVexmora4Doc& source, const CPart* onlyPart);

    // Opening: Vexmora4DocOpen.cpp

    bool OnOpenDocument(const CString& filePath) override;

    // Saving: Vexmora4DocSave.cpp. After a failure the user has been told, and document and old file are as they were.

    bool Save() override; ///< Asks for a name when there is none that the user has chosen for this format.
    void OnSaveAsCommand() override { OnFileSaveAs(); }
    bool OnSaveDocument(const CString& filePath) override;
    bool SaveIfModified() override;
    bool OnFileSaveAs();
    /// In another format than its own the document is only exported: it keeps its name, and stays modified. A silent
    /// save writes a scratch file: it asks nothing, tells nothing, and is not remembered.
    bool SaveInFormat(const CString& filePath, SaveFormat format, bool silent = false);
    CString DefaultSaveName() const; ///< What the save dialog begins with.

    /// The score's file with what is being typed, although that goes on. Null without a score.
    std::shared_ptr<const CEnfOutStream> ComposeAutosave();
    AutosaveCounter& GetAutosave() const { return *autosave; }
    void CountAction() override;

private:
    void OnSaveAsMusicXml();
    void OnDefaultTempo();
    void OnScoreVoices();
    void OnMidiToNotation(); ///< Quantises this MIDI document, and makes a new score document of it.
    void OnEnfView();
    void InterruptTyping(); ///< In all its views, so that nothing typed is left out of a file.
    /// The same for an action behind which the user types on.
    void InterruptTypingFor(std::function<void()> action);

    // Vexmora4DocPerformance.cpp
    void OnCreateDrumTrack();
    void EditDrumTrack();
    bool NewDrumPatternDocument(const CDrumData& pattern);

    bool RecognizeIntoDocument(); ///< Vexmora4DocRecognition.cpp

    bool OpenEnf(const CString& filePath);
    bool LoadEnf(const CString& filePath, const std::function<bool(CEnfInStream&)>& load);
    bool OpenMusicXml(const CString& filePath);
    bool OpenMidi(const CString& filePath);

    SaveFormat GetOwnFormat() const;
    // These throw a CFileException when the file cannot be made, and return false when the user has called it off.
    bool WriteFile(const CString& filePath, SaveFormat format, bool silent);
    bool WriteBytes(const CString& filePath, const std::vector<uint8_t>& bytes, bool silent);
    bool ExportMusicXml(const CString& filePath); ///< A file for each part.
    std::shared_ptr<CEnfOutStream> ComposeScore();
    void RememberSaving(const CString& filePath, SaveFormat format);

    CDrumData drumPattern; ///< The one that it was made from, or last saved as.
    bool isScore = false;
    bool isForDrumPattern = false; ///< Notes beam themselves until it is closed, whatever the user has chosen.
    bool isRetrieved = false;      ///< It was read from an autosave file.
    bool asksAboutChanges = false; ///< The user is asked about his changes.
    AutosaveOrigin retrievedFrom;
    bool isClosing = false;
    int busyCount = 0;
    std::unique_ptr<AutosaveCounter> autosave;
    bool saveAsPending = false; ///< Its path is only a proposal, or that of a file in another format.
    CString importedFrom;       ///< the MusicXML file that it was opened from, for as long as it is open
    CString playersTitle;       ///< proposed for the file of a part, whose score has the title of the whole
};

} // namespace vx
