#pragma once

#include <cstdint>
#include <map>

namespace vx {

class CEditTransaction;
class CMeasure;
class CPart;

/// An edit that only gives bars other widths leaves each sign its share of the way through its bar. One that stood a
/// little beside its note would end at the next one: a finger on the wrong note, a forte from the wrong beat. This
/// remembers how far the signs stand from their notes, or those over the clef of a line from where its notes begin, and
/// puts them there again, after each step in which the bars get other widths. The part must be paginated each time.
class SignsBesideNotes
{
public:
    explicit SignsBesideNotes(const CPart& part);

    /// What the edit has moved within its bar stays where it is now.
    void PutBack(CEditTransaction& transaction, const CPart& part) { Put(transaction, part, false); }

    /// For bars whose notes were spaced anew: signs that stayed where they were follow their notes.
    void FollowNotes(CEditTransaction& transaction, const CPart& part) { Put(transaction, part, true); }

private:
    void Put(CEditTransaction& transaction, const CPart& part, bool notesHaveMoved);

    static constexpr int32_t NoEvent = 0;      ///< The sign stands before all notes.
    static constexpr int32_t StartOfLine = -1; ///< It is a heading over the clef, whatever key comes behind that.
    struct Place
    {
        int32_t position;
        int32_t event; ///< the id of the note, or one of the two
        int32_t positionOfEvent;
        double heads; ///< from the note to the right; in layout units from the start of a line
    };
    std::map<int32_t, Place> places; ///< by the ids of the signs
};

/// What stood over the clef of a line would lie over the bar before when other bars come before its own. It goes to the
/// barline between them. The part must be paginated.
void KeepOffBarBefore(CEditTransaction& transaction, const CMeasure& measure);

/// Returns the position nearest to the wanted one at which a sign still counts from its note, and not from the notes
/// before and behind that; see CMeasure::FindEventOfSign.
int32_t KeepBesideNote(int64_t wanted, int64_t before, int64_t note, int64_t next);

} // namespace vx
