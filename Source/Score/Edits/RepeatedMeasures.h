#pragma once

#include <vector>

namespace vx {

class CEditTransaction;
class CMeasure;
class CSystem;

/// A measure with the sign "repeat last measure" has no notes: it sounds like the nearest one before it without that
/// sign. So it depends on its neighbours as nothing else does, and would change its music whenever they come, go or
/// lose theirs. Whoever does that calls one of these before. What is edited note by note is heard in its repeats, as
/// a player would read them.

/// Returns the measure that it sounds like: null when it has no such sign, or repeats no written music.
const CMeasure* FindRepeatedMeasure(const CMeasure& measure);

/// Gives a measure the notes that it repeats, in place of the sign. One that repeats nothing keeps it.
void WriteOutRepeat(CEditTransaction& transaction, CMeasure& measure);
void WriteOutRepeats(CEditTransaction& transaction, const CSystem& bar); ///< in all staves
/// Writes out the next measure, when that repeats this one.
void WriteOutRepeatBehind(CEditTransaction& transaction, const CMeasure& measure);
/// For an edit that changes only some measures: it must reach what they repeat, and no others that repeat them.
void WriteOutRepeatsAround(CEditTransaction& transaction, const std::vector<CMeasure*>& edited);

/// Leaves the measure empty. The next one, which may have repeated the same music, keeps it.
void DeleteRepeatSign(CEditTransaction& transaction, CMeasure& measure);

/// The copy has the sign, but may lack the measure that it repeats: then it gets the notes, too.
void CopyRepeatedMusic(CEditTransaction& transaction, const CMeasure& model, CMeasure& target);

/// A new measure that has the settings of another one has also become one that repeats. It is to be empty.
void DropCopiedRepeatSign(CEditTransaction& transaction, CMeasure& measure);
void DropCopiedRepeatSigns(CEditTransaction& transaction, const CSystem& bar);

} // namespace vx
