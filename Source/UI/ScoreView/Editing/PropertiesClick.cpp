// The properties tool: a click on a symbol opens the dialog that belongs to it.

#include "Score/Chunks/Midi/MidiChunk.h"
#include "Score/Chunks/Notes/ArpeggioChunk.h"
#include "Score/Chunks/Notes/NoteChunk.h"
#include "Score/Chunks/Notes/RestChunk.h"
#include "Score/Chunks/Notes/StemArticulations.h"
#include "Score/Chunks/Notes/StemChunk.h"
#include "Score/Chunks/Signs/BarlineChunk.h"
#include "Score/Chunks/Signs/DynaSymbolChunk.h"
#include "Score/Chunks/Signs/ExpressionChunk.h"
#include "Score/Chunks/Signs/GuitarChordChunk.h"
#include "Score/Chunks/Signs/KeySignatureChunk.h"
#include "Score/Chunks/Signs/TempoMarkChunk.h"
#include "Score/Chunks/Signs/TempoSymbolChunk.h"
#include "Score/Chunks/Signs/TextChunk.h"
#include "Score/Chunks/Signs/TimeSignatureChunk.h"
#include "Score/Chunks/Spanners/AccelerandoChunkData.h"
#include "Score/Chunks/Spanners/RelativeDynamicChunkData.h"
#include "Score/Chunks/Spanners/SlurChunkData.h"
#include "Score/Chunks/Spanners/TrillChunkData.h"
#include "Score/Chunks/Spanners/TupletChunkData.h"
#include "Score/DocumentSettings.h"
#include "Score/Edits/LongRest.h"
#include "Score/Edits/ScorePass.h"
#include "Score/Edits/SharedDynamics.h"
#include "Score/Edits/UndoTexts.h"
#include "Score/Layout/SystemLine.h"
#include "Score/Operations/EditTransaction.h"
#include "Score/Part.h"
#include "Score/Score.h"
#include "Score/ScoreDocument.h"
#include "Score/Staff.h"
#include "Score/System.h"
#include "UI/Dialogs/Document/TempoDlg.h"
#include "UI/Dialogs/Midi/MidiEventDialog.h"
#include "UI/Dialogs/Symbols/BarlineDialogs.h"
#include "UI/Dialogs/Symbols/DynaChunkPropDlg.h"
#include "UI/Dialogs/Symbols/OrnamentDialogs.h"
#include "UI/Dialogs/Symbols/SignatureDialogs.h"
#include "UI/Dialogs/Symbols/StemPropDlg.h"
#include "UI/Dialogs/Symbols/TupletPropertiesDlg.h"
#include "UI/Palettes/CustomValueDialogs.h"
#include "UI/ScoreView/Editing/NoteEdits.h"
#include "UI/ScoreView/Editing/ScoreTyping.h"
#include "UI/ScoreView/Editing/SignEdits.h"
#include "UI/ScoreView/Editing/ToolClick.h"
#include "UI/ScoreView/Editing/ToolClicks.h"
#include "UI/ScoreView/Vexmora4View.h"
#include "UI/ScoreView/ViewCommands.h"

#include <algorithm>
#include <cstdlib>

namespace vx {

namespace {

/// Pieces of spanners, items and lines may go while a dialog is open, so they are only looked at before.
class PropertiesClick : public ToolClick
{
public:
    PropertiesClick(ScoreContext& context, const ViewPosition& position)
        : ToolClick(context, position), score(context.GetScore())
    {}

