/*
 * Holds the copied chord and the last edited one in function-local statics, each built on first
 * use.
 */
#include "UI/Dialogs/Chords/GuchClipboard.h"

namespace vx {

namespace {

CGuitarChunkData UndefinedChord()
{
    CGuitarChunkData chord;
    chord.SetChordName(0, 0, "", "", "undefined");
    return chord;
}

} // namespace

CGuchClipboard::CGuchClipboard() : CGuitarChordChunk(-1) { SetChord(UndefinedChord(), 0); }

CGuchClipboard& CGuchClipboard::Instance()
{
    static CGuchClipboard clipboard;
    return clipboard;
}

// Compares contents, so a copied chord equal to the placeholder counts as undefined too.
bool CGuchClipboard::IsUndefined() const { return GetChord() == UndefinedChord(); }

CGuitarChordChunk& GetLastEditedChord()
{
    static CGuitarChordChunk chord(0);
    return chord;
}

} // namespace vx
