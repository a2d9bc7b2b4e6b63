/*
 * Keeps any number of transport panels, in the floating window and on the ribbon, in step with one
 * model. ConnectWidget enters each panel in a list; from then on its signals lead to BendTempo or
 * SeekToMeasure, and SetMidi and ShowSessionPosition write ranges and position back to all of
 * them. That way back is silent, or showing a position would itself become a seek. The list does
 * not own the panels: one that has been destroyed reads as null and is skipped.
 */
#include "UI/Console/MiniConsole.h"

#include "Framework/Commands/VXQtActionManager.h"
#include "Framework/Windows/LambdaEventFilter.h"
#include "MIDI/Midi.h"
#include "MIDI/Playback/MidiPlaybackSession.h"
#include "MIDI/Timer/Timer16.h"
#include "Resources/Commands.h"
#include "Score/ProgramSettings.h"
#include "UI/Console/Mixer.h"
#include "UI/Console/ToolWindow.h"
#include "UI/Controls/VXToolBoxSlider.h"
#include "UI/Controls/VXToolBtn.h"
#include "UI/Theme/Theme.h"
#include "forms/ui_CVXMiniConsole.h"

#include <QHBoxLayout>
#include <QSignalBlocker>
#include <QSpinBox>
#include <QTimer>

#include <algorithm>

