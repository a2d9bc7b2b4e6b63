#include "Recognition/ocr/LyricPlacement.h"

#include "Recognition/builder/ScoreBuilder.h"
#include "Recognition/ocr/OcrTexts.h"
#include "Recognition/ocr/SyllableDivision.h"
#include "Recognition/ocr/WordList.h"
#include "Recognition/page/RunLengthImage.h"
#include "Score/Chunks/Notes/VerticalEventChunk.h"

#include <algorithm>
#include <climits>

namespace vx {

namespace {

constexpr int FartherWhereHeld = 2; // spaces
constexpr const char* SyllableBreaks = "-_ ";

/// Numbers of verses and fingerings have none. An ampersand is sung like a word.
bool HasLetter(const CString& text)
{
    if (text.FindAnyOf("&") >= 0)
        return true;
    const QString characters = text.ToQString();
    return std::any_of(characters.begin(), characters.end(), [](QChar character) { return character.isLetter(); });
}

/// Goes along the notes of a staff with the pieces of one verse, from left to right.
class VerseWriter
{
public:
    VerseWriter(std::vector<CVerticalEventChunk*> events, const std::vector<SungNote>& sung, int staffSpace, int verse)
        : events(std::move(events)), sung(sung), staffSpace(staffSpace), verse(verse)
    {}

    /// The next syllable begins at that column.
    void Write(const SymbolResult& piece, char separator, int nextLeft)
    {
        const bool isExtender = piece.Recognized == "_";
        const CRect& box = piece.rect;
        if (isExtender && HoldLastSyllable(box.right))
            return;
        CVerticalEventChunk* event = FindEventAbove(box, isExtender);
        if (event == nullptr && !isExtender)
            event = FindEventBeside(box, nextLeft);
        if (event != nullptr)
            WriteSyllable(*event, piece.WithSureMarks(), separator);
        else if (isExtender && last != nullptr)
            ExtendLastSyllable();
    }

private:
    bool IsSung(const CVerticalEventChunk* event) const
    {
        return std::any_of(sung.begin(), sung.end(), [&](const SungNote& note) { return note.event == event; });
    }

    /// Of those that share columns with the box, the one that is nearest to its middle, or to the end of an extender.
    /// No syllable begins where another is held, unless no other note is near.
    CVerticalEventChunk* FindEventAbove(const CRect& box, bool isExtender)
    {
        const int x = isExtender ? box.right - 1 : box.Center().x;
        size_t best = events.size();
        for (int least = INT_MAX; next < events.size(); ++next) {
            const RecogRect printed = events[next]->GetRecogRect();
            if (!printed.IsRecognized() || printed.rect.right <= box.left)
                continue;
            if (printed.rect.left >= box.right)
                break;
            // One that is held over several notes begins where the first of them does. Where that has a syllable
            // already, the edge is rather there by chance.
            const int doubt = (events[next] == last ? 3 : 1) * printed.rect.Width() / 4;
            const int distance =
                std::min(std::abs(x - printed.rect.Center().x), std::abs(box.left - printed.rect.left) + doubt) +
                (isExtender || IsSung(events[next]) ? 0 : FartherWhereHeld * staffSpace);
            if (distance < least)
                best = next, least = distance;
        }
        if (best < events.size())
            return events[next = best];
        next -= next > 0;
        return nullptr;
    }

    /// What stands between two notes is sung on the one before it ("Feld und"), unless the one behind it is nearer and
    /// has no syllable of its own. Before the first note stand the numbers of verses.
    CVerticalEventChunk* FindEventBeside(const CRect& box, int nextLeft) const
    {
        const auto firstOpen = last == nullptr ? events.begin() : std::find(events.begin(), events.end(), last);
        CVerticalEventChunk* before = nullptr;
        for (auto event = firstOpen; event != events.end(); ++event) {
            const RecogRect printed = (*event)->GetRecogRect();
            if (!printed.IsRecognized())
                continue;
            if (printed.rect.left >= box.right) {
                const int gap = before != nullptr ? box.left - before->GetRecogRect().rect.right : INT_MAX;
                return printed.rect.right <= nextLeft && printed.rect.left - box.right < gap ? *event : before;
            }
            before = *event;
        }
        return before;
    }

