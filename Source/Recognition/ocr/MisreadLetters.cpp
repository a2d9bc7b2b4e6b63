/*
 * Finds the least it can have cost to read one text for another, as a weighted edit distance over
 * bytes that is filled in row by row. Both public functions hand a fixed set of Prices to the
 * shared PriceBy, and differ only in the tables of misreadings that went into it. Prices holds
 * what one letter costs for another, and lists misreadings of several letters under their last
 * printed byte, so that PriceBy meets them at the place where they end. The prices are built at
 * the first call and stay as they are; the work table belongs to the thread.
 */
#include "Recognition/ocr/MisreadLetters.h"

#include "Recognition/ocr/OcrTexts.h"

#include <array>
#include <cctype>
#include <vector>

namespace vx {

namespace {

constexpr double PriceOfOtherFigure = 3; // it makes another chord
constexpr double PriceOfBlank = 0.25, PriceOfBlankForLetter = 0.75;
constexpr std::string_view BareStrokes = "lI1"; // which only their company tells apart

constexpr double LeastPriceOfDifferentLength = 0.1; // of a letter that was read as two

/// Letters of one shape, which worn print makes equal
constexpr std::string_view LookAlikes[] = {"aeocgqs", "ltifjr1", "nuhmrv", "bhk", "yvgp"};

bool IsLetter(char byte) { return std::isalpha(uint8_t(byte)) != 0; }
// The sharp and the flat count as figures, so that losing a "#" costs 3, just as losing a "7"
// does.
bool IsFigure(char byte) { return std::isdigit(uint8_t(byte)) != 0 || byte == '#' || byte == '%'; }
bool IsParenthesis(char byte) { return byte == '(' || byte == ')'; }

class Prices
{
public:
    // The order matters: look-alikes only lower the general prices, case and bare strokes replace
    // them, and the tables again only lower them. So "l" read for "1" starts at 3, falls to 0.5 as
    // a look-alike and ends at 0.05 as a bare stroke.
    template <class... Tables>
    explicit Prices(const Tables&... tables)
    {
        // What was printed is tested first, so a figure costs 3 even where a letter or a blank was
        // read for it. Otherwise a wrong letter costs 1, a blank 0.75 and a sign such as "?" 0.5.
        for (size_t read = 0; read < Bytes; ++read)
            for (size_t printed = 0; printed < Bytes; ++printed)
                Of(char(read), char(printed)) = read == printed                                ? 0
                                                : IsFigure(char(printed))                      ? PriceOfOtherFigure
                                                : IsLetter(char(read)) || IsFigure(char(read)) ? PriceOfOtherLetter
                                                : read == ' '                                  ? PriceOfBlankForLetter
                                                                                               : PriceOfLikelyMistake;
        for (const std::string_view letters : LookAlikes)
            for (const char read : letters)
                for (const char printed : letters)
                    Of(read, printed) = std::min(Of(read, printed), PriceOfLikelyMistake);
        for (char small = 'a'; small <= 'z'; ++small) {
            const char capital = char(std::toupper(small));
            Of(small, capital) = Of(capital, small) = PriceOfOtherCase;
        }
        for (const char read : BareStrokes)
            for (const char printed : BareStrokes)
                Of(read, printed) = read == printed ? 0 : PriceOfBareStroke;
        const auto addAll = [this](const auto& table) {
            for (const Misreading& each : table)
                Add(each);
        };
        (addAll(tables), ...);
    }

    // Without the casts, a byte above 0x7F would be a negative index where char is signed.
    double& Of(char read, char printed) { return ofLetters[uint8_t(read)][uint8_t(printed)]; }
    double Of(char read, char printed) const { return ofLetters[uint8_t(read)][uint8_t(printed)]; }

    static double OfLost(char printed)
    {
        return printed == ' ' || IsParenthesis(printed) ? PriceOfBlank
               : IsFigure(printed)                      ? PriceOfOtherFigure
                                                        : PriceOfOtherLetter;
    }
    static double OfAdded(char read)
    {
        return IsFigure(read) || IsLetter(read) || IsMarkOfLetter(read) ? OfLost(read)
               : read == ' '                                            ? PriceOfBlank
                                                                        : PriceOfLikelyMistake;
    }

