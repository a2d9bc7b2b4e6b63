#pragma once

#include "Score/ScoreObject.h"

#include <array>
#include <memory>
#include <optional>
#include <vector>

namespace vx {

class CBarlineChunk;
class CEditTransaction;
class CEnfOutStream;
class CMeasure;
class CPart;
class CScore;
class CStaff;
class CSystemManager;
class CTimeSignatureChunk;

/// One bar of a part, across all its staves. (Lines of music are made of bars when pages are laid out.)
///
/// The part's system manager owns the bar; the bar owns its measures, one for each staff. It shares its barlines with
/// its neighbours and its time signature with all bars that this governs. It has its manager, measures and
/// barlines as soon as it is in a part.
class CSystem : public CScoreObject
{
public:
    explicit CSystem(int32_t id);
    ~CSystem() override;

    // Where it stands: System.cpp

    CSystemManager& GetManager() const { return *manager; }
    CPart& GetPart() const;
    CScore& GetScore() const;
    int GetIndex() const { return index; } ///< The manager keeps this up to date.
    void SetPlace(CSystemManager& newManager, int newIndex);
    CSystem* GetNextSystem() const;
    CSystem* GetPrevSystem() const;
    bool IsFirstInPart() const { return index == 0; }
    int32_t GetBarNumber() const; ///< Returns the number that the user sees.

    // Its measures: System.cpp. They have the index of their staff. Outside the range these return null.

    const std::vector<std::unique_ptr<CMeasure>>& GetMeasures() const { return measures; }
    CMeasure* GetMeasure(int staffIndex) const;
    CMeasure* FindMeasureById(int32_t measureId) const;
    CMeasure* GetNthNormalMeasure(int number) const; ///< Does not count ossias.
    CMeasure* GetFirstVisibleMeasure() const;
    CMeasure* GetLastVisibleMeasure() const;
    /// Also enters the measure into its staff.
    CMeasure& SetMeasure(int staffIndex, std::unique_ptr<CMeasure> measure);
    std::unique_ptr<CMeasure> DetachMeasure(int staffIndex); ///< Leaves null at that index.
    void CreateMissingMeasures();                            ///< The new measures are hidden.
    // The manager calls these when staves come and go.
    void InsertMeasureSlot(int staffIndex);
    void RemoveMeasureSlot(int staffIndex);

    // What it holds: System.cpp

    bool IsEmpty() const;
    bool HasMusic() const; ///< Signatures do not count; the signs that stand for whole bars do.
    bool AllMeasuresHidden() const;
    bool AnyMeasureRepeatsLast() const;
    int CountSelectedVerticalEvents() const;

    // Barlines and metre: System.cpp. Setting a barline also tells it, and the one that was there before.

    const std::shared_ptr<CBarlineChunk>& GetStartBarline() const { return startBarline; }
    const std::shared_ptr<CBarlineChunk>& GetEndBarline() const { return endBarline; }
    void SetStartBarline(std::shared_ptr<CBarlineChunk> barline);
    void SetEndBarline(std::shared_ptr<CBarlineChunk> barline);
    bool HasForcedBreak() const; ///< Returns whether the bar always begins a page.
    bool HasNoBreak() const;     ///< Returns whether the bar never begins a line.

    // The time signature in force may be null. Attaching one also enters the bar into its list.
    const std::shared_ptr<CTimeSignatureChunk>& GetTimeSignature() const { return timeSignature; }
    void AttachTimeSignature(std::shared_ptr<CTimeSignatureChunk> signature);
    bool BeginsTimeSignature() const; ///< Returns whether the time signature is written in this bar.

    // Numbered settings: System.cpp. A line takes its own from its first bar.

    enum Param
    {
        LineSpacing, ///< This and the next four are in 1/360 mm.
        LeftIndent,
        RightIndent,
        LabelPosition, ///< The distance of the staff names from the left margin of the page.
        TopOffset,
        FollowMetre, ///< With 1 the bar plays as long as its time signature says, with 0 as long as its notes.
        ParamCount
    };
    static constexpr int32_t DefaultWidth = 10668;

