#pragma once

#include "Score/Layout/ArpeggioEnds.h"
#include "Score/Layout/FingersAtChords.h"

#include <cstdint>
#include <map>
#include <set>
#include <utility>

namespace vx {

class CPart;

/// The marks and ties of a single voice stand at the heads of its notes, away from the stems, fingerings above or below
/// their chords, and arpeggios beside them. This remembers those that do, and puts them there again
/// when an edit has moved the notes or turned the stems. What the user has put elsewhere stays.
class SignsAtHeads
{
public:
    explicit SignsAtHeads(const CPart& part);

    bool HasTie(int32_t id) const { return ties.count(id) != 0; }
    void PutBack(const CPart& part) const; ///< This writes straight into the score.

private:
    std::set<int32_t> stems; ///< The ids of those whose marks stand there.
    /// By the ids of the ties, on which side the layout and the user's tool would put them. The two differ for a note
    /// on the middle line, so a tie is turned only when one of them says something else than before.
    std::map<int32_t, std::pair<bool, bool>> ties;
    FingersAtChords fingers;
    std::map<int32_t, ArpeggioEnds> arpeggios; ///< by their ids
};

} // namespace vx
