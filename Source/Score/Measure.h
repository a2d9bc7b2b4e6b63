#pragma once

#include "Score/MeasureContents.h"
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
class CDynaSymbolChunk;
class CEditTransaction;
class CEnfOutStream;
class CKeySignatureChunk;
class CLongChunk;
class CLongChunkData;
class CMeasureChunk;
class CScore;
class CStaff;
class CSystem;
class CSystemManager;
class CTimeSignatureChunk;
class CVerticalEventChunk;
class HitItemList;
class PasteContext;
class ScoreDrawContext;
class ScoreUpdates;
struct SystemColumn;

/// One staff within one bar. Its bar owns it; it owns its elements.
///
/// To read what it holds, begin with MeasureContents.h. To change it as the user does, begin with the edits at the end;
/// more of them are free functions in Score/Edits. It has its bar and its staff as soon as it is in a part.
class CMeasure : public CScoreObject, public MeasureContents
{
public:
    explicit CMeasure(int32_t id);
    ~CMeasure() override;

    // Where it stands: Measure.cpp

    CSystem& GetSystem() const { return *bar; }
    CStaff& GetStaff() const { return *staff; }
    CSystemManager& GetSystemManager() const;
    CScore& GetScore() const;
    CScore* FindScore() const; ///< null while the measure, or its part, belongs to none
    int GetIndex() const;      ///< Returns the index of its bar.
    int GetStaffIndex() const;
    CMeasure* GetNextSystemMeasure() const; ///< Returns the measure of the same staff in the next bar, or null.
    CMeasure* GetPrevSystemMeasure() const;
    CMeasure* GetNextStaffMeasure() const; ///< Returns the measure of the next staff in the same bar, or null.
    CMeasure* GetPrevStaffMeasure() const;

    /// Puts a new measure into the bar and the staff, hidden, with the clef and the key of the measure before.
    static CMeasure& AttachTo(std::unique_ptr<CMeasure> measure, CSystem& bar, CStaff& staff);
    /// Takes it out of its bar and its staff and deletes it.
    void Detach();
    void SetSystem(CSystem* newBar) { bar = newBar; }     ///< Only CSystem::SetMeasure calls this.
    void SetStaff(CStaff* newStaff) { staff = newStaff; } ///< Only the bar and the staff call this.

    // What is in force in it: Measure.cpp and MeasureChunks.cpp. A clef is owned by the measure in which it is written,
    // and knows the measures that use it.

    CClefChunk* GetStartClef() const { return startClef; }
    CClefChunk* GetEndClef() const { return endClef; }
    CClefChunk* GetClefAt(int32_t position) const;
    CClefChunk* FindClefAtStart() const; ///< Returns the clef that is written at position 0 of this measure, or null.
    void SetStartClef(CClefChunk* clef); ///< Also enters the measure into the clef's list.
    void SetEndClef(CClefChunk* clef);
    /// Sets the start and end clefs anew, and returns the end clef.
    CClefChunk* RecomputeClefs(CClefChunk* clefBefore);

    const std::shared_ptr<CKeySignatureChunk>& GetKeySignature() const { return keySignature; }
    bool BeginsKeySignature() const; ///< Returns whether the key signature is written in this measure.
    /// Also enters the measure into the signature's list.
    void SetKeySignature(std::shared_ptr<CKeySignatureChunk> signature);

    CTimeSignatureChunk* GetTimeSignature() const;
    int32_t GetMeasureLength() const; ///< In duration units.

    // Dynamic marks; null before the first one of the staff
    CDynaSymbolChunk* GetStartDynamic() const { return startDynamic; }
    CDynaSymbolChunk* GetEndDynamic() const;
    CDynaSymbolChunk* GetDynamicAt(const CVerticalEventChunk& event) const;
    void SetStartDynamic(CDynaSymbolChunk* mark); ///< see CStaff::ChainDynamics

    // Time, in duration units: MeasureTiming.cpp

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
    void UpdateTiming(); ///< also during a pause; ContentsChanged does it otherwise

