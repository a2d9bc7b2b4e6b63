// Random edits of a score, with undo and redo between them: its model follows, also while it plays.

#include "MIDI/LogDevices.h"
#include "MIDI/MidiFixture.h"
#include "MIDI/Playback/MidiPlaybackSession.h"
#include "Score/Chunks/Notes/ArpeggioChunk.h"
#include "Score/Chunks/Signs/BarlineChunk.h"
#include "Score/Chunks/Signs/TempoMarkChunk.h"
#include "Score/Chunks/Spanners/AccelerandoChunkData.h"
#include "Score/Chunks/Spanners/LongTremoloChunkData.h"
#include "Score/Chunks/Spanners/TrillChunkData.h"
#include "Score/DocumentSettings.h"
#include "Score/Edits/MeasureBeaming.h"
#include "Score/Notes/AllMarks.h"
#include "Score/ProgramSettings.h"

#include <QThread>

#include <random>

namespace vx {

namespace {

// Changes a score at random and compares its MIDI model with one built from a copy, or lets it
// play meanwhile. Change picks an undo, a redo, a swing switch or an edit of structure or notes.
// Since the draws come from one seeded generator, the number of a failing run and the seed lead
// back to the same place.
class RandomScoreTest : protected EventLoop, public MidiFixture
{
protected:
    void SetUp() override
    {
        MakeScore(2, 4);
        // Goes through the staves bar by bar: measure 5 is staff 1 of bar 2.
        for (int measure = 0; measure < 8; ++measure)
            Fill(measure % 2, measure / 2);
        // Change undoes no further than this, so the filled score remains as the starting point.
        firstStep = history.UndoCount();
    }

    // A variable that is set but holds no number counts as 0, not as the usual value.
    static int CountOf(const char* variable, int usual)
    {
        return qEnvironmentVariableIsSet(variable) ? qEnvironmentVariableIntValue(variable) : usual;
    }

    // Gives 0 to count - 1. The count must not be 0, as it is the divisor.
    int Below(size_t count) { return static_cast<int>(random() % count); }
    CSystem& AnyBar() { return Bar(Below(Manager().GetSystemCount())); }
    CMeasure& AnyMeasure() { return *AnyBar().GetMeasure(Below(Manager().GetStaffCount())); }

    /// With few keys, so that they meet.
    void Fill(int staff, int bar)
    {
        // Longer rows get shorter notes, so that they fill a bar of 4/4: 0 gives two halves, 1
        // four quarters and 2 eight eighths. The keys are 60, 64 or 68.
        const int shorter = Below(3);
        std::vector<int> keys(2 << shorter);
        for (int& key : keys)
            key = 60 + Below(3) * 4;
        Write(staff, bar, duration::Half + shorter, keys);
        AutoBeam(edit, Measure(staff, bar));
    }

    // In the order of the bars and of the events in them. An event may give several stems, so
    // neighbours in the list can belong to the same event.
    std::vector<CStemChunk*> CollectStems(int staff)
    {
        std::vector<CStemChunk*> stems;
        for (const CMeasure* measure : Manager().GetStaff(staff)->GetMeasures()) {
            for (const CVerticalEventChunk* event : measure->CollectVerticalEvents()) {
                for (CStemChunk* stem : event->CollectStems())
                    stems.push_back(stem);
            }
        }
        return stems;
    }

    void EditStructure()
    {
        const int bar = Below(Manager().GetSystemCount());
        const int staff = Below(Manager().GetStaffCount());
        // One entry is drawn, each with the same chance. Bars are deleted only while there are
        // more than three and staves only while there are more than two, so later draws always
        // find something to pick from. Bar 0 has nothing before it to repeat and is filled
        // instead.
        const std::function<void()> edits[] = {
            [&] { Manager().InsertSystemWithUndo(edit, bar, false), Fill(staff, bar); },
            [&] { Manager().InsertSystemWithUndo(edit, bar + 1, false); },
            [&] { Manager().GetSystemCount() > 3 && Bar(bar).DeleteWithUndo(edit); },
            [&] { Manager().InsertStaffWithUndo(edit, CStaff::Normal, staff), Fill(staff, bar); },
            [&] { Manager().GetStaffCount() > 2 && Manager().GetStaff(staff)->DeleteWithUndo(edit); },
            [&] { bar > 0 ? Measure(staff, bar).MakeRepeatLastWithUndo(edit) : Fill(staff, bar); },
            [&] { Bar(bar).SetTimeSignatureWithUndo(edit, 3 + Below(3), 4 << Below(2)); },
            [&] { AnyMeasure().SetKeySignatureWithUndo(edit, Below(5) - 2, false); },
            [&] { CClefChunk::Insert(edit, AnyMeasure(), 0, Below(2) == 0 ? CClefChunk::Bass : CClefChunk::Treble); },
            [&] {
                // Between 90 and 289 quarters a minute.
                CTempoMarkChunk::Insert(edit, AnyMeasure(), 0)
                    ->ChangeWithUndo(edit, duration::Quarter, 0, 90 + Below(200));
            },
            [&] {
                Bar(bar).GetEndBarline()->SetParamWithUndo(edit, CBarlineChunk::KindParam, CBarlineChunk::EndRepeat);
            },
            [&] {
                DrumTrackPlan plan = document.GetScore().GetDrumTrackPlan();
                plan.AddPattern(Below(2) == 0 ? "Bossa Nova" : "", bar);
                document.GetScore().SetDrumTrackWithUndo(edit, plan, &Manager().GetPart());
            },
        };
        edits[Below(std::size(edits))]();
    }

