#pragma once

#include "Resources/ResourceTables.h"
#include "Score/Operations/AtomOperation.h"

#include <cstdint>
#include <memory>
#include <utility>

namespace vx {

class CMultiOperation;
class CScoreDocument;
class CUndoHistory;

/// Makes the changes of an edit and collects them as one step for the undo history:
///
///     transaction.BeginOperation(text);                   // only the outermost level names the step
///     transaction.Run<COpPartName>(part, name);           // makes the change and keeps it for undo
///     transaction.EndOperation();                         // the step goes into the history
///
/// Routines that edit, called ...WithUndo, take the transaction and never ask what kind it is: Run also makes the
/// change when no step is open, and then it cannot be undone. A transaction without a history, for loading and for
/// scores that are only being made, forgets each operation at once, and has none to take back.
class CEditTransaction
{
public:
    CEditTransaction(CScoreDocument& document, CUndoHistory* history);
    ~CEditTransaction();
    CEditTransaction(const CEditTransaction&) = delete;
    CEditTransaction& operator=(const CEditTransaction&) = delete;

    void BeginOperation(TextId name);
    void EndOperation();
    void CancelOperation(); ///< Takes back everything since the outermost BeginOperation, and closes all levels.
    bool IsStepOpen() const { return step != nullptr; }

    /// Executes the operation and adds it to the open step. Returns false when it fails or no step is open.
    bool DoOperation(std::unique_ptr<CAtomOperation> operation);

    template <class Operation, class... Arguments>
    bool Run(Arguments&&... arguments)
    {
        return Run(std::make_unique<Operation>(std::forward<Arguments>(arguments)...));
    }
    bool Run(std::unique_ptr<CAtomOperation> operation);

    int32_t NextObjectId();

private:
    CScoreDocument& document;
    CUndoHistory* history;
    int level = 0;
    std::unique_ptr<CMultiOperation> step;
};

/// Opens a level of a transaction for as long as it lives.
class EditLevel
{
public:
    EditLevel(CEditTransaction& transaction, TextId name) : transaction(transaction)
    {
        transaction.BeginOperation(name);
    }
    ~EditLevel() { transaction.EndOperation(); }
    EditLevel(const EditLevel&) = delete;
    EditLevel& operator=(const EditLevel&) = delete;

private:
    CEditTransaction& transaction;
};

} // namespace vx
