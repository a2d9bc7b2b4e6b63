// The formats of scorecheck. A new one needs its one or two functions, and a row in the table at the end.

#include "Formats.h"

#include "Framework/Core/StringTable.h"
#include "Framework/Dialogs/MultithreadProgressDlg.h"
#include "Framework/IO/EnfInStream.h"
#include "Framework/IO/EnfOutStream.h"
#include "Framework/WinApi/MessageBox.h"
#include "IO/MusicXML_Export/MusicXMLExporter.h"
#include "IO/MusicXML_Import/MusicXMLImport.h"
#include "ImageEditor/Pdf/PdfConversion.h"
#include "MIDI/AudioFiles/Mp3Export.h"
#include "MIDI/Files/MidiFileReader.h"
#include "MIDI/Files/MidiFileWriter.h"
#include "MIDI/Midi.h"
#include "MIDI/Transcription/MidiToScoreConverter.h"
#include "Recognition/job/RecogManager.h"
#include "Score/Drawing/PagePrinter.h"
#include "Score/Edits/DiagramRoom.h"
#include "Score/Edits/PageTexts.h"
#include "Score/Files/EnfReadContext.h"
#include "Score/Measure.h"
#include "Score/Operations/EditTransaction.h"
#include "Score/Part.h"
#include "Score/Score.h"
#include "Score/ScoreDocument.h"
#include "Score/System.h"
#include "Score/SystemManager.h"

#include <QFile>
#include <QTemporaryDir>
#include <QThread>

#include <algorithm>
#include <cstdio>

