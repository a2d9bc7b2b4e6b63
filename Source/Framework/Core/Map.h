#pragma once

#include "Framework/Core/Object.h"

#include <unordered_map>

namespace vx {

class CMapPtrToPtr : public CObject
{
    VX_CLASS(CMapPtrToPtr, CObject)
public:
    int GetCount() const { return static_cast<int>(values.size()); }

    /// The place of the key's value; a new key gets the value null.
    void*& ValueFor(const void* key) { return values[key]; }

private:
    std::unordered_map<const void*, void*> values;
};

} // namespace vx
