/*
 * Loosens music that is about to be deleted from the music around it, through a CEditTransaction
 * and while everything still stands in the score. For a list of objects, arpeggios are parted
 * first, then the spanners found at the objects are deleted or lose single anchors. For a whole
 * measure, the markers in it move to the neighbouring measure instead, and a spanner goes only if
 * too little is left under it, judged from its new marker positions.
 */
#include "Score/Edits/CutLinks.h"

#include "Score/Chunks/Notes/ArpeggioChunk.h"
#include "Score/Chunks/Notes/NoteChunk.h"
#include "Score/Chunks/Notes/StemChunk.h"
#include "Score/Chunks/Spanners/BeamChunkData.h"
#include "Score/Chunks/Spanners/GlissChunkData.h"
#include "Score/Chunks/Spanners/LongChunk.h"
#include "Score/Chunks/Spanners/LongChunkEnd.h"
#include "Score/Chunks/Spanners/LongTremoloChunkData.h"
#include "Score/Chunks/Spanners/TieChunkData.h"
#include "Score/Measure.h"
#include "Score/Operations/ArpeggioOperations.h"
#include "Score/Operations/EditTransaction.h"

#include <algorithm>
#include <iterator>
#include <unordered_set>

namespace vx {

namespace {

/// Returns the spanners that hang on the object, or the object when it is a spanner itself. Some may be null.
std::vector<CLongChunkData*> SpannersAt(CScoreObject& object)
{
    if (object.tag == tags::VerticalEvent)
        return {};
    // Tested before CNoteBaseChunk below, because that branch gives only ties and glissandi would
    // be missed.
    if (object.tag == tags::Note) {
        const auto& note = static_cast<const CNoteChunk&>(object);
        return {note.GetIncomingTie(), note.GetOutgoingTie(), note.GetIncomingGlissando(), note.GetOutgoingGlissando()};
    }
    if (object.tag == tags::Stem) {
        const auto& stem = static_cast<const CStemChunk&>(object);
        return {stem.GetBeam(), stem.GetTremoloData()};
    }
    if (const auto* number = dynamic_cast<CNoteBaseChunk*>(&object))
        return {number->GetIncomingTie(), number->GetOutgoingTie()};
    if (const auto* chunk = dynamic_cast<CDurationChunk*>(&object))
        return {chunk->GetBeam()};
    if (const auto* marker = dynamic_cast<CLongChunkEnd*>(&object))
        return {marker->GetData()};
    // An object of no kind above gives one null pointer here, which FindSpanners filters out.
    return {dynamic_cast<CLongChunkData*>(&object)};
}

// Holds the list by reference, for its order, and a set of the same pointers for quick lookup. The
// list must outlive the object.
class LinkCutter
{
public:
    LinkCutter(CEditTransaction& transaction, const ScoreObjectList& objects)
        : transaction(transaction), objects(objects), going(objects.begin(), objects.end())
    {}

    void Run()
    {
        PartArpeggios();
        // All are found first: deleting a spanner also deletes objects of the list.
        for (CLongChunkData* spanner : FindSpanners())
            Release(*spanner);
    }

private:
    // Null counts as not staying, so a missing neighbour of an arpeggio needs no test of its own.
    bool Stays(const CScoreObject* object) const { return object != nullptr && going.count(object) == 0; }

    void PartArpeggios()
    {
        for (const CScoreObject* object : objects) {
            if (object->tag != tags::Arpeggio)
                continue;
            const auto& arpeggio = static_cast<const CArpeggioChunk&>(*object);
            // Only a link with one end in the list is cut. When both arpeggios go, their link is
            // left as it is. Of three in a row with the middle one going, both links are cut.
            if (Stays(arpeggio.GetUpper()))
                transaction.Run<COpArpeggioConnect>(*arpeggio.GetUpper(), arpeggio, false);
            if (Stays(arpeggio.GetLower()))
                transaction.Run<COpArpeggioConnect>(arpeggio, *arpeggio.GetLower(), false);
        }
    }

    std::vector<CLongChunkData*> FindSpanners() const
    {
        std::vector<CLongChunkData*> found;
        // Starting with null in the set drops the null entries of SpannersAt by the same test that
        // drops duplicates, such as a beam found at several of its stems.
        std::unordered_set<const CLongChunkData*> seen = {nullptr};
        for (CScoreObject* object : objects) {
            for (CLongChunkData* spanner : SpannersAt(*object)) {
                if (seen.insert(spanner).second)
                    found.push_back(spanner);
            }
        }
        return found;
    }

    // Decides by how many anchors stay and whether the spanner itself is in the list.
    void Release(CLongChunkData& spanner)
    {
        const ScoreObjectList anchors = spanner.GetAnchors();
        const auto staying = std::count_if(anchors.begin(), anchors.end(), [this](auto* one) { return Stays(one); });
        if (!Stays(&spanner) && staying == 0)
            return; // It is among the kept records, with all its anchors.
        const bool canShrink = spanner.tag == tags::Beam || spanner.tag == tags::PedalLine;
        // A beam of four stems that loses two keeps two and shrinks. A beam of three that loses
        // two has one left and is deleted, as is a tie that loses either note.
        if (!canShrink || !Stays(&spanner) || staying < 2) {
            spanner.DeleteWithUndo(transaction);
            return;
        }
        for (CScoreObject* anchor : anchors) {
            if (!Stays(anchor))
                spanner.DeassociateWithUndo(transaction, static_cast<CChunk&>(*anchor));
        }
    }

