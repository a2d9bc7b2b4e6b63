/*
 * Shows the mixer and transport of one CMidi in a tool window and passes the user's changes back
 * to it. SetMidi chooses the model, makes the window when it is first needed, and shows or hides
 * it. Refresh is the way from model to controls: it rebuilds the strips if the channels differ,
 * then updates values, transport and position. The other way, controls call the mixer functions
 * and then TellChange, while transport buttons post commands. Since both ways meet in the same
 * sliders, their signals are blocked whenever the model sets them.
 */
#include "UI/Console/MidiConsole.h"

#include "App/Vexmora4App.h"
#include "Framework/Commands/VXQtActionManager.h"
#include "MIDI/Events/MidiMetaEvents.h"
#include "MIDI/Midi.h"
#include "MIDI/Playback/MidiPlaybackSession.h"
#include "Resources/Commands.h"
#include "Score/ProgramSettings.h"
#include "UI/Console/ToolWindow.h"
#include "UI/Theme/StyleSheets.h"
#include "UI/Theme/Theme.h"
#include "forms/ui_CMidiConsole.h"

#include <QApplication>
#include <QPainter>
#include <QPointer>
#include <QScreen>
#include <QScrollBar>
#include <QSignalBlocker>

#include <algorithm>
#include <cmath>

