/*
 * Builds or loads a score for tests and holds edits to the rule that undo and redo restore it
 * exactly. CheckInTurn runs the edits one by one and records two things after each: the bytes from
 * Store and the derived values from ListWhatFollows. It then undoes, redoes and once more undoes
 * them all, comparing both records at each step of the way. CheckEach does the same for every edit
 * by itself. The score must be set up before either is called, and both leave it as they found it
 * when nothing fails.
 */
#include "Score/UndoFixture.h"

#include "Framework/IO/EnfOutStream.h"
#include "Score/Chunks/Notes/NoteChunk.h"
#include "Score/Chunks/Notes/StemChunk.h"
#include "Score/Chunks/Notes/VerticalEventChunk.h"
#include "Score/Chunks/Signs/ClefChunk.h"
#include "Score/Chunks/Signs/KeySignatureChunk.h"
#include "Score/Chunks/Spanners/BeamChunkData.h"
#include "Score/Chunks/Spanners/HairpinChunkData.h"
#include "Score/Chunks/Spanners/LongChunk.h"
#include "Score/Chunks/Spanners/LongChunkEnd.h"
#include "Score/Edits/UndoTexts.h"
#include "Score/Files/EnfReadContext.h"
#include "Score/ScoreFiles.h"

#include <QStringList>
#include <QTemporaryDir>

