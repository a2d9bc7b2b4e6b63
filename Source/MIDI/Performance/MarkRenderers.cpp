// How articulations, ornaments, trills and slurs sound.

#include "MIDI/Events/MidiNote.h"
#include "MIDI/Midi.h"
#include "MIDI/MidiMeasure.h"
#include "MIDI/MidiSystem.h"
#include "MIDI/MidiTrack.h"
#include "MIDI/Performance/ChordRenderers.h"
#include "MIDI/Performance/PlayingStyles.h"
#include "MIDI/Performance/WrittenTicks.h"
#include "Score/Chunks/Notes/NoteChunk.h"
#include "Score/Chunks/Notes/StemArticulations.h"
#include "Score/Chunks/Notes/StemChunk.h"
#include "Score/Chunks/Notes/VerticalEventChunk.h"
#include "Score/Chunks/Signs/DynaSymbolChunk.h"
#include "Score/Chunks/Spanners/GlissChunkData.h"
#include "Score/Chunks/Spanners/LongChunk.h"
#include "Score/Chunks/Spanners/LongTremoloChunkData.h"
#include "Score/Chunks/Spanners/RelativeDynamicChunkData.h"
#include "Score/Chunks/Spanners/SlurChunkData.h"
#include "Score/Chunks/Spanners/TieChunkData.h"
#include "Score/Chunks/Spanners/TrillChunkData.h"
#include "Score/Edits/SharedDynamics.h"
#include "Score/Measure.h"
#include "Score/ProgramSettings.h"
#include "Score/Staff.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <map>
#include <vector>

namespace vx {

namespace {

using Kind = CMidiNoteGroup::Kind;

constexpr int SforzatoPercent = 30;

int32_t EndOffset(const CMidiNote& note) { return note.GetTimeOffset() + note.GetDuration(); }

/// Returns the key so many staff steps from the note.
int32_t NeighbourKey(const CMidiNote& note, int steps, uint8_t accidental)
{
    const auto& head = static_cast<const CNoteChunk&>(*note.GetNoteChunk());
    return head.ComputeMidiKey(head.GetPosition() + steps, accidental);
}

// Louder

class CMidiAccent : public CMidiMarkGroup
{
public:
    CMidiAccent(CMidiMeasure& home, Kind kind, int percent) : CMidiMarkGroup(kind, home), percent(percent) {}

private:
    void Play(CMidiNote& note) override
    {
        const int32_t written = note.GetVelocity(ValueMode::Original);
        note.SetCurrentVelocity(written + written * percent / 100, false);
    }

    const int percent;
};

// Shorter and longer. Of tied notes only the last one changes.

class CMidiStaccatoTenuto : public CMidiMarkGroup
{
public:
    /// The percentage is that of the played length in the written one.
    CMidiStaccatoTenuto(CMidiMeasure& home, Kind kind, int percent) : CMidiMarkGroup(kind, home), percent(percent)
    {
        if (percent > 100)
            ReachIntoNextMeasure();
    }

private:
    void Play(CMidiNote& note) override
    {
        if (note.GetNextTiedNote() == nullptr)
            SetPlayedLength(note, std::max(note.GetDuration() * percent / 100, 1));
    }

    const int percent;
};

/// Each note reaches into the next one, but none beyond the end of the slur.
class CMidiSlur : public CMidiMarkGroup
{
public:
    CMidiSlur(CMidiMeasure& home, const CSlurChunkData& slur)
        : CMidiMarkGroup(Kind::Slur, home), percent(slur.GetExtendDuration()),
          lastPlace(slur.GetCovered().back()->GetVerticalEvent()->GetBarPositionKey())
    {
        const int bar = home.GetScoreMeasure()->GetIndex();
        const std::vector<CDurationChunk*>& covered = slur.GetCovered();
        for (auto stem = covered.rbegin(); stem != covered.rend() && (*stem)->GetMeasure()->GetIndex() > bar; ++stem) {
            ReachIntoNextMeasure();
            if ((*stem)->GetMeasure()->GetIndex() > bar + 1) {
                end = std::numeric_limits<int32_t>::max();
                AddMeasure(
                    *home.GetTrack().GetMeasure((*stem)->GetMeasure()->GetIndex())); // to hear when that note goes
                break;
            }
            const int32_t stemEnd = std::max((*stem)->GetStartTime(), 0) + std::max((*stem)->GetLength(false), 0);
            end = std::max(end, home.GetDuration() + home.GetNext()->GetSystem().ScoreLengthToTicks(stemEnd));
        }
    }

private:
    void Prepare() override
    {
        for (const CMidiNote* note : GetNotes())
            end = std::max(end, EndOffset(*note));
    }

