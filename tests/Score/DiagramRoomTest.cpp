// Recognised chord names get diagrams, for which the printed page had no room.

#include "Score/Edits/DiagramRoom.h"
#include "Score/Chunks/Signs/GuitarChordChunk.h"
#include "Score/Chunks/Signs/TextChunk.h"
#include "Score/Edits/PageTexts.h"
#include "Score/Layout/NoteExtents.h"
#include "Score/LayoutFixture.h"
#include "Score/WithFonts.h"

namespace vx {

namespace {

/// A page of songs: two lines of a staff with chords close above it, a tempo above the first of them, and a copyright.
class RoomForDiagrams : public WithFonts, public LayoutFixture
{
protected:
    static constexpr int32_t Width = 60000;
    static constexpr int32_t Gap = 1500;

    void SetUp() override { BuildPart(1, 4, Width / 2); }

    void PrintPage(int32_t height)
    {
        Part().pageSetup.AddRecognizedPage(Paper(Width, height - 2 * Margin));
        Part().pageSetup.mode = DocumentPageSetup::FromRecognition;
        const int32_t used = 2 * 4 * StaffSpace + 3 * Gap + Margin;
        for (int bar = 0; bar < 4; ++bar) {
            Measure(0, bar).SetSpacingWithUndo(building, bar < 2 ? 4 * Gap : Gap, Gap, StaffSpace);
            symbols.push_back(&AddChunk<CGuitarChordChunk>(Measure(0, bar), 1000));
            symbols.back()->SetPitch(HeightAt(10));
        }
        for (const int bar : {2, 3})
            Measure(0, bar).SetParam(CMeasure::SpaceBelow, height - used - 3 * Gap - Margin);
        tempo = &AddText(Measure(0, 0), 16, "Langsam");
        AddText(Measure(0, 2), -(height - used - 8 * Gap) * 2 / StaffSpace, "Copyright");
        Part().Relayout();
    }

    CTextChunk& AddText(CMeasure& measure, int32_t steps, const char* words)
    {
        auto& text = AddChunk<CTextChunk>(measure, 1000);
        text.SetTextData(TextData(words, 0));
        text.SetPitch(HeightAt(steps));
        return text;
    }

    static HitItem ItemOf(const CMeasureChunk& chunk, StaffLine& line)
    {
        line.EnsureDisplayItems();
        return *chunk.FindHandleItem(&line);
    }

    std::vector<CGuitarChordChunk*> symbols;
    CTextChunk* tempo = nullptr;
};

TEST_F(RoomForDiagrams, IsMadeOnThePageWhileItsFootStays)
{
    PrintPage(60000);
    ASSERT_EQ(Breaks(), "2 2");
    ASSERT_EQ(FindFoot(*Part().FirstPage()).size(), 1u);
    const int32_t foot = FindFoot(*Part().FirstPage()).front().box.top;
    MakeRoomForDiagrams(document);
    EXPECT_EQ(Breaks(), "2 2");
    StaffLine& first = *Line(0).FirstStaff();
    EXPECT_GT(ItemOf(*tempo, first).top, ItemOf(*symbols[0], first).bottom) << "the diagram lies on the tempo";
    StaffLine& second = *Line(1).FirstStaff();
    const int32_t between = Line(1).GetStaffLineY(second) - Line(0).GetStaffLineY(first) - first.GetHeight();
    EXPECT_GT(between, (ItemOf(*symbols[2], second).bottom - HeightAt(8)) * StaffSpace / Steps(2));
    EXPECT_NEAR(FindFoot(*Part().FirstPage()).front().box.top, foot, StaffSpace / 4);
}

TEST_F(RoomForDiagrams, IsTakenFromTheNextPageWhenThereIsNone)
{
    PrintPage(17000);
    ASSERT_EQ(Breaks(), "2 2");
    MakeRoomForDiagrams(document);
    EXPECT_EQ(Breaks(), "2 | 2");
}

} // namespace

} // namespace vx
