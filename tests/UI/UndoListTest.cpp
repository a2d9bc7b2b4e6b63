/*
 * Drives the windows of the undo and redo lists with mouse events sent straight to the list's
 * viewport. The test makes seven tempo steps, queues one Reply per window and compares the tempo
 * in the score and in the MIDI data. The cases share one document, so their order matters.
 */
#include "App/ProgramTest.h"
#include "MIDI/Midi.h"
#include "Score/Operations/UndoHistory.h"
#include "Score/Score.h"

#include <QLabel>
#include <QListWidget>
#include <QMouseEvent>

namespace vx {

namespace {

class UndoList : public ProgramTest
{
protected:
    /// Moves the pointer to each of the rows, of which -1 is above the list, and releases the button at the last.
    static Reply ReleaseAfter(std::vector<int> rows, const char* caption)
    {
        return [=](QWidget& window) {
            const auto& list = Find<QListWidget>(window, "listWidget");
            const auto send = [&](QEvent::Type type, int row) {
                // Row -1 gives 3 minus the row height, a point above the list.
                QMouseEvent event(type, QPoint(10, row * list.sizeHintForRow(0) + 3), Qt::LeftButton, {}, {});
                QCoreApplication::sendEvent(list.viewport(), &event);
            };
            for (const int row : rows)
                send(QEvent::MouseMove, row);
            EXPECT_EQ(Find<QLabel>(window, "label").text(), QLatin1String(caption));
            send(QEvent::MouseButtonRelease, rows.back());
        };
    }
};

} // namespace

TEST_F(UndoList, TakesAllStepsDownToThePointer)
{
    Start({MakeScore("duet.enf")});
    CVexmora4Doc& document = *ActiveDocument();
    for (int beats = 101; beats <= 107; ++beats)
        document.GetScore().SetDefaultTempoWithUndo(document.GetTransaction(), {duration::Quarter, 0, beats});

    // The score begins at 107. Rows 0 to 4 undo five steps and leave 102, one redo makes 103, and
    // row 9 lies past the four steps still left, so it takes them all.
    const std::tuple<CommandId, Reply, int> cases[] = {
        {commands::UndoList, ReleaseAfter({3, -1}, ""), 107},
        {commands::UndoList, [](QWidget& window) { window.close(); }, 107},
        {commands::UndoList, ReleaseAfter({6, 4}, "Undo 5 actions"), 102},
        {commands::RedoList, ReleaseAfter({0}, "Redo 1 action"), 103},
        {commands::RedoList, ReleaseAfter({9}, "Redo 4 actions"), 107}};
    for (const auto& [command, reply, beats] : cases) {
        replies = {reply};
        ActionOf(command).trigger();
        Settle();
        EXPECT_EQ(document.GetScore().GetDefaultTempo().beatsPerMinute, beats);
        // The integer quotient drops its fraction, 588 for 102 beats, hence the tolerance.
        EXPECT_NEAR(document.GetMidi().TicksToMilliseconds(CMidi::DefaultDivision), 60000 / beats, 1);
    }
}

} // namespace vx
