// Pages whose time signatures stand elsewhere, or were misread.

#include "Score/Finishing/MetreRepair.h"
#include "Score/Chunks/Signs/BarlineChunk.h"
#include "Score/Chunks/Signs/TimeSignatureChunk.h"
#include "Score/Chunks/Spanners/BeamChunkData.h"
#include "Score/Finishing/FinishingSteps.h"
#include "Score/Notes/ChordFixture.h"
#include "Score/ShortScore.h"

namespace vx {

namespace {

// Checks how a page's metre is worked out when no time signature is written, when a misread one is
// dropped, and which short bars and shared dots are accepted. Music is put into two staves as
// short strings or chord by chord, the existing signature is deleted, the metre is added, and the
// result is read back. Cases in one test share a score, so each ends by removing its notes, while
// signatures and barline kinds outlive that and are handled separately. Before a metre is added,
// the timing is updated for the new notes.
class MetreOfAPage : public ChordFixture
{
protected:
    // Bars are separated by "|" and a note is its value and key, so "4.:72" is a dotted quarter.
    // The timing is updated once, when both staves are filled, so that it sees whole bars.
    void Write(const std::string& upper, const std::string& lower)
    {
        WriteShortScore(edit, Manager(), 0, upper);
        WriteShortScore(edit, Manager(), 1, lower);
        Manager().UpdateTiming();
    }

    // Removes only the events of the measures. A time signature or barline kind set by one case
    // survives into the next, so the tests delete or reset those themselves.
    void Clear()
    {
        const EditLevel level(edit, undo::Properties);
        for (const auto& bar : Manager().GetSystems())
            for (const auto& measure : bar->GetMeasures())
                for (CVerticalEventChunk* event : measure->CollectVerticalEvents())
                    event->DeleteWithUndo(edit);
    }