    // Takes the first branch that fits and opens at most one dialog. A raw MIDI chunk counts only
    // if it is a program change; others fall through to the branches below. Words are tried only
    // where no item was hit, and if there are none, the click goes on to the measure and its long
    // rest.
    void Run()
    {
        // A clicked piece may be just a part of its spanner, so the dialogs work on the data
        // behind it and not on the piece.
        if (const auto* piece = Clicked<CLongChunk>())
            EditSpanner(piece->GetData());
        else if (auto* note = Clicked<CNoteChunk>())
            EditStemProperties(*note->GetStem(), note);
        else if (auto* stem = Clicked<CStemChunk>())
            EditStemProperties(*stem, &FindNearestNote(*stem));
        else if (auto* rest = Clicked<CRestChunk>())
            EditStemProperties(*rest, nullptr);
        else if (auto* arpeggio = Clicked<CArpeggioChunk>())
            EditArpeggio(*arpeggio);
        else if (auto* dynamic = Clicked<CDynaSymbolChunk>())
            EditDynamicSymbol(*dynamic);
        else if (auto* word = Clicked<CTempoSymbolChunk>())
            EditTempoWordProperties(*word);
        else if (auto* mark = Clicked<CTempoMarkChunk>())
            EditTempoMark(*mark);
        else if (auto* barline = Clicked<CBarlineChunk>())
            EditBarlineProperties(*barline);
        else if (auto* key = Clicked<CKeySignatureChunk>())
            EditKeySignature(*key);
        else if (auto* metre = Clicked<CTimeSignatureChunk>())
            EditTimeSignature(*metre);
        else if (auto* expression = Clicked<CExpressionChunk>())
            SignEdits(context).EditExpression(x, expression);
        else if (auto* chord = Clicked<CGuitarChordChunk>())
            SignEdits(context).EditGuitarChord(*chord, true);
        else if (const auto* raw = Clicked<CMidiChunk>(); raw != nullptr && raw->tag == tags::ProgramChange)
            EditProgramChange(*raw);
        else if (auto* text = Clicked<CTextChunk>())
            context.GetTyping().OpenText(position.device, *text);
        else if (item == nullptr && EditWordsAtClick(context, position))
            return;
        else if (const CMeasure* measure = FindMeasureWithinLines())
            EditMultiMeasureRest(measure->GetSystem());
    }

private:
    // Any answer but Ok counts as cancelled. Callers that group their changes ask before they
    // create the EditLevel, so a cancelled dialog opens no step.
    static bool Ask(CDialog& dialog) { return dialog.RunModal() == answer::Ok; }
    // The pass for the choices that apply to all: it covers the whole score and writes through the
    // transaction of this click, so its changes join the step that is open.
    ScorePass Everywhere() const { return {transaction, score}; }

    std::optional<PlayedSymbol> FindPlayedSymbol(RecordTag tag, int32_t kind) const
    {
        // The default quarter tempo of the score goes in as well, because the symbol is also used
        // to convert tempo values for the dialog.
        return PlayedSymbol::Find(tag, kind, score.GetDefaultQuarterTempo());
    }

    void EditProgramChange(const CMidiChunk& sign)
    {
        // The sign in the score only leads to the event that is edited. Without a partner of this
        // type the click does nothing.
        if (auto* event = dynamic_cast<CMidiTrackEvent*>(sign.GetPartner())) {
            // Showing the dialog and changing the event happen in one call that is not given the
            // transaction, so the operation has to begin before it.
            transaction.BeginOperation(undo::Properties);
            EditMidiEventWithDialog(*event, &context.GetView(), {true});
        }
    }

    // Notes and rests

    CNoteChunk& FindNearestNote(const CStemChunk& stem) const
    {
        const auto distance = [this](const auto& note) { return std::abs(note->GetPosition() - notePosition); };
        // Of notes equally near, the first in the list wins: with notes at 2 and 6 and a click at
        // 4, both are 2 away and the one listed first is taken. The stem must have a note, since
        // the result is dereferenced.
        return **std::min_element(stem.GetNotes().begin(), stem.GetNotes().end(),
                                  [&](const auto& a, const auto& b) { return distance(a) < distance(b); });
    }

