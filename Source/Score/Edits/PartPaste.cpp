// The bars of a copy, or one of its staves, are made anew in a part of the score.

#include "MIDI/Transcription/KeptSigns.h"
#include "Score/Chunks/Notes/NoteChunk.h"
#include "Score/Chunks/Notes/VerticalEventChunk.h"
#include "Score/Chunks/Signs/BarlineChunk.h"
#include "Score/Chunks/Signs/ClefChunk.h"
#include "Score/Chunks/Signs/KeySignatureChunk.h"
#include "Score/Chunks/Signs/TempoChange.h"
#include "Score/Chunks/Signs/TimeSignatureChunk.h"
#include "Score/Chunks/Spanners/LongChunkData.h"
#include "Score/Chunks/Spanners/LongChunkEnd.h"
#include "Score/Chunks/Spanners/TieChunkData.h"
#include "Score/Edits/BarlineSigns.h"
#include "Score/Edits/CopyInstrument.h"
#include "Score/Edits/JoinedVoices.h"
#include "Score/Edits/LoudnessHandover.h"
#include "Score/Edits/PasteContext.h"
#include "Score/Edits/PlayersPart.h"
#include "Score/Edits/RepeatedMeasures.h"
#include "Score/Edits/RepeatedSignatures.h"
#include "Score/Edits/SoundingPitch.h"
#include "Score/Edits/TempoHandover.h"
#include "Score/Layout/Movements.h"
#include "Score/Layout/StaffSizes.h"
#include "Score/Measure.h"
#include "Score/Operations/ChunkOperations.h"
#include "Score/Operations/EditTransaction.h"
#include "Score/Operations/MeasureOperations.h"
#include "Score/PageImageList.h"
#include "Score/Part.h"
#include "Score/PlayOrder.h"
#include "Score/System.h"
#include "Score/SystemManager.h"
#include "Score/Transposition/TransposedSpelling.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <optional>
#include <unordered_map>
#include <unordered_set>

