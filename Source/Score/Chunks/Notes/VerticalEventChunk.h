#pragma once

#include "Score/Chunks/MeasureChunk.h"
#include "Score/Chunks/Notes/LyricSyllable.h"

#include <array>
#include <vector>

namespace vx {

class CArpeggioChunk;
class CDurationChunk;

/// All that begins at one moment on one staff: up to four voices, each with a chord or a rest, and what is sung there.
///
/// It owns its voices and its arpeggio. An event without voices is worth nothing and goes when it is loaded.
class CVerticalEventChunk : public CMeasureChunk
{
public:
    static constexpr int VoiceCount = 4;
    enum Grace : uint8_t
    {
        NoGrace,
        Acciaccatura,
        Appoggiatura
    };

    explicit CVerticalEventChunk(int32_t id);
    ~CVerticalEventChunk() override;

    // Voices, 0 to 3; null where there is none
    CDurationChunk* GetVoiceChunk(int voice) const;
    int FirstFreeVoice() const; ///< -1 when all are taken
    int CountVoices() const;
    CDurationChunk* NextVoiceChunk(const CDurationChunk* after) const; ///< the first one after null
    CDurationChunk& AttachDurationChunk(std::unique_ptr<CDurationChunk> chunk, int voice);
    std::unique_ptr<CDurationChunk> DetachDurationChunk(int voice);

    bool IsVoiceFree(int voice) const { return voice >= 0 && voice < VoiceCount && voices[voice] == nullptr; }
    void PutVoice(CDurationChunk& chunk, int voice);
    void PlaceVoices();
    void AssignVoices(CEditTransaction& transaction, bool followSpanners);
    void FollowVoiceChange(CEditTransaction& transaction, int voice);
    CVerticalEventChunk* NextVerticalEvent(bool withinMeasure, bool skipGrace) const;
    CVerticalEventChunk* PrevVerticalEvent(bool withinMeasure, bool skipGrace) const;

    // Time, in duration units. The measure works it out.
    int32_t GetTime() const override { return time; }
    void SetTime(int32_t newTime) { time = newTime; }
    int32_t GetTimeShift() const { return timeShift; }
    void SetTimeShift(int32_t shift) { timeShift = shift; }
    int32_t GetLength(bool full) const;
    int32_t GetShortestLength(bool full) const;

    CArpeggioChunk* GetArpeggio() const { return arpeggio.get(); }
    void SetArpeggio(std::unique_ptr<CArpeggioChunk> newArpeggio);

    Grace GetGraceKind() const { return graceKind; }
    bool IsGrace() const { return graceKind != NoGrace; }
    void SetGraceKind(Grace kind) { graceKind = kind; }

    // Lyrics, by line; the last one is never empty
    const std::vector<LyricSyllable>& GetLyrics() const { return lyrics; }
    LyricSyllable GetLyric(int line) const;
    void SetLyric(int line, const LyricSyllable& syllable);

    // CChunk
    bool IsNonEmpty() const override { return CountVoices() > 0; }
    CChunk* FindChild(int32_t id) const override;
    bool HasSelection(RecordTag wanted) const override;
    void ClearHighlight() override;

    // CScoreObject
    void Deselect() override;
    void SetMarked(bool on) override;
    bool UpdateMarked() override;
    void ReadBody(CEnfInStream& stream) override;
    void ResolveLinks(LoadedObjects& loaded) override;
    void AfterLoad(ScoreObjectList& removed) override;
    void CollectInto(ScoreObjectList& list) override;

protected:
    void WriteBody(CEnfOutStream& stream, bool markedOnly) const override;
    void WriteTrailer(CEnfOutStream& stream, bool markedOnly) const override;

private:
    enum LinkRow : size_t
    {
        VoiceIds = 1,
        ArpeggioId
    };
    static constexpr size_t MostLyrics = 255; // their number is stored in a byte

    void TrimLyrics();
    std::vector<CChunk*> GetChildren() const;

    std::array<std::unique_ptr<CDurationChunk>, VoiceCount> voices;
    std::unique_ptr<CArpeggioChunk> arpeggio;
    Grace graceKind = NoGrace;
    int32_t time = 0;
    int32_t timeShift = 0;
    std::vector<LyricSyllable> lyrics;
};

} // namespace vx
