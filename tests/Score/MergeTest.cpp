// What becomes of music when bars of other music are pasted into it, put between it or deleted from it.

#include "MIDI/ChannelState.h"
#include "MIDI/MidiTypes.h"
#include "Score/Chunks/Midi/MidiChunk.h"
#include "Score/Chunks/Signs/DynaSymbolChunk.h"
#include "Score/Chunks/Signs/JumpChunk.h"
#include "Score/Chunks/Signs/TempoChange.h"
#include "Score/Chunks/Signs/TempoMarkChunk.h"
#include "Score/Chunks/Signs/TextChunk.h"
#include "Score/Chunks/Signs/TimeSignatureChunk.h"
#include "Score/Chunks/Spanners/All8ChunkData.h"
#include "Score/Chunks/Spanners/LongChunkEnd.h"
#include "Score/Chunks/Spanners/LongTremoloChunkData.h"
#include "Score/Chunks/Spanners/RelativeDynamicChunkData.h"
#include "Score/Edits/MeasureBeaming.h"
#include "Score/Edits/ScoreClipboard.h"
#include "Score/Edits/SharedDynamics.h"
#include "Score/Notes/ChordFixture.h"
#include "Score/PlayOrder.h"
#include "Score/ShortScore.h"
#include "Score/StaffBracketing.h"

#include <algorithm>
#include <string>

namespace vx {
namespace {

// Music is written and compared as text. "4.:60" is a dotted quarter of MIDI key 60, "8t" an
// eighth of a triplet and "r" a rest; "+" joins the keys of a chord, "~" ties it to the next, "&"
// parts voices and "|" bars, and "!" marks a duration that does not fit. The expectations assume
// that CheckEach gives each of its cases the same score to start from. Bars are counted from 0 in
// calls, but from 1 in PlayedBars.
class MergeTest : public ChordFixture
{
protected:
    using Barline = CBarlineChunk;

    void JoinUnderBrace() ///< As the hands of a pianist
    {
        using bracketing::Brace;
        // The first staff opens the brace and the second closes it. Tests that share a dynamic or
        // a hairpin between the hands call this first, since the partner is the other staff of the
        // brace.
        Staff(0).SetBracketing(Brace.member | Brace.starts);
        Staff(1).SetBracketing(Brace.member | Brace.ends);
    }

    std::string Bars(int staff, int first, int count)
    {
        // Lists the whole staff and cuts out the bars asked for. QStringList::mid takes what is
        // there, so a range that goes beyond the last bar gives a shorter text and no failure.
        const QString all = QString::fromStdString(ListShortScore(Manager(), staff));
        return QStringList(all.split(QLatin1String(" | ")).mid(first, count)).join(QLatin1String(" | ")).toStdString();
    }

    // Selects the measures from first to last, both included, in the given staves. The selected
    // parts are counted before the copy is taken. The selection is cleared at the end, because a
    // later DeleteSelection or CopySelection would take these measures along.
    void CopyBars(int first, int last, const std::vector<int>& staves)
    {
        for (int bar = first; bar <= last; ++bar) {
            for (const int staff : staves)
                Measure(staff, bar).SelectMeasure();
        }
        ScoreClipboard::CountSelectedParts(score);
        clipboard.CopySelection(Part(), true, true);
        clipboard.SetShowPasteDialog(false);
        Part().DeselectAll();
    }

    void PasteBars(int index, bool insert, bool replace = false, bool beforeBarline = true)
    {
        // The four options are set by their order: insert is the second, beforeBarline the third
        // and replace the last. With neither insert nor replace the bars are merged with those
        // from index on. An index equal to the number of bars puts them behind the end.
        clipboard.options = {true, insert, beforeBarline, replace};
        clipboard.PasteBars(Part(), index, edit, replace, {});
    }

    void SetKind(int barBefore, Barline::Kind kind)
    {
        // Two neighbours share the barline between them, so the sign that opens a repeat at bar 1
        // is set as the end of bar 0. The barline before bar 0 has to be reached through its
        // GetStartBarline.
        Bar(barBefore).GetEndBarline()->SetParamWithUndo(edit, Barline::KindParam, kind);
    }

    /// The bars in the order in which they are played, counted from 1.
    std::string PlayedBars()
    {
        // The numbers are joined without a space, so from the tenth bar on one bar takes two
        // digits: 9, 10, 11 reads "91011".
        PlayOrder order;
        Part().BuildPlayOrder(order);
        std::string played;
        for (const PlayOrderEntry& entry : order.GetEntries())
            played += std::to_string(entry.barIndex + 1);
        return played;
    }

