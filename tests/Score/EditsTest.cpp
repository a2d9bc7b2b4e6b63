// Edits of a score, undone and redone: each time the score must be stored with the same bytes as before.

#include "Framework/IO/EnfOutStream.h"
#include "MIDI/MidiInstrumentList.h"
#include "Score/Chunks/Notes/StemChunk.h"
#include "Score/Chunks/Notes/VerticalEventChunk.h"
#include "Score/Chunks/Signs/BarlineChunk.h"
#include "Score/Chunks/Signs/ClefChunk.h"
#include "Score/Chunks/Signs/JumpChunk.h"
#include "Score/Chunks/Signs/KeySignatureChunk.h"
#include "Score/Chunks/Signs/TimeSignatureChunk.h"
#include "Score/Chunks/Spanners/BeamChunkData.h"
#include "Score/Chunks/Spanners/HairpinChunkData.h"
#include "Score/Chunks/Spanners/LongChunkEnd.h"
#include "Score/Measure.h"
#include "Score/Operations/EditTransaction.h"
#include "Score/Operations/UndoHistory.h"
#include "Score/Part.h"
#include "Score/Score.h"
#include "Score/ScoreDocument.h"
#include "Score/Staff.h"
#include "Score/System.h"
#include "Score/SystemManager.h"

#include <gtest/gtest.h>

#include <functional>

using namespace vx;

namespace {

using Bytes = std::vector<uint8_t>;

class EditsTest : public testing::Test
{
protected:
    /// Two parts. The first has two staves of six bars with clefs, keys, metres, an ending, a jump, and in each bar two
    /// beamed notes; beams and hairpins also lead from bar to bar.
    void SetUp() override
    {
        edit.BeginOperation(0);
        part = score.InsertPartWithUndo(edit, 0);
        score.InsertPartWithUndo(edit, 1)->name = "Größe";
        manager = &part->GetSystemManager();
        manager->InsertStaffWithUndo(edit, CStaff::Normal, 1);
        while (manager->GetSystemCount() < 6)
            manager->InsertSystemWithUndo(edit, manager->GetSystemCount(), false);
        Bar(0).SetTimeSignatureWithUndo(edit, 3, 4);
        Bar(3).SetTimeSignatureWithUndo(edit, 4, 4);
        for (int staff : {0, 1}) {
            CClefChunk::Insert(edit, Measure(staff, 0), 0, staff == 0 ? CClefChunk::Treble : CClefChunk::Bass);
            CClefChunk::Insert(edit, Measure(staff, 2), 0, CClefChunk::Alto);
            CClefChunk::Insert(edit, Measure(staff, 4), 100, CClefChunk::Tenor);
            for (int bar : {0, 2})
                CKeySignatureChunk::Insert(edit, Measure(staff, bar))
                    ->ChangeWithUndo(edit, bar + 1, CKeySignatureChunk::Flats, true);
            FillWithNotes(*manager->GetStaff(staff));
        }
        Bar(2).GetStartBarline()->SetEndingNumbersWithUndo(edit, 3);
        Bar(2).GetEndBarline()->SetEndingClosedWithUndo(edit, true);
        Bar(2).GetEndBarline()->AddJump(std::make_unique<CJumpChunk>(document.NextObjectId(), CJumpChunk::Segno));
        edit.EndOperation();
    }

    void FillWithNotes(CStaff& staff)
    {
        CStemChunk* last = nullptr;
        CLongChunkData* hairpin = nullptr;
        for (CMeasure* measure : staff.GetMeasures()) {
            for (int32_t position : {0, 16384}) {
                auto& event = static_cast<CVerticalEventChunk&>(AddChunk<CVerticalEventChunk>(*measure, position));
                auto& stem = static_cast<CStemChunk&>(
                    event.AttachDurationChunk(std::make_unique<CStemChunk>(document.NextObjectId()), 0));
                if (last != nullptr && last->GetBeam() == nullptr) {
                    auto& beam = static_cast<CBeamChunkData&>(
                        staff.AddLongChunkData(std::make_unique<CBeamChunkData>(document.NextObjectId())));
                    beam.AddStem(*last);
                    beam.AddStem(stem);
                }
                last = &stem;
            }
            if (hairpin != nullptr)
                AddMarker(*measure, *hairpin, 50, EndMarkerTag(tags::Hairpin));
            hairpin = &staff.AddLongChunkData(std::make_unique<CHairpinChunkData>(document.NextObjectId()));
            AddMarker(*measure, *hairpin, 100, StartMarkerTag(tags::Hairpin));
        }
    }

