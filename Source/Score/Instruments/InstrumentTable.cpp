/*
 * Keeps the instruments of a score and stores them in two forms: as text in a file of the user's,
 * through ToText and Parse, and as binary fields in documents, through Write and Read. The forms
 * do not hold the same: the text lacks the percussion marks, the document lacks drumNameSet.
 * Staves refer to entries by index, so AddEntry, FindOrAdd and Merge only append, while
 * InitBuiltIn, Parse and Read put other entries in the old places.
 */
#include "Score/Instruments/InstrumentTable.h"

#include "Framework/Core/Exception.h"
#include "Framework/IO/EnfInStream.h"
#include "Framework/IO/EnfOutStream.h"
#include "Framework/IO/MirrorFile.h"
#include "Framework/IO/TextEncoding.h"
#include "Framework/Threads/UiLanguage.h"
#include "Resources/ResourceTables.h"
#include "Score/Instruments/BuiltInInstruments.h"

#include <algorithm>
#include <charconv>
#include <cstring>
#include <string_view>

namespace vx {

namespace {

constexpr TextId NewInstrumentName = 24737;

// Shares a 16-bit word with the entry's number, which keeps the lower 15 bits.
constexpr uint16_t PercussionBit = 0x8000;
// Entries of earlier versions have four more bytes behind the program, which Read has to skip.
constexpr uint16_t FirstVersionWithShortEntries = 276;

// The text form: a line with the count and the two name sets, then a line for each entry. Texts stand in fields of a
// fixed width: "PianoR\0..................."

constexpr const char* RowEnd = "\"\\000\", \"\\000\", 0,\n";

// Each field is width + 4 characters long, whatever the text. With a width of 11, "Pno" is
// followed by a backslash, a zero and 8 dots. The cut text must not exceed the width, or the
// unsigned difference would wrap.
CString TextField(const CString& text, size_t width)
{
    const std::string_view cut = CutText({text, static_cast<size_t>(text.GetLength())}, width);
    return "\"" + CString(std::string(cut)) + "\\0" + CString('.', static_cast<int>(width - cut.size())) + "\"";
}

/// Reads a line from front to back.
class RowReader
{
public:
    // Keeps only a view, so the text must outlive the reader.
    explicit RowReader(std::string_view row) : rest(row) {}

    // Takes the text before the end character and also steps over that character. Without one it
    // takes all that is left, and the reader is at its end.
    std::string_view UpTo(char end)
    {
        const size_t found = rest.find(end);
        const std::string_view taken = rest.substr(0, found);
        rest.remove_prefix(found == std::string_view::npos ? rest.size() : found + 1);
        return taken;
    }

    bool IsAtEnd() const { return rest.empty(); }

    /// 0 when there is none
    int32_t Number()
    {
        std::string_view field = UpTo(',');
        // from_chars does not skip blanks, but ToText pads its numbers with them. For a field of
        // nothing but blanks the search returns npos, which min reduces to the size of the field.
        field.remove_prefix(std::min(field.find_first_not_of(" \t"), field.size()));
        int32_t number = 0;
        std::from_chars(field.data(), field.data() + field.size(), number);
        return number;
    }

    // Limits instead of wrapping: 40000 becomes 32767, not a negative number.
    int16_t ShortNumber() { return static_cast<int16_t>(std::clamp<int32_t>(Number(), INT16_MIN, INT16_MAX)); }

