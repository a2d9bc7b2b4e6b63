#pragma once

#include "Framework/Core/String.h"
#include "Score/Layout/DocumentPageSetup.h"
#include "Score/PageImageList.h"
#include "Score/ScoreObject.h"
#include "Score/Staff.h"

#include <array>
#include <functional>
#include <memory>
#include <set>
#include <vector>

namespace vx {

class CBarlineChunk;
class CEditTransaction;
class CEnfOutStream;
class CProgressInterface;
class CScore;
class CScoreDocument;
class CSystem;
class CSystemManager;
class IPropertiesOwner;
class PasteContext;
class ScoreDrawContext;
class ScorePage;
class SystemLine;
struct CRect;
struct ItemPools;
class PlayOrder;
struct NewPartIds;
struct NewScoreParams;
struct ScoreViewState;
struct SystemLayout;

/// What the user chose in "Unify Score".
struct UnifyOptions
{
    enum Keys
    {
        LeaveKeys,
        KeysOfFirstMeasure, ///< Each staff keeps the key that it begins with until most staves change theirs.
        KeysOfTopStaff      ///< All staves change their keys with the top one.
    };
    Keys keys = LeaveKeys;
    bool timeSignatures = false;           ///< Only the first one stays.
    bool clefs = false;                    ///< Only the first one of each staff stays.
    const CSystem* spacingModel = nullptr; ///< All bars get its sizes and spaces; null leaves theirs.
};

/// The music of one player or group, laid out on pages of its own. The score owns it; it owns its system manager, which
/// has the bars and the staves.
class CPart : public CScoreObject
{
public:
    explicit CPart(int32_t id);
    ~CPart() override;

    /// Returns null while the part belongs to no score.
    CScore* GetScore() const { return score; }
    void AttachToScore(CScore* newScore) { score = newScore; }
    int GetIndex() const { return index; } ///< The score keeps this up to date.
    void SetIndex(int newIndex) { index = newIndex; }

    CSystemManager& GetSystemManager() const { return *systemManager; }

    // Both give a new part one staff and one bar.
    void InitDefault(CScore& newScore);
    void InitWithIds(CScore& newScore, const NewPartIds& ids);

    /// Returns a copy with new ids from the target's document. It belongs to no score yet.
    std::unique_ptr<CPart> Clone(CScore& target, bool markedOnly = false) const;
    /// Moves the other part's bars and page images to the end of this one. The other keeps its staves, without bars.
    /// It may belong to another document, such as one that a thread had for itself: what it brings then gets new ids.
    void AppendPart(CPart& other, bool matchStavesFromBottom);
    void MoveIdsTo(CScoreDocument& document); ///< before it leaves its score for that of the other document

    // Operations find their objects with these. They return null for an unknown id.
    CBarlineChunk* FindBarlineById(int32_t barlineId) const;
    CStaff* FindStaffById(int32_t staffId) const;
    CSystem* FindBarById(int32_t barId) const;

    // Numbered settings
    enum Param
    {
        ShowTitle,
        ShowComposer,
        TitleOffset,
        ComposerOffset
    };
    int32_t GetParam(Param param) const;
    void SetParam(Param param, int32_t value);

    const IPropertiesOwner& GetProperties() const; ///< the settings of its document
    /// Into how many parts a quarter note must be divided to express all its lengths: MeasureTiming.cpp.
    int32_t GetDivisions() const;

    void DeselectAll();
    void UnhighlightAll();

    // Pages: Layout/Pagination.cpp. Each pagination deletes all pages, with their lines and items.

    void Relayout(); ///< paginates it for the view mode of its score
    void Paginate(bool singleLine);
    /// Lets a function look at the pages that the part has on paper, also in the long view. The line of that stays:
    /// the user's edits hold it.
    void VisitPaper(const std::function<void()>& visit);
    struct LineToFill
    {
        int firstBar;
        int32_t width; ///< that its bars share
    };
    /// Returns the line that this bar will stand in, with the bars before it as they are now.
    LineToFill FindLineToFill(int barIndex);
    /// True before the first pagination, and when bars or staves came or went since the last: the lines may then hold
    /// some that are gone. CScore::UpdateLayout mends that.
    bool NeedsPagination() const { return needsPagination; }
    void InvalidatePages() { needsPagination = true; }

    // Null where there is none
    const std::vector<std::unique_ptr<ScorePage>>& GetPages() const { return pages; }
    int GetPageCount() const { return static_cast<int>(pages.size()); }
    ScorePage* GetPage(int pageIndex) const;
    ScorePage* FirstPage() const { return GetPage(0); }
    ScorePage* LastPage() const { return GetPage(GetPageCount() - 1); }
    std::vector<SystemLine*> CollectLines() const; ///< of all pages
    SystemLine* FindSystemLineOfBar(const CSystem& bar) const;
    SystemLine* FindSystemLineByBarNumber(int32_t number) const;
    ItemPools& GetItemPools() const { return *itemPools; }
    /// Draws the pages that reach into the clip rectangle, which is in device pixels.
    void DrawPages(ScoreDrawContext& context, const ScoreViewState* view, const CRect& clip) const;

    // Edits of the layout: Edits/PartLayoutEdits.cpp