    /// Recognition had to guess at its music, or has left something out, and nobody has changed that music since.
    bool IsDoubtful() const;
    void SetDoubtful(); ///< with the music that it has now
    void SetDoubtfulWithUndo(CEditTransaction& transaction, bool on);
    bool WasEverDoubtful() const { return doubt != 0; }
    uint32_t GetDoubt() const { return doubt; } ///< Only for the operation, as SetDoubt.
    void SetDoubt(uint32_t digest) { doubt = digest; }

    // Staff lines, counted from the bottom, and numbered settings: Measure.cpp

    void SetStaffLineCount(int32_t count); ///< Two lines are stored as three, with the middle one hidden.
    int32_t GetLineCount() const { return params[LineCount]; }
    int32_t GetVisibleLineCount() const;
    int32_t GetBottomLinePosition() const { return params[BottomLinePosition]; } ///< As a step.
    bool IsLineHidden(int line) const { return (params[HiddenLines] >> line & 1) != 0; }
    int GetTabStringPitch(int string) const; ///< Returns a MIDI key. String 0 is the lowest.

    enum Param
    {
        SpaceAbove, ///< This and the next two are in 1/360 mm.
        SpaceBelow,
        LineSpacing,
        BasePosition, ///< The height at which the lyrics begin.
        LineCount,
        BottomLinePosition,
        HiddenLines, ///< Line i is not drawn when bit i is set.
        ParamCount
    };
    static constexpr int32_t DefaultSpace = UnitsPerInch / 4;
    static constexpr int32_t DefaultLineSpacing = 609;
    static constexpr int32_t DefaultBasePosition = HeightAt(-7);
    static constexpr int32_t DefaultLineCount = 5;
    static constexpr int32_t MostLines = 20;
    static constexpr int32_t DoubtBits = 32 - MostLines;

    int32_t GetParam(Param param) const;
    void SetParam(Param param, int32_t value);
    bool IsVisible() const { return visible; }
    void SetVisible(bool on) { visible = on; }
    bool RepeatsLast() const { return repeatLast; } ///< Such a measure shows the repeat sign in place of notes.
    void SetRepeatLast(bool on);
    const RecogRect& GetRecogRect() const { return recogRect; }
    void SetRecogRect(const RecogRect& rect) { recogRect = rect; }

    // Elements in and out: MeasureChunks.cpp. The user's changes come through the edits below, or operations.

    /// Adds an element behind those that have the same position.
    CMeasureChunk& AddChunk(std::unique_ptr<CMeasureChunk> chunk);
    /// Puts an element back at the index that it had, as an undo does.
    CMeasureChunk& InsertChunk(std::unique_ptr<CMeasureChunk> chunk, size_t index);
    /// Takes an element out and hands it to the caller.
    std::unique_ptr<CMeasureChunk> RemoveChunk(CMeasureChunk& chunk);
    static constexpr size_t BehindOthers = SIZE_MAX; ///< the index behind those that have the same position
    /// Gives one of its elements another position, and an index among the others. Not for clefs, which concern the
    /// staff.
    void MoveChunk(CMeasureChunk& chunk, int32_t position, size_t index);
    void DeleteAllChunks();
    void MoveAllChunksTo(CMeasure& other);
    /// Call it after giving an element another position.
    void SortChunks();
    /// Call it after any change of what the measure holds; adding, moving and removing elements do. All that follows
    /// from it is worked out anew, at once or at the end of the pause: see ScoreUpdates.
    void ContentsChanged();
    void AddPiece(CLongChunk& piece); ///< Only the piece of a spanner calls these two.
    void RemovePiece(CLongChunk& piece);
    CChunk* FindChunkById(int32_t chunkId) const; ///< Also finds the key signature in force.

    // Selection, for it as a whole and for what it holds

    bool HasSelection(RecordTag wanted) const; ///< Also asks what the elements own, and the key signature.
    bool IsMeasureSelected() const { return measureSelected; }
    void SelectMeasure() { measureSelected = true; }
    void DeselectMeasure() { measureSelected = false; }
    bool IsMeasureHighlighted() const { return measureHighlighted; }
    void HighlightMeasure() { measureHighlighted = true; }
    void UnhighlightMeasure() { measureHighlighted = false; }
    void DeselectAll();
    void UnhighlightAll();

