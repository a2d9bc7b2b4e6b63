#pragma once

#include "Score/Chunks/Chunk.h"
#include "Score/RecogRect.h"

#include <memory>

namespace vx {

class CBeamChunkData;
class CMeasure;
class CNoteBaseChunk;
class CVerticalEventChunk;

/// What one voice has at a vertical event: a stem with its notes, a rest, or a tablature stem. The event owns it.
class CDurationChunk : public CChunk
{
public:
    static constexpr int32_t MostDots = 6;

    CDurationChunk(RecordTag tag, int32_t id, int32_t durationCode, int32_t dots)
        : CChunk(tag, id), durationCode(durationCode), dots(dots)
    {}
    ~CDurationChunk() override;

    // Where it stands
    CVerticalEventChunk* GetVerticalEvent() const { return verticalEvent; } ///< null while it is in none
    CMeasure* GetMeasure() const;
    int GetVoice() const override { return voice; }              ///< its place in the event
    void SetVoiceSlot(CVerticalEventChunk* event, int newVoice); ///< only for the event
    int GetPermanentVoice() const { return permanentVoice; }     ///< as the user fixed it; -1 for none

    // The written value
    int32_t GetDurationCode() const { return durationCode; } ///< see DurationLength
    int32_t GetDots() const { return dots; }
    void SetDuration(int32_t code, int32_t dotCount);

    // Beams: stems and tablature stems join them, rests never do
    CBeamChunkData* GetBeam() const { return beam; }
    void SetBeam(CBeamChunkData* newBeam) { beam = newBeam; } ///< only for CBeamChunkData

    // Notes
    virtual bool HoldsNotes() const { return false; }
    virtual CNoteBaseChunk* GetFirstNote() const { return nullptr; }
    virtual CNoteBaseChunk* GetLastNote() const { return nullptr; }

    int GetFermata() const { return fermata; }            ///< below 0 above the chunk, above 0 below it, 0 none
    uint8_t GetPlaybackValue() const { return playback; } ///< of the fermata: percent, and bit 7: not played
    const RecogRect& GetRecogRect() const { return recogRect; }

    void ReadBody(CEnfInStream& stream) override;

protected:
    void WriteBody(CEnfOutStream& stream, bool markedOnly) const override;

private:
    CVerticalEventChunk* verticalEvent = nullptr;
    int voice = -1;
    int permanentVoice = -1;
    int32_t durationCode;
    int32_t dots;
    uint8_t layoutOrder = 0; ///< which voices stand left and whose stems point up; 0 as the voice says
    int8_t fermata = 0;
    uint8_t playback = 50;
    RecogRect recogRect;
    CBeamChunkData* beam = nullptr;
};

} // namespace vx
