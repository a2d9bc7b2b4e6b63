// How articulations, ornaments, trills, slurs and tuplets sound. A quarter note lasts 120 ticks.

#include "MIDI/MidiFixture.h"
#include "Score/Chunks/Spanners/SlurChunkData.h"
#include "Score/Chunks/Spanners/TrillChunkData.h"
#include "Score/Chunks/Spanners/TupletChunkData.h"

#include <random>
#include <sstream>

namespace vx {

namespace {

using Kind = ArticulationKind;

class MarkSoundsTest : public MidiFixture
{
protected:
    /// Six notes in two bars, the third and fourth of one key: C D E2 | E F2 G, where 2 marks a half note.
    void SetUp() override
    {
        MakeScore(1, 3);
        heads = Write(0, 0, duration::Quarter, {60, 62, 64});
        for (CNoteChunk* head : Write(0, 1, duration::Quarter, {64, 65, 67}))
            heads.push_back(head);
        const EditLevel level(edit, undo::Properties);
        for (const size_t half : {2, 4})
            heads[half]->GetStem()->SetDurationCodeWithUndo(edit, duration::Half);
    }

    void Mark(size_t note, Kind kind) { heads[note]->GetStem()->ApplyArticulationCommand(edit, kind, true); }

    CLongChunkData& Span(RecordTag tag, size_t first, size_t last)
    {
        const auto beside = [&](size_t note, int side) {
            return MeasurePosition{heads[note]->GetMeasure(), heads[note]->GetStem()->GetPosition() + side};
        };
        return *CLongChunkData::CreateWithUndo(edit, tag, 0, beside(first, -1), beside(last, 1));
    }
    CTrillChunkData& Trill(size_t note) { return static_cast<CTrillChunkData&>(Span(tags::Trill, note, note)); }

    /// The notes that begin from one time up to, not including, another one.
    std::string NotesBetween(int32_t from, int32_t to)
    {
        std::istringstream all(Notes(1));
        std::string text;
        for (std::string note; all >> note;) {
            if (std::stoi(note) >= from && std::stoi(note) < to)
                text += (text.empty() ? "" : " ") + note;
        }
        return text;
    }

