/*
 * Connects a score document with a scrolling window: it paints pages and rulers, follows document
 * news and playback, and fills the status bar. The class serves both as score pane and as image
 * pane of a splitter, and GetPartnerPane leads from one to the other. Painting and updates take
 * their ScoreContext from GetContext, which may return null and has to be tested. News arrives as
 * hints in OnDocumentUpdate, which invalidates the window so that OnDraw shows the new state.
 */
#include "UI/ScoreView/Vexmora4View.h"

#include "App/MainFrame.h"
#include "App/Vexmora4App.h"
#include "App/Vexmora4Doc.h"
#include "Framework/Commands/VXQtActionManager.h"
#include "Framework/Controls/StatusBarMac.h"
#include "Framework/Core/NumberText.h"
#include "Framework/Core/StringTable.h"
#include "Framework/Document/FrameWnd.h"
#include "Framework/GDI/DC.h"
#include "Framework/Windows/LambdaEventFilter.h"
#include "Framework/Windows/VirtualKeys.h"
#include "MIDI/MidiHint.h"
#include "MIDI/Playback/PlayHints.h"
#include "Resources/ResourceTables.h"
#include "Score/Layout/ScorePage.h"
#include "Score/Part.h"
#include "Score/ProgramSettings.h"
#include "Score/Score.h"
#include "Score/Staff.h"
#include "Score/SystemManager.h"
#include "UI/Palettes/PaletteManager.h"
#include "UI/ScoreView/DrumPatternBanner.h"
#include "UI/ScoreView/EMFSplitter.h"
#include "UI/ScoreView/RulerMarkers.h"
#include "UI/ScoreView/ScoreContext.h"
#include "UI/ScoreView/StatusPanes.h"
#include "UI/ScoreView/ViewCommands.h"
#include "UI/ScoreView/ViewOutputState.h"

#include <QCoreApplication>
#include <QKeyEvent>
#include <QLocale>
#include <QPaintEvent>
#include <QPainter>

#include <cmath>
#include <utility>