namespace vx {

namespace {

/// The environment may ask for another resolution than the usual one.
int GetResolution(int usual)
{
    // A variable that is missing, or is no number, gives 0 and so the usual resolution.
    const int wanted = qEnvironmentVariableIntValue("SCORECHECK_DPI");
    return wanted > 0 ? wanted : usual;
}

// Turns the plain yes or no of the writers into the exception by which this table's functions
// report failure.
void RefuseUnlessWritten(bool written)
{
    if (!written)
        throw Refusal(QStringLiteral("cannot be written"));
}

/// Returns the document's score. A MIDI file becomes one first, with the options that the dialog begins with.
CScore& GetOrMakeScore(CScoreDocument& document)
{
    // A score without parts means that only MIDI has been read. After the conversion it has parts,
    // so a second call returns it as it is.
    if (document.GetScore().GetParts().empty()) {
        CProgressInterface progress;
        // The transaction lasts only for this block and is over before the caller gets the score.
        CEditTransaction building(document, nullptr);
        MidiToScoreConverter(document.GetMidi(), MidiConversionOptions::ProposeFor(document.GetMidi()))
            .ConvertMidiToScoreJob(document.GetScore(), building, progress);
    }
    return document.GetScore();
}

// Scores

void OpenScore(CScoreDocument& document, const QString& path)
{
    const auto context = std::make_shared<EnfReadContext>();
    // Set before loading, since the stream carries the context along while the score is read.
    context->document = &document;
    CEnfInStream in(CString(path), context);
    // Fails when the file itself can't be loaded. What is wrong with its content comes from Load
    // below, with a reason of its own.
    if (!in.LoadFile())
        throw Refusal(QStringLiteral("cannot be read"));
    const ScoreLoadResult result = document.GetScore().Load(in);
    if (result != ScoreLoadResult::Loaded)
        throw Refusal(DescribeLoadResult(result).ToQString());
}

void WriteScore(CScoreDocument& document, const QString& path)
{
    CEnfOutStream out(path.toUtf8().constData());
    GetOrMakeScore(document).Write(out);
    // Write only fills the stream; whether the file came about is known from SaveFile.
    RefuseUnlessWritten(out.SaveFile());
}

// MusicXML

void OpenMusicXml(CScoreDocument& document, const QString& path)
{
    CProgressInterface progress;
    CEditTransaction building(document, nullptr);
    // The importer answers just yes or no, so every failure is described as a corrupted file.
    if (!MusicXMLImporter(document.GetScore(), progress).Import(building, path))
        throw Refusal(DescribeLoadResult(ScoreLoadResult::Corrupted).ToQString());
}

void WriteMusicXml(CScoreDocument& document, const QString& path)
{
    CProgressInterface progress;
    RefuseUnlessWritten(MusicXMLExporter::WriteAllParts(GetOrMakeScore(document), path, progress));
}

// MIDI files and sound

void OpenMidi(CScoreDocument& document, const QString& path)
{
    CMidiFileReader reader(path);
    // Fills the MIDI of the document and leaves its score without parts, which is how
    // GetOrMakeScore and GetOrMakeMidi recognise this case.
    if (!reader.ReadFile(document.GetMidi()))
        throw Refusal(reader.GetErrorMessage().ToQString());
}

// The counterpart of GetOrMakeScore. MIDI that came from a file is passed on as it is, without a
// detour through a score.
CMidi& GetOrMakeMidi(CScoreDocument& document)
{
    if (!document.GetScore().GetParts().empty())
        document.GetMidi().AttachScore(&document.GetScore());
    return document.GetMidi();
}

void WriteMidi(CScoreDocument& document, const QString& path)
{
    CMidiFileWriter(GetOrMakeMidi(document)).WriteFile(path);
}

void WriteMp3(CScoreDocument& document, const QString& path)
{
    // Belongs to the class and not to one object, so it stays set for later jobs as well.
    CProgressInterface::runJobsWithoutDialog = true;
    RefuseUnlessWritten(ExportMp3(GetOrMakeMidi(document), path));
}

// Pages that are recognised

void OpenPages(CScoreDocument& document, const QString& path)
{
    const CRecogList list = CRecogList::OfFile(path);
    CRecogManager job(document.GetScore(), list);
    // Messages go to stderr and are answered with Ok, so that the run doesn't wait for anybody.
    job.tellUser = [](const CString& text, uint32_t) {
        std::fprintf(stderr, "%s\n", static_cast<const char*>(text));
        return answer::Ok;
    };
    CMultithreadProgressDlg progress(QThread::idealThreadCount(), list.CountItems(), nullptr);
    if (!job.Run(progress))
        throw Refusal(list.parts.empty() ? QStringLiteral("cannot be read") : QStringLiteral("shows no music"));
    MakeRoomForUnprinted(document);
    CentreTitles(document);
}

void OpenPdf(CScoreDocument& document, const QString& path)
{
    // The folder vanishes with this object at the end of the function, so the pages must be
    // recognised before that. Its validity is tested first, so the converter never runs without a
    // place to write to.
    const QTemporaryDir folder;
    const QString pages = folder.filePath(QStringLiteral("pages.tif"));
    if (CProgressInterface progress; !folder.isValid() || !RunPdfConverter(path, pages, progress))
        throw Refusal(QStringLiteral("cannot be read"));
    OpenPages(document, pages);
}

/// Lists the measures that the score marks as faulty or doubtful: a line with staff and bar for each, counted from 1.
void WriteMarks(CScoreDocument& document, const QString& path)
{
    QFile file(path);
    RefuseUnlessWritten(file.open(QIODevice::WriteOnly));
    // Not set back for a new part: when the first has 40 bars, the second begins at 41.
    int number = 1;
    for (const auto& part : document.GetScore().GetParts()) {
        for (const auto& bar : part->GetSystemManager().GetSystems()) {
            int staff = 0;
            for (const auto& measure : bar->GetMeasures()) {
                // Counted before the test, so that staves without a mark keep their number.
                ++staff;
                if (measure->HasDurationError() || measure->IsDoubtful())
                    file.write(QStringLiteral("%1 %2\n").arg(staff).arg(number).toUtf8());
            }
            // A rest of several bars is a single system here but counts in full: one of 4 at bar
            // 10 makes the next bar 14. Without such a rest the count is 0, and the maximum makes
            // it 1.
            number += std::max(bar->GetMultiRestCount(), 1);
        }
    }
}

// Pages as they are printed

void WritePdf(CScoreDocument& document, const QString& path)
{
    RefuseUnlessWritten(PagePrinter(GetOrMakeScore(document), GetResolution(1200)).WritePdf(path));
}

void WriteFirstPage(CScoreDocument& document, const QString& path)
{
    // Only page 0 is rendered, and at a much lower usual resolution than a PDF.
    RefuseUnlessWritten(PagePrinter(GetOrMakeScore(document), GetResolution(150)).Render(0).save(path, "PNG"));
}

} // namespace

// Extensions that share a row are separated by spaces. A nullptr marks a direction that the format
// doesn't have: pictures can be opened but not written, sound only written. The table is built at
// the first call and lasts, so references to it stay valid.
const std::vector<Format>& GetFormats()
{
    static const std::vector<Format> formats = {
        // extensions, open, write
        {"enf", OpenScore, WriteScore},
        {"mid midi rmi", OpenMidi, WriteMidi},
        {"xml musicxml", OpenMusicXml, WriteMusicXml},
        {"tif tiff bmp", OpenPages, nullptr},
        {"pdf", OpenPdf, WritePdf},
        {"png", nullptr, WriteFirstPage},
        {"mp3", nullptr, WriteMp3},
        {"marks", nullptr, WriteMarks},
    };
    return formats;
}

} // namespace vx