namespace vx {

namespace {

void CopyParams(CEditTransaction& transaction, const CSystem& from, CSystem& to,
                std::initializer_list<CSystem::Param> params)
{
    for (const CSystem::Param param : params)
        to.SetParamWithUndo(transaction, param, from.GetParam(param));
}

void PasteTimeSignature(CEditTransaction& transaction, const CSystem& source, CSystem& target)
{
    if (!source.BeginsTimeSignature())
        return;
    const CTimeSignatureChunk& metre = *source.GetTimeSignature();
    CTimeSignatureChunk& copy =
        target.BeginsTimeSignature() ? *target.GetTimeSignature() : *CTimeSignatureChunk::Insert(transaction, target);
    copy.ChangeWithUndo(transaction, metre.GetWrittenNumerator(), metre.GetWrittenDenominator(),
                        metre.ShowsAtSystemEnd());
    if (copy.IsHidden() != metre.IsHidden())
        copy.SetHiddenWithUndo(transaction, metre.IsHidden());
}

void PasteBarline(CEditTransaction& transaction, const CBarlineChunk& source, CBarlineChunk& target)
{
    source.CopyPropertiesTo(target, transaction);
    if (target.GetRepeatCount() != source.GetRepeatCount())
        target.SetParamWithUndo(transaction, CBarlineChunk::RepeatCountParam, source.GetRepeatCount());
}

/// Where one piece of music follows another, a single barline ends the first and begins the second.
void PasteOpeningBarline(CEditTransaction& transaction, const CBarlineChunk& source, CBarlineChunk& target)
{
    if (target.GetPrecedingBar() == nullptr)
        return PasteBarline(transaction, source, target);
    BarlineSigns signs(target);
    signs.AddStartOf(source);
    signs.RepeatAsOftenAsFrom(source);
    signs.WriteTo(transaction, target);
}

void PasteShapeOfBar(CEditTransaction& transaction, const CSystem& from, CSystem& to)
{
    to.ResizeWithUndo(transaction, from.GetNominalWidth());
    CopyParams(transaction, from, to,
               {CSystem::LabelPosition, CSystem::LeftIndent, CSystem::RightIndent, CSystem::LineSpacing,
                CSystem::FollowMetre});
    PasteTimeSignature(transaction, from, to);
    if (from.IsFirstInPart())
        PasteOpeningBarline(transaction, *from.GetStartBarline(), *to.GetStartBarline());
    PasteBarline(transaction, *from.GetEndBarline(), *to.GetEndBarline());
}

void CopyIdentity(CEditTransaction& transaction, const CStaff& source, CStaff& target, int instrument)
{
    CopyInstrumentWithUndo(transaction, source, target, instrument);
    target.SetNamesWithUndo(transaction, source.GetName(), source.GetShortName());
    target.SetBracketingWithUndo(transaction, source.GetBracketing());
}

/// The mixer's settings are no part of the undo history, here as everywhere.
void CopyMixerSettings(CStaff& source, CStaff& target)
{
    for (int voice = 0; voice < CStaff::VoiceCount; ++voice) {
        const CMidiInstrument& from = source.GetVoiceInstrument(voice);
        CMidiInstrument& to = target.GetVoiceInstrument(voice);
        to.CopySettings(from);
        if (from.IsVolumeSet())
            to.SetVolume(from.GetVolume());
        if (from.IsPanSet())
            to.SetPan(from.GetPan());
    }
}

/// Whether another ossia or octave line of the staff does all that this one would. A second one would shift the notes
/// under it by two octaves.
bool IsRepeated(const CLongChunkData& added, const CStaff& staff)
{
    const bool isOssia = added.tag == tags::Ossia;
    if (!isOssia && added.tag != tags::OctaveLine)
        return false;
    const auto placeOf = [&](const CLongChunkEnd* marker) {
        return std::pair(marker->GetMeasure()->GetIndex(), isOssia ? 0 : marker->GetPosition());
    };
    return std::any_of(staff.GetSpanners().begin(), staff.GetSpanners().end(), [&](const auto& other) {
        return other.get() != &added && other->tag == added.tag && other->IsComplete() &&
               (isOssia || (other->GetKind() == added.GetKind() && other->ConcernsVoice(added.GetVoice()))) &&
               placeOf(other->GetStartMarker()) <= placeOf(added.GetStartMarker()) &&
               placeOf(other->GetEndMarker()) >= placeOf(added.GetEndMarker());
    });
}

/// Whether the staff has the same line at the same notes, such as a hairpin for both of two singers.
bool IsDoubled(const CLongChunkData& added, const CStaff& staff)
{
    constexpr RecordTag ForAllVoices[] = {tags::Hairpin, tags::Crescendo, tags::Accelerando};
    if (std::find(std::begin(ForAllVoices), std::end(ForAllVoices), added.tag) == std::end(ForAllVoices))
        return false;
    const auto eventAt = [](const CLongChunkEnd* marker) {
        const CMeasure& measure = *marker->GetMeasure();
        return std::pair(&measure,
                         measure.FindVerticalEventAtPosition(marker->GetPosition(), false, !marker->IsStartMarker()));
    };
    return std::any_of(staff.GetSpanners().begin(), staff.GetSpanners().end(), [&](const auto& other) {
        return other.get() != &added && other->tag == added.tag && other->GetKind() == added.GetKind() &&
               other->IsComplete() && other->ConcernsVoice(added.GetVoice()) &&
               eventAt(other->GetStartMarker()) == eventAt(added.GetStartMarker()) &&
               eventAt(other->GetEndMarker()) == eventAt(added.GetEndMarker());
    });
}

/// Whether another player already has the "rit." of a single copied staff. It concerns all, and only one of two counts.
bool IsToldToOthers(const CLongChunkData& added, const CStaff& staff)
{
    if (added.tag != tags::Accelerando)
        return false;
    const auto reaches = [](const CLongChunkData& change) {
        return std::pair(change.GetStartMarker()->GetMeasure()->GetIndex(),
                         change.GetEndMarker()->GetMeasure()->GetIndex());
    };
    const auto isSame = [&](const auto& other) {
        return other->tag == added.tag && other->GetKind() == added.GetKind() && other->IsComplete() &&
               reaches(*other) == reaches(added);
    };
    const auto& staves = staff.GetPart().GetSystemManager().GetStaves();
    return std::any_of(staves.begin(), staves.end(), [&](const auto& other) {
        return other.get() != &staff && std::any_of(other->GetSpanners().begin(), other->GetSpanners().end(), isSame);
    });
}

/// Two copied voices under an octave line or in triplets may meet others for which that does not count. Then each gets
/// its own, and one is seen.
void CopyToOtherVoices(CEditTransaction& transaction, const CLongChunkData& source, const CLongChunkData& pasted,
                       const PasteContext& context)
{
    if (pasted.tag != tags::OctaveLine && pasted.tag != tags::Tuplet)
        return;
    const std::vector<int> voices = context.FindPastedVoices(*source.GetStartMarker()->GetMeasure(), source.GetVoice());
    for (size_t i = 1; i < voices.size(); ++i) {
        const auto placeOf = [](const CLongChunkEnd& marker) {
            return MeasurePosition{marker.GetMeasure(), marker.GetPosition()};
        };
        CLongChunkData* twin =
            CLongChunkData::CreateWithUndo(transaction, pasted.tag, pasted.GetKind(), placeOf(*pasted.GetStartMarker()),
                                           placeOf(*pasted.GetEndMarker()));
        twin->CopyAttributesWithUndo(transaction, pasted);
        twin->ChangeVoice(transaction, voices[i]);
        twin->HideWithUndo(transaction, true);
        if (IsRepeated(*twin, *twin->GetStaff()))
            twin->DeleteWithUndo(transaction);
    }
}

void PasteSpanners(CEditTransaction& transaction, const CStaff& source, CStaff& target, PasteContext& context)
{
    for (const auto& spanner : source.GetSpanners()) {
        if (context.tupletsOfJoinedChords.count(spanner->GetId()) != 0)
            continue;
        CLongChunkData* copy = spanner->CopyToStaff(transaction, target, context);
        if (copy != nullptr)
            CopyToOtherVoices(transaction, *spanner, *copy, context);
        const bool isRepeated =
            copy != nullptr && (IsRepeated(*copy, target) || IsDoubled(*copy, target) ||
                                (!context.options.CarriesSignatures() && IsToldToOthers(*copy, target)));
        if (isRepeated) {
            copy->DeleteWithUndo(transaction);
            context.EraseAssociation(spanner->GetId());
            for (const CScoreObject* marker : spanner->GetAnchors())
                context.EraseAssociation(marker->GetId());
        }
        else if (copy != nullptr) {
            context.pastedSpanners.emplace(spanner->GetId(), ScoreIdPath::To(*copy));
        }
    }
    SettleJoinedVoices(transaction, source, target, context);
}

/// The metre, keys and clefs that hold at the start of a bar, so that new bars before it do not change its music.
class SignaturesInForce
{
public:
    explicit SignaturesInForce(CSystem& bar) : bar(bar)
    {
        if (const CTimeSignatureChunk* own = bar.GetTimeSignature().get())
            metre = {own->GetWrittenNumerator(), own->GetWrittenDenominator()};
        for (const auto& measure : bar.GetMeasures()) {
            const CClefChunk* clef = measure->GetStartClef();
            const CKeySignatureChunk* key = measure->GetKeySignature().get();
            staves.push_back({measure.get(), clef == nullptr ? CClefChunk::Treble : clef->GetKind(),
                              key == nullptr ? 0 : key->GetKeyValue()});
        }
    }

    void Restore(CEditTransaction& transaction) const
    {
        if (metre.has_value())
            bar.SetTimeSignatureWithUndo(transaction, metre->numerator, metre->denominator);
        for (const auto& [measure, clef, key] : staves) {
            if (measure->GetStartClef() != nullptr && measure->GetStartClef()->GetKind() != clef)
                CClefChunk::Insert(transaction, *measure, 0, clef);
            if (measure->GetKeySignature() != nullptr)
                measure->SetKeySignatureWithUndo(transaction, key, false);
        }
    }

private:
    struct OfStaff
    {
        CMeasure* measure;
        CClefChunk::Kind clef;
        int key;
    };

