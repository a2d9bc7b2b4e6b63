#pragma once

#include "Score/Operations/AtomOperation.h"

#include <cstdint>

namespace vx {

class CBarlineChunk;
class CChunk;
class CMeasure;
class CMeasureChunk;
class CPart;
class CScore;
class CStaff;
class CSystem;

/// Names an object of a score by the ids on the way to it. 0 where the way does not lead through such an object.
struct ScoreIdPath
{
    int32_t part = 0;
    int32_t bar = 0;
    int32_t staff = 0;
    int32_t measure = 0;
    int32_t chunk = 0;       ///< in the measure
    int32_t subChunk = 0;    ///< held by the chunk: a stem or rest of a vertical event
    int32_t subSubChunk = 0; ///< held by that one: a note of a stem

    static ScoreIdPath To(const CPart& part);
    static ScoreIdPath To(const CSystem& bar);
    static ScoreIdPath To(const CStaff& staff);
    static ScoreIdPath To(const CMeasure& measure);
    static ScoreIdPath To(const CMeasureChunk& chunk);

    // Null when the object, or one on the way to it, is not there
    CPart* FindPart(const CScore& score) const;
    CSystem* FindBar(const CScore& score) const;
    CStaff* FindStaff(const CScore& score) const;
    CMeasure* FindMeasure(const CScore& score) const;
    CChunk* FindChunk(const CScore& score) const; ///< the deepest one that the path names
};

bool operator==(const ScoreIdPath& a, const ScoreIdPath& b);

/// A change to a score. Concrete operations are called COp and what they change.
class CScoreAtomOperation : public CAtomOperation
{
public:
    void Bind(CScoreDocument& document) override;
    void SetScore(CScore& newScore) { score = &newScore; }

protected:
    explicit CScoreAtomOperation(const ScoreIdPath& path) : path(path) {}

    const ScoreIdPath path;
    CScore* score = nullptr; ///< there when Execute and CreateInverse are called
};

} // namespace vx
