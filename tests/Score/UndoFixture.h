#pragma once

#include "Score/Measure.h"
#include "Score/Operations/EditTransaction.h"
#include "Score/Operations/UndoHistory.h"
#include "Score/Part.h"
#include "Score/Score.h"
#include "Score/ScoreDocument.h"
#include "Score/Staff.h"
#include "Score/System.h"
#include "Score/SystemManager.h"

#include <gtest/gtest.h>

#include <functional>

namespace vx {

/// One row in a table of edits.
struct EditCase
{
    const char* name;
    std::function<void()> change;     ///< Runs inside an open step.
    std::function<void()> check = {}; ///< Looks at the result, after the edit and again after its redo.
};

/// Checks that edits are undone and redone to the last stored byte:
///
///     using MyEditsTest = UndoFixture;
///     TEST_F(MyEditsTest, AreUndone)
///     {
///         CheckEach({
///             {"widen a bar", [&] { Bar(1).ResizeWithUndo(edit, 77); }, [&] { EXPECT_EQ(Bar(1).GetWidth(), 77); }},
///         });
///     }
///
/// An undo makes deleted objects anew, so rows find their objects through Bar and Measure and keep no pointers.
class UndoFixture : public testing::Test
{
protected:
    using Bytes = std::vector<uint8_t>;

    /// Builds a score of two parts. The first has two staves of some bars with clefs, keys, metres, an ending and a
    /// jump, two beamed notes in each measure, and hairpins from bar to bar. A test may add to it, or override this
    /// function.
    void SetUp() override;
    /// Loads a listing of tests/data/enf. Call it on the empty score, from your own SetUp.
    void LoadListing(const char* listing);

    /// Makes each edit on the score as it is now, and leaves the score unchanged.
    void CheckEach(const std::vector<EditCase>& edits);
    /// Makes the edits one after the other, each as a step; undoes all, redoes all and undoes them again.
    void CheckInTurn(const std::vector<EditCase>& edits);

    Bytes Store();
    /// When the score is stored otherwise, this also fails the test with the fields that differ.
    bool IsStoredAs(const Bytes& wanted);
    /// Returns what follows from the first part and is not stored: times, lengths, bar numbers, and what spanners
    /// cover.
    std::vector<int32_t> ListWhatFollows();

    // The first part
    CPart& Part() { return *score.GetParts().front(); }
    CSystemManager& Manager() { return Part().GetSystemManager(); }
    CStaff& Staff(int index) { return *Manager().GetStaff(index); }
    CSystem& Bar(int index) { return *Manager().GetSystem(index); }
    CMeasure& Measure(int staff, int bar) { return *Bar(bar).GetMeasure(staff); }

    /// Adds a new element, without undo.
    template <class Chunk, class... Arguments>
    Chunk& AddChunk(CMeasure& measure, int32_t position, Arguments... arguments)
    {
        auto chunk = std::make_unique<Chunk>(document.NextObjectId(), arguments...);
        chunk->SetPosition(position);
        return static_cast<Chunk&>(measure.AddChunk(std::move(chunk)));
    }

    int barCount = 6; ///< Set it before SetUp.
    CScoreDocument document;
    CScore& score = document.GetScore();
    CEditTransaction& edit = document.GetTransaction();
    CUndoHistory& history = document.GetHistory();

private:
    void FillWithNotes(CStaff& staff);
};

} // namespace vx
