#include "Recognition/ocr/PrintedChord.h"

#include "Recognition/ocr/CharRecognizer.h"
#include "Recognition/ocr/LineKinds.h"
#include "Recognition/ocr/OcrTexts.h"
#include "Recognition/ocr/TextLineState.h"
#include "Recognition/page/RectGeometry.h"

#include <algorithm>
#include <utility>

namespace vx {

namespace {

// By the height of the chord's root
constexpr double RoomAbove = 0.8, RoomBelow = 0.7, RoomBehind = 4.5;
constexpr double WidestGap = 0.5, WidestGapBefore = 0.35;    // between parts of a name
constexpr double WidestCrack = 0.15;                         // within a character
constexpr double SmallestPiece = 0.15, SmallestGlyph = 0.25; // on the longer side; less is a speck
constexpr double OwnRim = 0.12;       // around a character, whose nearly empty rows have been cut off
constexpr double WidthOfRoot = 0.6;   // of the root with its sign
constexpr double NarrowestPart = 0.3; // of two glyphs that touch
constexpr double LowestStem = 0.25;   // of a flat begins so far below the top of its letter
constexpr double LowestBowl = 0.3, HighestBowl = 0.6;
constexpr double TallestRing = 0.75, TallestCrossedRing = 0.85, LowestCapital = 0.75, TallestSmallLetter = 0.9,
                 LowestStroke = 0.7;
constexpr double RowTolerance = 0.2;
constexpr double WidestTallM = 1.2;                           // by its height
constexpr double WidestCapital = 1.3;                         // by its height
constexpr double WidestSharp = 0.64, HighestPlainSharp = 1.2; // by its own height, and by that of the root

constexpr int HighestUnreadRing = 14; // pixels

constexpr const char* Roots = "ABCDEFGc";
constexpr const char* Signs = "%#";
constexpr const char* PartsOfNames = "2345679#%m+";
constexpr const char* CrossedRing = "m7b5";

// What stays in doubt ends in a mark of unread letters. DoubtfulWords.cpp then asks another reader of the page.
constexpr const char* Unread = "*";
constexpr const char* UnreadBowl = "$";      // of a raised figure that is round
constexpr const char* WornRing = "o*";       // which looks like a 7 to the other reader
constexpr const char* SharpWithOther = "#*"; // which touches the next sign

constexpr const char* LikeRings = "0269QCace\"*";
constexpr const char* FiguresWithBowls = "69"; // which are left when their thin ends have faded
constexpr const char* Figures = "245679";
constexpr std::pair<const char*, const char*> LettersLikeFigures[] = {{"q", "9"}, {"T", "7"}}; // of hand-written ones
constexpr double WidestFigure = 0.9, SlimmestFigure = 0.4;                                     // by its height

bool IsOneOf(const SymbolResult& character, const char* set)
{
    return character.Recognized.GetLength() == 1 && ContainsAnyOf(character, set);
}

bool IsReadAsSharp(const SymbolResult& character)
{
    return character.Recognized == "#" || character.Recognized == "ff";
}

bool IsFigureLikeSharp(const CString& figure) { return figure == "6" || figure == "9"; }

bool IsNew(const SymbolResult& character) { return character.Group == SymbolGroup::Absorbing; }

int LongerSide(const CRect& box) { return std::max(box.Width(), box.Height()); }

bool IsMostlyAboveOrBelow(const CRect& piece, const CRect& character)
{
    return 2 * (std::min(piece.right, character.right) - std::max(piece.left, character.left)) > piece.Width();
}

/// The pieces that lie close together become one.
std::vector<CRect> JoinNearPieces(std::vector<CRect> pieces, int crack)
{
    std::vector<CRect> joined;
    for (const CRect& piece : pieces) {
        CRect around = piece;
        around.Grow(crack, crack);
        const auto near = std::find_if(joined.begin(), joined.end(),
                                       [&](const CRect& other) { return RectIntersectionArea(around, other) > 0; });
        if (near != joined.end())
            near->UnionWith(piece);
        else
            joined.push_back(piece);
    }
    return joined;
}

} // namespace

PrintedChord::PrintedChord(const SymbolResult& word, CCharRecognizer& recognizer) : word(word), recognizer(recognizer)
{
    SymbolList all;
    for (const SymbolResult& symbol : recognizer.results.symbols)
        if (symbol.Line == word.Line && symbol.IsAccepted() && Encloses(word.rect, symbol.rect))
            all.push_back(symbol);
    // An apostrophe may be a half of a 7, or the stem of a flat.
    const auto isPiece = [&](const SymbolResult& part) {
        return IsOneOf(part, "'?") || std::any_of(all.begin(), all.end(), [&](const SymbolResult& whole) {
                   return whole.rect.left <= part.rect.left && whole.rect.right >= part.rect.right &&
                          whole.rect.Width() > part.rect.Width();
               });
    };
    std::remove_copy_if(all.begin(), all.end(), std::back_inserter(characters), isPiece);
    if (characters.empty())
        return;
    CutSignOffRoot();
    root = characters.front().rect;
}

/// Where they touch, they have been read as one glyph.
void PrintedChord::CutSignOffRoot()
{
    SymbolResult letter = characters.front(), sign = letter;
    if (letter.Recognized.GetLength() != 2 || letter.Recognized.FindAnyOf(Roots) != 0 ||
        letter.Recognized.MidFrom(1).FindAnyOf(Signs) != 0)
        return;
    letter.rect.right = sign.rect.left = letter.rect.left + int(WidthOfRoot * letter.rect.Width());
    const CRect half(letter.rect.left, letter.rect.top, letter.rect.Center().x, letter.rect.bottom);
    const CRect ink = recognizer.InkIn(half); // that of the letter alone: signs reach above and below it
    letter.rect.top = ink.top;
    letter.rect.bottom = ink.bottom;
    letter.Recognized = letter.Recognized.Left(1);
    if (const CString alone = recognizer.ReadReference(letter.rect); !alone.IsEmpty())
        letter.Guess = alone;
    letter.isSure = letter.Guess == letter.Recognized;
    sign.Recognized = sign.Recognized.MidFrom(1);
    if (sign.Recognized == "#" && IsFigureLikeSharp(ReadFigure(sign.rect)))
        sign.Recognized = ReadFigure(sign.rect); // "C9"
    if (sign.Recognized == "%" && recognizer.InkIn(sign.rect).top - ink.top > LowestStem * ink.Height()) {
        sign.Recognized = Unread; // the "m" of "Am", which is wider
        for (int left = sign.rect.left; sign.Recognized == Unread && 2 * (left - letter.rect.left) > ink.Width();
             --left)
            if (recognizer.ReadReference({left, sign.rect.top, sign.rect.right, sign.rect.bottom}) == "m") {
                sign.Recognized = "m";
                letter.rect.right = sign.rect.left = left;
            }
    }
    characters.front() = letter;
    characters.insert(characters.begin() + 1, sign);
}

bool PrintedChord::HasRoot() const { return !characters.empty() && IsOneOf(characters.front(), Roots); }

bool PrintedChord::LacksStart(int endBefore) const
{
    const int size = root.Height(), tolerance = int(RowTolerance * size);
    const CRect room(std::max(endBefore + 1, root.left - int(WidestGapBefore * size)), root.top - tolerance,
                     root.left - 1, root.bottom + tolerance);
    const std::vector<CRect> pieces = room.IsEmpty() ? std::vector<CRect>() : recognizer.FindOtherInk(room, {});
    CRect found; // a thin stroke may have broken into many pieces
    for (const CRect& piece : pieces) {
        const bool isCut = piece.top <= room.top || piece.bottom >= room.bottom;
        const bool isFrame = 8 * piece.Width() < piece.Height(); // of a rehearsal letter
        if (!isCut && !isFrame)
            found.UnionWith(piece);
    }
    return 3 * found.Height() >= size;
}

bool PrintedChord::EndsInStroke() const { return characters.size() > 1 && IsStroke(characters.back().rect); }

SymbolResult PrintedChord::ReadWhole(int nextWord)
{
    const CString before = Text();
    JoinCutFigures();
    ReadBowlsOfFlats();
    DoubtRoots();
    TellSixesFromFlats();
    TakeInUnreadInk(nextWord);
    ReadNewGlyphs();
    ReadBowlsOfFlats();
    ReadStrokesBeforeBass();
    ReadRings();
    DoubtWhatIsMisplaced();
    JoinFragments();
    DoubtWhatIsMisplaced();

    SymbolResult& last = characters.back();
    if (last.Recognized == Unread && IsRaised(last) && recognizer.HasHoleAt(last.rect))
        last.Recognized = UnreadBowl;
    SymbolResult whole = word;
    if (Text() == before && before == word.Recognized)
        return whole;
    whole.Recognized = whole.SureLetters = "";
    for (const SymbolResult& character : characters) {
        whole.AppendText(character.Recognized, character);
        whole.SureLetters += CString(character.isSure ? '!' : ' ', character.Recognized.GetLength());
    }
    if (!IsChordName(whole.Recognized) && FindNextChordName(whole.Recognized) == 0 &&
        whole.Recognized.FindAnyOf(MarksOfLetters) < 0) {
        whole.Recognized += Unread;
        whole.SureLetters += " ";
    }
    return whole;
}

CString PrintedChord::Text() const
{
    CString text;
    for (const SymbolResult& character : characters)
        text += character.Recognized;
    return text;
}

bool PrintedChord::HasInk(const CRect& box) const { return recognizer.CountReferenceInk(box) > 0; }

/// With a raised 6, a triangle or the stroke before a bass. A plain "#" is as wide, but no higher than letters.
bool PrintedChord::IsTooWideForSharp(const CRect& box) const
{
    return box.Width() > WidestSharp * box.Height() && box.Height() > HighestPlainSharp * root.Height();
}

bool PrintedChord::IsRaised(const SymbolResult& character) const
{
    return character.rect.bottom < root.bottom - RowTolerance * root.Height();
}

// Ink that nobody has read

void PrintedChord::TakeInUnreadInk(int nextWord)
{
    for (const CRect& piece : FindUnreadInk(nextWord)) {
        const auto owner = std::find_if(characters.begin(), characters.end(), [&](const SymbolResult& character) {
            return IsMostlyAboveOrBelow(piece, character.rect);
        });
        if (owner != characters.end())
            GiveBack(*owner, piece);
        else
            Insert(piece);
    }
    const auto isSpeck = [&](const SymbolResult& glyph) {
        return IsNew(glyph) && LongerSide(glyph.rect) < SmallestGlyph * root.Height();
    };
    characters.erase(std::remove_if(characters.begin(), characters.end(), isSpeck), characters.end());
}

/// From left to right, as far as there is no wide gap.
std::vector<CRect> PrintedChord::FindUnreadInk(int nextWord) const
{
    const int size = root.Height();
    int end = characters.back().rect.right;
    const CRect room(root.left, root.top - int(RoomAbove * size),
                     std::max(end, std::min(nextWord - 1, end + int(RoomBehind * size))),
                     root.bottom + int(RoomBelow * size));
    std::vector<CRect> known;
    for (const SymbolResult& character : characters) {
        known.push_back(character.rect);
        known.back().Grow(1, int(OwnRim * size));
    }
    std::vector<CRect> pieces = recognizer.FindOtherInk(room, known);
    const auto belongsElsewhere = [&](const CRect& piece) {
        const bool isCutLetterAbove = piece.right >= room.right && piece.bottom <= root.top; // of another line
        const bool isLineOfEnding = piece.Width() > size && piece.bottom <= root.top;
        return piece.top <= room.top || piece.bottom >= room.bottom || piece.Center().y > root.bottom ||
               isCutLetterAbove || isLineOfEnding;
    };
    pieces.erase(std::remove_if(pieces.begin(), pieces.end(), belongsElsewhere), pieces.end());
    std::sort(pieces.begin(), pieces.end(), [](const CRect& a, const CRect& b) { return a.left < b.left; });

    std::vector<CRect> found;
    for (const CRect& piece : JoinNearPieces(pieces, int(WidestCrack * size))) {
        if (LongerSide(piece) < SmallestPiece * size || std::min(piece.Width(), piece.Height()) < 2)
            continue;
        if (piece.left - end > WidestGap * size)
            break;
        found.push_back(piece);
        end = std::max(end, piece.right);
    }
    return found;
}

/// The piece has come off the character.
void PrintedChord::GiveBack(SymbolResult& character, const CRect& piece)
{
    character.rect.UnionWith(piece);
    if (IsNew(character) || character.isSure)
        return;
    const CString text = recognizer.ReadReference(character.rect);
    const bool isSign = ContainsAnyOf(character, Signs); // with its stem, a worn flat may look like a "?"
    if (!text.IsEmpty() && (!isSign || text.FindAnyOf(Signs) == 0))
        character.Recognized = text;
    else if (!isSign && LongerSide(piece) >= SmallestGlyph * root.Height())
        character.Recognized = Unread;
}

void PrintedChord::Insert(const CRect& piece)
{
    SymbolResult glyph = characters.front();
    glyph.rect = piece;
    glyph.isSure = false;
    glyph.Group = SymbolGroup::Absorbing;
    characters.insert(std::find_if(characters.begin(), characters.end(),
                                   [&](const SymbolResult& other) { return other.rect.left > piece.left; }),
                      glyph);
}

void PrintedChord::ReadNewGlyphs()
{
    for (SymbolResult& character : characters)
        if (IsNew(character)) {
            CString text = IsRaised(character) ? ReadFigure(character.rect) : CString();
            if (text.IsEmpty())
                text = ReadSixOverNine(character.rect);
            if (text.IsEmpty())
                text = ReadGlyph(character.rect, 2);
            character.Recognized = text.IsEmpty() ? CString(Unread) : text;
        }
    for (size_t i = 1; i < characters.size(); ++i)
        ReadBesideOne(characters[i - 1], characters[i]);
}

/// Of all figures with two digits, names have only 11 and 13.
void PrintedChord::ReadBesideOne(SymbolResult& first, SymbolResult& second) const
{
    const int tolerance = std::max(1, int(WidestCrack * root.Height()));
    const bool areDigits = std::abs(first.rect.top - second.rect.top) <= tolerance &&
                           std::abs(first.rect.bottom - second.rect.bottom) <= tolerance && IsRaised(first);
    const auto isSlim = [](const CRect& box) { return 5 * box.Width() < 3 * box.Height(); };
    if (!areDigits || !isSlim(first.rect) || second.rect.left - first.rect.right > WidestGap * second.rect.Height())
        return;
    const auto isLikeOne = [&](const SymbolResult& figure) {
        return figure.Recognized == Unread && recognizer.LikeliestAt(figure.rect).FindAnyOf("1lI") == 0;
    };
    if (first.Recognized == Unread && IsOneOf(second, "13"))
        first.Recognized = "1";
    else if (isLikeOne(first) && isLikeOne(second))
        first.Recognized = second.Recognized = "1";
    else if (IsOneOf(first, "1lI") && second.Recognized == Unread)
        second.Recognized = isSlim(second.rect) ? "1" : "3";
    else if (IsOneOf(first, "1lI") && IsNew(second) && IsOneOf(second, "5"))
        second.Recognized = "3";
}

/// Nothing but a figure or a plus stands raised behind a name, so that also one that is only like it counts. Else
/// empty.
CString PrintedChord::ReadFigure(const CRect& box) const
{
    if (recognizer.IsCrossAt(box))
        return "+";
    if (box.Width() > WidestFigure * box.Height() || box.Width() < SlimmestFigure * box.Height())
        return {};
    CString text = recognizer.LikeliestAt(box);
    for (const auto& [letter, figure] : LettersLikeFigures)
        if (text == letter)
            text = figure;
    const bool isFigure = text.GetLength() == 1 && text.FindAnyOf(Figures) == 0,
               hasBowl = text.FindAnyOf(FiguresWithBowls) == 0;
    return isFigure && (text == "4" || recognizer.HasHoleAt(box) == hasBowl) ? text : CString();
}

/// Some editions print them so; else empty.
CString PrintedChord::ReadSixOverNine(const CRect& box) const
{
    const int middle = box.Center().y;
    if (box.Height() < TallestRing * root.Height() || 4 * box.Width() > 3 * box.Height())
        return {};
    const CString upper = ReadFigure({box.left, box.top, box.right, middle}),
                  lower = ReadFigure({box.left, middle, box.right, box.bottom});
    return upper == "6" && lower == "9" ? "6/9" : CString();
}

/// The pieces of a figure that nobody could read as a whole look like letters.
void PrintedChord::JoinCutFigures()
{
    const SymbolList& all = recognizer.results.symbols;
    for (size_t i = 1; i < characters.size(); ++i) {
        SymbolResult& character = characters[i];
        CRect whole = character.rect;
        for (const SymbolResult& piece : all)
            if (piece.Line == character.Line && piece.countBlack == character.countBlack && piece.countBlack > 0 &&
                piece.rect.left <= whole.right + 1 && piece.rect.right >= whole.left - 1)
                whole.UnionWith(piece.rect);
        if (!IsOneOf(character, "T1lI") || (whole == character.rect && character.Recognized != "T"))
            continue;
        SymbolResult figure = character;
        figure.rect = whole;
        figure.Recognized = IsRaised(figure) ? ReadFigure(whole) : CString();
        if (figure.Recognized.IsEmpty())
            continue;
        figure.isSure = false;
        character = figure;
        while (i + 1 < characters.size() && characters[i + 1].rect.right <= whole.right)
            characters.erase(characters.begin() + long(i) + 1);
    }
}

/// As one of the characters that names have, or as several that touch; else empty.
CString PrintedChord::ReadGlyph(const CRect& box, int most) const
{
    const CString whole = recognizer.ReadReference(box);
    if (whole.FindAnyOf(PartsOfNames) == 0)
        return whole;
    const int narrowest = int(NarrowestPart * root.Height());
    for (int column = box.left + narrowest; most > 1 && column <= box.right - narrowest; ++column) {
        const CString left = ReadGlyph({box.left, box.top, column, box.bottom}, 1);
        const CString right = left.IsEmpty() ? left : ReadGlyph({column, box.top, box.right, box.bottom}, most - 1);
        if (!right.IsEmpty())
            return left + right;
    }
    return {};
}

// What characters must be by their places

/// A flat that has lost its stem looks like a small circle, but none stands so low.
void PrintedChord::ReadBowlsOfFlats()
{
    for (size_t i = 1; i < characters.size(); ++i)
        if (IsBowlOfFlat(characters[i - 1], characters[i]))
            characters[i].Recognized = "%";
}

bool PrintedChord::IsBowlOfFlat(const SymbolResult& letter, const SymbolResult& character) const
{
    const CRect& box = character.rect;
    const int size = root.Height(), width = box.Width(), height = box.Height(), middle = box.Center().y;
    if (!IsOneOf(character, "oO*") || !ContainsAnyOf(letter, Roots) || height < LowestBowl * size ||
        std::max(width, height) > HighestBowl * size || 2 * width < height ||
        std::abs(box.bottom - letter.rect.bottom) > RowTolerance * size)
        return false;
    const CRect inside(box.left + width / 3, box.top, box.left + 2 * width / 3, box.bottom);
    return character.Recognized != Unread || (HasInk({inside.left, box.top, inside.right, middle}) &&
                                              HasInk({inside.left, middle, inside.right, box.bottom}) &&
                                              HasInk({inside.right, middle, box.right, middle + 1}) &&
                                              !HasInk({inside.left, middle, inside.right, middle + 1}));
}

/// A stroke through the ring of a diminished chord makes it half-diminished. Most readers see a letter there.
void PrintedChord::ReadRings()
{
    for (size_t i = 1; i < characters.size(); ++i) {
        SymbolResult& character = characters[i];
        const bool isRaised = IsRaised(character) && character.rect.Height() < TallestRing * root.Height();
        const bool wasReadAsRing =
            IsOneOf(character, "oO") || character.Recognized == CrossedRing || (isRaised && IsOneOf(character, "DG"));
        if (!wasReadAsRing && (!isRaised || character.isSure || !IsOneOf(character, LikeRings)))
            continue;
        const bool isTiny = character.rect.Height() < HighestUnreadRing; // a larger one is the bowl of a worn 9
        const bool isFigure = IsOneOf(character, FiguresWithBowls) ? character.Guess != "o"
                                                                   : character.Guess.FindAnyOf(FiguresWithBowls) >= 0;
        const bool isPairOfStrokes = character.Recognized == "\""; // a worn ring, or an 11
        const CRect glyph = WithoutNeighbour(character.rect);
        const Ring ring = recognizer.RingAt(glyph);
        const bool isOpen =
            character.Recognized == Unread ? ring == Ring::Open && isTiny : ring == Ring::Open || ring == Ring::Uneven;
        const bool isTooTall = glyph.Height() >= TallestCrossedRing * root.Height(); // a flat with a figure
        if (ring == Ring::Crossed && !isTooTall)
            character.Recognized = CrossedRing;
        else if (isOpen && !isFigure && !(isPairOfStrokes && ring != Ring::Open))
            character.Recognized = "o";
        else if (ring != Ring::None || (wasReadAsRing && (isTooTall || character.Recognized != CrossedRing)))
            character.Recognized = WornRing;
    }
}

/// A small glyph that was cut off a sharp has the height of that one, and some of its ink.
CRect PrintedChord::WithoutNeighbour(const CRect& box) const
{
    const std::vector<CRect> pieces =
        box.Height() < TallestRing * root.Height() ? std::vector<CRect>() : recognizer.FindOtherInk(box, {});
    const auto largest = std::max_element(pieces.begin(), pieces.end(), [](const CRect& a, const CRect& b) {
        return a.Width() * a.Height() < b.Width() * b.Height();
    });
    return largest == pieces.end() ? box : *largest;
}

void PrintedChord::ReadStrokesBeforeBass()
{
    for (size_t i = 1; i + 1 < characters.size(); ++i) {
        SymbolResult& character = characters[i];
        if (!ContainsAnyOf(characters[i + 1], Roots) || ContainsAnyOf(character, "/)"))
            continue;
        if (!character.isSure && IsStroke(character.rect))
            character.Recognized = "/";
        else if (ContainsAnyOf(character, "1lI"))
            character.Recognized = Unread;
    }
}

/// Thin, and from the top right corner to the bottom left one
bool PrintedChord::IsStroke(const CRect& box) const
{
    const int width = box.Width(), height = box.Height(), depth = height / 4, side = width / 3;
    return width > 2 && 2 * width <= height + 1 && height >= LowestStroke * root.Height() &&
           !HasInk({box.left, box.top, box.left + side, box.top + depth}) &&
           HasInk({box.right - side, box.top, box.right, box.top + depth}) &&
           HasInk({box.left, box.bottom - depth, box.left + side, box.bottom}) &&
           !HasInk({box.right - side, box.bottom - depth, box.right, box.bottom});
}

/// Where the networks have read the letter of another chord, or only the foot of an "E" has worn thin.
void PrintedChord::DoubtRoots()
{
    const auto capitalOf = [](const CString& letter) { return letter == "c" ? CString("C") : letter; };
    const auto hasFoot = [&](const CRect& box) {
        return HasInk({box.right - box.Width() / 4, box.bottom - box.Height() / 4, box.right, box.bottom});
    };
    for (SymbolResult& letter : characters) {
        if (letter.isSure || !IsOneOf(letter, Roots))
            continue;
        const bool isDisputed = letter.Guess.GetLength() == 1 && letter.Guess.FindAnyOf(Roots) == 0 &&
                                capitalOf(letter.Guess) != capitalOf(letter.Recognized);
        const CString both = capitalOf(letter.Recognized) + capitalOf(letter.Guess);
        if (isDisputed && (both == "CG" || both == "GC"))
            letter.Recognized = recognizer.IsCAt(letter.rect) ? "C" : "G";
        else if (isDisputed || (letter.Recognized == "F" && hasFoot(letter.rect)))
            letter.Recognized = Unread;
    }
}

/// A flat that is a plain letter stands on the baseline. There, networks that read the other one leave it in doubt.
void PrintedChord::TellSixesFromFlats()
{
    for (size_t i = 1; i < characters.size(); ++i) {
        SymbolResult& character = characters[i];
        const bool mayBeSign = i + 1 < characters.size() || ContainsAnyOf(characters[i - 1], Roots);
        if (character.Recognized == "h" && character.Guess == "b" && ContainsAnyOf(characters[i - 1], Roots))
            character.Recognized = "b";
        if (character.Recognized == "b" && IsRaised(character) && !mayBeSign)
            character.Recognized = "6";
        const bool isDisputed = !character.isSure && IsOneOf(character, "6b") && character.Guess.GetLength() == 1 &&
                                character.Guess.FindAnyOf("6b") == 0 && character.Guess != character.Recognized;
        if (isDisputed)
            character.Recognized = IsRaised(character) ? "6" : Unread;
    }
}

void PrintedChord::DoubtWhatIsMisplaced()
{
    for (size_t i = 1; i < characters.size(); ++i) {
        SymbolResult& character = characters[i];
        const bool isWide = character.rect.Width() > WidestTallM * character.rect.Height(); // a stroke and its bass
        const bool isTallLetter = character.Recognized == "m" && (!character.isSure || isWide) &&
                                  character.rect.Height() > TallestSmallLetter * root.Height();
        const bool isLast = i + 1 == characters.size();
        const bool isStraySign =
            ContainsAnyOf(character, Signs) &&
            (ContainsAnyOf(characters[i - 1], Signs) || (isLast && !ContainsAnyOf(characters[i - 1], Roots)));
        const bool isLowCapital =
            IsOneOf(character, Roots) && character.rect.Height() < LowestCapital * root.Height(); // a worn plus
        const bool isWideCapital = IsOneOf(character, Roots) && !character.isSure && // with the stroke before it
                                   character.rect.Width() > WidestCapital * character.rect.Height();
        const bool isWornTriangle = character.Recognized == "#" && IsRaised(character) &&
                                    5 * character.rect.Height() < 6 * character.rect.Width();
        const bool isWornFigure = IsOneOf(character, "M2") && !character.isSure && isLast && IsRaised(character) &&
                                  (character.Recognized == "M" || ContainsAnyOf(characters[i - 1], "ABCDEFG%#"));
        const bool isWornSeven = character.Recognized == "-" && // the dash of a minor chord stands in the middle
                                 character.rect.Center().y < root.Center().y - RowTolerance * root.Height();
        const bool isWideFlat = character.Recognized == "%" && character.rect.Width() > character.rect.Height();
        if (isWideFlat || isWornSeven || isWornFigure || isTallLetter || isStraySign || isLowCapital || isWideCapital ||
            isWornTriangle)
            character.Recognized = Unread;
        else if (IsReadAsSharp(character) && IsTooWideForSharp(character.rect))
            character.Recognized = SharpWithOther;
        else if (IsReadAsSharp(character) && recognizer.IsCrossAt(character.rect))
            character.Recognized = "+";
    }
}

/// As the strokes of a worn "m" are.
void PrintedChord::JoinFragments()
{
    for (size_t i = 0; i + 1 < characters.size(); ++i) {
        SymbolResult &left = characters[i], &right = characters[i + 1];
        if ((left.Recognized != Unread && right.Recognized != Unread) ||
            right.rect.left - left.rect.right > WidestCrack * root.Height())
            continue;
        CRect both = left.rect;
        both.UnionWith(right.rect);
        const CString text = recognizer.ReadReference(both);
        if (text == CrossedRing)
            continue;
        const bool isOneOfThem = text == left.Recognized || text == right.Recognized;
        const bool isOther = text.FindAnyOf(PartsOfNames) == 0 && !left.isSure && !right.isSure;
        if (text.IsEmpty() || (!isOneOfThem && !isOther))
            continue;
        left.rect = both;
        left.Recognized = text;
        left.isSure = false;
        characters.erase(characters.begin() + long(i) + 1);
    }
}

} // namespace vx
