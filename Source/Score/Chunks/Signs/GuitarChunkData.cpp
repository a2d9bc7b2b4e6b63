/*
 * Packs, edits, compares and stores guitar chords, and names them with the help of a chord
 * library. Each string has one 16-bit entry that holds its fingering and a barre starting there,
 * and the setters mask their half so that the other survives. Names are kept in fixed zero-filled
 * buffers, because equality compares raw bytes. For recognition, HasSameShape filters the library,
 * one of the two Find functions picks an entry, and its name and frets are copied over the chord.
 */
#include "Score/Chunks/Signs/GuitarChunkData.h"

#include "Framework/IO/EnfInStream.h"
#include "Framework/IO/EnfOutStream.h"
#include "Score/Chunks/Signs/HarmonyDescription.h"
#include "Score/ScoreUnits.h"

#include <algorithm>
#include <climits>
#include <cstring>
#include <stdexcept>
#include <string>

namespace vx {

namespace {

// The bits of a string's entry
constexpr uint16_t RowBits = 0x000F;
// An entry of 0x5191 reads from the right as row 1, mark 0x10 (a finger), the barre bit 0x80,
// barre row 1, and string 5 as the end of the barre.
constexpr uint16_t MarkBits = 0x0030;
constexpr uint16_t FingeringBits = 0x007F;
constexpr uint16_t BarreBit = 0x0080;
constexpr int BarreRowShift = 8;
constexpr int BarreEndShift = 12;

/// A chord from a file of the library may lack the closing zero.
template <size_t Size>
std::string_view TextOf(const char (&field)[Size])
{
    return {field, strnlen(field, Size - 1)};
}

// Cuts the text to Size - 1 characters, so that a closing zero always remains.
template <size_t Size>
void StoreText(char (&field)[Size], std::string_view text)
{
    const std::string kept(text.substr(0, Size - 1));
    // Equal text leaves the buffer untouched, including any bytes behind its zero. Otherwise
    // SetChordName, which compares whole objects, would report a change where none is visible.
    if (kept == TextOf(field))
        return;
    std::fill_n(field, Size, '\0');
    kept.copy(field, kept.size());
}

std::string NameOfNote(uint8_t note)
{
    // The blank stands at index 0, so a note without a letter gives a space, while numbers above 7
    // give no letter. For example, 0x45 is letter 5 with the sharp bit: "G#".
    constexpr std::string_view Letters = " CDEFGAB";
    const size_t letter = note & CGuitarChunkData::LetterBits;
    std::string name(letter < Letters.size() ? Letters.substr(letter, 1) : "");
    if ((note & CGuitarChunkData::Sharp) != 0)
        name += '#';
    if ((note & CGuitarChunkData::Flat) != 0)
        name += 'b';
    return name;
}

/// How many rows lie above the first one that a finger presses.
int CountEmptyRows(const CGuitarChunkData& chord)
{
    // Zero means that no pressed row has been found yet. Rows 0, 3 and 5 give a lowest row of 3
    // and so 2 empty rows; a chord with only row 0 gives 0.
    int lowest = 0;
    for (size_t string = 0; string < chord.GetStringCount(); ++string) {
        const int row = chord.GetStringFret(string).row;
        if (row > 0 && (lowest == 0 || row < lowest))
            lowest = row;
    }
    return std::max(lowest - 1, 0);
}

// Takes the name, first fret and string entries, but keeps the chord's own size of diagram.
// HasSameShape has already made sure that the string counts agree; the row counts may differ.
void TakeFromLibrary(CGuitarChunkData& chord, const CGuitarChunkData& entry)
{
    const uint8_t stringsAndRows = chord.stringsAndRows;
    chord = entry;
    chord.stringsAndRows = stringsAndRows;
}

} // namespace

bool CGuitarChunkData::operator==(const CGuitarChunkData& other) const
{
    // The members add up to the 56 bytes of the struct, so there is no padding to disturb this.
    // Bytes behind the end of a text do count.
    return std::memcmp(this, &other, sizeof *this) == 0;
}

// The name

std::string_view NormalizeChordKind(std::string_view text, bool longKinds)
{
    // The result points either to a literal or into the argument, so it must not outlive the
    // argument's characters.
    if (text == "maj" || text == "ma" || text == "M")
        return longKinds ? "maj" : "M";
    if (text == "min" || text == "mi" || text == "m")
        return longKinds ? "min" : "m";
    return text;
}

bool CGuitarChunkData::SetChordName(uint8_t newRoot, uint8_t newBass, const char* newKind, const char* newExtension,
                                    const char* newAlteration)
{
    const CGuitarChunkData before = *this;
    root = newRoot;
    bass = newBass;
    // The long form is what gets stored; "maj" or "min" with its closing zero just fills the four
    // bytes.
    if (newKind != nullptr)
        StoreText(kind, NormalizeChordKind(newKind, true));
    if (newExtension != nullptr)
        StoreText(extension, newExtension);
    if (newAlteration != nullptr)
        StoreText(alteration, newAlteration);
    return *this != before;
}

bool CGuitarChunkData::ResetRoot() { return SetChordName(1, 0, nullptr, nullptr, nullptr); }

bool CGuitarChunkData::HasSameName(const CGuitarChunkData& other) const
{
    // With parentheses removed, "(b5)" and "b5" count as the same alteration.
    const auto withoutParentheses = [](std::string_view text) {
        std::string bare(text);
        bare.erase(std::remove_if(bare.begin(), bare.end(), [](char c) { return c == '(' || c == ')'; }), bare.end());
        return bare;
    };
    // Kind and extension are compared as a pair after parsing, so "maj" with "7" equals an empty
    // kind with "maj7".
    return root == other.root && bass == other.bass &&
           withoutParentheses(TextOf(alteration)) == withoutParentheses(TextOf(other.alteration)) &&
           ReadChordKind(TextOf(kind), TextOf(extension)) == ReadChordKind(TextOf(other.kind), TextOf(other.extension));
}

CString CGuitarChunkData::BuildChordName(bool longKinds) const
{
    std::string name = NameOfNote(root);
    name.append(NormalizeChordKind(TextOf(kind), longKinds)).append(TextOf(extension)).append(TextOf(alteration));
    if (bass != 0)
        name += '/' + NameOfNote(bass);
    return name.c_str();
}

// The diagram

void CGuitarChunkData::ClearDiagram()
{
    stringsAndRows = 0;
    firstFret = 0;
    strings = {};
}

void CGuitarChunkData::ResetDiagram()
{
    stringsAndRows = CGuitarChunkData().stringsAndRows;
    firstFret = 1;
    strings = {};
}

bool CGuitarChunkData::HasSameDiagram(const CGuitarChunkData& other) const
{
    // Whole entries are compared, barres included, but only for strings in use. The count is
    // checked first, so the range suits both chords.
    return stringsAndRows == other.stringsAndRows && GetFirstFret() == other.GetFirstFret() &&
           std::equal(strings.begin(), strings.begin() + GetStringCount(), other.strings.begin());
}

CGuitarChunkData::StringFret CGuitarChunkData::GetStringFret(size_t string) const
{
    if (string >= GetStringCount())
        throw std::out_of_range("string index out of bounds");
    return {strings[string] & RowBits, static_cast<Mark>(strings[string] & MarkBits)};
}

void CGuitarChunkData::SetStringFret(size_t string, int row, Mark mark)
{
    if (GetStringCount() < 2)
        return;
    // A string number past the end becomes the last string. Only the fingering bits are replaced,
    // so a barre starting here stays, and with 5 rows a row of 7 becomes 4.
    uint16_t& entry = strings[std::min(string, GetStringCount() - 1)];
    entry = static_cast<uint16_t>((entry & ~FingeringBits) | mark | std::max(std::min(row, GetRowCount() - 1), 0));
}

uint16_t* CGuitarChunkData::FindBarreEntry(size_t string)
{
    if (GetStringCount() < 2)
        return nullptr;
    // A number past the end becomes the last string but one, the highest from which a barre can
    // still reach another string: 4 of six strings.
    return &strings[string < GetStringCount() ? string : GetStringCount() - 2];
}

void CGuitarChunkData::ClearStringEntry(size_t string)
{
    if (uint16_t* entry = FindBarreEntry(string))
        *entry = 0;
}

std::optional<CGuitarChunkData::Barre> CGuitarChunkData::GetBarre(size_t firstString) const
{
    if (firstString >= GetStringCount() || (strings[firstString] & BarreBit) == 0)
        return std::nullopt;
    const uint16_t entry = strings[firstString];
    return Barre{entry >> BarreRowShift & RowBits, static_cast<size_t>(entry >> BarreEndShift)};
}

void CGuitarChunkData::SetBarre(size_t firstString, int row)
{
    if (uint16_t* entry = FindBarreEntry(firstString)) {
        // Only the fingering is kept from the old entry, so an earlier end of the barre is lost.
        // SetBarreEnd therefore has to come after this call.
        const int shownRow = std::max(std::min(row, GetRowCount() - 1), 0);
        *entry = static_cast<uint16_t>((*entry & FingeringBits) | BarreBit | shownRow << BarreRowShift);
    }
}

void CGuitarChunkData::SetBarreEnd(size_t firstString, size_t lastString)
{
    uint16_t* entry = FindBarreEntry(firstString);
    if (entry == nullptr)
        return;
    const size_t last = std::min(lastString, GetStringCount() - 1);
    *entry &= (1 << BarreEndShift) - 1;
    // An end at or below the starting string is not stored. The end then stays 0, which
    // NormalizeBarres takes as unfinished.
    if (entry < &strings[last])
        *entry |= static_cast<uint16_t>(last << BarreEndShift);
}

void CGuitarChunkData::ClearBarre(size_t firstString)
{
    if (uint16_t* entry = FindBarreEntry(firstString))
        *entry &= FingeringBits;
}

void CGuitarChunkData::NormalizeBarres()
{
    for (uint16_t& entry : strings) {
        if ((entry & BarreBit) != 0 && entry >> BarreEndShift == 0)
            entry &= FingeringBits;
    }
}

// Turns rows into frets, shifts them, takes off whole octaves and chooses a new first fret. Six
// strings at frets 0 2 2 1 0 0, moved by 5, become 5 7 7 6 5 5: with five rows the diagram then
// starts at fret 5 with rows 1 3 3 2 1 1. Moved by 12 they return to the rows they had.
void CGuitarChunkData::MoveFingers(int semitones)
{
    constexpr int MostRows = 15;
    const int firstBefore = std::max(GetFirstFret(), 1);
    // Row 0 is an open string and lies at fret 0 wherever the diagram starts. Other rows count
    // from the first fret.
    const auto fretOf = [&](int row) { return (row == 0 ? 0 : firstBefore + row - 1) + semitones; };
    int lowest = INT_MAX;
    int highest = INT_MIN;
    for (size_t string = 0; string < GetStringCount(); ++string) {
        if (const auto [row, mark] = GetStringFret(string); mark != Muted) {
            lowest = std::min(lowest, fretOf(row));
            highest = std::max(highest, fretOf(row));
        }
    }
    // Holds when there are no strings or all are muted, so nothing can be moved.
    if (lowest > highest)
        return;
    // Rounds down to a multiple of 12 for negative frets too: 14 gives 12, and -1 gives -12, which
    // puts the lowest note at fret 11.
    const int octaves = (lowest - (lowest % SemitonesInOctave + SemitonesInOctave) % SemitonesInOctave);
    const int first = highest - octaves < GetRowCount() ? 1 : std::max(lowest - octaves, 1);
    const auto newRow = [&](int row) { return std::max(fretOf(row) - octaves - first + 1, 0); };

    // Changes go into a copy, since fingers and barres are still read from the old diagram. The
    // row count is set before the fingers because the setters limit rows to it. It includes row 0,
    // hence the 2: frets 5 to 7 from first fret 5 need 4 rows.
    CGuitarChunkData moved = *this;
    moved.firstFret = static_cast<uint8_t>(first);
    moved.stringsAndRows = static_cast<uint8_t>(GetStringCount() << 4 |
                                                std::clamp(highest - octaves - first + 2, GetRowCount(), MostRows));
    for (size_t string = 0; string < GetStringCount(); ++string) {
        // A string without a mark gets one here, and an open string may become a pressed one.
        // Muted strings keep their entry.
        if (const auto [row, mark] = GetStringFret(string); mark != Muted)
            moved.SetStringFret(string, newRow(row), Finger);
        // Barres move even when they start on a muted string. SetBarre clears the end, so it is
        // set again afterwards.
        if (const auto barre = GetBarre(string)) {
            moved.SetBarre(string, newRow(barre->row));
            moved.SetBarreEnd(string, barre->lastString);
        }
    }
    *this = moved;
}

// Records

void CGuitarChunkData::Read(CEnfInStream& stream)
{
    root = stream.Read<uint8_t>();
    bass = stream.Read<uint8_t>();
    stream.ReadStringToBuffer(kind, sizeof kind);
    stream.ReadStringToBuffer(extension, sizeof extension);
    stream.ReadStringToBuffer(alteration, sizeof alteration);
    stringsAndRows = stream.Read<uint8_t>();
    firstFret = stream.Read<uint8_t>();
    // The number of entries comes from the byte read just before. Entries beyond it are not in the
    // record and keep their values.
    for (size_t string = 0; string < GetStringCount(); ++string)
        strings[string] = stream.Read<uint16_t>();
}

void CGuitarChunkData::Write(CEnfOutStream& stream) const
{
    stream.Write<uint8_t>(root);
    stream.Write<uint8_t>(bass);
    stream.WriteStringBytes(kind, sizeof kind);
    stream.WriteStringBytes(extension, sizeof extension);
    stream.WriteStringBytes(alteration, sizeof alteration);
    stream.Write<uint8_t>(stringsAndRows);
    stream.Write<uint8_t>(firstFret);
    for (size_t string = 0; string < GetStringCount(); ++string)
        stream.Write<uint16_t>(strings[string]);
}

// The library

bool CGuitarChunkData::HasSameShape(const CGuitarChunkData& libraryChord) const
{
    if (GetStringCount() != libraryChord.GetStringCount())
        return false;
    // Rows are compared relative to the lowest pressed one, so a shape matches wherever it stands
    // in its diagram. Marks and barres are not compared.
    const int ownShift = CountEmptyRows(*this);
    const int libraryShift = CountEmptyRows(libraryChord);
    const int fretsAboveLibraryDiagram = std::max(libraryChord.GetFirstFret() - 1, 0);
    // Rejects a library chord that lies nearer to the nut than the empty rows allow. With 2 empty
    // rows here, a library chord pressed from fret 1 gives 0 < 2 and fails, while one from fret 3
    // passes.
    if (fretsAboveLibraryDiagram + libraryShift < ownShift)
        return false;
    for (size_t string = 0; string < GetStringCount(); ++string) {
        // Row 0 takes part too: it matches only another row 0, and only when both shifts are
        // equal.
        if (GetStringFret(string).row - ownShift != libraryChord.GetStringFret(string).row - libraryShift)
            return false;
    }
    return true;
}

bool FindLibraryChordByName(CGuitarChunkData& chord, const std::vector<CGuitarChunkData>& library,
                            std::string_view text)
{
    const CGuitarChunkData* best = nullptr;
    ptrdiff_t longest = 0;
    for (const CGuitarChunkData& entry : library) {
        if (!chord.HasSameShape(entry))
            continue;
        // Both spellings are tried, so "Gm7" and "Gmin7" each find the same entry.
        for (const bool longKinds : {false, true}) {
            const std::string name = static_cast<const char*>(entry.BuildChordName(longKinds));
            const ptrdiff_t common =
                std::mismatch(name.begin(), name.end(), text.begin(), text.end()).first - name.begin();
            // Ties keep the earlier entry. For the text "Am7", an entry "Am" scores 2, and "Am7"
            // or "Am7b5" scores 3.
            if (common > longest) {
                longest = common;
                best = &entry;
            }
        }
    }
    if (best != nullptr)
        TakeFromLibrary(chord, *best);
    return best != nullptr;
}

bool FindLibraryChordByShape(CGuitarChunkData& chord, const std::vector<CGuitarChunkData>& library, bool preferSharp,
                             bool preferFlat)
{
    const uint8_t wantedSigns = (preferSharp ? CGuitarChunkData::Sharp : 0) | (preferFlat ? CGuitarChunkData::Flat : 0);
    const CGuitarChunkData* nextBest = nullptr; // the first one that is not spelled with a flat, if there is any
    for (const CGuitarChunkData& entry : library) {
        if (!chord.HasSameShape(entry))
            continue;
        // Without a preference the first match is taken; with both, either sign will do.
        if (wantedSigns == 0 || (entry.root & wantedSigns) != 0) {
            TakeFromLibrary(chord, entry);
            return true;
        }
        // A candidate with a flat gives way to the next match, until one without a flat is found
        // and stays.
        if (nextBest == nullptr || (nextBest->root & CGuitarChunkData::Flat) != 0)
            nextBest = &entry;
    }
    // The chord may change although the result is false, so callers can't read false as
    // "untouched".
    if (nextBest != nullptr)
        TakeFromLibrary(chord, *nextBest);
    return false;
}

} // namespace vx
