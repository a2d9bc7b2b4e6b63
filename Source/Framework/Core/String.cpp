/*
 * Keeps text in counted buffers that strings share, and gives a string a buffer of its own before
 * its text is changed. Changes ask OwnsRoomFor whether the present buffer may be written; if not,
 * they fill a new one from Allocate and switch to it with Adopt, which releases the old one.
 * SetLength then records the length and the closing NUL. One static buffer serves empty strings
 * without being counted, so Share, Adopt and SetLength check for it first.
 */
#include "Framework/Core/String.h"

#include <algorithm>
#include <cstdio>
#include <cstring>
#include <new>
#include <stdexcept>
#include <vector>

namespace vx {

namespace {

std::string_view View(const char* text) { return text != nullptr ? std::string_view(text) : std::string_view(); }

// The C library's own functions follow the user's locale, where a byte of a UTF-8 character may be a letter or a blank.
constexpr char Blanks[] = " \t\n\v\f\r";
char Lower(char c) { return c >= 'A' && c <= 'Z' ? static_cast<char>(c + ('a' - 'A')) : c; }
char Upper(char c) { return c >= 'a' && c <= 'z' ? static_cast<char>(c - ('a' - 'A')) : c; }

int PositionOrMinusOne(size_t found) { return found != std::string_view::npos ? static_cast<int>(found) : -1; }

} // namespace

/// What every empty string points to: never counted, written nor freed.
struct CString::EmptyBuffer
{
    // The NUL has to follow the header directly, since GetHeader steps back one Header from the
    // characters pointer.
    Header header{{1}, 0, 0};
    char end = 0;
};

CString::EmptyBuffer CString::sharedEmpty;

// The new buffer's count of 1 belongs to the caller. Length and capacity are both set to the
// request, and the characters are left unset but for the NUL.
char* CString::Allocate(int64_t length)
{
    if (length == 0)
        return &sharedEmpty.end;
    if (length > INT32_MAX - static_cast<int64_t>(sizeof(Header)) - 1)
        throw std::length_error("text too long");
    const auto size = static_cast<int32_t>(length);
    auto* header = new (::operator new(sizeof(Header) + length + 1)) Header{{1}, size, size};
    auto* characters = reinterpret_cast<char*>(header + 1);
    characters[length] = 0;
    return characters;
}

/// Points to another buffer, whose count already includes this string.
void CString::Adopt(char* newCharacters) noexcept
{
    Header* old = GetHeader();
    const bool counted = old != &sharedEmpty.header;
    characters = newCharacters;
    // Whoever takes the count from 1 to 0 frees the buffer. Release and acquire order make sure
    // that other threads have finished with it before it is deleted.
    if (counted && old->references.fetch_sub(1, std::memory_order_acq_rel) == 1) {
        old->~Header();
        ::operator delete(old);
    }
}

// Relaxed order is enough: this string already holds a reference, so the count can't reach 0
// meanwhile.
char* CString::Share() const noexcept
{
    if (GetHeader() != &sharedEmpty.header)
        GetHeader()->references.fetch_add(1, std::memory_order_relaxed);
    return characters;
}

CString::CString() noexcept : characters(&sharedEmpty.end) {}
CString::CString(const CString& other) noexcept : characters(other.Share()) {}
CString::CString(CString&& other) noexcept : CString() { std::swap(characters, other.characters); }
CString::CString(const char* text) : CString() { AssignCopy(View(text)); }
CString::CString(const char* text, int length) : CString() { AssignCopy({text, static_cast<size_t>(length)}); }
CString::CString(const std::string& text) : CString(text.c_str()) {}
CString::CString(const QString& text) : CString(text.toUtf8().constData()) {}
CString::CString(const wchar_t* text) : CString(QString::fromWCharArray(text)) {}
CString::CString(char character, int count) : CString()
{
    if (count > 0)
        std::fill_n(BufferOfLength(count), count, character);
}
CString::~CString() { Adopt(&sharedEmpty.end); }

CString& CString::operator=(const CString& other) noexcept
{
    // Share comes first: on assignment to itself the count goes from 1 to 2 and back, instead of
    // to 0.
    Adopt(other.Share());
    return *this;
}

CString& CString::operator=(CString&& other) noexcept
{
    std::swap(characters, other.characters);
    return *this;
}

CString& CString::operator=(const char* text)
{
    AssignCopy(View(text));
    return *this;
}

CString& CString::operator=(char character)
{
    AssignCopy({&character, 1});
    return *this;
}

// True when the text may be changed in place: a count of 1 means that no other string uses this
// buffer. The acquire load pairs with the release in Adopt, so another thread's last reads come
// before the writes.
bool CString::OwnsRoomFor(int64_t length) const
{
    const Header* header = GetHeader();
    return header != &sharedEmpty.header && header->references.load(std::memory_order_acquire) == 1 &&
           header->capacity >= length;
}

// Expects a buffer that this string alone owns and a length within its capacity; neither is
// checked. The shared empty buffer is skipped, as other threads may be reading it.
void CString::SetLength(int length)
{
    if (GetHeader() == &sharedEmpty.header)
        return;
    GetHeader()->length = length;
    characters[length] = 0;
}

// The text that is copied here may stand in the old buffer: that one goes last.

void CString::AssignCopy(std::string_view text)
{
    char* target = OwnsRoomFor(text.size()) ? characters : Allocate(text.size());
    // The source may overlap the target, as when a string is assigned its own tail, hence memmove.
    // An empty view may hold a null pointer and is not passed on.
    if (!text.empty())
        std::memmove(target, text.data(), text.size());
    if (target != characters)
        Adopt(target);
    SetLength(static_cast<int>(text.size()));
}

void CString::ConcatInPlace(std::string_view text)
{
    if (text.empty())
        return;
    const int64_t length = GetLength();
    const int64_t newLength = length + text.size();
    char* target = characters;
    if (!OwnsRoomFor(newLength)) {
        target = Allocate(newLength);
        std::memcpy(target, characters, length);
    }
    // The old buffer is still alive here, so a part of the string itself can be appended even
    // after a reallocation.
    std::memmove(target + length, text.data(), text.size());
    if (target != characters)
        Adopt(target);
    SetLength(static_cast<int>(newLength));
}

// Makes the buffer this string's own, with room for the text and the request, so a small capacity
// doesn't cut the text. When both are 0 nothing is allocated, and the pointer may lead to the
// shared NUL, which must not be written.
char* CString::ReserveBuffer(int capacity)
{
    const int length = GetLength();
    capacity = std::max(capacity, length);
    if (capacity > 0 && !OwnsRoomFor(capacity)) {
        char* target = Allocate(capacity);
        std::memcpy(target, characters, length);
        Adopt(target);
        SetLength(length);
    }
    return characters;
}

char* CString::BufferOfLength(int length)
{
    ReserveBuffer(length);
    SetLength(length);
    return characters;
}

void CString::CommitBuffer(int length)
{
    WritableBuffer();
    if (length < 0)
        length = static_cast<int>(std::strlen(characters));
    SetLength(std::min(length, GetHeader()->capacity));
}

QString CString::ToQString() const { return QString::fromUtf8(characters, GetLength()); }

void CString::Format(const char* format, ...)
{
    va_list arguments;
    va_start(arguments, format);
    FormatV(format, arguments);
    va_end(arguments);
}

void CString::FormatV(const char* format, va_list arguments)
{
    // Measuring uses up a va_list, so it is done on a copy and the original is kept for writing.
    va_list measured;
    va_copy(measured, arguments);
    const int length = std::vsnprintf(nullptr, 0, format, measured);
    va_end(measured);

    // Into a string of its own, as this one may be among the arguments
    CString result;
    if (length > 0)
        std::vsnprintf(result.BufferOfLength(length), static_cast<size_t>(length) + 1, format, arguments);
    result.ReplaceChar('\r', '\n');
    *this = std::move(result);
}

int CString::FindChar(char character) const { return PositionOrMinusOne(GetView().find(character)); }
int CString::FindCharFrom(char character, int start) const
{
    return start >= 0 ? PositionOrMinusOne(GetView().find(character, start)) : -1;
}
int CString::Find(const char* text, int start) const
{
    return start >= 0 ? PositionOrMinusOne(GetView().find(View(text), start)) : -1;
}
int CString::FindLast(char character) const { return PositionOrMinusOne(GetView().rfind(character)); }
int CString::FindAnyOf(const char* set) const { return PositionOrMinusOne(GetView().find_first_of(View(set))); }
int CString::CompareIgnoreCase(const char* text) const { return CompareTextIgnoreCase(characters, text); }

CString CString::Left(int count) const { return Mid(0, count); }
CString CString::Right(int count) const { return MidFrom(GetLength() - std::max(count, 0)); }
CString CString::MidFrom(int start) const { return Mid(start, GetLength()); }

// The start is cut first, then the count to what is left: Mid(3, 10) of "hello" becomes 3 and 2,
// so "lo". The whole text shares the buffer instead of being copied.
CString CString::Mid(int start, int count) const
{
    const int length = GetLength();
    start = std::clamp(start, 0, length);
    count = std::clamp(count, 0, length - start);
    return count == length ? *this : CString(characters + start, count);
}

CString CString::LeadingRunIn(const char* set) const { return Left(static_cast<int>(std::strspn(characters, set))); }
CString CString::LeadingRunNotIn(const char* set) const
{
    return Left(static_cast<int>(std::strcspn(characters, set)));
}

// Runs of separators give no empty tokens. In ",a,,b" from 0, "a" is found at 1 and the position
// becomes 3; then "b" at 4 leaves 6, beyond the length of 5, so the next call ends with -1. Null
// separators return the whole string and leave the position.
CString CString::NextToken(const char* separators, int& position) const
{
    if (separators == nullptr)
        return *this;
    if (position >= 0 && position < GetLength()) {
        const char* start = characters + position;
        start += std::strspn(start, separators);
        const size_t length = std::strcspn(start, separators);
        if (length > 0) {
            position = static_cast<int>(start + length + 1 - characters);
            return {start, static_cast<int>(length)};
        }
    }
    position = -1;
    return {};
}

CString& CString::operator+=(const CString& text)
{
    ConcatInPlace({text.characters, static_cast<size_t>(text.GetLength())});
    return *this;
}

CString& CString::operator+=(const char* text)
{
    ConcatInPlace(View(text));
    return *this;
}

CString& CString::operator+=(char character)
{
    ConcatInPlace({&character, 1});
    return *this;
}

void CString::SetCharAt(int index, char character)
{
    if (index >= 0 && index < GetLength())
        WritableBuffer()[index] = character;
}

int CString::Insert(int index, const char* text)
{
    // The result is complete before the old buffer goes, so the inserted text may be part of this
    // string. An index below 0 inserts at the front, one beyond the end appends.
    if (text != nullptr && *text != 0)
        *this = Left(index) + text + MidFrom(index);
    return GetLength();
}

int CString::Delete(int index, int count)
{
    const int length = GetLength();
    index = std::max(index, 0);
    if (count > 0 && index < length) {
        count = std::min(count, length - index);
        char* text = WritableBuffer();
        std::memmove(text + index, text + index + count, length - index - count);
        SetLength(length - count);
    }
    return length;
}

int CString::ReplaceChar(char from, char to)
{
    // Counting first keeps a shared buffer shared when there is nothing to replace.
    const int count = from != to ? static_cast<int>(std::count(characters, characters + GetLength(), from)) : 0;
    if (count > 0) {
        char* text = WritableBuffer();
        std::replace(text, text + GetLength(), from, to);
    }
    return count;
}

int CString::ReplaceAll(const char* from, const char* to)
{
    // These views may all point into this string's buffer, so it is replaced only when the result
    // is complete.
    const std::string_view text = GetView();
    const std::string_view pattern = View(from);
    const std::string_view replacement = View(to);
    std::vector<size_t> places;
    if (!pattern.empty()) {
        for (size_t at = text.find(pattern); at != text.npos; at = text.find(pattern, at + pattern.size()))
            places.push_back(at);
    }
    if (places.empty())
        return 0;

    CString result;
    // The difference wraps around when the replacement is shorter, and the sum wraps back: 10 + 2
    // * (1 - 3) is 6. Exact room spares the appends below further allocations.
    result.ReserveBuffer(static_cast<int>(text.size() + places.size() * (replacement.size() - pattern.size())));
    size_t done = 0;
    for (const size_t place : places) {
        result.ConcatInPlace(text.substr(done, place - done));
        result.ConcatInPlace(replacement);
        done = place + pattern.size();
    }
    result.ConcatInPlace(text.substr(done));
    *this = std::move(result);
    return static_cast<int>(places.size());
}

void CString::ToLower()
{
    char* text = WritableBuffer();
    std::transform(text, text + GetLength(), text, Lower);
}

void CString::ToUpper()
{
    char* text = WritableBuffer();
    std::transform(text, text + GetLength(), text, Upper);
}

void CString::TrimStart() { Delete(0, static_cast<int>(std::strspn(characters, Blanks))); }

void CString::TrimEnd()
{
    // In a text of nothing but blanks the search gives npos, and npos + 1 wraps to 0.
    const size_t length = GetView().find_last_not_of(Blanks) + 1;
    *this = Left(static_cast<int>(length));
}

void CString::TrimStartChar(char character)
{
    const size_t run = GetView().find_first_not_of(character);
    Delete(0, static_cast<int>(std::min<size_t>(run, GetLength())));
}

// A text made up of this character alone becomes empty, and the answer is then 0 too.
int CString::TrimEndChar(char character)
{
    const int length = static_cast<int>(GetView().find_last_not_of(character) + 1);
    if (length == GetLength())
        return 0;
    *this = Left(length);
    return length;
}

void CString::Clear() { *this = CString(); }

// Taking the first operand by value lets a chain of sums pass one temporary along. The += returns
// a reference, which would be copied without std::move.
CString operator+(CString first, const CString& second) { return std::move(first += second); }
CString operator+(CString first, const char* second) { return std::move(first += second); }
CString operator+(const char* first, const CString& second) { return CString(first) + second; }
CString operator+(CString first, char second) { return std::move(first += second); }
CString operator+(char first, const CString& second) { return CString(first, 1) + second; }

bool operator==(const CString& first, const char* second) { return std::strcmp(first, second ? second : "") == 0; }
bool operator==(const CString& first, const CString& second) { return first == static_cast<const char*>(second); }
bool operator==(const char* first, const CString& second) { return second == first; }
bool operator!=(const CString& first, const CString& second) { return !(first == second); }
bool operator!=(const CString& first, const char* second) { return !(first == second); }
bool operator!=(const char* first, const CString& second) { return !(second == first); }
// strcmp compares bytes as unsigned, so valid UTF-8 sorts by code point.
bool operator<(const CString& first, const CString& second) { return std::strcmp(first, second) < 0; }

int CompareTextIgnoreCase(const char* first, const char* second)
{
    const std::string_view a = View(first);
    const std::string_view b = View(second);
    const size_t common = std::min(a.size(), b.size());
    for (size_t i = 0; i < common; ++i) {
        const int difference = static_cast<uint8_t>(Lower(a[i])) - static_cast<uint8_t>(Lower(b[i]));
        if (difference != 0)
            return difference;
    }
    // After an equal common part the longer text is greater: "ab" against "abc" gives 0 - 1.
    return (a.size() > common) - (b.size() > common);
}

bool TextEqualsIgnoreCase(const char* first, const char* second) { return CompareTextIgnoreCase(first, second) == 0; }

// Steps over as many separators as the index says, then reads up to the next: "a,b,c" with 1 moves
// to "b,c" and gives "b". An empty field between two separators counts as found.
bool ExtractField(CString& field, const char* text, int index, char separator)
{
    if (text == nullptr)
        return false;
    for (; index > 0; --index) {
        text = std::strchr(text, separator);
        if (text == nullptr) {
            field.Clear();
            return false;
        }
        ++text;
    }
    const char* end = std::strchr(text, separator);
    // The new string is built before the field releases its old text, which may be the one being
    // read.
    field = CString(text, static_cast<int>(end != nullptr ? end - text : std::strlen(text)));
    return true;
}

} // namespace vx
