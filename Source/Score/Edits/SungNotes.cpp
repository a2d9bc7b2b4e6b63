#include "Score/Edits/SungNotes.h"

#include "Score/Chunks/Notes/DurationChunk.h"
#include "Score/Chunks/Notes/NoteBaseChunk.h"
#include "Score/Chunks/Notes/VerticalEventChunk.h"
#include "Score/Chunks/Signs/BarlineChunk.h"
#include "Score/Chunks/Spanners/SlurChunkData.h"
#include "Score/Layout/BarNeeds.h"
#include "Score/Layout/Movements.h"
#include "Score/Measure.h"
#include "Score/PlayOrder.h"
#include "Score/System.h"

#include <QRegularExpression>

#include <algorithm>
#include <optional>
#include <utility>

namespace vx {

namespace {

bool LastsOver(const CDurationChunk& chunk, const CVerticalEventChunk& event)
{
    return chunk.GetStartTime() <= event.GetTime() && event.GetTime() < chunk.GetStartTime() + chunk.GetLength(true);
}

/// Whether a voice holds a note or pauses while the others go on. Hidden rests only fill up.
bool IsBusy(const CVerticalEventChunk& event, int voice)
{
    const std::vector<CVerticalEventChunk*> events = event.GetMeasure()->CollectVerticalEvents();
    return std::any_of(events.begin(), events.end(), [&](const CVerticalEventChunk* other) {
        const CDurationChunk* chunk = other->GetVoiceChunk(voice);
        if (chunk == nullptr || other->IsGrace() || (chunk->tag == tags::Rest && chunk->IsHidden()))
            return false;
        const bool fillsBar = chunk->tag == tags::Rest && chunk->GetDurationCode() == duration::Whole;
        return fillsBar || LastsOver(*chunk, event);
    });
}

CVerticalEventChunk* Neighbour(const CVerticalEventChunk& event, bool next)
{
    return next ? event.NextVerticalEvent(false, true) : event.PrevVerticalEvent(false, true);
}

/// The notes that a voice sings there: its own, or those of the others where it has neither notes nor rests.
std::vector<const CNoteBaseChunk*> CollectSungNotes(const CVerticalEventChunk& event, int voice)
{
    std::vector<const CNoteBaseChunk*> notes;
    if (event.IsGrace())
        return notes;
    const CDurationChunk* own = event.GetVoiceChunk(voice);
    for (const CNoteBaseChunk* note = own == nullptr ? nullptr : own->GetFirstNote(); note != nullptr;
         note = own->GetNextNote(note))
        notes.push_back(note);
    if (notes.empty() && !IsBusy(event, voice)) {
        for (const CNoteBaseChunk* note : event.CollectNotes())
            notes.push_back(note);
    }
    return notes;
}

bool IsTiedToPrevious(const CNoteBaseChunk* note) { return note->GetPrevTiedNote() != nullptr; }

/// The chords of a voice that a slur joins, without grace notes.
std::vector<const CDurationChunk*> CollectSlurred(const CLongChunkData& slur, int voice)
{
    std::vector<const CDurationChunk*> chords;
    if (!slur.ConcernsVoice(voice))
        return chords;
    for (const CDurationChunk* chord : slur.GetCovered()) {
        if (chord->GetVoice() == voice && chord->GetGraceKind() == 0)
            chords.push_back(chord);
    }
    return chords;
}

/// Whether the note goes on with the syllable of an earlier one, to which it is tied or slurred. The rule tells of a
/// slur's chords before it whether they are sung to one syllable.
template <class Rule>
bool IsHeldOn(const CNoteBaseChunk& note, Rule isOneSyllable)
{
    const CDurationChunk& chord = *note.GetStem();
    const std::vector<CLongChunkData*> slurs = chord.GetSpanners(tags::Slur);
    return IsTiedToPrevious(&note) || std::any_of(slurs.begin(), slurs.end(), [&](const CLongChunkData* slur) {
               std::vector<const CDurationChunk*> chords = CollectSlurred(*slur, chord.GetVoice());
               chords.erase(std::find(chords.begin(), chords.end(), &chord), chords.end());
               return !chords.empty() && isOneSyllable(chords);
           });
}

/// Returns the numbers of the ending that the bar stands in, as the barline has them, or 0.
uint32_t FindEnding(const CSystem& bar)
{
    const CBarlineChunk* barline = bar.GetStartBarline().get();
    while (barline->GetStartingEndings() == 0) {
        if (barline->GetPrecedingBar() == nullptr || DividesRepeats(*barline))
            return 0;
        barline = barline->GetPrecedingBar()->GetStartBarline().get();
    }
    return barline->GetStartingEndings();
}

/// Whether a verse goes on in another ending. The first one never leaves one out, because words that are sung each time
/// stand in its row. Neither does a voice whose words stand under those of another one.
bool IsPassedOver(const CSystem& bar, const CVerticalEventChunk& sung, int voice, int verse)
{
    const uint32_t own = verse > 0 ? FindEnding(bar) : 0;
    const uint32_t wanted = uint32_t{1} << verse;
    if (own == 0 || (own & wanted) != 0 || FindVoiceOfWords(sung, 0, voice) != voice)
        return false;
    const CBarlineChunk* start = bar.GetStartBarline().get();
    while (start->GetPrecedingBar() != nullptr && !DividesRepeats(*start))
        start = start->GetPrecedingBar()->GetStartBarline().get();
    const bool hasThatPass = verse < start->GetRepeatCount();
    for (const CSystem* other = start->GetFollowingBar(); other != nullptr; other = other->GetNextSystem()) {
        if ((other->GetStartBarline()->GetStartingEndings() & wanted) != 0)
            return true;
        if (hasThatPass && BarNeeds::EndsRepeat(*other)) // The last ending often has no bracket.
            return true;
        if (DividesRepeats(*other->GetEndBarline()))
            break;
    }
    return false;
}

bool IsRepeatedBetween(const CVerticalEventChunk& event, const CVerticalEventChunk& later, int voice, int verse)
{
    const CSystem* last = &later.GetMeasure()->GetSystem();
    for (const CSystem* bar = &event.GetMeasure()->GetSystem(); bar != last; bar = bar->GetNextSystem()) {
        if (BarNeeds::EndsRepeat(*bar) && !IsPassedOver(*bar, event, voice, verse))
            return true;
    }
    return false;
}

constexpr int Reach = 16; // events to each side, for what belongs together

/// How well a voice fits the words around an event.
struct Singer
{
    int words = 0;
    int strangers = 0;    ///< words where it has no note
    int skippedNotes = 0; ///< notes between words that have none
    int otherWords = 0;   ///< of these notes, those with a word in another verse
};

/// Whether a word is missed there: not on a note to which a slur leads.
bool MayHaveWord(const CVerticalEventChunk& event, int voice)
{
    const std::vector<const CNoteBaseChunk*> notes = CollectSungNotes(event, voice);
    return std::any_of(notes.begin(), notes.end(),
                       [](const CNoteBaseChunk* note) { return !IsHeldOn(*note, [](const auto&) { return true; }); });
}

bool HasWord(const CVerticalEventChunk& event, int verse)
{
    const LyricSyllable syllable = event.GetLyric(verse);
    return !syllable.IsEmpty() && !syllable.IsHeldOn();
}

Singer RateSinger(const CVerticalEventChunk& event, int verse, int voice)
{
    Singer rated;
    for (const bool next : {false, true}) {
        const CVerticalEventChunk* other = &event;
        int notes = 0, otherWords = 0; // since the last word
        for (int i = 0; i < Reach && other != nullptr; ++i, other = Neighbour(*other, next)) {
            if (other->GetLyric(verse).IsEmpty()) {
                const bool isSkipped = MayHaveWord(*other, voice);
                notes += isSkipped;
                for (int row = 0; row < int(other->GetLyrics().size()) && isSkipped; ++row)
                    otherWords += HasWord(*other, row);
                continue;
            }
            rated.words += !next || other != &event;
            rated.strangers += CollectSungNotes(*other, voice).empty();
            rated.skippedNotes += std::exchange(notes, 0);
            rated.otherWords += std::exchange(otherWords, 0);
        }
    }
    return rated;
}

/// Returns the given voice, or another one with notes there that rates lower.
template <class Rating>
int FindBestSinger(const CVerticalEventChunk& event, int voice, Rating rate)
{
    std::optional<decltype(rate(voice))> lowest;
    for (int other = 0; other < CVerticalEventChunk::VoiceCount; ++other) {
        const CDurationChunk* chunk = event.GetVoiceChunk(other);
        if (other == voice || chunk == nullptr || !chunk->HoldsNotes())
            continue;
        if (!lowest)
            lowest = rate(voice);
        if (const auto rating = rate(other); rating < *lowest) {
            lowest = rating;
            voice = other;
        }
    }
    return voice;
}

std::pair<int, int> RateWords(const CVerticalEventChunk& event, int verse, int voice)
{
    const Singer rated = RateSinger(event, verse, voice);
    return {rated.strangers, rated.skippedNotes};
}

/// Whether so many of its notes between the words have one in another row that these can only be those of a drone or of
/// another slow voice, which begins all its notes together with this one.
bool HasOtherRow(const CVerticalEventChunk& event, int verse, int voice)
{
    const Singer singer = RateSinger(event, verse, voice);
    return 2 * singer.otherWords >= singer.words;
}

/// Whether the voice has another verse with a syllable there. Verses divide the notes under a slur as their words need.
bool HasOtherVerse(const CVerticalEventChunk& event, int voice, int verse)
{
    for (int other = 0; other < int(event.GetLyrics().size()); ++other) {
        const auto rate = [&](int singer) { return RateWords(event, other, singer); };
        if (other != verse && HasWord(event, other) && FindBestSinger(event, voice, rate) == voice)
            return true;
    }
    return false;
}

} // namespace

bool IsSungBy(const CVerticalEventChunk& event, int voice)
{
    const std::vector<const CNoteBaseChunk*> notes = CollectSungNotes(event, voice);
    return !std::all_of(notes.begin(), notes.end(), IsTiedToPrevious);
}

bool BeginsSyllable(const CVerticalEventChunk& event, int voice, int verse)
{
    // A word that stands under a slur against all other verses says that this marks a phrase.
    const auto isOneSyllable = [&](const std::vector<const CDurationChunk*>& chords) {
        return std::none_of(chords.begin() + 1, chords.end(), [&](const CDurationChunk* chord) {
            const CVerticalEventChunk& earlier = *chord->GetVerticalEvent();
            return HasWord(earlier, verse) && !HasOtherVerse(earlier, voice, verse);
        });
    };
    const std::vector<const CNoteBaseChunk*> notes = CollectSungNotes(event, voice);
    const auto isHeldOn = [&](const CNoteBaseChunk* note) { return IsHeldOn(*note, isOneSyllable); };
    return !std::all_of(notes.begin(), notes.end(), isHeldOn) || (!notes.empty() && HasOtherVerse(event, voice, verse));
}

CVerticalEventChunk* FindSungNeighbour(const CVerticalEventChunk& event, bool next, int voice, int verse)
{
    const uint32_t ending = FindEnding(event.GetMeasure()->GetSystem());
    const auto isSung = [&](const CVerticalEventChunk& other) {
        const CSystem& bar = other.GetMeasure()->GetSystem();
        return BeginsSyllable(other, voice, verse) &&
               (!IsPassedOver(bar, event, voice, verse) || FindEnding(bar) == ending);
    };
    CVerticalEventChunk* found = Neighbour(event, next);
    while (found != nullptr && !isSung(*found) && !HasWord(*found, verse))
        found = Neighbour(*found, next);
    return found;
}

std::vector<CVerticalEventChunk*> CollectHeldNotes(const CVerticalEventChunk& event, int voice, int verse)
{
    std::vector<CVerticalEventChunk*> held;
    for (CVerticalEventChunk* next = Neighbour(event, true); next != nullptr; next = Neighbour(*next, true)) {
        const bool hasWord = !next->GetLyric(verse).IsEmpty();
        if (!held.empty() && (hasWord || BeginsSyllable(*next, voice, verse)))
            break;
        if (hasWord || !CollectSungNotes(*next, voice).empty())
            held.push_back(next);
    }
    return held;
}

/// Movements have verses of their own. While the first verse goes on, only the line is done. Later ones often end
/// before it does, at an Amen that all of them share.
CVerticalEventChunk* FindStartOfNextVerse(CVerticalEventChunk& event, int voice, int verse)
{
    CVerticalEventChunk* last = &event;
    CVerticalEventChunk* previous = FindSungNeighbour(event, false, voice, verse);
    if (event.GetLyric(verse).IsEmpty() && previous != nullptr && IsRepeatedBetween(*previous, event, voice, verse))
        last = previous; // A space has led on from there.
    const CVerticalEventChunk* next = FindSungNeighbour(*last, true, voice, verse);
    const bool goesOn = next != nullptr && !IsRepeatedBetween(*last, *next, voice, verse);
    if (goesOn && verse == 0)
        return nullptr;

    CVerticalEventChunk* start = last;
    for (CVerticalEventChunk* earlier = last; earlier != nullptr && earlier->GetLyric(verse + 1).IsEmpty();) {
        if (!earlier->GetLyric(verse).IsEmpty())
            start = earlier;
        CVerticalEventChunk* before = FindSungNeighbour(*earlier, false, voice, verse);
        const bool leavesMovement = before != nullptr && before->GetMeasure() != earlier->GetMeasure() &&
                                    BeginsMovement(earlier->GetMeasure()->GetSystem());
        earlier = leavesMovement ? nullptr : before;
    }
    return goesOn && start->GetLyric(verse).IsEmpty() ? nullptr : start;
}

int FindUnfinishedVerse(const CVerticalEventChunk& event)
{
    for (const CVerticalEventChunk* last = Neighbour(event, false); last != nullptr; last = Neighbour(*last, false)) {
        const std::vector<LyricSyllable>& lyrics = last->GetLyrics();
        const auto word = std::find_if(lyrics.begin(), lyrics.end(), [](const LyricSyllable& syllable) {
            return !syllable.IsEmpty() && !syllable.IsHeldOn();
        });
        if (word == lyrics.end())
            continue;
        const int verse = int(word - lyrics.begin());
        const bool isAlone = !lyrics.front().IsHeldOn() && MayHaveWord(*last, FindVoiceOfWords(*last, verse));
        return isAlone && word->separator == LyricSyllable::Hyphen ? verse : 0;
    }
    return 0;
}

int FindVoiceAt(const CVerticalEventChunk& event, int32_t notePosition)
{
    int first = CDurationChunk::NoVoice;
    for (int voice = 0; voice < CVerticalEventChunk::VoiceCount; ++voice) {
        const CDurationChunk* chunk = event.GetVoiceChunk(voice);
        if (chunk == nullptr || !chunk->HoldsNotes())
            continue;
        if (notePosition >= chunk->GetBottomNotePosition() - 1 && notePosition <= chunk->GetTopNotePosition() + 1)
            return voice;
        if (first == CDurationChunk::NoVoice)
            first = voice;
    }
    return std::max(first, 0);
}

int FindVoiceOfWords(const CVerticalEventChunk& event, int verse, int voice)
{
    return FindBestSinger(event, voice, [&](int singer) { return RateSinger(event, verse, singer).strangers; });
}

int FindVoiceOfVerse(const CVerticalEventChunk& event, int verse, int voice)
{
    const int singer = FindVoiceOfWords(event, verse, voice);
    return singer == voice && HasOtherRow(event, verse, voice) ? FindVoiceOfWords(event, verse) : singer;
}

int FindVoiceOfWords(const CVerticalEventChunk& event, int verse)
{
    return FindBestSinger(event, 0, [&](int singer) { return RateWords(event, verse, singer); });
}

/// Whether the voice lacks notes for half of the words around an event. So many notes without one end their phrase.
static bool LacksHalfOfPhrase(const CVerticalEventChunk& event, int verse, int voice, int gap)
{
    int words = 0;
    int strangers = 0;
    for (const bool next : {false, true}) {
        const CVerticalEventChunk* other = next ? Neighbour(event, true) : &event;
        int notes = 0;
        for (int i = 0; i < Reach && other != nullptr && notes < gap; ++i, other = Neighbour(*other, next)) {
            const bool hasWord = !other->GetLyric(verse).IsEmpty();
            notes = hasWord ? 0 : notes + 1;
            words += hasWord;
            strangers += hasWord && CollectSungNotes(*other, voice).empty();
        }
    }
    return strangers > 1 && 2 * strangers >= words;
}

static bool HoldsNoteOver(const CVerticalEventChunk& event, int voice)
{
    const std::vector<CVerticalEventChunk*> events = event.GetMeasure()->CollectVerticalEvents();
    return event.GetVoiceChunk(voice) == nullptr &&
           std::any_of(events.begin(), events.end(), [&](const CVerticalEventChunk* other) {
               const CDurationChunk* chunk = other->GetVoiceChunk(voice);
               return chunk != nullptr && chunk->HoldsNotes() && !other->IsGrace() && LastsOver(*chunk, event);
           });
}

/// Whether all notes of the voice around an event have words in its own row, which fit them better: of those of this
/// verse some begin while a note is held, and with other notes none does. Verses of one song differ in fewer places.
static bool HasWordsOfItsOwn(const CVerticalEventChunk& event, int verse, int voice, int ownRow)
{
    int words = 0;
    int heldWords = 0; // within a note, of this verse alone
    int otherNotes = 0;
    for (const bool next : {false, true}) {
        const CVerticalEventChunk* other = next ? Neighbour(event, true) : &event;
        bool hasNotes = next;
        for (int i = 0; i < Reach && other != nullptr; ++i, other = Neighbour(*other, next)) {
            const bool hasWord = HasWord(*other, verse);
            const bool hasOwn = HasWord(*other, ownRow);
            const bool isSung = MayHaveWord(*other, voice);
            if (isSung && !hasOwn)
                break;
            hasNotes |= isSung;
            words += hasWord;
            heldWords += hasWord && !hasOwn && HoldsNoteOver(*other, voice);
            otherNotes += isSung && !hasWord;
        }
        if (!hasNotes)
            return false;
    }
    constexpr int WordsOfDifference = 4; // Hymns have more for each.
    return heldWords > 0 && WordsOfDifference * (heldWords + otherNotes) >= words;
}

/// Such as "mm" and "ooh". No verse consists of these.
static bool IsHummed(const CVerticalEventChunk& event, int row)
{
    static const QRegularExpression hum(QStringLiteral("^\\W*(h?m+|nn+|[aou](h+|[aou]+h*))\\W*$"),
                                        QRegularExpression::CaseInsensitiveOption);
    return hum.match(event.GetLyric(row).text.ToQString()).hasMatch();
}

/// Returns the first event from the given one on that has a word in a row, or null. The distance counts the events
/// before it, but only as far as the first one on which a word is held.
static std::pair<const CVerticalEventChunk*, int> FindWord(const CVerticalEventChunk* event, int row, bool next)
{
    int distance = 0, empty = 0;
    for (bool isHeld = false; event != nullptr && empty < Reach && !HasWord(*event, row);
         event = Neighbour(*event, next)) {
        isHeld |= event->GetLyric(row).IsHeldOn();
        empty = event->GetLyric(row).IsHeldOn() ? 0 : empty + 1;
        distance += isHeld ? 0 : 1;
    }
    return {empty < Reach ? event : nullptr, distance};
}

/// Whether somebody hums there, by this row: between two words that are hummed, while one is held, and as long behind
/// the last one as behind the one before it.
static bool IsHummedOver(const CVerticalEventChunk& event, int row)
{
    const auto [last, distance] = FindWord(&event, row, false);
    if (last == nullptr || !IsHummed(*last, row))
        return false;
    const auto [earlier, between] = FindWord(Neighbour(*last, false), row, false);
    const auto [next, ahead] = FindWord(Neighbour(event, true), row, true);
    const auto isOther = [&](const CVerticalEventChunk* word) { return word != nullptr && !IsHummed(*word, row); };
    return !isOther(earlier) && !isOther(next) &&
           (next != nullptr || distance == 0 || (earlier != nullptr && distance <= between));
}

/// Who hums has the same notes as the melody, perhaps, and a row under its words, or above them when it is the first
/// voice that hums.
static bool HumsTo(const CVerticalEventChunk& event, int words, int hummedRow, int voice)
{
    return words < hummedRow ? voice != FindVoiceOfWords(event, words) : voice == FindVoiceOfWords(event, hummedRow);
}

bool IsSungByOthers(const CVerticalEventChunk& event, int verse, int voice)
{
    constexpr int MostRows = 10;
    const bool isHummed = IsHummedOver(event, verse);
    for (int row = 0; row < MostRows; ++row) {
        const bool hasWords =
            FindWord(&event, row, false).first != nullptr || FindWord(&event, row, true).first != nullptr;
        if (row == verse || !hasWords)
            continue;
        if (IsHummedOver(event, row) != isHummed)
            return isHummed != HumsTo(event, isHummed ? row : verse, isHummed ? verse : row, voice);
        if (HasWordsOfItsOwn(event, verse, voice, row))
            return true;
    }
    // A single note between two words may belong to the first one, or end the phrase.
    return (LacksHalfOfPhrase(event, verse, voice, 1) && LacksHalfOfPhrase(event, verse, voice, 2)) ||
           (HasOtherRow(event, verse, voice) && FindVoiceOfWords(event, verse) != voice);
}

} // namespace vx
