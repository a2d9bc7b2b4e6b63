#pragma once

#include "Score/Operations/ScoreAtomOperation.h"

#include <cstdint>
#include <unordered_map>
#include <unordered_set>
#include <vector>

namespace vx {

class CEditTransaction;
class CNoteChunk;

/// Keeps notes sounding as they do while an edit takes away, moves or brings accidentals and ties that they rely on:
///
///     KeptPitches pitches(bar);
///     note.DeleteWithUndo(transaction);
///     pitches.WriteAccidentals(transaction);
///
/// Notes that the edit moves to another step of the scale, also by another clef, are left to it.
class KeptPitches
{
public:
    KeptPitches() = default;
    explicit KeptPitches(CSystem& bar) { Remember(bar); }

    /// Remembers how the notes of the bar sound, and those of later bars that are tied to them.
    void Remember(CSystem& bar);
    /// Says how a note should sound that the edit has written, or that is not to sound as it did: in semitones above
    /// the note without accidentals.
    void Expect(const CNoteChunk& note, int alteration);
    /// Adds a bar into which the edit has brought notes.
    void LookInto(const CSystem& bar) { Add(bar); }

    /// Writes the accidentals that are missing. Call it when no ScoreUpdates::Pause is left.
    void WriteAccidentals(CEditTransaction& transaction) const;
    /// Takes out those that only a note before them called for, which has moved away. What reminds the reader stays.
    /// Call it before WriteAccidentals.
    void DropNeedlessAccidentals(CEditTransaction& transaction) const;

private:
    struct Pitch
    {
        int32_t diatonicStep;
        int alteration;
        bool needsAccidental; ///< Without its own, the note would have sounded otherwise.
    };
    bool Add(const CSystem& bar); ///< Returns false when it is known already.
    bool WriteAccidentalsIn(CEditTransaction& transaction, const CSystem& bar) const;

    CScore* score = nullptr;
    std::vector<ScoreIdPath> bars;
    std::unordered_set<int32_t> barIds;
    std::unordered_map<int32_t, Pitch> pitches; ///< by the ids of the notes
};

} // namespace vx
