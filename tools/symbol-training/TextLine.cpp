/*
 * Draws a line of up to 14 characters and collects the questions a network would be asked about
 * it. While drawing, the constructor notes a box for each character and sometimes for each of its
 * two loose parts; afterwards it adds boxes that are cut wrongly, with code 0. Only then is the
 * page scanned, and InkNear fits each box to the dark pixels really found there. All choices come
 * from the one Random, so changing the order of the draws changes every line that follows.
 */
#include "TextLine.h"

#include "Design.h"

#include "Recognition/neural/SymbolCodes.h"

#include <cmath>
#include <cstring>

namespace vx::training {

using trevakin::CodeOfCharacter;

namespace {

/// The connected pieces of a character, from the top.
std::vector<Box> PartsOf(const Outline& outline)
{
    // The contours give the index of their last point: ends 3 and 7 mean points 0 to 3 and 4 to 7.
    std::vector<Box> parts;
    int first = 0;
    for (short last : outline.contours) {
        Box box;
        for (int i = first; i <= last; ++i)
            box = box.Union({outline.points[i].x, outline.points[i].y, outline.points[i].x, outline.points[i].y});
        first = last + 1;
        // A contour whose box touches an earlier part joins it, so the hole of an o does not count
        // as a part of its own.
        bool joined = false;
        for (Box& part : parts)
            if (part.Touches(box)) {
                part = part.Union(box);
                joined = true;
                break;
            }
        if (!joined)
            parts.push_back(box);
    }
    // The caller takes part 0 for the upper and part 1 for the lower one, so the order matters.
    std::sort(parts.begin(), parts.end(), [](const Box& a, const Box& b) { return a.top < b.top; });
    return parts;
}

/// What the upper and the lower part of a character look like when they are asked about alone.
struct PartLook
{
    char character, upper, lower;
};
// The two strokes of the double quote stand side by side, so either may sort first; both are asked
// about as a comma, like the apostrophe.
constexpr PartLook PartLooks[] = {{'i', '.', 'l'}, {'j', '.', 'J'}, {'!', '|', '.'}, {'?', '?', '.'},
                                  {':', '.', '.'}, {';', '.', ','}, {'=', '-', '-'}, {'"', ',', ','}};

/// Cut in two these give other letters, or letters that are cut like them.
constexpr const char* GoodToCut = "aegsxzAEFGKRSXZ2345679&@#$%";
constexpr const char* DigitsGoodToCut = "0235679"; // upright, where they may touch the next one
/// Pairs that look like one letter.
constexpr const char* LookAlikePairs[] = {"rn", "cl", "vv", "VV", "ii", "ll", "ri", "li",
                                          "ni", "in", "nn", "ci", "lo", "lc", "IJ"};

constexpr const char* Small = "etaoinshrdlucmfwypvbgkqjxz";

char ChosenCharacter(bool onlyDigits, Random& random)
{
    if (onlyDigits)
        return char('0' + random.Below(10));
    const double kind = random.Between(0, 1);
    if (kind < 0.45)
        return Small[random.Below(26)];
    if (kind < 0.65)
        return char('A' + random.Below(26));
    if (kind < 0.75)
        return char('0' + random.Below(10));
    // From '!' to '~' are 94 characters, without the space. Letters and digits can come up here
    // again, on top of their own shares above.
    return char('!' + random.Below('~' - '!' + 1));
}

/// The box of the dark pixels near a rectangle, as a scanner for connected ink finds it.
XYWHRect InkNear(const trevakin::Image& page, const Box& box)
{
    // Looks 0.8 pixels beyond the box, within the page. A left side of 10.5 starts at column 9,
    // and a right side of 20.3 ends before column 22.
    const int left = std::max(0, int(std::floor(box.left - 0.8))), top = std::max(0, int(std::floor(box.top - 0.8)));
    const int right = std::min(page.width, int(std::ceil(box.right + 0.8)));
    const int bottom = std::min(page.height, int(std::ceil(box.bottom + 0.8)));
    // The bounds start inside out, so without any ink the width and height come out at zero or
    // below and the constructor drops the question.
    int l = right, t = bottom, r = left, b = top;
    for (int y = top; y < bottom; ++y)
        for (int x = left; x < right; ++x)
            if (page.Row(y)[x] <= 170) {
                l = std::min(l, x), r = std::max(r, x + 1);
                t = std::min(t, y), b = std::max(b, y + 1);
            }
    return {l, t, r - l, b - t};
}

} // namespace

TextLine::TextLine(bool onlyDigits, bool heldBack, Random& random)
{
    const std::string& font = ChosenTextFont(random, heldBack);
    // The heavy digits of music stand over long rests.
    std::optional<Design> music;
    if (onlyDigits && random.Chance(0.85))
        music = Design::Chosen(random, heldBack);
    if (music && !heldBack && random.Chance(0.4))
        music->WriteDigitsByHand(random);
    // The exponent spreads the sizes evenly by ratio: 0.5 gives about 36, so there are as many
    // lines from 14 to 36 as from 36 to 91.
    const double size = 14 * std::pow(6.5, random.Between(0, 1)); // 14 to 91 pixels
    const int count = 14;
    Canvas canvas(int(size * (count + 2)), int(size * 2), random.Between(-0.0175, 0.0175));
    // A negative spacing lets neighbours touch or overlap: music digits of size 50 stand from 2
    // pixels closer to 3 pixels wider.
    const double spacing = size * (music                ? random.Between(-0.04, 0.06)
                                   : random.Chance(0.7) ? random.Between(0, 0.06)
                                                        : random.Between(-0.02, 0.2));
    const double widen = random.Around(1, 0.08), lean = random.Chance(0.2) ? random.Between(-0.08, 0.08) : 0;

    struct Piece
    {
        Box box;
        int code;
    };
    std::vector<Piece> pieces;
    std::vector<std::pair<char, Box>> characters;
    double x = size / 2;
    for (int i = 0; i < count; ++i) {
        char character = ChosenCharacter(onlyDigits, random);
        const bool apostrophe = character == '\'';
        const Outline* outline =
            music ? music->Digit(character - '0')
                  : CharacterOutline(font, apostrophe && random.Chance(0.5) ? U'\u2019' : char32_t(character));
        // A character the font cannot draw takes no room and gets no entry, so the loops below go
        // by characters.size() and not by count.
        if (!outline || outline->points.empty())
            continue;
        // Digits of music are scaled by their own height, to 0.7 of the size: 35 pixels at size
        // 50.
        const double unit = music ? 0.7 * size / outline->box.Height() : size;
        const Transform place{unit * widen, -unit * lean, 0, unit, x, size * 1.35};
        const Box box = canvas.FillBold(*outline, place, music ? 0.5 * music->boldness * size : 0);
        x += (music ? outline->box.right : outline->advance) * unit * widen + spacing;
        if (apostrophe)
            character = ','; // the same shape: where it stands tells them apart
        characters.push_back({character, box});
        // Only the left and right sides move, by up to 2 pixels at size 40. InkNear later tightens
        // the box to the ink but does not bring back a side that was cut off by more than its
        // margin.
        const double miscut = music ? 0.05 * size : 0; // where it touches its neighbours
        pieces.push_back({{box.left + random.Between(-miscut, miscut), box.top,
                           box.right + random.Between(-miscut, miscut), box.bottom},
                          CodeOfCharacter(character)});

        // Only a shape of exactly two pieces is taken apart; a font that draws the character in
        // one piece gives no questions about parts.
        const std::vector<Box> parts = PartsOf(*outline);
        for (const PartLook& look : PartLooks)
            if (look.character == character && parts.size() == 2 && random.Chance(0.5))
                for (int part : {0, 1}) {
                    const Box& own = parts[part];
                    // The corners go through the same transform and page tilt as the ink. On a
                    // narrow part the lean can carry the lower corner past the upper one sideways,
                    // so the x values are sorted again.
                    const Point a = canvas.OnPage(place({own.left, own.top})),
                                b = canvas.OnPage(place({own.right, own.bottom}));
                    pieces.push_back({{std::min(a.x, b.x), a.y, std::max(a.x, b.x), b.y},
                                      CodeOfCharacter(part == 0 ? look.upper : look.lower)});
                }
    }

    if (onlyDigits) {
        for (std::size_t i = 0; i + 1 < characters.size(); ++i) {
            const auto& [character, box] = characters[i];
            const Box& next = characters[i + 1].second;
            // Either the box runs on into the next digit, so that one starting at 100 and 20 wide
            // is entered up to between 108 and 120, or one side moves to between 35 and 65 percent
            // of this digit's width.
            Box wrong = box;
            if (random.Chance(0.4)) // two digits, or one and a part of the other
                wrong.right = next.left + random.Between(0.4, 1) * next.Width();
            else if (std::strchr(DigitsGoodToCut, character))
                (random.Chance(0.5) ? wrong.left : wrong.right) = box.left + random.Between(0.35, 0.65) * box.Width();
            else
                continue;
            if (random.Chance(0.4))
                pieces.push_back({wrong, 0});
        }
    }
    else {
        for (std::size_t i = 0; i + 1 < characters.size(); ++i) {
            const auto& [character, box] = characters[i];
            const char pair[] = {character, characters[i + 1].first, 0};
            // A pair that looks like one letter is not taught as 0. The order counts: "rn" is
            // listed, "nr" is not.
            const bool alike = std::any_of(std::begin(LookAlikePairs), std::end(LookAlikePairs),
                                           [&](const char* known) { return !std::strcmp(known, pair); });
            const bool letters = std::isalnum(character) && std::isalnum(pair[1]);
            if (letters && !alike && random.Chance(0.35)) {
                Box both = box.Union(characters[i + 1].second);
                if (i + 2 < characters.size() && random.Chance(0.3))
                    both = both.Union(characters[i + 2].second);
                pieces.push_back({both, 0});
            }
            if (std::strchr(GoodToCut, character) && random.Chance(0.3)) {
                // One side loses 35 to 65 percent: with a width of 20 and a cut of 0.4 the left
                // side moves in by 8.
                Box half = box;
                const double cut = random.Between(0.35, 0.65);
                switch (random.Below(4)) {
                case 0:
                    half.left += cut * box.Width();
                    break;
                case 1:
                    half.right -= cut * box.Width();
                    break;
                case 2:
                    half.top += cut * box.Height();
                    break;
                case 3:
                    half.bottom -= cut * box.Height();
                    break;
                }
                pieces.push_back({half, 0});
            }
        }
    }

    // The scan has to follow all drawing, since the windows are measured on its pixels.
    page = canvas.Scan(Wear::Chosen(size / 2, random), random);
    for (const Piece& piece : pieces) {
        const XYWHRect window = InkNear(page, piece.box);
        if (window.width >= 2 && window.height >= 2)
            questions.push_back({window, piece.code});
    }
}

} // namespace vx::training
