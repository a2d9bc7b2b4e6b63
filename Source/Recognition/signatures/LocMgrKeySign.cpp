/*
 * Turns the rows of accidentals swept from each staff into key signature entries, weeds out those
 * that belong to notes, fills in worn keys and hands the result to the score builder.
 * RecogniseKeySignatures fills the shared list of records, and the dropping and completing passes
 * then compare entries across the staves of a system and across systems, with the clefs, barlines,
 * stems and time signatures in the set as evidence. StartKeys is a snapshot of pointers into that
 * list, so each pass builds its own after earlier removals. Emission comes last, because it also
 * infers from lines without a key where a key has ended.
 */
#include "Recognition/signatures/LocMgrKeySign.h"

#include "Framework/Threads/SharedWork.h"
#include "Recognition/SignSizes.h"
#include "Recognition/builder/ScoreBuilder.h"
#include "Recognition/localisation/LocMgrSet.h"
#include "Recognition/signatures/KeySignatureRecognizer.h"
#include "Recognition/signatures/KeySignatureScan.h"
#include "Score/Chunks/Signs/KeySignatureChunk.h"

#include <climits>
#include <map>

namespace vx {

namespace {

using Entry = CLocMgrKeySign::KeySignatureEntry;

constexpr int NaturalsOnKeyPerMille = 250; // of the narrower one: they are its accidentals, misread

// In spaces
constexpr int WidestGapBehindNaturals = 3, WidestGapBeforeKey = 2;
constexpr int WidthOfClef = 4; // for one that has not been read
constexpr int LatestStart = 7; // of a key or time behind a clef
constexpr double WidestGapBehindClef = 1.1, WidestGapInKey = 1.3;

std::vector<CRect> RectsOf(const KeySignatureCandidate& candidate)
{
    std::vector<CRect> rects;
    std::transform(candidate.accidentals.begin(), candidate.accidentals.end(), std::back_inserter(rects), RectFromXYWH);
    return rects;
}

/// Whether the accidentals behind so many stand clearly apart from those, and so belong to notes.
bool HasGapBehind(const Entry& entry, int count)
{
    // Reads the sign behind i as well, so count must be at least 1 and less than the number of
    // accidentals; AddOrReplace compares the counts before it calls.
    const auto gap = [&](int i) { return entry.accidentals[i + 1].left - entry.accidentals[i].right; };
    int widest = 0;
    for (int i = 0; i + 1 < count; ++i)
        widest = std::max(widest, gap(i));
    // With a first sign 8 wide and gaps of at most 2 among the counted ones, the limit is 2 * 2 +
    // 8 / 4 = 6, so a gap of 7 separates and 6 does not. For a count of 1 there is no inner gap,
    // and a quarter of the sign's width decides alone.
    return gap(count - 1) > 2 * widest + entry.accidentals[0].Width() / 4;
}

/// The candidates of the sweep that stand behind the start of the staff, a barline, a clef or one another: the
/// accidentals of a chord may look just like them.
KeySignatureCandidates SweptInPlace(const StaffLocData& staff, const BarlineRow& barlines)
{
    const int s = staff.context.Space();
    // Stands in for the end of a clef, so that a key is accepted even where no clef was read. With
    // a space of 10 and a staff starting at 100 this end is 140, and rows that begin from 131 to
    // 159 pass the test below.
    std::vector<int> ends{staff.context.record->xStart + WidthOfClef * s};
    for (const BarlineEntry& barline : barlines)
        ends.push_back(barline.x1);
    for (int i = 0; i < staff.owner.clefs.GetCount(); ++i)
        if (const CLocMgr::TLocMgrData& clef = staff.owner.clefs.GetAt(i); clef.staff == staff.staffIndex)
            ends.push_back(clef.rect.right);

    KeySignatureCandidates all = SweepKeySignatures(staff), inPlace;
    // Left to right, because each accepted row adds its own right edge to the ends: a key behind
    // naturals is accepted only once the naturals have been. The comparison reads the first
    // accidental, so no candidate may come in empty.
    std::sort(all.begin(), all.end(),
              [](const auto& a, const auto& b) { return a.accidentals[0].x < b.accidentals[0].x; });
    // The scan caches what the network saw and is meant for one thread. It is made here, once for
    // a staff, so that the candidates share the cache while the workers do not.
    const KeySignatureScan scan(staff.context, *staff.owner.engine);
    for (KeySignatureCandidate& candidate : all) {
        // Measured before unconfirmed signs are cut off, so the end recorded below is that of the
        // whole swept row.
        const XYWHRect bounds = candidate.CandidateBounds();
        const auto follows = [&](int end) { return bounds.x > end - s && bounds.x < end + WidestGapBeforeKey * s; };
        if (std::none_of(ends.begin(), ends.end(), follows))
            continue;
        auto& signs = candidate.accidentals;
        const auto isConfirmed = [&](const XYWHRect& box) { return scan.IsConfirmed(candidate.kind, box); };
        // The first sign that the network does not confirm ends the row: if the third of four
        // fails, two remain, even when the fourth would pass. A row whose first sign fails is
        // dropped.
        signs.erase(std::find_if_not(signs.begin(), signs.end(), isConfirmed), signs.end());
        if (!signs.empty()) {
            ends.push_back(bounds.Right());
            inPlace.push_back(std::move(candidate));
        }
    }
    return inPlace;
}

/// The keys with which the staves of a page begin.
class StartKeys
{
public:
    // Keeps pointers to the entries, so none of those may be removed while this object is in use.
    // Changes made to an entry through them show in later answers.
    StartKeys(const CLocMgrSet& set, const CLocMgrKeySign& keys)
        : staves(set.Staves()), systems(staves.Systems()), entries(set.StaffCount())
    {
        for (int i = 0; i < keys.GetCount(); ++i) {
            Entry& entry = keys.EntryAt(i);
            const StaffRecord& staff = set.Staves()[entry.staff];
            const bool isAtStart = entry.rect.left < staff.xStart + LatestStart * staff.space;
            // This is the index of the system's first staff, not of the system. One less is thus
            // the last staff of the line before: with two staves to a line, naturals at the start
            // of staff 2 mark the system that begins with staff 0.
            const int system = set.SystemOfStaff(entry.staff).first;
            if (isAtStart)
                entries[entry.staff] = &entry;
            if (!isAtStart)
                changing.push_back(system);
            else if (!entry.naturals.empty() && system > 0) // No sign has announced it.
                changing.push_back(set.SystemOfStaff(system - 1).first);
        }
        for (const StaffRange& system : systems)
            if (set.barlines.ClosesSection(system.first))
                changing.push_back(system.first);
    }

