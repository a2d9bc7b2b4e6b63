/*
 * Cuts symbols that read poorly, and may be several touching letters, into parts that read better
 * together. Run hands each doubtful symbol beside a sure letter to Split, which counts the ink of
 * its columns, sets cuts at the thin places, has the boxes between cuts ranked and keeps the best
 * chain of them. The parts are gathered apart and join the list only at the end. Symbols must come
 * ordered by x, and objects by their last column, because the searches stop at the first one out
 * of reach.
 */
#include "Recognition/neural/GlyphSplitter.h"

#include <climits>
#include <numeric>

namespace vx::trevakin {

namespace {

constexpr float SureWhole = 0.95F; // no character that reads so well is cut
constexpr float SureParts = 0.75F; // all of them together
constexpr float MostDoubt = 0.5F;  // of that in the whole
// Two bare strokes come to at most 0.81 and can still pass SureParts; three come to 0.729 and
// cannot.
constexpr float SureStroke = 0.9F; // a bare one says little: two are an "n" as well
// Not below SureWhole, so a neighbour that counts as a letter is never cut itself, and the order
// in which symbols are visited does not matter.
constexpr float SureLetter = 0.95F;
constexpr int LowestLetter = 7, NarrowestPart = 2; // pixels
constexpr int MostCuts = 12;
constexpr std::size_t MostParts = 4;

/// Where letters touch, there is little ink in a column.
int ThickestLink(int height) { return std::max(2, height / 4); }

/// Bare strokes share their probability.
float ProbabilityOfLetter(const std::vector<RankedSymbol>& ranking)
{
    // Zero ends the chain in Split, so no part may be a sign other than a letter or digit.
    if (!IsAlphanumeric(ranking.front().code))
        return 0;
    const auto isStroke = [](const RankedSymbol& symbol) {
        return std::string_view("Il|1").find(char(symbol.code - CodeOfCharacter(0))) != std::string_view::npos;
    };
    if (!isStroke(ranking.front()))
        return ranking.front().probability;
    // With "l" at 0.5, "I" at 0.3 and "1" at 0.15 the sum is 0.95, which is capped at 0.9.
    return std::min(SureStroke,
                    std::accumulate(ranking.begin(), ranking.end(), 0.0F, [&](float sum, const auto& symbol) {
                        return sum + (isStroke(symbol) ? symbol.probability : 0);
                    }));
}

} // namespace

void GlyphSplitter::Run()
{
    TextSymbols letters;
    for (Place place = symbols.begin(); place != symbols.end();) {
        const ComplexSymbolData& symbol = **place;
        // A symbol 20 pixels high must be 10 to 80 wide to be tried.
        const bool mayBeSeveral = BestProbability(symbol) < SureWhole && symbol.height >= LowestLetter &&
                                  2 * symbol.width >= symbol.height && symbol.width <= 4 * symbol.height;
        TextSymbols parts;
        if (mayBeSeveral && StandsBesideLetter(place))
            parts = Split(symbol);
        if (!parts.empty())
            place = symbols.erase(place);
        else
            ++place;
        letters.splice(letters.end(), parts);
    }
    // The letters are still in their own list here, so none is compared with itself.
    symbols.remove_if([&](const auto& dot) { // of an "i" that has been cut off its neighbour
        return std::any_of(letters.begin(), letters.end(),
                           [&](const auto& letter) { return LiesInside(*dot, *letter); });
    });
    symbols.splice(symbols.end(), letters);
    symbols.sort([](const auto& a, const auto& b) { return a->x < b->x; });
}

/// What stands alone is rather a sign of the music.
bool GlyphSplitter::StandsBesideLetter(Place place) const
{
    const ComplexSymbolData& symbol = **place;
    const auto isLetterBeside = [&](const ComplexSymbolData& other) {
        // Below zero when the two overlap in their columns.
        const int gap = std::max(other.x - LastColumn(symbol), symbol.x - LastColumn(other));
        const int sharedRows = std::min(LastRow(other), LastRow(symbol)) - std::max(other.y, symbol.y);
        return gap < symbol.height && 2 * sharedRows > std::min(other.height, symbol.height) &&
               other.height < 2 * symbol.height && symbol.height < 2 * other.height &&
               BestProbability(other) >= SureLetter && IsAlphanumeric(BestCode(other));
    };
    // Bounds where a neighbour begins, not the gap, so that a wide one on the left is still met.
    const int reach = 4 * symbol.height;
    for (Place other = place; other != symbols.begin() && (*--other)->x > symbol.x - reach;)
        if (isLetterBeside(**other))
            return true;
    for (Place other = std::next(place); other != symbols.end() && (*other)->x < LastColumn(symbol) + reach; ++other)
        if (isLetterBeside(**other))
            return true;
    return false;
}

GlyphSplitter::Columns GlyphSplitter::ColumnsOf(const XYWHRect& rect) const
{
    Columns columns(std::size_t(rect.width));
    const auto first = std::partition_point(objects.begin(), objects.end(),
                                            [&](const VerObject& object) { return object.back().column < rect.x; });
    for (auto object = first; object != objects.end() && object->back().column <= LastColumn(rect); ++object) {
        // Ink that reaches out of the rectangle belongs to something else and is not counted.
        if (!LiesInside(VerObjectBounds(*object), rect))
            continue;
        for (const VerticalRun& run : *object) {
            Column& column = columns[std::size_t(run.column - rect.x)];
            // While a column has no ink its top means nothing, so the first run sets it. The end
            // of a run is inclusive and bottom is exclusive: a run from 3 to 6 adds 4 pixels and
            // gives bottom 7.
            column.top = column.ink == 0 ? run.start : std::min(column.top, run.start);
            column.bottom = std::max(column.bottom, run.end + 1);
            column.ink += run.end + 1 - run.start;
        }
    }
    return columns;
}

/// An "i" that touches its neighbour has its dot by itself.
void GlyphSplitter::TakeInDot(XYWHRect& stem) const
{
    const auto first = std::partition_point(objects.begin(), objects.end(),
                                            [&](const VerObject& object) { return object.back().column < stem.x; });
    // Goes one stem width further to the right, since a dot may end behind its stem.
    for (auto object = first; object != objects.end() && object->back().column <= LastColumn(stem) + stem.width;
         ++object) {
        const XYWHRect dot = VerObjectBounds(*object);
        if (LastRow(dot) < stem.y && dot.y > stem.y - stem.height / 2 && dot.width <= 2 * stem.width &&
            dot.x + dot.width / 2 >= stem.x && dot.x <= LastColumn(stem)) {
            stem = UnionOf(stem, dot);
            return;
        }
    }
}

/// Tries all cuts, and answers the parts of the best way; none when the whole is as good.
TextSymbols GlyphSplitter::Split(const ComplexSymbolData& symbol) const
{
    const Columns columns = ColumnsOf(symbol);
    std::vector<int> cuts{0};
    for (int x = NarrowestPart; x + NarrowestPart < symbol.width && cuts.size() < MostCuts; ++x) {
        const int ink = columns[std::size_t(x)].ink;
        int end = x + 1; // of the columns with as little
        while (end < symbol.width && columns[std::size_t(end)].ink == ink)
            ++end;
        // Only a dip counts, with more ink before it and either more ink or the edge behind it.
        // The cut goes through its middle: columns 8 to 10 give x = 8, end = 11 and a cut at 9.
        if (ink <= ThickestLink(symbol.height) && columns[std::size_t(x - 1)].ink > ink &&
            (end == symbol.width || columns[std::size_t(end)].ink > ink))
            cuts.push_back((x + end) / 2);
        x = end - 1;
    }
    cuts.push_back(symbol.width);

    struct Way
    {
        float probability = 0;
        TextSymbols parts;
    };
    // For each cut, the surest chain of parts found so far that ends there; its probability is the
    // product of those of its parts.
    std::vector<Way> ways(cuts.size());
    ways[0].probability = 1;
    for (std::size_t end = 1; end < cuts.size(); ++end)
        for (std::size_t start = 0; start < end; ++start) {
            const Way& before = ways[start];
            // A further part can only lower the product, so a start that is no surer than the
            // present best is useless. This also passes over cuts that no chain has reached, which
            // stay at 0. The last condition leaves out the uncut symbol.
            if (before.probability <= ways[end].probability || before.parts.size() == MostParts ||
                (start == 0 && end + 1 == cuts.size()))
                continue;
            XYWHRect box{symbol.x + cuts[start], INT_MAX, cuts[end] - cuts[start], 0};
            int bottom = 0;
            for (int x = cuts[start]; x < cuts[end]; ++x)
                if (const Column& column = columns[std::size_t(x)]; column.ink > 0) {
                    box.y = std::min(box.y, column.top);
                    bottom = std::max(bottom, column.bottom);
                }
            box.height = bottom - box.y;
            // A bottom of 0 means that no column had ink, and then the top is still INT_MAX.
            if (bottom == 0 || box.height < LowestLetter)
                continue;
            // This must come before ranking, so that an "i" is read with its dot. The box may then
            // rise above the symbol, and Run drops the separate dot.
            if (box.width < box.height)
                TakeInDot(box);
            std::vector<RankedSymbol> ranking = rank(box);
            const float probability = before.probability * ProbabilityOfLetter(ranking);
            if (probability <= ways[end].probability)
                continue;
            ways[end] = {probability, before.parts};
            ways[end].parts.push_back(std::make_shared<ComplexSymbolData>(ComplexSymbolData{box, std::move(ranking)}));
        }
    const Way& best = ways.back();
    // A whole at 0.6 leaves a doubt of 0.4, so the parts must have less than 0.2 and come to more
    // than 0.8. For a whole below 0.5 it is SureParts that decides.
    const bool isBetter =
        best.probability >= SureParts && 1 - best.probability < MostDoubt * (1 - BestProbability(symbol));
    return isBetter ? best.parts : TextSymbols();
}

} // namespace vx::trevakin
