#pragma once

#include "Score/Edits/BeamsByHand.h"
#include "Score/Edits/PageRefill.h"

#include <cstdint>
#include <optional>

namespace vx {

class CDurationChunk;
class CEditTransaction;
class CMeasure;
class CRestChunk;
class CStemChunk;
class CSystem;
class CTabulatureStemChunk;
class CVerticalEventChunk;
class PaletteManager;
class ScoreContext;

// What the user has switched on to happen after each edit
void AutoSpace(CEditTransaction& transaction, CSystem& bar);

/// The same for an edit of the notes in a measure. Make it before the edit: it leaves alone what has been beamed by
/// hand.
class BeamingAfterEdit
{
public:
    explicit BeamingAfterEdit(CMeasure& measure);
    void RunAndSpace(CEditTransaction& transaction) const;

private:
    CMeasure& measure;
    const StemGroups groupsByHand;
};

/// Fills lines and pages again after an edit of bars or signatures, if the user has switched that on. See PageRefill.
class AutoRefill
{
public:
    explicit AutoRefill(ScoreContext& context, bool changesBars = false);
    void Run();

private:
    std::optional<PageRefill> pages;
};

struct NoteValue
{
    int32_t code; ///< A duration code.
    int32_t dots;
};

/// Notes and rests that the user puts in, changes and takes out with the tools. What else he has chosen on the palettes
/// goes with them: heads, beams, grace notes and hidden symbols. Nothing is laid out anew.
class NoteEdits
{
public:
    explicit NoteEdits(ScoreContext& context);

    void AddHead(CStemChunk& stem, int32_t position);
    void InsertNoteInto(CVerticalEventChunk& event, NoteValue value, int32_t position, bool reverseStem);
    void InsertRestInto(CVerticalEventChunk& event, NoteValue value, int32_t position, int tablatureVoice);
    void AddTabNote(CTabulatureStemChunk& stem, int32_t position);
    void InsertTabNoteInto(CVerticalEventChunk& event, NoteValue value, int32_t position, int voice);

    void ChangeDots(CDurationChunk& chunk, int delta);
    void ChangeWrittenValue(CDurationChunk& stemOrRest, NoteValue value); ///< Whatever the palettes have chosen.
    void ChangeRestValue(CRestChunk& rest, NoteValue value);
    /// With the value that it has, a position without a note gets one.
    void ChangeNoteValue(CStemChunk& stem, NoteValue value, int32_t position, bool onlyFlip);
    void ChangeTablatureValue(CTabulatureStemChunk& stem, NoteValue value);

    void Delete(CDurationChunk& chordOrRest); ///< The last one takes its event along.

private:
    ScoreContext& context;
    CEditTransaction& transaction;
    PaletteManager& palette;
};

} // namespace vx
