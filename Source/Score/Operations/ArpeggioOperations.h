#pragma once

#include "Score/Operations/ScoreAtomOperation.h"

namespace vx {

/// Links two arpeggios to one line, or parts them. Fails to link one that has another partner on that side.
class COpArpeggioConnect : public CScoreAtomOperation
{
public:
    COpArpeggioConnect(const CArpeggioChunk& upper, const CArpeggioChunk& lower, bool connect)
        : COpArpeggioConnect(ScoreIdPath::To(upper), ScoreIdPath::To(lower), connect)
    {}
    COpArpeggioConnect(const ScoreIdPath& upper, const ScoreIdPath& lower, bool connect)
        : upperPath(upper), lowerPath(lower), connect(connect)
    {}

    bool Execute() override;
    std::unique_ptr<CAtomOperation> CreateInverse() const override;

private:
    const ScoreIdPath upperPath;
    const ScoreIdPath lowerPath;
    const bool connect;
};

} // namespace vx
