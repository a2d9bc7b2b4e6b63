#pragma once

#include "Score/Chunks/Notes/DurationChunk.h"
#include "Score/ScoreUnits.h"

#include <vector>

namespace vx {

class CTabulatureNoteChunk;

/// A chord of a tablature: fret numbers with one duration. It owns its notes, in the order in which they came.
class CTabulatureStemChunk : public CDurationChunk
{
public:
    explicit CTabulatureStemChunk(int32_t id, int32_t durationCode = duration::Quarter, int32_t dots = 0);
    ~CTabulatureStemChunk() override;

    const std::vector<std::unique_ptr<CTabulatureNoteChunk>>& GetNotes() const { return notes; }
    CTabulatureNoteChunk& AddNote(std::unique_ptr<CTabulatureNoteChunk> note);
    std::unique_ptr<CTabulatureNoteChunk> RemoveNote(CTabulatureNoteChunk& note);
    bool HoldsNotes() const override { return true; }
    CNoteBaseChunk* GetFirstNote() const override;
    CNoteBaseChunk* GetLastNote() const override;

    bool IsNonEmpty() const override { return !notes.empty(); }
    CChunk* FindChild(int32_t id) const override;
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

    std::vector<std::unique_ptr<CTabulatureNoteChunk>> notes;
};

} // namespace vx
