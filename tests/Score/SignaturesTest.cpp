/*
 * Checks clefs, key and time signatures and barlines, along with the signatures announced at the
 * end of a bar. Rules about a single chunk run through tables of cases on free-standing chunks,
 * while rules that depend on neighbours or on the staff need the bars of a PartFixture. Key
 * signatures are linked by hand with Chain, so the test of their naturals needs no score around
 * it.
 */
#include "Resources/SymbolCommands.h"
#include "Score/Chunks/Signs/BarlineChunk.h"
#include "Score/Chunks/Signs/ClefChunk.h"
#include "Score/Chunks/Signs/JumpChunk.h"
#include "Score/Chunks/Signs/KeySignatureChunk.h"
#include "Score/Chunks/Signs/TimeSignatureChunk.h"
#include "Score/Layout/AnnouncedSignatures.h"
#include "Score/Measure.h"
#include "Score/Operations/EditTransaction.h"
#include "ScoreFixture.h"

#include <gtest/gtest.h>

namespace vx {

TEST(Clef, PutsItsOwnNoteOnTheBottomLine)
{
    // Steps count the white keys, seven to an octave starting at C. So 37 is 5 * 7 + 2, an E,
    // while 25 is 3 * 7 + 4, a G.
    constexpr int32_t E4 = 37;
    constexpr int32_t G2 = 25;
    constexpr int32_t F3 = 31;
    // The last row casts a number to a kind and expects the treble's step, so an unknown kind
    // falls back instead of failing. TrebleUp reads one octave higher, 37 + 7 = 44.
    for (const auto& [kind, step] : {std::pair{CClefChunk::Treble, E4},
                                     {CClefChunk::Bass, G2},
                                     {CClefChunk::Alto, F3},
                                     {CClefChunk::TrebleUp, E4 + 7},
                                     {static_cast<CClefChunk::Kind>(99), E4}}) {
        CClefChunk clef(1);
        clef.SetKind(kind);
        EXPECT_EQ(clef.PositionToStep(ReferenceStep), step) << kind;
        // The way back takes the step within the octave and the octave apart: 44 gives 2 and 6.
        EXPECT_EQ(clef.StepToPosition(step % 7, step / 7), ReferenceStep) << kind;
    }
}

TEST(Clef, StringsHaveTheUsualTuningOrTheirOwn)
{
    PartFixture fixture;
    CMeasure& measure = fixture.GetMeasure(0, 0);
    // The clef has to stand in a measure, since its default strings follow the number of staff
    // lines there: the same clef answers 40 with four lines and 52 with six.
    auto& clef = static_cast<CClefChunk&>(measure.AddChunk(std::make_unique<CClefChunk>(101)));
    measure.SetStaffLineCount(4);
    EXPECT_EQ(clef.GetStringPitch(0), 40);
    measure.SetStaffLineCount(6);
    EXPECT_EQ(clef.GetStringPitch(0), 52);
    // Index 6 is one past the last of six strings and gives 0.
    EXPECT_EQ(clef.GetStringPitch(6), 0);
    clef.SetStringPitch(1, 50);
    EXPECT_EQ(clef.GetStringPitch(1), 50);
    EXPECT_EQ(clef.GetStringPitch(2), 62);
}

TEST(KeySignature, NaturalsCancelWhatTheNewKeyLacks)
{
    struct Case
    {
        int before; // flats below 0
        int now;
        int naturals;
    };
    // One signed number per key keeps the table short; it is split into count and kind here and
    // must come back joined, -3 for three flats.
    const auto setKey = [](CKeySignatureChunk& key, int signs) {
        key.SetKey(std::abs(signs), signs < 0 ? CKeySignatureChunk::Flats : CKeySignatureChunk::Sharps, true);
        EXPECT_EQ(key.GetKeyValue(), signs);
    };
    for (const Case& c : {Case{3, 1, 2}, {1, 3, 0}, {2, -3, 2}, {-4, 0, 4}}) {
        CKeySignatureChunk before(1);
        CKeySignatureChunk now(2);
        setKey(before, c.before);
        setKey(now, c.now);
        // Without a key before it there is nothing to cancel. The count appears once Chain links
        // the two: from three sharps to one leaves two naturals, and from two sharps to three
        // flats cancels both sharps.
        EXPECT_EQ(now.GetNaturalCount(), 0);
        CKeySignatureChunk::Chain(&before, &now);
        EXPECT_EQ(now.GetNaturalCount(), c.naturals) << c.before << ' ' << c.now;
    }
}

TEST(KeySignature, AltersItsStepsInEveryOctave)
{
    CKeySignatureChunk key(1);
    key.SetKey(2, CKeySignatureChunk::Flats, true);
    CKeySignatureChunk::Alterations steps{};
    key.FillAccidentals(steps);
    for (size_t step = 0; step < steps.size(); ++step)
        EXPECT_EQ(steps[step], step % 7 == 6 || step % 7 == 2 ? -1 : 0) << step; // B and E
}

TEST(TimeSignature, SaysHowLongABarIs)
{
    struct Case
    {
        int32_t numerator;
        int32_t denominator;
        int32_t measureLength;
        int32_t beatLength;
        uint32_t command;
    };
    // A denominator of 0 stands for the signs without figures: 4 is common time and 2 is cut time
    // with a half note as its beat. 6/8 lasts six eighths, which are three quarters. Even 0/0 has
    // a whole note for both lengths, so no length becomes zero.
    for (const Case& c : {Case{4, 0, WholeNote, QuarterNote, commands::PaletteCommonTime},
                          {2, 0, WholeNote, 2 * QuarterNote, commands::PaletteCutTime},
                          {6, 8, 3 * QuarterNote, QuarterNote / 2, commands::PaletteTime68},
                          {5, 4, 5 * QuarterNote, QuarterNote, commands::PaletteCustomTime},
                          {0, 0, WholeNote, WholeNote, commands::PaletteCustomTime}}) {
        CTimeSignatureChunk signature(1);
        signature.SetSignature(c.numerator, c.denominator, true);
        EXPECT_EQ(signature.GetMeasureLength(), c.measureLength);
        EXPECT_EQ(signature.GetBeatLength(), c.beatLength);
        EXPECT_EQ(signature.GetCommandId(), c.command);
    }
}

TEST(TimeSignature, HoldsUpToTheNextOne)
{
    PartFixture fixture(1, 5);
    const auto insertAt = [&](int bar) -> CTimeSignatureChunk& {
        CTimeSignatureChunk::InsertAt(fixture.GetBar(bar), std::make_shared<CTimeSignatureChunk>(100 + bar));
        return *fixture.GetBar(bar).GetTimeSignature();
    };
    CTimeSignatureChunk& first = insertAt(1);
    CTimeSignatureChunk& second = insertAt(3);
    EXPECT_EQ(fixture.GetBar(0).GetTimeSignature(), nullptr);
    EXPECT_EQ(first.GetBars(), (std::vector{&fixture.GetBar(1), &fixture.GetBar(2)}));
    EXPECT_EQ(second.GetBars(), (std::vector{&fixture.GetBar(3), &fixture.GetBar(4)}));
    // Removing a signature hands its bars to the one before: bars 3 and 4 join 1 and 2, making
    // four. Once the first goes too, the bars have none.
    second.Remove();
    EXPECT_EQ(first.GetBars().size(), 4U);
    first.Remove();
    EXPECT_EQ(fixture.GetBar(4).GetTimeSignature(), nullptr);
}

TEST(AnnouncedSignatures, ThePieceBeforeDoesNotEndWithThoseOfTheNext)
{
    for (const CBarlineChunk::Kind kind : {CBarlineChunk::Double, CBarlineChunk::Final}) {
        PartFixture fixture(1, 2);
        CEditTransaction building(fixture.document, nullptr);
        // The start barline of bar 1 is also the line at which bar 0 ends. A final one ends the
        // piece there, so bar 0 must not announce the key and metre of bar 1.
        fixture.GetBar(1).GetStartBarline()->SetParam(CBarlineChunk::KindParam, kind);
        fixture.GetMeasure(0, 1).SetKeySignatureWithUndo(building, 2, false);
        fixture.GetBar(1).SetTimeSignatureWithUndo(building, 3, 4);
        const bool goesOn = kind == CBarlineChunk::Double;
        EXPECT_EQ(FindAnnouncedKey(fixture.GetMeasure(0, 0)) != nullptr, goesOn);
        EXPECT_EQ(FindAnnouncedMetre(fixture.GetBar(0)) != nullptr, goesOn);
    }
}

TEST(Barline, EndingsAreFoundFromBothSides)
{
    PartFixture fixture(1, 5);
    const auto barline = [&](int index) { return fixture.GetBar(index).GetStartBarline().get(); };
    // Endings are a bit mask, bit 0 for the first and bit 1 for the second. Barline 3 both closes
    // the first ending and starts the second.
    barline(1)->SetEndingNumbers(0b01);
    barline(3)->SetEndingCloses(true);
    barline(3)->SetEndingNumbers(0b10);
    EXPECT_EQ(barline(1)->FindEndingClose(), barline(3));
    EXPECT_EQ(barline(3)->FindEndingClose(), nullptr); // it never closes
    CBarlineChunk* start = nullptr;
    EXPECT_EQ(barline(3)->GetEndingNumbers(&start), 0b01U);
    EXPECT_EQ(start, barline(1));
    // The start pointer still holds barline 1 from the call above, so this also proves that a
    // search without result resets it to null.
    EXPECT_EQ(barline(1)->GetEndingNumbers(&start), 0U);
    EXPECT_EQ(start, nullptr);
}

TEST(Barline, TakesOverAllOfAnotherOne)
{
    CBarlineChunk barline(1);
    CBarlineChunk other(2);
    barline.SetEndingNumbers(0b01);
    other.SetEndingNumbers(0b10);
    other.SetParam(CBarlineChunk::RepeatCountParam, 3);
    barline.AddJump(std::make_unique<CJumpChunk>(3, CJumpChunk::Segno));
    other.AddJump(std::make_unique<CJumpChunk>(4, CJumpChunk::Coda));
    barline.MergeFrom(other);
    // The masks are united, 0b01 with 0b10 giving 0b11, while the repeat count is taken from the
    // other barline.
    EXPECT_EQ(barline.GetStartingEndings(), 0b11U);
    EXPECT_EQ(barline.GetRepeatCount(), 3);
    ASSERT_EQ(barline.GetJumps().size(), 2U);
    // A jump that moves over must point back to its new barline, and the old one must no longer
    // hold it.
    EXPECT_EQ(barline.GetJumps()[1]->GetBarline(), &barline);
    EXPECT_TRUE(other.GetJumps().empty());
}

} // namespace vx
