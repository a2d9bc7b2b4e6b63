// The notes of a measure that has been read go into the score.

#include "IO/MusicXMLNames.h"
#include "IO/MusicXML_Import/MusicXMLImport.h"
#include "IO/MusicXML_Import/XmlNumbers.h"
#include "IO/Xml/VXXmlDocument.h"
#include "Score/Chunks/Notes/RestChunk.h"
#include "Score/Chunks/Notes/StemArticulations.h"
#include "Score/Chunks/Notes/StemChunk.h"
#include "Score/Chunks/Notes/StemSide.h"
#include "Score/Chunks/Notes/TabulatureNoteChunk.h"
#include "Score/Chunks/Notes/TabulatureStemChunk.h"
#include "Score/Chunks/Signs/ClefChunk.h"
#include "Score/Measure.h"
#include "Score/Operations/EditTransaction.h"
#include "Score/Staff.h"
#include "Score/System.h"

#include <algorithm>
#include <cmath>
#include <iterator>
#include <set>
#include <utility>

namespace vx {

using namespace musicxml;

namespace {

constexpr size_t MostHeads = 64; // of a chord

bool ShowsAnything(const Voice& voice)
{
    return std::any_of(voice.begin(), voice.end(),
                       [](const Chord& chord) { return !chord.hidden && !chord.isGuest && !chord.IsGrace(); });
}

/// Some files put a fermata at its own time by a rest that nobody sees. It belongs to what the staff shows there.
void PutFermatasOnShownChords(std::vector<Voice>& voices)
{
    const auto findShown = [&](Time time) -> Chord* {
        for (Voice& voice : voices) {
            for (Chord& chord : voice) {
                if (!chord.hidden && chord.onset <= time && time < chord.GetEnd())
                    return &chord;
            }
        }
        return nullptr;
    };
    for (Voice& voice : voices) {
        for (Chord& rest : voice) {
            const bool isUnseen = rest.hidden && rest.IsRest() && rest.fermata != 0;
            if (Chord* shown = isUnseen ? findShown(rest.onset) : nullptr)
                shown->fermata = std::exchange(rest.fermata, 0);
        }
    }
}

/// They stand above their notes, wherever the stem is.
bool IsOrnament(ArticulationKind kind)
{
    return std::any_of(std::begin(Marks), std::end(Marks),
                       [&](const MarkName& mark) { return mark.kind == kind && mark.group == Ornaments; });
}

/// Returns all but the rests, in the order of the file.
std::vector<Chord*> CollectChords(std::vector<std::vector<Voice>>& staves)
{
    std::vector<Chord*> chords;
    for (std::vector<Voice>& voices : staves) {
        for (Voice& voice : voices) {
            for (Chord& chord : voice) {
                if (!chord.IsRest())
                    chords.push_back(&chord);
            }
        }
    }
    std::sort(chords.begin(), chords.end(), [](const Chord* a, const Chord* b) { return a->order < b->order; });
    return chords;
}

bool EndsLine(const CVXXmlElement& direction)
{
    for (const CVXXmlElement& type : direction) {
        for (const char* name : {"wedge", "dashes", "pedal"}) {
            const CVXXmlElement* line = type.FindChild(name);
            if (line != nullptr && line->GetAttribute("type") == "stop")
                return true;
        }
    }
    return false;
}

/// Returns how far above its staff the file sets a direction that has only words, or 0.
int64_t HeightOfWords(const CVXXmlElement& direction)
{
    const CVXXmlElement* type = direction.FindChild("direction-type");
    const CVXXmlElement* words = type == nullptr ? nullptr : type->FindChild("words");
    return words == nullptr ? 0 : std::max<int64_t>(ReadNumber(words->GetAttribute("default-y")).value_or(0), 0);
}

/// Whether short notes follow each other without words. Hardly anybody means them to have flags.
bool LacksBeams(const std::vector<Chord>& chords)
{
    const auto isShort = [](const Chord& chord) {
        return !chord.IsRest() && !chord.IsGrace() && chord.lyrics.empty() && chord.durationCode >= duration::Eighth;
    };
    return std::adjacent_find(chords.begin(), chords.end(), [&](const Chord& a, const Chord& b) {
               return a.voice == b.voice && a.GetEnd() == b.onset && isShort(a) && isShort(b);
           }) != chords.end();
}

} // namespace

/// The first words at a note stand next to the staff, but the file may begin with the highest ones.
void MusicXMLImporter::PutLowestWordsFirst()
{
    std::vector<Sign>& signs = measure.signs;
    for (auto first = signs.begin(); first != signs.end();) {
        const auto end = std::find_if(first, signs.end(), [&](const Sign& sign) {
            return HeightOfWords(*sign.element) == 0 || sign.time != first->time;
        });
        std::stable_sort(first, end, [](const Sign& a, const Sign& b) {
            return HeightOfWords(*a.element) < HeightOfWords(*b.element);
        });
        first = end == first ? std::next(first) : end;
    }
}

void MusicXMLImporter::WriteMeasure()
{
    promisesBeams = promisesBeams && !LacksBeams(measure.chords);
    TieLongerOnesOfUnisons(measure.chords);
    FindTieEnds();
    TakeSlursFromRests();
    AssignBeams();
    PartChordsOfBothHands();
    BringSlursToOneStaff();
    TurnStemsApart(measure.chords);
    HoldSyllables();
    measure.tuplets = FindTuplets(measure.chords);
    const Time length = TakeRestingStaves();
    std::vector<std::vector<Voice>> staves = ArrangeStaves(length);
    std::vector<Chord*> chords = CollectChords(staves);
    SpreadMoments(staves, length);

    // The clefs come first: a note finds its place by the clef that is in force there.
    for (const Sign& sign : measure.signs) {
        if (sign.element->name == "clef")
            ReadClef(*sign.element, measure.grid.GetClefPosition(sign.time));
    }
    FindOctaveLines(); // By these, too.
    for (size_t staff = 0; staff < staves.size(); ++staff)
        WriteVoices(static_cast<int>(staff), staves[staff]);
    WriteSigns();
    FinishSlurs(chords);
    WriteMarks(chords);
    std::stable_sort(chords.begin(), chords.end(), [](const Chord* a, const Chord* b) {
        return a->written->GetPosition() < b->written->GetPosition();
    });
    WriteTies(chords, length);
    RestoreAlterations(chords);
    // The next staff asks for each of its notes, and now these notes are in the processor's cache.
    for (const MusicXMLStaffEntry& entry : current.entry->staves)
        entry.staff->GetMeasure(measure.bar->GetIndex())->HasNotesElsewhere();
}

/// A player who has a bar for himself may stand there alone, or beside rests of the other that nobody sees. He keeps
/// his place, or the bar would belong to the other.
void MusicXMLImporter::KeepPlaceOfPlayer(std::vector<Voice>& voices) const
{
    const auto hasNotes = [](const Voice& voice) {
        return std::any_of(voice.begin(), voice.end(), [](const Chord& chord) { return !chord.IsRest(); });
    };
    if (!hasNotes(voices.front()) || std::any_of(voices.begin() + 1, voices.end(), ShowsAnything))
        return;
    const auto place = current.placesOfPlayers.find(voices.front().front().voice);
    if (place != current.placesOfPlayers.end() && place->second < voices.size())
        std::swap(voices.front(), voices[place->second]);
}

/// Takes the chords of the measure. Returns the voices of each staff.
std::vector<std::vector<Voice>> MusicXMLImporter::ArrangeStaves(Time length)
{
    std::vector<std::vector<Chord>> chordsOfStaves(current.entry->staves.size());
    for (std::vector<Chord>& chords : chordsOfStaves)
        chords.reserve(measure.chords.size());
    for (Chord& chord : measure.chords) {
        chord.order = static_cast<size_t>(&chord - measure.chords.data());
        const auto home = current.homes.find(chord.voice);
        chord.isAway = home != current.homes.end() && home->second != chord.staff;
        chordsOfStaves[chord.staff].push_back(std::move(chord));
    }
    std::vector<std::vector<Voice>> staves;
    for (std::vector<Chord>& chords : chordsOfStaves) {
        const bool isTablature = current.entry->staves[staves.size()].staff->IsTablature();
        staves.push_back(ArrangeVoices(std::move(chords),
                                       isTablature ? CTabulatureStemChunk::VoiceCount : CStaff::VoiceCount, length));
        if (!isTablature)
            KeepPlaceOfPlayer(staves.back());
    }
    return staves;
}

/// Finds the places of all that begins or ends in the measure.
void MusicXMLImporter::SpreadMoments(const std::vector<std::vector<Voice>>& staves, Time length)
{
    for (const std::vector<Voice>& voices : staves) {
        for (const Voice& voice : voices) {
            for (const Chord& chord : voice) {
                measure.grid.AddMoment(chord.onset, chord.IsGrace());
                if (!chord.IsRest() && (chord.hasBreath || chord.wavyLines.size() > 1))
                    measure.grid.AddMoment(chord.GetEnd());
            }
        }
    }
    for (const Sign& sign : measure.signs)
        measure.grid.AddMoment(sign.time);
    measure.grid.Spread(length);
}

void MusicXMLImporter::WriteSigns()
{
    // The file goes through the voices one after the other, but a hairpin ends where the next one may begin.
    std::stable_sort(measure.signs.begin(), measure.signs.end(), [](const Sign& a, const Sign& b) {
        return std::pair(a.time, !EndsLine(*a.element)) < std::pair(b.time, !EndsLine(*b.element));
    });
    PutLowestWordsFirst();
    for (const Sign& sign : measure.signs) {
        if (sign.element->name == "direction")
            ReadDirection(*sign.element, sign.time);
        else if (sign.element->name == "sound")
            ReadSound(*sign.element, sign.time);
        else if (sign.element->name == "harmony")
            WriteChordSymbol(*sign.element, sign.time);
        else if (sign.element->name == "figured-bass")
            WriteFigures(*sign.element, sign.time);
    }
    EndLongWords(LongestWordInBars);
}

/// A beam belongs to the staff of its first chord, and takes the others there. What is tied to one of them follows it.
void MusicXMLImporter::AssignBeams()
{
    for (Chord& chord : measure.chords) {
        chord.staff = FindTiedStaff(chord);
        const std::pair key(chord.voice, chord.IsGrace());
        tellsBeams |= !chord.beamRole.empty();
        if (chord.beamRole == "begin" && !chord.IsRest()) {
            current.openBeams[key] = current.beams.size();
            current.beams.push_back({chord.staff});
        }
        else if (chord.beamRole == "continue" && current.openBeams.count(key) == 0) { // It has begun over a rest.
            current.openBeams[key] = current.beams.size();
            current.beams.push_back({chord.staff});
        }
        else if (chord.beamRole.empty() && !chord.IsRest())
            current.openBeams.erase(key); // Some programs leave out the end of a beam.
        const auto open = current.openBeams.find(key);
        if (open == current.openBeams.end() ||
            (chord.beamRole != "begin" && chord.beamRole != "continue" && chord.beamRole != "end"))
            continue;

        const int home = current.beams[open->second].staff;
        const bool suitsStaff = home == chord.staff || (!current.entry->staves[home].staff->IsTablature() &&
                                                        !current.entry->staves[chord.staff].staff->IsTablature());
        if (!chord.IsRest() && chord.durationCode >= duration::Eighth && suitsStaff && chord.ReachesFrom(home)) {
            chord.beam = open->second;
            chord.staff = home;
        }
        if (chord.beamRole == "end")
            current.openBeams.erase(open);
    }
    BringEndsOfRuns();
    // The beams of later voices are known now.
    for (Chord& chord : measure.chords)
        chord.staff = chord.beam ? chord.staff : FindTiedStaff(chord);
    // Grace notes that are held into a chord go where that is.
    for (Chord& grace : measure.chords) {
        const auto isTarget = [&](const Chord& chord) {
            return !chord.IsGrace() && chord.staff != grace.staff && grace.ReachesFrom(chord.staff) &&
                   std::any_of(grace.heads.begin(), grace.heads.end(), [&](const Head& head) {
                       return head.startsTie && chord.TakesTie(head, grace.GetEnd());
                   });
        };
        const auto target = !grace.IsGrace() || grace.beam
                                ? measure.chords.end()
                                : std::find_if(measure.chords.begin(), measure.chords.end(), isTarget);
        if (target != measure.chords.end())
            grace.staff = target->staff;
    }
}

/// A run that crosses to the other hand's staff in its beams often ends there with a lone note, which stays with it.
void MusicXMLImporter::BringEndsOfRuns()
{
    for (Chord& chord : measure.chords) {
        const auto home = current.homes.find(chord.voice);
        if (chord.IsGrace() || home == current.homes.end())
            continue;
        const bool endsRun = current.crossingVoices.erase(chord.voice) != 0 && !chord.IsRest() && !chord.beam;
        if (chord.beam && chord.staff == home->second && chord.heads.front().staff != chord.staff)
            current.crossingVoices.insert(chord.voice);
        else if (endsRun && chord.staff != home->second && MayGoTo(home->second, {&chord}))
            chord.staff = home->second;
    }
}

/// Returns the staves from which ties lead to a note of the chord.
std::set<int> MusicXMLImporter::FindStavesOfTies(const Chord& chord, const Head& head) const
{
    std::set<int> staves;
    if (!head.stopsTie)
        return staves;
    const auto adjoins = [&](const Head& other, Time end) {
        return other.startsTie && other.CanBeTiedTo(head) && end == chord.onset;
    };
    for (const Chord& other : measure.chords) {
        if (std::any_of(other.heads.begin(), other.heads.end(),
                        [&](const Head& from) { return adjoins(from, other.GetEnd()); }))
            staves.insert(other.staff);
    }
    for (const PendingTie& tie : current.pendingTies) {
        if (adjoins(tie.head, tie.end))
            staves.insert(tie.staff);
    }
    return staves;
}

bool MusicXMLImporter::MayStandOn(int staff, const Chord& chord) const
{
    return chord.ReachesFrom(staff) && !current.entry->staves[staff].staff->IsTablature();
}

/// Returns the staff of a chord, or that to which its tied notes have gone. The numbers of a tablature never leave it.
int MusicXMLImporter::FindTiedStaff(const Chord& chord) const
{
    if (current.entry->staves[chord.staff].staff->IsTablature())
        return chord.staff;
    std::set<int> staves;
    for (const Head& head : chord.heads)
        staves.merge(FindStavesOfTies(chord, head));
    const auto found = std::find_if(staves.begin(), staves.end(), [&](int staff) { return MayStandOn(staff, chord); });
    return staves.count(chord.staff) != 0 || found == staves.end() ? chord.staff : *found;
}

/// A tie never leaves its staff. A chord that one hand holds on for both is written as one of each.
void MusicXMLImporter::PartChordsOfBothHands()
{
    for (size_t index = 0; index < measure.chords.size(); ++index) {
        Chord& chord = measure.chords[index];
        if (chord.heads.size() < 2 || chord.IsGrace() || chord.timeModification.Scales() ||
            current.entry->staves[chord.staff].staff->IsTablature())
            continue;
        Chord held; // by the other hand
        held.onset = chord.onset;
        held.length = chord.length;
        held.voice = chord.voice;
        held.staff = chord.staff;
        held.durationCode = chord.durationCode;
        held.dots = chord.dots;
        held.hidden = chord.hidden;
        std::vector<Head> others;
        for (const Head& head : chord.heads) {
            const std::set<int> staves = FindStavesOfTies(chord, head);
            const int staff = staves.empty() || staves.count(chord.staff) != 0 ? chord.staff : *staves.begin();
            const bool isHeld =
                staff != chord.staff && MayStandOn(staff, chord) && (held.heads.empty() || held.staff == staff);
            held.staff = isHeld ? staff : held.staff;
            (isHeld ? held.heads : others).push_back(head);
        }
        if (held.heads.empty() || others.empty())
            continue;
        chord.heads = std::move(others);
        measure.chords.insert(measure.chords.begin() + static_cast<std::ptrdiff_t>(index) + 1, std::move(held));
    }
}

/// The notes over which a syllable is held show its extender, up to the next syllable or rest of the voice.
void MusicXMLImporter::HoldSyllables()
{
    for (Chord& chord : measure.chords) {
        MusicXMLStaffEntry& staff = current.entry->staves[chord.staff];
        staff.chordCount += chord.IsRest() ? 0 : 1;
        staff.syllableCount += chord.lyrics.empty() ? 0 : 1;
        std::map<int, int>& open = staff.openExtenders;
        for (const LyricSyllable& syllable : chord.lyrics)
            open.erase(syllable.line);
        std::vector<LyricSyllable> held;
        for (auto extender = open.begin(); extender != open.end();) {
            const bool isOwn = extender->second == chord.voice && !chord.IsGrace();
            if (isOwn && !chord.IsRest())
                held.push_back({ExtenderText, LyricSyllable::Extender, extender->first});
            extender = isOwn && chord.IsRest() ? open.erase(extender) : std::next(extender);
        }
        for (const LyricSyllable& syllable : chord.lyrics) {
            if (syllable.separator == LyricSyllable::Extender)
                open[syllable.line] = chord.voice;
        }
        chord.lyrics.insert(chord.lyrics.begin(), held.begin(), held.end());
    }
}

/// A staff that rests throughout gets its rest at the end, when all parts have said how long the bar is.
Time MusicXMLImporter::TakeRestingStaves()
{
    std::vector<Chord>& chords = measure.chords;
    std::vector<int> uses(current.entry->staves.size());
    for (const Chord& chord : chords) {
        ++uses[chord.staff];
        for (const Head& head : chord.heads)
            ++uses[head.staff];
    }

    BarEntry& bar = barEntries[measure.bar->GetIndex()];
    const auto fillsBar = [&](const Chord& chord) {
        return chord.mayFillBar && uses[chord.staff] == 1 && chord.onset == 0 && chord.lyrics.empty() &&
               chord.dynamics.empty();
    };
    for (int staff = 0; staff < static_cast<int>(uses.size()); ++staff) {
        // A hand that plays on the other staff does not rest.
        const bool isAway = std::any_of(chords.begin(), chords.end(), [&](const Chord& chord) {
            const auto home = current.homes.find(chord.voice);
            return home != current.homes.end() && home->second == staff;
        });
        if (uses[staff] == 0)
            bar.resting.push_back({&GetMeasure(staff), isAway});
    }
    Time lengthOfNotes = 0;
    Time lengthOfRests = measure.forwardedTo;
    for (const Chord& chord : chords) {
        if (fillsBar(chord))
            bar.resting.push_back({&GetMeasure(chord.staff), chord.hidden, chord.fermata, true});
        Time& length = fillsBar(chord) ? lengthOfRests : lengthOfNotes;
        length = std::max(length, chord.GetEnd());
    }
    chords.erase(std::remove_if(chords.begin(), chords.end(), fillsBar), chords.end());

    // Less than a division more is only rounded.
    if (lengthOfNotes != 0 && measure.forwardedTo >= lengthOfNotes + QuarterTime / divisions)
        lengthOfNotes = measure.forwardedTo;
    bar.lengthOfNotes = std::max(bar.lengthOfNotes, lengthOfNotes);
    bar.lengthOfRests = std::max(bar.lengthOfRests, lengthOfRests);
    return lengthOfNotes != 0 ? lengthOfNotes : lengthOfRests;
}

CVerticalEventChunk& MusicXMLImporter::AddEvent(CMeasure& target, int32_t position)
{
    auto event = std::make_unique<CVerticalEventChunk>(transaction->NextObjectId());
    event->SetPosition(position);
    return static_cast<CVerticalEventChunk&>(target.AddChunk(std::move(event)));
}

void MusicXMLImporter::WriteVoices(int staffIndex, std::vector<Voice>& voices)
{
    CMeasure& target = GetMeasure(staffIndex);
    PutFermatasOnShownChords(voices);
    const bool hasSeveral = std::any_of(voices.begin() + 1, voices.end(), [](const Voice& v) { return !v.empty(); });
    const bool showsSeveral = std::count_if(voices.begin(), voices.end(), ShowsAnything) > 1;
    const Voice& first = voices.front();
    const bool onlyRests =
        !hasSeveral && first.size() == 1 && first.front().IsRest() && first.front().durationCode == duration::Whole;
    std::map<Time, CVerticalEventChunk*> events;
    for (int slot = 0; slot < static_cast<int>(voices.size()); ++slot) {
        for (Chord& chord : voices[slot]) {
            CVerticalEventChunk* event = chord.IsGrace() ? nullptr : events[chord.onset];
            if (chord.IsGrace()) {
                event = &AddEvent(target, measure.grid.TakeGracePosition(chord.onset));
                event->SetGraceKind(chord.grace);
            }
            else if (event == nullptr) {
                event = events[chord.onset] =
                    &AddEvent(target, onlyRests ? MeasureWidth / 2 : measure.grid.GetPosition(chord.onset));
            }
            WriteChord(chord, *event, slot, !showsSeveral ? 0 : slot % 2 == 0 ? 1 : -1);
            // The times hang on the voices, so no later edit of the measure may sort them anew.
            if (hasSeveral)
                chord.written->SetPermanentVoice(slot);
        }
        WriteTremolos(voices[slot]);
        WriteTuplets(voices[slot]);
    }
}

/// The usual direction is that of the voice's stems among other voices, or 0.
void MusicXMLImporter::WriteChord(Chord& chord, CVerticalEventChunk& event, int voice, int usualDirection)
{
    const int32_t id = transaction->NextObjectId();
    chord.heads.resize(std::min(chord.heads.size(), MostHeads));
    if (chord.IsRest()) {
        chord.written =
            &event.AttachDurationChunk(std::make_unique<CRestChunk>(id, chord.durationCode, chord.dots), voice);
    }
    else if (event.GetStaff()->IsTablature()) {
        chord.written = &event.AttachDurationChunk(
            std::make_unique<CTabulatureStemChunk>(id, chord.durationCode, chord.dots), voice);
        WriteFrets(chord, static_cast<CTabulatureStemChunk&>(*chord.written));
    }
    else {
        chord.written =
            &event.AttachDurationChunk(std::make_unique<CStemChunk>(id, chord.durationCode, chord.dots), voice);
        WriteStem(chord, static_cast<CStemChunk&>(*chord.written), usualDirection);
    }
    chord.written->SetHidden(chord.hidden);
    chord.written->SetParam(CDurationChunk::Fermata, chord.fermata);

    if (chord.beam) {
        Beam& beam = current.beams[*chord.beam];
        beam.stems.push_back(chord.written);
        beam.toldDirections += chord.stemDirection;
        beam.hasDirection |= chord.stemDirection != 0 || usualDirection != 0 || chord.IsGrace();
    }
    if (chord.hooksForward)
        chord.written->SetParam(CDurationChunk::HookDirection, *chord.hooksForward);
    for (LyricSyllable syllable : chord.lyrics) {
        if (syllable.separator == LyricSyllable::Extender && syllable.text != ExtenderText)
            syllable.separator = LyricSyllable::EndOfWord;
        if (syllable.text != ExtenderText || event.GetLyric(syllable.line).IsEmpty())
            event.SetLyric(syllable.line, syllable);
    }
    for (const CVXXmlElement* dynamics : chord.dynamics)
        ReadDynamics(*dynamics, {event.GetMeasure(), event.GetPosition() - 1});
    for (const Head& head : chord.heads) {
        const auto record = current.entry->instruments.find(head.instrumentId);
        if (record != current.entry->instruments.end())
            AssignVoiceInstrument(current.entry->staves[chord.staff], voice, record->second);
    }
}

void MusicXMLImporter::WriteStem(Chord& chord, CStemChunk& stem, int usualDirection)
{
    for (Head& head : chord.heads) {
        head.written = &stem.AddNote(
            std::make_unique<CNoteChunk>(transaction->NextObjectId(), FindNotePosition(chord, head), head.accidental));
        head.written->SetParam(CNoteChunk::HeadKindParam, head.kind);
    }

    const int told = chord.stemDirection != 0 ? chord.stemDirection : usualDirection;
    const bool up = told != 0 ? told > 0 : chord.IsGrace() || !CallsForStemDown(stem.GetMiddle());
    const int32_t length = std::abs(stem.GetStoredLength()) / (chord.IsGrace() ? 2 : 1);
    stem.SetStemLength(up ? length : -length);

    if (chord.marks.empty())
        return;
    StemArticulations marks = StemArticulations::FromSettings();
    for (const Mark& mark : chord.marks) { // A turn may also begin with a mordent.
        const bool below = mark.below.value_or(up && !IsOrnament(mark.kind));
        marks = marks.Joined(StemArticulations().With(mark.kind, !below));
    }
    marks.upperAccidental = chord.upperAccidental;
    marks.lowerAccidental = chord.lowerAccidental;
    stem.SetArticulations(marks);
}

/// The first note on each string tunes it, so that the frets sound as the file says.
void MusicXMLImporter::WriteFrets(Chord& chord, CTabulatureStemChunk& stem)
{
    const CMeasure& target = *stem.GetMeasure();
    const int stringCount = target.GetLineCount();
    const int transposition = current.entry->soundsAsWritten ? *current.entry->transposition : 0;
    for (Head& head : chord.heads) {
        const int key = KeyOfDiatonicStep(head.step) + head.alteration - transposition;
        const bool isFingered = head.string && head.fret && *head.string <= stringCount;
        head.number = isFingered ? nullptr : InsertTabNoteForKey(*transaction, stem, key);
        if (head.number != nullptr)
            continue;
        const int string = isFingered ? stringCount - *head.string : 0;
        auto note = std::make_unique<CTabulatureNoteChunk>(transaction->NextObjectId());
        note->SetString(string);
        note->SetFret(head.fret.value_or(0));
        head.number = &stem.AddNote(std::move(note));

        CClefChunk& clef = *target.GetStartClef();
        if (!isFingered || key < *head.fret || !current.entry->staves[chord.staff].tunedStrings.insert(string).second)
            continue;
        const int open = key - *head.fret;
        // What is not said of the other strings is the usual tuning, in the same octave.
        const int octaves = clef.GetStringPitches().empty()
                                ? int(std::lround((open - clef.GetStringPitch(string)) / double(SemitonesInOctave)))
                                : 0;
        for (int other = 0; other < stringCount; ++other) {
            const int usual = std::max(clef.GetStringPitch(other) + octaves * SemitonesInOctave, 0);
            clef.SetStringPitch(other, static_cast<uint8_t>(other == string ? open : usual));
        }
    }
}

int32_t MusicXMLImporter::FindNotePosition(const Chord& chord, const Head& head)
{
    const bool isBeside =
        std::abs(head.staff - chord.staff) == 1 && !current.entry->staves[head.staff].staff->IsTablature();
    const int32_t flag = !isBeside                  ? PositionOnOwnStaff
                         : head.staff < chord.staff ? PositionOnStaffAbove
                                                    : PositionOnStaffBelow;
    const CVerticalEventChunk& event = *chord.written->GetVerticalEvent();
    const CClefChunk& clef = event.GetClefForStaff(flag);
    if (clef.GetKind() != CClefChunk::Percussion)
        return flag + clef.StepToPosition(head.step % StepsInOctave,
                                          head.step / StepsInOctave - GetOctaveShift(chord.staff, chord.onset));

    const CMeasure& shownIn = *event.GetMeasureForStaff(flag);
    const int lines = shownIn.GetVisibleLineCount();
    const int32_t step = ReferenceStep + head.step + current.stepsAboveTreble - UnpitchedStepAtReference(lines);
    const auto& keys = current.entry->drumKeys;
    // The notes of a part that has only one instrument needn't name it.
    const auto key = keys.size() == 1 && head.instrumentId.empty() ? keys.begin() : keys.find(head.instrumentId);
    if (key != keys.end()) {
        DrumSetMap map = shownIn.GetStaff().GetDrumSetMap();
        map.SetKey(lines, PositionOnOwnStaff + step, key->second);
        shownIn.GetStaff().SetDrumSetMap(map);
    }
    return flag + step;
}

/// A note that would sound otherwise than the file says gets the accidental that the file has left out.
void MusicXMLImporter::RestoreAlterations(const std::vector<Chord*>& chords)
{
    // An accidental also changes the notes on its step that begin with it, which may have been passed already.
    for (bool changed = true; std::exchange(changed, false);) {
        for (const Chord* chord : chords) {
            for (const Head& head : chord->heads) {
                CNoteChunk* note = head.written;
                const uint8_t accidental = CNoteChunk::AccidentalOf(head.alteration);
                if (note == nullptr || note->KeepsNameOfTie() || note->GetAccidental() == accidental ||
                    note->ComputeDiatonicStep() == 0 || note->ComputeAlteration() == head.alteration)
                    continue;
                note->SetParam(CNoteChunk::AccidentalParam, accidental);
                changed = true;
            }
        }
    }
}

} // namespace vx
