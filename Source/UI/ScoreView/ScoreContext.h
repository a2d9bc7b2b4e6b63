#pragma once

#include "Resources/ResourceTables.h"
#include "Score/Chunks/Spanners/LongChunkData.h"
#include "Score/Drawing/NoteEntryCursor.h"
#include "Score/Drawing/ScoreDrawContext.h"
#include "Score/Operations/ScoreAtomOperation.h"
#include "UI/ScoreView/NotationPicture.h"
#include "UI/ScoreView/PageImageCache.h"
#include "UI/ScoreView/ScoreSelection.h"

#include <memory>
#include <optional>

namespace vx {

class CDC;
class CEditTransaction;
class CNoteBaseChunk;
class CScore;
class CVerticalEventChunk;
class CVexmora4View;
class ControllerCurves;
class HandleDrag;
class PaletteManager;
class ScoreTyping;
class SpannerTool;
class SystemLine;
struct ToolQuery;

/// Does the work of one view of a score, which owns it: it knows where the pages lie at the view's zoom, which page,
/// line and staff are current, what is under the mouse and what is selected. The tools and commands in Editing/ turn
/// what the user does into edits.
///
/// Every layout makes new pages, lines and items, so places are kept as indices. CVexmora4View::GetContext hands it out
/// in step with the layout. An edit goes like this:
///
///     {
///         const EditLevel step(context.GetTransaction(), undo::BeamNotes);
///         ...
///     }
///     context.RefreshIfChanged();   // from here on, what was looked up in the old layout is gone
///     context.NotifyViews();
///
/// A ViewPosition is a point of the canvas, on which all pages lie; so are other points and rectangles, in pixels.
class ScoreContext
{
public:
    ScoreContext(CScore& score, CEditTransaction& transaction, CVexmora4View& view);
    ~ScoreContext();

    CVexmora4View& GetView() const { return view; }
    CScore& GetScore() const { return score; }
    CEditTransaction& GetTransaction() const { return transaction; }
    ScoreDrawContext& GetDrawContext() { return drawContext; }
    ScoreTyping& GetTyping() const { return *typing; }
    ControllerCurves& GetCurves() const { return *curves; }

    // Keeping in step with the layout: ScoreContext.cpp

    void SetZoom(double factor);
    /// Looks its places up again when the score was laid out since. False when it has no page with music.
    bool KeepInStep();
    void RefreshIfChanged();  ///< Lays the current part out anew, and keeps in step.
    void RelayoutPageLines(); ///< For edits on the current page that leave the bars where they are.
    void NotifyViews();       ///< Has all views of the document show it anew.
    void InvalidateViews();   ///< Only this window, with its rulers.

    ViewPosition PositionAt(CPoint pixel) const;
    bool IsHiddenMode() const; ///< New symbols are hidden, and hidden ones are shown.
    bool IsPlaying() const;
    bool IsPrintPreview() const { return showsPrintPreview; }
    bool MayEdit() const { return !IsPlaying() && !IsPrintPreview(); }

    bool showsPrintPreview = false;
    bool frameDialogOpen = false;   ///< A dialog steps through the lines; the current one is singled out.
    bool spacingDialogOpen = false; ///< That dialog is the one for spacing.
    int currentVoice = 2;           ///< From 1: what the voice tool gives to the stems that are clicked.

    // The current place: ScoreContextPosition.cpp. Pages are counted over all parts.

    CPart& GetActivePart() const { return *currentPart; }
    ScorePage& GetCurrentPage() const { return *currentPage; }
    SystemLine& GetCurrentSystemLine() const { return *currentSystemLine; }
    StaffLine* GetCurrentStaffLine() const { return currentStaffLine; } ///< Null in a line that shows no staff.
    int GetPageIndex() const { return pageIndex; }
    bool IsLastPage() const;
    bool SetPageIndex(int index); ///< Kept within the pages. Returns whether it has changed.
    void SetCurrentStaffLine(StaffLine& staffLine);

    /// Makes the page and the nearest staff current, and finds the item that the tool would work on there. With
    /// `picks`, that is any item whose symbol the user can take as the next tool.
    void TrackMouse(const ViewPosition& position, bool picks = false);
    HitItem* GetHotItem() const; ///< The item under the mouse. Null when there is none, or it has gone since.
    void ClearHotItem();
    /// A new note makes others move, and often moves itself. As long as the mouse only goes up or down from there, it
    /// means the chord that it has begun.
    void NoteWasPutAt(const CVerticalEventChunk& event, int32_t x);
    bool WasJustPut(const CVerticalEventChunk& event, int32_t x) const; ///< The mouse has not gone elsewhere since.
    void NoteWasTakenBack();                                            ///< The chord before it goes on.

