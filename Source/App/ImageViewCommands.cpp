#include "App/ImageViewCommands.h"

#include "App/MainFrame.h"
#include "App/Vexmora4App.h"
#include "Framework/Commands/Menu.h"
#include "Framework/Commands/VXQtActionManager.h"
#include "ImageEditor/Editor/ImageView.h"
#include "Resources/Commands.h"
#include "UI/Controls/VXToolBtn.h"
#include "UI/Ribbon/BlueTabBar.h"

#include <QCursor>

namespace vx {

namespace {

constexpr MenuId LineWidthMenu = 847;

/// The score takes the place of the image's window.
void OnRecognition(CImageView* view)
{
    CImageDoc& document = view->GetImageDocument();
    if (!document.SaveIfModified())
        return;
    const WndPointer frame(view->FindParentFrame());
    frame->ShowWindow(show::Hide);
    const bool isRecognised = TheApp().RecogniseImageFile(document.GetPathName());
    if (!frame)
        return;
    if (isRecognised)
        document.OnCloseDocument();
    else
        view->FindParentFrame()->ShowAndActivate(show::Show);
}

void OnLineWidthMenu(CImageView* view)
{
    GetAcceleratorManager().UpdateCommandStates();
    CMenu menu;
    LoadMenuById(menu, LineWidthMenu);
    CVXToolBtn* button =
        TheApp().GetFrame()->GetBlueTabBar()->FindButton(ribbon_page::ImageEditor, commands::ImageLineWidth);
    button->setDown(true);
    menu.TrackPopup(
        CPoint::FromQPoint(button->isVisible() ? button->mapToGlobal(button->rect().bottomLeft()) : QCursor::pos()));
    button->setDown(false);
    view->GetImageDocument().EndTransientTool();
}

} // namespace

void RegisterImageViewProgramCommands()
{
    RegisterCommandTable<CImageView>(CommandTarget::View, {
                                                              {commands::Recognition, &OnRecognition},
                                                              {commands::ImageLineWidth, &OnLineWidthMenu},
                                                          });
}

} // namespace vx
