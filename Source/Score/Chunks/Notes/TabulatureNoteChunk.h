#pragma once

#include "Score/Chunks/Notes/NoteBaseChunk.h"

namespace vx {

class CTabulatureStemChunk;
class HitItemList;

/// A fret number on a string of a tablature. It sounds that many semitones above the open string.
class CTabulatureNoteChunk : public CNoteBaseChunk
{
public:
    static constexpr int HighestFret = 99;       ///< That can be typed.
    static constexpr int HighestChosenFret = 24; ///< That the program chooses for a key.

    explicit CTabulatureNoteChunk(int32_t id) : CNoteBaseChunk(tags::TabulatureNote, id) {}

    CTabulatureStemChunk* GetStem() const;
    int GetString() const { return string; } ///< 0 is the lowest one, on the bottom line.
    int GetFret() const { return fret; }
    void SetString(int newString);
    void SetFret(int newFret);
    int32_t GetPosition() const; ///< Returns the note position of its string's line.
    int GetMidiKey() const override;
    // A number that has been changed is struck, whatever it was tied to.
    CTabulatureNoteChunk* GetNextTiedNote() const override;
    CTabulatureNoteChunk* GetPrevTiedNote() const override;
    /// Returns the same number on the same string in the next chord, or where another voice takes it over as it ends;
    /// null when that is not there, or one is tied already.
    CTabulatureNoteChunk* FindTieTarget() const;

    /// While the user types its fret, the note stands in a box.
    enum Typing
    {
        NotTyped,
        FirstDigit, ///< The next digit takes the place of the fret.
        FurtherDigits
    };
    void SetTyping(Typing state) { typing = state; }

    // Edits: Edits/TablatureEdits.cpp

    void PlaceWithUndo(CEditTransaction& transaction, int newString, int newFret);
    void TypeTabDigit(CEditTransaction& transaction, int digit);
    void EraseTabDigit(CEditTransaction& transaction);
    /// Chooses the strings of its whole event anew, so other notes may move; those that find no string left are
    /// deleted, and this one may be among them. A key that no string can play changes nothing.
    void SetMidiKeyWithUndo(CEditTransaction& transaction, int key) override;
    void ChangeStemWithUndo(CEditTransaction& transaction, CTabulatureStemChunk& target);
    /// Puts the next number onto the string of this one, when that is free there.
    void StayOnString(CEditTransaction& transaction, CTabulatureNoteChunk& next) const;
    /// Also does that.
    void TieToNext(CEditTransaction& transaction, CTabulatureNoteChunk& next, bool below);
    /// A tablature has two voices: 2 counts as 0, and 3 as 1.
    void ChangeVoice(CEditTransaction& transaction, int voice) override;
    bool DeleteWithUndo(CEditTransaction& transaction) override; ///< The stem stays, even without notes.
    /// The last note takes its stem along, and the last stem its event.
    bool DeleteItemWithUndo(CEditTransaction& transaction, const HitItem& item) override;
    /// With the fret that keeps its sound. A note of its chord that is there gets the string that it leaves. Returns
    /// false when it stays, because one of them would have no fret.
    bool MoveToString(CEditTransaction& transaction, int target);
    /// To the next string.
    void DragTo(const PaintItem& handle, int32_t x, int32_t height, CEditTransaction& transaction) override;

    // On the page: Drawing/TablatureDrawing.cpp
    void AddHandleRects(HitItemList& items, int32_t eventX, int32_t unit);
    void AddDisplayItems(PaintItemList& handles, const HitItem& item) override;
    void Draw(ScoreDrawContext& context, const HitItem& item, uint32_t drawFlags, bool withChildren) const override;
    bool IsCommandEnabled(const HitItem& item, const ToolQuery& tool) const override;

    int32_t GetParam(Param param) const override;
    void SetParam(Param param, int32_t value) override;
    void ReadBody(CEnfInStream& stream) override;

protected:
    void WriteBody(CEnfOutStream& stream, bool markedOnly) const override;

private:
    static constexpr int32_t StringHandle = 6;

    int string = 0;
    int fret = 0;
    Typing typing = NotTyped;
};

CTabulatureNoteChunk& InsertTabNote(CEditTransaction& transaction, CTabulatureStemChunk& stem, int string);
CTabulatureNoteChunk& InsertTabNoteAt(CEditTransaction& transaction, CTabulatureStemChunk& stem, int32_t notePosition);
/// Puts the note on a string that can play the key, whatever else is there; CVerticalEventChunk::RelayoutTablature
/// sorts them out when all have come. Returns null, and inserts nothing, when there is no such string.
CTabulatureNoteChunk* InsertTabNoteForKey(CEditTransaction& transaction, CTabulatureStemChunk& stem, int key);
/// The same, but a key that no string can play goes to the nearest octave that has one.
CTabulatureNoteChunk* InsertTabNoteNearKey(CEditTransaction& transaction, CTabulatureStemChunk& stem, int key);

} // namespace vx
