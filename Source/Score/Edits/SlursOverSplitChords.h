#pragma once

#include "Score/Chunks/Notes/VerticalEventChunk.h"

#include <vector>

namespace vx {

class CDurationChunk;
class CEditTransaction;
class CSlurChunkData;
class CStemChunk;

/// Where all chords under a slur are divided into two voices, each of them gets its own.
class SlursOverSplitChords
{
public:
    void Remember(const CStemChunk& chord); ///< Call this for each selected chord before it is divided.
    void GiveToBothVoices(CEditTransaction& transaction) const;

private:
    using Stems = VoiceList<CStemChunk>;
    struct Slur
    {
        CSlurChunkData* data;
        Stems startedWith;
        Stems endedWith;
    };

    static const CStemChunk* FindNew(const Stems& before);

    std::vector<Slur> slurs;
};

} // namespace vx