    bool IsOnPage(const ViewPosition& position) const;
    // Where a y lies on the current staff line; optionally, on the one above or below when it is nearer to that
    int NotePositionUnder(const ViewPosition& position, bool allowNeighbour = false);
    int HeightUnder(const ViewPosition& position, bool allowNeighbour = false);
    int PrintedHeightUnder(const ViewPosition& position); ///< for texts and the like: see PrintedHeights
    /// On the current staff line. Beside it, nothing or, with `clamp`, a position beyond its outer measure.
    std::optional<MeasurePosition> FindPlaceAt(int32_t x, bool clamp = false) const;

    CSize GetPageSize() const;    ///< Of the current page, in layout units.
    CPoint GetPageOrigin() const; ///< In layout units.
    CRect GetPageRect() const { return drawContext.GetPageRect(pageIndex); }
    CSize GetLayoutExtent() const;
    /// The current page while a good deal of it is in the window, otherwise the one of which most is.
    int FindPageToStayOn(const CRect& window) const;

    const PageImage* GetPageImageInfo() const; ///< Null when the current page was not scanned.
    struct ImagePoint
    {
        int page; ///< Among the images of the part.
        CPoint pixel;
    };
    std::optional<ImagePoint> ImagePointAt(CPoint pixel) const; ///< Where the current staff was recognised.

    // Going elsewhere, and scrolling there: ScoreContextNavigation.cpp

    enum class Stride
    {
        Line,
        Page,
        Part
    };
    bool CanGo(Stride stride, bool forward) const;
    void Go(Stride stride, bool forward);
    void GoToLine(const SystemLine& line);
    void ScrollToCurrentLine();
    void ScrollToBar(const CSystem& bar); ///< Of the current line, which may be longer than the window.
    /// Makes the item's staff current, and scrolls only as far as needed to show it. With `anyStaff` it is enough that
    /// the item's line is current and some of its staves show.
    void ScrollToItem(const HitItem& item, bool samePartOnly, bool anyStaff = false);

    // Drawing: ScoreContextDrawing.cpp

    /// The notation, from a picture that is kept, and over it all that follows the mouse.
    void Paint(CDC& device, const CRect& window);
    void DropPicture() { picture.Drop(); }
    void Draw(CDC& device, const CRect& clip); ///< Only the notation.
    void DrawPageImages(CDC& device, const CRect& clip);
    void ReleasePageImages() { pageImages.Clear(), scansBehind.Clear(); }
    void CopyRegionAsPicture(const CRect& region); ///< To the system's clipboard. An empty one leaves that alone.

    void UpdateNoteCursor(CPoint pixel);
    void HideNoteCursor();
    const NoteEntryCursor& GetNoteCursor() const { return noteCursor; }

    // Playing: ScoreContextPlayback.cpp

    void ShowSoundingNote(const CNoteBaseChunk& note, bool on); ///< With the notes that are tied to it.
    void ClearSoundingNotes();
    void PlayPreview(const CNoteBaseChunk& note); ///< Once the running edit is over.

    // The selection: ScoreContextSelection.cpp

    ScoreSelection GetSelection() const; ///< Of the current part.
    const CRect& GetSelectionBounds() const { return selectionBounds; }
    ScoreSelection SelectRange(int firstBar, int lastBar, int staff); ///< -1 stands for the first, the last, or all.
    void SelectNotesOfMeasures(); ///< Of those that are selected, for what changes notes.
    void SetSelectionBoundsToPage() { selectionBounds = GetPageRect(); }
    void ClearSelection(bool all); ///< Ends the rubber band; with `all`, nothing stays selected either.
    /// For symbols that reach over several notes. They are made when the button is let go.
    void BeginRangeBand(const ViewPosition& position) { BeginBand(Drag::RangeSymbol, position); }
    bool HasRubberBand() const { return selectionRect.has_value(); }

    // The mouse: ScoreContextPointer.cpp. The keys are bits of held::.

    void OnLeftButtonDown(CPoint pixel, uint32_t keys);
    void OnLeftButtonUp(CPoint pixel);
    void OnRightButtonDown(CPoint pixel, uint32_t keys);
    void OnRightButtonUp(CPoint pixel);
    void OnMouseMove(CPoint pixel, uint32_t keys);
    void OnMouseLeave();
    bool IsDragging() const { return drag != Drag::None; }
    void EndDrag(); ///< When no release is going to come. What has been dragged so far stays, as one step.
    /// Takes back what has been dragged. Returns false when nothing was; a rubber band only ends.
    bool CancelDrag();
    void ShiftSelectedNotes(int steps);

private:
    enum class Drag
    {
        None,
        SelectItems,
        SelectMeasures,
        RangeSymbol,
        ZoomIn,
        ZoomOut,
        Handle,
        Stroke ///< On the curves of velocity or tempo.
    };

