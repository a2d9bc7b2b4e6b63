#pragma once

#include "Framework/Core/String.h"
#include "MIDI/MidiInstrument.h"
#include "Score/Instruments/DrumSetMap.h"
#include "Score/ScoreObject.h"
#include "Score/ScoreUnits.h"

#include <array>
#include <memory>
#include <utility>
#include <vector>

namespace vx {

class CEditTransaction;
class CEnfOutStream;
class CLongChunkData;
class CMeasure;
class CMeasureChunk;
class CPart;
class CSystemManager;
class InstrumentTable;
class PasteContext;
struct InstrumentEntry;

/// One staff through the whole of its part: a measure in each bar, and what belongs to the staff as a whole.
///
/// The part's system manager owns the staff. The staff owns its spanners; its measures belong to their bars. The
/// instruments of its voices are held together with the document's list.
///
/// The groups say where their functions are. What only reads comes first, then the edits of the user.
class CStaff : public CScoreObject
{
public:
    enum Kind : uint8_t
    {
        Normal,
        OssiaAbove, ///< It stands directly above its normal staff.
        OssiaBelow
    };
    static constexpr int VoiceCount = VoicesOfStaff;
    static constexpr int32_t DefaultBracketing = 7;

    explicit CStaff(int32_t id);
    ~CStaff() override;

    // Where it stands: Staff.cpp

    CSystemManager& GetManager() const { return *manager; }
    CPart& GetPart() const;
    int GetIndex() const { return index; } ///< The manager keeps this up to date.
    void SetPlace(CSystemManager& newManager, int newIndex);
    int GetNormalIndex() const;        ///< Counts only the staves that are no ossias, and returns -1 for an ossia.
    int GetNumberOfInstrument() const; ///< The same, but counts only those with the same instrument.
    CStaff* GetNextStaff() const;
    CStaff* GetPrevStaff() const;

    // Its measures: Staff.cpp. They have the index of their bar. Outside the range these return null.

    const std::vector<CMeasure*>& GetMeasures() const { return measures; }
    CMeasure* GetMeasure(int barIndex) const;
    int IndexOfMeasure(const CMeasure& measure) const;       ///< Returns -1 for a measure of another staff.
    CMeasure* GetNextMeasure(const CMeasure* measure) const; ///< Given null, returns the first one.
    CMeasure* GetPrevMeasure(const CMeasure* measure) const;
    bool IsEmpty() const; ///< See CMeasure::IsEmpty.
    CMeasure* GetFirstVisibleMeasure() const;
    // Only the manager and the bars call these, to keep the staff's list in step with theirs.
    void SetMeasure(int barIndex, CMeasure* measure);
    void InsertMeasureSlot(int barIndex);
    void RemoveMeasureSlot(int barIndex);
    void SetMeasureCount(size_t count) { measures.resize(count); }

    // Along all its measures: StaffSearches.cpp

    // These begin behind or before an element, or at the end of the staff for null. They return null when there is
    // none.
    CMeasureChunk* FindNextChunkByTag(const CMeasureChunk* after, RecordTag wanted) const;
    CMeasureChunk* FindPrevChunkByTag(const CMeasureChunk* before, RecordTag wanted) const;
    bool HasVoice(int voice) const;
    bool HasSelection(RecordTag wanted) const;
    void MarkVoices(const std::vector<int>& voices, bool clearOthers); ///< See CMeasure::MarkVoices.

    // Names and instrument: Staff.cpp. A staff without names of its own has those of its instrument.

    CString GetName() const;
    CString GetShortName() const;
    const CString& GetOwnName() const { return name; } ///< Empty when the instrument's name is used.
    const CString& GetOwnShortName() const { return shortName; }
    void SetName(const CString& newName) { name = newName; }
    void SetShortName(const CString& newName) { shortName = newName; }

    const InstrumentTable& GetInstrumentTable() const;
    const InstrumentEntry& GetInstrumentEntry() const;
    int32_t GetInstrumentIndex() const { return instrumentIndex; }
    void SetInstrumentIndex(int32_t newIndex); ///< Ignores an index outside the table.
    /// Returns what plays a voice, 0 to 3. All voices of a percussion staff have the document's drum instrument.
    CMidiInstrument& GetVoiceInstrument(int voice);
    void SetVoiceInstrument(int voice, std::shared_ptr<CMidiInstrument> instrument);
    int GetVoiceProgram(int voice);
    /// CMidiInstrument::StaffProgram selects the program of the staff's instrument.
    void SetVoiceProgram(int voice, uint8_t program);
    const DrumSetMap& GetDrumSetMap() const { return drumSetMap; }
    void SetDrumSetMap(const DrumSetMap& map) { drumSetMap = map; }