    void EditNotes()
    {
        const std::vector<CStemChunk*> stems = CollectStems(Below(Manager().GetStaffCount()));
        // Some edits need a following stem, so a staff with fewer than two is left alone.
        if (stems.size() < 2)
            return;
        // The last stem is left out, so that stems[index + 1] exists: with five stems the index is
        // 0 to 3.
        const int index = Below(stems.size() - 1);
        CStemChunk& stem = *stems[index];
        // Up to nine stems further on, held at the last one. It may be the same stem again, which
        // makes a spanner over a single event.
        CStemChunk& later = *stems[std::min<size_t>(index + Below(10), stems.size() - 1)];
        CVerticalEventChunk& event = *stem.GetVerticalEvent();
        // Starts one unit before the first stem and ends one after the later one, so that both lie
        // inside, even if they are the same.
        const auto span = [&](RecordTag tag, int kind) {
            CLongChunkData::CreateWithUndo(edit, tag, kind, {stem.GetMeasure(), stem.GetPosition() - 1},
                                           {later.GetMeasure(), later.GetPosition() + 1});
        };
        // Joins two arpeggios over neighbouring staves if there is a staff below with an event in
        // this bar and both could be inserted. Otherwise the upper one stays by itself.
        const auto arpeggio = [&] {
            CArpeggioChunk* upper = InsertArpeggio(edit, event, Below(2));
            const CMeasure* below = stem.GetMeasure()->GetNextStaffMeasure();
            if (upper == nullptr || below == nullptr || below->CollectVerticalEvents().empty())
                return;
            if (CArpeggioChunk* lower = InsertArpeggio(edit, *below->CollectVerticalEvents().front(), 0))
                upper->ConnectWithUndo(edit, *lower);
        };
        // Only one of these runs per call, so none has to cope with a stem or event that another
        // has just deleted.
        const std::function<void()> edits[] = {
            [&] { stem.GetNote(0)->SetMidiKeyWithUndo(edit, 60 + Below(9)); },
            [&] { InsertNote(edit, stem, stem.GetTopNotePosition() + 2); },
            [&] { stem.SetDurationCodeWithUndo(edit, duration::Half + Below(3)); },
            [&] { event.DeleteWithUndo(edit); },
            [&] { stem.ChangeVoice(edit, Below(2)); },
            [&] { stem.GetNote(0)->TieToNextWithUndo(edit, false); },
            [&] { event.SetLyricTextWithUndo(edit, 0, Below(3) == 0 ? "" : "la", '-'); },
            [&] {
                const std::vector<ArticulationKind> kinds = CollectMarkKinds();
                stem.ApplyArticulationCommand(edit, kinds[Below(int(kinds.size()))], true);
            },
            [&] { stem.SetFermataWithUndo(edit, stem.GetFermata() == 0 ? -1 : 0); },
            [&] { stem.GetNote(0)->AddGlissando(edit); },
            [&] { CLongTremoloChunkData::CreateWithUndo(edit, stem, *stems[index + 1]); },
            [&] { span(Below(2) == 0 ? tags::Slur : tags::Trill, 0); },
            [&] { span(tags::Hairpin, 1 + Below(2)); },
            [&] { span(tags::Accelerando, CAccelerandoChunkData::Accelerando + Below(2)); },
            [&] { stem.GetSpanners().empty() || stem.GetSpanners().front()->DeleteWithUndo(edit); },
            [&] {
                // Changes whichever spanners the stem has: the voice becomes -1, 0 or 1, the trill
                // speed 2 to 9 and the strokes 1 to 3. The cast to CTrillChunkData relies on the
                // tag asked for.
                for (CLongChunkData* line : stem.GetSpanners(tags::Hairpin))
                    line->ChangeVoice(edit, Below(3) - 1);
                for (CLongChunkData* line : stem.GetSpanners(tags::Trill))
                    static_cast<CTrillChunkData*>(line)->ChangeTrillSpeed(edit, 2 + Below(8));
                if (stem.IsTremoloPart())
                    stem.GetTwoStemData()->ChangeProperty(edit, CLongTremoloChunkData::Strokes, 1 + Below(3));
            },
            [&] { span(tags::OctaveLine, 5 + Below(2)); },
            arpeggio,
        };
        edits[Below(std::size(edits))]();
    }

