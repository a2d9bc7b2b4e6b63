#pragma once

#include "Framework/Core/String.h"
#include "Resources/ResourceTables.h"

#include <initializer_list>
#include <vector>

namespace vx {

class IPropertiesOwner;

/// Writes pages of the preferences, a row of controls with each call.
class PageWriter
{
public:
    /// What stands beside or in a control: a text of the table, or one that is translated here.
    struct Caption
    {
        Caption(int id);
        Caption(const QString& translated) : text(translated) {}
        CString text;
    };
    using Captions = std::initializer_list<Caption>;

    explicit PageWriter(IPropertiesOwner& owner) : owner(owner) {}

    void Page(TextId title);
    void Group(const Caption& title);
    void Headings(Captions headings);

    void Check(uint32_t id, const Caption& caption);
    void Choice(uint32_t id, const Caption& caption, Captions entries);
    void Number(uint32_t id, const Caption& caption, double minimum, double maximum);
    void Percent(uint32_t id, const Caption& caption, int minimum, int maximum); ///< With a slider.
    void Colour(uint32_t id, const Caption& caption);
    void AnotherColour(uint32_t id); ///< In the same row.
    void FontName(uint32_t id, const Caption& caption);
    void Button(uint32_t id, TextId caption);

    /// For what the rows above cannot say: its next controls are for this setting, in a new row or in the last one.
    IPropertiesOwner& Row(uint32_t id);
    IPropertiesOwner& Cell(uint32_t id);

private:
    IPropertiesOwner& Labelled(uint32_t id, const Caption& caption);

    IPropertiesOwner& owner;
    std::vector<CString> fontNames;
};

} // namespace vx
