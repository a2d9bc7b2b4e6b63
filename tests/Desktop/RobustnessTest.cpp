// A program that is busy, or in which something fails, does the right thing all the same.

#include "Desktop/DrawingsTest.h"
#include "Framework/Commands/CmdUI.h"
#include "Framework/Core/Exception.h"
#include "Framework/Core/FrameworkState.h"
#include "Framework/Core/StringTable.h"
#include "Framework/Dialogs/ProgressInterface.h"
#include "Framework/Document/MultiDocTemplate.h"
#include "Framework/Threads/GuiTasks.h"
#include "Framework/WinApi/MessageBox.h"

#include <atomic>

namespace vx {

namespace {

constexpr int OwnCommand = 40000;
// Id of the text that the message box has to show for whatever the handlers below throw.
constexpr uint32_t CriticalError = 1176;

// Writes down what reaches it, in order: characters as they are, Enter and the focus as words in
// brackets. The Q key and the timer throw on purpose.
class TypingView : public CScrView
{
public:
    void OnKeyDown(uint32_t key, uint32_t, uint32_t) override
    {
        if (key == '\r')
            typed += "<enter>";
        if (key == 'Q')
            throw std::runtime_error("in a key");
    }
    void OnChar(uint32_t character, uint32_t, uint32_t) override { typed += char(character); }
    void OnTimer(uint32_t id) override
    {
        // The timer is stopped before the throw, which would otherwise be repeated at every
        // further tick.
        StopTimer(id);
        throw std::runtime_error("in a timer");
    }
    void OnSetFocus(CWnd*) override { typed += "<focus>"; }

    std::string typed;
};

// Fails as it opens, as if memory had run out.
class HungryDocument : public CDocument
{
    VX_CREATABLE_CLASS(HungryDocument, CDocument)

public:
    bool OnOpenDocument(const CString&) override { throw std::bad_alloc(); }
};

} // namespace

using Robustness = DrawingsTest;

TEST_F(Robustness, ADisabledCommandDoesNotRunFromItsKeyOrWhenPosted)
{
    Start();
    int runs = 0;
    bool enabled = false;
    RegisterCommandTable<CDrawingApp>(
        CommandTarget::Application,
        {{OwnCommand, [&](CDrawingApp*) { ++runs; }, [&](CDrawingApp*, CCmdUI* ui) { ui->SetEnabled(enabled); }}});
    GetAcceleratorManager().AddShortcut(OwnCommand, Qt::Key_J);
    // In the first pass the command is disabled, so neither the key nor the post runs it. In the
    // second it is enabled and each of the two ways runs it once: 0, then 2.
    for (const int expected : {0, 2}) {
        QTest::keyClick(Frame().windowHandle(), Qt::Key_J);
        GetAcceleratorManager().PostCommand(OwnCommand);
        QCoreApplication::sendPostedEvents();
        EXPECT_EQ(runs, expected);
        enabled = true;
    }
}

TEST_F(Robustness, KeysThatHaveWaitedKeepTheirOrder)
{
    Start();
    TypingView view;
    ASSERT_TRUE(view.Create("", style::Visible, CRect(0, 0, 50, 50), &Frame(), 1));
    view.TakeFocus();
    // The keys are posted, not sent, so all three wait in the queue together. Letters are recorded
    // by OnChar but Enter by OnKeyDown, so Enter would overtake the letters if characters were
    // handled later than key presses.
    for (const auto& [key, text] : {std::pair(Qt::Key_K, "k"), {Qt::Key_M, "m"}, {Qt::Key_Return, ""}})
        QCoreApplication::postEvent(view.GetWidget(), new QKeyEvent(QEvent::KeyPress, key, {}, QLatin1String(text)));
    QCoreApplication::sendPostedEvents();
    QCoreApplication::sendPostedEvents();
    EXPECT_EQ(view.typed, "<focus>km<enter>");
}

TEST_F(Robustness, WhatAHandlerThrowsIsShownAndTheWorkCanBeSaved)
{
    Start({MakeFile("a.drawing")});
    Document().Add({ShapeKind::Line, {0, 0}, {10, 10}, ""});
    TypingView view;
    ASSERT_TRUE(view.Create("", style::Visible, CRect(0, 0, 50, 50), &Frame(), 1));
    RegisterCommandTable<CDrawingApp>(
        CommandTarget::Application,
        {{OwnCommand, [](CDrawingApp*) { ThrowFileExceptionCause(FileCause::DiskFull, -1, "file"); }}});

    // Four ways into a handler: a command, a key, a posted task and a timer. What is thrown
    // differs too: a framework exception, a std::runtime_error and a plain int.
    const std::function<void()> failures[] = {
        [] { Run(CommandId(OwnCommand)); },
        [&] { QTest::keyClick(view.GetWidget(), Qt::Key_Q); },
        [] { PostTask([] { throw 1; }); },
        [&] { view.StartTimer(1, 0); },
    };
    for (const auto& fail : failures) {
        // Answer also empties the list of questions, so each round sees only its own message box.
        Answer({QMessageBox::Ok});
        fail();
        // The task and the timer fail only when the event loop runs, so the box has to be waited
        // for.
        ASSERT_TRUE(QTest::qWaitFor([&] { return !questions.isEmpty(); }));
        EXPECT_EQ(questions, QStringList(StringTableText(CriticalError).ToQString()));
    }
    ASSERT_TRUE(Document().IsModified());
    Run(commands::Save);
    EXPECT_FALSE(Document().IsModified());
}

TEST_F(Robustness, ADocumentThatThrowsWhileOpeningLeavesNoWindow)
{
    Start();
    // The template pairs the failing document with an ordinary frame and view.
    CMultiDocTemplate hungry(0, HungryDocument::ClassRecord(), CChildFrame::ClassRecord(), CScrView::ClassRecord());
    Answer({QMessageBox::Ok});
    EXPECT_EQ(hungry.OpenDocumentFile(MakeFile("a.drawing"), true), nullptr);
    // The user is told once, not again by each caller, and the one title left belongs to the
    // drawing from Start.
    EXPECT_EQ(questions.size(), 1);
    EXPECT_TRUE(hungry.GetDocuments().empty());
    EXPECT_EQ(Titles().size(), 1);
}

TEST_F(Robustness, PostedCommandsWaitForAJobWhichMayAskTheUser)
{
    Start();
    Answer({QMessageBox::Yes});
    // Qt takes a plain function pointer as message handler, so the lambda cannot capture and the
    // flag has to be static. It is atomic because a message may come from the job's thread.
    static std::atomic<bool> wasBuiltOnJobThread;
    const QtMessageHandler before =
        qInstallMessageHandler([](QtMsgType, const QMessageLogContext&, const QString& text) {
            if (text.contains(QLatin1String("thread")))
                wasBuiltOnJobThread = true;
        });
    // The close is posted before the job begins and must not run while the job waits for its
    // answer. So the document is still there when the job returns and goes once events are
    // processed again.
    GetAcceleratorManager().PostCommand(commands::Close);
    CProgressInterface job([&](CProgressInterface&) { return MessageBoxText("Go on?", box::YesNo) == answer::Yes; });
    EXPECT_TRUE(job.RunProgressJob());
    qInstallMessageHandler(before);
    EXPECT_FALSE(wasBuiltOnJobThread) << "Qt has warned of it";
    EXPECT_EQ(Documents().size(), 1u);
    EXPECT_TRUE(QTest::qWaitFor([&] { return Documents().empty(); }));
}

} // namespace vx
