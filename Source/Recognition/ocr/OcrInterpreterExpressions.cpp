// Tempos, dynamics and other expressions that the score has elements for

#include "Recognition/ocr/OcrInterpreter.h"

#include "Recognition/builder/ScoreBuilder.h"
#include "Recognition/localisation/LocMgrSet.h"
#include "Recognition/localisation/StaffOfMark.h"
#include "Recognition/localisation/TextQueries.h"
#include "Recognition/marks/TrillTest.h"
#include "Recognition/ocr/ExpressionTable.h"
#include "Recognition/ocr/LineKinds.h"
#include "Recognition/ocr/MusicTerms.h"
#include "Recognition/ocr/OcrTexts.h"
#include "Recognition/ocr/OcrWordCorrector.h"
#include "Recognition/ocr/Phrase.h"
#include "Score/Chunks/Signs/JumpChunk.h"
#include "Score/Chunks/Signs/TempoSymbolChunk.h"
#include "Score/Chunks/Spanners/AccelerandoChunkData.h"
#include "Score/Chunks/Spanners/All8ChunkData.h"
#include "Score/Chunks/Spanners/CrescendoChunkData.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <optional>
#include <set>
#include <string_view>

namespace vx {

namespace {

// InterpretExpressionPhrases starts with phrases of this many words and works down to single ones,
// so a longer expression wins over a shorter one inside it.
constexpr int LongestPhrase = 5;      // words of an expression
constexpr int WidestGapInTempo = 1;   // heights of a word; the next direction may stand close behind it
constexpr int FarthestFromMiddle = 2; // spaces, for the middle of a title

bool IsOctaveLine(const CString& text)
{
    const ExpressionRow* const expression = LookupExpression(text);
    return expression != nullptr && expression->kind == ExpressionRow::OctaveLine;
}

// Text with a digit or one of the listed signs is refused, so a metronome mark such as "=120" is
// not drawn into the name of the tempo beside it.
bool IsPlainWord(const CString& text)
{
    return HasWord(text) && CountLetters(text) == CountLettersAndDigits(text) && text.FindAnyOf("=/+#%(") < 0;
}

// The whole word is compared, without regard to case, so "Poco" matches but "poco," with its comma
// does not.
bool IsWordOfDegree(const CString& text)
{
    static constexpr const char* Words[] = {"poco", "molto", "sempre", "assai", "più", "meno", "un", "a", "ancora"};
    return std::any_of(std::begin(Words), std::end(Words),
                       [&](const char* word) { return text.CompareIgnoreCase(word) == 0; });
}

/// As in "senza rit."
bool DeniesNext(const CString& word)
{
    static constexpr const char* Words[] = {"senza", "non", "sans", "ohne", "kein", "no", "without"};
    return std::any_of(std::begin(Words), std::end(Words),
                       [&](const char* denial) { return word.CompareIgnoreCase(denial) == 0; });
}

// The list grows by one and its elements may move, so references into it must not be used
// afterwards. A loop that stands at i comes to the second part next and can cut that again.
void ReplaceByTwo(LineResult& words, size_t i, const SymbolResult& first, const SymbolResult& second)
{
    words[i] = second;
    words.insert(words.begin() + long(i), first);
}

/// Where the dashes end that lead on from a word, as those of "cresc. - - -"; without any, it is the word's own end.
int EndOfDashes(const CRunLengthImage& image, const CRect& word, int space)
{
    // With a staff space of 20 pixels, a dash is 5 to 50 pixels long and at most 7 thick, and the
    // search gives up 70 pixels behind the last dash.
    constexpr int FewestDashes = 2;
    constexpr double ShortestDash = 0.25, LongestDash = 2.5, ThickestDash = 0.35, WidestGap = 3.5; // spaces
    int dashes = 0, end = word.right, y = word.Center().y;
    // The limit moves along, because end is set to the end of each dash that is found.
    for (int x = end; x < end + WidestGap * space && x < image.Width(); ++x) {
        std::optional<Run> ink;
        image.ForEachBlackRunOfColumn(x, word.top, word.bottom, [&](const Run& run) { ink = run; });
        // Ink that reaches more than a space beyond the word both above and below is stepped over,
        // so that the dashes may go on in the next bar.
        const bool isBarline = ink && ink->start < word.top - space && ink->end > word.bottom + space;
        if (!ink || isBarline)
            continue;
        const Run dash = image.RowRunAt(x, ink->Middle());
        // The first dash may lie at any height beside the word. Each later one is compared with
        // the dash before it, so a row that slopes a little is still followed.
        const bool isInLine = dashes == 0 || std::abs(ink->Middle() - y) <= ThickestDash * space;
        // The first ink that is no dash ends the search, but the dashes counted so far remain
        // valid.
        if (!isInLine || ink->Length() > ThickestDash * space || dash.Length() < ShortestDash * space ||
            dash.Length() > LongestDash * space)
            break;
        ++dashes, y = ink->Middle(), x = end = dash.end;
    }
    // A single dash may be a hyphen or a speck, so it does not lengthen the word.
    return dashes >= FewestDashes ? end : word.right;
}

bool IsChange(const ExpressionRow& expression)
{
    return expression.kind == ExpressionRow::Crescendo || expression.kind == ExpressionRow::TempoChange;
}

/// Whether the word at the index is the "e" of "cresc. e rit.", "dim. e molto rit." and the like.
bool LeadsToOtherChange(const LineResult& words, int index)
{
    // The comparison is exact, so a capital "E" joins nothing.
    static const std::set<std::string_view> joining = {"e", "ed", "et", "und", "and", "&"};
    int next = index + 1;
    while (next < int(words.size()) && IsWordOfDegree(words[next].Recognized))
        ++next;
    // InterpretChange may pass an index just behind the last word. Then next is too large as well,
    // and the test of it must come before words[index] is read.
    if (index <= 0 || next >= int(words.size()) || joining.count(std::string_view(words[index].Recognized)) == 0)
        return false;
    // The gaps on both sides of the joining word are measured by the height of the word before it.
    // Gaps further on, between words of degree and the other change, are not looked at.
    const auto isNear = [&](int right) {
        return words[right].rect.left - words[right - 1].rect.right < WidestGapInTempo * words[index - 1].rect.Height();
    };
    const ExpressionRow* const other = LookupExpression(words[next].Recognized);
    return !words[index].bInserted && isNear(index) && isNear(index + 1) && other != nullptr && IsChange(*other);
}

} // namespace

/// The dynamic of "p espressivo" may stand close to its word.
void COcrInterpreter::CutOffDynamics(LineResult& words)
{
    // In "pespressivo" the leading run of m, p and f is "p", and the rest is a music term, so the
    // word becomes "p" and "espressivo". A word that is known as a whole stays in one piece,
    // whatever letters it begins with.
    for (size_t i = 0; i < words.size(); ++i) {
        const CString& text = words[i].Recognized;
        const int length = text.LeadingRunIn("mpf").GetLength();
        const ExpressionRow* const expression = LookupExpression(text.Left(length));
        if (expression != nullptr && expression->kind == ExpressionRow::Dynamic && !IsKnownWord(text) &&
            IsMusicTerm(std::string(WithoutPunctuation(std::string_view(text.MidFrom(length)))))) {
            const auto [dynamic, rest] = words[i].CutBehind(length);
            ReplaceByTwo(words, i, dynamic, rest);
        }
    }
}

// Words that have gone into the score are marked as inserted, and phrases that contain one are
// passed over, so the shorter phrases tried later cannot use a word twice. The result is true if
// this call has used every word of the line, which also holds for an empty line; a word inserted
// earlier makes it false.
bool COcrInterpreter::InterpretExpressionPhrases(const Line& line)
{
    const int count = int(line.words.size());
    int used = 0;
    for (int length = LongestPhrase; length > 0; --length)
        for (int start = 0; start + length <= count; ++start) {
            const auto first = line.words.begin() + start, end = first + length;
            // Punctuation may stand inside a phrase, but the first and last word need a letter or
            // a digit.
            if (CountLettersAndDigits(first->Recognized) == 0 || CountLettersAndDigits(end[-1].Recognized) == 0 ||
                std::any_of(first, end, [](const SymbolResult& word) { return word.bInserted; }))
                continue;
            Phrase phrase;
            std::for_each(first, end, [&](const SymbolResult& word) { phrase.Add(word); });
            const int room = WidestGapInText * first->rect.Height();
            const bool isBehindWord =
                start > 0 && HasWord(first[-1].Recognized) && BelongTogether(first[-1], *first, room);
            // A short word that does not pass for a word by itself still counts if it has at least
            // two letters and is a known one.
            const bool isBeforeWord =
                end != line.words.end() && BelongTogether(end[-1], *end, room) &&
                (HasWord(end->Recognized) || (CountLetters(end->Recognized) > 1 && IsKnownWord(end->Recognized)));
            // Otherwise the "8 a" at the beginning could be taken for an octave line, and "tempo"
            // would be left over.
            const bool isBarNumber = isBeforeWord && end[-1].Recognized == "a"; // "8 a tempo"
            const bool areNear =
                std::adjacent_find(first, end, [&](const SymbolResult& left, const SymbolResult& right) {
                    return right.rect.left - left.rect.right > room;
                }) == end;
            // "repeat 8va" is a direction, and an "8" far from an "a" are two fingers.
            if ((isBehindWord || isBarNumber || !areNear) && IsOctaveLine(phrase.text))
                continue;
            // This passes over one phrase alone; the same words may still be used in a phrase with
            // another start or length.
            if ((length == 1 && IsInitial(line.words, size_t(start))) ||
                (isBehindWord && DeniesNext(first[-1].Recognized)))
                continue;
            // Words of several directions may resemble another one when they are taken together.
            const ExpressionRow* const expression = LookupExpression(phrase.text, areNear);
            // A single word for a jump must not stand in running text. Words in front of it always
            // rule it out, while a word behind it is allowed when a barline separates the two, as
            // EndsBar finds.
            if (expression != nullptr && expression->kind == ExpressionRow::Jump && length == 1 &&
                (isBehindWord || (isBeforeWord && !EndsBar(*first, *end)))) // "A Fine Day"
                continue;
            if (expression != nullptr && expression->kind == ExpressionRow::Tempo) {
                // The count may be larger than length, as words beside the phrase are taken along.
                // If it is 0, the words stay unmarked, and shorter phrases among them are still
                // tried.
                used += InterpretTempo(line, start, start + length, *expression);
            }
            else if (expression != nullptr) {
                used += InterpretChange(line, start, start + length, *expression);
            }
        }
    return used == count;
}

/// Whether a word close to its staff has the next one behind a barline.
bool COcrInterpreter::EndsBar(const SymbolResult& word, const SymbolResult& next)
{
    // This moves the cursor for marks. Both words are then looked up in the measures of the first
    // word's staff, even if the next word would belong to another staff.
    builder.SetCursorToStaff(OnMarksStaff, StaffOfWord(symbols, word.rect)->staffIndex);
    return IsCloseToStaff(word) && builder.MeasureAt(OnMarksStaff, word.rect.Center().x).bar !=
                                       builder.MeasureAt(OnMarksStaff, next.rect.Center().x).bar;
}

/// A "Fine" at the end of a bar may touch the first word of the next one.
void COcrInterpreter::CutOffFine(LineResult& words)
{
    constexpr int Length = 4;
    // "FineAllegro" is cut into "Fine" and "Allegro" only if the middles of the two parts lie in
    // different bars; a longer word that merely begins with these letters stays whole within its
    // bar.
    for (size_t i = 0; i < words.size(); ++i)
        if (words[i].Recognized.Find("Fine") == 0 && words[i].Recognized.GetLength() > Length)
            if (const auto [fine, rest] = words[i].CutBehind(Length); EndsBar(fine, rest))
                ReplaceByTwo(words, i, fine, rest);
}

/// A syllable may stand close behind a name that is printed in the row of its verse, as in "G7(b9)So".
void COcrInterpreter::CutOffChords(LineResult& words)
{
    if (ReadsLikeChords(words))
        return;
    for (size_t i = 0; i < words.size(); ++i) {
        const CString& text = words[i].Recognized;
        // In "G7(b9)So" the parenthesis has index 5, so end is 6: the text before it is "G7(b9)",
        // and the "S" behind it is a letter. Without a parenthesis, end is 0 and there is no name
        // to cut off.
        const int end = text.Find(")") + 1;
        if (IsLetterByte(text[end]) && IsChordName(text.Left(end)) && !IsChordName(text)) {
            const auto [name, rest] = words[i].CutBehind(end);
            ReplaceByTwo(words, i, name, rest);
        }
    }
}

/// With the words around it, it stands in the middle of the page, far above the first staff.
bool COcrInterpreter::IsPartOfTitle(const LineResult& words, int index) const
{
    // The text grows to the left and to the right until a gap is too wide for the height of the
    // word at the index, so a tempo word inside a longer title is judged by the place of the whole
    // title.
    const auto belong = [&](int left) {
        return BelongTogether(words[left], words[left + 1], WidestGapInText * words[index].rect.Height());
    };
    CRect text = words[index].rect;
    for (int first = index; first > 0 && belong(first - 1); --first)
        text.UnionWith(words[first - 1].rect);
    for (int last = index; last + 1 < int(words.size()) && belong(last); ++last)
        text.UnionWith(words[last + 1].rect);
    return StandsLikeTitle(text);
}

bool COcrInterpreter::StandsLikeTitle(const CRect& text) const
{
    // Without any staff there is nothing to measure by, and no text counts as a title.
    const RecogStaff* const first = builder.StaffByFlatIndex(0);
    if (first == nullptr || first->rect.top - text.bottom <= FarthestWordOfBar * first->Space())
        return false;
    int left = first->rect.left, right = first->rect.right; // the first staff is often shorter than others
    for (int number = 1; const RecogStaff* const staff = builder.StaffByFlatIndex(number); ++number) {
        left = std::min(left, staff->rect.left);
        right = std::max(right, staff->rect.right);
    }
    // If the staves reach from 100 to 1900 and a space is 20 pixels, the middle of the text must
    // lie between 960 and 1040.
    return std::abs(text.Center().x - (left + right) / 2) <= FarthestFromMiddle * first->Space();
}

/// The words beside a tempo belong to it, as in "Poco adagio, cantabile". In a title it is a word like others. Returns
/// how many words have been used.
int COcrInterpreter::InterpretTempo(const Line& line, int first, int end, const ExpressionRow& expression)
{
    constexpr int TallestTempo = 4; // staff spaces
    LineResult& words = line.words;
    if (IsPartOfTitle(words, first))
        return 0;
    // The index is that of the candidate, the neighbour is a word that already belongs to the
    // tempo. A word that is an expression of another kind is left for its own phrase, whereas a
    // second tempo word is taken along.
    const auto isBeside = [&](int index, int neighbour) {
        const SymbolResult &word = words[index], &left = words[std::min(index, neighbour)],
                           &right = words[std::max(index, neighbour)];
        const ExpressionRow* const own = LookupExpression(word.Recognized);
        return !word.bInserted && !IsShortDirection(word.Recognized) &&
               (own == nullptr || own->kind == ExpressionRow::Tempo) &&
               BelongTogether(left, right, WidestGapInTempo * word.rect.Height() - 1);
    };
    const auto belongs = [&](int index, int neighbour) {
        return isBeside(index, neighbour) && IsPlainWord(words[index].Recognized);
    };
    // Alone it may be a scrap, but not between two words: "Allegro ma non troppo".
    const auto isShortWordBetween = [&](int index) {
        // In "Allegro ma non troppo", "ma" is accepted because it consists of letters, stands
        // close behind "Allegro" and has the plain word "non" close behind it.
        const CString& word = words[index].Recognized;
        return CountLetters(word) > 0 && CountLetters(word) == word.GetLength() && isBeside(index, index - 1) &&
               index + 1 < int(words.size()) && belongs(index + 1, index);
    };
    // Kept from before the phrase grows, to tell later whether words have been added.
    const int length = end - first;
    const auto isDegreeBefore = [&](int index) { // "Un poco più lento"
        return isBeside(index, index + 1) && IsWordOfDegree(words[index].Recognized);
    };
    // "a tempo" is complete in itself, so it takes no neighbours on either side.
    while (expression.value != CTempoSymbolChunk::ATempo && first > 0 &&
           (belongs(first - 1, first) || isDegreeBefore(first - 1)))
        --first;
    while (expression.value != CTempoSymbolChunk::ATempo && end < int(words.size()) &&
           (belongs(end, end - 1) || isShortWordBetween(end)))
        ++end;
    Phrase phrase;
    std::for_each(words.begin() + first, words.begin() + end, [&](const SymbolResult& word) { phrase.Add(word); });
    if (end - first == length) {
        AddExpression(expression, phrase.box, expression.shown);
    }
    else {
        // The cursor has to stand at the staff first, since the height is measured in spaces of
        // that staff.
        builder.SetCursorToStaff(OnMarksStaff, StaffOfTempo(symbols, phrase.box)->staffIndex);
        // Words joined to something this tall are no single line of text. Nothing is marked then,
        // so they remain available.
        if (phrase.box.Height() > TallestTempo * builder.CursorStaff(OnMarksStaff).Space())
            return 0;
        // AddExpression gives tempos no name, so a tempo that has grown is added here, with its
        // words as printed.
        builder.AddTempoSymbol(OnMarksStaff, phrase.box, expression.value)->SetName(phrase.text);
    }
    // Neither the phrase nor its neighbours had been inserted before, so each word is counted once
    // in the sum that InterpretExpressionPhrases compares with the number of words.
    std::for_each(words.begin() + first, words.begin() + end, [](SymbolResult& word) { word.bInserted = true; });
    return end - first;
}

/// An expression with the words that tell how much it changes, as in "cresc. molto". Returns how many words have been
/// used.
int COcrInterpreter::InterpretChange(const Line& line, int first, int end, const ExpressionRow& expression)
{
    LineResult& words = line.words;
    if (IsPartOfTitle(words, first) || IsLineOfTitle(symbols, words)) // "ff." are pages there
        return 0;
    const int length = end - first;
    const auto belongs = [&](int index, int neighbour) {
        const SymbolResult &word = words[index], &left = words[std::min(index, neighbour)];
        return !word.bInserted && IsWordOfDegree(word.Recognized) &&
               words[std::max(index, neighbour)].rect.left - left.rect.right < WidestGapInText * word.rect.Height();
    };
    // Dynamics, jumps, trills and octave lines keep to their own words; a "molto" beside them is
    // not used up.
    if (IsChange(expression)) {
        while (first > 0 && belongs(first - 1, first))
            --first;
        while (end < int(words.size()) && belongs(end, end - 1))
            ++end;
        // The "e" goes with the first change, and the second remains for a phrase of its own. In
        // "cresc. e rit." two words are used here and one for "rit.", so the whole line is used.
        end += LeadsToOtherChange(words, end);
    }
    Phrase phrase;
    std::for_each(words.begin() + first, words.begin() + end, [&](const SymbolResult& word) { phrase.Add(word); });
    // With added words the name is the printed text; otherwise it is the usual form from the
    // table.
    AddExpression(expression, phrase.box, end - first > length ? phrase.text : CString(expression.shown));
    std::for_each(words.begin() + first, words.begin() + end, [](SymbolResult& word) { word.bInserted = true; });
    return end - first;
}

// The text is looked up as a whole. True means that it is an expression, even if AddExpression
// leaves it out because its sign is already there.
bool COcrInterpreter::InterpretExpression(const CString& text, CRect box)
{
    const ExpressionRow* const expression = LookupExpression(text);
    if (expression == nullptr || (expression->kind == ExpressionRow::Tempo && StandsLikeTitle(box)))
        return false;
    AddExpression(*expression, box, expression->shown);
    return true;
}

/// "To Coda" often ends with the sign that it leads to.
CRect COcrInterpreter::WithSignBeside(CRect words) const
{
    // The strip to be searched is twice as long as the words are high. With a height of 10 and a
    // right end at 100 it reaches to 120, and a sign from 110 to 130 extends the words to 130.
    const CRect beside(words.right, words.top, words.right + 2 * words.Height(), words.bottom);
    for (int i = 0; i < symbols.jumps.GetCount(); ++i)
        if (const CRect& sign = symbols.jumps.GetAt(i).rect; RectsOverlap(sign, beside))
            words.right = std::max(words.right, sign.right);
    return words;
}

void COcrInterpreter::AddExpression(const ExpressionRow& expression, CRect box, const CString& name)
{
    // "a tempo" is a tempo by its kind, but its staff is chosen as for "rit." and the like, not as
    // for a tempo at the beginning of a section.
    const bool changesTempo =
        expression.kind == ExpressionRow::TempoChange ||
        (expression.kind == ExpressionRow::Tempo && expression.value == CTempoSymbolChunk::ATempo);
    const StaffLocData* const staff = expression.kind == ExpressionRow::Dynamic     ? StaffOfDynamic(symbols, box)
                                      : expression.kind == ExpressionRow::Crescendo ? StaffOfDynamicWord(symbols, box)
                                      : changesTempo                                ? StaffOfDirection(symbols, box)
                                      : expression.kind == ExpressionRow::Tempo     ? StaffOfTempo(symbols, box)
                                                                                    : StaffOfWord(symbols, box);
    // All the calls below that add something work on the staff of this cursor, so it must be set
    // before the switch.
    builder.SetCursorToStaff(OnMarksStaff, staff->staffIndex);
    // The box is lengthened before the change is added, so that the change reaches as far as its
    // dashes.
    if (IsChange(expression))
        box.right = EndOfDashes(symbols.UnerasedImage(), box, staff->context.Space());
    switch (expression.kind) {
    case ExpressionRow::Dynamic:
        // The same sign may already have been recognized by its shape. It is not added again, but
        // the callers treat its word as used all the same.
        if (!symbols.HasDynamicOrPedalAt(box) && !symbols.dynamics.fp.HasIntersecting(box))
            builder.AddDynamic(OnMarksStaff, box, expression.value);
        break;
    case ExpressionRow::Crescendo:
        // There may be no result, and then there is nothing to name.
        if (CCrescendoChunkData* const added = builder.AddCrescendo(OnMarksStaff, box, expression.value))
            added->SetName(name);
        break;
    case ExpressionRow::TempoChange:
        if (CAccelerandoChunkData* const added = builder.AddAccelerando(OnMarksStaff, box, expression.value))
            added->SetName(name);
        break;
    case ExpressionRow::Tempo:
        builder.AddTempoSymbol(OnMarksStaff, box, expression.value);
        break;
    case ExpressionRow::Jump:
        builder.AddJump(OnMarksStaff, expression.value == CJumpChunk::ToCoda ? WithSignBeside(box) : box,
                        expression.value);
        break;
    case ExpressionRow::Trill:
        // A trill already found at this place is kept instead of adding a second one.
        if (!symbols.trills.Overlaps(RectToXYWH(box)))
            builder.AddTrill(OnMarksStaff, TrillTest(symbols).WithoutNeighbours(box, staff->context.Space()));
        break;
    case ExpressionRow::OctaveLine:
        if (!symbols.octaveLines.Overlaps(RectToXYWH(box)))
            if (CAll8ChunkData* const added = builder.AddOctaveLine(OnMarksStaff, box))
                added->SetKind(CAll8ChunkData::Kind(expression.value));
        break;
    }
}

} // namespace vx
