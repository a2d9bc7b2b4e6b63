#pragma once

#include "Framework/Dialogs/Dialog.h"
#include "UI/Dialogs/Structure/ScrStrucCtrl.h"

namespace Ui {
class CScrStrucDlg;
}

namespace vx {

/// Shows the open scores as boxes, and lets the user regroup them into new ones. It ends with OK only for a layout
/// that can be built.
class CScrStrucDlg : public CDialog
{
    VX_CLASS(CScrStrucDlg, CDialog)

public:
    explicit CScrStrucDlg(ScrStrucLayout asRead, CWnd* parentWindow = nullptr);

    const ScrStrucLayout& GetLayout() const { return layout; }
    const CScrStrucCtrl& GetControl() const { return control; }

    void OnInitDialog() override;
    void ExchangeData(DataExchangeContext& exchange) override;
    void OnOK() override;

    void OnLeftButtonDown(uint32_t flags, CPoint point) override;
    void OnLeftButtonDoubleClick(uint32_t flags, CPoint point) override { OnLeftButtonDown(flags, point); }
    void OnLeftButtonUp(uint32_t flags, CPoint point) override;
    void OnRightButtonDown(uint32_t flags, CPoint point) override;
    void OnMouseMove(uint32_t flags, CPoint point) override;
    void OnKeyDown(uint32_t virtualKey, uint32_t repeats, uint32_t flags) override;
    bool OnMouseWheel(uint32_t flags, int delta, CPoint screenPoint) override;
    void OnSize(uint32_t kind, int width, int height) override;

private:
    using Location = ScrStrucLayout::Location;

    /// From the press of the left button on a box to its release.
    struct Press
    {
        Location box;
        CScrStrucCtrl::Cell lastCell;
        bool wasSelected;
        bool wereSeveralSelected;
        bool isDrag = false;
    };

    void Connect(Ui::CScrStrucDlg& made);
    void ShowLayout(); ///< After any change of it.
    void MakeRowVisible(int row);

    void OnAdd();
    void AddInColumn(int column, int row);
    void OnReset();
    void OnProperties(Location box);

    CPoint ToControl(CPoint point) const { return control.MapPointFromScreen(MapPointToScreen(point)); }
    bool IsInControl(CPoint point) const;
    std::optional<Location> FindBoxAt(CPoint point) const;
    void Reconnect(int parent);
    void EndClick(uint32_t flags);
    void TellOfMixedVoices();
    std::optional<Location> FindNeighbour(Location box, uint32_t arrow) const;

    const ScrStrucLayout asRead;
    ScrStrucLayout layout;
    CScrStrucCtrl control{layout};
    Ui::CScrStrucDlg* form = nullptr;
    std::optional<Press> press;
    bool isNoticePending = false; ///< A drag was refused; the user is told why when he lets go.
};

} // namespace vx
