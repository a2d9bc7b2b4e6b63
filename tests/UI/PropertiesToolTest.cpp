/*
 * Drives the properties dialogs as a user would: a test clicks a symbol or runs a staff command,
 * queued replies fill in and close the windows that open, and then the score, its MIDI or its
 * stored bytes are checked. Most tests go through Change, which plays the same entries twice,
 * first with Cancel and then with OK, and afterwards sends the score through saving and loading.
 * Replies must be queued before the click or command that opens the window, and must be used up
 * when it returns. Template files on disk outlive a score, so the fixture deletes them before and
 * after each test.
 */
#include "App/FullDisk.h"
#include "Framework/IO/EnfInStream.h"
#include "Framework/IO/Folders.h"
#include "MIDI/Events/MidiMetaEvents.h"
#include "MIDI/Events/MidiNote.h"
#include "MIDI/Midi.h"
#include "MIDI/MidiMeasure.h"
#include "MIDI/MidiPart.h"
#include "MIDI/MidiTrack.h"
#include "Resources/Commands.h"
#include "Score/Chunks/Midi/MidiChunk.h"
#include "Score/Chunks/Notes/ArpeggioChunk.h"
#include "Score/Chunks/Notes/StemArticulations.h"
#include "Score/Chunks/Signs/DynaSymbolChunk.h"
#include "Score/Chunks/Signs/ExpressionChunk.h"
#include "Score/Chunks/Signs/GuitarChordChunk.h"
#include "Score/Chunks/Signs/KeySignatureChunk.h"
#include "Score/Chunks/Signs/TempoMarkChunk.h"
#include "Score/Chunks/Signs/TempoSymbolChunk.h"
#include "Score/Chunks/Signs/TextChunk.h"
#include "Score/Chunks/Signs/TimeSignatureChunk.h"
#include "Score/Chunks/Spanners/AccelerandoChunkData.h"
#include "Score/Chunks/Spanners/LongChunk.h"
#include "Score/Chunks/Spanners/RelativeDynamicChunkData.h"
#include "Score/Chunks/Spanners/SlurChunkData.h"
#include "Score/Chunks/Spanners/TrillChunkData.h"
#include "Score/Chunks/Spanners/TupletChunkData.h"
#include "Score/DocumentSettings.h"
#include "Score/Files/EnfReadContext.h"
#include "Score/Layout/NoteExtents.h"
#include "Score/Layout/StaffSign.h"
#include "UI/Dialogs/Staves/DrumSetDlg.h"
#include "UI/Dialogs/Staves/TabTemplates.h"
#include "UI/Dialogs/Symbols/ExpressionDlg.h"
#include "UI/EditingTest.h"

#include <QComboBox>
#include <QDir>
#include <QLabel>
#include <QSlider>
#include <QSpinBox>
#include <QTabWidget>

#include <random>

namespace vx {

namespace {

using namespace commands;
using testing::ElementsAre;

// Places are written as {staff, bar, beat}, all counted from 0. Heights are in steps, two to a
// staff space, with 0 on the bottom line and 8 on the top line of five.
class PropertiesToolTest : public EditingTest
{
protected:
    /// Controls by their names, with a value, an index, a tick or a text for each. A button is pressed.
    using Entries = std::vector<std::pair<const char*, QVariant>>;

    // The setting goes to the active document, so the base class has to set up first. TearDown is
    // called here only for its deletion of template files, since a run that was broken off may
    // have left some. One test calls SetUp a second time to stand for a restart.
    void SetUp() override
    {
        EditingTest::SetUp();
        ActiveDocument()->SetPageBool(setting::SuggestTuplets, false);
        TearDown();
    }
    // The last star of the pattern also takes in names with something after .dat, such as the
    // copies ending in .damaged.
    void TearDown() override
    {
        QDir folder(AppDataFilePath().ToQString());
        for (const QString& name : folder.entryList({QStringLiteral("*_templates.dat*")}))
            folder.remove(name);
    }

    // The entries are copied into the reply, because it runs long after this call has returned.
    // They are applied in the order given, so a tab or a radio button must come before the
    // controls that depend on it. The window stays open; a later reply has to close it.
    static Reply Enter(const Entries& entries)
    {
        return [=](QWidget& window) {
            for (const auto& [name, value] : entries) {
                // Each control is looked up only when its turn comes, so the effects of the
                // earlier entries are already there. An entry for a control on a hidden tab or a
                // disabled one fails here instead of being set unnoticed.
                QWidget& control = Find<QWidget>(window, name);
                EXPECT_TRUE(control.isEnabled() && control.isVisible()) << name;
                const bool isText = value.type() == QVariant::String;
                // A checkable button is clicked only if its state differs from the wanted one, so
                // {"check1", true} leaves a ticked box alone. A plain button is clicked whatever
                // the value is, which is why {} will do for it.
                if (auto* button = qobject_cast<QAbstractButton*>(&control))
                    !button->isCheckable() || button->isChecked() != value.toBool() ? button->click() : void();
                else if (control.inherits("QComboBox") || control.inherits("QTabWidget"))
                    control.setProperty(isText ? "currentText" : "currentIndex", value);
                else
                    control.setProperty(isText ? "text" : "value", value);
            }
        };
    }
    static QString Text(const char* text) { return QString::fromUtf8(text); }
    static QString Label(QWidget& window, const char* name) { return Find<QLabel>(window, name).text(); }
    static Reply Ok() { return Press(QDialogButtonBox::Ok); }

    /// First it is tried with Cancel, which must change nothing.
    void Change(const CChunk& symbol, const Entries& entries)
    {
        // All stored bytes are compared, so a preview or a change to other symbols that survives
        // Cancel is found too. The entries are played twice from the same state and must therefore
        // give the same result each time.
        const std::vector<uint8_t> before = Stored();
        Open(symbol, {Enter(entries), Press(QDialogButtonBox::Cancel)});
        EXPECT_EQ(Stored(), before);
        Open(symbol, {Enter(entries), Ok()});
        CheckSavedAndLoaded();
    }
    void Open(const CChunk& symbol, std::deque<Reply> userDoes) { OpenAt(PointOf(symbol), std::move(userDoes)); }
    // The windows run inside ClickAt, so the replies have to be in place before it. Several
    // replies may serve one window, as only pressing a button such as OK or Cancel closes it. One
    // left over means that a window did not open or closed too early.
    void OpenAt(QPoint point, std::deque<Reply> userDoes)
    {
        Choose({}, PropertiesTool);
        replies = std::move(userDoes);
        ClickAt(point);
        EXPECT_TRUE(replies.empty());
    }
    // A spanner is clicked through the first of its pieces, which is asked for again before the
    // second pass rather than kept over the first.
    void Change(const CLongChunkData& spanner, const Entries& entries)
    {
        const std::vector<uint8_t> before = Stored();
        Open(*spanner.GetFirstPiece(), {Enter(entries), Press(QDialogButtonBox::Cancel)});
        EXPECT_EQ(Stored(), before);
        Open(*spanner.GetFirstPiece(), {Enter(entries), Ok()});
        CheckSavedAndLoaded();
    }

