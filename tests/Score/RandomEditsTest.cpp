// Steps of several random edits, undone and redone to the last byte. A long run: RANDOM_RUNS=5000 in the environment.

#include "Score/Chunks/Notes/ArpeggioChunk.h"
#include "Score/Chunks/Notes/NoteChunk.h"
#include "Score/Chunks/Notes/StemChunk.h"
#include "Score/Chunks/Notes/TabulatureNoteChunk.h"
#include "Score/Chunks/Notes/TabulatureStemChunk.h"
#include "Score/Chunks/Notes/VerticalEventChunk.h"
#include "Score/Chunks/Signs/ClefChunk.h"
#include "Score/Chunks/Signs/DynaSymbolChunk.h"
#include "Score/Chunks/Signs/KeySignatureChunk.h"
#include "Score/Chunks/Signs/TimeSignatureChunk.h"
#include "Score/Chunks/Spanners/LongChunk.h"
#include "Score/Chunks/Spanners/LongChunkEnd.h"
#include "Score/Chunks/Spanners/LongPedalChunkData.h"
#include "Score/Chunks/Spanners/LongTremoloChunkData.h"
#include "Score/Chunks/Spanners/TieChunkData.h"
#include "Score/Chunks/Spanners/TupletChunkData.h"
#include "Score/Edits/RepeatedMeasures.h"
#include "Score/Edits/ScoreClipboard.h"
#include "Score/Edits/UndoTexts.h"
#include "Score/Edits/VoiceChange.h"
#include "Score/UndoFixture.h"
#include "Score/WithFonts.h"

#include <optional>
#include <random>
#include <set>
#include <vector>

namespace vx {

namespace {

// Applies random edits to a score and checks that undo and redo restore its stored bytes exactly,
// and that what the score keeps ready (places of spanners, contents of measures) does not go
// stale. ListEdits builds a table of named edits, and MakeStep draws some of them and wraps them
// in one undo operation. Run stores the score after the steps and walks the history back and
// forth, while CheckPlacesOfSpanners compares kept values with freshly computed ones. The draws
// come from one generator, so a seed fixes the run. Both checks end by undoing their steps,
// because the next seed works on the same score.
class RandomEdits : public WithFonts, public UndoFixture, public testing::WithParamInterface<const char*>
{
protected:
    // A null parameter stands for the score that the fixture builds itself; any other is the name
    // of a listing to load.
    void SetUp() override
    {
        if (GetParam() == nullptr)
            UndoFixture::SetUp();
        else
            LoadListing(GetParam());
    }