    CSystem& bar;
    std::optional<CTimeSignatureChunk::Metre> metre;
    std::vector<OfStaff> staves;
};

/// New bars come between notes and those to which they are held. The ties would lead to whatever is as high there,
/// which is to be struck, unless it was also held where it was copied.
class TiesOverNewBars
{
public:
    TiesOverNewBars(CEditTransaction& transaction, const CSystem& barBefore)
        : transaction(transaction), score(barBefore.GetScore())
    {
        for (const auto& measure : barBefore.GetMeasures()) {
            for (const CVerticalEventChunk* event : measure->CollectVerticalEvents()) {
                for (const CNoteBaseChunk* note : event->CollectNotes()) {
                    const CNoteBaseChunk* next = note->GetNextTiedNote();
                    if (note->tag == tags::Note && next != nullptr && next->GetMeasure() != measure.get())
                        ties.push_back({ScoreIdPath::To(*note), note->GetOutgoingTie()->CLongChunkData::IsHidden(),
                                        note->GetOutgoingTie()->IsBelow()});
                }
            }
        }
        for (const Tie& tie : ties)
            tie.note.Find<CNoteChunk>(score)->GetOutgoingTie()->DeleteWithUndo(transaction);
    }

    void LeadToHeldNotes(const PasteContext& context) const
    {
        std::unordered_set<const CNoteChunk*> held;
        for (const int32_t id : context.heldNotes)
            held.insert(context.Find<CNoteChunk>(id));
        for (const Tie& tie : ties) {
            auto& note = *tie.note.Find<CNoteChunk>(score);
            CNoteChunk* next = note.FindTieTarget();
            if (next != nullptr && held.count(next) != 0 && next->GetMidiKey() == note.GetMidiKey())
                note.CreateTieTo(transaction, *next, tie.hidden, tie.below);
        }
    }

private:
    struct Tie
    {
        ScoreIdPath note;
        bool hidden;
        bool below;
    };

    CEditTransaction& transaction;
    CScore& score;
    std::vector<Tie> ties;
};

/// The music behind pasted bars goes on as fast and as loud as it was. Where the notes of a bar are replaced, signs
/// that stay, such as a tempo, begin with the same beat as before.
class SoundAroundPaste
{
public:
    SoundAroundPaste(const CSystemManager& bars, int first, int behind)
        : tempo(bars, first, behind), loudness(ListMeasures(bars.GetSystem(behind)))
    {
        for (int index = first; index < std::min(behind, bars.GetSystemCount()); ++index) {
            for (const auto& measure : bars.GetSystem(index)->GetMeasures())
                signs.emplace_back(*measure);
        }
    }

    void Restore(CEditTransaction& transaction) const
    {
        for (const KeptSigns& ofMeasure : signs)
            ofMeasure.PutBack(transaction);
        tempo.Restore(transaction);
        loudness.Restore(transaction);
    }

private:
    static std::vector<const CMeasure*> ListMeasures(const CSystem* bar)
    {
        std::vector<const CMeasure*> measures;
        for (size_t staff = 0; bar != nullptr && staff < bar->GetMeasures().size(); ++staff)
            measures.push_back(bar->GetMeasures()[staff].get());
        return measures;
    }

    const TempoBehind tempo;
    const LoudnessBehind loudness;
    std::vector<KeptSigns> signs;
};

class BarPaster
{
public:
    BarPaster(CEditTransaction& transaction, const CSystemManager& source, CSystemManager& target,
              PasteContext& context)
        : transaction(transaction), source(source), target(target), context(context), options(context.options)
    {}

