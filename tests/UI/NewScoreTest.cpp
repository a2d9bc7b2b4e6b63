#include "App/ProgramTest.h"
#include "MIDI/Midi.h"
#include "Score/Chunks/Signs/ClefChunk.h"
#include "Score/Layout/ScorePage.h"
#include "Score/Measure.h"
#include "Score/Part.h"
#include "Score/ProgramSettings.h"
#include "Score/Score.h"
#include "Score/Staff.h"
#include "Score/SystemManager.h"

#include <QComboBox>
#include <QSlider>
#include <QSpinBox>

namespace vx {

namespace {

class NewScore : public ProgramTest
{
protected:
    NewScore() { Start(); }

    static Reply Choose(const char* type)
    {
        return [=](QWidget& window) {
            auto& list = Find<QComboBox>(window, "systemTypeComboBox");
            ASSERT_GE(list.findText(QLatin1String(type)), 0) << type;
            list.setCurrentText(QLatin1String(type));
        };
    }

    static Reply Enter(const char* box, int value)
    {
        return [=](QWidget& window) {
            EXPECT_TRUE(Find<QSpinBox>(window, box).isEnabled()) << box;
            Find<QSpinBox>(window, box).setValue(value);
        };
    }

    CScore& Score() const { return ActiveDocument()->GetScore(); }

    /// One letter for the first clef of each staff: treble, bass or other (the organ's pedals sound an octave lower).
    static std::string ClefsOf(const CPart& part)
    {
        std::string letters;
        for (const auto& staff : part.GetSystemManager().GetStaves()) {
            char letter = '-';
            for (const auto& chunk : staff->GetMeasure(0)->GetChunks())
                if (const auto* clef = dynamic_cast<const CClefChunk*>(&*chunk); clef && letter == '-')
                    letter = clef->GetKind() == CClefChunk::Treble ? 'T'
                             : clef->GetKind() == CClefChunk::Bass ? 'B'
                                                                   : '-';
            letters += letter;
        }
        return letters;
    }