    template <class Chunk, class... Arguments>
    CMeasureChunk& AddChunk(CMeasure& measure, int32_t position, Arguments... arguments)
    {
        auto chunk = std::make_unique<Chunk>(document.NextObjectId(), arguments...);
        chunk->SetPosition(position);
        return measure.AddChunk(std::move(chunk));
    }

    void AddMarker(CMeasure& measure, CLongChunkData& spanner, int32_t position, RecordTag tag)
    {
        spanner.AttachMarker(static_cast<CLongChunkEnd&>(AddChunk<CLongChunkEnd>(measure, position, tag)));
    }

    CSystem& Bar(int index) { return *manager->GetSystem(index); }
    CMeasure& Measure(int staff, int bar) { return *Bar(bar).GetMeasure(staff); }

    Bytes Store()
    {
        CEnfOutStream stream;
        score.Write(stream);
        return stream.GetBytes();
    }

    CScoreDocument document;
    CScore& score = document.GetScore();
    CEditTransaction& edit = document.GetTransaction();
    CUndoHistory& history = document.GetHistory();
    CPart* part = nullptr;
    CSystemManager* manager = nullptr;
};

TEST_F(EditsTest, AreUndoneAndRedoneToTheLastByte)
{
    const std::vector<std::pair<const char*, std::function<void()>>> edits = {
        {"insert a bar", [&] { manager->InsertSystemWithUndo(edit, 3, true); }},
        {"delete a bar that begins a metre", [&] { Bar(4).DeleteWithUndo(edit); }},
        {"delete a bar that begins clefs and keys", [&] { Bar(2).DeleteWithUndo(edit); }},
        {"delete the first bar", [&] { Bar(0).DeleteWithUndo(edit); }},
        {"delete the last bar", [&] { Bar(manager->GetSystemCount() - 1).DeleteWithUndo(edit); }},
        {"insert a staff", [&] { part->InsertStaffWithUndo(edit, 1, CStaff::Normal, manager->GetStaff(0)); }},
        {"insert an ossia", [&] { part->InsertStaffWithUndo(edit, 0, CStaff::OssiaAbove, manager->GetStaff(0)); }},
        {"change a clef", [&] { Measure(2, 0).GetStartClef()->ChangeKindWithUndo(edit, CClefChunk::Alto); }},
        {"delete a clef", [&] { Measure(2, 0).GetStartClef()->DeleteWithUndo(edit); }},
        {"delete a key", [&] { Measure(1, 0).GetKeySignature()->DeleteWithUndo(edit); }},
        {"delete a metre", [&] { Bar(0).GetTimeSignature()->DeleteWithUndo(edit); }},
        {"move an element", [&] { Measure(1, 2).GetChunks().back()->MoveToMeasure(edit, Measure(1, 0), 16384); }},
        {"delete a hairpin", [&] { manager->GetStaff(1)->GetSpanners().back()->DeleteWithUndo(edit); }},
        {"empty a measure", [&] { Measure(1, 2).ClearWithUndo(edit, true); }},
        {"make a multi-rest", [&] { Bar(1).SetMultiRestWithUndo(edit, 7); }},
        {"delete a staff and its ossia", [&] { manager->GetStaff(1)->DeleteWithUndo(edit); }},
        {"delete a part", [&] { score.DeletePartWithUndo(*part, edit); }},
        {"take over another score's instruments and styles",
         [&] {
             CScoreDocument other;
             other.GetScore().instrumentTable.FindOrAdd({});
             other.GetScore().textStyles.styles.emplace_back().name = "Verse";
             const std::vector<int> instruments = score.MergeInstrumentTableWithUndo(edit, other.GetScore());
             const std::vector<int> styles = score.MergeTextStylesWithUndo(edit, other.GetScore());
             EXPECT_EQ(instruments.back(), score.instrumentTable.GetCount() - 1);
             EXPECT_EQ(score.textStyles.GetStyle(styles.back()).name, "Verse");
         }},
        {"change the tempo",
         [&] {
             score.SetDefaultTempoWithUndo(edit, {3, 1, 66});
         }},
    };

    std::vector<Bytes> states = {Store()};
    const size_t stepsBefore = history.UndoCount();
    for (const auto& [name, change] : edits) {
        edit.BeginOperation(0);
        change();
        edit.EndOperation();
        states.push_back(Store());
        EXPECT_NE(states.back(), states[states.size() - 2]) << name;
    }
    ASSERT_EQ(history.UndoCount(), stepsBefore + edits.size());

    for (int round = 0; round < 2; ++round) {
        for (size_t i = edits.size(); i-- > 0;) {
            history.Undo();
            ASSERT_EQ(Store(), states[i]) << "undo: " << edits[i].first;
        }
        for (size_t i = 0; i < edits.size() && round == 0; ++i) {
            history.Redo();
            ASSERT_EQ(Store(), states[i + 1]) << "redo: " << edits[i].first;
        }
    }
    while (history.Undo()) {
    }
    EXPECT_TRUE(score.GetParts().empty());
}

TEST_F(EditsTest, WhatWasInForceGoesOnAfterADeletedBar)
{
    edit.BeginOperation(0);
    Bar(2).DeleteWithUndo(edit);
    edit.EndOperation();
    EXPECT_EQ(Measure(0, 2).GetStartClef()->GetKind(), CClefChunk::Alto);
    EXPECT_EQ(Measure(0, 2).GetKeySignature()->GetCount(), 3);
    EXPECT_EQ(Bar(2).GetTimeSignature()->GetWrittenNumerator(), 4);
    EXPECT_EQ(Bar(1).GetEndBarline(), Bar(2).GetStartBarline());
}

TEST_F(EditsTest, InstrumentsComeAndGoWithTheirStaves)
{
    manager->GetStaff(1)->GetVoiceInstrument(2).SetVolume(90);
    const CMidiInstrumentList& instruments = document.GetInstrumentList();
    const size_t count = instruments.GetInstruments().size();
    edit.BeginOperation(0);
    manager->GetStaff(1)->DeleteWithUndo(edit);
    edit.EndOperation();
    EXPECT_EQ(instruments.GetInstruments().size(), count - 1);
    history.Undo();
    EXPECT_EQ(manager->GetStaff(1)->GetVoiceInstrument(2).GetVolume(), 90);
    history.Redo();
    history.Undo();
    EXPECT_EQ(instruments.GetInstruments().size(), count + CStaff::VoiceCount - 1); // a file has all voices
}

TEST_F(EditsTest, AStepIsNamedByItsOutermostLevelAndMergesADrag)
{
    CSystem& bar = Bar(1);
    const size_t before = history.UndoCount();
    edit.BeginOperation(44000);
    edit.BeginOperation(44115);
    for (int32_t width : {100, 90, 80})
        bar.ResizeWithUndo(edit, width);
    edit.EndOperation();
    edit.EndOperation();
    EXPECT_EQ(history.UndoCount(), before + 1);
    EXPECT_EQ(history.GetNames(false).front(), 44000u);
    EXPECT_EQ(history.GetCurrent()->GetCount(), 1u);
    history.Undo();
    EXPECT_EQ(bar.GetNominalWidth(), CSystem::DefaultWidth);

    // Another step takes the place of those that were undone.
    edit.BeginOperation(44001);
    bar.ResizeWithUndo(edit, 5);
    edit.EndOperation();
    EXPECT_FALSE(history.CanRedo());
}

TEST_F(EditsTest, CancellingTakesBackAllLevels)
{
    const Bytes before = Store();
    const size_t steps = history.UndoCount();
    edit.BeginOperation(0);
    edit.BeginOperation(0);
    Bar(1).DeleteWithUndo(edit);
    manager->GetStaff(1)->DeleteWithUndo(edit);
    edit.CancelOperation();
    EXPECT_EQ(Store(), before);
    EXPECT_EQ(history.UndoCount(), steps);
    EXPECT_FALSE(edit.IsStepOpen());
}

TEST_F(EditsTest, WithoutAStepChangesAreMadeButNotKept)
{
    const size_t steps = history.UndoCount();
    Bar(1).ResizeWithUndo(edit, 77);
    EXPECT_EQ(Bar(1).GetNominalWidth(), 77);
    EXPECT_EQ(history.UndoCount(), steps);
}

} // namespace
