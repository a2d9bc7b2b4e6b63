/*
 * Checks that Space and comma control playback while the score has the focus, but stay ordinary
 * keys in text fields, lists and check boxes. Keys go to the focused window, so each step first
 * moves the focus and waits until it has arrived.
 */
#include "App/ProgramTest.h"
#include "Framework/Document/View.h"
#include "MIDI/Midi.h"
#include "MIDI/Playback/MidiPlaybackSession.h"
#include "UI/Ribbon/BlueTabBar.h"

#include <QCheckBox>
#include <QListWidget>
#include <QStatusBar>

namespace vx {

class Transport : public ProgramTest
{
protected:
    Transport()
    {
        Start({MakeScore("a.enf", "rhythms.txt")});
        Focus(*app->GetActiveView()->GetWidget());
    }

    // The ASSERT needs a void function, as it cannot stand in the constructor itself. On failure
    // it leaves only this helper.
    static void Focus(QWidget& widget)
    {
        widget.activateWindow();
        widget.setFocus(Qt::PopupFocusReason);
        ASSERT_TRUE(QTest::qWaitFor([&] { return widget.hasFocus(); }, 60000));
    }

    /// Through the window, as real keys come: shortcuts see it first.
    static void Type(Qt::Key key) { QTest::keyClick(QGuiApplication::focusWindow(), key); }

    CMidi& Midi() const { return ActiveDocument()->GetMidi(); }
};

TEST_F(Transport, SpacePlaysAndPausesAndCommaRewinds)
{
    Midi().playRange.loop = true; // it must not end by itself on a busy machine
    Type(Qt::Key_Space);
    EXPECT_TRUE(Midi().IsPlaying());
    EXPECT_EQ(app->GetFrame()->GetBlueTabBar()->GetCurrentTabKind(), ribbon_page::Playback);
    Type(Qt::Key_Space);
    EXPECT_FALSE(Midi().IsPlaying());

    // Moves away from the start, so that the comma has something to rewind.
    Midi().GetPlaybackSession().Seek(CMidi::DefaultDivision);
    Type(Qt::Key_Comma);
    EXPECT_EQ(Midi().GetPlaybackSession().GetPosition(), 0);

    // Closes the score while it is playing.
    Type(Qt::Key_Space);
    Run(commands::Close);
    EXPECT_FALSE(ActionOf(commands::PlayPause).isEnabled());
}

TEST_F(Transport, FieldsListsAndButtonsKeepThoseKeysForThemselves)
{
    QLineEdit& search = *app->GetFrame()->statusBar()->findChild<QLineEdit*>();
    Focus(search);
    Type(Qt::Key_Comma);
    Type(Qt::Key_Space);
    EXPECT_EQ(search.text(), QStringLiteral(", "));

    QDialog palette(app->GetFrame());
    QCheckBox box(&palette);
    QListWidget list(&palette);
    list.addItem(QStringLiteral("Flute"));
    // Setting a state gives the entry its check box, which Space toggles in the current row.
    list.item(0)->setCheckState(Qt::Unchecked);
    list.setCurrentRow(0);
    palette.show();
    Focus(list);
    Type(Qt::Key_Space);
    EXPECT_EQ(list.item(0)->checkState(), Qt::Checked);
    Focus(box);
    Type(Qt::Key_Space);
    EXPECT_TRUE(box.isChecked());
    EXPECT_FALSE(Midi().IsPlaying());
    WaitForClearButton(search);
}

} // namespace vx
