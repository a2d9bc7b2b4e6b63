/*
 * Lets the user choose which music is transposed and how, and leaves the options and measures for
 * the caller after OK. The old clef and key describe the music in range, the picks what the user
 * wants, and the difference of the keys becomes the change. A new range or part goes through
 * OnChooseRange, which refreshes the old values, and ShowPick, which sets up the scroll bar, to
 * OnPick, which reads the bar back and updates the preview. Settings have to be loaded before the
 * controls are connected, and OnOK checks, reads and saves in that order.
 */
#include "UI/Dialogs/Layout/TransposeDlg.h"

#include "Framework/Core/StringTable.h"
#include "Framework/Dialogs/DataExchange.h"
#include "Framework/GDI/DC.h"
#include "Resources/ResourceTables.h"
#include "Score/Chunks/Signs/ClefKinds.h"
#include "Score/Chunks/Signs/KeySignatureChunk.h"
#include "Score/Drawing/ScoreFontSet.h"
#include "Score/Drawing/StaffSymbols.h"
#include "Score/Measure.h"
#include "Score/ProgramSettings.h"
#include "Score/Staff.h"
#include "Score/StaffNames.h"
#include "Score/System.h"
#include "Score/SystemManager.h"
#include "UI/ScoreView/ScoreSelection.h"
#include "forms/ui_CTransposeDlg.h"

#include <algorithm>

