#pragma once

#include "Score/Finishing/FinishingSteps.h"
#include "Score/Finishing/RhythmSearch.h"

#include <memory>

namespace vx {

class CMeasure;

struct TimedPlace
{
    int32_t position;
    int32_t time;
    bool isOfRest = false; ///< Old print has its rests anywhere, so that they only tell about each other.
};

/// Whether the notes last as long as so many of one plain value.
bool HoldsSoMany(const std::vector<CDurationChunk*>& notes, int number);

/// What tells that notes are a tuplet.
struct TupletClues
{
    std::vector<DoubtfulNumber> numbers;
    bool tripletsAreUsual = false; ///< Where most beams are triplets, they need no number.
};

/// Finds the rhythm of a measure that was misread, and puts it in.
class MeasureRepair
{
public:
    /// The times are those of the other staves.
    MeasureRepair(CEditTransaction& transaction, CMeasure& measure, int32_t length,
                  const std::vector<TimedPlace>& others, const TupletClues& clues);
    MeasureRepair(MeasureRepair&&) noexcept;
    ~MeasureRepair();

    /// Finds what its symbols may be. False where that makes no sense.
    bool Read();
    HandToRead AsHand() const; ///< what has been read

    std::optional<Rhythm> Find(); ///< reads, too; nothing where no rhythm makes sense
    /// Whether it is no more than a guess, so that the user should look at the measure.
    bool IsDoubtful(const Rhythm& rhythm) const;
    bool MayLackNote(const Rhythm& rhythm) const; ///< as a voice enters without a rest
    void Apply(const Rhythm& rhythm);

private:
    class Search;
    std::unique_ptr<Search> search;
};

} // namespace vx
