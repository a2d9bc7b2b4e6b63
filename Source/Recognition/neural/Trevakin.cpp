#include "Recognition/neural/Trevakin.h"

namespace vx::trevakin {

Trevakin::Trevakin()
{
    for (int id = 0; id < kNetCount; ++id)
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

SymbolData Trevakin::Ask(NetId id, const XYWHRect& rect) const
{
    return page ? Net(id).Classify(*page, rect) : SymbolData();
}

} // namespace vx::trevakin
