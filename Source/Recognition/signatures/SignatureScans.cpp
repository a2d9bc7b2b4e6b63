#include "Recognition/signatures/SignatureScans.h"

#include "Framework/Threads/SharedWork.h"
#include "Recognition/SignSizes.h"
#include "Recognition/localisation/LocMgrSet.h"
#include "Recognition/signatures/KeySignatureScan.h"
#include "Recognition/signatures/TimeSignatureScan.h"

#include <functional>
#include <utility>

namespace vx {

namespace {

using Entry = CLocMgrKeySign::KeySignatureEntry;
using Row = std::vector<XYWHRect>;

// In spaces, up to the first stroke of a signature
constexpr double WidestGapAfterClef = 2.5, WidestGapAfterBarline = 2, WidestGapAfterNaturals = 2;
constexpr double WidthOfUnreadClef = 3.5;
constexpr int WidestBeforeBarline = 8;
constexpr double WidestGapBeforeBarline = 1.3;

/// What has been read in a system.
struct SystemSignatures
{
    std::vector<Entry> keys;
    std::vector<std::vector<ScannedTime>> times; ///< one for each staff
};

/// Reads the key signatures of one staff from left to right, and keeps track of the key and the clef in force.
class StaffKeys
{
public:
    StaffKeys(const CLocMgrSet& set, int staffIndex, const SystemSignatures& read)
        : set(set), read(read), staffIndex(staffIndex), staff(set.StaffData(staffIndex).context),
          reader(staff, *set.engine), s(staff.Space())
    {}

    bool TakesKeys() const { return staff.LineCount() == 5; }

    Entry AtStart()
    {
        const int xStart = staff.record->xStart;
        if (const CLocMgr::TLocMgrData* first = ClefBetween(xStart, xStart + 2 * s + s / 2);
            first && !(first->value & ClefCode::Change)) {
            clef = first->value;
            return Read(Starts(first->rect.right - s / 4, WidestGapAfterClef), true);
        }
        // The key itself tells the clef.
        Entry best(staffIndex, {});
        for (const int kind : {ClefCode::Treble, ClefCode::Bass, ClefCode::Alto}) {
            const int known = std::exchange(clef, kind);
            if (Entry entry = Read(Starts(xStart + 2 * s, WidthOfUnreadClef), true); entry.Count() > best.Count())
                best = std::move(entry);
            else
                clef = known;
        }
        return best;
    }

    Entry FindSignatureChange(const BarlineEntry& barline)
    {
        if (barline.x0 < lastEnd) // a stroke of the last signature
            return {staffIndex, {}};
        int x = barline.x1;
        if (barline.Width() > s) // repeat dots may follow
            x += s / 2;
        const CLocMgr::TLocMgrData* change = ClefBetween(x, x + 2 * s);
        Entry entry(staffIndex, {});
        if (change && change->rect.left - x >= s) // The new key may stand before the new clef, as the old one has it.
            entry = Read({x, change->rect.left}, false);
        if (const CLocMgr::TLocMgrData* last = ClefBetween(0, x + 2 * s))
            clef = last->value & ClefCode::KindBits;
        if (entry.SignCount() == 0)
            entry = Read(Starts(change ? change->rect.right : x, WidestGapAfterBarline), false);
        // On a staff alone, a single accidental that takes something back must come with its naturals, before a new
        // time, or farther from the next note than those of notes do.
        const bool addsToKey = entry.Fifths() * fifths >= 0 && entry.Count() > std::abs(fifths);
        const int cancelled = std::abs(fifths) - (entry.Fifths() * fifths > 0 ? entry.Count() : 0);
        const bool isAnnounced = 2 * int(entry.naturals.size()) >= cancelled || entry.Count() > 1 ||
                                 set.SystemOfStaff(staffIndex).Count() > 1 || HasSignBehind(entry.rect) ||
                                 reader.HasSpaceBehind(entry.rect);
        // A new section may repeat the key in force.
        const bool isRepeated = entry.Count() > 0 && (entry.IsSure() || set.SystemOfStaff(staffIndex).Count() > 1 ||
                                                      HasSignBehind(entry.rect) || reader.HasSpaceBehind(entry.rect));
        if ((entry.Fifths() == fifths && !isRepeated) || !(addsToKey || isAnnounced))
            return {staffIndex, {}};
        return entry;
    }

    /// Some engravers set a new key before the double barline or the repeat from which it holds. No note stands
    /// between, and so the signs are none of a note.
    Entry FindSignatureBefore(const BarlineEntry& barline)
    {
        Entry best(staffIndex, {});
        if (barline.Width() <= 3 * set.Image().Scale().unit + 1) // a single one, with its margins
            return best;
        const int behind = clef; // which may change there
        if (const CLocMgr::TLocMgrData* last = ClefBetween(0, barline.x0))
            clef = last->value & ClefCode::KindBits;
        for (int width = 1; width <= WidestBeforeBarline; ++width) {
            Entry entry = Read({barline.x0 - width * s, barline.x0 - (width - 1) * s}, false);
            if (entry.SignCount() > best.SignCount() && entry.rect.right <= barline.x0 &&
                entry.rect.right >= barline.x0 - WidestGapBeforeBarline * s)
                best = std::move(entry);
        }
        clef = behind;
        best.holdsFrom = barline.x1;
        return best.Fifths() == fifths ? Entry(staffIndex, {}) : best;
    }

