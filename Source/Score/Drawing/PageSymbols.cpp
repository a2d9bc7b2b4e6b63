#include "Score/Drawing/PageSymbols.h"

#include "Framework/GDI/Bitmap.h"
#include "Framework/GDI/DC.h"
#include "Score/Chunks/Signs/TextData.h"
#include "Score/Drawing/PrintedHeights.h"
#include "Score/Drawing/ScoreDrawContext.h"
#include "Score/Drawing/TextDataDrawer.h"
#include "Score/Layout/ETextStyleMgr.h"
#include "Score/Layout/PaintItem.h"
#include "Score/Layout/ScorePage.h"
#include "Score/ScoreUnits.h"

#include <QPainter>
#include <QPainterPath>
#include <QRegularExpression>

#include <algorithm>
#include <vector>

namespace vx {

namespace {

// In layout units
constexpr int BracketStroke = 274;
constexpr int BracketEndSize = 914;   // the staff space that its hooks are made for
constexpr int PageNumberSize = 700;   // as tall as the words beside the staves
constexpr int UnprintableEdge = 1800; // 5 mm, which most printers leave white
constexpr int BraceWidth = 1000;
constexpr int BraceGap = 180; // to the staves or to a bracket

// In pixels
constexpr int MarkInset = 10; // from the edges of the page
constexpr int GuideLineWidth = 3;
constexpr int TextLineHeight = 20;

constexpr uint32_t HandleOutline = 0x555555;

/// A text in one of the score's styles, in that style's colour for as long as it lives.
class StyledText
{
public:
    StyledText(ScoreDrawContext& context, const CString& text, int style, double scale = 1)
        : StyledText(context, TextData(text, style), style, scale)
    {}
    StyledText(ScoreDrawContext& context, TextData text, int style, double scale)
        : context(context), data(std::move(text)),
          drawer(*context.GetDC(), data, context.GetTextStyles(), context.GetScale() * scale)
    {
        context.PushColour(context.IsBlackAndWhite() ? 0 : context.GetTextStyles().GetStyle(style).colour);
    }
    ~StyledText() { context.EndChunkDraw(); }

