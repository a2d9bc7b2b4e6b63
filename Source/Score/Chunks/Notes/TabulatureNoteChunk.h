#pragma once

#include "Score/Chunks/Notes/NoteBaseChunk.h"

namespace vx {

/// A fret number on a string of a tablature.
class CTabulatureNoteChunk : public CNoteBaseChunk
{
public:
    static constexpr int HighestFret = 99;

    explicit CTabulatureNoteChunk(int32_t id) : CNoteBaseChunk(tags::TabulatureNote, id) {}

    int GetString() const { return string; } ///< String 0 is the lowest, on the bottom line.
    int GetFret() const { return fret; }
    void SetString(int newString) { string = newString; }
    void SetFret(int newFret) { fret = newFret; }

    void ReadBody(CEnfInStream& stream) override;

protected:
    void WriteBody(CEnfOutStream& stream, bool markedOnly) const override;

private:
    int string = 0;
    int fret = 0;
};

} // namespace vx
