#pragma once

namespace vx {

class CEditTransaction;
class CMeasure;

/// Where a page was read with a wrong value, notes may have gone to the wrong voice, between hidden rests, and the bar
/// may have become longer than its metre. Call it when the user has corrected something: as soon as the notes of a
/// measure fill it, voice by voice, one after the other, or those with their stems up and the others each for
/// themselves, they become its voices, and the bar follows the metre again. Voices that the user has just chosen stay
/// as they are. Returns whether that has happened.
bool SettleCorrectedMeasure(CEditTransaction& transaction, CMeasure& measure, bool keepsVoices = false);

} // namespace vx