    // These three end with a pagination.
    void SetBarsPerLine(CEditTransaction& transaction, int firstBar, int lastBar, int barsPerLine);
    void AppendLines(CEditTransaction& transaction, int lineCount, int barsPerLine);
    void SetPageSetupWithUndo(CEditTransaction& transaction, const DocumentPageSetup& setup, bool keepLineBreaks);
    void ScalePageSetup(CEditTransaction& transaction, int percent);
    void ResetIndents(CEditTransaction& transaction, int32_t firstIndent);
    /// The gaps that fill the pages make way for it. It paginates.
    void SetSpacing(CEditTransaction& transaction, int32_t linePadding, int32_t spaceAbove, int32_t spaceBelow);
    void SetStaffLineSpacing(CEditTransaction& transaction, int32_t staffSpace);
    void RespaceAllBars(CEditTransaction& transaction); ///< in Layout/BarSpacer.cpp
    /// Leaves the settings of each line to its first bar alone.
    void UnifyLineLayouts(CEditTransaction& transaction);
    /// Empties and hides the staff in every line that starts at this bar or later.
    void DeleteStaffFromLines(CEditTransaction& transaction, const CStaff& staff, int firstBar);

    /// Fills the list with the bars as they are played: PlayOrder.cpp.
    void BuildPlayOrder(PlayOrder& order) const;

    // Edits
    void SetParamWithUndo(CEditTransaction& transaction, Param param, int32_t value);
    void RenameWithUndo(CEditTransaction& transaction, const CString& newName);
    CStaff* InsertStaffWithUndo(CEditTransaction& transaction, int index, CStaff::Kind kind,
                                const CStaff* templateStaff);
    /// Takes the part out of the score, within a step that the caller has opened.
    void DeleteWithUndo(CEditTransaction& transaction);
    void UpdateStaffBracketing(CEditTransaction& transaction); ///< Closes the groups that have lost an outer staff.
    void RemoveEmptyOssiaStaves(CEditTransaction& transaction);
    /// Also deletes the bars that this leaves empty. The titles of the first page, and its copyright, stay there unless
    /// the part is selected wholly.
    void DeleteSelection(CEditTransaction& transaction);
    bool IsSelectedWholly() const;                        ///< in measures, with all that shows
    void ExpandMultiRests(CEditTransaction& transaction); ///< Each becomes so many bars with whole rests.
    // These two trim a copy. A part always keeps a bar and a staff.
    /// Their clefs and keys go on in the next bar. A whole piece may end with empty bars, such as those of a worksheet.
    void RemoveEmptyEdgeBars(CEditTransaction& transaction, const CSystem* lastOfPiece = nullptr);
    /// See CStaff::TakeOutWithUndo.
    void RemoveEmptyStaves(CEditTransaction& transaction, const std::set<const CStaff*>& kept = {});
    /// Makes its bars anew in a part of another score, from that bar on: Edits/PartPaste.cpp. Each staff goes to the
    /// next free one with its instrument, or to a new one.
    void PasteInto(CEditTransaction& transaction, CPart& target, int barIndex, PasteContext& context);
    /// Gives each staff the instrument that the map has in the place of its present one.
    void RemapInstruments(CEditTransaction& transaction, const std::vector<int>& newIndices);
    /// Always drops the keys and clefs that change nothing, and then does what the options say.
    void UnifyScore(CEditTransaction& transaction, const UnifyOptions& options);
    /// Fills a new part of one empty bar: Templates/NewScore.cpp.
    void BuildFromStructure(CEditTransaction& transaction, const NewScoreParams& params, const SystemLayout& layout,
                            const DocumentPageSetup& setup);

    // After recognition and import: Finishing/PartFinishing.cpp
    /// Turns bars of loose symbols into music: chords, voices, endings, kinds of staves, instruments and names.
    void FinishRecognition(CProgressInterface& progress);
    /// Gives the other staff of each grand staff hidden copies of the dynamics: see Edits/SharedDynamics.h. Then the
    /// music goes on behind each sf as loud as before it.
    void ShareGrandStaffDynamics(CEditTransaction& transaction);

    // CScoreObject
    void SetMarked(bool on) override;
    bool UpdateMarked() override;
    void ReadBody(CEnfInStream& stream) override;
    void ResolveLinks(LoadedObjects& loaded) override;
    void Recalculate() override;
    void CollectInto(ScoreObjectList& list) override;
    /// Writes the part and all that is in it. With markedOnly it leaves out the elements that are not marked.
    void Write(CEnfOutStream& stream, bool markedOnly) const;

    CString name;
    bool showTitle = false; ///< Title and composer stand on the first page.
    bool showComposer = false;
    int32_t titleOffset = 0; ///< In 1/360 mm.
    int32_t composerOffset = 0;
    DocumentPageSetup pageSetup;
    PageImageList pageImages;

private:
    enum LinkRow : size_t
    {
        StaffIds = 1,
        BarIds
    };

    /// The first half of a pagination: enough to see which bars share a line, and how wide it is.
    void BreakIntoPages(bool singleLine);

    CScore* score = nullptr;
    int index = 0;
    // In this order: what is named later goes first.
    std::unique_ptr<CSystemManager> systemManager;
    std::unique_ptr<ItemPools> itemPools;
    std::vector<std::unique_ptr<ScorePage>> pages;
    bool needsPagination = true;
    mutable int lastFoundBar = 0; ///< Where FindBarById begins.
};

} // namespace vx
