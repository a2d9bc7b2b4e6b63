/*
 * Works the preference dialogs of the program and of a document through their widgets, and
 * compares what the controls show with what the owner's property map holds. Both sides become
 * texts keyed by the id of the setting, so that a check box, a slider and a colour compare alike.
 * Replies have to be queued before the command runs, since they act inside the dialog that it
 * opens. ChangeEverything makes the rounds of OK and Cancel; other tests look at repainting, the
 * Tab order and the captions.
 */
#include "App/LanguageManager.h"
#include "App/ProgramTest.h"
#include "Framework/Controls/StaticColor.h"
#include "Framework/FormCheck.h"
#include "Framework/IO/PropertyMap.h"
#include "Score/DocumentSettings.h"
#include "Score/Drawing/ScoreColours.h"
#include "Score/ProgramSettings.h"
#include "UI/ScoreView/Vexmora4View.h"

#include <QCheckBox>
#include <QColorDialog>
#include <QComboBox>
#include <QKeyEvent>
#include <QListWidget>
#include <QRadioButton>
#include <QSlider>
#include <QSpinBox>

#include <cmath>
#include <map>

namespace vx {

namespace {

using Kind = PropertyControl::Kind;

/// What the settings with a control hold, as texts.
using Values = std::map<uint32_t, std::string>;

// Numbers are taken times 100 and rounded, so that the type doesn't matter: 3 and 3.0 are both
// "300", true is "100" and 1.25 is "125". What is neither a number nor a CString gives an empty
// text.
std::string TextOf(const PropertyValue& value)
{
    return std::visit(
        [](const auto& held) {
            using Type = std::decay_t<decltype(held)>;
            if constexpr (std::is_arithmetic_v<Type>)
                return std::to_string(std::lround(held * 100.0));
            else if constexpr (std::is_same_v<Type, CString>)
                return held.ToStdString();
            else
                return std::string();
        },
        value);
}

/// Owners keep their map to themselves and the dialog.
struct Insider : IPropertiesOwner
{
    // The access check wants the member named through the derived class, but the pointer has the
    // type of the base, so it works on an owner that is no Insider.
    static const PropertyMap& PageMapOf(const IPropertiesOwner& owner) { return *(owner.*&Insider::GetPageMap)(); }
};

std::vector<PropertyControl> EditingControls(const IPropertiesOwner& owner)
{
    std::vector<PropertyControl> controls;
    for (const PropertyPage& page : Insider::PageMapOf(owner).pages)
        for (const PropertyGroup& group : page.groups)
            for (const auto& row : group.rows)
                std::copy_if(row.begin(), row.end(), std::back_inserter(controls), [](const PropertyControl& control) {
                    // Null is ruled out first, as the other conditions read the item. A command
                    // holds no value to compare, and a colour is worked through its button.
                    return control.item != nullptr && control.item->type != PropertyType::Command &&
                           control.kind != Kind::ColorPatch;
                });
    return controls;
}

// The result has the same keys as the given map, so a comparison of the two can differ only in
// values. The owner has to know every id, as what Find returns is used at once.
Values ValuesOf(const IPropertiesOwner& owner, const Values& which)
{
    Values values;
    for (const auto& [id, value] : which)
        values[id] = TextOf(Insider::PageMapOf(owner).Find(id)->value);
    return values;
}

class Preferences : public ProgramTest
{
protected:
    template <class Widget>
    static Widget* ControlOf(QWidget& window, uint32_t id)
    {
        for (Widget* widget : window.findChildren<Widget*>())
            if (const auto control = ReadControlId(widget); control && uint32_t(control->id) == id)
                return widget;
        return nullptr;
    }