    int32_t GetParam(Param param) const;
    void SetParam(Param param, int32_t value);
    bool FollowsMetre() const; ///< Returns false in a document that is played as written.
    /// With 2 or more, the bar stands for so many empty bars.
    int32_t GetMultiRestCount() const { return multiRestCount; }
    void SetMultiRestCount(int32_t count);

    // Its width and its place in its line, in layout units: System.cpp

    int32_t GetNominalWidth() const { return nominalWidth; }
    int32_t GetWidth() const { return width; } ///< Returns the width after its line was justified.
    void SetWidth(int32_t newWidth);           ///< Sets the nominal and the justified width, to at least 1.
    void ScaleWidth(double factor) { width = static_cast<int32_t>(nominalWidth * factor); }
    // The room that signatures take at its two ends, which its line works out
    int32_t GetContentLeft() const { return contentLeft; }
    int32_t GetContentRight() const { return contentRight; }
    void SetContentEnds(int32_t left, int32_t right);
    // Its place in its line, which tells it that after the bar before it has been told
    bool OpensLine() const { return opensLine; }
    /// Whether the bracket of an ending runs over it. One that is never closed stands only over its first bar.
    bool IsUnderEnding() const { return isUnderEnding; }
    void SetPlaceInLine(bool isFirst);
    // Its spanners are laid out for the size that it has then: see CSystemManager::LayoutSpanners.
    bool HasOutdatedSpanners() const { return sizeOfSpanners != GetSize(); }
    void SpannersAreLaidOut() { sizeOfSpanners = GetSize(); }
    void OneSpannerIsLaidOut(); ///< The others may have been laid out for another size.
    void SpannersAreOutdated() { sizeOfSpanners.reset(); }
    /// What its signatures leave to its notes, but no more than before the bar was stretched.
    int32_t GetRoomForNotes() const { return roomForNotes; }
    int64_t GetChainedWidth() const; ///< Adds the widths of the following bars that must stay on its line.

    // Time: MeasureTiming.cpp

    void ContentsChanged(); ///< of all its measures, as after a change of its metre
    void UpdateTiming();    ///< of all its measures, also during a pause
    void CatchUpTiming();   ///< during a pause: of those measures that have changed since it began
    // These two leave it to the caller to number the later bars, and return whether that is needed.
    bool TimeChangedMeasures(); ///< The same as CatchUpTiming.
    bool CheckLengths();        ///< Finds its content length, and marks the measures that do not add up.
    int32_t GetContentLength() const { return contentLength; } ///< of its longest measure, in duration units
    bool AnyDurationError() const;

    // Edits: Edits/SystemEdits.cpp

    void ResizeWithUndo(CEditTransaction& transaction, int32_t newWidth);
    void SetParamWithUndo(CEditTransaction& transaction, Param param, int32_t value);
    /// Places its notes by their times and the room that they need: Layout/BarSpacer.cpp.
    void Respace(CEditTransaction& transaction);
    void SetMultiRestWithUndo(CEditTransaction& transaction, int32_t count);
    CTimeSignatureChunk* SetTimeSignatureWithUndo(CEditTransaction& transaction, int32_t numerator,
                                                  int32_t denominator);
    void CopyLayoutTo(CEditTransaction& transaction, CSystem& target, bool withVisibility, bool skipLines);
    /// Its clefs, keys and metre go on in the next bar, and the signs of both its barlines on the one that stays.
    /// Returns false for the only bar of a part, which stays too.
    bool DeleteWithUndo(CEditTransaction& transaction);
    /// The same for several bars, in their order. When these are all bars of the part, the last one stays.
    static void DeleteWithUndo(CEditTransaction& transaction, std::vector<CSystem*> bars);
    /// The same, but the signs of its start barline go with it.
    bool DeleteWithStartBarline(CEditTransaction& transaction);
    void ScaleWithUndo(CEditTransaction& transaction, int percent); ///< its width, its indents and its staves
    void ShowAllMeasuresWithUndo(CEditTransaction& transaction);    ///< but those of ossias
    void UpdateVoices(CEditTransaction& transaction);               ///< of each measure by itself (VoiceEdits.cpp)

