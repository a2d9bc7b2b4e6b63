#pragma once

#include "Score/Operations/Operation.h"

#include <memory>

namespace vx {

class CScoreDocument;

/// The change of one object. It knows the object by ids, not by a pointer: between doing and undoing, others may have
/// deleted the object and made it again.
class CAtomOperation : public COperation
{
public:
    /// What takes it back, once it has been executed.
    virtual std::unique_ptr<CAtomOperation> CreateInverse() const = 0;

    /// Tells it whose model it works on; before the first execution.
    virtual void Bind(CScoreDocument& document) = 0;

    /// Takes a later change of the same value into this one, as when something is dragged: from the old value here to
    /// the new value there. False, and nothing happens, when it is another value or does not follow from this one.
    virtual bool Merge(const CAtomOperation& /*later*/) { return false; }
};

} // namespace vx
