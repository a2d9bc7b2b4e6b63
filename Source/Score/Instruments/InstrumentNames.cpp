/*
 * Gives program and drum numbers their names. GetInstrumentName chooses between ranges of the
 * string table, the list of MelodicProgramNames and the user's own names. The own names lie in one
 * static pair of arrays, which stays empty until LoadInstrumentNames or LoadInstrumentNamesFile
 * has filled it. FillInstrumentNameCombo asks GetInstrumentName for each of its lines.
 */
#include "Score/Instruments/InstrumentNames.h"

#include "Framework/Controls/ComboBox.h"
#include "Framework/Core/Exception.h"
#include "Framework/Core/FrameworkState.h"
#include "Framework/Core/StringTable.h"
#include "Framework/IO/File.h"
#include "Framework/IO/PropertiesOwner.h"
#include "MIDI/NoteNames.h"
#include "Resources/ResourceTables.h"
#include "Score/Instruments/MelodicProgramNames.h"

#include <array>

namespace vx {

namespace {

constexpr int NumberCount = 128;
constexpr uint32_t NamesFileSetting = 147;

/// Texts of the string table, for so many numbers from the first one on
struct NameRange
{
    TextId firstText;
    int first;
    int count;
};
// With a count of 0 no number is inside, so GetListedName gives every number its " - n - " text.
constexpr NameRange None = {0, 0, 0};
constexpr NameRange GeneralMidi = {22001, 0, NumberCount};
constexpr NameRange OldSynthesiser = {22129, 0, NumberCount};
// Covers 35 to 81, as 35 + 47 - 1 = 81. Number 36 has text 22302.
constexpr NameRange Drums = {22301, 35, 47};

struct NameSet
{
    TextId title;
    NameRange names;
};
// The index is the value of InstrumentNameSet, so the order must stay: 5 is SoundfontNames, 8 the
// first set with drums, 12 OwnDrumNames.
constexpr NameSet NameSets[] = {
    {20756, GeneralMidi}, {20757, OldSynthesiser}, {20758, GeneralMidi}, {20759, GeneralMidi},
    {20760, None},        {64752, None}, // SoundfontNames has a list of its own
    {20761, None},        {20762, None},           {20763, Drums},       {20764, Drums},
    {20765, Drums},       {20766, None},           {20767, None},
};

using Names = std::array<CString, NumberCount>;

struct OwnNames
{
    Names instruments;
    Names drums;
};

OwnNames& GetOwnNames()
{
    static OwnNames names;
    return names;
}

bool IsNumber(int number) { return number >= 0 && number < NumberCount; }

// For drum 40 the text is 22301 + 40 - 35 = 22306. Drum 34 is outside the range and becomes " - 35
// - ", as does a number whose text in the table is empty.
CString GetListedName(int number, const NameRange& range)
{
    CString name;
    if (number >= range.first && number < range.first + range.count)
        name = StringTableText(range.firstText + number - range.first);
    if (name.IsEmpty())
        name.Format(" - %d - ", number + 1);
    return name;
}

/// The number that a line of the user's file gives a name to; -1 for none.
int ParseNumber(const CString& key)
{
    // atoi also returns 0 for a key without digits, so 0 counts only when the key is exactly "0".
    const int number = std::atoi(key);
    return (number > 0 && number < NumberCount) || key == "0" ? number : -1;
}

} // namespace

CString GetInstrumentName(int number, int nameSet)
{
    if (nameSet == OwnInstrumentNames || nameSet == OwnDrumNames) {
        const OwnNames& own = GetOwnNames();
        return IsNumber(number) ? (nameSet == OwnDrumNames ? own.drums : own.instruments)[number] : CString();
    }
    // A number outside 0 to 127 must not index the list. It goes on to the range None instead and
    // gets its " - n - " text.
    if (nameSet == SoundfontNames && IsNumber(number))
        return MelodicProgramNames()[number];
    const bool isKnown = nameSet >= 0 && nameSet < static_cast<int>(std::size(NameSets));
    return GetListedName(number, isKnown ? NameSets[nameSet].names : None);
}

CString GetInstrumentNameSetTitle(int nameSet)
{
    const bool isKnown = nameSet >= 0 && nameSet < static_cast<int>(std::size(NameSets));
    return isKnown ? StringTableText(NameSets[nameSet].title) : CString();
}

// The user's own names

void LoadInstrumentNames()
{
    const IPropertiesOwner* settings = GetModuleState().settings;
    if (settings != nullptr && LoadInstrumentNamesFile(settings->GetString(NamesFileSetting)))
        return;
    for (int number = 0; number < NumberCount; ++number) {
        GetOwnNames().instruments[number] = GetListedName(number, GeneralMidi);
        GetOwnNames().drums[number] = GetListedName(number, Drums);
    }
}

bool LoadInstrumentNamesFile(const CString& path)
{
    std::string text;
    try {
        CFile file;
        if (path.IsEmpty() || !file.Open(path, CFile::ForReading))
            return false;
        text.resize(static_cast<size_t>(file.Length()));
        text.resize(file.Read(text.data(), text.size()));
    }
    catch (CException* exception) {
        exception->Discard();
        return false;
    }

    // Names in front of the first section heading count as instruments. Numbers that the file
    // leaves out keep the names they had.
    Names* names = &GetOwnNames().instruments;
    const CString lines = text;
    for (int place = 0; place >= 0;) {
        CString line = lines.NextToken("\n", place);
        line.TrimStart();
        line.TrimEnd();
        const int equals = line.FindChar('=');
        if (line == "[InstrumentNames]") {
            names = &GetOwnNames().instruments;
        }
        else if (line == "[DrumNames]") {
            names = &GetOwnNames().drums;
        }
        else if (equals >= 0) {
            CString key = line.Left(equals);
            key.TrimEnd();
            CString name = line.MidFrom(equals + 1);
            name.TrimStart();
            // Below "[DrumNames]", the line "36 = Kick" has its equals sign at 3, which gives the
            // key "36" and sets drums[36] to "Kick".
            if (const int number = ParseNumber(key); number >= 0)
                (*names)[number] = name;
        }
    }
    // Stored only after a successful read, so a bad path never replaces the one that
    // LoadInstrumentNames uses at the next start.
    if (IPropertiesOwner* settings = GetModuleState().settings)
        settings->SetString(NamesFileSetting, path);
    return true;
}

void FillInstrumentNameCombo(CComboBox& box, bool useNames, int nameSet)
{
    for (int number = NumberCount - 1; number >= 0; --number) {
        const int item = box.AppendItem(useNames ? GetInstrumentName(number, nameSet) : MidiNoteName(number));
        // The list runs backwards, so a position is not a number: in a box that was empty, item 0
        // is 127.
        box.SetItemNumber(item, number);
    }
    box.SetCurrentIndex(0);
}

} // namespace vx