    void WriteSyllable(CVerticalEventChunk& event, CString text, char separator)
    {
        if (&event == last) {
            const LyricSyllable before = event.GetLyric(verse);
            if (text == "_")
                text = before.text, separator = before.text == "_" ? before.separator : char(LyricSyllable::Extender);
            else if (before.text != "_") // or else its line was printed a little too long
                text = before.text + before.separator + text;
        }
        event.SetLyric(verse, {text, separator});
        last = &event;
    }

    /// On the notes that begin above an extender, which ends there. Returns false when it is only over its own note.
    bool HoldLastSyllable(int right)
    {
        bool isHeld = false;
        const auto sung = last == nullptr ? events.end() : std::find(events.begin(), events.end(), last);
        for (auto event = sung; event != events.end(); ++event) {
            const RecogRect printed = (*event)->GetRecogRect();
            if (event == sung || !printed.IsRecognized())
                continue;
            if (printed.rect.left > right)
                break;
            WriteSyllable(**event, "_", LyricSyllable::EndOfWord);
            isHeld = true;
        }
        return isHeld;
    }

    void ExtendLastSyllable()
    {
        CVerticalEventChunk* const following = last->NextVerticalEvent(false, false);
        WriteSyllable(following != nullptr ? *following : *last, "_", LyricSyllable::EndOfWord);
    }

