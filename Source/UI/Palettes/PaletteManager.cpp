/*
 * Holds what the user has picked on the palettes, and derives the mouse cursor from it. The picked
 * symbols are bits in one set and the tools are bits in a mode word; most questions are answered
 * by scanning a range of commands in that set. A click goes through SelectCommand, which puts away
 * what cannot stay beside the new symbol and then flips its bit. Toggled tools, the temporary
 * nudge and snapshots each remember an earlier state, which has to be taken before the current one
 * is cleared.
 */
#include "UI/Palettes/PaletteManager.h"

#include "Framework/Commands/VXQtActionManager.h"
#include "Framework/Core/FrameworkState.h"
#include "Framework/Platform/CapsLock.h"
#include "Framework/Windows/Cursor.h"
#include "Framework/Windows/SystemCursors.h"
#include "Score/ProgramSettings.h"

#include <QGuiApplication>
#include <QPointer>

#include <algorithm>
#include <iterator>

namespace vx {

namespace {

// Starts at the whole note where symbols::Notes starts at the breve, so a breve takes no dots.
constexpr CommandRange DottedNotes = {commands::PaletteNoteWhole, commands::PaletteNote128th};
constexpr CommandRange DottedRests = {commands::PaletteRestWhole, commands::PaletteRest128th};
constexpr CommandRange NotesWithStem = {commands::PaletteNoteHalf, commands::PaletteNote128th};
constexpr CommandRange SingleGraceNotes = {commands::PaletteNote8th, commands::PaletteNote32nd};

enum ToolCursor : CursorId
{
    PasteCursor = 165,
    NudgeCursor = 212,
    PencilCursor = 221,
    OpenHandCursor = 342,
    ClosedHandCursor = 343,
    NoSymbolCursor = 344,
    SelectCursor = 19353,
    DeleteCursor = 20602,
    ZoomCursor = 20603,
    HiddenCursor = 20607
};

// The cursor of a symbol has the number of its command, plus these.
constexpr uint32_t ForDeleting = 512;
constexpr uint32_t WithStemDown = 2048;
constexpr std::pair<CommandId, uint32_t> WithBeam[] = {
    {commands::PaletteBeamRight, 768}, {commands::PaletteBeamMiddle, 832}, {commands::PaletteBeamLeft, 896}};

/// Whether a click can insert it by itself.
bool IsTool(CommandId command)
{
    // What is excluded here only modifies another symbol. Dots do count as tools, which is why
    // DeselectToolsFor has to spare them.
    return !symbols::Beams.Contains(command) && !symbols::Graces.Contains(command) &&
           !symbols::Heads.Contains(command) && command != commands::PaletteGraceNote &&
           command != commands::PaletteParenthesis;
}

bool TakesDots(CommandId command) { return DottedNotes.Contains(command) || DottedRests.Contains(command); }

/// Whoever chooses the tool for texts again wants to write the next one. Without it, its letters would be commands.
bool StaysWhenClickedAgain(CommandId command)
{
    static constexpr CommandId Staying[] = {commands::PaletteSharp,   commands::PaletteFlat,
                                            commands::PaletteNatural, commands::PaletteText,
                                            commands::PaletteLyric,   commands::PaletteRehearsalMark};
    return std::find(std::begin(Staying), std::end(Staying), command) != std::end(Staying);
}

} // namespace

PaletteManager& PaletteManager::Instance()
{
    // The application owns the object. When the application goes, the QPointer turns null, and a
    // later call makes a new object instead of using a dead one.
    static QPointer<PaletteManager> instance;
    if (!instance)
        instance = new PaletteManager(QCoreApplication::instance());
    return *instance;
}

void DeclareRecentSymbolsSetting(IPropertiesOwner& program)
{
    program.DeclareBinary(app_setting::PaletteLayout, true, RecentSymbolList().Encode());
}

// The tool

void PaletteManager::ToggleTool(uint32_t toolBit)
{
    // Switching off returns to the remembered tool, unless that contains the same bit; then Insert
    // takes over.
    if (HasMode(toolBit))
        return SetTool((toolBeforeToggle & toolBit) == 0 ? toolBeforeToggle : editmode::Insert);
    // Going from Select to pasting and then to Zoom still remembers Select, so switching Zoom off
    // leads there and not back to pasting.
    if (!HasMode(editmode::PasteInsert | editmode::PasteReplace)) // whoever leaves these is done with pasting
        toolBeforeToggle = modeWord & editmode::Tools;
    SetTool(toolBit);
}

void PaletteManager::BeginTemporaryNudge()
{
    RecordRecent();
    // Saved before the two calls below overwrite both the tool and the symbols.
    beforeNudge = {modeWord & editmode::Tools, selected};
    ClearSelection(true);
    SetTool(editmode::Shapes | editmode::Temporary);
}

void PaletteManager::EndTemporaryNudge()
{
    // If another tool has been set in the meantime, the Temporary bit is gone: that tool stays,
    // and the saved state is merely dropped.
    if (HasMode(editmode::Temporary) && beforeNudge) {
        SetTool(beforeNudge->first);
        selected = beforeNudge->second;
    }
    beforeNudge.reset();
}

bool PaletteManager::CheckNudgeKey()
{
    // Asks for the real state of Shift, so the nudge ends here even if no release of the key was
    // reported. Caps Lock also counts as the nudge key, without the temporary mode.
    if (HasMode(editmode::Temporary) && !QGuiApplication::queryKeyboardModifiers().testFlag(Qt::ShiftModifier))
        EndTemporaryNudge();
    return HasMode(editmode::Temporary) || IsCapsLockOn();
}

// The symbols

bool PaletteManager::IsSelected(CommandId command) const
{
    // The range is tested first, so a foreign command such as 0 never becomes an index into the
    // set.
    return symbols::All.Contains(command) && selected[IndexOf(command)];
}

bool PaletteManager::IsEnabled(CommandId command) const
{
    if (symbols::Beams.Contains(command))
        return FindSelectedInRange(symbols::FlaggedNotes) != 0;
    // Under a beam any flagged note can be a grace note; alone, only the 8th to the 32nd. A 128th
    // without a beam therefore leaves the graces disabled.
    if (symbols::Graces.Contains(command))
        return FindSelectedInRange(FindSelectedInRange(symbols::Beams) ? symbols::FlaggedNotes : SingleGraceNotes) != 0;
    return symbols::All.Contains(command) && command != commands::PaletteGraceNote;
}

CommandId PaletteManager::GetCurrentTool() const
{
    // If a note and a dot are held together, the lower command number wins.
    for (CommandId command = symbols::All.first; command <= symbols::All.last; ++command)
        if (IsSelected(command) && IsTool(command))
            return command;
    return 0;
}

int32_t PaletteManager::GetActiveDots() const
{
    return IsActive(commands::PaletteDoubleDot) ? 2 : IsActive(commands::PaletteDot) ? 1 : 0;
}

CommandId PaletteManager::FindSelectedInRange(CommandRange range) const
{
    for (CommandId command = range.first; command <= range.last; ++command)
        if (IsSelected(command))
            return command;
    return 0;
}

bool PaletteManager::SelectCommand(CommandId command)
{
    if (!symbols::All.Contains(command) || (command == GetCurrentTool() && StaysWhenClickedAgain(command)))
        return false;
    // Read before anything is put away. After that the bit would be clear, and a second click
    // could not switch the symbol off.
    const bool becomesSelected = !IsSelected(command);
    // The dots of a note or rest are noted before DeselectToolsFor can remove them;
    // SelectLastValueTool brings them back.
    if (TakesDots(GetCurrentTool()))
        lastValueDots = FindSelectedInRange(symbols::Dots);
    if (IsTool(command))
        DeselectToolsFor(command, becomesSelected);
    // A beam or grace replaces the others of its own group and leaves the current note alone.
    for (const CommandRange& group : {symbols::Beams, symbols::Graces})
        for (CommandId member = group.first; member <= group.last && group.Contains(command); ++member)
            selected.reset(IndexOf(member));
    selected.set(IndexOf(command), becomesSelected);

    if (symbols::Notes.Contains(command) || symbols::Rests.Contains(command))
        lastValueCommand = command;
    if (GetMainWindow() != nullptr)
        GetAcceleratorManager().ScheduleUpdate();
    return true;
}

bool PaletteManager::SelectLastValueTool()
{
    // Copied first, because SelectCommand may overwrite lastValueDots.
    const CommandId dots = lastValueDots;
    const bool isChanged = SelectCommand(lastValueCommand);
    // Selecting a dot that is already held would switch it off, hence the test.
    if (dots != 0 && !IsSelected(dots))
        SelectCommand(dots);
    return isChanged;
}

/// There is one symbol at a time, but a dot joins a note or a rest, and stays when that is put away.
void PaletteManager::DeselectToolsFor(CommandId command, bool becomesSelected)
{
    for (CommandId other = symbols::All.first; other <= symbols::All.last; ++other) {
        // With a dotted note held, a click on another note removes both the old note and the dot.
        // A click on the same note removes only the note. A click on the double dot keeps the note
        // and replaces the single dot.
        const bool stays = (symbols::Dots.Contains(command) && TakesDots(other)) ||
                           (symbols::Dots.Contains(other) && TakesDots(command) && !becomesSelected);
        if (IsTool(other) && !stays)
            selected.reset(IndexOf(other));
    }
}

void PaletteManager::ClearSelection(bool all)
{
    // Without all, the beams, graces, heads and other modifiers stay selected.
    for (CommandId command = symbols::All.first; command <= symbols::All.last; ++command)
        if (all || IsTool(command))
            selected.reset(IndexOf(command));
}

// What was held before

PaletteSnapshot PaletteManager::TakeSnapshot() const
{
    return {modeWord & editmode::Tools, GetCurrentTool(), FindSelectedInRange(symbols::Beams),
            FindSelectedInRange(symbols::Dots), FindSelectedInRange(symbols::Graces)};
}

void PaletteManager::RestoreSnapshot(const PaletteSnapshot& snapshot)
{
    ClearSelection(true);
    // Sets the bits directly, since SelectCommand would toggle them and put other symbols away. A
    // 0 stands for nothing held.
    for (const CommandId command : {snapshot.command, snapshot.beamCommand, snapshot.dotCommand})
        if (command != 0)
            selected.set(IndexOf(command));
    SetTool(snapshot.toolBits != 0 ? snapshot.toolBits : editmode::Insert); // the profile keeps no tool
}

void PaletteManager::PersistRecent(bool save)
{
    if (save)
        ProgramSettings().SetBinary(app_setting::PaletteLayout, recentSymbols.Encode());
    else
        recentSymbols = RecentSymbolList::Decode(ProgramSettings().GetBinary(app_setting::PaletteLayout));
}

void PaletteManager::RestoreAutoBeaming()
{
    // The first argument names the bit and the second its new value, so the rest of the mode word
    // is left alone.
    SetModeBits(editmode::AutoBeaming,
                ProgramSettings().GetBool(app_setting::BeamsAutomatically) ? editmode::AutoBeaming : 0);
}

// The mouse cursor

CursorId PaletteManager::GetCursorId(bool controllers, bool grabbing) const
{
    // The order of the tests below is the precedence: Zoom and Hand hide a held symbol, and the
    // first match wins.
    const CommandId tool = GetCurrentTool();
    if (HasMode(editmode::Zoom))
        return ZoomCursor;
    if (HasMode(editmode::Hand))
        return grabbing ? ClosedHandCursor : OpenHandCursor;
    if (controllers)
        return PencilCursor;
    // Delete with a symbol in hand goes on to the tests below, where the cursor of that symbol
    // gets its offset for deleting.
    if (HasMode(editmode::Delete) && tool == 0)
        return DeleteCursor;
    if (HasMode(editmode::PasteInsert | editmode::PasteReplace))
        return PasteCursor;
    if (HasMode(editmode::Select))
        return SelectCursor;
    if (HasMode(editmode::Properties | editmode::ChangeVoice))
        return system_cursor::Arrow;
    if (HasMode(editmode::Shapes))
        return NudgeCursor;
    if (tool != 0)
        return GetSymbolCursorId(tool);
    if (HasMode(editmode::Hidden))
        return HiddenCursor;
    return HasMode(editmode::Insert) ? CursorId(NoSymbolCursor) : CursorId(system_cursor::Arrow);
}

CursorId PaletteManager::GetSymbolCursorId(CommandId tool) const
{
    // The offsets add up. In Insert mode, a flagged note with its stem down and the right beam
    // gets its command number + 2048 + 768, so 2816 more.
    CursorId id = tool + (HasMode(editmode::Delete) ? ForDeleting : 0);
    if (NotesWithStem.Contains(tool) && HasMode(editmode::Insert) && HasMode(editmode::StemDown))
        id += WithStemDown;
    for (const auto& [beam, offset] : WithBeam)
        if (symbols::FlaggedNotes.Contains(tool) && IsActive(beam))
            id += offset;
    return id;
}

CCursor* PaletteManager::GetCursor(bool controllers, bool grabbing) const
{
    const auto id = int32_t(GetCursorId(controllers, grabbing));
    CCursor* cursor = FindCachedCursor(id);
    // Loaded only if the cache has none. If there is no cursor for the number either, the arrow of
    // the system stands in.
    if (cursor == nullptr)
        cursor = LoadNamedCursor(id);
    return cursor != nullptr ? cursor : LoadThemeCursor(system_cursor::Arrow);
}

} // namespace vx