    CString Text(size_t width)
    {
        UpTo('"');
        // Looks for the last backslash, because a name may contain some itself, and the dots
        // behind the end mark have none. A name of full width has its mark at index width, so
        // width + 2 characters reach it without touching the next field.
        const size_t end = rest.substr(0, width + 2).rfind('\\');
        if (end == std::string_view::npos)
            return CString();
        const std::string_view text = CutText(rest.substr(0, end), width);
        rest.remove_prefix(end + 1);
        return CString(std::string(text));
    }

private:
    std::string_view rest;
};

/// Returns false when the row has been cut: reserved fields follow the last one that is read.
bool ReadEntry(RowReader& row, InstrumentEntry& entry)
{
    entry.name = row.Text(InstrumentEntry::LongestName);
    // Text stops behind the backslash. This skips the zero, the dots and the closing quote; a
    // comma inside the name has already been passed.
    row.UpTo(',');
    entry.abbreviation = row.Text(InstrumentEntry::LongestAbbreviation);
    row.UpTo(',');
    entry.program = row.ShortNumber();
    entry.transposition = row.ShortNumber();
    // Skips the constant 0 that ToText writes between transposition and colour.
    row.UpTo(',');
    entry.colour = static_cast<uint32_t>(row.Number());
    return !row.IsAtEnd();
}

void WriteFixedText(CEnfOutStream& stream, const CString& text, size_t longest)
{
    // The vector starts as zeros and has one byte more than the longest text, so a zero always
    // ends it: a name takes 26 bytes.
    std::vector<char> field(longest + 1);
    const std::string_view cut = CutText({text, static_cast<size_t>(text.GetLength())}, longest);
    std::copy(cut.begin(), cut.end(), field.begin());
    stream.WriteStringBytes(field.data(), field.size());
}

CString ReadFixedText(CEnfInStream& stream, size_t longest)
{
    std::vector<char> field(longest + 1);
    stream.ReadStringToBuffer(field.data(), field.size());
    // The string ends at the first zero, so the padding is dropped.
    return field.data();
}

} // namespace

// Both hands get the same pointer to a static constant, which callers must not free.
const PlayerName* FindPianistOfHand(const CString& instrumentName)
{
    static constexpr PlayerName English = {"Piano", "Pno"};
    static constexpr PlayerName German = {"Klavier", "Klv"};
    if (instrumentName == "PianoR" || instrumentName == "PianoL")
        return &English;
    // Older files have the names without blanks.
    for (const char* german : {"Klavier r. H.", "Klavier l. H.", "KlavierR", "KlavierL"}) {
        if (instrumentName == german)
            return &German;
    }
    return nullptr;
}

// The number is left out so that FindOrAdd recognises an entry from another table, where it had
// another place.
bool operator==(const InstrumentEntry& a, const InstrumentEntry& b)
{
    return a.name == b.name && a.abbreviation == b.abbreviation && a.program == b.program &&
           a.transposition == b.transposition && a.colour == b.colour && a.percussion == b.percussion;
}

const InstrumentEntry& InstrumentTable::GetEntry(int index) const
{
    // Static, so that the returned reference stays valid. A reference to a real entry does so only
    // until the vector grows or is replaced.
    static const InstrumentEntry none;
    return index >= 0 && index < GetCount() ? entries[index] : none;
}

void InstrumentTable::InitBuiltIn()
{
    const bool german = GetUiLanguage() == UiLanguage::German;
    entries.resize(std::size(BuiltInInstruments));
    for (size_t i = 0; i < entries.size(); ++i) {
        const BuiltInInstrument& model = BuiltInInstruments[i];
        entries[i] = {static_cast<int16_t>(i),
                      german ? model.german : model.english,
                      german ? model.germanAbbreviation : model.englishAbbreviation,
                      model.program,
                      model.transposition,
                      model.colour,
                      false};
    }
    // These are GeneralMidiNames and NoDrumNames.
    instrumentNameSet = 0;
    drumNameSet = 7;
}

// Entries

int InstrumentTable::AddEntry()
{
    InstrumentEntry entry;
    entry.name.LoadById(NewInstrumentName);
    entry.abbreviation = entry.name;
    if (GetCount() == Capacity)
        return -1;
    entry.number = static_cast<int16_t>(GetCount());
    entries.push_back(std::move(entry));
    return GetCount() - 1;
}

int InstrumentTable::FindOrAdd(const InstrumentEntry& entry)
{
    // Searching comes before the test for room, so a full table still finds what it has.
    const auto found = std::find(entries.begin(), entries.end(), entry);
    if (found != entries.end())
        return static_cast<int>(found - entries.begin());
    if (GetCount() == Capacity)
        return -1;
    InstrumentEntry added = entry;
    // The copy brings the number of its old table and needs its index here.
    added.number = static_cast<int16_t>(GetCount());
    entries.push_back(std::move(added));
    return GetCount() - 1;
}

int InstrumentTable::FindByProgramAndName(const CString& name, int program) const
{
    const auto found = std::find_if(entries.begin(), entries.end(), [&](const InstrumentEntry& entry) {
        return entry.program == program && entry.name == name;
    });
    return found == entries.end() ? -1 : static_cast<int>(found - entries.begin());
}

// The result runs parallel to the other table's entries and translates the indices of its staves.
// If its first entry equals our entry 3 and its second is new to a table of 40, the result is {3,
// 40}. An entry that found no room has -1.
std::vector<int> InstrumentTable::Merge(const InstrumentTable& other)
{
    std::vector<int> places;
    for (const InstrumentEntry& entry : other.entries)
        places.push_back(FindOrAdd(entry));
    return places;
}

// As text

bool InstrumentTable::Parse(const CString& text)
{
    CString lines = text;
    // Must come before the single '\r' is replaced. Otherwise each Windows line end would become
    // two, and parsing would fail at the empty row between.
    lines.ReplaceAll("\r\n", "\n");
    lines.ReplaceChar('\r', '\n');
    RowReader reader({lines, static_cast<size_t>(lines.GetLength())});

    RowReader head(reader.UpTo('\n'));
    const int32_t count = head.Number();
    const int16_t storedInstrumentNames = head.ShortNumber();
    const int16_t storedDrumNames = head.ShortNumber();
    if (count <= 0)
        return false;

    for (int32_t i = 0; i < count; ++i) {
        RowReader row(reader.UpTo('\n'));
        InstrumentEntry entry;
        // The order matters: the capacity is tested before anything is stored, and Number takes
        // the index off the row before ReadEntry expects the name. A count of 300 fails at i =
        // 256, with 256 entries taken.
        if (i == Capacity || row.Number() != i || !ReadEntry(row, entry))
            return false;
        entry.number = static_cast<int16_t>(i);
        if (i == GetCount())
            entries.emplace_back();
        entries[i] = std::move(entry);
    }
    // Reached only when every row was good. After a failure, surplus old entries and both name
    // sets stay as they were.
    entries.resize(count);
    instrumentNameSet = storedInstrumentNames;
    drumNameSet = storedDrumNames;
    return true;
}

CString InstrumentTable::ToText() const
{
    CString text;
    text.Format("%d, %d, %d,\n", GetCount(), instrumentNameSet, drumNameSet);
    for (int i = 0; i < GetCount(); ++i) {
        const InstrumentEntry& entry = entries[i];
        const CString name = TextField(entry.name, InstrumentEntry::LongestName);
        const CString abbreviation = TextField(entry.abbreviation, InstrumentEntry::LongestAbbreviation);
        CString row;
        // Writes the place and not entry.number, since Parse rejects a row whose number differs
        // from its place. The casts are needed because Format takes variable arguments.
        row.Format("        %3d, %s, %s, %3d, %3d, 0, %3u, %s", i, static_cast<const char*>(name),
                   static_cast<const char*>(abbreviation), entry.program, entry.transposition, entry.colour, RowEnd);
        text += row;
    }
    return text;
}

bool InstrumentTable::LoadFile(const CString& path)
{
    try {
        CFile file;
        if (!file.Open(path, CFile::ForReading))
            return false;
        std::string text(static_cast<size_t>(file.Length()), '\0');
        text.resize(file.Read(text.data(), text.size()));
        return Parse(text);
    }
    catch (CException* exception) {
        exception->Discard();
        return false;
    }
}

bool InstrumentTable::SaveFile(const CString& path) const
{
    try {
        const CString text = ToText();
        CMirrorFile file;
        if (!file.Open(path, CFile::Create))
            return false;
        file.Write(text, static_cast<size_t>(text.GetLength()));
        // Closed inside the try, so that an exception from closing also makes the result false.
        file.Close();
        return true;
    }
    catch (CException* exception) {
        exception->Discard();
        return false;
    }
}

// As a part of documents

void InstrumentTable::Read(CEnfInStream& stream)
{
    const uint16_t count = stream.Read<uint16_t>();
    instrumentNameSet = stream.Read<int16_t>();
    entries.clear();
    for (int i = 0; i < count && !stream.HasFailed(); ++i) {
        InstrumentEntry entry;
        const uint16_t numberAndMark = stream.Read<uint16_t>();
        // 0x8005 is number 5 with the percussion mark.
        entry.number = static_cast<int16_t>(numberAndMark & ~PercussionBit);
        entry.percussion = (numberAndMark & PercussionBit) != 0;
        entry.name = ReadFixedText(stream, InstrumentEntry::LongestName);
        entry.abbreviation = ReadFixedText(stream, InstrumentEntry::LongestAbbreviation);
        entry.program = stream.Read<int16_t>();
        if (stream.GetVersion() < FirstVersionWithShortEntries)
            stream.Read<uint32_t>();
        entry.transposition = stream.Read<int16_t>();
        entry.colour = stream.Read<uint32_t>();
        // Entries beyond the capacity are read but dropped, so that the stream stands behind the
        // table for whatever follows.
        if (i < Capacity)
            entries.push_back(std::move(entry));
    }
}

// The order and widths of the fields must match what Read expects from version 276 on.
void InstrumentTable::Write(CEnfOutStream& stream) const
{
    stream.WriteCount(entries.size());
    stream.Write<int16_t>(instrumentNameSet);
    for (const InstrumentEntry& entry : entries) {
        stream.Write<uint16_t>(
            static_cast<uint16_t>((entry.number & ~PercussionBit) | (entry.percussion ? PercussionBit : 0)));
        WriteFixedText(stream, entry.name, InstrumentEntry::LongestName);
        WriteFixedText(stream, entry.abbreviation, InstrumentEntry::LongestAbbreviation);
        stream.Write<int16_t>(entry.program);
        stream.Write<int16_t>(entry.transposition);
        stream.Write<uint32_t>(entry.colour);
    }
}

} // namespace vx
