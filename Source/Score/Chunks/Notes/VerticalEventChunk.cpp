/*
 * Keeps the voice slots of an event in step with the chunks that they own, and works out lengths,
 * extents, averages and recognised areas from these chunks. Changes to the voices or the grace
 * kind end in Relayout, which places the voices and then tells the measure; a new arpeggio or
 * lyric does not go through it. Loading runs in steps: ReadBody keeps the ids of the children,
 * ResolveLinks turns them into owned chunks, and AfterLoad takes an event out of its measure when
 * it got no voices. Writing mirrors this, with ids and lyrics in WriteBody and the children
 * themselves in WriteTrailer.
 */
#include "Score/Chunks/Notes/VerticalEventChunk.h"

#include "Framework/IO/EnfInStream.h"
#include "Framework/IO/EnfOutStream.h"
#include "Score/Chunks/Notes/ArpeggioChunk.h"
#include "Score/Chunks/Notes/NoteChunk.h"
#include "Score/Chunks/Notes/StemChunk.h"
#include "Score/Chunks/Notes/VoicePlacement.h"
#include "Score/Files/LoadedObjects.h"
#include "Score/Measure.h"

#include <algorithm>
#include <cassert>
#include <functional>
#include <utility>

namespace vx {

namespace {

/// Returns the largest value of the voices, and 0 at least.
template <class Voices, class Value>
int32_t Largest(const Voices& voices, Value value)
{
    // Starting at 0 serves events without voices, and also raises a result to 0 when the values of
    // all voices are negative.
    int32_t largest = 0;
    for (const auto& voice : voices) {
        if (voice != nullptr)
            largest = std::max(largest, value(*voice));
    }
    return largest;
}

// Returns the mean without its fraction, and 0 without notes: 80 and 81 give 161 / 2 = 80. The
// value is a pointer to a member function of the note.
template <class Value>
int32_t Average(const std::vector<CNoteBaseChunk*>& notes, Value value)
{
    int64_t sum = 0;
    for (const CNoteBaseChunk* note : notes)
        sum += std::invoke(value, *note);
    // The size is made signed first. An unsigned divisor of 64 bits would turn a negative sum into
    // a huge number.
    return notes.empty() ? 0 : static_cast<int32_t>(sum / static_cast<int64_t>(notes.size()));
}

// Walks over the chunks of a measure and, unless withinMeasure is set, on into the measures beside
// it. Returns null when the measures run out, and at once for an event that is in no measure.
CVerticalEventChunk* FindNeighbour(const CVerticalEventChunk& event, bool forward, bool withinMeasure, bool skipGrace)
{
    const CMeasureChunk* from = &event;
    for (CMeasure* measure = event.GetMeasure(); measure != nullptr;) {
        auto* found =
            static_cast<CVerticalEventChunk*>(forward ? measure->FindNextChunkByTag(from, tags::VerticalEvent)
                                                      : measure->FindPrevChunkByTag(from, tags::VerticalEvent));
        // Two cases end the search here: nothing was found and the measure may not be left, which
        // returns null, or an event was found that is not a grace event to be skipped.
        if (found == nullptr ? withinMeasure : !(skipGrace && found->IsGrace()))
            return found;
        if (found == nullptr)
            measure = forward ? measure->GetNextSystemMeasure() : measure->GetPrevSystemMeasure();
        // After a skipped grace event the search goes on from there. After a change of measure
        // this is null, so that no chunk of the old measure is handed to the new one.
        from = found;
    }
    return nullptr;
}

} // namespace

CVerticalEventChunk::CVerticalEventChunk(int32_t id) : CMeasureChunk(id, tags::VerticalEvent) {}

// Defined here and not in the header, where the chunks that the event owns are only declared:
// their owning pointers need the complete types to delete them.
CVerticalEventChunk::~CVerticalEventChunk() = default;

// Voices

CDurationChunk* CVerticalEventChunk::NextVoiceChunk(const CDurationChunk* after) const
{
    // The search starts from the voice number that the chunk itself holds, so the chunk must still
    // be in its slot. With slots 1 and 3 taken, the one after voice 1 is voice 3.
    for (int voice = after == nullptr ? 0 : after->GetVoice() + 1; voice < VoiceCount; ++voice) {
        if (voices[voice] != nullptr)
            return voices[voice].get();
    }
    return nullptr;
}

VoiceList<CDurationChunk> CVerticalEventChunk::CollectVoices() const
{
    VoiceList<CDurationChunk> chunks;
    for (const auto& voice : voices) {
        if (voice != nullptr)
            chunks.Add(voice.get());
    }
    return chunks;
}

std::vector<CDurationChunk*> CVerticalEventChunk::CollectSelectedVoices() const
{
    std::vector<CDurationChunk*> chunks;
    for (const auto& voice : voices) {
        if (voice != nullptr && voice->IsSelected())
            chunks.push_back(voice.get());
    }
    return chunks;
}

VoiceList<CStemChunk> CVerticalEventChunk::CollectStems() const
{
    VoiceList<CStemChunk> stems;
    for (const auto& voice : voices) {
        // The tag is what makes the cast valid: rests and tablature stems are duration chunks too,
        // but no CStemChunk.
        if (voice != nullptr && voice->tag == tags::Stem)
            stems.Add(static_cast<CStemChunk*>(voice.get()));
    }
    return stems;
}

std::vector<CNoteBaseChunk*> CVerticalEventChunk::CollectNotes() const
{
    std::vector<CNoteBaseChunk*> notes;
    for (const CDurationChunk* voice : CollectVoices()) {
        for (CNoteBaseChunk* note = voice->GetFirstNote(); note != nullptr; note = voice->GetNextNote(note))
            notes.push_back(note);
    }
    return notes;
}

int CVerticalEventChunk::FirstFreeVoice() const
{
    const auto free = std::find(voices.begin(), voices.end(), nullptr);
    return free == voices.end() ? -1 : static_cast<int>(free - voices.begin());
}

bool CVerticalEventChunk::IsVoiceFree(int voice) const
{
    return voice >= 0 && voice < VoiceCount && voices[voice] == nullptr;
}

int CVerticalEventChunk::CountVoices(bool stemsOnly) const
{
    return static_cast<int>(std::count_if(voices.begin(), voices.end(), [&](const auto& voice) {
        return voice != nullptr && (!stemsOnly || voice->tag == tags::Stem);
    }));
}

bool CVerticalEventChunk::HasTablatureStem() const
{
    return std::any_of(voices.begin(), voices.end(),
                       [](const auto& voice) { return voice != nullptr && voice->tag == tags::TabulatureStem; });
}

CDurationChunk& CVerticalEventChunk::AttachDurationChunk(std::unique_ptr<CDurationChunk> chunk, int voice)
{
    assert(IsVoiceFree(voice));
    // The chunk learns its slot before the move, because the pointer is null afterwards. The move
    // would destroy a chunk that still stood in the slot.
    chunk->SetVoiceSlot(this, voice);
    voices[voice] = std::move(chunk);
    Relayout();
    return *voices[voice];
}

// Hands the chunk to the caller, without an event and without a voice number. An empty slot gives
// null. The voice must be a valid index, and the event may be left without voices.
std::unique_ptr<CDurationChunk> CVerticalEventChunk::DetachDurationChunk(int voice)
{
    std::unique_ptr<CDurationChunk> chunk = std::move(voices[voice]);
    if (chunk != nullptr)
        chunk->SetVoiceSlot(nullptr, CDurationChunk::NoVoice);
    Relayout();
    return chunk;
}

void CVerticalEventChunk::PutVoice(CDurationChunk& chunk, int voice)
{
    VoiceOrder order = UnchangedVoiceOrder;
    // With the order 0, 1, 2, 3, moving the chunk of voice 0 to voice 2 gives 2, 1, 0, 3. An empty
    // target slot works the same way and leaves slot 0 empty.
    std::swap(order[chunk.GetVoice()], order[voice]);
    ReorderVoices(order);
}

// Each entry names the old voice that goes into the slot of its index. The order must name each
// voice once: a second mention finds a pointer that is already moved away, and a voice left out is
// destroyed with the old array.
void CVerticalEventChunk::ReorderVoices(const VoiceOrder& order)
{
    auto before = std::move(voices);
    for (int voice = 0; voice < VoiceCount; ++voice) {
        voices[voice] = std::move(before[order[voice]]);
        if (voices[voice] != nullptr)
            voices[voice]->SetVoiceSlot(this, voice);
    }
    Relayout();
}

bool CVerticalEventChunk::HasJoinedVoices() const
{
    const std::vector<CDurationChunk*> chunks = CollectVoices();
    return chunks.size() > 1 && std::any_of(chunks.begin(), chunks.end(), [](const CDurationChunk* chunk) {
               return chunk->GetLayoutOrder() >= FirstJoinedOrder;
           });
}

void CVerticalEventChunk::OrderVoicesByLeftEdge()
{
    std::vector<CDurationChunk*> chunks = CollectVoices();
    // Being stable, the sort leaves chunks with the same left edge in the order of their voices.
    std::stable_sort(chunks.begin(), chunks.end(), [](const CDurationChunk* a, const CDurationChunk* b) {
        return a->GetRecogRect().rect.left < b->GetRecogRect().rect.left;
    });
    // Heads that two voices share are a pixel apart at most times. The notes then say who stands left.
    constexpr int32_t LeastDistance = 4; // to a head's width
    uint8_t order = FirstJoinedOrder;
    const CDurationChunk* before = nullptr;
    for (CDurationChunk* chunk : chunks) {
        const CRect& rect = chunk->GetRecogRect().rect;
        // A chunk gets the next order when it starts at least a quarter of its width right of the
        // one before. With a width of 20, a distance of 5 is enough (5 * 4 = 20) and 4 is not.
        // Only neighbours are compared, so left edges at 0, 4 and 8 all share order 10.
        if (before != nullptr && (rect.left - before->GetRecogRect().rect.left) * LeastDistance >= rect.Width())
            ++order;
        chunk->SetLayoutOrder(order);
        before = chunk;
    }
    Relayout();
}

// Without clearOthers the chunks of other voices keep the marks they had. The event's own mark is
// set afresh, and only when one of the wanted voices has a chunk.
void CVerticalEventChunk::MarkVoices(const std::vector<int>& wanted, bool clearOthers)
{
    marked = false;
    for (CDurationChunk* chunk : CollectVoices()) {
        const bool isWanted = std::find(wanted.begin(), wanted.end(), chunk->GetVoice()) != wanted.end();
        if (isWanted || clearOthers)
            chunk->SetMarked(isWanted);
        marked |= isWanted;
    }
}

// Replaces and destroys the arpeggio that was there; null just removes it. The layout is not
// renewed here.
void CVerticalEventChunk::SetArpeggio(std::unique_ptr<CArpeggioChunk> newArpeggio)
{
    arpeggio = std::move(newArpeggio);
    if (arpeggio != nullptr)
        arpeggio->SetVerticalEvent(this);
}

void CVerticalEventChunk::SetGraceKind(Grace kind)
{
    graceKind = kind;
    Relayout();
}

// Voices come first, in their order, and the arpeggio last. Records are written and objects
// collected in this order.
std::vector<CChunk*> CVerticalEventChunk::GetChildren() const
{
    const auto chunks = CollectVoices();
    std::vector<CChunk*> children(chunks.begin(), chunks.end());
    if (arpeggio != nullptr)
        children.push_back(arpeggio.get());
    return children;
}

CChunk* CVerticalEventChunk::FindChild(int32_t id) const
{
    for (const auto& voice : voices) {
        if (voice != nullptr && voice->GetId() == id)
            return voice.get();
    }
    return arpeggio != nullptr && arpeggio->GetId() == id ? arpeggio.get() : nullptr;
}

// Its surroundings

CVerticalEventChunk* CVerticalEventChunk::NextVerticalEvent(bool withinMeasure, bool skipGrace) const
{
    return FindNeighbour(*this, true, withinMeasure, skipGrace);
}

CVerticalEventChunk* CVerticalEventChunk::PrevVerticalEvent(bool withinMeasure, bool skipGrace) const
{
    return FindNeighbour(*this, false, withinMeasure, skipGrace);
}

// Time

int32_t CVerticalEventChunk::GetLength(bool full) const
{
    return Largest(voices, [&](const CDurationChunk& chunk) { return chunk.GetLength(full); });
}

int32_t CVerticalEventChunk::GetShortestLength(bool full) const
{
    int32_t shortest = 0;
    for (int voice = 0; voice < VoiceCount; ++voice) {
        const int32_t length = GetVoiceLength(voice, full);
        // Zero stands for "none yet", and voices of length 0 are passed over. Lengths of 0, 480
        // and 240 give 240.
        if (length != 0 && (shortest == 0 || length < shortest))
            shortest = length;
    }
    return shortest;
}

int32_t CVerticalEventChunk::GetVoiceLength(int voice, bool full) const
{
    const CDurationChunk* chunk = GetVoiceChunk(voice);
    return chunk == nullptr ? 0 : chunk->GetLength(full);
}

// The room that it takes

void CVerticalEventChunk::PlaceVoices() { VoicePlacement::Run(*this); }

// The voices are placed before the measure hears of the change. An event that is in no measure is
// only placed.
void CVerticalEventChunk::Relayout()
{
    PlaceVoices();
    if (GetMeasure() != nullptr)
        GetMeasure()->ContentsChanged();
}

int32_t CVerticalEventChunk::GetLeftExtra() const
{
    return Largest(voices, [](const CDurationChunk& chunk) { return chunk.GetNoteOverhang(); });
}

int32_t CVerticalEventChunk::GetRoomBefore() const
{
    // A visible arpeggio puts the left extent of its chain, plus its own width, in the place of
    // this event's own overhang. A hidden one takes no room.
    return arpeggio == nullptr || arpeggio->IsHidden() ? GetLeftExtra()
                                                       : arpeggio->GetChainLeftExtent() + CArpeggioChunk::Width;
}

int32_t CVerticalEventChunk::GetRightExtent() const
{
    return Largest(voices, [](const CDurationChunk& chunk) { return chunk.GetHeadOffset(); });
}

int32_t CVerticalEventChunk::GetTop() const
{
    return Largest(voices, [](const CDurationChunk& chunk) { return chunk.GetTop(); });
}

int32_t CVerticalEventChunk::GetBottom() const
{
    // Starting at the largest number lets an event without voices drop out when a caller takes the
    // minimum of several.
    int32_t bottom = std::numeric_limits<int32_t>::max();
    for (const CDurationChunk* chunk : CollectVoices())
        bottom = std::min(bottom, chunk->GetBottom());
    return bottom;
}

// Its notes together

int CVerticalEventChunk::GetNoteCount() const { return static_cast<int>(CollectNotes().size()); }

int32_t CVerticalEventChunk::AverageVelocity() const
{
    return Average(CollectNotes(), &CNoteBaseChunk::GetStoredVelocity);
}

int32_t CVerticalEventChunk::AveragePlayedVelocity() const
{
    return Average(CollectNotes(), &CNoteBaseChunk::GetVelocity);
}

RecogRect CVerticalEventChunk::GetRecogRect() const
{
    RecogRect all;
    for (const CDurationChunk* chunk : CollectVoices())
        all.Unite(chunk->GetRecogRect());
    return all;
}

// Adds to what the caller passes in, so that widths can be summed over many events. The caller
// sets both to 0 first, and must expect a count of 0 before dividing.
void CVerticalEventChunk::SumRecogNoteWidths(int32_t& sum, int& count) const
{
    for (const CNoteBaseChunk* note : CollectNotes()) {
        if (note->GetRecogRect().IsRecognized()) {
            sum += note->GetRecogRect().rect.Width();
            ++count;
        }
    }
}

NearestNote CVerticalEventChunk::FindNoteNear(const ArcEnd& end) const
{
    NearestNote nearest;
    for (const CStemChunk* stem : CollectStems()) {
        const NearestNote found = stem->FindNoteNear(end);
        // At equal distances the lower voice wins. Without ordinary stems the result keeps its
        // null note and the largest distance.
        if (found.squaredDistance < nearest.squaredDistance)
            nearest = found;
    }
    return nearest;
}

// Lyrics

LyricSyllable CVerticalEventChunk::GetLyric(int line) const
{
    const std::vector<LyricSyllable>& syllables = GetLyrics();
    return line >= 0 && static_cast<size_t>(line) < syllables.size() ? syllables[line] : LyricSyllable();
}

bool CVerticalEventChunk::SetLyric(int line, const LyricSyllable& syllable)
{
    if (line < 0 || line > MostVerses) // a file may have one more than the user can add
        return false;
    if (lyrics == nullptr && syllable.IsEmpty())
        return true;
    if (lyrics == nullptr)
        lyrics = std::make_unique<std::vector<LyricSyllable>>();
    if (lyrics->size() <= static_cast<size_t>(line))
        lyrics->resize(line + 1);
    (*lyrics)[line] = syllable;
    (*lyrics)[line].line = line;
    // Emptying the last verse also drops empty ones right before it, so the list can end up
    // without entries.
    TrimLyrics();
    if (GetMeasure() != nullptr)
        GetMeasure()->ForgetContents();
    return true;
}

// Removes empty verses from the end only, because the index is the verse number and a gap must
// stay. The list must exist.
void CVerticalEventChunk::TrimLyrics()
{
    while (!lyrics->empty() && lyrics->back().IsEmpty())
        lyrics->pop_back();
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
    for (CDurationChunk* chunk : CollectVoices())
        chunk->ClearHighlight();
    if (arpeggio != nullptr)
        arpeggio->Unhighlight();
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
    // The |= evaluates its right side even when the mark is already set, so every voice gets
    // updated. A short-circuiting || would stop at the first marked one.
    for (const auto& voice : voices)
        marked |= voice != nullptr && voice->UpdateMarked();
    // The arpeggio is brought up to date, but its mark does not count for the event.
    if (arpeggio != nullptr)
        arpeggio->UpdateMarked();
    return marked;
}

// Records

void CVerticalEventChunk::ReadBody(CEnfInStream& stream)
{
    CMeasureChunk::ReadBody(stream);
    SetPosition(std::clamp(GetPosition(), 0, MeasureWidth));
    // An unknown kind becomes the last known one: a byte of 7 is read as 2, Appoggiatura.
    graceKind = static_cast<Grace>(std::min<uint8_t>(stream.Read<uint8_t>(), Appoggiatura));
    std::vector<int32_t> voiceIds(VoiceCount);
    for (int32_t& id : voiceIds)
        id = stream.Read<int32_t>();
    // Only the ids are kept here. ResolveLinks looks up the chunks and expects an entry for each
    // voice.
    SetLinks(VoiceIds, std::move(voiceIds));
    SetLink(ArpeggioId, stream.Read<int32_t>());
    const size_t count = stream.Read<uint8_t>();
    lyrics = count == 0 ? nullptr : std::make_unique<std::vector<LyricSyllable>>(count);
    for (size_t line = 0; line < count; ++line) {
        (*lyrics)[line].Read(stream);
        (*lyrics)[line].line = static_cast<int32_t>(line);
    }
    // Restores the rule that the last verse is not empty, whatever the record held.
    if (lyrics != nullptr)
        TrimLyrics();
}

void CVerticalEventChunk::ResolveLinks(LoadedObjects& loaded)
{
    for (int voice = 0; voice < VoiceCount; ++voice) {
        // The event becomes the owner of the chunk. A slot that gets none stays empty. The voices
        // are not placed here; Recalculate does that.
        voices[voice] = loaded.Take<CDurationChunk>(GetLinks(VoiceIds)[voice], *this);
        if (voices[voice] != nullptr)
            voices[voice]->SetVoiceSlot(this, voice);
    }
    if (auto read = loaded.Take<CArpeggioChunk>(GetLink(ArpeggioId), *this))
        SetArpeggio(std::move(read));
}

void CVerticalEventChunk::AfterLoad(ScoreObjectList& removed)
{
    // Only voices count as contents. An event that has just an arpeggio is removed too, and the
    // arpeggio goes into the list with it.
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
        // An empty or unmarked voice is written as 0, which keeps the others in their slots: ids
        // 17 and 23 in voices 0 and 2 give 17, 0, 23, 0. The test matches the one in WriteTrailer,
        // so a voice's id is written just when its record follows.
        const bool written = voice != nullptr && (!markedOnly || voice->IsMarked());
        stream.Write<int32_t>(written ? voice->GetId() : 0);
    }
    stream.Write<int32_t>(arpeggio == nullptr ? 0 : arpeggio->GetId());
    stream.WriteCount<uint8_t>(GetLyrics().size());
    for (const LyricSyllable& syllable : GetLyrics())
        syllable.Write(stream);
}

void CVerticalEventChunk::WriteTrailer(CEnfOutStream& stream, bool markedOnly) const
{
    for (const CChunk* child : GetChildren()) {
        if (!markedOnly || child->IsMarked())
            child->Write(stream, markedOnly);
    }
}

// Children come before their event in the list.
void CVerticalEventChunk::CollectInto(ScoreObjectList& list)
{
    for (CChunk* child : GetChildren())
        child->CollectInto(list);
    list.push_back(this);
}

} // namespace vx
