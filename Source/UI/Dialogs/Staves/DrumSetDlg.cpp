/*
 * Edits a drum map whose sets are shown on tabs, with a single grid that is moved to the tab in
 * front. Sets count from 1 and tabs from 0, and currentSet holds the set. When the grid reports a
 * change, or the whole map is replaced, the templates are searched for an equal map and its name
 * is shown. Resetting and loading both go through ReplaceMap.
 */
#include "UI/Dialogs/Staves/DrumSetDlg.h"

#include "Framework/Dialogs/DataExchange.h"
#include "UI/Dialogs/Staves/TemplateNameDialogs.h"
#include "forms/ui_CDrumSetDlg.h"

#include <algorithm>

namespace vx {

CDrumSetDlg::CDrumSetDlg(CWnd* parentWindow) : CDialog(parentWindow)
{
    grid.onMapChanged = [this] { OnMapChanged(); };
    SetSizePolicy(Size::Fixed, Size::Fixed);
    SetForm<Ui::CDrumSetDlg>(*this, [this](Ui::CDrumSetDlg& made) {
        form = &made;
        form->drumStatic->SetPaintWindow(&grid);
        // Set 1 is tab 0, and a number out of range goes to the nearest tab. This comes before the
        // connection below, so OnTabChanged first runs from OnInitDialog.
        form->tab1->setCurrentIndex(std::clamp(currentSet, 1, DrumSetMap::SetCount) - 1);
        connect(form->tab1, &QTabWidget::currentChanged, this, &CDrumSetDlg::OnTabChanged);
        connect(form->pushButton1, &QPushButton::clicked, this, [this] { ReplaceMap(DrumSetMap()); });
        connect(form->pushButton2, &QPushButton::clicked, this, &CDrumSetDlg::OnLoadTemplate);
        connect(form->pushButton3, &QPushButton::clicked, this, &CDrumSetDlg::OnSaveTemplate);
    });
}

void CDrumSetDlg::ExchangeData(DataExchangeContext& exchange)
{
    constexpr int GridFrame = 1088;
    DataExchangeBindControl(exchange, GridFrame, grid);
}

void CDrumSetDlg::OnInitDialog()
{
    CDialog::OnInitDialog();
    grid.RouteQtEvents(
        {QEvent::MouseButtonPress, QEvent::MouseButtonDblClick, QEvent::MouseMove, QEvent::MouseButtonRelease});
    // The templates must be there before OnMapChanged looks for the map's name.
    templates.Load();
    OnTabChanged();
    OnMapChanged();
}

/// The one grid moves from page to page.
void CDrumSetDlg::OnTabChanged()
{
    // Each tab page needs a layout of its own, since it is used here without a check. Adding the
    // frame to another page's layout also makes it a child of that page, which takes it off the
    // earlier one.
    QLayout& page = *form->tab1->currentWidget()->layout();
    page.addWidget(form->drumStatic);
    page.setAlignment(form->drumStatic, Qt::AlignHCenter);
    currentSet = form->tab1->currentIndex() + 1;
    grid.ShowSet(currentSet);
}

void CDrumSetDlg::OnMapChanged() { form->templateName->setText(templates.FindNameOf(map).ToQString()); }

void CDrumSetDlg::ReplaceMap(const DrumSetMap& newMap)
{
    // Assigning the map tells the grid nothing, so the set is shown again and the name updated by
    // hand.
    map = newMap;
    grid.ShowSet(currentSet);
    OnMapChanged();
}

void CDrumSetDlg::OnLoadTemplate()
{
    // Reads the stored templates anew before offering their names.
    templates.Load();
    CLoadTemplateDlg choice(NamesOf(templates.GetMaps()), this);
    if (choice.RunModal() == answer::Ok && templates.GetMaps().count(choice.m_strName) != 0)
        ReplaceMap(templates.GetMaps().at(choice.m_strName));
}

void CDrumSetDlg::OnSaveTemplate()
{
    CSaveTemplateDlg question(NamesOf(templates.GetMaps()), this);
    if (question.RunModal() == answer::Ok && !templates.Save(question.m_strName, map))
        CSaveTemplateDlg::ReportFailure(*this, templates.GetPath());
    // Runs after Cancel too, where it changes nothing. After saving, the new template's name
    // appears.
    OnMapChanged();
}

} // namespace vx
