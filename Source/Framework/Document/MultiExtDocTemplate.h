#pragma once

#include "Framework/Document/MultiDocTemplate.h"

namespace vx {

/// A template whose files may have one of several extensions.
class CMultiExtDocTemplate : public CMultiDocTemplate
{
    VX_CLASS(CMultiExtDocTemplate, CMultiDocTemplate)

public:
    using CMultiDocTemplate::CMultiDocTemplate;

protected:
    bool HasExtension(const CString& extension) const override;
};

} // namespace vx