    /// Leaves the score as it was.
    void Run(unsigned seed)
    {
        // Seeding alone would not make a run repeatable: the clipboard would still hold what an
        // earlier seed copied, and a paste would then insert something else.
        random.seed(seed);
        clipboard.Clear();
        const std::vector<EditCase> edits = ListEdits();
        // The later states are stored after a relayout, so the first one must be too. Otherwise
        // the last undo would be compared with a score in another condition.
        Part().Relayout();
        // The state at index 0 is the untouched score, and the state at i + 1 is the one after
        // story i. whatFollowed runs parallel to it.
        std::vector<Bytes> states = {Store()};
        std::vector<std::vector<int32_t>> whatFollowed = {ListWhatFollows()};
        std::vector<std::string> stories;
        for (int step = 0; step < StepCount; ++step) {
            // The undo count tells whether the step recorded anything. A step that recorded
            // nothing must have left the bytes alone, and it gets no entry in the three lists, so
            // their indices keep matching the undo history.
            const size_t stepsBefore = history.UndoCount();
            // Each story contains the ones before it, so a failure message names the whole chain
            // of recorded edits that led there.
            const std::string story = (stories.empty() ? "" : stories.back() + "| ") + MakeStep(edits);
            Part().Relayout(); // As the program does: a line begins with the note at whose head it stands.
            if (history.UndoCount() == stepsBefore) {
                ASSERT_TRUE(IsStoredAs(states.back())) << "changed without undo: " << story;
                continue;
            }
            states.push_back(Store());
            whatFollowed.push_back(ListWhatFollows());
            stories.push_back(story);
        }

        // Round 0 skips the redo loop and only undoes, as the score already stands in its last
        // state. Round 1 redoes everything and undoes it again, which also tests an undo that
        // follows a redo and leaves the score in its first state.
        for (int round = 0; round < 2; ++round) {
            for (size_t i = 0; i < stories.size() && round > 0; ++i) {
                history.Redo();
                Part().Relayout();
                // Redoing story i leads from state i to state i + 1. With three stories, the redo
                // at i = 0 must give states[1] and the one at i = 2 must give states[3].
                ASSERT_TRUE(history.GetFailureCount() == 0 && IsStoredAs(states[i + 1])) << "redo of " << stories[i];
                ASSERT_TRUE(ListWhatFollows() == whatFollowed[i + 1]) << "stale after redo of " << stories[i];
            }
            // The index is unsigned, so it is tested before it is lowered: three stories give 2,
            // 1, 0, and an empty list gives no pass at all.
            for (size_t i = stories.size(); i-- > 0;) {
                history.Undo();
                Part().Relayout();
                ASSERT_TRUE(history.GetFailureCount() == 0 && IsStoredAs(states[i])) << "undo of " << stories[i];
                // Equal bytes are not enough. This list is compared as well, to find values that
                // an undo left stale although the stored form is right.
                ASSERT_EQ(ListWhatFollows(), whatFollowed[i]) << "stale after undo of " << stories[i];
            }
        }
    }

    /// A new layout only touches the spanners of bars that got another size. The others must stand right already.
    void CheckPlacesOfSpanners(unsigned seed)
    {
        random.seed(seed);
        clipboard.Clear();
        const std::vector<EditCase> edits = ListEdits();
        // Steps without undo do not raise the count, so the clean-up below goes by the count at
        // the start and not by StepCount.
        const size_t stepsBefore = history.UndoCount();
        std::string story;
        for (int step = 0; step < StepCount; ++step) {
            // Both are taken before the step, to tell afterwards which ties were already skipping
            // and which objects are new.
            const std::set<int32_t> skipping = FindSkippingTies();
            const int32_t newest = document.lastObjectId;
            story += MakeStep(edits) + "| ";
            Part().Relayout();
            // This comes after the relayout on purpose: whatever the layout did not touch must
            // have been put right by the edit itself.
            ASSERT_NO_FATAL_FAILURE(ExpectSpannersInPlace()) << story;
            ASSERT_NO_FATAL_FAILURE(ExpectContentsRemembered()) << story;
            // An edit may create a tie that skips a note, but it must not turn a good one into
            // such a tie. If the newest id was 40, a skipping tie 41 is accepted, while tie 12 is
            // accepted only if it skipped before the step.
            for (const int32_t id : FindSkippingTies())
                ASSERT_TRUE(id > newest || skipping.count(id) != 0) << story << id;
        }
        // Brings the score back for the next seed. A failed assertion returns before this point,
        // which is why ForEachSeed must stop after a failure.
        while (history.UndoCount() > stepsBefore)
            history.Undo();
    }

private:
    static constexpr int StepCount = 4;

    /// Returns what it did.
    std::string MakeStep(const std::vector<EditCase>& edits)
    {
        // A step has one to six edits, since Below(6) gives 0 to 5 and 1 is added.
        constexpr int MostEditsInStep = 6;
        std::string story;
        // All edits up to EndOperation become one undo step, so Run can compare a single undo with
        // the state before the whole step.
        edit.BeginOperation(undo::Properties);
        std::optional<CSystemManager::UpdatePause> pause;
        // About one step in three runs with the updates paused. The flag must be set before the
        // first edit, because the copy and paste edits read it and then do nothing.
        isPaused = Below(3) == 0;
        if (isPaused) {
            pause.emplace(Manager());
            story += "pause; ";
        }
        for (int count = 1 + Below(MostEditsInStep); count > 0; --count) {
            const EditCase& chosen = edits[Below(edits.size())];
            // The name is noted even if the edit finds nothing to work on, so a story may list
            // edits that had no effect.
            story += std::string(chosen.name) + "; ";
            chosen.change();
        }
        // The pause ends before the operation does, so that anything its end sets off is still
        // recorded in the same undo step.
        pause.reset();
        edit.EndOperation();
        return story;
    }

