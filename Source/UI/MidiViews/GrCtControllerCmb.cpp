/*
 * Offers the velocity, tempo and controller lanes in a combo box at the bottom left of a view.
 * CreateInView appends the items in the order the lane constants rely on, as the item number alone
 * tells the lane. PlaceAt sets the geometry and then fits the font to it.
 */
#include "UI/MidiViews/GrCtControllerCmb.h"

#include "Framework/Core/StringTable.h"
#include "MIDI/MidiTypes.h"
#include "Resources/ResourceTables.h"

#include <QAbstractItemView>
#include <QApplication>
#include <QComboBox>
#include <QStyle>
#include <QStyleOptionComboBox>

#include <algorithm>

namespace vx {

namespace {

constexpr int LaneChooserId = 32972;
constexpr TextId FirstControllerLaneText = 33001;
constexpr TextId VelocityLaneText = 33128;
constexpr TextId TempoLaneText = 33129;

/// The lane that is shown first has the longest name of the usual ones, and must be whole in any desktop's font.
void FitFont(QComboBox& box)
{
    constexpr int SmallestPixels = 8;
    QStyleOptionComboBox option;
    option.initFrom(&box);
    // The style's edit field excludes frame and arrow. It is worked out from the box's present
    // size, so the geometry must be set first.
    const int room =
        box.style()->subControlRect(QStyle::CC_ComboBox, &option, QStyle::SC_ComboBoxEditField, &box).width();
    // Starts from the application's font, not the box's own, so that the text can grow again when
    // the box gets wider.
    QFont font = QApplication::font(&box);
    int pixels = QFontInfo(font).pixelSize();
    const auto isTooWide = [&] {
        return QFontMetrics(font).horizontalAdvance(box.itemText(CGrCtControllerCmb::VelocityLane)) > room;
    };
    // Stops at 8 pixels even if the name is still too wide.
    while (isTooWide() && pixels > SmallestPixels)
        font.setPixelSize(--pixels);
    box.setFont(font);
}

} // namespace

bool CGrCtControllerCmb::CreateInView(CWnd& view)
{
    if (!CreateControl(style::Visible, CRect(), &view, LaneChooserId))
        return false;
    AppendItem(StringTableText(VelocityLaneText));
    AppendItem(StringTableText(TempoLaneText));
    // Controller 1 takes text 33001 and becomes item 2, after the two lanes above.
    for (int number = 1; number <= MostMidiData; ++number)
        AppendItem(StringTableText(FirstControllerLaneText + number - 1));
    SetCurrentIndex(VelocityLane);

    QComboBox& box = *GetComboBox();
    box.setMaxVisibleItems(20);
    box.view()->setMinimumWidth(box.sizeHint().width()); // the names are longer than the corner is wide
    return true;
}

void CGrCtControllerCmb::PlaceAt(int right, int bottom)
{
    // A bottom of 18 gives a height of 17 and a top of 1.
    const int height = bottom <= 16 ? 15 : bottom < 20 ? 17 : 20;
    SetEditHeight(height);
    QComboBox* box = GetComboBox();
    if (box == nullptr)
        return;
    box->setGeometry(0, bottom - height, right, height);
    FitFont(*box);
}

} // namespace vx
