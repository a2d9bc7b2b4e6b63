#pragma once

#include "Score/RecogRect.h"
#include "Score/ScoreObject.h"
#include "Score/ScoreUnits.h"

#include <array>
#include <functional>
#include <memory>
#include <utility>
#include <vector>

namespace vx {

class CChunk;
class CClefChunk;
class CDurationChunk;
class CDynaSymbolChunk;
class CEditTransaction;
class CEnfOutStream;
class CKeySignatureChunk;
class CLongChunk;
class CLongChunkData;
class CMeasureChunk;
class CRestChunk;
class CScore;
class CStaff;
class CSystem;
class CSystemManager;
class CTimeSignatureChunk;
class CVerticalEventChunk;
class HitItemList;
class ScoreDrawContext;
class ScoreUpdates;
struct SystemColumn;

/// One staff within one bar. Its bar owns it; it owns its elements, in the order of their places.
///
/// Bar and staff are there as soon as the measure is in its part. The clefs in force belong to the measures where they
/// stand, and know who uses them.
class CMeasure : public CScoreObject
{
public:
    explicit CMeasure(int32_t id);
    ~CMeasure() override;

    // Where it stands
    CSystem& GetSystem() const { return *bar; }
    CStaff& GetStaff() const { return *staff; }
    CSystemManager& GetSystemManager() const;
    CScore& GetScore() const;
    CScore* FindScore() const;                            ///< null while the measure, or its part, belongs to none
    void SetSystem(CSystem* newBar) { bar = newBar; }     ///< only stored: see CSystem::SetMeasure
    void SetStaff(CStaff* newStaff) { staff = newStaff; } ///< only stored: see CStaff::SetMeasure
    int GetIndex() const;                                 ///< of its bar
    int GetStaffIndex() const;
    CMeasure* GetNextSystemMeasure() const; ///< of the same staff in the next bar; null after the last
    CMeasure* GetPrevSystemMeasure() const;
    CMeasure* GetNextStaffMeasure() const; ///< of the next staff in the same bar
    CMeasure* GetPrevStaffMeasure() const;

    /// A new measure: puts it into the bar and the staff, hidden, with the clef and the key of the measure before.
    static CMeasure& AttachTo(std::unique_ptr<CMeasure> measure, CSystem& bar, CStaff& staff);
    /// Takes it out of its bar and its staff and deletes it.
    void Detach();

    // Elements

    const std::vector<std::unique_ptr<CMeasureChunk>>& GetChunks() const { return chunks; }
    /// Puts it behind those at the same place.
    CMeasureChunk& AddChunk(std::unique_ptr<CMeasureChunk> chunk);
    CMeasureChunk& InsertChunk(std::unique_ptr<CMeasureChunk> chunk, size_t index); ///< for an undo: where it was
    size_t GetIndexOf(const CMeasureChunk& chunk) const;
    /// Takes it out; who drops the answer deletes it.
    std::unique_ptr<CMeasureChunk> RemoveChunk(CMeasureChunk& chunk);
    void DeleteAllChunks();
    void MoveAllChunksTo(CMeasure& other);
    /// After an element got another place.
    void ChunkMoved();
    void SortChunks();
    /// Call it after any change of what the measure holds; adding, moving and removing elements do. All that follows
    /// from it is worked out anew, at once or at the end of the pause: see ScoreUpdates.
    void ContentsChanged();

    // The pieces of the spanners that cross it. They belong to their spanners, and are not among the elements.
    const std::vector<CLongChunk*>& GetPieces() const { return pieces; }
    CLongChunk* FindPiece(RecordTag spannerTag) const; ///< the first one of that kind, or null
    void AddPiece(CLongChunk& piece);                  ///< Only the piece calls these two.
    void RemovePiece(CLongChunk& piece);
    /// The first and the last measure that chains of ties through this one reach.
    std::pair<CMeasure*, CMeasure*> GetTiedRange();