    // Its kind, and the ossias that belong to it: Staff.cpp

    Kind GetKind() const { return kind; }
    void SetKind(Kind newKind) { kind = newKind; }
    bool IsOssia() const { return kind != Normal; }
    bool IsPercussion() const; ///< The clef that the staff begins with decides this.
    bool IsTablature() const;
    int CountOssiasBelow() const; ///< Returns -1 for an ossia.
    int CountOssiasAbove() const;
    CStaff* GetOssiaBelow(int number) const;
    CStaff* GetOssiaAbove(int number) const;
    std::vector<CStaff*> CollectWithOssias() const; ///< from the top; an ossia has only itself

    // Brackets: three groups of flags say which staves it is joined with on the left (StaffBracketing.h).

    int32_t GetBracketing() const { return bracketing; }
    void SetBracketing(int32_t flags) { bracketing = flags; }
    bool IsInGrandStaffWith(const CStaff& other) const; ///< One brace joins both.

    // Spanners, as slurs, beams and tuplets: Staff.cpp

    const std::vector<std::unique_ptr<CLongChunkData>>& GetSpanners() const { return spanners; }
    CLongChunkData* FindLongChunkData(int32_t spannerId) const;
    CLongChunkData& AddLongChunkData(std::unique_ptr<CLongChunkData> spanner, size_t listIndex = SIZE_MAX);
    size_t GetIndexOf(const CLongChunkData& spanner) const;
    std::unique_ptr<CLongChunkData> RemoveLongChunkData(CLongChunkData& spanner);
    void TakeSpanners(CStaff& other);

    // What is in force goes on from measure to measure: Staff.cpp. Call these when a clef or a key comes or goes.

    void ChainClefs();
    void ChainKeySignatures();
    void ChainDynamics();   ///< Measures do it themselves when a mark comes or goes.
    void ChainSignatures(); ///< all three
    /// After a bar came or went: goes on from its index only as far as that changes anything.
    void ChainSignaturesFrom(int bar);
    // ChainClefs does nothing between these two, which saves time when many clefs change.
    bool SuspendUpdates() { return std::exchange(autoUpdate, false); } ///< Returns whether they went on until now.
    void ResumeUpdates();
    /// The same when a clef has only gone from one bar to another.
    void ResumeUpdates(int from, int to);

    // Edits of the staff as a whole: Edits/StaffEdits.cpp

    void SetNamesWithUndo(CEditTransaction& transaction, const CString& newName, const CString& newShortName);
    void SetTemplateWithUndo(CEditTransaction& transaction, int32_t newIndex);
    void SetVoiceInstrumentWithUndo(CEditTransaction& transaction, int voice, uint8_t program);
    void SetDrumSetWithUndo(CEditTransaction& transaction, const DrumSetMap& map);
    void SetBracketingWithUndo(CEditTransaction& transaction, int32_t flags);
    void DeleteSpannersWithUndo(CEditTransaction& transaction);
    /// With its ossias. False for the last staff of a part that is no ossia: that stays.
    bool DeleteWithUndo(CEditTransaction& transaction);
    /// Alone, and with what others have of it. Their notes that stand on it go on looking there, as those of a copy
    /// may.
    void TakeOutWithUndo(CEditTransaction& transaction);
    void SetPanWithUndo(CEditTransaction& transaction, int pan); ///< From 0 to 127, for all voices from the start.
    void ClearWithUndo(CEditTransaction& transaction);           ///< Empties and hides it, with its ossias.
    /// The ossias of a kind are numbered from the top; one more than it has is made, in the sizes of the model.
    CStaff* GetOrCreateOssia(CEditTransaction& transaction, Kind ossiaKind, int number, const CStaff& model);

    // Edits of its spanners: Edits/SpannerEdits.cpp and TupletEdits.cpp

    void ValidateSpanners(CEditTransaction& transaction);         ///< Deletes those that lack an end.
    void DeleteIncompleteSpanners(CEditTransaction& transaction); ///< Deletes beams with fewer than two stems.
    void RefreshTrillsAndTuplets(CEditTransaction& transaction);  ///< Fits those that were recognised to their notes.
    void RecreateSpanners(CEditTransaction& transaction);         ///< after measures went to other staves

