#pragma once

#include "Score/Chunks/MeasureChunk.h"
#include "Score/Chunks/Notes/LyricSyllable.h"
#include "Score/Chunks/Notes/VoiceList.h"
#include "Score/RecogRect.h"
#include "Score/VoiceAssigner.h"

#include <array>
#include <limits>
#include <memory>
#include <vector>

namespace vx {

class CArpeggioChunk;
class CClefChunk;
class CDurationChunk;
class CNoteBaseChunk;
class CNoteChunk;
class CStemChunk;
enum class ArticulationKind;
struct ArcEnd;

/// The note that lies nearest to the end of a recognised tie or slur.
struct NearestNote
{
    CNoteChunk* note = nullptr;
    int64_t squaredDistance = std::numeric_limits<int64_t>::max();
};

/// All that begins at one moment on one staff: up to four voices, each with a chord or a rest, and what is sung there.
///
/// It owns its voices and its arpeggio. An event without voices is dropped when it is loaded. Notes may stand on the
/// staff above or below; they still belong to this event, but take clef, key and accidentals from that staff.
class CVerticalEventChunk : public CMeasureChunk
{
public:
    static constexpr int VoiceCount = VoicesOfStaff;
    static constexpr int MostVerses = 254;
    /// Layout orders from here on say how voices stand side by side. Lower ones are only found in older files.
    static constexpr uint8_t FirstChosenOrder = 8;
    static constexpr uint8_t FirstJoinedOrder = 10; ///< The voices were joined with others.
    enum Grace : uint8_t
    {
        NoGrace,
        Acciaccatura,
        Appoggiatura
    };

    explicit CVerticalEventChunk(int32_t id);
    ~CVerticalEventChunk() override;

    // Voices, 0 to 3. A slot without a chunk gives null.

    CDurationChunk* GetVoiceChunk(int voice) const
    {
        return voice >= 0 && voice < VoiceCount ? voices[voice].get() : nullptr;
    }
    CDurationChunk* NextVoiceChunk(const CDurationChunk* after) const; ///< Returns the first one after null.
    VoiceList<CDurationChunk> CollectVoices() const;
    std::vector<CDurationChunk*> CollectSelectedVoices() const;
    VoiceList<CStemChunk> CollectStems() const;        ///< Leaves out rests and the stems of a tablature.
    std::vector<CNoteBaseChunk*> CollectNotes() const; ///< With the notes of a tablature.
    int FirstFreeVoice() const;                        ///< Returns -1 when all are taken.
    bool IsVoiceFree(int voice) const;
    int CountVoices(bool stemsOnly = false) const;
    bool HasTablatureStem() const;

    /// The slot must be free.
    CDurationChunk& AttachDurationChunk(std::unique_ptr<CDurationChunk> chunk, int voice);
    std::unique_ptr<CDurationChunk> DetachDurationChunk(int voice);
    /// Moves one of its chunks to another slot. The chunk that was there gets the slot that this one leaves.
    void PutVoice(CDurationChunk& chunk, int voice);
    void ReorderVoices(const VoiceOrder& order);
    /// Whether some of its voices had events of their own once, on the page or in the score.
    bool HasJoinedVoices() const;
    /// Gives the voices their layout order by where they were recognised, from left to right.
    void OrderVoicesByLeftEdge();
    /// Marks the chunks of these voices for a copy, and the event with them.
    void MarkVoices(const std::vector<int>& wanted, bool clearOthers);

    CArpeggioChunk* GetArpeggio() const { return arpeggio.get(); }
    void SetArpeggio(std::unique_ptr<CArpeggioChunk> newArpeggio);

    Grace GetGraceKind() const { return graceKind; }
    bool IsGrace() const { return graceKind != NoGrace; }
    void SetGraceKind(Grace kind);

    // Its surroundings. Null stands for none.

    CVerticalEventChunk* NextVerticalEvent(bool withinMeasure, bool skipGrace) const;
    CVerticalEventChunk* PrevVerticalEvent(bool withinMeasure, bool skipGrace) const;
    /// Returns the measure that a note position lies in. Where that staff does not exist, it is the event's own.
    CMeasure* GetMeasureForStaff(int32_t notePosition) const;
    /// Returns the clef in force for a note position. A staff without a clef counts as having a treble clef.
    const CClefChunk& GetClefForStaff(int32_t notePosition) const;
    /// Returns the semitones, -2 to 2, that the key and the accidentals up to and in this event add to a note there.
    int GetAlterationAt(int32_t notePosition, const CNoteChunk* ignored = nullptr) const;

