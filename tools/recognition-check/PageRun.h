#pragma once

#include "NoteReading.h"
#include "Recognition/PageRecognizer.h"
#include "Recognition/job/PageImages.h"

#include <string>

namespace vx {

/// Reads a page as the program does, straightened when the recogniser asks for it, and with pedal and bowing marks. The
/// observer is called after each pass of the run that counts. In the page a set bit is paper.
using PassObserver = std::function<void(const char* pass, const CPageRecognizer& recognizer, const ToolkitImage& page)>;
PageOutcome RunPage(ToolkitImage page, const PassObserver& observer);
PageOutcome RunPage(PageImages images, const PassObserver& observer); ///< a coarse grey page is enlarged, too

/// What a page holds, in the words of the files of expected results.
struct PageReading
{
    struct System
    {
        std::string staves;            ///< the number of lines of each, such as "5 5 1"
        std::vector<std::string> bars; ///< the barline at the end of each: | || |. .|: :|. :|.|:
    };
    std::vector<System> systems;
    /// For each staff its clefs (G F C2 C3 C4 drum), keys (3# 2b 0) and times (3/4 C cut), from left to right.
    std::vector<std::vector<std::string>> signs;
    std::vector<std::vector<NoteWord>> notes; ///< for each staff
    /// The names of all other symbols of the page, sorted.
    std::vector<std::string> symbols;

    static PageReading Of(const CPageRecognizer& recognizer);
    /// A line for each system: its staves, a tab, its barlines.
    static PageReading FromText(const std::string& bars, const std::string& signs = {}, const std::string& notes = {});
    /// From NAME.bars, and from NAME.signs and NAME.notes, which have a line for each staff. A line of NAME.symbols,
    /// which is written by hand, says how often a symbol stands on the page: "6 mf".
    static PageReading Expected(const std::string& pathWithoutEnding);
    std::string BarsText() const;
    std::string SignsText() const;
    std::string NotesText() const;
    std::string SymbolsText() const;
};

/// How much of what was expected has been found.
struct Tally
{
    int expected = 0;
    int right = 0;
    int invented = 0;

    void operator+=(const Tally& other)
    {
        expected += other.expected, right += other.right, invented += other.invented;
    }
    /// What is invented counts against it like what is missing.
    double Percent() const { return expected == 0 ? 100 : 100.0 * right / (expected + invented); }
};

struct PageScore
{
    Tally staves, systems, barlines, kinds, clefs, keys, times;
    Tally notes;                    ///< heads at the right position
    Tally values;                   ///< of all heads, those that also have the right length
    Tally accidentals, dots, marks; ///< on the right head
    Tally rests, symbols;

    static PageScore Of(const PageReading& expected, const PageReading& found);
    void operator+=(const PageScore& other);
};

} // namespace vx
