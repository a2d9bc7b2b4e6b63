/*
 * Runs CFile and CFileFind against a temporary folder of real files, which Qt makes and reads back
 * so that CFile is not checked against itself. A failed Open answers false and fills in the
 * exception it was given, while a failed Close throws one as a pointer. Pipes and devices such as
 * /dev/zero and /dev/full bring about conditions that plain files cannot. The folder is deleted
 * with the fixture after each test.
 */
#include "Framework/IO/File.h"

#include "Framework/Core/Exception.h"
#include "Framework/IO/FileFind.h"

#include <QDir>
#include <QFile>
#include <QTemporaryDir>

#include <gtest/gtest.h>

#include <sys/stat.h>

namespace vx {

namespace {

class File : public testing::Test
{
protected:
    CString At(const char* name) const { return folder.path() + QLatin1Char('/') + QString::fromUtf8(name); }

    CString Make(const char* name, const char* contents = "old") const
    {
        // Opening for writing empties an existing file, so a test can call this again to get the
        // old contents back.
        QFile file(At(name).ToQString());
        file.open(QFile::WriteOnly);
        file.write(contents);
        return At(name);
    }

    /// Whoever opens it as an ordinary file waits for ever.
    CString Pipe(const char* name) const
    {
        EXPECT_EQ(mkfifo(At(name), 0600), 0);
        return At(name);
    }

    static std::string Contents(const char* path)
    {
        QFile file(QString::fromUtf8(path));
        file.open(QFile::ReadOnly);
        return file.readAll().toStdString();
    }

