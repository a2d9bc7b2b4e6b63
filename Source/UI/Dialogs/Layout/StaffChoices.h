#pragma once

#include "Framework/Core/String.h"
#include "Score/Staff.h"

#include <array>
#include <vector>

namespace vx {

class SystemLine;

/// What the System Manager says about a staff that is no ossia.
struct SystemManagerRow
{
    explicit SystemManagerRow(CStaff& staff);

    /// The staff has changed meanwhile. Takes over the new values where the user has left the old ones alone.
    void Follow(const SystemManagerRow& before, const SystemManagerRow& now);

    CString name;
    CString abbreviation;
    int templateIndex; ///< In the score's table of instruments.
    /// Under which name the user has chosen the instrument. It tells the transposition, whatever he calls the staff
    /// then.
    CString chosenInstrument;
    std::array<int, CStaff::VoiceCount> programs;
    bool shown = true;
    /// Only other lines have the staff, and the user has said nothing of it: there it stays.
    bool isOnlyElsewhere = false;
    std::array<bool, CStaff::VoiceCount> voiceShown = {true, true, true, true};
};

/// The rows of a part, and which of their columns are to be applied where. What is not shown loses its music.
struct StaffChoices
{
    enum Scope
    {
        ThisLine,
        FromThisLine,
        WholePart,
        SuperSystem, ///< Names and voices, but nothing is shown or hidden.
        All          ///< Staves that are not shown are deleted.
    };

    std::vector<SystemManagerRow> rows;
    Scope scope = All;
    bool m_bApplyVisibility = false;
    bool m_bApplyNames = false;
    bool m_bApplyVoices = false;

    bool LosesMusic(const SystemLine& line) const;
    /// To the part of the line. Lay it out afterwards.
    void Apply(CEditTransaction& transaction, SystemLine& line) const;
    /// A copy has only what is shown. It also gets sizes that suit a single part.
    void ApplyToCopy(CEditTransaction& transaction, CPart& copy) const;

private:
    bool Stays(size_t row, Scope reach) const;
    bool GivesNames(const CPart& part) const; ///< Whether a staff gets another one.
    void ApplyNames(CEditTransaction& transaction, CPart& part) const;
    void ApplyVisibility(CEditTransaction& transaction, SystemLine& line, Scope reach) const;
};

} // namespace vx
