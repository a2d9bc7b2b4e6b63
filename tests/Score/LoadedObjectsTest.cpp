/*
 * Feeds LoadedObjects with small records that name their owner, their children and other objects
 * by id, and checks who gets what. The order is Add for the records, Take for the root, Bind to
 * turn ids into pointers through ResolveLinks, and then Renumber or Finish. A set of the living
 * nodes, shared by the tests, shows what has been deleted.
 */
#include "Score/Files/LoadedObjects.h"

#include <gtest/gtest.h>

#include <set>

namespace vx {

namespace {

// Node's constructor and destructor keep this up to date, so its size is the number of nodes that
// exist.
std::set<const CScoreObject*> alive;

/// Owns the objects that its record names, and looks at others.
class Node : public CScoreObject
{
public:
    Node(int32_t id, int32_t owner, std::vector<int32_t> children = {}, std::vector<int32_t> seen = {})
        : CScoreObject(tags::Text, id)
    {
        SetLink(OwnerLink, owner);
        SetLinks(ChildLinks, std::move(children));
        SetLinks(SeenLinks, std::move(seen));
        alive.insert(this);
    }
    ~Node() override { alive.erase(this); }

    void ResolveLinks(LoadedObjects& loaded) override
    {
        for (const int32_t id : GetLinks(ChildLinks)) {
            // Take gives null for an id that is missing, already taken or owned by another, so
            // such a child is left out of the list.
            if (auto child = loaded.Take<Node>(id, *this))
                children.push_back(std::move(child));
        }
        // Find leaves the ownership where it is. Unlike a child, a missing object keeps its place
        // here as a null pointer.
        for (const int32_t id : GetLinks(SeenLinks))
            seen.push_back(loaded.Find<Node>(id));
    }
    void Recalculate() override { ++recalculated; }
    void AfterLoad(ScoreObjectList& removed) override
    {
        // Finish has to recalculate a node once before it calls this.
        EXPECT_EQ(recalculated, 1);
        finished = true;
        if (!dropsChildren)
            return;
        // The pointers must be collected before clear deletes the nodes; from then on they serve
        // for comparison and must not be followed.
        for (const auto& child : children)
            child->CollectInto(removed);
        children.clear();
    }
    void CollectInto(ScoreObjectList& list) override
    {
        list.push_back(this);
        for (const auto& child : children)
            child->CollectInto(list);
    }

    static constexpr size_t ChildLinks = 1;
    static constexpr size_t SeenLinks = 2;
    std::vector<std::unique_ptr<Node>> children;
    std::vector<Node*> seen;
    int recalculated = 0;
    bool finished = false;
    bool dropsChildren = false;
};

constexpr int32_t Root = 1;

// The temporary owner has id 0, which is the owner that the root records name.
std::unique_ptr<Node> Take(LoadedObjects& loaded) { return loaded.Take<Node>(Root, Node(0, 0)); }

std::vector<int32_t> ChildIds(const Node& node)
{
    std::vector<int32_t> ids;
    for (const auto& child : node.children)
        ids.push_back(child->GetId());
    return ids;
}

} // namespace

TEST(LoadedObjects, OnlyTheOwnerThatAnObjectNamesGetsIt)
{
    LoadedObjects loaded;
    // Node 4 is named twice here and once by node 2, but belongs to the root and arrives once; 99
    // does not exist. Node 5 is named by 2 and 3 and goes to 3, its owner, whose links to itself
    // and to the root give nothing.
    loaded.Add(std::make_unique<Node>(Root, 0, std::vector{2, 3, 4, 4, 99}));
    loaded.Add(std::make_unique<Node>(2, Root, std::vector{4, 5}));
    loaded.Add(std::make_unique<Node>(3, Root, std::vector{5, 3, 1}));
    loaded.Add(std::make_unique<Node>(4, Root));
    loaded.Add(std::make_unique<Node>(5, 3));
    const std::unique_ptr<Node> root = Take(loaded);
    EXPECT_EQ(Take(loaded), nullptr);
    loaded.Bind();
    EXPECT_EQ(ChildIds(*root), (std::vector{2, 3, 4}));
    EXPECT_TRUE(root->children[0]->children.empty());
    EXPECT_EQ(ChildIds(*root->children[1]), std::vector{5});
}

TEST(LoadedObjects, WhatNobodyOwnsIsDeletedWhenAllAreBound)
{
    {
        LoadedObjects loaded;
        loaded.Add(std::make_unique<Node>(Root, 0));
        loaded.Add(std::make_unique<Node>(2, 3, std::vector{3})); // two that own each other
        loaded.Add(std::make_unique<Node>(3, 2, std::vector{2}));
        loaded.Add(std::make_unique<Node>(4, Root));
        loaded.Add(std::make_unique<Node>(Root, 0, std::vector{4})); // the later one with an id counts
        const std::unique_ptr<Node> root = Take(loaded);
        loaded.Bind();
        EXPECT_EQ(ChildIds(*root), std::vector{4});
        // The new root and node 4 are left. The first root was replaced, and 2 and 3 cannot be
        // reached from the root.
        EXPECT_EQ(alive.size(), 2U);
    }
    EXPECT_TRUE(alive.empty());
}

TEST(LoadedObjects, IdsFollowTheDocumentsInTheOrderOfTheFile)
{
    LoadedObjects loaded;
    loaded.Add(std::make_unique<Node>(Root, 0, std::vector{700, 30}));
    loaded.Add(std::make_unique<Node>(30, Root, std::vector<int32_t>{}, std::vector{700, 8}));
    loaded.Add(std::make_unique<Node>(700, Root));
    const std::unique_ptr<Node> root = Take(loaded);
    loaded.Bind();
    int32_t lastId = 10;
    // Ids count up from lastId in the order of Add: the root gets 11, 30 becomes 12 and 700
    // becomes 13. The children keep their own order, hence 13 before 12.
    loaded.Renumber(lastId);
    EXPECT_EQ(lastId, 13);
    EXPECT_EQ(root->GetId(), 11);
    EXPECT_EQ(ChildIds(*root), (std::vector{13, 12}));
    EXPECT_EQ(root->children[1]->seen, (std::vector<Node*>{root->children[0].get(), nullptr}));
}

TEST(LoadedObjects, AnObjectThatGoesAfterLoadingTakesItsOwnAlong)
{
    LoadedObjects loaded;
    loaded.Add(std::make_unique<Node>(Root, 0, std::vector{2, 4}));
    loaded.Add(std::make_unique<Node>(2, Root, std::vector{3}));
    loaded.Add(std::make_unique<Node>(3, 2));
    loaded.Add(std::make_unique<Node>(4, Root));
    const std::unique_ptr<Node> root = Take(loaded);
    loaded.Bind();
    // Node 2 deletes node 3 while Finish is under way. Finish must drop 3 from its list, leaving
    // three of four, and still reach node 4.
    root->children[0]->dropsChildren = true;
    loaded.Finish();
    EXPECT_TRUE(root->children[0]->children.empty());
    EXPECT_TRUE(root->children[1]->finished);
    EXPECT_EQ(loaded.GetObjects().size(), 3U);
}

} // namespace vx
