#pragma once

#include "Framework/Core/String.h"

#include <cstdint>
#include <string>
#include <vector>

namespace vx {

class CEnfInStream;
class CEnfOutStream;

/// A text of several lines, and its style.
struct TextData
{
    TextData() = default;
    TextData(const CString& line, int32_t style);

    std::vector<std::u32string> lines = {U""};
    int32_t styleIndex = 0; ///< An index into the score's text styles.

    bool IsEmpty() const; ///< Returns whether all its lines are empty.
    CString OnOneLine() const;
    void AppendLine(const CString& line);
    /// Returns the nearest line when there is none with this index, and an empty one when there is none at all.
    const std::u32string& GetLine(int line) const;

    // Typing. A column counts characters; one outside the line stands for its nearer end. Nothing happens to a line
    // that does not exist.
    void InsertChar(int column, int line, char32_t character);
    void DeleteChar(int column, int line); ///< The one behind the column.
    void SplitLine(int column, int line);
    void JoinWithNext(int line);

    void Read(CEnfInStream& stream);
    void Write(CEnfOutStream& stream) const;
};

} // namespace vx
