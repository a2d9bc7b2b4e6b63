#include "Score/Chunks/Notes/VerticalEventChunk.h"

#include "Framework/IO/EnfInStream.h"
#include "Framework/IO/EnfOutStream.h"
#include "Score/Chunks/Notes/ArpeggioChunk.h"
#include "Score/Chunks/Notes/DurationChunk.h"
#include "Score/Files/LoadedObjects.h"

#include <algorithm>

namespace vx {

CVerticalEventChunk::CVerticalEventChunk(int32_t id) : CMeasureChunk(id, tags::VerticalEvent) {}

CVerticalEventChunk::~CVerticalEventChunk() = default;

// Voices

CDurationChunk* CVerticalEventChunk::GetVoiceChunk(int voice) const
{
    return voice >= 0 && voice < VoiceCount ? voices[voice].get() : nullptr;
}

int CVerticalEventChunk::FirstFreeVoice() const
{
    const auto free = std::find(voices.begin(), voices.end(), nullptr);
    return free == voices.end() ? -1 : static_cast<int>(free - voices.begin());
}

int CVerticalEventChunk::CountVoices() const
{
    return VoiceCount - static_cast<int>(std::count(voices.begin(), voices.end(), nullptr));
}

CDurationChunk* CVerticalEventChunk::NextVoiceChunk(const CDurationChunk* after) const
{
    for (int voice = after == nullptr ? 0 : after->GetVoice() + 1; voice < VoiceCount; ++voice) {
        if (voices[voice] != nullptr)
            return voices[voice].get();
    }
    return nullptr;
}

CDurationChunk& CVerticalEventChunk::AttachDurationChunk(std::unique_ptr<CDurationChunk> chunk, int voice)
{
    chunk->SetVoiceSlot(this, voice);
    voices[voice] = std::move(chunk);
    return *voices[voice];
}

std::unique_ptr<CDurationChunk> CVerticalEventChunk::DetachDurationChunk(int voice)
{
    if (voices[voice] != nullptr)
        voices[voice]->SetVoiceSlot(nullptr, -1);
    return std::move(voices[voice]);
}

void CVerticalEventChunk::SetArpeggio(std::unique_ptr<CArpeggioChunk> newArpeggio)
{
    arpeggio = std::move(newArpeggio);
    if (arpeggio != nullptr)
        arpeggio->SetVerticalEvent(this);
}

std::vector<CChunk*> CVerticalEventChunk::GetChildren() const
{
    std::vector<CChunk*> children;
    for (const auto& voice : voices) {
        if (voice != nullptr)
            children.push_back(voice.get());
    }
    if (arpeggio != nullptr)
        children.push_back(arpeggio.get());
    return children;
}

CChunk* CVerticalEventChunk::FindChild(int32_t id) const
{
    for (CChunk* child : GetChildren()) {
        if (child->GetId() == id)
            return child;
    }
    return nullptr;
}

int32_t CVerticalEventChunk::GetLength(bool full) const
{
    int32_t longest = 0;
    for (const CDurationChunk* chunk = nullptr; (chunk = NextVoiceChunk(chunk)) != nullptr;)
        longest = std::max(longest, chunk->GetLength(full));
    return longest;
}

int32_t CVerticalEventChunk::GetShortestLength(bool full) const
{
    int32_t shortest = GetLength(full);
    for (const CDurationChunk* chunk = nullptr; (chunk = NextVoiceChunk(chunk)) != nullptr;)
        shortest = std::min(shortest, chunk->GetLength(full));
    return shortest;
}

// Lyrics

LyricSyllable CVerticalEventChunk::GetLyric(int line) const
{
    return line >= 0 && static_cast<size_t>(line) < lyrics.size() ? lyrics[line] : LyricSyllable();
}

void CVerticalEventChunk::SetLyric(int line, const LyricSyllable& syllable)
{
    if (line < 0 || static_cast<size_t>(line) >= MostLyrics)
        return;
    if (lyrics.size() <= static_cast<size_t>(line))
        lyrics.resize(line + 1);
    lyrics[line] = syllable;
    lyrics[line].line = line;
    TrimLyrics();
}

void CVerticalEventChunk::TrimLyrics()
{
    while (!lyrics.empty() && lyrics.back().IsEmpty())
        lyrics.pop_back();
}

// Selection

bool CVerticalEventChunk::HasSelection(RecordTag wanted) const
{
    return std::any_of(voices.begin(), voices.end(), [&](const auto& voice) {
        return voice != nullptr && voice->IsSelected() && (wanted == 0 || wanted == voice->tag);
    });
}

void CVerticalEventChunk::ClearHighlight()
{
    Unhighlight();
    for (CChunk* child : GetChildren())
        child->Unhighlight();
}

void CVerticalEventChunk::Deselect()
{
    selected = false;
    for (CChunk* child : GetChildren())
        child->Deselect();
}

void CVerticalEventChunk::SetMarked(bool on)
{
    marked = on;
    for (CChunk* child : GetChildren())
        child->SetMarked(on);
}

bool CVerticalEventChunk::UpdateMarked()
{
    marked = false;
    for (const auto& voice : voices)
        marked |= voice != nullptr && voice->UpdateMarked();
    if (arpeggio != nullptr)
        arpeggio->UpdateMarked();
    return marked;
}

// Records

void CVerticalEventChunk::ReadBody(CEnfInStream& stream)
{
    CMeasureChunk::ReadBody(stream);
    graceKind = static_cast<Grace>(stream.Read<uint8_t>());
    std::vector<int32_t> voiceIds(VoiceCount);
    for (int32_t& id : voiceIds)
        id = stream.Read<int32_t>();
    SetLinks(VoiceIds, std::move(voiceIds));
    SetLink(ArpeggioId, stream.Read<int32_t>());
    lyrics.resize(stream.Read<uint8_t>());
    for (size_t line = 0; line < lyrics.size(); ++line) {
        lyrics[line].Read(stream);
        lyrics[line].line = static_cast<int32_t>(line);
    }
    TrimLyrics();
}

void CVerticalEventChunk::ResolveLinks(LoadedObjects& loaded)
{
    for (int voice = 0; voice < VoiceCount; ++voice) {
        if (auto chunk = loaded.Take<CDurationChunk>(GetLinks(VoiceIds)[voice], *this))
            AttachDurationChunk(std::move(chunk), voice);
    }
    if (auto read = loaded.Take<CArpeggioChunk>(GetLink(ArpeggioId), *this))
        SetArpeggio(std::move(read));
}

void CVerticalEventChunk::AfterLoad(ScoreObjectList& removed)
{
    if (IsNonEmpty())
        return;
    CollectInto(removed);
    DetachFromMeasure();
}

void CVerticalEventChunk::WriteBody(CEnfOutStream& stream, bool markedOnly) const
{
    CMeasureChunk::WriteBody(stream, markedOnly);
    stream.Write<uint8_t>(graceKind);
    for (const auto& voice : voices) {
        const bool written = voice != nullptr && (!markedOnly || voice->IsMarked());
        stream.Write<int32_t>(written ? voice->GetId() : 0);
    }
    stream.Write<int32_t>(arpeggio == nullptr ? 0 : arpeggio->GetId());
    stream.Write<uint8_t>(static_cast<uint8_t>(lyrics.size()));
    for (const LyricSyllable& syllable : lyrics)
        syllable.Write(stream);
}

void CVerticalEventChunk::WriteTrailer(CEnfOutStream& stream, bool markedOnly) const
{
    for (const CChunk* child : GetChildren()) {
        if (!markedOnly || child->IsMarked())
            child->Write(stream, markedOnly);
    }
}

void CVerticalEventChunk::CollectInto(ScoreObjectList& list)
{
    for (CChunk* child : GetChildren())
        child->CollectInto(list);
    list.push_back(this);
}

} // namespace vx
