#pragma once

#include "UI/MidiViews/MidiEventListBox.h"
#include "UI/MidiViews/MidiFormView.h"

namespace Ui {
class CMidiEventList;
}

namespace vx {

/// Lists the events of one track. The rows are the affair of its CMidiEventListBox; it has the buttons, the filters and
/// the commands.
class CMidiEventList : public CMidiFormView, public CMidiPerTrackView
{
    VX_CREATABLE_CLASS(CMidiEventList, CMidiFormView)

public:
    CMidiEventList();
    ~CMidiEventList() override;
    static void RegisterCommands();

    CMidiTrack* GetTrack() const override { return track; }
    void SetTrack(CMidiTrack* newTrack) override;
    CMidiEventListBox& GetListBox() { return list; }

    // For the list box
    const QWidget& GetColumnHeader(int column) const;
    bool IsCancelPressed() const;
    void OnListSelectionChanged();
    void SynchronizeViews(int32_t time);

    // Replaced operations
    int OnCreate(CreateRecord& record) override;
    void OnFirstUpdate() override;
    void OnDocumentUpdate(CView* sender, int64_t hint, CObject* object) override;
    void OnEditEnded() override { RefillLater(); }
    void OnViewActivation(bool activate, CView* activated, CView* deactivated) override;
    void OnLeftButtonDown(uint32_t flags, CPoint point) override;
    void OnDestroy() override;
    void OnSnap(int command) override;
    void EndDrag() override;

private:
    void ConnectControls();
    void Refresh();
    void RefillLater();
    void LeaveTrackFor(CMidiTrack* other);

    // Commands
    bool RunInEditor(int command);
    int32_t PrepareForPaste(); ///< Returns the time to paste at.
    void OnCopy();
    void OnCut();
    void OnPaste();
    void OnErase();
    void OnDeleteTrack();
    CMidiTrack* FindTrackBeside(int command) const;
    void OnUpdateEdit(CCmdUI* ui);
    void OnUpdatePaste(CCmdUI* ui);

    const std::unique_ptr<Ui::CMidiEventList> form;
    CMidiEventListBox list{*this};
    CMidiTrack* track = nullptr;
    bool isRefillDue = false;
    bool isTellingSelection = false;
};

} // namespace vx
