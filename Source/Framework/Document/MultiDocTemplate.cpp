/*
 * Opens documents together with their frames and keeps a list of those open. A new document and
 * one read from a file take the same path through Open, which makes the document, then its frame,
 * then runs the function that fills it, and shows the frame last. AddDocument and RemoveDocument
 * keep the list up to date, and Open relies on it to tell whether a document still exists after
 * its frame was closed.
 */
#include "Framework/Document/MultiDocTemplate.h"

#include "Framework/Core/FrameworkState.h"
#include "Framework/Core/StringTable.h"
#include "Framework/Document/Document.h"
#include "Framework/Document/DocumentTexts.h"
#include "Framework/Document/FrameWnd.h"
#include "Resources/ResourceTables.h"

#include <algorithm>

namespace vx {

namespace {
constexpr TextId CannotCreateDocument = 61700;
} // namespace

CDocument* CMultiDocTemplate::OpenDocumentFile(const CString& path, bool makeVisible)
{
    if (path.IsEmpty())
        return OpenUntitled(&CDocument::OnNewDocument, makeVisible);
    const auto read = [&](CDocument& document) {
        return document.RunReportingFileErrors(path, texts::CannotOpen, [&] {
            // Lasts only for this inner function, so it has ended when RunReportingFileErrors gets
            // the result.
            const BusyState busy;
            // The path is set only after reading succeeded, so a failed document does not take it
            // on.
            if (!document.OnOpenDocument(path))
                return false;
            document.SetPathName(path, true);
            return true;
        });
    };
    return Open(read, makeVisible);
}

CDocument* CMultiDocTemplate::OpenUntitled(const Filling& fill, bool makeVisible)
{
    const auto begin = [&](CDocument& document) {
        // The title is there before the filling starts, so the filling may replace it.
        SetDefaultTitle(&document);
        if (!document.RunReportingFileErrors({}, CannotCreateDocument, [&] { return fill(document); }))
            return false;
        // Counted only on success: with a count of 2 the title ends in 3, and after a failure the
        // next document gets 3 again.
        ++untitledCount;
        return true;
    };
    return Open(begin, makeVisible);
}

CDocument* CMultiDocTemplate::Open(const Filling& fill, bool makeVisible)
{
    CDocument* document = CreateNewDocument();
    CFrameWnd* frame = nullptr;
    if (document) {
        // If making the frame fails, the end of its views must not delete the document, because
        // the branch below does so itself. Deleting null there is harmless.
        document->autoDelete = false;
        frame = CreateNewFrame(document, nullptr);
        document->autoDelete = true;
    }
    if (!frame) {
        delete document;
        MessageBoxById(CannotCreateDocument);
        return nullptr;
    }

    if (!fill(*document)) {
        frame->DestroyWindow(); // the document goes with its last view
        // The pointer may be dangling by now, so it is only compared with the list, not followed.
        // A document that has been deleted is no longer listed.
        if (std::count(documents.begin(), documents.end(), document))
            delete document; // it never had a view
        return nullptr;
    }
    ShowNewFrame(frame, document, makeVisible);
    return document;
}

void CMultiDocTemplate::SetDefaultTitle(CDocument* document)
{
    CString title;
    // Only a name from the template gets a number; the general text for untitled documents is used
    // as it is.
    if (GetDocumentString(title, DocumentString::DocumentName) && !title.IsEmpty())
        title += std::to_string(untitledCount + 1).c_str();
    else
        title = StringTableText(texts::Untitled);
    document->SetTitle(title);
}

void CMultiDocTemplate::AddDocument(CDocument* document)
{
    CDocTemplate::AddDocument(document);
    documents.push_back(document);
}

void CMultiDocTemplate::RemoveDocument(CDocument* document)
{
    CDocTemplate::RemoveDocument(document);
    // A document that is not listed changes nothing.
    documents.erase(std::remove(documents.begin(), documents.end(), document), documents.end());
}

} // namespace vx
