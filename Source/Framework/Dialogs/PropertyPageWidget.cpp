/*
 * Builds a scrolling page of controls from a declaration of groups and rows, and ties each control
 * that shows a value to the working copy of its setting. The constructor lays out the groups, and
 * MakeControl picks a maker by the kind of control. Such a maker adds a refresher, which carries
 * the working copy to the control; where the user can edit, it also connects a signal for the way
 * back. ShowSettings runs the refreshers, at the end of construction and after a button's dialog.
 * The lambdas hold references to the settings, not copies.
 */
#include "Framework/Dialogs/PropertyPageWidget.h"

#include "Framework/Controls/StaticColor.h"
#include "Framework/Controls/VXQtDecimalSpinBox.h"
#include "Framework/Controls/WheelOverFields.h"
#include "Framework/Dialogs/ColorDialog.h"
#include "Framework/Dialogs/FileDialogs.h"
#include "Framework/Dialogs/FontDialog.h"
#include "Framework/IO/PropertyItem.h"
#include "Framework/WinApi/MessageBox.h"
#include "Framework/Windows/Wnd.h"

#include <QAbstractItemView>
#include <QButtonGroup>
#include <QCheckBox>
#include <QComboBox>
#include <QGridLayout>
#include <QGroupBox>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>
#include <QRadioButton>
#include <QSignalBlocker>
#include <QSlider>
#include <QToolButton>

#include <limits>

