#pragma once

#include "Framework/Core/Object.h"

#include <memory>
#include <utility>
#include <vector>

namespace vx {

/// A list whose nodes stay where they are: a caller may keep one as its position while others come and go.
/// Nodes are allocated in blocks, which go when the list is empty.
template <class T>
class CList : public CObject
{
public:
    struct Node
    {
        Node* next = nullptr;
        Node* previous = nullptr;
        T data{};
    };

    explicit CList(int blockSize = 10) : blockSize(blockSize > 0 ? blockSize : 10) {}
    CList(const CList&) = delete;
    CList& operator=(const CList&) = delete;

    Node* GetHead() const { return head; }
    int GetCount() const { return count; }
    bool IsEmpty() const { return count == 0; }

    /// The first node with this value, searched behind the given node or, without one, from the head. Null when none.
    Node* FindNode(const T& value, const Node* after = nullptr) const
    {
        Node* node = after != nullptr ? after->next : head;
        while (node != nullptr && !(node->data == value))
            node = node->next;
        return node;
    }

    Node* Append(T value)
    {
        Node* node = TakeNode();
        node->data = std::move(value);
        node->previous = tail;
        (tail != nullptr ? tail->next : head) = node;
        return tail = node;
    }

    /// Takes the node out; it must not be used after.
    void Unlink(Node* node)
    {
        (node->previous != nullptr ? node->previous->next : head) = node->next;
        (node->next != nullptr ? node->next->previous : tail) = node->previous;
        if (--count == 0) {
            Clear();
            return;
        }
        *node = {unused};
        unused = node;
    }

    // Take the first or last value out of a list that is not empty
    T PopHead() { return Pop(head); }
    T PopTail() { return Pop(tail); }

    void Clear()
    {
        head = tail = unused = nullptr;
        count = 0;
        blocks.clear();
    }

private:
    T Pop(Node* node)
    {
        T value = std::move(node->data);
        Unlink(node);
        return value;
    }

    Node* TakeNode()
    {
        if (unused == nullptr) {
            blocks.push_back(std::make_unique<Node[]>(blockSize));
            for (int i = blockSize; i-- > 0;)
                unused = &(blocks.back()[i] = {unused});
        }
        Node* node = std::exchange(unused, unused->next);
        node->next = nullptr;
        ++count;
        return node;
    }

    Node* head = nullptr;
    Node* tail = nullptr;
    Node* unused = nullptr; ///< chained by next
    int count = 0;
    int blockSize;
    std::vector<std::unique_ptr<Node[]>> blocks;
};

class CPtrList : public CList<void*>
{
    VX_CLASS(CPtrList, CObject)
public:
    using CList::CList;
};

/// A list of objects that it does not own. An archive holds the objects.
class CObList : public CList<CObject*>
{
    VX_CREATABLE_CLASS(CObList, CObject)
public:
    using CList::CList;
    void Serialize(CArchive& archive) override;
};

} // namespace vx
