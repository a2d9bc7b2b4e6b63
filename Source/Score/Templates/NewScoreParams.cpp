/*
 * Starts the parameters with a title from the string table and gives every staff a treble clef
 * without sharps or flats.
 */
#include "Score/Templates/NewScoreParams.h"

#include "Framework/Core/StringTable.h"
#include "Resources/ResourceTables.h"
#include "Score/Chunks/Signs/ClefChunk.h"

namespace vx {

constexpr TextId UntitledText = 24613;

NewScoreParams::NewScoreParams() : strTitle(StringTableText(UntitledText)) { InitStaffArrays(); }

void NewScoreParams::InitStaffArrays()
{
    nClef.fill(CClefChunk::Treble);
    nKey.fill(0);
}

} // namespace vx