    // For a rest the note is null, and OffersHeads must then be false, because ApplyHeads needs a
    // note. For a stem it is the clicked note or the one nearest to the click.
    void EditStemProperties(CDurationChunk& stemOrRest, CNoteChunk* note)
    {
        CStemPropDlg dialog(stemOrRest, note);
        if (!Ask(dialog))
            return;
        // Lives until the method ends, so heads, duration, articulations and accidentals form one
        // step together.
        const EditLevel step(transaction, undo::Properties);
        if (dialog.OffersHeads())
            ApplyHeads(dialog, *note);
        // The written value is touched only if the duration or the dots differ, so confirming a
        // change of something else leaves the rhythm alone.
        if (dialog.durationCode != stemOrRest.GetDurationCode() || dialog.m_nDots != stemOrRest.GetDots())
            NoteEdits(context).ChangeWrittenValue(stemOrRest, {dialog.durationCode, dialog.m_nDots});
        for (const ArticulationTab& tab : dialog.tabs) {
            // Only the playback value makes sense for a rest too, and this flag tells the pass
            // over the score so. Tabs that are not present are skipped by both branches.
            const bool suitsRests = tab.GetParam() == CDurationChunk::PlaybackValue;
            if (tab.isPresent && tab.applyToAll)
                Everywhere().SetDurationParam(tab.GetParam(), tab.GetStored(), true, suitsRests);
            else if (tab.isPresent)
                stemOrRest.SetParamWithUndo(transaction, tab.GetParam(), tab.GetStored());
        }
        // Beam hooks and the accidentals at articulations belong to stems, so a rest is finished
        // here.
        if (note == nullptr)
            return;

        CStemChunk& stem = *note->GetStem();
        stem.SetParamWithUndo(transaction, CDurationChunk::HookDirection, dialog.m_nHalfBeam);
        // Works on a copy in which just the two accidentals are replaced. Writing back the whole
        // set keeps the other marks of the stem.
        StemArticulations marks = stem.GetArticulations();
        marks.upperAccidental = dialog.upperAccidental;
        marks.lowerAccidental = dialog.lowerAccidental;
        stem.ChangeStemArticulations(transaction, marks);
    }

    void ApplyHeads(const CStemPropDlg& dialog, CNoteChunk& note)
    {
        const auto kind = uint8_t(dialog.m_nHeadType);
        const CStaff& staff = note.GetMeasure()->GetStaff();
        // The clicked note serves as the pattern for what counts as similar, and the pass stays
        // within its staff.
        if (dialog.m_bApplyToSimilar)
            ScorePass(transaction, staff).SetSimilarNoteHeads(&note, kind);
        else
            note.SetHeadKindWithUndo(transaction, kind);
        // No alternative to the branch above but an addition: both boxes may be ticked, and the
        // selected notes are looked for in the whole part, not just in this staff.
        if (dialog.m_bApplyToSelected)
            ScorePass(transaction, staff.GetPart()).SetSelectedNoteHeads(kind);
    }

    void EditArpeggio(CArpeggioChunk& arpeggio)
    {
        CArpeggioPropDlg dialog;
        dialog.SetPlayValue(arpeggio.GetSpread());
        if (!Ask(dialog))
            return;
        const EditLevel step(transaction, undo::ArpeggioProperties);
        // The pass gets only the value and no pattern, so the clicked arpeggio needs no change of
        // its own in that case.
        if (dialog.bApplyToAll)
            Everywhere().SetArpeggioSpread(dialog.GetPlayValue());
        else
            arpeggio.SetSpreadWithUndo(transaction, dialog.GetPlayValue());
    }

    // Spanners