    /// Such as "3/4"; one in brackets is hidden.
    std::string MetreIn(int bar)
    {
        const CTimeSignatureChunk* metre = Manager().GetSystem(bar)->GetTimeSignature().get();
        if (metre == nullptr)
            return "none";
        // Compared as text and not by length, because 3/4 and 6/8 last equally long and have to
        // stay distinct.
        const std::string text =
            std::to_string(metre->GetSignature().numerator) + "/" + std::to_string(metre->GetSignature().denominator);
        return metre->IsHidden() ? "(" + text + ")" : text;
    }
};

TEST_F(MetreOfAPage, FromTheMiddleOfAPieceIsFoundByItsMeasures)
{
    // A waltz bar has 3 quarters and a jig bar 2 + 1 + 2 + 1 = 6 eighths. Both last a dotted half,
    // so only the grouping of the notes can tell their metres apart.
    const std::string waltz = "4:72 4:74 4:76 | ", jig = "4:72 8:74 4:76 8:77 | ", march = "4:72 4:74 | ";
    // With misread bars the longer hand gives 2, 2, 3 and 2 quarters, so three of four bars agree
    // on 2/4. With too few equal bars it gives 4, 3.5, 3.5 and 1.5 quarters, and two of four are
    // not enough.
    const struct
    {
        const char* name;
        std::string upper, lower, metre;
    } cases[] = {
        {"quarters", waltz + waltz + waltz + "2.:72", "2.:48 | 2:48 4:48 | 2:48 | 4:48", "(3/4)"},
        {"dotted quarters", jig + jig + jig + "4.:72 4.:76", "2.:48 | 4.:48 4.:48 | 2:48 | 4.:48 4.:50", "(6/8)"},
        {"some bars were misread", march + march + waltz + "2:72", "2:48 | 4.:48 | 8:48 | 2:48", "(2/4)"},
        {"too few bars are equally long", march + waltz + "8:72 8:74 | 4.:72", "1:48 | 2..:48 | 2.:48 8:48 | 4:48",
         "none"},
        {"two bars of one hand agree", "2:72 | 4.:72", "1.:48 | 1.:48", "(3/2)"},
        {"the last bar lacks the upbeat", "1:72 | 2.:72", "1:48 | 2.:48", "(4/4)"},
        {"there is only one bar", "4:72 4:74 4:76", "2.:48", "none"},
    };
    for (const auto& [name, upper, lower, metre] : cases) {
        Write(upper, lower);
        const EditLevel level(edit, undo::Properties);
        // A signature from the fixture or the case before would stand in for the one to be found.
        // There is none after a case that expects "none", hence the check.
        if (CTimeSignatureChunk* written = Manager().GetSystem(0)->GetTimeSignature().get())
            written->DeleteWithUndo(edit);
        AddUnwrittenMetre(edit, Manager());
        EXPECT_EQ(MetreIn(0), metre) << name;
        // The cases have at most four bars of music, so bar 5 shows that the metre also holds
        // behind the last note.
        EXPECT_EQ(MetreIn(5), metre) << name;
        Clear();
    }
}

TEST_F(MetreOfAPage, IsNotAsLongAsAnUpbeatOfManyStaves)
{
    const auto clef = CClefChunk::Treble;
    CSystemManager& choir = AddPart({clef, clef, clef, clef}).GetSystemManager();
    // The first bar is an upbeat of one quarter, and the three behind it last four quarters each.
    // All four staves agree on the short bar, the silent ones by their rests, but it must still
    // count as one bar against three.
    WriteShortScore(edit, choir, 0, "4:72 | 1:72 | 2:72 2:74 | 1:72");
    for (const int silent : {1, 2, 3})
        WriteShortScore(edit, choir, silent, "4:r | 1:r | 1:r | 1:r");
    const EditLevel level(edit, undo::Properties);
    choir.GetSystem(0)->GetTimeSignature()->DeleteWithUndo(edit);
    choir.UpdateTiming();
    AddUnwrittenMetre(edit, choir);
    ASSERT_NE(choir.GetSystem(0)->GetTimeSignature(), nullptr);
    EXPECT_EQ(choir.GetSystem(0)->GetTimeSignature()->GetMeasureLength(), 4 * QuarterNote);
}

TEST_F(MetreOfAPage, NeedNotBeFilledWhereASectionEndsThatBeganOnAnEarlierPage)
{
    const std::string whole = "2.:60 | 2.:60 | 2.:60 | ", cut = "2.:60 | 4:60 | 2:60 | ";
    // The metre has three quarters and bars count from 0. In the first case both hands stop after
    // two quarters, which leaves room for an upbeat of one. In the third, the section starts at
    // bar 2, which is full, so there is no upbeat to complete. In the last, bars 1 and 2 hold 1 +
    // 2 quarters, one bar cut in two, so the barline between them begins no section.
    const struct
    {
        const char* name;
        std::string upper, lower;
        int firstFinalBarline;
        bool isComplete;
    } cases[] = {{"the upbeat stands on an earlier page", whole + "2:60", whole + "4:60 4:62", 3, true},
                 {"only one hand ends early", whole + "2:60", whole + "2.:60", 3, false},
                 {"the section began on this page", whole + "2:60", whole + "4:60 4:62", 1, false},
                 {"a double barline cuts a bar in two", cut + "2:60", cut + "4:60 4:62", 1, true}};
    for (const auto& [name, upper, lower, firstFinalBarline, isComplete] : cases) {
        // Four full bars come first so that the metre can be found from them. It stays when they
        // are cleared, and the short bars of the case are then measured against it.
        Write(whole + "2.:60", whole + "2.:60");
        const EditLevel level(edit, undo::Properties);
        if (CTimeSignatureChunk* written = Manager().GetSystem(0)->GetTimeSignature().get())
            written->DeleteWithUndo(edit);
        AddUnwrittenMetre(edit, Manager());
        Clear();
        Write(upper, lower);
        const auto setKind = [&](int bar, int kind) {
            Manager().GetSystem(bar)->GetEndBarline()->SetParamWithUndo(edit, CBarlineChunk::KindParam, kind);
        };
        for (const int bar : {firstFinalBarline, 3})
            setKind(bar, CBarlineChunk::Final);
        EXPECT_EQ(CompletesUnseenUpbeat(*Manager().GetSystem(3)), isComplete) << name;
        // Clearing the notes leaves barlines alone, and a final one left here would end a section
        // in the next case.
        for (const int bar : {firstFinalBarline, 3})
            setKind(bar, CBarlineChunk::Single);
        Clear();
    }
}

TEST_F(MetreOfAPage, NeedNotBeFilledByABarThatGoesOnOverleaf)
{
    // The bar in question has to be the last one there is, so the full bars before it are made to
    // fit the fixture's number of bars.
    const int last = int(Manager().GetSystems().size()) - 1;
    std::string before;
    for (int bar = 0; bar < last; ++bar)
        before += "4.:72 4.:72 | ";
    // A bar has six eighths in two beats of three. With 3 eighths in both hands the music stops on
    // a beat and may go on; with 3 and 4 the hands disagree, and with 5 in both it stops inside a
    // beat.
    const struct
    {
        const char* name;
        std::string upperEnd, lowerEnd;
        bool isCut;
    } cases[] = {{"both hands stop behind a beat", "4.:72", "4.:48", true},
                 {"only one of them does", "4.:72", "4.:48 8:48", false},
                 {"both have lost an eighth", "4.:72 4:72", "4.:48 4:48", false}};
    for (const auto& [name, upperEnd, lowerEnd, isCut] : cases) {
        Write(before + upperEnd, before + lowerEnd);
        const EditLevel level(edit, undo::Properties);
        if (CTimeSignatureChunk* written = Manager().GetSystem(0)->GetTimeSignature().get())
            written->DeleteWithUndo(edit);
        AddUnwrittenMetre(edit, Manager());
        EXPECT_EQ(CompletesUnseenUpbeat(*Manager().GetSystem(last)), isCut) << name;
        EXPECT_FALSE(CompletesUnseenUpbeat(*Manager().GetSystem(last - 1)));
        Clear();
    }
}

TEST_F(MetreOfAPage, WhoseTripletsHaveNoNumbersIsThatOfTheOtherHand)
{
    WriteShortScore(edit, Manager(), 1, "2:48 | 4:48 4:50 | 2:48");
    const EditLevel level(edit, undo::Properties);
    // Read as plain eighths, the upper hand has six, or three quarters, in each bar. As triplets
    // they last 6/12 of a whole note, which is the half note of the lower hand.
    for (const int bar : {0, 1, 2})
        for (const int place : {0, 6})
            Beamed({0, bar, place}, 2, duration::Eighth, {1, 2, 3});
    Manager().GetSystem(0)->GetTimeSignature()->DeleteWithUndo(edit);
    Manager().UpdateTiming();
    AddUnwrittenMetre(edit, Manager());
    EXPECT_EQ(MetreIn(0), "(2/4)");
}

TEST_F(MetreOfAPage, IsThatOfBothHandsWhereAVoiceWandersBetweenThem)
{
    const EditLevel level(edit, undo::Properties);
    // The lower hand has one quarter in bar 0 and four in bar 3, the upper hand four and one.
    // Neither shows a steady length, but together they have five quarters in every bar.
    for (const int bar : {0, 1, 2, 3}) // The upper hand takes over one beat later each time.
        for (int beat = 0; beat < 5; ++beat)
            Chord({beat <= bar, bar, 3 * beat}, duration::Quarter, {1});
    Manager().GetSystem(0)->GetTimeSignature()->DeleteWithUndo(edit);
    Manager().UpdateTiming();
    AddUnwrittenMetre(edit, Manager());
    EXPECT_EQ(MetreIn(0), "(5/4)");
}

TEST_F(MetreOfAPage, LeavesTheDotOfASharedHeadToTheLongerNote)
{
    const EditLevel level(edit, undo::Properties);
    for (const int bar : {0, 1}) {
        // The first eighth and the quarter share a head at the same place, and both get a dot
        // below, though only one of them can be meant.
        Beamed({0, bar, 0}, 2, duration::Eighth, {1, 2, 3});
        Chord({0, bar, 0}, duration::Quarter, {1}, Down);
        for (const int voice : {0, 1})
            Stem({0, bar, 0}, voice).ChangeDots(edit, 1, false);
    }
    // A dotted eighth and a sixteenth make 3 + 1 = 4 sixteenths, as much as two plain eighths, so
    // in this bar the shorter note keeps its dot.
    Stem({0, 1, 2}).SetDurationCodeWithUndo(edit, duration::Sixteenth);
    GiveSharedDotsToLongerNotes(edit, Manager());
    EXPECT_EQ(Stem({0, 0, 0}, 0).GetDots(), 0);
    EXPECT_EQ(Stem({0, 0, 0}, 1).GetDots(), 1);
    EXPECT_EQ(Stem({0, 1, 0}, 0).GetDots(), 1) << "a sixteenth makes up for it";
}

TEST_F(MetreOfAPage, LeavesTheDotOfASharedHeadToTheVoiceThatDoesntGoOnBeforeItsEnd)
{
    const EditLevel level(edit, undo::Properties);
    // With its dot the lower voice lasts 3 + 2 = 5 quarters in bar 0, one too many, but 3 + 1 = 4
    // in bar 1, which just fits.
    for (const auto& [bar, next] : {std::pair(0, duration::Half), {1, duration::Quarter}}) {
        for (const auto side : {Up, Down})
            Chord({0, bar, 0}, duration::Half, {1}, side);
        Chord({0, bar, 6}, next, {1}, Down);
        for (const int voice : {0, 1})
            Stem({0, bar, 0}, voice).ChangeDots(edit, 1, false);
        Measure(0, bar).AssignVoicesAnew(edit);
    }
    Manager().UpdateTiming();
    GiveSharedDotsToLongerNotes(edit, Manager());
    EXPECT_EQ(Stem({0, 0, 0}, 0).GetDots(), 1);
    EXPECT_EQ(Stem({0, 0, 0}, 1).GetDots(), 0);
    EXPECT_EQ(Stem({0, 1, 0}, 1).GetDots(), 1) << "there is room for the dot";
}

TEST_F(MetreOfAPage, IsCompoundWhereItsDupletsAreNumbered)
{
    const EditLevel level(edit, undo::Properties);
    // As written, a bar has 3 + 3 + 2 = 8 eighths, the length of 4/4. Only when the pair lasts as
    // long as three eighths does it come to 9.
    for (int bar = 0; bar < 5; ++bar) {
        for (const int place : {0, 6})
            Beamed({0, bar, place}, 2, duration::Eighth, {1, 2, 3});
        Beamed({0, bar, 12}, 2, duration::Eighth, {1, 2});
    }
    // Just two of the five bars show their number, so the plain pairs in bars 0, 2 and 4 have to
    // be understood from them.
    for (const int bar : {1, 3})
        CreateTuplet(edit, Before({0, bar, 12}), After({0, bar, 14})).SetTupletRatioWithText(edit, 2, 3);
    Manager().GetSystem(0)->GetTimeSignature()->DeleteWithUndo(edit);
    Manager().UpdateTiming();
    AddUnwrittenMetre(edit, Manager());
    EXPECT_EQ(MetreIn(0), "(9/8)");
    // The repair of the rhythm runs on the found metre and must not replace it by one that fits
    // the unnumbered pairs literally.
    RepairRhythm(edit, Manager());
    EXPECT_EQ(MetreIn(0), "(9/8)");
}

TEST_F(MetreOfAPage, GoesOnWhereStrokesWereTakenForAnother)
{
    const std::string half = "4:72 4:74", whole = "1:72";
    // Bar 1 is given a 2/4 below. Whole notes in every bar contradict it, so the 4/4 before it
    // goes on; two quarters in bars 1 and 2 confirm it.
    const struct
    {
        const char* name;
        std::string music, metre;
    } cases[] = {
        {"the bars keep their length", whole + " | " + whole + " | " + whole + " | " + whole, "4/4"},
        {"the bars change", whole + " | " + half + " | " + half + " | " + whole, "2/4"},
    };
    for (const auto& [name, music, metre] : cases) {
        Write(music, music);
        const EditLevel level(edit, undo::Properties);
        // Set anew in each case, since the repair is expected to drop it in the first.
        Manager().GetSystem(1)->SetTimeSignatureWithUndo(edit, 2, 4);
        RepairMetres(edit, Manager());
        EXPECT_EQ(MetreIn(0), "4/4") << name;
        EXPECT_EQ(MetreIn(1), metre) << name;
        Clear();
    }
}

} // namespace
} // namespace vx