namespace vx {

namespace {

// Letting go puts the slider back in the middle, where BendTempo works out 100 for both factors,
// the unbent tempo.
class CVXMiniConsoleSlider : public CVXToolBoxSlider
{
public:
    void OnLeftButtonUp(uint32_t flags, CPoint point) override
    {
        SetValue((minimum + maximum) / 2);
        CVXToolBoxSlider::OnLeftButtonUp(flags, point);
    }
};

/// At either end of the slider the music is three times as slow, or as fast.
void BendTempo(int sliderValue)
{
    constexpr int Centre = CVXMiniConsoleWidget::TempoCentre;
    // Both are percentages, and at most one of them differs from 100. Multiplying before the
    // integer division keeps the fine steps: slider value 40 gives 100 + 200 * 10 / 50 = 140 for
    // slower, and value 100 gives 300 for faster.
    const uint32_t slower = 100 + 200 * std::max(Centre - sliderValue, 0) / Centre;
    const uint32_t faster = 100 + 200 * std::max(sliderValue - Centre, 0) / Centre;
    // Neither factor exceeds 300, so each fits in 12 bits and the two do not overlap.
    MidiMessage16(sequencer::Command(sequencer::SetTempoScale, faster << 12 | slower), sequencer::Now);
}

} // namespace

CVXMiniConsoleWidget::CVXMiniConsoleWidget(QWidget* parent)
    : QWidget(parent), sliderMeasure(new CVXToolBoxSlider), spinBox(new QSpinBox)
{
    setFixedSize(190, 45);

    auto* transport = new QHBoxLayout;
    transport->setSpacing(0);
    // The buttons carry just their command ids; nothing is connected to them here.
    for (const CommandId command :
         {commands::MiniConsoleToBeginning, commands::MiniConsolePlayPause, commands::MiniConsoleStop})
        transport->addWidget(new CVXToolBtn({29, 27}, int(command), nullptr));
    auto* sliderTempo = new CVXMiniConsoleSlider;
    sliderTempo->setObjectName(QStringLiteral("sliderTempo"));
    sliderTempo->setToolTip(tr("Slower or faster, while you hold it"));
    sliderTempo->Setup(int(FaderImages::Tempo), {29, 20}, {98, 26});
    transport->addStretch();
    transport->addWidget(sliderTempo);

    sliderMeasure->setObjectName(QStringLiteral("sliderMeasure"));
    sliderMeasure->Setup(int(FaderImages::Position), {14, 14}, {148, 14});
    spinBox->setToolTip(tr("Measure"));
    spinBox->setAccessibleName(spinBox->toolTip());
    spinBox->setButtonSymbols(QAbstractSpinBox::NoButtons);
    spinBox->setAlignment(Qt::AlignCenter);
    spinBox->setFocusPolicy(Qt::ClickFocus);
    // Otherwise typing 12 would report 1 first and then 12, and so seek twice.
    spinBox->setKeyboardTracking(false);
    spinBox->setFixedSize(36, 18);
    spinBox->setStyleSheet(QStringLiteral("QSpinBox { color: black; background: white; font-size: 9pt; }"
                                          "QSpinBox:disabled { color: grey; background: transparent; }"));
    auto* position = new QHBoxLayout;
    position->setSpacing(0);
    position->addWidget(sliderMeasure);
    position->addStretch();
    position->addWidget(spinBox);

    auto* rows = new QVBoxLayout(this);
    rows->setSpacing(0);
    rows->setContentsMargins({});
    rows->addLayout(transport);
    rows->addLayout(position);

    connect(sliderTempo, &CVXToolBoxSlider::ValueChanged, this, [this](int, int value) { emit tempoChanged(value); });
    connect(sliderMeasure, &CVXToolBoxSlider::ValueChanged, this,
            [this](int, int time) { emit measureTimeChanged(time); });
    connect(spinBox, qOverload<int>(&QSpinBox::valueChanged), this, &CVXMiniConsoleWidget::measureNumberChanged);
    auto* filter = new LambdaEventFilter(spinBox);
    filter->SetHandler(QEvent::FocusIn, [this](QObject*, QEvent*) {
        // With the spin box as its context, the call is dropped if the spin box is destroyed
        // first.
        QTimer::singleShot(0, spinBox, &QSpinBox::selectAll); // after the click has put the cursor somewhere
        return false;
    });
    spinBox->installEventFilter(filter);
    // The field would keep the space bar, which is what the user presses next.
    connect(spinBox, &QSpinBox::editingFinished, spinBox, &QWidget::clearFocus);
}

void CVXMiniConsoleWidget::SetTimeRange(int minimum, int maximum)
{
    // The value is not adjusted to the new limits here, so SetMidi lets a new position follow.
    sliderMeasure->minimum = minimum;
    sliderMeasure->maximum = maximum;
    sliderMeasure->update();
}

void CVXMiniConsoleWidget::SetMeasureRange(int minimum, int maximum)
{
    // A narrower range can change the value, and the signal for that would come back as a seek.
    const QSignalBlocker silence(spinBox);
    spinBox->setRange(minimum, maximum);
}

void CVXMiniConsoleWidget::SetPosition(int time, int measureNumber)
{
    sliderMeasure->SetValue(time, true);
    const QSignalBlocker silence(spinBox);
    spinBox->setValue(measureNumber);
}

CVXMiniConsole::CVXMiniConsole()
{
    SetSizePolicy(Size::Fixed, Size::Fixed);
    SetForm<Ui::CVXMiniConsole>(*this, [this](Ui::CVXMiniConsole& form) {
        MakeToolWindow(*form.widget->window());
        ConnectWidget(*form.widget);
    });
}

CVXMiniConsoleWidget* CVXMiniConsole::CreateConsoleWidget()
{
    auto* panel = new CVXMiniConsoleWidget;
    ConnectWidget(*panel);
    return panel;
}

void CVXMiniConsole::ConnectWidget(CVXMiniConsoleWidget& panel)
{
    panels.emplace_back(&panel);
    connect(&panel, &CVXMiniConsoleWidget::tempoChanged, this, &BendTempo);
    connect(&panel, &CVXMiniConsoleWidget::measureNumberChanged, this, [this](int bar) { SeekToMeasure(bar - 1); });
    // The slider gives a time, but playback moves to the bar that contains it.
    connect(&panel, &CVXMiniConsoleWidget::measureTimeChanged, this, [this](int time) {
        if (midi != nullptr)
            SeekToMeasure(midi->TimeToMeasureBeatTick(time).bar);
    });
    // Brings the new panel up to date with the present model, or disables it when there is none.
    SetMidi(midi);
}

// The position

void CVXMiniConsole::SetMidi(CMidi* model)
{
    midi = model;
    const bool hasBars = midi != nullptr && midi->GetMeasureCount() > 0;
    const int32_t first = hasBars ? midi->GetPlayRangeStart() : 0;
    // One tick before the end, so that the last bar is found and not the one after it. An end of
    // 7680 gives 7679. The outer max keeps the range from turning round when the end is not past
    // the start.
    const int32_t last = hasBars ? std::max(first, std::min(midi->GetPlayRangeEnd(), midi->GetEndTime()) - 1) : 0;
    // Without bars the answer is 1, which leaves the spin box a range of 1 to 1.
    const auto barAt = [&](int32_t time) { return hasBars ? midi->TimeToMeasureBeatTick(time).bar + 1 : 1; };
    for (CVXMiniConsoleWidget* panel : panels)
        if (panel != nullptr) {
            panel->setEnabled(midi != nullptr);
            panel->SetTimeRange(first, last);
            panel->SetMeasureRange(barAt(first), barAt(last));
        }
    // After the ranges, because a spin box cuts its value to the limits it has at that moment.
    ShowSessionPosition();
}

void CVXMiniConsole::ShowSessionPosition()
{
    // There may be no session yet; the panels then show time 0 and bar 1. A negative position is
    // shown as 0.
    const CMidiPlaybackSession* session = midi != nullptr ? midi->FindPlaybackSession() : nullptr;
    const int32_t time = session != nullptr ? std::max(session->GetPosition(), 0) : 0;
    const int bar = session != nullptr ? midi->TimeToMeasureBeatTick(time).bar : 0;
    for (CVXMiniConsoleWidget* panel : panels)
        if (panel != nullptr)
            panel->SetPosition(time, bar + 1);
}

// The index counts from 0. While the music plays, or without a model, the request is ignored.
void CVXMiniConsole::SeekToMeasure(int index)
{
    if (midi != nullptr && !midi->IsPlaying())
        mixer::Seek(*midi, midi->MeasureBeatTickToTime({index}));
}

// The floating window

bool CVXMiniConsole::IsVisible() const { return GetWidget() != nullptr && GetWidget()->isVisible(); }

void CVXMiniConsole::SetVisible(bool visible)
{
    // The form is made when the window is first shown. If that fails nothing is stored, and the
    // ribbon panels stay as they are.
    if (visible == IsVisible() || (GetWidget() == nullptr && !CreateForm()))
        return;
    if (visible) {
        const std::vector<uint8_t> saved = ProgramSettings().GetBinary(app_setting::MiniConsoleGeometry);
        hasPlace = RestoreGeometry(QByteArray(reinterpret_cast<const char*>(saved.data()), int(saved.size())));
    }
    else {
        // Before hiding, since StoreGeometry does nothing for an invisible window.
        StoreGeometry();
    }
    GetWidget()->setVisible(visible);
    ProgramSettings().SetBool(app_setting::MiniConsoleVisible, visible); // at once: the program may end without a word
    // Panels elsewhere get the opposite state. The window's own panel is left out, or it would be
    // hidden inside the window just shown.
    for (CVXMiniConsoleWidget* panel : panels)
        if (panel != nullptr && panel->window() != GetWidget())
            panel->setVisible(!visible);
    GetAcceleratorManager().ScheduleUpdate();
}

void CVXMiniConsole::StoreGeometry() const
{
    // A window that was never given a place is not saved, so HasPlace stays false the next time as
    // well.
    if (!IsVisible() || !hasPlace)
        return;
    const QByteArray geometry = SaveGeometry();
    ProgramSettings().SetBinary(app_setting::MiniConsoleGeometry, {geometry.begin(), geometry.end()});
}

void CVXMiniConsole::ShowFloating(QPoint corner)
{
    // First, because this makes the form and restores the saved place, which the corner then
    // replaces.
    SetVisible(true);
    MoveWithinScreen(*GetWidget(), corner);
    hasPlace = true;
}

} // namespace vx