    void Run(int firstIndex)
    {
        isMergedBehindEnd = !options.insertBars && firstIndex > 0 && firstIndex >= target.GetSystemCount();
        for (int i = 0; i < source.GetSystemCount() && !options.structureCopy; ++i) {
            if (CSystem* bar = target.GetSystem(firstIndex + i))
                context.pitches.Remember(*bar);
        }
        std::optional<TiesOverNewBars> ties;
        if (options.insertBars && firstIndex > 0 && firstIndex < target.GetSystemCount())
            ties.emplace(transaction, *target.GetSystem(firstIndex - 1));
        const bool replaces = !options.insertBars && options.replaceContent;
        const bool hadUpbeat = options.insertBars && firstIndex == 0 && target.BeginsWithUpbeat();
        CSystem* next = options.insertBars && !options.structureCopy ? target.GetSystem(firstIndex) : nullptr;
        const bool isBeforeRepeat = next != nullptr && IsRepeatedFrom(*next);
        const bool standsBetweenSections =
            isBeforeRepeat && !options.beforeBarline && EndsSection(*next->GetStartBarline());
        const CSystem* behind = target.GetSystem(firstIndex + (replaces ? source.GetSystemCount() : 0));
        if (behind != nullptr && (replaces || options.insertBars))
            WriteOutRepeats(transaction, *behind);
        const int behindPaste = firstIndex + (options.insertBars ? 0 : source.GetSystemCount());
        std::optional<SoundAroundPaste> sound;
        if (!options.structureCopy)
            sound.emplace(target, firstIndex, behindPaste);
        std::unordered_map<const CStaff*, std::pair<StaffControls, StaffControls>>
            controls; // the mix, and those behind
        for (const auto& staff : target.GetStaves())
            controls.emplace(staff.get(),
                             std::pair(FindMix(*staff, firstIndex), FindControlsBefore(*staff, behindPaste)));
        {
            const CSystemManager::UpdatePause pause(target);
            CSystem* following = options.insertBars ? target.GetSystem(firstIndex) : nullptr;
            const bool beganPiece = following != nullptr && (firstIndex == 0 || BeginsMovement(*following));
            const MetreChanges metres(following == nullptr ? std::vector<CSystem*>() : std::vector{following});
            const std::optional<SignaturesInForce> resumed =
                following == nullptr ? std::nullopt : std::make_optional<SignaturesInForce>(*following);

            std::map<const CStaff*, int> keysBefore;
            for (const auto& staff : target.GetStaves())
                keysBefore.emplace(staff.get(), FindKeyBefore(*staff, firstIndex));
            MatchStaves(firstIndex);
            for (const auto& bar : source.GetSystems())
                PasteBar(*bar, firstIndex + bar->GetIndex());
            for (const auto& [from, to] : staves) // before any of the pasted signs goes again
                PasteSpanners(transaction, *from, *to, context);
            if (standsBetweenSections)
                BarlineSigns::MoveStartOfSection(transaction, *target.GetSystem(firstIndex)->GetStartBarline(),
                                                 *next->GetStartBarline());
            // The first barline of the score follows the first of the new bars, unless it has to come behind them all.
            if (next != nullptr && firstIndex == 0 && source.GetSystemCount() > 1 && !options.beforeBarline)
                BarlineSigns::MoveStartOfSection(transaction, *target.GetFirstSystem()->GetEndBarline(),
                                                 *next->GetStartBarline());
            if (!options.structureCopy)
                PasteBarlines(firstIndex);
            if (isBeforeRepeat && (firstIndex == 0 || standsBetweenSections))
                OpenRepeat(*next->GetStartBarline());
            if (options.insertBars && !options.structureCopy)
                BringOthersAlong(firstIndex, keysBefore);
            if (resumed.has_value()) {
                if (firstIndex == 0)
                    following->HandOverSignatures(transaction, *target.GetFirstSystem());
                resumed->Restore(transaction);
            }
            if (options.insertBars && firstIndex > 0)
                DropRepeatedSignatures(*target.GetSystem(firstIndex));
            metres.DropRepeated(transaction);
            if (following != nullptr && beganPiece && !BeginsMovement(*following)) // So it had to write them.
                DropRepeatedSignatures(*following);
            target.GetPart().UpdateStaffBracketing(transaction);
        }
        if (next != nullptr && firstIndex == 0) {
            const int32_t quarters = source.GetPart().GetScore()->GetDefaultQuarterTempo();
            MoveTempoToNewStart(transaction, *target.GetFirstSystem(), *next, quarters);
            SetOpeningTempo(transaction, *target.GetFirstSystem(), quarters);
        }
        if (sound)
            sound->Restore(transaction);
        for (const auto& [from, to] : staves) {
            const StaffOrigin* origin = context.FindOrigin(*from);
            if (origin != nullptr && (options.insertBars || options.replaceContent))
                BeginWithControls(transaction, *to->GetMeasure(firstIndex),
                                  AddPlaying(controls[to].first, origin->controls));
        }
        for (const auto& staff : target.GetStaves()) {
            if (CMeasure* behind = staff->GetMeasure(firstIndex + source.GetSystemCount()))
                BeginWithControls(transaction, *behind, controls[staff.get()].second);
        }
        if (target.GetPart().GetScore()->GetUpdates().IsPaused())
            return;
        for (const auto& [from, to] : staves) {
            KeepSoundingPitch(transaction, *from, *to, context);
            if (!options.insertBars)
                DropDoubledChordNames(transaction, *from, context);
        }
        for (int i = 0; i < source.GetSystemCount(); ++i)
            target.GetSystem(firstIndex + i)->UpdateVoices(transaction);
        for (const auto& [from, to] : staves) {
            for (const CMeasure* measure : from->GetMeasures())
                TurnMovedStems(transaction, *measure, context);
        }
        context.pitches.WriteAccidentals(transaction);
        context.ornaments.Respell(transaction);
        for (const auto& [from, to] : staves) {
            for (const CMeasure* measure : from->GetMeasures()) {
                if (measure->IsDoubtful())
                    to->GetMeasure(firstIndex + measure->GetIndex())->SetDoubtfulWithUndo(transaction, true);
            }
        }
        PutSharedSignsOnTop(firstIndex);
        if (ties)
            ties->LeadToHeldNotes(context);
        target.CountFirstBarUnlessUpbeat(transaction, hadUpbeat);
    }

private:
    /// A copy always begins with clefs, keys and a metre. Those that hold here anyway are not written again.
    void DropRepeatedSignatures(CSystem& bar)
    {
        const CTimeSignatureChunk* before = bar.GetPrevSystem()->GetTimeSignature().get();
        CTimeSignatureChunk* metre = bar.GetTimeSignature().get();
        if (bar.BeginsTimeSignature() && before != nullptr && !BeginsMovement(bar) &&
            before->GetWrittenNumerator() == metre->GetWrittenNumerator() &&
            before->GetWrittenDenominator() == metre->GetWrittenDenominator())
            metre->DeleteWithUndo(transaction);

        for (const auto& measure : bar.GetMeasures())
            vx::DropRepeatedSignatures(transaction, *measure);
    }

    /// What the top staff of whole bars tells all who play comes to the top staff here.
    void PutSharedSignsOnTop(int firstIndex)
    {
        const auto top = std::find_if(staves.begin(), staves.end(), [](const auto& pair) {
            return !pair.first->IsOssia() && pair.first->GetIndex() == 0;
        });
        if (!context.copiesWholeBars || top == staves.end())
            return;
        for (const CMeasure* from : top->first->GetMeasures()) {
            const CMeasure& pasted = *top->second->GetMeasure(firstIndex + from->GetIndex());
            CMeasure* highest = pasted.GetSystem().GetFirstVisibleMeasure();
            if (highest == nullptr || highest == &pasted || highest->GetStaff().IsOssia())
                continue;
            for (const auto& chunk : from->GetChunks()) {
                auto* sign = ConcernsAll(*chunk) ? context.Find<CMeasureChunk>(chunk->GetId()) : nullptr;
                if (sign == nullptr)
                    continue;
                if (FindSameSign(*highest, *sign) != nullptr)
                    sign->DeleteWithUndo(transaction);
                else
                    sign->MoveToMeasure(transaction, *highest, sign->GetPosition());
            }
        }
    }

