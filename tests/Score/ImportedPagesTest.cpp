// The pages of scores that come without a layout.

#include "Framework/Dialogs/ProgressInterface.h"
#include "Framework/GDI/Font.h"
#include "Framework/IO/EnfOutStream.h"
#include "IO/MusicXML_Import/MusicXMLImport.h"
#include "IO/MusicXmlComposer.h"
#include "IO/XmlFiles.h"
#include "Score/Chunks/Notes/ArpeggioChunk.h"
#include "Score/Chunks/Notes/DurationChunk.h"
#include "Score/Chunks/Notes/RestChunk.h"
#include "Score/Chunks/Notes/StemArticulations.h"
#include "Score/Chunks/Notes/StemChunk.h"
#include "Score/Chunks/Notes/VerticalEventChunk.h"
#include "Score/Chunks/Signs/BarlineChunk.h"
#include "Score/Chunks/Signs/ClefChunk.h"
#include "Score/Chunks/Signs/DynaSymbolChunk.h"
#include "Score/Chunks/Signs/ExpressionChunk.h"
#include "Score/Chunks/Signs/GuitarChordChunk.h"
#include "Score/Chunks/Signs/JumpChunk.h"
#include "Score/Chunks/Signs/TempoSymbolChunk.h"
#include "Score/Chunks/Signs/TextChunk.h"
#include "Score/Chunks/SimpleMeasureChunk.h"
#include "Score/Chunks/Spanners/All8ChunkData.h"
#include "Score/Chunks/Spanners/BeamChunkData.h"
#include "Score/Chunks/Spanners/HairpinChunkData.h"
#include "Score/Chunks/Spanners/LongChunk.h"
#include "Score/Chunks/Spanners/LongChunkEnd.h"
#include "Score/Chunks/Spanners/SlurChunkData.h"
#include "Score/Chunks/Spanners/TieChunkData.h"
#include "Score/DocumentSettings.h"
#include "Score/Drawing/InkFont.h"
#include "Score/Drawing/ScoreFontSet.h"
#include "Score/Drawing/SpannerSymbols.h"
#include "Score/Edits/PageRefill.h"
#include "Score/Edits/PageTexts.h"
#include "Score/Edits/UndoTexts.h"
#include "Score/Layout/BarSpacer.h"
#include "Score/Layout/BarSprings.h"
#include "Score/Layout/Endings.h"
#include "Score/Layout/Fermatas.h"
#include "Score/Layout/Fingerings.h"
#include "Score/Layout/HitItem.h"
#include "Score/Layout/LayoutRenewal.h"
#include "Score/Layout/LayoutValues.h"
#include "Score/Layout/PageChoice.h"
#include "Score/Layout/ScorePage.h"
#include "Score/Layout/SignTable.h"
#include "Score/Layout/SlurPlacement.h"
#include "Score/Layout/SlurShape.h"
#include "Score/Layout/StaffLine.h"
#include "Score/Layout/StaffSign.h"
#include "Score/Layout/StaffSizes.h"
#include "Score/Layout/SymbolHeights.h"
#include "Score/Layout/SystemLine.h"
#include "Score/Measure.h"
#include "Score/Operations/EditTransaction.h"
#include "Score/Operations/UndoHistory.h"
#include "Score/Part.h"
#include "Score/Score.h"
#include "Score/ScoreDocument.h"
#include "Score/Staff.h"
#include "Score/System.h"
#include "Score/SystemManager.h"
#include "Score/Transposition/TransposeJob.h"
#include "Score/WithFonts.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cstring>
#include <functional>
#include <iterator>
#include <map>
#include <optional>
#include <set>
#include <string>
#include <vector>

namespace vx {
namespace {

using namespace compose;

// The tests write their music as MusicXML, import it and then ask the finished layout where things
// stand. In Note(pitch, duration, type, more, voice) the duration counts in the divisions that the
// first argument of Start sets for a quarter, so that after Start(2) an eighth lasts 1. A plus
// sign before the pitch adds the note to the chord before it. Tests that compare several scores
// make documents of their own and share only the progress object.
class ImportedPages : public WithFonts, public testing::Test, public XmlFiles
{
protected:
    void Import(const Measures& measures)
    {
        // This transaction has no second partner, unlike the one that the document hands out. The
        // import is no step of the history: undoing everything afterwards ends at the imported
        // score.
        CEditTransaction building(document, nullptr);
        // ASSERT_TRUE can stand here because the function returns nothing. On failure it leaves
        // this function, not the test that has called it.
        ASSERT_TRUE(MusicXMLImporter(document.GetScore(), progress).Import(building, MakeFile(Score({measures}))));
    }

    // This is the first part of the document, which must have one already. After a second import
    // into the same document the new part has to be looked for at the end of the list.
    CPart& Part() { return *document.GetScore().GetParts().front(); }

    void UsePaper(double width) ///< by that of the present one
    {
        // The setup is copied, changed and handed over as a whole, so that the change can be
        // undone. Heights stay as they are. Factors multiply up from call to call, and cutting off
        // the fraction can leave the width a unit short after 1.4 and 1 / 1.4.
        DocumentPageSetup setup = Part().pageSetup;
        for (PageFormat& format : setup.templates)
            format.width = static_cast<int32_t>(format.width * width);
        Part().SetPageSetupWithUndo(document.GetTransaction(), setup, true);
    }

    /// On each page they stand clearly farther from each other than their staves do.
    void ExpectLinesToStandOut()
    {
        // The free space runs from the foot of the upper staff to the top line of the lower one.
        // Each staff is placed by its own system line, so that the same function serves for two
        // staves of one line and for the neighbours at the border of two lines.
        const auto findGap = [](const StaffLine& upper, const StaffLine& lower) {
            const SystemLine &own = upper.GetSystemLine(), &other = lower.GetSystemLine();
            return other.GetStaffLineY(lower) - own.GetStaffLineY(upper) - upper.GetHeight();
        };
        for (const auto& page : Part().GetPages()) {
            int32_t betweenStaves = 0;
            // With these first values a page of a single line passes, since there is no space
            // between lines to compare: INT32_MAX is not less than 6/5 of whatever the staves
            // have.
            int32_t betweenLines = INT32_MAX;
            for (const auto& line : page->GetLines()) {
                const auto& staffLines = line->GetStaffLines();
                for (size_t i = 1; i < staffLines.size(); ++i)
                    betweenStaves = std::max(betweenStaves, findGap(*staffLines[i - 1], *staffLines[i]));
                // The first line of a page follows one on the page before, and a distance between
                // these two would mean nothing.
                if (!line->IsFirstOnPage())
                    betweenLines =
                        std::min(betweenLines, findGap(*line->PreviousLine()->LastStaff(), *line->FirstStaff()));
            }
            // The narrowest space between lines is held against the widest one between staves.
            // When staves stand up to 1000 apart, no two lines may be nearer than 1200.
            EXPECT_GE(betweenLines, betweenStaves * 6 / 5) << page->GetIndex();
        }
    }

    /// Returns the height that a place at the lower of two staves has for the upper one.
    int32_t FindHeightFromAbove(int bar, int32_t height)
    {
        const SystemLine& line = *Part().FindSystemLineOfBar(*Part().GetSystemManager().GetSystem(bar));
        const StaffLine& upper = *line.GetStaffLines().front();
        const StaffLine& lower = *line.GetStaffLines().back();
        // Distances on the page are turned into heights, in which a staff space is Steps(2). When
        // the lower staff begins ten staff spaces under the upper one, its heights lose Steps(20)
        // to become heights of the upper one.
        return height - (line.GetStaffLineY(lower) - line.GetStaffLineY(upper)) * Steps(2) / upper.GetStaffSpace();
    }

    std::vector<uint8_t> Store()
    {
        // The written bytes stand for the whole state of the score. Tests of undo keep them from
        // before an edit and compare them afterwards, which also finds changes that no getter here
        // would show.
        CEnfOutStream out;
        document.GetScore().Write(out);
        return out.GetBytes();
    }

