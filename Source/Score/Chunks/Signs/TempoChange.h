#pragma once

#include <cstdint>

namespace vx {

class CEditTransaction;
class CMeasure;
class CMeasureChunk;
class CScore;
class CSystem;
class CTempoSymbolChunk;

/// As many as score files can hold.
constexpr int32_t MostBeatsPerMinute = UINT16_MAX;

/// An element of a measure that sets the tempo from its place on: a metronome mark, a tempo word or a rubato mark.
/// Tempos are in quarter notes a minute, whatever beat the element shows.
class ITempoChange
{
public:
    virtual int32_t GetTempo() const = 0;
    virtual void SetTempoWithUndo(CEditTransaction& transaction, int32_t quarters) = 0;

protected:
    ~ITempoChange() = default;
};

/// Several changes may stand at the same moment, and one of them counts: a number more than a word, then the upper
/// player's, then the last one of a measure. A rubato bends what the others say.
bool CountsMore(const CMeasureChunk& change, const CMeasureChunk& other);
/// Whether another change at its moment counts more.
bool IsOverruledTempo(const CMeasureChunk& change);

/// Returns the tempo in which the music of a bar begins, without what a rubato makes of it.
int32_t FindTempoAtStart(const CSystem& bar);

/// Returns the tempo that was last stated before an element, on any staff; if asked, also by an "a tempo".
int32_t FindTempoBefore(const CMeasureChunk& element, bool orATempo);

/// Returns the word that a metronome mark at a position of the measure follows, as in "Allegro (quarter = 138)", or
/// null. Such a mark belongs to the note of the word, and at the position of the word it is drawn behind it, too.
CTempoSymbolChunk* FindWordBefore(const CMeasure& measure, int32_t position);
/// In older files the marks stand where they are drawn, and so would begin a few notes late.
void BringTempoMarksToTheirWords(CScore& score);

/// Converts a tempo that counts a written value (see DurationLength) into one that counts quarter notes, and back.
int32_t UnitBpmToQuarter(int32_t beats, int32_t beatUnit, int32_t dots);
int32_t QuarterBpmToUnit(int32_t quarters, int32_t beatUnit, int32_t dots);

} // namespace vx