    void Play(CMidiNote& note) override
    {
        if (note.GetNextTiedNote() == nullptr && IsLastOver(note))
            SetPlayedLength(note, std::min(note.GetDuration() * (100 + percent) / 100, end - note.GetTimeOffset()));
    }

    /// Where slurs overlap, the one that leads furthest makes their notes longer, and no other does so again.
    bool IsLastOver(const CMidiNote& note) const
    {
        const CMidiSlur* last = nullptr;
        for (const CMidiNoteGroup* group : note.GetGroups()) {
            const auto* slur = group->GetKind() == Kind::Slur ? static_cast<const CMidiSlur*>(group) : nullptr;
            if (slur != nullptr && (last == nullptr || slur->lastPlace > last->lastPlace))
                last = slur;
        }
        return last == this;
    }

    const int percent;
    const int64_t lastPlace; ///< of its last chord in the score
    int32_t end = 0;         ///< Of the slur's last note, in ticks from the start of this measure.
};

// Ornaments. A note that is too short for one sounds as it is written.

class CMidiTrill : public CMidiMarkGroup
{
public:
    CMidiTrill(CMidiMeasure& home, const CTrillChunkData& trill)
        : CMidiMarkGroup(Kind::Trill, home), speed(trill.GetSpeed()), accidental(trill.GetAccidental())
    {}

private:
    void Play(CMidiNote& note) override
    {
        const int32_t length = note.GetDuration();
        const int32_t halfNote = 2 * home.GetMidi().GetDivision();
        const int32_t pairs = (speed * length + halfNote - 1) / halfNote;
        const int32_t count = 2 * pairs;
        if (length < count || count == 0)
            return;
        const int32_t upper = NeighbourKey(note, 1, accidental);
        std::vector<Stroke> strokes;
        const auto startOf = [&](int32_t stroke) { return int32_t(int64_t(stroke) * length / count); };
        for (int32_t stroke = 0; stroke < count; ++stroke)
            strokes.push_back(
                {startOf(stroke), startOf(stroke + 1) - startOf(stroke), stroke % 2 == 0 ? note.GetPitch() : upper});
        Replace(note, strokes);
    }

    const int speed; ///< Notes in a quarter; at least 1.
    const uint8_t accidental;
};

class CMidiMordent : public CMidiMarkGroup
{
public:
    CMidiMordent(CMidiMeasure& home, Kind kind, uint8_t accidental) : CMidiMarkGroup(kind, home), accidental(accidental)
    {}

private:
    void Play(CMidiNote& note) override
    {
        const int32_t each = note.GetDuration() / 8;
        const int32_t main = note.GetPitch();
        const int32_t neighbour = NeighbourKey(note, GetKind() == Kind::Mordent ? 1 : -1, accidental);
        if (each > 0)
            Replace(note, {{0, each, main}, {each, each, neighbour}, {2 * each, note.GetDuration() - 2 * each, main}});
    }

    const uint8_t accidental;
};

class CMidiTurn : public CMidiMarkGroup
{
public:
    CMidiTurn(CMidiMeasure& home, const StemArticulations& marks) : CMidiMarkGroup(Kind::Turn, home), marks(marks) {}

private:
    void Play(CMidiNote& note) override
    {
        const int32_t each = note.GetDuration() / 5;
        const int32_t main = note.GetPitch();
        if (each == 0)
            return;
        Replace(note, {{0, each, main},
                       {each, each, NeighbourKey(note, 1, marks.upperAccidental)},
                       {2 * each, each, main},
                       {3 * each, each, NeighbourKey(note, -1, marks.lowerAccidental)},
                       {4 * each, note.GetDuration() - 4 * each, main}});
    }

