// The model of a score: what it holds, how edits on either side reach the other, and the file that it gives.

#include "MIDI/Events/MidiChannelEvents.h"
#include "MIDI/Events/MidiParam.h"
#include "MIDI/Events/MidiTextEvents.h"
#include "MIDI/Files/MidiFileWriter.h"
#include "MIDI/MidiFixture.h"
#include "MIDI/MidiInstrument.h"
#include "MIDI/Operations/SingleEventEdits.h"
#include "Score/Chunks/Midi/MidiChunk.h"
#include "Score/Chunks/Signs/BarlineChunk.h"
#include "Score/Chunks/Signs/KeySignatureChunk.h"
#include "Score/Chunks/Signs/PedalChunk.h"
#include "Score/Chunks/Signs/TempoMarkChunk.h"
#include "Score/Chunks/Signs/TempoRubatoChunk.h"
#include "Score/Chunks/Signs/TimeSignatureChunk.h"
#include "Score/Operations/ChunkOperations.h"
#include "Score/ShortScore.h"

#include <gmock/gmock.h>

namespace vx {

namespace {

using testing::ElementsAre;

// Builds small scores through the fixture's helpers, changes them from the notation or the MIDI
// side, and compares the outcome as text. Tempos() and Notes() read the event model directly,
// while Save() or CMidiFileWriter together with RunMidicsv() turns a written file back into lines.
// Expected times rest on 120 ticks to a quarter, so a 4/4 bar takes 480. Staves, bars and voices
// count from 0, but track 0 holds tempos and metres, so staff 0 plays on track 1. Edits go through
// the shared edit object, and history.Undo() takes back the latest step first.
class ScoreToMidiTest : public MidiFixture
{
protected:
    // Changes one parameter of an event from text, as a user would by typing it. An edit may
    // replace events, so callers look the event up anew for each call instead of keeping a
    // reference.
    void Type(CMidiTrackEvent& event, int number, const char* text)
    {
        // The && chain stops at the first failure, so text that doesn't parse is not applied.
        // ASSERT_TRUE returns from the lambda alone; the calling test goes on after a failure.
        CheckStep([&] {
            const auto value = event.CreateParam(number);
            ASSERT_TRUE(value != nullptr && value->SetFromText(text) && value->Apply(edit));
        });
    }

