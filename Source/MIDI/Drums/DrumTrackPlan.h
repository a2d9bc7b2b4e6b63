#pragma once

#include "MIDI/Drums/DrumData.h"

namespace vx {

class CEnfInStream;
class CEnfOutStream;

/// What a score's automatic drum track plays. A value.
///
/// Once something was read or changed, the entries cover all measures, one after the other; where no pattern plays,
/// there is an entry of silence.
class DrumTrackPlan
{
public:
    const std::vector<CDrumData>& GetEntries() const { return entries; }
    const CDrumData* FindEntryForBar(int32_t bar) const;

    /// The pattern plays from the measure on until the next pattern begins; silence, until anything begins.
    void AddPattern(const CString& name, int32_t firstMeasure);
    /// Takes over what plays in a piece that begins at a measure here and has so many, or ToTheEnd.
    void AddPiece(const DrumTrackPlan& piece, int32_t firstMeasure, int32_t measureCount);
    void Clear();
    void LoadPatterns(); ///< reads their files anew
    bool HasEvents() const;

    /// The patterns stay at their music when measures come or go. New ones belong to the pattern before them.
    void MeasuresInserted(int32_t first, int32_t count);
    void MeasuresDeleted(int32_t first, int32_t count);

    // Edits of an entry, by its index. Each returns a measure in which its pattern, or its silence, is afterwards.
    int32_t Swap(size_t index, size_t neighbour); ///< each takes the other's measures
    int32_t Silence(size_t index);                ///< the last silence gives way to the pattern before it
    int32_t MoveBegin(size_t index, int32_t measure);
    int32_t MoveEnd(size_t index, int32_t measure);
    // How far its ends may move, so that the patterns beside it keep a measure
    int32_t LowerBeginLimit(size_t index) const;
    int32_t UpperBeginLimit(size_t index) const;

    void ReadFromEnf(CEnfInStream& stream);
    void WriteToEnf(CEnfOutStream& stream) const; ///< only the patterns; silence is what is left

private:
    void Normalize(bool patternsCoverSilence);
    void FillGaps();

    std::vector<CDrumData> entries;
};

} // namespace vx
