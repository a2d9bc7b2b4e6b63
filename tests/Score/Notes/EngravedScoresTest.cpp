// Small scores that are written through the model: they keep their bytes and their looks through saving and loading.

#include "Score/Chunks/Notes/StemArticulations.h"
#include "Score/Chunks/Signs/TempoMarkChunk.h"
#include "Score/Chunks/Spanners/BeamChunkData.h"
#include "Score/Chunks/Spanners/SlurChunkData.h"
#include "Score/Chunks/Spanners/TrillChunkData.h"
#include "Score/Chunks/Spanners/TupletChunkData.h"
#include "Score/Drawing/PagePrinter.h"
#include "Score/Notes/ChordFixture.h"
#include "Score/ScoreFiles.h"
#include "StoredPicture.h"

#include <utility>

using namespace vx;
using namespace vx::duration;

namespace {

constexpr uint8_t Sharp = CNoteChunk::Sharp;
constexpr uint8_t Flat = CNoteChunk::Flat;
constexpr uint8_t Natural = CNoteChunk::Natural;

// Gives one picture per page in page order, so comparing two results with == checks the number of
// pages as well as their pixels.
std::vector<QImage> RenderPages(CScore& score)
{
    PagePrinter printer(score, 150);
    std::vector<QImage> pages;
    for (int page = 0; page < printer.GetPageCount(); ++page)
        pages.push_back(printer.Render(page));
    return pages;
}

class EngravedScoresTest : public ChordFixture
{
protected:
    /// The first load gives new ids; from then on nothing may change, not by laying out either.
    void ExpectStableThroughFiles(const char* pictureName, size_t pageCount)
    {
        const std::vector<QImage> pages = RenderPages(score);
        ASSERT_EQ(pages.size(), pageCount);
        // Only the upper half of the first page is held against the stored picture. The rest of
        // the pages is compared with what the loaded scores draw.
        EXPECT_TRUE(MatchesStoredPicture(pages[0].copy(0, 0, pages[0].width(), pages[0].height() / 2), pictureName));

        const LoadedScore first = LoadScore(Store());
        ASSERT_EQ(first.result, ScoreLoadResult::Loaded);
        const FileBytes secondFile = SaveScore(first);
        const LoadedScore second = LoadScore(secondFile);
        EXPECT_TRUE(SaveScore(second) == secondFile);
        // The pages are drawn first and the score is saved after that, so a layout that wrote into
        // the model would show up in the bytes.
        for (const LoadedScore* loaded : {&first, &second}) {
            EXPECT_TRUE(RenderPages(loaded->document->GetScore()) == pages);
            EXPECT_TRUE(SaveScore(*loaded) == secondFile);
        }
        if (qEnvironmentVariableIsSet("KEEP_SCORES")) // to open them in the program
            WriteBytes(QString::fromUtf8(pictureName) + QStringLiteral(".enf"), secondFile);
    }

