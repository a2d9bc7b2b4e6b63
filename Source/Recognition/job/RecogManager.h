#pragma once

#include "Recognition/builder/RecogSummary.h"
#include "Recognition/job/RecogList.h"

#include <atomic>
#include <functional>
#include <memory>
#include <mutex>
#include <set>

namespace vx {

class CMultithreadProgressDlg;
class CPageRecognizer;
class CProgressInterface;
class CScore;
class CScoreDocument;
class OcrWordCorrector;

/// The job that turns pages into a score. Workers take the pages one by one and recognise each into a document of its
/// own; when all are done, these are joined in the order of the list, so the score does not depend on who read what.
class CRecogManager
{
public:
    /// The score is new and empty, and nobody else looks at it while the job runs. Neither is owned.
    CRecogManager(CScore& target, const CRecogList& list);
    ~CRecogManager();

    /// Starts a worker for each slot of the dialog, which need not be shown, and waits for them. False when the user
    /// has cancelled or no page was recognised: the score is of no use then.
    bool Run(CMultithreadProgressDlg& progress);
    RecogSummary Summarize() const; ///< of the pages that were recognised

    /// Tells the user of a page that failed, and returns his answer; the style is that of a message box. It is called
    /// on the workers' threads, by one at a time. Unless it is replaced, it shows such a box on the GUI thread.
    std::function<int(const CString& text, uint32_t style)> tellUser;

private:
    struct PageResult
    {
        const RecogPart* part;
        const CRecogItem* item;
        std::unique_ptr<CScoreDocument> document; ///< null unless it was recognised
        RecogSummary statistics;
        bool lacksStaves = false;
    };
    class CRecogThread;

    void RecognizePages(CMultithreadProgressDlg& progress, int worker);
    bool RecognizePage(PageResult& page, CPageRecognizer& recognizer, CProgressInterface& progress);
    void ReportFailure(const PageResult& page, CMultithreadProgressDlg& progress);
    void ReportLostFiles();
    void ReportTooManyStaves();
    bool MergePageScores();

    CScore& target;
    const OcrWordCorrector* dictionary = nullptr;
    std::vector<PageResult> results;         ///< each is touched only by the worker that has taken it
    std::vector<std::atomic<bool>> isLoaded; ///< For each result, whether its file is not needed any more.
    std::atomic<size_t> nextPage{0};
    std::mutex userLock;
    bool hasToldOfStaves = false;
    std::set<CString> lostFiles; ///< That the user has heard of.
};

} // namespace vx
