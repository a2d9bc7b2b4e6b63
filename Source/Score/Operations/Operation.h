#pragma once

namespace vx {

/// A change to a score or to a MIDI model.
class COperation
{
public:
    COperation() = default;
    COperation(const COperation&) = delete;
    COperation& operator=(const COperation&) = delete;
    virtual ~COperation() = default;

    /// Returns false, and changes nothing, when its object is not there.
    virtual bool Execute() = 0;
};

} // namespace vx
