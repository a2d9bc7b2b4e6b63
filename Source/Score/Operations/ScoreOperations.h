#pragma once

#include "Score/Operations/ValueOperation.h"
#include "Score/Score.h"

#include <utility>

namespace vx {

// Changes of what the whole score has.

struct ScoreTempoSetting : ScoreSetting<CScore, DefaultTempo>
{
    DefaultTempo Get(const CScore& score) const { return score.GetDefaultTempo(); }
    void Set(CScore& score, const DefaultTempo& tempo) const { score.SetDefaultTempo(tempo); }
};
using COpScoreDefaultTempo = ValueOperation<ScoreTempoSetting>;

struct ScoreParamSetting : ScoreSetting<CScore, int32_t, CScore::Param>
{
    int32_t Get(const CScore& score) const { return score.GetParam(which); }
    void Set(CScore& score, int32_t value) const { score.SetParam(which, value); }
};
using COpScoreParam = ValueOperation<ScoreParamSetting>;

struct ScoreStylesSetting : ScoreSetting<CScore, CETextStyleMgr>
{
    CETextStyleMgr Get(const CScore& score) const { return score.textStyles; }
    void Set(CScore& score, const CETextStyleMgr& styles) const { score.textStyles = styles; }
};
using COpScoreTextStylesChange = ValueOperation<ScoreStylesSetting>;

struct ScoreInstrumentsSetting : ScoreSetting<CScore, InstrumentTable>
{
    InstrumentTable Get(const CScore& score) const { return score.instrumentTable; }
    void Set(CScore& score, const InstrumentTable& table) const;
};
using COpScoreVoicesChange = ValueOperation<ScoreInstrumentsSetting>;

struct ScoreHeaderSetting : ScoreSetting<CScore, std::pair<CString, CString>>
{
    Value Get(const CScore& score) const { return {score.title, score.composer}; }
    void Set(CScore& score, const Value& header) const { std::tie(score.title, score.composer) = header; }
};
using COpScoreTitleComposer = ValueOperation<ScoreHeaderSetting>;

/// The value is a setting::ChordAppearanceChoice, which the document keeps.
struct ScoreChordAppearanceSetting : ScoreSetting<CScore, int32_t>
{
    int32_t Get(const CScore& score) const;
    void Set(CScore& score, int32_t choice) const;
};
using COpScoreChordAppearance = ValueOperation<ScoreChordAppearanceSetting>;

/// The value is setting::Lyrics, which the document keeps.
struct ScoreLyricsSetting : ScoreSetting<CScore, int32_t>
{
    int32_t Get(const CScore& score) const;
    void Set(CScore& score, int32_t choice) const;
};
using COpScoreLyrics = ValueOperation<ScoreLyricsSetting>;

/// The value is a setting::PartNamesChoice, which the document keeps.
struct ScorePartNamesSetting : ScoreSetting<CScore, int32_t>
{
    int32_t Get(const CScore& score) const;
    void Set(CScore& score, int32_t choice) const;
};
using COpScorePartNames = ValueOperation<ScorePartNamesSetting>;

/// The value is setting::ChordScale and setting::ChordNameSize, which the document keeps.
struct ScoreChordSizesSetting : ScoreSetting<CScore, std::pair<int32_t, int32_t>>
{
    Value Get(const CScore& score) const;
    void Set(CScore& score, const Value& percents) const;
};
using COpScoreChordSizes = ValueOperation<ScoreChordSizesSetting>;

/// The value is setting::FirstBarNumber, which the document keeps.
struct ScoreFirstBarNumberSetting : ScoreSetting<CScore, int32_t>
{
    int32_t Get(const CScore& score) const;
    void Set(CScore& score, int32_t number) const;
};
using COpScoreFirstBarNumber = ValueOperation<ScoreFirstBarNumberSetting>;

/// The value is the automatic drum track and the id of the part that carries it, or 0.
struct ScoreDrumTrackSetting : ScoreSetting<CScore, std::pair<DrumTrackPlan, int32_t>>
{
    Value Get(const CScore& score) const;
    void Set(CScore& score, const Value& drumTrack) const;
};
using COpScoreDrumTrack = ValueOperation<ScoreDrumTrackSetting>;

} // namespace vx
