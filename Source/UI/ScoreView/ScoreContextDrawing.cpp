// The notation, what is painted over it, and the scanned pages.

#include "Framework/GDI/DC.h"
#include "Framework/Platform/Clipboard.h"
#include "Resources/ResourceTables.h"
#include "Score/Chunks/Chunk.h"
#include "Score/Drawing/PageSymbols.h"
#include "Score/Layout/ScorePage.h"
#include "Score/Layout/ScoreViewState.h"
#include "Score/Layout/StaffLine.h"
#include "Score/Layout/SystemLine.h"
#include "Score/Measure.h"
#include "Score/Part.h"
#include "Score/ProgramSettings.h"
#include "Score/Score.h"
#include "UI/Palettes/PaletteManager.h"
#include "UI/ScoreView/ControllerCurves.h"
#include "UI/ScoreView/Editing/ScoreTyping.h"
#include "UI/ScoreView/ScoreContext.h"
#include "UI/ScoreView/TextEditor.h"
#include "UI/ScoreView/Vexmora4View.h"

#include <QPainter>

#include <algorithm>
#include <cmath>

namespace vx {

namespace {

using Faded = NotationLook::Faded;

// Either of the two low bits of the setting turns on colouring by index; higher bits have no say.
constexpr uint32_t VoiceColourBits = 3;
constexpr double MostClipboardPixels = 16e6; // a larger region is scaled down

// Ties the shared draw context to a device for the life of the object. The destructor detaches it
// on every way out, early returns included, and copying is barred so that this happens once.
class DrawingPass
{
public:
    DrawingPass(ScoreDrawContext& context, CDC& device, bool notScreen) : context(context)
    {
        const IPropertiesOwner& settings = ProgramSettings();
        context.Attach(&device, notScreen && !settings.GetPageBool(app_setting::PrintColours), notScreen);
        context.SetColourByIndex((settings.GetDword(app_setting::VoiceColourMode) & VoiceColourBits) != 0);
    }
    ~DrawingPass() { context.Detach(); }
    DrawingPass(const DrawingPass&) = delete;
    DrawingPass& operator=(const DrawingPass&) = delete;

private:
    ScoreDrawContext& context;
};

CString DescribeMissingImage(const PageImage& image)
{
    // The page is kept counting from 0 and shown counting from 1, so page 0 is named as 1.
    constexpr TextId ImageNotFound = 46035;
    CString text;
    text.FormatById(ImageNotFound, static_cast<const char*>(image.path), image.page + 1);
    return text;
}

bool Overlap(const CRect& a, const CRect& b) { return a.ToQRect().intersects(b.ToQRect()); }

bool IsStaffLineActive(const StaffLine& staffLine, const NotationLook& look)
{
    // Staves and lines are compared by address, so the look must name the very objects being
    // drawn. With Faded::All none of the tests holds, and no staff line is active.
    return look.faded == Faded::Nothing || (look.faded == Faded::OtherStaves && &staffLine == look.currentStaffLine) ||
           (look.faded == Faded::OtherLines && &staffLine.GetSystemLine() == look.currentLine);
}

/// Over its plain self, which is first wiped out so that no dark fringe stays. The score is left as it was: other
/// windows do not show where the mouse is in this one.
void DrawLit(ScoreDrawContext& context, CChunk& chunk)
{
    chunk.DrawHandleItems(context, nullptr, DrawAsBackground, true);
    // The qualified call asks CScoreObject itself, whatever a subclass may answer. A chunk that
    // was highlighted before keeps its highlight after the drawing.
    const bool wasHighlighted = chunk.CScoreObject::IsHighlighted();
    chunk.Highlight();
    chunk.DrawHandleItems(context, nullptr, 0, true);
    if (!wasHighlighted)
        chunk.Unhighlight();
}

/// Like a marker pen, which leaves the notes as they are.
void TintMeasures(ScoreDrawContext& context, const ScorePage& page, const std::vector<CMeasure*>& measures)
{
    CDC& device = *context.GetDC();
    // Multiplying leaves black black and gives white paper the full tint, which is why the notes
    // stay readable.
    device.GetPainter()->setCompositionMode(QPainter::CompositionMode_Multiply);
    for (const CMeasure* measure : measures) {
        // Measures whose system is not on this page find no line and are skipped; DrawOverlays
        // calls this once for each page in the window.
        const SystemLine* line = page.LineOfBar(measure->GetSystem());
        const StaffLine* staffLine = line != nullptr ? line->FindStaffLine(measure->GetStaff()) : nullptr;
        if (staffLine == nullptr)
            continue;
        // The staff must be current before its record is read and the edges are converted.
        staffLine->MakeCurrent(context);
        const StaffLineRecord& record = context.GetStaffRecord();
        const CRect area(context.DeviceX(measure->GetDrawnX()), record.y,
                         context.DeviceX(measure->GetDrawnX() + measure->GetSystemWidth()), record.BottomY());
        // The painter is used directly here, past the CDC, so the origin of the device has to be
        // added by hand.
        device.GetPainter()->fillRect(area.Moved(device.GetOrigin()).ToQRect(),
                                      QColorFromColorRef(context.GetColour(ScoreColour::SelectedMeasure)));
    }
    // The same painter draws the lit chunks and the cursor afterwards, and they must cover what is
    // below them.
    device.GetPainter()->setCompositionMode(QPainter::CompositionMode_SourceOver);
}

} // namespace

// The notation

NotationLook ScoreContext::GetLook() const
{
    NotationLook look;
    if (IsPrintPreview())
        return look;
    const bool singlesOut = ProgramSettings().GetPageBool(app_setting::ShowActiveStaff);
    // The first match wins: shown curves fade everything, then the nudge key fades the other
    // staves. The last two cases also need the ShowActiveStaff setting.
    if (curves->AreShown())
        look.faded = Faded::All;
    else if (palette.CheckNudgeKey())
        look.faded = Faded::OtherStaves;
    else if (singlesOut && frameDialogOpen)
        look.faded = Faded::OtherLines;
    else if (singlesOut && !palette.HasMode(editmode::ViewingTools) && !IsPlaying())
        look.faded = Faded::OtherStaves;

    look.handles = palette.HasMode(editmode::Shapes);
    look.reachOfWords = palette.HasMode(editmode::Properties);
    look.velocities = curves->GetShown() == ControllerCurves::Kind::Velocity;
    look.tempo = curves->GetShown() == ControllerCurves::Kind::Tempo;
    look.scans = view.IsOverlay();
    // IsStaffLineActive compares with this pointer, so fading the other staves needs it set.
    if (look.handles || look.faded == Faded::OtherStaves)
        look.currentStaffLine = currentStaffLine;
    look.staffMarkers = palette.HasMode(editmode::Properties) && MayEdit();
    // Faded::OtherLines is chosen only while the frame dialog is open, so the line it is compared
    // with is set here in that case.
    if (frameDialogOpen || look.staffMarkers)
        look.currentLine = currentSystemLine;
    return look;
}

void ScoreContext::Paint(CDC& device, const CRect& window)
{
    const NotationLook look = GetLook();
    // The picture gets only the desk and the pages. What follows the mouse is painted on the
    // device afterwards and never becomes part of the picture.
    picture.Paint(device, window, look, [&](CDC& target, const CRect& clip) {
        target.GetPainter()->fillRect(clip.Moved(target.GetOrigin()).ToQRect(),
                                      QColorFromColorRef(CVexmora4View::DeskColour));
        DrawPages(target, clip, look, false);
    });
    if (!IsPrintPreview())
        DrawOverlays(device, window);
}

// The default look is the one GetLook returns for the print preview too.
void ScoreContext::Draw(CDC& device, const CRect& clip) { DrawPages(device, clip, NotationLook(), false); }

void ScoreContext::DrawPages(CDC& device, const CRect& clip, const NotationLook& look, bool forClipboard)
{
    ScoreViewState state;
    state.rendersImage = forClipboard;
    state.previews = IsPrintPreview();
    state.currentPage = currentPage;
    state.currentLine = look.currentLine;
    state.currentStaffLine = look.currentStaffLine;
    // The lambda holds the look by reference, which is enough because the state does not outlive
    // this call.
    state.isStaffLineActive = [&](const StaffLine& staffLine) { return IsStaffLineActive(staffLine, look); };
    state.showsMargins = ProgramSettings().GetPageBool(app_setting::ShowMargins);
    state.showsHandles = look.handles;
    state.showsVelocities = look.velocities;
    state.showsTempo = look.tempo;
    state.showsVoiceLines = look.reachOfWords;
    state.showsSystemBackground = frameDialogOpen;
    state.showsStaffRange = spacingDialogOpen;
    state.showsSystemMarkers = look.staffMarkers;
    if (look.scans)
        state.drawBehind = [this](const ScorePage& page) {
            // A page without an image, or whose scan cannot be had, simply gets nothing behind its
            // notation.
            const PageImage* source = FindPageImage(page);
            const CSize size = drawContext.GetPageRect(page.GetScoreIndex()).GetSize();
            if (const CBitmap* scan = source != nullptr ? scansBehind.Get(*source, size) : nullptr)
                DrawPageImage(drawContext, *scan);
        };

    // Needs the finished state, since rendersImage and previews are set before it is asked whether
    // it is on screen. A printer counts as not being the screen in any case.
    const DrawingPass pass(drawContext, device, !state.IsOnScreen() || device.IsPrinting());
    // The shadow is included in the test, so a page is drawn even when only its shadow reaches
    // into the clip.
    for (int index = 0; index < drawContext.GetPageCount(); ++index)
        if (Overlap(drawContext.GetPageRectWithShadow(index), clip))
            score.GetPages()[index]->Draw(drawContext, &state, &clip);
}

void ScoreContext::CopyRegionAsPicture(const CRect& region)
{
    CRect area = region;
    // A region may have been drawn towards the left or upwards. The check for emptiness also keeps
    // the divisions below from meeting a zero.
    area.Normalize();
    if (area.IsEmpty())
        return;
    // The root spreads the reduction over both sides. A region of 8000 by 8000 gets sqrt(16e6 /
    // 64e6) = 0.5 and becomes 4000 by 4000; smaller ones stay at 1 and are never enlarged.
    const double scale = std::min(std::sqrt(MostClipboardPixels / area.Width() / area.Height()), 1.0);
    // Scaling could round the short side of a very long, thin region to 0, so each side keeps at
    // least one pixel.
    QPixmap pixels((area.GetSize().ToQSize() * scale).expandedTo({1, 1}));
    pixels.fill(Qt::white);
    {
        // The inner block ends the painter before the pixmap is handed to the clipboard.
        CDC device(nullptr, std::make_unique<QPainter>(&pixels));
        device.GetPainter()->scale(scale, scale);
        // Moves the corner of the region to the corner of the pixmap: what stood at (300, 200) is
        // drawn at (0, 0).
        device.SetOriginPoint(-area.TopLeft());
        DrawPages(device, area, NotationLook(), true);
    }
    ClipboardPutPixmap(pixels);
}

// What follows the mouse

void ScoreContext::DrawOverlays(CDC& device, const CRect& window)
{
    const DrawingPass pass(drawContext, device, false);
    const ScoreSelection inBand = CollectInBand();
    for (const auto& page : currentPart->GetPages())
        if (!inBand.measures.empty() && Overlap(drawContext.GetPageRect(page->GetScoreIndex()), window))
            TintMeasures(drawContext, *page, inBand.measures);
    for (CChunk* chunk : inBand.chunks)
        DrawLit(drawContext, *chunk);
    for (CChunk* note : CollectSoundingNotes())
        DrawLit(drawContext, *note);

    // While a text is being edited, the hot item, the note cursor and the selection rectangle are
    // left out.
    if (const CTextEditor* editor = typing->GetEditor())
        return editor->Draw(device, true);
    if (const HitItem* item = GetHotItem())
        DrawLit(drawContext, item->GetChunk());
    noteCursor.Draw();
    if (selectionRect)
        device.DrawSelectionRect(selectionRect->GetDeviceRect());
}

void ScoreContext::UpdateNoteCursor(CPoint pixel)
{
    const bool addsHead = palette.IsActive(commands::PaletteCluster);
    const bool insertsNote = palette.HasMode(editmode::Insert) && !curves->AreShown() && MayEdit() &&
                             (addsHead || symbols::Notes.Contains(palette.GetCurrentTool()));
    const HitItem* item = GetHotItem();
    const bool isOnFret = item != nullptr && item->GetChunk().tag == tags::TabulatureNote; // a click begins to type it
    // Adding a head needs an item under the mouse to add it to, while a new note can go on an
    // empty place.
    if (!insertsNote || currentStaffLine == nullptr || view.IsImagePane() || (addsHead && item == nullptr) || isOnFret)
        return HideNoteCursor();
    // Over an item the cursor snaps to its right edge, which is counted from the left of the staff
    // line.
    if (item != nullptr)
        pixel.x = drawContext.ToDevice(currentStaffLine->GetRect().left + item->right);
    using Stems = NoteEntryCursor::Stems;
    const CommandId tool = palette.GetCurrentTool();
    // Relies on the order of the command ids: from PaletteNoteHalf onwards the notes have stems.
    const bool hasStem = !addsHead && tool >= commands::PaletteNoteHalf;
    const bool hasFlags = symbols::FlaggedNotes.Contains(tool) && palette.FindSelectedInRange(symbols::Beams) == 0;
    const Stems stems = palette.HasMode(editmode::StemsReversed) ? Stems::Reversed : Stems::Usual;
    // Palette ids and durations run in step from the breve, so a tool two ids after
    // PaletteNoteBreve gives Breve + 2. A selected beam replaces the flags, and without flags a
    // quarter is passed.
    view.InvalidateCanvas(
        noteCursor.MoveTo(*currentStaffLine, pixel, hasStem ? stems : Stems::None,
                          hasFlags ? int32_t(duration::Breve + tool - commands::PaletteNoteBreve) : duration::Quarter));
}

void ScoreContext::HideNoteCursor() { view.InvalidateCanvas(noteCursor.Hide()); }

// The scanned pages

void ScoreContext::DrawPageImages(CDC& device, const CRect& clip)
{
    const DrawingPass pass(drawContext, device, false);
    for (int index = 0; index < drawContext.GetPageCount(); ++index) {
        if (!Overlap(drawContext.GetPageRectWithShadow(index), clip))
            continue;
        const ScorePage& page = *score.GetPages()[index];
        // Unlike the scans behind the notation, a page without an image is drawn here too, with a
        // text that says so.
        if (const PageImage* source = FindPageImage(page))
            page.DrawImage(drawContext, pageImages.Get(*source, drawContext.GetPageRect(index).GetSize()), clip,
                           DescribeMissingImage(*source));
        else
            page.DrawImage(drawContext, nullptr, clip, QObject::tr("This page has no image."));
    }
    if (selectionRect)
        device.DrawSelectionRect(selectionRect->GetDeviceRect());
}

} // namespace vx