    // Compares two files: the score as stored now, and the same file loaded into a new document,
    // laid out and written again. Anything that is not saved, or not read back, makes them differ.
    // The comparison needs python3 on the path; if it cannot be started, the result is not 0 and
    // the check fails as well.
    void CheckSavedAndLoaded() const
    {
        const QByteArray saved = AsFile(Stored());
        CScoreDocument loaded;
        const auto context = std::make_shared<EnfReadContext>();
        context->document = &loaded;
        CEnfInStream file(MakeFile("changed.enf", saved), context);
        // In a helper this ends only the helper: the failure is recorded, but the calling test
        // goes on.
        ASSERT_TRUE(file.LoadFile() && loaded.GetScore().Load(file) == ScoreLoadResult::Loaded);
        loaded.GetMidi().AttachScore(&loaded.GetScore());
        loaded.GetScore().RelayoutParts();
        CEnfOutStream again;
        loaded.GetScore().Write(again);
        // Loading gives new ids, which the tool leaves out of account.
        EXPECT_EQ(
            QProcess::execute(QStringLiteral("python3"), {QStringLiteral(PROJECT_ROOT "/tools/enf.py"),
                                                          QStringLiteral("compare"), PathOf("changed.enf").ToQString(),
                                                          MakeFile("again.enf", AsFile(again.GetBytes())).ToQString()}),
            0);
    }

    /// The command of the context menu, on a staff of the first line.
    void RunOnStaff(CommandId command, int staff, std::deque<Reply> userDoes)
    {
        // The click with the selection tool tells the command which staff is meant. The replies
        // are queued after it, so that only windows opened by the command can use them.
        Choose({}, SelectTool);
        ClickAt(PointOf({staff, 0, 2}));
        replies = std::move(userDoes);
        ActionOf(command);
        Run(command);
        EXPECT_TRUE(replies.empty());
    }

    // Makes a spanner from beat 0 to beat 2 of one bar. The caller must name the class that
    // belongs to the tag, because the cast at the end is not checked.
    template <class Spanner>
    Spanner& Span(RecordTag tag, int32_t kind, int bar = 1, int staff = 0, int32_t height = 14)
    {
        CLongChunkData& spanner =
            *CLongChunkData::CreateWithUndo(Edit(), tag, kind, {&Measure(staff, bar), PositionOf({0, bar, 0})},
                                            {&Measure(staff, bar), PositionOf({0, bar, 2})});
        // The height counts only for spanners anchored to the measure. The default 14 is above the
        // staff, and -5 below it.
        if (spanner.IsMeasureAnchored())
            spanner.ChangeBasePitch(Edit(), HeightAt(height));
        // The new symbol has to be laid out before a test can click it.
        ShowScore();
        return static_cast<Spanner&>(spanner);
    }

    // Puts a sign on beat 1 of a bar of the upper staff. As in Span, the class named must fit the
    // tag.
    template <class Sign>
    Sign& Put(RecordTag tag, int32_t kind, int bar)
    {
        auto& sign = *CSimpleMeasureChunk::InsertWithUndo(Edit(), Measure(0, bar), tag, kind, PositionOf({0, bar, 1}));
        ShowScore();
        return static_cast<Sign&>(sign);
    }

    void Mark(size_t index, ArticulationKind kind)
    {
        Stem(0, 1, index).ApplyArticulationCommand(Edit(), kind, true);
        ShowScore();
    }