    CProgressInterface progress;
    CScoreDocument document;
};

TEST_F(ImportedPages, ABarThatNeedsMoreThanALineGetsSmallerStaves)
{
    // After Start(8) a 32nd lasts 1 and a bar of 4/4 lasts 32, so that 128 of them are four times
    // what the metre allows.
    constexpr int NoteCount = 128;
    const Text usual = Note("C5", 16, "half") + Note("D5", 16, "half");
    Text cadenza;
    for (int i = 0; i < NoteCount; ++i)
        cadenza += Note(i % 2 == 0 ? "C5" : "E5", 1, "32nd");
    Import({Start(8, Time("4", 4)) + usual, cadenza, usual});

    const CMeasure& crowded = *Part().GetSystemManager().GetSystem(1)->GetMeasure(0);
    const SystemLine& line = *Part().FindSystemLineOfBar(crowded.GetSystem());
    // The crowded bar must be alone in its line, for only then are its staves smaller because of
    // it and not because of a neighbour.
    EXPECT_EQ(line.GetColumns().size(), 1U);
    EXPECT_LT(line.FirstStaff()->GetStaffSpace(), Part().CollectLines().front()->FirstStaff()->GetStaffSpace());
    const int32_t head = HeadWidth(line.FirstStaff()->GetStaffSpace(), false);
    // The first note may stand at 0 or further right, as -head + head is 0. From then on each note
    // has to begin at least the width of a head behind the one before it, so that no two heads
    // overlap.
    int32_t before = -head;
    for (const CVerticalEventChunk* event : crowded.CollectVerticalEvents()) {
        EXPECT_GE(event->GetLinearX(), before + head);
        before = event->GetLinearX();
    }
}

TEST_F(ImportedPages, ACrowdedBarGetsItsFormerStavesBackWhenOtherPaperIsUndone)
{
    Text cadenza;
    // These 48 notes last as long as one and a half bars of 4/4. On the usual paper they need less
    // help than on paper of 0.4 times the width.
    for (int i = 0; i < 48; ++i)
        cadenza += Note(i % 2 == 0 ? "C5" : "E5", 1, "32nd");
    const Text usual = Note("C5", 16, "half") + Note("D5", 16, "half");
    Import({Start(8, Time("4", 4)) + usual, cadenza, usual});
    const std::vector<uint8_t> before = Store();
    {
        // The level ends with this block. All that the other paper has changed is then one step,
        // which the single Undo further down takes back.
        const EditLevel step(document.GetTransaction(), undo::PageSettings);
        UsePaper(0.4);
    }
    const auto sizeAt = [&](int bar) {
        return Part().GetSystemManager().GetSystem(bar)->GetMeasure(0)->GetParam(CMeasure::LineSpacing);
    };
    // Unless the narrow paper has really made the staves of the crowded bar smaller than those of
    // the first bar, the undo after it would prove nothing.
    ASSERT_LT(sizeAt(1), sizeAt(0));
    document.GetHistory().Undo();
    EXPECT_EQ(Store(), before);
}

TEST_F(ImportedPages, WordsKeepApartAndTheirNotesStandEvenly)
{
    // Long and short words take turns. The number of the bar shifts the beginning of the row, so
    // that the barlines fall between other pairs in each of the first eight bars.
    const char* words[] = {"through", "I", "thoughts", "a", "strength", "o", "breathed", "so"};
    Measures measures;
    for (int bar = 0; bar < 12; ++bar) {
        Text music;
        for (int note = 0; note < 4; ++note)
            music += Note("C5", 1, "quarter", Lyric(1, "single", words[(bar + note) % 8]));
        measures.push_back(bar == 0 ? Start(1, Time("4", 4)) + music : music);
    }
    Import(measures);
    for (const auto& bar : Part().GetSystemManager().GetSystems()) {
        const CMeasure& measure = *bar->GetMeasure(0);
        EXPECT_FALSE(HasCrowdedLyrics(measure, 0)) << measure.GetIndex();
        const std::vector<CVerticalEventChunk*> events = measure.CollectVerticalEvents();
        // From the third note on, two neighbouring distances are compared. The larger one must be
        // less than twice the smaller one: 600 beside 320 passes, 640 beside 320 does not.
        for (size_t i = 2; i < events.size(); ++i) {
            const double way = events[i]->GetLinearX() - events[i - 1]->GetLinearX();
            const double wayBefore = events[i - 1]->GetLinearX() - events[i - 2]->GetLinearX();
            EXPECT_LT(std::max(way, wayBefore), 2 * std::min(way, wayBefore)) << measure.GetIndex();
        }
    }
}

TEST_F(ImportedPages, NotesWithLongWordsGetMoreLinesThanTheyNeedWhereThePageHasRoom)
{
    Measures measures;
    for (int bar = 0; bar < 24; ++bar) {
        // One word in each bar is much wider than its quarter, while the notes around it have
        // none. The room for it has to come from somewhere, and a wider page of more lines is
        // better than uneven notes.
        const Text music = Note("C5", 2, "half") + Note("D5", 1, "quarter", Lyric(1, "single", "strengthened")) +
                           Note("E5", 1, "quarter");
        measures.push_back(bar == 0 ? Start(1, Time("4", 4)) + music : music);
    }
    Import(measures);
    double needed = 0;
    // The natural widths of all bars are added up and divided by what the bars of the first line
    // have for their notes. If that gives 3.2 lines, the layout must have more than 4.2, so at
    // least five.
    for (const auto& bar : Part().GetSystemManager().GetSystems())
        needed += FindNaturalSprings(*bar).FindWidth(1);
    double lineWidth = 0;
    for (const CSystem* bar : Part().CollectLines().front()->GetBars())
        lineWidth += bar->GetMeasure(0)->GetContentWidth();
    EXPECT_GT(static_cast<double>(Part().CollectLines().size()), needed / lineWidth + 1);
    EXPECT_EQ(Part().GetPages().size(), 1U);
}

TEST_F(ImportedPages, ChordNamesKeepApart)
{
    // Eight equal chords stand on the eighths of a bar, where the notes alone would stand much
    // nearer together than the names can.
    const auto harmony = [](const char* kind, const char* step) {
        return Tag("harmony", Tag("root", Tag("root-step", step)) + Tag("kind", kind));
    };
    Text music;
    for (int i = 0; i < 8; ++i)
        music += harmony("minor-seventh", "F") + Note("C5", 1, "eighth");
    Import({Start(2, Time("4", 4)) + music, music});

    // The names are measured in the font that the document draws them with, so that the expected
    // distance follows the style when that changes.
    const FontDescription font = ScoreFontSet::DescribeChordNames(document, false);
    const CMeasure& measure = *Part().GetSystemManager().GetSystem(0)->GetMeasure(0);
    int32_t before = 0;
    int count = 0;
    for (const auto& chunk : measure.GetChunks()) {
        if (chunk->tag != tags::GuitarChord)
            continue;
        const CString name = static_cast<const CGuitarChordChunk&>(*chunk).BuildDocumentChordName();
        // The first name has none before it. All eight names are alike, which is why the width of
        // the present one can serve for the one before it. Beyond that width a quarter of the
        // height of the font must stay free.
        if (count++ > 0) {
            EXPECT_GT(chunk->GetLinearX() - before, InkFont::Get(font)->Measure(name.ToQString()) + font.height / 4);
        }
        before = chunk->GetLinearX();
    }
    // Chords that were lost in the import would leave the loop above nothing to complain about,
    // hence the count.
    EXPECT_EQ(count, 8);
}

TEST_F(ImportedPages, FiguresOfABassKeepApart)
{
    // Each bass note has two figures with a stroke through them, and the second of them has two
    // digits. Such columns are wider than the eighths under them. They arrive as texts, which is
    // why the loop looks for that tag.
    const auto figure = [](const char* number) {
        return Tag("figure", Tag("figure-number", number) + Tag("suffix", "backslash"));
    };
    Text music;
    for (int i = 0; i < 8; ++i)
        music += Tag("figured-bass", figure("6") + figure("14")) + Note("C3", 1, "eighth");
    Import(Measures(8, music));
    // The lowest possible number lets the first figure pass. Afterwards each one has to begin
    // behind the right edge of the one before it.
    int32_t end = INT32_MIN;
    int count = 0;
    for (const auto& chunk : Part().GetSystemManager().GetSystem(1)->GetMeasure(0)->GetChunks()) {
        if (chunk->tag != tags::Text)
            continue;
        auto& text = static_cast<CTextChunk&>(*chunk);
        EXPECT_GT(text.GetLinearX(), end) << count;
        end = RightOfText(text);
        ++count;
    }
    EXPECT_EQ(count, 8);
}

/// The lines of a page would stand far apart where another one nearly fits. When little is missing their staves only
/// move together, else they get smaller.
TEST_F(ImportedPages, ALineThatNearlyFitsOnEachPageGetsItsPlaceThere)
{
    // Each staff gets a whole C5 with a second note under it, and this lower note decides how high
    // a line of music is. Backup(4) leads back to the beginning of the bar for the next staff.
    const auto bar = [](int staffCount, const char* lowest) {
        Text music;
        for (int staff = 1; staff <= staffCount; ++staff) {
            music += (staff > 1 ? Backup(4) : "") + Note("C5", 4, "whole", Tag("staff", staff), staff) +
                     Note(Text("+") + lowest, 4, "whole", Tag("staff", staff), staff);
        }
        return music;
    };
    struct Case
    {
        int staffCount;
        const char* lowest; ///< The lower it is, the higher are the lines.
        size_t lines;
        bool smaller;
    };
    // The first case of each number of staves gives the size that the others are compared with,
    // since emplace keeps what is there already. Their order therefore counts: the cases with F3
    // and C4 have to come first, and both expect no smaller staves.
    std::map<int, int32_t> usual; // by the number of staves
    for (const Case& expected : {Case{5, "F3", 3, false},
                                 {5, "B2", 3, false},
                                 {5, "G2", 3, true},
                                 {5, "E2", 2, false},
                                 {3, "C4", 5, false},
                                 {3, "G3", 5, false},
                                 {3, "F3", 4, false}}) {
        // With five staves, G2 as the lowest note is just low enough that a third line asks for
        // smaller staves. With E2 it is given up, and the page has two lines of staves in their
        // usual size.
        Text clefs = Tag("staves", expected.staffCount);
        for (int staff = 1; staff <= expected.staffCount; ++staff)
            clefs += Clef("G", 2, staff);
        Measures measures(60, bar(expected.staffCount, expected.lowest));
        measures.front() = Start(1, Time("4", 4), clefs) + measures.front();
        // Each case needs a document to itself, because its first page is compared with those of
        // other cases.
        CScoreDocument own;
        CEditTransaction building(own, nullptr);
        ASSERT_TRUE(MusicXMLImporter(own.GetScore(), progress).Import(building, MakeFile(Score({measures}))));
        const ScorePage& page = *own.GetScore().GetParts().front()->GetPages().front();
        const int32_t space = page.GetLines().front()->FirstStaff()->GetStaffSpace();
        const int32_t usualSpace = usual.emplace(expected.staffCount, space).first->second;
        EXPECT_EQ(page.GetLines().size(), expected.lines) << expected.lowest;
        EXPECT_EQ(space < usualSpace, expected.smaller) << expected.lowest;
        // Fitting one more line in has a limit: a staff space of 500 must not come down to 400 or
        // less.
        EXPECT_GT(space, usualSpace * 4 / 5) << expected.lowest;
    }
}

/// Smaller staves alone do not make enough room for it, because the verses keep their height.
TEST_F(ImportedPages, ALineOfASongThatNearlyFitsGetsItsPlaceUnderSeveralVerses)
{
    // Three verses hang under the melody of the first staff. The two staves below hold one whole
    // note each and no words, so that the verses make up a large part of the height of a line.
    const Text verses = Lyric(1, "single", "long") + Lyric(2, "single", "long") + Lyric(3, "single", "long");
    const Text melody = Note("C5", 1, "quarter", Tag("staff", 1) + verses);
    Text bar = melody + melody + melody + melody;
    Text clefs = Tag("staves", 3) + Clef("G", 2, 1);
    for (int staff = 2; staff <= 3; ++staff) {
        bar += Backup(4) + Note("C3", 4, "whole", Tag("staff", staff), staff);
        clefs += Clef("G", 2, staff);
    }
    Measures measures(28, bar);
    measures.front() = Start(1, Time("4", 4), clefs) + bar;
    Import(measures);
    // The 28 bars have room on two pages when the line that nearly fits gets its place. If it is
    // sent on, a third page begins.
    EXPECT_EQ(Part().GetPages().size(), 2U);
}

/// Two lines would look lost on a page that is not quite high enough for three, but so does one on the last page.
TEST_F(ImportedPages, TheThirdLineOfASongComesNearerToTheOthersWhereItNearlyFits)
{
    Text verses;
    // Eight verses make each line so high that a page holds two of them easily and three with some
    // effort.
    for (int verse = 1; verse <= 8; ++verse)
        verses += Lyric(verse, "single", "long");
    const Text bar = Note("C5", 4, "whole", Tag("staff", 1) + verses) + Backup(4) +
                     Note("C5", 4, "whole", Tag("staff", 2), 2) + Backup(4) +
                     Note("F1", 4, "whole", Tag("staff", 3), 3);
    Measures measures(100, bar);
    measures.front() =
        Start(1, Time("4", 4), Tag("staves", 3) + Clef("G", 2, 1) + Clef("G", 2, 2) + Clef("F", 4, 3)) + bar;
    Import(measures);
    // Ten lines are to be spread. With three on each page they would come out as 3, 3, 3 and 1, so
    // the third page gives one up to the last page.
    EXPECT_EQ(CountLinesOfPages(Part()), std::vector<size_t>({3, 3, 2, 2}));
}

/// Each page of the file ends after one or two lines of ours, which would leave half of it empty.
TEST_F(ImportedPages, PageBreaksOfAFileGoWhenTheyLeavePagesHalfEmpty)
{
    // The same music is imported with and without page breaks, and both must fill the same number
    // of pages.
    const auto countPages = [&](const Text& pageBreak, size_t barsOfPage, size_t players) {
        const Text bar =
            Note("C5", 2, "quarter") + Note("D5", 2, "quarter") + Note("E5", 2, "quarter") + Note("F5", 2, "quarter");
        Measures measures(160, bar);
        measures.front() = Start(2, Time("4", 4)) + bar;
        // The first page has no break before it. With 16 bars to a page, the breaks stand before
        // the bars 16, 32 and so on up to 144, which would make ten pages of the 160 bars.
        for (size_t i = barsOfPage; i < measures.size(); i += barsOfPage)
            measures[i] = pageBreak + bar;
        CScoreDocument own;
        CEditTransaction building(own, nullptr);
        const Text file = Score(std::vector<Measures>(players, measures));
        // A lambda that returns a value cannot hold ASSERT_TRUE, because that returns without one.
        // EXPECT_TRUE takes its place in all such lambdas here.
        EXPECT_TRUE(MusicXMLImporter(own.GetScore(), progress).Import(building, MakeFile(file)));
        return own.GetScore().GetParts().front()->GetPages().size();
    };
    // One player with 16 bars to a page and five players with six bars are tried. Higher lines
    // take fewer bars to leave a page half empty.
    for (const auto& [bars, players] : {std::pair<size_t, size_t>(16, 1), {6, 5}})
        EXPECT_EQ(countPages(Tag("print new-page='yes'"), bars, players), countPages("", bars, players)) << bars;
}

TEST_F(ImportedPages, ALastLineAloneComesBeforeThePageBreakOfItsFile)
{
    constexpr size_t BarsOfLine = 5;
    const Text bar = Note("C5", 1, "quarter", Lyric(1, "single", "long") + Lyric(2, "single", "words")) +
                     Note("D5", 1, "quarter") + Note("E5", 1, "quarter") + Note("F5", 1, "quarter");
    // The file asks for a new line at bar 5 and for a new page at bar 10. Four players with two
    // verses in each make the lines high.
    Measures measures(3 * BarsOfLine, bar);
    measures.front() = Start(1, Time("4", 4)) + bar;
    measures[BarsOfLine] = Tag("print new-system='yes'") + bar;
    measures[2 * BarsOfLine] = Tag("print new-page='yes'") + bar;
    CScoreDocument own;
    CEditTransaction building(own, nullptr);
    const Text file = Score(std::vector<Measures>(4, measures));
    ASSERT_TRUE(MusicXMLImporter(own.GetScore(), progress).Import(building, MakeFile(file)));
    // All three lines have to come out on one page. The last one would otherwise be alone on the
    // second page, and that weighs more than the break in the file.
    EXPECT_EQ(CountLinesOfPages(*own.GetScore().GetParts().front()), std::vector<size_t>({3}));
}

TEST_F(ImportedPages, ASlurOfWholeNotesOverAnotherVoiceLiesOnItsFreeSide)
{
    // The whole A5 of the first voice carries the slur, while C4 in the second voice takes the
    // side below. Whole notes have no stems that could tell the slur where to go.
    const auto bar = [](const char* type) {
        return Note("A5", 4, "whole", Notations(Tag(Text("slur number='1' type='") + type + "'"))) + Backup(4) +
               Note("C4", 4, "whole", "", 2);
    };
    Import({Start(1, Time("4", 4)) + bar("start"), bar("stop")});
    const auto& spanners = Part().GetSystemManager().GetStaff(0)->GetSpanners();
    const auto slur =
        std::find_if(spanners.begin(), spanners.end(), [](const auto& one) { return one->tag == tags::Slur; });
    ASSERT_NE(slur, spanners.end());
    // A5 stands at step 10 above the bottom line, so the slur has to begin more than two steps
    // over its head.
    EXPECT_GT(static_cast<const CSlurChunkData&>(**slur).GetPoints()[CSlurChunkData::Start].y, HeightAt(12));
}

TEST_F(ImportedPages, ARestGivesWayOnlyToNotesOverAndUnderIt)
{
    // The upper voice goes from C4 to C5 and back to C4. What the lower voice does with its first
    // two quarters is handed in: a rest and a note, or a note and a rest.
    const auto bar = [](const Text& lower) {
        return Note("C4", 1, "quarter") + Note("C5", 1, "quarter") + Note("C4", 2, "half") + Backup(4) + lower;
    };
    const Text half = Note("G3", 2, "half", "", 2);
    Import({Start(1, Time("4", 4)) + bar(Note("r", 1, "quarter", "", 2) + Note("G3", 1, "quarter", "", 2) + half),
            bar(Note("G3", 1, "quarter", "", 2) + Note("r", 1, "quarter", "", 2) + half)});
    const auto findRest = [&](int bar) {
        for (const CVerticalEventChunk* event :
             Part().GetSystemManager().GetSystem(bar)->GetMeasure(0)->CollectVerticalEvents()) {
            for (const CDurationChunk* voice : event->CollectVoices()) {
                if (voice->tag == tags::Rest && !voice->IsHidden())
                    return static_cast<const CRestChunk*>(voice)->GetPitch();
            }
        }
        return 0;
    };
    // In the first bar the rest stands under C4, itself two steps below the bottom line, and must
    // go lower than step -4. In the second bar it stands under C5 and may keep the bottom line,
    // although the quarters beside it have low notes.
    EXPECT_LT(findRest(0), NotePositionAt(-4)) << "under a low note";
    EXPECT_EQ(findRest(1), NotePositionAt(0)) << "under a high one, beside the low ones";
}

TEST_F(ImportedPages, ARestGivesWayToTheNotesOfTheOtherHandOnItsStaff)
{
    // Each chord is written with A3 on the lower staff and F4 on the upper one. A second voice on
    // the lower staff has D3 and then the rest that is looked for.
    const Text lower = Tag("staff", 2);
    const auto chord = [&](const char* beam) {
        return Note("A3", 1, "eighth", lower + Beam(beam)) + Note("+F4", 1, "eighth", Tag("staff", 1));
    };
    Import({Start(2, Time("2", 4), Tag("staves", 2) + Clef("G", 2, 1) + Clef("F", 4, 2)) + chord("begin") +
            chord("continue") + chord("continue") + chord("end") + Backup(4) + Note("D3", 2, "quarter", lower, 2) +
            Note("r", 2, "quarter", lower, 2)});
    const CMeasure& measure = *Part().GetSystemManager().GetSystem(0)->GetMeasure(1);
    int count = 0;
    for (const CVerticalEventChunk* event : measure.CollectVerticalEvents()) {
        for (const CDurationChunk* voice : event->CollectVoices()) {
            if (voice->tag != tags::Rest || voice->IsHidden())
                continue;
            ++count;
            // The rest must give way downwards, not to the side: its shift stays 0. In the bass
            // clef A3 stands at step 8, and the rest has to end below step 7.
            EXPECT_EQ(voice->GetShift(), 0);
            EXPECT_LT(voice->GetTop(), HeightAt(7)) << "the A is on the top line";
        }
    }
    // Exactly one rest may be visible, which also shows that the two checks in the loop have run.
    EXPECT_EQ(count, 1);
}

TEST_F(ImportedPages, AMarkUnderAnEmptyBarStandsOffTheBarlineAtItsFirstBeat)
{
    // A rest for the whole bar is written without a type, so Note cannot be used for it. The
    // dynamic comes before it in the file, at the very beginning of the bar.
    const Text rest = Tag("note", Tag("rest measure='yes'") + Tag("duration", 4) + Tag("voice", 1));
    const Text notes = Note("C5", 2, "half") + Note("D5", 2, "half");
    Import({Start(1, Time("4", 4)) + notes, Direction(Tag("dynamics", Tag("p"))) + rest, notes});
    const CMeasure& measure = *Part().GetSystemManager().GetSystem(1)->GetMeasure(0);
    const CMeasureChunk* mark = measure.FindChunkByTag(tags::Dynamic);
    ASSERT_NE(mark, nullptr);
    // The place and the time of a mark are two things. It is drawn further right than the
    // clearance behind the barline, but it still counts from the first beat.
    EXPECT_GT(mark->GetPosition(), measure.GetNominalClearance());
    EXPECT_EQ(mark->GetTime(), 0);
}

TEST_F(ImportedPages, AnAccidentalTakesRoomOnlyWhereItWouldMeetTheNoteBeforeIt)
{
    // Four sixteenths, the third of which has a sharp. F5 stands before it in all three bars, and
    // only the sharpened note changes: at the same height, nine steps lower, or on the other
    // staff.
    const auto bar = [](const char* before, const Text& sharpened, const Text& more) {
        return Note("C5", 1, "16th", Beam("begin")) + Note(before, 1, "16th", Beam("continue")) +
               Note(sharpened, 1, "16th", Tag("accidental", "sharp") + more + Beam("continue")) +
               Note("C5", 1, "16th", Beam("end"));
    };
    const Text lower = Tag("staff", 2);
    Import({Start(4, Time("1", 4), Tag("staves", 2) + Clef("G", 2, 1) + Clef("F", 4, 2)) + bar("F5", "F#5", ""),
            bar("F5", "D#4", ""), bar("F5", "C#3", lower)});
    const auto needed = [&](int bar) {
        // With 0 as its argument the natural width holds no word spacing that could blur the
        // difference between the bars.
        return FindNaturalSprings(*Part().GetSystemManager().GetSystem(bar)).FindWidth(0);
    };
    const int32_t head = HeadWidth(Part().CollectLines().front()->FirstStaff()->GetStaffSpace(), false);
    // At the same height the sharp needs room of its own. At the other two places it can slip
    // under the note before it, which saves at least half the width of a head.
    EXPECT_GT(needed(0), needed(1) + head / 2.0) << "far below";
    EXPECT_GT(needed(0), needed(2) + head / 2.0) << "on the other staff";
}

TEST_F(ImportedPages, ASlurFromASmallNoteEndsBeforeAStemThatLeadsDown)
{
    const auto slur = [](const char* type) { return Tag("notations", Tag(Text("slur type='") + type + "'")); };
    // Notes of the length 0 take no time in the bar, and each of the two leads by a slur to a
    // quarter. D5 gets a stem that leads down and G4 one that leads up, so that both kinds are
    // met.
    Import({Start(1, Time("2", 4)) + Note("E5", 0, "eighth", slur("start")) + Note("D5", 1, "quarter", slur("stop")) +
            Note("A4", 0, "eighth", slur("start")) + Note("G4", 1, "quarter", slur("stop"))});
    const CMeasure& measure = *Part().GetSystemManager().GetSystem(0)->GetMeasure(0);
    ASSERT_EQ(measure.GetPieces().size(), 2u);
    for (const CLongChunk* piece : measure.GetPieces()) {
        const auto& chord = *static_cast<const CSlurChunkData&>(piece->GetData()).GetCovered().back();
        // The end of the arc is where the piece ends plus its extension. It must lie to the left
        // of the quarter exactly when the stem of that leads down, so the comparison checks both
        // directions at once.
        const int32_t end = piece->GetExtent().endX + piece->GetEndExtension(measure.GetRowLineSpacing());
        EXPECT_EQ(end < chord.GetVerticalEvent()->GetLinearX(), chord.IsStemDown());
    }
}

TEST_F(ImportedPages, ASlurFromASmallNoteStaysAtItsVoice)
{
    const auto slur = [](const char* type) { return Tag("notations", Tag(Text("slur type='") + type + "'")); };
    // The second voice has E4 under the D5 where the slur ends. Without it the arc could go below
    // the notes.
    Import({Start(1, Time("1", 4)) + Note("E5", 0, "eighth", slur("start")) + Note("D5", 1, "quarter", slur("stop")) +
            Backup(1) + Note("E4", 1, "quarter", "", 2)});
    const CMeasure& measure = *Part().GetSystemManager().GetSystem(0)->GetMeasure(0);
    const auto& arc = static_cast<const CSlurChunkData&>(measure.GetPieces().at(0)->GetData());
    const CDurationChunk& lower = *measure.CollectVerticalEvents().back()->GetVoiceChunk(1);
    // The position of a note counts in steps and that of the arc in heights, hence the factor. The
    // arc has to end over the head of the lower voice, or one would read it as belonging there.
    EXPECT_GT(arc.GetEndHeight(false), lower.GetTopNotePosition() * HeightOfStep);
}

TEST_F(ImportedPages, AMarkAtTheLastNoteOfABarKeepsOffTheBarline)
{
    Measures measures;
    // After Start(4) a sixteenth lasts 1 and a bar of 2/4 has eight of them. The mark is written
    // before the last one, where three letters are wider than the room up to the barline.
    for (int bar = 0; bar < 12; ++bar) {
        Text music = bar == 0 ? Start(4, Time("2", 4)) : "";
        for (int note = 0; note < 8; ++note)
            music += (note == 7 ? Direction(Tag("dynamics", Tag("ppp"))) : "") + Note("C5", 1, "16th");
        measures.push_back(music);
    }
    Import(measures);
    for (const SystemLine* line : Part().CollectLines()) {
        line->FirstStaff()->EnsureDisplayItems();
        for (const CMeasure* measure : line->FirstStaff()->GetMeasures()) {
            // A null pointer makes the search begin at the end of the bar. With one mark in each
            // bar it finds that.
            const CMeasureChunk* mark = measure->FindPrevChunkByTag(nullptr, tags::Dynamic);
            ASSERT_NE(mark, nullptr);
            // The mark may move left to stay inside its bar, but the event that belongs to its new
            // place must still be the last one, or it would be played a note too early.
            EXPECT_LE(mark->GetFirstHandleItem()->right, measure->GetDrawnX() + measure->GetSystemWidth());
            EXPECT_EQ(measure->FindEventOfSign(mark->GetPosition()), measure->CollectVerticalEvents().back());
        }
    }
}

TEST_F(ImportedPages, ATempoWordStandsOverTheNotesUnderItsLastLetters)
{
    // The word begins over a low C4, and its last letters reach over the sixteenths of the second
    // beat, which climb to D6. A height that follows from the first note alone would run through
    // them.
    Text music = Note("C4", 4, "quarter");
    for (int beat = 0; beat < 2; ++beat)
        music += Note("D4", 1, "16th", Beam("begin")) + Note("A4", 1, "16th", Beam("continue")) +
                 Note("C6", 1, "16th", Beam("continue")) + Note("D6", 1, "16th", Beam("end"));
    music += Note("C4", 4, "quarter");
    const Text word = Tag("direction", Tag("direction-type", Tag("words", "a tempo")) + Tag("sound tempo='80'"));
    Import({Start(4, Time("4", 4)) + music, music, word + music, music, music, music, music});
    const CMeasure& measure = *Part().GetSystemManager().GetSystem(2)->GetMeasure(0);
    const CMeasureChunk* mark = measure.FindNextChunkByTag(nullptr, tags::TempoSymbol);
    ASSERT_NE(mark, nullptr);
    // D6 stands at step 13, and the word has to be over it.
    EXPECT_GT(static_cast<const CMeasureSimplePosChunk*>(mark)->GetPitch(), HeightAt(13));
}

TEST_F(ImportedPages, WordsThatLeadBackEndAtTheirBarline)
{
    // The words are written behind the last note of the second bar. The sound element beside them
    // asks for a jump back, which ties them to the barline.
    const Text bar = Note("C5", 1, "quarter") + Note("C5", 1, "quarter") + Note("C5", 2, "half");
    Import({Start(1, Time("4", 4)) + bar,
            bar + Tag("direction", Tag("direction-type", Tag("words", "M. D. C.")) + Tag("sound dacapo='yes'"))});
    const CMeasure& measure = *Part().GetSystemManager().GetSystem(1)->GetMeasure(0);
    CMeasureChunk* words = measure.FindNextChunkByTag(nullptr, tags::Text);
    ASSERT_NE(words, nullptr);
    const std::optional<StaffSign> sign = StaffSign::Find(*words);
    // Positions in a bar run up to MeasureWidth, where the barline is. The right end of the words
    // must lie there to within a twentieth of the bar, so that they stand under the bar that they
    // end.
    EXPECT_NEAR(sign->GetStretches().front().to, MeasureWidth, MeasureWidth / 20);
    EXPECT_GT(sign->GetInnerEdge(), HeightAt(9)) << "They are no name, which may touch the staff.";
}

TEST_F(ImportedPages, WordsBehindTheLastNoteBeginWithTheNextBar)
{
    const Text bar = Note("C5", 2, "half") + Note("C5", 2, "half");
    // The direction is read when all notes of its bar have passed, and there is a further bar in
    // the same line. Its place is thus the end of its own bar, where the next one begins.
    Import({Start(1, Time("4", 4)) + bar, bar + Direction(Tag("words", "pizz."), "placement='above'"), bar, bar});
    const CMeasure& measure = *Part().GetSystemManager().GetSystem(1)->GetMeasure(0);
    const CMeasureChunk* words = measure.FindChunkByTag(tags::Text);
    ASSERT_NE(words, nullptr);
    EXPECT_NEAR(words->GetPosition(), MeasureWidth, MeasureWidth / 20);
}

TEST_F(ImportedPages, WordsAtTheEndOfALineBeginEarlierThanRunIntoTheMargin)
{
    const Text note = Note("C5", 2, "half");
    // The first six bars ask to stay in one line and the seventh asks for a new one. The words
    // over the second half of bar 5 therefore stand at the right margin.
    const Text bar = Tag("print new-system='no'") + note + note;
    // The second ones are longer than their bar.
    for (const char* words : {"con fuoco", "poco a poco animato e crescendo, ma non troppo"}) {
        Import({Start(1, Time("4", 4)) + note + note, bar, bar, bar, bar,
                Tag("print new-system='no'") + note + Direction(Tag("words", words), "placement='above'") + note,
                Tag("print new-system='yes'") + note + note, bar, bar, bar, bar, bar});
        // Both rounds import into the same document. The newest part is the last one, while Part()
        // would give that of the first round.
        StaffLine& line = *document.GetScore().GetParts().back()->CollectLines().front()->FirstStaff();
        line.EnsureDisplayItems();
        const CMeasureChunk* text = nullptr;
        for (const CMeasure* measure : line.GetMeasures())
            text = text == nullptr ? measure->FindChunkByTag(tags::Text) : text;
        ASSERT_NE(text, nullptr);
        // The right edge has to come within a staff space of the margin. That holds for the long
        // words as well, which have to begin before their own bar.
        EXPECT_NEAR(text->GetFirstHandleItem()->right, line.GetWidth(), line.GetStaffSpace()) << words;
    }
}

TEST_F(ImportedPages, ARowOfFingeringsKeepsClearOfTheDotUnderIt)
{
    // F5 is on the top line, so its dot moves into the space above, at step 9. Three fingerings
    // side by side form a row that is wide enough to reach over this dot.
    const Text fingers = Notations(Tag("technical", Tag("fingering", 1) + Tag("fingering", 3) + Tag("fingering", 2)));
    Import({Start(2, Time("3", 4)) + Note("F5", 3, "quarter", Tag("dot") + fingers) +
            Note("C5", 3, "quarter", Tag("dot"))});
    CMeasure& measure = *Part().GetSystemManager().GetFirstSystem()->GetMeasure(0);
    const StaffSign row(static_cast<CTextChunk&>(*measure.FindChunkByTag(tags::Text)));
    // Half a staff space over the middle of the dot must stay free under the whole row.
    EXPECT_GE(row.GetExtent().bottom, HeightAt(9) + Steps(1)) << "The dot stands in the space over its line.";
}

/// Strings have the widest numbers: they are in circles.
TEST_F(ImportedPages, StringsOfNeighbouringNotesStandSideBySide)
{
    Text notes;
    // The strings 1 to 4 come in turn. The stems lead down, so that the numbers stand at the heads
    // and not at the ends of stems.
    for (int note = 0; note < 16; ++note)
        notes += Note("G4", 1, "16th", Tag("stem", "down") + Notations(Tag("technical", Tag("string", 1 + note % 4))));
    Import({Start(4, Time("4", 4)) + notes, notes, notes, notes}); // So many fill their lines.
    // A set keeps each height once. Its size of 1 means that no number had to climb over its
    // neighbour.
    std::set<int32_t> heights;
    for (const auto& chunk : Part().GetSystemManager().GetFirstSystem()->GetMeasure(0)->GetChunks()) {
        if (chunk->tag == tags::Text)
            heights.insert(chunk->GetPitch());
    }
    EXPECT_EQ(heights.size(), 1U);
}

TEST_F(ImportedPages, LinesThatAreTooFullForTheirWordsAreBrokenAnew)
{
    Measures measures;
    // The file wants the twelve bars in one line, which their words cannot share. No two words may
    // touch in the end, so the wish of the file has to yield.
    for (int bar = 0; bar < 12; ++bar)
        measures.push_back((bar == 0 ? Start(1, Time("1", 4)) : Tag("print new-system='no'")) +
                           Note("C5", 1, "quarter", Lyric(1, "single", "strengthened")));
    Import(measures);
    EXPECT_GT(Part().CollectLines().size(), 1U);
    for (const auto& bar : Part().GetSystemManager().GetSystems())
        EXPECT_FALSE(HasCrowdedLyrics(*bar->GetMeasure(0), 0)) << bar->GetIndex();
}

TEST_F(ImportedPages, SignsStayAtTheirNotesWhenALineBecomesMany)
{
    constexpr int BarCount = 40;
    Measures measures;
    for (int bar = 0; bar < BarCount; ++bar)
        measures.push_back(
            (bar == 0 ? Start(2, Time("2", 4)) : Text()) +
            (bar % 2 == 0 ? Note("C5", 4, "half") : Note("C5", 2, "quarter") + Note("D5", 2, "quarter")));
    Import(measures);
    // On paper of four times the width many bars share a line. Bars that stand in the middle of a
    // line now will open one later, and get a clef and a key before their first note.
    UsePaper(4);
    const auto measure = [&](int bar) -> CMeasure& { return *Part().GetSystemManager().GetSystem(bar)->GetMeasure(0); };
    // Bar 16 must not open a line yet, or the narrower paper would change nothing for it.
    ASSERT_FALSE(measure(16).GetSystem().OpensLine());
    std::vector<CMeasureChunk*> signs;
    for (int bar = 0; bar < BarCount; ++bar) {
        const CVerticalEventChunk& first = *measure(bar).CollectVerticalEvents().front();
        // The signs are put a little to the right of the first note, by half the clearance at the
        // beginning of the bar. That is near enough to belong to the note, but leaves little
        // reserve when the bar gets narrower.
        const int32_t position = first.GetPosition() + measure(bar).GetLayoutClearance() / 2;
        auto& finger = *CTextChunk::Insert(document.GetTransaction(), measure(bar), position, tags::Text);
        finger.SetTextDataWithUndo(document.GetTransaction(), TextData("1", CETextStyleMgr::DefaultStyle));
        finger.SetPitchWithUndo(document.GetTransaction(), first.GetTop() + Steps(2));
        signs.push_back(&finger);
        signs.push_back(&InsertDynamic(document.GetTransaction(), measure(bar), CDynaSymbolChunk::P, position));
    }
    // The factors multiply: 4 times 0.2 leaves 0.8 of the first width.
    UsePaper(0.2);
    // Time 0 is the first note of the bar. A sign that kept its place on paper instead of its note
    // would have come to a later time.
    for (const CMeasureChunk* sign : signs)
        EXPECT_EQ(sign->GetTime(), 0) << sign->GetMeasure()->GetIndex() << (sign->tag == tags::Text ? " finger" : "");
}

/// A letter over the clef is that of the bar behind it.
TEST_F(ImportedPages, WhatStandsOverTheClefOfALineGoesToTheBarlineWhenOtherBarsComeBeforeIt)
{
    Measures measures;
    for (int bar = 0; bar < 24; ++bar)
        measures.push_back((bar == 0 ? Start(2, Time("4", 4)) : Text()) + Note("C5", 8, "whole"));
    Import(measures);
    // The first bar of the second line is taken, because there a clef stands between the margin
    // and the first note.
    CMeasure& measure = Part().CollectLines().at(1)->FirstStaff()->FirstMeasure();
    // One staff space from the left end of the line lies over the clef. Places there are negative,
    // as they come before the range in which notes stand.
    const int32_t overClef = measure.PositionOfX(measure.GetRowLineSpacing());
    ASSERT_LT(overClef, 0);
    std::vector<CMeasureChunk*> signs;
    for (const RecordTag tag : {tags::Rehearsal, tags::Text}) {
        auto& text = *CTextChunk::Insert(document.GetTransaction(), measure, overClef, tag);
        text.SetTextDataWithUndo(document.GetTransaction(), TextData("solo", CETextStyleMgr::DefaultStyle));
        text.SetPitchWithUndo(document.GetTransaction(), HeightAt(12));
        signs.push_back(&text);
    }
    signs.push_back(&InsertDynamic(document.GetTransaction(), measure, CDynaSymbolChunk::P, overClef));
    // Where a sign stands is given in staff spaces of its own bar, so that the result does not
    // depend on the size of the staves.
    const auto xOf = [](const CMeasureChunk* sign) {
        return sign->GetLinearX() / sign->GetMeasure()->GetRowLineSpacing();
    };
    UsePaper(1.3);
    // On the wider paper more bars fit into the first line, and this one has another before it. A
    // sign that kept its distance from the notes would then stand over that bar's music. It may
    // lie at most two staff spaces before the barline.
    ASSERT_FALSE(measure.GetSystem().OpensLine());
    for (const CMeasureChunk* sign : signs)
        EXPECT_GE(xOf(sign), -2) << sign->tag;
}

/// A file can say of each bar whether it opens a line. That tells how its pages looked, and binds nobody who wants
/// others.
TEST_F(ImportedPages, BreakAnewWhateverTheFileSaidOfEachBarline)
{
    const Text bar =
        Note("C5", 1, "quarter") + Note("D5", 1, "quarter") + Note("E5", 1, "quarter") + Note("F5", 1, "quarter");
    Measures measures;
    // Bars whose number can be divided by four have a print element that says nothing of lines,
    // and the others forbid a new line. So the 24 bars come as six lines of four.
    for (int i = 0; i < 24; ++i)
        measures.push_back((i == 0 ? Start(1, Time("4", 4)) : Text()) +
                           Tag(i % 4 == 0 ? "print" : "print new-system='no'") + bar);
    Import(measures);
    // The refill begins before the change and sees the bars as they were.
    const auto refill = [&](const std::function<void(PageRefill&)>& change) {
        PageRefill pages(document.GetTransaction(), Part());
        change(pages);
    };
    CSystemManager& bars = Part().GetSystemManager();
    const std::vector<std::pair<const char*, std::function<void()>>> edits = {
        {"two to a line", [&] { refill([](PageRefill& pages) { pages.SetBarsPerLine(0, 23, 2); }); }},
        {"six to a line", [&] { refill([](PageRefill& pages) { pages.SetBarsPerLine(0, 23, 6); }); }},
        {"a little larger", [&] { document.GetScore().ScaleWithUndo(document.GetTransaction(), 130); }},
        {"much larger", [&] { document.GetScore().ScaleWithUndo(document.GetTransaction(), 220); }},
        {"narrow paper", [&] { UsePaper(0.6); }},
        {"new bars",
         [&] {
             refill([&](PageRefill& pages) {
                 // Nine bars are put in at index 5, each as wide as bar 4, so that they are
                 // neither empty slivers nor wider than the others.
                 for (int i = 0; i < 9; ++i)
                     bars.InsertSystemWithUndo(document.GetTransaction(), 5, false)
                         ->ResizeWithUndo(document.GetTransaction(), bars.GetSystem(4)->GetNominalWidth());
                 pages.Run();
             });
         }},
    };
    // What is compared are the first bar of each line and the size of its staves. Two layouts that
    // agree in both break their lines in the same places.
    const auto look = [&] {
        Part().Paginate(false);
        std::vector<std::pair<int, int32_t>> lines; // their first bars, and the sizes of their staves
        for (const SystemLine* line : Part().CollectLines())
            lines.emplace_back(line->FirstBar().GetIndex(), line->FirstStaff()->GetStaffSpace());
        return lines;
    };
    const auto linesAfterEdits = [&] {
        // Entry 0 is the score as it is, and then comes one entry for each edit. Every edit is a
        // step of its own that is undone before the next one, so that none of them builds on
        // another.
        std::vector<std::vector<std::pair<int, int32_t>>> lines = {look()};
        for (const auto& [name, edit] : edits) {
            {
                const EditLevel step(document.GetTransaction(), undo::FormatScore);
                edit();
            }
            lines.push_back(look());
            document.GetHistory().Undo();
            EXPECT_EQ(look(), lines.front()) << name;
        }
        return lines;
    };
    const auto ofFile = linesAfterEdits();
    // The layout of the file is kept as long as nobody changes anything: six lines, as it says.
    ASSERT_EQ(ofFile.front().size(), 6U);
    // Now all that the file said about line breaks is wiped out, and the same edits are made
    // again. Equal results show that its words had no influence on them.
    for (const auto& each : bars.GetSystems())
        each->GetStartBarline()->SetParam(CBarlineChunk::LayoutBreakParam, CBarlineChunk::DefaultBreak);
    const auto usual = linesAfterEdits();
    for (size_t i = 0; i < usual.size(); ++i)
        EXPECT_EQ(ofFile[i], usual[i]) << (i == 0 ? "at first" : edits[i - 1].first);
}

TEST_F(ImportedPages, ARestBetweenBeamedNotesKeepsClearOfTheBeam)
{
    Text music = Start(4, Time("4", 4));
    // The rests are the second and the fourth sixteenth of each beat, and the beam runs over the
    // second one. Two of the pitches lie below the middle line and two above it, for stems in both
    // directions.
    for (const char* pitch : {"F4", "D5", "A4", "C5"})
        music += Note(pitch, 1, "16th", Beam("begin")) + Note("r", 1, "16th") + Note(pitch, 1, "16th", Beam("end")) +
                 Note("r", 1, "16th");
    Import({music});
    const std::vector<CVerticalEventChunk*> events =
        Part().GetSystemManager().GetSystem(0)->GetMeasure(0)->CollectVerticalEvents();
    ASSERT_EQ(events.size(), 16U);
    // Of the sixteen events those with the numbers 1, 5, 9 and 13 are the rests between beamed
    // notes. The stem that is compared is that of the note just before.
    for (size_t i = 1; i < events.size(); i += 4) {
        constexpr int32_t Beams = 3 * HeightOfStep; // from the outer edge of two to the inner one
        const CDurationChunk& stem = *events[i - 1]->CollectVoices().front();
        const CDurationChunk& rest = *events[i]->CollectVoices().front();
        ASSERT_TRUE(stem.HasBeam() && rest.tag == tags::Rest);
        // At a stem that leads down the end is its bottom, where the outer edge of the beams lies.
        // The rest has to stay over their inner edge, three steps higher. For stems that lead up
        // it is the other way round.
        if (stem.IsStemDown())
            EXPECT_GT(rest.GetBottom(), stem.GetBottom() + Beams) << i;
        else
            EXPECT_LT(rest.GetTop(), stem.GetTop() - Beams) << i;
    }
}

/// Many files play their trills by notes that are not shown.
TEST_F(ImportedPages, HiddenNotesTakeNoRoom)
{
    const Text eighths = Note("C5", 2, "eighth") + Note("D5", 2, "eighth") + Note("E5", 2, "eighth");
    // The hidden sixteenths begin together with the first eighth and last for two thirds of the
    // bar. If they were given room, the first two eighths would stand further apart than the last
    // two.
    Text hidden;
    for (int i = 0; i < 4; ++i)
        hidden += Tag("note print-object='no'", Tag("pitch", Tag("step", "G") + Tag("octave", 5)) + Tag("duration", 1) +
                                                    Tag("voice", 2) + Tag("type", "16th"));
    Import({Start(4, Time("3", 8)) + eighths + Backup(6) + hidden});
    std::vector<int32_t> shown;
    const CMeasure& measure = *Part().GetSystemManager().GetSystem(0)->GetMeasure(0);
    for (const CVerticalEventChunk* event : measure.CollectVerticalEvents()) {
        const std::vector<CDurationChunk*> voices = event->CollectVoices();
        // Events at which all voices are hidden are passed over. An event with a hidden and a
        // visible note counts, since one sees it.
        if (std::any_of(voices.begin(), voices.end(), [](const CDurationChunk* voice) { return !voice->IsHidden(); }))
            shown.push_back(event->GetPosition());
    }
    ASSERT_EQ(shown.size(), 3U);
    // Three events remain, and both distances between them have to agree to within 5 units.
    EXPECT_NEAR(shown[1] - shown[0], shown[2] - shown[1], 5);
}

/// For the sake of playing, such notes often double the chords of both hands.
/// Also where lines are full, and from a clef before it.
TEST_F(ImportedPages, AnArpeggioKeepsOffTheChordBeforeIt)
{
    const Text arpeggio = Notations(Tag("arpeggiate"));
    Text bar;
    for (int i = 0; i < 8; ++i)
        bar += Note("C5", 1, "eighth", arpeggio) + Note("+E5", 1, "eighth", arpeggio);
    // Each bar has eight eighths, a bass clef, eight more eighths and a treble clef: sixteen
    // eighths for 8/4. So an arpeggio has a chord before it at one place and a clef at another.
    Measures measures(40, bar + Attributes(Clef("F", 4)) + bar + Attributes(Clef("G", 2)));
    measures.front() = Start(2, Time("8", 4)) + measures.front();
    Import(measures);
    StaffLine& line = *Part().CollectLines().front()->FirstStaff();
    line.EnsureDisplayItems();
    const int32_t head = HeadWidth(line.GetStaffSpace(), false);
    // From here on the space is free. It starts lower than any place, and then moves to the right
    // end of each clef within the bar and of each head.
    int32_t freeFrom = INT32_MIN;
    for (const auto& chunk : line.FirstMeasure().GetChunks()) {
        const int32_t x = chunk->GetLinearX();
        // The clef at the very beginning of the bar is left out, as it belongs to the head of the
        // line.
        if (chunk->tag == tags::Clef && chunk->GetPosition() != 0)
            freeFrom = x + CClefChunk::GetWidth(line.GetStaffSpace(), true);
        if (chunk->tag != tags::VerticalEvent)
            continue;
        const HitItem& item = *static_cast<const CVerticalEventChunk&>(*chunk).GetArpeggio()->GetFirstHandleItem();
        // The width of an arpeggio counts in quarters of a head. Taking it off from the right edge
        // gives the left one, which must be beyond whatever stands before it.
        EXPECT_GT(item.right - head * CArpeggioChunk::Width / HeadQuarters, freeFrom) << chunk->GetPosition();
        freeFrom = x + head;
    }
}

TEST_F(ImportedPages, AnArpeggioIsAsLongAsThePrintedChordBesideHiddenNotes)
{
    const Text arpeggio = Notations(Tag("arpeggiate"));
    Text hidden = Note("C4", 4, "half", arpeggio, 2);
    // The tag begins with the five characters of "<note", so that text put in at 5 becomes an
    // attribute of it.
    hidden.insert(5, " print-object='no'");
    Import({Start(2) + Note("E5", 4, "half", arpeggio) + Note("+G5", 4, "half", arpeggio) + Backup(4) + hidden});
    StaffLine& line = *Part().CollectLines().front()->FirstStaff();
    line.EnsureDisplayItems();
    const CArpeggioChunk* arpeggioOfChord = line.FirstMeasure().CollectVerticalEvents().front()->GetArpeggio();
    ASSERT_NE(arpeggioOfChord, nullptr);
    const HitItem& item = *arpeggioOfChord->GetFirstHandleItem();
    // E5 is at step 7 and G5 at step 9, and the sign reaches one step further at either end: from
    // 6 to 10. The hidden C4 at step -2 would have drawn it far below the staff.
    EXPECT_EQ(std::pair(item.top, item.bottom), std::pair(HeightAt(6), HeightAt(10)));
}

/// Such as the rest of an inner voice over a low chord.
TEST_F(ImportedPages, ARestThatWouldStandFarFromTheStaffGoesToTheOtherSide)
{
    // The second voice rests for an eighth between A4 above and a very low F2 in the third voice.
    // Under that the rest would be far away from the staff.
    Import({Start(2, Time("2", 4)) + Note("A4", 4, "half") + Backup(4) + Note("r", 1, "eighth", "", 2) +
            Note("C5", 3, "quarter.", "", 2) + Backup(4) + Note("F2", 4, "half", "", 3)});
    for (const CVerticalEventChunk* event :
         Part().GetSystemManager().GetSystem(0)->GetMeasure(0)->CollectVerticalEvents()) {
        for (const CDurationChunk* voice : event->CollectVoices()) {
            if (voice->tag == tags::Rest && !voice->IsHidden()) {
                // Over the middle line it stands on the side of the upper voice, near the staff.
                EXPECT_GT(static_cast<const CRestChunk*>(voice)->GetPitch(), NotePositionAt(4));
            }
        }
    }
}

TEST_F(ImportedPages, AHairpinUpToTheFirstNoteOfALineEndsBeforeIt)
{
    const auto wedge = [](const char* type, int offset) {
        return Direction(Tag(Text("wedge type='") + type + "'"), Tag("offset", offset));
    };
    const Text music = Note("C5", 8, "half") + Note("D5", 8, "half");
    // In each bar the hairpin of the bar before ends one sixteenth behind the first note, and a
    // new one begins at the half of the bar. Where a line ends between the two, a scrap would
    // remain at the beginning of the next line.
    Measures measures(24, wedge("stop", 1) + wedge("crescendo", 8) + music);
    measures.front() = Start(4, Time("4", 4)) + wedge("crescendo", 8) + music;
    Import(measures);
    const std::vector<SystemLine*> lines = Part().CollectLines();
    // There have to be more than two lines, so that at least two hairpins lead over the end of
    // one.
    ASSERT_GT(lines.size(), 2U);
    for (const auto& hairpin : Part().GetSystemManager().GetStaff(0)->GetSpanners()) {
        const CMeasure* last = hairpin->GetEndMarker()->GetMeasure();
        for (const SystemLine* line : lines)
            EXPECT_NE(last, &line->FirstStaff()->FirstMeasure()) << last->GetIndex();
    }
}

TEST_F(ImportedPages, HairpinsThatLastAsLongAsTheirBarEndTogether)
{
    const Text begin = Direction(Tag("wedge type='crescendo'")), end = Direction(Tag("wedge type='stop'"));
    const Text quarters = Note("C5", 1, "quarter") + Note("D5", 1, "quarter") + Note("E5", 1, "quarter");
    // The upper hairpin ends behind three quarters and the lower one behind a single half with a
    // dot. The number 2 keeps them apart in the file while their times overlap.
    Import({Start(1, Time("3", 4), Tag("staves", 2) + Clef("G", 2) + Clef("F", 4, 2)) + begin + quarters + end +
            Backup(3) + Direction(Tag("wedge type='crescendo' number='2'"), Tag("staff", 2)) +
            Note("C3", 3, "half.", Tag("staff", 2), 2) +
            Direction(Tag("wedge type='stop' number='2'"), Tag("staff", 2))});
    std::vector<int32_t> ends;
    for (const auto& staff : Part().GetSystemManager().GetStaves())
        ends.push_back(staff->GetSpanners().front()->GetEndMarker()->GetPosition());
    // MeasureWidth is the end of the bar. Were the ends to follow from the last note of each hand,
    // they would differ, since the last quarter begins much later than the long note.
    EXPECT_EQ(ends, std::vector<int32_t>({MeasureWidth, MeasureWidth}));
}

/// Narrower ones would be read as accents.
TEST_F(ImportedPages, AHairpinOverOneShortNoteReachesTheNextOne)
{
    Text music;
    // Each beat has a hairpin over its sixteenth alone, and the dotted eighth behind it is
    // outside.
    for (int beat = 0; beat < 4; ++beat)
        music += Direction(Tag("wedge type='crescendo'")) + Note("C5", 1, "16th") +
                 Direction(Tag("wedge type='stop'")) + Note("D5", 3, "eighth.");
    Import({Start(4, Time("4", 4)) + music, music, music, music});
    const CStaff& staff = *Part().GetSystemManager().GetStaff(0);
    int count = 0;
    for (const auto& hairpin : staff.GetSpanners()) {
        if (hairpin->tag != tags::Hairpin)
            continue;
        ++count;
        const int32_t space = staff.GetMeasure(0)->GetRowLineSpacing();
        // What is seen must be at least three staff spaces long. The additional length is given by
        // the extension, which changes nothing in what the hairpin covers.
        EXPECT_GE(hairpin->GetTotalLength() + hairpin->GetEndExtension(space), 3 * space);
        EXPECT_EQ(hairpin->GetCovered().size(), 1U) << "It still makes no other note louder.";
    }
    // Four beats in four bars give sixteen hairpins. Fewer would mean that the import has dropped
    // some.
    EXPECT_EQ(count, 16);
}

TEST_F(ImportedPages, BeamsOverAndUnderLedgerLinesLieInTheStaff)
{
    Text music = Start(8, Time("2", 4));
    // G6 and E6 stand at the steps 16 and 14, G3 and F3 at -5 and -6. Stems of the usual length
    // would end outside the staff, the more so as three beams want room.
    for (const char* pitch : {"G6", "E6", "G3", "F3"})
        music += Note(pitch, 1, "32nd", Beam("begin")) + Note(pitch, 1, "32nd", Beam("continue")) +
                 Note(pitch, 1, "32nd", Beam("continue")) + Note(pitch, 1, "32nd", Beam("end"));
    Import({music});
    for (const CVerticalEventChunk* event :
         Part().GetSystemManager().GetSystem(0)->GetMeasure(0)->CollectVerticalEvents()) {
        const CDurationChunk& stem = *event->CollectVoices().front();
        ASSERT_TRUE(stem.HasBeam());
        // The ends of the stems have to reach the middle line at step 4 from both sides.
        if (stem.IsStemDown())
            EXPECT_LE(stem.GetBottom(), HeightAt(4));
        else
            EXPECT_GE(stem.GetTop(), HeightAt(4));
    }
}

TEST_F(ImportedPages, ARestOverAChordLeavesRoomForTheSlurThatEndsThere)
{
    const auto bar = [](const Text& slur) {
        // The first voice rests over an A4, and a slur may be at that chord. The three bars have
        // its beginning, its end and no slur at all, and are otherwise alike.
        return Note("r", 1, "quarter") + Note("E5", 1, "quarter") + Backup(2) +
               Note("A4", 2, "half", slur.empty() ? "" : Notations(Tag("slur placement='above' type='" + slur + "'")),
                    2);
    };
    Import({Start(1) + bar("start"), bar("stop"), bar("")});
    const auto findRest = [&](int bar) {
        const CMeasure& measure = *Part().GetSystemManager().GetSystem(bar)->GetMeasure(0);
        return measure.CollectVerticalEvents().front()->GetVoiceChunk(0)->GetBottom();
    };
    // The third bar shows where the rest stands without a slur. Under the one that ends in the
    // second bar it must be higher.
    EXPECT_GT(findRest(1), findRest(2));
}

/// Whatever the numbers of the voices are.
TEST_F(ImportedPages, TheRestOfTheHigherVoiceStandsOverTheLowerOne)
{
    // The first voice has B3 with a stem that leads down, so the second one is the higher of the
    // two, as its D4 shows. Its rest comes first, when no note of its own tells the side.
    Import({Start(1, Time("3", 4), Clef("F", 4)) + Note("B3", 2, "half", Tag("stem", "down")) +
            Note("B3", 1, "quarter") + Backup(3) + Note("r", 1, "quarter", "", 2) + Note("D4", 2, "half", "", 2)});
    // The voices count from 0 in the score, so that the second voice of the file has the index 1.
    const CDurationChunk* rest =
        Part().GetSystemManager().GetSystem(0)->GetMeasure(0)->CollectVerticalEvents().front()->GetVoiceChunk(1);
    ASSERT_EQ(rest->tag, tags::Rest);
    // In the bass clef B3 stands at step 9, and the rest has to be over it.
    EXPECT_GT(rest->GetBottom(), HeightAt(9));
}

TEST_F(ImportedPages, ARestMakesWayForTheSlurOfTheOtherHandOnItsStaff)
{
    const auto bar = [](const Text& slur) {
        // The notations are left out when the bar has no slur or the note is not at one of its
        // ends. Both bars thus have the same notes, and the first one shows where the rest stands
        // without a slur.
        const auto note = [&](const Text& pitch, int staff, const Text& beam, const Text& end = "") {
            const Text notations = slur.empty() || end.empty() ? "" : Notations(Tag("slur type='" + end + "'"));
            return Note(pitch, 1, "eighth", Tag("staff", staff) + Beam(beam) + notations, 2);
        };
        return Note("r", 2, "quarter", Tag("staff", 1)) + Note("r", 2, "quarter", Tag("staff", 1)) + Backup(4) +
               note("C3", 2, "begin", "start") + note("G3", 2, "continue") + note("C4", 1, "continue") +
               note("E4", 1, "end", "stop");
    };
    Import({Start(2, Time("2", 4), Tag("staves", 2) + Clef("G", 2) + Clef("F", 4, 2)) + bar(""), bar("slur")});
    const auto findRest = [&](int bar) {
        // The beamed notes are held by the lower staff, even those that are shown on the upper
        // one. The last event of the upper staff is therefore its second rest.
        return Part().GetSystemManager().GetSystem(bar)->GetMeasure(0)->CollectVerticalEvents().back();
    };
    EXPECT_GT(findRest(1)->GetBottom(), findRest(0)->GetBottom());
}

TEST_F(ImportedPages, ASlurPassesOverTheNotesOfAnotherVoiceUnderIt)
{
    const auto slur = [](const Text& type) { return Notations(Tag("slur placement='above' type='" + type + "'")); };
    // Voice 2 waits for five eighths and then has an A5 whose stem leads up, between the two ends
    // of the slur in voice 1. The arc goes down to C5 and would cut through this stem.
    Import({Start(2, Time("4", 4)) + Note("A5", 6, "half.", Tag("stem", "down") + slur("start")) +
            Note("C5", 2, "quarter", slur("stop")) + Backup(8) + Forward(5) +
            Note("A5", 1, "eighth", Tag("stem", "up"), 2)});
    const std::vector<CVerticalEventChunk*> events =
        Part().GetSystemManager().GetSystem(0)->GetMeasure(0)->CollectVerticalEvents();
    const auto& arc = static_cast<CSlurChunkData&>(*Part().GetSystemManager().GetStaff(0)->GetSpanners().front());
    // The last event is the C5 where the slur ends, and the one before it is the note that the arc
    // has to pass.
    const CVerticalEventChunk& passed = *events.at(events.size() - 2);
    const int32_t x = passed.GetLinearX() - events.front()->GetLinearX();
    // The arc counts its own length from its beginning, so the place of the first event is taken
    // off before its height is asked.
    EXPECT_GT(SlurHeightAt(arc.GetPoints(), arc.GetTotalLength(), x), passed.GetTop());
}

TEST_F(ImportedPages, ASlurThatAFileHasTwiceLooksLikeOneUnderALongerSlur)
{
    const auto slurs = [](const Text& type, int first, int last) {
        // Three slurs begin at C4. The first two end at D4 and are alike, while the third goes on
        // to E4 over both of them.
        Text tags;
        for (int number = first; number <= last; ++number)
            tags += Tag("slur number='" + std::to_string(number) + "' type='" + type + "'");
        return Notations(tags);
    };
    Import({Start(1, Time("3", 4)) + Note("C4", 1, "quarter", slurs("start", 1, 3)) +
            Note("D4", 1, "quarter", slurs("stop", 1, 2)) + Note("E4", 1, "quarter", slurs("stop", 3, 3))});
    std::vector<std::array<CPoint, 4>> inner;
    std::array<CPoint, 4> outer;
    for (const auto& spanner : Part().GetSystemManager().GetStaff(0)->GetSpanners()) {
        const auto& slur = static_cast<const CSlurChunkData&>(*spanner);
        // Slurs that cover two notes are the doubled ones, and the long one covers three.
        if (slur.GetCovered().size() == 2)
            inner.push_back(slur.GetPoints());
        else
            outer = slur.GetPoints();
    }
    ASSERT_EQ(inner.size(), 2);
    EXPECT_EQ(inner[0], inner[1]);
    // The stems of such low notes lead up and the slurs lie under them. The outer slur has to
    // begin further down than the inner ones, which is a smaller height.
    EXPECT_LT(outer[CSlurChunkData::Start].y, inner[0][CSlurChunkData::Start].y);
}

TEST_F(ImportedPages, ATrillStandsClearOfASlurThatRisesSteeplyUnderIt)
{
    const Text trill = Notations(Tag("ornaments", Tag("trill-mark")));
    const auto slur = [](const Text& type) { return Notations(Tag("slur placement='above' type='" + type + "'")); };
    // The slur rises from D4 to C6, and the trill stands over the second note, where the arc is
    // already on its way up.
    Import({Start(4, Time("1", 4)) + Note("D4", 1, "16th", Beam("begin") + slur("start")) +
            Note("D4", 1, "16th", Beam("continue") + trill) + Note("A5", 1, "16th", Beam("continue")) +
            Note("C6", 1, "16th", Beam("end") + slur("stop"))});
    const CMeasure& measure = *Part().GetSystemManager().GetSystem(0)->GetMeasure(0);
    const CSlurChunkData* arc = nullptr;
    const CLongChunkData* sign = nullptr;
    for (const auto& spanner : Part().GetSystemManager().GetStaff(0)->GetSpanners()) {
        if (spanner->tag == tags::Slur)
            arc = static_cast<const CSlurChunkData*>(spanner.get());
        if (spanner->tag == tags::Trill)
            sign = spanner.get();
    }
    ASSERT_TRUE(arc != nullptr && sign != nullptr);
    const std::vector<CVerticalEventChunk*> events = measure.CollectVerticalEvents();
    const int32_t space = measure.GetRowLineSpacing(); // The slur begins over the middle of its first head.
    // The sign is taken to be two staff spaces wide. As the arc rises to the right, the right edge
    // of the sign is where the two come nearest.
    const int32_t right = events[1]->GetLinearX() - events[0]->GetLinearX() + 2 * space - space / 2;
    EXPECT_GT(sign->GetBasePitch() - Steps(1.5), SlurHeightAt(arc->GetPoints(), arc->GetTotalLength(), right));
}

TEST_F(ImportedPages, ChordsThatAreMereWordsStandSideBySideOverTheStaff)
{
    // The file puts the words far below the staff by their default-y. They read as chords, though,
    // and have to come out over the staff in spite of that.
    const auto words = [](const Text& text) { return Direction(Tag("words default-y='-84'", text)); };
    Import({Start(2, Time("1", 4)) + words("Bm7(b5)") + Note("C5", 1, "eighth") + words("E7(#5)") +
            Note("C5", 1, "eighth")});
    const CMeasure& measure = *Part().GetSystemManager().GetSystem(0)->GetMeasure(0);
    const CMeasureChunk& first = *measure.FindChunkByTag(tags::Text);
    const CMeasureChunk& second = *measure.FindNextChunkByTag(&first, tags::Text);
    EXPECT_GT(first.GetPitch(), HeightAt(8));
    EXPECT_EQ(first.GetPitch(), second.GetPitch());
    // Equal heights alone would allow them to overlap. More than five staff spaces from one
    // beginning to the other leave room for the letters of the first.
    EXPECT_GT(second.GetLinearX() - first.GetLinearX(), 5 * measure.GetRowLineSpacing());
}

TEST_F(ImportedPages, AWordThatGoesOnInTheNextLineHasItsHyphenThere)
{
    constexpr int BarOfItsEnd = 28; // beyond the second line
    const Text syllable = Lyric(1, "begin", "lei");
    // In the second round a rest follows the first note. The singer then holds nothing, and no
    // hyphen may run through the lines up to the bar where the word ends.
    for (const bool pauses : {false, true}) {
        Measures measures = {Start(1, Time("4", 4)) + Note("C5", 4, "whole", syllable)};
        for (int bar = 1; bar < 40; ++bar)
            measures.push_back(
                Note(pauses && bar == 1 ? "r" : "C5", 4, "whole", bar == BarOfItsEnd ? Lyric(1, "end", "se") : ""));
        Import(measures);
        // Two rounds fill the same document, so the lines are taken from its last part.
        const std::vector<SystemLine*> lines = document.GetScore().GetParts().back()->CollectLines();
        ASSERT_GT(lines.size(), 1);
        EXPECT_EQ(lines[1]->FirstStaff()->HasLyricLines(), !pauses);
    }
}

TEST_F(ImportedPages, ABeamOverABarlineBecomesTwoFlagsWhereALineEnds)
{
    // A dotted quarter and an eighth fill the first bar of 2/4. Each later bar ends an old beam
    // with its first eighth and begins a new one with its last, except for bar 39, which has no
    // follower.
    Measures measures = {Start(2, Time("2", 4)) + Note("C5", 3, "quarter.") + Note("C5", 1, "eighth", Beam("begin"))};
    for (int bar = 1; bar < 40; ++bar)
        measures.push_back(Note("C5", 1, "eighth", Beam("end")) + Note("C5", 2, "quarter") +
                           Note("C5", 1, "eighth", bar < 39 ? Beam("begin") : ""));
    Import(measures);
    for (int bar = 1; bar < 40; ++bar) {
        const CSystem& system = *Part().GetSystemManager().GetSystem(bar);
        const CDurationChunk& first = *system.GetMeasure(0)->CollectVerticalEvents().front()->GetVoiceChunk(0);
        ASSERT_TRUE(first.HasBeam());
        // At the beginning of a line both stems of the beam must be alone in theirs, and elsewhere
        // neither may be. The beam itself stays one object in both cases.
        EXPECT_EQ(first.GetBeam()->IsAloneInLine(first), system.OpensLine()) << bar;
        EXPECT_EQ(first.GetBeam()->IsAloneInLine(*first.GetBeam()->GetFirstStem()), system.OpensLine()) << bar;
    }
}

/// The first note reaches far down, the second one doesn't, and the third one has two marks.
TEST_F(ImportedPages, DynamicsOfNeighbouringNotesStandSideBySide)
{
    const auto mark = [](const Text& letters) { return Direction(Tag("dynamics", Tag(letters))); };
    // C4 with its ledger line pushes the first mark down. The third note has two marks, ff and p,
    // which together take the width up to the fourth note.
    Import({Start(2, Time("2", 4)) + mark("ff") + Note("C4", 1, "eighth") + mark("f") + Note("C5", 1, "eighth") +
            mark("ff") + mark("p") + Note("C5", 1, "eighth") + mark("mf") + Note("C5", 1, "eighth")});
    std::vector<int32_t> heights;
    for (const auto& chunk : Part().GetSystemManager().GetSystem(0)->GetMeasure(0)->GetChunks()) {
        if (chunk->tag == tags::Dynamic)
            heights.push_back(chunk->GetPitch());
    }
    ASSERT_EQ(heights.size(), 5);
    // The second mark goes down with the first, although its own note would let it stand higher.
    EXPECT_EQ(heights[0], heights[1]);
    EXPECT_EQ(heights[2], heights[3]);
    EXPECT_LT(heights[4], heights[3]); // They leave no room for it.
}

/// Two slurs lead from chord to chord, and a lower voice stands under the second one.
TEST_F(ImportedPages, ASlurUnderAChordEndsUnderTheLowerVoiceToo)
{
    const auto chord = [](const Text& type, const Text& pitch) {
        // Each chord has two slurs, of which only the first one is told to lie above. At the
        // second chord a B3 of the lower voice stands under the note.
        const Text slurs =
            Tag("slur number='1' placement='above' type='" + type + "'") + Tag("slur number='2' type='" + type + "'");
        return Note(pitch, 1, "quarter", Tag("stem", "down") + Notations(slurs));
    };
    Import({Start(1) + chord("start", "E4") + chord("stop", "E5") + Backup(2) + Note("r", 1, "quarter", "", 2) +
            Note("B3", 1, "quarter", Tag("stem", "up"), 2)});
    std::vector<int32_t> ends;
    for (const auto& slur : Part().GetSystemManager().GetStaff(0)->GetSpanners())
        ends.push_back(static_cast<CSlurChunkData&>(*slur).GetPoints()[CSlurChunkData::End].y);
    ASSERT_EQ(ends.size(), 2U);
    // One end has to be over the top line. The other must be below step -4, which is under the
    // head of B3 at step -3.
    EXPECT_GT(std::max(ends[0], ends[1]), HeightAt(8));
    EXPECT_LT(std::min(ends[0], ends[1]), HeightAt(-4));
}

TEST_F(ImportedPages, NumbersOfTupletsHaveNoBracketsWhenTheFileWantsHardlyAny)
{
    const auto triplet = [](const Text& bracket) {
        const auto note = [&](const Text& ends) { return Note("C5", 2, "eighth", Triplet() + ends); };
        return note(Notations(Tag("tuplet type='start'" + bracket))) + note("") +
               note(Notations(Tag("tuplet type='stop'")));
    };
    // After Start(6) an eighth of a triplet lasts 2. Each group says of its bracket that it wants
    // none, wants one, or nothing at all.
    const Text without = triplet(" bracket='no'");
    struct Case
    {
        Text others;
        int32_t style;
    };
    const Text with = triplet(" bracket='yes'");
    // The setting holds for the whole score, so the groups vote. One group that wants a bracket
    // beside one that does not is enough to keep them. Among five that want none it is outvoted. A
    // group that says nothing counts for the bracket.
    for (const Case& expected : {Case{"", setting::NoBracket},
                                 {with, setting::FlatBracket},
                                 {triplet(""), setting::FlatBracket},
                                 {with + without + without + without + without, setting::NoBracket}}) {
        CScoreDocument own;
        CEditTransaction building(own, nullptr);
        const Text music = Start(6) + without + expected.others;
        ASSERT_TRUE(MusicXMLImporter(own.GetScore(), progress).Import(building, MakeFile(Score({{music}}))));
        EXPECT_EQ(own.GetPageInt(setting::TupletBracket), expected.style) << expected.others;
    }
}

TEST_F(ImportedPages, TheNumberOfATupletKeepsOffABeamOfTheNextStaff)
{
    // Two groups of sixteenths with stems that lead down have their numbers under the upper staff.
    // The eighths of the lower hand reach up to the same place with stems and beam.
    const auto upper = [](const Text& ends) {
        return Note("C6", 1, "16th", Triplet() + Tag("stem", "down") + Tag("staff", 1) + ends);
    };
    const Text triplet = upper(Notations(Tag("tuplet type='start' bracket='no' placement='below'"))) + upper("") +
                         upper(Notations(Tag("tuplet type='stop'")));
    const auto lower = [](const Text& beam) {
        return Note("C4", 3, "eighth", Tag("stem", "up") + Tag("staff", 2) + Beam(beam), 5);
    };
    Import({Start(6, Time("1", 4), Tag("staves", 2) + Clef("G", 2) + Clef("F", 4, 2)) + triplet + triplet + Backup(6) +
            lower("begin") + lower("end")});
    constexpr int32_t HeightOfNumber = Steps(3);
    // Of both groups the first one is read, which stands over the beginning of the beam.
    const int32_t number = LayoutValues(Part()).Of<TupletHeightSetting>().GetRows().at(0).value;
    const CMeasure& leftHand = *Part().GetSystemManager().GetFirstSystem()->GetMeasure(1);
    const CDurationChunk& stem = *leftHand.CollectVerticalEvents().front()->CollectStems().front();
    ASSERT_LT(number, HeightAt(0));
    // The top of the lower stem is turned into a height of the upper staff, so that both can be
    // compared. The number takes three steps downwards, and half a step must remain between it and
    // the beam.
    EXPECT_GT(number - HeightOfNumber, FindHeightFromAbove(0, stem.GetTop() + Steps(0.5)));
}

/// Under its title the first page has less room than the others.
TEST_F(ImportedPages, TheStavesOfALineThatIsTooHighForItsPageGetSmallerButKeepTheirDistance)
{
    constexpr int StaffCount = 16;
    std::vector<Measures> parts;
    // Sixteen players with loud marks, low A3 and high E6 each need much room, and together more
    // than the first page offers.
    for (int part = 0; part < StaffCount; ++part)
        parts.push_back({Start(1, Time("2", 4)) + Direction(Tag("dynamics", Tag("ff"))) + Note("A3", 1, "quarter") +
                         Note("E6", 1, "quarter")});
    CEditTransaction building(document, nullptr);
    const Text title = Tag("movement-title", "Symphony");
    // The opening tag of the score has sixteen characters, which substr cuts off. It is written
    // anew with the title behind it.
    ASSERT_TRUE(MusicXMLImporter(document.GetScore(), progress)
                    .Import(building, MakeFile("<score-partwise>" + title + Score(parts).substr(16))));
    const SystemLine& line = *Part().CollectLines().front();
    for (const auto& staffLine : line.GetStaffLines()) {
        const CMeasure& measure = staffLine->FirstMeasure();
        // The space over each staff has to be what its bar asks for, to within 5 units. The
        // missing room is to come from the size of the staves and not from these distances.
        EXPECT_NEAR(staffLine->GetSpaceAbove(), measure.GetParam(CMeasure::SpaceAbove), 5);
    }
}

TEST_F(ImportedPages, AHairpinAmongStemsBetweenTwoStavesStandsUnderTheLowerOne)
{
    // The hairpin is written for the upper staff, and its usual place would be between both. There
    // the left hand crosses with stems and a beam from C3 up to G4.
    const auto wedge = [](const Text& type) {
        return Tag("direction", Tag("direction-type", Tag("wedge type='" + type + "'")) + Tag("staff", 1));
    };
    const auto leftHand = [](const Text& pitch, int staff, const Text& beam) {
        return Note(pitch, 1, "eighth", Tag("staff", staff) + Beam(beam), 2);
    };
    Import({Start(2, Time("2", 4), Tag("staves", 2) + Clef("G", 2) + Clef("F", 4, 2)) + wedge("crescendo") +
            Note("C6", 4, "half", Tag("staff", 1)) + wedge("stop") + Backup(4) + leftHand("C3", 2, "begin") +
            leftHand("G3", 2, "continue") + leftHand("E4", 1, "continue") + leftHand("G4", 1, "end")});
    const auto& spanners = Part().GetSystemManager().GetStaff(0)->GetSpanners();
    ASSERT_EQ(spanners.size(), 1U);
    // The height carries flags that tell which staff it counts from. Here it must count from the
    // staff below, and the step that remains has to be under the reference step, so under the
    // lower hand.
    EXPECT_EQ(spanners.front()->GetBasePitch() & HeightFlags, HeightFromStaffBelow);
    EXPECT_LT(StepOf(spanners.front()->GetBasePitch() / HeightOfStep), ReferenceStep);
}

TEST_F(ImportedPages, BeamsBetweenTwoStavesLieHalfwayOnFilledPages)
{
    // The first two notes stand on the staff that the voice comes from and the other two on the
    // other one: 3 - from turns 1 into 2 and 2 into 1.
    const auto voice = [&](int from, const std::vector<const char*>& pitches) {
        Text notes;
        for (size_t i = 0; i < pitches.size(); ++i)
            notes += Note(pitches[i], 1, "eighth",
                          Tag("staff", i < 2 ? from : 3 - from) + Beam(i == 0                   ? "begin"
                                                                       : i + 1 < pitches.size() ? "continue"
                                                                                                : "end"),
                          from);
        return notes;
    };
    const Text fromUpper =
        Direction(Tag("dynamics", Tag("p"))) + voice(1, {"A5", "D5", "F3", "A2"}) + voice(1, {"E5", "A4", "A3", "C3"});
    const Text fromLower = voice(2, {"D3", "A3", "F4", "D5"}) + voice(2, {"A2", "E3", "C5", "E5"});
    Measures measures;
    while (measures.size() < 50) {
        measures.push_back(fromUpper);
        measures.push_back(fromLower);
    }
    measures.front() = Start(2, Time("4", 4), Tag("staves", 2) + Clef("G", 2) + Clef("F", 4, 2)) + fromUpper;
    Import(measures);
    // The lines of a page that is full are moved apart to fill it. A score of one page would not
    // show whether the beams have followed.
    ASSERT_GT(Part().GetPages().size(), 1U);
    for (int staff = 0; staff < 2; ++staff) {
        const auto& beams = Part().GetSystemManager().GetStaff(staff)->GetSpanners();
        // Every other bar has two beams of one hand, so that each staff holds as many beams as
        // there are bars.
        ASSERT_EQ(beams.size(), measures.size());
        for (const auto& spanner : beams) {
            const auto& beam = static_cast<const CBeamChunkData&>(*spanner);
            const SystemLine& line = *Part().FindSystemLineOfBar(beam.GetFirstStem()->GetMeasure()->GetSystem());
            const StaffLine& upper = *line.NormalStaffLine(0);
            const StaffLine& lower = *line.NormalStaffLine(1);
            const int32_t space = upper.GetStaffSpace();
            const int32_t distance = line.GetStaffLineY(lower) - line.GetStaffLineY(upper) - upper.GetHeight();
            // The way from the edge of the own staff to the beam is measured downwards for the
            // upper staff, from its bottom line, and upwards for the lower one, from its top line.
            const int32_t steps = staff == 0 ? HeightAt(0) - beam.GetStartPitch() : beam.GetStartPitch() - HeightAt(8);
            // A step is half a staff space, hence space / 2. When the staves are 3000 apart, the
            // beam has to be about 1500 away from its own, and may miss that by one staff space.
            EXPECT_NEAR(steps / HeightOfStep * space / 2, distance / 2, space) << staff;
            for (const CDurationChunk* stem : beam.GetStems())
                EXPECT_EQ(stem->IsStemDown(), stem->IsAllOnOwnStaff() == (staff == 0));
        }
    }
}

TEST_F(ImportedPages, ChordsOnBothStavesHaveTheirBeamOverTheUpperOne)
{
    const auto chord = [](const Text& beam) {
        // A3 on the lower staff and F4 on the upper one make one chord. Its stem is told to lead
        // up, through the space between the staves.
        return Note("A3", 1, "eighth", Tag("stem", "up") + Tag("staff", 2) + Beam(beam)) +
               Note("+F4", 1, "eighth", Tag("staff", 1));
    };
    Import({Start(2, Time("1", 4), Tag("staves", 2) + Clef("G", 2) + Clef("F", 4, 2)) + chord("begin") + chord("end")});
    const CMeasure& lower = *Part().GetSystemManager().GetSystem(0)->GetMeasure(1);
    for (const CVerticalEventChunk* event : lower.CollectVerticalEvents()) {
        const CDurationChunk& stem = *event->CollectVoices().front();
        ASSERT_TRUE(stem.HasBeam() && !stem.IsAllOnOwnStaff());
        // The stem has to go at least five steps beyond its highest note. If it were measured from
        // A3 alone, it would end between the staves.
        EXPECT_GE(stem.GetTop(), (stem.GetTopNotePosition() + 5) * HeightOfStep);
    }
}

TEST_F(ImportedPages, TheSlurOfAnInnerVoiceLiesAtItsStems)
{
    const auto slur = [](const Text& type) { return Notations(Tag("slur placement='above' type='" + type + "'")); };
    // The file wants the slur above. There the whole C6 of the first voice lies between it and its
    // own notes, so this wish is not followed.
    Import({Start(1, Time("4", 4)) + Note("C6", 4, "whole") + Backup(4) + Note("E4", 1, "quarter", "", 2) +
            Note("F4", 1, "quarter", slur("start"), 2) + Note("G4", 1, "quarter", "", 2) +
            Note("E4", 1, "quarter", slur("stop"), 2)});
    const auto& spanners = Part().GetSystemManager().GetStaff(0)->GetSpanners();
    ASSERT_EQ(spanners.size(), 1U);
    const auto& points = static_cast<CSlurChunkData&>(*spanners.front()).GetPoints();
    EXPECT_LT(points[CSlurChunkData::Start].y, HeightAt(0)) << "over the whole note it would belong to nobody";
    // A negative height of the control point bends the arc downwards. Together with a beginning
    // under the bottom line this makes the slur lie below.
    EXPECT_LT(points[CSlurChunkData::FirstControl].y, 0);
}

TEST_F(ImportedPages, ASlurOverAPhraseKeepsClearOfItsWords)
{
    const auto slur = [](const Text& type) { return Notations(Tag("slur type='" + type + "'")); };
    // Both slurs lead from F4 to G4, whose stems point up, so that both would like to be below.
    // Under the first one both notes have words, under the second one only the note where it
    // begins.
    Import({Start(1, Time("4", 4)) + Note("F4", 1, "quarter", Lyric(1, "single", "one") + slur("start")) +
            Note("G4", 1, "quarter", Lyric(1, "single", "phrase") + slur("stop")) +
            Note("F4", 1, "quarter", Lyric(1, "single", "held") + slur("start")) +
            Note("G4", 1, "quarter", slur("stop"))});
    std::vector<bool> below;
    for (const auto& slur : Part().GetSystemManager().GetStaff(0)->GetSpanners())
        below.push_back(static_cast<CSlurChunkData&>(*slur).GetPoints()[CSlurChunkData::FirstControl].y < 0);
    // The word at the end of the first slur sends it over the notes. At the second one the way
    // beneath is free from its first note on.
    EXPECT_EQ(below, (std::vector<bool>{false, true}));
}

/// The high stroke of a flat stands at its left, where a slur that rises to its note passes.
TEST_F(ImportedPages, ASlurThatRisesSteeplyPassesOverTheStrokeOfAFlat)
{
    const auto slur = [](const Text& type) {
        return Tag("stem", "down") + Notations(Tag("slur placement='above' type='" + type + "'"));
    };
    // The way from C4 to the high B flat is very steep. The slur ends at the head, and the
    // accidental stands to the left of that, right in its path.
    Import({Start(1, Time("2", 4)) + Note("C4", 1, "quarter", slur("start")) +
            Note("Bb6", 1, "quarter", Tag("accidental", "flat") + slur("stop"))});
    const auto& arc = static_cast<CSlurChunkData&>(*Part().GetSystemManager().GetStaff(0)->GetSpanners().front());
    const auto& note = *static_cast<const CStemChunk&>(*arc.GetCovered().back()).GetNotes().front();
    const CNoteChunk::AccidentalExtents flat = note.GetAccidentalExtents();
    const int32_t head = HeadWidth(note.GetMeasure()->GetRowLineSpacing(), false);
    // Widths of accidentals count in quarters of a head. From the end of the arc this leads back
    // to the left edge of the flat, where its stroke is highest.
    const double left = arc.GetTotalLength() + head * (note.GetAccidentalX() - flat.width) / HeadQuarters;
    // One step of air has to remain between the stroke and the arc.
    EXPECT_GT(SlurHeightAt(arc.GetPoints(), arc.GetTotalLength(), left),
              (note.GetPosition() + flat.above + 1) * HeightOfStep);
}

TEST_F(ImportedPages, ASlurThatAFingerOrABowingLiftsAtOneEndDoesNotFallSteeplyToTheOther)
{
    const auto bar = [](const Text& more) {
        return Note("E5", 1, "quarter", Notations(Tag("slur placement='above' type='start'") + more)) +
               Note("D5", 1, "quarter", Notations(Tag("slur placement='above' type='stop'")));
    };
    // The three bars have the same two notes. A fingering and an up-bow stand over the first note
    // in the second and in the third bar, and lift the beginning of their slurs.
    Import({Start(1, Time("2", 4)) + bar(""), bar(Tag("technical", Tag("fingering placement='above'", "3"))),
            bar(Tag("technical", Tag("up-bow")))});
    std::vector<int32_t> ends;
    for (const auto& slur : Part().GetSystemManager().GetStaff(0)->GetSpanners())
        ends.push_back(static_cast<CSlurChunkData&>(*slur).GetPoints()[CSlurChunkData::End].y);
    ASSERT_EQ(ends.size(), 3U);
    // The last note has nothing above it in any of the bars. Its end of the slur still has to rise
    // along with the beginning, compared with the plain first bar.
    EXPECT_GT(ends[1], ends[0]);
    EXPECT_GT(ends[2], ends[0]);
}

TEST_F(ImportedPages, TheMarksOfTwoVoicesStandOutsideOfThem)
{
    const auto accent = [](const Text& stem, const Text& side) {
        return Tag("stem", stem) + Notations(Tag("articulations", Tag("accent placement='" + side + "'")));
    };
    // The file has both accents on the inner sides, under the higher voice and over the lower one,
    // where the voices meet.
    Import({Start(1, Time("1", 4)) + Note("C5", 1, "quarter", accent("up", "below")) + Backup(1) +
            Note("F4", 1, "quarter", accent("down", "above"), 2)});
    for (const CStemChunk* stem :
         Part().GetSystemManager().GetSystem(0)->GetMeasure(0)->CollectVerticalEvents().front()->CollectStems()) {
        // An accent must be on the side of its stem: above when that leads up, below when it leads
        // down, and not on both sides.
        EXPECT_EQ(stem->GetArticulations().HasMarkAbove(), !stem->IsStemDown());
        EXPECT_EQ(stem->GetArticulations().HasMarkBelow(), stem->IsStemDown());
    }
}

TEST_F(ImportedPages, ABeamCoversNoHeadOfALowerVoice)
{
    const Text down = Tag("stem", "down");
    // The file lets all stems lead down, also those of the beamed upper voice. Its beam would then
    // run across the head of E4 in the lower voice.
    Import({Start(2, Time("1", 4)) + Note("C5", 1, "eighth", down + Beam("begin"), 1) +
            Note("B4", 1, "eighth", down + Beam("end"), 1) + Backup(2) + Note("E4", 2, "quarter", down, 2)});
    const std::vector<CVerticalEventChunk*> events =
        Part().GetSystemManager().GetSystem(0)->GetMeasure(0)->CollectVerticalEvents();
    ASSERT_EQ(events.size(), 2U);
    // At the first beat both voices are there. The upper one has to turn its stems up, while the
    // lower one, with the index 1, keeps its own.
    EXPECT_FALSE(events[1]->CollectVoices().front()->IsStemDown());
    for (const CDurationChunk* voice : events[0]->CollectVoices())
        EXPECT_EQ(voice->IsStemDown(), voice->GetVoice() == 1);
}

TEST_F(ImportedPages, ABeamPassesTheLowerHeadOfAnOctaveAroundIt)
{
    const Text down = Tag("stem", "down");
    // An octave from E4 to E5 has its stem up, and the second voice moves inside it with a beam
    // below. The beam would have to cross the lower head at its usual height.
    Import({Start(2, Time("1", 4)) + Note("E4", 2, "quarter", Tag("stem", "up")) +
            Note("+E5", 2, "quarter", Tag("stem", "up")) + Backup(2) +
            Note("D5", 1, "eighth", down + Beam("begin"), 2) + Note("C5", 1, "eighth", down + Beam("end"), 2)});
    const std::vector<CStemChunk*> chords =
        Part().GetSystemManager().GetSystem(0)->GetMeasure(0)->CollectVerticalEvents().front()->CollectStems();
    ASSERT_EQ(chords.size(), 2U);
    constexpr int32_t HalfHead = Steps(1);
    // The stem ends at the outer edge of the beam, and Steps(1) above that is taken as the upper
    // edge. This has to be under the lower half of the head of E4.
    const int32_t upperEdge = chords[1]->GetBottom() + Steps(1);
    EXPECT_LE(upperEdge, chords[0]->GetBottomNotePosition() * HeightOfStep - HalfHead);
}

TEST_F(ImportedPages, ASlurToTheOtherStaffBeginsAtTheHeadBesideTheStemOfAnotherVoice)
{
    const auto slur = [](const Text& type) { return Notations(Tag("slur placement='below' type='" + type + "'")); };
    const auto leftHand = [](const Text& pitch, int staff, const Text& beam, const Text& more = "") {
        return Note(pitch, 1, "eighth", Tag("staff", staff) + Beam(beam) + more, 2);
    };
    // Three voices meet on the lower staff at the first beat. The slur belongs to C3, whose stem
    // leads down, and ends on the upper staff at G4. The stem of the beamed D3 is beside it.
    Import({Start(2, Time("2", 4), Tag("staves", 2) + Clef("G", 2) + Clef("F", 4, 2)) +
            Note("C6", 4, "half", Tag("staff", 1)) + Backup(4) + leftHand("D3", 2, "begin") +
            leftHand("G3", 2, "continue") + leftHand("E4", 1, "continue") + leftHand("G4", 1, "end", slur("stop")) +
            Backup(4) + Note("C3", 4, "half", Tag("stem", "down") + Tag("staff", 2) + slur("start"), 3)});
    const auto& spanners = Part().GetSystemManager().GetStaff(1)->GetSpanners();
    const auto found =
        std::find_if(spanners.begin(), spanners.end(), [](const auto& spanner) { return spanner->tag == tags::Slur; });
    ASSERT_NE(found, spanners.end());
    const auto& arc = static_cast<CSlurChunkData&>(**found);
    constexpr int32_t Near = 4; // steps
    const int32_t head = arc.GetCovered().front()->GetBottomNotePosition();
    // Below C3 there is also its own stem. The slur must not begin at the end of that, but at most
    // four steps under the head.
    EXPECT_GT(arc.GetPoints()[CSlurChunkData::Start].y, (head - Near) * HeightOfStep);
}

TEST_F(ImportedPages, ASlurBeginsAtTheHeadOfAHiddenNoteWhereItsStemWouldStand)
{
    const auto slur = [](const Text& type) { return Notations(Tag("slur placement='above' type='" + type + "'")); };
    // The hidden C5 has a stem that leads up and would end high over the staff. The visible voice
    // has the same pitch with a stem that leads down.
    Text hidden = Note("C5", 2, "half", Tag("stem", "up") + slur("start"));
    hidden.insert(5, " print-object='no'");
    Import({Start(1, Time("4", 4)) + hidden + Note("C5", 2, "half", Tag("stem", "down") + slur("stop")) + Backup(4) +
            Note("C5", 2, "half", Tag("stem", "down"), 2) + Note("r", 2, "half", "", 2)});
    const auto& slurs = Part().GetSystemManager().GetStaff(0)->GetSpanners();
    ASSERT_EQ(slurs.size(), 1U);
    // C5 is at step 5 and its unseen stem would reach well beyond the top line at step 8.
    // Beginning under this line, the slur starts from the head.
    EXPECT_LT(static_cast<CSlurChunkData&>(*slurs.front()).GetPoints()[CSlurChunkData::Start].y, HeightAt(8));
}

/// Its own staff holds it, but the other one shows it.
TEST_F(ImportedPages, ANoteOnTheOtherStaffKeepsThatAwayFromTheOneAboveIt)
{
    const auto beamed = [](const Text& pitch, int staff, const Text& beam) {
        return Note(pitch, 1, "eighth", Tag("staff", staff) + Beam(beam), 2);
    };
    // The third eighth is handed in: G4 lies within the upper staff, while C7 goes eleven steps
    // over its top line. The lower staff holds both of them.
    const auto bar = [&](const Text& pitch) {
        return Note("C5", 4, "half", Tag("staff", 1)) + Backup(4) + beamed("C3", 2, "begin") +
               beamed("G3", 2, "continue") + beamed(pitch, 1, "continue") + beamed("G4", 1, "end");
    };
    // A page break stands between the two bars, so that they are in different lines and each line
    // can have its own space above.
    Import({Start(2, Time("2", 4), Tag("staves", 2) + Clef("G", 2) + Clef("F", 4, 2)) + bar("G4"),
            Tag("print new-page='yes'") + bar("C7")});
    const auto spaceAbove = [&](int bar) {
        return Part().GetSystemManager().GetSystem(bar)->GetMeasure(0)->GetParam(CMeasure::SpaceAbove);
    };
    // The room over the upper staff has to grow by more than a half for a note that this staff
    // does not hold.
    EXPECT_GT(spaceAbove(1), spaceAbove(0) * 3 / 2);
}

TEST_F(ImportedPages, ATieOverTheEndOfALineStopsBeforeTheNewKey)
{
    // The key changes where the new page begins, and the line before it announces that behind its
    // barline. A tie that ran to the end of the line would cross the sharps.
    Import({Start(1, Time("4", 4)) + Note("C5", 4, "whole", Tie("start")),
            Tag("print new-page='yes'") + Attributes(Key(4)) + Note("C5", 4, "whole", Tie("stop"))});
    StaffLine& line = *Part().CollectLines().front()->FirstStaff();
    line.EnsureDisplayItems();
    // The announcement takes up courtesyEnd at the right end of the line. What is left of the
    // width leads to the barline.
    const int32_t barline = line.GetWidth() - line.GetSystemLine().GetColumns().back().courtesyEnd;
    // Without an announcement the two places checked below would say nothing.
    ASSERT_LT(barline, line.GetWidth());
    const int32_t space = line.GetStaffSpace();
    EXPECT_EQ(FindArcsAt(line, barline - space).size(), 1U);
    EXPECT_TRUE(FindArcsAt(line, barline + space).empty());
}

TEST_F(ImportedPages, ATieFromTheLineBeforeBeginsBehindANewMetre)
{
    // The new metre is written behind the clef of the second line, and the rest of the tie comes
    // in from the left there.
    Import({Start(1, Time("4", 4)) + Note("C5", 4, "whole", Tie("start")),
            Tag("print new-page='yes'") + Attributes(Time("2", 4)) + Note("C5", 2, "half", Tie("stop"))});
    StaffLine& line = *Part().CollectLines().at(1)->FirstStaff();
    line.EnsureDisplayItems();
    const int32_t metre = line.FirstMeasure().GetContentLeft();
    const int32_t space = line.GetStaffSpace();
    // Just behind the metre there must still be no arc, but one staff space further it has to be
    // there. Both checks together fix where it begins.
    EXPECT_TRUE(FindArcsAt(line, metre + space / 4).empty());
    EXPECT_EQ(FindArcsAt(line, metre + space).size(), 1U);
}

TEST_F(ImportedPages, ANewClefIsAnnouncedBetweenTheLastNoteAndTheBarlineOfTheLineBefore)
{
    const Text nextLine = Tag("print new-page='yes'");
    // Three lines: the bass clef is new in the second one and simply goes on in the third. So
    // there is one change to announce, not two.
    Import({Start(1, Time("2", 4)) + Note("C5", 1, "quarter") + Note("D5", 1, "quarter"),
            nextLine + Attributes(Clef("F", 4)) + Note("C3", 2, "half"), nextLine + Note("D3", 2, "half")});
    std::vector<const HitItem*> announced;
    for (SystemLine* systemLine : Part().CollectLines()) {
        StaffLine& line = *systemLine->FirstStaff();
        line.EnsureDisplayItems();
        for (const HitItem* item : line.GetDisplayItems()) {
            // Clefs that each line repeats at its beginning have the same flag. Those in the right
            // half of the line are the announcements.
            if (item->GetChunk().tag == tags::Clef && item->Has(HitItem::RepeatedClef) &&
                item->left > line.GetWidth() / 2)
                announced.push_back(item);
        }
    }
    ASSERT_EQ(announced.size(), 1u);
    const StaffLine& line = announced.front()->GetStaffLine();
    EXPECT_EQ(&line, Part().CollectLines().front()->FirstStaff());
    // The clef has to be inside the line and more than two staff spaces behind the beginning of
    // the last note, so that it touches neither the margin nor the head.
    EXPECT_LT(announced.front()->right, line.GetWidth());
    const CVerticalEventChunk& lastNote = *line.FirstMeasure().CollectVerticalEvents().back();
    EXPECT_GT(announced.front()->left, lastNote.GetLinearX() + 2 * line.GetStaffSpace());
}

TEST_F(ImportedPages, AnAnnouncedClefStandsBeforeTheDotsAndStrokesOfTheLastBarline)
{
    const auto roomForClef = [&](const Text& barline) {
        Import({Start(1, Time("2", 4)) + Note("C5", 2, "half") + Tag("barline location='right'", barline),
                Tag("print new-page='yes'") + Attributes(Clef("F", 4)) + Note("C3", 2, "half")});
        const SystemLine& line = *document.GetScore().GetParts().back()->CollectLines().front();
        // The end of the notes' room in the last column is given in staff spaces, because several
        // scores with staves of their own are compared.
        return double(line.GetColumns().back().contentEnd) / line.FirstStaff()->GetStaffSpace();
    };
    const double usual = roomForClef(Tag("bar-style", "light"));
    // A second thin line takes a little more room than a single one. A heavy line with the dots of
    // a repeat takes far more, and the clef has to stay to the left of them all.
    EXPECT_GT(roomForClef(Tag("bar-style", "light-light")), usual + 0.4);
    EXPECT_GT(roomForClef(Tag("bar-style", "light-heavy") + Tag("repeat direction='backward'")), usual + 1.25);
}

TEST_F(ImportedPages, ATieTurnsAwayFromTheNotesOfAnotherVoice)
{
    // The tied B4 is on the middle line with its stem up. Under or over the tie the second voice
    // has one quarter, D5 or D4.
    const auto bar = [](const char* inner) {
        return Note("B4", 2, "half", Tag("stem", "up") + Tie("start")) +
               Note("B4", 2, "half", Tag("stem", "up") + Tie("stop")) + Backup(4) + Note("r", 1, "quarter", "", 2) +
               Note(inner, 1, "quarter", Tag("stem", "down"), 2) + Note("r", 2, "half", "", 2);
    };
    Import({Start(1, Time("4", 4)) + bar("D5"), bar("D4")});
    std::vector<bool> sides;
    for (const auto& spanner : Part().GetSystemManager().GetStaff(0)->GetSpanners()) {
        if (spanner->tag == tags::Tie)
            sides.push_back(static_cast<const CTieChunkData&>(*spanner).IsBelow());
    }
    // With D5 above, the tie goes below; with D4 below, it goes above.
    EXPECT_EQ(sides, std::vector<bool>({true, false}));
}

/// Bars of a piano: the upper hand with two slurred notes, and under it notes of the lower hand.
Text SlurredOver(const Text& guests)
{
    const auto slur = [](const char* type) { return Notations(Tag(Text("slur type='") + type + "'")); };
    // Both notes have stems that lead up, which would draw the slur below them. Backup(2) then
    // leads to the beginning again, where the guests start.
    return Note("B4", 1, "quarter", Tag("stem", "up") + Tag("staff", 1) + slur("start")) +
           Note("A4", 1, "quarter", Tag("stem", "up") + Tag("staff", 1) + slur("stop")) + Backup(2) + guests;
}

TEST_F(ImportedPages, ASlurLeavesTheRoomBelowToTheNotesOfTheOtherHand)
{
    // Both bars have C3 and C4 in the left hand. Only the staff on which C4 is shown differs.
    const auto lower = [](int staff) {
        return Note("C3", 1, "quarter", Tag("staff", 2), 5) + Note("C4", 1, "quarter", Tag("staff", staff), 5);
    };
    Import({Start(1, Time("2", 4), Tag("staves", 2) + Clef("G", 2, 1) + Clef("F", 4, 2)) + SlurredOver(lower(2)),
            SlurredOver(lower(1))});
    std::vector<bool> sides;
    for (const auto& spanner : Part().GetSystemManager().GetStaff(0)->GetSpanners()) {
        if (spanner->tag == tags::Slur)
            sides.push_back(static_cast<const CSlurChunkData&>(*spanner).IsBelow());
    }
    // In the first bar nobody visits the upper staff and the slur can lie below. In the second one
    // C4 stands there, and it has to go over its notes.
    EXPECT_EQ(sides, std::vector<bool>({true, false}));
}

TEST_F(ImportedPages, EqualRestsOfTwoVoicesAreSeenAsOne)
{
    // The voices 1 and 3 both begin with a quarter rest, and D2 in voice 2 sounds with them. Two
    // rests of the same length at two heights would look like two different pauses.
    Import({Start(1, Time("2", 4), Clef("F", 4, 1)) + Note("r", 1, "quarter") + Note("G3", 1, "quarter") + Backup(2) +
            Note("D2", 2, "half", Tag("stem", "down"), 2) + Backup(2) + Note("r", 1, "quarter", "", 3) +
            Note("D3", 1, "quarter", Tag("stem", "down"), 3)});
    std::vector<std::pair<int32_t, int32_t>> places;
    for (const CDurationChunk* voice :
         Part().GetSystemManager().GetSystem(0)->GetMeasure(0)->CollectVerticalEvents().front()->CollectVoices()) {
        if (voice->tag == tags::Rest && !voice->IsHidden())
            places.emplace_back(voice->GetTopNotePosition(), voice->GetShift());
    }
    ASSERT_EQ(places.size(), 2U);
    // Both rests remain, but their heights and shifts agree, so that they cover each other.
    EXPECT_EQ(places[0], places[1]);
}

TEST_F(ImportedPages, SignsAtOneNoteStandAboveEachOtherInTheOrderOfTheirKinds)
{
    Import({Start(1, Time("4", 4)) + Note("A5", 4, "whole"), Note("A5", 4, "whole")});
    CEditTransaction building(document, nullptr);
    CMeasure& measure = *Part().GetSystemManager().GetSystem(0)->GetMeasure(0);
    const int32_t position = measure.CollectVerticalEvents().front()->GetPosition();
    CTextChunk& text = *CTextChunk::Insert(building, measure, position);
    text.SetTextData(TextData("with mute", 0));
    const auto insertLine = [&](RecordTag tag, int32_t kind) {
        // One unit before and one behind the note is the shortest stretch that encloses it and no
        // other note.
        return CLongChunkData::CreateWithUndo(building, tag, kind, {&measure, position - 1}, {&measure, position + 1});
    };
    // The outer ones first, all at their usual heights
    const auto* tempo =
        CSimpleMeasureChunk::InsertWithUndo(building, measure, tags::TempoSymbol, CTempoSymbolChunk::Allegro, position);
    const auto* octaveLine = insertLine(tags::OctaveLine, CAll8ChunkData::OctaveUp);
    const auto* trill = insertLine(tags::Trill, 0);
    Part().Paginate(false);
    PlaceSymbolHeights(Part(), {});
    // From the note upwards the order is trill, octave line, words, tempo. The steps between them
    // leave room for the height of the sign below.
    EXPECT_GT(trill->GetBasePitch(), HeightAt(12));
    EXPECT_GT(octaveLine->GetBasePitch(), trill->GetBasePitch() + Steps(3));
    EXPECT_GT(text.GetPitch(), octaveLine->GetBasePitch() + Steps(6));
    EXPECT_GT(tempo->GetPitch(), text.GetPitch() + Steps(1));
}

TEST_F(ImportedPages, AFermataStandsBeyondTheSignsOfItsNoteUnlessTheseWereMovedOverIt)
{
    const Text fermata = Tag("fermata");
    const Text note = Note("C5", 1, "quarter");
    // The four bars each have a fermata over F5: in the midst of a slur, with a trill, with a
    // fingering, and alone. The last one gives the height to compare with.
    const Text notes = Note("C5", 1, "quarter", Notations(Tag("slur type='start' placement='above'"))) +
                       Note("F5", 1, "quarter", Notations(fermata)) +
                       Note("C5", 1, "quarter", Notations(Tag("slur type='stop'"))) + note;
    const auto held = [&](const Text& sign) { return Note("F5", 4, "whole", Notations(sign + fermata)); };
    Import({Start(1, Time("4", 4)) + notes, held(Tag("ornaments", Tag("trill-mark"))),
            held(Tag("technical", Tag("fingering", 5))), held("")});
    const auto heightOf = [&](int bar, size_t event) {
        const auto events = Part().GetSystemManager().GetSystem(bar)->GetMeasure(0)->CollectVerticalEvents();
        return ExtentOfFermata(*events[event]->CollectVoices().front()).bottom;
    };
    const int32_t atNote = heightOf(3, 0);
    // Bar 0 has its fermata at the event 1, the second quarter, and the other two at their first
    // note.
    for (const auto& [bar, event] : {std::pair(0, 1), {1, 0}, {2, 0}})
        EXPECT_GT(heightOf(bar, event), atNote) << bar;
    for (const auto& spanner : Part().GetSystemManager().GetStaff(0)->GetSpanners()) {
        if (spanner->tag == tags::Trill)
            spanner->SetBasePitch(spanner->GetBasePitch() + Steps(6));
    }
    EXPECT_EQ(heightOf(1, 0), atNote);
}

TEST_F(ImportedPages, TheFermataOfALowerVoiceStandsOverTheUpperOneToo)
{
    const auto held = Notations(Tag("fermata"));
    // The lower voice has its fermata in both bars, the upper one in the second bar only. Whoever
    // has it, the sign goes over the staff.
    const Text lower = Backup(4) + Note("C5", 4, "half", held, 2);
    Import({Start(1, Time("2", 4)) + Note("E5", 4, "half") + lower, Note("E5", 4, "half", held) + lower});
    for (const int bar : {0, 1}) {
        const CMeasure& measure = *Part().GetSystemManager().GetSystem(bar)->GetMeasure(0);
        const auto voices = measure.CollectVerticalEvents().front()->CollectVoices();
        ASSERT_EQ(voices.size(), 2U);
        // The fermata of the lower voice must not stand between the two notes but over the higher
        // one. A step of tolerance is left.
        EXPECT_GT(ExtentOfFermata(*voices[1]).bottom, voices[0]->GetTop() - Steps(1)) << bar;
        if (bar == 1) {
            // In the second bar both voices have a fermata, and their feet have to agree exactly
            // so that a single sign is seen.
            EXPECT_EQ(ExtentOfFermata(*voices[1]).bottom, ExtentOfFermata(*voices[0]).bottom) << "they look like one";
        }
    }
}

TEST_F(ImportedPages, WordsAtABeamThatGoesOnToTheLowerStaffStandOverIt)
{
    const auto beamed = [](const Text& pitch, int staff, const Text& beam) {
        return Note(pitch, 1, "eighth", Tag("staff", staff) + Beam(beam));
    };
    // The beam leads from D5 and C5 on the upper staff down to G3 and E3 on the lower one. The
    // usual place of words, between the staves, is thus taken.
    Import({Start(2, Time("2", 4), Tag("staves", 2) + Clef("G", 2) + Clef("F", 4, 2)) +
            Direction(Tag("words", "legato"), Tag("staff", 1)) + beamed("D5", 1, "begin") +
            beamed("C5", 1, "continue") + beamed("G3", 2, "continue") + beamed("E3", 2, "end")});
    const CMeasureChunk* words = Part().GetSystemManager().GetSystem(0)->GetMeasure(0)->FindChunkByTag(tags::Text);
    ASSERT_NE(words, nullptr);
    EXPECT_GT(words->GetPitch(), HeightAt(8));
}

TEST_F(ImportedPages, NewWordsStandUnderTheNameOfTheComposerHoweverHighTheNotes)
{
    // C7 stands eleven steps over the staff, so that the words over it reach into the region where
    // titles are written.
    const auto hint = Tag("direction placement='above'", Tag("direction-type", Tag("words", "dolcissimo")));
    Import({Start(1, Time("4", 4)) + Note("C5", 4, "whole"), hint + Note("C7", 4, "whole")});
    Part().showTitle = Part().showComposer = true;
    Part().Paginate(false);
    // The second round looks again after a LayoutRenewal has been made at the end of the first.
    // Preparing an edit alone must not turn the words into a heading.
    for (int pass = 0; pass < 2; ++pass) {
        const SystemLine& line = *Part().CollectLines().front();
        auto* words = static_cast<CTextChunk*>(line.FirstStaff()->LastMeasure().FindChunkByTag(tags::Text));
        ASSERT_NE(words, nullptr);
        // Here a height is turned back into a distance on the page: the steps over the top line
        // times the staff space, divided by Steps(2).
        const int32_t reach = (words->GetPitch() - HeightAt(8)) * line.FirstStaff()->GetStaffSpace() / Steps(2);
        // To stand as high as the header and to belong to the page are two questions. These words
        // do the first only, and so the line has to make room for them.
        EXPECT_TRUE(words->StandsInHeader());
        EXPECT_GE(line.FirstStaff()->GetSpaceAbove(), reach) << "they have their room";
        EXPECT_FALSE(BelongsToPage(*words));
        const LayoutRenewal renewal(Part()); // An edit knows them, too.
    }
}

TEST_F(ImportedPages, TheNameOfAMovementStandsOverItsTempoAndOtherWordsUnderIt)
{
    const auto words = [](const Text& text) {
        return Tag("direction placement='above'", Tag("direction-type", Tag("words", text)));
    };
    const Text note = Note("C5", 4, "whole");
    // The first bar has a name with a Roman number after its tempo, the third bar has ordinary
    // words after it. In the file both are written alike.
    Import({Start(1, Time("4", 4)) + words("Allegro") + words("II. Menuetto") + note, note,
            words("Allegro") + words("with mute") + note});
    for (const auto& [bar, isOver] : {std::pair(0, true), {2, false}}) {
        const CMeasure& measure = *Part().GetSystemManager().GetSystem(bar)->GetMeasure(0);
        const CMeasureChunk *text = measure.FindChunkByTag(tags::Text),
                            *tempo = measure.FindChunkByTag(tags::TempoSymbol);
        ASSERT_TRUE(text != nullptr && tempo != nullptr);
        // Only the name may stand more than three steps over the tempo. The same comparison must
        // come out false for the playing hint.
        EXPECT_EQ(text->GetPitch() > tempo->GetPitch() + Steps(3), isOver) << bar;
    }
}

TEST_F(ImportedPages, ATempoKeepsOffTheMetreAndTheBarlinesOfASingleLine)
{
    const Text tempo = Tag("direction placement='above'", Tag("direction-type", Tag("words", "Allegro")));
    const Text rest = Tag("note", Tag("rest measure='yes'") + Tag("duration", 4));
    // A percussion clef on a staff of one line. The metre and the barlines reach beyond this line,
    // so that the usual distance from the top line of a staff is too small.
    const Text oneLine = Tag("clef", Tag("sign", "percussion")) + Tag("staff-details", Tag("staff-lines", 1));
    Import({Start(1, Time("4", 4), oneLine) + tempo + rest, rest, rest});
    const CMeasure& measure = *Part().GetSystemManager().GetSystem(0)->GetMeasure(0);
    auto* mark = dynamic_cast<CMeasureSimplePosChunk*>(measure.FindChunkByTag(tags::TempoSymbol));
    ASSERT_NE(mark, nullptr);
    ASSERT_EQ(measure.GetLineCount(), 1);
    // More than four steps over the extent of the lines have to be free under the tempo.
    EXPECT_GT(StaffSign(*mark).GetExtent().bottom, ExtentOfLines(measure).top + Steps(4));
}

TEST_F(ImportedPages, AFineThatTheUserHasMovedStillMakesWayForTheBracketOfAnEnding)
{
    const Text bar = Note("C5", 4, "whole");
    const Text fine = Tag("direction", Tag("direction-type", Tag("words", "Fine")) + Tag("sound fine='yes'"));
    Import({Start(1, Time("4", 4)) + bar, bar + fine, bar});
    CSystemManager& bars = Part().GetSystemManager();
    CBarlineChunk& barline = *bars.GetSystem(1)->GetEndBarline();
    ASSERT_EQ(barline.GetJumps().size(), 1u);
    CJumpChunk& jump = *barline.GetJumps().front();
    // The jump is lifted by three steps and keeps its distance to the side. It no longer stands
    // where the layout had put it, and may not be taken for something that must not move.
    jump.SetPlace(jump.GetPitch() + Steps(3), jump.GetXOffset());
    CEditTransaction& edit = document.GetTransaction();
    const EditLevel step(edit, undo::InsertEnding);
    // The renewal is made before the edit and run after it. The other tests here that use one keep
    // to this order too.
    LayoutRenewal signs(Part());
    bars.GetSystem(1)->GetStartBarline()->SetEndingNumbersWithUndo(edit, 1);
    barline.SetEndingClosedWithUndo(edit, true);
    signs.RunNearby(edit);
    const StaffLine& line = *Part().CollectLines().front()->FirstStaff();
    // The lower edge of the word has to be at or over the top of the bracket, which is the foot of
    // the brackets plus their height.
    EXPECT_GE(ExtentOfSign(tags::Jump, jump.GetPitch()).bottom, FindFinalFootOfEndings(line) + HeightOfEnding);
}

TEST_F(ImportedPages, NamesAmongTheMusicKeepOffTheStaff)
{
    const auto words = [](const Text& text) {
        return Tag("direction placement='above'", Tag("direction-type", Tag("words", text)));
    };
    const Text note = Note("C5", 4, "whole");
    // A word in small letters and one that looks like the name of a voice stand over equal notes.
    Import({Start(1, Time("4", 4)) + note, words("sung") + note, words("Second Voice") + note});
    const auto findHeight = [&](int bar) {
        return Part().GetSystemManager().GetSystem(bar)->GetMeasure(0)->FindChunkByTag(tags::Text)->GetPitch();
    };
    // Names over the first bar may stand nearer to the staff. Within the music there is no reason
    // for it, so both have to be at the same height.
    EXPECT_EQ(findHeight(2), findHeight(1));
}

TEST_F(ImportedPages, WordsAtOneNoteStandAboveEachOtherAsInTheFile)
{
    const auto words = [](const char* height, const Text& text) {
        return Tag("direction placement='above'",
                   Tag("direction-type", Tag("words default-y='" + Text(height) + "'", text)));
    };
    const Text note = Note("C5", 4, "whole");
    // The second and the third bar have the same two texts in opposite order. What has to decide
    // is the default-y of the file, 60.5 against 20.
    Import({Start(1, Time("4", 4)) + note, words("60.5", "high") + words("20", "low") + note,
            words("20", "low") + words("60.5", "high") + note});
    for (const int bar : {1, 2}) {
        std::map<std::u32string, int32_t> heights;
        for (const auto& chunk : Part().GetSystemManager().GetSystem(bar)->GetMeasure(0)->GetChunks()) {
            // The heights are filed under the text itself, so that it does not matter in which
            // order the bar holds them.
            if (chunk->tag == tags::Text)
                heights[static_cast<const CTextChunk&>(*chunk).GetTextData().lines.front()] = chunk->GetPitch();
        }
        ASSERT_EQ(heights.size(), 2U);
        EXPECT_GT(heights[U"high"], heights[U"low"]) << bar;
    }
}

TEST_F(ImportedPages, AMovementBeginsALineAlsoBehindARepeat)
{
    const Text quarter = Note("C5", 1, "quarter");
    const Text notes = quarter + quarter + quarter + quarter;
    const Text endsRepeat =
        Tag("barline location='right'", Tag("bar-style", "light-heavy") + Tag("repeat direction='backward'"));
    // Two names have a Roman number and begin a movement. Trio has none and goes on where the line
    // is, although a tempo follows it as well.
    for (const auto& [name, isMovement] : {std::pair("II. Menuetto", true), {"III.", true}, {"Trio", false}}) {
        std::vector<Text> bars(20, notes);
        bars.front() = Start(1, Time("4", 4)) + notes;
        // The repeat ends with bar 5, directly before the name. A barline like this could be taken
        // for the end of the line's business and hide that a movement begins.
        bars[5] += endsRepeat;
        bars[6] = Tag("direction placement='above'", Tag("direction-type", Tag("words", name))) +
                  Direction(Tag("words", "Allegro"), Tag("sound tempo='120'")) + notes;
        Import(bars);
        EXPECT_EQ(document.GetScore().GetParts().back()->GetSystemManager().GetSystem(6)->OpensLine(), isMovement)
            << name;
    }
}

TEST_F(ImportedPages, WhereNoChordIsPlayedTheLettersStandAmongTheChordNames)
{
    // A5 rises over the staff in the first bar, and C5 stays inside it in the second. Left to
    // themselves, the letters would stand lower than the chord name.
    Import({Start(1, Time("4", 4)) + Harmony("C", "major") + Note("A5", 4, "whole"),
            Tag("direction placement='above'", Tag("direction-type", Tag("words", "N.C."))) + Note("C5", 4, "whole")});
    const CStaff& staff = *Part().GetSystemManager().GetStaff(0);
    const auto letters = StaffSign::Find(*staff.GetMeasure(1)->FindChunkByTag(tags::Text));
    ASSERT_TRUE(letters);
    // The pitch of a chord name is its lower edge, on which the letters have to stand too.
    EXPECT_EQ(letters->GetExtent().bottom, staff.GetMeasure(0)->FindChunkByTag(tags::GuitarChord)->GetPitch());
}

TEST_F(ImportedPages, ChordsWithoutDiagramsCanShowThoseOfTheLibrary)
{
    Import({Start(1, Time("4", 4)) + Harmony("C", "major") + Note("A5", 4, "whole")});
    const auto& chord = static_cast<const CGuitarChordChunk&>(
        *Part().GetSystemManager().GetStaff(0)->GetMeasure(0)->FindChunkByTag(tags::GuitarChord));
    EXPECT_EQ(chord.GetAppearanceInForce(), setting::ChordNameOnly);
    // The file had no diagram, and at first the name alone is shown. With the setting of the page
    // changed, the chord has to offer strings, which can only come from elsewhere than the file.
    document.SetPageInt(setting::ChordAppearance, setting::ChordNameAndFretboard);
    EXPECT_EQ(chord.GetAppearanceInForce(), setting::ChordNameAndFretboard);
    EXPECT_GT(chord.GetChord().GetStringCount(), 0u);
}

TEST_F(ImportedPages, LargeWordsOverTheFirstNoteBelongToTheMusic)
{
    // Bold and large type at the beginning is what titles look like. C7 lifts the words up to
    // where titles stand as well.
    const Text intro = Tag("words font-weight='bold' font-size='13'", "INTRO:");
    Import({Start(1, Time("4", 4)) + Tag("direction placement='above'", Tag("direction-type", intro)) +
            Note("C7", 4, "whole")});
    const CMeasureChunk* words = Part().GetSystemManager().GetSystem(0)->GetMeasure(0)->FindChunkByTag(tags::Text);
    ASSERT_NE(words, nullptr);
    EXPECT_TRUE(static_cast<const CTextChunk*>(words)->StandsInHeader());
    EXPECT_FALSE(BelongsToPage(*static_cast<const CTextChunk*>(words)));
}

TEST_F(ImportedPages, WordsOverHighNotesOfALowerStaffHaveTheirRoom)
{
    // E7 on the lower staff stands thirteen steps over its top line, and the words are over that.
    // The upper staff has a quiet C5, so that nothing else asks for the space.
    const Text music =
        Note("C5", 4, "whole", Tag("staff", 1)) + Backup(4) +
        Tag("direction placement='above'", Tag("direction-type", Tag("words", "a 2")) + Tag("staff", 2)) +
        Note("E7", 4, "whole", Tag("staff", 2), 5);
    Import({Start(1, Time("4", 4), Tag("staves", 2) + Clef("G", 2, 1) + Clef("G", 2, 2)) + music, music});
    PlaceSymbolHeights(Part(), {}); // Now they stand as high as titles.
    Part().Paginate(false);
    const SystemLine& line = *Part().CollectLines().front();
    const StaffLine &upper = *line.GetStaffLines().front(), &lower = *line.GetStaffLines().back();
    const CMeasureChunk* words = lower.FirstMeasure().FindChunkByTag(tags::Text);
    ASSERT_NE(words, nullptr);
    EXPECT_TRUE(static_cast<const CTextChunk*>(words)->StandsInHeader());
    const int32_t room = line.GetStaffLineY(lower) - line.GetStaffLineY(upper) - upper.GetHeight();
    // The space between the staves is turned into heights of the lower one. It has to be more than
    // the height of the words over that staff.
    EXPECT_GT(room * Steps(2) / lower.GetStaffSpace(), words->GetPitch() - HeightAt(8));
}

/// "sul G" has a capital letter, as names have, and these may stand nearer to the notes.
TEST_F(ImportedPages, WordsUnderAStaffKeepClearOfTheWordsOverThem)
{
    const Text note = Note("C5", 1, "quarter");
    // The first words begin under the first quarter and reach towards the second one, where the
    // crescendo begins. Both lie below the staff.
    Import({Start(1, Time("4", 4)) + Direction(Tag("words", "sul G")) + note + Direction(Tag("words", "cresc.")) +
            note + note + note});
    CMeasure& measure = *Part().GetSystemManager().GetSystem(0)->GetMeasure(0);
    const auto words = StaffSign::Find(*measure.FindChunkByTag(tags::Text));
    ASSERT_TRUE(words);
    // The crescendo is a spanner and not a text, so it is looked up at the staff instead of in the
    // bar.
    const StaffSign crescendo(*Part().GetSystemManager().GetStaff(0)->GetSpanners().front());
    EXPECT_LT(words->GetExtent().top, crescendo.GetExtent().bottom);
}

TEST_F(ImportedPages, TheStrokesOfATremoloCrossNoHeads)
{
    // Each half has its stem from the file and one end of the tremolo, whose three strokes are
    // drawn between the two stems.
    const auto half = [](const char* pitch, const char* stem, const char* type) {
        return Note(pitch, 2, "half",
                    Tag("stem", stem) +
                        Tag("notations", Tag("ornaments", Tag(Text("tremolo type='") + type + "'", 3))));
    };
    const auto stemsOf = [&](int bar) {
        std::vector<bool> down;
        for (const CVerticalEventChunk* event :
             Part().GetSystemManager().GetSystem(bar)->GetMeasure(0)->CollectVerticalEvents())
            down.push_back(event->CollectStems().front()->IsStemDown());
        return down;
    };
    Import({Start(1, Time("4", 4)) + half("A4", "down", "start") + half("G4", "up", "stop"),
            half("C4", "up", "start") + half("C6", "down", "stop")});
    // A4 and G4 are neighbours. With one stem down and the other up the strokes would run across
    // the heads, so the second stem is turned. C4 and C6 are fourteen steps apart, and there the
    // stems stay as they are written.
    EXPECT_EQ(stemsOf(0), std::vector<bool>({true, true}));
    EXPECT_EQ(stemsOf(1), std::vector<bool>({false, true})); // Between these they have room.
}

TEST_F(ImportedPages, TheRestOfABarStandsOverTheNotesThatVisitItsMiddle)
{
    // The upper staff has a rest for the whole bar, and six eighths of the lower hand visit it. In
    // the middle of the bar they climb to E5.
    Text visit =
        Tag("note", Tag("rest") + Tag("duration", 8) + Tag("voice", 1) + Tag("type", "whole") + Tag("staff", 1)) +
        Backup(8);
    const auto beamed = [](const char* pitch, int staff, const char* beam) {
        return Note(pitch, 1, "eighth",
                    Tag("stem", staff == 1 ? "down" : "up") + Tag("staff", staff) + Tag("beam number='1'", beam), 5);
    };
    visit += beamed("C3", 2, "begin");
    for (const char* pitch : {"E4", "G4", "C5", "E5", "C5", "G4"})
        visit += beamed(pitch, 1, "continue");
    visit += beamed("C3", 2, "end");
    const Text own = Note("C3", 4, "half", Tag("staff", 2), 5) + Note("C3", 4, "half", Tag("staff", 2), 5);
    Import({Start(2, Time("4", 4), Tag("staves", 2) + Clef("G", 2, 1) + Clef("F", 4, 2)) + own, visit, own});
    for (const CVerticalEventChunk* event :
         Part().GetSystemManager().GetSystem(1)->GetMeasure(0)->CollectVerticalEvents()) {
        for (const CDurationChunk* chunk : event->CollectVoices()) {
            if (chunk->tag == tags::Rest && !chunk->IsHidden()) {
                // E5 stands at step 7, the highest space of the staff. The rest has to leave its
                // usual place and go over it.
                EXPECT_GT(chunk->GetBottom(), HeightAt(7)) << "the note on the highest space";
            }
        }
    }
}

TEST_F(ImportedPages, ATempoAtTheEndOfALineBeginsEarlierThanRunIntoTheMargin)
{
    const Text tempo =
        Tag("direction", Tag("direction-type", Tag("metronome", Tag("beat-unit", "eighth") + Tag("per-minute", 176))));
    // The line has a single bar, and the mark stands at its second quarter. From there to the
    // margin is less than the mark is wide.
    Import({Start(1, Time("2", 4)) + Note("C5", 1, "quarter") + tempo + Note("C5", 1, "quarter")});
    StaffLine& line = *Part().CollectLines().front()->FirstStaff();
    line.EnsureDisplayItems();
    const CMeasureChunk* mark = line.FirstMeasure().FindChunkByTag(tags::TempoMark);
    ASSERT_NE(mark, nullptr);
    // Its right edge lies exactly at the end of the line, so that it moves no further left than it
    // has to.
    EXPECT_EQ(mark->GetFirstHandleItem()->right, line.GetWidth());
}

TEST_F(ImportedPages, ALongTempoBeforeTheLastBarOfALineStaysInItToo)
{
    const Text tempo = Direction(Tag("words", "Allegro moderato ma non troppo"), Tag("sound tempo='100'"));
    Import({Start(1, Time("2", 4)) + Note("C5", 2, "half"), Note("C5", 2, "half"), tempo + Note("C5", 2, "half"),
            Note("C5", 2, "half")});
    StaffLine& line = *Part().CollectLines().front()->FirstStaff();
    // All four bars have to share the line. If the last one went to the next line, the words in
    // the third would be at the margin for another reason.
    ASSERT_EQ(line.GetMeasures().size(), 4U);
    line.EnsureDisplayItems();
    const CMeasureChunk& word = *line.GetMeasures()[2]->FindChunkByTag(tags::TempoSymbol);
    // The tempo is longer than the rest of the line from its bar on. It has to begin earlier and
    // end at the margin.
    EXPECT_EQ(word.GetFirstHandleItem()->right, line.GetWidth());
}

/// It clears what it passes over, also the notes of bars before its own.
TEST_F(ImportedPages, ALongTempoWordOverTheLastBarsStaysInItsLine)
{
    const Text tempo =
        Tag("direction",
            Tag("direction-type", Tag("words font-weight='bold'", "Tempo di valsa, ma sempre molto espressivo")) +
                "<sound tempo='60'/>");
    const Text bar = Note("C5", 1, "quarter");
    // The tempo is written in the fourth of five short bars, and C7 stands in the third. Pushed
    // back from the margin, the words come to lie over that note.
    Import({Start(1, Time("1", 4)) + bar, bar, Note("C7", 1, "quarter"), tempo + bar, bar});
    StaffLine& line = *Part().CollectLines().front()->FirstStaff();
    ASSERT_EQ(line.GetMeasures().size(), 5U);
    line.EnsureDisplayItems();
    const CMeasureChunk* word = line.GetMeasures()[3]->FindChunkByTag(tags::TempoSymbol);
    ASSERT_NE(word, nullptr);
    EXPECT_LE(word->GetFirstHandleItem()->right, line.GetWidth());
    // C7 is at step 19. A height that looked at the notes from the own bar on would stay far below
    // step 22.
    EXPECT_GT(word->GetPitch(), HeightAt(22)) << "over the high note before it";
}

TEST_F(ImportedPages, ATempoWordAndItsMetronomeMarkStandSideBySide)
{
    const Text tempo = Tag(
        "direction", Tag("direction-type", Tag("words", "Allegro")) +
                         Tag("direction-type", Tag("metronome", Tag("beat-unit", "quarter") + Tag("per-minute", 120))));
    const Text largo = Tag("direction", Tag("direction-type", Tag("words", "Largo")));
    // Largo in the last bar has no mark of the metronome beside it and shows the height that a
    // tempo word has over C6 when it is alone.
    Import({Start(1, Time("4", 4)) + tempo + Note("C6", 4, "whole"), Note("C6", 4, "whole"), Note("C6", 4, "whole"),
            largo + Note("C6", 4, "whole")});
    StaffLine& line = *Part().CollectLines().front()->FirstStaff();
    line.EnsureDisplayItems();
    const CMeasureChunk* alone = line.LastMeasure().FindChunkByTag(tags::TempoSymbol);
    const CMeasureChunk* word = line.FirstMeasure().FindChunkByTag(tags::TempoSymbol);
    const CMeasureChunk* mark = line.FirstMeasure().FindChunkByTag(tags::TempoMark);
    ASSERT_TRUE(word != nullptr && mark != nullptr && alone != nullptr);
    EXPECT_EQ(word->GetPitch(), mark->GetPitch());
    EXPECT_EQ(word->GetPitch(), alone->GetPitch());
    // With equal heights the mark can only stand beside the word, and has to begin at or behind
    // its right edge.
    EXPECT_GE(mark->GetFirstHandleItem()->left, word->GetFirstHandleItem()->right);
}

TEST_F(ImportedPages, ThePedalLinesOfALineOfMusicHaveOneHeight)
{
    const auto held = [](const char* pitch) {
        return Direction(Tag("pedal type='start' line='yes'")) + Note(pitch, 2, "half") + Note(pitch, 1, "quarter") +
               Direction(Tag("pedal type='stop' line='yes'")) + Note(pitch, 1, "quarter");
    };
    // The first pedal lies under C5 and the second one under C3, nine steps below the bottom line.
    // Each for itself would get another height.
    Import({Start(1, Time("4", 4)) + held("C5"), held("C3")});
    std::vector<int32_t> heights;
    for (const auto& spanner : Part().GetSystemManager().GetStaff(0)->GetSpanners()) {
        if (spanner->tag == tags::PedalLine)
            heights.push_back(spanner->GetBasePitch());
    }
    ASSERT_EQ(heights.size(), 2U);
    EXPECT_EQ(heights[0], heights[1]);
}

TEST_F(ImportedPages, ThePedalsOfBothHandsStandUnderTheLowerOne)
{
    const auto pedal = [](const char* type) {
        return Direction(Tag(Text("pedal type='") + type + "'"), Tag("staff", 1));
    };
    // The file gives the pedal to the upper staff, but it holds for what both hands play.
    Import({Start(1, Time("4", 4), Tag("staves", 2) + Clef("G", 2, 1) + Clef("F", 4, 2)) + pedal("start") +
            Note("C5", 4, "whole", Tag("staff", 1)) + pedal("stop") + Backup(4) +
            Note("C3", 4, "whole", Tag("staff", 2), 5)});
    const CMeasureChunk* mark = Part().GetSystemManager().GetSystem(0)->GetMeasure(0)->FindChunkByTag(tags::Pedal);
    ASSERT_NE(mark, nullptr);
    // The flags of the height say that it counts from the staff below.
    EXPECT_EQ(mark->GetPitch() & HeightFlags, HeightFromStaffBelow);
}

TEST_F(ImportedPages, PedalsStandOnlyAsLowAsTheNotesOverThemAsk)
{
    // The pedal is in the first bar. The second note stands in the next bar, in which no pedal
    // sign is printed.
    const auto findHeight = [&](const char* overPedal, const char* elsewhere) {
        CScoreDocument own;
        CEditTransaction building(own, nullptr);
        const Measures music = {Start(1, Time("4", 4)) + Direction(Tag("pedal type='start'")) +
                                    Note(overPedal, 4, "whole"),
                                Note(elsewhere, 4, "whole")};
        EXPECT_TRUE(MusicXMLImporter(own.GetScore(), progress).Import(building, MakeFile(Score({music}))));
        const CSystemManager& manager = own.GetScore().GetParts().front()->GetSystemManager();
        return manager.GetSystem(0)->GetMeasure(0)->FindChunkByTag(tags::Pedal)->GetPitch();
    };
    // A low note in the other bar changes nothing, but one over the sign itself pushes it down. C5
    // in both bars is the measure for the two comparisons.
    EXPECT_EQ(findHeight("C5", "C3"), findHeight("C5", "C5"));
    EXPECT_LT(findHeight("C3", "C5"), findHeight("C5", "C5"));
}

/// The line to its end is not printed.
TEST_F(ImportedPages, TheHeightOfAWordFollowsFromTheNotesUnderItsLetters)
{
    const Text word = Direction(Tag("words", "cresc."));
    const Text low = Note("C5", 2, "half") + Note("C5", 2, "half");
    // Both words stand over the same halves. Behind the first one follows a bar with a low C3,
    // which would matter if the height were found along the whole stretch up to the end of the
    // crescendo.
    Import({Start(1, Time("4", 4)) + word + low, Note("C5", 2, "half") + Note("C3", 2, "half"), word + low, low});
    std::vector<int32_t> heights;
    for (const auto& spanner : Part().GetSystemManager().GetStaff(0)->GetSpanners())
        heights.push_back(spanner->GetBasePitch());
    ASSERT_EQ(heights.size(), 2U);
    EXPECT_EQ(heights[0], heights[1]);
}

TEST_F(ImportedPages, ATieBeginsBehindTheDotThatStandsAtItsHeight)
{
    // The dot of D5 moves from the line into the space above it, where the tie would begin. The
    // dot of C5 stays in its own space, and the tie passes over it.
    const auto tied = [](const Text& pitch) {
        return Note(pitch, 3, "half.", Tie("start")) + Note(pitch, 1, "quarter", Tie("stop"));
    };
    Import({Start(1, Time("4", 4)) + tied("D5"), tied("C5")}); // on a line and in a space
    StaffLine& line = *Part().CollectLines().front()->FirstStaff();
    line.EnsureDisplayItems();
    const auto countArcsAtDot = [&](int bar) {
        const CMeasure& measure = *line.GetMeasures()[bar];
        const CStemChunk& stem = *measure.CollectVerticalEvents().front()->CollectStems().front();
        const int32_t space = line.GetStaffSpace();
        // The place asked for is a quarter of a staff space behind the beginning of the dot. There
        // must be no arc at D5 and one at C5.
        return FindArcsAt(line, measure.GetDrawnX() + stem.GetX() + stem.FindDotPlaces(space).x + space / 4).size();
    };
    EXPECT_EQ(countArcsAtDot(0), 0U);
    EXPECT_EQ(countArcsAtDot(1), 1U);
}

TEST_F(ImportedPages, TheTieOfAnInnerNoteEndsBeforeTheHeadBesideIt)
{
    // F4 and G4 are neighbours and cannot share one side of the stem. G4 is put on the other side,
    // which leaves its place in the column of heads free for a tie to run into.
    const auto chord = [](const Text& tie) {
        return Note("F4", 1, "16th", Tie(tie)) + Note("+G4", 1, "16th", Tie(tie)) + Note("+B4", 1, "16th", Tie(tie));
    };
    for (const int others : {0, 12}) { // The more notes a bar has, the nearer they stand.
        Text music = chord("start") + chord("stop");
        for (int i = 0; i < others; ++i)
            music += Note("C4", 1, "16th");
        CScoreDocument own;
        CEditTransaction building(own, nullptr);
        Measures measures(8, music);
        measures.front() = Start(4, Time("2", 4)) + music;
        ASSERT_TRUE(MusicXMLImporter(own.GetScore(), progress).Import(building, MakeFile(Score({measures}))));
        StaffLine& line = *own.GetScore().GetParts().front()->CollectLines().front()->FirstStaff();
        line.EnsureDisplayItems();
        const CMeasure& measure = *line.GetMeasures().front();
        // The second event is the chord at which the ties end.
        const CStemChunk& stem = *measure.CollectVerticalEvents().at(1)->CollectStems().front();
        ASSERT_FALSE(stem.IsStemDown());
        const int32_t head = HeadWidth(line.GetStaffSpace(), false);
        // At a stem that leads up the heads of the usual side end at the stem. Half a head to the
        // left of it is their middle.
        const int32_t middleOfHead = measure.GetDrawnX() + stem.GetX() - head / 2;
        EXPECT_TRUE(FindArcsAt(line, middleOfHead).empty()) << others;
        // One head further left all three arcs must still be there, so that the ties are not
        // simply cut off long before the chord.
        EXPECT_EQ(FindArcsAt(line, middleOfHead - head).size(), 3U) << others;
    }
}

TEST_F(ImportedPages, ASlurToTheOtherStaffPassesOverTheUpperVoiceWhereItBegins)
{
    const auto slur = [](const Text& type) { return Notations(Tag("slur placement='above' type='" + type + "'")); };
    const Text upper = Tag("staff", 1);
    const Text lower = Tag("staff", 2);
    // The upper voice is a chord from B3 on the lower staff to D4 on the upper one. The slur
    // starts at G3 of the second voice below it and leads up to G4.
    Import({Start(1, Time("2", 4), Tag("staves", 2) + Clef("G", 2) + Clef("F", 4, 2)) +
            Note("B3", 1, "quarter", lower) + Note("+D4", 1, "quarter", upper) +
            Note("G4", 1, "quarter", upper + slur("stop")) + Backup(2) +
            Note("G3", 1, "quarter", lower + slur("start"), 2) + Note("D3", 1, "quarter", lower, 2)});
    const auto& spanners = Part().GetSystemManager().GetStaff(1)->GetSpanners();
    const auto found =
        std::find_if(spanners.begin(), spanners.end(), [](const auto& spanner) { return spanner->tag == tags::Slur; });
    ASSERT_NE(found, spanners.end());
    // In the bass clef B3 stands at step 9. The slur has to begin over the chord, higher than step
    // 13, and not between its notes and G3.
    EXPECT_GT(static_cast<CSlurChunkData&>(**found).GetPoints()[CSlurChunkData::Start].y, HeightAt(13));
}

TEST_F(ImportedPages, ASlurToTheOtherStaffCutsThroughNoOtherVoice)
{
    const auto slur = [](const Text& type) { return Notations(Tag("slur type='" + type + "'")); };
    const auto eighth = [](const Text& pitch, int staff, int voice, const Text& more = "") {
        return Note(pitch, 1, "eighth", Tag("stem", "up") + Tag("staff", staff) + more, voice);
    };
    // The upper staff has four eighths with stems up and under them B3 with its stem down, from
    // which the slur leads down to E3 on the lower staff. Going over the notes would mean crossing
    // the first voice.
    const Text bar = eighth("B3", 1, 1) + eighth("D4", 1, 1) + eighth("F4", 1, 1) + eighth("B4", 1, 1) + Backup(4) +
                     Note("B3", 2, "quarter", Tag("stem", "down") + Tag("staff", 1) + slur("start"), 2) + Backup(2) +
                     Note("r", 1, "eighth", Tag("staff", 2), 5) + eighth("G3", 2, 5) + eighth("F3", 2, 5) +
                     eighth("E3", 2, 5, slur("stop"));
    constexpr int BarCount = 8; // so that the notes stand near each other
    Measures measures(BarCount, bar);
    measures.front() = Start(2, Time("2", 4), Tag("staves", 2) + Clef("G", 2) + Clef("F", 4, 2)) + bar;
    Import(measures);
    int count = 0;
    for (const auto& staff : Part().GetSystemManager().GetStaves()) {
        for (const auto& spanner : staff->GetSpanners()) {
            if (spanner->tag != tags::Slur)
                continue;
            ++count;
            const auto& arc = static_cast<const CSlurChunkData&>(*spanner);
            const int32_t head = arc.GetStemAt(CSlurChunkData::Start).GetBottomNotePosition() * HeightOfStep;
            // The slur begins under the lowest head of its first chord, away from the eighths
            // above.
            EXPECT_LT(arc.GetPoints()[CSlurChunkData::Start].y, head);
        }
    }
    // One slur in each bar has to be found, on whichever staff it is stored.
    EXPECT_EQ(count, BarCount);
}

TEST_F(ImportedPages, TheNumberOfATupletStaysWithTheLowerOfTwoSingers)
{
    const auto note = [](const Text& pitch, const Text& ends) {
        return Note(pitch, 2, "eighth", Triplet() + Tag("stem", "down") + ends, 2);
    };
    // The upper singer has a quarter with a word, the lower one a triplet with stems that lead
    // down. Over the triplet the number would stand among the notes of the other singer.
    Import({Start(6, Time("1", 4)) + Note("C5", 6, "quarter", Tag("stem", "up") + Lyric(1, "single", "Oh")) +
            Backup(6) + note("F4", Notations(Tag("tuplet type='start'"))) + note("G4", "") +
            note("A4", Notations(Tag("tuplet type='stop'")))});
    EXPECT_LT(LayoutValues(Part()).Of<TupletHeightSetting>().GetRows().at(0).value, HeightAt(0));
}

TEST_F(ImportedPages, TheNumberOfATupletStaysOutsideOfBothHands)
{
    const auto note = [](const Text& pitch, int staff, const Text& beam, const Text& tuplet = "") {
        // The ratio is written out here because the notes also need a staff and a beam, and only
        // the outer two carry the tuplet itself.
        const Text ratio = Tag("time-modification", Tag("actual-notes", 3) + Tag("normal-notes", 2));
        return Note(pitch, 2, "eighth", ratio + Tag("staff", staff) + Beam(beam) + tuplet, 5);
    };
    const auto tuplet = [](const Text& type) { return Notations(Tag("tuplet type='" + type + "'")); };
    Import({Start(6, Time("1", 4), Tag("staves", 2) + Clef("G", 2) + Clef("F", 4, 2)) +
            Note("r", 6, "quarter", Tag("staff", 1)) + Backup(6) + note("C3", 2, "begin", tuplet("start")) +
            note("G3", 2, "continue") + note("E4", 1, "end", tuplet("stop"))});
    const auto& spanners = Part().GetSystemManager().GetStaff(1)->GetSpanners();
    const auto found = std::find_if(spanners.begin(), spanners.end(),
                                    [](const auto& spanner) { return spanner->tag == tags::Tuplet; });
    ASSERT_NE(found, spanners.end());
    // The three notes climb from the lower staff to the upper one. Between the staves the number
    // would be amid the beam, so it has to be under the bottom line of the lower staff.
    EXPECT_LT(static_cast<const CTupletChunkData&>(**found).GetStartHeight(), HeightAt(0));
}

TEST_F(ImportedPages, WordsMakeWayForASlurFromTheOtherStaff)
{
    const auto note = [](const Text& pitch, int length, const Text& type, int staff, const Text& more) {
        return Note(pitch, length, type, Tag("staff", staff) + more, 2);
    };
    const Text words = Tag("direction placement='above'", Tag("direction-type", Tag("words", "con sordina")));
    const auto heightOfWords = [&](const Text& start, const Text& stop) {
        // The same bar is imported with and without the ends of the slur. It leads from F4 on the
        // lower staff to F5 on the upper one, over the words.
        CScoreDocument own;
        CEditTransaction building(own, nullptr);
        const Text bar = note("F4", 1, "eighth", 2, Beam("begin") + start) + words +
                         note("A5", 1, "eighth", 1, Beam("end")) + note("A5", 3, "quarter", 1, Tag("dot")) +
                         note("F5", 3, "quarter", 1, Tag("dot") + stop);
        Measures measures(12, bar); // so that the notes stand near each other
        measures.front() = Start(2, Time("4", 4), Tag("staves", 2) + Clef("G", 2) + Clef("G", 2, 2)) + bar;
        EXPECT_TRUE(MusicXMLImporter(own.GetScore(), progress).Import(building, MakeFile(Score({measures}))));
        const CMeasure& measure =
            *own.GetScore().GetParts().front()->GetSystemManager().GetFirstSystem()->GetMeasure(0);
        const CMeasureChunk* found = measure.FindChunkByTag(tags::Expression);
        // The import may store such words as an expression or as a text, and whichever is there is
        // taken. Without either the height is 0.
        found = found == nullptr ? measure.FindChunkByTag(tags::Text) : found;
        return found == nullptr ? 0 : found->GetPitch();
    };
    const auto slur = [](const Text& type) { return Notations(Tag("slur placement='above' type='" + type + "'")); };
    // The slur lies over the notes of the upper staff, and the words have to be more than four
    // steps higher than without it.
    EXPECT_GT(heightOfWords(slur("start"), slur("stop")), heightOfWords("", "") + Steps(4));
}

/// A word beside it would go far beyond the page.
TEST_F(ImportedPages, ASlurFromTheOtherStaffHasNoHeightsBesideTheWordsOfItsOwn)
{
    const auto note = [](const Text& pitch, int staff, const char* slur) {
        return Note(pitch, 2, "half", Tag("staff", staff) + Notations(Tag(Text("slur type='") + slur + "'")), 2);
    };
    Import({Start(1, Time("4", 4), Tag("staves", 2) + Clef("G", 2) + Clef("F", 4, 2)) +
            Note("C5", 4, "whole", Tag("staff", 1)) + Backup(4) + note("C4", 1, "start") + note("G3", 2, "stop")});
    for (const auto& measure : Part().GetSystemManager().GetFirstSystem()->GetMeasures()) {
        // Points of a slur are asked for on both staves. Fifty steps around the middle line are
        // far more than the music needs, and still rule out heights that come from carrying an arc
        // on beyond its ends.
        ForEachPointOfSlurs(*measure, [](int32_t, int32_t height) { EXPECT_NEAR(height, HeightAt(4), Steps(50)); });
    }
}

/// In each line it has only the notes of that line to pass over.
TEST_F(ImportedPages, ASlurToTheOtherStaffOfTheNextLineStaysNearItsNotes)
{
    const auto lower = [](const Text& pitch, int staff, const char* slur) {
        return Note(pitch, 4, "whole", Tag("staff", staff) + Notations(Tag(Text("slur type='") + slur + "'")), 2);
    };
    const Text upper = Note("C5", 4, "whole", Tag("staff", 1)) + Backup(4);
    // The slur begins on the lower staff, and its end is on the upper staff of the next page. No
    // notes of both places stand beside each other on paper.
    Import({Start(1, Time("4", 4), Tag("staves", 2) + Clef("G", 2) + Clef("F", 4, 2)) + upper + lower("G3", 2, "start"),
            Tag("print new-page='yes'") + upper + lower("E4", 1, "stop")});
    ASSERT_EQ(Part().CollectLines().size(), 2U);
    const auto& spanners = Part().GetSystemManager().GetStaff(1)->GetSpanners();
    const auto found =
        std::find_if(spanners.begin(), spanners.end(), [](const auto& spanner) { return spanner->tag == tags::Slur; });
    ASSERT_NE(found, spanners.end());
    constexpr int32_t Near = 8 * HeightOfStep;
    // The first control point bends the arc. If it were raised as if the upper staff had to be
    // reached in the same line, it would go beyond eight steps.
    EXPECT_LT(static_cast<CSlurChunkData&>(**found).GetPoints()[CSlurChunkData::FirstControl].y, Near);
}

TEST_F(ImportedPages, LinesStandNearerWhereHighAndLowNotesDoNotMeet)
{
    constexpr int BarCount = 100;
    const auto countLines = [&](const Text& bar) {
        Measures measures(BarCount, bar);
        measures.front() = Start(1, Time("4", 4)) + bar;
        CScoreDocument own;
        CEditTransaction building(own, nullptr);
        EXPECT_TRUE(MusicXMLImporter(own.GetScore(), progress).Import(building, MakeFile(Score({measures}))));
        const auto& pages = own.GetScore().GetParts().front()->GetPages();
        for (const auto& page : pages)
            EXPECT_EQ(page->GetLines().front()->GetSpaceBeforeLine(), 0) << "nothing is above the first line";
        return pages.front()->GetLines().size();
    };
    // Both kinds of music reach from C3 to C7 and differ in where they do so. In the first one
    // each chord has both notes. In the second one the high note comes on the first half and the
    // low one on the second.
    const size_t meeting =
        countLines(Note("C7", 2, "half") + Note("+C3", 2, "half") + Note("C7", 2, "half") + Note("+C3", 2, "half"));
    const size_t apart = countLines(Note("C7", 2, "half") + Note("C3", 2, "half"));
    // Under a low note of one line the next line has a low one as well, and the high ones are also
    // under each other. So the lines can interlock, and more of them fit on the page.
    EXPECT_GT(apart, meeting);
}

/// In one line of music the hands cross, so that its staves stand far apart.
TEST_F(ImportedPages, LinesStandOutFromTheirStavesAlsoOnALastPage)
{
    const auto bar = [](const Text& right, const Text& left) {
        return Note(right, 4, "whole", Tag("staff", 1)) + Backup(4) + Note(left, 4, "whole", Tag("staff", 2), 5);
    };
    Measures measures(40, bar("C5", "C3"));
    measures.front() = Start(1, Time("4", 4), Tag("staves", 2) + Clef("G", 2) + Clef("F", 4, 2)) + bar("C5", "C3");
    // In the last bar the right hand has A3, four steps under its staff, and the left hand D5, far
    // over its own. Only the line with this bar needs the wide space.
    measures.back() = bar("A3", "D5");
    Import(measures);
    // A single page is a last page too, and this one is not filled to the bottom.
    ASSERT_EQ(Part().GetPageCount(), 1);
    ExpectLinesToStandOut();
}

/// Its page is full, and the lines below can spare something.
TEST_F(ImportedPages, ALineWhoseStavesStandFarApartStandsAsFarFromTheNextLine)
{
    const auto bar = [](const Text& right, const Text& left) {
        return Note(right, 4, "whole", Tag("staff", 1)) + Backup(4) + Note(left, 4, "whole", Tag("staff", 2), 5);
    };
    Measures measures(60, bar("C5", "C3"));
    // Here the hands cross in the first bar, and the page is full. The distance that keeps the
    // lines apart has to follow the widest staves, although the other lines have theirs close
    // together.
    measures.front() = Start(1, Time("4", 4), Tag("staves", 2) + Clef("G", 2) + Clef("F", 4, 2)) + bar("D3", "D5");
    Import(measures);
    const auto& lines = Part().GetPages().front()->GetLines();
    const SystemLine &first = *lines[0], &second = *lines[1];
    const int32_t foot = first.GetStaffLineY(*first.LastStaff());
    // From the lower staff of the first line to the upper one of the second it must be more than
    // 1.1 times as far as between the two staves: with 5000 between these, more than 5500.
    EXPECT_GT(second.GetStaffLineY(*second.FirstStaff()) - foot,
              (foot - first.GetStaffLineY(*first.FirstStaff())) * 11 / 10);
}

/// The verses under the uppermost staff hold it away from the others, however near those may move together.
TEST_F(ImportedPages, LinesStandOutWhereAnotherOneWouldNearlyFitOnThePage)
{
    Text verses;
    for (int verse = 1; verse <= 4; ++verse)
        verses += Tag("lyric number='" + std::to_string(verse) + "'", Tag("text", "la"));
    std::vector<Measures> parts(5, Measures(70, Note("C5", 4, "whole")));
    // Four verses hang under the first of five players, and the others have no words. The space
    // under that staff can therefore hardly shrink when the lines are pressed together.
    parts.front() = Measures(70, Note("C5", 4, "whole", verses));
    for (Measures& part : parts)
        part.front() = Start(1, Time("4", 4)) + part.front();
    CEditTransaction building(document, nullptr);
    ASSERT_TRUE(MusicXMLImporter(document.GetScore(), progress).Import(building, MakeFile(Score(parts))));
    ExpectLinesToStandOut();
}

/// Names as short as those of a song leave the first line nearly as wide as the others.
TEST_F(ImportedPages, TheFirstLineIsAsWideAsItsNamesAllow)
{
    const auto findIndent = [&](const Text& name) {
        const Text measure = Start(1, Time("4", 4)) + Note("C5", 4, "whole");
        Text file = Score({{measure}, {measure}});
        const Text usual = Tag("part-name", "Player");
        // Only the first of both names is replaced, since find stops there. The second player
        // keeps the name Player, which is short.
        file.replace(file.find(usual), usual.size(), Tag("part-name", name));
        CScoreDocument own;
        CEditTransaction building(own, nullptr);
        EXPECT_TRUE(MusicXMLImporter(own.GetScore(), progress).Import(building, MakeFile(file)));
        return own.GetScore().GetParts().front()->GetPages().front()->GetLines().front()->GetLeftIndent();
    };
    const int32_t ofLongest = findIndent("Clarinet in B flat (ossia Viola) and Bass clarinet");
    // The indent grows with the longest name, but less than a fixed one would take: for Alto it
    // has to be less than half of that for the longest name.
    EXPECT_LT(findIndent("Alto"), ofLongest / 2);
    EXPECT_GT(findIndent("Violoncello"), findIndent("Alto"));
    EXPECT_LT(findIndent("Violoncello"), ofLongest);
}

TEST_F(ImportedPages, ASubtitleKeepsOffTheNameOfTheComposer)
{
    const Text composer = "Wolfgang Amadeus Mozart, called the Younger (1791 - 1844)";
    const auto credit = [](const Text& height, const Text& text) {
        return Tag("credit", Tag("credit-words justify='center' default-y='" + height + "'", text));
    };
    // The file has the title twice, as the name of the movement and as the higher credit. The
    // lower credit is the subtitle, and the long name of the composer reaches towards it from the
    // side.
    const Text header = Tag("movement-title", "Rondo") +
                        Tag("identification", Tag("creator type='composer'", composer)) + credit("1500", "Rondo") +
                        credit("1400", "from his first sonata");
    Text file = Score({{Start(1, Time("4", 4)) + Note("C5", 4, "whole")}});
    file.insert(file.find("<part-list"), header);
    CEditTransaction building(document, nullptr);
    ASSERT_TRUE(MusicXMLImporter(document.GetScore(), progress).Import(building, MakeFile(file)));
    const ScorePage& page = *Part().FirstPage();
    const std::vector<PlacedText> texts = FindHead(page);
    // One text is left in the head: the subtitle. The credit that repeats the title must not
    // become a second one.
    ASSERT_EQ(texts.size(), 1U);
    const CRect& box = texts.front().box;
    // The lower edge of the text is followed from left to right in steps of a millimetre. No
    // heading of the page may be found at any of these points.
    for (int32_t x = box.left; x <= box.right; x += UnitsPerMillimetre)
        EXPECT_EQ(page.HeadingAt({x, box.bottom}), std::nullopt);
}

TEST_F(ImportedPages, SmallWordsGrowWithTheStavesUntilTheyCanBeRead)
{
    Measures measures(40, Note("C5", 4, "whole", Lyric(1, "single", "sing")));
    measures.front() = Start(1, Time("4", 4)) + measures.front();
    Import(measures);
    int32_t& height = document.GetScore().textStyles.styles[CETextStyleMgr::LyricStyle].font.height;
    // At 120 per cent 11 becomes 13.2 and is stored as 13. At 150 per cent it stops at the
    // readable size. Words of 18 are beyond that already and stay.
    for (const auto& [before, percent, after] : {std::tuple(11, 120, 13), {11, 150, ReadableLyrics}, {18, 150, 18}}) {
        height = -before;
        document.GetScore().ScaleWithUndo(document.GetTransaction(), percent);
        EXPECT_EQ(height, -after) << before << " at " << percent << " %";
        // The staves are scaled back before the next case, to about their old size: 10000 / 150 is
        // 66 per cent in whole numbers. The height of the words is set anew anyway.
        document.GetScore().ScaleWithUndo(document.GetTransaction(), 10000 / percent);
    }
}

/// Whether or not its lines have been filled anew meanwhile, as by a transposition.
TEST_F(ImportedPages, MusicThatLeavesItsScanKeepsItsLinesAndTheSizeOfItsWords)
{
    Text bar;
    for (int note = 0; note < 4; ++note)
        bar += Note("C5", 1, "quarter", Lyric(1, "single", "sing"));
    Measures measures(24, bar);
    measures.front() = Start(1, Time("4", 4)) + bar;
    CEditTransaction building(document, nullptr);
    const CString file = MakeFile(Score(std::vector<Measures>(6, measures)));
    ASSERT_TRUE(MusicXMLImporter(document.GetScore(), progress).Import(building, file));
    // The setup of the paper is kept before the pages of the scan are added, as the score returns
    // to it later.
    const DocumentPageSetup onPaper = Part().pageSetup;
    // There is a page of the scan for each line. With two fifths of the usual height it has no
    // room for a second one.
    for (size_t line = 0; line < Part().CollectLines().size(); ++line) { // Each fills a page.
        PageFormat scanned = onPaper.GetPageFormat(0);
        scanned.height = scanned.height * 2 / 5;
        Part().pageSetup.AddRecognizedPage(scanned);
    }
    Part().pageSetup.mode = DocumentPageSetup::FromRecognition;
    // The assignment yields the field itself, so that the reference shows later changes as well.
    // The size is three quarters of the readable one, which would tempt a change of layout to
    // enlarge it.
    const int32_t& height = document.GetScore().textStyles.styles[CETextStyleMgr::LyricStyle].font.height =
        -ReadableLyrics * 3 / 4;
    Part().Relayout();
    const auto findLines = [&] {
        std::vector<int> starts;
        for (const SystemLine* line : Part().CollectLines())
            starts.push_back(line->FirstBar().GetIndex());
        return starts;
    };
    const std::vector<int> lines = findLines();
    const int32_t before = height;
    Part().SetPageSetupWithUndo(document.GetTransaction(), onPaper, true);
    EXPECT_FALSE(Part().pageSetup.FollowsScan());
    // On paper the lines have to begin with the same bars as in the scan, and the words keep their
    // small size.
    EXPECT_EQ(findLines(), lines);
    EXPECT_EQ(height, before);
}

/// The titles of its pieces, and the lines that no longer fit, take room from pages that were full without them.
TEST_F(ImportedPages, TheLinesOfABookThatLeavesItsScanStandOutFromTheirStaves)
{
    constexpr int BarsOfPiece = 24, PieceCount = 4;
    Text bar;
    for (int note = 0; note < 4; ++note)
        bar += Note("C5", 1, "quarter");
    Measures measures(BarsOfPiece * PieceCount, bar);
    measures.front() = Start(1, Time("4", 4)) + bar;
    CEditTransaction building(document, nullptr);
    const CString file = MakeFile(Score(std::vector<Measures>(4, measures)));
    ASSERT_TRUE(MusicXMLImporter(document.GetScore(), progress).Import(building, file));
    const DocumentPageSetup onPaper = Part().pageSetup;
    for (int page = 0; page < PieceCount; ++page) {
        // The pages of the scan are a quarter wider and higher than the paper. What filled them
        // has to be pressed together when the score comes to paper.
        PageFormat scanned = onPaper.GetPageFormat(0);
        scanned.width = scanned.width * 5 / 4;
        scanned.height = scanned.height * 5 / 4;
        Part().pageSetup.AddRecognizedPage(scanned);
        CSystem& first = *Part().GetSystemManager().GetSystem(page * BarsOfPiece);
        // The first piece needs no break before it and no heading of its own here. The other three
        // begin with a final barline, a new page and a title.
        if (page == 0)
            continue;
        first.GetStartBarline()->SetParam(CBarlineChunk::KindParam, CBarlineChunk::Final);
        first.GetStartBarline()->SetParam(CBarlineChunk::LayoutBreakParam, CBarlineChunk::BreakPage);
        AddHeadingOfPiece(building, *first.GetMeasure(0), TextData("Another Psalm", CETextStyleMgr::TitleStyle));
    }
    Part().pageSetup.mode = DocumentPageSetup::FromRecognition;
    Part().Relayout();
    Part().SetPageSetupWithUndo(document.GetTransaction(), onPaper, true);
    ExpectLinesToStandOut();
}

/// Whoever needs large print needs it on any paper, again and again.
TEST_F(ImportedPages, StavesThatTheUserHasEnlargedStaySoOnOtherPaper)
{
    const Text bar = Note("C5", 1, "quarter") + Note("G5", 1, "quarter") + Note("D5", 2, "half");
    Measures measures(60, bar);
    measures.front() = Start(1, Time("4", 4)) + bar;
    Import(measures);
    CScore& score = document.GetScore();
    const int32_t usualMark = score.textStyles.GetStyle(CETextStyleMgr::RehearsalStyle).font.height;
    score.ScaleWithUndo(document.GetTransaction(), 200);
    // Marks for rehearsals are doubled together with the staves. That shows that the whole print
    // has become larger, not only its lines.
    EXPECT_EQ(score.textStyles.GetStyle(CETextStyleMgr::RehearsalStyle).font.height, 2 * usualMark);
    const CMeasure& measure = *Part().GetSystemManager().GetStaff(0)->GetMeasure(0);
    const int32_t space = measure.GetParam(CMeasure::LineSpacing);
    // The staves must really be larger than the default by more than a half. Otherwise the loop
    // would not show whether an enlarged size survives.
    ASSERT_GT(space, CMeasure::DefaultLineSpacing * 3 / 2);
    // Each factor applies to the paper before it, so that the widths are 1.4, 1, 1.2 and 1.68
    // times the first one. After each change the staves may differ by 2 units at most.
    for (const double width : {1.4, 1 / 1.4, 1.2, 1.4}) {
        UsePaper(width);
        EXPECT_NEAR(measure.GetParam(CMeasure::LineSpacing), space, 2) << width;
    }
}

TEST_F(ImportedPages, SizesOfTextsThatTheUserHasChosenStayOnOtherPaper)
{
    const Text bar = Note("C5", 2, "half", Lyric(1, "single", "so")) + Note("D5", 2, "half");
    Measures measures(60, bar);
    measures.front() = Start(1, Time("4", 4)) + bar;
    Import(measures);
    std::vector<tagETextStyle>& styles = document.GetScore().textStyles.styles;
    const int32_t usualTitle = styles[CETextStyleMgr::TitleStyle].font.height;
    // One size is smaller than words usually are and one is larger. Neither may be corrected when
    // the paper changes.
    for (const int32_t words : {11, 20}) {
        for (const auto style : {CETextStyleMgr::LyricStyle, CETextStyleMgr::ComposerStyle})
            styles[style].font.height = -words;
        // Each change is followed by its opposite, narrow and back, then wide and back.
        for (const double width : {0.66, 1 / 0.66, 1.4, 1 / 1.4}) {
            UsePaper(width);
            for (const auto style : {CETextStyleMgr::LyricStyle, CETextStyleMgr::ComposerStyle})
                EXPECT_EQ(styles[style].font.height, -words) << style << " on paper " << width << " times as wide";
        }
        // The style of the titles was not touched by the user and must come out as it was, too.
        EXPECT_EQ(styles[CETextStyleMgr::TitleStyle].font.height, usualTitle);
    }
}

TEST_F(ImportedPages, StavesAndLinesThatTheUserMovesTogetherKeepOffTheNotesAndSignsOfTheNext)
{
    // The right hand goes from A3 to C7 with a mark below it, and the left hand from A4, high over
    // its staff, down to E1. So neighbouring staves and neighbouring lines reach for each other at
    // different notes.
    const Text dynamic = Direction(Tag("dynamics", Tag("pp")), Tag("staff", 1));
    const Text bar = dynamic + Note("A3", 2, "half", Tag("staff", 1)) + Note("C7", 2, "half", Tag("staff", 1)) +
                     Backup(4) + Note("A4", 2, "half", Tag("staff", 2), 2) + Note("E1", 2, "half", Tag("staff", 2), 2);
    std::vector<Text> bars(40, bar);
    bars.front() = Start(2, Time("4", 4), Tag("staves", 2) + Clef("G", 2) + Clef("F", 4, 2)) + bar;
    Import(bars);
    // The user asks for nearly no distance at all. What the notes and signs need must be kept in
    // spite of that.
    Part().SetSpacing(document.GetTransaction(), 0, 100, 100);
    Part().Paginate(false);
    const auto findY = [](const StaffLine& staffLine, int32_t height) {
        // On the page distances grow downwards, while heights grow upwards. So the steps below the
        // top line are added to the place of the staff.
        return staffLine.GetSystemLine().GetStaffLineY(staffLine) +
               (HeightAt(8) - height) * staffLine.GetStaffSpace() / Steps(2);
    };
    const auto findNote = [](const StaffLine& staffLine, size_t event) {
        return ExtentOf(*staffLine.FirstMeasure().CollectVerticalEvents()[event]->CollectVoices().front());
    };
    int32_t endOfLineBefore = 0;
    for (const SystemLine* line : Part().CollectLines()) {
        const StaffLine &right = *line->FirstStaff(), &left = *line->LastStaff();
        const auto quiet = StaffSign::Find(*right.FirstMeasure().FindChunkByTag(tags::Dynamic));
        // The mark under the right hand has to end over the first note of the left hand, which is
        // its highest.
        EXPECT_LT(findY(right, quiet->GetExtent().bottom), findY(left, findNote(left, 0).top));
        // The high C7 has to be under the low E1 of the line before it. The first line of a page
        // has no line above it to meet.
        EXPECT_TRUE(line->IsFirstOnPage() || endOfLineBefore < findY(right, findNote(right, 1).top));
        endOfLineBefore = findY(left, findNote(left, 1).bottom);
    }
}

TEST_F(ImportedPages, ATempoKeepsItsRoomWhenTheUserMovesTheLinesTogether)
{
    const Text bar = Note("C4", 4, "whole");
    Measures measures(60, bar);
    measures.front() = Start(1, Time("4", 4)) + bar;
    // Only the last bar has a tempo and a high note, so that its line alone needs more than the
    // little space that is asked for.
    measures.back() =
        Tag("direction placement='above'", Tag("direction-type", Tag("words", "Allegro"))) + Note("C6", 4, "whole");
    Import(measures);
    constexpr int32_t Little = UnitsPerMillimetre;
    Part().SetSpacing(document.GetTransaction(), Little, Little, Little);
    const SystemLine& line = *Part().CollectLines().back();
    const CMeasure& last = *line.FirstStaff()->GetMeasures().back();
    CMeasureChunk* tempo = last.FindChunkByTag(tags::TempoSymbol);
    ASSERT_NE(tempo, nullptr);
    // The way from the top line to the upper edge of the tempo is a height first, and the next
    // line turns it into a distance on the page.
    const int32_t reach = StaffSign::Find(*tempo)->GetExtent().top - ExtentOfLines(last).top;
    const int32_t aboveStaff = reach * line.FirstStaff()->GetStaffSpace() / Steps(2);
    // More than five millimetres are needed where the user has asked for one. If this failed, the
    // last check would pass by itself.
    EXPECT_GT(aboveStaff, 5 * Little);
    EXPECT_GE(line.FirstStaff()->GetSpaceAbove(), aboveStaff);
}

TEST_F(ImportedPages, StayFullWhenTheScoreGetsLarger)
{
    // Words with a size of their own grow with the staves, and the lines get higher by more than
    // the staves do. An estimate from the staves alone would fill the pages wrongly.
    const Text words = Direction(Tag("words font-size='20'", "hand")); // They grow with it.
    const Text bar = words + Note("C5", 4, "whole");
    Measures measures(300, bar);
    measures.front() = Start(1, Time("4", 4)) + bar;
    Import(measures);
    document.GetScore().ScaleWithUndo(document.GetTransaction(), 125);
    Part().Paginate(false);
    ASSERT_GT(Part().GetPageCount(), 2);
    for (const auto& page : Part().GetPages()) {
        // What is free is the height of the page without its margins, its header and its lines. It
        // must be less than a twentieth, except on the last page, where the music ends.
        const int32_t free = page->GetContentHeight() - page->GetHeaderHeight() - page->GetUsedHeight();
        EXPECT_TRUE(free < page->GetContentHeight() / 20 || page->NextPage() == nullptr) << page->GetIndex();
    }
}

/// The order in which signs stand must not depend on when they have come.
TEST_F(ImportedPages, SignsStandBeyondFingeringsThatWereThereBefore)
{
    const Text fingered = Notations(Tag("technical", Tag("fingering", 5)));
    const auto shift = [](const Text& type) {
        return Tag("direction placement='above'",
                   Tag("direction-type", Tag("octave-shift type='" + type + "' size='8'")));
    };
    // An octave line runs over two high notes with fingerings, which the file gives along with
    // them. At the import the fingerings were there first.
    Import({Start(1, Time("4", 4)) + shift("down") + Note("C7", 2, "half", fingered) + Note("C7", 2, "half", fingered) +
            shift("stop")});
    const CLongChunkData& line = *Part().GetSystemManager().GetStaff(0)->GetSpanners().front();
    ASSERT_EQ(line.tag, tags::OctaveLine);
    const int32_t height = line.GetBasePitch();
    // When the heights are found a second time, line and fingerings are all there from the
    // beginning. The result must be the same.
    PlaceSymbolHeights(Part(), {});
    EXPECT_EQ(line.GetBasePitch(), height);
}

TEST_F(ImportedPages, WordsMakeWayForAHairpinThatTheUserOpensAndComeBack)
{
    Import({Start(1, Time("4", 4)) + Direction(Tag("wedge type='crescendo'")) + Note("C5", 2, "half") +
            Direction(Tag("words", "dolce")) + Note("C5", 2, "half") + Direction(Tag("wedge type='stop'"))});
    CStaff& staff = *Part().GetSystemManager().GetStaff(0);
    CLongChunkData& hairpin = *staff.GetSpanners().front();
    const auto& words = static_cast<const CTextChunk&>(*staff.GetMeasure(0)->FindChunkByTag(tags::Text));
    // The hairpin is opened by an edit with its own renewal. The lambda returns where the words
    // stand then.
    const auto open = [&](int32_t opening) {
        LayoutRenewal renewal(Part());
        hairpin.ChangeProperty(document.GetTransaction(), CHairpinChunkData::Opening, opening);
        renewal.RunNearby(document.GetTransaction());
        EXPECT_EQ(hairpin.GetProperty(CHairpinChunkData::Opening), opening);
        return words.GetPitch();
    };
    const int32_t before = words.GetPitch();
    // With an opening of eight steps the words have to go lower than the hairpin by more than
    // that.
    EXPECT_LT(open(Steps(8)), hairpin.GetBasePitch() - Steps(8));
    // Closed to one step, it frees the place again, and the words must return exactly.
    EXPECT_EQ(open(Steps(1)), before);
}

/// It would fit on the page before then, whose lines would no longer stand out.
TEST_F(ImportedPages, TheFirstLineOfAPageStaysThereWhenItsStavesMoveTogether)
{
    constexpr int BarCount = 58, BarsOfPassage = 4;
    constexpr struct
    {
        // Each passage of four bars has its own number of verses and octaves for the two lower
        // staves, so that the lines differ much in height. Fifteen passages are enough for 60
        // bars, and 58 are used.
        int verses, rightOctave, leftOctave;
    } Passages[] = {{3, 4, 2}, {1, 4, 3}, {0, 7, 3}, {3, 7, 2}, {0, 5, 2}, {1, 5, 2}, {3, 4, 3}, {1, 5, 2},
                    {1, 6, 3}, {2, 6, 2}, {2, 5, 3}, {0, 7, 3}, {1, 7, 2}, {0, 6, 3}, {0, 6, 3}};
    const auto fourNotes = [](int octave, int staff, const Text& words) {
        Text notes;
        for (int i = 0; i < 4; ++i)
            notes += Note("C" + std::to_string(octave), 1, "quarter", Tag("staff", staff) + words, staff);
        return notes;
    };
    Measures measures;
    for (int bar = 0; bar < BarCount; ++bar) {
        // The index grows by one every four bars: bar 57 leads to 14, the last passage.
        const auto& [verses, right, left] = Passages[bar / BarsOfPassage];
        Text words;
        for (int verse = 1; verse <= verses; ++verse)
            words += Lyric(verse, "single", "la");
        measures.push_back(fourNotes(5, 1, words) + Backup(4) + fourNotes(right, 2, "") + Backup(4) +
                           fourNotes(left, 3, ""));
    }
    measures.front() =
        Start(1, Time("4", 4), Tag("staves", 3) + Clef("G", 2) + Clef("G", 2, 2) + Clef("F", 4, 3)) + measures.front();
    Import(measures);
    // A line that moves to the page before because its staves shrink could press the lines there
    // together. This is seen in the distances on each page.
    ExpectLinesToStandOut();
}

TEST_F(ImportedPages, WordsShrinkWhereTheStavesAreSmallerThanInTheFile)
{
    const Measures music = {Start(1) + Direction(Tag("words font-size='12'", "solo")) + Note("C5", 2, "half")};
    const auto importWords = [&](size_t staves, const char* millimetres) {
        CScoreDocument ensemble;
        CEditTransaction building(ensemble, nullptr);
        Text file = Score(std::vector<Measures>(staves, music));
        // The scaling says how many millimetres 40 tenths are, which is the height of a staff in
        // the file. It has to stand before the list of the parts.
        file.insert(file.find("<part-list"),
                    Tag("defaults", Tag("scaling", Tag("millimeters", millimetres) + Tag("tenths", "40"))));
        EXPECT_TRUE(MusicXMLImporter(ensemble.GetScore(), progress).Import(building, MakeFile(file)));
        const CScore& score = ensemble.GetScore();
        const CStaff& staff = *score.GetParts().front()->GetSystemManager().GetStaff(0);
        const auto& words = static_cast<const CTextChunk&>(*staff.GetMeasure(0)->FindChunkByTag(tags::Text));
        return -score.textStyles.GetStyle(words.GetTextData().styleIndex).font.height;
    };
    // Twelve points are twelve 72nds of an inch, and so sixteen 96ths.
    constexpr int32_t AsWritten = 16; // 96ths of an inch
    EXPECT_EQ(importWords(1, "7"), AsWritten);
    EXPECT_EQ(importWords(5, "5"), AsWritten) << "The file's staves are as small.";
    // With five staves ours are smaller than the 7 millimetres of the file, and the words shrink
    // along. With 18 staves they shrink further, but not below 9.
    const int32_t ofFive = importWords(5, "7"), ofOrchestra = importWords(18, "7");
    EXPECT_LT(ofFive, AsWritten);
    EXPECT_LT(ofOrchestra, ofFive);
    EXPECT_GE(ofOrchestra, 9);
    // Some programs name the sizes that words would have beside usual staves.
    EXPECT_LT(importWords(24, "4"), AsWritten * 3 / 4) << "as high as a staff";
}

TEST_F(ImportedPages, HeadingsStayLargerThanOtherWordsWhereSmallPaperMakesAllOfThemSmall)
{
    // Six points are 8 and five points about 7 in 96ths of an inch. Both are too small to read and
    // have to be raised.
    Text file = Score({{Start(1) + Direction(Tag("words font-size='6'", "Solo")) +
                        Direction(Tag("words font-size='5'", "dolce")) + Note("C5", 4, "whole")}});
    file.insert(file.find("<part-list"),
                Tag("defaults",
                    Tag("scaling", Tag("millimeters", "3.5") + Tag("tenths", "40")) + Tag("word-font font-size='5'")));
    CEditTransaction building(document, nullptr);
    ASSERT_TRUE(MusicXMLImporter(document.GetScore(), progress).Import(building, MakeFile(file)));
    std::set<int32_t> heights;
    const CScore& score = document.GetScore();
    for (const auto& chunk : score.GetParts().front()->GetSystemManager().GetStaff(0)->GetMeasure(0)->GetChunks()) {
        if (chunk->tag == tags::Text) {
            const TextData& text = static_cast<const CTextChunk&>(*chunk).GetTextData();
            heights.insert(-score.textStyles.GetStyle(text.styleIndex).font.height);
        }
    }
    // The two sizes come out as 13 and 11. Raising both to the same least size would have made
    // them equal, and the heading would no longer stand out.
    EXPECT_EQ(heights, (std::set<int32_t>{11, 13}));
}

/// Many small staves are for reading along, and a page of them holds as much as in the file.
TEST_F(ImportedPages, StavesAreNoLargerThanInTheFileUnlessAllMusicHasRoomOnOnePage)
{
    const auto importStaves = [&](size_t staves, size_t bars, const char* millimetres, const Text& details = "") {
        CScoreDocument own;
        CEditTransaction building(own, nullptr);
        Measures music(bars, Note("C5", 4, "whole"));
        music.front() = Start(1, Time("4", 4) + Clef("G", 2) + details) + music.front();
        Text file = Score(std::vector<Measures>(staves, music));
        file.insert(file.find("<part-list"),
                    Tag("defaults", Tag("scaling", Tag("millimeters", millimetres) + Tag("tenths", "40"))));
        EXPECT_TRUE(MusicXMLImporter(own.GetScore(), progress).Import(building, MakeFile(file)));
        return own.GetScore().GetParts().front()->CollectLines().front()->FirstStaff()->GetStaffSpace();
    };
    // The long music fills many pages and the short one has room on a single page.
    constexpr size_t Long = 400, Short = 12;
    const int32_t usual = importStaves(1, Long, "7");
    // Staves of 8.5 millimetres in the file do not make ours larger than usual.
    EXPECT_EQ(importStaves(1, Long, "8.5"), usual);
    // Six millimetres are four staff spaces of 1.5 millimetres, which are 540 units. In the same
    // way 4.8 millimetres give 432.
    EXPECT_EQ(importStaves(1, Long, "6"), 540);
    // Twelve bars have room on one page in any case, so that the small staves of the file save
    // nothing and the usual size is taken.
    EXPECT_EQ(importStaves(1, Short, "6"), usual);
    EXPECT_EQ(importStaves(4, Long, "4.8"), 432);
    // Two millimetres would give 180 units. The size stops at more than 400.
    EXPECT_GT(importStaves(4, Long, "2"), 400) << "They can be read.";
    // A staff of 112 per cent makes 6.72 millimetres out of the 6 of the scaling.
    EXPECT_EQ(importStaves(1, Long, "6", Tag("staff-details", Tag("staff-size", "112"))), usual)
        << "as in our own files";
}

TEST_F(ImportedPages, SmallStavesOfAFileStaySoOnOtherPaper)
{
    Measures music(120, Note("C5", 1, "quarter") + Note("D5", 1, "quarter") + Note("r", 2, "half"));
    music.front() = Start(1, Time("4", 4)) + music.front();
    Text file = Score(std::vector<Measures>(4, music));
    file.insert(file.find("<part-list"),
                Tag("defaults", Tag("scaling", Tag("millimeters", "4.8") + Tag("tenths", "40"))));
    CEditTransaction building(document, nullptr);
    ASSERT_TRUE(MusicXMLImporter(document.GetScore(), progress).Import(building, MakeFile(file)));
    const auto findSpace = [&] { return Part().CollectLines().front()->FirstStaff()->GetStaffSpace(); };
    const int32_t space = findSpace();
    const int pages = Part().GetPageCount();
    ASSERT_EQ(space, 432);
    // Width and height change places six times. After an even number of turns the paper is as at
    // first.
    for (int turns = 0; turns < 6; ++turns) {
        DocumentPageSetup setup = Part().pageSetup;
        for (PageFormat& format : setup.templates)
            std::swap(format.width, format.height);
        Part().SetPageSetupWithUndo(document.GetTransaction(), setup, true);
        // A wide page must not be used to enlarge the staves beyond the size from the file.
        EXPECT_LE(findSpace(), space) << turns;
    }
    // A small loss at each turn would add up. After six of them more than nine tenths must be
    // left, and the number of pages is the same.
    EXPECT_GT(findSpace(), space * 9 / 10) << "They shrink each time.";
    EXPECT_EQ(Part().GetPageCount(), pages);
}

TEST_F(ImportedPages, SongsWithShortWordsHaveMoreBarsInALine)
{
    const auto countLines = [&](const Text& words) {
        // A letter at each quarter takes hardly more room than the note itself. The accompaniment
        // on the second staff is the same in both scores.
        Measures music;
        for (int bar = 0; bar < 60; ++bar) {
            Text notes;
            for (int i = 0; i < 4; ++i)
                notes += Note("C5", 1, "quarter", Tag("staff", 1) + words);
            music.push_back(notes + Backup(4) + Note("C4", 4, "whole", Tag("staff", 2), 2));
        }
        music.front() = Start(1, Time("4", 4), Tag("staves", 2) + Clef("G", 2) + Clef("F", 4, 2)) + music.front();
        CScoreDocument own;
        CEditTransaction building(own, nullptr);
        EXPECT_TRUE(MusicXMLImporter(own.GetScore(), progress).Import(building, MakeFile(Score({music}))));
        return own.GetScore().GetParts().front()->CollectLines().size();
    };
    EXPECT_LT(countLines(Lyric(1, "single", "a")), countLines(""));
}

TEST_F(ImportedPages, AStaffComesNearTheOneAboveItWhereThatHasNoWords)
{
    // The first bar has words under the upper staff. The second one has a note on the lower staff
    // that may reach up, and words over it or none.
    const auto findDistance = [&](const char* highest, bool areSungThere) {
        const Text words = Lyric(1, "single", "la");
        const auto bar = [&](const char* below, const Text& sung) {
            return Note("C5", 4, "whole", Tag("staff", 1) + sung, 1) + Backup(4) +
                   Note(below, 4, "whole", Tag("staff", 2), 2);
        };
        CScoreDocument own;
        CEditTransaction building(own, nullptr);
        const Measures music = {Start(1, Time("4", 4) + Tag("staves", 2) + Clef("G", 2, 1) + Clef("G", 2, 2)) +
                                    bar("C5", words),
                                bar(highest, areSungThere ? words : "")};
        EXPECT_TRUE(MusicXMLImporter(own.GetScore(), progress).Import(building, MakeFile(Score({music}))));
        const SystemLine& line = *own.GetScore().GetParts().front()->CollectLines().front();
        return line.GetStaffLineY(*line.LastStaff()) - line.GetStaffLineY(*line.FirstStaff());
    };
    // G6 stands eight steps over the top line. In a bar without words it can use the space that
    // the words take elsewhere, so that the staves stay as near as with C5.
    EXPECT_EQ(findDistance("G6", false), findDistance("C5", false));
    // With words over it the high note needs more room below them.
    EXPECT_GT(findDistance("G6", true), findDistance("G6", false));
}

TEST_F(ImportedPages, ATempoOfALowerStaffIsNotReadWithTheWordsThatAreSungBesideIt)
{
    // Returns how far apart the staves stand when the tempo begins on that beat. The words are sung on the last one.
    const auto findDistance = [&](int beat) {
        const Text sung = Tag("staff", 1) + Lyric(1, "single", "Our"), silent = Tag("staff", 1);
        Text music;
        // The word is sung on the last of eight quarters, and the tempo of the lower staff moves
        // from beat to beat. Nothing else changes.
        for (int i = 0; i < 8; ++i)
            music += Note("C5", 1, "quarter", i == 7 ? sung : silent);
        music += Backup(8);
        for (int i = 0; i < 8; ++i) {
            if (i == beat)
                music +=
                    Tag("direction placement='above'", Tag("direction-type", Tag("words", "Largo")) + Tag("staff", 2));
            music += Note("C5", 1, "quarter", Tag("staff", 2), 5);
        }
        CScoreDocument own;
        CEditTransaction building(own, nullptr);
        EXPECT_TRUE(
            MusicXMLImporter(own.GetScore(), progress)
                .Import(building,
                        MakeFile(Score({{Start(1, Time("8", 4) + Tag("staves", 2) + Clef("G", 2, 1) + Clef("G", 2, 2)) +
                                         music}}))));
        const SystemLine& line = *own.GetScore().GetParts().front()->CollectLines().front();
        return line.GetStaffLineY(*line.LastStaff()) - line.GetStaffLineY(*line.FirstStaff());
    };
    constexpr int UnderWords = 7, BesideWords = 4, FarAway = 1;
    // On beat 4 the letters of the tempo stand close before the word, and on beat 7 directly under
    // it. Both must keep the staves equally far apart, since otherwise one would read them in one
    // row. On beat 1 there is no such danger.
    EXPECT_EQ(findDistance(BesideWords), findDistance(UnderWords));
    EXPECT_LT(findDistance(FarAway), findDistance(UnderWords));
}

TEST_F(ImportedPages, WordsKeepClearOfAClefWithinTheBar)
{
    // The words begin at a D3 in the bass clef. At the second quarter the clef changes, and the
    // long text runs on under it.
    Import({Start(1, Time("4", 4) + Clef("F", 4)) + Direction(Tag("words", "dolcissimo sempre")) +
            Note("D3", 1, "quarter") + Attributes(Clef("G", 2)) + Note("C5", 1, "quarter") + Note("C5", 2, "half")});
    CMeasure& measure = *Part().GetSystemManager().GetSystem(0)->GetMeasure(0);
    const auto& clef = static_cast<const CClefChunk&>(*measure.FindLastChunkByTag(tags::Clef));
    const auto words = StaffSign::Find(*measure.FindChunkByTag(tags::Text));
    // The words have to reach beyond the place of the clef. If they ended before it, the next
    // check would say nothing.
    ASSERT_GT(words->GetStretches().front().to, clef.GetPosition());
    EXPECT_LT(words->GetExtent().top, clef.GetBottomPosition() * HeightOfStep);
}

TEST_F(ImportedPages, WordsKeepClearOfTheNumberTheClefAndTheKeyAtTheBeginningOfALine)
{
    std::vector<Text> bars(40, Note("C5", 4, "whole"));
    bars.front() = Start(1, Time("4", 4) + Tag("key", Tag("fifths", 4))) + bars.front();
    Import(bars);
    document.SetPageInt(setting::BarNumbers, setting::NumberEveryLine);
    const SystemLine& line = *Part().CollectLines().at(1);
    const SystemColumn& column = line.GetColumns().front();
    CMeasure& measure = line.FirstStaff()->FirstMeasure();
    const int32_t space = line.FirstStaff()->GetStaffSpace(), head = space * 3 / 2;
    // Each place is given by its distance from the left end of the line and by the step that the
    // thing there reaches: the bar number 12, the clef and the key 11, the staff over the notes 8.
    for (const auto& [sign, x, top] : {std::tuple("number", -2 * space, 12),
                                       {"clef", column.pad + head, 11},
                                       {"key", column.clefEnd + head, 11},
                                       {"notes", column.contentStart + head, 8}}) {
        LayoutRenewal renewal(Part());
        CTextChunk& words = *CTextChunk::Insert(document.GetTransaction(), measure, measure.PositionOfX(x));
        words.SetTextData({"I", CETextStyleMgr::DefaultStyle});
        // The letter is first put at step 9, where it would touch the number, the clef or the key.
        // The renewal then has to lift it just as far as each of these needs.
        words.SetPitch(HeightAt(9));
        renewal.RunForNewSigns(document.GetTransaction());
        EXPECT_NEAR(StaffSign(words).GetExtent().bottom, HeightAt(top) + GapBetweenSigns, Steps(1)) << sign;
        // The letter is removed so that the next one finds the line empty.
        words.DeleteWithUndo(document.GetTransaction());
    }
}

TEST_F(ImportedPages, FurtherVersesAndSentencesStandBelowTheWordsThatAreSung)
{
    const Text sung = Note("C5", 4, "whole", Tag("lyric", Tag("text", "oh")));
    // One text begins with the number of a verse and has two lines. The other one is a plain
    // sentence.
    const std::vector<std::u32string> texts[] = {{U"2. All around the bower", U"grows the purple heather"},
                                                 {U"A round for four voices"}};
    for (const auto& lines : texts) {
        Import({Start(1, Time("4", 4)) + sung, sung});
        const StaffLine& line = *Part().CollectLines().front()->FirstStaff();
        const int32_t before = line.GetLyricPosition();
        LayoutRenewal renewal(Part());
        CTextChunk& verse = *CTextChunk::Insert(document.GetTransaction(), line.FirstMeasure(), MeasureWidth / 4);
        TextData words("", 0);
        words.lines = lines;
        verse.SetTextData(words);
        // The text is put under the staff at step -2, where the sung words are. One of the two has
        // to give way.
        verse.SetPitch(HeightAt(-2));
        renewal.RunForNewSigns(document.GetTransaction());
        // The sung words keep their place, and the added text goes down until it is at least two
        // steps under them.
        EXPECT_EQ(Part().CollectLines().front()->FirstStaff()->GetLyricPosition(), before);
        EXPECT_LT(StaffSign(verse).GetExtent().top, before - Steps(2));
    }
}

/// Two hands, with words above them, that are written in an octave.
class TransposedPages : public ImportedPages
{
protected:
    static Measures MusicInOctave(int octave)
    {
        // Names of notes are made from the step and the octave. For 4, right-hand F becomes F4 and
        // the C above it C5, while the left hand has C2 and E2, two octaves lower.
        const auto pitch = [&](const char* step, int above = 0) { return step + std::to_string(octave + above); };
        const auto right = [&](const Text& type) { return Tag("staff", 1) + Beam(type); };
        const Text music =
            Direction(Tag("dynamics", Tag("mf")), Tag("staff", 1)) +
            Direction(Tag("wedge type='crescendo'"), Tag("staff", 1)) +
            Note(pitch("F"), 1, "eighth", right("begin") + Notations(Tag("slur type='start'"))) +
            Note(pitch("A"), 1, "eighth", right("continue")) + Note(pitch("C", 1), 1, "eighth", right("continue")) +
            Note(pitch("G"), 1, "eighth", right("end") + Notations(Tag("slur type='stop'"))) +
            Direction(Tag("wedge type='stop'"), Tag("staff", 1)) + Note(pitch("E"), 4, "half", Tag("staff", 1)) +
            Backup(8) + Direction(Tag("pedal type='start'"), Tag("staff", 2)) +
            Note(pitch("C", -2), 4, "half", Tag("staff", 2), 5) + Note(pitch("E", -2), 4, "half", Tag("staff", 2), 5);
        Measures measures(40, music);
        measures.front() = Start(2, Time("4", 4), Tag("staves", 2) + Clef("G", 2) + Clef("F", 4, 2)) + music;
        return measures;
    }

