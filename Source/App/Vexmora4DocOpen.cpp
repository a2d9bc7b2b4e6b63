/*
 * Opens a file by handing it to the reader for its extension, or by looking at its first bytes
 * when the extension is not a known one. Score files go through LoadEnf, which Retrieve uses too
 * with a load function of its own, and which also connects the score with the images of its pages.
 * That search goes from strict to lenient: all images beside the file, then the user's help, then
 * whatever can be found. Scores end as score documents, while a MIDI file fills only the MIDI
 * model.
 */
#include "App/MissingImages.h"
#include "App/PlaybackWindows.h"
#include "App/Vexmora4App.h"
#include "App/Vexmora4Doc.h"
#include "Framework/Commands/VXQtActionManager.h"
#include "Framework/Core/FrameworkState.h"
#include "Framework/Core/Paths.h"
#include "Framework/Core/StringTable.h"
#include "Framework/Dialogs/ProgressInterface.h"
#include "Framework/IO/EnfInStream.h"
#include "Framework/Threads/GuiTasks.h"
#include "Framework/WinApi/MessageBox.h"
#include "Framework/Windows/Wnd.h"
#include "ImageEditor/Pdf/ConvertedPages.h"
#include "MIDI/Files/MidiFileReader.h"
#include "Resources/Commands.h"
#include "Resources/ResourceTables.h"
#include "Score/Files/EnfReadContext.h"
#include "Score/Part.h"
#include "Score/ProgramSettings.h"
#include "Score/Score.h"
#include "UI/Dialogs/Document/ImageAssociateNotFoundDlg.h"

#include <QFile>
#include <QStandardPaths>

