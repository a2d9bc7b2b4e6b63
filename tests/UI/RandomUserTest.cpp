// A user who tries every tool and command at random on a score with every kind of element.

#include "MIDI/Playback/MidiOutputManager.h"
#include "Resources/Commands.h"
#include "UI/EditingTest.h"
#include "UI/ScoreView/Editing/ScoreTyping.h"

#include <random>

namespace vx {
namespace {

using namespace commands;

// A run is a pure function of its seed: the seed picks the score, the view and each action, so a
// failing run can be repeated exactly. Play saves the score before and after the actions, then
// walks the history back and forth and compares the files byte for byte.
class RandomUserTest : public EditingTest
{
protected:
    // Holds contents rather than paths, because the next SaveBoth overwrites the same two files.
    struct Files
    {
        QByteArray score;
        QByteArray midi;
    };

    Files SaveBoth() const
    {
        StopPreviewNote(); // while it sounds, the instruments keep the channels that they have
        // Comes before both saves, so that the two formats are written from the same state of the
        // score.
        ActiveDocument()->EditEnded();
        ActiveDocument()->SaveInFormat(PathOf("saved.enf"), SaveFormat::Enf, true);
        ActiveDocument()->SaveInFormat(PathOf("saved.mid"), SaveFormat::MidiFormat1, true);
        return {Contents(PathOf("saved.enf")), Contents(PathOf("saved.mid"))};
    }

    // Even seeds open elements.txt and odd ones rhythms.txt, and each third seed from 1 on works
    // in the long view: 0 is elements, 1 is rhythms in the long view, 4 is elements in the long
    // view.
    void Play(unsigned seed, int actions)
    {
        random.seed(seed);
        Open(MakeScore("random.enf", seed % 2 == 0 ? "elements.txt" : "rhythms.txt"));
        if (seed % 3 == 1)
            Run(ViewLong);
        const Files first = SaveBoth();
        for (int i = 0; i < actions; ++i) {
            // An action may open several windows, one after the other. The list is filled anew
            // each time, so that answers left over from one action do not pile up for the next.
            replies.assign(3, &Agree);
            Act();
        }
        replies.clear();
        // Typing that the last action left active has to end before the final state is saved, or
        // the redone score would be compared with an unfinished one.
        View().EndTyping();
        const Files last = SaveBoth();

        // The order matters: the first pass undoes back to the opening state, and the second
        // redoes from there to the final one.
        for (const Files* wanted : {&first, &last}) {
            const bool isUndone = wanted == &first;
            // The count is read once, before the loop, because each step changes it.
            for (size_t left = isUndone ? History().UndoCount() : History().RedoCount(); left > 0; --left)
                Run(isUndone ? Undo : Redo); // They lay the bars out anew, too, from which signs get their times.
            const Files now = SaveBoth();
            EXPECT_EQ(Differences(wanted->score, now.score), "") << (isUndone ? "undone" : "redone");
            EXPECT_TRUE(now.midi == wanted->midi) << (isUndone ? "undone" : "redone");
        }
        EXPECT_EQ(History().GetFailureCount(), 0u);
        // By now the steps are redone, so the undo count covers the whole run. With 60 actions it
        // has to be at least 7; otherwise the run would pass while hardly editing anything.
        EXPECT_GT(History().UndoCount(), size_t(actions / 10));
        ActiveDocument()->OnCloseDocument();
        Settle();
    }

private:
    // Presses OK if the window has one that is enabled, and otherwise its first push button, so a
    // window without any push button must not get this reply.
    static void Agree(QWidget& window)
    {
        const auto* buttons = window.findChild<QDialogButtonBox*>();
        QAbstractButton* ok = buttons == nullptr ? nullptr : buttons->button(QDialogButtonBox::Ok);
        (ok != nullptr && ok->isEnabled() ? ok : window.findChildren<QPushButton*>().front())->click();
        // A click may be refused and leave the window open, which would hold up the run.
        if (window.isVisible())
            window.close();
    }

    // Takes the plain remainder and not a standard distribution, whose results differ between
    // libraries; the same seed thus gives the same draws everywhere. The limit must not be 0.
    int Below(size_t limit) { return int(random() % limit); }

