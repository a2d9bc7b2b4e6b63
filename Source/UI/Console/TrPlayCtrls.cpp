/*
 * Shows and changes one instrument of one track through a row of widgets. Follow points the strip
 * at a channel, and Refresh copies the model into the widgets, so Follow has to come first. What
 * the user does takes the other way: a signal reaches a handler, which works through Act. Act
 * looks the channel up in the model again, drops the action if it is gone, and otherwise emits
 * Changed. The strip itself remembers little: the level from before a fader move, and which names
 * its lists were last filled with.
 */
#include "UI/Console/TrPlayCtrls.h"

#include "Framework/Controls/VXQtStyledComboBox.h"
#include "Framework/Core/StringTable.h"
#include "Framework/Dialogs/ColorDialog.h"
#include "Framework/WinApi/MessageBox.h"
#include "Framework/Windows/LambdaEventFilter.h"
#include "MIDI/Midi.h"
#include "MIDI/MidiInstrumentList.h"
#include "MIDI/MidiPart.h"
#include "MIDI/MidiTrack.h"
#include "MIDI/Playback/MidiOutputManager.h"
#include "Score/Instruments/InstrumentNames.h"
#include "Score/ProgramSettings.h"
#include "Score/Score.h"
#include "Score/ScoreDocument.h"
#include "Score/Staff.h"
#include "UI/Theme/StyleSheets.h"
#include "UI/Theme/Theme.h"

#include <QAbstractItemView>
#include <QApplication>
#include <QCheckBox>
#include <QCoreApplication>
#include <QElapsedTimer>
#include <QHBoxLayout>
#include <QKeyEvent>
#include <QLabel>
#include <QLineEdit>
#include <QMouseEvent>
#include <QPointer>
#include <QPushButton>
#include <QSignalBlocker>
#include <QSlider>
#include <QStandardItemModel>

#include <algorithm>
#include <memory>
#include <utility>

