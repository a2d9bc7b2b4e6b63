#include "Recognition/ocr/PrintedChord.h"

#include "Recognition/ocr/CharRecognizer.h"
#include "Recognition/ocr/ChordSearch.h"
#include "Recognition/ocr/LineKinds.h"
#include "Recognition/ocr/MisreadLetters.h"
#include "Recognition/ocr/OcrTexts.h"
#include "Recognition/ocr/TextLineState.h"
#include "Recognition/page/RectGeometry.h"

#include <algorithm>
#include <climits>
#include <set>
#include <sstream>
#include <string>

namespace vx {

namespace {

// By the height of the chord's root
constexpr double RoomAbove = 0.8, RoomBelow = 0.7, RoomBehind = 4.5;
constexpr double WidestGap = 0.5, WidestGapBefore = 0.35;    // between parts of a name
constexpr double WidestCrack = 0.15;                         // within a character
constexpr double SmallestPiece = 0.15, SmallestGlyph = 0.25; // on the longer side; less is a speck
constexpr double SmallestStop = 0.12;                        // the same, for what has been read as a full stop
constexpr double OwnRim = 0.12;                 // around a character, whose nearly empty rows have been cut off
constexpr double FirstCut = 0.5, LastCut = 0.7; // between the root and its sign, by the width of both
constexpr double RowTolerance = 0.2;
constexpr double LowestBowl = 0.3, HighestBowl = 0.6;                     // of a flat without its stem
constexpr double NarrowestMajor = 1.6, WidestMajor = 2.1, FootOfJ = 0.15; // of "maj" as one glyph
constexpr double LowestFigure = 0.55, LowestSign = 0.7, TallestSmallLetter = 0.9, TallestCapital = 1.1,
                 WidestFigure = 1.1;

// By its own height
constexpr double NarrowestPair = 0.6, WidestTallM = 1.2;

constexpr double PriceOfPieces = 0.45; // of letters that were cut apart, where what was read makes no name

constexpr const char* Signs = "%#";
constexpr const char* CrossedRing = "m7b5";
constexpr const char* UnreadBowl = "$";

bool IsOneOf(const CString& text, const char* set) { return text.GetLength() == 1 && text.FindAnyOf(set) == 0; }
bool IsOneOf(const SymbolResult& character, const char* set) { return IsOneOf(character.Recognized, set); }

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

/// Such as "C | 7 0.1 or % 0.3"; with "not o" where a glyph has been read so, but cannot be that.
std::string Describe(const std::vector<std::vector<ChordPart>>& partsAt, const SymbolList& characters)
{
    std::ostringstream text;
    for (size_t glyph = 0; glyph < partsAt.size(); ++glyph) {
        text << (glyph == 0 ? "" : " | ");
        std::set<std::string> known; // The cheapest come first.
        for (const ChordPart& part : partsAt[glyph]) {
            const size_t more = part.end - glyph - 1;
            const std::string printed =
                part.text.ToStdString() + (more > 0 ? " with " + std::to_string(more) + " more" : "");
            if (!known.insert(printed).second)
                continue;
            text << (known.size() == 1 ? "" : " or ") << printed;
            if (part.price > 0)
                text << ' ' << part.price;
        }
        const std::string read = IsNew(characters[glyph]) ? "" : characters[glyph].Recognized.ToStdString();
        if (read.find_first_not_of(MarksOfLetters) != read.npos && known.count(read) == 0)
            text << " not " << read;
    }
    return text.str();
}

/// The first stroke of an "m" may have come off, and gone to the sign before it.
void JoinStrokesOfM(std::vector<std::vector<ChordPart>>& partsAt)
{
    for (std::vector<ChordPart>& parts : partsAt)
        for (size_t i = 0, count = parts.size(); i < count; ++i) {
            const ChordPart stroke = parts[i];
            const int length = stroke.text.GetLength();
            if (stroke.end == partsAt.size() || stroke.text.MidFrom(length - 1).FindAnyOf("tl1I") != 0)
                continue;
            for (const ChordPart& arch : partsAt[stroke.end])
                if (arch.text == "n") {
                    ChordPart both = arch;
                    both.box.UnionWith(stroke.box);
                    both.text = stroke.text.Left(length - 1) + "m";
                    both.price += stroke.price;
                    parts.push_back(both);
                }
        }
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

/// Where they touch, they have been read as one glyph, or cut apart in the middle of both.
void PrintedChord::CutSignOffRoot()
{
    SymbolResult letter = characters.front(), sign = letter;
    if (characters.size() > 1 && IsOneOf(letter, ChordRootsAsRead) && IsOneOf(characters[1], Signs) && !letter.isSure &&
        !characters[1].isSure && letter.rect.right == characters[1].rect.left) {
        letter.rect.UnionWith(characters[1].rect);
        sign = characters[1];
        sign.rect = letter.rect;
        characters.erase(characters.begin() + 1);
    }
    else if (letter.Recognized.GetLength() == 2 && letter.Recognized.FindAnyOf(ChordRootsAsRead) == 0 &&
             letter.Recognized.MidFrom(1).FindAnyOf(Signs) == 0) {
        sign.Recognized = letter.Recognized.MidFrom(1);
        letter.Recognized = letter.Recognized.Left(1);
    }
    else {
        return;
    }
    const CRect both = letter.rect;
    letter.rect.right = sign.rect.left = ThinnestColumn(
        {both.left + int(FirstCut * both.Width()), both.top, both.left + int(LastCut * both.Width()), both.bottom});
    const CRect half(letter.rect.left, letter.rect.top, letter.rect.Center().x, letter.rect.bottom);
    const CRect ink = recognizer.InkIn(half); // that of the letter alone: signs reach above and below it
    letter.rect.top = ink.top;
    letter.rect.bottom = ink.bottom;
    letter.isSure = sign.isSure = false;
    characters.front() = letter;
    characters.insert(characters.begin() + 1, sign);
}

bool PrintedChord::HasRoot() const { return !characters.empty() && IsOneOf(characters.front(), ChordRootsAsRead); }

bool PrintedChord::LacksStart(int endBefore) const
{
    const int size = root.Height(), tolerance = int(RowTolerance * size);
    const CRect room(std::max(endBefore + 1, root.left - int(WidestGapBefore * size)), root.top - tolerance,
                     root.left - std::max(1, int(OwnRim * size)),
                     root.bottom + tolerance); // its serifs reach beyond it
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
    TakeInUnreadInk(nextWord);
    std::vector<std::vector<ChordPart>> partsAt;
    for (size_t i = 0; i < characters.size(); ++i)
        partsAt.push_back(PartsAt(i));
    JoinStrokesOfM(partsAt);

    SymbolResult whole = word;
    whole.Recognized = whole.SureLetters = "";
    const std::vector<ChordPart> parts = FindPartsOfName(partsAt, &whole.Rivals);
    for (const ChordPart& part : parts) {
        SymbolResult character;
        character.rect = part.box;
        whole.AppendText(part.text, character);
        whole.SureLetters += CString(part.isSure ? '!' : ' ', part.text.GetLength());
    }
    const auto note = [&](const std::string& text) {
        recognizer.results.notes.push_back({word.rect, "chord", text + " -> " + whole.Recognized.ToStdString()});
    };
    std::string story = Describe(partsAt, characters);
    if (parts.back().end < partsAt.size())
        story += ", a triplet's 3 left out";
    if (!whole.Rivals.empty())
        story += ", as likely " + whole.Rivals.front().ToStdString() + " as " + whole.Rivals.back().ToStdString();
    note(story);
    if (whole.Recognized == word.Recognized)
        return word;
    if (!IsChordName(whole.Recognized) && FindNextChordName(whole.Recognized) == 0 &&
        whole.Recognized.FindAnyOf(MarksOfLetters) < 0) {
        whole.Recognized += UnreadPart;
        whole.SureLetters += " ";
        note("no chord is called so");
    }
    return whole;
}

bool PrintedChord::HasInk(const CRect& box) const { return recognizer.CountReferenceInk(box) > 0; }

// Ink that nobody has read

void PrintedChord::TakeInUnreadInk(int nextWord)
{
    for (const CRect& piece : FindUnreadInk(nextWord)) {
        const auto owner = std::find_if(characters.begin(), characters.end(), [&](const SymbolResult& character) {
            return IsMostlyAboveOrBelow(piece, character.rect);
        });
        if (owner != characters.end())
            owner->rect.UnionWith(piece); // it has come off the character
        else
            Insert(piece);
    }
    const int size = root.Height();
    const auto isSpeck = [&](const SymbolResult& glyph) {
        if (IsNew(glyph) || IsOneOf(glyph, "-")) // the minus of a minor chord is longer
            return LongerSide(glyph.rect) < SmallestGlyph * size;
        // Close before the next name it may be what is left of a stroke.
        return IsOneOf(glyph, ".") && LongerSide(glyph.rect) < SmallestStop * size &&
               nextWord - glyph.rect.right > WidestGap * size;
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
        const bool goesOverRoot = piece.left <= root.left && piece.right >= root.right;      // an ending with its hook
        const bool isLineOfEnding = goesOverRoot || (piece.Width() > size && piece.bottom <= root.top);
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

// What a glyph may be

/// The cheapest first
std::vector<ChordPart> PrintedChord::PartsAt(size_t index) const
{
    const SymbolResult& glyph = characters[index];
    std::vector<ChordPart> parts;
    if (!IsNew(glyph))
        AddPart({glyph.rect, index + 1, glyph.Recognized, glyph.isSure ? 0 : PriceOfDoubt, glyph.isSure}, parts);
    if (!IsNew(glyph) && !glyph.isSure)
        AddPart({glyph.rect, index + 1, glyph.Guess, PriceOfDoubt}, parts);
    if (glyph.Recognized == "b" && !glyph.isSure && glyph.Guess != "b") // in soft print a 6 looks like one
        AddPart({glyph.rect, index + 1, "6", PriceOfDoubt}, parts);
    if (!glyph.isSure || IsOneOf(glyph, "oO"))
        ReadAgain(glyph.rect, index + 1, parts);
    if (index + 1 < characters.size() &&
        characters[index + 1].rect.left - glyph.rect.right <= WidestCrack * root.Height()) {
        const SymbolResult& next = characters[index + 1];
        CRect both = glyph.rect;
        both.UnionWith(next.rect);
        if (parts.empty()) // the strokes of an "m"
            ReadAgain(both, index + 2, parts);
        else if (index > 0 && !glyph.isSure && !next.isSure && (IsNew(glyph) || IsNew(next))) // the halves of a 7
            AddPart({both, index + 2, recognizer.LikeliestAt(both), PriceOfDoubt}, parts);
        else if (IsOneOf(glyph, "n") && !next.isSure && recognizer.LikeliestAt(both) == "m")
            AddPart({both, index + 2, "m", PriceOfDoubt}, parts); // its last arch has come off
    }
    if (index > 0)
        AddMajor(index, parts);
    std::stable_sort(parts.begin(), parts.end(),
                     [](const ChordPart& a, const ChordPart& b) { return a.price < b.price; });
    if (parts.empty())
        parts.push_back(
            {glyph.rect, index + 1, recognizer.HasHoleAt(glyph.rect) ? UnreadBowl : UnreadPart, PriceOfNoPart});
    return parts;
}

void PrintedChord::ReadAgain(const CRect& box, size_t end, std::vector<ChordPart>& parts) const
{
    const auto add = [&](const CString& text, double price) { AddPart({box, end, text, price}, parts); };
    add(recognizer.LikeliestAt(box), PriceOfDoubt);
    const Ring ring = recognizer.RingAt(box);
    if (ring == Ring::Open || ring == Ring::Uneven || ring == Ring::Doubtful)
        add("o", 0);
    if (ring == Ring::Crossed || ring == Ring::Doubtful)
        add(CrossedRing, 0);
    if (recognizer.IsCrossAt(box))
        add("+", 0);
    if (IsBowlOfFlat(box))
        add("%", PriceOfDoubt);
    if (box.Width() > NarrowestPair * box.Height()) {
        const int column = ThinnestColumn(
            {box.left + box.Width() / 4, box.top, box.right - box.Width() / 4, box.bottom}); // in the middle half
        const CRect left(box.left, box.top, column, box.bottom), right(column, box.top, box.right, box.bottom);
        const CString first = recognizer.LikeliestAt(left), second = recognizer.LikeliestAt(right);
        add(first + second, 2 * PriceOfDoubt);
        // Each of them may be misread by itself.
        std::vector<ChordPart> before, behind;
        AddPart({recognizer.InkIn(left), end, first, PriceOfDoubt}, before);
        AddPart({recognizer.InkIn(right), end, second, PriceOfDoubt}, behind);
        for (const ChordPart& one : before)
            for (const ChordPart& other : behind)
                add(one.text + other.text, one.price + other.price);
    }
}

/// In soft print the letters of "maj" touch, also the 7 behind them, and may have been cut apart anywhere.
void PrintedChord::AddMajor(size_t index, std::vector<ChordPart>& parts) const
{
    CRect box;
    for (size_t end = index; end < characters.size(); ++end) {
        const SymbolResult& glyph = characters[end];
        if (glyph.isSure || (end > index && glyph.rect.left - box.right > WidestCrack * root.Height()))
            return;
        box.UnionWith(glyph.rect);
        const CRect capital(box.left, box.top, box.left + root.Height() / 2,
                            root.top + int(RowTolerance * root.Height()));
        const CString letters = HasInk(capital) ? "Maj" : "maj";
        const double price = end == index ? PriceOfDoubt : PriceOfPieces;
        const int column = ThinnestColumn({box.left + 2 * box.Width() / 3, box.top, box.right - 1, box.bottom});
        if (IsMajor(box))
            AddPart({box, end + 1, letters, price}, parts);
        else if (IsMajor({box.left, box.top, column, box.bottom}) &&
                 IsSeven(recognizer.InkIn({column, box.top, box.right, box.bottom})))
            AddPart({box, end + 1, letters + "7", price}, parts);
    }
}

void PrintedChord::AddPart(const ChordPart& part, std::vector<ChordPart>& parts) const
{
    const auto add = [&](const CString& text, double price) {
        if (!text.IsEmpty() && price < PriceOfNoPart && CanBe(text, part)) {
            parts.push_back(part);
            parts.back().text = text;
            parts.back().price = price;
        }
    };
    if (part.text == "'") { // It may be a half of a 7. But it also looks like a small 7 or 9, and none is so tall.
        if (part.box.Height() >= TallestSmallLetter * root.Height())
            add(recognizer.HasHoleAt(part.box) ? "9" : HasBarOfSeven(part.box) ? "7" : "", part.price);
        return;
    }
    if (part.text.IsEmpty() || part.text == UnreadPart)
        return;
    add(part.text, part.price);
    for (const Misreading& each : MisreadInChords)
        if (std::string_view(part.text) == each.read)
            add(std::string(each.printed), part.price + each.price);
}

/// Whether it has the size, the shape and the place for that.
bool PrintedChord::CanBe(const CString& text, const ChordPart& part) const
{
    const CRect& box = part.box;
    const double width = double(box.Width()) / box.Height(), height = double(box.Height()) / root.Height();
    if (text.LeadingRunIn("0123456789%#") == text &&
        box.Width() > WidestFigure * root.Height() * text.GetLength()) // the letters of "maj7" look like "#7"
        return false;
    if (text == "m")
        return height <= TallestSmallLetter || width <= WidestTallM;
    if (text == "M") // the figures of "7b9" look like one where they touch
        return height <= TallestCapital;
    if (IsOneOf(text, Signs) && !part.isSure && IsSeven(box))
        return false;
    if (text == "%")
        return height >= LowestSign || !IsRaised(box);
    if (text == "-") // that of a minor chord stands in the middle; a faint 7 is taller
        return box.Center().y >= root.Center().y - RowTolerance * root.Height() && box.Height() < box.Width();
    if (text == "b")
        return !IsRaised(box);
    if (text == "E" || text == "F") // which look alike where a sign touches their foot
        return part.isSure || HasLongFoot(box) == (text == "E");
    if (text == "9")
        return height >= LowestFigure && (part.isSure || recognizer.HasHoleAt(box));
    if (text == "o") { // A worn G or C looks like an open ring, too. But no name begins with one.
        const Ring ring = recognizer.RingAt(box);
        const bool isHeavy = ring == Ring::None && recognizer.HasHoleAt(box);
        return box.left > root.left && ring != Ring::Crossed && (ring != Ring::None || isHeavy);
    }
    return true;
}

bool PrintedChord::IsRaised(const CRect& box) const { return box.bottom < root.bottom - RowTolerance * root.Height(); }

/// The next letter may lie in the box, too, but not without a gap.
bool PrintedChord::HasLongFoot(const CRect& box) const
{
    for (int column = box.Center().x; column < box.right - 1; ++column)
        if (!HasInk({column, box.bottom - box.Height() / 4, column + 1, box.bottom}))
            return false;
    return true;
}

/// It has lost its stem.
bool PrintedChord::IsBowlOfFlat(const CRect& box) const
{
    const int size = root.Height(), width = box.Width(), height = box.Height(), middle = box.Center().y;
    if (height < LowestBowl * size || std::max(width, height) > HighestBowl * size || 2 * width < height ||
        std::abs(box.bottom - root.bottom) > RowTolerance * size)
        return false;
    const CRect inside(box.left + width / 3, box.top, box.left + 2 * width / 3, box.bottom);
    return HasInk({inside.left, box.top, inside.right, middle}) &&
           HasInk({inside.left, middle, inside.right, box.bottom}) &&
           HasInk({inside.right, middle, box.right, middle + 1}) &&
           !HasInk({inside.left, middle, inside.right, middle + 1});
}

/// It is wider than any letter. At its right end is the j: its dot is as high as the root, and only its foot goes below
/// that. There is nothing above the a.
bool PrintedChord::IsMajor(const CRect& box) const
{
    const int size = root.Height(), width = box.Width(), foot = root.bottom + int(FootOfJ * size),
              small = root.top + int(RowTolerance * size), a = box.left + 3 * width / 5, j = box.left + 7 * width / 10;
    return width >= NarrowestMajor * size && width <= WidestMajor * size &&
           std::abs(box.top - root.top) <= RowTolerance * size && box.bottom > foot &&
           !HasInk({a, box.top, j, small}) && HasInk({j, box.top, box.right, small}) &&
           !HasInk({box.left, foot, j, box.bottom}) && HasInk({j, foot, box.right, box.bottom});
}

/// At its top. Its stroke does not come to the left at once.
bool PrintedChord::HasBarOfSeven(const CRect& box) const
{
    const int left = box.left, top = box.top, width = box.Width(), height = box.Height();
    return HasInk({left, top, left + width / 3, top + height / 3}) &&
           !HasInk({left, top + 2 * height / 5, left + width / 4, top + height / 2});
}

/// It is as tall as the root, and under the left end of its bar there is nothing. A flat has its stem there, and a
/// sharp another bar.
bool PrintedChord::IsSeven(const CRect& box) const
{
    const int top = box.top, height = box.Height();
    return height >= TallestSmallLetter * root.Height() &&
           HasInk({box.left, top, box.left + box.Width() / 3, top + height / 3}) &&
           !HasInk({box.left, top + height / 2, box.left + box.Width() / 4, top + 3 * height / 4});
}

/// Thin, and from the top right corner to the bottom left one
bool PrintedChord::IsStroke(const CRect& box) const
{
    const int width = box.Width(), height = box.Height(), depth = height / 4, side = width / 3;
    return width > 2 && 2 * width <= height + 1 && height >= LowestSign * root.Height() &&
           !HasInk({box.left, box.top, box.left + side, box.top + depth}) &&
           HasInk({box.right - side, box.top, box.right, box.top + depth}) &&
           HasInk({box.left, box.bottom - depth, box.left + side, box.bottom}) &&
           !HasInk({box.right - side, box.bottom - depth, box.right, box.bottom});
}

/// Where two glyphs that touch are best cut apart
int PrintedChord::ThinnestColumn(const CRect& box) const
{
    int best = box.Center().x, least = INT_MAX;
    for (int column = box.left; column < box.right; ++column)
        if (const int ink = recognizer.CountReferenceInk({column, box.top, column + 1, box.bottom}); ink < least) {
            least = ink;
            best = column;
        }
    return best;
}

} // namespace vx