    void EditSpanner(CLongChunkData& spanner)
    {
        // Trills and tuplets have dialogs of their own and leave here. The remaining spanners
        // share one dialog, which is set up from the played symbol.
        if (auto* trill = dynamic_cast<CTrillChunkData*>(&spanner))
            return EditTrill(*trill);
        if (auto* tuplet = dynamic_cast<CTupletChunkData*>(&spanner))
            return EditTupletProperties(*tuplet);

        const std::optional<PlayedSymbol> symbol = FindPlayedSymbol(spanner.tag, spanner.GetKind());
        // A spanner for which no played symbol is found has nothing to set, so no dialog opens.
        if (!symbol)
            return;
        CDynaChunkPropDlg dialog(*symbol);
        // The name is filled in here for all kinds. The method for the kind then adds the values,
        // shows the dialog and writes back what it needs.
        dialog.strName = spanner.GetName();
        if (auto* slur = dynamic_cast<CSlurChunkData*>(&spanner))
            EditSlurProperties(*slur, dialog);
        else if (auto* dynamics = dynamic_cast<CRelativeDynamicChunkData*>(&spanner))
            EditDynamicsRange(*dynamics, dialog);
        else if (auto* tempoChange = dynamic_cast<CAccelerandoChunkData*>(&spanner))
            EditTempoChangeProperties(*tempoChange, dialog);
    }

    void EditTrill(CTrillChunkData& trill)
    {
        CTrillPropDlg dialog;
        dialog.m_nLevel = trill.GetSpeed();
        if (!Ask(dialog))
            return;
        const EditLevel step(transaction, undo::TrillProperties);
        if (dialog.m_bApplyToAll)
            Everywhere().ApplyTrillProperties(uint16_t(dialog.m_nLevel));
        else
            trill.ChangeTrillSpeed(transaction, uint16_t(dialog.m_nLevel));
    }

    void EditTupletProperties(CTupletChunkData& tuplet)
    {
        CTupletPropertiesDlg dialog;
        dialog.m_nDivision = tuplet.GetActualCount();
        dialog.m_nValue = tuplet.GetNormalCount();
        // Whether the ratio is written out can be read from the text alone: 3:2 contains a colon
        // and leaves the box clear, while a plain 3 ticks it.
        dialog.m_bHideNumber = !tuplet.GetText().ToQString().contains(QLatin1Char(':'));
        dialog.m_bHideSymbol = tuplet.IsHidden();
        if (!Ask(dialog))
            return;
        const EditLevel step(transaction, undo::Properties);
        // The clicked tuplet gets its counts and text in any case. The choices below decide how
        // far hiding and the text reach beyond it, each on its own.
        tuplet.ChangeTupletData(transaction, dialog.m_nDivision, dialog.m_nValue, dialog.GetTupletText());
        if (dialog.m_nSymbolApplyTo == CTupletPropertiesDlg::OnlyThisSymbol)
            tuplet.HideWithUndo(transaction, dialog.m_bHideSymbol);
        else
            ScorePass::HideTupletsFrom(transaction, tuplet, dialog.m_bHideSymbol);
        // Runs after the change above and passes the new counts, not those that the tuplet had
        // before the dialog.
        if (dialog.m_nNumberApplyTo != CTupletPropertiesDlg::OnlyThisSymbol)
            Everywhere().RenameTuplets(dialog.m_nDivision, dialog.m_nValue, dialog.GetTupletText());
    }

    void EditSlurProperties(CSlurChunkData& slur, CDynaChunkPropDlg& dialog)
    {
        // A slur has no start value, so that stays 0. The dialog asks whether the extension is
        // off, but the slur and the pass take whether it is on, hence the negations below.
        dialog.values = {0, slur.GetExtendDuration(), slur.IsExtendOff()};
        if (!Ask(dialog))
            return;
        const EditLevel step(transaction, undo::SlurProperties);
        if (dialog.bApplyToAll)
            Everywhere().ApplySlurProperties(dialog.values.end, !dialog.values.none);
        else
            slur.ChangeSlurProperties(transaction, dialog.values.end, !dialog.values.none);
    }

