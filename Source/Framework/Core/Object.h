#pragma once

#include <type_traits>

namespace vx {

class CArchive;
class CObject;

/// The static description of a class: lets code ask for an object's class and make an object from the class alone.
/// There is one record per class; records live for the whole run and may be read on any thread.
struct RuntimeClassRecord
{
    const char* name;
    const RuntimeClassRecord* base; ///< null only for CObject
    CObject* (*create)();           ///< null when the class is not creatable

    /// A new object of the class, owned by the caller. Null when the class is not creatable or its constructor
    /// threw a CException.
    CObject* Create() const;

    /// Whether the other record is this one or one of its bases; false for null.
    bool DerivesFrom(const RuntimeClassRecord* other) const;
};

/// Root of the framework's classes. A class that others ask for begins with its record:
///
///     class CView : public CWnd
///     {
///         VX_CLASS(CView, CWnd)              // or VX_CREATABLE_CLASS: RuntimeClassRecord::Create can make one
///     public:
///         ...
///
/// The record is then CView::ClassRecord(). A class without a record of its own counts as its base.
class CObject
{
public:
    virtual ~CObject() = default;

    static const RuntimeClassRecord* ClassRecord();
    virtual const RuntimeClassRecord* GetClassRecord() const { return ClassRecord(); }
    bool IsOfClass(const RuntimeClassRecord* record) const { return GetClassRecord()->DerivesFrom(record); }

    virtual bool IsView() const { return false; }

    /// Writes the object to the archive or reads it from there, as the archive's direction says.
    virtual void Serialize(CArchive&) {}

protected:
    CObject() = default;
    CObject(const CObject&) = default;
    CObject& operator=(const CObject&) = default;
};

/// The object as a T; null when it is null or not a T.
template <class T, class Object>
auto DynamicDowncast(Object* object)
{
    using Target = std::conditional_t<std::is_const_v<Object>, const T, T>;
    static_assert(std::is_same_v<typename T::ClassWithRecord, T>, "the class has no record of its own");
    return object != nullptr && object->IsOfClass(T::ClassRecord()) ? static_cast<Target*>(object) : nullptr;
}

} // namespace vx

#define VX_CLASS(Class, Base) VX_CLASS_RECORD(Class, Base, nullptr)
#define VX_CREATABLE_CLASS(Class, Base) VX_CLASS_RECORD(Class, Base, []() -> ::vx::CObject* { return new Class; })

#define VX_CLASS_RECORD(Class, Base, create)                                                                           \
public:                                                                                                                \
    using ClassWithRecord = Class;                                                                                     \
    static const ::vx::RuntimeClassRecord* ClassRecord()                                                               \
    {                                                                                                                  \
        static const ::vx::RuntimeClassRecord record{#Class, Base::ClassRecord(), create};                             \
        return &record;                                                                                                \
    }                                                                                                                  \
    const ::vx::RuntimeClassRecord* GetClassRecord() const override { return ClassRecord(); }
