#include "Score/Chunks/Signs/TextData.h"

#include "Framework/IO/EnfInStream.h"
#include "Framework/IO/EnfOutStream.h"
#include "Score/Layout/ETextStyleMgr.h"

#include <algorithm>

namespace vx {

bool TextData::IsEmpty() const
{
    return std::all_of(lines.begin(), lines.end(), [](const std::u32string& line) { return line.empty(); });
}

void TextData::AppendLine(const CString& line) { lines.push_back(line.ToQString().toStdU32String()); }

void TextData::Read(CEnfInStream& stream)
{
    constexpr size_t ShortestLine = 2;
    styleIndex = stream.Read<uint16_t>();
    // Earlier styles had none for rehearsal marks.
    if (stream.GetVersion() < 586 && styleIndex >= CETextStyleMgr::RehearsalStyle)
        ++styleIndex;
    const size_t count = stream.Read<uint16_t>();
    lines.clear();
    for (size_t i = 0; i < count && stream.CanHold(count - i, ShortestLine); ++i)
        AppendLine(stream.ReadString());
}

void TextData::Write(CEnfOutStream& stream) const
{
    stream.Write<uint16_t>(static_cast<uint16_t>(styleIndex));
    stream.Write<uint16_t>(static_cast<uint16_t>(lines.size()));
    for (const std::u32string& line : lines)
        stream.WriteString(QString::fromStdU32String(line));
}

} // namespace vx
