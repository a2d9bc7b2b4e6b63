#pragma once

#include "Framework/Dialogs/Dialog.h"
#include "UI/Dialogs/Document/PagePreviewWnd.h"

#include <vector>

class QDoubleSpinBox;

namespace Ui {
class CPageTemplateSettings;
}

namespace vx {

/// Edits one page layout: its name, paper and margins. The margins can be dragged in the preview. A length that the
/// user leaves alone keeps its exact value, though it is shown rounded.
class CPageTemplateSettings : public CDialog
{
    VX_CLASS(CPageTemplateSettings, CDialog)

public:
    explicit CPageTemplateSettings(CWnd* parentWindow = nullptr);

    PageFormat pageFormat;

    /// Gives the page the size of its paper, unless that is the user's own, and turns it to its orientation.
    void ApplyPaperKindAndOrientation();

    void OnInitDialog() override;
    void ExchangeData(DataExchangeContext& exchange) override;

private:
    using Length = int32_t PageFormat::*;

    /// Margins go with the side of the page that they shorten and the margin at its other end. Sides have neither.
    struct LengthField
    {
        QDoubleSpinBox* box;
        Length length;
        Length side = nullptr;
        Length opposite = nullptr;
    };

    void PrepareForm(Ui::CPageTemplateSettings& made);
    void OnPaperChosen();
    void OnLengthTyped(const LengthField& field);
    int32_t GetWidestMargin(const LengthField& margin) const;
    void KeepRoomForMusic();
    void ShowLengths(const QDoubleSpinBox* beingTyped = nullptr);

    bool eventFilter(QObject* watched, QEvent* event) override;
    void FindMarginsAt(CPoint pagePoint);
    void DragMarginsTo(CPoint pagePoint);

    Ui::CPageTemplateSettings* form = nullptr;
    std::vector<LengthField> fields;
    CPagePreviewWnd preview;
    Qt::Edges marginsUnderPointer; ///< Two at a corner.
};

} // namespace vx
