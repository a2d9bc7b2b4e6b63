/*
 * Drives the score editor's insert and delete tools with simulated clicks, drags and menu
 * commands, then reads the music back from the model. A test picks palette symbols, turns a
 * musical place into pixels and clicks there; the result is checked through chunk pointers, sizes,
 * undo counts or the short text notation of a bar. Many tests hand CheckRows a list of rows, each
 * with a name, an action and a check, and count on every row starting from the same music. Others
 * loop over tables and go back to a remembered undo count. After direct edits of the model they
 * usually show the score again, so that points and hit items come from the new layout. Answers to
 * dialogs are queued in replies before the click that opens the dialog.
 */
#include "Framework/Controls/StatusBarMac.h"
#include "Framework/Windows/WidgetHelpers.h"
#include "Resources/Commands.h"
#include "Score/Chunks/Midi/MidiChunk.h"
#include "Score/Chunks/Notes/ArpeggioChunk.h"
#include "Score/Chunks/Notes/NoteValueCodes.h"
#include "Score/Chunks/Notes/RestChunk.h"
#include "Score/Chunks/Notes/StemArticulations.h"
#include "Score/Chunks/Signs/ClefKinds.h"
#include "Score/Chunks/Signs/DynaSymbolChunk.h"
#include "Score/Chunks/Signs/GuitarChordChunk.h"
#include "Score/Chunks/Signs/KeySignatureChunk.h"
#include "Score/Chunks/Signs/TempoMarkChunk.h"
#include "Score/Chunks/Signs/TempoSymbolChunk.h"
#include "Score/Chunks/Signs/TextChunk.h"
#include "Score/Chunks/Spanners/BeamChunkData.h"
#include "Score/Chunks/Spanners/LongChunk.h"
#include "Score/Chunks/Spanners/LongChunkEnd.h"
#include "Score/Chunks/Spanners/LongPedalChunkData.h"
#include "Score/Chunks/Spanners/LongTremoloChunkData.h"
#include "Score/Chunks/Spanners/SlurChunkData.h"
#include "Score/Chunks/Spanners/TieChunkData.h"
#include "Score/Chunks/Spanners/TupletChunkData.h"
#include "Score/DocumentSettings.h"
#include "Score/Drawing/NoteSymbols.h"
#include "Score/Edits/MeasureBeaming.h"
#include "Score/Edits/PageRefill.h"
#include "Score/Edits/TextsOfPage.h"
#include "Score/Layout/BarSpacer.h"
#include "Score/Layout/FirstLayout.h"
#include "Score/Layout/RestPlacement.h"
#include "Score/Layout/ScorePage.h"
#include "Score/Layout/StaffSign.h"
#include "Score/Notes/AllMarks.h"
#include "Score/ShortScore.h"
#include "Score/SignsOverRests.h"
#include "UI/Controls/ToolSearchModel.h"
#include "UI/Controls/VXToolBtn.h"
#include "UI/EditingTest.h"
#include "UI/Palettes/PaletteSelectorDlg.h"
#include "UI/Palettes/PaletteWindows.h"
#include "UI/ScoreView/Editing/PaletteSymbols.h"

#include <QSpinBox>

#include <algorithm>
#include <array>
#include <cmath>
#include <set>