    // Finding them; null when there is none. Tag 0 stands for any.
    CMeasureChunk* FindChunkByTag(RecordTag wanted) const { return FindNextChunkByTag(nullptr, wanted); }
    CMeasureChunk* FindLastChunkByTag(RecordTag wanted) const { return FindPrevChunkByTag(nullptr, wanted); }
    CMeasureChunk* FindNextChunkByTag(const CMeasureChunk* after, RecordTag wanted) const;
    CMeasureChunk* FindPrevChunkByTag(const CMeasureChunk* before, RecordTag wanted) const;
    CMeasureChunk* FindFirstNonClef(RecordTag wanted) const;
    CMeasureChunk* FindFirstSelected(RecordTag wanted) const;
    CChunk* FindChunkById(int32_t chunkId) const; ///< the key signature in force, too
    bool IsEmpty() const;                         ///< nothing but clefs, MIDI texts and spanners that pass through
    bool HasSelection(RecordTag wanted) const;    ///< of an element, of what it owns, or of the key signature

    // The vertical events among them; null when there is none. Without an event to begin with, from the start (Next) or
    // from the end (Prev).
    std::vector<CVerticalEventChunk*> CollectVerticalEvents() const;
    CVerticalEventChunk* GetNextVerticalEvent(const CMeasureChunk* after) const;
    CVerticalEventChunk* GetNextMainEvent(const CMeasureChunk* after) const; ///< not a grace event
    CVerticalEventChunk* GetPrevMainEvent(const CMeasureChunk* before) const;
    CVerticalEventChunk* FindVerticalEventAtPosition(int32_t position, bool skipGrace, bool backwards) const;
    /// With a direction below or above 0 only on that side of the position.
    CVerticalEventChunk* FindNearestVerticalEvent(int32_t position, int direction) const;
    bool AllEventsHaveLyric(int line) const;
    int CountVerticalEvents() const;
    int CountSelectedVerticalEvents() const;

    // Time, in duration units: MeasureTiming.cpp

    void UpdateTiming(); ///< also during a pause; ContentsChanged does it otherwise
    int32_t GetContentLength() const { return contentLength; } ///< where its longest voice ends
    bool HasDurationError() const { return durationError; }    ///< Its voices do not fill the bar exactly.
    /// Into how many parts a quarter note must be divided to express all its lengths.
    int32_t GetDurationDivisions() const;
    CVerticalEventChunk* FindVerticalEventAtTime(int32_t time, bool backwards) const;
    CVerticalEventChunk* FindVerticalEventAtFraction(double fraction,
                                                     bool backwards) const; ///< of the measure's length
    // The position of a time between the events around it. They differ where a time falls on several events or before
    // the first: the second one, for symbols, then answers the earlier position, and 0 for time 0.
    int32_t TimeToPosition(int32_t time) const;
    int32_t TimeToSymbolPosition(int32_t time) const;
    // In proportion to the measure's length, wherever its events stand
    int32_t TimeToLinearPosition(int32_t time) const;
    int32_t PositionToLinearTime(int32_t position) const;

    // Voices, 0 to 3
    bool HasVoice(int voice) const;
    int CountUsedVoices() const;
    CDurationChunk* GetNextVoiceChunk(const CDurationChunk* after, int voice) const;
    CDurationChunk* GetPrevVoiceChunk(const CDurationChunk* before, int voice) const;
    CDurationChunk* GetNextReadingChunk(const CDurationChunk* after) const; ///< all voices of an event, then the next
    CRestChunk* GetWholeMeasureRest() const;                                ///< a whole rest that stands alone
    /// Sorts the chunks of each event into their voices. They read the times, so do not call them during a pause.
    void UpdateOwnVoices(CEditTransaction& transaction);
    void UpdateVoices(CEditTransaction& transaction); ///< goes on along the staff as far as that changes anything

    // Dynamic marks in force; null before the first one of the staff
    CDynaSymbolChunk* GetStartDynamic() const { return startDynamic; }
    CDynaSymbolChunk* GetEndDynamic() const;
    CDynaSymbolChunk* GetDynamicBefore(const CMeasureChunk& element) const;
    void SetStartDynamic(CDynaSymbolChunk* mark); ///< see CStaff::ChainDynamics

