/*
 * Makes the document and the frame for one kind of document and places the frame in the main
 * window's MDI area. CreateNewDocument comes first, then CreateNewFrame, which passes a
 * CreateContext down so that the frame can build its view, and last ShowNewFrame. The list of open
 * documents is left to deriving classes; here only the document's pointer back to its template is
 * set and cleared.
 */
#include "Framework/Document/DocTemplate.h"

#include "Framework/Core/FrameworkState.h"
#include "Framework/Core/Paths.h"
#include "Framework/Document/Document.h"
#include "Framework/Document/MDIFrameWnd.h"
#include "Framework/Document/VXQtMdiArea.h"
#include "Framework/Platform/Log.h"
#include "Framework/ShellServices.h"

#include <QMdiSubWindow>
#include <QStyle>

namespace vx {

CDocTemplate::CDocTemplate(uint32_t resourceId, const RuntimeClassRecord* documentClass,
                           const RuntimeClassRecord* frameClass, const RuntimeClassRecord* viewClass)
    : resourceId(resourceId), documentClass(documentClass), frameClass(frameClass), viewClass(viewClass)
{
    documentString.LoadById(resourceId);
}

CDocTemplate::~CDocTemplate() = default;

bool CDocTemplate::GetDocumentString(CString& text, DocumentString field) const
{
    // The enumerators count from 0, so their order must match the text: Extensions is 4 and picks
    // the fifth field.
    return ExtractField(text, documentString, static_cast<int>(field), '\n');
}

std::vector<CString> CDocTemplate::GetExtensions() const
{
    CString list;
    GetDocumentString(list, DocumentString::Extensions);
    std::vector<CString> extensions;
    int position = 0;
    // Position carries the place between calls and ends the loop at -1, so ".abc;.xyz" gives .abc,
    // then .xyz. ProposeFileName takes the first as its default.
    for (CString piece = list.NextToken(";", position); position != -1; piece = list.NextToken(";", position))
        extensions.push_back(piece);
    return extensions;
}

DocumentMatch CDocTemplate::MatchDocumentType(const CString& path, CDocument*& openDocument) const
{
    openDocument = nullptr;
    for (CDocument* document : GetDocuments())
        if (SameFile(document->GetPathName(), path)) {
            openDocument = document;
            return DocumentMatch::AlreadyOpen;
        }
    // No file is turned down here: one with a foreign extension still gets MayTry.
    return HasExtension(FileExtensionOf(path)) ? DocumentMatch::Extension : DocumentMatch::MayTry;
}

bool CDocTemplate::HasExtension(const CString& extension) const
{
    CString whole;
    GetDocumentString(whole, DocumentString::Extensions);
    // An empty field matches nothing, not even a file without an extension.
    return !whole.IsEmpty() && TextEqualsIgnoreCase(whole, extension);
}

CDocument* CDocTemplate::CreateNewDocument()
{
    CObject* object = documentClass ? documentClass->Create() : nullptr;
    if (!object) {
        VX_LOG(Error) << "no document could be made for template " << resourceId;
        return nullptr;
    }
    auto* document = static_cast<CDocument*>(object);
    // Sets the pointer through which the document's destructor later calls RemoveDocument.
    AddDocument(document);
    return document;
}

CFrameWnd* CDocTemplate::CreateNewFrame(CDocument* document, CFrameWnd* other)
{
    // Lives on the stack, so it is valid only while the frame is being created.
    CreateContext context;
    context.viewClass = viewClass;
    context.document = document;
    context.docTemplate = this;
    context.currentFrame = other;

    CObject* object = frameClass ? frameClass->Create() : nullptr;
    if (!object) {
        VX_LOG(Error) << "no frame could be made for template " << resourceId;
        return nullptr;
    }
    auto* frame = static_cast<CFrameWnd*>(object);
    if (frame->CreateFromResource(resourceId, style::AddDocumentTitle, nullptr, &context))
        return frame;
    frame->DestroyOrRelease();
    return nullptr;
}

void CDocTemplate::ShowNewFrame(CFrameWnd* frame, CDocument* document, bool makeVisible)
{
    auto* mainFrame = DynamicDowncast<CMDIFrameWnd>(GetMainWindow());
    VXQtMdiArea* area = mainFrame ? mainFrame->GetMdiArea() : nullptr;
    auto* subWindow = qobject_cast<QMdiSubWindow*>(frame->GetOuterWidget());
    // Read before the new window joins the area, which may change the active one.
    const QMdiSubWindow* front = area ? area->activeSubWindow() : nullptr;
    const bool fillsArea = front != nullptr && front->isMaximized() && !area->IsTabbedView();
    if (area && subWindow) {
        area->addSubWindow(subWindow);
        if (!area->IsTabbedView())
            subWindow->adjustSize();
        if (QStyle* style = Shell().MakeSubWindowStyle()) {
            // QWidget::setStyle takes no ownership; the parent makes the style go with its window.
            style->setParent(subWindow);
            subWindow->setStyle(style);
        }
        if (windowIcon.isNull())
            windowIcon = QIcon(QStringLiteral(":/icons/sub_window/VX64_logo.tif"));
        subWindow->setWindowIcon(windowIcon);
    }
    frame->InitialUpdate(document, makeVisible);
    // A window that is to stay hidden takes the other branch, since showMaximized would show it.
    if (area && subWindow && fillsArea && makeVisible)
        subWindow->showMaximized(); // as the user has the others
    else if (area && subWindow)
        area->ApplyStoredArrangement();
}

void CDocTemplate::AddDocument(CDocument* document) { document->docTemplate = this; }

void CDocTemplate::RemoveDocument(CDocument* document) { document->docTemplate = nullptr; }

bool CDocTemplate::SaveAllModified()
{
    // GetDocuments returns a copy, so the list may change during the questions. The first refusal
    // ends the loop; documents saved before it stay saved.
    for (CDocument* document : GetDocuments())
        if (!document->SaveIfModified())
            return false;
    return true;
}

void CDocTemplate::CloseAllDocuments()
{
    // Each leaves the list as it closes. One that stays open must not be asked twice.
    for (CDocument* document : GetDocuments())
        document->OnCloseDocument();
}

void CDocTemplate::OnIdle()
{
    for (CDocument* document : GetDocuments())
        document->OnIdle();
}

} // namespace vx
