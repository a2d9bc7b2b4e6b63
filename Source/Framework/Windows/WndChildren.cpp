// Windows and the controls in them: by id, as children, as relatives.

#include "Framework/Controls/Button.h"
#include "Framework/Controls/ComboBox.h"
#include "Framework/Controls/DoubleSpinButtonCtrl.h"
#include "Framework/Controls/Edit.h"
#include "Framework/Controls/ListBox.h"
#include "Framework/Controls/ScrollBar.h"
#include "Framework/Controls/SliderCtrl.h"
#include "Framework/Controls/SpinButtonCtrl.h"
#include "Framework/Controls/StaticColor.h"
#include "Framework/Controls/TabCtrl.h"
#include "Framework/Controls/TreeCtrl.h"
#include "Framework/Platform/Log.h"
#include "Framework/WinApi/Windows.h"
#include "Framework/Windows/ControlReports.h"
#include "Framework/Windows/Wnd.h"

#include <QApplication>

#include <algorithm>

namespace vx {

namespace {

// Ties Qt widgets to CWnd objects through numeric control ids. AssignControlId stores an id and a
// type tag on a widget; GetDialogItem later finds the widget by that id and, if it has no wrapper
// yet, builds one that fits the tag. Each window keeps a map from id to a child pointer plus, for
// objects made by GetDialogItem, the wrapper it owns. AddChild, RemoveChild and SetControlId
// update that map before an old wrapper is destroyed, so a destructor that looks at the map finds
// it in order.
constexpr char WindowIdProperty[] = "WPID";

template <class Control>
CWnd* Make()
{
    return new Control;
}

/// Controls by the class of their widget. The first line that fits counts, so derived classes come first.
struct ControlClass
{
    const char* widgetClass;
    uint32_t typeTag;
    CWnd* (*makeWrapper)(); ///< null: the control has none
    uint32_t style = 0;
};
// QLabel, QListWidget and QTreeWidget derive from QFrame, so they must stand above it. QWidget has
// to stay last, because it fits every widget.
constexpr ControlClass ControlClasses[] = {
    {"QLineEdit", tag::Edit, Make<CEdit>},
    {"QLabel", tag::Static, Make<CStatic>},
    {"vx::VXQtStaticColor", tag::StaticColor, Make<CStaticColor>},
    {"vx::VXQtEditComboBox", tag::EditComboBox, Make<CComboBox>, 0x200},
    {"QComboBox", tag::ComboBox, Make<CComboBox>, 0x200},
    {"QCheckBox", tag::CheckBox, Make<CButton>},
    {"QPushButton", tag::PushButton, Make<CButton>},
    {"QSpinBox", tag::SpinBox, Make<CSpinButtonCtrl>},
    {"QDoubleSpinBox", tag::DoubleSpinBox, Make<CDoubleSpinButtonCtrl>},
    {"QProgressBar", tag::ProgressBar, nullptr},
    {"QToolButton", tag::PushButton, Make<CButton>},
    {"QTabWidget", tag::TabWidget, Make<CTabCtrl>},
    {"QListWidget", tag::ListBox, Make<CListBox>, 0x40},
    {"QTreeWidget", tag::TreeWidget, Make<CTreeCtrl>},
    {"QTableWidget", tag::TableWidget, nullptr},
    {"QScrollBar", tag::ScrollBar, Make<CScrollBar>},
    {"QSlider", tag::Slider, Make<CSliderCtrl>},
    {"QFrame", tag::Static, Make<CStatic>},
    {"vx::VXQtRadioButtonG", tag::RadioButtonG, Make<CButton>},
    {"QRadioButton", tag::RadioButton, Make<CButton>},
    {"QGroupBox", tag::GroupBox, Make<CStatic>},
    {"QWidget", tag::Widget, Make<CWnd>},
};

std::unique_ptr<CWnd> MakeWrapper(uint32_t typeTag)
{
    // Two rows may share a tag, as QPushButton and QToolButton do, and the first one with a maker
    // wins. ProgressBar and TableWidget have no maker and end in null.
    for (const ControlClass& control : ControlClasses)
        if (control.typeTag == typeTag && control.makeWrapper != nullptr)
            return std::unique_ptr<CWnd>(control.makeWrapper());
    return nullptr;
}

} // namespace

void AssignControlId(QWidget* widget, int id, uint32_t typeTag)
{
    const auto* known = std::find_if(std::begin(ControlClasses), std::end(ControlClasses), [&](const ControlClass& c) {
        // A nonzero tag selects the row alone and may match none; with tag 0 the widget's class
        // decides.
        return typeTag != 0 ? c.typeTag == typeTag : widget->inherits(c.widgetClass);
    });
    // Reading the row needs no check against the end here, because a search by class stops at
    // QWidget at the latest.
    if (typeTag == 0)
        typeTag = known->typeTag;
    SetControlIdProperty(widget, {id, typeTag});
    if (known != std::end(ControlClasses) && known->style != 0)
        SetWindowLongA(widget, StyleIndex, known->style);
    ReportUserActions(*widget);
}

CWnd* CWnd::GetDialogItem(int id)
{
    if (CWnd* known = FindChildById(id))
        return known;
    QWidget* control = widget ? FindDialogControl(widget, id) : nullptr;
    if (control == nullptr) {
        VX_LOG(Info) << "There is no control " << id << " in this window";
        return nullptr;
    }
    // A widget can have a wrapper that this map doesn't list; it is returned as it is and not
    // added.
    if (CWnd* wrapper = FromWidget(control))
        return wrapper;
    const uint32_t controlTag = ReadControlId(control)->typeTag;
    std::unique_ptr<CWnd> wrapper = MakeWrapper(controlTag);
    if (!wrapper)
        return nullptr;
    wrapper->AttachWidget(control);
    wrapper->typeTag = controlTag;
    wrapper->outerWidget = outerWidget;
    AddChild(id, wrapper.get());
    wrapper->MarkSubclassed();
    wrapper->OnWidgetAttached();
    // AddChild has stored a bare pointer with an empty wrapper, so ownership moves into the map
    // only now. Until then the local pointer owns the object.
    return (children[id].wrapper = std::move(wrapper)).get();
}

QWidget* CWnd::GetDialogItemWidget(int id)
{
    const CWnd* item = GetDialogItem(id);
    return item != nullptr ? item->GetWidget() : nullptr;
}

CWnd* CWnd::FindChildById(int id) const
{
    const auto found = children.find(id);
    // A window without a widget finds no child, even if entries are left in the map. An entry
    // whose window has died gives null as well.
    return widget && found != children.end() ? found->second.window.Get() : nullptr;
}

std::vector<CWnd*> CWnd::GetChildWindows() const
{
    std::vector<CWnd*> windows;
    for (const auto& [id, entry] : children)
        if (entry.window)
            windows.push_back(entry.window.Get());
    return windows;
}

int CWnd::FindChildId(const CWnd* child) const
{
    for (const auto& [id, entry] : children)
        if (entry.window.Get() == child)
            return id;
    return 0;
}

void CWnd::AddChild(int id, CWnd* child)
{
    if (child == nullptr)
        return;
    child->parent = this;
    Child& entry = children[id];
    // Adding the same child again must stop here, or the exchange below would destroy the wrapper
    // that is this very child.
    if (entry.window.Get() == child)
        return;
    // The entry already shows the new child when the former wrapper is destroyed at the end of the
    // function.
    const std::unique_ptr<CWnd> former = std::exchange(entry, {child, nullptr}).wrapper;
}

void CWnd::RemoveChild(const CWnd* child)
{
    const auto found = std::find_if(children.begin(), children.end(),
                                    [child](const auto& entry) { return entry.second.window.Get() == child; });
    if (found != children.end())
        const auto entry = children.extract(found); // its wrapper may look at the other children while it goes
}

CWnd* CWnd::FindDescendantById(const QObject* object, int id)
{
    for (const QWidget* candidate : object->findChildren<QWidget*>()) {
        const auto control = ReadControlId(candidate);
        // A widget with the right id but no wrapper doesn't end the search; a later one may have
        // both.
        CWnd* wrapper = control && control->id == id ? FromWidget(candidate) : nullptr;
        if (wrapper != nullptr)
            return wrapper;
    }
    return nullptr;
}

int CWnd::GetControlId() const
{
    if (!widget)
        return 0;
    const auto control = ReadControlId(widget);
    // A property that was never set converts to 0.
    return control ? control->id : widget->property(WindowIdProperty).toInt();
}

uint32_t CWnd::GetTypeTag() const
{
    const auto control = ReadControlId(widget);
    return control ? control->typeTag : 0;
}

int CWnd::SetControlId(int id)
{
    if (!widget)
        return 0;
    const int previous = GetControlId();
    const auto control = ReadControlId(widget);
    if (!control) {
        // Such a widget is not moved in the parent's map; only its property changes.
        widget->setProperty(WindowIdProperty, id);
        return previous;
    }
    SetControlIdProperty(widget, {id, control->typeTag});
    if (parent && parent->FindChildById(previous) == this) {
        // Changes the key without destroying the wrapper, which may own this object. Going from 5
        // to 7, node 5 is taken out and renamed, a node already at 7 is taken out, and only then
        // is the renamed one inserted. With 7 still occupied the insertion would fail.
        auto entry = parent->children.extract(previous);
        entry.key() = id;
        const auto former = parent->children.extract(id);
        parent->children.insert(std::move(entry));
    }
    return previous;
}

} // namespace vx
