/*
 * Recognises the listed pages on several threads and joins them into the target score. Each worker
 * takes page after page from a shared counter and builds a score document of its own, so the
 * target stays untouched until the workers have ended. Run then merges the documents in list
 * order, corrects the lyrics and chooses styles from what was printed. Messages from the workers
 * go through one lock, and a Cancel there stops the whole job.
 */
#include "Recognition/job/RecogManager.h"

#include "Framework/Core/Exception.h"
#include "Framework/Core/Paths.h"
#include "Framework/Core/StringTable.h"
#include "Framework/Dialogs/MultithreadProgressDlg.h"
#include "Framework/IO/File.h"
#include "Framework/Platform/Log.h"
#include "Framework/Platform/MachineMemory.h"
#include "Framework/Threads/GuiTasks.h"
#include "Framework/Threads/MacThread.h"
#include "Framework/Threads/SharedWork.h"
#include "Framework/WinApi/MessageBox.h"
#include "Recognition/builder/ScoreBuilder.h"
#include "Recognition/job/PageImages.h"
#include "Recognition/localisation/LocExc.h"
#include "Recognition/ocr/LyricCorrection.h"
#include "Recognition/ocr/OcrWordCorrector.h"
#include "Recognition/ocr/TextOcr.h"
#include "Resources/ResourceTables.h"
#include "Score/Chunks/Spanners/TupletChunkData.h"
#include "Score/DocumentSettings.h"
#include "Score/Part.h"
#include "Score/ProgramSettings.h"
#include "Score/Score.h"
#include "Score/ScoreDocument.h"
#include "Score/SystemManager.h"

#include <QApplication>
#include <QFile>

#include <algorithm>
#include <list>

namespace vx {

namespace {

constexpr TextId RecognitionRuns = 258;
constexpr TextId PostprocessingRuns = 272;
constexpr TextId RecognitionFailedForPage = 24596;
constexpr TextId WarningCaption = 24597;
constexpr TextId TooManyStaves = 24728;

// The worker waits here until the user has answered, which is why the lambda may write to a local
// variable.
int ShowOnGuiThread(const CString& text, uint32_t style)
{
    int given = answer::None;
    RunOnGuiThreadSync([&] {
        given = ShowMessageBox(QApplication::activeModalWidget(), text, StringTableText(WarningCaption), style);
    });
    return given;
}

// Reads a byte as well, since opening alone does not prove that the content can be reached. An
// empty file therefore counts as lost.
bool CanBeOpened(const CString& path)
{
    QFile file;
    char first;
    return OpenForReading(file, path) && file.read(&first, 1) == 1;
}

/// False also when it throws something.
bool Succeeds(const std::function<bool()>& step)
{
    try {
        return step();
    }
    catch (const CLocExc& failure) {
        VX_LOG(Error) << failure.Describe();
    }
    catch (const std::exception& failure) {
        VX_LOG(Error) << failure.what();
    }
    catch (CException* failure) {
        failure->Discard();
    }
    catch (...) {
    }
    return false;
}

/// All verses are printed in one size, but a line without capitals can only be measured roughly.
void ChooseLyricSize(CScore& score, std::vector<int> sizes)
{
    if (sizes.empty())
        return;
    // The median keeps a few badly measured lines from shifting the size: 10, 12, 14 and 30 give
    // 14, the upper of the two middle values.
    const auto middle = sizes.begin() + static_cast<std::ptrdiff_t>(sizes.size() / 2);
    std::nth_element(sizes.begin(), middle, sizes.end());
    score.textStyles.styles[CETextStyleMgr::LyricStyle].font.height = -*middle;
}

/// The marks of a score have one style.
void ChooseFrameOfMarks(CScore& score, const std::array<int, 3>& marks)
{
    // In the order of the counts in marks. On a tie the earlier entry wins, so {2, 2, 0} means no
    // frame; with no marks at all the style stays as it is.
    constexpr uint32_t Frames[] = {0, tagETextStyle::Framed | tagETextStyle::Rectangle, tagETextStyle::Framed};
    const auto most = std::max_element(marks.begin(), marks.end());
    if (*most > 0)
        score.textStyles.styles[CETextStyleMgr::RehearsalStyle].frame = Frames[most - marks.begin()];
}

/// Chords get diagrams only where some are printed, and "Em" does not become "Emin".
void ChooseChordStyle(IPropertiesOwner& document, const RecogSummary& printed)
{
    if (printed.chordNames > 0 && printed.chordDiagrams == 0)
        document.SetPageInt(setting::ChordAppearance, setting::ChordNameOnly);
    if (printed.shortKinds > printed.longKinds)
        document.SetPageBool(setting::LongChordNames, false);
}

} // namespace

// One worker. The destructor joins the thread before the members go, because Run still uses them.
// If anything escapes from the page loop, all workers are cancelled, not just this one.
class CRecogManager::CRecogThread : public CMacThread
{
public:
    CRecogThread(CRecogManager& job, CMultithreadProgressDlg& progress, int worker)
        : job(job), progress(progress), worker(worker)
    {}
    ~CRecogThread() override { Join(); }

private:
    void Run() override
    {
        PrepareHeapOfThread();
        const ProcessorInUse processor;
        // The question about a page throws when the program ends.
        if (!Succeeds([this] { return job.RecognizePages(progress, worker), true; }))
            progress.CancelAll();
    }

