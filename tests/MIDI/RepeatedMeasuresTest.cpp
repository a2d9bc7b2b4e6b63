// Measures with the sign "repeat last measure" keep their sound, whatever becomes of the bars around them. A long run:
// RANDOM_RUNS=3000 in the environment.

#include "Score/Edits/RepeatedMeasures.h"
#include "MIDI/MidiClipboard.h"
#include "MIDI/MidiFixture.h"
#include "MIDI/MidiIterators.h"
#include "MIDI/Transcription/MidiWriteBack.h"
#include "Score/Chunks/Signs/DynaSymbolChunk.h"
#include "Score/Edits/LongRest.h"
#include "Score/Edits/ScoreClipboard.h"
#include "Score/ShortScore.h"
#include "Score/WithFonts.h"

#include <gmock/gmock.h>

#include <algorithm>
#include <random>

namespace vx {
namespace {

// Writes scores as short text, changes the bars around those with a repeat sign and reads the
// result back with List, or as sounding notes with SoundOf. An edit that takes away or alters the
// bar a sign refers to should leave the notes written out in the first bar that loses them, while
// later signs then refer to that bar.
class RepeatedMeasuresTest : public WithFonts, public MidiFixture
{
protected:
    /// Each line is a staff, as in ShortScore.h. A bar "%" has the sign.
    void Write(const std::vector<std::string>& staves)
    {
        // The first staff alone decides the number of bars, so the others must have as many: "a |
        // % | b" has two strokes and makes three bars.
        MakeScore(static_cast<int>(staves.size()),
                  1 + static_cast<int>(std::count(staves[0].begin(), staves[0].end(), '|')));
        for (const auto& bar : Manager().GetSystems())
            bar->ShowAllMeasuresWithUndo(edit);
        for (int staff = 0; staff < Manager().GetStaffCount(); ++staff) {
            QString text = QString::fromStdString(staves[staff]);
            // Split before the next line, since replace() changes the text itself and would leave
            // no "%" to find.
            const QStringList bars = text.split(QLatin1String(" | "));
            WriteShortScore(edit, Manager(), staff, text.replace(u'%', QLatin1String("1:r")).toStdString());
            // From left to right, so that in a row of signs the earlier ones are in place first.
            for (int bar = 0; bar < bars.size(); ++bar) {
                if (bars[bar] == u'%')
                    Measure(staff, bar).MakeRepeatLastWithUndo(edit);
            }
        }
    }

    /// What one bar sounds like in all staves, or in one, as "time+length:key*velocity".
    std::string SoundOf(const CSystem& bar, int onlyStaff = -1)
    {
        // Times count from the start of the bar, so a bar that moves keeps its text. The notes of
        // the chosen staves are mixed and sorted, so exchanging two staves makes no difference
        // either. The order is that of text, with "120+" before "60+", which is enough for
        // comparing.
        std::vector<std::string> notes;
        for (const auto& measure : bar.GetMeasures()) {
            if (onlyStaff >= 0 && measure->GetStaffIndex() != onlyStaff)
                continue;
            // A measure without a partner in the MIDI model adds nothing.
            const auto* played = dynamic_cast<CMidiMeasure*>(measure->GetPartner());
            for (const CMidiNote* note :
                 played == nullptr ? std::vector<CMidiNote*>() : played->GetSounding().CollectNotes()) {
                notes.push_back(std::to_string(note->GetTimeOffset()) + "+" + std::to_string(note->GetDuration()) +
                                ":" + std::to_string(note->GetPitch()) + "*" + std::to_string(note->GetVelocity()));
            }
        }
        std::sort(notes.begin(), notes.end());
        std::string text;
        for (const std::string& note : notes)
            text += note + " ";
        return text;
    }

    std::map<int32_t, std::string> SoundsOfBars()
    {
        // Kept by id, not by index, so that a bar is found again after others were inserted or
        // removed before it.
        std::map<int32_t, std::string> sounds;
        for (const auto& bar : Manager().GetSystems())
            sounds[bar->GetId()] = SoundOf(*bar);
        return sounds;
    }

    std::string List(int staff)
    {
        // Empty parts are kept by the split, so an empty bar still takes its place and the index
        // fits the measure.
        QStringList bars = QString::fromStdString(ListShortScore(Manager(), staff)).split(QLatin1String(" | "));
        for (int bar = 0; bar < bars.size(); ++bar)
            bars[bar] = Measure(staff, bar).RepeatsLast() ? QStringLiteral("%") : bars[bar];
        return bars.join(QLatin1String(" | ")).toStdString();
    }

