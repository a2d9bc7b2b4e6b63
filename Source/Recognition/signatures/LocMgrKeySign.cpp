#include "Recognition/signatures/LocMgrKeySign.h"

#include "Recognition/builder/ScoreBuilder.h"
#include "Recognition/localisation/LocMgrSet.h"
#include "Recognition/signatures/KeySignatureRecognizer.h"
#include "Score/Chunks/Signs/KeySignatureChunk.h"

namespace vx {

namespace {

using Entry = CLocMgrKeySign::KeySignatureEntry;

constexpr int NaturalsOnKeyPerMille = 250; // of the narrower one: they are its accidentals, misread

// In spaces
constexpr int WidestGapBehindNaturals = 3, WidestGapBeforeKey = 2;
constexpr int WidthOfClef = 4; // for one that has not been read

std::vector<CRect> RectsOf(const KeySignatureCandidate& candidate)
{
    std::vector<CRect> rects;
    std::transform(candidate.accidentals.begin(), candidate.accidentals.end(), std::back_inserter(rects), RectFromXYWH);
    return rects;
}

/// Whether the accidentals behind so many stand clearly apart from those, and so belong to notes.
bool HasGapBehind(const Entry& entry, int count)
{
    const auto gap = [&](int i) { return entry.accidentals[i + 1].left - entry.accidentals[i].right; };
    int widest = 0;
    for (int i = 0; i + 1 < count; ++i)
        widest = std::max(widest, gap(i));
    return gap(count - 1) > 2 * widest + entry.accidentals[0].Width() / 4;
}

/// The candidates of the sweep that stand behind the start of the staff, a barline, a clef or one another: the
/// accidentals of a chord may look just like them.
KeySignatureCandidates SweptInPlace(const StaffLocData& staff, const BarlineRow& barlines)
{
    const int s = staff.context.Space();
    std::vector<int> ends{staff.context.record->xStart + WidthOfClef * s};
    for (const BarlineEntry& barline : barlines)
        ends.push_back(barline.x1);
    for (int i = 0; i < staff.owner.clefs.GetCount(); ++i)
        if (const CLocMgr::TLocMgrData& clef = staff.owner.clefs.GetAt(i); clef.staff == staff.staffIndex)
            ends.push_back(clef.rect.right);

    KeySignatureCandidates all = SweepKeySignatures(staff), inPlace;
    std::sort(all.begin(), all.end(),
              [](const auto& a, const auto& b) { return a.accidentals[0].x < b.accidentals[0].x; });
    for (KeySignatureCandidate& candidate : all) {
        const XYWHRect bounds = candidate.CandidateBounds();
        const auto follows = [&](int end) { return bounds.x > end - s && bounds.x < end + WidestGapBeforeKey * s; };
        if (std::any_of(ends.begin(), ends.end(), follows)) {
            ends.push_back(bounds.Right());
            inPlace.push_back(std::move(candidate));
        }
    }
    return inPlace;
}

} // namespace

Entry& CLocMgrKeySign::Add(Entry entry)
{
    set.barlines.RemoveBarlinesIn(entry.staff, entry.rect);
    return Append<Entry>(std::move(entry));
}

void CLocMgrKeySign::RecogniseKeySignatures(const BarlineTable& barlines)
{
    for (int staff = 0; staff < set.StaffCount(); ++staff) {
        const KeySignatureCandidates candidates = SweptInPlace(set.StaffData(staff), barlines[staff]);
        for (const KeySignatureCandidate& candidate : candidates)
            if (candidate.kind != KeyAccidental::Natural)
                AddOrReplace(staff, candidate.kind == KeyAccidental::Flat, RectsOf(candidate));
        for (const KeySignatureCandidate& candidate : candidates)
            if (candidate.kind == KeyAccidental::Natural)
                MergeNaturals(staff, RectsOf(candidate));
    }
}

bool CLocMgrKeySign::AddOrReplace(int staff, bool flat, std::vector<CRect> accidentals)
{
    Entry swept(staff, {});
    swept.flat = flat, swept.accidentals = std::move(accidentals);
    for (const CRect& rect : swept.accidentals)
        swept.rect.UnionWith(rect);
    for (int i = GetCount() - 1; i >= 0; --i) {
        const Entry& known = EntryAt(i);
        if (known.staff != staff || !RectsOverlap(known.rect, swept.rect))
            continue;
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
    const CRect bounds = BoundsOf(naturals.front(), naturals.back());
    Entry* key = nullptr;
    for (int i = 0; i < GetCount(); ++i) {
        Entry& known = EntryAt(i);
        if (known.staff != staff)
            continue;
        if (PerMille(HorizontalOverlap(RectToXYWH(bounds), RectToXYWH(known.rect)),
                     std::min(bounds.Width(), known.rect.Width())) > NaturalsOnKeyPerMille)
            return false;
        if (known.rect.left >= bounds.left &&
            known.rect.left - bounds.right < WidestGapBehindNaturals * set.Staves()[staff].space)
            key = &known;
    }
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
        for (const std::vector<CRect>* rects : {&entry.accidentals, &entry.naturals})
            for (const CRect& rect : *rects)
                set.RemoveStemsUnder(entry.staff, rect);
    }
}

void CLocMgrKeySign::DropKeySignaturesOnNotes()
{
    // Tight print leaves less than a space behind a real key signature; but then the other staves have one too.
    std::vector<const TLocMgrData*> lonely;
    for (const auto& record : records) {
        const StaffRange system = set.SystemOfStaff(record->staff);
        const auto isInSystem = [&](const auto& other) { return system.Contains(other->staff); };
        if (system.Count() > 1 && std::count_if(records.begin(), records.end(), isInSystem) == 1)
            lonely.push_back(record.get());
    }
    RemoveIf([&](const TLocMgrData& record) {
        const StaffLocData& staff = set.StaffData(record.staff);
        XYWHRect reach = RectToXYWH(record.rect);
        reach.width += staff.context.Space() / (std::count(lonely.begin(), lonely.end(), &record) ? 1 : 2);
        const auto isThere = [&](const CLocStem& stem) {
            return RectIntersectionArea(reach, RectToXYWH(stem.notesRect)) > 0;
        };
        return !static_cast<const Entry&>(record).IsSure() &&
               std::any_of(staff.stems.begin(), staff.stems.end(), isThere);
    });
}

void CLocMgrKeySign::EmitSymbol(int index, CScoreBuilder& builder, int cursor)
{
    const Entry& key = EntryAt(index);
    builder.AddKeySignature(cursor, key.rect, key.flat ? CKeySignatureChunk::Flats : CKeySignatureChunk::Sharps,
                            key.Count());
}

} // namespace vx
