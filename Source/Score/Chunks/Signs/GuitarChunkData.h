#pragma once

#include "Framework/Core/String.h"

#include <array>
#include <cstdint>
#include <optional>
#include <string_view>
#include <vector>

namespace vx {

class CEnfInStream;
class CEnfOutStream;

/// A guitar chord: its name and its fret diagram. These 56 bytes are also how the chord library keeps it.
struct CGuitarChunkData
{
    static constexpr size_t MostStrings = 16;

    // A root or a bass is a letter, 1 to 7 for C to B or 0 for none, with one of these signs.
    static constexpr uint8_t LetterBits = 0x3F;
    static constexpr uint8_t Sharp = 0x40;
    static constexpr uint8_t Flat = 0x80;

    uint8_t root = 0;
    uint8_t bass = 0;
    char kind[4] = {}; ///< This text and the next two always end in a zero byte.
    char extension[6] = {};
    char alteration[10] = {};
    uint8_t stringsAndRows = 0x65; ///< How many strings and how many rows of frets the diagram has, 4 bits each.
    uint8_t firstFret = 0;         ///< The fret of its first row, in 4 bits.
    std::array<uint16_t, MostStrings> strings = {}; ///< Read them with GetStringFret and GetBarre.

    bool operator==(const CGuitarChunkData& other) const;
    bool operator!=(const CGuitarChunkData& other) const { return !(*this == other); }

    // The name

    /// Returns whether anything changed. Texts that are too long are cut; a null one stays as it is.
    bool SetChordName(uint8_t newRoot, uint8_t newBass, const char* newKind, const char* newExtension,
                      const char* newAlteration);
    bool ResetRoot();                                      ///< To C without a bass. Returns whether anything changed.
    CString BuildChordName(bool longKinds) const;          ///< "G#min7/Eb", or "G#m7/Eb"
    bool HasSameName(const CGuitarChunkData& other) const; ///< However the kind is written.

    // The diagram. String 0 is the lowest. Setters bring strings and rows into the diagram, and do nothing to one with
    // fewer than two strings.

    size_t GetStringCount() const { return stringsAndRows >> 4; }
    int GetRowCount() const { return stringsAndRows & 0xF; }
    int GetFirstFret() const { return firstFret & 0xF; }
    void ClearDiagram(); ///< It is left without strings.
    void ResetDiagram(); ///< Six strings and five rows from the nut, without marks.
    bool HasSameDiagram(const CGuitarChunkData& other) const;

    enum Mark : uint8_t
    {
        NoMark = 0,
        Finger = 0x10, ///< In row 0 it is an open string.
        Muted = 0x20
    };
    struct StringFret
    {
        int row;
        Mark mark;
    };
    StringFret GetStringFret(size_t string) const; ///< Throws std::out_of_range for a string that it does not have.
    void SetStringFret(size_t string, int row, Mark mark);
    void ClearStringEntry(size_t string);

    struct Barre
    {
        int row;
        size_t lastString; ///< 0 while it has no end.
    };
    std::optional<Barre> GetBarre(size_t firstString) const;
    void SetBarre(size_t firstString, int row); ///< It has no end until SetBarreEnd.
    void SetBarreEnd(size_t firstString, size_t lastString);
    void ClearBarre(size_t firstString);
    void NormalizeBarres(); ///< Drops those without an end.

    /// Whether it has a diagram for another instrument than the guitar, for which the chord library has none.
    bool IsForOtherInstrument() const { return GetStringCount() >= 2 && GetStringCount() != 6; }
    void MoveFingers(int semitones); ///< Along the neck. An octave up leads back to the nut.

    /// Whether the fingers lie as in a chord of the library, which may stand further up the neck.
    bool HasSameShape(const CGuitarChunkData& libraryChord) const;

    // As a part of documents
    void Read(CEnfInStream& stream);
    void Write(CEnfOutStream& stream) const;

private:
    uint16_t* FindBarreEntry(size_t string); ///< Returns null for a diagram without two strings.
};
static_assert(sizeof(CGuitarChunkData) == 56);

/// Returns "maj" and "min", or "M" and "m", for all ways to write them, and any other text as it is.
std::string_view NormalizeChordKind(std::string_view text, bool longKinds);

// These name a recognised diagram: they give it the name and the frets of a chord of the library with the same shape.

/// Takes the one whose name has the longest beginning in common with the text. Returns false when none has any.
bool FindLibraryChordByName(CGuitarChunkData& chord, const std::vector<CGuitarChunkData>& library,
                            std::string_view text);
/// Takes the first one with the preferred sign. When there is none it returns false, but takes another if it can.
bool FindLibraryChordByShape(CGuitarChunkData& chord, const std::vector<CGuitarChunkData>& library, bool preferSharp,
                             bool preferFlat);

} // namespace vx
