// The print after edits of a whole document, as the dialogs make them. Each rule holds for songs of any length: so the
// last lines of some fall just before the end of a page, and those of others just behind it.

#include "Framework/Dialogs/ProgressInterface.h"
#include "IO/MusicXML_Import/MusicXMLImport.h"
#include "IO/MusicXmlComposer.h"
#include "IO/XmlFiles.h"
#include "Score/Chunks/Notes/VerticalEventChunk.h"
#include "Score/Chunks/Signs/TextChunk.h"
#include "Score/Edits/PageRefill.h"
#include "Score/Edits/PageTexts.h"
#include "Score/Edits/UndoTexts.h"
#include "Score/Layout/ScorePage.h"
#include "Score/Layout/SystemLine.h"
#include "Score/Measure.h"
#include "Score/Operations/EditTransaction.h"
#include "Score/Operations/UndoHistory.h"
#include "Score/Part.h"
#include "Score/Score.h"
#include "Score/ScoreDocument.h"
#include "Score/System.h"
#include "Score/SystemManager.h"
#include "Score/WithFonts.h"

#include <gtest/gtest.h>

#include <functional>
#include <set>
#include <string>
#include <vector>

namespace vx {
namespace {

using namespace compose;

// The parameter is the number of bars. WithFonts comes first among the bases, because the document
// needs the application and the resources before it is laid out.
class WholeDocumentEdits : public WithFonts, public testing::TestWithParam<int>, public XmlFiles
{
protected:
    using Edit = std::function<void()>;

    /// A song with a title, a composer, a subtitle and a copyright.
    void SetUp() override
    {
        // The lengths 1, 1 and 2 fill a bar of 4/4 at one unit for a quarter, as 2 and 2 do in the
        // other staff.
        const Text bar = Note("C5", 1, "quarter", Lyric(1, "single", "sing")) +
                         Note("E5", 1, "quarter", Lyric(1, "single", "a")) +
                         Note("G5", 2, "half", Lyric(1, "single", "song"));
        Measures voice(size_t(GetParam()), bar);
        voice.front() = Start(1, Time("4", 4)) + voice.front();
        Measures hands(size_t(GetParam()), Note("C4", 2, "half") + Note("E4", 2, "half"));
        hands.front() = Start(1, Time("4", 4)) + hands.front();
        Text file = compose::Score({voice, hands});
        const auto credit = [](int size, int height, const char* words) {
            // Begins with the quote that closes font-size, since Tag gets the attributes along
            // with the name. The title thus reads font-size='24' default-y='1900'.
            const Text place = "' default-y='" + std::to_string(height) + "'";
            return Tag("credit",
                       Tag("credit-words justify='center' font-size='" + std::to_string(size) + place, words));
        };
        // MusicXML wants the identification and the credits before the part list.
        file.insert(
            file.find("<part-list"),
            Tag("identification", Tag("creator type='composer'", "Clara Beck") + Tag("rights", "© 2004 Clara Beck")) +
                credit(24, 1900, "Abendlied") + credit(12, 1850, "Drei Lieder, op. 5"));
        CProgressInterface progress;
        // The import has a transaction of its own, so that undoing everything in a test ends at
        // the imported song and not before it.
        CEditTransaction building(document, nullptr);
        ASSERT_TRUE(MusicXMLImporter(score, progress).Import(building, MakeFile(file)));
        score.RelayoutParts();
    }

    CPart& Part() { return *score.GetParts().front(); }

    // The inner block closes the step before the new layout, so that pages and lines are worked
    // out from the finished edit. The checks read those pages.
    void Make(const Edit& edit)
    {
        {
            const EditLevel step(transaction, undo::Properties);
            edit();
        }
        score.RelayoutParts();
    }

    // Takes the head and the foot of the first page together. A text that slips to another page is
    // missing here, and one that appears twice is counted twice, which a plain set would hide.
    std::multiset<std::string> ListPageTexts()
    {
        std::multiset<std::string> words;
        for (const auto& texts : {FindHead(*Part().FirstPage()), FindFoot(*Part().FirstPage())}) {
            for (const PlacedText& placed : texts)
                words.insert(placed.text->GetTextData().OnOneLine().ToStdString());
        }
        return words;
    }

    /// Nobody wants to turn to a page for a single line, when the page before has enough of them.
    bool HasLoneLine()
    {
        // Pages of 3 and 1 lines count as a lone line; pages of 2 and 1 don't, for there the page
        // before has none to spare. The size is tested first, as a single page has none before it.
        const auto& pages = Part().GetPages();
        return pages.size() > 1 && pages.back()->GetLines().size() == 1 &&
               pages[pages.size() - 2]->GetLines().size() > 2;
    }

