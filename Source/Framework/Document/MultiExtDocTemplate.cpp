/*
 * Accepts a file extension when it equals one of the template's extensions, regardless of case; an
 * empty list accepts none.
 */
#include "Framework/Document/MultiExtDocTemplate.h"

#include <algorithm>

namespace vx {

bool CMultiExtDocTemplate::HasExtension(const CString& extension) const
{
    const auto extensions = GetExtensions();
    return std::any_of(extensions.begin(), extensions.end(),
                       [&](const CString& each) { return TextEqualsIgnoreCase(each, extension); });
}

} // namespace vx