    /// Asked in each step, a measure must notice whatever an edit does to what it remembers of its notes.
    void ExpectContentsRemembered()
    {
        // Puts the answers of a measure into one list, three flags and then one per voice, so that
        // two askings can be compared at once.
        const auto describe = [](const CMeasure& measure) {
            std::vector<bool> contents = {measure.HasNotesElsewhere(), measure.HasLyrics(), measure.HasFermatas()};
            for (int voice = 0; voice < CVerticalEventChunk::VoiceCount; ++voice)
                contents.push_back(measure.HasVoice(voice));
            return contents;
        };
        for (const auto& bar : Manager().GetSystems()) {
            for (const auto& measure : bar->GetMeasures()) {
                // The order matters: first the answers as the measure has them now, then
                // ContentsChanged, then the answers again. Asking here also makes the measure
                // remember them for the next step, where an edit that fails to report its change
                // would show up.
                const std::vector<bool> remembered = describe(*measure);
                measure->ContentsChanged();
                ASSERT_EQ(describe(*measure), remembered) << measure->GetId();
            }
        }
    }

    /// Ties that pass over a note or a rest of their voice. Who reads such a file may never strike their last note.
    std::set<int32_t> FindSkippingTies()
    {
        std::set<int32_t> found;
        for (const auto& staff : Manager().GetStaves()) {
            for (const auto& spanner : staff->GetSpanners()) {
                // The test of the tag makes the cast below valid, and an incomplete tie may lack a
                // note at one end.
                if (spanner->tag != tags::Tie || !spanner->IsComplete())
                    continue;
                const auto& tie = static_cast<const CTieChunkData&>(*spanner);
                const CDurationChunk &first = *tie.GetStartNote()->GetStem(), &last = *tie.GetEndNote()->GetStem();
                const CDurationChunk* next = FindVoiceNeighbour(first, first.GetVoice(), true);
                // Grace notes between the two ends do not count as passed over, so the search goes
                // on to the next element that is not one.
                while (next != nullptr && next->GetGraceKind() != 0)
                    next = FindVoiceNeighbour(*next, next->GetVoice(), true);
                // The comparison is strict, since in a good tie the next element is the last note
                // itself. With the last note at 4, a next element at 2 means that the tie skips
                // it, and one at 4 does not. Ties between two voices are left out.
                if (first.GetVoice() == last.GetVoice() && next != nullptr &&
                    next->GetVerticalEvent()->GetBarPositionKey() < last.GetVerticalEvent()->GetBarPositionKey())
                    found.insert(tie.GetId());
            }
        }
        return found;
    }

    // Computes the pieces and the covered notes of each spanner anew and expects no difference
    // from what was there.
    void ExpectSpannersInPlace()
    {
        // Takes four numbers per piece, so a piece too many or too few also makes the lists
        // differ.
        const auto findPlaces = [](const CLongChunkData& spanner) {
            std::vector<int32_t> places;
            for (const auto& piece : spanner.GetPieces()) {
                const CLongChunk::Extent& extent = piece->GetExtent();
                places.insert(places.end(), {extent.startX, extent.endX, extent.lengthBefore, extent.lengthAfter});
            }
            return places;
        };
        for (const auto& staff : Manager().GetStaves()) {
            for (const auto& spanner : staff->GetSpanners()) {
                // Only a spanner whose last piece stands in the measure of its last anchor is
                // checked.
                const CLongChunk* last = spanner->GetLastPiece();
                if (last == nullptr ||
                    last->GetMeasure() != CLongChunkData::MeasureOfAnchor(spanner->GetAnchors().back()))
                    continue; // It ends in a bar before its start.
                const std::vector<int32_t> places = findPlaces(*spanner);
                // This is a copy, as AssociateNotes may change the spanner's own list, and the
                // comparison would then be of the list with itself.
                const std::vector<CDurationChunk*> covered = spanner->GetCovered();
                spanner->LayoutPieces();
                spanner->AssociateNotes();
                ASSERT_EQ(findPlaces(*spanner), places) << spanner->GetId();
                ASSERT_EQ(spanner->GetCovered(), covered) << spanner->GetId();
            }
        }
    }

