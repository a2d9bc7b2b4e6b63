#pragma once

#include "Score/Operations/ScoreAtomOperation.h"
#include "Score/ScoreObject.h"

#include <set>
#include <vector>

namespace vx {

class CEditTransaction;
class CLongChunkData;
class CPart;
class CScore;
class CSystemManager;
class PasteContext;

/// The spanners that a copy has only in part, because they began before it or go on behind it, by their ids in the
/// copy.
struct CutLines
{
    std::set<int32_t> atStart;
    std::set<int32_t> atEnd;
};

/// Cuts the spanners of a fresh copy to its music, and says which.
CutLines CutLinesToCopy(CEditTransaction& transaction, const CPart& copy);

/// Deletes what a paste has brought of hairpins that had no more than their end in the copy.
void DropEndsOfHairpins(CEditTransaction& transaction, CScore& score, const CutLines& cuts,
                        const PasteContext& context);

/// The slurs, hairpins and other lines that lead over the edges of what a paste replaces, which cuts them there. When
/// the copy brings the rest of such a line, the two become one again. A slur also goes on to a chord that has come in
/// the place of its last or first one.
class LinesOverEdges
{
public:
    /// Looks into the bars that may be replaced.
    LinesOverEdges(const CSystemManager& bars, int first, int end);

    /// Call it when no ScoreUpdates::Pause is left.
    void Renew(CEditTransaction& transaction, const CutLines& cuts, const PasteContext& context) const;

private:
    struct End
    {
        ScoreIdPath measure;
        int32_t position;
        ScoreIdPath event; ///< the outermost one that it covers there
        int32_t time;      ///< of that event
    };
    struct Line
    {
        ScoreIdPath path;
        RecordTag tag;
        int32_t kind;
        int voice;
        bool hidden;
        bool below; ///< of a slur
        End start;
        End end;
    };

    void Remember(const CLongChunkData& spanner);
    void JoinWithRest(CEditTransaction& transaction, const Line& line, bool lostStart, CLongChunkData& rest) const;
    void LeadToChord(CEditTransaction& transaction, const Line& line, bool lostStart) const;

    CScore& score;
    std::vector<Line> lines;
};

} // namespace vx
