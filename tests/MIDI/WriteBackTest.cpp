// What the MIDI views do to some notes of a score leaves the others as they were, with their signs and grace notes.

#include "MIDI/Events/MidiMetaEvents.h"
#include "MIDI/Events/TrackLyrics.h"
#include "MIDI/MidiClipboard.h"
#include "MIDI/MidiFixture.h"
#include "MIDI/Operations/SingleEventEdits.h"
#include "MIDI/Operations/VelocityScaling.h"
#include "MIDI/Transcription/MidiQuantizer.h"
#include "MIDI/Transcription/MidiWriteBack.h"
#include "Score/Chunks/Signs/BarlineChunk.h"
#include "Score/Chunks/Signs/DynaSymbolChunk.h"
#include "Score/Chunks/Signs/KeySignatureChunk.h"
#include "Score/Chunks/Signs/TempoMarkChunk.h"
#include "Score/Chunks/Spanners/All8ChunkData.h"
#include "Score/Chunks/Spanners/LongChunkEnd.h"
#include "Score/Chunks/Spanners/RelativeDynamicChunkData.h"
#include "Score/Chunks/Spanners/SlurChunkData.h"
#include "Score/Chunks/Spanners/TupletChunkData.h"
#include "Score/ShortScore.h"
#include "Score/WithFonts.h"

#include <map>
#include <numeric>
#include <random>
#include <set>

namespace vx {

namespace {

// A bar of 4/4 has 480 ticks, so 4 * Quarter is where the second bar of most scores here begins.
// Ranges end at a multiple of this less one tick, which keeps a note on the next beat out of them.
constexpr int32_t Quarter = 120; // in ticks

// Each test writes a small score as text, edits it through the MIDI model and lets
// ConvertMidiMeasuresToScore carry the change into the notation, then compares score and model
// with what is expected. Staves and bars count from 0, but the track of a staff has the next
// higher number: staff 0 is played by Track(1), while Track(0) holds the tempo. Event positions
// are places across the bar, not ticks; times of MIDI notes are ticks from the beginning of the
// score.
class WriteBack : public WithFonts, public MidiFixture
{
protected:
    // The first staff alone decides how many bars there are: its barlines plus one, so "4:60 |
    // 1:62" makes two. The list must not be empty, and a further staff should not have more bars
    // than the first.
    void Compose(const std::vector<std::string>& staves)
    {
        MakeScore(static_cast<int>(staves.size()),
                  static_cast<int>(std::count(staves.front().begin(), staves.front().end(), '|')) + 1);
        for (size_t staff = 0; staff < staves.size(); ++staff)
            WriteShortScore(edit, Manager(), static_cast<int>(staff), staves[staff]);
        // Spacing comes last, when the notes of all staves are there. The tests derive the ends of
        // slurs, hairpins and other lines from the positions that result.
        for (int bar = 0; bar < Manager().GetSystemCount(); ++bar)
            Bar(bar).Respace(edit);
    }

    // The index counts grace notes and rests too, so AddGraceNotes shifts the index of its main
    // event and of those behind it in the bar. An index past the end throws.
    CVerticalEventChunk& Event(int staff, int bar, size_t index)
    {
        return *Measure(staff, bar).CollectVerticalEvents().at(index);
    }

    // Puts one grace note for each key in front of the main event, in the order of the keys. The
    // main event must stand to the right of the one before it, or there is no space to divide.
    void AddGraceNotes(CVerticalEventChunk& main, const std::vector<int>& keys)
    {
        const EditLevel level(edit, undo::Properties);
        const CVerticalEventChunk* before = main.PrevVerticalEvent(true, false);
        // Taken before anything is inserted, since each new grace note would otherwise become the
        // left neighbour. Without a neighbour the space is counted from the start of the bar.
        const int32_t left = before == nullptr ? 0 : before->GetPosition();
        for (size_t i = 0; i < keys.size(); ++i) {
            // Divides the space evenly: with the neighbour at 1000, the main event at 4000 and two
            // keys, the shares are 3000 * 1 / 3 and 3000 * 2 / 3, and the grace notes stand at
            // 2000 and 3000.
            const auto share = static_cast<int32_t>((main.GetPosition() - left) * (i + 1) / (keys.size() + 1));
            CVerticalEventChunk& event = InsertVerticalEvent(edit, *main.GetMeasure(), left + share);
            event.SetGraceWithUndo(edit, CVerticalEventChunk::Acciaccatura);
            // The head goes in at one fixed staff position whatever the key is; the key is set on
            // the note afterwards.
            InsertNote(edit, *GetOrInsertStem(edit, event, 0, duration::Sixteenth), NotePositionAt(4))
                .SetMidiKeyWithUndo(edit, keys[i]);
        }
    }

    CRelativeDynamicChunkData& AddHairpin(const CVerticalEventChunk& first, const CVerticalEventChunk& last)
    {
        // The ends lie one unit outside the two events, so that both are under the hairpin.
        auto& hairpin = static_cast<CRelativeDynamicChunkData&>(
            *CLongChunkData::CreateWithUndo(edit, tags::Hairpin, 2, {first.GetMeasure(), first.GetPosition() - 1},
                                            {last.GetMeasure(), last.GetPosition() + 1}));
        // The loudness falls evenly from the full value to 400 permille. Four quarters that begin
        // at velocity 85 get 85, 68, 51 and 34, which is 1000, 800, 600 and 400 permille of it.
        hairpin.ChangePermillsWithUndo(edit, 1000, 400);
        return hairpin;
    }

    /// The events of a measure by their first notes, grace notes in brackets.
    std::string ListEvents(int staff, int bar)
    {
        std::string text;
        for (const CVerticalEventChunk* event : Measure(staff, bar).CollectVerticalEvents()) {
            const std::vector<CNoteBaseChunk*> notes = event->CollectNotes();
            // An event without notes is a rest and gives "r". Of a chord just the front note is
            // shown, so 67+69 reads "67".
            const std::string key = notes.empty() ? "r" : std::to_string(notes.front()->GetMidiKey());
            text += (text.empty() ? "" : " ") + (event->IsGrace() ? "(" + key + ")" : key);
        }
        return text;
    }

    /// The first note of the key.
    CMidiNote& Note(int key, int track = 1)
    {
        for (CMidiTrackEvent* event : Track(track).CollectEvents()) {
            // Grace notes are passed over, as one of them may have the same key as a main note
            // that comes later.
            if (CMidiNote* note = AsNote(event); note != nullptr && note->GetPitch() == key && !note->IsGrace())
                return *note;
        }
        throw std::out_of_range("no such note");
    }

    // Moves a note with all that is tied to it; the length is that of the whole chain. Time and
    // length may take it across barlines or into another bar.
    void Place(CMidiNote& note, int32_t time, int32_t length)
    {
        const EditLevel level(edit, undo::MoveNote);
        std::vector<CMidiMeasure*> touched;
        // The bars are collected before the change and again after it. The first call finds those
        // the note leaves, the second those it reaches; with one of them missing, the score would
        // keep the old note or lack the new one.
        CollectTieChainMeasures(note, touched);
        note.SetTimeAndTiedDurationWithUndo(edit, time, length);
        CollectTieChainMeasures(note, touched);
        ConvertMidiMeasuresToScore(touched, edit);
    }

