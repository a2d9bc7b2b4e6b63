/*
 * Reads ties, slurs, hairpins, tuplets and endings from a recognised score as SpannerWords and
 * compares them with those of a text file. RecognizedSpanners runs the recognition job on a page
 * and passes its score to SpannersOf, ExpectedSpanners reads the file, and SpannerScore::Of
 * matches the two lists. Places are a system's number plus a fraction of its width, so they do not
 * depend on the size of the image.
 */
#include "SpannerReading.h"

#include "Framework/Dialogs/MultithreadProgressDlg.h"
#include "Recognition/job/RecogManager.h"
#include "Score/Chunks/Notes/NoteChunk.h"
#include "Score/Chunks/Notes/StemChunk.h"
#include "Score/Chunks/Signs/BarlineChunk.h"
#include "Score/Chunks/Spanners/HairpinChunkData.h"
#include "Score/Chunks/Spanners/TieChunkData.h"
#include "Score/Chunks/Spanners/TupletChunkData.h"
#include "Score/Measure.h"
#include "Score/Part.h"
#include "Score/Score.h"
#include "Score/ScoreDocument.h"
#include "Score/Staff.h"
#include "Score/System.h"
#include "Score/SystemManager.h"

#include <cmath>
#include <fstream>

namespace vx {

namespace {

// In a system 2000 pixels wide these allow 16 pixels for a note and 40 for a barline.
constexpr double SameNote = 0.008, SameBarline = 0.02; // of the width of a system

/// Turns columns of the page into places.
class PagePlaces
{
public:
    explicit PagePlaces(const CSystemManager& part)
    {
        // What the score calls a system is a single bar here. A bar whose top lies below the
        // bottom of the current row starts a new row; any other extends that row to its right
        // edge. The bars must therefore come in reading order, and a bar's index must be its
        // position in this list, as At looks it up by that.
        for (const auto& bar : part.GetSystems()) {
            const CRect rect = RectOf(*bar);
            if (systems.empty() || rect.top > systems.back().bottom)
                systems.push_back(rect);
            systems.back().right = rect.right;
            systemOfBar.push_back(int(systems.size()) - 1);
        }
    }

    double Of(const CDurationChunk& chunk) const { return Of(chunk, chunk.GetRecogRect()); }
    double Of(const CNoteBaseChunk& note) const { return Of(*note.GetStem(), note.GetRecogRect()); }
    double StartOf(const CSystem& bar) const { return At(bar, RectOf(bar).left); }
    double EndOf(const CSystem& bar) const { return At(bar, RectOf(bar).right); }

private:
    static CRect RectOf(const CSystem& bar) { return bar.GetMeasure(0)->GetRecogRect().rect; }
    double Of(const CDurationChunk& chunk, const RecogRect& place) const
    {
        return At(chunk.GetMeasure()->GetSystem(), place.rect.Center().x);
    }
    double At(const CSystem& bar, int x) const
    {
        // In row 1, starting at x 200 and 2000 wide, x 1200 gives 1.5. The end of one row and the
        // start of the next are the same number.
        const int system = systemOfBar[bar.GetIndex()];
        return system + double(x - systems[system].left) / systems[system].Width();
    }

