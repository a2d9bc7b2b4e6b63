/*
 * Looks up texts, shared menus and menu bars by their ids and compares them with what the program
 * should show. Menus come back as trees of MenuItemDefinition; one helper writes such a tree as a
 * single line of text, so that a whole menu is compared at once and a failure prints both
 * versions. Ids without an entry are tried too: they give an empty text, an empty bar, or false.
 */
#include "Resources/ResourceTables.h"
#include "Resources/Commands.h"

#include <gtest/gtest.h>

#include <QStringList>

using namespace vx;

namespace {

/// One line of text for a menu and all below it: "&File(&New...=57600 - ...)".
QString Outline(const std::vector<MenuItemDefinition>& items)
{
    // Calls itself for a menu that holds its items, and puts these in parentheses. A shared menu
    // is shown by its number alone, as in "&Zoom>63577", and its items are not followed.
    QStringList parts;
    for (const MenuItemDefinition& item : items) {
        if (item.kind == MenuItemKind::Separator)
            parts << QStringLiteral("-");
        else if (item.kind == MenuItemKind::Command)
            parts << QStringLiteral("%1=%2").arg(item.text).arg(item.command);
        else if (item.sharedMenu != 0)
            parts << QStringLiteral("%1>%2").arg(item.text).arg(item.sharedMenu);
        else
            parts << QStringLiteral("%1(%2)").arg(item.text, Outline(item.items));
    }
    return parts.join(QLatin1Char(' '));
}

QStringList Titles(const std::vector<MenuItemDefinition>& menus)
{
    QStringList titles;
    for (const MenuItemDefinition& menu : menus)
        titles << menu.text;
    return titles;
}

} // namespace

TEST(ResourceText, GivesTheTextOfAnIdAndNothingForOthers)
{
    EXPECT_EQ(ResourceText(26), QStringLiteral("Document %1 has been modified since last saving.\nReload ?"));
    EXPECT_EQ(ResourceText(64778), QStringLiteral("MP3 Export"));
    EXPECT_EQ(ResourceText(63020), QStringLiteral("Reduce tempo for the duration of this note\u2019s value."));
    // The neighbours of ids that exist, such as 25 and 27 around 26, show that a search does not
    // settle for the nearest entry; 0 and the highest value try both ends.
    for (const TextId without : {0u, 25u, 27u, 22000u, 63027u, 64779u, 0xFFFFFFFFu})
        EXPECT_TRUE(ResourceText(without).isEmpty()) << without;
}

TEST(ResourceText, DocumentStringsHaveSevenFields)
{
    // Seven fields need six line breaks. split() keeps empty parts, so a field without text still
    // counts.
    for (const TextId document : {129u, 130u, 271u, 20752u, 20753u})
        EXPECT_EQ(ResourceText(document).split(QLatin1Char('\n')).size(), 7) << document;
}

TEST(Menus, SharedMenuHasItsTitleAndItems)
{
    MenuItemDefinition menu;
    ASSERT_TRUE(FindMenuDefinition(menu, 380));
    EXPECT_EQ(menu.kind, MenuItemKind::Popup);
    EXPECT_EQ(menu.text, QStringLiteral("Scan View Window"));
    EXPECT_EQ(Outline(menu.items), QStringLiteral("&Show=288 - &Image View=64776 &Enf View=64777 - "
                                                  "Zoom &Normal=285 Zoom &50%=286 Zoom &25%=287"));
    // A failed search leaves the menu as it was, so the title of 380 is still there afterwards.
    EXPECT_FALSE(FindMenuDefinition(menu, 381));
    EXPECT_EQ(menu.text, QStringLiteral("Scan View Window"));
}

TEST(Menus, SubMenusHoldTheirOwnItems)
{
    const std::vector<MenuItemDefinition> karaoke = LoadMenuBar(271);
    // Stops the test before karaoke[2] is read from a shorter bar.
    ASSERT_EQ(karaoke.size(), 6u);
    // Wrapped in a list of one, so that the title of the menu is compared along with its items.
    EXPECT_EQ(Outline({karaoke[2]}),
              QStringLiteral("&Options(&Colors(&Background...=57406 &Current lyric...=57407 &Lyric text...=57408) "
                             "&Text size(Lar&gest=57394 &Larger=57395 &Medium=57396 &Smaller=57397 Sm&allest=57398) "
                             "&Ball frequency(Quarter=57399 Eighth=57400 Sixteenth=57401) "
                             "&Scrolling(&Lyrics...=57403 &Ball=57404) Show &dashes=57402)"));
}

TEST(Menus, EveryWindowKindHasItsBar)
{
    const QStringList all{QStringLiteral("&File"),  QStringLiteral("&Edit"),     QStringLiteral("&View"),
                          QStringLiteral("&Tools"), QStringLiteral("&Playback"), QStringLiteral("&Window"),
                          QStringLiteral("&Help")};
    EXPECT_EQ(Titles(LoadMenuBar(129)), all);
    EXPECT_EQ(Titles(LoadMenuBar(20753)), all);
    EXPECT_EQ(Outline(LoadMenuBar(20752)), Outline(LoadMenuBar(20753)));
    EXPECT_EQ(LoadMenuBar(130).size(), 6u);
    EXPECT_EQ(LoadMenuBar(128).size(), 5u);
    // A bar that does not exist is empty and no error.
    EXPECT_TRUE(LoadMenuBar(131).empty());
}

TEST(Menus, RecentFilesHaveAnItemAfterThem)
{
    for (const MenuBarId bar : {128u, 129u, 130u, 271u, 20753u}) {
        const std::vector<MenuItemDefinition> file = LoadMenuBar(bar).front().items;
        // If the command is not found, `recent` ends at size(), and the check fails just as when
        // it is the last item: with 10 items, index 9 gives 10 < 10 and no match gives 11 < 10.
        size_t recent = 0;
        while (recent < file.size() && file[recent].command != commands::RecentFile1)
            ++recent;
        EXPECT_LT(recent + 1, file.size()) << bar;
    }
}

TEST(Menus, SharedMenuAsSubMenuCarriesItsOwnTitle)
{
    // The third menu of this bar is "&View".
    const QString view = Outline({LoadMenuBar(129)[2]});
    EXPECT_TRUE(view.contains(QStringLiteral("&Zoom>63577"))) << view.toStdString();
    EXPECT_TRUE(view.contains(QStringLiteral("Scan View Window>380"))) << view.toStdString();
}
