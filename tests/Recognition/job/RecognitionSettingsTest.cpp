// Each switch of the recognition dialog, both ways, from the page's file to its finished score.

#include "Framework/Dialogs/ProgressInterface.h"
#include "Framework/GuiTest.h"
#include "Framework/IO/PropertiesOwner.h"
#include "PageRun.h"
#include "Recognition/DrawnPage.h"
#include "Recognition/RecognizedScore.h"
#include "Score/Chunks/Notes/NoteBaseChunk.h"
#include "Score/Chunks/Notes/StemArticulations.h"
#include "Score/Chunks/Notes/StemChunk.h"
#include "Score/Chunks/Notes/VerticalEventChunk.h"
#include "Score/Chunks/Signs/PedalChunk.h"
#include "Score/Chunks/Signs/TextChunk.h"
#include "Score/Measure.h"
#include "Score/ProgramSettings.h"
#include "Score/Staff.h"

#include <QScopeGuard>

namespace vx {
namespace {

using Counter = int (*)(const CMeasure&);

template <class Sign>
int Signs(const CMeasure& measure)
{
    // The cast also accepts classes derived from Sign.
    const auto isOne = [](const auto& chunk) { return dynamic_cast<const Sign*>(chunk.get()) != nullptr; };
    return int(std::count_if(measure.GetChunks().begin(), measure.GetChunks().end(), isOne));
}

template <class Test>
int StemsThat(const CMeasure& measure, Test test)
{
    // Adds up the results of the test, so it should return a bool or 0 and 1. Stems that sound
    // together count one by one.
    int count = 0;
    for (const CVerticalEventChunk* event : measure.CollectVerticalEvents())
        for (const CStemChunk* stem : event->CollectStems())
            count += test(*stem);
    return count;
}

int Stems(const CMeasure& measure)
{
    return StemsThat(measure, [](const CStemChunk&) { return true; });
}

int Bowings(const CMeasure& measure)
{
    return StemsThat(measure, [](const CStemChunk& stem) { return stem.GetArticulations().bowing != 0; });
}

int Frets(const CMeasure& measure)
{
    int count = 0;
    // Staves that are no tablature add 0, so the sum stays 0 as long as the numbers are not read
    // as a tablature.
    for (const CVerticalEventChunk* event : measure.CollectVerticalEvents())
        count += measure.GetStaff().IsTablature() ? int(event->CollectNotes().size()) : 0;
    return count;
}

// One row of the table: a setting, the page that shows its effect, and what the counter must find
// over all staves and bars with the setting off and on. A setting that suppresses something has
// the larger number under whenOff.
struct Switch
{
    const char* name;
    uint32_t setting;
    const char* page;
    Counter counter;
    int whenOff, whenOn;
};
// GoogleTest finds this function by its name and prints the parameter with it, instead of its
// bytes.
void PrintTo(const Switch& tried, std::ostream* stream) { *stream << tried.name; }

auto WithSetting(uint32_t setting, bool isOn)
{
    // The settings are shared by the whole program, so the old value is kept and the returned
    // guard puts it back. The caller must hold the guard in a variable, or the setting falls back
    // at once.
    const bool usual = ProgramSettings().GetBool(setting);
    ProgramSettings().SetBool(setting, isOn);
    return qScopeGuard([=] { ProgramSettings().SetBool(setting, usual); });
}

class RecognitionSetting : public GuiTest, public testing::WithParamInterface<Switch>
{};

TEST_P(RecognitionSetting, DecidesWhatComesIntoTheScore)
{
    const Switch& tried = GetParam();
    for (const bool isOn : {false, true}) {
        // Lives for one round of the loop. The usual value is back before the next round stores
        // its own.
        const auto set = WithSetting(tried.setting, isOn);
        const RecognizedScore result({{{"", {TestPageFile(tried.page)}}}});
        ASSERT_TRUE(result.succeeded);
        int count = 0;
        // All staves are counted, because a switch may decide whether a staff is there at all.
        for (const auto& staff : result.Part().GetStaves())
            for (const CMeasure* measure : staff->GetMeasures())
                count += tried.counter(*measure);
        EXPECT_EQ(count, isOn ? tried.whenOn : tried.whenOff) << (isOn ? "on" : "off");
    }
}

// The only texts of the page "marks" are its fingerings.
const Switch Switches[] = {
    {"Text", app_setting::RecognizeText, "marks", Signs<CTextChunk>, 0, 9},
    {"NoFingerings", app_setting::SuppressFingerings, "marks", Signs<CTextChunk>, 9, 0},
    {"Pedals", app_setting::RecognizePedals, "marks", Signs<CPedalChunk>, 0, 8},
    {"Bowings", app_setting::RecognizeBowings, "marks", Bowings, 0, 4},
    {"Ossias", app_setting::RecognizeOssias, "small-notes", Stems, 36, 41},
    {"Tablature", app_setting::RecognizeSpecialStaves, "guitar", Frets, 0, 90},
};
// Makes one test of each row, so a failure names its switch and the others still run.
INSTANTIATE_TEST_SUITE_P(Switches, RecognitionSetting, testing::ValuesIn(Switches));

using HymnalFontsSetting = GuiTest;

TEST_F(HymnalFontsSetting, CountsFlagsWithoutTheirNetworkAndStillReadsUsualPrint)
{
    // The notes as they are known for the page, against which both readings are scored.
    const PageReading expected = PageReading::Expected(TEST_DATA "/pages/notes-piano");
    const ToolkitImage page = TestPage("notes-piano.coarse");
    for (const bool isOn : {false, true}) {
        const auto set = WithSetting(app_setting::HymnalFonts, isOn);
        CPageRecognizer recognizer;
        bool hasAskedForFlags = false;
        Tally lengths;
        recognizer.onQuestion = [&](trevakin::NetId id, const XYWHRect&) {
            // Remembers whether the network for flags was asked at least once, whatever else was
            // asked for.
            hasAskedForFlags |= id == trevakin::NetId::FlagNet;
        };
        recognizer.onPassDone = [&](const char*) {
            // Runs after each pass, so the tally of the last pass is the one that counts.
            lengths = PageScore::Of(expected, PageReading::Of(recognizer)).values;
        };
        CProgressInterface progress;
        RecogPageRequest request;
        // The request holds only a pointer, so page has to outlive the call.
        request.bitmap = &page.Header();
        ASSERT_EQ(recognizer.ProcessPage(request, progress), PageOutcome::Recognized);
        // The two must differ: with the setting on the network is not asked, with it off it is.
        EXPECT_NE(hasAskedForFlags, isOn);
        // Counting the flags instead may cost a few lengths, but at least 96 per cent must be
        // right either way.
        EXPECT_GE(lengths.Percent(), 96) << isOn;
    }
}

} // namespace
} // namespace vx
