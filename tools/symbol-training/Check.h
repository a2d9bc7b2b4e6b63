#pragma once

#include "Samples.h"

#include <string>

namespace vx::training {

/// How a network does on pictures that it was not trained on.
struct CheckResult
{
    std::vector<std::vector<int>> answers; // [class][answer]; the last class is for pictures of no class
    std::vector<std::size_t> misses;       // the samples with a wrong answer
    double overall = 0;                    // share of right answers, every class counting the same
    double rejected = -1;                  // share of "none of mine" that stayed so; -1 where there is no such class
    double least = 1;                      // the share of the worst class
    int leastCode = 0;
    double mark = 0; // what is asked of this network
    bool Passed() const { return overall >= mark && (rejected < 0 || rejected >= RejectionMark()); }
    double RejectionMark() const { return answers.size() <= 4 ? 0.98 : 0; }
};

bool IsKept(trevakin::NetId id, int code); ///< Of the musical symbols, the program throws most away.

/// The same answer for its callers: characters of one shape only their line can tell apart.
bool SameAnswer(trevakin::NetId id, int code, int otherCode);

CheckResult CheckNet(trevakin::NetId id, const std::vector<float>& table, const SampleSet& samples);
/// A code as people read it: the character itself, or a number.
std::string NameOf(trevakin::NetId id, int code);
std::string Describe(trevakin::NetId id, const CheckResult& result);

} // namespace vx::training
