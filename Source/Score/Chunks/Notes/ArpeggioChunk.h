#pragma once

#include "Score/Chunks/Chunk.h"

#include <limits>

namespace vx {

class CVerticalEventChunk;

/// The wavy line before a chord, whose event owns it. Arpeggios of neighbouring staves can be linked to one long line.
class CArpeggioChunk : public CChunk
{
public:
    explicit CArpeggioChunk(int32_t id, int32_t kind = 0) : CChunk(tags::Arpeggio, id), kind(kind) {}
    ~CArpeggioChunk() override;

    CVerticalEventChunk* GetVerticalEvent() const { return verticalEvent; }
    void SetVerticalEvent(CVerticalEventChunk* event) { verticalEvent = event; } ///< only for the event

    // Its neighbours in the line; null at the ends
    CArpeggioChunk* GetUpper() const { return upper; }
    CArpeggioChunk* GetLower() const { return lower; }
    void LinkTo(CArpeggioChunk* newLower); ///< both lose the partners that they had there

    int32_t GetKind() const { return kind; } ///< 1 has an arrowhead at its lower end
    int32_t GetTop() const { return top; }   ///< note positions: the part of the chord that it covers
    int32_t GetBottom() const { return bottom; }
    uint8_t GetSpread() const { return spread; } ///< over how much of the chord: 128 all of it, 0 it is not played

    uint32_t GetCommandId() const override;
    void Select() override; ///< with the whole line
    void Deselect() override;
    void ReadBody(CEnfInStream& stream) override;
    void ResolveLinks(LoadedObjects& loaded) override;

protected:
    void WriteBody(CEnfOutStream& stream, bool markedOnly) const override;

private:
    enum LinkRow : size_t
    {
        LowerId = 1
    };

    CVerticalEventChunk* verticalEvent = nullptr;
    CArpeggioChunk* upper = nullptr;
    CArpeggioChunk* lower = nullptr;
    int32_t kind;
    int32_t top = std::numeric_limits<int32_t>::max();
    int32_t bottom = 0;
    uint8_t spread = 32;
};

} // namespace vx