    void EditDynamicsRange(CRelativeDynamicChunkData& change, CDynaChunkPropDlg& dialog)
    {
        // The score stores thousandths and the dialog shows hundredths: 750 appears as 75 and is
        // multiplied back to 750. The division cuts off the rest, so 755 appears as 75 too.
        constexpr int32_t PermillInPercent = 10;
        // Looked up through the clicked piece, which is why it comes before the dialog. It is null
        // if there is no twin, and the cast relies on a twin having the same type as the change
        // itself.
        auto* twin = static_cast<CRelativeDynamicChunkData*>(FindSharedTwin(score, item->GetChunk()));
        dialog.values = {change.GetBeginPermill() / PermillInPercent, change.GetEndPermill() / PermillInPercent};
        if (!Ask(dialog))
            return;
        const EditLevel step(transaction, undo::DynamicsProperties);
        // The name goes to the clicked spanner only, even if the values are applied to all.
        if (dialog.symbol.Has(PlayedSymbol::HasName))
            change.ChangeName(transaction, dialog.strName);
        const int32_t begin = dialog.values.start * PermillInPercent;
        const int32_t end = dialog.values.end * PermillInPercent;
        // The pass picks by tag and kind throughout the score, so the twin needs no separate
        // change and the method ends here.
        if (dialog.bApplyToAll)
            return Everywhere().ApplyDynamicChangeProperties(change.tag, begin, end, change.GetKind());
        change.ChangePermillsWithUndo(transaction, begin, end);
        if (twin != nullptr)
            twin->ChangePermillsWithUndo(transaction, begin, end);
    }

    void EditTempoChangeProperties(CAccelerandoChunkData& change, CDynaChunkPropDlg& dialog)
    {
        // Unlike the dynamics, these values go into the dialog and back without conversion.
        dialog.values = {change.GetBeginValue(), change.GetEndValue()};
        if (!Ask(dialog))
            return;
        const EditLevel step(transaction, undo::AccelerandoProperties);
        // Done before the choice of scope, so this spanner is renamed in both cases and the others
        // keep their names.
        change.ChangeName(transaction, dialog.strName);
        if (dialog.bApplyToAll)
            Everywhere().ApplyAccelerandoProperties(dialog.values.start, dialog.values.end, change.GetKind());
        else
            change.ChangeValuesWithUndo(transaction, dialog.values.start, dialog.values.end);
    }

    // Single signs

    void EditDynamicSymbol(CDynaSymbolChunk& mark)
    {
        // Fetched before the dialog like the twin of a range of dynamics. It later receives the
        // volume but not the name.
        auto* twin = static_cast<CDynaSymbolChunk*>(FindSharedTwin(score, mark));
        CDynaChunkPropDlg dialog(*FindPlayedSymbol(mark.tag, mark.GetKind()));
        // A single mark has one volume, and the dialog keeps it as the end value. The start is not
        // used.
        dialog.values.end = mark.GetVolume();
        dialog.strName = mark.GetName();
        if (!Ask(dialog))
            return;
        const EditLevel step(transaction, undo::DynamicSymbolProperties);
        mark.SetNameWithUndo(transaction, dialog.strName);
        if (dialog.bApplyToAll)
            return Everywhere().ApplyDynamicSymbolProperties(dialog.values.end, mark.GetKind());
        mark.SetVolumeWithUndo(transaction, dialog.values.end);
        if (twin != nullptr)
            twin->SetVolumeWithUndo(transaction, dialog.values.end);
    }

    void EditTempoWordProperties(CTempoSymbolChunk& word)
    {
        CDynaChunkPropDlg dialog(*FindPlayedSymbol(word.tag, word.GetKind()));
        // The dialog does not show the stored number as it is: Unpack splits it into the fields
        // and PackEnd puts it together again. Both must belong to the same symbol, here the one
        // inside the dialog.
        dialog.values = dialog.symbol.Unpack(0, word.GetTempoValue());
        dialog.strName = word.GetName();
        if (!Ask(dialog))
            return;
        const EditLevel step(transaction, undo::TempoProperties);
        const int32_t tempo = dialog.symbol.PackEnd(dialog.values);
        if (dialog.bApplyToAll)
            Everywhere().ApplyTempoProperties(tempo, word);
        else
            word.SetTempoValueForAllWithUndo(transaction, tempo);
        // Only the clicked word is renamed, and only after the tempo is set, so the pass above
        // still sees it with its old name.
        word.SetNameWithUndo(transaction, dialog.strName);
    }

