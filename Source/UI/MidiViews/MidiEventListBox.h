#pragma once

#include "Framework/Controls/ListBox.h"
#include "MIDI/Events/EventKinds.h"
#include "UI/Dialogs/Midi/MidiEventEditors.h"

#include <deque>
#include <optional>

class QKeyEvent;

namespace vx {

class CMidiEventList;

/// The rows of an event list: one for each event of its track, in columns under the view's headers. A row that is
/// selected alone has editors over its values.
///
/// The items of the widget are blank, and only as many as the rows. A row's texts are made when it is painted.
class CMidiEventListBox : public CListBox
{
    VX_CLASS(CMidiEventListBox, CListBox)

public:
    explicit CMidiEventListBox(CMidiEventList& view) : view(view) {}

    void InitAppearance(); ///< Once it has its widget.

    // Rows
    uint16_t kindFilter = kinds::All & ~kinds::NotesOff; ///< Call Refill after a change.
    void Refill();
    void DropRows(); ///< Also closes the editors, without applying. It does not look at the model.
    CMidiTrackEvent* GetEvent(int row) const;             ///< Null outside the list, and when the event has gone.
    int FindEventRow(const CMidiTrackEvent* event) const; ///< -1 when it has none.
    CMidiTrackEvent* GetCurrentEvent() const; ///< The one that is edited, else that of the caret; may be null.
    void ScrollToTime(int32_t time);

    // Selection
    bool HasSelectedRows() const;
    void SelectAllRows();
    void SelectRowsFromModel();
    void PrepareForCommand(); ///< Applies what was typed, and lets the model's selection be that of the rows.

    // Editing (MidiEventListEditing.cpp)
    bool CanEdit() const;
    void InsertEvent();
    void OnApplyEdit();
    void OnCancelEdit() { CloseEditors(); }

    // Replaced operations
    void DrawItem(DrawItemRecord& record) override;
    void MeasureItem(MeasureItemRecord& record) override;
    const MessageMap& GetClassMessageMap() const override;
    void OnDestroy() override;

private:
    struct Row : MidiEventWatch
    {
        Row(CMidiTrackEvent& event, const void* list, int index) : MidiEventWatch(event, list), index(index) {}
        const int index;
    };

    void SetRowCount(int count);
    void SetCaret(int row);
    void SelectRows(const std::vector<int>& ascending);
    void SelectModelFromRows();
    void SelectPartnerRows();
    void OnSelectionChanged();
    void OnScrolled();
    QRect GetCellRect(const CMidiTrackEvent& event, int column, const QRect& rowRect) const;

    // MidiEventListEditing.cpp
    void WatchUser();
    bool OnKey(const QKeyEvent& key);
    void OnRowDoubleClick();
    intptr_t OnParamEdited(uintptr_t, intptr_t value);
    void BeginEdit(CMidiTrackEvent* event, int focusedColumn = -1);
    void SelectAndEdit(CMidiTrackEvent* event, int focusedColumn = -1);
    MidiEventEditors::Applied ApplyEditors(); ///< Closes them if that changes the event.
    void CloseEditors();
    void PlaceEditors();
    CMidiTrackEvent* GetEditedEvent() const { return editors ? editors->GetEvent() : nullptr; }

    CMidiEventList& view;
    std::deque<Row> rows;
    std::optional<MidiEventEditors> editors;
    bool isChangingItself = false; ///< What the widget reports meanwhile is not the user's doing.
    QObject connections;           ///< The widget outlives this object; its signals and events end with this.
};

} // namespace vx
