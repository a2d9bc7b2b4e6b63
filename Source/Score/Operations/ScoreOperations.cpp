/*
 * Reads and writes settings of the whole score, most of them page integers that the document
 * keeps. Get returns a value in the form that Set takes, so what was read before a change can be
 * handed back to undo it. Two setters also bring dependent things up to date: a new instrument
 * table is reported for the staves it affects, and a new first bar number renumbers the bars of
 * the parts.
 */
#include "Score/Operations/ScoreOperations.h"

#include "Score/DocumentSettings.h"
#include "Score/Part.h"
#include "Score/ScoreDocument.h"
#include "Score/ScoreMidiLink.h"
#include "Score/SystemManager.h"

#include <utility>

namespace vx {

void ScoreInstrumentsSetting::Set(CScore& score, const InstrumentTable& table) const
{
    // The old table is kept for the comparison below. A staff whose entry is equal in both tables
    // is not reported, so a change to one instrument leaves the others alone.
    const InstrumentTable before = std::exchange(score.instrumentTable, table);
    for (const auto& part : score.GetParts()) {
        for (const auto& staff : part->GetSystemManager().GetStaves()) {
            if (!(before.GetEntry(staff->GetInstrumentIndex()) == staff->GetInstrumentEntry()))
                IScoreMidiLink::Tell(&IScoreMidiLink::StaffChanged, *staff);
        }
    }
}

int32_t ScoreChordAppearanceSetting::Get(const CScore& score) const
{
    return score.GetDocument().GetPageInt(setting::ChordAppearance);
}

void ScoreChordAppearanceSetting::Set(CScore& score, int32_t choice) const
{
    score.GetDocument().SetPageInt(setting::ChordAppearance, choice);
}

int32_t ScoreLyricsSetting::Get(const CScore& score) const { return score.GetDocument().GetPageInt(setting::Lyrics); }

void ScoreLyricsSetting::Set(CScore& score, int32_t choice) const
{
    score.GetDocument().SetPageInt(setting::Lyrics, choice);
}

int32_t ScorePartNamesSetting::Get(const CScore& score) const
{
    return score.GetDocument().GetPageInt(setting::PartNames);
}

void ScorePartNamesSetting::Set(CScore& score, int32_t choice) const
{
    score.GetDocument().SetPageInt(setting::PartNames, choice);
}

ScoreChordSizesSetting::Value ScoreChordSizesSetting::Get(const CScore& score) const
{
    const CScoreDocument& document = score.GetDocument();
    return {document.GetPageInt(setting::ChordScale), document.GetPageInt(setting::ChordNameSize)};
}

void ScoreChordSizesSetting::Set(CScore& score, const Value& percents) const
{
    score.GetDocument().SetPageInt(setting::ChordScale, percents.first);
    score.GetDocument().SetPageInt(setting::ChordNameSize, percents.second);
}

int32_t ScoreFirstBarNumberSetting::Get(const CScore& score) const
{
    return score.GetDocument().GetPageInt(setting::FirstBarNumber);
}

void ScoreFirstBarNumberSetting::Set(CScore& score, int32_t number) const
{
    // The number must be stored before the bars are renumbered.
    score.GetDocument().SetPageInt(setting::FirstBarNumber, number);
    for (const auto& part : score.GetParts())
        part->GetSystemManager().RenumberBars();
}

ScoreDrumTrackSetting::Value ScoreDrumTrackSetting::Get(const CScore& score) const
{
    // The part is kept by id, with 0 for none, so the value holds no pointer to a part that may be
    // deleted and restored.
    return {score.GetDrumTrackPlan(), score.GetDrumPart() == nullptr ? 0 : score.GetDrumPart()->GetId()};
}

void ScoreDrumTrackSetting::Set(CScore& score, const Value& drumTrack) const
{
    score.SetDrumTrack(drumTrack.first, score.FindPartById(drumTrack.second));
}

} // namespace vx
