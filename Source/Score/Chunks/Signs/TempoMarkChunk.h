#pragma once

#include "Score/Chunks/MeasureSimplePosChunk.h"
#include "Score/ScoreUnits.h"

namespace vx {

/// A metronome mark: so many beats a minute.
class CTempoMarkChunk : public CMeasureSimplePosChunk
{
public:
    explicit CTempoMarkChunk(int32_t id) : CMeasureSimplePosChunk(id, tags::TempoMark, HeightAt(12)) {}

    int32_t GetBeatUnit() const { return beatUnit; } ///< a duration code, see DurationLength
    int32_t GetBeatDots() const { return beatDots; }
    int32_t GetBeatsPerMinute() const { return beatsPerMinute; }
    bool IsShown() const { return shown; } ///< or there only for playback
    void SetTempoData(int32_t unit, int32_t dots, int32_t beats, bool isShown);

    uint32_t GetCommandId() const override;
    void ReadBody(CEnfInStream& stream) override;

protected:
    void WriteBody(CEnfOutStream& stream, bool markedOnly) const override;

private:
    int32_t beatUnit = duration::Quarter;
    int32_t beatDots = 0;
    int32_t beatsPerMinute = 120;
    bool shown = true;
};

} // namespace vx
