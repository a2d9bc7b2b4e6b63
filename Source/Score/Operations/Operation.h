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

    /// False when what it changes is not there; nothing has changed then.
    virtual bool Execute() = 0;
};

} // namespace vx
