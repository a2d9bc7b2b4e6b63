#include "UI/MidiViews/GrCtControllerCmb.h"

#include "Framework/Core/StringTable.h"
#include "MIDI/MidiTypes.h"
#include "Resources/ResourceTables.h"

#include <QAbstractItemView>
#include <QComboBox>

#include <algorithm>

namespace vx {

namespace {

constexpr int LaneChooserId = 32972;
constexpr TextId FirstControllerLaneText = 33001;
constexpr TextId VelocityLaneText = 33128;
constexpr TextId TempoLaneText = 33129;

} // namespace

bool CGrCtControllerCmb::CreateInView(CWnd& view)
{
    if (!CreateControl(style::Visible, CRect(), &view, LaneChooserId))
        return false;
    AppendItem(StringTableText(VelocityLaneText));
    AppendItem(StringTableText(TempoLaneText));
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
    const int height = bottom <= 16 ? 15 : bottom < 20 ? 17 : 20;
    SetEditHeight(height);
    if (QComboBox* box = GetComboBox())
        box->setGeometry(0, bottom - height, right, height);
}

} // namespace vx