namespace vx {

namespace {

constexpr int MostKeySigns = CKeySignatureChunk::MaxCount;

/// All that notes with pitches can stand in.
std::vector<int> ListOfferedClefs()
{
    // The scroll bar's position is an index in this list, so the order of ClefKinds is the order
    // in which the user passes the clefs.
    std::vector<int> offered;
    for (const ClefKind& clef : ClefKinds) {
        if (clef.HasPitches())
            offered.push_back(clef.kind);
    }
    return offered;
}

// Without a clef at position 0, or with one that has no pitches, the treble clef stands in. So the
// result is a kind that ShowPick can look up among the offered clefs.
int PickableClefOf(const CMeasure& measure)
{
    const CClefChunk* clef = measure.GetClefAt(0);
    return clef != nullptr && GetClefKind(clef->GetKind()).HasPitches() ? clef->GetKind() : CClefChunk::Treble;
}

/// In the order of their bits in the setting.
std::array<QCheckBox*, 5> KeptOptionsOf(const Ui::CTransposeDlg& form)
{
    // The first box is bit 0, so the first and the last together are stored as 1 + 16 = 17.
    // LoadSettings and SaveSettings both walk this order; another one would give stored bits to
    // the wrong boxes.
    return {form.checkBoxEnharmonic, form.checkBoxAdjustStems, form.checkBoxTransposeSymbols,
            form.checkBoxAskForNewChord, form.checkBoxMoveRests};
}

/// Staves of the same name are numbered from the top: scores without printed names often have four "PianoR".
QStringList ListPartNames(const CSystemManager& manager)
{
    QStringList names, numbered;
    for (const auto& staff : manager.GetStaves())
        names.append(GetNameForLists(*staff).ToQString());
    // The result keeps one entry for each staff in the order of the manager, because the dialog
    // turns a list index back into a staff index. Flute, PianoR, PianoR become Flute, PianoR 1,
    // PianoR 2: up to the third entry the name occurs twice.
    for (int index = 0; index < names.size(); ++index) {
        const QString& name = names[index];
        const bool isUnique = names.count(name) == 1;
        // Both arguments go into one call of arg, so a staff name that itself contains a place
        // marker such as %2 is not filled in.
        numbered.append(
            isUnique ? name : QStringLiteral("%1 %2").arg(name, QString::number(names.mid(0, index + 1).count(name))));
    }
    return numbered;
}

} // namespace

void CThumbKey::Show(TransposeOptions::ChangeKind newKind, int newClef, int newKey)
{
    kind = newKind;
    clef = newClef;
    key = newKey;
    Invalidate();
}

void CThumbKey::OnDraw(CDC& device)
{
    constexpr ColorRef Paper = 0xFFFFFF, Chosen = 0, Faint = 0xC0C0C0;
    constexpr int Space = 10;
    constexpr int ClefX = 10, KeyX = 60, SignWidth = 12;
    if (kind == TransposeOptions::Pitch)
        return;
    const CRect area = GetClientArea();
    // Steps count upward from the bottom line, two to a space. Step 4 is the middle of the area;
    // with a space of 10, step 0 lies 20 below it and step 8 lies 20 above.
    const auto yOfStep = [&](int step) { return area.Height() / 2 + (4 - step) * Space / 2; };
    device.FillRectColor(area, Paper);
    for (int line = 0; line < CMeasure::DefaultLineCount; ++line)
        device.FillAreaColor(2, yOfStep(2 * line), area.Width() - 4, 1, Faint);

    ScoreFontSet fonts;
    fonts.SetFontScale(&device, Space, Space, 100);
    const ClefKind& look = GetClefKind(clef);
    // A clef with an octave digit is put together from its plain glyph and the digits, whose
    // offsets count in staff spaces. Any other clef is drawn with its own glyph.
    const OctaveClef* octave = FindOctaveClef(look.glyph);
    device.SetTextColour(kind == TransposeOptions::Clef ? Chosen : Faint);
    fonts.PutClef(int(octave != nullptr ? octave->plain : look.glyph), false, ClefX, yOfStep(look.line));
    if (octave != nullptr)
        fonts.PutText(ClefX + octave->right * Space, yOfStep(look.line) + octave->down * Space, ScoreFont::OctaveDigit,
                      octave->digits);
    device.SetTextColour(kind == TransposeOptions::Key ? Chosen : Faint);
    // The clef decides at which steps the signs stand, and the sign of the key decides between
    // flats and sharps. A key of -3 draws three flats, at x = 60, 72 and 84.
    const auto& steps = CClefChunk::GetKeySignaturePositions(CClefChunk::Kind(clef), key < 0);
    for (int sign = 0; sign < std::abs(key); ++sign)
        fonts.PutAccidental(KeyX + sign * SignWidth, yOfStep(steps[size_t(sign)]),
                            key < 0 ? CKeySignatureChunk::Flats : CKeySignatureChunk::Sharps, false);
}

// The picks are copied from oldClef and oldKey, which works because members are initialised in the
// order of their declaration, and the header declares the old values first.
CTransposeDlg::CTransposeDlg(const CMeasure& model, const ScoreSelection& selection, CWnd* parentWindow)
    : CDialog(parentWindow), manager(model.GetStaff().GetManager()), selected(selection.measures),
      offeredClefs(ListOfferedClefs()), model(model), oldClef(PickableClefOf(model)), oldKey(FindKeyOfMusic(model)),
      clefPick(oldClef), keyPick(oldKey), modelPart(model.GetStaffIndex() + 1)
{
    SetForm<Ui::CTransposeDlg>(
        *this, [this, first = selection.FirstBarIndex(), last = selection.LastBarIndex()](Ui::CTransposeDlg& made) {
            form = &made;
            form->framePreview->SetPaintWindow(&thumb);
            form->comboBoxPart->addItems(ListPartNames(manager));

            const int lastBar = manager.GetSystemCount() - 1;
            // The fields show bar numbers, while the selection and the manager count bars by index
            // from 0. CollectMeasures translates the numbers back.
            const auto numberOf = [&](int bar) { return manager.GetSystem(bar)->GetBarNumber(); };
            form->spinBoxMeasureFrom->setRange(numberOf(0), numberOf(lastBar));
            form->spinBoxMeasureThrough->setRange(numberOf(0), numberOf(lastBar));
            // Without a selection the indices of its first and last bar are not used, and the
            // fields span the whole score.
            form->spinBoxMeasureFrom->setValue(numberOf(selected.empty() ? 0 : first));
            form->spinBoxMeasureThrough->setValue(numberOf(selected.empty() ? lastBar : last));
            form->radioButtonSelected->setEnabled(!selected.empty());
            (selected.empty() ? form->radioButtonEntire : form->radioButtonSelected)->setChecked(true);
            // These calls set check boxes whose toggled signal leads to EnableControls. While
            // nothing is connected yet, filling the form sets off no handler.
            LoadSettings();
            ConnectControls();
        });
}

void CTransposeDlg::ConnectControls()
{
    connect(form->buttonGroupChange, &QButtonGroup::idClicked, this, &CTransposeDlg::OnChangeKind);
    connect(form->scrollBar, &QScrollBar::valueChanged, this, &CTransposeDlg::OnPick);
    connect(form->buttonGroupRange, &QButtonGroup::idClicked, this, &CTransposeDlg::OnChooseRange);
    for (const QSpinBox* number : {form->spinBoxMeasureFrom, form->spinBoxMeasureThrough})
        connect(number, qOverload<int>(&QSpinBox::valueChanged), this, &CTransposeDlg::OnChooseRange);
    connect(form->checkBoxMoveNotes, &QCheckBox::toggled, this, &CTransposeDlg::EnableControls);
    connect(form->checkBoxTransposeSymbols, &QCheckBox::toggled, this, &CTransposeDlg::EnableControls);
    // idClicked reports clicks and not setChecked, so a direction that comes from the settings
    // leaves the flag false. OnOK relies on this.
    connect(form->buttonGroupMoveNotes, &QButtonGroup::idClicked, this, [this] { asksForOctave = true; });
    connect(form->comboBoxPart, qOverload<int>(&QComboBox::currentIndexChanged), this, &CTransposeDlg::OnChoosePart);
}

void CTransposeDlg::OnInitDialog()
{
    CDialog::OnInitDialog();
    // This has to come before OnChooseRange, which depends on the kind of change and on the part
    // that are set here.
    OnChangeKind();
    OnChooseRange();
    // The tabs have measured their pages while those had no texts, and nothing tells them before the window is shown.
    const QList<QLayout*> layouts = GetWidget()->findChildren<QLayout*>();
    // The list has parents before their children. Going backwards activates the inner layouts
    // first, so that the outer ones measure with sizes that are already right.
    std::for_each(layouts.rbegin(), layouts.rend(), [](QLayout* layout) {
        layout->invalidate();
        layout->activate();
    });
}

void CTransposeDlg::ExchangeData(DataExchangeContext& exchange)
{
    constexpr int PreviewFrame = 1088;
    constexpr int ThroughNumber = 1172;
    DataExchangeBindControl(exchange, PreviewFrame, thumb);
    // The local number serves the check alone; CollectMeasures reads the field itself.
    int32_t through = form->spinBoxMeasureThrough->value();
    DataExchangeInt(exchange, ThroughNumber, through);
    // The lower bound is the first number of the range, so 9 through 5 does not pass. With another
    // choice of range the two fields do not matter and are not compared.
    if (form->radioButtonMeasure->isChecked())
        DataExchangeIntRange(exchange, through, form->spinBoxMeasureFrom->value(),
                             form->spinBoxMeasureThrough->maximum());
}

// The choices

void CTransposeDlg::OnChangeKind()
{
    // The index of the checked button is cast to the enumeration, so the buttons must stand in the
    // order of its values. The kind is set first because everything below reads it.
    options.changeKind = TransposeOptions::ChangeKind(form->radioButtonChangeClef->GetCheckedIndex());
    {
        // Unblocked, the signal would reach OnChoosePart, which would record this default as the
        // user's own choice and keep it for the other kinds too.
        const QSignalBlocker silence(form->comboBoxPart);
        form->comboBoxPart->setCurrentIndex(
            userPart.value_or(options.changeKind == TransposeOptions::Clef ? modelPart : 0));
    }
    ShowPick();
    EnableControls();
}

void CTransposeDlg::ShowPick()
{
    {
        // Sharps lie upward, where the positions of a scroll bar are smaller.
        const QSignalBlocker silence(form->scrollBar);
        const bool picksClef = options.changeKind == TransposeOptions::Clef;
        const int lastClef = int(offeredClefs.size()) - 1;
        const auto pick = std::find(offeredClefs.begin(), offeredClefs.end(), clefPick);
        // setRange may clamp the old value and report it. With signals on, OnPick would take a
        // position that was meant for the former kind as a new pick.
        form->scrollBar->setRange(picksClef ? 0 : -MostKeySigns, picksClef ? lastClef : MostKeySigns);
        form->scrollBar->setPageStep(picksClef ? lastClef / 2 : MostKeySigns);
        // Keys are negated: three sharps stand at -3. OnPick undoes this, so its call below gets
        // back the pick that was put in here.
        form->scrollBar->setValue(picksClef ? int(pick - offeredClefs.begin()) : -keyPick);
    }
    OnPick();
}

void CTransposeDlg::OnPick()
{
    // Both lists run in fifths, and the relative minor lies three further up, hence three names
    // more than there are major keys. Key 0 finds C at index 7 and A at index 10. A translation
    // has to keep the number and order of the names, as they are split at spaces.
    constexpr int FifthsToRelativeMinor = 3;
    const bool picksClef = options.changeKind == TransposeOptions::Clef;
    if (picksClef)
        clefPick = offeredClefs[form->scrollBar->value()];
    else
        keyPick = -form->scrollBar->value();
    // The preview combines the new clef with the key of the music, or the new key with its clef.
    const int key = picksClef ? oldKey : keyPick;
    thumb.Show(options.changeKind, picksClef ? clefPick : oldClef, key);

    //: The names of notes in fifths, for the keys from seven flats to seven sharps
    const QStringList tonics = tr("Cb Gb Db Ab Eb Bb F C G D A E B F# C# G# D# A#").split(QLatin1Char(' '));
    //: The same for minor keys, whose names some languages write in small letters
    const QStringList minorTonics =
        tr("Cb Gb Db Ab Eb Bb F C G D A E B F# C# G# D# A#", "minor").split(QLatin1Char(' '));
    form->labelMajor->setText(tr("%1 Major").arg(tonics.value(key + MostKeySigns)));
    form->labelMinor->setText(tr("%1 Minor").arg(minorTonics.value(key + MostKeySigns + FifthsToRelativeMinor)));
}

void CTransposeDlg::OnChoosePart()
{
    userPart = form->comboBoxPart->currentIndex();
    OnChooseRange();
}

/// Instruments that transpose have keys of their own, and later measures may have others. The new key is that of the
/// chosen music, whatever the user has looked at when he opened the dialog. A clef that he sees while he chooses the
/// part is the one that he wants: its own would change nothing.
void CTransposeDlg::OnChooseRange()
{
    // The model remains the reference for a selection, and also when the range holds no measures,
    // as while its first number is still greater than its last.
    const CMeasure* now = &model;
    if (const std::vector<CMeasure*> chosen = CollectMeasures();
        !form->radioButtonSelected->isChecked() && !chosen.empty()) {
        // Otherwise the bar of the model is taken if it lies in the range, or else the nearest
        // end: a model at index 12 with a range of 3 to 8 gives 8. Front and back are the ends
        // because CollectMeasures goes bar by bar.
        const int bar = form->radioButtonEntire->isChecked() // A score is in the key with which it begins.
                            ? 0
                            : std::clamp(model.GetIndex(), chosen.front()->GetIndex(), chosen.back()->GetIndex());
        const int part = form->comboBoxPart->currentIndex();
        now = manager.GetSystem(bar)->GetMeasure(part == 0 ? model.GetStaffIndex() : part - 1);
    }
    // A pick that still equals the old value moves along; one that the user has changed stays.
    // From old 0 and pick 0, a value of -3 makes both -3; with pick 2 only the old one changes,
    // and the key change becomes 5. The comparison must come before old is overwritten.
    const auto follow = [](int& old, int& pick, int value) {
        pick = pick == old ? value : pick;
        old = value;
    };
    follow(oldKey, keyPick, FindKeyOfMusic(*now));
    if (options.changeKind == TransposeOptions::Clef)
        oldClef = PickableClefOf(*now);
    else
        follow(oldClef, clefPick, PickableClefOf(*now));
    ShowPick();
    EnableControls();
}

// Disabled controls keep their values, and ReadControls reads them whatever the kind is. The list
// of voices is the exception and is reset below.
void CTransposeDlg::EnableControls()
{
    const auto enable = [](bool on, std::initializer_list<QWidget*> controls) {
        for (QWidget* control : controls)
            control->setEnabled(on);
    };
    const TransposeOptions::ChangeKind kind = options.changeKind;
    enable(kind != TransposeOptions::Pitch, {form->labelMajor, form->labelMinor, form->scrollBar});
    enable(kind == TransposeOptions::Clef, {form->label_9, form->spinBoxNOctaves});
    enable(kind == TransposeOptions::Key, {form->checkBoxMoveNotes});
    enable(kind == TransposeOptions::Key && form->checkBoxMoveNotes->isChecked(),
           {form->radioButtonMoveClosest, form->radioButtonMoveUp, form->radioButtonMoveDown});
    enable(kind == TransposeOptions::Pitch, {form->groupBox_4});
    enable(form->checkBoxTransposeSymbols->isChecked(), {form->checkBoxAskForNewChord});

    enable(form->radioButtonMeasure->isChecked(), {form->spinBoxMeasureFrom, form->spinBoxMeasureThrough});
    enable(!form->radioButtonSelected->isChecked(), {form->comboBoxPart});
    const bool offersVoices = kind == TransposeOptions::Pitch && form->comboBoxPart->currentIndex() != 0;
    enable(offersVoices, {form->comboBoxPartVoice});
    // CollectMeasures and ReadControls look at the voice without asking for the kind. One left
    // over here would still limit the change and keep ossias out.
    if (!offersVoices)
        form->comboBoxPartVoice->setCurrentIndex(0);
}

// The result, and the settings

void CTransposeDlg::OnOK()
{
    if (!ExchangeDialogData(true))
        return;
    ReadControls();
    SaveSettings();
    // With the key unchanged, a direction counts only if the user has clicked it in this dialog.
    // It is dropped after saving, so that the stored direction survives for the next time.
    if (options.keyChange == 0 && !asksForOctave)
        options.moveNotes = MoveNotes::Not;
    CDialog::OnOK();
}

void CTransposeDlg::ReadControls()
{
    options.clef = clefPick;
    options.octaves = form->spinBoxNOctaves->value();
    // Counted in fifths, sharps positive: from two sharps to one flat is -3.
    options.keyChange = keyPick - oldKey;
    options.moveNotes = !form->checkBoxMoveNotes->isChecked()    ? MoveNotes::Not
                        : form->radioButtonMoveUp->isChecked()   ? MoveNotes::Up
                        : form->radioButtonMoveDown->isChecked() ? MoveNotes::Down
                                                                 : MoveNotes::Closest;
    options.semitones = form->spinBoxNSteps->value();
    // The first entry stands for all voices and becomes -1; the first voice becomes 0.
    options.voice = form->comboBoxPartVoice->currentIndex() - 1;
    options.strategy = SpellingStrategy(form->comboBoxStrategy->currentIndex());
    options.adjustStems = form->checkBoxAdjustStems->isChecked();
    options.moveRests = form->checkBoxMoveRests->isChecked();
    options.transposeSymbols = form->checkBoxTransposeSymbols->isChecked();
    askForChord = form->checkBoxAskForNewChord->isChecked();
    measures = form->radioButtonSelected->isChecked() ? selected : CollectMeasures();
}

std::vector<CMeasure*> CTransposeDlg::CollectMeasures() const
{
    // Null leaves that end of the range open, so that without a range of bars the loop runs from
    // bar 0 to the last one.
    const auto barOf = [&](const QSpinBox& number) {
        return form->radioButtonMeasure->isChecked() ? manager.FindBarByNumber(number.value()) : nullptr;
    };
    const CSystem *from = barOf(*form->spinBoxMeasureFrom), *through = barOf(*form->spinBoxMeasureThrough);
    while (through != nullptr && through->GetNextSystem() != nullptr &&
           through->GetNextSystem()->GetBarNumber() == through->GetBarNumber()) // the other half of it, behind a repeat
        through = through->GetNextSystem();
    const int last = through != nullptr ? through->GetIndex() : manager.GetSystemCount() - 1;
    const CStaff* part = manager.GetStaff(form->comboBoxPart->currentIndex() - 1); // null for all of them
    const bool isOneVoice = form->comboBoxPartVoice->currentIndex() != 0;
    std::vector<CStaff*> staves; // What a player may play instead, and his cues, go along with his part.
    // For a clef or a single voice the list stays empty, and isChosen accepts the part's own staff
    // alone.
    if (part != nullptr && options.changeKind != TransposeOptions::Clef && !isOneVoice)
        staves = part->CollectWithOssias();
    const auto isChosen = [&](const CStaff& staff) {
        return part == nullptr || &staff == part || std::find(staves.begin(), staves.end(), &staff) != staves.end();
    };
    std::vector<CMeasure*> chosen;
    // The outer loop goes over the bars, which keeps the result in their order for OnChooseRange.
    // If the first bar lies behind the last, the result is empty.
    for (int bar = from != nullptr ? from->GetIndex() : 0; bar <= last; ++bar) {
        for (const auto& measure : manager.GetSystem(bar)->GetMeasures())
            if (isChosen(measure->GetStaff()))
                chosen.push_back(measure.get());
    }
    return chosen;
}

void CTransposeDlg::LoadSettings()
{
    const IPropertiesOwner& settings = ProgramSettings();
    int32_t bits = settings.GetInt(app_setting::TransposeOptions);
    for (QCheckBox* option : KeptOptionsOf(*form)) {
        option->setChecked((bits & 1) != 0);
        bits >>= 1;
    }
    // For Closest and Not, neither of the two buttons below is switched on, and the form's preset
    // choice stays.
    const auto direction = MoveNotes(settings.GetInt(app_setting::TransposeMoveNotes));
    form->checkBoxMoveNotes->setChecked(direction != MoveNotes::Not);
    form->radioButtonMoveUp->setChecked(direction == MoveNotes::Up);
    form->radioButtonMoveDown->setChecked(direction == MoveNotes::Down);
    form->spinBoxNSteps->setValue(settings.GetInt(app_setting::TransposeSemitones));
    // An octave was for one part. With the next change of a clef it would move music that shall sound as before.
    form->spinBoxNOctaves->setValue(0);
    // The clamp keeps a stored value outside 0 and 1 from leaving the list with nothing chosen.
    form->comboBoxStrategy->setCurrentIndex(std::clamp(settings.GetInt(app_setting::TransposeStrategy), 0, 1));
}

// Takes the check boxes from the form but the other values from options, so ReadControls has to
// run first.
void CTransposeDlg::SaveSettings() const
{
    IPropertiesOwner& settings = ProgramSettings();
    int32_t bits = 0;
    int place = 0;
    for (const QCheckBox* option : KeptOptionsOf(*form))
        bits |= int32_t(option->isChecked()) << place++;
    settings.SetInt(app_setting::TransposeOptions, bits);
    settings.SetInt(app_setting::TransposeKind, options.changeKind);
    settings.SetInt(app_setting::TransposeMoveNotes, int32_t(options.moveNotes));
    settings.SetInt(app_setting::TransposeSemitones, options.semitones);
    settings.SetInt(app_setting::TransposeStrategy, int32_t(options.strategy));
}

} // namespace vx
