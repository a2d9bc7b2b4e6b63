#include "Recognition/ocr/VerseRows.h"

#include "Recognition/ocr/OcrTexts.h"

#include <algorithm>

namespace vx {

namespace {

constexpr const char* BelowBaseline = "gjpqyQ,;()_$@/";
constexpr double LeastStep = 0.6; // of the pitch, before a row counts as the next one

int HeightOf(const VerseLine& line) { return BoundsOfLine(*line.words).Height(); }

/// Their words stand beside each other.
bool ArePiecesOfOneLine(const VerseLine& first, const VerseLine& second)
{
    const auto isAboveWord = [&](const SymbolResult& word) {
        return std::any_of(second.words->begin(), second.words->end(), [&](const SymbolResult& other) {
            return word.rect.left < other.rect.right && other.rect.left < word.rect.right;
        });
    };
    return std::abs(second.distance - first.distance) < HeightOf(first) / 2 &&
           std::none_of(first.words->begin(), first.words->end(), isAboveWord);
}

} // namespace

void VerseRows::Learn(const VerseLine& line)
{
    Found& found = learned[line.number];
    if (found.verses > 0 && ArePiecesOfOneLine(found.last, line))
        return;
    const int step = line.distance - found.last.distance;
    if (found.verses > 0 && step >= HeightOf(line) / 2 && (pitch == 0 || step < pitch))
        pitch = step;
    found = {found.verses + 1, line};
    Staff& staff = staves.emplace(line.staff, Staff{line.distance, line.distance}).first->second;
    staff = {std::min(staff.first, line.distance), std::max(staff.last, line.distance),
             std::max(staff.verses, found.verses)};
}

bool VerseRows::HasRowNear(const VerseLine& line, int tolerance) const
{
    const auto staff = staves.find(line.staff);
    return staff != staves.end() && line.distance >= staff->second.first - tolerance &&
           line.distance <= staff->second.last + tolerance;
}

int VerseRows::Place(const VerseLine& line, int room)
{
    Found& found = placed[line.number];
    if (found.verses > 0 && ArePiecesOfOneLine(found.last, line))
        return SameRow;
    int silent = 0;
    if (const auto staff = staves.find(line.staff); pitch > 0 && staff != staves.end()) {
        const int next = found.verses > 0 ? found.last.distance + pitch : staff->second.first;
        const auto countRows = [&](int pixels) { return int(pixels + (1 - LeastStep) * pitch) / pitch; };
        // Engravers move all verses of a system together, but a system with as many as any other has no silent one.
        const int missing = staff->second.verses - std::max(learned[line.number].verses, found.verses + 1);
        silent = std::max(std::min({countRows(line.distance - next), countRows(room), missing}), 0);
    }
    found = {found.verses + silent + 1, line};
    return silent;
}

int BaselineOf(const LineResult& line)
{
    std::vector<int> bottoms;
    for (const SymbolResult& word : line)
        if (CountLettersAndDigits(word.Recognized) > 0 && word.Recognized.FindAnyOf(BelowBaseline) < 0)
            bottoms.push_back(word.rect.bottom);
    if (bottoms.empty())
        return BoundsOfLine(line).bottom;
    std::nth_element(bottoms.begin(), bottoms.begin() + long(bottoms.size() / 2), bottoms.end());
    return bottoms[bottoms.size() / 2];
}

} // namespace vx
