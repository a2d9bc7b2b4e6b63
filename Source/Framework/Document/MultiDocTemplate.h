#pragma once

#include "Framework/Document/DocTemplate.h"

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

private:
    bool FillDocument(CDocument* document, const CString& path);

    std::vector<CDocument*> documents;
    int untitledCount = 0;
};

} // namespace vx
