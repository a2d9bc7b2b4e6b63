/*
 * Holds the state of a barline and finds the repeats and endings around it by walking from bar to
 * bar. A step of a walk goes through a bar to the barline at its other end, so the links to the
 * bars must be set before a search. The start of an ending and its close may lie on different
 * barlines, and the searches pair them up. Loading takes two passes: ReadBody keeps the ids of the
 * jumps, then ResolveLinks takes over the jumps themselves.
 */
#include "Score/Chunks/Signs/BarlineChunk.h"

#include "Framework/IO/EnfInStream.h"
#include "Framework/IO/EnfOutStream.h"
#include "Resources/SymbolCommands.h"
#include "Score/Chunks/Signs/JumpChunk.h"
#include "Score/Files/LoadedObjects.h"
#include "Score/Part.h"
#include "Score/PlayOrder.h"
#include "Score/System.h"
#include "Score/SystemManager.h"

#include <algorithm>

namespace vx {

CBarlineChunk::CBarlineChunk(int32_t id, Kind kind) : CChunk(tags::Barline, id), kind(kind) {}

CBarlineChunk::~CBarlineChunk() = default;

CPart* CBarlineChunk::GetPart() const
{
    // Both bars belong to the same part, so either will do. At the start of a part there is just
    // the following bar, and a barline without bars has no part.
    const CSystem* bar = precedingBar != nullptr ? precedingBar : followingBar;
    return bar == nullptr ? nullptr : &bar->GetPart();
}

int32_t CBarlineChunk::GetParam(Param param) const
{
    switch (param) {
    case KindParam:
        return static_cast<int32_t>(kind);
    case HiddenParam:
        return IsHidden();
    case LayoutBreakParam:
        return static_cast<int32_t>(layoutBreak);
    case RepeatCountParam:
        return repeatCount;
    }
    return 0;
}

// Sets the value directly, without undo. The kind also affects the bars after it, and the repeat
// count is limited.
void CBarlineChunk::SetParam(Param param, int32_t value)
{
    switch (param) {
    case KindParam:
        kind = static_cast<Kind>(value);
        // Numbering is redone from the following bar on. The last barline of a part has no such
        // bar and nothing to renumber.
        if (const CSystem* bar = GetFollowingBar())
            bar->GetManager().RenumberBars(bar->GetIndex());
        break;
    case HiddenParam:
        SetHidden(value != 0);
        break;
    case LayoutBreakParam:
        layoutBreak = static_cast<LayoutBreak>(value);
        break;
    case RepeatCountParam:
        // WriteBody stores the count in one byte, so 300 becomes 255. A section is played at least
        // once, so 0 becomes 1.
        repeatCount = std::clamp(value, 1, 255);
        break;
    }
}

// Endings

CBarlineChunk& CBarlineChunk::FindRepeatStart() const
{
    // Starts one barline back, so that one which both closes and opens a repeat doesn't find
    // itself. This needs a preceding bar.
    CBarlineChunk* start = precedingBar->GetStartBarline().get();
    // The first barline of the part ends the walk even if it has no repeat sign.
    while (start->precedingBar != nullptr && !start->OpensRepeat() && !DividesRepeats(*start))
        start = start->precedingBar->GetStartBarline().get();
    return *start;
}

std::vector<CBarlineChunk*> CBarlineChunk::FindEndingsOfSection() const
{
    std::vector<CBarlineChunk*> endings;
    for (const CSystem* bar = followingBar; bar != nullptr; bar = bar->GetNextSystem()) {
        CBarlineChunk& end = *bar->GetEndBarline();
        // Numbers are tested first, because the barline that ends one pass can also begin the next
        // ending. If ending 2 starts at a repeat sign, that barline is collected and the walk goes
        // on; a dividing barline without numbers stops it.
        if (end.endingNumbers != 0)
            endings.push_back(&end);
        else if (DividesRepeats(end))
            break;
    }
    return endings;
}

CBarlineChunk* CBarlineChunk::FindEndingClose() const
{
    if (endingNumbers == 0)
        return nullptr;
    for (const CSystem* bar = followingBar; bar != nullptr; bar = bar->GetNextSystem()) {
        CBarlineChunk* end = bar->GetEndBarline().get();
        // The close is tested before the start: where ending 1 closes and ending 2 begins on one
        // barline, that barline closes ending 1. If another ending begins without a close, this
        // one has none.
        if (end->endingCloses)
            return end;
        if (end->endingNumbers != 0)
            return nullptr;
    }
    return nullptr;
}

CBarlineChunk* CBarlineChunk::FindEndingStart() const
{
    for (const CSystem* bar = precedingBar; bar != nullptr; bar = bar->GetPrevSystem()) {
        CBarlineChunk* first = bar->GetStartBarline().get();
        // Here the start is tested first, the reverse of FindEndingClose. A barline that closes
        // ending 1 and starts ending 2 is the start of ending 2; one that just closes shows that
        // no ending is open.
        if (first->endingNumbers != 0)
            return first;
        if (first->endingCloses)
            return nullptr;
    }
    return nullptr;
}

uint32_t CBarlineChunk::GetEndingNumbers(CBarlineChunk** start) const
{
    // FindEndingStart also finds an ending that is still open, so it is asked only if this barline
    // closes one.
    CBarlineChunk* found = endingCloses ? FindEndingStart() : nullptr;
    if (start != nullptr)
        *start = found;
    return found == nullptr ? 0 : found->endingNumbers;
}

// Jumps

CJumpChunk& CBarlineChunk::AddJump(std::unique_ptr<CJumpChunk> jump, size_t index)
{
    // The jump learns its barline before the move, which leaves the pointer null. An index past
    // the end, such as the default, appends.
    jump->SetBarline(this);
    return **jumps.insert(jumps.begin() + std::min(index, jumps.size()), std::move(jump));
}

size_t CBarlineChunk::GetIndexOf(const CJumpChunk& jump) const
{
    const auto found = std::find_if(jumps.begin(), jumps.end(), [&](const auto& own) { return own.get() == &jump; });
    // Gives the number of jumps if this one isn't among them.
    return found - jumps.begin();
}

std::unique_ptr<CJumpChunk> CBarlineChunk::RemoveJump(CJumpChunk& jump)
{
    const auto found = std::find_if(jumps.begin(), jumps.end(), [&](const auto& own) { return own.get() == &jump; });
    if (found == jumps.end())
        return nullptr;
    // The jump is moved out first, because erasing the entry would otherwise destroy it. The
    // caller then owns it, and it has no barline.
    std::unique_ptr<CJumpChunk> removed = std::move(*found);
    jumps.erase(found);
    removed->SetBarline(nullptr);
    return removed;
}

// The kind, layout break and hidden state of this barline stay. The other must be a different
// barline: with itself, the loop would put back each jump it takes and never end.
void CBarlineChunk::MergeFrom(CBarlineChunk& other)
{
    // Ending 1 is bit value 1 and ending 2 is 2, so merging them gives 3, which stands for both.
    endingNumbers |= other.endingNumbers;
    repeatCount = std::max(repeatCount, other.repeatCount);
    endingCloses |= other.endingCloses;
    // Taking the front jump and appending it keeps their order.
    while (!other.jumps.empty())
        AddJump(other.RemoveJump(*other.jumps.front()));
}

CJumpChunk* CBarlineChunk::FindJump(int32_t jumpId) const
{
    const auto found =
        std::find_if(jumps.begin(), jumps.end(), [&](const auto& jump) { return jump->GetId() == jumpId; });
    return found == jumps.end() ? nullptr : found->get();
}

CJumpChunk* CBarlineChunk::FindJumpByKind(CJumpChunk::Kind jumpKind) const
{
    const auto found =
        std::find_if(jumps.begin(), jumps.end(), [&](const auto& jump) { return jump->GetKind() == jumpKind; });
    return found == jumps.end() ? nullptr : found->get();
}

void CBarlineChunk::UnhighlightWithJumps()
{
    Unhighlight();
    for (const auto& jump : jumps)
        jump->Unhighlight();
}

// The three kinds that just open a repeat share a command. Kinds without a case, including unknown
// ones from files, count as a plain barline.
uint32_t CBarlineChunk::GetCommandId() const
{
    switch (kind) {
    case Double:
        return commands::PaletteDoubleBarline;
    case Final:
        return commands::PaletteEndingBarline;
    case StartRepeat:
    case DoubleStartRepeat:
    case FinalStartRepeat:
        return commands::PaletteLeftRepeat;
    case EndRepeat:
        return commands::PaletteRightRepeat;
    case EndAndStartRepeat:
        return commands::PaletteDoubleRepeat;
    default:
        return commands::PaletteBarline;
    }
}

// Records

void CBarlineChunk::ReadBody(CEnfInStream& stream)
{
    // Stored directly, because SetParam would renumber bars, and the bars are not joined to it
    // yet.
    kind = static_cast<Kind>(stream.Read<uint32_t>());
    // Its bars and its part, which know it themselves
    for (int i = 0; i < 3; ++i)
        stream.Read<int32_t>();
    // Just the ids; ResolveLinks turns them into jumps.
    SetLinks(JumpIds, stream.ReadIntArray());
    endingNumbers = stream.Read<uint32_t>();
    endingCloses = stream.Read<bool>();
    // Older files have no count, and the default of 2 stays. SetParam raises a stored 0 to 1.
    if (stream.GetVersion() >= 518)
        SetParam(RepeatCountParam, stream.Read<uint8_t>());
    layoutBreak = static_cast<LayoutBreak>(stream.Read<uint8_t>());
    hidden = stream.Read<bool>();
}

void CBarlineChunk::ResolveLinks(LoadedObjects& loaded)
{
    // AddJump appends, so the jumps keep the order of the file. An id for which no jump is handed
    // over is passed by.
    for (const int32_t id : GetLinks(JumpIds)) {
        if (auto jump = loaded.Take<CJumpChunk>(id, *this))
            AddJump(std::move(jump));
    }
}

// The order of the fields must match ReadBody. At least one bar must be set, because the id of the
// part comes through it. A missing bar is written as 0.
void CBarlineChunk::WriteBody(CEnfOutStream& stream, bool) const
{
    stream.Write<uint32_t>(kind);
    stream.Write<int32_t>(precedingBar == nullptr ? 0 : precedingBar->GetId());
    stream.Write<int32_t>(followingBar == nullptr ? 0 : followingBar->GetId());
    stream.Write<int32_t>(GetPart()->GetId());
    stream.WriteCount(jumps.size());
    for (const auto& jump : jumps)
        stream.Write<int32_t>(jump->GetId());
    stream.Write<uint32_t>(endingNumbers);
    stream.Write<bool>(endingCloses);
    stream.Write<uint8_t>(static_cast<uint8_t>(repeatCount));
    stream.Write<uint8_t>(static_cast<uint8_t>(layoutBreak));
    stream.Write<bool>(hidden);
}

// The body holds only the ids of the jumps; their own records follow it here.
void CBarlineChunk::WriteTrailer(CEnfOutStream& stream, bool markedOnly) const
{
    for (const auto& jump : jumps)
        jump->Write(stream, markedOnly);
}

void CBarlineChunk::CollectInto(ScoreObjectList& list)
{
    for (const auto& jump : jumps)
        jump->CollectInto(list);
    list.push_back(this);
}

} // namespace vx
