/*
 * Builds streams in memory, reads them back and checks both the values and how far the reading
 * got. StreamOfVersion makes files of older versions or with damaged bodies, which the writer
 * would not produce by itself. A stream notes a failure and keeps it instead of throwing, so the
 * tests ask HasFailed or SaveFile afterwards. The last two tests go through paths on disk.
 */
#include "Framework/IO/EnfInStream.h"
#include "Framework/IO/EnfOutStream.h"
#include "Framework/IO/EnfVersion.h"

#include <QTemporaryDir>

#include <gtest/gtest.h>

namespace vx {

namespace {

constexpr uint32_t Measure = 0x6D656173; // "meas"

/// A stream that reads the bytes as a file of this version.
CEnfInStream StreamOfVersion(uint16_t version, std::string_view body)
{
    // The header is written by hand because WriteFileHeader stores the current version.
    CEnfOutStream file;
    file.Write<uint32_t>(CEnfOutStream::Magic);
    file.Write<uint16_t>(version);
    file.WriteRaw(body.data(), body.size());
    CEnfInStream stream(file);
    // Leaves the stream knowing its version and standing at byte 6, where the body begins.
    stream.ReadHeader();
    return stream;
}

} // namespace

TEST(EnfStream, EveryFormIsReadAsItWasWritten)
{
    CEnfOutStream out;
    out.WriteFileHeader();
    constexpr uint16_t Version = CurrentEnfVersion;
    // Numbers are stored high byte first, here the version after the four letters.
    EXPECT_EQ(out.GetBytes(), (std::vector<uint8_t>{'E', 'N', 'F', ' ', Version >> 8, Version & 0xFF}));
    out.Write<int16_t>(-2);
    out.Write<bool>(true);
    out.WriteString("Größe");
    out.WriteString("");
    out.WriteData("\1\2\3", 3);
    // The same block twice: one is read into a buffer that is too small, the other as a vector.
    out.WriteData("\1\2\3", 3);
    out.Write<uint16_t>(2); // an array of two numbers
    out.Write<int32_t>(-1);
    out.Write<int32_t>(70'000);

    CEnfInStream in(out);
    in.ReadHeader();
    EXPECT_EQ(in.GetVersion(), CurrentEnfVersion);
    EXPECT_EQ(in.Read<int16_t>(), -2);
    EXPECT_TRUE(in.Read<bool>());
    EXPECT_EQ(in.ReadString(), "Größe");
    EXPECT_EQ(in.ReadString(), "");
    char block[2];
    // Two bytes fit, yet the answer is the stored length, 3, and the stream moves past the whole
    // block. Otherwise the next read would start at the leftover byte.
    EXPECT_EQ(in.ReadData(block, sizeof block), 3u);
    EXPECT_EQ(block[1], 2);
    EXPECT_EQ(in.ReadByteVector(), (std::vector<uint8_t>{1, 2, 3}));
    EXPECT_EQ(in.ReadIntArray(), (std::vector<int32_t>{-1, 70'000}));
    EXPECT_EQ(in.GetBytesLeft(), 0u);
    EXPECT_FALSE(in.HasFailed());
}

TEST(EnfStream, TextsOfEveryVersionAndEncodingBecomeUtf8)
{
    const struct
    {
        uint16_t version;
        // Version 582 has a two-byte length and then Latin-1 text; 583 puts an encoding byte in
        // front. Encoding 2 does not say which Japanese form follows, so ISO-2022-JP, EUC-JP and
        // Shift-JIS have to be told apart by their bytes. An unknown encoding is read as UTF-8.
        std::string stored;
        const char* text;
    } cases[] = {
        {582, {"\0\2\xE9!", 4}, "é!"},
        {583, {"\1\0\1\xE9", 4}, "é"},
        {586, {"\3\0\3A\0B", 6}, "A"},
        {586, {"\7\0\2\xC3\xA9", 5}, "é"}, // an unknown encoding
        {586, {"\2\0\x16\x1B$BF|K\\$N2N\x1B(B \x1B$B%F\x1B(B", 25}, "日本の歌 テ"},
        {586, {"\2\0\x0B\xC6\xFC\xCB\xDC\xA4\xCE\xB2\xCE \xA5\xC6", 14}, "日本の歌 テ"},
        {586, {"\2\0\x0B\x93\xFA\x96\x7B\x82\xCC\x89\xCC \x83\x65", 14}, "日本の歌 テ"},
    };
    for (const auto& test : cases) {
        CEnfInStream stream = StreamOfVersion(test.version, test.stored);
        EXPECT_EQ(stream.ReadString(), test.text);
        // Also holds for "A\0B": the text ends at the zero, but all three stored bytes are
        // consumed.
        EXPECT_EQ(stream.GetBytesLeft(), 0u) << test.text;
        EXPECT_FALSE(stream.HasFailed()) << test.text;
    }
}

TEST(EnfStream, ATextIsCutBetweenCharactersAndTerminated)
{
    CEnfOutStream out;
    out.WriteString("abé");
    // With é this is 65536 bytes, one more than the length field can state. Cutting at 65535 would
    // halve the é, so the whole character goes.
    out.WriteString((std::string(65'534, 'x') + "é").c_str());
    CEnfInStream in(out);
    char buffer[4] = {'#', '#', '#', '#'};
    // "abé" is four bytes and the terminator needs one, so é does not fit and is left out whole.
    in.ReadStringToBuffer(buffer, sizeof buffer);
    EXPECT_STREQ(buffer, "ab");
    EXPECT_EQ(in.ReadString().GetLength(), 65'534);
}

/// Otherwise the file would be saved, and could never be read.
TEST(EnfStream, ACountThatIsTooLargeFails)
{
    CEnfOutStream out;
    // The largest values for a two-byte and a one-byte count; one more would wrap to 0.
    out.WriteCount(65'535);
    out.WriteCount<uint8_t>(255);
    EXPECT_FALSE(out.HasFailed());
    CEnfOutStream cut;
    cut.WriteCount(65'536);
    EXPECT_TRUE(cut.HasFailed());
}

TEST(EnfStream, ReadingPastTheEndGivesZerosAndFailsForGood)
{
    CEnfInStream number = StreamOfVersion(586, "\1\2\3");
    // Three bytes are left for a four-byte number: the answer is 0, not a number made of the part
    // that was there.
    EXPECT_EQ(number.Read<uint32_t>(), 0u);
    EXPECT_TRUE(number.HasFailed());
    number.SetPosition(0);
    // Reading works again after moving back, but the failure stays noted.
    EXPECT_EQ(number.Read<uint8_t>(), 'E');
    EXPECT_TRUE(number.HasFailed());

    // The length says 65535 while one byte follows.
    CEnfInStream text = StreamOfVersion(586, {"\3\xFF\xFF!", 4});
    EXPECT_EQ(text.ReadString(), "");
    EXPECT_TRUE(text.HasFailed());

    // One whole number is there, but the count promises 65535, so the result is empty rather than
    // partly filled.
    CEnfInStream array = StreamOfVersion(586, {"\xFF\xFF\0\0\0\1", 6});
    EXPECT_TRUE(array.ReadIntArray().empty());
    EXPECT_TRUE(array.HasFailed());
}

TEST(EnfStream, TheNextRecordIsFoundHoweverLongThisOneIs)
{
    // 65526 bytes and the head make a record whose stored length would be 0.
    for (const int size : {0, 5, 65'525, 65'526, 200'000}) {
        // The head takes ten bytes: 65525 gives 65535, the largest length two bytes hold, and
        // 65526 gives 65536, which wraps to 0.
        CEnfOutStream out;
        out.BeginRecord(Measure, 7);
        for (int i = 0; i < size; ++i)
            out.Write<uint8_t>(1);
        out.EndRecord();
        out.BeginRecord(Measure, 8);
        out.EndRecord();

        CEnfInStream in(out);
        CEnfInStream::Record record;
        ASSERT_TRUE(in.BeginRecord(record));
        EXPECT_EQ(record.tag, Measure);
        EXPECT_EQ(record.id, 7u);
        // For size 5 EndRecord has three unread bytes to skip. The other sizes are read to their
        // end.
        const int read = size == 5 ? 2 : size; // a reader that knows less than was written
        for (int i = 0; i < read; ++i)
            in.Read<uint8_t>();
        in.EndRecord(record);
        ASSERT_TRUE(in.BeginRecord(record)) << size;
        EXPECT_EQ(record.id, 8u) << size;
        in.EndRecord(record);
        // The end of the stream is an ordinary answer here and not a failure, so a loop over
        // records can stop on it.
        EXPECT_FALSE(in.BeginRecord(record));
        EXPECT_FALSE(in.HasFailed());
    }
}

TEST(EnfStream, FilesAreSavedAndLoadedWhole)
{
    const QTemporaryDir folder;
    const CString path = folder.filePath(QStringLiteral("日本.enf"));
    CEnfOutStream out(path);
    out.WriteFileHeader();
    for (int i = 0; i < 100'000; ++i)
        out.Write<int32_t>(i);
    ASSERT_TRUE(out.SaveFile());

    CEnfInStream in(path);
    ASSERT_TRUE(in.LoadFile());
    in.ReadHeader();
    // Six bytes of header and 100000 numbers of four bytes; the last number starts at 400002.
    EXPECT_EQ(in.GetSize(), 400'006u);
    in.SetPosition(400'002);
    EXPECT_EQ(in.Read<int32_t>(), 99'999);

    EXPECT_FALSE(CEnfInStream(folder.filePath(QStringLiteral("missing")).toUtf8().constData()).LoadFile());
    EXPECT_FALSE(CEnfInStream(":/missing").LoadFile());
    CEnfOutStream nowhere("/no/such/folder/x.enf");
    EXPECT_FALSE(nowhere.SaveFile());
}

TEST(EnfStream, ABlockThatDoesNotFitIsNotSavedCut)
{
    const QTemporaryDir folder;
    CEnfOutStream out(folder.filePath(QStringLiteral("x.enf")).toUtf8().constData());
    const std::vector<uint8_t> block(65'536);
    // One byte more than a two-byte length can state. The failure is kept in the stream and shows
    // when it is saved.
    out.WriteData(block.data(), block.size());
    EXPECT_FALSE(out.SaveFile());
}

} // namespace vx
