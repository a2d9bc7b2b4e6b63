/*
 * Turns keys and clicks into frets, lyrics, texts and rehearsal marks. At most one CTextEditor is
 * open, and typed tells what it writes to, as a ScoreIdPath that is looked up anew at each use
 * because an edit may have removed the target. Closing the editor releases it first and then
 * stores its text by the kind of target found. In lyrics, separators and arrow keys end a
 * syllable, and MoveLyricEditor opens the next one. While no editor is open, lettersAreIdle and
 * ranOutOfNotes keep further typing from running commands.
 */
#include "UI/ScoreView/Editing/ScoreTyping.h"

#include "Framework/Platform/Clipboard.h"
#include "Framework/Windows/VirtualKeys.h"
#include "Resources/SymbolCommands.h"
#include "Score/Chunks/Notes/TabulatureNoteChunk.h"
#include "Score/Chunks/Notes/VerticalEventChunk.h"
#include "Score/Chunks/Signs/TextChunk.h"
#include "Score/Chunks/Spanners/LongChunkData.h"
#include "Score/Drawing/PrintedHeights.h"
#include "Score/Drawing/TextDataDrawer.h"
#include "Score/Edits/PageRefill.h"
#include "Score/Edits/PageTexts.h"
#include "Score/Edits/SungNotes.h"
#include "Score/Edits/UndoTexts.h"
#include "Score/Layout/BarSpacer.h"
#include "Score/Layout/LayoutRenewal.h"
#include "Score/Layout/ScorePage.h"
#include "Score/Layout/StaffLine.h"
#include "Score/Layout/SystemLine.h"
#include "Score/Measure.h"
#include "Score/Operations/EditTransaction.h"
#include "Score/Part.h"
#include "Score/ProgramSettings.h"
#include "Score/Score.h"
#include "Score/Staff.h"
#include "UI/Dialogs/Symbols/TextStylesDlg.h"
#include "UI/Palettes/PaletteManager.h"
#include "UI/ScoreView/Editing/NoteEdits.h"
#include "UI/ScoreView/ScoreContext.h"
#include "UI/ScoreView/TextEditor.h"
#include "UI/ScoreView/Vexmora4View.h"

#include <QRegularExpression>
#include <QScopeGuard>

#include <algorithm>
#include <chrono>
#include <cstdlib>
#include <optional>
#include <utility>