    /// Ossias go with their staves. One whose staff is not in the copy counts as a staff itself.
    void MatchStaves(int firstIndex)
    {
        const CSystem* place = target.GetSystem(firstIndex);
        if (place == nullptr)
            place = target.GetLastSystem();
        const auto isShown = [&](const CStaff& staff) {
            return !staff.IsOssia() && place != nullptr && place->GetMeasure(staff.GetIndex())->IsVisible();
        };
        for (const auto& staff : target.GetStaves()) {
            if (isShown(*staff))
                shown.push_back(staff.get());
        }
        if (!context.staffOrigins.empty()) {
            const std::vector<StaffPlayer> found = ListPlayers(target);
            for (const auto& staff : target.GetStaves())
                players.emplace(staff.get(), found[staff->GetIndex()]);
            FindNamesakes();
        }
        const auto isOpen = [&](const CStaff& staff) {
            const StaffOrigin* origin = context.FindOrigin(staff);
            return (options.structureCopy || staff.GetFirstVisibleMeasure() != nullptr) &&
                   (origin == nullptr || !origin->isEmpty) &&
                   std::none_of(staves.begin(), staves.end(), [&](const auto& pair) { return pair.first == &staff; });
        };
        // Those that were copied from the same place go first, so that no other takes theirs.
        for (const bool toItsOwn : {true, false}) {
            for (const auto& from : source.GetStaves()) {
                if (from->IsOssia() || !isOpen(*from) || (toItsOwn && FindCounterpart(*from) == nullptr))
                    continue;
                CStaff& to = MatchStaff(*from);
                for (int i = 0; i < from->CountOssiasAbove(); ++i)
                    MatchOssia(*from->GetOssiaAbove(i), to, i);
                for (int i = 0; i < from->CountOssiasBelow(); ++i)
                    MatchOssia(*from->GetOssiaBelow(i), to, i);
            }
        }
        for (const auto& from : source.GetStaves()) {
            if (isOpen(*from))
                MatchStaff(*from);
        }
    }

    /// Whoever has a staff in both scores keeps it, wherever it stands and whether or not it was copied. Equal ones
    /// pair off from the top.
    void FindNamesakes()
    {
        std::map<int, const StaffOrigin*> origins; // from the top
        for (const auto& [id, origin] : context.staffOrigins) {
            if (origin.number >= 0) // no ossia
                origins.emplace(origin.index, &origin);
        }
        for (const StaffPlayer::Likeness likeness : StaffPlayer::Likenesses) {
            for (const auto& [index, origin] : origins) {
                const auto isNamesake = [&, &player = origin->player](const auto& staff) {
                    return !staff->IsOssia() && !HasNamesake(*staff) &&
                           players.at(staff.get()).IsLike(player, likeness);
                };
                const auto& there = target.GetStaves();
                const auto found =
                    namesakes.count(index) != 0 ? there.end() : std::find_if(there.begin(), there.end(), isNamesake);
                if (found != there.end())
                    namesakes.emplace(index, found->get());
            }
        }
    }

    bool HasNamesake(const CStaff& staff) const
    {
        return std::any_of(namesakes.begin(), namesakes.end(), [&](const auto& pair) { return pair.second == &staff; });
    }

    /// A staff is a tablature as a whole or not at all, so bars that bring their clef and lines must be of its kind.
    bool CanTake(const CStaff& to, const CStaff& from) const
    {
        return !options.CarriesSignatures() || to.GetMeasure(0)->GetStartClef() == nullptr ||
               to.IsTablature() == from.IsTablature();
    }

    /// Returns the first such staff that takes the music and has none of the copy yet, or null.
    template <class Condition>
    CStaff* FindFree(const CStaff& from, Condition isWanted) const
    {
        const auto found = std::find_if(target.GetStaves().begin(), target.GetStaves().end(), [&](const auto& to) {
            return !to->IsOssia() && CanTake(*to, from) &&
                   std::none_of(staves.begin(), staves.end(),
                                [&](const auto& pair) { return pair.second == to.get(); }) &&
                   isWanted(*to);
        });
        return found == target.GetStaves().end() ? nullptr : found->get();
    }

    bool HaveSameInstrument(const CStaff& to, const CStaff& from) const
    {
        const StaffOrigin* origin = context.FindOrigin(from);
        return to.GetInstrumentIndex() == MapIndex(context.instrumentMap, from.GetInstrumentIndex()) &&
               (origin == nullptr || !players.at(&to).ContradictsSameInstrument(origin->player));
    }

    /// Its namesake, or else the staff that stands where this one stood among those of its instrument or its player,
    /// when it is free.
    CStaff* FindCounterpart(const CStaff& from) const
    {
        const StaffOrigin* origin = context.FindOrigin(from);
        if (origin == nullptr)
            return nullptr;
        if (const auto namesake = namesakes.find(origin->index); namesake != namesakes.end())
            return FindFree(from, [&](const CStaff& staff) { return &staff == namesake->second; });
        CStaff* to = FindFree(from, [&](const CStaff& staff) {
            return !HasNamesake(staff) && HaveSameInstrument(staff, from) &&
                   staff.GetNumberOfInstrument() == origin->number;
        });
        return to != nullptr ? to : FindFree(from, [&](const CStaff& staff) {
            const StaffPlayer& player = players.at(&staff);
            return !HasNamesake(staff) && player.IsSameAs(origin->player) && player.number == origin->player.number;
        });
    }

    /// Its counterpart, or else the next free staff with its instrument or its player. Null when there is none.
    CStaff* FindStaffFor(const CStaff& from) const
    {
        if (CStaff* counterpart = FindCounterpart(from))
            return counterpart;
        if (CStaff* next =
                FindFree(from, [&](const CStaff& to) { return !HasNamesake(to) && HaveSameInstrument(to, from); }))
            return next;
        const StaffOrigin* origin = context.FindOrigin(from);
        if (origin == nullptr)
            return nullptr;
        if (CStaff* next = FindFree(
                from, [&](const CStaff& to) { return !HasNamesake(to) && players.at(&to).IsSameAs(origin->player); }))
            return next;
        // The second violin alone goes to the only one.
        return FindFree(from, [&](const CStaff& to) {
            return players.at(&to).IsLike(origin->player, StaffPlayer::SameInstrument);
        });
    }

