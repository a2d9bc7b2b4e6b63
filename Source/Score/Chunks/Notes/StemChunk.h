#pragma once

#include "Score/Chunks/Notes/DurationChunk.h"
#include "Score/Chunks/Notes/StemArticulations.h"
#include "Score/ScoreUnits.h"

#include <vector>

namespace vx {

class CLongTremoloChunkData;
class CNoteChunk;

/// A chord: notes on one stem, with one duration. It owns its notes and has them from the lowest to the highest.
class CStemChunk : public CDurationChunk
{
public:
    explicit CStemChunk(int32_t id, int32_t durationCode = duration::Quarter, int32_t dots = 0);
    ~CStemChunk() override;

    // Notes
    const std::vector<std::unique_ptr<CNoteChunk>>& GetNotes() const { return notes; }
    CNoteChunk& AddNote(std::unique_ptr<CNoteChunk> note);
    std::unique_ptr<CNoteChunk> RemoveNote(CNoteChunk& note);
    bool HoldsNotes() const override { return true; }
    CNoteBaseChunk* GetFirstNote() const override;
    CNoteBaseChunk* GetLastNote() const override;

    const StemArticulations& GetArticulations() const { return articulations; }
    void SetArticulations(const StemArticulations& marks) { articulations = marks; }

    /// In 1/256 staff steps: above 0 it goes up from the highest note, else down from the lowest one.
    int32_t GetStemLength() const { return stemLength; }
    void SetStemLength(int32_t length) { stemLength = length; }

    CLongTremoloChunkData* GetTremoloData() const { return tremolo; }
    void SetTremoloData(CLongTremoloChunkData* data) { tremolo = data; } ///< only for the tremolo

    // CChunk
    bool IsNonEmpty() const override { return !notes.empty(); }
    CChunk* FindChild(int32_t id) const override;

    // CScoreObject
    void Select() override;
    void Deselect() override;
    void SetMarked(bool on) override;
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

    std::vector<std::unique_ptr<CNoteChunk>> notes;
    StemArticulations articulations;
    int32_t stemLength;
    CLongTremoloChunkData* tremolo = nullptr;
};

} // namespace vx
