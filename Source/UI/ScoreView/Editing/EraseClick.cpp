// What a click with the delete tool takes away: the symbol that is chosen on the palettes or, without one, whatever
// is under the mouse.

#include "Framework/Core/FrameworkState.h"
#include "Framework/WinApi/MessageBox.h"
#include "Resources/Commands.h"
#include "Score/Chunks/Notes/NoteChunk.h"
#include "Score/Chunks/Notes/StemArticulations.h"
#include "Score/Chunks/Notes/StemChunk.h"
#include "Score/Chunks/Notes/TabulatureNoteChunk.h"
#include "Score/Chunks/Signs/BarlineChunk.h"
#include "Score/Chunks/Signs/DynaSymbolChunk.h"
#include "Score/Chunks/Signs/KeySignatureChunk.h"
#include "Score/Chunks/Signs/TimeSignatureChunk.h"
#include "Score/Chunks/Spanners/GlissChunkData.h"
#include "Score/Chunks/Spanners/LongChunkEnd.h"
#include "Score/Chunks/Spanners/LongTremoloChunkData.h"
#include "Score/Chunks/Spanners/RelativeDynamicChunkData.h"
#include "Score/Chunks/Spanners/TieChunkData.h"
#include "Score/Chunks/Spanners/TrillChunkData.h"
#include "Score/Chunks/Spanners/TupletChunkData.h"
#include "Score/Drawing/NoteSymbols.h"
#include "Score/Edits/BarlineSigns.h"
#include "Score/Edits/CorrectedMeasure.h"
#include "Score/Edits/KeptPitches.h"
#include "Score/Edits/LongRest.h"
#include "Score/Edits/RepeatedMeasures.h"
#include "Score/Edits/ScorePass.h"
#include "Score/Edits/SharedDynamics.h"
#include "Score/Edits/TempoHandover.h"
#include "Score/Edits/UndoTexts.h"
#include "Score/Layout/Fermatas.h"
#include "Score/Layout/SystemLine.h"
#include "Score/Operations/EditTransaction.h"
#include "Score/System.h"
#include "UI/ScoreView/Editing/NoteEdits.h"
#include "UI/ScoreView/Editing/ToolClick.h"
#include "UI/ScoreView/Editing/ToolClicks.h"
#include "UI/ScoreView/Vexmora4View.h"

#include <algorithm>

namespace vx {

using namespace commands;

namespace {

constexpr TextId WarningOfReflow = 54055;

bool HasNotesOrRests(const CSystem& bar)
{
    return std::any_of(bar.GetMeasures().begin(), bar.GetMeasures().end(),
                       [](const auto& measure) { return measure->CountVerticalEvents() > 0; });
}

bool BeginsSignature(const CSystem& bar)
{
    return bar.BeginsTimeSignature() || std::any_of(bar.GetMeasures().begin(), bar.GetMeasures().end(),
                                                    [](const auto& measure) { return measure->BeginsKeySignature(); });
}

class EraseClick : public ToolClick
{
public:
    EraseClick(ScoreContext& context, const ViewPosition& position) : ToolClick(context, position), notes(context) {}

