#pragma once

#include "Framework/Controls/Static.h"
#include "Score/Chunks/Signs/GuitarChunkData.h"

#include <functional>
#include <optional>

namespace vx {

class CGuitarChordChunkDrawer;
class IPropertiesOwner;

/// A fret diagram that is edited with the mouse. A click above a string makes it open, muted and unmarked in turn; a
/// click on a fret sets or takes a finger; a drag along a fret lays or lifts a barre; the right button frees a string.
class CGuchCtrl : public CStatic
{
public:
    /// It edits the chord in place, which must outlive it. The document, if any, says how names look.
    CGuchCtrl(CGuitarChunkData& chord, const IPropertiesOwner* document) : chord(chord), document(document) {}

    std::function<void()> onEdited;

    /// Where a finger stands on the string; row 0 is above the nut.
    CPoint GetPlace(int string, int row) const;

    void OnDraw(CDC& device) override;
    void OnLeftButtonDown(uint32_t flags, CPoint point) override;
    void OnMouseMove(uint32_t flags, CPoint point) override;
    void OnLeftButtonUp(uint32_t flags, CPoint point) override;
    void OnLeftButtonDoubleClick(uint32_t flags, CPoint point) override { OnLeftButtonDown(flags, point); }
    void OnRightButtonDown(uint32_t flags, CPoint point) override;

private:
    /// From the press of the button to its release.
    struct Stroke
    {
        int row;
        size_t firstString;
        size_t lastString;
    };

    CGuitarChordChunkDrawer MakeDrawer(const CGuitarChunkData& shown) const;
    std::optional<Stroke> BeginStrokeAt(CPoint point) const;
    size_t NearestString(int x) const;
    CGuitarChunkData WithStroke() const;
    void TakeEdit(const CGuitarChunkData& edited);

    CGuitarChunkData& chord;
    const IPropertiesOwner* document;
    std::optional<Stroke> stroke;
};

} // namespace vx
