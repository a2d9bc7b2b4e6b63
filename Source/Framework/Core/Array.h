#pragma once

#include "Framework/Core/Object.h"
#include "Framework/Core/String.h"

#include <algorithm>
#include <vector>

namespace vx {

/// Writes the count, or reads the one that was written. It is all that an archive holds of an array.
int ExchangeCount(CArchive& archive, int count);

/// An array that grows by steps, so that adding elements one by one stays cheap. New elements are zero or empty.
template <class T>
class CArray : public CObject
{
public:
    using value_type = T;
    using const_iterator = typename std::vector<T>::const_iterator;

    int GetSize() const { return static_cast<int>(elements.size()); }
    int GetCapacity() const { return static_cast<int>(elements.capacity()); }
    bool IsEmpty() const { return elements.empty(); }
    T& operator[](int index) { return elements[index]; }
    const T& operator[](int index) const { return elements[index]; }
    auto begin() { return elements.begin(); }
    auto end() { return elements.end(); }
    auto begin() const { return elements.begin(); }
    auto end() const { return elements.end(); }

    /// With a growth step of 0 the array chooses its own, an eighth of its size; -1 keeps the one it has.
    void Resize(int size, int newGrowthStep = -1)
    {
        if (newGrowthStep >= 0)
            growthStep = newGrowthStep;
        if (size <= 0)
            elements = std::vector<T>();
        else if (size > GetCapacity() && !IsEmpty())
            elements.reserve(std::max(size, GetCapacity() + GetGrowthStep()));
        elements.resize(size);
    }

    void StoreGrowing(int index, T value)
    {
        if (index >= GetSize())
            Resize(index + 1);
        elements[index] = std::move(value);
    }

    /// Puts the value count times before the element of this index; an index beyond the end grows the array to it.
    void InsertAt(int index, const T& value, int count = 1)
    {
        const T copy = value;
        const int oldSize = GetSize();
        Resize(std::max(index, oldSize) + count);
        if (index < oldSize)
            std::move_backward(begin() + index, begin() + oldSize, end());
        std::fill_n(begin() + index, count, copy);
    }

    void RemoveAt(int index, int count = 1) { elements.erase(begin() + index, begin() + index + count); }

    void Serialize(CArchive& archive) override { Resize(ExchangeCount(archive, GetSize())); }

private:
    int GetGrowthStep() const { return growthStep > 0 ? growthStep : std::clamp(GetSize() / 8, 4, 1024); }

    std::vector<T> elements;
    int growthStep = 0;
};

class CPtrArray : public CArray<void*>
{
    VX_CLASS(CPtrArray, CObject)
};

class CStringArray : public CArray<CString>
{
    VX_CREATABLE_CLASS(CStringArray, CObject)
};

} // namespace vx
