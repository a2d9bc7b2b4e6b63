#pragma once

#include "Framework/Core/Object.h"
#include "Framework/Core/String.h"

#include <memory>
#include <vector>

namespace vx {

class CDocTemplate;
class CDocument;

/// The document templates of the program, in the order of their registration. Owns them.
class CDocManager : public CObject
{
    VX_CLASS(CDocManager, CObject)

public:
    CDocManager();
    ~CDocManager() override;

    void AddDocTemplate(std::unique_ptr<CDocTemplate> docTemplate);
    const std::vector<std::unique_ptr<CDocTemplate>>& GetTemplates() const { return templates; }

    /// Opens the file with the template that suits it best. One that is open already only comes to the front. Null when
    /// it cannot be opened, which has been reported.
    CDocument* OpenDocumentPath(const CString& path);
    CDocument* FindOpenDocument(const CString& path) const;

    int OpenDocumentCount() const;
    bool SaveAllModified(); ///< false as soon as one is neither saved nor given up
    void CloseAllDocuments();

    /// The save dialog: asks for a file of the template's kind, or of any kind when it is null, starting from the name.
    /// The chosen path has an extension, and the user has agreed to replace a file of that name. False when cancelled.
    bool PromptFileName(CString& name, const CDocTemplate* docTemplate);

private:
    std::vector<std::unique_ptr<CDocTemplate>> templates;
};

} // namespace vx
