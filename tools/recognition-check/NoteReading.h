#pragma once

#include "Recognition/localisation/LocMgrSet.h"

#include <string>

namespace vx {

/// A head, as a word such as "-3/8.#^>": its steps from the middle line, its value, dots, accidental (# b n x bb), and
/// the marks above (^) and below (_) its chord: fermata (f), accent (>), tenuto (-), staccato (!). A rest is "r/4".
struct NoteWord
{
    static NoteWord FromText(const std::string& word);
    std::string Text() const { return place + "/" + value + dots + accidental + marks; }
    bool IsRest() const { return place == "r"; }

    std::string place, value, dots, accidental, marks;
};

/// The heads and rests that read on a staff, from left to right and in each column from the bottom up.
std::vector<NoteWord> NotesOfStaff(const CLocMgrSet& set, int staff);

/// The indices of the words that stand for each other: as many at the same place as their order allows.
std::vector<std::pair<int, int>> AlignNotes(const std::vector<NoteWord>& expected, const std::vector<NoteWord>& found);

struct NamedSymbol
{
    std::string name;
    CRect rect;
};

/// Dynamics, pedal marks, ornaments and whatever else the words of notes do not tell.
std::vector<NamedSymbol> OtherSymbols(const CLocMgrSet& set);

} // namespace vx
