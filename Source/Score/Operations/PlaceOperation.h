#pragma once

#include "Framework/IO/EnfInStream.h"
#include "Framework/IO/EnfOutStream.h"
#include "Score/Files/LoadedObjects.h"
#include "Score/Operations/ScoreAtomOperation.h"
#include "Score/Score.h"

#include <memory>
#include <utility>
#include <vector>

namespace vx {

// Objects come into the score and leave it by operations on their place: where something stands, and under which id.
// Each class of objects has a Place with
//
//     using Object                                          what stands there
//     static Place Of(const Object&)
//     bool Create(CScore&) const                            puts a new, empty one there
//     bool Restore(CScore&, LoadedObjects&) const           puts the one there that the records hold
//     bool Remove(CScore&, CEnfOutStream& kept) const       writes its records and deletes it
//
// The last three return false when the place is not there. A deletion keeps the records of all that goes, so one undo
// brings it back whole and under the same ids. Links to objects that stay must be cut first: see CutLinksWithUndo.

template <class Place>
class DeleteOperation;

/// Puts something new there.
template <class Place>
class InsertOperation : public CScoreAtomOperation
{
public:
    explicit InsertOperation(Place place) : place(std::move(place)) {}

    bool Execute() override { return place.Create(*score); }

    std::unique_ptr<CAtomOperation> CreateInverse() const override
    {
        return std::make_unique<DeleteOperation<Place>>(place);
    }

private:
    const Place place;
};

/// Objects that were deleted one after the other, and their records.
template <class Place>
struct DeletedObjects
{
    struct Object
    {
        Place place;
        size_t recordsEnd = 0; ///< Its records begin where those of the one before it end.
    };
    std::vector<Object> objects;
    CEnfOutStream records;
};

/// Reads the records of single objects out of what a deletion has kept.
class KeptRecordsReader
{
public:
    KeptRecordsReader(const CEnfOutStream& kept, CScoreDocument& document);
    void Read(LoadedObjects& loaded, size_t begin, size_t end);

private:
    CEnfInStream stream;
};

/// Brings back what a deletion has taken away.
template <class Place>
class RestoreOperation : public CScoreAtomOperation
{
public:
    explicit RestoreOperation(std::shared_ptr<const DeletedObjects<Place>> deleted) : deleted(std::move(deleted)) {}

    bool Execute() override
    {
        bool complete = true;
        KeptRecordsReader reader(deleted->records, score->GetDocument());
        LoadedObjects loaded(LoadedObjects::FromUndo);
        for (size_t i = deleted->objects.size(); i-- > 0;) {
            const auto& [place, recordsEnd] = deleted->objects[i];
            loaded.Clear();
            reader.Read(loaded, i == 0 ? 0 : deleted->objects[i - 1].recordsEnd, recordsEnd);
            complete &= place.Restore(*score, loaded);
        }
        score->GetUpdates().CatchUp();
        return complete;
    }

    std::unique_ptr<CAtomOperation> CreateInverse() const override
    {
        return std::make_unique<DeleteOperation<Place>>(*deleted);
    }

private:
    const std::shared_ptr<const DeletedObjects<Place>> deleted;
};

template <class Place>
class DeleteOperation : public CScoreAtomOperation
{
public:
    explicit DeleteOperation(Place place) { deleted->objects.push_back({std::move(place)}); }
    explicit DeleteOperation(const typename Place::Object& object) : DeleteOperation(Place::Of(object)) {}
    explicit DeleteOperation(const DeletedObjects<Place>& again)
        : deleted(std::make_shared<DeletedObjects<Place>>(again))
    {}

    bool Execute() override
    {
        bool complete = true;
        deleted->records = CEnfOutStream();
        for (auto& [place, recordsEnd] : deleted->objects) {
            complete &= place.Remove(*score, deleted->records);
            recordsEnd = deleted->records.GetBytes().size();
        }
        return complete;
    }

    std::unique_ptr<CAtomOperation> CreateInverse() const override
    {
        return std::make_unique<RestoreOperation<Place>>(deleted);
    }

    /// When much is deleted, its records lie together. Thousands of small pieces would part the memory that the objects
    /// leave behind, and those that an undo makes would be scattered over it.
    bool Continue(const CAtomOperation& next) override
    {
        constexpr size_t EnoughBytes = 0x10000;
        const auto* later = dynamic_cast<const DeleteOperation*>(&next);
        if (later == nullptr || deleted->records.GetBytes().size() >= EnoughBytes)
            return false;
        const size_t begin = deleted->records.GetBytes().size();
        for (const auto& [place, recordsEnd] : later->deleted->objects)
            deleted->objects.push_back({place, begin + recordsEnd});
        deleted->records.Append(later->deleted->records);
        return true;
    }

    size_t GetKeptSize() const override
    {
        return sizeof *deleted + deleted->objects.capacity() * sizeof(deleted->objects.front()) +
               deleted->records.GetBytes().capacity();
    }

private:
    const std::shared_ptr<DeletedObjects<Place>> deleted = std::make_shared<DeletedObjects<Place>>();
};

} // namespace vx
