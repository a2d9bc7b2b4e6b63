// The tempo of bars that are deleted.

#include "Score/Edits/TempoHandover.h"
#include "Score/Chunks/Signs/BarlineChunk.h"
#include "Score/Chunks/Signs/GuitarChordChunk.h"
#include "Score/Chunks/Signs/RehearsalChunk.h"
#include "Score/Chunks/Signs/TempoMarkChunk.h"
#include "Score/Chunks/Signs/TempoSymbolChunk.h"
#include "Score/Chunks/Signs/TextChunk.h"
#include "Score/Chunks/Spanners/AccelerandoChunkData.h"
#include "Score/Edits/ScoreClipboard.h"
#include "Score/Edits/TextsOfPage.h"
#include "Score/Layout/StaffLine.h"
#include "Score/Layout/StaffSign.h"
#include "Score/Layout/SystemLine.h"
#include "Score/LayoutFixture.h"
#include "Score/WithFonts.h"

namespace vx {

namespace {

// SetUp gives two staves of eight bars without any tempo sign, so whatever List shows was put
// there by the test or by the edit under test. Bars that no sign reaches are expected to sound at
// 100.
class TempoHandover : public WithFonts, public LayoutFixture
{
protected:
    // An eighth of a bar, where the first note stands. The second half note follows half a bar
    // later, at 5 * FirstNote.
    static constexpr int32_t FirstNote = MeasureWidth / 8;

    void PasteCopyOf(int bar, int at, bool beforeBarline, bool replaces)
    {
        Part().Relayout();
        for (const auto& measure : Bar(bar).GetMeasures())
            measure->SelectMeasure();
        ScoreClipboard clipboard;
        ScoreClipboard::CountSelectedParts(score);
        clipboard.CopySelection(Part(), true, true);
        Part().DeselectAll();
        clipboard.options.barPaste = clipboard.options.insertBars = true;
        clipboard.options.beforeBarline = beforeBarline;
        clipboard.SetShowPasteDialog(false);
        clipboard.PasteBars(Part(), at, edit, replaces, {});
    }

    void SetUp() override
    {
        BuildPart(2, 8);
        // As wide as four bars of the default width, while the part has eight, so that there is a
        // first line whose staff can be emptied.
        Part().pageSetup = LooseLeaves(4 * CSystem::DefaultWidth, 100 * StaffSpace);
        for (const auto& bar : Manager().GetSystems()) {
            for (const auto& measure : bar->GetMeasures()) {
                AddNote(*measure, FirstNote, duration::Half);
                AddNote(*measure, 5 * FirstNote, duration::Half);
            }
        }
    }

    CTextChunk& AddWords(int bar, int32_t position, const char* words)
    {
        auto& text = AddChunk<CTextChunk>(Measure(0, bar), position);
        text.SetTextData(TextData(words, 0));
        text.SetPitch(HeightAt(18));
        return text;
    }

    /// Of the upper staff.
    void CopyMeasure(ScoreClipboard& clipboard, int bar)
    {
        // Does not lay out, so the tests call Relayout before it. The clipboard belongs to the
        // caller, who can paste the same copy several times.
        Measure(0, bar).SelectMeasure();
        ScoreClipboard::CountSelectedParts(score);
        clipboard.CopySelection(Part(), true, true);
        Measure(0, bar).DeselectMeasure();
    }

    void DeleteBars(int first, int last)
    {
        // All staves of the bars are selected, so the bars themselves go and later ones move up.
        // Selecting a single staff only empties its measures.
        Part().Relayout();
        for (int bar = first; bar <= last; ++bar)
            for (const auto& measure : Bar(bar).GetMeasures())
                measure->SelectMeasure();
        Part().DeleteSelection(edit);
    }

