#pragma once

#include "Resources/ResourceTables.h"
#include "Score/Operations/AtomOperation.h"

#include <vector>

namespace vx {

class CScoreDocument;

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

    /// Takes back what the atoms did, the last one first.
    void Revert(CScoreDocument& document) const;
    /// Executes all atoms, even when one of them fails.
    bool Execute() override;

private:
    TextId name;
    std::vector<std::unique_ptr<CAtomOperation>> atoms;
};

} // namespace vx
