/*
 * Transposes small scores by key, pitch or clef and compares sound, spelling, layout and undo with
 * what was worked out beforehand. Many tests read the pitches with the expected shift before the
 * change, run the stages of a TransposeJob, compare, and then undo or cancel so that the next
 * round starts from the same score. Others run the command itself and answer its dialog through
 * replies, a list of handlers that must be filled before the command starts. The spelling tests
 * need no score and feed tables to the pitch and chord functions.
 */
#include "Framework/Controls/StatusBarMac.h"
#include "Framework/Core/TextConversions.h"
#include "MIDI/Events/MidiNote.h"
#include "MIDI/Midi.h"
#include "MIDI/MidiTrack.h"
#include "Score/Chunks/Notes/ArpeggioChunk.h"
#include "Score/Chunks/Notes/StemArticulations.h"
#include "Score/Chunks/Notes/TabulatureNoteChunk.h"
#include "Score/Chunks/Signs/ClefKinds.h"
#include "Score/Chunks/Signs/GuitarChordChunk.h"
#include "Score/Chunks/Signs/KeySignatureChunk.h"
#include "Score/Chunks/Signs/TextChunk.h"
#include "Score/Chunks/Spanners/LongChunk.h"
#include "Score/Chunks/Spanners/TrillChunkData.h"
#include "Score/ShortScore.h"
#include "Score/Transposition/TransposeJob.h"
#include "UI/EditingTest.h"
#include "UI/ScoreView/Editing/ScoreJobs.h"

#include <QComboBox>
#include <QLabel>
#include <QScrollBar>
#include <QSpinBox>

#include <chrono>
#include <future>
#include <set>

namespace vx {

namespace {

// Gives each test known notes in staff 1, the lower one, and the means to read and move them. Bars
// and notes are counted from 0, and many tests rely on this very content, so another score in
// SetUp would change indices and expected numbers throughout.
class TransposeTest : public EditingTest
{
protected:
    /// In the lower staff: accidentals that come and go, a second voice, and a tie over a barline to a bar in which the
    /// same step follows.
    void SetUp() override
    {
        // Comes first, since Edit and Bars are used right after it. In the text, 4:48+52+58 is a
        // quarter chord of three keys, ~ a tie to the next note, & the start of the second voice
        // and | a barline. So bar 1 begins with the 54 tied from bar 0, and bar 3 with the 50 tied
        // from bar 2.
        EditingTest::SetUp();
        WriteShortScore(Edit(), Bars(), 1,
                        "4:48 4:49 4:48+52+58 4:54~ & 2:41 2:42 | 4:54 4:53 4:54 4:47 | 2:51 2:50~ | 2:50 2:56");
        ShowScore();
    }

    std::vector<CNoteChunk*> Notes(int fromBar = 0, int toBar = 5) const
    {
        // Goes by bar, event, stem and note, with both ends of the range included. Two lists can
        // be compared index by index as long as no note is added or removed between them.
        std::vector<CNoteChunk*> notes;
        for (int bar = fromBar; bar <= toBar; ++bar)
            for (const CVerticalEventChunk* event : Measure(1, bar).CollectVerticalEvents())
                for (const CStemChunk* stem : event->CollectStems())
                    for (const auto& note : stem->GetNotes())
                        notes.push_back(note.get());
        return notes;
    }
    // The shift is added to what is read, not to the score: Pitches(2) before a move of two
    // semitones has to equal Pitches() after it.
    std::vector<int> Pitches(int shift = 0) const
    {
        std::vector<int> pitches;
        for (const CNoteChunk* note : Notes())
            pitches.push_back(note->GetMidiKey() + shift);
        return pitches;
    }
    /// The times and keys that the lower staff plays.
    std::multiset<std::pair<int, int>> Played(int shift = 0) const
    {
        // A multiset makes the order of tracks and events irrelevant but still counts two equal
        // notes as two. Check compares it after EndOperation, whereas it compares the pitches
        // while the step is still open.
        std::multiset<std::pair<int, int>> played;
        for (const CMidiTrack* track : ActiveDocument()->GetMidi().CollectTracks()) {
            for (const CMidiTrackEvent* event : track->CollectEvents()) {
                const auto* note = dynamic_cast<const CMidiNote*>(event);
                if (note != nullptr && note->GetInstrument()->GetStaff() == Bars().GetStaff(1))
                    played.emplace(note->GetAbsoluteTime(), note->GetPitch() + shift);
            }
        }
        return played;
    }
    int KeyOf(int bar) const
    {
        // A bar without a key signature counts as 0, C major. Flats are negative, sharps positive.
        return Measure(1, bar).GetKeySignature() ? Measure(1, bar).GetKeySignature()->GetKeyValue() : 0;
    }

    /// The step stays open, so that the caller can take it back.
    bool Transpose(const TransposeOptions& options, int fromBar = 0, int toBar = 5) const
    {
        std::vector<CMeasure*> measures;
        for (int bar = fromBar; bar <= toBar; ++bar)
            measures.push_back(&Measure(1, bar));
        // The caller must follow with EndOperation or CancelOperation, also when the result is
        // false because the job has failed. The stages run one after the other on the calling
        // thread, without the progress window of RunJob.
        Edit().BeginOperation(undo::Transpose);
        TransposeJob job(Edit(), measures, options);
        for (const auto& stage : job.GetStages())
            stage();
        return !job.HasFailed();
    }

