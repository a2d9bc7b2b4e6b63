#pragma once

#include "Framework/Core/String.h"
#include "Framework/Dialogs/DataExchangeContext.h"

namespace vx {

// What a dialog's ExchangeData is made of: one line for each value, which moves it to its control or back. Controls
// don't report changes made here. A text that is no number is refused with a message, and the dialog stays open.

void DataExchangeText(DataExchangeContext& exchange, int id, CString& value); ///< of edits, labels, buttons and groups

// Numbers in edits, labels and spin boxes. An empty text is 0.
void DataExchangeInt(DataExchangeContext& exchange, int id, int32_t& value);
void DataExchangeUInt(DataExchangeContext& exchange, int id, uint32_t& value);
/// Shown with two decimals; a value that the user leaves alone keeps the others. "," is "." too.
void DataExchangeDouble(DataExchangeContext& exchange, int id, double& value);

// Check boxes and radio buttons
void DataExchangeCheck(DataExchangeContext& exchange, int id, bool& checked);
void DataExchangeCheck(DataExchangeContext& exchange, int id, int32_t& state); ///< 2: partially checked
/// With the id of a VXQtRadioButtonG the number, from 0, of the button that is checked in its group; -1 is none, and
/// leaves the group as it is. With that of another radio button, whether it is checked.
void DataExchangeRadio(DataExchangeContext& exchange, int id, int32_t& index);

void DataExchangeComboIndex(DataExchangeContext& exchange, int id, int32_t& index); ///< -1: none
void DataExchangeComboText(DataExchangeContext& exchange, int id, CString& text);
void DataExchangeSlider(DataExchangeContext& exchange, int id, int32_t& position); ///< scroll bars too

/// Gives a control to a member of the dialog, a CComboBox for instance, to work with.
void DataExchangeBindControl(DataExchangeContext& exchange, int id, CWnd& control);

// Checks of the value exchanged last
void DataExchangeIntRange(DataExchangeContext& exchange, int32_t value, int32_t minimum, int32_t maximum);
void DataExchangeMaxChars(DataExchangeContext& exchange, const CString& value, int maximum); ///< counted in UTF-8

} // namespace vx
