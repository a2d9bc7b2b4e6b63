/*
 * Keeps a list of chords in memory, reads and writes it as a file, and searches and edits it. Load
 * fills the list and notes whether the user's file was damaged, and Save uses that note to choose
 * how to replace the file. Edits change only the list until Save is called. The order of the list
 * matters, because several chords may share a name and searches take the first that fits. Indices
 * are positions in it, so removing a chord shifts those behind it.
 */
#include "Score/Chords/GuchLibrary.h"

#include "Framework/IO/DamagedFile.h"
#include "Framework/IO/EnfInStream.h"
#include "Framework/IO/EnfOutStream.h"
#include "Framework/IO/Folders.h"

#include <QDir>
#include <QFile>
#include <QFileInfo>

#include <algorithm>

/// Outside all namespaces, because the macro declares a global function.
static void RegisterBuiltInChords() { Q_INIT_RESOURCE(ChordLibrary); }

namespace vx {

namespace {

constexpr uint32_t LibraryMagic = 0x676C6962; // "glib"
constexpr uint16_t LibraryVersion = 1;

template <size_t Size>
void ReadField(CEnfInStream& stream, char (&field)[Size])
{
    stream.ReadRaw(field, Size);
    // The search stops before the last byte, so the text always ends in a zero: "maj7" in a field
    // of four becomes "maj". Everything after the first zero is cleared, too, and no stray bytes
    // are saved again.
    std::fill(std::find(field, field + Size - 1, '\0'), field + Size, '\0');
}

// The order of these reads is the file format. It has to match WriteLibraryChord field by field.
CGuitarChunkData ReadLibraryChord(CEnfInStream& stream)
{
    CGuitarChunkData chord;
    chord.root = stream.Read<uint8_t>();
    chord.bass = stream.Read<uint8_t>();
    ReadField(stream, chord.kind);
    ReadField(stream, chord.extension);
    ReadField(stream, chord.alteration);
    chord.stringsAndRows = stream.Read<uint8_t>();
    chord.firstFret = stream.Read<uint8_t>();
    for (uint16_t& entry : chord.strings)
        entry = stream.Read<uint16_t>();
    return chord;
}

void WriteLibraryChord(CEnfOutStream& stream, const CGuitarChunkData& chord)
{
    stream.Write<uint8_t>(chord.root);
    stream.Write<uint8_t>(chord.bass);
    stream.WriteRaw(chord.kind, sizeof chord.kind);
    stream.WriteRaw(chord.extension, sizeof chord.extension);
    stream.WriteRaw(chord.alteration, sizeof chord.alteration);
    stream.Write<uint8_t>(chord.stringsAndRows);
    stream.Write<uint8_t>(chord.firstFret);
    for (const uint16_t entry : chord.strings)
        stream.Write<uint16_t>(entry);
}

} // namespace

// The file

CString CGuchLibrary::GetUsersFile() { return AppDataFilePath("Vexmora.GCL"); }

int CGuchLibrary::Load()
{
    // The built-in library is a Qt resource and has to be registered before its ":/" path can be
    // opened.
    RegisterBuiltInChords();
    const bool isUsers = ReadFile(path);
    // A file that exists but cannot be read, even for its version alone, counts as damaged. A
    // missing one does not.
    isFileDamaged = !isUsers && QFile::exists(path.ToQString());
    // A valid file without chords returns 0. Only when the built-in library fails as well is it
    // -1.
    return isUsers || ReadFile(":/chords.dat") ? int(chords.size()) : -1;
}

bool CGuchLibrary::ReadFile(const char* fileName)
{
    // The old list goes first, so a failed read leaves an empty one and not a mixture.
    chords.clear();
    CEnfInStream stream(fileName);
    if (!stream.LoadFile() || stream.Read<uint32_t>() != LibraryMagic || stream.Read<uint16_t>() != LibraryVersion)
        return false;
    const uint32_t count = stream.Read<uint32_t>();
    // The count comes from the file, so it is checked against what the stream can hold before
    // memory is reserved for it.
    if (stream.HasFailed() || !stream.CanHold(count, sizeof(CGuitarChunkData)))
        return false;
    chords.reserve(count);
    while (chords.size() < count)
        chords.push_back(ReadLibraryChord(stream));
    return true;
}

bool CGuchLibrary::Save()
{
    CEnfOutStream stream(path);
    stream.Write<uint32_t>(LibraryMagic);
    stream.Write<uint16_t>(LibraryVersion);
    stream.Write<uint32_t>(uint32_t(chords.size()));
    for (const CGuitarChunkData& chord : chords)
        WriteLibraryChord(stream, chord);

    // The user's folder may not exist before the first save.
    QFileInfo(path.ToQString()).dir().mkpath(QStringLiteral("."));
    if (!isFileDamaged)
        return stream.SaveFile();
    // Success clears the mark and later saves are ordinary ones. After a failure it stays, and the
    // next Save tries this way again.
    isFileDamaged = !ReplaceDamagedFile(path.ToQString(), [&] { return stream.SaveFile(); });
    return !isFileDamaged;
}

// Searching

int CGuchLibrary::FindChord(const CGuitarChunkData& chord, int start) const
{
    // A negative start counts as 0, and one past the end finds nothing. Callers go on to the next
    // match by passing the last index plus 1.
    for (size_t index = size_t(std::max(start, 0)); index < chords.size(); ++index)
        if (chords[index].HasSameName(chord))
            return int(index);
    return -1;
}

int CGuchLibrary::FindExactChord(const CGuitarChunkData& chord) const
{
    int index = FindChord(chord);
    while (index >= 0 && !chords[size_t(index)].HasSameDiagram(chord))
        index = FindChord(chord, index + 1);
    return index;
}

int CGuchLibrary::GetChord(int index, CGuitarChunkData& chord) const
{
    if (index < 0 || size_t(index) >= chords.size())
        return -1;
    chord = chords[size_t(index)];
    return index;
}

int CGuchLibrary::FindForInstrument(const CGuitarChunkData& chord) const
{
    int index = FindChord(chord);
    // A guitar chord takes the first entry of its name. For another instrument, entries with a
    // different number of strings are passed over.
    while (index >= 0 && chord.IsForOtherInstrument() &&
           chords[size_t(index)].GetStringCount() != chord.GetStringCount())
        index = FindChord(chord, index + 1);
    return index;
}

int CGuchLibrary::TakeDiagram(CGuitarChunkData& chord) const
{
    constexpr uint8_t CFlat = 1 | CGuitarChunkData::Flat, FFlat = 4 | CGuitarChunkData::Flat;
    constexpr uint8_t B = 7, E = 3;
    // Only C flat and F flat are renamed, to B and E. Other notes come back as they are.
    const auto usualName = [](uint8_t note) { return note == CFlat ? B : note == FFlat ? E : note; };
    CGuitarChunkData entry = chord;
    // GetChord leaves entry alone when nothing is found, so it still has the chord's own name and
    // strings for the second search.
    int index = GetChord(FindForInstrument(entry), entry);
    if (index < 0) {
        entry.root = usualName(chord.root);
        entry.bass = usualName(chord.bass);
        index = GetChord(FindForInstrument(entry), entry);
    }
    if (index < 0)
        return -1;
    // Only the diagram is copied. A C flat chord that was found as B is still called C flat.
    chord.stringsAndRows = entry.stringsAndRows;
    chord.firstFret = entry.firstFret;
    chord.strings = entry.strings;
    return index;
}

// Editing

int CGuchLibrary::AddChord(const CGuitarChunkData& chord)
{
    if (const int index = FindExactChord(chord); index >= 0)
        return index;
    chords.push_back(chord);
    return int(chords.size()) - 1;
}

// A wrong index throws std::out_of_range. A negative one does, too, as it becomes a huge size_t.
void CGuchLibrary::ReplaceChord(int index, const CGuitarChunkData& chord) { chords.at(size_t(index)) = chord; }

void CGuchLibrary::RemoveChord(int index)
{
    if (index >= 0 && size_t(index) < chords.size())
        chords.erase(chords.begin() + index);
}

} // namespace vx
