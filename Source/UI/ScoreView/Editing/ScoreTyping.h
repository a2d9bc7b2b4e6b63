#pragma once

#include "Framework/Core/Geometry.h"
#include "Framework/Core/String.h"
#include "Score/Files/RecordTags.h"
#include "Score/Operations/ScoreAtomOperation.h"

#include <QTimer>

#include <functional>
#include <memory>
#include <optional>

namespace vx {

class CEditTransaction;
class CMeasure;
class CScore;
class CTabulatureNoteChunk;
class CTextChunk;
class CTextEditor;
class CVerticalEventChunk;
class CVexmora4View;
class ScoreContext;
struct TextData;
struct ViewPosition;

/// Typing into the score of one view: texts and lyrics where they stand on the page, and the frets of a tablature. The
/// view's ScoreContext owns it.
///
/// What is typed into is named by ids, because a layout or an undo may come between two keys. The score changes when
/// the editor is closed; a fret changes with each digit.
class ScoreTyping
{
public:
    explicit ScoreTyping(ScoreContext& context);
    ~ScoreTyping();

    bool IsActive() const { return IsEditingText() || FindFretNote() != nullptr; }
    void End();
    void Interrupt(); ///< As End, but the user may type on: see IgnoresLetters.
    /// Ends the typing for an action such as saving. Behind it, the editor opens at the end of the same words again.
    void GoOnAfter(const std::function<void()>& action);

    // Both return whether the key was used.
    bool OnChar(char32_t character);
    bool OnKey(uint32_t virtualKey, bool shift);

    // The editor was closed by a click or by the last syllable, or a click found no place for one. What is typed now
    // was meant as text, and no letter runs a command until the next click or Esc.
    bool IgnoresLetters() const { return lettersAreIdle; }
    void IgnoreLetters() { lettersAreIdle = true; }
    void LetKeysRunCommands();
    void
    RefuseClick(const QString& reason); ///< Says why the click did nothing; with a tool for texts, it ignores letters.

    // Texts and lyrics

    bool IsEditingText() const { return editor != nullptr; }
    CTextEditor* GetEditor() const { return editor.get(); } ///< Null while no text is typed.
    /// Selects what is being typed, and behind the last note the syllable there. Returns false when nothing is typed.
    bool SelectAll();
    void OpenText(CPoint pixel, CTextChunk& text);
    void OpenNewText(const ViewPosition& position, RecordTag tag);
    void TypeBelow(CVerticalEventChunk& event, int verse, int voice); ///< The voice is that of the clicked note.
    /// Returns the verse in whose row the position lies. Under a word of the last one that is a new verse.
    int FindVerseToType(const CVerticalEventChunk& event, const ViewPosition& position) const;
    bool OpenSyllable(const ViewPosition& position);        ///< Returns false when no word of a verse is drawn there.
    void Paste();                                           ///< Words of a song go to its notes, as if typed.
    void PlaceEditor();                                     ///< After a zoom or a layout.
    bool PressInEditor(CPoint pixel, bool extendSelection); ///< A press beside it closes it, and returns false.
    void ChooseStyle(CPoint pixel);                         ///< With a dialog; beside the editor, it closes that.
    /// Runs the action on the score as it would be if the typing ended now. The editor stays open, and the score is as
    /// it was afterwards.
    void RunWithTypedText(const std::function<void()>& action);

    // Frets

    void StartFret(CTabulatureNoteChunk& note, bool firstDigitReplaces);
    void EndFret();

private:
    enum Kind
    {
        NewText, ///< The target is the measure that the text will stand in.
        Text,    ///< The target is the text, or the rehearsal mark.
        Lyric    ///< The target is the vertical event.
    };
    struct Typed
    {
        Kind kind = NewText;
        ScoreIdPath target;
        RecordTag tag = tags::Text; ///< This and the next two are those of a new text.
        int32_t position = 0;
        int32_t height = 0;
        int verse = 0;
        int voice = 0;                ///< It sings the words: see SungNotes.h.
        int clickedVoice = 0;         ///< It sings those of another row, unless these are another one's already.
        char separator = ' ';         ///< What joins the syllable to the next one.
        bool followsHeldWord = false; ///< An underscore has led there, and nothing was typed since.
        bool hasLetters = false;      ///< Some were typed since the editor came there.
        bool followsLetters = false;  ///< A hyphen behind such has led there.
    };

    struct Syllable
    {
        CVerticalEventChunk* event = nullptr;
        int verse = 0;
    };

    CTabulatureNoteChunk* FindFretNote() const;
    bool OnFretKey(CTabulatureNoteChunk& note, uint32_t key);
    void FretTyped(CTabulatureNoteChunk& note);

    bool IsTypingRehearsalMark() const;
    void PlaceRehearsalMark(const ViewPosition& position);
    bool OpenEditor(const TextData& text);
    std::optional<CPoint> FindEditorAnchor();
    TextData ReleaseEditor();
    void CloseEditor(bool relayout); ///< Takes the text into the score.
    void StoreTyped(const TextData& text);
    void StoreNewText(CMeasure& measure, const TextData& text);
    void StoreText(CTextChunk& chunk, const TextData& text);
    void StoreSyllable(CVerticalEventChunk& event, const CString& text);

    Syllable FindSyllable(CPoint pixel);
    void OpenLyric(CVerticalEventChunk& event, int verse, int voice); ///< The voice has the notes that follow.
    CVerticalEventChunk* FindNeighbour(const CVerticalEventChunk& event, bool next) const; ///< Null at the end.
    /// Without a key that leads to one of its ends, an old word is selected.
    void MoveLyricEditor(CVerticalEventChunk* event, int verse, uint32_t keyForCaret = 0);
    void EndSyllable(char separator);
    void MarkHeldNotes(const CVerticalEventChunk& last, const CVerticalEventChunk* next);
    bool OnLyricKey(uint32_t key, bool shift);
    void BackspaceToPreviousSyllable(CVerticalEventChunk& event);
    void BeginNextVerse(CVerticalEventChunk& event, bool insertVerse);
    bool ComeBackToLyrics(uint32_t key, bool shift);

    ScoreContext& context;
    CScore& score;
    CEditTransaction& transaction;
    CVexmora4View& view;

    std::unique_ptr<CTextEditor> editor;
    Typed typed;                           ///< While the editor is open.
    std::optional<ScoreIdPath> newestText; ///< what was made of the last new text
    bool lettersAreIdle = false;
    bool ranOutOfNotes = false; ///< The editor closed because nothing is sung beyond the syllable that was typed last.

    CString lastStyle; ///< The name of the one that the user has chosen for a text. The next new text begins with it.

    std::optional<ScoreIdPath> fretNote;
    QTimer fretTimer; ///< Ends the typing of a fret after a pause.
};

} // namespace vx