    const StemArticulations marks;
};

/// One stroke through the stem repeats in eighths, two in sixteenths; those of a flag or a beam count, too. Each
/// repetition sounds for two thirds of its time, or shorter with a staccato: its dot is for each of them. Under a
/// hairpin they get louder or softer, as in the roll of a drum.
class CMidiTremolo : public CMidiMarkGroup
{
public:
    CMidiTremolo(CMidiMeasure& home, const CStemChunk& stem)
        : CMidiMarkGroup(Kind::Tremolo, home),
          interval(FindTremoloInterval(home, stem,
                                       stem.GetArticulations().tremoloStrokes +
                                           std::max(stem.GetDurationCode() - duration::Quarter, 0))),
          end(WrittenTicks(stem, home.GetSystem()).end),
          soundingShare(2.0 / 3 * StaccatoPercentOf(stem.GetArticulations()) / 100)
    {
        AddChord(stem);
    }

private:
    static int StaccatoPercentOf(const StemArticulations& marks)
    {
        return StemArticulations::IsHeard(marks.staccato, marks.staccatoPercent) ? marks.staccatoPercent : 100;
    }

    void Play(CMidiNote& note) override
    {
        const auto played = std::max(static_cast<int32_t>(std::lround(interval * soundingShare)), 1);
        const int32_t length = std::max(note.GetDuration(), end - note.GetTimeOffset());
        if (interval < 1 || interval >= length)
            return;
        std::vector<Stroke> strokes;
        for (int count = 0; (count + 1) * interval <= length; ++count)
            strokes.push_back({static_cast<int32_t>(std::lround(count * interval)), played, note.GetPitch()});
        const size_t first = GetGenerated().size();
        Replace(note, strokes);
        const CDurationChunk& stem = *note.GetNoteChunk()->GetStem();
        for (const CLongChunkData* spanner : stem.GetSpanners()) {
            const auto* line = dynamic_cast<const CRelativeDynamicChunkData*>(spanner);
            if (line == nullptr || !line->Shapes(stem))
                continue;
            const int32_t before = FindVelocity(*line, note.GetAbsoluteTime());
            for (size_t i = first; i < GetGenerated().size(); ++i) {
                auto& stroke = static_cast<CMidiNote&>(*GetGenerated()[i]);
                stroke.SetCurrentVelocity(note.GetVelocity() + FindVelocity(*line, stroke.GetAbsoluteTime()) - before,
                                          false);
            }
        }
    }

    const double interval; ///< In ticks.
    const int32_t end;     ///< Of the written chord. A staccato has made its notes shorter by now.
    const double soundingShare;
};

/// Goes through the chords of a measure. Of several ornaments on a note the one that is made first is played.
class GroupMaker
{
public:
    explicit GroupMaker(CMidiMeasure& measure) : measure(measure) {}

    std::vector<std::unique_ptr<CMidiNoteGroup>> Run()
    {
        const bool sendsModulation = ProgramSettings().GetBool(app_setting::VelocityAsModulation);
        AddCrescendos();
        AddSforzati();
        for (const CVerticalEventChunk* event : measure.GetScoreMeasure()->CollectVerticalEvents()) {
            for (const CStemChunk* stem : event->CollectStems()) {
                AddSpanners(*stem);
                AddArticulations(*stem);
                AddOrnaments(*stem);
            }
            AddFretsToCrescendos(*event);
            if (event->GetArpeggio() != nullptr)
                Make<CMidiArpeggio>(*event->GetArpeggio());
            if (sendsModulation)
                AddModulation(*event);
        }
        AddStyleGroups(measure, groups);
        return std::move(groups);
    }

private:
    template <class Group, class... Arguments>
    CMidiMarkGroup& Make(const Arguments&... arguments)
    {
        return static_cast<Group&>(*groups.emplace_back(std::make_unique<Group>(measure, arguments...)));
    }

