#pragma once

#include "Score/Operations/ScoreAtomOperation.h"

#include <memory>
#include <typeinfo>
#include <utility>

namespace vx {

/// Which value of which class a ValueOperation changes. A concrete setting adds
///
///     Value Get(const Object&) const;
///     void Set(Object&, const Value&) const;    // with all that follows from the change
template <class ObjectType, class ValueType, class WhichType = int>
struct ScoreSetting
{
    using Object = ObjectType;
    using Value = ValueType;
    using Which = WhichType;
    /// Whether changes that follow each other within a step are one change, as when something is dragged.
    static constexpr bool Merges = false;

    Which which = {}; ///< Selects one of several values of the object: a Param, a voice.
};

/// Changes one value of an object of the score. The setting says which, and how.
template <class Setting>
class ValueOperation : public CScoreAtomOperation
{
public:
    using Object = typename Setting::Object;
    using Value = typename Setting::Value;

    ValueOperation(const Object& object, Value value) : ValueOperation(object, {}, std::move(value)) {}
    ValueOperation(const Object& object, typename Setting::Which which, Value value)
        : path(ScoreIdPath::To(object)), newValue(std::move(value))
    {
        setting.which = which;
        oldValue = setting.Get(object);
    }

    bool Execute() override
    {
        Object* object = path.Find<Object>(*score);
        if (object == nullptr)
            return false;
        setting.Set(*object, newValue);
        path.TellChanged(*score);
        return true;
    }

    std::unique_ptr<CAtomOperation> CreateInverse() const override
    {
        auto inverse = std::unique_ptr<ValueOperation>(new ValueOperation(*this));
        std::swap(inverse->oldValue, inverse->newValue);
        return inverse;
    }

    std::optional<size_t> GetMergeKey() const override
    {
        if constexpr (Setting::Merges) {
            static const size_t kind = typeid(Setting).hash_code(); // which reads through a long name
            return path.Hash(kind + static_cast<size_t>(setting.which));
        }
        else {
            return std::nullopt;
        }
    }

    bool Merge(const CAtomOperation& later) override
    {
        if constexpr (Setting::Merges) {
            const auto* next = dynamic_cast<const ValueOperation*>(&later);
            if (next != nullptr && next->path == path && next->setting.which == setting.which &&
                next->oldValue == newValue) {
                newValue = next->newValue;
                return true;
            }
        }
        return false;
    }

private:
    ValueOperation(const ValueOperation& other)
        : CScoreAtomOperation(), path(other.path), setting(other.setting), oldValue(other.oldValue),
          newValue(other.newValue)
    {}

    const ScoreIdPath path;
    Setting setting;
    Value oldValue;
    Value newValue;
};

} // namespace vx
