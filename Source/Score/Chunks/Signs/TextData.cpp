/*
 * Holds text as lines of UTF-32, so that a column is a plain index into a line. The typing methods
 * bring the column into range and ignore a line that does not exist. Reading and writing convert
 * each line to and from the stream's strings.
 */
#include "Score/Chunks/Signs/TextData.h"

#include "Framework/Core/TextConversions.h"
#include "Framework/IO/EnfInStream.h"
#include "Framework/IO/EnfOutStream.h"
#include "Score/Layout/ETextStyleMgr.h"

#include <algorithm>

namespace vx {

namespace {

// For "abc", column -2 gives 0 and column 9 gives 3. Inserting at 3 appends, and erasing there
// removes nothing.
size_t PlaceIn(const std::u32string& line, int column) { return std::min(size_t(std::max(column, 0)), line.size()); }

} // namespace

TextData::TextData(const CString& line, int32_t style) : lines{line.ToQString().toStdU32String()}, styleIndex(style) {}

bool TextData::IsEmpty() const
{
    return std::all_of(lines.begin(), lines.end(), [](const std::u32string& line) { return line.empty(); });
}

CString TextData::OnOneLine() const
{
    // A space goes in only once there are words, so empty lines at the start leave none.
    std::string words;
    for (const std::u32string& line : lines)
        words += (words.empty() ? "" : " ") + U32ToUtf8String(line);
    return words;
}

void TextData::AppendLine(const CString& line) { lines.push_back(line.ToQString().toStdU32String()); }

const std::u32string& TextData::GetLine(int line) const
{
    // Static, because the caller gets a reference that must outlive the call.
    static const std::u32string empty;
    return lines.empty() ? empty : lines[size_t(std::clamp(line, 0, int(lines.size()) - 1))];
}

void TextData::InsertChar(int column, int line, char32_t character)
{
    // A negative line becomes a huge size_t and fails this test, too.
    if (size_t(line) < lines.size())
        lines[line].insert(PlaceIn(lines[line], column), 1, character);
}

void TextData::DeleteChar(int column, int line)
{
    if (size_t(line) < lines.size())
        lines[line].erase(PlaceIn(lines[line], column), 1);
}

void TextData::SplitLine(int column, int line)
{
    if (size_t(line) >= lines.size())
        return;
    const size_t place = PlaceIn(lines[line], column);
    // The tail is copied before the line is cut. "abcd" split at column 1 gives "a" and "bcd".
    lines.insert(lines.begin() + line + 1, lines[line].substr(place));
    lines[line].resize(place);
}

void TextData::JoinWithNext(int line)
{
    // Needs its own test for negatives: -1 + 1 would wrap to 0 and pass the second one.
    if (line < 0 || size_t(line) + 1 >= lines.size())
        return;
    lines[line] += lines[line + 1];
    lines.erase(lines.begin() + line + 1);
}

void TextData::Read(CEnfInStream& stream)
{
    constexpr size_t ShortestLine = 2;
    styleIndex = stream.Read<uint16_t>();
    // Earlier styles had none for rehearsal marks.
    if (stream.GetVersion() < 586 && styleIndex >= CETextStyleMgr::RehearsalStyle)
        ++styleIndex;
    const size_t count = stream.Read<uint16_t>();
    lines.clear();
    // Stops once the stream cannot hold the lines still due, so a false count cannot keep the loop
    // going.
    for (size_t i = 0; i < count && stream.CanHold(count - i, ShortestLine); ++i)
        AppendLine(stream.ReadString());
}

void TextData::Write(CEnfOutStream& stream) const
{
    stream.Write<uint16_t>(static_cast<uint16_t>(styleIndex));
    stream.WriteCount(lines.size());
    for (const std::u32string& line : lines)
        stream.WriteString(QString::fromStdU32String(line));
}

} // namespace vx
