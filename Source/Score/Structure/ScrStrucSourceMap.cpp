/*
 * Reads documents into a snapshot of boxes and later translates an edited copy of it back into
 * pointers to scores, parts and staves. The lists beside the snapshot are indexed by box id, so
 * each must grow in step with its column. An edited box is traced through its sources, not through
 * its own id, because copied and added boxes have ids that the snapshot does not know. BuildPart
 * relies on the layout's check that no part mixes voices of two staves in one segment.
 */
#include "Score/Structure/ScrStrucSourceMap.h"

#include "MIDI/MidiSettings.h"
#include "Score/Part.h"
#include "Score/Score.h"
#include "Score/ScoreDocument.h"
#include "Score/StaffNames.h"
#include "Score/SystemManager.h"

namespace vx {

namespace {

// None, the mark of an added box or a padded segment, becomes null. Other ids must come from the
// snapshot, as they are used as indices without a check.
template <class Source>
Source* Resolve(const std::vector<Source*>& sources, int id)
{
    return id == ScrStrucItem::None ? nullptr : sources[id];
}

} // namespace

void ScrStrucSourceMap::ReadDocument(const CScoreDocument& document, const CString& title)
{
    // The id equals the index at which the score is stored next. The same holds for the three
    // other pairs of calls below, so neither may be skipped or moved without the other.
    const int documentId = snapshot.AppendSource(ScrStrucLayout::Documents, ScrStrucItem::None, title);
    scores.push_back(&document.GetScore());
    for (const auto& part : document.GetScore().GetParts()) {
        const int partId = snapshot.AppendSource(ScrStrucLayout::ScoreParts, documentId, part->name);
        scoreParts.push_back(part.get());
        for (const auto& staff : part->GetSystemManager().GetStaves()) {
            // Ossias get neither a box nor an entry in the list, which keeps the ids and indices
            // equal.
            if (staff->IsOssia())
                continue;
            const int staffId = snapshot.AppendSource(ScrStrucLayout::Parts, partId, GetNameForLists(*staff));
            staves.push_back(staff.get());
            for (int voice = 0; voice < CStaff::VoiceCount; ++voice) {
                if (staff->HasVoice(voice)) {
                    // The colour tells the voices of a staff apart, and voices are paired by it
                    // when parts are joined.
                    snapshot.AppendSource(ScrStrucLayout::Voices, staffId, GetNameForLists(*staff),
                                          GetVoiceColour(voice));
                    voices.push_back(voice);
                }
            }
        }
    }
}

/// Of joined staves the first one gives the name. It is empty while that goes by its own.
CString ScrStrucSourceMap::FindNewName(const ScrStrucItem& item) const
{
    // A single name stands for the whole part, however many segments it has, and is passed on even
    // if it was never changed.
    if (item.names.size() == 1)
        return item.names.front();
    for (size_t i = 0; i < item.names.size(); ++i) {
        const ScrStrucItem* asRead = snapshot.FindById(ScrStrucLayout::Parts, item.GetSource(i));
        // Padded segments are skipped, and the first real one decides: with the names "---" and
        // "Viola", the second is compared with the name that its source was read with.
        if (item.names[i] != ScrStrucItem::NoName)
            return asRead != nullptr && asRead->names.front() == item.names[i] ? CString() : item.names[i];
    }
    return {};
}

/// Voices that were dragged to another part bring their own staff along.
CScrStrucPart ScrStrucSourceMap::BuildPart(const ScrStrucLayout& edited, ScrStrucLayout::Location box) const
{
    const ScrStrucItem& item = edited.At(box);
    CScrStrucPart part;
    // Starts from the part's own staves, with no voices yet. A padded segment gets a null staff,
    // which a voice below may still replace.
    for (const int source : item.sources)
        part.segments.push_back({Resolve(staves, source), {}});
    for (const ScrStrucLayout::Location child : edited.GetChildren(box)) {
        const std::vector<int>& sources = edited.At(child).sources;
        part.segments.resize(std::max(part.segments.size(), sources.size()));
        for (size_t i = 0; i < sources.size(); ++i) {
            if (const ScrStrucItem* voice = snapshot.FindById(ScrStrucLayout::Voices, sources[i])) {
                // The parent is looked up in the snapshot, where it is still the staff that the
                // voice was read from, wherever the voice stands now.
                part.segments[i].staff = staves[voice->parent];
                part.segments[i].voices.push_back(voices[voice->id]);
            }
        }
    }
    part.name = FindNewName(item);
    return part;
}

std::vector<CScrStrucDoc> ScrStrucSourceMap::BuildStructure(const ScrStrucLayout& edited) const
{
    std::vector<CScrStrucDoc> documents;
    for (const ScrStrucLayout::Location box : edited.GetByRows(ScrStrucLayout::Documents)) {
        CScrStrucDoc& document = documents.emplace_back();
        document.name = edited.At(box).GetJoinedName();
        // Only the first segment can supply the model. It is null for an added document and is
        // then filled in below.
        document.model = Resolve(scores, edited.At(box).GetSource(0));
        for (const ScrStrucLayout::Location child : edited.GetChildren(box)) {
            CScrStrucScorePart& scorePart = document.scoreParts.emplace_back();
            scorePart.name = edited.At(child).GetJoinedName();
            scorePart.model = Resolve(scoreParts, edited.At(child).GetSource(0));
            for (const ScrStrucLayout::Location part : edited.GetChildren(child))
                scorePart.parts.push_back(BuildPart(edited, part));
            for (const CScrStrucPart& part : scorePart.parts) {
                // Looks at the first segment alone, and the topmost part that has a staff there
                // wins. This must wait until the parts are built, as dragged voices may have
                // brought that staff.
                const CStaff* first = part.segments.empty() ? nullptr : part.segments.front().staff;
                if (scorePart.model == nullptr && first != nullptr)
                    scorePart.model = &first->GetPart();
            }
        }
        // What was inserted in the dialog takes its title and settings from the music that it was given first.
        for (const CScrStrucScorePart& scorePart : document.scoreParts) {
            // Runs after the loop above because score parts may have found their own models only
            // there.
            if (document.model == nullptr && scorePart.model != nullptr)
                document.model = scorePart.model->GetScore();
        }
    }
    return documents;
}

} // namespace vx
