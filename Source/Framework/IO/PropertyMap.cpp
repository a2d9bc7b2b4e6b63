/*
 * Owns settings by id and applies changes to them under an exclusive lock, while Get takes a
 * shared one. Single changes may go on to the profile, bulk operations walk the items in order of
 * their ids, and the list functions put them into a document and back.
 */
#include "Framework/IO/PropertyMap.h"

#include "Framework/IO/EnfInStream.h"
#include "Framework/IO/EnfOutStream.h"
#include "Framework/IO/MacPreferences.h"
#include "Framework/Platform/Log.h"

namespace vx {

using ChangeLock = std::lock_guard<std::shared_mutex>;

CPropertyItem& PropertyMap::Add(std::unique_ptr<CPropertyItem> item)
{
    const ChangeLock lock(mutex);
    const uint32_t id = item->id;
    // emplace does not replace an existing entry, so earlier pointers to that setting stay valid.
    const auto [place, isNew] = items.emplace(id, std::move(item));
    if (!isNew)
        VX_LOG(Warning) << "Two settings have the number " << id;
    return *place->second;
}

void PropertyMap::TellOfMissing(uint32_t id) { VX_LOG(Warning) << "This map has no such setting: " << id; }

CPropertyItem* PropertyMap::Find(uint32_t id) const
{
    // Takes no lock itself: Get and ReadList call it with the mutex already held, and a
    // shared_mutex must not be locked twice by one thread.
    const auto found = items.find(id);
    return found == items.end() ? nullptr : found->second.get();
}

void PropertyMap::Set(uint32_t id, PropertyType type, PropertyValue value)
{
    CPropertyItem* item = Find(id);
    if (item == nullptr || item->type != type)
        return TellOfMissing(id);
    {
        // Held only for the assignment, so readers do not wait for the profile.
        const ChangeLock lock(mutex);
        item->value = std::move(value);
    }
    if (persists)
        item->SaveToProfile();
}

void PropertyMap::SaveAll() const
{
    if (!persists)
        return;
    const ProfileBatch batch;
    for (const auto& [id, item] : items)
        item->SaveToProfile();
}

void PropertyMap::LoadAll(bool intoWorkingCopy)
{
    const ProfileBatch batch;
    const ChangeLock lock(mutex);
    for (const auto& [id, item] : items)
        item->LoadFromProfile(intoWorkingCopy);
}

void PropertyMap::ResetAll()
{
    const ChangeLock lock(mutex);
    for (const auto& [id, item] : items)
        item->ResetWorkingCopy();
}

void PropertyMap::ExchangeAll(bool commit)
{
    const ChangeLock lock(mutex);
    for (const auto& [id, item] : items)
        item->Exchange(commit);
}

void PropertyMap::WriteList(CEnfOutStream& stream) const
{
    const auto isEmpty = [](const PropertyValue& value) {
        const auto* text = std::get_if<CString>(&value);
        return text != nullptr && text->IsEmpty();
    };
    for (const auto& [id, item] : items) {
        if (isEmpty(item->value) && isEmpty(item->defaultValue)) // Its readers have that already.
            continue;
        stream.Write<uint32_t>(id);
        item->Write(stream);
    }
    // The id 0 ends the list, so no setting may use it.
    stream.Write<uint32_t>(0);
}

void PropertyMap::ReadList(CEnfInStream& stream)
{
    const ChangeLock lock(mutex);
    while (const uint32_t id = stream.Read<uint32_t>()) {
        // Read even for an unknown id, since only that moves the stream on to the next one.
        const std::optional<PropertyValue> stored = CPropertyItem::Read(stream);
        if (CPropertyItem* item = Find(id); item != nullptr && stored)
            item->Take(*stored);
    }
}

} // namespace vx
