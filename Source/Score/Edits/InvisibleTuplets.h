#pragma once

namespace vx {

class CDurationChunk;
class CEditTransaction;
class CTupletChunkData;

// An invisible tuplet stays until its last note is deleted, or until plain notes stand in its place: one sees notes
// that fill the bar, and nothing would show why they do not. It comes back when more are written there than have room.

/// Takes out those that keep the voice of a new or changed chord or rest from filling its bar, with the hidden rests
/// under them. Returns false when there are none.
bool TakeOutNeedlessTuplets(CEditTransaction& transaction, const CDurationChunk& edited);
/// Puts a tuplet over the notes that stand where one was, or beside what is left of one, when their voice fills the bar
/// only so.
void BringBackNeededTuplet(CEditTransaction& transaction, const CDurationChunk& edited);
void FitInvisibleTuplets(CEditTransaction& transaction, const CDurationChunk& edited); ///< Does what is called for.

/// For one whose last notes are deleted: it can come back with new ones.
void RememberInvisibleTuplet(const CTupletChunkData& tuplet);

} // namespace vx
