// Drum patterns and playing styles, as the user reaches them.

#include "App/ProgramTest.h"

#include "Framework/Document/View.h"
#include "MIDI/Events/MidiNote.h"
#include "MIDI/Midi.h"
#include "MIDI/MidiMeasure.h"
#include "MIDI/MidiPart.h"
#include "MIDI/MidiTrack.h"
#include "Score/DocumentSettings.h"
#include "Score/Operations/EditTransaction.h"
#include "Score/Part.h"
#include "Score/Score.h"
#include "Score/Staff.h"
#include "Score/System.h"
#include "Score/SystemManager.h"
#include "UI/Palettes/PaletteManager.h"

#include <QInputDialog>
#include <QListWidget>
#include <QSpinBox>
#include <QTableWidget>

namespace vx {

namespace {

using testing::ElementsAre;

// Opens a score of at least ten 4/4 bars without a drum track, and offers helpers that work the
// pattern dialog and read the resulting drum notes back from the MIDI data. The helpers count bars
// from 1.
class PerformanceTest : public ProgramTest
{
protected:
    void SetUp() override
    {
        Start();
        document = Open(MakeScore("duet.enf"));
        CSystemManager& bars = document->GetScore().GetParts().front()->GetSystemManager();
        while (bars.GetSystemCount() < 10)
            bars.InsertSystemWithUndo(document->GetTransaction(), bars.GetSystemCount(), false);
        for (const auto& bar : bars.GetSystems())
            bar->SetTimeSignatureWithUndo(document->GetTransaction(), 4, 4);
        bars.GetPart().Relayout();
        // Whatever the listing holds, the tests start without a drum track; one of them expects
        // CreateDrumTrack to be disabled in this state.
        document->GetScore().SetDrumTrack({}, nullptr);
    }

    // Without a match it returns false and leaves the selection alone, so callers also use it to
    // check that a pattern has gone.
    static bool Select(QWidget& dialog, const char* pattern)
    {
        auto& table = Find<QTableWidget>(dialog, "tableWidgetDrum");
        for (int row = 0; row < table.rowCount(); ++row) {
            if (table.item(row, 0)->text() == QLatin1String(pattern))
                return table.selectRow(row), true;
        }
        return false;
    }

    // A failed ASSERT leaves just this function; the reply that called it goes on. The button is
    // clicked directly, not through Click(), because the steps that follow need its effect at
    // once.
    static void Insert(QWidget& dialog, const char* pattern, int bar)
    {
        ASSERT_TRUE(Select(dialog, pattern)) << pattern;
        Find<QSpinBox>(dialog, "spinBoxMeasureNo").setValue(bar);
        Find<QPushButton>(dialog, "btnInsert").click();
    }

    void SetPattern(const char* pattern, int bar)
    {
        replies = {[=](QWidget& dialog) { Insert(dialog, pattern, bar), Press(QDialogButtonBox::Ok)(dialog); }};
        Run(commands::AutomaticDrumTrack);
    }

    /// Offsets and keys of the drum notes in a bar, counted from 1.
    std::vector<std::pair<int, int>> Drums(int bar) const
    {
        std::vector<std::pair<int, int>> hits;
        // GetMeasure() counts from 0, so Drums(5) reads measure 4.
        for (const CMidiNote* note :
             document->GetMidi().GetPart(0)->GetDrumTrack()->GetMeasure(bar - 1)->CollectNotes())
            hits.emplace_back(note->GetTimeOffset(), note->GetPitch());
        return hits;
    }