    // Edits of its structure: Edits/BarStructureEdits.cpp

    /// Cuts it at x, from its left edge as it is drawn, and returns the new bar behind it. Null when x is not inside.
    CSystem* SplitWithUndo(CEditTransaction& transaction, int32_t x);
    /// Takes the elements of another bar, which the caller deletes; see Edits/MeasureStructureEdits.h.
    void JoinWithUndo(CEditTransaction& transaction, CSystem& other, bool keepPositions);
    /// Its own time signature, keys and first clefs go to the other bar, unless that has its own.
    void HandOverSignatures(CEditTransaction& transaction, CSystem& other);
    void UnifyKeySignatures(CEditTransaction& transaction); ///< All staves change the key as the top one does.
    /// Its metre and keys are not announced at the end of the line before it: that ends a movement.
    void StopAnnouncing(CEditTransaction& transaction);
    /// The order has a number for each staff that a bar shows, from the top: the staff that its music goes to. Ossias
    /// are not counted, and follow their staves. Bars that show another number of staves stay as they are.
    static void ReorderStavesWithUndo(CEditTransaction& transaction, const std::vector<CSystem*>& bars,
                                      const std::vector<int>& order);
    /// The staves that each source shows go below those that its target shows, and the sources are deleted. False, and
    /// nothing changes, when that would take more staves than the part can get.
    static bool MergeIntoWithUndo(CEditTransaction& transaction, const std::vector<CSystem*>& sources,
                                  const std::vector<CSystem*>& targets);

    // Marked for a copy, and stored: System.cpp

    void SetMarked(bool on) override;
    bool UpdateMarked() override;
    void ReadBody(CEnfInStream& stream) override;
    void ResolveLinks(LoadedObjects& loaded) override;
    void CollectInto(ScoreObjectList& list) override;
    void Write(CEnfOutStream& stream, bool markedOnly) const; ///< Also writes its measures, but not its barlines.

    // While loading, the manager joins the bars by the ids of the barlines that their records name.
    int32_t GetStartBarlineLink() const { return GetLink(StartBarlineId); }
    int32_t GetEndBarlineLink() const { return GetLink(EndBarlineId); }

private:
    using Size = std::array<int32_t, 3>;
    Size GetSize() const { return {width, contentLeft, contentRight}; }
    bool IsAtRepeat() const;   ///< Where one divides a bar, its two parts count as one.
    void UpdateRoomForNotes(); ///< Signs may count from other notes then: see CMeasure::FindEventOfSign.

    enum LinkRow : size_t
    {
        MeasureIds = 1,
        StartBarlineId,
        EndBarlineId,
        TimeSignatureId
    };

    CSystemManager* manager = nullptr;
    int index = -1;
    std::vector<std::unique_ptr<CMeasure>> measures;
    std::shared_ptr<CBarlineChunk> startBarline;
    std::shared_ptr<CBarlineChunk> endBarline;
    std::shared_ptr<CTimeSignatureChunk> timeSignature;
    int32_t multiRestCount = 0;
    int32_t contentLength = 0;
    int32_t nominalWidth = DefaultWidth;
    int32_t width = DefaultWidth;
    int32_t contentLeft = 0;
    int32_t contentRight = 0;
    int32_t roomForNotes = DefaultWidth;
    bool opensLine = false;
    bool isUnderEnding = false;
    bool endingGoesOn = false;
    std::optional<Size> sizeOfSpanners; ///< for which all of them are laid out
    std::array<int32_t, ParamCount> params = {0, 0, 0, 0, 0, 1};
};

} // namespace vx
