#pragma once

#include "Score/Chunks/Notes/DurationChunk.h"
#include "Score/ScoreUnits.h"

#include <vector>

namespace vx {

class CTabulatureNoteChunk;

/// A chord of a tablature: fret numbers with one duration. It owns its notes, in the order of their ids. Voice 0 has
/// its rhythm above the staff, voice 1 below it.
class CTabulatureStemChunk : public CDurationChunk
{
public:
    static constexpr int VoiceCount = 2;

    explicit CTabulatureStemChunk(int32_t id, int32_t durationCode = duration::Quarter, int32_t dots = 0);
    ~CTabulatureStemChunk() override;

    const std::vector<std::unique_ptr<CTabulatureNoteChunk>>& GetNotes() const { return notes; }
    CTabulatureNoteChunk& AddNote(std::unique_ptr<CTabulatureNoteChunk> note);
    std::unique_ptr<CTabulatureNoteChunk> RemoveNote(CTabulatureNoteChunk& note);
    CTabulatureNoteChunk* FindNoteOnString(int string) const; ///< Returns null when the string is free.
    bool HasNoteOnString(int string) const { return FindNoteOnString(string) != nullptr; }
    int GetLowestFret() const; ///< Open strings do not count; the largest int when all are open.

    // Edits: Edits/TablatureEdits.cpp

    /// Takes those notes of the other stem whose strings are free, its value when that is shorter, and its beam.
    void MergeFrom(CEditTransaction& transaction, CTabulatureStemChunk& other);
    bool DeleteWithUndo(CEditTransaction& transaction) override;
    /// The last stem takes its event along.
    bool DeleteItemWithUndo(CEditTransaction& transaction, const HitItem& item) override;

    // On the page: Drawing/TablatureDrawing.cpp
    void AddHandleRects(HitItemList& items, HitItem& eventItem, int32_t x, int32_t unit) override;
    void Draw(ScoreDrawContext& context, const HitItem& item, uint32_t drawFlags, bool withChildren) const override;

    // The palettes: ChordCommands.cpp
    uint32_t GetCommandId() const override;
    uint32_t GetBeamCommandId(const HitItem& item) const override;
    uint32_t GetStemCommandId(const HitItem& item) const override;
    bool IsCommandEnabled(const HitItem& item, const ToolQuery& tool) const override;

    // CDurationChunk. It reaches from the bottom line of its staff to the top line.
    bool HoldsNotes() const override { return true; }
    CNoteBaseChunk* GetFirstNote() const override;
    CNoteBaseChunk* GetLastNote() const override;
    CNoteBaseChunk* GetNextNote(const CNoteBaseChunk* after) const override;
    int32_t GetTopNotePosition() const override;
    int32_t GetBottomNotePosition() const override;
    int32_t GetX(int32_t glyphUnit = -1) const override;
    bool IsStemDown() const override { return GetVoice() == 1; }
    void ClearHighlight() override;

    bool IsNonEmpty() const override { return !notes.empty(); }
    CChunk* FindChild(int32_t id) const override;
    void Select() override;
    void Deselect() override;
    void SetMarked(bool on) override;
    void Recalculate() override { SortNotes(); }
    void ReadBody(CEnfInStream& stream) override;
    void ResolveLinks(LoadedObjects& loaded) override;
    void CollectInto(ScoreObjectList& list) override;

protected:
    void WriteBody(CEnfOutStream& stream, bool markedOnly) const override;
    void WriteTrailer(CEnfOutStream& stream, bool markedOnly) const override;

private:
    enum LinkRow : size_t
    {
        NoteIds = 1
    };

    void SortNotes();

    std::vector<std::unique_ptr<CTabulatureNoteChunk>> notes;
};

/// Returns the tablature stem in the slot, or a new one without notes in place of a rest or of nothing. Returns null
/// when there is no such slot, or when it holds an ordinary chord.
CTabulatureStemChunk* GetOrInsertTabStem(CEditTransaction& transaction, CVerticalEventChunk& event, int voice,
                                         int32_t durationCode);

} // namespace vx
