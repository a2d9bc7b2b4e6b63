/*
 * Loads, writes, copies and joins parts, finds their objects by id and keeps their settings. The
 * system manager holds the bars and staves, and the methods here walk through them or pass the
 * work on. Loading goes in stages: ReadBody stores the ids of staves and bars, ResolveLinks hands
 * these to the system manager, and Recalculate then renumbers the bars and spreads the time
 * signatures. Clone uses the same records, so a field must be in both Write and ReadBody to
 * survive a copy.
 */
#include "Score/Part.h"

#include "Framework/IO/EnfInStream.h"
#include "Framework/IO/EnfOutStream.h"
#include "Score/Chunks/Signs/BarlineChunk.h"
#include "Score/Files/EnfReadContext.h"
#include "Score/Files/LoadedObjects.h"
#include "Score/Layout/ScorePage.h"
#include "Score/Layout/StaffLine.h"
#include "Score/Measure.h"
#include "Score/Score.h"
#include "Score/ScoreDocument.h"
#include "Score/Staff.h"
#include "Score/System.h"
#include "Score/SystemManager.h"

#include "Score/Chunks/Signs/TimeSignatureChunk.h"
#include "Score/Chunks/Spanners/LongChunk.h"
#include "Score/Chunks/Spanners/LongChunkData.h"
#include <algorithm>

