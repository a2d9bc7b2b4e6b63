/*
 * Turns what the recognizer has located into words that can be compared with expected ones. Heads,
 * rests and grace notes of a staff are gathered with their places, sorted into columns and written
 * as NoteWords; the remaining symbols become names with rectangles. AlignNotes then pairs expected
 * and found words in order, so that one missed note does not shift the comparison of those after
 * it.
 */
#include "NoteReading.h"

#include "Recognition/marks/Articulations.h"
#include "Score/ScoreUnits.h"

#include <climits>
#include <map>
#include <regex>

namespace vx {

namespace {

// Looked up with at(), so an accidental code that has no row here throws.
const std::map<int, const char*> AccidentalWords = {
    {AccidentalCode::None, ""},   {AccidentalCode::Natural, "n"},     {AccidentalCode::Flat, "b"},
    {AccidentalCode::Sharp, "#"}, {AccidentalCode::DoubleFlat, "bb"}, {AccidentalCode::DoubleSharp, "x"},
};
// The order of the rows is the order of the marks in a word. Marks are compared as text, so
// expected words must keep it too: "^!^>" matches, "^>^!" does not.
constexpr std::pair<std::uint32_t, const char*> MarkWords[] = {
    {NoteMark::StaccatoAbove, "^!"}, {NoteMark::TenutoAbove, "^-"},   {NoteMark::AccentAbove, "^>"},
    {NoteMark::FermataAbove, "^f"},  {NoteMark::StaccatoBelow, "_!"}, {NoteMark::TenutoBelow, "_-"},
    {NoteMark::AccentBelow, "_>"},   {NoteMark::FermataBelow, "_f"},
};

/// As LilyPond calls them, with which most of the pages are made.
constexpr std::pair<std::uint32_t, const char*> RareMarkNames[] = {
    {NoteMark::UpBow, "upbow"},
    {NoteMark::DownBow, "downbow"},
    {NoteMark::StrongAccentAbove, "marcato"},
    {NoteMark::StrongAccentBelow, "marcato"},
    {NoteMark::InvertedMordentAbove, "prall"},
    {NoteMark::InvertedMordentBelow, "prall"},
    {NoteMark::MordentAbove, "mordent"},
    {NoteMark::MordentBelow, "mordent"},
    {NoteMark::Turn, "turn"},
};
constexpr std::uint32_t NamedMarks()
{
    std::uint32_t marks = NoteMark::None;
    for (const auto& row : MarkWords)
        marks |= row.first;
    for (const auto& row : RareMarkNames)
        marks |= row.first;
    return marks;
}
// Holds only if the two tables together cover every bit below AfterLast, so a new mark without a
// row in either stops the build.
static_assert(NamedMarks() == NoteMark::AfterLast - 1, "a mark has no name in RareMarkNames");

// The rectangle of the chord decides the column of a word, and the position its height within that
// column.
struct PlacedWord
{
    CRect chord;
    int position;
    NoteWord word;
};

// Codes up to 2 give "1"; from there each step doubles the number: 3 gives "2", 4 gives "4", 5
// gives "8".
std::string ValueWord(int durationCode) { return std::to_string(1 << std::max(0, durationCode - 2)); }

NoteWord WordOf(const CLocStem& stem, const CLocNote& note)
{
    // One stem can carry open and filled heads of different voices. The duration of the stem then
    // belongs to the filled ones, and an open head is written as a half.
    const bool isHalfAmongQuarters = !note.filled && stem.FilledNotes() > 0;
    const int code = isHalfAmongQuarters ? duration::Half : stem.DurationCode(stem.FreeEnd());
    NoteWord word{std::to_string(note.position - MiddlePosition), ValueWord(code), std::string(stem.dots, '.'),
                  AccidentalWords.at(note.accidental), ""};
    // Marks belong to the stem, so each head of a chord repeats them.
    for (const auto& [mark, text] : MarkWords)
        word.marks += stem.marks & mark ? text : "";
    return word;
}

} // namespace

NoteWord NoteWord::FromText(const std::string& word)
{
    // "-3/8.#^>" splits into "-3", "8", ".", "#" and "^>". The first part takes anything up to the
    // slash, which also admits the "r" of rests. A word that does not fit the form leaves all five
    // parts empty.
    static const std::regex form(R"(([^/]+)/(\d+)(\.*)([#bnx]*)(.*))");
    std::smatch parts;
    std::regex_match(word, parts, form);
    return {parts[1], parts[2], parts[3], parts[4], parts[5]};
}

std::vector<NoteWord> NotesOfStaff(const CLocMgrSet& set, int staff)
{
    std::vector<PlacedWord> placed;
    // A note may read on a staff other than that of its stem, by its staffShift, so the stems of
    // both neighbours are searched as well. The bounds keep to existing staves: staff 0 of 3 looks
    // at 0 and 1.
    for (int other = std::max(staff - 1, 0); other <= std::min(staff + 1, set.StaffCount() - 1); ++other)
        for (const CLocStem& stem : set.StaffData(other).stems)
            for (const CLocNote& note : stem.notes)
                if (other + note.staffShift == staff)
                    placed.push_back({stem.notesRect, note.position, WordOf(stem, note)});
    // Rests get the lowest possible position, which puts them before the heads of their column.
    for (int i = 0; i < set.rests.GetCount(); ++i)
        if (const CLocMgr::TLocMgrData& rest = set.rests.GetAt(i); rest.staff == staff)
            placed.push_back({rest.rect,
                              INT_MIN,
                              {"r", ValueWord(rest.value), std::string(set.rests.CountDots(rest), '.'), "", ""}});
    for (int i = 0; i < set.graceNotes.GetCount(); ++i)
        if (const CLocMgrGraceNotes::Record& grace = set.graceNotes.NoteAt(i); grace.staff == staff)
            placed.push_back({grace.rect,
                              grace.value,
                              {std::to_string(grace.value - MiddlePosition), ValueWord(grace.code), "",
                               AccidentalWords.at(grace.accidental), ""}});

    // The voices of a column stand above each other, or touch.
    std::stable_sort(placed.begin(), placed.end(), [](auto& a, auto& b) { return a.chord.left < b.chord.left; });
    // A column takes in each chord that begins no more than 2 pixels after the right edge of its
    // first: with a first chord from 100 to 112, one at 114 joins and one at 115 starts the next
    // column. This relies on the sort by left edge above. The inner sort is stable, so words at
    // equal positions stay in left-to-right order.
    for (auto first = placed.begin(), end = first; first != placed.end(); first = end) {
        end = std::find_if(first, placed.end(), [&](auto& other) { return other.chord.left > first->chord.right + 2; });
        std::stable_sort(first, end, [](auto& a, auto& b) { return a.position < b.position; });
    }
    std::vector<NoteWord> words;
    for (const PlacedWord& entry : placed)
        words.push_back(entry.word);
    return words;
}

std::vector<NamedSymbol> OtherSymbols(const CLocMgrSet& set)
{
    std::vector<NamedSymbol> symbols;
    // With an empty name the value of each symbol becomes its name, as for fingerings, where the
    // number is what has to be compared.
    const auto addAll = [&](const CLocMgr& kind, const std::string& name) {
        for (int i = 0; i < kind.GetCount(); ++i)
            symbols.push_back({name.empty() ? std::to_string(kind.GetAt(i).value) : name, kind.GetAt(i).rect});
    };
    for (const CDynamicSymbol* mark : set.dynamics.all)
        addAll(*mark, mark->Name());
    addAll(set.pedalPed, "Ped");
    addAll(set.pedalStar, "*");
    addAll(set.trills, "tr");
    addAll(set.measureRepeats, "%");
    addAll(set.breathMarks, "breath");
    addAll(set.fingerings, "");
    for (int i = 0; i < set.multiMeasureRests.GetCount(); ++i)
        symbols.push_back(
            {"R" + std::to_string(set.multiMeasureRests.GetAt(i).value), set.multiMeasureRests.GetAt(i).rect});
    for (int i = 0; i < set.rehearsalMarks.GetCount(); ++i)
        symbols.push_back(
            {"[" + set.rehearsalMarks.MarkAt(i).text.ToStdString() + "]", set.rehearsalMarks.GetAt(i).rect});
    for (const CRect& arpeggio : set.arpeggios.Rects())
        symbols.push_back({"arpeggio", arpeggio});
    for (int staff = 0; staff < set.StaffCount(); ++staff)
        for (const CLocStem& stem : set.StaffData(staff).stems) {
            if (stem.tremoloStrokes > 0)
                symbols.push_back({"tremolo" + std::to_string(stem.tremoloStrokes), stem.tremoloRect});
            // A stem adds one symbol for each of its rare marks. Those above and below share a
            // name, so the side does not count in the comparison.
            for (const auto& [mark, name] : RareMarkNames)
                if (stem.marks & mark)
                    symbols.push_back({name, stem.markRects[MarkIndex(mark)]});
        }
    return symbols;
}

std::vector<std::pair<int, int>> AlignNotes(const std::vector<NoteWord>& expected, const std::vector<NoteWord>& found)
{
    constexpr int SamePlace = 8; // outweighs the rest of a word
    const int rows = int(expected.size()), columns = int(found.size());
    // Words at different places score 0 and are never paired; the same place scores 8, and an
    // identical word 9.
    const auto likeness = [&](int i, int j) {
        return expected[i].place != found[j].place ? 0 : SamePlace + (expected[i].Text() == found[j].Text());
    };
    // best[i][j] is the highest total for the expected words from i on and the found words from j
    // on. The extra row and column stay 0 for an exhausted list, and filling from the end makes
    // each cell's three successors ready in time.
    std::vector best(rows + 1, std::vector<int>(columns + 1));
    for (int i = rows - 1; i >= 0; --i)
        for (int j = columns - 1; j >= 0; --j)
            best[i][j] = std::max({best[i + 1][j], best[i][j + 1], best[i + 1][j + 1] + likeness(i, j)});
    std::vector<std::pair<int, int>> pairs;
    // Follows the best total from the start and pairs two words only where the pair is part of it.
    // Otherwise it skips the side whose loss costs nothing: for "0/4 1/4" against "1/4" the first
    // expected word is passed over, and the pair is (1, 0).
    for (int i = 0, j = 0; i < rows && j < columns;)
        if (likeness(i, j) > 0 && best[i][j] == best[i + 1][j + 1] + likeness(i, j))
            pairs.emplace_back(i++, j++);
        else
            ++(best[i][j] == best[i + 1][j] ? i : j);
    return pairs;
}

} // namespace vx