namespace vx {

namespace {

constexpr uint32_t ConsoleHeaderImages = 647970;
constexpr uint32_t ConsoleRewindImages = 647971;
constexpr uint32_t ConsoleStopImages = 647972;
constexpr uint32_t ConsolePlayImages = 647973;

// One for each strip_column, in its order. MakeHeader widens a column whose heading needs more.
constexpr StripWidths LeastStripWidths = {34, 34, 150, 40, 40, 30, 170, 30, 30, 130, 130, 44};
// Limits the height that BuildStrips gives the window, not the height to which the user may drag
// it.
constexpr int MostStripsInSight = 10;
constexpr int TitleBarHeight = 40; // at the most

/// `rest` is how it looks while the pointer is elsewhere.
void SkinConsoleButton(QToolButton& button, uint32_t images, VisualState rest = VisualState::Normal)
{
    const auto image = [&](VisualState state) { return GetCurrentTheme().GetCommandImage(images, state); };
    // A button that rests in another state gets no image for hovering, so Play keeps its pressed
    // look under the pointer while music plays.
    const QString sheet = MakeToolButtonImageStyleSheet(image(rest), image(VisualState::Pressed),
                                                        rest == VisualState::Normal ? image(VisualState::Hover) : 0,
                                                        image(VisualState::Disabled));
    // ShowTransportState comes here at every refresh, and setting a style sheet makes Qt style the
    // button anew even if nothing has changed.
    if (button.styleSheet() != sheet)
        button.setStyleSheet(sheet);
}

/// Frames the control that has the keys: in their own colours, most of them would not show it. Goes with the control.
class FocusMark : public QWidget
{
public:
    explicit FocusMark(QWidget& control) : QWidget(&control)
    {
        // The mark covers the whole control, which would otherwise get no more clicks.
        setAttribute(Qt::WA_TransparentForMouseEvents);
        resize(control.size());
        show();
    }

protected:
    void paintEvent(QPaintEvent*) override
    {
        QPainter painter(this);
        painter.setPen(GetCurrentTheme().GetColor(ThemeColorRole::Highlight));
        // A thin pen draws the right and bottom edges one pixel outside the rectangle, where the
        // widget would cut them off.
        painter.drawRect(rect().adjusted(0, 0, -1, -1));
    }
};

void MarkFocusIn(QWidget& window)
{
    // The window is the context, so the connection ends with it. The mark is a child of its
    // control and may be deleted along with it; QPointer then becomes null, and the next delete
    // does nothing.
    QObject::connect(qApp, &QApplication::focusChanged, &window,
                     [&window, mark = QPointer<QWidget>()](QWidget*, QWidget* control) mutable {
                         delete mark;
                         // The window itself gets no frame, nor does a control of another window;
                         // the old mark has gone by then in either case.
                         if (control != nullptr && control != &window && window.isAncestorOf(control))
                             mark = new FocusMark(*control);
                     });
}

/// It runs the command for the active document, which is the one that the console shows.
void BindConsoleButton(QToolButton& button, CommandId command)
{
    const QAction* action = GetAcceleratorManager().FindAction(int(command));
    // Read once here, because the signal below tells only of later changes. Without an action the
    // button stays disabled.
    button.setEnabled(action != nullptr && action->isEnabled());
    if (action == nullptr)
        return;
    QObject::connect(action, &QAction::changed, &button, [&button, action] { button.setEnabled(action->isEnabled()); });
    // Takes just the command's number along and looks at no state of the console.
    QObject::connect(&button, &QToolButton::clicked, [command] { GetAcceleratorManager().PostCommand(int(command)); });
}

} // namespace

CMidiConsole::CMidiConsole()
{
    SetForm<Ui::CMidiConsole>(*this, [this](Ui::CMidiConsole& made) {
        form = &made;
        MakeToolWindow(*form->header->window());
        // A click anywhere leaves the keys with the window, where the space bar plays. Only Tab leads to the controls.
        form->header->window()->setFocusPolicy(Qt::ClickFocus);
        form->header->window()->setFocus();
        MarkFocusIn(*form->header->window());
        for (QToolButton* button : {form->btnTempo, form->btnRestoreDefault})
            button->setStyleSheet(GetCurrentTheme().MakeToolButtonColorStyleSheet());
        SkinConsoleButton(*form->btnRewind, ConsoleRewindImages);
        SkinConsoleSlider(*form->sliderVol);
        SkinConsoleSlider(*form->sliderPosition);
        FillTranspositions(*form->comboBoxTransposition);
        // Has to come before ConnectControls, which connects the lock button that is made here.
        MakeHeader();
        ConnectControls();
    });
}

QToolButton* CMidiConsole::MakeHeaderButton(const char* objectName, const QString& toolTip)
{
    // Made without a parent: it belongs to the heading once MakeHeader adds it to a layout there.
    auto* button = new QToolButton;
    button->setObjectName(QLatin1String(objectName));
    button->setToolTip(toolTip);
    button->setFixedSize(26, 18);
    button->setFocusPolicy(Qt::TabFocus);
    SkinConsoleButton(*button, ConsoleHeaderImages);
    return button;
}

void CMidiConsole::MakeHeader()
{
    // Only marked for translation here. The text is looked up when the label is made, under the
    // same context name, and the order must be that of strip_column.
    static constexpr const char* Titles[strip_column::Count] = {
        QT_TRANSLATE_NOOP("CMidiConsole", "Track"),      QT_TRANSLATE_NOOP("CMidiConsole", "Voice"),
        QT_TRANSLATE_NOOP("CMidiConsole", "Part Name"),  QT_TRANSLATE_NOOP("CMidiConsole", "Chan."),
        QT_TRANSLATE_NOOP("CMidiConsole", "Port"),       QT_TRANSLATE_NOOP("CMidiConsole", "Lock"),
        QT_TRANSLATE_NOOP("CMidiConsole", "Instrument"), QT_TRANSLATE_NOOP("CMidiConsole", "Mute"),
        QT_TRANSLATE_NOOP("CMidiConsole", "Solo"),       QT_TRANSLATE_NOOP("CMidiConsole", "Volume"),
        QT_TRANSLATE_NOOP("CMidiConsole", "Balance"),    QT_TRANSLATE_NOOP("CMidiConsole", "Transp."),
    };
    // Columns without a button stay null, which the loop below checks.
    std::array<QToolButton*, strip_column::Count> buttons{};
    buttons[strip_column::Name] = partNameButton =
        MakeHeaderButton("btnPartName", QCoreApplication::translate("CMidiConsole", "System Manager"));
    buttons[strip_column::Port] =
        MakeHeaderButton("btnPort", QCoreApplication::translate("CMidiConsole", "MIDI devices"));
    buttons[strip_column::Lock] = lockButton =
        MakeHeaderButton("btnLock", QCoreApplication::translate("CMidiConsole", "Keep all ports and channels"));
    // A click then switches it, and the clicked signal carries the new state to
    // SetNativeDeviceFlag.
    lockButton->setCheckable(true);
    BindConsoleButton(*partNameButton, commands::SystemManager);
    BindConsoleButton(*buttons[strip_column::Port], commands::PlaybackSetup);

    for (size_t column = 0; column < headings.size(); ++column) {
        headings[column] = new QWidget;
        auto* line = new QHBoxLayout(headings[column]);
        line->setContentsMargins({});
        line->setSpacing(2);
        line->setAlignment(Qt::AlignCenter);
        line->addWidget(new QLabel(QCoreApplication::translate("CMidiConsole", Titles[column])));
        if (buttons[column] != nullptr)
            line->addWidget(buttons[column]);
        // The strips are made with these same widths later, so that their controls stand below the
        // headings.
        widths[column] = std::max(LeastStripWidths[column], headings[column]->sizeHint().width());
    }
    LayOutStrip(*form->header, headings, widths);
}

void CMidiConsole::ConnectControls()
{
    BindConsoleButton(*form->btnTempo, commands::DefaultTempo);
    BindConsoleButton(*form->btnRewind, commands::Rewind);
    BindConsoleButton(*form->btnPlay, commands::PlayPause);
    BindConsoleButton(*form->btnStop, commands::Stop);

    // Wraps what a control does to the model. The model is looked up at the time of the signal, so
    // connections made once serve whichever model is shown, and without one nothing happens.
    const auto change = [this](auto action) {
        return [this, action](int value) {
            if (midi == nullptr)
                return;
            action(value);
            TellChange();
        };
    };
    connect(form->btnRestoreDefault, &QToolButton::clicked, this,
            change([this](int) { mixer::RestoreDefaults(*midi); }));
    connect(lockButton, &QToolButton::clicked, this, change([this](bool on) { midi->SetNativeDeviceFlag(on); }));
    connect(form->sliderVol, &QSlider::valueChanged, this,
            change([this](int percent) { mixer::SetMasterVolume(*midi, percent); }));
    // The activated signal comes from the user's choice and not from setCurrentIndex, so Refresh
    // can set the box without changing the model.
    connect(form->comboBoxTransposition, qOverload<int>(&QComboBox::activated), this, change([this](int index) {
                mixer::SetMasterTransposition(*midi, form->comboBoxTransposition->itemData(index).toInt());
            }));

    // The slider does not track: its value changes when the knob is let go.
    const auto onQuarter = [this](int time) { return time - time % midi->GetDivision(); };
    // While the knob is dragged, only the bar and beat follow. With 480 ticks to the quarter, time
    // 1000 shows the place of 960.
    connect(form->sliderPosition, &QSlider::sliderMoved, this, [this, onQuarter](int time) {
        if (midi != nullptr)
            ShowTime(onQuarter(time));
    });
    // Keys and clicks beside the knob change the value as well, and so seek at once. The check for
    // a model in the wrapper comes before onQuarter uses it.
    connect(form->sliderPosition, &QSlider::valueChanged, this,
            change([this, onQuarter](int time) { mixer::Seek(*midi, onQuarter(time)); }));
}

void CMidiConsole::TellChange() const
{
    // The callback may be empty.
    if (changed)
        changed();
}

// The window

void CMidiConsole::SetMidi(CMidi* model)
{
    // The same model again changes nothing here, not even the display; that is what Refresh is
    // for.
    if (model == midi)
        return;
    if (GetWidget() == nullptr) {
        CreateForm();
        RouteQtEvents({QEvent::Move});
    }
    midi = model;
    GetAcceleratorManager().ScheduleUpdate();
    if (midi == nullptr) {
        // The strips were set to follow the former model, so they go along with it.
        KeepStrips(0);
        return GetWidget()->hide();
    }

    midi->UpdateInstrumentAssignment();
    if (!midi->IsPlaying())
        mixer::ReadStartLevels(*midi); // also while a fader is held: that was for the former model
    Refresh();
    // A window already in sight stays where the user has put it when the model changes. The stored
    // place counts only when it appears.
    if (!GetWidget()->isVisible()) {
        MoveWithinScreen(*GetWidget(), {ProgramSettings().GetInt(app_setting::ConsoleLeft),
                                        ProgramSettings().GetInt(app_setting::ConsoleTop)});
        GetWidget()->show();
    }
}

void CMidiConsole::Cancel()
{
    // A model without a score is handed to the command that makes one, unless the program runs
    // silently. This must be asked before SetMidi lets go of the model.
    if (midi != nullptr && midi->GetScore() == nullptr && (TheApp().modeFlags & mode::Silent) == 0)
        GetAcceleratorManager().PostCommand(commands::MidiToScore);
    SetMidi(nullptr);
}

void CMidiConsole::OnMove(int, int)
{
    if (!GetWidget()->isVisible()) // A window manager may take its frame away when the window hides.
        return;
    // SetMidi reads these back when it shows the window again.
    ProgramSettings().SetInt(app_setting::ConsoleLeft, GetWidget()->x());
    ProgramSettings().SetInt(app_setting::ConsoleTop, GetWidget()->y());
}

// The strips

void CMidiConsole::KeepStrips(size_t count)
{
    // Only shortens the list, from its end; BuildStrips adds what is lacking. The last strip is
    // still needed in the body, so it leaves the list afterwards.
    for (; strips.size() > count; strips.pop_back()) {
        form->stripLayout->removeWidget(strips.back());
        strips.back()->Retire();
    }
}

/// Making a strip takes far longer than giving it another channel, as when the user goes from window to window.
void CMidiConsole::BuildStrips(const std::vector<mixer::Channel>& channels)
{
    const bool hasScore = midi->GetScore() != nullptr;
    // A copy, so that the lock column gets its width back for the next model with a score.
    StripWidths shown = widths;
    if (!hasScore)
        shown[strip_column::Lock] = 0;
    // True when the lock column is about to appear or disappear. It must be asked before
    // setVisible below changes the answer.
    if (headings[strip_column::Lock]->isHidden() == hasScore)
        KeepStrips(0); // these have another column or one less
    partNameButton->setVisible(hasScore);
    headings[strip_column::Lock]->setVisible(hasScore);

    KeepStrips(channels.size());
    while (strips.size() < channels.size()) {
        auto* strip = new CTrPlayCtrls(shown);
        QPalette shades = strip->palette();
        // The number of strips made so far is the row of this one, so shades alternate from the
        // first row on, and strips that are kept already have the right one.
        shades.setColor(QPalette::Window,
                        GetCurrentTheme().GetColor(strips.size() % 2 == 0 ? ThemeColorRole::ConsoleRowEven
                                                                          : ThemeColorRole::ConsoleRowOdd));
        strip->setPalette(shades);
        strip->setAutoFillBackground(true);
        connect(strip, &CTrPlayCtrls::Changed, this, &CMidiConsole::TellChange);
        form->stripLayout->addWidget(strip);
        strips.push_back(strip);
    }
    // Strips that were kept are given their new channels here too.
    for (size_t row = 0; row < strips.size(); ++row)
        strips[row]->Follow(*midi, channels[row]);

    // It is as wide as a strip, and may be dragged as high as all of them. On a narrow screen it scrolls sideways.
    QWidget& window = *GetWidget();
    // The band of controls lies directly in the window, or else inside something that scrolls;
    // then the window keeps its width and needs room for the horizontal bar.
    const bool scrolls = form->band->parentWidget() != &window;
    const int rowHeight = strips.empty() ? 0 : strips.front()->sizeHint().height();
    const int band = form->band->sizeHint().height() + form->header->sizeHint().height() + form->rule->height();
    const int sideways = scrolls ? form->scrollArea->horizontalScrollBar()->sizeHint().height() : 0;
    // Room for the band, the header and one strip, or more if the contents demand it.
    const int least = std::max(band + rowHeight, form->band->parentWidget()->minimumSizeHint().height()) + sideways;
    const int count = int(strips.size());
    const int width =
        std::max(form->band->sizeHint().width(),
                 form->header->sizeHint().width() + form->scrollArea->verticalScrollBar()->sizeHint().width());
    window.setFixedWidth(scrolls ? window.width() : width);
    window.setMinimumHeight(least);
    // Not less than the minimum, which can be the larger one when there are few strips or none.
    window.setMaximumHeight(std::max(least, band + rowHeight * count + sideways));
    // With a band of 100, rows of 30 and 16 strips, the window opens 400 high and can be dragged
    // to 580.
    const int wanted = band + rowHeight * std::min(count, MostStripsInSight) + sideways;
    // Comes after the limits, because Qt fits a new size into those in force. The title bar is not
    // part of this height and needs its own room on the screen.
    window.resize(window.width(), std::min(wanted, window.screen()->availableSize().height() - TitleBarHeight));
}

// From the model

void CMidiConsole::RefreshAfterEdit()
{
    // While a fader is held or music plays, the start levels are not read again; the display is
    // refreshed all the same.
    const bool isDragged = std::any_of(strips.begin(), strips.end(), std::mem_fn(&CTrPlayCtrls::IsBeingDragged));
    if (midi != nullptr && !midi->IsPlaying() && !isDragged)
        mixer::ReadStartLevels(*midi);
    Refresh();
}

void CMidiConsole::Refresh()
{
    if (midi == nullptr)
        return;
    const std::vector<mixer::Channel> channels = mixer::ListChannels(*midi);
    const auto isShownBy = [](const mixer::Channel& channel, const CTrPlayCtrls* strip) {
        return strip->GetChannel() == channel;
    };
    // Lists of different length count as different. An empty one is built each time, since two
    // empty lists would pass as equal and the headings and window size would not be set.
    if (strips.empty() || !std::equal(channels.begin(), channels.end(), strips.begin(), strips.end(), isShownBy))
        BuildStrips(channels);
    for (CTrPlayCtrls* strip : strips)
        strip->Refresh();

    // Sends toggled but not clicked, so the model is not told its own state.
    lockButton->setChecked(midi->GetNativeDeviceFlag());
    // A transposition that the box does not offer gives -1, which leaves it blank.
    form->comboBoxTransposition->setCurrentIndex(form->comboBoxTransposition->findData(midi->GetMasterTranspose()));
    const int percent = mixer::GetMasterVolume(*midi);
    // Otherwise setValue would send the volume back to the model and report a change that nobody
    // made.
    const QSignalBlocker silentVolume(form->sliderVol);
    form->sliderVol->setValue(percent);
    form->labelVolValue->setText(QStringLiteral("%1%").arg(percent));

    const QSignalBlocker silentPosition(form->sliderPosition);
    const int32_t start = std::max(midi->GetPlayRangeStart(), 0);
    // The last place is one tick before the end. Where start and end are both 0, this would be -1,
    // so the start is the least.
    form->sliderPosition->setRange(start, std::max(start, std::min(midi->GetPlayRangeEnd(), midi->GetEndTime()) - 1));
    form->sliderPosition->setSingleStep(midi->GetDivision());
    // Eight quarters, which are two bars in 4/4.
    form->sliderPosition->setPageStep(8 * midi->GetDivision());
    ShowTransportState();
    // The range must be set by now, because the slider forces its value into it.
    ShowPlaybackPosition();
}

void CMidiConsole::ShowTransportState()
{
    // Uses the model without a check, so callers must have one, as Refresh does.
    const bool plays = midi->IsPlaying();
    const bool pauses = midi->IsPlaybackIdle();
    // This is only the look; whether a click does anything depends on the action that the button
    // is bound to.
    SkinConsoleButton(*form->btnStop, ConsoleStopImages, plays || pauses ? VisualState::Normal : VisualState::Disabled);
    SkinConsoleButton(*form->btnPlay, ConsolePlayImages,
                      plays    ? VisualState::Pressed
                      : pauses ? VisualState::Hover
                               : VisualState::Normal);

    const CMidiPlaybackSession* session = midi->FindPlaybackSession();
    // The session's tempo counts only while it plays or pauses. Otherwise the tempo written at its
    // position is shown, or the default if there is none.
    const bool hasBegun = session != nullptr && session->GetTempo() > 0 && (plays || pauses);
    constexpr double MicrosecondsInMinute = 60e6;
    const CMidiTempo* written = midi->FindTempoAt((session != nullptr ? session->GetPosition() : 0) + 1);
    const int32_t tempo = hasBegun             ? session->GetTempo()
                          : written != nullptr ? written->GetMicroseconds()
                                               : CMidiTempo::DefaultMicroseconds;
    // 500000 microseconds for a quarter give 120 in the minute. A tempo of 0 is raised to 1 so as
    // not to divide by it.
    form->labelTempoValue->setNum(int(std::lround(MicrosecondsInMinute / std::max(tempo, 1))));
}

void CMidiConsole::ShowPlaybackPosition()
{
    // A knob that the user holds must not be pulled back to the playing position.
    if (midi == nullptr || form->sliderPosition->isSliderDown())
        return;
    const CMidiPlaybackSession* session = midi->FindPlaybackSession();
    // Without this, every step of the playback would seek to where it already is.
    const QSignalBlocker silence(form->sliderPosition);
    form->sliderPosition->setValue(session != nullptr ? session->GetPosition() : 0);
    // Takes the value back from the slider, which has kept it within its range, so that knob and
    // text agree.
    ShowTime(form->sliderPosition->value());
}

void CMidiConsole::ShowTime(int32_t time)
{
    const BarBeatTick place = midi->TimeToMeasureBeatTick(time);
    // Bars and beats count from 0 in the model and from 1 for the reader: bar 4, beat 0 appears as
    // 5:1.
    form->labelMeasureBeatValue->setText(QStringLiteral("%1:%2").arg(place.bar + 1).arg(place.beat + 1));
}

} // namespace vx
