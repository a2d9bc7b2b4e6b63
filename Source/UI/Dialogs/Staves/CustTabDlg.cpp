/*
 * Edits a tuning as a number of strings and one list of pitches for each. Every list has the
 * highest pitch at row 0, so row and pitch turn into each other by subtracting from HighestPitch.
 * ShowTuning fills the controls and GetShownTuning reads them back. Changes to them lead to
 * UpdateTemplateName, which looks for a template with the shown tuning: a new number of strings at
 * once, a new pitch after a short timer. The public tuning is the input before the dialog runs and
 * the result after OK.
 */
#include "UI/Dialogs/Staves/CustTabDlg.h"

#include "MIDI/NoteNames.h"
#include "UI/Dialogs/Staves/TemplateNameDialogs.h"
#include "forms/ui_CCustTabDlg.h"

#include <QStringListModel>

#include <algorithm>

namespace vx {

namespace {

constexpr int PitchOfNewString = 64;

constexpr int NameTimer = 1;
constexpr int NameDelayMilliseconds = 200; // lets the user run through a list without the name flickering

// The dialog has a fixed size, and hidden strings must keep their room so that the others don't
// move when the number changes.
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
        // Index 0 is string 1. ShowStringRows goes through all MostStrings entries, so a larger
        // constant needs more pairs here, or the added entries would be null pointers.
        strings = {{
            {made.stcString1, made.cmbString1},   {made.stcString2, made.cmbString2},
            {made.stcString3, made.cmbString3},   {made.stcString4, made.cmbString4},
            {made.stcString5, made.cmbString5},   {made.stcString6, made.cmbString6},
            {made.stcString7, made.cmbString7},   {made.stcString8, made.cmbString8},
            {made.stcString9, made.cmbString9},   {made.stcString10, made.cmbString10},
            {made.stcString11, made.cmbString11}, {made.stcString12, made.cmbString12},
            {made.stcString13, made.cmbString13}, {made.stcString14, made.cmbString14},
            {made.stcString15, made.cmbString15}, {made.stcString16, made.cmbString16},
            {made.stcString17, made.cmbString17}, {made.stcString18, made.cmbString18},
            {made.stcString19, made.cmbString19}, {made.stcString20, made.cmbString20},
        }};
        connect(form->numStringsUpdown, qOverload<int>(&QSpinBox::valueChanged), this, &CCustTabDlg::ShowStringRows);
        connect(form->loadTemplate, &QPushButton::clicked, this, &CCustTabDlg::OnLoadTemplate);
        connect(form->saveAsTemplate, &QPushButton::clicked, this, &CCustTabDlg::OnSaveTemplate);
    });
}

void CCustTabDlg::OnInitDialog()
{
    CDialog::OnInitDialog();
    templates.Load();
    // The lists need their rows before ShowTuning can choose one, and the templates must be loaded
    // because it ends by looking up the name.
    PrepareStrings();
    ShowTuning(tuning);
}

/// All lists share one model.
void CCustTabDlg::PrepareStrings()
{
    constexpr int LongestNoteName = 5;
    QStringList names;
    // Goes downwards, so the row of a pitch is HighestPitch minus the pitch.
    for (int pitch = TabTemplates::HighestPitch; pitch >= 0; --pitch)
        names.append(MidiNoteName(pitch).ToQString());
    auto* notes = new QStringListModel(names, GetWidget());

    for (const auto& [label, pitches] : strings) {
        // The width comes from a fixed number of characters instead of the longest item.
        pitches->setSizeAdjustPolicy(QComboBox::AdjustToMinimumContentsLengthWithIcon);
        pitches->setMinimumContentsLength(LongestNoteName);
        pitches->setModel(notes);
        pitches->setCurrentIndex(TabTemplates::HighestPitch - PitchOfNewString);
        KeepPlaceWhenHidden(*pitches);
        KeepPlaceWhenHidden(*label);
        // Connected after the first row was set, so preparing the lists starts no timer.
        connect(pitches, qOverload<int>(&QComboBox::currentIndexChanged), this,
                [this] { StartTimer(NameTimer, NameDelayMilliseconds); });
    }
}

void CCustTabDlg::ShowTuning(const TabTuning& shown)
{
    // A tuning with more strings than there are rows is cut off.
    const size_t count = std::min(shown.size(), strings.size());
    for (size_t string = 0; string < count; ++string)
        strings[string].pitches->setCurrentIndex(std::max(TabTemplates::HighestPitch - shown[string], 0));
    form->numStringsUpdown->setValue(int(count));
    // setValue sends no signal when the number stays the same, so the rows and the name are
    // updated here in any case.
    ShowStringRows();
}

TabTuning CCustTabDlg::GetShownTuning()
{
    TabTuning shown;
    // Reads only the strings in use. The hidden ones keep a pitch that must not get into the
    // tuning.
    for (int string = 0; string < form->numStringsUpdown->value(); ++string)
        shown.push_back(uint8_t(TabTemplates::HighestPitch - strings[size_t(string)].pitches->currentIndex()));
    return shown;
}

void CCustTabDlg::ShowStringRows()
{
    for (int string = 0; string < TabTemplates::MostStrings; ++string) {
        const bool isUsed = string < form->numStringsUpdown->value();
        strings[size_t(string)].label->setVisible(isUsed);
        strings[size_t(string)].pitches->setVisible(isUsed);
    }
    UpdateTemplateName();
}

void CCustTabDlg::UpdateTemplateName()
{
    // Makes the timer fire once for a change, and drops a pending one when the name is updated for
    // another reason.
    StopTimer(NameTimer);
    form->name->setText(templates.FindNameOf(GetShownTuning()).ToQString());
}

void CCustTabDlg::OnTimer(uint32_t) { UpdateTemplateName(); }

void CCustTabDlg::OnLoadTemplate()
{
    // Read again, so that the choice shows the templates as they are stored now.
    templates.Load();
    CLoadTemplateDlg choice(NamesOf(templates.GetTunings()), this);
    // The name is looked up first, so that at() is reached only with one that exists.
    if (choice.RunModal() == answer::Ok && templates.GetTunings().count(choice.m_strName) != 0)
        ShowTuning(templates.GetTunings().at(choice.m_strName).pitches);
}

void CCustTabDlg::OnSaveTemplate()
{
    CSaveTemplateDlg question(NamesOf(templates.GetTunings()), this);
    if (question.RunModal() == answer::Ok && !templates.Save(question.m_strName, GetShownTuning()))
        CSaveTemplateDlg::ReportFailure(*this, templates.GetPath());
    // A template that was just saved now gives the shown tuning its name.
    UpdateTemplateName();
}

void CCustTabDlg::OnOK()
{
    // No name is needed any more once the dialog closes. The public tuning is written only here,
    // so Cancel leaves the caller's value as it was.
    StopTimer(NameTimer);
    tuning = GetShownTuning();
    CDialog::OnOK();
}

} // namespace vx