    void WriteChords()
    {
        for (const int staff : {0, 1}) {
            SetKey(staff, 0, 2);
            SetKey(staff, 3, -3);
        }
        Bar(3).SetTimeSignatureWithUndo(edit, 3, 4);

        // Seconds, dots and accidentals
        Chord({0, 0, 3}, Quarter, {{0, Flat}, {1, Natural}, {2, Sharp}, {5, Sharp}}).ChangeDots(edit, 1, false);
        Chord({0, 0, 9}, Eighth, {{7, Flat}, 8, {12, CNoteChunk::DoubleSharp}}, Down);
        Chord({0, 0, 14}, Half, {-4, -3, {2, Natural | CNoteChunk::InParentheses}});
        Chord({1, 0, 3}, Whole, {-2, 2, 3});

        // Four voices, two voices on one head, and two a second apart
        Chord({0, 1, 0}, Quarter, {9});
        // A further chord at the same place adds a stem to the same event and does not replace the
        // first, so these four calls give four voices.
        Chord({0, 1, 0}, Quarter, {-1}, Down);
        Chord({0, 1, 0}, Half, {{6, Sharp}});
        Chord({0, 1, 0}, Half, {2}, Down);
        Chord({0, 1, 6}, Quarter, {5});
        Chord({0, 1, 6}, Quarter, {5}, Down);
        Chord({0, 1, 10}, Quarter, {4});
        Chord({0, 1, 10}, Eighth, {3}, Down);
        Chord({0, 1, 14}, Quarter, {7});
        Rest({0, 1, 14}, Quarter).SetRestPositionWithUndo(edit, NotePositionAt(0));
        Chord({1, 1, 0}, Whole, {5});
        Chord({1, 1, 0}, Whole, {4});

        // Across the staves: a beam, a chord, and a chord that has left its staff
        Beamed({1, 2, 0}, 2, Sixteenth, {2, 6, 9, 11});
        // Of the beamed notes at places 0, 2, 4 and 6, the last two move to the upper staff but
        // stay in the beam that starts on the lower one.
        Note({1, 2, 4}).SetPositionWithUndo(edit, NotePositionAt(OnStaffAbove - 2));
        Note({1, 2, 6}).SetPositionWithUndo(edit, NotePositionAt(OnStaffAbove + 2));
        Stem({1, 2, 0}).GetBeam()->SetStartPitchWithUndo(edit, HeightAt(17));
        Stem({1, 2, 0}).GetBeam()->SetEndPitchWithUndo(edit, HeightAt(19));
        Chord({1, 2, 9}, Quarter, {4, {OnStaffAbove - 2, Sharp}});
        Chord({1, 2, 11}, Quarter, {8}, Down);
        Chord({1, 2, 15}, Quarter, {{OnStaffAbove + 1, Flat}, {OnStaffAbove + 3, Flat}}, Down);

        // Every rest, every flag, and grace notes
        for (int32_t code = Breve; code <= HundredTwentyEighth; ++code) {
            // Three values share a bar, five places apart. For code - Breve = 4 the rest goes to
            // bar 3 + 4 / 3 = 4 and place 4 % 3 * 5 + 1 = 6, and the chord follows two places
            // later on the other staff.
            const At at = {1, 3 + (code - Breve) / 3, (code - Breve) % 3 * 5 + 1};
            Rest(at, code).ChangeDots(edit, code % 2, false);
            Chord({0, at.bar, at.place + 2}, code, {code % 2 == 0 ? 7 : 1}, code % 2 == 0 ? Down : Up);
        }
        // Place 1 is still free on this staff, because the loop puts its chords at places 3, 8 and
        // 13. The grace chord thus stands just before the first chord of bar 4.
        Event({0, 4, 1}).SetGraceWithUndo(edit, CVerticalEventChunk::Acciaccatura);
        Chord({0, 4, 1}, Eighth, {{10, Sharp}});
    }

    // Covers first and last as well as what lies between, since it opens before the one and closes
    // after the other. A height that the caller sets afterwards replaces the one from
    // PlaceBracket.
    CTupletChunkData& Tuplet(At first, At last, int actual, int normal)
    {
        CTupletChunkData& tuplet = CreateTuplet(edit, Before(first), After(last));
        tuplet.SetTupletRatioWithText(edit, actual, normal);
        tuplet.PlaceBracket(edit);
        return tuplet;
    }

