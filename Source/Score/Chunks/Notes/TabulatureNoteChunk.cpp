#include "Score/Chunks/Notes/TabulatureNoteChunk.h"

#include "Framework/IO/EnfInStream.h"
#include "Framework/IO/EnfOutStream.h"
#include "Score/Chunks/Notes/DurationChunk.h"
#include "Score/Measure.h"

#include <algorithm>

namespace vx {

void CTabulatureNoteChunk::ReadBody(CEnfInStream& stream)
{
    SetLink(OwnerLink, stream.Read<int32_t>());
    string = std::min<int>(stream.Read<uint8_t>(), CMeasure::MostLines - 1);
    fret = std::min<int>(stream.Read<uint8_t>(), HighestFret);
    if (stream.GetVersion() >= 579) {
        velocity = stream.Read<uint8_t>();
        storedKey = stream.Read<uint8_t>();
    }
}

void CTabulatureNoteChunk::WriteBody(CEnfOutStream& stream, bool) const
{
    stream.Write<int32_t>(GetStem()->GetId());
    stream.Write<uint8_t>(static_cast<uint8_t>(string));
    stream.Write<uint8_t>(static_cast<uint8_t>(fret));
    stream.Write<uint8_t>(static_cast<uint8_t>(velocity));
    stream.Write<uint8_t>(storedKey);
}

} // namespace vx