    CEditTransaction& transaction;
    const ScoreObjectList& objects;
    const std::unordered_set<const CScoreObject*> going;
};

} // namespace

void CutLinksWithUndo(CEditTransaction& transaction, const ScoreObjectList& going)
{
    LinkCutter(transaction, going).Run();
}

// The kinds whose first and last anchors ShortenSpanners casts to CLongChunkEnd. A kind added here
// must have markers at both ends of its anchor list.
static bool CanBeShortened(const CLongChunkData& spanner)
{
    static constexpr RecordTag Kinds[] = {tags::OctaveLine,  tags::Slur,  tags::Hairpin, tags::Crescendo,
                                          tags::Accelerando, tags::Trill, tags::Tuplet,  tags::PedalLine};
    return std::find(std::begin(Kinds), std::end(Kinds), spanner.tag) != std::end(Kinds);
}

bool LastsToBarline(const CLongChunkData& spanner)
{
    return spanner.tag == tags::Hairpin || spanner.tag == tags::Crescendo || spanner.tag == tags::Accelerando ||
           spanner.tag == tags::PedalLine;
}

bool OnlyLedToNote(const CLongChunkData& rest)
{
    const CLongChunkEnd *start = rest.GetStartMarker(), *end = rest.GetEndMarker();
    const bool isHairpin = rest.tag == tags::Hairpin || rest.tag == tags::Crescendo;
    if (!isHairpin || start == nullptr || end == nullptr || start->GetMeasure() != end->GetMeasure())
        return false;
    // Looks for the first main event behind the start. An end at most one position past it means
    // that the sign covers nothing more: with the event at 120, an end at 121 still counts as only
    // leading there.
    const CVerticalEventChunk* first = start->GetMeasure()->GetNextMainEvent(start);
    return first != nullptr && end->GetPosition() <= first->GetPosition() + 1;
}

void ShortenSpanners(CEditTransaction& transaction, const CMeasure& measure)
{
    // Collected before anything moves, since the loop below would otherwise change the list of
    // pieces while walking it.
    std::vector<CLongChunkData*> spanners; // Their pieces are made anew when an end moves.
    for (const CLongChunk* piece : measure.GetPieces()) {
        if (CanBeShortened(piece->GetData()))
            spanners.push_back(&piece->GetData());
    }
    for (CLongChunkData* spanner : spanners) {
        const ScoreObjectList markers = spanner->GetAnchors();
        auto& start = static_cast<CLongChunkEnd&>(*markers.front());
        auto& end = static_cast<CLongChunkEnd&>(*markers.back());
        // A spanner within one measure is skipped here too. For the rest the end lies in a later
        // measure, so the neighbour dereferenced below exists.
        if (end.GetMeasure()->GetIndex() <= start.GetMeasure()->GetIndex())
            continue; // One that ends before its start goes with either bar.
        if (start.GetMeasure() == &measure) {
            CMeasure& next = *measure.GetNextSystemMeasure();
            const CMeasureChunk* first =
                spanner->tag == tags::PedalLine ? nullptr : next.FindChunkByTag(tags::VerticalEvent);
            // One position before the first event, so that the event lies under the spanner: an
            // event at 120 puts the start at 119. A pedal line, or a measure without events,
            // starts at 0.
            start.MoveToMeasure(transaction, next, first == nullptr ? 0 : first->GetPosition() - 1);
            if (OnlyLedToNote(*spanner)) {
                spanner->DeleteWithUndo(transaction);
                continue;
            }
        }
        else if (end.GetMeasure() == &measure) {
            CMeasure& previous = *measure.GetPrevSystemMeasure();
            const CMeasureChunk* last =
                LastsToBarline(*spanner) ? nullptr : previous.FindLastChunkByTag(tags::VerticalEvent);
            // One position behind the last event, or at the full measure width when the spanner
            // lasts to the barline or the measure has no events.
            end.MoveToMeasure(transaction, previous, last == nullptr ? MeasureWidth : last->GetPosition() + 1);
        }
        const int needed = spanner->tag == tags::Slur ? 2 : spanner->tag == tags::Tuplet ? 1 : 0;
        // Counted after the move, so the notes of the measure that goes no longer help. A slur
        // with one event left is deleted, a tuplet with one stays.
        if (needed > 0 && CountEventsUnder(*spanner) < needed)
            spanner->DeleteWithUndo(transaction);
    }
}

// Walks from the start measure to the end measure. Both markers must exist.
int CountEventsUnder(const CLongChunkData& spanner)
{
    const CLongChunkEnd& start = *spanner.GetStartMarker();
    const CLongChunkEnd& end = *spanner.GetEndMarker();
    int count = 0;
    for (const CMeasure* measure = start.GetMeasure(); measure != nullptr; measure = measure->GetNextSystemMeasure()) {
        for (const CVerticalEventChunk* event : measure->CollectVerticalEvents()) {
            // Both comparisons are strict, so an event exactly at a marker counts as covered.
            const bool isBefore = measure == start.GetMeasure() && event->GetPosition() < start.GetPosition();
            const bool isBehind = measure == end.GetMeasure() && event->GetPosition() > end.GetPosition();
            // A tuplet bound to one voice skips events where that voice has nothing. Other
            // spanners count events of all voices.
            const bool isOthers = spanner.tag == tags::Tuplet && spanner.GetVoice() != CLongChunkData::AllVoices &&
                                  event->GetVoiceChunk(spanner.GetVoice()) == nullptr;
            count += !isBefore && !isBehind && !isOthers;
        }
        if (measure == end.GetMeasure())
            break;
    }
    return count;
}

} // namespace vx
