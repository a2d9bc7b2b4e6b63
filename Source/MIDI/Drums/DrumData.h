#pragma once

#include "Framework/Core/String.h"

#include <cstdint>
#include <vector>

namespace vx {

class CMidi;
class CMidiTrack;

/// One hit of a drum pattern. It counts in beats, and so fits bars of any length.
struct DrumEvent
{
    // In a bar of so many ticks and beats
    int32_t StartTicks(int32_t barLength, int32_t beats) const;
    int32_t DurationTicks(int32_t barLength, int32_t beats) const; ///< at least 1
    void SetFromTicks(int32_t offset, int32_t length, int32_t barLength, int32_t beats);

    uint16_t bar = 0;
    uint8_t beat = 0;
    uint16_t fraction = 0; ///< in thousandths of a beat, like the duration
    uint8_t key = 0;
    uint16_t duration = 0;
    uint8_t velocity = 0;
};

/// Where pattern files lie, in the order in which they are looked for.
enum class DrumSource
{
    BuiltIn,
    User,
    Program ///< beside the program
};
constexpr DrumSource DrumSources[] = {DrumSource::BuiltIn, DrumSource::User, DrumSource::Program};
CString DrumPatternFolder(DrumSource source);
std::vector<CString> ListDrumPatterns(DrumSource source); ///< their names

constexpr int DrumStyleCount = 24;
CString DrumStyleName(int style); ///< in the user's language
/// The program's own patterns are called by English names in files, and in the user's language on the screen.
CString ShownDrumPatternName(const CString& name);

/// A figure of one or more bars for the drums, which is kept in a file of its name. A value. In a DrumTrackPlan it also
/// has the measures in which it plays, counted from 0. Without a name it is silence.
struct CDrumData
{
    static constexpr int32_t ToTheEnd = 0x7FFFFFFF;

    CDrumData() = default;
    explicit CDrumData(const CString& name, int32_t firstMeasure = 0, int32_t lastMeasure = ToTheEnd)
        : name(name), firstMeasure(firstMeasure), lastMeasure(lastMeasure)
    {}

    bool IsSilence() const { return name.IsEmpty(); }
    bool HasEvents() const { return !events.empty(); }
    void AddEvent(const DrumEvent& event); ///< adds bars and beats as it needs them
    void EnsureBars(int count);
    std::vector<DrumEvent> GetEventsOfMeasure(int32_t measure) const;
    CString FormatRange(int firstNumber) const; ///< its line in the list of a plan, by the numbers of its measures

    /// Adds the percussion notes of some bars of a track, or with null of all tracks. The bars count from 0.
    /// (DrumNotes.cpp)
    void AddNotesOf(const CMidi& midi, CMidiTrack* track, int firstBar, int count);

    // Its file

    /// Names come from users and from score files. One that could lead out of the folder has no file.
    static bool IsValidName(const CString& name);
    /// Returns false, and leaves it without events, when the file is damaged. A missing file only makes it silent.
    bool Load();
    bool Save() const; ///< among the user's patterns
    bool FileExists(DrumSource source) const;
    bool UserFileExists() const { return FileExists(DrumSource::User) || FileExists(DrumSource::Program); }
    CString SourcePath(DrumSource source) const; ///< empty for a name that is not valid

    CString name;
    int32_t firstMeasure = 0;
    int32_t lastMeasure = ToTheEnd;
    uint8_t style = 0;
    uint16_t barCount = 1;
    uint16_t beatsPerBar = 1;
    std::vector<DrumEvent> events;
};

} // namespace vx
