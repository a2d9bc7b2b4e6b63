#pragma once

#include <cstdint>
#include <vector>

namespace vx {

class CEditTransaction;
class CMeasureChunk;
class CScore;
class CSystem;
class CSystemManager;
struct DefaultTempo;

/// Before bars are deleted, in their order: the tempo that begins in them, with its words and its number, holds for the
/// music that follows. The next bar takes it over, and their last rehearsal letter, unless that has its own or begins
/// another movement. Returns the bars that have got a tempo, whose lines may need room for it.
std::vector<CSystem*> HandOverTempo(CEditTransaction& transaction, const std::vector<CSystem*>& going);

/// After new bars, which are played in this tempo, have come before the first one of a piece: the tempo that stands
/// over the former beginning goes to the new one, so that whoever changes it there changes it for all. It stays where
/// the new bars show their own, or go at another speed.
void MoveTempoToNewStart(CEditTransaction& transaction, CSystem& newFirst, CSystem& formerFirst, int32_t quarters);

/// Returns the hidden tempos of the same moment that say the same: files repeat one for each player, or above and below
/// a staff, and a score shows it once. Whoever deletes that means all of them.
std::vector<CMeasureChunk*> FindUnseenRepetitions(const CMeasureChunk& sign);

/// Makes a part begin in this tempo, in quarter notes a minute, without a printed sign. It changes the tempo of what
/// follows up to the next sign.
void SetOpeningTempo(CEditTransaction& transaction, CSystem& firstBar, int32_t quarters);
/// What the user asks for. Later movements that begin in the default tempo, by a mark that nobody sees, go along.
void ChangeDefaultTempo(CEditTransaction& transaction, CScore& score, const DefaultTempo& tempo);
/// Makes a bar begin in this tempo, in quarter notes a minute, without a printed sign. Nothing happens where its music
/// begins in that tempo anyway.
void KeepTempoAtStart(CEditTransaction& transaction, CSystem& bar, int32_t quarters);
/// The same behind bars that were put in from that index on. When these show a tempo, the bar shows its own again.
void ReturnToTempo(CEditTransaction& transaction, int firstNewBar, CSystem& bar, int32_t quarters);

/// The same where the music of some bars is replaced, or none when others come between. A tempo that begins in them may
/// give way to another one, which then holds for the music behind them, too.
class TempoBehind
{
public:
    TempoBehind(const CSystemManager& bars, int first, int behind);
    void Restore(CEditTransaction& transaction) const;

private:
    int first;
    CSystem* bar; ///< the one behind them, or null
    int32_t quarters;
};

} // namespace vx