namespace vx {
namespace {

using namespace commands;

// Adds short forms for the tool gestures to the editing fixture. The checks rely on its ready-made
// music: bar 1 of the upper staff holds four quarters on step 3 (key 69 under a treble clef), and
// bars 0 to 2 stand on the first line, 3 to 5 on the second. Staff, bar and event indices count
// from zero; step 0 is the lowest line of a staff and step 8 its highest.
class InsertToolTest : public EditingTest
{
protected:
    // Selects the symbols first and clicks afterwards, so the click acts with exactly this choice.
    // Several symbols combine, as a half note with a dot. Tests use the right button to ask for
    // the other variant, such as a stem turned round or a tie on the other side.
    void Put(std::initializer_list<CommandId> symbols, QPoint point, Qt::MouseButton button = Qt::LeftButton)
    {
        Choose(symbols);
        ClickAt(point, button);
    }
    // Clicks with the delete tool. The symbols say what may be taken, so a staccato symbol leaves
    // an accent on the same note alone; an empty list takes whatever lies under the point.
    void Erase(std::initializer_list<CommandId> symbols, QPoint point)
    {
        Choose(symbols, DeleteTool);
        ClickAt(point);
    }
    // Draws a frame with the symbol, in the default music around the four notes of bar 1. An
    // upward drag begins below the notes, and for most spanners the side where the drag began
    // becomes the side of the symbol.
    void Band(CommandId symbol, bool upward = false)
    {
        Choose({symbol});
        DragBand(upward);
    }
    // Brings the music back to an earlier undo count, which lets a loop run its next case on the
    // same score. Changes made without an undo step of their own are not counted here; they vanish
    // only if the object they were made on is undone too.
    void UndoBackTo(size_t steps) const
    {
        // The second condition ends the loop when Undo reports failure; without it, a history that
        // cannot go back any further would spin for ever.
        while (History().UndoCount() > steps && History().Undo()) {
        }
        ShowScore();
    }
    // Gives one bar of a staff in the notation that WriteShortScore reads. In "4:57 4:r 2:57 &
    // 4:41", 4 and 2 are note values, 57 and 41 MIDI keys, r a rest, and & begins the next voice.
    // A closing ! marks a bar that does not add up: "2:50 4:50 2:50!" holds five quarters. The bar
    // index must exist, because at() does not check it gracefully.
    std::string ListBar(int staff, int bar) const
    {
        return QString::fromStdString(ListShortScore(Bars(), staff)).split(QStringLiteral(" | ")).at(bar).toStdString();
    }
    // Finds the first chunk with the tag in a bar, or null if there is none. The cast is
    // unchecked, so the class asked for must be the one that belongs to the tag. Tests that only
    // need the common interface leave the class at its default.
    template <class Chunk = CMeasureChunk>
    Chunk* Sign(int staff, int bar, RecordTag tag) const
    {
        return static_cast<Chunk*>(Measure(staff, bar).FindChunkByTag(tag));
    }
};

TEST_F(InsertToolTest, SaysWhereToClickWhenASymbolMissesItsNoteOrBarline)
{
    // Remembered so that the end of the test can show that none of the refused clicks left an undo
    // step, which a user would otherwise have to step back over without seeing a change.
    const size_t steps = History().UndoCount();
    for (const CommandId symbol : {PaletteFermata, PaletteStaccato, PaletteSharp, PaletteTie, PaletteEndingOpen}) {
        Put({symbol}, PointOf({0, 3, 2, 4})); // in an empty bar
        const QString message = app->GetFrame()->GetCurrentFrame()->GetStatusBar()->GetMessage();
        EXPECT_TRUE(message.contains(QLatin1String("until it turns green"))) << symbol << message.toStdString();
    }
    // These symbols span several notes or several heads, so a click cannot say what they should
    // cover. The hint therefore differs from that of the first group: it asks for a frame instead
    // of a better aim.
    for (const CommandId symbol : {PaletteRitenuto, PaletteSlur, PaletteCrescendoHairpin, PaletteTriplet,
                                   PaletteOttavaAlta, PaletteTrill, PaletteArpeggio}) {
        Put({symbol}, PointOf({0, 3, 2, 4}));
        const QString message = app->GetFrame()->GetCurrentFrame()->GetStatusBar()->GetMessage();
        EXPECT_TRUE(message.contains(QLatin1String("Draw a frame"))) << symbol << message.toStdString();
    }
    EXPECT_EQ(History().UndoCount(), steps);
}

// Compares the stored bytes before the note was put in with those after Undo. A voice that is
// created for the note and then undone must not leave a channel, or anything else that would be
// saved, behind.
TEST_F(InsertToolTest, ANewVoiceThatIsUndoneLeavesNoTraceInTheFile)
{
    AddNote({1, 1, 0, 3}); // Its channel is behind those of the upper staff.
    ShowScore();
    const std::vector<uint8_t> before = Stored();
    // Takes the x of the first note but the y of the lowest line. The note there is at step 3, so
    // the click falls three steps below its head and starts a second voice instead of adding to
    // the chord.
    Put({PaletteNoteQuarter}, {PointOf(Note(0)).x(), PointOf({0, 1, 0, 0}).y()});
    EXPECT_TRUE(Measure(0, 1).HasVoice(1));
    Run(Undo);
    EXPECT_EQ(Differences(AsFile(before), AsFile(Stored())), "") << "although the note is still heard";
}

// Bars 2 and 3 lie on different lines, so the frame runs from the right end of one line to the
// left end of the next. The slur must cover just the note at each corner, whichever corner the
// drag starts from and even when both corners miss the heads by some pixels.
TEST_F(InsertToolTest, ASlurLeadsFromTheLastNoteOfALineToTheFirstOfTheNext)
{
    for (const At& at : {At{0, 2, 3, 3}, {0, 3, 0, 3}, {0, 3, 2, 3}})
        AddNote(at);
    ShowScore();
    const CStemChunk& last = Stem(0, 2, 2);
    const CStemChunk& first = Stem(0, 3, 0);
    const QPoint from = PointOf(*last.GetNote(0));
    const QPoint to = PointOf(*first.GetNote(0));
    // Makes sure that the second note really is drawn on a lower line; with both on one line the
    // test would not look at a line break at all.
    ASSERT_GT(to.y(), from.y());
    // The offset is added at the first note and subtracted at the second, so (12, 0) makes the
    // frame reach 12 pixels less far at both ends, and (-8, 0) makes it 8 pixels too large at
    // both.
    for (const QPoint aside :
         {QPoint(0, 0), QPoint(5, -5), QPoint(-5, -5), QPoint(-8, 0), QPoint(12, 0), QPoint(0, 10)}) {
        for (const bool upward : {false, true}) {
            Row row = {"",
                       [&] {
                           Choose({PaletteSlur});
                           upward ? DragMouse(to - aside, from + aside) : DragMouse(from + aside, to - aside);
                       },
                       [&] {
                           // The size is asserted before the two elements are read, since indexing
                           // a shorter list would be undefined. The order is that of the music, so
                           // an upward drag must give the same pair as a downward one.
                           const auto& covered = FindSpanner(tags::Slur)->GetCovered();
                           ASSERT_EQ(covered.size(), 2u) << aside.x() << upward;
                           EXPECT_TRUE(covered[0] == &last && covered[1] == &first)
                               << aside.x() << ' ' << aside.y() << upward;
                       }};
            CheckRows({row});
        }
    }
}

// Gives the first event a second head, so that the refusal comes from the gesture and not from a
// lack of notes to roll. Neither the undo history nor the event may change.
TEST_F(InsertToolTest, AClickWithTheArpeggioAsksForAFrame)
{
    InsertNote(Edit(), Stem(0, 1, 0), NotePositionAt(5));
    ShowScore();
    const size_t steps = History().UndoCount();
    Put({PaletteArpeggio}, PointOf(Note(0)));
    EXPECT_EQ(History().UndoCount(), steps);
    EXPECT_EQ(Event(0, 1, 0).GetArpeggio(), nullptr);
}

// Puts a syllable under the four notes and then draws a symbol between them and the words. Heights
// grow upward here, so words that make way get a smaller lyric position.
TEST_F(InsertToolTest, WordsMakeRoomForWhatIsDrawnAboveThem)
{
    for (size_t index = 0; index < 4; ++index)
        Event(0, 1, index).SetLyricTextWithUndo(Edit(), 0, "la", ' ');
    ShowScore();
    const int32_t height = LineOf(0, 1).GetLyricPosition();
    // Demands two things at once: the words stand below the foot of the symbol, and lower than
    // they stood before. With the foot at -20 and an old height of -15 the new position must be
    // under -20; had the foot been at -10, it must still be under -15.
    const auto standUnder = [&](int32_t foot) { EXPECT_LT(LineOf(0, 1).GetLyricPosition(), std::min(foot, height)); };
    CheckRows({{"a hairpin", [&] { Band(PaletteCrescendoHairpin, true); },
                [&] { standUnder(StaffSign(*FindSpanner(tags::Hairpin)).GetOuterEdge()); }},
               {"a triplet", [&] { Band(PaletteTriplet, true); },
                [&] {
                    // The start height of a tuplet is that of its bracket. The number reaches
                    // further down, so its height is taken off before the words are compared with
                    // it.
                    constexpr int32_t HeightOfNumber = 3 * HeightOfStep;
                    standUnder(static_cast<const CTupletChunkData&>(*FindSpanner(tags::Tuplet)).GetStartHeight() -
                               HeightOfNumber);
                }}});
}

// A tie under heads at step -8 hangs well below the staff, where the words would stand. The first
// two events get such a head because a tie needs the same pitch in the next chord.
TEST_F(InsertToolTest, WordsMakeRoomForTheTiesOfALowNote)
{
    for (const size_t index : {0, 1})
        InsertNote(Edit(), Stem(0, 1, index), NotePositionAt(-8));
    const CNoteChunk& low = *Stem(0, 1, 0).GetNote(0);
    // Guards the assumption that index 0 of the chord is the new low head and not the one on step
    // 3. The tie would otherwise be put on the upper note and push nothing down.
    ASSERT_EQ(low.GetPosition(), NotePositionAt(-8));
    for (size_t index = 0; index < 4; ++index)
        Event(0, 1, index).SetLyricTextWithUndo(Edit(), 0, "la", ' ');
    ShowScore();
    const int32_t height = LineOf(0, 1).GetLyricPosition();
    CheckRows({{"a tie", [&] { Put({PaletteTie}, PointOf(low)); },
                [&] { EXPECT_LT(LineOf(0, 1).GetLyricPosition(), height); }}});
}

// Puts two symbols over the same four notes in both orders and expects the same stacking: the
// inner one nearer the notes, the outer one above it. So a later symbol may have to slip under one
// that is already there.
TEST_F(InsertToolTest, SymbolsOverTheSameNotesMakeWayForEachOther)
{
    // A further triplet may bring up a question about making the others of its kind. The loop
    // draws several without queued answers, so the suggestion is switched off.
    ActiveDocument()->SetPageBool(setting::SuggestTuplets, false);
    const auto itemOf = [&](RecordTag tag) -> const HitItem& {
        LineOf(0, 1);
        return *FindSpanner(tag)->GetFirstPiece()->FindHandleItem(nullptr);
    };
    using Symbol = std::pair<CommandId, RecordTag>;
    // Pairs the command that draws a symbol with the tag under which its spanner is found
    // afterwards; the two belong to different enumerations and cannot be derived from each other.
    const Symbol triplet = {PaletteTriplet, tags::Tuplet}, slur = {PaletteSlur, tags::Slur},
                 trill = {PaletteTrill, tags::Trill}, ritenuto = {PaletteRitenuto, tags::Accelerando},
                 octaveLine = {PaletteOttavaAlta, tags::OctaveLine};
    // Of a rit. only the letters count, which stand beside the highest point of the slur.
    const std::pair<Symbol, Symbol> innerAndOuter[] = {{triplet, ritenuto}, {triplet, octaveLine}, {slur, octaveLine},
                                                       {trill, ritenuto},   {trill, octaveLine},   {triplet, trill}};
    for (const auto& [inner, outer] : innerAndOuter) {
        for (const bool innerFirst : {true, false}) {
            const size_t steps = History().UndoCount();
            Band(innerFirst ? inner.first : outer.first);
            Band(innerFirst ? outer.first : inner.first);
            // In a hit item, bottom is the upper side and top the lower one, because heights grow
            // upward. The line therefore says that the upper side of the inner symbol is no higher
            // than the lower side of the outer one; touching is allowed.
            EXPECT_LE(itemOf(inner.second).bottom, itemOf(outer.second).top)
                << inner.first << ' ' << outer.first << innerFirst;
            UndoBackTo(steps);
        }
    }
}

// Lowers the letters by their own height after they were placed, so that they no longer stand
// where the layout would put them. The octave line has to go by where they are now.
TEST_F(InsertToolTest, AnOctaveLineKeepsClearOfLettersThatWereMoved)
{
    constexpr int32_t HeightOfLetters = 3 * HeightOfStep;
    const std::pair<CommandId, RecordTag> words[] = {{PaletteRitenuto, tags::Accelerando},
                                                     {PaletteCrescendoWord, tags::Crescendo}};
    for (const auto& [symbol, tag] : words) {
        const size_t steps = History().UndoCount();
        Band(symbol);
        CLongChunkData& word = *FindSpanner(tag);
        word.SetBasePitch(word.GetBasePitch() - HeightOfLetters);
        ShowScore();
        Band(PaletteOttavaAlta);
        const Extent letters = StaffSign(word).GetExtent(),
                     line = StaffSign(*FindSpanner(tags::OctaveLine)).GetExtent();
        // Both extents run from bottom up to top, unlike hit items. The line may pass above the
        // letters or below them; what must not happen is that the two ranges overlap.
        EXPECT_TRUE(line.bottom > letters.top || line.top < letters.bottom) << symbol;
        UndoBackTo(steps);
    }
}

// The upper staff has notes so low that the frame catches them, while the frame encloses the lower
// staff and its four notes. The staff that the frame goes around wins over the one that merely
// hangs into it.
TEST_F(InsertToolTest, ARitardandoBelongsToTheStaffThatItsFrameGoesAround)
{
    constexpr int Low = -7; // so that it reaches into the frame
    WriteShortScore(Edit(), Bars(), 1, "1:r | 4:50 4:50 4:50 4:50");
    for (const double beat : {0, 1, 2, 3})
        AddNote({0, 1, beat, Low});
    ShowScore();
    Choose({PaletteRitenuto});
    // Starts at the height of the low notes, a little left of the first, and ends two steps below
    // the lower staff, right of the last note. This takes in the four quarters of staff 1 but
    // nothing of the upper staff itself.
    DragMouse(PointOf({0, 1, -0.3, Low}), PointOf({1, 1, 3.4, -2}));
    EXPECT_EQ(FindSpanner(tags::Accelerando, 0), nullptr);
    ASSERT_NE(FindSpanner(tags::Accelerando, 1), nullptr);
    EXPECT_EQ(FindSpanner(tags::Accelerando, 1)->GetCovered().size(), 4U);
}

// The chord sits at the very start of bar 1, right behind the barline after bar 0, so its diagram
// takes the place where the coda would stand by itself.
TEST_F(InsertToolTest, ACodaStandsOverTheDiagramOfAChord)
{
    CGuitarChunkData chord;
    chord.root = 1;
    CGuitarChordChunk& symbol = CGuitarChordChunk::Insert(Edit(), Measure(0, 1), 0, chord);
    ShowScore();
    Put({PaletteCoda}, PointOf(BarlineAfter(0)));
    ASSERT_EQ(BarlineAfter(0).GetJumps().size(), 1U);
    // One step is taken off the pitch of the jump to get its lower edge, which must be higher than
    // the top of the chord together with its diagram.
    const int32_t foot = BarlineAfter(0).GetJumps().front()->GetPitch() - HeightOfStep;
    EXPECT_GT(foot, StaffSign(symbol).GetExtent().top);
}

// Uses chord names without diagrams, so the name alone decides the height. It is put over the
// middle of the triplet, and its lower edge may touch the top of the bracket but not cut into it.
TEST_F(InsertToolTest, AChordNameStandsOverTheBracketOfATuplet)
{
    Run(ChordNameOnly);
    Band(PaletteTriplet);
    // The chord tool opens a dialog at the click, so the answer has to be queued before Put; the
    // chord is taken as the dialog offers it.
    replies = {Press(QDialogButtonBox::Ok)};
    Put({PaletteGuitarChord}, PointOf({0, 1, 1.5, 16}));
    const auto* tuplet = static_cast<const CTupletChunkData*>(FindSpanner(tags::Tuplet));
    auto* name = Sign<CGuitarChordChunk>(0, 1, tags::GuitarChord);
    ASSERT_TRUE(tuplet != nullptr && name != nullptr);
    EXPECT_GE(StaffSign(*name).GetExtent().bottom, ExtentOfTuplet(*tuplet).top);
}

/// It hangs on the last line of the page, which the words above a symbol send to the next one.
TEST_F(InsertToolTest, TheCopyrightStaysOnItsPageWhenChordSymbolsTakeTheRoomOfALine)
{
    Run(ChordNameOnly);
    // The syllables are part of how much height the first line needs, and so of how little room
    // remains when a chord symbol comes.
    for (const int index : {0, 1, 2, 3})
        Event(0, 1, index).SetLyricTextWithUndo(Edit(), 0, "la", ' ');
    CGuitarChordChunk& neighbour = CGuitarChordChunk::Insert(Edit(), Measure(1, 2), 0, {});
    neighbour.SetPitch(HeightAt(30)); // The new one gets its height.
    ShowScore();
    FillPageAboveCopyright();
    // Looks the page up at each call, because the actions change which lines stand on it.
    const auto page = [this]() -> const ScorePage& { return LineOf(0, 0).GetSystemLine().GetPage(); };
    // Checks one way of losing the room. It begins with two lines and one text at the foot;
    // afterwards one line has gone to the next page while the foot text is still here. The closing
    // Undo gives the second case its two lines back. A failed ASSERT leaves only this lambda, not
    // the whole test.
    const auto staysWhen = [&](const char* what, const std::function<void()>& act) {
        SCOPED_TRACE(what);
        ASSERT_TRUE(page().GetLines().size() == 2 && FindFoot(page()).size() == 1);
        act();
        ASSERT_EQ(page().GetLines().size(), 1U);
        EXPECT_EQ(FindFoot(page()).size(), 1U);
        Run(Undo);
    };
    staysWhen("a symbol comes", [&] {
        replies = {Press(QDialogButtonBox::Ok)};
        Put({PaletteGuitarChord}, PointOf({1, 1, 0, 12}));
    });
    // Prepares the second case: the existing symbol returns to a usual height and moves to bar 1
    // on the first line. It then costs no extra line until the diagrams are switched on.
    neighbour.SetPitch(HeightAt(14));
    neighbour.MoveToMeasure(Edit(), Measure(1, 1), 0);
    ShowScore();
    staysWhen("the symbols get diagrams", [] { Run(ChordNameAndFrets); });
}

// Goes through what a click with a note or rest symbol can mean, depending on what lies under or
// near the pointer: a new event, a new value, another head, another voice, or the place of a rest.
TEST_F(InsertToolTest, PutsNotesAndRestsIn)
{
    const auto empty = [&](int step) { return PointOf({0, 3, 1, step}); };
    // Bar 4 gets a hidden quarter rest on beat 1, which must give way to a note as a visible one
    // would. Bar 2 of the lower staff gets two quarter rests, the first shown and the second
    // hidden.
    CVerticalEventChunk& free = InsertVerticalEvent(Edit(), Measure(0, 4), PositionOf({0, 4, 1}));
    InsertRest(Edit(), free, -1, duration::Quarter)->HideWithUndo(Edit(), true);
    for (const double beat : {0, 1})
        InsertRest(Edit(), InsertVerticalEvent(Edit(), Measure(1, 2), PositionOf({1, 2, beat})), 0, duration::Quarter)
            ->HideWithUndo(Edit(), beat > 0);
    AddNote({0, 5, 0, 3}).SetDurationCodeWithUndo(Edit(), duration::Eighth);
    ShowScore();
    // Clicks close behind a head, three quarters of its width from its right edge and one step
    // higher. That is near enough to be mistaken for the same chord, yet it should start the next
    // event.
    const auto putBehind = [&](const CVerticalEventChunk& event) {
        const StaffLine& line = LineOf(0, event.GetMeasure()->GetIndex());
        const HitItem& head = *event.CollectStems().front()->GetNote(0)->GetFirstHandleItem();
        Put({PaletteNoteQuarter}, PointOn(line, head.right + (head.right - head.left) * 3 / 4, HeightAt(4)));
    };
    CheckRows({
        {"a note on the second space", [&] { Put({PaletteNoteQuarter}, empty(3)); },
         [&] { EXPECT_TRUE(Stem(0, 3, 0).GetNote(0)->GetMidiKey() == 69 && !Stem(0, 3, 0).IsStemDown()); }},
        {"dotted, on the middle line",
         [&] {
             Put({PaletteNoteHalf, PaletteDot}, empty(4));
         },
         [&] { EXPECT_TRUE(Stem(0, 3, 0).GetLength(true) == 3 * QuarterNote && Stem(0, 3, 0).IsStemDown()); }},
        {"the right button turns its stem", [&] { Put({PaletteNoteQuarter}, empty(3), Qt::RightButton); },
         [&] { EXPECT_TRUE(Stem(0, 3, 0).IsStemDown()); }},
        {"a second voice below the first turns its stems away",
         [&] {
             // Same column as the first note but on the lowest line. The first stem has to end up
             // pointing up and the new one down, so that the two voices stay apart.
             Put({PaletteNoteQuarter}, {PointOf(Note(0)).x(), PointOf({0, 1, 0, 0}).y()});
         },
         [&] {
             const auto stems = Event(0, 1, 0).CollectStems();
             EXPECT_TRUE(stems.size() == 2 && !stems[0]->IsStemDown() && stems[1]->IsStemDown());
         }},
        {"a grace note with a cross",
         [&] {
             Put({PaletteNote8th, PaletteAcciaccatura, PaletteHeadX}, empty(3));
         },
         [&] { EXPECT_TRUE(Event(0, 3, 0).IsGrace() && Stem(0, 3, 0).GetNote(0)->GetHeadKind() == 5); }},
        {"another value for a note", [&] { Put({PaletteNoteHalf}, PointOf(Note(1))); },
         [&] { EXPECT_EQ(Stem(0, 1, 1).GetDurationCode(), duration::Half); }},
        {"a note of another length beside a stem, which begins a voice",
         [&] {
             // The click is on the stem at step 7, four steps above the head. Because an eighth
             // differs from the quarter there, it cannot join the chord; the quarter keeps its
             // value and the event gets a second stem.
             Put({PaletteNote8th}, {PointOf(Stem(0, 1, 1)).x(), PointOf({0, 1, 1, 7}).y()});
         },
         [&] {
             EXPECT_EQ(Stem(0, 1, 1).GetDurationCode(), duration::Quarter);
             EXPECT_EQ(Event(0, 1, 1).CollectStems().size(), 2u);
         }},
        {"one right before a chord, which joins it",
         [&] {
             // A fifth of a head to the left still counts as the same column, so the event gets a
             // second stem instead of a new event being squeezed in before it.
             const HitItem& head = *Note(1).GetFirstHandleItem();
             const int32_t justBefore = head.left - (head.right - head.left) / 5;
             Put({PaletteNoteQuarter}, PointOn(LineOf(0, 1), justBefore, HeightAt(-2)));
         },
         [&] { EXPECT_EQ(Event(0, 1, 1).CollectStems().size(), 2u); }},
        {"a head on a stem", [&] { Put({PaletteCluster}, PointOf(Stem(0, 1, 1))); },
         [&] { EXPECT_EQ(Stem(0, 1, 1).GetNotes().size(), 2u); }},
        {"a head that would cover a chord's column",
         [&] {
             // The new head would overlap the column of the chord, as it begins a quarter of a
             // head behind it. The bar must keep its four events, since another one there would be
             // drawn over the chord.
             const StaffLine& line = LineOf(0, 1);
             const int32_t head = HeadWidth(line.GetStaffSpace(), false);
             const HitItem& column = *Event(0, 1, 1).GetFirstHandleItem();
             Put({PaletteNoteQuarter}, PointOn(line, column.right + head / 4, HeightAt(11)));
         },
         [&] { EXPECT_EQ(Measure(0, 1).CollectVerticalEvents().size(), 4u); }},
        {"the next note, right behind the head of the last one", [&] { putBehind(Event(0, 1, 3)); },
         [&] { EXPECT_EQ(Measure(0, 1).CollectVerticalEvents().size(), 5u); }},
        {"the same under the flag of an eighth", [&] { putBehind(Event(0, 5, 0)); },
         [&] { EXPECT_EQ(Measure(0, 5).CollectVerticalEvents().size(), 2u); }},
        {"all selected notes at once",
         [&] {
             // With two notes selected, the click on one of them changes both. The bar then holds
             // eighth, quarter, eighth, quarter, that is 1/2 + 1 + 1/2 + 1 = 3 quarters.
             Stem(0, 1, 0).Select();
             Stem(0, 1, 2).Select();
             Put({PaletteNote8th}, PointOf(Note(0)));
         },
         [&] { EXPECT_EQ(Measure(0, 1).GetContentLength(), 3 * QuarterNote); }},
        {"a rest", [&] { Put({PaletteRest8th}, empty(4)); },
         [&] { EXPECT_EQ(Event(0, 3, 0).GetVoiceChunk(0)->GetCommandId(), PaletteRest8th); }},
        {"a note in place of a hidden rest",
         [&] {
             Put({PaletteNoteQuarter}, PointOf({0, 4, 1, 3}));
         },
         [&] { EXPECT_EQ(Measure(0, 4).GetContentLength(), QuarterNote); }},
        {"another value for a rest", [&] { Put({PaletteRestHalf}, PointOf(*Event(0, 2, 0).GetVoiceChunk(0))); },
         [&] { EXPECT_EQ(Event(0, 2, 1).GetTime(), 2 * QuarterNote); }},
        {"for all selected rests, of which the first takes the time of the second",
         [&] {
             // Both rests become halves, but the first needs the time of the second and swallows
             // it. The content is then one half, two quarters long, and not two halves.
             for (const size_t index : {0, 1})
                 Event(1, 2, index).GetVoiceChunk(0)->Select();
             Put({PaletteRestHalf}, PointOf(*Event(1, 2, 0).GetVoiceChunk(0)));
         },
         [&] { EXPECT_EQ(Measure(1, 2).GetContentLength(), 2 * QuarterNote); }},
    });

    // Step 21 is far above the highest line at step 8. Such a click means no staff, and the
    // history must show that nothing was put in.
    const size_t steps = History().UndoCount();
    Put({PaletteNoteQuarter}, PointOf({0, 0, 2, 21}));
    EXPECT_EQ(History().UndoCount(), steps) << "too far above the staff";
}

// Builds a crowded gap between two staves, where the nearest staff is the wrong guess: notes and
// signs of one staff are drawn on or near the other. A click on something visible must act on that
// thing and not on the staff that is closer.
TEST_F(InsertToolTest, WhatIsClickedIsMeantWhicheverStaffIsNearer)
{
    // The step difference that makes a note of the upper staff appear on the staff below, while it
    // stays in the upper staff's measure.
    constexpr int32_t OnStaffBelow = PositionOnStaffBelow - PositionOnOwnStaff;
    StaffLine& upper = LineOf(0, 3);
    // Widens the space under the upper staff and takes away that above the lower one, so the low
    // note and the high rest have room to stand on the far side of the middle.
    upper.SetSpaceBelowWithUndo(Edit(), 5 * upper.GetStaffSpace());
    LineOf(1, 3).SetSpaceAboveWithUndo(Edit(), 0);
    CStemChunk& low = AddNote({0, 3, 1, -10});
    AddNote({0, 3, 2, 3 + OnStaffBelow});
    AddNote({1, 3, 2, 3}).HideWithUndo(Edit(), true); // It plays what the other one shows.
    CDynaSymbolChunk& dynamic = InsertDynamic(Edit(), Measure(0, 3), CDynaSymbolChunk::F, PositionOf({0, 3, 0}));
    dynamic.SetPitch(HeightAt(12 + OnStaffBelow));
    // This event has the index 1 in its bar, since the hidden note on beat 2 comes before it. The
    // rest is lifted to step 16, up near the other staff.
    CVerticalEventChunk& pause = InsertVerticalEvent(Edit(), Measure(1, 3), PositionOf({1, 3, 3}));
    InsertRest(Edit(), pause, 0, duration::Quarter)->SetPitch(NotePositionAt(16));
    ShowScore();
    // Pixels grow downward. The low note has to lie past the middle between step 0 of the upper
    // staff and step 8 of the lower one, or the nearest staff would be the right one anyway.
    ASSERT_GT(PointOf(low).y(), (PointOf({0, 3, 1, 0}).y() + PointOf({1, 3, 1, 8}).y()) / 2);
    CheckRows({{"another value", [&] { Put({PaletteNoteHalf}, PointOf(*Stem(0, 3, 0).GetNote(0))); },
                [&] { EXPECT_EQ(Stem(0, 3, 0).GetDurationCode(), duration::Half); }},
               {"another value for a note on the other staff",
                [&] { Put({PaletteNoteHalf}, PointOf(*Stem(0, 3, 1).GetNote(0))); },
                [&] {
                    // The note is shown on the lower staff but belongs to the upper one, so its
                    // value changes there. The hidden note under it must not gain a second voice
                    // from the click.
                    EXPECT_EQ(Stem(0, 3, 1).GetDurationCode(), duration::Half);
                    EXPECT_EQ(Event(1, 3, 0).CountVoices(), 1);
                }},
               {"a note in the place of a high rest",
                [&] { Put({PaletteNoteQuarter}, PointOf(*Event(1, 3, 1).GetVoiceChunk(0))); },
                [&] { EXPECT_EQ(Event(1, 3, 1).GetVoiceChunk(0)->tag, tags::Stem); }},
               {"an accidental", [&] { Put({PaletteSharp}, PointOf(*Stem(0, 3, 1).GetNote(0))); },
                [&] { EXPECT_EQ(Stem(0, 3, 1).GetNote(0)->GetAccidental(), CNoteChunk::Sharp); }},
               {"a dynamic under a low note", [&] { Put({PaletteDynamicF}, PointOf(low) + QPoint(0, 12)); },
                [&] { EXPECT_TRUE(Sign<>(1, 3, tags::Dynamic)->IsHidden()) << "It has come from the other hand."; }},
               {"a dynamic that is deleted", [&] { Erase({}, PointOf(*Sign<>(0, 3, tags::Dynamic))); },
                [&] { EXPECT_EQ(Sign<>(0, 3, tags::Dynamic), nullptr); }}});
}

// A note takes over the time of the rest it is clicked on. If it is shorter, rests fill what is
// left; if it is longer, the bar grows too long and is marked so, while the notes behind stay in
// the text.
TEST_F(InsertToolTest, AClickOnARestPutsTheNoteInItsPlace)
{
    const struct
    {
        const char* before;
        size_t index;
        CommandId symbol;
        const char* after;
        std::vector<int> asides = {-7, 0, 7}; ///< in pixels; the note need not hit it exactly
    } cases[] = {
        {"4:r 4:r 2:50", 1, PaletteNoteQuarter, "4:r 4:50 2:50"},
        {"2:r 2:50", 0, PaletteNote8th, "8:52 8:r 4:r 2:50"}, // The others stay at their times.
        {"4:r 4:50 2:50", 0, PaletteNoteHalf, "2:50 4:50 2:50!"},
        {"4:57 4:r 2:57 & 4:41 4:41 2:41", 1, PaletteNoteQuarter, "4:57 4:50 2:57 & 4:41 4:41 2:41"},
        {"2:57 2:r & 2:41", 1, PaletteNoteHalf, "2:57 2:52 & 2:41 2:r"}, // It has served both.
        {"4.:r 8:50 2:50", 0, PaletteRestQuarter, "4:r 8:50 2:50!", {0}},
    };
    for (const auto& row : cases) {
        for (const int aside : row.asides) {
            SCOPED_TRACE(row.before + std::string(", aside: ") + std::to_string(aside));
            const size_t steps = History().UndoCount();
            WriteShortScore(Edit(), Bars(), 1, std::string("1:r | 1:r | 1:r | ") + row.before);
            // Turns the stems of the second voice so that both voices point apart, as they would
            // in music written by hand; the text notation itself says nothing about stems.
            for (const CVerticalEventChunk* event : Measure(1, 3).CollectVerticalEvents()) {
                if (CDurationChunk* lower = event->GetVoiceChunk(1))
                    lower->FlipStem(Edit());
            }
            ShowScore();
            // Shows that the written music reads back as it was given, so a later difference must
            // come from the click.
            EXPECT_EQ(ListBar(1, 3), row.before);
            Put({row.symbol}, PointOf(*Event(1, 3, row.index).GetVoiceChunk(0)) + QPoint(aside, 0));
            EXPECT_EQ(ListBar(1, 3), row.after);
            UndoBackTo(steps);
        }
    }
}

// Chord names are entered over an empty bar, then quarters, halves or rests are put in under them
// with automatic spacing on. Spacing moves positions about, but the names must keep counting from
// beats 0, 2 and 3.
TEST_F(InsertToolTest, ChordNamesKeepTheirBeatsWhileTheTuneIsWrittenUnderThem)
{
    // Integer division drops the part of the beat behind the point, so names at 0.3, 2.3 and 3.3
    // beats are listed as 0, 2 and 3. What is compared is the beat, not the exact position.
    const auto listTimes = [&] {
        std::vector<int32_t> times;
        for (const auto& chunk : Measure(1, 3).GetChunks()) {
            if (chunk->tag == tags::GuitarChord)
                times.push_back(chunk->GetTime() / QuarterNote);
        }
        return times;
    };
    // The first argument clears mode bits and the second sets them, so this call turns automatic
    // spacing on and leaves the other modes as they are.
    Palette().SetModeBits(0, editmode::AutoSpacing);
    for (const CommandId symbol : {PaletteNoteQuarter, PaletteNoteHalf, PaletteRestQuarter}) {
        const size_t steps = History().UndoCount();
        WriteShortScore(Edit(), Bars(), 1, "1:r | 1:r | 1:r | 1:r");
        const int count = symbol == PaletteNoteHalf ? 2 : 4;
        {
            // Holds the three insertions in one edit level, which ends with the inner braces,
            // before the score is shown and clicked.
            const EditLevel step(Edit(), undo::InsertText);
            for (const double beat : {0.3, 2.3, 3.3})
                CGuitarChordChunk::Insert(Edit(), Measure(1, 3), PositionOverRest(Measure(1, 3), beat * QuarterNote),
                                          {});
        }
        ShowScore();
        ASSERT_EQ(listTimes(), (std::vector<int32_t>{0, 2, 3}));
        for (int note = 0; note < count; ++note) {
            const StaffLine& line = LineOf(1, 3);
            // Aims at the middle of the place each note would have by itself: with four notes at
            // 1/8, 3/8, 5/8 and 7/8 of the bar, with two halves at 1/8 and 5/8. The line and the x
            // are taken anew for each note, because spacing may have moved them.
            Put({symbol}, PointOn(line,
                                  Measure(1, 3).GetDrawnX() +
                                      Measure(1, 3).XOfPosition(MeasureWidth / 8 + note * (MeasureWidth / count)),
                                  HeightAt(4)));
        }
        EXPECT_EQ(listTimes(), (std::vector<int32_t>{0, 2, 3})) << symbol;
        UndoBackTo(steps);
    }
}

// A dynamic at the far edge of its note's range is the one most easily taken over by a new
// neighbour. Three eighths are put right behind it in turn, and it must still belong to the first
// note each time.
TEST_F(InsertToolTest, ADynamicStaysWithItsNoteWhenAnotherIsPutRightBehindIt)
{
    Palette().SetModeBits(0, editmode::AutoSpacing);
    WriteShortScore(Edit(), Bars(), 1, "1:r | 1:r | 1:r | 4:60 4:62");
    CMeasure& measure = Measure(1, 3);
    const CVerticalEventChunk& first = *measure.CollectVerticalEvents().front();
    ShowScore();
    // Walks to the right from the note until the next position would count for another event. What
    // remains is the last position that still belongs to the first note.
    int32_t right = first.GetPosition();
    while (measure.FindEventOfSign(right + 1) == &first)
        ++right;
    const CMeasureChunk& dynamic = InsertDynamic(Edit(), measure, CDynaSymbolChunk::P, right);
    ShowScore();
    for (int note = 0; note < 3; ++note) {
        // Clicks one head's width behind the dynamic. It is worked out from the current position
        // each time, since automatic spacing may shift the sign along with its note.
        const int32_t x = measure.GetDrawnX() + measure.XOfPosition(dynamic.GetPosition()) +
                          HeadWidth(measure.GetRowLineSpacing(), false);
        Put({PaletteNote8th}, PointOn(LineOf(1, 3), x, HeightAt(4)));
        EXPECT_EQ(measure.FindEventOfSign(dynamic.GetPosition()), &first) << note;
    }
    // The two written quarters and the three eighths make five events, so none of the clicks
    // merged with a note that was there.
    EXPECT_EQ(measure.CountVerticalEvents(), 5);
}

// The first note replaces the whole-bar rest, and automatic spacing then sets the bar anew. The
// clef stands at the beginning of that bar and must not be moved along with the notes.
TEST_F(InsertToolTest, TheClefStaysWhereTheMusicBeginsWhenTheFirstNoteIsWritten)
{
    Palette().SetModeBits(0, editmode::AutoSpacing);
    WriteShortScore(Edit(), Bars(), 0, "1:r");
    ShowScore();
    const CMeasureChunk& clef = *Measure(0, 0).FindChunkByTag(tags::Clef);
    const int32_t position = clef.GetPosition();
    Put({PaletteNoteQuarter},
        PointOn(LineOf(0, 0), Measure(0, 0).GetDrawnX() + Measure(0, 0).XOfPosition(MeasureWidth / 2), HeightAt(4)));
    // Makes sure that the click really wrote a note. Without this the clef would trivially stay
    // where it was.
    ASSERT_FALSE(Event(0, 0, 0).CollectNotes().empty());
    EXPECT_EQ(clef.GetPosition(), position);
}

// Notes are deleted, and a new one is put on their place or beside it by some pixels. It should
// fill the gap left in its own voice and leave the times of the others as they are.
TEST_F(InsertToolTest, ANoteThatIsPutNearAGapFillsItAndMovesNothing)
{
    // Names a chord by its event in the bar and its voice within that event, so that two voices on
    // the same beat can be deleted one after the other.
    struct Chord
    {
        size_t event;
        int voice;
    };
    // In the first two rows both voices of beat 1 are emptied, and the order tells which gap is
    // meant: the click is at the last one deleted. An eighth in a quarter's gap leaves an eighth
    // rest. A half does not fit into a quarter's gap and opens a third voice. In a triplet a
    // sixteenth leaves a sixteenth rest of the triplet.
    const struct
    {
        const char* before;
        std::vector<Chord> deleted; ///< The new note is put beside the place of the last one.
        CommandId symbol;
        const char* after;
        int farthest = 16; ///< in pixels; the notes of a triplet stand close together
    } cases[] = {
        {"4:57 4:55 2:57 & 4:41 4:43 2:41", {{1, 0}, {1, 1}}, PaletteNoteQuarter, "4:57 4:r 2:57 & 4:41 4:43 2:41"},
        {"4:57 4:55 2:57 & 4:41 4:43 2:41", {{1, 1}, {1, 0}}, PaletteNoteQuarter, "4:57 4:55 2:57 & 4:41 4:r 2:41"},
        {"4:57 4:55 2:57 & 4:41 4:43 2:41", {{1, 0}, {1, 1}}, PaletteNote8th, "4:57 4:r 2:57 & 4:41 8:43 8:r 2:41"},
        {"4:57 4:55 2:57 & 4:41 4:43 2:41", {{1, 1}}, PaletteNote8th, "4:57 4:55 2:57 & 4:41 8:43 8:r 2:41"},
        {"4:57 4:55 2:57 & 4:41 4:43 2:41", {{0, 1}}, PaletteNoteHalf, "4:57 4:55 2:57 & 4:r 4:43 2:41 & 2:41!", 8},
        {"4:57 4:55 2:57 & 4:41 4:43 2:41", {{1, 1}}, PaletteNoteHalf, "4:57 4:55 2:57 & 4:41 4:r 2:41 & 4:r 2:43!", 8},
        {"2:57 2:55 & 4:41 4:43 4:41 4:43", {{3, 1}}, PaletteNoteQuarter, "2:57 2:55 & 4:41 4:43 4:41 4:43"},
        {"4:57 4:r 2:57 & 4:41 4:43 2:41", {{1, 1}}, PaletteNoteQuarter, "4:57 4:r 2:57 & 4:41 4:43 2:41"},
        {"8:57 8:55 4:55 2:57 & 2:41 2:43", {{0, 0}}, PaletteNote8th, "8:57 8:55 4:55 2:57 & 2:41 2:43"},
        {"1:57 & 8t:41 8t:43 8t:45 2.:41", {{1, 1}}, PaletteNote16th, "1:57 & 8t:41 16t:43 16t:r 8t:45 2.:41", 4},
        {"1:57 & 8t:41 8t:43 8t:45 2.:41", {{2, 1}}, PaletteNote16th, "1:57 & 8t:41 8t:43 16t:45 16t:r 2.:41", 4},
        {"8t:50 8t:52 8t:53 2.:50", {{0, 0}}, PaletteNote8th, "8t:50 8t:52 8t:53 2.:50", 4},
        {"8t:50 8t:52 8t:53 2.:50", {{2, 0}}, PaletteNote8th, "8t:50 8t:52 8t:53 2.:50", 4},
    };
    for (const auto& row : cases) {
        // Tries the place itself and both sides of it. The distance comes from the row, since 16
        // pixels inside a triplet would already be on the neighbouring note.
        for (const int aside : {-row.farthest, 0, row.farthest}) {
            SCOPED_TRACE(std::string(row.before) + ", aside: " + std::to_string(aside));
            const size_t steps = History().UndoCount();
            WriteShortScore(Edit(), Bars(), 1, std::string("1:r | 1:r | 1:r | ") + row.before);
            ShowScore();
            QPoint place;
            // The point is taken before the note goes, as nothing is left to aim at afterwards.
            // The event index still holds for the second voice, because the first deletion leaves
            // the event standing for it.
            for (const Chord& chord : row.deleted) {
                place =
                    PointOf(*static_cast<CStemChunk*>(Event(1, 3, chord.event).GetVoiceChunk(chord.voice))->GetNote(0));
                Erase({}, place);
            }
            Put({row.symbol}, place + QPoint(aside, 0));
            EXPECT_EQ(ListBar(1, 3), row.after);
            UndoBackTo(steps);
        }
    }
}

// Deletes the first or the last note of a beam and puts it in again. The beam must come back with
// its full size; for the pair of eighths this means making it anew, since one note alone has no
// beam.
TEST_F(InsertToolTest, ANoteThatIsWrittenAgainReturnsToItsBeam)
{
    const struct
    {
        const char* music;
        CommandId symbol;
        size_t last;
        int voice;
    } cases[] = {
        {"8t:50 8t:52 8t:53 2.:50", PaletteNote8th, 2, 0},
        {"1:57 & 8t:41 8t:43 8t:45 2.:41", PaletteNote8th, 2, 1},
        {"16:50 16:52 16:53 16:52 2.:50", PaletteNote16th, 3, 0},
        {"8:50 8:52 2.:50", PaletteNote8th, 1, 0},
    };
    for (const auto& row : cases) {
        for (const size_t index : {size_t(0), row.last}) {
            SCOPED_TRACE(row.music + std::string(", note ") + std::to_string(index));
            const size_t steps = History().UndoCount();
            WriteShortScore(Edit(), Bars(), 1, std::string("1:r | 1:r | 1:r | ") + row.music);
            AutoBeam(Edit(), Measure(1, 3));
            ShowScore();
            // Looks the stem up at each call, because deleting and writing the note replaces the
            // chunk; a pointer kept from before would no longer be the one in the bar.
            const auto stem = [&] { return static_cast<CStemChunk*>(Event(1, 3, index).GetVoiceChunk(row.voice)); };
            const QPoint place = PointOf(*stem()->GetNote(0));
            Erase({}, place);
            Put({row.symbol}, place);
            ASSERT_TRUE(stem()->HasBeam());
            // The last index plus one is the number of notes in the group: for the triplet with
            // last = 2 that is 3.
            EXPECT_EQ(stem()->GetBeam()->GetStems().size(), row.last + 1);
            UndoBackTo(steps);
        }
    }
}

// Deletes and rewrites each undotted note of a bar in turn and compares pitches, rests, stem
// directions and beams with what was there. It covers full bars, an upbeat and a short last bar,
// in one and two voices.
TEST_F(InsertToolTest, ANoteOfSeveralVoicesIsWrittenAgainAsItWas)
{
    const int last = int(Bars().GetSystems().size()) - 1;
    const struct
    {
        const char* music;
        int bar;
        std::vector<int> asides = {0}; ///< in pixels
    } cases[] = {
        {"4:59 4:57 4:r 4:59 & 4:43 4:r 4:41 4:41", 3},
        {"4:r 8t:57 8t:55 8t:53 4:55 4:59 & 4:40 4:r 4:41 4:r", 3},
        {"4:57 8t:52 8t:53 8t:52 2:57 & 8t:45 8t:52 8t:53 4:41 2:41", 3},
        {"8t:57 8t:52 8t:45 2.:50", 3}, // The last one is left alone.
        {"4:52 & 4:48", 0, {-8, 0, 8}}, // an upbeat
        {"4:57 4:55 4:57 & 4:41 4:43 4:45", last, {-8, 0, 8}},
    };
    // Lists the stems in the order of events, and within an event in that of its voices. The test
    // addresses notes by their index in this list, so it has to be made anew after a change.
    const auto stemsOf = [&](int bar) {
        std::vector<CStemChunk*> stems;
        for (const CVerticalEventChunk* event : Measure(1, bar).CollectVerticalEvents()) {
            for (CStemChunk* stem : event->CollectStems())
                stems.push_back(stem);
        }
        return stems;
    };
    // Adds what the text notation leaves out: for each stem up or down, and a hyphen if it has a
    // beam. Two bars with the same notes but a turned stem thus compare as different.
    const auto describe = [&](int bar) {
        std::string text = ListBar(1, bar) + ',';
        for (const CStemChunk* stem : stemsOf(bar))
            text += std::string(stem->IsStemDown() ? " down" : " up") + (stem->HasBeam() ? "-" : "");
        return text;
    };
    for (const auto& row : cases) {
        const size_t first = History().UndoCount();
        const bool hasVoices = std::string(row.music).find('&') != std::string::npos;
        std::string text;
        // Puts the music under test into its bar and fills the others with plain neighbours: two
        // held voices if the music has an &, otherwise a rest. Those neighbours show whether the
        // surroundings are in two voices, which affects what a click means.
        for (int bar = 0; bar <= last; ++bar)
            text += (bar == 0 ? "" : " | ") + std::string(bar == row.bar ? row.music
                                                          : hasVoices    ? "1:57 & 1:41"
                                                                         : "1:r");
        for (int bar = 0; bar <= last; ++bar) {
            // Takes the first event again and again until the bar is empty, which avoids walking
            // over a list that is shrinking.
            while (Measure(1, bar).CountVerticalEvents() > 0)
                Measure(1, bar).GetNextVerticalEvent(nullptr)->DeleteWithUndo(Edit());
        }
        WriteShortScore(Edit(), Bars(), 1, text);
        if (row.bar != 3) // Upbeats and last bars are as long as their notes.
            Bars().GetSystem(row.bar)->SetParamWithUndo(Edit(), CSystem::FollowMetre, 0);
        AutoBeam(Edit(), Measure(1, row.bar));
        // Gives the voices their usual sides, the second one down and the others up, before the
        // description is taken. Notes of a single voice keep the stems they got.
        for (CStemChunk* stem : stemsOf(row.bar)) {
            if (hasVoices && stem->IsStemDown() != (stem->GetVoice() == 1))
                stem->FlipStem(Edit());
        }
        ShowScore();
        const std::string before = describe(row.bar);
        for (size_t index = 0; index < stemsOf(row.bar).size(); ++index) {
            for (const int aside : row.asides) {
                SCOPED_TRACE(row.music + std::string(", note ") + std::to_string(index) +
                             ", aside: " + std::to_string(aside));
                const size_t steps = History().UndoCount();
                const CStemChunk& stem = *stemsOf(row.bar)[index];
                // The symbol chosen below has no dot, so a dotted note could not be written again
                // with it.
                if (stem.GetDots() > 0)
                    continue;
                // Steps from the breve to the command of this value. It relies on the note
                // commands following each other in the same order as the duration codes: a code
                // two behind the breve gives the second command behind PaletteNoteBreve.
                const auto symbol = CommandId(PaletteNoteBreve + stem.GetDurationCode() - duration::Breve);
                const QPoint place = PointOf(*stem.GetNote(0));
                Erase({}, place);
                Put({symbol}, place + QPoint(aside, 0));
                EXPECT_EQ(describe(row.bar), before);
                UndoBackTo(steps);
            }
        }
        UndoBackTo(first);
    }
}

// Empties beat 1 of both voices and writes both notes again, once the upper first and once the
// lower. The result, with its stem sides, must not depend on the order.
TEST_F(InsertToolTest, BothVoicesOfABeatAreWrittenAgainInEitherOrder)
{
    constexpr const char* Music = "4:50 4:50 2:50 & 4:45 4:47 2:45";
    WriteShortScore(Edit(), Bars(), 1, std::string("1:r | 1:r | 1:r | ") + Music);
    const auto stemAt = [&](size_t index, int voice) {
        return static_cast<CStemChunk*>(Event(1, 3, index).GetVoiceChunk(voice));
    };
    for (const size_t index : {0, 1, 2}) {
        for (const int voice : {0, 1}) {
            if (stemAt(index, voice)->IsStemDown() != (voice == 1))
                stemAt(index, voice)->FlipStem(Edit());
        }
    }
    ShowScore();
    // Both points are taken before anything is deleted. Once the stems are gone, only these places
    // still tell which voice is meant.
    const std::array<QPoint, 2> places = {PointOf(*stemAt(1, 0)->GetNote(0)), PointOf(*stemAt(1, 1)->GetNote(0))};
    for (const size_t first : {0, 1}) {
        SCOPED_TRACE(first);
        const size_t steps = History().UndoCount();
        Erase({}, places[0]);
        Erase({}, places[1]);
        Put({PaletteNoteQuarter}, places[first]);
        // 1 - first is the other place: after place 0 comes 1, after 1 comes 0.
        Put({PaletteNoteQuarter}, places[1 - first]);
        EXPECT_EQ(ListBar(1, 3), Music);
        EXPECT_FALSE(stemAt(1, 0)->IsStemDown());
        EXPECT_TRUE(stemAt(1, 1)->IsStemDown());
        UndoBackTo(steps);
    }
}

// A note goes into the rest of the upper voice. While the lower voice sounds under it, its stem
// points up; once the lower voice is deleted, the same click gives a stem that points down.
TEST_F(InsertToolTest, ANewNoteBesideAnotherVoicePointsWhereItsOwnDoes)
{
    WriteShortScore(Edit(), Bars(), 1, "1:r | 1:r | 1:r | 4:57 4:r 2:57 & 1:41");
    for (const size_t index : {0, 2}) {
        // Sets the two stems beside the rest to their usual length as a signed height, so the
        // upper voice has a side of its own for the new note to follow.
        auto& stem = static_cast<CStemChunk&>(*Event(1, 3, index).GetVoiceChunk(0));
        stem.ChangeStemHeight(Edit(), stem.GetUsualLength());
    }
    ShowScore();
    for (const bool isAlone : {false, true}) {
        const size_t steps = History().UndoCount();
        if (isAlone)
            Erase({}, PointOf(*static_cast<CStemChunk*>(Event(1, 3, 0).GetVoiceChunk(1))->GetNote(0)));
        Put({PaletteNoteQuarter}, PointOf(*Event(1, 3, 1).GetVoiceChunk(0)));
        EXPECT_EQ(Event(1, 3, 1).GetVoiceChunk(0)->IsStemDown(), isAlone);
        UndoBackTo(steps);
    }
}

// In a bar that is not finished yet, a note is put in a wrong place and deleted at once. No rests
// that were added to reach it may stay, as the text of the bar must be exactly what it was.
TEST_F(InsertToolTest, AWrongNoteThatIsDeletedLeavesNothingBehind)
{
    const struct
    {
        const char* music; ///< of a bar that is still being written
        At wrong;
    } cases[] = {
        {"2:50 & 2:41", {1, 3, 2.5}},           // behind both voices
        {"4:50 4:50 & 4:41", {1, 3, 0.95, -3}}, // in the second one
        {"4:r 4:50 & 4:41 4:41", {1, 3, -0.4}},
    };
    for (const auto& row : cases) {
        SCOPED_TRACE(row.music);
        const size_t steps = History().UndoCount();
        WriteShortScore(Edit(), Bars(), 1, std::string("1:r | 1:r | 1:r | ") + row.music);
        ShowScore();
        const std::string before = ListBar(1, 3);
        std::set<int32_t> known;
        // Finds the stem that was not there at the last call. Inserting an id into the set
        // succeeds only the first time, so known stems are passed over; if nothing is new the
        // result is null.
        const auto findNew = [&] {
            CStemChunk* found = nullptr;
            for (const CVerticalEventChunk* event : Measure(1, 3).CollectVerticalEvents()) {
                for (CStemChunk* stem : event->CollectStems())
                    found = known.insert(stem->GetId()).second ? stem : found;
            }
            return found;
        };
        // Called once for its effect alone: it fills the set with the stems already written, so
        // the next call returns just the note that the click made.
        findNew();
        Put({PaletteNoteQuarter}, PointOf(row.wrong));
        CStemChunk* wrong = findNew();
        ASSERT_NE(wrong, nullptr);
        Erase({}, PointOf(*wrong->GetNote(0)));
        EXPECT_EQ(ListBar(1, 3), before);
        UndoBackTo(steps);
    }
}

// A slur needs two notes and a trill one. When a deletion leaves fewer, the spanner has to go in
// the same undo step, so that a single Undo brings note and slur back together.
TEST_F(InsertToolTest, ASlurOrATrillGoesWithTheNoteThatLeavesItNothingToCover)
{
    // Sets the ends one position before the first and one behind the last event, so that both
    // notes lie inside the slur and none of their neighbours does.
    const auto slurFrom = [&](size_t first, size_t last) {
        CreateSlur(Edit(), {&Measure(0, 1), Event(0, 1, first).GetPosition() - 1},
                   {&Measure(0, 1), Event(0, 1, last).GetPosition() + 1});
    };
    const size_t steps = History().UndoCount();
    for (const size_t deleted : {0, 1}) {
        slurFrom(0, 1);
        ShowScore();
        Erase({PaletteCluster}, PointOf(Note(deleted)));
        EXPECT_EQ(FindSpanner(tags::Slur), nullptr) << deleted;
        History().Undo();
        EXPECT_NE(FindSpanner(tags::Slur), nullptr) << "The same step brings it back.";
        UndoBackTo(steps);
    }
    slurFrom(0, 2);
    ShowScore();
    Erase({PaletteCluster}, PointOf(Note(0)));
    EXPECT_NE(FindSpanner(tags::Slur), nullptr) << "Two notes are left.";
    // The former second note has moved up to index 0. With it deleted through the menu, one note
    // remains under the slur, and the same rule must hold there as for the delete tool.
    Stem(0, 1, 0).Select();
    Run(commands::Delete);
    EXPECT_EQ(FindSpanner(tags::Slur), nullptr);
    UndoBackTo(steps);

    Band(PaletteTrill);
    ASSERT_NE(FindSpanner(tags::Trill), nullptr);
    // Deletes the first note four times, as the next one moves up to index 0 each time. The trill
    // is checked before each deletion, so it must survive even over the last single note.
    for (int note = 0; note < 4; ++note) {
        EXPECT_NE(FindSpanner(tags::Trill), nullptr) << note;
        Erase({PaletteCluster}, PointOf(Note(0)));
    }
    EXPECT_EQ(FindSpanner(tags::Trill), nullptr);
}

// A spanner that reaches over a barline with one note on the far side loses that note. Its end or
// start must then move into the bar where its other notes are, or it would be drawn into a bar
// where it covers nothing.
TEST_F(InsertToolTest, ASlurOrATrillLeavesTheBarWhereItsOnlyNoteIsDeleted)
{
    WriteShortScore(Edit(), Bars(), 1, "1:r | 4:50 4:52 4:53 4:55 | 4:57 4:55 4:53 4:52");
    const size_t steps = History().UndoCount();
    // Spans from an event of bar 1 to one of bar 2; the second index counts in bar 2. So (2, 0)
    // covers two notes before the barline and one behind it, and (3, 2) one before and three
    // behind.
    const auto span = [&](RecordTag tag, size_t first, size_t last) -> CLongChunkData& {
        CLongChunkData& spanner =
            *CLongChunkData::CreateWithUndo(Edit(), tag, 0, {&Measure(1, 1), Event(1, 1, first).GetPosition() - 1},
                                            {&Measure(1, 2), Event(1, 2, last).GetPosition() + 1});
        ShowScore();
        return spanner;
    };
    for (const RecordTag tag : {tags::Slur, tags::Trill}) {
        // Covers three notes, of which the only one in bar 2 is deleted. Two are left, the end
        // marker returns to bar 1 and one drawn piece remains.
        const CLongChunkData& intoNext = span(tag, 2, 0);
        Erase({PaletteCluster}, PointOf(*Stem(1, 2, 0).GetNote(0)));
        EXPECT_EQ(intoNext.GetPieces().size(), 1u);
        EXPECT_EQ(intoNext.GetEndMarker()->GetMeasure(), &Measure(1, 1));
        EXPECT_EQ(intoNext.GetCovered().size(), 2u);
        UndoBackTo(steps);

        // The mirror case: the only note in bar 1 goes, so the start marker moves on to bar 2 and
        // three of the four notes are left. This one is deleted through the menu.
        const CLongChunkData& fromLast = span(tag, 3, 2);
        Stem(1, 1, 3).Select();
        Run(commands::Delete);
        EXPECT_EQ(fromLast.GetStartMarker()->GetMeasure(), &Measure(1, 2));
        EXPECT_EQ(fromLast.GetCovered().size(), 3u);
        UndoBackTo(steps);
    }

    const CLongChunkData& within = span(tags::Slur, 0, 1);
    // Read before the deletion, while the second note still has the index 1. The slur must begin
    // there afterwards and not where the deleted note was.
    const int32_t startOfSecond = Event(1, 1, 1).GetLinearX();
    Erase({PaletteCluster}, PointOf(*Stem(1, 1, 0).GetNote(0)));
    EXPECT_EQ(within.GetFirstPiece()->GetExtent().startX, startOfSecond) << "It begins at the note that is left.";
}

// The voice commands act on selected notes; with nothing selected they wait for the next click.
// GetVoice counts from zero, so Voice3 gives 2.
TEST_F(InsertToolTest, TheMenuOfVoicesMovesWhatIsSelected)
{
    WriteShortScore(Edit(), Bars(), 1, "1:r | 1:r | 1:r | 4:50 4:50 2:50 | 2:50 2:50");
    ShowScore();
    // Borrows the type for places but reads its beat as the index of an event in the bar: {1, 3,
    // 1} is the second event of bar 3, whatever its time.
    const auto select = [&](std::initializer_list<At> notes) {
        for (const At& at : notes)
            Stem(at.staff, at.bar, static_cast<size_t>(at.beat)).Select();
    };
    CheckRows({{"some notes",
                [&] {
                    select({{1, 3, 1}, {1, 4, 0}});
                    Run(Voice3);
                },
                [&] {
                    // The moved quarter leaves a rest in the first voice, and the new voice is
                    // filled with rests around it: 1/4 + 1/4 + 1/2 in both. The list shows it as
                    // the second group even though it is voice 2.
                    EXPECT_EQ(ListBar(1, 3), "4:50 4:r 2:50 & 4:r 4:50 2:r");
                    EXPECT_EQ(Stem(1, 4, 0).GetVoice(), 2);
                }},
               {"whole bars leave no rests behind",
                [&] {
                    select({{1, 3, 0}, {1, 3, 1}, {1, 3, 2}});
                    Run(Voice2);
                },
                [&] { EXPECT_EQ(ListBar(1, 3), "4:50 4:50 2:50"); }},
               {"or what is clicked next",
                [&] {
                    // Nothing is selected here, so the command only sets the voice, and the click
                    // then says which note takes it.
                    Run(Voice2);
                    ClickAt(PointOf(Stem(1, 4, 1)));
                },
                [&] { EXPECT_EQ(Stem(1, 4, 1).GetVoice(), 1); }}});

    // Moves a whole bar to the second voice and back. The way back works on the selected measure
    // and not on single notes.
    select({{1, 4, 0}, {1, 4, 1}});
    Run(Voice2);
    ASSERT_EQ(Stem(1, 4, 0).GetVoice(), 1);
    Measure(1, 4).SelectMeasure();
    Run(RestoreDefaultVoices);
    EXPECT_EQ(Stem(1, 4, 0).GetVoice(), 0);
}

// Clicks just behind a barline at two distances. A quarter of a head behind it still means the bar
// before, which gets a fifth event; three quarters of a head means the next bar.
TEST_F(InsertToolTest, ANoteBelongsToTheBarInWhichMostOfItsHeadLies)
{
    const int32_t head = HeadWidth(LineOf(0, 1).GetStaffSpace(), false);
    const int32_t barline = Measure(0, 1).GetDrawnX() + Measure(0, 1).GetSystemWidth();
    const auto putAt = [&](int32_t x) {
        return [=] { Put({PaletteNoteQuarter}, PointOn(LineOf(0, 1), x, HeightAt(9))); };
    };
    CheckRows({{"behind the barline", putAt(barline + head * 3 / 4),
                [&] { EXPECT_EQ(Stem(0, 2, 0).GetNote(0)->GetPosition(), NotePositionAt(9)); }},
               {"before it", putAt(barline + head / 4), [&] { EXPECT_EQ(Measure(0, 1).CountVerticalEvents(), 5); }}});
}

// Keeps a hand-made beam of five eighths consistent when one of its notes gets another value. A
// shorter note stays in the beam, a longer one cuts it, and a single note left beside the cut
// stands alone.
TEST_F(InsertToolTest, ABeamJoinsAllNotesThatItCrosses)
{
    WriteShortScore(Edit(), Bars(), 1, "1:r | 1:r | 1:r | 8:50 8:50 8:50 8:50 8:50 8:r 4:50");
    // The beam is made directly, without automatic beaming, and fitted once its five stems are in.
    // The eighth rest behind it and the quarter stay outside.
    CBeamChunkData& beam = CreateBeam(Edit(), Measure(1, 3).GetStaff());
    for (const size_t index : {0, 1, 2, 3, 4})
        beam.AssociateWithUndo(Edit(), Stem(1, 3, index));
    beam.FitToStems(Edit());
    ShowScore();
    // Describes the grouping as digits: the size of each beam at its first stem, and 1 for a stem
    // without one. Five beamed eighths and a quarter give "51"; a quarter in the middle of the
    // beam gives "2121". Rests have no stems and are left out.
    const auto listGroups = [&] {
        std::string sizes;
        for (const CVerticalEventChunk* event : Measure(1, 3).CollectVerticalEvents()) {
            const auto stems = event->CollectStems();
            if (!stems.empty() && (!stems[0]->HasBeam() || stems[0]->IsBeamStart()))
                sizes += std::to_string(stems[0]->HasBeam() ? stems[0]->GetBeam()->GetStems().size() : 1);
        }
        return sizes;
    };
    // Makes a row that writes another value onto the head with this index. The lambdas copy the
    // arguments, since the rows run after this call has returned.
    const auto change = [&](const char* name, CommandId symbol, size_t index, const char* groups) -> Row {
        return {name, [=] { Put({symbol}, PointOf(*Stem(1, 3, index).GetNote(0))); },
                [=] { EXPECT_EQ(listGroups(), groups); }};
    };
    CheckRows({change("a shorter value stays in it", PaletteNote16th, 2, "51"),
               change("a longer one divides it", PaletteNoteQuarter, 2, "2121"),
               change("a single note beside that gets its flag", PaletteNoteQuarter, 1, "1131"),
               change("it begins later", PaletteNoteHalf, 0, "141"),
               {"a new note takes part in it",
                [&] {
                    // The rest has event index 5. The eighth put there asks for a beam to the
                    // left, so it joins the five before it and makes six.
                    Put({PaletteNote8th, PaletteBeamLeft}, PointOf(*Event(1, 3, 5).GetVoiceChunk(0)));
                },
                [&] { EXPECT_EQ(listGroups(), "61"); }}});
}

// First the palette's own beam symbol joins two clicked eighths, and it stays chosen between the
// clicks. Then automatic beaming groups five sixteenths: the first four fill a quarter and share a
// beam, while the fifth begins the next beat alone.
TEST_F(InsertToolTest, BeamsByHandAndByItself)
{
    Choose({PaletteNote8th, PaletteBeamRight});
    for (const double beat : {0.5, 1.2})
        ClickAt(PointOf({0, 3, beat, 2}));
    EXPECT_EQ(Stem(0, 3, 0).GetBeam()->GetStems().size(), 2u);
    EXPECT_TRUE(PaletteManager::Instance().IsActive(PaletteBeamRight));

    Choose({PaletteNote16th});
    Run(AutoBeaming);
    for (const double beat : {0.5, 1.2, 1.9, 2.6, 3.3})
        ClickAt(PointOf({0, 4, beat, 2}));
    EXPECT_EQ(Stem(0, 4, 0).GetBeam()->GetStems().size(), 4u);
    EXPECT_FALSE(Stem(0, 4, 4).HasBeam());
}

// The second and third eighth are joined by hand across the beat, where automatic beaming would
// not join them. Edits elsewhere in the bar must keep this group and its turned stems; an edit
// inside it may dissolve it.
TEST_F(InsertToolTest, AutomaticBeamsLeaveThoseAloneThatWereMadeByHand)
{
    WriteShortScore(Edit(), Bars(), 1, "1:r | 1:r | 1:r | 8:50 8:50 8:50 8:50 8:50 8:50 4:50");
    const auto stem = [&](size_t index) -> CStemChunk& { return Stem(1, 3, index); };
    stem(1).JoinBeamNext(Edit());
    stem(2).JoinBeamPrevious(Edit()); // over the beat
    stem(1).GetBeam()->FlipWithUndo(Edit());
    const bool isTurned = stem(1).IsStemDown();
    ShowScore();
    Run(AutoBeaming);
    CheckRows({{"a dot behind the last note", [&] { Put({PaletteDot}, PointOf(stem(6))); },
                [&] {
                    // Compares the very chunks and not just a count, so the beam must still hold
                    // these two stems in this order.
                    EXPECT_EQ(stem(1).GetBeam()->GetStems(), (std::vector<CDurationChunk*>{&stem(1), &stem(2)}));
                    EXPECT_EQ(stem(1).IsStemDown(), isTurned);
                    EXPECT_TRUE(!stem(0).HasBeam() && !stem(3).HasBeam());
                }},
               {"a note of the group becomes longer", [&] { Put({PaletteNoteQuarter}, PointOf(*stem(2).GetNote(0))); },
                [&] { EXPECT_TRUE(!stem(1).HasBeam() || stem(1).GetBeam()->GetStems().front() == &stem(0)); }}});
}

// A hand-made beam of three loses a note at one end. The two others stay joined even across the
// middle of the bar, where automatic beaming is on and would divide them.
TEST_F(InsertToolTest, ABeamMadeByHandKeepsItsOtherNotesWhenOneGoes)
{
    WriteShortScore(Edit(), Bars(), 1, "1:r | 1:r | 1:r | 8:50 8:50 8:50 8:50 8:50 8:50 4:50");
    const auto stem = [&](size_t index) -> CStemChunk& { return Stem(1, 3, index); };
    stem(1).JoinBeamNext(Edit());
    for (const size_t index : {2, 3}) // over the middle of the bar
        stem(index).JoinBeamPrevious(Edit());
    ShowScore();
    Run(AutoBeaming);
    // Checks that the beam holds exactly these two stems. Both rows ask for indices 1 and 2: with
    // the last note deleted they keep their places, and with the first deleted the former 2 and 3
    // move up by one.
    const auto group = [&](size_t first, size_t last) {
        return [&, first, last] {
            ASSERT_TRUE(stem(first).HasBeam());
            EXPECT_EQ(stem(first).GetBeam()->GetStems(), (std::vector<CDurationChunk*>{&stem(first), &stem(last)}));
        };
    };
    CheckRows({{"the last", [&] { Erase({}, PointOf(*stem(3).GetNote(0))); }, group(1, 2)},
               {"the first", [&] { Erase({}, PointOf(*stem(1).GetNote(0))); }, group(1, 2)}});
}

// Goes through marks that are put on a note: dots, accidentals, articulations, fermatas, ties,
// tremolo and hiding. Where a mark has a side, a negative value means above and a positive one
// below.
TEST_F(InsertToolTest, AddsMarksToNotes)
{
    CStemChunk& whole = AddNote({0, 3, 0, 3});
    whole.SetParam(CDurationChunk::DurationCode, duration::Whole);
    whole.GetNote(0)->SetAccidentalWithUndo(Edit(), CNoteChunk::Sharp);
    ShowScore();
    CheckRows({
        {"a dot", [&] { Put({PaletteDoubleDot}, PointOf(Note(0))); }, [&] { EXPECT_EQ(Stem(0, 1, 0).GetDots(), 2); }},
        {"a sharp", [&] { Put({PaletteSharp}, PointOf(Note(1))); },
         [&] { EXPECT_TRUE(Note(0).GetMidiKey() == 69 && Note(2).GetMidiKey() == 70); }},
        {"a sharp in parentheses, which only reminds",
         [&] {
             // In parentheses the sharp is only a reminder, so the note keeps its key 69.
             Put({PaletteSharp, PaletteParenthesis}, PointOf(Note(1)));
         },
         [&] { EXPECT_EQ(Note(1).GetMidiKey(), 69); }},
        {"parentheses around a sharp that is there",
         [&] {
             // The whole note has a real sharp already. Parentheses are added to it as a flag, and
             // it still raises the note by one.
             Put({PaletteSharp, PaletteParenthesis}, PointOf(whole));
         },
         [&] {
             EXPECT_EQ(Stem(0, 3, 0).GetNote(0)->GetAccidental(), CNoteChunk::Sharp | CNoteChunk::Editorial);
             EXPECT_EQ(Stem(0, 3, 0).GetNote(0)->ComputeAlteration(), 1);
         }},
        {"a tenuto above a whole note",
         [&] {
             // Clicks at step 6 over the head at step 3. A whole note has no stem to decide the
             // side, so the click does.
             Put({PaletteTenuto}, {PointOf(whole).x(), PointOf({0, 3, 0, 6}).y()});
         },
         [&] { EXPECT_LT(Stem(0, 3, 0).GetArticulations().tenuto, 0); }},
        {"a staccato on the side of the click", [&] { Put({PaletteStaccato}, PointOf(Note(0))); },
         [&] { EXPECT_GT(Stem(0, 1, 0).GetArticulations().staccato, 0); }},
        {"a fermata above", [&] { Put({PaletteFermata}, PointOf(Stem(0, 1, 0)) - QPoint(0, 5)); },
         [&] { EXPECT_LT(Stem(0, 1, 0).GetFermata(), 0); }},
        {"a fermata where it is to stand, below",
         [&] {
             // Far enough below the staff to mean the place where the sign should stand, although
             // the head is hit only in its x.
             Put({PaletteFermata}, {PointOf(Note(0)).x(), PointOf({0, 1, 0, -2}).y()});
         },
         [&] { EXPECT_GT(Stem(0, 1, 0).GetFermata(), 0); }},
        {"a tie", [&] { Put({PaletteTie}, PointOf(Note(0))); },
         [&] { EXPECT_TRUE(Note(0).GetOutgoingTie()->IsBelow()); }},
        {"a tie on the other side", [&] { Put({PaletteMultipleTie}, PointOf(Note(0)), Qt::RightButton); },
         [&] { EXPECT_FALSE(Note(0).GetOutgoingTie()->IsBelow()); }},
        {"a tremolo", [&] { Put({PaletteTwoNoteTremolo3}, PointOf(Note(0))); },
         [&] { EXPECT_EQ(Stem(0, 1, 1).GetTremoloData()->GetStrokes(), 3); }},
        {"hiding",
         [&] {
             // The mode is switched on for one click without a symbol and off again, so that the
             // next click does not hide things as well.
             Run(HiddenSymbols);
             Put({}, PointOf(Note(0)));
             Run(HiddenSymbols);
         },
         [&] { EXPECT_TRUE(Stem(0, 1, 0).IsHidden()); }},
    });
}

// A note with staccato and accent on the same side is clicked at the height of one of them. Only
// that mark may go, since the delete tool has no symbol chosen to tell them apart.
TEST_F(InsertToolTest, OnlyTheMarkThatIsClickedIsErased)
{
    CStemChunk& stem = Stem(0, 1, 0);
    StemArticulations marks;
    marks.staccato = marks.accent = 1;
    stem.ChangeStemArticulations(Edit(), marks);
    ShowScore();
    // The place where marks begin below the chord. The staccato stands there, next to the head,
    // and the accent two steps further down, which is why the second row clicks at first - 2.
    const int32_t first = FindStartOfMarks(stem.GetBottom(), stem.GetTop()).below;
    const auto eraseAt = [&](int32_t position) {
        const StaffLine& line = LineOf(0, 1);
        // Takes x from the middle of the head, since the marks are centred on it, and turns a
        // number of steps into a height for y.
        const HitItem& head = *stem.GetNote(0)->GetFirstHandleItem();
        Erase({}, PointOn(line, (head.left + head.right) / 2, position * HeightOfStep));
    };
    CheckRows({{"the staccato", [&] { eraseAt(first); },
                [&] {
                    const StemArticulations& left = Stem(0, 1, 0).GetArticulations();
                    EXPECT_TRUE(left.staccato == 0 && left.accent == 1);
                }},
               {"the accent", [&] { eraseAt(first - 2); },
                [&] {
                    const StemArticulations& left = Stem(0, 1, 0).GetArticulations();
                    EXPECT_TRUE(left.staccato == 1 && left.accent == 0);
                }}});
}

// A bar marked as doubtful loses that state when the tie leading into it is erased, and gets it
// back with the same undo step. Both tie tools have to do this.
TEST_F(InsertToolTest, ABarIsNoLongerInDoubtWhenItsWrongTieHasGone)
{
    for (const CommandId tool : {PaletteTie, PaletteMultipleTie}) {
        Note(0).TieToNextWithUndo(Edit(), false);
        CMeasure& bar = *Note(0).GetNextTiedNote()->GetMeasure();
        bar.SetDoubtful();
        Erase({tool}, PointOf(Note(0)));
        EXPECT_FALSE(bar.IsDoubtful());
        History().Undo();
        EXPECT_TRUE(bar.IsDoubtful());
        // The first Undo brought back the erased tie; this one takes away the tie made at the
        // start of the round, so the next tool begins with untied notes.
        History().Undo();
    }
}

// With the stem turned, the tie hangs below the head. A second head is then put under the note,
// where the tie would run into it, so the tie must change to the upper side.
TEST_F(InsertToolTest, ATieTurnsAwayFromAHeadThatIsPutUnderItsNote)
{
    Note(0).TieToNextWithUndo(Edit(), false);
    Stem(0, 1, 0).FlipStem(Edit());
    ShowScore();
    const CTieChunkData& tie = *Note(0).GetOutgoingTie();
    ASSERT_TRUE(tie.IsBelow());
    Put({PaletteCluster}, PointOf(Stem(0, 1, 0)));
    ASSERT_EQ(Stem(0, 1, 0).GetNotes().size(), 2u);
    EXPECT_FALSE(tie.IsBelow());
}

// Spaces the bars first, so that the gap measured before the clef is the one automatic spacing
// gives. With the clef between the second and third note, that gap must grow by more than an
// eighth of itself.
TEST_F(InsertToolTest, AClefBetweenNotesGetsRoom)
{
    Palette().SetModeBits(0, editmode::AutoSpacing);
    Measure(0, 1).GetSystem().Respace(Edit());
    ShowScore();
    const auto gap = [&] { return Stem(0, 1, 2).GetPosition() - Stem(0, 1, 1).GetPosition(); };
    const int32_t before = gap();
    Put({PaletteAltoClef}, PointOf({0, 1, 1.5, 4}));
    EXPECT_GT(gap(), before * 9 / 8);
}

// The first stem is turned down beforehand, right into the place of the new voice. Adding the half
// note below must turn it up again while the new stem points down.
TEST_F(InsertToolTest, StemsOfTwoVoicesNeverCross)
{
    Stem(0, 1, 0).FlipStem(Edit());
    ShowScore();
    ASSERT_TRUE(Stem(0, 1, 0).IsStemDown());
    Put({PaletteNoteHalf}, {PointOf(Note(0)).x(), PointOf({0, 1, 0, 0}).y()});
    const auto stems = Event(0, 1, 0).CollectStems();
    ASSERT_EQ(stems.size(), 2u);
    EXPECT_FALSE(stems[0]->IsStemDown());
    EXPECT_TRUE(stems[1]->IsStemDown());
}

// The rest goes into a second voice under a note whose stem points down into it. The stem must
// turn up, and the rest must not sink further than one step below the lowest line.
TEST_F(InsertToolTest, AStemTurnsAwayFromARestThatIsPutUnderItsNote)
{
    WriteShortScore(Edit(), Bars(), 1, "1:r | 1:r | 1:r | 4:53 4:53 4:53 4:53");
    ShowScore();
    const CStemChunk& first = Stem(1, 3, 0);
    if (!first.IsStemDown())
        Stem(1, 3, 0).FlipStem(Edit());
    ShowScore();
    Put({PaletteRestQuarter}, {PointOf(*first.GetNote(0)).x(), PointOf({1, 3, 0, 0}).y()});
    // The cast also tells whether the second voice holds a rest at all: it gives null for a note
    // as well as for an empty voice.
    const auto* rest = dynamic_cast<const CRestChunk*>(Event(1, 3, 0).GetVoiceChunk(1));
    ASSERT_NE(rest, nullptr);
    EXPECT_FALSE(first.IsStemDown());
    EXPECT_GE(rest->GetPitch(), NotePositionAt(-1)) << "It stays near the staff.";
}

// Puts a half note at many heights beside quarters. Away from the head it starts a second voice,
// with stems that point apart; within half a step of the head it changes the value of the note
// instead.
TEST_F(InsertToolTest, AnotherValueBesideTheHeadsIsASecondVoice)
{
    // Step 10 is seven above the head on step 3, which makes the third chord an octave with free
    // steps between its heads.
    InsertNote(Edit(), Stem(0, 1, 2), NotePositionAt(10)); // an octave
    for (const size_t index : {0, 1})
        Stem(0, 1, index).FlipStem(Edit());
    ShowScore();
    // Allows steps with fractions. For 2.5 it takes the y of step 2 and adds half of the distance
    // to step 3, which is negative because pixels grow downward. Rounding down first keeps this
    // right for negative steps too.
    const auto putAt = [&](size_t index, double step) {
        return [=] {
            const double whole = std::floor(step);
            const QPoint below = PointOf({0, 1, 0, int(whole)});
            const int rest = int(std::lround((step - whole) * (PointOf({0, 1, 0, int(whole) + 1}).y() - below.y())));
            Put({PaletteNoteHalf}, {PointOf(Note(index)).x(), below.y() + rest});
        };
    };
    std::vector<Row> rows;
    // Leaves out step 3, the head itself, which has rows of its own further down.
    for (const int step : {-4, 0, 1, 2, 4, 5, 6, 8, 10}) {
        rows.push_back({"beside a quarter", putAt(0, step), [=] {
                            const auto stems = Event(0, 1, 0).CollectStems();
                            ASSERT_EQ(stems.size(), 2u) << step;
                            EXPECT_EQ(stems[0]->GetDurationCode(), duration::Quarter) << step;
                            // Below the head the half note points down and the quarter up; above
                            // it the sides change. The second quarter follows the first even
                            // though nothing was put beside it, because the half note lasts under
                            // both.
                            EXPECT_EQ(stems[1]->IsStemDown(), step < 3) << step;
                            for (const size_t index : {0, 1}) // The half note sounds below both.
                                EXPECT_EQ(Stem(0, 1, index).IsStemDown(), step > 3) << step << ' ' << index;
                        }});
    }
    // Steps 4, 6 and 9 lie between the two heads of the octave, so neither side is free. The
    // octave then counts as the upper voice and the half note as the lower.
    for (const int step : {4, 6, 9})
        rows.push_back({"inside an octave", putAt(2, step), [=] {
                            const auto stems = Event(0, 1, 2).CollectStems();
                            ASSERT_EQ(stems.size(), 2u) << step;
                            EXPECT_TRUE(!stems[0]->IsStemDown() && stems[1]->IsStemDown()) << step;
                        }});
    for (const double step : {2.5, 3.0, 3.5})
        rows.push_back({"on the head", putAt(0, step), [=] {
                            EXPECT_EQ(Event(0, 1, 0).CountVoices(), 1) << step;
                            EXPECT_EQ(Stem(0, 1, 0).GetDurationCode(), duration::Half) << step;
                        }});
    CheckRows(rows);
}

// Decides between a chord, a new value and a second voice. The same click at step 3 gives
// "4:48+57" after a bar in one voice, but a second voice after a bar in two; a second voice that
// has begun is continued note by note.
TEST_F(InsertToolTest, ASecondVoiceIsWrittenNoteByNote)
{
    constexpr const char* Alone = "2:57 2:57";
    constexpr const char* InTwoVoices = "2:57 2:57 & 2:45 2:45";
    // The bar before is part of each case, since it shows how many voices the music is in. One
    // row's music runs on over two further bars, so that the bar is a rewritten one in the middle;
    // only bar 3 is compared.
    const struct
    {
        const char* name;
        const char* barBefore;
        const char* before;
        size_t index; ///< of the event that is clicked
        int step;     ///< -1 for the height of its first voice
        // Counts as quarters of a head's width to the right: with 3 the click at the head's own
        // height is no longer on it and starts a second voice with the same pitch, while with 0 it
        // changes the value.
        int aside;    ///< in quarters of a head
        CommandId symbol;
        const char* after;
    } cases[] = {
        {"on the side of the stem", InTwoVoices, "4:57 4:55 2:57", 0, 3, 0, PaletteNoteQuarter,
         "4:57 4:55 2:57 & 4:48!"},
        {"the next note", InTwoVoices, "4:57 4:55 2:57 & 4:48", 1, 4, 0, PaletteNoteQuarter,
         "4:57 4:55 2:57 & 4:48 4:50!"},
        {"the next note of an upbeat", Alone, "4:57 4:55 & 4:48", 1, 4, 0, PaletteNoteQuarter,
         "4:57 4:55 & 4:48 4:50!"},
        {"the next note of a bar that is written again", InTwoVoices,
         "4:57 4:55 2:57 & 4:48 | 2:57 2:57 & 2:45 2:45 | 1:57", 1, 4, 0, PaletteNoteQuarter,
         "4:57 4:55 2:57 & 4:48 4:50!"},
        {"the next note, a little late", Alone, "4:57 4:55 2:57 & 4:48", 1, 4, 4, PaletteNoteQuarter,
         "4:57 4:55 2:57 & 4:48 4:50!"},
        {"between two notes that stand close", Alone, "4:57 4:55 2:57 & 8:48", 1, 4, -2, PaletteNote8th,
         "4:57 4:55 2:57 & 8:48 8:50!"},
        {"close behind the first of them", Alone, "4:57 4:55 2:57 & 8:48", 0, 4, 5, PaletteNote8th,
         "4:57 4:55 2:57 & 8:48 8:50!"},
        {"a chord", Alone, "4:57 4:55 2:57", 0, 3, 0, PaletteNoteQuarter, "4:48+57 4:55 2:57"},
        {"both sing the same", InTwoVoices, "4:57 4:55 2:57", 0, -1, 0, PaletteNoteQuarter, "4:57 4:55 2:57 & 4:57!"},
        {"the same, but longer", InTwoVoices, "4:57 4:55 2:57", 0, -1, 3, PaletteNoteHalf, "4:57 4:55 2:57 & 2:57!"},
        {"another value", InTwoVoices, "4:57 4:55 2:57", 0, -1, 0, PaletteNoteHalf, "2:57 4:55 2:57!"},
        {"the next one is the same", Alone, "4:57 4:55 2:57 & 4:48", 1, -1, 0, PaletteNote8th,
         "4:57 4:55 2:57 & 4:48 8:55!"},
        {"under a rest", InTwoVoices, "4:r 4:55 2:57", 0, 0, 0, PaletteNoteQuarter, "4:r 4:55 2:57 & 4:43!"},
        {"in the place of a rest", Alone, "4:r 4:55 2:57", 0, 0, 0, PaletteNoteQuarter, "4:43 4:55 2:57"},
        {"both rest", Alone, "2:57 2:r & 2:45", 1, 0, 3, PaletteRestHalf, "2:57 2:r & 2:45 2:r"},
    };
    for (const auto& row : cases) {
        SCOPED_TRACE(row.name);
        const size_t steps = History().UndoCount();
        WriteShortScore(Edit(), Bars(), 1, std::string("1:r | 1:r | ") + row.barBefore + " | " + row.before);
        for (const CVerticalEventChunk* event : Measure(1, 3).CollectVerticalEvents()) {
            for (CStemChunk* stem : event->CollectStems())
                stem->FlipStem(Edit()); // High notes of a voice alone have it down.
        }
        ShowScore();
        const CDurationChunk& first = *Event(1, 3, row.index).GetVoiceChunk(0);
        // The first voice may hold a rest, as in the rows about rests. The cast then gives null,
        // and the rest itself is taken for the place instead of a head.
        const auto* stem = dynamic_cast<const CStemChunk*>(&first);
        const QPoint place = stem != nullptr ? PointOf(*stem->GetNote(0)) : PointOf(first);
        // The width of a head in pixels, found as the distance between two points on the line,
        // since HeadWidth gives it in units of the score.
        const int head = PointOn(LineOf(1, 3), HeadWidth(LineOf(1, 3).GetStaffSpace(), false), 0).x() -
                         PointOn(LineOf(1, 3), 0, 0).x();
        Put({row.symbol},
            {place.x() + row.aside * head / 4, row.step < 0 ? place.y() : PointOf({1, 3, 0, row.step}).y()});
        EXPECT_EQ(ListBar(1, 3), row.after);
        UndoBackTo(steps);
    }
}

// The second voice has two quarters, and its third is tried at steps 9, 4 and 9 again, with an
// Undo between. Taking a note back must not make the next click forget that this voice goes on
// here.
TEST_F(InsertToolTest, ASecondVoiceGoesOnWhereAWrongNoteWasTakenBack)
{
    WriteShortScore(Edit(), Bars(), 1, "1:r | 1:r | 2:57 2:57 | 4:57 4:57 4:57 4:57 & 4:50 4:50");
    ShowScore();
    const int x = PointOf(*Event(1, 3, 2).GetVoiceChunk(0)->GetFirstNote()).x();
    // Step 9 is key 59, just above the first voice's 57 at step 8, and step 4 is key 50. The
    // second voice may thus go on above the first one as well.
    for (const auto& [step, music] : {std::pair(9, "4:59!"), std::pair(4, "4:50!"), std::pair(9, "4:59!")}) {
        Put({PaletteNoteQuarter}, {x, PointOf({1, 3, 0, step}).y()});
        EXPECT_EQ(ListBar(1, 3), std::string("4:57 4:57 4:57 4:57 & 4:50 4:50 ") + music);
        Run(commands::Undo);
    }
}

// In bar 2 the third quarter has its stem down, and the click lies on that side of its head,
// though written bars follow. Since the second voice has sounded up to this beat, the note belongs
// to it and not to a chord.
TEST_F(InsertToolTest, ASecondVoiceGoesOnAlongStemsThatPointDownInFinishedMusic)
{
    constexpr int Down = 6; // two steps below the head of the third note
    WriteShortScore(Edit(), Bars(), 1, "1:50 | 1:50 | 4:50 4:50 4:57 4:57 & 4:47 4:47 | 1:50 | 1:50 | 1:50");
    if (!Stem(1, 2, 2).IsStemDown())
        Stem(1, 2, 2).FlipStem(Edit());
    ShowScore();
    Put({PaletteNoteQuarter}, {PointOf(*Stem(1, 2, 2).GetNote(0)).x(), PointOf({1, 2, 0, Down}).y()});
    EXPECT_EQ(ListBar(1, 2), "4:50 4:50 4:57 4:57 & 4:47 4:47 4:53!");
}

// A third from the head on the side without a stem can be a chord or a second voice. If the bars
// behind hold music the click makes a chord; if only a rest follows, the bar is still being
// written and it makes a second voice.
TEST_F(InsertToolTest, AThirdBesideAHeadOfFinishedMusicIsAChordOnBothSides)
{
    for (const bool isFinished : {true, false}) {
        for (const bool down : {true, false}) {
            const size_t steps = History().UndoCount();
            WriteShortScore(Edit(), Bars(), 1,
                            std::string("1:52 | 1:52 | 4:52 4:52 2:52 | 1:") + (isFinished ? "52 | 1:52 | 1:52" : "r"));
            if (Stem(1, 2, 1).IsStemDown() != down)
                Stem(1, 2, 1).FlipStem(Edit());
            ShowScore();
            // The head with key 52 is on step 5. With the stem down the click goes to step 7, with
            // the stem up to step 3: a third away on the free side in both cases.
            Put({PaletteNoteQuarter}, {PointOf(*Stem(1, 2, 1).GetNote(0)).x(), PointOf({1, 2, 0, down ? 7 : 3}).y()});
            EXPECT_EQ(Event(1, 2, 1).CountVoices(), isFinished ? 1 : 2) << down;
            // Two heads in both cases, so what differs is only how they are spread over voices.
            EXPECT_EQ(Event(1, 2, 1).CollectNotes().size(), 2u) << down;
            UndoBackTo(steps);
        }
    }
}

// Heads of the same value are clicked one after the other in one column, in rising, falling and
// mixed order. They must gather in one chord of three and not spread into voices.
TEST_F(InsertToolTest, HeadsAboveAndBelowANoteThatHasJustBeenPutMakeAChord)
{
    for (const std::vector<int>& chord : {std::vector{5, 7, 9}, {9, 7, 5}, {1, 4, 6}, {6, 3, 1}, {4, 9, 2}}) {
        const size_t steps = History().UndoCount();
        Palette().SetModeBits(0, editmode::AutoSpacing); // It moves the first note away from the pointer.
        Put({PaletteNoteHalf}, PointOf({1, 3, 0.8, chord.front()}));
        // Takes x from the note as it is drawn now and not from the first click, which spacing has
        // left behind.
        for (size_t i = 1; i < chord.size(); ++i)
            Put({PaletteNoteHalf}, {PointOf(*Stem(1, 3, 0).GetNote(0)).x(), PointOf({1, 3, 0, chord[i]}).y()});
        EXPECT_EQ(Event(1, 3, 0).CountVoices(), 1) << chord[0] << chord[1];
        EXPECT_EQ(Event(1, 3, 0).CollectNotes().size(), 3u) << chord[0] << chord[1];
        Palette().SetModeBits(editmode::AutoSpacing, 0);
        UndoBackTo(steps);
    }
}

// Writes heads at steps 4, 6 and 9 and takes the last back. The next head at step 8 must still
// join the chord, which makes three again.
TEST_F(InsertToolTest, AChordGoesOnWhereItsLastNoteWasTakenBack)
{
    Put({PaletteNoteQuarter}, PointOf({1, 3, 0.3, 4}));
    const int x = PointOf(*Stem(1, 3, 0).GetNote(0)).x();
    for (const int step : {6, 9})
        Put({PaletteNoteQuarter}, {x, PointOf({1, 3, 0, step}).y()});
    Run(commands::Undo);
    Put({PaletteNoteQuarter}, {x, PointOf({1, 3, 0, 8}).y()});
    EXPECT_EQ(Event(1, 3, 0).CollectNotes().size(), 3u);
}

// A second voice is written under quarters at steps 8, 7, 6 and 7 and partly rises above them. A
// short crossing keeps its stems down; when it moves far above for good, the voices change sides
// for those notes.
TEST_F(InsertToolTest, VoicesThatCrossKeepTheSidesOfTheirStems)
{
    const struct
    {
        const char* name;
        std::vector<int> steps; ///< of the second voice, under 8, 7, 6 and 7
        const char* stems;      ///< of that voice
    } cases[] = {
        {"below throughout", {4, 3, 2, 3}, "vvvv"},
        {"above for one note", {4, 8, 3, 4}, "vvvv"},
        {"above at first", {9, 4, 3, 4}, "vvvv"},
        {"from below to far above", {1, 1, 12, 12}, "vv^^"},
    };
    for (const auto& row : cases) {
        SCOPED_TRACE(row.name);
        const size_t steps = History().UndoCount();
        // The bar before is in two voices, so clicks beside a head are read as a second voice and
        // not as chords.
        WriteShortScore(Edit(), Bars(), 1, "1:r | 1:r | 2:57 2:57 & 2:45 2:45 | 4:57 4:55 4:53 4:55");
        ShowScore();
        std::string stems;
        for (size_t beat = 0; beat < row.steps.size(); ++beat)
            Put({PaletteNoteQuarter}, {PointOf(*Event(1, 3, beat).GetVoiceChunk(0)->GetFirstNote()).x(),
                                       PointOf({1, 3, 0, row.steps[beat]}).y()});
        // Runs only after the last note is in, because a later note can still change the stems of
        // earlier ones. In the case with 4, 8, 3, 4 the second note is above the first voice's 7
        // and yet all four end as v.
        for (size_t beat = 0; beat < row.steps.size(); ++beat) {
            const CDurationChunk* upper = Event(1, 3, beat).GetVoiceChunk(0);
            const CDurationChunk* lower = Event(1, 3, beat).GetVoiceChunk(1);
            ASSERT_TRUE(upper != nullptr && lower != nullptr) << beat;
            EXPECT_NE(upper->IsStemDown(), lower->IsStemDown()) << beat;
            stems += lower->IsStemDown() ? 'v' : '^';
        }
        EXPECT_EQ(stems, row.stems);
        UndoBackTo(steps);
    }
}

// Tells a second voice that starts on the same head from a click that merely repeats the note. A
// stem turned to its unusual side, or the right button, says that another voice is meant.
TEST_F(InsertToolTest, TheFirstNoteOfASecondVoiceMayBeThatOfTheFirstOrStandOnItsRest)
{
    const struct
    {
        const char* name;
        const char* before;
        bool isTurned; ///< to its unusual side
        CommandId symbol;
        Qt::MouseButton button;
        const char* after;
    } cases[] = {
        {"the stem has been turned", "2:57 2:55", true, PaletteNoteHalf, Qt::LeftButton, "2:57 2:55 & 2:57!"},
        {"only another click", "2:57 2:55", false, PaletteNoteHalf, Qt::LeftButton, "2:57 2:55"},
        {"no stem to turn", "1:57", false, PaletteNoteWhole, Qt::RightButton, "1:57 & 1:57"},
        {"a rest", "4:r 4:57 2:57", false, PaletteNoteQuarter, Qt::RightButton, "4:r 4:57 2:57 & 4:50!"},
    };
    for (const auto& row : cases) {
        SCOPED_TRACE(row.name);
        const size_t steps = History().UndoCount();
        WriteShortScore(Edit(), Bars(), 1, std::string("1:r | 1:r | 1:r | ") + row.before);
        CDurationChunk& first = *Event(1, 3, 0).GetVoiceChunk(0);
        auto* stem = dynamic_cast<CStemChunk*>(&first);
        // Leaves the stem up if it should be turned and down if not, whatever side it began on: it
        // is flipped exactly when its direction equals isTurned. The rest in the last case has no
        // stem, so this is skipped.
        if (stem != nullptr && stem->IsStemDown() == row.isTurned) // It is a high note.
            stem->FlipStem(Edit());
        ShowScore();
        Put({row.symbol}, stem != nullptr ? PointOf(*stem->GetNote(0)) : PointOf(first), row.button);
        EXPECT_EQ(ListBar(1, 3), row.after);
        UndoBackTo(steps);
    }
}

// A half note is put close behind a fresh half rest, at 9/5 and then at one head's width from its
// middle. Both must follow the rest, as the bar still has two quarters free, instead of replacing
// it or sounding with it.
TEST_F(InsertToolTest, ANoteBesideANewRestFollowsIt)
{
    Put({PaletteRestHalf}, PointOf({1, 3, 0.3, 4}));
    const QPoint rest = PointOf(*Event(1, 3, 0).GetVoiceChunk(0));
    const int32_t head = HeadWidth(LineOf(1, 3).GetStaffSpace(), false);
    const int width = PointOn(LineOf(1, 3), head, 0).x() - PointOn(LineOf(1, 3), 0, 0).x();
    Put({PaletteNoteHalf}, {rest.x() + width * 9 / 5, PointOf({1, 3, 0, 7}).y()});
    EXPECT_EQ(ListBar(1, 3), "2:r 2:55");
    Run(Undo);
    Put({PaletteNoteHalf}, {rest.x() + width, PointOf({1, 3, 0, 7}).y()});
    EXPECT_EQ(ListBar(1, 3), "2:r 2:55") << "The bar goes on there, though the head just touches the rest.";
}

// A lower voice begins in the middle of a held note, where the first voice has no event. The time
// before it is filled with rests of its own: a quarter on the second beat, a half and a quarter on
// the last one.
TEST_F(InsertToolTest, ASecondVoiceEntersLaterUnderAHeldNote)
{
    WriteShortScore(Edit(), Bars(), 1, "1:r | 1:r | 1:r | 2:57 2:57 | 4:57 2.:57 | 4:57 4:57 4:57 4:57");
    ShowScore();
    const auto put = [&](const char* name, int bar, double beat, CommandId symbol, const char* music) -> Row {
        return {name,
                [=] {
                    // The beats lie a little before the whole numbers, 0.9 for beat 1 and 2.8 for
                    // beat 3, so the click has to be drawn to the beat. Step 1 is key 45.
                    Put({symbol}, PointOf({1, bar, beat, 1}));
                },
                [=] { EXPECT_EQ(ListBar(1, bar), music) << name; }};
    };
    CheckRows({put("on the second beat", 3, 0.9, PaletteNoteQuarter, "2:57 2:57 & 4:r 4:45!"),
               put("on the last one", 3, 2.8, PaletteNoteQuarter, "2:57 2:57 & 2:r 4:r 4:45"),
               put("with the value of the rest", 4, 1.9, PaletteNoteHalf, "4:57 2.:57 & 2:r 2:45")});
}

// A grace note clicked up to a whole head to either side of a quarter, or a step above or below
// it, comes before that quarter. The quarter keeps its value and moves to index 2.
TEST_F(InsertToolTest, ASmallNoteGoesBeforeTheHeadThatItIsPutBeside)
{
    const int32_t head = HeadWidth(LineOf(0, 1).GetStaffSpace(), false);
    std::vector<Row> rows;
    const std::pair<int, int> places[] = {{-4, 7}, {-2, 7}, {0, 7}, {2, 7}, {4, 7}, {0, 4}, {0, 2}};
    for (const auto& [quarters, step] : places) { // of a head, from the middle of the second note
        // The init captures copy the values under the same names; structured bindings themselves
        // cannot be captured by lambdas before C++20.
        rows.push_back({"beside a note",
                        [=, quarters = quarters, step = step] {
                            const HitItem& second = *Note(1).GetFirstHandleItem();
                            const int32_t x = (second.left + second.right) / 2;
                            Put({PaletteNote8th, PaletteAcciaccatura},
                                PointOn(LineOf(0, 1), x + quarters * head / 4, HeightAt(step)));
                        },
                        [=, quarters = quarters] {
                            ASSERT_EQ(Measure(0, 1).CountVerticalEvents(), 5) << quarters;
                            EXPECT_TRUE(Event(0, 1, 1).IsGrace()) << quarters;
                            EXPECT_FALSE(Stem(0, 1, 1).IsStemDown()) << quarters;
                            EXPECT_EQ(Stem(0, 1, 2).GetDurationCode(), duration::Quarter) << quarters;
                        }});
    }
    CheckRows(rows);
}

// Both voices share the first beat, and the upper note becomes a grace note. It needs an event of
// its own before the beat, while the lower half note stays behind in the main one with its pitch
// and value.
TEST_F(InsertToolTest, ANoteThatBecomesSmallLeavesTheOtherVoiceAsItIs)
{
    WriteShortScore(Edit(), Bars(), 1, "1:r | 1:r | 1:r | 4:57 4:55 2:53 & 2:48 2:47");
    ShowScore();
    Put({PaletteNote8th, PaletteAcciaccatura}, PointOf(*Stem(1, 3, 0).GetNote(0)));
    EXPECT_TRUE(Event(1, 3, 0).IsGrace());
    EXPECT_EQ(Event(1, 3, 0).CollectNotes().at(0)->GetMidiKey(), 57);
    const CVerticalEventChunk& main = Event(1, 3, 1);
    EXPECT_FALSE(main.IsGrace());
    EXPECT_EQ(main.CollectNotes().at(0)->GetMidiKey(), 48);
    EXPECT_EQ(main.CollectVoices().at(0)->GetDurationCode(), duration::Half);
    // Without the shift, the main event must still be at the start of the bar, so the grace note
    // has taken no time from the other voice.
    EXPECT_EQ(main.GetTime() - main.GetTimeShift(), 0);
}

// After a quarter comes a grace note, and the next quarter is clicked either at the free beat or
// straight below the small head. Both must make a third event behind the grace note in the first
// voice, not a chord or second voice with it.
TEST_F(InsertToolTest, ASmallNoteWaitsForTheNoteThatItLeadsTo)
{
    Put({PaletteNoteQuarter}, PointOf({0, 3, 0, 4}));
    Put({PaletteNote32nd, PaletteAcciaccatura}, PointOf({0, 3, 2, 9}));
    const QPoint free = PointOf({0, 3, 2, 5});
    const QPoint below = {PointOf(*Stem(0, 3, 1).GetNote(0)).x(), free.y()};
    // The small head stands left of the free place, so the two clicks really are different places.
    ASSERT_LT(below.x(), free.x());
    for (const QPoint place : {free, below}) {
        CheckRows({{"the next note", [=] { Put({PaletteNoteQuarter}, place); },
                    [&] {
                        ASSERT_EQ(Measure(0, 3).CountVerticalEvents(), 3);
                        EXPECT_TRUE(!Event(0, 3, 0).IsGrace() && Event(0, 3, 1).IsGrace() && !Event(0, 3, 2).IsGrace());
                        EXPECT_EQ(Stem(0, 3, 2).GetVoice(), 0);
                    }}});
    }
}

// The sign stands for the bar before, and bar 0 has none. The click is refused without an undo
// step, and the note already written there is safe from being replaced.
TEST_F(InsertToolTest, TheFirstMeasureHasNothingToRepeat)
{
    AddNote({0, 0, 0, 3});
    ShowScore();
    const size_t steps = History().UndoCount();
    Put({PaletteRepeatMeasure}, PointOf({0, 0, 2, 4}));
    EXPECT_TRUE(History().UndoCount() == steps && !Measure(0, 0).RepeatsLast());
}

// Notes on steps 0 and 4 get stems on opposite sides, and strokes between such stems would run
// through the heads. The tremolo must bring both stems to the same side.
TEST_F(InsertToolTest, TheStrokesOfATremoloKeepOffTheHeads)
{
    CStemChunk &low = AddNote({0, 3, 0, 0}), &high = AddNote({0, 3, 1, 4});
    // Makes the stems differ if they do not already, as equal ones at the start would prove
    // nothing.
    if (low.IsStemDown() == high.IsStemDown())
        high.FlipStem(Edit());
    ShowScore();
    Put({PaletteTwoNoteTremolo3}, PointOf(low));
    ASSERT_NE(low.GetTremoloData(), nullptr);
    EXPECT_EQ(low.IsStemDown(), high.IsStemDown());
}

// A rest over several bars may only stand for empty ones. With a note in the bar, the click must
// change neither the history nor the count of the rest.
TEST_F(InsertToolTest, ALongRestTakesNoNotesAway)
{
    AddNote({0, 1, 0, 3});
    ShowScore();
    const size_t steps = History().UndoCount();
    Put({PaletteMultiMeasureRest}, PointOf({0, 1, 2, 4}));
    EXPECT_TRUE(History().UndoCount() == steps && Bars().GetSystem(1)->GetMultiRestCount() == 0);
}

// Bar 1 stands for 13 bars. Writing into it has to split it, and the number of the bar behind must
// remain the same, or the bars would be counted wrongly from there on.
TEST_F(InsertToolTest, TheOtherBarsOfALongRestStayWhenOneIsWrittenIn)
{
    Bars().GetSystem(1)->SetMultiRestWithUndo(Edit(), 13);
    ShowScore();
    const int bars = Bars().GetSystemCount();
    const int32_t numberBehind = Bars().GetSystem(2)->GetBarNumber();
    // After a note, one bar is added: 1 written bar and a rest of 12 make 13 again. After the
    // delete tool, 12 are added and none is a long rest. The bar behind has moved on by just as
    // many places, which is where its number is looked for.
    const auto expect = [&](int added, int others) {
        return [&, added, others] {
            ASSERT_EQ(Bars().GetSystemCount(), bars + added);
            EXPECT_EQ(Bars().GetSystem(1)->GetMultiRestCount(), 0);
            EXPECT_EQ(Bars().GetSystem(2)->GetMultiRestCount(), others);
            EXPECT_EQ(Bars().GetSystem(2 + added)->GetBarNumber(), numberBehind);
        };
    };
    CheckRows({{"a note",
                [&] {
                    Put({PaletteNoteQuarter}, PointOf({0, 1, 1, 4}));
                },
                expect(1, 12)},
               {"a rest",
                [&] {
                    Put({PaletteRestQuarter}, PointOf({0, 1, 1, 4}));
                },
                expect(1, 12)},
               {"nothing",
                [&] {
                    Erase({}, PointOf({0, 1, 1, 4}));
                },
                expect(12, 0)}});
}

// A second voice turns the stem of the middle-line note up. When that voice is erased the note is
// alone again, and its stem must go back down without a command.
TEST_F(InsertToolTest, AStemTurnsBackWhenTheOtherVoiceGoes)
{
    Put({PaletteNoteQuarter}, PointOf({0, 3, 0.5, 4}));
    const CStemChunk& upper = Stem(0, 3, 0);
    ASSERT_TRUE(upper.IsStemDown());
    Put({PaletteNoteHalf}, {PointOf(*upper.GetNote(0)).x(), PointOf({0, 3, 0, 0}).y()});
    ASSERT_EQ(Event(0, 3, 0).CollectStems().size(), 2u);
    EXPECT_FALSE(upper.IsStemDown());
    Erase({}, PointOf(*Event(0, 3, 0).CollectStems()[1]->GetNote(0)));
    EXPECT_TRUE(upper.IsStemDown());
}

// Both stems point down, so that of the upper chord passes the head of the lower one. The mark has
// to go to the chord whose head is clicked and not to the stem crossing it.
TEST_F(InsertToolTest, AMarkGoesToTheHeadThatIsClickedUnderTheStemOfAnotherVoice)
{
    WriteShortScore(Edit(), Bars(), 1, "1:r | 1:r | 1:r | 1:r | 4:57 2.:57 & 4:50 2.:50");
    const std::vector<CStemChunk*> chords = Event(1, 4, 0).CollectStems();
    ASSERT_EQ(chords.size(), 2u);
    for (CStemChunk* chord : chords) {
        if (!chord->IsStemDown())
            chord->FlipStem(Edit());
    }
    ShowScore();
    Put({PaletteStaccato}, PointOf(*chords[1]->GetNote(0)));
    const auto hasMark = [](const CStemChunk& chord) {
        return chord.GetArticulations().HasMarkAbove() || chord.GetArticulations().HasMarkBelow();
    };
    EXPECT_TRUE(hasMark(*chords[1]) && !hasMark(*chords[0]));
}

// Rests in a bar with two voices move out of the way of chords and return to the middle line when
// the other voice is deleted.
TEST_F(InsertToolTest, RestsMakeWayForAnotherVoiceAndComeBack)
{
    WriteShortScore(Edit(), Bars(), 1, "1:r | 1:r | 1:r | 4:r 4:57 2:57 & 1:50 | 1:57 | 2:57 2:57");
    ShowScore();
    // Gives the first visible rest of an event or null. Hidden rests are passed over, since they
    // cover nothing.
    const auto restAt = [&](int bar, size_t event) -> const CRestChunk* {
        for (CDurationChunk* chunk : Event(1, bar, event).CollectVoices()) {
            if (chunk->tag == tags::Rest && !chunk->IsHidden())
                return static_cast<const CRestChunk*>(chunk);
        }
        return nullptr;
    };
    // Requires a rest that has moved by whole spaces and whose vertical range does not meet that
    // of any chord in its event.
    const auto liesFree = [&](int bar, size_t event) {
        const CRestChunk* rest = restAt(bar, event);
        ASSERT_NE(rest, nullptr);
        EXPECT_EQ(rest->GetPitch() % 2, 0) << "by whole spaces";
        for (const CStemChunk* chord : Event(1, bar, event).CollectStems())
            EXPECT_TRUE(rest->GetTop() < chord->GetBottom() || rest->GetBottom() > chord->GetTop());
    };
    CheckRows({
        {"a rest put onto the head of the first voice",
         [&] { Put({PaletteRestHalf}, PointOf(*Event(1, 5, 0).CollectStems()[0]->GetNote(0))); },
         [&] { liesFree(5, 0); }},
        {"one for the whole bar",
         [&] { Put({PaletteRestWhole}, PointOf(*Event(1, 4, 0).CollectStems()[0]->GetNote(0))); },
         [&] { liesFree(4, 0); }},
    });

    // Written music does not pass through the tool, so the rest is first moved by a direct call.
    // Deleting the held note afterwards is what should bring it back to step 4.
    MoveRestsOffNotes(Edit(), Measure(1, 3));
    liesFree(3, 0);
    ShowScore();
    Erase({}, PointOf(*Event(1, 3, 0).CollectStems()[0]->GetNote(0)));
    EXPECT_EQ(restAt(3, 0)->GetPitch(), NotePositionAt(4)) << "The other voice has gone.";
}

/// What the palettes and the tool search offer.
struct OfferedSymbols
{
    // The commands found on palette buttons and those found by the tool search, kept apart so that
    // a failure tells which of the two lacks a symbol.
    std::set<CommandId> buttons, found;