    // A measure of rests gets a group too: its length counts for the others.
    /// Of several over the same notes the last one counts. That goes by their order in the file, and not by their ids,
    /// which are new when it is opened.
    void AddCrescendos()
    {
        const CMeasure& source = *measure.GetScoreMeasure();
        std::vector<const CRelativeDynamicChunkData*> lines;
        for (const CLongChunk* piece : source.GetPieces()) {
            if (const auto* line = dynamic_cast<const CRelativeDynamicChunkData*>(&piece->GetData()))
                lines.push_back(line);
        }
        if (lines.size() > 1)
            std::sort(lines.begin(), lines.end(), [&](const auto* a, const auto* b) {
                return source.GetStaff().GetIndexOf(*a) < source.GetStaff().GetIndexOf(*b);
            });
        for (const CRelativeDynamicChunkData* line : lines)
            ofSpanners[line] = &Make<CMidiCrescendo>(*line);
    }

    /// An accent that the other hand shows at a note, where this one has none, is not for the next one here.
    static bool BelongsToNoteOfOtherHand(const CDynaSymbolChunk& mark)
    {
        const CMeasureChunk* shown = FindShownTwin(mark);
        return shown != nullptr && shown->GetMeasure()->FindEventOfSign(*shown) != nullptr;
    }

    /// A mark that is no louder than what comes before it, as every recognised one, means its own chord alone.
    void AddSforzati()
    {
        const CMeasure& source = *measure.GetScoreMeasure();
        const CDynaSymbolChunk* before = source.GetStartDynamic();
        for (const auto& chunk : source.GetChunks()) {
            if (chunk->tag != tags::Dynamic)
                continue;
            const auto& mark = static_cast<const CDynaSymbolChunk&>(*chunk);
            const int32_t loudness = before == nullptr ? CNoteBaseChunk::DefaultVelocity : before->GetVolume();
            before = &mark;
            const CVerticalEventChunk* event = source.FindEventOfSign(mark);
            if (event == nullptr && !BelongsToNoteOfOtherHand(mark))
                event = source.GetNextVerticalEvent(&mark);
            if (event != nullptr && event->IsGrace() && source.GetNextMainEvent(event) != nullptr)
                event = source.GetNextMainEvent(event); // Grace notes lead to the chord that is meant.
            if (!mark.IsSforzato() || mark.GetVolume() > loudness || event == nullptr)
                continue;
            for (const CDurationChunk* chunk : event->CollectVoices()) {
                if (chunk->HoldsNotes())
                    Make<CMidiAccent>(Kind::Sforzato, SforzatoPercent).AddChord(*chunk);
            }
        }
    }

    /// The chords of a tablature have no other marks.
    void AddFretsToCrescendos(const CVerticalEventChunk& event)
    {
        for (const CDurationChunk* chunk : event.CollectVoices()) {
            for (const CLongChunkData* spanner : chunk->GetSpanners()) {
                const auto line = ofSpanners.find(spanner);
                if (chunk->tag == tags::TabulatureStem && line != ofSpanners.end() && line->second != nullptr)
                    line->second->AddChord(*chunk);
            }
        }
    }

    void AddModulation(const CVerticalEventChunk& event)
    {
        for (const CDurationChunk* chunk : event.CollectVoices()) {
            if (chunk->HoldsNotes())
                Make<CMidiVelocityAsMod>().AddChord(*chunk);
        }
    }

    /// Returns null for a spanner that does not sound in this way, or is switched off.
    CMidiMarkGroup* MakeForSpanner(const CLongChunkData& spanner)
    {
        if (const auto* slur = dynamic_cast<const CSlurChunkData*>(&spanner); slur != nullptr && !slur->IsExtendOff())
            return &Make<CMidiSlur>(*slur);
        if (const auto* trill = dynamic_cast<const CTrillChunkData*>(&spanner);
            trill != nullptr && trill->GetSpeed() > 0)
            return &Make<CMidiTrill>(*trill);
        return nullptr;
    }

