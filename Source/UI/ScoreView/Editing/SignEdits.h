#pragma once

#include "Resources/ResourceTables.h"
#include "Resources/SymbolCommands.h" // ChangeBarline takes those of the barlines.

namespace vx {

class CBarlineChunk;
class CClefChunk;
class CEditTransaction;
class CGuitarChordChunk;
class CMeasureSimplePosChunk;
class CScore;
class CSimpleMeasureChunk;
class FeetOfPages;
class PaletteManager;
class ScoreContext;

/// Signatures, clefs, barlines and single signs that the user puts on the current staff line with the tools. An x is on
/// the canvas, in layout units. New signs are hidden in the mode for those.
class SignEdits
{
public:
    explicit SignEdits(ScoreContext& context);

    void InsertKeySignature(int32_t x, CommandId command);
    void InsertTimeSignature(int32_t x, CommandId command);
    void InsertClef(int32_t x, CommandId command, CClefChunk* clicked);

    void InsertBarline(int32_t x, CommandId command);
    void ChangeBarline(CBarlineChunk& barline, CommandId command, bool endsLine);

    void InsertSimpleSymbol(CommandId command, int32_t x, int32_t height, CSimpleMeasureChunk* replaced);
    void InsertTempoMark(int32_t x);
    void InsertProgramChange(int32_t x);
    void EditExpression(int32_t x, CSimpleMeasureChunk* expression); ///< Given null, it inserts one.
    void InsertGuitarChord(int32_t x);
    void EditGuitarChord(CGuitarChordChunk& symbol, bool fromChunk); ///< Otherwise from the chord that was edited last.

private:
    void MakeRoomForDiagram(const FeetOfPages& feet); ///< in the line that was clicked

    ScoreContext& context;
    CScore& score;
    CEditTransaction& transaction;
    PaletteManager& palette;
};

/// Tells the user once the running edit is over, unless he does not want to be told again.
void PostPianoDynamicsHint();

} // namespace vx
