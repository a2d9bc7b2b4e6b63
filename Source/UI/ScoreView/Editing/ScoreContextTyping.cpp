// Typing into the score: texts, lyrics syllable by syllable, and the frets of a tablature.

#include "Framework/Windows/VirtualKeys.h"
#include "Resources/Commands.h"
#include "Score/Chunks/Notes/TabulatureNoteChunk.h"
#include "Score/Chunks/Notes/VerticalEventChunk.h"
#include "Score/Chunks/Signs/TextChunk.h"
#include "Score/Chunks/Spanners/LongChunkData.h"
#include "Score/Drawing/TextDataDrawer.h"
#include "Score/Edits/UndoTexts.h"
#include "Score/Layout/BarSpacer.h"
#include "Score/Layout/ScorePage.h"
#include "Score/Layout/StaffLine.h"
#include "Score/Layout/SystemLine.h"
#include "Score/Measure.h"
#include "Score/Operations/EditTransaction.h"
#include "Score/Part.h"
#include "Score/ProgramSettings.h"
#include "Score/Score.h"
#include "UI/Dialogs/Symbols/TextStylesDlg.h"
#include "UI/Palettes/PaletteManager.h"
#include "UI/ScoreView/ScoreContext.h"
#include "UI/ScoreView/TextEditor.h"
#include "UI/ScoreView/Vexmora4View.h"

#include <QScopeGuard>

#include <algorithm>
#include <chrono>
#include <cstdlib>
#include <utility>

