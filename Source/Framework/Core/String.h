#pragma once

#include <QString>

#include <atomic>
#include <cstdarg>
#include <cstdint>
#include <string>
#include <string_view>

namespace vx {

/// The framework's text: bytes in UTF-8, ended by a NUL. Copies share one buffer until one of them is changed; they
/// may live on different threads. Every text crosses to Qt at ToQString and back at the constructor.
///
/// Positions and lengths count bytes. A C text that is null counts as "", and may be a part of the string itself.
/// Letters and blanks are those of ASCII: other characters are never changed nor cut.
class CString
{
public:
    CString() noexcept;
    CString(const CString& other) noexcept;
    CString(CString&& other) noexcept;
    CString(const char* text);
    CString(const char* text, int length);
    CString(char character, int count);
    CString(const std::string& text);
    CString(const QString& text);
    explicit CString(const wchar_t* text);
    ~CString();

    CString& operator=(const CString& other) noexcept;
    CString& operator=(CString&& other) noexcept;
    CString& operator=(const char* text);
    CString& operator=(char character);

    // The text
    operator const char*() const { return characters; }
    explicit operator bool() const = delete; ///< a string is never a null pointer: ask IsEmpty
    int GetLength() const { return GetHeader()->length; }
    bool IsEmpty() const { return GetLength() == 0; }
    QString ToQString() const;
    std::string ToStdString() const { return characters; }
    std::wstring ToStdWString() const { return ToQString().toStdWString(); }

    // Texts by their number in the string table, and printf-style texts, in which "\r" becomes "\n"
    bool LoadById(uint32_t id); ///< false, and the string left alone, for the few ids that never have a text
    void Format(const char* format, ...) __attribute__((format(printf, 2, 3)));
    void FormatV(const char* format, va_list arguments) __attribute__((format(printf, 2, 0)));
    void FormatById(uint32_t id, ...);

    // Searching: the position found, or -1
    int FindChar(char character) const;
    int FindCharFrom(char character, int start) const;
    int Find(const char* text, int start = 0) const;
    int FindLast(char character) const;
    int FindAnyOf(const char* set) const;
    int CompareIgnoreCase(const char* text) const; ///< negative, 0 or positive

    // Parts: positions and counts beyond the text are cut to it
    CString Left(int count) const;
    CString Right(int count) const;
    CString Mid(int start, int count) const;
    CString MidFrom(int start) const;
    CString LeadingRunIn(const char* set) const;
    CString LeadingRunNotIn(const char* set) const;

    /// The next token between characters of the set, from the position on, which moves behind it; at the end the
    /// position becomes -1 and the answer is empty. Begin with position 0.
    CString NextToken(const char* separators, int& position) const;

    // Changes. Appending makes room for just the new length: reserve first when a long text is built piece by piece.
    CString& operator+=(const CString& text);
    CString& operator+=(const char* text);
    CString& operator+=(char character);
    void AppendChar(char character) { *this += character; }
    void SetCharAt(int index, char character);
    int Insert(int index, const char* text);          ///< the new length
    int Delete(int index, int count = 1);             ///< the length before
    int ReplaceChar(char from, char to);              ///< how many were replaced
    int ReplaceAll(const char* from, const char* to); ///< how many were replaced
    void ToLower();
    void ToUpper();
    void TrimStart();
    void TrimEnd();
    void TrimStartChar(char character);
    int TrimEndChar(char character); ///< the new length, or 0 when there was nothing to remove
    void Clear();

    // Writing into the buffer: reserve, write, commit. The pointer holds until the string is next used.
    char* ReserveBuffer(int capacity); ///< room for at least so many characters; the text stays
    char* WritableBuffer() { return ReserveBuffer(GetLength()); }
    char* BufferOfLength(int length);
    void CommitBuffer(int length = -1); ///< -1: up to the first NUL

private:
    /// Stands before the characters, in one allocation with them and their NUL.
    struct Header
    {
        std::atomic<int32_t> references;
        int32_t length;
        int32_t capacity;
    };

    struct EmptyBuffer;
    static EmptyBuffer sharedEmpty;

    static char* Allocate(int64_t length);
    Header* GetHeader() const { return reinterpret_cast<Header*>(characters) - 1; }
    std::string_view GetView() const { return {characters, static_cast<size_t>(GetLength())}; }
    char* Share() const noexcept;
    void Adopt(char* newCharacters) noexcept;
    bool OwnsRoomFor(int64_t length) const;
    void SetLength(int length);
    void AssignCopy(std::string_view text);
    void ConcatInPlace(std::string_view text);

    char* characters;
};

CString operator+(CString first, const CString& second);
CString operator+(CString first, const char* second);
CString operator+(const char* first, const CString& second);
CString operator+(CString first, char second);
CString operator+(char first, const CString& second);

bool operator==(const CString& first, const CString& second);
bool operator==(const CString& first, const char* second);
bool operator==(const char* first, const CString& second);
bool operator!=(const CString& first, const CString& second);
bool operator!=(const CString& first, const char* second);
bool operator!=(const char* first, const CString& second);
bool operator<(const CString& first, const CString& second); ///< byte by byte: the order of sorted lists

int CompareTextIgnoreCase(const char* first, const char* second); ///< negative, 0 or positive
bool TextEqualsIgnoreCase(const char* first, const char* second);

/// The field of the text that stands before the separator of this index, counted from 0; the last one ends with the
/// text. False, and an empty field, when there are fewer. With a null text the field is left alone.
bool ExtractField(CString& field, const char* text, int index, char separator);

} // namespace vx
