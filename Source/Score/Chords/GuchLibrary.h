#pragma once

#include "Score/Chunks/Signs/GuitarChunkData.h"

#include <vector>

namespace vx {

/// The guitar chords from which chord symbols get their diagrams, and diagrams their names. Whoever needs it loads one
/// of his own. Until the user changes it, it is the built-in one that tools/make-chord-library computes.
///
/// Its file is "glib", a 16-bit version, a 32-bit count, and the 56 bytes of each chord, with all numbers most
/// significant byte first.
class CGuchLibrary
{
public:
    explicit CGuchLibrary(CString filePath = GetUsersFile()) : path(std::move(filePath)) {}
    static CString GetUsersFile();

    /// Reads the user's file, or the built-in one when that is missing or damaged. Returns the number of chords, or -1.
    int Load();
    /// Returns false when the user's file could not be replaced. One that Load found damaged is kept under another
    /// name.
    bool Save();
    const CString& GetPath() const { return path; }

    // These return an index, or -1.
    int FindChord(const CGuitarChunkData& chord, int start = 0) const; ///< The next one of the same name.
    int FindExactChord(const CGuitarChunkData& chord) const;           ///< The same name and the same diagram.
    int GetChord(int index, CGuitarChunkData& chord) const;            ///< Leaves the chord alone for a wrong index.
    /// Gives the chord the diagram of the first one of its name, which has as many strings if it is for another
    /// instrument than the guitar. Returns its index, or -1 and leaves the chord alone.
    int TakeDiagram(CGuitarChunkData& chord) const;
    const std::vector<CGuitarChunkData>& GetChords() const { return chords; }

    int AddChord(const CGuitarChunkData& chord); ///< Returns its index. No chord is there twice.
    void ReplaceChord(int index, const CGuitarChunkData& chord);
    void RemoveChord(int index);

private:
    bool ReadFile(const char* fileName);
    int FindForInstrument(const CGuitarChunkData& chord) const;

    CString path;
    bool isFileDamaged = false;
    std::vector<CGuitarChunkData> chords;
};

} // namespace vx
