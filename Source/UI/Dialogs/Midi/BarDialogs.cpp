/*
 * Lets the user edit time signature, key, mode and tempo, either for one bar or for a whole file,
 * which adds the time base and the set of instrument names. The constructors put the present
 * values into the settings, and OnInitDialog creates the tempo field and fills the lists.
 * ExchangeData then carries values in both directions, to the controls or back, and needs that
 * field and those lists to exist.
 */
#include "UI/Dialogs/Midi/BarDialogs.h"

#include "Framework/Dialogs/DataExchange.h"
#include "MIDI/Events/MidiMetaEvents.h"
#include "MIDI/Midi.h"
#include "MIDI/MidiInstrumentList.h"
#include "MIDI/MidiPart.h"
#include "Score/Instruments/InstrumentNames.h"
#include "UI/Dialogs/Midi/ValueFields.h"
#include "forms/ui_CMidiFileDialog.h"
#include "forms/ui_CMidiSystemDialog.h"

namespace vx {

namespace {

enum BarControl
{
    TimeBaseList = 20948,
    BarNumeratorList = 20949,
    BarDenominatorList = 20950,
    BarKeyList = 20951,
    BarModeGroup = 20952,
    BarTempoEdit = 20959,
    IdentificationList = 20981,
    BarTempoSlider = 21013
};

constexpr int32_t SlowestOnSlider = 20;
constexpr int32_t FastestOnSlider = 300;
constexpr int32_t MostListedNumerator = 32;
constexpr int32_t MostListedDenominator = 64;

// The cast checks nothing, and the pointer is dereferenced at once: the id must exist in the form
// and belong to a widget of the given type.
template <class Widget>
Widget& GetBarControl(CWnd& dialog, int id)
{
    return *static_cast<Widget*>(dialog.GetDialogItemWidget(id));
}

/// For a list whose texts are numbers. While nothing is chosen, the number stays.
void ExchangeListedNumber(DataExchangeContext& exchange, int id, int32_t& number)
{
    // findText returns -1 for a number that is not listed. A numerator of 33 thus shows nothing
    // chosen, and saving leaves it at 33 unless the user picks another.
    auto& list = GetBarControl<QComboBox>(exchange.dialog, id);
    if (!exchange.save)
        list.setCurrentIndex(list.findText(QString::number(number)));
    else if (list.currentIndex() >= 0)
        number = list.currentText().toInt();
}

} // namespace

void BarSettingsDialog::OnInitDialog()
{
    tempoField = new NumberField(GetBarControl<QLineEdit>(*this, BarTempoEdit),
                                 GetBarControl<QScrollBar>(*this, BarTempoSlider), SlowestOnSlider, FastestOnSlider);
    for (int32_t numerator = 1; numerator <= MostListedNumerator; ++numerator)
        GetBarControl<QComboBox>(*this, BarNumeratorList).addItem(QString::number(numerator));
    // Doubling lists only the powers of two, from 1 to 64.
    for (int32_t denominator = 1; denominator <= MostListedDenominator; denominator *= 2)
        GetBarControl<QComboBox>(*this, BarDenominatorList).addItem(QString::number(denominator));
    // Comes last, so that the lists have their entries when the present numbers are looked up in
    // them.
    CDialog::OnInitDialog();
}

void BarSettingsDialog::ExchangeData(DataExchangeContext& exchange)
{
    tempoField->Exchange(exchange, settings.tempo);
    ExchangeListedNumber(exchange, BarNumeratorList, settings.numerator);
    ExchangeListedNumber(exchange, BarDenominatorList, settings.denominator);
    // The list counts from 0 and the key from its flattest value, so -MostSharps becomes index 0.
    // Taking the same amount off afterwards leaves the key unchanged when values only go to the
    // controls.
    int32_t keyIndex = settings.key + CMidiMetaKeySignature::MostSharps;
    DataExchangeComboIndex(exchange, BarKeyList, keyIndex);
    settings.key = keyIndex - CMidiMetaKeySignature::MostSharps;
    DataExchangeRadio(exchange, BarModeGroup, settings.mode);
}

CMidiSystemDialog::CMidiSystemDialog(const BarSettings& ofBar, CWnd* parentWindow) : BarSettingsDialog(parentWindow)
{
    settings = ofBar;
    SetSizePolicy(Size::Fixed, Size::Fixed);
    SetForm<Ui::CMidiSystemDialog>(*this);
}

CMidiFileDialog::CMidiFileDialog(const CMidiPart& part, const CMidiTrack* track, CWnd* parentWindow)
    : BarSettingsDialog(parentWindow), timeBase(part.GetMidi().GetDivision()),
      identificationSystem(part.GetMidi().GetInstrumentList().GetNameTable())
{
    // A part without systems keeps the settings as they were initialised.
    if (const CMidiSystem* first = part.GetFirstSystem())
        settings = BarSettings::Of(*first, track);
    SetHeightPolicy(Size::Fixed);
    SetForm<Ui::CMidiFileDialog>(*this, [isScore = part.GetScorePart() != nullptr](Ui::CMidiFileDialog& form) {
        // ExchangeData uses the list index as the name set itself, so the entries must follow the
        // order of the enumeration.
        for (int nameSet = GeneralMidiNames; nameSet <= OwnInstrumentNames; ++nameSet)
            form.comboBoxIdSystem->addItem(GetInstrumentNameSetTitle(nameSet).ToQString());
        form.comboBoxIdSystem->setEnabled(isScore); // A MIDI file has no place for it.
        form.labelIdSystem->setEnabled(isScore);
        form.comboBoxTimeBase->setCompleter(nullptr); // It would make "192" of "19".
    });
}

void CMidiFileDialog::ExchangeData(DataExchangeContext& exchange)
{
    BarSettingsDialog::ExchangeData(exchange);
    CString ticks = QString::number(timeBase);
    DataExchangeComboText(exchange, TimeBaseList, ticks);
    // Text that is no number becomes 0 and so falls below the lower bound.
    DataExchangeIntRange(exchange, ticks.ToQString().toInt(), 1, CMidi::MostDivision);
    timeBase = ticks.ToQString().toInt();
    int32_t nameSet = identificationSystem;
    DataExchangeComboIndex(exchange, IdentificationList, nameSet);
    // With nothing chosen the index is negative, and the former name set stays.
    if (nameSet >= 0)
        identificationSystem = nameSet;
}

} // namespace vx