    // Belongs to the running program, which Start() replaces, so it must be assigned again after a
    // further Start().
    CVexmora4Doc* document = nullptr;
};

TEST_F(PerformanceTest, PatternsAndSwingAreChosenAndSaved)
{
    QStringList lines;
    replies = {[&](QWidget& dialog) {
        Insert(dialog, "Rock", 5);
        Insert(dialog, "Waltz", 8);
        Find<QSpinBox>(dialog, "spinBoxBegin").setValue(9);
        Find<QListWidget>(dialog, "listWidgetSelected").setCurrentRow(1);
        Find<QSpinBox>(dialog, "spinBoxEnd").setValue(8);
        // The rows have to be read before OK, while the dialog still exists. Waltz has moved from
        // bar 8 to 9 and Rock ends at 8, so the ranges join without a gap.
        for (int row = 0; row < 3; ++row)
            lines << Find<QListWidget>(dialog, "listWidgetSelected").item(row)->text().simplified();
        EXPECT_FALSE(Find<QPushButton>(dialog, "btnDelete").isEnabled());
        Press(QDialogButtonBox::Ok)(dialog);
    }};
    Run(commands::AutomaticDrumTrack);
    EXPECT_EQ(lines.join(QLatin1Char('|')).toStdString(), "1 - 4|5 - 8 Rock|9 - ... Waltz");
    Run(commands::Swing);
    ASSERT_TRUE(document->SaveInFormat(PathOf("drums.enf"), SaveFormat::Enf));

    Start();
    document = Open(PathOf("drums.enf"));
    EXPECT_TRUE(ActionOf(commands::Swing).isChecked());
    EXPECT_TRUE(Drums(4).empty());
    EXPECT_EQ(Drums(5), Drums(8));
    EXPECT_THAT(Drums(5), testing::IsSupersetOf({std::pair(0, 36), {60, 42}, {120, 38}, {300, 36}}));
    // The Waltz is compared in full: nothing follows its last hits at 240, although the bar is
    // 4/4.
    EXPECT_THAT(Drums(9), ElementsAre(std::pair(0, 36), std::pair(120, 38), std::pair(120, 44), std::pair(240, 38),
                                      std::pair(240, 44)));
}

TEST_F(PerformanceTest, APatternIsMadeFromTheScoresOwnDrums)
{
    EXPECT_FALSE(ActionOf(commands::CreateDrumTrack).isEnabled());
    // Bars 1 and 2 stay without drums, which the refusal of bar 1 below depends on.
    SetPattern("Blues Shuffle", 3);
    const auto generate = [](const char* name, int bar) {
        return [=](QWidget& dialog) {
            Find<QLineEdit>(dialog, "lineEditName").setText(QLatin1String(name));
            Find<QSpinBox>(dialog, "spinBoxBegMeasure").setValue(bar);
            Click("btnGenerate")(dialog);
        };
    };
    const Reply ok = Press(QDialogButtonBox::Ok);
    // Four attempts are refused with a message that the next reply confirms: no name, a name with
    // a path in it, the name of an existing pattern, and a bar without drums. The fifth succeeds,
    // so no `ok` follows it; QSpinBox cuts 99 off at the maximum of the field.
    replies = {generate("", 3),     ok, generate("../Mine", 3), ok, generate("Rock", 3), ok,
               generate("Mine", 1), ok, generate("Mine", 99)};
    Run(commands::CreateDrumTrack);
    EXPECT_EQ(messages.size(), 4);
    SetPattern("Mine", 1);
    EXPECT_EQ(Drums(1), Drums(3));

    const auto name = [](QWidget& dialog) {
        static_cast<QInputDialog&>(dialog).setTextValue(QStringLiteral("Mine 1.5"));
        static_cast<QDialog&>(dialog).accept();
    };
    // The clone gets its name in a second window. Cloning again under the same name is refused,
    // which gives the fifth message and needs the `ok`; then the dialog is back for the last
    // reply.
    replies = {[](QWidget& dialog) { Select(dialog, "Mine"), Click("btnClone")(dialog); },
               name,
               Click("btnClone"),
               name,
               ok,
               [](QWidget& dialog) {
                   Insert(dialog, "Mine 1.5", 2);
                   Select(dialog, "Mine");
                   Find<QPushButton>(dialog, "btnDelete").click();
                   EXPECT_FALSE(Select(dialog, "Mine"));
                   Press(QDialogButtonBox::Ok)(dialog);
               }};
    Run(commands::AutomaticDrumTrack);
    EXPECT_EQ(messages.size(), 5);
    EXPECT_EQ(Drums(2), Drums(3));

    CVexmora4Doc* score = ActiveDocument();
    replies = {[](QWidget& dialog) { Select(dialog, "Mine 1.5"), Click("btnModify")(dialog); }};
    Run(commands::AutomaticDrumTrack);
    ASSERT_NE(ActiveDocument(), score);
    EXPECT_NE(ActiveDocument()->GetMidi().GetPart(0)->GetTrack(1)->FindNextEvent(nullptr, status::NoteOn), nullptr);
    ActiveDocument()->OnCloseDocument();
    Settle();

    // Automatic beaming is off beforehand, so the mode can be on later only because of the pattern
    // editor, and leaving the editor must turn it off again.
    app->SetBool(app_setting::BeamsAutomatically, false);
    Palette().RestoreAutoBeaming();
    replies = {Click("btnNewPattern")};
    Run(commands::AutomaticDrumTrack);
    EXPECT_TRUE(ActiveDocument()->GetScore().GetParts().front()->GetSystemManager().GetStaff(0)->IsPercussion());
    auto& cancel = Find<QPushButton>(*app->GetActiveView()->GetWidget(), "btnCancel");
    ActiveDocument()->SetModified(true);
    // The order matters: Cancel in the question keeps the editor open for the second round, No
    // then closes it without saving.
    for (const bool isKept : {true, false}) {
        replies = {Press(isKept ? QDialogButtonBox::Cancel : QDialogButtonBox::No)};
        cancel.click();
        Settle();
        EXPECT_EQ(ActiveDocument() != score, isKept);
        // The left side keeps `cancel` from being used in the second round, when the button has
        // gone with its window.
        EXPECT_TRUE(!isKept || cancel.isVisible());
        EXPECT_EQ(Palette().HasMode(editmode::AutoBeaming), isKept) << "other scores are written as before";
    }
}

TEST_F(PerformanceTest, ADamagedPatternCanOnlyBeDeleted)
{
    CDrumData pattern("Broken");
    pattern.AddEvent({0, 0, 0, 36, 250, 100});
    ASSERT_TRUE(pattern.Save());
    // The pattern was saved whole and is now cut to 20 bytes, so it is still listed but cannot be
    // read.
    ASSERT_TRUE(QFile::resize(pattern.SourcePath(DrumSource::User).ToQString(), 20));
    replies = {[](QWidget& dialog) {
        ASSERT_TRUE(Select(dialog, "Broken"));
        EXPECT_EQ(Find<QTableWidget>(dialog, "tableWidgetDrum").selectedItems().at(1)->text(),
                  QStringLiteral("(damaged file)"));
        EXPECT_FALSE(Find<QPushButton>(dialog, "btnInsert").isEnabled());
        Find<QPushButton>(dialog, "btnDelete").click();
        EXPECT_FALSE(Select(dialog, "Broken"));
        Press(QDialogButtonBox::Cancel)(dialog);
    }};
    Run(commands::AutomaticDrumTrack);
}

} // namespace

} // namespace vx
