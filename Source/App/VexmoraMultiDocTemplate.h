#pragma once

#include "Framework/Document/MultiExtDocTemplate.h"

namespace vx {

class CPart;
class CVexmora4Doc;

/// The template of score windows.
class CVexmoraMultiDocTemplate : public CMultiExtDocTemplate
{
    VX_CLASS(CVexmoraMultiDocTemplate, CMultiExtDocTemplate)

public:
    using CMultiExtDocTemplate::CMultiExtDocTemplate;

    /// Opens a new, untitled document with a copy of the whole score, or of one part. Returns null when that fails.
    CDocument* OpenCopyOfDocument(const CVexmora4Doc& source, const CPart* onlyPart);
};

} // namespace vx
