#pragma once

#include "Score/ScoreObject.h"

#include <memory>
#include <unordered_map>

namespace vx {

/// The objects read from a file or a copy, on the way from their records into the score:
///
///     LoadedObjects loaded;
///     ReadChunkList(loaded, stream);             // each object from its record
///     part = loaded.Take<CPart>(partId, score);  // the roots
///     loaded.Bind();                             // CScoreObject::ResolveLinks of all that was taken
///     loaded.Renumber(idCounter);                // the ids of the document
///     loaded.Finish();                           // CScoreObject::Recalculate, then AfterLoad
///
/// It owns every object until another one takes it. Only the owner that the object's own record names can, and only
/// once. What nobody has taken when all are bound is deleted, and no link leaves its part. So whatever a damaged file
/// says, nothing has two owners, nothing leaks, and each part can be deleted by itself.
class LoadedObjects
{
public:
    enum Origin
    {
        FromFile, ///< Or from a copy. What makes no sense is dropped.
        FromUndo  ///< Everything comes back as it was, also in the middle of an edit: an empty event, half a tie.
    };

    explicit LoadedObjects(Origin origin = FromFile) : origin(origin) {}
    LoadedObjects(const LoadedObjects&) = delete;
    LoadedObjects& operator=(const LoadedObjects&) = delete;
    ~LoadedObjects();

    /// Forgets everything, but keeps the room of its lists for the next records.
    void Clear();

    bool IsFromUndo() const { return origin == FromUndo; }

    /// Takes a new object. An earlier one with the same id is deleted.
    void Add(std::unique_ptr<CScoreObject> object);

    // After an undo, objects are bound to others that still stand in the score. Name those before Bind.

    /// Lets Find return this object too.
    void LookAt(CScoreObject& object) { standing[object.GetId()] = &object; }
    /// Lets Share return this object in place of a record with its id.
    void KeepStanding(std::shared_ptr<CScoreObject> own);

    // For CScoreObject::ResolveLinks, by the ids of the file. Each returns null when there is no such object, or when
    // it has another class.

    /// Returns an object that has an owner in the same part. Spanners and arpeggios are bound last, and find them all.
    template <class T>
    T* Find(int32_t id) const
    {
        return dynamic_cast<T*>(FindInPart(id));
    }
    /// Hands an object to its owner. Also returns null when it belongs to somebody else.
    template <class T>
    std::unique_ptr<T> Take(int32_t id, const CScoreObject& owner)
    {
        Entry* entry = FindEntry(id);
        T* object = entry == nullptr ? nullptr : dynamic_cast<T*>(entry->object);
        if (object == nullptr || !entry->owned || object->GetLink(CScoreObject::OwnerLink) != owner.GetId())
            return nullptr;
        entry->owned.release();
        Adopt(*entry);
        return std::unique_ptr<T>(object);
    }
    /// Hands out an object that several own together. Also returns null when another part has it.
    template <class T>
    std::shared_ptr<T> Share(int32_t id)
    {
        Entry* entry = FindEntry(id);
        T* object = entry == nullptr ? nullptr : dynamic_cast<T*>(entry->object);
        if (object == nullptr)
            return nullptr;
        if (entry->owned != nullptr) {
            entry->shared = std::move(entry->owned);
            Adopt(*entry);
        }
        return entry->part == boundPart ? std::shared_ptr<T>(entry->shared, object) : nullptr;
    }

    // Damage that leaves no usable score. Bind stops at it, and what it has bound so far can only be deleted.

    bool IsDamaged() const { return damaged; }
    void SetDamaged() { damaged = true; }
    /// Counts it as damage when the file has no record with this id and tag, as when it was cut short.
    void Require(int32_t id, RecordTag tag);
    /// Call it before making room for measures. Returns false, and counts it as damage, when a file asks for more of
    /// them than it has records.
    bool AffordMeasures(size_t count);

    /// Returns the new objects in the order of the file.
    ScoreObjectList GetObjects() const;
    /// Changes that order: containers come first, see GetTagOrder.
    void Sort();
    void Bind();
    /// Gives the objects the ids that follow the counter, in their order.
    void Renumber(int32_t& idCounter);
    void Finish();

private:
    struct Entry
    {
        CScoreObject* object;
        std::unique_ptr<CScoreObject> owned; ///< Holds the object until somebody takes it.
        std::shared_ptr<CScoreObject> shared;
        const CScoreObject* part = nullptr; ///< Stays null among records that are less than a part.
        bool isStanding = false;
    };
    struct Unbound
    {
        CScoreObject* object;
        const CScoreObject* part;
    };

    void AddEntry(Entry entry);
    Entry* FindEntry(int32_t id);
    const Entry* FindEntry(int32_t id) const { return const_cast<LoadedObjects*>(this)->FindEntry(id); }
    CScoreObject* FindInPart(int32_t id) const;
    void Adopt(Entry& entry);
    void BindAll(std::vector<Unbound>& objects);
    void DropWorthless(const ScoreObjectList& objects);

    const Origin origin;
    std::vector<Entry> entries;
    std::unordered_map<int32_t, size_t> indices; ///< Of the entries, by id.
    std::unordered_map<int32_t, CScoreObject*> standing;
    // These have an owner, but their own links have not been followed yet.
    std::vector<Unbound> unboundOwners;
    std::vector<Unbound> unboundOnlookers;
    const CScoreObject* boundPart = nullptr; ///< The part of the object whose links are being followed.
    size_t affordedMeasures = 0;
    bool damaged = false;
};

/// Returns a new object, or null for a tag that no stored object has.
std::unique_ptr<CScoreObject> MakeScoreObject(RecordTag tag, int32_t id);

/// Returns the rank of objects with this tag when a copy is sorted.
int32_t GetTagOrder(RecordTag tag);

/// Reads all records up to the end of the stream, or only those that begin before a place in it, and returns false when
/// it is damaged. Records of kinds that the program does not know are passed over and counted in the stream's context.
bool ReadChunkList(LoadedObjects& loaded, CEnfInStream& stream, size_t end = SIZE_MAX);

} // namespace vx
