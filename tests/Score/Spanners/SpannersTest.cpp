// Hairpins, words, octave and pedal lines, glissandi, tremolos and arpeggios: made, changed, copied and deleted.

#include "Score/Chunks/Midi/MidiChunk.h"
#include "Score/Chunks/Notes/ArpeggioChunk.h"
#include "Score/Chunks/PasteAssociations.h"
#include "Score/Chunks/Signs/DynaSymbolChunk.h"
#include "Score/Chunks/Signs/ExpressionChunk.h"
#include "Score/Chunks/Signs/GuitarChordChunk.h"
#include "Score/Chunks/Signs/TempoRubatoChunk.h"
#include "Score/Chunks/Spanners/AccelerandoChunkData.h"
#include "Score/Chunks/Spanners/All8ChunkData.h"
#include "Score/Chunks/Spanners/GlissChunkData.h"
#include "Score/Chunks/Spanners/HairpinChunkData.h"
#include "Score/Chunks/Spanners/LongChunk.h"
#include "Score/Chunks/Spanners/LongPedalChunkData.h"
#include "Score/Chunks/Spanners/LongPedalStepChunk.h"
#include "Score/Chunks/Spanners/LongTremoloChunkData.h"
#include "Score/Drawing/PagePrinter.h"
#include "Score/Edits/CutLinks.h"
#include "Score/Edits/PasteContext.h"
#include "Score/Edits/UndoTexts.h"
#include "Score/Layout/StaffLine.h"
#include "Score/Layout/SystemLine.h"
#include "Score/Notes/ChordFixture.h"
#include "StoredPicture.h"

#include <algorithm>
#include <set>
#include <string>
#include <tuple>
#include <vector>

namespace vx {

namespace {

using namespace duration;

// One row for tests that go through many kinds. The kind is a plain number because each tag has
// its own enumeration, so it means something only together with the tag.
struct Kind
{
    const char* name;
    RecordTag tag;
    int32_t kind;
};

// The order matters to the test of copies: it derives the bars of a spanner from its index here,
// and it treats the last one made as a pedal line. A new row belongs before the pedal rows.
constexpr Kind MarkedKinds[] = {
    {"opening hairpin", tags::Hairpin, CRelativeDynamicChunkData::Crescendo},
    {"closing hairpin", tags::Hairpin, CRelativeDynamicChunkData::Diminuendo},
    {"crescendo", tags::Crescendo, CRelativeDynamicChunkData::Crescendo},
    {"diminuendo", tags::Crescendo, CRelativeDynamicChunkData::Diminuendo},
    {"accelerando", tags::Accelerando, CAccelerandoChunkData::Accelerando},
    {"decelerando", tags::Accelerando, CAccelerandoChunkData::Decelerando},
    {"ritenuto", tags::Accelerando, CAccelerandoChunkData::Ritenuto},
    {"octave up", tags::OctaveLine, CAll8ChunkData::OctaveUp},
    {"octave down", tags::OctaveLine, CAll8ChunkData::OctaveDown},
    {"pedal ramp", tags::PedalLine, CLongPedalChunkData::Ramp},
    {"pedal bracket", tags::PedalLine, CLongPedalChunkData::Bracket},
};

// Builds spanners through one entry point and describes spanners and chunks as text, so that
// copies can be compared with originals by value instead of by identity.
class SpannersTest : public ChordFixture
{
protected:
    CLongChunkData& Create(RecordTag tag, int32_t kind, At first, At last)
    {
        // Pedal lines have a creating function of their own. The other kinds share one that
        // returns a pointer, which is dereferenced here, so the places given must allow the
        // spanner.
        if (tag == tags::PedalLine)
            return CLongPedalChunkData::CreateWithUndo(edit, CLongPedalChunkData::Kind(kind), Before(first),
                                                       After(last));
        return *CLongChunkData::CreateWithUndo(edit, tag, kind, Before(first), After(last));
    }
    // Relies on new spanners being added at the end of the staff's list, and needs at least one to
    // be there.
    CLongChunkData& Newest(int staff = 0) { return *Staff(staff).GetSpanners().back(); }

    // Two half chords in every bar, at places 0 and 8, make the number of covered stems easy to
    // count. The first chord of each bar has the same pitch.
    void WriteHalves(int staff)
    {
        for (int bar = 0; bar < Manager().GetSystemCount(); ++bar) {
            Chord({staff, bar, 0}, Half, {2});
            Chord({staff, bar, 8}, Half, {3});
        }
    }

    void WriteAllKinds();

