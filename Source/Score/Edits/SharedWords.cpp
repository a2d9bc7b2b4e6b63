#include "Score/Edits/SharedWords.h"

#include "Score/Chunks/Notes/DurationChunk.h"
#include "Score/Chunks/Notes/VerticalEventChunk.h"
#include "Score/Edits/StaffPlayer.h"
#include "Score/Edits/SungNotes.h"
#include "Score/Measure.h"
#include "Score/StaffBracketing.h"
#include "Score/System.h"
#include "Score/SystemManager.h"

#include <algorithm>
#include <cstdlib>
#include <iterator>
#include <set>
#include <utility>

namespace vx {

namespace {

using Event = CVerticalEventChunk;
using SungWord = std::pair<Event*, const Event*>; ///< a note, and the event that has its word

std::pair<int, int32_t> WhenOf(const Event& event) { return {event.GetMeasure()->GetIndex(), event.GetTime()}; }

bool HasWord(const Event& event, int verse)
{
    const LyricSyllable syllable = event.GetLyric(verse);
    return !syllable.IsEmpty() && !syllable.IsHeldOn();
}

bool HasNote(const Event& event, int voice)
{
    const CDurationChunk* chunk = event.GetVoiceChunk(voice);
    return chunk != nullptr && chunk->HoldsNotes() && !event.IsGrace();
}

bool IsHeldWhen(const Event& note, int voice, const Event& word)
{
    const int32_t delay = word.GetTime() - note.GetTime();
    return word.GetMeasure()->GetIndex() == note.GetMeasure()->GetIndex() && delay >= 0 &&
           delay < note.GetVoiceChunk(voice)->GetLength(true);
}

bool IsNear(const Event& note, const Event& word)
{
    return std::abs(word.GetMeasure()->GetIndex() - note.GetMeasure()->GetIndex()) <= 1;
}

/// Of more notes than words, the one that is held when the word begins has it. One that is tied to the note before it
/// leaves that to the next.
Event* FindNoteFor(const Event& word, const std::vector<Event*>& notes, int voice)
{
    const auto find = [&](auto test) {
        const auto note = std::find_if(notes.begin(), notes.end(), test);
        return note == notes.end() ? nullptr : *note;
    };
    Event* held = find([&](const Event* note) { return IsHeldWhen(*note, voice, word); });
    return held != nullptr ? held : find([&](const Event* note) {
        return WhenOf(*note) > WhenOf(word) && note->GetMeasure()->GetIndex() == word.GetMeasure()->GetIndex();
    });
}

/// Between two words that begin together with notes of a voice, it may have free notes while others begin at other
/// times. Where there are as many of each, they belong together. Empties both lists.
void FitWords(std::vector<const Event*>& words, std::vector<Event*>& notes, int voice, std::vector<SungWord>& fitted)
{
    std::vector<SungWord> found;
    for (size_t i = 0; i < words.size() && words.size() <= notes.size(); ++i) {
        Event* note = words.size() == notes.size() ? notes[i] : FindNoteFor(*words[i], notes, voice);
        if (note != nullptr && IsNear(*note, *words[i]) && (found.empty() || found.back().first != note))
            found.emplace_back(note, words[i]);
    }
    if (found.size() == words.size())
        fitted.insert(fitted.end(), found.begin(), found.end());
    words.clear();
    notes.clear();
}

/// Returns the words that begin at no note of the voice, but are sung to one of it. Both lists follow the music; the
/// words may stand on another staff.
std::vector<SungWord> FindDelayedWords(const std::vector<const Event*>& words, const std::vector<CMeasure*>& measures,
                                       int voice, int verse)
{
    std::vector<SungWord> fitted;
    std::vector<const Event*> waiting;
    std::vector<Event*> free;
    auto word = words.begin();
    for (const CMeasure* measure : measures) {
        for (Event* note : measure->CollectVerticalEvents()) {
            if (!IsSungBy(*note, voice))
                continue;
            while (word != words.end() && WhenOf(**word) < WhenOf(*note))
                waiting.push_back(*word++);
            if (word != words.end() && WhenOf(**word) == WhenOf(*note)) {
                FitWords(waiting, free, voice, fitted);
                ++word;
            }
            else if (HasNote(*note, voice) && BeginsSyllable(*note, voice, verse)) {
                free.push_back(note);
            }
        }
    }
    waiting.insert(waiting.end(), word, words.end());
    FitWords(waiting, free, voice, fitted);
    return fitted;
}

template <class Test>
std::vector<const Event*> CollectEvents(const std::vector<CMeasure*>& measures, Test test)
{
    std::vector<const Event*> events;
    for (const CMeasure* measure : measures) {
        for (const Event* event : measure->CollectVerticalEvents()) {
            if (!event->IsGrace() && test(*event))
                events.push_back(event);
        }
    }
    return events;
}

bool HasWords(const Event& event) { return event.CountLyricLines() > 0; }

CMeasure* InSameBar(const CMeasure& measure, const CStaff& staff)
{
    return measure.GetSystem().GetMeasure(staff.GetIndex());
}

bool IsSungByAnyone(const Event& event)
{
    for (int voice = 0; voice < CStaff::VoiceCount; ++voice) {
        if (HasNote(event, voice) && IsSungBy(event, voice))
            return true;
    }
    return false;
}

/// What bars have in common with those above them, whose words are sung.
struct SharedWords
{
    std::vector<SungWord> notes; ///< that begin together with their words
    size_t heldCount = 0;        ///< words that begin while a note of the lower staff is held
};

SharedWords FindSharedWords(const CStaff& from, const CMeasure& lower, const std::vector<int>& voices)
{
    SharedWords shared;
    for (const Event* word : InSameBar(lower, from)->CollectVerticalEvents()) {
        if (word->CountLyricLines() == 0 || word->IsGrace())
            continue;
        Event* sung = nullptr;
        bool isHeld = false;
        for (Event* event : lower.CollectVerticalEvents()) {
            for (const int voice : voices) {
                if (!HasNote(*event, voice))
                    continue;
                // A further verse may have a syllable where all are tied over in the first one.
                if (word->GetTime() == event->GetTime() && (IsSungBy(*event, voice) || !IsSungByAnyone(*word)))
                    sung = event;
                isHeld |= IsHeldWhen(*event, voice, *word);
            }
        }
        if (sung != nullptr)
            shared.notes.emplace_back(sung, word);
        else
            shared.heldCount += isHeld;
    }
    return shared;
}

/// The same for those that begin a little earlier or later than their notes.
std::vector<SungWord> FindDelayedWords(const CStaff& from, const std::vector<CMeasure*>& passage,
                                       const std::vector<int>& voices)
{
    std::vector<CMeasure*> above;
    for (const CMeasure* measure : passage)
        above.push_back(InSameBar(*measure, from));
    const std::vector<const Event*> words = CollectEvents(above, HasWords);
    std::vector<SungWord> delayed;
    for (const int voice : voices) {
        const std::vector<SungWord> own = FindDelayedWords(words, passage, voice, 0);
        delayed.insert(delayed.end(), own.begin(), own.end());
    }
    return delayed;
}

/// Hymns stand on two staves under a brace, as piano music does. But there all voices move together, with the words. A
/// left hand leaves out some, or it has two notes and more for each.
bool IsHymn(const CStaff& upper, const CStaff& lower)
{
    size_t wordCount = 0, sharedCount = 0, noteCount = 0;
    const auto holdsNotes = [](const Event* event) { return !event->IsGrace() && !event->CollectNotes().empty(); };
    for (const CMeasure* measure : lower.GetMeasures()) {
        const std::vector<Event*> notes = measure->CollectVerticalEvents();
        noteCount += size_t(std::count_if(notes.begin(), notes.end(), holdsNotes));
        for (const Event* word : InSameBar(*measure, upper)->CollectVerticalEvents()) {
            if (word->CountLyricLines() == 0)
                continue;
            ++wordCount;
            sharedCount += std::any_of(notes.begin(), notes.end(), [&](const Event* event) {
                return event->GetTime() == word->GetTime() && holdsNotes(event);
            });
        }
    }
    return sharedCount * 10 >= wordCount * 9 && noteCount * 2 <= wordCount * 3;
}

/// For each bar without words of its own. Who has them in more misses none: in the others he holds a syllable on, even
/// if a few of his notes begin together with the words of another singer, as in motets.
constexpr size_t MostOwnBars = 4;

/// It is asked of the whole staff, also for a single line, or for one of its voices, to which they do not belong.
bool HasItsOwnWords(const CStaff& staff)
{
    size_t ownBars = 0, otherBars = 0;
    for (CMeasure* measure : staff.GetMeasures()) {
        const std::vector<Event*> events = measure->CollectVerticalEvents();
        if (!CollectEvents({measure}, HasWords).empty())
            ++ownBars;
        else
            otherBars += std::any_of(events.begin(), events.end(),
                                     [](const Event* event) { return !event->CollectNotes().empty(); });
    }
    return ownBars > MostOwnBars * otherBars;
}

/// Letters under some notes of a violin are for those who study the piece.
bool IsSong(const CStaff& staff)
{
    constexpr size_t MostNotesOfWord = 10; // A Kyrie has 5, an analysis more than 10.
    const auto holdsNotes = [](const Event& event) { return !event.CollectNotes().empty(); };
    return CollectEvents(staff.GetMeasures(), HasWords).size() * MostNotesOfWord >=
           CollectEvents(staff.GetMeasures(), holdsNotes).size();
}

/// Files without sounds have a piano for everybody.
bool IsNamedAsSinger(const StaffPlayer& player)
{
    constexpr int Piano = 0, FirstVoice = 52, LastVoice = 54;
    return player.sound == Piano && player.soundOfName >= FirstVoice && player.soundOfName <= LastVoice;
}

} // namespace

const CStaff* FindStaffWithSharedWords(const CStaff& staff)
{
    if (HasItsOwnWords(staff))
        return nullptr;
    const CSystemManager& manager = staff.GetManager();
    const std::vector<StaffPlayer> players = ListPlayers(manager);
    const StaffPlayer& own = players[size_t(staff.GetIndex())];
    for (const CStaff* above = staff.GetPrevStaff(); above != nullptr; above = above->GetPrevStaff()) {
        if (above->IsOssia())
            continue;
        if (!AreInOneGroup(*above, staff, bracketing::Bracket) && manager.GetNormalStaffCount() != 2)
            return nullptr;
        if (above->IsInGrandStaffWith(staff))
            return IsHymn(*above, staff) ? above : nullptr;
        const StaffPlayer& other = players[size_t(above->GetIndex())];
        if (!CollectEvents(above->GetMeasures(), HasWords).empty()) {
            const bool sings = own.sings && (own.soundsAsSinger || own.sound == other.sound);
            return other.sings && (sings || IsNamedAsSinger(own)) && IsSong(*above) ? above : nullptr;
        }
        if (!other.soundsAsSinger && !IsNamedAsSinger(other))
            return nullptr;
    }
    return nullptr;
}

void LendWords(CEditTransaction& transaction, const CStaff& from, const std::vector<CMeasure*>& measures,
               const std::vector<int>& voices)
{
    // For each word that begins while a note is held. A choir has at least as many, in chorales 5, but an instrument
    // under an old melody has hardly more than 2.
    constexpr size_t FewestMoves = 3;
    std::vector<SungWord> all;
    size_t ownBars = 0, sharedBars = 0, movedCount = 0, heldCount = 0;
    for (auto start = measures.begin(); start != measures.end();) {
        const auto end = std::find_if(start, measures.end(),
                                      [](CMeasure* each) { return !CollectEvents({each}, HasWords).empty(); });
        const std::vector<CMeasure*> passage(start, end);
        const std::vector<SungWord> delayed = FindDelayedWords(from, passage, voices);
        for (const CMeasure* measure : passage) {
            SharedWords shared = FindSharedWords(from, *measure, voices);
            const size_t together = shared.notes.size();
            heldCount += shared.heldCount;
            std::copy_if(delayed.begin(), delayed.end(), std::back_inserter(shared.notes),
                         [&](const SungWord& word) { return word.first->GetMeasure() == measure; });
            const size_t sung = shared.notes.size();
            const size_t missed = shared.heldCount - std::min(shared.heldCount, sung - together);
            if (sung <= missed)
                continue; // They sing something else there: this would be half a text.
            movedCount += together;
            all.insert(all.end(), shared.notes.begin(), shared.notes.end());
            ++sharedBars;
        }
        ownBars += end != measures.end();
        start = end == measures.end() ? end : end + 1;
    }
    if (ownBars > MostOwnBars * sharedBars || movedCount < FewestMoves * heldCount)
        return;
    for (const auto& [event, word] : all) {
        for (int verse = 0; verse < int(word->GetLyrics().size()); ++verse)
            event->SetLyricWithUndo(transaction, verse, word->GetLyric(verse));
    }
}

void TakeOverWordsOfOthers(CEditTransaction& transaction, const std::vector<CMeasure*>& measures,
                           const std::vector<int>& voices)
{
    size_t verseCount = 0;
    for (const CMeasure* measure : measures) {
        for (const Event* event : measure->CollectVerticalEvents())
            verseCount = std::max(verseCount, event->GetLyrics().size());
    }
    const auto isAny = [&](const Event& event, auto test) {
        return std::any_of(voices.begin(), voices.end(), [&](int voice) { return test(event, voice); });
    };
    std::set<std::pair<const Event*, int>> moved; // with their verses; a note that is only held may stand there
    for (int verse = 0; verse < int(verseCount); ++verse) {
        const std::vector<const Event*> words =
            CollectEvents(measures, [&](const Event& event) { return HasWord(event, verse); });
        for (const int voice : voices) {
            for (const auto& [event, word] : FindDelayedWords(words, measures, voice, verse)) {
                if (isAny(*word, IsSungBy) || !event->GetLyric(verse).IsEmpty())
                    continue;
                event->SetLyricWithUndo(transaction, verse, word->GetLyric(verse));
                moved.emplace(word, verse);
            }
        }
    }
    for (const CMeasure* measure : measures) {
        for (Event* event : measure->CollectVerticalEvents()) {
            for (int verse = 0; verse < int(event->GetLyrics().size()); ++verse) {
                if (!isAny(*event, HasNote) || moved.count({event, verse}) > 0)
                    event->SetLyricWithUndo(transaction, verse, LyricSyllable());
            }
        }
    }
}

} // namespace vx