    void TransposeByOctave(int semitones = 12)
    {
        // Without an argument the music goes up by an octave, and negative numbers lead down.
        // Notes are moved by semitones here, and the key is left to other options.
        TransposeOptions options;
        options.changeKind = TransposeOptions::Pitch;
        options.semitones = semitones;
        Transpose(options);
    }

    void Transpose(const TransposeOptions& options)
    {
        // The bars of all staves go into one list, staff after staff.
        std::vector<CMeasure*> measures;
        for (const auto& staff : Part().GetSystemManager().GetStaves())
            measures.insert(measures.end(), staff->GetMeasures().begin(), staff->GetMeasures().end());
        const EditLevel step(document.GetTransaction(), undo::Transpose);
        // The job offers its work in stages, which are run here one after the other in their
        // order. The level around them makes them one step, so that a single Undo takes back the
        // whole transposition.
        TransposeJob job(document.GetTransaction(), measures, options);
        for (const auto& stage : job.GetStages())
            stage();
    }

    CSimpleMeasureChunk& DynamicOf(int bar)
    {
        // With a null pointer the search starts at the beginning of the bar, and finds the first
        // dynamic of the upper staff.
        CMeasure& measure = *Part().GetSystemManager().GetSystem(bar)->GetMeasure(0);
        return static_cast<CSimpleMeasureChunk&>(*measure.FindNextChunkByTag(nullptr, tags::Dynamic));
    }
};

TEST_F(TransposedPages, BeamsOfTwoStavesLieWhereAllTheirStemsPoint)
{
    struct Case
    {
        const char* upper; ///< the stems there, and those on the lower staff
        const char* lower;
        std::vector<bool> isDown;
    };
    // Where the stems of the staves point to each other, the beam lies between them. Where all
    // point up it lies over the notes, and where all point down under them. When the file says
    // nothing, it has to lie between the staves.
    const Case cases[] = {{"down", "up", {true, true, false, false}},
                          {"up", "up", {false, false, false, false}},
                          {"down", "down", {true, true, true, true}},
                          {"", "", {true, true, false, false}}};
    Measures measures;
    for (const Case& told : cases) {
        Text music = measures.empty() ? Start(2, Time("2", 4), Tag("staves", 2) + Clef("G", 2) + Clef("F", 4, 2)) : "";
        for (const auto& [pitch, staff, beam] :
             {std::tuple("C5", 1, "begin"), {"A4", 1, "continue"}, {"F3", 2, "continue"}, {"C3", 2, "end"}}) {
            const Text stem = staff == 1 ? told.upper : told.lower;
            music +=
                Note(pitch, 1, "eighth", (stem.empty() ? "" : Tag("stem", stem)) + Tag("staff", staff) + Beam(beam));
        }
        measures.push_back(music);
    }
    Import(measures);
    // The same check runs before and after the octave. The notes have moved by then, but the side
    // of each beam was chosen in the file and has to last.
    const auto check = [&](const char* when) {
        for (size_t bar = 0; bar < std::size(cases); ++bar) {
            std::vector<bool> isDown;
            const CMeasure& measure = *Part().GetSystemManager().GetSystem(static_cast<int>(bar))->GetMeasure(0);
            for (const CVerticalEventChunk* event : measure.CollectVerticalEvents())
                isDown.push_back(event->CollectVoices().front()->IsStemDown());
            EXPECT_EQ(isDown, cases[bar].isDown) << when << ", bar " << bar;
        }
    };
    check("imported");
    TransposeByOctave();
    check("transposed");
}

TEST_F(TransposedPages, LookAsIfTheMusicHadBeenWrittenSo)
{
    const auto listHeights = [](const CPart& part) {
        const LayoutValues layout(part);
        std::vector<int32_t> heights;
        // Rows of different settings are put into one long list. Both documents hold the same
        // objects in the same order, so that equal indices belong to the same thing.
        const auto add = [&](const auto& rows) {
            for (const auto& row : rows)
                heights.push_back(row.value);
        };
        add(layout.Of<ChunkPitchSetting>().GetRows());
        add(layout.Of<SpannerHeightSetting>().GetRows());
        add(layout.Of<MeasureParamSetting>().GetRows());
        for (const auto& row : layout.Of<ArcPointSetting>().GetRows())
            heights.push_back(row.value.y);
        return heights;
    };
    // One score is written in octave 5. The other one is written in octave 4 and transposed up,
    // and has to end with the same heights.
    CScoreDocument written;
    CEditTransaction building(written, nullptr);
    ASSERT_TRUE(MusicXMLImporter(written.GetScore(), progress).Import(building, MakeFile(Score({MusicInOctave(5)}))));
    Import(MusicInOctave(4));
    const std::vector<uint8_t> before = Store();
    TransposeByOctave();

    const std::vector<int32_t> heights = listHeights(Part());
    const std::vector<int32_t> wanted = listHeights(*written.GetScore().GetParts().front());
    ASSERT_EQ(heights.size(), wanted.size());
    // A quarter of a step is allowed for rounding. The first larger difference ends the test,
    // because many others would follow from it.
    for (size_t i = 0; i < heights.size(); ++i)
        ASSERT_NEAR(heights[i], wanted[i], HeightOfStep / 4) << i;

    document.GetHistory().Undo();
    EXPECT_TRUE(Store() == before);
}

TEST_F(TransposedPages, ATupletStaysOnItsSideAndNearItsNotes)
{
    // The file puts the number above. At D5, with its stem down, that is the side of the heads.
    const auto music = [](const Text& pitch) {
        const auto note = [&](const Text& ends) { return Note(pitch, 2, "eighth", Triplet() + ends); };
        return Start(6) + note(Notations(Tag("tuplet type='start' placement='above'"))) + note("") +
               note(Notations(Tag("tuplet type='stop'")));
    };
    const auto findHeight = [](const CPart& part) {
        return LayoutValues(part).Of<TupletHeightSetting>().GetRows().at(0).value;
    };
    Import({music("D5")});
    CScoreDocument written;
    CEditTransaction building(written, nullptr);
    ASSERT_TRUE(MusicXMLImporter(written.GetScore(), progress).Import(building, MakeFile(Score({{music("D6")}}))));
    const int32_t high = findHeight(*written.GetScore().GetParts().front());
    const int32_t low = findHeight(Part());
    // The two heights must differ by more than four steps, or a number that stayed where it was
    // could pass.
    ASSERT_GT(high, low + Steps(4));
    TransposeByOctave();
    // The height has to be the one that the importer finds for D6, and after the way back the one
    // for D5, both exactly.
    EXPECT_EQ(findHeight(Part()), high);
    TransposeByOctave(-12);
    EXPECT_EQ(findHeight(Part()), low);
}

TEST_F(TransposedPages, KeepOneOfTwoSlursBelowTheOtherVoice)
{
    const Text start = Tag("slur number='1' type='start'") + Tag("slur number='2' placement='below' type='start'");
    // Two slurs begin at the same chord. The first one ends in the upper voice and the second one
    // in the lower voice, whose notes start at the same B2.
    Import({Start(1, Time("3", 4), Clef("F", 4)) + Note("B2", 2, "half", Notations(start)) + Note("+A3", 2, "half") +
            Note("F3", 1, "quarter", Notations(Tag("slur number='1' type='stop'"))) + Note("+B3", 1, "quarter") +
            Backup(3) + Note("B2", 1, "quarter", "", 2) + Note("A2", 1, "quarter", "", 2) +
            Note("G2", 1, "quarter", Notations(Tag("slur number='2' type='stop'")), 2) +
            Note("+F3", 1, "quarter", "", 2)});
    const auto listSides = [&] {
        std::vector<bool> below;
        for (const auto& spanner : Part().GetSystemManager().GetStaves().front()->GetSpanners())
            below.push_back(static_cast<const CSlurChunkData&>(*spanner).IsBelow());
        return below;
    };
    const std::vector<bool> before = listSides();
    ASSERT_EQ(before.size(), 2U);
    // The slurs have to lie on different sides before the octave, and each must keep its side
    // after it.
    EXPECT_NE(before[0], before[1]);
    TransposeByOctave();
    EXPECT_EQ(listSides(), before);
}

TEST_F(TransposedPages, KeepTheSlurOfALowerVoiceBelowThoughItEndsWhereThatVoiceIsAlone)
{
    const Text start = Notations(Tag("slur type='start' placement='below'"));
    // The slur begins at A4 under a busy first voice. In the next bar the second voice is the only
    // one, and there the slur could just as well go above.
    Import({Start(1, Time("4", 4)) + Note("C5", 2, "half") + Note("D5", 2, "half") + Backup(4) +
                Note("A4", 4, "whole", start, 2),
            Note("B4", 4, "whole", Notations(Tag("slur type='stop'")), 2)});
    const CStaff& staff = *Part().GetSystemManager().GetStaves().front();
    const auto isBelow = [&] { return static_cast<const CSlurChunkData&>(*staff.GetSpanners().at(0)).IsBelow(); };
    ASSERT_TRUE(isBelow());
    TransposeByOctave();
    EXPECT_TRUE(isBelow());
}

TEST_F(TransposedPages, StemsAndSlursTurnWhereAnotherVoiceOnlyWaitsUnseen)
{
    const auto music = [](const Text& other) {
        return Note("C5", 2, "half", Notations(Tag("slur type='start'"))) +
               Note("D5", 2, "half", Notations(Tag("slur type='stop'"))) + Backup(4) + other;
    };
    // The rest of the second voice is hidden in the first bar and visible in the second. Replacing
    // the first characters of the tag turns it into one that is not shown.
    Text unseen = Note("r", 4, "whole", "", 2);
    unseen.replace(0, std::strlen("<note"), "<note print-object='no'");
    Import({Start(1, Time("4", 4)) + music(unseen), music(Note("r", 4, "whole", "", 2))});
    const auto describe = [&](int bar) {
        const CMeasure& measure = *Part().GetSystemManager().GetSystem(bar)->GetMeasure(0);
        // Both bars use two voices, so that counting the voices does not tell them apart. What
        // matters is whether the other one is seen.
        EXPECT_EQ(measure.CountUsedVoices(), 2);
        // Each bar has one slur, so the number of the bar is also the index of the slur.
        const auto& slur = *Part().GetSystemManager().GetStaves().front()->GetSpanners().at(size_t(bar));
        return std::pair(measure.GetNextVoiceChunk(nullptr, 0)->IsStemDown(),
                         static_cast<const CSlurChunkData&>(slur).IsBelow());
    };
    const auto shared = describe(1);
    TransposeOptions options;
    options.changeKind = TransposeOptions::Pitch;
    options.adjustStems = true;
    // First the music goes down by an octave, to C4 and D4, and then back up. In the first bar the
    // stems lead up with the slur below at the low pitch, and down with the slur above at the high
    // one. The second bar keeps what a shared staff gives it.
    for (const bool isHigh : {false, true}) {
        options.semitones = isHigh ? 12 : -12;
        Transpose(options);
        EXPECT_EQ(describe(0), std::pair(isHigh, !isHigh));
        EXPECT_EQ(describe(1), shared);
    }
}

TEST_F(TransposedPages, KeepSignsWhereTheUserHasPutThemUnlessNotesReachThem)
{
    Import(MusicInOctave(5));
    const int32_t usual = DynamicOf(1).GetPitch();
    // Bar 1 has its dynamic three steps lower than usual, still clear of the notes after the
    // octave. Bar 2 has it over the staff, where the notes will arrive.
    const int32_t below = usual - 3 * HeightOfStep;
    DynamicOf(1).SetPitch(below);
    DynamicOf(2).SetPitch(HeightAt(14));
    CEditTransaction building(document, nullptr);
    const auto addText = [&](int bar, int32_t height) -> const CTextChunk& {
        CTextChunk& text =
            *CTextChunk::Insert(building, *Part().GetSystemManager().GetSystem(bar)->GetMeasure(0), MeasureWidth / 8);
        text.SetTextDataWithUndo(building, TextData("dolce", CETextStyleMgr::DefaultStyle));
        text.SetPitch(height);
        return text;
    };
    const CTextChunk& over = addText(3, HeightAt(18));
    const CTextChunk& under = addText(4, HeightAt(-8));
    // Of the texts the one at step 18 is in the way of the higher notes and has to rise over step
    // 20. The one at step -8 is beneath them and must not move at all.
    TransposeByOctave();
    EXPECT_GT(over.GetPitch(), HeightAt(20));
    EXPECT_EQ(under.GetPitch(), HeightAt(-8));
    EXPECT_EQ(DynamicOf(1).GetPitch(), below);
    EXPECT_GT(DynamicOf(2).GetPitch(), HeightAt(14));
}

TEST_F(TransposedPages, ChordNamesOfALineStayLevelAndAboveTheStaff)
{
    Measures measures(12, Harmony("G", "major") + Note("G4", 4, "half") + Note("A4", 4, "half"));
    measures.front() = Start(2, Time("4", 4)) + measures.front();
    // The third bar has an A5, which is higher than the notes of the others. A name that looked at
    // its own bar alone would leave the row.
    measures[2] = Harmony("C", "major") + Note("A5", 4, "half") + Note("C5", 4, "half");
    Import(measures);
    const auto names = [&](const SystemLine& line) {
        std::vector<CMeasureChunk*> found;
        for (const CSystem* bar : line.GetBars())
            found.push_back(bar->GetMeasure(0)->FindChunkByTag(tags::GuitarChord));
        return found;
    };
    for (const SystemLine* line : Part().CollectLines())
        for (CMeasureChunk* name : names(*line)) // as high as on a printed page
            static_cast<CMeasureSimplePosChunk*>(name)->SetPitch(HeightAt(12));
    // The second transposition starts from the result of the first, so the music is first five
    // semitones lower and then seven higher than it was written.
    for (const int semitones : {-5, 12}) {
        TransposeByOctave(semitones);
        for (const SystemLine* line : Part().CollectLines()) {
            const std::vector<CMeasureChunk*> row = names(*line);
            // All names of a line have to be at the height of the first one, and this over step
            // 10, so above the top line at 8.
            for (const CMeasureChunk* name : row)
                EXPECT_EQ(name->GetPitch(), row.front()->GetPitch()) << semitones;
            EXPECT_GT(row.front()->GetPitch(), HeightAt(10)) << semitones;
        }
    }
}

TEST_F(TransposedPages, ANoteThatComesToTheMiddleLineGetsTheStemOfOneThatIsReadThere)
{
    Import({Start(2, Time("4", 4)) + Note("B4", 8, "half."), Note("A4", 8, "half."), Note("C5", 8, "half.")});
    const auto isDown = [&](int bar) {
        const CMeasure& measure = *Part().GetSystemManager().GetSystem(bar)->GetMeasure(0);
        return measure.GetNextVerticalEvent(nullptr)->CollectStems().at(0)->IsStemDown();
    };
    // B4 is on the middle line already. What its stem does there is the measure for the notes that
    // arrive later, and it is read before anything is moved.
    const bool wanted = isDown(0);
    // Two semitones bring A4 up to B4. From there three semitones down bring C5, which had become
    // D5, to B4 as well.
    TransposeByOctave(2);
    EXPECT_EQ(isDown(1), wanted) << "from below";
    TransposeByOctave(-3);
    EXPECT_EQ(isDown(2), wanted) << "from above";
}

TEST_F(TransposedPages, WhatStandsBetweenTwoHandsGivesWayToTheLowerOne)
{
    Import(MusicInOctave(5));
    Part().Paginate(false);
    CEditTransaction& building = document.GetTransaction();
    std::vector<std::function<int32_t()>> heights; // of what stands in bar 1 and those after it
    const auto measure = [&]() -> CMeasure& {
        // The number of signs so far decides which bar gets the next one: the first goes into bar
        // 1, the second into bar 2. So the height has to be added to the list after the sign was
        // put in.
        return *Part().GetSystemManager().GetSystem(static_cast<int>(heights.size()) + 1)->GetMeasure(0);
    };
    const auto put = [&](CMeasureSimplePosChunk& mark) {
        // The sign gets the height of step 13 of the lower staff, told in heights of the upper one
        // to which it belongs. There it stands between the hands, near the left one.
        mark.SetPitch(FindHeightFromAbove(static_cast<int>(heights.size()) + 1, HeightAt(13)));
        heights.emplace_back([&mark] { return mark.GetPitch(); });
    };
    put(InsertDynamic(building, measure(), CDynaSymbolChunk::Ff, MeasureWidth / 16));
    CExpressionChunk& expression = InsertExpression(building, measure(), MeasureWidth / 16);
    expression.SetNameWithUndo(building, "dolce");
    put(expression);
    CTextChunk& text = *CTextChunk::Insert(building, measure(), MeasureWidth / 16);
    text.SetTextDataWithUndo(building, TextData("dolce", CETextStyleMgr::DefaultStyle));
    put(text);
    for (const RecordTag tag : {tags::Hairpin, tags::Accelerando}) {
        CLongChunkData& line = *CLongChunkData::CreateWithUndo(building, tag, 0, {&measure(), MeasureWidth / 16},
                                                               {&measure(), MeasureWidth / 2});
        // Lines are no marks with a single place, so their height is set and read by other
        // functions than in put.
        line.SetBasePitch(FindHeightFromAbove(static_cast<int>(heights.size()) + 1, HeightAt(13)));
        heights.emplace_back([&line] { return line.GetBasePitch(); });
    }
    const std::vector<uint8_t> before = Store();
    TransposeByOctave();
    for (int bar = 1; bar <= static_cast<int>(heights.size()); ++bar) {
        const CMeasure& leftHand = *Part().GetSystemManager().GetSystem(bar)->GetMeasure(1);
        const int32_t top = ExtentOf(*leftHand.CollectVerticalEvents().front()->CollectStems().front()).top;
        // The left hand has come up by an octave. Its highest point is turned into a height of the
        // upper staff, and the sign has to be over that.
        EXPECT_GT(heights[bar - 1](), FindHeightFromAbove(bar, top)) << "in bar " << bar;
    }
    document.GetHistory().Undo();
    EXPECT_TRUE(Store() == before);
}

TEST_F(TransposedPages, TheFirstBarOfALineDoesNotPayForALongerKeySignatureAlone)
{
    Import(MusicInOctave(4));
    const auto findShare = [&] { // that the notes of the first bar get, of what those of the next one get
        const std::vector<CSystem*> bars = Part().CollectLines()[1]->GetBars();
        // In the second line the first bar has the clef and the key, and the second bar has
        // neither. The widths compared are those that are left for the notes.
        return static_cast<double>(bars[0]->GetMeasure(0)->GetContentWidth()) /
               bars[1]->GetMeasure(0)->GetContentWidth();
    };
    const double before = findShare();
    const size_t lineCount = Part().CollectLines().size();
    TransposeOptions options;
    options.changeKind = TransposeOptions::Key;
    // Six steps of the key bring six more signs at the beginning of each line. The whole line has
    // to make room for them, so that the ratio changes by 0.03 at most.
    options.keyChange = 6;
    Transpose(options);
    EXPECT_NEAR(findShare(), before, 0.03);
    EXPECT_EQ(Part().CollectLines().size(), lineCount);
}

TEST_F(TransposedPages, KeepLinesThatWerePrintedMoreCloselyThanOurs)
{
    const auto listFirstBars = [&] {
        std::vector<int> bars;
        for (const SystemLine* line : Part().CollectLines())
            bars.push_back(line->FirstBar().GetIndex());
        return bars;
    };
    Import(MusicInOctave(4));
    for (const auto& bar : Part().GetSystemManager().GetSystems())
        bar->SetWidth(bar->GetNominalWidth() / 2);
    for (const bool isScanned : {false, true}) {
        if (isScanned) {
            // In the second round each page is told to come from a scan of its own size. The lines
            // must stay in both cases.
            for (const auto& page : Part().GetPages())
                Part().pageSetup.AddRecognizedPage(page->GetFormat());
            Part().pageSetup.mode = DocumentPageSetup::FromRecognition;
        }
        Part().Paginate(false);
        const std::vector<int> before = listFirstBars();
        TransposeOptions options;
        options.changeKind = TransposeOptions::Key;
        options.keyChange = 1;
        Transpose(options);
        EXPECT_EQ(listFirstBars(), before) << isScanned;
    }
}

TEST_F(TransposedPages, KeepTheirLinesWhereTheUserHasSpacedThem)
{
    Import(MusicInOctave(4));
    const auto listHeights = [&] {
        std::vector<int32_t> heights;
        for (const auto& line : Part().GetPages().front()->GetLines())
            heights.push_back(line->GetHeight());
        return heights;
    };
    ASSERT_EQ(listHeights().size(), 5U);
    int32_t moved = 3 * CMeasure::DefaultLineSpacing;
    // The second line gets three staff spaces more above it and the third one as much less, and
    // the same again for the fourth and the fifth. The sum is 0, so the page has the same height
    // as before.
    for (size_t line = 1; line < 5; ++line, moved = -moved) { // The page stays full.
        for (CMeasure* measure : Part().GetPages().front()->GetLines()[line]->GetStaffLines().front()->GetMeasures())
            measure->SetParam(CMeasure::SpaceAbove, measure->GetParam(CMeasure::SpaceAbove) + moved);
    }
    Part().Paginate(false);
    ASSERT_EQ(listHeights().size(), 5U);
    TransposeByOctave();
    const std::vector<int32_t> heights = listHeights();
    ASSERT_EQ(heights.size(), 5U);
    // The second line was made higher than the third one. This must still be seen after the notes
    // have moved.
    EXPECT_GT(heights[1], heights[2]);
}

TEST_F(TransposedPages, ASlurThatTheUserHasShapedEndsOnOneSideOfItsNotes)
{
    const auto eighth = [](const char* pitch, const char* beam, const Text& more = "") {
        return Note(pitch, 1, "eighth", Beam(beam) + more);
    };
    // The slur leads from G4, whose stem is up, under the beam and over the barline to D5. After
    // the octave the stems lead down, and the slur has reason to change its side.
    Import({Start(2, Time("3", 4)) + Note("D5", 2, "quarter") +
                eighth("G4", "begin", Notations(Tag("slur type='start' placement='below'"))) +
                eighth("A4", "continue") + eighth("B4", "continue") + eighth("C5", "end"),
            Note("D5", 2, "quarter", Notations(Tag("slur type='stop'"))) + Note("G4", 4, "half")});
    const CStaff& staff = *Part().GetSystemManager().GetStaves().front();
    const auto found = std::find_if(staff.GetSpanners().begin(), staff.GetSpanners().end(),
                                    [](const auto& spanner) { return spanner->tag == tags::Slur; });
    ASSERT_NE(found, staff.GetSpanners().end());
    auto& slur = static_cast<CSlurChunkData&>(**found);
    ASSERT_TRUE(slur.IsBelow());
    const CPoint end = slur.GetPoints()[CSlurChunkData::End];
    // Pulling the end down by two steps makes it a slur that was shaped by hand. Its two ends then
    // may not be treated alike any more by themselves.
    slur.SetPoint(CSlurChunkData::End, {end.x, end.y - 2 * HeightOfStep});
    TransposeByOctave();
    // An end is below when it is lower than the lowest head at that place. Whichever side is
    // chosen, both ends have to agree.
    const auto isBelow = [&](size_t point, const CDurationChunk& stem) {
        return slur.GetPoints()[point].y < stem.GetBottomNotePosition() * HeightOfStep;
    };
    EXPECT_EQ(isBelow(CSlurChunkData::Start, *slur.GetCovered().front()),
              isBelow(CSlurChunkData::End, *slur.GetCovered().back()));
}

TEST_F(TransposedPages, AFingeringStaysAtItsChordUnderTheSlur)
{
    Import({Start(1, Time("4", 4)) + Note("C5", 2, "quarter", Notations(Tag("slur type='start'"))) +
            Note("E5", 2, "quarter") + Note("D5", 2, "quarter") +
            Note("C5", 2, "quarter", Notations(Tag("slur type='stop'")))});
    CMeasure& measure = *Part().GetSystemManager().GetFirstSystem()->GetMeasure(0);
    const CVerticalEventChunk& chord = *measure.CollectVerticalEvents()[1];
    CTextChunk& finger = *CTextChunk::Insert(document.GetTransaction(), measure, chord.GetPosition());
    finger.SetTextData({"3", 0});
    // The finger is put five steps over the upper edge of its chord, by hand and without a
    // renewal.
    finger.SetPitch(FindEdge(chord, false) + Steps(5));
    const std::vector<uint8_t> before = Store();
    TransposeByOctave();
    EXPECT_EQ(finger.GetPosition(), chord.GetPosition());
    // The distance from the chord is kept, although the chord itself now has another height and
    // perhaps another stem.
    EXPECT_EQ(finger.GetPitch(), FindEdge(chord, false) + Steps(5));
    const auto& slur = static_cast<const CSlurChunkData&>(*chord.CollectStems().front()->GetSpanners(tags::Slur).at(0));
    ASSERT_FALSE(slur.IsBelow());
    // The chord is the second of four equal notes, so that it lies a third of the way along the
    // slur. The slur has to go over the finger there, with a step of tolerance.
    EXPECT_GT(SlurHeightAt(slur.GetPoints(), slur.GetTotalLength(), slur.GetTotalLength() / 3.0),
              finger.GetPitch() - Steps(1));
    document.GetHistory().Undo();
    EXPECT_TRUE(Store() == before);
}

/// Print often has it there.
TEST_F(TransposedPages, AFingeringBesideItsStemStaysOverItsHead)
{
    Import({Start(1, Time("1", 4)) + Note("F4", 1, "quarter", Tag("stem", "up"))});
    CMeasure& measure = *Part().GetSystemManager().GetFirstSystem()->GetMeasure(0);
    const CVerticalEventChunk& chord = *measure.CollectVerticalEvents().front();
    CTextChunk& finger = *CTextChunk::Insert(document.GetTransaction(), measure, chord.GetPosition());
    finger.SetTextData({"2", 0});
    const auto findGap = [&] {
        // The upper edge of the head is one step over its position. The gap runs from there to the
        // lower edge of the number.
        const int32_t head = (chord.CollectStems().front()->GetTopNotePosition() + 1) * HeightOfStep;
        return finger.GetPitch() + ReachOfText(finger).bottom - head;
    };
    // Taking off the present gap and adding the wanted one puts the number exactly half a step
    // over the head.
    finger.SetPitch(finger.GetPitch() + Steps(0.5) - findGap());
    // The number must be lower than three steps over the end of the stem. This makes sure that it
    // stands beside the stem and not beyond it.
    ASSERT_LT(finger.GetPitch(), FindEdge(chord, false) + Steps(3));
    TransposeByOctave();
    EXPECT_NEAR(findGap(), Steps(0.5), 2);
}

TEST_F(TransposedPages, FingeringsOutsideTheStaffStayThereAndNearTheirNotes)
{
    constexpr double Gap = 1.25; // steps
    for (const int semitones : {-5, 7, 12}) {
        const Text bar =
            Note("G4", 1, "quarter") + Note("A4", 1, "quarter") + Note("C5", 1, "quarter") + Note("F5", 1, "quarter");
        Import({Start(1, Time("4", 4)) + bar});
        CMeasure& measure = *Part().GetSystemManager().GetFirstSystem()->GetMeasure(0);
        const Extent lines = ExtentOfLines(measure);
        const std::vector<CVerticalEventChunk*> chords = measure.CollectVerticalEvents();
        // Each chord gets a number on both sides. The map remembers which side it was, as this
        // cannot be read from the height after the transposition.
        std::map<const CTextChunk*, bool> fingers; // and whether below
        for (const CVerticalEventChunk* chord : chords) {
            for (const bool below : {false, true}) {
                CTextChunk* finger = CTextChunk::Insert(document.GetTransaction(), measure, chord->GetPosition());
                finger->SetTextData({"3", 0});
                const int32_t notes = FindEdgeOfHeads(*chord, below); // Print has them beside the stems.
                // Outside the staff means beyond both the notes and the lines, whichever reaches
                // further. The reach of the letters is taken off so that the gap is counted from
                // their edge and not from their baseline.
                const int32_t edge = below ? std::min(lines.bottom, notes) - Steps(Gap) - ReachOfText(*finger).top
                                           : std::max(lines.top, notes) + Steps(Gap) - ReachOfText(*finger).bottom;
                finger->SetPitch(edge);
                fingers[finger] = below;
            }
        }
        const std::vector<uint8_t> before = Store();
        TransposeByOctave(semitones);
        for (const auto& [finger, below] : fingers) {
            const CVerticalEventChunk* chord = FindFingeredEvent(*finger);
            ASSERT_NE(chord, nullptr);
            // The side is copied under the same name, because in C++17 a lambda cannot capture a
            // structured binding. The result is in steps and is positive outside the edge.
            const auto gapTo = [&, below = below, letters = ExtentOfLetters(*finger)](int32_t edge) {
                return (below ? edge - letters.top : letters.bottom - edge) / double(HeightOfStep);
            };
            const double nearest = std::min(gapTo(lines.On(below)), gapTo(FindEdgeOfHeads(*chord, below)));
            // The nearer one of staff and heads counts. The number may lose a tenth of a step of
            // its gap, but not more.
            EXPECT_GT(nearest, Gap - 0.1) << semitones << below << chord->GetPosition();
            // It must not be left far behind either. Where a stem has come between, the distance
            // from its end may count instead.
            EXPECT_LT(std::min(nearest, gapTo(FindEdge(*chord, below))), Gap + 0.5) << semitones << below;
        }
        document.GetHistory().Undo();
        EXPECT_TRUE(Store() == before) << semitones;
    }
}

/// As a song book prints a chord that may be played instead.
TEST_F(TransposedPages, AChordNameAboveAnotherStaysThereAlsoOnOtherPaper)
{
    const Text bar = Harmony("C", "major") + Harmony("A", "minor") + Note("C5", 4, "whole");
    Measures bars(24, bar);
    bars.front() = Start(1, Time("4", 4)) + bar;
    Import(bars);
    const CMeasure& measure = *Part().GetSystemManager().GetStaff(0)->GetMeasure(10);
    auto& lower = static_cast<CGuitarChordChunk&>(*measure.FindChunkByTag(tags::GuitarChord));
    auto& upper = static_cast<CGuitarChordChunk&>(*measure.FindNextChunkByTag(&lower, tags::GuitarChord));
    // In one bar the second name is moved nearly to the place of the first one and six steps
    // higher. In all others the two names remain as they were imported.
    upper.SetPosition(lower.GetPosition() + 1);
    upper.SetPitch(lower.GetPitch() + Steps(6));
    const std::vector<uint8_t> before = Store();
    for (const auto& [name, edit] : std::initializer_list<std::pair<const char*, std::function<void()>>>{
             {"an octave higher", [&] { TransposeByOctave(); }}, {"narrow paper", [&] {
                                                                      const EditLevel step(document.GetTransaction(),
                                                                                           undo::PageSettings);
                                                                      UsePaper(0.7);
                                                                  }}}) {
        edit();
        // After each edit the lower name has to be found under the upper one again, and the upper
        // one must begin at or over its top. Side by side, as in the other bars, would be wrong
        // here.
        EXPECT_EQ(FindSymbolUnder(upper), &lower) << name;
        EXPECT_GE(upper.GetPitch(), StaffSign(lower).GetExtent().top) << name;
        document.GetHistory().Undo();
        EXPECT_TRUE(Store() == before) << name;
    }
}

TEST_F(TransposedPages, HeadingsStayOverTheClefWhateverKeyFollowsIt)
{
    Import(MusicInOctave(4));
    CMeasure& measure = *Part().GetSystemManager().GetFirstSystem()->GetMeasure(0);
    CTextChunk& heading =
        *CTextChunk::Insert(document.GetTransaction(), measure, measure.PositionOfX(measure.GetRowLineSpacing()));
    heading.SetTextData({"In C", CETextStyleMgr::DefaultStyle});
    heading.SetPitch(HeightAt(14));
    Part().Relayout();
    const int32_t before = heading.GetLinearX();
    TransposeOptions options;
    // The changes add up: six up and then ten down leave the key four steps below the first one.
    // The heading must hold its place under more signs and under fewer.
    for (const int keyChange : {6, -10}) {
        options.keyChange = keyChange;
        Transpose(options);
        const CMeasureChunk* moved = measure.FindChunkByTag(tags::Text); // It may have been made anew.
        ASSERT_NE(moved, nullptr) << keyChange;
        EXPECT_NEAR(moved->GetLinearX(), before, UnitsPerMillimetre / 2) << keyChange;
    }
}

TEST_F(TransposedPages, TitlesStayWhereTheyAreOverLongerKeySignatures)
{
    Import(MusicInOctave(4));
    const CSystemManager& bars = Part().GetSystemManager();
    CMeasure& measure = *bars.GetSystem(1)->GetMeasure(0);
    CTextChunk& title = *CTextChunk::Insert(document.GetTransaction(), measure, MeasureWidth / 2);
    title.SetTextData({"Title", CETextStyleMgr::DefaultStyle});
    // At step 40 the text is far over the staff, where titles stand. It is held by the second bar,
    // which starts further right once the first one has a longer key.
    title.SetPitch(HeightAt(40));
    Part().Relayout();
    // Wherever it is: a text that moves into another bar is made anew there.
    const auto findX = [&] {
        const CMeasureChunk* first = bars.GetSystem(0)->GetMeasure(0)->FindChunkByTag(tags::Text);
        const CMeasureChunk* second = measure.FindChunkByTag(tags::Text);
        // The place is counted from the beginning of the first bar, so that it means the same
        // whichever of the two bars holds the text.
        return first != nullptr ? first->GetLinearX() : bars.GetSystem(0)->GetWidth() + second->GetLinearX();
    };
    const int32_t before = findX();
    TransposeOptions options;
    options.keyChange = 6;
    Transpose(options);
    EXPECT_NEAR(findX(), before, UnitsPerMillimetre / 2);
}

TEST_F(TransposedPages, ATrillStaysOverItsNoteAndTheSlurOfThat)
{
    Import({Start(1, Time("4", 4)) + Note("C5", 4, "half", Notations(Tag("slur type='start'"))) +
            Note("D5", 4, "half", Notations(Tag("slur type='stop'")))});
    CMeasure& measure = *Part().GetSystemManager().GetFirstSystem()->GetMeasure(0);
    const CVerticalEventChunk& event = *measure.CollectVerticalEvents().front();
    const CDurationChunk& note = *event.CollectStems().front();
    const int32_t place = event.GetPosition();
    // The trill reaches from one unit before the note to one behind it, so that it belongs to this
    // note alone.
    CLongChunkData& trill = *CLongChunkData::CreateWithUndo(document.GetTransaction(), tags::Trill, 0,
                                                            {&measure, place - 1}, {&measure, place + 1});
    trill.SetBasePitch(ExtentOf(note).top + Steps(4));
    const std::vector<uint8_t> before = Store();
    TransposeByOctave();
    const auto& slur = static_cast<const CSlurChunkData&>(*note.GetSpanners(tags::Slur).at(0));
    EXPECT_GT(trill.GetBasePitch(), ExtentOf(note).top + Steps(3));
    // C5 goes up to C6, with the slur above it. The trill has to clear the note and the end of the
    // slur, but must stay within eight steps of the note.
    EXPECT_GT(trill.GetBasePitch(), slur.GetEndHeight(true) + Steps(1));
    EXPECT_LT(trill.GetBasePitch(), ExtentOf(note).top + Steps(8));
    document.GetHistory().Undo();
    EXPECT_TRUE(Store() == before);
}

TEST_F(TransposedPages, TheTiesOfAChordBendApartButForThoseThatTheUserHasTurned)
{
    const auto chord = [](const char* tie) {
        return Note("E4", 2, "half", Tie(tie)) + Note("+G4", 2, "half", Tie(tie));
    };
    const Text bar = chord("start") + chord("stop");
    Import({Start(1, Time("4", 4)) + bar, bar});
    const auto listSides = [&] {
        std::vector<bool> below;
        for (const auto& spanner : Part().GetSystemManager().GetStaves().front()->GetSpanners())
            below.push_back(spanner->GetProperty(CTieChunkData::Below) != 0);
        return below;
    };
    // Each pair of ties has the one of E4 below and the one of G4 above. Two bars give the pattern
    // twice.
    ASSERT_EQ(listSides(), std::vector<bool>({true, false, true, false}));
    // The very last tie is turned down as if by the user. A new choice of sides would turn it
    // back.
    Part().GetSystemManager().GetStaves().front()->GetSpanners().back()->SetProperty(CTieChunkData::Below, 1);
    TransposeByOctave();
    EXPECT_EQ(listSides(), std::vector<bool>({true, false, true, true}));
}

TEST_F(ImportedPages, SignsFollowTheStemsThatAreTurned)
{
    const auto note = [](const char* pitch, const Text& notations) {
        return Note(pitch, 1, "quarter",
                    Tag("stem", "up") + Notations(Tag("articulations", Tag("staccato")) + notations));
    };
    const Text bar = Direction(Tag("dynamics", Tag("mf"))) + note("G4", Tag("slur type='start'")) +
                     note("A4", Tag("slur type='stop'")) + note("G4", "") + note("A4", "");
    // Bar 0 stays as it is and shows that the others do not disturb it. The bars 1 to 3 differ in
    // where their dynamic stands before the stems are turned.
    Import({Start(1, Time("4", 4)) + bar, bar, bar, bar});
    const CStaff& staff = *Part().GetSystemManager().GetStaves().front();
    const auto dynamicOf = [&](int index) -> CSimpleMeasureChunk& {
        return static_cast<CSimpleMeasureChunk&>(*staff.GetMeasure(index)->FindNextChunkByTag(nullptr, tags::Dynamic));
    };
    const auto slurLiesBelow = [&](size_t index) {
        return static_cast<const CSlurChunkData&>(*staff.GetSpanners()[index]).IsBelow();
    };
    const auto firstStem = [&](int index) {
        return staff.GetMeasure(index)->CollectVerticalEvents()[0]->CollectStems()[0];
    };
    const int32_t usual = dynamicOf(0).GetPitch();
    // Ten steps lower is beyond the reach of the turned stems, so this mark has no need to move.
    // The one in the last bar is two steps nearer to the notes than usual.
    const int32_t below = usual - 10 * HeightOfStep;
    dynamicOf(2).SetPitch(below);
    dynamicOf(3).SetPitch(usual + Steps(2)); // as near to the notes as on some printed pages
    ASSERT_TRUE(slurLiesBelow(1) && firstStem(1)->GetArticulations().HasMarkBelow());
    const std::vector<uint8_t> before = Store();
    {
        const EditLevel step(document.GetTransaction(), undo::FlipSelectedStems);
        LayoutRenewal renewal(Part());
        for (const int index : {1, 2, 3}) {
            // The stems led up by the file's wish and lead down now, to the side where the
            // dynamics are. Points and slurs have to change over to the other side.
            for (const CVerticalEventChunk* event : staff.GetMeasure(index)->CollectVerticalEvents())
                event->CollectStems().front()->FlipStem(document.GetTransaction());
        }
        renewal.RunNearby(document.GetTransaction());
    }
    EXPECT_TRUE(slurLiesBelow(0) && !slurLiesBelow(1));
    EXPECT_FALSE(firstStem(1)->GetArticulations().HasMarkBelow());
    EXPECT_EQ(dynamicOf(0).GetPitch(), usual);
    EXPECT_LT(dynamicOf(1).GetPitch(), usual);
    EXPECT_EQ(dynamicOf(2).GetPitch(), below);
    // What was two steps nearer than usual before has to be two steps nearer than the untouched
    // kind afterwards too.
    EXPECT_NEAR(dynamicOf(3).GetPitch(), dynamicOf(1).GetPitch() + Steps(2), HeightOfStep / 4);
    document.GetHistory().Undo();
    EXPECT_TRUE(Store() == before);
}

TEST_F(ImportedPages, FingeringsAboveEachOtherFollowTheirStemInTheirOrder)
{
    Import({Start(1, Time("1", 4)) + Note("G4", 1, "quarter", Tag("stem", "up"))});
    const CMeasure& measure = *Part().GetSystemManager().GetFirstSystem()->GetMeasure(0);
    const CVerticalEventChunk& event = *measure.CollectVerticalEvents().front();
    const auto put = [&](const char* finger, double stepsAbove) {
        CTextChunk& text = *CTextChunk::Insert(document.GetTransaction(), *event.GetMeasure(), event.GetPosition());
        text.SetTextDataWithUndo(document.GetTransaction(), TextData(finger, 0));
        // Each number is placed over the edge of its chord, which is the end of the stem as long
        // as that leads up. They stand five steps from each other.
        text.SetPitchWithUndo(document.GetTransaction(), FindEdge(event, false) + Steps(stepsAbove));
        return &text;
    };
    const CTextChunk *inner = put("1", 5), *outer = put("3", 10);
    const int32_t before = inner->GetPitch();
    LayoutRenewal renewal(Part());
    event.CollectStems().front()->FlipStem(document.GetTransaction());
    renewal.RunNearby(document.GetTransaction());
    // With the stem down the edge is the head, and the inner number follows it. The outer one has
    // to go down by the same way.
    EXPECT_LT(inner->GetPitch(), before) << "The stem leads down now.";
    EXPECT_EQ(outer->GetPitch() - inner->GetPitch(), Steps(5));
}

/// Its shape is another one than that of slurs from files.
TEST_F(ImportedPages, ASlurThatTheUserHasPutInPassesOverStemsThatAreTurned)
{
    const auto note = [](const char* pitch, const Text& notations = "") {
        return Note(pitch, 1, "quarter", Tag("stem", "down") + notations);
    };
    Import({Start(1, Time("3", 4)) + note("B4", Notations(Tag("slur type='start'"))) + note("C5") + note("D5"),
            note("G5") + note("E5") + note("D5", Notations(Tag("slur type='stop'")))});
    const CStaff& staff = *Part().GetSystemManager().GetStaves().front();
    auto& slur = static_cast<CSlurChunkData&>(*staff.GetSpanners().front());
    const CMeasure& turned = *staff.GetMeasure(1);
    // This gives the slur the shape that it has when a user puts it in.
    slur.PlaceSlur(document.GetTransaction(), false);
    {
        const EditLevel step(document.GetTransaction(), undo::FlipSelectedStems);
        LayoutRenewal renewal(Part());
        // Only the stems of the second bar are turned. They lead up then, into the arc that lies
        // over the notes.
        for (const CVerticalEventChunk* event : turned.CollectVerticalEvents())
            event->CollectStems().front()->FlipStem(document.GetTransaction());
        renewal.RunNearby(document.GetTransaction());
    }
    const CStemChunk& first = *turned.CollectVerticalEvents().front()->CollectStems().front();
    const auto piece = std::find_if(slur.GetPieces().begin(), slur.GetPieces().end(),
                                    [&](const auto& one) { return one->GetMeasure() == &turned; });
    ASSERT_TRUE(piece != slur.GetPieces().end() && !first.IsStemDown());
    const CLongChunk::Extent& extent = (*piece)->GetExtent();
    // The slur has a piece in each bar. The length before this piece and the way from its start to
    // the note together give the place along the whole arc.
    const int32_t x = extent.lengthBefore + first.GetVerticalEvent()->GetLinearX() - extent.startX;
    EXPECT_GT(SlurHeightAt(slur.GetPoints(), slur.GetTotalLength(), x), first.GetTop());
}

TEST_F(ImportedPages, JumpsStandAboveTheBracketsOfEndingsAndAboveEachOther)
{
    const auto jump = [](const char* words, const char* sound) {
        return Tag("direction placement='above'",
                   Tag("direction-type", Tag("words", words)) + Tag(Text("sound ") + sound + "='1'"));
    };
    const auto ending = [](const char* location, const char* type) {
        return Tag(Text("barline location='") + location + "'", Tag(Text("ending number='1' type='") + type + "'"));
    };
    const Text bar = Note("G4", 1, "quarter") + Note("A4", 1, "quarter");
    // Fine stands behind a bar without a bracket, D.C. al Fine under one. The last two jumps are
    // in neighbouring bars, so that their words would meet in one row.
    Import({Start(1) + bar + jump("Fine", "fine"), bar,
            ending("left", "start") + bar + jump("D.C. al Fine", "dacapo") + ending("right", "stop"), bar,
            bar + jump("To Coda", "tocoda"), bar + jump("D.S. al Coda", "dalsegno"), bar});
    const auto heightAfter = [&](int bar) {
        const CBarlineChunk& barline = *Part().GetSystemManager().GetSystem(bar)->GetEndBarline();
        return barline.GetJumps().empty() ? 0 : barline.GetJumps().front()->GetPitch();
    };
    // The bracket reaches eight and a half steps over the top line.
    constexpr int32_t TopOfBracket = HeightAt(8) + 17 * HeightOfStep / 2;
    EXPECT_LT(heightAfter(0), TopOfBracket);
    // Only the jump at the bracket has to be beyond it, while Fine stays lower.
    EXPECT_GT(heightAfter(2), TopOfBracket);
    // The second of the two neighbours has to be more than three steps higher, which is enough to
    // clear the letters of the first.
    EXPECT_GT(heightAfter(5), heightAfter(4) + 3 * HeightOfStep);
}

TEST_F(ImportedPages, TheSignOfACodaStandsOverItsNotesAndAsHighAsTheWordsBeforeIt)
{
    const Text low = Note("G4", 8, "half");
    Text high;
    for (int note = 0; note < 8; ++note)
        high += Note("E7", 1, "16th");
    const Text words = Tag("direction placement='above'",
                           Tag("direction-type", Tag("words", "D.C. al Coda")) + Tag("sound dacapo='1'"));
    const Text coda = Tag("direction placement='above'", Tag("direction-type", Tag("coda")));
    // The words end the first bar, over low notes. The sign of the coda is written at the
    // beginning of the second bar, over notes at step 21.
    Import({Start(4, Time("2", 4)) + low + words, coda + high, low});
    const CBarlineChunk& barline = *Part().GetSystemManager().GetSystem(0)->GetEndBarline();
    // Both are kept at the barline between the two bars, though the file has them on either side
    // of it.
    ASSERT_EQ(barline.GetJumps().size(), 2u);
    const int32_t height = barline.FindJumpByKind(CJumpChunk::Coda)->GetPitch();
    EXPECT_GT(height, Part().GetSystemManager().GetSystem(1)->GetMeasure(0)->CollectVerticalEvents()[0]->GetTop());
    // The high notes lift the sign, and the words have to come along although their own notes
    // would not ask for it.
    EXPECT_EQ(barline.FindJumpByKind(CJumpChunk::DaCapoAlCoda)->GetPitch(), height);
}

TEST_F(ImportedPages, OnNarrowPaperStavesAndWordsGetSmallerUntilNothingTouches)
{
    const char* words[] = {"through", "I", "thoughts", "a", "strength", "o", "breathed", "so"};
    Measures measures;
    for (int bar = 0; bar < 30; ++bar) {
        Text music;
        for (int note = 0; note < 8; ++note)
            music += Note("C5", 1, "eighth", Lyric(1, "single", words[(bar + note) % 8]));
        measures.push_back(bar == 0 ? Start(2, Time("4", 4)) + music : music);
    }
    Import(measures);
    const auto usePaper = [&](double width, double height) {
        const EditLevel step(document.GetTransaction(), undo::PageSettings);
        DocumentPageSetup setup = Part().pageSetup;
        // The paper is set in inches here and not by a factor, so that the last size can be
        // exactly that of the beginning.
        for (PageFormat& format : setup.templates) {
            format.width = static_cast<int32_t>(width * UnitsPerInch);
            format.height = static_cast<int32_t>(height * UnitsPerInch);
        }
        Part().SetPageSetupWithUndo(document.GetTransaction(), setup, true);
    };
    const auto look = [&] {
        // The list holds the size of the words first and then two numbers for each line: its first
        // bar and its staff space. Entry 2 is thus the staff space of the first line.
        std::vector<int32_t> sizes = {document.GetScore().textStyles.styles[CETextStyleMgr::LyricStyle].font.height};
        for (const SystemLine* line : Part().CollectLines()) {
            sizes.push_back(line->FirstBar().GetIndex());
            sizes.push_back(line->FirstStaff()->GetStaffSpace());
        }
        return sizes;
    };
    const std::vector<int32_t> usual = look();
    const std::vector<uint8_t> before = Store();
    // The two papers follow each other without an undo, so that the second one starts from staves
    // and words that are small already.
    for (const double width : {5.8, 4.1}) {
        usePaper(width, width * 1.4);
        EXPECT_LT(look()[2], usual[2]);
        for (const CMeasure* measure : Part().GetSystemManager().GetStaff(0)->GetMeasures())
            EXPECT_FALSE(HasCrowdedLyrics(*measure, 0)) << width << " inches, bar " << measure->GetIndex();
    }
    usePaper(8.5, 11);
    // Back on letter paper all sizes and lines have to be those of the import. What the narrow
    // pages made smaller must not stay small.
    EXPECT_EQ(look(), usual);
    while (document.GetHistory().Undo()) {
    }
    EXPECT_TRUE(Store() == before);
}

} // namespace
} // namespace vx
