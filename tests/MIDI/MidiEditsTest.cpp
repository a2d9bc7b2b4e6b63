// Edits of a free model, and their undo. A long random run: RANDOM_RUNS=200 in the environment.

#include "Framework/Controls/ComboBox.h"
#include "MIDI/Events/MidiChannelEvents.h"
#include "MIDI/Events/MidiParam.h"
#include "MIDI/Events/MidiTextEvents.h"
#include "MIDI/Events/TrackLyrics.h"
#include "MIDI/Files/MidiFileReader.h"
#include "MIDI/MidiClipboard.h"
#include "MIDI/MidiFixture.h"
#include "MIDI/Operations/BarSettings.h"
#include "Score/Chunks/Signs/PedalChunk.h"
#include "Score/Operations/ChunkOperations.h"
#include "Score/ProgramSettings.h"

#include <QApplication>
#include <QWidget>
#include <gmock/gmock.h>

namespace vx {

namespace {

// Adds random choices to the fixture: a track, a bar, an event or an edit is drawn from one
// generator, which the random test seeds for each run. The other tests of this class use fixed
// music. At the composer's default of 120 ticks to the quarter, a bar of 4/4 has 480 ticks and one
// of 3/8 has 180.
class MidiEditsTest : public MidiFixture
{
protected:
    int Below(size_t count) { return static_cast<int>(random() % count); }
    /// Often on a barline or a beat, and sometimes behind the last bar.
    int32_t AnyTime() { return Below(Part().GetEndTime() / 60 + 10) * 60 + (Below(3) == 0 ? Below(60) : 0); }
    CMidiTrack& AnyTrack() { return Track(Below(Part().GetTrackCount())); }
    CMidiMeasure& AnyMeasure() { return *AnyTrack().GetMeasure(Below(Part().GetSystemCount())); }
    CMidiInstrument* AnyInstrument()
    {
        return &midi.GetInstrumentList().GetTrackInstrument(edit, Track(0), Below(4), Below(3), false);
    }

    // The returned edit draws its track and event when it is called, not when it is listed, so it
    // meets the model as earlier edits left it. With no event of the type on that track it does
    // nothing, and the random test then expects an unchanged model.
    template <class Event>
    std::function<void()> OnAny(std::function<void(Event&)> change)
    {
        return [this, change] {
            std::vector<Event*> candidates;
            for (CMidiTrackEvent* event : AnyTrack().CollectEvents()) {
                if (dynamic_cast<Event*>(event) != nullptr && !event->IsMeta(meta::EndOfTrack))
                    candidates.push_back(dynamic_cast<Event*>(event));
            }
            if (!candidates.empty())
                change(*candidates[Below(candidates.size())]);
        };
    }

    void SelectSome()
    {
        const int32_t start = AnyTime();
        midi.DeselectAll(true);
        Part().SelectRange(std::min(start, Part().GetEndTime() - 1), start + Below(500), 0xFFFF);
        midi.SaveSelectionAll(false);
    }

