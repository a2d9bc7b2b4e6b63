/*
 * Checks growth, order and element access in the array, list and map containers. The steps of a
 * test build on the state left by the ones before, so their order matters.
 */
#include "Framework/Core/Array.h"
#include "Framework/Core/List.h"
#include "Framework/Core/Map.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

namespace vx {

using testing::ElementsAre;

TEST(Array, GrowsByAnEighthOfItsSizeOrItsOwnStep)
{
    CArray<int> array;
    array.Resize(5);
    EXPECT_EQ(array.GetCapacity(), 5);
    // Each row starts from the capacity of the last. An eighth of the old size is added, but at
    // least 4 and at most 1024: 5 gives 9, 8000 gives 9000, 100000 gives 101024. A jump past that
    // gets exactly its size, and a step of 10 turns 101024 into 101034.
    const struct
    {
        int size, growthStep, capacity;
    } cases[] = {{6, -1, 9},           {8000, -1, 8000},     {8001, -1, 9000},
                 {100000, -1, 100000}, {100001, -1, 101024}, {101025, 10, 101034}};
    for (const auto& [size, growthStep, capacity] : cases) {
        array.Resize(size, growthStep);
        EXPECT_EQ(array.GetSize(), size);
        EXPECT_EQ(array.GetCapacity(), capacity);
    }
    array.Resize(0);
    EXPECT_EQ(array.GetCapacity(), 0);
}

TEST(Array, InsertsWithinAndBeyondItsEnd)
{
    CArray<int> array;
    array.StoreGrowing(2, 3);
    EXPECT_THAT(array, ElementsAre(0, 0, 3));
    array.InsertAt(2, 7, 2);
    EXPECT_THAT(array, ElementsAre(0, 0, 7, 7, 3));
    array.RemoveAt(0, 3);
    array.InsertAt(4, 9);
    EXPECT_THAT(array, ElementsAre(7, 3, 0, 0, 9));

    CStringArray texts;
    texts.InsertAt(1, "b");
    // The inserted text lies in the same array, so it must survive the elements being moved.
    texts.InsertAt(0, texts[1]);
    EXPECT_THAT(texts, ElementsAre("b", "", "b"));
}

TEST(List, KeepsOrderAndPositionsWhileOthersComeAndGo)
{
    CList<int> list(2);
    for (int i = 0; i < 5; ++i)
        list.Append(i % 3);
    auto* position = list.FindNode(1);
    // The search starts after the given node, so it finds the second 1 and then nothing.
    const auto* last = list.FindNode(1, position);
    EXPECT_EQ(last->next, nullptr);
    EXPECT_EQ(list.FindNode(1, last), nullptr);

    list.Unlink(position->next);
    list.Append(8);
    EXPECT_EQ(list.GetCount(), 5);
    EXPECT_EQ(position->next->data, 0);
    EXPECT_EQ(position->next->previous, position);
    EXPECT_EQ(list.PopHead(), 0);
    EXPECT_EQ(list.PopTail(), 8);
    EXPECT_EQ(list.PopHead(), 1);
    EXPECT_EQ(list.PopHead(), 0);
    EXPECT_EQ(list.PopTail(), 1);
    EXPECT_TRUE(list.IsEmpty());
    const auto* node = list.Append(4);
    EXPECT_EQ(list.GetHead(), node);
}

TEST(Map, MakesAValueForANewKeyOnce)
{
    CMapPtrToPtr map;
    int key, value;
    EXPECT_EQ(map.ValueFor(&key), nullptr);
    map.ValueFor(&key) = &value;
    EXPECT_EQ(map.ValueFor(&key), &value);
    EXPECT_EQ(map.GetCount(), 1);
}

} // namespace vx