    // On the page, in layout units: Layout/MeasureLayout.cpp

    int32_t GetSystemWidth() const; ///< of its bar, as stretched in its line
    int32_t GetSystemNominalWidth() const;
    int32_t GetContentLeft() const; ///< from the left edge of the bar to position 0
    int32_t GetContentWidth() const;
    int32_t XOfPosition(int32_t position) const; ///< from the left edge of the bar
    int32_t PositionOfX(int32_t x) const;
    int32_t GetDrawnX() const { return drawnX; } ///< the left edge of the bar in its staff line, once it has items
    int32_t GetRowLineSpacing() const { return rowLineSpacing; } ///< the staff space that it is drawn with
    bool IsShownInLine() const { return shownInLine; }           ///< its line shows its staff
    void SetRowLineSpacing(int32_t staffSpace);
    void SetShownInLine(bool on) { shownInLine = on; }
    CMeasure* GetNextShownStaffMeasure() const; ///< in the same bar, of the next staff that the line shows
    CMeasure* GetPrevShownStaffMeasure() const;
    // The width of a note head as a difference of positions: as it is drawn, and without the stretching of its bar
    int32_t GetLayoutClearance() const;
    int32_t GetNominalClearance() const;
    /// A sign stands under or over the head of its note, and begins a little to the left or to the right of where the
    /// head does, which is the event's position. Returns the event at whose head a sign at this position stands: it
    /// counts from this event on. Null when it is clear of all heads; then it counts from the next event.
    CVerticalEventChunk* FindEventOfSign(int32_t position) const;
    /// The same for an element of this measure. What only the other hand of a pianist shows counts from the note there,
    /// however near this hand has another one.
    CVerticalEventChunk* FindEventOfSign(const CMeasureChunk& sign) const;

    // What it shows in its line: Layout/MeasureItems.cpp. AnnouncedSignatures.h has what it shows of the next line.

    /// Of the clef before the signatures. Within a line there is one where the measure begins with a new clef and a new
    /// key or metre; any other new clef stands among the notes.
    int32_t GetStartClefWidth(int32_t unit, bool atLineStart) const;
    CClefChunk* FindClefBeforeSignatures() const; ///< Within a line; null when there is none.
    int32_t GetKeySignatureWidth(int32_t unit, bool atLineStart) const;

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

    // Edits: Edits/MeasureEdits.cpp

    void SetParamWithUndo(CEditTransaction& transaction, Param param, int32_t value);
    void SetSpacingWithUndo(CEditTransaction& transaction, int32_t above, int32_t below, int32_t lineSpacing);
    void SetVisibleWithUndo(CEditTransaction& transaction, bool on);
    void SetRepeatLastWithUndo(CEditTransaction& transaction, bool on);
    void CopySettingsTo(CEditTransaction& transaction, CMeasure& target, bool withVisibility, bool withoutLines);
    void ClearWithUndo(CEditTransaction& transaction, bool hide);
    void ScaleWithUndo(CEditTransaction& transaction, int percent); ///< the staff and the spaces around it
    void MakeRepeatLastWithUndo(CEditTransaction& transaction);     ///< The sign takes the place of all its elements.
    void InsertWholeRest(CEditTransaction& transaction);            ///< In its middle, for the first voice.
    /// Puts rests that last so long in the place of one that lasts as long as the bar. A whole note has none.
    void WriteOutWholeRest(CEditTransaction& transaction, int32_t length);
    /// Flats are below 0. With thisBarOnly the key that was in force comes back in the next bar.
    CKeySignatureChunk& SetKeySignatureWithUndo(CEditTransaction& transaction, int sharps, bool thisBarOnly);
    /// The kind is a CClefChunk::Kind; the clef that was in force comes back at the end of the range. Returns the new
    /// clef, or null when that kind holds there anyway.
    CClefChunk* SetClefInRange(CEditTransaction& transaction, int32_t kind, int32_t from, int32_t to);
    void RemoveRedundantClefs(CEditTransaction& transaction); ///< one at its start that repeats the clef before

