/*
 * Stores an open document in a file and composes the contents of its autosaves. Save and
 * OnFileSaveAs settle the path and format, then both lead to SaveInFormat, which calls WriteFile
 * and turns its exceptions into a log line and a message. Scores and MIDI files are composed
 * completely in memory before WriteBytes replaces the old file, while MusicXML has its own way
 * through ExportMusicXml. After a successful write, RememberSaving clears the modified flag if the
 * format belongs to this kind of document, so an export leaves the changes marked as unsaved.
 */
#include "App/AutosaveCounter.h"
#include "App/AutosaveFile.h"
#include "App/OpenFiles.h"
#include "App/Vexmora4App.h"
#include "App/Vexmora4Doc.h"
#include "Framework/Core/Exception.h"
#include "Framework/Core/FrameworkState.h"
#include "Framework/Core/Paths.h"
#include "Framework/Core/StringTable.h"
#include "Framework/Dialogs/CheckedMessageBox.h"
#include "Framework/Dialogs/FileDialogs.h"
#include "Framework/Dialogs/ProgressInterface.h"
#include "Framework/Dialogs/SaveFileDialog.h"
#include "Framework/IO/EnfOutStream.h"
#include "Framework/IO/MirrorFile.h"
#include "Framework/Platform/Log.h"
#include "Framework/WinApi/Files.h"
#include "IO/MusicXML_Export/MusicXMLExporter.h"
#include "ImageEditor/Pdf/ConvertedPages.h"
#include "MIDI/Files/MidiFileWriter.h"
#include "MIDI/Midi.h"
#include "MIDI/MidiTrack.h"
#include "MIDI/Playback/MidiOutputManager.h"
#include "Score/Part.h"
#include "Score/ProgramSettings.h"
#include "Score/Score.h"
#include "UI/ScoreView/Editing/ScoreTyping.h"
#include "UI/ScoreView/PaperLayout.h"
#include "UI/ScoreView/ScoreContext.h"
#include "UI/ScoreView/Vexmora4View.h"

#include <QFileInfo>
#include <QStandardPaths>

#include <algorithm>
#include <exception>
#include <iterator>

