/*
 * Says how the values of texts, tempo marks, tempo words and rubato marks are read and written, so
 * that ValueOperation can make an operation of each. A setting holds no copy of the value: Get
 * takes it from the chunk and Set puts one of the same type back.
 */
#pragma once

#include "Score/Chunks/Signs/TempoMarkChunk.h"
#include "Score/Chunks/Signs/TempoRubatoChunk.h"
#include "Score/Chunks/Signs/TempoSymbolChunk.h"
#include "Score/Chunks/Signs/TextChunk.h"
#include "Score/Operations/ValueOperation.h"

namespace vx {

struct TextDataSetting : ScoreSetting<CTextChunk, TextData>
{
    TextData Get(const CTextChunk& chunk) const { return chunk.GetTextData(); }
    void Set(CTextChunk& chunk, const TextData& text) const { chunk.SetTextData(text); }
};
using COpTextChangeData = ValueOperation<TextDataSetting>;

// These values form one setting because SetTempoData takes them in a single call, so one operation
// changes them together.
struct TempoMarkData
{
    int32_t beatUnit;
    int32_t beatDots;
    int32_t beatsPerMinute;
    bool shown;
};

struct TempoMarkSetting : ScoreSetting<CTempoMarkChunk, TempoMarkData>
{
    TempoMarkData Get(const CTempoMarkChunk& mark) const
    {
        // Filled by position, so this order must match the members of TempoMarkData. The first
        // three are all int32_t, and swapping two of them would still compile.
        return {mark.GetBeatUnit(), mark.GetBeatDots(), mark.GetBeatsPerMinute(), mark.IsShown()};
    }
    void Set(CTempoMarkChunk& mark, const TempoMarkData& data) const
    {
        mark.SetTempoData(data.beatUnit, data.beatDots, data.beatsPerMinute, data.shown);
    }
};
using COpTempoMarkData = ValueOperation<TempoMarkSetting>;

struct TempoWordSetting : ScoreSetting<CTempoSymbolChunk, int32_t>
{
    int32_t Get(const CTempoSymbolChunk& word) const { return word.GetTempoValue(); }
    void Set(CTempoSymbolChunk& word, int32_t quarters) const { word.SetTempoValue(quarters); }
};
using COpChangeTempo = ValueOperation<TempoWordSetting>;

struct RubatoSetting : ScoreSetting<CTempoRubatoChunk, int32_t>
{
    int32_t Get(const CTempoRubatoChunk& mark) const { return mark.GetRubato(); }
    void Set(CTempoRubatoChunk& mark, int32_t permill) const { mark.SetRubato(permill); }
};
using COpTempoRubatoData = ValueOperation<RubatoSetting>;

} // namespace vx
