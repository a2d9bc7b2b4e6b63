/*
 * Settles doubtful cases among the small signs of a page and hands the signs to the score builder.
 * Digits are judged as a set and pieces of a pedal line are joined while signs are still being
 * collected; the builder then gets the records as they stand, so both have to be done by then.
 * Most kinds pass on one record per call, with its rectangle and what its value says. Clefs are
 * written all at once, because a change of clef must first be placed among the notes around it.
 */
#include "Recognition/localisation/SmallManagers.h"

#include "Recognition/builder/ScoreBuilder.h"
#include "Recognition/localisation/LocMgrSet.h"
#include "Recognition/marks/FingersInUse.h"
#include "Score/Chunks/Signs/ClefKinds.h"
#include "Score/Chunks/Signs/JumpChunk.h"

namespace vx {

namespace {

// Needed twice: so many digits must stand at notes before a 0 there can vouch for itself and its
// neighbours, and so many must be left at the end for any to stay.
constexpr size_t FewestFingerings = 3;
constexpr size_t FewestFigures = 8; // fingers would use the first two as well
constexpr int WidestStepInRow = 4;  // heights of a digit

/// Null for what is no kind of the score.
const ClefKind* FindClefKind(int kind)
{
    const auto found = std::find_if(std::begin(ClefKinds), std::end(ClefKinds),
                                    [=](const ClefKind& known) { return known.kind == kind; });
    return found == std::end(ClefKinds) ? nullptr : found;
}

// A kind that is not in the table has no sign, so the questions below say no to it unless they
// name its code themselves.
bool HasSign(int kind, const char* sign)
{
    const ClefKind* known = FindClefKind(kind);
    return known != nullptr && known->HasSign(sign);
}

} // namespace

// Looks for the kind with the same sign on the same line and no change of octave. An unknown kind,
// a plain one, or one without such a counterpart comes back as it is.
int ClefCode::WithoutOctave(int kind)
{
    const ClefKind* clef = FindClefKind(kind);
    if (clef != nullptr && clef->octaveChange != 0)
        for (const ClefKind& plain : ClefKinds)
            if (plain.HasSign(clef->sign) && plain.line == clef->line && plain.octaveChange == 0)
                return plain.kind;
    return kind;
}

bool ClefCode::IsGClef(int kind) { return HasSign(kind, "G"); }
bool ClefCode::IsFClef(int kind) { return kind == BaritoneF || HasSign(kind, "F"); }
bool ClefCode::IsCClef(int kind) { return kind == Soprano || kind == BaritoneC || HasSign(kind, "C"); }

// The default is an unchecked cast, so a code that the score does not have needs a case of its own
// here.
ClefCode::InScore ClefCode::ShownInScore(int kind)
{
    switch (kind) {
    case Soprano:
        return {CClefChunk::Treble, 2};
    case BaritoneF:
    case BaritoneC:
        return {CClefChunk::Bass, -2};
    default:
        return {CClefChunk::Kind(kind), 0};
    }
}

// Judges by the values first, then by the place at notes, and last by what is left. Each step may
// end the matter for the whole set.
void CLocMgrFingering::DropOtherDigits(const std::function<bool(const CRect&)>& standsAtNote)
{
    const auto uses = [&](int finger) {
        return std::count_if(records.begin(), records.end(),
                             [&](const auto& record) { return record->value == finger; });
    };
    std::vector<int> fingers;
    for (const auto& record : records)
        fingers.push_back(record->value);
    if (AreFingerings(fingers))
        return;
    // Digits such as 6 6 4 3 6 5 7 6 that failed the test above all go. Seven of them, or eight
    // with a single 2, are judged by their place instead.
    if (const bool areFiguresOfBass = fingers.size() >= FewestFigures && uses(1) + uses(2) == 0; areFiguresOfBass) {
        RemoveAll();
        return;
    }
    std::vector<CRect> sure, openStrings;
    for (const auto& record : records)
        if (standsAtNote(record->rect))
            (record->value != 0 ? sure : openStrings).push_back(record->rect);
    if (sure.size() >= FewestFingerings) // or it may be the round sign of a harmonic, or a scrap
        sure.insert(sure.end(), openStrings.begin(), openStrings.end());
    // A sure digit is at no distance from itself, so it stays even alone. Beside a sure one of
    // height 20, others stay up to 80 to the side and 10 up or down. Only sure ones count as
    // neighbours: a row is not followed from one kept digit to the next.
    RemoveIf([&](const TLocMgrData& finger) { // unless it stands in a row with others
        return std::none_of(sure.begin(), sure.end(), [&](const CRect& other) {
            const int height = other.Height();
            return std::abs(other.Center().x - finger.rect.Center().x) <= WidestStepInRow * height &&
                   2 * std::abs(other.Center().y - finger.rect.Center().y) <= height;
        });
    });
    // A wedge looks like a 1, and a 3 may belong to a triplet.
    const auto most = std::max({uses(2), uses(4), uses(5)});
    // The counts are those after the removal. For 1 1 3 3 the highest is 0, and for 2 2 2 it
    // equals the number of digits, so both sets go; 1 2 3 stays, with 1 of 3.
    if (size_t(GetCount()) < FewestFingerings || most == 0 || most == GetCount())
        RemoveAll();
}

// Rounded down, and 0 for a staff without digits, as the divisor is at least 1.
int CLocMgrFingering::MeanHeight(int staff) const
{
    int sum = 0, count = 0;
    for (const auto& record : records)
        if (record->staff == staff)
            sum += record->rect.Height(), ++count;
    return sum / std::max(count, 1);
}

// Joins a piece to a pedal it meets, or starts a new one with it.
void CLocMgrLongPedal::AddPedal(int staff, const CRect& rect, const std::vector<int>& marks, HooklessEnds open)
{
    CRect met = rect;
    const int index = FindIntersecting(met);
    Record& pedal = index >= 0 ? PedalAt(index) : Append<Record>(staff, rect);
    // The piece that reaches farthest decides whether that end has a hook, and the later one does
    // if they are equal. When 180 to 300 joins 100 to 200, the left end keeps its state and the
    // right end takes the new one.
    if (rect.left <= pedal.rect.left)
        pedal.open.left = open.left;
    if (rect.right >= pedal.rect.right)
        pedal.open.right = open.right;
    pedal.rect.UnionWith(rect);
    for (const int mark : marks)
        if (std::count(pedal.marks.begin(), pedal.marks.end(), mark) == 0)
            pedal.marks.push_back(mark);
}

// Into the score

void CLocMgrClef::EmitAll(CScoreBuilder& builder, int cursor)
{
    Sort();
    // The clefs without the bit for a change go first, for all staves, then the changes. Sorting
    // before the loops sets the order within both rounds. A clef is left out if the cursor can't
    // be set to its staff.
    for (const int kind : {0, int(ClefCode::Change)})
        for (const auto& clef : records)
            if ((clef->value & ClefCode::Change) == kind && builder.SetCursorToStaff(cursor, clef->staff))
                builder.AddClef(cursor, kind == 0 ? clef->rect : PlaceAmongNotes(*clef), clef->value);
}

/// In tight print a clef may hang over a note: over the one before it, or over the first for which it holds. The one
/// that opens a bar is always such a first one.
CRect CLocMgrClef::PlaceAmongNotes(const TLocMgrData& clef) const
{
    CRect place = clef.rect;
    // Only heads whose centre is strictly between the edges of the clef can move it. The first one
    // found to open a bar ends the search, whatever earlier heads did to the place.
    for (const CLocStem* stem : set.StaffData(clef.staff).StemOrder())
        for (const CLocNote& note : stem->notes) {
            const CRect& head = note.headRect;
            if (head.Center().x <= clef.rect.left || head.Center().x >= clef.rect.right)
                continue;
            if (const std::optional<int> start = StartOfBarAt(clef.staff, head)) {
                place.left = *start;
                return place;
            }
            // A head left of the middle counts as the one before. For a clef from 100 to 130 and a
            // head from 95 to 112, the place begins at 112. It stops one short of the clef's right
            // edge, so the place keeps some width. Heads farther right change nothing, and the
            // clef stays before them.
            if (head.Center().x < clef.rect.Center().x)
                place.left = std::max(place.left, std::min(head.right, clef.rect.right - 1));
        }
    return place;
}

// Gives the position just behind the last barline before the head, or behind the start of the
// staff if there is none, but nothing if a note or a rest comes between.
std::optional<int> CLocMgrClef::StartOfBarAt(int staff, const CRect& head) const
{
    int start = set.StaffData(staff).context.record->xStart;
    // Keeps the rightmost barline that is not beyond the middle of the head, so the two lists can
    // be gone through in any order.
    const auto startBehind = [&](int ofStaff, int barline) {
        if (ofStaff == staff && barline <= head.Center().x)
            start = std::max(start, barline);
    };
    for (int i = 0; i < set.barlines.GetCount(); ++i)
        startBehind(set.barlines.GetAt(i).staff, set.barlines.GetAt(i).rect.right);
    // These name only their first staff, so its system tells whether they cross this one.
    for (const CLocMgrBarline::TSystemBarline& barline : set.barlines.SystemBarlines())
        if (set.SystemOfStaff(barline.firstStaff).Contains(staff))
            startBehind(staff, barline.bounds.Right());
    const StaffSegment lines = set.StaffData(staff).context.LinesAt(start);
    CRect before(start + 1, lines.OuterTop(), head.left, lines.OuterBottom());
    const std::vector<CLocStem>& stems = set.StaffData(staff).stems;
    const auto standsBefore = [&](const CLocStem& stem) {
        const int x = stem.notesRect.Center().x;
        return !stem.notes.IsEmpty() && before.left < x && x < before.right;
    };
    // Stems count by the middle of their notes at any height, and those without notes don't count.
    // Rests count only where they touch the area between the outer lines.
    const bool isFirst = std::none_of(stems.begin(), stems.end(), standsBefore) && !set.rests.HasIntersecting(before);
    return isFirst ? std::optional(before.left) : std::nullopt;
}

void CLocMgrFingering::EmitSymbol(int index, CScoreBuilder& builder, int cursor)
{
    const TLocMgrData& finger = GetAt(index);
    // The size comes from the mean of the staff, so its digits look alike although their boxes
    // differ: heights of 18, 20 and 22 give 40 for all three.
    builder.AddText(cursor, finger.rect, std::to_string(finger.value).c_str(), 2 * MeanHeight(finger.staff), false);
}

void CLocMgrJumps::EmitSymbol(int index, CScoreBuilder& builder, int cursor)
{
    // Records with another value are passed over without a trace in the score.
    if (const TLocMgrData& jump = GetAt(index); jump.value == Segno || jump.value == Coda)
        builder.AddJump(cursor, jump.rect, jump.value == Segno ? CJumpChunk::Segno : CJumpChunk::Coda);
}

void CLocMgrBreathMarks::EmitSymbol(int index, CScoreBuilder& builder, int cursor)
{
    builder.AddBreathMark(cursor, GetAt(index).rect);
}

void CLocMgrMultiMeasureRests::EmitSymbol(int index, CScoreBuilder& builder, int cursor)
{
    builder.AddMultiMeasureRest(cursor, GetAt(index).rect, GetAt(index).value);
}

void CLocMgrMeasureRepeat::EmitSymbol(int index, CScoreBuilder& builder, int cursor)
{
    builder.AddMeasureRepeat(cursor, GetAt(index).rect, GetAt(index).value != 0);
}

void CLocMgrUnread::EmitSymbol(int index, CScoreBuilder& builder, int cursor)
{
    builder.MarkAsDoubtful(cursor, GetAt(index).rect);
}

void CLocMgrTrill::EmitSymbol(int index, CScoreBuilder& builder, int cursor)
{
    // The value is a set of bits, and a trill that runs through a whole line has both.
    const int value = GetAt(index).value;
    builder.AddTrill(cursor, GetAt(index).rect, {(value & ComesFromLineBefore) != 0, (value & GoesOnInNextLine) != 0});
}

void CLocMgrRehearsalMarks::EmitSymbol(int index, CScoreBuilder& builder, int cursor)
{
    builder.AddRehearsalMark(cursor, GetAt(index).rect, MarkAt(index).frame, MarkAt(index).text);
}

void CLocMgrMetronomeMarks::EmitSymbol(int index, CScoreBuilder& builder, int cursor)
{
    const Tempo& tempo = MarkAt(index).tempo;
    builder.AddMetronomeMark(cursor, GetAt(index).rect, tempo.unit, tempo.dots, tempo.beatsPerMinute);
}

// A hook is looked for at the ends that are not open and at the marks between. The right edge is
// exclusive: a pedal from 100 to 300 has its last hook at 299.
bool CLocMgrLongPedal::HasHookAt(const CRect& sign) const
{
    const auto isAt = [&](int x) { return sign.left <= x && x < sign.right; };
    return std::any_of(records.begin(), records.end(), [&](const auto& record) {
        // The cast relies on all records being of this type, as AddPedal appends them.
        const auto& pedal = static_cast<const Record&>(*record);
        return RectsOverlap(pedal.rect, sign) &&
               ((!pedal.open.left && isAt(pedal.rect.left)) || (!pedal.open.right && isAt(pedal.rect.right - 1)) ||
                std::any_of(pedal.marks.begin(), pedal.marks.end(), isAt));
    });
}

void CLocMgrLongPedal::EmitSymbol(int index, CScoreBuilder& builder, int cursor)
{
    builder.AddLongPedal(cursor, GetAt(index).rect, PedalAt(index).marks, PedalAt(index).open);
}

} // namespace vx
