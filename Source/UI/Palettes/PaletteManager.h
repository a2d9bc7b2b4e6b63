#pragma once

#include "Score/Chunks/EditMode.h"
#include "UI/Palettes/PaletteCommands.h"
#include "UI/Palettes/RecentSymbolList.h"

#include <QObject>

#include <bitset>
#include <optional>

namespace vx {

class CCursor;
class IPropertiesOwner;

/// The bits of the edit-mode word that only the views look at. Score/Chunks/EditMode.h has the others.
namespace editmode {

constexpr uint32_t StemsReversed = 0x1; ///< New stems point the other way than their notes ask for.
constexpr uint32_t StemDown = 0x2;      ///< The stem of a note that is put in where the mouse is.
constexpr uint32_t Temporary = 0x8;     ///< Shapes are edited only as long as Shift is held.
constexpr uint32_t Zoom = 0x800;
constexpr uint32_t UpdatingPalette = 0x4000; ///< Meanwhile the custom values and their windows leave each other alone.
constexpr uint32_t Hand = 0x200000;
constexpr uint32_t AutoSpacing = 0x400000;
constexpr uint32_t AutoBeaming = 0x800000;

constexpr uint32_t ViewingTools = Zoom | Hand; ///< They change nothing in the score.
/// Choosing a tool replaces all of these bits; the others are options, and stay.
constexpr uint32_t Tools = Temporary | Insert | Delete | Select | ChangeVoice | PasteInsert | PasteReplace | Shapes |
                           Properties | ViewingTools;

} // namespace editmode

/// The numbers of the three symbols for which the user chooses them.
struct CustomValues
{
    uint16_t measureCount = 2; ///< Of a rest over several measures.
    uint16_t numerator = 4;    ///< Of a time signature.
    uint16_t denominator = 4;
    uint16_t divisions = 3; ///< So many notes of a tuplet take the time of `value`.
    uint16_t value = 1;
};

/// What the mouse does in all windows: the tool and its options (the edit-mode word), and the symbols that are chosen
/// on the palettes. The program has one, which goes with the application object. Only for the GUI thread.
///
/// A symbol is *selected* when the user has pressed its button, and *active* when it can also be used with the others:
/// a beam stays selected with a quarter note, but is not active.
class PaletteManager : public QObject
{
public:
    static PaletteManager& Instance();
    using QObject::QObject;

    // The tool and its options: bits of editmode

    uint32_t GetModeWord() const { return modeWord; }
    bool HasMode(uint32_t anyOfBits) const { return (modeWord & anyOfBits) != 0; }
    void SetModeBits(uint32_t mask, uint32_t value) { modeWord = (modeWord & ~mask) | value; }
    void FlipModeBits(uint32_t bits) { modeWord ^= bits; }
    void SetTool(uint32_t toolBits) { SetModeBits(editmode::Tools, toolBits); }
    void ToggleTool(uint32_t toolBit); ///< The second call brings back the tool that was there before.

    /// What an element is asked before the tool works on it.
    ToolQuery GetToolQuery() const { return {modeWord & editmode::Tools, GetCurrentTool(), false, GetActiveDots()}; }
    /// The same with the mode for hidden symbols, in which a click hides or shows them.
    ToolQuery GetHidingToolQuery() const
    {
        return {modeWord & (editmode::Tools | editmode::Hidden), GetCurrentTool(), false, GetActiveDots()};
    }

    // Shift makes the tool one that edits shapes, until it is let go
    void BeginTemporaryNudge();
    void EndTemporaryNudge(); ///< Does nothing when the user has chosen another tool meanwhile.
    /// Returns whether the current staff is to stay where it is: while Shift is held or Caps Lock is on. Also ends a
    /// temporary nudge whose key was let go in another window.
    bool CheckNudgeKey();

    // The symbols

    bool IsSelected(CommandId command) const;
    bool IsEnabled(CommandId command) const;
    bool IsActive(CommandId command) const { return IsSelected(command) && IsEnabled(command); }
    /// Returns the symbol that a click inserts, or 0. Beams, grace notes, heads and parentheses only go with one.
    CommandId GetCurrentTool() const;
    int32_t GetActiveDots() const;                           ///< They go with a note or a rest.
    CommandId FindSelectedInRange(CommandRange range) const; ///< Returns the lowest, or 0.

    bool SelectCommand(CommandId command); ///< As a click on its button does. Returns whether anything has changed.
    bool SelectLastValueTool();            ///< The note or rest that was chosen last, with its dots.
    void ClearSelection(bool all);         ///< Without `all`, what only goes with a symbol stays selected.

    CustomValues customValues;

    // What was held before

    PaletteSnapshot TakeSnapshot() const;
    void RestoreSnapshot(const PaletteSnapshot& snapshot);
    const RecentSymbolList& GetRecentSymbols() const { return recentSymbols; }
    void RecordRecent() { recentSymbols.Add(TakeSnapshot()); }
    void RestoreLastTool() { RestoreSnapshot(recentSymbols.GetNewest()); }
    void PersistRecent(bool save); ///< Writes the list to the program's settings, or reads it from there.
    void RestoreAutoBeaming();     ///< As the user last chose it.

    // The mouse cursor that goes with all this. Over the curves of velocity and tempo it is a pencil.

    CursorId GetCursorId(bool controllers, bool grabbing) const;
    CCursor* GetCursor(bool controllers, bool grabbing) const;

private:
    static size_t IndexOf(CommandId command) { return command - symbols::All.first; }
    void DeselectToolsFor(CommandId command, bool becomesSelected);
    CursorId GetSymbolCursorId(CommandId tool) const;

    uint32_t modeWord = editmode::Insert;
    std::bitset<symbols::All.last - symbols::All.first + 1> selected;
    CommandId lastValueCommand = commands::PaletteNoteQuarter;
    CommandId lastValueDots = 0; ///< that it had when another symbol took its place, or 0
    RecentSymbolList recentSymbols;
    uint32_t toolBeforeToggle = editmode::Insert;
    std::optional<std::pair<uint32_t, decltype(selected)>> beforeNudge; ///< The tool and the symbols.
};

inline PaletteManager& Palette() { return PaletteManager::Instance(); }

void DeclareRecentSymbolsSetting(IPropertiesOwner& program);

} // namespace vx
