// New scores and new parts.

#include "Framework/IO/EnfOutStream.h"
#include "Score/Chunks/Midi/MidiChunk.h"
#include "Score/Chunks/Signs/DynaSymbolChunk.h"
#include "Score/Chunks/Signs/KeySignatureChunk.h"
#include "Score/Drawing/TextDataDrawer.h"
#include "Score/LayoutFixture.h"
#include "Score/ScoreFiles.h"
#include "Score/Templates/NewScoreParams.h"
#include "Score/Templates/SystemTemplates.h"

namespace vx {
namespace {

constexpr int PianoTemplate = 1;
// testing::Range leaves its end out, so the test of the template files covers rows 0 to 9. This
// row takes its staves from the layout and has a test of its own.
constexpr int CustomTemplate = 10;

class TemplatesTest : public LayoutFixture
{
protected:
    // Overwrites the type, title and tempo. Everything else in params and layout has to be set
    // before the call, because the score is made here at once.
    bool Create(int templateIndex)
    {
        params.nSystemType = templateIndex;
        params.strTitle = "Air";
        params.nTempo = 77;
        return score.CreateFromTemplate(params, layout, LooseLeaves(66000, 98000), list);
    }

    // Takes the control events of the first bar in their order, whichever controller they are for.
    // The lower seven bits of the value are dropped: 1792 >> 7 gives 14.
    std::vector<int> PansOf(int staff)
    {
        std::vector<int> pans;
        for (const auto& chunk : Measure(staff, 0).GetChunks()) {
            if (const auto* event = dynamic_cast<const CControlEvChunk*>(chunk.get()))
                pans.push_back(event->GetEventData().value3 >> 7);
        }
        return pans;
    }

