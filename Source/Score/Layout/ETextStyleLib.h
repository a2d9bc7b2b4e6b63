#pragma once

#include "Score/Layout/ETextStyleMgr.h"

namespace vx {

/// The text styles that the user keeps outside any score, in one file of the application's data. It is made for one
/// command: it reads the file at once, and writes it only when it is told to. It has no standard styles.
class CETextStyleLib : public CETextStyleMgr
{
public:
    static constexpr int LongestName = 63; ///< In bytes.

    /// As long as the user has no file, the one beside the program is read.
    CETextStyleLib();

    int FindByName(const CString& name) const; ///< Case counts. Returns -1 when there is none.
    void Put(const tagETextStyle& style);      ///< In the place of the style with its name, or else at the end.

    /// Returns false, and leaves the file as it was, when that fails. A file that could not be understood is kept under
    /// another name.
    bool Save();
    static CString GetPath();

    /// Returns as many whole characters of the name as the file has room for.
    static CString CutName(const CString& name);

private:
    bool Read(const CString& path);

    bool fileIsForeign = false;
};

} // namespace vx
