/*
 * Reads pages of music, stored or drawn on the spot, and compares the notes, beams, marks and
 * doubts that come out with what is printed there. Stored pages go through Read and their truth
 * through Expected, while drawn ones are built from staves, strokes and ovals and handed to
 * AfterReading. Tests of the finished music build a RecognizedScore instead. Tests of single
 * passes finish their drawing first, then give its runs, staff table and networks to a CLocMgrSet
 * and call SetUpStaffGeometry before the pass. In the expected texts a note is its step from the
 * middle line and its value: with staff lines from 200 to 280, a quarter at 210 reads 3/4.
 */
#include "Framework/Dialogs/ProgressInterface.h"
#include "Framework/GuiTest.h"
#include "Framework/IO/PropertiesOwner.h"
#include "PageRun.h"
#include "Recognition/PageNetworks.h"
#include "Recognition/RecognizedScore.h"
#include "Recognition/notes/DotDetection.h"
#include "Recognition/notes/NoteheadTests.h"
#include "Recognition/notes/StemAttachments.h"
#include "Recognition/notes/StemLocalisation.h"
#include "Recognition/notes/StemPasses.h"
#include "Score/Chunks/Notes/NoteChunk.h"
#include "Score/Chunks/Notes/StemChunk.h"
#include "Score/Chunks/Notes/VerticalEventChunk.h"
#include "Score/Chunks/Spanners/BeamChunkData.h"
#include "Score/Measure.h"
#include "Score/ProgramSettings.h"
#include "Score/ShortScore.h"
#include "Score/Staff.h"

#include <QScopeGuard>

#include <cmath>
#include <fstream>
#include <iterator>
#include <map>
#include <numeric>
#include <random>
#include <set>
#include <sstream>

