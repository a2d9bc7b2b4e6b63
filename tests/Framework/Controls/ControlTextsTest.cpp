/*
 * Sends texts with an umlaut, a music symbol and Japanese characters through combo box, list box,
 * button, label and edit, and expects each to come back unchanged. Searching for the texts is
 * checked as well, since it has to compare them in the same encoding.
 */
#include "Framework/Controls/Button.h"
#include "Framework/Controls/ComboBox.h"
#include "Framework/Controls/Edit.h"
#include "Framework/Controls/ListBox.h"
#include "Framework/Controls/ListCtrl.h"
#include "Framework/Controls/Static.h"
#include "Framework/Form.h"

#include <QListWidget>
#include <QTableWidget>

namespace {

using namespace vx;

constexpr CRect Place{0, 0, 100, 20};
const char* const Texts[] = {"Größe", "Tempo ♩", "楽譜を開く"};

TEST_F(FormTest, TextsOfAllLanguagesComeBackAsTheyWere)
{
    CComboBox combo;
    ASSERT_TRUE(combo.CreateControl(0, Place, &form, 1));
    Add<QListWidget>(2);
    auto& list = static_cast<CListBox&>(*form.GetDialogItem(2));
    // Both lists are filled in the order of the array, so the index of a text is also the index of
    // its item in the loop below.
    for (const char* text : Texts) {
        combo.AppendItem(text);
        list.AddItem(text);
    }
    for (int i = 0; i < 3; ++i) {
        SCOPED_TRACE(Texts[i]);
        EXPECT_EQ(combo.GetItemText(i), Texts[i]);
        EXPECT_EQ(combo.SelectItemText(-1, Texts[i]), i);
        EXPECT_EQ(combo.GetText(), Texts[i]);
        EXPECT_EQ(list.GetItemText(i), Texts[i]);
        // A list box includes the start row in its search, hence 0 here, while the combo box
        // starts behind the given index and needs -1.
        EXPECT_EQ(list.FindExactText(0, Texts[i]), i);

        CButton button;
        ASSERT_TRUE(button.CreateControl(Texts[i], CButton::PushButton, Place, &form, 3));
        EXPECT_EQ(button.GetText(), Texts[i]);
        CStatic label;
        ASSERT_TRUE(label.CreateControl(Texts[i], CStatic::Center, Place, &form, 4));
        EXPECT_EQ(label.GetText(), Texts[i]);
        CEdit edit;
        ASSERT_TRUE(edit.CreateControl(0, Place, &form, 5));
        edit.SetText(Texts[i]);
        EXPECT_EQ(edit.GetText(), Texts[i]);
    }
}

} // namespace
