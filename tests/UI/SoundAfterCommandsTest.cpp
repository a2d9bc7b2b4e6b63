// Whoever changes pages, lines and staves, or takes bars out and puts others in, wants to hear all other music as it
// was. Chains of such commands, each compared with what sounded before. A long run: RANDOM_RUNS=1000 in the
// environment; RANDOM_SEED names the first chain.

#include "MIDI/Events/MidiNote.h"
#include "MIDI/Midi.h"
#include "MIDI/MidiMeasure.h"
#include "MIDI/MidiTrack.h"
#include "Score/Chunks/Signs/DynaSymbolChunk.h"
#include "Score/Chunks/Signs/TempoChange.h"
#include "Score/Edits/UndoTexts.h"
#include "Score/ShortScore.h"
#include "UI/Dialogs/Layout/StaffChoices.h"
#include "UI/EditingTest.h"
#include "UI/ScoreView/Editing/ScoreJobs.h"

#include <map>
#include <random>

namespace vx {
namespace {

// A command returns words for the chain that a failed check prints. One that takes music away
// first erases the entries of that music from the map of wanted sounds, while the ids can still be
// read from the bars. Whatever is left in the map must sound the same afterwards.
class SoundAfterCommandsTest : public EditingTest
{
protected:
    static constexpr int BarCount = 9;

    void SetUp() override
    {
        EditorTest::SetUp();
        AddBars(BarCount);
        // Three bars written three times fill the nine of BarCount. A change to the count or to
        // the pattern has to keep the two in step.
        WriteThrice(0, "8t:72 8t:74 8t:76 4:77 2:79 & 2:60 2:62 | 4:72 2.:71 | 8:72 8:74 4:76 4:r 4:72");
        WriteThrice(1, "1:48 | 4.:50 8:52 2:53 | 4:48 4:50 8t:52 8t:50 8t:48 4:47");
        CLongChunkData::CreateWithUndo(Edit(), tags::Hairpin, 1, {&Measure(0, 4), 6000}, {&Measure(0, 4), 25000});
        ShowScore();
    }

    void WriteThrice(int staff, const std::string& music)
    {
        WriteShortScore(Edit(), Bars(), staff, music + " | " + music + " | " + music);
    }

    // From 0 to limit - 1, so the limit must be positive. The numbers of this engine are fixed by
    // the standard for a given seed, which a library's distribution classes would not promise; a
    // seed that is printed can thus be run again.
    int Below(int limit) { return static_cast<int>(random() % static_cast<unsigned>(limit)); }

    /// As signs stand on a page that was read: not quite at their notes.
    void ScatterDynamics()
    {
        for (int count = 0; count < 6; ++count) {
            CMeasure& measure = Measure(Below(2), Below(BarCount));
            const auto events = measure.CollectVerticalEvents();
            // Below(25) - 5 runs from -5 to 19, so the sign stands from half a clearance before
            // the note to 1.9 clearances after it. With a clearance of 1000 that is -500 to 1900;
            // the maximum with 1 then keeps it from falling before the start of the bar.
            const int32_t beside = measure.GetNominalClearance() * (Below(25) - 5) / 10;
            const int32_t note = events[size_t(Below(int(events.size())))]->GetPosition();
            InsertDynamic(Edit(), measure, 1 + Below(8), std::max(note + beside, 1));
        }
        ShowScore();
    }

    /// For each bar and staff, by their ids: the notes with their times, keys, lengths and loudness.
    using Sounds = std::map<std::pair<int32_t, int32_t>, std::multiset<std::string>>;
    // Ids serve as keys because indices shift when bars are deleted or pasted. In a multiset the
    // order of the notes does not count, but two equal notes count twice. The MIDI data has to be
    // brought up to date first, or the notes of the former layout would be read.
    Sounds Listen() const
    {
        ActiveDocument()->GetMidi().FlushChangesAfterLayout();
        Sounds sounds;
        for (const auto& bar : Bars().GetSystems()) {
            for (const auto& measure : bar->GetMeasures()) {
                // The entry is made even if the bar has no notes, so silence is compared too: a
                // note that turns up in an empty bar is a failure.
                auto& notes = sounds[{bar->GetId(), measure->GetStaff().GetId()}];
                for (const CMidiNote* note : static_cast<CMidiMeasure*>(measure->GetPartner())->CollectNotes())
                    notes.insert(std::to_string(note->GetTimeOffset()) + " key " + std::to_string(note->GetPitch()) +
                                 " length " + std::to_string(note->GetDuration()) + " velocity " +
                                 std::to_string(note->GetVelocity()));
            }
        }
        return sounds;
    }

    void Select(int first, int last)
    {
        for (int bar = first; bar <= last; ++bar) {
            for (const auto& measure : Bars().GetSystem(bar)->GetMeasures())
                measure->SelectMeasure();
        }
    }

    // The commands. What they take away is no longer expected.

    std::string ChangePaper()
    {
        DocumentPageSetup setup = Bars().GetPart().pageSetup;
        setup.mode = Below(2) == 0 ? DocumentPageSetup::LooseLeaf : DocumentPageSetup::Facing;
        setup.templates.fill(PageFormat());
        for (PageFormat& format : setup.templates) {
            format.SetPreset(PageFormat::GetPresetIndex(PageFormat::A4, PageFormat::Portrait) + 1);
            format.Scale(60 + Below(5) * 10);
        }
        ApplyPageSetup(Context(), setup, nullptr);
        return "other paper";
    }