namespace vx {

// The manager and the pools exist from here on, so their getters can dereference them. A bar and a
// staff come only with one of the Init methods or with loading.
CPart::CPart(int32_t id)
    : CScoreObject(tags::Part, id), systemManager(std::make_unique<CSystemManager>(*this)),
      itemPools(std::make_unique<ItemPools>())
{}

// Defined here because the header only declares the classes behind its unique pointers, and
// deleting them needs the full types.
CPart::~CPart() = default;

void CPart::InitDefault(CScore& newScore)
{
    score = &newScore;
    systemManager->InitDefault();
}

void CPart::InitWithIds(CScore& newScore, const NewPartIds& ids)
{
    score = &newScore;
    systemManager->InitWithIds(ids);
}

// Copies by writing the part to memory and reading it back, so objects are linked to each other by
// id and not by pointers into the original.
std::unique_ptr<CPart> CPart::Clone(CScore& target, bool markedOnly) const
{
    CEnfOutStream written;
    Write(written, markedOnly);

    auto context = std::make_shared<EnfReadContext>();
    context->document = &target.GetDocument();
    CEnfInStream stream(written, context);
    LoadedObjects loaded;
    ReadChunkList(loaded, stream);
    loaded.Sort();
    std::unique_ptr<CPart> copy = loaded.Take<CPart>(GetId(), target);
    // The copy points to the target only while its objects are bound, renumbered and finished. It
    // is handed over without a score, and the caller attaches it.
    copy->score = &target;
    {
        const ScoreUpdates::Pause pause(&target);
        loaded.Bind();
        loaded.Renumber(target.GetDocument().lastObjectId);
        loaded.Finish();
    }
    copy->score = nullptr;
    return copy;
}

void CPart::MoveIdsTo(CScoreDocument& document)
{
    // All ids grow by the same amount, because their order counts: it tells which of two objects is the older one.
    const int32_t offset = document.lastObjectId;
    // If the other document's last id is 100 and this one's is 40, ids 1 to 40 become 101 to 140
    // and the last id there becomes 140. Nothing overlaps, and the next new id is free.
    document.lastObjectId += score->GetDocument().lastObjectId;
    ScoreObjectList objects;
    CollectInto(objects);
    // The measures are added to the collected objects by hand. Each object may stand in the list
    // only once, or its id would grow twice.
    for (const auto& bar : systemManager->GetSystems()) {
        for (const auto& measure : bar->GetMeasures())
            objects.push_back(measure.get());
    }
    for (CScoreObject* object : objects)
        object->id += offset;
}

void CPart::AppendPart(CPart& other, bool matchStavesFromBottom)
{
    // This must come before the bars move, while the other part can still reach all its objects
    // and its own document's last id.
    if (other.score != nullptr && &other.score->GetDocument() != &score->GetDocument())
        other.MoveIdsTo(score->GetDocument());
    // Counted before the other part's images are added. If this part has 3, the other's image 0
    // becomes 3, and its recognized measures shift their page by the same 3.
    const auto firstPage = static_cast<int32_t>(pageImages.size());
    for (const auto& bar : other.systemManager->GetSystems()) {
        for (const auto& measure : bar->GetMeasures()) {
            RecogRect place = measure->GetRecogRect();
            if (place.IsRecognized())
                place.page += firstPage;
            measure->SetRecogRect(place);
        }
    }
    pageImages.insert(pageImages.end(), other.pageImages.begin(), other.pageImages.end());
    other.pageImages.clear();
    pageSetup.pages.insert(pageSetup.pages.end(), other.pageSetup.pages.begin(), other.pageSetup.pages.end());
    // The bars move last, because the loop above still needs to find them in the other part.
    systemManager->AppendBars(*other.systemManager, matchStavesFromBottom);
}

// By id

CBarlineChunk* CPart::FindBarlineById(int32_t barlineId) const
{
    for (const auto& bar : systemManager->GetSystems()) {
        for (const auto& barline : {bar->GetStartBarline(), bar->GetEndBarline()}) {
            if (barline->GetId() == barlineId)
                return barline.get();
        }
    }
    return nullptr;
}

CStaff* CPart::FindStaffById(int32_t staffId) const
{
    for (const auto& staff : systemManager->GetStaves()) {
        if (staff->GetId() == staffId)
            return staff.get();
    }
    return nullptr;
}

CSystem* CPart::FindBarById(int32_t barId) const
{
    // Edits go from a bar to the next: the search goes both ways from the bar that was found last.
    const int count = systemManager->GetSystemCount();
    // The stored position may lie past the end after bars were deleted, so it is clamped first.
    // From 5 the search tries 5, 4, 6, 3, 7 and so on; count rounds are enough to reach both ends
    // from any start.
    const int middle = std::clamp(lastFoundBar, 0, count - 1);
    for (int distance = 0; distance < count; ++distance) {
        for (const int i : {middle - distance, middle + distance}) {
            CSystem* bar = systemManager->GetSystem(i);
            // One side of the search can run past an end while the other still has bars, hence the
            // null check.
            if (bar != nullptr && bar->GetId() == barId) {
                lastFoundBar = i;
                return bar;
            }
        }
    }
    return nullptr;
}

// Settings

int32_t CPart::GetParam(Param param) const
{
    switch (param) {
    case ShowTitle:
        return showTitle;
    case ShowComposer:
        return showComposer;
    case TitleOffset:
        return titleOffset;
    case ComposerOffset:
        return composerOffset;
    }
    return 0;
}

void CPart::SetParam(Param param, int32_t value)
{
    switch (param) {
    case ShowTitle:
        // Any value but 0 switches it on, so a 5 that is set here reads back as 1 from GetParam.
        showTitle = value != 0;
        break;
    case ShowComposer:
        showComposer = value != 0;
        break;
    case TitleOffset:
        titleOffset = value;
        break;
    case ComposerOffset:
        composerOffset = value;
        break;
    }
}

// Records

void CPart::ReadBody(CEnfInStream& stream)
{
    name = stream.ReadString();
    showTitle = stream.Read<bool>();
    showComposer = stream.Read<bool>();
    // Records older than this version lack both offsets, which then keep their initial 0.
    if (stream.GetVersion() >= 523) {
        titleOffset = stream.Read<int32_t>();
        composerOffset = stream.Read<int32_t>();
    }
    pageSetup.Read(stream);
    // Only ids are known at this point; the objects may not have been read yet. The order of the
    // reads must match Write.
    SetLinks(StaffIds, stream.ReadIntArray());
    SetLinks(BarIds, stream.ReadIntArray());
    constexpr size_t ShortestEntry = 4;
    const size_t imageCount = stream.Read<uint16_t>();
    // A count that the rest of the stream cannot hold gives an empty list, so a damaged record
    // does not make up to 65535 entries.
    pageImages.resize(stream.CanHold(imageCount, ShortestEntry) ? imageCount : 0);
    for (PageImage& image : pageImages) {
        image.path = stream.ReadString();
        image.page = stream.Read<uint16_t>();
    }
}

void CPart::ResolveLinks(LoadedObjects& loaded)
{
    systemManager->ResolveLinks(loaded, GetLinks(StaffIds), GetLinks(BarIds));
}

void CPart::Recalculate()
{
    systemManager->RenumberBars();
    systemManager->PropagateTimeSignatures();
}

void CPart::Write(CEnfOutStream& stream, bool markedOnly) const
{
    stream.BeginRecord(tag, GetId());
    stream.WriteString(name);
    stream.Write<bool>(showTitle);
    stream.Write<bool>(showComposer);
    stream.Write<int32_t>(titleOffset);
    stream.Write<int32_t>(composerOffset);
    pageSetup.Write(stream);
    systemManager->WriteStaffIds(stream);
    systemManager->WriteBarIds(stream);
    stream.WriteCount(pageImages.size());
    for (const PageImage& image : pageImages) {
        stream.WriteString(image.path);
        stream.Write<uint16_t>(image.page);
    }
    stream.EndRecord();

    // Staves and bars follow the part's own record, which names them by id. Only they depend on
    // markedOnly; the part's record is written in full either way.
    systemManager->WriteStaves(stream, markedOnly);
    systemManager->WriteBars(stream, markedOnly);
}

void CPart::SetMarked(bool on)
{
    marked = on;
    systemManager->SetMarked(on);
}

void CPart::DeselectAll()
{
    for (const auto& bar : systemManager->GetSystems()) {
        for (const auto& measure : bar->GetMeasures())
            measure->DeselectAll();
        if (bar->GetTimeSignature() != nullptr)
            bar->GetTimeSignature()->Deselect();
    }
    // Spanners belong to the staves and not to the measures, so they need a loop of their own.
    for (const auto& staff : systemManager->GetStaves()) {
        for (const auto& spanner : staff->GetSpanners())
            spanner->Deselect();
    }
}

void CPart::UnhighlightAll()
{
    for (const auto& bar : systemManager->GetSystems()) {
        for (const auto& measure : bar->GetMeasures()) {
            measure->UnhighlightAll();
            // A spanner's pieces in the measures are cleared here, apart from the spanner itself,
            // which follows with its staff.
            for (CLongChunk* piece : measure->GetPieces())
                piece->Unhighlight();
        }
        bar->GetStartBarline()->UnhighlightWithJumps();
        bar->GetEndBarline()->UnhighlightWithJumps();
        if (bar->GetTimeSignature() != nullptr)
            bar->GetTimeSignature()->Unhighlight();
    }
    for (const auto& staff : systemManager->GetStaves()) {
        for (const auto& spanner : staff->GetSpanners())
            spanner->Unhighlight();
    }
}

// Stores the result as the part's own mark and returns it, so the part is marked according to its
// contents.
bool CPart::UpdateMarked() { return marked = systemManager->UpdateMarked(); }

void CPart::CollectInto(ScoreObjectList& list)
{
    systemManager->CollectInto(list);
    // The part comes after its contents in the list.
    list.push_back(this);
}

} // namespace vx
