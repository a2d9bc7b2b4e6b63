#pragma once

#include "Framework/Core/String.h"
#include "MIDI/MidiTypes.h"
#include "Resources/ResourceTables.h"

#include <cstddef>

namespace vx {

class CMidi;

constexpr TextId MidiFileCaption = 314; ///< Of the message box for a file that cannot be read.

/// Reads a Standard MIDI File of format 0, 1 or 2, bare or wrapped in RIFF, into a free model.
///
/// Each track of the file becomes a track; the first one is the special track of its part. In format 2 each track is a
/// part. Each program that a channel has becomes an instrument.
class CMidiFileReader
{
public:
    explicit CMidiFileReader(CString path = {}) : path(std::move(path)) {}

    // These replace what the model holds. When they return false, it is empty.
    bool ReadFile(CMidi& midi);
    bool ReadBytes(CMidi& midi, MidiBytes bytes);

    /// Returns 0 when nothing was wrong. After a successful read it may still tell of a track that was cut short.
    TextId GetError() const { return error; }
    CString GetErrorMessage() const; ///< For the user, with the position in the file.

private:
    CString path;
    TextId error = 0;
    size_t errorPosition = 0;
};

} // namespace vx
