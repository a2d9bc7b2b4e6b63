#pragma once

#include "Framework/Core/String.h"

namespace vx {

class CEnfOutStream;

/// Which document an autosave file holds. It stands in a record of its own behind the score, which readers of scores
/// skip.
struct AutosaveOrigin
{
    CString path; ///< Of the document's own file; empty when it has never been saved.
    CString title;
    bool isProposed = false; ///< The path is only where it may be saved: no such file was there.
    CString playersTitle;    ///< Proposed for the file of a part.

    void Write(CEnfOutStream& score) const;
    static AutosaveOrigin Read(const CString& autosavePath); ///< Empty when the file does not tell.
    /// Whether the document's own file is newer: then the work has gone on there.
    bool WasSavedAfter(const CString& autosavePath) const;
};

} // namespace vx
