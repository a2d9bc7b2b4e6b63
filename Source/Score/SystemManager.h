#pragma once

#include "Score/Chunks/Signs/BarlineChunk.h"
#include "Score/ScoreObject.h"
#include "Score/ScoreUpdates.h"
#include "Score/Staff.h"

#include <memory>
#include <vector>

namespace vx {

class CEditTransaction;
class CEnfOutStream;
class CLongChunkData;
class CMeasureChunk;
class CPart;
class CSystem;
struct NewPartIds;

/// The bars and the staves of a part. The part owns it; it owns them.
///
/// After every operation here, and after loading:
/// - each bar has one measure for each staff, in the order of the staves, and each staff the same measures in the order
///   of the bars; the bar owns them;
/// - the end barline of a bar is the start barline of the next one;
/// - each bar and each staff knows its index.
///
/// When it is deleted, the staves go first and the bars after them.
class CSystemManager
{
public:
    explicit CSystemManager(CPart& part);
    ~CSystemManager();
    CSystemManager(const CSystemManager&) = delete;
    CSystemManager& operator=(const CSystemManager&) = delete;

    CPart& GetPart() const { return part; }
    int32_t NextObjectId();

    // Bars and staves. Outside the range these return null.
    const std::vector<std::unique_ptr<CSystem>>& GetSystems() const { return bars; }
    const std::vector<std::unique_ptr<CStaff>>& GetStaves() const { return staves; }
    int GetSystemCount() const { return static_cast<int>(bars.size()); }
    int GetStaffCount() const { return static_cast<int>(staves.size()); }
    CSystem* GetSystem(int index) const;
    CStaff* GetStaff(int index) const;
    CSystem* GetFirstSystem() const { return GetSystem(0); }
    CSystem* GetLastSystem() const { return GetSystem(GetSystemCount() - 1); }
    CSystem* FindBarByNumber(int32_t number) const; ///< A multi-rest is found by the number of any of its bars.

    // These count only the staves that are no ossias.
    int GetNormalStaffCount() const;
    CStaff* GetNormalStaff(int number) const;
    int IndexOfNormalStaff(const CStaff& staff) const; ///< Returns -1 for an ossia.

    // Building, without undo

    // Both make one staff and one bar.
    void InitDefault();
    void InitWithIds(const NewPartIds& ids);
    /// The new staff has no measures yet: see CSystem::CreateMissingMeasures. An index beyond the end appends it.
    CStaff& CreateStaff(int32_t id, CStaff::Kind kind, int index);
    /// Only for a part that has a bar already. Its measures come later: see CSystem::CreateMissingMeasures. With
    /// barlineBefore the new barline begins the bar and the one that stood there ends it; otherwise it is the reverse.
    CSystem& CreateBarWithoutMeasures(int32_t id, int32_t barlineId, int index, bool barlineBefore);
    /// Inserts a bar with a measure for each staff. It may be the first bar of the part.
    CSystem& CreateBar(int index, int32_t width, CBarlineChunk::Kind barlineKind);

    void RemoveStaff(CStaff& staff);
    /// One of the bar's two barlines goes with it; the other one joins its neighbours.
    void RemoveBar(CSystem& bar, bool dropStartBarline);
    void SwapMeasures(CStaff& staffA, int barA, CStaff& staffB, int barB);

    // An undo brings back a staff or a bar, with its measures, from the kept records. These return false when the
    // records lack it.
    bool RestoreStaff(LoadedObjects& loaded, int32_t id, int index, const std::vector<int32_t>& measureIds);
    bool RestoreBar(LoadedObjects& loaded, int32_t id, int32_t barlineId, int index, bool barlineBefore);

    /// Moves all bars of another part to the end of this one. Staves that only one of them has are made in the other.
    void AppendBars(CSystemManager& other, bool matchStavesFromBottom);

    // Edits
    CStaff* InsertStaffWithUndo(CEditTransaction& transaction, CStaff::Kind kind, int index);
    CSystem* InsertSystemWithUndo(CEditTransaction& transaction, int index, bool barlineBefore);
    /// After bars have been added behind the end: the final barline that stood there ends them, unless they have one.
    void MoveFinalBarlineToEnd(CEditTransaction& transaction, CBarlineChunk& formerEnd);
    /// Gives the elements of a kind, all or the selected ones, the height of the lowest of them. Returns false when
    /// there is none.
    bool AlignChunks(CEditTransaction& transaction, RecordTag wanted, bool selectedOnly);
    /// Gives all elements of a kind the height of the lowest selected one.
    bool AlignChunksToSelection(CEditTransaction& transaction, RecordTag wanted);

    // What follows from the bars
    bool BeginsWithUpbeat() const;
    void RenumberBars(int first = 0); ///< Sets the numbers that the user sees, from this bar on.
    /// For an edit that has given the part another first bar: an upbeat was number 0, but a whole bar is number 1.
    void CountFirstBarUnlessUpbeat(CEditTransaction& transaction, bool hadUpbeat);
    void PropagateTimeSignatures(); ///< Bars without a time signature get that of the bar before.

    // The part passes these on from CScoreObject.
    void SetMarked(bool on);
    bool UpdateMarked();
    void ResolveLinks(LoadedObjects& loaded, const std::vector<int32_t>& staffIds, const std::vector<int32_t>& barIds);
    void CollectInto(ScoreObjectList& list);
    void WriteStaffIds(CEnfOutStream& stream) const;
    void WriteBarIds(CEnfOutStream& stream) const;
    void WriteStaves(CEnfOutStream& stream, bool markedOnly) const;
    void WriteBars(CEnfOutStream& stream, bool markedOnly) const;

    /// Pauses the updates of the part's score: see ScoreUpdates::Pause.
    class UpdatePause : public ScoreUpdates::Pause
    {
    public:
        explicit UpdatePause(CSystemManager& manager);
    };
    /// Lays out the spanners of those bars in a range that their lines have given another size.
    void LayoutSpanners(int first, int end);
    /// Times all bars anew, as after the document was set to play as written.
    void UpdateTiming();

private:
    CStaff& AddStaff(std::unique_ptr<CStaff> staff, int index);
    CSystem& AddBar(std::unique_ptr<CSystem> bar, int index); ///< The bar has no barlines yet.
    void JoinNewBar(CSystem& bar, std::shared_ptr<CBarlineChunk> barline, bool barlineBefore);
    void FinishNewBar(CSystem& bar);
    void PlaceBars(int first = 0); ///< Tells the bars their indices.
    void PlaceStaves();
    std::vector<CMeasureChunk*> CollectChunks(RecordTag wanted, bool selectedOnly) const;
    void JoinBarlines(LoadedObjects& loaded);
    void MatchStaves(CSystemManager& other, bool fromBottom);

    CPart& part;
    std::vector<std::unique_ptr<CSystem>> bars;
    std::vector<std::unique_ptr<CStaff>> staves;
};

} // namespace vx
