#pragma once

#include "MIDI/Events/MidiTrackEvent.h"

#include <array>
#include <memory>

class QWidget;

namespace vx {

class CWnd;

/// The controls in which the user edits one MIDI event: one for each of its values that can be changed, by the numbers
/// of namespace param. Whoever makes them places and shows them; they go with this object.
class MidiEventEditors
{
public:
    static constexpr int Count = param::Count;

    MidiEventEditors(CMidiTrackEvent& event, ValueMode mode, CWnd& owner, int firstControlId);
    ~MidiEventEditors();

    CMidiTrackEvent* GetEvent() const { return watch.GetEvent(); } ///< Null once the event is gone.
    QWidget* GetWidget(int number) const;                          ///< Null for a value without a control.
    int FindFocus() const;                                         ///< The control that has the focus, or -1.
    bool Owns(const CMidiParam* value) const;
    bool AreCurrent() const; ///< The event still has the values that the controls were given.

    /// Returns the first control whose text is no value, or -1. Such a control changes nothing.
    int ReadControls();

    struct Applied
    {
        bool changed = false;
        CMidiTrackEvent* event = nullptr; ///< As it is now: a note of a score may have become another. May be null.
    };
    /// Reads the controls and changes the event, as one step. The caller tells the views.
    Applied ApplyEventParams();

private:
    std::array<CString, Count> ReadEvent() const;

    MidiEventWatch watch;
    const ValueMode mode;
    std::array<CString, Count> givenTexts;
    std::array<std::unique_ptr<CMidiParam>, Count> params;
    std::array<std::unique_ptr<CWnd>, Count> controls;
};

} // namespace vx