    const QTemporaryDir folder;
};

} // namespace

TEST_F(File, TheFlagsSayWhatHappensToOldContents)
{
    const struct
    {
        // ForWriting and Create both empty the file. KeepContents takes that back for Create, and
        // ForReadingAndAdding writes at the end without any Seek.
        uint32_t flags;
        const char* result;
    } cases[] = {
        {CFile::ForWriting, "new"},
        {CFile::ForReadingAndAdding, "oldnew"},
        {CFile::Create | CFile::ForWriting, "new"},
        {CFile::Create | CFile::KeepContents | CFile::ForReadingAndAdding, "oldnew"},
    };
    for (const auto& test : cases) {
        // Each round needs the old contents again, since the one before changed them.
        const CString path = Make("Größe.ä.txt");
        CFile file(path, test.flags);
        file.Write("new", 3);
        file.Close();
        EXPECT_EQ(Contents(path), test.result) << test.flags;
    }
}

TEST_F(File, AFailedOpeningSaysWhy)
{
    const struct
    {
        // The name of 300 letters is longer than file systems usually allow. The pipes and
        // /dev/zero must be refused at once: reading would wait or go on without end, and the
        // second pipe has nobody reading from it.
        CString path;
        uint32_t flags;
        FileCause cause;
    } cases[] = {
        {At("missing"), CFile::ForReading, FileCause::FileNotFound},
        {At("missing/file"), CFile::Create, FileCause::FileNotFound},
        {Make("plain") + "/file", CFile::ForReading, FileCause::BadPath},
        {At("."), CFile::ForReading, FileCause::AccessDenied},
        {At(std::string(300, 'x').c_str()), CFile::Create, FileCause::BadPath},
        {Pipe("song.mid"), CFile::ForReading, FileCause::InvalidFile},
        {Pipe("song.enf"), CFile::ForWriting, FileCause::HardwareError},
        {"/dev/zero", CFile::ForReading, FileCause::InvalidFile},
        {":/no/such/resource", CFile::ForReading, FileCause::FileNotFound},
        {"", CFile::ForReading, FileCause::FileNotFound},
    };
    for (const auto& test : cases) {
        CFile file;
        CFileException error;
        EXPECT_FALSE(file.Open(test.path, test.flags, &error));
        EXPECT_EQ(error.cause, test.cause) << test.path;
        // The name is the path exactly as it was given, even an empty one.
        EXPECT_EQ(error.fileName, test.path);
        EXPECT_FALSE(file.IsOpen());
    }
}

TEST_F(File, NumbersStoredInEitherOrderAreReadAndPatched)
{
    CFile file(At("numbers"), CFile::Create);
    const uint32_t number = 0x01020304;
    // On a little-endian machine this stores 01 02 03 04, the high byte first.
    file.WriteReversed(&number, sizeof number);
    file.Write("tail", 4);
    file.Seek(3, CFile::Begin);
    // Overwrites the 04 in place: the length stays 8 and the position moves to 4, so the number
    // now reads 0x01020305.
    file.Write("\x05", 1);
    EXPECT_EQ(file.Length(), 8);
    EXPECT_EQ(file.Position(), 4);

    // Eight bytes back from the end is the start of the file.
    file.Seek(-8, CFile::End);
    uint32_t read = 0;
    EXPECT_EQ(file.ReadReversed(&read, sizeof read), 4u);
    EXPECT_EQ(read, 0x01020305u);
    char rest[10];
    EXPECT_EQ(file.Read(rest, sizeof rest), 4u) << "no more than there is";
}

TEST_F(File, AFileBuiltIntoTheProgramReadsLikeOneOnDisk)
{
    const char* path = ":/tests/FileTest.bin";
    CFile file(path, CFile::ForReading);
    // Filled with # because the contents include zeros, which unread bytes could otherwise pass
    // for.
    std::string contents(static_cast<size_t>(file.Length()), '#');
    file.Read(contents.data(), contents.size());
    EXPECT_EQ(contents, std::string("a\0b\0\0c", 6));
    EXPECT_FALSE(file.Open(path, CFile::ForWriting));
}

TEST_F(File, ACloneSharesTheStreamUntilBothAreClosed)
{
    auto file = std::make_unique<CFile>(At("shared"), CFile::Create);
    file->Write("one ", 4);
    // The clone continues at the shared position, so its "two" lands behind "one ".
    const std::unique_ptr<CFile> clone = file->Clone();
    // Closing one of the two must bring its bytes to disk but leave the stream open for the other.
    file->Close();
    EXPECT_EQ(Contents(At("shared")), "one ") << "closing reports on what was written so far";
    // Destroying the first file must not end the clone's stream either.
    file.reset();
    clone->Write("two", 3);
    clone->Close();
    EXPECT_EQ(Contents(At("shared")), "one two");
}

TEST_F(File, AFullDeviceIsReported)
{
    CFile file("/dev/full", CFile::ForWriting);
    // Outside the try on purpose: one byte stays in the buffer, so the full device is first
    // noticed when Close writes it out.
    file.Write("x", 1);
    try {
        file.Close();
        FAIL() << "the byte was lost without a word";
    }
    catch (CFileException* exception) {
        EXPECT_EQ(exception->cause, FileCause::DiskFull);
        EXPECT_EQ(exception->fileName, "/dev/full");
        exception->Discard();
    }
    // The file counts as closed even though closing it failed.
    EXPECT_FALSE(file.IsOpen());
}

TEST_F(File, TheStatusNamesAFileExactly)
{
    Make("a1.enf", "12345");
    Make(".hidden");
    FileStatusRecord status;
    // As a pattern this would match a1.enf.
    EXPECT_FALSE(CFile::QueryStatus(At("a?.enf"), status)) << "a path is no pattern";
    EXPECT_TRUE(CFile::QueryStatus(At(".hidden"), status));
    ASSERT_TRUE(CFile::QueryStatus(At("a1.enf"), status));
    EXPECT_EQ(status.size, 5);
    EXPECT_EQ(status.attributes, 0u);
    EXPECT_LE(std::abs(status.modificationTime.seconds - TimeValue::Now().seconds), 60);
}

TEST_F(File, ASearchFindsEveryMatchAndPassesOverVanishedFiles)
{
    for (const char* name : {"b.enf", "a.enf", "C.enf", "plain", "x.mid"})
        Make(name);
    QDir(folder.path()).mkdir(QStringLiteral("folder"));

    const auto search = [this](const char* pattern, const char* removedMeanwhile = nullptr) {
        CFileFind find;
        std::string found;
        // StartSearch tells whether there is a match, but NextMatch has to be called before its
        // name can be read. NextMatch answers whether another one follows, so the body still
        // handles the last match when more has become false.
        bool more = find.StartSearch(At(pattern));
        while (more) {
            // Runs after the search has started, so the file vanishes between being looked for and
            // its turn.
            if (removedMeanwhile != nullptr)
                QFile::remove(At(removedMeanwhile).ToQString());
            more = find.NextMatch();
            EXPECT_EQ(find.MatchPath(), At(find.MatchName()));
            found += find.MatchName().ToStdString() + (find.IsFolder() ? "/ " : " ");
        }
        return found;
    };
    // "*.*" also matches names without a dot, and folders. The order ignores case, or C.enf would
    // come first.
    EXPECT_EQ(search("*.*"), "a.enf b.enf C.enf folder/ plain x.mid ");
    EXPECT_EQ(search("?.enf"), "a.enf b.enf C.enf ");
    EXPECT_EQ(search("*.enf", "b.enf"), "a.enf C.enf ");
    EXPECT_EQ(search("*.tif"), "");
}

} // namespace vx