    std::vector<CRect> systems;
    std::vector<int> systemOfBar;
};

std::optional<SpannerWord> WordOf(const CLongChunkData& spanner, const PagePlaces& places)
{
    const int staff = spanner.GetStaff()->GetIndex();
    // A complete tie is placed by its two notes, so it is handled before the test for covered
    // chunks. An incomplete one goes on to the tests below.
    if (const auto* tie = dynamic_cast<const CTieChunkData*>(&spanner); tie != nullptr && tie->IsComplete())
        return {{"tie", staff, places.Of(*tie->GetStartNote()), places.Of(*tie->GetEndNote()),
                 tie->GetStartPosition() - NotePositionAt(4)}};
    // Also guards front() and back(), which need at least one covered chunk.
    if (spanner.IsHidden() || spanner.GetCovered().empty())
        return std::nullopt;
    const double from = places.Of(*spanner.GetCovered().front()), to = places.Of(*spanner.GetCovered().back());
    if (spanner.tag == tags::Slur)
        return {{"slur", staff, from, to, 0}};
    if (spanner.tag == tags::Hairpin)
        return {{"hairpin", staff, from, to, spanner.GetKind() == CHairpinChunkData::Crescendo ? 1 : -1}};
    if (const auto* tuplet = dynamic_cast<const CTupletChunkData*>(&spanner))
        return {{"tuplet", staff, from, to, tuplet->GetActualCount()}};
    return std::nullopt;
}

bool AreSame(const SpannerWord& expected, const SpannerWord& found)
{
    const double near = expected.kind == "ending" ? SameBarline : SameNote;
    // An ending without bit 0, such as value 2, may lack its close in the found score, where to is
    // then 0. With value 1 or 3 the end has to match.
    const bool mayStayOpen = expected.kind == "ending" && (expected.value & 1) == 0;
    return expected.kind == found.kind && expected.staff == found.staff && expected.value == found.value &&
           std::abs(expected.from - found.from) <= near &&
           (std::abs(expected.to - found.to) <= near || (mayStayOpen && found.to == 0));
}

// Looser than AreSame: the value is ignored, and a hairpin may be one staff off. Taking the larger
// of from and to treats an open ending, whose to is 0, as the point where it starts.
bool Overlap(const SpannerWord& a, const SpannerWord& b)
{
    return a.kind == b.kind && a.from <= std::max(b.from, b.to) + SameNote &&
           b.from <= std::max(a.from, a.to) + SameNote &&
           (a.staff == b.staff || (a.kind == "hairpin" && std::abs(a.staff - b.staff) == 1));
}

} // namespace

SpannerWords ExpectedSpanners(const std::string& path)
{
    SpannerWords words;
    std::ifstream file(path + ".spanners");
    // Reading stops at the first entry that does not parse; a file that cannot be opened gives an
    // empty list.
    for (SpannerWord word; file >> word.kind >> word.staff >> word.from >> word.to >> word.value;)
        words.push_back(word);
    return words;
}

SpannerWords SpannersOf(const CScore& recognized)
{
    const CSystemManager& part = recognized.GetParts().front()->GetSystemManager();
    const PagePlaces places(part);
    SpannerWords words;
    for (const auto& staff : part.GetStaves())
        for (const auto& spanner : staff->GetSpanners())
            if (const std::optional<SpannerWord> word = WordOf(*spanner, places))
                words.push_back(*word);
    bool isInEnding = false;
    for (const auto& bar : part.GetSystems()) {
        if (const uint32_t numbers = bar->GetStartBarline()->GetStartingEndings()) {
            words.push_back({"ending", 0, places.StartOf(*bar), 0, int(numbers)});
            isInEnding = true;
        }
        // The start is looked at first, so an ending of one bar closes in that bar. The flag
        // ensures that back() is an ending still open; a close without one is ignored.
        if (bar->GetEndBarline()->ClosesEnding() && std::exchange(isInEnding, false))
            words.back().to = places.EndOf(*bar);
    }
    return words;
}

SpannerWords RecognizedSpanners(const std::string& path)
{
    const CRecogList list{{{"page", {CRecogItem{path}}}}};
    CScoreDocument document;
    CRecogManager job(document.GetScore(), list);
    // Answers every message with 0, so the run does not wait for a user.
    job.tellUser = [](const CString&, uint32_t) { return 0; };
    CMultithreadProgressDlg progress(1, 1, nullptr);
    // A failed run gives an empty list, just like a page without spanners.
    return job.Run(progress) ? SpannersOf(document.GetScore()) : SpannerWords();
}

SpannerScore SpannerScore::Of(const SpannerWords& expected, SpannerWords found)
{
    SpannerScore score;
    const auto tallyOf = [&](const SpannerWord& word) -> Tally& {
        // The tallies stand in the order of SpannerKinds; a kind not listed there makes at()
        // throw.
        return score.tallies.at(std::find(SpannerKinds.begin(), SpannerKinds.end(), word.kind) - SpannerKinds.begin());
    };
    const auto tell = [&](char sign, const SpannerWord& word) {
        char line[80];
        std::snprintf(line, sizeof line, "  %c %s %d %.3f %.3f %d\n", sign, word.kind.c_str(), word.staff, word.from,
                      word.to, word.value);
        score.mistakes += line;
    };
    // Removes the first word that fits, so each found word is used at most once and a duplicate is
    // left over as invented. It is copied first, because erasing invalidates the iterator.
    const auto take = [&](const SpannerWord& word, auto fits) {
        const auto taken = std::find_if(found.begin(), found.end(), [&](auto& other) { return fits(word, other); });
        const std::optional<SpannerWord> result = taken != found.end() ? std::optional(*taken) : std::nullopt;
        if (result)
            found.erase(taken);
        return result;
    };

    SpannerWords missing;
    for (const SpannerWord& word : expected) {
        ++tallyOf(word).expected;
        if (take(word, AreSame))
            ++tallyOf(word).right;
        else
            missing.push_back(word);
    }
    // Runs only after all exact matches are taken, so that a loose match cannot use up a word
    // another expected one needs. A tuplet of 3 read as 5 gives a '-' and a '?' line and counts as
    // missing, but not as invented too.
    for (const SpannerWord& word : missing) {
        tell('-', word);
        if (const std::optional<SpannerWord> misread = take(word, Overlap))
            tell('?', *misread);
    }
    for (const SpannerWord& word : found) {
        ++tallyOf(word).invented;
        tell('+', word);
    }
    return score;
}

void SpannerScore::operator+=(const SpannerScore& other)
{
    for (size_t i = 0; i < tallies.size(); ++i)
        tallies[i] += other.tallies[i];
    mistakes += other.mistakes;
}

} // namespace vx
