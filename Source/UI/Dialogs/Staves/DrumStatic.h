#pragma once

#include "Framework/Controls/Static.h"
#include "MIDI/MidiInstrument.h"

#include <QRect>

#include <functional>
#include <vector>

class QPainter;

namespace vx {

class DrumSetMap;

/// A place on the grid that the mouse can take: the name of a sound, or a note position of the staff.
struct CDrumField
{
    enum Kind
    {
        Instrument,
        Position
    };
    Kind kind;
    int number; ///< The key of a sound; for a position, its index from the lowest.
    QRect rect;
};

/// Shows a percussion staff between two columns of sounds, with a line from each note position to the sound that it
/// plays. A drag joins the two, the right button frees a position, and with Shift the sound under the mouse is heard.
class CDrumStatic : public CStatic
{
public:
    /// It edits the map in place, which must outlive it.
    explicit CDrumStatic(DrumSetMap& map);
    ~CDrumStatic() override;

    std::function<void()> onMapChanged;

    void ShowSet(int lineCount); ///< Also after somebody else has changed the map.
    const CDrumField* FindField(CDrumField::Kind kind, int number) const;

    void OnDraw(CDC& device) override;
    void OnLeftButtonDown(uint32_t flags, CPoint point) override;
    void OnLeftButtonDoubleClick(uint32_t flags, CPoint point) override { OnLeftButtonDown(flags, point); }
    void OnMouseMove(uint32_t flags, CPoint point) override;
    void OnLeftButtonUp(uint32_t flags, CPoint point) override;
    void OnRightButtonDown(uint32_t flags, CPoint point) override;

private:
    void RebuildFields();
    const CDrumField* HitTest(CPoint point) const;
    int KeyOf(const CDrumField& field) const; ///< 0 for a position without a sound.
    void SetKey(int position, int key);
    int CountLinesWithHidden() const { return set == 2 ? 3 : set; }

    void DrawStaff(QPainter& painter) const;
    void DrawField(QPainter& painter, const CDrumField& field) const;
    void DrawLinks(QPainter& painter) const;

    void Drop();
    void EndDrag();
    void Sound(int key); ///< In place of the one before; 0 is silence.

    DrumSetMap& map;
    int set = 1;
    std::vector<CDrumField> fields;
    const CDrumField* source = nullptr; ///< While it is dragged.
    const CDrumField* target = nullptr; ///< One of the other kind that the drag has reached.
    CMidiInstrument drums;
    int soundingKey = 0;
};

} // namespace vx
