/*
 * Runs the whole recognition job on a list of pages and keeps the outcome for tests to look at.
 * The constructor does all the work: it makes a Qt application if there is none, runs the job and
 * stores its success, summary and messages. The helpers name test pages and write a score to
 * memory, or open it again as a new document.
 */
#pragma once

#include "Framework/Dialogs/MultithreadProgressDlg.h"
#include "Framework/IO/EnfInStream.h"
#include "Framework/IO/EnfOutStream.h"
#include "Framework/WinApi/MessageBox.h"
#include "Recognition/job/RecogManager.h"
#include "Score/Files/EnfReadContext.h"
#include "Score/Part.h"
#include "Score/Score.h"
#include "Score/ScoreDocument.h"
#include "Score/SystemManager.h"

#include <gmock/gmock.h>

#include <QGuiApplication>

namespace vx {

inline CRecogItem TestPageFile(const std::string& name) { return {TEST_DATA "/pages/" + name + ".tif"}; }

inline std::vector<uint8_t> BytesOf(CScore& score)
{
    CEnfOutStream stream;
    score.Write(stream);
    return stream.GetBytes();
}

/// Loading gives new ids, and drops whatever is unsound.
inline std::unique_ptr<CScoreDocument> SavedAndOpened(CScore& score)
{
    CEnfOutStream written;
    score.Write(written);
    auto document = std::make_unique<CScoreDocument>();
    // The context has to know the new document before the score is loaded from the stream.
    const auto context = std::make_shared<EnfReadContext>();
    context->document = document.get();
    CEnfInStream stream(written, context);
    EXPECT_EQ(document->GetScore().Load(stream), ScoreLoadResult::Loaded);
    return document;
}

/// The job, without a window, and a user who gives the same answer to everything.
struct RecognizedScore
{
    explicit RecognizedScore(const CRecogList& list, int workers = 2, int reply = answer::Ok)
    {
        // Qt allows one application object per process, so an existing one is used.
        if (qApp == nullptr)
            application = std::make_unique<QGuiApplication>(argumentCount, arguments);
        CRecogManager job(score, list);
        // The comma keeps the message and then returns the fixed reply.
        job.tellUser = [&](const CString& text, uint32_t) { return messages.push_back(text.ToStdString()), reply; };
        CMultithreadProgressDlg progress(workers, list.CountItems(), nullptr);
        succeeded = job.Run(progress);
        summary = job.Summarize();
    }

    CSystemManager& Part(size_t index = 0) const { return score.GetParts().at(index)->GetSystemManager(); }

    CScoreDocument document;
    // Refers into document, so document must be declared first.
    CScore& score = document.GetScore();
    bool succeeded = false;
    RecogSummary summary;
    std::vector<std::string> messages;

private:
    // QGuiApplication keeps referring to these arguments. Declared before it, they are destroyed
    // after it.
    int argumentCount = 1;
    char name[5] = "test";
    char* arguments[2] = {name, nullptr};
    std::unique_ptr<QGuiApplication> application; ///< has the fonts by which texts are measured
};

} // namespace vx
