#pragma once

#include "Score/Chunks/Chunk.h"
#include "Score/RecogRect.h"
#include "Score/ScoreUnits.h"

#include <QVarLengthArray>

#include <memory>
#include <optional>
#include <vector>

namespace vx {

class CBeamChunkData;
class CDynaSymbolChunk;
class CLongChunkData;
class CLongTremoloChunkData;
class CMeasure;
class CNoteBaseChunk;
class CTupletChunkData;
class CVerticalEventChunk;
class HitItemList;

/// What one voice has at a vertical event: a stem with its notes, a rest, or a tablature stem. The event owns it.
class CDurationChunk : public CChunk
{
public:
    static constexpr int32_t MostDots = 6;
    static constexpr int NoVoice = -1;

    CDurationChunk(RecordTag tag, int32_t id, int32_t durationCode, int32_t dots);
    ~CDurationChunk() override;

    // Where it stands
    CVerticalEventChunk* GetVerticalEvent() const { return verticalEvent; } ///< Returns null while it is in no event.
    CMeasure* GetMeasure() const;
    int32_t GetPosition() const; ///< of its event; 0 without one
    virtual uint8_t GetGraceKind() const { return 0; }
    CDynaSymbolChunk* GetDynamicsSource() const; ///< the dynamic mark in force, or null

    // Voices
    int GetVoice() const override { return voice; }              ///< its slot in the event
    void SetVoiceSlot(CVerticalEventChunk* event, int newVoice); ///< Only the event calls this.
    int GetPermanentVoice() const { return permanentVoice; }     ///< as the user fixed it, or NoVoice
    void SetPermanentVoice(int newVoice) { permanentVoice = static_cast<int8_t>(newVoice); }

    // The written value
    int32_t GetDurationCode() const { return durationCode; } ///< See the namespace `duration`.
    int32_t GetDots() const { return dots; }
    /// A half rest or a longer one. It may stand in the middle of its time, so its place among the other voices says
    /// nothing.
    bool IsLongRest() const { return tag == tags::Rest && durationCode <= duration::Half; }
    /// The other stem of a tremolo gets the same value. Both numbers are brought into their range.
    void SetDuration(int32_t code, int32_t dotCount);

    // Time, in duration units

    int32_t GetStartTime() const; ///< of its event, from the start of the measure
    /// With dots and tuplets; shorter for grace notes and in tremolos. Unless the full length is asked for, without the
    /// time that appoggiaturas take from it.
    int32_t GetLength(bool full) const;
    /// Into how many parts a quarter note must be divided to express the length.
    int64_t GetTimeUnit() const;
    int32_t GetScaledLength(int32_t unitsInQuarter) const;
    struct TupletRatio
    {
        int32_t actual; ///< so many notes
        int32_t normal; ///< in the time of so many
    };
    /// Of all its tuplets and its tremolo together; nothing when it has neither.
    std::optional<TupletRatio> GetTupletRatio() const;

    // Numbered values; any other number reads as 0. Stems add their own behind these.
    enum Param
    {
        Dots,
        LayoutOrder,
        DurationCode,
        Fermata,
        PlaybackValue,
        HookDirection,
        BaseParamCount
    };
    virtual int32_t GetParam(int param) const;
    virtual void SetParam(int param, int32_t value);

    /// Voices with a lower order stand further left, where the user or a page has chosen that. Otherwise the notes
    /// decide; see CVerticalEventChunk::FirstChosenOrder.
    uint8_t GetLayoutOrder() const { return layoutOrder; }
    void SetLayoutOrder(uint8_t order) { layoutOrder = order; } ///< The caller places the voices anew.
    /// Negative for a fermata above the chunk, positive for one below, 0 for none.
    int GetFermata() const { return fermata; }
    /// Returns by how many percent the fermata holds. Bit 7 switches that off.
    uint8_t GetPlaybackValue() const { return playback; }

    // Notes
    virtual bool HoldsNotes() const { return false; }
    virtual CNoteBaseChunk* GetFirstNote() const { return nullptr; }
    virtual CNoteBaseChunk* GetLastNote() const { return nullptr; }
    virtual CNoteBaseChunk* GetNextNote(const CNoteBaseChunk* /*after*/) const { return nullptr; } ///< first after null
    /// The stem that all its tied notes lead to; null when there is none, or several.
    virtual CDurationChunk* GetTiedStem(bool /*outgoing*/) const { return nullptr; }
    virtual void RecalculateLayout() {} ///< Sorts the notes and finds their extents.

    // Note positions and heights (ScoreUnits.h). Without notes of its own a chunk lies on the middle line.
    virtual int32_t GetTopNotePosition() const;
    virtual int32_t GetBottomNotePosition() const { return GetTopNotePosition(); }
    /// With its stem, as it is drawn, or as long as it would be without a beam.
    virtual int32_t GetTop(bool /*withoutBeam*/ = false) const { return GetTopNotePosition() * HeightOfStep; }
    virtual int32_t GetBottom(bool /*withoutBeam*/ = false) const { return GetBottomNotePosition() * HeightOfStep; }
    bool IsAllOnStaffAbove() const;
    bool IsAllOnStaffBelow() const;
    bool IsAllOnOwnStaff() const;

    // Room in the measure, in quarters of a note head's width
    virtual int32_t GetNoteOverhang() const { return 0; } ///< what accidentals take to the left of the event
    virtual int32_t GetHeadOffset() const { return 0; }   ///< what heads and flags take to the right of it
    int32_t GetShift() const { return shift; }            ///< to the right, out of the way of other voices
    void SetShift(int32_t quarters) { shift = quarters; }
    /// Of the stem, from the left edge of the bar. A negative glyph unit stands for that of the measure.
    virtual int32_t GetX(int32_t glyphUnit = -1) const;
    void SetHidden(bool on) override;
    /// Call it after a change of what the chunk holds: places the event's voices, and brings the measure up to date.
    void Relayout();

