#include "Recognition/signatures/AccidentalSpotter.h"

#include "Framework/Threads/SharedWork.h"
#include "Recognition/neural/SymbolCodes.h"
#include "Recognition/neural/Trevakin.h"

#include <cmath>

namespace vx {

namespace {

constexpr double WindowSide = 3.6, WindowStep = 0.2; // spaces
constexpr int LeastInkOfCross = 450;                 // per mille, in the middle of a double sharp

/// The usual extent of each kind, in spaces from its middle column and from its row.
struct Kind
{
    int symbol, code;
    double halfWidth, above, below;
};
constexpr Kind Kinds[] = {
    {trevakin::SymbolCode::Sharp, AccidentalCode::Sharp, 0.5, 1.5, 1.5},
    {trevakin::SymbolCode::Flat, AccidentalCode::Flat, 0.42, 1.9, 0.7},
    {trevakin::SymbolCode::Natural, AccidentalCode::Natural, 0.36, 1.5, 1.5},
    {trevakin::SymbolCode::DoubleSharp, AccidentalCode::DoubleSharp, 0.52, 0.55, 0.55},
};

int CodeOfSymbol(int symbol)
{
    for (const Kind& kind : Kinds)
        if (kind.symbol == symbol)
            return kind.code;
    return AccidentalCode::None;
}

} // namespace

AccidentalSpotter::Row AccidentalSpotter::Along(int y, Span middles) const
{
    const std::vector<Answer> answers = AskAlong(y, middles);
    Row row;
    SpottedAccidental current;
    double weightedX = 0;
    const auto finish = [&] {
        if (current.code != AccidentalCode::None && current.IsPossible()) {
            current.rect = RectOf(current.code, int(std::lround(weightedX / current.weight)), y);
            row.Add(current);
        }
        current = {}, weightedX = 0;
    };
    for (const auto& [x, symbol, margin] : answers) {
        const int code = CodeOfSymbol(symbol);
        // In a key signature the next one follows without a gap, but on another row; only a double flat has its twin
        // here.
        if (code != current.code || (current.weight > 0 && x - weightedX / current.weight > 0.55 * s))
            finish();
        if (code == AccidentalCode::None)
            continue;
        current.code = code;
        current.weight += margin;
        weightedX += double(x) * margin;
    }
    finish();
    return row;
}

/// What the network sees along a row.
std::vector<AccidentalSpotter::Answer> AccidentalSpotter::AskAlong(int y, Span middles) const
{
    constexpr int PlacesTogether = 4; // A single question is answered before another thread is awake.
    const int side = int(std::lround(WindowSide * s));
    std::vector<Answer> answers;
    for (double place = middles.first; place < middles.end; place += std::max(WindowStep * s, 1.0))
        answers.push_back({int(place), 0, 0});
    const int count = int(answers.size());
    ShareWork((count + PlacesTogether - 1) / PlacesTogether, [&](int group) {
        for (int i = group * PlacesTogether; i < std::min((group + 1) * PlacesTogether, count); ++i)
            if (const int x = answers[i].x; MayHoldOne(x, y)) {
                const trevakin::SymbolData seen = engine.RecognizeAccidental({x - side / 2, y - side / 2, side, side});
                answers[i] = {x, seen.code, seen.margin};
            }
    });
    return answers;
}

/// Every accidental has ink near its middle, and an upright stroke or a dark centre. Most places have neither.
bool AccidentalSpotter::MayHoldOne(int x, int y) const
{
    const CRect middle = image.Clipped({x - s / 3, y - 2 * s / 3, x + s / 3, y + 2 * s / 3});
    if (middle.IsEmpty() || image.ColumnProfile(middle).mean <= lineThickness * 3 / 2)
        return false;
    return image.ColumnProfile(image.Clipped({x - s / 2, y - s, x + s / 4, y + s / 2})).max >= s * 3 / 4 ||
           image.BlackPerMille({x - s / 3, y - s / 3, 2 * s / 3, 2 * s / 3}) >= LeastInkOfCross;
}

CRect AccidentalSpotter::RectOf(int code, int x, int y) const
{
    const Kind& kind = *std::find_if(std::begin(Kinds), std::end(Kinds), [=](const Kind& k) { return k.code == code; });
    const auto pixels = [&](double spaces) { return int(std::lround(spaces * s)); };
    return image.Clipped(
        {x - pixels(kind.halfWidth), y - pixels(kind.above), x + pixels(kind.halfWidth) + 1, y + pixels(kind.below)});
}

} // namespace vx