    /// Where a time signature would begin.
    int EndOfSigns(const BarlineEntry& barline) const
    {
        const CLocMgr::TLocMgrData* near = ClefBetween(barline.x0 - s, barline.x1 + 2 * s + s / 2);
        return std::max({barline.x1, near ? near->rect.right : 0, lastEnd});
    }

    void Accept(const Entry& entry) { fifths = entry.Fifths(), lastEnd = entry.rect.right; }

private:
    Span Starts(int x, double gap) const { return {x, x + int(gap * s)}; }

    /// The last one that begins there.
    const CLocMgr::TLocMgrData* ClefBetween(int left, int right) const
    {
        const CLocMgr::TLocMgrData* last = nullptr;
        for (int i = 0; i < set.clefs.GetCount(); ++i)
            if (const auto& found = set.clefs.GetAt(i); found.staff == staffIndex && found.rect.left >= left &&
                                                        found.rect.left < right &&
                                                        (!last || found.rect.left > last->rect.left))
                last = &found;
        return last;
    }

    Row ReadRow(KeyAccidental kind, bool ofFlats, int firstIndex, Span starts) const
    {
        const std::optional<KeyPositions> positions = KeySignaturePositions(clef);
        if (!positions)
            return {};
        Row row = reader.ScanAccidentalRow(kind, ofFlats ? positions->flats : positions->sharps, firstIndex, starts,
                                           ClefCode::IsCClef(clef) || clef == ClefCode::BaritoneF);
        const auto isTimeSignature = [&](const XYWHRect& box) {
            return HasTimeAt({{box.CentreX(), box.y}, CSize(1, box.height)});
        };
        row.erase(std::find_if(row.begin(), row.end(), isTimeSignature), row.end());
        while (!row.empty() && !IsBeforeSignature(row.back(), kind) && reader.BelongsToNote(row.back(), kind)) {
            const XYWHRect ofNote = row.back();
            row.pop_back();
            // The two of a chord stand as close to each other as those of a key.
            if (row.size() == 1 && ofNote.x - row.back().Right() < s / 3)
                row.clear();
        }
        return row;
    }

    bool HasTimeAt(const CRect& rect) const
    {
        const auto isThere = [&](const ScannedTime& time) { return RectsMeet(time.box, rect); };
        return set.timeSignatures.HasElementAt(rect) ||
               std::any_of(read.times.begin(), read.times.end(),
                           [&](const auto& times) { return std::any_of(times.begin(), times.end(), isThere); });
    }

    /// A time or a clef, so close that no note stands between them.
    bool HasSignBehind(const CRect& sign) const
    {
        return HasTimeAt({sign.right, sign.top, sign.right + sizes::WidestGapBeforeTime * s, sign.bottom}) ||
               ClefBetween(sign.right - s / 4, sign.right + s) != nullptr;
    }

    bool IsBeforeSignature(const XYWHRect& last, KeyAccidental kind) const
    {
        if (HasSignBehind(RectFromXYWH(last)))
            return true;
        const Span starts = Starts(last.Right(), WidestGapAfterNaturals);
        return kind == KeyAccidental::Natural && !ScanKeySignature(starts).row.empty();
    }

    /// Those of the key in force that end with its last accidental; at the start of a staff, those of any key.
    Row ScanKeyCancellation(Span starts, bool isStart) const
    {
        Row best;
        for (const bool ofFlats : {false, true})
            for (int first = 0; first < (isStart ? MostKeyAccidentals : std::abs(fifths)); ++first) {
                if (!isStart && ofFlats != (fifths < 0))
                    break;
                Row row = ReadRow(KeyAccidental::Natural, ofFlats, first, starts);
                if (!isStart && int(row.size()) > std::abs(fifths) - first)
                    row.resize(std::abs(fifths) - first);
                if (row.size() > best.size())
                    best = std::move(row);
            }
        return best;
    }

    struct Key
    {
        Row row;
        bool flat = false;
    };

    Key ScanKeySignature(Span starts) const
    {
        const Row sharps = ReadRow(KeyAccidental::Sharp, false, 0, starts),
                  flats = ReadRow(KeyAccidental::Flat, true, 0, starts);
        const bool flatsWin = sharps.empty() || (!flats.empty() && flats[0].x < sharps[0].x);
        return {flatsWin ? flats : sharps, flatsWin};
    }