namespace vx {

namespace {

// Verses count from 0, so 9 is the last one that can be typed.
constexpr int MostTypedVerses = 10;

// Works for both kinds of argument because the virtual keys of the digit row have the same codes
// as the characters. The numeric pad has other key codes, but its characters match.
bool IsDigit(uint32_t keyOrCharacter) { return keyOrCharacter >= '0' && keyOrCharacter <= '9'; }

// The tab moves on without saying how the syllable ends; the other three are also kept as its
// separator.
bool EndsSyllable(char32_t character)
{
    return character == '\t' || character == LyricSyllable::EndOfWord || character == LyricSyllable::Hyphen ||
           character == LyricSyllable::Extender;
}

// Nothing goes between the lines: "glo" and "ria" become "gloria".
CString JoinLines(const TextData& text)
{
    QString joined;
    for (const std::u32string& line : text.lines)
        joined += QString::fromStdU32String(line);
    return joined;
}

/// With its items. Returns null when the measure's line does not show its staff.
StaffLine* FindStaffLineOf(const CMeasure& measure)
{
    const SystemLine* line = measure.GetStaff().GetPart().FindSystemLineOfBar(measure.GetSystem());
    StaffLine* staffLine = line == nullptr ? nullptr : line->FindStaffLine(measure.GetStaff());
    if (staffLine != nullptr)
        staffLine->EnsureDisplayItems();
    return staffLine;
}

/// Whether it stands in the middle above the music of its page.
bool IsTitle(const CTextChunk& text, const ScoreDrawContext& context)
{
    const HitItem* item = text.GetFirstHandleItem();
    if (item == nullptr || !item->GetStaffLine().GetSystemLine().IsFirstOnPage() || !text.StandsInHeader())
        return false;
    const ScorePage& page = item->GetStaffLine().GetSystemLine().GetPage();
    // Item edges count from the staff line, so the line's own place on the page is added before
    // the text is compared with the middle of the page.
    const int32_t left = item->GetStaffLine().GetRect().left - context.GetPageOrigin(page.GetScoreIndex()).x;
    const int32_t pageWidth = page.GetSize().cx;
    // The middle of the text may be off by less than a twentieth of the page width. On a page 2000
    // wide, a line at 100 with an item from 700 to 1000 has its middle at 950, which is 50 off and
    // within the limit of 100.
    return std::abs(left + (item->left + item->right) / 2 - pageWidth / 2) < pageWidth / 20;
}

int32_t WidthOf(const TextData& text, const CETextStyleMgr& styles)
{
    // The scale is fixed, so widths measured before and after a change can be compared whatever
    // the zoom of the view.
    constexpr double InLayoutUnits = 100;
    return CTextDataDrawer(text, styles, InLayoutUnits).GetMaxLineWidth();
}

// Styles are found by name, and one that no longer exists gives the default style.
int FindStyle(const CScore& score, const CString& name)
{
    const std::vector<tagETextStyle>& styles = score.textStyles.styles;
    const auto found =
        std::find_if(styles.begin(), styles.end(), [&](const tagETextStyle& style) { return style.name == name; });
    return found != styles.end() ? int(found - styles.begin()) : int(CETextStyleMgr::DefaultStyle);
}

/// Nothing is sung on grace notes.
CVerticalEventChunk* SungNeighbour(const CVerticalEventChunk& event, bool next)
{
    return next ? event.NextVerticalEvent(false, true) : event.PrevVerticalEvent(false, true);
}

} // namespace

// Keys

bool ScoreContext::OnChar(char32_t character)
{
    // A fret that is being typed takes digits before anything else; other characters go on to the
    // tests below.
    if (CTabulatureNoteChunk* note = FindFretNote(); note != nullptr && IsDigit(character)) {
        note->TypeTabDigit(transaction, int(character - '0'));
        FretTyped(*note);
        return true;
    }
    // Without an editor the character is either swallowed with a hint or left to run as a command;
    // the return value tells which.
    if (!IsEditingText()) {
        if (IgnoresLetters())
            view.ShowMessage(
                QObject::tr("Nothing is being typed: click, or press Esc, and the keys are commands again"));
        return IgnoresLetters();
    }
    if (typing.kind == TypingState::Lyric && EndsSyllable(character))
        EndSyllable(char(character));
    else
        textEditor->InsertChar(character);
    return true;
}

bool ScoreContext::OnEditKey(uint32_t key, bool shift)
{
    // While a fret is open it decides alone about the key, and the text editor does not see it.
    if (CTabulatureNoteChunk* note = FindFretNote())
        return OnFretKey(*note, key);
    // Esc wakes the commands even when no editor is open. In that case the key still counts as
    // unused, so it can have its usual effect too.
    if (key == VirtualKeyEscape)
        LetKeysRunCommands();
    if (!IsEditingText())
        return false;
    if (key == VirtualKeyEscape)
        CloseTextEditor(true);
    else if (typing.kind != TypingState::Lyric || !OnLyricKey(key, shift))
        textEditor->OnKey(key, shift);
    return true;
}

void ScoreContext::PasteIntoTextEditor()
{
    if (IsEditingText())
        textEditor->Paste();
}

// Ends the three states that can take keys: idle letters, an open fret and an open editor.
void ScoreContext::EndTyping()
{
    LetKeysRunCommands();
    EndFretEntry();
    CloseTextEditor(true);
}

// Frets

CTabulatureNoteChunk* ScoreContext::FindFretNote() const
{
    // The note is looked up by its ids each time, because an edit or undo may have taken it out
    // meanwhile. Callers must expect null.
    return typing.fretNote ? typing.fretNote->Find<CTabulatureNoteChunk>(score) : nullptr;
}

void ScoreContext::StartFretEntry(CTabulatureNoteChunk& note, bool firstDigitReplaces)
{
    // One note at a time shows that it is being typed, so the earlier one is released before the
    // path is replaced.
    if (CTabulatureNoteChunk* earlier = FindFretNote())
        earlier->SetTyping(CTabulatureNoteChunk::NotTyped);
    typing.fretNote = ScoreIdPath::To(note);
    note.SetTyping(firstDigitReplaces ? CTabulatureNoteChunk::FirstDigit : CTabulatureNoteChunk::FurtherDigits);

    typing.fretTimer.stop();
    // Without this, each digit would add one more connection to the timer, and the entry would be
    // ended several times over.
    typing.fretTimer.disconnect();
    // A pause of 0 turns the timer off, and the entry then lasts until a key, a click or another
    // note ends it.
    if (const std::chrono::seconds pause(ProgramSettings().GetPageInt(app_setting::FretTypingSeconds));
        pause.count() > 0) {
        typing.fretTimer.callOnTimeout([this] {
            if (view.GetContext() != nullptr) // otherwise a job has the score; the timer comes again
                EndFretEntry();
        });
        // Starting anew counts the pause from the last digit, not from the first.
        typing.fretTimer.start(pause);
    }
}

void ScoreContext::EndFretEntry()
{
    // The note must be found before the path is reset, or it would keep its typing mark.
    CTabulatureNoteChunk* note = FindFretNote();
    typing.fretNote.reset();
    typing.fretTimer.stop();
    if (note != nullptr) {
        note->SetTyping(CTabulatureNoteChunk::NotTyped);
        NotifyViews();
    }
}

bool ScoreContext::OnFretKey(CTabulatureNoteChunk& note, uint32_t key)
{
    if (key == VirtualKeyDelete || key == VirtualKeyBack) {
        note.EraseTabDigit(transaction);
        FretTyped(note);
        return true;
    }
    // These keys end the entry but are reported as unused, since the last line answers true for
    // digits alone. So they can still do what they do elsewhere.
    if (key == VirtualKeyReturn || key == VirtualKeyEscape || key == VirtualKeySpace)
        EndFretEntry();
    // Claiming the key keeps a digit from running as a command; the digit itself is entered in
    // OnChar.
    return IsDigit(key); // its character follows
}

void ScoreContext::FretTyped(CTabulatureNoteChunk& note)
{
    PlayPreview(note);
    // Further digits now add to the number instead of replacing it, so 1 followed by 2 can become
    // fret 12. The pause starts again as well.
    StartFretEntry(note, false);
    RefreshIfChanged();
    NotifyViews();
}

// The editor

void ScoreContext::OpenTextEditorOn(CPoint pixel, CTextChunk& text)
{
    // The earlier text has to be stored first, since storing reads the very fields that are
    // overwritten next.
    CloseTextEditor(true);
    typing.kind = TypingState::Text;
    typing.target = ScoreIdPath::To(text);
    // The target is set before this call because the anchor is found from it. If the text does not
    // show, no editor opens and the mark below is not set.
    if (!OpenTextEditor(text.GetTextData()))
        return;
    text.SetBeingEdited(true);
    textEditor->MouseDown(pixel, true);
}

/// A rehearsal mark belongs to the bar that begins under it, and between two lines of music to the lower one.
void ScoreContext::PlaceRehearsalMark(const ViewPosition& position)
{
    constexpr int HalfOfMark = 2; // staff spaces
    // Below the bottom of the lowest staff the click lies between two lines of music, and the mark
    // goes to the next line if the page has one.
    const bool isUnderLine =
        currentStaffLine == currentSystemLine->LastStaff() && position.logical.y > currentStaffLine->GetRect().bottom;
    const SystemLine* next = isUnderLine ? currentPage->NextLine(currentSystemLine, false) : nullptr;
    const StaffLine& staffLine = next != nullptr ? *next->FirstStaff() : *currentStaffLine;
    // At least 1, because the height is divided by it below.
    const int32_t unit = std::max(staffLine.GetStaffSpace(), 1);
    // The mark is centred on the click, and the bar is looked for two spaces further right so that
    // a mark just before a bar line finds the bar after it. The same distance is taken off again
    // for the position: with a space of 10, a click at 300 searches at 320.
    const StaffLine::MeasureHit hit = staffLine.MeasureAt(position.logical.x + HalfOfMark * unit, true);
    typing.target = ScoreIdPath::To(*hit.measure);
    typing.position = hit.measure->PositionOfX(hit.x - HalfOfMark * unit);
    // A staff space holds two steps. A click 30 above the staff with a space of 10 makes 30 * 2 /
    // 10 = 6 steps, which are added to the height of the top line.
    typing.height = HeightFromOwnStaff + staffLine.GetTopPosition() * HeightOfStep +
                    (staffLine.GetRect().top - position.logical.y) * 2 * HeightOfStep / unit;
}

void ScoreContext::OpenNewTextEditor(const ViewPosition& position, RecordTag tag)
{
    CloseTextEditor(true);
    const MeasurePosition place = *FindPlaceAt(position.logical.x, true);
    typing.kind = TypingState::NewText;
    typing.target = ScoreIdPath::To(*place.measure);
    typing.tag = tag;
    typing.position = place.position;
    // This is the height under the click; for a rehearsal mark it is replaced together with
    // measure and position.
    typing.height = HeightUnder(position);
    if (tag == tags::Rehearsal)
        PlaceRehearsalMark(position);
    // A rehearsal mark has a fixed style, while other texts begin in the one chosen last.
    OpenTextEditor(
        TextData("", tag == tags::Rehearsal ? CETextStyleMgr::RehearsalStyle : FindStyle(score, typing.lastStyle)));
}

bool ScoreContext::OpenTextEditor(const TextData& text)
{
    // The anchor is found from kind, target, verse, position and height, so callers fill in those
    // that apply before they come here.
    const std::optional<CPoint> anchor = FindEditorAnchor();
    if (anchor) {
        LetKeysRunCommands();
        textEditor = std::make_unique<CTextEditor>(text, *anchor, score.textStyles, drawContext.GetScale(),
                                                   [this](const CRect&) { view.Invalidate(); });
        ClearHotItem();
        DropPicture();
    }
    return anchor.has_value();
}

/// Returns nothing when what is being typed into has gone, or does not show any more.
std::optional<CPoint> ScoreContext::FindEditorAnchor()
{
    // The target is a chunk when something existing is edited, and a measure when a new text is
    // typed into it.
    const auto* chunk = typing.target.Find<CMeasureChunk>(score);
    const CMeasure* measure = chunk != nullptr ? chunk->GetMeasure() : typing.target.Find<CMeasure>(score);
    const StaffLine* line = measure == nullptr ? nullptr : FindStaffLineOf(*measure);
    if (line == nullptr)
        return std::nullopt;

    // MakeCurrent moves the drawing context to another staff line, and its earlier place has to
    // return on each way out.
    const SavedPlace saved(drawContext);
    line->MakeCurrent(drawContext);
    if (typing.kind == TypingState::Lyric) {
        const HitItem* item = line->LyricItemOf(*chunk);
        if (item == nullptr)
            return std::nullopt;
        // A verse that is just being begun is not in the score yet, so it is counted too: with two
        // lines present, typing verse 2 makes it three.
        const int verseCount = std::max(line->MaxLyricLineCount(), typing.verse + 1);
        return CPoint(drawContext.DeviceX(item->anchor),
                      drawContext.LyricLineY(line->GetLyricPosition(), typing.verse, verseCount));
    }
    // A text in the score stands at its own position and height, a new one at those kept from the
    // click.
    const int32_t x =
        measure->GetDrawnX() + measure->XOfPosition(chunk != nullptr ? chunk->GetPosition() : typing.position);
    return CPoint(drawContext.DeviceX(x),
                  drawContext.DeviceYOfFinePosition(chunk != nullptr ? chunk->GetPitch() : typing.height));
}

void ScoreContext::PlaceTextEditor()
{
    if (!IsEditingText())
        return;
    // Follows scrolling, zoom and layout. When the place has gone, the editor goes too and its
    // text is dropped, as there is nothing left to store it in.
    if (const std::optional<CPoint> anchor = FindEditorAnchor())
        textEditor->MoveTo(*anchor, drawContext.GetScale());
    else
        ReleaseTextEditor();
}

// The marks on the edited chunk are taken off so that it is drawn again as usual. The editor is
// already null when the caller gets the text, so storing it cannot find an editor still open.
TextData ScoreContext::ReleaseTextEditor()
{
    if (auto* text = typing.target.Find<CTextChunk>(score))
        text->SetBeingEdited(false);
    if (auto* event = typing.target.Find<CVerticalEventChunk>(score))
        event->SetEditedLyricLine(-1);
    return std::exchange(textEditor, nullptr)->GetText();
}

void ScoreContext::CloseTextEditor(bool relayout)
{
    if (!IsEditingText())
        return;
    StoreTyped(ReleaseTextEditor());
    // Callers that go on editing pass false and refresh once they have finished.
    if (relayout)
        RefreshIfChanged();
    NotifyViews();
}

// Lets an action see the text that is still in the editor. The text is written into the score, the
// action runs, and the operation is cancelled, so neither the score nor the undo list keeps it and
// the typing goes on.
void ScoreContext::RunWithTypedText(const std::function<void()>& action)
{
    // With a step already open, the cancelling below would interfere with that step, so the action
    // then runs without the typed text.
    const bool isTaken = IsEditingText() && !textEditor->GetText().IsEmpty() && !transaction.IsStepOpen();
    if (!isTaken)
        return action();
    transaction.BeginOperation(undo::InsertText);
    // The guard also runs when the action leaves by an exception.
    const auto takeOutAgain = qScopeGuard([this] {
        transaction.CancelOperation();
        RefreshIfChanged();
    });
    StoreTyped(textEditor->GetText());
    action();
}

// The type of the target decides: a measure gets a new text, a text chunk is changed, and an event
// gets a syllable. A target that has been removed matches none of them, and the text is lost.
void ScoreContext::StoreTyped(const TextData& text)
{
    if (auto* measure = typing.target.Find<CMeasure>(score))
        StoreNewText(*measure, text);
    else if (auto* chunk = typing.target.Find<CTextChunk>(score))
        StoreText(*chunk, text);
    else if (auto* event = typing.target.Find<CVerticalEventChunk>(score))
        StoreSyllable(*event, JoinLines(text));
}

void ScoreContext::StoreNewText(CMeasure& measure, const TextData& text)
{
    // An editor that is opened and left empty puts nothing into the score.
    if (text.IsEmpty())
        return;
    const EditLevel step(transaction, typing.tag == tags::Rehearsal ? undo::InsertRehearsalNumber : undo::InsertText);
    CTextChunk& chunk = *CTextChunk::Insert(transaction, measure, typing.position, typing.tag);
    chunk.SetTextDataWithUndo(transaction, text);
    chunk.SetPitchWithUndo(transaction, typing.height);
}

void ScoreContext::StoreText(CTextChunk& chunk, const TextData& text)
{
    // Clearing a text and closing the editor is how it is deleted.
    if (text.IsEmpty())
        return void(chunk.DeleteWithUndo(transaction));
    // Closing without a change must not open an undo step.
    if (text.lines == chunk.GetTextData().lines && text.styleIndex == chunk.GetTextData().styleIndex)
        return;
    const EditLevel step(transaction, undo::ChangeText);
    // This has to be asked before the new text is set, because the answer depends on the item that
    // is drawn for the old one.
    if (IsTitle(chunk, drawContext)) {
        // A title keeps its middle when it grows or shrinks: from 400 to 500 wide it grows by 100
        // and starts 50 further left.
        const int32_t growth = WidthOf(text, score.textStyles) - WidthOf(chunk.GetTextData(), score.textStyles);
        chunk.SetPositionWithUndo(transaction, chunk.GetMeasure()->PositionOfX(chunk.GetLinearX() - growth / 2));
    }
    chunk.SetTextDataWithUndo(transaction, text);
}

void ScoreContext::StoreSyllable(CVerticalEventChunk& event, const CString& text)
{
    const LyricSyllable old = event.GetLyric(typing.verse);
    // The separator of an empty syllable carries no meaning, so a change in it alone is not
    // stored.
    if (text == old.text && (text.IsEmpty() || typing.separator == old.separator))
        return;
    const EditLevel step(transaction, undo::SetLyric);
    event.SetLyricTextWithUndo(transaction, typing.verse, text, typing.separator);
    // The bar is spaced again only where the syllables of this verse have become too crowded, so
    // that typing does not move the notes without need.
    if (HasCrowdedLyrics(*event.GetMeasure(), typing.verse))
        AutoSpace(event.GetMeasure()->GetSystem());
}

// The mouse, while an editor is open

bool ScoreContext::PressInTextEditor(CPoint pixel, bool extendSelection)
{
    // Extending the selection means that the press does not begin a new one.
    if (textEditor->MouseDown(pixel, !extendSelection))
        return true;
    CloseTextEditor(true);
    // Letters that are typed on after the click should not run as commands by surprise. The state
    // lasts until LetKeysRunCommands ends it.
    typing.lettersAreIdle = true;
    return false;
}

void ScoreContext::LetKeysRunCommands()
{
    // The message goes only if the state was on, so messages about other things stay.
    if (std::exchange(typing.lettersAreIdle, false))
        view.ClearMessage();
}

void ScoreContext::RefuseClick(const QString& reason)
{
    const CommandId tool = palette.GetCurrentTool();
    // With one of these tools the user expects to type after the click; as it was refused, the
    // letters would otherwise reach the commands.
    if (tool == commands::PaletteText || tool == commands::PaletteRehearsalMark || tool == commands::PaletteLyric)
        IgnoreLetters();
    view.ShowMessage(reason);
}

void ScoreContext::ChooseStyleOfTextEditor(CPoint pixel)
{
    // A click beside the box counts as leaving the editor, just as in PressInTextEditor.
    if (!textEditor->GetBox().Contains(pixel)) {
        typing.lettersAreIdle = true;
        return CloseTextEditor(true);
    }
    const int style = EditTextStyles(score, textEditor->GetText().styleIndex, typing.kind == TypingState::Lyric);
    // A negative style means that none was chosen. The editor is asked for again because it may
    // have closed while the dialog was open.
    if (style < 0 || !IsEditingText())
        return;
    textEditor->SetStyle(style);
    // Kept by name, since the index of a style can shift when the list is edited. Lyrics and
    // rehearsal marks do not change what the next text begins with.
    if (typing.kind != TypingState::Lyric && typing.tag == tags::Text)
        typing.lastStyle = score.textStyles.GetStyle(style).name;
    view.ShowEditedScore();
}

// Lyrics

void ScoreContext::OpenLyricEditor(CVerticalEventChunk& event, int verse)
{
    // Stores what was typed before kind, target and verse are overwritten.
    CloseTextEditor(true);
    const StaffLine* line = FindStaffLineOf(*event.GetMeasure());
    const HitItem* item = line == nullptr ? nullptr : line->LyricItemOf(event);
    if (item == nullptr)
        return;
    // The scroll comes before the editor opens, since the editor is placed in device coordinates.
    ScrollToItem(*item, true);

    const LyricSyllable syllable = event.GetLyric(verse);
    typing.kind = TypingState::Lyric;
    typing.target = ScoreIdPath::To(event);
    typing.verse = verse;
    // Starting from the stored separator lets StoreSyllable see that nothing has changed when the
    // user just passes through.
    typing.separator = syllable.separator;
    if (OpenTextEditor(TextData(syllable.text, CETextStyleMgr::LyricStyle)))
        event.SetEditedLyricLine(verse);
}

/// Without an event or a verse to go to, the typing ends.
void ScoreContext::MoveLyricEditor(CVerticalEventChunk* event, int verse, bool caretAtEnd)
{
    CloseTextEditor(false);
    // The typed text can change the layout, so it is brought up to date before the next syllable
    // is looked up in the items.
    RefreshIfChanged();
    if (event != nullptr && verse < MostTypedVerses)
        OpenLyricEditor(*event, verse);
    // Coming from the right, the caret belongs behind the last letter; a new editor is sent there
    // with the End key.
    if (caretAtEnd && IsEditingText())
        textEditor->OnKey(VirtualKeyEnd, false);
    NotifyViews();
}

void ScoreContext::EndSyllable(char separator)
{
    // Asked before the sign below goes in, which would make the text look as if something had been
    // typed.
    const bool wasEmpty = textEditor->GetText().IsEmpty();
    // A tab leaves the separator that the syllable already had.
    if (separator != '\t')
        typing.separator = separator;
    // On a note without a syllable the sign itself becomes the text, so a hyphen or line can be
    // carried on over several notes.
    if (wasEmpty && (separator == LyricSyllable::Hyphen || separator == LyricSyllable::Extender))
        textEditor->InsertChar(char32_t(separator));

    // Found while the target is still the event that is being left.
    CVerticalEventChunk* next = SungNeighbour(*typing.target.Find<CVerticalEventChunk>(score), true);
    {
        // The typed syllable and the extender on the next note become one undo step.
        const EditLevel step(transaction, undo::SetLyric);
        CloseTextEditor(false);
        // After "la" and an extender, the next note gets the sign and the editor opens on the one
        // behind it. If the syllable was empty, the sign stands on this note already and the
        // editor moves on by one.
        if (separator == LyricSyllable::Extender && !wasEmpty && next != nullptr) {
            next->SetLyricTextWithUndo(transaction, typing.verse, CString(separator, 1), separator);
            next = SungNeighbour(*next, true);
        }
    }
    MoveLyricEditor(next, typing.verse, false);
}

/// Returns false for the keys that stay within the syllable.
bool ScoreContext::OnLyricKey(uint32_t key, bool shift)
{
    CVerticalEventChunk& event = *typing.target.Find<CVerticalEventChunk>(score);
    const int verse = typing.verse;
    // With a selection, Backspace and Left belong to the text, even if the caret is at its start.
    const bool atStart = textEditor->IsCaretAtStart() && !textEditor->HasSelection();
    // Keys leave the syllable at its edges and otherwise stay with the editor. Up and Down keep to
    // the verses from 0 to 9: Up in verse 0 opens verse 0 again instead of ending the typing.
    if (key == VirtualKeyBack && atStart)
        BackspaceToPreviousSyllable(event);
    else if (key == VirtualKeyReturn)
        BeginNextVerse(event, shift);
    else if (key == VirtualKeyLeft && atStart)
        MoveLyricEditor(SungNeighbour(event, false), verse, true);
    else if (key == VirtualKeyRight && textEditor->IsCaretAtEnd() && !textEditor->HasSelection())
        MoveLyricEditor(SungNeighbour(event, true), verse, false);
    else if (key == VirtualKeyUp || key == VirtualKeyDown)
        MoveLyricEditor(&event, std::clamp(verse + (key == VirtualKeyUp ? -1 : 1), 0, MostTypedVerses - 1), false);
    else
        return false;
    return true;
}

/// Leaving a line backwards takes away the verse there when nothing is left of it.
void ScoreContext::BackspaceToPreviousSyllable(CVerticalEventChunk& event)
{
    const int verse = typing.verse;
    CVerticalEventChunk* previous = SungNeighbour(event, false);
    {
        // The syllable being left, the changed separator and a deleted verse are undone together.
        const EditLevel step(transaction, undo::SetLyric);
        CloseTextEditor(false);
        // Going back over a hyphen or extender takes it away: the syllable before keeps its text
        // and now ends the word.
        if (const LyricSyllable before = previous == nullptr ? LyricSyllable() : previous->GetLyric(verse);
            !before.IsEmpty() && before.separator != LyricSyllable::EndOfWord)
            previous->SetLyricTextWithUndo(transaction, verse, before.text, LyricSyllable::EndOfWord);

        // Looked up after the editor has closed, so that the test for an empty verse counts what
        // was just stored.
        StaffLine& line = *FindStaffLineOf(*event.GetMeasure());
        const bool leavesLine =
            previous == nullptr || !line.GetSystemLine().HasBar(previous->GetMeasure()->GetSystem());
        // The verse is deleted when nothing is left in this line and the caret moves out of it.
        // Within the line an empty verse stays, as the user may go on typing there.
        if (leavesLine && line.IsLyricLineEmpty(verse))
            line.DeleteLyricLineWithUndo(transaction, verse);
    }
    MoveLyricEditor(previous, verse, true);
}

void ScoreContext::BeginNextVerse(CVerticalEventChunk& event, bool insertVerse)
{
    // Read before the editor closes. After the last verse this gives 10, and MoveLyricEditor then
    // ends the typing.
    const int verse = typing.verse + 1;
    CloseTextEditor(false);
    StaffLine& line = *FindStaffLineOf(*event.GetMeasure());
    // With Shift the verses below move down to make room for a new one, as long as the line has
    // fewer than ten.
    if (insertVerse && verse < MostTypedVerses && line.MaxLyricLineCount() < MostTypedVerses)
        line.InsertLyricLineWithUndo(transaction, verse);
    // The new verse begins under the first event of the same line of music, not under the note
    // where Return was pressed.
    CVerticalEventChunk* first = line.FirstVerticalEvent();
    MoveLyricEditor(first->IsGrace() ? SungNeighbour(*first, true) : first, verse, false);
}

} // namespace vx