    /// Where one staff is copied and one is seen, the music goes there. On another one, which is hidden there, it would
    /// stand under an empty staff. But whoever has a staff with his name keeps it.
    CStaff* FindOnlyShown(const CStaff& from, const CStaff* found) const
    {
        const StaffOrigin* origin = context.FindOrigin(from);
        const bool isSong = !context.titlesOfPieces.empty();
        if (origin == nullptr || source.GetStaffCount() != 1 || shown.size() != 1 ||
            namesakes.count(origin->index) != 0 || (found == nullptr ? !isSong : found == shown.front()))
            return nullptr;
        const bool isOfKind = shown.front()->IsPercussion() == from.IsPercussion() && CanTake(*shown.front(), from);
        return isOfKind ? shown.front() : nullptr;
    }

    /// Music without a staff gets a new one at the bottom.
    CStaff& MatchStaff(CStaff& from)
    {
        const int instrument = MapIndex(context.instrumentMap, from.GetInstrumentIndex());
        CStaff* to = FindStaffFor(from);
        if (CStaff* onlyShown = FindOnlyShown(from, to))
            to = onlyShown;
        if (to == nullptr) {
            context.usedInstruments.insert(instrument);
            to = target.InsertStaffWithUndo(transaction, CStaff::Normal, target.GetStaffCount());
            CopyIdentity(transaction, from, *to, instrument);
            SetUpLike(from, *to);
            SetSizeLike(from, *to);
        }
        return *staves.emplace_back(&from, to).second;
    }

    void MatchOssia(CStaff& from, CStaff& targetStaff, int number)
    {
        CStaff& to = *targetStaff.GetOrCreateOssia(transaction, from.GetKind(), number, from);
        if (to.GetMeasure(0)->GetStartClef() == nullptr)
            SetUpLike(from, to);
        staves.emplace_back(&from, &to);
    }

    /// Gives a new staff what the notes need to sound as they did: the lines, the clef and the key.
    void SetUpLike(const CStaff& from, CStaff& to)
    {
        const CMeasure& model = *from.GetMeasure(0);
        if (model.GetLineCount() != to.GetMeasure(0)->GetLineCount())
            to.SetLineLayoutRange(transaction, 0, target.GetSystemCount() - 1, model.GetLineCount(),
                                  model.GetBottomLinePosition(), uint32_t(model.GetParam(CMeasure::HiddenLines)));
        if (const CClefChunk* clef = model.GetStartClef())
            InsertCopyOfChunk(transaction, *to.GetMeasure(0), *clef, 0);
        if (model.GetKeySignature() != nullptr && !options.CarriesSignatures())
            model.GetKeySignature()->CopyToMeasure(transaction, *to.GetMeasure(0));
    }

    /// A new staff is as large beside the others as it was in its own score.
    void SetSizeLike(const CStaff& from, CStaff& to)
    {
        const StaffOrigin* origin = context.FindOrigin(from);
        const double size = origin != nullptr ? origin->size : GetRelativeSize(from);
        for (CMeasure* measure : to.GetMeasures()) {
            const int32_t space = target.GetStaff(0)->GetMeasure(measure->GetIndex())->GetParam(CMeasure::LineSpacing);
            measure->SetParamWithUndo(transaction, CMeasure::LineSpacing,
                                      static_cast<int32_t>(std::lround(size * space)));
        }
    }

    bool GetsMusic(const CStaff& staff) const
    {
        return std::any_of(staves.begin(), staves.end(), [&](const auto& pair) { return pair.second == &staff; });
    }

    /// New bars are printed like those beside them, whatever size and distances the copied score has. Whoever has none
    /// of the music goes on as before, but is not seen in a song of a book.
    void TakeLayoutFrom(const CSystem& neighbour, CSystem& to)
    {
        CopyParams(transaction, neighbour, to,
                   {CSystem::LineSpacing, CSystem::LabelPosition, CSystem::LeftIndent, CSystem::RightIndent});
        if (!to.IsFirstInPart() && !target.GetPart().pageSetup.FollowsScan())
            to.SetParamWithUndo(transaction, CSystem::RightIndent, 0); // Only the last line may be short.
        for (const auto& measure : neighbour.GetMeasures()) {
            CMeasure& copy = *to.GetMeasure(measure->GetStaffIndex());
            const bool goesOn = !GetsMusic(measure->GetStaff());
            measure->CopySettingsTo(transaction, copy, false, !goesOn && options.CarriesSignatures());
            if (goesOn && !measure->GetStaff().IsOssia())
                copy.SetVisibleWithUndo(transaction, measure->IsVisible() && context.titlesOfPieces.empty());
        }
    }

    /// A book may have lost most of its usual print with the pieces that were cut out of it.
    int32_t FindUsualSpaceBesideCopy() const
    {
        const std::vector<CMeasure*>& measures = target.GetNormalStaff(0)->GetMeasures();
        const bool isThere = std::any_of(measures.begin(), measures.end(), [&](const CMeasure* measure) {
            return measure->GetRowLineSpacing() == context.usualStaffSpace;
        });
        return isThere ? context.usualStaffSpace : FindUsualStaffSpace(target.GetPart());
    }

    /// A whole piece may be in larger or smaller print than the others of its book.
    void KeepSizeOfPiece(const CSystem& from, CSystem& to)
    {
        constexpr double Visible = 0.03;
        const auto spaceOf = [](const CSystem& bar) {
            return std::max(bar.GetMeasure(0)->GetParam(CMeasure::LineSpacing), 1);
        };
        const double size = double(spaceOf(from)) / context.usualStaffSpace;
        const double factor = size * usualStaffSpace / spaceOf(to);
        if (std::abs(factor - 1) < Visible)
            return;
        for (const auto& measure : to.GetMeasures()) {
            for (const auto param : {CMeasure::SpaceAbove, CMeasure::SpaceBelow, CMeasure::LineSpacing})
                measure->SetParamWithUndo(transaction, param,
                                          static_cast<int32_t>(std::lround(measure->GetParam(param) * factor)));
        }
    }

