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

constexpr CRect place{0, 0, 100, 20};
const char* const texts[] = {"Größe", "Tempo ♩", "楽譜を開く"};

TEST_F(FormTest, TextsOfAllLanguagesComeBackAsTheyWere)
{
    CComboBox combo;
    ASSERT_TRUE(combo.CreateControl(0, place, &form, 1));
    Add<QListWidget>(2);
    auto& list = static_cast<CListBox&>(*form.GetDialogItem(2));
    for (const char* text : texts) {
        combo.AppendItem(text);
        list.AddItem(text);
    }
    for (int i = 0; i < 3; ++i) {
        SCOPED_TRACE(texts[i]);
        EXPECT_EQ(combo.GetItemText(i), texts[i]);
        EXPECT_EQ(combo.SelectItemText(-1, texts[i]), i);
        EXPECT_EQ(combo.GetText(), texts[i]);
        EXPECT_EQ(list.GetItemText(i), texts[i]);
        EXPECT_EQ(list.FindExactText(0, texts[i]), i);

        CButton button;
        ASSERT_TRUE(button.CreateControl(texts[i], CButton::PushButton, place, &form, 3));
        EXPECT_EQ(button.GetText(), texts[i]);
        CStatic label;
        ASSERT_TRUE(label.CreateControl(texts[i], CStatic::Center, place, &form, 4));
        EXPECT_EQ(label.GetText(), texts[i]);
        CEdit edit;
        ASSERT_TRUE(edit.CreateControl(0, place, &form, 5));
        edit.SetText(texts[i]);
        EXPECT_EQ(edit.GetText(), texts[i]);
    }
}

} // namespace
