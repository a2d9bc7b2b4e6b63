// Undoable edits of the notes and stems of a tablature.

#include "Score/Chunks/Notes/TabFretChooser.h"
#include "Score/Chunks/Spanners/BeamChunkData.h"
#include "Score/Edits/CutLinks.h"
#include "Score/Edits/UndoTexts.h"
#include "Score/Layout/PaintItem.h"
#include "Score/Measure.h"
#include "Score/Operations/ChordOperations.h"
#include "Score/Operations/EditTransaction.h"
#include "Score/Operations/TablatureOperations.h"

#include <algorithm>
#include <limits>
#include <optional>

namespace vx {

namespace {

using TabNote = CTabulatureNoteChunk;

// The index in the result is the string's number in the measure, so a string picked from this list
// can go straight to a note. A measure without lines gives an empty list.
std::vector<int> OpenStringsOf(const CMeasure& measure)
{
    std::vector<int> keys;
    for (int string = 0; string < measure.GetLineCount(); ++string)
        keys.push_back(measure.GetTabStringPitch(string));
    return keys;
}

/// Returns the string nearest to the given one that can play the key.
std::optional<int> FindStringFor(const CMeasure& measure, int key, int near)
{
    // Empty until a string fits, so a key that none can play within HighestChosenFret comes back
    // as no value. On a tie the lower number wins, because a later string must be strictly nearer:
    // with near 2 and strings 1 and 3 both possible, 1 is kept.
    std::optional<int> nearest;
    for (int string = 0; string < measure.GetLineCount(); ++string) {
        const int fret = key - measure.GetTabStringPitch(string);
        if (fret >= 0 && fret <= TabNote::HighestChosenFret &&
            (!nearest || std::abs(string - near) < std::abs(*nearest - near)))
            nearest = string;
    }
    return nearest;
}

// The bound for a fret that results from moving a note. FindStringFor has its own bound,
// HighestChosenFret, for the strings it picks.
bool IsFret(int fret) { return fret >= 0 && fret <= TabNote::HighestFret; }

std::vector<TabNote*> CollectTabNotes(const CVerticalEventChunk& event)
{
    // The pointers are gathered before the caller changes anything, so notes can be deleted or
    // given to another stem while the list is walked. The tag is tested before the cast.
    std::vector<TabNote*> notes;
    for (CNoteBaseChunk* note : event.CollectNotes()) {
        if (note->tag == tags::TabulatureNote)
            notes.push_back(static_cast<TabNote*>(note));
    }
    return notes;
}

/// Where the event before has left the hand.
int ReferenceFretOf(const CVerticalEventChunk& event)
{
    // The largest int stands for "no tablature note before". It lies above HighestChosenFret, so
    // it ends as 0 at the return, as does a hand that was higher up than the chooser would go.
    int lowest = std::numeric_limits<int>::max();
    if (const CVerticalEventChunk* previous = event.PrevVerticalEvent(false, false)) {
        for (const TabNote* note : CollectTabNotes(*previous))
            lowest = std::min(lowest, note->GetStem()->GetLowestFret());
    }
    return lowest <= TabNote::HighestChosenFret ? lowest : 0;
}

} // namespace

// Events

void CVerticalEventChunk::RelayoutTablature(CEditTransaction& transaction)
{
    // Notes keep their keys here and change only string and fret. They are sorted, cut down to one
    // per string at most, and then ChooseTabStrings gives each a string.
    std::vector<TabNote*> notes = CollectTabNotes(*this);
    const std::vector<int> openStrings = OpenStringsOf(*GetMeasure());
    if (notes.empty() || openStrings.empty())
        return;

    // From the lowest up, and last those that the instrument does not have
    const auto [lowest, highest] = std::minmax_element(openStrings.begin(), openStrings.end());
    // Sorts by key and, for equal keys, by the higher voice number first, since -1 for voice 1
    // comes before 0 for voice 0. A key below the lowest open string or beyond the reach of the
    // highest one counts as the largest int and lands at the back.
    const auto orderOf = [lowestKey = *lowest,
                          highestKey = *highest + TabNote::HighestChosenFret](const TabNote* note) {
        const int key = note->GetMidiKey();
        const bool inRange = key >= lowestKey && key <= highestKey;
        return std::pair(inRange ? key : std::numeric_limits<int>::max(), -note->GetVoice());
    };
    // Notes that compare equal, such as two in one voice that are both out of range, keep the
    // order in which the event lists them.
    std::stable_sort(notes.begin(), notes.end(),
                     [&](const TabNote* a, const TabNote* b) { return orderOf(a) < orderOf(b); });
    // Takes from the back, so the unplayable notes go first and then the highest ones. Eight notes
    // on six strings lose two. Afterwards there is a string for each note.
    for (; notes.size() > openStrings.size(); notes.pop_back())
        notes.back()->DeleteWithUndo(transaction);

    // Filled after the surplus is gone, so that notes[i], keys[i] and strings[i] speak of the same
    // note in the loop below.
    std::vector<int> keys;
    for (const TabNote* note : notes)
        keys.push_back(note->GetMidiKey());
    const std::vector<int> strings = ChooseTabStrings(keys, openStrings, ReferenceFretOf(*this));
    for (size_t i = 0; i < notes.size(); ++i) {
        // A note that its string cannot play stays where it is: two numbers on one line are better than a wrong sound.
        if (const int fret = keys[i] - openStrings[size_t(strings[i])]; IsFret(fret))
            notes[i]->PlaceWithUndo(transaction, strings[i], fret);
    }
}

// Stems

CTabulatureStemChunk* GetOrInsertTabStem(CEditTransaction& transaction, CVerticalEventChunk& event, int voice,
                                         int32_t durationCode)
{
    // A rest gives way to the stem. Anything else in the voice stays and stops the insertion, and
    // if it is no tablature stem the cast at the end returns null, so a caller must either rule
    // that out beforehand or test the result.
    if (CDurationChunk* present = event.GetVoiceChunk(voice); present != nullptr && present->tag == tags::Rest)
        present->DeleteWithUndo(transaction);
    if (event.IsVoiceFree(voice))
        transaction.Run<COpStemIns>(
            StemPlace{ScoreIdPath::To(event), voice, tags::TabulatureStem, durationCode, transaction.NextObjectId()});
    return dynamic_cast<CTabulatureStemChunk*>(event.GetVoiceChunk(voice));
}

void CTabulatureStemChunk::MergeFrom(CEditTransaction& transaction, CTabulatureStemChunk& other)
{
    // The list covers the whole event of the other stem with its other voices, hence the test of
    // the owner. A note whose string is already taken here stays with the other stem, which this
    // method does not delete.
    for (TabNote* note : CollectTabNotes(*other.GetVerticalEvent())) {
        if (note->GetStem() == &other && !HasNoteOnString(note->GetString()))
            note->ChangeStemWithUndo(transaction, *this);
    }
    // The greater of the two duration codes remains, whichever stem had it.
    if (GetDurationCode() < other.GetDurationCode())
        SetDurationCodeWithUndo(transaction, other.GetDurationCode());
    if (!HasBeam() && other.HasBeam())
        other.GetBeam()->AssociateWithUndo(transaction, *this);
}

bool CTabulatureStemChunk::DeleteWithUndo(CEditTransaction& transaction)
{
    // The links of the stem and its contents are cut first, while these still stand in the score.
    // COpStemDel takes the stem away after that.
    const EditLevel level(transaction, undo::EraseNote);
    ScoreObjectList contents;
    CollectInto(contents);
    CutLinksWithUndo(transaction, contents);
    return transaction.Run<COpStemDel>(*this);
}

bool CTabulatureStemChunk::DeleteItemWithUndo(CEditTransaction& transaction, const HitItem&)
{
    // The last voice takes its event along, so no event without a voice is left behind. With two
    // voices or more, just this stem goes.
    CVerticalEventChunk& event = *GetVerticalEvent();
    return event.CountVoices() == 1 ? event.DeleteWithUndo(transaction) : DeleteWithUndo(transaction);
}

// Notes

TabNote& InsertTabNote(CEditTransaction& transaction, CTabulatureStemChunk& stem, int string)
{
    // The number is drawn before the operation runs, because it is the only handle by which
    // FindChild then gets at the new note. The note starts on fret 0, and a string beyond the last
    // line is cut to it: 7 becomes 5 in a measure of six lines.
    const int32_t id = transaction.NextObjectId();
    transaction.Run<COpTabNoteIns>(TabNotePlace{ScoreIdPath::To(stem), id});
    auto& note = static_cast<TabNote&>(*stem.FindChild(id));
    note.PlaceWithUndo(transaction, std::min(string, stem.GetMeasure()->GetLineCount() - 1), 0);
    return note;
}

TabNote& InsertTabNoteAt(CEditTransaction& transaction, CTabulatureStemChunk& stem, int32_t notePosition)
{
    // Lines are two steps apart and string 0 is the bottom line. Six steps above it mean string 3,
    // and so do seven, since the division drops the half.
    return InsertTabNote(transaction, stem, (StepOf(notePosition) - StepOf(stem.GetBottomNotePosition())) / 2);
}

TabNote* InsertTabNoteForKey(CEditTransaction& transaction, CTabulatureStemChunk& stem, int key)
{
    // Searches from string 0, so the playable string with the lowest number gets the note. The
    // search comes before the insertion: if it fails, the score is unchanged and
    // InsertTabNoteNearKey can go on to another octave.
    const CMeasure& measure = *stem.GetMeasure();
    const std::optional<int> string = FindStringFor(measure, key, 0);
    if (!string)
        return nullptr;
    TabNote& note = InsertTabNote(transaction, stem, *string);
    note.PlaceWithUndo(transaction, *string, key - measure.GetTabStringPitch(*string));
    return &note;
}

TabNote* InsertTabNoteNearKey(CEditTransaction& transaction, CTabulatureStemChunk& stem, int key)
{
    // Tries the key itself, then one octave up, one down, two up and so on, until a string can
    // play it. For key 30 the order is 30, 42, 18, 54. Null means that no octave within ten fits.
    constexpr int FarthestOctave = 10;
    for (int octaves = 0; octaves <= FarthestOctave; ++octaves) {
        for (const int direction : {1, -1}) {
            if (TabNote* note = InsertTabNoteForKey(transaction, stem, key + direction * octaves * SemitonesInOctave))
                return note;
        }
    }
    return nullptr;
}

void CTabulatureNoteChunk::PlaceWithUndo(CEditTransaction& transaction, int newString, int newFret)
{
    // Records a change only for what differs, so placing a note where it already is leaves no
    // operation behind.
    if (newString != string)
        SetParamWithUndo(transaction, StringParam, newString);
    if (newFret != fret)
        SetParamWithUndo(transaction, FretParam, newFret);
}

void CTabulatureNoteChunk::TypeTabDigit(CEditTransaction& transaction, int digit)
{
    // The first digit replaces the fret and a later one is appended: 1 and then 2 make 12. The
    // remainder keeps the result from 0 to HighestFret, so a number one beyond the limit becomes
    // 0.
    const EditLevel level(transaction, undo::ChangeNote);
    PlaceWithUndo(transaction, string, typing == FirstDigit ? digit : (10 * fret + digit) % (HighestFret + 1));
}

void CTabulatureNoteChunk::EraseTabDigit(CEditTransaction& transaction)
{
    // Drops the last digit: 12 becomes 1, and 1 becomes 0. The note itself remains.
    const EditLevel level(transaction, undo::ChangeNote);
    PlaceWithUndo(transaction, string, fret / 10);
}

void CTabulatureNoteChunk::SetMidiKeyWithUndo(CEditTransaction& transaction, int key)
{
    // Starts from the nearest string to the present one. A key that no string can play changes
    // nothing. Otherwise the whole event is laid out again, which may put this note on yet another
    // string, with a fret that gives the same key.
    const CMeasure& measure = *GetMeasure();
    if (const std::optional<int> found = FindStringFor(measure, key, string)) {
        PlaceWithUndo(transaction, *found, key - measure.GetTabStringPitch(*found));
        GetVerticalEvent()->RelayoutTablature(transaction);
    }
}

void CTabulatureNoteChunk::ChangeStemWithUndo(CEditTransaction& transaction, CTabulatureStemChunk& target)
{
    transaction.Run<COpNoteHeadChgStem>(*this, target);
}

void CTabulatureNoteChunk::StayOnString(CEditTransaction& transaction, CTabulatureNoteChunk& next) const
{
    // If the stem of the next note already has a note on this string, the next note keeps its
    // place, so no two notes of that stem share a line.
    if (!next.GetStem()->HasNoteOnString(string))
        next.PlaceWithUndo(transaction, string, fret);
}

void CTabulatureNoteChunk::TieToNext(CEditTransaction& transaction, CTabulatureNoteChunk& next, bool below)
{
    // The next note is moved before the tie is made, so that the tie joins the same string and
    // fret wherever that string was free.
    StayOnString(transaction, next);
    CreateTieTo(transaction, next, false, below);
}

void CTabulatureNoteChunk::ChangeVoice(CEditTransaction& transaction, int voice)
{
    // Counts round, so VoiceCount becomes 0. The remainder of a negative number can stay negative
    // in C++, which is why the test below still asks for it.
    voice %= CTabulatureStemChunk::VoiceCount;
    CTabulatureStemChunk& oldStem = *GetStem();
    CVerticalEventChunk& event = *GetVerticalEvent();
    // Read before anything changes. Whether the voice was empty at this moment decides below if
    // the stem moves as a whole and if the target needs its dots.
    const CDurationChunk* present = event.GetVoiceChunk(voice);
    if (voice < 0 || voice == oldStem.GetVoice() || (present != nullptr && present->tag != tags::TabulatureStem))
        return;

    const EditLevel level(transaction, undo::ChangeVoice);
    // A lone note going to an empty voice takes its stem with it, which saves building a new stem
    // and deleting the emptied one.
    if (present == nullptr && oldStem.GetNotes().size() == 1)
        return oldStem.ChangeVoice(transaction, voice);
    // Here the voice is either empty or holds a tablature stem, so the result can be dereferenced.
    CTabulatureStemChunk& target = *GetOrInsertTabStem(transaction, event, voice, oldStem.GetDurationCode());
    if (present == nullptr)
        target.ChangeDots(transaction, oldStem.GetDots(), false);
    ChangeStemWithUndo(transaction, target);
    // Reached with an empty old stem when its only note has joined a stem that was already in the
    // target voice.
    if (!oldStem.IsNonEmpty())
        oldStem.DeleteWithUndo(transaction);
}

bool CTabulatureNoteChunk::DeleteWithUndo(CEditTransaction& transaction)
{
    const EditLevel level(transaction, undo::EraseNotehead);
    CutLinksWithUndo(transaction, {this});
    return transaction.Run<COpTabNoteDel>(*this);
}

bool CTabulatureNoteChunk::DeleteItemWithUndo(CEditTransaction& transaction, const HitItem& item)
{
    // The last note of a stem takes the stem along, and the stem in turn its event if no other
    // voice is there.
    const EditLevel level(transaction, undo::EraseNotehead);
    return GetStem()->GetNotes().size() == 1 ? GetStem()->DeleteItemWithUndo(transaction, item)
                                             : DeleteWithUndo(transaction);
}

bool CTabulatureNoteChunk::MoveToString(CEditTransaction& transaction, int target)
{
    // The sound stays and only the place changes. A note already on the target string swaps places
    // with this one. With open strings 40 and 45, fret 7 on the lower one is key 47 and becomes
    // fret 2 on the upper one, while an open 45 there becomes fret 5 on the lower.
    const CMeasure& measure = *GetMeasure();
    if (target == string || target < 0 || target >= measure.GetLineCount())
        return false;
    TabNote* other = GetStem()->FindNoteOnString(target);
    const int ownFret = GetMidiKey() - measure.GetTabStringPitch(target);
    // Both frets are worked out and tested before either note moves, so a refusal leaves both as
    // they were. The 0 for a missing partner passes the test.
    const int otherFret = other != nullptr ? other->GetMidiKey() - measure.GetTabStringPitch(string) : 0;
    if (!IsFret(ownFret) || !IsFret(otherFret))
        return false;
    if (other != nullptr)
        other->PlaceWithUndo(transaction, string, otherFret);
    PlaceWithUndo(transaction, target, ownFret);
    return true;
}

void CTabulatureNoteChunk::DragTo(const PaintItem& handle, int32_t, int32_t height, CEditTransaction& transaction)
{
    // Two steps make one string, and one call moves the note by at most one: five steps up give 2,
    // cut to 1. A single step gives 0, which MoveToString refuses as the note's own string.
    const int stepsUp = StepOf(height / HeightOfStep) - StepOf(GetPosition());
    if (handle.kind == StringHandle)
        MoveToString(transaction, string + std::clamp(stepsUp / 2, -1, 1));
}

} // namespace vx
