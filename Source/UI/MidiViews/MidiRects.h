#pragma once

#include "MIDI/Events/MidiTrackEvent.h"
#include "UI/MidiViews/MidiInk.h"

#include <memory>
#include <vector>

/// The rectangles through which a view draws events and finds them under the mouse. They count ticks across and the
/// view's vertical units down, and are all made anew after each change of the model.
namespace vx {

class CMidiMeasureRect;
class CMidiViewBase;

/// One event, counted from the corner of its measure rectangle, which owns it. Each note of a tie chain is a *piece*.
class CMidiRect : public CRect, public MidiEventWatch
{
public:
    CMidiRect(const CRect& edges, CMidiTrackEvent& event, const CMidiMeasureRect& measureRect);
    ~CMidiRect() override;

    CRect GetPixels(MidiScales scales) const; ///< From the corner of the view's contents.
    CRect GetUnionRect() const;               ///< Around all pieces, from the same corner.

    CMidiRect* GetPreviousPiece() const { return previous; }
    CMidiRect* GetNextPiece() const { return next; }
    void SetPreviousPiece(CMidiRect& piece);

    /// Counts, for all pieces, why the event is lit: it sounds, or the mouse is on it.
    void ChangeHighlight(bool on);
    virtual void Draw(CDC& dc, MidiScales scales, bool outlined) const;

    ColorRef fillColour = 0x0000FF;

protected:
    ColorRef GetColour() const;
    bool IsSelected() const { return GetEvent() != nullptr && GetEvent()->IsSelected(); }

private:
    const CMidiMeasureRect& measureRect;
    CMidiRect* previous = nullptr;
    CMidiRect* next = nullptr;
    int highlights = 0;
};

/// A program change: a triangle that points down at its time.
class CMidiPChRect : public CMidiRect
{
public:
    using CMidiRect::CMidiRect;

    CRect GetDeviceRect(MidiScales scales) const; ///< Around the triangle.
    bool HitTest(CPoint pixel, MidiScales scales) const;
    void Draw(CDC& dc, MidiScales scales, bool outlined) const override;
};

/// A value in the controllers view, which joins them to a line itself.
class CMidiControllerRect : public CMidiRect
{
public:
    using CMidiRect::CMidiRect;

    void Draw(CDC&, MidiScales, bool) const override {}
};

/// One row of a view in one bar. A rest of several bars has one for each of them, which are its *passes*.
class CMidiMeasureRect : public CRect
{
public:
    struct Place
    {
        int systemIndex;
        int row;
        int32_t passOffset; ///< The ticks of the passes before this one.
    };

    CMidiMeasureRect(const CRect& edges, const CMidiViewBase& view, Place place);

    const CMidiViewBase& GetView() const { return view; }
    CMidiMeasure* GetMeasure() const; ///< Looked up each time, because the bar may have gone; null then.
    int32_t GetPassOffset() const { return place.passOffset; }
    /// Returns the event's ticks from the left edge, or -1 when the view does not show it in this pass.
    int32_t FindPositionOf(const CMidiTrackEvent& event) const;

    template <class Rect>
    Rect& AddRect(const CRect& edges, CMidiTrackEvent& event)
    {
        return static_cast<Rect&>(*rects.emplace_back(std::make_unique<Rect>(edges, event, *this)));
    }
    const std::vector<std::unique_ptr<CMidiRect>>& GetRects() const { return rects; }
    CMidiRect* FindRectAt(CPoint pixel, MidiScales scales) const; ///< The first one; its edges belong to it.

    void Draw(CDC& dc, MidiScales scales) const;

    bool outlined = false; ///< Its events are set off from each other by white lines.

private:
    const CMidiViewBase& view;
    Place place;
    std::vector<std::unique_ptr<CMidiRect>> rects;
};

/// Whether they touch. Unlike in CRect, right and bottom edges count.
inline bool RectsMeet(const CRect& a, const CRect& b)
{
    return a.left <= b.right && b.left <= a.right && a.top <= b.bottom && b.top <= a.bottom;
}

} // namespace vx