    const SystemTemplateList list;
    NewScoreParams params;
    SystemLayout layout;
};

class TemplateFiles : public TemplatesTest, public testing::WithParamInterface<int>
{};

TEST_P(TemplateFiles, GiveTheScoreOfTheirRow)
{
    const SystemTemplate& row = list.templates[GetParam()];
    // Set for every row, but it matters for percussion, where the header must then stay lower than
    // a title needs. The test for drum scores leaves the flag at its default and expects the full
    // height.
    params.isDrumPattern = true;
    ASSERT_TRUE(Create(GetParam()));

    EXPECT_EQ(score.title, "Air");
    EXPECT_EQ(score.GetDefaultTempo().beatsPerMinute, 77);
    ASSERT_EQ(Part().GetPageCount(), 1);
    EXPECT_EQ(Part().FirstPage()->GetContentWidth(), 66000);
    EXPECT_EQ(Part().CollectLines().size(), static_cast<size_t>(row.nSystemsPerPage));
    for (const SystemLine* line : Part().CollectLines()) {
        EXPECT_EQ(line->GetColumns().size(), static_cast<size_t>(row.nMeasures));
        ASSERT_EQ(line->GetStaffLines().size(), row.staffEntries.size());
    }
    for (int i = 0; i < Manager().GetStaffCount(); ++i) {
        const bool isTablature = row.bTablature && i + 1 == Manager().GetStaffCount();
        // The order counts: a tablature, which is the last staff of its row, goes before the
        // percussion clef, and that before the clef of the entry.
        const int clef = isTablature       ? CClefChunk::Tablature
                         : row.bPercussion ? CClefChunk::Percussion
                                           : row.staffEntries[i].nClef;
        // Bar 5 rather than bar 0, so that the clef has to reach bars behind the one where the
        // staff begins.
        EXPECT_EQ(Measure(i, 5).GetStartClef()->GetKind(), clef);
        EXPECT_EQ(Measure(i, 5).GetLineCount(), isTablature ? 6 : 5);
        EXPECT_EQ(Staff(i).GetBracketing(), row.staffEntries[i].nBracketing);
    }
    EXPECT_EQ(Measure(0, 0).FindChunkByTag(tags::Text) != nullptr, row.bPercussion); // how to make a drum style
    EXPECT_FALSE(row.bPercussion && Part().FirstPage()->GetHeaderHeight() >= ScorePage::TitleHeight)
        << "it would stand across that text";
    EXPECT_EQ(PansOf(0).empty(), GetParam() != PianoTemplate);
    EXPECT_EQ(history.UndoCount(), 0U);

    const LoadedScore again = LoadScore(Store());
    ASSERT_EQ(again.result, ScoreLoadResult::Loaded);
    // Loaded and stored again, the score must come to the same length. Only the sizes are
    // compared, not the bytes.
    EXPECT_EQ(SaveScore(again).size(), Store().size());
}
INSTANTIATE_TEST_SUITE_P(All, TemplateFiles, testing::Range(0, CustomTemplate));

TEST_F(TemplatesTest, AScoreForDrumsExplainsPatternsUnderItsTitle)
{
    ASSERT_TRUE(Create(list.Find("IDR_ST_SYSTEM_DRUM")));
    EXPECT_NE(Measure(0, 0).FindChunkByTag(tags::Text), nullptr);
    EXPECT_GE(Part().FirstPage()->GetHeaderHeight(), ScorePage::TitleHeight);
    EXPECT_EQ(Part().GetPageCount(), 1);
    EXPECT_EQ(Part().CollectLines().back()->GetColumns().size(), 4U);
}

class TemplatesForSingers : public TemplatesTest, public testing::WithParamInterface<const char*>
{};

TEST_P(TemplatesForSingers, HaveRoomForTwoVerses)
{
    ASSERT_TRUE(Create(list.Find(GetParam())));
    const CMeasure& singer = Measure(0, 0);
    const int32_t space = singer.GetParam(CMeasure::LineSpacing);
    // Two steps make one line space, so a height ten steps under HeightAt(0) becomes 10 *
    // HeightOfStep * space / (2 * HeightOfStep), or five spaces. Multiplying first keeps the
    // division from losing fractions early.
    const int32_t toFirstVerse = space * (HeightAt(0) - singer.GetParam(CMeasure::BasePosition)) / (2 * HeightOfStep);
    const int32_t verse = CTextDataDrawer::GetLinePitch(score.textStyles.GetStyle(CETextStyleMgr::LyricStyle), 100);
    const int32_t room = singer.GetParam(CMeasure::SpaceBelow) + Measure(1, 0).GetParam(CMeasure::SpaceAbove);
    EXPECT_GT(room, toFirstVerse + 2 * verse + space) << "and for a note above the next staff";
}

TEST_P(TemplatesForSingers, KeepTheirWordsUnderTheLowerVoiceAndItsDynamics)
{
    ASSERT_TRUE(Create(list.Find(GetParam())));
    CMeasure& singer = Measure(0, 1);
    CVerticalEventChunk& event = AddNote(singer, MeasureWidth / 4, duration::Quarter, 4);
    AddNote(Measure(1, 1), MeasureWidth / 4, duration::Half, 12);
    for (const int verse : {0, 1})
        event.SetLyricTextWithUndo(building, verse, "Ky", '-');
    const int32_t verse = CTextDataDrawer::GetLinePitch(score.textStyles.GetStyle(CETextStyleMgr::LyricStyle), 100);
    const int32_t space = singer.GetParam(CMeasure::LineSpacing);
    const auto lengthBelowStaff = [&](int32_t height) { return (HeightAt(0) - height) * space / (2 * HeightOfStep); };
    // Lays out anew each time, since the positions come from the layout, and returns how far under
    // the staff the first verse begins, taken as a quarter of the line pitch above its position.
    // On the way it checks that the gap holds both verses and two spaces more.
    const auto topOfWords = [&] {
        Part().Relayout();
        const StaffLine& line = *Part().FindSystemLineOfBar(singer.GetSystem())->FindStaffLine(Staff(0));
        const int32_t top = lengthBelowStaff(line.GetLyricPosition()) - 2 * verse / 8;
        const StaffLine& below = *line.GetSystemLine().FindStaffLine(Staff(1));
        EXPECT_GE(line.GetSpaceBelow() + below.GetSpaceAbove(), top + 2 * verse + space * 2) << "for the high note";
        return top;
    };
    const int32_t usual = topOfWords();
    EXPECT_EQ(usual, lengthBelowStaff(singer.GetParam(CMeasure::BasePosition)) - 2 * verse / 8);

    CStemChunk& alto = *GetOrInsertStem(building, event, 1, duration::Quarter);
    InsertNote(building, alto, NotePositionAt(-3));
    // FlipStem turns the stem whichever way it points, so it is called only for one that points
    // up.
    if (!alto.IsStemDown())
        alto.FlipStem(building);
    const int32_t underStem = topOfWords();
    EXPECT_GT(underStem, usual);
    EXPECT_GT(underStem, lengthBelowStaff(alto.GetBottom()));

    CSimpleMeasureChunk& dynamic =
        *CSimpleMeasureChunk::InsertWithUndo(building, singer, tags::Dynamic, CDynaSymbolChunk::P, MeasureWidth / 4);
    // Four steps below the end of the stem, so that the dynamic and no longer the stem decides how
    // low the words go.
    dynamic.SetPitchWithUndo(building, alto.GetBottom() - 4 * HeightOfStep);
    const int32_t underDynamic = topOfWords();
    EXPECT_GT(underDynamic, lengthBelowStaff(dynamic.GetPitch()));
    // The syllables now stand at 1/4 and 3/4 of the bar and the dynamic at 1/2, above neither of
    // them. The words have to stay as low as before all the same.
    AddNote(singer, MeasureWidth * 3 / 4, duration::Quarter, 4).SetLyricTextWithUndo(building, 0, "rie", ' ');
    dynamic.SetPositionWithUndo(building, MeasureWidth / 2);
    EXPECT_EQ(topOfWords(), underDynamic) << "It does not stand between two of them, like a word.";

    CSimpleMeasureChunk& dynamicOfNextStaff = *CSimpleMeasureChunk::InsertWithUndo(
        building, Measure(1, 1), tags::Dynamic, CDynaSymbolChunk::F, MeasureWidth / 4);
    // High above the lower staff, in the same gap. The words do not move for it; the staves have
    // to part instead, from two spaces beyond the verses to more than six.
    dynamicOfNextStaff.SetPitchWithUndo(building, HeightAt(20));
    EXPECT_EQ(topOfWords(), underDynamic);
    const SystemLine& line = *Part().FindSystemLineOfBar(singer.GetSystem());
    EXPECT_GT(line.FindStaffLine(Staff(0))->GetSpaceBelow() + line.FindStaffLine(Staff(1))->GetSpaceAbove(),
              underDynamic + 2 * verse + space * 6)
        << "Words keep clear of the signs of the next staff, too";
}
INSTANTIATE_TEST_SUITE_P(All, TemplatesForSingers, testing::Values("IDR_ST_SYSTEM_VOCAL_PIANO", "IDR_ST_SYSTEM_SA_TB"));

struct NamedPart
{
    const char* resourceId;
    const char* partName;
    const char* staffName;
    const char* abbreviation;
    int program;
};
// GoogleTest finds this by the type of the parameter and describes a failed case with it;
// otherwise the struct would be printed as bytes.
void PrintTo(const NamedPart& part, std::ostream* out) { *out << part.resourceId << " for " << part.partName; }

class TemplatesWithPartNames : public TemplatesTest, public testing::WithParamInterface<NamedPart>
{};

TEST_P(TemplatesWithPartNames, CallTheSoloistSoAndPlayItSo)
{
    params.strPartName = GetParam().partName;
    ASSERT_TRUE(Create(list.Find(GetParam().resourceId)));
    EXPECT_EQ(Staff(0).GetName(), GetParam().staffName);
    EXPECT_EQ(Staff(0).GetShortName(), GetParam().abbreviation);
    EXPECT_EQ(Staff(0).GetVoiceProgram(0), GetParam().program);
}
// With the template for voice and piano, "Voice" renames the first staff, while "Piano" and
// "Score" leave it as Soprano. In the same way a part called Voice does not rename the staff of
// the piano template.
INSTANTIATE_TEST_SUITE_P(All, TemplatesWithPartNames,
                         testing::Values(NamedPart{"IDR_ST_SYSTEM_SOLO_PART", "Viola", "Viola", "Vla", 41},
                                         NamedPart{"IDR_ST_SYSTEM_SOLO_PART", "Voice", "Voice", "Voice", 53},
                                         NamedPart{"IDR_TAB", "Bass", "Bass", "Bass", 24}, // of six strings
                                         NamedPart{"IDR_ST_SYSTEM_VOCAL_PIANO", "Voice", "Voice", "Voice", 53},
                                         NamedPart{"IDR_ST_SYSTEM_VOCAL_PIANO", "Piano", "Soprano", "Sop", 53},
                                         NamedPart{"IDR_ST_SYSTEM_VOCAL_PIANO", "Score", "Soprano", "Sop", 53},
                                         NamedPart{"IDR_ST_SYSTEM_SOLO_PIANO", "Viola", "Viola", "Vla", 41},
                                         NamedPart{"IDR_ST_SYSTEM_PIANO", "Voice", "Piano", "Pno", 0}));

TEST_F(TemplatesTest, APageThatHoldsMoreLinesGetsThemBeforeTheEnd)
{
    params.nSystems = 5;
    params.nMeasuresPerSystem = 4;
    ASSERT_TRUE(Create(PianoTemplate));
    EXPECT_EQ(Breaks(), "4 4 4 4 4");
    // There are 5 * 4 bars, so the final barline belongs to index 19. Comparing the two conditions
    // also catches one that is left in the middle when lines are added.
    for (const auto& bar : Manager().GetSystems())
        EXPECT_EQ(bar->GetEndBarline()->GetKind() == CBarlineChunk::Final, bar->GetIndex() == 19) << bar->GetIndex();
}

TEST_F(TemplatesTest, ACustomSystemOfTwoStavesIsAPiano)
{
    layout.staffEntries.resize(2);
    params.nStavesPerSystem = 2;
    params.nSystems = 2;
    params.nMeasuresPerSystem = 5;
    params.nLineSpacing = 50;
    ASSERT_TRUE(Create(CustomTemplate));

    EXPECT_EQ(Breaks(), "5 5");
    EXPECT_EQ(Line(0).GetLeftIndent(), 6705);
    EXPECT_EQ(Line(1).GetLeftIndent(), 0);
    EXPECT_EQ(Line(1).LastStaff()->GetStaffSpace(), 635);
    EXPECT_EQ(Measure(1, 9).GetStartClef()->GetKind(), CClefChunk::Bass);
    EXPECT_EQ(Measure(1, 9).GetMeasureLength(), WholeNote);
    EXPECT_TRUE(Staff(0).IsInGrandStaffWith(Staff(1)));
    // Four equal elements, not a list of two numbers. The middle of a MIDI pan is 64, so 14 and
    // 114 place the staves 50 to either side of it.
    EXPECT_EQ(PansOf(0), std::vector<int>(4, 14));
    EXPECT_EQ(PansOf(1), std::vector<int>(4, 114));
}

TEST_F(TemplatesTest, ATemplateThatIsNotThereMakesNoScore) { EXPECT_FALSE(Create(-1)); }

TEST_F(TemplatesTest, ANewPartIsOneStep)
{
    BuildPart(1, 1);
    params.nSystemType = PianoTemplate;
    params.nStavesPerSystem = 2;
    params.nMeasuresPerSystem = 3;
    params.nKey[1] = -3;
    // Only the new part has a second staff and a third bar, so Measure(1, 2) cannot belong to the
    // old one, which was built with one of each.
    CheckEach({{"insert", [&] { score.InsertPartFromStructureWithUndo(edit, 0, params, layout, DocumentPageSetup()); },
                [&] { EXPECT_EQ(Measure(1, 2).GetKeySignature()->GetKeyValue(), -3); }}});
}

} // namespace
} // namespace vx