namespace vx {

namespace {

constexpr TextId UnknownOrDamaged = 61728;

bool MayConvertPdf(const CString& pdf)
{
    bool agrees = false;
    // The question may come up in the middle of a progress job, so it is passed to the thread that
    // owns the windows. The call waits for the answer, which is why agrees can be captured by
    // reference.
    RunOnGuiThreadSync([&] {
        const QString question = QObject::tr("The scanned pages of this score are in %1.\nConvert them to a TIFF file "
                                             "beside it, so that they can be shown?");
        agrees = MessageBoxText(CString(question.arg(pdf.ToQString())), box::YesNo) == answer::Yes;
    });
    return agrees;
}

/// The pictures folder first, because a whole home directory can take long.
void SearchImagesInHome(CScore& score)
{
    CProgressInterface job([&](CProgressInterface& progress) {
        progress.SetProgressText(QObject::tr("Searching associated image files"));
        // The first place that yields the images ends the search. If the pictures folder has them,
        // the home directory is never walked through.
        for (const auto place : {QStandardPaths::PicturesLocation, QStandardPaths::HomeLocation}) {
            if (SearchImagesBelow(score, QStandardPaths::writableLocation(place), progress, &MayConvertPdf))
                return true;
        }
        return false;
    });
    // Whoever cancelled the search knows that nothing was found, so only a search that ran to its
    // end reports failure.
    if (job.RunProgressJob() || job.IsProgressCancelled())
        return;
    const CString failure = QObject::tr("Searching failed.\nThe TIF image associated with this file was not found in "
                                        "home directory.\nYou may reconnect TIF/ENF files here: VIEW > Associate "
                                        "Image Files.");
    MessageBoxText(failure, box::Warning);
}

void AskAboutMissingImages(CScore& score)
{
    CImageAssociateNotFoundDlg question;
    if (question.RunModal() != answer::Ok)
        return;
    if (question.choice == CImageAssociateNotFoundDlg::Search)
        SearchImagesInHome(score);
    else if (question.choice == CImageAssociateNotFoundDlg::AssociateByHand)
        GetAcceleratorManager().PostCommand(commands::AssociateImageFiles);
}

/// Returns what the user can do about a file of this kind; nothing for one that the program does not know at all.
QString ExplainForeignFormat(const CString& extension)
{
    // The placeholder stays in the text that is returned; OnOpenDocument puts the file's name
    // there.
    if (TextEqualsIgnoreCase(extension, ".mxl"))
        return QObject::tr("%1 is compressed MusicXML, which cannot be opened. In the program that it comes "
                           "from, save it uncompressed, as .musicxml or .xml.");
    for (const char* picture : {".jpg", ".jpeg", ".png", ".gif", ".webp", ".heic"})
        if (TextEqualsIgnoreCase(extension, picture))
            return QObject::tr("%1 is a picture of a kind that cannot be opened. With another program, save it "
                               "as TIFF or PDF.");
    return {};
}

/// For a file whose name does not say what it is.
bool HoldsScore(const CString& path)
{
    QFile file;
    // The space in "ENF " belongs to the mark, so all four bytes must match. A file that is
    // shorter or cannot be opened gives fewer bytes and is not taken for a score.
    const QByteArray magic = OpenForReading(file, path) ? file.read(4) : QByteArray();
    return magic == "ENF " || magic == "EMNF";
}

} // namespace

bool CVexmora4Doc::OnOpenDocument(const CString& filePath)
{
    using Reader = bool (CVexmora4Doc::*)(const CString&);
    // The extension decides before the content does, without regard to upper and lower case:
    // "Waltz.XML" goes to OpenMusicXml whatever it holds. A further extension needs only a row
    // here.
    constexpr std::pair<const char*, Reader> Readers[] = {
        {".enf", &CVexmora4Doc::OpenEnf},           {".xml", &CVexmora4Doc::OpenMusicXml},
        {".musicxml", &CVexmora4Doc::OpenMusicXml}, {".mid", &CVexmora4Doc::OpenMidi},
        {".midi", &CVexmora4Doc::OpenMidi},         {".rmi", &CVexmora4Doc::OpenMidi},
        {".kar", &CVexmora4Doc::OpenMidi},
    };

    const BusyScope busy(*this);
    if (!CDocument::OnOpenDocument(filePath)) // tells when the file cannot be opened at all
        return false;
    PlaybackWindows::Welcome(*this, false);
    for (const auto& [extension, read] : Readers)
        if (TextEqualsIgnoreCase(FileExtensionOf(filePath), extension))
            return (this->*read)(filePath);
    // A score that was renamed, say to "Waltz.bak", is still opened, because its first bytes give
    // it away.
    if (HoldsScore(filePath))
        return OpenEnf(filePath);
    const QString advice = ExplainForeignFormat(FileExtensionOf(filePath));
    if (!advice.isEmpty())
        MessageBoxText(CString(advice.arg(PathFileNamePart(filePath).ToQString())), box::Warning);
    else
        ReportFileError(filePath, nullptr, UnknownOrDamaged);
    return false;
}

bool CVexmora4Doc::OpenEnf(const CString& filePath)
{
    return LoadEnf(filePath, [this](CEnfInStream& stream) { return GetScore().LoadWithDialog(stream); });
}

bool CVexmora4Doc::LoadEnf(const CString& filePath, const std::function<bool(CEnfInStream&)>& load)
{
    // The context tells the code that reads the stream which document it is filling.
    const auto context = std::make_shared<EnfReadContext>();
    context->document = this;
    CEnfInStream stream(filePath, context);
    if (!stream.LoadFile()) {
        ReportFileError(filePath, nullptr, UnknownOrDamaged);
        return false;
    }
    if (!load(stream))
        return false;
    const bool isSilent = (TheApp().modeFlags & mode::Silent) != 0;
    bool isDeclined = false; // then he does not miss the pages
    const auto mayConvert = [&](const CString& pdf) {
        const bool agrees = !isSilent && MayConvertPdf(pdf);
        // One refusal is enough to set this for good, even if the user agrees to a later file. In
        // silent mode nobody is asked and each conversion counts as refused.
        isDeclined |= !agrees;
        return agrees;
    };
    // An autosave file does not lie beside the images, so a retrieved score looks where its
    // original was. Retrieve changes that path to the "(retrieved)" name only after this function
    // is done.
    const CString& ownFile = retrievedFrom.path.IsEmpty() ? filePath : retrievedFrom.path;
    // The first attempt accepts only a complete set. If that fails, the user may be asked, and the
    // last attempt then takes the pages that there are, without another question about converting.
    if (!FindImagesBesideDocument(GetScore(), ownFile, FoundPages::AllOrNone, mayConvert)) {
        if (!isSilent && !isDeclined)
            AskAboutMissingImages(GetScore());
        FindImagesBesideDocument(GetScore(), ownFile, FoundPages::Some, [](const CString&) { return false; });
    }
    for (const auto& part : GetScore().GetParts())
        for (const PageImage& image : part->pageImages)
            UseConvertedPages(image.path); // A score that was retrieved has not been saved with them yet.
    BecomeScoreDocument();
    // The path of an autosave file must not become the last score or the folder that the program
    // remembers.
    if (!isRetrieved) {
        TheApp().SetString(app_setting::LastScoreFile, filePath);
        TheApp().SetString(app_setting::ScoreFolder, PathDirectoryPart(filePath, true));
    }
    return true;
}

bool CVexmora4Doc::OpenMusicXml(const CString& filePath)
{
    if (!GetScore().ImportMusicXml(filePath))
        return false;
    BecomeScoreDocument();
    // The path is that of a MusicXML file, not of the document's own format, so saving must ask
    // for a name first. OnSaveAsMusicXml uses importedFrom to keep the source out of its proposal.
    saveAsPending = true;
    importedFrom = filePath;
    return true;
}

bool CVexmora4Doc::OpenMidi(const CString& filePath)
{
    CMidiFileReader reader(filePath);
    // Success and error are separate answers. A track cut short can give true together with an
    // error: the user sees a warning and the document opens. With false the same message appears
    // as an error, and opening fails.
    const bool isRead = reader.ReadFile(GetMidi());
    // A file may open with a track cut short. The user must know that before saving over it.
    if (reader.GetError() != 0)
        GetMainWindow()->ShowMessageBox(reader.GetErrorMessage() + "\n" + filePath, StringTableText(MidiFileCaption),
                                        isRead ? box::Warning : box::Error);
    return isRead;
}

} // namespace vx