    /// The tempos with the numbers of their bars.
    std::string List(int staff = 0)
    {
        std::string list;
        for (const CMeasure* measure : Staff(staff).GetMeasures()) {
            for (const auto& chunk : measure->GetChunks()) {
                const std::string bar = std::to_string(measure->GetIndex()) + " ";
                // Any text is listed, tempo or not, and rehearsal letters too, since they are text
                // chunks. A tempo symbol is written as Presto whatever its kind, so the tests with
                // ATempo symbols look for the tag instead.
                if (const auto* text = dynamic_cast<const CTextChunk*>(chunk.get()))
                    list += bar + QString::fromStdU32String(text->GetTextData().GetLine(0)).toStdString() + ", ";
                else if (const auto* mark = dynamic_cast<const CTempoMarkChunk*>(chunk.get()))
                    list += bar + std::to_string(mark->GetBeatsPerMinute()) + ", ";
                else if (chunk->tag == tags::TempoSymbol)
                    list += bar + "Presto, ";
            }
        }
        return list;
    }
};

TEST_F(TempoHandover, TheNextBarTakesItOverUnlessItHasItsOwn)
{
    AddWords(0, FirstNote, "Andante");
    AddChunk<CTempoMarkChunk>(Measure(0, 0), 3 * FirstNote);
    AddWords(1, FirstNote, "rit.");
    AddWords(1, 5 * FirstNote, "dolce");
    AddWords(2, FirstNote, "a tempo");
    AddChunk<CTempoSymbolChunk>(Measure(0, 4), FirstNote, CTempoSymbolChunk::Presto);
    // A final barline in front of bar 5 makes it the start of another movement, so the Presto of
    // bar 4 is not handed on to it.
    Bar(5).GetStartBarline()->SetParam(CBarlineChunk::KindParam, CBarlineChunk::Final);
    const auto deletes = [&](int first, int last) { return [=] { DeleteBars(first, last); }; };
    const auto leaves = [&](const char* tempos) { return [=] { EXPECT_EQ(List(), tempos); }; };
    // The bars are numbered as they are after the deletion. With bars 0 to 2 gone, the last tempo
    // among them, "a tempo", goes to the old bar 3, now 0, and the Presto is in 4 - 3 = 1. With
    // only 0 and 1 gone, "a tempo" is the next bar's own and the Andante is dropped. The "dolce"
    // is no tempo and goes with its bar.
    CheckEach({
        {"the upbeat", deletes(0, 0), leaves("0 Andante, 0 rit., 0 120, 0 dolce, 1 a tempo, 3 Presto, ")},
        {"what only leads to another tempo", deletes(1, 1), leaves("0 Andante, 0 120, 1 a tempo, 3 Presto, ")},
        {"a bar with another one behind it", deletes(0, 1), leaves("0 a tempo, 2 Presto, ")},
        {"a passage", deletes(0, 2), leaves("0 a tempo, 1 Presto, ")},
        {"the end of a movement", deletes(4, 4), leaves("0 Andante, 0 120, 1 rit., 1 dolce, 2 a tempo, ")},
        {"the end of the piece", deletes(4, 7), leaves("0 Andante, 0 120, 1 rit., 1 dolce, 2 a tempo, ")},
    });
}

/// As where a slow first chord leads to the tempo of the piece.
TEST_F(TempoHandover, OfTwoNumbersInABarOnlyTheSecondOneHoldsForTheNextBars)
{
    AddChunk<CTempoMarkChunk>(Measure(0, 0), FirstNote).ChangeWithUndo(building, duration::Quarter, 0, 80);
    const int32_t behindHead = FirstNote + 2 * Measure(0, 0).GetNominalClearance();
    AddChunk<CTempoMarkChunk>(Measure(0, 0), behindHead).ChangeWithUndo(building, duration::Quarter, 0, 95);
    Part().Relayout();
    CheckEach({{"the bar goes", [&] { DeleteBars(0, 0); }, [&] { EXPECT_EQ(List(), "0 95, "); }},
               {"another one comes before it",
                [&] {
                    CSystem& bar = *Manager().InsertSystemWithUndo(edit, 0, true);
                    bar.ShowAllMeasuresWithUndo(edit);
                    // The 80 goes to the new start, and bar 1 is left with the 95 alone, which
                    // holds for the music that follows.
                    MoveTempoToNewStart(edit, bar, Bar(1), 80);
                },
                [&] { EXPECT_EQ(List(), "0 80, 1 95, "); }}});
}

TEST_F(TempoHandover, ARehearsalLetterGoesOnToTheNextBarThatHasNone)
{
    for (const auto& [bar, letter] : {std::pair(1, "A"), {3, "B"}, {6, "C"}}) {
        auto& text = AddChunk<CRehearsalChunk>(Measure(0, bar), 0);
        text.SetTextData(TextData(letter, 0));
        text.SetPitch(HeightAt(18));
    }
    const auto deletes = [&](int first, int last) { return [=] { DeleteBars(first, last); }; };
    const auto leaves = [&](const char* letters) { return [=] { EXPECT_EQ(List(), letters); }; };
    // The last deleted letter is the one that goes on. With bars 1 to 4 gone, B passes to the old
    // bar 5, now 1, and C comes to 6 - 4 = 2. Where the next bar has its own letter, as C behind
    // bars 3 to 5, the deleted one is dropped.
    CheckEach({
        {"its first bars", deletes(3, 4), leaves("1 A, 3 B, 4 C, ")},
        {"all that it stands for", deletes(3, 5), leaves("1 A, 3 C, ")},
        {"the end of one and the start of the next", deletes(1, 4), leaves("1 B, 2 C, ")},
        {"the end of the piece", deletes(6, 7), leaves("1 A, 3 B, ")},
    });
}

TEST_F(TempoHandover, ATempoBehindTheLastNoteOfADeletedBarBeginsWithTheNextOne)
{
    constexpr int Slow = 72;
    // Behind both notes, so no note of this bar sounds at the new tempo. It has to hold for the
    // next bar, which takes index 1 after the deletion.
    AddChunk<CTempoMarkChunk>(Measure(0, 1), MeasureWidth - 8).ChangeWithUndo(edit, duration::Quarter, 0, Slow);
    DeleteBars(1, 1);
    EXPECT_EQ(FindTempoAtStart(Bar(1)), Slow);
}

TEST_F(TempoHandover, AnExerciseKeepsItsOwnHeadingWhenTheFirstOneGoes)
{
    AddWords(0, FirstNote, "C major");
    AddWords(2, FirstNote, "F major");
    DeleteBars(0, 1);
    EXPECT_EQ(List(), "0 F major, ");
}

TEST_F(TempoHandover, AnATempoIsNoneWithoutTheTempoThatItLeadsBackTo)
{
    AddWords(0, FirstNote, "Andante");
    for (const int bar : {2, 4})
        AddChunk<CTempoSymbolChunk>(Measure(0, bar), FirstNote, CTempoSymbolChunk::ATempo);
    const auto count = [&] { return Measure(0, 0).FindChunkByTag(tags::TempoSymbol) == nullptr ? 0 : 1; };
    // With 2 the first ATempo sign is deleted along with the Andante; with 3 the bar that comes to
    // the front has such a sign itself. In both cases the Andante has to arrive alone.
    for (const int last : {2, 3}) {
        DeleteBars(0, last);
        EXPECT_EQ(List().substr(0, 9), "0 Andante") << last;
        EXPECT_EQ(count(), 0) << last;
        history.Undo();
    }
}

TEST_F(TempoHandover, AnATempoIsKeptForTheRitBeforeIt)
{
    AddChunk<CTempoSymbolChunk>(Measure(0, 4), FirstNote, CTempoSymbolChunk::ATempo);
    const auto returns = [&] {
        std::string bars;
        for (const CMeasure* measure : Staff(0).GetMeasures())
            bars += measure->FindChunkByTag(tags::TempoSymbol) != nullptr ? std::to_string(measure->GetIndex()) : "";
        return bars;
    };
    const auto checkBehind = [&](const char* rit) {
        SCOPED_TRACE(rit);
        // Without bar 4 the sign goes to the old bar 5, which is now 4. If the rit. is deleted
        // with it, nothing is left from which it would lead back, and the sign goes, too.
        CheckEach({{"its bar", [&] { DeleteBars(4, 4); }, [&] { EXPECT_EQ(returns(), "4"); }},
                   {"the rit., too", [&] { DeleteBars(2, 4); }, [&] { EXPECT_EQ(returns(), ""); }}});
    };
    CheckEach({{"nothing leads away", [&] { DeleteBars(4, 4); }, [&] { EXPECT_EQ(returns(), ""); }}});
    CLongChunkData::CreateWithUndo(edit, tags::Accelerando, CAccelerandoChunkData::Ritenuto, {&Measure(0, 2), 0},
                                   {&Measure(0, 3), 0});
    checkBehind("a line");
    // Takes back the line, so that the text is tested without it. For this CheckEach must have
    // left no step of its own on top.
    history.Undo();
    AddWords(2, FirstNote, "rit.");
    checkBehind("a text");
}

/// As the steps of a recording, or of a "rit." whose word stands elsewhere.
TEST_F(TempoHandover, WhatNobodyReadsKeepsTheTempoOfTheMusicBehindIt)
{
    // Two hidden steps at the notes of one bar, 70 and then 60. The later one is in force at the
    // barline and has to last when the bar is gone.
    for (const auto& [position, tempo] : {std::pair(FirstNote, 70), std::pair(5 * FirstNote, 60)}) {
        auto& step = AddChunk<CTempoSymbolChunk>(Measure(0, 1), position, CTempoSymbolChunk::Andante);
        step.SetName("rit.");
        step.SetTempoValue(tempo);
        step.SetHidden(true);
    }
    CheckEach({{"its bar goes", [&] { DeleteBars(1, 1); }, [&] { EXPECT_EQ(FindTempoAtStart(Bar(1)), 60); }}});
}

TEST_F(TempoHandover, AnATempoReplacesNoTempo)
{
    AddWords(0, FirstNote, "Andante");
    AddWords(4, FirstNote, "a tempo");
    Part().Relayout();
    ScoreClipboard clipboard;
    CopyMeasure(clipboard, 4);
    // Bar 0 keeps its Andante, since "a tempo" names no tempo itself. In bar 2 there is none to
    // lose, and the words may come in.
    clipboard.PasteMeasures(Measure(0, 0), edit, true);
    EXPECT_EQ(List(), "0 Andante, 4 a tempo, ");
    clipboard.PasteMeasures(Measure(0, 2), edit, true);
    EXPECT_EQ(List(), "0 Andante, 2 a tempo, 4 a tempo, ");
}

TEST_F(TempoHandover, ItStandsAtTheFirstNoteAndClearOfWhatIsThere)
{
    CTextChunk& tempo = AddWords(0, FirstNote, "Andante");
    AddNote(Measure(0, 1), 2 * FirstNote, duration::Quarter, 20);
    // The words are looked up by their id afterwards, because the bar that held them is deleted.
    const int32_t id = tempo.GetId();
    DeleteBars(0, 0);
    const CMeasureChunk& moved = static_cast<CMeasureChunk&>(*Measure(0, 0).FindChunkById(id));
    EXPECT_NEAR(moved.GetLinearX(), Measure(0, 0).CollectVerticalEvents().front()->GetLinearX(), StaffSpace / 4);
    EXPECT_GT(moved.GetPitch(), HeightAt(22));
}

TEST_F(TempoHandover, ItStandsAboveAChordName)
{
    const int32_t id = AddWords(0, FirstNote, "Andante").GetId();
    auto& chord = AddChunk<CGuitarChordChunk>(Measure(0, 1), FirstNote);
    chord.SetPitch(HeightAt(14));
    DeleteBars(0, 0);
    auto& moved = static_cast<CMeasureSimplePosChunk&>(*Measure(0, 0).FindChunkById(id));
    // Extents grow upwards here: the lower edge of the words has to be over the upper edge of the
    // chord name.
    EXPECT_GT(StaffSign(moved).GetExtent().bottom, StaffSign(chord).GetExtent().top);
}

TEST_F(TempoHandover, ItStandsClearOfTheNextBarWhenItsOwnIsShort)
{
    CTextChunk& tempo = AddWords(0, FirstNote, "Andante con moto, con molta espressione");
    // The words are wider than this bar, so after the move they reach over the high note in the
    // one behind it and have to be raised above that.
    Bar(1).SetWidth(CSystem::DefaultWidth / 4); // an upbeat
    AddNote(Measure(0, 2), 2 * FirstNote, duration::Quarter, 20);
    const int32_t id = tempo.GetId();
    DeleteBars(0, 0);
    EXPECT_GT(static_cast<CMeasureChunk&>(*Measure(0, 0).FindChunkById(id)).GetPitch(), HeightAt(22));
}

TEST_F(TempoHandover, ItHasRoomBetweenTheStaves)
{
    constexpr int LowStep = -6;
    for (int bar = 0; bar < 8; ++bar) {
        Measure(0, bar).SetParam(CMeasure::SpaceBelow, 3 * StaffSpace);
        Measure(1, bar).SetParam(CMeasure::SpaceAbove, 2 * StaffSpace);
    }
    // Bar 4 becomes the first bar, which brings this low note over the words of the lower staff.
    // At six steps under the bottom line it uses up the three spaces set as SpaceBelow.
    AddNote(Measure(0, 4), 3 * FirstNote, duration::Quarter, LowStep);
    CTextChunk& words = *CTextChunk::Insert(edit, Measure(1, 0), FirstNote);
    words.SetTextData(TextData("Andante", 0));
    words.SetPitch(HeightAt(12));
    DeleteBars(0, 3);
    Part().Relayout();
    const SystemLine& line = *Part().CollectLines().front();
    const std::vector<PlacedText> placed = FindPlacedTexts(line.GetStaffLines()[1].get(), IsAnyText);
    ASSERT_EQ(placed.size(), 1U);
    // Distances on the page grow downwards. From the top line, step 8, to the note at -6 there are
    // 14 steps, or seven staff spaces, and the words have to begin below that.
    EXPECT_GT(placed.front().box.top, line.GetStaffLineY(*line.GetStaffLines()[0]) + (8 - LowStep) * StaffSpace / 2);
}

TEST_F(TempoHandover, NewBarsLeaveTheTempoOfTheMusicBehindThem)
{
    const auto addMark = [&](int bar, int32_t tempo) {
        AddChunk<CTempoMarkChunk>(Measure(0, bar), FirstNote).SetTempoData(duration::Quarter, 0, tempo, true);
    };
    const auto pastes = [&](int bar, int at = 0, bool beforeBarline = true, bool replaces = false) {
        return [=] { PasteCopyOf(bar, at, beforeBarline, replaces); };
    };
    const auto inserts = [&] { Manager().InsertSystemWithUndo(edit, 0, true); };
    const auto sounds = [&](const char* tempos, const char* signs) {
        return [=] {
            std::string found;
            for (int bar = 0; bar < 4; ++bar)
                found += std::to_string(FindTempoAtStart(Bar(bar))) + " ";
            EXPECT_EQ(found, tempos);
            EXPECT_EQ(List(), signs) << "with those that are not printed";
        };
    };
    addMark(2, 84);
    // The music behind new bars has to sound as before. The copy of bar 4 sounds at 84, so the old
    // first bar, now 1, gets a 100 of its own. A copy of bar 2 at index 1 brings its 84, and the
    // bar behind it returns to 100. A copy without a sign takes the tempo around it when it comes
    // into the middle: 100, though its original sounded at 84.
    CheckEach({
        {"a new bar", inserts, sounds("100 100 100 84 ", "3 84, ")},
        {"a copy of the first bar", pastes(0), sounds("100 100 100 84 ", "3 84, ")},
        {"a copy of a later bar", pastes(4), sounds("84 100 100 84 ", "1 100, 3 84, ")},
        {"a copy with its tempo, in the middle", pastes(2, 1),
         [&] {
             sounds("100 84 100 84 ", "1 84, 2 100, 3 84, ")();
             const auto* back = static_cast<const CTempoMarkChunk*>(Measure(0, 2).FindChunkByTag(tags::TempoMark));
             EXPECT_TRUE(back->IsShown()) << "as the other one is";
         }},
        {"a copy without a tempo, in the middle", pastes(4, 1), sounds("100 100 100 84 ", "3 84, ")},
    });
    // Bar 3 now begins another piece. Pasted behind that barline, the copy becomes its first bar
    // and sounds at 100, while the old bar 3, now 4, keeps its 84.
    Bar(3).GetStartBarline()->SetParam(CBarlineChunk::KindParam, CBarlineChunk::Final);
    CheckEach({{"a copy at the start of another piece", pastes(0, 3, false), [&] {
                    EXPECT_EQ(FindTempoAtStart(Bar(3)), 100);
                    EXPECT_EQ(FindTempoAtStart(Bar(4)), 84);
                }}});
    Bar(3).GetStartBarline()->SetParam(CBarlineChunk::KindParam, CBarlineChunk::Single);
    addMark(0, 72);
    AddChunk<CTempoSymbolChunk>(Measure(0, 1), FirstNote, CTempoSymbolChunk::Presto).SetTempoValue(0);
    CheckEach({
        {"a new bar before a tempo", inserts, sounds("72 72 100 84 ", "1 72, 2 Presto, 3 84, ")},
        {"a copy before a tempo", pastes(4), sounds("84 72 100 84 ", "1 72, 2 Presto, 3 84, ")},
        {"a copy with its tempo", pastes(2), sounds("84 72 100 84 ", "0 84, 1 72, 2 Presto, 3 84, ")},
    });
    AddWords(0, FirstNote, "Andante");
    CheckEach({{"a bar that takes the place of another one", pastes(0, 4, true, true), [&] {
                    EXPECT_EQ(FindTempoAtStart(Bar(4)), 72);
                    EXPECT_EQ(FindTempoAtStart(Bar(5)), 84);
                }}});
}

TEST_F(TempoHandover, AnIntroductionGetsTheTempoOfItsPiece)
{
    const auto pastes = [&](int bar, int at) { return [=] { PasteCopyOf(bar, at, false, false); }; };
    const auto leaves = [&](const char* tempos) { return [=] { EXPECT_EQ(List(), tempos); }; };
    Bar(4).GetStartBarline()->SetParam(CBarlineChunk::KindParam, CBarlineChunk::Final);
    for (const auto& [bar, tempo] : {std::pair(0, 72), {4, 84}}) {
        AddWords(bar, FirstNote, "Andante");
        AddChunk<CTempoMarkChunk>(Measure(0, bar), FirstNote).SetTempoData(duration::Quarter, 0, tempo, true);
    }
    // The first piece is played at 72, the one from bar 4 on at 84. A copy of bar 2 sounds like
    // the piece it introduces, so the heading moves to it. Bar 6 sounds at 84: before the first
    // piece it leaves the heading where it was, before its own piece it takes it over.
    CheckEach({
        {"a copied bar", pastes(2, 0), leaves("0 Andante, 0 72, 5 Andante, 5 84, ")},
        {"one that has its own", pastes(0, 0), leaves("0 Andante, 0 72, 1 Andante, 1 72, 5 Andante, 5 84, ")},
        {"one that is played faster", pastes(6, 0), leaves("1 Andante, 1 72, 5 Andante, 5 84, ")},
        {"before a later piece", pastes(6, 4), leaves("0 Andante, 0 72, 4 Andante, 4 84, ")},
    });
    AddWords(0, FirstNote, ("Andante " + std::string(400, 'n')).c_str());
    CheckEach({{"under words that are wider than the page", pastes(2, 0),
                [&] { EXPECT_EQ(List().find("1 "), std::string::npos) << List(); }}});
}

TEST_F(TempoHandover, LaterMovementsFollowTheDefaultTempoUnlessTheyHaveTheirOwn)
{
    // Of these tempos only the hidden 100 of bar 2 follows the default from 100 to 60. The 84
    // differs from the old default, the 100 of bar 5 is printed, and the one added to bar 7 does
    // not stand at the start of a movement.
    for (const auto& [bar, tempo, isShown] : {std::tuple(2, 100, false), {4, 84, false}, {5, 100, true}}) {
        Bar(bar).GetStartBarline()->SetParam(CBarlineChunk::KindParam, CBarlineChunk::Final);
        AddChunk<CTempoMarkChunk>(Measure(0, bar), 0).SetTempoData(duration::Quarter, 0, tempo, isShown);
    }
    AddChunk<CTempoMarkChunk>(Measure(0, 7), 0).SetTempoData(duration::Quarter, 0, 100, false);
    CheckEach({{"slower",
                [&] {
                    ChangeDefaultTempo(edit, score, {duration::Quarter, 0, 60});
                },
                [&] {
                    EXPECT_EQ(score.GetDefaultQuarterTempo(), 60);
                    EXPECT_EQ(List(), "2 60, 4 84, 5 100, 7 100, ") << "the last one is within a movement";
                }}});
}

TEST_F(TempoHandover, ACopiedStaffSaysNothingTwice)
{
    AddWords(0, FirstNote, "Andante");
    const auto addChange = [&](int staff) {
        CLongChunkData::CreateWithUndo(edit, tags::Accelerando, CAccelerandoChunkData::Ritenuto,
                                       {&Measure(staff, 0), FirstNote}, {&Measure(staff, 0), 6 * FirstNote});
    };
    addChange(0);
    Part().Relayout();
    ScoreClipboard clipboard;
    CopyMeasure(clipboard, 0);
    // The upper staff already has both the Andante and the ritenuto in this bar, so neither is
    // copied to the lower one.
    clipboard.PasteMeasures(Measure(1, 0), edit, true);
    EXPECT_EQ(List(1), "");
    EXPECT_TRUE(Staff(1).GetSpanners().empty());
    clipboard.PasteMeasures(Measure(1, 4), edit, true);
    EXPECT_EQ(List(1), "4 Andante, ") << "where nobody else says it, and the old tempo has changed";
    EXPECT_EQ(Staff(1).GetSpanners().size(), 1U);
}

/// As the second voice of a round, which begins a bar later.
TEST_F(TempoHandover, ACopiedStaffDoesNotRepeatTheTempoThatIsInForce)
{
    AddWords(0, FirstNote, "Andante");
    AddWords(5, FirstNote, "Presto");
    Part().Relayout();
    ScoreClipboard clipboard;
    CopyMeasure(clipboard, 0);
    // The Andante of bar 0 is still in force in bar 1, so the copy drops it. In bar 6 the Presto
    // of bar 5 is in force, and the Andante says something new.
    clipboard.PasteMeasures(Measure(1, 1), edit, true);
    EXPECT_EQ(List(1), "");
    clipboard.PasteMeasures(Measure(1, 6), edit, true);
    EXPECT_EQ(List(1), "6 Andante, ");
}

TEST_F(TempoHandover, OfTwoAtOneNoteTheRightOneCountsWhicheverIsOlder)
{
    AddChunk<CTempoMarkChunk>(Measure(0, 0), FirstNote).ChangeWithUndo(edit, duration::Quarter, 0, 116);
    // Left of the first note, and so in front of the older mark in the measure. Both count for
    // that note, and the one further right, 116, decides.
    auto& newer = AddChunk<CTempoMarkChunk>(Measure(0, 0), FirstNote / 8);
    newer.ChangeWithUndo(edit, duration::Quarter, 0, 130);
    Part().Relayout();
    EXPECT_EQ(FindTempoAtStart(Bar(0)), 116);
    newer.SetPosition(FirstNote); // It still stands first in the measure, and in the file.
    Part().Relayout();
    EXPECT_EQ(FindTempoAtStart(Bar(0)), 116);
}

TEST_F(TempoHandover, TheOthersKeepItWhereOneStaffIsEmptiedOrWrittenAnew)
{
    constexpr int HighNote = 24;
    AddWords(0, FirstNote, "Andante");
    AddChunk<CTempoMarkChunk>(Measure(0, 0), 3 * FirstNote);
    AddChunk<CTempoSymbolChunk>(Measure(0, 4), FirstNote, CTempoSymbolChunk::Presto);
    // Stands in the lower staff at the position of the 120, so that a mark moved there has to be
    // raised.
    AddNote(Measure(1, 0), 3 * FirstNote, duration::Quarter, HighNote);
    AddWords(5, FirstNote, "rit.");
    AddWords(7, FirstNote, "Andante");
    AddChunk<CTempoMarkChunk>(Measure(0, 6), FirstNote).SetTempoData(duration::Quarter, 0, 76, true);
    Part().Relayout();
    const auto pastes = [&](int from, int to) {
        return [=] {
            Part().Relayout();
            ScoreClipboard clipboard;
            CopyMeasure(clipboard, from);
            clipboard.PasteMeasures(Measure(0, to), edit, true);
        };
    };
    const auto deletes = [&](int lastBar) {
        return [=] {
            Part().Relayout();
            for (int bar = 0; bar <= lastBar; ++bar)
                Measure(0, bar).SelectMeasure();
            Part().DeleteSelection(edit);
        };
    };
    const auto leaves = [&](int staff, const char* tempos) { return [=] { EXPECT_EQ(List(staff), tempos); }; };
    // With more than one bar this goes further than deleting bar 0 alone: the upper staff is
    // emptied through its whole first line, and the tempo has to pass to the lower staff.
    const int lastOfLine = Line(0).LastBar().GetIndex();
    ASSERT_GT(lastOfLine, 0);
    // What is pasted replaces only what it speaks of. Presto displaces both the Andante and the
    // 120, the 76 only the number, and "rit." neither. The same Andante changes nothing, and a 76
    // for bar 1, which had no sign, is left out, since the lower staff goes on there in the old
    // tempo.
    CheckEach({
        {"deleted", deletes(0), leaves(0, "0 Andante, 0 120, 4 Presto, 5 rit., 6 76, 7 Andante, ")},
        {"hidden in its line", deletes(lastOfLine),
         [&] {
             EXPECT_EQ(List(1), "0 Andante, 0 120, ");
             const auto* tempo = static_cast<const CTempoMarkChunk*>(Measure(1, 0).FindChunkByTag(tags::TempoMark));
             EXPECT_GT(tempo->GetPitch(), HeightAt(HighNote)) << "clear of the notes there";
         }},
        {"replaced", pastes(1, 0), leaves(0, "0 Andante, 0 120, 4 Presto, 5 rit., 6 76, 7 Andante, ")},
        {"replaced by what has another tempo", pastes(4, 0),
         leaves(0, "0 Presto, 4 Presto, 5 rit., 6 76, 7 Andante, ")},
        {"replaced by words that leave it", pastes(5, 0),
         leaves(0, "0 Andante, 0 rit., 0 120, 4 Presto, 5 rit., 6 76, 7 Andante, ")},
        {"replaced by what says the same", pastes(7, 0),
         leaves(0, "0 Andante, 0 120, 4 Presto, 5 rit., 6 76, 7 Andante, ")},
        {"replaced by another number", pastes(6, 0), leaves(0, "0 Andante, 0 76, 4 Presto, 5 rit., 6 76, 7 Andante, ")},
        {"a number where there was none", pastes(6, 1),
         leaves(0, "0 Andante, 0 120, 4 Presto, 5 rit., 6 76, 7 Andante, ")},
        {"repeats the last one", [&] { Measure(0, 4).MakeRepeatLastWithUndo(edit); },
         leaves(0, "0 Andante, 0 120, 4 Presto, 5 rit., 6 76, 7 Andante, ")},
    });
}

TEST_F(TempoHandover, TheOthersSlowDownWhereTheStaffWithTheSignIsEmptied)
{
    // Begins one unit before the first note and ends within the same bar, so the whole line lies
    // inside the measure that is deleted.
    CLongChunkData::CreateWithUndo(building, tags::Accelerando, 0, {&Measure(0, 1), FirstNote - 1},
                                   {&Measure(0, 1), MeasureWidth - 1});
    const auto count = [&](int staff) {
        const auto& spanners = Staff(staff).GetSpanners();
        return std::count_if(spanners.begin(), spanners.end(),
                             [](const auto& spanner) { return spanner->tag == tags::Accelerando; });
    };
    ASSERT_EQ(count(0), 1);
    CheckEach({{"deleted",
                [&] {
                    Part().Relayout();
                    Measure(0, 1).SelectMeasure();
                    Part().DeleteSelection(edit);
                },
                [&] { EXPECT_TRUE(count(0) == 0 && count(1) == 1); }}});
}

} // namespace

} // namespace vx
