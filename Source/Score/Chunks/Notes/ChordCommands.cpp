// Events, chords, notes and rests towards the palettes: which buttons stand for them, and which tools work on them.

#include "Resources/Commands.h"
#include "Resources/SymbolCommands.h"
#include "Score/Chunks/EditMode.h"
#include "Score/Chunks/Notes/MarkCommands.h"
#include "Score/Chunks/Notes/NoteChunk.h"
#include "Score/Chunks/Notes/RestChunk.h"
#include "Score/Chunks/Notes/StemArticulations.h"
#include "Score/Chunks/Notes/StemChunk.h"
#include "Score/Chunks/Notes/TabulatureNoteChunk.h"
#include "Score/Chunks/Notes/TabulatureStemChunk.h"
#include "Score/Chunks/Notes/VerticalEventChunk.h"
#include "Score/Chunks/Spanners/BeamChunkData.h"
#include "Score/Layout/HitItem.h"
#include "Score/Staff.h"

#include <algorithm>

namespace vx {

using namespace commands;

namespace {

// Both ends belong to the range. The tests built on it need the command numbers of a group to be
// consecutive, so a command inserted between two of them would join the group.
bool IsBetween(uint32_t command, uint32_t first, uint32_t last) { return command >= first && command <= last; }

bool IsNoteCommand(uint32_t command) { return IsBetween(command, PaletteNoteBreve, PaletteNote128th); }

bool IsRestCommand(uint32_t command) { return IsBetween(command, PaletteRestBreve, PaletteRest128th); }

bool IsDotCommand(uint32_t command) { return command == PaletteDot || command == PaletteDoubleDot; }

bool IsAccidentalCommand(uint32_t command) { return IsBetween(command, PaletteSharp, PaletteNatural); }

bool IsTupletCommand(uint32_t command)
{
    // The septuplet is tested by itself, so it need not be numbered among the other tuplets.
    return IsBetween(command, PaletteDuplet, PaletteCustomTuplet) || command == PaletteSeptuplet;
}

bool IsTwoStemCommand(uint32_t command) { return IsBetween(command, PaletteTwoNoteTremolo1, PaletteTwoNoteTremolo4); }

/// Whether it is drawn over the chords of a tablature.
bool CoversTablature(uint32_t command)
{
    return command == PaletteSlur || IsTupletCommand(command) ||
           IsBetween(command, PaletteCrescendoHairpin, PaletteDecrescendoWord);
}

// Any count but 0 and 2 gives the single dot. The 0 for no dots means that no button stands for
// them.
uint32_t CommandOfDots(int32_t dots) { return dots == 0 ? 0 : dots == 2 ? PaletteDoubleDot : PaletteDot; }

uint32_t CommandOfBeam(const CDurationChunk& stem)
{
    if (!stem.HasBeam())
        return 0;
    // The button tells where the beam goes on: the first stem has it to the right, the last to the
    // left, those between on both sides.
    return stem.IsBeamStart()                       ? PaletteBeamRight
           : stem.GetBeam()->GetLastStem() == &stem ? PaletteBeamLeft
                                                    : PaletteBeamMiddle;
}

/// Whether a mark with this side stands in the area of the item.
bool IsInArea(int side, const HitItem& item) { return item.Has(HitItem::MarksAbove) ? side < 0 : side > 0; }

// The items for marks cover an area above or below the chord, and the commands found there are
// those of the marks, not of the note value.
bool IsMarkArea(const HitItem& item) { return item.Has(HitItem::MarksAbove | HitItem::MarksBelow); }

uint32_t SforzatoCommand(const StemArticulations& marks)
{
    return marks.sforzato == 0 ? 0 : marks.sforzato == 1 ? PaletteDynamicSf : PaletteDynamicSfz;
}

// Decides by the state of the chord where a tool could have no effect: a multiple tie needs at
// least one note that can be tied, and a dot needs a count below the maximum. The commands in the
// last statement are accepted whatever the chord holds.
bool CanInsert(const CStemChunk& stem, uint32_t command)
{
    if (command == PaletteMultipleTie)
        return std::any_of(stem.GetNotes().begin(), stem.GetNotes().end(), [](auto& note) { return note->CanTie(); });
    if (IsDotCommand(command))
        return stem.GetDots() < CDurationChunk::MostDots;
    // A stem that is in a tremolo already accepts the tool without a search for a partner; any
    // other needs a candidate to pair with.
    if (IsTwoStemCommand(command))
        return stem.IsTremoloPart() || stem.FindTremoloPartnerCandidate() != nullptr;
    return IsNoteCommand(command) || command == PaletteCluster || IsTupletCommand(command) || ArticulationOf(command) ||
           command == PaletteFermata || command == PaletteSlur || command == PaletteTrill ||
           IsBetween(command, PaletteCrescendoHairpin, PaletteDecrescendoWord) ||
           IsBetween(command, PaletteOttavaAlta, PaletteOttavaBassa);
}

bool CanDelete(const CStemChunk& stem, uint32_t command)
{
    const StemArticulations& marks = stem.GetArticulations();
    // A side of 0 means that the chord lacks the mark. The command then goes on to the tests below
    // instead of being refused at once.
    if (const auto mark = ArticulationOf(command); mark && marks.SideOf(*mark) != 0)
        return true;
    if (command == PaletteMultipleTie)
        return stem.HasTieOut();
    if (command == PaletteFermata)
        return stem.GetFermata() != 0;
    if (IsDotCommand(command))
        return stem.GetDots() > 0;
    if (IsBetween(command, PaletteTremolo1, PaletteTremolo4))
        return marks.tremoloStrokes != 0;
    if (IsTwoStemCommand(command))
        return stem.IsTremoloPart();
    // Command 0 is a delete tool without a symbol, which fits any chord. A note command fits too,
    // even if its value differs from the chord's. Without a sforzato the last comparison is
    // against 0, which adds nothing to the first.
    return command == 0 || IsNoteCommand(command) || command == SforzatoCommand(marks);
}

} // namespace

// Events

bool CVerticalEventChunk::IsCommandEnabled(const HitItem&, const ToolQuery& tool) const
{
    // An event has no symbol of its own to pick up, so this comes before all modes.
    if (tool.picks)
        return false;
    // Commands that none of these tests knows fall through to the paste modes at the end.
    if (tool.HasAny(editmode::Insert)) {
        const uint32_t command = tool.command;
        const bool hasRoom = FirstFreeVoice() >= 0;
        if (command == PaletteRitenuto || command == PaletteAccelerando || command == PaletteDecelerando)
            return true;
        if (command == PaletteLyric)
            return !IsGrace() && !GetStaff()->IsOssia();
        // A new note needs a free voice. At a grace event its value must also lie between an
        // eighth and a 32nd, both included, so a quarter is refused there.
        if (IsNoteCommand(command))
            return hasRoom && (!IsGrace() || IsBetween(command, PaletteNote8th, PaletteNote32nd));
        if (IsRestCommand(command))
            return hasRoom && !IsGrace();
    }
    return tool.HasAny(editmode::PasteInsert | editmode::PasteReplace);
}

// Chords

uint32_t CStemChunk::GetCommandId() const { return PaletteNoteBreve + GetDurationCode() - duration::Breve; }

uint32_t CStemChunk::GetCommandIdAt(const HitItem& item) const
{
    if (!IsMarkArea(item))
        return GetCommandId();
    // The first mark of the table that stands on the side of the item wins, so the order of the
    // table decides when there are several. A mark with side 0 is in neither area.
    for (const auto& [command, mark] : MarkCommands) {
        if (IsInArea(articulations->SideOf(mark), item))
            return command;
    }
    if (IsInArea(GetFermata(), item))
        return PaletteFermata;
    // A sforzato is reported for the area above alone, and after the marks and the fermata, which
    // therefore hide it.
    return item.Has(HitItem::MarksAbove) ? SforzatoCommand(*articulations) : 0;
}

uint32_t CStemChunk::GetBeamCommandId(const HitItem& item) const
{
    // The area above reports a mark instead, and the beam would be misleading beside it.
    return item.Has(HitItem::MarksAbove) ? 0 : CommandOfBeam(*this);
}

uint32_t CStemChunk::GetStemCommandId(const HitItem& item) const
{
    // Ordinary chords report nothing for the stem; the two kinds of grace note are told apart
    // here.
    if (item.Has(HitItem::MarksAbove) || GetGraceKind() == CVerticalEventChunk::NoGrace)
        return 0;
    return GetGraceKind() == CVerticalEventChunk::Acciaccatura ? PaletteAcciaccatura : PaletteAppoggiatura;
}

uint32_t CStemChunk::GetDotsCommandId(const HitItem& item) const
{
    // A mordent on either side suppresses the dots: a dotted chord with a mordent reports 0 here.
    const bool hasMordent = articulations->mordent != 0 || articulations->invertedMordent != 0;
    return item.Has(HitItem::MarksAbove) || hasMordent ? 0 : CommandOfDots(GetDots());
}

uint32_t CStemChunk::GetNoteHeadCommandId(const HitItem& item) const
{
    // A chord of several notes can have different heads, so it answers for a head just when it has
    // a single note.
    return notes.size() == 1 ? notes.front()->GetNoteHeadCommandId(item) : 0;
}

bool CStemChunk::IsCommandEnabled(const HitItem& item, const ToolQuery& tool) const
{
    if (IsMarkArea(item) && tool.HasAny(editmode::Insert) && IsNoteCommand(tool.command))
        return false; // whoever writes a note there means none of the marks
    // Picking, hiding, selecting, changing the voice and the properties work on any chord.
    // Inserting and deleting depend on the command as well.
    return tool.picks || tool.TogglesHidden() ||
           tool.HasAny(editmode::Select | editmode::ChangeVoice | editmode::Properties) ||
           (tool.HasAny(editmode::Insert) && CanInsert(*this, tool.command)) ||
           (tool.HasAny(editmode::Delete) && CanDelete(*this, tool.command));
}

// Notes

uint32_t CNoteChunk::GetCommandId() const { return GetStem()->GetCommandId(); }

uint32_t CNoteChunk::GetCommandIdAt(const HitItem& item) const
{
    static constexpr uint32_t byAlteration[] = {PaletteDoubleFlat, PaletteFlat, PaletteNatural, PaletteSharp,
                                                PaletteDoubleSharp};
    // The alteration runs from -2 to 2 and is shifted by 2 to index the table: a flat has -1,
    // which gives entry 1. An accidental without an alteration falls back to the button of the
    // note value.
    const std::optional<int> alteration = AlterationOf(SignOf(accidental));
    return item.Has(HitItem::AccidentalArea) && alteration ? byAlteration[*alteration + 2] : GetCommandId();
}

uint32_t CNoteChunk::GetBeamCommandId(const HitItem& item) const
{
    // SignOf gives the bare sign. If it differs from the stored accidental, that one has
    // parentheses, and their button takes the place of the beam's.
    if (item.Has(HitItem::AccidentalArea) && accidental != SignOf(accidental))
        return PaletteParenthesis;
    return GetStem()->GetBeamCommandId(item);
}

uint32_t CNoteChunk::GetStemCommandId(const HitItem& item) const
{
    return item.Has(HitItem::AccidentalArea) ? 0 : GetStem()->GetStemCommandId(item);
}

uint32_t CNoteChunk::GetDotsCommandId(const HitItem& item) const
{
    return item.Has(HitItem::AccidentalArea) ? 0 : GetStem()->GetDotsCommandId(item);
}

uint32_t CNoteChunk::GetNoteHeadCommandId(const HitItem& item) const
{
    // The head buttons must be numbered in the order of the head kinds, since the kind is simply
    // added: kind 0 gives the default head, kind 2 the second one after it.
    return item.Has(HitItem::AccidentalArea) ? 0 : PaletteHeadDefault + headKind;
}

bool CNoteChunk::IsCommandEnabled(const HitItem& item, const ToolQuery& tool) const
{
    const uint32_t command = tool.command;
    // Elsewhere on the note, picking is left to the chord, which accepts it everywhere.
    if (tool.picks)
        return item.Has(HitItem::AccidentalArea);
    // A command that fails its condition, such as a tie for a note that cannot have one, is not
    // refused here but goes on to the last line.
    if (tool.HasAny(editmode::Insert) &&
        (IsAccidentalCommand(command) || (command == PaletteTie && CanTie()) ||
         (command == PaletteGlissando && outgoingGlissando == nullptr && FindGlissTarget() != nullptr) ||
         (command == PaletteArpeggio && GetVerticalEvent()->GetArpeggio() == nullptr)))
        return true;
    // Without a symbol, the delete tool takes the accidental and not the note, so it needs the
    // accidental's area.
    if (tool.HasAny(editmode::Delete) && (IsAccidentalCommand(command) || command == PaletteCluster ||
                                          (command == 0 && item.Has(HitItem::AccidentalArea)) ||
                                          (command == PaletteTie && GetOutgoingTie() != nullptr) ||
                                          (command == PaletteGlissando && outgoingGlissando != nullptr)))
        return true;
    return tool.HasAny(editmode::Properties) || tool.TogglesHidden();
}

// Rests

uint32_t CRestChunk::GetCommandId() const { return PaletteRestBreve + GetDurationCode() - duration::Breve; }

uint32_t CRestChunk::GetCommandIdAt(const HitItem& item) const
{
    // The fermata is the one mark that a rest reports; a mark area without it gives 0 rather than
    // the rest's own button.
    if (IsMarkArea(item))
        return IsInArea(GetFermata(), item) ? PaletteFermata : 0;
    return GetCommandId();
}

// A rest has no beam, so this place reports its dots.
uint32_t CRestChunk::GetBeamCommandId(const HitItem&) const { return CommandOfDots(GetDots()); }

bool CRestChunk::IsCommandEnabled(const HitItem&, const ToolQuery& tool) const
{
    const uint32_t command = tool.command;
    // A rest with the same value and the same dots would change nothing and is refused. On a
    // quarter rest without dots, the quarter tool with one dot is accepted.
    if (tool.HasAny(editmode::Insert) &&
        ((IsRestCommand(command) && (command != GetCommandId() || tool.dots != GetDots())) ||
         (IsDotCommand(command) && GetDots() < MostDots) || command == PaletteFermata || IsTupletCommand(command)))
        return true;
    if (tool.HasAny(editmode::Delete) &&
        (command == 0 || IsRestCommand(command) || (IsDotCommand(command) && GetDots() > 0) ||
         (command == PaletteFermata && GetFermata() != 0)))
        return true;
    return tool.picks || tool.TogglesHidden() ||
           tool.HasAny(editmode::Select | editmode::ChangeVoice | editmode::Properties);
}

// Tablature

uint32_t CTabulatureStemChunk::GetCommandId() const { return PaletteNoteBreve + GetDurationCode() - duration::Breve; }

uint32_t CTabulatureStemChunk::GetBeamCommandId(const HitItem&) const { return CommandOfBeam(*this); }

// The dots are reported in the place of the stem here, as the beam takes its own place.
uint32_t CTabulatureStemChunk::GetStemCommandId(const HitItem&) const { return CommandOfDots(GetDots()); }

bool CTabulatureStemChunk::IsCommandEnabled(const HitItem&, const ToolQuery& tool) const
{
    const uint32_t command = tool.command;
    // The dot command stops at the maximum, while the symbols drawn over the tablature are
    // accepted without a further condition.
    const bool addsToIt =
        command == PaletteCluster || CoversTablature(command) || (IsDotCommand(command) && GetDots() < MostDots);
    if (tool.HasAny(editmode::Insert) && (IsNoteCommand(command) || addsToIt))
        return true;
    if (tool.HasAny(editmode::Delete) &&
        (command == 0 || IsNoteCommand(command) || (IsDotCommand(command) && GetDots() > 0)))
        return true;
    // Unlike an ordinary chord, this one does not accept the tools for hiding, voices and
    // properties.
    return tool.picks || tool.HasAny(editmode::Select);
}

bool CTabulatureNoteChunk::IsCommandEnabled(const HitItem&, const ToolQuery& tool) const
{
    const bool isNoteTool = IsNoteCommand(tool.command) || tool.command == PaletteCluster;
    // Inserting a tie needs a note to lead to, and deleting one needs a tie that starts here.
    if (tool.command == PaletteTie && ((tool.HasAny(editmode::Insert) && FindTieTarget() != nullptr) ||
                                       (tool.HasAny(editmode::Delete) && GetOutgoingTie() != nullptr)))
        return true;
    return tool.picks || tool.TogglesHidden() || tool.HasAny(editmode::ChangeVoice) ||
           (tool.HasAny(editmode::Insert) && (isNoteTool || CoversTablature(tool.command))) ||
           (tool.HasAny(editmode::Delete) && (isNoteTool || tool.command == 0));
}

} // namespace vx
