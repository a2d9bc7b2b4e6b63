/*
 * Checks how a measure orders, finds and times its elements, and how clefs and key signatures
 * reach the measures behind them. The tests add elements directly to the measures of a small part
 * from PartFixture. After a clef or key signature is added, the staff has to chain them before a
 * later measure is asked for its own. The order of elements holds at once, while their timing can
 * wait for the end of an update pause.
 */
#include "Score/Measure.h"
#include "Score/Chunks/Midi/MidiChunk.h"
#include "Score/Chunks/Notes/RestChunk.h"
#include "Score/Chunks/Notes/VerticalEventChunk.h"
#include "Score/Chunks/Signs/ClefChunk.h"
#include "Score/Chunks/Signs/KeySignatureChunk.h"
#include "Score/Chunks/Signs/TextChunk.h"
#include "ScoreFixture.h"

#include <gtest/gtest.h>

namespace vx {

namespace {

CClefChunk& AddClef(CMeasure& measure, int32_t id, CClefChunk::Kind kind, int32_t position)
{
    auto clef = std::make_unique<CClefChunk>(id);
    clef->SetKind(kind);
    clef->SetPosition(position);
    auto& added = static_cast<CClefChunk&>(measure.AddChunk(std::move(clef)));
    // Later measures take their start clef from this chain, so it is renewed after each clef that
    // is added.
    measure.GetStaff().ChainClefs();
    return added;
}

/// An event with a rest in each of the voices.
CVerticalEventChunk& AddRests(CMeasure& measure, int32_t position, const std::vector<int>& voices,
                              CVerticalEventChunk::Grace grace = CVerticalEventChunk::NoGrace)
{
    constexpr int32_t WholeRest = 2;
    CScoreDocument& document = measure.GetScore().GetDocument();
    auto event = std::make_unique<CVerticalEventChunk>(document.NextObjectId());
    for (const int voice : voices)
        event->AttachDurationChunk(std::make_unique<CRestChunk>(document.NextObjectId(), WholeRest), voice);
    // Set before the event is added, because AddChunk finds its place in the measure by the
    // position.
    event->SetPosition(position);
    event->SetGraceKind(grace);
    return static_cast<CVerticalEventChunk&>(measure.AddChunk(std::move(event)));
}

} // namespace

TEST(Measure, ElementsStandInTheOrderOfTheirPlacesAndOfTheirComing)
{
    PartFixture fixture;
    CMeasure& measure = fixture.GetMeasure(0, 0);
    // 101 and 103 share a place and stay in the order in which they came; 102 at 0 and 104 at
    // 0x2000 go before both.
    for (const auto& [id, position] : {std::pair(101, 0x4000), {102, 0}, {103, 0x4000}, {104, 0x2000}}) {
        auto text = std::make_unique<CTextChunk>(id);
        text->SetPosition(position);
        measure.AddChunk(std::move(text));
    }
    std::vector<int32_t> ids;
    // A null pointer asks for the first match, and null comes back behind the last one.
    for (const CMeasureChunk* chunk = nullptr; (chunk = measure.FindNextChunkByTag(chunk, tags::Text)) != nullptr;)
        ids.push_back(chunk->GetId());
    EXPECT_EQ(ids, (std::vector<int32_t>{102, 104, 101, 103}));

    // The element at the lowest position comes away. The caller owns it from here, and it no
    // longer knows a measure.
    const std::unique_ptr<CMeasureChunk> removed = measure.FindFirstNonClef(0)->DetachFromMeasure();
    EXPECT_EQ(removed->GetId(), 102);
    EXPECT_EQ(removed->GetMeasure(), nullptr);
    EXPECT_EQ(measure.FindChunkById(102), nullptr);
}

TEST(Measure, ClefsHoldUntilTheNextOne)
{
    PartFixture fixture(1, 4);
    CClefChunk& treble = AddClef(fixture.GetMeasure(0, 0), 101, CClefChunk::Treble, 0);
    CClefChunk& bass = AddClef(fixture.GetMeasure(0, 1), 102, CClefChunk::Bass, 0x4000);
    EXPECT_EQ(fixture.GetMeasure(0, 1).GetStartClef(), &treble);
    EXPECT_EQ(fixture.GetMeasure(0, 1).GetEndClef(), &bass);
    // A clef holds from its own position on: one unit before 0x4000 the treble clef still counts.
    EXPECT_EQ(fixture.GetMeasure(0, 1).GetClefAt(0x3FFF), &treble);
    EXPECT_EQ(fixture.GetMeasure(0, 1).GetClefAt(0x4000), &bass);
    EXPECT_EQ(fixture.GetMeasure(0, 3).GetStartClef(), &bass);

    // Without the bass clef the treble one reaches on to bar 3. When bar 0 goes with the treble
    // clef, old bar 3, now at index 2, has none.
    fixture.GetMeasure(0, 1).DeleteAllChunks();
    EXPECT_EQ(fixture.GetMeasure(0, 3).GetStartClef(), &treble);
    fixture.GetManager().RemoveBar(fixture.GetBar(0), true);
    EXPECT_EQ(fixture.GetMeasure(0, 2).GetStartClef(), nullptr);
}

TEST(Measure, AKeySignatureEndsWithTheLastMeasureThatHasIt)
{
    PartFixture fixture(1, 3);
    auto key = std::make_shared<CKeySignatureChunk>(101);
    // Watches the signature without keeping it alive. Bars 1 and 2 share it, so it outlives the
    // removal of the first and ends with the second.
    const std::weak_ptr<CKeySignatureChunk> alive = key;
    fixture.GetMeasure(0, 1).SetKeySignature(std::move(key));
    fixture.GetStaff(0).ChainKeySignatures();
    EXPECT_EQ(fixture.GetMeasure(0, 0).GetKeySignature(), nullptr);
    EXPECT_TRUE(fixture.GetMeasure(0, 1).BeginsKeySignature());
    EXPECT_FALSE(fixture.GetMeasure(0, 2).BeginsKeySignature());
    EXPECT_EQ(fixture.GetMeasure(0, 2).GetKeySignature(), alive.lock());

    fixture.GetManager().RemoveBar(fixture.GetBar(1), true);
    // Old bar 2 is at index 1 now and has become the one that begins the signature.
    EXPECT_TRUE(fixture.GetMeasure(0, 1).BeginsKeySignature());
    fixture.GetManager().RemoveBar(fixture.GetBar(1), true);
    EXPECT_TRUE(alive.expired());
}

TEST(Measure, LinesAreCountedFromTheBottom)
{
    PartFixture fixture;
    CMeasure& measure = fixture.GetMeasure(0, 0);
    struct Case
    {
        int count;
        int stored;
        int32_t bottomLine;
    };
    // The bottom line lies at 32768 + 5 - stored: one line gives 32772, six give 32767. Two
    // visible lines are stored as three, with the middle one hidden, hence 32770.
    for (const Case& c : {Case{1, 1, 32772}, {2, 3, 32770}, {5, 5, 32768}, {6, 6, 32767}}) {
        measure.SetStaffLineCount(c.count);
        EXPECT_EQ(measure.GetVisibleLineCount(), c.count);
        EXPECT_EQ(measure.GetLineCount(), c.stored);
        EXPECT_EQ(measure.GetBottomLinePosition(), c.bottomLine);
    }
    measure.SetStaffLineCount(2);
    EXPECT_TRUE(measure.IsLineHidden(1));
}

TEST(Measure, VerticalEventsAreFoundByPlaceAndByVoice)
{
    PartFixture fixture;
    CMeasure& measure = fixture.GetMeasure(0, 0);
    CVerticalEventChunk& grace = AddRests(measure, 0x3000, {0}, CVerticalEventChunk::Acciaccatura);
    // One event with a rest counts as the rest of the measure, even as a grace; with more events
    // there is none.
    EXPECT_EQ(measure.GetWholeMeasureRest(), grace.GetVoiceChunk(0));
    const CVerticalEventChunk& first = AddRests(measure, 0x3000, {0, 3});
    const CVerticalEventChunk& second = AddRests(measure, 0x5000, {3});
    EXPECT_EQ(measure.GetWholeMeasureRest(), nullptr);

    EXPECT_EQ(measure.GetNextMainEvent(nullptr), &first);
    EXPECT_EQ(measure.GetPrevMainEvent(&first), nullptr);
    // The grace and the main event share this place. Without a flag the earlier one is found, and
    // either flag leads to the main event.
    EXPECT_EQ(measure.FindVerticalEventAtPosition(0x3000, false, false), &grace);
    EXPECT_EQ(measure.FindVerticalEventAtPosition(0x3000, false, true), &first);
    EXPECT_EQ(measure.FindVerticalEventAtPosition(0x3000, true, false), &first);
    // The events at 0x3000 and 0x5000 are equally far away; the first one wins unless a direction
    // is given. Before 0x2000 there is nothing.
    EXPECT_EQ(measure.FindNearestVerticalEvent(0x4000, 0), &grace);
    EXPECT_EQ(measure.FindNearestVerticalEvent(0x4000, 1), &second);
    EXPECT_EQ(measure.FindNearestVerticalEvent(0x2000, -1), nullptr);

    EXPECT_EQ(measure.CountUsedVoices(), 2);
    EXPECT_EQ(measure.GetNextVoiceChunk(first.GetVoiceChunk(0), 0), nullptr);
    // The search can start from a chunk of another voice: from voice 3 back to voice 0.
    EXPECT_EQ(measure.GetPrevVoiceChunk(second.GetVoiceChunk(3), 0), first.GetVoiceChunk(0));
    std::vector<const CDurationChunk*> read;
    for (const CDurationChunk* chunk = nullptr; (chunk = measure.GetNextReadingChunk(chunk)) != nullptr;)
        read.push_back(chunk);
    // Reading goes from event to event, and within one from the lower voice number to the higher.
    EXPECT_EQ(read, (std::vector<const CDurationChunk*>{grace.GetVoiceChunk(0), first.GetVoiceChunk(0),
                                                        first.GetVoiceChunk(3), second.GetVoiceChunk(3)}));
}

TEST(Measure, ElementsThatComeInAPauseAreTimedAtItsEnd)
{
    PartFixture fixture;
    CMeasure& measure = fixture.GetMeasure(0, 0);
    {
        const CSystemManager::UpdatePause pause(fixture.GetManager());
        for (const int32_t position : {0x4000, 0x2000}) {
            auto event = std::make_unique<CVerticalEventChunk>(position);
            event->SetPosition(position);
            event->AttachDurationChunk(std::make_unique<CRestChunk>(position + 1), 0);
            measure.AddChunk(std::move(event));
        }
        // The later event was added first, so the order has been set right although the pause is
        // still on.
        EXPECT_EQ(measure.GetChunks().front()->GetId(), 0x2000); // Undo relies on the order at every moment.
        EXPECT_EQ(measure.GetContentLength(), 0);
    }
    // The end of the block ends the pause, and both rests are timed as quarters.
    EXPECT_EQ(measure.GetContentLength(), 2 * QuarterNote);
}

} // namespace vx
