/*
 * Collects executed atoms into one step, folding later ones into earlier ones where that is
 * allowed, and plays the step backwards for undo and forwards for redo. Close comes after the last
 * Add, since it drops the merge table and measures the memory.
 */
#include "Score/Operations/MultiOperation.h"

#include <QtGlobal>

#include <typeinfo>
#include <utility>

#include <malloc.h>

namespace vx {

void CMultiOperation::Add(std::unique_ptr<CAtomOperation> executed)
{
    if (!atoms.empty() && atoms.back()->Continue(*executed))
        return;
    if (const std::optional<size_t> key = executed->GetMergeKey()) {
        const auto [latest, isFirst] = latestWithKey.try_emplace(*key);
        // A new key has no atom yet, so its index means nothing until it is set below.
        if (!isFirst && latest->second >= firstOpenAtom && atoms[latest->second]->Merge(*executed))
            return;
        latest->second = atoms.size();
    }
    else {
        // Merging moves a change to an earlier moment, at which its object may stand elsewhere or not exist.
        firstOpenAtom = atoms.size() + 1;
    }
    atoms.push_back(std::move(executed));
}

void CMultiOperation::Close()
{
    std::exchange(latestWithKey, {}); // To assign {} would keep the memory.
    atoms.shrink_to_fit();
    memory = sizeof(*this) + atoms.size() * sizeof(atoms.front());
    for (const auto& atom : atoms)
        memory += malloc_usable_size(atom.get()) + atom->GetKeptSize();
}

bool CMultiOperation::Revert(CScoreDocument& document) const
{
    bool complete = true;
    // Backwards, because a later atom may depend on what an earlier one did.
    for (auto atom = atoms.rbegin(); atom != atoms.rend(); ++atom) {
        const std::unique_ptr<CAtomOperation> inverse = (*atom)->CreateInverse();
        inverse->Bind(document);
        complete &= ExecuteAtom(*inverse, "Undo");
    }
    return complete;
}

bool CMultiOperation::Execute()
{
    bool complete = true;
    for (const auto& atom : atoms)
        complete &= ExecuteAtom(*atom, "Redo");
    return complete;
}

bool CMultiOperation::ExecuteAtom(CAtomOperation& atom, const char* action) const
{
    if (atom.Execute())
        return true;
    qWarning("%s of \"%s\": %s did not find its object", action, qUtf8Printable(ResourceText(name)),
             typeid(atom).name());
    return false;
}

} // namespace vx
