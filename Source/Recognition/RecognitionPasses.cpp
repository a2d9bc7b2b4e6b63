// The passes that find the symbols of a page whose staves and bars are known, in their order.

#include "Recognition/RecognitionPasses.h"

#include "Framework/Dialogs/ProgressInterface.h"
#include "Framework/Threads/SharedWork.h"
#include "Recognition/PageRecognizer.h"
#include "Recognition/detection/LeftoverGlyphPass.h"
#include "Recognition/localisation/SignsInWords.h"
#include "Recognition/localisation/StaffOfMark.h"
#include "Recognition/localisation/SymbolConflicts.h"
#include "Recognition/localisation/SymbolErasure.h"
#include "Recognition/localisation/TextQueries.h"
#include "Recognition/marks/ChordDiagramFinder.h"
#include "Recognition/marks/DynamicShapes.h"
#include "Recognition/marks/DynamicSpotter.h"
#include "Recognition/marks/Fingerings.h"
#include "Recognition/marks/JumpSigns.h"
#include "Recognition/marks/LateFermatas.h"
#include "Recognition/marks/NotesInText.h"
#include "Recognition/marks/PartNames.h"
#include "Recognition/marks/RehearsalMarks.h"
#include "Recognition/marks/StaccatoDots.h"
#include "Recognition/marks/TaperedMarks.h"
#include "Recognition/marks/TrillTest.h"
#include "Recognition/neural/Trevakin.h"
#include "Recognition/notes/CueNotes.h"
#include "Recognition/notes/StemLocalisation.h"
#include "Recognition/notes/StemPasses.h"
#include "Recognition/rests/MultiRestReader.h"
#include "Recognition/rests/RepeatedRests.h"
#include "Recognition/rests/SilentMeasures.h"
#include "Recognition/rests/UprightRests.h"
#include "Recognition/signatures/ClefDetection.h"
#include "Recognition/signatures/SignatureScans.h"

#include <QScopeGuard>

#include <algorithm>
#include <optional>

