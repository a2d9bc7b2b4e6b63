#pragma once

#include "Score/Chunks/Signs/JumpChunk.h"

#include <QString>

#include <vector>

namespace vx {

class CTextChunk;

// Editions say in words of their own what leads back, such as "Menuetto D.C.". These are a text then, and the jump at
// the barline is hidden.

/// The words are folded. Without a sign to lead to, only the first part is played again, as a minuet is after its trio.
CJumpChunk::Kind NameWayBack(const QString& words, bool isDaCapo);

/// Returns what a text asks for, as "Marcia D.C. e poi la Coda" does. Others, such as "no repeat on D.C.", only speak
/// of it: then it returns None.
CJumpChunk::Kind FindWayBack(const QString& text);
CJumpChunk::Kind FindWayBack(const CTextChunk& text);

/// Returns the texts that stand for a hidden jump: each player may have one.
std::vector<CTextChunk*> FindWordsOf(const CJumpChunk& jump);

/// Returns the hidden jump that the text stands for, or null.
CJumpChunk* FindJumpOf(const CTextChunk& text);

} // namespace vx