    CRecogManager& job;
    CMultithreadProgressDlg& progress;
    const int worker;
};

// Lays the pages of all parts out in one flat row, whose order later decides the order of merging.
// The entries point into the list, so it must outlive the manager. Both vectors get their full
// size here, before a thread starts, and do not grow afterwards.
CRecogManager::CRecogManager(CScore& target, const CRecogList& list) : tellUser(ShowOnGuiThread), target(target)
{
    for (const RecogPart& part : list.parts)
        for (const CRecogItem& item : part.pages)
            results.push_back({&part, &item, nullptr, {}});
    isLoaded = std::vector<std::atomic<bool>>(results.size());
}

CRecogManager::~CRecogManager() = default;

bool CRecogManager::Run(CMultithreadProgressDlg& progress)
{
    progress.SetStatusTextById(RecognitionRuns);
    if (ProgramSettings().GetBool(app_setting::RecognizeText))
        dictionary = GetWordCorrector(ProgramSettings().GetInt(app_setting::Dictionary));
    {
        // The end of this block destroys the workers and so waits for them all; what follows has
        // the results to itself. A list keeps each thread object in place while others are added.
        // Three pages and eight slots make three workers.
        std::list<CRecogThread> workers;
        for (int worker = 0; worker < std::min(progress.GetSlotCount(), int(results.size())); ++worker)
            workers.emplace_back(*this, progress, worker).Start();
    }
    // Cancelling is tested first, so a run that was cancelled by now merges nothing into the
    // target. A cancel in the last stage also returns false, but by then the pages are in it.
    if (progress.IsProgressCancelled() || !MergePageScores())
        return false;

    progress.BeginLastStage();
    progress.SetStatusTextById(PostprocessingRuns);
    for (const auto& part : target.GetParts()) {
        std::vector<CStaff*> staves;
        // Staves are corrected one at a time, and compared with each other only when the whole
        // part has been through that.
        for (const auto& staff : part->GetSystemManager().GetStaves()) {
            ContinueVerses(*staff);
            CorrectLyrics(*staff, dictionary);
            staves.push_back(staff.get());
        }
        if (dictionary != nullptr)
            CompareLyrics(staves, *dictionary);
    }
    target.laidOutByRecognition = true;
    const RecogSummary printed = Summarize();
    ChooseTupletBracket(target.GetDocument(), printed.bracketedTuplets, printed.plainTuplets);
    ChooseChordStyle(target.GetDocument(), printed);
    ChooseLyricSize(target, printed.lyricSizes);
    ChooseFrameOfMarks(target, printed.rehearsalMarks);
    target.FinishRecognition(progress.GetSlot(0));
    return !progress.IsProgressCancelled();
}

// On the workers' threads

void CRecogManager::RecognizePages(CMultithreadProgressDlg& progress, int worker)
{
    PrepareTextOcr();
    const auto recognizer = std::make_unique<CPageRecognizer>();
    CProgressInterface& own = progress.GetSlot(worker);
    // The test for cancelling comes before the counter moves, so no further page is taken after
    // it. A failed page also completes its unit, or the progress would fall short of the total.
    for (size_t index; !progress.IsProgressCancelled() && (index = nextPage++) < results.size();) {
        PageResult& page = results[index];
        own.SetProgressText(page.item->Label());
        if (!Succeeds([&] { return RecognizePage(page, *recognizer, own); }) && !own.IsProgressCancelled())
            ReportFailure(page, progress);
        progress.CompleteUnit(worker);
    }
}

bool CRecogManager::RecognizePage(PageResult& page, CPageRecognizer& recognizer, CProgressInterface& progress)
{
    PageImages images;
    if (!images.LoadImages(*page.item))
        return false;
    // Set before the recognition begins: from here on the page no longer needs its file, and
    // ReportLostFiles passes over it. The index comes from the address, so the page must be an
    // element of results.
    isLoaded[size_t(&page - results.data())] = true;
    auto document = std::make_unique<CScoreDocument>();
    CScoreBuilder builder(document->GetScore(), dictionary);
    builder.BeginPart();

    RecogPageRequest request;
    request.builder = &builder;
    request.source = {page.item->path, uint16_t(page.item->pageNumber - 1)};
    const PageOutcome outcome = images.Recognize(recognizer, request, progress);
    page.lacksStaves = outcome == PageOutcome::NoStaves;
    if (outcome != PageOutcome::Recognized)
        return false;
    if (request.tooManyStaves)
        ReportTooManyStaves();
    page.statistics = builder.Statistics();
    // Handed over only on success. A page whose document stays null is the one that
    // MergePageScores leaves out.
    page.document = std::move(document);
    return true;
}

void CRecogManager::ReportFailure(const PageResult& page, CMultithreadProgressDlg& progress)
{
    const CRecogItem& item = *page.item;
    VX_LOG(Error) << "Recognition of page " << item.pageNumber << " failed.";
    // Lets one worker at a time speak to the user; the others wait here. Cancelling is tested
    // after the lock, because the answer to the previous question may have ended the job
    // meanwhile.
    const std::lock_guard guard(userLock);
    if (progress.IsProgressCancelled())
        return;
    if (!CanBeOpened(item.path))
        return ReportLostFiles();
    CString text = StringTableText(RecognitionFailedForPage) + item.Label();
    if (page.lacksStaves)
        text += CString(QStringLiteral("\n") +
                        QCoreApplication::translate("CRecogManager",
                                                    "No staves were found on it, as on a cover or an empty page."));
    if (tellUser(text, box::OkCancel | box::Warning) == answer::Cancel)
        progress.CancelAll();
}

/// A memory stick that is pulled out takes many pages with it. The user hears once of all its files that are still
/// needed, and has nothing to decide: the pages that were read before are not lost.
void CRecogManager::ReportLostFiles()
{
    constexpr int MostNamed = 10;
    QStringList names;
    for (size_t index = 0; index < results.size(); ++index) {
        const CString& path = results[index].item->path;
        // The insertion succeeds once for each path, so a lost file with five pages is named a
        // single time, and later failures from it are silent. The caller holds userLock, which
        // also guards lostFiles.
        if (!isLoaded[index] && !CanBeOpened(path) && lostFiles.insert(path).second)
            names.append(PathFileNamePart(path).ToQString());
    }
    if (names.empty())
        return;
    // Twelve lost files show as ten names and the dots.
    if (names.size() > MostNamed)
        names = names.mid(0, MostNamed) + QStringList(QStringLiteral("..."));
    const QString text = QCoreApplication::translate(
        "CRecogManager",
        "These files cannot be read any more: %1\nTheir remaining pages are left out. All others stay.");
    tellUser(CString(text.arg(names.join(QStringLiteral(", ")))), box::Ok | box::Warning);
}

void CRecogManager::ReportTooManyStaves()
{
    const std::lock_guard guard(userLock);
    CString text;
    text.FormatById(TooManyStaves, MostStavesOnPage);
    // The flag changes under the lock, so two workers that meet such pages together still give one
    // message in the run.
    if (!std::exchange(hasToldOfStaves, true))
        tellUser(text, box::Ok | box::Warning);
}

// When all workers have ended

bool CRecogManager::MergePageScores()
{
    const bool matchStavesFromBottom = ProgramSettings().GetInt(app_setting::PartLinking) == 0;
    const RecogPart* lastPart = nullptr;
    for (PageResult& page : results) {
        if (page.document == nullptr)
            continue;
        // A part of the score begins with the first page that succeeded, not the first listed: if
        // page 1 of a part failed, page 2 opens it. A part without a recognised page does not
        // appear. The name is set again with each page, to the same value.
        target.MergePagePart(page.document->GetScore(), page.part != lastPart, matchStavesFromBottom);
        target.GetParts().back()->name = page.part->name;
        // Frees the page's document at once, so that the merged pages do not pile up in memory
        // beside the target.
        page.document = nullptr;
        lastPart = page.part;
    }
    return lastPart != nullptr;
}

// Works after the merge because the statistics are kept apart from the documents. Failed pages add
// just their initial values.
RecogSummary CRecogManager::Summarize() const
{
    RecogSummary summary;
    for (const PageResult& page : results)
        summary.Append(page.statistics);
    return summary;
}

} // namespace vx
