#pragma once

#include "Score/Operations/Operation.h"

#include <memory>
#include <optional>

namespace vx {

class CScoreDocument;

/// The change of one object. It knows the object by ids, not by a pointer: between doing and undoing, others may have
/// deleted the object and made it again.
class CAtomOperation : public COperation
{
public:
    /// Returns the atom that takes this one back. Call it only after Execute.
    virtual std::unique_ptr<CAtomOperation> CreateInverse() const = 0;

    /// Tells it whose model it works on; before the first execution.
    virtual void Bind(CScoreDocument& document) = 0;

    /// An atom that returns a key is offered to the latest atom of its step with the same key. One that returns none is
    /// never merged, and nothing is merged across it.
    virtual std::optional<size_t> GetMergeKey() const { return std::nullopt; }
    /// Takes a later change of the same value into this one, as when something is dragged. Returns false, and changes
    /// nothing, when the later atom changes another value or does not go on from this one.
    virtual bool Merge(const CAtomOperation& /*later*/) { return false; }

    /// Takes over the work of the atom that was executed right after it, so that one does for both. Returns false, and
    /// changes nothing, when it cannot.
    virtual bool Continue(const CAtomOperation& /*next*/) { return false; }

    /// Returns how many bytes it keeps of objects that are gone.
    virtual size_t GetKeptSize() const { return 0; }
};

} // namespace vx