    // Collects both sets once, so that a test can check many commands against them without going
    // through the palettes again.
    OfferedSymbols()
    {
        CPaletteSelectorDlg& selector = PaletteWindows::Instance().GetSelector();
        // Turns to each page in order before the buttons are collected. The number of pages
        // follows from the first and last page id, so the ids between them must be consecutive.
        for (int page = 0; page <= int(SymbolsTuplets - SymbolsAccidentals); ++page)
            selector.SetCurrentPage(page);
        for (const CVXToolBtn* button : selector.GetWidget()->findChildren<CVXToolBtn*>())
            buttons.insert(CommandId(button->GetCommand()));
        const CToolSearchModel tools;
        for (int row = 0; row < tools.rowCount(); ++row)
            found.insert(tools.index(row, 0).data(CToolSearchModel::CommandRole).toUInt());
    }

    // A command that a user can pick needs four things: a prompt text, an image, a palette button
    // and an entry in the search. The message behind each check names the place to look when that
    // one fails.
    void ExpectAll(CommandId command) const
    {
        EXPECT_FALSE(SplitCommandString(command).prompt.IsEmpty()) << "texts.tsv";
        EXPECT_NE(GetCommandImageId(command, 0), 0u) << "drawings/notation.py";
        EXPECT_EQ(buttons.count(command), 1) << "PaletteSelectorDlg.cpp";
        EXPECT_EQ(found.count(command), 1) << "ToolSearchModel.cpp";
    }
};

// Goes through the table of clefs, so a kind added there is tested at once for its button, image
// and text as well as for being put in. Kinds without pitches are passed over.
TEST_F(InsertToolTest, EveryClefOfNotesCanBeFoundAndPut)
{
    const OfferedSymbols offered;
    for (const ClefKind& clef : ClefKinds) {
        if (!clef.HasPitches())
            continue;
        SCOPED_TRACE("kind " + std::to_string(clef.kind));
        offered.ExpectAll(clef.command);
        Put({clef.command}, PointOf({0, 1, 1.5, 4}));
        // The clef is put into bar 1 but read at the start of bar 2, which shows that it holds on
        // beyond its bar.
        EXPECT_EQ(Measure(0, 2).GetClefAt(0)->GetKind(), clef.kind);
    }
}

// Puts signs that belong to a bar, a barline or the whole score, and checks where they take
// effect. Several rows read another bar or staff than the one clicked, since such signs hold for
// more than their own place.
TEST_F(InsertToolTest, PutsSignsIn)
{
    const auto in = [&](int bar, int step = 4) { return PointOf({0, bar, 1.5, step}); };
    CheckRows({
        {"a key", [&] { Put({PaletteKeyFlat3}, in(4)); },
         [&] { EXPECT_EQ(Measure(0, 5).GetKeySignature()->GetKeyValue(), -3); }},
        {"a metre", [&] { Put({PaletteTime68}, in(4)); },
         [&] { EXPECT_EQ(Measure(1, 5).GetMeasureLength(), 3 * QuarterNote); }},
        {"cut time sets the tempo", [&] { Put({PaletteCutTime}, in(0)); },
         [&] { EXPECT_EQ(Score().GetDefaultTempo().beatUnit, duration::Half); }},
        {"a clef within a bar", [&] { Put({PaletteAltoClef}, in(1)); },
         [&] { EXPECT_TRUE(Note(1).GetMidiKey() == 69 && Note(2).GetMidiKey() == 59); }},
        {"another first clef", [&] { Put({PaletteBassClef}, PointOf(*Measure(0, 0).GetStartClef())); },
         [&] { EXPECT_TRUE(Note(0).GetMidiKey() == 48 && Measure(0, 0).GetChunks().size() == 1); }},
        {"a barline", [&] { Put({PaletteDoubleBarline}, in(1)); },
         [&] {
             // A barline inside bar 1 divides its four quarters, so the new bar 2 holds the last
             // two.
             EXPECT_TRUE(Measure(0, 2).CountVerticalEvents() == 2 &&
                         BarlineAfter(1).GetKind() == CBarlineChunk::Double);
         }},
        {"another barline", [&] { Put({PaletteRightRepeat}, PointOf(BarlineAfter(0))); },
         [&] { EXPECT_TRUE(Bars().GetSystemCount() == 6 && BarlineAfter(0).GetKind() == CBarlineChunk::EndRepeat); }},
        {"a repeat sign below the staves, where no line is drawn",
         [&] {
             Put({PaletteLeftRepeat}, {PointOf(BarlineAfter(1)).x(), PointOf({1, 1, 0, -5}).y()});
         },
         [&] { EXPECT_TRUE(Bars().GetSystemCount() == 6 && BarlineAfter(1).GetKind() == CBarlineChunk::StartRepeat); }},
        {"a jump above them",
         [&] {
             Put({PaletteCoda}, {PointOf(BarlineAfter(1)).x(), PointOf({0, 1, 0, 13}).y()});
         },
         [&] { EXPECT_TRUE(BarlineAfter(1).HasJump(CJumpChunk::Coda)); }},
        {"a jump, however often it is clicked",
         [&] {
             // The second click lands on a barline that already has the sign. It must not add
             // another one.
             Put({PaletteSegno}, PointOf(BarlineAfter(0)));
             ClickAt(PointOf(BarlineAfter(0)));
         },
         [&] {
             EXPECT_TRUE(BarlineAfter(0).HasJump(CJumpChunk::Segno));
             EXPECT_EQ(BarlineAfter(0).GetJumps().size(), 1);
         }},
        {"a dynamic for both hands", [&] { Put({PaletteDynamicFf}, in(1, -4)); },
         [&] { EXPECT_TRUE(!Sign(0, 1, tags::Dynamic)->IsHidden() && Sign(1, 1, tags::Dynamic)->IsHidden()); }},
        {"a tempo word", [&] { Put({PaletteAllegro}, in(0, 12)); },
         [&] { EXPECT_EQ(Sign(0, 0, tags::TempoSymbol)->GetCommandId(), PaletteAllegro); }},
        {"a metronome mark",
         [&] {
             // Two answers for one dialog: the first sets the number, the second closes it. They
             // are used in this order.
             replies = {[](QWidget& dialog) { Find<QSpinBox>(dialog, "spinBox").setValue(77); },
                        Press(QDialogButtonBox::Ok)};
             Put({PaletteMetronomeMark}, in(0, 12));
         },
         [&] { EXPECT_EQ(Sign<CTempoMarkChunk>(0, 0, tags::TempoMark)->GetTempo(), 77); }},
        {"the sign that repeats a bar", [&] { Put({PaletteRepeatMeasure}, in(4)); },
         [&] { EXPECT_TRUE(Measure(0, 4).RepeatsLast()); }},
        {"a rest over two bars", [&] { Put({PaletteMultiMeasureRest}, in(4)); },
         [&] { EXPECT_EQ(Bars().GetSystem(4)->GetMultiRestCount(), 2); }},
    });
}

// A barline at the end of a line is drawn twice, at the end of that line and at the start of the
// next. Clicking the one sets the sign before it, clicking the other the sign behind it, and
// neither may wipe out the other.
TEST_F(InsertToolTest, EachSideOfABarlineAtALineBreakHasItsOwnSigns)
{
    constexpr int LastOfLine = 2;
    const CBarlineChunk& barline = BarlineAfter(LastOfLine);
    const auto put = [&](CommandId sign, int bar) {
        // Asks for the item of this barline on the line that holds the given bar. The barline is
        // the same in both cases; only the bar, 2 or 3, selects which of its two drawings is
        // clicked.
        Put({sign}, PointOnItem(View(), Score(), *barline.FindHandleItem(&LineOf(0, bar))));
    };
    const struct
    {
        CommandId before;
        CommandId behind;
        CBarlineChunk::Kind both;
    } cases[] = {
        {PaletteRightRepeat, PaletteLeftRepeat, CBarlineChunk::EndAndStartRepeat},
        {PaletteDoubleBarline, PaletteLeftRepeat, CBarlineChunk::DoubleStartRepeat},
        {PaletteBarline, PaletteLeftRepeat, CBarlineChunk::StartRepeat},
        {PaletteRightRepeat, PaletteBarline, CBarlineChunk::EndRepeat},
    };
    // The cases run on the same barline without an undo, so each starts from the result of the one
    // before. Putting the first sign in once more at the end must leave the combination as it is.
    for (const auto& [before, behind, both] : cases) {
        put(before, LastOfLine);
        put(behind, LastOfLine + 1);
        EXPECT_EQ(barline.GetKind(), both);
        put(before, LastOfLine);
        EXPECT_EQ(barline.GetKind(), both) << "after the other order";
    }
}

// Narrows a line until its words barely fit and then adds a repeat sign at its start, which takes
// room of its own. The words must still not touch afterwards.
TEST_F(InsertToolTest, WordsStayApartBehindARepeatSignAtTheStartOfTheirLine)
{
    AddBars(12);
    std::string music;
    for (int bar = 0; bar < 12; ++bar)
        music += std::string(bar == 0 ? "" : " | ") + "4:72 4:72 4:72 4:72";
    WriteShortScore(Edit(), Bars(), 0, music);
    for (const CMeasure* measure : Bars().GetStaff(0)->GetMeasures()) {
        for (CVerticalEventChunk* event : measure->CollectVerticalEvents())
            event->SetLyricTextWithUndo(Edit(), 0, "thought", LyricSyllable::EndOfWord);
    }
    CPart& part = *Score().GetParts().front();
    LayOutNewMusic(Edit(), part);
    CSystem& first = part.CollectLines().at(1)->FirstBar();
    // Shortens the line by the given indent, lays the part out again and says whether the words
    // still have room. It leaves the indent set, so the last call decides what the score looks
    // like.
    const auto leaveRoomAtRight = [&](int32_t room) {
        first.SetParam(CSystem::RightIndent, room);
        part.Relayout();
        return FindBarsWithCrowdedWords(part).empty();
    };
    constexpr int32_t Step = 200;
    int32_t room = 0;
    // Tries 200 units more each time and keeps the last value that worked. If 800 fits and 1000
    // does not, room ends as 800, while the score has been left at 1000.
    while (leaveRoomAtRight(room + Step))
        room += Step;
    // Sets the fitting indent again, because the loop stopped on one that was too large.
    ASSERT_TRUE(leaveRoomAtRight(room)) << "just enough for the words";
    ShowScore();
    Palette().SetModeBits(0, editmode::AutoSpacing);
    const CBarlineChunk& barline = *first.GetStartBarline();
    Put({PaletteLeftRepeat}, PointOnItem(View(), Score(), *barline.FindHandleItem(&LineOf(0, first.GetIndex()))));
    ASSERT_EQ(barline.GetKind(), CBarlineChunk::StartRepeat);
    EXPECT_TRUE(FindBarsWithCrowdedWords(part).empty());
}

// The chord name is at step 14 and the click at 16, right where the mark would overlap it. The
// mark has to rise until its lower edge clears the name, for letters as for numbers.
TEST_F(InsertToolTest, ARehearsalMarkStandsOverTheChordNameOnWhichItIsPut)
{
    CGuitarChunkData chord;
    chord.root = 1;
    CGuitarChordChunk& name = CGuitarChordChunk::Insert(Edit(), Measure(0, 3), PositionOf({0, 3, 0}), chord);
    name.SetPitchWithUndo(Edit(), HeightAt(14));
    const auto put = [&](CommandId tool, const char* letter) {
        return [=] {
            Put({tool}, PointOf({0, 3, 0, 16}));
            Type(letter);
            // Saving ends the text entry, so the mark is part of the score when its height is
            // checked.
            Run(Save);
        };
    };
    const auto standsOver = [&] {
        auto* mark = static_cast<CMeasureSimplePosChunk*>(Sign(0, 3, tags::Rehearsal));
        auto* chord = static_cast<CMeasureSimplePosChunk*>(Sign(0, 3, tags::GuitarChord));
        ASSERT_TRUE(mark != nullptr && chord != nullptr);
        EXPECT_GE(StaffSign(*mark).GetExtent().bottom, StaffSign(*chord).GetExtent().top);
    };
    ShowScore();
    CheckRows({{"a letter", put(PaletteRehearsalMark, "A"), standsOver},
               {"a number", put(PaletteRehearsalMark2, ""), standsOver}});
}

// A fermata is clicked above at step 12 and below at step -4, on a low whole note and on a rest.
// The side of the click decides, even though the low note is nearer to the lower place.
TEST_F(InsertToolTest, AFermataIsClickedWhereItWillStandHoweverLowTheNoteIs)
{
    CVerticalEventChunk& event = InsertVerticalEvent(Edit(), Measure(0, 3), PositionOf({0, 3, 0}));
    CStemChunk& whole = *GetOrInsertStem(Edit(), event, -1, duration::Whole);
    InsertNote(Edit(), whole, NotePositionAt(1));
    ShowScore();
    const CDurationChunk& rest = *Event(0, 2, 0).GetVoiceChunk(0);
    for (const CDurationChunk* chunk : {static_cast<const CDurationChunk*>(&whole), &rest}) {
        const int bar = chunk->GetMeasure()->GetIndex();
        // The second click moves the fermata that the first one put above. The sign must end on
        // the new side and not vanish, which is why it is also compared with zero.
        for (const int step : {12, -4}) {
            Put({PaletteFermata}, {PointOf(*chunk).x(), PointOf({0, bar, 0, step}).y()});
            EXPECT_EQ(chunk->GetFermata() < 0, step > 0) << chunk->tag << " at " << step;
            EXPECT_NE(chunk->GetFermata(), 0) << chunk->tag << " at " << step;
        }
    }
}

// A click right on a head gives no side, so the voice does: the upper voice gets its fermata above
// (-1), the lower one below (1). A note alone in its event counts as upper.
TEST_F(InsertToolTest, AFermataOnAHeadGoesToTheSideOfItsVoice)
{
    WriteShortScore(Edit(), Bars(), 1, "1:r | 1:r | 1:r | 2:57 2:57 & 2:50 | 1:57 & 1:50");
    for (CStemChunk* stem : Event(1, 3, 0).CollectStems()) {
        if (stem->IsStemDown() != (stem->GetVoice() == 1))
            stem->FlipStem(Edit());
    }
    ShowScore();
    const struct
    {
        int bar;
        size_t event;
        int voice;
        bool above;
    } cases[] = {{3, 0, 0, true}, {3, 0, 1, false}, {3, 1, 0, true}, {4, 0, 0, true}, {4, 0, 1, false}};
    for (const auto& row : cases) {
        const auto& stem = static_cast<const CStemChunk&>(*Event(1, row.bar, row.event).GetVoiceChunk(row.voice));
        Put({PaletteFermata}, PointOf(*stem.GetNote(0)));
        EXPECT_EQ(stem.GetFermata(), row.above ? -1 : 1) << row.bar << ' ' << row.event << ' ' << row.voice;
    }
}

// A staff that jumps while one writes makes the next click miss. It may move only when notes of
// the two staves would collide, not whenever one of them gets a high note.
TEST_F(InsertToolTest, AStaffStaysUnderThePointerWhileThereIsRoom)
{
    for (int bar = 0; bar < 6; ++bar)
        Measure(1, bar).SetSpacingWithUndo(Edit(), 2000, 4500, 609);
    ShowScore();
    // The middle line of the lower staff in pixels, used as a mark for whether that staff has
    // moved on the screen.
    const auto heightOfStaff = [&] { return PointOf({1, 1, 0, 4}).y(); };
    const int before = heightOfStaff();
    Put({PaletteNoteQuarter}, PointOf({1, 1, 1, 14}));
    ASSERT_EQ(Measure(1, 1).CountVerticalEvents(), 1);
    EXPECT_EQ(heightOfStaff(), before);
    Put({PaletteNoteQuarter}, PointOf({0, 3, 1, 14}));
    EXPECT_EQ(heightOfStaff(), before) << "nor does the line above make way for the one below";
    // This note hangs eight steps below the upper staff in the bar where the lower staff already
    // reaches up to step 14. Now the lower staff has to go down, so its y grows.
    Put({PaletteNoteQuarter}, PointOf({0, 1, 1, -8}));
    EXPECT_GT(heightOfStaff(), before) << "The notes would meet.";
}

// The dialog is accepted as it opens, so the beat unit and number of the new mark show what it was
// filled with: the half note at 96 from the score.
TEST_F(InsertToolTest, ATempoMarkBeginsWithTheTempoOfTheScore)
{
    Score().SetDefaultTempo({duration::Half, 0, 96});
    replies = {Press(QDialogButtonBox::Ok)};
    Put({PaletteMetronomeMark}, PointOf({0, 0, 1, 13}));
    const auto* mark = Sign<CTempoMarkChunk>(0, 0, tags::TempoMark);
    ASSERT_NE(mark, nullptr);
    EXPECT_TRUE(mark->GetBeatUnit() == duration::Half && mark->GetBeatsPerMinute() == 96);
}

// A tempo word and a metronome mark are put on the same spot, in both orders. They may stand side
// by side or one above the other, as long as their boxes do not meet.
TEST_F(InsertToolTest, ATempoStandsClearOfAnother)
{
    for (const auto& [first, second] :
         {std::pair(PaletteAllegro, PaletteMetronomeMark), {PaletteMetronomeMark, PaletteAllegro}}) {
        SCOPED_TRACE(first);
        replies = {Press(QDialogButtonBox::Ok)};
        const QPoint place = PointOf({0, 0, 1, 13});
        Put({first}, place);
        Put({second}, place);
        ShowScore();
        const HitItem& word = *Sign(0, 0, tags::TempoSymbol)->GetFirstHandleItem();
        const HitItem& mark = *Sign(0, 0, tags::TempoMark)->GetFirstHandleItem();
        const bool isBeside = mark.left >= word.right || word.left >= mark.right;
        // The upper side of an item is its bottom and the lower side its top, so mark.top >
        // word.bottom means that the mark is wholly above the word.
        EXPECT_TRUE(isBeside || mark.top > word.bottom || word.top > mark.bottom)
            << word.left << '-' << word.right << ' ' << mark.left << '-' << mark.right;
        History().Undo();
        History().Undo();
        ShowScore();
    }
}

// The mark is clicked at beat 1, behind a word at the start of the bar. It belongs to the same
// tempo, so it must take time 0 and not that of the note under the pointer.
TEST_F(InsertToolTest, AMetronomeMarkBehindATempoWordBelongsToItsNote)
{
    Put({PaletteAllegro}, PointOf({0, 0, 0, 13}));
    replies = {Press(QDialogButtonBox::Ok)};
    Put({PaletteMetronomeMark}, PointOf({0, 0, 1, 13}));
    EXPECT_EQ(Sign(0, 0, tags::TempoMark)->GetTime(), 0);
}

// The same holds for words that were written as plain text and not with the tempo symbol. The mark
// starts with them in time but must still be drawn behind, above or below them.
TEST_F(InsertToolTest, AMetronomeMarkBehindAnyWordsBeginsWithThem)
{
    WriteShortScore(Edit(), Bars(), 0, "4:72 4:72 4:72 4:72");
    CTextChunk& text = *CTextChunk::Insert(Edit(), Measure(0, 0), Event(0, 0, 0).GetPosition());
    text.SetTextDataWithUndo(Edit(), TextData("Not fast", 0));
    text.SetPitchWithUndo(Edit(), HeightAt(13));
    ShowScore();
    const HitItem& words = *text.GetFirstHandleItem();
    replies = {Press(QDialogButtonBox::Ok)};
    Put({PaletteMetronomeMark}, PointOf({0, 0, 1, 13}));
    const CMeasureChunk* mark = Sign(0, 0, tags::TempoMark);
    ASSERT_NE(mark, nullptr);
    EXPECT_EQ(mark->GetTime(), 0);
    ShowScore();
    const HitItem& shown = *mark->GetFirstHandleItem();
    EXPECT_TRUE(shown.left >= words.right || shown.top > words.bottom || shown.bottom < words.top);
}

// The upper staff rests, so only the lower one offers notes to aim at. Four sixteenths make a
// quarter: event 4 begins at WholeNote / 4, and with the quarter after it event 5 at WholeNote /
// 2.
TEST_F(InsertToolTest, ATempoOverTheRestOfOnePlayerBeginsWithTheNoteUnderIt)
{
    WriteShortScore(Edit(), Bars(), 0, "1:r | 1:r | 1:r | 1:r");
    WriteShortScore(Edit(), Bars(), 1, "1:r | 1:r | 1:r | 16:50 16:50 16:50 16:50 4:50 2:50");
    ShowScore();
    for (const auto& [event, time] : {std::pair(0, 0), {4, WholeNote / 4}, {5, WholeNote / 2}}) {
        const QPoint note = PointOf(Stem(1, 3, size_t(event)));
        for (const auto command : {PaletteAllegro, PaletteMetronomeMark}) {
            // Starts each round with an empty queue, as the tempo word asks nothing and only the
            // metronome mark opens a dialog.
            replies.clear();
            if (command == PaletteMetronomeMark)
                replies = {Press(QDialogButtonBox::Ok)};
            Put({command}, {note.x(), PointOf({0, 3, 0, 13}).y()});
            const CMeasureChunk* sign = Sign(0, 3, command == PaletteAllegro ? tags::TempoSymbol : tags::TempoMark);
            ASSERT_NE(sign, nullptr);
            EXPECT_EQ(sign->GetTime(), time) << event;
            History().Undo();
            ShowScore();
        }
    }
}

// The tempo is stored in both staves, shown in the upper and hidden in the lower. Deleting the
// visible one must take the hidden twin along in one undo step, or the tempo would still be heard.
TEST_F(InsertToolTest, ATempoThatIsDeletedIsNoLongerPlayedForAnybody)
{
    for (const int staff : {0, 1}) { // Files say it for each player, and only the upper one shows it.
        auto word = std::make_unique<CTempoSymbolChunk>(Edit().NextObjectId(), CTempoSymbolChunk::Lento);
        word->SetHidden(staff == 1);
        Measure(staff, 0).AddChunk(std::move(word));
    }
    ShowScore();
    ASSERT_NE(Sign(1, 0, tags::TempoSymbol), nullptr);
    const size_t steps = History().UndoCount();
    Erase({}, PointOf(*Sign(0, 0, tags::TempoSymbol)));
    EXPECT_EQ(Sign(0, 0, tags::TempoSymbol), nullptr);
    EXPECT_EQ(Sign(1, 0, tags::TempoSymbol), nullptr);
    EXPECT_EQ(History().UndoCount(), steps + 1);
}

// The first tempo stands a little below the middle of the gap between two lines, and the metronome
// mark goes above it, past the middle. By distance it would belong to the staff above; the tempo
// under it shows that it does not.
TEST_F(InsertToolTest, ATempoOverAHighOneBelongsToTheSameStaff)
{
    const StaffLine& above = LineOf(1, 0);
    const StaffLine& below = LineOf(0, 3);
    // The free space between the lowest line of the upper staff and the highest of the lower: the
    // distance of their top lines minus the height of the staff above.
    const int32_t gap =
        below.GetSystemLine().GetStaffLineY(below) - above.GetSystemLine().GetStaffLineY(above) - above.GetHeight();
    // Half the gap as a step of the lower staff. One space is two steps, so half of the gap in
    // steps equals the gap in spaces: with a gap of 10 spaces it is step 8 + 10 = 18.
    const int32_t middle = 8 + gap / below.GetStaffSpace();
    Put({PaletteAllegro}, PointOf({0, 3, 1, middle - 1}));
    replies = {Press(QDialogButtonBox::Ok)};
    Put({PaletteMetronomeMark}, PointOf({0, 3, 1, middle + 5}));
    EXPECT_NE(Sign(0, 3, tags::TempoMark), nullptr);
}

// The click is 47 hundredths of the way from the upper staff to the lower, so still nearer the
// upper one. The beam over the lower staff must not draw it down.
TEST_F(InsertToolTest, ADynamicUnderAStaffStaysThereAboveABeam)
{
    WriteShortScore(Edit(), Bars(), 1, "1:r | 1:r | 1:r | 8:50 8:50 2.:50");
    AutoBeam(Edit(), Measure(1, 3));
    ShowScore();
    ASSERT_TRUE(Stem(1, 3, 0).HasBeam());
    const QPoint lowestLine = PointOf({0, 3, 0.2, 0});
    const QPoint nextLine = PointOf({1, 3, 0.2, 8});
    Put({PaletteDynamicFf}, lowestLine + 0.47 * (nextLine - lowestLine));
    EXPECT_FALSE(Sign(0, 3, tags::Dynamic)->IsHidden());
    EXPECT_TRUE(Sign(1, 3, tags::Dynamic)->IsHidden()) << "It has come from the other hand.";
}

// Under a player's staff a dynamic belongs to the staff above it; over a line with words it
// belongs to the singer below. The click is the same in both parts, and only the syllable changes
// the answer.
TEST_F(InsertToolTest, ADynamicBelongsToThePlayerAboveItOrToTheSingerBelowIt)
{
    const CStemChunk& high = AddNote({1, 3, 0, 9});
    const auto putNearerToTheHighNote = [&] {
        ShowScore();
        const QPoint lowestLine = PointOf({0, 3, 0, 0});
        // The hit item's bottom is its upper side, so this is the upper edge of the high note.
        // Three fifths of the way down to it is nearer to that note than to the staff above.
        const int foot = PointOn(LineOf(1, 3), 0, high.GetFirstHandleItem()->bottom).y();
        Put({PaletteDynamicFf}, lowestLine + QPoint(0, (foot - lowestLine.y()) * 3 / 5));
    };
    putNearerToTheHighNote();
    EXPECT_FALSE(Sign(0, 3, tags::Dynamic)->IsHidden());
    EXPECT_TRUE(Sign(1, 3, tags::Dynamic)->IsHidden()) << "It has come from the other hand.";
    History().Undo();
    high.GetVerticalEvent()->SetLyricTextWithUndo(Edit(), 0, "la", ' ');
    putNearerToTheHighNote();
    EXPECT_FALSE(Sign(1, 3, tags::Dynamic)->IsHidden());
}

// A figure under a deep note belongs to that note's staff, even where the staff of the next line
// is closer.
TEST_F(InsertToolTest, AFigureUnderALowNoteBelongsToItsStaffAndNotToTheNextLine)
{
    AddNote({1, 0, 1, -8}).FlipStem(Edit());
    ShowScore();
    const HitItem& stem = *Stem(1, 0, 0).GetFirstHandleItem();
    // Two steps below the lower end of the stem. In a hit item that end is called top, and the
    // difference of the two heights is the distance of two steps.
    const QPoint place = PointOn(LineOf(1, 0), stem.left, stem.top - HeightAt(2) + HeightAt(0));
    // Makes sure that the top line of the next staff is nearer to the point than the lowest line
    // of its own staff, or the test would pass by distance alone.
    ASSERT_LT(PointOf({0, 3, 0, 8}).y() - place.y(), place.y() - PointOf({1, 0, 0, 0}).y());
    Put({PaletteText}, place);
    Type("6");
    Run(Save);
    EXPECT_NE(Sign(1, 0, tags::Text), nullptr);
}

// Texts are clicked at the same height over three bars, with a high note of the next line reaching
// up in one of the neighbouring places. All three must go to the same staff, whichever is written
// first.
TEST_F(InsertToolTest, TextsInOneRowBelongToOneLine)
{
    AddNote({0, 4, 1, 11}); // The next line reaches up there.
    ShowScore();
    const int lowestLine = PointOf({1, 0, 0, 0}).y();
    // Two fifths of the way from the lowest line of the upper system to the highest line of the
    // next one, so a little nearer to the staff above.
    const int y = lowestLine + (PointOf({0, 3, 0, 8}).y() - lowestLine) * 2 / 5;
    Choose({PaletteText});
    for (const std::array<int, 3>& order : {std::array{0, 1, 2}, std::array{1, 2, 0}}) {
        for (const int bar : order) {
            ClickAt({PointOf({1, bar, 1}).x(), y});
            Type("V");
        }
        Run(Save);
        for (const int bar : order)
            EXPECT_NE(Sign(1, bar, tags::Text), nullptr) << bar << " when the first one is " << order[0];
        // Goes back until the text of bar 0 is gone. In the first order that text was written
        // first, so the two written after it go with it.
        while (Sign(1, 0, tags::Text) != nullptr)
            History().Undo();
    }
}

// The same click has two meanings. After an ordinary barline the text belongs to the staff above,
// which is nearer; after a final barline a new example begins below, and the text goes with the
// tempo word over it.
TEST_F(InsertToolTest, AQuestionOverTheTempoOfANewExampleBelongsToThat)
{
    ShowScore();
    const int lowestLine = PointOf({1, 0, 0, 0}).y();
    const QPoint place{PointOf({1, 0, 1}).x(), lowestLine + (PointOf({0, 3, 0, 8}).y() - lowestLine) * 2 / 5};
    CTextChunk& tempo = *CTextChunk::Insert(Edit(), Measure(0, 5), MeasureWidth / 2);
    tempo.SetTextDataWithUndo(Edit(), TextData("agitato", 0));
    tempo.SetPitchWithUndo(Edit(), HeightAt(14));
    for (const bool isNew : {false, true}) {
        BarlineAfter(2).SetParam(CBarlineChunk::KindParam, isNew ? CBarlineChunk::Final : CBarlineChunk::Single);
        ShowScore();
        Put({PaletteText}, place);
        Type("b) Which key is this?");
        Run(Save);
        EXPECT_EQ(Sign(1, 0, tags::Text) == nullptr, isNew);
        EXPECT_EQ(Sign(0, 3, tags::Text) != nullptr, isNew);
        History().Undo();
    }
}

TEST_F(InsertToolTest, ADynamicCountsFromTheHeadUnderWhichItIsClicked)
{
    // The signatures take most of the first bar.
    Bars().GetSystem(0)->ResizeWithUndo(Edit(), Bars().GetSystem(0)->GetNominalWidth() * 2 / 3);
    for (const double beat : {0, 1})
        AddNote({0, 0, beat, 3});
    // In both bars the second note is clicked at its left edge, its middle, its right edge and a
    // little behind it. The dynamic must take effect from that note on and not already for the
    // first.
    for (const int bar : {0, 1}) {
        for (const double share : {0.0, 0.5, 1.0, 1.3}) { // Nobody clicks to the pixel.
            SCOPED_TRACE(testing::Message() << share << " of the head in bar " << bar);
            ShowScore();
            const HitItem& head = *Stem(0, bar, 1).GetNote(0)->GetFirstHandleItem();
            // A share of 1.3 is three tenths of a head's width behind the right edge.
            const auto x = static_cast<int32_t>(head.left + share * (head.right - head.left));
            CheckRows({{"", [&] { Put({PaletteDynamicFf}, PointOn(LineOf(0, bar), x, HeightAt(-4))); },
                        [&] {
                            const CMeasureChunk* mark = Sign(0, bar, tags::Dynamic);
                            EXPECT_NE(Measure(0, bar).GetDynamicAt(Event(0, bar, 0)), mark);
                            EXPECT_EQ(Measure(0, bar).GetDynamicAt(Event(0, bar, 1)), mark);
                        }}});
        }
    }
}

// The stem is turned down into the space between note and word, and the dynamic is clicked at
// three heights there. Wherever the click is, the sign must end below the note and above the
// syllable.
TEST_F(InsertToolTest, ADynamicStandsFreeBetweenANoteAndItsSyllable)
{
    CStemChunk& stem = AddNote({0, 3, 0, 5});
    stem.FlipStem(Edit());
    stem.GetVerticalEvent()->SetLyricTextWithUndo(Edit(), 0, "Jean", '-');
    ShowScore();
    for (const int step : {0, -3, -6}) {
        CheckRows({{"",
                    [&] {
                        Put({PaletteDynamicF}, PointOf({0, 3, 0.1, step}));
                    },
                    [&] {
                        const StaffLine& line = LineOf(0, 3);
                        const HitItem& mark = *Sign(0, 3, tags::Dynamic)->GetFirstHandleItem();
                        EXPECT_LT(mark.bottom, Stem(0, 3, 0).GetBottom()); // The bottom of an item is its upper side.
                        EXPECT_LT(line.LyricItemOf(Event(0, 3, 0))->bottom, mark.top);
                    }}});
    }
}

// A dynamic above the staff at step 13 is in the way of a note put in at step 11 almost under it.
// It has to rise, while the note stays where it was clicked.
TEST_F(InsertToolTest, ADynamicGivesWayToANoteThatIsPutIn)
{
    InsertDynamic(Edit(), Measure(0, 3), CDynaSymbolChunk::Ff, PositionOf({0, 3, 1})).SetPitch(HeightAt(13));
    ShowScore();
    CheckRows({{"",
                [&] {
                    Put({PaletteNoteQuarter}, PointOf({0, 3, 1.1, 11}));
                },
                [&] { EXPECT_GT(Sign(0, 3, tags::Dynamic)->GetPitch(), HeightAt(13)); }}});
}

// A dynamic for two staves is a visible sign with a hidden twin. Replacing or deleting the visible
// one must do the same to the other.
TEST_F(InsertToolTest, ADynamicReplacesAnotherAndGoesWithItsTwin)
{
    Put({PaletteDynamicFf}, PointOf({0, 1, 1.5, -4}));
    Put({PaletteDynamicP}, PointOf(*Sign(0, 1, tags::Dynamic)));
    for (const int staff : {0, 1}) {
        EXPECT_EQ(Sign(staff, 1, tags::Dynamic)->GetCommandId(), PaletteDynamicP);
        // The first and the last dynamic in the bar are the same chunk, so the new sign has
        // replaced the old one and not joined it.
        EXPECT_EQ(Sign(staff, 1, tags::Dynamic), Measure(staff, 1).FindLastChunkByTag(tags::Dynamic));
    }
    Erase({}, PointOf(*Sign(0, 1, tags::Dynamic)));
    EXPECT_TRUE(Sign(0, 1, tags::Dynamic) == nullptr && Sign(1, 1, tags::Dynamic) == nullptr);
}

// A downward frame starts above the notes and puts the symbol there; an upward one starts below
// them. The trill is the exception and stands above in both cases.
TEST_F(InsertToolTest, RubberBandsPutSymbolsOnTheSideWhereTheyBegan)
{
    // Tells whether a spanner is below the notes. Slurs and tuplets know it themselves; for the
    // others the base height is compared with the lowest line of the staff.
    const auto sideOf = [&](const CLongChunkData& spanner) {
        if (const auto* slur = dynamic_cast<const CSlurChunkData*>(&spanner))
            return slur->IsBelow();
        const auto* tuplet = dynamic_cast<const CTupletChunkData*>(&spanner);
        return tuplet != nullptr ? tuplet->IsBelow() : spanner.GetBasePitch() < HeightAt(0);
    };
    const std::pair<CommandId, RecordTag> symbols[] = {{PaletteSlur, tags::Slur},
                                                       {PaletteCrescendoHairpin, tags::Hairpin},
                                                       {PaletteDecrescendoWord, tags::Crescendo},
                                                       {PaletteTriplet, tags::Tuplet},
                                                       {PaletteTrill, tags::Trill},
                                                       {PaletteOttavaAlta, tags::OctaveLine},
                                                       {PaletteRitenuto, tags::Accelerando}};
    ActiveDocument()->SetPageBool(setting::SuggestTuplets, false);
    for (const auto& symbol : symbols) {
        for (const bool upward : {false, true}) {
            SCOPED_TRACE(testing::Message() << symbol.first << (upward ? " upward" : " downward"));
            CheckRows({{"", [&] { Band(symbol.first, upward); },
                        [&] {
                            const CLongChunkData& spanner = *FindSpanner(symbol.second);
                            EXPECT_EQ(spanner.GetCovered().size(), 4u);
                            EXPECT_EQ(sideOf(spanner), upward && symbol.second != tags::Trill);
                        }}});
        }
    }
}

// Both ends of the slur are pulled up to step 20. The octave line has to stand more than two steps
// above that, so it must go by the slur as it is drawn now.
TEST_F(InsertToolTest, ALineOverASlurKeepsClearOfIt)
{
    Band(PaletteSlur);
    constexpr int32_t High = HeightAt(20);
    for (const bool start : {true, false})
        static_cast<CSlurChunkData*>(FindSpanner(tags::Slur))->SetEndHeight(Edit(), start, High);
    ShowScore();
    Band(PaletteOttavaAlta);
    EXPECT_GT(FindSpanner(tags::OctaveLine)->GetBasePitch(), High + 2 * HeightOfStep);
}

// The letters of a trill stand on its base height and rise three steps above it. A crescendo word
// or hairpin over the same notes must begin more than one step higher still.
TEST_F(InsertToolTest, ACrescendoOverATrillKeepsClearOfIt)
{
    constexpr int32_t HeightOfLetters = 3 * HeightOfStep;
    Band(PaletteTrill);
    const int32_t topOfTrill = FindSpanner(tags::Trill)->GetBasePitch() + HeightOfLetters;
    for (const auto& [symbol, tag] :
         {std::pair(PaletteCrescendoWord, tags::Crescendo), std::pair(PaletteCrescendoHairpin, tags::Hairpin)}) {
        const size_t steps = History().UndoCount();
        Band(symbol);
        EXPECT_GT(FindSpanner(tag)->GetBasePitch(), topOfTrill + HeightOfStep) << symbol;
        UndoBackTo(steps);
    }
}

// A frame around one note would give a hairpin of almost no length. It must reach over more than a
// tenth of the bar, for the first note as well as for the last, which has only the barline behind
// it.
TEST_F(InsertToolTest, AHairpinLastsAsLongAsTheSingleNoteUnderIt)
{
    for (const int note : {0, 3}) {
        CheckRows({{"over one note",
                    [&] {
                        Choose({PaletteCrescendoHairpin});
                        DragMouse(PointOf({0, 1, note - 0.1, 15}), PointOf({0, 1, note + 0.3, 15}));
                    },
                    [&] {
                        const CLongChunkData& hairpin = *FindSpanner(tags::Hairpin);
                        EXPECT_EQ(hairpin.GetCovered().size(), 1u);
                        EXPECT_GT(hairpin.GetEndMarker()->GetPosition() - hairpin.GetStartMarker()->GetPosition(),
                                  MeasureWidth / 10);
                    }}});
    }
}

// The frame is drawn at step 15 or -5 and touches no head on step 3. Its width still tells which
// four notes are meant, and its height where the hairpin goes.
TEST_F(InsertToolTest, ABandBesideTheNotesMeansThemAndItsOwnPlace)
{
    for (const bool under : {false, true}) {
        CheckRows({{under ? "under the staff" : "over it",
                    [&] {
                        Choose({PaletteCrescendoHairpin});
                        const int step = under ? -5 : 15;
                        DragMouse(PointOf({0, 1, 0, step}), PointOf({0, 1, 3, step}));
                    },
                    [&] {
                        const CLongChunkData& hairpin = *FindSpanner(tags::Hairpin);
                        EXPECT_EQ(hairpin.GetCovered().size(), 4u);
                        EXPECT_EQ(hairpin.GetBasePitch() < HeightAt(0), under);
                    }}});
    }
}

// The heads are on steps 4 and 5, and the frame lies below the staff between steps -1 and -2,
// where it can meet nothing but stems. It must count as drawn beside the notes, so the hairpin
// goes below.
TEST_F(InsertToolTest, ABandThatOnlyTouchesTheStemsIsDrawnBesideTheNotesToo)
{
    WriteShortScore(Edit(), Bars(), 1, "1:r | 1:r | 1:r | 4:50 4:52 4:52 4:50");
    ShowScore();
    Choose({PaletteDecrescendoHairpin});
    DragMouse(PointOf({1, 3, -0.2, -1}), PointOf({1, 3, 3.2, -2}));
    const CLongChunkData& hairpin = *FindSpanner(tags::Hairpin, 1);
    EXPECT_EQ(hairpin.GetCovered().size(), 4u);
    EXPECT_LT(hairpin.GetBasePitch(), HeightAt(0));
}

TEST_F(InsertToolTest, RubberBandsMakePedalLinesAndArpeggios)
{
    AddNote({1, 1, 0, 4});
    ShowScore();
    CheckRows({
        {"a pedal line", [&] { Band(PalettePedalLine); }, [&] { EXPECT_NE(FindSpanner(tags::PedalLine), nullptr); }},
        {"an arpeggio through both staves",
         [&] {
             Choose({PaletteArpeggio});
             // The frame runs from above the upper staff to the lowest line of the lower one, left
             // of the first beat. The result must be one arpeggio in two linked parts and not two
             // separate ones.
             DragMouse(PointOf({0, 1, -0.3, 10}), PointOf({1, 1, 0.5, 0}));
         },
         [&] { EXPECT_EQ(Event(0, 1, 0).GetArpeggio()->GetLower(), Event(1, 1, 0).GetArpeggio()); }},
    });
}

// After a second triplet of the same kind the program offers to make the rest too. Bars 3 and 4
// are framed by hand, and accepting must give bar 5 its triplet without a frame.
TEST_F(InsertToolTest, TheSecondTupletOfAKindOffersToMakeTheOthers)
{
    for (const int bar : {3, 4, 5}) {
        for (const double beat : {0, 1, 2})
            AddNote({1, bar, beat, 4});
    }
    ShowScore();
    Choose({PaletteTriplet});
    replies = {[](QWidget& box) { box.findChildren<QPushButton*>().front()->click(); }};
    for (const int bar : {3, 4})
        DragMouse(PointOf({1, bar, -0.2, 10}), PointOf({1, bar, 2.5, -2}));
    // An empty queue shows that the question was really asked and its first button pressed.
    EXPECT_TRUE(replies.empty());
    EXPECT_NE(Stem(1, 5, 2).GetTuplet(0), nullptr);
    EXPECT_EQ(DescribeNoteValueCodes("D0e0D0E1"), "quarter notes, eighth dotted note and eighth rest");
}

// A duplet on the first two notes lies within a triplet over three. The shorter one stays at index
// 0, and the outer bracket must stand at least four steps higher so that the two do not cover each
// other.
TEST_F(InsertToolTest, ALongerTupletStandsOverTheOneWithinIt)
{
    for (const double beat : {0, 1, 2})
        AddNote({1, 4, beat, 4});
    ShowScore();
    Choose({PaletteDuplet});
    DragMouse(PointOf({1, 4, -0.2, 10}), PointOf({1, 4, 1.5, -2}));
    Choose({PaletteTriplet});
    DragMouse(PointOf({1, 4, -0.2, 10}), PointOf({1, 4, 2.5, -2}));
    const CTupletChunkData* inner = Stem(1, 4, 0).GetTuplet(0);
    const CTupletChunkData* outer = Stem(1, 4, 0).GetTuplet(1);
    ASSERT_TRUE(inner != nullptr && outer != nullptr);
    EXPECT_EQ(outer->GetActualCount(), 3);
    EXPECT_GE(outer->GetStartHeight(), inner->GetStartHeight() + 4 * HeightOfStep);
}

// The frame starts three pixels left of the middle of the last note of the finished triplet and so
// touches it. Only the three plain eighths may change; with them the bar comes down from nine
// eighths to a full 1/4 + 1/4 + 1/2.
TEST_F(InsertToolTest, ATripletLeavesThatBesideItAlone)
{
    WriteShortScore(Edit(), Bars(), 1, "1:r | 1:r | 1:r | 8t:60 8t:62 8t:64 8:65 8:67 8:69 2:60");
    ShowScore();
    Choose({PaletteTriplet});
    const QPoint lastOfOther = PointOf(*Stem(1, 3, 2).GetNote(0)), last = PointOf(*Stem(1, 3, 5).GetNote(0));
    DragMouse({lastOfOther.x() - 3, PointOf({1, 3, 0, 10}).y()}, {last.x() + 8, PointOf({1, 3, 0, -2}).y()});
    EXPECT_EQ(ListBar(1, 3), "8t:60 8t:62 8t:64 8t:65 8t:67 8t:69 2:60");
}

// Takes each mark that exists through its whole life: it is offered, put in, recognised where it
// is drawn, erased by a click on it and erased with its own symbol. A mark added to the list is
// tested without further code.
TEST_F(InsertToolTest, EveryMarkIsOnThePalettesAndIsPutInPickedAndErased)
{
    const OfferedSymbols offered;
    // Compares the marks as bytes, which covers every field, so a change in some other mark would
    // show as well.
    const auto marks = [&] { return BytesOf(Stem(0, 1, 0).GetArticulations()); };
    const StemArticulations bare = Stem(0, 1, 0).GetArticulations();
    const std::vector<uint8_t> none = marks();
    for (const ArticulationKind kind : CollectMarkKinds()) {
        // Searches the symbol commands for the one that stands for this mark. If there is none the
        // loop stops at the last command, and the assertion after it reports the missing symbol.
        CommandId command = symbols::All.first;
        while (command < symbols::All.last && ArticulationOf(command) != kind)
            ++command;
        SCOPED_TRACE("kind " + std::to_string(int(kind)) + ", command " + std::to_string(command));
        ASSERT_EQ(ArticulationOf(command), kind) << "no symbol stands for it: MarkCommands.h, and symbols::All";
        offered.ExpectAll(command);

        Put({command}, PointOf(Stem(0, 1, 0)));
        EXPECT_NE(marks(), none);
        // Filled when the mark is found among the drawn items of the line. Without such an item
        // there is no point to click, and only the way through the symbol is tested.
        std::optional<QPoint> onMark;
        for (const HitItem* item : LineOf(0, 1).GetDisplayItems()) {
            if (&item->GetChunk() == &Stem(0, 1, 0) && item->Has(HitItem::MarksAbove | HitItem::MarksBelow)) {
                EXPECT_EQ(item->GetChunk().GetCommandIdAt(*item), command);
                onMark = PointOn(LineOf(0, 1), (item->left + item->right) / 2, (item->top + item->bottom) / 2);
            }
        }
        if (onMark) {
            Erase({}, *onMark);
            EXPECT_EQ(marks(), none) << "with no symbol chosen";
            Put({command}, PointOf(Stem(0, 1, 0)));
        }
        Erase({command}, PointOf(Stem(0, 1, 0)));
        EXPECT_EQ(marks(), none);
        // Returns to the marks the note had at first, so a failure with one kind does not spoil
        // the next.
        Stem(0, 1, 0).ChangeStemArticulations(Edit(), bare);
    }
}

// Loads one note with many marks and shows that the chosen symbol takes away its own kind and
// nothing else. Later rows do the same for heads, rests, barlines and signs, and the end lists
// clicks that must change nothing.
TEST_F(InsertToolTest, TheDeleteToolTakesOnlyWhatIsChosen)
{
    CStemChunk& marked = Stem(0, 1, 0);
    marked.ApplyArticulationCommand(Edit(), ArticulationKind::Staccato, false);
    marked.ApplyArticulationCommand(Edit(), ArticulationKind::Accent, false);
    marked.ChangeDots(Edit(), 1, false);
    Note(0).SetAccidentalWithUndo(Edit(), CNoteChunk::Flat);
    Note(0).TieToNextWithUndo(Edit(), false);
    Measure(0, 4).MakeRepeatLastWithUndo(Edit());
    BarlineAfter(0).SetEndingNumbersWithUndo(Edit(), 1);
    BarlineAfter(1).SetEndingClosedWithUndo(Edit(), true);
    CMidiChunk::Insert(Edit(), Measure(0, 3), tags::ProgramChange, {});
    Band(PaletteSlur);
    const auto onSlur = [&] { return PointOf(*FindSpanner(tags::Slur)->GetFirstPiece()); };
    // One letter for each thing the note still has: s and a for the two marks, a point for the
    // dot, b for the accidental, ~ for the tie. A full note reads "sa.b~".
    const auto describe = [&] {
        const StemArticulations& marks = Stem(0, 1, 0).GetArticulations();
        return std::string(marks.staccato != 0 ? "s" : "") + (marks.accent != 0 ? "a" : "") +
               (Stem(0, 1, 0).GetDots() != 0 ? "." : "") + (Note(0).GetAccidental() != 0 ? "b" : "") +
               (Note(0).GetOutgoingTie() != nullptr ? "~" : "");
    };
    // The text is both the name of the row and the expected rest. The sharp tool gives "sa.~"
    // although the note has a flat, so it takes whatever accidental is there.
    const auto fromNote = [&](CommandId symbol, const char* left) {
        return Row{left, [=] { Erase({symbol}, PointOf(Note(0))); }, [=] { EXPECT_EQ(describe(), left); }};
    };
    CheckRows({
        fromNote(PaletteStaccato, "a.b~"),
        fromNote(PaletteDot, "sab~"),
        fromNote(PaletteSharp, "sa.~"),
        fromNote(PaletteTie, "sa.b"),
        {"a head of a chord", [&] { Erase({PaletteCluster}, PointOf(*Stem(0, 2, 1).GetNote(0))); },
         [&] { EXPECT_EQ(Stem(0, 2, 1).GetBottomNotePosition(), NotePositionAt(5)); }},
        {"the last head, with stem and event", [&] { Erase({PaletteCluster}, PointOf(Note(2))); },
         [&] { EXPECT_EQ(Measure(0, 1).CountVerticalEvents(), 3); }},
        {"a rest", [&] { Erase({PaletteRestHalf}, PointOf(*Event(0, 2, 0).GetVoiceChunk(0))); },
         [&] { EXPECT_EQ(Measure(0, 2).CountVerticalEvents(), 1); }},
        {"whatever is there", [&] { Erase({}, onSlur()); }, [&] { EXPECT_EQ(FindSpanner(tags::Slur), nullptr); }},
        {"a barline", [&] { Erase({PaletteBarline}, PointOf(BarlineAfter(1))); },
         [&] {
             // The four events of bar 1 and the two of bar 2 come together in one bar.
             EXPECT_EQ(Measure(0, 1).CountVerticalEvents(), 6);
             EXPECT_TRUE(BarlineAfter(1).ClosesEnding()) << "The ending that stopped here stops at the next one.";
         }},
        {"a program change", [&] { Erase({}, PointOf(*Sign(0, 3, tags::ProgramChange))); },
         [&] { EXPECT_EQ(Sign(0, 3, tags::ProgramChange), nullptr); }},
        {"the sign that repeats a bar",
         [&] {
             Erase({}, PointOf({0, 4, 1, 4}));
         },
         [&] { EXPECT_FALSE(Measure(0, 4).RepeatsLast()); }},
    });

    // From here on nothing may be erased: a rest symbol on a slur, a mark the note does not have,
    // an empty place, and a barline whose question is answered with Cancel. The stored bytes must
    // stay equal.
    const std::vector<uint8_t> before = Stored();
    Erase({PaletteRestHalf}, onSlur());
    Erase({PaletteTenuto}, PointOf(Note(0)));
    Erase({}, PointOf({0, 4, 1, 12}));
    replies = {Press(QDialogButtonBox::Cancel)};
    Erase({PaletteBarline}, PointOf(BarlineAfter(2)));
    EXPECT_TRUE(replies.empty() && Stored() == before);
}

// A short rest stands close before the barline, where the dots of an end repeat are drawn. Putting
// the sign in must move things so that the dots are free.
TEST_F(InsertToolTest, TheDotsOfARepeatGetTheirRoom)
{
    InsertRest(Edit(), InsertVerticalEvent(Edit(), Measure(0, 1), MeasureWidth - 2000), 0, duration::Sixteenth);
    ShowScore();
    Put({PaletteRightRepeat}, PointOf(BarlineAfter(1)));
    ASSERT_EQ(BarlineAfter(1).GetKind(), CBarlineChunk::EndRepeat);
    EXPECT_FALSE(CoversRepeatDots(*Bars().GetSystem(1)));
}

/// Wherever the barline stands, and without a question about the end of its line.
TEST_F(InsertToolTest, ARepeatSignIsTakenFromItsBarline)
{
    using Barline = CBarlineChunk;
    const int last = Bars().GetSystemCount() - 1;
    // The sign is taken from the barline, and what remains depends on the rest of it: an
    // end-and-start repeat without its end is a start repeat, a double line stays double, and the
    // last bar of the music goes back to a final line.
    const struct
    {
        int bar;
        Barline::Kind before;
        CommandId symbol;
        Barline::Kind after;
    } cases[] = {
        {1, Barline::EndRepeat, PaletteRightRepeat, Barline::Single},
        {2, Barline::EndRepeat, PaletteRightRepeat, Barline::Single}, // at the end of a line
        {1, Barline::EndAndStartRepeat, PaletteRightRepeat, Barline::StartRepeat},
        {1, Barline::EndAndStartRepeat, PaletteDoubleRepeat, Barline::Single},
        {1, Barline::DoubleStartRepeat, PaletteLeftRepeat, Barline::Double},
        {1, Barline::Double, PaletteLeftRepeat, Barline::Double},
        {last, Barline::EndRepeat, PaletteRightRepeat, Barline::Final},
    };
    for (const auto& [bar, before, symbol, after] : cases) {
        BarlineAfter(bar).SetParamWithUndo(Edit(), Barline::KindParam, before);
        ShowScore();
        Erase({symbol}, PointOf(BarlineAfter(bar)));
        // The number of bars is the same as before, so the click has taken the sign and not the
        // barline, which would have joined two bars.
        EXPECT_EQ(Bars().GetSystemCount(), last + 1);
        EXPECT_EQ(BarlineAfter(bar).GetKind(), after) << bar << ' ' << before << ' ' << symbol;
    }
}

// A text far above the first bar, at step 34, is placed at the left margin. When the repeat sign
// goes and automatic spacing sets the bar anew, the text must not shift by more than half a
// millimetre.
TEST_F(InsertToolTest, TheAuthorStaysAtTheMarginWhenTheFirstRepeatSignGoes)
{
    CBarlineChunk& barline = *Bars().GetFirstSystem()->GetStartBarline();
    barline.SetParamWithUndo(Edit(), CBarlineChunk::KindParam, CBarlineChunk::StartRepeat);
    CTextChunk& author = *CTextChunk::Insert(Edit(), Measure(0, 0), 0);
    author.SetTextDataWithUndo(Edit(), TextData("Words by John Miller", 0));
    author.SetPitchWithUndo(Edit(), HeightAt(34));
    ShowScore();
    Palette().SetModeBits(0, editmode::AutoSpacing);
    // Reads the left edge of the first text at the head of the page, looked up anew because the
    // layout changes in between.
    const auto findLeft = [&] { return FindHead(*Bars().GetPart().FirstPage()).at(0).box.left; };
    const int32_t left = findLeft();
    Erase({PaletteLeftRepeat}, PointOnItem(View(), Score(), *barline.FindHandleItem(&LineOf(0, 0))));
    ASSERT_FALSE(barline.OpensRepeat());
    EXPECT_NEAR(findLeft(), left, UnitsPerMillimetre / 2);
}

// With the delete tool and a half rest chosen, a click with Control on a dotted quarter picks up
// that note. The next plain click writes it: one and a half quarters long, so value and dot were
// both taken and the delete tool was left.
TEST_F(InsertToolTest, AClickWithControlTakesTheSymbolAsTheTool)
{
    Stem(0, 1, 0).ChangeDots(Edit(), 1, false);
    ShowScore();
    Choose({PaletteRestHalf}, DeleteTool);
    heldKeys = Qt::ControlModifier;
    ClickAt(PointOf(Note(0)));
    // Released before the second click, which would otherwise pick up a symbol again instead of
    // writing one.
    heldKeys = {};
    ClickAt(PointOf({0, 3, 1, 3}));
    EXPECT_EQ(Stem(0, 3, 0).GetLength(true), QuarterNote * 3 / 2);
}

} // namespace
} // namespace vx
