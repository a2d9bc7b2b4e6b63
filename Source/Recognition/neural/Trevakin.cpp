/*
 * Hands questions about rectangles of the page to the network that the id selects. Single symbols
 * all pass through Ask, which reports the question and then classifies. Text areas take another
 * way: a scanner finds the ink, and a recognizer ranks its pieces through a memory that lives for
 * one call; onQuestion does not hear of these.
 */
#include "Recognition/neural/Trevakin.h"

#include "Recognition/neural/ImageOperations.h"
#include "Recognition/neural/RankMemory.h"
#include "Recognition/neural/TextSymbolRecognizer.h"
#include "Recognition/neural/VerScanner.h"

namespace vx::trevakin {

Trevakin::Trevakin()
{
    // Net uses the id as an index, so the networks must be added in the order of their ids.
    for (int id = 0; id < NetCount; ++id)
        nets.emplace_back(NetId(id));
}

void Trevakin::SetPageImage(std::shared_ptr<Image> image) { page = std::move(image); }

void Trevakin::LoadNets()
{
    for (LearnedNet& net : nets)
        if (!net.IsLoaded())
            net.Load();
}

std::shared_ptr<SymbolData> Trevakin::RecognizeMusicalSymbol(const XYWHRect& rect) const
{
    return std::make_shared<SymbolData>(Ask(NetId::MusicalSymbolsNet, rect));
}

std::shared_ptr<SymbolData> Trevakin::RecognizeCharacter(const XYWHRect& rect) const
{
    return std::make_shared<SymbolData>(Ask(NetId::AllNet, rect));
}

void Trevakin::RecognizeTextSymbols(const XYWHRect& area, std::vector<std::shared_ptr<ComplexSymbolData>>& out,
                                    int rankLength) const
{
    // A length below 1 is refused because the recognizer reads the first entry of each ranking.
    if (!page || !Net(NetId::AllNet).IsLoaded() || rankLength < 1)
        return;
    const XYWHRect scanned = area == XYWHRect() ? ImageExtent(*page) : area;
    VerScanner scanner(*page, scanned);
    scanner.Run();
    RankMemory memory(Net(NetId::AllNet), *page, rankLength);
    TextSymbolRecognizer recognizer(scanned, scanner.GetObjects(),
                                    [&memory](const XYWHRect& rect) { return memory.Rank(rect); });
    recognizer.Run();
    out.insert(out.end(), recognizer.GetSymbols().begin(), recognizer.GetSymbols().end());
}

SymbolData Trevakin::Ask(NetId id, const XYWHRect& rect) const
{
    // Reported even when there is no page and the answer will be empty.
    if (onQuestion)
        onQuestion(id, rect);
    return page ? Net(id).Classify(*page, rect) : SymbolData();
}

} // namespace vx::trevakin
