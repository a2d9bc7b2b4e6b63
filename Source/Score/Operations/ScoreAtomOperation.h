#pragma once

#include "Score/Operations/AtomOperation.h"

#include <cstdint>

namespace vx {

class CArpeggioChunk;
class CBarlineChunk;
class CDurationChunk;
class CJumpChunk;
class CKeySignatureChunk;
class CLongChunkData;
class CMeasure;
class CMeasureChunk;
class CNoteBaseChunk;
class CPart;
class CScore;
class CScoreObject;
class CStaff;
class CSystem;
class CTimeSignatureChunk;

/// Names an object of a score by the ids on the way to it. A level that the way does not lead through is 0; the path of
/// the score itself is all 0.
struct ScoreIdPath
{
    int32_t part = 0;
    int32_t bar = 0;
    int32_t staff = 0;
    int32_t measure = 0;
    int32_t chunk = 0;    ///< An element of the measure; without a measure, a spanner, a time signature or a barline.
    int32_t subChunk = 0; ///< A stem, rest or arpeggio of a vertical event, or a jump of a barline.
    int32_t subSubChunk = 0; ///< A note of a stem.

    static ScoreIdPath To(const CScore&) { return {}; }
    static ScoreIdPath To(const CPart& part);
    static ScoreIdPath To(const CSystem& bar);
    static ScoreIdPath To(const CStaff& staff);
    static ScoreIdPath To(const CMeasure& measure);
    static ScoreIdPath To(const CMeasureChunk& chunk);
    static ScoreIdPath To(const CDurationChunk& chunk);
    static ScoreIdPath To(const CNoteBaseChunk& note);
    static ScoreIdPath To(const CKeySignatureChunk& signature);
    static ScoreIdPath To(const CTimeSignatureChunk& signature);
    static ScoreIdPath To(const CArpeggioChunk& arpeggio);
    static ScoreIdPath To(const CBarlineChunk& barline);
    static ScoreIdPath To(const CJumpChunk& jump);
    static ScoreIdPath To(const CLongChunkData& spanner);
    /// For a note, a stem or a marker. Returns the path of the score itself for an object that no spanner can hang on.
    static ScoreIdPath ToAnchor(const CScoreObject& anchor);

    /// Returns null when the object is not there, or has another class.
    template <class Object>
    Object* Find(CScore& score) const
    {
        return dynamic_cast<Object*>(FindObject(score));
    }

    /// Tells the MIDI model that the innermost measure, staff or bar on the path has changed.
    void TellChanged(CScore& score) const;

    size_t Hash(size_t seed) const;

private:
    CScoreObject* FindObject(CScore& score) const;
};

bool operator==(const ScoreIdPath& a, const ScoreIdPath& b);

/// A change to a score. Concrete operations are called COp and what they change.
class CScoreAtomOperation : public CAtomOperation
{
public:
    void Bind(CScoreDocument& document) override;

protected:
    CScore* score = nullptr; ///< Bind sets it before Execute is called.
};

} // namespace vx