    QPoint FindPoint(bool mayScroll) { return FindPointInScore(View(), Score(), random, mayScroll); }

    void Drag(Qt::MouseButton button)
    {
        // Drawn in a statement of its own to fix the order of the draws. The end point may not
        // scroll, since that would move the music away from under this start point.
        const QPoint from = FindPoint(true);
        DragMouse(from, FindPoint(false), button, 2);
    }

    // Of ten draws, five use a symbol's tool, two the delete tool, one copies and pastes, and two
    // run a command on what was selected.
    void Act()
    {
        static constexpr CommandId Commands[] = {Cut,
                                                 Delete,
                                                 BeamNotes,
                                                 FlipStem,
                                                 ChangeHalfBeamDirection,
                                                 SplitVoices,
                                                 VerticalAlignment,
                                                 SwapStems,
                                                 RestoreDefaultVoices,
                                                 DeleteArticulations,
                                                 ApplyAutoBeaming,
                                                 ApplyAutoSpacing,
                                                 AlignChordSymbols,
                                                 InsertSystemAbove,
                                                 InsertSystemBelow,
                                                 RemoveSystem,
                                                 RemoveStaff,
                                                 InsertOssiaAbove,
                                                 InsertOssiaBelow,
                                                 RemoveOssia,
                                                 UnifySignatures,
                                                 NormalizeVelocity40,
                                                 NormalizeTempo60,
                                                 AutoBeaming,
                                                 AutoSpacing,
                                                 HiddenSymbols};
        // One draw in three takes one of the 34 commands from PaletteNoteBreve on. The others take
        // any symbol, and the 1 added to the difference lets the last one be drawn too.
        const CommandId symbol = Below(3) == 0 ? PaletteNoteBreve + Below(34)
                                               : symbols::All.first + Below(symbols::All.last - symbols::All.first + 1);
        const int kind = Below(10);
        if (kind < 5) {
            Choose({symbol});
            // Without a tool the right button would bring up a menu instead of drawing, so the
            // left one is used then.
            const bool rightOpensMenu = PaletteManager::Instance().GetCurrentTool() == 0;
            Drag(Below(5) == 0 && !rightOpensMenu ? Qt::RightButton : Qt::LeftButton);
            if (Context().GetTyping().IsActive())
                Type("1a-2_");
        }
        else if (kind < 7) {
            Below(2) == 0 ? Choose({}, DeleteTool) : Choose({symbol}, DeleteTool);
            ClickAt(FindPoint(true));
        }
        else {
            Choose({});
            Run(SelectTool);
            Drag(Below(3) == 0 ? Qt::RightButton : Qt::LeftButton);
            if (kind == 7) {
                Run(Copy);
                Run(Below(2) == 0 ? Paste : PasteReplace);
                ClickAt(FindPoint(true));
            }
            else if (QAction& action = ActionOf(Commands[Below(std::size(Commands))]); action.isEnabled()) {
                // A command that is disabled for the present selection is passed over, so an
                // action may well change nothing; the lower bound in Play leaves room for that.
                action.trigger();
            }
        }
    }

    // Points and choices draw from this one sequence, so one draw more or less changes everything
    // that follows for a given seed.
    std::mt19937 random;
};

/// RANDOM_RUNS asks for a longer test, RANDOM_SEED for the run that it begins with.
TEST_F(RandomUserTest, AllIsUndoneAndRedoneToTheLastByte)
{
    // Gives 0 when the variable is not set or is no number.
    const int first = qEnvironmentVariableIntValue("RANDOM_SEED");
    // With neither variable set, seeds 0 and 1 run. RANDOM_SEED=7 alone runs just seed 7, and
    // adding RANDOM_RUNS=5 runs 7 to 11.
    const int runs =
        std::max(qEnvironmentVariableIntValue("RANDOM_RUNS"), qEnvironmentVariableIsSet("RANDOM_SEED") ? 1 : 2);
    // Stops after the first seed that fails, and the trace below puts its number into the message.
    for (int seed = first; seed < first + runs && !HasFailure(); ++seed) {
        SCOPED_TRACE(testing::Message() << "seed " << seed);
        Play(unsigned(seed), 60);
    }
}

} // namespace
} // namespace vx