    // Gives 0 to count - 1. The count must not be zero, as that would divide by zero, so a caller
    // whose list may be empty has to test it first.
    int Below(size_t count) { return static_cast<int>(random() % count); }
    bool Coin() { return Below(2) == 0; }
    /// Few positions, so that elements often share one.
    int32_t AnyPosition() { return Below(4) * MeasureWidth / 4; }
    int32_t AnyNotePosition() { return NotePositionAt(Below(9)); }
    CSystem& AnyBar() { return Bar(Below(Manager().GetSystemCount())); }
    CStaff& AnyStaff() { return Staff(Below(Manager().GetStaffCount())); }
    CMeasure& AnyMeasure(const CStaff& staff) { return *staff.GetMeasure(Below(staff.GetMeasures().size())); }
    // Takes the staff from the caller so that both ends of a line lie on the same one. The ends
    // are drawn separately, so the second may well lie before the first or on it.
    MeasurePosition AnyPlace(const CStaff& staff) { return {&AnyMeasure(staff), AnyPosition()}; }
    CMeasure& AnyMeasure() { return AnyMeasure(AnyStaff()); }

    /// Makes an edit of one object of the class, if the part has any. It is often the one that was edited last.
    template <class Object>
    std::function<void()> OnAny(std::function<void(Object&)> change)
    {
        // The objects are collected when the edit runs and not when the table is built, because
        // earlier edits of the same step may have added or deleted some.
        return [this, change] {
            ScoreObjectList objects;
            Part().CollectInto(objects);
            std::vector<Object*> candidates;
            Object* last = nullptr;
            for (CScoreObject* object : objects) {
                // The cast also accepts derived classes, so an edit for a base class such as
                // CMeasureChunk draws from all kinds below it.
                if (auto* candidate = dynamic_cast<Object*>(object)) {
                    candidates.push_back(candidate);
                    // The last object is found by its id. One that was deleted meanwhile is simply
                    // not met in the list, where a kept pointer would dangle.
                    last = object->GetId() == lastId ? candidate : last;
                }
            }
            // Without this, Below would be called with zero.
            if (candidates.empty())
                return;
            Object& chosen = last != nullptr && Coin() ? *last : *candidates[Below(candidates.size())];
            // Noted before the change, which may delete the object.
            lastId = chosen.GetId();
            change(chosen);
        };
    }

    /// A measure or two of one staff.
    template <class Select>
    void Copy(Select select)
    {
        // Within a pause the clipboard keeps what it has, just as the paste edits leave it alone
        // then.
        if (isPaused)
            return;
        CMeasure& first = AnyMeasure();
        select(first);
        if (CMeasure* next = first.GetNextSystemMeasure(); next != nullptr && Coin())
            select(*next);
        // With any other count nothing is copied, and a later paste uses what an earlier copy
        // left.
        if (ScoreClipboard::CountSelectedParts(score) == 1)
            clipboard.CopySelection(Part(), true, true);
        // Done whether or not anything was copied, or the selection would leak into the next copy
        // and into later edits.
        Part().DeselectAll();
    }

