// How articulations, ornaments, trills, slurs and tuplets sound. A quarter note lasts 120 ticks.

#include "MIDI/MidiFixture.h"
#include "MIDI/Performance/WrittenTicks.h"
#include "Score/Chunks/Notes/ArpeggioChunk.h"
#include "Score/Chunks/Notes/StemArticulations.h"
#include "Score/Chunks/Signs/DynaSymbolChunk.h"
#include "Score/Chunks/Signs/TempoMarkChunk.h"
#include "Score/Chunks/Signs/TempoSymbolChunk.h"
#include "Score/Chunks/Signs/TimeSignatureChunk.h"
#include "Score/Chunks/Spanners/AccelerandoChunkData.h"
#include "Score/Chunks/Spanners/BeamChunkData.h"
#include "Score/Chunks/Spanners/LongTremoloChunkData.h"
#include "Score/Chunks/Spanners/RelativeDynamicChunkData.h"
#include "Score/Chunks/Spanners/SlurChunkData.h"
#include "Score/Chunks/Spanners/TrillChunkData.h"
#include "Score/Chunks/Spanners/TupletChunkData.h"
#include "Score/DocumentSettings.h"
#include "Score/Edits/ScoreClipboard.h"
#include "Score/Notes/AllMarks.h"
#include "Score/ProgramSettings.h"

#include <algorithm>
#include <iterator>
#include <random>
#include <sstream>

namespace vx {

namespace {

using Kind = ArticulationKind;

// The tests count on the ticks of the six notes: 0, 120 and 240 in the first bar, 480, 600 and 840
// in the second, with the third bar empty from 960. Unless a test says otherwise, they have the
// velocity 85 and the tempo is 100. Staff 0 plays on track 1 and staff 1 on track 2, while track 0
// has the tempos.
class MarkSoundsTest : public MidiFixture
{
protected:
    /// Six notes in two bars, the third and fourth of one key: C D E2 | E F2 G, where 2 marks a half note.
    void SetUp() override
    {
        MakeScore(2, 3);
        heads = Write(0, 0, duration::Quarter, {60, 62, 64});
        for (CNoteChunk* head : Write(0, 1, duration::Quarter, {64, 65, 67}))
            heads.push_back(head);
        const EditLevel level(edit, undo::Properties);
        // These are the notes at 240 and 600. The numbers are indices into heads, as everywhere in
        // these tests.
        for (const size_t half : {2, 4})
            heads[half]->GetStem()->SetDurationCodeWithUndo(edit, duration::Half);
    }

    void Mark(size_t note, Kind kind) { heads[note]->GetStem()->ApplyArticulationCommand(edit, kind, true); }

    CLongChunkData& Span(RecordTag tag, size_t first, size_t last, int32_t kind = 0)
    {
        const auto beside = [&](size_t note, int side) {
            // One position to the left of the first stem and one to the right of the last, so that
            // both notes lie within the span. With the same note twice, it covers just that one.
            return MeasurePosition{heads[note]->GetMeasure(), heads[note]->GetStem()->GetPosition() + side};
        };
        return *CLongChunkData::CreateWithUndo(edit, tag, kind, beside(first, -1), beside(last, 1));
    }
    CTrillChunkData& Trill(size_t note) { return static_cast<CTrillChunkData&>(Span(tags::Trill, note, note)); }

    /// Puts an appoggiatura before a note.
    void Lean(size_t note, int32_t code)
    {
        const CStemChunk& stem = Stem(note);
        CVerticalEventChunk& event = InsertVerticalEvent(edit, *stem.GetMeasure(), stem.GetPosition() - 500);
        InsertNote(edit, *GetOrInsertStem(edit, event, 0, code), NotePositionAt(0)).SetMidiKeyWithUndo(edit, 72);
        event.SetGraceWithUndo(edit, CVerticalEventChunk::Appoggiatura);
    }

    CStemChunk& Stem(size_t note) { return static_cast<CStemChunk&>(*heads[note]->GetStem()); }
    void Raise(size_t note, int key) { heads[note]->SetMidiKeyWithUndo(edit, key); }

    /// Adds a third and a fifth to a note, and gives the chord an arpeggio.
    CArpeggioChunk& Arpeggio(CNoteChunk& root, int32_t kind)
    {
        // Two and four steps up the staff from the root: C gets E and G, the keys 60, 64 and 67.
        for (const int steps : {2, 4})
            InsertNote(edit, static_cast<CStemChunk&>(*root.GetStem()), root.GetPosition() + steps);
        return *InsertArpeggio(edit, *root.GetVerticalEvent(), kind);
    }

    /// Each as "time:value", by the kind of event.
    std::string Values(int track, int32_t kind)
    {
        std::string text;
        for (CMidiTrackEvent* event : Track(track).CollectEvents()) {
            const auto* tempo = dynamic_cast<const CMidiTempo*>(event);
            // Dependent events are left out, and of the meta events only tempos count. The value
            // is the tempo in beats per minute, or else the second data byte, which is the
            // velocity of a note.
            if (event->GetKind() != kind || event->IsDependent() || (kind == status::Meta && tempo == nullptr))
                continue;
            text += (text.empty() ? "" : " ") + std::to_string(event->GetAbsoluteTime()) + ":" +
                    std::to_string(tempo != nullptr ? tempo->GetBpm() : SecondData(event->GetMessage(1)));
        }
        return text;
    }

    /// The notes that begin from one time up to, not including, another one.
    std::string NotesBetween(int32_t from, int32_t to)
    {
        std::istringstream all(Notes(1));
        std::string text;
        for (std::string note; all >> note;) {
            // std::stoi stops at the plus sign, so "120+60:62" counts as 120. A note that began
            // earlier and still sounds is not listed.
            if (std::stoi(note) >= from && std::stoi(note) < to)
                text += (text.empty() ? "" : " ") + note;
        }
        return text;
    }

    struct MarkCase
    {
        const char* name;
        std::function<void()> add;
        int32_t from;
        int32_t to;
        const char* notes; ///< from that time up to the other one
    };
    void CheckNotes(const std::vector<MarkCase>& cases)
    {
        // The outer level makes a row one step, however many edits it has, so a single Undo brings
        // back the plain music. The rows change the notes in heads but don't delete them, since
        // the pointers serve the next row too.
        for (const MarkCase& row : cases) {
            SCOPED_TRACE(row.name);
            CheckStep([&] {
                const EditLevel level(edit, undo::Properties);
                row.add();
            });
            EXPECT_EQ(NotesBetween(row.from, row.to), row.notes);
            history.Undo();
        }
    }