namespace vx {

namespace {

constexpr uint32_t StripSwitchImages = 647968;
constexpr TextId ColourNeedsPartMode = 126;
constexpr int MostLevel = 127;
// The balance label counts from here, so levels 0 to 127 read as -64 to 63.
constexpr int CentreBalance = 64;

QComboBox* MakeStripList(const char* objectName)
{
    auto* box = new VXQtStyledComboBox;
    box->setObjectName(QLatin1String(objectName));
    box->SetArrowVisible(false);
    box->setFocusPolicy(Qt::TabFocus);
    box->setSizeAdjustPolicy(QComboBox::AdjustToMinimumContentsLengthWithIcon); // it need not measure its items
    box->setMaxVisibleItems(20);
    return box;
}

void ShowChannelColour(QPushButton& button, ColorRef colour)
{
    const QColor fill = QColorFromColorRef(colour);
    // Green counts double because it looks brightest. Pure green gives 510 and gets black text;
    // pure blue gives 255 and gets white.
    const bool isDark = fill.red() + 2 * fill.green() + fill.blue() <= 384;
    const QString sheet = QStringLiteral("QPushButton { border: none; background: %1; color: %2; }")
                              .arg(fill.name(), QLatin1String(isDark ? "white" : "black"));
    // Qt restyles a button even for an identical sheet, and Refresh comes here each time.
    if (button.styleSheet() != sheet)
        button.setStyleSheet(sheet);
}

} // namespace

void LayOutStrip(QWidget& row, const StripCells& cells, const StripWidths& widths)
{
    auto* line = new QHBoxLayout(&row);
    line->setContentsMargins(6, 4, 6, 4);
    line->setSpacing(6);
    for (size_t column = 0; column < cells.size(); ++column) {
        // Adding comes before setHidden, because the layout gives the cell its parent. Without
        // one, setHidden(false) would open the cell as a window of its own. Cells and widths are
        // paired by position, and a width of 0 hides the column.
        line->addWidget(cells[column]);
        cells[column]->setFixedWidth(widths[column]);
        cells[column]->setHidden(widths[column] == 0);
    }
    line->addStretch();
}

void SkinConsoleSlider(QSlider& slider)
{
    const auto image = [](FaderPart part) { return GetCurrentTheme().GetFaderImage(FaderImages::Console, part); };
    slider.setFocusPolicy(Qt::TabFocus);
    slider.setStyleSheet(MakeSliderSkinStyleSheet(image(FaderPart::Groove), image(FaderPart::Knob),
                                                  image(FaderPart::PressedKnob), image(FaderPart::HoverKnob),
                                                  image(FaderPart::DisabledKnob)));
}

/// An open list of numbers goes to the one that is typed. By itself it would take the first that begins so: 24 for a 2.
static void TakeTypedNumbers(QComboBox& box)
{
    // The digits typed so far and the time of the last one. The handler holds them by pointer,
    // since a lambda that is not mutable could not change a captured value.
    struct Typing
    {
        QString text;
        QElapsedTimer sinceLast;
    };
    auto* keys = new LambdaEventFilter(&box);
    keys->SetHandler(QEvent::KeyPress, [&box, typing = std::make_shared<Typing>()](QObject*, QEvent* event) {
        const QString letter = static_cast<QKeyEvent*>(event)->text();
        // Arrows, Enter and letters are left to the list.
        if (letter.size() != 1 || !(letter.front().isDigit() || letter == QLatin1String("-")))
            return false;
        // A pause longer than the system's input interval starts a new number.
        if (!typing->sinceLast.isValid() || typing->sinceLast.elapsed() > QApplication::keyboardInputInterval())
            typing->text.clear();
        typing->sinceLast.start();
        typing->text += letter;
        // The match is exact. For -12 the minus finds nothing and the selection stays, -1 goes to
        // row 25, and -12 to row 36. Keys without a match are swallowed too, or the list's own
        // search would jump elsewhere.
        if (const int row = box.findText(typing->text); row >= 0)
            box.view()->setCurrentIndex(box.model()->index(row, box.modelColumn(), box.rootModelIndex()));
        return true;
    });
    box.view()->installEventFilter(keys);
}

void FillTranspositions(QComboBox& box)
{
    constexpr int TwoOctaves = 24;
    // The highest comes first, so 24 is row 0 and 0 is row 24. The number is also stored as item
    // data, by which Refresh finds the row and ConnectLists reads the choice.
    for (int semitones = TwoOctaves; semitones >= -TwoOctaves; --semitones)
        box.addItem(QString::number(semitones), semitones);
    TakeTypedNumbers(box);
}

// Making it. It listens only to signals that the user causes, or blocks them while it refreshes.

template <class Action>
void CTrPlayCtrls::Act(Action action)
{
    // A signal may arrive after the track or instrument has left the model. Then nothing is
    // touched and Changed is not emitted.
    if (!IsInModel())
        return;
    action(*channel.instrument);
    // It is emitted even if the action found nothing to change, such as when the same channel is
    // chosen again.
    emit Changed();
}

bool CTrPlayCtrls::IsInModel() const
{
    if (midi == nullptr)
        return false;
    // Only the pointers are compared, with a list made afresh, so a channel whose objects are
    // already deleted can be asked about as well.
    const std::vector<mixer::Channel> all = mixer::ListChannels(*midi);
    return std::find(all.begin(), all.end(), channel) != all.end();
}

CTrPlayCtrls::CTrPlayCtrls(const StripWidths& widths)
    : labelTrack(new QLabel), btnVoice(new QPushButton), cbPartName(new VXQtStyledComboBox),
      cbChan(MakeStripList("cbChan")), cbPort(MakeStripList("cbPort")), cbInstrument(MakeStripList("cbInstrument")),
      cbTransp(MakeStripList("cbTransp")), checkBoxLock(MakeSwitch("checkBoxLock", &mixer::SetLocked)),
      checkBoxMute(MakeSwitch("checkBoxMute", &mixer::SetMute)),
      checkBoxSolo(MakeSwitch("checkBoxSolo", &mixer::SetSolo))
{
    labelTrack->setAlignment(Qt::AlignCenter);
    btnVoice->setFocusPolicy(Qt::TabFocus);
    btnVoice->setAutoDefault(false);
    btnVoice->setFixedHeight(20);
    cbPartName->setObjectName(QStringLiteral("cbPartName"));
    cbPartName->setEditable(true);
    // Qt's own completer would extend a typed name to one from the list.
    cbPartName->setCompleter(nullptr);
    // Enter would otherwise add the typed text as an item, while RefreshNames alone decides what
    // is offered.
    cbPartName->setInsertPolicy(QComboBox::NoInsert);
    cbPartName->setFocusPolicy(Qt::StrongFocus);
    cbPartName->setSizeAdjustPolicy(QComboBox::AdjustToMinimumContentsLengthWithIcon);
    MakeComboTextTransparent(*cbPartName);
    // Rows count from 0 like the model's channels, so the row can be used as the channel: the item
    // "10" is channel 9.
    for (int number = 1; number <= ChannelCount; ++number)
        cbChan->addItem(QString::number(number));
    FillTranspositions(*cbTransp);

    // The order of the cells has to match that of the widths. MakeFader also fills `faders`, which
    // the loop below needs for its event filters.
    LayOutStrip(*this,
                {labelTrack, btnVoice, cbPartName, cbChan, cbPort, checkBoxLock, cbInstrument, checkBoxMute,
                 checkBoxSolo, MakeFader(mixer::Fader::Volume), MakeFader(mixer::Fader::Balance), cbTransp},
                widths);
    ConnectLists();
    for (QWidget* control : std::initializer_list<QWidget*>{cbPartName, cbChan, cbPort, cbInstrument, cbTransp,
                                                            faders[0].slider, faders[1].slider})
        control->installEventFilter(this);
}

/// Who scrolls the console with the wheel does not mean the lists and faders that come under the pointer.
bool CTrPlayCtrls::eventFilter(QObject* watched, QEvent* event)
{
    if (event->type() != QEvent::Wheel)
        return QWidget::eventFilter(watched, event);
    // Ignored, the event goes on to the parent widget and can scroll the console; returning true
    // keeps it from the control itself.
    event->ignore();
    return true;
}

QCheckBox* CTrPlayCtrls::MakeSwitch(const char* objectName, void (*set)(CMidiInstrument&, bool))
{
    const auto image = [](VisualState state) { return GetCurrentTheme().GetCommandImage(StripSwitchImages, state); };
    auto* box = new QCheckBox;
    box->setObjectName(QLatin1String(objectName));
    box->setFocusPolicy(Qt::TabFocus);
    box->setStyleSheet(MakeCheckBoxStyleSheet(image(VisualState::Normal), image(VisualState::Pressed),
                                              image(VisualState::Hover), image(VisualState::Disabled)));
    // `clicked` comes from the user only. With `toggled`, the setChecked calls in Refresh would
    // write back into the model.
    connect(box, &QCheckBox::clicked, this,
            [this, set](bool on) { Act([&](CMidiInstrument& instrument) { set(instrument, on); }); });
    return box;
}

QWidget* CTrPlayCtrls::MakeFader(mixer::Fader fader)
{
    auto* slider = new QSlider(Qt::Horizontal);
    slider->setObjectName(QLatin1String(fader == mixer::Fader::Volume ? "sliderVolume" : "sliderPan"));
    slider->setRange(0, MostLevel);
    SkinConsoleSlider(*slider);
    auto* label = new QLabel;
    // A fixed width keeps the slider from changing its length as the number gains or loses digits.
    label->setFixedWidth(label->fontMetrics().horizontalAdvance(QStringLiteral("000")) + 2);
    label->setAlignment(Qt::AlignRight | Qt::AlignVCenter);
    faders[size_t(fader)] = {slider, label, std::nullopt};
    connect(slider, &QSlider::valueChanged, this, [this, fader](int level) { OnFaderMoved(fader, level); });
    connect(slider, &QSlider::sliderReleased, this, [this, fader] { OnFaderLetGo(fader); });

    auto* both = new QWidget;
    auto* line = new QHBoxLayout(both);
    line->setContentsMargins({});
    line->setSpacing(2);
    line->addWidget(slider);
    line->addWidget(label);
    return both;
}

void CTrPlayCtrls::ConnectLists()
{
    // `activated` is not emitted by setCurrentIndex, so Refresh can set these lists without
    // blocking signals.
    const auto onChoice = [this](QComboBox* box, auto apply) {
        connect(box, qOverload<int>(&QComboBox::activated), this,
                [this, apply](int index) { Act([&](CMidiInstrument& instrument) { apply(instrument, index); }); });
    };
    onChoice(cbChan, [](CMidiInstrument& instrument, int index) {
        if (index != instrument.GetChannel())
            GetMidiOutputManager().MoveInstrument(instrument, instrument.GetPortIndex(), index);
    });
    onChoice(cbPort, [this](CMidiInstrument& instrument, int index) {
        // The row is not the port index, as the list leaves out the first port. The index is kept
        // as item data.
        if (const int port = cbPort->itemData(index).toInt(); port != instrument.GetPortIndex())
            GetMidiOutputManager().MoveInstrument(instrument, port, instrument.GetChannel());
    });
    // RefreshPrograms lists the programs in order from 0, so the row is the program number.
    onChoice(cbInstrument, &mixer::SetProgram);
    onChoice(cbTransp, [this](CMidiInstrument& instrument, int index) {
        mixer::SetTransposition(instrument, cbTransp->itemData(index).toInt());
    });
    connect(cbPartName, qOverload<int>(&QComboBox::activated), this, &CTrPlayCtrls::OnNameChosen);
    connect(cbPartName->lineEdit(), &QLineEdit::editingFinished, this, &CTrPlayCtrls::OnNameChosen);
    connect(btnVoice, &QPushButton::clicked, this, &CTrPlayCtrls::OnVoiceClicked);
}

void CTrPlayCtrls::Follow(CMidi& model, mixer::Channel shown)
{
    // The strip does not own the model or the channel, and shows the new values only at the next
    // Refresh.
    midi = &model;
    channel = shown;
    for (QComboBox* box : {cbPartName, cbChan, cbPort, cbInstrument, cbTransp})
        box->hidePopup(); // what is chosen there was meant for the former channel
    for (FaderControls& fader : faders) {
        // This has to come before setSliderDown, which emits sliderReleased for a held knob.
        // OnFaderLetGo would then write the former channel's level into the new one.
        fader.levelBefore.reset();
        fader.slider->setSliderDown(false);
        // The mouse still holds the knob, and would move the new channel's.
        QMouseEvent release(QEvent::MouseButtonRelease, {}, Qt::LeftButton, Qt::NoButton, Qt::NoModifier);
        // The event reports no button as still down, since QSlider ignores a release while others
        // are held.
        QCoreApplication::sendEvent(fader.slider, &release);
    }
    // Drops a half-typed name, which would otherwise keep RefreshNames from showing the new one.
    cbPartName->lineEdit()->setModified(false);
    static_cast<VXQtStyledComboBox*>(cbPartName)->SetArrowVisible(channel.track->GetStaff() != nullptr);
}

void CTrPlayCtrls::Retire()
{
    // Cleared before hiding, because the name field may lose the focus then and report that
    // editing has finished. IsInModel now turns such late signals away. Refresh must not be called
    // from here on.
    midi = nullptr;
    hide();
    deleteLater();
}

bool CTrPlayCtrls::IsBeingDragged() const
{
    return std::any_of(faders.begin(), faders.end(), [](const auto& fader) { return fader.slider->isSliderDown(); });
}

// From the model

void CTrPlayCtrls::Refresh()
{
    // Nothing is checked here: the caller has to make sure that the model and the channel still
    // exist.
    const CMidiTrack& track = *channel.track;
    const CMidiInstrument& instrument = *channel.instrument;
    labelTrack->setText(midi->GetPartCount() > 2
                            ? QStringLiteral("%1:%2").arg(track.GetPart().GetIndex() + 1).arg(track.GetIndex())
                            : QString::number(track.GetIndex()));
    btnVoice->setText(QString::number(instrument.GetVoiceOrChannel() + 1));
    ShowChannelColour(*btnVoice, instrument.GetColour());
    RefreshNames();
    cbChan->setCurrentIndex(instrument.GetChannel());
    RefreshPorts();
    RefreshPrograms();
    checkBoxLock->setChecked(instrument.HasFixedAssignment());
    checkBoxMute->setChecked(instrument.IsSilenced());
    checkBoxSolo->setChecked(instrument.IsSolo());
    for (const mixer::Fader fader : {mixer::Fader::Volume, mixer::Fader::Balance}) {
        QSlider* slider = faders[size_t(fader)].slider;
        const int level = mixer::GetLevel(instrument, fader);
        // setValue emits valueChanged, which would take the refreshed level for a move by the
        // user. A knob that is held stays where the mouse has it, while its label follows the
        // model.
        const QSignalBlocker silence(slider);
        if (!slider->isSliderDown())
            slider->setValue(level);
        faders[size_t(fader)].label->setNum(fader == mixer::Fader::Volume ? level : level - CentreBalance);
    }
    // A transposition outside the listed two octaves is not found, and leaves the list blank.
    cbTransp->setCurrentIndex(cbTransp->findData(instrument.GetTranspose()));
}

void CTrPlayCtrls::RefreshNames()
{
    if (cbPartName->lineEdit()->isModified())
        return; // the user is typing
    QStringList names;
    // Staffs with a name of their own are offered first, then the entries of the instrument table.
    // A track without a staff gets an empty list, and Follow hides its arrow.
    if (const CStaff* staff = channel.track->GetStaff()) {
        for (const CMidiTrack* other : midi->CollectTracks())
            if (other->GetStaff() != nullptr && !other->GetStaff()->GetOwnName().IsEmpty())
                names.append(other->GetName().ToQString());
        names.removeDuplicates();
        for (const InstrumentEntry& entry : staff->GetInstrumentTable().entries)
            names.append(entry.name.ToQString());
    }
    // Refilling also changes the text in the field, so it is done only when the names differ, and
    // before the current name is set below.
    if (names != offeredNames) {
        offeredNames = names;
        cbPartName->clear();
        cbPartName->addItems(names);
    }
    if (const QString name = channel.track->GetName().ToQString(); name != cbPartName->currentText()) {
        // The row is -1 for a name that is not offered, which empties the field. Hence the text is
        // set after it.
        cbPartName->setCurrentIndex(names.indexOf(name));
        cbPartName->setEditText(name);
        cbPartName->lineEdit()->setCursorPosition(0);
    }
}

void CTrPlayCtrls::RefreshPorts()
{
    const std::vector<CMidiOutPort>& ports = GetMidiOutputManager().GetPorts();
    // Row n holds port n + 1, so only ports that are new get added: with 2 rows and 5 ports it
    // starts at 3 and adds 3 and 4.
    for (size_t index = cbPort->count() + 1; index < ports.size(); ++index) // the mapper is not listed
        cbPort->addItem(QChar('A' + ports[index].deviceNumber), ports[index].Index());
    // The cast holds as long as the box keeps the model that QComboBox creates by default.
    const auto& items = static_cast<QStandardItemModel&>(*cbPort->model());
    for (int row = 0; row < cbPort->count(); ++row) {
        const CMidiOutPort* port = GetMidiOutputManager().GetPort(cbPort->itemData(row).toInt());
        items.item(row)->setEnabled(port != nullptr && port->IsEnabled(GetMidiOutputManager().GetPortMask()));
    }
    cbPort->setCurrentIndex(cbPort->findData(channel.instrument->GetPortIndex()));
}

void CTrPlayCtrls::RefreshPrograms()
{
    const int nameSet = channel.instrument->IsDrum() ? NoDrumNames : midi->GetInstrumentList().GetNameTable();
    // The 128 names are built again only when another set applies, such as on a change between
    // drums and other instruments.
    if (std::exchange(programNameSet, nameSet) != nameSet) {
        QStringList names;
        for (int program = 0; program <= MostLevel; ++program)
            names.append(GetInstrumentName(program, nameSet).ToQString());
        cbInstrument->clear();
        cbInstrument->addItems(names);
    }
    cbInstrument->setCurrentIndex(channel.instrument->GetCurrentProgram());
}

// From the user

void CTrPlayCtrls::OnFaderMoved(mixer::Fader fader, int level)
{
    FaderControls& controls = faders[size_t(fader)];
    Act([&](CMidiInstrument& instrument) {
        // Only the first move stores a level, and it must do so before SetLevel. A drag from 100
        // over 90 to 80 keeps 100, to which undo returns.
        controls.levelBefore = controls.levelBefore.value_or(mixer::GetLevel(instrument, fader));
        mixer::SetLevel(instrument, fader, level);
    });
    // Keys and clicks beside the knob move it without holding it, so no release will follow, and
    // each such move is finished here as its own step.
    if (!controls.slider->isSliderDown())
        OnFaderLetGo(fader);
}

/// While it plays, levels go to the output only. Otherwise they go into the music too, a whole drag as one step.
void CTrPlayCtrls::OnFaderLetGo(mixer::Fader fader)
{
    // Taken out even if nothing is written, so that the next move starts from its own level. It is
    // empty when the knob was pressed and released without moving.
    const std::optional<int> before = std::exchange(faders[size_t(fader)].levelBefore, std::nullopt);
    Act([&](CMidiInstrument& instrument) {
        if (before && !midi->IsPlaying())
            mixer::WriteLevel(instrument, fader, *before);
    });
}

void CTrPlayCtrls::OnNameChosen()
{
    const QString name = cbPartName->currentText();
    // Without this, RefreshNames below would think that the user is still typing and leave the
    // field alone.
    cbPartName->lineEdit()->setModified(false);
    Act([&](CMidiInstrument&) {
        // A staff's name cannot be emptied here; RefreshNames then puts the old one back.
        const bool staffWouldBeNameless = name.isEmpty() && channel.track->GetStaff() != nullptr;
        if (!staffWouldBeNameless && name != channel.track->GetName().ToQString())
            mixer::Rename(*channel.track, name);
        RefreshNames(); // Enter comes here more than once, and the name may have got other capitals
    });
    if (window()->focusWidget() == cbPartName)
        window()->setFocus(); // it would keep the space bar
}

void CTrPlayCtrls::OnVoiceClicked()
{
    constexpr uint32_t ColouringMask = 3;
    constexpr uint32_t ByInstrument = 2;
    if (!IsInModel())
        return;
    // The colour is kept in the score's instrument table, so it needs a staff and a mode whose two
    // lowest bits are 2: 6 passes, 5 does not.
    if (channel.instrument->GetStaff() == nullptr ||
        (ProgramSettings().GetDword(app_setting::VoiceColourMode) & ColouringMask) != ByInstrument) {
        ShowMessageBox(window(), StringTableText(ColourNeedsPartMode), nullptr, box::Error);
        return;
    }
    // The dialog runs its own event loop, in which the strip may be deleted or follow another
    // channel. `alive` is tested before `channel` is read, as that is a member.
    const QPointer alive(this);
    const mixer::Channel asked = channel;
    CColorDialog dialog(channel.instrument->GetColour());
    if (dialog.RunModal() != answer::Ok || alive.isNull() || !(channel == asked))
        return;
    Act([&](CMidiInstrument& instrument) {
        std::vector<InstrumentEntry>& entries = midi->GetScore()->instrumentTable.entries;
        const auto index = size_t(instrument.GetStaff()->GetInstrumentIndex());
        // A negative index becomes huge as size_t and fails the bound. The exchange returns the
        // old colour, so choosing the same one again leaves the document unmodified.
        if (index < entries.size() && std::exchange(entries[index].colour, dialog.GetColour()) != dialog.GetColour())
            midi->GetDocument().SetModified(true);
    });
}

} // namespace vx
