/*
 * Drives a CTextEditor through short strings and checks the text, caret, selection and repainting
 * that result. Open builds an editor from lines joined by slashes, Press turns a script of
 * characters into keys and editor calls, and Show writes text and caret back in the same notation,
 * so a case is just three strings. The areas the editor reports as changed gather in repainted,
 * which has to be cleared before the step to be measured. Paint supplies the pictures that show
 * what really changed.
 */
#include "UI/ScoreView/TextEditor.h"

#include "Framework/GDI/DC.h"
#include "Framework/GuiTest.h"
#include "Framework/Windows/VirtualKeys.h"
#include "Score/Layout/ETextStyleMgr.h"

#include <QClipboard>
#include <QPainter>

#include <map>

using namespace vx;

namespace {

class TextEditorTest : public GuiTest
{
protected:
    std::unique_ptr<CTextEditor> Open(const char* lines, int style = CETextStyleMgr::DefaultStyle)
    {
        TextData text;
        text.styleIndex = style;
        text.lines.clear();
        // Splitting an empty string still yields one empty line, so Open("") also gives the editor
        // a line for its caret.
        for (const QString& line : QString::fromUtf8(lines).split(u'/'))
            text.AppendLine(line);
        return std::make_unique<CTextEditor>(text, CPoint(100, 50), styles, 1.5,
                                             [this](const CRect& area) { repainted.UnionWith(area); });
    }

    /// Arrows move; ⇤ ⇥ are Home and End, ⌫ ⌦ ⏎ edit, ✂ ⎘ ⎗ cut, copy and paste. Shift is held between [ and ].
    static void Press(CTextEditor& editor, const char* keys)
    {
        static const std::map<char32_t, VirtualKey> named = {
            {U'←', VirtualKeyLeft},   {U'→', VirtualKeyRight},   {U'↑', VirtualKeyUp},   {U'↓', VirtualKeyDown},
            {U'⇤', VirtualKeyHome},   {U'⇥', VirtualKeyEnd},     {U'⌫', VirtualKeyBack}, {U'⌦', VirtualKeyDelete},
            {U'⏎', VirtualKeyReturn}, {U'⇟', VirtualKeyPageDown}};
        bool shift = false;
        // UTF-32 makes a character such as 𝄞 one key, where a QString holds it as two halves.
        for (const char32_t key : QString::fromUtf8(keys).toStdU32String()) {
            if (key == U'[' || key == U']')
                shift = key == U'[';
            else if (named.count(key) != 0)
                editor.OnKey(named.at(key), shift);
            else if (key == U'▣')
                editor.SelectAll();
            else if (key == U'✂')
                editor.Cut();
            else if (key == U'⎘')
                editor.Copy();
            else if (key == U'⎗')
                editor.Paste();
            else
                editor.InsertChar(key);
        }
    }

    /// With "|" for the caret and "/" between lines.
    static std::string Show(const CTextEditor& editor)
    {
        TextData text = editor.GetText();
        // The bar goes into a copy of the text, so showing an editor leaves it unchanged.
        text.InsertChar(editor.GetCaret().column, editor.GetCaret().line, U'|');
        QStringList lines;
        for (const std::u32string& line : text.lines)
            lines << QString::fromStdU32String(line);
        return lines.join(u'/').toStdString();
    }

    static QImage Paint(const CTextEditor& editor)
    {
        QImage image(400, 200, QImage::Format_RGB32);
        image.fill(Qt::white);
        CDC dc(nullptr, std::make_unique<QPainter>(&image));
        editor.Draw(dc, true);
        // A QPainter has to let go of its image before that is handed on.
        dc.DetachPainter();
        return image;
    }

    CETextStyleMgr styles;
    CRect repainted;
};

} // namespace

