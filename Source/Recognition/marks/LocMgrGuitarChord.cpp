/*
 * Keeps each chord diagram in a record with its staff and box, and passes box and diagram to the
 * score builder.
 */
#include "Recognition/marks/LocMgrGuitarChord.h"

#include "Recognition/builder/ScoreBuilder.h"

namespace vx {

void CLocMgrGuitarChord::AddChord(int staff, const CRect& rect, const CGuitarChunkData& diagram)
{
    Append<Record>(staff, rect).diagram = diagram;
}

void CLocMgrGuitarChord::EmitSymbol(int index, CScoreBuilder& builder, int cursor)
{
    builder.AddGuitarChord(cursor, ChordAt(index).rect, ChordAt(index).diagram, false, 0);
}

} // namespace vx
