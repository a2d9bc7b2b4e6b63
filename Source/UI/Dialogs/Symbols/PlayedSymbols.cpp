/*
 * Holds a table of the symbols that are played by a number or a range, and moves their default
 * values to and from the settings. Find copies a row and completes it with the kind and the
 * score's tempo, and for dynamic marks and tempo words with a setting of their own. A setting
 * keeps the end and "none" as one number, so GetDefaults goes through Unpack and SetDefaults
 * through PackEnd. Both must choose the same store for a setting, or a stored default would not be
 * read back.
 */
#include "UI/Dialogs/Symbols/PlayedSymbols.h"

#include "Score/Chunks/Signs/TempoSymbolChunk.h"
#include "Score/Chunks/Spanners/AccelerandoChunkData.h"
#include "Score/Chunks/Spanners/RelativeDynamicChunkData.h"
#include "Score/ProgramSettings.h"
#include "Score/TempoWords.h"

#include <algorithm>
#include <iterator>

namespace vx {

namespace {

using namespace app_setting;
using Row = PlayedSymbol;

// Matches whatever kind is asked for. Find takes the first row that fits, so a row for a single
// kind would have to precede such a row of the same tag.
constexpr int32_t AnyKind = -1;
constexpr int32_t Louder = CRelativeDynamicChunkData::Crescendo;
constexpr int32_t Softer = CRelativeDynamicChunkData::Diminuendo;
// The number must stay below 128 to leave this bit free; that of a slur ends at 50.
constexpr int32_t NoEffectBit = 0x80;

// A start text of 0 goes with a Single row, for which the dialog hides that label.
constexpr Row::Texts DynamicTexts = {61459, 61460, 0, 61461};
constexpr Row::Texts CrescendoTexts = {61453, 61451, 61448, 61449};
constexpr Row::Texts DecrescendoTexts = {61454, 61452, 61448, 61449};
constexpr Row::Texts HairpinTexts = {61450, 61447, 61448, 61449};
constexpr Row::Texts AccelerandoTexts = {61463, 61462, 61466, 61465};
constexpr Row::Texts DecelerandoTexts = {61464, 61462, 61466, 61465};
constexpr Row::Texts RitenutoTexts = {63009, 61462, 61466, 61465};
constexpr Row::Texts SlurTexts = {61480, 61481, 0, 61479};
constexpr Row::Texts TempoTexts = {61456, 61458, 0, 61455};

// Crescendo words and hairpins name the same settings, as do the softer ones, so defaults stored
// for a word also hold for a hairpin.
constexpr int Hairpin = Row::InPercent | Row::InPreferences;
constexpr int DynamicWord = Hairpin | Row::HasName;
constexpr int TempoLine = Row::InPercent | Row::HasName;

// clang-format off
const Row PlayedSymbols[] = {
    {tags::Dynamic,     AnyKind, DynamicTexts,     Row::Single,  10, 127, {}, {0, 85}, Row::HasName | Row::InPreferences},
    {tags::Crescendo,   Louder,  CrescendoTexts,   Row::Rising,  10, 200, {CrescendoStart, 100},   {CrescendoEnd, 130},  DynamicWord},
    {tags::Crescendo,   Softer,  DecrescendoTexts, Row::Falling, 10, 200, {DecrescendoStart, 100}, {DecrescendoEnd, 70}, DynamicWord},
    {tags::Hairpin,     Louder,  HairpinTexts,     Row::Rising,  10, 200, {CrescendoStart, 100},   {CrescendoEnd, 130},  Hairpin},
    {tags::Hairpin,     Softer,  HairpinTexts,     Row::Falling, 10, 200, {DecrescendoStart, 100}, {DecrescendoEnd, 70}, Hairpin},
    {tags::Accelerando, CAccelerandoChunkData::Accelerando, AccelerandoTexts, Row::Rising, 100, 400,
     {AccelerandoStart, 100}, {AccelerandoEnd, 150}, TempoLine},
    {tags::Accelerando, CAccelerandoChunkData::Decelerando, DecelerandoTexts, Row::Falling, 15, 100,
     {DecelerandoStart, 100}, {DecelerandoEnd, 35},  TempoLine},
    {tags::Accelerando, CAccelerandoChunkData::Ritenuto,    RitenutoTexts,    Row::Falling, 15, 100,
     {RitenutoStart, 100},    {RitenutoEnd, 50},     TempoLine},
    {tags::Slur,        AnyKind, SlurTexts,  Row::Single, 10, 50,  {}, {SlurExtension, 25}, Row::InPercent, Row::NoEffect},
    {tags::TempoSymbol, AnyKind, TempoTexts, Row::Single, 20, 400, {}, {0, 120},            Row::HasName | Row::AnyTempo, Row::TempoOfScore},
};
// clang-format on

/// Each dynamic mark and each tempo word has a setting of its own.
std::optional<Row::Value> ValueOfKind(RecordTag tag, int32_t kind)
{
    if (tag == tags::Dynamic && kind >= 0 && kind < DynamicKindCount)
        return Row::Value{FirstDynamicVelocity + kind, DynamicMarkVelocity(kind)};
    if (tag != tags::TempoSymbol)
        return std::nullopt;
    if (kind == CTempoSymbolChunk::ATempo)
        return Row::Value{ATempoBeats, 0};
    // A kind below Lento turns into a huge size_t, so one comparison guards both ends of the
    // array.
    if (const auto word = size_t(kind - CTempoSymbolChunk::Lento); word < std::size(TempoWordBeats))
        return Row::Value{uint32_t(FirstTempoWord + word), TempoWordBeats[word]};
    return std::nullopt;
}

} // namespace

std::optional<PlayedSymbol> PlayedSymbol::Find(RecordTag tag, int32_t kind, int32_t scoreTempo)
{
    const auto row = std::find_if(std::begin(PlayedSymbols), std::end(PlayedSymbols), [&](const Row& known) {
        return known.tag == tag && (known.kind == AnyKind || known.kind == kind);
    });
    if (row == std::end(PlayedSymbols))
        return std::nullopt;
    PlayedSymbol symbol = *row;
    symbol.kind = kind;
    // A kind that has no setting of its own keeps the row's value: an unknown dynamic begins with
    // 85 and stores nothing, since its setting is 0.
    symbol.end = ValueOfKind(tag, kind).value_or(symbol.end);
    symbol.scoreTempo = scoreTempo;
    return symbol;
}

PlayedValues PlayedSymbol::Unpack(int32_t storedStart, int32_t storedEnd) const
{
    // A slur stored as 153 is 128 + 25, which gives an end of 25 with none set.
    if (none == NoEffect)
        return {storedStart, storedEnd & ~NoEffectBit, (storedEnd & NoEffectBit) != 0};
    // The score's tempo is filled in so that there is a number to show. ATempo, whose factory
    // value is 0, begins this way.
    if (none == TempoOfScore && storedEnd == 0)
        return {storedStart, scoreTempo, true};
    return {storedStart, storedEnd, false};
}

int32_t PlayedSymbol::PackEnd(const PlayedValues& values) const
{
    if (!values.none)
        return values.end;
    // A slur keeps its number beside the bit, whereas a tempo word gives it up for 0.
    return none == NoEffect ? values.end | NoEffectBit : 0;
}

PlayedValues PlayedSymbol::GetDefaults() const
{
    const auto read = [this](const Value& value) {
        if (value.setting == 0)
            return value.factory;
        return Has(InPreferences) ? ProgramSettings().GetPageInt(value.setting)
                                  : ProgramSettings().GetInt(value.setting);
    };
    return Unpack(read(start), read(end));
}

void PlayedSymbol::SetDefaults(const PlayedValues& values) const
{
    const auto write = [this](uint32_t setting, int32_t number) {
        if (setting != 0 && Has(InPreferences))
            ProgramSettings().SetPageInt(setting, number);
        else if (setting != 0)
            ProgramSettings().SetInt(setting, number);
    };
    write(start.setting, values.start);
    write(end.setting, PackEnd(values));
}

} // namespace vx