    // The first match wins, so the order matters. A note is taken by the second branch only with a
    // symbol chosen; without one it goes on down the chain. The trill comes before the general
    // case because an accidental chosen on the palette means the sign at the trill, not the trill
    // itself.
    void Run()
    {
        if (item == nullptr)
            EraseSignForWholeBar();
        else if (auto* note = Clicked<CNoteChunk>(); note != nullptr && tool != 0)
            EraseFromNote(*note);
        else if (auto* number = Clicked<CTabulatureNoteChunk>(); number != nullptr && tool == PaletteTie)
            EraseTie(*number->GetOutgoingTie());
        else if (auto* chordOrRest = Clicked<CDurationChunk>())
            EraseFromChordOrRest(*chordOrRest);
        else if (auto* barline = Clicked<CBarlineChunk>())
            EraseFromBarline(*barline);
        else if (auto* trill = ClickedSpanner<CTrillChunkData>();
                 trill != nullptr && symbols::Accidentals.Contains(tool))
            trill->ChangeTrillAccidental(transaction, CNoteChunk::NoAccidental);
        else if (auto* tuplet = ClickedSpanner<CTupletChunkData>())
            EraseTuplet(*tuplet);
        else
            EraseItem();
    }

private:
    void EraseItem()
    {
        CChunk& chunk = item->GetChunk();
        const bool isMidiEvent = chunk.tag == tags::ProgramChange;
        const auto* sign = dynamic_cast<const CMeasureChunk*>(&chunk);
        // Only chunks of a measure can have repetitions, so for anything else the cast gives null
        // and the list stays empty.
        const std::vector<CMeasureChunk*> repetitions =
            sign == nullptr ? std::vector<CMeasureChunk*>() : FindUnseenRepetitions(*sign);
        // The plain case: the chunk stands alone, and the clicked item is handed over so that the
        // chunk can decide what of it goes. With a twin or repetitions, the whole chunk is deleted
        // below, together with them in one step.
        if (!isMidiEvent && repetitions.empty() && FindSharedTwin(context.GetScore(), chunk) == nullptr) {
            chunk.DeleteItemWithUndo(transaction, *item); // opens a step with a name of its own
            return;
        }
        const EditLevel step(transaction, isMidiEvent ? undo::DeleteMidiEvent : undo::DeleteSymbol);
        // The chunk itself goes last, because its twin is looked up by it.
        DeleteSharedTwin(transaction, context.GetScore(), chunk);
        for (CMeasureChunk* repetition : repetitions)
            repetition->DeleteWithUndo(transaction);
        chunk.DeleteWithUndo(transaction);
    }

    /// A page may have been read with one that isn't there.
    void EraseTuplet(CTupletChunkData& tuplet)
    {
        const EditLevel step(transaction, undo::DeleteTuplet);
        // Fetched before the deletion, as the way to the measure leads through the tuplet's start
        // marker. Settling comes after it, when the measure is without the tuplet.
        CMeasure& measure = *tuplet.GetStartMarker()->GetMeasure();
        tuplet.DeleteWithUndo(transaction);
        SettleCorrectedMeasure(transaction, measure);
    }

    void EraseFromNote(CNoteChunk& note)
    {
        if (symbols::Accidentals.Contains(tool)) {
            // Without this check a click on a note that has no accidental would still ask for a
            // change.
            if (note.GetAccidental() != CNoteChunk::NoAccidental)
                note.SetAccidentalWithUndo(transaction, CNoteChunk::NoAccidental);
        }
        else if (tool == PaletteTie) {
            EraseTie(*note.GetOutgoingTie());
        }
        else if (tool == PaletteGlissando) {
            const EditLevel step(transaction, undo::DeleteGlissando);
            note.GetOutgoingGlissando()->DeleteWithUndo(transaction);
        }
        else if (tool == PaletteCluster) {
            EraseHead(note);
        }
    }

    /// The note that it led to is struck now, and sounds as high as before.
    void EraseTie(CTieChunkData& tie)
    {
        const EditLevel step(transaction, undo::DeleteTie);
        // The pitches are taken down while the tie is there, and accidentals written once it is
        // gone. An F sharp that was tied over a barline, for example, needs a sharp of its own
        // when it is struck anew.
        const KeptPitches pitches(tie.GetStartNote()->GetMeasure()->GetSystem());
        tie.EraseWithUndo(transaction);
        pitches.WriteAccidentals(transaction);
    }

    void EraseHead(CNoteChunk& note)
    {
        const EditLevel step(transaction, undo::DeleteNotehead);
        CStemChunk& stem = *note.GetStem();
        // The last head takes the whole chord with it, since a chord without heads must not
        // remain. This happens within the step that is already open.
        if (stem.GetNotes().size() == 1)
            return notes.Delete(stem);
        // An accidental at the deleted head may have held for later notes in the bar, so they may
        // need one of their own to sound as before.
        const KeptPitches pitches(stem.GetMeasure()->GetSystem());
        note.DeleteWithUndo(transaction);
        pitches.WriteAccidentals(transaction);
        AutoSpace(transaction, stem.GetMeasure()->GetSystem());
    }

