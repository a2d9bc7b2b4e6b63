#pragma once

#include "Framework/Core/String.h"
#include "MIDI/Drums/DrumTrackPlan.h"
#include "Score/Instruments/InstrumentTable.h"
#include "Score/Layout/ETextStyleMgr.h"
#include "Score/ScoreObject.h"
#include "Score/ScoreUnits.h"
#include "Score/ScoreUpdates.h"

#include <array>
#include <map>
#include <memory>
#include <vector>

namespace vx {

class CEditTransaction;
class CEnfOutStream;
class CPart;
class CProgressInterface;
class CScoreDocument;
class DocumentPageSetup;
class ScoreDrawContext;
class ScorePage;
class SystemTemplateList;
struct NewScoreParams;
struct SystemLayout;

/// The tempo of a score until a mark changes it: so many beats a minute.
struct DefaultTempo
{
    int32_t beatUnit = duration::Quarter; ///< A duration code.
    int32_t dots = 0;
    int32_t beatsPerMinute = 100;
};

/// The ids of a new part and of what it begins with: one staff, one bar.
struct NewPartIds
{
    int32_t part;
    int32_t staff;
    int32_t bar;
    int32_t measure;
    int32_t startBarline;
    int32_t endBarline;
};

enum class ScoreLoadResult
{
    Loaded,
    WrongVersion, ///< The file is newer than the program, or too old for it.
    Corrupted,
    Cancelled
};
CString DescribeLoadResult(ScoreLoadResult result); ///< Returns what the user is told; empty when nothing failed.

/// The root of a document's score. The document owns it; it owns its parts.
class CScore : public CScoreObject
{
public:
    explicit CScore(CScoreDocument& document);
    ~CScore() override;

    CScoreDocument& GetDocument() const { return document; }

    // Files

    /// Reads a whole file into this new, empty score. Needs no window; may run on a worker thread while nobody else
    /// looks at the document. After a failure the score is of no use.
    ScoreLoadResult Load(CEnfInStream& stream, CProgressInterface* progress = nullptr);
    /// Loads behind a progress dialog, and tells the user when the file is refused.
    bool LoadWithDialog(CEnfInStream& stream);
    void Write(CEnfOutStream& stream);
    /// Reads a MusicXML file into a new part, behind a progress dialog, and tells the user when the file is refused.
    /// It is defined in the library of IO/, in ScoreImport.cpp.
    bool ImportMusicXml(const CString& path);

    // Parts, in the order of the score

    const std::vector<std::unique_ptr<CPart>>& GetParts() const { return parts; }
    CPart* FindPartById(int32_t partId) const; ///< Returns null for an unknown id.
    int IndexOfPart(const CPart& part) const;  ///< Returns -1 for a part of another score.
    CPart* FirstMarkedPart() const;
    int CountUpdatedMarkedParts();

    CPart& AddPart(std::unique_ptr<CPart> part, size_t position = SIZE_MAX);
    CPart& InsertPartAt(size_t position, const NewPartIds& ids);
    void RemovePartAt(size_t position);
    CPart* InsertPartWithUndo(CEditTransaction& transaction, size_t position);
    void DeletePartWithUndo(CPart& part, CEditTransaction& transaction);

    // New scores and parts: Templates/NewScore.cpp

    /// Fills this new, empty score as the user chose. False when the template is missing; the score is of no use then.
    bool CreateFromTemplate(NewScoreParams params, const SystemLayout& layout, const DocumentPageSetup& setup,
                            const SystemTemplateList& templates);
    CPart* InsertPartFromStructureWithUndo(CEditTransaction& transaction, size_t position, const NewScoreParams& params,
                                           const SystemLayout& layout, const DocumentPageSetup& setup);

    // Scores from recognised pages: Finishing/ScoreFinishing.cpp
    /// Takes the part of a page's score, which has a document of its own, as a new part or as the continuation of
    /// the last one.
    void MergePagePart(CScore& page, bool asNewPart, bool matchStavesFromBottom);
    void FinishRecognition(CProgressInterface& progress); ///< when all pages are in; ends with a pagination

    // Copies

    /// Returns a copy for another document, with one part or, given null, with all.
    static std::unique_ptr<CScore> CloneForDocument(const CScore& source, CScoreDocument& document,
                                                    const CPart* onlyPart);
    void CopySettingsFrom(const CScore& other); ///< Copies the instruments and the text styles.
    // Call these before music of another score comes in. They add the instruments or text styles that are missing, and
    // return for each of the other score's its index in this one.
    std::vector<int> MergeInstrumentTableWithUndo(CEditTransaction& transaction, const CScore& other);
    std::vector<int> MergeTextStylesWithUndo(CEditTransaction& transaction, const CScore& other);
    /// Gives the score other styles, in one step. For each present style the list has its index among those, or -1 when
    /// it goes: its texts get the default style. The selected texts get the last argument.
    void ChangeTextStylesWithUndo(CEditTransaction& transaction, const CETextStyleMgr& styles,
                                  const std::vector<int>& newIndices, int styleOfSelection);

