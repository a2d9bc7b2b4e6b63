#pragma once

#include <algorithm>
#include <cstddef>
#include <cstdint>
#include <iterator>
#include <memory>
#include <utility>

namespace vx {

/// Owns some objects. A single one needs no memory for the list: most chords have one note, and a large score has
/// hundreds of thousands of them.
template <class Object>
class ShortList
{
public:
    using Pointer = std::unique_ptr<Object>;

    ShortList() : single() {}
    ShortList(const ShortList&) = delete;
    ShortList& operator=(const ShortList&) = delete;
    ~ShortList() { FreeRoom(); }

    size_t size() const { return count; }
    bool empty() const { return count == 0; }
    Pointer* begin() { return room == 1 ? &single : several; }
    Pointer* end() { return begin() + count; }
    const Pointer* begin() const { return room == 1 ? &single : several; }
    const Pointer* end() const { return begin() + count; }
    const Pointer& front() const { return *begin(); }
    const Pointer& back() const { return *std::prev(end()); }
    const Pointer& operator[](size_t index) const { return begin()[index]; }

    Object& Add(Pointer added)
    {
        if (count == room) {
            auto* const larger = new Pointer[size_t{room} * 2];
            std::move(begin(), end(), larger);
            FreeRoom();
            several = larger;
            room *= 2;
        }
        Pointer& place = begin()[count++];
        place = std::move(added);
        return *place;
    }

    /// Hands it to the caller.
    Pointer Remove(size_t index)
    {
        Pointer removed = std::move(begin()[index]);
        std::move(begin() + index + 1, end(), begin() + index);
        --count;
        return removed;
    }

private:
    void FreeRoom()
    {
        if (room == 1)
            single.~Pointer();
        else
            delete[] several;
    }

    union {
        Pointer single;
        Pointer* several; ///< as soon as there has been more than one
    };
    uint32_t count = 0;
    uint32_t room = 1;
};

} // namespace vx
