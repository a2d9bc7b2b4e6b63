#pragma once

#include "Framework/Core/String.h"

#include <vector>

namespace vx {

class CStaff;
class CSystemManager;

/// Who plays a staff, as far as its score tells. An instrument's place in the table says that only between scores that
/// were made in the same way: in those from MusicXML files all staves have the first one, and names and sounds of their
/// own.
struct StaffPlayer
{
    explicit StaffPlayer(CStaff& staff);

    /// How surely two staves of different scores are the same one, from the surest.
    enum Likeness
    {
        SameName,
        SameNameElsewhere, ///< in another language, or only written otherwise
        SameInstrument     ///< as a violin is for the second violin
    };
    static constexpr Likeness Likenesses[] = {SameName, SameNameElsewhere, SameInstrument};

    /// Judges by their names alone. The hands of a pianist have one name, but are not the same.
    bool IsLike(const StaffPlayer& other, Likeness likeness) const;
    bool IsSameAs(const StaffPlayer& other) const;
    /// Whether two staves with the same instrument of the table have different players all the same.
    bool ContradictsSameInstrument(const StaffPlayer& other) const;

    CString name;
    CString nameOfPlayer; ///< The name before the first of their staves. Others need none.
    int hand = 0;         ///< which of their staves it is
    bool hasOwnName;      ///< and not that of its instrument
    bool isBraced;        ///< as the two hands of a pianist are
    bool soundsAsSinger;
    bool sings;
    bool isPercussion;
    bool isTablature;
    int sound;         ///< a MIDI program, the first one of its kind
    int transposition; ///< in semitones within an octave

    // Only known of players who are listed:
    int soundOfName = -1; ///< that of the instrument that the name says, if any; not every file has sounds
    int number = 0;       ///< how many staves of the same player stand above
};

/// For each staff of a part, from the top.
std::vector<StaffPlayer> ListPlayers(const CSystemManager& manager);

/// Returns how large a staff begins, compared with the first one of its part.
double GetRelativeSize(const CStaff& staff);

} // namespace vx