    /// Returns the key in which a staff would go on in new bars.
    static int FindKeyBefore(const CStaff& staff, int bar)
    {
        const CKeySignatureChunk* key = staff.GetMeasure(std::max(bar - 1, 0))->GetKeySignature().get();
        return key == nullptr ? 0 : key->GetKeyValue();
    }

    /// Those who have none of the new music rest in it, and change their key with the others. A player who never has
    /// one, as of horns and timpani, changes nobody's.
    void BringOthersAlong(int firstIndex, const std::map<const CStaff*, int>& keysBefore)
    {
        const auto changesKey = [&](const auto& pair) {
            const CKeySignatureChunk* key = pair.second->GetMeasure(firstIndex)->GetKeySignature().get();
            const auto before = keysBefore.find(pair.second);
            return !pair.second->IsPercussion() && !pair.second->IsOssia() && key != nullptr &&
                   key->GetKeyValue() != (before == keysBefore.end() ? 0 : before->second);
        };
        const auto leader = std::find_if(staves.begin(), staves.end(), changesKey);
        for (const auto& staff : target.GetStaves()) {
            if (staff->IsOssia() || GetsMusic(*staff))
                continue;
            for (const auto& bar : source.GetSystems()) {
                CMeasure& measure = *staff->GetMeasure(firstIndex + bar->GetIndex());
                const CMeasure* led = leader == staves.end() ? nullptr : bar->GetMeasure(leader->first->GetIndex());
                if (led != nullptr && led->BeginsKeySignature() && !staff->IsPercussion())
                    measure.SetKeySignatureWithUndo(
                        transaction,
                        KeyForInstrument(led->GetKeySignature()->GetKeyValue(),
                                         FindWrittenShift(*leader->first, *staff, 0, context)),
                        false);
                if (measure.IsVisible() && measure.CountVerticalEvents() == 0 && bar->GetMultiRestCount() == 0)
                    measure.InsertWholeRest(transaction);
            }
        }
    }

    /// Bars that only change places in their score still belong to the page from which they were read.
    void KeepPlaceOnScan(const CMeasure& from, CMeasure& to)
    {
        const RecogRect& place = from.GetRecogRect();
        const PageImageList& own = source.GetPart().pageImages;
        const PageImageList& there = target.GetPart().pageImages;
        const auto page = static_cast<size_t>(place.page);
        if (place.HasPlace() && page < std::min(own.size(), there.size()) && own[page].path == there[page].path &&
            own[page].page == there[page].page)
            transaction.Run<COpMeasureRecogRect>(to, place);
    }

    void PasteBar(CSystem& from, int index)
    {
        const bool isNew = options.insertBars || index >= target.GetSystemCount();
        CSystem& to =
            isNew ? *target.InsertSystemWithUndo(transaction, index, options.beforeBarline || !options.insertBars)
                  : *target.GetSystem(index);
        if (isNew) {
            to.ResizeWithUndo(transaction, from.GetNominalWidth());
            CopyParams(transaction, from, to, {CSystem::FollowMetre});
        }
        if (options.CarriesSignatures())
            PasteTimeSignature(transaction, from, to);

        for (const auto& measure : to.GetMeasures()) {
            if (options.replaceContent && (GetsMusic(measure->GetStaff()) || context.copiesWholeBars))
                measure->DeleteMusicWithUndo(transaction);
        }
        for (const auto& [fromStaff, toStaff] : staves) {
            CMeasure& measure = *from.GetMeasure(fromStaff->GetIndex());
            measure.PasteInto(transaction, *to.GetMeasure(toStaff->GetIndex()), 0, context);
            if (isNew)
                KeepPlaceOnScan(measure, *to.GetMeasure(toStaff->GetIndex()));
        }

        if (isNew)
            TakeLayoutFrom(to.GetNextSystem() != nullptr ? *to.GetNextSystem() : *to.GetPrevSystem(), to);
        if (isNew && !context.titlesOfPieces.empty())
            KeepSizeOfPiece(from, to);

        // A rest over several bars is not pasted onto notes that stay: it would delete them.
        const bool hasNotes = std::any_of(to.GetMeasures().begin(), to.GetMeasures().end(),
                                          [](const auto& measure) { return measure->CountVerticalEvents() > 0; });
        const int32_t restCount = hasNotes ? 0 : from.GetMultiRestCount();
        if (to.GetMultiRestCount() != restCount)
            to.SetMultiRestWithUndo(transaction, restCount);
    }

    /// Behind such a barline, new bars belong neither to the section before it nor to a repeated one that follows.
    static bool EndsSection(const CBarlineChunk& barline)
    {
        return barline.GetPrecedingBar() != nullptr && DividesRepeats(barline) &&
               (barline.ClosesRepeat() || barline.ClosesEnding() || DividesPieces(barline));
    }

    /// A copy that is repeated itself, and comes before the sign that closes another section, does not go into that
    /// one. No music does that was to come behind the end.
    void EndSectionBefore(CBarlineChunk& start, CBarlineChunk& end)
    {
        const CSystem& first = *source.GetFirstSystem();
        const bool isRepeated = first.GetStartBarline()->OpensRepeat() || IsRepeatedFrom(first);
        const bool isBeforeSign = options.insertBars && options.beforeBarline && start.GetPrecedingBar() != nullptr;
        if (((isBeforeSign && isRepeated) || isMergedBehindEnd) && end.GetStartingEndings() == 0)
            BarlineSigns::MoveEndOfSection(transaction, end, start);
    }