    // Time, in duration units. The measure works it out.

    int32_t GetTime() const override { return time; } ///< From the start of the measure; -1 for a lone grace event.
    void SetTime(int32_t newTime) { time = newTime; }
    int32_t GetTimeShift() const { return timeShift; } ///< By how much appoggiaturas delay it.
    void SetTimeShift(int32_t shift) { timeShift = shift; }
    int32_t GetLength(bool full) const; ///< Of the longest voice; see CDurationChunk::GetLength.
    int32_t GetShortestLength(bool full) const;
    int32_t GetVoiceLength(int voice, bool full) const;

    // The room that it takes

    /// Shifts voices and accidentals sideways until none collide.
    void PlaceVoices();
    void Relayout();                ///< Places the voices and brings the measure up to date.
    int32_t GetLeftExtra() const;   ///< In quarters of a head's width, for accidentals.
    int32_t GetRoomBefore() const;  ///< The same, also for an arpeggio.
    int32_t GetRightExtent() const; ///< In quarters of a head's width.
    int32_t GetTop() const;         ///< A height; 0 without voices.
    int32_t GetBottom() const;      ///< A height; the largest number without voices.

    // Its notes together
    int GetNoteCount() const;
    int32_t AverageVelocity() const; ///< Returns 0 without notes.
    int32_t AveragePlayedVelocity() const;
    RecogRect GetRecogRect() const;
    void SumRecogNoteWidths(int32_t& sum, int& count) const; ///< Adds those of its recognised heads.
    NearestNote FindNoteNear(const ArcEnd& end) const;

    // Lyrics, by verse. The last one is never empty.
    const std::vector<LyricSyllable>& GetLyrics() const { return lyrics == nullptr ? NoLyrics : *lyrics; }
    LyricSyllable GetLyric(int line) const;
    bool SetLyric(int line, const LyricSyllable& syllable); ///< Returns false for a verse that a file cannot hold.
    int CountLyricLines() const;                            ///< Only those that are not empty.
    /// The verse that the user is typing here, or -1. The editor shows it, so the page leaves it out.
    int GetEditedLyricLine() const { return editedLyricLine; }
    void SetEditedLyricLine(int line) { editedLyricLine = line; }

    // Edits/LyricEdits.cpp. They return false, and change nothing, when there would be too many verses.
    bool SetLyricWithUndo(CEditTransaction& transaction, int line, const LyricSyllable& syllable);
    bool SetLyricTextWithUndo(CEditTransaction& transaction, int line, const CString& text, char separator);
    bool InsertLyricLine(CEditTransaction& transaction, int line); ///< The verses from there on move down.
    void DeleteLyricLine(CEditTransaction& transaction, int line); ///< The verses after it move up.

    // Edits: Edits/VerticalEventEdits.cpp

    void SetGraceWithUndo(CEditTransaction& transaction, Grace kind);
    /// The markers of the spanners that begin or end at it go along.
    bool SetPositionWithUndo(CEditTransaction& transaction, int32_t newPosition) override;
    int32_t CheckPosition(int32_t wanted) const override;
    /// See CDurationChunk::MoveSpannerStarts and MoveSpannerEnds.
    void MoveSpannerEndsBefore(CEditTransaction& transaction, int32_t target, bool anyMeasure, bool keepEarlier);
    void MoveSpannerEndsAfter(CEditTransaction& transaction, int32_t target, bool anyMeasure, bool keepLater);
    void NudgeSpannerEnds(CEditTransaction& transaction); ///< Brings those markers right beside it.
    bool DeleteWithUndo(CEditTransaction& transaction) override;