    /// Makes the clef at its start one of this CClefChunk::Kind, by changing its own or by writing one.
    CClefChunk& SetStartClefWithUndo(CEditTransaction& transaction, int32_t kind);

    // Voices: Edits/VoiceEdits.cpp. These two read the times, so do not call them during a pause.

    void AssignVoicesAnew(CEditTransaction& transaction); ///< Sorts the chunks of each event into their voices.
    /// After an edit: only chunks that no longer follow on in their voice get another one. It goes on along the staff
    /// as far as that changes anything.
    void UpdateVoices(CEditTransaction& transaction);

    // Edits that delete many elements: Edits/MeasureStructureEdits.cpp

    void DeleteChunksIf(CEditTransaction& transaction, const std::function<bool(const CMeasureChunk&)>& goes);
    void DeleteChunksByTag(CEditTransaction& transaction, RecordTag wanted);
    /// Both ends belong to the range, and tag 0 stands for any. Markers go, with their spanners, only when forced.
    void DeleteChunksInRange(CEditTransaction& transaction, RecordTag wanted, int32_t from, int32_t to, bool force);
    /// Clefs and the name of the track stay, because the measures after it depend on them, and titles, which belong to
    /// the page.
    void DeleteMusicWithUndo(CEditTransaction& transaction);
    void ClearAndHideWithUndo(CEditTransaction& transaction);
    /// A selected measure can keep what concerns all who play. It then stays visible.
    void DeleteSelectedWithUndo(CEditTransaction& transaction, bool keepsSharedSigns = false);
    void DeleteVoiceWithUndo(CEditTransaction& transaction, int voice);
    void DeleteEmptyVerticalEvents(CEditTransaction& transaction);
    void CleanUp(CEditTransaction& transaction); ///< Deletes stems without notes, and then events without voices.

    // Copying: Edits/MeasurePaste.cpp

    /// Makes its elements anew in a measure of another score, so far to the right; what then lies beyond the end goes
    /// into the bars that follow. Spanners come afterwards, with CStaff::PasteSpannersInto.
    void PasteInto(CEditTransaction& transaction, CMeasure& target, int32_t offset, PasteContext& context);
    /// Pastes only what is played again where the sign "repeat last measure" stands. The target may be on this staff.
    void PasteMusicInto(CEditTransaction& transaction, CMeasure& target, PasteContext& context) const;
    // Marked for a copy, and stored: Files/MeasureRecord.cpp

    /// Marks these voices, with their spanners and with all elements that belong to no voice.
    void MarkVoices(const std::vector<int>& voices, bool clearOthers);
    void SetMarked(bool on) override;
    bool UpdateMarked() override;
    void ReadBody(CEnfInStream& stream) override;
    void ResolveLinks(LoadedObjects& loaded) override;
    void CollectInto(ScoreObjectList& list) override; ///< Leaves out the measure itself.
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
    /// Whether anything but the order of its events follows from where these stand, and from how wide their heads are.
    bool DependsOnPlaces() const;
    void TimeEvents();
    uint32_t DigestOfMusic() const;
    VoiceFit CheckVoiceLengths(int32_t expectedLength) const;
    void CollectSpanners(std::vector<CLongChunkData*>& found) const; ///< that cross it or hang on it; some twice
    void PassOnDynamic();

    enum LinkRow : size_t
    {
        ChunkIds = 1,
        KeySignatureId
    };

    void DeleteOwnMusic(CEditTransaction& transaction); ///< whatever the next measure repeats
    bool ShowsClefAtLineStart() const;
    void AddSignatureItems(HitItemList& items, const LinePlace& place);
    void AddCourtesyItems(HitItemList& items, const LinePlace& place);
    std::vector<const CMeasureChunk*> GetWrittenChunks(bool markedOnly) const;

    CSystem* bar = nullptr;
    CStaff* staff = nullptr;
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
    uint32_t doubt = 0;              ///< the digest of the music that is doubtful; 0 for none
    ScoreUpdates* waitsIn = nullptr; ///< set from a change until its update
    size_t placeInWaiting = 0;
};

} // namespace vx
