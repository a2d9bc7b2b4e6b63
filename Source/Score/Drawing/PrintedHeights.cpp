/*
 * Sorts elements by their tag alone, except texts, which are looked into; PrintedHeights switches
 * the context by the answer.
 */
#include "Score/Drawing/PrintedHeights.h"

#include "Score/Chunks/Signs/TextChunk.h"
#include "Score/Layout/Fingerings.h"

namespace vx {

bool HasPrintedHeight(const CChunk& chunk)
{
    switch (chunk.tag) {
    case tags::Text:
        // A text that yields a fingered event goes with the notes, so it keeps the heights of
        // their staff.
        return FindFingeredEvent(static_cast<const CTextChunk&>(chunk)) == nullptr;
    case tags::Rehearsal:
    case tags::Breath:
    case tags::Dynamic:
    case tags::Expression:
    case tags::Pedal:
    case tags::PedalStep:
    case tags::TempoMark:
    case tags::TempoRubato:
    case tags::TempoSymbol:
    case tags::GuitarChord:
    case PieceTag(tags::Accelerando):
    case PieceTag(tags::OctaveLine):
    case PieceTag(tags::Crescendo):
    case PieceTag(tags::Hairpin):
    case PieceTag(tags::PedalLine):
        return true;
    default:
        return false;
    }
}

} // namespace vx
