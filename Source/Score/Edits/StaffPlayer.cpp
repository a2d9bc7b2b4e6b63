/*
 * Works out who plays each staff from its names, sound, words and brace, so that staves can be
 * compared by player. ListPlayers makes a StaffPlayer for each staff from the top. The constructor
 * reads the staff and climbs its grand staff for the hand and the player's name. ListPlayers then
 * adds the sound that the name stands for in the built-in table, and counts the same players
 * above. IsLike with SameInstrument and parts of IsSameAs rest on that added sound, so a player
 * that was not listed gives weaker answers.
 */
#include "Score/Edits/StaffPlayer.h"

#include "Score/Chunks/Notes/VerticalEventChunk.h"
#include "Score/Instruments/InstrumentTable.h"
#include "Score/Measure.h"
#include "Score/ScoreUnits.h"
#include "Score/Staff.h"
#include "Score/SystemManager.h"

#include <algorithm>

namespace vx {

namespace {

// Of General MIDI
constexpr int ProgramsOfFamily = 8;
constexpr int PianoFamily = 0;
constexpr int GuitarFamily = 3;
constexpr int BassFamily = 4;
// Programs count from 0 here, and both ends belong to the range.
constexpr int FirstVoice = 52;
constexpr int LastVoice = 54;

/// Pianos, guitars and basses come in many sounds. In the other families each program is an instrument.
int KindOfSound(int program)
{
    // A family is eight programs in a row. Program 30 belongs to family 3, a guitar, and becomes
    // 24, as do all guitars from 24 to 31. Program 41 is in none of the three families and stays
    // 41.
    const int family = program / ProgramsOfFamily;
    const bool isOneInstrument = family == PianoFamily || family == GuitarFamily || family == BassFamily;
    return isOneInstrument ? family * ProgramsOfFamily : program;
}

bool HasWords(const CStaff& staff)
{
    for (const CMeasure* measure : staff.GetMeasures()) {
        for (const CVerticalEventChunk* event : measure->CollectVerticalEvents()) {
            if (!event->GetLyrics().empty())
                return true;
        }
    }
    return false;
}

bool IsBraced(const CStaff& staff)
{
    const CStaff* above = staff.GetPrevStaff();
    const CStaff* below = staff.GetNextStaff();
    return (above != nullptr && staff.IsInGrandStaffWith(*above)) ||
           (below != nullptr && staff.IsInGrandStaffWith(*below));
}

bool IsVoice(int program) { return program >= FirstVoice && program <= LastVoice; }

bool IsBlank(const CString& name) { return name.ToQString().trimmed().isEmpty(); }

} // namespace

// The words of a piano piece are for those who sing along. A singer's line may sound as any instrument.
StaffPlayer::StaffPlayer(CStaff& staff)
    : name(staff.GetName()), hasOwnName(!staff.GetOwnName().IsEmpty()), isBraced(IsBraced(staff)),
      soundsAsSinger(IsVoice(staff.GetVoiceProgram(0))), sings(!isBraced && (soundsAsSinger || HasWords(staff))),
      isPercussion(staff.IsPercussion()), isTablature(staff.IsTablature()),
      sound(KindOfSound(staff.GetVoiceProgram(0))),
      transposition((staff.GetVoiceInstrument(0).GetTranspose() % SemitonesInOctave + SemitonesInOctave) %
                    SemitonesInOctave)
{
    const CStaff* first = &staff;
    // A lower staff belongs to the player above if they share a grand staff and it has no name of
    // its own or repeats that of the staff above.
    const auto goesOnFrom = [&](const CStaff& above) {
        return above.IsInGrandStaffWith(*first) &&
               (IsBlank(first->GetOwnName()) || first->GetOwnName() == above.GetOwnName());
    };
    // Each step up raises the hand by one. The third staff of a group in which only the first has
    // a name gets hand 2 and the name of the first.
    for (; first->GetPrevStaff() != nullptr && goesOnFrom(*first->GetPrevStaff()); ++hand)
        first = first->GetPrevStaff();
    nameOfPlayer = first->GetName();
}

bool StaffPlayer::IsLike(const StaffPlayer& other, Likeness likeness) const
{
    if (hand != other.hand || isPercussion != other.isPercussion || isTablature != other.isTablature ||
        IsBlank(nameOfPlayer) || IsBlank(other.nameOfPlayer))
        return false;
    if (likeness == SameName)
        return nameOfPlayer == other.nameOfPlayer;
    // Only this player's name has to be known to the table. The other one is tested through its
    // kind below.
    if (likeness == SameInstrument && soundOfName < 0)
        return false;
    const auto kindOf = [&](const StaffPlayer& player) {
        return FindKindOfPlayer(player.nameOfPlayer, likeness == SameNameElsewhere);
    };
    // Two names without a known kind would both give an empty one, which must not count as a
    // match.
    return !kindOf(*this).isEmpty() && kindOf(*this) == kindOf(other);
}

bool StaffPlayer::IsSameAs(const StaffPlayer& other) const
{
    // Transpositions are reduced to one octave, so -2 and 10 are equal here.
    if (sings != other.sings || isPercussion != other.isPercussion || transposition != other.transposition)
        return false;
    // Those who sing are not told apart by name or sound. For others an equal name is enough
    // unless it is blank.
    if (sings || (name == other.name && !IsBlank(name)))
        return true;
    // A file without sounds has a piano for everybody, but no trumpeter plays it.
    const auto likelySound = [](const StaffPlayer& player) {
        return player.soundOfName >= 0 ? player.soundOfName : player.sound;
    };
    // With two different names, the sound of a known name outweighs the stored one. A staff named
    // as a trumpet but stored with piano counts as 56, not 0, and so differs from a real piano.
    if (!IsBlank(name) && !IsBlank(other.name) && (soundOfName >= 0 || other.soundOfName >= 0))
        return likelySound(*this) == likelySound(other);
    // Several instruments of the table have the same sound.
    return sound == other.sound && (hasOwnName || other.hasOwnName || (isBraced && other.isBraced));
}

bool StaffPlayer::ContradictsSameInstrument(const StaffPlayer& other) const
{
    return name != other.name && !IsSameAs(other);
}

std::vector<StaffPlayer> ListPlayers(const CSystemManager& manager)
{
    InstrumentTable instruments;
    instruments.InitBuiltIn();
    std::vector<StaffPlayer> players;
    for (const auto& staff : manager.GetStaves()) {
        StaffPlayer player(*staff);
        const int named = IsBlank(player.nameOfPlayer) ? -1 : instruments.FindByPrintedName(player.nameOfPlayer);
        if (named >= 0)
            player.soundOfName = KindOfSound(instruments.GetEntry(named).program);
        // Counted before the player joins the list, so it does not count itself, and after
        // soundOfName is set, because IsSameAs uses it. Three staves of the same player get 0, 1
        // and 2.
        player.number = static_cast<int>(std::count_if(
            players.begin(), players.end(), [&](const StaffPlayer& above) { return above.IsSameAs(player); }));
        players.push_back(std::move(player));
    }
    return players;
}

double GetRelativeSize(const CStaff& staff)
{
    const CMeasure& top = *staff.GetManager().GetStaff(0)->GetMeasure(0);
    // Only the first measures are compared. A staff spacing of 1200 under a top one of 1600 gives
    // 0.75. The lower limit of 1 prevents a division by zero.
    return double(staff.GetMeasure(0)->GetParam(CMeasure::LineSpacing)) /
           std::max(top.GetParam(CMeasure::LineSpacing), 1);
}

} // namespace vx
