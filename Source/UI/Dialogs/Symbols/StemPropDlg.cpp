/*
 * Edits one note with its stem, or one rest, together with the percentages by which its
 * articulations are played. The constructor copies the values into members, and ExchangeData
 * carries the simple ones to and from the controls. The percentages live in `tabs`, and one set of
 * controls serves whichever tab is in front: ShowTab fills it and StoreTab reads it back, so
 * StoreTab has to run before another tab is shown or the values are used. OnOK writes the
 * percentages marked for future files to the program's settings.
 */
#include "UI/Dialogs/Symbols/StemPropDlg.h"

#include "Framework/Core/StringTable.h"
#include "Resources/ResourceTables.h"
#include "Score/Chunks/Notes/NoteChunk.h"
#include "Score/Chunks/Notes/StemArticulations.h"
#include "Score/Chunks/Notes/StemChunk.h"
#include "Score/ProgramSettings.h"
#include "UI/Dialogs/Symbols/ChoiceExchange.h"
#include "UI/Dialogs/Symbols/SliderWithNumber.h"
#include "forms/ui_CStemPropDlg.h"

#include <algorithm>
#include <iterator>

namespace vx {

// The fixed facts of one tab. Minimum and maximum are percentages as the user sees them, while
// factory is in the stored form: the tenuto's 30 counts from 100 and so means 130 %.
struct ArticulationPage
{
    TextId title;
    TextId information; ///< The texts for "don't use" and "apply to all" follow it.
    int32_t minimum;
    int32_t maximum;
    int32_t storedFrom; ///< The percentage that is stored as 0.
    int param;
    uint32_t setting;
    int32_t factory; ///< As it is stored.
};

namespace {

// Lies just above the seven bits of the amount, which therefore reaches 127 at most. The widest
// page here, the accent, needs 200 - 100 = 100.
constexpr int32_t DontUseBit = 0x80;

struct MarkPage
{
    ArticulationPage page;
    bool (*isFor)(const StemArticulations& marks);
};

constexpr MarkPage MarkPages[] = {
    {{63010, 63014, 25, 90, 0, CStemChunk::StaccatoPercent, app_setting::StaccatoPercent, 50},
     [](const StemArticulations& marks) { return marks.staccato != 0; }},
    {{63011, 63017, 105, 150, 100, CStemChunk::TenutoPercent, app_setting::TenutoPercent, 30},
     [](const StemArticulations& marks) { return marks.tenuto != 0; }},
    {{63013, 63023, 110, 200, 100, CStemChunk::AccentPercent, app_setting::AccentPercent, 15},
     [](const StemArticulations& marks) { return marks.accent != 0 || marks.strongAccent != 0; }},
};
static_assert(std::size(MarkPages) == std::size(MarkPercents), "Each percentage of marks has its page.");

// The page at index i must use parameter StaccatoPercent + i and the setting of MarkPercents[i];
// the accent, at index 2, needs StaccatoPercent + 2.
constexpr bool PagesAgreeWithMarkPercents()
{
    for (size_t i = 0; i < std::size(MarkPages); ++i) {
        const ArticulationPage& page = MarkPages[i].page;
        if (page.param != CStemChunk::StaccatoPercent + int(i) || page.setting != MarkPercents[i].setting)
            return false;
    }
    return true;
}
static_assert(PagesAgreeWithMarkPercents(), "StemParam, MarkPercents and MarkPages have the same order.");

constexpr ArticulationPage FermataPage = {
    63012, 63020, 25, 90, 0, CDurationChunk::PlaybackValue, app_setting::FermataPercent, 50};

// Translates between an accidental and its row in the list, so a flat is row 2. A value that is
// not listed is passed as -1, and if it comes back as -1 the accidental stays as it was.
void ExchangeAccidental(DataExchangeContext& exchange, int id, uint8_t& accidental)
{
    static constexpr uint8_t Listed[] = {CNoteChunk::NoAccidental, CNoteChunk::Sharp, CNoteChunk::Flat,
                                         CNoteChunk::Natural};
    const auto found = std::find(std::begin(Listed), std::end(Listed), accidental);
    int32_t index = found == std::end(Listed) ? -1 : int32_t(found - Listed);
    DataExchangeChoice(exchange, id, index);
    if (index >= 0)
        accidental = Listed[index];
}

} // namespace

int ArticulationTab::GetParam() const { return page->param; }

// A tenuto of 130 % gives 130 - 100 = 30, and 30 | 0x80 = 158 with "don't use" set. The difference
// has to stay within 0 to 127, or it would run into that bit.
int32_t ArticulationTab::GetStored() const { return (percent - page->storedFrom) | (dontUse ? DontUseBit : 0); }

void ArticulationTab::SetStored(int32_t stored)
{
    percent = page->storedFrom + (stored & (DontUseBit - 1));
    dontUse = (stored & DontUseBit) != 0;
}

CStemPropDlg::CStemPropDlg(const CDurationChunk& stemOrRest, const CNoteChunk* note, CWnd* parentWindow)
    : CDialog(parentWindow), durationCode(stemOrRest.GetDurationCode()), m_nDots(stemOrRest.GetDots()),
      stemOrRest(stemOrRest), stem(note != nullptr ? note->GetStem() : nullptr), note(note)
{
    const auto addTab = [&](const ArticulationPage& page, bool isPresent) {
        tabs.push_back({&page, isPresent});
        tabs.back().SetStored(stemOrRest.GetParam(page.param));
    };
    // A rest has neither stem nor note, so its members keep their defaults and the fermata is its
    // one tab; a chord gets four.
    if (note != nullptr) {
        const StemArticulations& marks = stem->GetArticulations();
        m_nHalfBeam = stem->HooksForward();
        m_nHeadType = note->GetHeadKind();
        m_bApplyToSelected = OffersHeads() && note->IsSelected();
        upperAccidental = marks.upperAccidental;
        lowerAccidental = marks.lowerAccidental;
        for (const MarkPage& mark : MarkPages)
            addTab(mark.page, mark.isFor(marks));
    }
    addTab(FermataPage, stemOrRest.GetFermata() != 0);

    SetSizePolicy(Size::AtLeast, Size::Fixed);
    SetForm<Ui::CStemPropDlg>(*this, [this](Ui::CStemPropDlg& made) {
        form = &made;
        ShowWhatApplies();
        ShowOrnament();
        LinkSliderWithNumber(*form->slider1, *form->spinBox);
        connect(form->dontuse, &QCheckBox::toggled, this, &CStemPropDlg::EnableAmount);
        connect(form->btnBackToDefault, &QPushButton::clicked, this, &CStemPropDlg::OnBackToDefault);
        connect(form->btnResetDefaults, &QPushButton::clicked, this, &CStemPropDlg::OnResetDefaults);
        AddTabs();
    });
}

// Codes grow as notes get shorter. The test for a note comes first because a rest has no stem to
// ask.
bool CStemPropDlg::OffersHeads() const { return note != nullptr && stem->GetDurationCode() >= duration::Half; }

void CStemPropDlg::ShowWhatApplies()
{
    form->static1->setHidden(!OffersHeads());
    form->check2->setEnabled(m_bApplyToSelected);

    const bool canHaveBeam = stem != nullptr && stem->GetDurationCode() >= duration::Eighth;
    form->static2->setHidden(!canHaveBeam);
    form->combo6->setHidden(!canHaveBeam);
    form->combo6->setEnabled(stemOrRest.HasBeam());
}

void CStemPropDlg::ShowOrnament()
{
    constexpr TextId TurnAccidentals = 52038;
    constexpr TextId MordentAccidental = 52039;
    const StemArticulations marks = stem != nullptr ? stem->GetArticulations() : StemArticulations();
    const bool goesUp = marks.HasUpperNote();
    const bool goesDown = marks.HasLowerNote();
    form->staticMordent->setHidden(!goesUp && !goesDown);
    form->staticMordent->setTitle(StringTableText(marks.turn != 0 ? TurnAccidentals : MordentAccidental).ToQString());
    form->staticUp->setHidden(!goesUp);
    form->combo9->setHidden(!goesUp);
    form->staticDown->setHidden(!goesDown);
    form->combo10->setHidden(!goesDown);
}

void CStemPropDlg::ExchangeData(DataExchangeContext& exchange)
{
    enum Control
    {
        SimilarButton = 1158,
        SelectedButton = 1182,
        HeadList = 2036,
        HalfBeamList,
        DurationList,
        DotsList,
        UpperList,
        LowerList
    };
    int32_t durationIndex = durationCode - duration::Breve;
    DataExchangeChoice(exchange, DurationList, durationIndex);
    durationCode = durationIndex + duration::Breve;
    DataExchangeChoice(exchange, DotsList, m_nDots);
    DataExchangeChoice(exchange, HalfBeamList, m_nHalfBeam);
    DataExchangeChoice(exchange, HeadList, m_nHeadType);
    DataExchangeCheck(exchange, SimilarButton, m_bApplyToSimilar);
    DataExchangeCheck(exchange, SelectedButton, m_bApplyToSelected);
    ExchangeAccidental(exchange, UpperList, upperAccidental);
    ExchangeAccidental(exchange, LowerList, lowerAccidental);
}

void CStemPropDlg::OnOK()
{
    // The tab in front has not been read back yet, since that otherwise happens when the user
    // leaves it.
    StoreTab();
    for (const ArticulationTab& tab : tabs) {
        if (tab.futureFiles)
            ProgramSettings().SetInt(tab.page->setting, tab.GetStored());
    }
    CDialog::OnOK();
}

// The tabs share one set of controls, which moves from page to page.

void CStemPropDlg::AddTabs()
{
    for (const ArticulationTab& tab : tabs) {
        auto* page = new QWidget;
        new QVBoxLayout(page);
        form->tabWidget->addTab(page, StringTableText(tab.page->title).ToQString());
    }
    const auto present = std::find_if(tabs.begin(), tabs.end(), [](const auto& tab) { return tab.isPresent; });
    // The signal is connected after the first ShowTab. Connected earlier, this change of index
    // would make StoreTab read controls that hold nothing of a tab yet.
    form->tabWidget->setCurrentIndex(present == tabs.end() ? 0 : int(present - tabs.begin()));
    ShowTab(form->tabWidget->currentIndex());
    connect(form->tabWidget, &QTabWidget::currentChanged, this, [this](int index) {
        if (index < 0)
            return; // the window is being taken apart
        StoreTab();
        ShowTab(index);
    });
}

void CStemPropDlg::StoreTab()
{
    ArticulationTab& tab = tabs[currentTab];
    // Takes over a number that was typed but not yet confirmed, before the slider is read.
    form->spinBox->interpretText();
    tab.percent = form->slider1->value();
    tab.dontUse = form->dontuse->isChecked();
    tab.applyToAll = form->applytoall->isChecked();
    tab.futureFiles = form->applytoall2->isChecked();
}

void CStemPropDlg::ShowTab(int index)
{
    currentTab = size_t(index);
    const ArticulationTab& tab = tabs[currentTab];
    // Adding the content to this page's layout takes it away from the former page. Qt hides a
    // widget that changes its parent, hence the show after it.
    form->tabWidget->widget(index)->layout()->addWidget(form->widgetTabContent);
    form->widgetTabContent->show();
    form->widgetTabContent->setEnabled(tab.isPresent);
    form->infotext->setText(StringTableText(tab.page->information).ToQString());
    form->dontuse->setText(StringTableText(tab.page->information + 1).ToQString());
    form->applytoall->setText(StringTableText(tab.page->information + 2).ToQString());

    // The range goes first, because the slider clamps a value to the range it has: coming from the
    // staccato's 25 to 90, an accent of 115 would end up as 90.
    form->slider1->setRange(tab.page->minimum, tab.page->maximum);
    form->slider1->setValue(tab.percent);
    form->dontuse->setChecked(tab.dontUse);
    form->applytoall->setChecked(tab.applyToAll);
    form->applytoall2->setChecked(tab.futureFiles);
    // Called directly, since setChecked emits no signal when the state stays the same.
    EnableAmount();
}

void CStemPropDlg::EnableAmount()
{
    for (QWidget* control : std::initializer_list<QWidget*>{form->slider1, form->spinBox, form->percent})
        control->setEnabled(!form->dontuse->isChecked());
}

void CStemPropDlg::OnBackToDefault()
{
    // Keeps the two "apply" marks as the user set them; SetStored then replaces the percentage and
    // "don't use" alone.
    StoreTab();
    tabs[currentTab].SetStored(ProgramSettings().GetInt(tabs[currentTab].page->setting));
    ShowTab(int(currentTab));
}

// Changes the program's setting at once, without waiting for OnOK, and leaves the shown tab as it
// is until OnBackToDefault fetches the value.
void CStemPropDlg::OnResetDefaults()
{
    const ArticulationPage& page = *tabs[currentTab].page;
    ProgramSettings().SetInt(page.setting, page.factory);
}

} // namespace vx
