#pragma once

#include <algorithm>
#include <iterator>
#include <limits>
#include <string_view>

namespace vx {

// How print is misread. A text is held against lists of words by what it costs to have read one for the other, and the
// cheapest is taken. A row acts on
//
//   OcrConfusionTable      all of them: terms, expressions, directions, players, dictionaries, and chords too
//   MisreadInChords        names of chords only
//   MisreadInRomanNumbers  all but dictionaries, though hardly any word but a number has such letters
//
// The probabilities of the networks are not among the prices: where a word is misread, its letters touch or are broken,
// and the networks are just as sure of the wrong one. Of 479 words that were lost on 150 worn and clean pages, their
// second choices brought back two.

constexpr double PriceOfOtherLetter = 1, PriceOfLikelyMistake = 0.5, PriceOfOtherCase = 0.1, PriceOfBareStroke = 0.05;
constexpr double AnyPrice = std::numeric_limits<double>::infinity();

/// What may have been printed where the engines read something else.
struct Misreading
{
    std::string_view read, printed;
    double price = PriceOfLikelyMistake;
};

/// The likelier mistakes come first: a dictionary is too long for prices, and is searched for one row after the other.
// clang-format off
constexpr Misreading OcrConfusionTable[] = {
    {"l", "u"}, {"l", "i"}, {"l", "I"}, {"l", "T"}, {"c", "e"}, {"e", "c"}, {"m", "rn"}, {"t", "l"}, {"T", "r"},
    {"n", "h"}, {"n", "ri"}, {"I", "l"}, {"I", "L"}, {"Nl", "M"}, {"ll", "n"}, {"u", "a"}, {"i", "r"}, {"i", "f"},
    {"In", "m", 0.1}, {"ln", "m", 0.1}, {"nl", "m"}, {"nl", "in"}, {"nI", "m"}, {"U", "Li"}, {"1", "l"}, {"1", "I"},
    {"f", "r"}, {"l)", "D"}, {"I)", "D"}, {"(l", "d"}, {"li", "h"}, {"r", "T"}, {"(", "o"}, {"n", "ll"}, {"u", "ll"},
    {"h", "ll"}, {"l", "ll"}, {"n", "tt"}, {"n", "it"}, {"d", "cl"}, {"h", "li"}, {"X", "S"}, {"d", "al"},
    {"M", "Al"}, {"N", "Al"}, {"ii", "u"}, {"it", "u"}, {"li", "u"}, {"tt", "u"}, {"0", "o"}, {"5", "s"}, {"ii", "ü"},
    {"ti", "ü"}, {"tl", "u"}, {"t1", "u"}, {"rn", "m", 0.1}, {"un", "m"}, {"nn", "m"}, {"un", "im"}, {"ll", "u"},
    {"l", "r"}, {"l", "t"}, {"l", "f"}, {"o", "g"}, {"cl", "a"}, {"il", "a"}, {"ti", "fi"},
};

/// Their figures and signs are small, raised and often written by hand. A "%" is a flat. PrintedChord goes by it for each
/// glyph, and ChordSuffix for the whole name.
constexpr Misreading MisreadInChords[] = {
    {"T", "7", 0.25}, {"t", "7", 0.25}, {"1", "7", 0.25}, {"j", "7", 0.25}, {"?", "7", 0.1}, {"'", "7", 0.1},
    {"7w", "7%9", 0.1}, {"7w", "7%5", 0.1}, {"q", "9", 0.1}, {"y", "9", 0.3},
    {"r", "3", 0.1}, {"l", "1", 0.05}, {"I", "1", 0.05}, {"\"", "11", 0.1}, {"i1", "11", 0.1},
    {"1i", "11", 0.1}, {"44", "11", 0.1}, {"4J", "13", 0.1}, {"y/", "9/", 0.1}, {"ff", "#", 0.1}, {"fl", "#", 0.1},
    {"fl", "d", 0.4}, {"b", "%", 0.2}, {"h", "%", 0.1}, {"is", "%s"}, {">", "%"}, {"}", "%"}, {")", "%"},
    {"1n", "m", 0.1}, {"N", "M"}, {"g", "j"}, {"lj", "aj"}, {"1j", "aj"}, {"a?", "aj7", 0.4}, {"*", "us"},
    {"us", "sus"}, {"\"", "su"}, {"'", "s", 0.35}, {",", "s", 0.35}, {"#", "s"}, {"6", "aj"}, {"@", "aj"},
    {"$", "aj"}, {"Mg", "Maj", 0.1}, {"My", "Maj", 0.1}, {"M#", "Maj", 0.1}, {"M9", "Maj", 0.2}, {"hn", "im", 0.1},
    {"hm", "im", 0.1}, {"#n", "im", 0.2}, {"F", "E", 0.1}, {"tn", "m", 0.1},
};

/// Their strokes often touch.
constexpr Misreading MisreadInRomanNumbers[] = {
    {"H", "II", PriceOfBareStroke}, {"U", "II", PriceOfBareStroke}, {"n", "II", PriceOfBareStroke},
    {"ll", "II", PriceOfBareStroke}, {"M", "III", PriceOfBareStroke}, {"m", "III", PriceOfBareStroke},
    {"|", "I", PriceOfBareStroke},
};
// clang-format on

/// The cheapest way from what was printed to what was read, with letters lost, added, misread, joined and torn apart.
/// What costs more than the limit has no exact price.
double PriceOfReading(std::string_view read, std::string_view printed, double most = AnyPrice);
/// The same for the name of a chord, or a part of it.
double PriceOfReadingChord(std::string_view read, std::string_view printed, double most = AnyPrice);

/// The entry of a list that a text was most likely meant to be; null when two are equally near, or none is near enough
/// for its length.
template <class List, class TextOf>
auto FindMeant(std::string_view read, const List& list, double mostPerLetter, double most, TextOf textOf,
               double (*priceOf)(std::string_view, std::string_view, double) = PriceOfReading)
    -> decltype(&*std::begin(list))
{
    decltype(&*std::begin(list)) meant = nullptr;
    bool isTie = false;
    for (const auto& entry : list) {
        const std::string_view printed = textOf(entry);
        const double limit = std::min(most, mostPerLetter * double(printed.size()));
        const double price = priceOf(read, printed, limit);
        if (price > limit)
            continue;
        isTie = meant != nullptr && price == most;
        meant = &entry;
        most = price;
    }
    return isTie ? nullptr : meant;
}

} // namespace vx