namespace vx {
namespace {

using testing::UnorderedElementsAre;

/// What a function makes of the recogniser after its last pass.
template <class Look>
auto AfterReading(ToolkitImage page, Look look)
{
    // The result exists before the run, so its type needs a default constructor. This empty value
    // is what the caller gets if the callback is not reached.
    std::invoke_result_t<Look, const CPageRecognizer&> result{};
    // Each call overwrites the result of the one before, so the state after the last pass is what
    // remains. The look has to copy what it needs into its result, as it is given the recogniser
    // only for the length of the call.
    RunPage(std::move(page),
            [&](const char*, const CPageRecognizer& recognizer, const ToolkitImage&) { result = look(recognizer); });
    return result;
}

PageReading Read(const std::string& name) { return AfterReading(TestPage(name), PageReading::Of); }
PageReading Expected(const std::string& name)
{
    // What follows the first dot of a name tells variants of one page apart, and they share one
    // truth: notes-piano.turn-specks and notes-piano.coarse are both compared with notes-piano. A
    // name without a dot is kept whole, because find then returns npos.
    return PageReading::Expected(TEST_DATA "/pages/" + name.substr(0, name.find('.')));
}
// The factor 100.0 makes this a floating-point division. With nothing expected and nothing right
// the result is not a number, which fails any comparison with a limit, so a page without a single
// dot cannot pass the test for dots.
double PercentRight(const Tally& tally) { return 100.0 * tally.right / tally.expected; }

// Switches a setting on for as long as the returned guard lives. The caller has to keep the guard
// in a variable, since a discarded one would switch the setting off again before the page is read.
auto WithSetting(uint32_t id)
{
    ProgramSettings().SetBool(id, true);
    // The guard sets false and not the former value, so it fits settings that are off outside
    // these tests.
    return qScopeGuard([id] { ProgramSettings().SetBool(id, false); });
}

using NotePages = GuiTest;

// Gives one stored page to each run of the test below. The thresholds are shares, so that worn and
// coarse variants of a page can be held to the same limits as a good one.
class NotePage : public testing::TestWithParam<const char*>
{};

TEST_P(NotePage, HasItsNotesWithTheirLengthsAccidentalsAndDots)
{
    const PageScore score = PageScore::Of(Expected(GetParam()), Read(GetParam()));
    // The shares below mean little on a small page. With more than 100 notes, one misread note
    // costs less than one percent.
    ASSERT_GT(score.notes.expected, 100);
    EXPECT_GE(PercentRight(score.notes), 97);
    // Missing notes lower the share above, but notes that are not on the page do not, so they get
    // a limit of their own. The division rounds down: 101 expected notes allow 3 invented ones,
    // and 150 allow 4.
    EXPECT_LE(score.notes.invented, score.notes.expected * 3 / 100);
    EXPECT_GE(PercentRight(score.values), 97);
    EXPECT_GE(PercentRight(score.accidentals), 90);
    EXPECT_GE(PercentRight(score.dots), 90);
    EXPECT_GE(PercentRight(score.rests), 85);
}

INSTANTIATE_TEST_SUITE_P(Pages, NotePage,
                         testing::Values("notes-piano.turn-specks", "notes-piano.coarse", "notes-piano.fine",
                                         "notes-voices", "notes-ledger.waves-fat"));

TEST_F(NotePages, RestsMayHaveFourAndFiveFlags)
{
    EXPECT_EQ(Read("rests-shortest").NotesText(), Expected("rests-shortest").NotesText());
}

TEST_F(NotePages, WholeNotesOnLedgerLinesAreNoLettersBetweenHyphens)
{
    EXPECT_EQ(Read("notes-whole").NotesText(), Expected("notes-whole").NotesText());
}

TEST_F(NotePages, WholeNotesThatTwoVoicesShareStandSideBySide)
{
    EXPECT_EQ(Read("whole-unisons").NotesText(), Expected("whole-unisons").NotesText());
}

/// The notes of each staff as in the lists NAME.onsets: the steps from the middle line, and the time in whole notes.
std::vector<std::multiset<std::string>> OnsetsOf(const CSystemManager& score)
{
    std::vector<std::multiset<std::string>> onsets;
    for (const auto& staff : score.GetStaves()) {
        onsets.emplace_back();
        for (const CMeasure* measure : staff->GetMeasures())
            for (const CVerticalEventChunk* event : measure->CollectVerticalEvents())
                for (const CStemChunk* stem : event->CollectStems())
                    for (const auto& note : stem->GetNotes()) {
                        // Each measure counts as one whole note, whatever its time signature, and
                        // the lists have to be written by the same rule. An event at half of the
                        // second measure is therefore at 3/2.
                        const int time = measure->GetIndex() * WholeNote + event->GetTime();
                        // The common divisor reduces the fraction. For 3/2 it is half a whole
                        // note, which gives 3 above and 2 below the line. For time 0 it is
                        // WholeNote itself, so the text is a plain 0 without a denominator.
                        const int whole = std::gcd(time, WholeNote);
                        // Position 4 of a staff line table is not assumed here: NotePositionAt(4)
                        // is subtracted, so that the steps count from the middle line, upwards
                        // positive.
                        onsets.back().insert(std::to_string(note->GetPosition() - NotePositionAt(4)) + "@" +
                                             std::to_string(time / whole) +
                                             (whole == WholeNote ? "" : "/" + std::to_string(WholeNote / whole)));
                    }
    }
    return onsets;
}

// Reads one staff from each line of the list, as words parted by blanks. An empty line is a staff
// without notes and still gets its entry, because the staves are matched by their index. A file
// that cannot be opened gives no staves, which the comparison of the counts then shows.
std::vector<std::multiset<std::string>> ExpectedOnsets(const std::string& page)
{
    std::vector<std::multiset<std::string>> onsets;
    std::ifstream file(TEST_DATA "/pages/" + page + ".onsets");
    for (std::string line; std::getline(file, line);) {
        std::istringstream words(line);
        onsets.emplace_back(std::istream_iterator<std::string>(words), std::istream_iterator<std::string>());
    }
    return onsets;
}

// The parameter comes from WithParamInterface and not from TestWithParam, because GuiTest is the
// fixture here and TestWithParam would bring in a second testing::Test.
class TimedPage : public GuiTest, public testing::WithParamInterface<const char*>
{};

TEST_P(TimedPage, HasItsNotesAtTheirTimesInTheScore)
{
    const std::string name = GetParam();
    const auto expected = ExpectedOnsets(name.substr(0, name.find('.')));
    const auto found = OnsetsOf(RecognizedScore({{{"", {TestPageFile(name)}}}}).Part());
    // The loop below indexes both lists with the same number, so a different count of staves has
    // to end the test here.
    ASSERT_EQ(found.size(), expected.size());
    size_t printed = 0, right = 0;
    for (size_t staff = 0; staff < expected.size(); ++staff) {
        std::vector<std::string> common;
        // Multisets are sorted, as set_intersection requires, and they keep duplicates: two equal
        // notes in the list are right twice only if the score has two of them as well. A note at a
        // wrong time or step is simply missing from the intersection.
        std::set_intersection(expected[staff].begin(), expected[staff].end(), found[staff].begin(), found[staff].end(),
                              std::back_inserter(common));
        printed += expected[staff].size(), right += common.size();
    }
    // The staves are summed before the comparison, so a short staff with one error does not fail
    // the page by itself. Multiplying instead of dividing keeps this in whole numbers.
    EXPECT_GE(100 * right, 97 * printed) << right << " of " << printed;
}

INSTANTIATE_TEST_SUITE_P(Pages, TimedPage,
                         testing::Values("piano.turn-fat-edge", "hymn.turn-waves-fat", "quartet.turn-thin-specks",
                                         "notes-piano"));

/// The beams in the score of a page: for each stem, the number of its lines and which way it points.
std::vector<std::string> BeamsOf(const std::string& name)
{
    // The score has to stay in a variable while its staves are walked, since the loops follow
    // pointers into it.
    const RecognizedScore recognized({{{"Piano", {TestPageFile(name)}}}});
    std::vector<std::string> beams;
    for (const auto& staff : recognized.Part().GetStaves())
        for (const auto& spanner : staff->GetSpanners())
            if (const auto* beam = dynamic_cast<const CBeamChunkData*>(spanner.get())) {
                beams.emplace_back();
                // A quarter has no line, and the codes of shorter values follow it one by one, so
                // the difference is the number of beams: 1 for an eighth, 2 for a sixteenth. A
                // positive stored length is a stem that points up. Two sixteenths with the first
                // stem up and the second down give 2^2v.
                for (const auto* stem : beam->GetStems())
                    beams.back() += std::to_string(stem->GetDurationCode() - duration::Quarter) +
                                    (static_cast<const CStemChunk*>(stem)->GetStoredLength() > 0 ? "^" : "v");
            }
    return beams;
}

TEST_F(NotePages, BeamsAndChordsBetweenTwoStavesAreReadWithoutAMistake)
{
    EXPECT_EQ(Read("notes-across").NotesText(), Expected("notes-across").NotesText());
    // There is one text for each beam. The order of the beams in the score does not matter, but
    // the order of the stems within a beam does: 2^2v2^2v and 2^2^2v2v are different beams.
    EXPECT_THAT(BeamsOf("notes-across"),
                UnorderedElementsAre("2^2^2v2v", "2^2v2^2v", "1^1v", "3^3^3^3^3v3v3v3v", "2^2v2v2v", "1^1^1v1v",
                                     "2^2v2^2v", "1^1v", "3^3v3^3v3^3v3^3v"));
}

TEST_F(NotePages, ChordsThatTwoStavesShareHaveTheirHeadsOnTheNearerOne)
{
    EXPECT_EQ(Read("hands-joined").NotesText(), Expected("hands-joined").NotesText());
}

TEST_F(NotePages, BeamsTellWhichHandHasTheNotesBetweenTheStaves)
{
    EXPECT_EQ(Read("hands-close").NotesText(), Expected("hands-close").NotesText());
}

TEST_F(NotePages, BeamsOfFourLinesJoinAllTheirStems)
{
    EXPECT_EQ(Read("notes-fast").NotesText(), Expected("notes-fast").NotesText());
    EXPECT_THAT(BeamsOf("notes-fast"), UnorderedElementsAre("4v4v4v4v", "4^4^4^4^", "3v3v3v3v", "4^4v4^4v", "3^3v",
                                                            "4^4^4v4v", "4^4v4^4v", "4v4v4^4^", "3^3v", "3v3^3v3^"));
}

TEST_F(NotePages, TheLegsOfDownBowsAreNoStems)
{
    const PageReading found = Read("down-bows"), expected = Expected("down-bows");
    EXPECT_EQ(found.NotesText(), expected.NotesText());
    EXPECT_EQ(found.SymbolsText(), expected.SymbolsText()); // also where the stem reaches up to them
}

/// As printed about 1800: thin circles, whose stems are at their right even when they hang down.
TEST_F(NotePages, RoundHalfNotesOfOldPrintAreRead)
{
    const std::vector<std::pair<int, int>> heads = {{200, 210}, {320, 240}, {440, 220}, {680, 210},
                                                    {800, 220}, {920, 240}, {1040, 210}}; // their middles
    // Draws the first heads of the list and reads the page. Both calls below use the same drawing,
    // so they differ in nothing but the number of notes.
    const auto read = [&](size_t count) {
        DrawnPage page(1300, 500);
        page.Staff(100, 1200, 200);
        for (const int x : {100, 560, 1197})
            page.Fill({x, 200, x + 3, 280});
        // A step of 0.01 moves the pen by 0.14 pixels at most on a radius of 14, and the pen is 3
        // pixels wide, so the ring has no gaps.
        for (size_t i = 0; i < count; ++i) {
            const auto [x, y] = heads[i];
            for (double angle = 0; angle < 6.28; angle += 0.01)
                page.Fill({CPoint(x + int(14 * std::cos(angle)), y + int(11 * std::sin(angle))), CSize(3, 3)});
            // Heads below 230 get a stem upwards and the others one downwards, in both cases at
            // the right side. A downward stem at the right is what sets these heads apart from
            // modern ones, which have it at the left.
            page.Fill({x + 14, y > 230 ? y - 70 : y, x + 17, y > 230 ? y : y + 70});
        }
        return AfterReading(std::move(page.bitmap), PageReading::Of).NotesText();
    };
    EXPECT_EQ(read(heads.size()), "3/2 0/2 2/2 3/2 2/2 0/2 3/2\n");
    // A single such head has to be read as well, so the reading must not depend on finding many of
    // its kind on the page.
    EXPECT_EQ(read(1), "3/2\n");
}

/// Fills an oval, or empties it, row by row.
template <class Draw>
void DrawOval(CPoint middle, int width, int height, Draw draw)
{
    for (int row = -height; row <= height; ++row) {
        // The conversion to double matters: in whole numbers the quotient would be 0 for all rows
        // but the outermost, and the oval would be a box. The middle row is 2 * width + 1 pixels
        // wide and the first and last row 1 pixel. A height of 0 would divide by zero.
        const int half = int(width * std::sqrt(1 - double(row * row) / (height * height)));
        draw(CRect(middle.x - half, middle.y + row, middle.x + half + 1, middle.y + row + 1));
    }
}

/// From the same time: whole notes are thinnest at their sides, and half notes with a tremolo are as round.
TEST_F(NotePages, LargeRingsAreWholeNotesUnlessTheyHaveAStem)
{
    DrawnPage page(1300, 500);
    int x = 200;
    for (const int y : {210, 220, 240, 250, 230, 270}) {
        DrawOval({x, y}, 17, 15, [&](const CRect& row) { page.Fill(row); });
        // The hole leaves 2 pixels of ink at the sides and 7 above and below, so these rings are
        // thinnest at the sides.
        DrawOval({x, y}, 15, 8, [&](const CRect& row) { page.Erase(row); });
        // The rings at 220 and 230 get a stem and a slanting stroke across it. They are the 2/2
        // and the 1/2 among the expected notes, and the other rings stay whole.
        if (y == 220 || y == 230) {
            page.Fill({x + 14, y, x + 17, y + 60});
            for (int column = -10; column < 12; ++column)
                page.Fill({CPoint(x + 17 + column, y + 40 - column / 2), CSize(1, 12)});
        }
        x += 180;
    }
    // The staff comes after the rings, because emptying their holes would otherwise take pieces
    // out of its lines.
    page.Staff(100, 1200, 200);
    for (const int barline : {100, 290, 470, 650, 830, 1010, 1197})
        page.Fill({barline, 200, barline + 3, 280});
    EXPECT_EQ(AfterReading(std::move(page.bitmap), PageReading::Of).NotesText(), "3/1 2/2 0/1 -1/1 1/2 -3/1\n");
}

TEST_F(NotePages, WholeNotesMayBeTwiceAsWideAsASpace)
{
    DrawnPage page(1300, 500);
    int x = 200;
    for (const int y : {210, 220, 240, 250, 230, 270}) {
        // The outer oval is 39 pixels wide on a staff with spaces of 20. The hole again leaves 2
        // pixels at the sides, but the rings are larger than in the test before and have no stems
        // beside them.
        DrawOval({x, y}, 19, 16, [&](const CRect& row) { page.Fill(row); });
        DrawOval({x, y}, 17, 10, [&](const CRect& row) { page.Erase(row); });
        x += 180;
    }
    page.Staff(100, 1200, 200);
    for (const int barline : {100, 290, 470, 650, 830, 1010, 1197})
        page.Fill({barline, 200, barline + 3, 280});
    EXPECT_EQ(AfterReading(std::move(page.bitmap), PageReading::Of).NotesText(), "3/1 2/1 0/1 -1/1 1/1 -3/1\n");
}

/// One bar on a staff whose middle line is at 240.
DrawnPage DrawEmptyBar(int right = 1000)
{
    // There are 100 pixels of white to the right of the staff, as there are to its left. The
    // barlines lie within the ends of the staff, so a test that moves the right end moves the last
    // barline with it.
    DrawnPage page(right + 100, 500);
    page.Staff(100, right, 200);
    page.Fill({100, 200, 103, 280});
    page.Fill({right - 3, 200, right, 280});
    return page;
}

TEST_F(NotePages, HeadsThatBrokenPrintPartsFromTheirStemsAreRead)
{
    DrawnPage page = DrawEmptyBar();
    // The gap lies between a stem and the middle of its head. At 16, the upward stem ends at 234
    // and its head is at 250, while the downward stem starts at 236 and its head is at 220. The
    // factor 10 puts the notes at 200, 280 and 360, and their partners 400 further right.
    for (const int gap : {0, 8, 16}) {
        const int x = 200 + 10 * gap;
        page.Head({x, 250});
        page.Fill({x + 11, 180, x + 14, 250 - gap});
        page.Head({x + 400, 220});
        page.Fill({x + 386, 220 + gap, x + 389, 290});
    }
    page.Head({520, 230}); // a chord with a gap in its stem
    page.Head({520, 270});
    // The stem ends at 244, past the upper head at 230 but short of the lower one at 270. Both
    // have to be read as quarters of one chord, -3 and 1.
    page.Fill({531, 160, 534, 244});
    EXPECT_EQ(AfterReading(std::move(page.bitmap), PageReading::Of).NotesText(),
              "-1/4 -1/4 -1/4 -3/4 1/4 2/4 2/4 2/4\n");
}

/// Old engravers put either head of a second on the other side of the stem, and ledger lines too far out.
TEST_F(NotePages, SecondsAreReadWhicheverHeadIsDisplaced)
{
    DrawnPage page = DrawEmptyBar();
    for (const int x : {200, 400}) {
        // Here three heads are at the right of the stem and the one at 220 is at the left. It
        // forms seconds with neither side in the modern order, yet the chord has to come out as
        // -1, 1, 2 and 5.
        for (const int y : {190, 230, 250})
            page.Head({x + 14, y});
        page.Head({x - 11, 220});
        page.Fill({x, 190, x + 3, 330});
    }
    for (const int x : {600, 800}) {
        // The first ledger line belongs at 180 but is drawn at 168. Measured from the middle line,
        // the head on it would be at (240 - 168) / 10 = 7.2, but as it sits on the first ledger
        // line it is 6. The head above it, at 155, is then 7 and not 8 or 9.
        page.Fill({x - 30, 167, x + 32, 169});
        page.Head({x - 11, 168});
        page.Head({x - 11, 200});
        page.Head({x + 14, 155});
        page.Fill({x, 100, x + 3, 200});
    }
    EXPECT_EQ(AfterReading(std::move(page.bitmap), PageReading::Of).NotesText(),
              "-1/4 1/4 2/4 5/4 -1/4 1/4 2/4 5/4 4/4 6/4 7/4 4/4 6/4 7/4\n");
}

/// Old punches were not always set on their lines. Within the staff the next line is too far away to be meant.
TEST_F(NotePages, AChordThatWasSetTooLowKeepsItsHeadOnTheLowestLine)
{
    DrawnPage page = DrawEmptyBar();
    for (const int x : {200, 400, 600}) {
        // The lower head is at (240 - 286) / 10 = -4.6, nearer to the space below the staff than
        // to its lowest line. The upper one is 4 pixels below the middle line and shows that the
        // chord is set too low, so -4 and 0 are expected.
        for (const int y : {244, 286})
            page.Head({x, y});
        page.Fill({x + 11, 180, x + 14, 287});
    }
    // The counterpart to the chords: a single head at 290 is truly below the line and has to stay
    // at -5. Drawing any low head up to the line would break this.
    page.Head({800, 290});
    page.Fill({811, 220, 814, 290});
    EXPECT_EQ(AfterReading(std::move(page.bitmap), PageReading::Of).NotesText(), "-4/4 0/4 -4/4 0/4 -4/4 0/4 -5/4\n");
}

/// Heavy print fills a half note but for a slit, and those a third apart run together.
TEST_F(NotePages, HalfNotesThatTouchInAChordAreReadByTheirLikeness)
{
    DrawnPage page = DrawEmptyBar();
    for (const int x : {200, 400, 600, 800}) {
        for (const int y : {200, 220, 250})
            for (int row = -10; row <= 10; ++row) { // so high that they touch
                // The point in 108. makes the division a floating one, without which each row
                // would be 26 pixels wide. At row 10 half the width is 3. Subtracting a third of
                // the row leans the head to the right, as printed half notes do.
                const int half = int(13 * std::sqrt(1 - row * row / 108.)), middle = x - row / 3;
                page.Fill({middle - half, y + row, middle + half, y + row + 1});
            }
        // The slits are cut after the three heads are filled. They rise to the right up to 11
        // pixels above the middle of their head, where the next head would have closed them again.
        for (const int y : {200, 220, 250})
            for (int column = -9; column <= 10; ++column)
                page.Erase({CPoint(x + column, y - 6 - column / 2), CSize(1, 4)});
        page.Fill({x - 14, 200, x - 11, 320});
    }
    // Drawn a second time, because the slits have also cut the lines of the first staff.
    page.Staff(100, 1000, 200);
    EXPECT_EQ(AfterReading(std::move(page.bitmap), PageReading::Of).NotesText(),
              "-1/2 2/2 4/2 -1/2 2/2 4/2 -1/2 2/2 4/2 -1/2 2/2 4/2\n");
}

/// Where the user is told to look on a page with six equal chords, after one of them has been changed.
template <class Change>
std::vector<CRect> DoubtsAbout(const std::vector<int>& heads, Change change)
{
    DrawnPage page(1300, 500);
    // There are two chords in each of three bars. The changes made by the tests strike the third
    // chord, at 580, so five equal ones remain to compare it with.
    for (const int x : {200, 320, 580, 700, 960, 1080}) {
        for (const int y : heads)
            page.Head({x, y});
        // The stem runs from 180 to 270 whatever heads are asked for. Heads that stop short of 270
        // therefore leave a piece of stem below them, which one of the tests relies on.
        page.Fill({x + 11, 180, x + 14, 270});
    }
    // The change comes before the staff, so whatever it erases from a chord leaves the staff lines
    // whole.
    change(page);
    page.Staff(100, 1200, 200);
    for (const int barline : {100, 470, 840, 1197})
        page.Fill({barline, 200, barline + 3, 280});
    return AfterReading(std::move(page.bitmap), [](const CPageRecognizer& recognizer) {
        const CLocMgrUnread& unread = recognizer.Symbols().unread;
        std::vector<CRect> doubts;
        // The rectangles are copied out, as the list belongs to the recogniser.
        for (int i = 0; i < unread.GetCount(); ++i)
            doubts.push_back(unread.GetAt(i).rect);
        return doubts;
    });
}

TEST_F(NotePages, UnreadInkIsDoubtfulThatIsLikeANote)
{
    const struct
    {
        // The ink is drawn as an oval that fills this rectangle. The first chords have their heads
        // at 270, so the rectangles around 600 lie close to the chord at 580 without belonging to
        // it.
        CRect ink;
        bool isLikeNote;
        const char* what;
    } cases[] = {
        {{600, 205, 620, 220}, true, "a head between the lines"},
        {{600, 184, 615, 200}, true, "a narrow head on the upper one"},
        {{600, 300, 616, 345}, true, "a note with its flag below them"},
        {{600, 130, 616, 175}, true, "a note with its flag above them"},
        {{600, 300, 630, 330}, false, "as wide as the letter of a dynamic"},
        {{600, 370, 616, 415}, false, "too far from the staff"},
        {{590, 206, 650, 214}, false, "as flat as a tie"},
        {{556, 282, 576, 299}, true, "a head that nearly touches that of a chord"},
        {{590, 300, 615, 318}, true, "a head on a ledger line"},
        {{1220, 203, 1240, 222}, false, "behind the last barline, as a signature is"},
    };
    for (const auto& test : cases) {
        const std::vector<CRect> doubts = DoubtsAbout({270}, [&](DrawnPage& page) {
            // The staff of the page ends at 1200. Ink beyond that gets a further piece of staff
            // under it, so that it stands behind the last barline and still on a staff.
            if (test.ink.right > 1200)
                page.Staff(1200, 1270, 200);
            DrawOval(test.ink.Center(), test.ink.Width() / 2, test.ink.Height() / 2,
                     [&](const CRect& row) { page.Fill(row); });
        });
        // One doubt for ink like a note and none for the rest. As the count is exact, it also
        // shows that the six chords themselves raise no doubts.
        EXPECT_EQ(doubts.size(), test.isLikeNote ? 1 : 0) << test.what;
    }
}

TEST(CheckedChords, AHeadThatWasTakenHalfASpaceTooLowIsMovedUnlessItMeetsTheNextOne)
{
    for (const bool hasNext : {false, true}) {
        DrawnPage page(600, 400);
        StaffTable table;
        table.staves = {page.Staff(50, 550, 100)};
        const CRect stroke(211, 60, 214, 130);
        // The staff lines are at 100 to 180, so the middle line is at 140 and this head is one
        // step above it. The note given to the stem further down has the box from 130 to 150 and
        // the middle position, which is half a space too low.
        page.Head({200, 130});
        page.Fill(stroke);
        CLocMgrSet set(page.Runs(), table);
        PageNetworks engine(page);
        // The set needs its networks and the geometry of its staves before it can check chords, so
        // both are in place before the stem is added.
        set.engine = &engine;
        set.SetUpStaffGeometry();
        CLocStem stem = CLocStem::At(stroke);
        stem.AddNote(CLocNote::In({{187, 130, 213, 150}, false, MiddlePosition}, true));
        if (hasNext)
            stem.AddNote(CLocNote::In({{187, 110, 213, 130}, false, MiddlePosition + 2}, true));
        // The bounds of the stem depend on its notes, so they are brought up to date once the last
        // note has been added.
        stem.UpdateBoundRect();
        set.StaffData(0).stems = {stem};

        CheckChords(set);

        // Alone, the head moves up to the step where its ink is. With a neighbour two steps above,
        // it keeps its wrong step, because the move would bring it against that head, and the
        // chord is put on the list of doubts instead.
        EXPECT_EQ(set.StaffData(0).stems[0].notes[0].position, MiddlePosition + (hasNext ? 0 : 1));
        EXPECT_EQ(set.unread.GetCount(), hasNext ? 1 : 0);
    }
}

/// It takes back one of two flats.
TEST_F(NotePages, ANaturalBeforeAFlatIsNoUnreadSign)
{
    DrawnPage page = DrawEmptyBar();
    for (const int x : {300, 500, 700}) {
        // Three equal notes stand on the top line, and the signs are drawn before the second one.
        page.Head({x, 200});
        page.Fill({x - 14, 200, x - 11, 290});
    }
    for (const CRect& part : {CRect(440, 165, 443, 212), CRect(451, 185, 454, 232), CRect(440, 185, 454, 195),
                              CRect(440, 202, 454, 212), CRect(462, 165, 465, 213)})
        page.Fill(part);
    // The bowl of the flat is an oval emptied by a smaller one to its left and slightly above,
    // which leaves more ink at the right and at the bottom.
    DrawOval({469, 200}, 8, 12, [&](const CRect& row) { page.Fill(row); });
    DrawOval({468, 199}, 4, 8, [&](const CRect& row) { page.Erase(row); });
    // Emptying the bowl cut the top line, and this restores it.
    page.Staff(100, 1000, 200);
    const auto [flats, doubts] = AfterReading(std::move(page.bitmap), [](const CPageRecognizer& recognizer) {
        const CLocMgrSet& symbols = recognizer.Symbols();
        int flats = 0;
        for (int staff = 0; staff < symbols.StaffCount(); ++staff)
            for (const CLocStem& stem : symbols.StaffData(staff).stems)
                for (const CLocNote& note : stem.notes)
                    flats += note.accidental == AccidentalCode::Flat;
        return std::pair(flats, symbols.unread.GetCount());
    });
    // The single flat must be attached to its note. A doubt would mean that the natural beside it
    // was left over as ink without a meaning.
    EXPECT_EQ(flats, 1);
    EXPECT_EQ(doubts, 0);
}

/// With its stem erased, one stroke falls into halves that are as thick as a head.
TEST_F(NotePages, TheStrokesOfTremolosAreExplained)
{
    DrawnPage page = DrawEmptyBar();
    for (const int x : {300, 500, 700}) {
        page.Head({x, 270});
        page.Fill({x + 11, 180, x + 14, 270});
        // The strokes are 23 pixels wide and 9 thick, and rise one pixel for every two columns.
        // They are centred on the stem, so about the same amount stands out on either side.
        for (const int y : {205, 222})
            for (int column = -11; column <= 11; ++column)
                page.Fill({CPoint(x + 12 + column, y - column / 2), CSize(1, 9)});
    }
    const auto [tremolos, unexplained] = AfterReading(std::move(page.bitmap), [](const CPageRecognizer& recognizer) {
        std::pair<int, int> counts;
        const CLocMgrSet& symbols = recognizer.Symbols();
        for (int staff = 0; staff < symbols.StaffCount(); ++staff)
            for (const CLocStem& stem : symbols.StaffData(staff).stems)
                if (CRect half = stem.tremoloRect; stem.tremoloStrokes > 0 && !stem.stemless) {
                    // Cuts the box of the strokes at the stem and asks about its left half alone,
                    // since that half is what a search for leftover ink would meet. Stemless notes
                    // are passed over, as they have no stem to cut at.
                    half.right = stem.stemRect.left;
                    ++counts.first, counts.second += !symbols.IsExplained(half);
                }
        return counts;
    });
    // Without this count the next check would also pass on a page where no tremolo was found.
    EXPECT_EQ(tremolos, 3);
    EXPECT_EQ(unexplained, 0);
}

TEST_F(NotePages, AChordIsDoubtfulThatMayLackAHeadOrHasOneAtTheFreeEndOfItsStem)
{
    // Matches a list with exactly one doubt, and that one must contain the point. A second doubt
    // elsewhere on the page fails it too.
    const auto isAt = [](CPoint middle) {
        return testing::ElementsAre(testing::Truly([=](const CRect& doubt) { return doubt.Contains(middle); }));
    };
    const std::vector<int> triad = {230, 250, 270};
    // The undamaged page comes first: its triads must raise no doubt, otherwise the cases below
    // would prove nothing about the damage.
    EXPECT_THAT(DoubtsAbout(triad, [](DrawnPage&) {}), testing::IsEmpty());
    EXPECT_THAT(DoubtsAbout(triad,
                            [](DrawnPage& page) {
                                page.Erase({566, 241, 576, 260});
                            }),
                isAt({580, 250}))
        << "its left side is worn";
    EXPECT_THAT(DoubtsAbout(triad,
                            [](DrawnPage& page) {
                                page.Erase({577, 241, 583, 260});
                            }),
                isAt({580, 250}))
        << "it has a crack";
    // The head at 190 covers the upper end of the stem, which starts at 180. The doubt has to
    // contain 230, halfway between this head and the one at 270, so it spans the chord and not
    // just one head.
    EXPECT_THAT(DoubtsAbout({270},
                            [](DrawnPage& page) {
                                page.Head({580, 190});
                            }),
                isAt({580, 230}))
        << "something like a head hides the end of the stem";
    // The heads are at 230 but the stems run on to 270. All six chords are alike here, and each
    // must still be in doubt, so being in the majority is no excuse.
    EXPECT_THAT(DoubtsAbout({230}, [](DrawnPage&) {}), testing::SizeIs(6)) << "the stems go on to lost heads";
    EXPECT_THAT(DoubtsAbout({270},
                            [](DrawnPage& page) {
                                // Takes out the whole head and puts a slanting bar of 24 by 12
                                // pixels in its place, which has about the size of a head but not
                                // its outline.
                                page.Erase({560, 255, 591, 290});
                                for (int column = 0; column < 24; ++column)
                                    page.Fill({CPoint(591 - column, 254 + (column - 12) / 3), CSize(1, 12)});
                            }),
                isAt({580, 260}))
        << "only its shape is like that of a head";
}

TEST_F(NotePages, NicksInFilledHeadsDoNotMakeHalfNotesOfThem)
{
    DrawnPage page = DrawEmptyBar();
    for (const int x : {200, 320, 440, 560, 680, 800}) {
        page.Head({x, 240});
        page.Fill({x + 11, 180, x + 14, 240});
        // The nick is 5 by 5 pixels and its top moves with x from 236 at the first head to 239 at
        // the last, so the holes do not all sit at the same height.
        page.Erase({CPoint(x - 1, 235 + x / 200), CSize(5, 5)});
    }
    // Joins the stems of the last two notes, at 691 and 811, and makes eighths of them. They show
    // that a nicked head keeps its filled value under a beam too.
    page.Fill({691, 180, 814, 192});
    EXPECT_EQ(AfterReading(std::move(page.bitmap), PageReading::Of).NotesText(), "0/4 0/4 0/4 0/4 0/8 0/8\n");
}

/// Ink has nearly closed the hole of a small half note, and its ledger line goes through what is left.
TEST(Noteheads, AreHollowWhereBothHalvesOfTheirHoleShow)
{
    // One more pixel is the whole difference between a flaw in a filled head and what remains of a
    // hole.
    for (const int width : {3, 4}) { // of the nicks in a filled head, and of the halves of a hole
        DrawnPage page(80, 60);
        DrawOval({40, 30}, 9, 6, [&](const CRect& row) { page.Fill(row); });
        page.Fill({26, 29, 54, 32});
        // The openings lie to the right above the ledger line and to the left below it, as the two
        // ends of a slanting hole do. Rows 29 to 31 are the line, and one row of ink is left
        // between it and each opening.
        page.Erase({41, 27, 41 + width, 28});
        page.Erase({39 - width, 33, 39, 34});
        EXPECT_EQ(HasHalvedHole({31, 24, 50, 37}, page.Runs()), width == 4);
    }
}

TEST_F(NotePages, TwoDotsMayTouch)
{
    DrawnPage page = DrawEmptyBar();
    for (const int x : {200, 440, 680}) {
        page.Head({x, 230});
        page.Fill({x - 14, 230, x - 11, 300});
        // The dots reach from x + 20 to x + 28 and from x + 30 to x + 38, so a single white column
        // parts them. The bar of three rows drawn below bridges it and makes one piece of ink.
        for (const int dot : {x + 24, x + 34})
            DrawOval({dot, 230}, 4, 4, [&](const CRect& row) { page.Fill(row); });
        page.Fill({x + 24, 229, x + 34, 232});
    }
    EXPECT_EQ(AfterReading(std::move(page.bitmap), PageReading::Of).NotesText(), "1/4.. 1/4.. 1/4..\n");
}

TEST_F(NotePages, NotesAreReadOfWhoseStemsWornPrintHasLeftDashes)
{
    DrawnPage page = DrawEmptyBar();
    // Draws 7 pixels of every 19, which leaves more than half of the stem white. The last dash may
    // run up to 6 pixels past the bottom, since just its start is checked against it.
    const auto drawDashes = [&](int x, int top, int bottom) {
        for (int y = top; y < bottom; y += 19)
            page.Fill({x, y, x + 2, y + 7});
    };
    for (const int x : {200, 300}) {
        page.Head({x, 270});
        drawDashes(x + 11, 195, 260);
        page.Head({x + 200, 220});
        drawDashes(x + 187, 232, 290);
    }
    // The dashes of these three start at 222, 241, 260 and 279, so the last one runs into the beam
    // at 280. That beam is what makes eighths of them.
    for (const int x : {600, 700, 800}) {
        page.Head({x, 210});
        drawDashes(x - 13, 222, 280);
    }
    page.Fill({587, 280, 789, 292});
    EXPECT_EQ(AfterReading(std::move(page.bitmap), PageReading::Of).NotesText(), "-3/4 -3/4 2/4 2/4 3/8 3/8 3/8\n");
}

TEST_F(NotePages, AHeadIsANoteThoughNothingIsLeftOfItsStem)
{
    DrawnPage page(1100, 500);
    page.Staff(100, 1000, 200);
    page.Fill({100, 200, 103, 280});
    page.Fill({997, 200, 1000, 280});
    // Filled heads with neither stem nor beam, which are to be taken as quarters.
    for (const int x : {200, 300})
        page.Head({x, 270});
    // The head at 500 has no stem, and it is an eighth just because the beam between the stems of
    // its neighbours passes over its place.
    for (const int x : {400, 500, 600}) // under one beam, in the middle without a stem
        page.Head({x, 210});
    page.Fill({387, 212, 390, 290});
    page.Fill({587, 212, 590, 290});
    page.Fill({387, 280, 590, 292});
    page.Head({750, 250}); // a half note, with its slanting hole
    // The hole is 8 pixels wide and moves one pixel to the left with each row down. It is what
    // tells this stemless head from the quarters: it has to be read as a half and not as a quarter
    // or a whole note.
    for (int row = -5; row <= 5; ++row)
        page.Erase({746 - row, 250 + row, 754 - row, 251 + row});
    page.Fill({880, 220, 904, 231}); // a whole rest
    EXPECT_EQ(AfterReading(std::move(page.bitmap), PageReading::Of).NotesText(), "-3/4 -3/4 3/8 3/8 3/8 -1/2 r/1\n");
}

TEST_F(NotePages, ABeamEndsAtAStemThoughAGapPartsThem)
{
    DrawnPage page(1100, 500);
    page.Staff(100, 1000, 200);
    page.Fill({100, 200, 103, 280});
    page.Fill({997, 200, 1000, 280});
    for (const int x : {200, 300, 400, 500})
        page.Head({x, 210});
    for (const int x : {187, 287, 387})
        page.Fill({x, 212, x + 3, 300});
    // The last stem ends at 276 and the beam starts at 290, so 14 white pixels part them. The
    // other three stems run into the beam. The last note must be an eighth all the same.
    page.Fill({487, 212, 490, 276});
    page.Fill({187, 290, 490, 302});
    EXPECT_EQ(AfterReading(std::move(page.bitmap), PageReading::Of).NotesText(), "3/8 3/8 3/8 3/8\n");
}

TEST_F(NotePages, TheStrokesOfATremoloAreNeitherSmallNotesNorRests)
{
    DrawnPage page(1300, 500);
    page.Staff(100, 1200, 200);
    for (const int barline : {100, 700, 1197})
        page.Fill({barline, 200, barline + 3, 280});
    for (const int x : {200, 320, 440, 560, 800, 1000}) {
        page.Head({x, 210});
        page.Fill({x - 14, 210, x - 11, 282});
        // The second tremolo is 8 pixels lower, so that its lower stroke comes close to the end of
        // the stem at 282, where it could pass for a head or a flag.
        const int lowest = x < 900 ? 260 : 268;
        // The condition on x leaves the four notes of the first bar without strokes. They give the
        // page plain notes with the same heads and stems.
        for (int column = -12; column < 12 && x > 700; ++column)
            for (const int stroke : {lowest - 18, lowest})
                page.Fill({CPoint(x - 12 + column, stroke - column / 3), CSize(1, 9)});
    }
    EXPECT_EQ(AfterReading(std::move(page.bitmap), PageReading::Of).NotesText(), "3/4 3/4 3/4 3/4 3/4 3/4\n");
}

TEST_F(NotePages, NotesAreReadWhoseStemsHardlyShowUnderTheirBeam)
{
    DrawnPage page = DrawEmptyBar(1200);
    // The beam ends at 192 and the middle of the inner heads is at 210, so hardly any stem is to
    // be seen between them. The outer notes, at 250, show theirs in full.
    page.Fill({311, 180, 524, 192});
    int x = 300;
    for (const int y : {250, 210, 210, 250}) {
        page.Head({x, y});
        page.Fill({x + 11, 180, x + 14, y});
        // Widens the stem towards the head by one column at a time, each starting 3 pixels lower.
        // This happens at the inner heads alone, where y is 210.
        for (int column = 1; column <= 3 && y == 210; ++column) // the ink has filled the corner
            page.Fill({x + 11 - column, 192 + 3 * column, x + 11, y});
        x += 70;
    }
    EXPECT_EQ(AfterReading(std::move(page.bitmap), PageReading::Of).NotesText(), "-1/8 3/8 3/8 -1/8\n");
}

TEST_F(NotePages, AStemAmongRaggedLedgerLinesIsNoArpeggio)
{
    DrawnPage page(900, 600);
    page.Staff(100, 800, 300);
    page.Fill({100, 300, 103, 380});
    page.Fill({797, 300, 800, 380});
    page.Fill({388, 370, 542, 380});
    for (const int x : {400, 475, 550}) {
        // The staff starts at 300, so its middle line is at 340 and these heads are at (340 - 190)
        // / 10 = 15. Five ledger lines, at 200 to 280, lead up to them.
        page.Head({x + 2, 190});
        page.Fill({x - 12, 190, x - 8, 380});
        for (int line = 200; line < 300; line += 20) {
            page.Fill({x - 20, line - 2, x + 26, line + 2});
            // At the middle stem, a row of extra ink above and below each ledger line makes the
            // edges wavy from top to bottom, as an arpeggio sign is. Its neighbours have clean
            // crossings to compare it with.
            if (x == 475) {
                page.Fill({x - 13, line - 3, x + 1, line - 2});
                page.Fill({x - 15, line + 2, x - 8, line + 3});
            }
        }
    }
    EXPECT_EQ(AfterReading(std::move(page.bitmap), PageReading::Of).NotesText(), "15/8 15/8 15/8\n");
}

TEST_F(NotePages, ASecondWithANaturalBeforeItsChordIsNoBeam)
{
    DrawnPage page = DrawEmptyBar(1200);
    for (const int x : {400, 700, 1000}) {
        // The steps are 6, 5, 3 and 1. The head at 190 is set 25 pixels to the left, because it is
        // a second below the one at 180, and so it comes close to the sign before the chord.
        for (const CPoint head : {CPoint(x, 180), CPoint(x - 25, 190), CPoint(x, 210), CPoint(x, 230)})
            page.Head(head);
        page.Fill({x - 14, 180, x - 11, 300});
        page.Fill({x + 10, 179, x + 20, 181});
    }
    page.Fill({358, 186, 361, 244}); // the natural
    page.Fill({368, 216, 371, 264});
    // The two bars of the natural rise slightly and lie around 231, which gives the sign to the
    // head at 230. Hence the n stands at step 1 and not at the head at 190, which the sign
    // touches.
    for (int column = 0; column < 13; ++column)
        for (const int bar : {222, 240})
            page.Fill({CPoint(358 + column, bar - column / 4), CSize(1, 6)});
    EXPECT_EQ(AfterReading(std::move(page.bitmap), PageReading::Of).NotesText(),
              "1/4n 3/4 5/4 6/4 1/4 3/4 5/4 6/4 1/4 3/4 5/4 6/4\n");
}

TEST_F(NotePages, ALedgerLineBetweenANaturalAndTheStrokeOfAFingerIsNoBeam)
{
    DrawnPage page = DrawEmptyBar(1200);
    page.Fill({386, 310, 691, 322});
    for (const int x : {400, 500, 600, 700}) {
        page.Head({x, 170});
        page.Fill({x - 14, 172, x - 9, 322});
        // The ledger line of the head at 500 runs from 480 to 520. It starts where the right
        // stroke of the natural ends and passes below the stroke of the digit, so it has an
        // upright at both places, much as a beam has.
        page.Fill({x - 20, 178, x + 20, 183});
    }
    page.Fill({464, 140, 469, 187}); // the natural
    page.Fill({475, 154, 480, 204});
    page.Fill({464, 154, 480, 164});
    page.Fill({464, 176, 480, 186});
    page.Fill({502, 131, 507, 153}); // the upright stroke of a 4
    EXPECT_EQ(AfterReading(std::move(page.bitmap), PageReading::Of).NotesText(), "7/8 7/8n 7/8 7/8\n");
}

TEST_F(NotePages, AHeadThatTouchesTheSharpBehindItIsNoBeam)
{
    DrawnPage page = DrawEmptyBar(1200);
    for (const int x : {300, 800}) {
        page.Head({x, 240});
        page.Fill({x - 14, 240, x - 11, 310});
        page.Head({x + 65, 220});
        page.Fill({x + 51, 220, x + 54, 290});
        page.Fill({x + 20, 196, x + 24, 252}); // the sharp
        page.Fill({x + 33, 192, x + 37, 248});
        // The bars start at x + 12, where the right side of the first head is, so head and sharp
        // are one piece of ink between two stems. The sharp still belongs to the second head, 65
        // pixels on.
        for (int column = 0; column < 30; ++column)
            for (const int bar : {215, 235})
                page.Fill({CPoint(x + 12 + column, bar - column / 4), CSize(1, 8)});
    }
    EXPECT_EQ(AfterReading(std::move(page.bitmap), PageReading::Of).NotesText(), "0/4 2/4# 0/4 2/4#\n");
}

TEST_F(NotePages, TheStemOfASecondThatIsAsHighAsTheStaffIsNoBarline)
{
    DrawnPage page(1300, 500);
    page.Staff(100, 1200, 200);
    for (const int barline : {100, 640, 1197})
        page.Fill({barline, 200, barline + 3, 280});
    // These stems have the width and the height of the barlines exactly, 3 pixels from 200 to 280.
    // Just the heads on either side tell them apart.
    for (const int x : {220, 340, 460, 580}) { // E and F, up from the bottom line
        page.Head({x - 12, 280});
        page.Head({x + 14, 270});
        page.Fill({x, 200, x + 3, 280});
    }
    for (const int x : {720, 840, 960, 1080}) { // E and F, down from the top line
        page.Head({x - 12, 210});
        page.Head({x + 14, 200});
        page.Fill({x, 200, x + 3, 280});
    }
    EXPECT_EQ(AfterReading(std::move(page.bitmap), PageReading::Of).NotesText(),
              "-4/4 -3/4 -4/4 -3/4 -4/4 -3/4 -4/4 -3/4 3/4 4/4 3/4 4/4 3/4 4/4 3/4 4/4\n");
}

TEST_F(NotePages, TwoBeamsThatRunTogetherAreNoRestOfSeveralBars)
{
    DrawnPage page(900, 600);
    page.Staff(100, 800, 300);
    // Draws the lines again with a thickness of 5 pixels, so that they merge with what crosses
    // them.
    for (int line = 300; line <= 380; line += 20)
        page.Fill({100, line - 3, 800, line + 2}); // fat print
    for (const int x : {100, 796})
        page.Fill({x, 298, x + 5, 382});
    for (int i = 0; i < 4; ++i) {
        const CPoint head(261 + 43 * i, 270 + 6 * i);
        page.Head(head);
        // The heads drop by 6 pixels and the stem ends by 7 from note to note, so that the stems
        // end within the band drawn below.
        page.Fill({head.x - 13, head.y, head.x - 8, 328 + 7 * i});
    }
    // One slanting band, 134 pixels long and 27 thick, takes the place of two beams. It lies
    // across the middle of the staff and is as long and thick as the bar of such a rest could be,
    // but it falls by 18 pixels.
    for (int column = 0; column < 134; ++column)
        page.Fill({CPoint(248 + column, 314 + (column - 2) * 18 / 128), CSize(1, 27)});
    const int rests = AfterReading(std::move(page.bitmap), [](const CPageRecognizer& recognizer) {
        return recognizer.Symbols().multiMeasureRests.GetCount();
    });
    EXPECT_EQ(rests, 0);
}

TEST_F(NotePages, ARestOfSeveralBarsWithoutAReadableNumberIsInDoubt)
{
    DrawnPage page = DrawEmptyBar(800);
    // The bar is centred on the middle line at 240, and the strokes at its ends reach 20 pixels to
    // either side. No number is drawn above it.
    page.Fill({300, 232, 600, 248});
    for (const int x : {300, 597})
        page.Fill({x, 220, x + 3, 260});
    const auto [rests, doubts] = AfterReading(std::move(page.bitmap), [](const CPageRecognizer& recognizer) {
        const CLocMgrSet& symbols = recognizer.Symbols();
        return std::pair(symbols.multiMeasureRests.GetCount(), symbols.unread.GetCount());
    });
    // The rest is kept although its length is unknown, and the single doubt tells the user where
    // to look.
    EXPECT_EQ(rests, 1);
    EXPECT_EQ(doubts, 1);
}

TEST_F(NotePages, ASpeckAmongItsDashesDoesNotEndAnOctaveLine)
{
    const auto sumOfWidths = [](ToolkitImage page) {
        return AfterReading(std::move(page), [](const CPageRecognizer& recognizer) {
            const auto& lines = recognizer.Symbols().octaveLines;
            int sum = 0;
            for (int i = 0; i < lines.GetCount(); ++i)
                sum += lines.GetAt(i).rect.Width();
            return sum;
        });
    };
    ToolkitImage page = TestPage("octaves");
    // The value false sets ink here, and true in the next test clears it.
    SetImageBits(page, 724, 92, 4, 2, false); // behind the first dash
    // The sum of the widths shrinks when a line is cut short or broken at the speck, which a count
    // of the lines could miss.
    EXPECT_EQ(sumOfWidths(std::move(page)), sumOfWidths(TestPage("octaves")));
}

TEST_F(NotePages, TwoSpecksBehindAnEightAreNoOctaveLine)
{
    const auto countLines = [](ToolkitImage page) {
        return AfterReading(std::move(page), [](const CPageRecognizer& recognizer) {
            return recognizer.Symbols().octaveLines.GetCount();
        });
    };
    const int whole = countLines(TestPage("octaves"));
    ToolkitImage page = TestPage("octaves");
    // Clears the dashes behind the first 8 and then puts two specks where they were. The 8 itself
    // stays, so it has to be judged by what follows it.
    SetImageBits(page, 708, 85, 900, 25, true); // what stands behind the first 8
    for (const int x : {735, 748})
        SetImageBits(page, x, 95, 4, 4, false);
    // The count is compared with that of the untouched page, so the test needs no fixed number.
    // Exactly the damaged line may be missing.
    EXPECT_EQ(countLines(std::move(page)), whole - 1);
}

TEST_F(NotePages, AccidentalsThatWerePunchedTooHighOrTooLowAreRead)
{
    DrawnPage page = DrawEmptyBar(1200);
    // Draws a sharp around the height y: two uprights, the right one 3 pixels higher, and two
    // slanting bars 9 pixels above and below. It takes 23 columns from left on.
    const auto sharp = [&](int left, int y) {
        page.Fill({left + 6, y - 26, left + 9, y + 29});
        page.Fill({left + 14, y - 29, left + 17, y + 26});
        for (int column = 0; column < 23; ++column)
            for (const int bar : {y - 9, y + 9})
                page.Fill({CPoint(left + column, bar - column / 4), CSize(1, 7)});
    };
    page.Head({250, 320}); // where a key might stand, but for its height
    page.Fill({261, 250, 264, 320});
    for (const int ledgerLine : {300, 320})
        page.Fill({230, ledgerLine - 1, 270, ledgerLine + 1});
    // The head at 320 is at step -8 and its sharp is 10 pixels lower, so it is off by a whole
    // step.
    sharp(205, 330);
    int x = 400;
    // An offset of 10 is a full step, so by its height alone the sharp would belong to the
    // neighbouring step. It has to go to the one head there is.
    for (const int offset : {0, -8, 8, -10, 10}) {
        page.Head({x, 240});
        page.Fill({x - 14, 240, x - 11, 310});
        sharp(x - 45, 240 + offset);
        x += 150;
    }
    EXPECT_EQ(AfterReading(std::move(page.bitmap), PageReading::Of).NotesText(), "-8/4# 0/4# 0/4# 0/4# 0/4# 0/4#\n");
}

TEST_F(NotePages, AFlatIsReadThoughTheOtherVoiceStandsBetweenItAndItsHead)
{
    const RecognizedScore page(CRecogList{{{"", {CRecogItem{TEST_DATA "/recognition/flat-behind-other-voice.tif"}}}}});
    EXPECT_THAT(ListShortScore(page.Part(), 0), testing::HasSubstr("66"));
}

TEST_F(NotePages, NaturalsOfTheFirstChordOfABarAreNeitherAKeyNorATime)
{
    const PageReading found = Read("naturals-in-chords"), expected = Expected("naturals-in-chords");
    EXPECT_EQ(found.SignsText(), expected.SignsText());
    EXPECT_EQ(found.NotesText(), expected.NotesText());
}

TEST_F(NotePages, HeadsOfAChordThatTouchAndADotAtASharpAreNoGraceNotes)
{
    for (const auto& [name, least] : {std::pair("touching-thirds", 5), std::pair("dot-at-sharp", 9)}) {
        const RecognizedScore page(
            CRecogList{{{"", {CRecogItem{TEST_DATA "/recognition/" + std::string(name) + ".tif"}}}}});
        // Counts chords and not heads, because an event holds all the notes of its time.
        int mainNotes = 0, graceNotes = 0;
        for (const CMeasure* measure : page.Part().GetStaff(0)->GetMeasures())
            for (const CVerticalEventChunk* event : measure->CollectVerticalEvents())
                ++(event->IsGrace() ? graceNotes : mainNotes);
        // A lower bound, so that a page on which nothing was read does not pass for one without
        // grace notes.
        EXPECT_GE(mainNotes, least) << name;
        EXPECT_EQ(graceNotes, 0) << name;
    }
}

TEST_F(NotePages, LyricsGiveTheNotesNoMarks)
{
    for (const char* name : {"hymn", "words"})
        EXPECT_EQ(PageScore::Of(Expected(name), Read(name)).marks.invented, 0) << name;
}

TEST_F(NotePages, LettersThatTouchEachOtherAreNoGraceNotes)
{
    const auto found = AfterReading(TestPage("words-bold.fat-fat"), [](const CPageRecognizer& recognizer) {
        return recognizer.Symbols().graceNotes.GetCount();
    });
    EXPECT_EQ(found, 0);
}

TEST_F(NotePages, GraceNotesAndJumpSignsAreFoundAndAnOssiaIsPassedOver)
{
    EXPECT_EQ(Read("small-notes").NotesText(), Expected("small-notes").NotesText());
    const auto found = AfterReading(TestPage("small-notes"), [](const CPageRecognizer& recognizer) {
        const CLocMgrSet& set = recognizer.Symbols();
        // The number of grace notes comes first and the letters of the jump signs follow, in the
        // order of their list. One comparison thus covers both: five grace notes and two signs.
        std::string text = std::to_string(set.graceNotes.GetCount());
        for (int i = 0; i < set.jumps.GetCount(); ++i)
            text += char(set.jumps.GetAt(i).value);
        return text;
    });
    EXPECT_EQ(found, "5SC");
}

TEST_F(NotePages, OnlyGraceNotesThatArePrintedWithASlashGetOne)
{
    const RecognizedScore page(CRecogList{{{"", {TestPageFile("small-notes")}}}});
    // One character for each grace event in the order of the score, so a slash on the wrong note
    // shows as well as a missing one.
    std::string slashes;
    for (const CMeasure* measure : page.Part().GetStaff(0)->GetMeasures())
        for (const CVerticalEventChunk* event : measure->CollectVerticalEvents())
            if (event->IsGrace())
                slashes += event->GetGraceKind() == CVerticalEventChunk::Acciaccatura ? '/' : '-';
    EXPECT_EQ(slashes, "/-/-/");
}

TEST_F(NotePages, SmallNotesOfAnotherPlayerAreNoGraceNotes)
{
    for (const char* const name : {"cues", "cues.coarse"})
        EXPECT_GE(PageScore::Of(Expected(name), Read(name)).values.right, 39) << name; // of 40
    const auto found = AfterReading(
        TestPage("cues"), [](const CPageRecognizer& recognizer) { return recognizer.Symbols().graceNotes.GetCount(); });
    // Cues are small too, so the size of a head is not enough to make a grace note. The one that
    // remains keeps the test from passing if none were found.
    EXPECT_EQ(found, 1);
}

TEST_F(NotePages, SmallNotesOfAnotherPlayerHaveTheirFlagsAccidentalsAndRests)
{
    for (const char* const name : {"cues-marked", "cues-marked.coarse"})
        EXPECT_EQ(Read(name).NotesText(), Expected("cues-marked").NotesText()) << name;
}

TEST_F(NotePages, SmallNotesWithBeamsOrFlagsAreGraceNotes)
{
    // On the second page, a line has more of them than full notes.
    for (const auto& [name, count] : {std::pair("small-beams", 14), std::pair("graces", 6)}) {
        const auto found = AfterReading(TestPage(name), [](const CPageRecognizer& recognizer) {
            return recognizer.Symbols().graceNotes.GetCount();
        });
        EXPECT_EQ(found, count) << name;
    }
}

TEST_F(NotePages, GraceNotesHaveTheirValuesAndAccidentals)
{
    for (const std::string name :
         {"graces", "graces-marked", "graces-marked.coarse", "graces-marked.fine", "graces-low"})
        EXPECT_EQ(Read(name).NotesText(), Expected(name).NotesText()) << name;
}

TEST_F(NotePages, GraceNotesUnderABeamKeepItInTheScore)
{
    EXPECT_THAT(BeamsOf("graces-marked"), UnorderedElementsAre("2^2^", "2^2^", "3^3^3^"));
}

TEST_F(NotePages, OfTightPrintAreAllReadAndTheirFlagsAreNoGraceNotes)
{
    EXPECT_EQ(Read("flags").NotesText(), Expected("flags").NotesText());
    const auto graceNotes = AfterReading(TestPage("flags"), [](const CPageRecognizer& recognizer) {
        return recognizer.Symbols().graceNotes.GetCount();
    });
    EXPECT_EQ(graceNotes, 0);
}

TEST_F(NotePages, HaveTheirMarksBesideAccidentalsAndFarFromTheStaff)
{
    const PageReading expected = Expected("strings"), found = Read("strings");
    EXPECT_EQ(found.NotesText(), expected.NotesText()); // no dot of the next head lengthens a note
    EXPECT_EQ(found.SymbolsText(), expected.SymbolsText());
}

TEST_F(NotePages, HaveNoMarksFromTheWordsBesideThem)
{
    for (const char* const name : {"lead-sheet", "lead-sheet.coarse", "lead-sheet.finest"}) {
        const PageReading found = Read(name);
        EXPECT_EQ(found.NotesText(), Expected(name).NotesText()) << name;
        EXPECT_EQ(found.SymbolsText(), "") << name;
    }
}

TEST_F(NotePages, HaveTheirDotsWhereFingeringsTouchThem)
{
    EXPECT_EQ(Read("fingered").NotesText(), Expected("fingered").NotesText());
}

TEST_F(NotePages, HaveSmallFingeringsAndOpenStrings)
{
    for (const char* const name : {"fingered-small", "fingered-small.coarse"})
        EXPECT_EQ(Read(name).SymbolsText(), Expected("fingered-small").SymbolsText()) << name;
}

TEST_F(NotePages, HaveUprightAccentsThatAStaffLineCrosses)
{
    for (const char* const name : {"accents-upright", "accents-upright.fine"}) {
        const PageReading expected = Expected("accents-upright"), found = Read(name);
        EXPECT_EQ(found.NotesText(), expected.NotesText()) << name; // no arm of one is a dot
        EXPECT_EQ(found.SymbolsText(), expected.SymbolsText()) << name;
    }
}

TEST_F(NotePages, HaveTheirMarksCloseToTheEndsOfStems)
{
    const auto marks = PageScore::Of(Expected("marks-at-stems"), Read("marks-at-stems")).marks;
    EXPECT_GE(marks.right, 25); // of 30
    EXPECT_EQ(marks.invented, 0);
}

TEST_F(NotePages, HaveTheTinyDotsOfSmallPrint)
{
    EXPECT_EQ(Read("dots-small").NotesText(), Expected("dots-small").NotesText());
}

TEST_F(NotePages, HaveLargeDotsFarFromTheirHeads)
{
    for (const char* const name : {"dots-far", "dots-far.specks"})
        EXPECT_EQ(Read(name).NotesText(), Expected("dots-far").NotesText()) << name;
}

TEST_F(NotePages, HaveTheDotsOfPortatos)
{
    for (const char* const name : {"portatos", "portatos.coarse"})
        EXPECT_EQ(Read(name).NotesText(), Expected("portatos").NotesText()) << name;
}

TEST_F(NotePages, OnlySmallNotesWithASlashAreShort)
{
    // Their pages have one without and one with a slash by turns.
    for (const auto& [name, pairs] : {std::pair("slashes", 9), std::pair("slashes.coarse", 9)}) {
        const auto found = AfterReading(TestPage(name), [](const CPageRecognizer& recognizer) {
            const CLocMgrGraceNotes& notes = recognizer.Symbols().graceNotes;
            // Sorts the notes by staff and then from left to right, since the slashes are to
            // alternate in reading order and the list need not be in it.
            std::map<std::pair<int, int>, char> inOrder;
            for (int i = 0; i < notes.GetCount(); ++i)
                inOrder[{notes.GetAt(i).staff, notes.GetAt(i).rect.left}] = notes.NoteAt(i).isLong ? '-' : '/';
            std::string kinds;
            for (const auto& [place, kind] : inOrder)
                kinds += kind;
            return kinds;
        });
        std::string expected;
        // For 9 pairs the text has 18 characters. A missing or additional note shifts the pattern
        // and fails the comparison.
        for (int i = 0; i < pairs; ++i)
            expected += "-/";
        EXPECT_EQ(found, expected) << name;
    }
}

TEST_F(NotePages, AnOssiaLeavesItsSystemWholeAndKeysChangeBehindIt)
{
    // Read before the setting is switched on, so here the ossias are passed over and must not
    // split the bars of the system.
    EXPECT_EQ(Read("ossias").BarsText(), Expected("ossias").BarsText());

    const auto ossias = WithSetting(app_setting::RecognizeOssias);
    const auto found = AfterReading(TestPage("ossias"), [](const CPageRecognizer& recognizer) {
        const CLocMgrSet& set = recognizer.Symbols();
        std::string text;
        for (int staff = 0; staff < set.StaffCount(); ++staff) {
            int keys = 0;
            for (int i = 0; i < set.keySignatures.GetCount(); ++i)
                keys += set.keySignatures.GetAt(i).staff == staff;
            // An ossia gives an o, and any other staff the number of its key signatures. The
            // expected text has ossias in the first and fifth place, and one key on each of the
            // other four.
            text += set.Staves()[staff].ossiaStaff ? "o" : std::to_string(keys);
        }
        return text;
    });
    EXPECT_EQ(found, "o111o1");
}

TEST_F(NotePages, AnOssiaBecomesAStaffWhenTheUserAsksForIt)
{
    const auto ossias = WithSetting(app_setting::RecognizeOssias);
    PageReading reading = Read("small-notes");
    // The second staff is taken out by its index below, so the number of staves has to be right
    // first.
    ASSERT_EQ(reading.notes.size(), 4u);
    // Puts the ossia into a reading of its own, so that its text can be compared alone. The rest
    // must then equal the truth, which does not know of the ossia.
    const PageReading ossia{{}, {}, {reading.notes[1]}, {}};
    EXPECT_EQ(ossia.NotesText(), "3/4 -2/4 2/8 1/8 0/4\n");
    reading.notes.erase(reading.notes.begin() + 1);
    EXPECT_EQ(reading.NotesText(), Expected("small-notes").NotesText());
    // In the score, the four staves of the page are joined into two parts of the music: one staff
    // for the solo and one for the ossia.
    EXPECT_EQ(RecognizedScore({{{"Solo", {TestPageFile("small-notes")}}}}).Part().GetStaves().size(), 2u);
}

TEST_F(NotePages, HaveEveryKindOfMarkAboveAndBelowTheirNotes)
{
    const std::string name = "notes-piano.turn-specks";
    const PageReading expected = Expected(name);
    // Makes sure that the page has each of these marks, above and below. Without this a full score
    // might only mean that a kind did not occur.
    for (const char* mark : {"^f", "_f", "^!", "_!", "^-", "_-", "^>", "_>"})
        ASSERT_THAT(expected.NotesText(), testing::HasSubstr(mark));
    EXPECT_EQ(PageScore::Of(expected, Read(name)).marks.Percent(), 100);
}

TEST_F(NotePages, DoNotDependOnWhatTheRecogniserHasReadBefore)
{
    CPageRecognizer recognizer;
    std::string notes;
    // Runs after each pass and overwrites the text, so the last one counts. The variable is shared
    // by the three readings.
    recognizer.onPassDone = [&](const char*) { notes = PageReading::Of(recognizer).NotesText(); };
    const auto read = [&](const char* name) {
        const ToolkitImage page = TestPage(name);
        CProgressInterface progress;
        RecogPageRequest request;
        // The request holds a pointer into the page, so the page has to live until ProcessPage has
        // returned.
        request.bitmap = &page.Header();
        recognizer.ProcessPage(request, progress);
        return notes;
    };
    const std::string first = read("notes-ledger");
    read("notes-piano.coarse"); // thin stems, small heads
    // The same recogniser reads the first page again after one with other measures. Any size or
    // threshold it kept from that page would change this text.
    EXPECT_EQ(read("notes-ledger"), first);
}

TEST_F(NotePages, AShortTieBetweenTwoHeadsIsNoDot)
{
    DrawnPage page(600, 300);
    StaffTable table;
    table.staves = {page.Staff(20, 580, 91, 17)};
    // Draws a head and, 14 pixels to the right of its middle, the given rows of ink, one pixel for
    // each # from the height 147 down. The staff has spaces of 17 and its lowest line is at 159,
    // where the heads are.
    const auto draw = [&](int x, std::initializer_list<const char*> rows) {
        page.Head({x - 14, 159});
        int y = 147;
        for (const char* row : rows) {
            for (int column = 0; row[column] != 0; ++column)
                if (row[column] == '#')
                    page.Fill({CPoint(x + column, y), CSize(1, 1)});
            ++y;
        }
    };
    // The left part of an arch, 21 pixels wide, that leads on to the second head at 140. Its thick
    // middle is about where a dot would be.
    draw(100, {"........#######", "......############", "...################", "...##################",
               ".####################", ".#########....########", ".#####...........######"});
    page.Head({140, 159});
    // A solid blob 9 pixels wide and 8 high, the true dot that both searches have to find.
    draw(300, {".......#####", "......#######", ".....#########", ".....#########", ".....#########", ".....#########",
               "......#######", ".......#####"});
    draw(500, {"....###", "...#####", "..#######", "..#######", ".#########", ".#########", ".##.....##"}); // shorter
    PageNetworks engine(page);
    CLocMgrSet set(page.Runs(), table);
    set.engine = &engine;
    set.SetUpStaffGeometry();
    const auto findDot = [&](int x) { return FindDotByNetwork(set, set.StaffData(0).context, {x, 151}); };
    // An empty rectangle means that there is no dot. The two searches are each tried on an arch
    // and on the same blob, so neither can pass by always giving one answer.
    EXPECT_TRUE(findDot(100).IsEmpty());
    EXPECT_FALSE(findDot(300).IsEmpty());
    const auto findBlob = [&](int x) {
        return FindDotInWindow(set, set.StaffData(0).context, {x, 143, 20, 15}, nullptr, 0, true);
    };
    EXPECT_TRUE(findBlob(500).IsEmpty());
    EXPECT_FALSE(findBlob(300).IsEmpty());
}

TEST_F(NotePages, ATieMayLeadThroughADotThatIsThickerThanItself)
{
    for (const int space : {12, 17, 20, 21, 24, 28, 40})
        for (const bool hasDot : {true, false}) {
            DrawnPage page(600, 600);
            StaffTable table;
            table.staves = {page.Staff(20, 580, 50, space)};
            // Two and a half spaces below the lowest line, so that no staff line runs through the
            // dot or the tie.
            const CPoint dot(200, 50 + 13 * space / 2);
            const double radius = hasDot ? 0.23 * space : 0;
            for (int y = -space; y <= space; ++y)
                for (int x = -space / 2; x <= 5 * space; ++x) {
                    // The tie reaches from 0.4 spaces left of the dot to 4.1 spaces right of it.
                    // Along it, depth goes from 0 at the ends to 1 in the middle, and it is
                    // negative beyond the ends, where nothing is drawn.
                    const double along = (x + 0.4 * space) / (4.5 * space), depth = 4 * along * (1 - along);
                    // The distance from the middle of the tie, which sags by 0.6 spaces. At the
                    // dot, depth is about 0.32, so the tie passes 0.04 spaces below the middle of
                    // it. Half its thickness there is 0.056 spaces, against a radius of 0.23: with
                    // a space of 20, about 1 pixel against 4.6.
                    const double fromTie = std::abs(y + (0.15 - 0.6 * depth) * space);
                    if ((depth >= 0 && fromTie <= (0.03 + 0.08 * depth) * space) || std::hypot(x, y) <= radius)
                        page.Fill({dot + CPoint(x, y), CSize(1, 1)});
                }
            PageNetworks engine(page);
            CLocMgrSet set(page.Runs(), table);
            set.engine = &engine;
            set.SetUpStaffGeometry();
            // The search starts 0.6 spaces left of the dot, where its head would be. The result
            // has to contain the dot if there is one, and must not if just the tie passes.
            const CRect found = FindDotByNetwork(set, set.StaffData(0).context, {dot.x - 3 * space / 5, dot.y});
            EXPECT_EQ(found.Contains(dot), hasDot) << space;
        }
}

TEST_F(NotePages, TwoDotsThatTouchAreTwo)
{
    // Both shapes are 16 pixels wide and 8 high, so twice as wide as high. In the first a waist is
    // left between the dots, and in the second little more than a notch above and below.
    const Rows touching{"..####....####..", ".######..######.", "#######..#######", "################",
                        "################", "#######..#######", ".######..######.", "..####....####.."};
    const Rows runTogether{"..####....####..", ".######..######.", "################", "################",
                           "################", "################", "################", ".######..######."};
    for (const Rows& rows : {touching, runTogether}) {
        DrawnPage page(600, 300);
        StaffTable table;
        table.staves = {page.Staff(20, 580, 91, 17)};
        page.Head({140, 150});
        for (int y = 0; y < int(rows.size()); ++y)
            for (int x = 0; x < int(rows[y].size()); ++x)
                if (rows[y][x] == '#')
                    page.Fill({CPoint(162 + x, 146 + y), CSize(1, 1)});
        PageNetworks engine(page);
        CLocMgrSet set(page.Runs(), table);
        set.engine = &engine;
        set.SetUpStaffGeometry();
        // The third row differs between the two shapes, so it tells in a failure which of them was
        // meant.
        EXPECT_EQ(FindDotRow(set.StaffData(0), {158, 143, 190, 158}, 30, 5, 16).count, 2) << rows[2];
    }
}

TEST_F(NotePages, StavesAcrossAPictureEndWithoutHarm)
{
    DrawnPage page(900, 700);
    // The fixed seed gives the same picture on each run, so a failure can be repeated.
    std::mt19937 random(1);
    for (int i = 0; i < 2500; ++i) { // from sparse grain at the left to solid black at the right
        // The larger of two random numbers is more often high than low, so the grains become
        // denser towards the right. They also grow: up to 59 they are 1 pixel wide, and near 799
        // up to 13.
        const int x = int(std::max(random() % 800, random() % 800));
        page.Fill({CPoint(x, 20 + random() % 620), CSize(1 + random() % (1 + x / 60), 1 + random() % 40)});
    }
    StaffTable table;
    // The first staff starts at the upper edge and the last ends at 698 on a page 700 high, so
    // searches above and below them meet the edges of the page. The two between have narrow and
    // wide spaces.
    table.staves = {page.Staff(0, 899, 1), page.Staff(0, 899, 200, 12), page.Staff(0, 899, 400, 30, 1),
                    page.Staff(0, 899, 618)};
    PageNetworks engine(page);
    CLocMgrSet set(page.Runs(), table);
    set.engine = &engine;
    set.SetUpStaffGeometry();
    // From here on the passes run one after the other on the same set. Each finds the stems, beams
    // and notes as the earlier ones left them, so their order matters.
    FindStems(set, BarlineTable(table.Count(), BarlineRow(1)));
    // The later passes need something to work on. With few stems they would end without having
    // been tried.
    ASSERT_GT(set.StaffData(1).StemCount(), 20);
    ShareStemsWithNeighbours(set);
    TraceAllEndStrokes(set);
    FindShortStems(set);
    set.beams.Complete();
    set.beams.AlignStemSides();
    LocaliseAllNotes(set);
    ResolveSharedStems(set);
    FindGraceNotes(set);
    for (const CLocBeamPage& beam : set.beams.Beams())
        for (const CLocBeamPage::Stem& stem : beam.stems)
            EXPECT_FALSE(set.StemRecordOf(stem.staff, stem.index).notes.IsEmpty());
}

} // namespace
} // namespace vx
