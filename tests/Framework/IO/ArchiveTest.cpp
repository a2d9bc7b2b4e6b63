/*
 * Each test sends an archive through a real temporary file: Store hands back the raw bytes an
 * archive wrote, and Load puts given bytes into the same file and reads them through an archive.
 * Expected bytes are spelled out, so the stored form itself is pinned and not just that writing
 * and reading agree. Failures are compared as numbers, which CauseOf takes from the thrown
 * exception, 0 standing for none.
 */
#include "Framework/IO/Archive.h"

#include "Framework/Core/Array.h"
#include "Framework/Core/List.h"
#include "Framework/IO/File.h"

#include <QTemporaryDir>

#include <gtest/gtest.h>

#include <functional>
#include <memory>

namespace vx {

namespace {

// Storing gives the bytes DE C0 00 00. Serialize does not look at the archive's direction, so this
// class serves for storing.
class Note : public CObject
{
    VX_CLASS(Note, CObject)
public:
    void Serialize(CArchive& archive) override { archive.WriteNumber<uint32_t>(0xC0DE); }
};

class ArchiveTest : public testing::Test
{
protected:
    std::string Store(const std::function<void(CArchive&)>& write)
    {
        CFile file(path, CFile::Create);
        CArchive archive(file, CArchive::Storing);
        write(archive);
        // The archive is still open here, so what it wrote must already have reached the file for
        // Length and Read to see it.
        file.Seek(0, CFile::Begin);
        std::string bytes(file.Length(), 0);
        file.Read(bytes.data(), bytes.size());
        return bytes;
    }

    void Load(const std::string& bytes, const std::function<void(CArchive&)>& read)
    {
        CFile file(path, CFile::Create);
        file.Write(bytes.data(), bytes.size());
        file.Seek(0, CFile::Begin);
        CArchive archive(file, CArchive::Loading);
        read(archive);
    }

    /// 0 when nothing was thrown.
    static int CauseOf(const std::function<void()>& call)
    {
        try {
            call();
            return 0;
        }
        catch (CArchiveException* exception) {
            // Exceptions are thrown as pointers; the cause is copied first because Discard gives
            // the object up.
            const int cause = static_cast<int>(exception->cause);
            exception->Discard();
            return cause;
        }
    }

    QTemporaryDir folder;
    CString path = folder.filePath(QStringLiteral("archive"));
};

} // namespace

TEST_F(ArchiveTest, CountsTakeTwoBytesWhileTheyCan)
{
    const std::string bytes = Store([](CArchive& archive) {
        archive.WriteCount(65534);
        archive.WriteCount(65535);
    });
    // 65534 fits as FE FF. 65535 would look like the mark for a long count, so it is stored as
    // that mark, FF FF, and then in four bytes.
    EXPECT_EQ(bytes, std::string("\xFE\xFF\xFF\xFF\xFF\xFF\0\0", 8));
    Load(bytes, [](CArchive& archive) {
        EXPECT_EQ(archive.ReadCount(), 65534u);
        EXPECT_EQ(archive.ReadCount(), 65535u);
        // The eight bytes are used up, so a third count finds the end; the next line writes to an
        // archive that is loading.
        EXPECT_EQ(CauseOf([&] { archive.ReadCount(); }), 3);
        EXPECT_EQ(CauseOf([&] { archive.WriteCount(1); }), 2);
    });
    Store([](CArchive& archive) { EXPECT_EQ(CauseOf([&] { archive.ReadCount(); }), 4); });
}

TEST_F(ArchiveTest, AnObjectIsWrittenOnceAndThenByItsNumber)
{
    Note note;
    CObList list;
    for (CObject* object : {static_cast<CObject*>(&note), static_cast<CObject*>(nullptr), static_cast<CObject*>(&note)})
        list.Append(object);
    // Count 3, the note's contents with no class in front, 0 for null, then 1, the number the note
    // got when it was first written.
    EXPECT_EQ(Store([&](CArchive& archive) { list.Serialize(archive); }), std::string("\3\0\xDE\xC0\0\0\0\0\1\0", 10));
}

TEST_F(ArchiveTest, ObjectsAreFoundByNumberAndClass)
{
    const struct
    {
        // The explicit length keeps the zero bytes. FF 7F announces a four-byte number; the top
        // bit marks a class, as in 0x8001 or 0x80000001.
        std::string bytes;
        int cause;
    } cases[] = {
        {{"\1\0", 2}, 0},
        {{"\0\0", 2}, 0},
        {{"\xFF\x7F\1\0\0\0", 6}, 0},
        {{"\2\0", 2}, 6},             // a list, not a note
        {{"\3\0", 2}, 5},             // no such object
        {{"\xFF\x7F\3\0\0\0", 6}, 5}, //
        {{"\xFF\xFF\0\0", 4}, 6},     // a new class
        {{"\1\x80", 2}, 6},           // an object's number as a class
        {{"\xFF\x7F\1\0\0\x80", 6}, 6},
        {{"\1", 1}, 3},
    };
    Note note;
    CObList list;
    for (const auto& [bytes, cause] : cases) {
        Load(bytes, [&, cause = cause](CArchive& archive) {
            // Numbers follow the order of mapping: the note becomes 1 and the list 2, as the table
            // expects.
            archive.MapObject(&note);
            archive.MapObject(&list);
            EXPECT_EQ(CauseOf([&] { archive.ReadObject(Note::ClassRecord()); }), cause);
        });
    }
}

TEST_F(ArchiveTest, AnArrayKeepsItsSizeAndBelievesNoHugeOne)
{
    CArray<int> array;
    array.Resize(7);
    const std::string bytes = Store([&](CArchive& archive) { array.Serialize(archive); });
    // The count alone is stored, not the seven elements.
    EXPECT_EQ(bytes.size(), 2u);
    array.Resize(0);
    Load(bytes, [&](CArchive& archive) { array.Serialize(archive); });
    EXPECT_EQ(array.GetSize(), 7);
    // After the mark FF FF comes the count 0x7FFFFFFF. It must be refused before the array is
    // resized, hence the 7 below.
    Load("\xFF\xFF\xFF\xFF\xFF\x7F damaged",
         [&](CArchive& archive) { EXPECT_EQ(CauseOf([&] { array.Serialize(archive); }), 3); });
    EXPECT_EQ(array.GetSize(), 7);
}

} // namespace vx
