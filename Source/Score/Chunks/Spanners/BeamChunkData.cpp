/*
 * Keeps the stems of a beam and the straight line on which they end. AddStem and RemoveStem change
 * both sides of the link, the list here and the beam pointer in the stem. AssociateChunk and
 * RebuildPieces bring the list into score order, on which the neighbour queries and the layout
 * rely. LayoutPieces then gives each stem its end by its distance along the beam. Loading takes
 * two steps: ReadBody keeps ids, and ResolveLinks turns them into stems.
 */
#include "Score/Chunks/Spanners/BeamChunkData.h"

#include "Framework/IO/EnfInStream.h"
#include "Framework/IO/EnfOutStream.h"
#include "Score/Chunks/Notes/DurationChunk.h"
#include "Score/Chunks/Spanners/BeamChunk.h"
#include "Score/Files/LoadedObjects.h"
#include "Score/Measure.h"
#include "Score/Staff.h"
#include "Score/System.h"

#include <algorithm>
#include <tuple>

namespace vx {

CBeamChunkData::~CBeamChunkData()
{
    // The stems are not owned and may live on, so none may keep a pointer to this beam.
    for (CDurationChunk* stem : stems)
        stem->SetBeam(nullptr);
}

// Stems

void CBeamChunkData::AddStem(CDurationChunk& stem)
{
    if (stem.GetBeam() == this)
        return;
    // A stem belongs to one beam at a time. It has to leave the old list first, because RemoveStem
    // also clears its beam pointer.
    if (stem.GetBeam() != nullptr)
        stem.GetBeam()->RemoveStem(stem);
    stems.push_back(&stem);
    stem.SetBeam(this);
}

void CBeamChunkData::RemoveStem(CDurationChunk& stem)
{
    stems.erase(std::remove(stems.begin(), stems.end(), &stem), stems.end());
    stem.SetBeam(nullptr);
}

bool CBeamChunkData::AssociateChunk(CChunk& chunk)
{
    auto* stem = dynamic_cast<CDurationChunk*>(&chunk);
    // Unlike AddStem, this refuses a stem that already has a beam and does not take it away from
    // there.
    if (stem == nullptr || !stem->HoldsNotes() || stem->HasBeam())
        return false;
    AddStem(*stem);
    // AddStem only appends, so a stem from the middle of the beam would otherwise count as the
    // last one.
    SortStems();
    return true;
}

bool CBeamChunkData::DeassociateChunk(CChunk& chunk)
{
    auto* stem = dynamic_cast<CDurationChunk*>(&chunk);
    if (stem == nullptr || stem->GetBeam() != this)
        return false;
    RemoveStem(*stem);
    return true;
}

void CBeamChunkData::SortStems()
{
    // The id decides between stems at one position, so that an undo brings the same order back.
    const auto orderOf = [](const CDurationChunk* stem) {
        // Stems that have no measure get index -1 and come before all others. The tuple compares
        // measure first, then position, then id.
        const CMeasure* measure = stem->GetMeasure();
        return std::tuple(measure == nullptr ? -1 : measure->GetIndex(), stem->GetPosition(), stem->GetId());
    };
    std::sort(stems.begin(), stems.end(), [&](const auto* a, const auto* b) { return orderOf(a) < orderOf(b); });
}

CDurationChunk* CBeamChunkData::PrevStem(const CDurationChunk& stem) const
{
    const auto found = std::find(stems.begin(), stems.end(), &stem);
    // The first stem and one that is not in the list both give null, so found[-1] stays inside the
    // list.
    return found == stems.end() || found == stems.begin() ? nullptr : found[-1];
}

CDurationChunk* CBeamChunkData::NextStem(const CDurationChunk& stem) const
{
    const auto found = std::find(stems.begin(), stems.end(), &stem);
    // The distance to the end is 1 for the last stem and 0 for one that is not in the list. Both
    // give null.
    return stems.end() - found < 2 ? nullptr : found[1];
}

bool CBeamChunkData::IsFirstOfSeveral(const CDurationChunk& stem) const { return IsValid() && stems.front() == &stem; }

bool CBeamChunkData::IsSecondLastStem(const CDurationChunk& stem) const
{
    // IsValid makes sure of two stems, without which end()[-2] would lie before the list.
    return IsValid() && stems.end()[-2] == &stem;
}

bool CBeamChunkData::IsAloneInLine(const CDurationChunk& stem) const
{
    const auto isApart = [](const CDurationChunk* left, const CDurationChunk* right) {
        // A missing neighbour counts as apart. Otherwise two stems are apart when they stand in
        // different measures and the right one's measure opens a line.
        return left == nullptr || right == nullptr ||
               (left->GetMeasure() != right->GetMeasure() && right->GetMeasure() != nullptr &&
                right->GetMeasure()->GetSystem().OpensLine());
    };
    // The size test is needed because a single stem has no neighbours and would pass both other
    // tests.
    return stems.size() > 1 && isApart(PrevStem(stem), &stem) && isApart(&stem, NextStem(stem));
}

ScoreObjectList CBeamChunkData::GetAnchors() const { return ScoreObjectList(stems.begin(), stems.end()); }

bool CBeamChunkData::IsGrace() const { return !stems.empty() && stems.front()->GetGraceKind() != 0; }

bool CBeamChunkData::IsStemDown() const { return !stems.empty() && stems.front()->IsStemDown(); }

bool CBeamChunkData::IsHidden() const
{
    // This is also true for a beam without stems, since all_of holds for an empty range.
    return std::all_of(stems.begin(), stems.end(), [](const CDurationChunk* stem) { return stem->IsHidden(); });
}

int CBeamChunkData::GetVoice() const { return stems.empty() ? AllVoices : stems.front()->GetVoice(); }

bool CBeamChunkData::IsOnTablature() const { return GetStaff() != nullptr && GetStaff()->IsTablature(); }

bool AnyBeamed(const std::vector<CDurationChunk*>& chunks, size_t first, size_t end)
{
    return first < end && std::any_of(chunks.begin() + first, chunks.begin() + end,
                                      [](const CDurationChunk* chunk) { return chunk->HasBeam(); });
}

CBeamChunkData* CommonBeam(const std::vector<CDurationChunk*>& chunks, size_t first, size_t end)
{
    // A range of one is not enough: first 3 and end 4 give null, first 3 and end 5 go on.
    if (first + 1 >= end)
        return nullptr;
    CBeamChunkData* beam = chunks[first]->GetBeam();
    const bool shared = std::all_of(chunks.begin() + first, chunks.begin() + end,
                                    [&](const CDurationChunk* chunk) { return chunk->GetBeam() == beam; });
    // Chunks that all have no beam agree on null, so the result is null for them too.
    return shared ? beam : nullptr;
}

bool IsWholeBeam(const std::vector<CDurationChunk*>& chunks, size_t first, size_t end)
{
    const CBeamChunkData* beam = CommonBeam(chunks, first, end);
    // Compares only the outer chunks with the outer stems, so both lists must be in score order.
    return beam != nullptr && beam->GetFirstStem() == chunks[first] && beam->GetLastStem() == chunks[end - 1];
}

// Pieces and heights

void CBeamChunkData::SetPitches(int32_t start, int32_t end)
{
    startHeight = start;
    endHeight = end;
    Refresh();
}

std::unique_ptr<CLongChunk> CBeamChunkData::CreatePiece(CMeasure& measure)
{
    return std::make_unique<CBeamChunk>(*this, measure);
}

void CBeamChunkData::RebuildPieces()
{
    // Stems may have moved since the last sort, and SetStemEnds walks through stems and pieces
    // side by side.
    SortStems();
    CLongChunkData::RebuildPieces();
}

void CBeamChunkData::LayoutPieces()
{
    if (stems.size() == 1) // It is drawn with its flag.
        stems.front()->SetStemEnd(stems.front()->GetStemEnd());
    CLongChunkData::LayoutPieces();
    // Without a turned stem, one pass is enough.
    if (!SetStemEnds())
        return;
    // A turned stem has another x, so the pieces are laid out again and the ends are taken from
    // the new extents. The second result is dropped, which limits this to two passes even if a
    // stem turns again.
    CLongChunkData::LayoutPieces();
    SetStemEnds();
}

bool CBeamChunkData::SetStemEnds()
{
    const double rise = static_cast<double>(endHeight) - startHeight;
    bool turned = false;
    // Declared outside the loop over the pieces, so that each piece goes on where the one before
    // stopped and no stem is set twice.
    auto stem = stems.begin();
    for (const auto& piece : GetPieces()) {
        const CLongChunk::Extent& extent = piece->GetExtent();
        const auto standsHere = [&](const CDurationChunk& chunk) {
            // A piece takes the stems up to its own measure. The last piece takes whatever is
            // left, so that no stem is passed over.
            return piece == GetPieces().back() || chunk.GetMeasure() == nullptr ||
                   chunk.GetMeasure()->GetIndex() <= piece->GetMeasure()->GetIndex();
        };
        for (; stem != stems.end() && standsHere(**stem); ++stem) {
            const int32_t x = (*stem)->GetX();
            // The distance of the stem from the beam's start, over all pieces. With 500 before
            // this piece, startX 100 and x 300 it is 700. On a beam 1000 long that goes from
            // height 200 to 300, the stem ends at 200 + 700 * 100 / 1000 = 270. The clamp keeps
            // stems outside the ends at the height of the nearer end.
            const double way = std::clamp<double>(extent.lengthBefore + x - extent.startX, 0, GetTotalLength());
            const auto end = static_cast<int32_t>(startHeight + static_cast<int64_t>(way * rise / GetTotalLength()));
            // SetStemEnd must run before the second GetX, because it is what may move the stem. x
            // still holds the place from before.
            turned |= (*stem)->SetStemEnd(end) && (*stem)->GetX() != x;
        }
    }
    return turned;
}

// Records

bool CBeamChunkData::UpdateMarked()
{
    // The single = is meant: it stores the mark and returns it. One marked stem leaves the beam
    // unmarked, two mark it.
    return marked = std::count_if(stems.begin(), stems.end(), [](auto* stem) { return stem->IsMarked(); }) >= 2;
}

void CBeamChunkData::ReadBody(CEnfInStream& stream)
{
    CLongChunkData::ReadBody(stream);
    // Only the ids are kept here, since the stems are looked up later in ResolveLinks. The heights
    // follow in the order in which WriteBody puts them.
    SetLinks(ChunkIds, stream.ReadIntArray());
    startHeight = LimitHeight(stream.Read<int32_t>());
    endHeight = LimitHeight(stream.Read<int32_t>());
}

void CBeamChunkData::ResolveLinks(LoadedObjects& loaded)
{
    for (const int32_t id : GetLinks(ChunkIds)) {
        CDurationChunk* stem = loaded.Find<CDurationChunk>(id);
        // Ids that lead to no usable stem are skipped. Without the last test, AddStem would pull a
        // stem out of the beam that claimed it first.
        if (stem != nullptr && stem->HoldsNotes() && stem->GetBeam() == nullptr)
            AddStem(*stem);
    }
}

void CBeamChunkData::WriteBody(CEnfOutStream& stream) const
{
    CLongChunkData::WriteBody(stream);
    stream.WriteCount(stems.size());
    for (const CDurationChunk* stem : stems)
        stream.Write<int32_t>(stem->GetId());
    stream.Write<int32_t>(startHeight);
    stream.Write<int32_t>(endHeight);
}

} // namespace vx
