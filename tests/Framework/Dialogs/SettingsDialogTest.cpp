/*
 * Drives a settings dialog through its real widgets and checks which values survive it. The
 * constructor of Settings declares pages, values and controls, and ShowPropertiesDialog turns them
 * into a window. Run opens that window modally, hands it to the test's function and then clicks a
 * button, so the lines after Run see the accepted or discarded result. Accepted values also go to
 * the application's profile and outlive the object, so tests that change them delete the
 * "Settings" section at their end.
 */
#include "Framework/Controls/StaticColor.h"
#include "Framework/Core/FrameworkState.h"
#include "Framework/Dialogs/Dialog.h"
#include "Framework/IO/PropertiesOwner.h"
#include "Framework/ModalWindows.h"
#include "Framework/Threads/WinApp.h"

#include <QCheckBox>
#include <QColorDialog>
#include <QComboBox>
#include <QDialogButtonBox>
#include <QDoubleSpinBox>
#include <QLineEdit>
#include <QListWidget>
#include <QPushButton>
#include <QRadioButton>
#include <QScrollArea>
#include <QScrollBar>
#include <QSlider>
#include <QStackedWidget>
#include <QTest>
#include <QWheelEvent>

#include <gtest/gtest.h>

namespace {

using namespace vx;

// Each number is the key of a value and also the item id of the control bound to it. Some values
// take further ids: the radio buttons of SaveRule sit at 112 and 112 + 3 = 115, so Minutes can
// start at 116 without a clash.
enum Setting : uint32_t
{
    KeepConsole = 83,
    Units = 48,
    Length = 49,
    SaveRule = 112,
    Minutes = 116,
    FontName = 8213,
    MissingFontName = 8214,
    ErrorColor = 1553,
    Swing = 8324,
    Hidden = 8366
};

// Pages are ordered by the calls to AddPage, not by these numbers: Interface is page 0 although
// its number is the higher one.
enum Text : uint32_t
{
    Interface = 50002,
    Colours = 50001,
    KeepConsoleCaption = 64219,
    Every = 50022,
    Never = 50026,
    Inches = 52000,
    Centimetres = 52001,
    Change = 52004
};

/// As the window system reports a turn towards the user: what the widget ignores goes on to its parents.
void TurnWheel(QWidget& widget)
{
    QWheelEvent turn(widget.rect().center(), widget.mapToGlobal(widget.rect().center()), {}, {0, -120}, Qt::NoButton,
                     Qt::NoModifier, Qt::NoScrollPhase, false);
    // QApplication hands an ignored wheel event on to the parents when it is spontaneous;
    // otherwise it would end at the widget itself.
    QSpontaneKeyEvent::setSpontaneous(&turn);
    // Calls notify directly because sendEvent would clear the spontaneous mark again.
    QCoreApplication::instance()->notify(&widget, &turn);
}

/// Declared as the program's own are.
class Settings : public IPropertiesOwner
{
public:
    // The order of the calls is the layout and the binding: a control belongs to the value
    // declared last before it. Moving a Declare call past its control would bind that control to
    // another value.
    explicit Settings(bool persists = true)
    {
        CreatePageMap(persists);
        SetDialogTitle("Größen");
        AddPage(Interface);
        AddGroupWithTitle("Playback");
        DeclareBool(KeepConsole, persists, false);
        AddCheckBox(KeepConsoleCaption);
        // Has no control, since the next value is declared at once. It shows that restoring the
        // defaults also reaches values the user cannot see.
        DeclareBool(Hidden, persists, false);
        DeclareInt(Units, persists, 0);
        AddStaticWithText("Page units");
        AddComboBox({Inches, Centimetres});
        DeclareDouble(Length, persists, 4.3);
        AddLine(440);
        NewRow();
        AddStaticWithText("Length of this line");
        AddEdit(0, 100);
        AddGroupWithTitle("Save rule");
        DeclareInt(SaveRule, persists, 0);
        AddRadioButton(Every, 0);
        // The second argument is the value stored when this button is chosen, so the choice is 0
        // or 3 and not the position in the group.
        AddRadioButton(Never, 3);
        DeclareInt(Minutes, persists, 5);
        ContinueRow(0);
        AddEdit(1, 100);
        AddStaticWithText("mins");
        AddPage(Colours);
        // Red is in the lowest byte: 0xCCFFFF is red 255, green 255, blue 204, a light yellow.
        DeclareDword(ErrorColor, persists, 0xCCFFFF);
        AddStaticWithText("Error");
        AddButton(Change);
        AddColorPatch();
        DeclareString(FontName, persists, "Times New Roman");
        AddStaticWithText("Font name:");
        AddComboBoxWithTexts({"Arial", "Times New Roman"});
        // Deliberately missing from the texts offered below, to see what the box does with a value
        // it does not list.
        DeclareString(MissingFontName, persists, "Elsewhere Sans");
        AddStaticWithText("Other font:");
        AddComboBoxWithTexts({"Arial", "Times New Roman"});
        DeclareInt(Swing, persists, 5);
        AddStaticWithText("Start time:");
        AddSlider(1, 50, "%d%%");
    }
};

class SettingsDialog : public testing::Test
{
protected:
    SettingsDialog() : application("Settings Dialog Test", argumentCount, arguments) {}

