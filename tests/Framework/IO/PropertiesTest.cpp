/*
 * Declares a fixed set of settings, changes them in one owner and reads them in another, by way of
 * the application's profile or a document stream. The load flag decides which: with true a setting
 * is tied to the profile, with false it stays out of it. Settings lie in a main map and a page
 * map, and each is known by its number and its kind. The fixture's CWinApp supplies the profile,
 * so it has to exist before any owner declares its settings.
 */
#include "Framework/IO/PropertiesOwner.h"

#include "Framework/IO/EnfInStream.h"
#include "Framework/IO/EnfOutStream.h"
#include "Framework/Threads/WinApp.h"

#include <gtest/gtest.h>

namespace vx {

namespace {

// The values matter beyond this enumeration: they are the keys in the profile, so Count is found
// there as "2" and Name as "5".
enum Setting : uint32_t
{
    Flag = 1,
    Count,
    Colour,
    Factor,
    Name,
    Block,
    Button,
    FontSetting,
    PageCount,
    // 1552 is 0x610, and its key is "610": keys are written in hexadecimal.
    HexadecimalKey = 1552
};

class Settings : public IPropertiesOwner
{
public:
    using IPropertiesOwner::GetMainMap;
    using IPropertiesOwner::GetPageMap;
};

/// What the program declares when it starts.
void DeclareAll(Settings& settings, bool load = true)
{
    // The map must exist before anything is declared in it.
    settings.CreateMainMap(load);
    settings.DeclareBool(Flag, load, true);
    settings.DeclareInt(Count, load, 5);
    settings.DeclareDword(Colour, load, 0xFFFFFF);
    settings.DeclareString(Name, load, "nobody");
    settings.DeclareBinary(Block, load, {1, 2});
    settings.DeclareInt(HexadecimalKey, load, 0);
    // From here on declarations go into the page map. The same DeclareInt put Count into the main
    // map above and puts PageCount into this one.
    settings.CreatePageMap(load);
    settings.DeclareDouble(Factor, load, 1.5);
    settings.DeclareInt(PageCount, load, 6);
    settings.DeclareCommand(Button, 32899);
}

class Properties : public testing::Test
{
protected:
    /// Each test has a profile of its own.
    Properties() : application(testing::UnitTest::GetInstance()->current_test_info()->name(), argumentCount, arguments)
    {}

    // Runs before the first fixture is made, so the organisation is known when the CWinApp is
    // constructed.
    static void SetUpTestSuite() { QCoreApplication::setOrganizationName(QStringLiteral("Vexmora")); }

