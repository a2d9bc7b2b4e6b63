/*
 * Measures a trained network on labelled samples and puts the outcome into words. CheckNet loads
 * the weights, sorts every answer into a table of class against answer and draws its shares from
 * that table; Describe later prints the same table. SameAnswer decides in both the list of misses
 * and the shares what counts as right, so the two agree. IsKept leaves classes out of the shares,
 * though their answers stay in the table.
 */
#include "Check.h"

#include "Recognition/neural/SymbolCodes.h"

#include <algorithm>
#include <iomanip>
#include <sstream>

namespace vx::training {

using trevakin::NetId;
namespace SymbolCode = trevakin::SymbolCode;

namespace {

// Code 1 is the blank and code 34 is A.
char CharacterOfCode(int code) { return char(code + 31); }

/// Characters of the same shape, which only their line can tell apart, count as one.
bool SameShape(int a, int b)
{
    // Both must stand in the same group: l and 1 count as one shape, O and l do not.
    const char first = CharacterOfCode(a), second = CharacterOfCode(b);
    for (const std::string group : {"Oo0", "Ss", "Cc", "Vv", "Ww", "Xx", "Zz", "Uu", "Pp", "Kk", "lI1|", "-_", ",`"})
        if (group.find(first) != group.npos && group.find(second) != group.npos)
            return true;
    return false;
}

// The least average share with which CheckResult::Passed is content.
double MarkOf(NetId id)
{
    switch (id) {
    case NetId::AllNet:
        return 0.92;
    case NetId::FlagNet:
    case NetId::RestsNet:
    case NetId::TimeSignNumbersNet:
    case NetId::SingleDigitsNet:
    case NetId::NetDigits:
    case NetId::MusicalSymbolsNet:
        return 0.95;
    default:
        return 0.97;
    }
}

} // namespace

// The range relies on the order of the symbol codes from QuarterRest to DoubleSharp. A code put
// between them is counted too. For other networks every class counts.
bool IsKept(NetId id, int code)
{
    if (id != NetId::MusicalSymbolsNet)
        return true;
    return code == SymbolCode::WholeRest || (code >= SymbolCode::QuarterRest && code <= SymbolCode::DoubleSharp) ||
           code == SymbolCode::PedalDown || code == SymbolCode::PedalRelease;
}

bool SameAnswer(NetId id, int code, int otherCode)
{
    return code == otherCode || (id == NetId::AllNet && SameShape(code, otherCode));
}

CheckResult CheckNet(NetId id, const std::vector<float>& table, const SampleSet& samples)
{
    trevakin::LearnedNet net(id);
    net.Load(table.data(), table.size());
    const int classes = net.ClassCount();
    constexpr int Side = trevakin::NetShape::Input;
    CheckResult result;
    result.mark = MarkOf(id);
    // One row more than there are columns: the last takes samples whose class is negative.
    result.answers.assign(classes + 1, std::vector<int>(classes, 0));
    // From a symbol code back to the index of its class, as Classify answers with codes. Codes
    // must lie from 0 to 255.
    std::vector<int> classOfCode(256, -1);
    for (int i = 0; i < classes; ++i)
        classOfCode[net.SymbolCodeOf(i)] = i;
    for (std::size_t i = 0; i < samples.Count(); ++i) {
        const trevakin::Image picture{Side, Side, 1, {samples.Picture(i), samples.Picture(i) + SampleSet::Pixels}};
        const int answer = classOfCode[net.Classify(picture, {0, 0, Side, Side}).code];
        const int kind = samples.classes[i];
        ++result.answers[kind < 0 ? classes : kind][answer];
        // A sample of no class has no right answer, so it appears in the table but not among the
        // misses.
        if (kind >= 0 && !SameAnswer(id, net.SymbolCodeOf(kind), net.SymbolCodeOf(answer)))
            result.misses.push_back(i);
    }

    double sum = 0;
    int counted = 0;
    for (int i = 0; i < classes; ++i) {
        const int code = net.SymbolCodeOf(i);
        int all = 0, right = 0;
        for (int j = 0; j < classes; ++j) {
            all += result.answers[i][j];
            // Look-alikes are added to the right ones: if 100 pictures of O give 90 times O, 6
            // times 0 and 4 times Q, the share is 0.96.
            if (SameAnswer(id, code, net.SymbolCodeOf(j)))
                right += result.answers[i][j];
        }
        // A class without samples would divide by zero, and one that is thrown away should not
        // move the average.
        if (all == 0 || !IsKept(id, code))
            continue;
        const double share = double(right) / all;
        // Shares are summed, not pictures, so a class of ten samples weighs as much as one of a
        // thousand.
        sum += share;
        ++counted;
        if (code == SymbolCode::OtherSymbol)
            result.rejected = share;
        if (share < result.least)
            result.least = share, result.leastCode = code;
    }
    // Without any counted class this gives 0 instead of dividing by zero.
    result.overall = sum / std::max(1, counted);
    return result;
}

std::string NameOf(NetId id, int code)
{
    // Code 0 would be an unprintable character, so it is written as a number even for AllNet.
    return id == NetId::AllNet && code ? std::string(1, CharacterOfCode(code)) : std::to_string(code);
}

std::string Describe(NetId id, const CheckResult& result)
{
    // No weights are loaded: the name and the codes are enough here.
    const trevakin::LearnedNet net(id);
    std::ostringstream text;
    text << std::fixed << std::setprecision(1) << net.Name() << ": " << 100 * result.overall << " % right";
    if (result.rejected >= 0)
        text << ", " << 100 * result.rejected << " % of the others rejected";
    text << '\n';
    for (std::size_t i = 0; i < result.answers.size(); ++i) {
        const std::vector<int>& row = result.answers[i];
        int all = 0;
        for (int count : row)
            all += count;
        if (all == 0)
            continue;
        // The row after the last class, for pictures of no class, is named with code 0.
        auto name = [&](int kind) { return NameOf(id, kind < net.ClassCount() ? net.SymbolCodeOf(kind) : 0); };
        text << "  " << std::setw(4) << name(int(i)) << " of " << std::setw(5) << all << ':';
        std::vector<std::pair<int, int>> sorted;
        for (int j = 0; j < int(row.size()); ++j)
            if (row[j] > 0)
                sorted.push_back({-row[j], j});
        std::sort(sorted.begin(), sorted.end());
        for (std::size_t n = 0; n < sorted.size() && n < 7; ++n)
            text << "  " << name(sorted[n].second) << ' ' << -100.0 * sorted[n].first / all << " %";
        text << '\n';
    }
    return text.str();
}

} // namespace vx::training
