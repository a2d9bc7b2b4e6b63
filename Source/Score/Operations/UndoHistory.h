#pragma once

#include "Framework/Platform/MachineMemory.h"
#include "Score/Operations/MultiOperation.h"

#include <cstdint>
#include <functional>
#include <memory>
#include <optional>
#include <set>
#include <tuple>
#include <vector>

namespace vx {

class CScoreDocument;

/// The steps that the user can undo and redo. The document owns it.
class CUndoHistory
{
public:
    explicit CUndoHistory(CScoreDocument& owner) : owner(owner) {}

    void Push(std::unique_ptr<CMultiOperation> step); ///< Drops the steps that were undone.
    bool Undo();                                      ///< Returns false when there is nothing to undo.
    bool Redo();
    void Clear();  ///< Drops only the steps that could be redone.
    void Forget(); ///< Drops all steps, after a change that they cannot be replayed over.

    /// Returns the texts of the steps that can be undone or redone, the next one first.
    std::vector<TextId> GetNames(bool ofRedo) const;

    bool CanUndo() const { return done > 0; }
    bool CanRedo() const { return done < steps.size(); }
    size_t UndoCount() const { return done; }
    size_t RedoCount() const { return steps.size() - done; }

    void MarkSaved() { saved = done; }
    /// Whether the document is as it was when it was saved. Undoing and redoing can lead back to that state.
    bool IsAsSaved() const { return saved == done; }

    /// What the steps may take together. Beyond it the oldest go; the latest stays, whatever its size.
    void SetMemoryLimit(size_t bytes) { memoryLimit = bytes; }

    /// Returns the step that Undo would take back, or null. Keep it to see later whether there were others since.
    const CMultiOperation* GetCurrent() const { return done == 0 ? nullptr : steps[done - 1].get(); }

    /// An invisible tuplet that a step has taken out, for later ones that bring it back: Edits/TupletVoices.h.
    struct GoneTuplet
    {
        int32_t measureId;
        int voice;
        int32_t start; ///< in duration units
        int actual;
        int normal;

        bool operator==(const GoneTuplet& other) const
        {
            return std::tie(measureId, voice, start, actual, normal) ==
                   std::tie(other.measureId, other.voice, other.start, other.actual, other.normal);
        }
    };
    std::vector<GoneTuplet> goneTuplets;
    /// By their ids: the chords that had a beam with a single other one, which a step has deleted. It may come back.
    std::set<int32_t> chordsWithoutPartner;

    /// Returns how many undos and redos were incomplete because an atom failed. Each is a fault of the program.
    size_t GetFailureCount() const { return failures; }

private:
    void Replay(const std::function<bool()>& changes);
    void DropOldSteps();

    CScoreDocument& owner;
    std::vector<std::unique_ptr<CMultiOperation>> steps;
    size_t done = 0;
    std::optional<size_t> saved = 0; ///< How many steps were done then. Empty when no step leads back there.
    size_t failures = 0;
    size_t memoryLimit = GetMachineMemory() / 16;
};

} // namespace vx
