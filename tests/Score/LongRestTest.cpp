#include "Score/Edits/LongRest.h"

#include "Score/Chunks/Signs/RehearsalChunk.h"
#include "Score/LayoutFixture.h"

namespace vx {

namespace {

using LongRestTest = LayoutFixture;

TEST_F(LongRestTest, TakesInTheEmptyBarsUpToTheNextSign)
{
    BuildPart(2, 12);
    AddChunk<CRehearsalChunk>(Measure(0, 5), 0);
    Measure(1, 7).InsertWholeRest(building);
    AddNote(Measure(1, 9), 0, duration::Half);
    const auto counts = [&] {
        std::string text;
        for (const auto& bar : Manager().GetSystems())
            text += std::to_string(bar->GetMultiRestCount());
        return text;
    };
    EXPECT_EQ(CountBarsForRest(Bar(0), 4), 3);
    EXPECT_EQ(CountBarsForRest(Bar(8), 9), 0);
    CheckEach({
        {"up to a rehearsal mark", [&] { PutLongRest(edit, Bar(0), 9); }, [&] { EXPECT_EQ(counts(), "50000000"); }},
        {"up to notes", [&] { PutLongRest(edit, Bar(5), 4); }, [&] { EXPECT_EQ(counts(), "000004000"); }},
        {"in two steps",
         [&] {
             PutLongRest(edit, Bar(1), 2);
             PutLongRest(edit, Bar(1), 4);
         },
         [&] { EXPECT_EQ(counts(), "040000000"); }},
    });
}

} // namespace

} // namespace vx
