/*
 * Checks that a form view fills its controls from its members on the first update, and that
 * activating it takes the focus from outside but not from one of its own controls.
 */
#include "Framework/Document/FormView.h"

#include "Framework/Dialogs/DataExchange.h"
#include "Framework/Document/ViewTest.h"

#include <QLineEdit>
#include <QTest>

namespace vx {

namespace {

constexpr int NameEdit = 1000;

class NameView : public CFormView
{
public:
    void OnFirstUpdate() override
    {
        edit = new QLineEdit(GetCanvas());
        AssignControlId(edit, NameEdit);
        edit->show();
        // Comes last because it carries name into the edit control, which must exist and have its
        // id by then.
        CFormView::OnFirstUpdate();
    }
    void ExchangeData(DataExchangeContext& exchange) override { DataExchangeText(exchange, NameEdit, name); }

    QLineEdit* edit = nullptr;
    CString name = "Fagott";
};

} // namespace

using FormViewTest = ViewTest;

TEST_F(FormViewTest, ShowsItsValuesAndLeavesTheFocusWithItsControls)
{
    NameView view;
    QAbstractScrollArea& area = Show(view);
    QLineEdit outside(&window);
    outside.show();
    view.OnFirstUpdate();
    EXPECT_EQ(view.edit->text(), QStringLiteral("Fagott"));

    window.activateWindow();
    ASSERT_TRUE(QTest::qWaitForWindowActive(&window));
    outside.setFocus();
    // The focus is outside the view here, so activation moves it to the view's area.
    view.OnViewActivation(true, &view, nullptr);
    EXPECT_EQ(QApplication::focusWidget(), &area);
    view.edit->setFocus();
    view.OnViewActivation(true, &view, nullptr);
    EXPECT_EQ(QApplication::focusWidget(), view.edit);
}

} // namespace vx
