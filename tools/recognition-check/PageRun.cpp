/*
 * Runs the recognizer on a page, puts its result into plain words and scores them against expected
 * ones. PageReading is the common form: Of fills it from the recognizer, Expected and FromText
 * from text files, and the Text methods write it out again. PageScore::Of compares two readings,
 * mostly by the longest common sequence of words, while notes are first aligned by place. The
 * words built here must therefore be spelled as in the expectation files.
 */
#include "PageRun.h"

#include "Framework/Dialogs/ProgressInterface.h"
#include "Recognition/job/PageImages.h"
#include "Score/Chunks/Signs/ClefKinds.h"

#include <fstream>
#include <map>
#include <sstream>

namespace vx {

namespace {

// Indexed by the value of a barline and by BarlineStyle, so the order must follow those numbers.
const char* const StyleWords[] = {"", "|", "||", "|.", ".|:", ":|.", ":|.|:"};

std::vector<std::string> Words(const std::string& text)
{
    std::istringstream stream(text);
    std::vector<std::string> words;
    for (std::string word; stream >> word;)
        words.push_back(word);
    return words;
}

/// The length of the longest sequence that both lists hold in the same order.
int CommonLength(const std::vector<std::string>& a, const std::vector<std::string>& b)
{
    // before[j] is the result for the words of a handled so far and the first j words of b, so two
    // rows are enough. "4 2 3" and "4 3" have 2 in common. The additional first column stays 0 and
    // also answers for an empty list.
    std::vector<int> before(b.size() + 1), row = before;
    for (const std::string& word : a) {
        for (size_t j = 0; j < b.size(); ++j)
            row[j + 1] = word == b[j] ? before[j] + 1 : std::max(row[j], before[j + 1]);
        before = row;
    }
    return before.back();
}

Tally Compare(const std::vector<std::string>& expected, const std::vector<std::string>& found)
{
    // Only a surplus in number counts as invented: with "G 2b" expected and "G 3b" found, 1 of 2
    // is right and none invented. When fewer are found, the unsigned difference becomes negative
    // as an int, and max makes it 0.
    return {int(expected.size()), CommonLength(expected, found), std::max(0, int(found.size() - expected.size()))};
}

std::string FileText(const std::string& path)
{
    std::ostringstream text;
    // A file that can't be opened gives an empty text, so a missing expectation reads as nothing
    // expected.
    text << std::ifstream(path).rdbuf();
    return text.str();
}

/// Its letter, with the line where it isn't the usual one, and an 8 where that stands: "G", "C3", "F8".
std::string WordOfClef(int kind)
{
    if (kind == ClefCode::Soprano)
        return "C1";
    const auto clef = std::find_if(std::begin(ClefKinds), std::end(ClefKinds),
                                   [=](const ClefKind& known) { return known.kind == kind; });
    if (clef == std::end(ClefKinds))
        return "unknown";
    if (!clef->HasPitches())
        return clef->kind == CClefChunk::Percussion ? "drum" : clef->sign;
    // The usual line is 2 for G and 4 for F. Other signs have none, so a C clef names its line, as
    // in "C3". The 8 stands in front for an octave up and behind for an octave down: "8G", "G8".
    const bool isUsualLine = clef->LineNumber() == (clef->HasSign("G") ? 2 : clef->HasSign("F") ? 4 : 0);
    return (clef->octaveChange > 0 ? "8" : "") + std::string(clef->sign) +
           (isUsualLine ? "" : std::to_string(clef->LineNumber())) + (clef->octaveChange < 0 ? "8" : "");
}

std::vector<std::string> SignsOfStaff(const CLocMgrSet& set, int staff)
{
    // Sorts the signs from left to right by their left edge. At equal edges they keep the order of
    // insertion: clef, key, time.
    std::multimap<int, std::string> byColumn;
    for (int i = 0; i < set.clefs.GetCount(); ++i)
        if (const auto& clef = set.clefs.GetAt(i); clef.staff == staff)
            byColumn.emplace(clef.rect.left, WordOfClef(clef.value & ClefCode::KindBits));
    // Three flats become "3b", two sharps "2#", and a signature without accidentals just "0".
    for (int i = 0; i < set.keySignatures.GetCount(); ++i)
        if (const auto& key = set.keySignatures.EntryAt(i); key.staff == staff)
            byColumn.emplace(key.rect.left, std::to_string(key.Count()) + (key.Count() == 0 ? ""
                                                                           : key.flat       ? "b"
                                                                                            : "#"));
    for (int i = 0; i < set.timeSignatures.GetCount(); ++i) {
        const auto& time = set.timeSignatures.EntryAt(i);
        const std::string numbers = std::to_string(time.numerator) + "/" + std::to_string(time.denominator);
        // A time signature is listed under the first staff of its system, whichever staff it was
        // recorded on, so expectations name it there only. A numerator of 0 stands for the signs:
        // "0/4" becomes "C" and "0/2" becomes "cut".
        if (set.SystemOfStaff(time.staff).first == staff && !set.timeSignatures.IsTrailingCourtesy(time))
            byColumn.emplace(time.rect.left, numbers == "0/4" ? "C" : numbers == "0/2" ? "cut" : numbers);
    }
    std::vector<std::string> signs;
    for (const auto& [column, word] : byColumn)
        signs.push_back(word);
    return signs;
}

/// The tally that a sign counts for.
Tally PageScore::*KindOfSign(const std::string& word)
{
    // Times must be tested first, since "C" and "cut" would otherwise pass for clefs. Of the rest,
    // words made only of digits, # and b are keys, and whatever remains is a clef, "drum" and
    // "unknown" included.
    if (word == "C" || word == "cut" || word.find('/') != std::string::npos)
        return &PageScore::times;
    const bool isKey = word.find_first_not_of("0123456789#b") == std::string::npos; // clefs may begin with an 8
    return isKey ? &PageScore::keys : &PageScore::clefs;
}

void CompareNotes(const std::vector<NoteWord>& expected, const std::vector<NoteWord>& found, PageScore& score)
{
    // The words are aligned once and each feature is measured on the same pairs, so a wrong
    // accidental does not cost the note its place.
    const std::vector<std::pair<int, int>> pairs = AlignNotes(expected, found);
    // The feature of a word is empty when the word does not count.
    const auto tally = [&](auto feature) {
        const auto counts = [&](const NoteWord& word) { return !feature(word).empty(); };
        Tally tally{int(std::count_if(expected.begin(), expected.end(), counts)), 0,
                    int(std::count_if(found.begin(), found.end(), counts))};
        // Invented starts as the number of found words that have the feature, and each pair in
        // which both have it takes one off. A flat read for a sharp is thus one expected, none
        // right and none invented, while an accidental on a note that should have none remains
        // invented.
        for (const auto& [i, j] : pairs)
            if (counts(expected[i]) && counts(found[j]))
                tally.right += feature(expected[i]) == feature(found[j]), --tally.invented;
        return tally;
    };
    // Each feature returns an empty text for words outside its group, which keeps rests out of
    // notes and values, and notes out of rests.
    score.notes += tally([](const NoteWord& word) { return word.IsRest() ? "" : word.place; });
    score.values += tally([](const NoteWord& word) { return word.IsRest() ? "" : word.value + word.dots; });
    score.rests += tally([](const NoteWord& word) { return word.IsRest() ? word.value + word.dots : ""; });
    score.accidentals += tally([](const NoteWord& word) { return word.accidental; });
    score.dots += tally([](const NoteWord& word) { return word.dots; });
    score.marks += tally([](const NoteWord& word) { return word.marks; });
}

} // namespace

PageOutcome RunPage(ToolkitImage page, const PassObserver& observer)
{
    return RunPage(PageImages{std::move(page), {}}, observer);
}

PageOutcome RunPage(PageImages images, const PassObserver& observer)
{
    CPageRecognizer recognizer;
    // OtherSymbols lists pedal marks and bowings, so both options are switched on before the run.
    recognizer.Options().pedals = recognizer.Options().bowingMarks = true;
    CProgressInterface progress;
    RecogPageRequest request;
    // Must be set before Recognize, which reports the passes while it runs. The lambda refers to
    // locals of this call, and the observer gets the live recognizer, so it must copy what it
    // wants to keep.
    recognizer.onPassDone = [&](const char* pass) { observer(pass, recognizer, images.bilevel); };
    return images.Recognize(recognizer, request, progress);
}

PageReading PageReading::Of(const CPageRecognizer& recognizer)
{
    const StaffTable& table = recognizer.Staves();
    const CLocMgrBarline& barlines = recognizer.Symbols().barlines;
    PageReading reading;
    for (int staff = 0; staff < recognizer.Symbols().StaffCount(); ++staff) {
        reading.signs.push_back(SignsOfStaff(recognizer.Symbols(), staff));
        reading.notes.push_back(NotesOfStaff(recognizer.Symbols(), staff));
    }
    for (const NamedSymbol& symbol : OtherSymbols(recognizer.Symbols()))
        reading.symbols.push_back(symbol.name);
    std::sort(reading.symbols.begin(), reading.symbols.end());
    for (const StaffRange& range : table.Systems()) {
        System& system = reading.systems.emplace_back();
        // Describes a system by the line counts of its staves: two staves of five lines above one
        // of a single line give "5 5 1".
        for (int i = range.first; i < range.end; ++i)
            system.staves += (i > range.first ? " " : "") + std::to_string(table[i].LineCount());

        // The end of the staff closes a bar, unless a barline near it has done so.
        const StaffRecord& staff = table[range.first];
        int lastX = 0;
        // Only barlines of the first staff are taken, so that one running through the whole system
        // counts once. lastX ends as the left edge of the last one listed, measured from the start
        // of the staff.
        for (int i = 0; i < barlines.GetCount(); ++i)
            if (const auto& barline = barlines.BarlineAt(i); barline.staff == range.first && !barline.markerOnly) {
                system.bars.push_back(StyleWords[barline.value]);
                lastX = barline.rect.left;
            }
        // A rest of at least four staff spaces is a bar left open. On a staff 1000 long with
        // spaces of 10, a last barline at 950 leaves 50 and adds a single one; at 970 only 30 are
        // left and nothing is added. Without any barline the whole length counts.
        if (staff.xEnd - staff.xStart - lastX >= 4 * staff.space)
            system.bars.push_back(StyleWords[int(BarlineStyle::Single)]);
    }
    return reading;
}

PageReading PageReading::Expected(const std::string& path)
{
    PageReading reading = FromText(FileText(path + ".bars"), FileText(path + ".signs"), FileText(path + ".notes"));
    std::ifstream symbols(path + ".symbols");
    std::string name;
    // Each entry is a count and a name without blanks: "3 tr" adds "tr" three times. Reading stops
    // at the first entry that does not fit.
    for (size_t count = 0; symbols >> count >> name;)
        reading.symbols.insert(reading.symbols.end(), count, name);
    // The same order as in Of, without which the common sequence of the two lists would come out
    // too short.
    std::sort(reading.symbols.begin(), reading.symbols.end());
    return reading;
}

PageReading PageReading::FromText(const std::string& bars, const std::string& signs, const std::string& notes)
{
    PageReading reading;
    std::istringstream stream(bars), signLines(signs), noteLines(notes);
    // The number of the line is the number of the staff, so an empty line must still add an empty
    // staff, here and for the signs.
    for (std::string line; std::getline(noteLines, line);) {
        reading.notes.emplace_back();
        for (const std::string& word : Words(line))
            reading.notes.back().push_back(NoteWord::FromText(word));
    }
    for (std::string line; std::getline(signLines, line);)
        reading.signs.push_back(Words(line));
    // "5 5", a tab and "| |." is a system of two staves with two barlines. A line without a tab is
    // skipped.
    for (std::string line; std::getline(stream, line);)
        if (const size_t tab = line.find('\t'); tab != std::string::npos)
            reading.systems.push_back({line.substr(0, tab), Words(line.substr(tab))});
    return reading;
}

std::string PageReading::SignsText() const
{
    std::string text;
    // A staff without signs still gives its line, which keeps the line numbers equal to the staff
    // numbers when the text is read back.
    for (const std::vector<std::string>& staff : signs) {
        for (size_t i = 0; i < staff.size(); ++i)
            text += (i == 0 ? "" : " ") + staff[i];
        text += "\n";
    }
    return text;
}

std::string PageReading::NotesText() const
{
    std::string text;
    for (const std::vector<NoteWord>& staff : notes) {
        for (size_t i = 0; i < staff.size(); ++i)
            text += (i == 0 ? "" : " ") + staff[i].Text();
        text += "\n";
    }
    return text;
}

std::string PageReading::SymbolsText() const
{
    std::string text;
    // Counts runs of equal names and so needs the list sorted: p, p, tr gives "2 p" and "1 tr".
    for (auto first = symbols.begin(), end = first; first != symbols.end(); first = end) {
        end = std::upper_bound(first, symbols.end(), *first);
        text += std::to_string(end - first) + " " + *first + "\n";
    }
    return text;
}

std::string PageReading::BarsText() const
{
    std::string text;
    for (const System& system : systems) {
        text += system.staves;
        for (size_t i = 0; i < system.bars.size(); ++i)
            text += (i == 0 ? "\t" : " ") + system.bars[i];
        text += "\n";
    }
    return text;
}

PageScore PageScore::Of(const PageReading& expected, const PageReading& found)
{
    const auto systemsOf = [](const PageReading& reading) {
        std::vector<std::string> systems;
        for (const PageReading::System& system : reading.systems)
            systems.push_back(system.staves);
        return systems;
    };
    // Joins the staves of all systems, so that wrong grouping does not count against them. If "5
    // 5" is expected and two systems of "5" are found, both staves are right but no system is.
    const auto stavesOf = [](const PageReading& reading) {
        std::string all;
        for (const PageReading::System& system : reading.systems)
            all += system.staves + " ";
        return Words(all);
    };
    PageScore score;
    score.systems = Compare(systemsOf(expected), systemsOf(found));
    score.staves = Compare(stavesOf(expected), stavesOf(found));
    // Systems are compared by their index, without alignment. One that is missing on either side
    // is taken as having no bars.
    for (size_t i = 0; i < std::max(expected.systems.size(), found.systems.size()); ++i) {
        const auto barsOf = [i](const PageReading& reading) {
            return i < reading.systems.size() ? reading.systems[i].bars : std::vector<std::string>();
        };
        const Tally kinds = Compare(barsOf(expected), barsOf(found));
        // Barlines are judged by number alone, and kinds only among as many as both sides have.
        // With 5 expected, 4 found and 3 in common, barlines are 4 of 5 and kinds 3 of 4.
        const int both = std::min(kinds.expected, int(barsOf(found).size()));
        score.barlines += {kinds.expected, both, kinds.invented};
        score.kinds += {both, kinds.right, 0};
    }
    // Staves beyond the expected ones are not scored. Each kind is compared by itself, so a missed
    // clef leaves the tally of the keys alone.
    for (size_t staff = 0; staff < expected.signs.size(); ++staff)
        for (const auto kind : {&PageScore::clefs, &PageScore::keys, &PageScore::times}) {
            const auto signsOf = [&](const PageReading& reading) {
                std::vector<std::string> signs;
                if (staff < reading.signs.size())
                    std::copy_if(reading.signs[staff].begin(), reading.signs[staff].end(), std::back_inserter(signs),
                                 [&](const std::string& word) { return KindOfSign(word) == kind; });
                return signs;
            };
            score.*kind += Compare(signsOf(expected), signsOf(found));
        }
    // Both lists are sorted, so the common length is the number of names they share. Unlike in
    // Compare, each found name without a partner is invented: p, p, tr against p, tr, tr gives 2
    // right, 1 missed and 1 invented.
    const int common = CommonLength(expected.symbols, found.symbols);
    score.symbols = {int(expected.symbols.size()), common, int(found.symbols.size()) - common};
    // A staff that was not found is compared with an empty one, so all its notes count as missed.
    for (size_t staff = 0; staff < expected.notes.size(); ++staff)
        CompareNotes(expected.notes[staff], staff < found.notes.size() ? found.notes[staff] : std::vector<NoteWord>(),
                     score);
    return score;
}

void PageScore::operator+=(const PageScore& other)
{
    // A new tally must be added here as well, or it would stay empty in the totals although the
    // lines of the pages show it.
    staves += other.staves, systems += other.systems, barlines += other.barlines, kinds += other.kinds;
    clefs += other.clefs, keys += other.keys, times += other.times;
    notes += other.notes, values += other.values, rests += other.rests, symbols += other.symbols;
    accidentals += other.accidentals, dots += other.dots, marks += other.marks;
}

} // namespace vx