    // Replaces whatever was selected in any track, so that a cut or copy that follows takes
    // nothing but this range.
    void Select(int32_t start, int32_t end, int track)
    {
        midi.DeselectAll(true);
        Track(track).SelectRange(start, end, CMidi::AllChannels);
        Track(track).SaveSelectionAll(true);
    }

    // The notes go into the clipboard, so a Paste right after this puts the same music back. Many
    // tests use the pair as a round trip that ought to change nothing.
    void Erase(int32_t start, int32_t end, int track = 1)
    {
        const EditLevel level(edit, undo::Cut);
        Select(start, end, track);
        clipboard.CutTrack(Track(track));
        ConvertMidiMeasuresToScore(clipboard.GetTouchedMeasures(midi), edit);
    }

    void Paste(const MidiClipboard::PasteOptions& options)
    {
        const EditLevel level(edit, undo::Paste);
        // A failed assertion leaves this function but not the test that called it: the conversion
        // is skipped and the test goes on with its own checks.
        ASSERT_TRUE(clipboard.Paste(Part(), options));
        ConvertMidiMeasuresToScore(clipboard.GetTouchedMeasures(midi), edit);
    }

    // Filled by Erase or by a copy in the test, and read by Paste. It also knows which bars the
    // last cut or paste has touched, and those are the ones to convert.
    MidiClipboard clipboard;
};

TEST_F(WriteBack, AnEmptiedStaffLeavesAShortBarAsLongAsItWas)
{
    Compose({"4:60 | 1:62 | 4:r 4:64 2:65", "4:50 | 1:52 | 1:54"});
    // The first bar holds a single quarter and must not be filled up to the metre. The second bar
    // therefore begins at tick 120 and the third at 600, as the listing of the other staff shows.
    Bar(0).SetParam(CSystem::FollowMetre, 0);
    midi.FlushChanges();
    const std::string others = Notes(2);
    ASSERT_EQ(others, "0+120:50 120+480:52 600+480:54");
    CheckStep([&] { Erase(0, Quarter - 1); });
    EXPECT_EQ(ListShortScore(Manager(), 0), "4:r | 1:62 | 4:r 4:64 2:65");
    EXPECT_EQ(Notes(2), others);
    // Ticks 120 to 599 are exactly the second bar, given that the first one still lasts 120 ticks.
    CheckStep([&] { Erase(Quarter, 5 * Quarter - 1); });
    EXPECT_EQ(ListShortScore(Manager(), 0), "4:r | 1:r | 4:r 4:64 2:65");
    EXPECT_EQ(Notes(2), others);
}

TEST_F(WriteBack, NotesUnderASlurAndATrillArePlayedAsTheyWillBeAfterTheNextEdit)
{
    Compose({"4:60 4:60 4:62 4:62"});
    // The slur covers the first two notes, the trill the third alone.
    for (const auto& [tag, first, last] : {std::tuple(tags::Slur, 0, 1), std::tuple(tags::Trill, 2, 2)}) {
        const EditLevel level(edit, undo::Properties);
        CLongChunkData::CreateWithUndo(edit, tag, 0, {&Measure(0, 0), Event(0, 0, first).GetPosition() - 1},
                                       {&Measure(0, 0), Event(0, 0, last).GetPosition() + 1});
    }
    Erase(0, 4 * Quarter - 1);
    MidiClipboard::PasteOptions options;
    options.trackIndex = 1;
    Paste(options);
    // The model as the edit has left it is compared with one that is rendered anew from the score.
    // A difference would mean that the next edit changes how the notes sound.
    const std::string played = ListModel(midi);
    midi.RerenderAll();
    EXPECT_TRUE(SameListing(played, ListModel(midi)));
}

TEST_F(WriteBack, NotesPastedIntoAFullBarStandUnderThoseOfTheOtherStaff)
{
    Compose({"4:60 4:62 4:64 4:65", "4:50 4:52 4:53 4:55"});
    constexpr int32_t TooNarrow = 2000;
    // Four quarters have too little room at this width, so the pasted notes can't get places of
    // their own beside those of the upper staff. They have to share its positions beat by beat.
    Bar(0).SetWidth(TooNarrow);
    Erase(0, 4 * Quarter - 1, 2);
    MidiClipboard::PasteOptions options;
    options.time = 0;
    options.trackIndex = 2;
    options.allToOneTrack = true;
    Paste(options);
    for (size_t i = 0; i < 4; ++i)
        EXPECT_EQ(Event(1, 0, i).GetPosition(), Event(0, 0, i).GetPosition()) << i;
}

TEST_F(WriteBack, NotesOfAClarinetSoundAsTheyDidWhenAPianoGetsThem)
{
    Compose({"4:60 4:62 2:64", "1:r"});
    // A written 60 now sounds as 58. The clipboard has to carry the sound, so the other staff,
    // which doesn't transpose, gets 58, 60 and 62 as written notes.
    Manager().GetStaff(0)->GetVoiceInstrument(0).SetTranspose(-2);
    Select(0, 4 * Quarter - 1, 1);
    clipboard.CopyTrack(Track(1));
    MidiClipboard::PasteOptions options;
    options.trackIndex = 2;
    options.allToOneTrack = true;
    Paste(options);
    EXPECT_EQ(ListShortScore(Manager(), 1), "4:58 4:60 2:62");
}

/// The new staff would have the first instrument of the score, and the clef and key of the one above.
TEST_F(WriteBack, NotesPastedIntoANewTrackBringTheirPlayer)
{
    Compose({"4:60 4:62 2:64", "1:50"});
    CStaff& clarinet = *Manager().GetStaff(0);
    const int32_t instrument = clarinet.GetInstrumentTable().FindByPrintedName("Clarinet in B");
    // An index of 0 would be the first instrument, which a new staff has anyway, and the test
    // could not tell whether the player came along.
    ASSERT_GT(instrument, 0);
    clarinet.SetInstrumentIndex(instrument);
    ASSERT_EQ(clarinet.GetVoiceInstrument(0).GetTranspose(), -2);
    // The staff above the new one gets a clef and a key that differ from the clarinet's, to show
    // which of them the new staff takes over.
    Measure(1, 0).SetStartClefWithUndo(edit, CClefChunk::Bass);
    Measure(1, 0).SetKeySignatureWithUndo(edit, 1, false);
    midi.FlushChanges();
    Select(0, 4 * Quarter - 1, 1);
    clipboard.CopyTrack(Track(1));
    MidiClipboard::PasteOptions options;
    options.createTracks = true;
    CheckStep([&] { Paste(options); });
    CStaff& added = *Manager().GetStaff(2);
    EXPECT_EQ(ListShortScore(Manager(), 2), "4:60 4:62 2:64");
    // The tracks are compared by sound and the staves by written notes. Both agree only if the new
    // staff transposes like the clarinet.
    EXPECT_EQ(Notes(3), Notes(1));
    EXPECT_EQ(added.GetName(), clarinet.GetName());
    EXPECT_EQ(added.GetVoiceProgram(0), clarinet.GetVoiceProgram(0));
    EXPECT_EQ(Measure(2, 0).GetStartClef()->GetKind(), CClefChunk::Treble);
    // The staff above has one sharp. An instrument that sounds two semitones lower is written a
    // whole tone higher, which is two steps up the circle of fifths, so 1 becomes 3.
    EXPECT_EQ(Measure(2, 0).GetKeySignature()->GetKeyValue(), 3);
}

TEST_F(WriteBack, AMovedNoteStandsOnNoOtherOneInANarrowBar)
{
    Compose({"4:60 4:62 4:64 4:65"});
    Bar(0).SetWidth(3000);
    // The last note goes from tick 360 to 300, halfway between the beats of its old place and of
    // the note before it, where a bar this narrow has hardly any space.
    Place(Note(65), 3 * Quarter - Quarter / 2, Quarter);
    const std::vector<CVerticalEventChunk*> events = Measure(0, 0).CollectVerticalEvents();
    // Each event has to stand more than one line space to the right of the one before it, rests
    // included.
    for (size_t i = 1; i < events.size(); ++i)
        EXPECT_GT(events[i]->GetLinearX(), events[i - 1]->GetLinearX() + CMeasure::DefaultLineSpacing) << i;
}

TEST_F(WriteBack, GraceNotesGoWhereTheirChordGoes)
{
    const struct
    {
        // The edit under test, followed by what ListEvents gives for the first two bars
        // afterwards. Every row starts from the same score, "60 (70) (72) 62 65" and "(74) 67".
        std::function<void()> change;
        const char* firstBar;
        const char* secondBar;
    } cases[] = {
        {[&] { Erase(Quarter, 2 * Quarter - 1); }, "60 r 65", "(74) 67"},
        {[&] { Erase(0, 4 * Quarter - 1); }, "r", "(74) 67"},
        {[&] { Place(Note(62), Quarter, Quarter / 2); }, "60 (70) (72) 62 r 65", "(74) 67"},
        {[&] { Place(Note(62), 3 * Quarter, Quarter); }, "60 r 65 (70) (72) 62", "(74) 67"},
        {[&] { Place(Note(69), 8 * Quarter, Quarter); }, "60 (70) (72) 62 65", "(74) 67"}, // It leaves its chord.
        {[&] {
             // The chord is cut and pasted at its old beat, so its grace notes have to pass
             // through the clipboard.
             Erase(Quarter, 2 * Quarter - 1);
             Paste({Quarter, 1, 1, MidiClipboard::PasteMode::Add, true});
         },
         "60 (70) (72) 62 65", "(74) 67"},
        {[&] {
             // Copies the second bar and makes room for it at the beginning. The old first bar
             // becomes the second, and both keep their grace notes.
             Select(4 * Quarter, 8 * Quarter - 1, 1);
             clipboard.CopyTrack(Track(1));
             Paste({0, 1, 1, MidiClipboard::PasteMode::MakeRoom, true});
         },
         "(74) 67", "60 (70) (72) 62 65"},
        {[&] {
             // Velocities stay and lengths are halved, so each main note is followed by a rest.
             // The grace notes must still stand right before 62 and not before the rest that now
             // precedes them.
             const EditLevel level(edit, undo::ChangeVelocitiesAndDurations);
             Track(1).SelectAll(true);
             ScaleVelocityDurationInMeasure(edit, MidiMeasure(1, 0), {1, 0.5});
             ConvertMidiMeasuresToScore({&MidiMeasure(1, 0)}, edit);
         },
         "60 r (70) (72) 62 r 65 r", "(74) 67"},
    };
    Compose({"4:60 4:62 2:65 | 1:67+69 | 1:r"});
    AddGraceNotes(Event(0, 0, 1), {70, 72});
    AddGraceNotes(Event(0, 1, 0), {74});
    const std::string before = ListEvents(0, 0);
    ASSERT_EQ(before, "60 (70) (72) 62 65");
    // Counted once the score is complete, so that undoing down to this number takes back a row's
    // edits but not the music and its grace notes.
    const size_t steps = history.UndoCount();
    for (const auto& row : cases) {
        SCOPED_TRACE(&row - cases);
        row.change();
        EXPECT_EQ(ListEvents(0, 0), row.firstBar);
        EXPECT_EQ(ListEvents(0, 1), row.secondBar);
        ASSERT_NO_FATAL_FAILURE(CheckInvariants(midi));
        // A row may have made several steps, such as a cut and a paste, so all of them are undone.
        // The assertion behind the loop makes sure that the next row finds the score unchanged.
        while (history.UndoCount() > steps)
            history.Undo();
        ASSERT_EQ(ListEvents(0, 0), before);
    }
}

/// Signs and grace notes may belong to the later part of a note.
TEST_F(WriteBack, WhatIsTiedWithinABarStaysSoWhenItIsPastedBack)
{
    // The first 60 is written as a quarter tied to an eighth, the 72 as two tied quarters. The
    // hairpin begins at the second part of the one, and the grace note belongs to the second part
    // of the other.
    Compose({"4:60~ 8:60 8:62 2:64 | 4:72~ 4:72 2:74 | 1:r | 1:r"});
    AddHairpin(Event(0, 0, 1), Event(0, 0, 3));
    AddGraceNotes(Event(0, 1, 1), {77});
    const std::vector<int> before = {Note(60).GetVelocity(), Note(62).GetVelocity(), Note(64).GetVelocity()};
    // Makes sure that the hairpin has an effect at all; otherwise equal velocities at the end
    // would prove nothing.
    ASSERT_LT(before[2], before[1]);
    const std::string music = ListShortScore(Manager(), 0);
    const size_t steps = history.UndoCount();

    Erase(0, 8 * Quarter - 1);
    Paste({0, 1, 1, MidiClipboard::PasteMode::Add, true});
    EXPECT_EQ(ListShortScore(Manager(), 0), music);
    EXPECT_EQ(ListEvents(0, 1), "72 (77) 72 74");
    EXPECT_EQ(std::vector<int>({Note(60).GetVelocity(), Note(62).GetVelocity(), Note(64).GetVelocity()}), before);

    // Off the beat the ties would be others, but grace notes keep their place.
    Paste({8 * Quarter + Quarter / 2, 1, 1, MidiClipboard::PasteMode::Add, true});
    // The music now begins at 960 + 60 = 1020. The 64 lasts from 1260 to 1500 and crosses the
    // barline at 1440, so it opens the next bar. The 72 follows from 1500 to 1740, split by its
    // grace note in the middle.
    EXPECT_EQ(ListEvents(0, 2), "r 60 62 64");
    EXPECT_EQ(ListEvents(0, 3), "64 72 (77) 72 74");
    while (history.UndoCount() > steps)
        history.Undo();

    // The 72 lasted from 480 to 720. It now begins at 600, just where its second part stood, and a
    // rest takes the place of the first.
    Place(Note(72), 5 * Quarter, Quarter);
    EXPECT_EQ(ListEvents(0, 1), "r (77) 72 74") << "A shorter note takes them along.";
}

/// It counts from the second of them, also where they stand close once they have been pasted.
TEST_F(WriteBack, SlursGoWhereTheirNotesGo)
{
    Compose({"4:60 4:62 4:64 4:65 | 4:67 4:69 4:71 4:72 | 1:r | 1:r"});
    const auto listSlurs = [&] { // by the keys of their notes
        // A set puts the slurs in the order of their keys, whatever order the staff holds them in.
        // The two slurs give "62-64-" and "65-67-69-", which are then joined to one string.
        std::set<std::string> found;
        for (const auto& spanner : Manager().GetStaff(0)->GetSpanners()) {
            std::string keys;
            for (const CDurationChunk* chunk : spanner->GetCovered())
                keys += std::to_string(chunk->GetFirstNote()->GetMidiKey()) + "-";
            if (spanner->tag == tags::Slur)
                found.insert(keys);
        }
        return std::accumulate(found.begin(), found.end(), std::string());
    };
    const auto add = [&](const CVerticalEventChunk& first, const CVerticalEventChunk& last) {
        const EditLevel level(edit, undo::Properties);
        CreateSlur(edit, {first.GetMeasure(), first.GetPosition() - 1}, {last.GetMeasure(), last.GetPosition() + 1});
    };
    add(Event(0, 0, 1), Event(0, 0, 2));
    add(Event(0, 0, 3), Event(0, 1, 1));
    const char* const slurs = "62-64-65-67-69-";
    ASSERT_EQ(listSlurs(), slurs);
    CheckStep([&] {
        // One outer level spans the cut and the paste, each of which opens a level of its own, so
        // that the two count as one edit.
        const EditLevel level(edit, undo::Paste);
        Erase(0, 8 * Quarter - 1);
        Paste({Quarter, 1, 1, MidiClipboard::PasteMode::Replace});
    });
    EXPECT_EQ(ListShortScore(Manager(), 0), "4:r 4:60 4:62 4:64 | 4:65 4:67 4:69 4:71 | 4:72 2.:r | 1:r");
    EXPECT_EQ(listSlurs(), slurs);
    // The 60 is under no slur. It makes room on the second beat, to which the 62 then moves; since
    // the 62 still precedes the 64, their slur holds.
    CheckStep([&] { Place(Note(60), 12 * Quarter, Quarter); });
    CheckStep([&] { Place(Note(62), Quarter, Quarter); });
    EXPECT_EQ(ListShortScore(Manager(), 0), "4:r 4:62 4:r 4:64 | 4:65 4:67 4:69 4:71 | 4:72 2.:r | 4:60 2.:r");
    EXPECT_EQ(listSlurs(), slurs) << "a note of it has gone to another beat";
    // The 69 goes to tick 1320, behind the 71 and the 72. A slur that followed it would cover
    // these as well, so it ends at the 67 instead.
    CheckStep([&] { Place(Note(69), 11 * Quarter, Quarter); });
    EXPECT_EQ(listSlurs(), "62-64-65-67-") << "a note of it has gone behind others";
    // The first bar holds 62 and 64, the two notes of the first slur, which goes with them. The
    // other slur begins in the second bar and isn't touched.
    CheckStep([&] { Erase(0, 4 * Quarter - 1); });
    EXPECT_EQ(listSlurs(), "65-67-");
}

TEST_F(WriteBack, TheFirstBarKeepsItsSignsWhenMusicIsPastedBeforeIt)
{
    Compose({"4:60 4:62 2:64 | 2:65 2:67"});
    AddHairpin(Event(0, 0, 0), Event(0, 0, 2));
    {
        const EditLevel level(edit, undo::Properties);
        CTempoMarkChunk::Insert(edit, Measure(0, 0), 0)->ChangeWithUndo(edit, duration::Quarter, 0, 66);
        Bar(0).SetTimeSignatureWithUndo(edit, 4, 4);
        // Two sharps raise every F and C that is written without a sign. That is why the listing
        // below has 66 and 61 where the text above has 65 and 60.
        Measure(0, 0).SetKeySignatureWithUndo(edit, 2, false);
        Bar(1).GetEndBarline()->SetParamWithUndo(edit, CBarlineChunk::KindParam, CBarlineChunk::EndRepeat);
    }
    // Kept to show that the old first bar is moved as a whole: the same event must stand in the
    // second bar afterwards, not a copy of it.
    const CVerticalEventChunk* const first = &Event(0, 0, 0);
    Select(4 * Quarter, 8 * Quarter - 1, 1);
    ASSERT_TRUE(clipboard.CopyPart(Part()));
    CheckStep([&] { Paste({0, 1, 1, MidiClipboard::PasteMode::MakeRoom}); });
    EXPECT_EQ(ListShortScore(Manager(), 0), "2:66 2:67 | 4:61 4:62 2:64 | 2:66 2:67");
    EXPECT_EQ(&Event(0, 1, 0), first);
    // The hairpin has gone along with its notes, while the time and key signatures checked next
    // have to stay at the beginning of the score.
    EXPECT_EQ(Measure(0, 1).GetPieces().size(), 1U);
    EXPECT_TRUE(Measure(0, 0).GetPieces().empty());
    EXPECT_TRUE(Bar(0).BeginsTimeSignature() && Measure(0, 0).BeginsKeySignature());
    EXPECT_FALSE(Bar(1).BeginsTimeSignature() || Measure(0, 1).BeginsKeySignature());
    // The repeat ends two bars later and used to begin with the old first bar. It still does, so
    // the pasted bar is not repeated.
    EXPECT_TRUE(Bar(1).GetStartBarline()->OpensRepeat());
    // Looks for the last tempo before tick 1, which is one at tick 0: the mark stays at the
    // beginning and is not pushed behind the pasted bar.
    EXPECT_EQ(static_cast<const CMidiTempo&>(*Track(0).FindLastEventBefore(1, status::Meta, meta::Tempo)).GetBpm(), 66);
}

TEST_F(WriteBack, AHairpinThatBeginsBetweenTwoNotesStillDoes)
{
    Compose({"8:r 4:60 8:62 8:64 8:65 4:r"});
    // A place just right of the head of the 60, far enough from it that no event is found there. A
    // hairpin tied to the nearest note would move away from here when the notes are written again.
    const int32_t start = Event(0, 0, 1).GetPosition() + Measure(0, 0).GetNominalClearance() * 3 / 2 + 1;
    ASSERT_EQ(Measure(0, 0).FindEventOfSign(start), nullptr) << "clear of all heads";
    AddHairpin(Event(0, 0, 2), Event(0, 0, 4)).GetStartMarker()->SetPositionWithUndo(edit, start);
    const auto loudness = [&] {
        std::vector<int> velocities;
        for (const int key : {60, 62, 64, 65})
            velocities.push_back(Note(key).GetVelocity());
        return velocities;
    };
    midi.FlushChanges();
    const std::vector<int> before = loudness();
    // The 60 comes before the hairpin and the 62 is its first note, still at full loudness; the 64
    // is already softer. Were the hairpin to begin at the 60, the 62 would be softer as well.
    ASSERT_TRUE(before[0] == before[1] && before[2] < before[1]);
    Erase(0, 4 * Quarter - 1);
    Paste({0, 1, 1, MidiClipboard::PasteMode::Add, true});
    EXPECT_EQ(loudness(), before);
}

TEST_F(WriteBack, NotesUnderAnOctaveLineComeBackInTheirOctave)
{
    Compose({"4:72 4:74 4:76 4:77 | 1:r"});
    CLongChunkData::CreateWithUndo(edit, tags::OctaveLine, CAll8ChunkData::OctaveUp,
                                   {&Measure(0, 0), Event(0, 0, 1).GetPosition() - 1},
                                   {&Measure(0, 0), Event(0, 0, 2).GetPosition() + 1});
    // The two notes under the line are written as 74 and 76 and sound twelve semitones higher, as
    // 86 and 88. Written back without regard to the line, they would come out an octave too high.
    const std::string notes = "0+120:72 120+120:86 240+120:88 360+120:77";
    ASSERT_EQ(Notes(1), notes);
    Erase(0, 4 * Quarter - 1);
    Paste({0, 1, 1, MidiClipboard::PasteMode::Add, true});
    EXPECT_EQ(Notes(1), notes);
}

/// While they are written, the lines are still where they were among other notes.
TEST_F(WriteBack, NotesBesideGraceNotesComeBackInTheirOctave)
{
    Compose({"8:69 8:72 8:74 8:76 8:77 8:79 8:81 16:83 16:84"});
    // One line raises the events 5 and 6, the next lowers event 7, right beside it. A note taken
    // for its neighbour would thus be written in a wrong octave.
    CLongChunkData::CreateWithUndo(edit, tags::OctaveLine, CAll8ChunkData::OctaveUp,
                                   {&Measure(0, 0), Event(0, 0, 5).GetPosition() - 1},
                                   {&Measure(0, 0), Event(0, 0, 6).GetPosition() + 1});
    CLongChunkData::CreateWithUndo(edit, tags::OctaveLine, CAll8ChunkData::OctaveDown,
                                   {&Measure(0, 0), Event(0, 0, 7).GetPosition() - 1},
                                   {&Measure(0, 0), Event(0, 0, 7).GetPosition() + 1});
    // Three grace notes are put before each of these chords in turn. They push the notes apart, so
    // that on pasting a note may be near a line that isn't its own.
    for (const size_t chord : {1, 2, 3, 4, 5}) {
        const size_t steps = history.UndoCount();
        AddGraceNotes(Event(0, 0, chord), {70, 72, 74});
        const std::string events = ListEvents(0, 0);
        Erase(0, 4 * Quarter - 1);
        Paste({0, 1, 1, MidiClipboard::PasteMode::Add, true});
        EXPECT_EQ(ListEvents(0, 0), events) << chord;
        while (history.UndoCount() > steps)
            history.Undo();
    }
}

/// In the MIDI model the strokes of a trill stand between the two notes.
TEST_F(WriteBack, ATieBehindATrillOutlivesEditsBesideIt)
{
    Compose({"2:60 2:67~ | 4:67 4:r 2:65"});
    const CVerticalEventChunk& trilled = Event(0, 0, 1);
    CLongChunkData::CreateWithUndo(edit, tags::Trill, 0, {&Measure(0, 0), trilled.GetPosition() - 1},
                                   {&Measure(0, 0), trilled.GetPosition() + 1});
    // The 60 is lengthened to 360 ticks, into the time of the trilled note at 240, and then gets
    // its old length back. Each call writes the bar with the trill anew.
    Place(Note(60), 0, 3 * Quarter);
    Place(Note(60), 0, 2 * Quarter);
    // Only the later note is asked: a tie that was lost while its bar was converted would leave it
    // without a predecessor.
    EXPECT_NE(Event(0, 1, 0).CollectNotes().front()->GetPrevTiedNote(), nullptr) << ListShortScore(Manager(), 0);
}

TEST_F(WriteBack, TwoNotesOfOneKeyInAChordStayTwo)
{
    Compose({"8t:72 4t:74+76 4:r 2:r"});
    // The chord now has the key 74 twice. The edit that follows concerns another note of the same
    // bar, and writing that bar must not merge the two.
    Note(76).SetPitchWithUndo(edit, 74);
    ASSERT_EQ(Notes(1), "0+40:72 40+80:74 40+80:74");
    Place(Note(72), 2 * Quarter, Quarter);
    EXPECT_EQ(Notes(1), "40+80:74 40+80:74 240+120:72");
}

TEST_F(WriteBack, TupletsThatShowNoNumberGetNone)
{
    // Both cases are tried, so that neither hiding all numbers nor showing all of them would pass.
    for (const bool hidden : {true, false}) {
        Compose({"8t:60 8t:62 8t:64 8t:65 8t:67 8t:69 2:r"});
        // The tuplets are collected anew on each call, because the edit may replace those that
        // were there before it.
        const auto tuplets = [&] {
            std::vector<CLongChunkData*> found;
            for (const auto& spanner : Manager().GetStaff(0)->GetSpanners())
                found.push_back(spanner.get());
            return found;
        };
        for (CLongChunkData* tuplet : tuplets())
            tuplet->HideWithUndo(edit, hidden);
        midi.FlushChanges();
        // Ticks 40 to 79 are the second note of the first triplet, as each of its eighths lasts 40
        // ticks.
        CheckStep([&] { Erase(Quarter / 3, 2 * Quarter / 3 - 1); });
        EXPECT_EQ(ListShortScore(Manager(), 0), "8t:60 8t:r 8t:64 8t:65 8t:67 8t:69 2:r");
        for (const CLongChunkData* tuplet : tuplets())
            EXPECT_EQ(tuplet->IsHidden(), hidden);
    }
}

TEST_F(WriteBack, ATupletOverABarlineGoesOnce)
{
    Compose({"2:60 4:62 4:64 | 4:65 4:67 2:69"});
    const CVerticalEventChunk& last = Event(0, 0, 2);
    const CVerticalEventChunk& first = Event(0, 1, 0);
    {
        const EditLevel level(edit, undo::Properties);
        CreateTuplet(edit, {last.GetMeasure(), last.GetPosition() - 1}, {first.GetMeasure(), first.GetPosition() + 1});
    }
    midi.FlushChanges();
    // Makes sure that the tuplet reaches the note behind the barline. Both bars then meet it when
    // they are converted, yet it may be removed just once.
    ASSERT_EQ(Event(0, 1, 0).CollectNotes().front()->GetStem()->GetSpanners(tags::Tuplet).size(), 1u);
    CheckStep([&] { Erase(0, 8 * Quarter - 1); });
    EXPECT_TRUE(Manager().GetStaff(0)->GetSpanners().empty());
}

TEST_F(WriteBack, ANoteUnderAHairpinDoesNotWearOut)
{
    Compose({"4:60 4:62 4:64 4:65 | 1:67"});
    AddHairpin(Event(0, 0, 0), Event(0, 0, 3));
    const auto loudness = [&] {
        std::vector<int> velocities;
        for (const int key : {60, 62, 64, 65})
            velocities.push_back(Note(key).GetVelocity());
        return velocities;
    };
    const std::vector<int> before = loudness();
    ASSERT_EQ(before, std::vector<int>({85, 68, 51, 34}));
    // Each note is shortened to an eighth and lengthened again. If the played velocity were taken
    // for the written one, the hairpin would act on it twice: the 64 would fall from 51 to about
    // 30.
    for (const int key : {60, 64, 65}) {
        const int32_t start = Note(key).GetAbsoluteTime();
        Place(Note(key), start, Quarter / 2);
        Place(Note(key), start, Quarter);
        EXPECT_EQ(loudness(), before) << key;
    }
    Erase(0, 4 * Quarter - 1);
    Paste({0, 1, 1, MidiClipboard::PasteMode::Add, true});
    EXPECT_EQ(loudness(), before);

    // Its first note is the measure of all; the others have no say.
    const size_t steps = history.UndoCount();
    // The 62 gets its loudness from the hairpin, so setting it does nothing and not even an undo
    // step is made.
    Note(62).SetVelocityWithUndo(edit, 100);
    EXPECT_EQ(history.UndoCount(), steps);
    // The first note sets the level and the others follow in proportion: 50 gives 40, 30 and 20 at
    // 800, 600 and 400 permille.
    Note(60).SetVelocityWithUndo(edit, 50);
    EXPECT_EQ(loudness(), std::vector<int>({50, 40, 30, 20}));
}

TEST_F(WriteBack, TheOtherHandKeepsItsSoundAcrossTheStaves)
{
    // The left hand ends on the upper staff, which has a bass clef for that.
    Compose({"4:72 4:r 2:r", "4:45 4:47 4:48 4:50"});
    // The clef stands a little before the third beat, so the two notes of the left hand that are
    // moved up are read in the bass clef, while the first beats stay in the one before it.
    CClefChunk::Insert(edit, Measure(0, 0), Event(0, 0, 2).GetPosition() - 500, CClefChunk::Bass);
    for (const size_t index : {2, 3}) {
        auto& head = static_cast<CNoteChunk&>(*Event(1, 0, index).CollectNotes().front());
        head.SetPositionWithUndo(edit, PositionOnStaffAbove + StepOf(NotePositionAt(4)));
        head.SetMidiKeyWithUndo(edit, 53);
    }
    midi.FlushChanges();
    const std::string leftHand = "0+120:45 120+120:47 240+120:53 360+120:53";
    ASSERT_EQ(Notes(2), leftHand);

    // Adds a note to the upper staff and converts this staff alone. The lower one is checked at
    // once, as its last two heads stand among the notes that are written.
    const auto add = [&](int32_t time, int key) {
        const EditLevel level(edit, undo::AddNoteInMidiView);
        InsertMidiNoteWithUndo(edit, MidiMeasure(1, 0), Track(1).GetInstrument(), time, Quarter, key, 80);
        ConvertMidiMeasuresToScore({&MidiMeasure(1, 0)}, edit);
        EXPECT_EQ(Notes(2), leftHand) << ListShortScore(Manager(), 0);
    };
    // Both 54 and the 53 of the left hand are an F on the same line, so the heads at 53 must keep
    // sounding as naturals beside the new sharp.
    add(2 * Quarter, 54); // its sharp holds for the last note too
    add(Quarter, 65);
    EXPECT_EQ(Notes(1), "0+120:72 120+120:65 240+120:54");
    CheckStep([&] { Erase(0, 4 * Quarter - 1); });
    EXPECT_EQ(Notes(2), leftHand) << ListShortScore(Manager(), 0);
}

TEST_F(WriteBack, ANoteSoundsTheSameInAnotherVoice)
{
    // The music, the note by its key, the voice it goes to and the listing expected then. Rests
    // fill the gap it leaves and the time around it in the new voice, as in "4:60 4:r 2:64 & 4:r
    // 4:62 2:r". Where the other voice has a longer note at that time, as in the row with 2:50,
    // nothing changes.
    const struct
    {
        const char* music;
        int key;
        int voice;
        const char* expected;
    } cases[] = {
        {"2:r 2:74", 74, 3, "2:r 2:r & 2:r 2:74"},
        {"4:60 4:62 2:64", 62, 1, "4:60 4:r 2:64 & 4:r 4:62 2:r"},
        {"8t:60 8t:62 8t:64 2.:65", 60, 1, "8t:r 8t:62 8t:64 2.:65 & 8t:60 8t:r 8t:r 2.:r"},
        {"8t:60 8t:62 8t:64 8t:65 8t:67 8t:69 2:r & 4:r 4:50 2:r", 60, 1,
         "8t:r 8t:62 8t:64 8t:65 8t:67 8t:69 2:r & 8t:60 8t:r 8t:r 4:50 2:r"},
        {"4:60+64 2.:62", 60, 2, "4:64 2.:62 & 4:60 2.:r"},
        {"4:60~ 4:60 2:64", 60, 1, "4:r 4:r 2:64 & 4:60~ 4:60 2:r"},
        {"4:60 4:62 2:64 & 1:r", 62, 1, "4:60 4:r 2:64 & 4:r 4:62 2:r"},
        {"4:60 4:62 2:64 & 4:50 4:52 2:53", 62, 1, "4:60 4:r 2:64 & 4:50 4:52+62 2:53"},
        {"4:60 4:62 2:64 & 2:50 2:52", 62, 1, "4:60 4:62 2:64 & 2:50 2:52"}, // It has no room for it.
        {"1:60", 60, 1, "1:60"},
    };
    for (const auto& row : cases) {
        SCOPED_TRACE(row.music);
        // Only the first row needs a new score; the later ones use it again after everything has
        // been undone.
        if (midi.GetScore() == nullptr)
            MakeScore(1, 2);
        // Counted before the music is written, unlike in the other tests, so the loop at the end
        // removes the music of the row as well.
        const size_t steps = history.UndoCount();
        WriteShortScore(edit, Manager(), 0, row.music);
        const auto listSounds = [&] {
            // The notes of two voices may be listed in another order than before, so they are
            // compared without regard to order, but with time, length and key.
            const QStringList notes = QString::fromStdString(Notes(1)).split(u' ');
            return std::multiset<QString>(notes.begin(), notes.end());
        };
        const std::multiset<QString> sounds = listSounds();
        {
            const EditLevel level(edit, undo::ChangeVoice);
            Note(row.key).SetVoice(edit, row.voice);
        }
        EXPECT_EQ(listSounds(), sounds);
        // Compares just the beginning, since the listing goes on with the empty second bar.
        EXPECT_EQ(ListShortScore(Manager(), 0).substr(0, std::string(row.expected).size()), row.expected);
        EXPECT_EQ(ListShortScore(Manager(), 0).find('!'), std::string::npos);
        while (history.UndoCount() > steps)
            history.Undo();
        EXPECT_EQ(history.GetFailureCount(), 0u);
    }
}

TEST_F(WriteBack, TheCallerHearsOfANoteThatItsStaffHasNoPlaceFor)
{
    MakeScore(1, 1);
    Measure(0, 0).SetStartClefWithUndo(edit, CClefChunk::Percussion);
    midi.FlushChanges();
    const DrumSetMap& drums = Manager().GetStaff(0)->GetDrumSetMap();
    int key = 0;
    // A negative position means that the drum set has no place for the key. The first such key is
    // taken, and the assertion below makes sure that it is a valid one.
    while (drums.PositionForKey(Measure(0, 0).GetVisibleLineCount(), key) >= 0)
        ++key;
    ASSERT_LT(key, KeyCount);
    const EditLevel level(edit, undo::AddNoteInMidiView);
    CMidiNote* note = InsertMidiNoteWithUndo(edit, MidiMeasure(1, 0), Track(1).GetInstrument(), 0, Quarter, key, 80);
    ASSERT_NE(note, nullptr);
    // The note exists in the MIDI model, but no head can be made for it. The null result is how
    // the caller learns of that, so it has to be tested before use.
    EXPECT_EQ(WriteNoteBack(edit, *note), nullptr);
}

TEST_F(WriteBack, LengtheningKeepsNotesThatHaveNoLength)
{
    Open(MidiComposer().Track().Track().Note(0, 0, 60).Note(120, 70, 62).Finish());
    MidiQuantizer quantizer;
    quantizer.mode = MidiQuantizer::Lengthen;
    quantizer.QuantizeDurations(Track(1), 60, 60);
    // The note of length 0 comes out with 60 ticks instead of vanishing, and the one of 70 ticks
    // is lengthened to 120.
    EXPECT_EQ(Notes(1), "0+60:60 120+120:62");
}

TEST_F(WriteBack, ChordsOfSemitonesStandOnTwoLines)
{
    MakeScore(1, 1);
    const auto add = [&](int key) {
        const EditLevel level(edit, undo::AddNoteInMidiView);
        InsertMidiNoteWithUndo(edit, MidiMeasure(1, 0), Track(1).GetInstrument(), 0, Quarter, key, 80);
        // The bar is converted after each note, so the second one finds the first already written
        // and may have to change its spelling.
        ConvertMidiMeasuresToScore({&MidiMeasure(1, 0)}, edit);
    };
    const size_t steps = history.UndoCount();
    // Two notes a semitone apart must stand on different steps, as A# and B do. The first pairs
    // come in both orders, since the spelling must not depend on which note was there first.
    for (const auto& [first, second, expected] :
         {std::tuple(71, 70, "A# B "), {70, 71, "A# B "}, {60, 61, "C Db "}, {61, 60, "C Db "}, {64, 63, "D# E "}}) {
        add(first);
        add(second);
        std::string names;
        for (const CNoteBaseChunk* note : Event(0, 0, 0).CollectNotes()) {
            const auto& head = static_cast<const CNoteChunk&>(*note);
            names += "CDEFGAB"[head.ComputeDiatonicStep() % StepsInOctave];
            // Alterations of -1, 0 and 1 become the indices 0, 1 and 2. Anything beyond, such as a
            // double sharp, throws and fails the test.
            names += std::array{"b ", " ", "# "}.at(head.ComputeAlteration() + 1);
        }
        EXPECT_EQ(names, expected);
        while (history.UndoCount() > steps)
            history.Undo();
    }
}

TEST_F(WriteBack, AccidentalsThatOnlyRemindTheReaderStay)
{
    constexpr uint8_t Natural = CNoteChunk::Natural, InParentheses = Natural | CNoteChunk::InParentheses;
    Compose({"4:62 4:64 2:66 | 2:65+69 2:65"});
    const auto findSigns = [&] {
        std::vector<uint8_t> signs;
        for (const CVerticalEventChunk* event : Measure(0, 1).CollectVerticalEvents()) {
            for (const CNoteBaseChunk* note : event->CollectNotes()) {
                if (const auto sign = static_cast<const CNoteChunk*>(note)->GetAccidental(); sign != 0)
                    signs.push_back(sign);
            }
        }
        return signs;
    };
    // The F in the second bar is natural anyway, so both signs are mere reminders after the F
    // sharp of the first bar. A conversion that writes only the signs it needs would drop them.
    for (const auto& [event, sign] : {std::pair(0, Natural), std::pair(1, InParentheses)})
        static_cast<CNoteChunk*>(Event(0, 1, event).CollectNotes().front())->SetAccidentalWithUndo(edit, sign);
    struct Case
    {
        const char* edit;
        int key;
        int32_t time, length;
    };
    // The three edits write the second bar for different reasons: its own 69 shrinks to a quarter,
    // the 62 lasts 600 ticks and so 120 into it, and the 64 moves to its second beat at tick 600.
    for (const Case& each : {Case{"another note of the chord gets shorter", 69, 4 * Quarter, Quarter},
                             Case{"a note of the bar before lasts into it", 62, 0, 5 * Quarter},
                             Case{"a note of the bar before goes there", 64, 5 * Quarter, Quarter}}) {
        CheckStep([&] { Place(Note(each.key), each.time, each.length); });
        EXPECT_EQ(findSigns(), (std::vector{Natural, InParentheses})) << each.edit;
        history.Undo();
    }
}

TEST_F(WriteBack, WordsGoWithTheNotesOnWhichTheyAreSung)
{
    Compose({"4:60 4:62 8:64 8:65 4:67 | 1:r"});
    const char* const words[] = {"a", "b", "c", "d", "e"};
    {
        const EditLevel level(edit, undo::Properties);
        for (size_t i = 0; i < std::size(words); ++i)
            Event(0, 0, i).SetLyricWithUndo(edit, 0, {words[i], LyricSyllable::EndOfWord, 0});
    }
    const auto sung = [&](int bar) {
        std::string text;
        for (const CVerticalEventChunk* event : Measure(0, bar).CollectVerticalEvents())
            text += event->GetLyric(0).text.ToStdString() + " ";
        return text;
    };
    const auto select = [&](const std::vector<int>& keys) {
        midi.DeselectAll(true);
        for (const int key : keys)
            Note(key).Select();
        // Words are events of their own in the track. They have to be selected along with their
        // notes, or the clipboard would take the notes alone.
        SelectWordsOfSelectedNotes(Track(1));
        Track(1).SaveSelectionAll(true);
    };
    select({62, 64});
    clipboard.CopyTrack(Track(1));
    Paste({4 * Quarter, 1, 1, MidiClipboard::PasteMode::Add, true});
    EXPECT_EQ(sung(0), "a b c d e ");
    EXPECT_EQ(sung(1).substr(0, 4), "b c ");
}

TEST_F(WriteBack, SnappedLegatoStaysInItsBeats)
{
    // The 60 lasts 123 ticks, 3 more than a quarter. A tolerance of 20 lets it end at 120, while
    // without any it is lengthened to 180. The 64 with its 145 ticks is 25 over and gets 180 in
    // both cases.
    for (const auto& [tolerance, expected] :
         {std::pair(20, "0+120:60 120+120:62 240+180:64"), std::pair(0, "0+180:60 120+120:62 240+180:64")}) {
        Open(MidiComposer().Track().Track().Note(0, 123, 60).Note(118, 117, 62).Note(241, 145, 64).Finish());
        MidiQuantizer quantizer;
        quantizer.mode = MidiQuantizer::Lengthen;
        quantizer.tolerance = tolerance;
        quantizer.QuantizeDurations(Track(1), 60, 60);
        EXPECT_EQ(Notes(1), expected);
    }
}

/// Whatever a user does to some notes, all others begin, last and sound as before.
TEST_F(WriteBack, NoEditReachesNotesThatItIsNotAbout)
{
    using Sound = std::tuple<int, int32_t, int32_t, int, int>; // track, time, length, key, velocity
    // The score has what edits could disturb: a short first bar, triplets, ties, two voices and
    // rests. Grace notes, a hairpin across a barline and a dynamic sign are added below.
    Compose({"4:72 | 4:74 8:76 8:77 2:79 | 8t:72 8t:74 8t:76 4:77 2:76 | 4:79~ 8:79 8:77 4:76 4:74 | 2:72 2:74 | 1:r",
             "4:48 | 2:50 2:52 & 4:r 4:57 2:60 | 1:48 | 4:50 4:52 4:53 4:55 & 2:60 2:62 | 1:45 | 1:r"});
    Bar(0).SetParam(CSystem::FollowMetre, 0);
    AddGraceNotes(Event(0, 1, 1), {78});
    AddGraceNotes(Event(0, 3, 3), {78, 79});
    AddHairpin(Event(0, 1, 0), Event(0, 2, 2));
    InsertDynamic(edit, Measure(1, 3), 0, Event(1, 3, 2).GetPosition() - 1).SetVolumeWithUndo(edit, 40);
    document.GetScore().RelayoutParts();
    midi.FlushChanges();

    // The sounds by the ids of their notes, filled anew by each call of collect. The ids serve to
    // find the chosen note again in its track.
    std::map<int32_t, Sound> sounds;
    const auto collect = [&] {
        std::multiset<Sound> all;
        sounds.clear();
        for (CMidiTrack* track : midi.CollectTracks()) {
            for (CMidiTrackEvent* event : track->CollectEvents()) {
                const CMidiNote* note = AsNote(event);
                // Leaves out what follows from other notes or can't be edited by itself, since
                // that may change with the note on which it depends.
                if (note == nullptr || note->IsDependent() || !note->CanEdit(ValueMode::Original))
                    continue;
                // Takes the written values instead of the played ones, so that a changed hairpin
                // or trill doesn't count as a change of the notes under it.
                const Sound sound = {track->GetIndex(), note->GetOriginalAbsoluteTime(),
                                     note->GetTiedDuration(ValueMode::Original), note->GetPitch(),
                                     note->GetWrittenVelocity()};
                sounds[note->GetId()] = sound;
                all.insert(sound);
            }
        }
        return all;
    };

    const size_t steps = history.UndoCount();
    // The seed is fixed, so each run of the test makes the same edits and a failure can be
    // repeated.
    std::mt19937 random(1);
    const auto below = [&](size_t count) { return static_cast<int>(random() % count); };
    // The variable can raise the number of runs but not lower it below 60; if it isn't set, its
    // value counts as 0.
    for (int run = 0; run < std::max(qEnvironmentVariableIntValue("RANDOM_RUNS"), 60); ++run) {
        SCOPED_TRACE(run);
        // This call also fills the map from which the next line chooses, so it has to come first.
        std::multiset<Sound> others = collect();
        const auto edited = std::next(sounds.begin(), below(sounds.size()));
        const auto [track, time, length, key, velocity] = edited->second;
        // Erases through an iterator, which removes one entry. Erasing by value would drop every
        // equal sound, and the loss of such a note would go unnoticed.
        others.erase(others.find(edited->second));
        // A voice has one note of each key.
        for (auto other = others.begin(); other != others.end();)
            other = std::get<0>(*other) == track && std::get<3>(*other) == key ? others.erase(other) : std::next(other);
        CMidiNote* note = nullptr;
        for (CMidiTrackEvent* event : Track(track).CollectEvents())
            note = event->GetId() == edited->first ? AsNote(event) : note;
        ASSERT_NE(note, nullptr);
        // Kept for the message of a failure, as the edit overwrites the score.
        const std::string before = ListShortScore(Manager(), 0) + "\n" + ListShortScore(Manager(), 1);
        const int action = below(5);
        switch (action) {
        case 0:
            // Lengths run from 60 to 360 ticks in steps of an eighth.
            Place(*note, time, Quarter / 2 * (1 + below(6)));
            break;
        case 1:
            // Times run from 0 to 1740 ticks in steps of an eighth, which reaches over several
            // bars and may put the note on top of others.
            Place(*note, Quarter / 2 * below(30), length);
            break;
        case 2: {
            const EditLevel level(edit, undo::Cut);
            std::vector<CMidiMeasure*> touched;
            // Collected before the deletion, because afterwards there is no tie chain left to
            // follow.
            CollectTieChainMeasures(*note, touched);
            note->DeleteWithUndo(edit);
            ConvertMidiMeasuresToScore(touched, edit);
            break;
        }
        case 3: {
            const EditLevel level(edit, undo::ChangeVoice);
            note->SetVoice(edit, below(CStaff::VoiceCount));
            break;
        }
        default: {
            const EditLevel level(edit, undo::ChangeNoteVelocity);
            // Changes the key by -2 to 2 semitones; 0 is among them and should leave the score as
            // it is.
            note->SetPitchWithUndo(edit, key + below(5) - 2);
            break;
        }
        }
        document.GetScore().RelayoutParts();
        midi.FlushChanges();
        const std::multiset<Sound> after = collect();
        std::vector<Sound> lost;
        // Finds the notes that no longer exist with the same time, length, key and velocity. Both
        // sets are sorted, as set_difference requires. New sounds, such as that of the edited
        // note, are not reported.
        std::set_difference(others.begin(), others.end(), after.begin(), after.end(), std::back_inserter(lost));
        // The message is evaluated only if the check fails, so lost.front() is not reached while
        // the list is empty.
        EXPECT_TRUE(lost.empty()) << "action " << action << " on key " << key << " at " << time << "+" << length
                                  << " in track " << track << " changes " << lost.size() << " others, as key "
                                  << std::get<3>(lost.front()) << " at " << std::get<1>(lost.front()) << "+"
                                  << std::get<2>(lost.front()) << " with " << std::get<4>(lost.front()) << "\n"
                                  << before << "\nbecomes\n"
                                  << ListShortScore(Manager(), 0) << "\n"
                                  << ListShortScore(Manager(), 1);
        ASSERT_NO_FATAL_FAILURE(CheckInvariants(midi));
        // About every fourth run goes back to the first score; in between the edits pile up. After
        // a loss it goes back too, so that later runs don't build on a damaged score. The random
        // number is drawn first in either case, so a failure doesn't shift the edits that follow.
        if (below(4) == 0 || !lost.empty()) {
            while (history.UndoCount() > steps)
                history.Undo();
        }
    }
}

} // namespace

} // namespace vx
