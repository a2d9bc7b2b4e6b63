#pragma once

#include "Score/Measure.h"
#include "Score/System.h"

#include <cstdint>
#include <map>

namespace vx {

class CEditTransaction;

/// What the first bar of a line says for all of it: its indents, and how far its staves stand from others. When another
/// bar begins the line, it has to say the same.
class LineSettings
{
public:
    explicit LineSettings(const CSystem& firstBar);

    int32_t GetLeftIndent() const { return indents.at(CSystem::LeftIndent); }
    int32_t GetRightIndent() const { return indents.at(CSystem::RightIndent); }
    void GiveTo(CEditTransaction& transaction, CSystem& firstBar) const;
    void GiveIndentsTo(CEditTransaction& transaction, CSystem& bar) const; ///< For one that may begin a line some day.

private:
    int32_t distance; ///< from the line above
    std::map<CSystem::Param, int32_t> indents;
    std::map<int32_t, std::map<CMeasure::Param, int32_t>> staves; ///< by their ids
};

} // namespace vx
