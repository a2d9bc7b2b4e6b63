/*
 * Checks the string class from sharing and editing to searching, formatting, Qt conversion and
 * threads. Copies share one text until one of them changes, so several tests keep a second copy
 * and look at it after the change. Lengths and positions count bytes of UTF-8.
 */
#include "Framework/Core/String.h"

#include <gtest/gtest.h>

#include <cstring>
#include <thread>
#include <vector>

namespace vx {

TEST(String, CopiesShareTheirTextUntilOneChanges)
{
    CString first = "Sonata";
    CString second = first;
    EXPECT_EQ(static_cast<const char*>(first), static_cast<const char*>(second));
    second += " No. 2";
    EXPECT_EQ(first, "Sonata");
    EXPECT_EQ(second, "Sonata No. 2");
    second = first;
    second.SetCharAt(0, 'C');
    EXPECT_EQ(first, "Sonata");
    second = "A longer text than before";
    EXPECT_EQ(first, "Sonata");
}

TEST(String, TakesPartsOfItsOwnText)
{
    const CString original = "presto assai";
    const struct
    {
        // The second argument points into the text being changed, so the change must not free or
        // overwrite it before reading it.
        void (*change)(CString& text, const char* own);
        const char* result;
    } cases[] = {
        {[](CString& text, const char* own) { text = own + 7; }, "assai"},
        {[](CString& text, const char* own) { text += own + 6; }, "presto assai assai"},
        {[](CString& text, const char*) { text += text; }, "presto assaipresto assai"},
        {[](CString& text, const char* own) { text.Insert(0, own + 7); }, "assaipresto assai"},
        {[](CString& text, const char* own) { text.ReplaceAll(own + 11, own + 7); }, "presto assaassai"},
        {[](CString& text, const char* own) { text.Format("%s, %s", own, own + 7); }, "presto assai, assai"},
    };
    for (const auto& [change, result] : cases) {
        // First the text shares its storage with the original and has to get its own; then it has
        // room for 100 and can change in place, where source and target may overlap.
        CString shared = original;
        change(shared, shared);
        EXPECT_EQ(shared, result);
        CString own = original;
        change(own, own.ReserveBuffer(100));
        EXPECT_EQ(own, result) << "with room in its own buffer";
    }
    EXPECT_EQ(original, "presto assai");
}

TEST(String, PartsAreCutToTheText)
{
    const CString text = "abcdef";
    EXPECT_EQ(text.Left(2), "ab");
    EXPECT_EQ(text.Left(-1), "");
    EXPECT_EQ(text.Left(100), "abcdef");
    EXPECT_EQ(text.Right(2), "ef");
    EXPECT_EQ(text.Right(-1), "");
    EXPECT_EQ(text.Right(100), "abcdef");
    EXPECT_EQ(text.Mid(2, 100), "cdef");
    EXPECT_EQ(text.Mid(-3, 2), "ab");
    EXPECT_EQ(text.Mid(2, -1), "");
    EXPECT_EQ(text.MidFrom(10), "");
    EXPECT_EQ(text.LeadingRunIn("cba"), "abc");
    EXPECT_EQ(text.LeadingRunNotIn("xd"), "abc");
}

TEST(String, Finds)
{
    const CString text = "forte, piano, forte";
    EXPECT_EQ(text.FindChar(','), 5);
    EXPECT_EQ(text.FindChar('z'), -1);
    EXPECT_EQ(text.FindCharFrom(',', 6), 12);
    // The text starts with f, yet a start outside it finds nothing instead of being cut to it.
    EXPECT_EQ(text.FindCharFrom('f', -1), -1);
    EXPECT_EQ(text.FindCharFrom('f', 100), -1);
    EXPECT_EQ(text.Find("forte", 1), 14);
    EXPECT_EQ(text.Find("mezzo"), -1);
    EXPECT_EQ(text.FindLast(','), 12);
    // The place in the text decides, not the order in the set: p at 7 comes before n at 10.
    EXPECT_EQ(text.FindAnyOf("np"), 7);
}

TEST(String, SplitsIntoTokensAndFields)
{
    const CString text = "  a, b";
    int position = 0;
    EXPECT_EQ(text.NextToken(" ,", position), "a");
    EXPECT_EQ(text.NextToken(" ,", position), "b");
    EXPECT_EQ(text.NextToken(" ,", position), "");
    EXPECT_EQ(position, -1);
    EXPECT_EQ(text.NextToken(" ,", position), "");

    CString field = "before";
    EXPECT_FALSE(ExtractField(field, nullptr, 0, '\n'));
    EXPECT_EQ(field, "before");
    const char* fields[] = {"", "ENF", "", "last"};
    for (int i = 0; i < 4; ++i) {
        EXPECT_TRUE(ExtractField(field, "\nENF\n\nlast", i, '\n'));
        EXPECT_EQ(field, fields[i]);
    }
    // Past the last field the output is cleared, whereas a null source leaves it alone.
    EXPECT_FALSE(ExtractField(field, "\nENF\n\nlast", 4, '\n'));
    EXPECT_EQ(field, "");
}

TEST(String, InsertsDeletesAndReplaces)
{
    CString text = "abc";
    EXPECT_EQ(text.Insert(-5, "<"), 4);
    EXPECT_EQ(text.Insert(1000, ">"), 5);
    EXPECT_EQ(text.Insert(1, nullptr), 5);
    EXPECT_EQ(text, "<abc>");
    // Delete returns the length before the cut, 5 here, while Insert returns the new one.
    EXPECT_EQ(text.Delete(1, 3), 5);
    EXPECT_EQ(text.Delete(2, 1), 2);
    EXPECT_EQ(text.Delete(-1, 1), 2);
    EXPECT_EQ(text, ">");

    text = "aaa";
    // The scan goes on behind each match, so aaa holds aa once; a replacement is not searched
    // again either.
    EXPECT_EQ(text.ReplaceAll("aa", "b"), 1);
    EXPECT_EQ(text, "ba");
    EXPECT_EQ(text.ReplaceAll("a", "a long one"), 1);
    EXPECT_EQ(text.ReplaceAll(" ", nullptr), 2);
    EXPECT_EQ(text.ReplaceAll("", "x"), 0);
    EXPECT_EQ(text, "balongone");
    EXPECT_EQ(text.ReplaceChar('o', '0'), 2);
    EXPECT_EQ(text, "bal0ng0ne");
}

TEST(String, TrimsAndChangesOnlyAsciiLetters)
{
    // The last byte of à is A0, the no-break space in Latin-1, so a byte-wise blank test that knew
    // it would cut the letter in half.
    CString text = "\t \xC3\x89tude \xC3\xA0 \r\n";
    text.TrimStart();
    text.TrimEnd();
    EXPECT_EQ(text, "\xC3\x89tude \xC3\xA0") << "the last byte of an accented letter is no blank";
    text.ToUpper();
    EXPECT_EQ(text, "\xC3\x89TUDE \xC3\xA0");
    text.ToLower();
    EXPECT_EQ(text, "\xC3\x89tude \xC3\xA0");

    text = "  ";
    text.TrimEnd();
    EXPECT_TRUE(text.IsEmpty());
    text = "00100";
    text.TrimStartChar('0');
    // Two zeros go, yet the result is 1: it tells that something was cut, not how much.
    EXPECT_EQ(text.TrimEndChar('0'), 1);
    EXPECT_EQ(text.TrimEndChar('0'), 0);
    EXPECT_EQ(text, "1");
}

TEST(String, Compares)
{
    EXPECT_TRUE(CString("a") < CString("b"));
    // As signed bytes C3 would be negative and sort before z.
    EXPECT_TRUE(CString("z") < CString("\xC3\xA0")) << "bytes are unsigned";
    EXPECT_FALSE(CString("a") < CString("a"));
    EXPECT_TRUE(TextEqualsIgnoreCase("Allegro", "aLLEGRO"));
    EXPECT_LT(CString("ALLEGRETTO").CompareIgnoreCase("allegro"), 0);
    EXPECT_GT(CompareTextIgnoreCase("allegro", "ALLEG"), 0);
    EXPECT_EQ(CompareTextIgnoreCase("", nullptr), 0);
}

TEST(String, FormatsAnyLengthAndTurnsCarriageReturnsIntoLineFeeds)
{
    CString text;
    text.Format("%d\r%s", 7, std::string(5000, 'x').c_str());
    EXPECT_EQ(text.GetLength(), 5002);
    EXPECT_EQ(text.Left(4), "7\nxx");
    text.Format("%s", "");
    EXPECT_TRUE(text.IsEmpty());
}

TEST(String, GivesItsBufferToWriters)
{
    CString text = "ab";
    const CString other = text;
    std::strcpy(text.ReserveBuffer(10), "xyz");
    // Without a length, CommitBuffer measures up to the terminating zero.
    text.CommitBuffer();
    EXPECT_EQ(text.GetLength(), 3);
    EXPECT_EQ(other, "ab");
    // The length is 4 from here on, so the comparison holds before any commit.
    std::memcpy(text.BufferOfLength(4), "1234", 4);
    EXPECT_EQ(text, "1234");
    text.CommitBuffer(2);
    EXPECT_EQ(text, "12");
}

TEST(String, CrossesToQtAndBackInUtf8)
{
    const QString japanese = QString::fromUtf8("\xE6\xA5\xBD\xE8\xAD\x9C \xF0\x9D\x84\x9E");
    const CString text = japanese;
    // Two signs of three bytes, a space and one of four make 11; the last is a surrogate pair in
    // QString.
    EXPECT_EQ(text.GetLength(), 11);
    EXPECT_EQ(text.ToQString(), japanese);
    EXPECT_EQ(CString(text.ToStdWString().c_str()), text);
    // The zero byte counts as text when the length is given.
    EXPECT_EQ(CString("a\0b", 3).ToQString().size(), 3);
}

// The thread sanitiser watches this one.
TEST(String, ThreadsCopyTheSameTexts)
{
    const std::vector<CString> texts = {"Violin", "Viola", "", "Violoncello"};
    std::vector<std::thread> threads;
    // Sized beforehand, so that each thread can keep a reference to its own number.
    std::vector<int> lengths(8);
    for (int& length : lengths) {
        threads.emplace_back([&] {
            for (int round = 0; round < 2000; ++round) {
                std::vector<CString> copies = texts;
                copies[round % 4] += "s";
                const CString moved = std::move(copies[0]);
                length += moved.GetLength();
            }
        });
    }
    for (std::thread& thread : threads)
        thread.join();
    // Violin has 6 letters and gets an s in every fourth of 2000 rounds, hence 500 more.
    EXPECT_EQ(lengths, std::vector<int>(8, 2000 * 6 + 500));
    EXPECT_EQ(texts, (std::vector<CString>{"Violin", "Viola", "", "Violoncello"}));
}

} // namespace vx