    const Reply ok = Press(QDialogButtonBox::Ok);
};

} // namespace

TEST_F(NewScore, EachKindOfTheListMakesItsStavesAndOpensAgain)
{
    const std::pair<const char*, const char*> kinds[] = {
        {"Solo / Part", "T"},     {"Piano", "TB"},  {"Vocal, Piano", "TTB"}, {"Solo, Piano", "TTB"}, {"TAB", "-"},
        {"Guitar and TAB", "T-"}, {"SA, TB", "TB"}, {"Duet", "TT"},          {"Organ", "TB-"},       {"Drum", "-"},
        {"Custom", "TB"}};
    const Reply fillIn = [](QWidget& window) {
        Find<QLineEdit>(window, "titleLineEdit").setText(QStringLiteral("Air"));
        Find<QLineEdit>(window, "partLineEdit").setText(QStringLiteral("Largo"));
        Find<QAbstractButton>(window, "composerCheckBox").setChecked(false);
    };
    for (const auto& [name, clefs] : kinds) {
        SCOPED_TRACE(name);
        replies = {Choose(name), fillIn, ok};
        Run(commands::New);
        CVexmora4Doc& made = *ActiveDocument();
        EXPECT_FALSE(made.IsModified());
        ASSERT_TRUE(made.SaveInFormat(PathOf("new.enf"), SaveFormat::Enf));
        Run(commands::Close);

        ASSERT_NE(Open(PathOf("new.enf")), nullptr);
        EXPECT_EQ(Score().title, "Air");
        EXPECT_EQ(Score().GetParts().front()->name, "Largo");
        EXPECT_TRUE(Score().GetParts().front()->showTitle);
        EXPECT_FALSE(Score().GetParts().front()->showComposer);
        EXPECT_EQ(ClefsOf(*Score().GetParts().front()), clefs);
        Run(commands::Close);
    }
}

TEST_F(NewScore, CancelLeavesNoWindowButTheChoiceIsRemembered)
{
    replies = {Choose("Custom"), Press(QDialogButtonBox::Cancel)};
    Run(commands::New);
    EXPECT_EQ(CountWindows(), 0);

    replies = {Enter("stavesPerSystemSpinBox", 3), Enter("numOfSystemsSpinBox", 5), Enter("measuresInSystemSpinBox", 4),
               ok};
    Run(commands::New);
    const CSystemManager& bars = Score().GetParts().front()->GetSystemManager();
    EXPECT_EQ(bars.GetStaffCount(), 3);
    EXPECT_EQ(bars.GetSystemCount(), 20);
    size_t lines = 0;
    for (const ScorePage* page : Score().GetPages())
        lines += page->GetLines().size();
    EXPECT_EQ(lines, 5u);
    EXPECT_EQ(ProgramSettings().GetInt(app_setting::CustomSystems), 5);
}

TEST_F(NewScore, ACustomPartTakesNothingFromTheKindChosenBefore)
{
    replies = {Choose("Duet"), ok};
    Run(commands::New);
    const Reply noDrums = [](QWidget& window) { EXPECT_EQ(Find<QComboBox>(window, "systemTypeComboBox").count(), 5); };
    replies = {noDrums, Choose("Piano"), Choose("Custom"), Enter("stavesPerSystemSpinBox", 3), ok};
    Run(commands::InsertPartAfter);
    replies = {Choose("Organ"), ok};
    Run(commands::InsertPartBefore); // the part just inserted has become the current one

    ASSERT_EQ(Score().GetParts().size(), 3u);
    EXPECT_EQ(ClefsOf(*Score().GetParts()[1]), "TB-");
    EXPECT_EQ(ClefsOf(*Score().GetParts()[2]), "TTT");

    Run(commands::Undo);
    Run(commands::Undo);
    EXPECT_EQ(Score().GetParts().size(), 1u);
    EXPECT_FALSE(ActionOf(commands::Undo).isEnabled());
    Run(commands::Redo);
    EXPECT_EQ(Score().GetParts().size(), 2u);
}

TEST_F(NewScore, TheNextOneHasTheSamePaper)
{
    const auto paper = [&] { return Score().GetParts().front()->pageSetup.GetPageFormat(0).paperKind; };
    replies = {ok};
    Run(commands::New);
    ASSERT_EQ(paper(), PageFormat::Letter);
    replies = {Click("pageSetupPushButton"),
               [](QWidget& window) { Find<QComboBox>(window, "comboBoxTypes").setCurrentIndex(0); }, ok, ok};
    Run(commands::New);
    EXPECT_EQ(paper(), PageFormat::A4);
    replies = {ok};
    Run(commands::New);
    EXPECT_EQ(paper(), PageFormat::A4);
}

TEST_F(NewScore, AnotherBaseNoteKeepsTheSpeed)
{
    const auto baseNote = [](const char* name, int expected) -> Reply {
        return [=](QWidget& window) {
            Find<QComboBox>(window, "comboBox").setCurrentText(QLatin1String(name));
            EXPECT_EQ(Find<QSpinBox>(window, "spinBox").value(), expected) << name;
            EXPECT_EQ(Find<QSlider>(window, "slider").value(), (expected + 5) / 10) << name;
        };
    };
    replies = {Click("tempoPushButton"),
               baseNote("eighth", 240),
               baseNote("quarter", 120),
               Enter("spinBox", 129),
               baseNote("dotted quarter", 86),
               ok,
               ok};
    Run(commands::New);
    EXPECT_EQ(Score().GetDefaultTempo().dots, 1);
    EXPECT_EQ(Score().GetDefaultTempo().beatsPerMinute, 86);

    replies = {baseNote("quarter", 129), [](QWidget& window) { Find<QSlider>(window, "slider").setValue(7); }, ok};
    Run(commands::DefaultTempo);
    EXPECT_EQ(Score().GetDefaultTempo().dots, 0);
    EXPECT_EQ(Score().GetDefaultTempo().beatsPerMinute, 70);
    EXPECT_NEAR(ActiveDocument()->GetMidi().TicksToMilliseconds(70 * CMidi::DefaultDivision), 60000, 10);
}

} // namespace vx