    // Gives the notes of the MIDI measure that is the partner of a bar in the score. The tests
    // call it again after each change instead of keeping the pointers.
    std::vector<CMidiNote*> Played(int bar) const
    {
        return static_cast<const CMidiMeasure*>(Measure(0, bar).GetPartner())->CollectNotes();
    }
};

TEST_F(PropertiesToolTest, AProgramChangeIsInsertedChangedAndDeleted)
{
    // Programs count from 0, so 40 is the violin and 41 the viola. The combo box is found through
    // the frame around it and not by a name of its own.
    const auto chooseProgram = [](int program) {
        return [=](QWidget& dialog) {
            Find<QWidget>(dialog, "frameP2").findChild<QComboBox*>()->setCurrentIndex(program);
            Ok()(dialog);
        };
    };
    // Searched for again at each use, because the last part of the test deletes the event and a
    // kept pointer would dangle.
    const auto findChange = [&] {
        const auto& measure = static_cast<CMidiMeasure&>(*Measure(0, 1).GetPartner());
        return measure.FindEventOfKindFrom(0, status::ProgramChange);
    };
    const std::vector<uint8_t> before = Stored();
    const size_t steps = History().UndoCount();
    Choose({PaletteProgramChange});
    // One reply for each of the two clicks: the first insertion is cancelled and must store
    // nothing, the second goes through.
    replies = {Press(QDialogButtonBox::Cancel), chooseProgram(40)};
    ClickAt(PointOf({0, 1, 2}));
    EXPECT_EQ(Stored(), before);
    ClickAt(PointOf({0, 1, 2}));
    ASSERT_NE(findChange(), nullptr);
    EXPECT_EQ(findChange()->GetText(), "Violin");

    Open(*findChange()->GetScoreChunk(), {chooseProgram(41)});
    EXPECT_EQ(findChange()->GetText(), "Viola");
    CheckSavedAndLoaded();
    Open(*findChange()->GetScoreChunk(), {Click("deleteBtn")});
    EXPECT_EQ(findChange(), nullptr);
    // Inserting, changing and deleting make one undo step each, and the cancelled insertion makes
    // none.
    EXPECT_EQ(History().UndoCount(), steps + 3);
}

TEST_F(PropertiesToolTest, EveryMarkWithAPercentageHasItsTexts)
{
    // Walks through all tabs within one reply. The information text and the two buttons have the
    // same names for each tab, so they are read again after every switch.
    const Reply read = [](QWidget& window) {
        auto& tabs = Find<QTabWidget>(window, "tabWidget");
        ASSERT_EQ(tabs.count(), int(std::size(MarkPercents)) + 1); // and one for the fermata
        for (int tab = 0; tab < tabs.count(); ++tab) {
            tabs.setCurrentIndex(tab);
            EXPECT_FALSE(tabs.tabText(tab).isEmpty() || Find<QLabel>(window, "infotext").text().isEmpty()) << tab;
            for (const char* button : {"dontuse", "applytoall"})
                EXPECT_FALSE(Find<QAbstractButton>(window, button).text().isEmpty()) << button << " of tab " << tab;
        }
    };
    ShowScore();
    Open(Note(0), {read, Press(QDialogButtonBox::Cancel)});
}

TEST_F(PropertiesToolTest, NotesAndRests)
{
    // The first note gets three marks, so that its dialog has several tabs with values. The third
    // note gets a staccato too, as the witness for what spreads and what stays.
    for (const auto kind : {ArticulationKind::Staccato, ArticulationKind::Accent, ArticulationKind::Turn})
        Mark(0, kind);
    Mark(2, ArticulationKind::Staccato);
    CDurationChunk& rest = *Event(0, 2, 0).GetVoiceChunk(0);
    rest.SetFermataWithUndo(Edit(), -1);
    ShowScore();
    // Reads the marks afresh at each call, so the checks see the state after the dialog and not a
    // copy from before it.
    const auto marks = [&](size_t index) { return Stem(0, 1, index).GetArticulations(); };

    CheckRows({
        {"value and head",
         [&] {
             // Index 4 of the note values is the eighth, as index 2 is the half in the row for the
             // rest. The head is changed on this note alone, so the next one must keep head 0.
             Change(Note(1), {{"combo7", 4}, {"combo8", 1}, {"combo1", 5}});
         },
         [&] {
             EXPECT_TRUE(Stem(0, 1, 1).GetDurationCode() == duration::Eighth && Stem(0, 1, 1).GetDots() == 1);
             EXPECT_TRUE(Note(1).GetHeadKind() == 5 && Note(2).GetHeadKind() == 0);
         }},
        {"similar heads",
         [&] {
             // With the box ticked the new head also goes to the last note of the bar, but not to
             // the chord in the next bar.
             Change(Note(1), {{"combo1", 3}, {"check1", true}});
         },
         [&] { EXPECT_TRUE(Note(3).GetHeadKind() == 3 && Stem(0, 2, 1).GetNote(0)->GetHeadKind() == 0); }},
        {"each tab keeps its own values",
         [&] {
             // The order matters here: the slider is set on the first tab, then another tab is
             // filled in, and the first is shown again without touching its slider. The 25 must
             // still be there when OK is pressed.
             Change(Note(0), {{"slider1", 25},
                              {"tabWidget", 2},
                              {"spinBox", 200},
                              {"dontuse", true},
                              {"tabWidget", 0},
                              {"combo9", 1},
                              {"combo10", 2}});
         },
         [&] {
             // The 200 typed for the accent is stored as 100, and "dontuse" adds the bit 0x80
             // without losing that value. The tenuto, which this note does not have, and the
             // staccato of the third note keep their 30 and 50.
             EXPECT_THAT((std::array{marks(0).staccatoPercent, marks(0).accentPercent, marks(0).tenutoPercent,
                                     marks(2).staccatoPercent}),
                         ElementsAre(25, 0x80 | 100, 30, 50));
             EXPECT_TRUE(marks(0).upperAccidental == CNoteChunk::Sharp && marks(0).lowerAccidental == CNoteChunk::Flat);
         }},
        {"all staccatos",
         [&] {
             Change(Note(0), {{"slider1", 90}, {"applytoall", true}});
         },
         [&] { EXPECT_EQ(marks(2).staccatoPercent, 90); }},
        {"a click on the stem",
         [&] {
             Change(Stem(0, 1, 3), {{"combo8", 1}});
         },
         [&] { EXPECT_EQ(Stem(0, 1, 3).GetDots(), 1); }},
        {"a rest and its fermata",
         [&] {
             Change(rest, {{"combo7", 2}, {"slider1", 80}});
         },
         [&] { EXPECT_TRUE(rest.GetDurationCode() == duration::Half && rest.GetPlaybackValue() == 80); }},
    });
}

TEST_F(PropertiesToolTest, WhatIsChosenIsPlayed)
{
    Mark(3, ArticulationKind::Staccato);
    // The first note has no mark yet, so its length serves as the measure for the last one. If it
    // lasted 480 ticks, 25 percent would have to give 120 and 90 percent 432, each within 24.
    const int32_t quarter = Played(1).front()->GetDuration();
    for (const int percent : {25, 90}) {
        Change(Note(3), {{"spinBox", percent}});
        EXPECT_NEAR(Played(1).back()->GetDuration(), quarter * percent / 100, quarter / 20);
    }

    Stem(0, 1, 0).SetFermataWithUndo(Edit(), -1);
    ShowScore();
    Change(Note(0), {{"spinBox", 25}});
    // Looks one tick after the start of the note, so that it finds the tempo that holds during the
    // note even if that begins exactly with it.
    const auto quarterLasts = [&](size_t note) {
        return ActiveDocument()->GetMidi().FindTempoAt(Played(1).at(note)->GetAbsoluteTime() + 1)->GetMicroseconds();
    };
    // At 25 percent of the speed a quarter lasts 100 / 25 = 4 times as long as the plain one after
    // it.
    EXPECT_NEAR(double(quarterLasts(0)) / quarterLasts(1), 4, 0.2);

    CArpeggioChunk& arpeggio = *InsertArpeggio(Edit(), Event(0, 2, 1), 0);
    ShowScore();
    // The time between the first and the last note of the chord, which is the only sound in this
    // bar. The absolute value makes it independent of the direction in which the chord is broken.
    const auto spread = [&] {
        return std::abs(Played(2).back()->GetAbsoluteTime() - Played(2).front()->GetAbsoluteTime());
    };
    Change(arpeggio, {{"slider1", 0}});
    EXPECT_EQ(spread(), 0);
    Change(arpeggio, {{"slider1", 2}});
    // Position 2 of the slider is stored as 64. The chord must be spread audibly, but over no more
    // than half a quarter.
    EXPECT_TRUE(arpeggio.GetSpread() == 64 && spread() > 0 && spread() <= quarter / 2);

    auto& trill = Span<CTrillChunkData>(tags::Trill, 0);
    // The examples are read while the dialog is open, so they must follow the spin box at once.
    // The 5 is then replaced by 32 through the slider, and only the 32 is confirmed.
    Open(*trill.GetFirstPiece(),
         {Enter({{"spinBox", 5}}),
          [](QWidget& window) {
              QStringList examples;
              for (const char* name : {"example1", "example2", "example3", "example4", "example5"})
                  examples << Label(window, name);
              EXPECT_EQ(examples.join(QLatin1Char(' ')), Text("20 10 6 4 2"));
          },
          Enter({{"slider1", 32}}), Ok()});
    int sounds = 0;
    for (CMidiTrackEvent* event : ActiveDocument()->GetMidi().GetPart(0)->GetTrack(1)->CollectEvents())
        sounds += AsNote(event) != nullptr && !AsNote(event)->IsDependent() ? 1 : 0;
    // The trill runs from beat 0 to beat 2 and takes in the note on its last beat, which makes 3 *
    // 32 = 96 sounds. One plain note and the two notes of the chord bring the sum to 99.
    EXPECT_EQ(sounds, 3 * 32 + 1 + 2); // three trilled notes, a plain one, and the chord
}

TEST_F(PropertiesToolTest, DynamicsTempoAndSlurs)
{
    using Hairpin = CRelativeDynamicChunkData;
    // Three marks of kind 5, one of them in another part, and one of kind 2 show how far a change
    // of volume reaches.
    auto& forte = Put<CDynaSymbolChunk>(tags::Dynamic, 5, 0);
    auto& laterForte = Put<CDynaSymbolChunk>(tags::Dynamic, 5, 4);
    auto& piano = Put<CDynaSymbolChunk>(tags::Dynamic, 2, 5);
    CMeasure& ofOtherPart = *Score().InsertPartWithUndo(Edit(), 1)->GetSystemManager().GetStaff(0)->GetMeasure(0);
    const CDynaSymbolChunk& forteOfOtherPart = InsertDynamic(Edit(), ofOtherPart, 5, 100);
    auto& allegro = Put<CTempoSymbolChunk>(tags::TempoSymbol, CTempoSymbolChunk::Allegro, 3);
    auto& metronome = *CTempoMarkChunk::Insert(Edit(), *allegro.GetMeasure(), 0);
    metronome.ChangeWithUndo(Edit(), duration::Quarter, 0, 280);
    auto& waltz = *CTempoMarkChunk::Insert(Edit(), Measure(0, 5), 0);
    waltz.ChangeWithUndo(Edit(), duration::Half, 1, 58);
    auto& hairpin = Span<Hairpin>(tags::Hairpin, Hairpin::Crescendo, 1, 0, -5);
    auto& word = Span<Hairpin>(tags::Crescendo, Hairpin::Diminuendo, 2, 0, -5);
    auto& ritenuto = Span<CAccelerandoChunkData>(tags::Accelerando, CAccelerandoChunkData::Ritenuto, 2);
    auto& slur = Span<CSlurChunkData>(tags::Slur, 0);
    slur.PlaceSlur(Edit(), false);
    ShowScore();
    const auto range = [](const Hairpin& line) { return std::pair(line.GetBeginPermill(), line.GetEndPermill()); };

    CheckRows({
        {"all marks of a kind",
         [&] {
             // The volume goes to all marks of the same kind, across parts as well, because the
             // box "check1" is ticked unless a test clears it. The text belongs to the clicked
             // mark alone, and the spaces around it are cut off.
             Change(forte, {{"spinBoxEnd", 11}, {"edit1", Text(" loud ")}});
         },
         [&] {
             EXPECT_TRUE(forte.GetName() == "loud" && laterForte.GetName().IsEmpty());
             EXPECT_TRUE(laterForte.GetVolume() == 11 && forteOfOtherPart.GetVolume() == 11 && piano.GetVolume() != 11);
         }},
        {"one mark",
         [&] {
             Change(forte, {{"slider2", 12}, {"check1", false}});
         },
         [&] { EXPECT_TRUE(forte.GetVolume() == 12 && laterForte.GetVolume() != 12); }},
        {"the start pushes the end",
         [&] {
             // A crescendo must not end softer than it begins, so a start of 180 percent takes the
             // end along. The dialog shows percent and the data hold permille, hence 1800.
             Change(hairpin, {{"slider1", 180}});
         },
         [&] { EXPECT_EQ(range(hairpin), std::pair(1800, 1800)); }},
        {"the end pushes the start",
         [&] {
             // The reverse case: a diminuendo must not end louder than it begins, so an end of 150
             // percent lifts the start to 1500 permille.
             Change(word, {{"spinBoxEnd", 150}, {"edit1", Text("dim. molto")}});
         },
         [&] { EXPECT_TRUE(range(word) == std::pair(1500, 1500) && word.GetName() == "dim. molto"); }},
        {"a ritenuto",
         [&] {
             // The first slider gives its value directly, while position 1 of the second is stored
             // as 15.
             Change(ritenuto, {{"slider1", 90}, {"slider2", 1}});
         },
         [&] { EXPECT_TRUE(ritenuto.GetBeginValue() == 90 && ritenuto.GetEndValue() == 15); }},
        {"a slur",
         [&] {
             // Switching the lengthening off must not wipe out its amount: both the 40 and the
             // switch are kept.
             Change(slur, {{"slider2", 40}, {"none", true}});
         },
         [&] { EXPECT_TRUE(slur.GetExtendDuration() == 40 && slur.IsExtendOff()); }},
        {"a tempo word faster than its slider reaches",
         [&] {
             // The spin box accepts more than the slider beside it can show. The slider must not
             // cut the 440 back to its own end.
             Change(allegro, {{"spinBoxEnd", 440}});
         },
         [&] { EXPECT_EQ(allegro.GetTempo(), 440); }},
        {"a fast metronome mark that gets another beat",
         [&] {
             // Another beat keeps the speed and converts the number: 280 quarters a minute are 560
             // eighths.
             Change(metronome, {{"comboBox", Text("eighth")}});
         },
         [&] { EXPECT_EQ(metronome.GetBeatsPerMinute(), 560); }},
        {"a metronome mark whose beat is not in the list",
         [&] {
             // The mark counts dotted halves, of three quarters each, so 60 beats a minute are a
             // tempo of 180. The dialog must leave that beat alone although its list cannot show
             // it.
             Change(waltz, {{"spinBox", 60}});
         },
         [&] { EXPECT_EQ(waltz.GetTempo(), 180); }},
        {"the score's tempo",
         [&] {
             // A stored value of 0 means that the word has no tempo of its own and the tempo of
             // the score holds.
             Change(allegro, {{"none", true}});
         },
         [&] { EXPECT_EQ(allegro.GetTempoValue(), 0); }},
    });
}

TEST_F(PropertiesToolTest, ATempoGoesToTheSameWordsOnly)
{
    // All three words are of the same kind and differ only in their text, so the test shows that
    // the text decides which of them belong together.
    const auto put = [&](int bar, const char* words, int32_t tempo) -> CTempoSymbolChunk& {
        auto& word = Put<CTempoSymbolChunk>(tags::TempoSymbol, CTempoSymbolChunk::Allegro, bar);
        word.SetName(words);
        word.SetTempoValue(tempo);
        return word;
    };
    CTempoSymbolChunk& first = put(0, "Sans lenteur", 108);
    const CTempoSymbolChunk &agitated = put(3, "Agitato", 126), &again = put(4, "Sans lenteur", 108);
    // The words are compared as they were before the dialog: the new tempo reaches the other "Sans
    // lenteur" although the clicked one is renamed in the same step. The new name does not spread.
    Change(first, {{"spinBoxEnd", 116}, {"edit1", Text("Langsam")}});
    EXPECT_EQ(first.GetName(), "Langsam");
    EXPECT_TRUE(first.GetTempo() == 116 && again.GetTempo() == 116 && again.GetName() == "Sans lenteur");
    EXPECT_EQ(agitated.GetTempo(), 126);
}

TEST_F(PropertiesToolTest, DefaultsHoldAfterARestartAndCanBeReset)
{
    using Hairpin = CRelativeDynamicChunkData;
    Mark(0, ArticulationKind::Tenuto);
    // Each of these changes also stores its value as the default for new symbols, which the second
    // half of the test relies on.
    Change(Note(0), {{"slider1", 140}, {"applytoall2", true}});
    Change(Span<Hairpin>(tags::Hairpin, Hairpin::Crescendo, 2, 0, -5), {{"slider1", 20}, {"applyToLib", true}});
    Change(Put<CTempoSymbolChunk>(tags::TempoSymbol, CTempoSymbolChunk::Largo, 3),
           {{"slider2", 44}, {"applyToLib", true}});
    Change(Span<CTrillChunkData>(tags::Trill, 0), {{"slider1", 16}, {"applyToLib", true}});

    // Starts again with a fresh score. What the new symbols below have can then come only from the
    // stored defaults, not from the symbols changed above.
    SetUp();
    Mark(0, ArticulationKind::Tenuto);
    // The tenuto is stored as what goes beyond the full length, so 140 percent becomes 40. The
    // hairpin is stored in permille, so its 20 percent becomes 200.
    EXPECT_EQ(Stem(0, 1, 0).GetArticulations().tenutoPercent, 40);
    EXPECT_EQ(Span<Hairpin>(tags::Hairpin, Hairpin::Crescendo, 2, 0, -5).GetBeginPermill(), 200);
    EXPECT_EQ(Span<CTrillChunkData>(tags::Trill, 0).GetSpeed(), 16);
    auto& largo = Put<CTempoSymbolChunk>(tags::TempoSymbol, CTempoSymbolChunk::Largo, 3);
    EXPECT_EQ(largo.GetTempoValue(), 44);

    // The defaults are reset first, and only then is the default taken over for this mark. In the
    // other order it would get the 44 once more instead of 70.
    Change(largo, {{"btnResetDefaults", {}}, {"btnDefault", {}}});
    EXPECT_TRUE(largo.GetTempoValue() == 70 && app->GetInt(app_setting::FirstTempoWord + 1) == 70);
    Change(Note(0), {{"btnResetDefaults", {}}, {"btnBackToDefault", {}}});
    EXPECT_EQ(Stem(0, 1, 0).GetArticulations().tenutoPercent, 30);
}

TEST_F(PropertiesToolTest, TupletsHereFromHereOnAndEverywhere)
{
    std::vector<CTupletChunkData*> triplets;
    // Three triplets on the lower staff, in bars 0, 1 and 4, and one on the upper staff in bar 4.
    // Between them they tell a change here from one further on and one on all staves.
    for (const auto& [staff, bar] : {std::pair(1, 0), {1, 1}, {1, 4}, {0, 4}}) {
        for (const double beat : {0, 1, 2})
            AddNote({staff, bar, beat});
        triplets.push_back(&Span<CTupletChunkData>(tags::Tuplet, 0, bar, staff));
        triplets.back()->PlaceBracket(Edit());
    }
    ShowScore();
    // Puts all triplets into one text in the order of their insertion, with an h after a hidden
    // one. A single comparison then shows both those that changed and those that did not.
    const auto describe = [&] {
        std::string text;
        for (const CTupletChunkData* triplet : triplets)
            text += triplet->GetText().ToStdString() + (triplet->IsHidden() ? "h " : " ");
        return text;
    };
    // The text and the entries are copied into the row, since both functions run only after this
    // call has returned.
    const auto row = [&](const char* wanted, const Entries& entries) {
        return Row{wanted, [&, entries] { Change(*triplets[0], entries); },
                   [&, wanted] { EXPECT_EQ(describe(), wanted); }};
    };
    // Clearing "check1" shows the ratio instead of the number alone. The second row reaches all
    // four triplets; the third reaches the next bar, but not bar 4. The third expects a plain 3
    // where the second wrote 3:2, so each row has to begin with the triplets as they were made.
    CheckRows({row("5:4 3 3 3 ", {{"spin1", 5}, {"spin2", 4}, {"check1", false}}),
               row("3:2 3:2 3:2 3:2 ", {{"check1", false}, {"combo1", 1}}),
               row("3h 3h 3 3 ", {{"check2", true}, {"combo6", 1}})});
}

TEST_F(PropertiesToolTest, TheMetreIsTyped)
{
    CTimeSignatureChunk& metre = *Bars().GetSystem(0)->GetTimeSignature();
    const auto written = [&] { return std::pair(metre.GetWrittenNumerator(), metre.GetWrittenDenominator()); };
    // Typing is read generously: spaces, a leading minus and letters after the number are passed
    // over, sums are added up (2 + 2 + 3 = 7), and a lone 8 becomes 8/8. The two signs c and c|
    // are stored with a denominator of 0.
    const std::pair<const char*, std::pair<int, int>> metres[] = {
        {"7/8", {7, 8}},  {" c ", {4, 0}},       {"c|", {2, 0}}, {"12/8abc", {12, 8}},
        {"-3/4", {3, 4}}, {"2 + 2+3/8", {7, 8}}, {"8", {8, 8}}};
    for (const auto& [typed, wanted] : metres) {
        Change(metre, {{"combo1", Text(typed)}});
        EXPECT_EQ(written(), wanted) << typed;
    }
    // These must be refused with exactly one message, and the metre stays at 8/8, the last one
    // accepted above. Among them are denominators that are no power of two or too large, a missing
    // number and a sum of two fractions.
    for (const char* typed : {"3/6", "100000/4", "0/4", "3/", "C |", "3/256", "2+/8", "2/4+3/8"}) {
        messages.clear();
        // A refused OK opens a message while the dialog is still handling the button. The timer
        // lets this reply return first, so that the message can take the next reply. The dialog
        // stays open behind it and needs the Cancel at the end.
        const Reply okLater = [](QWidget& window) { QTimer::singleShot(0, &window, [&window] { Ok()(window); }); };
        Open(metre, {Enter({{"combo1", Text(typed)}}), okLater, Ok(), Press(QDialogButtonBox::Cancel)});
        EXPECT_TRUE(messages.size() == 1 && written() == std::pair(8, 8)) << typed;
    }
}

TEST_F(PropertiesToolTest, KeysBarlinesEndingsAndLongRests)
{
    CKeySignatureChunk& key = *CKeySignatureChunk::Insert(Edit(), Measure(0, 1));
    key.ChangeWithUndo(Edit(), 2, CKeySignatureChunk::Sharps, true);
    BarlineAfter(0).SetParamWithUndo(Edit(), CBarlineChunk::KindParam, CBarlineChunk::StartRepeat);
    Bars().GetSystem(4)->SetMultiRestWithUndo(Edit(), 3);
    ShowScore();
    // Tells which line of the layout a bar stands in. It is asked for at each check, because the
    // rows lay out the score anew.
    const auto lineOf = [&](int bar) { return Bars().GetPart().FindSystemLineOfBar(*Bars().GetSystem(bar)); };

    CheckRows({
        {"a key",
         [&] {
             // Flats count as negative, so three flats are -3. They also lower the first note, an
             // A, to key 68 in place of the 69 it has without an accidental.
             Change(key, {{"combo1", Text("3b")}, {"check1", true}});
         },
         [&] { EXPECT_TRUE(key.GetKeyValue() == -3 && !key.ShowsChangeAtLineEnd() && Note(0).GetMidiKey() == 68); }},
        {"a repeat",
         [&] {
             // Index 2 in the list of repeats stands for four times, and index 2 in the list of
             // breaks for never breaking here.
             Change(BarlineAfter(0), {{"combo1", 1}, {"combo6", 2}, {"check1", true}, {"combo2", 2}});
         },
         [&] {
             EXPECT_TRUE(BarlineAfter(0).GetRepeatCount() == 4 && BarlineAfter(0).IsHidden());
             EXPECT_EQ(BarlineAfter(0).GetLayoutBreak(), CBarlineChunk::NeverBreak);
             EXPECT_FALSE(Bars().GetSystem(1)->FollowsMetre());
         }},
        {"a line in two halves",
         [&] {
             Change(BarlineAfter(1), {{"check2", true}});
         },
         [&] {
             // For the layout the two halves are separate lines, yet they stand side by side on
             // the page. Bars 1 and 2 are therefore in different lines but at the same height, and
             // bar 3 begins another line.
             EXPECT_TRUE(lineOf(0) == lineOf(1) && lineOf(1) != lineOf(2) && lineOf(2) != lineOf(3));
             EXPECT_NEAR(PointOf({0, 2, 0}).y(), PointOf({0, 1, 0}).y(), 1);
         }},
        {"a long rest",
         [&] {
             // The click goes into the bar itself, a little after its beginning, and not to a
             // symbol fetched from the score.
             OpenAt(PointOf({0, 4, 0.3}), {Enter({{"scrollBar1", 12}}), Ok()});
         },
         [&] { EXPECT_EQ(Bars().GetSystem(4)->GetMultiRestCount(), 12); }},
        {"an ending",
         [&] {
             Choose({PaletteEndingOpen});
             replies = {Enter({{"checkBox1", true}, {"checkBox3", true}}), Ok()};
             ClickAt(PointOf(BarlineAfter(1)));
         },
         [&] {
             // Each ending has one bit, with the first in the lowest: boxes 1 and 3 give 0b101.
             // Afterwards the palette has moved on to the tool that closes an ending.
             EXPECT_EQ(BarlineAfter(1).GetStartingEndings(), 0b101u);
             EXPECT_TRUE(PaletteManager::Instance().IsActive(PaletteEndingClose));
         }},
    });
}

TEST_F(PropertiesToolTest, TheNextEndingClosesTheOneBeforeItAndKeepsTheRepeat)
{
    // Opens an ending with the given number at the barline after a bar. The name of the box
    // selects the number.
    const auto open = [&](int bar, const char* number) {
        Choose({PaletteEndingOpen});
        replies = {Enter({{number, true}}), Ok()};
        ClickAt(PointOf(BarlineAfter(bar)));
    };
    BarlineAfter(0).SetParamWithUndo(Edit(), CBarlineChunk::KindParam, CBarlineChunk::StartRepeat);
    BarlineAfter(1).SetParamWithUndo(Edit(), CBarlineChunk::KindParam, CBarlineChunk::EndRepeat);
    ShowScore();
    // There is no ending before the first one, so its barline must not be marked as closing any.
    open(0, "checkBox1");
    EXPECT_EQ(BarlineAfter(0).GetKind(), CBarlineChunk::StartRepeat);
    EXPECT_FALSE(BarlineAfter(0).ClosesEnding());
    // This barline has three duties at once: it ends the repeat, closes the first ending and opens
    // the second. None may overwrite another.
    open(1, "checkBox2");
    EXPECT_EQ(BarlineAfter(1).GetKind(), CBarlineChunk::EndRepeat);
    EXPECT_TRUE(BarlineAfter(1).ClosesEnding());
    // One undo takes back the opening and the closing together, and the repeat that was there
    // before stays.
    Run(Undo);
    EXPECT_EQ(BarlineAfter(1).GetKind(), CBarlineChunk::EndRepeat);
    EXPECT_FALSE(BarlineAfter(1).ClosesEnding());
}

TEST_F(PropertiesToolTest, AnEndingOverAnOctaveLineGetsRoomForItsBracket)
{
    constexpr int TopLine = 8, HighLine = 24, LineAndBracket = 6; // steps; the hooks reach down beside the octave line
    // The octave line lies in bar 2, where the ending from the barline after bar 1 begins, so the
    // bracket has to go above it.
    Span<CLongChunkData>(tags::OctaveLine, 0, 2, 0, HighLine);
    Choose({PaletteEndingOpen});
    replies = {Enter({{"checkBox1", true}}), Ok()};
    ClickAt(PointOf(BarlineAfter(1)));
    const StaffLine& line = LineOf(0, 2);
    // The space needed is 24 - 8 + 6 = 22 steps above the top line. Two steps make a staff space,
    // hence the division by 2, which gives 11 staff spaces.
    EXPECT_GT(line.GetSpaceAbove(), (HighLine - TopLine + LineAndBracket) * line.GetStaffSpace() / 2);
}

TEST_F(PropertiesToolTest, ExpressionsAndChordSymbolsAreInsertedAndChanged)
{
    const std::vector<ExpressionEntry> terms = CExpressionDlg::LoadExpressions();
    EXPECT_EQ(terms.size(), 239u + 212u);
    // English terms have no definition, and all others must have one. The comparison of the two
    // conditions checks both directions.
    for (const ExpressionEntry& term : terms)
        EXPECT_EQ(term.definition.isEmpty(), term.language == ExpressionEntry::English) << term.name.toStdString();

    // Searches from the start of the staff and returns the first symbol with the tag. That is the
    // new one as long as the staff has no other of its kind.
    const auto insert = [&](CommandId symbol, RecordTag tag, int bar, const Entries& entries) -> CMeasureChunk& {
        Choose({symbol});
        replies = {Enter(entries), Ok()};
        ClickAt(PointOf({0, bar, 1, 12}));
        return *Measure(0, 0).GetStaff().FindNextChunkByTag(nullptr, tag);
    };
    CMeasureChunk& doux = insert(PaletteExpression, tags::Expression, 0, {{"combo1", Text("Doux")}});
    // On reopening, the dialog must find the language of the word again. Changing the language
    // switches the list but leaves the text as it was, until index 6 picks a term from the new
    // list.
    Open(doux, {[](QWidget& window) {
                    EXPECT_TRUE(Find<QAbstractButton>(window, "radio3").isChecked());
                    EXPECT_EQ(Label(window, "definition"), Text("soft, light"));
                    Enter({{"radio2", true}})(window);
                    EXPECT_EQ(Find<QComboBox>(window, "combo1").currentText(), Text("Doux"));
                },
                Enter({{"combo1", 6}}), Ok()});
    EXPECT_EQ(doux.GetName(), "dämpfer");

    auto& chord =
        static_cast<CGuitarChordChunk&>(insert(PaletteGuitarChord, tags::GuitarChord, 4, {{"root", Text("A")}}));
    // Only the first letter of the name, the root, is compared, so the rest of the chord has no
    // influence.
    EXPECT_EQ(chord.GetChord().BuildChordName(false).ToStdString()[0], 'A');
    Change(chord, {{"root", Text("D")}});
    EXPECT_EQ(chord.GetChord().BuildChordName(false).ToStdString()[0], 'D');
}

// Staves

TEST_F(PropertiesToolTest, ADrumMapIsDrawnPlayedAndKeptAsATemplate)
{
    // The cowbell has key 56. Position 11 is where the notes of the first staff stand, so an
    // instrument joined to it is the one they play.
    constexpr int Cowbell = 56;
    constexpr int PositionOfNotes = 11;
    const auto dialogOf = [](QWidget& window) -> CDrumSetDlg& {
        return static_cast<CDrumSetDlg&>(*CWnd::FromWidget(&window));
    };
    // Draws a connection in the grid by dragging from the instrument to the position. The grid is
    // fetched inside the reply, because the dialog does not exist before that.
    const auto join = [&](int key, int position) -> Reply {
        return [=](QWidget& window) {
            const CDrumStatic& grid = dialogOf(window).GetGrid();
            const QPoint to = grid.FindField(CDrumField::Position, position)->rect.center();
            QTest::mousePress(grid.GetWidget(), Qt::LeftButton, Qt::ShiftModifier,
                              grid.FindField(CDrumField::Instrument, key)->rect.center());
            // Built by hand so that the event carries the left button as held down, which makes
            // the movement a drag.
            QMouseEvent move(QEvent::MouseMove, to, Qt::NoButton, Qt::LeftButton, {});
            QCoreApplication::sendEvent(grid.GetWidget(), &move);
            QTest::mouseRelease(grid.GetWidget(), Qt::LeftButton, {}, to);
        };
    };
    // Checks the name without closing the window. An untouched map is "<default>", one that equals
    // no template has an empty name, and a saved one shows the name it got.
    const auto isNamed = [](const char* name) -> Reply {
        return [=](QWidget& window) { EXPECT_EQ(Label(window, "templateName"), Text(name)); };
    };
    // The command is for percussion staves, and the staff is still an ordinary one.
    EXPECT_FALSE(ActionOf(PercussionMap).isEnabled());

    // Three windows are stacked here: "button1" opens the map from the staff properties, and
    // "pushButton3" asks for the name of the template. The three OKs close them from the inside
    // outwards.
    RunOnStaff(StaffProperties, 0,
               {Enter({{"check4", true}, {"combo2", Text("2-line percussion")}}), Click("button1"),
                isNamed("<default>"), join(Cowbell, 0), join(Cowbell, PositionOfNotes), isNamed(""),
                Enter({{"tab1", 4}}), join(81, 3), Click("pushButton3"), Enter({{"newTemplateName", Text("Rock Kit")}}),
                Ok(), isNamed("Rock Kit"), Ok(), Ok()});
    const DrumSetMap drawn = Measure(0, 0).GetStaff().GetDrumSetMap();
    // The two-line staff has three lines, of which one is not drawn.
    EXPECT_TRUE(Measure(0, 5).GetLineCount() == 3 && Measure(0, 5).GetVisibleLineCount() == 2);
    EXPECT_TRUE(Played(1).front()->GetPitch() == Cowbell && Played(1).front()->GetInstrument()->IsDrum());
    // The cowbell was joined to position 0 first and to position 11 after that. The second join
    // moves it, so position 0 is empty again, which the map gives as key 0.
    EXPECT_EQ(drawn.KeyForPosition(2, DrumSetMap::FirstPosition), 0);
    EXPECT_EQ(drawn.KeyForPosition(5, DrumSetMap::FirstPosition + 3), 81);

    // The set-up of the base class is called directly, because that of this fixture would delete
    // the template that is to be loaded now.
    EditingTest::SetUp();
    RunOnStaff(StaffProperties, 1, {Enter({{"check4", true}, {"combo2", Text("1-line percussion")}}), Ok()});
    RunOnStaff(StaffProperties, 0, {Enter({{"check4", true}, {"combo2", Text("5-line percussion")}}), Ok()});
    // The map is opened from the upper staff but must reach the lower percussion staff as well.
    // Only the map goes over; the number of lines stays.
    RunOnStaff(PercussionMap, 0,
               {Click("pushButton2"), Enter({{"templateCombo", Text("Rock Kit")}}), Ok(), isNamed("Rock Kit"), Ok()});
    EXPECT_TRUE(Measure(1, 0).GetStaff().GetDrumSetMap() == drawn);
    EXPECT_EQ(Measure(1, 0).GetVisibleLineCount(), 1); // and not those of the staff whose map was shown
}

TEST_F(PropertiesToolTest, AStaffBecomesATablatureWithItsOwnTuning)
{
    // The dialog recognises a tuning by its strings after a delay. The first check shows that the
    // name does not change at once; the wait then keeps the event loop running until it does, for
    // a minute at most.
    const Reply changesString = [](QWidget& window) {
        auto& first = Find<QComboBox>(window, "cmbString1");
        const auto becomes = [&](const char* name) {
            return QTest::qWaitFor([&] { return Label(window, "name") == Text(name); }, 60000);
        };
        EXPECT_EQ(first.currentText(), Text("F#-6"));
        first.setCurrentText(Text("C-7"));
        EXPECT_EQ(Label(window, "name"), Text("Pedal Steel E9")); // not at once
        EXPECT_TRUE(becomes(""));
        first.setCurrentText(Text("F#-6"));
        EXPECT_TRUE(becomes("Pedal Steel E9"));
    };
    CheckRows({{"",
                [&] {
                    // Each OK closes the innermost window: first the choice of the template, then
                    // the tuning, then the tablature.
                    RunOnStaff(Tablature, 0,
                               {Enter({{"combo2", Text("Custom TAB")}}), Click("button5"), Click("loadTemplate"),
                                Enter({{"templateCombo", Text("Pedal Steel E9")}}), Ok(), changesString, Ok(), Ok()});
                },
                [&] {
                    const CMeasure& bar = Measure(0, 1);
                    EXPECT_TRUE(bar.GetStaff().IsTablature() && bar.GetLineCount() == 10);
                    // The strings count from the lowest, so the first string of the dialog, F#-6,
                    // is number 9 here and has key 78.
                    EXPECT_TRUE(bar.GetTabStringPitch(0) == 59 && bar.GetTabStringPitch(9) == 78);
                }}});
}

TEST_F(PropertiesToolTest, ChordSymbolsMakeWayForTheNoteValuesOfATablature)
{
    CGuitarChordChunk& symbol =
        CGuitarChordChunk::Insert(Edit(), Measure(0, 1), Event(0, 1, 0).GetPosition(), CGuitarChunkData(), 0);
    symbol.SetPitchWithUndo(Edit(), HeightAt(13));
    RunOnStaff(Tablature, 0, {Ok()});
    ASSERT_TRUE(Measure(0, 1).GetStaff().IsTablature());
    // Extents grow upwards, so the bottom of the chord symbol must not be lower than the top of
    // the note value under it.
    EXPECT_GE(StaffSign::Find(symbol)->GetExtent().bottom, ExtentOf(*Event(0, 1, 0).CollectVoices().front()).top);
}

TEST_F(PropertiesToolTest, ATablatureLeavesTheLetterOverItsBarAndTheGuitarItsName)
{
    constexpr int ElectricGuitar = 27;
    CStaff& staff = Measure(0, 0).GetStaff();
    staff.SetVoiceInstrumentWithUndo(Edit(), 0, ElectricGuitar);
    staff.SetNamesWithUndo(Edit(), "Electric Guitar", "E-Gt.");
    CTextChunk& letter = *CTextChunk::Insert(Edit(), Measure(0, 1), 2000, tags::Rehearsal);
    letter.SetPitchWithUndo(Edit(), HeightAt(34)); // clear of the note values that come under it
    ShowScore();
    // Converts the gap between the letter and the top line into a length on paper. The line
    // spacing can change with the staff type, so the same number of steps would not be the same
    // distance.
    const auto distance = [&] {
        const CMeasure& measure = *letter.GetMeasure();
        return (StaffSign(letter).GetExtent().bottom - ExtentOfLines(measure).top) *
               measure.GetParam(CMeasure::LineSpacing) / Steps(2);
    };
    const int32_t before = distance();
    RunOnStaff(Tablature, 0, {Ok()});
    ASSERT_TRUE(staff.IsTablature());
    EXPECT_NEAR(distance(), before, UnitsPerMillimetre / 10);
    // The staff takes on the tablature, but neither its own name nor its instrument may be
    // replaced by defaults.
    EXPECT_EQ(staff.GetName(), "Electric Guitar");
    EXPECT_EQ(staff.GetVoiceProgram(0), ElectricGuitar);
}

TEST_F(PropertiesToolTest, AnOrdinaryStaffKeepsItsClefsWhenItIsMadeOrdinary)
{
    const std::vector<uint8_t> before = Stored();
    // The type is confirmed without choosing another, so the staff becomes what it already is.
    // Even so, nothing in the file may change, clefs included.
    RunOnStaff(StaffProperties, 1, {Enter({{"check4", true}, {"applyto", 0}}), Ok()});
    EXPECT_EQ(Differences(AsFile(before), AsFile(Stored())), "");
}

TEST_F(PropertiesToolTest, AStaffChangesItsTypeInNoSingleLine)
{
    const std::vector<uint8_t> before = Stored();
    // Value 3 of "applyto" means the clicked line only, which is refused for a change of type. The
    // OK comes from a timer so that the message can take the next reply, and the dialog behind it
    // is then cancelled.
    RunOnStaff(StaffProperties, 0,
               {Enter({{"check4", true}, {"combo2", Text("1-line percussion")}, {"applyto", 3}}),
                [](QWidget& window) { QTimer::singleShot(0, &window, [&window] { Ok()(window); }); }, Ok(),
                [](QWidget& window) { static_cast<CDialog&>(*CWnd::FromWidget(&window)).Cancel(); }});
    EXPECT_EQ(Differences(AsFile(before), AsFile(Stored())), "");
}

TEST_F(PropertiesToolTest, TheNameBetweenTheStavesOfAPianoBelongsToThem)
{
    // The bottom line of the upper staff and the top line of the lower one. The click goes halfway
    // between them and 15 pixels to the left, where the name stands.
    const QPoint above = PointOn(LineOf(0, 0), 0, HeightAt(0));
    const QPoint below = PointOn(LineOf(1, 0), 0, HeightAt(8));
    // Set by the reply itself, so the test fails both if no window opens and if it is a different
    // one.
    bool isOpened = false;
    replies = {[&](QWidget& window) {
        isOpened = window.windowTitle() == Text("Staff properties");
        static_cast<CDialog&>(*CWnd::FromWidget(&window)).Cancel();
    }};
    Choose({}, PropertiesTool);
    ClickAt({above.x() - 15, (above.y() + below.y()) / 2});
    EXPECT_TRUE(isOpened);
}

TEST_F(PropertiesToolTest, HidingAStaffAsksFirst)
{
    const Reply okLater = [](QWidget& window) { QTimer::singleShot(0, &window, [&window] { Ok()(window); }); };
    // The question is answered through the dialog object rather than through a button of a box, as
    // Ok() would do.
    const auto answer = [](int button) -> Reply {
        return [=](QWidget& box) {
            auto& dialog = static_cast<CDialog&>(*CWnd::FromWidget(&box));
            button == answer::Yes ? dialog.OnOK() : dialog.Cancel();
        };
    };
    // After No the properties are still open, so OK can be pressed again and the question comes a
    // second time. Yes then hides the staff in the first line only.
    RunOnStaff(StaffProperties, 1,
               {Enter({{"check1", true}, {"radio1", true}, {"applyto", 3}}), okLater, answer(answer::No), okLater,
                answer(answer::Yes)});
    EXPECT_TRUE(!Measure(1, 0).IsVisible() && Measure(1, 5).IsVisible());

    // Opened from the upper staff, the dialog brings the hidden one back. With two bars to a line,
    // bars 0 to 5 make three lines.
    RunOnStaff(StaffProperties, 0, {Enter({{"check1", true}, {"applyto", 0}, {"check3", true}, {"spin1", 2}}), Ok()});
    EXPECT_TRUE(Measure(1, 0).IsVisible());
    EXPECT_EQ(Bars().GetPart().CollectLines().size(), 3u);
}

TEST_F(PropertiesToolTest, FilesOfTemplatesSurviveDamageAndFullDisks)
{
    DrumSetTemplates drums;
    TabTemplates tunings;
    DrumSetMap odd;
    // A space as the key is a case that a text file could lose. The search with key 0 further down
    // shows that it is read like an empty position.
    odd.SetKey(1, DrumSetMap::FirstPosition, ' ');
    ASSERT_TRUE(drums.Save("a\tb", odd) && tunings.Save("Standard 6-string", {1, 2}) && tunings.Save("My_Own", {127}));
    odd.SetKey(1, DrumSetMap::FirstPosition, 0);
    EXPECT_EQ(drums.FindNameOf(odd), odd == DrumSetMap() ? "<default>" : "a b");
    // Spaces in names are written as underscores, since a space separates the fields. After the
    // name come the number of strings and their keys, and the lines are sorted by name.
    EXPECT_EQ(Contents(tunings.GetPath()), "My_Own 1 127\nStandard_6-string 2 1 2\n");
    {
        // The disk counts as full only while this object lives, so the block must end before the
        // files are written again.
        const FullDisk full;
        EXPECT_FALSE(tunings.Save("third", {3}));
    }
    EXPECT_EQ(tunings.GetTunings().size(), 17u);

    const auto overwrite = [](const QString& path, const QByteArray& bytes) {
        QFile file(path);
        EXPECT_TRUE(file.open(QIODevice::WriteOnly) && file.write(bytes) == bytes.size());
    };
    // A fixed seed gives the same damage in each run, so a failure can be repeated.
    std::mt19937 random(1);
    for (const QString& path : {drums.GetPath(), tunings.GetPath()}) {
        const QByteArray whole = Contents(path);
        for (int round = 0; round < 200; ++round) {
            // Keeps at least one byte, as the next line takes a remainder by the size. Then one
            // bit is flipped, so a round tests both a file cut short and a wrong character.
            QByteArray damaged = whole.left(1 + int(random() % uint32_t(whole.size())));
            damaged.data()[random() % uint32_t(damaged.size())] ^= char(1 << random() % 8);
            overwrite(path, damaged);
            drums.Load();
            tunings.Load();
            // Whatever the damage, each tuning that is accepted must have a name and between 1 and
            // 20 strings.
            for (const auto& [name, tuning] : tunings.GetTunings())
                EXPECT_TRUE(!name.IsEmpty() && !tuning.pitches.empty() && tuning.pitches.size() <= 20);
        }
    }

    // Key 128 is above the highest, 127, and the count of two thousand million has only two
    // numbers after it. Both lines are dropped without the one between them being lost.
    const QByteArray damaged = "high 1 128\ngood 1 60\nmany 2000000000 1 2";
    overwrite(tunings.GetPath(), damaged);
    EXPECT_TRUE(tunings.Save("new", {61}));
    EXPECT_EQ(Contents(tunings.GetPath()), "good 1 60\nnew 1 61\n");
    // Saving over a damaged file first keeps its bytes beside it, so what could not be read is
    // still there.
    EXPECT_EQ(Contents(tunings.GetPath() + QStringLiteral(".damaged")), damaged);
}

} // namespace

} // namespace vx
