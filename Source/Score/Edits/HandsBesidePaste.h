#pragma once

#include "Score/Operations/ScoreAtomOperation.h"

#include <vector>

namespace vx {

class CEditTransaction;
class CStaff;
class PasteContext;

/// The hands of a pianist share the dynamics between them. When music comes into the bars of one hand only, this keeps
/// it so: the copies of what that hand shows are for both, and it goes on hearing what the other one shows there.
///
///     HandsBesidePaste hands(staff, firstBar, endBar); // that gets the music
///     ...                                              // the paste
///     hands.ShareMarks(transaction, source, context);
///     hands.ShareLines(transaction, source, context);  // when lines over the edges are whole again
class HandsBesidePaste
{
public:
    HandsBesidePaste(const CStaff& staff, int firstBar, int endBar);
    void ShareMarks(CEditTransaction& transaction, const CStaff& source, const PasteContext& context) const;
    void ShareLines(CEditTransaction& transaction, const CStaff& source, const PasteContext& context) const;

private:
    /// Those of both hands in the bars that the paste may empty. Each has its twin there; one of the two may go, or
    /// begin later.
    struct Signs
    {
        std::vector<ScoreIdPath> shown;
        std::vector<ScoreIdPath> hidden;
    };

    CScore& score;
    Signs marks;
    Signs lines;
};

} // namespace vx
