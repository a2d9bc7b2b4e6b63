#pragma once

#include "Score/ScoreObject.h"

#include <memory>
#include <unordered_map>

namespace vx {

class CPart;

/// The objects read from a file or a copy, from their records to their places in the score:
///
///     LoadedObjects loaded;
///     ReadChunkList(loaded, stream);             // each object from its record
///     part = loaded.Take<CPart>(partId, score);  // the roots
///     loaded.Bind();                             // CScoreObject::ResolveLinks of all that was taken
///     loaded.Renumber(idCounter);                // the ids of the document
///     loaded.Finish();                           // CScoreObject::Recalculate, then AfterLoad
///
/// It owns every object until another one takes it. Only one can: the first whose id is the owner's id in the object's
/// own record. What nobody has taken when all are bound is deleted. So whatever a damaged file says, nothing has two
/// owners, and nothing is lost from memory.
class LoadedObjects
{
public:
    LoadedObjects() = default;
    LoadedObjects(const LoadedObjects&) = delete;
    LoadedObjects& operator=(const LoadedObjects&) = delete;
    ~LoadedObjects();

    /// Takes a new object. An earlier one with the same id is deleted.
    void Add(std::unique_ptr<CScoreObject> object);

    // For objects that go back into a score after an undo, before Bind: what still stands there.
    void LookAt(CPart& part);                             ///< Find also finds all that the part has
    void KeepStanding(std::shared_ptr<CScoreObject> own); ///< in place of a record with its id

    // For CScoreObject::ResolveLinks, by the ids of the file. Null when there is no such object, or it has another
    // class.

    /// To look at. When nobody takes the object it is still deleted: both must then forget each other.
    template <class T>
    T* Find(int32_t id) const
    {
        const Entry* entry = FindEntry(id);
        return dynamic_cast<T*>(entry == nullptr ? FindStanding(id) : entry->object);
    }
    /// To own. Null also when the object belongs to somebody else.
    template <class T>
    std::unique_ptr<T> Take(int32_t id, const CScoreObject& owner)
    {
        const Entry* entry = FindEntry(id);
        T* object = entry == nullptr ? nullptr : dynamic_cast<T*>(entry->object);
        if (object == nullptr || !entry->owned || object->GetLink(CScoreObject::OwnerLink) != owner.GetId())
            return nullptr;
        FindEntry(id)->owned.release();
        unbound.push_back(object);
        return std::unique_ptr<T>(object);
    }
    /// To own together with others.
    template <class T>
    std::shared_ptr<T> Share(int32_t id)
    {
        Entry* entry = FindEntry(id);
        T* object = entry == nullptr ? nullptr : dynamic_cast<T*>(entry->object);
        if (object == nullptr)
            return nullptr;
        if (entry->owned != nullptr) {
            entry->shared = std::move(entry->owned);
            unbound.push_back(object);
        }
        return std::shared_ptr<T>(entry->shared, object);
    }

    // All objects, in the order of the file
    ScoreObjectList GetObjects() const;
    void Sort(); ///< changes the order: containers first, see GetTagOrder
    void Bind();
    void Renumber(int32_t& idCounter); ///< the ids follow the counter, in the order of the objects
    void Finish();

private:
    struct Entry
    {
        CScoreObject* object;
        std::unique_ptr<CScoreObject> owned; ///< until somebody takes it
        std::shared_ptr<CScoreObject> shared;
    };

    void AddEntry(Entry entry);
    Entry* FindEntry(int32_t id);
    const Entry* FindEntry(int32_t id) const { return const_cast<LoadedObjects*>(this)->FindEntry(id); }
    CScoreObject* FindStanding(int32_t id) const;

    std::vector<Entry> entries;
    std::unordered_map<int32_t, size_t> places; ///< of the entries, by id
    ScoreObjectList standing;
    ScoreObjectList unbound; ///< taken, but their own links are not followed yet
};

/// A new object of the kind; null for tags that no stored object has.
std::unique_ptr<CScoreObject> MakeScoreObject(RecordTag tag, int32_t id);

/// Where objects with this tag come when copies are sorted.
int32_t GetTagOrder(RecordTag tag);

/// Reads all records up to the end of the stream. False when the file is damaged. Records of kinds that the program
/// does not know are passed over and counted in the stream's context.
bool ReadChunkList(LoadedObjects& loaded, CEnfInStream& stream);

} // namespace vx