    std::vector<CNoteChunk*> heads;
};

TEST_F(MarkSoundsTest, EachMarkGivesItsNotes)
{
    const auto tie = [&] { heads[2]->TieToNextWithUndo(edit, false); };
    const struct
    {
        const char* name;
        std::function<void()> add;
        int32_t from;
        int32_t to;
        const char* notes;
    } cases[] = {
        {"staccato", [&] { Mark(0, Kind::Staccato); }, 0, 240, "0+60:60 120+120:62"},
        {"tenuto", [&] { Mark(0, Kind::Tenuto); }, 0, 240, "0+156:60 120+120:62"},
        {"slur", [&] { Span(tags::Slur, 0, 1); }, 0, 240, "0+150:60 120+120:62"},
        {"staccato under a slur", [&] { Mark(0, Kind::Staccato), Span(tags::Slur, 0, 1); }, 0, 120, "0+75:60"},
        {"a slur stops at a note of the same key", [&] { Span(tags::Slur, 2, 4); }, 240, 840,
         "240+240:64 480+150:64 600+240:65"},
        {"a slur over the barline", [&] { heads[3]->SetMidiKeyWithUndo(edit, 69), Span(tags::Slur, 2, 3); }, 240, 600,
         "240+300:64 480+120:69"},
        {"tenuto into an empty bar", [&] { Mark(5, Kind::Tenuto); }, 840, 9999, "840+156:67"},
        {"staccato at the end of a tie", [&] { tie(), Mark(2, Kind::Staccato), Mark(3, Kind::Staccato); }, 240, 600,
         "240+300:64"},
        {"a trill of 8 on a half note", [&] { Trill(2); }, 240, 480,
         "240+15:64 255+15:65 270+15:64 285+15:65 300+15:64 315+15:65 330+15:64 345+15:65 "
         "360+15:64 375+15:65 390+15:64 405+15:65 420+15:64 435+15:65 450+15:64 465+15:65"},
        {"a trill of 3 with a flat",
         [&] {
             CTrillChunkData& trill = Trill(0);
             trill.ChangeTrillSpeed(edit, 3);
             trill.ChangeTrillAccidental(edit, CNoteChunk::Flat);
         },
         0, 120, "0+30:60 30+30:61 60+30:60 90+30:61"},
        {"a trill without speed", [&] { Trill(0).ChangeTrillSpeed(edit, 0), Mark(1, Kind::Staccato); }, 0, 120,
         "0+120:60"},
        {"a trill before a mordent", [&] { Mark(0, Kind::Mordent), Trill(0).ChangeTrillSpeed(edit, 2); }, 0, 120,
         "0+60:60 60+60:62"},
        {"mordent", [&] { Mark(0, Kind::Mordent); }, 0, 120, "0+15:60 15+15:62 30+90:60"},
        {"a mordent keeps its tie", [&] { tie(), Mark(2, Kind::InvertedMordent); }, 240, 600,
         "240+30:64 270+30:62 300+300:64"},
        {"turn", [&] { Mark(2, Kind::Turn); }, 240, 480, "240+48:64 288+48:62 336+48:64 384+48:65 432+48:64"},
        {"a tremolo on a tied note", [&] { tie(), Mark(2, Kind::Tremolo1); }, 240, 600,
         "240+40:64 300+40:64 360+40:64 420+40:64 480+120:64"},
        {"a triplet of eighths",
         [&] {
             for (const size_t note : {0, 1, 2})
                 heads[note]->GetStem()->SetDurationCodeWithUndo(edit, duration::Eighth);
             Span(tags::Tuplet, 0, 2);
         },
         0, 480, "0+40:60 40+40:62 80+40:64"},
    };
    for (const auto& row : cases) {
        SCOPED_TRACE(row.name);
        CheckStep([&] {
            const EditLevel level(edit, undo::Properties);
            row.add();
        });
        EXPECT_EQ(NotesBetween(row.from, row.to), row.notes);
        history.Undo();
    }
}

TEST_F(MarkSoundsTest, AccentsRaiseTheVelocity)
{
    const auto velocityOf = [&](size_t note) {
        return static_cast<CMidiNote*>(heads[note]->GetPartner())->GetVelocity();
    };
    for (const size_t note : {0, 1, 2})
        heads[note]->SetVelocityWithUndo(edit, 64);
    for (const size_t note : {1, 2})
        heads[note]->GetStem()->SetParamWithUndo(edit, CStemChunk::AccentPercent, 0x80 | 15);
    Mark(0, Kind::Accent);
    Mark(1, Kind::SoftAccent);
    Mark(2, Kind::Sforzando);
    EXPECT_EQ((std::vector{velocityOf(0), velocityOf(1), velocityOf(2)}), (std::vector{73, 64, 83}));
}

TEST_F(MarkSoundsTest, TheNotatedFormHasNoneOfIt)
{
    heads[2]->TieToNextWithUndo(edit, false);
    const MidiBytes plain = Save({1, true});
    Trill(2);
    Mark(5, Kind::Tenuto);
    const std::string performed = ListModel(midi);
    EXPECT_TRUE(Save({1, true}) == plain);
    EXPECT_TRUE(SameListing(ListModel(midi), performed));
}

/// A long run: RANDOM_RUNS=20000 in the environment.
TEST_F(MarkSoundsTest, NothingSticks)
{
    std::mt19937 random(1);
    const auto below = [&](size_t count) { return static_cast<int>(random() % count); };
    const auto any = [&] { return below(heads.size()); };
    const auto findHeads = [&] { // an undo makes new ones
        heads.clear();
        for (const CMeasure* measure : Manager().GetStaff(0)->GetMeasures()) {
            for (const CVerticalEventChunk* event : measure->CollectVerticalEvents())
                heads.push_back(event->CollectStems().front()->GetNote(0));
        }
    };
    const std::function<void()> edits[] = {
        [&] { Mark(any(), Kind(1 + below(int(Kind::InvertedMordent)))); },
        [&] { Mark(any(), Kind::Tenuto); },
        [&] { Span(tags::Slur, any(), any()); },
        [&] { Trill(any()); },
        [&] { heads[any()]->TieToNextWithUndo(edit, false); },
        [&] { heads[any()]->SetMidiKeyWithUndo(edit, 64 + below(2)); },
        [&] { heads[any()]->GetStem()->SetDurationCodeWithUndo(edit, duration::Half + below(2)); },
        [&] { heads[any()]->GetVerticalEvent()->DeleteWithUndo(edit); },
        [&] { Manager().InsertSystemWithUndo(edit, below(Manager().GetSystemCount()), false); },
        [&] { Bar(below(Manager().GetSystemCount())).DeleteWithUndo(edit); },
        [&] { Bar(below(Manager().GetSystemCount())).SetTimeSignatureWithUndo(edit, 3 + below(2), 4); },
    };
    const size_t firstStep = history.UndoCount();
    const int runs = qEnvironmentVariableIsSet("RANDOM_RUNS") ? qEnvironmentVariableIntValue("RANDOM_RUNS") : 400;
    for (int run = 0; run < runs; ++run) {
        for (int count = 1 + below(4); count > 0; --count) {
            findHeads();
            if (heads.empty() || history.UndoCount() > firstStep + below(24)) {
                history.Undo();
                continue;
            }
            const EditLevel level(edit, undo::Properties);
            edits[below(std::size(edits))]();
        }
        ASSERT_NO_FATAL_FAILURE(CheckInvariants(midi)) << run;
        const std::string followed = ListModel(midi);
        midi.AttachScore(nullptr);
        midi.AttachScore(&document.GetScore());
        ASSERT_TRUE(SameListing(followed, ListModel(midi))) << run;
    }
}

} // namespace

} // namespace vx
