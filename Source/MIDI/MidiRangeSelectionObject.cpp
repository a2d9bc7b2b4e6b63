/*
 * Applies one action to a whole tree of containers and their events. Derived classes only name
 * what lies directly below them, through VisitContainers and VisitEvents; VisitAll does the
 * recursion, and the public methods hand it the flag to change. Selecting or deselecting
 * everything also opens the stored ranges of the whole tree.
 */
#include "MIDI/MidiRangeSelectionObject.h"

namespace vx {

void CMidiRangeSelectionObject::MarkAll(bool withContainers) { VisitAll(withContainers, &CMidiObject::SetMark); }

void CMidiRangeSelectionObject::UnmarkAll(bool withContainers) { VisitAll(withContainers, &CMidiObject::ClearMark); }

void CMidiRangeSelectionObject::SelectAll(bool withContainers)
{
    // Done even without withContainers, as an old range would no longer fit the selection.
    ClearRanges();
    VisitAll(withContainers, &CMidiObject::Select);
}

void CMidiRangeSelectionObject::DeselectAll(bool withContainers)
{
    ClearRanges();
    VisitAll(withContainers, &CMidiObject::Deselect);
}

void CMidiRangeSelectionObject::SetSavedSelectionAll(bool on, bool withContainers)
{
    VisitAll(withContainers, [on](CMidiObject& object) { object.SetSavedSelection(on); });
}

void CMidiRangeSelectionObject::SaveSelectionAll(bool withContainers)
{
    VisitAll(withContainers, &CMidiObject::SaveSelection);
}

bool CMidiRangeSelectionObject::HasSelection()
{
    bool found = IsSelected();
    // Once something is found, the remaining visits skip their own search.
    VisitContainers([&](CMidiRangeSelectionObject& container) { found = found || container.HasSelection(); });
    VisitEvents([&](CMidiObject& event) { found = found || event.IsSelected(); });
    return found;
}

void CMidiRangeSelectionObject::StoreRange(int32_t start, int32_t end, int32_t limit)
{
    // With a limit of 3840, a start of 5000 opens both bounds.
    rangeStart = start < limit ? start : OpenBound;
    rangeEnd = start < limit ? end : OpenBound;
    Select();
}

void CMidiRangeSelectionObject::VisitAll(bool withContainers, const ObjectVisitor& visit)
{
    VisitContainers([&](CMidiRangeSelectionObject& container) { container.VisitAll(withContainers, visit); });
    VisitEvents(visit);
    if (withContainers)
        visit(*this);
}

void CMidiRangeSelectionObject::ClearRanges()
{
    rangeStart = rangeEnd = OpenBound;
    VisitContainers(&CMidiRangeSelectionObject::ClearRanges);
}

} // namespace vx