namespace vx {

namespace {

constexpr std::uint32_t FoundBefore = Found::Barlines | Found::NoSymbols; // with the staves

// Walks through the passes in their order while compiling and checks that each bit a pass needs
// has been left by an earlier one or was there from the start. "times" needs Clefs, for instance,
// so it could not stand before "clefs". It sees only the declared bits, not what a pass really
// reads: a need that is not declared goes unnoticed.
template <size_t Count>
constexpr bool HaveWhatTheyNeed(const RecognitionPass (&passes)[Count])
{
    std::uint32_t found = FoundBefore;
    for (const RecognitionPass& pass : passes) {
        // A pass that needs Everything is exempt, since no sum of bits has to add up to that. Its
        // place in the table is therefore not checked and has to be kept by hand.
        if (pass.needs != Found::Everything && pass.needs & ~found)
            return false;
        // Bits are only added. A pass that takes some of its finds back, as "long rests" does with
        // stems, does not clear them, so a bit means that the search has been made and not that
        // its result is final.
        found |= pass.leaves;
    }
    return true;
}

/// Each with its name, what it needs and what it leaves. RecognitionPassesTest holds that against pages.
const auto& Passes()
{
    using namespace Found;
    constexpr std::uint32_t Signatures = Clefs | Times | Keys;
    // The order of the rows is the order in which they run. The functions capture nothing;
    // whatever one pass keeps for a later one travels in PageInWork or in its symbols.
    static constexpr RecognitionPass passes[] = {
        {"text", 0, Text, [](PageInWork& page) { ReadText(page.symbols); }},
        {"wavy lines", 0, Arpeggios | Barlines, [](PageInWork& page) { FindArpeggios(page.symbols); }},
        {"notes in text", Text, Text | NoSymbols | Directions, [](PageInWork& page) { HideNotesInText(page.symbols); }},
        {"clefs", Arpeggios, Clefs | Barlines, [](PageInWork& page) { FindClefs(page.symbols, page.barlines); }},
        {"times", Clefs, Times, [](PageInWork& page) { page.symbols.timeSignatures.CollectSignatures(); }},
        {"signatures", Clefs | Times, Clefs | Times | Keys | Barlines,
         [](PageInWork& page) { ScanSignatures(page.symbols, page.barlines); }},
        // A "B" has holes like those of whole notes, and most of these letters could be chords.
        {"rehearsal letters", Text | Signatures, Directions | NoSymbols,
         [](PageInWork& page) { FindRehearsalLetters(page.symbols, page.barlines); }},
        {"chord diagrams", 0, Diagrams, [](PageInWork& page) { FindChordDiagrams(page.symbols); }},
        // Three searches of their own. The one for letters takes all processors that the others leave.
        {"dynamics and jump signs", Text | NoSymbols | Barlines | Diagrams, Dynamics | Trills | Directions,
         [](PageInWork& page) {
             // Only the second search writes to this list, and it is read after the work has been
             // shared out. The searches refer to locals of this pass, so all of them must have
             // ended before it goes on.
             std::vector<SpottedDynamic> spotted;
             const std::function<void()> searches[] = {[&] { FindDynamicsByShape(page.symbols); },
                                                       [&] { spotted = SpotDynamics(page.symbols); },
                                                       [&] { FindJumpSigns(page.symbols, page.barlines); }};
             ShareWork(int(std::size(searches)), [&](int search) { searches[search](); });
             TakeDynamics(page.symbols, spotted);
         }},
        {"stems", Text | NoSymbols | Clefs | Arpeggios | Diagrams | Dynamics, Stems,
         [](PageInWork& page) { FindStems(page.symbols, page.barlines); }},
        // These also take back the stems that were strokes of a sign.
        {"long rests", Stems, Stems | Rests | NoSymbols | Unread,
         [](PageInWork& page) { FindMultiMeasureRests(page.symbols, page.barlines); }},
        {"shared stems", Stems, Stems, [](PageInWork& page) { ShareStemsWithNeighbours(page.symbols); }},
        {"keys", Signatures | Stems, Keys | Barlines,
         [](PageInWork& page) { page.symbols.keySignatures.RecogniseKeySignatures(page.barlines); }},
        {"misplaced times", Times | Keys, Times,
         [](PageInWork& page) { page.symbols.timeSignatures.DropMisplaced(page.barlines); }},
        {"strokes of signs", Signatures | Stems, Stems,
         [](PageInWork& page) { DropStrokesOfSignatures(page.symbols); }},
        {"beam traces", Stems, Stems,
         [](PageInWork& page) { TraceAllEndStrokes(page.symbols), FindShortStems(page.symbols); }},
        {"beams", Stems, Stems | Beams,
         [](PageInWork& page) { page.symbols.beams.Complete(), page.symbols.beams.AlignStemSides(); }},
        {"heads", Text | NoSymbols | Barlines | Keys | Arpeggios | Dynamics | Stems | Beams, Stems | Beams,
         [](PageInWork& page) { CensusStemWidths(page.symbols), LocaliseAllNotes(page.symbols); }},
        // The heads of grace notes must not stand in the way of their main notes.
        {"grace notes", Text | Barlines | Signatures | Stems | Beams, Stems | Beams | GraceNotes,
         [](PageInWork& page) { FindGraceNotes(page.symbols); }},
        {"upright rests", Stems, Stems | Rests, [](PageInWork& page) { FindUprightRests(page.symbols); }},
        {"notes", Text | Barlines | Dynamics | Stems | Beams, Stems | Beams,
         [](PageInWork& page) { ResolveSharedStems(page.symbols); }},
        {"signatures on notes", Times | Keys | Directions | Stems, Times | Keys | Directions,
         [](PageInWork& page) {
             // These signs were placed before the notes had been settled. Now that the stems are
             // known, those that turn out to lie on notes are taken back.
             page.symbols.keySignatures.DropKeySignaturesOnNotes();
             page.symbols.timeSignatures.DropAccidentals();
             DropJumpSignsOnNotes(page.symbols);
         }},
        // The stems of small notes under several beams may be as long as a barline.
        {"barlines", Barlines | GraceNotes, Barlines,
         [](PageInWork& page) {
             // Completes the barlines first, so that whatever this leaves is also held against the
             // grace notes.
             page.symbols.barlines.Complete();
             page.symbols.barlines.RemoveBarlinesOn(page.symbols.graceNotes.Rects());
         }},
        {"breath marks", Text | Barlines | Signatures | Stems | GraceNotes, Stems | Directions,
         [](PageInWork& page) { FindBreathMarks(page.symbols); }},
        {"frets", Clefs | Times, Clefs | Frets, [](PageInWork& page) { page.symbols.tabNumbers.Run(page.barlines); }},
        {"octave lines", Text, OctaveLines, [](PageInWork& page) { page.symbols.octaveLines.Run(); }},
        {"erasing",
         NoSymbols | Barlines | Signatures | Arpeggios | Directions | Diagrams | Dynamics | Trills | Stems | Beams |
             GraceNotes | Rests,
         Stems | ErasedPage,
         [](PageInWork& page) {
             // The erasing itself happens here and now, because the capture is evaluated before
             // the work is handed over. Only the building of the LeftoverGlyphPass goes ahead,
             // with its own remainder but with a reference to the symbols, which later passes go
             // on changing. "freed signs" collects the result, and "leftovers" uses it once more,
             // so both have to come after this pass.
             page.leftoversAhead = WorkAhead([&symbols = page.symbols, remainder = EraseLocatedSymbols(page.symbols)] {
                 return std::make_unique<LeftoverGlyphPass>(symbols, remainder);
             });
         }},
        {"rests", Text | Barlines | Signatures | Diagrams | Dynamics | Stems | Beams | ErasedPage,
         Barlines | Keys | Arpeggios | Trills | Stems | Beams | Rests | Digits,
         [](PageInWork& page) { page.unexplained = ResolveSymbolConflicts(page.symbols); }},
        {"repeated rests", Barlines | Clefs | Stems | Rests | ErasedPage, Stems | Beams | Rests,
         [](PageInWork& page) {
             // What is unexplained was put there by the "rests" pass, and "leftovers" still reads
             // it at the end.
             FindRepeatedRests(page.symbols, page.unexplained), FindRestsOnHeads(page.symbols);
             FindCueRests(page.symbols, page.unexplained);
         }},
        {"silent measures", Stems | Rests, Rests,
         [](PageInWork& page) { FindRestsOfSilentMeasures(page.symbols, page.barlines); }},
        {"late fermatas", Barlines | Stems | Rests, Stems | Rests,
         [](PageInWork& page) { FindLateFermatas(page.symbols); }},
        {"worn keys", Clefs | Keys, Keys, [](PageInWork& page) { page.symbols.keySignatures.CompleteWornKeys(); }},
        {"freed signs", Everything, Dynamics | Trills | Stems | Digits,
         [](PageInWork& page) { page.leftovers = page.leftoversAhead.get(), page.leftovers->FindFreedSigns(); }},
        {"arpeggios", Stems, Arpeggios | Barlines,
         [](PageInWork& page) {
             // The rectangles include the arpeggios of the earlier "wavy lines" pass, so a barline
             // on one of those goes as well.
             FindShortArpeggios(page.symbols);
             page.symbols.barlines.RemoveBarlinesOn(page.symbols.arpeggios.Rects());
         }},
        {"long symbols", Everything, Stems | Digits | Lines,
         [](PageInWork& page) { page.symbols.longSymbols.FindOnPage(); }},
        {"trills", Text | Trills, Trills, [](PageInWork& page) { FindTrillsThatGoOn(page.symbols); }},
        {"fingerings", Text | Diagrams | Frets | Digits | Lines, Fingerings,
         [](PageInWork& page) { AddFingerings(page.symbols), DropFingeringsOnTabNumbers(page.symbols); }},
        {"fingers or tuplets", Stems | Beams | Lines | Fingerings, Lines | Fingerings,
         [](PageInWork& page) { DropFingeringsOnArcs(page.symbols); }},
        // These take back what the text explains.
        {"marks in text", Text | NoSymbols | Dynamics | Frets | Stems | Lines | Fingerings, Stems | Rests,
         [](PageInWork& page) {
             // The calls work on the same symbols one after the other. Dots are looked for under
             // fingerings before those in fingerings are dropped, so that the new ones are tested
             // too.
             DropAccentsOnBows(page.symbols), DropMarksInText(page.symbols), DropSpecksAmongDots(page.symbols);
             FindDotsUnderFingerings(page.symbols), DropDotsInFingerings(page.symbols);
             DropRestsOnFingerings(page.symbols);
         }},
        {"dynamics in words", Text | Dynamics | Trills | OctaveLines | Lines, Dynamics | Trills | ErasedPage,
         [](PageInWork& page) { DropDynamicsInWords(page.symbols); }},
        // Who sings has his dynamics elsewhere, and only what stays is a verse.
        {"words of signs", Text | Dynamics | Trills | Stems | Lines | ErasedPage,
         Text | NoSymbols | Dynamics | Lines | ErasedPage,
         [](PageInWork& page) {
             DropWordsOfSigns(page.symbols), GiveDynamicsToStaves(page.symbols);
             page.symbols.longSymbols.GiveHairpinsToTheirRows();
         }},
        {"leftovers", Everything, Stems | Dynamics | Rests | Unread,
         [](PageInWork& page) { page.leftovers->Run(page.unexplained); }},
        {"doubtful chords", Text | Stems, Stems | Unread, [](PageInWork& page) { CheckChords(page.symbols); }},
    };
    // Whoever moves or adds a pass gets an error here if its needs are not met above it. That
    // helps only as long as needs and leaves are kept in step with what the pass does.
    static_assert(HaveWhatTheyNeed(passes), "a pass comes before the one that leaves what it needs");
    return passes;
}

} // namespace

// Runs all passes over the page and, if there is a builder, writes what they found into the score.
// Staves, barlines and ossias must be complete by now.
void CPageRecognizer::FindSymbols(const RecogPageRequest& request, std::future<trevakin::Image> picture,
                                  CProgressInterface& progress)
{
    // The symbols only get plain pointers to this engine and to the text engine below. Both end
    // with this method, so nothing may ask them afterwards.
    trevakin::Trevakin engine;
    // Waits until the picture that was begun before the search for staves is ready. If making it
    // failed, the exception comes out here.
    engine.SetPageImage(std::make_shared<trevakin::Image>(picture.get()));
    engine.LoadNets();
    // Each question to a network is also a chance to stop, so cancelling need not wait for the end
    // of a long pass.
    engine.onQuestion = [this](trevakin::NetId id, const XYWHRect& rect) {
        symbols.StopIfCancelled();
        if (onQuestion)
            onQuestion(id, rect);
    };
    // Lives to the end of the method if somebody listens to the questions, and is not made
    // otherwise. So onQuestion has to be set before the page begins.
    std::optional<UnsharedWork> inOrder;
    if (onQuestion)
        inOrder.emplace();
    symbols.engine = &engine;
    // Takes the resolution as corrected by the staves, not the one that the file states. The grey
    // picture may be null.
    symbols.pageImages = {request.bitmap, request.grey, image.Scale().dpi};
    const std::unique_ptr<CTextOcr> textEngine = CreateTextOcr(&engine, request.builder);
    symbols.textEngine = textEngine.get();
    // Comes after any ossias have been added, so that it finds them among the staves.
    symbols.SetUpStaffGeometry();

    const auto& passes = Passes();
    // The empty members are filled by the passes themselves. As it is declared after both engines,
    // it is destroyed before them, also when a pass throws.
    PageInWork page{symbols, barlines.onStaves, {}, {}, {}};
    // The listeners are called on both sides of a pass: before it they may still change the page,
    // after it they see its result. Progress moves by one step per pass, whatever time it took.
    const auto run = [&](const RecognitionPass& pass) {
        symbols.StopIfCancelled();
        if (onPassBegins)
            onPassBegins(pass, page);
        pass.run(page);
        PassDone(pass.name);
        progress.AdvanceProgress(1);
    };
    const auto closeRange = [&] { progress.PopProgressRange(); };
    // The first pass, which reads the text, takes about as long as all others together.
    progress.PushProgressRange(2);
    // Each guard directly follows its push, so the ranges are also closed when a pass is
    // cancelled. They close in reverse order, the inner one first.
    const auto closeWhole = qScopeGuard(closeRange);
    // The outer range has two steps. This pass takes the first, and the range pushed next divides
    // the second among all the others. So the text has to stay the first row of the table, or the
    // progress would be shared out wrongly.
    run(passes[0]);
    progress.PushProgressRange(int(std::size(passes)) - 1);
    const auto closeOthers = qScopeGuard(closeRange);
    std::for_each(std::begin(passes) + 1, std::end(passes), run);
    // The last look here before symbols go into the score.
    symbols.StopIfCancelled();

    if (request.builder != nullptr) {
        // The score gets its symbols before the text is interpreted, and the guitar chords follow
        // after that. Without a builder none of this happens, and the finds can only be seen by
        // listeners until the page is released.
        symbols.WriteToScore(*request.builder, 0);
        textEngine->Interpret(symbols);
        ReadPartNames(symbols, *request.builder);
        symbols.WriteGuitarChords(*request.builder, 0);
    }
}

} // namespace vx