namespace vx {

namespace {

// Verses count from 0, so the last one that can be typed has the index 9.
constexpr int MostTypedVerses = 10;

// Serves key codes as well as characters, since the digit keys have the codes of their digits.
bool IsDigit(uint32_t keyOrCharacter) { return keyOrCharacter >= '0' && keyOrCharacter <= '9'; }

bool EndsSyllable(char32_t character)
{
    return character == '\t' || character == LyricSyllable::EndOfWord || character == LyricSyllable::Hyphen ||
           character == LyricSyllable::Extender;
}

/// Returns whether the line of music has a word of that verse, or of a later one, under the staff. A hyphen that comes
/// over from the line before takes no room of its own. On a scanned page the staves stand as near as the words in print
/// let them, so there each bar is asked for itself.
bool HasVerse(const CMeasure& measure, int verse)
{
    // An event with entries for two verses has verse 1 but not verse 2, hence the comparison with
    // > below.
    if (measure.GetStaff().GetPart().pageSetup.FollowsScan()) {
        const std::vector<CVerticalEventChunk*> events = measure.CollectVerticalEvents();
        return std::any_of(events.begin(), events.end(), [&](const CVerticalEventChunk* event) {
            return static_cast<int>(event->GetLyrics().size()) > verse;
        });
    }
    const SystemLine* line = measure.GetStaff().GetPart().FindSystemLineOfBar(measure.GetSystem());
    const StaffLine* staffLine = line == nullptr ? nullptr : line->FindStaffLine(measure.GetStaff());
    if (staffLine == nullptr)
        return false;
    // Starts at the verse itself and goes down, because a line that has room for row 2 has it for
    // row 1, too.
    for (int row = verse; row < staffLine->MaxLyricLineCount(); ++row) {
        if (!staffLine->IsLyricLineEmpty(row))
            return true;
    }
    return false;
}

/// As "2." before the first word, with which it stands under one note.
bool IsNumberOfVerse(const CString& text)
{
    // Digits and one full stop, nothing else: "12." matches, "2" and "2.a" do not. It is static so
    // that the pattern is compiled once.
    static const QRegularExpression number(QStringLiteral("^\\d+\\.$"));
    return number.match(text.ToQString()).hasMatch();
}

/// In the same line.
CString FindTextBeforeCaret(const CTextEditor& editor)
{
    const CTextEditor::Place caret = editor.GetCaret();
    return CString(QString::fromStdU32String(editor.GetText().GetLine(caret.line).substr(0, size_t(caret.column))));
}

CString JoinLines(const TextData& text)
{
    // The lines are joined with nothing between them, because a syllable is a single piece of
    // text.
    QString joined;
    for (const std::u32string& line : text.lines)
        joined += QString::fromStdU32String(line);
    return joined;
}

/// With its items. Returns null when the measure's line does not show its staff.
StaffLine* FindStaffLineOf(const CMeasure& measure)
{
    // The display items are made here because callers go on to ask the staff line for the lyric
    // item of an event.
    const SystemLine* line = measure.GetStaff().GetPart().FindSystemLineOfBar(measure.GetSystem());
    StaffLine* staffLine = line == nullptr ? nullptr : line->FindStaffLine(measure.GetStaff());
    if (staffLine != nullptr)
        staffLine->EnsureDisplayItems();
    return staffLine;
}

// A name that no style has any more gives the default style, so the result can be used as an index
// without a test.
int FindStyle(const CScore& score, const CString& name)
{
    const std::vector<tagETextStyle>& styles = score.textStyles.styles;
    const auto found =
        std::find_if(styles.begin(), styles.end(), [&](const tagETextStyle& style) { return style.name == name; });
    return found != styles.end() ? int(found - styles.begin()) : int(CETextStyleMgr::DefaultStyle);
}

/// The verse whose words are drawn at a height of the view, or -1. The line has to be the context's current one.
int FindVerseAt(const ScoreDrawContext& drawContext, const StaffLine& line, int deviceY)
{
    // A verse owns the heights from its own line up to the next one, the upper border included and
    // the lower one not. A click exactly on a border therefore belongs to the lower verse.
    const int verses = line.MaxLyricLineCount();
    for (int verse = 0; verse < verses; ++verse) {
        const int top = drawContext.LyricLineY(line.GetLyricPosition(), verse, verses);
        if (deviceY >= top && deviceY < drawContext.LyricLineY(line.GetLyricPosition(), verse + 1, verses))
            return verse;
    }
    return -1;
}

} // namespace

// Counts the verses that lie above the click. A click below them all means a new verse only if the
// note has a word in the last one; otherwise it means that last one. With two verses and a click
// below both, the result is 2 when the note has a word in verse 1, and else 1. It never exceeds 9.
// In a line without verses the click's height tells nothing, and FindUnfinishedVerse decides.
int ScoreTyping::FindVerseToType(const CVerticalEventChunk& event, const ViewPosition& position) const
{
    const StaffLine* line = FindStaffLineOf(*event.GetMeasure());
    const int verses = line == nullptr ? 0 : line->MaxLyricLineCount();
    if (verses == 0)
        return FindUnfinishedVerse(event);
    ScoreDrawContext& drawContext = context.GetDrawContext();
    const SavedPlace saved(drawContext);
    line->MakeCurrent(drawContext);
    int verse = 0;
    while (verse < verses && position.device.y >= drawContext.LyricLineY(line->GetLyricPosition(), verse + 1, verses))
        ++verse;
    const bool hasWordAbove = verse > 0 && !event.GetLyric(verse - 1).IsEmpty();
    return std::min(verse < verses || hasWordAbove ? verse : verses - 1, MostTypedVerses - 1);
}

ScoreTyping::ScoreTyping(ScoreContext& context)
    : context(context), score(context.GetScore()), transaction(context.GetTransaction()), view(context.GetView())
{}

// Defaulted here, where CTextEditor is a complete type, as the unique pointer in editor needs for
// deleting it.
ScoreTyping::~ScoreTyping() = default;

// Keys

bool ScoreTyping::OnChar(char32_t character)
{
    // A fret being typed takes the digits before an editor or a command can. Other characters fall
    // through to the tests below.
    if (CTabulatureNoteChunk* note = FindFretNote(); note != nullptr && IsDigit(character)) {
        note->TypeTabDigit(transaction, int(character - '0'));
        FretTyped(*note);
        return true;
    }
    // Without an editor a letter is swallowed only while letters are to be ignored, and the
    // message tells why. Otherwise false leaves it to the commands.
    if (!IsEditingText()) {
        if (IgnoresLetters())
            view.ShowMessage(
                QObject::tr("Nothing is being typed: click, or press Esc, and the keys are commands again"));
        return IgnoresLetters();
    }
    // The space behind "2." goes into the text, so that the number and the first word stay under
    // one note. With a selection it leads on to the next note as usual.
    const bool followsNumber = character == LyricSyllable::EndOfWord && !editor->HasSelection() &&
                               IsNumberOfVerse(FindTextBeforeCaret(*editor));
    if (typed.kind == Lyric && EndsSyllable(character) && !followsNumber) {
        EndSyllable(char(character));
        return true;
    }
    typed.hasLetters = true;
    editor->InsertChar(character);
    return true;
}

bool ScoreTyping::OnKey(uint32_t key, bool shift)
{
    if (CTabulatureNoteChunk* note = FindFretNote())
        return OnFretKey(*note, key);
    // Clears ranOutOfNotes as well, so with no editor open the test below fails and Esc is
    // reported as not taken.
    if (key == VirtualKeyEscape)
        LetKeysRunCommands();
    if (!IsEditingText())
        return ranOutOfNotes && ComeBackToLyrics(key, shift);
    const bool endsMark = key == VirtualKeyReturn && IsTypingRehearsalMark();
    if (key == VirtualKeyEscape || endsMark) {
        CloseEditor(true);
        // After Return the letters stay idle, so that typing on does not run commands. After Esc
        // they are commands at once.
        lettersAreIdle = endsMark;
    }
    else if (typed.kind != Lyric || !OnLyricKey(key, shift))
        editor->OnKey(key, shift);
    return true;
}

/// It has a single line.
bool ScoreTyping::IsTypingRehearsalMark() const
{
    // A new mark has no chunk yet, so its tag is found in typed; an existing one is asked itself.
    const auto* text = typed.target.Find<CTextChunk>(score);
    return typed.kind == NewText ? typed.tag == tags::Rehearsal : text != nullptr && text->tag == tags::Rehearsal;
}

void ScoreTyping::End()
{
    LetKeysRunCommands();
    EndFret();
    CloseEditor(true);
}

void ScoreTyping::Interrupt()
{
    // Has to be read before End closes the editor, and lettersAreIdle set after it, because End
    // clears that flag.
    const bool wasText = IsEditingText();
    End();
    lettersAreIdle = wasText;
}

// Stores what is being typed, runs the action on a score without an open editor, and then opens
// the editor where it was. What is needed for that is copied first, since both the closing and the
// action may overwrite it. A text that the action has deleted is not opened again.
void ScoreTyping::GoOnAfter(const std::function<void()>& action)
{
    const bool wasText = IsEditingText();
    const Typed before = typed;
    const int style = wasText ? editor->GetText().styleIndex : 0;
    const bool wasSelected = wasText && editor->HasSelection(); // What is typed next replaces it.
    const CTextEditor::Place caret = wasText ? editor->GetCaret() : CTextEditor::Place();
    // Emptied before Interrupt, which may store a new text and note it here. A value left from
    // earlier would lead back to an older text.
    newestText.reset();
    Interrupt();
    action();
    // Nothing is reopened when the action has opened an editor itself, or has cleared the flag
    // that Interrupt set.
    if (!wasText || IsEditingText() || !lettersAreIdle)
        return;
    if (auto* event = before.target.Find<CVerticalEventChunk>(score); event != nullptr && before.kind == Lyric) {
        OpenLyric(*event, before.verse, before.voice);
    }
    else if (const ScoreIdPath& target = newestText ? *newestText : before.target;
             auto* text = target.Find<CTextChunk>(score)) {
        typed.kind = Text;
        typed.target = target;
        if (OpenEditor(text->GetTextData()))
            text->SetBeingEdited(true);
    }
    else if (before.kind == NewText && before.target.Find<CMeasure>(score) != nullptr) {
        // Reached when the new text was still empty and so was not stored. The copy brings back
        // its bar, tag, position and height, and it starts empty again in its style.
        typed = before;
        OpenEditor(TextData("", style));
    }
    if (!IsEditingText())
        return;
    if (wasSelected)
        editor->SelectAll();
    else
        editor->SetCaret(caret);
    // Opening a syllable clears these flags, so they are put back last.
    typed.hasLetters = before.hasLetters;
    typed.followsHeldWord = before.followsHeldWord;
    typed.followsLetters = before.followsLetters;
    context.NotifyViews();
}

// Frets

CTabulatureNoteChunk* ScoreTyping::FindFretNote() const
{
    // Looked up at each call: when the note has been deleted meanwhile this gives null, and the
    // keys go to the editor or the commands again.
    return fretNote ? fretNote->Find<CTabulatureNoteChunk>(score) : nullptr;
}

// Makes this the one note whose fret is typed, after releasing an earlier one, and starts the
// pause anew. FretTyped calls it after each digit, so the pause counts from the last one.
void ScoreTyping::StartFret(CTabulatureNoteChunk& note, bool firstDigitReplaces)
{
    if (CTabulatureNoteChunk* earlier = FindFretNote())
        earlier->SetTyping(CTabulatureNoteChunk::NotTyped);
    fretNote = ScoreIdPath::To(note);
    note.SetTyping(firstDigitReplaces ? CTabulatureNoteChunk::FirstDigit : CTabulatureNoteChunk::FurtherDigits);

    // Without the disconnect each digit would add one more connection, and EndFret would be called
    // once for each of them when the time is up.
    fretTimer.stop();
    fretTimer.disconnect();
    // A setting of 0 starts no timer, and the fret stays open until something else ends it.
    if (const std::chrono::seconds pause(ProgramSettings().GetPageInt(app_setting::FretTypingSeconds));
        pause.count() > 0) {
        fretTimer.callOnTimeout([this] {
            if (view.GetContext() != nullptr) // otherwise a job has the score; the timer comes again
                EndFret();
        });
        fretTimer.start(pause);
    }
}

void ScoreTyping::EndFret()
{
    // Found before the path is reset. It is null when the note has been deleted, and then there is
    // only the path and the timer to clear.
    CTabulatureNoteChunk* note = FindFretNote();
    fretNote.reset();
    fretTimer.stop();
    if (note != nullptr) {
        note->SetTyping(CTabulatureNoteChunk::NotTyped);
        context.NotifyViews();
    }
}

bool ScoreTyping::OnFretKey(CTabulatureNoteChunk& note, uint32_t key)
{
    if (key == VirtualKeyDelete || key == VirtualKeyBack) {
        note.EraseTabDigit(transaction);
        FretTyped(note);
        return true;
    }
    // These keys end the fret but return false, so they are not used up by it.
    if (key == VirtualKeyReturn || key == VirtualKeyEscape || key == VirtualKeySpace)
        EndFret();
    return IsDigit(key); // its character follows
}

void ScoreTyping::FretTyped(CTabulatureNoteChunk& note)
{
    context.PlayPreview(note);
    // False, because the digit just typed is the beginning of the number and the next one
    // continues it.
    StartFret(note, false);
    context.RefreshIfChanged();
    context.NotifyViews();
}

// The editor

void ScoreTyping::OpenText(CPoint pixel, CTextChunk& text)
{
    // Has to come first: closing stores the old text by what typed says, and the next lines
    // overwrite that.
    CloseEditor(true);
    typed.kind = Text;
    typed.target = ScoreIdPath::To(text);
    if (!OpenEditor(text.GetTextData()))
        return;
    // Set only once there is an editor, since it is ReleaseEditor that takes the flag back.
    text.SetBeingEdited(true);
    editor->MouseDown(pixel, true);
}

/// A rehearsal mark belongs to the bar that begins under it, and between two lines of music to the lower one.
void ScoreTyping::PlaceRehearsalMark(const ViewPosition& position)
{
    constexpr int HalfOfMark = 2; // staff spaces
    const SystemLine& line = context.GetCurrentSystemLine();
    const StaffLine& nearest = *context.GetCurrentStaffLine();
    // A click below the last staff of a line counts for the first staff of the next line on the
    // page. When there is none, it stays with the nearest staff.
    const bool isUnderLine = &nearest == line.LastStaff() && position.logical.y > nearest.GetRect().bottom;
    const SystemLine* next = isUnderLine ? line.GetPage().NextLine(&line, false) : nullptr;
    const StaffLine& staffLine = next != nullptr ? *next->FirstStaff() : nearest;
    // At least 1, because the height below is divided by it.
    const int32_t unit = std::max(staffLine.GetStaffSpace(), 1);
    // The bar is looked for two staff spaces to the right of the click, so a mark set just before
    // a bar line belongs to the bar behind it. The same distance is then taken off again for the
    // position. With a staff space of 100 and a click at 1000, the bar is sought at 1200.
    const StaffLine::MeasureHit hit = staffLine.MeasureAt(position.logical.x + HalfOfMark * unit, true);
    typed.target = ScoreIdPath::To(*hit.measure);
    typed.position = hit.measure->PositionOfX(hit.x - HalfOfMark * unit);
    // A staff space is two steps high. With a staff space of 100, a click 150 above the staff's
    // top gives 150 * 2 / 100 = 3 steps above its top position. Multiplying before dividing keeps
    // the fractions of a step.
    typed.height = HeightFromOwnStaff + staffLine.GetTopPosition() * HeightOfStep +
                   (staffLine.GetRect().top - position.logical.y) * 2 * HeightOfStep / unit;
}

void ScoreTyping::OpenNewText(const ViewPosition& position, RecordTag tag)
{
    CloseEditor(true);
    // The result is used untested, so the caller must pass a position at which a place is found.
    const MeasurePosition place = *context.FindPlaceAt(position.logical.x, true);
    typed.kind = NewText;
    typed.target = ScoreIdPath::To(*place.measure);
    typed.tag = tag;
    typed.position = place.position;
    typed.height = context.PrintedHeightUnder(position);
    // Replaces the target, position and height set above, so it has to come after them.
    if (tag == tags::Rehearsal)
        PlaceRehearsalMark(position);
    OpenEditor(TextData("", tag == tags::Rehearsal ? CETextStyleMgr::RehearsalStyle : FindStyle(score, lastStyle)));
}

bool ScoreTyping::OpenEditor(const TextData& text)
{
    // The anchor is worked out from typed, which therefore must be filled before the call. Without
    // an anchor no editor is made, the flags stay as they are, and the caller gets false.
    const std::optional<CPoint> anchor = FindEditorAnchor();
    if (anchor) {
        LetKeysRunCommands();
        editor = std::make_unique<CTextEditor>(text, *anchor, score.textStyles, context.GetDrawContext().GetScale(),
                                               [this](const CRect&) { view.Invalidate(); });
        context.ClearHotItem();
        context.DropPicture();
    }
    return anchor.has_value();
}

bool ScoreTyping::SelectAll()
{
    // Behind the last note there is no editor, so the syllable left last is opened first. The left
    // arrow stands for one of the keys that ComeBackToLyrics accepts as the way back.
    if (ranOutOfNotes)
        ComeBackToLyrics(VirtualKeyLeft, false);
    if (IsEditingText())
        editor->SelectAll();
    return IsEditingText();
}

void ScoreTyping::Paste()
{
    if (typed.kind != Lyric)
        return editor->Paste();
    // Line breaks and runs of blanks become single spaces, and hyphens lose the blanks around
    // them: "Hal - le -- lu" becomes "Hal-le-lu". The letters then go through OnChar as if typed,
    // so each separator leads to the next note.
    QString words = ClipboardTakeText().value_or(QString()).simplified();
    words.replace(QRegularExpression(QStringLiteral(" ?-+ ?")), QStringLiteral("-"));
    words.replace(QRegularExpression(QStringLiteral(" ?_+")), QStringLiteral("_"));
    // One level around all syllables, so that the paste is a single step although each syllable
    // opens a level of its own.
    const EditLevel step(transaction, undo::SetLyric);
    for (const char32_t letter : words.toStdU32String()) {
        if (IsEditingText()) // until the notes end
            OnChar(letter);
    }
}

/// Returns nothing when what is being typed into has gone, or does not show any more.
std::optional<CPoint> ScoreTyping::FindEditorAnchor()
{
    // The target is a chunk for a lyric or an existing text, but a bar for a new text. So there
    // are two ways to the measure.
    const auto* chunk = typed.target.Find<CMeasureChunk>(score);
    const CMeasure* measure = chunk != nullptr ? chunk->GetMeasure() : typed.target.Find<CMeasure>(score);
    const StaffLine* line = measure == nullptr ? nullptr : FindStaffLineOf(*measure);
    if (line == nullptr)
        return std::nullopt;

    const SavedPlace saved(context.GetDrawContext());
    line->MakeCurrent(context.GetDrawContext());
    if (typed.kind == Lyric) {
        const HitItem* item = line->LyricItemOf(*chunk);
        if (item == nullptr)
            return std::nullopt;
        // Counts the verse being begun even if the line does not hold it yet. With two verses in
        // the line and typed.verse at 2, the count is 3 and the editor stands below both.
        const int verseCount = std::max(line->MaxLyricLineCount(), typed.verse + 1);
        return CPoint(context.GetDrawContext().DeviceX(item->anchor),
                      context.GetDrawContext().LyricLineY(line->GetLyricPosition(), typed.verse, verseCount));
    }
    const int32_t x =
        measure->GetDrawnX() + measure->XOfPosition(chunk != nullptr ? chunk->GetPosition() : typed.position);
    // Not used by name: it acts on the draw context as long as it lives, so it has to be made
    // before the height is converted.
    const PrintedHeights heights(context.GetDrawContext(), chunk == nullptr || HasPrintedHeight(*chunk));
    return CPoint(context.GetDrawContext().DeviceX(x),
                  context.GetDrawContext().DeviceYOfFinePosition(chunk != nullptr ? chunk->GetPitch() : typed.height));
}

void ScoreTyping::PlaceEditor()
{
    if (!IsEditingText())
        return;
    if (const std::optional<CPoint> anchor = FindEditorAnchor())
        editor->MoveTo(*anchor, context.GetDrawContext().GetScale());
    else {
        // The place has gone, so the released text is dropped and not stored. Letters typed after
        // that are ignored and do not run commands.
        ReleaseEditor();
        IgnoreLetters();
    }
}

// Needs an open editor. It leaves editor null before the text is stored, so nothing that runs
// during the storing finds it open.
TextData ScoreTyping::ReleaseEditor()
{
    if (auto* text = typed.target.Find<CTextChunk>(score))
        text->SetBeingEdited(false);
    if (auto* event = typed.target.Find<CVerticalEventChunk>(score))
        event->SetEditedLyricLine(-1);
    return std::exchange(editor, nullptr)->GetText();
}

// Does nothing without an editor. Callers that change more and refresh later pass false for
// relayout. What typed says stays after closing, and callers such as MoveLyricEditor go on reading
// it.
void ScoreTyping::CloseEditor(bool relayout)
{
    if (!IsEditingText())
        return;
    StoreTyped(ReleaseEditor());
    if (relayout)
        context.RefreshIfChanged();
    context.NotifyViews();
}

// Lets the action see the score with the unfinished text in it, while the editor stays open. The
// text is stored in an operation that is cancelled afterwards, and the guard does this even if the
// action throws. With an empty editor, or inside a step that is open already, the action runs on
// the score as it is.
void ScoreTyping::RunWithTypedText(const std::function<void()>& action)
{
    const bool isTaken = IsEditingText() && !editor->GetText().IsEmpty() && !transaction.IsStepOpen();
    if (!isTaken)
        return action();
    transaction.BeginOperation(undo::InsertText);
    const auto takeOutAgain = qScopeGuard([this] {
        transaction.CancelOperation();
        context.RefreshIfChanged();
    });
    StoreTyped(editor->GetText());
    action();
}

void ScoreTyping::StoreTyped(const TextData& text)
{
    // What the path finds decides, not typed.kind. A target deleted meanwhile matches none of the
    // three, and the text is dropped.
    if (auto* measure = typed.target.Find<CMeasure>(score))
        StoreNewText(*measure, text);
    else if (auto* chunk = typed.target.Find<CTextChunk>(score))
        StoreText(*chunk, text);
    else if (auto* event = typed.target.Find<CVerticalEventChunk>(score))
        StoreSyllable(*event, JoinLines(text));
}

void ScoreTyping::StoreNewText(CMeasure& measure, const TextData& text)
{
    if (text.IsEmpty())
        return;
    const bool isMark = typed.tag == tags::Rehearsal;
    const EditLevel step(transaction, isMark ? undo::InsertRehearsalNumber : undo::InsertText);
    std::optional<LayoutRenewal> signs; // A mark stands over the chord names and words that its frame would cover.
    if (isMark)
        signs.emplace(measure.GetStaff().GetPart());
    CTextChunk& chunk = *CTextChunk::Insert(transaction, measure, typed.position, typed.tag);
    chunk.SetTextDataWithUndo(transaction, text);
    chunk.SetPitchWithUndo(transaction, typed.height);
    // GoOnAfter needs this to find the new chunk, because typed.target still names the bar.
    newestText = ScoreIdPath::To(chunk);
    if (signs)
        signs->RunForNewSigns(transaction);
    else
        MakeRoomForVerses(transaction, chunk);
}

void ScoreTyping::StoreText(CTextChunk& chunk, const TextData& text)
{
    if (text.IsEmpty())
        return void(chunk.DeleteWithUndo(transaction));
    // Leaving before the level is opened means that looking at a text without changing it makes no
    // step.
    if (text.lines == chunk.GetTextData().lines && text.styleIndex == chunk.GetTextData().styleIndex)
        return;
    const EditLevel step(transaction, undo::ChangeText);
    ChangeTextInPlace(transaction, chunk, text);
    KeepHeadingApart(transaction, chunk);
    MakeRoomForVerses(transaction, chunk);
}

/// The notes on which a deleted word was held show no line for it any more.
static void DeleteExtenderBehind(CEditTransaction& transaction, const CVerticalEventChunk& event, int verse)
{
    // Follows the events behind the word and stops at the first other word, passing over notes
    // without one. In "_", nothing, "_", "la" both underscores are cleared and "la" stays.
    const CString extender(LyricSyllable::Extender, 1);
    for (CVerticalEventChunk* next = event.NextVerticalEvent(false, true); next != nullptr;
         next = next->NextVerticalEvent(false, true)) {
        const LyricSyllable syllable = next->GetLyric(verse);
        if (syllable.text == extender)
            next->SetLyricWithUndo(transaction, verse, {});
        else if (!syllable.IsEmpty())
            return;
    }
}

void ScoreTyping::StoreSyllable(CVerticalEventChunk& event, const CString& text)
{
    const LyricSyllable old = event.GetLyric(typed.verse);
    // With a text, another separator alone is a change: "la" that now ends in a hyphen is stored.
    // An empty syllable that stays empty is none, whatever its separator.
    if (text == old.text && (text.IsEmpty() || typed.separator == old.separator))
        return;
    const EditLevel step(transaction, undo::SetLyric);
    CPart& part = event.GetMeasure()->GetStaff().GetPart();
    const FeetOfPages feet(part); // A word that needs more height may send the last line of a page to the next one.
    std::optional<LayoutRenewal> renewal;
    // This question and the next one have to be asked before the text is set. Afterwards HasVerse
    // would find the new word itself, and the crowding would no longer be that of the print.
    if (!HasVerse(*event.GetMeasure(), typed.verse)) // The staves make room for it.
        renewal.emplace(part);
    // Words that a scanned page has printed so closely may stay as they are.
    const bool arePrintedClosely = part.pageSetup.FollowsScan() && HasCrowdedLyrics(*event.GetMeasure(), typed.verse);
    // A hyphen behind a deleted syllable would go on over the next line.
    event.SetLyricTextWithUndo(transaction, typed.verse, text,
                               text.IsEmpty() ? char(LyricSyllable::EndOfWord) : typed.separator);
    if (text.IsEmpty())
        DeleteExtenderBehind(transaction, event, typed.verse);
    // Bars are spaced anew only in the automatic mode and only when the new word is crowded.
    if (!arePrintedClosely && Palette().HasMode(editmode::AutoSpacing) &&
        HasCrowdedLyrics(*event.GetMeasure(), typed.verse))
        SpaceEditedWords(transaction, event.GetMeasure()->GetSystem());
    if (renewal)
        renewal->Run(transaction);
    // Comes last, since the spacing and the renewal before it may both move lines.
    feet.Keep(transaction);
}

// The mouse, while an editor is open

bool ScoreTyping::PressInEditor(CPoint pixel, bool extendSelection)
{
    if (editor->MouseDown(pixel, !extendSelection))
        return true;
    // A press outside the box stores the text, and false lets it go on to the score. The letters
    // stay idle, so whoever types on runs no commands.
    CloseEditor(true);
    lettersAreIdle = true;
    return false;
}

void ScoreTyping::LetKeysRunCommands()
{
    lettersAreIdle = false;
    ranOutOfNotes = false;
    view.ClearMessage();
}

void ScoreTyping::RefuseClick(const QString& reason)
{
    // Whoever clicks with one of these tools is about to type, so after a refused click the
    // letters must not run commands. With other tools the keys keep their meaning.
    const CommandId tool = Palette().GetCurrentTool();
    if (tool == commands::PaletteText || tool == commands::PaletteRehearsalMark || tool == commands::PaletteLyric)
        IgnoreLetters();
    view.ShowMessage(reason);
}

void ScoreTyping::ChooseStyle(CPoint pixel)
{
    if (!editor->GetBox().Contains(pixel)) {
        lettersAreIdle = true;
        return CloseEditor(true);
    }
    // A negative result means that no style was chosen. The editor is asked for again because it
    // may have gone while the dialog was open.
    const int style = EditTextStyles(score, editor->GetText().styleIndex, typed.kind == Lyric);
    if (style < 0 || !IsEditingText())
        return;
    editor->SetStyle(style);
    // Remembered by name and not by index, so that FindStyle still finds it when the list of
    // styles has changed.
    if (typed.kind != Lyric && typed.tag == tags::Text)
        lastStyle = score.textStyles.GetStyle(style).name;
    view.ShowEditedScore();
}

// Lyrics

bool ScoreTyping::OpenSyllable(const ViewPosition& position)
{
    const Syllable clicked = FindSyllable(position.device);
    if (clicked.event == nullptr)
        return false;
    TypeBelow(*clicked.event, clicked.verse, FindVoiceOfWords(*clicked.event, clicked.verse));
    // Opening has selected the whole word, and the click now puts the caret where it fell. A click
    // beside the box goes to the nearer end of the word.
    if (IsEditingText() && !editor->MouseDown(position.device, true))
        editor->OnKey(position.device.x < editor->GetBox().Center().x ? VirtualKeyHome : VirtualKeyEnd, false);
    return IsEditingText();
}

/// Words may reach down to the next line of music, so those of all staves on the page are looked through. Beside a word
/// it is still meant as far as a letter is wide.
ScoreTyping::Syllable ScoreTyping::FindSyllable(CPoint pixel)
{
    ScoreDrawContext& drawContext = context.GetDrawContext();
    const SavedPlace saved(drawContext);
    for (const StaffLine* line : context.GetCurrentPage().CollectStaffLines()) {
        line->MakeCurrent(drawContext);
        const int verse = FindVerseAt(drawContext, *line, pixel.y);
        if (verse < 0)
            continue;
        const auto widthOf = [&](const CString& text) {
            const TextData word(text, CETextStyleMgr::LyricStyle);
            return CTextDataDrawer(word, score.textStyles, drawContext.GetScale()).GetMaxLineWidth();
        };
        CVerticalEventChunk* nearest = nullptr;
        // The greatest distance that still counts, which shrinks to that of the best word so far.
        // It is measured from the edge of a word, whose anchor is its middle: for a word 40 wide
        // and a click 25 from the anchor it is 25 - 20 = 5. Within a word it is negative.
        int reach = widthOf("n");
        for (const HitItem* item : line->GetLyricItems()) {
            auto& event = static_cast<CVerticalEventChunk&>(item->GetChunk());
            const CString text = event.GetLyric(verse).text;
            const int distance = std::abs(drawContext.DeviceX(item->anchor) - pixel.x) - widthOf(text) / 2;
            if (!text.IsEmpty() && distance < reach) {
                nearest = &event;
                reach = distance;
            }
        }
        // Without a word near enough the search goes on, as the words of another staff may stand
        // at the same height.
        if (nearest != nullptr)
            return {nearest, verse};
    }
    return {};
}

void ScoreTyping::TypeBelow(CVerticalEventChunk& event, int verse, int voice)
{
    OpenLyric(event, verse, FindVoiceOfWords(event, verse, voice));
    // Kept apart from typed.voice, which may be another voice that has the words. The up and down
    // keys start from the clicked one again.
    typed.clickedVoice = voice;
}

void ScoreTyping::OpenLyric(CVerticalEventChunk& event, int verse, int voice)
{
    CloseEditor(true);
    const StaffLine* line = FindStaffLineOf(*event.GetMeasure());
    const HitItem* item = line == nullptr ? nullptr : line->LyricItemOf(event);
    // The event does not show, so no editor opens, and typed still names the syllable before.
    if (item == nullptr)
        return;
    // Has to happen before the editor opens, because its anchor is in pixels of the view.
    context.ScrollToItem(*item, true);

    const LyricSyllable syllable = event.GetLyric(verse);
    typed.kind = Lyric;
    typed.target = ScoreIdPath::To(event);
    typed.verse = verse;
    typed.voice = voice;
    // Taken over from the old syllable, so that leaving it by a tab or an arrow key stores it with
    // the ending it had.
    typed.separator = syllable.separator;
    typed.followsHeldWord = typed.hasLetters = typed.followsLetters = false;
    if (!OpenEditor(TextData(syllable.text, CETextStyleMgr::LyricStyle)))
        return;
    event.SetEditedLyricLine(verse);
    editor->SelectAll(); // Whoever types writes over the old words, and a space keeps them.
}

/// Without an event or a verse to go to, the editor closes. Whoever types on means no commands.
void ScoreTyping::MoveLyricEditor(CVerticalEventChunk* event, int verse, uint32_t keyForCaret)
{
    // Closes without a relayout and then refreshes once. That also takes in what callers have
    // changed after closing the editor themselves, and the next syllable opens on lines that are
    // up to date.
    CloseEditor(false);
    context.RefreshIfChanged();
    // typed still describes the syllable that is left. In the same verse its voice is kept; in
    // another one the voice of the words there is sought.
    if (event != nullptr && verse < MostTypedVerses)
        OpenLyric(*event, verse, verse == typed.verse ? typed.voice : FindVoiceOfWords(*event, verse, typed.voice));
    // Opening selects the whole word. Home or End instead puts the caret at the side from which
    // the user has come.
    if (keyForCaret != 0 && IsEditingText())
        editor->OnKey(keyForCaret, false);
    // Set after the opening, which clears both flags when it succeeds.
    lettersAreIdle = !IsEditingText();
    ranOutOfNotes = lettersAreIdle;
    context.NotifyViews();
}

/// Behind the last note of the music the keys still know the syllable that they have left: Enter begins the next verse,
/// and the way back leads to it.
bool ScoreTyping::ComeBackToLyrics(uint32_t key, bool shift)
{
    auto* event = typed.target.Find<CVerticalEventChunk>(score);
    if (event == nullptr || (key != VirtualKeyReturn && key != VirtualKeyBack && key != VirtualKeyLeft))
        return false;
    // This works without an open editor, since CloseEditor returns at once then.
    if (key == VirtualKeyReturn)
        BeginNextVerse(*event, shift);
    else
        MoveLyricEditor(event, typed.verse, VirtualKeyEnd);
    return true;
}

void ScoreTyping::EndSyllable(char separator)
{
    // In "la_ di" the underscore has moved on already, and the space behind it must not skip a
    // note. The flag is cleared by this, so a second space does lead on.
    if (separator == LyricSyllable::EndOfWord && (editor->GetText().IsEmpty() || editor->HasSelection()) &&
        std::exchange(typed.followsHeldWord, false))
        return; // The underscore has ended that word, and led on already.
    // A tab only moves on, and the syllable keeps the ending it had.
    if (separator != '\t')
        typed.separator = separator;
    // An old word that was held there is written over like any other one, and so is one by the second of two hyphens.
    const bool isHyphen = separator == LyricSyllable::Hyphen;
    const bool leadsOn = isHyphen && typed.hasLetters;
    // Counts as empty, too, when only a sign for a held note is there, or when a second hyphen
    // meets an old word. Typing "A--men" over old words stores "A", replaces the next word by a
    // hyphen, and goes on with "men" on the third note.
    const bool wasEmpty = editor->GetText().IsEmpty() || LyricSyllable{JoinLines(editor->GetText())}.IsHeldOn() ||
                          (isHyphen && typed.followsLetters && editor->HasSelection());
    if (wasEmpty)
        editor->SelectAll();
    if (wasEmpty && (separator == LyricSyllable::Hyphen || separator == LyricSyllable::Extender))
        editor->InsertChar(char32_t(separator));

    const CVerticalEventChunk* last = typed.target.Find<CVerticalEventChunk>(score);
    {
        const EditLevel step(transaction, undo::SetLyric);
        CloseEditor(false);
        // An underscore behind a word also goes to the notes on which it is held. last moves along
        // with them, so the next syllable is sought behind the held notes.
        if (separator == LyricSyllable::Extender && !wasEmpty) {
            for (CVerticalEventChunk* held : CollectHeldNotes(*last, typed.voice, typed.verse)) {
                held->SetLyricTextWithUndo(transaction, typed.verse, CString(separator, 1), separator);
                last = held;
            }
        }
    }
    CVerticalEventChunk* next = FindNeighbour(*last, true);
    MarkHeldNotes(*last, next);
    MoveLyricEditor(next, typed.verse);
    // Both are set after the move, because opening the next syllable clears them.
    typed.followsHeldWord = separator == LyricSyllable::Extender;
    typed.followsLetters = leadsOn;
}

/// The notes on which the old syllable went on now belong to the new one: a line follows a word, a hyphen its middle.
void ScoreTyping::MarkHeldNotes(const CVerticalEventChunk& last, const CVerticalEventChunk* next)
{
    // Only notes that already carry the other sign are changed. If a word was held with
    // underscores and now ends in a hyphen, they become hyphens, while empty notes stay empty.
    // With next null the loop goes on to the last event.
    const char sign = typed.separator == LyricSyllable::Hyphen ? LyricSyllable::Hyphen : LyricSyllable::Extender;
    const EditLevel step(transaction, undo::SetLyric);
    for (CVerticalEventChunk* held = last.NextVerticalEvent(false, true); held != nullptr && held != next;
         held = held->NextVerticalEvent(false, true)) {
        if (const LyricSyllable old = held->GetLyric(typed.verse); old.IsHeldOn() && old.separator != sign)
            held->SetLyricTextWithUndo(transaction, typed.verse, CString(sign, 1), sign);
    }
}

CVerticalEventChunk* ScoreTyping::FindNeighbour(const CVerticalEventChunk& event, bool next) const
{
    return FindSungNeighbour(event, next, typed.voice, typed.verse);
}

/// Returns false for the keys that stay within the syllable.
bool ScoreTyping::OnLyricKey(uint32_t key, bool shift)
{
    CVerticalEventChunk& event = *typed.target.Find<CVerticalEventChunk>(score);
    const int verse = typed.verse;
    // A selection belongs to the syllable, so while the word is selected, Back, Left and Right go
    // to the editor and do not leave the note.
    const bool atStart = editor->IsCaretAtStart() && !editor->HasSelection();
    if (key == VirtualKeyBack && atStart)
        BackspaceToPreviousSyllable(event);
    else if (key == VirtualKeyReturn)
        BeginNextVerse(event, shift);
    else if (key == VirtualKeyLeft && atStart)
        MoveLyricEditor(FindNeighbour(event, false), verse, VirtualKeyEnd);
    else if (key == VirtualKeyRight && editor->IsCaretAtEnd() && !editor->HasSelection())
        MoveLyricEditor(FindNeighbour(event, true), verse, VirtualKeyHome);
    else if (key == VirtualKeyUp || key == VirtualKeyDown) {
        // Up in verse 0 and Down in verse 9 stay where they are and merely open the same syllable
        // again. In another verse the voice is sought from the clicked one, since the words there
        // may belong to a different voice.
        const int row = std::clamp(verse + (key == VirtualKeyUp ? -1 : 1), 0, MostTypedVerses - 1);
        if (row != verse)
            typed.voice = typed.clickedVoice;
        MoveLyricEditor(&event, row);
    }
    else
        return false;
    return true;
}

/// Without the hyphens of a line before it.
static size_t CountVersesOf(const StaffLine& line)
{
    size_t most = 0;
    for (const CMeasure* measure : line.GetMeasures()) {
        for (const CVerticalEventChunk* event : measure->CollectVerticalEvents())
            most = std::max(most, event->GetLyrics().size());
    }
    return most;
}

/// Leaving a line backwards takes away the verse there when nothing is left of it.
void ScoreTyping::BackspaceToPreviousSyllable(CVerticalEventChunk& event)
{
    const int verse = typed.verse;
    CVerticalEventChunk* previous = FindNeighbour(event, false);
    {
        const EditLevel step(transaction, undo::SetLyric);
        // The syllable is stored first, so that the test for an empty row below sees what has been
        // typed.
        CloseEditor(false);
        StaffLine& line = *FindStaffLineOf(*event.GetMeasure());
        const bool leavesLine =
            previous == nullptr || !line.GetSystemLine().HasBar(previous->GetMeasure()->GetSystem());
        const bool closesRow = leavesLine && line.IsLyricLineEmpty(verse);
        if (closesRow)
            line.DeleteLyricLineWithUndo(transaction, verse);
        // Where the line before has closed the row, too, its word goes on in the verse that has moved up.
        const bool goesOn = closesRow && previous != nullptr &&
                            CountVersesOf(line) == CountVersesOf(*FindStaffLineOf(*previous->GetMeasure()));
        // The word before now ends there: going back from "men" to "A-" leaves "A" without its
        // hyphen. This has to be done before the move, which reads the separator anew.
        if (const LyricSyllable before = previous == nullptr ? LyricSyllable() : previous->GetLyric(verse);
            !goesOn && !before.IsEmpty() && before.separator != LyricSyllable::EndOfWord)
            previous->SetLyricTextWithUndo(transaction, verse, before.text, LyricSyllable::EndOfWord);
    }
    MoveLyricEditor(previous, verse, VirtualKeyEnd);
}

/// Behind its last note the whole verse is done. Otherwise the line is meant.
void ScoreTyping::BeginNextVerse(CVerticalEventChunk& event, bool insertVerse)
{
    const int verse = typed.verse + 1;
    CloseEditor(false);
    // With insertVerse the search is left out, and the new verse begins in this line.
    if (CVerticalEventChunk* start = insertVerse ? nullptr : FindStartOfNextVerse(event, typed.voice, typed.verse))
        return MoveLyricEditor(start, verse);
    StaffLine& line = *FindStaffLineOf(*event.GetMeasure());
    // A row is inserted only while the line has fewer than ten verses and the new one stays within
    // the limit. Otherwise the rows stay, and MoveLyricEditor decides whether the verse can be
    // opened.
    if (insertVerse && verse < MostTypedVerses && line.MaxLyricLineCount() < MostTypedVerses)
        line.InsertLyricLineWithUndo(transaction, verse);
    CVerticalEventChunk* first = line.FirstVerticalEvent();
    // The first event of the line may begin no syllable in this voice. Then the next one that does
    // is taken.
    MoveLyricEditor(BeginsSyllable(*first, typed.voice, verse) ? first : FindNeighbour(*first, true), verse);
}

} // namespace vx