    // Making another kind of staff of it: Edits/StaffConversion.cpp. Its clefs go, and chords keep their sound.

    /// The tuning has the MIDI keys of the open strings from the highest down, or is empty for the usual one. A
    /// tablature keeps its frets, and so changes its sound, unless they are to be chosen anew. Returns false when the
    /// strings don't reach some notes, which sound in another octave then.
    bool ConvertToTablatureWithUndo(CEditTransaction& transaction, int stringCount, const std::vector<uint8_t>& tuning,
                                    bool chooseFretsAnew);
    void
    ConvertFromTablatureWithUndo(CEditTransaction& transaction);     ///< Also makes a percussion staff an ordinary one.
    void ConvertToPercussionWithUndo(CEditTransaction& transaction); ///< Here the notes keep their places.

    // Edits of all its measures, or of those from one bar to another: Edits/StaffMeasureEdits.cpp

    void SetMeasureSizes(CEditTransaction& transaction, int32_t above, int32_t below, int32_t staffSpace);
    void SetLineSpacingRange(CEditTransaction& transaction, int32_t staffSpace, int firstBar, int lastBar);
    void SetLineLayoutRange(CEditTransaction& transaction, int firstBar, int lastBar, int32_t lineCount,
                            int32_t bottomLine, uint32_t hiddenLines);
    void SetAllMeasuresVisibleWithUndo(CEditTransaction& transaction, bool on);
    void ShowMeasuresWithUndo(CEditTransaction& transaction, int firstBar, int lastBar, bool withRests);
    void RemoveRedundantClefs(CEditTransaction& transaction);
    void RemoveRedundantKeySignatures(CEditTransaction& transaction);
    // The clef, or the key, of its first visible measure becomes its only one.
    void ResetClefs(CEditTransaction& transaction);
    void ResetKeySignatures(CEditTransaction& transaction);
    // For a staff that begins with hidden measures: they take over what its first visible one has.
    void FixStartOfStaff(CEditTransaction& transaction);           ///< the clef and the key
    void FillLeadingHiddenMeasures(CEditTransaction& transaction); ///< the sizes
    /// Shows an ossia staff where it has an ossia, and empties and hides it elsewhere. False when it has none at all.
    bool CleanUpOssia(CEditTransaction& transaction);
    void FixEdgeSpanners(CEditTransaction& transaction); ///< See Edits/MeasureStructureEdits.h.

    // Pasting: Edits/PartPaste.cpp

    /// Makes its measures and spanners anew on a staff of another score, which also gets its names and its instrument.
    /// Bars that are missing there are appended.
    void PasteInto(CEditTransaction& transaction, CStaff& target, int barIndex, PasteContext& context);
    /// Makes those spanners anew whose measures or notes the context has seen pasted.
    void PasteSpannersInto(CEditTransaction& transaction, CStaff& target, PasteContext& context) const;

    // Marked for a copy, and stored: Files/StaffRecord.cpp

    void SetMarked(bool on) override;
    bool UpdateMarked() override;
    void ReadBody(CEnfInStream& stream) override;
    void ResolveLinks(LoadedObjects& loaded) override;
    void Recalculate() override;
    void CollectInto(ScoreObjectList& list) override;         ///< Leaves out the measures, which their bars collect.
    void Write(CEnfOutStream& stream, bool markedOnly) const; ///< Also writes its spanners.

private:
    enum LinkRow : size_t
    {
        SpannerIds = 1
    };

    void ReadVoice(CEnfInStream& stream, int voice);
    void WriteVoice(CEnfOutStream& stream, int voice) const;
    void ChainClefsFrom(int bar);
    void ChainKeySignaturesFrom(int bar);
    void ChainDynamicsFrom(int bar);

    CSystemManager* manager = nullptr;
    int index = -1;
    std::vector<CMeasure*> measures;
    std::vector<std::unique_ptr<CLongChunkData>> spanners;
    Kind kind = Normal;
    int32_t instrumentIndex = 0;
    CString name;
    CString shortName;
    int32_t bracketing = DefaultBracketing;
    /// Each is made when it is first asked for.
    std::array<std::shared_ptr<CMidiInstrument>, VoiceCount> voiceInstruments;
    int soloVoice = CMidiInstrument::NoVoice; ///< Kept from reading until the instruments are in the document's list.
    DrumSetMap drumSetMap;
    bool autoUpdate = true;
};

} // namespace vx
