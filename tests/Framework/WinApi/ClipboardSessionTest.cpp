/*
 * Walks one clipboard session through a text, a picture and a clearing; the steps share one
 * clipboard, so each expectation rests on the writes before it.
 */
#include "Framework/WinApi/ClipboardSession.h"

#include "Framework/GuiTest.h"

#include <QPixmap>

namespace vx {

using Clipboard = GuiTest;

TEST_F(Clipboard, HoldsATextOrAPicture)
{
    ASSERT_TRUE(OpenClipboardSession());
    EXPECT_TRUE(OpenClipboardSession()) << "it is still open";

    CString text;
    QPixmap picture;
    EXPECT_TRUE(SetClipboardBlock(CString("Größe\n♩")));
    EXPECT_TRUE(ClipboardHasFormat(ClipboardFormat::Text));
    EXPECT_FALSE(ClipboardHasFormat(ClipboardFormat::Image));
    EXPECT_TRUE(GetClipboardBlock(text));
    EXPECT_EQ(text, "Größe\n♩");
    EXPECT_FALSE(GetClipboardBlock(picture));

    // The picture takes the text's place instead of joining it, so the text format has to be gone
    // afterwards.
    EXPECT_TRUE(SetClipboardBlock(QPixmap(3, 2)));
    EXPECT_FALSE(ClipboardHasFormat(ClipboardFormat::Text));
    EXPECT_TRUE(GetClipboardBlock(picture));
    EXPECT_EQ(picture.size(), QSize(3, 2));

    EXPECT_TRUE(ClearClipboard());
    EXPECT_FALSE(ClipboardHasFormat(ClipboardFormat::Image));

    EXPECT_EQ(ClipboardText(), "");
    EXPECT_TRUE(CopyTextToClipboard("Takt"));
    EXPECT_EQ(ClipboardText(), "Takt");
}

} // namespace vx