    void WriteMarks()
    {
        // A tuplet in a tuplet, under a metronome mark
        AddChunk<CTempoMarkChunk>(Measure(0, 0), 0).SetPitchWithUndo(edit, HeightAt(24));
        // The three eighths count as one quarter, that quarter and the two written ones count as a
        // half, and with the plain half the bar holds a whole note. The places only keep the
        // events in order: read as sixteenths, a half at 13 would run past 16.
        Chord({0, 0, 0}, Quarter, {2});
        Beamed({0, 0, 3}, 2, Eighth, {1, 2, 3});
        Chord({0, 0, 10}, Quarter, {4});
        Chord({0, 0, 13}, Half, {3});
        Tuplet({0, 0, 3}, {0, 0, 7}, 3, 2);
        Tuplet({0, 0, 0}, {0, 0, 10}, 3, 2).SetTupletParamWithUndo(edit, CTupletChunkData::StartHeight, HeightAt(19));

        // A trill over a barline, and a slur and a tie over the end of the line
        Chord({0, 1, 0}, Half, {5}, Down);
        Chord({0, 1, 8}, Half, {6}, Down);
        Chord({0, 2, 0}, Half, {6}, Down);
        Note({0, 1, 8}).TieToNextWithUndo(edit, false);
        // CreateWithUndo returns the base type. The tag Trill is what makes the cast in the next
        // statement valid, so the two have to be changed together.
        auto* trill = CLongChunkData::CreateWithUndo(edit, tags::Trill, 0, Before({0, 1, 8}), After({0, 2, 0}));
        static_cast<CTrillChunkData*>(trill)->ChangeTrillAccidental(edit, Flat);
        Chord({0, 2, 8}, Half, {7}, Down);
        Chord({0, 3, 0}, Half, {6}, Down);
        Chord({0, 3, 8}, Half, {7}, Down);
        CreateSlur(edit, Before({0, 2, 8}), After({0, 3, 8})).PlaceSlur(edit, false);
        Beamed({1, 0, 0}, 2, Eighth, {0, 2, 4, 7});
        CreateSlur(edit, Before({1, 0, 0}), After({1, 0, 6})).PlaceSlur(edit, true);
        Chord({1, 2, 8}, Half, {1, 5});
        Chord({1, 3, 0}, Half, {1, 5});
        Stem({1, 2, 8}).TieAllNotes(edit, false);

        // All articulations, above and below
        for (int kind = int(ArticulationKind::Staccato); kind <= int(ArticulationKind::InvertedMordent); ++kind) {
            for (const bool above : {true, false}) {
                // Eight kinds share a bar, two places apart: kind 10 goes to bar 4 + 9 / 8 = 5 and
                // place 9 % 8 * 2 = 2. The stems point away from the marks, so each mark is on the
                // side of the head.
                const At at = {above ? 0 : 1, 4 + (kind - 1) / 8, (kind - 1) % 8 * 2};
                Chord(at, Quarter, {above ? 5 : 3}, above ? Down : Up)
                    .ApplyArticulationCommand(edit, ArticulationKind(kind), above);
            }
        }
        Chord({0, 5, 14}, Quarter, {5}, Down).SetFermataWithUndo(edit, -1);
        Rest({1, 5, 14}, Quarter).SetFermataWithUndo(edit, 1);

        // Each row has the syllables of two verses for one event, each with the sign that follows
        // it: a hyphen inside a word, an underscore where the syllable is held, a space after a
        // word. Bar 2, place 0 has no row, because its note is tied to the one before.
        const struct
        {
            At at;
            const char* first;
            char firstSeparator;
            const char* second;
            char secondSeparator;
        } sung[] = {
            {{0, 0, 0}, "Früh", '-', "Sing", ' '}, {{0, 0, 3}, "ling", '_', "a", '-'},
            {{0, 0, 7}, "_", ' ', "gain", ' '},    {{0, 1, 0}, "kommt", ' ', "to", '-'},
            {{0, 1, 8}, "her", '-', "mor", '-'},   {{0, 2, 8}, "bei", '_', "row", '-'},
            {{0, 3, 0}, "_", ' ', "land", ' '},
        };
        for (const auto& column : sung) {
            Event(column.at).SetLyricTextWithUndo(edit, 0, column.first, column.firstSeparator);
            Event(column.at).SetLyricTextWithUndo(edit, 1, column.second, column.secondSeparator);
        }
    }
};

} // namespace