    /// A tremolo to the next chord and a glissando come before a trill.
    void AddSpanners(const CStemChunk& stem)
    {
        if (stem.IsFirstOfTwoStem() && stem.GetTwoStemData()->IsComplete())
            Make<CMidiAltTremolo>(*stem.GetTwoStemData());
        for (const auto& note : stem.GetNotes()) {
            if (note->GetOutgoingGlissando() != nullptr && note->GetOutgoingGlissando()->IsComplete())
                Make<CMidiGlissando>(*note->GetOutgoingGlissando());
        }
        for (const CLongChunkData* spanner : stem.GetSpanners()) {
            const auto [entry, isNew] = ofSpanners.try_emplace(spanner);
            if (isNew)
                entry->second = MakeForSpanner(*spanner);
            if (entry->second != nullptr)
                entry->second->AddChord(stem);
        }
        for (const auto& note : stem.GetNotes()) {
            const bool isHeld = note->GetPrevTiedNote() != nullptr && stem.GetSpanners(tags::Trill).empty();
            if (const auto* trill = isHeld ? FindTrillOverTies(note->GetIncomingTie()->GetFirstOfChain()) : nullptr)
                Make<CMidiTrill>(*trill).AddHead(*note);
        }
    }

    void AddArticulations(const CStemChunk& stem)
    {
        const StemArticulations& marks = stem.GetArticulations();
        if (marks.sforzato != 0)
            Make<CMidiAccent>(marks.sforzato == 1 ? Kind::Sforzato : Kind::Sforzando, SforzatoPercent).AddChord(stem);
        if (marks.IsHeard(marks.strongAccent, marks.accentPercent))
            Make<CMidiAccent>(Kind::StrongAccent, marks.accentPercent).AddChord(stem);
        if (marks.IsHeard(marks.accent, marks.accentPercent))
            Make<CMidiAccent>(Kind::Accent, marks.accentPercent).AddChord(stem);
        if (marks.IsHeard(marks.staccato, marks.staccatoPercent))
            Make<CMidiStaccatoTenuto>(Kind::Staccato, marks.staccatoPercent).AddChord(stem);
        if (marks.IsHeard(marks.tenuto, marks.tenutoPercent))
            Make<CMidiStaccatoTenuto>(Kind::Tenuto, 100 + marks.tenutoPercent).AddChord(stem);
    }

    /// Mordents and turns belong to the top note, a tremolo to the whole chord.
    void AddOrnaments(const CStemChunk& stem)
    {
        const StemArticulations& marks = stem.GetArticulations();
        if (!stem.IsNonEmpty())
            return;
        const CNoteChunk& top = *stem.GetNotes().back();
        if (marks.mordent != 0)
            Make<CMidiMordent>(Kind::Mordent, marks.upperAccidental).AddHead(top);
        if (marks.invertedMordent != 0)
            Make<CMidiMordent>(Kind::InvertedMordent, marks.lowerAccidental).AddHead(top);
        if (marks.tremoloStrokes != 0)
            Make<CMidiTremolo>(stem);
        if (marks.turn != 0)
            Make<CMidiTurn>(marks).AddHead(top);
    }

    CMidiMeasure& measure;
    std::vector<std::unique_ptr<CMidiNoteGroup>> groups;
    std::map<const CLongChunkData*, CMidiMarkGroup*> ofSpanners;
};

} // namespace

const CTrillChunkData* FindTrillOverTies(const CNoteBaseChunk& firstNote)
{
    const std::vector<CLongChunkData*> trills = firstNote.GetStem()->GetSpanners(tags::Trill);
    const auto* trill = trills.empty() ? nullptr : static_cast<const CTrillChunkData*>(trills.front());
    return trill == nullptr || trill->HasLine() || trill->GetSpeed() == 0 ? nullptr : trill;
}

std::vector<std::unique_ptr<CMidiNoteGroup>> MakeMarkGroups(CMidiMeasure& measure) { return GroupMaker(measure).Run(); }

} // namespace vx
