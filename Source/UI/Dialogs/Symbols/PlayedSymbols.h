#pragma once

#include "Resources/ResourceTables.h"
#include "Score/Files/RecordTags.h"

#include <optional>

namespace vx {

/// How a symbol is played: by one number, which is the end, or by a range.
struct PlayedValues
{
    int32_t start = 0;
    int32_t end = 0;
    bool none = false; ///< See PlayedSymbol::None.
};

/// A kind of symbol that is played by a number or a range: what its dialog says and offers, and where the values
/// are kept that new ones begin with.
struct PlayedSymbol
{
    enum Shape
    {
        Single,
        Rising, ///< The end is not below the start.
        Falling
    };
    /// What the number can be replaced with.
    enum None
    {
        NotOffered,
        NoEffect,
        TempoOfScore
    };
    enum Option
    {
        InPercent = 1,
        HasName = 2,       ///< The user may give it a text of his own.
        InPreferences = 4, ///< Its settings are in the page map.
        AnyTempo = 8       ///< Numbers may lie outside the range, which is only that of the slider.
    };
    struct Texts
    {
        TextId title;
        TextId applyToAll;
        TextId start;
        TextId end;
    };
    struct Value
    {
        uint32_t setting = 0; ///< 0 when there is none.
        int32_t factory = 0;
    };

    RecordTag tag;
    int32_t kind;
    Texts texts;
    Shape shape;
    int32_t minimum;
    int32_t maximum;
    Value start;
    Value end;
    int options;
    None none = NotOffered;
    int32_t scoreTempo = 0;

    /// Returns nothing for a symbol that has no such values. The tempo is the score's, in quarter notes a minute.
    static std::optional<PlayedSymbol> Find(RecordTag tag, int32_t kind, int32_t scoreTempo);

    bool Has(Option option) const { return (options & option) != 0; }

    // A symbol's end and "none" as one number, the way its setting and a tempo word keep them
    PlayedValues Unpack(int32_t storedStart, int32_t storedEnd) const;
    int32_t PackEnd(const PlayedValues& values) const;

    PlayedValues GetFactoryValues() const { return Unpack(start.factory, end.factory); }
    PlayedValues GetDefaults() const;
    void SetDefaults(const PlayedValues& values) const;
};

} // namespace vx