    /// Those of several letters, by the last one that was printed
    const std::vector<Misreading>& JoinedEndingIn(char printed) const { return joined[uint8_t(printed)]; }

private:
    // Bytes are counted here, so an "ü" in UTF-8 goes to the joined ones. Neither side of a row
    // may be empty, because its first or last byte is taken without a test.
    void Add(const Misreading& each)
    {
        if (each.read.size() > 1 || each.printed.size() > 1)
            joined[uint8_t(each.printed.back())].push_back(each);
        else
            Of(each.read[0], each.printed[0]) = std::min(Of(each.read[0], each.printed[0]), each.price);
    }

    static constexpr size_t Bytes = 256;
    std::array<std::array<double, Bytes>, Bytes> ofLetters{};
    std::array<std::vector<Misreading>, Bytes> joined;
};

bool EndsWith(std::string_view text, std::string_view end)
{
    return text.size() >= end.size() && text.substr(text.size() - end.size()) == end;
}

double PriceBy(const Prices& prices, std::string_view read, std::string_view printed, double most)
{
    const size_t longer = std::max(read.size(), printed.size()), shorter = std::min(read.size(), printed.size());
    if (LeastPriceOfDifferentLength * double(longer - shorter) > most)
        return AnyPrice;
    // For each part of what was read, a row with the price of each part of what was printed
    const size_t width = printed.size() + 1;
    // Old values remain after the resize, but each cell is written before it is read.
    thread_local std::vector<double> table;
    table.resize((read.size() + 1) * width);
    table[0] = 0;
    for (size_t p = 1; p < width; ++p)
        table[p] = table[p - 1] + prices.OfLost(printed[p - 1]);
    double lowestBefore = 0;
    for (size_t r = 1; r <= read.size(); ++r) {
        double* const row = &table[r * width];
        const double* const before = row - width;
        const double added = prices.OfAdded(read[r - 1]);
        double lowest = row[0] = before[0] + added;
        for (size_t p = 1; p < width; ++p) {
            // The last letter read stands for the last one printed, or the printed one was lost,
            // or the read one was added.
            row[p] = std::min({before[p - 1] + prices.Of(read[r - 1], printed[p - 1]),
                               row[p - 1] + prices.OfLost(printed[p - 1]), before[p] + added});
            // A joined misreading continues from the cell before both its ends. For "sono" against
            // "sotto", "so" costs nothing, "n" for "tt" adds 0.5 and the last "o" nothing, so the
            // price is 0.5.
            for (const Misreading& each : prices.JoinedEndingIn(printed[p - 1]))
                if (EndsWith(read.substr(0, r), each.read) && EndsWith(printed.substr(0, p), each.printed))
                    row[p] =
                        std::min(row[p], table[(r - each.read.size()) * width + p - each.printed.size()] + each.price);
            lowest = std::min(lowest, row[p]);
        }
        // A cell builds on its own row and the two before it at most, and no price is negative.
        // Once two rows in a row exceed the limit, nothing below can come back under it. A
        // misreading with three letters read would need one more row here.
        if (std::min(lowest, lowestBefore) > most) // no misreading has more than two letters
            return AnyPrice;
        lowestBefore = lowest;
    }
    return table[read.size() * width + printed.size()];
}

} // namespace

double PriceOfReading(std::string_view read, std::string_view printed, double most)
{
    static const Prices prices(OcrConfusionTable, MisreadInRomanNumbers);
    return PriceBy(prices, read, printed, most);
}

// Separate prices keep the cheap mistakes of chords out of ordinary words: "F" read for "E" costs
// 0.1 here, but 1 in PriceOfReading.
double PriceOfReadingChord(std::string_view read, std::string_view printed, double most)
{
    static const Prices prices(OcrConfusionTable, MisreadInRomanNumbers, MisreadInChords);
    return PriceBy(prices, read, printed, most);
}

} // namespace vx