    void Select(int firstBar, int lastBar, int onlyStaff = -1)
    {
        for (const auto& measure : Manager().GetSystems()) {
            for (const auto& each : measure->GetMeasures()) {
                // The old selection goes in any case. Select(-1, -1) therefore only clears it, as
                // no measure has such an index.
                each->DeselectMeasure();
                if (each->GetIndex() >= firstBar && each->GetIndex() <= lastBar &&
                    (onlyStaff < 0 || each->GetStaffIndex() == onlyStaff))
                    each->SelectMeasure();
            }
        }
    }
};

// Two eighths and three quarters, one of them a chord, fill a bar of 4/4.
constexpr const char* Groove = "8:60 8:61 4:62 4:60+64 4:65";

TEST_F(RepeatedMeasuresTest, KeepTheirNotesWhenTheirModelGoes)
{
    const std::string groove = Groove;
    Write({groove + " | % | % | 2:67 2:69 | % | 1:72"});
    const std::string whole = List(0);
    // Each case starts from the same six bars, as the loop undoes it afterwards. If bar 0 goes,
    // bar 1 gets the groove written out and bar 2 can keep its sign. In the last case bar 3
    // becomes a sign itself and bar 4 keeps its own, so that here bar 4 follows the new row.
    const struct
    {
        const char* name;
        std::function<void()> change;
        std::string after;
    } cases[] = {
        {"delete the first bar", [&] { Bar(0).DeleteWithUndo(edit); }, groove + " | % | 2:67 2:69 | % | 1:72"},
        {"delete a repeat", [&] { Bar(1).DeleteWithUndo(edit); }, groove + " | % | 2:67 2:69 | % | 1:72"},
        {"delete the selected bars",
         [&] {
             Select(0, 1);
             Manager().GetPart().DeleteSelection(edit);
         },
         groove + " | 2:67 2:69 | % | 1:72"},
        {"insert a bar", [&] { Manager().InsertSystemWithUndo(edit, 1, true); },
         groove + " |  | " + groove + " | % | 2:67 2:69 | % | 1:72"},
        {"empty a measure", [&] { Measure(0, 3).DeleteMusicWithUndo(edit); },
         groove + " | % | % |  | 2:67 2:69 | 1:72"},
        {"take a sign away", [&] { DeleteRepeatSign(edit, Measure(0, 1)); },
         groove + " |  | " + groove + " | 2:67 2:69 | % | 1:72"},
        {"edit only one of them", [&] { WriteOutRepeatsAround(edit, {&Measure(0, 1)}); },
         groove + " | " + groove + " | " + groove + " | 2:67 2:69 | % | 1:72"},
        {"a row of signs", [&] { Measure(0, 3).MakeRepeatLastWithUndo(edit); }, groove + " | % | % | % | % | 1:72"},
    };
    for (const auto& each : cases) {
        SCOPED_TRACE(each.name);
        ASSERT_NO_FATAL_FAILURE(CheckStep([&] {
            // Ends with the function, before CheckStep looks at the result, and makes one undo
            // enough to take the whole change back.
            const EditLevel step(edit, undo::Properties);
            each.change();
        }));
        EXPECT_EQ(List(0), each.after);
        history.Undo();
        ASSERT_EQ(List(0), whole);
    }
}

TEST_F(RepeatedMeasuresTest, GiveWayToPastedMusicAndThoseBehindItKeepTheirNotes)
{
    const std::string groove = Groove, added = " | 1:72 | 1:74";
    Write({groove + " | % | % | % | %" + added});
    const std::string before = List(0);
    // Both ways must give the same bars: the copied ones replace bars 1 and 2, bar 3 gets the
    // groove written out, and bar 4 keeps its sign.
    for (const bool wholeMeasures : {true, false}) {
        ScoreClipboard clipboard;
        Select(5, 6);
        // The second time the events are selected in place of their measures, so the selection of
        // measures is cleared first.
        if (!wholeMeasures) {
            Select(-1, -1);
            for (const int bar : {5, 6})
                Measure(0, bar).CollectVerticalEvents().front()->GetVoiceChunk(0)->Select();
        }
        clipboard.CopySelection(Manager().GetPart(), true, true);
        Manager().GetPart().DeselectAll();
        CheckStep([&] {
            if (wholeMeasures)
                clipboard.PasteMeasures(Measure(0, 1), edit, false);
            else
                clipboard.Paste(Measure(0, 1), 0, edit, false);
        });
        EXPECT_EQ(List(0), groove + added + " | " + groove + " | %" + added) << wholeMeasures;
        history.Undo();
        ASSERT_EQ(List(0), before);
    }
}

TEST_F(RepeatedMeasuresTest, SoundNoLongerThanTheirOwnMetre)
{
    Write({"4:60 4:62 4:64 4:65 | % | 1:72"});
    // The bar now lasts 240 ticks instead of 480. Of the four repeated notes only those at 480 and
    // 600 are left, and key 72 begins at 720.
    Bar(1).SetTimeSignatureWithUndo(edit, 2, 4);
    EXPECT_THAT(LinesOf(RunMidicsv(Save()), "Note_on_c"),
                testing::ElementsAre("2, 0, 0, 60, 85", "2, 120, 0, 62, 85", "2, 240, 0, 64, 85", "2, 360, 0, 65, 85",
                                     "2, 480, 0, 60, 85", "2, 600, 0, 62, 85", "2, 720, 0, 72, 85"));
    // The iterator must find the same seven notes in both directions: four, the two left of the
    // repeat, and one.
    for (const bool forward : {true, false}) {
        int count = 0;
        CMidiFlatIterator events(forward, midi, true);
        while (events.Next())
            count += AsNote(events.GetReference().event) != nullptr;
        EXPECT_EQ(count, 7);
    }
}

TEST_F(RepeatedMeasuresTest, AreCopiedAndKeptWhereBarsAreEditedAsMidi)
{
    using Mode = MidiClipboard::PasteMode;
    // Four quarters of 120 ticks.
    constexpr int32_t BarTicks = 480;
    Write({"2:60 2:62 | % | % | 1:67 | % | 1:72"});
    const std::string whole = List(0);
    MidiClipboard clipboard;
    // The range ends where the next bar begins: bars 0 to 1 are the ticks 0 to 960.
    const auto select = [&](int firstBar, int lastBar) {
        midi.DeselectAll(true);
        Part().SelectRange(firstBar * BarTicks, (lastBar + 1) * BarTicks, CMidi::AllChannels);
        Part().SaveSelectionAll(true);
    };
    // The clipboard changes the MIDI measures first. Only then does it know which ones it touched,
    // and these are written back into the score.
    const auto paste = [&](int bar, Mode mode) {
        clipboard.Paste(Part(), {bar * BarTicks, 1, 1, mode});
        ConvertMidiMeasuresToScore(clipboard.GetTouchedMeasures(midi), edit);
    };
    // Bar 1 has only a sign, so what is copied are the notes it sounds, 2:60 2:62.
    select(1, 1);
    ASSERT_TRUE(clipboard.CopyPart(Part()));
    // Replacing bar 3 takes away what bar 4 repeats, so 1:67 is written out there. Adding to bar 4
    // divides its whole note at the half: 2:60+67 2:62+67. Clearing bars 0 and 1 leaves the notes
    // to bar 2.
    const struct
    {
        const char* name;
        std::function<void()> change;
        std::string after;
    } cases[] = {
        {"replace", [&] { paste(3, Mode::Replace); }, "2:60 2:62 | % | % | 2:60 2:62 | 1:67 | 1:72"},
        {"make room", [&] { paste(4, Mode::MakeRoom); }, "2:60 2:62 | % | % | 1:67 | 2:60 2:62 | 1:67 | 1:72"},
        {"add", [&] { paste(4, Mode::Add); }, "2:60 2:62 | % | % | 1:67 | 2:60+67 2:62+67 | 1:72"},
        {"clear the first bars",
         [&] {
             select(0, 1);
             clipboard.DeletePart(Part());
             ConvertMidiMeasuresToScore(clipboard.GetTouchedMeasures(midi), edit);
         },
         "1:r |  | 2:60 2:62 | 1:67 | % | 1:72"},
    };
    for (const auto& each : cases) {
        SCOPED_TRACE(each.name);
        ASSERT_NO_FATAL_FAILURE(CheckStep([&] {
            const EditLevel step(edit, undo::Paste);
            each.change();
        }));
        EXPECT_EQ(List(0), each.after);
        history.Undo();
        ASSERT_EQ(List(0), whole);
    }
}

TEST_F(RepeatedMeasuresTest, NewBarsAndStavesDoNotRepeatAnything)
{
    Write({"2:60 2:62 | %"});
    CPart& part = Manager().GetPart();
    {
        const EditLevel step(edit, undo::Properties);
        // The new bar follows one with a sign, and the new staff stands beside one that has a
        // sign. Both must stay empty all the same.
        part.AppendLines(edit, 1, 1);
        part.InsertStaffWithUndo(edit, 1, CStaff::Normal, Manager().GetStaff(0));
    }
    EXPECT_EQ(List(0), "2:60 2:62 | % | ");
    EXPECT_EQ(List(1), " |  | ");
}

/// All that brings, takes or moves bars, on two staves. What it puts into a bar itself may sound otherwise.
class RandomBars : public RepeatedMeasuresTest
{
protected:
    // Builds two staves of eight bars, makes four edits and checks after each that bars which were
    // not edited themselves sound as before. At the end it undoes them all and expects the first
    // model again.
    void Run(unsigned seed)
    {
        // Seeding here lets each run be repeated without those before it.
        random.seed(seed);
        const std::vector<std::string> music = {Groove, "4:60 4:r 8t:63 8t:65 8t:66 4:66", "2:58 2:70 & 4:50 4:51 2:52",
                                                "1:r"};
        std::vector<std::string> staves(2);
        for (std::string& staff : staves) {
            // The first bar never gets a sign, having nothing to repeat. Each later one gets it
            // with a chance of one half.
            for (int bar = 0; bar < 8; ++bar)
                staff += (bar == 0 ? "" : " | ") + (bar > 0 && Below(2) == 0 ? "%" : music[Below(music.size())]);
        }
        Write(staves);
        // Signs on the upper staff may now stand behind a change of key, away from the notes they
        // repeat.
        Measure(0, 3).SetKeySignatureWithUndo(edit, 3, false);

        const size_t stepsBefore = history.UndoCount();
        const std::string before = ListModel(midi);
        std::string story;
        for (int step = 0; step < 4; ++step) {
            const std::map<int32_t, std::string> sounds = SoundsOfBars();
            const std::string lines = List(0) + "\n" + List(1);
            // MakeEdit fills both anew. What is left from the step before would excuse the wrong
            // bars.
            edited.clear();
            inserted.clear();
            {
                // The block closes the level before the checks begin.
                const EditLevel level(edit, undo::Properties);
                story += MakeEdit() + "; ";
            }
            for (const auto& bar : Manager().GetSystems()) {
                const auto found = sounds.find(bar->GetId());
                // Deleted bars do not come up here and new ones have no sound to compare with.
                // Bars whose own music was edited are passed over.
                if (found != sounds.end() && edited.count(bar->GetId()) == 0) {
                    ASSERT_EQ(SoundOf(*bar), found->second) << story << bar->GetIndex() << "\n"
                                                            << lines << "\n"
                                                            << List(0) << "\n"
                                                            << List(1);
                }
            }
            // New bars are compared only if a paste has set what they should sound like. Those
            // from an insertion or a split are not.
            std::string ofNewBars;
            for (const auto& bar : Manager().GetSystems())
                ofNewBars += sounds.count(bar->GetId()) == 0 ? SoundOf(*bar) : "";
            ASSERT_TRUE(inserted.empty() || ofNewBars == inserted) << ofNewBars << "\n"
                                                                   << inserted << "\n"
                                                                   << story << "\n"
                                                                   << lines << "\n"
                                                                   << List(0) << "\n"
                                                                   << List(1);
            for (const auto& measure : Bar(0).GetMeasures())
                ASSERT_FALSE(measure->RepeatsLast()) << story;
            // A measure with a sign holds no events of its own, or its notes would be there twice:
            // written and repeated.
            for (const auto& bar : Manager().GetSystems()) {
                for (const auto& measure : bar->GetMeasures())
                    ASSERT_TRUE(!measure->RepeatsLast() || measure->CountVerticalEvents() == 0) << story;
            }
        }
        // Goes by the size of the history rather than by four steps, as an edit may also have done
        // nothing.
        while (history.UndoCount() > stepsBefore)
            history.Undo();
        ASSERT_TRUE(SameListing(ListModel(midi), before)) << story;
        // The fixture stays the same for many seeds, so the part is removed before the next run
        // makes its score.
        document.GetScore().RemovePartAt(0);
    }

private:
    int Below(size_t count) { return static_cast<int>(random() % count); }
    int AnyBar() { return Below(Manager().GetSystemCount()); }
    // Notes the bars whose own music is about to change. It has to be called before the edit,
    // while the indices still mean the old bars. A range beyond the last bar is cut off there.
    void Edits(int firstBar, int lastBar)
    {
        for (int bar = firstBar; bar <= lastBar && bar < Manager().GetSystemCount(); ++bar)
            edited.insert(Bar(bar).GetId());
    }

