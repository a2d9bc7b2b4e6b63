#include "Score/Files/LoadedObjects.h"

#include "Score/Part.h"

#include <algorithm>
#include <unordered_set>

namespace vx {

LoadedObjects::~LoadedObjects() = default;

void LoadedObjects::Add(std::unique_ptr<CScoreObject> object)
{
    CScoreObject* added = object.get();
    AddEntry({added, std::move(object), nullptr});
}

void LoadedObjects::KeepStanding(std::shared_ptr<CScoreObject> own)
{
    CScoreObject* object = own.get();
    AddEntry({object, nullptr, std::move(own)});
}

void LoadedObjects::AddEntry(Entry entry)
{
    const auto [place, isNew] = places.insert({entry.object->GetId(), entries.size()});
    if (!isNew) {
        entries[place->second] = {};
        place->second = entries.size();
    }
    entries.push_back(std::move(entry));
}

LoadedObjects::Entry* LoadedObjects::FindEntry(int32_t id)
{
    const auto place = id == 0 ? places.end() : places.find(id);
    return place == places.end() ? nullptr : &entries[place->second];
}

void LoadedObjects::LookAt(CPart& part) { part.CollectInto(standing); }

CScoreObject* LoadedObjects::FindStanding(int32_t id) const
{
    const auto found = std::find_if(standing.begin(), standing.end(),
                                    [&](const CScoreObject* object) { return object->GetId() == id; });
    return id == 0 || found == standing.end() ? nullptr : *found;
}

ScoreObjectList LoadedObjects::GetObjects() const
{
    ScoreObjectList objects;
    for (const Entry& entry : entries) {
        if (entry.object != nullptr)
            objects.push_back(entry.object);
    }
    return objects;
}

void LoadedObjects::Sort()
{
    const auto order = [](const Entry& entry) { return entry.object == nullptr ? 0 : GetTagOrder(entry.object->tag); };
    std::stable_sort(entries.begin(), entries.end(),
                     [&](const Entry& a, const Entry& b) { return order(a) < order(b); });
    places.clear();
    for (size_t i = 0; i < entries.size(); ++i) {
        if (entries[i].object != nullptr)
            places[entries[i].object->GetId()] = i;
    }
}

void LoadedObjects::Bind()
{
    // Only what has an owner takes more, so what is deleted here has nothing that somebody else looks at.
    for (size_t i = 0; i < unbound.size(); ++i) {
        unbound[i]->ResolveLinks(*this);
        unbound[i]->links = {};
    }
    for (Entry& entry : entries) {
        if (entry.owned != nullptr)
            entry = {};
    }
}

void LoadedObjects::Renumber(int32_t& idCounter)
{
    places.clear();
    for (const Entry& entry : entries) {
        if (entry.object != nullptr)
            entry.object->id = ++idCounter;
    }
}

void LoadedObjects::Finish()
{
    const ScoreObjectList objects = GetObjects();
    for (CScoreObject* object : objects)
        object->Recalculate();

    // An object that goes takes others with it.
    std::unordered_set<const CScoreObject*> gone;
    ScoreObjectList removed;
    for (CScoreObject* object : objects) {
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