    CTextDataDrawer* operator->() { return &drawer; }

private:
    ScoreDrawContext& context;
    const TextData data;
    CTextDataDrawer drawer;
};

/// Null when there is nothing to draw on.
const PageLayoutRecord* PageToDrawOn(const ScoreDrawContext& context)
{
    return context.GetDC() == nullptr ? nullptr : context.GetCurrentPageRecord();
}

/// The area inside the margins, in pixels.
CRect ContentRect(const ScoreDrawContext& context, const PageLayoutRecord& page)
{
    return {context.ToDevice(page.left + page.leftMargin), context.ToDevice(page.top + page.topMargin),
            context.ToDevice(page.right - page.rightMargin), context.ToDevice(page.bottom - page.bottomMargin)};
}

/// The lines of a title or a composer's name, and how much smaller than usual they are.
struct HeaderLines
{
    std::vector<CString> lines;
    double scale;
};

/// Breaks a text between words into lines that are about equally long.
std::vector<CString> BreakEvenly(const QString& text, int lineCount)
{
    std::vector<CString> lines;
    QString rest = text.simplified();
    for (; lineCount > 1 && !rest.isEmpty(); --lineCount) {
        const int wanted = rest.size() / lineCount;
        const int before = rest.lastIndexOf(u' ', wanted);
        const int behind = rest.indexOf(u' ', wanted);
        const int end = behind < 0 || (before > 0 && wanted - before < behind - wanted) ? before : behind;
        if (end <= 0)
            break;
        lines.emplace_back(rest.left(end));
        rest = rest.mid(end + 1);
    }
    lines.emplace_back(rest);
    return lines;
}

/// A text that is wider than the lines of music gets a little smaller, or else goes on in further lines as far as the
/// height has room for them. It never gets so small that nobody could read it: what is left then is cut off.
HeaderLines FitHeader(ScoreDrawContext& context, const PageLayoutRecord& page, const CString& text, int style,
                      int height)
{
    constexpr int MostLines = 4;
    constexpr double StillLarge = 0.8;
    constexpr double Smallest = 0.45;
    const auto widthOf = [&](const CString& line) { return StyledText(context, line, style)->GetMaxLineWidth(); };
    const double room = ContentRect(context, page).Width();
    const double pitch = StyledText(context, text, style)->GetLinePitch();

    HeaderLines best = {{text}, std::min(1.0, room / std::max(widthOf(text), 1))};
    for (int count = 2; count <= MostLines && best.scale < StillLarge; ++count) {
        HeaderLines broken = {BreakEvenly(text.ToQString(), count), 1};
        for (const CString& line : broken.lines)
            broken.scale = std::min(broken.scale, room / std::max(widthOf(line), 1));
        broken.scale = std::min(broken.scale, context.ToDevice(height) / (pitch * broken.lines.size()));
        if (broken.scale > best.scale)
            best = std::move(broken);
    }
    if (best.scale >= Smallest)
        return best;
    best.scale = Smallest;
    for (CString& line : best.lines) {
        const QString whole = line.ToQString();
        for (int length = whole.size(); length > 0 && widthOf(line) * Smallest > room; length = length * 9 / 10)
            line = CString(whole.left(length) + QChar(0x2026));
    }
    return best;
}

/// The last line ends at y, from the top margin. The alignment is the share of a line that lies left of x.
void DrawHeader(ScoreDrawContext& context, const HeaderLines& header, int style, int x, int bottom, double alignment)
{
    for (size_t i = header.lines.size(); i-- > 0;) {
        StyledText line(context, header.lines[i], style, header.scale);
        bottom -= line->GetHeight();
        line->Draw(x - static_cast<int>(line->GetMaxLineWidth() * alignment), bottom);
    }
}

/// The records of the staff lines from one to another; none when there is nothing to draw on.
struct StaffRange
{
    StaffRange(const ScoreDrawContext& context, const StaffLine& firstLine, const StaffLine& lastLine)
        : page(PageToDrawOn(context)), first(context.FindStaffRecord(&firstLine)),
          last(context.FindStaffRecord(&lastLine))
    {}
    bool IsEmpty() const { return page == nullptr || first == nullptr || last == nullptr; }