    std::string MakeEdit()
    {
        const int first = AnyBar();
        // One to three bars, fewer at the end of the score.
        const int last = std::min(first + Below(3), Manager().GetSystemCount() - 1);
        const std::string range = std::to_string(first) + "-" + std::to_string(last);
        // Hides the member of the same name, hence this->edit below. The numbers 7 to 9 are three
        // ways to paste.
        const int edit = Below(10);
        switch (edit) {
        // Whole bars go, so nothing is noted as edited: those that remain must keep their sound.
        case 0:
            Select(first, last);
            Manager().GetPart().DeleteSelection(this->edit);
            return "delete " + range;
        case 1:
            Edits(first, last);
            // With only one staff selected the bars stay and are just emptied there, which is why
            // they count as edited.
            Select(first, last, Below(2));
            Manager().GetPart().DeleteSelection(this->edit);
            return "clear " + range;
        case 2:
            Manager().InsertSystemWithUndo(this->edit, first, Below(2) == 0);
            return "insert " + range;
        case 3:
            // A triplet that is cut loses its number when the bar with one of its ends goes.
            if (Measure(0, first).FindPiece(tags::Tuplet) != nullptr ||
                Measure(1, first).FindPiece(tags::Tuplet) != nullptr)
                return "nothing";
            // Only the first half keeps the id of the bar. The second is a new bar, which is not
            // compared.
            Edits(first, first);
            Bar(first).SplitWithUndo(this->edit, Bar(first).GetWidth() * 7 / 16);
            return "split " + range;
        case 4:
            // Either of the two bars may be the one that remains, so both are noted.
            Edits(first, first + 1);
            Bar(first).GetEndBarline()->RemoveAndMergeBars(this->edit, false);
            return "join " + range;
        // Not noted as edited, as SoundOf mixes the staves and must give the same text after the
        // exchange.
        case 5: {
            std::vector<CSystem*> bars;
            for (int bar = first; bar <= last; ++bar)
                bars.push_back(&Bar(bar));
            CSystem::ReorderStavesWithUndo(this->edit, bars, {1, 0});
            return "swap " + range;
        }
        case 6:
            Edits(first, first);
            PutLongRest(this->edit, Bar(first), 1 + Below(3));
            return "long rest " + range;
        default:
            return Paste(first, last, edit) + range;
        }
    }