    Entry Read(Span starts, bool isStart) const
    {
        Key key = ScanKeySignature(starts);
        Row naturals = ScanKeyCancellation(starts, isStart);
        // At one place, a natural may have passed for a flat, and a sharp for a natural.
        if (!naturals.empty() && (key.row.empty() || naturals[0].x < key.row[0].x + (key.flat ? s : -s) / 2))
            key = ScanKeySignature(Starts(naturals.back().Right(), WidestGapAfterNaturals));
        else if (!key.row.empty()) // older print cancels behind the new key
            naturals = isStart ? Row() : ScanKeyCancellation(Starts(key.row.back().Right(), 1), false);
        const auto cancelTooLittle = [&] {
            return isStart ? naturals.size() == 1 && !reader.HasSpaceBehind(RectFromXYWH(naturals[0]))
                           : int(naturals.size()) < (std::abs(fifths) + 1) / 2 + (std::abs(fifths) == 2);
        };
        if (key.row.empty() && cancelTooLittle())
            naturals.clear();

        Entry entry(staffIndex, {});
        entry.flat = key.flat;
        for (const auto& [boxes, rects] : {std::pair(&key.row, &entry.accidentals), {&naturals, &entry.naturals}})
            for (const XYWHRect& box : *boxes) {
                rects->push_back(RectFromXYWH(box));
                entry.rect.UnionWith(rects->back());
            }
        return entry;
    }

    const CLocMgrSet& set;
    const SystemSignatures& read; ///< so far
    const int staffIndex;
    const StaveParams& staff;
    const KeySignatureScan reader;
    const int s;
    int clef = ClefCode::None;
    int fifths = 0;
    int lastEnd = 0; // of the last signature
};

SystemSignatures ReadSystem(const CLocMgrSet& set, const StaffRange& system, const BarlineTable& barlines)
{
    SystemSignatures read;
    std::vector<StaffKeys> staves;
    for (int i = system.first; i < system.end; ++i)
        staves.emplace_back(set, i, read);
    int keyedStaves = 0;
    for (int i = 0; i < system.Count(); ++i)
        keyedStaves += staves[i].TakesKeys() && !set.Staves()[system.first + i].ossiaStaff;

    // An ossia has fewer barlines than its system, and no signs but at its start. It never is the last staff.
    for (size_t barline = 0; barline < barlines[system.end - 1].size(); ++barline) {
        const auto isPassedOver = [&](int i) { return barline > 0 && set.Staves()[system.first + i].ossiaStaff; };
        const auto barlineOf = [&](int i) -> const BarlineEntry& {
            const BarlineRow& row = barlines[system.first + i];
            return isPassedOver(i) ? row.back() : row[barline];
        };
        std::vector<Entry> entries;
        for (int i = 0; i < system.Count(); ++i)
            entries.push_back({system.first + i, {}});
        ShareWork(system.Count(), [&](int i) {
            if (staves[i].TakesKeys() && !isPassedOver(i))
                entries[i] = barline == 0 ? staves[i].AtStart() : staves[i].FindSignatureChange(barlineOf(i));
        });

        const auto countFound = [&] {
            return int(std::count_if(entries.begin(), entries.end(), std::mem_fn(&Entry::SignCount)));
        };
        // Behind the last barline, the next line shows its key itself.
        if (barline > 0 && barline + 1 < barlines[system.end - 1].size() && countFound() == 0)
            for (int i = 0; i < system.Count(); ++i)
                if (staves[i].TakesKeys() && !isPassedOver(i))
                    entries[i] = staves[i].FindSignatureBefore(barlineOf(i));

        // A key changes on all staves at once, the accidentals of notes do not.
        // Nor do those of notes stand at the start of all staves.
        const int found = countFound();
        const bool hasKey = std::any_of(entries.begin(), entries.end(), std::mem_fn(&Entry::Count));
        const bool isOfSystem = (barline == 0 && hasKey) || 2 * found > keyedStaves;
        std::vector<int> ends;
        for (int i = 0; i < system.Count(); ++i) {
            if (entries[i].IsSure() || (isOfSystem && entries[i].SignCount() > 0)) {
                staves[i].Accept(entries[i]);
                read.keys.push_back(std::move(entries[i]));
            }
            ends.push_back(staves[i].EndOfSigns(barlineOf(i)));
        }
        read.times.push_back(FindTimeSignatures(set, system, ends));
    }
    return read;
}

} // namespace

void ScanSignatures(CLocMgrSet& set, const BarlineTable& barlines)
{
    const std::vector<StaffRange> systems = set.Staves().Systems();
    std::vector<SystemSignatures> read =
        ShareResults(int(systems.size()), [&](int system) { return ReadSystem(set, systems[system], barlines); });
    for (size_t system = 0; system < systems.size(); ++system) {
        for (Entry& key : read[system].keys)
            set.keySignatures.Add(std::move(key));
        for (const std::vector<ScannedTime>& times : read[system].times)
            for (size_t i = 0; i < times.size(); ++i)
                set.timeSignatures.AddStaffSignature(i == 0, systems[system].first + int(i), times[i].box,
                                                     times[i].numerator, times[i].denominator);
    }
    set.timeSignatures.RemoveDuplicates();
    set.timeSignatures.DropUpbeats(barlines);
    // The last sharp of a key and the number behind it may have passed for a treble clef.
    set.clefs.RemoveIf([&](const CLocMgr::TLocMgrData& clef) {
        CRect middle = clef.rect;
        middle.Shrink(clef.rect.Width() / 4, 0);
        return clef.value & ClefCode::Change && set.timeSignatures.HasElementAt(middle);
    });
}

} // namespace vx