namespace vx {

// Fills the score by means of undoable edits, with signs at the start and in the middle of bars.
// Bars up to index 4 are used, so barCount must be at least 5.
void UndoFixture::SetUp()
{
    const EditLevel level(edit, undo::InsertPart);
    score.InsertPartWithUndo(edit, 0);
    score.InsertPartWithUndo(edit, 1)->name = "Größe";
    Manager().InsertStaffWithUndo(edit, CStaff::Normal, 1);
    // Adds bars at the end until there are enough, and counts those that are there already.
    while (Manager().GetSystemCount() < barCount)
        Manager().InsertSystemWithUndo(edit, Manager().GetSystemCount(), false);
    Bar(0).SetTimeSignatureWithUndo(edit, 3, 4);
    Bar(3).SetTimeSignatureWithUndo(edit, 4, 4);
    for (int staff : {0, 1}) {
        CClefChunk::Insert(edit, Measure(staff, 0), 0, staff == 0 ? CClefChunk::Treble : CClefChunk::Bass);
        CClefChunk::Insert(edit, Measure(staff, 2), 0, CClefChunk::Alto);
        CClefChunk::Insert(edit, Measure(staff, 4), 100, CClefChunk::Tenor);
        // The number of flats follows from the bar: one in the first, three in the third.
        for (int bar : {0, 2})
            CKeySignatureChunk::Insert(edit, Measure(staff, bar))
                ->ChangeWithUndo(edit, bar + 1, CKeySignatureChunk::Flats, true);
        FillWithNotes(Staff(staff));
    }
    Bar(2).GetStartBarline()->SetEndingNumbersWithUndo(edit, 3);
    Bar(2).GetEndBarline()->SetEndingClosedWithUndo(edit, true);
    Bar(2).GetEndBarline()->AddJump(std::make_unique<CJumpChunk>(document.NextObjectId(), CJumpChunk::Segno));
}

// Gives each measure a beam of two eighths and joins neighbouring measures by hairpins. A hairpin
// starts at 100 in one measure and ends at 50 in the next, so n measures get n - 1 of them.
void UndoFixture::FillWithNotes(CStaff& staff)
{
    CLongChunkData* hairpin = nullptr;
    for (CMeasure* measure : staff.GetMeasures()) {
        auto beam = std::make_unique<CBeamChunkData>(document.NextObjectId());
        for (int32_t position : {0, MeasureWidth / 2}) {
            auto stem = std::make_unique<CStemChunk>(document.NextObjectId(), duration::Eighth);
            stem->AddNote(std::make_unique<CNoteChunk>(document.NextObjectId(), NotePositionAt(2)));
            // The stem is handed over to its event, and the beam gets what the event returns. The
            // local pointer is empty from here on.
            beam->AddStem(AddChunk<CVerticalEventChunk>(*measure, position).AttachDurationChunk(std::move(stem), 0));
        }
        staff.AddLongChunkData(std::move(beam));

        // The hairpin from the measure before has to be ended first, because the variable is
        // reused for the next one below.
        if (hairpin != nullptr)
            hairpin->AttachMarker(AddChunk<CLongChunkEnd>(*measure, 50, EndMarkerTag(tags::Hairpin)));
        // The last measure has no successor in which a hairpin could end, so none is started.
        if (measure->GetNextSystemMeasure() == nullptr)
            break;
        // The staff owns the hairpin. The plain pointer is kept just until the next round attaches
        // the end.
        hairpin = &staff.AddLongChunkData(
            std::make_unique<CHairpinChunkData>(document.NextObjectId(), CHairpinChunkData::Crescendo));
        hairpin->AttachMarker(AddChunk<CLongChunkEnd>(*measure, 100, StartMarkerTag(tags::Hairpin)));
    }
}

// Turns the listing into the bytes of a score file and reads them from memory, so the usual
// loading code is what fills the score.
void UndoFixture::LoadListing(const char* listing)
{
    const FileBytes bytes = ComposeScore(QString::fromUtf8(listing));
    CEnfOutStream file;
    file.WriteRaw(bytes.data(), bytes.size());
    auto context = std::make_shared<EnfReadContext>();
    // The context must know the document before anything is read through the stream.
    context->document = &document;
    CEnfInStream stream(file, context);
    ASSERT_EQ(score.Load(stream), ScoreLoadResult::Loaded);
}

UndoFixture::Bytes UndoFixture::Store()
{
    CEnfOutStream stream;
    score.Write(stream);
    return stream.GetBytes();
}

// Equal bytes end the matter at once. Otherwise both versions are written to files for the
// comparison tool, and the answer is false whatever the tool finds.
bool UndoFixture::IsStoredAs(const Bytes& wanted)
{
    const Bytes stored = Store();
    if (stored == wanted)
        return true;
    // The folder is deleted on return, so the files last just as long as the comparison.
    const QTemporaryDir folder;
    const QString wantedFile = folder.filePath(QStringLiteral("wanted.enf"));
    const QString storedFile = folder.filePath(QStringLiteral("stored.enf"));
    WriteBytes(wantedFile, wanted);
    WriteBytes(storedFile, stored);
    RunTool(QStringLiteral("enf.py"), {QStringLiteral("compare"), wantedFile, storedFile});
    return false;
}

// Lists ids along with lengths, times and error marks that follow from the music, so that stale
// values show up even where the stored bytes agree. The list is flat, without separators, and is
// meant only to be compared with another one from here.
std::vector<int32_t> UndoFixture::ListWhatFollows()
{
    std::vector<int32_t> values;
    const auto add = [&](std::initializer_list<int32_t> more) { values.insert(values.end(), more); };
    for (const auto& bar : Manager().GetSystems()) {
        add({bar->GetId(), bar->GetContentLength(), bar->GetBarNumber()});
        for (const auto& measure : bar->GetMeasures()) {
            add({measure->GetId(), measure->GetContentLength(), measure->HasDurationError() ? 1 : 0});
            for (const CLongChunk* piece : measure->GetPieces())
                add({piece->GetData().GetId()});
            for (const CVerticalEventChunk* event : measure->CollectVerticalEvents()) {
                add({event->GetId(), event->GetTime(), event->GetTimeShift()});
                for (const CDurationChunk* chunk : event->CollectVoices()) {
                    for (const CLongChunkData* spanner : chunk->GetSpanners())
                        add({spanner->GetId()});
                }
            }
        }
    }
    return values;
}

void UndoFixture::CheckEach(const std::vector<EditCase>& edits)
{
    // Stops at the first row with a fatal failure, since the score may then not be back in the
    // state that the next row expects.
    for (const EditCase& row : edits)
        ASSERT_NO_FATAL_FAILURE(CheckInTurn({row}));
}

void UndoFixture::CheckInTurn(const std::vector<EditCase>& edits)
{
    const auto checkResult = [](const EditCase& row) {
        SCOPED_TRACE(row.name);
        if (row.check)
            row.check();
    };

    // Entry i holds the state before edit i and entry i + 1 the state after it. Both lists thus
    // have one entry more than there are edits.
    std::vector<Bytes> states = {Store()};
    std::vector<std::vector<int32_t>> whatFollowed = {ListWhatFollows()};
    const size_t stepsBefore = history.UndoCount();
    for (const EditCase& row : edits) {
        // Makes one step of all that the change does, even if it consists of several undoable
        // calls.
        edit.BeginOperation(undo::Properties);
        row.change();
        edit.EndOperation();
        // The list has one entry at the first edit, so exactly one new step is expected then, two
        // at the second, and so on.
        ASSERT_EQ(history.UndoCount(), stepsBefore + states.size()) << "not one step: " << row.name;
        states.push_back(Store());
        whatFollowed.push_back(ListWhatFollows());
        EXPECT_TRUE(states.back() != states[states.size() - 2]) << "nothing changed: " << row.name;
        checkResult(row);
    }

    const auto undoAll = [&] {
        // Counts down without letting the unsigned index pass zero: three edits give 2, 1, 0.
        for (size_t i = edits.size(); i-- > 0;) {
            history.Undo();
            ASSERT_EQ(history.GetFailureCount(), 0U) << "undo failed: " << edits[i].name;
            ASSERT_TRUE(IsStoredAs(states[i])) << "other bytes after undo: " << edits[i].name;
            ASSERT_TRUE(ListWhatFollows() == whatFollowed[i]) << "stale after undo: " << edits[i].name;
        }
    };
    ASSERT_NO_FATAL_FAILURE(undoAll());
    for (size_t i = 0; i < edits.size(); ++i) {
        history.Redo();
        ASSERT_EQ(history.GetFailureCount(), 0U) << "redo failed: " << edits[i].name;
        ASSERT_TRUE(IsStoredAs(states[i + 1])) << "other bytes after redo: " << edits[i].name;
        ASSERT_TRUE(ListWhatFollows() == whatFollowed[i + 1]) << "stale after redo: " << edits[i].name;
        // The check runs a second time here, so it must look at the score afresh and not change
        // it.
        checkResult(edits[i]);
    }
    // Undoes the redone steps as well, which leaves the score ready for the next call.
    undoAll();
}

} // namespace vx
