#pragma once

#include "Resources/ResourceTables.h"
#include "Score/Operations/AtomOperation.h"

#include <unordered_map>
#include <vector>

namespace vx {

class CScoreDocument;

/// All that one action of the user changed: one step in the undo history. Owns its atoms, in the order in which they
/// were executed.
class CMultiOperation : public COperation
{
public:
    explicit CMultiOperation(TextId name) : name(name) {}

    TextId GetName() const { return name; }
    bool IsEmpty() const { return atoms.empty(); }
    size_t GetCount() const { return atoms.size(); }

    /// Appends an atom that has been executed, or lets an earlier one take it over: see CAtomOperation.
    void Add(std::unique_ptr<CAtomOperation> executed);
    void Close(); ///< No further atom comes.

    size_t GetMemory() const { return memory; } ///< The bytes that it takes, once it is closed.

    // Both go on after an atom that fails. They log it and return false: the score is then not quite what it was.
    bool Revert(CScoreDocument& document) const;
    bool Execute() override;

private:
    bool ExecuteAtom(CAtomOperation& atom, const char* action) const;

    TextId name;
    std::vector<std::unique_ptr<CAtomOperation>> atoms;
    std::unordered_map<size_t, size_t> latestWithKey; ///< Indices of atoms, by their merge key.
    size_t firstOpenAtom = 0;                         ///< The atoms before this index take no later ones.
    size_t memory = 0;
};

} // namespace vx