    const PageLayoutRecord* page;
    const StaffLineRecord* first;
    const StaffLineRecord* last;
};

void FillAcrossPage(ScoreDrawContext& context, const PageLayoutRecord& page, int top, int bottom, uint32_t colour)
{
    context.GetDC()->FillRectColor(
        {context.ToDevice(page.left) + MarkInset, top, context.ToDevice(page.right) - MarkInset, bottom}, colour);
}

void DrawGuide(ScoreDrawContext& context, CPoint from, CPoint to, uint32_t colour, int width)
{
    if (context.GetDC() == nullptr)
        return;
    context.SelectPen(colour, width);
    context.GetDC()->MoveToPoint(from);
    context.GetDC()->LineToPoint(to);
    context.PopPens();
}

CPoint DevicePoint(const ScoreDrawContext& context, int x, int height)
{
    return {context.DeviceX(x), context.DeviceYOfFinePosition(height)};
}

/// A brace that opens to the right: its tips lie at x 0, its point at -width, and it is thickest halfway between.
QPainterPath BraceOutline(double width, double halfHeight)
{
    const double belly = 0.42 * width;
    const double hair = 0.04 * width;
    QPainterPath path({-width, 0});
    for (const double half : {-halfHeight, halfHeight}) {
        path.moveTo(-width, 0);
        path.cubicTo(0.45 * width - belly, 0.28 * half, -1.45 * width, 0.66 * half, -hair, half);
        path.lineTo(0, half);
        path.cubicTo(-1.45 * width + 1.25 * belly, 0.70 * half, 0.45 * width + 0.25 * belly, 0.26 * half,
                     -width + 2 * hair, 0);
        path.closeSubpath();
    }
    return path;
}

/// Returns the size of abbreviations, as a share of that of names. They must still be read from a music stand.
double FindScaleOfShortNames(const CETextStyleMgr& styles)
{
    constexpr double Usual = 0.75, LeastHeight = 11; // in 96ths of an inch
    return std::clamp(-LeastHeight / styles.GetStyle(CETextStyleMgr::PartNameStyle).font.height, Usual, 1.0);
}

} // namespace

// Pages

void DrawPageFrame(ScoreDrawContext& context)
{
    const PageLayoutRecord* page = PageToDrawOn(context);
    if (page == nullptr)
        return;
    const CRect frame = ContentRect(context, *page);
    CDC& dc = *context.GetDC();
    context.SelectPen(context.GetColour(ScoreColour::Margins), 0);
    dc.MoveTo(frame.left, frame.top);
    dc.LineTo(frame.left, frame.bottom);
    dc.LineTo(frame.right, frame.bottom);
    dc.LineTo(frame.right, frame.top);
    dc.LineTo(frame.left, frame.top);
    context.PopPens();
}

void DrawPageTitle(ScoreDrawContext& context, int y, const CString& text)
{
    if (const PageLayoutRecord* page = PageToDrawOn(context)) {
        const int height = y + page->topMargin / 2; // Further lines reach into the margin.
        DrawHeader(context, FitHeader(context, *page, text, CETextStyleMgr::TitleStyle, height),
                   CETextStyleMgr::TitleStyle, context.ToDevice((page->left + page->right) / 2),
                   context.ToDevice(page->top + page->topMargin + y), 0.5);
    }
}

void DrawPageHeaderRight(ScoreDrawContext& context, int y, const CString& text)
{
    if (const PageLayoutRecord* page = PageToDrawOn(context)) {
        DrawHeader(context, FitHeader(context, *page, text, CETextStyleMgr::ComposerStyle, ScorePage::ComposerHeight),
                   CETextStyleMgr::ComposerStyle, ContentRect(context, *page).right,
                   context.ToDevice(page->top + page->topMargin + y), 1);
    }
}

void DrawPageNumber(ScoreDrawContext& context, bool atTop, PageSide side, int number)
{
    const PageLayoutRecord* page = PageToDrawOn(context);
    if (page == nullptr)
        return;
    const ChunkColour colour(context, context.IsBlackAndWhite() ? DrawBlack : DrawActive);
    const int unit = context.ToDevice(PageNumberSize);
    context.SetFontScale(context.GetDC(), unit, unit, context.GetScale());

    const CRect content = ContentRect(context, *page);
    // It stands outside the margins, where they have room, because the music may fill all that lies between them.
    const int lowest = context.ToDevice(page->bottom - UnprintableEdge);
    const int baseline = atTop ? content.top : std::max(content.bottom, std::min(content.bottom + unit, lowest));
    const CString text(QString::number(number));
    if (side == PageSide::Left)
        context.PutTextLeft(content.left, baseline, ScoreFont::PageNumbers, text);
    else if (side == PageSide::Right)
        context.PutTextRight(content.right, baseline, ScoreFont::PageNumbers, text);
    else
        context.PutText(content.Center().x, baseline, ScoreFont::PageNumbers, text);
}

void DrawPageImage(ScoreDrawContext& context, const CBitmap& image)
{
    const PageLayoutRecord* page = PageToDrawOn(context);
    if (page == nullptr)
        return;
    const CPoint corner(context.ToDevice(page->left), context.ToDevice(page->top));
    const CSize room(context.ToDevice(page->right) - corner.x, context.ToDevice(page->bottom) - corner.y);
    CSize size = image.GetSize();
    if (size.cx < room.cx && size.cy < room.cy)
        size = CSize::FromQSize(size.ToQSize().scaled(room.ToQSize(), Qt::KeepAspectRatio));
    context.GetDC()->DrawBitmap({corner + context.GetDC()->GetOrigin(), size}, image);
}

void DrawPageTextLines(ScoreDrawContext& context, const CString& text, const CRect& clip)
{
    const PageLayoutRecord* page = PageToDrawOn(context);
    if (page == nullptr)
        return;
    const int right = std::min(context.ToDevice(page->right), clip.right);
    const int bottom = std::min(context.ToDevice(page->bottom), clip.bottom);
    int top = context.ToDevice(page->top) + TextLineHeight;
    for (const QString& line :
         text.ToQString().split(QRegularExpression(QStringLiteral("[\r\n]")), Qt::SkipEmptyParts)) {
        if (top >= bottom)
            break;
        context.GetDC()->DrawTextInRectString(
            CString(line), {context.ToDevice(page->left), top, right, top + TextLineHeight}, TextMiddle);
        top += TextLineHeight;
    }
}

// Groups of staves

void DrawSystemBracket(ScoreDrawContext& context, const StaffLine& first, const StaffLine& last)
{
    const StaffRange range(context, first, last);
    if (range.IsEmpty())
        return;
    const int stroke = context.Stroke(BracketStroke);
    const int left = context.ToDevice(range.first->x) - 3 * stroke;
    const int top = range.first->y;
    const int bottom = range.last->BottomY() + context.ThinStroke();
    CDC& dc = *context.GetDC();
    const int overlap = context.ThinStroke(); // with the hooks, so that no seam shows
    dc.FillRectColor({left, top - overlap, left + stroke, bottom + overlap}, dc.GetTextColour());
    const int unit = context.ToDevice(BracketEndSize);
    context.SetFontScale(&dc, unit, unit, context.GetScale());
    context.PutBracketEnd(true, left, top);
    context.PutBracketEnd(false, left, bottom);
}

void DrawBrace(ScoreDrawContext& context, const StaffLine& first, const StaffLine& last, bool besideBracket)
{
    const StaffRange range(context, first, last);
    if (range.IsEmpty() || context.GetDC()->GetPainter() == nullptr)
        return;
    const double pixelsPerUnit = context.GetScale() / 100;
    const double right =
        (range.first->x - BraceGap) * pixelsPerUnit - (besideBracket ? 4 * context.Stroke(BracketStroke) : 0);
    const double halfHeight = (range.last->BottomY() + context.ThinStroke() - range.first->y) / 2.0;

    const CDC& dc = *context.GetDC();
    QPainter& painter = *dc.GetPainter();
    painter.save();
    painter.setRenderHint(QPainter::Antialiasing);
    painter.translate(dc.GetOrigin().x + right, dc.GetOrigin().y + range.first->y + halfHeight);
    painter.fillPath(BraceOutline(BraceWidth * pixelsPerUnit, halfHeight), QColorFromColorRef(dc.GetTextColour()));
    painter.restore();
}

void DrawStaffRangeMarks(ScoreDrawContext& context, const StaffLine& first, const StaffLine& last)
{
    const StaffRange range(context, first, last);
    if (range.IsEmpty())
        return;
    const uint32_t colour = context.ColorForFlags(0, DrawHighlighted);
    for (const StaffLineRecord* staff = range.first; staff <= range.last; ++staff) {
        for (const int y : {staff->y - staff->spaceAbove, staff->BottomY() + staff->spaceBelow})
            FillAcrossPage(context, *range.page, y - 1, y + 1, colour);
    }
}

void DrawSystemBackground(ScoreDrawContext& context, const StaffLine& first, const StaffLine& last)
{
    const StaffRange range(context, first, last);
    if (range.IsEmpty())
        return;
    const uint32_t paper = context.GetColour(ScoreColour::Paper);
    const uint32_t ink = context.GetColour(ScoreColour::Default);
    uint32_t shade = 0;
    for (const int shift : {0, 8, 16})
        shade |= (7 * (paper >> shift & 0xFF) + (ink >> shift & 0xFF)) / 8 << shift;
    FillAcrossPage(context, *range.page, range.first->y - range.first->spaceAbove,
                   range.last->BottomY() + range.last->spaceBelow, shade);
}

// Staff lines

/// Breaks a name at the blank that is nearest to its middle.
TextData BreakName(const CString& text)
{
    const QString name = text.ToQString();
    const auto imbalance = [&](int blank) { return std::abs(2 * blank + 1 - name.size()); };
    int middle = -1;
    for (int blank = name.indexOf(u' '); blank >= 0; blank = name.indexOf(u' ', blank + 1)) {
        if (middle < 0 || imbalance(blank) < imbalance(middle))
            middle = blank;
    }
    TextData lines(CString(name.left(middle)), CETextStyleMgr::PartNameStyle);
    if (middle >= 0)
        lines.AppendLine(CString(name.mid(middle + 1)));
    return lines;
}

namespace {

/// Returns how far apart its lines stand in layout units.
double FindPitchOfNames(const ScoreDrawContext& context)
{
    return CTextDataDrawer::GetLinePitch(context.GetTextStyles().GetStyle(CETextStyleMgr::PartNameStyle),
                                         CTextDataDrawer::InLayoutUnits);
}

/// How the name of a staff stands before it. Whole pixels would let the screen and the printer break it differently, so
/// it is measured in layout units.
struct NameBeforeStaff
{
    TextData lines;
    double size = 1; ///< times that of its style
    int x = 0;       ///< on the page
};

/// A name that would run into the brace takes two lines, and gets smaller when that isn't enough.
NameBeforeStaff PlaceName(const ScoreDrawContext& context, const PageLayoutRecord& page, const CString& text, int x,
                          bool small)
{
    const double scale = small ? FindScaleOfShortNames(context.GetTextStyles()) : 1;
    const int mostInMargin = std::max(page.leftMargin - UnprintableEdge, 0);
    x = std::max(x, -mostInMargin); // A narrow margin would cut it off.
    const int start = page.left + page.leftMargin + x;
    const double room = context.GetStaffRecord().x - BraceWidth - start;
    constexpr int Style = CETextStyleMgr::PartNameStyle;
    const auto measure = [&](const TextData& lines) {
        return CTextDataDrawer(lines, context.GetTextStyles(), 100 * scale).GetMaxLineWidth();
    };
    TextData lines(text, Style);
    if (room > 0 && measure(lines) > room)
        lines = BreakName(text);
    const double width = measure(lines);
    const int margin = x + mostInMargin;
    if (width <= room || room + margin <= 0)
        return {lines, scale, start};
    // What could not be read then reaches into the margin. Without an indent the whole name stands there.
    constexpr double LeastPitch = 7.0 / 72 * UnitsPerInch;
    const double largest = room > 0 ? LeastPitch / FindPitchOfNames(context) : scale;
    const double size = std::max(scale * room / width, std::min({scale, largest, scale * (room + margin) / width}));
    return {lines, size, start - std::max(static_cast<int>(width * size / scale - room), 0)};
}

} // namespace

bool CanReadInstrumentName(const ScoreDrawContext& context, const CString& text, int x, bool small)
{
    constexpr double LeastPitch = 5.0 / 72 * UnitsPerInch;
    const PageLayoutRecord* page = PageToDrawOn(context);
    return page == nullptr || !context.HasCurrentStaff() || text.IsEmpty() ||
           PlaceName(context, *page, text, x, small).size * FindPitchOfNames(context) >= LeastPitch;
}

void DrawInstrumentName(ScoreDrawContext& context, const CString& text, int x, bool small, const StaffLine* last)
{
    const PageLayoutRecord* page = PageToDrawOn(context);
    if (page == nullptr || !context.HasCurrentStaff() || text.IsEmpty())
        return;
    const StaffLineRecord& staff = context.GetStaffRecord();
    const StaffLineRecord* lastStaff = last == nullptr ? nullptr : context.FindStaffRecord(last);
    const int bottom = (lastStaff == nullptr ? staff : *lastStaff).BottomY();
    const NameBeforeStaff place = PlaceName(context, *page, text, x, small);
    StyledText name(context, place.lines, CETextStyleMgr::PartNameStyle, place.size);
    name->Draw(context.ToDevice(place.x), (staff.y + bottom) / 2 - name->GetHeight() / 2);
}

int32_t FindIndentForName(const CETextStyleMgr& styles, const CString& name, int32_t x, bool small)
{
    constexpr int32_t Gap = 4 * BraceGap; // between the name and the brace
    const double size = small ? 100 * FindScaleOfShortNames(styles) : 100;
    return x + CTextDataDrawer(TextData(name, CETextStyleMgr::PartNameStyle), styles, size).GetMaxLineWidth() + Gap +
           BraceWidth;
}

CRect DrawSystemMarker(ScoreDrawContext& context, int y)
{
    if (context.GetDC() == nullptr)
        return {};
    const CPoint tip(context.DeviceX(0) - 3, context.GetStaffRecord().y + context.ToDevice(y));
    const CRect box(tip.x - 7, tip.y - 7, tip.x, tip.y + 7);
    const CPoint corners[] = {{box.left, box.top}, tip, {box.left, box.bottom}};
    context.PushBrush(context.ColorForFlags(-1, DrawHighlighted));
    context.SelectPen(context.ColorForFlags(-1, DrawActive), 0);
    context.GetDC()->DrawPolygon(corners, 3);
    context.PopPens();
    context.PopBrushes();
    return box;
}

void DrawHandlePoint(ScoreDrawContext& context, PaintItem& handle)
{
    if (context.GetDC() == nullptr)
        return;
    const PrintedHeights heights(context, handle.GetChunk());
    const CPoint point = handle.devicePoint = DevicePoint(context, handle.x, handle.y);
    context.PushBrush(context.ColorForFlags(-1, DrawHighlighted));
    context.SelectPen(HandleOutline, 0);
    context.GetDC()->DrawRectangle(point.x - 2, point.y - 2, point.x + 3, point.y + 3);
    context.PopPens();
    context.PopBrushes();
}

void DrawHandleLink(ScoreDrawContext& context, const PaintItem& handle)
{
    const PrintedHeights heights(context, handle.GetChunk());
    if (const PaintItem* partner = handle.GetPartner()) {
        DrawGuide(context, DevicePoint(context, handle.x, handle.y), DevicePoint(context, partner->x, partner->y),
                  context.ColorForFlags(-1, DrawHighlighted), 0);
    }
}

void DrawStaffGuideLine(ScoreDrawContext& context, int fromX, int toX, int height, uint32_t colour)
{
    DrawGuide(context, DevicePoint(context, fromX, height), DevicePoint(context, toX, height), colour, GuideLineWidth);
}

void DrawStaffMarkerLine(ScoreDrawContext& context, int x, int fromHeight, int toHeight, uint32_t colour)
{
    DrawGuide(context, DevicePoint(context, x, fromHeight), DevicePoint(context, x, toHeight), colour, GuideLineWidth);
}

void DrawStaffLabel(ScoreDrawContext& context, int x, int height, const CString& text)
{
    if (context.UseStaffFonts())
        context.PutText(context.DeviceX(x), context.DeviceYOfFinePosition(height), ScoreFont::MeasureNumbers, text);
}

void DrawSelectionFrame(ScoreDrawContext& context, CRect pixels)
{
    pixels.Normalize();
    if (context.GetDC() != nullptr)
        context.GetDC()->DrawSelectionRect(pixels);
}

} // namespace vx