    // Clefs and keys in force

    CClefChunk* GetStartClef() const { return startClef; }
    CClefChunk* GetEndClef() const { return endClef; }
    void SetStartClef(CClefChunk* clef); ///< also enters the measure into the clef's list
    void SetEndClef(CClefChunk* clef);
    CClefChunk* GetClefAt(int32_t position) const;
    CClefChunk* GetClefBefore(const CMeasureChunk& element) const; ///< by the order of the list
    CClefChunk* FindClefAtStart() const;                           ///< standing there
    CClefChunk* RecomputeClefs(CClefChunk* clefBefore);            ///< the clef at its end
    CClefChunk& InsertClefAtStart(const CClefChunk& model, int32_t clefId);

    const std::shared_ptr<CKeySignatureChunk>& GetKeySignature() const { return keySignature; }
    void SetKeySignature(std::shared_ptr<CKeySignatureChunk> signature); ///< also enters the measure into its list
    bool BeginsKeySignature() const;                                     ///< it stands in this measure

    CTimeSignatureChunk* GetTimeSignature() const;
    int32_t GetMeasureLength() const; ///< in duration units

    // Staff lines, counted from the bottom

    void SetStaffLineCount(int32_t count); ///< two lines are three, the middle one hidden
    int32_t GetLineCount() const { return params[LineCount]; }
    int32_t GetVisibleLineCount() const;
    int32_t GetTopLinePosition() const { return params[TopLinePosition]; } ///< the step of the BOTTOM line
    bool IsLineHidden(int line) const { return (params[HiddenLines] >> line & 1) != 0; }
    int GetTabStringPitch(int string) const; ///< of MIDI; string 0 is the lowest

    // Numbered settings
    enum Param
    {
        SpaceAbove, ///< of the staff, in 1/360 mm
        SpaceBelow,
        LineSpacing,
        BasePosition, ///< a height, 7 steps below the staff when it is new: where lyrics begin
        LineCount,
        TopLinePosition,
        HiddenLines, ///< bit i: line i is not drawn
        ParamCount
    };
    static constexpr int32_t DefaultSpace = UnitsPerInch / 4;
    static constexpr int32_t DefaultLineSpacing = 609;
    static constexpr int32_t DefaultBasePosition = HeightAt(-7);
    static constexpr int32_t DefaultLineCount = 5;
    static constexpr int32_t MostLines = 16;

    int32_t GetParam(Param param) const;
    void SetParam(Param param, int32_t value);
    bool IsVisible() const { return visible; }
    void SetVisible(bool on) { visible = on; }
    bool RepeatsLast() const { return repeatLast; } ///< shows the sign for it in place of notes
    void SetRepeatLast(bool on);
    const RecogRect& GetRecogRect() const { return recogRect; }
    void SetRecogRect(const RecogRect& place) { recogRect = place; }

    // On the page, in layout units: Layout/MeasureLayout.cpp and MeasureItems.cpp

    int32_t GetSystemWidth() const; ///< of its bar, as stretched in its line
    int32_t GetSystemNominalWidth() const;
    int32_t GetContentLeft() const; ///< from the left edge of the bar to position 0
    int32_t GetContentWidth() const;
    int32_t XOfPosition(int32_t position) const; ///< from the left edge of the bar
    int32_t PositionOfX(int32_t x) const;
    int32_t GetDrawnX() const { return drawnX; } ///< the left edge of the bar in its staff line, once it has items
    int32_t GetRowLineSpacing() const { return rowLineSpacing; } ///< the staff space that it is drawn with
    bool IsShownInLine() const { return shownInLine; }           ///< its line shows its staff
    void SetRowLineSpacing(int32_t staffSpace) { rowLineSpacing = staffSpace; }
    void SetShownInLine(bool on) { shownInLine = on; }
    CMeasure* GetNextShownStaffMeasure() const; ///< in the same bar, of the next staff that the line shows
    CMeasure* GetPrevShownStaffMeasure() const;
    // The width of a note head as a difference of positions: as it is drawn, and before the bar is stretched
    int32_t GetLayoutClearance() const;
    int32_t GetNominalClearance() const;
    int32_t GetStartClefWidth(int32_t unit) const; ///< when the measure opens a line
    int32_t GetKeySignatureWidth(int32_t unit, bool atLineStart) const;