    /// Finds an item again among those of the current staff line. The address is only compared.
    struct ItemKey
    {
        const HitItem* address = nullptr;
        int32_t chunkId = 0;
        uint32_t flags = 0;
    };

    void Resync();
    void FindCurrentPlace();
    StaffLine* FindOtherStaffToNudge(const ViewPosition& position);
    StaffLine* FindStaffLineFor(const ViewPosition& position, const ToolQuery& tool);
    // For what is put between two staves
    struct DistancesToStaff ///< In layout units, to what it has right above or below the point.
    {
        int64_t toHead;  ///< To its lines, or to a tempo, a letter or the name of a chord over them.
        int64_t toNotes; ///< To its lines, notes or rests.
        int64_t toAll;
    };
    enum Width
    {
        Nearby,
        WholeLine
    };
    DistancesToStaff DistancesTo(StaffLine& staffLine, const ViewPosition& position, Width width = Nearby);
    bool IsSungBy(StaffLine& upper, StaffLine& lower, const ViewPosition& position);
    bool BelongsToLower(StaffLine& upper, StaffLine& lower, const ViewPosition& position);
    bool IsDynamicOfLower(StaffLine& upper, StaffLine& lower, const ViewPosition& position);
    bool IsTextOfLower(StaffLine& upper, StaffLine& lower, const ViewPosition& position);
    std::optional<int32_t> DistanceToTextInRow(StaffLine& staffLine, const ViewPosition& position);
    const HitItem* FindItemOn(StaffLine& staffLine, const ViewPosition& position, const ToolQuery& tool);
    const HitItem* FindItemAround(StaffLine& nearest, const ViewPosition& position, const ToolQuery& tool);
    const HitItem* FindChordBegunAt(int32_t x, const HeightOnPage& height, const ToolQuery& tool);
    void SetHotItem(const HitItem* item);
    const SystemLine* FindLineToGoTo(Stride stride, bool forward) const;

    NotationLook GetLook() const;
    void DrawPages(CDC& device, const CRect& clip, const NotationLook& look, bool forClipboard);
    void DrawOverlays(CDC& device, const CRect& window);

    std::vector<CChunk*> CollectSoundingNotes() const;

    void BeginBand(Drag kind, const ViewPosition& position);
    StaffLine& FindFramedStaff();
    ScoreSelection CollectInBand();
    ScoreSelection CommitPendingSelection(); ///< What is in the rubber band becomes the selection.

    bool WaitsForMusic(); ///< While it plays the mouse changes nothing, and the status bar says so.
    void UseTool(const ViewPosition& position, uint32_t keys);
    void ChangeVoiceOfHotItem();
    void FollowMouse(const ViewPosition& position, uint32_t keys);

    CScore& score;
    CEditTransaction& transaction;
    CVexmora4View& view;
    PaletteManager& palette;
    ScoreDrawContext drawContext;

    int32_t seenLayoutCounter = 0; ///< 0 makes it look again.
    int pageIndex = 0;
    int lineIndex = 0;
    int staffLineIndex = 0;
    // They follow from the indices.
    CPart* currentPart = nullptr;
    ScorePage* currentPage = nullptr;
    SystemLine* currentSystemLine = nullptr;
    StaffLine* currentStaffLine = nullptr;
    ItemKey hotItem;
    /// Where it was put, and where spacing has moved its head.
    std::pair<int32_t, int32_t> FindPlacesOfBegunChord() const;
    struct BegunChord
    {
        ScoreIdPath event;
        int32_t x; ///< Of the click.
    };
    std::optional<BegunChord> begunChord;
    std::vector<BegunChord>
        earlierChords; ///< as it was before each of the last notes, without a way of the mouse between

    NotationPicture picture;
    PageImageCache pageImages;
    PageImageCache scansBehind{PageImageCache::FaintInk};
    NoteEntryCursor noteCursor;
    std::vector<ScoreIdPath> soundingNotes;

    Drag drag = Drag::None;
    std::optional<CSelectionRect> selectionRect;
    bool bandPicks = false; ///< Control is held: the rubber band takes whatever it touches.
    CRect selectionBounds;

    const std::unique_ptr<ScoreTyping> typing;
    const std::unique_ptr<HandleDrag> handleDrag;
    const std::unique_ptr<ControllerCurves> curves;
    const std::unique_ptr<SpannerTool> spannerTool;
};

} // namespace vx