    double SaveAndLoad(double value)
    {
        Settings first;
        DeclareAll(first);
        // The first owner is still alive when the next one loads, so Set itself must have stored
        // the value.
        first.GetPageMap()->Set(Factor, PropertyType::Double, value);
        Settings next;
        DeclareAll(next);
        return next.GetPageDouble(Factor);
    }

private:
    // These three are declared before application because it is constructed from them and must not
    // outlive them.
    int argumentCount = 1;
    char name[5] = "test";
    char* arguments[2] = {name, nullptr};

protected:
    CWinApp application;
};

} // namespace

TEST_F(Properties, WhatIsNotThereReadsAsItsOwnAnswer)
{
    Settings settings;
    // Without maps the answers are 0 and empty; once the maps exist, an unknown number or a wrong
    // kind gives -1 or "error" instead.
    EXPECT_EQ(settings.GetInt(Count), 0);
    EXPECT_EQ(settings.GetString(Name), "");
    EXPECT_EQ(settings.GetPageDouble(Factor), 0.0);

    DeclareAll(settings);
    EXPECT_EQ(settings.GetInt(99), -1);
    EXPECT_EQ(settings.GetInt(Colour), -1) << "another kind of number";
    EXPECT_EQ(settings.GetString(99), "error");
    EXPECT_EQ(settings.GetPageDouble(PageCount), -1.0);
    EXPECT_FALSE(settings.GetBool(Count));
    EXPECT_TRUE(settings.GetBinary(Name).empty());
    // Colour was declared as another kind, so this changes nothing.
    settings.SetInt(Colour, 7);
    EXPECT_EQ(settings.GetDword(Colour), 0xFFFFFFu);
}

TEST_F(Properties, ChangesAreStillThereInTheNextRun)
{
    Settings settings;
    DeclareAll(settings);
    settings.SetBool(Flag, false);
    settings.SetInt(Count, -7);
    settings.SetInt(HexadecimalKey, 9);
    // The top bit is set, so this value does not fit into a signed number and shows whether it is
    // stored as one.
    settings.SetDword(Colour, 0xFF000080);
    settings.SetString(Name, "Größe");
    settings.SetBinary(Block, {0, 255});

    Settings next;
    DeclareAll(next);
    EXPECT_FALSE(next.GetBool(Flag));
    EXPECT_EQ(next.GetInt(Count), -7);
    EXPECT_EQ(next.GetDword(Colour), 0xFF000080);
    EXPECT_EQ(next.GetString(Name), "Größe");
    EXPECT_EQ(next.GetBinary(Block), (std::vector<uint8_t>{0, 255}));
    EXPECT_EQ(application.ReadProfileInt("Settings", "610", 0), 9);

    // Changes the values in memory but not the profile, which is why reloading brings the -7 back.
    next.RestoreDefaults();
    EXPECT_EQ(next.GetInt(Count), 5);
    next.ReloadFromProfile();
    EXPECT_EQ(next.GetInt(Count), -7);
}

TEST_F(Properties, ADocumentsSettingsStayOutOfTheProfile)
{
    Settings document;
    DeclareAll(document, false);
    document.SetInt(Count, 12);
    // Even saving explicitly must not write settings that were declared without load.
    document.GetMainMap()->SaveAll();
    EXPECT_EQ(application.ReadProfileInt("Settings", "2", -1), -1);
}

TEST_F(Properties, FractionsKeepTheirHundredths)
{
    // Further digits are cut off, not rounded: 1.239 would round to 1.24.
    EXPECT_EQ(SaveAndLoad(1.239), 1.23);
    // The whole part is 0 and cannot carry the sign.
    EXPECT_EQ(SaveAndLoad(-0.5), -0.5);
    // As a double 1.15 lies slightly below its decimal value, and times 100 it gives just under
    // 115. Plain cutting would make it 1.14 and could lose more with each save.
    double value = 1.15;
    for (int save = 0; save < 3; ++save)
        value = SaveAndLoad(value);
    EXPECT_EQ(value, 1.15);
}

TEST_F(Properties, AnEmptyTextIsAValueUnlessDeclaredOtherwise)
{
    // "5" is the key of Name.
    application.WriteProfileString("Settings", "5", "");
    Settings settings;
    settings.CreateMainMap(true);
    // The last argument says whether an empty stored text gives way to the default; here it does
    // not.
    settings.DeclareString(Name, true, "first", false);
    settings.DeclareString(Name, true, "second", true); // the one declared first stays
    EXPECT_EQ(settings.GetString(Name), "");
    // A new map forgets the earlier declaration, so the next one counts.
    settings.CreateMainMap(true);
    settings.DeclareString(Name, true, "default", true);
    EXPECT_EQ(settings.GetString(Name), "default");
}

TEST_F(Properties, TheDialogChangesNothingBeforeItIsCommitted)
{
    Settings settings;
    DeclareAll(settings);
    PropertyMap& map = *settings.GetMainMap();
    settings.SetInt(Count, 8);
    // False copies the values into the working copies that a dialog edits; true, further down,
    // copies them back.
    map.ExchangeAll(false);
    EXPECT_EQ(std::get<int32_t>(map.Find(Count)->workingCopy), 8);
    // Puts the defaults into the working copies alone, so the value stays 8 until it is committed.
    map.ResetAll();
    EXPECT_EQ(settings.GetInt(Count), 8);
    map.ExchangeAll(true);
    EXPECT_EQ(settings.GetInt(Count), 5);
}

TEST_F(Properties, ADocumentKeepsItsSettings)
{
    Settings written;
    DeclareAll(written, false);
    written.SetBool(Flag, false);
    // Too large for two bytes, so a shortened number would show.
    written.SetInt(Count, -70'000);
    written.SetString(Name, "三");
    written.SetPageInt(PageCount, 3);
    written.GetPageMap()->Set(Factor, PropertyType::Double, -1.15);
    CEnfOutStream out;
    written.WriteProperties(out);
    // Marks the byte after the settings: it is read correctly below only if exactly the written
    // bytes were consumed.
    out.Write<uint8_t>('!');

    CEnfInStream in(out);
    Settings read;
    DeclareAll(read, false);
    read.ReadProperties(in);
    EXPECT_FALSE(read.GetBool(Flag));
    EXPECT_EQ(read.GetInt(Count), -70'000);
    EXPECT_EQ(read.GetString(Name), "三");
    EXPECT_EQ(read.GetBinary(Block), (std::vector<uint8_t>{1, 2})) << "a document only says that there is one";
    EXPECT_EQ(read.GetPageInt(PageCount), 3);
    EXPECT_EQ(read.GetPageDouble(Factor), -1.15);
    EXPECT_EQ(in.Read<uint8_t>(), '!');
    EXPECT_FALSE(in.HasFailed());
}

// What other versions of the program wrote: settings this one does not know, or knows as another kind
TEST_F(Properties, ForeignSettingsNeverShiftWhatFollows)
{
    FontDescription font;
    // Settings does not declare the font, so all of it, long name included, has to be skipped.
    std::fill_n(font.faceName, 200, 'f');
    PropertyMap others(false);
    const auto add = [&](uint32_t id, PropertyType type, PropertyValue value) {
        others.Add(std::make_unique<CPropertyItem>(id, type, std::move(value)));
    };
    // Kinds that can be converted are: 2 becomes true, 12.5 becomes 12 and a file path becomes a
    // text. The text for Colour cannot, so its default stays.
    add(Flag, PropertyType::Dword, 2u);
    add(Count, PropertyType::Double, 12.5);
    add(Colour, PropertyType::String, CString("red"));
    add(Name, PropertyType::FilePath, CString("/a"));
    // Button is declared in the page map, so the main map that reads this list does not know it.
    add(Button, PropertyType::Command, 1u);
    add(FontSetting, PropertyType::Font, font);
    add(100, PropertyType::Bool, true);
    add(101, PropertyType::Binary, std::vector<uint8_t>{1, 2, 3});
    add(102, PropertyType::Int, int32_t{'s'});
    // A known setting comes last: its value is right only if everything before it was passed over
    // by its exact length.
    add(HexadecimalKey, PropertyType::Int, int32_t{42});
    CEnfOutStream out;
    others.WriteList(out);

    CEnfInStream in(out);
    Settings settings;
    DeclareAll(settings, false);
    settings.GetMainMap()->ReadList(in);
    EXPECT_TRUE(settings.GetBool(Flag));
    EXPECT_EQ(settings.GetInt(Count), 12);
    EXPECT_EQ(settings.GetDword(Colour), 0xFFFFFFu) << "a text is no colour";
    EXPECT_EQ(settings.GetString(Name), "/a");
    EXPECT_EQ(settings.GetInt(HexadecimalKey), 42);
    EXPECT_EQ(in.GetBytesLeft(), 0u);
    EXPECT_FALSE(in.HasFailed());
}

TEST_F(Properties, OldDocumentsHaveShortNumbers)
{
    CEnfOutStream file;
    file.Write<uint32_t>(CEnfOutStream::Magic);
    file.Write<uint16_t>(527);
    file.Write<uint32_t>(Count);
    // In this version the number takes one byte after its kind, and it is unsigned: C8 gives 200,
    // not -56.
    file.WriteRaw("i\xC8", 2);
    file.Write<uint32_t>(Colour);
    // Four bytes follow the kind, high byte first: 00 00 01 00 is 256.
    file.WriteRaw("2\0\0\1\0", 5);
    file.Write<uint32_t>(Factor);
    // The fraction is stored as hundredths in one byte: 0x73 is 115, which gives 1.15.
    file.WriteRaw("d\x73", 2);

    CEnfInStream in(file);
    in.ReadHeader();
    Settings settings;
    DeclareAll(settings, false);
    // DeclareAll puts Factor into the page map, but this list is read by the main map.
    settings.GetMainMap()->Add(std::make_unique<CPropertyItem>(Factor, PropertyType::Double, 0.0));
    settings.GetMainMap()->ReadList(in);
    EXPECT_EQ(settings.GetInt(Count), 200);
    EXPECT_EQ(settings.GetDword(Colour), 256u);
    EXPECT_EQ(settings.GetMainMap()->Get<double>(Factor, PropertyType::Double), 1.15);
    // What was read before the end was reached keeps its values, as checked above.
    EXPECT_TRUE(in.HasFailed()) << "the list has no end";
}

} // namespace vx