TEST_F(EngravedScoresTest, ChordsKeepTheirBytesAndTheirLooks)
{
    WriteChords();
    CMeasure& flute = *AddPart({CClefChunk::Treble}).GetSystemManager().GetSystem(0)->GetMeasure(0);
    InsertNote(edit, *GetOrInsertStem(edit, InsertVerticalEvent(edit, flute, 2000), 0, Whole), NotePositionAt(14));
    ExpectStableThroughFiles("chords", 2);
}

TEST_F(EngravedScoresTest, NoDotIsHiddenByAFlagARestOrAnotherVoice)
{
    // Adds up how far each pixel is from white: white counts 0 and black 255. The page lines are
    // refreshed first, so that the picture takes in the latest edit.
    const auto inkOnPage = [&] {
        score.RefreshPageLines();
        const QImage page = RenderPages(score)[0].convertToFormat(QImage::Format_Grayscale8);
        double ink = 0;
        for (int y = 0; y < page.height(); ++y) {
            // QImage pads its rows to a multiple of four bytes, so each row is fetched by itself
            // and read only up to the width.
            const uchar* row = page.constScanLine(y);
            for (int x = 0; x < page.width(); ++x)
                ink += 255 - row[x];
        }
        return ink;
    };
    const auto inkOfDot = [&](CDurationChunk& chunk) {
        const double before = inkOnPage();
        chunk.ChangeDots(edit, 1, false);
        return inkOnPage() - before;
    };
    // A dot that stands in the clear is the measure for the others. It has to be above zero, since
    // the loop below divides by it.
    const double wholeDot = inkOfDot(Chord({0, 0, 4}, Quarter, {3}));
    ASSERT_GT(wholeDot, 0);

    CStemChunk& upper = Chord({0, 1, 4}, Whole, {5});
    CStemChunk& lower = Chord({0, 1, 4}, Whole, {4});
    const std::pair<const char*, CDurationChunk*> cases[] = {
        {"under flags", &Chord({0, 0, 10}, HundredTwentyEighth, {2})},
        {"short rest", &Rest({1, 0, 4}, HundredTwentyEighth)},
        {"left of two voices", &upper},
        {"right of two voices", &lower},
    };
    // A dot half covered by a flag would add only about half the ink, a ratio near 0.5. Dots from
    // earlier rounds stay on the page but cancel out, as each round takes its own difference.
    for (const auto& [name, chunk] : cases)
        EXPECT_NEAR(inkOfDot(*chunk) / wholeDot, 1, 0.05) << name;
}

TEST_F(EngravedScoresTest, MarksKeepTheirBytesAndTheirLooks)
{
    WriteMarks();
    ExpectStableThroughFiles("marks-on-notes", 1);
}

TEST_F(EngravedScoresTest, EachMarkIsDeletedAndComesBack)
{
    WriteMarks();
    const std::vector<QImage> pages = RenderPages(score);
    // The edits find their element by index when they run and hold no pointer to it. The indexes
    // stay right only if each deletion is taken back before the next one runs.
    std::vector<EditCase> deletions;
    for (const int staff : {0, 1}) {
        for (size_t i = 0; i < Staff(staff).GetSpanners().size(); ++i)
            deletions.push_back({"spanner", [=] { Staff(staff).GetSpanners()[i]->DeleteWithUndo(edit); }});
        // A system is a single bar here, not a line of the page, so the number of systems is the
        // limit for bar.
        for (int bar = 0; bar < Manager().GetSystemCount(); ++bar) {
            for (size_t i = 0; i < Measure(staff, bar).GetChunks().size(); ++i) {
                if (Measure(staff, bar).GetChunks()[i]->tag != tags::Clef)
                    deletions.push_back({"element", [=] { Measure(staff, bar).GetChunks()[i]->DeleteWithUndo(edit); }});
            }
        }
    }
    CheckEach(deletions);
    // The pages are invalidated so that the comparison rests on a new layout of the restored
    // score.
    Part().InvalidatePages();
    EXPECT_TRUE(RenderPages(score) == pages);
}
