/*
 * Creates objects from class records and tests descent by following the base pointers up to
 * CObject's record, whose base is null.
 */
#include "Framework/Core/Object.h"

#include "Framework/Core/Exception.h"
#include "Framework/Platform/Log.h"

namespace vx {

const RuntimeClassRecord* CObject::ClassRecord()
{
    static constexpr RuntimeClassRecord Record{"CObject", nullptr, nullptr};
    return &Record;
}

CObject* RuntimeClassRecord::Create() const
{
    if (create == nullptr) {
        VX_LOG(Warning) << "the class " << name << " cannot be created from its record";
        return nullptr;
    }
    try {
        return create();
    }
    catch (CException* exception) {
        // The exception stops here, so it has to be freed here.
        exception->Discard();
        return nullptr;
    }
}

bool RuntimeClassRecord::DerivesFrom(const RuntimeClassRecord* other) const
{
    const RuntimeClassRecord* record = this;
    // For a null argument the walk also ends at null, which gives false.
    while (record != nullptr && record != other)
        record = record->base;
    return record != nullptr;
}

} // namespace vx
