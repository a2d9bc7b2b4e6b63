/*
 * Edits a metronome mark with a list of base notes, a spin box and a slider, and previews it in a
 * small drawn frame. A change of the number ends in SetTempo, which clamps it, stores it in mark,
 * and brings both number controls and the preview into line. A new base note first goes through
 * OnSelChangeBaseNote, which converts the number. The callback given to SetForm sets form, on
 * which SetTempo and TakeBaseNote depend.
 */
#include "UI/Dialogs/Document/TempoDlg.h"

#include "Framework/Dialogs/DataExchange.h"
#include "Framework/GDI/DC.h"
#include "Framework/WinApi/Numbers.h"
#include "Score/Chunks/Signs/TempoChange.h"
#include "Score/Drawing/ScoreFontSet.h"
#include "forms/ui_CTempoDlg.h"

#include <QSignalBlocker>

#include <algorithm>
#include <iterator>

namespace vx {

namespace {

constexpr int MarkFrame = 1088;
constexpr int SliderStep = 10;

struct BaseNote
{
    int32_t code;
    int32_t dots;
};

/// In the order of the form's list.
constexpr BaseNote BaseNotes[] = {
    {duration::Eighth, 0}, {duration::Quarter, 0}, {duration::Quarter, 1}, {duration::Half, 0}};
constexpr int OwnBaseNote = -1; // that of a mark for which the list has none: then it shows nothing

/// Writes numbers below the slider. Each stretch between two of them grows with the tempi that it stands for.
void AddScale(QHBoxLayout& scale)
{
    constexpr int Numbers[] = {30, 100, 200, 300};
    scale.setSpacing(0);
    for (size_t i = 0; i < std::size(Numbers); ++i) {
        auto* label = new QLabel(QString::number(Numbers[i]));
        const bool isLast = i + 1 == std::size(Numbers);
        // The ignored width hint keeps the text from affecting the proportions: the stretches are
        // 70, 100 and 100, and the last label takes only its own width.
        if (!isLast)
            label->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Preferred);
        scale.addWidget(label, isLast ? 0 : Numbers[i + 1] - Numbers[i]);
    }
}

} // namespace

void CTempoCtrl::SetMark(const MetronomeMark& newMark)
{
    mark = newMark;
    Invalidate();
}

void CTempoCtrl::OnDraw(CDC& device)
{
    constexpr ColorRef Paper = 0xECEEEE;
    constexpr int LineDistance = 12;
    const CRect area = GetClientArea();
    device.FillRectColor(area, Paper);
    ScoreFontSet fonts;
    fonts.SetFontScale(&device, LineDistance, LineDistance, 100);
    fonts.PutMetronomeMark(20, area.Height() / 2.0 + 2 * LineDistance, mark.baseNote, mark.dots, mark.tempo);
}

CTempoDlg::CTempoDlg(CWnd* parentWindow) : CDialog(parentWindow)
{
    SetSizePolicy(Size::Fixed, Size::Fixed);
    SetForm<Ui::CTempoDlg>(*this, [this](Ui::CTempoDlg& made) {
        form = &made;
        form->paintFrame->SetPaintWindow(&tempoCtrl);
        AddScale(*form->scale);
        form->spinBox->setRange(1, MostBeatsPerMinute);
        connect(form->spinBox, qOverload<int>(&QSpinBox::valueChanged), this, &CTempoDlg::SetTempo);
        connect(form->slider, &QSlider::valueChanged, this, [this](int position) { SetTempo(position * SliderStep); });
        connect(form->comboBox, qOverload<int>(&QComboBox::currentIndexChanged), this, &CTempoDlg::OnSelChangeBaseNote);
    });
}

void CTempoDlg::ExchangeData(DataExchangeContext& exchange) { DataExchangeBindControl(exchange, MarkFrame, tempoCtrl); }

void CTempoDlg::OnInitDialog()
{
    CDialog::OnInitDialog();
    const auto found = std::find_if(std::begin(BaseNotes), std::end(BaseNotes), [&](const BaseNote& note) {
        return note.code == mark.baseNote && note.dots == mark.dots;
    });
    const QSignalBlocker silence(form->comboBox);
    form->comboBox->setCurrentIndex(found == std::end(BaseNotes) ? OwnBaseNote : int(found - BaseNotes));
    // Going through SetTempo clamps a mark outside the range of the spin box as soon as the dialog
    // opens.
    SetTempo(mark.tempo);
}

void CTempoDlg::SetTempo(int tempo)
{
    mark.tempo = std::clamp(tempo, form->spinBox->minimum(), form->spinBox->maximum());
    // Without the blockers the slider would answer with its own coarser value: 124 puts it at (124
    // + 5) / 10 = 12, and its signal would set the tempo back to 120.
    const QSignalBlocker silentNumber(form->spinBox);
    const QSignalBlocker silentSlider(form->slider);
    form->spinBox->setValue(mark.tempo);
    form->slider->setValue((mark.tempo + SliderStep / 2) / SliderStep);
    tempoCtrl.SetMark(mark);
}

void CTempoDlg::TakeBaseNote()
{
    // With nothing chosen the mark keeps its own base note, and -1 must not reach the table as an
    // index.
    if (form->comboBox->currentIndex() == OwnBaseNote)
        return;
    const BaseNote& note = BaseNotes[form->comboBox->currentIndex()];
    mark.baseNote = note.code;
    mark.dots = note.dots;
}

void CTempoDlg::OnSelChangeBaseNote()
{
    // Taken before TakeBaseNote overwrites the mark. A quarter at 120 turns into a half at 60, as
    // the half lasts twice as long.
    const int32_t oldLength = DurationLength(mark.baseNote, mark.dots);
    TakeBaseNote();
    SetTempo(ScaleRounded(mark.tempo, oldLength, DurationLength(mark.baseNote, mark.dots)));
}

void CTempoDlg::OnOK()
{
    TakeBaseNote();
    CDialog::OnOK();
}

} // namespace vx