    std::vector<EditCase> ListEdits()
    {
        // Both checks build the table at the start of a run, so an id from the previous seed
        // cannot influence the draws of this one.
        lastId = 0;
        // A function and not a value, so that the clef is drawn each time the edit runs.
        const auto anyClef = [this] { return Coin() ? CClefChunk::Bass : CClefChunk::Alto; };
        return {
            {"insert bar",
             [this] { Manager().InsertSystemWithUndo(edit, Below(Manager().GetSystemCount() + 1), Coin()); }},
            {"delete bar", [this] { AnyBar().DeleteWithUndo(edit); }},
            {"resize bar", [this] { AnyBar().ResizeWithUndo(edit, 5000 + Below(9000)); }},
            {"resize staff", [this] { AnyMeasure().SetParamWithUndo(edit, CMeasure::LineSpacing, 300 + Below(600)); }},
            {"multi-rest", [this] { AnyBar().SetMultiRestWithUndo(edit, Below(4)); }},
            {"make tablature", [this] { AnyStaff().ConvertToTablatureWithUndo(edit, 4 + Below(3), {}, Coin()); }},
            {"make percussion", [this] { AnyStaff().ConvertToPercussionWithUndo(edit); }},
            {"copy measures", [this] { Copy([](CMeasure& measure) { measure.SelectMeasure(); }); }},
            {"copy chords",
             [this] {
                 Copy([this](const CMeasure& measure) {
                     for (const CVerticalEventChunk* event : measure.CollectVerticalEvents()) {
                         for (CDurationChunk* chunk : event->CollectVoices()) {
                             // Each stem or rest is tossed for separately, so the selection can
                             // have gaps or be empty.
                             if (Coin())
                                 chunk->Select();
                         }
                     }
                 });
             }},
            {"paste",
             [this] {
                 if (!isPaused && clipboard.HasData()) // The user's clicks come one after the other.
                     clipboard.Paste(AnyMeasure(), AnyPosition(), edit, Coin());
             }},
            {"paste measures",
             [this] {
                 if (!isPaused && clipboard.HasData())
                     clipboard.PasteMeasures(AnyMeasure(), edit, Coin());
             }},
            {"move to voice",
             OnAny<CStemChunk>([this](auto& stem) { MoveToVoiceWithUndo(edit, stem, Below(VoicesOfStaff)); })},
            {"make ordinary staff", [this] { AnyStaff().ConvertFromTablatureWithUndo(edit); }},
            {"type fret", OnAny<CTabulatureNoteChunk>([this](auto& note) { note.TypeTabDigit(edit, Below(10)); })},
            {"set fret's key",
             OnAny<CTabulatureNoteChunk>([this](auto& note) { note.SetMidiKeyWithUndo(edit, 50 + Below(30)); })},
            {"fret's voice", OnAny<CTabulatureNoteChunk>([this](auto& note) { note.ChangeVoice(edit, Below(2)); })},
            {"add fret", OnAny<CTabulatureStemChunk>([this](auto& stem) { InsertTabNote(edit, stem, Below(6)); })},
            {"set metre", [this] { AnyBar().SetTimeSignatureWithUndo(edit, 2 + Below(3), 4); }},
            {"insert staff",
             [this] { Part().InsertStaffWithUndo(edit, Manager().GetStaffCount(), CStaff::Normal, &AnyStaff()); }},
            {"delete staff",
             [this] {
                 // An ossia may always go, but the last normal staff stays, because AnyStaff and
                 // the edits that use it need one to draw.
                 if (CStaff& staff = AnyStaff(); staff.IsOssia() || Manager().GetNormalStaffCount() > 1)
                     staff.DeleteWithUndo(edit);
             }},
            {"empty measure", [this] { AnyMeasure().ClearWithUndo(edit, Coin()); }},
            {"repeat measure",
             [this] {
                 // The first measure has none before it to repeat.
                 if (CMeasure& measure = AnyMeasure(); measure.GetIndex() > 0)
                     measure.MakeRepeatLastWithUndo(edit);
             }},
            {"write out repeat", [this] { WriteOutRepeats(edit, AnyBar()); }},
            {"insert clef", [this, anyClef] { CClefChunk::Insert(edit, AnyMeasure(), AnyPosition(), anyClef()); }},
            {"change clef",
             OnAny<CClefChunk>([this, anyClef](auto& clef) { clef.ChangeKindWithUndo(edit, anyClef()); })},
            {"set key",
             [this] {
                 CMeasure& measure = AnyMeasure();
                 // A measure without a key signature of its own first gets one, so that the change
                 // below applies to one that begins here.
                 if (!measure.BeginsKeySignature())
                     CKeySignatureChunk::Insert(edit, measure);
                 measure.GetKeySignature()->ChangeWithUndo(edit, Below(8), CKeySignatureChunk::Sharps, true);
             }},
            {"delete key", OnAny<CKeySignatureChunk>([this](auto& key) { key.DeleteWithUndo(edit); })},
            {"delete metre", OnAny<CTimeSignatureChunk>([this](auto& metre) { metre.DeleteWithUndo(edit); })},
            {"ending", OnAny<CBarlineChunk>([this](auto& line) { line.SetEndingNumbersWithUndo(edit, Below(4)); })},
            {"delete jump", OnAny<CJumpChunk>([this](auto& jump) { jump.DeleteWithUndo(edit); })},
            {"move", OnAny<CMeasureChunk>([this](auto& chunk) { chunk.SetPositionWithUndo(edit, AnyPosition()); })},
            {"move to other bar", OnAny<CMeasureChunk>([this](auto& chunk) {
                 // The new measure is drawn from the staff of the element, so this edit changes
                 // the bar but not the staff.
                 chunk.MoveToMeasure(edit, AnyMeasure(*chunk.GetStaff()), AnyPosition());
             })},
            {"height",
             OnAny<CMeasureChunk>([this](auto& chunk) { chunk.SetPitchWithUndo(edit, HeightAt(Below(20))); })},
            {"delete element", OnAny<CMeasureChunk>([this](auto& chunk) { chunk.DeleteWithUndo(edit); })},
            {"line",
             [this] {
                 // The draw below uses the length 4 of this list, so the two must be changed
                 // together.
                 constexpr RecordTag Lines[] = {tags::Hairpin, tags::Crescendo, tags::OctaveLine, tags::Accelerando};
                 CStaff& staff = AnyStaff();
                 CLongChunkData::CreateWithUndo(edit, Lines[Below(4)], 1, AnyPlace(staff), AnyPlace(staff));
             }},
            {"pedal line",
             [this] {
                 CStaff& staff = AnyStaff();
                 CLongPedalChunkData::CreateWithUndo(edit, CLongPedalChunkData::Ramp, AnyPlace(staff), AnyPlace(staff));
             }},
            {"pedal step", OnAny<CLongPedalChunkData>(
                               [this](auto& line) { line.InsertStepWithUndo(edit, AnyPlace(*line.GetStaff())); })},
            {"drag marker", OnAny<CLongChunkEnd>([this](auto& marker) {
                 // The four positions 0, 1/4, 1/2 and 3/4 of MeasureWidth become -1/2, 1/4, 1 and
                 // 7/4 of it, so the marker is also dragged out of its bar on either side. The
                 // first and last measures of the staff are passed along with it.
                 const auto& row = marker.GetStaff()->GetMeasures();
                 marker.MoveToPosition(edit, AnyPosition() * 3 - MeasureWidth / 2, *row.front(), *row.back());
             })},
            {"spanner's voice", OnAny<CLongChunkData>([this](auto& spanner) { spanner.ChangeVoice(edit, Below(2)); })},
            {"tremolo", OnAny<CStemChunk>([this](auto& stem) {
                 // Many stems have no candidate, and the edit then does nothing.
                 if (CStemChunk* partner = stem.FindTremoloPartnerCandidate())
                     CLongTremoloChunkData::CreateWithUndo(edit, stem, *partner);
             })},
            {"arpeggio", OnAny<CVerticalEventChunk>([this](auto& event) {
                 CArpeggioChunk* arpeggio = InsertArpeggio(edit, event, CArpeggioChunk::Plain);
                 const CMeasure* below = event.GetMeasure()->GetNextStaffMeasure();
                 CVerticalEventChunk* other = below == nullptr ? nullptr : below->GetNextVerticalEvent(nullptr);
                 // The arpeggio below is inserted only if that event has none yet, and only after
                 // the upper one exists to be connected with it.
                 if (arpeggio != nullptr && other != nullptr && other->GetArpeggio() == nullptr)
                     arpeggio->ConnectWithUndo(edit, *InsertArpeggio(edit, *other, CArpeggioChunk::Plain));
             })},
            {"delete arpeggio", OnAny<CArpeggioChunk>([this](auto& arpeggio) { arpeggio.DeleteWithUndo(edit); })},
            {"dynamic", [this] { InsertDynamic(edit, AnyMeasure(), 1 + Below(8), AnyPosition()); }},
            {"delete spanner", OnAny<CLongChunkData>([this](auto& spanner) { spanner.DeleteWithUndo(edit); })},
            {"split bar",
             [this] {
                 CSystem& bar = AnyBar();
                 // Splits at a quarter, a half or three quarters of the width, so never at an
                 // edge. Multiplying before dividing loses less to rounding.
                 bar.SplitWithUndo(edit, bar.GetWidth() * (1 + Below(3)) / 4);
             }},
            {"join bars", OnAny<CBarlineChunk>([this](auto& line) { line.RemoveAndMergeBars(edit, Coin()); })},
            {"insert note",
             [this] {
                 // The event comes first, as the stem is looked up or made in it, and the stem
                 // then carries the note.
                 CVerticalEventChunk& event = InsertVerticalEvent(edit, AnyMeasure(), AnyPosition());
                 InsertNote(edit, *GetOrInsertStem(edit, event, Below(2), duration::Eighth), AnyNotePosition());
             }},
            {"add head", OnAny<CStemChunk>([this](auto& stem) { InsertNote(edit, stem, AnyNotePosition()); })},
            {"move head", OnAny<CNoteChunk>([this](auto& note) { note.SetPositionWithUndo(edit, AnyNotePosition()); })},
            {"set pitch", OnAny<CNoteChunk>([this](auto& note) { note.SetMidiKeyWithUndo(edit, 60 + Below(12)); })},
            {"tie", OnAny<CNoteChunk>([this](auto& note) { note.TieToNextWithUndo(edit, false); })},
            {"delete head", OnAny<CNoteChunk>([this](auto& note) { note.DeleteWithUndo(edit); })},
            {"beam", OnAny<CStemChunk>([this](auto& stem) { stem.JoinBeamBoth(edit); })},
            {"flip stem", OnAny<CStemChunk>([this](auto& stem) { stem.FlipStem(edit); })},
            {"duration", OnAny<CDurationChunk>(
                             [this](auto& chunk) { chunk.SetDurationCodeWithUndo(edit, duration::Half + Below(4)); })},
            {"voice", OnAny<CDurationChunk>([this](auto& chunk) { chunk.ChangeVoice(edit, Below(4)); })},
            {"delete stem or rest", OnAny<CDurationChunk>([this](auto& chunk) { chunk.DeleteWithUndo(edit); })},
            {"slur",
             [this] {
                 CStaff& staff = AnyStaff();
                 CLongChunkData::CreateWithUndo(edit, tags::Slur, 0, AnyPlace(staff), AnyPlace(staff));
             }},
            {"tuplet",
             [this] {
                 CMeasure& measure = AnyMeasure();
                 // The margin of one on each side keeps the range open even if both draws are
                 // equal: 0 and 0 give -1 to 1, which still encloses an event at 0. A larger first
                 // draw gives a range whose start lies behind its end.
                 CreateTuplet(edit, {&measure, AnyPosition() - 1}, {&measure, AnyPosition() + 1}).FitToBeams(edit);
             }},
            {"fit trills and tuplets", [this] { AnyStaff().RefreshTrillsAndTuplets(edit); }},
            {"transpose",
             OnAny<CDurationChunk>([this](auto& chunk) { chunk.TransposeWithUndo(edit, Below(9) - 4, Below(3) - 1); })},
            {"split chord", OnAny<CStemChunk>([this](auto& stem) { stem.SplitChord(edit); })},
            {"begin beam", OnAny<CStemChunk>([this](auto& stem) { stem.JoinBeamNext(edit); })},
            {"end beam", OnAny<CStemChunk>([this](auto& stem) { stem.JoinBeamPrevious(edit); })},
            {"relink ties", OnAny<CStemChunk>([this](auto& stem) { stem.RelinkTies(edit); })},
            {"glissando", OnAny<CNoteChunk>([this](auto& note) { note.AddGlissando(edit); })},
            {"assign voices",
             OnAny<CVerticalEventChunk>([this](auto& event) { event.AssignVoices(edit, VoiceChoice::Anew); })},
            {"merge events", OnAny<CVerticalEventChunk>([this](auto& event) {
                 // The last event may have no successor to merge into.
                 if (CVerticalEventChunk* next = event.NextVerticalEvent(true, false))
                     event.MergeVoicesInto(edit, *next);
             })},
            {"lyric", OnAny<CVerticalEventChunk>([this](auto& event) {
                 event.SetLyricTextWithUndo(edit, Below(3), Coin() ? "la" : "", LyricSyllable::Hyphen);
             })},
            {"fermata", OnAny<CDurationChunk>([this](auto& chunk) { chunk.SetFermataWithUndo(edit, Below(3) - 1); })},
        };
    }

