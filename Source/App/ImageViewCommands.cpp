/*
 * Connects two commands of the image editor with parts of the program that the editor itself does
 * not reach. Recognition works on the image's file, so unsaved changes are settled first; then the
 * window gives way to the score or comes back. The line width command opens its menu below the
 * ribbon button. Both handlers receive the active CImageView through the command table that is
 * registered at the end.
 */
#include "App/ImageViewCommands.h"

#include "App/MainFrame.h"
#include "App/Vexmora4App.h"
#include "Framework/Commands/Menu.h"
#include "Framework/Commands/VXQtActionManager.h"
#include "Framework/Core/FrameworkState.h"
#include "Framework/Core/Paths.h"
#include "Framework/Document/VXQtMdiArea.h"
#include "Framework/WinApi/MessageBox.h"
#include "ImageEditor/Editor/ImageView.h"
#include "Resources/Commands.h"
#include "UI/Controls/VXToolBtn.h"
#include "UI/Ribbon/BlueTabBar.h"

#include <QCursor>

namespace vx {

namespace {

constexpr MenuId LineWidthMenu = 847;

/// Recognition reads files. Returns whether the user wants it although the document has changes that he did not save.
bool AgreesToLeaveOutChanges(const CImageDoc& document)
{
    // Without a path there is no file to recognise, so this case ends with a message and leaves
    // the user no choice.
    if (document.GetPathName().IsEmpty()) {
        MessageBoxText(CString(QObject::tr("These pages have no file yet. Save them, so that they can be recognised.")),
                       box::Information);
        return false;
    }
    const QString question =
        QObject::tr("Your changes are not saved, so %1 will be recognised without them.\nRecognise it all the same?");
    return MessageBoxText(CString(question.arg(PathFileNamePart(document.GetPathName()).ToQString())), box::YesNo) ==
           answer::Yes;
}

/// The score takes the place of the image's window, unless that has changes which would be lost.
void OnRecognition(CImageView* view)
{
    CImageDoc& document = view->GetImageDocument();
    // The document can still be modified after SaveIfModified has agreed to go on. Only then is
    // the second question asked.
    if (!document.SaveIfModified() || (document.IsModified() && !AgreesToLeaveOutChanges(document)))
        return;
    // Recognition may take the window away. This pointer shows it afterwards, and neither the view
    // nor the document is touched once it is null.
    const WndPointer frame(view->FindParentFrame());
    // Among tabs, the next window would no longer fill the area.
    if (TheApp().GetFrame()->GetMdiArea()->viewMode() != QMdiArea::TabbedView)
        frame->ShowWindow(show::Hide);
    const bool isRecognised = TheApp().RecogniseImageFile(document.GetPathName());
    if (!frame)
        return;
    // A document with changes stays open even after a successful recognition, since closing it
    // would lose them. It is shown again, as it is after a failure.
    if (isRecognised && !document.IsModified())
        document.OnCloseDocument();
    else
        view->FindParentFrame()->ShowAndActivate(show::Show);
}

void OnLineWidthMenu(CImageView* view)
{
    // Brings the command states up to date before the menu is built, so that its items can show
    // them.
    GetAcceleratorManager().UpdateCommandStates();
    CMenu menu;
    LoadMenuById(menu, LineWidthMenu);
    CVXToolBtn* button =
        TheApp().GetFrame()->GetBlueTabBar()->FindButton(ribbon_page::ImageEditor, commands::ImageLineWidth);
    button->setDown(true);
    // The button may be hidden, for instance on a ribbon page that is not in front. Its position
    // would then mean nothing, and the menu opens at the mouse pointer. The button stays pressed
    // until TrackPopup returns.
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
