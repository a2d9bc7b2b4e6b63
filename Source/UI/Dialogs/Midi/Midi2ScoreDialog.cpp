/*
 * Lets the user choose the options for converting MIDI to a score, starting from those proposed
 * for the document. The options member holds the state: ExchangeData ties it to the controls,
 * while the handlers adjust the two grids in it and then call ShowGrids to bring the lists into
 * line. Switching quantising off sets both grids to the finest and disables the controls that
 * depend on it.
 */
#include "UI/Dialogs/Midi/Midi2ScoreDialog.h"

#include "Framework/Core/StringTable.h"
#include "Framework/Dialogs/DataExchange.h"
#include "MIDI/Midi.h"
#include "Resources/ResourceTables.h"
#include "forms/ui_CMidi2ScoreDialog.h"

#include <algorithm>

namespace vx {

namespace {

using Options = MidiConversionOptions;

constexpr TextId NoteOffLabel = 24617;
constexpr TextId NoteDurationLabel = 24618;

enum ConversionControl
{
    ByChannelBox = 1042,
    MethodGroup = 1059,
    RoundingGroup = 1061,
    StartGridList = 1136,
    SecondGridList = 1137,
    BarsPerLineList = 1138,
    VoicesList = 1140
};

} // namespace

// The proposed grid is copied from the options, which are declared before it and so are already
// initialised. The copy is needed because the handlers overwrite the start grid.
CMidi2ScoreDialog::CMidi2ScoreDialog(const CMidi& midi, CWnd* parentWindow)
    : CDialog(parentWindow), options(Options::ProposeFor(midi)), canSplit(midi.GetFileFormat() == 0),
      proposedGrid(options.startGrid)
{
    // Only a file of format 0 begins with this option on; for others OnInitDialog also disables
    // checkBox3.
    options.byChannel = canSplit;
    SetHeightPolicy(Size::Fixed);
    SetForm<Ui::CMidi2ScoreDialog>(*this, [this](Ui::CMidi2ScoreDialog& form) {
        controls = &form;
        const auto chosen = qOverload<int>(&QComboBox::currentIndexChanged);
        connect(form.comboBox1, chosen, this, &CMidi2ScoreDialog::OnNoteOnGridChange);
        connect(form.comboBox2, chosen, this, &CMidi2ScoreDialog::OnNoteOffGridChange);
        connect(form.checkBox1, &QCheckBox::toggled, this, &CMidi2ScoreDialog::OnQuantizeNone);
        connect(form.radioButton5, &QRadioButton::toggled, this, &CMidi2ScoreDialog::OnQuantizeMethod);
    });
}

void CMidi2ScoreDialog::ExchangeData(DataExchangeContext& exchange)
{
    DataExchangeCheck(exchange, ByChannelBox, options.byChannel);
    DataExchangeComboIndex(exchange, StartGridList, options.startGrid);
    DataExchangeComboIndex(exchange, SecondGridList, options.secondGrid);
    DataExchangeRadio(exchange, MethodGroup, options.method);
    DataExchangeRadio(exchange, RoundingGroup, options.rounding);
    DataExchangeComboIndex(exchange, BarsPerLineList, options.barsPerLine);
    DataExchangeComboIndex(exchange, VoicesList, options.highestVoice);
}

void CMidi2ScoreDialog::OnInitDialog()
{
    CDialog::OnInitDialog();
    controls->checkBox3->setEnabled(canSplit);
    // Besides enabling the controls, this sets both grids, so the second one also begins at the
    // proposed start grid.
    OnQuantizeNone();
}

void CMidi2ScoreDialog::OnQuantizeNone()
{
    const bool quantises = !controls->checkBox1->isChecked();
    for (QWidget* control :
         std::initializer_list<QWidget*>{controls->radioButton4, controls->radioButton5, controls->comboBox1,
                                         controls->comboBox2, controls->label1, controls->label2})
        control->setEnabled(quantises);
    // Switching quantising on again returns to the proposal, not to the grids chosen before.
    options.startGrid = options.secondGrid = quantises ? proposedGrid : int32_t{Options::Finest};
    ShowGrids();
    OnQuantizeMethod();
}

void CMidi2ScoreDialog::OnQuantizeMethod()
{
    // The rounding buttons need both conditions, so this runs after a change of the method and at
    // the end of OnQuantizeNone.
    const bool roundsLengths = controls->radioButton5->isChecked();
    for (QAbstractButton* button : controls->buttonGroup->buttons())
        button->setEnabled(roundsLengths && !controls->checkBox1->isChecked());
    controls->label1->setText(StringTableText(roundsLengths ? NoteDurationLabel : NoteOffLabel).ToQString());
}

void CMidi2ScoreDialog::OnNoteOnGridChange(int32_t grid)
{
    options.startGrid = grid;
    const int32_t second = options.secondGrid;
    const bool isTriplet = Options::IsTripletGrid(grid);
    // Ticking the box emits toggled, and OnQuantizeNone then sets both grids to the finest.
    if (grid == Options::Finest)
        controls->checkBox1->setChecked(true);
    else if (isTriplet == Options::IsTripletGrid(second))
        options.secondGrid = std::min(grid, second);
    else
        options.secondGrid =
            std::min(grid, isTriplet ? std::max<int32_t>(second + 1, Options::EighthTriplet) : second - 1);
    ShowGrids();
}

void CMidi2ScoreDialog::OnNoteOffGridChange(int32_t grid)
{
    options.secondGrid = grid;
    const int32_t start = options.startGrid;
    const bool isTriplet = Options::IsTripletGrid(grid);
    const bool areAlike = isTriplet == Options::IsTripletGrid(start);
    // The mirror image: the start grid gives way and is raised where needed. With grids of one
    // kind, choosing 5 while the start is 3 raises the start to 5.
    options.startGrid = std::max(grid, areAlike ? start : isTriplet ? start + 1 : start - 1);
    ShowGrids();
}

void CMidi2ScoreDialog::ShowGrids()
{
    options.interpretTuplets = Options::IsTripletGrid(options.startGrid);
    // Without the blockers, setting an index would call the grid handlers again, and they would
    // adjust the pair a second time from a half-updated state.
    const QSignalBlocker first(controls->comboBox1);
    const QSignalBlocker second(controls->comboBox2);
    controls->comboBox1->setCurrentIndex(options.startGrid);
    controls->comboBox2->setCurrentIndex(options.secondGrid);
}

} // namespace vx