    // Transposes the lower staff once for each spelling strategy and takes it back, so that the
    // caller finds the score as it was and can go on with other options. The options come by value
    // because the strategy is overwritten.
    void Check(TransposeOptions options, int semitones) const
    {
        for (const auto strategy : {SpellingStrategy::KeepLineSpace, SpellingStrategy::LinkAccidentals}) {
            // Both expectations are read before the change. The strategies may spell a note
            // differently, but they may not make it sound different.
            const std::vector<int> wanted = Pitches(semitones);
            const auto heard = Played(semitones);
            options.strategy = strategy;
            EXPECT_TRUE(Transpose(options));
            EXPECT_EQ(Pitches(), wanted);
            for (const CNoteChunk* note : Notes()) {
                // Passing the note itself asks what would hold on its step without it: a written
                // sharp is needless where a sharp holds already. A note without an accidental
                // yields no value, which differs from any number, and so passes.
                const std::optional<int> written = CNoteChunk::AlterationOf(note->GetAccidental());
                EXPECT_NE(written, note->GetVerticalEvent()->GetAlterationAt(note->GetPosition(), note)) << "needless";
            }
            // A transposition that changes nothing may add no step. Undoing without comparing the
            // counts would then take back an earlier edit.
            const size_t steps = History().UndoCount();
            Edit().EndOperation();
            // Two empty sets would be equal too, so silence must not pass.
            EXPECT_TRUE(!heard.empty() && Played() == heard);
            if (History().UndoCount() > steps)
                History().Undo();
        }
    }
};

TEST_F(TransposeTest, NewAccidentalsAndHighNotesGetRoom)
{
    // The gap between the staves is kept in two parts, below the upper staff and above the lower
    // one, and either may grow.
    const auto distance = [&] {
        return Measure(0, 0).GetParam(CMeasure::SpaceBelow) + Measure(1, 0).GetParam(CMeasure::SpaceAbove);
    };
    // Starts each bar from a known gap of 500 + 500, so that further room comes from the
    // transposition.
    for (int bar = 0; bar <= 5; ++bar) {
        Measure(0, bar).SetParam(CMeasure::SpaceBelow, 500);
        Measure(1, bar).SetParam(CMeasure::SpaceAbove, 500);
    }
    TransposeOptions options;
    options.changeKind = TransposeOptions::Pitch;
    options.semitones = 11;
    ASSERT_TRUE(Transpose(options));
    EXPECT_GT(distance(), 5 * Measure(1, 0).GetParam(CMeasure::LineSpacing));
    for (int bar = 0; bar <= 3; ++bar) {
        const int32_t head = HeadWidth(Measure(1, bar).GetRowLineSpacing(), false);
        int32_t taken = 0;
        for (const CVerticalEventChunk* event : Measure(1, bar).CollectVerticalEvents()) {
            // What stands left of a head is given in parts of a head, HeadQuarters to the whole:
            // half of HeadQuarters reaches half a head to the left. That edge may not lie before
            // the end of the previous head; the first event of a bar is held against 0.
            EXPECT_GE(event->GetLinearX() - head * event->GetLeftExtra() / HeadQuarters, taken) << bar;
            taken = event->GetLinearX() + head;
        }
    }
    Edit().EndOperation();
}

TEST_F(TransposeTest, TheClefAndTheKeyThatComeBackGetRoom)
{
    // Bar 2 is the first one behind the range 0 to 1. The old clef or key has to be shown again
    // there, which pushes its first note to the right: after four sharps, C major comes back with
    // four naturals.
    CMeasure& behind = Measure(1, 2);
    const auto firstNote = [&] { return behind.CollectVerticalEvents().front(); };
    firstNote()->SetPosition(0); // as near to the barline as in tight print
    for (const auto kind : {TransposeOptions::Clef, TransposeOptions::Key}) {
        TransposeOptions options;
        options.changeKind = kind;
        options.clef = CClefChunk::Alto;
        options.keyChange = 4;
        const int32_t before = firstNote()->GetLinearX();
        ASSERT_TRUE(Transpose(options, 0, 1));
        const int32_t width = 2 * HeadWidth(behind.GetRowLineSpacing(), false); // of a clef, and of four naturals
        EXPECT_GE(firstNote()->GetLinearX(), before + width) << kind;
        // The step is closed before it is undone, which puts the note back in its tight place for
        // the next kind.
        Edit().EndOperation();
        History().Undo();
    }
}

TEST_F(TransposeTest, EveryKindGivesTheRightSoundWithoutNeedlessAccidentals)
{
    // Kept for the last check: after all the rounds of change and undo, the stored document has to
    // be the same.
    const std::vector<uint8_t> before = Stored();
    TransposeOptions options;
    // Each further sharp adds a fifth, 7 semitones, taken modulo 12: key 2 gives 14 - 12 = 2, and
    // key -3 gives -21 + 24 = 3.
    const int upward[] = {11, 6, 1, 8, 3, 10, 5, 0, 7, 2, 9, 4, 11, 6, 1}; // from C to the tonics of C flat to C sharp
    for (int key = -7; key <= 7; ++key) {
        SCOPED_TRACE(key);
        const int up = upward[key + 7];
        options.keyChange = key;
        // Keys -7, 0 and 7 are C flat, C and C sharp, whose tonics share a letter. They lie at -1,
        // 0 and 1 from C, so moving up takes an octave more: 11, 12 and 13 semitones.
        const bool sameLetter = key % 7 == 0;
        const int within = key == -7 ? -1 : up;
        // The nearer way is at most 6 semitones: G at 7 goes down by 5. At exactly 6 the signs
        // decide, so G flat goes down and F sharp goes up.
        const int closest = up > 6 || key == -6 ? up - 12 : up;
        for (const auto& [direction, semitones] : {std::pair(MoveNotes::Not, 0),
                                                   {MoveNotes::Up, sameLetter ? within + 12 : up},
                                                   {MoveNotes::Down, within - 12},
                                                   {MoveNotes::Closest, closest}}) {
            options.moveNotes = direction;
            Check(options, semitones);
        }
    }
    // The loop above leaves keyChange at 7, and the next one leaves semitones at 13. Neither may
    // have an effect under another kind, and the expected shifts check that along the way.
    options.changeKind = TransposeOptions::Pitch;
    for (options.semitones = -12; options.semitones <= 12; ++options.semitones)
        Check(options, options.semitones);
    options.changeKind = TransposeOptions::Clef;
    const size_t steps = History().UndoCount();
    TransposeOptions from = options;
    // Covers the pairs of clefs: the outer loop puts the first clef into the score, the inner one
    // changes from there to each second clef and takes that back.
    for (const ClefKind& first : ClefKinds) {
        if (!first.HasPitches())
            continue;
        SCOPED_TRACE(first.kind);
        from.clef = first.kind;
        EXPECT_TRUE(Transpose(from));
        Edit().EndOperation();
        for (const ClefKind& second : ClefKinds) {
            if (!second.HasPitches())
                continue;
            options.clef = second.kind;
            // Spreads the octaves from -2 to 2 over the clefs: kind 4 gives 2, kind 7 gives 0.
            options.octaves = options.clef % 5 - 2;
            Check(options, 12 * options.octaves);
        }
        // The first clef may be the one that is there already, and then no step was added.
        if (History().UndoCount() > steps)
            History().Undo();
    }
    EXPECT_EQ(Differences(AsFile(before), AsFile(Stored())), "");
}

TEST_F(TransposeTest, ATiedNoteThatGoesOnUnderItsOtherNameStaysTied)
{
    CNoteChunk& flat = *Notes(1, 1).front(); // F sharp until now
    // One step higher and flat: G flat sounds 54 like the F sharp it is tied to, so the tie has to
    // hold. Two semitones down, F sharp becomes E, and G flat taken alone would become F flat. As
    // the tie makes them one note, the second half must take the step of the first and needs no
    // accidental.
    flat.SetPositionWithUndo(Edit(), flat.GetPosition() + 1, true);
    flat.SetAccidentalWithUndo(Edit(), CNoteChunk::Flat);
    ASSERT_NE(flat.GetPrevTiedNote(), nullptr);
    const auto heard = Played(-2);
    TransposeOptions options;
    options.changeKind = TransposeOptions::Pitch;
    options.semitones = -2;
    EXPECT_TRUE(Transpose(options));
    Edit().EndOperation();
    EXPECT_EQ(Played(), heard);
    EXPECT_EQ(flat.GetPosition(), flat.GetPrevTiedNote()->GetPosition());
    EXPECT_EQ(flat.GetAccidental(), CNoteChunk::NoAccidental);
}

TEST_F(TransposeTest, MusicInSeveralKeysMovesAsOne)
{
    // The bars now stand in C, E flat, A and D major. The change is added to each bar's own key,
    // yet the interval is one for the whole range. A sum may pass seven signs: -3 - 5 = -8 is no
    // usual key but sounds like four sharps, and 3 + 5 = 8 like four flats. The pitches must come
    // out right all the same.
    for (const auto& [bar, key] : {std::pair(1, -3), {2, 3}, {3, 2}})
        Measure(1, bar).SetKeySignatureWithUndo(Edit(), key, false);
    TransposeOptions options;
    for (const auto& [keyChange, direction, semitones] : {std::tuple(-5, MoveNotes::Up, 1),
                                                          {5, MoveNotes::Down, -1},
                                                          {6, MoveNotes::Closest, 6},
                                                          {-3, MoveNotes::Up, 3}}) {
        SCOPED_TRACE(keyChange);
        options.keyChange = keyChange;
        options.moveNotes = direction;
        Check(options, semitones);
    }
}

TEST_F(TransposeTest, AnInstrumentThatTransposesOtherwiseGetsTheKeyWithFewerSigns)
{
    constexpr int Singer = 0, Saxophone = 1, ToE = 3; // from G; the saxophone reads E, and would have to read C sharp
    Bars().GetStaff(Saxophone)->GetVoiceInstrument(0).SetTranspose(-9);
    Measure(Singer, 0).SetKeySignatureWithUndo(Edit(), 1, false);
    Measure(Saxophone, 0).SetKeySignatureWithUndo(Edit(), 4, false);
    TransposeOptions options;
    options.keyChange = ToE;
    for (const bool isAlone : {false, true}) {
        // From G to E the nearer way is three semitones down. C sharp and D flat major sound
        // alike, so the pitches are the same whichever of them the saxophone reads.
        const std::vector<int> wanted = Pitches(-3);
        std::vector<CMeasure*> measures;
        for (int bar = 0; bar < Bars().GetSystemCount(); ++bar) {
            // With the singer in the range, his key is the chosen one: 1 + 3 = 4. The saxophone
            // would get 4 + 3 = 7 sharps and takes 7 - 12 = -5 instead. Alone, it is itself the
            // chosen part and gets the 7.
            if (!isAlone)
                measures.push_back(&Measure(Singer, bar));
            measures.push_back(&Measure(Saxophone, bar));
        }
        {
            // The level ends with this block, so that the step is closed before Undo is called.
            const EditLevel step(Edit(), undo::Transpose);
            TransposeJob job(Edit(), measures, options);
            for (const auto& stage : job.GetStages())
                stage();
        }
        EXPECT_EQ(KeyOf(0), isAlone ? 7 : -5) << "his own key is as the user has chosen it";
        EXPECT_EQ(Pitches(), wanted);
        History().Undo();
    }
}

TEST_F(TransposeTest, AccidentalsInParenthesesSayTheSameOfTheNewNotes)
{
    using Note = CNoteChunk;
    const std::vector<Note*> notes = Notes(1, 1); // F sharp by a tie, F, F sharp and B
    // An accidental is a sign with flags or'ed to it. The sign has to follow the new note, while
    // Editorial and InParentheses stay as they are. The B becomes a B flat here.
    notes[2]->SetAccidentalWithUndo(Edit(), Note::Sharp | Note::Editorial);
    notes[3]->SetAccidentalWithUndo(Edit(), Note::Flat | Note::InParentheses);
    // In D major, F sharp goes to G sharp and B flat to C natural. In F major, F goes to B flat,
    // so F sharp goes to B natural, and B flat goes to E flat.
    const struct
    {
        int keyChange;
        int editorial;
        int suggested;
    } cases[] = {
        {0, Note::Sharp, Note::Flat},    // only another clef
        {2, Note::Sharp, Note::Natural}, // G sharp and C sharp
        {-1, Note::Natural, Note::Flat}, // B and E
    };
    for (const auto& each : cases) {
        SCOPED_TRACE(each.keyChange);
        TransposeOptions options;
        options.keyChange = each.keyChange;
        options.changeKind = each.keyChange == 0 ? TransposeOptions::Clef : TransposeOptions::Key;
        options.clef = CClefChunk::Alto;
        Transpose(options);
        EXPECT_EQ(notes[2]->GetAccidental(), each.editorial | Note::Editorial);
        EXPECT_EQ(notes[3]->GetAccidental(), each.suggested | Note::InParentheses);
        // Cancelling brings the old accidentals back, so the same notes serve for the next case.
        Edit().CancelOperation();
    }
}

TEST_F(TransposeTest, AnAccidentalThatOnlyRemindsStillDoes)
{
    CNoteChunk& last = *Notes(1, 1)[3]; // B, which is natural in C major anyway
    last.SetAccidentalWithUndo(Edit(), CNoteChunk::Natural);
    // B goes to C sharp in D major and to E natural in F major, which the key says by itself each
    // time. The sign has to be written nevertheless, though the test in Check would call it
    // needless.
    for (const auto& [keyChange, wanted] :
         {std::pair(0, CNoteChunk::Natural), {2, CNoteChunk::Sharp}, {-1, CNoteChunk::Natural}}) {
        TransposeOptions options;
        options.keyChange = keyChange;
        options.changeKind = keyChange == 0 ? TransposeOptions::Clef : TransposeOptions::Key;
        options.clef = CClefChunk::Alto;
        Transpose(options);
        EXPECT_EQ(last.GetAccidental(), wanted) << keyChange;
        Edit().CancelOperation();
    }
}

TEST_F(TransposeTest, WhatLiesOutsideTheRangeKeepsItsSound)
{
    TransposeOptions options;
    options.keyChange = 2;
    // A tied note goes by where its tie begins. The 54 at the start of bar 1 stays, because its
    // tie comes from bar 0 outside the range, and the 50 at the start of bar 3 becomes 52 along
    // with bar 2. The 89 characters compared are just these four bars.
    Transpose(options, 1, 2);
    EXPECT_EQ(ListShortScore(Bars(), 1).substr(0, 89),
              "4:48 4:49 4:48+52+58 4:54~ & 2:41 2:42 | 4:54 4:55 4:56 4:49 | 2:53 2:52~ | 2:52 2:56 |  ");
    // Bar 3 returns to the old key. Bar 2 has the new one from bar 1 and may not begin a signature
    // of its own.
    EXPECT_THAT((std::array{KeyOf(0), KeyOf(1), KeyOf(2), KeyOf(3)}), testing::ElementsAre(0, 2, 2, 0));
    EXPECT_FALSE(Measure(1, 2).BeginsKeySignature());
    Edit().CancelOperation();

    const std::vector<int> pitches = Pitches();
    // A clef moves no pitch. As with the key, bar 1 brings the change, bar 2 inherits it without a
    // sign at its start, and bar 3 goes back to the bass clef.
    options.changeKind = TransposeOptions::Clef;
    options.clef = CClefChunk::Tenor;
    Transpose(options, 1, 2);
    EXPECT_EQ(Pitches(), pitches);
    EXPECT_TRUE(Measure(1, 2).GetStartClef()->GetKind() == CClefChunk::Tenor && !Measure(1, 2).FindClefAtStart());
    EXPECT_EQ(Measure(1, 3).GetStartClef()->GetKind(), CClefChunk::Bass);
    Edit().CancelOperation();

    options.changeKind = TransposeOptions::Pitch;
    options.semitones = 8; // the second voice takes the steps of the first, with accidentals
    // Voices count from 0, so 41 and 42 of the second voice become 49 and 50 while the first voice
    // keeps its keys.
    options.voice = 1;
    Transpose(options, 0, 0);
    EXPECT_THAT(ListShortScore(Bars(), 1), testing::StartsWith("4:48 4:49 4:48+52+58 4:54~ & 2:49 2:50 | 4:54 4:53"));
    Edit().CancelOperation();

    // Puts the last note so low that it cannot go down another octave. The job must report the
    // failure and leave this note where it is.
    Notes().back()->SetPositionWithUndo(Edit(), NotePositionAt(-22));
    options.semitones = -12;
    options.voice = TransposeOptions::AllVoices;
    EXPECT_FALSE(Transpose(options));
    EXPECT_EQ(Notes().back()->GetPosition(), NotePositionAt(-22));
    Edit().CancelOperation();
}

TEST_F(TransposeTest, TwoVoicesOnOneStepKeepTheirOwnAccidentals)
{
    WriteShortScore(Edit(), Bars(), 0, "1:65 & 1:67");
    const std::vector<CStemChunk*> voices = Event(0, 0, 0).CollectStems();
    CNoteChunk& natural = *voices[0]->GetNote(0);
    CNoteChunk& sharp = *voices[1]->GetNote(0);
    // Puts the second voice on the F of the first, 66 against 65. Each note must be read by its
    // own sign and not by the one beside it, so two semitones up they are 67 and 68.
    natural.SetAccidentalWithUndo(Edit(), CNoteChunk::Natural);
    sharp.SetPositionWithUndo(Edit(), natural.GetPosition());
    sharp.SetAccidentalWithUndo(Edit(), CNoteChunk::Sharp);
    TransposeOptions options;
    options.changeKind = TransposeOptions::Pitch;
    options.semitones = 2;
    TransposeJob job(Edit(), {&Measure(0, 0)}, options);
    for (const auto& stage : job.GetStages())
        stage();
    EXPECT_EQ(std::pair(natural.GetMidiKey(), sharp.GetMidiKey()), std::pair(67, 68));
}

TEST_F(TransposeTest, TheOtherNotesOfOrnamentsMoveAlong)
{
    WriteShortScore(Edit(), Bars(), 0, "4:64 4:71 2:67");
    const auto stem = [&](int index) -> CStemChunk& { return *Event(0, 0, size_t(index)).CollectStems().front(); };
    const auto mark = [&](int index, int8_t StemArticulations::*ornament, uint8_t upper, uint8_t lower) {
        // Works on a copy of the stem's marks and hands the whole set back, so that marks other
        // than the three set here are kept.
        StemArticulations marks = stem(index).GetArticulations();
        marks.*ornament = 1;
        marks.upperAccidental = upper;
        marks.lowerAccidental = lower;
        stem(index).ChangeStemArticulations(Edit(), marks);
    };
    mark(0, &StemArticulations::mordent, CNoteChunk::Sharp, 0);
    mark(1, &StemArticulations::turn, 0, CNoteChunk::Flat);
    const int32_t place = stem(2).GetPosition();
    // The trill reaches from just before the third stem to just behind it.
    auto& trill = static_cast<CTrillChunkData&>(*CLongChunkData::CreateWithUndo(
        Edit(), tags::Trill, 0, {&Measure(0, 0), place - 1}, {&Measure(0, 0), place + 1}));
    trill.ChangeTrillAccidental(Edit(), CNoteChunk::Flat);
    const auto heard = [&](int semitones) {
        // An ornament stores an accidental but no pitch, so the key of the other note is computed
        // from the step above the head (1) or below it (-1).
        const auto beside = [&](int index, int direction, uint8_t accidental) {
            const CNoteChunk& head = *stem(index).GetNote(0);
            return head.ComputeMidiKey(head.GetPosition() + direction, accidental) + semitones;
        };
        return std::array{beside(0, 1, stem(0).GetArticulations().upperAccidental),
                          beside(1, 1, stem(1).GetArticulations().upperAccidental),
                          beside(1, -1, stem(1).GetArticulations().lowerAccidental),
                          beside(2, 1, trill.GetAccidental())};
    };
    // Above the mordent on E lies F sharp, 66. Around the turn on B lie C, 72, and A flat, 68.
    // Above the trill on G lies A flat, 68.
    ASSERT_EQ(heard(0), (std::array{66, 72, 68, 68}));

    TransposeOptions options;
    // With a key change the semitones are just the expected result: five sharps lead from C down
    // to B, -1. With a key change of 0 they are the transposition itself.
    for (const auto& [keyChange, semitones] : {std::pair(-3, 3), {2, 2}, {5, -1}, {0, 2}, {0, 1}, {0, 6}, {0, -6}}) {
        const auto wanted = heard(semitones);
        options.changeKind = keyChange == 0 ? TransposeOptions::Pitch : TransposeOptions::Key;
        options.keyChange = keyChange;
        options.semitones = semitones;
        options.strategy = SpellingStrategy::LinkAccidentals;
        Edit().BeginOperation(undo::Transpose);
        TransposeJob job(Edit(), {&Measure(0, 0)}, options);
        for (const auto& stage : job.GetStages())
            stage();
        EXPECT_EQ(heard(0), wanted) << keyChange << " " << semitones;
        Edit().CancelOperation();
    }
}

TEST_F(TransposeTest, CancelHalfwayTakesAllBack)
{
    const std::vector<uint8_t> before = Stored();
    const std::vector<int> pitches = Pitches();
    const size_t steps = History().UndoCount();
    TransposeOptions options;
    options.keyChange = 2;
    TransposeJob job(Edit(), {&Measure(1, 0), &Measure(1, 1), &Measure(1, 2), &Measure(1, 3)}, options);

    // After two bars the job waits until the user has pressed Cancel.
    std::promise<void> halfway, cancelled;
    const std::future<void> isHalfway = halfway.get_future();
    std::vector<std::function<void()>> stages = job.GetStages();
    // The stages must run on another thread than the window. This one blocks until the timer below
    // lets it go; on one thread, the two would wait for each other without end.
    stages.insert(stages.begin() + 2, [&] {
        halfway.set_value();
        cancelled.get_future().wait();
    });
    QTimer user;
    QObject::connect(&user, &QTimer::timeout, [&] {
        QWidget* progress = QApplication::activeModalWidget();
        // The press needs both the progress window and the halfway point. Waiting for zero seconds
        // merely asks, so the window's thread is not held up between two ticks.
        if (progress == nullptr || isHalfway.wait_for(std::chrono::seconds(0)) != std::future_status::ready)
            return;
        // A promise takes a value once, so the timer must not get here a second time.
        user.stop();
        // Shows that there is something to take back. The notes can be read here because the job
        // stands still meanwhile.
        EXPECT_NE(Pitches(), pitches);
        // Cancel is pressed before the job is released. The other way round, the job could finish
        // its last stages before it learns of it.
        Press(QDialogButtonBox::Cancel)(*progress);
        cancelled.set_value();
    });
    user.start(1);
    EXPECT_FALSE(RunJob(Context(), undo::Transpose, stages));
    EXPECT_EQ(Differences(AsFile(before), AsFile(Stored())), "");
    // Neither a finished step nor an open one may be left behind.
    EXPECT_TRUE(History().UndoCount() == steps && !Edit().IsStepOpen());
}

TEST(Spelling, LinkedAccidentalsSuitTheKey)
{
    // A step counts letters, seven to the octave, so B - 7 is the B just below C.
    constexpr int C = 35, D = 36, E = 37, F = 38, G = 39, A = 40, B = 41;
    // The alteration counts semitones from the natural step. E sharp becomes F, and C flat the B
    // below; with six sharps, E sharp belongs to the scale and stays. Between C sharp and D flat
    // the key decides: one flat turns C sharp into D flat, one sharp turns D flat into C sharp,
    // and C major leaves C sharp alone.
    const struct
    {
        int key, step, alteration, wantedStep;
    } cases[] = {{0, E, 1, F},  {0, C, -1, B - 7}, {0, F, 2, G}, {0, B, -2, A}, {0, C, 1, C},
                 {-1, C, 1, D}, {1, D, -1, C},     {6, E, 1, E}, {-2, D, 2, E}};
    for (const auto& [key, step, alteration, wantedStep] : cases) {
        EXPECT_EQ(PitchState(key).TransposePitch(step, alteration, {}, SpellingStrategy::LinkAccidentals)->step,
                  wantedStep)
            << key << ' ' << step;
    }
}

TEST(Spelling, ChordNamesMoveLikeNotes)
{
    // A root is a letter from 1 to 7 with Sharp or Flat or'ed to it.
    constexpr int C = 1, D = 2, E = 3, F = 4, G = 5, A = 6, B = 7;
    constexpr int Sharp = CGuitarChunkData::Sharp, Flat = CGuitarChunkData::Flat;
    // From C to E, a B flat goes up a major third to D. From C to B, D sharp would become a C with
    // two sharps and is written D. C flat, on the other hand, is kept where the new key has three
    // flats.
    const struct
    {
        int fromKey, toKey, root, wanted;
    } cases[] = {{0, 2, G | Flat, A | Flat},   {2, 0, F, E | Flat},          {0, 2, F | Sharp, G | Sharp},
                 {0, 4, B | Flat, D},          {0, -5, F | Sharp, G},        {0, 7, E, F}, // not E sharp
                 {0, -5, C, D | Flat},         {0, 5, D | Sharp, D},         {-1, 0, B | Flat, F},
                 {-6, 6, G | Flat, F | Sharp}, {-1, -3, D | Flat, C | Flat}, {-3, -1, C | Flat, D | Flat}};
    for (const auto& [fromKey, toKey, root, wanted] : cases) {
        const TransposeInterval interval = IntervalBetweenKeys(fromKey, toKey, MoveNotes::Closest);
        EXPECT_EQ(TransposeRoot(uint8_t(root), interval, toKey), wanted) << fromKey << ' ' << toKey << ' ' << root;
    }
    // An empty interval moves nothing, so B flat is not respelled even for D major.
    EXPECT_EQ(TransposeRoot(uint8_t(B | Flat), {}, 2), B | Flat);
}

TEST_F(TransposeTest, ByPitchChordNamesFollowWhenTheyAreTicked)
{
    constexpr int C = 1, D = 2;
    CGuitarChunkData chord;
    chord.root = C;
    const CGuitarChordChunk& symbol = CGuitarChordChunk::Insert(Edit(), Measure(1, 1), 3000, chord);
    TransposeOptions options;
    options.changeKind = TransposeOptions::Pitch;
    options.semitones = 2;
    // The notes move in both rounds, so there is a step to undo each time, and the second round
    // starts from C again.
    for (const bool ticked : {false, true}) {
        options.transposeSymbols = ticked;
        EXPECT_TRUE(Transpose(options));
        EXPECT_EQ(symbol.GetChord().root, ticked ? D : C);
        Edit().EndOperation();
        History().Undo();
    }
}

TEST_F(TransposeTest, ChordsThatAreOnlyWordsMoveWithTheOthers)
{
    TransposeOptions options;
    options.keyChange = 3; // a third down
    // Root and bass both move, as Am7/G to F#m7/E shows, but the #5 in brackets is a degree of the
    // chord and stays. A lone A could be a word, and Andante merely begins with the letter of a
    // chord, so neither is touched.
    for (const auto& [before, after] : {std::pair("E7(#5)", "C#7(#5)"),
                                        {"Am7/G", "F#m7/E"},
                                        {"Bb9", "G9"},
                                        {"N.C.", "N.C."},
                                        {"A", "A"},
                                        {"Andante", "Andante"}}) {
        CTextChunk& text = *CTextChunk::Insert(Edit(), Measure(1, 1), 3000);
        text.SetTextDataWithUndo(Edit(), TextData(before, 0));
        EXPECT_TRUE(Transpose(options));
        EXPECT_EQ(U32ToUtf8String(text.GetTextData().GetLine(0)), after);
        Edit().CancelOperation();
        // Cancelling has only brought the old words back. The text is removed as well, so that
        // each round adds its own to the same place.
        text.DeleteWithUndo(Edit());
    }
}

TEST_F(TransposeTest, TheCommandTakesChordNamesAndStemsAlongAsOneStep)
{
    CGuitarChunkData chord;
    chord.root = 1;
    const CGuitarChordChunk& symbol = CGuitarChordChunk::Insert(Edit(), Measure(0, 1), 3000, chord);
    ShowScore();
    const std::vector<int> wanted = Pitches(3);
    // The scroll bar counts flats upwards, so its value is the key with the sign turned round: 3
    // stands for -3, E flat major or C minor.
    const Reply toEFlat = [](QWidget& window) {
        Find<QScrollBar>(window, "scrollBar").setValue(3);
        EXPECT_EQ(Find<QLabel>(window, "labelMinor").text(), QStringLiteral("C Minor"));
    };
    CheckRows({{"",
                [&] {
                    // One reply sets the dialog and the next presses OK. Both must be in place
                    // before Run, which comes back when the dialog has been answered.
                    replies = {toEFlat, Press(QDialogButtonBox::Ok)};
                    ActionOf(commands::Transpose);
                    Run(commands::Transpose);
                },
                [&] {
                    EXPECT_EQ(Pitches(), wanted);
                    // Looks at the far ends: the key in the last bar, and the pitch and the stem
                    // direction in the upper staff.
                    EXPECT_TRUE(KeyOf(5) == -3 && Note(0).GetMidiKey() == 72 && Stem(0, 1, 0).IsStemDown());
                    EXPECT_EQ(symbol.GetChord().root, 3 | CGuitarChunkData::Flat);
                    // The strings depend on the root, so they may not be those of the old chord.
                    EXPECT_NE(symbol.GetChord().strings, chord.strings);
                }}});
}

TEST_F(TransposeTest, OneChoiceOfAPartHoldsForEveryKindOfChange)
{
    const auto part = [](QWidget& window) { return Find<QComboBox>(window, "comboBoxPart").currentIndex(); };
    const auto kind = [](QWidget& window, const char* button) { Find<QAbstractButton>(window, button).click(); };
    const std::vector<int> before = Pitches();
    replies = {
        [&](QWidget& window) {
            // Entry 1 is the upper staff, entry 2 the lower one.
            Find<QComboBox>(window, "comboBoxPart").setCurrentIndex(1);
            // Changing the kind has to leave the part as chosen. Pitch comes last, so that the
            // steps set below count.
            for (const char* button : {"radioButtonChangeClef", "radioButtonChangeKey", "radioButtonChangePitch"}) {
                kind(window, button);
                EXPECT_EQ(part(window), 1) << button;
            }
            Find<QSpinBox>(window, "spinBoxNSteps").setValue(2);
        },
        Press(QDialogButtonBox::Ok)};
    const int upper = Note(0).GetMidiKey();
    Run(commands::Transpose);
    EXPECT_TRUE(Pitches() == before && Note(0).GetMidiKey() == upper + 2) << "only the upper staff was chosen";
}

TEST_F(TransposeTest, TheClefThatIsSeenIsForThePartThatIsChosenNext)
{
    Bars().GetStaff(1)->GetMeasure(0)->SetStartClefWithUndo(Edit(), CClefChunk::Bass);
    ShowScore();
    replies = {[](QWidget& window) {
                   // The order matters: the clef shown for the upper part is asked for first, and
                   // choosing the lower part afterwards may not replace it by that part's own bass
                   // clef.
                   Find<QAbstractButton>(window, "radioButtonChangeClef").click();
                   Find<QComboBox>(window, "comboBoxPart").setCurrentIndex(2);
               },
               Press(QDialogButtonBox::Ok)};
    Run(commands::Transpose);
    EXPECT_EQ(Measure(1, 0).GetStartClef()->GetKind(), CClefChunk::Treble);
}

TEST_F(TransposeTest, AnOctaveIsForOneClefOnly)
{
    const auto octaves = [](QWidget& window) -> QSpinBox& { return Find<QSpinBox>(window, "spinBoxNOctaves"); };
    const Reply clef = [](QWidget& window) {
        Find<QAbstractButton>(window, "radioButtonChangeClef").click();
        // Goes on by one clef, so that each run asks for another clef than the one that is there.
        Find<QScrollBar>(window, "scrollBar").triggerAction(QAbstractSlider::SliderSingleStepAdd);
    };
    replies = {clef, [&](QWidget& window) { octaves(window).setValue(1); }, Press(QDialogButtonBox::Ok)};
    Run(commands::Transpose);
    // The octave of the first run belonged to the clef of that run. With the next clef chosen, the
    // box must show 0 again and not the remembered 1.
    replies = {clef, [&](QWidget& window) { EXPECT_EQ(octaves(window).value(), 0); }, Press(QDialogButtonBox::Ok)};
    Run(commands::Transpose);
}

TEST_F(TransposeTest, AnOssiaMovesWithItsStaff)
{
    CStaff& ossia = *Bars().InsertStaffWithUndo(Edit(), CStaff::OssiaBelow, 1);
    // The ossia becomes staff 1 and pushes the lower staff to index 2. It has a rest in bar 0,
    // which is why the keys are compared in bar 1.
    WriteShortScore(Edit(), Bars(), ossia.GetIndex(), "1:r | 1:60");
    ShowScore();
    const auto keyOf = [&](int staff) { return Event(staff, 1, 0).CollectNotes().front()->GetMidiKey(); };
    // The upper part is chosen and moves by 2. Its ossia goes along, from 60 to 62, while the
    // lower staff keeps its key.
    const int wanted[] = {keyOf(0) + 2, 62, keyOf(2)};
    replies = {[](QWidget& window) {
                   Find<QAbstractButton>(window, "radioButtonChangePitch").click();
                   Find<QSpinBox>(window, "spinBoxNSteps").setValue(2);
                   Find<QComboBox>(window, "comboBoxPart").setCurrentIndex(1);
               },
               Press(QDialogButtonBox::Ok)};
    Run(commands::Transpose);
    EXPECT_TRUE(keyOf(0) == wanted[0] && keyOf(1) == wanted[1] && keyOf(2) == wanted[2]);
}

TEST_F(TransposeTest, ABarInTwoHalvesMovesAsAWhole)
{
    Bars().GetSystem(2)->GetStartBarline()->SetBarNumber(2); // behind a repeat in the middle of it
    replies = {[](QWidget& window) {
                   Find<QAbstractButton>(window, "radioButtonChangePitch").click();
                   Find<QSpinBox>(window, "spinBoxNSteps").setValue(2);
                   Find<QAbstractButton>(window, "radioButtonMeasure").click();
                   // Numbers start from 1, and the bars at index 1 and 2 now both carry a 2. From
                   // 2 through 2 must take both and stop before index 3.
                   Find<QSpinBox>(window, "spinBoxMeasureFrom").setValue(2);
                   Find<QSpinBox>(window, "spinBoxMeasureThrough").setValue(2);
               },
               Press(QDialogButtonBox::Ok)};
    // Takes the last note of the bar, because the first one of bar 3 is tied to bar 2 and moves
    // with it although its own bar is outside the range.
    const auto key = [&](int bar) { return Notes(bar, bar).back()->GetMidiKey(); };
    const int wanted[] = {key(1) + 2, key(2) + 2, key(3)};
    Run(commands::Transpose);
    EXPECT_TRUE(key(1) == wanted[0] && key(2) == wanted[1] && key(3) == wanted[2]);
}

TEST_F(TransposeTest, TheNewKeyIsThatOfTheChosenPart)
{
    Measure(1, 0).SetKeySignatureWithUndo(Edit(), 2, false);
    ShowScore();
    const std::vector<int> wanted = Pitches(-2);
    const int upper = Note(0).GetMidiKey();
    replies = {[](QWidget& window) {
                   // The scroll bar has to follow the chosen part: 0 for the upper staff, then -2
                   // for the two sharps of the lower. Setting it to 0 therefore asks for D to C,
                   // two semitones down, and is not taken as no change.
                   auto& key = Find<QScrollBar>(window, "scrollBar");
                   EXPECT_EQ(key.value(), 0) << "the upper staff is active";
                   Find<QComboBox>(window, "comboBoxPart").setCurrentIndex(2);
                   EXPECT_EQ(key.value(), -2);
                   key.setValue(0);
               },
               Press(QDialogButtonBox::Ok)};
    Run(commands::Transpose);
    EXPECT_EQ(Pitches(), wanted);
    EXPECT_TRUE(KeyOf(0) == 0 && Note(0).GetMidiKey() == upper);
}

TEST_F(TransposeTest, TheSameKeyMovesNothingUnlessAnOctaveIsAskedFor)
{
    const std::vector<int> before = Pitches();
    const auto transpose = [&](int key, const char* direction) {
        replies = {[=](QWidget& window) {
                       Find<QScrollBar>(window, "scrollBar").setValue(-key);
                       // Without a direction, the buttons stay as the dialog shows them.
                       if (direction != nullptr)
                           Find<QAbstractButton>(window, direction).click();
                   },
                   Press(QDialogButtonBox::Ok)};
        Run(commands::Transpose);
    };
    transpose(2, "radioButtonMoveUp");
    EXPECT_EQ(Pitches(-2), before);
    History().Undo();
    ShowScore();
    const size_t steps = History().UndoCount();
    // The key stays and no direction is clicked, so nothing may move and no step may be added,
    // although the run before went up. Clicked for this same key, up means a full octave, 12
    // semitones.
    transpose(0, nullptr);
    EXPECT_EQ(Pitches(), before) << "the direction was chosen for another key";
    EXPECT_EQ(History().UndoCount(), steps);
    transpose(0, "radioButtonMoveUp");
    EXPECT_EQ(Pitches(-12), before);
}

TEST_F(TransposeTest, ATablatureMovesAsItsNeighbourDoesAndSlursStayOnTheirStrings)
{
    WriteShortScore(Edit(), Bars(), 0, "8:52 8:54 8:52~ 8:52 4:57 4:58 | 1:60");
    for (const int staff : {0, 1})
        Measure(staff, 0).SetKeySignatureWithUndo(Edit(), 4, false);
    CStaff& tablature = *Bars().GetStaff(0);
    // The open strings run from 64 down to 40, so no key below 40 can be played.
    tablature.ConvertToTablatureWithUndo(Edit(), 6, {64, 59, 55, 50, 45, 40}, true);
    const auto fret = [&](size_t index) -> const CTabulatureNoteChunk& {
        return static_cast<const CTabulatureNoteChunk&>(*Event(0, 0, index).CollectNotes().at(0));
    };
    // One slur covers events 0 and 1, the other 4 and 5. Each starts just before its first note
    // and ends just behind its second, and both notes must stay on one string.
    for (const size_t first : {0, 4}) {
        const int32_t start = Event(0, 0, first).GetPosition(), end = Event(0, 0, first + 1).GetPosition();
        CLongChunkData::CreateWithUndo(Edit(), tags::Slur, 0, {&Measure(0, 0), start - 1}, {&Measure(0, 0), end + 1});
    }
    ShowScore();
    replies = {[](QWidget& window) {
                   EXPECT_EQ(Find<QScrollBar>(window, "scrollBar").value(), -4) << "E major";
                   Find<QScrollBar>(window, "scrollBar").setValue(1); // F major
               },
               Press(QDialogButtonBox::Ok)};
    Context().GoToLine(*Bars().GetPart().CollectLines().front());
    Run(commands::Transpose);
    const auto keys = [&] {
        std::vector<int> all;
        for (size_t index = 0; index < 6; ++index)
            all.push_back(fret(index).GetMidiKey());
        return all;
    };
    // E to F is one semitone up: 52, 54, 52, 52, 57 and 58 each gain 1.
    EXPECT_EQ(keys(), (std::vector<int>{53, 55, 53, 53, 58, 59}));
    EXPECT_EQ(fret(0).GetString(), fret(1).GetString());
    EXPECT_EQ(fret(4).GetString(), fret(5).GetString());
    EXPECT_EQ(fret(2).GetNextTiedNote(), &fret(3));

    // Twelve down from there gives 41, 43, 41, 41, 46 and 47, which the strings can still play.
    // Seven more would give 34, 36, 34, 34, 39 and 40: the first five lie below the lowest string
    // and come back up by 12, while 40 is just the open string.
    for (const int semitones : {-12, -7}) {
        replies = {[=](QWidget& window) {
                       Find<QAbstractButton>(window, "radioButtonChangePitch").click();
                       Find<QSpinBox>(window, "spinBoxNSteps").setValue(semitones);
                   },
                   Press(QDialogButtonBox::Ok)};
        Run(commands::Transpose);
    }
    EXPECT_EQ(keys(), (std::vector<int>{46, 48, 46, 46, 51, 40})) << "what is too low comes an octave higher";
    const QString message = app->GetFrame()->GetCurrentFrame()->GetStatusBar()->GetMessage();
    EXPECT_TRUE(message.contains(QStringLiteral("tune the strings"))) << message.toStdString();
}

TEST_F(TransposeTest, AHandMovesAlongTheNeckWithAllItsFingers)
{
    WriteShortScore(Edit(), Bars(), 0, "8:52 8:55 4:48+52 4:57 4:64 | 1:60");
    Bars().GetStaff(0)->ConvertToTablatureWithUndo(Edit(), 6, {64, 59, 55, 50, 45, 40}, true);
    // Lists the notes as string:fret. The strings count from the lowest here, so string 0 is 40
    // and 1:7 is 45 + 7 = 52.
    const auto frets = [&] {
        std::string all;
        for (size_t index = 0; index < 5; ++index) {
            for (const CNoteBaseChunk* note : Event(0, 0, index).CollectNotes()) {
                const auto& fret = static_cast<const CTabulatureNoteChunk&>(*note);
                all += std::to_string(fret.GetString()) + ":" + std::to_string(fret.GetFret()) + " ";
            }
        }
        return all;
    };
    for (const size_t index : {0, 1}) { // The user knows where his hand lies.
        auto& note = static_cast<CTabulatureNoteChunk&>(*Event(0, 0, index).CollectNotes().at(0));
        // Puts 52 and 55 on string 1, at frets 7 and 10, whatever the conversion has chosen.
        note.MoveToString(Edit(), 1);
    }
    const std::string before = frets();
    ASSERT_EQ(before.substr(0, 9), "1:7 1:10 ");
    ShowScore();
    const auto transpose = [&](int semitones) {
        replies = {[=](QWidget& window) {
                       Find<QAbstractButton>(window, "radioButtonChangePitch").click();
                       Find<QSpinBox>(window, "spinBoxNSteps").setValue(semitones);
                   },
                   Press(QDialogButtonBox::Ok)};
        Context().GoToLine(*Bars().GetPart().CollectLines().front());
        Run(commands::Transpose);
    };
    // Two semitones are two frets, so the hand keeps its strings: 1:7 and 1:10 go to 1:9 and 1:12.
    // The way back must lead to exactly the old places.
    transpose(2);
    EXPECT_EQ(frets(), "1:9 1:12 1:5 2:4 3:4 5:2 ") << before;
    transpose(-2);
    EXPECT_EQ(frets(), before);
    // 52 + 5 = 57 is fret 12 on string 1. The second note, 60, would be fret 15 there and has to
    // be found elsewhere.
    transpose(5);
    EXPECT_EQ(frets().substr(0, 5), "1:12 ");
    EXPECT_NE(frets().substr(5, 5), "1:15 ") << "No hand reaches that.";
}

TEST_F(TransposeTest, TheSelectionAndArpeggiosStayWithTheirNotes)
{
    CArpeggioChunk& arpeggio = *InsertArpeggio(Edit(), Event(1, 0, 2), CArpeggioChunk::Plain);
    const auto notes = [&] { return Event(1, 0, 2).CollectStems().front(); };
    // Lets the arpeggio reach one step below the lowest note, so that the test can see this
    // distance last through the moves.
    arpeggio.SetRangeWithUndo(Edit(), notes()->GetTopNotePosition(), notes()->GetBottomNotePosition() - 1);
    ShowScore();
    Measure(1, 0).SelectMeasure();
    const std::vector<int> before = Pitches();
    // The second round works with the selection that the first has left. If it were lost, the
    // first note would not end 24 semitones higher with the last one unmoved.
    for (int time = 1; time <= 2; ++time) {
        replies = {[](QWidget& window) {
                       Find<QAbstractButton>(window, "radioButtonChangePitch").click();
                       Find<QSpinBox>(window, "spinBoxNSteps").setValue(12);
                   },
                   Press(QDialogButtonBox::Ok)};
        Run(commands::Transpose);
        EXPECT_EQ(Pitches().front(), before.front() + 12 * time);
        EXPECT_EQ(Pitches().back(), before.back()) << "not selected";
        EXPECT_EQ(arpeggio.GetTop(), notes()->GetTopNotePosition());
        EXPECT_EQ(arpeggio.GetBottom(), notes()->GetBottomNotePosition() - 1);
    }
}

TEST_F(TransposeTest, ASlurOfTheSelectedNotesTakesNoFurtherBarAlong)
{
    // The slur runs from the chord in bar 0 to the second note of bar 1, beyond what is selected
    // below.
    CLongChunkData::CreateWithUndo(Edit(), tags::Slur, 0, {&Measure(1, 0), Event(1, 0, 2).GetPosition()},
                                   {&Measure(1, 1), Event(1, 1, 1).GetPosition()});
    ShowScore();
    Event(1, 0, 2).CollectStems().front()->Select();
    Measure(1, 0).GetPieces().front()->Select();
    const std::vector<int> before = Pitches();
    replies = {[](QWidget& window) {
                   Find<QAbstractButton>(window, "radioButtonChangePitch").click();
                   Find<QSpinBox>(window, "spinBoxNSteps").setValue(12);
               },
               Press(QDialogButtonBox::Ok)};
    Run(commands::Transpose);
    EXPECT_EQ(Pitches().front(), before.front() + 12);
    EXPECT_EQ(Pitches().back(), before.back());
    // The first note of bar 1 is tied to bar 0 and may go along, so the second one is compared. In
    // the full list it comes at the number of notes in bar 0, plus 1.
    EXPECT_EQ(Notes(1).at(1)->GetMidiKey(), before[Notes(0, 0).size() + 1])
        << "behind a tied note, where the slur ends";
}

TEST_F(TransposeTest, PartsOfTheSameNameCanBeToldApart)
{
    for (const auto& staff : Bars().GetStaves())
        staff->SetName("Violin");
    replies = {[](QWidget& window) {
                   auto& parts = Find<QComboBox>(window, "comboBoxPart");
                   EXPECT_EQ(parts.itemText(1), QStringLiteral("Violin 1"));
                   EXPECT_EQ(parts.itemText(2), QStringLiteral("Violin 2"));
               },
               Press(QDialogButtonBox::Cancel)};
    Run(commands::Transpose);
    // The expectations above sit inside a reply. If the dialog did not open, they would be skipped
    // in silence, so the list must have been used up.
    EXPECT_TRUE(replies.empty());
}

} // namespace

} // namespace vx