namespace vx {

namespace {

// Keeps the id of a patch apart from that of the control which edits the same setting: for a
// setting with id 100, the patch gets 16484.
constexpr int ColorPatchId = 0x4000; // added to the id of the setting
constexpr QSize colorPatchSize(48, 20);
constexpr int LineHeight = 3;
// A list of 31 entries is the first to be narrowed; one of 30 still grows to its longest entry.
constexpr int LongList = 30;
constexpr int LettersOfLongList = 10, LettersOfFontList = 14;

// A setting that a control reads may have another type than the control expects: bools are ints here

int ReadInt(const CPropertyItem& item)
{
    const PropertyValue& value = item.workingCopy;
    // The variant is asked for each type in turn, so a value that is neither bool nor int32_t
    // reads as 0 instead of throwing.
    if (const auto* flag = std::get_if<bool>(&value))
        return *flag;
    const auto* number = std::get_if<int32_t>(&value);
    return number != nullptr ? *number : 0;
}

// Writes into the type that the working copy already holds, so a control never changes the type of
// a setting: 5 becomes true in a bool, and a text stays untouched.
void WriteInt(CPropertyItem& item, int number)
{
    if (auto* flag = std::get_if<bool>(&item.workingCopy))
        *flag = number != 0;
    else if (auto* integer = std::get_if<int32_t>(&item.workingCopy))
        *integer = number;
}

// Empty for a setting that is no text. The refresher of MakeComboBox relies on this to tell texts
// from indexes.
QString ReadText(const CPropertyItem& item)
{
    const auto* text = std::get_if<CString>(&item.workingCopy);
    return text != nullptr ? text->ToQString() : QString();
}

void WriteText(CPropertyItem& item, const QString& newText)
{
    if (auto* text = std::get_if<CString>(&item.workingCopy))
        *text = newText;
}

QString FirstText(const PropertyControl& control)
{
    return control.texts.empty() ? QString() : control.texts.front().ToQString();
}

} // namespace

PropertyPageWidget::PropertyPageWidget(const PropertyPage& page, std::function<void(uint32_t)> runCommand)
    : runCommand(std::move(runCommand))
{
    auto* content = new QWidget;
    auto* column = new QVBoxLayout(content);
    for (const PropertyGroup& group : page.groups) {
        QWidget* box = group.title.IsEmpty() ? new QWidget : new QGroupBox(group.title.ToQString());
        FillGroup(group, *new QGridLayout(box));
        column->addWidget(box);
    }
    // Takes the spare height, so that the groups stay together at the top.
    column->addStretch();
    setWidget(content);
    setWidgetResizable(true);
    setFrameShape(NoFrame);
    setFocusPolicy(Qt::NoFocus); // Tab goes from control to control, and nothing would show that the page has it.
    setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    // Without a horizontal scroll bar, anything wider than the page would be out of reach. The
    // extra width leaves room for the vertical one.
    setMinimumWidth(content->minimumSizeHint().width() + 2 * style()->pixelMetric(QStyle::PM_ScrollBarExtent));
    LetWheelPassFields(*content);
    // Must come after the groups are filled, since only then are the refreshers there.
    ShowSettings();
}

void PropertyPageWidget::FillGroup(const PropertyGroup& group, QGridLayout& grid)
{
    int columns = 0;
    for (size_t row = 0; row < group.rows.size(); ++row) {
        const auto& controls = group.rows[row];
        // A control alone in its row spans all columns, so a long check box text does not widen
        // the first column for the other rows.
        const bool isAlone = controls.size() == 1;
        for (size_t column = 0; column < controls.size(); ++column)
            grid.addWidget(MakeControl(controls[column]), row, column, 1, isAlone ? -1 : 1,
                           isAlone ? Qt::AlignLeft : Qt::Alignment());
        columns = std::max(columns, static_cast<int>(controls.size()));
    }
    // The column after the last one in use takes the spare width. With rows of 1 and 3 controls,
    // columns is 3, and column 3 is the empty one to the right of columns 0 to 2.
    grid.setColumnStretch(columns, 1);
}

void PropertyPageWidget::ShowSettings()
{
    for (const auto& refresh : refreshers)
        refresh();
}

// The new widget has no parent yet; it gets one when FillGroup adds it to the grid. All kinds but
// lines and static texts need an item.
QWidget* PropertyPageWidget::MakeControl(const PropertyControl& control)
{
    switch (control.kind) {
    case PropertyControl::Kind::Button:
        return MakeButton(control);
    case PropertyControl::Kind::CheckBox:
        return MakeCheckBox(control);
    case PropertyControl::Kind::RadioButton:
        return MakeRadioButton(control);
    case PropertyControl::Kind::Edit:
        return control.item->type == PropertyType::FilePath ? MakeFileEdit(control) : MakeEdit(control);
    case PropertyControl::Kind::ComboBox:
        return MakeComboBox(control);
    case PropertyControl::Kind::Slider:
        return MakeSlider(control);
    case PropertyControl::Kind::ColorPatch:
        return MakeColorPatch(control);
    case PropertyControl::Kind::Line: {
        auto* line = new QFrame;
        // For a line, value is its width in pixels.
        line->setFixedSize(control.value, LineHeight);
        // A plain QFrame draws no frame, so the line is its background, filled with the text
        // colour.
        line->setAutoFillBackground(true);
        line->setBackgroundRole(QPalette::WindowText);
        return line;
    }
    case PropertyControl::Kind::Static:
        break;
    }
    return new QLabel(FirstText(control));
}

QWidget* PropertyPageWidget::MakeButton(const PropertyControl& control)
{
    auto* button = new QPushButton(FirstText(control));
    AssignControlId(button, control.item->id);
    connect(button, &QPushButton::clicked, this, [this, &item = *control.item] {
        // A command has its number in value, not in the working copy, and changes no setting here,
        // so the page is not refreshed.
        if (item.type == PropertyType::Command)
            return runCommand(std::get<uint32_t>(item.value));
        if (auto* font = std::get_if<FontDescription>(&item.workingCopy))
            CFontDialog(*font).RunModal();
        else if (auto* color = std::get_if<uint32_t>(&item.workingCopy))
            if (CColorDialog dialog(*color); dialog.RunModal() == answer::Ok)
                *color = dialog.GetColour();
        // Other controls may show the same setting, such as the patch beside a colour button, so
        // the whole page is read again.
        ShowSettings();
    });
    return button;
}

QWidget* PropertyPageWidget::MakeCheckBox(const PropertyControl& control)
{
    auto* box = new QCheckBox(FirstText(control));
    CPropertyItem& item = *control.item;
    AssignControlId(box, item.id);
    connect(box, &QCheckBox::toggled, [&item](bool checked) { WriteInt(item, checked); });
    refreshers.push_back([box, &item] { box->setChecked(ReadInt(item) != 0); });
    return box;
}

QWidget* PropertyPageWidget::MakeRadioButton(const PropertyControl& control)
{
    auto* button = new QRadioButton(FirstText(control));
    CPropertyItem& item = *control.item;
    // Each button has an id of its own: for a setting with id 200, the button for value 2 gets
    // 202. The ids after that of the setting must therefore be free.
    AssignControlId(button, item.id + control.value);

    // The buttons of one setting belong together, and not to those of another in the same frame
    const QString groupName = QString::number(item.id);
    // The first button of a setting creates the group as a child of the page, where the later ones
    // find it by name.
    auto* group = findChild<QButtonGroup*>(groupName);
    if (group == nullptr) {
        group = new QButtonGroup(this);
        group->setObjectName(groupName);
    }
    group->addButton(button);

    const int value = control.value;
    // Unlike toggled, clicked is not emitted by setChecked or for the button that goes off, so a
    // refresh writes nothing.
    connect(button, &QRadioButton::clicked, [&item, value] { WriteInt(item, value); });
    // Only the button with the matching value acts; the exclusive group switches the others off.
    // If no button matches, the choice stays as it was.
    refreshers.push_back([button, &item, value] {
        if (ReadInt(item) == value)
            button->setChecked(true);
    });
    return button;
}

QWidget* PropertyPageWidget::MakeEdit(const PropertyControl& control)
{
    CPropertyItem& item = *control.item;
    // Equal limits, such as 0 and 0, mean that no range is declared. Qt's own default would end at
    // 99, hence the wide limits below.
    const bool hasRange = control.minimum < control.maximum;
    if (item.type == PropertyType::Int) {
        auto* box = new QSpinBox;
        AssignControlId(box, item.id);
        box->setRange(hasRange ? static_cast<int>(control.minimum) : std::numeric_limits<int>::min(),
                      hasRange ? static_cast<int>(control.maximum) : std::numeric_limits<int>::max());
        connect(box, QOverload<int>::of(&QSpinBox::valueChanged), [&item](int value) { WriteInt(item, value); });
        // With a range of 1 to 10 and a setting of 50, the box shows 10 while the working copy
        // keeps 50. Without the blocker, valueChanged would write the 10 back.
        refreshers.push_back([box, &item] {
            const QSignalBlocker silent(box); // a value outside the range stays until the user changes it
            box->setValue(ReadInt(item));
        });
        return box;
    }
    if (item.type == PropertyType::Double) {
        auto* box = new VXQtDecimalSpinBox;
        AssignControlId(box, item.id);
        box->setRange(hasRange ? control.minimum : -1e9, hasRange ? control.maximum : 1e9);
        connect(box, QOverload<double>::of(&QDoubleSpinBox::valueChanged),
                [&item](double value) { item.workingCopy = value; });
        refreshers.push_back([box, &item] {
            const QSignalBlocker silent(box); // what it does not show stays
            box->setValue(std::get<double>(item.workingCopy));
        });
        return box;
    }
    auto* edit = new QLineEdit;
    AssignControlId(edit, item.id);
    // Also emitted by setText, which is how a path chosen in MakeFileEdit reaches the working
    // copy.
    connect(edit, &QLineEdit::textChanged, [&item](const QString& text) { WriteText(item, text); });
    refreshers.push_back([edit, &item] { edit->setText(ReadText(item)); });
    return edit;
}

QWidget* PropertyPageWidget::MakeFileEdit(const PropertyControl& control)
{
    auto* widget = new QWidget;
    auto* row = new QHBoxLayout(widget);
    row->setContentsMargins(0, 0, 0, 0);
    // The cast holds because MakeEdit returns a spin box only for Int and Double, and this setting
    // is a FilePath.
    auto* edit = static_cast<QLineEdit*>(MakeEdit(control));
    auto* browse = new QToolButton;
    // Takes the id after that of the setting, which no other control should have.
    AssignControlId(browse, control.item->id + 1);
    browse->setText(QStringLiteral("..."));
    connect(browse, &QToolButton::clicked, edit, [edit] {
        const CString path = AskOpenFileName(file_type::All, file_type::All, edit->text());
        // An empty answer leaves the path as it is.
        if (!path.IsEmpty())
            edit->setText(path.ToQString());
    });
    row->addWidget(edit);
    row->addWidget(browse);
    return widget;
}

QWidget* PropertyPageWidget::MakeComboBox(const PropertyControl& control)
{
    auto* box = new QComboBox;
    CPropertyItem& item = *control.item;
    AssignControlId(box, item.id);
    // Filled before the signal is connected: the first entry becomes the current one, and that
    // would otherwise overwrite the setting.
    for (const CString& text : control.texts)
        box->addItem(text.ToQString());
    if (box->count() > LongList) { // its longest entry would make the whole dialog wide
        box->setSizeAdjustPolicy(QComboBox::AdjustToMinimumContentsLengthWithIcon);
        box->setMinimumContentsLength(item.type == PropertyType::String ? LettersOfFontList : LettersOfLongList);
        // The box is narrow, but its open list is still as wide as the longest entry.
        box->view()->setMinimumWidth(box->view()->sizeHintForColumn(0) + 2 * box->sizeHint().height());
    }
    // A text setting stores the entry itself, any other its index: the second of three entries is
    // stored as 1.
    connect(box, QOverload<int>::of(&QComboBox::currentIndexChanged), [box, &item](int index) {
        if (item.type == PropertyType::String)
            WriteText(item, box->itemText(index));
        else
            WriteInt(item, index);
    });
    refreshers.push_back([box, &item] {
        const QSignalBlocker silent(box); // a value that is no entry stays until the user chooses one
        // Inserting at the front shifts all indexes, which does no harm to a setting stored as
        // text. For one stored as an index, ReadText is empty and nothing is inserted.
        if (const QString text = ReadText(item); !text.isEmpty() && box->findText(text) < 0)
            box->insertItem(0, text); // a font that is not installed here, for instance
        // A text without an entry, which can only be an empty one here, gives -1 and so no
        // selection.
        box->setCurrentIndex(item.type == PropertyType::String ? box->findText(ReadText(item)) : ReadInt(item));
    });
    return box;
}

QWidget* PropertyPageWidget::MakeSlider(const PropertyControl& control)
{
    auto* widget = new QWidget;
    auto* row = new QHBoxLayout(widget);
    row->setContentsMargins(0, 0, 0, 0);
    auto* slider = new QSlider(Qt::Horizontal);
    auto* number = new QLabel;
    CPropertyItem& item = *control.item;
    AssignControlId(slider, item.id);
    slider->setRange(static_cast<int>(control.minimum), static_cast<int>(control.maximum));

    // The first text is the format of the number, so a slider must have one. The lambda keeps its
    // own copy.
    const auto write = [number, format = control.texts.front()](int value) {
        CString text;
        text.Format(format, value);
        number->setText(text.ToQString());
    };
    // Measures the label with the largest value, so that the slider does not change its length
    // while the number gains digits.
    write(slider->maximum());
    number->setMinimumWidth(number->sizeHint().width());
    connect(slider, &QSlider::valueChanged, [&item, write](int value) {
        WriteInt(item, value);
        write(value);
    });
    refreshers.push_back([slider, &item, write] {
        const QSignalBlocker silent(slider);
        slider->setValue(ReadInt(item));
        // Needed because the blocked signal does not update the label. It takes the slider's
        // value, not the setting's: with a range of 0 to 100 and a setting of 120, both show 100.
        write(slider->value());
    });
    row->addWidget(slider);
    row->addWidget(number);
    return widget;
}

QWidget* PropertyPageWidget::MakeColorPatch(const PropertyControl& control)
{
    auto* patch = new VXQtStaticColor;
    CPropertyItem& item = *control.item;
    AssignControlId(patch, item.id + ColorPatchId);
    patch->setFixedSize(colorPatchSize);
    patch->setFrameStyle(QFrame::Box | QFrame::Plain);
    // Only shows the colour. A change made through a button arrives here by way of ShowSettings.
    refreshers.push_back([patch, &item] {
        if (const auto* color = std::get_if<uint32_t>(&item.workingCopy))
            patch->SetColor(*color);
    });
    return patch;
}

} // namespace vx
