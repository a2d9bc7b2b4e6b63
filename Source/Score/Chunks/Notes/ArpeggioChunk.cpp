/*
 * Keeps the wavy lines before chords and joins those of several staves into one. A line is a
 * doubly linked chain: LinkTo changes both ends of a link together, and GetChain, Select and
 * Deselect walk along it. Loading takes two steps, as ReadBody stores just the id of the lower
 * partner and ResolveLinks turns it into a pointer later. GetShownRange fills in ends that were
 * never set from the chord's notes.
 */
#include "Score/Chunks/Notes/ArpeggioChunk.h"

#include "Framework/IO/EnfInStream.h"
#include "Framework/IO/EnfOutStream.h"
#include "Framework/IO/PropertiesOwner.h"
#include "Resources/SymbolCommands.h"
#include "Score/Chunks/Notes/DurationChunk.h"
#include "Score/Chunks/Notes/VerticalEventChunk.h"
#include "Score/Files/LoadedObjects.h"
#include "Score/Measure.h"
#include "Score/ProgramSettings.h"

#include <algorithm>

namespace vx {

CArpeggioChunk::CArpeggioChunk(int32_t id, int32_t kind)
    : CChunk(tags::Arpeggio, id), kind(kind),
      spread(static_cast<uint8_t>(ProgramSettings().GetInt(app_setting::ArpeggioRate)))
{}

CArpeggioChunk::~CArpeggioChunk()
{
    // Both neighbours must drop their pointers to this one. When the middle one of three goes, the
    // outer two are not joined with each other.
    LinkTo(nullptr);
    if (upper != nullptr)
        upper->LinkTo(nullptr);
}

void CArpeggioChunk::LinkTo(CArpeggioChunk* newLower)
{
    if (lower != nullptr)
        lower->upper = nullptr;
    lower = newLower;
    if (lower == nullptr)
        return;
    // If A led to B and C now links to B, A must lose its lower partner, or two arpeggios would
    // claim B.
    if (lower->upper != nullptr)
        lower->upper->lower = nullptr;
    lower->upper = this;
}

std::vector<CArpeggioChunk*> CArpeggioChunk::GetChain() const
{
    // The event hands out this same arpeggio as a non-const pointer, so it must be set and hold
    // this one.
    CArpeggioChunk* member = verticalEvent->GetArpeggio();
    while (member->upper != nullptr)
        member = member->upper;
    std::vector<CArpeggioChunk*> chain;
    for (; member != nullptr; member = member->lower)
        chain.push_back(member);
    return chain;
}

void CArpeggioChunk::SetRange(int32_t newTop, int32_t newBottom)
{
    top = newTop;
    bottom = newBottom;
}

CArpeggioChunk::Range CArpeggioChunk::GetShownRange() const
{
    // Hidden chords often sound with others for the sake of playing: the line stands before those that are printed.
    Range printed = {0, std::numeric_limits<int32_t>::max()};
    Range hidden = printed;
    for (const CDurationChunk* chunk = nullptr; (chunk = verticalEvent->NextVoiceChunk(chunk)) != nullptr;) {
        if (!chunk->HoldsNotes())
            continue;
        Range& outer = chunk->IsHidden() ? hidden : printed;
        outer = {std::max(outer.top, chunk->GetTopNotePosition()),
                 std::min(outer.bottom, chunk->GetBottomNotePosition())};
    }
    const Range notes = printed.top != 0  ? printed
                        : hidden.top != 0 ? hidden
                                          : Range{NotePositionAt(4), NotePositionAt(4)};
    // The two ends are chosen separately: with just the top set, the bottom still follows the
    // notes.
    const auto isNotePosition = [](int32_t end) { return end == LimitNotePosition(end); };
    return {isNotePosition(top) ? top : notes.top, isNotePosition(bottom) ? bottom : notes.bottom};
}

uint32_t CArpeggioChunk::GetCommandId() const { return commands::PaletteArpeggio; }

void CArpeggioChunk::Select()
{
    // The flag is set before the partners are visited, so that the call that comes back from a
    // partner ends there instead of recursing forever.
    selected = true;
    for (CArpeggioChunk* partner : {upper, lower}) {
        if (partner != nullptr && !partner->selected)
            partner->Select();
    }
}

void CArpeggioChunk::Deselect()
{
    selected = false;
    for (CArpeggioChunk* partner : {upper, lower}) {
        if (partner != nullptr && partner->selected)
            partner->Deselect();
    }
}

void CArpeggioChunk::ReadBody(CEnfInStream& stream)
{
    SetLink(OwnerLink, stream.Read<int32_t>());
    stream.Read<int32_t>(); // the upper one, which names this one as its lower
    SetLink(LowerId, stream.Read<int32_t>());
    kind = stream.Read<uint8_t>();
    top = stream.Read<int32_t>();
    bottom = stream.Read<int32_t>();
    spread = stream.Read<uint8_t>();
}

void CArpeggioChunk::ResolveLinks(LoadedObjects& loaded)
{
    CArpeggioChunk* read = loaded.Find<CArpeggioChunk>(GetLink(LowerId));
    // The first arpeggio that claims a lower partner keeps it; later claims are dropped.
    if (read == nullptr || read->upper != nullptr)
        return;
    // A line that only leads downwards cannot close to a ring.
    if (loaded.IsFromUndo() ||
        verticalEvent->GetMeasure()->GetStaffIndex() < read->verticalEvent->GetMeasure()->GetStaffIndex())
        LinkTo(read);
}

void CArpeggioChunk::WriteBody(CEnfOutStream& stream, bool) const
{
    // Order and widths must match ReadBody. A missing partner is written as 0.
    stream.Write<int32_t>(verticalEvent->GetId());
    stream.Write<int32_t>(upper == nullptr ? 0 : upper->GetId());
    stream.Write<int32_t>(lower == nullptr ? 0 : lower->GetId());
    stream.Write<uint8_t>(static_cast<uint8_t>(kind));
    stream.Write<int32_t>(top);
    stream.Write<int32_t>(bottom);
    stream.Write<uint8_t>(spread);
}

} // namespace vx