    const std::vector<CVerticalEventChunk*> events;
    const std::vector<SungNote>& sung;
    const int staffSpace;
    const int verse;
    size_t next = 0; ///< where the search for the next piece begins
    CVerticalEventChunk* last = nullptr;
};

/// It stands before the first syllable, which keeps its place under its note.
void TakeInNumberOfVerse(SymbolList& pieces)
{
    if (pieces.size() < 2 || !HasLetter(pieces[1].Recognized))
        return;
    const CString& number = pieces[0].Recognized;
    if (!WithoutNumberOfVerse(number).IsEmpty())
        return;
    const CString start = number + " ";
    SymbolResult& syllable = pieces[1];
    if (syllable.SureLetters.GetLength() == syllable.Recognized.GetLength())
        syllable.SureLetters = CString('!', start.GetLength()) + syllable.SureLetters;
    syllable.Recognized = start + syllable.Recognized;
    pieces.erase(pieces.begin());
}

} // namespace

void CutIntoSyllables(const SymbolResult& word, SymbolList& pieces)
{
    CString rest = word.Recognized;
    rest.ReplaceAll("~", "");
    const int count = std::max(CountCharacters(rest), 1);
    int cut = 0;
    SymbolResult piece = word;
    piece.rect.right = piece.rect.left;
    const bool knowsSureness = word.SureLetters.GetLength() == rest.GetLength();
    while (!rest.IsEmpty()) {
        const bool isExtender = rest[0] == '_'; // a long one is read as several
        const CString run = isExtender ? rest.LeadingRunIn("_") : rest.LeadingRunNotIn(SyllableBreaks);
        const CString taken = run.IsEmpty() ? rest.Left(1) : run;
        piece.Recognized = isExtender ? CString("_") : taken;
        piece.rect.left = piece.rect.right;
        cut += CountCharacters(taken);
        piece.rect.right = word.rect.left + cut * word.rect.Width() / count; // exactly: an extender may begin there
        if (knowsSureness)
            piece.SureLetters = word.SureLetters.MidFrom(word.SureLetters.GetLength() - rest.GetLength())
                                    .Left(piece.Recognized.GetLength());
        rest = rest.MidFrom(taken.GetLength());
        if (piece.Recognized != " " && piece.Recognized.LeadingRunIn(OcrMarks) != piece.Recognized)
            pieces.push_back(piece);
    }
}

SymbolList SyllablesOf(const LineResult& words)
{
    SymbolList pieces;
    for (const SymbolResult& word : words)
        CutIntoSyllables(word, pieces);
    return pieces;
}

void FindExtenders(const CRunLengthImage& page, int baseline, int staffSpace, SymbolList& pieces)
{
    const auto isThin = [&](int x, int y) { return page.ColumnRunAt(x, y).Length() <= staffSpace / 4; };
    const auto isExtender = [&](size_t i) { return i < pieces.size() && pieces[i].Recognized == "_"; };
    for (size_t i = 0; i < pieces.size(); ++i) {
        const size_t following = i + 1 + isExtender(i + 1);
        const int left = pieces[i].rect.right;
        const int next = following < pieces.size() ? pieces[following].rect.left : page.Width();
        if (!HasLetter(pieces[i].Recognized) || next - left < staffSpace)
            continue;
        for (int y = baseline - staffSpace / 4; y <= baseline + staffSpace / 4; ++y) {
            const Run run = page.BlackRunFrom(left, y);
            if (run.start - left > staffSpace / 2 || run.end - left < staffSpace || run.end > next ||
                !isThin((left + run.end) / 2, y))
                continue;
            if (!isExtender(++i))
                pieces.insert(pieces.begin() + long(i), SymbolResult());
            pieces[i].Recognized = "_";
            pieces[i].rect = {left, y, run.end, y + 1};
            break;
        }
    }
}

bool StandBelowNotes(const CScoreBuilder& builder, int cursor, const SymbolList& pieces)
{
    const int most = builder.CursorStaff(cursor).Space() / 3;
    std::vector<int> notes;
    for (const CVerticalEventChunk* event : builder.CollectVerticalEvents(cursor))
        if (const RecogRect printed = event->GetRecogRect(); printed.IsRecognized())
            notes.push_back(printed.rect.Center().x);
    int syllables = 0, centred = 0;
    for (size_t i = 0; i < pieces.size(); ++i) {
        if (!HasLetter(pieces[i].Recognized))
            continue;
        const CRect& box = pieces[i].rect;
        const bool isHeld = // perhaps over several notes; such a syllable begins at the first one
            i + 1 < pieces.size() && (pieces[i + 1].Recognized == "_" || pieces[i + 1].Recognized == "-");
        const auto isBelow = [&](int note) {
            return std::abs(note - box.Center().x) <= most || (isHeld && note >= box.left - most && note <= box.right);
        };
        ++syllables;
        centred += std::any_of(notes.begin(), notes.end(), isBelow);
    }
    return 2 * centred > syllables;
}

void PlaceVerse(const CScoreBuilder& builder, int cursor, const CRunLengthImage& page, SymbolList pieces, int verse)
{
    const std::vector<CVerticalEventChunk*> events = builder.CollectVerticalEvents(cursor);
    const std::vector<SungNote> notes = FindSungNotes(events, pieces);
    const int space = builder.CursorStaff(cursor).Space();
    DivideOverNotes(page, notes, space, pieces);
    TakeInNumberOfVerse(pieces);
    VerseWriter writer(events, notes, space, verse);
    const auto isHyphen = [&](auto piece) { return piece != pieces.end() && piece->Recognized == "-"; };
    const auto isSyllable = [](const SymbolResult& piece) { return HasLetter(piece.Recognized); };
    for (auto piece = pieces.begin(); piece != pieces.end(); ++piece)
        if (piece->Recognized == "_" || isSyllable(*piece)) {
            const auto next = std::find_if(piece + 1, pieces.end(), isSyllable);
            writer.Write(*piece, isHyphen(piece + 1) ? LyricSyllable::Hyphen : LyricSyllable::EndOfWord,
                         next != pieces.end() ? next->rect.left : INT_MAX);
        }
}

} // namespace vx
