/*
 * Gives a tempo word its speed, width and palette command. The kind picks a row of a fixed table
 * and, for a new word, the program setting that its tempo starts with. A text of the user's own
 * replaces only the width of the word, while tempo and command still follow the other fields.
 */
#include "Score/Chunks/Signs/TempoSymbolChunk.h"

#include "Framework/IO/EnfInStream.h"
#include "Framework/IO/EnfOutStream.h"
#include "Resources/SymbolCommands.h"
#include "Score/Measure.h"
#include "Score/ProgramSettings.h"
#include "Score/Score.h"
#include "Score/ScoreUnits.h"

#include <algorithm>

namespace vx {

namespace {

struct TempoWord
{
    uint32_t command;
    int32_t width;
};

// In the order of Kind, since FindTempoWord indexes it with kind - 1: Allegro is 5 and takes row
// 4. A new kind needs its row at the same place.
constexpr TempoWord TempoWords[] = {
    {commands::PaletteLento, 5},   {commands::PaletteLargo, 5},        {commands::PaletteAdagio, 6},
    {commands::PaletteAndante, 7}, {commands::PaletteAllegro, 6},      {commands::PaletteAllegretto, 8},
    {commands::PalettePresto, 5},  {commands::PalettePrestissimo, 10}, {commands::PaletteATempo, 6},
};

/// Null for a kind that the program does not know: files may have others.
const TempoWord* FindTempoWord(int32_t kind)
{
    return kind >= CTempoSymbolChunk::Lento && kind <= CTempoSymbolChunk::ATempo ? &TempoWords[kind - 1] : nullptr;
}

} // namespace

CTempoSymbolChunk::CTempoSymbolChunk(int32_t id, Kind newKind)
    : CSimpleMeasureChunk(id, tags::TempoSymbol, HeightAt(12))
{
    // Clamped first, because the kind also selects the setting: Presto, 7, reads FirstTempoWord +
    // 6.
    kind = std::clamp<int32_t>(newKind, Lento, ATempo);
    tempo = ProgramSettings().GetInt(kind == ATempo ? app_setting::ATempoBeats
                                                    : app_setting::FirstTempoWord + kind - Lento);
    CTempoSymbolChunk::UpdateWidth();
}

int32_t CTempoSymbolChunk::GetTempo() const
{
    // A 0 can only be resolved from within a measure; without one it is returned as it is.
    if (tempo != 0 || GetMeasure() == nullptr)
        return tempo;
    return kind == ATempo ? FindTempoBefore(*this, false) : GetMeasure()->GetScore().GetDefaultQuarterTempo();
}

void CTempoSymbolChunk::SetName(const CString& newText)
{
    text = newText;
    UpdateWidth();
}

void CTempoSymbolChunk::UpdateWidth()
{
    // A text of its own counts one glyph unit per UTF-16 unit. With no text and an unknown kind,
    // the former width stays.
    if (!text.IsEmpty())
        width = text.ToQString().size();
    else if (const TempoWord* word = FindTempoWord(kind))
        width = word->width;
}

uint32_t CTempoSymbolChunk::GetCommandId() const
{
    const TempoWord* word = FindTempoWord(kind);
    return word == nullptr ? commands::PaletteAllegro : word->command;
}

void CTempoSymbolChunk::ReadBody(CEnfInStream& stream)
{
    // The order must match WriteBody. Nothing here updates the width, which Recalculate does.
    CSimpleMeasureChunk::ReadBody(stream);
    tempo = stream.Read<uint16_t>();
    text = stream.ReadString();
    hidden = stream.Read<bool>(); // once more: only here did it stand in older files
}

void CTempoSymbolChunk::WriteBody(CEnfOutStream& stream, bool markedOnly) const
{
    CSimpleMeasureChunk::WriteBody(stream, markedOnly);
    stream.Write<uint16_t>(static_cast<uint16_t>(tempo));
    stream.WriteString(text);
    stream.Write<bool>(hidden);
}

} // namespace vx