    void EraseFromChordOrRest(CDurationChunk& chunk)
    {
        auto* stem = dynamic_cast<CStemChunk*>(&chunk);
        // Without a chosen symbol, a click on the marks takes a mark, and one anywhere else on the
        // chord takes the chord. A rest has no stem to ask for articulations, so its marks go
        // through EraseItem.
        if (tool == 0 && item->Has(HitItem::MarksAbove | HitItem::MarksBelow)) {
            stem != nullptr ? EraseMark(*stem) : EraseItem();
        }
        else if (tool == 0 || symbols::Notes.Contains(tool) || symbols::Rests.Contains(tool)) {
            // The chosen value is not compared here: a symbol for notes or rests stands for
            // deleting the chord or rest as a whole.
            notes.Delete(chunk);
        }
        else if (symbols::Dots.Contains(tool)) {
            // The minus sign turns adding into taking away: with two dots chosen, -2 is handed
            // over.
            notes.ChangeDots(chunk, -palette.GetActiveDots());
        }
        else if (tool == PaletteFermata) {
            const EditLevel step(transaction, undo::DeleteFermata);
            chunk.SetFermataWithUndo(transaction, 0);
        }
        else if (stem != nullptr) {
            EraseFromChord(*stem);
        }
    }

    /// Only the one that is clicked, of several above or below the chord.
    void EraseMark(CStemChunk& stem)
    {
        const StemArticulations& marks = stem.GetArticulations();
        // FindMarkNear counts in steps as the click does, so the extent of the lines is divided by
        // the height of one.
        const int32_t topLine = ExtentOfLines(*stem.GetMeasure()).top / HeightOfStep;
        const auto clicked = FindMarkNear(notePosition, item->Has(HitItem::MarksAbove), FindStartOfMarks(stem), topLine,
                                          marks, FindFermata(stem));
        // The click was in the area of the marks, but near none of them. What the item itself
        // stands for is erased instead.
        if (!clicked)
            return EraseItem();
        const EditLevel step(transaction, undo::DeleteArticulation);
        // A mark that was found without a kind is the fermata, which is kept apart from the
        // articulations and is removed by setting it to 0.
        if (clicked->kind)
            stem.ChangeStemArticulations(transaction, marks.Without(*clicked->kind));
        else
            stem.SetFermataWithUndo(transaction, 0);
    }

    void EraseFromChord(CStemChunk& stem)
    {
        if (const auto kind = ArticulationOf(tool)) {
            const EditLevel step(transaction, undo::DeleteArticulation);
            // A selected chord stands for all that is selected, and the pass clears articulations
            // there without asking for the kind. On any other chord the chosen kind goes and its
            // other marks stay.
            if (stem.IsSelected())
                ScorePass(transaction, context.GetActivePart()).ClearSelectedArticulations();
            else
                stem.ChangeStemArticulations(transaction, stem.GetArticulations().Without(*kind));
        }
        else if (symbols::TwoNoteTremolos.Contains(tool)) {
            const EditLevel step(transaction, undo::DeleteTremolo);
            stem.GetTremoloData()->DeleteWithUndo(transaction);
            AutoSpace(transaction, stem.GetMeasure()->GetSystem());
        }
        else if (tool == PaletteMultipleTie) {
            stem.DeleteTies(transaction);
        }
    }

    void EraseFromBarline(CBarlineChunk& barline)
    {
        if (tool == PaletteLeftRepeat || tool == PaletteRightRepeat || tool == PaletteDoubleRepeat)
            return EraseRepeat(barline);
        if (tool != PaletteEndingOpen && tool != PaletteEndingClose)
            return EraseBarline(barline);
        const EditLevel step(transaction, undo::RemoveEnding);
        // With the opening tool the bracket goes as a whole, so its end is looked up now, while
        // this barline still carries the numbers that open the ending. With the closing tool only
        // the end at this barline goes, and the numbers stay.
        CBarlineChunk* close = tool == PaletteEndingOpen ? barline.FindEndingClose() : &barline;
        if (tool == PaletteEndingOpen)
            barline.SetEndingNumbersWithUndo(transaction, 0);
        if (close != nullptr)
            close->SetEndingClosedWithUndo(transaction, false);
    }

    /// The line stays, and the bars on both of its sides.
    void EraseRepeat(CBarlineChunk& barline)
    {
        const EditLevel step(transaction, undo::ChangeBarline);
        AutoRefill pages(context); // Its room goes, and what stands above the first bar keeps its place.
        BarlineSigns signs(barline);
        // Each tool leaves the other half alone: the left repeat does not touch the end of a
        // repeat, the right one does not touch a start, and the double one clears both. What stays
        // is a single barline, or the final one where no bar follows.
        if (tool != PaletteLeftRepeat && signs.EndsRepeat())
            signs.ChangeEnd(barline.GetFollowingBar() == nullptr ? CBarlineChunk::Final : CBarlineChunk::Single);
        if (tool != PaletteRightRepeat)
            signs.StartRepeat(false);
        // The signs have been changed on a copy until here, so the barline is altered in one go.
        signs.WriteTo(transaction, barline);
        pages.Run();
    }

