/*
 * Puts signs into the score at a clicked place or changes those already there, from signatures and
 * barlines to tempo marks and chord symbols. The methods largely share one path: find the place
 * from x, leave if there is none or a dialog is cancelled, open an EditLevel, set up a layout
 * helper such as AutoRefill, LayoutRenewal or FeetOfPages, edit through the common transaction and
 * let the helper finish the layout. Leaving before the EditLevel means that a refused click adds
 * no undo step. Program changes take another way, as they are handed to the MIDI side.
 */
#include "UI/ScoreView/Editing/SignEdits.h"

#include "Framework/Dialogs/CheckedMessageBox.h"
#include "Framework/Threads/GuiTasks.h"
#include "MIDI/MidiMeasure.h"
#include "MIDI/MidiSystem.h"
#include "Resources/Commands.h"
#include "Score/Chunks/Signs/BarlineChunk.h"
#include "Score/Chunks/Signs/ClefKinds.h"
#include "Score/Chunks/Signs/DynaSymbolChunk.h"
#include "Score/Chunks/Signs/ExpressionChunk.h"
#include "Score/Chunks/Signs/GuitarChordChunk.h"
#include "Score/Chunks/Signs/KeySignatureChunk.h"
#include "Score/Chunks/Signs/TempoMarkChunk.h"
#include "Score/Chunks/Signs/TempoSymbolChunk.h"
#include "Score/Chunks/Signs/TextChunk.h"
#include "Score/Chunks/Signs/TimeSignatureChunk.h"
#include "Score/DocumentSettings.h"
#include "Score/Edits/BarlineSigns.h"
#include "Score/Edits/DiagramRoom.h"
#include "Score/Edits/HeldChords.h"
#include "Score/Edits/PageTexts.h"
#include "Score/Edits/PlayersPart.h"
#include "Score/Edits/SharedDynamics.h"
#include "Score/Edits/UndoTexts.h"
#include "Score/Layout/LayoutRenewal.h"
#include "Score/Layout/Movements.h"
#include "Score/Layout/StaffLine.h"
#include "Score/Layout/StaffSign.h"
#include "Score/Layout/SystemLine.h"
#include "Score/Measure.h"
#include "Score/Operations/EditTransaction.h"
#include "Score/Part.h"
#include "Score/ProgramSettings.h"
#include "Score/Score.h"
#include "Score/ScoreDocument.h"
#include "Score/SignsOverRests.h"
#include "Score/System.h"
#include "UI/Dialogs/Chords/GuchMainDlg.h"
#include "UI/Dialogs/Document/TempoDlg.h"
#include "UI/Dialogs/Midi/MidiEventDialog.h"
#include "UI/Dialogs/Symbols/ExpressionDlg.h"
#include "UI/ScoreView/Editing/NoteEdits.h"
#include "UI/ScoreView/Editing/PaletteSymbols.h"
#include "UI/ScoreView/ScoreContext.h"
#include "UI/ScoreView/Vexmora4View.h"

#include <string>