    ScoreClipboard clipboard;
};

TEST_F(MergeTest, MergedNotesKeepTheirTimesAndTheBarAddsUp)
{
    // Notes go into rests where they fit; otherwise they become a voice of their own, even with
    // the same rhythm. When four voices are there, a fifth has to join one of them. "2:60 4:62
    // 4:64" finds its rhythm in the third voice and gives "2:60+76 4:62+77 4:64+76". "4:60 2.:62"
    // finds none and joins the quarters of the second: 60 and 62 keep their starts on the first
    // two beats, and the dotted half becomes a quarter.
    const struct
    {
        const char* name;
        const char* copied;
        const char* there;
        const char* merged;
    } cases[] = {
        {"into a bar's rest", "4:60 4:62 4:64 4:65", "1:r", "4:60 4:62 4:64 4:65"},
        {"the same rhythm", "4:60 4:62 4:64 4:65", "4:72 4:74 4:76 4:77", "4:72 4:74 4:76 4:77 & 4:60 4:62 4:64 4:65"},
        {"another rhythm", "4.:60 8:62 2:64", "2:72 4:74 4:76", "2:72 4:74 4:76 & 4.:60 8:62 2:64"},
        {"into the rests between notes", "4:r 4:62 2:r", "4:60 4:r 4:64 4:65", "4:60 4:62 4:64 4:65"},
        {"into a longer rest", "2.:r 4:65", "2:60 2:r", "2:60 4:r 4:65"},
        {"triplets against quarters", "8t:60 8t:62 8t:64 4:65 2:60", "4:72 4:74 2:76",
         "4:72 4:74 2:76 & 8t:60 8t:62 8t:64 4:65 2:60"},
        {"quarters against triplets", "4:60 4:62 2:64", "8t:72 8t:74 8t:76 4:77 2:72",
         "8t:72 8t:74 8t:76 4:77 2:72 & 4:60 4:62 2:64"},
        {"a third voice", "1:48", "4:72 4:74 2:76 & 2:60 2:62", "4:72 4:74 2:76 & 2:60 2:62 & 1:48"},
        {"a fifth voice with the rhythm of the third", "2:60 4:62 4:64",
         "1:84 & 4:79 4:81 4:83 4:81 & 2:76 4:77 4:76 & 4.:67 8:69 2:67",
         "1:84 & 4:79 4:81 4:83 4:81 & 2:60+76 4:62+77 4:64+76 & 4.:67 8:69 2:67"},
        {"a fifth voice that fits into the rests of the second", "2:r 4:60 4:62",
         "1:84 & 4:79 4:81 2:r & 2:76 4:77 4:76 & 4.:67 8:69 2:67",
         "1:84 & 4:79 4:81 4:60 4:62 & 2:76 4:77 4:76 & 4.:67 8:69 2:67"},
        {"a fifth voice with a rhythm of its own", "4:60 2.:62",
         "1:84 & 4:79 4:81 4:83 4:81 & 2:76 4:77 4:76 & 4.:67 8:69 2:67",
         "1:84 & 4:60+79 4:62+81 4:83 4:81 & 2:76 4:77 4:76 & 4.:67 8:69 2:67"},
        {"a fifth voice with the fourth", "4:60 4:62 2:64 & 4:55 2.:57", "1:84 & 2:79 2:81 & 4.:67 8:69 2:67",
         "1:84 & 2:79 2:81 & 4.:67 8:69 2:67 & 4:55+60 4:57+62 2:64"},
        {"a fifth voice with the triplets of the third", "8t:60 8t:62 8t:64 4:65 2:60",
         "1:84 & 2:79 2:81 & 8t:76 8t:77 8t:79 4:76 2:76 & 4.:67 8:69 2:67",
         "1:84 & 2:79 2:81 & 8t:60+76 8t:62+77 8t:64+79 4:65+76 2:60+76 & 4.:67 8:69 2:67"},
        {"with a triplet of rests", "1:60 & 8t:r 8t:r 8t:r 2.:r", "1:72", "1:72 & 1:60"},
    };
    for (const auto& each : cases) {
        // These edits are outside CheckEach and stay, so the music of the previous case has to be
        // cleared. Bar 1 is the source and bar 3 the target, with a rest before each.
        for (int bar = 0; bar < 4; ++bar)
            Measure(0, bar).ClearWithUndo(edit, false);
        WriteShortScore(edit, Manager(), 0, std::string("1:r | ") + each.copied + " | 1:r | " + each.there);
        CopyBars(1, 1, {0});
        const auto expectMerged = [&] { EXPECT_EQ(Bars(0, 3, 1), each.merged) << each.name; };
        // Measures and bars are pasted by different calls, which have to merge alike.
        CheckEach({
            {"as a measure", [&] { clipboard.PasteMeasures(Measure(0, 3), edit, false); }, expectMerged},
            {"as a bar", [&] { PasteBars(3, false); }, expectMerged},
        });
    }
}

TEST_F(MergeTest, NotesThatAreMergedIntoATablatureKeepTheirTimesAndSoDoTheOthers)
{
    // The copied notes are a pianist's; a guitar is written an octave higher.
    const struct
    {
        const char* name;
        const char* copied;
        const char* there;
        const char* merged;
    } cases[] = {
        {"into a bar's rest", "4:48 4:50 4:52 4:53", "1:r", "4:60 4:62 4:64 4:65"},
        {"the same rhythm", "4:48 4:50 4:52 4:53", "4:72 4:74 4:76 4:77", "4:60+72 4:62+74 4:64+76 4:65+77"},
        {"a note that is there", "4:60 4:50 2:r", "4:72 4:74 2:76", "4:72 4:62+74 2:76"},
        {"another rhythm", "4.:48 8:50 2:52", "2:72 4:74 4:76", "2:72 4:74 4:76 & 4.:60 8:62 2:64"},
        {"into the rests between notes", "4:r 4:50 2:r", "4:60 4:r 4:64 4:65", "4:60 4:62 4:64 4:65"},
        {"three voices", "4:60 4:62 2:64 & 2:48 2:50 & 2:43 2:45", "1:r", "4:72 4:74 2:76 & 2:55+60 2:57+62"},
        {"a third voice", "1:43", "4:72 4:74 2:76 & 2:60 2:62", "4:72 4:74 2:76 & 2:55+60 2:62"},
    };
    for (const auto& each : cases) {
        // The staff is still a tablature from the case before, and the music is written while it
        // is a normal staff. Turning it into a tablature comes after the writing, and the keys
        // that are already there keep their sound.
        Staff(1).ConvertFromTablatureWithUndo(edit);
        for (int bar = 0; bar < 4; ++bar) {
            Measure(0, bar).ClearWithUndo(edit, false);
            Measure(1, bar).ClearWithUndo(edit, false);
        }
        WriteShortScore(edit, Manager(), 0, std::string("1:r | ") + each.copied);
        WriteShortScore(edit, Manager(), 1, std::string("1:r | 1:r | 1:r | ") + each.there);
        Staff(1).ConvertToTablatureWithUndo(edit, 6, {}, true);
        CopyBars(1, 1, {0});
        CheckEach({{"paste", [&] { clipboard.PasteMeasures(Measure(1, 3), edit, false); },
                    [&] { EXPECT_EQ(Bars(1, 3, 1), each.merged) << each.name; }}});
    }
}

TEST_F(MergeTest, ThePastedVoiceTurnsItsStemsAwayAlsoUnderBeams)
{
    // One letter for each chord of the voice, so "uuuuu" means that the four beamed eighths and
    // the half note have their stems up.
    const auto listStems = [&](int voice) {
        std::string stems;
        for (const CVerticalEventChunk* event : Measure(0, 3).CollectVerticalEvents()) {
            if (const CDurationChunk* chord = event->GetVoiceChunk(voice))
                stems += chord->IsStemDown() ? 'd' : 'u';
        }
        return stems;
    };
    // Both orders are tried because the side depends on which voice is higher and not on its
    // number. If the higher notes are pasted, they become voice 1 and point up, while the lower
    // ones in voice 0 turn down.
    for (const bool addsHigher : {false, true}) {
        const char* lower = "8:60 8:62 8:64 8:65 2:60";
        const char* higher = "8:72 8:74 8:76 8:77 2:72";
        WriteShortScore(edit, Manager(), 0,
                        std::string("1:r | ") + (addsHigher ? higher : lower) + " | 1:r | " +
                            (addsHigher ? lower : higher));
        // The stems are first put on the side that a single voice would have, and beamed that way,
        // in the source as well as the target. The merge then has to turn them although they hang
        // on beams.
        for (const int bar : {1, 3}) {
            for (const CVerticalEventChunk* event : Measure(0, bar).CollectVerticalEvents())
                event->CollectStems().front()->TurnToUsualSide(edit);
            AutoBeam(edit, Measure(0, bar));
        }
        CopyBars(1, 1, {0});
        clipboard.PasteMeasures(Measure(0, 3), edit, false);
        // The stems are read after a new layout.
        score.RelayoutParts();
        EXPECT_EQ(listStems(0), addsHigher ? "ddddd" : "uuuuu");
        EXPECT_EQ(listStems(1), addsHigher ? "uuuuu" : "ddddd");
        // The next round writes the same four bars with the parts of the two voices exchanged.
        for (int bar = 0; bar < 4; ++bar)
            Measure(0, bar).ClearWithUndo(edit, false);
    }
}

TEST_F(MergeTest, ARestIsNotPutAmongNotes)
{
    // The copied bar has nothing but a rest. Merging it must not add a voice of rests below the
    // four quarters.
    WriteShortScore(edit, Manager(), 0, "1:r | 4:60 4:62 4:64 4:65");
    CopyBars(0, 0, {0});
    PasteBars(1, false);
    EXPECT_EQ(Bars(0, 1, 1), "4:60 4:62 4:64 4:65");
}

TEST_F(MergeTest, SelectedNotesBeginWithWhatWasClicked)
{
    WriteShortScore(edit, Manager(), 0, "4:60 4:62 8:64 8:65 4:67 | 1:r | 2:72 4:74 4:76 | 1:r | 4:72 2:r 4:74");
    for (const CVerticalEventChunk* event : Measure(0, 0).CollectVerticalEvents()) {
        // Leaves out the first quarter, so the selection begins on the second beat. Pasting starts
        // with 62 at the clicked event, without the gap that was before it in its own bar.
        if (event->GetTime() >= QuarterNote)
            event->GetVoiceChunk(0)->Select();
    }
    ScoreClipboard::CountSelectedParts(score);
    clipboard.CopySelection(Part(), true, true);
    Part().DeselectAll();
    const auto paste = [&](int bar, size_t event, bool replace) {
        clipboard.Paste(Measure(0, bar), Measure(0, bar).CollectVerticalEvents().at(event)->GetPosition(), edit,
                        replace);
    };
    // The selection lasts three quarters. In the empty bar it leaves a quarter rest. From the
    // third beat of bar 2 two quarters fit, and 67 goes on in the next bar. In bar 4 the rest has
    // room for two quarters only, so the notes get a voice of their own. As a replacement in bar 2
    // they take the first three beats and leave 76 on the fourth.
    CheckEach({
        {"into a bar's rest", [&] { paste(1, 0, false); },
         [&] { EXPECT_EQ(Bars(0, 1, 1), "4:62 8:64 8:65 4:67 4:r"); }},
        {"over the barline", [&] { paste(2, 1, false); },
         [&] { EXPECT_EQ(Bars(0, 2, 2), "2:72 4:74 4:76 & 2:r 4:62 8:64 8:65 | 4:67 4:r 2:r"); }},
        {"into rests", [&] { paste(4, 1, false); },
         [&] { EXPECT_EQ(Bars(0, 4, 1), "4:72 2:r 4:74 & 4:r 4:62 8:64 8:65 4:67"); }},
        {"in place of notes", [&] { paste(2, 0, true); },
         [&] { EXPECT_EQ(Bars(0, 2, 1), "4:62 8:64 8:65 4:67 4:76"); }},
    });
}

TEST_F(MergeTest, NotesThatArePastedOffTheBeatAreHeldOverTheBarlines)
{
    WriteShortScore(
        edit, Manager(), 0,
        "4:60 4:62 4:64 4:65 | 4:67 4:69 4:71 4:72 | 4.:74 8:76 2:77 | 4:76 4:74 4:72 4:71 | 4:72 4:74 2:76");
    for (const int bar : {0, 1}) {
        for (const CVerticalEventChunk* event : Measure(0, bar).CollectVerticalEvents())
            event->GetVoiceChunk(0)->Select();
    }
    ScoreClipboard::CountSelectedParts(score);
    clipboard.CopySelection(Part(), true, true);
    Part().DeselectAll();
    const auto paste = [&](bool replace) {
        // Returns the edit to be run later, so replace is captured by value. The event is looked
        // up at that time, in the score as it is then.
        return [=] {
            const CVerticalEventChunk& eighth = *Measure(0, 2).CollectVerticalEvents().at(1);
            clipboard.Paste(Measure(0, 2), eighth.GetPosition(), edit, replace);
        };
    };
    // The paste begins one and a half quarters into bar 2. After 60 and 62, half a quarter is
    // left, so 64 is divided into "8:64~ | 8:64", and 71 likewise at the next barline. The last
    // note ends in the middle of the second beat of bar 4; in place of others, an eighth rest
    // fills the time up to the half note 76, which stays.
    CheckEach({
        {"in place of others", paste(true),
         [&] { EXPECT_EQ(Bars(0, 2, 3), "4.:74 4:60 4:62 8:64~ | 8:64 4:65 4:67 4:69 8:71~ | 8:71 4:72 8:r 2:76"); }},
        {"beside others", paste(false),
         [&] {
             EXPECT_EQ(Bars(0, 2, 3), "4.:74 8:76 2:77 & 4:r 8:r 4:60 4:62 8:64~ | "
                                      "4:76 4:74 4:72 4:71 & 8:64 4:65 4:67 4:69 8:71~ | "
                                      "4:72 4:74 2:76 & 8:71 4:72 8:r 2:r");
         }},
    });

    for (size_t note = 0; note < 3; ++note)
        Measure(0, 0).CollectVerticalEvents().at(note)->GetVoiceChunk(0)->Select();
    ScoreClipboard::CountSelectedParts(score);
    clipboard.CopySelection(Part(), true, true);
    Part().DeselectAll();
    // With three bars left, bar 2 is the last one. The third copied note is held over its end, so
    // the paste has to add a bar and fill the rest of it.
    while (Manager().GetSystemCount() > 3)
        Manager().GetLastSystem()->DeleteWithUndo(edit);
    CheckEach(
        {{"over the end", paste(true), [&] { EXPECT_EQ(Bars(0, 2, 2), "4.:74 4:60 4:62 8:64~ | 8:64 8:r 4:r 2:r"); }}});
}

TEST_F(MergeTest, GraceNotesGoWithTheNoteThatIsReplacedAndStayWithTheNext)
{
    WriteShortScore(edit, Manager(), 0, "4:60 4:62 4:64 4:65 | 8:72 8:74 2.:76");
    const auto addGraceNotes = [&](int bar, size_t main, const std::vector<int>& steps) {
        // The grace notes stand 1500 apart and end 1500 before their main note: three of them
        // begin 4500 before it.
        int32_t position = Measure(0, bar).CollectVerticalEvents().at(main)->GetPosition() - 1500 * int(steps.size());
        for (const int step : steps) {
            CVerticalEventChunk& event = InsertVerticalEvent(edit, Measure(0, bar), position);
            event.SetGraceWithUndo(edit, CVerticalEventChunk::Acciaccatura);
            InsertNote(edit, *GetOrInsertStem(edit, event, 0, duration::Sixteenth), NotePositionAt(step));
            position += 1500;
        }
    };
    // The later main note gets its grace notes first. In the other order the new events would move
    // its index from 2 to 5.
    addGraceNotes(0, 2, {4, 5});
    addGraceNotes(0, 1, {6, 7, 8});
    const auto list = [&] {
        std::string notes;
        for (const CVerticalEventChunk* event : Measure(0, 0).CollectVerticalEvents())
            notes += (event->IsGrace() ? "g" : "") + std::to_string(event->CollectNotes().front()->GetMidiKey()) + " ";
        return notes;
    };
    ASSERT_EQ(list(), "60 g74 g76 g77 62 g71 g72 64 65 ");
    const auto copy = [&] {
        for (const CVerticalEventChunk* event : Measure(0, 1).CollectVerticalEvents()) {
            // Takes the two eighths of the first beat and any grace note in the bar, so the same
            // function serves before and after one has been added.
            if (event->IsGrace() || event->GetTime() < QuarterNote)
                event->GetVoiceChunk(0)->Select();
        }
        ScoreClipboard::CountSelectedParts(score);
        clipboard.CopySelection(Part(), true, true);
        Part().DeselectAll();
    };
    const auto paste = [&] {
        const std::vector<CVerticalEventChunk*> events = Measure(0, 0).CollectVerticalEvents();
        // Index 4 is the note 62, behind 60 and its own three grace notes.
        clipboard.Paste(Measure(0, 0), events.at(4)->GetPosition(), edit, true);
    };
    copy();
    // The two eighths take the time of the quarter 62. Its grace notes 74, 76 and 77 go with it,
    // while 71 and 72 belong to 64 and stay.
    CheckEach({{"without any of its own", paste, [&] { EXPECT_EQ(list(), "60 72 74 g71 g72 64 65 "); }}});
    addGraceNotes(1, 0, {9});
    copy();
    CheckEach({{"with one of its own", paste, [&] { EXPECT_EQ(list(), "60 g79 72 74 g71 g72 64 65 "); }}});
}

TEST_F(MergeTest, AnUpbeatStaysJoinedToItsTune)
{
    WriteShortScore(edit, Manager(), 0, "4:67 | 4:72 4:74 2:76 | 4:60 4:62 4:64 4:65 | 1:r");
    Bar(0).SetParamWithUndo(edit, CSystem::FollowMetre, 0);
    // The upbeat is one quarter long, so its note and the first of the next bar follow each other
    // directly. Pasted on the last beat of bar 2, 67 takes that beat and 72 the first of bar 3. If
    // a full bar were assumed for the upbeat, three beats would lie between them.
    for (const int bar : {0, 1})
        Measure(0, bar).CollectVerticalEvents().front()->GetVoiceChunk(0)->Select();
    ScoreClipboard::CountSelectedParts(score);
    clipboard.CopySelection(Part(), true, true);
    clipboard.Paste(Measure(0, 2), Measure(0, 2).CollectVerticalEvents().back()->GetPosition(), edit, true);
    EXPECT_EQ(Bars(0, 2, 2), "4:60 4:62 4:64 4:67 | 4:72 4:r 2:r");
}

TEST_F(MergeTest, AnUpbeatThatIsCopiedWithItsMeasureLeadsToTheNextOne)
{
    WriteShortScore(edit, Manager(), 0, "4:67 | 4:72 4:74 2:76 | 4:60 4:62 4:64 4:65 | 1:r | 1:r");
    Bar(0).SetParamWithUndo(edit, CSystem::FollowMetre, 0);
    Bar(0).SetTimeSignatureWithUndo(edit, 4, 4);
    WriteShortScore(edit, Manager(), 1, "4:r | 1:r | 1:r | 1:r | 1:r");
    CopyBars(0, 1, {0});
    const auto pastes = [&](int staff, int bar, bool replace) {
        return [=] { clipboard.PasteMeasures(Measure(staff, bar), edit, replace); };
    };
    const auto expect = [&](int staff, int bar, const char* music) {
        return [=] { EXPECT_EQ(Bars(staff, bar, 2), music); };
    };
    // An upbeat goes to the end of the measure where the paste begins, so that the full bar starts
    // at the next barline. In a bar of rests that gives "2:r 4:r 4:67", and in place of notes just
    // the fourth beat is lost. Where the target is itself an upbeat of a quarter, 67 fills it and
    // no rests are needed.
    CheckEach({
        {"into rests", pastes(1, 1, true), expect(1, 1, "2:r 4:r 4:67 | 4:72 4:74 2:76")},
        {"as a round", pastes(1, 2, false), expect(1, 2, "2:r 4:r 4:67 | 4:72 4:74 2:76")},
        {"in place of notes", pastes(0, 2, true), expect(0, 2, "4:60 4:62 4:64 4:67 | 4:72 4:74 2:76")},
        {"onto another upbeat", pastes(1, 0, true), expect(1, 0, "4:67 | 4:72 4:74 2:76")},
    });
}

TEST_F(MergeTest, MergedNotesSoundAsTheyDid)
{
    // The source has two sharps, the target three flags of the other kind and a bass clef. The
    // same written places and accidentals would sound otherwise there, so the keys are compared
    // after a merge, a replacement and an insertion.
    SetKey(0, 0, 2);
    Measure(0, 3).SetKeySignatureWithUndo(edit, -3, false);
    Measure(0, 3).SetStartClefWithUndo(edit, CClefChunk::Bass);
    WriteShortScore(edit, Manager(), 0, "4:60 4:61 4:66 4:67 | 1:r | 1:r | 2:46 2:49");
    CopyBars(0, 0, {0});
    CheckEach({
        {"merge", [&] { PasteBars(3, false); }, [&] { EXPECT_EQ(Bars(0, 3, 1), "2:46 2:49 & 4:60 4:61 4:66 4:67"); }},
        {"replace", [&] { PasteBars(3, false, true); }, [&] { EXPECT_EQ(Bars(0, 3, 1), "4:60 4:61 4:66 4:67"); }},
        {"insert", [&] { PasteBars(3, true); }, [&] { EXPECT_EQ(Bars(0, 3, 2), "4:60 4:61 4:66 4:67 | 2:46 2:49"); }},
    });
}

TEST_F(MergeTest, NotesUnderAnOctaveLineKeepTheirSoundElsewhereAndOthersUnderIt)
{
    WriteShortScore(edit, Manager(), 0, "1:60 | 2:62 2:64 | 1:65 | 2:67 2:69");
    // The line covers the first three bars. Their notes are written as 60 to 65 and sound twelve
    // higher, which is what Bars lists from here on.
    CLongChunkData::CreateWithUndo(edit, tags::OctaveLine, CAll8ChunkData::OctaveUp, {&Measure(0, 0), 0},
                                   {&Measure(0, 2), MeasureWidth});
    ASSERT_EQ(Bars(0, 0, 4), "1:72 | 2:74 2:76 | 1:77 | 2:67 2:69");
    CopyBars(1, 1, {0});
    // The copied bar comes from the middle of the line. It has to sound as 74 and 76 in its new
    // place too, while 67 and 69, which were outside the line, are not raised.
    CheckEach({
        {"merge", [&] { PasteBars(3, false); }, [&] { EXPECT_EQ(Bars(0, 3, 1), "2:67 2:69 & 2:74 2:76"); }},
        {"replace", [&] { PasteBars(3, false, true); }, [&] { EXPECT_EQ(Bars(0, 3, 1), "2:74 2:76"); }},
        {"insert", [&] { PasteBars(4, true); }, [&] { EXPECT_EQ(Bars(0, 3, 2), "2:67 2:69 | 2:74 2:76"); }},
    });
    const auto clear = [&](int bar) { return [=] { Measure(0, bar).DeleteMusicWithUndo(edit); }; };
    // How far an end of the line stands from the outermost note of its measure: -1 is one unit
    // before the first note, 1 is one behind the last.
    const auto distanceFromNote = [&](bool atStart) {
        const CLongChunkData& line = *Manager().GetStaff(0)->GetSpanners().front();
        const CLongChunkEnd& end = *(atStart ? line.GetStartMarker() : line.GetEndMarker());
        const std::vector<CVerticalEventChunk*> events = end.GetMeasure()->CollectVerticalEvents();
        return end.GetPosition() - (atStart ? events.front() : events.back())->GetPosition();
    };
    // The line loses a bar at either end or in the middle, and the others must stay raised. When
    // the bar with one of its ends is deleted, that end moves to the neighbouring bar and just
    // encloses the outer note there.
    CheckEach({
        {"clear its first bar", clear(0), [&] { EXPECT_EQ(Bars(0, 1, 2), "2:74 2:76 | 1:77"); }},
        {"clear one within", clear(1), [&] { EXPECT_EQ(Bars(0, 2, 1), "1:77"); }},
        {"clear its last bar", clear(2), [&] { EXPECT_EQ(Bars(0, 0, 2), "1:72 | 2:74 2:76"); }},
        {"delete its first bar", [&] { Manager().GetSystem(0)->DeleteWithUndo(edit); },
         [&] {
             EXPECT_EQ(Bars(0, 0, 2), "2:74 2:76 | 1:77");
             EXPECT_EQ(distanceFromNote(true), -1);
         }},
        {"delete its last bar", [&] { Manager().GetSystem(2)->DeleteWithUndo(edit); },
         [&] {
             EXPECT_EQ(Bars(0, 0, 3), "1:72 | 2:74 2:76 | 2:67 2:69");
             EXPECT_EQ(distanceFromNote(false), 1);
         }},
    });
    // Copies the one note that sounds as 76 to a bar outside the line. That bar is then copied
    // back to bars 1 and 0 under the line, where 69 comes in without being raised to 81.
    Measure(0, 1).CollectVerticalEvents().back()->GetVoiceChunk(0)->Select();
    ScoreClipboard::CountSelectedParts(score);
    clipboard.CopySelection(Part(), true, true);
    Part().DeselectAll();
    clipboard.Paste(Measure(0, 3), 0, edit, true);
    EXPECT_EQ(Bars(0, 3, 1), "2:76 2:69");
    CopyBars(3, 3, {0});
    PasteBars(1, false, true);
    EXPECT_EQ(Bars(0, 0, 3), "1:72 | 2:76 2:69 | 1:77");
    PasteBars(0, false, true);
    EXPECT_EQ(Bars(0, 0, 3), "2:76 2:69 | 2:76 2:69 | 1:77");
}

TEST_F(MergeTest, AStaffThatIsCopiedAloneComesBackToItsPlace)
{
    WriteShortScore(edit, Manager(), 0, "1:72 | 1:74 | 1:76");
    WriteShortScore(edit, Manager(), 1, "1:48 | 1:50 | 1:52");
    // Only the lower staff is copied. It must find the lower staff again and not begin at the top
    // one: as a replacement it leaves 76 above alone, and as an insertion it gives the upper staff
    // a rest.
    CopyBars(0, 0, {1});
    CheckEach({
        {"replace", [&] { PasteBars(2, false, true); },
         [&] { EXPECT_EQ(Bars(0, 2, 1) + ", " + Bars(1, 2, 1), "1:76, 1:48"); }},
        {"insert", [&] { PasteBars(2, true); }, [&] { EXPECT_EQ(Bars(0, 2, 1) + ", " + Bars(1, 2, 1), "1:r, 1:48"); }},
    });
}

TEST_F(MergeTest, WholeBarsAlsoReplaceTheNotesOfAStaffThatTheyDoNotShow)
{
    WriteShortScore(edit, Manager(), 0, "1:72 | 1:74");
    WriteShortScore(edit, Manager(), 1, "1:48 | 1:50");
    // The second staff is hidden in the bar that is copied. Replacing a whole bar must then also
    // take 50 out of the second staff, or old notes would go on sounding below the new ones; the
    // empty text behind the comma stands for that staff.
    Measure(1, 0).ClearAndHideWithUndo(edit);
    CopyBars(0, 0, {0});
    PasteBars(1, false, true);
    EXPECT_EQ(Bars(0, 1, 1) + ", " + Bars(1, 1, 1), "1:72, ");
}

TEST_F(MergeTest, RepeatsBelongToTheMusicThatStays)
{
    for (const int staff : {0, 1})
        WriteShortScore(edit, Manager(), staff, "1:60 | 1:60 | 1:60 | 1:60 | 1:60 | 1:60");
    SetKind(1, Barline::EndAndStartRepeat);
    SetKind(3, Barline::EndAndStartRepeat);
    SetKind(5, Barline::EndRepeat);
    // The page break is set on the barline between the first two sections, which has bars on both
    // sides in most of the cases below.
    Bar(1).GetEndBarline()->SetParamWithUndo(edit, Barline::LayoutBreakParam, Barline::BreakPage);
    ASSERT_EQ(PlayedBars(), "121234345656");
    const auto remove = [&](int bar) {
        Part().Paginate(false);
        for (const int staff : {0, 1})
            Measure(staff, bar).SelectMeasure();
        Part().DeleteSelection(edit);
    };
    // Each section has two bars and is played twice. If bar 3 or bar 4 goes, the other one is
    // still repeated alone, hence "33". The page break stays while there is music behind it and is
    // dropped when nothing follows.
    CheckEach({
        {"the first bar of a section", [&] { remove(2); },
         [&] {
             EXPECT_EQ(PlayedBars(), "1212334545");
             EXPECT_EQ(Bar(1).GetEndBarline()->GetLayoutBreak(), Barline::BreakPage);
         }},
        {"the last bar of one", [&] { remove(3); }, [&] { EXPECT_EQ(PlayedBars(), "1212334545"); }},
        {"all behind a page break",
         [&] {
             CSystem::DeleteWithUndo(edit, {&Bar(2), &Bar(3), &Bar(4), &Bar(5)});
         },
         [&] { EXPECT_EQ(Bar(1).GetEndBarline()->GetLayoutBreak(), Barline::DefaultBreak); }},
        {"a whole section", [&] { remove(2), remove(2); }, [&] { EXPECT_EQ(PlayedBars(), "12123434"); }},
    });
}

TEST_F(MergeTest, EndingsFollowTheMusicThatIsLeftOfTheirSection)
{
    for (const int staff : {0, 1})
        WriteShortScore(edit, Manager(), staff, "1:60 | 1:60 | 1:60 | 1:60 | 1:60 | 1:60");
    const auto remove = [&](int first, int last) {
        Part().Paginate(false);
        for (int bar = first; bar <= last; ++bar) {
            for (const int staff : {0, 1})
                Measure(staff, bar).SelectMeasure();
        }
        Part().DeleteSelection(edit);
    };
    // The endings are passed as bit masks in the order of the bars: 1 is the first ending, 2 the
    // second and 4 the third. The vector is taken by value because the check runs after this call
    // has returned.
    const auto plays = [&](const char* bars, std::vector<uint32_t> endings) {
        return [=] {
            EXPECT_EQ(PlayedBars(), bars);
            std::vector<uint32_t> found;
            for (const auto& bar : Manager().GetSystems()) {
                if (const uint32_t numbers = bar->GetStartBarline()->GetStartingEndings(); numbers != 0)
                    found.push_back(numbers);
            }
            EXPECT_EQ(found, endings);
        };
    };
    // Bars 2 to 4 are repeated. Bar 4 is the first ending and bar 5 the second, so the repeat
    // skips bar 4: 1234, then 2356.
    SetKind(0, Barline::StartRepeat);
    Bar(2).GetEndBarline()->SetEndingNumbersWithUndo(edit, 1);
    Bar(3).GetEndBarline()->SetEndingClosedWithUndo(edit, true);
    Bar(3).GetEndBarline()->SetEndingNumbersWithUndo(edit, 2);
    Bar(4).GetEndBarline()->SetEndingClosedWithUndo(edit, true);
    ASSERT_EQ(PlayedBars(), "1234"
                            "2356");
    // A single ending that is left has no meaning, so its number and the repeat go with the other
    // one. If the section loses its beginning, both endings stay and the repeat goes back to the
    // first bar: 12, then 134. If both endings go, what is left of the section is still played
    // twice.
    CheckEach({
        {"the first ending", [&] { remove(3, 3); }, plays("12345", {})},
        {"the section up to it", [&] { remove(1, 3); }, plays("123", {})},
        {"the end of the section with it", [&] { remove(2, 3); }, plays("1234", {})},
        {"the beginning of the section", [&] { remove(0, 1); }, plays("12134", {1, 2})},
        {"both endings", [&] { remove(3, 4); }, plays("123234", {})},
    });
    // Bit mask 4 makes the last bar a third ending. When the first of the three goes, the other
    // two become first and second: 1234, then 235.
    Bar(4).GetEndBarline()->SetEndingNumbersWithUndo(edit, 4);
    Bar(5).GetEndBarline()->SetEndingClosedWithUndo(edit, true);
    ASSERT_EQ(PlayedBars(), "1234"
                            "235"
                            "236");
    CheckEach({{"the first of three endings", [&] { remove(3, 3); }, plays("1234235", {1, 2})},
               {"the section up to it", [&] { remove(1, 3); }, plays("123", {})}});
}

TEST_F(MergeTest, AnEmptyBarStaysWhenTheTextOverItGoes)
{
    for (const int staff : {0, 1})
        WriteShortScore(edit, Manager(), staff, "1:60 | 1:60 | 1:60 | 1:60 | 1:60 | 1:60");
    for (const int staff : {0, 1}) {
        // Each pass deletes the first event that is left, until none is found. The bar then has no
        // notes or rests of its own, and the text is its one visible content.
        while (CMeasureChunk* event = Measure(staff, 2).FindChunkByTag(tags::VerticalEvent))
            event->DeleteWithUndo(edit);
    }
    CTextChunk& question = *CTextChunk::Insert(edit, Measure(0, 2), 0);
    question.SetTextDataWithUndo(edit, TextData("?", 0));
    score.RelayoutParts();
    // With the text selected in an otherwise empty bar, the deletion could be taken for that of
    // the whole bar. The six bars must stay.
    CheckEach({{"the text",
                [&] {
                    question.Select();
                    Part().DeleteSelection(edit);
                },
                [&] {
                    EXPECT_EQ(Manager().GetSystemCount(), 6);
                    EXPECT_EQ(Measure(0, 2).FindChunkByTag(tags::Text), nullptr);
                }}});
}

TEST_F(MergeTest, AJumpThatATextStandsForGoesWithIt)
{
    for (const int staff : {0, 1})
        WriteShortScore(edit, Manager(), staff, "1:60 | 1:60 | 1:60 | 1:60 | 1:60 | 1:60");
    CTextChunk& words = *CTextChunk::Insert(edit, Measure(0, 4), 0);
    words.SetTextDataWithUndo(edit, TextData("M.D.C.", 0));
    auto jump = std::make_unique<CJumpChunk>(document.NextObjectId(), CJumpChunk::DaCapoAlFine);
    // The jump itself is not shown; the words one bar earlier stand for it. Both have to be
    // recognised as one thing although they hang on different bars.
    jump->SetHidden(true);
    Bar(5).GetEndBarline()->AddJump(std::move(jump));
    const auto hasJump = [&](bool expected) {
        return [=] {
            const CSystem& last = *Manager().GetSystems().back();
            EXPECT_EQ(last.GetEndBarline()->HasJump(CJumpChunk::DaCapoAlFine), expected);
        };
    };
    // If the words go, with or without their bar, nothing on paper would explain the jump. If just
    // the last bar goes, the words are still there and the jump moves to the barline that is now
    // the last.
    CheckEach({{"the words", [&] { words.DeleteWithUndo(edit); }, hasJump(false)},
               {"their bar and the next",
                [&] {
                    CSystem::DeleteWithUndo(edit, {&Bar(4), &Bar(5)});
                },
                hasJump(false)},
               {"another bar", [&] { Bar(5).DeleteWithUndo(edit); }, hasJump(true)}});
}

TEST_F(MergeTest, TheBarThatIsLeftOfAllMusicHasNoEndingAndNoRepeat)
{
    for (const int staff : {0, 1})
        WriteShortScore(edit, Manager(), staff, "1:60 | 1:60 | 1:60 | 1:60 | 1:60 | 1:60");
    SetKind(4, Barline::EndRepeat);
    SetKind(5, Barline::Final);
    Bar(5).GetStartBarline()->SetEndingNumbersWithUndo(edit, 2);
    Bar(5).GetEndBarline()->SetEndingClosedWithUndo(edit, true);
    score.RelayoutParts();
    // Deleting everything leaves one empty bar. It must not keep the second ending of the old last
    // bar, or a repeat, but the final barline stays at the end.
    const auto removeAll = [&] {
        for (const auto& bar : Manager().GetSystems()) {
            for (const auto& measure : bar->GetMeasures())
                measure->SelectMeasure();
        }
        Part().DeleteSelection(edit);
    };
    CheckEach({{"all", removeAll, [&] {
                    ASSERT_EQ(Manager().GetSystemCount(), 1);
                    EXPECT_EQ(Bar(0).GetStartBarline()->GetStartingEndings(), 0U);
                    EXPECT_FALSE(Bar(0).GetEndBarline()->ClosesEnding());
                    EXPECT_EQ(Bar(0).GetEndBarline()->GetKind(), Barline::Final);
                }}});
}

TEST_F(MergeTest, ARepeatWithoutASignKeepsItsNumberWhenItsFirstBarGoes)
{
    for (const int lastBar : {1, 4})
        SetKind(lastBar, Barline::EndRepeat);
    // The count is kept on the barline at which the repeated section begins, although no opening
    // sign stands there. Bars 3 to 5 are played three times: 345 345 345.
    Bar(2).GetStartBarline()->SetParamWithUndo(edit, Barline::RepeatCountParam, 3);
    ASSERT_EQ(PlayedBars(), "12123453453456");
    // The first bar of the section goes and its count has to pass to the next one, so 34 is heard
    // three times. At the start, the two deletions both name bar 0, because the second bar has
    // moved there after the first deletion.
    CheckEach({{"behind another repeat", [&] { Bar(2).DeleteWithUndo(edit); },
                [&] { EXPECT_EQ(PlayedBars(), "12123434345"); }},
               {"at the start", [&] { Bar(0).DeleteWithUndo(edit), Bar(0).DeleteWithUndo(edit); },
                [&] { EXPECT_EQ(PlayedBars(), "1231231234"); }}});
}

TEST_F(MergeTest, ARepeatFromTheStartKeepsItsNumberWhenABarComesBeforeIt)
{
    SetKind(0, Barline::EndRepeat);
    Bar(0).GetStartBarline()->SetParamWithUndo(edit, Barline::RepeatCountParam, 3);
    ASSERT_EQ(PlayedBars(), "11123456");
    // The repeat goes back to the very beginning, so the new first bar is part of it. The count of
    // 3 has to move to the barline before that bar: 12 12 12.
    CheckEach({{"insert", [&] { Manager().InsertSystemWithUndo(edit, 0, true); },
                [&] { EXPECT_EQ(PlayedBars(), "12121234567"); }}});
}

TEST_F(MergeTest, ACopiedSectionIsRepeatedAndNoSignIsLost)
{
    for (const int staff : {0, 1})
        WriteShortScore(edit, Manager(), staff, "1:60 | 1:60 | 1:60 | 1:60 | 1:60 | 1:60");
    SetKind(0, Barline::StartRepeat);
    SetKind(2, Barline::EndRepeat);
    // The sign stands on the barline where the copied section begins, so it is copied too. Pasting
    // the section onto itself must not put a second one there.
    Bar(1).GetStartBarline()->AddJump(std::make_unique<CJumpChunk>(document.NextObjectId(), CJumpChunk::Segno));
    ASSERT_EQ(PlayedBars(), "12323456");
    CopyBars(1, 2, {0, 1});
    // The section takes its repeat along: inserted before the sixth bar it is played as 67 67. In
    // place of bars 3 and 4 it leaves bar 2 outside, and 34 is the repeated pair.
    CheckEach({
        {"before a barline", [&] { PasteBars(5, true); }, [&] { EXPECT_EQ(PlayedBars(), "123234567678"); }},
        {"behind one", [&] { PasteBars(5, true, false, false); }, [&] { EXPECT_EQ(PlayedBars(), "123234567678"); }},
        {"in place of its end", [&] { PasteBars(2, false, true); }, [&] { EXPECT_EQ(PlayedBars(), "12343456"); }},
        {"onto itself", [&] { PasteBars(1, false, true); },
         [&] {
             EXPECT_EQ(PlayedBars(), "12323456");
             EXPECT_EQ(Bar(1).GetStartBarline()->GetJumps().size(), 1U);
         }},
    });
    CopyBars(3, 4, {0, 1});
    // Bars without signs do not take away those of the music they meet. The section is still
    // repeated after a merge, and also when its second bar is replaced.
    CheckEach({
        {"plain bars onto the section", [&] { PasteBars(1, false); }, [&] { EXPECT_EQ(PlayedBars(), "12323456"); }},
        {"in place of its end", [&] { PasteBars(2, false, true); }, [&] { EXPECT_EQ(PlayedBars(), "12323456"); }},
    });
}

TEST_F(MergeTest, MusicThatIsMergedBehindTheEndFollowsTheLastSection)
{
    WriteShortScore(edit, Manager(), 0, "1:60 | 1:60 | 1:60 | 1:60 | 1:60 | 1:60");
    SetKind(3, Barline::StartRepeat);
    SetKind(5, Barline::EndRepeat);
    CopyBars(4, 5, {0});
    // Index 6 is behind the last bar, so there is nothing to merge with and bars are added. The
    // copied section is repeated as 78 78; a single plain bar is played once and is not drawn into
    // the repeat before it.
    CheckEach({{"the section", [&] { PasteBars(6, false); }, [&] { EXPECT_EQ(PlayedBars(), "123456567878"); }}});
    CopyBars(0, 0, {0});
    CheckEach({{"one bar", [&] { PasteBars(6, false); }, [&] { EXPECT_EQ(PlayedBars(), "123456567"); }}});
}

TEST_F(MergeTest, ASectionWithEndingsThatIsCopiedBehindItselfShowsWhereItBegins)
{
    WriteShortScore(edit, Manager(), 0, "1:60 | 1:60 | 1:60 | 1:60 | 1:60 | 1:60");
    // The first ending begins at bar 5 and ends with the repeat, and bar 6 is the second: 12345,
    // then 12346. There is no opening sign, as the section begins with the piece.
    Bar(3).GetEndBarline()->SetEndingNumbers(0b01);
    SetKind(4, Barline::EndRepeat);
    Bar(4).GetEndBarline()->SetEndingNumbers(0b10);
    Bar(5).GetEndBarline()->SetEndingCloses(true);
    ASSERT_EQ(PlayedBars(), "1234512346");
    CopyBars(0, 5, {0});
    CheckEach({{"all", [&] { PasteBars(6, false); },
                [&] {
                    // The copy begins at bar 7 and needs a sign there, or its repeat would not be
                    // seen to start at that bar. Read in numbers, it goes on with 7 8 9 10 11 and
                    // then 7 8 9 10 12.
                    EXPECT_EQ(PlayedBars(), "123451234678910117891012");
                    EXPECT_TRUE(Bar(6).GetStartBarline()->OpensRepeat());
                }}});
}

TEST_F(MergeTest, ANumberForTheTempoComesWithMusicForAnEmptyScore)
{
    WriteShortScore(edit, Manager(), 0, "1:60 | 1:62 | 1:64");
    AddChunk<CTempoMarkChunk>(Measure(0, 1), 0);
    CopyBars(0, 2, {0});
    const auto paste = [&] { clipboard.PasteMeasures(Measure(1, 0), edit, false); };
    const auto countMarks = [&] { return Measure(1, 1).FindChunkByTag(tags::TempoMark) == nullptr ? 0 : 1; };
    // Beside the other staff the mark would repeat a tempo that is already in the score, so it is
    // left behind. When that staff is empty, the pasted music is alone and brings its tempo along.
    CheckEach({{"beside other music", paste, [&] { EXPECT_EQ(countMarks(), 0); }}});
    for (int bar = 0; bar < 3; ++bar)
        Measure(0, bar).ClearWithUndo(edit, false);
    CheckEach({{"alone", paste, [&] { EXPECT_EQ(countMarks(), 1); }}});
}

TEST_F(MergeTest, InsertedBarsKeepTheirWordsInTheirVerse)
{
    WriteShortScore(edit, Manager(), 0, "1:60 | 1:62 | 1:64 | 1:65");
    const char* const words[] = {"up", "and", "down", "hey"};
    for (int bar = 0; bar < 4; ++bar)
        Measure(0, bar).CollectVerticalEvents().front()->SetLyricTextWithUndo(edit, 0, words[bar], ' ');
    CopyBars(0, 1, {0});
    // New bars have no other words in them, so theirs stay in verse 0. They must not move to a
    // second verse as they do where words are already there.
    CheckEach({{"before the last two", [&] { PasteBars(2, true); },
                [&] {
                    for (const int bar : {2, 3})
                        EXPECT_EQ(Measure(0, bar).CollectVerticalEvents().front()->GetLyric(0).text, words[bar - 2]);
                }}});
}

TEST_F(MergeTest, EachSingerKeepsALineOfWords)
{
    WriteShortScore(edit, Manager(), 0, "4:60 4:62 2:64 | 1:60 | 2:72 2:74 | 1:72");
    const auto sing = [&](int bar, const std::vector<const char*>& words) {
        const std::vector<CVerticalEventChunk*> events = Measure(0, bar).CollectVerticalEvents();
        for (size_t i = 0; i < words.size(); ++i)
            events[i]->SetLyricTextWithUndo(edit, 0, words[i], ' ');
    };
    const auto list = [&](int verse) {
        std::string words;
        for (const int bar : {0, 1}) {
            for (const CVerticalEventChunk* event : Measure(0, bar).CollectVerticalEvents())
                words += event->GetLyric(verse).text.ToStdString() + ",";
        }
        return words;
    };
    sing(0, {"up", "and", "down"});
    sing(2, {"hey", "ho"});
    sing(3, {"hum"});
    CopyBars(2, 3, {0});
    // Both voices share one event where they start together, so the new words need another verse.
    // The halves begin on beats 1 and 3, the first and third of the three events; "hey,,ho,"
    // therefore has an empty place for the event of "and".
    CheckEach({{"other words", [&] { clipboard.PasteMeasures(Measure(0, 0), edit, false); },
                [&] {
                    EXPECT_EQ(list(0), "up,and,down,,");
                    EXPECT_EQ(list(1), "hey,,ho,hum,");
                }}});
}

TEST_F(MergeTest, HalfASectionIsCopiedWithoutItsRepeats)
{
    WriteShortScore(edit, Manager(), 0, "1:60 | 1:60 | 1:60 | 1:60 | 1:60 | 1:60");
    SetKind(0, Barline::StartRepeat);
    SetKind(2, Barline::EndRepeat);
    // The sign stands before bar 4 and the jump to it behind bar 5, which gives 1 23 23 45 45 6
    // together with the repeat.
    Bar(3).GetStartBarline()->AddJump(std::make_unique<CJumpChunk>(document.NextObjectId(), CJumpChunk::Segno));
    Bar(4).GetEndBarline()->AddJump(std::make_unique<CJumpChunk>(document.NextObjectId(), CJumpChunk::DalSegno));
    ASSERT_EQ(PlayedBars(), "1232345456");
    const struct
    {
        const char* name;
        int bar;
        int before;
        const char* played;
    } cases[] = {
        {"its first bar", 1, 2, "123423456567"},
        {"its last bar", 2, 5, "123234564567"},
        {"a jump whose sign is not copied", 4, 1, "12343456567"},
    };
    for (const auto& each : cases) {
        CopyBars(each.bar, each.bar, {0});
        CheckEach({{each.name, [&] { PasteBars(each.before, true); }, [&] { EXPECT_EQ(PlayedBars(), each.played); }}});
    }
}

TEST_F(MergeTest, ASectionThatIsRepeatedFromTheStartGetsASignElsewhere)
{
    WriteShortScore(edit, Manager(), 0, "1:60 | 1:60 | 1:60 | 1:60 | 1:60 | 1:60");
    SetKind(1, Barline::EndRepeat);
    ASSERT_EQ(PlayedBars(), "12123456");
    CopyBars(0, 1, {0});
    // In the middle the section needs an opening sign, since its repeat would otherwise reach back
    // to the end of the section before it. At the start it needs none; there the old section
    // behind it must be repeated by itself as 34 34.
    CheckEach({{"in the middle", [&] { PasteBars(4, true); }, [&] { EXPECT_EQ(PlayedBars(), "121234565678"); }},
               {"at the start", [&] { PasteBars(0, true); },
                [&] {
                    EXPECT_EQ(PlayedBars(), "121234345678");
                    EXPECT_FALSE(Bar(0).GetStartBarline()->OpensRepeat());
                }}});
}

TEST_F(MergeTest, NewBarsStandBetweenTwoRepeatedSectionsOrAtTheEndOfTheFirst)
{
    WriteShortScore(edit, Manager(), 0, "1:60 | 1:60 | 1:60 | 1:60 | 1:60 | 1:60");
    SetKind(2, Barline::EndRepeat);
    SetKind(3, Barline::StartRepeat);
    SetKind(4, Barline::EndRepeat);
    Bar(2).GetStartBarline()->SetParamWithUndo(edit, Barline::RepeatCountParam, 3);
    const auto expect = [&](const char* played) { return [=] { EXPECT_EQ(PlayedBars(), played); }; };
    // The barline between the first two sections is tried with an opening sign and without one.
    // Both ways bar 3 begins a section of its own, which is played three times, and the results
    // have to be the same.
    for (const Barline::Kind kind : {Barline::EndAndStartRepeat, Barline::EndRepeat}) {
        SetKind(1, kind);
        ASSERT_EQ(PlayedBars(), "12123334556");
        CopyBars(5, 5, {0});
        // The side of the barline decides where a plain bar belongs. Behind it, the bar is played
        // once between the sections; before it, it lengthens the first section to 123 123. In both
        // cases the count of three stays with the bar that had it, now number 4.
        CheckEach({
            {"one behind the barline", [&] { PasteBars(2, true, false, false); }, expect("121234445667")},
            {"one before it", [&] { PasteBars(2, true); }, expect("1231234445667")},
        });
        CopyBars(4, 4, {0});
        // A bar that is repeated by itself brings both its signs, so it stays apart on either
        // side: 12 12 33 444.
        CheckEach({
            {"a repeated one behind it", [&] { PasteBars(2, true, false, false); }, expect("1212334445667")},
            {"a repeated one before it", [&] { PasteBars(2, true); }, expect("1212334445667")},
        });
    }
}

TEST_F(MergeTest, ASectionWithEndingsThatFollowsAnotherLeavesThatItsClosedBracket)
{
    WriteShortScore(edit, Manager(), 0, "1:60 | 1:60 | 1:60 | 1:60 | 1:60 | 1:60");
    Bar(0).GetEndBarline()->SetEndingNumbersWithUndo(edit, 1);
    SetKind(1, Barline::EndRepeat);
    Bar(1).GetEndBarline()->SetEndingNumbersWithUndo(edit, 2);
    // The bracket of the second ending closes on the same barline at which the copy is put in.
    // Both this barline and the one behind the copy have to close a bracket afterwards.
    Bar(2).GetEndBarline()->SetEndingClosedWithUndo(edit, true);
    ASSERT_EQ(PlayedBars(), "1213456");
    CopyBars(0, 2, {0});
    for (const bool before : {true, false}) {
        CheckEach({{before ? "before the barline" : "behind it", [&] { PasteBars(3, true, false, before); },
                    [&] {
                        EXPECT_EQ(PlayedBars(), "1213454"
                                                "6789");
                        for (const int bar : {2, 5})
                            EXPECT_TRUE(Bar(bar).GetEndBarline()->ClosesEnding()) << bar;
                    }}});
    }
}

TEST_F(MergeTest, AnIntroductionLeavesTheOpeningSignToTheMusicBehindIt)
{
    WriteShortScore(edit, Manager(), 0, "1:60 | 1:60 | 1:60 | 1:60 | 1:60 | 1:60");
    SetKind(1, Barline::EndRepeat);
    // The repeat from the first bar is tried with a printed opening sign and with none. In both
    // cases the sign has to stand before the old first bar afterwards, and nowhere else.
    for (const auto opening : {Barline::StartRepeat, Barline::Single}) {
        Bar(0).GetStartBarline()->SetParamWithUndo(edit, Barline::KindParam, opening);
        for (const int last : {3, 4, 5}) {
            CopyBars(3, last, {0});
            CheckEach({{"insert", [&] { PasteBars(0, true, false, false); },
                        [&] {
                            for (int bar = 0; bar < 6; ++bar)
                                EXPECT_EQ(Bar(bar).GetStartBarline()->OpensRepeat(), bar == last - 2) << bar;
                        }}});
        }
    }
}

TEST_F(MergeTest, ALaterPieceOfABookKeepsItsRepeatWhereverItGoes)
{
    WriteShortScore(edit, Manager(), 0, "1:60 | 1:60 | 1:60 | 1:60 | 1:60 | 1:60");
    // A final barline divides the score into pieces, and a repeat without an opening sign goes
    // back no further than to it. Bars 3 and 4 are thus a repeated piece of their own.
    SetKind(1, Barline::Final);
    SetKind(3, Barline::EndRepeat);
    SetKind(5, Barline::Final);
    ASSERT_EQ(PlayedBars(), "12343456");
    CopyBars(2, 3, {0});
    // In its new place the piece may have no final barline before it. It must still be repeated
    // alone, as 78 78 behind the end and as 67 67 before the last bar.
    CheckEach(
        {{"to the end", [&] { PasteBars(6, true, false, false); }, [&] { EXPECT_EQ(PlayedBars(), "123434567878"); }},
         {"into another piece", [&] { PasteBars(5, true); }, [&] { EXPECT_EQ(PlayedBars(), "123434567678"); }}});
    // The last piece is put before the repeated one, which must not take it into its repeat: 34 is
    // played once, then 56 56.
    CopyBars(4, 5, {0});
    CheckEach({{"the last one before one that is repeated", [&] { PasteBars(2, true, false, false); },
                [&] { EXPECT_EQ(PlayedBars(), "1234565678"); }}});
}

TEST_F(MergeTest, ALaterPieceThatLosesItsFirstBarKeepsItsMetre)
{
    WriteShortScore(edit, Manager(), 0, "1:60 | 1:60 | 1:60 | 1:60 | 1:60 | 1:60");
    SetKind(1, Barline::Final);
    const CTimeSignatureChunk& first = *Bar(0).GetTimeSignature();
    // The second piece begins with a signature of its own that has the same numbers as the first.
    // When its first bar is deleted, the bar that follows has to take the signature over, although
    // the metre does not change there.
    CTimeSignatureChunk::Insert(edit, Bar(2))
        ->ChangeWithUndo(edit, first.GetWrittenNumerator(), first.GetWrittenDenominator(), false);
    const auto removeFirstBar = [&] {
        Part().Paginate(false);
        for (const auto& measure : Bar(2).GetMeasures())
            measure->SelectMeasure();
        Part().DeleteSelection(edit);
    };
    CheckEach({{"delete", removeFirstBar, [&] { EXPECT_TRUE(Bar(2).BeginsTimeSignature()); }}});
}

TEST_F(MergeTest, AVoiceThatBeginsWithALongRestKeepsItsTimeInJoinedBars)
{
    WriteShortScore(edit, Manager(), 0, "1:60 | 1:72 & 2:r 4:48 4:50");
    Bar(0).GetEndBarline()->RemoveAndMergeBars(edit, false);
    // The second voice exists in the second bar only. Without a whole rest in front, its notes
    // would move to the start of the joined bar; with it, 50 is at 4 + 2 + 1 = 7 quarters.
    EXPECT_EQ(Bars(0, 0, 1), "1:60 1:72 & 1:r 2:r 4:48 4:50");
    EXPECT_EQ(Measure(0, 0).CollectVerticalEvents().back()->GetTime(), 7 * QuarterNote);
}

TEST_F(MergeTest, WhoRestsInABarKeepsItsTimeWhenBarsAreJoinedUnderANewMetre)
{
    WriteShortScore(edit, Manager(), 0, "1:60 | 2:r 2:64 | 1:r | 1:65");
    WriteShortScore(edit, Manager(), 1, "1:r | 1:48 | 1:r | 1:50");
    const auto joinTwice = [&] {
        Bar(0).GetEndBarline()->RemoveAndMergeBars(edit, false);
        // The first call has joined bars 0 and 1, so bar 1 is the old bar 2 by now and is joined
        // with the old bar 3.
        Bar(1).GetEndBarline()->RemoveAndMergeBars(edit, false);
    };
    const auto check = [&] {
        EXPECT_EQ(Bars(0, 0, 2), "1:60 2:r 2:64 | 1:r 1:65");
        EXPECT_EQ(Bars(1, 0, 2), "1:r 1:48 | 1:r 1:50");
        EXPECT_FALSE(Bar(0).AnyDurationError() || Bar(1).AnyDurationError());
    };
    // A whole rest can mean an empty bar of any length or four quarters. Once bars are joined
    // under a metre twice as long, it must count as four quarters beside the note next to it,
    // whether the metre changes before or after the joining.
    CheckEach({{"the metre first",
                [&] {
                    Bar(0).SetTimeSignatureWithUndo(edit, 4, 2);
                    joinTwice();
                },
                check},
               {"the barlines first",
                [&] {
                    joinTwice();
                    Bar(0).SetTimeSignatureWithUndo(edit, 4, 2);
                },
                check}});
}

TEST_F(MergeTest, WhatIsHeldOverANewBarlineGoesOnBehindIt)
{
    const auto cutBeforeThird = [&] {
        // One unit to the left of the third event, so that this event begins the new bar. In the
        // first staff that is the middle of a bar of four quarters.
        Bar(0).SplitWithUndo(edit, Measure(0, 0).CollectVerticalEvents().at(2)->GetLinearX() - 1);
    };
    // The barline comes after two quarters. In "8:48 2..:50" the second note has one and a half
    // quarters before it and two behind it, hence "4.:50~ | 2:50". A rest is divided without a
    // tie, and a tie that was there stays on the last piece. A voice with a note that starts at
    // the cut is left as it is, also when another voice is divided.
    const struct
    {
        const char* whole;
        const char* divided;
    } cases[] = {
        {"1:48", "2:48~ | 2:48"},
        {"2.:61+64~ 4:61+64", "2:61+64~ | 4:61+64~ 4:61+64"},
        {"4:48 2:50 4:52", "4:48 4:50~ | 4:50 4:52"},
        {"2:48 2:50 & 1:41", "2:48 & 2:41~ | 2:50 & 2:41"},
        {"4:48 2.:r", "4:48 4:r | 2:r"},
        {"8:48 2..:50", "8:48 4.:50~ | 2:50"},
        {"8:48 2:50 4.:52", "8:48 4.:50~ | 8:50 4.:52"},
    };
    WriteShortScore(edit, Manager(), 0, "4:60 4:62 4:64 4:65");
    Part().InsertStaffWithUndo(edit, 2, CStaff::Normal, &Staff(1));
    // The third staff has a rest for the whole bar. It is not divided into half rests: each new
    // bar gets a rest for its own whole length.
    Measure(2, 0).InsertWholeRest(edit);
    for (const auto& each : cases) {
        SCOPED_TRACE(each.whole);
        Measure(1, 0).ClearWithUndo(edit, false);
        WriteShortScore(edit, Manager(), 1, each.whole);
        CheckEach({{"cut", cutBeforeThird, [&] {
                        EXPECT_EQ(Bars(0, 0, 2), "4:60 4:62 | 4:64 4:65");
                        EXPECT_EQ(Bars(1, 0, 2), each.divided);
                        EXPECT_EQ(Bars(2, 0, 2), "1:r | 1:r");
                        for (const int bar : {0, 1}) {
                            EXPECT_EQ(Bar(bar).GetParam(CSystem::FollowMetre), 0) << "it lasts as long as its notes";
                            EXPECT_FALSE(Bar(bar).AnyDurationError());
                        }
                    }}});
    }
    Measure(1, 0).ClearWithUndo(edit, false);
    // These notes last five quarters, more than the first staff has. The second note reaches over
    // the cut, but it stays whole.
    WriteShortScore(edit, Manager(), 1, "4:48 2:50 2:52");
    cutBeforeThird();
    EXPECT_EQ(Bars(1, 0, 1), "4:48 2:50!") << "A wrong value stays, and is marked.";
}

TEST_F(MergeTest, WholeBarsFollowTheMetreWhenTheirBarlineIsTakenAwayAndPutInAgain)
{
    Bar(0).SetTimeSignatureWithUndo(edit, 4, 4);
    WriteShortScore(edit, Manager(), 0, "4:60 4:62 4:64 4:65 | 4:60 4:62 4:64 4:65 | 1:60");
    // Two full bars become one of eight quarters, which the splits below divide again.
    Bar(0).GetEndBarline()->RemoveAndMergeBars(edit, false);
    ASSERT_EQ(Bars(0, 0, 2), "4:60 4:62 4:64 4:65 4:60 4:62 4:64 4:65 | 1:60");
    const auto split = [&](size_t note) {
        return [=] { Bar(0).SplitWithUndo(edit, Measure(0, 0).CollectVerticalEvents().at(note)->GetLinearX() - 1); };
    };
    const auto expect = [&](int first, int second) {
        return [=] {
            EXPECT_EQ(Bar(0).GetParam(CSystem::FollowMetre), first);
            EXPECT_EQ(Bar(1).GetParam(CSystem::FollowMetre), second);
        };
    };
    // Before the fifth note the cut gives four quarters on each side, which is a full measure, so
    // both follow the metre again. Before the fourth it gives three and five, and neither does.
    CheckEach({{"at the same place", split(4), expect(1, 1)}, {"at another one", split(3), expect(0, 0)}});
}

TEST_F(MergeTest, ATripletKeepsItsLengthsWhenABarlineIsPutAtItAndABarGoes)
{
    WriteShortScore(edit, Manager(), 0, "4:60 8t:62 8t:64 8t:65 2:67 | 1:r");
    // Counts the triplet signs of the staff. A tuplet left behind without notes, or a second one
    // after joining, would show here although the text of the bar looks right.
    const auto tuplets = [&] {
        const auto& spanners = Staff(0).GetSpanners();
        return std::count_if(spanners.begin(), spanners.end(),
                             [](const auto& one) { return one->tag == tags::Tuplet; });
    };
    const struct
    {
        size_t note; ///< that the barline is put at
        int32_t beside;
        const char* left;
        const char* right;
    } cases[] = {
        {1, -1, "4:60", "8t:62 8t:64 8t:65 2:67"}, {1, 0, "4:60", "8t:62 8t:64 8t:65 2:67"},
        {2, 0, "4:60 8t:62", "8t:64 8t:65 2:67"},  {3, 0, "4:60 8t:62 8t:64", "8t:65 2:67"},
        {3, 1, "4:60 8t:62 8t:64 8t:65", "2:67"},  {4, 0, "4:60 8t:62 8t:64 8t:65", "2:67"},
    };
    for (const auto& each : cases) {
        const std::string left = each.left, right = each.right;
        SCOPED_TRACE(left + " | " + right);
        const auto cut = [&] {
            const int32_t position = Measure(0, 0).CollectVerticalEvents().at(each.note)->GetPosition() + each.beside;
            int32_t x = Measure(0, 0).XOfPosition(position);
            // Turning a position into x and back may round to the other side of the note. The loop
            // moves x by single steps until it lies on the side that the case asks for.
            while (each.beside > 0 ? Measure(0, 0).PositionOfX(x) < position : Measure(0, 0).PositionOfX(x) > position)
                x += each.beside > 0 ? 1 : -1;
            Bar(0).SplitWithUndo(edit, x);
        };
        // One triplet sign is expected if the text of the remaining bar has a triplet note, and
        // none otherwise. For "4:60" alone it must have gone, for "8t:65 2:67" it must still be
        // there.
        const auto hasTuplet = [&](const std::string& bar) { return bar.find('t') == std::string::npos ? 0 : 1; };
        CheckEach({
            {"cut", cut, [&] { EXPECT_EQ(Bars(0, 0, 2), left + " | " + right); }},
            {"and the first bar deleted", [&] { cut(), Bar(0).DeleteWithUndo(edit); },
             [&] { EXPECT_TRUE(Bars(0, 0, 1) == right && tuplets() == hasTuplet(right)) << Bars(0, 0, 1); }},
            {"or the second one", [&] { cut(), Bar(1).DeleteWithUndo(edit); },
             [&] { EXPECT_TRUE(Bars(0, 0, 1) == left && tuplets() == hasTuplet(left)) << Bars(0, 0, 1); }},
            {"or emptied", [&] { cut(), Measure(0, 1).DeleteMusicWithUndo(edit); },
             [&] { EXPECT_TRUE(Bars(0, 0, 1) == left && tuplets() == hasTuplet(left)) << Bars(0, 0, 1); }},
            {"or joined again, and the bar behind deleted",
             [&] {
                 // The triplet is one again after the bars are joined, and its end must lie in the
                 // joined bar. If it were still tied to the bar behind, deleting that bar would
                 // take it away.
                 cut();
                 Bar(0).GetEndBarline()->RemoveAndMergeBars(edit, false);
                 Bar(1).DeleteWithUndo(edit);
             },
             [&] { EXPECT_TRUE(Bars(0, 0, 1) == "4:60 8t:62 8t:64 8t:65 2:67" && tuplets() == 1); }},
        });
    }
}

TEST_F(MergeTest, WhatIsHeldOverABarlineInATripletIsDividedByATripletToo)
{
    // The cut lies two thirds of a quarter into the bar. A plain quarter is divided there into a
    // triplet quarter and a triplet eighth, 2/3 + 1/3. In "8:48 8:50" the second eighth has 2/3 -
    // 1/2 = 1/6 of a quarter before the barline, a triplet sixteenth, and 1/3 behind it.
    const struct
    {
        const char* whole;
        const char* divided;
    } cases[] = {
        {"4:48 2.:50", "4t:48~ | 8t:48 2.:50"},
        {"1:48", "4t:48~ | 8t:48~ 2.:48"},
        {"8:48 8:50 2.:52", "8:48 16t:50~ | 8t:50 2.:52"},
        {"4:r 2.:50", "4t:r | 8t:r 2.:50"},
        {"8t:48 8t:50 8t:52 2.:53", "8t:48 8t:50 | 8t:52 2.:53"},
    };
    WriteShortScore(edit, Manager(), 0, "8t:60 8t:62 8t:64 2.:65");
    for (const auto& each : cases) {
        SCOPED_TRACE(each.whole);
        Measure(1, 0).ClearWithUndo(edit, false);
        WriteShortScore(edit, Manager(), 1, each.whole);
        CheckEach(
            {{"cut", [&] { Bar(0).SplitWithUndo(edit, Measure(0, 0).CollectVerticalEvents().at(2)->GetLinearX() - 1); },
              [&] {
                  EXPECT_EQ(Bars(0, 0, 2), "8t:60 8t:62 | 8t:64 2.:65");
                  EXPECT_EQ(Bars(1, 0, 2), each.divided);
                  // Two thirds of a quarter are a sixth of a whole note, so the second staff must
                  // not make the bar longer than the first one does.
                  EXPECT_EQ(Bar(0).GetContentLength(), WholeNote / 6);
              }}});
    }
}

TEST_F(MergeTest, ANoteInATripletIsDividedAtABarline)
{
    WriteShortScore(edit, Manager(), 0, "8:60 8:62 2.:64");
    WriteShortScore(edit, Manager(), 1, "8t:48 8t:50 8t:52 2.:53");
    const auto cutAt = [&](size_t note) {
        return [=] { Bar(0).SplitWithUndo(edit, Measure(0, 0).CollectVerticalEvents().at(note)->GetLinearX() - 1); };
    };
    // The cut is half a quarter into the bar. The middle triplet note lasts from 1/3 to 2/3, so
    // 1/6 lies on each side, a triplet sixteenth. In the second case the note lasts up to the full
    // quarter, and the half behind the barline is a dotted triplet eighth.
    CheckEach({{"the middle one", cutAt(1), [&] { EXPECT_EQ(Bars(1, 0, 2), "8t:48 16t:50~ | 16t:50 8t:52 2.:53"); }}});
    Measure(1, 0).ClearWithUndo(edit, false);
    WriteShortScore(edit, Manager(), 1, "8t:48 4t:50 2.:53");
    CheckEach({{"the last one", cutAt(1), [&] { EXPECT_EQ(Bars(1, 0, 2), "8t:48 16t:50~ | 8.t:50 2.:53"); }}});
}

TEST_F(MergeTest, ABarlineStandsBesideATremoloOfTwoChords)
{
    WriteShortScore(edit, Manager(), 0, "2:60 2:64 2:67");
    const auto stem = [&](size_t index) -> CStemChunk& {
        return *Measure(0, 0).CollectVerticalEvents().at(index)->CollectStems().at(0);
    };
    // The two chords are written as halves but share the time of one, so the three halves fill a
    // bar of four quarters.
    CLongTremoloChunkData::CreateWithUndo(edit, stem(0), stem(1)); // The two last a half note together.
    ASSERT_FALSE(Bar(0).AnyDurationError());
    // Aims between the two chords, where no barline can stand. The cut moves behind the pair,
    // which leaves two events and half a whole note in the first bar.
    const auto cutBetween = [&] { return Bar(0).SplitWithUndo(edit, stem(1).GetVerticalEvent()->GetLinearX() - 1); };
    CheckEach({{"behind it", cutBetween, [&] {
                    EXPECT_EQ(Measure(0, 0).CountVerticalEvents(), 2);
                    EXPECT_EQ(Bar(0).GetContentLength(), WholeNote / 2);
                }}});
    // Without the third note nothing is left behind the pair, so the split has to give up and
    // return null.
    stem(2).GetVerticalEvent()->DeleteWithUndo(edit);
    EXPECT_EQ(cutBetween(), nullptr) << "There is no other place.";
}

TEST_F(MergeTest, AVoiceThatIsHeldOverABarlineStaysOutOfTheOthersTriplet)
{
    WriteShortScore(edit, Manager(), 0, "4:60 8t:62 8t:64 8t:65 2:67 & 1:48");
    for (const auto& spanner : Staff(0).GetSpanners()) {
        // Makes the triplet hold for both voices, although the second one has nothing but a whole
        // note. Splitting that note creates new pieces which could fall under the triplet by
        // mistake.
        if (spanner->tag == tags::Tuplet)
            spanner->ChangeVoice(edit, CLongChunkData::AllVoices);
    }
    const auto cutAt = [&](size_t note) {
        return [=] { Bar(0).SplitWithUndo(edit, Measure(0, 0).CollectVerticalEvents().at(note)->GetLinearX() - 1); };
    };
    // Before the triplet the whole note is divided into one and three quarters, and the dotted
    // half keeps its plain value beside it. Through it, the pieces are 1 + 1/3 before the barline
    // and 2/3 + 2 behind it; just the two that lie inside the triplet's quarter get triplet
    // values.
    CheckEach({
        {"before it", cutAt(1), [&] { EXPECT_EQ(Bars(0, 0, 2), "4:60 & 4:48~ | 8t:62 8t:64 8t:65 2:67 & 2.:48"); }},
        {"through it", cutAt(2),
         [&] { EXPECT_EQ(Bars(0, 0, 2), "4:60 8t:62 & 4:48~ 8t:48~ | 8t:64 8t:65 2:67 & 4t:48~ 2:48"); }},
    });
}

TEST_F(MergeTest, AHeldNoteIsNotDividedWhereItsVoiceGoesOnTooEarlyOnThePaper)
{
    WriteShortScore(edit, Manager(), 0, "2:60 2:62");
    const int32_t position = Measure(0, 0).CollectVerticalEvents().at(1)->GetPosition();
    for (const char* next : {"4:r", "4:50"}) {
        Measure(1, 0).ClearWithUndo(edit, false);
        WriteShortScore(edit, Manager(), 1, std::string("2.:48 ") + next);
        // The next event of the second staff comes after three quarters but is moved to the place
        // of the half in the first staff. A cut by place then finds it at the barline although the
        // dotted half is still sounding.
        Measure(1, 0).CollectVerticalEvents().at(1)->SetPositionWithUndo(edit, position);
        CheckEach(
            {{next, [&] { Bar(0).SplitWithUndo(edit, Measure(0, 0).CollectVerticalEvents().at(1)->GetLinearX() - 1); },
              [&] { EXPECT_EQ(Bars(1, 0, 2), std::string("2.:48! | ") + next + "!"); }}});
    }
}

TEST_F(MergeTest, HalfATripletKeepsItsLengthsWhenItIsCopiedOrWhenTheOtherHalfIsReplaced)
{
    WriteShortScore(edit, Manager(), 0, "4:60 8t:62 8t:64 8t:65 2:67 | 1:r | 1:r | 1:72");
    // Cuts the triplet between its first and second note. Both halves now hold triplet notes, and
    // the bar 1:72 has moved from index 3 to 4.
    Bar(0).SplitWithUndo(edit, Measure(0, 0).XOfPosition(Measure(0, 0).CollectVerticalEvents().at(2)->GetPosition()));
    const std::string halves[] = {"4:60 8t:62", "8t:64 8t:65 2:67"};
    ASSERT_EQ(Bars(0, 0, 2), halves[0] + " | " + halves[1]);
    std::vector<EditCase> cases;
    for (const int bar : {0, 1}) {
        // Compares only the beginning of the bar, because a mark for a wrong length can follow the
        // music.
        const auto expectIn = [=](int where, const std::string& music) {
            return
                [=] { EXPECT_EQ(Bars(0, where, 1).substr(0, music.size()), music) << bar; }; // A short bar is marked.
        };
        const auto copied = expectIn(3, halves[bar]);
        cases.push_back({"as a bar", [=] { CopyBars(bar, bar, {0}), PasteBars(3, true); }, copied});
        cases.push_back({"as a measure",
                         [=] { CopyBars(bar, bar, {0}), clipboard.PasteMeasures(Measure(0, 3), edit, true); }, copied});
        // Replaces one half by the plain bar and looks at the other one. That half must stay a
        // triplet, though the sign began or ended in the bar that was replaced.
        cases.push_back({"replaced", [=] { CopyBars(4, 4, {0}), PasteBars(bar, false, true); },
                         expectIn(1 - bar, halves[1 - bar])});
    }
    CheckEach(cases);
}

TEST_F(MergeTest, ABarWithoutATimeSignatureLastsNoLongerWhenItIsCut)
{
    WriteShortScore(edit, Manager(), 0, "4:60 4:62 4:64 4:65");
    WriteShortScore(edit, Manager(), 1, "1:r");
    // Holds a share of the signature, so the object is still there while it takes itself out of
    // the bar.
    const std::shared_ptr<CTimeSignatureChunk> signature = Bar(0).GetTimeSignature();
    signature->DeleteWithUndo(edit);
    ASSERT_EQ(Bar(0).GetTimeSignature(), nullptr);
    Bar(0).SplitWithUndo(edit, Measure(0, 0).CollectVerticalEvents().at(2)->GetLinearX() - 1);
    // With no metre there is no length to fall back on. Each half gets the length of its two
    // quarters, also in the staff with the rest, and must not count as a full bar.
    for (const int bar : {0, 1}) {
        EXPECT_EQ(Bar(bar).GetParam(CSystem::FollowMetre), 0);
        EXPECT_EQ(Bar(bar).GetContentLength(), WholeNote / 2);
    }
}

TEST_F(MergeTest, ATieLeadsIntoNewBarsOnlyWhereTheirNoteWasHeldToo)
{
    WriteShortScore(edit, Manager(), 0, "1:61~ | 2:61 2:60 | 1:61 | 1:61~ | 2:61 2:60");
    // Bar 2 has the same key as the tied note, but there it is struck anew. The tie before it is
    // therefore removed, or the pasted note would not be heard as a new one.
    CopyBars(2, 2, {0});
    CheckEach({{"a note that is struck", [&] { PasteBars(1, true); },
                [&] { EXPECT_EQ(Bars(0, 0, 3), "1:61 | 1:61 | 2:61 2:60"); }}});
    CopyBars(4, 4, {0}); // without the accidental, which stands before the barline
    CheckEach({
        {"the rest of a held note", [&] { PasteBars(1, true); },
         [&] { EXPECT_EQ(Bars(0, 0, 3), "1:61~ | 2:61 2:60 | 2:61 2:60"); }},
        {"the same behind another note", [&] { PasteBars(2, true); },
         [&] { EXPECT_EQ(Bars(0, 1, 3), "2:61 2:60 | 2:61 2:60 | 1:61"); }},
    });
}

TEST_F(MergeTest, AnOctaveLineOrATripletOfTwoVoicesChangesNoOthers)
{
    // From one unit behind the start of the bar to one before its end, so the line or triplet lies
    // within this bar alone.
    const MeasurePosition end = {&Measure(0, 0), MeasureWidth - 1};
    for (const RecordTag tag : {tags::OctaveLine, tags::Tuplet}) {
        WriteShortScore(edit, Manager(), 0, "4:72 4:74 2:76 & 1:60 | 1:84");
        CLongChunkData* line = CLongChunkData::CreateWithUndo(
            edit, tag, tag == tags::OctaveLine ? CAll8ChunkData::OctaveUp : 0, {&Measure(0, 0), 1}, end);
        if (tag == tags::Tuplet)
            static_cast<CTupletChunkData*>(line)->SetTupletRatioWithText(edit, 3, 2);
        // Read after the line or triplet has been put in, so the text has the raised keys or
        // triplet values that the copy must show. The 84 already in the target is to stay free of
        // both.
        const std::string copied = Bars(0, 0, 1);
        CopyBars(0, 0, {0});
        CheckEach({{"", [&] { PasteBars(1, false); }, [&] { EXPECT_EQ(Bars(0, 1, 1), "1:84 & " + copied); }}});
        for (const int bar : {0, 1})
            Measure(0, bar).ClearWithUndo(edit, false);
    }
}

TEST_F(MergeTest, AnOctaveLineOverBarsWithOtherVoicesChangesNoneOfThem)
{
    WriteShortScore(edit, Manager(), 0, "1:60 | 1:62 | 1:72 | 2:76 2:77 & 1:71");
    // The line covers both bars of one voice, and their notes sound as 72 and 74.
    CLongChunkData::CreateWithUndo(edit, tags::OctaveLine, CAll8ChunkData::OctaveUp, {&Measure(0, 0), 1},
                                   {&Measure(0, 1), MeasureWidth - 1});
    CopyBars(0, 1, {0});
    // The pasted notes become the second voice in one bar and the third in the other, since the
    // bars have different numbers of voices. The line goes with them through both and must not
    // raise 71, which is the second voice of the last bar.
    CheckEach({{"", [&] { PasteBars(2, false); },
                [&] { EXPECT_EQ(Bars(0, 2, 2), "1:72 & 1:72 | 2:76 2:77 & 1:71 & 1:74"); }}});
}

TEST_F(MergeTest, AFadeOutOrABendHoldsOnlyForItsOwnMusic)
{
    // Controller values have 14 bits here, with the MIDI data byte in the upper seven: 80 becomes
    // 80 << 7.
    constexpr int Loud = MostMidiData << 7, Usual = 80 << 7, Bent = 500;
    const auto insert = [&](int bar, RecordTag kind, int time, int first, int second) {
        CMidiChunk::Insert(edit, Measure(0, bar), kind, {time, 0, 0, first, second, {}});
    };
    WriteShortScore(edit, Manager(), 0, "1:60 | 1:62 | 1:64 | 1:65 | 1:67");
    // Bar 2 fades to silence and bends the pitch, and bar 3 takes that back at its very start.
    // Music that comes between them, or that takes the place of bar 3, would otherwise be silent.
    insert(0, tags::ControlEvent, 0, controller::Volume, Usual);
    insert(2, tags::ControlEvent, 100, controller::Volume, 0);
    insert(2, tags::ControlEvent, 200, controller::Expression, 0);
    insert(2, tags::PitchBend, 200, Bent, 0);
    insert(3, tags::ControlEvent, 0, controller::Volume, Usual);
    insert(3, tags::ControlEvent, 0, controller::Expression, Loud);
    insert(3, tags::PitchBend, 0, 0, 0);

    const auto areUsualAtBarlines = [&] {
        ChannelState state;
        for (const CMeasure* measure : Staff(0).GetMeasures()) {
            // Follows the staff as a player would: the events at time 0 of a measure come first
            // and are checked, then the later ones are applied and carried into the next measure.
            // A setting that no event has touched counts as usual.
            for (const bool atStart : {true, false}) {
                for (const auto& chunk : measure->GetChunks()) {
                    const auto* event = dynamic_cast<const CMidiChunk*>(chunk.get());
                    if (event != nullptr && (event->GetTime() == 0) == atStart)
                        state.Follow(*event);
                }
                const ChannelState::Settings& settings = state.GetSettings();
                const auto hasOnly = [&](int setting, int value) {
                    return settings.count(setting) == 0 || settings.at(setting) == value;
                };
                EXPECT_TRUE(!atStart || (hasOnly(controller::Volume, Usual) && hasOnly(controller::Expression, Loud) &&
                                         hasOnly(ChannelState::Bend, 0)))
                    << "bar " << measure->GetIndex();
            }
        }
    };
    CopyBars(1, 1, {0});
    CheckEach({
        {"new bars behind it", [&] { PasteBars(3, true); }, areUsualAtBarlines},
        {"in place of those that take it back", [&] { PasteBars(3, false, true); }, areUsualAtBarlines},
    });
    // Now the bar with the fade is itself copied. What it changes must be taken back before the
    // music that follows in its new place.
    CopyBars(2, 2, {0});
    CheckEach({
        {"before other music", [&] { PasteBars(1, true); }, areUsualAtBarlines},
        {"together with other music", [&] { PasteBars(1, false); }, areUsualAtBarlines},
        {"as a measure", [&] { clipboard.PasteMeasures(Measure(0, 1), edit, false); }, areUsualAtBarlines},
    });
}

TEST_F(MergeTest, WhatABarSetsForThoseBehindItStaysWhenItGoes)
{
    constexpr int Loud = 120 << 7;
    WriteShortScore(edit, Manager(), 0, "1:60 | 1:62 | 1:64");
    CMidiChunk::Insert(edit, Measure(0, 0), tags::ControlEvent, {0, 0, 0, controller::Volume, Loud, {}});
    const auto isLoudIn = [&](int bar) {
        // The bar number is captured by value, because the parameter no longer exists when the
        // check runs.
        return [&, bar] {
            ASSERT_NE(Measure(0, bar).FindChunkByTag(tags::ControlEvent), nullptr);
            const auto& event = static_cast<const CMidiChunk&>(*Measure(0, bar).FindChunkByTag(tags::ControlEvent));
            EXPECT_EQ(event.GetEventData().value3, Loud);
        };
    };
    const auto deletes = [&](int lastBar, int lastStaff) {
        return [&, lastBar, lastStaff] {
            for (int bar = 0; bar <= lastBar; ++bar) {
                for (int staff = 0; staff <= lastStaff; ++staff)
                    Measure(staff, bar).SelectMeasure();
            }
            Part().DeleteSelection(edit);
        };
    };
    // The volume is set in bar 0 and holds for what comes after. When bars are deleted, the event
    // has to appear in the bar that is first now. If one measure is emptied, the bar stays, so the
    // event is expected in bar 1.
    CheckEach({
        {"a bar", [&] { Bar(0).DeleteWithUndo(edit); }, isLoudIn(0)},
        {"selected bars", deletes(1, 1), isLoudIn(0)},
        {"a measure of one staff", deletes(0, 0), isLoudIn(1)},
    });
}

TEST_F(MergeTest, TheMusicBehindMeasuresThatComeOrGoIsAsLoudAsBefore)
{
    using Dynamic = CDynaSymbolChunk;
    WriteShortScore(edit, Manager(), 0, "1:60 | 1:60 | 1:60 | 1:60 | 1:r | 1:60");
    WriteShortScore(edit, Manager(), 1, "1:48 | 1:48 | 1:48 | 1:48 | 1:48 | 1:48");
    InsertDynamic(edit, Measure(0, 0), Dynamic::P, Measure(0, 0).CollectVerticalEvents().front()->GetPosition());
    InsertDynamic(edit, Measure(0, 2), Dynamic::F, Measure(0, 2).CollectVerticalEvents().front()->GetPosition());
    score.RelayoutParts();
    const auto list = [&] {
        std::string signs;
        for (const CMeasure* measure : Staff(0).GetMeasures()) {
            const auto* sign = static_cast<const Dynamic*>(measure->FindChunkByTag(tags::Dynamic));
            // One letter for each bar of the first staff; hidden signs count as none. "p-f---"
            // reads as soft for two bars and loud from the third on.
            signs += sign == nullptr || sign->IsHidden() ? '-' : sign->GetKind() == Dynamic::P ? 'p' : 'f';
        }
        return signs;
    };
    ASSERT_EQ(list(), "p-f---");
    const auto expect = [&](const char* signs) { return [=] { EXPECT_EQ(list(), signs); }; };
    const auto remove = [&](int first, int last, const std::vector<int>& staves) {
        return [=] {
            for (int bar = first; bar <= last; ++bar) {
                for (const int staff : staves)
                    Measure(staff, bar).SelectMeasure();
            }
            Part().DeleteSelection(edit);
        };
    };
    CopyBars(2, 2, {0});
    // A sign is added where the music behind would otherwise change: after a loud bar before bar
    // 1, the old bar 1 gets a p, "pfpf---". A sign whose bar goes passes to the next note, so with
    // bars 2 and 3 emptied it skips the rest in bar 4 and stands in bar 5. With no music behind,
    // nothing is added.
    CheckEach({
        {"a loud bar before a soft one", [&] { PasteBars(1, true); }, expect("pfpf---")},
        {"in its place", [&] { PasteBars(0, false, true); }, expect("fpf---")},
        {"a loud measure", [&] { clipboard.PasteMeasures(Measure(0, 0), edit, true); }, expect("fpf---")},
        {"a bar that goes", remove(2, 2, {0, 1}), expect("p-f--")},
        {"a measure that is emptied", remove(2, 3, {0}), expect("p----f")},
        {"one that repeats the measure before it", [&] { Measure(0, 2).MakeRepeatLastWithUndo(edit); },
         expect("p--f--")},
        {"an end that has nothing behind it", remove(2, 5, {0, 1}), expect("p-")},
    });
}

TEST_F(MergeTest, ADynamicOfBothHandsStaysWithTheOneThatGoesOn)
{
    JoinUnderBrace();
    WriteShortScore(edit, Manager(), 0, "1:60 | 1:60 | 1:60");
    WriteShortScore(edit, Manager(), 1, "1:40 | 1:40 | 1:40"); // low enough to be in the way of a forte below them
    const int32_t note = Measure(0, 1).CollectVerticalEvents().front()->GetPosition();
    CDynaSymbolChunk& forte = InsertDynamic(edit, Measure(0, 1), CDynaSymbolChunk::F, note);
    forte.SetPitchWithUndo(edit, HeightAt(-3));
    ShareDynamicWithPartner(edit, forte);
    // Looks the sign up each time, since the edits below can delete it or put another in its
    // place.
    const auto ofLeftHand = [&] { return static_cast<CDynaSymbolChunk*>(Measure(1, 1).FindChunkByTag(tags::Dynamic)); };
    ASSERT_TRUE(ofLeftHand() != nullptr && ofLeftHand()->IsHidden());
    score.RelayoutParts();
    const auto removes = [&](const std::vector<int>& staves) {
        return [=] {
            for (const int staff : staves)
                Measure(staff, 1).SelectMeasure();
            Part().DeleteSelection(edit);
        };
    };
    // The sign is selected by itself and not its measure. Then the hidden one of the other hand
    // has no music to stay for and goes too.
    const auto removesSign = [&] {
        Measure(0, 1).FindChunkByTag(tags::Dynamic)->Select();
        Part().DeleteSelection(edit);
    };
    CheckEach({
        {"the right hand goes", removes({0}),
         [&] {
             // The hidden sign of the left hand has to be shown once the visible one has gone with
             // its music. It also has to go lower than before, to keep clear of the low note.
             ASSERT_TRUE(ofLeftHand() != nullptr && !ofLeftHand()->IsHidden());
             EXPECT_LT(ofLeftHand()->GetPitch(), HeightAt(-3));
         }},
        {"both go", removes({0, 1}),
         [&] {
             // When both measures go, the pair is put up again in the next bar: visible in the
             // upper staff and hidden in the lower one.
             EXPECT_FALSE(Measure(0, 1).FindChunkByTag(tags::Dynamic)->IsHidden()) << "The next bar shows it now.";
             EXPECT_TRUE(ofLeftHand()->IsHidden());
         }},
        {"only the sign goes", removesSign, [&] { EXPECT_EQ(ofLeftHand(), nullptr); }},
    });
}

TEST_F(MergeTest, ADynamicOfBothHandsStaysWithTheOneThatRestsWhereItStands)
{
    JoinUnderBrace();
    WriteShortScore(edit, Manager(), 0, "1:60 | 1:60 | 1:60");
    WriteShortScore(edit, Manager(), 1, "1:40 | 1:r | 1:40");
    CDynaSymbolChunk& forte = InsertDynamic(edit, Measure(0, 1), CDynaSymbolChunk::F,
                                            Measure(0, 1).CollectVerticalEvents().front()->GetPosition());
    forte.SetPitchWithUndo(edit, HeightAt(-3));
    ShareDynamicWithPartner(edit, forte);
    const int32_t loud = forte.GetVolume();
    // The left hand has a rest where the sign stands, so it hears the sign through the hidden
    // partner first at its note in bar 2.
    ASSERT_EQ(Measure(1, 2).GetStartDynamic()->GetVolume(), loud);
    score.RelayoutParts();
    const auto remove = [&] {
        Measure(0, 1).SelectMeasure();
        Part().DeleteSelection(edit);
    };
    // After the right hand's measure has gone, the sign is needed where the left hand plays again.
    // It is looked up at the first note of bar 2 and must be as loud as before, and visible.
    CheckEach({{"the right hand goes", remove, [&] {
                    const CDynaSymbolChunk* mark =
                        Measure(1, 2).GetDynamicAt(*Measure(1, 2).CollectVerticalEvents().front());
                    ASSERT_NE(mark, nullptr);
                    EXPECT_TRUE(mark->GetVolume() == loud && !mark->IsHidden());
                }}});
}

TEST_F(MergeTest, ADynamicThatIsDeletedIsNoLongerHeardInTheOtherHand)
{
    JoinUnderBrace();
    CDynaSymbolChunk& forte = InsertDynamic(edit, Measure(0, 1), CDynaSymbolChunk::F, 5000);
    forte.SetPitchWithUndo(edit, HeightAt(-3));
    ShareDynamicWithPartner(edit, forte);
    auto* twin = static_cast<CDynaSymbolChunk*>(Measure(1, 1).FindChunkByTag(tags::Dynamic));
    ASSERT_NE(twin, nullptr);
    // The partner is then 4000 units away from the sign. It still has to be found and deleted, or
    // the left hand would stay loud without any sign on the paper.
    twin->SetPosition(9000); // as after notes have moved in one of the staves
    forte.Select();
    Part().DeleteSelection(edit);
    EXPECT_EQ(Measure(1, 1).FindChunkByTag(tags::Dynamic), nullptr);
}

TEST_F(MergeTest, HandsThatShareADynamicDoSoAlsoWhereItStandsAnewBehindADeletedBar)
{
    JoinUnderBrace();
    WriteShortScore(edit, Manager(), 0, "1:60 | 1:40");
    WriteShortScore(edit, Manager(), 1, "1:40 | 1:40");
    CDynaSymbolChunk& forte = InsertDynamic(edit, Measure(0, 0), CDynaSymbolChunk::F, 0);
    forte.SetPitchWithUndo(edit, HeightAt(-3));
    forte.SetNameWithUndo(edit, "rf");
    ShareDynamicWithPartner(edit, forte);
    EXPECT_EQ(static_cast<const CDynaSymbolChunk*>(Measure(1, 0).FindChunkByTag(tags::Dynamic))->GetName(), "rf");
    score.RelayoutParts();
    for (const int staff : {0, 1})
        Measure(staff, 0).SelectMeasure();
    Part().DeleteSelection(edit);
    const auto* shown = static_cast<const CDynaSymbolChunk*>(Measure(0, 0).FindChunkByTag(tags::Dynamic));
    ASSERT_NE(shown, nullptr);
    // The sign passes to the next bar, where the right hand has the low key 40. The old height is
    // in the way there, so it is placed anew, and the hidden sign of the other hand must still be
    // found as its partner.
    EXPECT_NE(shown->GetPitch(), HeightAt(-3)) << "a low note is in its way";
    EXPECT_EQ(FindLinkedDynamic(*shown), Measure(1, 0).FindChunkByTag(tags::Dynamic));
}

/// The left hand rests, and only shows notes of the right one, which begin far to the right behind the clef.
TEST_F(MergeTest, NotesThatVisitAStaffAreReadByTheSameClefWhenItGetsItsOwn)
{
    WriteShortScore(edit, Manager(), 0, "1:60 | 2:60 2:62");
    WriteShortScore(edit, Manager(), 1, "2:40 2:41");
    // The lower staff begins with a bass clef and changes to treble in bar 1 at 9000. The visiting
    // notes are then moved to 12000 and 24000, behind that change, so they are read by the treble
    // clef.
    CClefChunk::Insert(edit, Measure(1, 0), 0, CClefChunk::Bass);
    CClefChunk::Insert(edit, Measure(1, 1), 9000, CClefChunk::Treble);
    for (const int staff : {0, 1})
        Measure(staff, 0).CollectVerticalEvents().front()->SetPositionWithUndo(edit, 2000);
    const auto events = Measure(0, 1).CollectVerticalEvents();
    std::vector<int> keys;
    for (CVerticalEventChunk* event : events) {
        event->SetPositionWithUndo(edit, event == events.front() ? 12000 : 24000);
        auto& note = static_cast<CNoteChunk&>(*event->CollectNotes().front());
        // Keeps the step of the note but counts it on the staff below. Its key is read afterwards,
        // because the other clef makes it sound differently.
        note.SetPositionWithUndo(edit, PositionOnStaffBelow + StepOf(note.GetPosition()));
        keys.push_back(note.GetMidiKey());
    }
    const auto check = [&] {
        for (size_t i = 0; i < keys.size(); ++i)
            EXPECT_EQ(Measure(0, 1).CollectVerticalEvents()[i]->CollectNotes().front()->GetMidiKey(), keys[i]) << i;
    };
    const auto pastes = [&](bool wholeBar) {
        return [=] {
            // A whole bar takes all staves, a single measure the lower staff alone. The copied
            // music begins at 2000, far to the left of the clef change that it meets.
            for (int staff = wholeBar ? 0 : 1; staff < Manager().GetStaffCount(); ++staff)
                Measure(staff, 0).SelectMeasure();
            ScoreClipboard clipboard;
            ScoreClipboard::CountSelectedParts(score);
            clipboard.CopySelection(Part(), true, true);
            Part().DeselectAll();
            clipboard.SetShowPasteDialog(false);
            clipboard.options.insertBars = clipboard.options.replaceContent = false;
            if (wholeBar)
                clipboard.PasteBars(Part(), 1, edit, false, {});
            else
                clipboard.PasteMeasures(Measure(1, 1), edit, true);
            // Spacing moves the events, which could bring the visiting notes before the clef. The
            // keys are compared after that.
            Bar(1).Respace(edit);
        };
    };
    CheckEach({{"a measure takes its place", pastes(false), check}, {"a bar is merged", pastes(true), check}});
}

TEST_F(MergeTest, BothHandsFollowTheDynamicsBetweenThemWhereOneOfThemGetsOtherMusic)
{
    JoinUnderBrace();
    WriteShortScore(edit, Manager(), 0, "1:60 | 1:60 | 1:60 | 1:60");
    WriteShortScore(edit, Manager(), 1, "1:40 | 1:40 | 1:40 | 1:40");
    // Forte in bar 0 and piano in bar 1, shared by both hands, so that both play "fppp" before the
    // edits.
    for (const auto& [bar, kind] : {std::pair(0, CDynaSymbolChunk::F), {1, CDynaSymbolChunk::P}}) {
        CDynaSymbolChunk& mark = InsertDynamic(edit, Measure(0, bar), kind, 0);
        mark.SetPitchWithUndo(edit, HeightAt(-3));
        ShareDynamicWithPartner(edit, mark);
    }
    score.RelayoutParts();
    const auto pastes = [&](int staff, int from, int to) {
        return [=] {
            Measure(staff, from).SelectMeasure();
            ScoreClipboard clipboard;
            ScoreClipboard::CountSelectedParts(score);
            clipboard.CopySelection(Part(), true, true);
            Part().DeselectAll();
            clipboard.PasteMeasures(Measure(staff, to), edit, true);
        };
    };
    const auto sounds = [&](const std::string& dynamics) {
        return [=] {
            for (const int staff : {0, 1}) {
                std::string heard;
                // Asks for the dynamic in force at the first note of each bar, so a hidden sign or
                // one from an earlier bar counts as well.
                for (int bar = 0; bar < 4; ++bar) {
                    const CMeasure& measure = Measure(staff, bar);
                    heard +=
                        measure.GetDynamicAt(*measure.CollectVerticalEvents().front())->GetKind() == CDynaSymbolChunk::F
                            ? 'f'
                            : 'p';
                }
                EXPECT_EQ(heard, dynamics) << "staff " << staff;
            }
        };
    };
    // A mark that comes with the right hand's music holds for both hands in its bar, and both
    // return to piano behind it: "fpfp". Music of the left hand takes on the piano of its new bar.
    // If the bar with the piano mark is replaced by music without one, forte goes on for that bar
    // and piano follows in the next: "ffpp".
    CheckEach({{"music of the right hand, with its mark", pastes(0, 0, 2), sounds("fpfp")},
               {"music of the left hand, under the mark of the right one", pastes(1, 0, 1), sounds("fppp")},
               {"music of the right hand in place of a mark", pastes(0, 2, 1), sounds("ffpp")}});
}

TEST_F(MergeTest, AHairpinOfBothHandsEndsForBothWhereItsLastBarsAreDeleted)
{
    JoinUnderBrace();
    WriteShortScore(edit, Manager(), 0, "1:60 | 1:60 | 1:60");
    WriteShortScore(edit, Manager(), 1, "1:40 | 1:40 | 1:40");
    auto& hairpin = static_cast<CRelativeDynamicChunkData&>(*CLongChunkData::CreateWithUndo(
        edit, tags::Hairpin, CRelativeDynamicChunkData::Crescendo, {&Measure(0, 0), 0}, {&Measure(0, 2), 20000}));
    ShareSpannerWithPartner(edit, hairpin);
    score.RelayoutParts();
    // Makes sure that the partner has a piece of its own in the last bar; otherwise the check
    // after the deletion would not tell anything about sharing.
    ASSERT_NE(Measure(1, 2).FindPiece(tags::Hairpin), nullptr);
    CheckEach({{"the last two bars go",
                [&] {
                    for (const int bar : {1, 2})
                        for (const int staff : {0, 1})
                            Measure(staff, bar).SelectMeasure();
                    Part().DeleteSelection(edit);
                },
                [&] {
                    // The end of the hairpin was in bar 2. After the deletion it has to end in bar
                    // 0 in both staves, and must not vanish from one of them.
                    for (const int staff : {0, 1})
                        EXPECT_NE(Measure(staff, 0).FindPiece(tags::Hairpin), nullptr) << staff;
                }}});
}

TEST_F(MergeTest, TheTempoOfAMeasureStaysAtItsNoteWhenOthersTakeItsPlace)
{
    constexpr int32_t FirstNote = MeasureWidth / 4; // behind a wide signature
    WriteShortScore(edit, Manager(), 0, "1:60 | 4:60 4:62 4:64 4:65 | 1:60");
    // The first note begins a quarter of the way into the measure, and the tempo stands above it.
    // The music that comes in has its first note elsewhere.
    Measure(0, 2).CollectVerticalEvents().front()->SetPosition(FirstNote);
    CTempoMarkChunk::Insert(edit, Measure(0, 2), FirstNote)->ChangeWithUndo(edit, duration::Quarter, 0, 72);
    ASSERT_EQ(FindTempoAtStart(Bar(2)), 72);
    CopyBars(1, 1, {0});
    // If the tempo kept its old position, it could lie behind the new first note and no longer
    // count as the tempo at the start. So it has to follow the note, for a single measure as for a
    // bar.
    const auto expectTempo = [&] { EXPECT_EQ(FindTempoAtStart(Bar(2)), 72); };
    CheckEach({
        {"of a staff", [&] { clipboard.PasteMeasures(Measure(0, 2), edit, true); }, expectTempo},
        {"of a bar", [&] { PasteBars(2, false, true); }, expectTempo},
    });
}

TEST_F(MergeTest, ACopiedBarlineKeepsItsKindWithItsEndings)
{
    Barline& source = *Bar(2).GetEndBarline();
    Barline& target = *Bar(4).GetEndBarline();
    // Closing an ending can itself set the kind of a barline, as the next test shows for the last
    // one. The kind is therefore compared after the copy together with the closed bracket and the
    // number.
    for (const Barline::Kind kind : {Barline::Single, Barline::EndRepeat, Barline::EndAndStartRepeat}) {
        source.SetEndingClosedWithUndo(edit, true);
        source.SetEndingNumbersWithUndo(edit, 2);
        source.SetParamWithUndo(edit, Barline::KindParam, kind);
        source.CopyPropertiesTo(target, edit);
        EXPECT_TRUE(target.GetKind() == kind && target.ClosesEnding() && target.GetStartingEndings() == 2);
    }
}

TEST_F(MergeTest, AnEndingClosesWithAFinalBarlineOnlyWhereThePieceEnds)
{
    Barline& inside = *Bar(4).GetEndBarline();
    Barline& last = *Manager().GetLastSystem()->GetEndBarline();
    // Both barlines are made plain first, so the difference comes from closing the ending alone.
    // Inside the piece the barline stays single.
    for (Barline* barline : {&inside, &last}) {
        barline->SetParamWithUndo(edit, Barline::KindParam, Barline::Single);
        barline->SetEndingClosedWithUndo(edit, true);
    }
    EXPECT_EQ(inside.GetKind(), Barline::Single);
    EXPECT_EQ(last.GetKind(), Barline::Final);
}

TEST_F(MergeTest, BarsBehindTheFinalBarlineEndWithIt)
{
    WriteShortScore(edit, Manager(), 0, "1:60 | 1:62");
    SetKind(5, Barline::Final);
    // The old final barline has to become single as soon as bars follow it, and the new last bar
    // takes over the final one. This holds for pasted bars and for empty ones alike.
    const auto onlyLastIsFinal = [&] {
        for (const auto& bar : Manager().GetSystems())
            EXPECT_EQ(bar->GetEndBarline()->GetKind(), bar->GetNextSystem() ? Barline::Single : Barline::Final);
    };
    CopyBars(0, 1, {0});
    CheckEach({
        {"pasted", [&] { PasteBars(6, true, false, false); }, onlyLastIsFinal},
        {"empty", [&] { Part().AppendLines(edit, 2, 2); }, onlyLastIsFinal},
    });
    // Bar 0 is now repeated by itself. The copied bar brings its opening sign, which replaces the
    // final barline behind bar 5. The score ends with the sign of the repeat if that bar is the
    // last, and with a final barline if the plain bar 1 follows it.
    Bar(0).GetStartBarline()->SetParam(Barline::KindParam, Barline::StartRepeat);
    SetKind(0, Barline::EndRepeat);
    for (const int lastCopied : {0, 1}) {
        CopyBars(0, lastCopied, {0});
        CheckEach({{"a repeat", [&] { PasteBars(6, true, false, false); },
                    [&] {
                        EXPECT_EQ(Bar(5).GetEndBarline()->GetKind(), Barline::StartRepeat);
                        EXPECT_EQ(Manager().GetLastSystem()->GetEndBarline()->GetKind(),
                                  lastCopied == 0 ? Barline::EndRepeat : Barline::Final);
                    }}});
    }
}

/// A song with violin as MusicXML files have it: its staves have names and sounds of their own, and all the table's
/// first instrument. Behind it comes a smaller one for voice and piano with the instruments of the table.
class SongsTest : public MergeTest
{
protected:
    void SetUp() override
    {
        ChordFixture::SetUp();
        // The part of the basic fixture makes way for two others. Bars are copied from the first,
        // with four staves, and pasted into the second, with three.
        score.RemovePartAt(0);
        AddPart({CClefChunk::Treble, CClefChunk::Treble, CClefChunk::Treble, CClefChunk::Bass});
        const std::pair<const char*, uint8_t> players[] = {
            {"Violino", 40}, {"Singstimme", 68}, {"Pianoforte", 0}, {"Pianoforte", 0}};
        for (int staff = 0; staff < 4; ++staff) {
            Staff(staff).SetName(players[staff].first);
            Staff(staff).SetVoiceProgram(0, players[staff].second);
            // One chord in bar 1 of each staff, the bar that PasteBar copies, so that the staves
            // that receive music can be told by their notes.
            Chord({staff, 1, 0}, duration::Whole, {4});
        }
        BraceHands(Part(), 2);
        Event({1, 1, 0}).SetLyricTextWithUndo(edit, 0, "la", ' ');

        CPart& song = AddPart({CClefChunk::Treble, CClefChunk::Treble, CClefChunk::Bass});
        BraceHands(song, 1);
        // The spacing of the song differs from that of the other part. A pasted bar that brought
        // its own along would stand out.
        for (const auto& bar : song.GetSystemManager().GetSystems())
            bar->SetParam(CSystem::LineSpacing, WideGap);
        const char* instruments[] = {"Soprano", "PianoR", "PianoL"};
        for (const auto& staff : song.GetSystemManager().GetStaves()) {
            staff->SetInstrumentIndex(score.instrumentTable.FindByPrintedName(instruments[staff->GetIndex()]));
            for (CMeasure* measure : staff->GetMeasures())
                measure->SetSpacingWithUndo(edit, 4000, 4500, SmallSpace);
        }
    }