    // Each entry is a name for failure messages and an edit that draws its arguments at the call.
    // The index is drawn too, so adding, removing or reordering entries changes what a given seed
    // does.
    std::vector<std::pair<const char*, std::function<void()>>> ListEdits()
    {
        return {
            {"insert note",
             [this] {
                 InsertMidiNoteWithUndo(edit, AnyMeasure(), AnyInstrument(), Below(5) * 120, Below(9) * 130, Below(128),
                                        64);
             }},
            {"insert controller",
             [this] {
                 InsertMidiControlEventWithUndo(edit, AnyMeasure(), AnyInstrument(), Below(4) * 60, Below(2) * 64,
                                                Below(9000));
             }},
            {"insert program",
             [this] { InsertMidiProgramChangeWithUndo(edit, AnyMeasure(), AnyInstrument(), 0, Below(2) == 0, 7); }},
            {"insert tempo",
             [this] { CMidiTempo::InsertWithUndo(edit, AnyMeasure(), Below(200), 300000 + Below(9999)); }},
            {"move", OnAny<CMidiTrackEvent>([this](auto& event) { event.SetAbsoluteTime(edit, AnyTime()); })},
            {"delete", OnAny<CMidiTrackEvent>([this](auto& event) { event.DeleteWithUndo(edit); })},
            {"lengthen", OnAny<CMidiNote>([this](auto& note) { note.SetTiedDuration(edit, Below(12) * 120); })},
            {"retune",
             OnAny<CMidiNote>([this](auto& note) { note.SetPitchAndVelocityWithUndo(edit, Below(128), Below(128)); })},
            {"channel", OnAny<CMidiEvent>([this](auto& event) { event.SetChannelWithUndo(edit, Below(16)); })},
            {"control", OnAny<CMidiControlEvent>(
                            [this](auto& event) { event.SetControlWithUndo(edit, Below(2) * 64, Below(300)); })},
            {"program", OnAny<CMidiProgramChange>([this](auto& event) { event.SetProgramWithUndo(edit, Below(128)); })},
            {"any value", OnAny<CMidiTrackEvent>([this](auto& event) {
                 const auto value = event.CreateParam(Below(event.GetParamCount()));
                 if (auto* number = dynamic_cast<CMidiNumericParam*>(value.get())) {
                     number->SetValue(Below(200));
                     number->Apply(edit);
                 }
             })},
            {"transpose", [this] { AnyTrack().TransposeNotesWithUndo(edit, Below(25) - 12, false); }},
            {"reassign", [this] { Part().ReassignInstruments(edit); }},
            {"metre", [this] { AnyMeasure().GetSystem().SetTimeSignatureWithUndo(edit, 2 + Below(5), 4 << Below(2)); }},
            {"key", [this] { AnyMeasure().GetSystem().SetKeySignatureWithUndo(edit, Below(15) - 7, Below(2)); }},
            {"tempo", [this] { AnyMeasure().GetSystem().SetTempoWithUndo(edit, 400000 + Below(999)); }},
            {"division", [this] { midi.ChangeDivisionWithUndo(edit, 96 + 24 * Below(3)); }},
            {"insert bar", [this] { InsertMidiSystemOp(edit, Part(), Below(Part().GetSystemCount() + 1)); }},
            {"insert track", [this] { InsertMidiTrackOp(edit, Part(), 1 + Below(4), "New"); }},
            {"delete track", [this] { Track(Below(Part().GetTrackCount())).DeleteWithUndo(edit); }},
            {"name track", [this] { AnyTrack().SetNameWithUndo(edit, CString('n', Below(4))); }},
            {"unused instruments", [this] { midi.GetInstrumentList().DeleteUnusedWithUndo(edit); }},
            {"delete instrument", [this] { AnyInstrument()->DeleteWithUndo(edit); }},
            {"cut",
             [this] {
                 SelectSome();
                 clipboard.CutPart(Part());
             }},
            {"paste",
             [this] {
                 // The clipboard is a member, so a paste can bring what was cut in an earlier run.
                 // The numbers 0 to 2 are cast to paste modes.
                 clipboard.Paste(Part(), {AnyTime() / 2, 1, 1, static_cast<MidiClipboard::PasteMode>(Below(3))});
             }},
        };
    }

