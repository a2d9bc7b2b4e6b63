/*
 * Turns pieces of ink into characters in stages that share one list. Each piece away from the
 * border is ranked, the sure ones found lines, and the others join a line near them or are
 * dropped. The members of all lines are then sorted together, and the merging, splitting and
 * joining of marks change that list in place, each working on what the one before left.
 */
#include "Recognition/neural/TextSymbolRecognizer.h"

#include "Recognition/neural/GlyphMerger.h"
#include "Recognition/neural/GlyphSplitter.h"
#include "Recognition/neural/TextLine.h"
#include "Recognition/neural/TextMarks.h"

#include <tuple>

namespace vx::trevakin {

namespace {

// A punctuation mark is never sure, however probable, because it tells too little about the rows
// of its line.
bool IsSure(const ComplexSymbolData& symbol)
{
    return BestProbability(symbol) > 0.95F && IsAlphanumeric(BestCode(symbol));
}

/// The lines that the sure characters stand on, with the other candidates near them.
std::vector<TextLine> FindLines(const TextSymbols& candidates)
{
    std::vector<TextLine> lines;
    // Accept changes the line that takes the candidate, and none_of stops there, so a candidate
    // enters one line at most. If none takes it, it starts a new one.
    for (const auto& candidate : candidates)
        if (IsSure(*candidate) &&
            std::none_of(lines.begin(), lines.end(), [&](TextLine& line) { return line.Accept(candidate); }))
            lines.emplace_back(candidate);
    // Needs a second pass, since the lines have their full extent only now. The result of any_of
    // is ignored: what no line takes is left out.
    for (const auto& candidate : candidates)
        if (!IsSure(*candidate))
            std::any_of(lines.begin(), lines.end(), [&](TextLine& line) { return line.AcceptOther(candidate); });
    return lines;
}

/// Dust; punctuation may be as small.
bool IsSpeck(const std::shared_ptr<ComplexSymbolData>& symbol)
{
    return symbol->width <= 4 && symbol->height <= 4 && !IsAnyOf("',.`", *symbol);
}

} // namespace

// The objects are kept by reference and must outlive the recognizer.
TextSymbolRecognizer::TextSymbolRecognizer(const XYWHRect& area, const std::vector<VerObject>& objects,
                                           RankFunction rank)
    : area(area), objects(objects), rank(std::move(rank))
{}

void TextSymbolRecognizer::Run()
{
    symbols.clear();
    for (const TextLine& line : FindLines(FindCandidates())) {
        const auto members = line.GetCleanMembers();
        symbols.insert(symbols.end(), members.begin(), members.end());
    }
    // The lines were appended one after the other, but JoinTextMarks looks for parts among
    // neighbours by column.
    symbols.sort([](const auto& a, const auto& b) { return std::tie(a->x, a->y) < std::tie(b->x, b->y); });
    GlyphMerger(symbols, rank).Run();
    GlyphSplitter(symbols, objects, rank).Run();
    JoinTextMarks(symbols);
    symbols.remove_if(IsSpeck);
}

TextSymbols TextSymbolRecognizer::FindCandidates() const
{
    TextSymbols candidates;
    for (const VerObject& object : objects) {
        const XYWHRect box = VerObjectBounds(object);
        // A box must leave at least one free column or row on each side: with area.x at 0, the
        // first column allowed is 1.
        if (box.x <= area.x || box.y <= area.y || LastColumn(box) >= LastColumn(area) || LastRow(box) >= LastRow(area))
            continue;
        auto candidate = std::make_shared<ComplexSymbolData>(ComplexSymbolData{box, rank(box)});
        if (BestCode(*candidate) != SymbolCode::None)
            candidates.push_back(std::move(candidate));
    }
    return candidates;
}

} // namespace vx::trevakin
