#pragma once

#include "Framework/Controls/ComboBox.h"
#include "Framework/Controls/DecimalFilter.h"
#include "Framework/Controls/Edit.h"
#include "Framework/GDI/ColorRef.h"
#include "Framework/Windows/Messages.h"

/// The controls that CMidiParam::CreateEditControl makes. They hand what the user enters to their parameter, which must
/// outlive them.
namespace vx {

class CMidiParam;

/// Posted to the owner of such a control when the parameter has taken its value: on Enter, on a choice from the list,
/// and when the user leaves it. The second word is the CMidiParam; by then that may be gone, so only compare it.
constexpr uint32_t MidiParamTaken = 1124;

/// Watches the keys and the focus of one control.
class MidiParamInput : public QObject
{
public:
    MidiParamInput(CMidiParam& param, CWnd& control) : param(param), control(control) {}

    void Watch(); ///< Once the control has its widget.
    bool eventFilter(QObject* watched, QEvent* event) override;

private:
    bool TakeValue();
    bool SwallowsKey(const QKeyEvent& key);
    bool SearchesList(QEvent& key);
    void KeepFocus();

    CMidiParam& param;
    CWnd& control;
    bool isSearching = false; ///< A key is on its way through the list.
    DecimalFilter decimals;
};

class CMidiParamEdit : public CEdit
{
    VX_CLASS(CMidiParamEdit, CEdit)

public:
    explicit CMidiParamEdit(CMidiParam& param) : input(param, *this) {}

    MidiParamInput input;
};

class CMidiParamCombo : public CComboBox
{
    VX_CLASS(CMidiParamCombo, CComboBox)

public:
    explicit CMidiParamCombo(CMidiParam& param) : input(param, *this) {}

    MidiParamInput input;
};

/// A list of names, each with a patch of its colour.
class CColorCombo : public CComboBox
{
    VX_CLASS(CColorCombo, CComboBox)

public:
    int AddColor(ColorRef colour, const CString& name); ///< Returns the new item's index.
};

class CMidiColorParamCombo : public CColorCombo
{
    VX_CLASS(CMidiColorParamCombo, CColorCombo)

public:
    explicit CMidiColorParamCombo(CMidiParam& param) : input(param, *this) {}

    MidiParamInput input;
};

} // namespace vx
