#include "Score/Operations/MultiOperation.h"

#include <algorithm>

namespace vx {

void CMultiOperation::Add(std::unique_ptr<CAtomOperation> executed)
{
    const bool taken =
        std::any_of(atoms.rbegin(), atoms.rend(), [&](const auto& earlier) { return earlier->Merge(*executed); });
    if (!taken)
        atoms.push_back(std::move(executed));
}

void CMultiOperation::Revert(CScoreDocument& document) const
{
    for (auto atom = atoms.rbegin(); atom != atoms.rend(); ++atom) {
        const std::unique_ptr<CAtomOperation> inverse = (*atom)->CreateInverse();
        inverse->Bind(document);
        inverse->Execute();
    }
}

bool CMultiOperation::Execute()
{
    for (const auto& atom : atoms)
        atom->Execute();
    return true;
}

} // namespace vx
