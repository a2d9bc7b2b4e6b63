#pragma once

#include "Framework/Document/DocTemplate.h"

#include <functional>

namespace vx {

/// A template of which several documents may be open at once.
class CMultiDocTemplate : public CDocTemplate
{
    VX_CLASS(CMultiDocTemplate, CDocTemplate)

public:
    using CDocTemplate::CDocTemplate;

    CDocument* OpenDocumentFile(const CString& path, bool makeVisible) override;
    void SetDefaultTitle(CDocument* document) override; ///< the kind's name and a number that counts up

    std::vector<CDocument*> GetDocuments() const override { return documents; }
    void AddDocument(CDocument* document) override;
    void RemoveDocument(CDocument* document) override;

protected:
    using Filling = std::function<bool(CDocument& document)>;

    /// Opens a document without a file, which the function fills. Null when that fails.
    CDocument* OpenUntitled(const Filling& fill, bool makeVisible = true);

private:
    CDocument* Open(const Filling& fill, bool makeVisible);

    std::vector<CDocument*> documents;
    int untitledCount = 0;
};

} // namespace vx