    void EraseBarline(CBarlineChunk& barline)
    {
        CSystem* before = barline.GetPrecedingBar();
        CSystem* after = barline.GetFollowingBar();
        // The outermost barlines have a bar on one side only, so there is nothing to merge.
        if (before == nullptr || after == nullptr)
            return;
        const bool endsLine = item->Has(HitItem::LastBarline);
        const bool atLineBreak = endsLine || item->Has(HitItem::FirstBarline);
        // Removing a barline at a line break joins bars of two lines, so the user is asked first.
        // The step is not yet open, and cancelling leaves the score untouched.
        if (atLineBreak &&
            MessageBoxText(CString(ResourceText(WarningOfReflow)), box::OkCancel | box::Information) != answer::Ok)
            return;

        const EditLevel step(transaction, undo::DeleteBarline);
        AutoRefill pages(context, true);
        // The widths are fixed while the line still has all of its bars, before the merge changes
        // what stands in it.
        context.GetCurrentSystemLine().FixWidthsWithUndo(transaction);
        // Signatures that announce the next line are recognised as a bar of their own at the end of this one.
        const bool onlyAnnounces = endsLine && !HasNotesOrRests(*before) && BeginsSignature(*before);
        // This and the state of the ending are read beforehand, because the merge takes the
        // barline and the bar after it away.
        const int32_t width = after->GetNominalWidth();
        const bool endsEnding = barline.ClosesEnding() && barline.GetStartingEndings() == 0;
        barline.RemoveAndMergeBars(transaction, onlyAnnounces);
        // If the barline closed a bracket and opened none, the bracket would lose its end. The
        // merged bar's end barline takes it over, unless it closes one already.
        if (endsEnding && !before->GetEndBarline()->ClosesEnding())
            before->GetEndBarline()->SetEndingClosedWithUndo(transaction, true);
        // The bar that stays was only as wide as its signatures. It now holds the music of the
        // next one, and gets the width which that had.
        if (onlyAnnounces)
            before->ResizeWithUndo(transaction, width);
        pages.Run();
        context.ClearSelection(true);
    }

    // Reached when the click hit no symbol. Signs for whole bars are found by the measure under
    // the pointer, and each has its own step. Without a chosen tool either kind may go, with one
    // only that kind.
    void EraseSignForWholeBar()
    {
        CMeasure* measure = FindMeasureWithinLines();
        const bool repeats =
            (tool == 0 || tool == PaletteRepeatMeasure) && measure != nullptr && measure->RepeatsLast();
        const bool rests = (tool == 0 || tool == PaletteMultiMeasureRest) && measure != nullptr &&
                           measure->GetSystem().GetMultiRestCount() != 0;
        if (repeats) {
            const EditLevel step(transaction, undo::DeleteRepeatLast);
            DeleteRepeatSign(transaction, *measure);
        }
        if (rests) {
            const EditLevel step(transaction, undo::DeleteMultiRest);
            AutoRefill pages(context, true);
            // The full count is passed on, so a rest of 8 bars is written out as 8. The lines are
            // filled again after that, when those bars exist.
            WriteOutLongRest(transaction, measure->GetSystem(), measure->GetSystem().GetMultiRestCount());
            pages.Run();
            context.ClearSelection(true);
        }
        // Without a chosen tool a click into empty space stays silent, since nothing was asked for
        // that could be missing.
        if (tool != 0 && !repeats && !rests)
            context.GetView().ShowMessage(
                QObject::tr("Only symbols of the chosen kind are deleted. Press X again to delete any"));
    }

    NoteEdits notes;
};

} // namespace

void EraseAtClick(ScoreContext& context, const ViewPosition& position)
{
    // The click works on the staff line under the pointer, so without one it is not even
    // constructed.
    if (!context.MayEdit() || context.GetCurrentStaffLine() == nullptr)
        return;
    EraseClick(context, position).Run();
    context.RefreshIfChanged();
}

} // namespace vx
