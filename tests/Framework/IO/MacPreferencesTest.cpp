/*
 * Writes settings into a profile and reads them back through the same object, a second one or
 * another process. Values are found by section and name; what is missing or cannot be used gives
 * the caller's default, and a write that is refused answers false. The profile outlasts the object
 * that wrote it, which is why each test works under its own name.
 */
#include "Framework/IO/MacPreferences.h"

#include <QFile>
#include <QSettings>

#include <gtest/gtest.h>

#include <sys/wait.h>
#include <unistd.h>

namespace vx {

namespace {

constexpr const char* Organisation = "Preferences Test";

/// A profile of its own for each test.
class MacPreferences : public testing::Test
{
protected:
    MacPreferences()
        : application(testing::UnitTest::GetInstance()->current_test_info()->name()), profile(Organisation, application)
    {}

    // Has to be declared before profile, which is constructed from it.
    const char* application;
    CMacPreferences profile;
};

} // namespace

TEST_F(MacPreferences, ANewObjectReadsWhatAnotherWrote)
{
    EXPECT_TRUE(profile.WriteInt("Settings", "610", -5));
    // Quotes, the semicolon, the line break and a text starting with @ all have a meaning in
    // settings files and must come back unchanged.
    EXPECT_TRUE(profile.WriteString("Settings", "name", "Größe, \"Tempo\"; 三\n@Invalid()"));
    EXPECT_TRUE(profile.WriteString("Settings", "empty", ""));
    const uint8_t bytes[] = {0, 255, 10, 64};
    EXPECT_TRUE(profile.WriteBinary("Recent File List", "block", bytes, sizeof bytes));

    // The first object is still alive, so its writes must be visible without waiting for its
    // destructor.
    const CMacPreferences other(Organisation, application);
    EXPECT_EQ(other.ReadInt("Settings", "610", 1), -5);
    EXPECT_EQ(other.ReadString("Settings", "name", "default"), "Größe, \"Tempo\"; 三\n@Invalid()");
    // An empty text is a stored value and does not give the default.
    EXPECT_EQ(other.ReadString("Settings", "empty", "default"), "");
    std::vector<uint8_t> read;
    EXPECT_TRUE(other.ReadBinary("Recent File List", "block", read));
    EXPECT_EQ(read, std::vector<uint8_t>(bytes, bytes + sizeof bytes));
}

TEST_F(MacPreferences, MissingAndForeignValuesGiveTheDefault)
{
    profile.WriteString("S", "text", "seven");
    EXPECT_EQ(profile.ReadInt("S", "text", 5), 0) << "a text is a number, if not a sensible one";
    EXPECT_EQ(profile.ReadInt("S", "missing", 5), 5);
    EXPECT_EQ(profile.ReadInt("S", nullptr, 5), 5);
    EXPECT_EQ(profile.ReadString("S", "missing", "x"), "x");
    std::vector<uint8_t> bytes{1};
    EXPECT_FALSE(profile.ReadBinary("S", "text", bytes));
    // A failed read leaves the caller's vector as it was.
    EXPECT_EQ(bytes.size(), 1u);
}

TEST_F(MacPreferences, DeletingReachesOneValueOneSectionOrAll)
{
    // The stored values are not 0, so a 0 below is the default and means that the value is gone.
    for (const char* section : {"A", "B"}) {
        profile.WriteInt(section, "1", 1);
        profile.WriteInt(section, "2", 2);
    }
    EXPECT_TRUE(profile.DeleteValue("A", "1"));
    EXPECT_EQ(profile.ReadInt("A", "1", 0), 0);
    EXPECT_EQ(profile.ReadInt("A", "2", 0), 2);
    EXPECT_TRUE(profile.DeleteSection("A"));
    EXPECT_EQ(profile.ReadInt("A", "2", 0), 0);
    EXPECT_EQ(profile.ReadInt("B", "2", 0), 2);
    profile.ClearAll();
    EXPECT_EQ(profile.ReadInt("B", "2", 0), 0);
}

TEST_F(MacPreferences, NothingIsStoredWithoutANameOrAValue)
{
    // Without an application name there is no profile: changes are refused and reads give the
    // default.
    CMacPreferences nameless(Organisation, "");
    EXPECT_FALSE(nameless.WriteInt("S", "1", 1));
    EXPECT_FALSE(nameless.DeleteSection("S"));
    EXPECT_EQ(nameless.ReadInt("S", "1", 7), 7);
    EXPECT_FALSE(profile.WriteInt(nullptr, "1", 1));
    // Null is no value, unlike the empty text, and neither is a block of no bytes.
    EXPECT_FALSE(profile.WriteString("S", "1", nullptr));
    EXPECT_FALSE(profile.WriteBinary("S", "1", "x", 0));
}

TEST_F(MacPreferences, TheNextProcessReadsTheSettings)
{
    const pid_t writer = fork();
    if (writer == 0) {
        CMacPreferences mine(Organisation, application);
        // _exit keeps the child from running the rest of the tests and the parent's destructors.
        // The write's result travels as the exit code.
        _exit(mine.WriteInt("Settings", "1", 42) ? 0 : 1);
    }
    int status = -1;
    waitpid(writer, &status, 0);
    ASSERT_EQ(status, 0);
    // This object was made before the child wrote, so it must look at the stored settings again.
    EXPECT_EQ(profile.ReadInt("Settings", "1", 0), 42);
}

TEST_F(MacPreferences, ABatchStoresItsChangesOnceAtItsEnd)
{
    const QString path = QSettings(QString::fromUtf8(Organisation), QString::fromUtf8(application)).fileName();
    {
        const ProfileBatch batch;
        {
            const ProfileBatch inner;
            // The end of the inner batch must not store anything while the outer one is open,
            // though reading already gives the new value.
            profile.WriteInt("S", "1", 1);
        }
        EXPECT_EQ(profile.ReadInt("S", "1", 0), 1);
        EXPECT_FALSE(QFile::exists(path)) << "stored before the end";
    }
    EXPECT_TRUE(QFile::exists(path));
}

} // namespace vx