    std::mt19937 random;
    MidiClipboard clipboard;
};

// Makes 100 edits in a run and keeps a listing of the model after each one that left an undo step.
// It then undoes them all, redoes them all and undoes them again, with the listings compared at
// each step.
TEST_F(MidiEditsTest, RandomEditsAreUndoneAndRedoneExactly)
{
    constexpr int EditsInRun = 100;
    const int runs = qEnvironmentVariableIsSet("RANDOM_RUNS") ? qEnvironmentVariableIntValue("RANDOM_RUNS") : 10;
    const auto edits = ListEdits();
    for (int seed = 0; seed < runs; ++seed) {
        SCOPED_TRACE("seed " + std::to_string(seed));
        random.seed(seed);
        Open(MidiComposer::Band(4, 8, 3, seed));
        // listings[n] is the model before the edit names[n] and listings[n + 1] the model after
        // it, so listings has one entry more than names.
        std::vector<std::string> listings = {ListModel(midi)};
        std::vector<const char*> names;
        const MidiBytes fileBefore = Save();
        for (int count = 0; count < EditsInRun; ++count) {
            const auto& chosen = edits[Below(edits.size())];
            {
                // The block ends the level before the checks below. However many changes the edit
                // makes, it has to be one undo step, as one listing is kept for it.
                const EditLevel level(edit, undo::Properties);
                chosen.second();
            }
            ASSERT_NO_FATAL_FAILURE(CheckInvariants(midi)) << chosen.first;
            // An unchanged count means that the edit recorded nothing. That is allowed, but then
            // the model must be as it was.
            if (history.UndoCount() == names.size()) {
                ASSERT_TRUE(SameListing(ListModel(midi), listings.back())) << chosen.first << " without undo";
                continue;
            }
            listings.push_back(ListModel(midi));
            names.push_back(chosen.first);
        }

        for (int round = 0; round < 2; ++round) {
            // The first round starts with all edits in place, so only the second one redoes them.
            for (size_t step = 0; round > 0 && step < names.size(); ++step) {
                history.Redo();
                ASSERT_TRUE(SameListing(ListModel(midi), listings[step + 1])) << "redo of " << names[step];
            }
            for (size_t step = names.size(); step-- > 0;) {
                history.Undo();
                ASSERT_TRUE(SameListing(ListModel(midi), listings[step])) << "undo of " << names[step];
            }
            ASSERT_NO_FATAL_FAILURE(CheckInvariants(midi));
        }
        ASSERT_EQ(history.GetFailureCount(), 0u);
        ASSERT_TRUE(Save() == fileBefore);
    }
}

TEST_F(MidiEditsTest, AProgramChangeThatComesBackStillHasAProgramOfItsOwn)
{
    constexpr int Own = 26, OfInstrument = 89;
    Open(MidiComposer().Track().Track().At(0, {0xC0, Own}).Note(0, 60, 60).Finish());
    const auto change = [&]() -> CMidiProgramChange& { return First<CMidiProgramChange>(1, status::ProgramChange); };
    // While it has an instrument, the event answers with that one's program, 89. Without one it
    // falls back to its own 26, which must have survived the deletion and the undo.
    change().GetInstrument()->SetProgramWithUndo(edit, OfInstrument);
    change().DeleteWithUndo(edit);
    history.Undo();
    EXPECT_EQ(change().GetProgram(), OfInstrument);
    change().GetInstrument()->DeleteWithUndo(edit);
    EXPECT_EQ(change().GetProgram(), Own);
}

TEST_F(MidiEditsTest, EventsKeepTheirTicksWhenBarlinesMove)
{
    Open(MidiComposer().Track().Track().Note(400, 200, 60).Note(900, 60, 62).Finish());
    CheckStep([&] { Part().GetFirstSystem()->SetTimeSignatureWithUndo(edit, 3, 8); });
    EXPECT_EQ(Notes(1), "400+200:60 900+60:62");
    // A bar of 3/8 has 180 ticks, so music up to tick 960 needs six bars, the last from 900 to
    // 1080.
    EXPECT_EQ(Part().GetSystemCount(), 6);

    // A new bar pushes later notes on, and one that sounds across its place sounds through it.
    CheckStep([&] { InsertMidiSystemOp(edit, Part(), 3); });
    // The new bar goes in at 3 * 180 = 540, inside the first note. That one grows from 200 to 380
    // ticks, and the second moves from 900 to 1080.
    EXPECT_EQ(Notes(1), "400+380:60 1080+60:62");
}

TEST_F(MidiEditsTest, AnUpbeatMadeWithTheMetreBringsNoEmptyBars)
{
    Open(MidiComposer().Track().Track().Note(360, 120, 60).Note(2400, 480, 62).Finish());
    ASSERT_EQ(Part().GetSystemCount(), 6);
    CheckStep([&] { Part().GetFirstSystem()->SetTimeSignatureWithUndo(edit, 1, 4); });
    CheckStep([&] { Part().GetSystem(1)->SetTimeSignatureWithUndo(edit, 4, 4); });
    // The music ends at 2880, which takes 24 bars of 1/4. Once 4/4 begins at tick 120, the
    // remaining 2760 ticks fit in six bars, so seven are left in all.
    EXPECT_EQ(Part().GetSystemCount(), 7);
    EXPECT_EQ(Notes(1), "360+120:60 2400+480:62");

    // Two bars added at the end move it from 120 + 6 * 480 = 3000 to 3960. In 8/4 a bar has 960
    // ticks, and four of them are needed to reach 3960, where the music alone would need three.
    InsertMidiSystemsOp(edit, Part(), 7, 2);
    CheckStep([&] { Part().GetSystem(1)->SetTimeSignatureWithUndo(edit, 8, 4); });
    EXPECT_EQ(Part().GetEndTime(), 120 + 4 * 960) << "empty bars that were wanted still have their room";
}

TEST_F(MidiEditsTest, ANewTimeBaseLeavesTheMusicAsItIs)
{
    Open(MidiComposer(1, 480)
             .Track()
             .Tempo(1920, 400000)
             .Metre(1920, 3, 3)
             .Track()
             .Note(0, 479, 60)
             .Note(479, 1, 61)
             .Note(1919, 700, 62)
             .Finish());
    CheckStep([&] { midi.ChangeDivisionWithUndo(edit, 96); });
    // Times are divided by 5 and rounded, so 479 becomes 96. The second note would then have no
    // length and is given 1 tick. The third would round from 383.8 to 384, but that is the
    // barline, so it stays in its bar at 383 and still ends at 524.
    EXPECT_EQ(Notes(1), "0+96:60 96+1:61 383+141:62");
    EXPECT_EQ(First(0, status::Meta, meta::Tempo).GetAbsoluteTime(), 384);
    EXPECT_EQ(Part().GetEndTime(), 384 + 144);
    CheckStep([&] { midi.ChangeDivisionWithUndo(edit, 480); });
    // Going back is not an undo: the rounded ticks are multiplied by 5, so 383 becomes 1915 and
    // the end at 524 becomes 2620.
    EXPECT_EQ(Notes(1), "0+480:60 480+5:61 1915+705:62");
}

// A smaller division can carry a last tick onto the next barline: 479 halves to 239.5 and would
// round to 240. The test has no expectation of its own, so the failure has to come from
// CheckStep().
TEST_F(MidiEditsTest, TheEndOfATrackStaysBeforeTheBarline)
{
    Open(MidiComposer().Track().Track().Text(0, 3, "a").Finish());
    InsertMidiSystemOp(edit, Part(), 0);
    CheckStep([&] { midi.ChangeDivisionWithUndo(edit, 60); });
}

TEST_F(MidiEditsTest, ATrackGoesByItsFirstNameEvent)
{
    Open(MidiComposer().Track().Track().Text(500, 3, "a").Text(600, 3, "b").Text(2000, 3, "Sp\xE5r").Finish());
    // The leading name event is looked up at each call, so the steps act on different ones: "a"
    // goes from 500 to 700, behind "b", then "b" goes from 600 to 2100, behind "a". Deleting "a"
    // leaves the name at 2000 in front.
    const auto first = [&]() -> CMidiTrackEvent& { return First(1, status::Meta, meta::TrackName); };
    EXPECT_EQ(Track(1).GetName(), "a");
    CheckStep([&] { first().SetAbsoluteTime(edit, 700); });
    EXPECT_EQ(Track(1).GetName(), "b");
    CheckStep([&] { first().SetAbsoluteTime(edit, 2100); });
    EXPECT_EQ(Track(1).GetName(), "a");
    CheckStep([&] { first().DeleteWithUndo(edit); });
    EXPECT_EQ(Track(1).GetName(), "Sp\xC3\xA5r") << "a name of an old file, which is no UTF-8";
    history.Undo();
    EXPECT_EQ(Track(1).GetName(), "a");
}

TEST_F(MidiEditsTest, TheTimeLineHasALimit)
{
    Open(MidiComposer().Track().Note(0, 10, 60).Finish());
    const std::string before = ListModel(midi);
    EXPECT_EQ(midi.ParseTime("100002:1:0"), -1);
    EXPECT_EQ(midi.ParseTime("99999999999999:1:0"), -1);
    EXPECT_EQ(midi.ParseTime("0:1:0"), -1);
    // Bars and beats count from 1 and a missing tick part is 0, so this is 2 * 480 + 120.
    EXPECT_EQ(midi.ParseTime("3:2"), 1080);
    // These four calls ask for more than the time line holds or for a metre that cannot be: no
    // beats, or a denominator that is not a power of two. Each must be refused whole, with the
    // model and the history left alone.
    First<CMidiNote>(0, status::NoteOn).SetTiedDuration(edit, INT32_MAX);
    First<CMidiNote>(0, status::NoteOn).SetAbsoluteTime(edit, 480 * MostBars);
    EXPECT_EQ(Part().GetFirstSystem()->SetMetreWithUndo(edit, {0, 4}), nullptr);
    EXPECT_EQ(Part().GetFirstSystem()->SetMetreWithUndo(edit, {3, 6}), nullptr);
    EXPECT_EQ(ListModel(midi), before);
    EXPECT_FALSE(history.CanUndo());
}

TEST_F(MidiEditsTest, OnlyTheLastNoteOfAChainHasAnEnd)
{
    Open(MidiComposer().Track().Note(0, 1200, 60).Finish());
    CMidiNote& first = First<CMidiNote>(0, status::NoteOn);
    CMidiNote& last = first.GetLastTiedNote();
    // The barlines split the note into tied pieces of 480, 480 and 240 ticks. The watch gives null
    // once its event is gone, so it can still be asked after the removal below.
    const MidiEventWatch middle(*first.GetNextTiedNote());

    // The reference last stays valid while the piece is out of its bar, because taken owns it. The
    // piece has no end event until AddEvent() brings it back.
    std::unique_ptr<CMidiTrackEvent> taken = last.DetachFromMeasure();
    EXPECT_EQ(last.GetEndEvent(), nullptr);
    MidiMeasure(0, 2).AddEvent(std::move(taken));
    EXPECT_EQ(first.GetChainEndEvent()->GetAbsoluteTime(), 1200);

    MidiMeasure(0, 1).RemoveEvent(*middle.GetEvent());
    EXPECT_EQ(middle.GetEvent(), nullptr);
    // Without the middle piece the chain falls in two, so the first piece is now the last of its
    // own chain and ends at 480.
    EXPECT_EQ(Notes(0), "0+480:60 960+240:60");
    CheckInvariants(midi);
}

TEST_F(MidiEditsTest, EventsTakeTheProgramInForce)
{
    Open(MidiComposer()
             .Track()
             .Track()
             .At(0, {0xC0, 5})
             .At(480, {0xC0, 9})
             .Track()
             .Note(0, 10, 60)
             .Note(500, 10, 61)
             .Finish());
    const auto programs = [&] {
        std::string text;
        for (CMidiTrackEvent* event : Track(2).CollectEvents())
            text += AsNote(event) != nullptr ? std::to_string(event->GetInstrument()->GetProgram()) : "";
        return text;
    };
    const auto moveTo = [&](CMidiTrackEvent& event, const char* time) {
        const auto value = event.CreateParam(param::Time);
        ASSERT_TRUE(value->SetFromText(time) && value->Apply(edit));
    };
    // Both tracks use channel 0, so the program changes of one govern the notes of the other. The
    // digits come in order of time: the note at 0 has 5 and that at 500 has 9.
    EXPECT_EQ(programs(), "59");
    moveTo(First(2, status::NoteOn), "2:2");
    EXPECT_EQ(programs(), "99");
    // 2:1:50 is tick 530, between the notes that are now at 500 and 600, so the earlier one falls
    // back to 5.
    moveTo(*Track(1).FindEventAt(480, status::ProgramChange), "2:1:50");
    EXPECT_EQ(programs(), "59");
}

TEST_F(MidiEditsTest, ABarHasTheTempoThatIsHeardFromItsStart)
{
    // Sequencers write a tempo right behind the barline.
    Open(MidiComposer()
             .Track()
             .Tempo(0, 500000)
             .Tempo(482, 600000)
             .Tempo(1100, 400000)
             .Track()
             .Note(0, 1900, 60)
             .Finish());
    const auto tempos = [&] {
        std::string text;
        for (const auto& bar : Part().GetSystems())
            text += std::to_string(BarSettings::Of(*bar, nullptr).tempo) + " ";
        return text;
    };
    // The bars start at 0, 480, 960 and 1440. The tempo at 482 counts for the bar at 480, while
    // the one at 1100 comes too late for the bar at 960 and is first shown by the next.
    ASSERT_EQ(tempos(), "120 100 100 150 ");
    CheckStep([&] {
        BarSettings settings = BarSettings::Of(*Part().GetSystem(1), nullptr);
        settings.tempo = 80;
        settings.ApplyWithUndo(edit, *Part().GetSystem(1), nullptr);
    });
    EXPECT_EQ(tempos(), "120 80 80 150 ");
    EXPECT_EQ(midi.FindTempoAt(960)->GetBpm(), 80);
    EXPECT_EQ(history.GetNames(false).front(), undo::EditTempo) << "and no key signature";
}

// Values in editors

class MidiParamsTest : public MidiFixture
{
protected:
    // Many kinds of events in bars of 6/8, which have 360 ticks. Controllers 1 and 33 are the high
    // and low part of one value, and the F7 event carries a Song Select, which cannot stand in a
    // file by itself.
    void SetUp() override
    {
        Open(MidiComposer()
                 .Track()
                 .At(0, {0xFF, 0, 2, 1, 2})
                 .Text(0, 1, "\xA9 Latin")
                 .Metre(0, 6, 3)
                 .At(0, {0xFF, 0x54, 5, 96, 1, 2, 30, 4})
                 .Tempo(5, 654321)
                 .At(0, {0xFF, 0x59, 2, 0xFD, 1})
                 .At(10, {0xFF, 0x7F, 2, 0, 9})
                 .Track()
                 .Text(0, 3, "Name")
                 .At(0, {0xF0, 2, 0x7E, 0xF7})
                 .At(0, {0xB2, 1, 0x24})
                 .At(0, {0xB2, 33, 0x34})
                 .At(0, {0xC2, 68})
                 .Text(0, 4, "Oboe")
                 .Note(30, 800, 61, 2, 101)
                 .Text(0, 5, "la ")
                 .At(50, {0xB2, 70, 3})
                 .At(60, {0xA2, 60, 33})
                 .At(70, {0xD2, 44})
                 .At(80, {0xE2, 1, 30})
                 .At(90, {0xF7, 2, 0xF3, 5})
                 .Finish());
    }

