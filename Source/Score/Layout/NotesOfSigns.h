#pragma once

#include <cstdint>
#include <unordered_map>

namespace vx {

class CEditTransaction;
class CMeasure;
class CMeasureChunk;
class CScore;

/// A sign is played from the note at whose head it stands, and otherwise from the next one: CMeasure::FindEventOfSign.
/// Larger heads or narrower bars could hand it to another note, though nobody means to change what is heard. This
/// remembers the notes of all signs that are played, and moves those that an edit has taken from theirs.
class NotesOfSigns
{
public:
    explicit NotesOfSigns(const CScore& score);
    /// Only of a measure that gets another note, and only those that have theirs: others may wait for the new one.
    explicit NotesOfSigns(const CMeasure& measure);
    void Keep(CEditTransaction& transaction, CScore& score) const;
    void Keep(CEditTransaction& transaction, const CMeasure& measure) const;

private:
    struct Notes
    {
        int32_t measure; ///< its id
        int32_t own;     ///< the id of the one at which it stands, or 0
        int32_t next;    ///< that of the one behind it, or 0
    };
    void Remember(const CMeasure& measure, bool onlyAtNotes);
    int32_t FindPosition(const CMeasure& measure, const CMeasureChunk& sign, const Notes& wanted) const;

    std::unordered_map<int32_t, Notes> signs; ///< by their ids
};

} // namespace vx
