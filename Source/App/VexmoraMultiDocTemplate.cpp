/*
 * Opens untitled documents whose content comes from InitAsCopy, whose result tells OpenUntitled
 * whether the copy succeeded.
 */
#include "App/VexmoraMultiDocTemplate.h"

#include "App/Vexmora4Doc.h"

namespace vx {

CDocument* CVexmoraMultiDocTemplate::OpenCopyOfDocument(const CVexmora4Doc& source, const CPart* onlyPart)
{
    return OpenUntitled(
        [&](CDocument& document) { return static_cast<CVexmora4Doc&>(document).InitAsCopy(source, onlyPart); });
}

} // namespace vx