    /// Returns what the control shows, and then works it as a user would, if he is to.
    static std::string Use(QWidget& window, const PropertyControl& control, bool change)
    {
        const uint32_t id = control.item->id;
        // Goes one up, or one down where that would pass the maximum: with a maximum of 100, 99
        // becomes 100 and 100 becomes 99. The text is that from before the step.
        const auto step = [&](auto* box) {
            const std::string shown = TextOf(double(box->value()));
            if (change)
                box->setValue(box->value() + (box->value() + 1 <= box->maximum() ? 1 : -1));
            return shown;
        };
        if (control.kind == Kind::CheckBox) {
            auto* box = ControlOf<QCheckBox>(window, id);
            const std::string shown = TextOf(box->isChecked());
            if (change)
                box->click();
            return shown;
        }
        if (control.kind == Kind::RadioButton) {
            // The setting has the id of the first button, and the others count on from it. If the
            // third is checked, the search starts at 1 and stops at 2, the text is "200" and the
            // click goes to the first; if the first is checked, it goes to the second. One has to
            // be checked, as the search has no other end.
            const int checked = ControlOf<QRadioButton>(window, id)->isChecked() ? 0 : 1;
            int index = checked;
            while (!ControlOf<QRadioButton>(window, id + index)->isChecked())
                ++index;
            if (change)
                ControlOf<QRadioButton>(window, id + 1 - checked)->click();
            return TextOf(index);
        }
        if (control.kind == Kind::ComboBox) {
            auto* box = ControlOf<QComboBox>(window, id);
            // A text setting is compared by the words of the entry, any other by its index. The
            // change wraps from the last entry to the first.
            const bool ofTexts = control.item->type == PropertyType::String;
            const std::string shown = ofTexts ? box->currentText().toStdString() : TextOf(box->currentIndex());
            if (change)
                box->setCurrentIndex((box->currentIndex() + 1) % box->count());
            return shown;
        }
        if (control.kind == Kind::Button)
            return UseColour(window, id, change);
        if (control.kind == Kind::Slider)
            return step(ControlOf<QSlider>(window, id));
        if (control.item->type == PropertyType::Double)
            return step(ControlOf<QDoubleSpinBox>(window, id));
        return step(ControlOf<QSpinBox>(window, id));
    }

    static std::string UseColour(QWidget& window, uint32_t id, bool change)
    {
        // The colour is read from a widget of its own, whose id is the button's plus 0x4000.
        const ColorRef shown =
            ColorRefFromQColor(ControlOf<VXQtStaticColor>(window, id + 0x4000)->palette().window().color());
        if (change)
            ChooseColour(window, id, QColor(1, 2, 3));
        return TextOf(uint32_t(shown));
    }

    static void ChooseColour(QWidget& window, uint32_t id, QColor colour)
    {
        // Queued before the click, because it has to fire in the event loop of the modal dialog
        // that the click opens.
        QTimer::singleShot(0, [=] {
            auto* dialog = qobject_cast<QColorDialog*>(QApplication::activeModalWidget());
            dialog->setCurrentColor(colour);
            dialog->accept();
        });
        ControlOf<QPushButton>(window, id)->click();
    }

    // A setting with several controls is used once, through the first: a second use would change
    // it again and replace the text from before.
    static Values UseAll(QWidget& window, const IPropertiesOwner& owner, bool change)
    {
        Values shown;
        for (const PropertyControl& control : EditingControls(owner))
            if (shown.count(control.item->id) == 0)
                shown[control.item->id] = Use(window, control, change);
        return shown;
    }

    /// Goes through a mere OK, Cancel and a change of every control. Returns the values from before and after.
    std::pair<Values, Values> ChangeEverything(CommandId command, const IPropertiesOwner& owner)
    {
        Values before;
        Values after;
        const auto visit = [&](bool change, QDialogButtonBox::StandardButton button) {
            replies = {[&](QWidget& window) {
                before = UseAll(window, owner, change);
                // If the controls were changed, they show new values by now while the owner must
                // still hold the old ones, so this also checks that nothing is stored before OK.
                EXPECT_EQ(before, ValuesOf(owner, before)) << "each control shows its setting";
                after = UseAll(window, owner, false);
                Press(button)(window);
            }};
            Run(command);
        };
        // The first two rounds must leave the settings alone, so that the last one starts from the
        // original values and they can be returned as those from before.
        visit(false, QDialogButtonBox::Ok);
        EXPECT_EQ(ValuesOf(owner, before), before) << "after a mere OK";
        visit(true, QDialogButtonBox::Cancel);
        EXPECT_EQ(ValuesOf(owner, before), before) << "after Cancel";
        visit(true, QDialogButtonBox::Ok);
        EXPECT_EQ(ValuesOf(owner, after), after);
        for (const auto& [id, value] : before)
            EXPECT_NE(after[id], value) << "setting " << id;
        return {before, after};
    }