    // Lists the tempo events of track 0 as "time:bpm " in the order of CollectEvents(). Each entry
    // ends with a space, the last one too, so expected strings need that trailing space.
    std::string Tempos()
    {
        std::string text;
        for (CMidiTrackEvent* event : Track(0).CollectEvents()) {
            if (const auto* tempo = dynamic_cast<CMidiTempo*>(event))
                text += std::to_string(tempo->GetAbsoluteTime()) + ":" + std::to_string(tempo->GetBpm()) + " ";
        }
        return text;
    }
};

TEST_F(ScoreToMidiTest, EveryObjectHasItsPartner)
{
    // The ossia takes index 1 and pushes the second staff to index 2. Ossias get no track of their
    // own, so staff 2 still belongs to track 2 and the count stays at two.
    MakeScore(2, 3);
    Manager().InsertStaffWithUndo(edit, CStaff::OssiaBelow, 1);
    const std::vector<CNoteChunk*> notes = Write(2, 1, duration::Half, {60, 66});

    ASSERT_EQ(Part().GetTrackCount(true), 2);
    // FindNote takes a time within its bar: the second half note starts at 240 there, although the
    // bar itself begins at 480. Both directions of each link are checked below, since either side
    // must find the other.
    std::vector<std::pair<CScoreObject*, CMidiObject*>> pairs = {
        {&document.GetScore(), &midi},        {&Manager().GetPart(), &Part()},
        {&Bar(2), Part().GetSystem(2)},       {Manager().GetStaff(2), &Track(2)},
        {&Measure(2, 1), &MidiMeasure(2, 1)}, {notes[1], MidiMeasure(2, 1).FindNote(240, 66)}};
    for (const auto& [scoreObject, midiObject] : pairs) {
        ASSERT_NE(midiObject, nullptr);
        EXPECT_EQ(scoreObject->GetPartner(), midiObject);
        EXPECT_EQ(midiObject->GetPartner(), scoreObject);
    }
    // Track 1 has no notes, yet it ends with the score: 3 bars of 480 make 1440.
    EXPECT_EQ(Track(1).GetEndOfTrack()->GetAbsoluteTime(), 1440);

    // A track announces an instrument for as long as it uses it.
    EXPECT_EQ(First(2, status::ProgramChange).GetInstrument(), &Manager().GetStaff(2)->GetVoiceInstrument(0));
    // The latest step is the writing of the notes. Without them nothing uses the instrument, so
    // its program change has to go as well.
    history.Undo();
    EXPECT_EQ(Track(2).FindNextEvent(nullptr, status::ProgramChange), nullptr);
}

TEST_F(ScoreToMidiTest, AnUpbeatLastsAsLongAsTheMusicOnItsOssia)
{
    MakeScore(1, 2);
    Write(0, 0, duration::Quarter, {60});
    // With FollowMetre off, the bar lasts as long as its music instead of a full 4/4: one quarter,
    // so bar 1 starts at 120.
    Bar(0).SetParam(CSystem::FollowMetre, 0);
    Manager().InsertStaffWithUndo(edit, CStaff::OssiaBelow, 1);
    midi.FlushChanges();
    ASSERT_EQ(Part().GetSystem(1)->GetStartTime(), 120);
    {
        // The block closes the edit level before the start time is read again. The half rest on
        // the ossia is now the longest content of bar 0, which moves bar 1 from 120 to 240.
        const EditLevel level(edit, undo::InsertRest);
        InsertRest(edit, InsertVerticalEvent(edit, Measure(1, 0), 1000), 0, duration::Half);
    }
    EXPECT_EQ(Part().GetSystem(1)->GetStartTime(), 240);
}

TEST_F(ScoreToMidiTest, NotesFollowWhatIsInForce)
{
    MakeScore(1, 4);
    // The F sharp at 240 is the last note of bar 0. It is kept because the tie below has to start
    // from it.
    CNoteChunk& sharp = *Write(0, 0, duration::Half, {64, 66}).back();
    Write(0, 1, duration::Half, {65, 65});
    Write(0, 3, duration::Whole, {65});
    // Notes() gives start+duration:key. The sharp of bar 0 ends at the barline, so the Fs of bar 1
    // sound as 65 again.
    EXPECT_EQ(Notes(1), "0+240:64 240+240:66 480+240:65 720+240:65 1440+480:65");

    // The tie joins 240+240 and 480+240 into 240+480, and the joined note keeps key 66 across the
    // barline. The second F of bar 1 is not tied and stays at 65.
    sharp.TieToNextWithUndo(edit, false);
    EXPECT_EQ(Notes(1), "0+240:64 240+480:66 720+240:65 1440+480:65");
    // One sharp in the key raises the untied F at 720 and the one in bar 3 from 65 to 66.
    Measure(0, 1).SetKeySignatureWithUndo(edit, 1, false);
    EXPECT_EQ(Notes(1), "0+240:64 240+480:66 720+240:66 1440+480:66");
    // The head in bar 3 stays on its place on the staff, but the bass clef reads that place as A,
    // key 45, instead of F sharp. A clef changes the sound of the notes behind it, not only their
    // look.
    CClefChunk::Insert(edit, Measure(0, 2), 0, CClefChunk::Bass);
    // Bars 2 and 3 shrink to 360 each, so bar 3 starts at 960 + 360 = 1320 and its whole note
    // lasts 360 instead of 480.
    Bar(2).SetTimeSignatureWithUndo(edit, 3, 4); // the whole note is cut at the barline
    EXPECT_EQ(Notes(1), "0+240:64 240+480:66 720+240:66 1320+360:45");
    // Bar 2 now stands for three bars of 3/4: 960 + 3 * 360 = 2040 is the new start of bar 3.
    Bar(2).SetMultiRestWithUndo(edit, 3);
    EXPECT_EQ(Notes(1), "0+240:64 240+480:66 720+240:66 2040+360:45");
    // The multi-bar rest counts with its full length: bars 1 and 2, then 3 to 5 for the rest, so
    // the last bar is number 6. Bars and beats are shown from 1.
    EXPECT_EQ(midi.FormatTime(2040), "6:1:0000");
    CheckInvariants(midi);
}

TEST_F(ScoreToMidiTest, ATempoOverAnEmptyBarBeginsAtTheBeatWhereItStands)
{
    // An empty bar has no notes to give a time to a position, so the time comes from the share of
    // the width. At 10 percent the mark falls on the first beat; at 55 percent it falls on the
    // third, 480 + 240 = 720.
    MakeScore(2, 3);
    for (const int bar : {0, 1})
        CTempoMarkChunk::Insert(edit, Measure(0, bar), MeasureWidth * (bar == 0 ? 10 : 55) / 100)
            ->ChangeWithUndo(edit, duration::Quarter, 0, 60 + bar);
    // The leading 0:100 is the default tempo of the score. It stays in the model beside a mark at
    // the same time.
    EXPECT_EQ(Tempos(), "0:100 0:60 720:61 ");
    Write(1, 1, duration::Quarter, {60, 60, 60, 60});
    EXPECT_EQ(Tempos(), "0:100 0:60 720:61 ") << "the other staff does not matter";

    const std::vector<std::string> file = RunMidicsv(Save());
    // The model holds three tempos, two of them at 0. The file may have just one for each time,
    // which leaves two.
    EXPECT_EQ(std::count_if(file.begin(), file.end(), [](const auto& line) { return line.find("Tempo") != line.npos; }),
              2)
        << "other programs may take the first of several";
}

/// Other programs count the bars of a file by its metres.
TEST_F(ScoreToMidiTest, TheMetresOfAFileSayWhereTheBarsBegin)
{
    // The bars last 120, 480 and 360 ticks and are played twice, so the first pass ends at 960 and
    // the second at 1920.
    MakeScore(1, 5); // An upbeat is repeated with the two bars behind it, and the second one lacks it.
    Bar(3).SetTimeSignatureWithUndo(edit, 3, 4);
    Bar(2).GetEndBarline()->SetParam(CBarlineChunk::KindParam, CBarlineChunk::EndRepeat);
    for (const int bar : {0, 2})
        Bar(bar).SetParamWithUndo(edit, CSystem::FollowMetre, 0);
    Write(0, 0, duration::Quarter, {60});
    Write(0, 1, duration::Whole, {60});
    Write(0, 2, duration::Quarter, {60, 60, 60});

    std::string metres;
    for (const std::string& line : RunMidicsv(Save())) {
        if (line.find("Time_signature") != std::string::npos)
            metres += line + "; ";
    }
    // The second field after the name is the power of two of the denominator, so "1, 2" is 1/4.
    // Bar 2 and the repeated upbeat fill one 4/4 bar from 600 to 1080, which needs no new metre.
    // In the second pass bar 2 begins at 1560 without an upbeat behind it and becomes 3/4; bar 3
    // has the same metre and adds no line.
    EXPECT_EQ(metres, "1, 0, Time_signature, 1, 2, 24, 8; 1, 120, Time_signature, 4, 2, 24, 8; "
                      "1, 1560, Time_signature, 3, 2, 24, 8; ");
}

TEST_F(ScoreToMidiTest, TemposComeFromMarksOfAllStaves)
{
    MakeScore(2, 3);
    CTempoMarkChunk& mark = *CTempoMarkChunk::Insert(edit, Measure(1, 1), 0);
    // A dotted quarter at 80 is 80 * 1.5 = 120 quarters a minute.
    mark.ChangeWithUndo(edit, duration::Quarter, 1, 80);
    // A rubato of 100 raises the tempo in force by a tenth, here from 120 to 132.
    CTempoRubatoChunk& rubato = *CTempoRubatoChunk::Insert(edit, Measure(0, 2), 0, 100);
    EXPECT_EQ(Tempos(), "0:100 480:120 960:132 ");
    // The tempo is set as an absolute number but depends on the 120 in force. Uneven values show
    // that the way there and back loses nothing by rounding.
    for (const int32_t tempo : {103, 119, 121, 137}) {
        rubato.SetTempoWithUndo(edit, tempo);
        EXPECT_EQ(rubato.GetTempo(), tempo);
    }
    rubato.SetRubatoWithUndo(edit, 100);
    // Without the mark the rubato is measured from the default again: a tenth above 100 gives 110.
    mark.DeleteWithUndo(edit);
    EXPECT_EQ(Tempos(), "0:100 960:110 ");
}

TEST_F(ScoreToMidiTest, ATempoBeginsWithTheSmallNotesThatDelayItsNote)
{
    MakeScore(1, 2);
    for (const int bar : {0, 1}) {
        // The first of three quarters becomes the small note, an acciaccatura in bar 0 and an
        // appoggiatura in bar 1. The tempo mark is placed at the note behind it.
        CVerticalEventChunk& small = *Write(0, bar, duration::Quarter, {60, 62, 64}).front()->GetVerticalEvent();
        small.SetGraceWithUndo(edit, bar == 0 ? CVerticalEventChunk::Acciaccatura : CVerticalEventChunk::Appoggiatura);
        CTempoMarkChunk::Insert(edit, Measure(0, bar), Measure(0, bar).GetNextVerticalEvent(&small)->GetPosition())
            ->ChangeWithUndo(edit, duration::Quarter, 0, 60 + bar);
    }
    // The marked notes sound later than their barlines because of the small notes, yet the tempos
    // stand at 0 and 480, where the small notes begin.
    EXPECT_EQ(Tempos(), "0:100 0:60 480:61 ");
}

/// Only the upper one of them counts, and the user may change the other.
TEST_F(ScoreToMidiTest, ATempoThatTwoPlayersHaveChangesForBoth)
{
    MakeScore(2, 2);
    // The return type has to be written out: by default the lambda would return a copy, and the
    // change below would not reach the mark in the score.
    const auto put = [&](int staff) -> CTempoMarkChunk& {
        CTempoMarkChunk& mark = *CTempoMarkChunk::Insert(edit, Measure(staff, 1), 0);
        mark.ChangeWithUndo(edit, duration::Quarter, 0, 80);
        return mark;
    };
    put(0);
    CTempoMarkChunk& lower = put(1);
    // Half notes at 33 make 66 quarters a minute. The call goes to the lower mark, and the upper
    // one has to follow.
    CheckStep([&] { lower.ChangeForAllWithUndo(edit, duration::Half, 0, 33); });
    EXPECT_EQ(Tempos(), "0:100 480:66 480:66 ");
    // A tempo event shows quarters a minute whatever note value its mark uses. Changing one of the
    // two events at 480 changes both.
    Type(*Track(0).FindEventAt(480, status::Meta, meta::Tempo), param::Data1, "72");
    EXPECT_EQ(Tempos(), "0:100 480:72 480:72 ");
}

TEST_F(ScoreToMidiTest, EditsOfEventsChangeTheScore)
{
    MakeScore(1, 3);
    CNoteChunk& head = *Write(0, 0, duration::Whole, {60}).front();
    CMidiInstrument* instrument = Track(1).GetInstrument();

    // The first tempo event stands for the default of the score and not for a mark, so the edit
    // changes the default and adds no second tempo.
    Type(First(0, status::Meta, meta::Tempo), param::Data1, "72");
    EXPECT_EQ(document.GetScore().GetDefaultQuarterTempo(), 72);
    EXPECT_EQ(Tempos(), "0:72 ");
    // The value is microseconds per quarter: 60000000 / 400000 = 150 a minute. The score needs a
    // mark to hold it, which is hidden because nobody wrote it as notation.
    CheckStep([&] { CMidiTempo::InsertWithUndo(edit, MidiMeasure(1, 1), 0, 400000); });
    EXPECT_TRUE(Measure(0, 1).FindChunkByTag(tags::TempoMark)->IsHidden());
    // Bar 3, beat 1, tick 0 is time 960. The new time takes the mark from bar 1 to bar 2.
    Type(*Track(0).FindEventAt(480, status::Meta, meta::Tempo), param::Time, "3:1:0");
    EXPECT_EQ(Tempos(), "0:72 960:150 ");

    CheckStep([&] { Part().GetSystem(1)->SetKeySignatureWithUndo(edit, -2, CMidiMetaKeySignature::Minor); });
    // Typing a new count of sharps replaces the key value but must leave the mode alone, which the
    // score side of the key value does not show. The check of the mode below covers that.
    Type(First(1, status::Meta, meta::KeySignature), param::Data1, "3 #");
    EXPECT_EQ(Measure(0, 2).GetKeySignature()->GetKeyValue(), 3);
    EXPECT_EQ(First<CMidiMetaKeySignature>(1, status::Meta, meta::KeySignature).GetMode(),
              CMidiMetaKeySignature::Minor);
    // Five quarters make a bar of 600 ticks. The metre holds for the bars behind it too, so three
    // bars end at 1800.
    Type(First(0, status::Meta, meta::TimeSignature), param::Data1, "5");
    EXPECT_EQ(Bar(2).GetTimeSignature()->GetSignature().numerator, 5);
    EXPECT_EQ(midi.GetEndTime(), 1800);

    // Octaves are numbered so that key 60 is C-5, which makes F#-5 key 66.
    Type(First(1, status::NoteOn), param::Pitch, "F#-5");
    EXPECT_EQ(head.GetMidiKey(), 66);
    // Channels are shown from 1 and voices count from 0, so channel 3 moves the note to voice 2.
    // The program change at the end of this test is therefore read from that voice.
    Type(First(1, status::NoteOn), param::Channel, "3");
    EXPECT_EQ(head.GetVoice(), 2);
    // Tick 10 lies within the whole note at 0, and the syllable goes to that note. The hyphen
    // means that the word goes on; the space in the next text ends it, and neither becomes part of
    // the stored syllable.
    CheckStep([&] { CMidiLyricText::InsertLyricWithUndo(edit, MidiMeasure(1, 0), 10, "Glo-"); });
    Type(First(1, status::Meta, meta::Lyric), param::Data1, "ria ");
    // One note has one syllable in a verse, so inserting where a lyric already stands returns the
    // existing event.
    EXPECT_EQ(InsertNewEventWithUndo(edit, Track(1), {status::Meta, meta::Lyric, 0}),
              &First(1, status::Meta, meta::Lyric));
    EXPECT_EQ(head.GetVerticalEvent()->GetLyric(0).text, "ria");

    CheckStep([&] { InsertMidiPitchBendWithUndo(edit, MidiMeasure(1, 0), instrument, 77, -100); });
    Type(First(1, status::PitchBend), param::Data1, "200");
    // Bars are 600 long since the metre became 5/4, so bar 2, beat 1, tick 13 is 613. The bend has
    // no sign of its own in the notation and is kept in a chunk of the bar, which moves with it to
    // bar 1.
    Type(First(1, status::PitchBend), param::Time, "2:1:13");
    EXPECT_EQ(First(1, status::PitchBend).GetAbsoluteTime(), 613);
    EXPECT_EQ(static_cast<CMidiChunk*>(Measure(0, 1).FindChunkByTag(tags::PitchBend))->GetEventData().value2, 200);
    CheckStep([&] { First(1, status::PitchBend).DeleteWithUndo(edit); });
    EXPECT_EQ(Measure(0, 1).FindChunkByTag(tags::PitchBend), nullptr);

    // The program change follows from the instrument that the notes use, so it offers no time to
    // edit.
    EXPECT_EQ(First(1, status::ProgramChange).CreateParam(param::Time), nullptr);
    Type(First(1, status::ProgramChange), param::Data1, "Violin");
    EXPECT_EQ(Manager().GetStaff(0)->GetVoiceProgram(2), 40);
}

TEST_F(ScoreToMidiTest, ANoteEditedAsMidiStaysSoUntilItIsUndone)
{
    MakeScore(1, 2);
    const std::vector<CNoteChunk*> heads = Write(0, 0, duration::Half, {60, 62});
    // The note moves from 0 to 400 and lasts 300, across the barline at 480. Notation alone would
    // not yield these times, so rendering it all again must not overwrite them.
    CheckStep([&] { First<CMidiNote>(1, status::NoteOn).SetTimeAndTiedDurationWithUndo(edit, 400, 300); });
    midi.RerenderAll();
    EXPECT_EQ(Notes(1), "240+240:62 400+300:60");
    history.Undo();
    // After the undo, the head must again be linked with a note at its written time.
    EXPECT_EQ(heads[0]->GetPartner(), MidiMeasure(1, 0).FindNote(0, 60));
}

TEST_F(ScoreToMidiTest, AFileHasThePlayedOrderAndNoNoteHangs)
{
    // |: C | [1. D tied on :| [2. D | E, and the second staff ties into a bar that repeats its own.
    MakeScore(2, 4);
    Write(0, 0, duration::Whole, {60});
    CNoteChunk& tied = *Write(0, 1, duration::Whole, {62}).front();
    Write(0, 2, duration::Whole, {62});
    Write(0, 3, duration::Half, {64});
    tied.TieToNextWithUndo(edit, false);
    // This tie leads into bar 3, which then repeats bar 2 and strikes its note anew.
    Write(1, 2, duration::Whole, {48}).front()->TieToNext(edit, *Write(1, 3, duration::Whole, {48}).front(), false);
    Measure(1, 3).SetRepeatLastWithUndo(edit, true);
    // Ending numbers are a bit mask: 1 is the first ending and 2, the second bit, is the second
    // one.
    Bar(1).GetStartBarline()->SetEndingNumbersWithUndo(edit, 1);
    Bar(2).GetStartBarline()->SetEndingNumbersWithUndo(edit, 2);
    Bar(2).GetStartBarline()->SetEndingClosedWithUndo(edit, true);
    Bar(2).GetEndBarline()->SetEndingClosedWithUndo(edit, true);
    Manager().GetStaff(1)->SetVoiceInstrumentWithUndo(edit, 0, 42);
    Manager().GetStaff(1)->SetNamesWithUndo(edit, "Cello", "Vc.");
    Measure(0, 3).SelectMeasure(); // what is selected is played alone, but not saved alone

    const std::vector<std::string> lines = RunMidicsv(Save());
    // The bars are played as 0, 1, 0, 2, 3 and start at 0, 480, 960, 1440 and 1920. Bar 1 is
    // followed by bar 0, so its tie has nothing to lead into and the D is struck again at 1440.
    EXPECT_THAT(LinesOf(lines, "Note_on_c"),
                ElementsAre("2, 0, 0, 60, 85", "2, 480, 0, 62, 85", "2, 960, 0, 60, 85", "2, 1440, 0, 62, 85",
                            "2, 1920, 0, 64, 85", "3, 1440, 1, 48, 85", "3, 1920, 1, 48, 85"));
    // Each of the seven notes has its end. The tied D stops at 960, where the repeat jumps back,
    // and the 48 stops at 1920, where the repeated bar strikes it again.
    EXPECT_THAT(LinesOf(lines, "Note_off_c"),
                ElementsAre("2, 480, 0, 60, 85", "2, 960, 0, 62, 85", "2, 1440, 0, 60, 85", "2, 1920, 0, 62, 85",
                            "2, 2160, 0, 64, 85", "3, 1920, 1, 48, 85", "3, 2400, 1, 48, 85"));
    EXPECT_THAT(LinesOf(lines, "End_track"), ElementsAre("1, 2400", "2, 2400", "3, 2400"));
    EXPECT_THAT(LinesOf(lines, "Program_c"), testing::Contains("3, 0, 1, 42"));
    EXPECT_THAT(LinesOf(lines, "Title_t"), testing::Contains("3, 0, \"Cello\""));

    // Format 0 puts the tracks into one, with the same seven note ends and a single end of track.
    const std::vector<std::string> merged = RunMidicsv(Save({0}));
    EXPECT_EQ(LinesOf(merged, "Note_off_c").size(), 7u);
    EXPECT_THAT(LinesOf(merged, "End_track"), ElementsAre("1, 2400"));
}

TEST_F(ScoreToMidiTest, MusicSoundsAsHighAsATablatureAndBack)
{
    constexpr int32_t NylonGuitar = 9, BbClarinet = 28, Violin = 49;
    MakeScore(4, 1);
    for (const int staff : {0, 1, 2})
        Write(staff, 0, duration::Quarter, {55, 76, 100});
    const auto keysHeard = [&] {
        std::vector<std::string> heard;
        for (const std::string& note :
             LinesOf(RunMidicsv(Save()), "Note_on_c")) // "track, time, channel, key, velocity"
            heard.push_back(QString::fromStdString(note).section(QLatin1String(", "), 3, 3).toStdString());
        return heard;
    };
    const auto keysWritten = [&](int staff) {
        std::vector<int> keys;
        for (const CVerticalEventChunk* event : Measure(staff, 0).CollectVerticalEvents())
            keys.push_back(event->CollectNotes().front()->GetMidiKey());
        return keys;
    };

    const int32_t instruments[] = {Violin, BbClarinet, NylonGuitar};
    for (const int staff : {0, 1, 2})
        Manager().GetStaff(staff)->SetTemplateWithUndo(edit, instruments[staff]);
    const auto check = [&] {
        // The violin sounds as written, the clarinet two semitones lower and the guitar an octave
        // lower: 55 becomes 53 and 43. The written keys stay equal on the three staves, and
        // neither conversion may change either list.
        EXPECT_THAT(keysHeard(), ElementsAre("55", "76", "100", "53", "74", "98", "43", "64", "88"));
        for (const int staff : {0, 1, 2})
            EXPECT_THAT(keysWritten(staff), ElementsAre(55, 76, 100)) << staff;
    };
    check();
    const std::string before = ListModel(midi);
    for (const int staff : {0, 1, 2})
        Manager().GetStaff(staff)->ConvertToTablatureWithUndo(edit, 6, {}, true);
    check();
    for (const int staff : {0, 1, 2})
        Manager().GetStaff(staff)->ConvertFromTablatureWithUndo(edit);
    check();
    // Three conversions to tablature and three back are six steps; the templates set before them
    // stay.
    for (int step = 0; step < 6; ++step)
        history.Undo();
    EXPECT_TRUE(SameListing(ListModel(midi), before));

    // Nothing has sounded on the last staff yet: its frets are those of a guitar.
    Manager().GetStaff(3)->ConvertToTablatureWithUndo(edit, 6, {}, true);
    EXPECT_EQ(Manager().GetStaff(3)->GetVoiceInstrument(0).GetTranspose(), -12);
}

TEST_F(ScoreToMidiTest, FilesHaveOnlyWhatTheMixerLetsThrough)
{
    MakeScore(1, 1);
    WriteShortScore(edit, Manager(), 0, "1:72 & 1:60");
    const auto listKeys = [&] {
        std::string keys;
        for (const std::string& line : RunMidicsv(CMidiFileWriter(midi).WritePorts().front())) {
            // The name takes 9 characters and its separator 2, so place + 11 is the channel. The
            // next separator leads to the key, and three characters take a two-digit key with its
            // comma.
            if (const size_t place = line.find("Note_on_c"); place != std::string::npos)
                keys += line.substr(line.find(", ", place + 11) + 2, 3);
        }
        return keys;
    };
    EXPECT_EQ(listKeys(), "72,60,");
    CMidiInstrument& upper = Manager().GetStaff(0)->GetVoiceInstrument(0);
    upper.SetSolo(true);
    EXPECT_EQ(listKeys(), "72,");
    // WriteBytes() states the silence of the other voice as volume 0, controller 7, on its own
    // channel 1, and leaves the solo voice on channel 0 without such a line.
    const std::vector<std::string> levels = LinesOf(RunMidicsv(CMidiFileWriter(midi).WriteBytes()), "Control_c");
    EXPECT_EQ(std::count(levels.begin(), levels.end(), "2, 0, 1, 7, 0"), 1);
    EXPECT_EQ(std::count(levels.begin(), levels.end(), "2, 0, 0, 7, 0"), 0);
    // The solo ends before the mute begins, so that the last list shows the effect of the mute
    // alone.
    upper.SetSolo(false);
    upper.SetMute(true);
    EXPECT_EQ(listKeys(), "60,");
}

TEST_F(ScoreToMidiTest, AVoiceThatChangesItsProgramLeavesThatOfItsNeighbourInFiles)
{
    constexpr int Harmonium = 20;
    MakeScore(1, 2);
    WriteShortScore(edit, Manager(), 0, "1:72 & 1:60 | 1:72 & 1:60");
    EXPECT_THAT(LinesOf(RunMidicsv(Save()), "Note_on_c"), testing::Each(testing::HasSubstr(", 0, "))) << "one channel";
    MidiChunkData change;
    change.value2 = Harmonium;
    {
        const EditLevel level(edit, undo::Properties);
        CMidiChunk::Insert(edit, Measure(0, 1), tags::ProgramChange, change);
    }
    const std::vector<std::string> lines = RunMidicsv(Save());
    // A program change acts on a whole channel. As soon as one voice has its own, the voices need
    // separate channels from the start, or the lower one would turn to program 20 at 480 as well.
    EXPECT_THAT(LinesOf(lines, "Program_c"), ElementsAre("2, 0, 0, 0", "2, 0, 1, 0", "2, 480, 0, 20"));
    EXPECT_THAT(LinesOf(lines, "Note_on_c"),
                ElementsAre("2, 0, 0, 72, 85", "2, 0, 1, 60, 85", "2, 480, 0, 72, 85", "2, 480, 1, 60, 85"));
}

TEST_F(ScoreToMidiTest, FilesHoldANoteThatAnotherVoiceLeavesEarlier)
{
    MakeScore(1, 1);
    // Both voices strike key 60 at time 0 on one channel; one leaves it after a half note and the
    // other holds it for the whole bar.
    WriteShortScore(edit, Manager(), 0, "2:60 2:64 & 1:60");
    const auto listEnds = [&](bool notated) {
        const MidiFileOptions options = {1, notated};
        return LinesOf(RunMidicsv(Save(options)), "Note_off_c");
    };
    // A note end at 240 would also silence the whole note of the other voice, so the played form
    // delays it to 480. The notated form keeps the written length of 240.
    EXPECT_THAT(listEnds(false), ElementsAre("2, 480, 0, 60, 85", "2, 480, 0, 64, 85", "2, 480, 0, 60, 85"));
    EXPECT_THAT(listEnds(true), ElementsAre("2, 240, 0, 60, 85", "2, 480, 0, 64, 85", "2, 480, 0, 60, 85"));
}

TEST_F(ScoreToMidiTest, FilesKeepTheLevelsOfTheMixerWithoutTheBarThatStatedThem)
{
    MakeScore(1, 2);
    Write(0, 0, duration::Whole, {60});
    Write(0, 1, duration::Whole, {62});
    const auto listLevels = [&] { return LinesOf(RunMidicsv(Save()), "Control_c"); };
    EXPECT_THAT(listLevels(), ElementsAre()); // nobody has mixed it

    CMidiInstrument& instrument = Manager().GetStaff(0)->GetVoiceInstrument(0);
    instrument.SetVolume(26);
    instrument.SetPan(30);
    // The controller takes 14 bits, so 26 << 7 = 3328 puts 26 into the upper seven, which are what
    // the file shows for controller 7.
    instrument.SetControllerWithUndo(edit, 0, controller::Volume, 26 << 7);
    EXPECT_THAT(listLevels(), ElementsAre("2, 0, 0, 10, 30", "2, 0, 0, 7, 26"));
    // The volume was stated in the bar that goes. The file must still open with it, because the
    // mixer holds the level too.
    Bar(0).DeleteWithUndo(edit);
    EXPECT_THAT(listLevels(), ElementsAre("2, 0, 0, 10, 30", "2, 0, 0, 7, 26"));
}

TEST_F(ScoreToMidiTest, FilesSingEachPassWithItsVerse)
{
    MakeScore(1, 2);
    const std::vector<CNoteChunk*> heads = Write(0, 0, duration::Half, {60, 62});
    const auto sing = [&](CNoteChunk& head, int verse, const char* word) {
        head.GetVerticalEvent()->SetLyricWithUndo(edit, verse, {word, LyricSyllable::EndOfWord, 0});
    };
    sing(*heads[0], 0, "down");
    sing(*heads[0], 1, "gold");
    sing(*heads[1], 1, "hair"); // one note more than in the first verse
    sing(*Write(0, 1, duration::Half, {64})[0], 0, "refrain");
    Bar(1).GetEndBarline()->SetParamWithUndo(edit, CBarlineChunk::KindParam, CBarlineChunk::EndRepeat);
    // A pass lasts 960. The second verse has no word in bar 1, so the refrain of the first is sung
    // again at 1440. The first verse has nothing on the second note, so no line stands at 240.
    EXPECT_EQ(LinesOf(RunMidicsv(CMidiFileWriter(midi).WriteBytes()), "Lyric_t"),
              (std::vector<std::string>{"2, 0, \"down \"", "2, 480, \"refrain \"", "2, 960, \"gold \"",
                                        "2, 1200, \"hair \"", "2, 1440, \"refrain \""}));
}

TEST_F(ScoreToMidiTest, FilesReturnToTheKeyOfARepeatedSection)
{
    MakeScore(1, 3);
    for (int bar = 0; bar < 3; ++bar)
        Write(0, bar, duration::Whole, {60});
    Measure(0, 0).SetKeySignatureWithUndo(edit, 0, false);
    Measure(0, 2).SetKeySignatureWithUndo(edit, 3, false);
    Bar(2).GetEndBarline()->SetParamWithUndo(edit, CBarlineChunk::KindParam, CBarlineChunk::EndRepeat);
    // The jump back at 1440 restates the key of bar 0; without that line the second pass would
    // keep three sharps until 2400.
    EXPECT_EQ(LinesOf(RunMidicsv(CMidiFileWriter(midi).WriteBytes()), "Key_signature"),
              (std::vector<std::string>{"2, 0, 0, \"major\"", "2, 960, 3, \"major\"", "2, 1440, 0, \"major\"",
                                        "2, 2400, 3, \"major\""}));
}

TEST_F(ScoreToMidiTest, FilesReturnToTheSoundOfARepeatedSection)
{
    MakeScore(1, 3);
    for (int bar = 0; bar < 3; ++bar)
        Write(0, bar, duration::Whole, {60});
    MidiChunkData change;
    change.value2 = 20;
    {
        const EditLevel level(edit, undo::Properties);
        CMidiChunk::Insert(edit, Measure(0, 2), tags::ProgramChange, change);
    }
    Bar(0).GetEndBarline()->SetParamWithUndo(edit, CBarlineChunk::KindParam, CBarlineChunk::StartRepeat);
    Bar(2).GetEndBarline()->SetParamWithUndo(edit, CBarlineChunk::KindParam, CBarlineChunk::EndRepeat);
    // The start repeat behind bar 0 gives the order 0, 1, 2, 1, 2. At 1440 bar 1 returns with
    // program 0 and must not keep the 20 of bar 2.
    EXPECT_THAT(LinesOf(RunMidicsv(Save()), "Program_c"),
                ElementsAre("2, 0, 0, 0", "2, 960, 0, 20", "2, 1440, 0, 0", "2, 1920, 0, 20"));
}

TEST_F(ScoreToMidiTest, FilesReturnToTheTempoOfARepeatedSection)
{
    MakeScore(1, 4);
    CTempoMarkChunk::Insert(edit, Measure(0, 0), 0)->ChangeWithUndo(edit, duration::Quarter, 0, 60);
    CTempoMarkChunk::Insert(edit, Measure(0, 2), 0)->ChangeWithUndo(edit, duration::Quarter, 0, 120);
    Bar(0).GetEndBarline()->SetParamWithUndo(edit, CBarlineChunk::KindParam, CBarlineChunk::StartRepeat);
    Bar(2).GetEndBarline()->SetParamWithUndo(edit, CBarlineChunk::KindParam, CBarlineChunk::EndRepeat);
    // Bar 1 has no mark of its own and returns at 1440 to the tempo it had before, 60 a minute or
    // 1000000 microseconds per quarter. The default tempo does not appear because the mark stands
    // at the same time.
    EXPECT_THAT(LinesOf(RunMidicsv(Save()), "Tempo"),
                ElementsAre("1, 0, 1000000", "1, 960, 500000", "1, 1440, 1000000", "1, 1920, 500000"));
}

TEST_F(ScoreToMidiTest, FilesReturnToTheVolumeAndThePedalOfARepeatedSection)
{
    MakeScore(1, 4);
    for (int bar = 0; bar < 4; ++bar)
        Write(0, bar, duration::Whole, {60});
    const auto insert = [&](int bar, int32_t number, int32_t value) {
        const EditLevel level(edit, undo::Properties);
        MidiChunkData control;
        control.value2 = number;
        control.value3 = value;
        CMidiChunk::Insert(edit, Measure(0, bar), tags::ControlEvent, control);
    };
    // Volume takes a 14-bit value and is shifted by seven; the pedal takes its plain value.
    insert(1, controller::Volume, 30 << 7);
    insert(1, controller::Sustain, 127);
    insert(2, controller::Sustain, 0); // in the first ending, which the second pass leaves out
    insert(2, controller::Volume, 20 << 7);
    Bar(1).GetEndBarline()->SetEndingNumbers(0b01);
    Bar(2).GetEndBarline()->SetParamWithUndo(edit, CBarlineChunk::KindParam, CBarlineChunk::EndRepeat);
    Bar(2).GetEndBarline()->SetEndingNumbers(0b10);
    // The bars are played as 0, 1, 2, 0, 1, 3. At 1440 the volume returns to 100, the level before
    // any was stated. At 2400 the second ending gets the pedal release that stood in the skipped
    // bar 2, as the pedal would otherwise stay down; the volume of 20 from that bar is not made
    // up.
    EXPECT_THAT(LinesOf(RunMidicsv(Save()), "Control_c"),
                ElementsAre("2, 480, 0, 7, 30", "2, 480, 0, 64, 127", "2, 960, 0, 64, 0", "2, 960, 0, 7, 20",
                            "2, 1440, 0, 7, 100", "2, 1920, 0, 7, 30", "2, 1920, 0, 64, 127", "2, 2400, 0, 64, 0"));
}

TEST_F(ScoreToMidiTest, AVerseThatHoldsItsWordTakesNoneOfAnotherOne)
{
    MakeScore(1, 2);
    const std::vector<CNoteChunk*> heads = Write(0, 0, duration::Half, {60, 62});
    const CNoteChunk* next = Write(0, 1, duration::Half, {64})[0];
    const std::tuple<const CNoteChunk*, int, const char*> words[] = {
        {heads[0], 0, "In"}, {heads[1], 0, "a"}, {next, 0, "sleigh"}, {heads[0], 1, "I"}, {next, 1, "thought"}};
    for (const auto& [head, verse, word] : words)
        head->GetVerticalEvent()->SetLyricWithUndo(edit, verse, {word, LyricSyllable::EndOfWord, 0});
    Bar(1).GetEndBarline()->SetParamWithUndo(edit, CBarlineChunk::KindParam, CBarlineChunk::EndRepeat);
    // The second verse has words around the second note of bar 0 and holds "I" over it, so nothing
    // stands at 1200. Taking "a" from the first verse would sing a word that does not belong
    // there.
    EXPECT_THAT(LinesOf(RunMidicsv(CMidiFileWriter(midi).WriteBytes()), "Lyric_t"),
                ElementsAre("2, 0, \"In \"", "2, 240, \"a \"", "2, 480, \"sleigh \"", "2, 960, \"I \"",
                            "2, 1440, \"thought \""));
}

TEST_F(ScoreToMidiTest, TheNextVersesUpbeatIsSungBeforeItsRepeat)
{
    MakeScore(1, 5); // first with endings, and from the fourth bar on without any
    const auto sing = [&](const CNoteChunk* head, const std::vector<const char*>& verses) {
        for (int verse = 0; verse < static_cast<int>(verses.size()); ++verse)
            head->GetVerticalEvent()->SetLyricWithUndo(edit, verse, {verses[verse], LyricSyllable::EndOfWord, 0});
    };
    const auto setBarline = [&](int bar, CBarlineChunk::Param param, int value) {
        Bar(bar).GetEndBarline()->SetParamWithUndo(edit, param, value);
    };
    sing(Write(0, 0, duration::Whole, {60})[0], {"Dash", "day", "Now"});
    const std::vector<CNoteChunk*> firstEnding = Write(0, 1, duration::Half, {62, 64});
    sing(firstEnding[0], {"sleigh!"});
    // The word "A" belongs to the second verse and leads to its "day". It stands on the last note
    // before the repeat and so has to be sung at the end of the first pass.
    sing(firstEnding[1], {"", "A"});
    sing(Write(0, 2, duration::Whole, {65})[0], {"sleigh!"});
    // Passes one and two share the first ending, and the third takes the second, so the bars are
    // played as 0, 1, 0, 1, 0, 2.
    Bar(0).GetEndBarline()->SetEndingNumbers(0b011);
    Bar(1).GetEndBarline()->SetEndingNumbers(0b100);
    Bar(2).GetEndBarline()->SetEndingCloses(true);
    setBarline(1, CBarlineChunk::KindParam, CBarlineChunk::EndRepeat);

    sing(Write(0, 3, duration::Whole, {60})[0], {"go", "lot", "speed"});
    const std::vector<CNoteChunk*> last = Write(0, 4, duration::Quarter, {62, 64, 65});
    last[1]->GetStem()->DeleteWithUndo(edit); // which leaves a rest
    sing(last[0], {"ring.", "sot!", "lead!"});
    sing(last[2], {"", "The", "Just"});
    setBarline(2, CBarlineChunk::KindParam, CBarlineChunk::StartRepeat);
    // Bars 3 and 4 are played three times without endings, once for each of their verses.
    setBarline(2, CBarlineChunk::RepeatCountParam, 3);
    setBarline(4, CBarlineChunk::KindParam, CBarlineChunk::EndRepeat);
    // The endings were set by calls that take no edit. Pending changes are flushed before the
    // writer reads the model.
    midi.FlushChanges();

    std::string words;
    // Takes what stands between the first and the last quotation mark. Each finished word brings
    // its own space, so the words can be joined as they are.
    for (const std::string& line : LinesOf(RunMidicsv(CMidiFileWriter(midi).WriteBytes()), "Lyric_t"))
        words += line.substr(line.find('"') + 1, line.rfind('"') - line.find('"') - 1);
    // "A" comes at the end of the first pass and not again in the second, although that is the
    // pass of its own verse. Likewise "The" closes the first pass of the later section and "Just"
    // its second.
    EXPECT_EQ(words, "Dash sleigh! A day sleigh! Now sleigh! go ring. The lot sot! Just speed lead! ");
}

/// The last ending is played for the first time then. Behind it the music begins with its own first verse.
TEST_F(ScoreToMidiTest, ALastEndingIsSungWithTheVerseThatLeadsToIt)
{
    MakeScore(1, 4);
    const char* const verses[][2] = {{"Hey", "He"}, {"ho!", "da!"}, {"home.", "Haus."}, {"Now", "Nun"}};
    for (int bar = 0; bar < 4; ++bar) {
        const CNoteChunk* head = Write(0, bar, duration::Whole, {60})[0];
        for (const int verse : {0, 1})
            head->GetVerticalEvent()->SetLyricWithUndo(edit, verse, {verses[bar][verse], LyricSyllable::EndOfWord, 0});
    }
    Bar(0).GetEndBarline()->SetEndingNumbers(0b01);
    Bar(1).GetEndBarline()->SetEndingNumbers(0b10);
    Bar(2).GetEndBarline()->SetEndingCloses(true);
    Bar(1).GetEndBarline()->SetParamWithUndo(edit, CBarlineChunk::KindParam, CBarlineChunk::EndRepeat);
    midi.FlushChanges();
    std::string words;
    for (const std::string& line : LinesOf(RunMidicsv(CMidiFileWriter(midi).WriteBytes()), "Lyric_t"))
        words += line.substr(line.find('"') + 1, line.rfind('"') - line.find('"') - 1);
    // The bars are played as 0, 1, 0, 2, 3. Bar 2 is reached in the second pass and takes "Haus.",
    // though it is played for the first time; bar 3 lies behind the repeat and goes back to "Now".
    EXPECT_EQ(words, "Hey ho! He Haus. Now ");
}

TEST_F(ScoreToMidiTest, TheNotatedFormLeavesOutGraceNotes)
{
    MakeScore(1, 1);
    const std::vector<CNoteChunk*> heads = Write(0, 0, duration::Quarter, {60, 62, 64});
    heads[1]->GetVerticalEvent()->SetGraceKind(CVerticalEventChunk::Appoggiatura);
    midi.FlushChanges();
    // Listed after the flush, so that pending changes do not count as a difference made by saving.
    const std::string before = ListModel(midi);

    EXPECT_EQ(LinesOf(RunMidicsv(Save()), "Note_on_c").size(), 3u);
    const std::vector<std::string> notated = RunMidicsv(Save({1, true}));
    // The small note takes no time in the notated form: 60 fills 0 to 120 and 64 follows directly.
    // The played form has three notes.
    EXPECT_THAT(LinesOf(notated, "Note_on_c"), ElementsAre("2, 0, 0, 60, 85", "2, 120, 0, 64, 85"));
    EXPECT_THAT(LinesOf(notated, "Note_off_c"), ElementsAre("2, 120, 0, 60, 85", "2, 240, 0, 64, 85"));
    EXPECT_EQ(ListModel(midi), before);
}

TEST_F(ScoreToMidiTest, APedalActsOnAllStavesOfItsBrace)
{
    constexpr int32_t InBrace = 0x100, FirstOfBrace = 0x200, LastOfBrace = 0x400;
    MakeScore(3, 1);
    InsertChunk(edit, Measure(1, 0), tags::Pedal, 0, CPedalChunk::Press);
    const auto pedals = [&](int track) {
        std::string text;
        for (CMidiTrackEvent* event : Track(track).CollectEvents()) {
            // Events of one voice are enough, as the other voices of a staff may carry the same
            // pedal again.
            if (event->Is(status::ControlChange, controller::Sustain) && event->GetInstrument()->GetVoice() == 0)
                text += std::to_string(static_cast<CMidiControlEvent*>(event)->GetValue()) + " ";
        }
        return text;
    };
    EXPECT_EQ(pedals(1) + "|" + pedals(2) + "|" + pedals(3), "|0 127 |");
    {
        // Both ends of the brace are set within one edit level, so the pedal is worked out for a
        // complete brace.
        const EditLevel level(edit, undo::Properties);
        Manager().GetStaff(0)->SetBracketingWithUndo(edit, InBrace | FirstOfBrace);
        Manager().GetStaff(1)->SetBracketingWithUndo(edit, InBrace | LastOfBrace);
    }
    EXPECT_EQ(pedals(1) + "|" + pedals(2) + "|" + pedals(3), "0 127 |0 127 |");
    // The events on both tracks come from the one pedal sign on staff 1. Deleting the event on
    // track 1 removes that sign, and with it the events of track 2.
    CheckStep([&] { First(1, status::ControlChange, controller::Sustain).DeleteWithUndo(edit); });
    EXPECT_EQ(pedals(1) + pedals(2), "");
}

} // namespace

} // namespace vx