    /// Gives all values that its kind has another content than a new one.
    void ChangeEverything(CLongChunkData& spanner)
    {
        spanner.ChangeBasePitch(edit, HeightAt(23));
        spanner.HideWithUndo(edit, true);
        // Names, properties and voices are changed just for the kinds listed in these conditions,
        // so a new kind has to be considered in each of them.
        if (spanner.tag == tags::Crescendo || spanner.tag == tags::Accelerando)
            spanner.ChangeName(edit, "poco a poco");
        if (spanner.tag == tags::Hairpin || spanner.tag == tags::PedalLine)
            spanner.ChangeProperty(edit, 0, 777);
        // The notes that the tests write are not in voice 1, so a spanner that obeys its voice
        // covers none of them afterwards, which the test of all kinds then checks.
        if (spanner.tag != tags::Accelerando && spanner.tag != tags::PedalLine)
            spanner.ChangeVoice(edit, 1);
        // Asking for the class instead of the tag serves hairpins and written words of dynamics
        // alike.
        if (auto* dynamic = dynamic_cast<CRelativeDynamicChunkData*>(&spanner))
            dynamic->ChangePermillsWithUndo(edit, 901, 1234);
        if (auto* tempo = dynamic_cast<CAccelerandoChunkData*>(&spanner))
            tempo->ChangeValuesWithUndo(edit, 91, 123);
    }

    /// Returns all that it is, with its places counted from one place of the staff.
    static std::string Describe(const CLongChunkData& spanner, int64_t origin = 0)
    {
        // Holds the values that ChangeEverything alters, so a copy that loses one of them differs
        // in its text. Kinds with further values add theirs below.
        std::vector<int64_t> values = {spanner.tag,
                                       spanner.GetKind(),
                                       spanner.GetVoice(),
                                       spanner.IsHidden(),
                                       spanner.GetBasePitch(),
                                       spanner.GetProperty(0),
                                       spanner.GetProperty(CLongTremoloChunkData::Strokes)};
        if (const auto* dynamic = dynamic_cast<const CRelativeDynamicChunkData*>(&spanner))
            values.insert(values.end(), {dynamic->GetBeginPermill(), dynamic->GetEndPermill()});
        if (const auto* tempo = dynamic_cast<const CAccelerandoChunkData*>(&spanner))
            values.insert(values.end(), {tempo->GetBeginValue(), tempo->GetEndValue()});
        for (const CScoreObject* anchor : spanner.GetAnchors()) {
            // An anchor is a marker, a note or a stem. What is neither of the first two is cast to
            // a stem unchecked, so another sort of anchor needs a branch of its own here.
            const auto* marker = dynamic_cast<const CLongChunkEnd*>(anchor);
            const auto* note = dynamic_cast<const CNoteChunk*>(anchor);
            const int32_t position = marker != nullptr ? marker->GetPosition()
                                     : note != nullptr ? note->GetStem()->GetPosition()
                                                       : static_cast<const CStemChunk*>(anchor)->GetPosition();
            // Subtracting the origin makes passages comparable. For a copy two bars later the
            // origin is 2 * MeasureWidth plus the shift, so an anchor in bar 3 yields the same
            // number as its original in bar 1.
            values.push_back(int64_t{CLongChunkData::MeasureOfAnchor(anchor)->GetIndex()} * MeasureWidth + position -
                             origin);
        }
        return static_cast<const char*>(spanner.GetName()) + testing::PrintToString(values);
    }

    /// Returns the values of an arpeggio, a chord symbol, a rubato or a MIDI event; nothing for other elements.
    static std::string Describe(const CMeasureChunk& chunk)
    {
        const auto* event = dynamic_cast<const CVerticalEventChunk*>(&chunk);
        // A vertical event without an arpeggio falls through the casts below and ends with an
        // empty text, which callers take as a sign to skip the chunk.
        if (const CArpeggioChunk* arpeggio = event == nullptr ? nullptr : event->GetArpeggio())
            return "arpeggio" + testing::PrintToString(std::tuple(arpeggio->GetKind(), arpeggio->GetSpread()));
        if (const auto* symbol = dynamic_cast<const CGuitarChordChunk*>(&chunk))
            return static_cast<const char*>(symbol->BuildDocumentChordName()) +
                   testing::PrintToString(symbol->GetChord().strings);
        if (const auto* mark = dynamic_cast<const CTempoRubatoChunk*>(&chunk))
            return "rubato " + std::to_string(mark->GetRubato());
        const auto* raw = dynamic_cast<const CMidiChunk*>(&chunk);
        // Meta events are left out along with everything that is no MIDI event. The time of the
        // others is not among the values either, because PlaceOnStaff accounts for it.
        if (raw == nullptr || raw->tag == tags::MetaEvent)
            return {};
        const MidiChunkData& data = raw->GetEventData();
        return testing::PrintToString(std::tuple(raw->tag, data.voice, data.value2, data.value3));
    }

