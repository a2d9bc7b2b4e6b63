/*
 * Learns from all verse lines of a page where the rows stand and how many there are, then tells
 * for each line how many silent verses to leave above it. Learn fills the rows, the pitch and the
 * counts; Place records what has been assigned, and the queries compare the two. Counts per system
 * go by the number of the staff on the page, and rows by its place in the system. Lines are
 * recognized again by the address of their words, which therefore have to stay where they are.
 */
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
            // Words 40 and 30 pixels wide that share 16 columns stand above each other, as 32 is
            // more than 30. A smaller overlap is put down to slanted or uneven print.
            const int shared = std::min(word.rect.right, other.rect.right) - std::max(word.rect.left, other.rect.left);
            return 2 * shared > std::min(word.rect.Width(), other.rect.Width());
        });
    };
    return std::abs(second.distance - first.distance) < HeightOf(first) / 2 &&
           std::none_of(first.words->begin(), first.words->end(), isAboveWord);
}

} // namespace

void VerseRows::Learn(const VerseLine& line)
{
    Found& found = learned[line.number];
    // A further piece of the same line adds no verse, and the first piece stays the one that later
    // lines are compared with.
    if (found.verses > 0 && ArePiecesOfOneLine(found.last, line))
        return;
    lines.push_back(line);
    // Has to come before the last line is replaced below. The smallest step counts, as a larger
    // one may span a silent verse: distances of 40, 70 and 130 give a pitch of 30.
    const int step = line.distance - found.last.distance;
    if (found.verses > 0 && step >= HeightOf(line) / 2 && (pitch == 0 || step < pitch))
        pitch = step;
    found = {found.verses + 1, line};
    Staff& own = staves.emplace(line.staff, Staff{line.distance, line.distance}).first->second;
    // Starting from the first line keeps the initial zeros out of the range.
    if (lines.size() == 1)
        widest = own;
    for (Staff* const staff : {&own, &widest})
        *staff = {std::min(staff->first, line.distance), std::max(staff->last, line.distance),
                  std::max(staff->verses, found.verses)};
}

bool VerseRows::HasRowNear(const VerseLine& line, int tolerance) const
{
    return IsSung(line.staff) && line.distance >= widest.first - tolerance && line.distance <= widest.last + tolerance;
}

bool VerseRows::HasRoomFor(const VerseLine& line) const
{
    const auto last = placed.find(line.number);
    // Pieces of the last line and learned lines get room even when the count is used up.
    return !IsSung(line.staff) || last == placed.end() || last->second.verses < widest.verses ||
           ArePiecesOfOneLine(last->second.last, line) ||
           std::any_of(lines.begin(), lines.end(), [&](const VerseLine& each) { return each.words == line.words; });
}

std::vector<const LineResult*> VerseRows::LinesOfNextSystem(const VerseLine& line) const
{
    std::vector<const LineResult*> found;
    int number = 0;
    for (const VerseLine& other : lines) {
        if (other.staff != line.staff || other.number <= line.number)
            continue;
        // Lines come from the top down, so the first match settles which system is next.
        if (found.empty())
            number = other.number;
        if (other.number == number)
            found.push_back(other.words);
    }
    return found;
}

bool VerseRows::IsPieceOfLast(const VerseLine& line) const
{
    const auto last = placed.find(line.number);
    return last != placed.end() && ArePiecesOfOneLine(last->second.last, line);
}

int VerseRows::CountHere(const VerseLine& line) const
{
    const auto found = learned.find(line.number), last = placed.find(line.number);
    // The one added is the line itself. With 1 verse learned and 2 placed, silent ones included,
    // it is the third.
    return std::max(found != learned.end() ? found->second.verses : 0,
                    (last != placed.end() ? last->second.verses : 0) + 1);
}

/// Beside the system that has most verses. Engravers move those of a system together, so one that has as many as any
/// other has no silent verse, however far from the staff they stand.
int VerseRows::CountMissing(const VerseLine& line) const
{
    const auto staff = staves.find(line.staff);
    return staff != staves.end() ? std::max(staff->second.verses - CountHere(line), 0) : 0;
}

bool VerseRows::IsOnlyOneOfSeveral(const VerseLine& line) const
{
    return CountHere(line) == 1 && CountMissing(line) > 0;
}

int VerseRows::CountSilentAbove(const VerseLine& line, int room) const
{
    const int missing = CountMissing(line);
    if (missing == 0 || pitch == 0)
        return 0;
    const auto last = placed.find(line.number);
    // Where the next row is due. The staff is known to the map here, since otherwise nothing would
    // be missing.
    const int next = last != placed.end() ? last->second.last.distance + pitch : staves.at(line.staff).first;
    const auto countRows = [&](int pixels) { return int(pixels + (1 - LeastStep) * pitch) / pitch; };
    return std::max(std::min({countRows(line.distance - next), countRows(room), missing}), 0);
}

// The verse counts from 0, so its number plus one includes the silent verses above it.
void VerseRows::Place(const VerseLine& line, int verse) { placed[line.number] = {verse + 1, line}; }

int BaselineOf(const LineResult& line)
{
    std::vector<int> bottoms;
    for (const SymbolResult& word : line)
        if (CountLettersAndDigits(word.Recognized) > 0 && word.Recognized.FindAnyOf(BelowBaseline) < 0)
            bottoms.push_back(word.rect.bottom);
    if (bottoms.empty())
        return BoundsOfLine(line).bottom - BoundsOfLine(line).Height() / 4;
    // The median keeps a single misread box from moving the baseline. Of an even number, the lower
    // on the page of the middle two is taken.
    std::nth_element(bottoms.begin(), bottoms.begin() + long(bottoms.size() / 2), bottoms.end());
    return bottoms[bottoms.size() / 2];
}

} // namespace vx