    std::mt19937 random;
    ScoreClipboard clipboard;
    // Set anew at the start of each step and read by the copy and paste edits.
    bool isPaused = false;
    // The id of the object that OnAny chose last, or 0 if it has not chosen one in this run.
    int32_t lastId = 0;
};

/// Calls the function with the seeds of a short run, or with those that the environment names.
template <class Function>
void ForEachSeed(Function run)
{
    constexpr int ShortRun = 60;
    // An unset variable reads as 0, so a plain run takes the seeds 0 to 59.
    const int first = qEnvironmentVariableIntValue("RANDOM_SEED");
    // Tested for being set, because an unset variable would read as 0 and no seed would run.
    const int count = qEnvironmentVariableIsSet("RANDOM_RUNS") ? qEnvironmentVariableIntValue("RANDOM_RUNS") : ShortRun;
    for (int seed = first; seed < first + count; ++seed) {
        // Names the seed in each failure message. After a failure at 17, RANDOM_SEED=17 with
        // RANDOM_RUNS=1 runs that seed alone.
        SCOPED_TRACE("RANDOM_SEED=" + std::to_string(seed));
        // A fatal assertion returns only from the function it stands in. This passes the stop on,
        // so that no further seed starts from a score left halfway through its edits.
        ASSERT_NO_FATAL_FAILURE(run(seed));
    }
}

// Runs for each of the three scores below, and a failing seed ends the test for that score only.
TEST_P(RandomEdits, AreUndoneAndRedoneToTheLastByte)
{
    ForEachSeed([&](unsigned seed) { Run(seed); });
}

TEST_P(RandomEdits, LeaveEachSpannerWhereItsBarsAre)
{
    ForEachSeed([&](unsigned seed) { CheckPlacesOfSpanners(seed); });
}

// The tests are named by index, as the names of the listings contain a dot, which GoogleTest does
// not allow there, and the first parameter is a null pointer.
INSTANTIATE_TEST_SUITE_P(Scores, RandomEdits, testing::Values(nullptr, "elements.txt", "links.txt"),
                         [](const auto& score) { return std::to_string(score.index); });

} // namespace

} // namespace vx