    // The last part of the score is the target, so a test that adds another part makes that one
    // the song.
    CSystemManager& Song() { return score.GetParts().back()->GetSystemManager(); }

    void PasteBar(const std::vector<int>& staves, bool insert = true)
    {
        // Bar 1 of the first part is copied, and the music arrives at index 3 of the song, which
        // is where ListPastedNotes looks for it.
        CopyBars(1, 1, staves);
        clipboard.options = {true, insert, true, false};
        clipboard.PasteBars(Song().GetPart(), 3, edit, false, {});
    }

    /// How many notes each staff of the song has got.
    std::string ListPastedNotes()
    {
        std::string notes;
        for (const auto& measure : Song().GetSystem(3)->GetMeasures()) {
            // One digit for each staff from top to bottom; it counts the events with notes, not
            // the rests.
            const std::vector<CVerticalEventChunk*> events = measure->CollectVerticalEvents();
            notes += std::to_string(std::count_if(events.begin(), events.end(),
                                                  [](const auto* event) { return !event->CollectNotes().empty(); }));
        }
        return notes;
    }

    static constexpr int32_t SmallSpace = 480;
    static constexpr int32_t WideGap = 1700;
};

TEST_F(SongsTest, BarsOfAnotherScoreGoToTheStavesOfTheirPlayers)
{
    const auto has = [&](const char* notes) { return [=] { EXPECT_EQ(ListPastedNotes(), notes); }; };
    // Staves are matched by player and not by number: voice and piano are the second to fourth
    // staff of the source and the first to third of the song. The violin finds no partner and gets
    // a new staff at the bottom, the fourth digit.
    CheckEach({
        {"voice and piano",
         [&] {
             PasteBar({1, 2, 3});
         },
         has("111")},
        {"the left hand", [&] { PasteBar({3}); }, has("001")},
        {"a violin, which the song lacks", [&] { PasteBar({0}); }, has("0001")},
    });
}

TEST_F(SongsTest, BarsGoToTheirPlayersWhateverTheOrderOfTheStaves)
{
    const std::vector<std::string> copied = {"Flute", "Violin I", "Violin II", "Piano", ""};
    // Staff n of the source has n notes, so a digit names the staff that the music came from.
    // "31452" reads as second violin, flute and both piano staves, with the first violin on a new
    // staff below. A 0 is a staff that got nothing, such as the continuo in "0450123".
    const struct
    {
        std::vector<std::string> staves; ///< The one without a name is the pianist's left hand.
        std::string notes;               ///< by the places of the copied staves, from 1
    } cases[] = {
        {{"Violin I", "Violin II", "Piano", "", "Flute"}, "23451"},
        {{"Piano", "", "Violine 2", "Violine 1", "Querfl\xC3\xB6te"}, "45321"},
        {{"Violin II", "Flute", "Piano", ""}, "31452"},
        {{"Continuo", "Piano", "", "Viola"}, "0450123"},
    };
    const auto addPlayers = [&](const std::vector<std::string>& names) -> CSystemManager& {
        CPart& part = AddPart(std::vector<CClefChunk::Kind>(names.size(), CClefChunk::Treble));
        for (const auto& staff : part.GetSystemManager().GetStaves()) {
            staff->SetName(names[staff->GetIndex()]);
            // The nameless staff is braced with the one above it, which is how it can be
            // recognised as the pianist's left hand.
            if (names[staff->GetIndex()].empty())
                BraceHands(part, staff->GetIndex() - 1);
        }
        return part.GetSystemManager();
    };
    // Removes both songs. The part with the copied players is then the first, and each round adds
    // a target behind it.
    while (!score.GetParts().empty())
        score.RemovePartAt(0);
    addPlayers(copied);
    for (int staff = 0; staff < int(copied.size()); ++staff) {
        for (int note = 0; note <= staff; ++note)
            Chord({staff, 1, note}, duration::Eighth, {4});
    }
    for (const auto& each : cases) {
        addPlayers(each.staves);
        CheckEach({{"", [&] { PasteBar({0, 1, 2, 3, 4}); }, [&] { EXPECT_EQ(ListPastedNotes(), each.notes); }}});
    }
}

TEST_F(SongsTest, TheTempoOfASectionStandsOnTopOfAllStaves)
{
    CTempoMarkChunk::Insert(edit, Measure(0, 1), 9000);
    // The violin is the top staff in the source but the third in the song, so its music and the
    // top of the score are different places here.
    Song().GetStaff(2)->SetName("Violino");
    const auto countMarks = [&](int staff) {
        const auto& chunks = Song().GetSystem(3)->GetMeasure(staff)->GetChunks();
        return std::count_if(chunks.begin(), chunks.end(),
                             [](const auto& chunk) { return chunk->tag == tags::TempoMark; });
    };
    // A tempo of whole bars holds for everyone and goes to the uppermost staff, though the violin
    // under which it stood is now third. Copied with one player's measure, it stays with that
    // player.
    CheckEach({
        {"whole bars",
         [&] {
             PasteBar({0, 1, 2, 3});
         },
         [&] { EXPECT_EQ(std::pair(countMarks(0), countMarks(2)), std::pair(1L, 0L)); }},
        {"one player's", [&] { PasteBar({0}); },
         [&] { EXPECT_EQ(std::pair(countMarks(0), countMarks(2)), std::pair(0L, 1L)); }},
    });
}

TEST_F(SongsTest, WhoeverHasNothingInNewBarsGoesOnThere)
{
    // The singer's bar has one flat and the song two. The right hand of the piano is written two
    // semitones higher than it sounds, so its signatures differ from the singer's by two: -2
    // becomes 0 and -1 becomes 1.
    Staff(1).GetMeasure(1)->SetKeySignatureWithUndo(edit, -1, false);
    Song().GetStaff(2)->ConvertToTablatureWithUndo(edit, 6, {}, true);
    Song().GetStaff(1)->GetVoiceInstrument(0).SetTranspose(-2);
    Song().GetSystem(0)->GetMeasure(0)->SetKeySignatureWithUndo(edit, -2, false);
    Song().GetSystem(0)->GetMeasure(1)->SetKeySignatureWithUndo(edit, 0, false);
    CheckEach({{"a singer's line", [&] { PasteBar({1}); },
                [&] {
                    const auto keyOf = [&](int staff, int bar) {
                        return Song().GetSystem(bar)->GetMeasure(staff)->GetKeySignature()->GetKeyValue();
                    };
                    EXPECT_EQ(ListPastedNotes(), "100");
                    EXPECT_EQ(std::pair(keyOf(0, 3), keyOf(1, 3)), std::pair(-1, 1));
                    // Behind the new bar the signatures of the song are back, in the staff that
                    // got the music as well as in the one that got none.
                    EXPECT_EQ(std::pair(keyOf(0, 4), keyOf(1, 4)), std::pair(-2, 0));
                    // The right hand has a rest in the new bar, while its other bars list no
                    // music.
                    EXPECT_EQ(ListShortScore(Song(), 1), " |  |  | 1:r |  |  | ");
                    for (const auto& measure : Song().GetSystem(3)->GetMeasures())
                        EXPECT_TRUE(measure->IsVisible());
                    EXPECT_EQ(Song().GetSystem(3)->GetMeasure(2)->GetLineCount(), 6);
                }}});
}

TEST_F(SongsTest, LinesThatBeginWithPastedBarsLookLikeTheOthers)
{
    const auto look = [&] {
        // Goes through all bars and measures of the song, including the new staff for the violin,
        // so a single value from the source would be found.
        for (const auto& bar : Song().GetSystems()) {
            EXPECT_EQ(bar->GetParam(CSystem::LineSpacing), WideGap);
            for (const auto& measure : bar->GetMeasures())
                EXPECT_EQ(measure->GetParam(CMeasure::LineSpacing), SmallSpace);
        }
    };
    CheckEach({
        {"as a new bar, with a staff that the song lacks",
         [&] {
             PasteBar({0, 2});
         },
         look},
        {"into a bar",
         [&] {
             // With insert off, the violin's new staff is added for a bar that is already there.
             // The measures of that staff in the other bars need the song's spacing too.
             PasteBar({0, 2}, false);
         },
         look},
    });
}

} // namespace
} // namespace vx
