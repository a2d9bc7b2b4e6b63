// What joins the notes of an imported file: tremolos, tuplets, ties, slurs and beams.

#include "IO/MusicXML_Import/MusicXMLImport.h"
#include "IO/MusicXML_Import/XmlNumbers.h"
#include "IO/Xml/VXXmlDocument.h"
#include "Score/Chunks/Notes/NoteChunk.h"
#include "Score/Chunks/Notes/StemChunk.h"
#include "Score/Chunks/Notes/TabulatureNoteChunk.h"
#include "Score/Chunks/Spanners/BeamChunkData.h"
#include "Score/Chunks/Spanners/LongTremoloChunkData.h"
#include "Score/Chunks/Spanners/SlurChunkData.h"
#include "Score/Chunks/Spanners/TupletChunkData.h"
#include "Score/Layout/ArcSides.h"
#include "Score/Measure.h"
#include "Score/Staff.h"
#include "Score/System.h"

#include <algorithm>
#include <cstddef>
#include <cstdlib>
#include <iterator>
#include <tuple>
#include <utility>

namespace vx {

using namespace musicxml;

namespace {

std::vector<const Chord*> WithoutGraceNotes(const Voice& voice)
{
    std::vector<const Chord*> chords;
    for (const Chord& chord : voice) {
        if (!chord.IsGrace())
            chords.push_back(&chord);
    }
    return chords;
}

bool StandsIn(const Chord& chord, size_t tuplet)
{
    return std::find(chord.tuplets.begin(), chord.tuplets.end(), tuplet) != chord.tuplets.end();
}

/// Returns the tuplet that the chord still needs to last as long as the file says.
Ratio FindMissingRatio(const Chord& chord, const std::vector<Tuplet>& tuplets)
{
    auto written = static_cast<double>(TimeOfValue(chord.durationCode, chord.dots));
    for (const size_t index : chord.tuplets)
        written = written * tuplets[index].ratio.normal / tuplets[index].ratio.actual;
    return FindRatio(chord.written->IsTremoloPart() ? written / 2 : written, static_cast<double>(chord.length));
}

/// Returns whether one staff has to hold both: they share a beam or a tie, or one is the grace note of the other.
bool AreJoined(const Chord& a, const Chord& b)
{
    const auto isTiedTo = [](const Chord& from, const Chord& to) {
        return std::any_of(from.heads.begin(), from.heads.end(),
                           [&](const Head& head) { return head.startsTie && to.TakesTie(head, from.GetEnd()); });
    };
    const bool hasGrace = a.voice == b.voice && a.onset == b.onset && a.IsGrace() != b.IsGrace();
    return hasGrace || (a.beam && a.beam == b.beam) || isTiedTo(a, b) || isTiedTo(b, a);
}

/// Returns the chord and all that hang together with it; nothing without a chord.
std::vector<Chord*> FindJoined(const std::vector<Chord*>& chords, const Chord* first)
{
    std::vector<Chord*> joined;
    std::copy_if(chords.begin(), chords.end(), std::back_inserter(joined),
                 [&](const Chord* chord) { return chord == first; });
    for (size_t i = 0; i < joined.size(); ++i) {
        for (Chord* chord : chords) {
            if (AreJoined(*joined[i], *chord) && std::find(joined.begin(), joined.end(), chord) == joined.end())
                joined.push_back(chord);
        }
    }
    return joined;
}

/// Returns how many of them are shown elsewhere than on that staff.
size_t CountShownBeside(int staff, const std::vector<Chord*>& chords)
{
    return std::count_if(chords.begin(), chords.end(), [&](const Chord* chord) {
        return std::any_of(chord->heads.begin(), chord->heads.end(),
                           [&](const Head& head) { return head.staff != staff; });
    });
}

/// Returns what stands on the staff for a head; nothing when there was no place for it.
CNoteBaseChunk* WrittenNote(const Head& head)
{
    return head.number != nullptr ? static_cast<CNoteBaseChunk*>(head.number) : head.written;
}

/// On a tablature the ties of the second voice lie below.
bool TieLiesBelowNote(const Head& head)
{
    return head.written != nullptr ? TieLiesBelow(*head.written) : head.number->GetVoice() != 0;
}

bool StopsSlur(const CVXXmlElement& note, int number)
{
    for (const CVXXmlElement& notations : note) {
        for (const CVXXmlElement& slur : notations) {
            if (notations.name == "notations" && slur.name == "slur" && slur.GetAttribute("type") == "stop" &&
                ReadNumber(slur.GetAttribute("number")).value_or(1) == number)
                return true;
        }
    }
    return false;
}

/// Returns whether there was one.
bool DropSlurStart(Chord& chord, int number)
{
    const auto start = std::find_if(chord.slurs.begin(), chord.slurs.end(), [&](const SpannerEnd& end) {
        return end.type == SpannerEnd::Start && end.number == number;
    });
    if (start == chord.slurs.end())
        return false;
    chord.slurs.erase(start);
    return true;
}

/// What decides whether a slur is on one staff.
struct SlurEnds
{
    const Chord* first;
    const Chord* last;
    int staffBefore; ///< Where it begins in an earlier measure.
    int staffBehind; ///< Where it ends in a later one.

