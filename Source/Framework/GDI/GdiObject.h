#pragma once

#include "Framework/Core/Object.h"

namespace vx {

/// Base of what is selected into a drawing context: pens, brushes, fonts, bitmaps and regions.
/// A context only points at the objects selected into it; whoever made an object deletes it, after the context.
class CGdiObject : public CObject
{
    VX_CLASS(CGdiObject, CObject)

public:
    CGdiObject() = default;
    ~CGdiObject() override = default;

    /// Null until a creation has succeeded, then the object itself.
    CGdiObject* GetHandle() const { return handle; }
    bool SetHandle(CGdiObject* newHandle);

    /// Makes it a null object again. False when it was one.
    bool Release();

    /// Makes it one of the stock objects, by number. False when its class has none of that number.
    virtual bool CreateStock(int id);

private:
    CGdiObject* handle = nullptr;
};

} // namespace vx