    std::string ChangeFormat()
    {
        // One field is set and the others keep their defaults, so a failure points to one kind of
        // change. The ranges are 1 to 5 bars, 60 to 140 percent in steps of 20, and an indent of 0
        // to 7000.
        ScoreFormat format;
        const int choice = Below(4);
        if (choice == 0)
            format.barsPerLine = 1 + Below(5);
        else if (choice == 1)
            format.scalePercent = 60 + 20 * Below(5);
        else if (choice == 2)
            format.respace = true;
        else
            format.firstLineIndent = 1000 * Below(8);
        ApplyFormat(Context(), format);
        return "format " + std::to_string(choice);
    }

    std::string ChangeStaffSize()
    {
        const int32_t size = 300 + Below(5) * 80;
        CPart& part = Bars().GetPart();
        RunJob(Context(), undo::StaffProperties, {[&] { part.SetStaffLineSpacing(Edit(), size); }});
        return "staff space " + std::to_string(size);
    }

    std::string LeaveStaffOut(Sounds& wanted)
    {
        Context().GoToLine(*Bars().GetPart().FindSystemLineOfBar(*Bars().GetSystem(Below(Bars().GetSystemCount()))));
        SystemLine& line = Context().GetCurrentSystemLine();
        const int row = Below(2);
        // With one staff left there would be nothing to show, so the line stays as it is, and this
        // return comes before anything is erased from the wanted sounds.
        if (line.NormalStaffCount() < 2)
            return "nothing";
        // This must match the scope ThisLine below: the one staff, in the bars of the one line.
        // The same staff is still expected to sound in other lines.
        for (const CSystem* bar : line.GetBars())
            wanted.erase({bar->GetId(), Bars().GetStaff(row)->GetId()});
        StaffChoices choices;
        for (const auto& staff : Bars().GetStaves())
            choices.rows.emplace_back(*staff);
        choices.rows[size_t(row)].shown = false;
        choices.scope = StaffChoices::ThisLine;
        choices.m_bApplyVisibility = true;
        const std::string bars = std::to_string(line.FirstBar().GetIndex());
        {
            const EditLevel step(Edit(), undo::SystemManagerChanges);
            choices.Apply(Edit(), line);
        }
        return "staff " + std::to_string(row) + " left out from bar " + bars;
    }

    std::string DeleteBar(Sounds& wanted)
    {
        const int first = Below(Bars().GetSystemCount());
        // A deletion thus starts from at least four bars and leaves at least three for the
        // commands that follow.
        if (Bars().GetSystemCount() < 4)
            return "nothing";
        for (const auto& measure : Bars().GetSystem(first)->GetMeasures())
            wanted.erase({measure->GetSystem().GetId(), measure->GetStaff().GetId()});
        Select(first, first);
        Run(commands::Delete);
        return "bar " + std::to_string(first) + " deleted";
    }

    std::string InsertCopy()
    {
        // The target may equal the number of bars, which means after the last one. Pasting takes
        // no music away, so this command needs no access to the wanted sounds; the test does not
        // look at places that were not there before.
        const int first = Below(Bars().GetSystemCount()), to = Below(Bars().GetSystemCount() + 1);
        Select(first, first);
        InsertCopyOfSelection(to);
        return "bar " + std::to_string(first) + " pasted before " + std::to_string(to);
    }

    std::string RunAnyCommand(Sounds& wanted)
    {
        const std::function<std::string()> commands[] = {
            [&] { return ChangePaper(); },         [&] { return ChangeFormat(); },    [&] { return ChangeStaffSize(); },
            [&] { return LeaveStaffOut(wanted); }, [&] { return DeleteBar(wanted); }, [&] { return InsertCopy(); }};
        return commands[Below(int(std::size(commands)))]();
    }

    std::mt19937 random;
};

TEST_F(SoundAfterCommandsTest, IsThatOfAllOtherMusicBefore)
{
    constexpr int ShortRun = 20, Steps = 4;
    const int firstSeed = qEnvironmentVariableIntValue("RANDOM_SEED");
    // Without the variable its integer value would be 0 and no chain would run, hence the question
    // whether it is set. An unset RANDOM_SEED does give 0, which is the first seed.
    const int runs = qEnvironmentVariableIsSet("RANDOM_RUNS") ? qEnvironmentVariableIntValue("RANDOM_RUNS") : ShortRun;
    for (int seed = firstSeed; seed < firstSeed + runs && !HasFailure(); ++seed) {
        random.seed(unsigned(seed));
        std::string chain = "RANDOM_SEED=" + std::to_string(seed);
        const std::vector<uint8_t> stored = Stored();
        const size_t steps = History().UndoCount();
        {
            const EditLevel step(Edit(), undo::Properties);
            ScatterDynamics();
        }
        for (int step = 0; step < Steps && !HasFailure(); ++step) {
            // The expectation is taken anew before each command, so what an earlier command erased
            // is not asked for again, and a difference is reported at the step that made it.
            Sounds wanted = Listen();
            chain += "\n" + RunAnyCommand(wanted);
            ShowScore();
            const Sounds now = Listen();
            for (const auto& [place, notes] : wanted) {
                ASSERT_EQ(now.count(place), 1u) << chain;
                EXPECT_EQ(now.at(place), notes) << chain;
            }
        }
        // Undo may also return false, which ends the loop even if the former count is not reached.
        // Afterwards the score must equal what was stored before the dynamics were scattered.
        while (History().UndoCount() > steps && History().Undo()) {
        }
        ShowScore();
        EXPECT_EQ(Differences(AsFile(stored), AsFile(Stored())), "") << chain;
    }
}

} // namespace
} // namespace vx
