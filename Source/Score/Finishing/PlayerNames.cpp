// Recognised staves are played by whom their printed names say.

#include "MIDI/MidiInstrument.h"
#include "Score/Chunks/Notes/VerticalEventChunk.h"
#include "Score/Chunks/Signs/ClefKinds.h"
#include "Score/Chunks/Signs/KeySignatureChunk.h"
#include "Score/Chunks/Signs/TextChunk.h"
#include "Score/Finishing/FinishingSteps.h"
#include "Score/Instruments/InstrumentTable.h"
#include "Score/Measure.h"
#include "Score/Operations/EditTransaction.h"
#include "Score/Operations/StaffOperations.h"
#include "Score/ScoreUnits.h"
#include "Score/Staff.h"
#include "Score/StaffNames.h"
#include "Score/System.h"
#include "Score/SystemManager.h"

#include <QRegularExpression>

#include <algorithm>
#include <string>
#include <vector>

namespace vx {

namespace {

struct NamedStaff
{
    CStaff& staff;
    PrintedPlayer player;
};

bool IsString(const InstrumentEntry& instrument)
{
    constexpr int First = 40, Last = 43; // programs
    return instrument.program >= First && instrument.program <= Last;
}

bool IsSung(const CStaff& staff)
{
    return std::any_of(staff.GetMeasures().begin(), staff.GetMeasures().end(), [](const CMeasure* measure) {
        const std::vector<CVerticalEventChunk*> events = measure->CollectVerticalEvents();
        return std::any_of(events.begin(), events.end(), [](auto* event) { return event->CountLyricLines() > 0; });
    });
}

/// "Vl. I" or "Pno", where the page that has the whole name is missing. Old print also ends whole names with a point.
bool IsAbbreviation(const CString& name)
{
    constexpr int ShortestWhole = 4, LongestPart = 5;
    const QStringList words = name.ToQString().split(QLatin1Char(' '));
    const bool hasLongWord =
        std::any_of(words.begin(), words.end(), [](const QString& word) { return word.size() > LongestPart + 1; });
    return !hasLongWord && (name.FindAnyOf(".") >= 0 || (name.ToQString().size() < ShortestWhole && name != "Alt"));
}

/// The instrument of an abbreviation, with the number that is printed: "Vl." alone is no first violin.
CString WholeName(const CString& instrument, const CString& abbreviation)
{
    static const QRegularExpression number(QStringLiteral("\\s+([1-4]|I{1,3}|IV)\\b.*$"));
    return CString(instrument.ToQString().remove(number) + number.match(abbreviation.ToQString()).captured());
}

int KeyOf(const CMeasure* measure)
{
    return measure == nullptr || measure->GetKeySignature() == nullptr ? 0 : measure->GetKeySignature()->GetKeyValue();
}

/// The key of those who sound as they are written, where this staff begins: in a book that may be a later piece. 0 when
/// nobody tells it.
int FindSoundingKey(const std::vector<NamedStaff>& named, const CStaff& staff)
{
    const CMeasure* first = staff.GetFirstVisibleMeasure();
    int key = 0;
    for (const NamedStaff& each : named) {
        if (first == nullptr || each.player.transposition % SemitonesInOctave != 0)
            continue;
        const CMeasure* beside = each.staff.GetMeasure(first->GetIndex());
        if (beside->IsVisible() && KeyOf(beside) != 0) // Timpani have none.
            key = KeyOf(beside);
    }
    return key;
}

CClefChunk::Kind ClefOf(const CStaff& staff)
{
    const CMeasure* first = staff.GetFirstVisibleMeasure();
    const CClefChunk* clef = first == nullptr ? nullptr : first->GetStartClef();
    return clef == nullptr ? CClefChunk::Treble : clef->GetKind();
}

bool HasOctaveClef(const CStaff& staff) { return GetClefKind(ClefOf(staff)).octaveChange != 0; }

bool IsBrass(const InstrumentEntry& instrument)
{
    constexpr int First = 56, Last = 60; // programs, with the horn
    return instrument.program >= First && instrument.program <= Last;
}

/// The letter of a singer, as in "S." and "A. 2"; 0 for any other name.
char LetterOf(const CStaff& staff)
{
    const std::string name = staff.GetOwnName().ToStdString();
    return name.empty() || name.find_first_not_of(". 1234IV", 1) != name.npos ? '\0' : name[0];
}

/// The letters of a choir, and what the French call a viola, only their neighbours explain.
void ReadByCompany(std::vector<NamedStaff>& named, const InstrumentTable& instruments)
{
    const auto isString = [&](const NamedStaff& each) {
        return IsString(instruments.GetEntry(each.player.instrument));
    };
    const bool hasStrings = std::any_of(named.begin(), named.end(), isString);
    const auto find = [&](const char* name) { return instruments.FindPlayer(name); };
    const int soprano = find("Soprano").instrument, alto = find("Alto").instrument, tenor = find("Tenor").instrument,
              bass = find("Bass").instrument;
    const auto isAny = [&](const auto& test) { return std::any_of(named.begin(), named.end(), test); };
    // In a chorale the words of all may stand under the soprano.
    const bool sharesWords = isAny([&](const NamedStaff& each) {
        return (each.player.instrument == soprano || each.player.instrument == tenor) && !IsSung(each.staff);
    });
    const bool hasBrass =
        isAny([&](const NamedStaff& each) { return IsBrass(instruments.GetEntry(each.player.instrument)); });
    const bool hasHigherVoices = isAny([&](const NamedStaff& each) {
        return each.player.instrument == soprano || each.player.instrument == alto || each.player.instrument == tenor;
    });
    for (NamedStaff& each : named) {
        if (const char letter = LetterOf(each.staff); letter != '\0' && !hasStrings)
            for (const char* voice : {"Soprano", "Alto", "Tenor", "Bass", "Canto", "Quinto"})
                if (letter == voice[0])
                    each.player = find(voice);
        if (hasStrings && !sharesWords && !IsSung(each.staff)) {
            if (each.player.instrument == alto)
                each.player = find("Viola");
            else if (each.player.instrument == bass)
                each.player = find("Contrabass");
        }
        if (hasBrass && !hasHigherVoices && each.player.instrument == bass && !IsSung(each.staff))
            each.player =
                find(FindKindOfPlayer(each.staff.GetOwnName(), false) == QLatin1String("baritone") ? "Euphonium"
                                                                                                   : "Bass Tuba");
    }
}

/// Under a treble clef low brass is written as for a cornet, and sounds one or two octaves lower yet.
void ReadLowBrassInTreble(std::vector<NamedStaff>& named, const InstrumentTable& instruments)
{
    constexpr int BFlat = 10, HighestOfTuba = -18;
    const int tuba = instruments.FindPlayer("Bass Tuba").instrument;
    for (NamedStaff& each : named) {
        PrintedPlayer& player = each.player;
        if (!IsBrass(instruments.GetEntry(player.instrument)) || player.transposition != 0 ||
            ClefOf(each.staff) != CClefChunk::Treble)
            continue;
        const InstrumentEntry& instrument = instruments.GetEntry(player.instrument);
        constexpr int Trumpet = 56;
        if (instrument.program == Trumpet)
            continue;
        player.transposition = (player.NamesPitch() ? player.pitch : BFlat) - 2 * SemitonesInOctave;
        if (player.instrument == tuba && player.transposition > HighestOfTuba)
            player.transposition -= SemitonesInOctave;
    }
}

bool IsLowerThanAltoClef(CClefChunk::Kind clef)
{
    return GetClefKind(clef).MiddleC() > GetClefKind(CClefChunk::Alto).MiddleC();
}

/// Who plays a staff among strings whose own name has not been read.
const char* StringsOfClef(CClefChunk::Kind clef)
{
    const int middleC = GetClefKind(clef).WrittenMiddleC(), ofViola = GetClefKind(CClefChunk::Alto).WrittenMiddleC();
    return middleC < ofViola ? "Violin" : middleC == ofViola ? "Viola" : "Cello";
}

void SetPlayer(CEditTransaction& transaction, CStaff& staff, const char* name)
{
    staff.SetTemplateWithUndo(transaction, staff.GetInstrumentTable().FindByPrintedName(name));
}

/// In an ensemble of strings, one that misses its name is no piano. Other staves without a name show none beside those
/// that have one, either.
void FinishUnnamedStaves(CEditTransaction& transaction, const std::vector<NamedStaff>& named,
                         const std::vector<CStaff*>& unnamed)
{
    constexpr size_t FewestNamed = 2;
    const bool areStrings = std::all_of(
        named.begin(), named.end(), [](const NamedStaff& each) { return IsString(each.staff.GetInstrumentEntry()); });
    if (areStrings && named.size() >= FewestNamed && unnamed.size() == 1)
        return SetPlayer(transaction, *unnamed.front(), StringsOfClef(ClefOf(*unnamed.front())));
    for (CStaff* staff : unnamed)
        staff->SetNamesWithUndo(transaction, " ", " ");
}

/// Only strings have an alto clef between higher and lower ones.
bool AreStrings(const std::vector<CStaff*>& staves)
{
    constexpr size_t Fewest = 3, Most = 5;
    const auto isSung = [](const CStaff* staff) { return IsSung(*staff); };
    const auto depthOf = [](const CStaff* staff) {
        constexpr int OfNoString = 3;
        const ClefKind& clef = GetClefKind(ClefOf(*staff));
        if (clef.octaveChange != 0)
            return OfNoString;
        return clef.HasSign("G") ? 0 : clef.kind == CClefChunk::Alto ? 1 : clef.HasSign("F") ? 2 : OfNoString;
    };
    std::vector<int> depths;
    std::transform(staves.begin(), staves.end(), std::back_inserter(depths), depthOf);
    return staves.size() >= Fewest && staves.size() <= Most && depths.front() == 0 && depths.back() == 2 &&
           std::count(depths.begin(), depths.end(), 1) > 0 && std::is_sorted(depths.begin(), depths.end()) &&
           std::none_of(staves.begin(), staves.end(), isSung);
}

/// In a score in C all instruments have one key, and a clef may have an octave of its own.
void GiveInstrument(CEditTransaction& transaction, CStaff& staff, const PrintedPlayer& player, int keyAsSounding)
{
    staff.SetTemplateWithUndo(transaction, player.instrument);
    const bool isAsSounding = player.transposition % SemitonesInOctave == 0
                                  ? HasOctaveClef(staff)
                                  : keyAsSounding != 0 && KeyOf(staff.GetFirstVisibleMeasure()) == keyAsSounding;
    const int transposition = isAsSounding ? 0 : player.transposition;
    const bool isUsual = transposition == staff.GetInstrumentEntry().transposition;
    for (int voice = 0; voice < CStaff::VoiceCount; ++voice)
        transaction.Run<COpStaffVoiceTransposition>(staff, voice,
                                                    isUsual ? CMidiInstrument::StaffTransposition : transposition);
}

/// A part for one player names him at the head of its page, over the first line of the music.
PrintedPlayer FindPlayerAtHead(const CStaff& staff)
{
    for (const CMeasure* measure : staff.GetMeasures()) {
        if (measure->GetIndex() > 0 && measure->GetSystem().OpensLine())
            break;
        for (const auto& chunk : measure->GetChunks()) {
            const auto* text = chunk->tag == tags::Text ? static_cast<const CTextChunk*>(chunk.get()) : nullptr;
            if (text == nullptr || !text->StandsInHeader())
                continue;
            const PrintedPlayer player = staff.GetInstrumentTable().FindPlayer(text->GetTextData().OnOneLine());
            if (player.instrument >= 0)
                return player;
        }
    }
    return {};
}

/// Where no names are printed, the clefs and the words say more than the settings. Two staves with words may be a hymn,
/// which is played as well.
void FindNamelessPlayers(CEditTransaction& transaction, CSystemManager& manager)
{
    std::vector<CStaff*> staves;
    for (int number = 0; number < manager.GetNormalStaffCount(); ++number)
        staves.push_back(manager.GetNormalStaff(number));
    if (staves.size() == 1 && !staves.front()->IsTablature()) {
        const PrintedPlayer player = FindPlayerAtHead(*staves.front());
        if (player.instrument >= 0)
            return GiveInstrument(transaction, *staves.front(), player, 0);
    }
    const bool areStrings = AreStrings(staves);
    bool hasHighest = false; // the first violin, or the soprano
    for (CStaff* staff : staves) {
        const CClefChunk::Kind clef = ClefOf(*staff);
        if (areStrings)
            SetPlayer(transaction, *staff,
                      GetClefKind(clef).HasSign("G") && hasHighest ? "Violin II" : StringsOfClef(clef));
        else if (staves.size() != 2 && IsSung(*staff)) {
            SetPlayer(transaction, *staff,
                      IsBassClef(clef)            ? "Bass"
                      : IsLowerThanAltoClef(clef) ? "Tenor"
                      : hasHighest                ? "Alto"
                                                  : "Soprano");
        }
        hasHighest = true;
    }
}

} // namespace

/// A single letter beside the staves is no singer, but a speck at the edge of the paper or the number of a piece.
static void DropLoneLetter(CEditTransaction& transaction, CSystemManager& manager)
{
    const CStaff* named = nullptr;
    for (int number = 0; number < manager.GetNormalStaffCount(); ++number) {
        const CStaff& staff = *manager.GetNormalStaff(number);
        const bool isOther = named != nullptr && staff.GetOwnName() != named->GetOwnName();
        if (!staff.GetOwnName().IsEmpty() && (isOther || LetterOf(staff) == '\0'))
            return;
        if (!staff.GetOwnName().IsEmpty())
            named = &staff;
    }
    for (int number = 0; number < manager.GetNormalStaffCount(); ++number)
        manager.GetNormalStaff(number)->SetNamesWithUndo(transaction, "", "");
}

void NamePlayers(CEditTransaction& transaction, CSystemManager& manager)
{
    DropLoneLetter(transaction, manager);
    std::vector<NamedStaff> named;
    std::vector<CStaff*> unnamed;
    for (int number = 0; number < manager.GetNormalStaffCount(); ++number) {
        CStaff& staff = *manager.GetNormalStaff(number);
        if (staff.GetOwnName().IsEmpty())
            unnamed.push_back(&staff);
        else if (!staff.IsTablature())
            named.push_back({staff, staff.GetInstrumentTable().FindPlayer(staff.GetOwnName())});
    }
    if (named.empty())
        return FindNamelessPlayers(transaction, manager);
    const InstrumentTable& instruments = named.front().staff.GetInstrumentTable();
    ReadByCompany(named, instruments);
    ReadLowBrassInTreble(named, instruments);

    for (size_t i = 0; i < named.size(); ++i) {
        auto& [staff, player] = named[i];
        if (player.instrument < 0 && IsSung(staff)) // a role
            player = instruments.FindPlayer(IsBassClef(ClefOf(staff)) ? "Bass" : "Soprano");
        if (player.instrument < 0) { // The staff still has the abbreviation of the settings.
            if (staff.GetOwnShortName().IsEmpty())
                staff.SetNamesWithUndo(transaction, staff.GetOwnName(),
                                       ChooseStaffName(staff.GetOwnName(), instruments).abbreviation);
            continue;
        }
        const bool isLeftHand = i > 0 && player.instrument == PianoRight &&
                                named[i - 1].player.instrument == PianoRight &&
                                named[i - 1].staff.GetOwnName() == staff.GetOwnName();
        if (isLeftHand)
            player.instrument = PianoLeft;
        GiveInstrument(transaction, staff, player, FindSoundingKey(named, staff));

        const PlayerName* pianist = FindPianistOfHand(instruments.GetEntry(player.instrument).name);
        if (IsAbbreviation(staff.GetOwnName()))
            staff.SetNamesWithUndo(transaction,
                                   pianist != nullptr
                                       ? CString(pianist->name)
                                       : WholeName(instruments.GetEntry(player.instrument).name, staff.GetOwnName()),
                                   staff.GetOwnName());
        else if (pianist != nullptr && staff.GetOwnShortName().IsEmpty())
            staff.SetNamesWithUndo(transaction, staff.GetOwnName(), pianist->abbreviation);
    }
    FinishUnnamedStaves(transaction, named, unnamed);
}

} // namespace vx