    // The replies are used in turn: the second accepts what the first has put into the controls.
    void RestoreDefaults(CommandId command)
    {
        replies = {Press(QDialogButtonBox::RestoreDefaults), Press(QDialogButtonBox::Ok)};
        Run(command);
    }
};

TEST_F(Preferences, EveryControlOfTheProgramHoldsAfterARestart)
{
    Start();
    app->SetPageBool(app_setting::ShowTaskWindow, true); // its default, and so it is off for the next start
    auto [before, after] = ChangeEverything(commands::ProgramPreferences, *app);
    Start();
    EXPECT_EQ(ValuesOf(*app, after), after);

    RestoreDefaults(commands::ProgramPreferences);
    before.erase(app_setting::LanguageChoice); // its default is the language that the program speaks
    EXPECT_THAT(ValuesOf(*app, before), testing::ContainerEq(before));
}

TEST_F(Preferences, EveryControlOfADocumentTravelsWithIt)
{
    Start({MakeScore("a.enf")});
    const auto [before, after] = ChangeEverything(commands::DocumentPreferences, *ActiveDocument());
    Run(commands::Save);
    Start({PathOf("a.enf")});
    EXPECT_EQ(ValuesOf(*ActiveDocument(), after), after);
    EXPECT_EQ(TextOf(app->GetPageInt(setting::FirstBarNumber)), before.at(setting::FirstBarNumber));

    // Only the program gets the 77. Restoring must bring it into the document, while ChordScale,
    // which was changed in the document alone, goes back to its old value.
    app->SetPageInt(setting::FirstBarNumber, 77);
    RestoreDefaults(commands::DocumentPreferences);
    EXPECT_EQ(ActiveDocument()->GetPageInt(setting::FirstBarNumber), 77) << "the program's values are its defaults";
    EXPECT_EQ(TextOf(ActiveDocument()->GetPageInt(setting::ChordScale)), before.at(setting::ChordScale));
}

TEST_F(Preferences, TheOpenScoreShowsThemAtOk)
{
    Start({MakeScore("a.enf", "elements.txt")});
    const auto look = [&] { return ActiveDocument()->FindMainScoreView()->GetWidget()->grab().toImage(); };
    QImage shown = look();
    // Each picture is compared with the one after the last change, so the second command can't
    // pass thanks to the first.
    const auto expectNewLooks = [&](CommandId command, const Reply& change) {
        replies = {change, Press(QDialogButtonBox::Ok)};
        Run(command);
        EXPECT_FALSE(look() == shown);
        shown = look();
    };
    expectNewLooks(commands::DocumentPreferences,
                   [](QWidget& window) { ControlOf<QSpinBox>(window, setting::ChordScale)->setValue(150); });
    expectNewLooks(commands::ProgramPreferences, [](QWidget& window) {
        ChooseColour(window, ScoreColourSettings[size_t(ScoreColour::Paper)].id, Qt::yellow);
    });
}

TEST_F(Preferences, TabLeadsThroughThePageToTheButtons)
{
    const auto checkTab = [](QWidget& window) {
        auto& pages = Find<QListWidget>(window, "pageList");
        pages.setFocus();
        std::vector<QWidget*> visited;
        // Ends when the focus is back at the list, or after 100 steps if it is caught somewhere
        // else.
        do {
            QKeyEvent tab(QEvent::KeyPress, Qt::Key_Tab, Qt::NoModifier);
            QApplication::sendEvent(window.focusWidget(), &tab);
            visited.push_back(window.focusWidget());
        } while (visited.back() != &pages && visited.size() < 100);
        EXPECT_EQ(visited.back(), &pages);
        const auto* box = window.findChild<QDialogButtonBox*>();
        const auto isButton = [=](const QWidget* widget) { return widget->parentWidget() == box; };
        EXPECT_EQ(std::count_if(visited.begin(), visited.end(), isButton), box->buttons().size());
        // Index 0 is the first stop after the list, so more than 5 means at least six stops before
        // the first button.
        EXPECT_GT(std::find_if(visited.begin(), visited.end(), isButton) - visited.begin(), 5)
            << "the page comes first";
    };
    Start({MakeScore("a.enf")});
    for (const CommandId command : {commands::ProgramPreferences, commands::DocumentPreferences}) {
        replies = {checkTab, Press(QDialogButtonBox::Cancel)};
        Run(command);
    }
}

TEST_F(Preferences, NoPageCutsACaptionLacksANameOrUsesAnIdTwice)
{
    const auto checkPages = [](QWidget& window) {
        std::map<int, int> uses;
        for (const QWidget* widget : window.findChildren<QWidget*>())
            if (const auto control = ReadControlId(widget)) {
                EXPECT_EQ(++uses[control->id], 1) << "control " << control->id;
            }
        auto& pages = Find<QListWidget>(window, "pageList");
        for (int page = 0; page < pages.count(); ++page) {
            pages.setCurrentRow(page);
            for (QWidget* widget : window.findChildren<QWidget*>())
                EXPECT_FALSE(IsCut(*widget) || LacksName(*widget))
                    << widget->objectName().toStdString() << " on " << pages.currentItem()->text().toStdString();
        }
        Press(QDialogButtonBox::Cancel)(window);
    };
    Start();
    for (const UiLanguage language : {UiLanguage::English, UiLanguage::German}) {
        // The switch comes before the start, so that the windows are built after it.
        LanguageManager::SetUiLanguage(language);
        Start({MakeScore("a.enf")});
        replies = {checkPages, checkPages};
        Run(commands::ProgramPreferences);
        Run(commands::DocumentPreferences);
    }
}

} // namespace

} // namespace vx
