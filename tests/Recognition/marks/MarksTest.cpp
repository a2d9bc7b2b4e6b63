#include "PageRun.h"
#include "Recognition/DrawnPage.h"
#include "Recognition/RecognizedScore.h"
#include "Score/Chunks/Notes/RestChunk.h"
#include "Score/Chunks/Notes/VerticalEventChunk.h"
#include "Score/Measure.h"
#include "Score/Staff.h"

namespace vx {
namespace {

PageReading ExpectedOn(const std::string& name)
{
    return PageReading::Expected(TEST_DATA "/pages/" + name.substr(0, name.find('.')));
}

PageReading FoundOn(const std::string& name)
{
    PageReading reading;
    RunPage(TestPage(name), [&](const char*, const CPageRecognizer& recognizer, const ToolkitImage&) {
        reading = PageReading::Of(recognizer);
    });
    return reading;
}

TEST(Marks, EveryKindIsFoundOnItsPage)
{
    const PageReading expected = ExpectedOn("marks"), found = FoundOn("marks");
    ASSERT_FALSE(expected.symbols.empty());
    EXPECT_EQ(found.SymbolsText(), expected.SymbolsText());
    const PageScore score = PageScore::Of(expected, found);
    EXPECT_EQ(score.accidentals.Percent(), 100); // double ones too, and those of chords
    EXPECT_GE(score.rests.right, score.rests.expected - 1);
}

TEST(Marks, DynamicsAreFoundInThreeFontsAndSizesButNotInWords)
{
    for (const char* name : {"dynamics", "dynamics.coarse", "dynamics.fine"}) {
        const Tally dynamics = PageScore::Of(ExpectedOn(name), FoundOn(name)).symbols;
        EXPECT_GE(dynamics.right, 3 * dynamics.expected / 4) << name;
        EXPECT_LE(dynamics.invented, 1) << name;
    }
    EXPECT_THAT(FoundOn("song").symbols, testing::Each(testing::Not(testing::MatchesRegex("[mpf]+"))));
}

TEST(Marks, RestsComeIntoTheScoreWithTheirDotsAndFermatas)
{
    const RecognizedScore page(CRecogList{{{"", {TestPageFile("marks")}}}});
    std::string rests;
    for (const CMeasure* measure : page.Part().GetStaff(0)->GetMeasures())
        for (const CVerticalEventChunk* event : measure->CollectVerticalEvents())
            if (const auto* rest = dynamic_cast<const CRestChunk*>(event->CollectVoices().at(0)))
                rests += std::to_string(rest->GetDurationCode()) + std::string(rest->GetDots(), '.') +
                         (rest->GetFermata() < 0 ? "^ " : " ");
    EXPECT_THAT(rests, testing::MatchesRegex("2 3 4 5 6 7\\.? 7 3\\. 5\\. 6 4\\.\\^ 5 "));
}

} // namespace
} // namespace vx
