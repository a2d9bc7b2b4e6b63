/*
 * Carries a range of bars between the form, where bars count from 1, and the model's play range,
 * where they count from 0. SetMidi loads the fields and sends them to the form; Apply reads the
 * form back, stores the range and rewinds. Play and Close go through Apply and do nothing more
 * when it fails, while Cancel sets the whole piece without reading the form.
 */
#include "UI/Console/MidiPlayRangeDialog.h"

#include "Framework/Dialogs/DataExchange.h"
#include "MIDI/Midi.h"
#include "MIDI/Playback/MidiPlaybackSession.h"
#include "UI/Console/Mixer.h"
#include "forms/ui_CMidiPlayRangeDialog.h"

#include <algorithm>

namespace vx {

CMidiPlayRangeDialog::CMidiPlayRangeDialog()
{
    SetSizePolicy(Size::Fixed, Size::Fixed);
    SetForm<Ui::CMidiPlayRangeDialog>(*this, [this](Ui::CMidiPlayRangeDialog& made) {
        form = &made;
        form->spinFrom->window()->setWindowFlag(Qt::Tool);
        connect(form->buttonFirst, &QToolButton::clicked, this, [this] { form->spinFrom->setValue(1); });
        connect(form->buttonLast, &QToolButton::clicked, this, [this] { form->spinTo->setValue(maximum); });
        connect(form->buttonPlay, &QPushButton::clicked, this, &CMidiPlayRangeDialog::OnPlay);
        connect(form->buttonCancel, &QPushButton::clicked, this, &CMidiPlayRangeDialog::OnCancelButton);
        connect(form->buttonClose, &QPushButton::clicked, this, [this] {
            if (Apply())
                OnClose();
        });
    });
}

void CMidiPlayRangeDialog::ExchangeData(DataExchangeContext& exchange)
{
    constexpr int FromSpin = 1168;
    constexpr int ToSpin = 1169;
    constexpr int LoopCheck = 1040;
    DataExchangeInt(exchange, FromSpin, from);
    DataExchangeInt(exchange, ToSpin, to);
    // By now from holds the newly read value, so it is the lower bound: with from at 5 in a piece
    // of 12 bars, to has to lie in 5 to 12.
    DataExchangeIntRange(exchange, to, from, maximum);
    DataExchangeCheck(exchange, LoopCheck, loop);
}

void CMidiPlayRangeDialog::SetMidi(CMidi* model)
{
    midi = model;
    if (midi == nullptr)
        return OnClose();
    // This comes first because it sets the maximum that limits both values below.
    FollowMeasureCount();
    const CMidi::PlayRange& range = midi->playRange;
    // The piece may have become shorter since: stored bars 3 to 20 in a piece of 10 give from 4
    // and to 10.
    from = range.wholePiece ? 1 : std::min(range.firstBar + 1, maximum);
    to = range.wholePiece ? maximum : std::clamp(range.lastBar + 1, from, maximum);
    loop = range.loop;
    ExchangeDialogData(false);
}

void CMidiPlayRangeDialog::FollowMeasureCount()
{
    // At least 1 even without a model or bars, so that the clamp in SetMidi never gets an upper
    // bound below its lower one.
    maximum = std::max(midi != nullptr ? midi->GetMeasureCount() : 0, 1);
    form->spinFrom->setMaximum(maximum);
    form->spinTo->setMaximum(maximum);
}

bool CMidiPlayRangeDialog::Apply()
{
    if (midi == nullptr || !ExchangeDialogData(true))
        return false;
    // Bars 3 to 5 of 10 are stored as 2 and 4. A range that covers everything is marked as the
    // whole piece, and SetMidi then shows it up to the last bar even if bars have been added.
    midi->playRange = {from - 1, to - 1, from == 1 && to == maximum, loop};
    midi->GetPlaybackSession(); // it tells the consoles of the new start
    midi->ResetPlayback();
    mixer::ForgetCursor(*midi);
    return true;
}

void CMidiPlayRangeDialog::OnPlay()
{
    // Asked before Apply, since that resets playback.
    const bool wasPlaying = midi != nullptr && midi->IsPlaying();
    if (Apply() && !wasPlaying)
        midi->Play();
}

void CMidiPlayRangeDialog::OnCancelButton()
{
    if (midi != nullptr) {
        midi->playRange = {0, maximum - 1, true, false};
        midi->ResetPlayback();
        mixer::ForgetCursor(*midi);
    }
    OnClose();
}

} // namespace vx