    Entry* EntryOf(int staff) const { return entries[staff]; }
    // Negative for flats. Zero stands both for a staff without an entry and for one whose entry
    // has no accidentals.
    int FifthsOf(int staff) const { return entries[staff] ? entries[staff]->Fifths() : 0; }

    /// From the start of the staff to the last sign of such a key, where it was read: the least and the most.
    Span WidthsOf(int fifths) const
    {
        // Stays {INT_MAX, 0} when no staff qualifies, so every real width is below the least.
        // Entries with naturals are left out because these widen the rectangle beyond the key
        // itself.
        Span widths{INT_MAX, 0};
        for (int staff = 0; staff < int(entries.size()); ++staff)
            if (entries[staff] && entries[staff]->Fifths() == fifths && entries[staff]->naturals.empty()) {
                const int width = entries[staff]->rect.right - staves[staff].xStart;
                widths = {std::min(widths.first, width), std::max(widths.end, width)};
            }
        return widths;
    }

    /// The key that a staff should have; its own when there is no better one.
    int LikelyFifths(int staff) const
    {
        // The staff must lie in one of the systems; otherwise the index would be one past the end.
        const int system =
            int(std::find_if(systems.begin(), systems.end(), [=](auto range) { return range.Contains(staff); }) -
                systems.begin());
        // Staves are compared by their row within the system, since instruments in different rows
        // may have different keys.
        const int row = staff - systems[system].first, own = FifthsOf(staff);
        // The systems around it that have the same staves, and no change of key between them
        const auto goesOn = [&](int from) {
            return systems[from].Count() == systems[from + 1].Count() &&
                   std::count(changing.begin(), changing.end(), systems[from].first) == 0;
        };
        // The range grows in both directions until the number of staves differs or a change lies
        // between. If system 1 of five is marked as changing, system 3 is compared with systems 2
        // to 4.
        int first = system, last = system;
        while (first > 0 && goesOn(first - 1))
            --first;
        while (last + 1 < int(systems.size()) && goesOn(last))
            ++last;

        // Only keys with more signs than its own, and not of the opposite kind, get votes. A staff
        // with 2 sharps among rows reading 3, 3, 2 and -1 yields two votes for 3, so a reading can
        // grow but not shrink or change sides.
        std::map<int, int> votes;
        for (int other = first; other <= last; ++other)
            if (const int fifths = FifthsOf(systems[other].first + row);
                fifths * own >= 0 && std::abs(fifths) > std::abs(own))
                ++votes[fifths];
        int likely = own;
        for (const auto& [fifths, count] : votes) {
            // A longer key of the same kind counts as well. An empty range gives false, so the
            // first and the last system of the range are not enclosed.
            const auto hasIt = [&, fifths = fifths](int from, int to, auto staffOf) {
                for (; from <= to; ++from)
                    if (const int other = FifthsOf(staffOf(from));
                        other * fifths > 0 && std::abs(other) >= std::abs(fifths))
                        return true;
                return false;
            };
            const auto inRow = [&](int other) { return systems[other].first + row; };
            const bool isEnclosed = hasIt(first, system - 1, inRow) && hasIt(system + 1, last, inRow);
            // The staff itself cannot satisfy this, as it has fewer signs than the key in
            // question.
            const bool isInSystem =
                hasIt(systems[system].first, systems[system].end - 1, [](int other) { return other; });
            // The difference last - first is the number of other systems. Among five systems two
            // votes suffice with support from both sides or from the same system, and three are
            // needed if a shorter key of its own is the only support. Among thirteen, three votes
            // still count, but only when enclosed.
            const bool isLikely = 2 * count >= last - first
                                      ? isEnclosed || isInSystem || (own != 0 && count >= 3)
                                      : isEnclosed && count >= 3 && 4 * count >= last - first; // seldom one too many
            // The longest likely key wins. Between equally long ones the flats stay, since the map
            // is walked from negative to positive.
            if (isLikely && std::abs(fifths) > std::abs(likely))
                likely = fifths;
        }
        return likely;
    }

private:
    const StaffTable& staves;
    const std::vector<StaffRange> systems;
    std::vector<Entry*> entries; ///< by staff; null for none
    std::vector<int> changing;   ///< the first staves of the systems within or behind which the key may change
};

} // namespace

Entry& CLocMgrKeySign::Add(Entry entry)
{
    // Has to come before the next line, which moves the entry away.
    set.barlines.RemoveBarlinesIn(entry.staff, entry.rect);
    return Append<Entry>(std::move(entry));
}

void CLocMgrKeySign::RecogniseKeySignatures(const BarlineTable& barlines)
{
    std::vector<KeySignatureCandidates> swept(set.StaffCount());
    // The workers write to nothing but the slot of their own staff. Entries are added afterwards
    // in staff order, so the result does not depend on the timing of the threads.
    ShareWork(set.StaffCount(), [&](int staff) { swept[staff] = SweptInPlace(set.StaffData(staff), barlines[staff]); });
    for (int staff = 0; staff < set.StaffCount(); ++staff) {
        for (const KeySignatureCandidate& candidate : swept[staff])
            if (candidate.kind != KeyAccidental::Natural)
                AddOrReplace(staff, candidate.kind == KeyAccidental::Flat, RectsOf(candidate));
        // Naturals wait until the sharps and flats of the staff are in the list, because they are
        // attached to the key behind them and rejected where they lie on one.
        for (const KeySignatureCandidate& candidate : swept[staff])
            if (candidate.kind == KeyAccidental::Natural && !AreNaturalsOfChord(staff, candidate))
                MergeNaturals(staff, RectsOf(candidate));
    }
}

/// Whether they stand right before a head. A new key or time may be as close behind them.
bool CLocMgrKeySign::AreNaturalsOfChord(int staff, const KeySignatureCandidate& naturals) const
{
    const StaveParams& context = set.StaffData(staff).context;
    const XYWHRect &last = naturals.accidentals.back(),
                   behind{last.Right(), last.y, sizes::WidestGapBeforeTime * context.Space(), last.height};
    const bool isBeforeTime = set.timeSignatures.HasElementAt(RectFromXYWH(behind)) &&
                              !set.timeSignatures.HasElementAt(RectFromXYWH(last)); // a C that was seen in them
    // A time or key right behind is asked for first, because it explains what stands close to the
    // last natural without any head.
    return !isBeforeTime && !Overlaps(behind) &&
           KeySignatureScan(context, *set.engine).BelongsToNote(last, KeyAccidental::Natural);
}

// Returns false when a known entry is preferred to the swept one.
bool CLocMgrKeySign::AddOrReplace(int staff, bool flat, std::vector<CRect> accidentals)
{
    Entry swept(staff, {});
    swept.flat = flat, swept.accidentals = std::move(accidentals);
    for (const CRect& rect : swept.accidentals)
        swept.rect.UnionWith(rect);
    // Backwards, so that a removal does not shift the entries still to be visited.
    for (int i = GetCount() - 1; i >= 0; --i) {
        const Entry& known = EntryAt(i);
        if (known.staff != staff || !RectsOverlap(known.rect, swept.rect))
            continue;
        // A known key of the same kind with at least as many signs stays, unless its surplus
        // stands apart. If three sharps are known and two sure ones are swept, the two win when
        // the third has a wide gap before it. A known key of the other kind gives way whatever its
        // length.
        if (known.flat == flat && known.Count() >= swept.Count() &&
            !(known.Count() > swept.Count() && swept.IsSure() && HasGapBehind(known, swept.Count())))
            return false;
        RemoveAt(i);
    }
    Add(std::move(swept));
    return true;
}

bool CLocMgrKeySign::MergeNaturals(int staff, std::vector<CRect> naturals)
{
    // Relies on the naturals being in order from left to right, as only the outer two are looked
    // at.
    const CRect bounds = BoundsOf(naturals.front(), naturals.back());
    Entry* key = nullptr;
    for (int i = 0; i < GetCount(); ++i) {
        Entry& known = EntryAt(i);
        if (known.staff != staff)
            continue;
        // For widths of 40 and 20, an overlap of 6 gives 300 and rejects the naturals, while 5
        // gives 250 and does not. The loop changes no entry, so a rejection leaves the list as it
        // was.
        if (PerMille(HorizontalOverlap(RectToXYWH(bounds), RectToXYWH(known.rect)),
                     std::min(bounds.Width(), known.rect.Width())) > NaturalsOnKeyPerMille)
            return false;
        if (known.rect.left >= bounds.left &&
            known.rect.left - bounds.right < WidestGapBehindNaturals * set.Staves()[staff].space)
            key = &known;
    }
    // Naturals without a key behind them get an entry with no accidentals, which stands for a
    // change to no signs at all.
    if (!key)
        key = &Append<Entry>(staff, bounds);
    for (const CRect& rect : naturals) {
        key->naturals.push_back(rect);
        key->rect.UnionWith(rect);
    }
    return true;
}

void CLocMgrKeySign::RemoveNotesUnderKeySignatures()
{
    for (int i = 0; i < GetCount(); ++i) {
        const Entry& entry = EntryAt(i);
        // Goes sign by sign instead of by the whole rectangle, which also spans the gaps between
        // signs and between naturals and key.
        for (const std::vector<CRect>* rects : {&entry.accidentals, &entry.naturals})
            for (const CRect& rect : *rects)
                set.RemoveStemsUnder(entry.staff, rect);
    }
}

bool CLocMgrKeySign::IsOfNoNote(const Entry& entry) const
{
    // Even sure signs need space behind them when the other staves of the system show no change at
    // that place.
    return (entry.IsSure() && !ChangesAlone(entry)) || HasSpaceBehind(entry);
}

bool CLocMgrKeySign::HasSpaceBehind(const Entry& entry) const
{
    return KeySignatureScan(set.StaffData(entry.staff).context, *set.engine).HasSpaceBehind(entry.rect);
}

void CLocMgrKeySign::MarkRepeatedKeys()
{
    const StartKeys read(set, *this);
    const std::vector<StaffRange> systems = set.Staves().Systems();
    for (int staff = 0; staff < set.StaffCount(); ++staff) {
        Entry* const key = read.EntryOf(staff);
        if (!key || key->Count() < 2) // Several lines may well begin with a note that has an accidental.
            continue;
        const StaffRange own = set.SystemOfStaff(staff);
        const auto hasIt = [&](const StaffRange& system) {
            return system.Count() == own.Count() && read.FifthsOf(system.first + staff - own.first) == key->Fifths();
        };
        const int count = int(std::count_if(systems.begin(), systems.end(), hasIt)); // with its own
        // Three of five systems are enough, as 6 > 5, but three of six are not. A shorter key in
        // the same row does not count.
        key->isRepeated = count >= 3 && 2 * count > int(systems.size());
    }
}

void CLocMgrKeySign::DropKeySignaturesOnNotes()
{
    // Has to count before anything is dropped, as the entries on other lines are the evidence.
    MarkRepeatedKeys();
    // Tight print leaves less than a space behind a real key signature; but then the other staves have one too.
    std::vector<const TLocMgrData*> lonely;
    for (const auto& record : records) {
        const StaffRange system = set.SystemOfStaff(record->staff);
        const auto isInSystem = [&](const auto& other) { return system.Contains(other->staff); };
        // The count includes the record itself, so 1 means that no other staff of the system has
        // an entry. It is taken before the removal below, which would change it.
        if (system.Count() > 1 && std::count_if(records.begin(), records.end(), isInSystem) == 1)
            lonely.push_back(record.get());
    }
    RemoveIf([&](const TLocMgrData& record) {
        const StaffLocData& staff = set.StaffData(record.staff);
        XYWHRect reach = RectToXYWH(record.rect);
        // With a space of 20, a lonely key is tested against notes up to 20 behind it, others up
        // to 10.
        reach.width += staff.context.Space() / (std::count(lonely.begin(), lonely.end(), &record) ? 1 : 2);
        const auto isThere = [&](const CLocStem& stem) {
            return RectIntersectionArea(reach, RectToXYWH(stem.notesRect)) > 0;
        };
        const auto& entry = static_cast<const Entry&>(record);
        // A change on one staff alone must prove itself by the space behind it, with or without a
        // stem nearby. Others are in doubt only if the notes of a stem reach into the box, and
        // then being sure or having space behind saves them.
        return ChangesAlone(entry) ? !HasSpaceBehind(entry)
                                   : std::any_of(staff.stems.begin(), staff.stems.end(), isThere) && !IsOfNoNote(entry);
    });
}

/// Within a line, a key changes on all staves at once. Only the accidentals of a chord stand on one of them.
bool CLocMgrKeySign::ChangesAlone(const Entry& entry) const
{
    constexpr int WidestShift = 2; // spaces
    const StaffRecord& staff = set.Staves()[entry.staff];
    const StaffRange system = set.SystemOfStaff(entry.staff);
    // With a space of 10, an entry on another staff that begins 18 further left or right still
    // counts as the same change, and one at 21 does not. Systems of one staff and keys at the
    // start of a line are exempt.
    return system.Count() > 1 && entry.rect.left >= staff.xStart + LatestStart * staff.space &&
           std::none_of(records.begin(), records.end(), [&](const auto& other) {
               return other->staff != entry.staff && system.Contains(other->staff) &&
                      std::abs(other->rect.left - entry.rect.left) <= WidestShift * staff.space;
           });
}

void CLocMgrKeySign::DropUnannouncedChanges()
{
    const StartKeys read(set, *this);
    // The sign of the sum tells whether sharps or flats prevail on the page. Four lines with 2
    // sharps give 8, so a single flat within a line gives -8 and comes under suspicion; with a sum
    // of 0 nothing is dropped.
    int sum = 0;
    for (int staff = 0; staff < set.StaffCount(); ++staff)
        sum += read.FifthsOf(staff);
    RemoveIf([&](const TLocMgrData& record) {
        const auto& entry = static_cast<const Entry&>(record);
        CRect behind = entry.rect;
        behind.Offset(sizes::WidestGapBeforeTime * set.Staves()[entry.staff].space, 0);
        // Start keys are spared, which also keeps the pointers in the snapshot valid during the
        // removal.
        return &entry != read.EntryOf(entry.staff) && entry.SignCount() == 1 && entry.Fifths() * sum < 0 &&
               set.SystemOfStaff(entry.staff).Count() == 1 && !set.timeSignatures.HasElementAt(behind) &&
               !IsOfNoNote(entry);
    });
}

void CLocMgrKeySign::CompleteWornKeys()
{
    DropUnannouncedChanges();
    // Built after the drop, since a stray change within a line would stop LikelyFifths from
    // comparing the systems on either side of it.
    const StartKeys read(set, *this);
    // Worked out for all staves before any entry is altered; otherwise keys filled in below would
    // vote for the next ones.
    std::vector<int> likely;
    for (int staff = 0; staff < set.StaffCount(); ++staff)
        likely.push_back(set.Staves()[staff].LineCount() == 5 ? read.LikelyFifths(staff) : read.FifthsOf(staff));
    for (int staff = 0; staff < set.StaffCount(); ++staff) {
        const StaffRecord& lines = set.Staves()[staff];
        const Entry* own = read.EntryOf(staff);
        // If the likely key of three signs ends at least 80 from the start wherever it was read,
        // and this one of two ends at 70 with bare lines behind, the shorter key is real and
        // stays.
        const auto isWhole = [&] { // Nothing stands where a longer one would end.
            return own->rect.right - lines.xStart < read.WidthsOf(likely[staff]).first &&
                   IsBareBehind(staff, own->rect.right, WidestGapInKey);
        };
        // A staff without an entry is left alone if bare lines follow its clef. Where no clef was
        // read, LacksKeyAtStart gives false and the key is filled in.
        if (likely[staff] == read.FifthsOf(staff) || (own ? isWhole() : LacksKeyAtStart(staff)))
            continue;
        const int left = lines.xStart + WidthOfClef * lines.space;
        // An existing entry keeps its rectangle. A new one gets a narrow box where a clef would
        // end, which is early enough to count as a start key in ShowsKeyAtStart.
        Entry& entry = read.EntryOf(staff)
                           ? *read.EntryOf(staff)
                           : Append<Entry>(staff, CRect(left, lines.First().Top(), left + lines.space / 2,
                                                        lines.First().Bottom()));
        entry.flat = likely[staff] < 0;
        // The likely key is longer than the one read, so this adds signs behind the known ones and
        // keeps their places.
        entry.accidentals.resize(std::abs(likely[staff])); // where they stand is not known
        // What is left of a worn sign may look like a rest.
        const int end = lines.xStart + read.WidthsOf(likely[staff]).end;
        set.rests.RemoveIf([&](const TLocMgrData& rest) { return rest.staff == staff && rest.rect.Center().x < end; });
    }
}

bool CLocMgrKeySign::ShowsKeyAtStart(const StaffRange& system) const
{
    // One staff is enough, and an entry with naturals alone counts too.
    return std::any_of(records.begin(), records.end(), [&](const auto& key) {
        const StaffRecord& staff = set.Staves()[key->staff];
        return system.Contains(key->staff) && key->rect.left < staff.xStart + LatestStart * staff.space;
    });
}

/// Whether a staff has nothing but its lines behind a column, where the first or the next sign of a key would stand.
bool CLocMgrKeySign::IsBareBehind(int staff, int x, double width) const
{
    const StaveParams& context = set.StaffData(staff).context;
    const int s = context.Space();
    const StaffSegment lines = context.LinesAt(x);
    // Reaches a space above and below the staff, because signs of a key may stick out of the
    // lines.
    CRect place(x, lines.Top() - s, x + int(width * s), lines.Bottom() + s);
    // A time signature is no sign of a key, so the box is narrowed column by column until it holds
    // none.
    while (place.Width() > 0 && set.timeSignatures.HasElementAt(place))
        --place.right;
    const Profile ink = set.UnerasedImage().Columns(place);
    // The fullest column decides. With a space of 18 and lines that sum to 10, up to 22 pixels of
    // ink still pass as bare, which leaves room for specks and uneven lines.
    return ink.max <= context.LineSum() + s * 2 / 3;
}

/// Whether the staff begins with a clef that no sign follows, as far as the first one of any key reaches on the page.
bool CLocMgrKeySign::LacksKeyAtStart(int staff) const
{
    const StaffRecord& lines = set.Staves()[staff];
    for (int i = 0; i < set.clefs.GetCount(); ++i)
        if (const TLocMgrData& clef = set.clefs.GetAt(i); clef.staff == staff && !(clef.value & ClefCode::Change)) {
            // A fifth of a space keeps the edge of the clef out of the box.
            const int from = clef.rect.right + lines.space / 5;
            int end = from + int(WidestGapBehindClef * lines.space);
            // Distances are carried over from the start of each staff: a first sign ending at 165
            // on a staff that starts at 100 moves the end to 185 on one that starts at 120.
            // Entries with naturals alone have no first sign and are passed over.
            for (int key = 0; key < GetCount(); ++key) {
                const Entry& entry = EntryAt(key);
                const StaffRecord& other = set.Staves()[entry.staff];
                if (!entry.accidentals.empty() && entry.rect.left < other.xStart + LatestStart * other.space)
                    end = std::max(end, lines.xStart + entry.accidentals[0].right - other.xStart);
            }
            return IsBareBehind(staff, from, double(end - from) / lines.space);
        }
    return false;
}

/// Some printers change to C without naturals. Then a line shows no key, while the line before it does. So may a line
/// that has lost its key, or a lead sheet that shows it only once.
bool CLocMgrKeySign::EndsKeyAt(const std::vector<StaffRange>& systems, size_t index) const
{
    const auto shows = [&](const StaffRange& system) { return ShowsKeyAtStart(system); };
    // The first test also guards the access to the line before.
    if (index == 0 || shows(systems[index]) || !shows(systems[index - 1]))
        return false;
    const StaffRange& system = systems[index];
    const auto here = systems.begin() + index;
    const bool isRepeated = index >= 2 && shows(systems[index - 2]);
    int lacking = 0;
    for (int staff = system.first; staff < system.end; ++staff)
        lacking += LacksKeyAtStart(staff);
    // More than half of the staves must be visibly bare: both of two, or two of three. One staff
    // alone also needs a second line with the key before it, or the end of a section.
    if ((isRepeated || system.Count() >= 2 || set.barlines.ClosesSection(systems[index - 1].first)) &&
        2 * lacking > system.Count())
        return true;
    // Without bare staves, the pattern of the page can decide: if systems 0 to 2 of five show a
    // key and 3 and 4 do not, the key ends at 3. A single last line is not enough.
    return systems.size() - index >= 2 && systems.size() >= 4 && system.Count() >= 2 &&
           std::all_of(systems.begin(), here, shows) && std::none_of(here, systems.end(), shows);
}

/// A key that the next line no longer shows has ended at the last double barline of this one, if it has any.
void CLocMgrKeySign::EndKeyWithin(const StaffRange& system, CScoreBuilder& builder, int cursor) const
{
    const StaffRecord& first = set.Staves()[system.first];
    int last = 0;
    // Barlines are stored relative to the start of the staff's first line, hence the added x.
    // Those of the first staff speak for the system, and the rightmost one wins; 0 means that none
    // was found.
    for (int i = 0; i < set.barlines.GetCount(); ++i)
        if (const CLocMgrBarline::Record& barline = set.barlines.BarlineAt(i);
            !barline.markerOnly && barline.staff == system.first &&
            BarlineStyle(barline.value) != BarlineStyle::Single &&
            BarlineStyle(barline.value) != BarlineStyle::StartRepeat)
            last = std::max(last, first.First().x + barline.rect.left);
    const auto isBehind = [&](const auto& key) { return system.Contains(key->staff) && key->rect.right > last; };
    // A key that reaches beyond the barline already says what holds there. If too little room is
    // left behind the barline, no change is placed in this line, and EmitAll puts it at the start
    // of the next.
    if (last == 0 || first.xEnd - last < sizes::WidestCourtesySigns * first.space ||
        std::any_of(records.begin(), records.end(), isBehind))
        return;
    for (int staff = system.first; staff < system.end; ++staff)
        if (builder.SetCursorToStaff(cursor, staff))
            builder.AddKeySignature(
                cursor, {last + first.space, first.First().Top(), last + 2 * first.space, first.First().Bottom()},
                CKeySignatureChunk::Sharps, 0);
}

void CLocMgrKeySign::EmitAll(CScoreBuilder& builder, int cursor)
{
    CLocMgr::EmitAll(builder, cursor);
    const std::vector<StaffRange> systems = set.Staves().Systems();
    for (size_t i = 0; i < systems.size(); ++i) {
        // A line that may begin a piece gets an explicit key without signs, so that the key of the
        // piece before it does not run on.
        const bool mayBeginPiece =
            i == 0 || (set.barlines.ClosesSection(systems[i - 1].first) && ShowsKeyAtStart(systems[i - 1]));
        const bool isOver = EndsKeyAt(systems, i);
        if (isOver)
            EndKeyWithin(systems[i - 1], builder, cursor);
        if ((!mayBeginPiece && !isOver) || ShowsKeyAtStart(systems[i]))
            continue;
        for (int staff = systems[i].first; staff < systems[i].end; ++staff) {
            const StaffRecord& lines = set.Staves()[staff];
            const CRect header(lines.xStart, lines.First().Top(), lines.xStart + LatestStart * lines.space,
                               lines.First().Bottom());
            // A mere possible beginning needs a time signature in the header as proof, while a key
            // that is over needs none.
            if ((isOver || set.timeSignatures.HasEntryInColumn(staff, header)) &&
                builder.SetCursorToStaff(cursor, staff))
                builder.AddKeySignature(cursor, {header.left, header.top, header.left + lines.space, header.bottom},
                                        CKeySignatureChunk::Sharps, 0);
        }
    }
}

void CLocMgrKeySign::EmitSymbol(int index, CScoreBuilder& builder, int cursor)
{
    const Entry& key = EntryAt(index);
    CRect place = key.rect;
    // A positive holdsFrom moves the key to a column one pixel wide there; top and bottom stay as
    // read.
    if (key.holdsFrom > 0)
        place.left = key.holdsFrom, place.right = key.holdsFrom + 1;
    builder.AddKeySignature(cursor, place, key.flat ? CKeySignatureChunk::Flats : CKeySignatureChunk::Sharps,
                            key.Count());
}

} // namespace vx
