/*
 * Gathers what the user wants done to a staff and returns it as StaffChanges; the staff itself is
 * only read. The constructor takes starting values from the staff, and ProposeTablature can preset
 * a change to tablature. Refresh and OnOK first copy the controls into the members through
 * ExchangeData and then judge the choices, and GetChanges builds the result from those members.
 * m_nStaffType is a row of StaffTypeTable throughout, so the table and the form's list must keep
 * the same order.
 */
#include "UI/Dialogs/Staves/StaffPropDlg.h"

#include "Framework/Dialogs/CheckedMessageBox.h"
#include "Resources/ResourceTables.h"
#include "Score/Chunks/Notes/NoteBaseChunk.h"
#include "Score/Chunks/Notes/VerticalEventChunk.h"
#include "Score/Chunks/Signs/ClefChunk.h"
#include "Score/Chunks/Signs/ClefKinds.h"
#include "Score/Measure.h"
#include "Score/ProgramSettings.h"
#include "Score/ScoreUnits.h"
#include "Score/Staff.h"
#include "UI/Dialogs/Staves/DrumSetDlg.h"
#include "UI/Dialogs/Symbols/ChoiceExchange.h"
#include "forms/ui_CStaffPropDlg.h"

#include <algorithm>
#include <iterator>

namespace vx {

namespace {

struct StaffTypeInfo
{
    StaffType::Kind kind;
    int32_t lineCount; ///< That are shown.
};

// No measure shows -1 lines, so FindStaffType never picks the row that has this count.
constexpr int32_t AsManyAsStrings = -1;

/// In the order of the form's list.
constexpr StaffTypeInfo StaffTypeTable[] = {{StaffType::Normal, 5},
                                            {StaffType::Tablature, 6},
                                            {StaffType::Tablature, 5},
                                            {StaffType::Tablature, 4},
                                            {StaffType::Tablature, AsManyAsStrings},
                                            {StaffType::Percussion, 1},
                                            {StaffType::Percussion, 2},
                                            {StaffType::Percussion, 3},
                                            {StaffType::Percussion, 4},
                                            {StaffType::Percussion, 5}};
// These rows must follow the table: 1 has six lines, 3 has four, and 4 takes its count from the
// tuning.
constexpr int32_t GuitarRow = 1;
constexpr int32_t BassRow = 3;
constexpr int32_t CustomTablatureRow = 4;

/// The middle of every staff lies at the same step. Two lines of percussion are three without the middle one.
StaffLines LinesOf(StaffType::Kind kind, int32_t shown)
{
    // Only percussion is treated so; a tablature with two strings really has two lines.
    const bool lacksMiddle = kind == StaffType::Percussion && shown == 2;
    const int32_t count = lacksMiddle ? 3 : shown;
    // Lines lie two steps apart, so one line fewer moves the start up by one step and the top down
    // by one. The mask 0b010 marks the middle one of three lines.
    return {count, ReferenceStep + CMeasure::DefaultLineCount - count, lacksMiddle ? 0b010u : 0u};
}

} // namespace

CStaffPropDlg::CStaffPropDlg(const CStaff& staff, const CMeasure* measureInLine, CWnd* parentWindow)
    : CDialog(parentWindow), m_strPartName(staff.GetName()), m_bHasStaffLine(measureInLine != nullptr),
      m_bTabStaff(staff.IsTablature()), m_bPercussionStaff(staff.IsPercussion()), m_bShowStaff(m_bHasStaffLine),
      m_drumSetMap(staff.GetDrumSetMap())
{
    // When the clicked line does not show the staff, its first visible measure serves instead, and
    // where it is hidden throughout, its very first.
    const CMeasure* model = measureInLine != nullptr ? measureInLine : staff.GetFirstVisibleMeasure();
    ReadStaffType(staff, model != nullptr ? *model : *staff.GetMeasure(0));

    SetSizePolicy(Size::Fixed, Size::Fixed);
    SetForm<Ui::CStaffPropDlg>(*this, [this](Ui::CStaffPropDlg& made) {
        form = &made;
        const auto chosen = qOverload<int>(&QComboBox::currentIndexChanged);
        connect(form->check1, &QCheckBox::toggled, this, &CStaffPropDlg::Refresh);
        connect(form->check3, &QCheckBox::toggled, this, &CStaffPropDlg::Refresh);
        connect(form->check4, &QCheckBox::toggled, this, &CStaffPropDlg::OnSelChangeStaffType);
        connect(form->combo2, chosen, this, &CStaffPropDlg::OnSelChangeStaffType);
        connect(form->applyto, chosen, this, [this] {
            m_bApplyToChosen = true;
            Refresh();
        });
        connect(form->button1, &QPushButton::clicked, this, &CStaffPropDlg::OnPercussionMap);
        connect(form->button5, &QPushButton::clicked, this, &CStaffPropDlg::OnCustomTabSetup);
        connect(form->openSpacing, &QPushButton::clicked, this, [this] { EndWithResult(OpenSpacing); });
    });
}

void CStaffPropDlg::ReadStaffType(const CStaff& staff, const CMeasure& model)
{
    if (staff.IsPercussion())
        FindStaffType(StaffType::Percussion, model);
    if (!staff.IsTablature())
        return;

    m_tabTuning.clear();
    // The tuning runs from the top line down, while string 0 is the lowest, so the loop goes
    // backwards.
    for (int string = model.GetLineCount() - 1; string >= 0; --string)
        m_tabTuning.push_back(uint8_t(model.GetTabStringPitch(string)));
    // Custom is the fallback. A clef with string pitches of its own keeps it even with six lines,
    // and so does a count that has no row, such as seven.
    m_nStaffType = CustomTablatureRow;
    if (const CClefChunk* clef = model.GetClefAt(0); clef == nullptr || clef->GetStringPitches().empty())
        FindStaffType(StaffType::Tablature, model);
}

// Without a matching row, m_nStaffType keeps its value. The visible lines count here, so
// percussion on three lines with a hidden middle is found as two.
void CStaffPropDlg::FindStaffType(StaffType::Kind kind, const CMeasure& model)
{
    for (size_t row = 0; row < std::size(StaffTypeTable); ++row) {
        if (StaffTypeTable[row].kind == kind && StaffTypeTable[row].lineCount == model.GetVisibleLineCount())
            m_nStaffType = int32_t(row);
    }
}

/// For a bass when the music goes lower than a guitar.
void CStaffPropDlg::ProposeTablature(const CStaff& staff)
{
    constexpr int GuitarStrings = 6;
    const int lowestOfGuitar = CClefChunk::DefaultTabStringPitch(GuitarStrings, 0);
    // Under a clef with an 8 below, as guitarists have it, notes have the keys of their sound.
    const CClefChunk* clef = staff.GetMeasure(0)->GetStartClef();
    // Only a shift downwards counts, and only that of the first measure's clef. With -1, a note of
    // key 40 is compared as 52, which undoes the octave.
    const int octaveChange = clef == nullptr ? 0 : std::min(GetClefKind(clef->GetKind()).octaveChange, 0);
    const auto goesLower = [=](const CNoteBaseChunk* note) {
        return note->GetMidiKey() - octaveChange * SemitonesInOctave < lowestOfGuitar;
    };
    // One note below the lowest guitar string, anywhere in the staff, is enough.
    bool isForBass = false;
    for (const CMeasure* measure : staff.GetMeasures()) {
        for (const CVerticalEventChunk* event : measure->CollectVerticalEvents()) {
            const auto notes = event->CollectNotes();
            isForBass |= std::any_of(notes.begin(), notes.end(), goesLower);
        }
    }
    m_bApplyStaffType = true;
    // The keys of a percussion staff choose drums and tell nothing of the range, so such a staff
    // gets the guitar row.
    m_nStaffType = isForBass && !staff.IsPercussion() ? BassRow : GuitarRow;
}

// A part is filled in only when its box is ticked, or, for the drums, when their dialog ended with
// OK. The others stay as StaffChanges starts them.
StaffChanges CStaffPropDlg::GetChanges() const
{
    StaffChanges changes;
    changes.scope = StaffChanges::Scope(m_nApplyTo);
    changes.spreadStaffSize = m_bApplyLineSpacing;
    if (m_bVisibility)
        changes.visible = m_bShowStaff;
    if (m_bMapChanged)
        changes.drumSet = m_drumSetMap;
    if (m_bSetMeasures)
        changes.barsPerLine = m_nMeasures;
    if (m_bApplyStaffType) {
        const auto [kind, lineCount] = StaffTypeTable[m_nStaffType];
        // A custom tablature has as many lines as its tuning has strings. For the other rows the
        // tuning is passed on empty.
        const bool isCustom = lineCount == AsManyAsStrings;
        changes.type = {kind, LinesOf(kind, isCustom ? int32_t(m_tabTuning.size()) : lineCount),
                        isCustom ? m_tabTuning : TabTuning(), m_bConvertFingerings};
    }
    return changes;
}

void CStaffPropDlg::OnInitDialog()
{
    // The base class and the radio buttons come before Refresh, because Refresh reads the controls
    // back into the members.
    CDialog::OnInitDialog();
    (m_bShowStaff ? form->radio2 : form->radio1)->setChecked(true);
    Refresh();
}

void CStaffPropDlg::ExchangeData(DataExchangeContext& exchange)
{
    enum Control
    {
        VisibilityButton = 1158,
        MeasuresNumber = 1168,
        ShowButton = 1180,
        LineSpacingButton = 1182,
        MeasuresButton = 2008,
        TypeButton = 2009,
        TypeList = 2047,
        ApplyToList = 2053,
        NameLabel = 2054,
        FingeringsButton = 2179
    };
    DataExchangeText(exchange, NameLabel, m_strPartName);
    DataExchangeCheck(exchange, VisibilityButton, m_bVisibility);
    // The radio group is exchanged as an index: 0 hides the staff and 1 shows it.
    int32_t shows = m_bShowStaff;
    DataExchangeRadio(exchange, ShowButton, shows);
    m_bShowStaff = shows != 0;
    DataExchangeCheck(exchange, TypeButton, m_bApplyStaffType);
    DataExchangeChoice(exchange, TypeList, m_nStaffType);
    DataExchangeCheck(exchange, FingeringsButton, m_bConvertFingerings);
    DataExchangeCheck(exchange, LineSpacingButton, m_bApplyLineSpacing);
    DataExchangeCheck(exchange, MeasuresButton, m_bSetMeasures);
    DataExchangeInt(exchange, MeasuresNumber, m_nMeasures);
    DataExchangeChoice(exchange, ApplyToList, m_nApplyTo);
}

/// Lets the user reach what matters for the choices so far. Not all staves can be hidden.
void CStaffPropDlg::Refresh()
{
    ExchangeDialogData(true);
    const auto [kind, lineCount] = StaffTypeTable[m_nStaffType];
    const bool isForAll = m_nApplyTo == StaffChanges::AllStaves;
    // This follows the exchange above, so m_bShowStaff takes the new state only at the next one,
    // at the latest in OnOK.
    if (isForAll)
        form->radio2->setChecked(true);
    form->radio1->setEnabled(m_bVisibility && !isForAll);
    form->radio2->setEnabled(m_bVisibility);
    form->combo2->setEnabled(m_bApplyStaffType);
    // It does not depend on m_bApplyStaffType, since a changed map is reported even when the type
    // stays.
    form->button1->setEnabled(kind == StaffType::Percussion);
    form->button5->setEnabled(m_bApplyStaffType && lineCount == AsManyAsStrings);
    // Fingerings can be converted only from one tablature to another.
    form->convertfingerings->setEnabled(m_bApplyStaffType && m_bTabStaff && kind == StaffType::Tablature);
    form->check2->setEnabled(m_bHasStaffLine);
    form->spin1->setEnabled(m_bSetMeasures);
}

void CStaffPropDlg::OnSelChangeStaffType()
{
    if (!m_bApplyToChosen) {
        // Without the blocker, this change would run the handler of the list, which would take it
        // for the user's own choice and set m_bApplyToChosen.
        const QSignalBlocker silence(form->applyto);
        form->applyto->setCurrentIndex(StaffChanges::WholeStaff);
    }
    Refresh();
}

void CStaffPropDlg::OnPercussionMap()
{
    CDrumSetDlg dialog(this);
    dialog.map = m_drumSetMap;
    // The button is enabled only for percussion rows, so the count is from 1 to 5 and names a set
    // of the map.
    dialog.currentSet = StaffTypeTable[m_nStaffType].lineCount;
    if (dialog.RunModal() == answer::Ok) {
        // The dialog edits a copy, so any answer but OK leaves the map as it was. After OK the map
        // counts as changed even if it is equal.
        m_drumSetMap = dialog.map;
        m_bMapChanged = true;
    }
}

// The tuning is kept when the user picks another row, but GetChanges uses it only for the custom
// one.
void CStaffPropDlg::OnCustomTabSetup()
{
    CCustTabDlg dialog(this);
    dialog.tuning = m_tabTuning;
    if (dialog.RunModal() == answer::Ok)
        m_tabTuning = dialog.tuning;
}

bool CStaffPropDlg::ConfirmHiding()
{
    constexpr TextId NotationWillBeLost = 52037;
    constexpr TextId DoNotShowAgain = 124;
    // With the warning switched off, hiding counts as confirmed.
    if (!ProgramSettings().GetPageBool(app_setting::WarnOfStaffDataLoss))
        return true;
    bool neverAgain = false;
    const int reply = CCheckedMessageBox::Run(CCheckedMessageBox::ProductTitle, NotationWillBeLost, DoNotShowAgain,
                                              box::YesNo | box::Information, neverAgain);
    // The tick is stored whatever the answer. After a No with the tick, this attempt stops, but
    // the next one goes ahead without a question.
    if (neverAgain)
        ProgramSettings().SetPageBool(app_setting::WarnOfStaffDataLoss, false);
    return reply == answer::Yes;
}

/// A staff is of one kind from its beginning to its end: only percussion may have other lines here and there.
bool CStaffPropDlg::ChangesKindInSomeLines() const
{
    const StaffType::Kind kind = StaffTypeTable[m_nStaffType].kind;
    const bool onlySetsLines = kind == StaffType::Percussion && m_bPercussionStaff;
    const bool staysAsItIs = kind == StaffType::Normal && !m_bPercussionStaff && !m_bTabStaff;
    // This relies on the order of the scopes: those from StaffFromThisLine on count as parts of a
    // staff. Tablature for some lines is therefore refused even on a tablature staff, while Normal
    // on a normal staff passes.
    return m_bApplyStaffType && m_nApplyTo >= StaffChanges::StaffFromThisLine && !onlySetsLines && !staysAsItIs;
}

void CStaffPropDlg::OnOK()
{
    ExchangeDialogData(true);
    if (ChangesKindInSomeLines()) {
        ShowMessageBox(
            CString(QObject::tr("A staff has the same type in all of its lines. To change it, choose \"%1\".")
                        .arg(form->applyto->itemText(StaffChanges::WholeStaff))),
            nullptr, box::Warning);
        return;
    }
    // The question comes only when visibility is to change and the staff is to be hidden. After a
    // No the dialog stays open with its choices.
    if (!m_bVisibility || m_bShowStaff || ConfirmHiding())
        CDialog::OnOK();
}

} // namespace vx
