// Holds the table of passes in RecognitionPasses.cpp against pages.

#include "Recognition/RecognitionPasses.h"
#include "Framework/Dialogs/ProgressInterface.h"
#include "Framework/Threads/SharedWork.h"
#include "PageRun.h"
#include "Recognition/DrawnPage.h"

#include <gmock/gmock.h>

#include <sys/wait.h>
#include <unistd.h>

#include <sstream>

namespace vx {
namespace {

using Managers = std::vector<CLocMgr*>;

// Ties one bit of Found to the data that belongs to it. Where rectangles in managers don't tell
// the whole story, Forget and Describe add a case of their own for the bit.
struct Kind
{
    std::uint32_t bit;
    const char* name;
    Managers (*managers)(CLocMgrSet&); ///< those that a list of rectangles describes
};
// The position of a kind in this table is also its position in a Digest. Arpeggios, Stems,
// ErasedPage and Digits have no managers, so the switches in Forget and Describe are all that
// handles them.
const Kind Kinds[] = {
    {Found::Barlines, "Barlines", [](CLocMgrSet& s) { return Managers{&s.barlines}; }},
    {Found::Text, "Text", [](CLocMgrSet& s) { return Managers{&s.texts}; }},
    {Found::Arpeggios, "Arpeggios", [](CLocMgrSet&) { return Managers(); }},
    {Found::NoSymbols, "NoSymbols", [](CLocMgrSet& s) { return Managers{&s.trash}; }},
    {Found::Clefs, "Clefs", [](CLocMgrSet& s) { return Managers{&s.clefs}; }},
    {Found::Times, "Times", [](CLocMgrSet& s) { return Managers{&s.timeSignatures}; }},
    {Found::Keys, "Keys", [](CLocMgrSet& s) { return Managers{&s.keySignatures}; }},
    {Found::Directions, "Directions",
     [](CLocMgrSet& s) {
         return Managers{&s.rehearsalMarks, &s.breathMarks, &s.jumps, &s.metronomeMarks};
     }},
    {Found::Diagrams, "Diagrams",
     [](CLocMgrSet& s) {
         return Managers{&s.guitarBoxes, &s.guitarChords};
     }},
    {Found::Dynamics, "Dynamics",
     [](CLocMgrSet& s) {
         // The dynamics come as a list, so they are appended to the two pedal signs instead of
         // being named one by one.
         Managers all{&s.pedalPed, &s.pedalStar};
         all.insert(all.end(), s.dynamics.all.begin(), s.dynamics.all.end());
         return all;
     }},
    {Found::Trills, "Trills", [](CLocMgrSet& s) { return Managers{&s.trills}; }},
    {Found::Stems, "Stems", [](CLocMgrSet&) { return Managers(); }},
    {Found::Beams, "Beams", [](CLocMgrSet& s) { return Managers{&s.beams}; }},
    {Found::GraceNotes, "GraceNotes", [](CLocMgrSet& s) { return Managers{&s.graceNotes}; }},
    {Found::Frets, "Frets", [](CLocMgrSet& s) { return Managers{&s.tabNumbers}; }},
    {Found::Rests, "Rests",
     [](CLocMgrSet& s) {
         return Managers{&s.rests, &s.multiMeasureRests, &s.measureRepeats};
     }},
    {Found::OctaveLines, "OctaveLines", [](CLocMgrSet& s) { return Managers{&s.octaveLines}; }},
    {Found::ErasedPage, "ErasedPage", [](CLocMgrSet&) { return Managers(); }},
    {Found::Digits, "Digits", [](CLocMgrSet&) { return Managers(); }},
    {Found::Lines, "Lines", [](CLocMgrSet& s) { return Managers{&s.longPedals}; }},
    {Found::Fingerings, "Fingerings", [](CLocMgrSet& s) { return Managers{&s.fingerings}; }},
    {Found::Unread, "Unread", [](CLocMgrSet& s) { return Managers{&s.unread}; }},
};

// Makes the page look as if this kind had not been found. It changes the symbols for good, so Try
// calls it only in the forked process.
void Forget(const Kind& kind, CLocMgrSet& symbols)
{
    for (CLocMgr* const manager : kind.managers(symbols))
        manager->RemoveAll();
    // What is kept outside the managers has to be emptied separately. Kinds without a case are
    // done after the loop above.
    switch (kind.bit) {
    case Found::Text:
        symbols.textEngine->ClearResults();
        break;
    case Found::Arpeggios:
        symbols.arpeggios.Reset();
        break;
    case Found::Stems:
        for (const auto& staff : symbols.EachStaff())
            staff->stems.clear(), staff->extraStems.clear(), staff->candidateRects.clear();
        break;
    case Found::ErasedPage:
        symbols.eraser.Detach();
        break;
    case Found::Digits:
        symbols.singleDigits.Clear();
        break;
    case Found::Lines:
        symbols.longSymbols.ClearAll();
        break;
    }
}

// The space at the end keeps one rectangle apart from whatever is written next, so that callers
// need no separator.
std::ostream& operator<<(std::ostream& out, const CRect& rect)
{
    return out << rect.left << ',' << rect.top << ',' << rect.right << ',' << rect.bottom << ' ';
}

/// All that later passes may go by
std::string Describe(const Kind& kind, CLocMgrSet& symbols)
{
    // The text depends on the order of the symbols as well as on their values: the same symbols in
    // another order count as a change.
    std::ostringstream out;
    for (const CLocMgr* const manager : kind.managers(symbols))
        for (int i = 0; i < manager->GetCount(); ++i)
            out << manager->GetAt(i).staff << ' ' << manager->GetAt(i).rect << manager->GetAt(i).value << '\n';
    switch (kind.bit) {
    case Found::Text:
        for (const LineResult& line : symbols.TextLines())
            for (const SymbolResult& word : line)
                out << word.rect << std::string_view(word.Recognized);
        break;
    case Found::Arpeggios:
        for (const CRect& line : symbols.arpeggios.Rects())
            out << line;
        break;
    case Found::Stems:
        for (const auto& staff : symbols.EachStaff())
            for (const CLocStem& stem : staff->stems) {
                // A stem is described with its ends and its notes, so a pass that only adds a dot
                // or moves a beam's row shows up as a change of Stems.
                out << '\n' << stem.stemRect << stem.boundRect << stem.marks << ' ' << stem.flags << ' ';
                for (const StemEnd& end : stem.ends)
                    out << end.LineCount() << ' ' << end.beamY << ' ';
                for (const CLocNote& note : stem.notes)
                    out << note.headRect << note.position << ' ' << note.accidental << ' ' << note.dots << ' ';
            }
        break;
    case Found::Beams:
        for (const CLocBeamPage& beam : symbols.beams.Beams())
            out << beam.Box() << beam.stems.Count() << ' ' << beam.lineCount << '\n';
        break;
    case Found::ErasedPage:
        // The page is written as the start and end of its black runs, row by row, which takes far
        // less text than its pixels.
        for (int y = 0; y < symbols.eraser.Runs().Height(); ++y)
            symbols.eraser.Runs().ForEachBlackRunOfRow(
                y, 0, symbols.PageWidth(), [&](const Run& run) { out << run.start << ' ' << run.end << ' '; });
        break;
    case Found::Digits:
        for (const SingleDigitList::Digit& digit : symbols.singleDigits.Digits())
            out << RectFromXYWH(digit.box) << digit.value << '\n';
        break;
    case Found::Lines:
        for (const CArcheInfo& arc : symbols.longSymbols.Arcs())
            out << arc.staff << ' ' << arc.kind << ' ' << arc.apexRect << arc.start.x << ' ' << arc.end.x << '\n';
        for (const CTuplet& tuplet : symbols.longSymbols.Tuplets())
            out << tuplet.number << ' ' << tuplet.numberRect << tuplet.leftPart << tuplet.rightPart << '\n';
        for (const CEnding& ending : symbols.longSymbols.Endings())
            out << int(ending.numbers) << ' ' << ending.rect << '\n';
        break;
    }
    return out.str();
}

using Digest = std::array<size_t, std::size(Kinds)>;
// Gives one hash for each entry of Kinds, in the same order. The array has a fixed size and no
// pointers, so its bytes can go through a pipe as they are. Hashes are compared only between this
// process and those forked from it.
Digest DigestOf(CLocMgrSet& symbols)
{
    Digest digest{};
    std::transform(std::begin(Kinds), std::end(Kinds), digest.begin(),
                   [&](const Kind& kind) { return std::hash<std::string>()(Describe(kind, symbols)); });
    return digest;
}

/// What a pass leaves on a page that lacks some kinds of symbols. It runs in a process of its own, so that the page
/// stays as it is. All 0 when it can't go on without them.
Digest Try(const RecognitionPass& pass, PageInWork& page, std::uint32_t missing)
{
    // The forked process writes its digest to ends[1] and this one reads it from ends[0]. Memory
    // changed after the fork isn't shared, so the result needs this way back.
    int ends[2];
    if (pipe(ends) != 0)
        throw std::runtime_error("no pipe");
    // The new process starts with a copy of the whole page. Whatever Forget and the pass do to it
    // there is gone when that process ends.
    const pid_t process = fork();
    if (process == 0) {
        // The signal ends the process unless it is handled. Nothing has been written by then, so
        // the reader gets an empty result and returns all 0.
        alarm(120); // seconds, for a search that never ends without what is missing
        for (const Kind& kind : Kinds)
            if (kind.bit & missing)
                Forget(kind, page.symbols);
        try {
            pass.run(page);
        }
        catch (...) { // this process must not go on with the test
            _exit(1);
        }
        const Digest digest = DigestOf(page.symbols);
        // The digest of 22 hashes, 176 bytes where size_t has 8, fits into the pipe, so the write
        // needn't wait for the reader. _exit skips the exit handlers and the buffers inherited
        // from the test program, which would otherwise be flushed twice.
        _exit(write(ends[1], digest.data(), sizeof digest) != sizeof digest);
    }
    // This must come before the read. As long as a writing end is open here, a process that died
    // without writing would leave the read waiting forever instead of giving it the end of the
    // data.
    close(ends[1]);
    Digest digest{};
    // A crash, an exception or the alarm shows up here as too few bytes. The digest is then
    // cleared, so that no part of it is compared.
    if (read(ends[0], digest.data(), sizeof digest) != sizeof digest)
        digest = {};
    close(ends[0]);
    // Collects the ended process, which would otherwise stay behind as a zombie for each of the
    // many calls.
    waitpid(process, nullptr, 0);
    return digest;
}

/// Whether a pass leaves the same of all that isn't missing.
bool CanDoWithout(std::uint32_t missing, const RecognitionPass& pass, PageInWork& page, const Digest& usual)
{
    // If the pass fails without the missing kinds, this is all 0. That differs from the usual
    // hashes, so the answer is no.
    const Digest found = Try(pass, page, missing);
    // The missing kinds are skipped because they were emptied on purpose and would differ even if
    // the pass took no notice of them.
    for (size_t i = 0; i < std::size(Kinds); ++i)
        if (!(Kinds[i].bit & missing) && found[i] != usual[i])
            return false;
    return true;
}

/// One that Kinds lacks would be left out of the test below.
TEST(Passes, EveryManagerBelongsToAKind)
{
    // An empty image and no staves are enough, as only the addresses of the managers are compared.
    const CRunLengthImage image;
    const StaffTable staves;
    CLocMgrSet symbols(image, staves);
    Managers known;
    for (const Kind& kind : Kinds)
        for (CLocMgr* const manager : kind.managers(symbols))
            known.push_back(manager);
    // The match is one to one: a manager that no kind lists fails, and so does one that two kinds
    // list.
    EXPECT_THAT(symbols.Managers(), testing::UnorderedElementsAreArray(known));
}

// The parameter is the name of a test page.
class PassesOf : public testing::TestWithParam<const char*>
{};

TEST_P(PassesOf, NeedAndLeaveWhatTheirTableSays)
{
    const UnsharedWork inOrder; // a thread would not be there in the other process
    CPageRecognizer recognizer;
    recognizer.Options().pedals = recognizer.Options().bowingMarks = true;
    // Called with the page as the earlier passes left it. The trials run in forked processes, so
    // this page is still unchanged when the callback returns.
    recognizer.onPassBegins = [](const RecognitionPass& pass, PageInWork& page) {
        // With nothing missing, Try gives the normal outcome of the pass, which is the reference
        // for all trials below.
        const Digest before = DigestOf(page.symbols), after = Try(pass, page, 0);
        std::string missing;
        // A kind whose hash changed must be among those the pass declares to leave. If the pass
        // failed, after is all 0 and the undeclared kinds are reported here.
        for (size_t i = 0; i < std::size(Kinds); ++i)
            if (before[i] != after[i] && !(Kinds[i].bit & pass.leaves))
                missing += std::string(" ") + Kinds[i].name;
        EXPECT_EQ(missing, "") << "is missing of what the pass \"" << pass.name << "\" leaves";
        // Only kinds that are neither needed nor left are taken away. With needs 0b0011 and leaves
        // 0b0100, for example, every bit except the lowest three is set.
        const std::uint32_t others = ~(pass.needs | pass.leaves);
        missing.clear();
        // Takes away all the others at once first, which costs a single process when the table is
        // right. Only if that changes something is each kind tried alone, to name the culprit.
        if (!CanDoWithout(others, pass, page, after))
            for (const Kind& kind : Kinds)
                if (kind.bit & others && !CanDoWithout(kind.bit, pass, page, after))
                    missing += std::string(" ") + kind.name;
        EXPECT_EQ(missing, "") << "is missing of what the pass \"" << pass.name << "\" needs";
    };
    CProgressInterface progress;
    RecogPageRequest request;
    PageImages images{TestPage(GetParam()), {}};
    // The checks sit in the callback, so the page has to be recognized to its end for the later
    // passes to be tested too.
    EXPECT_EQ(images.Recognize(recognizer, request, progress), PageOutcome::Recognized);
}

INSTANTIATE_TEST_SUITE_P(Pages, PassesOf, testing::Values("every-symbol", "cues", "strings"));

} // namespace
} // namespace vx
