#include "UI/Dialogs/Staves/CustTabDlg.h"

#include "MIDI/NoteNames.h"
#include "UI/Dialogs/Staves/TemplateNameDialogs.h"
#include "forms/ui_CCustTabDlg.h"

#include <QStringListModel>

#include <algorithm>

namespace vx {

namespace {

constexpr int FirstPitchList = 12101;
constexpr int FirstStringLabel = 12201;
constexpr int PitchOfNewString = 64;

constexpr int NameTimer = 1;
constexpr int NameDelayMilliseconds = 200; // lets the user run through a list without the name flickering

void KeepPlaceWhenHidden(QWidget& control)
{
    QSizePolicy policy = control.sizePolicy();
    policy.setRetainSizeWhenHidden(true);
    control.setSizePolicy(policy);
}

} // namespace

TabTuning InitTabTuning() { return {76, 71, 67, 62, 57, 52}; }

CCustTabDlg::CCustTabDlg(CWnd* parentWindow) : CDialog(parentWindow)
{
    SetSizePolicy(Size::Fixed, Size::Fixed);
    SetForm<Ui::CCustTabDlg>(*this, [this](Ui::CCustTabDlg& made) {
        form = &made;
        connect(form->numStringsUpdown, qOverload<int>(&QSpinBox::valueChanged), this, &CCustTabDlg::ShowStringRows);
        connect(form->loadTemplate, &QPushButton::clicked, this, &CCustTabDlg::OnLoadTemplate);
        connect(form->saveAsTemplate, &QPushButton::clicked, this, &CCustTabDlg::OnSaveTemplate);
    });
}

void CCustTabDlg::OnInitDialog()
{
    CDialog::OnInitDialog();
    templates.Load();
    PrepareStrings();
    ShowTuning(tuning);
}

QComboBox& CCustTabDlg::GetPitchList(int string)
{
    return static_cast<QComboBox&>(*GetDialogItemWidget(FirstPitchList + string));
}

/// All lists share one model, with the highest note first.
void CCustTabDlg::PrepareStrings()
{
    constexpr int LongestNoteName = 5;
    QStringList names;
    for (int pitch = TabTemplates::HighestPitch; pitch >= 0; --pitch)
        names.append(MidiNoteName(pitch).ToQString());
    auto* notes = new QStringListModel(names, GetWidget());

    for (int string = 0; string < TabTemplates::MostStrings; ++string) {
        QComboBox& list = GetPitchList(string);
        list.setSizeAdjustPolicy(QComboBox::AdjustToMinimumContentsLengthWithIcon);
        list.setMinimumContentsLength(LongestNoteName);
        list.setModel(notes);
        list.setCurrentIndex(TabTemplates::HighestPitch - PitchOfNewString);
        KeepPlaceWhenHidden(list);
        KeepPlaceWhenHidden(*GetDialogItemWidget(FirstStringLabel + string));
        connect(&list, qOverload<int>(&QComboBox::currentIndexChanged), this,
                [this] { StartTimer(NameTimer, NameDelayMilliseconds); });
    }
}

void CCustTabDlg::ShowTuning(const TabTuning& shown)
{
    const int count = std::min(int(shown.size()), TabTemplates::MostStrings);
    for (int string = 0; string < count; ++string)
        GetPitchList(string).setCurrentIndex(std::max(TabTemplates::HighestPitch - shown[size_t(string)], 0));
    form->numStringsUpdown->setValue(count);
    ShowStringRows();
}

TabTuning CCustTabDlg::GetShownTuning()
{
    TabTuning shown;
    for (int string = 0; string < form->numStringsUpdown->value(); ++string)
        shown.push_back(uint8_t(TabTemplates::HighestPitch - GetPitchList(string).currentIndex()));
    return shown;
}

void CCustTabDlg::ShowStringRows()
{
    for (int string = 0; string < TabTemplates::MostStrings; ++string) {
        const bool isUsed = string < form->numStringsUpdown->value();
        GetPitchList(string).setVisible(isUsed);
        GetDialogItemWidget(FirstStringLabel + string)->setVisible(isUsed);
    }
    UpdateTemplateName();
}

void CCustTabDlg::UpdateTemplateName()
{
    StopTimer(NameTimer);
    form->name->setText(templates.FindNameOf(GetShownTuning()).ToQString());
}

void CCustTabDlg::OnTimer(uint32_t) { UpdateTemplateName(); }

void CCustTabDlg::OnLoadTemplate()
{
    templates.Load();
    CLoadTemplateDlg choice(NamesOf(templates.GetTunings()), this);
    if (choice.RunModal() == answer::Ok && templates.GetTunings().count(choice.m_strName) != 0)
        ShowTuning(templates.GetTunings().at(choice.m_strName).pitches);
}

void CCustTabDlg::OnSaveTemplate()
{
    CSaveTemplateDlg question(NamesOf(templates.GetTunings()), this);
    if (question.RunModal() == answer::Ok && !templates.Save(question.m_strName, GetShownTuning()))
        CSaveTemplateDlg::ReportFailure(*this, templates.GetPath());
    UpdateTemplateName();
}

void CCustTabDlg::OnOK()
{
    StopTimer(NameTimer);
    tuning = GetShownTuning();
    CDialog::OnOK();
}

} // namespace vx
