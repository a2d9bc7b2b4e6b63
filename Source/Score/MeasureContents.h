#pragma once

#include "Score/Files/RecordTags.h"

#include <atomic>
#include <cstddef>
#include <cstdint>
#include <memory>
#include <vector>

namespace vx {

class CDurationChunk;
class CLongChunk;
class CMeasureChunk;
class CRestChunk;
class CVerticalEventChunk;

/// What stands in a measure, and how to find it. Only CMeasure, which derives from it, changes it.
///
/// A measure owns its elements (chunks), in the order of their positions. Most of them are vertical events: the moments
/// at which notes or rests begin. Each event has up to four voices, with a chord or a rest in each.
///
///     for (CVerticalEventChunk* event : measure.CollectVerticalEvents())
///     for (CDurationChunk* chunk = nullptr; (chunk = measure.GetNextVoiceChunk(chunk, voice)) != nullptr;)
class MeasureContents
{
public:
    // Elements: MeasureContents.cpp. These return null when there is no such element. Tag 0 matches every element.

    const std::vector<std::unique_ptr<CMeasureChunk>>& GetChunks() const { return chunks; }
    size_t GetIndexOf(const CMeasureChunk& chunk) const;
    bool IsEmpty() const; ///< Clefs, MIDI texts and spanners do not count as contents.
    CMeasureChunk* FindChunkByTag(RecordTag wanted) const { return FindNextChunkByTag(nullptr, wanted); }
    CMeasureChunk* FindLastChunkByTag(RecordTag wanted) const { return FindPrevChunkByTag(nullptr, wanted); }
    CMeasureChunk* FindNextChunkByTag(const CMeasureChunk* after, RecordTag wanted) const;
    CMeasureChunk* FindPrevChunkByTag(const CMeasureChunk* before, RecordTag wanted) const;
    CMeasureChunk* FindFirstNonClef(RecordTag wanted) const;
    CMeasureChunk* FindFirstSelected(RecordTag wanted) const;
    /// The one with this id, which probably stands at this position: quick in a bar of thousands of notes.
    CMeasureChunk* FindChunkNear(int32_t position, int32_t chunkId) const;

    // The pieces of the spanners that cross it. They belong to their spanners, and are not among the elements.
    const std::vector<CLongChunk*>& GetPieces() const { return pieces; }
    CLongChunk* FindPiece(RecordTag spannerTag) const; ///< the first one of that kind, or null

    // Vertical events: MeasureEvents.cpp. These return null when there is none. Given null to begin with, Next searches
    // from the start of the measure and Prev from its end.

    std::vector<CVerticalEventChunk*> CollectVerticalEvents() const;
    CVerticalEventChunk* GetNextVerticalEvent(const CMeasureChunk* after) const;
    CVerticalEventChunk* GetNextMainEvent(const CMeasureChunk* after) const; ///< Skips grace events.
    CVerticalEventChunk* GetPrevMainEvent(const CMeasureChunk* before) const;
    CVerticalEventChunk* FindVerticalEventAtPosition(int32_t position, bool skipGrace, bool backwards) const;
    /// A negative direction searches only to the left of the position, a positive one only to the right.
    CVerticalEventChunk* FindNearestVerticalEvent(int32_t position, int direction) const;
    int CountVerticalEvents() const;
    int CountSelectedVerticalEvents() const;

    // Voices, 0 to 3: MeasureEvents.cpp

    bool HasVoice(int voice) const;
    int CountUsedVoices() const;
    CDurationChunk* GetNextVoiceChunk(const CDurationChunk* after, int voice) const;
    CDurationChunk* GetPrevVoiceChunk(const CDurationChunk* before, int voice) const;
    /// Walks through all voices of an event before it goes to the next event.
    CDurationChunk* GetNextReadingChunk(const CDurationChunk* after) const;
    CRestChunk* GetWholeMeasureRest() const; ///< Returns null unless a whole rest stands alone in the measure.

    // Layouts ask these so often that they must not go through the notes of a large score each time.
    bool HoldsOnlyVerticalEvents() const { return eventCount == chunks.size(); }
    bool HasNotesElsewhere() const { return (FindContents() & NotesElsewhere) != 0; } ///< on a neighbouring staff
    bool HasLyrics() const { return (FindContents() & Lyrics) != 0; }
    bool HasFermatas() const { return (FindContents() & Fermatas) != 0; } ///< over or under its chords and rests
    /// What these three remember. Only the measure and its events call this, when notes or lyrics have changed.
    void ForgetContents() { contents.store(Unknown, std::memory_order_relaxed); }

protected:
    MeasureContents();
    ~MeasureContents();

    void CountChunk(const CMeasureChunk& chunk, int change);
    bool MayHold(RecordTag wanted) const; ///< spares looking for signs among nothing but notes

    std::vector<std::unique_ptr<CMeasureChunk>> chunks;
    std::vector<CLongChunk*> pieces;
    int clefCount = 0;     ///< of the elements
    size_t eventCount = 0; ///< of them; mostly all

    enum Contents : int8_t
    {
        Unknown = -1,
        FirstVoice = 1, ///< and a bit for each of the others
        NotesElsewhere = 1 << 4,
        Lyrics = 1 << 5,
        Fermatas = 1 << 6
    };
    int FindContents() const;

private:
    mutable std::atomic<int8_t> contents = Unknown; ///< until somebody asks; several threads may do so
};

} // namespace vx
