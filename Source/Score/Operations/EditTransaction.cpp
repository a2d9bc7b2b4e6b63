#include "Score/Operations/EditTransaction.h"

#include "Score/Operations/MultiOperation.h"
#include "Score/Operations/UndoHistory.h"
#include "Score/ScoreDocument.h"

namespace vx {

CEditTransaction::CEditTransaction(CScoreDocument& document, CUndoHistory* history)
    : document(document), history(history)
{}

CEditTransaction::~CEditTransaction() = default;

void CEditTransaction::BeginOperation(TextId name)
{
    if (level++ == 0)
        step = std::make_unique<CMultiOperation>(name);
}

void CEditTransaction::EndOperation()
{
    if (level == 0 || --level > 0) // a cancelled operation has closed all levels
        return;
    std::unique_ptr<CMultiOperation> ended = std::move(step);
    document.EditEnded();
    if (ended->IsEmpty() || history == nullptr)
        return;
    document.SetModified(true);
    history->Push(std::move(ended));
}

void CEditTransaction::CancelOperation()
{
    if (step == nullptr)
        return;
    step->Revert(document);
    step = nullptr;
    level = 0;
    document.EditEnded();
}

bool CEditTransaction::DoOperation(std::unique_ptr<CAtomOperation> operation)
{
    if (step == nullptr)
        return false;
    operation->Bind(document);
    if (!operation->Execute())
        return false;
    step->Add(std::move(operation));
    return true;
}

bool CEditTransaction::Run(std::unique_ptr<CAtomOperation> operation)
{
    if (step != nullptr)
        return DoOperation(std::move(operation));
    operation->Bind(document);
    const bool done = operation->Execute();
    document.EditEnded();
    return done;
}

int32_t CEditTransaction::NextObjectId() { return document.NextObjectId(); }

} // namespace vx