    // Of 20 choices, 0 switches the swing, and 1 and 2 redo if they can. Up to 6 the rest undo
    // while steps remain after the start. From 7 on an undo comes only once the history is 31 to
    // 90 steps long, which keeps it from growing without end. What is left edits: five steps after
    // the start, 4 undoes, 8 edits the structure and 12 the notes.
    void Change()
    {
        const int choice = Below(20);
        if (choice == 0) {
            document.SetPageBool(setting::Swing, !document.GetPageBool(setting::Swing));
            // The setting is changed without an edit context, so the model is told to render
            // everything again.
            midi.RerenderAll();
        }
        else if (choice <= 2 && history.RedoCount() > 0) {
            history.Redo();
        }
        else if (history.UndoCount() > firstStep + (choice <= 6 ? 0 : 30 + Below(60))) {
            history.Undo();
        }
        else {
            // Gathers whatever the edit does into one undo step, which is closed at the end of
            // this block.
            const EditLevel level(edit, undo::Properties);
            choice <= 9 ? EditStructure() : EditNotes();
        }
    }

    std::string ListFreshModel() const
    {
        CScoreDocument copy;
        // Swing is a setting of the document and does not come with the cloned score. It is set
        // before AttachScore builds the model.
        copy.SetPageBool(setting::Swing, document.GetPageBool(setting::Swing));
        copy.SetScore(CScore::CloneForDocument(document.GetScore(), copy, nullptr));
        copy.GetMidi().AttachScore(&copy.GetScore());
        return ListModel(copy.GetMidi());
    }

    std::mt19937 random{static_cast<unsigned>(CountOf("RANDOM_SEED", 1))};
    size_t firstStep = 0;
};

/// A long run: RANDOM_RUNS=20000 in the environment.
TEST_F(RandomScoreTest, TheModelEqualsOneThatIsBuiltAfresh)
{
    const int runs = CountOf("RANDOM_RUNS", 500);
    for (int run = 0; run < runs; ++run) {
        // The second half runs with the other setting, so that both ways of rendering meet random
        // edits. With 500 runs it changes at run 250.
        if (run == runs / 2) {
            ProgramSettings().SetBool(app_setting::VelocityAsModulation, true);
            midi.RerenderAll();
        }
        Change();
        // Up to two measures are reported as changed though nothing was edited. Rendering them
        // again must give the same model.
        for (int again = Below(3); again > 0; --again) {
            MidiMeasure(Below(Part().GetTrackCount()), AnyBar().GetIndex()).RegisterChange();
            midi.FlushChanges();
        }
        ASSERT_NO_FATAL_FAILURE(CheckInvariants(midi)) << run;
        // Comparing after each step makes the test stop at the change that first led the model
        // astray.
        ASSERT_TRUE(SameListing(ListModel(midi), ListFreshModel())) << run;
    }
    ProgramSettings().SetBool(app_setting::VelocityAsModulation, false);
}

/// With the real clock and its thread. It is meant for the sanitisers: RANDOM_RUNS=10000 takes about a minute.
TEST_F(RandomScoreTest, EditsAndMovesWhileItPlaysLeaveNoNoteHanging)
{
    const LogDevices log;
    midi.playRange.loop = true;
    midi.GetPlaybackSession().SetTempo(20000);
    for (int run = CountOf("RANDOM_RUNS", 200); run > 0; --run) {
        // Playback may have ended since the last turn, so it is started again when needed.
        if (!midi.IsPlaying())
            midi.Play();
        if (Below(10) == 0)
            midi.GetPlaybackSession().Seek(Below(midi.GetEndTime()));
        Change();
        // Leaves the playing thread up to 7 ms to go on with the changed score, then handles what
        // was posted to this thread.
        QThread::msleep(Below(8));
        QCoreApplication::processEvents();
    }
    midi.StopPlayback();
    // Without this check the next one would also pass if nothing had been played at all.
    EXPECT_FALSE(log.Get({status::NoteOn}).empty());
    EXPECT_TRUE(log.GetSounding().empty());
}

} // namespace

} // namespace vx