    /// Counts positions on from the start of the staff. A MIDI event is where it sounds.
    static int64_t PlaceOnStaff(const CMeasureChunk& chunk)
    {
        // A MIDI event has a time and no place of its own, so the time is scaled to the width of a
        // bar: a quarter note counts as MeasureWidth / 4. Widening to 64 bits comes before the
        // multiplication, where the product could overflow.
        const bool isTimed = dynamic_cast<const CMidiChunk*>(&chunk) != nullptr;
        return int64_t{chunk.GetMeasure()->GetIndex()} * MeasureWidth +
               (isTimed ? int64_t{chunk.GetTime()} * MeasureWidth / WholeNote : chunk.GetPosition());
    }
};

TEST_F(SpannersTest, EachKindIsMadeChangedAndDeletedWithUndo)
{
    WriteHalves(0);
    for (const Kind& row : MarkedKinds) {
        SCOPED_TRACE(row.name);
        CheckInTurn({
            {"create",
             [&] {
                 // From the middle of bar 1 to the start of bar 3 there are three pieces, one for
                 // each bar, and four covered chords: one in bar 1, two in bar 2 and one in bar 3.
                 // Pedal lines cover no chords.
                 Create(row.tag, row.kind, {0, 1, 8}, {0, 3, 0});
             },
             [&] {
                 EXPECT_EQ(Newest().GetKind(), row.kind);
                 EXPECT_EQ(Newest().GetPieces().size(), 3U);
                 EXPECT_EQ(Newest().GetCovered().size(), row.tag == tags::PedalLine ? 0U : 4U);
             }},
            {"change", [&] { ChangeEverything(Newest()); },
             [&] {
                 EXPECT_EQ(Newest().GetBasePitch(), HeightAt(23));
                 EXPECT_TRUE(Newest().GetLastPiece()->IsHidden());
                 EXPECT_EQ(Newest().GetCovered().size(), row.tag == tags::Accelerando ? 4U : 0U) << "of another voice";
             }},
            {"delete the bar within", [&] { Bar(2).DeleteWithUndo(edit); },
             [&] { EXPECT_EQ(Newest().GetPieces().size(), 2U); }},
            {"delete", [&] { Newest().GetLastPiece()->DeleteWithUndo(edit); },
             [&] {
                 // Deleting any one piece takes the whole spanner with it, so bar 1 loses its
                 // piece although the last one was deleted.
                 EXPECT_TRUE(Staff(0).GetSpanners().empty() && Measure(0, 1).GetPieces().empty());
                 // The two chords are all that is left in the bar, which shows that the start
                 // marker has gone too.
                 EXPECT_EQ(Measure(0, 1).GetChunks().size(), 2U);
                 EXPECT_TRUE(Stem({0, 1, 8}).GetSpanners().empty());
             }},
        });
    }
}

TEST_F(SpannersTest, AMarkerDraggedOverABarlineAddsOrRemovesOnePiece)
{
    WriteHalves(0);
    for (const Kind& row : MarkedKinds) {
        SCOPED_TRACE(row.name);
        CLongChunkData& spanner = Create(row.tag, row.kind, {0, 0, 8}, {0, 2, 8});
        // The position counts from the bar in which the marker stands at the moment, and the
        // marker is fetched anew for every drag. From bar 2, MeasureWidth plus a place reaches
        // into bar 3; a negative value reaches back into the bar before.
        const auto dragEnd = [&](int32_t position) {
            auto* end = static_cast<CLongChunkEnd*>(spanner.GetAnchors().back());
            end->MoveToPosition(edit, position, Measure(0, 0), Measure(0, 5));
        };
        // A piece that is made anew may get the address of the old one, but never its highlight.
        for (const auto& piece : spanner.GetPieces())
            piece->Highlight();
        // Pieces highlighted beforehand read as old, so this tells whether a drag kept them or
        // replaced them with others.
        const auto listPieces = [&] {
            std::string ages;
            for (const auto& piece : spanner.GetPieces())
                ages += piece->IsHighlighted() ? "old " : "new ";
            return ages;
        };

        dragEnd(MeasureWidth + PositionOf({0, 3, 1}));
        EXPECT_EQ(listPieces(), "old old old new ");
        // The marker is dropped at place 1, just behind the chord at place 0, which is therefore
        // covered.
        EXPECT_EQ(Stem({0, 3, 0}).GetSpanners().size(), row.tag == tags::PedalLine ? 0U : 1U);
        dragEnd(-100);
        EXPECT_EQ(listPieces(), "old old old ");
        EXPECT_TRUE(Measure(0, 3).GetPieces().empty() && Stem({0, 3, 0}).GetSpanners().empty());

        // Starting in bar 2, two more drags lead through bar 1 into bar 0, where the spanner
        // starts. The third asks for a place before that start and is held at it.
        dragEnd(-100);
        dragEnd(-100);
        dragEnd(0);
        EXPECT_EQ(static_cast<CLongChunkEnd*>(spanner.GetAnchors().back())->GetPosition(), PositionOf({0, 0, 8}))
            << "just behind its start";
        // The next kind needs an empty staff, since the count of spanners on a stem would include
        // this one.
        spanner.DeleteWithUndo(edit);
    }
}

TEST_F(SpannersTest, AnOctaveLineMovesOnlyTheNotesThatItCovers)
{
    WriteHalves(0);
    // The chord at place 0 has the same pitch in all bars, so this one key serves for the notes
    // before, under and behind the line.
    const int key = Note({0, 0, 0}).GetMidiKey();
    CheckEach({{"create",
                [&] {
                    Create(tags::OctaveLine, CAll8ChunkData::OctaveDown, {0, 0, 8}, {0, 1, 0});
                },
                [&] {
                    EXPECT_EQ(Note({0, 0, 0}).GetMidiKey(), key);
                    EXPECT_EQ(Note({0, 1, 0}).GetMidiKey(), key - 12);
                    EXPECT_EQ(Note({0, 2, 0}).GetMidiKey(), key);
                }}});
    // CheckEach leaves the edit undone, so the covered note must sound as at first. The change of
    // pitch comes from the line and must not stay behind in the note.
    EXPECT_EQ(Note({0, 1, 0}).GetMidiKey(), key);
}

TEST_F(SpannersTest, ACutLeavesThemOverTheNotesThatStay)
{
    constexpr RecordTag Tags[] = {tags::Slur,        tags::Hairpin,    tags::Crescendo,
                                  tags::Accelerando, tags::OctaveLine, tags::Trill};
    for (int bar = 0; bar < 4; ++bar) {
        Chord({0, bar, 0}, Half, {2});
        Chord({0, bar, 8}, Half, {3});
    }
    // All six kinds lie over the same two bars, so one cut acts on all of them at once and their
    // number must stay the same.
    for (const RecordTag tag : Tags)
        CLongChunkData::CreateWithUndo(edit, tag, 1, Before({0, 1, 0}), After({0, 2, 8}));
    const auto over = [&](int bar, bool endIsCut) {
        // Copies the bar and the flag, because the check is run after the function that made it
        // has returned.
        return [=] {
            EXPECT_EQ(Staff(0).GetSpanners().size(), std::size(Tags));
            for (const auto& spanner : Staff(0).GetSpanners()) {
                EXPECT_EQ(spanner->GetPieces().size(), 1u);
                // What remains starts before the first chord of its bar. When the end was cut off,
                // kinds that last to the barline run to the full width of the bar and the others
                // stop behind its last chord.
                EXPECT_EQ(spanner->GetStartMarker()->GetPosition(), Before({0, bar, 0}).position);
                EXPECT_EQ(spanner->GetEndMarker()->GetPosition(),
                          endIsCut && LastsToBarline(*spanner) ? MeasureWidth : After({0, bar, 8}).position);
                EXPECT_EQ(spanner->GetEndMarker()->GetMeasure(), &Measure(0, bar));
            }
        };
    };
    const auto expectNone = [&] { EXPECT_TRUE(Staff(0).GetSpanners().empty()); };
    // Each cut is tried on the untouched score. After bar 1 is deleted the old bar 2 moves up and
    // becomes bar 1, so the same index is expected in all three cases, but only there is the end
    // still the original one.
    CheckEach({{"the first of their bars", [&] { Bar(1).DeleteWithUndo(edit); }, over(1, false)},
               {"the last", [&] { Bar(2).DeleteWithUndo(edit); }, over(1, true)},
               {"only its music", [&] { Measure(0, 2).DeleteMusicWithUndo(edit); }, over(1, true)},
               {"all of them",
                [&] {
                    // Both bars go in one call. No bar remains for the spanners to lie over, so
                    // they disappear with them.
                    CSystem::DeleteWithUndo(edit, {&Bar(1), &Bar(2)});
                },
                expectNone}});
}

// Glissandi hang on notes and tremolos on stems, so they have no markers that could survive.
// Deleting the chord at either end must remove them, which is tried with the end of one and the
// start of the other.
TEST_F(SpannersTest, KindsWithoutMarkersGoWithTheirNotes)
{
    WriteHalves(0);
    const auto expectNone = [&] { EXPECT_TRUE(Staff(0).GetSpanners().empty()); };
    CheckInTurn({
        {"glissando",
         [&] {
             // The glissando leads to the next chord, which stands in the following bar, hence two
             // pieces.
             Note({0, 0, 8}).AddGlissando(edit);
         },
         [&] { EXPECT_EQ(Newest().GetPieces().size(), 2U); }},
        {"hide it", [&] { Newest().HideWithUndo(edit, true); }},
        {"delete its end",
         [&] {
             Event({0, 1, 0}).DeleteWithUndo(edit);
         },
         expectNone},
        {"tremolo",
         [&] {
             CLongTremoloChunkData::CreateWithUndo(edit, Stem({0, 2, 0}), Stem({0, 2, 8}));
         },
         [&] {
             // Two half chords would fill four quarters, but under a tremolo the pair counts as
             // one.
             EXPECT_EQ(Measure(0, 2).GetContentLength(), 2 * QuarterNote) << "both chords share one value";
             // A refusal is reported as null and changes nothing. Here the first chord already
             // bears a tremolo and the second stands in the next bar.
             EXPECT_EQ(CLongTremoloChunkData::CreateWithUndo(edit, Stem({0, 2, 8}), Stem({0, 3, 0})), nullptr);
         }},
        {"more strokes", [&] { Newest().ChangeProperty(edit, CLongTremoloChunkData::Strokes, 3); }},
        {"longer",
         [&] {
             Stem({0, 2, 0}).SetDurationCodeWithUndo(edit, Whole);
         },
         [&] {
             // The value was set on the first chord; the second must follow, as the two share it.
             EXPECT_EQ(Stem({0, 2, 8}).GetDurationCode(), Whole);
         }},
        {"delete its start",
         [&] {
             Event({0, 2, 0}).DeleteWithUndo(edit);
         },
         expectNone},
    });
}

TEST_F(SpannersTest, ArpeggiosOfOneLineStayTogether)
{
    Chord({0, 0, 0}, Whole, {0, 2, 4});
    Chord({1, 0, 0}, Whole, {1, 5});
    // Looked up at each use, since the arpeggio appears and disappears with the edits. It is null
    // while the first chord of the bar has none.
    const auto arpeggio = [&](int staff) { return Measure(staff, 0).GetNextVerticalEvent(nullptr)->GetArpeggio(); };
    // The chain is asked for at the lower end and must still begin with the upper arpeggio.
    const auto expectLine = [&] { EXPECT_EQ(arpeggio(1)->GetChain(), (std::vector{arpeggio(0), arpeggio(1)})); };
    CheckInTurn({
        {"upper",
         [&] {
             InsertArpeggio(edit, Event({0, 0, 0}), CArpeggioChunk::Plain);
         }},
        {"lower",
         [&] {
             InsertArpeggio(edit, Event({1, 0, 0}), CArpeggioChunk::WithArrow);
         },
         [&] { EXPECT_FALSE(arpeggio(1)->ConnectWithUndo(edit, *arpeggio(0))) << "upside down"; }},
        {"connect", [&] { arpeggio(0)->ConnectWithUndo(edit, *arpeggio(1)); }, expectLine},
        {"range", [&] { arpeggio(0)->SetRangeWithUndo(edit, NotePositionAt(2), NotePositionAt(0)); }},
        {"spread", [&] { arpeggio(1)->SetSpreadWithUndo(edit, 99); }, [&] { EXPECT_EQ(arpeggio(0)->GetSpread(), 99); }},
        {"move",
         [&] {
             // Arpeggios of a line stand one above the other, so moving the upper chord must take
             // the lower one along to 9000.
             Event({0, 0, 0}).SetPositionWithUndo(edit, 9000);
         },
         [&] { EXPECT_EQ(arpeggio(1)->GetVerticalEvent()->GetPosition(), 9000); }},
        {"delete", [&] { arpeggio(1)->DeleteWithUndo(edit); },
         [&] { EXPECT_TRUE(arpeggio(0) == nullptr && arpeggio(1) == nullptr); }},
    });
}

TEST_F(SpannersTest, APedalLineKeepsItsStepsInOrder)
{
    // The line starts with two steps, its ends. The next two are inserted out of order, one behind
    // the end and one between, and must be sorted in by place.
    auto& line =
        static_cast<CLongPedalChunkData&>(Create(tags::PedalLine, CLongPedalChunkData::Bracket, {0, 1, 0}, {0, 2, 0}));
    line.InsertStepWithUndo(edit, Before({0, 4, 0}));
    line.InsertStepWithUndo(edit, Before({0, 1, 8}));
    const auto steps = [&] { return static_cast<CLongPedalChunkData&>(Newest()).GetSteps(); };
    // The expected text is copied into the check, which outlives the parameter. The steps are read
    // through Newest at the time of the check.
    const auto expectBars = [&](std::string expected) {
        return [&, expected] {
            std::string bars;
            for (const CLongChunkEnd* step : steps())
                bars += std::to_string(step->GetMeasure()->GetIndex());
            EXPECT_EQ(bars + " in " + std::to_string(Newest().GetPieces().size()), expected);
        };
    };
    // The insertions were made before CheckInTurn begins, so their result is checked right here:
    // two steps in bar 1, one each in bars 2 and 4, and pieces in all four bars from 1 to 4.
    expectBars("1124 in 4")();
    // A step is not lost with its bar: it moves into bar 3, and "1124" becomes "1123". Deleting
    // steps shortens the line, until a single one would be left; then the whole line goes. No
    // chords were written, so bar 1 must end up empty.
    CheckInTurn({
        {"delete the last step's bar", [&] { Bar(4).DeleteWithUndo(edit); }, expectBars("1123 in 3")},
        {"delete the first step", [&] { steps().front()->DeleteWithUndo(edit); }, expectBars("123 in 3")},
        {"delete the last step", [&] { steps().back()->DeleteWithUndo(edit); }, expectBars("12 in 2")},
        {"delete one of two", [&] { steps().back()->DeleteWithUndo(edit); },
         [&] { EXPECT_TRUE(Staff(0).GetSpanners().empty() && Measure(0, 1).GetChunks().empty()); }},
    });
}

TEST_F(SpannersTest, CopiesOnAnotherStaffAreTheOriginalsMoved)
{
    constexpr int Bars = 8;
    constexpr int BarsLater = 2;
    constexpr int PlacesLater = 4;
    // Bars up to index 10 are needed: the passage covers bars 0 to 7, and its copy lies two bars
    // later.
    while (Manager().GetSystemCount() <= Bars + BarsLater)
        Manager().InsertSystemWithUndo(edit, Manager().GetSystemCount(), false);
    for (const Kind& row : MarkedKinds) {
        // The remainder by 6 keeps each spanner within the passage. Index 7 gives bar 1, so that
        // one runs from place 3 of bar 1 to place 14 of bar 3, and the largest bar, 5, ends in bar
        // 7.
        const int bar = static_cast<int>(&row - MarkedKinds) % (Bars - 2);
        ChangeEverything(Create(row.tag, row.kind, {0, bar, bar * 3}, {0, bar + 2, 15 - bar}));
    }
    // The newest is the bracket at index 10, which lies over bars 4 to 6, so the step falls inside
    // it.
    static_cast<CLongPedalChunkData&>(Newest()).InsertStepWithUndo(edit, Before({0, 5, 3}));

    CPasteAssociationsMap pasted;
    const int32_t offset = PositionOf({0, 0, PlacesLater}) - PositionOf({0, 0, 0});
    // Markers find their new place through the measures: each bar of the upper staff is paired
    // with the bar two later on the lower one, along with the sideways shift.
    for (int bar = 0; bar < Bars; ++bar)
        pasted.AddMeasureAssociation(Measure(0, bar).GetId(), {&Measure(1, bar + BarsLater), offset});
    // Glissandi and tremolos are anchored to notes and stems, so those need pairs of their own.
    // The targets are written by hand, because this test copies spanners and no music.
    for (const int place : {0, 8}) {
        const CStemChunk& source = Chord({0, 7, place}, Half, {place});
        CStemChunk& copy = Chord({1, 7 + BarsLater, place + PlacesLater}, Half, {place});
        pasted.AddAssociation(source.GetId(), copy);
        pasted.AddAssociation(source.GetNote(0)->GetId(), *copy.GetNote(0));
    }
    Note({0, 7, 0}).AddGlissando(edit);
    CLongTremoloChunkData::CreateWithUndo(edit, Stem({0, 7, 0}), Stem({0, 7, 8}))
        ->ChangeProperty(edit, CLongTremoloChunkData::Strokes, 2);

    // Described before the hairpin below is added. That one ends in bar 8, which has no
    // counterpart, so it must be missing among the copies.
    std::vector<std::string> originals;
    for (const auto& spanner : Staff(0).GetSpanners())
        originals.push_back(Describe(*spanner));
    Create(tags::Hairpin, CRelativeDynamicChunkData::Crescendo, {0, 7, 0}, {0, 8, 0}); // It ends outside the passage.

    CheckInTurn({{"copy",
                  [&] {
                      // The spanner that cannot be copied is offered as well; leaving it out is up
                      // to CopyToStaff.
                      for (const auto& spanner : Staff(0).GetSpanners())
                          spanner->CopyToStaff(edit, Staff(1), pasted);
                  },
                  [&] {
                      std::vector<std::string> copies;
                      for (const auto& spanner : Staff(1).GetSpanners())
                          copies.push_back(Describe(*spanner, BarsLater * MeasureWidth + offset));
                      // The order is compared too, so copies must be added in the order of the
                      // originals.
                      EXPECT_EQ(copies, originals);
                  }}});
}

void SpannersTest::WriteAllKinds()
{
    // Chords and beams come first, since spanners are anchored to them or placed around them. Each
    // of these four bars has one beam on the upper staff, and the count of handles relies on that.
    for (int bar : {0, 1, 2, 3}) {
        Chord({0, bar, 0}, Half, {1 + bar, 3 + bar, 5 + bar});
        Beamed({0, bar, 8}, 2, Eighth, {7, 5, 6, 4}, Down);
        Chord({1, bar, 0}, Half, {0, 4});
        Chord({1, bar, 8}, Half, {8}, Down);
    }
    // Two whole chords fit into one bar because a tremolo joins them below. On the lower staff the
    // pair of halves counts as one half, and the rest fills the remainder.
    Chord({0, 4, 0}, Whole, {1});
    Chord({0, 4, 8}, Whole, {5});
    Chord({1, 4, 0}, Half, {1});
    Chord({1, 4, 4}, Half, {3});
    Rest({1, 4, 9}, Half);
    Chord({0, 5, 0}, Half, {-1});
    Chord({0, 5, 10}, Half, {9}, Down);
    Chord({1, 5, 2}, Whole, {0, 2, 4, 7});

    InsertDynamic(edit, Measure(0, 0), 5, PositionOf({0, 0, 0})).SetPitchWithUndo(edit, HeightAt(-7));
    Create(tags::Hairpin, CHairpinChunkData::Crescendo, {0, 0, 8}, {0, 1, 14}).ChangeBasePitch(edit, HeightAt(-7));
    Create(tags::Hairpin, CHairpinChunkData::Diminuendo, {0, 2, 8}, {0, 3, 8}).ChangeBasePitch(edit, HeightAt(-7));
    Create(tags::Crescendo, CHairpinChunkData::Crescendo, {0, 4, 0}, {0, 5, 0}).ChangeBasePitch(edit, HeightAt(-12));
    Create(tags::OctaveLine, CAll8ChunkData::OctaveUp, {0, 2, 0}, {0, 3, 14}).ChangeBasePitch(edit, HeightAt(17));
    Create(tags::OctaveLine, CAll8ChunkData::OctaveDown, {1, 4, 0}, {1, 5, 2}).ChangeBasePitch(edit, HeightAt(-6));
    Create(tags::Accelerando, CAccelerandoChunkData::Ritenuto, {0, 4, 8}, {0, 5, 10});
    Create(tags::PedalLine, CLongPedalChunkData::Ramp, {1, 2, 8}, {1, 3, 8});
    static_cast<CLongPedalChunkData&>(Create(tags::PedalLine, CLongPedalChunkData::Bracket, {1, 0, 0}, {1, 2, 0}))
        .InsertStepWithUndo(edit, Before({1, 1, 0}));
    for (int staff : {0, 1}) {
        CLongTremoloChunkData::CreateWithUndo(edit, Stem({staff, 4, 0}), Stem({staff, 4, staff == 0 ? 8 : 4}))
            ->ChangeProperty(edit, CLongTremoloChunkData::Strokes, 3);
    }
    Note({0, 5, 0}).AddGlissando(edit);
    // The upper arpeggio is inserted first and then connected downwards to the new one on the
    // lower staff, the direction that ConnectWithUndo accepts.
    InsertArpeggio(edit, Event({0, 1, 0}), CArpeggioChunk::Plain)
        ->ConnectWithUndo(edit, *InsertArpeggio(edit, Event({1, 1, 0}), CArpeggioChunk::Plain));
    InsertArpeggio(edit, Event({1, 5, 2}), CArpeggioChunk::WithArrow);
    InsertExpression(edit, Measure(0, 1), PositionOf({0, 1, 8})).SetNameWithUndo(edit, "dolce");
    CGuitarChunkData chord;
    chord.SetChordName(4 | CGuitarChunkData::Sharp, 0, "m", "7", "");
    chord.firstFret = 2;
    chord.SetBarre(0, 1);
    chord.SetBarreEnd(0, 5);
    chord.SetStringFret(1, 3, CGuitarChunkData::Finger);
    CGuitarChordChunk::Insert(edit, Measure(0, 0), PositionOf({0, 0, 8}), chord);
}

// The music is pasted along with its spanners here, so the new anchors come from the paste itself
// and not from pairs written by hand.
TEST_F(SpannersTest, APassageWithAllKindsIsPastedAsItIsButMoved)
{
    constexpr int Bars = 8;
    constexpr int BarsLater = 9;
    constexpr int32_t Offset = MeasureWidth / 4;
    // The copy begins in bar 9 and fills eight bars, and the shift carries its end into a ninth,
    // so bars up to index 17 are needed.
    while (Manager().GetSystemCount() <= Bars + BarsLater)
        Manager().InsertSystemWithUndo(edit, Manager().GetSystemCount(), false);
    WriteAllKinds();
    Create(tags::PedalLine, CLongPedalChunkData::Bracket, {0, 5, 0}, {0, 7, 15});
    CTempoRubatoChunk::Insert(edit, Measure(0, 6), PositionOf({0, 6, 14}), -95);
    // The shift of MeasureWidth / 4 is a quarter note, or two eighths: 0 and 5 land on 2 and 7,
    // while 6 and 7 become 8 and 9 and belong to the next bar.
    for (const int eighth : {0, 5, 6, 7}) { // The last two go over the barline.
        for (const RecordTag tag : {tags::ControlEvent, tags::ChannelPressure, tags::KeyPressure})
            CMidiChunk::Insert(edit, Measure(0, 7), tag, {eighth * QuarterNote / 2, 1, 0, 11, 60 + eighth, {}});
    }

    const auto list = [](CStaff& staff, int firstBar, int32_t offset) {
        const int64_t origin = int64_t{firstBar} * MeasureWidth + offset;
        // A multiset ignores the order in which the elements are kept but still counts equal ones,
        // so a doubled or a missing copy shows.
        std::multiset<std::string> lines;
        for (const auto& spanner : staff.GetSpanners()) {
            // Beams are left out of the comparison. The bar is checked because the lower staff has
            // spanners of its own in its first bars, which are no copies.
            if (spanner->tag != tags::Beam && spanner->GetFirstPiece()->GetMeasure()->GetIndex() >= firstBar)
                lines.insert(Describe(*spanner, origin));
        }
        // One bar more than the passage is read, since the shift moves the last events over the
        // barline.
        for (int bar = firstBar; bar <= firstBar + Bars; ++bar) {
            for (const auto& chunk : staff.GetMeasure(bar)->GetChunks()) {
                if (const std::string values = Describe(*chunk); !values.empty())
                    lines.insert(values + " at " + std::to_string(PlaceOnStaff(*chunk) - origin));
            }
        }
        return lines;
    };
    const auto originals = list(Staff(0), 0, 0);
    // Makes sure that the lists are not empty or incomplete on both sides, which would otherwise
    // compare as equal. A new element on the upper staff in WriteAllKinds changes these numbers.
    ASSERT_EQ(originals.size(), 8U + 15U) << "spanners; an arpeggio, a chord symbol, a rubato and twelve events";

    CheckInTurn({{"paste",
                  [&] {
                      PasteContext context;
                      context.options.structureCopy = true; // Rubato goes only with whole staves.
                      // The bars are pasted first and the spanners after them with the same
                      // context, through which the spanners can find the new measures and notes.
                      for (int bar = 0; bar < Bars; ++bar)
                          Measure(0, bar).PasteInto(edit, Measure(1, BarsLater + bar), Offset, context);
                      Staff(0).PasteSpannersInto(edit, Staff(1), context);
                  },
                  [&] { EXPECT_EQ(list(Staff(1), BarsLater, Offset), originals); }}});
}

TEST_F(SpannersTest, LookAsTheyAreEngraved)
{
    WriteAllKinds();
    const QImage page = PagePrinter(score, 150).Render(0);
    // The stored picture shows the upper 6/11 of the page, so the resolution and this fraction
    // must stay as they are for the two to match.
    EXPECT_TRUE(MatchesStoredPicture(page.copy(0, 0, page.width(), page.height() * 6 / 11), "lines-and-dynamics"));
}

TEST_F(SpannersTest, EachHandleFollowsTheMouse)
{
    WriteAllKinds();
    // Lays the part out anew and collects its handles. Pointers from an earlier layout are not
    // used after a new one; a handle is found again by its key.
    const auto layOut = [&] {
        Part().Paginate(false);
        std::vector<PaintItem*> handles;
        for (const SystemLine* system : Part().CollectLines()) {
            for (const auto& line : system->GetStaffLines()) {
                line->BuildHandles();
                for (PaintItem* handle : line->GetHandles()) {
                    const CChunk& chunk = handle->GetChunk();
                    // Keeps the handles of spanner pieces, beams included, of pedal steps and of
                    // arpeggios. Those of other elements are passed over.
                    if (dynamic_cast<const CLongChunk*>(&chunk) != nullptr || chunk.tag == tags::PedalStep ||
                        chunk.tag == tags::Arpeggio)
                        handles.push_back(handle);
                }
            }
        }
        return handles;
    };

    const Bytes start = Store();
    const size_t count = layOut().size();
    ASSERT_GE(count, 24U) << "two for each of the eight lines and four beams";
    for (size_t index = 0; index < count; ++index) {
        // The index is stable because each round ends with the score as it was at the start, so
        // the same layout gives the same order.
        PaintItem& handle = *layOut()[index];
        const HandleKey key = handle.GetKey();
        // The goal is off by 300 sideways or one step upwards only in the directions in which the
        // handle may move; in the other it must stay where it is.
        const CPoint goal(handle.x + ((handle.value & PaintItem::Horizontally) != 0 ? 300 : 0),
                          handle.y + ((handle.value & PaintItem::Vertically) != 0 ? HeightOfStep : 0));
        SCOPED_TRACE(testing::Message() << "tag " << std::hex << handle.GetChunk().tag << ", kind " << key.kind);
        {
            // The braces end this level before the layout and the undo below, so that the whole
            // drag counts as one edit and a single Undo takes it back.
            const EditLevel level(edit, undo::Properties);
            // The x of a handle counts from the left edge of its staff line, which is added here
            // to get the place of the mouse.
            handle.DragTo(handle.GetStaffLine().GetRect().left + goal.x, goal.y, edit);
        }

        const std::vector<PaintItem*> handles = layOut();
        ASSERT_EQ(handles.size(), count);
        const auto moved =
            std::find_if(handles.begin(), handles.end(), [&](auto* one) { return one->GetKey() == key; });
        ASSERT_NE(moved, handles.end());
        // Sideways the handle may miss by 2 through conversion and rounding; its height must be
        // met exactly.
        EXPECT_NEAR((*moved)->x, goal.x, 2);
        EXPECT_EQ((*moved)->y, goal.y);
        history.Undo();
        // Stops at once if the stored bytes differ, because the following rounds start from this
        // state and would fail for a reason that is not theirs.
        ASSERT_TRUE(Store() == start);
    }
}

} // namespace

} // namespace vx