    /// A piece that is repeated from its beginning needs no sign there, until an introduction comes before it.
    void OpenRepeat(CBarlineChunk& barline)
    {
        BarlineSigns signs(barline);
        signs.StartRepeat(true);
        signs.WriteTo(transaction, barline);
    }

    /// The signs of the copy's barlines are added to those that are there. At its ends only those of its own music are.
    /// Where a copy with repeats of its own takes the place of other bars, its inner barlines take that of theirs.
    void PasteBarlines(int firstIndex)
    {
        const auto& bars = source.GetSystems();
        const bool bringsRepeats =
            options.replaceContent && (source.GetFirstSystem()->GetStartBarline()->OpensRepeat() ||
                                       std::any_of(bars.begin(), bars.end(), [](const auto& bar) {
                                           return bar->GetEndBarline()->GetKind() >= CBarlineChunk::StartRepeat;
                                       }));
        CBarlineChunk& start = *target.GetSystem(firstIndex)->GetStartBarline();
        CBarlineChunk& endOfPaste = *target.GetSystem(firstIndex + source.GetSystemCount() - 1)->GetEndBarline();
        if (options.staysInPiece)
            BarlineSigns::EndPieceBehind(transaction, start, endOfPaste);
        else
            EndSectionBefore(start, endOfPaste);
        BarlineSigns startSigns(start);
        startSigns.AddStartOf(*source.GetFirstSystem()->GetStartBarline());
        if (start.GetPrecedingBar() != nullptr && IsRepeatedFrom(*source.GetFirstSystem())) {
            // Behind a closed bracket it would begin there, too, but no player could see that.
            if (!DividesRepeats(start) || (start.ClosesEnding() && !start.ClosesRepeat()))
                startSigns.StartRepeat(true);
            startSigns.RepeatAsOftenAsFrom(*source.GetFirstSystem()->GetStartBarline());
        }
        startSigns.WriteTo(transaction, start);
        const bool isAppended =
            options.insertBars && firstIndex > 0 && firstIndex + source.GetSystemCount() == target.GetSystemCount();
        const bool standsBetweenPieces = DividesPieces(start);
        for (const auto& bar : source.GetSystems()) {
            CBarlineChunk& end = *target.GetSystem(firstIndex + bar->GetIndex())->GetEndBarline();
            if (bringsRepeats && bar->GetNextSystem() != nullptr) {
                PasteBarline(transaction, *bar->GetEndBarline(), end);
                continue;
            }
            BarlineSigns signs(end);
            signs.AddEndOf(*bar->GetEndBarline());
            const bool wasEndOfPiece = bar->GetEndBarline()->GetKind() == CBarlineChunk::Final;
            const bool goesOn = end.GetFollowingBar() != nullptr && !standsBetweenPieces;
            // One more chorus only ends the piece in place of the music before it, whose final barline moves there.
            const bool endsSamePiece = isAppended && bar->GetNextSystem() == nullptr && !context.beginsPiece &&
                                       start.GetKind() == CBarlineChunk::Final;
            if (wasEndOfPiece && (goesOn || endsSamePiece) && !options.structureCopy)
                signs.ChangeEnd(end.GetKind());
            if (bar->GetNextSystem() != nullptr)
                signs.AddStartOf(*bar->GetEndBarline());
            signs.WriteTo(transaction, end);
        }
        if (isAppended)
            target.MoveFinalBarlineToEnd(transaction, start);
    }

    CEditTransaction& transaction;
    const CSystemManager& source;
    CSystemManager& target;
    PasteContext& context;
    const PasteOptions& options;
    bool isMergedBehindEnd = false; ///< There are no bars with which the copy could be merged.
    const int32_t usualStaffSpace = FindUsualSpaceBesideCopy(); ///< as large as that of the score it comes from
    std::unordered_map<const CStaff*, StaffPlayer> players;     ///< of the staves that the target had before
    std::map<int, const CStaff*> namesakes;          ///< in the target, by the places of the staves in the copied score
    std::vector<CStaff*> shown;                      ///< where the paste begins
    std::vector<std::pair<CStaff*, CStaff*>> staves; ///< of the copy, and where each goes
};

} // namespace

const StaffOrigin* PasteContext::FindOrigin(const CStaff& staff) const
{
    const auto found = staffOrigins.find(staff.GetId());
    return found == staffOrigins.end() ? nullptr : &found->second;
}

void CPart::PasteInto(CEditTransaction& transaction, CPart& target, int barIndex, PasteContext& context)
{
    CSystemManager& bars = target.GetSystemManager();
    BarPaster(transaction, *systemManager, bars, context).Run(std::clamp(barIndex, 0, bars.GetSystemCount()));
}

void CStaff::PasteSpannersInto(CEditTransaction& transaction, CStaff& target, PasteContext& context) const
{
    const CSystemManager::UpdatePause pause(*target.manager);
    PasteSpanners(transaction, *this, target, context);
}

void CStaff::PasteInto(CEditTransaction& transaction, CStaff& target, int barIndex, PasteContext& context)
{
    CSystemManager& bars = *target.manager;
    barIndex = std::clamp(barIndex, 0, bars.GetSystemCount());
    const PasteOptions& options = context.options;
    const CSystemManager::UpdatePause pause(bars);
    for (CMeasure* measure : measures) {
        const CSystem& from = measure->GetSystem();
        const int toIndex = barIndex + from.GetIndex();
        const bool isNew = toIndex >= bars.GetSystemCount();
        CSystem& to = isNew ? *bars.InsertSystemWithUndo(transaction, toIndex, false) : *bars.GetSystem(toIndex);
        if (isNew || !options.keepsBars)
            PasteShapeOfBar(transaction, from, to);
        measure->PasteInto(transaction, *to.GetMeasure(target.index), 0, context);
    }
    PasteSpanners(transaction, *this, target, context);
    if (options.continuesStaff) {
        target.GetMeasure(barIndex)->RemoveRedundantClefs(transaction);
        return;
    }
    CopyIdentity(transaction, *this, target, MapIndex(context.instrumentMap, instrumentIndex));
    CopyMixerSettings(*this, target);
}

} // namespace vx
