/*
 * Adds up what was recognised; a single system is merged as a small summary of its own, so ties
 * and page numbers follow one rule.
 */
#include "Recognition/builder/RecogSummary.h"

namespace vx {

void RecogSummary::AddSystem(int staves)
{
    RecogSummary system;
    system.systems = 1;
    // With 2 pages counted, page 1 here becomes page 3 in Append.
    system.largest = system.smallest = {staves, 1, 1};
    Append(system);
}

void RecogSummary::Append(const RecogSummary& following)
{
    // On a tie the earlier first page stays. An empty summary changes neither extreme.
    const auto take = [&](Extreme& own, const Extreme& other, bool isBeyond) {
        if (isBeyond)
            own = {other.staves, other.systems, pages + other.firstPage};
        else if (other.staves == own.staves)
            own.systems += other.systems;
    };
    take(largest, following.largest, following.largest.staves > largest.staves);
    take(smallest, following.smallest, following.smallest.staves < smallest.staves);
    systems += following.systems;
    // Only now, because the extremes above add the old count to their first pages.
    pages += following.pages;
    bracketedTuplets += following.bracketedTuplets;
    plainTuplets += following.plainTuplets;
    chordNames += following.chordNames;
    chordDiagrams += following.chordDiagrams;
    longKinds += following.longKinds;
    shortKinds += following.shortKinds;
    for (std::size_t shape = 0; shape < rehearsalMarks.size(); ++shape)
        rehearsalMarks[shape] += following.rehearsalMarks[shape];
    lyricSizes.insert(lyricSizes.end(), following.lyricSizes.begin(), following.lyricSizes.end());
}

} // namespace vx
