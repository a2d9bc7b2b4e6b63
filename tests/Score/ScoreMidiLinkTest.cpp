/*
 * Checks which messages the score sends to an installed IScoreMidiLink while it is edited, undone
 * and extended. A Listener puts itself in place of the installed link for as long as it lives and
 * writes each message down as a short string. The tests make one change inside an edit operation,
 * compare the strings, undo the change and compare again. The documents, the edit transaction and
 * the history come from UndoFixture.
 */
#include "Score/ScoreMidiLink.h"

#include "Score/Chunks/Notes/VerticalEventChunk.h"
#include "Score/Chunks/Signs/ClefChunk.h"
#include "Score/Chunks/Signs/JumpChunk.h"
#include "Score/Chunks/Spanners/LongChunkData.h"
#include "Score/Edits/UndoTexts.h"
#include "Score/UndoFixture.h"

#include <gmock/gmock.h>

#include <set>

namespace vx {

namespace {

using testing::Contains;
using testing::ElementsAre;
using testing::IsEmpty;

std::string Name(const CMeasure& measure)
{
    return "measure " + std::to_string(measure.GetStaffIndex()) + "." + std::to_string(measure.GetIndex());
}

/// Writes down what it hears, and how many objects each added one holds at that moment.
class Listener : public IScoreMidiLink
{
public:
    // The link in force is remembered before this one takes its place, and the destructor puts it
    // back. So a Listener declared inside a loop hears just its own round.
    Listener() : former(GetInstalled()) { Install(this); }
    ~Listener() override { Install(former); }

    std::vector<std::string> added;
    std::vector<std::string> removed;
    std::set<std::string> changed;

private:
    // The count is taken while the message arrives. An object that is announced before it is
    // filled, or after it was emptied, therefore gives another number than the complete one.
    static std::string Count(CScoreObject& object)
    {
        ScoreObjectList contents;
        object.CollectInto(contents);
        return std::to_string(contents.size());
    }

    void PartAdded(CPart& part) override { added.push_back("part of " + Count(part)); }
    void BarAdded(CSystem& bar) override { added.push_back("bar of " + Count(bar)); }
    void StaffAdded(CStaff& staff) override { added.push_back("staff, first of " + Count(*staff.GetMeasure(0))); }
    void MeasureAdded(CMeasure& measure) override { added.push_back(Name(measure)); }
    void ChunkAdded(CMeasureChunk& chunk) override
    {
        if (chunk.tag == tags::VerticalEvent)
            added.push_back("event of " + Count(chunk));
    }
    void PartRemoving(CPart& part) override { removed.push_back("part of " + Count(part)); }
    void BarRemoving(CSystem& bar) override { removed.push_back("bar of " + Count(bar)); }
    void StaffRemoving(CStaff& staff) override { removed.push_back("staff, first of " + Count(*staff.GetMeasure(0))); }
    void MeasureRemoving(CMeasure& measure) override { removed.push_back(Name(measure)); }
    void ChunkRemoving(CMeasureChunk& chunk) override
    {
        if (chunk.tag == tags::VerticalEvent)
            removed.push_back("event of " + Count(chunk));
    }

    void TempoChanged(CScore&) override { changed.insert("tempo"); }
    void DrumTrackChanged(CScore&) override { changed.insert("drums"); }
    void BarChanged(CSystem& bar) override { changed.insert("bar " + std::to_string(bar.GetIndex())); }
    void StaffChanged(CStaff& staff) override { changed.insert("staff " + std::to_string(staff.GetIndex())); }
    void KeyChanged(CMeasure&) override { changed.insert("key"); }
    void MeasureChanged(CMeasure& measure) override { changed.insert(Name(measure)); }
    void InstrumentChanged(CMidiInstrument&) override { changed.insert("instrument"); }
    void PrepareSaving(CScore&) override { changed.insert("saving"); }

    IScoreMidiLink* const former;
};

using ScoreMidiLinkTest = UndoFixture;

// Removal and return must be told by one message each, and with equal counts: a bar that came back
// empty, or measure by measure, would make the two lists differ.
TEST_F(ScoreMidiLinkTest, AnUndoTellsOnceOfTheWholeObjectThatWasRemoved)
{
    const std::vector<EditCase> deletions = {
        {"event", [&] { Measure(0, 1).FindChunkByTag(tags::VerticalEvent)->DeleteWithUndo(edit); }},
        {"bar", [&] { Bar(1).DeleteWithUndo(edit); }},
        {"staff", [&] { Staff(1).DeleteWithUndo(edit); }},
        {"part", [&] { score.DeletePartWithUndo(Part(), edit); }},
    };
    for (const EditCase& deletion : deletions) {
        SCOPED_TRACE(deletion.name);
        Listener link;
        edit.BeginOperation(undo::DeleteSelection);
        deletion.change();
        edit.EndOperation();
        ASSERT_THAT(link.removed, ElementsAre(testing::StartsWith(deletion.name)));
        // What the deletion itself changed is forgotten here, so that the key check below concerns
        // the undo alone.
        link.changed.clear();
        history.Undo();
        EXPECT_EQ(link.added, link.removed);
        EXPECT_EQ(link.changed.count("key"), 0U);
    }
}

TEST_F(ScoreMidiLinkTest, NewBarsAndStavesAreToldWithTheirMeasures)
{
    Listener link;
    Manager().InsertSystemWithUndo(edit, 1, true);
    Manager().InsertStaffWithUndo(edit, CStaff::Normal, 0);
    // ElementsAre allows no third entry, so the new measures may not be announced one by one
    // beside their bar or staff.
    EXPECT_THAT(link.added, ElementsAre("bar of 1", "staff, first of 0"));
    EXPECT_THAT(link.removed, IsEmpty());
}

TEST_F(ScoreMidiLinkTest, ChangesNameTheirMeasureStaffOrBar)
{
    // Each row is undone before the next one begins, so both clef rows start from the same clef.
    // That clef stands in measure 1.2, yet 1.3 must be named too. The jump hangs on the end
    // barline of bar 2 and is told as a change of bar 3, which begins there.
    const std::vector<EditCase> edits = {
        {"measure 1.2", [&] { Measure(1, 2).GetStartClef()->ChangeKindWithUndo(edit, CClefChunk::Bass); }},
        {"measure 1.3", [&] { Measure(1, 2).GetStartClef()->ChangeKindWithUndo(edit, CClefChunk::Treble); }},
        {"measure 0.4", [&] { Measure(0, 4).FindChunkByTag(tags::VerticalEvent)->SetHiddenWithUndo(edit, true); }},
        {"measure 0.0", [&] { Staff(0).GetSpanners().front()->DeleteWithUndo(edit); }},
        {"staff 1", [&] { Staff(1).SetTemplateWithUndo(edit, 5); }},
        {"bar 1", [&] { Bar(1).GetEndBarline()->SetParamWithUndo(edit, CBarlineChunk::RepeatCountParam, 3); }},
        {"bar 3", [&] { Bar(2).GetEndBarline()->GetJumps().front()->DeleteWithUndo(edit); }},
    };
    for (const EditCase& row : edits) {
        Listener link;
        edit.BeginOperation(undo::Properties);
        row.change();
        edit.EndOperation();
        EXPECT_THAT(link.changed, Contains(row.name));
        link.changed.clear();
        history.Undo();
        EXPECT_THAT(link.changed, Contains(row.name)) << "at the undo";
    }
}

} // namespace

} // namespace vx
