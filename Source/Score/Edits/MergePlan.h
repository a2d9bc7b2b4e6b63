#pragma once

#include "Score/Chunks/PasteAssociations.h"
#include "Score/TimedVoice.h"

#include <memory>
#include <utility>
#include <vector>

namespace vx {

class CEditTransaction;
class CMeasure;
class PasteContext;
struct CopiedEvent;

/// As TimeVoices, but counted in the measure that was copied, which may have had more.
std::vector<TimedVoice> TimeCopied(const CMeasure& measure, const PasteContext& context);

/// Whether a copied chord that lasts beyond its new bar goes on behind the barline.
bool CanBeHeldOver(const CDurationChunk& chunk);

/// Plans how the music of a copied staff joins music that stays. Each event goes to its time, however far apart the
/// events stand on either side: into the one that has that time, or between its neighbours. A copied voice fills the
/// rests of the voice that is there, if it has no others, or else becomes a further one. Rests make way for notes, and
/// what they leave open is filled with new ones.
///
///     MergePlan plan(context);
///     plan.Add(copied, target);
///     plan.Settle();                  // before the first edit, because it reads times
///     plan.MakeRoom(transaction);
///     ...                             // the measures are pasted, with the same context
///     plan.FillGaps(transaction);
class MergePlan
{
public:
    explicit MergePlan(PasteContext& context);
    ~MergePlan();

    /// A measure of the copy goes into this one, bar by bar.
    void Add(const CMeasure& source, CMeasure& target);
    /// Its start goes to this time, which may lie before the measure or behind it. The music runs on over the barlines.
    void AddAt(const CMeasure& source, MeasureTime start);
    bool IsEmpty() const { return targets.empty(); }

    /// When it replaces, what begins between the start and the end of the new music gives way: see GetStretch.
    void Settle(bool replaces = false);
    /// Where the new music will stand, with all that gives way to it.
    std::pair<MeasurePosition, MeasurePosition> GetStretch() const;
    void MakeRoom(CEditTransaction& transaction) const;
    void FillGaps(CEditTransaction& transaction) const;

private:
    class Target;
    Target& GetTarget(CMeasure& measure, bool isWhole);
    void AddEvent(const CopiedEvent& event, MeasureTime place);

    PasteContext& context;
    std::vector<std::unique_ptr<Target>> targets;
};

} // namespace vx
