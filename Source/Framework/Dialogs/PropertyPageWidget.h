#pragma once

#include "Framework/IO/PropertyPage.h"

#include <QScrollArea>

#include <functional>

class QGridLayout;

namespace vx {

/// A page of the settings dialog, made from its declaration. What the user changes goes to the working copies of the
/// settings at once.
class PropertyPageWidget : public QScrollArea
{
public:
    /// The settings must outlive the page. The function runs the command of a button.
    PropertyPageWidget(const PropertyPage& page, std::function<void(uint32_t command)> runCommand);

    /// The working copies have been changed elsewhere.
    void ShowSettings();

private:
    void FillGroup(const PropertyGroup& group, QGridLayout& grid);
    QWidget* MakeControl(const PropertyControl& control);
    QWidget* MakeButton(const PropertyControl& control);
    QWidget* MakeCheckBox(const PropertyControl& control);
    QWidget* MakeRadioButton(const PropertyControl& control);
    QWidget* MakeEdit(const PropertyControl& control);
    QWidget* MakeFileEdit(const PropertyControl& control);
    QWidget* MakeComboBox(const PropertyControl& control);
    QWidget* MakeSlider(const PropertyControl& control);
    QWidget* MakeColorPatch(const PropertyControl& control);

    const std::function<void(uint32_t)> runCommand;
    std::vector<std::function<void()>> refreshers; ///< one for each control that shows a value
};

} // namespace vx
