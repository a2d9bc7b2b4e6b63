/*
 * Runs atom operations on a document and gathers those that succeed into one step, which goes to
 * the history when the outermost level ends. An open step decides the path: with one, Run adds to
 * it, and without one, Run makes the change and ends the edit at once. Cancelling reverts the step
 * instead of pushing it.
 */
#include "Score/Operations/EditTransaction.h"

#include "Score/Edits/PartedNotes.h"
#include "Score/Operations/MultiOperation.h"
#include "Score/Operations/UndoHistory.h"
#include "Score/Score.h"
#include "Score/ScoreDocument.h"

namespace vx {

/// What follows from a change is worked out when the operation is complete, never from a state on the way.
static bool Execute(CAtomOperation& operation, CScoreDocument& document)
{
    // Lives until the function returns, so the pause spans the whole of Execute.
    const ScoreUpdates::Pause pause(&document.GetScore());
    operation.Bind(document);
    return operation.Execute();
}

CEditTransaction::CEditTransaction(CScoreDocument& document, CUndoHistory* history)
    : document(document), history(history)
{}

CEditTransaction::~CEditTransaction() = default;

void CEditTransaction::BeginOperation(TextId name)
{
    if (level++ > 0)
        return;
    step = std::make_unique<CMultiOperation>(name);
    document.GetScore().GetUpdates().TakeStretched(); // by an undo, or while the score was loaded
}

void CEditTransaction::EndOperation()
{
    // The step is still open here, so operations that the relinking runs through this transaction
    // join it and are undone together with the edit.
    if (level == 1 && history != nullptr)
        RelinkPartedNotes(*this, document.GetScore());
    // With two levels open, the inner end takes level from 2 to 1 and returns, and the outer one
    // takes it to 0 and goes on.
    if (level == 0 || --level > 0) // a cancelled operation has closed all levels
        return;
    std::unique_ptr<CMultiOperation> ended = std::move(step);
    document.EditEnded();
    if (ended->IsEmpty() || history == nullptr)
        return;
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
    if (!Execute(*operation, document))
        return false;
    if (history != nullptr)
        step->Add(std::move(operation));
    return true;
}

bool CEditTransaction::Run(std::unique_ptr<CAtomOperation> operation)
{
    if (step != nullptr)
        return DoOperation(std::move(operation));
    const bool done = Execute(*operation, document);
    document.EditEnded();
    return done;
}

int32_t CEditTransaction::NextObjectId() { return document.NextObjectId(); }

} // namespace vx