    // Tempo

    const DefaultTempo& GetDefaultTempo() const { return defaultTempo; }
    int32_t GetDefaultQuarterTempo() const; ///< In quarter notes a minute.
    void SetDefaultTempo(const DefaultTempo& tempo);
    void SetDefaultTempoWithUndo(CEditTransaction& transaction, const DefaultTempo& tempo);
    void SetHalfNoteTempoForCutTime(CEditTransaction& transaction); ///< Does nothing unless the score begins in 2/2.

    // Drums

    const DrumTrackPlan& GetDrumTrackPlan() const { return drumTrackPlan; }
    /// Returns the part that carries the automatic drum track, or null.
    CPart* GetDrumPart() const { return drumPart; }
    void SetDrumTrack(const DrumTrackPlan& plan, CPart* part);
    void SetDrumTrackWithUndo(CEditTransaction& transaction, const DrumTrackPlan& plan, const CPart* part);

    // Numbered settings

    enum Param
    {
        LaidOutByRecognition
    };
    int32_t GetParam(Param param) const;
    void SetParam(Param param, int32_t value);
    void SetParamWithUndo(CEditTransaction& transaction, Param param, int32_t value);

    // Layout: Layout/Pagination.cpp

    enum ViewMode : int32_t
    {
        HorizontalView,
        VerticalView,
        FacingView,
        LongView ///< each part is one line on one page
    };
    ViewMode GetViewMode() const { return viewMode; }
    void SetViewMode(ViewMode mode); ///< paginates anew
    bool ShowsHiddenElements() const { return showsHiddenElements; }
    void ShowHiddenElements(bool on);

    /// Paginates one part or all. Whoever holds a page, a line or an item of it has to look it up again.
    void RelayoutParts(CPart* onlyPart = nullptr);
    /// Paginates the parts that have no pages yet, or whose bars or staves came or went since.
    void UpdateLayout();
    void RefreshPageLines(); ///< after edits that leave the bars where they are: the items are built anew

    const std::vector<ScorePage*>& GetPages() const { return pages; } ///< of all parts
    void CollectPages(); ///< for the parts, when theirs have changed; steps the layout counter
    /// Gives every part the paper, the templates and the mode of this setup. Pages from scans keep their own formats.
    void ApplyPageSetup(CEditTransaction& transaction, const DocumentPageSetup& setup, bool keepLineBreaks);
    /// Makes the music larger or smaller: bars, staves, and the user's own text styles. The paper stays.
    void ScaleWithUndo(CEditTransaction& transaction, int percent);
    /// Tells a context, whose page layout was just reset, where all pages and staff lines are.
    void RegisterPages(ScoreDrawContext& context);

    ScoreUpdates& GetUpdates() { return updates; }

    /// Views lay out anew when this differs from the value that they saw last. It is never 0.
    int32_t GetLayoutCounter() const { return layoutCounter; }
    void StepLayoutCounter();

    void CollectInto(ScoreObjectList& list) override; ///< Leaves out the score itself.

    CString title;
    CString composer;
    InstrumentTable instrumentTable;
    CETextStyleMgr textStyles;
    bool laidOutByRecognition = false; ///< True until the user resizes bars.

    // What the MIDI model keeps in the file: IScoreMidiLink::PrepareSaving brings it up to date.
    static constexpr uint16_t UnsetMidiValue = 0xFFFF;
    struct MidiValuePair
    {
        uint16_t first = UnsetMidiValue;
        uint16_t second = UnsetMidiValue;
    };
    std::array<MidiValuePair, 32> midiValues; ///< The left and right volumes of the output ports.
    uint32_t drumPan = 64;                    ///< This and the volume belong to the automatic drum track.
    uint32_t drumVolume = 100;

private:
    int32_t ReadScoreBody(CEnfInStream& stream); ///< Returns the id of the drum part.
    void WriteScoreBody(CEnfOutStream& stream) const;
    ScoreLoadResult LoadRecords(CEnfInStream& stream, CProgressInterface& progress);
    void TakeParts(LoadedObjects& loaded, const std::vector<int32_t>& partIds, int32_t drumPartId);
    void RenumberParts();

    CScoreDocument& document;
    ScoreUpdates updates; ///< outlives the measures that wait in it
    std::vector<std::unique_ptr<CPart>> parts;
    DefaultTempo defaultTempo;
    DrumTrackPlan drumTrackPlan;
    CPart* drumPart = nullptr;
    std::vector<ScorePage*> pages;
    int32_t layoutCounter = 1;
    ViewMode viewMode = VerticalView;
    bool showsHiddenElements = false;
};

} // namespace vx
