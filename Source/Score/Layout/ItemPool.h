#pragma once

#include <algorithm>
#include <deque>
#include <utility>
#include <vector>

namespace vx {

/// Storage for the thousands of small items that each layout makes and drops. An item keeps its address until it is
/// given back.
template <class Item>
class ItemPool
{
public:
    Item& Allocate()
    {
        if (unused.empty())
            return items.emplace_back();
        Item& item = *unused.back();
        unused.pop_back();
        return item = Item();
    }
    void Free(Item& item) { unused.push_back(&item); }
    size_t CountInUse() const { return items.size() - unused.size(); }

private:
    std::deque<Item> items;
    std::vector<Item*> unused;
};

/// The items of one element, in all lists, in the order in which it got them. Each knows the next one: a score has many
/// more elements than are drawn, and those need room for no more than a pointer.
template <class Item>
class ItemsOfElement
{
public:
    struct Iterator
    {
        Item* item;
        const Item* last;

        Item* operator*() const { return item; }
        void operator++() { item = item == last ? nullptr : item->nextOfElement; }
        bool operator!=(const Iterator& other) const { return item != other.item; }
    };
    Iterator begin() const { return {GetFirst(), last}; }
    Iterator end() const { return {nullptr, last}; }
    Item* GetFirst() const { return last == nullptr ? nullptr : last->nextOfElement; }

    void Add(Item& item)
    {
        item.nextOfElement = last == nullptr ? &item : std::exchange(last->nextOfElement, &item);
        last = &item;
    }

    void Remove(Item& item)
    {
        Item* before = last;
        while (before->nextOfElement != &item)
            before = before->nextOfElement;
        before->nextOfElement = item.nextOfElement;
        if (last == &item)
            last = before == &item ? nullptr : before;
    }

private:
    Item* last = nullptr; ///< The first one follows it.
};

class StaffLine;

/// One of the lists of items that a staff line keeps. Its items come from a pool that outlives it, and go back there.
template <class Item>
class ItemList
{
public:
    ItemList(ItemPool<Item>& pool, StaffLine& staffLine) : pool(pool), staffLine(staffLine) {}
    ~ItemList() { Clear(); }
    ItemList(const ItemList&) = delete;
    ItemList& operator=(const ItemList&) = delete;

    StaffLine& GetStaffLine() const { return staffLine; }
    const std::vector<Item*>& GetItems() const { return items; }
    auto begin() const { return items.begin(); }
    auto end() const { return items.end(); }

    /// An empty item at the end of the list.
    Item& Allocate()
    {
        Item& item = *items.emplace_back(&pool.Allocate());
        item.list = this;
        return item;
    }

    void Remove(Item& item)
    {
        items.erase(std::find(items.begin(), items.end(), &item));
        Free(item);
    }

    template <class Condition>
    void RemoveIf(Condition goes)
    {
        const auto gone = std::stable_partition(items.begin(), items.end(), [&](Item* item) { return !goes(*item); });
        std::for_each(gone, items.end(), [&](Item* item) { Free(*item); });
        items.erase(gone, items.end());
    }

    void Clear()
    {
        for (Item* item : items)
            Free(*item);
        items.clear();
    }

    template <class Order>
    void Sort(Order comesBefore)
    {
        std::stable_sort(items.begin(), items.end(), [&](const Item* a, const Item* b) { return comesBefore(*a, *b); });
    }

private:
    void Free(Item& item)
    {
        item.Unlink();
        pool.Free(item);
    }

    ItemPool<Item>& pool;
    StaffLine& staffLine;
    std::vector<Item*> items;
};

} // namespace vx
