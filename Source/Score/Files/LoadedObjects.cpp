/*
 * Keeps the objects in a vector of entries in the order of the file and finds them by id through a
 * map of positions. An entry that is dropped is blanked but stays in the vector, so the positions
 * of the others remain right. Binding starts from the roots: an object that is taken joins one of
 * two waiting lists, and following its links there can take more. Lookups by id belong before
 * Renumber, which clears the map.
 */
#include "Score/Files/LoadedObjects.h"

#include "Score/ScoreMidiLink.h"

#include <algorithm>
#include <unordered_set>
#include <utility>

namespace vx {

LoadedObjects::~LoadedObjects() = default;

void LoadedObjects::Clear()
{
    entries.clear();
    std::exchange(indices, {}); // To clear a map takes as long as the most that it has ever held.
    std::exchange(standing, {});
    unboundOwners.clear();
    unboundOnlookers.clear();
    affordedMeasures = 0;
    damaged = false;
}

void LoadedObjects::Add(std::unique_ptr<CScoreObject> object)
{
    CScoreObject* added = object.get();
    AddEntry({added, std::move(object), nullptr});
}

void LoadedObjects::KeepStanding(std::shared_ptr<CScoreObject> own)
{
    CScoreObject* object = own.get();
    AddEntry({object, nullptr, std::move(own), nullptr, true});
}

void LoadedObjects::AddEntry(Entry entry)
{
    // The insert leaves an id that is already there as it is. Ids 5, 7, 5 give a blank entry, then
    // 7, then 5, and the map leads from 5 to position 2.
    const auto [found, isNew] = indices.insert({entry.object->GetId(), entries.size()});
    if (!isNew) {
        entries[found->second] = {};
        found->second = entries.size();
    }
    entries.push_back(std::move(entry));
}

LoadedObjects::Entry* LoadedObjects::FindEntry(int32_t id)
{
    // The id 0 stands for "no link", so it finds nothing even if a record has it.
    const auto found = id == 0 ? indices.end() : indices.find(id);
    return found == indices.end() ? nullptr : &entries[found->second];
}

CScoreObject* LoadedObjects::FindInPart(int32_t id) const
{
    // A record hides a standing object with the same id: while it waits for an owner, or when
    // another part has it, the result is null.
    if (const Entry* entry = FindEntry(id))
        return entry->owned == nullptr && entry->part == boundPart ? entry->object : nullptr;
    const auto found = standing.find(id);
    return found == standing.end() ? nullptr : found->second;
}

void LoadedObjects::Adopt(Entry& entry)
{
    const RecordTag tag = entry.object->tag;
    // A part is a scope of its own. What is taken while its links are followed inherits that scope
    // through boundPart.
    entry.part = tag == tags::Part ? entry.object : boundPart;
    const bool onlyLooks = tag == SpannerTag(tag) || tag == tags::Arpeggio;
    (onlyLooks ? unboundOnlookers : unboundOwners).push_back({entry.object, entry.part});
}

void LoadedObjects::Require(int32_t id, RecordTag tag)
{
    const Entry* entry = FindEntry(id);
    if (entry == nullptr || entry->object->tag != tag)
        damaged = true;
}

bool LoadedObjects::AffordMeasures(size_t count)
{
    // The sum runs over all calls: with 10 records, room for 6 measures and then for 5 makes 11,
    // which is damage.
    affordedMeasures += count;
    if (affordedMeasures > entries.size())
        damaged = true;
    return !damaged;
}

ScoreObjectList LoadedObjects::GetObjects() const
{
    ScoreObjectList objects;
    objects.reserve(entries.size());
    for (const Entry& entry : entries) {
        if (entry.object != nullptr && !entry.isStanding)
            objects.push_back(entry.object);
    }
    return objects;
}

void LoadedObjects::Sort()
{
    const auto order = [](const Entry& entry) { return entry.object == nullptr ? 0 : GetTagOrder(entry.object->tag); };
    std::stable_sort(entries.begin(), entries.end(),
                     [&](const Entry& a, const Entry& b) { return order(a) < order(b); });
    indices.clear();
    for (size_t i = 0; i < entries.size(); ++i) {
        if (entries[i].object != nullptr)
            indices[entries[i].object->GetId()] = i;
    }
}

void LoadedObjects::BindAll(std::vector<Unbound>& objects)
{
    for (size_t i = 0; i < objects.size() && !damaged; ++i) { // the list grows as they take others
        CScoreObject& object = *objects[i].object;
        boundPart = objects[i].part;
        object.ResolveLinks(*this);
        // The links are ids of the file, which lose their meaning with Renumber.
        object.links.clear();
    }
    objects.clear();
    boundPart = nullptr;
}

void LoadedObjects::Bind()
{
    const IScoreMidiLink::Silence silence;
    BindAll(unboundOwners);
    BindAll(unboundOnlookers);
    for (Entry& entry : entries) {
        // An object that is still owned here was taken by nobody. Blanking its entry deletes it.
        if (entry.owned != nullptr)
            entry = {};
    }
}

void LoadedObjects::Renumber(int32_t& idCounter)
{
    indices.clear();
    for (const Entry& entry : entries) {
        if (entry.object != nullptr)
            entry.object->id = ++idCounter;
    }
}

void LoadedObjects::Finish()
{
    const IScoreMidiLink::Silence silence;
    const ScoreObjectList objects = GetObjects();
    for (CScoreObject* object : objects)
        object->Recalculate();
    if (origin == FromFile)
        DropWorthless(objects);
}

void LoadedObjects::DropWorthless(const ScoreObjectList& objects)
{
    // An object that goes takes others with it.
    std::unordered_set<const CScoreObject*> gone;
    ScoreObjectList removed;
    for (CScoreObject* object : objects) {
        // What went with an earlier object gets no AfterLoad of its own.
        if (gone.count(object) != 0)
            continue;
        object->AfterLoad(removed);
        gone.insert(removed.begin(), removed.end());
        removed.clear();
    }
    for (Entry& entry : entries) {
        if (gone.count(entry.object) != 0)
            entry = {};
    }
}

} // namespace vx
