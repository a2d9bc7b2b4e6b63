#pragma once

namespace vx {

class CDocument;
class CString;

/// Tells the user when another document has this file: saving over it would leave that one without any. Defined in
/// Vexmora4AppOpen.cpp.
bool IsOpenElsewhere(const CString& path, const CDocument& document);

} // namespace vx