    // The setter is static and works before an application exists, so the name is in place when
    // the first fixture constructs one.
    static void SetUpTestSuite() { QCoreApplication::setOrganizationName(QStringLiteral("Vexmora")); }

    /// Opens the dialog, lets the user act in it, and presses the button.
    int Run(QDialogButtonBox::StandardButton button, const std::function<void(CWnd& dialog)>& act)
    {
        // Must exist before the dialog opens, because ShowPropertiesDialog returns only after the
        // dialog has closed. The click follows act and is what ends the dialog.
        const WhenModal user([&](QWidget& window) {
            act(*CWnd::FromWidget(&window));
            window.findChild<QDialogButtonBox*>()->button(button)->click();
        });
        return settings.ShowPropertiesDialog(false);
    }

    // The id must belong to a control of exactly this kind: for another class the cast gives null,
    // and the reference would be invalid.
    template <class Widget>
    static Widget& Find(CWnd& dialog, int id)
    {
        return *qobject_cast<Widget*>(dialog.GetDialogItemWidget(id));
    }

    // Members are constructed in this order: the arguments before the application that takes them,
    // and the application before the settings, which are also destroyed before it.
    int argumentCount = 1;
    char name[5] = "test";
    char* arguments[2] = {name, nullptr};
    CWinApp application;
    Settings settings;
};

TEST_F(SettingsDialog, WhatIsChangedThereIsStillChangedAfterARestart)
{
    const int answer = Run(QDialogButtonBox::Ok, [](CWnd& dialog) {
        EXPECT_EQ(dialog.GetText(), "Größen");
        Find<QCheckBox>(dialog, KeepConsole).click();
        Find<QComboBox>(dialog, Units).setCurrentIndex(1);
        auto& length = Find<QDoubleSpinBox>(dialog, Length);
        // Selecting everything makes the typed text replace the 4.3 instead of being inserted into
        // it.
        length.selectAll();
        QTest::keyClicks(&length, QStringLiteral("3,75"));
        EXPECT_TRUE(Find<QRadioButton>(dialog, SaveRule).isChecked());
        // The button is found by its value, 3, although it is the second of the group.
        Find<QRadioButton>(dialog, SaveRule + 3).click();
        Find<QComboBox>(dialog, FontName).setCurrentIndex(0);
        Find<QSlider>(dialog, Swing).setValue(20);
    });
    EXPECT_EQ(answer, answer::Ok);

    // Constructed after OK, this object stands for the restarted program: it can know the new
    // values only from the profile, while settings shows that the live object has them too.
    const Settings next;
    for (const Settings* each : {&std::as_const(settings), &next}) {
        EXPECT_TRUE(each->GetPageBool(KeepConsole));
        EXPECT_EQ(each->GetPageInt(Units), 1);
        EXPECT_EQ(each->GetPageDouble(Length), 3.75);
        EXPECT_EQ(each->GetPageInt(SaveRule), 3);
        EXPECT_EQ(each->GetPageInt(Minutes), 5);
        // These boxes store the chosen text, whereas Units above stores the index.
        EXPECT_EQ(each->GetPageString(FontName), "Arial");
        EXPECT_EQ(each->GetPageInt(Swing), 20);
    }
    settings.RestoreDefaults();
    application.DeleteProfileSection("Settings");
}

TEST_F(SettingsDialog, AFontThatIsNotInstalledStaysAnEntry)
{
    Run(QDialogButtonBox::Ok, [](CWnd& dialog) {
        const auto& names = Find<QComboBox>(dialog, MissingFontName);
        EXPECT_EQ(names.currentText().toStdString(), "Elsewhere Sans");
        // The two texts offered and the stored one. Without the third entry, pressing OK on an
        // untouched box would lose the font name.
        EXPECT_EQ(names.count(), 3);
    });
    EXPECT_EQ(settings.GetPageString(MissingFontName), "Elsewhere Sans");
    application.DeleteProfileSection("Settings");
}

TEST_F(SettingsDialog, TheWheelScrollsThePageAndLeavesItsFields)
{
    Run(QDialogButtonBox::Cancel, [](CWnd& dialog) {
        auto& minutes = Find<QSpinBox>(dialog, Minutes);
        // The spin box lies in a group and the group in the page. From the page it is two more
        // steps, over the viewport, to the scroll area.
        QWidget* page = minutes.parentWidget()->parentWidget();
        const QScrollBar& bar = *static_cast<QScrollArea*>(page->parentWidget()->parentWidget())->verticalScrollBar();
        // Makes the page taller than its window. The bar gets its new range when the pending
        // layout events are processed, hence the call that follows.
        page->setMinimumHeight(3000);
        QCoreApplication::processEvents();
        ASSERT_GT(bar.maximum(), 0);
        // None of these has the focus, so a turn over a field has to scroll the page and leave the
        // field's value alone.
        for (QWidget* below : std::initializer_list<QWidget*>{page, &minutes, &Find<QComboBox>(dialog, Units)}) {
            const int before = bar.value();
            TurnWheel(*below);
            EXPECT_GT(bar.value(), before);
        }
        EXPECT_EQ(minutes.value(), 5);
        EXPECT_EQ(Find<QComboBox>(dialog, Units).currentIndex(), 0);

        // A widget gets the keyboard focus only in the active window. With the focus the spin box
        // takes the wheel itself, and one notch down makes 5 into 4.
        QApplication::setActiveWindow(dialog.GetWidget());
        minutes.setFocus();
        TurnWheel(minutes);
        EXPECT_EQ(minutes.value(), 4);
    });
}

TEST_F(SettingsDialog, CancelLeavesEverythingAsItWas)
{
    const int answer = Run(QDialogButtonBox::Cancel, [](CWnd& dialog) {
        Find<QCheckBox>(dialog, KeepConsole).click();
        Find<QComboBox>(dialog, Units).setCurrentIndex(1);
    });
    EXPECT_EQ(answer, answer::Cancel);
    EXPECT_FALSE(settings.GetPageBool(KeepConsole));
    // Opens the same object again: the controls must be filled from the kept values, not from what
    // was clicked before Cancel.
    Run(QDialogButtonBox::Ok, [](CWnd& dialog) { EXPECT_FALSE(Find<QCheckBox>(dialog, KeepConsole).isChecked()); });
    EXPECT_EQ(settings.GetPageInt(Units), 0);
}

TEST_F(SettingsDialog, TheDefaultsComeBackAndAreTakenWithOk)
{
    settings.SetPageInt(Minutes, 70);
    settings.SetPageBool(Hidden, true);
    const auto restore = [](CWnd& dialog) {
        EXPECT_EQ(Find<QSpinBox>(dialog, Minutes).value(), 70);
        dialog.GetWidget()->findChild<QDialogButtonBox*>()->button(QDialogButtonBox::RestoreDefaults)->click();
        EXPECT_EQ(Find<QSpinBox>(dialog, Minutes).value(), 5);
    };
    // The button changes what the dialog shows, 70 to 5, but the values follow only with OK; after
    // Cancel, 70 is still there.
    Run(QDialogButtonBox::Cancel, restore);
    EXPECT_EQ(settings.GetPageInt(Minutes), 70);
    Run(QDialogButtonBox::Ok, restore);
    EXPECT_EQ(settings.GetPageInt(Minutes), 5);
    EXPECT_FALSE(settings.GetPageBool(Hidden));

    // A document's defaults are what the program has now
    settings.SetPageInt(Minutes, 33);
    // Its own declaration says 5 for Minutes, yet restoring gives 33, the value just set in the
    // persisting object.
    Settings document(false);
    const WhenModal user([](QWidget& window) {
        auto* box = window.findChild<QDialogButtonBox*>();
        box->button(QDialogButtonBox::RestoreDefaults)->click();
        box->button(QDialogButtonBox::Ok)->click();
    });
    document.ShowPropertiesDialog(true);
    EXPECT_EQ(document.GetPageInt(Minutes), 33);
    application.DeleteProfileSection("Settings");
}

TEST_F(SettingsDialog, AColourIsChosenInItsOwnDialog)
{
    Run(QDialogButtonBox::Ok, [](CWnd& dialog) {
        // The patch has the id of its button plus 0x4000, and its colour is the window colour of
        // its palette.
        const auto shown = [&] { return Find<QWidget>(dialog, ErrorColor + 0x4000).palette().color(QPalette::Window); };
        EXPECT_EQ(shown(), QColor(255, 255, 204));
        // A second modal window inside the first: the click below returns after the colour dialog
        // is accepted, so this helper must be set up before it.
        const WhenModal user([](QWidget& window) {
            auto& colors = dynamic_cast<QColorDialog&>(window);
            colors.setCurrentColor(Qt::red);
            colors.accept();
        });
        Find<QPushButton>(dialog, ErrorColor).click();
        EXPECT_EQ(shown(), QColor(Qt::red));
    });
    // Red alone, in the lowest byte.
    EXPECT_EQ(settings.GetPageDword(ErrorColor), 0xFFu);
    application.DeleteProfileSection("Settings");
}

TEST_F(SettingsDialog, OpensAtThePageThatIsAskedFor)
{
    const WhenModal user([](QWidget& window) {
        EXPECT_EQ(window.findChild<QListWidget*>()->currentRow(), 1);
        EXPECT_EQ(window.findChild<QStackedWidget*>()->currentIndex(), 1);
        window.close();
    });
    // The page is asked for by the number of its title; Colours was added second, hence row and
    // index 1.
    settings.ShowPropertiesDialog(false, Colours);
}

} // namespace
