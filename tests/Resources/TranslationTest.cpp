/*
 * Loads the German translation and checks that it can stand in for the English texts. ResourceText
 * and LoadMenuBar give German as long as the fixture's translator is installed, while the table in
 * resources::texts stays English, so both can be compared side by side. Access keys are checked in
 * both languages.
 */
#include "Framework/GuiTest.h"
#include "Resources/ResourceData.h"

#include <QLocale>
#include <QRegularExpression>
#include <QTranslator>

using namespace vx;

namespace {

/// What callers fill in, and the lines that they split a text at.
QStringList Places(const QString& text)
{
    // For "%1 of %2\n" this finds "%1", "%2" and the line break. The lists are compared in order,
    // so a translation that swaps two places fails.
    static const QRegularExpression place(QStringLiteral("%\\d*[a-zA-Z]|%\\d|\n|\r"));
    QStringList found;
    for (auto matches = place.globalMatch(text); matches.hasNext();)
        found.append(matches.next().captured());
    return found;
}

/// The letters that two items of one menu share, each with that menu's title.
QStringList SharedKeys(const std::vector<MenuItemDefinition>& items, const QString& title)
{
    static const QRegularExpression underlined(QStringLiteral("&(\\w)"));
    QStringList found;
    QString keys;
    for (const MenuItemDefinition& item : items) {
        const QString key = underlined.match(item.text).captured(1).toLower();
        // contains() is true for an empty string, so items without a key have to be left out.
        if (!key.isEmpty() && keys.contains(key))
            found.append(title + QStringLiteral(": ") + key);
        keys += key;
        // A submenu starts with no keys taken, as a letter has to be unique only within its own
        // menu.
        found += SharedKeys(item.items, item.text);
    }
    return found;
}

/// German, as the program loads it.
class Translation : public GuiTest
{
protected:
    void SetUp() override
    {
        const QString folder = QCoreApplication::applicationDirPath() + QStringLiteral("/translations/");
        // Looks in the folder for a name such as Vexmora_de.qm.
        ASSERT_TRUE(german.load(QLocale(QStringLiteral("de")), QStringLiteral("Vexmora"), QStringLiteral("_"), folder));
        QCoreApplication::installTranslator(&german);
    }
    // The translator is installed for the whole application and would otherwise turn the texts of
    // later tests German. Removing it a second time does no harm.
    void TearDown() override { QCoreApplication::removeTranslator(&german); }

    QTranslator german;
};

} // namespace

TEST_F(Translation, KeepsThePlacesThatCallersFillIn)
{
    for (size_t n = 0; n < resources::textCount; ++n) {
        const QString english = QString::fromUtf8(resources::texts[n].text);
        const QString text = ResourceText(resources::texts[n].id);
        EXPECT_EQ(Places(english), Places(text)) << resources::texts[n].id << ": " << qPrintable(text);
        EXPECT_EQ(english.startsWith(u' '), text.startsWith(u' ')) << resources::texts[n].id;
        EXPECT_EQ(english.endsWith(u' '), text.endsWith(u' ')) << resources::texts[n].id;
    }
}

TEST_F(Translation, TellsEqualTextsApart)
{
    // Two ids share one English word, so the translation has to go by more than the text.
    EXPECT_EQ(ResourceText(16418), QStringLiteral("Be"));         // "Flat", an accidental
    EXPECT_EQ(ResourceText(55008), QStringLiteral("Waagerecht")); // "Flat", a line
    EXPECT_EQ(LoadMenuBar(129).front().text, QStringLiteral("&Datei"));
}

TEST_F(Translation, EachKeyOfAMenuLeadsToOneItem)
{
    // German comes first because SetUp has installed it; the second round takes it away and finds
    // the English menus.
    for (const bool isGerman : {true, false}) {
        if (!isGerman)
            QCoreApplication::removeTranslator(&german);
        for (const MenuBarId bar : {128u, 129u, 130u, 271u, 20753u})
            EXPECT_EQ(SharedKeys(LoadMenuBar(bar), QString::number(bar)).join(u'\n').toStdString(), "");
    }
}
