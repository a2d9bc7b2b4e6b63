/*
 * Edits a PageFormat through spin boxes, lists for paper and orientation, and a preview whose
 * margins can be dragged. Every change goes into pageFormat first, is limited there so that the
 * margins leave an inch for music where the page allows it, and is then shown by ShowLengths in
 * the boxes and the preview. The boxes show rounded numbers, so pageFormat, not the form, holds
 * the true lengths. For dragging, FindMarginsAt picks the margins near the pointer and
 * DragMarginsTo moves them while the left button is down.
 */
#include "UI/Dialogs/Document/PageTemplateSettings.h"

#include "Framework/Core/StringTable.h"
#include "Framework/Dialogs/DataExchange.h"
#include "Resources/ResourceTables.h"
#include "Score/ProgramSettings.h"
#include "Score/ScoreUnits.h"
#include "forms/ui_CPageTemplateSettings.h"

#include <QMouseEvent>
#include <QSignalBlocker>

#include <algorithm>
#include <cmath>

namespace vx {

namespace {

enum Control
{
    PreviewFrame = 1091,
    NameEdit = 1185
};

constexpr int32_t LeastRoomForMusic = UnitsPerInch;

struct PageUnit
{
    double length; ///< In layout units.
    TextId name;
    double shortestSide;
    double longestSide;
};

PageUnit GetPageUnit()
{
    constexpr PageUnit Inch = {UnitsPerInch, 52000, 4, 100};
    constexpr PageUnit Centimetre = {10 * UnitsPerMillimetre, 52001, 10, 250};
    return ProgramSettings().GetPageInt(app_setting::PageUnits) == app_setting::Inches ? Inch : Centimetre;
}

Qt::CursorShape CursorFor(Qt::Edges margins)
{
    const bool level = (margins & (Qt::TopEdge | Qt::BottomEdge)) != 0;
    const bool upright = (margins & (Qt::LeftEdge | Qt::RightEdge)) != 0;
    // Top left and bottom right share one diagonal: there both flags are equal, both set or both
    // clear. The other two corners get the opposite one.
    if (level && upright)
        return margins.testFlag(Qt::TopEdge) == margins.testFlag(Qt::LeftEdge) ? Qt::SizeFDiagCursor
                                                                               : Qt::SizeBDiagCursor;
    return level ? Qt::SizeVerCursor : upright ? Qt::SizeHorCursor : Qt::ArrowCursor;
}

} // namespace

CPageTemplateSettings::CPageTemplateSettings(CWnd* parentWindow) : CDialog(parentWindow)
{
    SetForm<Ui::CPageTemplateSettings>(*this, [this](Ui::CPageTemplateSettings& made) { PrepareForm(made); });
}

void CPageTemplateSettings::PrepareForm(Ui::CPageTemplateSettings& made)
{
    using Page = PageFormat;
    form = &made;
    form->framePagePreview->SetPaintWindow(&preview);
    form->framePagePreview->installEventFilter(this);
    // Both lists get their values before they are connected; otherwise OnPaperChosen would run
    // during setup and could alter the format. Kinds above Custom are shown as Custom.
    form->comboBoxType->setCurrentIndex(std::min<int>(pageFormat.paperKind, Page::Custom));
    form->comboBoxOrientation->setCurrentIndex(pageFormat.orientation == Page::Landscape ? 1 : 0);
    for (QComboBox* list : {form->comboBoxType, form->comboBoxOrientation})
        connect(list, qOverload<int>(&QComboBox::currentIndexChanged), this, &CPageTemplateSettings::OnPaperChosen);

    fields = {{form->spinBoxPageWidth, &Page::width},
              {form->spinBoxPageHeight, &Page::height},
              {form->spinBoxTopMargin, &Page::topMargin, &Page::height, &Page::bottomMargin},
              {form->spinBoxBottomMargin, &Page::bottomMargin, &Page::height, &Page::topMargin},
              {form->spinBoxLeftMargin, &Page::leftMargin, &Page::width, &Page::rightMargin},
              {form->spinBoxRightMargin, &Page::rightMargin, &Page::width, &Page::leftMargin}};
    for (const LengthField& field : fields) {
        field.box->setSingleStep(0.1);
        field.box->setSuffix(QLatin1Char(' ') + StringTableText(GetPageUnit().name).ToQString());
        // The field is captured by value, so the handler does not depend on where the vector keeps
        // its elements.
        connect(field.box, qOverload<double>(&QDoubleSpinBox::valueChanged), this,
                [this, field] { OnLengthTyped(field); });
    }
}

void CPageTemplateSettings::ExchangeData(DataExchangeContext& exchange)
{
    DataExchangeBindControl(exchange, PreviewFrame, preview);
    DataExchangeText(exchange, NameEdit, pageFormat.name);
}

void CPageTemplateSettings::OnInitDialog()
{
    pageFormat.name = pageFormat.name.ToQString().trimmed();
    CDialog::OnInitDialog();
    ShowLengths();
}

// The lengths

void CPageTemplateSettings::ApplyPaperKindAndOrientation()
{
    if (pageFormat.paperKind < PageFormat::Custom)
        pageFormat.SetPaper(pageFormat.paperKind, pageFormat.orientation);
    // Only a size that contradicts the orientation is turned: 300 wide and 200 high becomes 200 by
    // 300 for portrait.
    if ((pageFormat.width > pageFormat.height) != (pageFormat.orientation == PageFormat::Landscape))
        std::swap(pageFormat.width, pageFormat.height);
}

void CPageTemplateSettings::OnPaperChosen()
{
    pageFormat.paperKind = form->comboBoxType->currentIndex();
    pageFormat.orientation = form->comboBoxOrientation->currentIndex();
    ApplyPaperKindAndOrientation();
    KeepRoomForMusic();
    ShowLengths();
}

void CPageTemplateSettings::OnLengthTyped(const LengthField& field)
{
    pageFormat.*field.length = int32_t(std::lround(field.box->value() * GetPageUnit().length));
    // A margin typed too wide is cut itself, while a changed side leaves its own value alone and
    // shrinks the margins instead.
    if (field.side != nullptr)
        pageFormat.*field.length = std::min(pageFormat.*field.length, GetWidestMargin(field));
    else
        KeepRoomForMusic();
    // The box in use is skipped so that its text is not rewritten during typing. Its range needs
    // no update either, as a margin's limit depends on the side and the opposite margin, not on
    // itself.
    ShowLengths(field.box);
}

int32_t CPageTemplateSettings::GetWidestMargin(const LengthField& margin) const
{
    // With a side of 8 inches and an opposite margin of 2 the limit is 5 inches. It is never below
    // 0, which keeps the range valid for the clamp in DragMarginsTo.
    return std::max(0, pageFormat.*margin.side - pageFormat.*margin.opposite - LeastRoomForMusic);
}

/// On a page that has become too small for them, both margins of a side shrink alike.
void CPageTemplateSettings::KeepRoomForMusic()
{
    const auto fit = [](int32_t side, int32_t& first, int32_t& second) {
        const int32_t allowed = std::max(0, side - LeastRoomForMusic);
        if (first + second <= allowed)
            return;
        // On a side of 5 inches, margins of 3 and 3 have 4 inches allowed, and each becomes 3 * 4
        // / 6 = 2. The product needs 64 bits, and the divisor is above 0 because it exceeds
        // allowed. The second margin takes the remainder, so rounding cannot make the sum miss the
        // limit.
        first = int32_t(int64_t{first} * allowed / (first + second));
        second = allowed - first;
    };
    fit(pageFormat.width, pageFormat.leftMargin, pageFormat.rightMargin);
    fit(pageFormat.height, pageFormat.topMargin, pageFormat.bottomMargin);
}

void CPageTemplateSettings::ShowLengths(const QDoubleSpinBox* beingTyped)
{
    const PageUnit unit = GetPageUnit();
    for (const LengthField& field : fields) {
        if (field.box == beingTyped)
            continue;
        // Without this, setRange and setValue would emit valueChanged, and OnLengthTyped would
        // replace the exact length with the rounded one.
        const QSignalBlocker silence(field.box);
        if (field.side != nullptr) {
            // The range is set before the value, because a spin box forces its value into the
            // current range.
            field.box->setRange(0, GetWidestMargin(field) / unit.length);
        }
        else {
            field.box->setRange(unit.shortestSide, unit.longestSide);
            field.box->setEnabled(pageFormat.paperKind >= PageFormat::Custom);
        }
        field.box->setValue(pageFormat.*field.length / unit.length);
    }
    preview.SetPage(pageFormat);
}

// Dragging in the preview

bool CPageTemplateSettings::eventFilter(QObject* watched, QEvent* event)
{
    if (event->type() != QEvent::MouseMove && event->type() != QEvent::MouseButtonPress)
        return CDialog::eventFilter(watched, event);
    const auto& mouse = static_cast<QMouseEvent&>(*event);
    const CPoint point = preview.ClientToPage({mouse.x(), mouse.y()});
    // While the left button is held the margins are not looked up again, so a drag keeps those it
    // started with, however far the pointer goes.
    if (event->type() == QEvent::MouseMove && mouse.buttons().testFlag(Qt::LeftButton))
        DragMarginsTo(point);
    else
        FindMarginsAt(point);
    return true;
}

void CPageTemplateSettings::FindMarginsAt(CPoint point)
{
    // An eighth of the page width serves both directions, so the reach is the same across and
    // down.
    const int32_t reach = pageFormat.width / 8;
    const CRect music(pageFormat.leftMargin, pageFormat.topMargin, pageFormat.width - pageFormat.rightMargin,
                      pageFormat.height - pageFormat.bottomMargin);
    const auto nearer = [&](int place, int first, Qt::Edge firstEdge, int second, Qt::Edge secondEdge) {
        const int toFirst = std::abs(place - first);
        const int toSecond = std::abs(place - second);
        // On a page 800 wide the reach is 100: with margin lines at 80 and 720, x = 150 picks the
        // left one and x = 400 picks none. A tie goes to the first edge.
        return std::min(toFirst, toSecond) > reach ? Qt::Edges() : toFirst <= toSecond ? firstEdge : secondEdge;
    };
    marginsUnderPointer = {};
    // The pointer must be near the music area in both directions; otherwise a point in line with a
    // margin but far beyond its end would pick it. Near a corner both directions contribute an
    // edge.
    if (point.x >= music.left - reach && point.x <= music.right + reach && point.y >= music.top - reach &&
        point.y <= music.bottom + reach)
        marginsUnderPointer = nearer(point.x, music.left, Qt::LeftEdge, music.right, Qt::RightEdge) |
                              nearer(point.y, music.top, Qt::TopEdge, music.bottom, Qt::BottomEdge);
    form->framePagePreview->setCursor(CursorFor(marginsUnderPointer));
}

void CPageTemplateSettings::DragMarginsTo(CPoint point)
{
    const auto drag = [&](Qt::Edge edge, Length margin, int32_t wanted) {
        // Edges that FindMarginsAt has not picked are passed over, so the four calls below move
        // one margin, two at a corner, or none.
        for (const LengthField& field : fields)
            if (field.length == margin && marginsUnderPointer.testFlag(edge))
                pageFormat.*margin = std::clamp(wanted, 0, GetWidestMargin(field));
    };
    drag(Qt::TopEdge, &PageFormat::topMargin, point.y);
    // Bottom and right margins count from the far side: x = 700 on a page 800 wide asks for a
    // right margin of 100.
    drag(Qt::BottomEdge, &PageFormat::bottomMargin, pageFormat.height - point.y);
    drag(Qt::LeftEdge, &PageFormat::leftMargin, point.x);
    drag(Qt::RightEdge, &PageFormat::rightMargin, pageFormat.width - point.x);
    ShowLengths();
}

} // namespace vx
