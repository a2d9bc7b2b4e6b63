#pragma once

#include "Framework/IO/EnfOutStream.h"
#include "Score/Files/LoadedObjects.h"
#include "Score/Operations/ScoreAtomOperation.h"
#include "Score/Score.h"

#include <memory>
#include <utility>

namespace vx {

/// Reads what a deletion has kept.
void ReadKeptRecords(LoadedObjects& loaded, const CEnfOutStream& kept, CScoreDocument& document);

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

template <class Place>
class InsertOperation : public CScoreAtomOperation
{
public:
    explicit InsertOperation(Place place, std::shared_ptr<const CEnfOutStream> kept = nullptr)
        : place(std::move(place)), kept(std::move(kept))
    {}

    bool Execute() override
    {
        if (kept == nullptr)
            return place.Create(*score);
        LoadedObjects loaded(LoadedObjects::FromUndo);
        ReadKeptRecords(loaded, *kept, score->GetDocument());
        return place.Restore(*score, loaded);
    }

    std::unique_ptr<CAtomOperation> CreateInverse() const override
    {
        return std::make_unique<DeleteOperation<Place>>(place);
    }

private:
    const Place place;
    const std::shared_ptr<const CEnfOutStream> kept;
};

template <class Place>
class DeleteOperation : public CScoreAtomOperation
{
public:
    explicit DeleteOperation(Place place) : place(std::move(place)) {}
    explicit DeleteOperation(const typename Place::Object& object) : place(Place::Of(object)) {}

    bool Execute() override
    {
        kept = std::make_shared<CEnfOutStream>();
        return place.Remove(*score, *kept);
    }

    std::unique_ptr<CAtomOperation> CreateInverse() const override
    {
        return std::make_unique<InsertOperation<Place>>(place, kept);
    }

    size_t GetKeptSize() const override { return kept == nullptr ? 0 : kept->GetBytes().capacity(); }

private:
    const Place place;
    std::shared_ptr<CEnfOutStream> kept;
};

} // namespace vx