    CKeySignatureChunk* GetCourtesyKeySignature() const; ///< the next bar's, when a line that ends here announces it

    /// What a staff line tells its measures when they add their items.
    struct LinePlace
    {
        const SystemColumn& column;
        int32_t x; ///< of the bar's left edge
        int32_t unit;
        bool firstInLine;
        bool lastInLine;
        bool onTopStaff;
    };
    void AddHandleRects(HitItemList& items, const LinePlace& place);
    void AddVerticalEventHandles(HitItemList& lyricItems, const LinePlace& place);
    /// Of its end barline, and of its start barline when it opens the line. Jump marks go to the other items.
    void AddBarlineItems(HitItemList& barlineItems, HitItemList& items, const LinePlace& place);
    void DrawStaffLines(ScoreDrawContext& context, uint32_t drawFlags) const; ///< Drawing/StaffLineDrawing.cpp
    /// Also for its notes on the neighbouring staves. The x origin is that of the staff line
    /// (Drawing/ChordDrawing.cpp).
    void DrawLedgerLines(ScoreDrawContext& context) const;

    // Selected or highlighted as a whole
    bool IsMeasureSelected() const { return measureSelected; }
    void SelectMeasure() { measureSelected = true; }
    void DeselectMeasure() { measureSelected = false; }
    bool IsMeasureHighlighted() const { return measureHighlighted; }
    void HighlightMeasure() { measureHighlighted = true; }
    void UnhighlightMeasure() { measureHighlighted = false; }
    void DeselectAll();
    void UnhighlightAll();

    // Edits
    void SetParamWithUndo(CEditTransaction& transaction, Param param, int32_t value);
    void SetSpacingWithUndo(CEditTransaction& transaction, int32_t above, int32_t below, int32_t lineSpacing);
    void SetVisibleWithUndo(CEditTransaction& transaction, bool on);
    void SetRepeatLastWithUndo(CEditTransaction& transaction, bool on);
    void CopySettingsTo(CEditTransaction& transaction, CMeasure& target, bool withVisibility, bool withoutLines);
    void ClearWithUndo(CEditTransaction& transaction, bool hide);
    void ScaleWithUndo(CEditTransaction& transaction, int percent); ///< the staff and the spaces around it
    void MakeRepeatLastWithUndo(CEditTransaction& transaction);     ///< The sign takes the place of all its elements.
    /// Flats are below 0. With thisBarOnly the key that was in force comes back in the next bar.
    CKeySignatureChunk& SetKeySignatureWithUndo(CEditTransaction& transaction, int sharps, bool thisBarOnly);
    /// The kind is a CClefChunk::Kind; the clef that was in force comes back at the end of the range. Returns the new
    /// clef, or null when that kind holds there anyway.
    CClefChunk* SetClefInRange(CEditTransaction& transaction, int32_t kind, int32_t from, int32_t to);
    void RemoveRedundantClefs(CEditTransaction& transaction); ///< one at its start that repeats the clef before

    // Edits of many elements: Edits/MeasureStructureEdits.cpp

    /// What stands right of x, which counts from the left edge of the bar, goes to the other measure. Both parts are
    /// stretched over their whole measures.
    void SplitAt(CEditTransaction& transaction, int32_t x, CMeasure& right);
    /// Takes all elements of the other measure. Unless they keep their positions, each of the two gets its bar's share
    /// of the width.
    void JoinWith(CEditTransaction& transaction, CMeasure& other, bool keepPositions);
    /// Exchanges elements, own keys and settings. Call CStaff::RecreateSpanners when all measures are where they
    /// belong.
    void SwapWithUndo(CEditTransaction& transaction, CMeasure& other);
    /// A clef at its start and its own key signature go to the other measure, unless that has its own.
    void HandOverSignatures(CEditTransaction& transaction, CMeasure& other);
    void MoveTextsTo(CEditTransaction& transaction, CMeasure& other); ///< with its tempo marks and words