    /// Puts each chunk into the voice that it continues best. Slurs, trills and tuplets follow their first chunk.
    void AssignVoices(CEditTransaction& transaction, VoiceChoice choice);
    void ReorderVoicesWithUndo(CEditTransaction& transaction, const VoiceOrder& order); ///< and brings these along
    /// Fixes the chunk that the user has put into this voice, and frees those that it has pushed out of theirs.
    void FollowVoiceChange(CEditTransaction& transaction, int voice);
    void SeparateVoices(CEditTransaction& transaction); ///< The first two selected voices change sides.
    void SplitVoices(CEditTransaction& transaction);    ///< Each selected voice gets an event of its own.
    /// Moves one voice into a new event at another place of the bar.
    CVerticalEventChunk& MoveToOwnEvent(CEditTransaction& transaction, CDurationChunk& voice, int32_t place);
    bool CanMergeWith(const CVerticalEventChunk& other) const;
    // These two move as many voices as fit, but never two stems of one beam into one event.
    void MergeVoicesInto(CEditTransaction& transaction, CVerticalEventChunk& other);
    void MoveSelectedVoicesTo(CEditTransaction& transaction,
                              CVerticalEventChunk& other); ///< The last takes the lyrics.
    void DeleteEmptyVoices(CEditTransaction& transaction);

    void TransposeSelected(CEditTransaction& transaction, int steps, int staves);
    void ToggleSelectedHalfBeams(CEditTransaction& transaction);
    void ToggleSelectedArticulation(CEditTransaction& transaction, ArticulationKind kind, bool above); ///< Sets it.
    void ResetSelectedArticulations(CEditTransaction& transaction); ///< Also deletes their slurs.
    void SetHeadKindOfMatching(CEditTransaction& transaction, const CNoteChunk* model, uint8_t kind);
    void SetSelectedHeadKind(CEditTransaction& transaction, uint8_t kind);
    void RelinkTies(CEditTransaction& transaction);
    /// Gives the notes of a tablature the strings on which they are easiest to play. Those that find no string left are
    /// deleted, the highest first.
    void RelayoutTablature(CEditTransaction& transaction);
    void SetVelocity(CEditTransaction& transaction, int32_t velocity);
    void SetRelativeVelocity(CEditTransaction& transaction, int32_t played);

    // On the page: Drawing/ChordDrawing.cpp
    void AddHandleRects(HitItemList& items, int32_t x, int32_t unit, uint32_t flags) override;
    void AddDisplayItems(PaintItemList& handles, const HitItem& item) override;
    void Draw(ScoreDrawContext& context, const HitItem& item, uint32_t drawFlags, bool withChildren) const override;
    void AddLyricsPaintItem(PaintItemList& handles); ///< Adds the handle that moves all verses of the staff line.

    // CChunk
    bool IsNonEmpty() const override { return CountVoices() > 0; }
    CChunk* FindChild(int32_t id) const override;
    bool HasSelection(RecordTag wanted) const override;
    bool GetSelectionState() const override { return HasSelection(0); }
    void ClearHighlight() override;
    bool IsCommandEnabled(const HitItem& item, const ToolQuery& tool) const override;

    // CScoreObject
    void Deselect() override;
    void SetMarked(bool on) override;
    bool UpdateMarked() override;
    void ReadBody(CEnfInStream& stream) override;
    void ResolveLinks(LoadedObjects& loaded) override;
    void Recalculate() override { PlaceVoices(); }
    void AfterLoad(ScoreObjectList& removed) override;
    void CollectInto(ScoreObjectList& list) override;

protected:
    void WriteBody(CEnfOutStream& stream, bool markedOnly) const override;
    void WriteTrailer(CEnfOutStream& stream, bool markedOnly) const override;

private:
    enum LinkRow : size_t
    {
        VoiceIds = 1,
        ArpeggioId
    };

    /// Events under one line of arpeggios move together.
    std::vector<CVerticalEventChunk*> CollectArpeggioPartners() const;
    int32_t CheckOwnPosition(int32_t wanted) const;
    bool MoveWithMarkers(CEditTransaction& transaction, int32_t newPosition);
    void TrimLyrics();
    std::vector<CChunk*> GetChildren() const;

    std::array<std::unique_ptr<CDurationChunk>, VoiceCount> voices;
    std::unique_ptr<CArpeggioChunk> arpeggio;
    static inline const std::vector<LyricSyllable> NoLyrics;
    std::unique_ptr<std::vector<LyricSyllable>> lyrics; ///< null for none, as at most events of a large score
    int32_t time = 0;
    int32_t timeShift = 0;
    int editedLyricLine = -1;
    Grace graceKind = NoGrace;
};

/// Makes an event without voices: give it some with GetOrInsertStem or InsertRest.
CVerticalEventChunk& InsertVerticalEvent(CEditTransaction& transaction, CMeasure& measure, int32_t position);

} // namespace vx
