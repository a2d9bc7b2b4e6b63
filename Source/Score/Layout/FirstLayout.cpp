/*
 * Lays out a whole part, either for the first time or again for other paper. Both entry points
 * fill in the terms and hand them to LayOut, which chooses the size of the staves, places rests
 * and stems, fits the words, and then chooses the pages. The order matters, as each step builds on
 * the sizes and places set before it. Cancelling is checked between the long steps and leaves the
 * part half done. Hairpins come last, since only then is it known which bars begin a line.
 */
#include "Score/Layout/FirstLayout.h"

#include "Score/Chunks/Notes/VerticalEventChunk.h"
#include "Score/Chunks/Spanners/LongChunkData.h"
#include "Score/Chunks/Spanners/LongChunkEnd.h"
#include "Score/Layout/BeamPlacement.h"
#include "Score/Layout/FilledPages.h"
#include "Score/Layout/LineRefill.h"
#include "Score/Layout/PageChoice.h"
#include "Score/Layout/RestPlacement.h"
#include "Score/Layout/SignsBesideNotes.h"
#include "Score/Layout/StaffLine.h"
#include "Score/Layout/SystemLine.h"
#include "Score/Measure.h"
#include "Score/Part.h"
#include "Score/Staff.h"
#include "Score/SystemManager.h"

namespace vx {

namespace {

/// A hairpin that leads to the first note of a line ends with the line before: the rest would be a stub.
void EndHairpinsBeforeLines(CEditTransaction& transaction, const CPart& part)
{
    // The ends are collected first and moved afterwards, because moving one takes it out of the
    // list of chunks that the loop goes through.
    std::vector<CMeasureChunk*> ends;
    for (const SystemLine* line : part.CollectLines()) {
        for (const auto& staffLine : line->GetStaffLines()) {
            const CMeasure& measure = staffLine->FirstMeasure();
            const CVerticalEventChunk* firstNote = measure.GetNextVerticalEvent(nullptr);
            for (const auto& chunk : measure.GetChunks()) {
                const auto* end = dynamic_cast<const CLongChunkEnd*>(chunk.get());
                if (end == nullptr || !end->IsEndMarker() || end->GetData() == nullptr ||
                    end->GetData()->tag != tags::Hairpin)
                    continue;
                const CLongChunkEnd* start = end->GetData()->GetStartMarker();
                // A hairpin that begins in this same bar is left alone: it has no part on the line
                // before.
                const bool comesFromBefore = start != nullptr && start->GetMeasure() != &measure;
                const bool endsAtNote =
                    firstNote != nullptr && (end->GetPosition() <= firstNote->GetPosition() ||
                                             measure.FindEventOfSign(end->GetPosition()) == firstNote);
                if (comesFromBefore && endsAtNote)
                    ends.push_back(chunk.get());
            }
        }
    }
    // MeasureWidth - 1 is the last position within the bar before.
    for (CMeasureChunk* end : ends)
        end->MoveToMeasure(transaction, *end->GetMeasure()->GetPrevSystemMeasure(), MeasureWidth - 1);
}

void PlaceRestsAndStems(CEditTransaction& transaction, CPart& part, const SymbolSides& sides,
                        const std::function<bool()>& isCancelled)
{
    // Lasts until the function returns, also when it is cancelled.
    const CSystemManager::UpdatePause pause(part.GetSystemManager());
    for (const auto& staff : part.GetSystemManager().GetStaves()) {
        if (isCancelled())
            return;
        for (const CMeasure* measure : staff->GetMeasures())
            PlaceRests(*measure, sides);
        TurnBeamsAwayFromLowerVoices(transaction, *staff);
        TurnStemsOfTremolos(transaction, *staff);
    }
}

// Steps shared by both entry points. Without former the music is new, and its lyrics are enlarged
// in any case; otherwise only if the pages were not scanned and the lyrics had no chosen size.
void LayOut(CEditTransaction& transaction, CPart& part, LayoutDraft::Terms terms, std::optional<double> sizeOfStaves,
            const std::vector<size_t>& linesOfFile = {}, const FormerPaper* former = nullptr)
{
    // The terms keep a pointer to this, so it has to live until ChoosePages is done.
    std::optional<WordSizes> wordSizes;
    if (sizeOfStaves)
        terms.wordSizes = &wordSizes.emplace(*part.GetScore(), *sizeOfStaves);
    if (former == nullptr || (!former->wereScanned && !HasChosenLyrics(transaction, part, former->format)))
        EnlargeLyrics(part);
    const WantedStaves wanted = FindWantedStaves(part, sizeOfStaves, former);
    // The full size comes first, so that the words are measured against it. Only a factor below 1
    // sets the staves again, and ChoosePages gets that factor too.
    ChooseStaffSize(part, 1, wanted);
    PlaceRestsAndStems(transaction, part, terms.sides, terms.isCancelled);
    if (terms.isCancelled())
        return;
    const double factor = wanted.areSung ? FitWordsToLine(transaction, part) : 1;
    if (factor < 1)
        ChooseStaffSize(part, factor, wanted);
    // Has to wait until the staves have been shrunk for the words.
    if (wordSizes)
        wordSizes->FollowStaves(part);
    ChoosePages(transaction, part, terms, wanted, factor, linesOfFile);
    if (terms.isCancelled())
        return;
    EndHairpinsBeforeLines(transaction, part);
}

} // namespace

void LayOutNewMusic(CEditTransaction& transaction, CPart& part, const SymbolSides& sides, int barsPerLine,
                    const std::function<bool()>& isCancelled, std::optional<double> sizeOfStaves,
                    const std::vector<size_t>& linesOfFile)
{
    LayoutDraft::Terms terms{sides};
    // A negative number would turn into a huge one as size_t; it becomes 0, which sets no number
    // of bars.
    terms.barsPerLine = static_cast<size_t>(std::max(barsPerLine, 0));
    terms.isCancelled = isCancelled;
    FitTextsToPaper(part, nullptr);
    LayOut(transaction, part, terms, sizeOfStaves, linesOfFile);
    if (!isCancelled())
        FillPages(part, sides);
}

void LayOutOnOtherPaper(CEditTransaction& transaction, CPart& part, const SymbolSides& sides, SignsBesideNotes signs,
                        const FormerPaper& former)
{
    LayoutDraft::Terms terms{sides};
    // Points to the parameter, which was passed by value and lives until the layout is done.
    terms.formerSigns = &signs;
    // Breaks are kept only if the paper really has another format and the pages were not scanned.
    terms.keepsPageBreaks = !former.wereScanned && former.format != part.pageSetup.GetPageFormat(0);
    LayOut(transaction, part, terms, {}, {}, &former);
}

} // namespace vx
