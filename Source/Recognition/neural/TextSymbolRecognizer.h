#pragma once

#include "Recognition/neural/RecogTask.h"
#include "Recognition/neural/TextSymbols.h"
#include "Recognition/neural/VerObject.h"

#include <vector>

namespace vx::trevakin {

/// Reads the characters of a text area from its pieces of ink: finds the lines that the sure letters stand on, takes
/// what else belongs to them, and puts together what is one character.
class TextSymbolRecognizer : public RecogTask
{
public:
    /// Pieces that touch the border of the area are left out: they may be cut.
    TextSymbolRecognizer(const XYWHRect& area, const std::vector<VerObject>& objects, RankFunction rank);

    void Run() override;
    /// From left to right, whatever their line.
    const TextSymbols& GetSymbols() const { return symbols; }

private:
    TextSymbols FindCandidates() const;

    const XYWHRect area;
    const std::vector<VerObject>& objects;
    const RankFunction rank;
    TextSymbols symbols;
};

} // namespace vx::trevakin
