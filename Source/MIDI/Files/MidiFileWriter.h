#pragma once

#include "Framework/Core/String.h"
#include "MIDI/MidiTypes.h"

#include <vector>

namespace vx {

class CMidi;

struct MidiFileOptions
{
    int format = 1; ///< 0 merges all tracks into one.
    /// Writes the music of a score as it is notated: without what articulations, ornaments and playing styles add, and
    /// without grace notes. That is what other notation programs read best.
    bool notated = false;
};

/// Writes a model as a Standard MIDI File. A score is written as it is played, with its repeats and jumps written out.
class CMidiFileWriter
{
public:
    explicit CMidiFileWriter(CMidi& midi) : midi(midi) {}

    MidiBytes WriteBytes(const MidiFileOptions& options = {});
    /// Throws a CFileException when the file cannot be written. A file that was there is then as it was.
    void WriteFile(const CString& path, const MidiFileOptions& options = {});
    /// For synthesisers: as many files as it takes for no two sounds to share a channel. They play side by side.
    std::vector<MidiBytes> WritePorts();

private:
    CMidi& midi;
};

} // namespace vx