    int GetStart() const { return first != nullptr ? first->staff : staffBefore; }
    int GetEnd() const { return last != nullptr ? last->staff : staffBehind; }
};

std::ptrdiff_t CountParted(const std::vector<SlurEnds>& slurs)
{
    return std::count_if(slurs.begin(), slurs.end(),
                         [](const SlurEnds& slur) { return slur.GetStart() != slur.GetEnd(); });
}

/// Returns whether the staff holds more of a voice than the guests that have come to it.
bool HasVoiceBeside(const std::vector<Chord>& chords, int staff, int voice, const std::vector<Chord*>& guests)
{
    return std::any_of(chords.begin(), chords.end(), [&](const Chord& chord) {
        return chord.staff == staff && chord.voice == voice &&
               std::find(guests.begin(), guests.end(), &chord) == guests.end();
    });
}

bool AreOnOneStaff(const std::vector<CDurationChunk*>& stems)
{
    return std::all_of(stems.begin(), stems.end(), [](const CDurationChunk* stem) { return stem->IsAllOnOwnStaff(); });
}

void TurnStemsByNotes(const std::vector<CDurationChunk*>& stems)
{
    int32_t highest = 0;
    int32_t lowest = INT32_MAX;
    for (const CDurationChunk* stem : stems) {
        highest = std::max(highest, stem->GetTopNotePosition());
        lowest = std::min(lowest, stem->GetBottomNotePosition());
    }
    for (CDurationChunk* chunk : stems) {
        if (auto* stem = dynamic_cast<CStemChunk*>(chunk))
            stem->SetStemLength(std::abs(stem->GetStoredLength()) *
                                (highest + lowest < 2 * NotePositionAt(4) ? 1 : -1));
    }
}

} // namespace

void MusicXMLImporter::WriteTremolos(const Voice& voice)
{
    const std::vector<const Chord*> chords = WithoutGraceNotes(voice);
    for (size_t i = 1; i < chords.size(); ++i) {
        auto* first = dynamic_cast<CStemChunk*>(chords[i - 1]->written);
        auto* second = dynamic_cast<CStemChunk*>(chords[i]->written);
        if (chords[i - 1]->tremoloType != "start" || chords[i]->tremoloType != "stop" || first == nullptr ||
            second == nullptr || first->FindTremoloPartnerCandidate() != second || chords[i]->beam)
            continue;
        if (CLongTremoloChunkData* tremolo = CLongTremoloChunkData::CreateWithUndo(*transaction, *first, *second))
            tremolo->SetProperty(CLongTremoloChunkData::Strokes, chords[i]->tremoloStrokes);
    }
}

// Tuplets

/// First those of the file; where one goes on in another staff, it is hidden there. Then hidden ones over all that
/// would still be too long or too short.
void MusicXMLImporter::WriteTuplets(const Voice& voice)
{
    const std::vector<const Chord*> chords = WithoutGraceNotes(voice);
    for (size_t first = 0; first < chords.size(); ++first) {
        for (const size_t index : chords[first]->tuplets) {
            if (first > 0 && StandsIn(*chords[first - 1], index))
                continue;
            size_t last = first;
            while (last + 1 < chords.size() && StandsIn(*chords[last + 1], index))
                ++last;
            WriteTuplet(*chords[first], *chords[last], measure.tuplets[index]);
            measure.tuplets[index].hidden = true;
        }
    }

    for (size_t first = 0, end = 0; first < chords.size(); first = end) {
        const Ratio ratio = FindMissingRatio(*chords[first], measure.tuplets);
        do
            ++end;
        while (ratio.Scales() && end < chords.size() && chords[end]->tuplets == chords[first]->tuplets &&
               FindMissingRatio(*chords[end], measure.tuplets) == ratio);
        if (ratio.Scales())
            WriteTuplet(*chords[first], *chords[end - 1], {ratio, true});
    }
}

void MusicXMLImporter::WriteTuplet(const Chord& first, const Chord& last, Tuplet tuplet)
{
    CMeasure* target = first.written->GetMeasure();
    CTupletChunkData& written = CreateTuplet(*transaction, {target, first.written->GetPosition() - 1},
                                             {target, last.written->GetPosition() + 1});
    const auto [actual, normal] = tuplet.ratio;
    written.SetVoice(first.written->GetVoice());
    written.SetHidden(tuplet.hidden || (first.hidden && last.hidden));
    const std::string text = std::to_string(actual) + (tuplet.showsBothNumbers ? ":" + std::to_string(normal) : "");
    written.SetRatio(actual, normal, text);
    if (!written.IsHidden())
        ++(tuplet.hasBracket ? bracketedTuplets : plainTuplets);
    if (tuplet.below && tuplet.hasBracket) // A number alone stands at the beam.
        symbolsBelow[&written] = *tuplet.below;
}

// Ties

/// Many files only say where a tie begins. It ends at the next note of its pitch, in its own voice if there is one.
void MusicXMLImporter::FindTieEnds()
{
    struct Start
    {
        const Head* head;
        int voice;
        int staff;
        Time end;
        bool crossesBarline;
    };
    std::vector<Start> starts;
    for (const PendingTie& tie : current.pendingTies)
        starts.push_back({&tie.head, tie.voice, tie.staff, tie.end, true});
    for (const Chord& chord : measure.chords) {
        for (const Head& head : chord.heads) {
            if (head.startsTie)
                starts.push_back({&head, chord.voice, chord.staff, chord.GetEnd(), false});
        }
    }

    const auto takeStart = [&](const Chord& chord, const Head& head, bool ofOwnVoice) {
        const auto found = std::find_if(starts.begin(), starts.end(), [&](const Start& start) {
            // Behind a barline it needs no accidental, and some files forget that it has the old one.
            const bool keepsPitch = head.GetKey() == start.head->GetKey() ||
                                    (start.crossesBarline && head.step == start.head->step && head.accidental == 0);
            return start.end == chord.onset && start.head != &head && keepsPitch &&
                   (start.voice == chord.voice || !ofOwnVoice) && (start.staff == chord.staff || head.stopsTie);
        });
        if (found == starts.end())
            return false;
        starts.erase(found);
        return true;
    };
    for (const Chord& chord : measure.chords) {
        for (const Head& head : chord.heads) {
            if (head.stopsTie && !starts.empty())
                takeStart(chord, head, true) || takeStart(chord, head, false);
        }
    }
    for (const bool ofOwnVoice : {true, false}) {
        for (Chord& chord : measure.chords) {
            for (Head& head : chord.heads) {
                if (!head.stopsTie && !starts.empty() && !chord.IsGrace())
                    head.stopsTie = takeStart(chord, head, ofOwnVoice);
            }
        }
    }
}

/// The chords are in the order of their times. A tie is found by its pitch, so it may cross a change of clef.
void MusicXMLImporter::WriteTies(const std::vector<Chord*>& chords, Time measureLength)
{
    std::vector<PendingTie>& pending = current.pendingTies;
    const int barIndex = measure.bar->GetIndex();
    for (const Chord* chord : chords) {
        for (const Head& head : chord->heads) {
            if (WrittenNote(head) == nullptr)
                continue;
            // The best one ends where this note begins, and in its voice.
            const auto rankOf = [&](const PendingTie& tie) {
                const CDurationChunk& from = *WrittenNote(tie.head)->GetStem();
                const bool suits = tie.head.CanBeTiedTo(head) &&
                                   from.GetVerticalEvent() != chord->written->GetVerticalEvent() &&
                                   &from.GetMeasure()->GetStaff() == &chord->written->GetMeasure()->GetStaff();
                const bool adjoins = tie.end == chord->onset;
                const bool soundsAlike = tie.head.GetKey() == head.GetKey();
                return std::tuple(suits && (soundsAlike || (adjoins && head.accidental == 0)), soundsAlike, adjoins,
                                  tie.voice == chord->voice, tie.end);
            };
            const auto best =
                !head.stopsTie
                    ? pending.end()
                    : std::max_element(pending.begin(), pending.end(),
                                       [&](const PendingTie& a, const PendingTie& b) { return rankOf(a) < rankOf(b); });
            if (best != pending.end() && std::get<0>(rankOf(*best))) {
                WrittenNote(best->head)
                    ->CreateTieTo(*transaction, *WrittenNote(head), false, TieLiesBelowNote(best->head));
                pending.erase(best);
            }
            if (head.startsTie)
                pending.push_back({head, chord->voice, chord->staff, barIndex, chord->GetEnd()});
        }
    }

    // What is not ended in the bar after its own never is.
    const auto isStale = [&](const PendingTie& tie) { return tie.barIndex < barIndex; };
    pending.erase(std::remove_if(pending.begin(), pending.end(), isStale), pending.end());
    for (PendingTie& tie : pending)
        tie.end -= measureLength;
}

// Slurs

/// Some pianists' slurs begin over a rest. They belong to the notes behind it, or before it where they end. From one
/// note into the silence there is none.
void MusicXMLImporter::TakeSlursFromRests()
{
    std::vector<Chord>& chords = measure.chords;
    for (auto rest = chords.begin(); rest != chords.end(); ++rest) {
        const auto isPlayed = [&](const Chord& chord) { return !chord.IsRest() && chord.voice == rest->voice; };
        if (!rest->IsRest() || rest->slurs.empty())
            continue;
        const auto next = std::find_if(rest, chords.end(), isPlayed);
        const auto last = std::find_if(std::make_reverse_iterator(rest), chords.rend(), isPlayed);
        for (const SpannerEnd& end : std::exchange(rest->slurs, {})) {
            if (end.type == SpannerEnd::Start && next != chords.end())
                next->slurs.push_back(end);
            else if (end.type == SpannerEnd::Stop && last != chords.rend() && !DropSlurStart(*last, end.number))
                last->slurs.push_back(end);
        }
    }
}

OpenNumbers MusicXMLImporter::GetOpenSlurs() const
{
    OpenNumbers open = {};
    std::transform(current.slurs.begin(), current.slurs.end(), open.begin(),
                   [](const OpenSlur& slur) { return slur.first != nullptr; });
    return open;
}

/// Returns the staff on which a slur ends that goes on beyond this measure, or nothing when that is far away.
std::optional<int> MusicXMLImporter::FindStaffOfLaterStop(int number) const
{
    constexpr int FarthestBar = 4;
    const CVXXmlElement* later = measure.element->nextSibling;
    for (int bar = 0; bar < FarthestBar && later != nullptr; ++bar, later = later->nextSibling) {
        for (const CVXXmlElement& note : *later) {
            if (StopsSlur(note, number))
                return std::min(ReadStaffIndex(note.GetChildText("staff")),
                                static_cast<int>(current.entry->staves.size()) - 1);
        }
    }
    return std::nullopt;
}

/// Returns whether that staff can hold these chords, which belong together, while they are shown where they were. None
/// of them may depend on what stays behind, as a hidden one does on the chord that shows its head.
bool MusicXMLImporter::MayGoTo(int staff, const std::vector<Chord*>& chords) const
{
    const auto isTiedFromBefore = [&](const Chord& chord) {
        return std::any_of(current.pendingTies.begin(), current.pendingTies.end(), [&](const PendingTie& tie) {
            return tie.staff != staff && chord.TakesTie(tie.head, tie.end);
        });
    };
    const auto isTiedBeyond = [&](const Chord& chord) {
        return std::any_of(chord.heads.begin(), chord.heads.end(), [&](const Head& head) {
            return head.startsTie && head.staff != staff &&
                   std::none_of(chords.begin(), chords.end(),
                                [&](const Chord* next) { return next->TakesTie(head, chord.GetEnd()); });
        });
    };
    // A clef finds its place by the chord behind it.
    const auto followsClef = [&](const Chord& chord) {
        return std::any_of(measure.signs.begin(), measure.signs.end(), [&](const Sign& sign) {
            return sign.element->name == "clef" && sign.time == chord.onset && sign.time > 0;
        });
    };
    return !current.entry->staves[staff].staff->IsTablature() &&
           std::all_of(chords.begin(), chords.end(), [&](const Chord* chord) {
               const bool isFree =
                   chord->beam ? current.beams[*chord->beam].stems.empty() : !chord->timeModification.Scales();
               return isFree && !chord->hidden && chord->tremoloType.empty() && chord->ReachesFrom(staff) &&
                      !isTiedFromBefore(*chord) && !isTiedBeyond(*chord) && !followsClef(*chord);
           });
}

/// A slur belongs to one staff, and covers what that holds. So where it leads to another one, the chord at one of its
/// ends changes over with all that it is joined to, unless that would part other slurs.
void MusicXMLImporter::BringSlursToOneStaff()
{
    if (current.entry->staves.size() < 2)
        return;
    std::vector<Chord*> chords;
    for (Chord& chord : measure.chords) {
        if (!chord.IsRest())
            chords.push_back(&chord);
    }
    std::vector<SlurEnds> slurs;
    for (const SlurSpan& slur : FindSlurs(chords, GetOpenSlurs())) {
        const std::optional<int> behind = slur.last != nullptr ? 0 : FindStaffOfLaterStop(slur.number);
        if (behind)
            slurs.push_back({slur.first, slur.last, current.slurs[slur.number - 1].staff, *behind});
    }

    const auto bringTo = [&](int staff, const std::vector<Chord*>& guests) {
        if (guests.empty() || !MayGoTo(staff, guests))
            return false;
        const auto partedBefore = CountParted(slurs);
        std::vector<int> staves;
        for (Chord* guest : guests)
            staves.push_back(std::exchange(guest->staff, staff));
        const bool helps = CountParted(slurs) < partedBefore;
        for (size_t i = 0; i < guests.size(); ++i) {
            Chord& guest = *guests[i];
            if (!helps)
                guest.staff = staves[i];
            else if (guest.beam)
                current.beams[*guest.beam].staff = staff;
            guest.isGuest = guest.isGuest || (helps && !HasVoiceBeside(measure.chords, staff, guest.voice, guests));
        }
        return helps;
    };
    for (const SlurEnds& slur : slurs) {
        if (slur.GetStart() == slur.GetEnd())
            continue;
        std::pair atStart(slur.GetEnd(), FindJoined(chords, slur.first));
        std::pair atEnd(slur.GetStart(), FindJoined(chords, slur.last));
        const size_t movedAtStart = CountShownBeside(atStart.first, atStart.second);
        // The later measure may have a single chord to bring over.
        if (slur.last == nullptr && movedAtStart > atStart.second.size() / 2)
            continue;
        if (movedAtStart < CountShownBeside(atEnd.first, atEnd.second))
            std::swap(atStart, atEnd);
        bringTo(atEnd.first, atEnd.second) || bringTo(atStart.first, atStart.second);
    }
}

void MusicXMLImporter::FinishSlurs(const std::vector<Chord*>& chords)
{
    for (const SlurSpan& slur : FindSlurs(chords, GetOpenSlurs())) {
        OpenSlur& open = current.slurs[slur.number - 1];
        if (slur.first != nullptr) {
            EndWithBar(open);
            open = {slur.first->written, slur.first->staff, slur.first->written->GetVoice(), slur.below};
            for (const Chord* chord : chords) {
                if (chord->voice == slur.first->voice && chord->staff == slur.first->staff && !chord->IsGrace())
                    open.lastOfBar = chord->written;
            }
        }
        for (const Chord* chord : slur.passed)
            open.voice = open.voice == chord->written->GetVoice() ? open.voice : CLongChunkData::AllVoices;
        if (slur.last != nullptr)
            WriteSlur(std::exchange(open, {}), *slur.last->written);
    }
}

/// For a slur of which the file never says where it ends.
void MusicXMLImporter::EndWithBar(OpenSlur& slur)
{
    if (slur.first != nullptr && slur.lastOfBar != nullptr)
        WriteSlur(slur, *slur.lastOfBar);
    slur = {};
}

void MusicXMLImporter::WriteSlur(const OpenSlur& open, const CDurationChunk& last)
{
    CMeasure& start = *open.first->GetMeasure();
    if (last.GetVerticalEvent()->GetBarPositionKey() <= open.first->GetVerticalEvent()->GetBarPositionKey())
        return;
    CMeasure* end = start.GetStaff().GetMeasure(last.GetMeasure()->GetIndex());
    CSlurChunkData& slur =
        CreateSlur(*transaction, {&start, open.first->GetPosition() - 1}, {end, last.GetPosition() + 1});
    slur.SetEndsAt(*open.first, last);
    const bool changesVoice = end == last.GetMeasure() && last.GetVoice() != open.voice;
    slur.SetVoice(changesVoice ? CLongChunkData::AllVoices : open.voice);
    if (open.below)
        symbolsBelow[&slur] = *open.below;
}

// Beams

void MusicXMLImporter::WriteBeams()
{
    for (const Beam& beam : current.beams) {
        if (beam.stems.size() < 2)
            continue;
        if (!beam.hasDirection)
            TurnStemsByNotes(beam.stems);
        CBeamChunkData& written = CreateBeam(*transaction, *current.entry->staves[beam.staff].staff);
        for (CDurationChunk* stem : beam.stems)
            written.AssociateChunk(*stem);
        written.Refresh();
        written.FitToStems(*transaction);
        if (std::abs(beam.toldDirections) == static_cast<int>(beam.stems.size()) && !AreOnOneStaff(beam.stems))
            symbolsBelow[&written] = beam.toldDirections < 0;
    }
}

} // namespace vx
