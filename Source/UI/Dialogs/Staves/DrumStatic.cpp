/*
 * Lays out sounds and note positions as rectangular fields, draws them, and edits the map by drags
 * between the two kinds. RebuildFields makes the list for the current set; drawing and hit testing
 * work from that list, while keys are read from the map each time. A press of the mouse sets
 * source, a move sets target, and the release lets Drop change the map and call onMapChanged. Both
 * pointers lead into the list, so a drag must end before the list is rebuilt.
 */
#include "UI/Dialogs/Staves/DrumStatic.h"

#include "Framework/GDI/DC.h"
#include "Framework/Windows/WindowConstants.h"
#include "MIDI/Playback/MidiOutputManager.h"
#include "Score/Instruments/InstrumentNames.h"
#include "UI/Dialogs/Staves/DrumSetTemplates.h"

#include <QPainter>
#include <QWidget>

#include <algorithm>
#include <cstdlib>
#include <utility>

namespace vx {

namespace {

// The grid has a fixed size, 500 by 400 pixels.
constexpr int RowHeight = 15;
constexpr int MiddleY = 200;
// 25 / 2 is 12, so 12 positions lie on either side of the middle one.
constexpr int MiddlePosition = DrumSetMap::PositionCount / 2;
constexpr int StaffLeft = 188;
constexpr int LedgerLeft = 228;
constexpr int StaffRight = 312;
constexpr int StripWidth = 13;
constexpr int LineThickness = 6;
constexpr int FirstKeyOfLeftColumn = 60;
// Each further key sits one row higher: key 35 has its top at 373, and key 59, 24 rows up, at 13.
constexpr QRect LowestOfRightColumn(378, 373, 120, 13);
constexpr QRect LowestOfLeftColumn(2, 351, 120, 13);
constexpr QRect ClefBox(213, MiddleY - 47, 12, 94);

constexpr QRgb Highlight = 0x0000FF;
constexpr QRgb StripOutline = 0xAAAAAA;
constexpr QRgb StripFill = 0xDDDDDD;

// A higher position has a smaller y: 12 lies at 200, 13 at 185, and the ends 0 and 24 at 380 and
// 20.
int YOfPosition(int position) { return MiddleY - (position - MiddlePosition) * RowHeight; }

bool IsOnTheRight(const CDrumField& instrument) { return instrument.number < FirstKeyOfLeftColumn; }

/// Between the edges that face each other.
QLine LinkBetween(const CDrumField& instrument, const CDrumField& position)
{
    const int nameY = instrument.rect.center().y();
    const int positionY = YOfPosition(position.number);
    return IsOnTheRight(instrument) ? QLine(instrument.rect.left(), nameY, position.rect.right() + 1, positionY)
                                    : QLine(instrument.rect.right() + 1, nameY, position.rect.left(), positionY);
}

} // namespace

CDrumStatic::CDrumStatic(DrumSetMap& map) : map(map)
{
    drums.SetDrum(true);
    RebuildFields();
}

// A sound may still be on when the grid goes, and no release of the button would then end it.
CDrumStatic::~CDrumStatic() { Sound(0); }

void CDrumStatic::ShowSet(int lineCount)
{
    // The drag ends first, since source and target would otherwise point to fields that the
    // rebuild has destroyed.
    EndDrag();
    set = lineCount;
    RebuildFields();
}

void CDrumStatic::RebuildFields()
{
    fields.clear();
    for (int key = DrumSetTemplates::FirstKey; key <= DrumSetTemplates::LastKey; ++key) {
        const bool isLeft = key >= FirstKeyOfLeftColumn;
        const int row = key - (isLeft ? FirstKeyOfLeftColumn : DrumSetTemplates::FirstKey);
        const QRect lowest = isLeft ? LowestOfLeftColumn : LowestOfRightColumn;
        fields.push_back({CDrumField::Instrument, key, lowest.translated(0, -row * RowHeight)});
    }
    for (int position = 0; position < DrumSetMap::PositionCount; ++position) {
        // Positions within the staff are wider than those outside it. With five lines the distance
        // is below 5 for positions 8 to 16: the lines at 8, 10, 12, 14 and 16, and the spaces
        // between them.
        const int left = std::abs(position - MiddlePosition) < CountLinesWithHidden() ? StaffLeft : LedgerLeft;
        // One pixel less than the row height keeps neighbours apart, so a point hits one position
        // at most.
        const QRect rect(left, YOfPosition(position) - RowHeight / 2, StaffRight - 1 - left, RowHeight - 1);
        fields.push_back({CDrumField::Position, position, rect});
    }
}

// The result points into the list and holds only until the next RebuildFields.
const CDrumField* CDrumStatic::FindField(CDrumField::Kind kind, int number) const
{
    const auto found = std::find_if(fields.begin(), fields.end(), [&](const CDrumField& field) {
        return field.kind == kind && field.number == number;
    });
    return found == fields.end() ? nullptr : &*found;
}

const CDrumField* CDrumStatic::HitTest(CPoint point) const
{
    const auto found = std::find_if(fields.begin(), fields.end(),
                                    [&](const CDrumField& field) { return field.rect.contains(point.ToQPoint()); });
    return found == fields.end() ? nullptr : &*found;
}

int CDrumStatic::KeyOf(const CDrumField& field) const
{
    // Fields count positions from 0, the map from FirstPosition.
    return field.kind == CDrumField::Instrument ? field.number
                                                : map.KeyForPosition(set, DrumSetMap::FirstPosition + field.number);
}

void CDrumStatic::SetKey(int position, int key) { map.SetKey(set, DrumSetMap::FirstPosition + position, key); }

// Drawing

void CDrumStatic::OnDraw(CDC& device)
{
    QPainter& painter = *device.GetPainter();
    painter.save();
    painter.fillRect(GetWidget()->rect(), Qt::white);
    QFont names(QStringLiteral("Arial"));
    names.setPixelSize(11);
    painter.setFont(names);

    DrawStaff(painter);
    for (const CDrumField& field : fields)
        DrawField(painter, field);
    painter.setRenderHint(QPainter::Antialiasing);
    // Half a pixel moves whole coordinates to pixel centres; without it, a smoothed horizontal
    // line would blur over two rows.
    painter.translate(0.5, 0.5);
    DrawLinks(painter);
    painter.restore();
}

void CDrumStatic::DrawStaff(QPainter& painter) const
{
    painter.setPen(Qt::black);
    painter.setBrush(Qt::white);
    painter.drawRect(ClefBox);

    // The strips show where the links end.
    const int lineCount = CountLinesWithHidden();
    const int staffReach = (lineCount - 1) * RowHeight;
    // The loop below draws lines two rows apart, so it must start where it will meet the staff.
    // Five lines reach 60 and it starts at -180; four reach 45 and it starts at -195, which leads
    // to -45, -15, 15 and 45.
    const int reach = (MiddlePosition + (lineCount + 1) % 2) * RowHeight;
    painter.setPen(QColor(StripOutline));
    painter.setBrush(QColor(StripFill));
    painter.drawRect(StaffLeft, MiddleY - staffReach, StripWidth, 2 * staffReach);
    painter.drawRect(StaffRight - StripWidth, MiddleY - reach, StripWidth, 2 * reach);
    painter.drawRect(LedgerLeft, MiddleY - reach, StripWidth, reach - staffReach);
    painter.drawRect(LedgerLeft, MiddleY + staffReach, StripWidth, reach - staffReach);

    for (int offset = -reach; offset <= reach; offset += 2 * RowHeight) {
        const int left = std::abs(offset) <= staffReach ? StaffLeft : LedgerLeft;
        // For a set of two, lineCount is 3, and the line at offset 0 is left out.
        if (offset != 0 || set == lineCount)
            painter.fillRect(left, MiddleY + offset - LineThickness / 2, StaffRight - left, LineThickness, Qt::black);
    }
}

void CDrumStatic::DrawField(QPainter& painter, const CDrumField& field) const
{
    const bool isDragged = &field == source || &field == target;
    if (field.kind == CDrumField::Position) {
        if (isDragged)
            painter.fillRect(field.rect, QColor(Highlight));
        return;
    }
    painter.setPen(isDragged ? QColor(Highlight) : QColor(Qt::black));
    painter.drawText(field.rect,
                     Qt::AlignVCenter | Qt::TextDontClip | (IsOnTheRight(field) ? Qt::AlignLeft : Qt::AlignRight),
                     GetInstrumentName(field.number, GeneralMidiDrumNames).ToQString());
}

void CDrumStatic::DrawLinks(QPainter& painter) const
{
    painter.setPen(Qt::black);
    for (const CDrumField& field : fields) {
        // A position without a sound has key 0, which no instrument field has, so nothing is found
        // and no line is drawn.
        const CDrumField* sound = FindField(CDrumField::Instrument, KeyOf(field));
        if (field.kind == CDrumField::Position && sound != nullptr)
            painter.drawLine(LinkBetween(*sound, field));
    }
    // A target is set only while there is a source, so source is not null here.
    if (target != nullptr) {
        painter.setPen(QColor(Highlight));
        painter.drawLine(source->kind == CDrumField::Instrument ? LinkBetween(*source, *target)
                                                                : LinkBetween(*target, *source));
    }
}

// The mouse

void CDrumStatic::OnLeftButtonDown(uint32_t flags, CPoint point)
{
    EndDrag();
    source = HitTest(point);
    if (source != nullptr && (flags & held::Shift) != 0)
        Sound(KeyOf(*source));
}

void CDrumStatic::OnMouseMove(uint32_t flags, CPoint point)
{
    const CDrumField* field = HitTest(point);
    // Only a field of the other kind can be a target. Over anything else the target goes away
    // again, and a release there changes nothing.
    const CDrumField* reached = source != nullptr && field != nullptr && field->kind != source->kind ? field : nullptr;
    if (std::exchange(target, reached) != reached)
        Invalidate();
    // Between the fields the key is 0, so a sweep with Shift falls silent there.
    if ((flags & held::LeftButton) != 0 && (flags & held::Shift) != 0)
        Sound(field != nullptr ? KeyOf(*field) : 0);
}

void CDrumStatic::OnLeftButtonUp(uint32_t, CPoint)
{
    // Drop needs the two fields that EndDrag clears, so it comes first.
    if (target != nullptr)
        Drop();
    EndDrag();
    Sound(0);
}

void CDrumStatic::OnRightButtonDown(uint32_t, CPoint point)
{
    const CDrumField* field = HitTest(point);
    // During a drag the right button only calls the drag off.
    if (source == nullptr && field != nullptr && field->kind == CDrumField::Position) {
        SetKey(field->number, 0);
        onMapChanged();
    }
    EndDrag();
}

/// A sound has one position, so it leaves the one that it had.
void CDrumStatic::Drop()
{
    const bool fromSound = source->kind == CDrumField::Instrument;
    // The key comes from the instrument field, whichever way the drag went.
    const int key = (fromSound ? source : target)->number;
    // The old position is cleared first; done later, this would clear the new one too. When key 38
    // moves from position 10 to 14, position 10 becomes 0 and 14 loses the key that it had. Other
    // sets stay as they are.
    for (const CDrumField& field : fields) {
        if (field.kind == CDrumField::Position && KeyOf(field) == key)
            SetKey(field.number, 0);
    }
    SetKey((fromSound ? target : source)->number, key);
    onMapChanged();
}

void CDrumStatic::EndDrag()
{
    source = target = nullptr;
    Invalidate();
}

void CDrumStatic::Sound(int key)
{
    // Mouse moves ask for the same key again and again; the note starts anew only when the key
    // differs.
    if (std::exchange(soundingKey, key) == key)
        return;
    if (key != 0)
        PlayPreviewNote(key, 0, &drums, true);
    else
        StopPreviewNote();
}

} // namespace vx
