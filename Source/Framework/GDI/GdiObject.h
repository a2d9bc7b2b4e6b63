#pragma once

#include "Framework/Core/Object.h"

#include <utility>

namespace vx {

/// Base of what is selected into a drawing context: pens, brushes, fonts, bitmaps and regions.
/// A context only points at the objects selected into it; whoever made an object deletes it, after the context.
class CGdiObject : public CObject
{
    VX_CLASS(CGdiObject, CObject)

public:
    CGdiObject() = default;

    /// Null until a creation has succeeded, then the object itself.
    CGdiObject* GetHandle() { return created ? this : nullptr; }

    /// Makes it a null object again. False when it was one.
    bool Release() { return std::exchange(created, false); }

    /// Makes it one of the stock objects, by number. False when its class has none of that number.
    virtual bool CreateStock(int) { return false; }

protected:
    /// Ends a creation: the object now has a handle.
    bool MarkCreated() { return created = true; }

private:
    bool created = false;
};

} // namespace vx
