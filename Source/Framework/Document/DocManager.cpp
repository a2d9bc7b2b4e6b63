/*
 * Hands work on documents to the registered templates, which hold the open documents. The manager
 * keeps only the list of templates, whose order matters: the first match wins, and a file that
 * none knows goes to the front one. Opening starts with a search among the open documents, so that
 * a file is not loaded a second time.
 */
#include "Framework/Document/DocManager.h"

#include "Framework/Dialogs/SaveFileDialog.h"
#include "Framework/Document/DocTemplate.h"
#include "Framework/Document/Document.h"
#include "Framework/Document/FrameWnd.h"
#include "Framework/Document/View.h"
#include "Framework/WinApi/Compatibility.h"

#include <QApplication>
#include <QDir>
#include <QStandardPaths>

#include <algorithm>

namespace vx {

namespace {

/// "Image files (*.tif *.bmp)"; empty for a kind that cannot be saved.
QString SaveFilter(const CDocTemplate& docTemplate)
{
    CString name;
    docTemplate.GetDocumentString(name, DocumentString::FilterName);
    QStringList patterns;
    // The extensions bring their own dot: ".tif" becomes "*.tif".
    for (const CString& extension : docTemplate.GetExtensions())
        patterns.append(QLatin1Char('*') + extension.ToQString());
    if (name.IsEmpty() || patterns.isEmpty())
        return {};
    if (name.FindChar('(') != -1)
        return name.ToQString(); // has its patterns
    return name.ToQString() + QStringLiteral(" (") + patterns.join(QLatin1Char(' ')) + QLatin1Char(')');
}

} // namespace

// Defined here because the vector of unique_ptr needs the complete CDocTemplate, which the header
// only declares.
CDocManager::CDocManager() = default;
CDocManager::~CDocManager() = default;

void CDocManager::AddDocTemplate(std::unique_ptr<CDocTemplate> docTemplate)
{
    templates.push_back(std::move(docTemplate));
}

CDocument* CDocManager::OpenDocumentPath(const CString& path)
{
    if (CDocument* document = FindOpenDocument(path)) {
        // A document without a view or frame is still returned, but nothing comes to the front.
        if (const auto& views = document->GetViews(); !views.empty())
            if (CFrameWnd* frame = views.front()->FindParentFrame())
                frame->ShowAndActivate(show::AsAppropriate);
        return document;
    }
    // The first that knows the extension; else the first of all may try.
    CDocument* none = nullptr;
    const auto chosen = std::find_if(templates.begin(), templates.end(), [&](const auto& docTemplate) {
        return docTemplate->MatchDocumentType(path, none) == DocumentMatch::Extension;
    });
    if (chosen != templates.end())
        return (*chosen)->OpenDocumentFile(path, true);
    return templates.empty() ? nullptr : templates.front()->OpenDocumentFile(path, true);
}

// MatchDocumentType hands over the open document through its second argument, which counts only
// when the answer is AlreadyOpen.
CDocument* CDocManager::FindOpenDocument(const CString& path) const
{
    CDocument* document = nullptr;
    for (const auto& docTemplate : templates)
        if (docTemplate->MatchDocumentType(path, document) == DocumentMatch::AlreadyOpen)
            return document;
    return nullptr;
}

int CDocManager::OpenDocumentCount() const
{
    size_t count = 0;
    for (const auto& docTemplate : templates)
        count += docTemplate->GetDocuments().size();
    return static_cast<int>(count);
}

bool CDocManager::SaveAllModified()
{
    // Stops at the first template that answers false: later ones are not asked, and what earlier
    // ones saved stays saved. True when there are no templates.
    return std::all_of(templates.begin(), templates.end(),
                       [](const auto& docTemplate) { return docTemplate->SaveAllModified(); });
}

void CDocManager::CloseAllDocuments()
{
    for (const auto& docTemplate : templates)
        docTemplate->CloseAllDocuments();
}

bool CDocManager::PromptFileName(CString& name, const CDocTemplate* docTemplate)
{
    QStringList filters;
    // A null docTemplate lets every template in; those that cannot save add no filter.
    for (const auto& each : templates)
        if (!docTemplate || each.get() == docTemplate)
            if (const QString filter = SaveFilter(*each); !filter.isEmpty())
                filters.append(filter);

    // Leaves an absolute path as it is.
    const QDir folder(QStandardPaths::writableLocation(QStandardPaths::DocumentsLocation));
    // A bare name such as "Sonata" is placed in the user's documents folder.
    const QString path = AskSavePath(GetActiveWindow(), QString(), folder.filePath(name.ToQString()), filters);
    // After a cancel, the caller's name is unchanged.
    if (path.isEmpty())
        return false;
    name = path;
    return true;
}

} // namespace vx
