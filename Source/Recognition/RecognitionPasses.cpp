// The passes that find the symbols of a page whose staves and bars are known, in their order.

#include "Framework/Dialogs/ProgressInterface.h"
#include "Framework/Threads/SharedWork.h"
#include "Recognition/PageRecognizer.h"
#include "Recognition/detection/LeftoverGlyphPass.h"
#include "Recognition/detection/ObjectClassifier.h"
#include "Recognition/localisation/SignsInWords.h"
#include "Recognition/localisation/StaffOfMark.h"
#include "Recognition/localisation/SymbolConflicts.h"
#include "Recognition/localisation/SymbolErasure.h"
#include "Recognition/localisation/TextQueries.h"
#include "Recognition/marks/ChordDiagramFinder.h"
#include "Recognition/marks/DynamicSpotter.h"
#include "Recognition/marks/Fingerings.h"
#include "Recognition/marks/JumpSigns.h"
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

void CPageRecognizer::FindSymbols(const RecogPageRequest& request, std::future<trevakin::Image> picture,
                                  CProgressInterface& progress)
{
    trevakin::Trevakin engine;
    engine.SetPageImage(std::make_shared<trevakin::Image>(picture.get()));
    engine.LoadNets();
    engine.onQuestion = [this](trevakin::NetId id, const XYWHRect& rect) {
        symbols.StopIfCancelled();
        if (onQuestion)
            onQuestion(id, rect);
    };
    std::optional<UnsharedWork> inOrder;
    if (onQuestion)
        inOrder.emplace();
    symbols.engine = &engine;
    symbols.pageImages = {request.bitmap, request.grey, image.Scale().dpi};
    const std::unique_ptr<CTextOcr> textEngine = CreateTextOcr(&engine, request.builder);
    symbols.textEngine = textEngine.get();
    symbols.SetUpStaffGeometry();

    std::future<std::unique_ptr<LeftoverGlyphPass>> leftoversInWork;
    std::unique_ptr<LeftoverGlyphPass> leftovers;
    std::vector<XYWHRect> unexplained;

    struct Pass
    {
        const char* name;
        std::function<void()> run;
    };
    const Pass passes[] = {
        // All others ask it what is text.
        {"text", [&] { ReadText(symbols); }},
        {"wavy lines", [&] { FindArpeggios(symbols); }},
        {"notes in text", [&] { HideNotesInText(symbols); }},
        // Clefs need the wavy lines; signatures stand behind clefs.
        {"clefs", [&] { FindClefs(symbols, barlines.onStaves); }},
        {"times", [&] { symbols.timeSignatures.CollectSignatures(); }},
        {"signatures", [&] { ScanSignatures(symbols, barlines.onStaves); }},
        // A "B" has holes like those of whole notes, and most of these letters could be chords.
        {"rehearsal letters", [&] { FindRehearsalLetters(symbols, barlines.onStaves); }},
        {"chord diagrams", [&] { FindChordDiagrams(symbols); }},
        // Three searches of their own. The one for letters takes all processors that the others leave.
        {"dynamics and jump signs",
         [&] {
             std::vector<SpottedDynamic> spotted;
             const std::function<void()> searches[] = {[&] { ClassifyPageObjects(symbols); },
                                                       [&] { spotted = SpotDynamics(symbols); },
                                                       [&] { FindJumpSigns(symbols, barlines.onStaves); }};
             ShareWork(int(std::size(searches)), [&](int search) { searches[search](); });
             TakeDynamics(symbols, spotted);
         }},
        // Stems keep away from the signatures and the dynamics.
        {"stems", [&] { FindStems(symbols, barlines.onStaves); }},
        // These need the stems, and take back those that were strokes of a sign.
        {"long rests", [&] { FindMultiMeasureRests(symbols, barlines.onStaves); }},
        {"shared stems", [&] { ShareStemsWithNeighbours(symbols); }},
        {"keys", [&] { symbols.keySignatures.RecogniseKeySignatures(barlines.onStaves); }},
        {"misplaced times", [&] { symbols.timeSignatures.DropMisplaced(barlines.onStaves); }},
        {"strokes of signs", [&] { DropStrokesOfSignatures(symbols); }},
        // These need the last of the stems; heads also need the beams.
        {"beam traces", [&] { TraceAllEndStrokes(symbols), FindShortStems(symbols); }},
        {"beams", [&] { symbols.beams.Complete(), symbols.beams.AlignStemSides(); }},
        {"heads", [&] { CensusStemWidths(symbols), LocaliseAllNotes(symbols); }},
        // These need the heads. Those of grace notes must not stand in the way of their main notes.
        {"grace notes", [&] { FindGraceNotes(symbols); }},
        {"upright rests", [&] { FindUprightRests(symbols); }},
        {"notes", [&] { ResolveSharedStems(symbols); }},
        {"signatures on notes",
         [&] {
             symbols.keySignatures.DropKeySignaturesOnNotes(), symbols.timeSignatures.DropAccidentals(),
                 DropJumpSignsOnNotes(symbols);
         }},
        // The stems of small notes under several beams may be as long as a barline.
        {"barlines",
         [&] { symbols.barlines.Complete(), symbols.barlines.RemoveBarlinesOn(symbols.graceNotes.Rects()); }},
        {"breath marks", [&] { FindBreathMarks(symbols); }},
        {"frets", [&] { symbols.tabNumbers.Run(barlines.onStaves); }},
        {"octave lines", [&] { symbols.octaveLines.Run(); }},
        // This needs all that has been located. What follows reads the erased page.
        {"erasing",
         [&] {
             leftoversInWork = WorkAhead([this, remainder = EraseLocatedSymbols(symbols)] {
                 return std::make_unique<LeftoverGlyphPass>(symbols, remainder);
             });
         }},
        {"rests", [&] { unexplained = ResolveSymbolConflicts(symbols); }},
        {"repeated rests", [&] { FindRepeatedRests(symbols, unexplained), FindCueRests(symbols, unexplained); }},
        {"silent measures", [&] { FindRestsOfSilentMeasures(symbols, barlines.onStaves); }},
        {"worn keys", [&] { symbols.keySignatures.CompleteWornKeys(); }},
        {"freed signs", [&] { leftovers = leftoversInWork.get(), leftovers->FindFreedSigns(); }},
        // These need the notes and the rests, and digits the brackets of the tuplets.
        {"arpeggios",
         [&] { FindShortArpeggios(symbols), symbols.barlines.RemoveBarlinesOn(symbols.arpeggios.Rects()); }},
        {"long symbols", [&] { symbols.longSymbols.FindOnPage(); }},
        {"trills", [&] { FindTrillsThatGoOn(symbols); }},
        {"fingerings", [&] { AddFingerings(symbols), DropFingeringsOnTabNumbers(symbols); }},
        {"fingers or tuplets", [&] { DropFingeringsOnArcs(symbols); }},
        // These take back what the text explains.
        {"marks in text",
         [&] {
             DropAccentsOnBows(symbols), DropMarksInText(symbols), DropSpecksAmongDots(symbols),
                 FindDotsUnderFingerings(symbols);
         }},
        {"dynamics in words", [&] { DropDynamicsInWords(symbols); }},
        // Who sings has his dynamics elsewhere, and only what stays is a verse.
        {"words of signs",
         [&] {
             DropWordsOfSigns(symbols), GiveDynamicsToStaves(symbols), symbols.longSymbols.GiveHairpinsToTheirRows();
         }},
        {"leftovers", [&] { leftovers->Run(unexplained); }},
        {"doubtful chords", [&] { CheckChords(symbols); }},
    };

    const auto run = [&](const Pass& pass) {
        symbols.StopIfCancelled();
        pass.run();
        PassDone(pass.name);
        progress.AdvanceProgress(1);
    };
    const auto closeRange = [&] { progress.PopProgressRange(); };
    // The first pass, which reads the text, takes about as long as all others together.
    progress.PushProgressRange(2);
    const auto closeWhole = qScopeGuard(closeRange);
    run(passes[0]);
    progress.PushProgressRange(int(std::size(passes)) - 1);
    const auto closeOthers = qScopeGuard(closeRange);
    std::for_each(std::begin(passes) + 1, std::end(passes), run);
    symbols.StopIfCancelled();

    if (request.builder != nullptr) {
        symbols.WriteToScore(*request.builder, 0);
        textEngine->Interpret(symbols);
        ReadPartNames(symbols, *request.builder);
        symbols.WriteGuitarChords(*request.builder, 0);
    }
}

} // namespace vx