    std::vector<CNoteChunk*> heads;
};

TEST_F(MarkSoundsTest, GraceNotesAreHeardOneByOneWhereTheyStand)
{
    using Event = CVerticalEventChunk;
    // Sixteenths with the keys 80, 81 and so on, right before a note, or behind it
    const auto add = [&](size_t note, int side, Event::Grace kind, int count, int voice = 0) {
        const CStemChunk& stem = Stem(note);
        for (int i = 0; i < count; ++i) {
            // Before a note, two of them stand at -200 and -100; behind it, at 100 and 200. So the
            // keys rise from left to right on either side.
            const int32_t position = stem.GetPosition() + 100 * (side > 0 ? i + 1 : i - count);
            CVerticalEventChunk& event = InsertVerticalEvent(edit, *stem.GetMeasure(), position);
            event.SetGraceWithUndo(edit, kind);
            InsertNote(edit, *GetOrInsertStem(edit, event, voice, duration::Sixteenth), NotePositionAt(0))
                .SetMidiKeyWithUndo(edit, 80 + i);
        }
    };
    const auto writeLowerVoice = [&] {
        // A second voice of half notes with the key 40, to show that grace notes take their time
        // from their own voice.
        for (const size_t note : {0, 2})
            InsertNote(edit, *GetOrInsertStem(edit, *heads[note]->GetVerticalEvent(), 1, duration::Half),
                       NotePositionAt(0))
                .SetMidiKeyWithUndo(edit, 40);
    };
    const auto tieToChord = [&](size_t note, int count) {
        for (int i = 0; i < count; ++i) {
            // Index 0 is the first note of the bar and the grace notes come right after it, so
            // this fits graces before note 1 and no others.
            const CVerticalEventChunk* grace =
                Stem(note).GetVerticalEvent()->GetMeasure()->CollectVerticalEvents()[i + 1];
            CNoteChunk& small = *grace->CollectStems().front()->GetNote(0);
            // The tie needs a note of the same key in the chord, so one is added for each grace
            // note.
            CNoteChunk& held = InsertNote(edit, Stem(note), NotePositionAt(8 + i));
            held.SetMidiKeyWithUndo(edit, small.GetMidiKey());
            small.CreateTieTo(edit, held, false, true);
        }
    };
    // With a stroke, the small notes take 12 ticks each from the note before: three of them cut it
    // from 120 to 84. Without one they begin on the beat and take 10 each from their own note. On
    // the first beat of a bar nothing is taken from the bar before, and the stroked ones get 7.5
    // each, so they begin at 480 and 487 and the note at 495. After a trill, even those without a
    // stroke come before the beat. Those behind the last note end at the barline.
    CheckNotes({
        {"held into their chord, one after the other", [&] { add(1, -1, Event::Appoggiatura, 2), tieToChord(1, 2); }, 0,
         240, "0+120:60 120+120:80 130+110:81 140+100:62"},
        {"with a stroke", [&] { add(1, -1, Event::Acciaccatura, 1); }, 0, 240, "0+108:60 108+12:80 120+120:62"},
        {"three with a stroke", [&] { add(1, -1, Event::Acciaccatura, 3); }, 0, 240,
         "0+84:60 84+12:80 96+12:81 108+12:82 120+120:62"},
        {"without a stroke or a beam", [&] { add(1, -1, Event::Appoggiatura, 2); }, 0, 240,
         "0+120:60 120+10:80 130+10:81 140+100:62"},
        {"at the end of a trill", [&] { Trill(0).ChangeTrillSpeed(edit, 0), add(1, -1, Event::Appoggiatura, 2); }, 0,
         240, "0+100:60 100+10:80 110+10:81 120+120:62"},
        {"one on the first beat", [&] { add(3, -1, Event::Acciaccatura, 1); }, 480, 600, "480+7:80 487+113:64"},
        {"two on the first beat", [&] { add(3, -1, Event::Acciaccatura, 2); }, 480, 600,
         "480+7:80 487+8:81 495+105:64"},
        {"behind the last note of a bar", [&] { add(2, 1, Event::Appoggiatura, 2); }, 240, 600,
         "240+220:64 460+10:80 470+10:81 480+120:64"},
        {"in the lower voice", [&] { writeLowerVoice(), add(2, -1, Event::Acciaccatura, 2, 1); }, 0, 240,
         "0+120:60 0+216:40 120+120:62 216+12:80 228+12:81"},
    });
}

TEST_F(MarkSoundsTest, EachMarkGivesItsNotes)
{
    // The notes at 240 and 480 share the key 64, so together they sound for 360 ticks, over the
    // barline.
    const auto tie = [&] { heads[2]->TieToNextWithUndo(edit, false); };
    // Staccato halves a length, tenuto makes it 130 percent and a slur 125 percent, however many
    // slurs there are; staccato under a slur gives 120 * 0.5 * 1.25 = 75. The last note under a
    // slur keeps its length. At the end of a tie only the last part changes: 240 + 60. A
    // lengthened note has to stop where its own key is struck again, even by a mordent: key 62
    // would last until 150 but ends at 135.
    CheckNotes({
        {"staccato", [&] { Mark(0, Kind::Staccato); }, 0, 240, "0+60:60 120+120:62"},
        {"tenuto", [&] { Mark(0, Kind::Tenuto); }, 0, 240, "0+156:60 120+120:62"},
        {"slur", [&] { Span(tags::Slur, 0, 1); }, 0, 240, "0+150:60 120+120:62"},
        {"notes under two slurs", [&] { Span(tags::Slur, 0, 1), Span(tags::Slur, 0, 2); }, 0, 240,
         "0+150:60 120+150:62"},
        {"staccato under a slur", [&] { Mark(0, Kind::Staccato), Span(tags::Slur, 0, 1); }, 0, 120, "0+75:60"},
        {"a slur stops at a note of the same key", [&] { Span(tags::Slur, 2, 4); }, 240, 840,
         "240+240:64 480+150:64 600+240:65"},
        {"and at one behind a tie",
         [&] {
             // All three notes have one key, and the first two are tied. The slur would lengthen
             // them past 240, where the same key is struck again, so they keep their 240 ticks.
             Raise(1, 60), Raise(2, 60);
             heads[0]->TieToNextWithUndo(edit, false);
             Span(tags::Slur, 0, 2);
         },
         0, 480, "0+240:60 240+240:60"},
        {"a slur over the barline", [&] { heads[3]->SetMidiKeyWithUndo(edit, 69), Span(tags::Slur, 2, 3); }, 240, 600,
         "240+300:64 480+120:69"},
        {"a slur to a mordent", [&] { Raise(1, 60), Raise(0, 62), Span(tags::Slur, 0, 1), Mark(1, Kind::Mordent); }, 0,
         240, "0+135:62 120+15:60 135+15:62 150+90:60"},
        {"a slur over the barline to a mordent on its first note",
         [&] { Raise(2, 67), Raise(3, 65), Span(tags::Slur, 2, 3), Mark(3, Kind::Mordent); }, 240, 600,
         "240+255:67 480+15:65 495+15:67 510+90:65"},
        {"tenuto into an empty bar", [&] { Mark(5, Kind::Tenuto); }, 840, 9999, "840+156:67"},
        {"staccato at the end of a tie", [&] { tie(), Mark(2, Kind::Staccato), Mark(3, Kind::Staccato); }, 240, 600,
         "240+300:64"},
        {"a trill of 8 on a half note", [&] { Trill(2); }, 240, 480,
         "240+15:64 255+15:65 270+15:64 285+15:65 300+15:64 315+15:65 330+15:64 345+15:65 "
         "360+15:64 375+15:65 390+15:64 405+15:65 420+15:64 435+15:65 450+15:64 465+15:65"},
        {"a trill over a tie, up to the end of the note",
         [&] {
             // With the speed 1, a key lasts 120 ticks, which would leave the quarter in the
             // middle with one key. It gets both, 60 ticks each, and the half note behind it goes
             // back to 120.
             Raise(4, 64), tie();
             heads[3]->TieToNextWithUndo(edit, false);
             Trill(2).ChangeTrillSpeed(edit, 1);
         },
         240, 960, "240+120:64 360+120:65 480+60:64 540+60:65 600+120:64 720+120:65 840+120:67"},
        {"a trill of 3 with a flat",
         [&] {
             // An odd speed is made even, so that the trill ends on its upper key: 3 gives four
             // notes of 30 ticks. The flat lowers that key from 62 to 61.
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
        {"turn", [&] { Mark(2, Kind::Turn); }, 240, 480, "240+48:64 288+48:65 336+48:64 384+48:62 432+48:64"},
        {"a tremolo on a tied note", [&] { tie(), Mark(2, Kind::Tremolo1); }, 240, 600,
         "240+40:64 300+40:64 360+40:64 420+40:64 480+120:64"},
        {"a staccato tremolo", [&] { Mark(2, Kind::Staccato), Mark(2, Kind::Tremolo1); }, 240, 480,
         "240+20:64 300+20:64 360+20:64 420+20:64"},
        {"a mordent after a trill", [&] { Trill(0).ChangeTrillSpeed(edit, 2), Mark(0, Kind::Mordent); }, 0, 120,
         "0+60:60 60+60:62"},
        {"a trill under a slur", [&] { Trill(0).ChangeTrillSpeed(edit, 4), Span(tags::Slur, 0, 1); }, 0, 240,
         "0+30:60 30+30:62 60+30:60 90+30:62 120+120:62"},
        {"a turn under a slur", [&] { Mark(0, Kind::Turn), Span(tags::Slur, 0, 1); }, 0, 240,
         "0+24:60 24+24:62 48+24:60 72+24:59 96+24:60 120+120:62"},
        {"a tremolo under a slur", [&] { Mark(0, Kind::Tremolo1), Span(tags::Slur, 0, 1); }, 0, 240,
         "0+40:60 60+40:60 120+120:62"},
        {"a tremolo through the stem of an eighth",
         [&] {
             // The stroke halves what the note is worth: an eighth is struck every 30 ticks, where
             // a quarter is struck every 60. Two thirds of that time sounds, here 20.
             heads[0]->GetStem()->SetDurationCodeWithUndo(edit, duration::Eighth);
             Mark(0, Kind::Tremolo1);
         },
         0, 60, "0+20:60 30+20:60"},
        {"a long appoggiatura", [&] { Lean(1, duration::Half); }, 0, 240, "0+120:60 120+60:72 180+60:62"},
        {"an appoggiatura at the end of a tie", [&] { tie(), Lean(3, duration::Quarter); }, 240, 600,
         "240+360:64 480+40:72"},
        {"glissando", [&] { Raise(1, 67), heads[0]->AddGlissando(edit); }, 0, 240,
         "0+18:60 18+17:61 35+17:62 52+17:63 69+18:64 87+17:65 104+16:66 120+120:67"},
        {"a glissando down to the next bar", [&] { Raise(3, 60), heads[2]->AddGlissando(edit); }, 240, 600,
         "240+60:64 300+60:63 360+60:62 420+60:61 480+120:60"},
        {"a glissando of a semitone", [&] { Raise(1, 61), heads[0]->AddGlissando(edit); }, 0, 120, "0+120:60"},
        {"a glissando before a trill", [&] { heads[0]->AddGlissando(edit), Trill(0); }, 0, 120, "0+60:60 60+60:61"},
        {"arpeggio", [&] { Arpeggio(*heads[0], CArpeggioChunk::Plain); }, 0, 120, "0+120:60 10+110:64 20+100:67"},
        {"an arpeggio downwards", [&] { Arpeggio(*heads[0], CArpeggioChunk::WithArrow); }, 0, 120,
         "0+120:67 10+110:64 20+100:60"},
        {"an arpeggio over two staves",
         [&] {
             // Both chords form one arpeggio from the lowest note of the lower staff upwards. Six
             // notes begin 5 ticks apart, where the three of a single chord begin 10 apart, so the
             // upper staff starts at 15.
             CArpeggioChunk& lower = Arpeggio(*Write(1, 0, duration::Whole, {48}).front(), CArpeggioChunk::Plain);
             Arpeggio(*heads[0], CArpeggioChunk::Plain).ConnectWithUndo(edit, lower);
             // The row is still inside its step, so the changes are brought over to the MIDI side
             // before the notes of the other staff are read.
             midi.FlushChanges();
             EXPECT_EQ(Notes(2), "0+480:48 5+475:52 10+470:55");
         },
         0, 120, "15+105:60 20+100:64 25+95:67"},
        {"a tremolo between two notes",
         [&] { CLongTremoloChunkData::CreateWithUndo(edit, Stem(0), Stem(1))->ChangeProperty(edit, 2, 2); }, 0, 120,
         "0+20:60 30+20:62 60+20:60 90+20:62"},
        {"a tremolo in a triplet",
         [&] {
             // A quarter of the triplet lasts 80 ticks, so it is struck every 40, and two thirds
             // of that, 26.7, is rounded to 27.
             Span(tags::Tuplet, 0, 2);
             Mark(0, Kind::Tremolo1);
         },
         0, 80, "0+27:60 40+27:60"},
        {"a triplet of eighths",
         [&] {
             // Three eighths share the time of two, 120 ticks, which makes 40 each.
             for (const size_t note : {0, 1, 2})
                 heads[note]->GetStem()->SetDurationCodeWithUndo(edit, duration::Eighth);
             Span(tags::Tuplet, 0, 2);
         },
         0, 480, "0+40:60 40+40:62 80+40:64"},
    });
}

TEST_F(MarkSoundsTest, MarksOverSeveralChordsGoToAnotherVoiceWithThem)
{
    // Marks that reach over more than one chord or note, which must stay with their music when a
    // note changes its voice.
    const std::function<void()> marks[] = {
        [&] { Trill(2); },
        [&] { CLongTremoloChunkData::CreateWithUndo(edit, Stem(0), Stem(1))->ChangeProperty(edit, 2, 2); }};
    // A reference, because the address of the mark tells below which of the two it is.
    for (const auto& mark : marks) {
        {
            const EditLevel level(edit, undo::Properties);
            mark();
        }
        const std::string notes = Notes(1);
        // The voice is changed on the MIDI note, and the score has to follow. The trill stands on
        // note 2 and the tremolo begins at note 0.
        CheckStep([&] { MidiNoteOf(heads[&mark == marks ? 2 : 0])->SetVoice(edit, 1); });
        EXPECT_EQ(Notes(1), notes);
        // Two steps to take back, the change of voice and then the mark.
        history.Undo();
        history.Undo();
    }
}

TEST_F(MarkSoundsTest, EachMarkGivesItsTemposAndVelocities)
{
    // The percentage applies to the tempo in force, for as long as the note lasts. With 0x80
    // added, the fermata has no effect on playback.
    const auto fermata = [&](CNoteChunk& head, int percent) {
        head.GetStem()->SetFermataWithUndo(edit, -1);
        head.GetStem()->SetParamWithUndo(edit, CDurationChunk::PlaybackValue, percent);
    };
    // Goes from 100 percent of the tempo to the given one. The span is cut into ten equal parts,
    // the first at full speed: 600 ticks and a target of 55 give a step of 5 percent every 60
    // ticks, and the old tempo returns at the end.
    const auto slowDown = [&](size_t first, size_t last, int to) {
        static_cast<CAccelerandoChunkData&>(Span(tags::Accelerando, first, last)).ChangeValuesWithUndo(edit, 100, to);
    };
    // The mark stands on the second staff, yet it sets the tempo for the whole score.
    const auto tempoMark = [&](int bar, int beats) {
        CTempoMarkChunk::Insert(edit, Measure(1, bar), 0)->ChangeWithUndo(edit, duration::Quarter, 0, beats);
    };
    const auto aTempo = [&](int bar) {
        CSimpleMeasureChunk::InsertWithUndo(edit, Measure(0, bar), tags::TempoSymbol, CTempoSymbolChunk::ATempo, 0);
    };
    // From 85 * 0.471 = 40 up to 85 * 1.412 = 120, between the notes at 120 and 600. The velocity
    // grows with time and not with the number of notes: 20 for each quarter, so the note at 240
    // has 60 and the one at 480 has 100.
    const auto hairpin = [&] {
        static_cast<CRelativeDynamicChunkData&>(Span(tags::Hairpin, 1, 4, 1)).ChangePermillsWithUndo(edit, 471, 1412);
    };
    // Where fermatas overlap, the shorter one counts by itself: 30, not 30 percent of 80. Within a
    // ritardando it does multiply: 70 * 0.5 = 35. Two ritardandos that overlap become one, from
    // 120 to 840, with the target of the first. A tempo returns to the last mark, 72, and not to
    // the 100 at the beginning. An sf raises its own note by 30 percent, 85 to 110, and an accent
    // under a hairpin adds 15 percent to what the hairpin gives: 60 to 69.
    const struct
    {
        const char* name;
        std::function<void()> add;
        int32_t kind;
        const char* values;
    } cases[] = {
        {"fermata", [&] { fermata(*heads[1], 50); }, status::Meta, "0:100 120:50 240:100"},
        {"a fermata that is switched off", [&] { fermata(*heads[1], 0x80 | 50), Raise(0, 70); }, status::Meta, "0:100"},
        {"fermatas in a row", [&] { fermata(*heads[0], 50), fermata(*heads[1], 25); }, status::Meta,
         "0:100 0:50 120:25 240:100"},
        {"a fermata under an earlier mark", [&] { fermata(*heads[4], 50), tempoMark(0, 75); }, status::Meta,
         "0:100 0:75 600:38 840:75"},
        {"fermatas that overlap",
         [&] { fermata(*Write(1, 0, duration::Whole, {48}).front(), 80), fermata(*heads[1], 30); }, status::Meta,
         "0:100 0:80 120:30 240:80 480:100"},
        {"ritardando", [&] { slowDown(2, 4, 55); }, status::Meta,
         "0:100 300:95 360:90 420:85 480:80 540:75 600:70 660:65 720:60 780:55 840:100"},
        {"ritardandos that begin one after the other", [&] { slowDown(1, 3, 55), slowDown(2, 4, 80); }, status::Meta,
         "0:100 192:95 264:90 336:85 408:80 480:75 552:70 624:65 696:60 768:55 840:100"},
        {"a ritardando to a fermata", [&] { slowDown(2, 4, 55), fermata(*heads[4], 50); }, status::Meta,
         "0:100 300:95 360:90 420:85 480:80 540:75 600:35 840:100"},
        {"a ritardando to a new tempo", [&] { slowDown(0, 2, 10), tempoMark(1, 144); }, status::Meta,
         "0:100 48:90 96:80 144:70 192:60 240:50 288:40 336:30 384:20 432:10 480:100 480:144"},
        {"a ritardando over an a tempo", [&] { slowDown(0, 4, 50), aTempo(1); }, status::Meta,
         "0:100 48:95 96:89 144:84 192:78 240:73 288:67 336:62 384:56 432:50 480:100 480:100"},
        {"a ritardando that changes nothing", [&] { slowDown(0, 2, 100), Raise(0, 70); }, status::Meta, "0:100"},
        {"a tempo, twice", [&] { tempoMark(0, 72), slowDown(0, 2, 50), aTempo(1), aTempo(2); }, status::Meta,
         "0:100 0:72 48:68 96:64 144:60 192:56 240:52 288:48 336:44 384:40 432:36 480:72 480:72 960:72"},
        {"an sf that does not last",
         [&] {
             InsertDynamic(edit, Measure(0, 0), CDynaSymbolChunk::Sf, Stem(1).GetPosition())
                 .SetVolumeWithUndo(edit, 85);
         },
         status::NoteOn, "0:85 120:110 240:85 480:85 600:85 840:85"},
        {"one that stands before the grace note of its chord",
         [&] {
             // The sf stands one position before the grace note and must still reach the chord
             // behind it, which gets the full 110.
             const int32_t position = Stem(1).GetPosition() - 100;
             CVerticalEventChunk& grace = InsertVerticalEvent(edit, Measure(0, 0), position);
             grace.SetGraceWithUndo(edit, CVerticalEventChunk::Acciaccatura);
             InsertNote(edit, *GetOrInsertStem(edit, grace, 0, duration::Eighth), NotePositionAt(3));
             InsertDynamic(edit, Measure(0, 0), CDynaSymbolChunk::Sf, position - 1).SetVolumeWithUndo(edit, 85);
         },
         status::NoteOn, "0:85 96:106 120:110 240:85 480:85 600:85 840:85"},
        {"hairpin", hairpin, status::NoteOn, "0:85 120:40 240:60 480:100 600:120 840:85"},
        {"a hairpin to a new mark",
         [&] {
             hairpin();
             // The new mark stands at the last note of the hairpin and wins there: 100 in place of
             // 120, and it lasts.
             InsertDynamic(edit, Measure(0, 1), CDynaSymbolChunk::Ff, Stem(4).GetPosition());
         },
         status::NoteOn, "0:85 120:40 240:60 480:100 600:100 840:100"},
        {"a hairpin under a roll",
         [&] {
             // The span covers a single note, but the roll strikes it four times, so the velocity
             // has to rise within the note: 40, 60, 80, 100.
             static_cast<CRelativeDynamicChunkData&>(Span(tags::Hairpin, 1, 1, 1))
                 .ChangePermillsWithUndo(edit, 471, 1412);
             Mark(1, Kind::Tremolo2);
         },
         status::NoteOn, "0:85 120:40 150:60 180:80 210:100 240:85 480:85 600:85 840:85"},
        {"an accent under a hairpin", [&] { hairpin(), Mark(2, Kind::Accent); }, status::NoteOn,
         "0:85 120:40 240:69 480:100 600:120 840:85"},
        {"staccato with accent",
         [&] {
             // The two marks change different things, so both must show: half the length here, and
             // a velocity of 97 in the row's values.
             Mark(0, Kind::Staccato), Mark(0, Kind::Accent), midi.FlushChanges();
             EXPECT_EQ(NotesBetween(0, 120), "0+60:60");
         },
         status::NoteOn, "0:97 120:85 240:85 480:85 600:85 840:85"},
    };
    for (const auto& row : cases) {
        SCOPED_TRACE(row.name);
        CheckStep([&] {
            const EditLevel level(edit, undo::Properties);
            row.add();
        });
        // Tempos are on track 0, velocities on the track of the first staff.
        EXPECT_EQ(Values(row.kind == status::Meta ? 0 : 1, row.kind), row.values);
        history.Undo();
    }

    // With the setting on, velocities are sent as control changes, whose values are one lower: 85
    // becomes 84 and 40 becomes 39.
    heads[1]->SetVelocityWithUndo(edit, 40);
    ProgramSettings().SetBool(app_setting::VelocityAsModulation, true);
    midi.RerenderAll();
    // The setting belongs to the whole program, so it is put back before anything is checked, or
    // later tests would run with it. The events rendered above stay as they are until the next
    // rendering.
    ProgramSettings().SetBool(app_setting::VelocityAsModulation, false);
    EXPECT_EQ(Values(1, status::ControlChange), "0:84 120:39 240:84 480:84 600:84 840:84");
}

TEST_F(MarkSoundsTest, ATablatureFollowsItsDynamics)
{
    // The marks are set while the staff still has ordinary notes, and the conversion comes last in
    // the same step. The hairpin starts from 85 and not from the 110 of the sf, which counts for
    // its own note alone.
    CheckStep([&] {
        const EditLevel level(edit, undo::Properties);
        static_cast<CRelativeDynamicChunkData&>(Span(tags::Hairpin, 1, 4, 1)).ChangePermillsWithUndo(edit, 471, 1412);
        InsertDynamic(edit, Measure(0, 0), CDynaSymbolChunk::Sf, Stem(0).GetPosition()).SetVolumeWithUndo(edit, 85);
        Measure(0, 0).GetStaff().ConvertToTablatureWithUndo(edit, 6, {}, true);
    });
    EXPECT_EQ(Values(1, status::NoteOn), "0:110 120:40 240:60 480:100 600:120 840:85");
}

TEST_F(MarkSoundsTest, OfHairpinsOverTheSameNotesTheLastOneInTheFileCounts)
{
    std::vector<CLongChunkData*> lines;
    {
        const EditLevel step(edit, undo::Properties);
        // Two hairpins over the same notes, one up to 140 percent and one down to 60, so it can be
        // heard which of them counts.
        for (const int32_t permill : {1400, 600}) {
            lines.push_back(&Span(tags::Hairpin, 0, 2, 1));
            static_cast<CRelativeDynamicChunkData*>(lines.back())->ChangePermillsWithUndo(edit, 1000, permill);
        }
    }
    const std::string before = Values(1, status::NoteOn);
    CStaff& staff = Measure(0, 0).GetStaff();
    // The later hairpin is taken out and put in front of the other. Their order is all that
    // changes, so different velocities mean that the order decides.
    staff.AddLongChunkData(staff.RemoveLongChunkData(*lines.back()), 0);
    midi.RerenderAll();
    EXPECT_NE(Values(1, status::NoteOn), before) << "Opened again, they have ids in their new order.";
}

TEST_F(MarkSoundsTest, AHairpinCountsWithinALongCrescendoWhicheverWasWrittenFirst)
{
    const auto write = [&](size_t first, int32_t begin, int32_t end) {
        static_cast<CRelativeDynamicChunkData&>(Span(tags::Hairpin, first, 5, 1))
            .ChangePermillsWithUndo(edit, begin, end);
    };
    std::vector<std::string> velocities;
    // The same two lines are written in both orders: a crescendo over all six notes, and a hairpin
    // down to half over the last three. The velocities must not depend on which came first.
    for (const bool isHairpinFirst : {true, false}) {
        CheckStep([&] {
            const EditLevel step(edit, undo::Properties);
            if (isHairpinFirst)
                write(3, 1000, 500);
            write(0, 1000, 1400);
            if (!isHairpinFirst)
                write(3, 1000, 500);
        });
        velocities.push_back(Values(1, status::NoteOn));
        history.Undo();
    }
    EXPECT_EQ(velocities[0], velocities[1]);
}

TEST_F(MarkSoundsTest, AMarkCountsFromTheNoteAtWhoseHeadItStands)
{
    const int32_t left = Stem(1).GetPosition();
    // Taken as the width of a note head, to place marks within it and at its right edge.
    const int32_t headWidth = Measure(0, 0).GetNominalClearance();
    // A mark still belongs to the note at 120 when it stands at the right edge of its head. Just
    // before the head of the next note, it counts from 240. The dynamic and the tempo mark stand
    // at the same position in each row, so both have to follow the same rule.
    const struct
    {
        int32_t position;
        const char* velocities;
        const char* tempos;
    } rows[] = {{left - 1, "0:85 120:100 240:100 480:100 600:100 840:100", "0:100 120:60"},
                {left, "0:85 120:100 240:100 480:100 600:100 840:100", "0:100 120:60"},
                {left + headWidth / 2, "0:85 120:100 240:100 480:100 600:100 840:100", "0:100 120:60"},
                {left + headWidth, "0:85 120:100 240:100 480:100 600:100 840:100", "0:100 120:60"},
                {Stem(2).GetPosition() - 1, "0:85 120:85 240:100 480:100 600:100 840:100", "0:100 240:60"}};
    for (const auto& row : rows) {
        SCOPED_TRACE(row.position);
        CheckStep([&] {
            const EditLevel level(edit, undo::Properties);
            InsertDynamic(edit, Measure(0, 0), CDynaSymbolChunk::Ff, row.position);
            CTempoMarkChunk::Insert(edit, Measure(0, 0), row.position)->ChangeWithUndo(edit, duration::Quarter, 0, 60);
        });
        EXPECT_EQ(Values(1, status::NoteOn), row.velocities);
        EXPECT_EQ(Values(0, status::Meta), row.tempos);
        history.Undo();
    }
}

/// It is louder than the music before it, which may be softer once bars between them are gone.
TEST_F(MarkSoundsTest, AnSfIsAsLoudAsBeforeWhenBarsBeforeItGoAndComeBack)
{
    {
        const EditLevel level(edit, undo::Properties);
        Manager().GetStaff(0)->SetAllMeasuresVisibleWithUndo(edit, true);
        // A note in the third bar, at 960, to carry the sf, so that a whole bar can be cut between
        // it and the soft beginning.
        const int32_t first = Write(0, 2, duration::Whole, {72}).front()->GetStem()->GetPosition();
        InsertDynamic(edit, Measure(0, 0), CDynaSymbolChunk::P, Stem(0).GetPosition()).SetVolumeWithUndo(edit, 40);
        InsertDynamic(edit, Measure(0, 1), CDynaSymbolChunk::F, Stem(3).GetPosition()).SetVolumeWithUndo(edit, 80);
        // The sf gives 80 * 1.3 = 104, counted from the f in the bar before.
        InsertDynamic(edit, Measure(0, 2), CDynaSymbolChunk::Sf, first).SetVolumeWithUndo(edit, 80);
    }
    ASSERT_EQ(Values(1, status::NoteOn), "0:40 120:40 240:40 480:80 600:80 840:80 960:104");
    ScoreClipboard clipboard;
    // Selected anew before each use, first for the copy and then for the cut.
    const auto select = [&] {
        for (const auto& measure : Bar(1).GetMeasures())
            measure->SelectMeasure();
    };
    CPart& part = Manager().GetPart();
    part.Relayout();
    select();
    ScoreClipboard::CountSelectedParts(document.GetScore());
    clipboard.CopySelection(part, true, true);
    const auto cut = [&] {
        const EditLevel level(edit, undo::Properties);
        select();
        part.DeleteSelection(edit);
    };
    // The music before the sf is now the p with 40. The sf must keep its 104 and not be worked out
    // again from there.
    CheckStep(cut);
    EXPECT_EQ(Values(1, status::NoteOn), "0:40 120:40 240:40 480:104");
    // The copied bar goes in as a new bar and overwrites none, so the note with the sf moves back
    // to 960.
    clipboard.options.insertBars = clipboard.options.beforeBarline = true;
    // No one is there to answer a dialog.
    clipboard.SetShowPasteDialog(false);
    CheckStep([&] { clipboard.PasteBars(part, 1, edit, false, {}); });
    EXPECT_EQ(Values(1, status::NoteOn), "0:40 120:40 240:40 480:80 600:80 840:80 960:104");
}

TEST_F(MarkSoundsTest, AHairpinBeginsWithTheNoteAtWhoseHeadItStands)
{
    // One position behind the last note of the hairpin, so that this note is still within it.
    const MeasurePosition end = {&Measure(0, 1), Stem(4).GetPosition() + 1};
    // Writes a hairpin from the given position, reads the velocities and takes the hairpin back,
    // so each call starts from the same music. The step is closed before the velocities are read.
    const auto add = [&](int32_t position) {
        {
            const EditLevel level(edit, undo::Properties);
            CLongChunkData::CreateWithUndo(edit, tags::Hairpin, CRelativeDynamicChunkData::Crescendo,
                                           {&Measure(0, 0), position}, end);
        }
        std::string velocities = Values(1, status::NoteOn);
        history.Undo();
        return velocities;
    };
    const int32_t left = Stem(1).GetPosition();
    const std::string wanted = add(left - 1);
    // Makes sure that the beginning can be heard at all; otherwise the comparison below would hold
    // wherever the hairpin began.
    EXPECT_NE(wanted, add(Stem(2).GetPosition() - 1));
    EXPECT_EQ(add(left + Measure(0, 0).GetNominalClearance() / 2), wanted);
}

TEST_F(MarkSoundsTest, SwingTakesTheTwoEighthsOfABeatUnderOneBeam)
{
    std::vector<CNoteChunk*> eighths = Write(1, 0, duration::Eighth, {60, 61, 62, 62, 64, 65, 66, 67});
    for (CNoteChunk* head : Write(1, 1, duration::Eighth, {68, 69, 70, 71}))
        eighths.push_back(head);
    // The first beam covers two whole beats. The second joins notes 5 to 8 over the barline, so
    // the pairs 4 and 5, and 8 and 9, are not under one beam. The third holds the triplet.
    for (const std::vector<int>& beamed : {std::vector{0, 1, 2, 3}, {5, 6, 7, 8}, {9, 10, 11}}) {
        CBeamChunkData& beam = CreateBeam(edit, *Manager().GetStaff(1));
        for (const int note : beamed)
            beam.AssociateWithUndo(edit, *eighths[note]->GetStem());
    }
    // Notes 2 and 3 share the key 62 and sound as one for the whole beat, swung or not.
    eighths[2]->TieToNextWithUndo(edit, false);
    // Span looks its notes up in heads, so the eighths have to be there first.
    heads = eighths;
    Span(tags::Tuplet, 9, 11);
    const std::string straight = ListModel(midi);

    document.SetPageBool(setting::Swing, true);
    midi.RerenderAll();
    // A pair under one beam is played 80 and 40 ticks instead of 60 and 60, here at 0 and at 360.
    // The pairs at 240 and 480 stay even because the beam doesn't join them, and the triplet keeps
    // its 40 ticks a note.
    EXPECT_EQ(Notes(2), "0+80:60 80+40:61 120+120:62 240+60:64 300+60:65 360+80:66 440+40:67 480+60:68 "
                        "540+40:69 580+40:70 620+40:71");
    document.SetPageBool(setting::Swing, false);
    midi.RerenderAll();
    // Switching it off must leave nothing behind, so the whole model is compared and not just the
    // notes.
    EXPECT_TRUE(SameListing(ListModel(midi), straight));
}

TEST_F(MarkSoundsTest, SwingFindsTheBeatsOfUpbeatsAndLeavesCompoundTimeAlone)
{
    CSystem& bar = *Manager().GetFirstSystem();
    // The first call inserts a time signature, and later ones change it.
    const auto play = [&](int32_t beats, int32_t unit) {
        CTimeSignatureChunk& metre =
            bar.BeginsTimeSignature() ? *bar.GetTimeSignature() : *CTimeSignatureChunk::Insert(edit, bar);
        metre.ChangeWithUndo(edit, beats, unit, true);
        midi.RerenderAll();
        return Notes(2);
    };
    CBeamChunkData& beam = CreateBeam(edit, *Manager().GetStaff(1));
    for (CNoteChunk* head : Write(1, 0, duration::Eighth, {60, 61, 62}))
        beam.AssociateWithUndo(edit, *head->GetStem());
    document.SetPageBool(setting::Swing, true);
    // In 3/8 nothing swings, even under one beam. In 4/4 the first two eighths are a beat, and the
    // third has no partner and stays even.
    EXPECT_EQ(play(3, 8), "0+60:60 60+60:61 120+60:62");
    EXPECT_EQ(play(4, 4), "0+80:60 80+40:61 120+60:62");
    // The other staff loses its notes in this bar, so that the three eighths, 180 ticks, are all
    // that it holds.
    for (const size_t inSameBar : {0, 1, 2})
        heads[inSameBar]->GetStem()->DeleteWithUndo(edit);
    // The bar no longer has to fill its metre, and so it counts as an upbeat. Beats are then found
    // from its end: the first eighth stands alone, and the long and short pair begins at 60.
    bar.SetParamWithUndo(edit, CSystem::FollowMetre, false);
    EXPECT_EQ(play(4, 4), "0+60:60 60+80:61 140+40:62") << "an upbeat";
}

TEST_F(MarkSoundsTest, RandomVariationStaysWithinItsAmounts)
{
    heads[2]->TieToNextWithUndo(edit, false);
    // The notated form, saved before the variation is switched on, to compare with at the end.
    const MidiBytes written = Save({1, true});
    document.SetPageBool(setting::Randomize, true);
    std::set<int> shifts;
    std::set<int> velocities;
    // Each round draws new amounts for the three notes of the bar, about 900 in all, enough to
    // come near both limits.
    for (int round = 0; round < 300; ++round) {
        midi.RerenderAll();
        ASSERT_NO_FATAL_FAILURE(CheckInvariants(midi));
        for (const CMidiNote* note : MidiMeasure(1, 0).CollectNotes()) {
            // The distance from the written time, in ticks, and below from the velocity 85 that
            // the notes have without variation.
            shifts.insert(note->GetTimeOffset() - note->GetTimeOffset(ValueMode::Original));
            velocities.insert(note->GetVelocity() - 85);
        }
    }
    // Checked from both sides: no shift may exceed 5 ticks, but some must reach 3 in each
    // direction, or a variation that hardly does anything would pass. The velocities may differ by
    // up to 19 and need more than 20 different values.
    EXPECT_TRUE(*shifts.begin() >= -5 && *shifts.begin() <= -3 && *shifts.rbegin() >= 3 && *shifts.rbegin() <= 5);
    EXPECT_TRUE(*velocities.begin() >= -19 && velocities.size() > 20 && *velocities.rbegin() <= 19);
    EXPECT_TRUE(Save({1, true}) == written);
}

TEST_F(MarkSoundsTest, AccentsRaiseTheVelocity)
{
    const auto velocityOf = [&](size_t note) {
        return static_cast<CMidiNote*>(heads[note]->GetPartner())->GetVelocity();
    };
    for (const size_t note : {0, 1, 2})
        heads[note]->SetVelocityWithUndo(edit, 64);
    // With 0x80 added, the accent is switched off. Note 1 therefore keeps its 64 in spite of the
    // strong accent, while the sforzando on note 2 doesn't heed this value.
    for (const size_t note : {1, 2})
        heads[note]->GetStem()->SetParamWithUndo(edit, CStemChunk::AccentPercent, 0x80 | 15);
    Mark(0, Kind::Accent);
    Mark(1, Kind::StrongAccent);
    Mark(2, Kind::Sforzando);
    // An accent gives 64 * 1.15 = 73.6 and a sforzando 64 * 1.3 = 83.2, both cut down to whole
    // numbers.
    EXPECT_EQ((std::vector{velocityOf(0), velocityOf(1), velocityOf(2)}), (std::vector{73, 64, 83}));
}

TEST_F(MarkSoundsTest, EveryMarkIsHeardUnlessItOnlyTellsThePlayerHow)
{
    // The marks that may leave the music as it is, named by the member of StemArticulations that
    // holds them. A new kind without any effect on playback fails here until it is rendered or its
    // member is added.
    constexpr int8_t StemArticulations::*OnlyTellHow[] = {&StemArticulations::bowing};
    CStemChunk& stem = Stem(0);
    const StemArticulations none = stem.GetArticulations();
    const std::string plain = ListModel(midi);
    for (const Kind kind : CollectMarkKinds()) {
        // Built from the bare stem, so one mark is tested at a time.
        const StemArticulations marks = none.With(kind, true);
        stem.ChangeStemArticulations(edit, marks);
        const bool onlyTellsHow = std::any_of(std::begin(OnlyTellHow), std::end(OnlyTellHow),
                                              [&](const auto side) { return marks.*side != 0; });
        // Works both ways: a mark for the ear must change the listing, and one that only instructs
        // the player must not.
        EXPECT_EQ(ListModel(midi) == plain, onlyTellsHow)
            << "kind " << int(kind) << ": MarkRenderers.cpp, or OnlyTellHow here";
        stem.ChangeStemArticulations(edit, none);
    }
}

TEST_F(MarkSoundsTest, EveryMarkMakesAnArpeggioQuickerByAsMuchAsItShortensIt)
{
    Arpeggio(*heads[0], CArpeggioChunk::Plain);
    const StemArticulations none = Stem(0).GetArticulations();
    // Counts the marks that were really compared, so that the test can't pass by skipping all of
    // them.
    int shortened = 0;
    for (const Kind kind : CollectMarkKinds()) {
        Stem(0).ChangeStemArticulations(edit, none.With(kind, true));
        int length = 0, second = 0, third = 0;
        const std::string notes = NotesBetween(0, 120);
        const bool areThree = std::count(notes.begin(), notes.end(), ' ') == 2; // ornaments and tremolos have more
        // The pattern also checks that the root still begins at 0 and that the keys are 60, 64 and
        // 67. Marks that leave the full 120 ticks or lengthen them are passed over.
        if (!areThree || std::sscanf(notes.c_str(), "0+%d:60 %d+%*d:64 %d+%*d:67", &length, &second, &third) < 3 ||
            length >= 120)
            continue;
        ++shortened;
        // The notes of the arpeggio follow each other by a twelfth of the length that is left. A
        // plain quarter gives 10 and 20; one cut to 60 ticks has to give 5 and 10.
        EXPECT_TRUE(second == length / 12 && third == length / 6)
            << "kind " << int(kind) << ": " << notes << "; CMidiArpeggio in ChordRenderers.cpp";
    }
    EXPECT_GT(shortened, 0);
}

TEST_F(MarkSoundsTest, TheNotatedFormHasNoneOfIt)
{
    heads[2]->TieToNextWithUndo(edit, false);
    // Has the tie but neither trill nor tenuto, so that the later file can be compared with it
    // byte for byte.
    const MidiBytes plain = Save({1, true});
    Trill(2);
    Mark(5, Kind::Tenuto);
    const std::string performed = ListModel(midi);
    EXPECT_TRUE(Save({1, true}) == plain);
    // Saving the notated form must not take the performance out of the model that goes on playing.
    EXPECT_TRUE(SameListing(ListModel(midi), performed));
}

/// A long run: RANDOM_RUNS=20000 in the environment.
TEST_F(MarkSoundsTest, NothingSticks)
{
    // A fixed seed, so a run that fails can be repeated with the same edits.
    std::mt19937 random(1);
    const auto below = [&](size_t count) { return static_cast<int>(random() % count); };
    const auto any = [&] { return below(heads.size()); };
    // Takes the first note of the first stem at each place. Called before each edit, since deleted
    // notes would otherwise remain in the list.
    const auto findHeads = [&] { // an undo makes new ones
        heads.clear();
        for (const CMeasure* measure : Manager().GetStaff(0)->GetMeasures()) {
            for (const CVerticalEventChunk* event : measure->CollectVerticalEvents())
                heads.push_back(event->CollectStems().front()->GetNote(0));
        }
    };
    const std::vector<Kind> kinds = CollectMarkKinds();
    // The keys are limited to 64 and 65 so that neighbours often share one, which is where ties
    // and slurs depend on each other. Deleting and inserting bars moves the spans about and cuts
    // their ends off.
    const std::function<void()> edits[] = {
        [&] { Mark(any(), kinds[below(int(kinds.size()))]); },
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
    // The steps up to here belong to the setup and are not taken back.
    const size_t firstStep = history.UndoCount();
    const int runs = qEnvironmentVariableIsSet("RANDOM_RUNS") ? qEnvironmentVariableIntValue("RANDOM_RUNS") : 400;
    for (int run = 0; run < runs; ++run) {
        for (int count = 1 + below(4); count > 0; --count) {
            findHeads();
            // The limit is drawn anew each time, from 0 to 23 steps, so the longer the history
            // grows, the likelier an undo becomes. Without any notes an undo is the only way on,
            // because any() would divide by zero.
            if (heads.empty() || history.UndoCount() > firstStep + below(24)) {
                history.Undo();
                continue;
            }
            // Whatever the edit does becomes one step, which a later Undo takes back as a whole.
            const EditLevel level(edit, undo::Properties);
            edits[below(std::size(edits))]();
        }
        ASSERT_NO_FATAL_FAILURE(CheckInvariants(midi)) << run;
        // The model that followed the edits one by one is compared with one built afresh from the
        // same score. Any difference is something that an edit or an undo left behind.
        const std::string followed = ListModel(midi);
        midi.AttachScore(nullptr);
        midi.AttachScore(&document.GetScore());
        ASSERT_TRUE(SameListing(followed, ListModel(midi))) << run;
    }
}

} // namespace

} // namespace vx
