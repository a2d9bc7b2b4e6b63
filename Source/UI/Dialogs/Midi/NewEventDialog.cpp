/*
 * Offers the event types that the caller allows and, for controllers and meta events, a second
 * list of their named numbers. Each row carries its number, so entries can be left out without
 * upsetting the result. The type list drives the other one: OnEventTypeChanged refills it after
 * each change and once at the start, and OnOK reads both numbers back.
 */
#include "UI/Dialogs/Midi/NewEventDialog.h"

#include "Framework/Core/StringTable.h"
#include "Framework/Dialogs/DataExchange.h"
#include "MIDI/Events/MidiChannelEvents.h"
#include "MIDI/Events/MidiMetaEvents.h"
#include "forms/ui_CNewEventDialog.h"

#include <algorithm>

namespace vx {

namespace {

constexpr TextId UndefinedControllerName = 20583;
constexpr TextId UndefinedMetaName = 20521;

enum NewEventControl
{
    EventTypeList = 20906,
    EventSubTypeList = 20926,
    EventSubTypeLabel = 20927
};

constexpr int32_t OfferedStatuses[] = {status::NoteOn,          status::ControlChange, status::SysEx,
                                       status::SysCommon,       status::ProgramChange, status::KeyPressure,
                                       status::ChannelPressure, status::PitchBend,     status::Meta};

void AppendNumbered(CComboBox& list, const CString& text, int32_t number)
{
    list.SetItemNumber(list.AppendItem(text), number);
}

int32_t GetChosenNumber(const CComboBox& list)
{
    // Negative numbers are raised to 0, which `kind` uses for none.
    return static_cast<int32_t>(std::max<int64_t>(list.GetItemNumber(list.GetCurrentIndex()), 0));
}

} // namespace

CNewEventDialog::CNewEventDialog(CWnd* parentWindow) : CDialog(parentWindow)
{
    SetForm<Ui::CNewEventDialog>(*this, [this](Ui::CNewEventDialog& form) {
        connect(form.comboBoxEventType, qOverload<int>(&QComboBox::currentIndexChanged), this,
                &CNewEventDialog::OnEventTypeChanged);
    });
}

void CNewEventDialog::ExchangeData(DataExchangeContext& exchange)
{
    DataExchangeBindControl(exchange, EventTypeList, typeList);
    DataExchangeBindControl(exchange, EventSubTypeList, subTypeList);
}

void CNewEventDialog::OnInitDialog()
{
    CDialog::OnInitDialog();
    // The table has no status for note-offs, so a caller that allows only these is offered the
    // note-on entry instead.
    const uint16_t offered = offeredKinds | ((offeredKinds & kinds::NotesOff) != 0 ? kinds::NotesOn : 0);
    for (const int32_t one : OfferedStatuses) {
        if ((offered & kinds::OfStatus(one)) == 0)
            continue;
        AppendNumbered(typeList, CMidiTrackEvent::GetStatusName(one), one);
        // The first row added is selected at once, so that something is chosen even if `kind` is 0
        // or not offered; a later row that matches `kind` takes over.
        if (one == kind || typeList.ItemCount() == 1)
            typeList.SetCurrentIndex(typeList.ItemCount() - 1);
    }
    // Called directly, so that the second list is set up even if no change of the type was
    // signalled.
    OnEventTypeChanged();
}

void CNewEventDialog::OnEventTypeChanged()
{
    const int32_t chosen = GetChosenNumber(typeList);
    subTypeList.Clear();
    for (int32_t number = 0; number <= MostMidiData; ++number) {
        // An end of track is never offered, and with `onlyTempoAndMetre` just two types remain.
        const bool isMetaOffered =
            onlyTempoAndMetre ? number == meta::Tempo || number == meta::TimeSignature : number != meta::EndOfTrack;
        // Numbers without a name of their own share one text for undefined ones, and are left out
        // by comparing with it.
        if (chosen == status::ControlChange && GetControllerName(number) != StringTableText(UndefinedControllerName))
            AppendNumbered(subTypeList, GetControllerName(number), number);
        if (chosen == status::Meta && isMetaOffered && GetMetaTypeName(number) != StringTableText(UndefinedMetaName))
            AppendNumbered(subTypeList, GetMetaTypeName(number), number);
    }
    subTypeList.SetCurrentIndex(0);
    subTypeList.SetEnabled(subTypeList.ItemCount() > 0);
    GetDialogItemWidget(EventSubTypeLabel)->setEnabled(subTypeList.ItemCount() > 0);
}

void CNewEventDialog::OnOK()
{
    // Both numbers are read before the base class ends the dialog.
    kind = GetChosenNumber(typeList);
    subType = GetChosenNumber(subTypeList);
    CDialog::OnOK();
}

} // namespace vx