    /// Adds its hit items, and widens that of its event. x is the left edge of the bar, unit the staff space.
    virtual void AddHandleRects(HitItemList&, HitItem& /*eventItem*/, int32_t /*x*/, int32_t /*unit*/) {}

    // Its stem
    virtual bool IsStemDown() const { return false; }     ///< as it is drawn
    virtual int32_t GetSignedLength() const { return 0; } ///< as it is stored; above 0 it points up
    virtual int32_t GetStemEnd() const { return 0; }      ///< the height that the stored length gives
    /// The beam says at which height the stem meets it. Nothing that is stored may change. Returns whether that is new.
    virtual bool SetStemEnd(int32_t /*height*/) { return false; }

    // Beams: stems and tablature stems join them, rests never do
    CBeamChunkData* GetBeam() const { return beam; }
    bool HasBeam() const { return beam != nullptr; }
    bool IsBeamStart() const;
    virtual void SetBeam(CBeamChunkData* newBeam) { beam = newBeam; } ///< Only the beam calls this.
    int CountBeamLevels() const;                                      ///< 1 for an eighth, 2 for a sixteenth
    /// Whether beams that neither neighbour has point to the next stem, not to the one before.
    bool HooksForward() const { return hookDirection != 0; }
    struct BeamLevels
    {
        int left = 0;
        int right = 0;
    };
    BeamLevels GetBeamLevels(bool withoutHooks) const;

    // A tremolo between two stems
    virtual CLongTremoloChunkData* GetTwoStemData() const { return nullptr; }
    bool IsTremoloPart() const { return GetTwoStemData() != nullptr; }
    bool IsFirstOfTwoStem() const;
    CDurationChunk* GetPartner() const; ///< the other stem, or null

    // The spanners between whose markers it stands: tuplets, slurs, hairpins and so on, the oldest first
    using SpannerList = QVarLengthArray<CLongChunkData*, 2>; // few chunks have more, which need memory of their own
    const SpannerList& GetSpanners() const { return spanners; }
    std::vector<CLongChunkData*> GetSpanners(RecordTag kind) const;
    CTupletChunkData* GetTuplet(size_t number) const; ///< null after the last

    virtual RecogRect GetRecogRect() const { return recogRect; } ///< a stem's includes its notes
    void SetRecogRect(const RecogRect& place) { recogRect = place; }

    // Edits (Edits/DurationEdits.cpp)

    void SetParamWithUndo(CEditTransaction& transaction, int param, int32_t value);
    void ChangeDots(CEditTransaction& transaction, int32_t count, bool relative);
    void SetLayoutParamWithUndo(CEditTransaction& transaction, int32_t order);
    void SetDurationCodeWithUndo(CEditTransaction& transaction, int32_t code);
    void SetFermataWithUndo(CEditTransaction& transaction, int32_t side);
    void HideWithUndo(CEditTransaction& transaction, bool on);
    /// Into the event's first free slot. False when it has none.
    bool MoveToVerticalEventWithUndo(CEditTransaction& transaction, CVerticalEventChunk& target);

    /// Moves it into the voice and fixes it there, with its beam, the tuplets that it begins and the stems tied to it.
    void ChangeVoice(CEditTransaction& transaction, int newVoice) override;
    void ChangePermanentVoice(CEditTransaction& transaction, int newVoice); ///< with all stems of its beam
    void ClearPermanentVoice(CEditTransaction& transaction);

    /// Unless forced, a beamed stem leaves it to the first of its beam, which turns them all.
    virtual void FlipStem(CEditTransaction&, bool /*force*/ = false) {}
    virtual void TransposeWithUndo(CEditTransaction&, int32_t /*steps*/, int /*staves*/ = 0) {}

    /// Takes the start markers of the spanners that begin at its event to a position in its measure: those that stand
    /// in that measure, or all. With keepEarlier a marker that is before that position already stays.
    void MoveSpannerStarts(CEditTransaction& transaction, int32_t position, bool anyMeasure = false,
                           bool keepEarlier = false);
    void MoveSpannerEnds(CEditTransaction& transaction, int32_t position, bool anyMeasure = false,
                         bool keepLater = false);

    bool IsHighlighted() const override;
    virtual void ClearHighlight() { Unhighlight(); } ///< with its notes
    void ReadBody(CEnfInStream& stream) override;

protected:
    void WriteBody(CEnfOutStream& stream, bool markedOnly) const override;

    uint8_t hookDirection = 1; ///< see HooksForward; only stems store it

private:
    friend class CLongChunkData; // keeps the list of spanners

    void StoreDuration(int32_t code, int32_t dotCount);
    int32_t ApplyTuplets(int32_t length) const; ///< and its tremolo

    int8_t voice = NoVoice;
    int8_t permanentVoice = NoVoice;
    int8_t durationCode = duration::Quarter;
    int8_t dots = 0;
    uint8_t layoutOrder = 0;
    int8_t fermata = 0;
    CVerticalEventChunk* verticalEvent = nullptr;
    int32_t shift = 0;
    uint32_t tupletCount = 0; ///< of its spanners
    CBeamChunkData* beam = nullptr;
    SpannerList spanners;
    RecogRect recogRect;
    uint8_t playback;
};

} // namespace vx
