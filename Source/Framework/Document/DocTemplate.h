#pragma once

#include "Framework/Core/String.h"
#include "Framework/Windows/CmdTarget.h"

#include <QIcon>

#include <cstdint>
#include <vector>

namespace vx {

class CDocTemplate;
class CDocument;
class CFrameWnd;
class CView;
struct RuntimeClassRecord;

/// What a frame is made for: handed from the template to the frame, and from the frame to its view.
struct CreateContext
{
    const RuntimeClassRecord* viewClass = nullptr;
    CDocument* document = nullptr;
    CDocTemplate* docTemplate = nullptr;
    CFrameWnd* currentFrame = nullptr; ///< the frame that a second window is opened from
};

/// The fields of a template's text in the string table, separated by line feeds.
enum class DocumentString
{
    WindowTitle,
    DocumentName,
    NewFileName,
    FilterName,
    Extensions,
    TypeId,
    TypeName
};

/// How well a template suits a file.
enum class DocumentMatch
{
    MayTry = 3,
    Extension = 4,
    AlreadyOpen = 5
};

/// Ties one kind of document to the frame and view that show it, and to the text that describes the kind.
/// Templates are made with new and belong to the document manager. A template only looks at its documents: they leave
/// it when they are deleted.
class CDocTemplate : public CCmdTarget
{
    VX_CLASS(CDocTemplate, CCmdTarget)

public:
    CDocTemplate(uint32_t resourceId, const RuntimeClassRecord* documentClass, const RuntimeClassRecord* frameClass,
                 const RuntimeClassRecord* viewClass);
    ~CDocTemplate() override;

    virtual bool GetDocumentString(CString& text, DocumentString field) const; ///< false when the text has fewer fields
    std::vector<CString> GetExtensions() const;                                ///< each with its dot

    // Files
    virtual DocumentMatch MatchDocumentType(const CString& path, CDocument*& openDocument) const;
    /// Opens the file, or makes a new document when the path is empty. Null when that fails, which has been reported.
    virtual CDocument* OpenDocumentFile(const CString& path, bool makeVisible) = 0;
    virtual void SetDefaultTitle(CDocument* document) = 0;

    // The steps of opening
    virtual CDocument* CreateNewDocument();
    virtual CFrameWnd* CreateNewFrame(CDocument* document, CFrameWnd* other);
    virtual void ShowNewFrame(CFrameWnd* frame, CDocument* document, bool makeVisible);

    // All open documents of the kind, in the order of their making
    virtual std::vector<CDocument*> GetDocuments() const = 0;
    virtual void AddDocument(CDocument* document);
    virtual void RemoveDocument(CDocument* document);
    virtual bool SaveAllModified(); ///< false as soon as one is neither saved nor given up
    virtual void CloseAllDocuments();
    virtual void OnIdle();

protected:
    virtual bool HasExtension(const CString& extension) const; ///< here: the extensions field as a whole

private:
    uint32_t resourceId;
    const RuntimeClassRecord* documentClass;
    const RuntimeClassRecord* frameClass;
    const RuntimeClassRecord* viewClass;
    CString documentString;
    QIcon windowIcon; ///< one for all, loaded with the first window
};

} // namespace vx