    void EditTempoMark(CTempoMarkChunk& mark)
    {
        CTempoDlg dialog;
        dialog.mark = {mark.GetBeatUnit(), mark.GetBeatDots(), mark.GetBeatsPerMinute()};
        // A hidden mark opens no dialog, as IsShown is tested first. Unit, dots and tempo change
        // in a single call, so no level is needed to hold them together.
        if (mark.IsShown() && Ask(dialog))
            mark.ChangeForAllWithUndo(transaction, dialog.mark.baseNote, dialog.mark.dots, dialog.mark.tempo);
    }

    // Signatures and bars

    void EditKeySignature(CKeySignatureChunk& key)
    {
        CKeySignaturePropertiesDlg dialog;
        dialog.sharps = key.GetKeyValue();
        dialog.hideCourtesy = !key.ShowsChangeAtLineEnd();
        if (!Ask(dialog))
            return;
        const EditLevel step(transaction, undo::Properties);
        // The sign carries the kind: -3 becomes three flats, and 3 becomes three sharps. A 0
        // counts as sharps with none of them written.
        const auto kind = dialog.sharps < 0 ? CKeySignatureChunk::Flats : CKeySignatureChunk::Sharps;
        // Has to be made before the change and run after it, inside the same step, so that what it
        // does to the pages is undone along with the signature.
        AutoRefill pages(context);
        key.ChangeWithUndo(transaction, std::abs(dialog.sharps), kind, !dialog.hideCourtesy);
        pages.Run();
    }

    void EditTimeSignature(CTimeSignatureChunk& metre)
    {
        CTimeSignaturePropertiesDlg dialog;
        // The dialog works with the metre as written. As with keys, its box says hide while the
        // chunk stores show, so the flag is turned around on the way in and out.
        dialog.numerator = metre.GetWrittenNumerator();
        dialog.denominator = metre.GetWrittenDenominator();
        dialog.hideCourtesy = !metre.ShowsAtSystemEnd();
        if (!Ask(dialog))
            return;
        const EditLevel step(transaction, undo::Properties);
        AutoRefill pages(context);
        metre.ChangeWithUndo(transaction, dialog.numerator, dialog.denominator, !dialog.hideCourtesy);
        pages.Run();
    }

    void EditBarlineProperties(CBarlineChunk& barline)
    {
        using Dialog = CBarlinePropertiesDlg;
        // Null if no bar follows the barline. Playback belongs to that bar, so its setting is
        // offered only if there is one.
        CSystem* bar = barline.GetFollowingBar();
        Dialog dialog;
        dialog.bEnablePlayback =
            bar != nullptr && score.GetDocument().GetPageInt(setting::PlayMetre) != setting::PlayAsWritten;
        // Splitting needs a bar on either side within the line. An enabled split must imply a
        // following bar, because the position below is read from it without a test.
        dialog.bEnableSplit =
            !item->Has(HitItem::FirstBarline) && !item->Has(HitItem::LastBarline) && !item->Has(HitItem::StartRepeat);
        dialog.bEnableRepeat = barline.OpensRepeat();
        dialog.nPlayback = bar != nullptr && !bar->FollowsMetre() ? Dialog::AsWritten : Dialog::CurrentTimeSignature;
        dialog.nPageLayout = int32_t(barline.GetLayoutBreak());
        dialog.bInvisible = barline.IsHidden();
        // The list in the dialog starts at the fewest passes, so that count is index 0. The same
        // number is added again when the repeat is written.
        dialog.nRepeatIndex = barline.GetRepeatCount() - Dialog::FewestPasses;
        // Measured before the dialog opens, as the line may be gone afterwards. It is needed only
        // for a split.
        const int32_t xInLine = dialog.bEnableSplit ? bar->GetMeasure(line.GetStaffIndex())->GetDrawnX() : 0;
        if (!Ask(dialog))
            return;

        const EditLevel step(transaction, undo::Properties);
        CPart& part = line.GetStaff().GetPart();
        if (dialog.bEnablePlayback)
            bar->SetParamWithUndo(transaction, CSystem::FollowMetre, dialog.nPlayback == Dialog::CurrentTimeSignature);
        barline.SetParamWithUndo(transaction, CBarlineChunk::HiddenParam, dialog.bInvisible);
        barline.RepeatSectionWithUndo(transaction, dialog.nRepeatIndex + Dialog::FewestPasses);
        if (dialog.bSplitSystems) {
            // The line is looked up again from the bar, since the one that was clicked may have
            // been replaced meanwhile.
            SystemLine& whole = *bar->GetPart().FindSystemLineOfBar(*bar);
            // Widths are fixed first, so that the split at the measured position starts from the
            // widths the line has now.
            whole.FixWidthsWithUndo(transaction);
            whole.SplitWidthWithUndo(transaction, *barline.GetPrecedingBar(), xInLine);
        }
        SetLayoutBreakWithUndo(transaction, part, barline, dialog.nPageLayout);
    }