namespace vx {

namespace {

constexpr TextId DoNotAskAgain = 30;
constexpr TextId ArticulationsQuestion = 303;
constexpr TextId RemoveArticulations = 304;
constexpr TextId LeaveArticulations = 305;
constexpr TextId FileForEachPart = 24763;
constexpr TextId UnnamedScore = 63527;

struct FileFormat
{
    SaveFormat format;
    uint32_t fileType;
    const char* extension;
};
// Rows may share an extension or a format, so the order counts: lookups take the first row that
// fits. Both MIDI formats end in .mid, and MusicXML has two extensions under one file type.
constexpr FileFormat FileFormats[] = {
    {SaveFormat::Enf, file_type::Score, ".enf"},
    {SaveFormat::MidiFormat1, file_type::MidiFormat1, ".mid"},
    {SaveFormat::MidiFormat0, file_type::MidiFormat0, ".mid"},
    {SaveFormat::MusicXml, file_type::MusicXml, ".xml"},
    {SaveFormat::MusicXml, file_type::MusicXml, ".musicxml"},
};

/// A file is opened by its extension. So when the user types that of another format than he has chosen, it decides.
SaveFormat ChooseFormat(const CString& path, uint32_t offeredTypes, uint32_t chosenType, SaveFormat otherwise)
{
    // The chosen type is tried first, because .mid alone fits two formats. With format 0 chosen,
    // "song.mid" gives format 0, although the row of format 1 stands earlier. With .enf chosen,
    // "song.xml" fits nothing in the first round and gives MusicXML in the second. An unknown
    // extension falls back to the document's own format.
    for (const uint32_t types : {chosenType, offeredTypes})
        for (const FileFormat& file : FileFormats)
            if ((file.fileType & types) != 0 && TextEqualsIgnoreCase(FileExtensionOf(path), file.extension))
                return file.format;
    return otherwise;
}

uint32_t FileTypeOf(SaveFormat format)
{
    // The result is used without a check for the end, so each SaveFormat that is passed in needs a
    // row in FileFormats.
    return std::find_if(std::begin(FileFormats), std::end(FileFormats),
                        [=](const FileFormat& file) { return file.format == format; })
        ->fileType;
}

/// Thrown when a score can be edited but not stored.
class OverfullScoreException : public CException
{
    VX_CLASS(OverfullScoreException, CException)
public:
    bool ErrorText(CString& text, uint32_t*) const override
    {
        text = QObject::tr("It has a staff with more bars, or with more ties, slurs and beams, than a score file can "
                           "hold: 65,535. As a MusicXML file it can be saved.");
        return true;
    }
};

/// A band that was saved in format 0 comes back as one track.
bool MayJoinTracks(const CMidi& midi)
{
    const std::vector<CMidiTrack*> tracks = midi.CollectTracks();
    // Tracks without instrument uses do not count. With fewer than two others there is nothing to
    // join, and the question is skipped.
    const auto sounding = std::count_if(tracks.begin(), tracks.end(),
                                        [](const CMidiTrack* track) { return !track->GetInstrumentUses().empty(); });
    return sounding < 2 ||
           MessageBoxText(CString(QObject::tr("MIDI format 0 has only one track: all tracks will be joined, "
                                              "and lose their names.\nSave in this format?")),
                          box::YesNo) == answer::Yes;
}

bool AskWhetherToKeepArticulations()
{
    using namespace app_setting;
    CVexmora4App& app = TheApp();
    // The last answer serves twice: as the result when the user no longer wants to be asked, and
    // as the preselected button when he does.
    const bool keptLastTime = app.GetPageInt(MidiArticulations) == WithArticulations;
    if (!app.GetPageBool(AskMidiArticulations))
        return keptLastTime;
    bool neverAgain = false;
    // The first button, which removes the articulations, answers Yes. Whatever else comes back
    // counts as keeping them.
    const bool keep =
        CCheckedMessageBox::RunWithButtonIds(CCheckedMessageBox::ProductTitle, ArticulationsQuestion, DoNotAskAgain,
                                             {RemoveArticulations, LeaveArticulations}, box::Question, neverAgain,
                                             keptLastTime ? 2 : 1) != answer::Yes;
    app.SetPageInt(MidiArticulations, keep ? WithArticulations : WithoutArticulations);
    app.SetPageBool(AskMidiArticulations, !neverAgain);
    return keep;
}

/// What the job throws is thrown here, so that the user is told as of any other file that was not saved.
bool RunSavingJob(const CProgressInterface::Job& save)
{
    // The job may run on another thread, which an exception must not leave. It is held here until
    // the job has ended and thrown again on the caller's side, where SaveInFormat catches it. A
    // plain false therefore means that the job stopped without an error.
    std::exception_ptr failure;
    const bool saved = CProgressInterface([&](CProgressInterface& progress) {
                           try {
                               return save(progress);
                           }
                           catch (CException*) {
                               failure = std::current_exception();
                               return false;
                           }
                       }).RunProgressJob();
    if (failure)
        std::rethrow_exception(failure);
    return saved;
}

/// Not when the file or its folder is write-protected, or when the stick with the folder is gone.
bool CanBeWritten(const CString& path)
{
    return QFileInfo::exists(path.ToQString()) ? GetFileReadOnlyState(path) == 0
                                               : QFileInfo(PathDirectoryPart(path, true).ToQString()).isWritable();
}

} // namespace

/// Whoever closes a score whose file cannot be written any more chooses another place for it at once.
bool CVexmora4Doc::Save()
{
    bool saved = false;
    InterruptTypingFor([&] {
        if (path.IsEmpty() || saveAsPending || (asksAboutChanges && !CanBeWritten(path)))
            saved = OnFileSaveAs() && !IsModified(); // an export does not keep the changes
        else
            saved = OnSaveDocument(path);
    });
    return saved;
}

bool CVexmora4Doc::OnSaveDocument(const CString& filePath) { return SaveInFormat(filePath, GetOwnFormat()); }

bool CVexmora4Doc::OnFileSaveAs()
{
    bool saved = false;
    InterruptTypingFor([&] {
        const uint32_t offered =
            file_type::MidiFormat0 | file_type::MidiFormat1 | (isScore ? file_type::Score | file_type::MusicXml : 0);
        const SaveFormat own = GetOwnFormat();
        uint32_t chosen = 0;
        const CString target = AskSaveFileName(offered, FileTypeOf(own), DefaultSaveName(), &chosen);
        // An empty target means that no name was chosen. Nothing has been written at this point,
        // so the document stays as it was.
        if (target.IsEmpty() || IsOpenElsewhere(target, *this))
            return;
        const SaveFormat format = ChooseFormat(target, offered, chosen, own);
        // The question about joined tracks comes before the write, so a No leaves an existing file
        // untouched.
        saved = (format != SaveFormat::MidiFormat0 || MayJoinTracks(GetMidi())) && SaveInFormat(target, format);
    });
    return saved;
}

CString CVexmora4Doc::DefaultSaveName() const
{
    if (const CString own = GetOrigin().path; !own.IsEmpty()) {
        const CString documents(QStandardPaths::writableLocation(QStandardPaths::DocumentsLocation) + QLatin1Char('/'));
        // Its original stays for comparison.
        const bool isBesideOriginal = isRetrieved && path.IsEmpty() && QFileInfo::exists(own.ToQString());
        // The title or file name is appended directly, so both folders must end with a slash. A
        // score that was retrieved and has no path yet is named after its title while its original
        // exists, and the proposal does not point at that file. If the old place cannot be
        // written, the documents folder takes over.
        return (CanBeWritten(own) ? PathDirectoryPart(own, true) : documents) +
               (isBesideOriginal ? FileNameForTitle(title) : FileTitleOf(own));
    }
    CString folder = TheApp().GetString(isScore ? app_setting::ScoreFolder : app_setting::MidiFolder);
    folder.TrimEndChar('/');
    // A name made by NameAfterPlayer goes before the score's own title. FileNameForTitle may leave
    // nothing over, and then the text for unnamed scores fills in.
    CString name = !playersTitle.IsEmpty() ? playersTitle : isScore ? GetScore().title : title;
    name = FileNameForTitle(name);
    return folder + "/" + (name.IsEmpty() ? FileTitleOf(StringTableText(UnnamedScore)) : name);
}

SaveFormat CVexmora4Doc::GetOwnFormat() const
{
    // MusicXML is never a document's own format, so Save cannot write it without the dialog. A
    // MIDI document keeps format 0 if it has it, and gets format 1 otherwise.
    if (isScore)
        return SaveFormat::Enf;
    return GetMidi().GetFileFormat() == 0 ? SaveFormat::MidiFormat0 : SaveFormat::MidiFormat1;
}

bool CVexmora4Doc::SaveInFormat(const CString& filePath, SaveFormat format, bool silent)
{
    // A silent call skips the questions, the messages and the remembering. The document keeps its
    // path and its modified flag, and a failure shows only in the log and the result.
    if (!silent && !MayWriteFile(filePath))
        return false;
    CString reason;
    try {
        // Calling off returns false without an exception, so no message about a failed save
        // follows.
        if (!WriteFile(filePath, format, silent))
            return false; // the user has called it off
        if (!silent) {
            RememberFile(filePath);
            if (format != SaveFormat::MusicXml)
                RememberSaving(FullPathName(filePath), format);
        }
        return true;
    }
    catch (CException* exception) {
        // The text is taken first, because the exception must not be used after Discard.
        exception->ErrorText(reason);
        exception->Discard();
    }
    VX_LOG(Warning) << filePath << " was not saved. " << reason;
    if (!silent)
        TellOfFailedSave(filePath, reason);
    return false;
}

bool CVexmora4Doc::WriteFile(const CString& filePath, SaveFormat format, bool silent)
{
    if (format == SaveFormat::MusicXml)
        return ExportMusicXml(filePath);
    if (format == SaveFormat::Enf) {
        // While a new note is heard, all instruments keep their channels.
        StopPreviewNote();
        GetMidi().UpdateInstrumentAssignment();
        // ComposeScore throws before WriteBytes is called, so a score that does not fit leaves the
        // old file as it was. The temporary stream lives until WriteBytes has returned, and its
        // bytes with it.
        return WriteBytes(filePath, ComposeScore()->GetBytes(), silent);
    }
    // The order spares needless questions: a MIDI document or a silent call never reaches the
    // dialog and gets false. For a score, choosing to remove the articulations returns false there
    // and makes asNotated true.
    const bool asNotated = isScore && !silent && !AskWhetherToKeepArticulations();
    const MidiFileOptions options = {format == SaveFormat::MidiFormat0 ? 0 : 1, asNotated};
    return WriteBytes(filePath, CMidiFileWriter(GetMidi()).WriteBytes(options), silent);
}

/// Memory sticks and networks can take long, so a job waits for them. Whoever cancels it keeps the old file. Where that
/// must be written over, there is an autosave file first, in case the program is killed meanwhile.
bool CVexmora4Doc::WriteBytes(const CString& filePath, const std::vector<uint8_t>& bytes, bool silent)
{
    if (silent)
        return CMirrorFile::Replace(filePath, bytes.data(), bytes.size());
    const bool writesOver = CMirrorFile::WritesOver(filePath);
    if (writesOver)
        autosave->Save();
    return RunSavingJob([&](CProgressInterface& progress) {
        progress.SetProgressText(QObject::tr("Waiting for the disk"));
        // The autosave was started above. Waiting for it inside the job keeps the progress window
        // alive, and must come before Replace, which destroys the old contents.
        if (writesOver)
            WaitForAutosaves();
        return CMirrorFile::Replace(filePath, bytes.data(), bytes.size(),
                                    [&] { return !progress.IsProgressCancelled(); });
    });
}

bool CVexmora4Doc::ExportMusicXml(const CString& filePath)
{
    const std::vector<CString> files = MusicXMLExporter::ListFiles(GetScore(), filePath);
    if (files.size() > 1) {
        CString notice;
        notice.FormatById(FileForEachPart, int(files.size()));
        MessageBoxText(notice, box::Information);
    }
    // All names are checked before the first file is written, so a refusal for the third of four
    // parts leaves none of them half exported.
    for (const CString& file : files)
        if (!MayWriteInstead(file.ToQString(), filePath.ToQString()))
            return false;
    const BusyScope busy(*this);
    const PaperLayout paper(GetScore()); // Views hold its pages, so the job's thread must not make new ones.
    return RunSavingJob(
        [&](CProgressInterface& progress) { return MusicXMLExporter::WriteAllParts(GetScore(), filePath, progress); });
}

std::shared_ptr<CEnfOutStream> CVexmora4Doc::ComposeScore()
{
    const BusyState busy;
    const auto stream = std::make_shared<CEnfOutStream>();
    GetScore().Write(*stream);
    // Failure is checked once, after the whole score has been written, so callers never receive a
    // stream that is cut short.
    if (stream->HasFailed())
        throw new OverfullScoreException;
    return stream;
}

std::shared_ptr<const CEnfOutStream> CVexmora4Doc::ComposeAutosave()
{
    if (!isScore)
        return nullptr;
    std::shared_ptr<CEnfOutStream> contents;
    std::function<void()> compose = [&] { contents = ComposeScore(); };
    // Each view with typing in progress wraps the previous step. With views A and B typing, B
    // calls A's wrapper, and that calls ComposeScore, so the contents include the text of both.
    // The old function is moved into the capture before the new one is assigned, otherwise it
    // would call itself.
    for (CView* view : GetViews())
        if (auto* scoreView = DynamicDowncast<CVexmora4View>(view); scoreView && scoreView->IsTyping())
            compose = [scoreView, inner = std::move(compose)] {
                scoreView->GetContext()->GetTyping().RunWithTypedText(inner);
            };
    compose();
    // The origin is appended after the score, so whoever reads an autosave has to read the score
    // first.
    GetOrigin().Write(*contents);
    return contents;
}

void CVexmora4Doc::CountAction()
{
    // ComposeAutosave returns nothing for MIDI documents, so their actions are not counted.
    if (isScore)
        autosave->CountAction();
}

void CVexmora4Doc::RememberSaving(const CString& filePath, SaveFormat format)
{
    CVexmora4App& app = TheApp();
    const bool isEnf = format == SaveFormat::Enf;
    // Equal means that the file holds the document itself: a score as .enf, or a MIDI document as
    // MIDI. A score saved as MIDI gives false against true, so its path, modified flag and
    // autosave files stay.
    if (isEnf == isScore) {
        SetPathName(filePath, false);
        SetModified(false);
        saveAsPending = false;
        autosave->RemoveFiles();
    }
    if (isEnf) {
        app.SetString(app_setting::LastScoreFile, filePath);
        for (const auto& part : GetScore().GetParts())
            for (const PageImage& image : part->pageImages)
                KeepConvertedPages(image.path);
    }
    app.SetString(isEnf ? app_setting::ScoreFolder : app_setting::MidiFolder, PathDirectoryPart(filePath, true));
    // This is the mode of the whole program, not the silent parameter of SaveInFormat. Exports go
    // to a list of their own.
    if ((app.modeFlags & mode::Silent) == 0)
        isEnf == isScore ? app.AddRecentFile(filePath) : app.AddExportedFile(filePath);
}

} // namespace vx