    std::string Paste(int first, int last, int way)
    {
        // -1 stands for both staves, 0 and 1 for one of them.
        const int onlyStaff = Below(3) - 1;
        Select(first, last, onlyStaff);
        std::string copied;
        // Taken before the paste, bar by bar, since Run joins the sounds of the new bars in the
        // same way.
        for (int bar = first; bar <= last; ++bar)
            copied += SoundOf(Bar(bar), onlyStaff);
        ScoreClipboard clipboard;
        clipboard.CopySelection(Manager().GetPart(), true, true);
        clipboard.SetShowPasteDialog(false);
        const int target = AnyBar();
        const std::string story = " to " + std::to_string(target) + " ";
        if (way == 7) {
            // Inserting changes no old bar, so none is noted as edited.
            inserted = copied;
            clipboard.options.insertBars = true;
            clipboard.PasteBars(Manager().GetPart(), target, edit, false, [] { return false; });
            return "paste" + story;
        }
        int count = 0; // Measure for measure, a long rest fills as many as it stands for.
        // If bar 2 is a long rest of three bars and bar 3 an ordinary one, replacing bars covers
        // two bars, replacing measures 3 + 1 = 4. The maximum gives ordinary bars, whose count may
        // be 0, the value 1.
        for (int bar = first; bar <= last; ++bar)
            count += way == 8 ? 1 : std::max(Bar(bar).GetMultiRestCount(), 1);
        Edits(target, target + count - 1);
        if (way == 8)
            clipboard.PasteBars(Manager().GetPart(), target, edit, true, [] { return false; });
        else
            clipboard.PasteMeasures(Measure(Below(2), target), edit, true);
        return (way == 8 ? "replace" : "replace measures") + story;
    }

    std::mt19937 random;
    std::set<int32_t> edited; ///< the ids of bars
    std::string inserted;     ///< what new bars should sound like
};

TEST_F(RandomBars, LeaveTheOthersAsTheySounded)
{
    // Without the variable this is 0, so the usual run takes the seeds 0 to 149. The trace names
    // the seed of a failure; with it and RANDOM_RUNS=1 that run can be repeated alone.
    const int first = qEnvironmentVariableIntValue("RANDOM_SEED");
    const int count = qEnvironmentVariableIsSet("RANDOM_RUNS") ? qEnvironmentVariableIntValue("RANDOM_RUNS") : 150;
    for (int seed = first; seed < first + count; ++seed) {
        SCOPED_TRACE("RANDOM_SEED=" + std::to_string(seed));
        ASSERT_NO_FATAL_FAILURE(Run(seed));
    }
}

} // namespace
} // namespace vx