    void DeleteChunksIf(CEditTransaction& transaction, const std::function<bool(const CMeasureChunk&)>& goes);
    void DeleteChunksByTag(CEditTransaction& transaction, RecordTag wanted);
    /// Both ends belong to the range, and tag 0 stands for any. Markers go, with their spanners, only when forced.
    void DeleteChunksInRange(CEditTransaction& transaction, RecordTag wanted, int32_t from, int32_t to, bool force);
    void DeleteAllExceptTagsWithUndo(CEditTransaction& transaction, const std::vector<RecordTag>& kept);
    /// Clefs and the name of the track stay: the measures after it depend on them.
    void ClearAndHideWithUndo(CEditTransaction& transaction);
    void DeleteSelectedWithUndo(CEditTransaction& transaction);
    void DeleteVoiceWithUndo(CEditTransaction& transaction, int voice);
    void DeleteEmptyVerticalEvents(CEditTransaction& transaction);
    void CleanUp(CEditTransaction& transaction); ///< Deletes stems without notes, and then events without voices.

    void CombineSelectedEvents(CEditTransaction& transaction); ///< Selected neighbours become voices of one event.
    void SplitSelectedEvents(CEditTransaction& transaction);
    /// Brings the markers before its first event, or behind its last one, to the nearest note inside their spanner. A
    /// spanner without notes goes.
    void FixLeadingMarkers(CEditTransaction& transaction);
    void FixTrailingMarkers(CEditTransaction& transaction);

    // CScoreObject
    void SetMarked(bool on) override;
    bool UpdateMarked() override;
    void ReadBody(CEnfInStream& stream) override;
    void ResolveLinks(LoadedObjects& loaded) override;
    void CollectInto(ScoreObjectList& list) override; ///< without the measure itself
    void Write(CEnfOutStream& stream, bool markedOnly) const;

private:
    friend class CSystem;      // checks its measures against each other
    friend class ScoreUpdates; // calls the steps of an update

    enum class VoiceFit
    {
        Fits,
        WrongLength,
        Broken ///< A voice has a gap, or overlaps itself.
    };
    void TimeEvents();
    VoiceFit CheckVoiceLengths(int32_t expectedLength) const;
    void CollectSpanners(std::vector<CLongChunkData*>& found) const; ///< that cross it or hang on it; some twice
    void PassOnDynamic();

    enum LinkRow : size_t
    {
        ChunkIds = 1,
        KeySignatureId
    };

    bool ShowsClefAtLineStart() const;
    void AddSignatureItems(HitItemList& items, const LinePlace& place);
    void AddCourtesyItems(HitItemList& items, const LinePlace& place);
    std::vector<const CMeasureChunk*> GetWrittenChunks(bool markedOnly) const;

    CSystem* bar = nullptr;
    CStaff* staff = nullptr;
    std::vector<std::unique_ptr<CMeasureChunk>> chunks;
    std::vector<CLongChunk*> pieces;
    CDynaSymbolChunk* startDynamic = nullptr;
    CClefChunk* startClef = nullptr;
    CClefChunk* endClef = nullptr;
    std::shared_ptr<CKeySignatureChunk> keySignature;

    std::array<int32_t, ParamCount> params = {
        DefaultSpace, DefaultSpace, DefaultLineSpacing, DefaultBasePosition, DefaultLineCount, ReferenceStep, 0};
    RecogRect recogRect;
    int32_t rowLineSpacing = params[LineSpacing];
    int32_t drawnX = 0;
    bool shownInLine = true;

    bool visible = true;
    bool repeatLast = false;
    bool measureSelected = false;
    bool measureHighlighted = false;

    int32_t contentLength = 0;
    bool durationError = false;
    ScoreUpdates* waitsIn = nullptr; ///< set from a change until its update
};

} // namespace vx
