#include "Score/StaffNames.h"

#include "MIDI/MidiInstrument.h"
#include "Score/Instruments/InstrumentNames.h"
#include "Score/Instruments/InstrumentTable.h"
#include "Score/Staff.h"

#include <QRegularExpression>

namespace vx {

namespace {

CString ShortenName(const CString& name)
{
    const QString whole = name.ToQString();
    constexpr int Longest = ChosenStaffName::LongestAbbreviation;
    return whole.size() > Longest ? whole.left(Longest - 1) + QLatin1Char('.') : whole;
}

/// The table has the first of several players, such as "Violin 1", and stands for the others, too.
CString NumberLike(const CString& abbreviation, const CString& name)
{
    static const QRegularExpression numberAtEnd(QStringLiteral("\\s*\\d+$"));
    const QString number = numberAtEnd.match(name.ToQString()).captured().trimmed();
    const QString own = numberAtEnd.match(abbreviation.ToQString()).captured().trimmed();
    if (number.isEmpty() || number == own)
        return abbreviation;
    return CString(abbreviation.ToQString().remove(numberAtEnd) + number);
}

/// "Vla" does not stand for "Bratsche", though both are the same instrument, nor "Bass" for "Baritone", nor "Vio1" for
/// the only "Violin".
bool IsAbbreviationOf(const CString& abbreviation, const CString& name)
{
    const QString shortName = abbreviation.ToQString(), whole = name.ToQString();
    const bool countsPlayers = !shortName.isEmpty() && shortName.back().isDigit();
    int found = -1; // where in the name its last letter is
    for (const QChar character : shortName) {
        if (character.isLetter() && (found = whole.indexOf(character, found + 1, Qt::CaseInsensitive)) < 0)
            return false;
    }
    return whole.startsWith(shortName.left(1), Qt::CaseInsensitive) && (!countsPlayers || whole.contains(u' '));
}

/// "TrpB" would tell the player of a "Trumpet 2" to take one in B flat.
CString WithoutPitch(const CString& abbreviation)
{
    static const QRegularExpression pitchAtEnd(QStringLiteral("(?<=[a-z])[A-H](fl|e?s)?$"));
    return CString(abbreviation.ToQString().remove(pitchAtEnd));
}

/// The table has the two hands of a pianist or an organist, and stands for the whole player, too.
CString WithoutHand(const InstrumentEntry& instrument, const CString& name)
{
    static const QRegularExpression handAtEnd(QStringLiteral("(?<=[a-z])[RL]$|\\s*[rl]\\. ?H\\.$"));
    if (name.ToQString().contains(handAtEnd))
        return instrument.abbreviation;
    if (const PlayerName* pianist = FindPianistOfHand(instrument.name))
        return pianist->abbreviation;
    return CString(instrument.abbreviation.ToQString().remove(handAtEnd));
}

} // namespace

CString GetNameForLists(CStaff& staff)
{
    const CString shown = staff.GetName();
    if (!shown.ToQString().trimmed().isEmpty())
        return shown;
    return staff.IsPercussion() ? staff.GetVoiceInstrument(0).GetName()
                                : GetInstrumentName(staff.GetVoiceProgram(0), GeneralMidiNames);
}

ChosenStaffName ChooseStaffName(const CString& typed, const InstrumentTable& instruments)
{
    const int index = instruments.FindByPrintedName(typed);
    const InstrumentEntry& entry = instruments.GetEntry(index);
    if (index < 0)
        return {typed, ShortenName(typed), index};
    const bool isItsName = entry.name.ToQString().compare(typed.ToQString(), Qt::CaseInsensitive) == 0;
    const CString ofPlayer = WithoutHand(entry, typed);
    const CString abbreviation = instruments.FindPlayer(typed).NamesPitch() ? ofPlayer : WithoutPitch(ofPlayer);
    return {isItsName ? entry.name : typed,
            isItsName || IsAbbreviationOf(abbreviation, typed) ? NumberLike(abbreviation, typed) : ShortenName(typed),
            index};
}

void LearnPrintedName(CStaff& staff, const CString& printed)
{
    const CString& known = staff.GetOwnName();
    const auto isSamePlayer = [&] { // "Vc." stands for "Cello", too
        const InstrumentTable& instruments = staff.GetInstrumentTable();
        const int player = instruments.FindByPrintedName(printed);
        return known.ToQString().startsWith(printed.ToQString().left(1)) ||
               (player >= 0 && player == instruments.FindByPrintedName(known));
    };
    const auto lengthOf = [](const CString& name) { return name.ToQString().remove(u'.').size(); };
    const bool isShorter = lengthOf(printed) < lengthOf(known); // "Tba." than "Tuba"
    const bool hasAbbreviation = !staff.GetOwnShortName().IsEmpty() && staff.GetOwnShortName() != known;
    if (known.IsEmpty())
        staff.SetName(printed);
    else if (!hasAbbreviation && !printed.IsEmpty() && (printed == known || (isShorter && isSamePlayer())))
        staff.SetShortName(printed);
}

} // namespace vx
