/*
 * Turns short calls into controls of an IPropertiesOwner, which it refers to but does not own. A
 * row starts with Row or Headings, while Cell goes on in the last one and so must follow the row
 * it extends. The setting is named first, and the controls added after it are for that setting.
 */
#include "UI/Dialogs/Program/PageWriter.h"

#include "Framework/Core/StringTable.h"
#include "Framework/GDI/FontFamilies.h"
#include "Framework/IO/PropertiesOwner.h"

namespace vx {

namespace {

constexpr TextId ChangeColour = 52004;

} // namespace

PageWriter::Caption::Caption(int id) : text(StringTableText(uint32_t(id))) {}

void PageWriter::Page(TextId title) { owner.AddPage(title); }

void PageWriter::Group(const Caption& title) { owner.AddGroupWithTitle(title.text); }

void PageWriter::Headings(Captions headings)
{
    // Headings belong to no setting, so the row is opened directly instead of through Row.
    owner.NewRow();
    for (const Caption& heading : headings)
        owner.AddStaticWithText(heading.text);
}

IPropertiesOwner& PageWriter::Row(uint32_t id)
{
    owner.DescribeSetting(id);
    return owner;
}

IPropertiesOwner& PageWriter::Cell(uint32_t id)
{
    Row(id).ContinueRow();
    return owner;
}

IPropertiesOwner& PageWriter::Labelled(uint32_t id, const Caption& caption)
{
    Row(id).AddStaticWithText(caption.text);
    return owner;
}

void PageWriter::Check(uint32_t id, const Caption& caption) { Row(id).AddCheckBoxWithText(caption.text); }

void PageWriter::Choice(uint32_t id, const Caption& caption, Captions entries)
{
    std::vector<CString> texts;
    for (const Caption& entry : entries)
        texts.push_back(entry.text);
    Labelled(id, caption).AddComboBoxWithTexts(texts);
}

void PageWriter::Number(uint32_t id, const Caption& caption, double minimum, double maximum)
{
    Labelled(id, caption).AddEdit(minimum, maximum);
}

void PageWriter::Percent(uint32_t id, const Caption& caption, int minimum, int maximum)
{
    // The text is a printf format: 50 is shown as 50%.
    Labelled(id, caption).AddSlider(minimum, maximum, "%d%%");
}

void PageWriter::Colour(uint32_t id, const Caption& caption)
{
    Labelled(id, caption).AddColorPatch();
    owner.AddButton(ChangeColour);
}

void PageWriter::AnotherColour(uint32_t id)
{
    Cell(id).AddColorPatch();
    owner.AddButton(ChangeColour);
}

void PageWriter::FontName(uint32_t id, const Caption& caption)
{
    // The font families are read at the first call and kept for later calls to the same writer.
    if (fontNames.empty())
        FillFontFamilies(fontNames);
    Labelled(id, caption).AddComboBoxWithTexts(fontNames);
}

void PageWriter::Button(uint32_t id, TextId caption) { Row(id).AddButton(caption); }

} // namespace vx