namespace vx {

namespace {

constexpr TextId PleaseWaitText = 63056;
constexpr int BusyInterval = 500; // milliseconds between two looks at a busy document
constexpr double UnitsPerCentimetre = 3600;

struct StatusTexts
{
    Q_DECLARE_TR_FUNCTIONS(StatusTexts)
};

bool IsDrumPattern(const CPart& part)
{
    const CSystemManager& staves = part.GetSystemManager();
    return staves.GetStaffCount() == 1 && staves.GetStaff(0)->IsPercussion();
}

} // namespace

CVexmora4View::CVexmora4View() { reserved = {ScoreRuler::Thickness, ScoreRuler::Thickness}; }

CVexmora4View::~CVexmora4View() = default;

// Needs a document; where there may be none, callers test GetDocument first.
CVexmora4Doc& CVexmora4View::GetScoreDocument() const { return *static_cast<CVexmora4Doc*>(GetDocument()); }

CScore& CVexmora4View::GetScore() const { return GetScoreDocument().GetScore(); }

ScoreContext* CVexmora4View::GetContext()
{
    // The order matters: the document is asked only once it is known to exist.
    if (GetDocument() == nullptr || GetScoreDocument().IsBusy() || !GetScoreDocument().IsScoreDocument())
        return nullptr;
    // The document may hold another score by now. A context made for the former one is replaced,
    // not adapted.
    if (!context || &context->GetScore() != &GetScore())
        context = std::make_unique<ScoreContext>(GetScore(), GetScoreDocument().GetTransaction(), *this);
    // The zoom is passed on at each call, before KeepInStep decides whether the context can be
    // used.
    context->SetZoom(GetZoomFactor());
    return context->KeepInStep() ? context.get() : nullptr;
}

CVexmora4View* CVexmora4View::GetPartnerPane() const
{
    // Null when the view does not stand in a splitter.
    const auto* splitter = DynamicDowncast<CEMFSplitter>(GetParentWnd());
    if (splitter == nullptr)
        return nullptr;
    return isImagePane ? splitter->GetScorePane() : splitter->GetImagePane();
}

CVexmora4View& CVexmora4View::GetScorePane()
{
    // An image pane without a partner falls back to itself, so the result is always valid.
    CVexmora4View* partner = isImagePane ? GetPartnerPane() : nullptr;
    return partner != nullptr ? *partner : *this;
}

// Unlike GetPartnerPane this does not test the parent, so it may be called only inside a splitter.
CEMFSplitter& CVexmora4View::GetSplitter() const { return static_cast<CEMFSplitter&>(*GetParentWnd()); }

bool CVexmora4View::IsOverlay() const { return GetSplitter().GetSplitMode() == CEMFSplitter::SplitMode::Overlay; }

CRect CVexmora4View::GetVisibleCanvas()
{
    const CRect window = GetClientArea();
    return {GetDeviceScrollPosition(), ToCanvas({window.right, window.bottom})};
}

// The window

int CVexmora4View::OnCreate(CreateRecord& record)
{
    if (CScrollZoomView::OnCreate(record) == -1)
        return -1;
    auto* filter = new LambdaEventFilter(widget);
    // The filter belongs to the widget, so the pointer is tested before the view is used.
    // Accepting the event makes Qt deliver the key as an ordinary press instead of a shortcut;
    // returning false lets the event travel on.
    filter->SetHandler(QEvent::ShortcutOverride, [this, alive = WndPointer(this)](QObject*, QEvent* event) {
        if (alive && TakesKeyFromShortcuts(static_cast<QKeyEvent&>(*event)))
            event->accept();
        return false;
    });
    // A shortcut with Shift may open a window, which then hears that the key is released.
    filter->SetHandler(QEvent::FocusOut, [this, alive = WndPointer(this)](QObject*, QEvent*) {
        if (alive && Palette().HasMode(editmode::Temporary))
            OnKeyUp(VirtualKeyShift, 1, 0);
        return false;
    });
    widget->installEventFilter(filter);
    return 0;
}

void CVexmora4View::OnDestroy()
{
    // The member is tested first, so that no context is created just to end a drag. GetContext
    // then confirms that it still fits the document.
    if (context && context->IsDragging() && GetContext() != nullptr)
        context->EndDrag();
    // Typing and preview end while the document is still attached, before the base class destroys
    // the window.
    if (GetDocument() != nullptr) {
        EndTyping();
        LeavePreviewMode();
    }
    DetachScanView();
    CScrollZoomView::OnDestroy();
}

void CVexmora4View::OnViewActivation(bool activate, CView* activated, CView* deactivated)
{
    if (!activate && context && context->IsDragging() && GetContext() != nullptr)
        context->EndDrag();
    // None is named when it stands in another window.
    CView* next = activated != nullptr ? activated : TheApp().GetActiveView();
    // A change to the partner pane ends neither typing nor preview. Nor does a change to no view
    // at all.
    if (!activate && next != nullptr && next != this && next != GetPartnerPane()) {
        if (GetDocument() != nullptr)
            GetScorePane().LeaveTypingFor(*next);
        GetScorePane().ClosePrintPreview(); // its tool and its ribbon are those of all windows
        GetScorePane().DetachScanView();
    }
    // An activated image pane also works through the score pane, whose context supplies the voice.
    if (const ScoreContext* editing = activate ? GetScorePane().GetContext() : nullptr) {
        UpdateVoiceIndicator(*editing);
        GetScorePane().AttachScanView();
        Invalidate(); // the tool may have changed in another window
    }
    CScrollZoomView::OnViewActivation(activate, activated, deactivated);
}

void CVexmora4View::OnSize(uint32_t kind, int width, int height)
{
    CScrollZoomView::OnSize(kind, width, height);
    UpdateScrollExtents();
    if (CVexmora4View* partner = GetPartnerPane(); partner && isImagePane)
        partner->TakePartnerAlong();
}

void CVexmora4View::OnTimer(uint32_t id)
{
    if (id == AutoScrollTimer) {
        ScrollTowardMouse();
    }
    else if (id == BusyTimer && !GetScoreDocument().IsBusy()) {
        StopTimer(BusyTimer);
        OnDocumentUpdate(nullptr, score_hint::Changed, nullptr);
    }
}

// The document

void CVexmora4View::OnFirstUpdate()
{
    // The factor is chosen so that the zoom starts at 100 percent: a scale of 50 gives a factor of
    // 2. The call names the base class and so bypasses any override.
    CScrollZoomView::SetZoomFactor(100 / GetZoomPercentScale());
    CScrollZoomView::OnFirstUpdate();
    if (const ScoreContext* editing = isImagePane ? nullptr : GetContext();
        editing && IsDrumPattern(editing->GetActivePart()))
        ShowDrumPatternBanner(*GetCanvas());
}

void CVexmora4View::OnDocumentUpdate(CView*, int64_t hint, CObject* object)
{
    if (hint == MidiHint::PlayHighlight || hint == MidiHint::PlayTime) {
        FollowPlayback(object);
    }
    else if (hint == score_hint::PageImagesChanged && context) {
        context->ReleasePageImages();
        InvalidateView();
    }
    else if (hint == score_hint::Changed) {
        // While the document is busy there is no context and the status bar stays as it is. The
        // repaint then starts the timer that brings this hint again.
        InvalidateView();
        UpdateScrollExtents();
        if (const ScoreContext* editing = GetContext()) {
            UpdateStatusBar(*editing);
            FollowPrintedLayout();
        }
        if (scanWindow)
            scanWindow->Invalidate();
        GetAcceleratorManager().ScheduleUpdate();
    }
}

void CVexmora4View::FollowPlayback(const CObject* news)
{
    // When playback stops, only a context that exists already is cleared.
    if (const auto* time = dynamic_cast<const CPlayTimeHint*>(news); time && !time->playing && context)
        context->ClearSoundingNotes();
    // Both casts give null for other news or none, so one call serves both kinds of hint.
    const auto* highlight = dynamic_cast<const CPlayHighlight*>(news);
    const CNoteBaseChunk* note = highlight != nullptr && !isImagePane ? highlight->GetChunk() : nullptr;
    if (ScoreContext* editing = note != nullptr ? GetContext() : nullptr)
        editing->ShowSoundingNote(*note, highlight->on);
}

void CVexmora4View::NotifyAllViews()
{
    if (CDocument* shown = GetDocument())
        shown->NotifyAllViews(nullptr);
}

void CVexmora4View::ShowEditedScore()
{
    // The layout comes first, since the views read pages and sizes as soon as they are told.
    GetScore().RelayoutParts();
    NotifyAllViews();
}

// Painting

void CVexmora4View::InvalidateView()
{
    // The picture in the context goes before the repaint is requested, so the next painting cannot
    // draw on it.
    if (context)
        context->DropPicture();
    Invalidate();
}

void CVexmora4View::InvalidateCanvas(const CRect& area)
{
    // Canvas and window differ by a shift only, so the corner is converted and the size is kept.
    if (!area.IsEmpty())
        UpdateRect({ToWindow(area.TopLeft()), area.GetSize()});
}

void CVexmora4View::OnDraw(CDC& device)
{
    QPainter& painter = *device.GetPainter();
    const CRect window = GetClientArea();
    // Without a paint event the whole window is drawn.
    const CRect area = device.GetPaintEvent() != nullptr ? CRect::FromQRect(device.GetPaintEvent()->rect()) : window;
    ScoreContext* editing = GetContext();
    if (editing == nullptr || isImagePane)
        painter.fillRect(area.ToQRect(), QColorFromColorRef(DeskColour));
    if (GetDocument() != nullptr && GetScoreDocument().IsBusy()) {
        painter.drawText(window.ToQRect(), Qt::AlignCenter, ResourceText(PleaseWaitText));
        // A busy document also means that there is no context, so painting ends after this text.
        StartTimer(BusyTimer, BusyInterval);
    }
    if (editing == nullptr)
        return;

    PrepareContext(device, nullptr);
    if (isImagePane)
        editing->DrawPageImages(device, {ToCanvas(area.TopLeft()), area.GetSize()});
    else
        editing->Paint(device, GetVisibleCanvas());
    // The rulers lie along the top and left edges, so the top left corner of the area tells
    // whether it touches them. They are painted last, over the music.
    if (!IsOnCanvas(area.TopLeft())) {
        UpdateRulers(*editing);
        horizontalRuler.Paint(painter, window.GetSize());
        verticalRuler.Paint(painter, window.GetSize());
    }
}

void CVexmora4View::UpdateRulers(const ScoreContext& editing)
{
    // During a drag the rulers keep their state; an update would set the dragged marker back to
    // the value in the score.
    if (FindDraggedRuler() != nullptr)
        return;
    // In window coordinates the corner moves with scrolling, and so does the zero of both rulers.
    const CPoint corner = ToWindow(editing.GetPageRect().TopLeft());
    horizontalRuler.SetPage(corner.x, editing.GetPageSize().cx, GetZoomFactor());
    verticalRuler.SetPage(corner.y, editing.GetPageSize().cy, GetZoomFactor());
    if (!isImagePane)
        UpdateRulerMarkers(editing, verticalRuler, horizontalRuler);
}

// The status bar

void CVexmora4View::ShowCurrentPlace()
{
    // Relies on an existing context; callers must have obtained one.
    UpdateStatusBar(*context);
    Invalidate();
    GetAcceleratorManager().ScheduleUpdate();
    CVexmora4View* partner = GetPartnerPane();
    // The partner only receives the page number. Its own ShowCurrentPlace is not called, so the
    // two panes do not answer each other.
    if (ScoreContext* other = partner != nullptr ? partner->GetContext() : nullptr)
        other->SetPageIndex(context->GetPageIndex());
}

void CVexmora4View::SetStatusText(int pane, const CString& text)
{
    // Without a frame the text is dropped.
    if (CFrameWnd* frame = FindParentFrame())
        frame->GetStatusBar()->SetPaneText(pane, text);
}

void CVexmora4View::ShowMessage(const CString& text)
{
    SetStatusText(status_pane::Message, text);
    showsMessage = true;
}

void CVexmora4View::ClearMessage()
{
    // The exchange clears the flag as it reads it. When this view has shown no message, the prompt
    // in the pane is left alone.
    if (std::exchange(showsMessage, false))
        TheApp().GetFrame()->ShowCommandPrompt(0);
}

void CVexmora4View::UpdateStatusBar(const ScoreContext& editing)
{
    // The score pane writes these texts for both panes.
    if (isImagePane)
        return;
    const ScorePage& page = editing.GetCurrentPage();
    CString text;
    // Indexes count from 0 and the display from 1: the first of three parts reads 1 / 3.
    text.Format(CString(StatusTexts::tr(" Part %d / %d")), GetScore().IndexOfPart(page.GetPart()) + 1,
                int(GetScore().GetParts().size()));
    SetStatusText(status_pane::Part, text);
    text.Format(CString(StatusTexts::tr(" Page %d / %d")), page.GetIndex() + 1, page.GetPart().GetPageCount());
    SetStatusText(status_pane::Page, text);
    SetStatusText(status_pane::PageName, " " + page.DescribeSize());
    // Rounded, not cut off: 99.6 shows as 100%.
    text.Format("%3d%%", int(std::lround(GetZoomPercent())));
    SetStatusText(status_pane::Zoom, text);
}

void CVexmora4View::ShowCursorPosition(CPoint onPage)
{
    const bool metric = ProgramSettings().GetPageInt(app_setting::PageUnits) == app_setting::Centimetres;
    const double unit = metric ? UnitsPerCentimetre : UnitsPerInch;
    // A length of 9000 is 2.5 cm. Inches get a second decimal because the unit is larger. Points
    // left of or above the page show their distance without a sign.
    const auto lengthText = [&](int length) { return DecimalText(std::abs(length) / unit, metric ? 1 : 2); };
    // With a decimal comma a plain comma would blur the two numbers, so the result reads 2,5; 3,0
    // instead.
    const CString separator = QLocale().decimalPoint() == QLatin1Char(',') ? "; " : ",";
    SetStatusText(status_pane::Position, " " + lengthText(onPage.x) + separator + lengthText(onPage.y) + " " +
                                             (metric ? CString("cm") : CString(StatusTexts::tr("inches"))));
}

} // namespace vx