TEST_F(TextEditorTest, TypesMovesAndSelects)
{
    struct Case
    {
        const char* text;
        const char* keys;
        const char* result;
    };
    // In "→[→→→]←x" the caret goes to 1 and, selecting, to 4; the plain left arrow drops the
    // selection and steps to 3, so x lands after "abc". In "→→[↓↓←]x" the selection runs from
    // after "he" to after "w", and x replaces it across three lines. A typed tab is dropped.
    constexpr Case cases[] = {
        {"", "é\t𝄞⏎Ж", "é𝄞/Ж|"},
        {"abcdef/ab", "→→→→→↓⌫", "abcdef/a|"},
        {"ab/c", "←⇟⇥→", "ab/c|"},
        {"ab/cd", "↓⌫", "ab|cd"},
        {"ab/cd", "⇥⌦⌦", "ab|d"},
        {"ab", "⌫⇥⌦", "ab|"},
        {"abcde", "→[→→→]←x", "abcx|de"},
        {"hello/big/world", "→→[↓↓←]x", "hex|orld"},
        {"hello/world", "↓→[↑→]⎘⇟⇥⎗", "hello/worldllo/w|"},
        {"one two", "[→→→]✂⇥⎗⎗", " twooneone|"},
        {"abc", "⇥[⌫]x", "abx|"},
        {"abc", "[⇥]⏎", "/|"},
        {"old/words", "→▣new", "new|"},
    };
    for (const Case& each : cases) {
        const auto editor = Open(each.text);
        Press(*editor, each.keys);
        EXPECT_EQ(Show(*editor), each.result) << each.text << ": " << each.keys;
    }

    const auto editor = Open("");
    // Pasting differs from typing: the tab becomes a space, and carriage return with line feed
    // makes a single line break.
    QApplication::clipboard()->setText(QStringLiteral("w\tx\r\ny"));
    EXPECT_FALSE(editor->IsModified());
    editor->Paste();
    EXPECT_EQ(Show(*editor), "w x/y|");
    EXPECT_TRUE(editor->IsModified() && editor->IsCaretAtEnd());
}

TEST_F(TextEditorTest, SelectsWithTheMouse)
{
    const auto editor = Open("hello/world");
    const CRect box = editor->GetBox();
    EXPECT_FALSE(editor->MouseDown({box.left - 1, box.top}, true));
    EXPECT_TRUE(editor->MouseDown({box.right - 1, box.top}, true));
    // The same move selects nothing with false and, below, everything from the pressed place after
    // "hello" with true.
    editor->MouseMove({box.left, box.bottom - 1}, false);
    EXPECT_FALSE(editor->HasSelection());
    editor->MouseMove({box.right - 1, box.bottom - 1}, true);
    EXPECT_STREQ(editor->GetSelectedText(), "\nworld");
}

TEST_F(TextEditorTest, KeepsALyricCentredAndRepaintsAllThatChanges)
{
    for (const int style : {CETextStyleMgr::LyricStyle, CETextStyleMgr::RehearsalStyle, CETextStyleMgr::TitleStyle}) {
        const auto editor = Open("", style);
        // The keys build "jÉff/g", select from after the j to after the g, delete that and then
        // the j, so the text grows, shrinks and ends empty.
        for (const char* keys : {"jÉff", "⏎g", "[↑]", "⌫", "⌫"}) {
            const QImage before = Paint(*editor);
            repainted.Clear();
            Press(*editor, keys);
            QImage after = Paint(*editor);
            EXPECT_NE(after, before);
            // Puts the old picture back inside the reported area only. If the two then still
            // differ, something changed outside it and would have stayed stale on screen.
            QPainter(&after).drawImage(repainted.ToQRect(), before, repainted.ToQRect());
            EXPECT_EQ(after, before) << style << ": " << keys;
        }
        Press(*editor, "mmm");
        if (style == CETextStyleMgr::LyricStyle)
            EXPECT_NEAR(editor->GetBox().Center().x, 102, 1);
        else
            EXPECT_EQ(editor->GetBox().left, 100);
    }
}