    void TearDown() override
    {
        // The settings belong to the whole program, so they are put back even when a test has
        // failed. The old values were read by the members below when the fixture was built, before
        // SetUp().
        ProgramSettings().SetInt(app_setting::MidiTimeFormat, timeFormat);
        ProgramSettings().SetInt(app_setting::VelocityFormat, velocityFormat);
    }

    std::string Row(const CMidiTrackEvent& event)
    {
        std::string text;
        // A value without text still writes its bar, so the place in the row is the parameter
        // number.
        for (int number = 0; number < event.GetParamCount(); ++number)
            text += event.FormatParamValue(number, ValueMode::Original).ToStdString() + "|";
        return text;
    }

    const int32_t timeFormat = ProgramSettings().GetInt(app_setting::MidiTimeFormat);
    const int32_t velocityFormat = ProgramSettings().GetInt(app_setting::VelocityFormat);
};

TEST_F(MidiParamsTest, AreShownAsTheEventListNeedsThem)
{
    ProgramSettings().SetInt(app_setting::VelocityFormat, 0);
    // The position counts from 1 and the length from 0: 800 ticks are two bars of 360, one beat of
    // 60 and 20 more. Velocity 101 of 127 is 79.5 % and shown as 80 %. Channel 2 is shown as 3.
    EXPECT_EQ(Row(First(1, status::NoteOn)), "Note On|3|1:1:0030|2:1:0020|C#-5|80 %|");
    EXPECT_EQ(Row(First(1, status::ControlChange, 1)), "@ Modulation|3|1:1:0000|||36|52|");
    EXPECT_EQ(Row(First(1, status::SysCommon, 0xF3)), "Song Selection||1:2:0030|||05 |");
    EXPECT_EQ(Row(First(0, status::Meta, meta::KeySignature)), "# Key Signature||1:1:0000|||3 b|minor|");
    EXPECT_EQ(Row(First(0, status::Meta, meta::TimeSignature)), "# Time Signature||1:1:0000|||6|8|24|8|");
    First<CMidiMetaKeySignature>(0, status::Meta, meta::KeySignature).SetKey(0);
    EXPECT_EQ(Row(First(0, status::Meta, meta::KeySignature)), "# Key Signature||1:1:0000|||A|minor|");
    EXPECT_EQ(First(1, status::ControlChange, 1).GetParamText(param::Data2), "LSB");
    EXPECT_EQ(First(1, status::ControlChange, 70).GetParamText(param::Data1), "Value");
}

TEST_F(MidiParamsTest, EachValueGoesThroughItsTextAndChangesInOneStep)
{
    int changed = 0;
    for (const int format : {0, 1}) {
        ProgramSettings().SetInt(app_setting::MidiTimeFormat, format);
        ProgramSettings().SetInt(app_setting::VelocityFormat, format);
        for (const int track : {0, 1}) {
            for (size_t index = 0; index < Track(track).CollectEvents().size(); ++index) {
                for (int number = 0; number < Track(track).CollectEvents()[index]->GetParamCount(); ++number) {
                    CMidiTrackEvent& event = *Track(track).CollectEvents()[index];
                    const auto value = event.CreateParam(number);
                    if (value == nullptr)
                        continue;
                    SCOPED_TRACE(Row(event) + std::to_string(number));
                    ASSERT_TRUE(value->SetFromText(value->GetValueText()));
                    ASSERT_FALSE(value->Apply(edit));

                    if (auto* numeric = dynamic_cast<CMidiNumericParam*>(value.get())) {
                        // A time signature only moves by whole bars, and a denominator only doubles.
                        const int32_t old = numeric->GetValue();
                        // 360 ticks are one bar of this 6/8 piece, and 8 added to a denominator of
                        // 8 gives 16.
                        const int32_t step = number == param::Time ? 360 : number == param::Data2 && old == 8 ? 8 : 1;
                        numeric->SetValue(numeric->IsInRange(old + step) ? old + step : old - step);
                        const int32_t wanted = numeric->GetValue();
                        ASSERT_TRUE(value->SetFromText(value->GetValueText()));
                        // Percents are coarser than the steps of a velocity, so the text may come
                        // back one off. The wanted value is then set again, since a return to the
                        // old one would leave Apply() nothing to change.
                        ASSERT_NEAR(numeric->GetValue(), wanted, value->GetValueText().FindChar('%') >= 0 ? 1 : 0);
                        numeric->SetValue(wanted);
                    }
                    else {
                        ASSERT_TRUE(value->SetFromText("0A 7"));
                    }
                    ASSERT_NO_FATAL_FAILURE(CheckStep([&] { ASSERT_TRUE(value->Apply(edit)); }));
                    history.Undo();
                    ++changed;
                }
            }
        }
    }
    EXPECT_GT(changed, 120);
}

TEST_F(MidiParamsTest, EachValueGoesThroughItsControl)
{
    int argumentCount = 0;
    // Widgets need an application, and it keeps a reference to argumentCount, so both are declared
    // before the window and go after it.
    const QApplication application(argumentCount, nullptr);
    QWidget window;
    CWnd form;
    form.AttachWidget(&window);
    const CRect place{0, 0, 100, 20};

    for (const int track : {0, 1}) {
        for (CMidiTrackEvent* event : Track(track).CollectEvents()) {
            for (int number = 0; number < event->GetParamCount(); ++number) {
                const auto value = event->CreateParam(number);
                if (value == nullptr)
                    continue;
                SCOPED_TRACE(Row(*event) + std::to_string(number));
                const auto control = value->CreateEditControl(place, form, 1);
                auto* list = dynamic_cast<CComboBox*>(control.get());
                const CString shown = list != nullptr ? list->GetItemText(list->GetCurrentIndex()) : control->GetText();
                EXPECT_EQ(shown.ToQString(), value->GetValueText().ToQString());
                EXPECT_TRUE(value->ReadFromControl(*control));
                EXPECT_FALSE(value->IsModified());
                if (list != nullptr) {
                    const int other = list->SetCurrentIndex((list->GetCurrentIndex() + 1) % list->ItemCount());
                    EXPECT_TRUE(value->ReadFromControl(*control) && value->IsModified());
                    EXPECT_EQ(value->GetValueText(), list->GetItemText(other));
                }
            }
        }
    }

    const auto time = First(1, status::NoteOn).CreateParam(param::Time);
    const auto field = time->CreateEditControl(place, form, 1);
    field->SetText("0:1:0");
    EXPECT_FALSE(time->ReadFromControl(*field));
    field->SetText("2:1:0");
    ASSERT_TRUE(time->ReadFromControl(*field) && time->Apply(edit));
    EXPECT_EQ(Notes(1), "360+800:61");
    // No event loop runs here, so widgets that wait for a deferred deletion are released while the
    // application still exists.
    QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
}

TEST_F(MidiEditsTest, AScoreOffersTheValuesThatItKeeps)
{
    const auto offered = [](CMidiTrackEvent& event) {
        std::string text;
        for (int number = 0; number < event.GetParamCount(); ++number)
            text += event.CreateParam(number, ValueMode::Original) != nullptr ? 'x' : '.';
        return text;
    };
    const auto free = [&] {
        CScoreDocument other;
        CMidiFileReader().ReadBytes(other.GetMidi(), MidiComposer().Track().Metre(0, 3, 2).Note(0, 9, 60).Finish());
        return offered(
            *other.GetMidi().GetPart(0)->GetTrack(0)->FindNextEvent(nullptr, status::Meta, meta::TimeSignature));
    };
    MakeScore(1, 1);
    InsertChunk(edit, Measure(0, 0), tags::Pedal, 0, CPedalChunk::Press);
    midi.FlushChanges();
    // An x is a parameter that can be changed. Number 2 is the time, and 5 and 6 are the two parts
    // of the metre. A free model offers these and the two after them, a score only the metre, and
    // for the pedal only its time.
    EXPECT_EQ(free() + " " + offered(First(0, status::Meta, meta::TimeSignature)) + " " +
                  offered(First(1, status::ControlChange, controller::Sustain)),
              "..x..xxxx .....xx.. ..x...");
}

TEST_F(MidiParamsTest, WrongTextsAreRefused)
{
    const struct
    {
        CMidiTrackEvent& event;
        int number;
        const char* text;
    } cases[] = {
        {First(1, status::SysEx, 0xF0), param::Data1, "ABC"},
        {First(1, status::SysEx, 0xF0), param::Data1, "f0"},
        {First(1, status::NoteOn), param::Time, "0:1:0"},
        {First(1, status::NoteOn), param::Time, "200000"},
        {First(1, status::NoteOn), param::Duration, "200000"},
        {First(1, status::NoteOn), param::Pitch, "H-4"},
        {First(1, status::PitchBend), param::Data1, "x7"},
        {First(0, status::Meta, meta::TimeSignature), param::Data2, "3"},
    };
    for (const auto& row : cases) {
        const auto value = row.event.CreateParam(row.number);
        // All three have to be false: the text is refused, is not taken over and leaves the value
        // unmodified.
        EXPECT_FALSE(value->IsValidText(row.text) || value->SetFromText(row.text) || value->IsModified()) << row.text;
    }
}

TEST(MidiLyricsTest, OnlyAClosingBlankOrHyphenLeavesASyllable)
{
    // A closing blank ends a word. A closing hyphen and no closing sign both mean that the word
    // goes on, and an empty text becomes an underscore that ends one.
    for (const auto& [sung, expected] : {std::pair("men ", "men| "), {"A-", "A|-"}, {"Glo", "Glo|-"}, {"", "_| "}}) {
        const LyricSyllable syllable = CMidiLyricText::TextToSyllable(sung);
        EXPECT_EQ(syllable.text + "|" + static_cast<char>(syllable.separator), expected);
    }
}

TEST(MidiLyricsTest, BlanksHereAndThereDoNotTellTheWords)
{
    using Sung = std::vector<const char*>;
    // In the first row the blanks mark the ends of words, so "Ma" and "ry, " are joined by a
    // hyphen. In the second only one text closes with a blank, too few to go by, so each syllable
    // counts as a word. The last one ends with a blank in both.
    for (const auto& [texts, expected] : {std::pair(Sung{"O ", "Ma", "ry, ", "here, ", "come"}, "O Ma-ry, here, come "),
                                          {Sung{"O", "Ma", "ry,", "here, ", "come"}, "O Ma ry, here, come "}}) {
        MidiComposer file;
        file.Track().Note(0, 480, 60);
        for (size_t index = 0; index < texts.size(); ++index)
            file.Text(static_cast<int>(index) * 60, meta::Lyric, texts[index]);
        CScoreDocument document;
        ASSERT_TRUE(CMidiFileReader().ReadBytes(document.GetMidi(), file.Finish()));
        std::string sung;
        const TrackLyrics lyrics(*document.GetMidi().GetPart(0)->GetTracks().back());
        for (const MidiLyricSyllable& syllable : lyrics.GetSyllables(0))
            sung += syllable.text.ToStdString() + static_cast<char>(syllable.separator);
        EXPECT_EQ(sung, expected);
    }
}

} // namespace

} // namespace vx