    // The new staff goes to index 0, where RemoveStaff deletes, so the two cancel each other.
    void AddStaff()
    {
        EditWholeLines(transaction, Part(), [&] {
            Part().InsertStaffWithUndo(transaction, 0, CStaff::Normal, Part().GetSystemManager().GetStaff(0));
        });
    }
    void RemoveStaff()
    {
        EditWholeLines(transaction, Part(),
                       [&] { Part().GetSystemManager().GetStaff(0)->DeleteWithUndo(transaction); });
    }
    void TurnPaper()
    {
        // A copy is changed and then handed over as a whole, so that the part's own setup changes
        // through the transaction. Turning twice gives the exact sizes again.
        DocumentPageSetup setup = Part().pageSetup;
        for (PageFormat& format : setup.templates)
            std::swap(format.width, format.height);
        Part().SetPageSetupWithUndo(transaction, setup, true);
    }

    void SetHeightOfPaper(double height) ///< by that of the present one
    {
        DocumentPageSetup setup = Part().pageSetup;
        // The cast cuts off the fraction, so there and back may lose a unit: 2970 would become
        // 2762 by 0.93, and then 2969.
        for (PageFormat& format : setup.templates)
            format.height = static_cast<int32_t>(format.height * height);
        Part().SetPageSetupWithUndo(transaction, setup, true);
    }

    // Must stand before the two references, which are taken from it when the fixture is built.
    CScoreDocument document;
    CScore& score = document.GetScore();
    CEditTransaction& transaction = document.GetTransaction();
};

TEST_P(WholeDocumentEdits, LeaveNoLineAloneAndAllTextsOfThePage)
{
    const int pages = Part().GetPageCount();
    const std::multiset<std::string> texts = ListPageTexts();
    // Without texts, or with a lone line from the start, the checks below would prove nothing.
    ASSERT_GE(texts.size(), 2U);
    ASSERT_FALSE(HasLoneLine());
    struct Case
    {
        const char* name;
        Edit edit;
        Edit back;
    };
    // Each edit has a counterpart that leads back: 125 percent and then 80 percent make 100 again.
    for (const Case& each : {Case{"a staff more", [&] { AddStaff(); }, [&] { RemoveStaff(); }},
                             Case{"landscape", [&] { TurnPaper(); }, [&] { TurnPaper(); }},
                             Case{"lower paper", [&] { SetHeightOfPaper(0.93); }, [&] { SetHeightOfPaper(1 / 0.93); }},
                             Case{"far lower", [&] { SetHeightOfPaper(0.85); }, [&] { SetHeightOfPaper(1 / 0.85); }},
                             Case{"larger", [&] { score.ScaleWithUndo(transaction, 125); },
                                  [&] { score.ScaleWithUndo(transaction, 80); }}}) {
        SCOPED_TRACE(each.name);
        Make(each.edit);
        EXPECT_FALSE(HasLoneLine());
        EXPECT_EQ(ListPageTexts(), texts);
        Make(each.back);
        EXPECT_FALSE(HasLoneLine()) << "on the way back";
        // The way back may need fewer pages than the start, but not more.
        EXPECT_LE(Part().GetPageCount(), pages);
        EXPECT_EQ(ListPageTexts(), texts);
        // Takes back both steps, the edit and its counterpart, so that the next case starts from
        // the imported song. The layout must then be made anew, as after any edit here.
        while (document.GetHistory().Undo()) {
        }
        score.RelayoutParts();
    }
}

/// A line in the midst of the page breaks, and sends the last one with its texts to the next page.
TEST_P(WholeDocumentEdits, LongWordsLeaveTheCopyrightOnItsPage)
{
    const std::multiset<std::string> texts = ListPageTexts();
    const auto& bars = Part().GetSystemManager().GetSystems();
    Make([&] { // The user has chosen the lines.
        KeepPageTexts(transaction, Part(), [&] {
            Part().SetBarsPerLine(transaction, 0, GetParam() - 1, 5);
            // The first bar of each five shrinks to 6/20 of its nominal width and the others to
            // 19/20. Five bars together take 82/20, or 4.1 nominal widths, which leaves the lines
            // tight.
            for (const auto& bar : bars)
                bar->ResizeWithUndo(transaction, bar->GetNominalWidth() * (bar->GetIndex() % 5 == 0 ? 6 : 19) / 20);
        });
    });
    // Goes through bars in the first half of the song, with 16 bars those from 2 to 7. Nothing is
    // undone between the turns, so the long words add up.
    for (size_t index = 2; index < bars.size() / 2; ++index) {
        CSystem* const bar = bars[index].get();
        Make([&] {
            for (CVerticalEventChunk* event : bar->GetMeasure(0)->CollectVerticalEvents())
                event->SetLyricTextWithUndo(transaction, 0, "schwungvollster", '\0');
            SpaceEditedBar(transaction, *bar, false);
        });
        // Stops at the first bar that drives a text away, since later turns build on this one.
        ASSERT_EQ(ListPageTexts(), texts) << bar->GetIndex();
    }
}

// The end is not included: 14 lengths, from 16 to 68 bars.
INSTANTIATE_TEST_SUITE_P(Bars, WholeDocumentEdits, testing::Range(16, 72, 4));

} // namespace
} // namespace vx
