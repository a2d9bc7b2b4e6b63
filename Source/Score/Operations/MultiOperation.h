#pragma once

#include "Resources/ResourceTables.h"
#include "Score/Operations/AtomOperation.h"

#include <vector>

namespace vx {

/// All that one action of the user changed: one step in the undo history. Owns its atoms, in the order in which they
/// were executed.
class CMultiOperation : public COperation
{
public:
    explicit CMultiOperation(TextId name) : name(name) {}

    TextId GetName() const { return name; } ///< as the undo list shows it
    bool IsEmpty() const { return atoms.empty(); }
    size_t GetCount() const { return atoms.size(); }

    void Add(std::unique_ptr<CAtomOperation> executed); ///< into an earlier atom, if one takes it

    /// The inverses of the atoms, the last one first.
    std::unique_ptr<CMultiOperation> CreateInverse() const;
    /// Executes all atoms, even when one of them fails.
    bool Execute() override;

private:
    TextId name;
    std::vector<std::unique_ptr<CAtomOperation>> atoms;
};

} // namespace vx
