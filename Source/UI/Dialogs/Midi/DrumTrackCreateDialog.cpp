/*
 * Turns the percussion notes of a range of bars into a drum pattern and stores it for the user.
 * The lists are filled when the dialog opens, and UpdateRanges keeps the range of bars within the
 * part of the chosen track. OK checks the name, asks before it overwrites, collects the notes and
 * saves; a failure in any of these leaves the dialog open. The two free functions report their own
 * failures, so a caller has only to stop when they return false.
 */
#include "UI/Dialogs/Midi/DrumTrackCreateDialog.h"

#include "Framework/Core/FrameworkState.h"
#include "Framework/Core/StringTable.h"
#include "MIDI/Drums/DrumData.h"
#include "MIDI/Midi.h"
#include "MIDI/MidiPart.h"
#include "MIDI/MidiTrack.h"
#include "Resources/ResourceTables.h"
#include "forms/ui_CDrumTrackCreateDialog.h"

#include <algorithm>

namespace vx {

namespace {

constexpr TextId PatternNeedsName = 61467;
constexpr TextId OverwritePattern = 61468;
constexpr TextId NoDrumNotes = 61469;
constexpr TextId AllTracks = 61478;

// Its result is fixed, so that a check can show its message and fail in a single return statement.
bool Refuse(const CString& reason)
{
    MessageBoxText(reason, box::Error);
    return false;
}

} // namespace

// A built-in pattern is always found first, and would hide one of the user's with its name. In the list of another
// language both would have one name.
bool CheckDrumPatternName(const CString& name)
{
    // This test has to come first, since the next one reads the first character.
    if (name.IsEmpty())
        return Refuse(StringTableText(PatternNeedsName));
    if (!CDrumData::IsValidName(name) || name[0] == '.')
        return Refuse(QObject::tr("The name of a pattern cannot begin with a dot or contain a slash."));
    const std::vector<CString> builtIn = ListDrumPatterns(DrumSource::BuiltIn);
    if (std::any_of(builtIn.begin(), builtIn.end(),
                    [&](const CString& own) { return name == own || name == ShownDrumPatternName(own); }))
        return Refuse(QObject::tr("A built-in pattern has this name. Please choose another one."));
    return true;
}

bool SaveDrumPattern(const CDrumData& pattern)
{
    // The message is built and shown only when Save has returned false.
    return pattern.Save() ||
           Refuse(
               QObject::tr("The pattern cannot be saved as %1.").arg(pattern.SourcePath(DrumSource::User).ToQString()));
}

CDrumTrackCreateDialog::CDrumTrackCreateDialog(const CMidi& midi, CWnd* parentWindow)
    : CDialog(parentWindow), midi(midi)
{
    SetHeightPolicy(Size::Fixed);
    SetForm<Ui::CDrumTrackCreateDialog>(*this, [this](Ui::CDrumTrackCreateDialog& made) {
        form = &made;
        connect(made.btnGenerate, &QPushButton::clicked, this, &CDrumTrackCreateDialog::OnOK);
    });
}

void CDrumTrackCreateDialog::OnInitDialog()
{
    CDialog::OnInitDialog();
    for (const CMidiTrack* track : midi.CollectTracks())
        form->comboBoxTrack->addItem(track->GetDisplayName(false).ToQString());
    // This row follows the tracks, so its index equals their number. With three tracks it is row
    // 3, which GetChosenTrack turns into null.
    form->comboBoxTrack->addItem(StringTableText(AllTracks).ToQString());
    form->comboBoxTrack->setCurrentIndex(form->comboBoxTrack->count() - 1);
    for (int index = 0; index < DrumStyleCount; ++index)
        form->comboBoxStyle->addItem(DrumStyleName(index).ToQString());
    form->comboBoxStyle->setCurrentIndex(style < DrumStyleCount ? style : 0);
    form->lineEditName->setText(name.ToQString());
    // The maximum has to be set before the length, because a spin box clamps a value to the range
    // it has at that moment.
    UpdateRanges();
    form->spinBoxLength->setValue(length);

    connect(form->comboBoxTrack, qOverload<int>(&QComboBox::currentIndexChanged), this, [this] { UpdateRanges(); });
    connect(form->spinBoxBegMeasure, qOverload<int>(&QSpinBox::valueChanged), this, [this] { UpdateRanges(); });
}

CMidiTrack* CDrumTrackCreateDialog::GetChosenTrack() const
{
    const std::vector<CMidiTrack*> tracks = midi.CollectTracks();
    // With no row selected the index is -1, which becomes a huge number here and so also gives
    // null.
    const auto row = static_cast<size_t>(form->comboBoxTrack->currentIndex());
    return row < tracks.size() ? tracks[row] : nullptr;
}

void CDrumTrackCreateDialog::UpdateRanges()
{
    // For all tracks the first part sets the number of bars. Without a part, or with an empty one,
    // it counts as one bar.
    const CMidiPart* part = GetChosenTrack() != nullptr ? &GetChosenTrack()->GetPart() : midi.GetPart(0);
    const int bars = part == nullptr ? 1 : std::max(part->GetSystemCount(), 1);
    // The first bar is limited before the length, as the new maximum may lower its value, on which
    // the length depends. With 16 bars and a start at bar 5, at most 16 - 5 + 1 = 12 remain.
    form->spinBoxBegMeasure->setMaximum(bars);
    form->spinBoxLength->setMaximum(bars - form->spinBoxBegMeasure->value() + 1);
}

void CDrumTrackCreateDialog::OnOK()
{
    CDrumData pattern(form->lineEditName->text().trimmed());
    if (!CheckDrumPatternName(pattern.name))
        return;
    if (pattern.UserFileExists() &&
        MessageBoxText(StringTableText(OverwritePattern), box::YesNo | box::Question) != answer::Yes)
        return;
    pattern.style = static_cast<uint8_t>(form->comboBoxStyle->currentIndex());
    // The box counts bars from 1, the pattern from 0.
    pattern.AddNotesOf(midi, GetChosenTrack(), form->spinBoxBegMeasure->value() - 1, form->spinBoxLength->value());
    if (!(pattern.HasEvents() ? SaveDrumPattern(pattern) : Refuse(StringTableText(NoDrumNotes))))
        return;
    // Set only after the pattern is saved, so a refused OK leaves both members as they were.
    name = pattern.name;
    style = pattern.style;
    CDialog::OnOK();
}

} // namespace vx