    void EditMultiMeasureRest(CSystem& bar)
    {
        CustomValues values;
        values.measureCount = uint16_t(bar.GetMultiRestCount());
        // Lets the dialog ask how many bars a given count would really take in, starting from this
        // bar.
        const auto countTakenIn = [&](int count) { return CountBarsForRest(bar, count); };
        // A count of 0 means that the bar has no long rest, and then no dialog opens. The dialog
        // writes its answer into values, which is read below.
        if (values.measureCount == 0 || CPalCustomRestDlg(values, nullptr, countTakenIn).RunWithButtons() != answer::Ok)
            return;
        const EditLevel step(transaction, undo::Properties);
        PutLongRest(transaction, bar, values.measureCount);
    }

    CScore& score;
};

/// Its marker shows that there is something to click, but its name and all else before its lines will do. Returns null
/// beside all names.
const SystemStaffItem* FindStaffNameAt(const ScoreContext& context, const ViewPosition& position)
{
    const SystemLine& line = context.GetCurrentSystemLine();
    if (const SystemStaffItem* marked = line.StaffPositionAt(position.device))
        return marked;
    const StaffLine& staffLine = *context.GetCurrentStaffLine();
    const CRect& lines = staffLine.GetRect();
    // The zone reaches one staff height beyond the lines on both sides: lines from 100 to 140 give
    // 60 to 180.
    int32_t top = lines.top - lines.Height();
    int32_t bottom = lines.bottom + lines.Height();
    for (const auto& other : line.GetStaffLines()) { // The name of a piano stands between its staves.
        if (&*other == &staffLine || !other->GetStaff().IsInGrandStaffWith(staffLine.GetStaff()))
            continue;
        // Another staff of the group extends the zone to its own lines without a further margin.
        // With 60 to 180 so far, a staff from 200 to 240 moves the bottom to 240.
        top = std::min(top, other->GetRect().top);
        bottom = std::max(bottom, other->GetRect().bottom);
    }
    const bool isBesideStaff =
        position.logical.x < lines.left && position.logical.y >= top && position.logical.y <= bottom;
    return isBesideStaff ? line.FindStaffPosition(staffLine.GetStaff()) : nullptr;
}

} // namespace

void EditPropertiesAtClick(ScoreContext& context, const ViewPosition& position)
{
    // Names are looked for only if no item lies under the pointer, so a symbol in front of the
    // staff keeps its own dialog.
    const SystemStaffItem* name = context.GetHotItem() == nullptr ? FindStaffNameAt(context, position) : nullptr;
    if (name != nullptr)
        return EditStaffProperties(context, *name->staff, false);
    // The object lives for this one click. Refreshing comes after it, when the dialog is closed
    // and the changes are made.
    PropertiesClick(context, position).Run();
    context.RefreshIfChanged();
}

} // namespace vx