namespace vx {

using namespace commands;

namespace {

// The setting is read when the hint is about to appear, not when it is posted, so a hint that is
// still waiting stays away once the user has ticked the box.
void ShowPianoDynamicsHint()
{
    if (!ProgramSettings().GetBool(app_setting::ExplainPianoDynamics))
        return;
    CCheckedMessageBox box;
    box.ShowMessage(QObject::tr("Dynamic Markings for Piano"),
                    QObject::tr("If you are applying this dynamic to a piano part, you will need to enter it for both "
                                "left and right-hand parts.\nIf you only want one dynamic marking to be visible, "
                                "insert the second marking in HIDDEN mode\n(The button is found in the tool palette "
                                "inside the TOOLS tab.)"),
                    QObject::tr("Don't show this message again."), box::Information);
    if (box.checked)
        ProgramSettings().SetBool(app_setting::ExplainPianoDynamics, false);
}

constexpr int LeastEmptyBar = 16; // staff spaces

/// An empty bar is there to be written into, however close to another barline the user has clicked.
void GiveRoomForNotes(CEditTransaction& transaction, CSystem& bar, int32_t leastWidth)
{
    // Each staff of the bar must be without events; one rest or note in any of them keeps the
    // width. The bar is only ever widened: with a staff space of 10 the callers ask for 160, so a
    // bar of 120 grows to 160 and one of 200 stays.
    const auto& measures = bar.GetMeasures();
    const bool isEmpty = std::all_of(measures.begin(), measures.end(),
                                     [](const auto& measure) { return measure->CountVerticalEvents() == 0; });
    if (isEmpty && bar.GetNominalWidth() < leastWidth)
        bar.ResizeWithUndo(transaction, leastWidth);
}

/// A denominator of 0 stands for the signs of common and cut time.
CTimeSignatureChunk::Metre MetreOf(CommandId command, const CustomValues& custom)
{
    // The order must match that of the command ids, because the distance from the first id is the
    // index: first + 3 gives {2, 4}. A command outside the range takes the numbers that the user
    // has set.
    static constexpr CTimeSignatureChunk::Metre Presets[] = {{4, 0}, {2, 0}, {2, 2}, {2, 4},
                                                             {3, 4}, {4, 4}, {3, 8}, {6, 8}};
    return symbols::Metres.Contains(command) ? Presets[command - symbols::Metres.first]
                                             : CTimeSignatureChunk::Metre{custom.numerator, custom.denominator};
}

CMeasureSimplePosChunk& InsertSign(CEditTransaction& transaction, const SimpleSymbol& symbol, MeasurePosition place)
{
    if (symbol.tag != tags::Rehearsal)
        return *CSimpleMeasureChunk::InsertWithUndo(transaction, *place.measure, symbol.tag, symbol.kind,
                                                    place.position);
    // Rehearsal marks are text chunks and need their content written. Kinds count from 0 and the
    // printed numbers from 1, so kind 0 becomes "1".
    CTextChunk& mark = *CTextChunk::Insert(transaction, *place.measure, place.position, tags::Rehearsal);
    mark.SetTextDataWithUndo(transaction, TextData(std::to_string(symbol.kind + 1), CETextStyleMgr::RehearsalStyle));
    return mark;
}

// Relies on the palette ids following the order of the enumeration from Single on: PaletteBarline
// itself gives Single, and PaletteBarline + 2 the kind two after it.
CBarlineChunk::Kind BarlineKindOf(CommandId command)
{
    return static_cast<CBarlineChunk::Kind>(CBarlineChunk::Single + command - PaletteBarline);
}

/// It stands twice there: what ends the one line and the repeat that opens the next come and go by themselves.
void ChangeBarlineAtLineBreak(CEditTransaction& transaction, CBarlineChunk& barline, CBarlineChunk::Kind kind,
                              bool endsLine)
{
    // A start repeat changes only the opening of the next line, while a combined repeat changes
    // both sides. A single barline clears just the side that was clicked: the start repeat if
    // endsLine is false, otherwise the end of the line. Every other kind changes the end alone.
    BarlineSigns signs(barline);
    const bool opensRepeat = kind == CBarlineChunk::StartRepeat || kind == CBarlineChunk::EndAndStartRepeat;
    const bool clearsStart = kind == CBarlineChunk::Single && !endsLine;
    if (opensRepeat || clearsStart)
        signs.StartRepeat(opensRepeat);
    if (kind != CBarlineChunk::StartRepeat && !clearsStart)
        signs.ChangeEnd(kind);
    signs.WriteTo(transaction, barline);
}

} // namespace

SignEdits::SignEdits(ScoreContext& context)
    : context(context), score(context.GetScore()), transaction(context.GetTransaction()), palette(Palette())
{}

// Posted instead of shown at once, because InsertSimpleSymbol asks for it while its edit step is
// still open, and the box waits for the user.
void PostPianoDynamicsHint() { PostTask(&ShowPianoDynamicsHint); }

// Signatures and clefs

void SignEdits::InsertKeySignature(int32_t x, CommandId command)
{
    const CStaff& staff = context.GetCurrentStaffLine()->GetStaff();
    const auto place = context.FindPlaceAt(x);
    if (!place || staff.IsPercussion() || staff.IsTablature())
        return;
    const EditLevel step(transaction, undo::ChangeKeySignature);
    AutoRefill pages(context);
    // A measure has one key signature at its start, so an existing one is changed instead of
    // getting a second beside it. The exact position of the click does not matter, only its
    // measure.
    CKeySignatureChunk& key = place->measure->BeginsKeySignature()
                                  ? *place->measure->GetKeySignature()
                                  : *CKeySignatureChunk::Insert(transaction, *place->measure);
    key.SetHiddenWithUndo(transaction, context.IsHiddenMode());
    // The flats are tested first, which needs their ids to lie above those of the sharps.
    // PaletteKeySharp1 + 2 gives three sharps, and an id below both ranges gives a key without
    // signs.
    if (command >= PaletteKeyFlat1)
        key.ChangeWithUndo(transaction, int(command - PaletteKeyFlat1) + 1, CKeySignatureChunk::Flats, true);
    else if (command >= PaletteKeySharp1)
        key.ChangeWithUndo(transaction, int(command - PaletteKeySharp1) + 1, CKeySignatureChunk::Sharps, true);
    else
        key.ChangeWithUndo(transaction, 0, CKeySignatureChunk::NoSigns, true);
    pages.Run();
}

void SignEdits::InsertTimeSignature(int32_t x, CommandId command)
{
    const auto place = context.FindPlaceAt(x);
    if (!place)
        return;
    const EditLevel step(transaction, undo::ChangeTimeSignature);
    AutoRefill pages(context);
    CSystem& bar = place->measure->GetSystem();
    // The signature belongs to the bar and not to the clicked staff, so one that is already there
    // is found from any staff and changed.
    CTimeSignatureChunk& signature =
        bar.BeginsTimeSignature() ? *bar.GetTimeSignature() : *CTimeSignatureChunk::Insert(transaction, bar);
    const auto [numerator, denominator] = MetreOf(command, palette.customValues);
    signature.ChangeWithUndo(transaction, numerator, denominator, true);
    signature.SetHiddenWithUndo(transaction, context.IsHiddenMode());
    // Comes after the new metre is in place, and only for the opening bar of the first part. A
    // change of metre further on leaves the tempo of the score alone.
    if (bar.IsFirstInPart() && score.IndexOfPart(bar.GetPart()) == 0)
        score.SetHalfNoteTempoForCutTime(transaction);
    pages.Run();
}

/// Before the rest of an empty bar there is no place for a clef but its start.
static bool IsAtStartOfEmptyBar(const MeasurePosition& place)
{
    // Events without notes do not count, so a bar with nothing but rests is empty here, as is one
    // without events. Only clicks in the left half are drawn to the start.
    const auto events = place.measure->CollectVerticalEvents();
    return place.position < MeasureWidth / 2 &&
           std::all_of(events.begin(), events.end(), [](const auto* event) { return event->CollectNotes().empty(); });
}

void SignEdits::InsertClef(int32_t x, CommandId command, CClefChunk* clicked)
{
    const CStaff& staff = context.GetCurrentStaffLine()->GetStaff();
    auto place = context.FindPlaceAt(x);
    if (place && IsAtStartOfEmptyBar(*place))
        place->position = 0;
    // A clicked clef is changed on any staff and needs no place. Only without one must there be a
    // place on a staff that is neither percussion nor tablature.
    if (clicked == nullptr && (!place || staff.IsPercussion() || staff.IsTablature()))
        return;
    const EditLevel step(transaction, undo::InsertClef);
    const CClefChunk::Kind kind = FindClefOfCommand(command)->kind;
    // The place is read only if no clef was clicked, and then the check above has made sure that
    // it exists. A click at the start changes the clef that stands there; a null result, there or
    // further into the bar, means that a new one is inserted.
    CClefChunk* clef = clicked == nullptr && place->position <= 0 ? place->measure->FindClefAtStart() : clicked;
    if (clef != nullptr)
        clef->ChangeKindWithUndo(transaction, kind);
    else
        clef = CClefChunk::Insert(transaction, *place->measure, std::clamp(place->position, 0, MeasureWidth), kind);
    clef->SetHiddenWithUndo(transaction, context.IsHiddenMode());
    // A clef inside the bar stands between the notes and needs room among them, so the bar is
    // spaced again. One at position 0 does not cause this.
    if (clef->GetPosition() > 0)
        AutoSpace(transaction, clef->GetMeasure()->GetSystem());
}

// Barlines

void SignEdits::ChangeBarline(CBarlineChunk& barline, CommandId command, bool endsLine)
{
    const EditLevel step(transaction, undo::ChangeBarline);
    AutoRefill pages(context); // A repeat at the start of a line takes room from its notes and words.
    const CBarlineChunk::Kind kind = BarlineKindOf(command);
    // The barline counts as standing at a line break only if it has a bar on both sides and the
    // second one opens a line. In all other places one kind describes it fully and is set
    // directly.
    const CSystem* next = barline.GetFollowingBar();
    CSystem* const previous = barline.GetPrecedingBar();
    if (previous == nullptr || next == nullptr || !next->OpensLine()) {
        barline.SetParamWithUndo(transaction, CBarlineChunk::KindParam, kind);
    }
    else {
        ChangeBarlineAtLineBreak(transaction, barline, kind, endsLine);
    }
    pages.Run();
    // Looked up only after the pages are refilled, since bars may have moved to another line by
    // then. A barline without a bar before it has no such line, and scanned pages keep their
    // printed layout.
    SystemLine* const line = previous == nullptr ? nullptr : previous->GetPart().FindSystemLineOfBar(*previous);
    if (line != nullptr && !line->GetPart().pageSetup.FollowsScan())
        KeepRepeatDotsFree(transaction, *line);
}

void SignEdits::InsertBarline(int32_t x, CommandId command)
{
    const StaffLine::MeasureHit hit = context.GetCurrentStaffLine()->MeasureAt(x, false);
    if (hit.measure == nullptr || hit.x <= 0)
        return;
    CSystem& left = hit.measure->GetSystem();
    // Asked before the step is opened, so a refusal changes nothing and only shows the message.
    if (!FindPlaceOfNewBarline(left, hit.x))
        return context.GetView().ShowMessage(QObject::tr("No barline can go through this tremolo or tuplet"));
    const EditLevel step(transaction, undo::InsertBarline);
    // Recorded before the split, while the beam groups of the whole bar can still be seen. The
    // entries follow the order of the staves, so the measures of both halves find theirs by staff
    // index further down.
    std::vector<StemGroups> groupsByHand; // of each staff
    for (const auto& measure : left.GetMeasures())
        groupsByHand.push_back(FindGroupsByHand(*measure));
    AutoRefill pages(context, true);
    context.GetCurrentSystemLine().FixWidthsWithUndo(transaction);
    CSystem* right = left.SplitWithUndo(transaction, hit.x);
    if (right == nullptr)
        return;
    // The start barline of the new right bar is the one just inserted. The left bar remains the
    // same object, which is why both can be worked on below.
    right->GetStartBarline()->SetParamWithUndo(transaction, CBarlineChunk::KindParam, BarlineKindOf(command));
    GiveRoomForNotes(transaction, left, LeastEmptyBar * context.GetCurrentStaffLine()->GetStaffSpace());
    GiveRoomForNotes(transaction, *right, LeastEmptyBar * context.GetCurrentStaffLine()->GetStaffSpace());
    context.RefreshIfChanged(); // spacing needs to know how much room the signatures leave in the two bars
    // Beams come before spacing, because the room that notes take depends on how they are joined.
    // Without automatic beaming the bars are still spaced.
    for (CSystem* bar : {&left, right}) {
        for (const auto& measure : bar->GetMeasures()) {
            if (palette.HasMode(editmode::AutoBeaming))
                RebeamAround(transaction, *measure, groupsByHand[size_t(measure->GetStaffIndex())]);
        }
        AutoSpace(transaction, *bar);
    }
    pages.Run();
}

// Single signs

void SignEdits::InsertSimpleSymbol(CommandId command, int32_t x, int32_t height, CSimpleMeasureChunk* replaced)
{
    const std::optional<SimpleSymbol> symbol = SimpleSymbolOf(command);
    // A replaced sign supplies its own measure and position, and x is ignored. The place is copied
    // here, so it outlives the deletion of that sign below.
    auto place =
        replaced != nullptr ? MeasurePosition{replaced->GetMeasure(), replaced->GetPosition()} : context.FindPlaceAt(x);
    if (!symbol || !place)
        return;
    if (replaced == nullptr && symbol->tag == tags::TempoSymbol)
        place->position = AlignWithOtherPlayers(*place->measure, place->position);
    const EditLevel step(transaction, symbol->undoText);
    LayoutRenewal signs(context.GetActivePart()); // The notes keep their room, and the words below make some.
    // The order matters: the height and the linked twin are both found through the old sign, so it
    // can be deleted only after them.
    if (replaced != nullptr) {
        height = replaced->GetPitch();
        DeleteSharedTwin(transaction, score, *replaced);
        replaced->DeleteWithUndo(transaction);
    }
    if (!place->measure->IsVisible())
        place->measure->SetVisibleWithUndo(transaction, true);
    CMeasureSimplePosChunk& sign = InsertSign(transaction, *symbol, *place);
    sign.SetHiddenWithUndo(transaction, context.IsHiddenMode());
    sign.SetPitchWithUndo(transaction, height);

    if (const auto* dynamic = dynamic_cast<const CDynaSymbolChunk*>(&sign)) {
        // Sharing comes first, so that the check for a linked dynamic already sees the partner's
        // copy. The hint is left for grand staves whose other hand has received none.
        if (SharesDynamics(score))
            ShareDynamicWithPartner(transaction, *dynamic);
        if (FindGrandStaffPartner(*place->measure) != nullptr && FindLinkedDynamic(*dynamic) == nullptr)
            PostPianoDynamicsHint();
    }
    // Whoever clicks at the start of a bar does not see what a tempo or a letter will reach from there.
    const bool hasOwnHeight =
        replaced != nullptr || (symbol->tag != tags::TempoSymbol && symbol->tag != tags::Rehearsal);
    // A replacement takes over the height of the old sign, and most new signs keep the height of
    // the click. New tempo symbols and rehearsal marks are placed by the layout instead.
    hasOwnHeight ? signs.RunNearby(transaction) : signs.RunForNewSigns(transaction);
}

/// "Not fast" is no tempo word, but the metronome mark behind it begins with it, too. Null without such a text.
static const CTextChunk* FindTextBefore(const CMeasure& measure, int32_t position)
{
    constexpr int32_t LeastWidth = 4, WidestGap = 3, WidestGapAtStart = 10; // staff spaces
    constexpr int32_t TopLine = HeightAt(8), LowestTitle = HeightAt(32);    // Titles stand over the music of the page.
    const int32_t space = measure.GetParam(CMeasure::LineSpacing);
    const int32_t gap = BeginsMovement(measure.GetSystem()) ? WidestGapAtStart : WidestGap;
    const CTextChunk* found = nullptr;
    for (const auto& chunk : measure.GetChunks()) {
        const auto* text = dynamic_cast<const CTextChunk*>(chunk.get());
        if (text == nullptr || text->IsHidden() || text->GetPitch() < TopLine || text->GetPitch() > LowestTitle ||
            text->GetPosition() >= position)
            continue;
        // The width is measured on the page, while positions are shares of MeasureWidth, so the
        // distance is converted first, in 64 bits to keep the product from overflowing. With a
        // staff space of 10, a text 60 wide reaches 60 + 30 = 90, or 160 at the start of a
        // movement. A click a quarter of the way into a bar with room for 400 is 100 from a text
        // at its start: too far, except in the second case. If several texts fit, the last in the
        // measure's order wins.
        const int32_t width = RightOfText(*text) - text->GetLinearX();
        const int64_t distance =
            int64_t{position - text->GetPosition()} * measure.GetSystem().GetRoomForNotes() / MeasureWidth;
        if (width >= LeastWidth * space && distance <= width + gap * space)
            found = text;
    }
    return found;
}

void SignEdits::InsertTempoMark(int32_t x)
{
    MeasurePosition place = *context.FindPlaceAt(x, true);
    place.position = AlignWithOtherPlayers(*place.measure, place.position);
    const auto& tempo = context.GetScore().GetDefaultTempo();
    CTempoDlg dialog;
    // The dialog opens with the default tempo of the score, and nothing is edited until it is
    // confirmed.
    dialog.mark = {tempo.beatUnit, tempo.dots, tempo.beatsPerMinute};
    if (dialog.RunModal() != answer::Ok)
        return;
    const EditLevel step(transaction, undo::InsertTempoMark);
    LayoutRenewal signs(context.GetActivePart());
    if (!place.measure->IsVisible())
        place.measure->SetVisibleWithUndo(transaction, true);
    // A real tempo word goes before ordinary text. If either is found, the mark takes its position
    // instead of the clicked one, so that both begin at the same place.
    const CMeasureChunk* word = FindWordBefore(*place.measure, place.position);
    if (word == nullptr)
        word = FindTextBefore(*place.measure, place.position);
    CTempoMarkChunk& mark =
        *CTempoMarkChunk::Insert(transaction, *place.measure, word == nullptr ? place.position : word->GetPosition());
    mark.ChangeWithUndo(transaction, dialog.mark.baseNote, dialog.mark.dots, dialog.mark.tempo);
    mark.SetHiddenWithUndo(transaction, context.IsHiddenMode());
    signs.RunForNewSigns(transaction);
}

void SignEdits::InsertProgramChange(int32_t x)
{
    const auto place = context.FindPlaceAt(x);
    // Null if the click hit no measure or the measure has no MIDI partner; either way there is no
    // track to write to.
    const auto* measure = place ? dynamic_cast<CMidiMeasure*>(place->measure->GetPartner()) : nullptr;
    if (measure == nullptr)
        return;
    const CMidiSystem& bar = measure->GetSystem();
    // Scales the place to ticks of the bar: halfway into a bar of 1920 ticks is 960. The clamp
    // keeps a click at the far right at 1919, as tick 1920 would already belong to the next bar.
    const auto offset = static_cast<int32_t>(int64_t{place->position} * bar.GetLength() / MeasureWidth);
    const int32_t time = bar.GetStartTime() + std::clamp(offset, 0, bar.GetLength() - 1);
    EditProgramChangeAt(measure->GetTrack(), time, context.GetView());
}

void SignEdits::EditExpression(int32_t x, CSimpleMeasureChunk* expression)
{
    const auto place = expression != nullptr ? MeasurePosition{expression->GetMeasure(), expression->GetPosition()}
                                             : context.FindPlaceAt(x);
    CExpressionDlg dialog;
    if (expression != nullptr)
        dialog.expression = expression->GetName();
    // Without a place the dialog does not open. An empty text counts as cancelling, so clearing
    // the text of an existing expression neither changes nor deletes it.
    if (!place || dialog.RunModal() != answer::Ok || dialog.expression.IsEmpty())
        return;
    const EditLevel step(transaction, expression != nullptr ? undo::ChangeExpression : undo::InsertExpression);
    if (!place->measure->IsVisible())
        place->measure->SetVisibleWithUndo(transaction, true);
    LayoutRenewal signs(context.GetActivePart());
    if (expression == nullptr)
        expression = &InsertExpression(transaction, *place->measure, place->position);
    expression->SetNameWithUndo(transaction, dialog.expression);
    signs.RunForNewSigns(transaction);
}

void SignEdits::InsertGuitarChord(int32_t x)
{
    const auto place = context.FindPlaceAt(x);
    CGuchMainDlg dialog(&score.GetDocument());
    if (!place || dialog.RunModal() != answer::Ok)
        return;
    const EditLevel step(transaction, undo::InsertGuitarChord);
    // Created before the first change, as it is what MakeRoomForDiagram later uses to keep the
    // pages as they were.
    const FeetOfPages feet(context.GetActivePart());
    if (!place->measure->IsVisible())
        place->measure->SetVisibleWithUndo(transaction, true);
    const StaffLine& line = *context.GetCurrentStaffLine();
    // Searched before the insertion, since afterwards the new symbol itself could be the first one
    // on the line. Its height is taken over so that the symbols of a line stand level.
    const auto* neighbour = static_cast<const CGuitarChordChunk*>(line.FirstChunk(nullptr, tags::GuitarChord));
    CGuitarChordChunk& symbol =
        CGuitarChordChunk::Insert(transaction, *place->measure, place->position, dialog.chord, dialog.appearance);
    if (neighbour != nullptr)
        symbol.SetPitchWithUndo(transaction, neighbour->GetPitch());
    symbol.SetHiddenWithUndo(transaction, context.IsHiddenMode());
    MakeRoomForDiagram(feet);
}

void SignEdits::MakeRoomForDiagram(const FeetOfPages& feet)
{
    feet.Keep(transaction); // The words above the symbol may have taken room from the last line already.
    // The layout is brought up to date before the room for diagrams is worked out, and again
    // afterwards to take in the room that was made. Callers must still have their edit step open.
    context.RefreshIfChanged();
    MakeRoomForDiagrams(transaction, {&context.GetCurrentSystemLine()});
    context.RefreshIfChanged();
}

// The symbol is changed in place, so its measure and position stay. With fromChunk false the
// dialog does not start from the symbol's present chord, yet confirming it still overwrites that
// chord.
void SignEdits::EditGuitarChord(CGuitarChordChunk& symbol, bool fromChunk)
{
    CGuchMainDlg dialog(&score.GetDocument());
    if (fromChunk)
        dialog.StartFrom(symbol);
    if (dialog.RunModal() != answer::Ok)
        return;
    const EditLevel step(transaction, undo::InsertGuitarChord);
    const FeetOfPages feet(context.GetActivePart());
    symbol.SetHiddenWithUndo(transaction, context.IsHiddenMode());
    symbol.ChangeWithUndo(transaction, dialog.chord, dialog.appearance);
    MakeRoomForDiagram(feet);
}

} // namespace vx
