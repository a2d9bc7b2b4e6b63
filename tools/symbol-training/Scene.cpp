/*
 * Paints a made-up strip of sheet music and notes down what stands where, so that each sign on the
 * picture comes with its kind, code and box. The painter first settles the look of the page, then
 * draws the staff, a row of elements from left to right along a running column x, perhaps lyrics,
 * and last the loose marks in whatever room is left. Painting is done in level coordinates, while
 * the boxes that come back lie on the tilted page; code that mixes the two must convert. Wear is
 * applied once at the end, to the finished canvas. All chance comes from one Random, so a draw
 * added or moved changes everything painted after it.
 */
#include "Scene.h"

#include "Punches.h"
#include "SceneMix.h"

#include "Recognition/neural/SymbolCodes.h"

#include <algorithm>
#include <cmath>

namespace vx::training {

using trevakin::NetId;
namespace SymbolCode = trevakin::SymbolCode;

namespace {

// Picks an index with a chance in proportion to its weight. With weights 2, 1, 1 and a draw of
// 2.5, taking off 2 leaves 0.5 and taking off 1 leaves -0.5, so the answer is 1. An entry of
// weight 0 before the last is passed over, because what is left is not below 0 when the loop gets
// to it.
template <std::size_t size>
int Draw(const std::array<double, size>& weights, Random& random)
{
    double all = 0;
    for (double weight : weights)
        all += weight;
    double left = random.Between(0, all);
    for (std::size_t i = 0; i + 1 < size; ++i)
        if ((left -= weights[i]) < 0)
            return int(i);
    // The last entry takes what remains, so a rounding error in the sum cannot lead past the end.
    return int(size) - 1;
}

/// Where dynamics are not set in the music font, they are set in faces like these.
const std::vector<std::string> BoldItalicFonts = {
    "/usr/share/fonts/opentype/urw-base35/C059-BdIta.otf",
    "/usr/share/fonts/opentype/urw-base35/NimbusRoman-BoldItalic.otf",
    "/usr/share/fonts/opentype/urw-base35/P052-BoldItalic.otf",
    "/usr/share/fonts/opentype/urw-base35/URWBookman-DemiItalic.otf",
    "/usr/share/fonts/opentype/urw-base35/C059-Italic.otf",
    "/usr/share/fonts/truetype/liberation2/LiberationSerif-BoldItalic.ttf",
};

// Both the lyrics and the loose words are drawn from here, and some entries look much like signs
// of music: S, O, o, 0, C, c. Text takes a string char by char as code points, so entries have to
// stay within ASCII.
constexpr const char* Syllables[] = {
    "Ky",    "ri",    "e",       "glo",  "ria",   "sanc",  "tus",  "lau",   "da",   "mus",   "the",  "and",    "love",
    "heart", "song",  "Herz",    "und",  "nicht", "mein",  "vous", "dans",  "jour", "extra", "trio", "cresc.", "dim.",
    "rit.",  "dolce", "Allegro", "poco", "a",     "tempo", "Am7",  "Gsus4", "Dm",   "F#",    "C/E",  "Bb",     "Ped.",
    "ped",   "tr",    "str.",    "ff",   "mp",    "*",     "**",   "%",     "1.",   "2.",    "Fine", "D.S.",   "Coda",
    "To",    "S",     "O",       "o",    "0",     "C",     "c",    "Solo",  "oh",   "no",    "(3)",  "12",     "8va"};

} // namespace

/// Paints one scene; gone when it is done.
class ScenePainter
{
public:
    // Members are initialised in the order of their declaration, and s, width and canvas build on
    // one another in that order. A held-back scene does without several variations: the thickest
    // staff lines, stretched accidentals, heavy italic dynamics, bent letters and worn stems.
    ScenePainter(Scene& scene, Subject subject, bool heldBack, Random& random)
        : scene(scene), random(random), heldBack(heldBack), mix(MixFor(subject)), subject(subject),
          design(Design::Chosen(random, heldBack)), s(ChosenSpace(subject, random)), width(int(s * 34)),
          canvas(width, int(s * 17), random.Between(-0.0175, 0.0175))
    {
        scene.space = s;
        scene.slope = canvas.OnPage({1, 0}).y;
        // With a negative slope the right end of the staff climbs, so the whole staff starts lower
        // by that climb. At a slope of -0.0175 and a width of 34 spaces this is about 0.6 of a
        // space, which keeps the room above the staff from shrinking below what a level page has.
        scene.staffTop = s * random.Between(6, 7) - std::min(0.0, scene.slope * width);
        // The floor of 1.4 pixels matters on small pages: at 8 pixels a space, a factor of 0.08
        // would give a line of 0.64 pixels.
        scene.lineThickness = t =
            std::max(1.4, s * random.Between(0.08, !heldBack && random.Chance(0.25) ? 0.33 : 0.2));
        stemWidth = std::max(1.4, s * random.Between(0.06, 0.19));
        // A design with hand-made shapes of its own is stretched less, up to 1.15 instead of 1.6.
        if (!heldBack && random.Chance(0.35)) // their proportions differ more than those of any other sign
            accidentalWidth = random.Between(0.8, design.ownShapes.empty() ? 1.6 : 1.15);
        glyphs = {random.Around(1, 0.07), 0, random.Between(-0.04, 0.04), 1, 0, 0};
        if (subject == NetId::DynamicsNet) {
            // Held back, the chance is 0, so the name stays empty and PaintDynamic looks in the
            // music font first.
            dynamicsFont = random.Chance(heldBack ? 0 : 0.5) ? random.Pick(BoldItalicFonts) : std::string();
            bendsLetters = !heldBack && random.Chance(0.5);
        }
    }

    void Paint()
    {
        // Staff lines come before the signs because their gaps are made by erasing; done later,
        // the eraser would bite into notes as well.
        PaintStaff();
        x = s * random.Between(0.5, 3);
        const double end = width - 3 * s;
        if (random.Chance(0.5))
            PaintClef();
        // The loop ends because x grows by at least 0.3 of a space per turn, whatever the element
        // adds. Elements start before end and may run on into the last three spaces.
        while (x < end) {
            PaintElement(Element(Draw(mix.elements, random)));
            x += s * (random.Chance(0.3) ? random.Between(0.3, 0.8) : random.Between(0.8, 2.5));
        }
        // Lyrics do not look for a free place but the marks do, so the lyrics must be on record
        // before the first mark asks for one.
        if (random.Chance(0.4))
            PaintLyrics();
        for (int i = 0; i < mix.markCount; ++i)
            PaintMark(Mark(Draw(mix.marks, random)));
        // A thin stem may break, but nobody keeps a scan on which the stems have vanished.
        Wear wear = Wear::Chosen(s, random);
        // The darkness that blur leaves in the middle of a stem: a bar of width w under a Gaussian
        // of deviation d keeps erf(w / (2√2 d)), and 2.83 is 2√2. A stem of 1.4 pixels with no
        // spread and a blur of 1 gives erf(0.49), about 0.52, so the threshold may rise to about
        // 0.44. The inner max keeps the upper bound from falling below the lower one, which clamp
        // does not allow.
        const double darkestOfStem = std::erf((stemWidth + 2 * wear.spread) / (2.83 * std::max(wear.blur, 0.5)));
        wear.threshold = std::clamp(wear.threshold, 0.25, std::max(0.25, 0.85 * darkestOfStem));
        // This replaces the whole wear, the threshold limited above included.
        if (subject == NetId::SingleDigitsNet && random.Chance(0.4))
            wear = Wear::OfConverter(random);
        scene.page = canvas.Scan(wear, random);
    }

private:
    /// Half of all print is A4 at 300 dpi, the rest anything from cue-size to large print. Digits are hard to tell only
    /// where they are a dozen pixels high.
    static double ChosenSpace(Subject subject, Random& random)
    {
        // Where this chance fails, digits take their size from the general mix below, so the large
        // sizes occur for them too.
        if (subject == NetId::SingleDigitsNet && random.Chance(0.5))
            return random.Between(8, 15);
        return random.Chance(0.5) ? random.Between(15, 25) : random.Between(8, 32);
    }

    // Shapes

    double Row(double position) const { return scene.staffTop + position * s / 2; }

    // Records a thing and answers its index, not a reference, since a later push_back may move the
    // vector's contents. Indices stay good because nothing is taken out while painting; chords and
    // grace notes rely on that to link heads and stems.
    int Add(What what, int code, const Box& box, int position = 0)
    {
        scene.things.push_back({what, code, box, position});
        return int(scene.things.size()) - 1;
    }

    /// The glyph with the middle of its box at column x and its place on the staff at row y.
    Box Put(Glyph glyph, double x, double y, double scale = 1, bool upsideDown = false, bool mirrored = false,
            double widen = 1)
    {
        // A glyph that the design lacks paints nothing and gives a default Box, so callers that
        // have a substitute must choose it beforehand, as PaintRest does.
        const Outline* outline = design.Find(glyph);
        if (!outline)
            return {};
        const GlyphSize size = SizeOf(glyph);
        // Scales the outline to the height the design gives this glyph, in staff spaces, with a
        // scatter of its own for each copy. A head and its neighbour in one chord therefore differ
        // a little in size.
        const double unit = design.HeightOf(glyph) * s * scale * random.Around(1, 0.04) / outline->box.Height();
        const double middle = outline->box.Centre().x;
        const double reference = outline->box.top + size.reference * outline->box.Height();
        Transform place{
            glyphs.a * unit * widen * (mirrored ? -1 : 1), glyphs.b * unit, 0, unit * (upsideDown ? -1 : 1), 0, 0};
        // The shift is worked out from the finished factors, so the reference point stays on (x,
        // y) even when the glyph is flipped. With a factor of 2, a middle at 10 and x at 100 the
        // shift is 80; mirrored, the factor is -2 and the shift 120, and 10 lands on 100 both
        // times.
        place.e = x - place.a * middle - place.b * reference;
        place.f = y - place.d * reference;
        return canvas.FillBold(*outline, place, design.boldness * s);
    }

    // The corners are in level coordinates, so the bar tilts with the page like everything else
    // that goes through the canvas.
    Box Bar(double left, double top, double right, double bottom)
    {
        return canvas.Fill(Outline::Polygon({{left, top}, {right, top}, {right, bottom}, {left, bottom}}));
    }
    Box Stroke(Point from, Point to, double thickness) { return canvas.Stroke(from, to, thickness); }
    Box Dot(double x, double y, double size) { return canvas.Fill(Outline::Ellipse({x, y}, size / 2, size / 2)); }

    /// Characters from x on, standing on row y. Answers their common box.
    Box Text(const std::string& text, double x, double y, double size, const std::string& font)
    {
        Box all;
        for (char character : text) {
            const Outline* outline = CharacterOutline(font, char32_t(character));
            if (!outline)
                continue;
            // A blank has an outline without points: it moves x on but leaves no thing behind. A
            // character missing from the font does not even move x.
            if (!outline->points.empty()) {
                const Box box = canvas.Fill(*outline, {size, 0, 0, size, x, y});
                // Characters are recorded singly, with the character itself as the code, so a word
                // is a row of things and has no box of its own on record.
                Add(What::Character, character, box);
                all = all.Union(box);
            }
            x += outline->advance * size;
        }
        return all;
    }

    // The staff

    void PaintStaff()
    {
        // Lines lie on the even positions 0 to 8 and spaces on the odd ones, counted downwards
        // from the top line. The staff is not put on record as a thing, so FindPlace has to keep
        // off it by its choice of rows.
        for (int line = 0; line < 5; ++line) {
            const double y = Row(2 * line);
            Stroke({0, y}, {double(width), y}, t);
            for (int gap = random.Chance(0.2) ? random.Below(8) : 0; gap > 0; --gap) {
                // The eraser works on the page itself, so the level place on the line has to be
                // converted first. Without that, gaps far to the right would miss a sloping line.
                const Point place = canvas.OnPage({random.Between(0, width), y});
                canvas.Erase({place.x, place.y - t, place.x + random.Between(1, 5), place.y + t + 1});
            }
        }
    }

    // What is painted here starts at x and moves x past itself; Paint adds the space between
    // neighbours.
    void PaintElement(Element element)
    {
        switch (element) {
        case Notes:
            PaintNote();
            break;
        case Beamed:
            PaintBeamed();
            break;
        case Wholes:
            PaintWhole();
            break;
        case Rests:
            PaintRest();
            break;
        case Clefs:
            PaintClef();
            break;
        case Keys:
            PaintKey();
            break;
        case Times:
            PaintTime();
            break;
        case Barlines:
            PaintBarline();
            break;
        case Repeats:
            PaintMeasureRepeat();
            break;
        case Ties:
            PaintTie();
            break;
        case Graces:
            PaintGrace();
            break;
        case ElementCount:
            break;
        }
    }

    // Notes

    struct Chord
    {
        // The first is the highest note and the last the lowest. Code below takes front() and
        // back() as the ends of the chord and compares neighbours, so the list must be sorted and
        // not empty.
        std::vector<int> positions; // downwards
        Glyph head = Glyph::FilledHead;
        bool up = true;
        int flags = 0;
        double scale = 1;
        double stemEnd = 0; // a row; 0 for a stem of the usual length
    };
    // The box joins heads, stem and flags, but not ledger lines or dots. The stem's thing has the
    // index firstHead plus the number of heads, since heads are recorded first, one per position.
    struct PaintedChord
    {
        Box box;
        double stemX = 0, stemEnd = 0;
        int firstHead = 0;
    };

    // One to four notes, sorted because each further one is placed below the last. Most chords and
    // single notes start between -1 and 9, the spaces just outside the staff, where a note needs
    // no ledger line.
    std::vector<int> ChosenPositions()
    {
        std::vector<int> positions{random.Chance(0.8) ? random.Whole(-1, 9) : random.Whole(-5, 13)};
        if (random.Chance(mix.chords))
            for (int i = random.Whole(1, 3); i > 0; --i)
                positions.push_back(positions.back() + (random.Chance(0.15)   ? 1
                                                        : random.Chance(0.45) ? 2
                                                                              : random.Whole(3, 7)));
        return positions;
    }

    // Ledger lines lie on even positions from the staff out to the farthest note. A highest note
    // at -5 gets lines at -2 and -4, one at -1 gets none; a lowest note at 13 gets lines at 10 and
    // 12.
    void PaintLedgers(const std::vector<int>& positions, double left, double right)
    {
        for (int position = -2; position >= positions.front(); position -= 2)
            Add(What::Ledger, 0, Stroke({left, Row(position)}, {right, Row(position)}, t), position);
        for (int position = 10; position <= positions.back(); position += 2)
            Add(What::Ledger, 0, Stroke({left, Row(position)}, {right, Row(position)}, t), position);
    }

    /// The chord with its heads from column x on; moves nothing.
    PaintedChord PaintChord(double x, const Chord& chord)
    {
        const Outline* outline = design.Find(chord.head);
        // The width the head will have without its own scatter. Stem, shifted heads and ledger
        // lines are placed by it, so they fit the head to within a few percent.
        const double headWidth =
            outline->box.Width() / outline->box.Height() * design.HeightOf(chord.head) * s * chord.scale * glyphs.a;
        PaintedChord painted;
        painted.firstHead = int(scene.things.size());
        const int code = chord.head == Glyph::FilledHead ? SymbolCode::FilledNotehead : SymbolCode::Notehead;
        // The stem lies within the width of the heads, flush with their right edge when it goes up
        // and with their left edge when it goes down.
        painted.stemX = chord.up ? x + headWidth - stemWidth / 2 : x + stemWidth / 2;

        int previous = -99;
        bool crossed = false;
        // The stem is not recorded yet, but its index is known: the heads come next, one for each
        // position, and then the stem. Recording anything else in between would make the heads
        // point to the wrong thing.
        const int stemThing = painted.firstHead + int(chord.positions.size());
        for (int position : chord.positions) { // of two neighbours one stands on the other side of the stem
            // Heads a step apart change sides by turns. Of 4, 5 and 6, the 5 moves over; the 6 is
            // a step from 5 as well, but as 5 has moved it stays on the usual side, below 4.
            crossed = position - previous == 1 && !crossed;
            previous = position;
            const double astray = design.ownShapes.empty() ? 0 : s * random.Between(-0.17, 0.17); // punched by hand
            // Less than a full head width, so that the shifted head and the others share the stem
            // between them.
            const double shift = !crossed ? 0 : (chord.up ? 1 : -1) * (headWidth - stemWidth);
            const Box box = Put(chord.head, x + headWidth / 2 + shift, Row(position) + astray, chord.scale);
            scene.things[Add(What::Head, code, box, position)].stem = stemThing;
            painted.box = painted.box.Union(box);
        }

        // The stem runs from the head farthest from its tip, past the others, to its usual length
        // beyond the nearest one. From the third flag on it gains 0.75 of a space per flag, so
        // five flags add 2.25 spaces.
        const double heads = Row(chord.up ? chord.positions.back() : chord.positions.front());
        const double far = Row(chord.up ? chord.positions.front() : chord.positions.back());
        const double length = s * chord.scale * (random.Between(2.9, 3.7) + std::max(0, chord.flags - 2) * 0.75);
        painted.stemEnd = chord.stemEnd != 0 ? chord.stemEnd : chord.up ? far - length : far + length;
        // Starts a little towards the tip from the middle of the head, so that the stem does not
        // show on the far side of it.
        const double start = heads + (chord.up ? -0.15 : 0.15) * s * chord.scale;
        const Box stem = Bar(painted.stemX - stemWidth / 2, std::min(start, painted.stemEnd),
                             painted.stemX + stemWidth / 2, std::max(start, painted.stemEnd));
        scene.things[Add(What::Stem, chord.flags, stem)].up = chord.up;
        painted.box = painted.box.Union(stem);
        // The gap is cut after the stem is recorded, so the stem's box still covers both pieces.
        if (!heldBack && random.Chance(0.08)) { // a worn stem
            const double y = random.Between(stem.top + s, stem.bottom - s);
            canvas.Erase({stem.left - 1, y, stem.right + 2, y + s * random.Between(0.1, 0.25)});
        }

        if (chord.flags > 0) {
            // Without flags made for downward stems, the upward ones are turned upside down. The
            // sum below needs the glyphs for one to five flags to follow one another in the
            // enumeration, and so does the sum that makes the code.
            const bool ownShape = !chord.up && design.HasDownFlags();
            const Glyph glyph = Glyph(int(ownShape ? Glyph::FlagDown1 : Glyph::Flag1) + chord.flags - 1);
            // Put centres a glyph on its column, so half the width is needed to bring the flag's
            // left edge to the stem.
            const double flagWidth = design.Find(glyph)->box.Width() / design.Find(glyph)->box.Height() *
                                     design.HeightOf(glyph) * s * chord.scale * glyphs.a;
            const Box flags = Put(glyph, painted.stemX + flagWidth / 2, painted.stemEnd,
                                  chord.scale * random.Around(1, 0.06), !chord.up && !ownShape);
            scene.things[Add(What::Flags, SymbolCode::Flags1 + chord.flags - 1, flags)].up = chord.up;
            painted.box = painted.box.Union(flags);
        }
        PaintLedgers(chord.positions, x - 0.3 * s * chord.scale, x + headWidth + 0.3 * s * chord.scale);
        return painted;
    }

    // Paints at x and moves it, so the heads that follow start to the right of the accidentals.
    void PaintAccidentals(const std::vector<int>& positions)
    {
        const Glyph kinds[] = {Glyph::Sharp, Glyph::Flat,    Glyph::Natural,    Glyph::Sharp,
                               Glyph::Flat,  Glyph::Natural, Glyph::DoubleFlat, Glyph::DoubleSharp};
        // Those that would touch stand in two columns.
        std::array<std::vector<int>, 2> columns;
        // Five positions are two and a half spaces. Of the notes 2, 4 and 9, the 2 opens the first
        // column, the 4 is too close and opens the second, and the 9 fits under the 2 again. Of 2,
        // 4 and 6, the 6 is too close to both and goes without.
        for (int position : positions)
            if (random.Chance(mix.accidentals))
                for (std::vector<int>& column : columns)
                    if (column.empty() || position - column.back() >= 5) {
                        column.push_back(position);
                        break;
                    }
        // The second column is painted first because it stands farther left; x then moves on and
        // the first column ends up next to the heads. The second may be pushed slightly into the
        // first, as its gap can be negative.
        for (const int index : {1, 0}) {
            double right = x;
            for (int position : columns[index])
                right = std::max(right, PaintAccidental(random.Pick(kinds), x + 0.6 * s, position).right);
            if (!columns[index].empty())
                x = right + s * random.Between(index == 0 ? 0 : -0.25, index == 0 ? 0.7 : 0.1);
        }
        if (columns[0].empty() && random.Chance(0.04))
            PaintFingering(positions.front());
    }

    /// Left of its head, where an accidental would stand.
    void PaintFingering(int position)
    {
        // The baseline lies 0.35 of the type size below the row, about half the height of a digit,
        // which centres the digit on its head. The max keeps x from moving back if the font has no
        // such digit.
        const double size = s * random.Between(1.5, 2.1);
        x = std::max(
                x, Text(std::to_string(random.Whole(1, 5)), x, Row(position) + 0.35 * size, size, design.text).right) +
            0.25 * s;
    }

    // The arrays here are indexed by the distance from Glyph::Sharp, so they and the enumeration
    // must keep the same order. Answers the painted box, from which the callers learn how far to
    // move on.
    Box PaintAccidental(Glyph glyph, double centre, int position, double scale = 1)
    {
        const int codes[] = {SymbolCode::Sharp, SymbolCode::Flat, SymbolCode::Natural, SymbolCode::DoubleFlat,
                             SymbolCode::DoubleSharp};
        double widen = accidentalWidth;
        if (heldBack) { // its font has some that are half as wide again as any in print
            const double printed[] = {1.1, 0.9, 0.72, 1.55, 1.08};
            const Box& own = design.Find(glyph)->box;
            // Turns a wanted width in staff spaces into a factor for this font. If its sharp were
            // 0.5 as wide as high and 2.8 spaces high, it would be 1.4 wide, and 1.1 / 1.4 gives
            // 0.79.
            widen = printed[int(glyph) - int(Glyph::Sharp)] / (own.Width() / own.Height() * SizeOf(glyph).height);
        }
        const Box box = Put(glyph, centre, Row(position), scale, false, false, widen);
        Add(What::Accidental, codes[int(glyph) - int(Glyph::Sharp)], box, position);
        return box;
    }

    void PaintDots(const std::vector<int>& positions, double left)
    {
        const int count = random.Chance(0.8) ? 1 : 2;
        const double size = s * random.Between(0.3, 0.56), gap = s * random.Between(0.55, 0.8);
        int last = -99;
        for (int position : positions) {
            // A dot belongs in a space, so a note on a line has its dot in the space above. A note
            // at 4 gives 3, and so does one at 3; the second of these is dropped, as both would
            // lie on each other. Comparing with the last place is enough because the positions are
            // sorted.
            const int place = position % 2 == 0 ? position - 1 : position;
            if (place == last)
                continue;
            last = place;
            for (int i = 0; i < count; ++i)
                Add(What::AugmentationDot, SymbolCode::Dot, Dot(left + i * gap, Row(place), size), place);
        }
    }

    void PaintNote()
    {
        Chord chord;
        chord.positions = ChosenPositions();
        const bool hollow = random.Chance(mix.hollow);
        chord.head = hollow ? Glyph::HollowHead : Glyph::FilledHead;
        const int middle = (chord.positions.front() + chord.positions.back()) / 2;
        // Usually the stem points towards the far side of the staff: up for notes from the middle
        // line downwards, down for those above. Some go against this, as in music with two voices.
        chord.up = random.Chance(0.15) ? random.Chance(0.5) : middle >= 4;
        if (!hollow && random.Chance(mix.flags))
            chord.flags = random.Chance(0.5) ? random.Whole(1, 2) : random.Whole(1, 5);
        PaintAccidentals(chord.positions);
        // Comes after the accidentals and moves x, so it stands between them and the heads.
        if (random.Chance(0.03))
            Add(What::Arpeggio, 0, Put(Glyph::Arpeggio, x, Row(middle), random.Between(1, 1.6))), x += s * 0.7;
        const PaintedChord painted = PaintChord(x, chord);
        int code = hollow ? 98 : chord.flags ? 143 : 96;
        // More than one head outweighs the kind of head and the flags: a chord has this one code
        // whatever its parts are.
        if (chord.positions.size() > 1)
            code = 157;
        Add(What::Note, code, painted.box, middle);

        if (random.Chance(0.12)) { // a mark at the head's side of the note
            const int place = chord.up ? chord.positions.back() + 2 : chord.positions.front() - 2;
            const double headX = x + 0.65 * s;
            // On an inner line the mark would merge with the staff, so it moves one position
            // farther from the head. With the stem up and the lowest head at 4, the place is 6, a
            // line, and becomes 7.
            const double row = Row(place + (place % 2 == 0 && place > 0 && place < 8 ? (chord.up ? 1 : -1) : 0));
            if (random.Chance(0.5))
                Add(What::StaccatoDot, 0, Dot(headX, row, s * random.Between(0.35, 0.5)));
            else if (random.Chance(0.4))
                Add(What::Articulation, 0, Bar(headX - 0.6 * s, row, headX + 0.6 * s, row + t * 1.5));
            else
                Add(What::Articulation, 0,
                    Put(random.Chance(0.6) ? Glyph::Accent : Glyph::Marcato, headX, row + (chord.up ? 0.4 : -0.4) * s));
        }
        if (!chord.flags && random.Chance(0.05))
            for (int i = random.Whole(1, 3); i > 0; --i) {
                // Counted from the tip of the stem back towards the heads: the strokes lie 1.35,
                // 2.1 and 2.85 spaces from it.
                const double row = painted.stemEnd + (chord.up ? 1 : -1) * s * (0.6 + 0.75 * i);
                Add(What::Tremolo, 0,
                    Stroke({painted.stemX - 0.6 * s, row + 0.25 * s}, {painted.stemX + 0.6 * s, row - 0.25 * s},
                           0.45 * s));
            }
        // Flags on an upward stem hang out to the right of the head, so dots and the next element
        // need more room.
        x += s * (chord.flags && chord.up ? 1.9 : 1.3);
        if (random.Chance(mix.dots)) {
            x += random.Chance(0.3) ? s * random.Between(0, 1.2) : 0; // old editions set them far away
            PaintDots(chord.positions, x + s * random.Between(0.3, 0.7));
            x += s * 0.9;
        }
    }

    void PaintBeamed()
    {
        const int count = random.Whole(2, 4), beams = random.Chance(0.5) ? 1 : random.Whole(1, 4);
        const double distance = s * random.Between(1.5, 4);
        const int first = random.Whole(-1, 9), heads = random.Chance(mix.chords) ? random.Whole(2, 3) : 1;
        const bool up = random.Chance(0.15) ? random.Chance(0.5) : first >= 4;
        std::vector<int> positions{first};
        for (int i = 1; i < count; ++i)
            positions.push_back(std::clamp(positions.back() + random.Whole(-2, 2), -3, 11));
        const double thickness = s * random.Between(0.38, 0.66), step = thickness + s * random.Between(0.1, 0.35);
        // The beams take one step each from the stems, and at least 2.6 spaces beyond that stay
        // free between them and the nearest head.
        const double reach = 2.6 * s + beams * step;
        const double lean = distance * (random.Chance(0.6) ? random.Between(-0.08, 0.08) : random.Between(-0.45, 0.45));
        double start = up ? 1e9 : -1e9; // so that no stem gets too short
        // start is the row of the beam's outer edge at the first stem, and at stem i the edge lies
        // lean * i lower. Taking the extreme over all notes gives every stem at least the full
        // reach: with level beams, heads at rows 100 and 110 and a reach of 30, start is 70 and
        // the stems are 30 and 40 long.
        for (int i = 0; i < count; ++i)
            start = up ? std::min(start, Row(positions[i]) - lean * i - reach)
                       : std::max(start, Row(positions[i]) - lean * i + reach);

        Box all;
        std::vector<double> stems;
        for (int i = 0; i < count; ++i) {
            // The first note has no accidental, and close notes have none, since it would run into
            // the head before it.
            if (i > 0 && random.Chance(mix.accidentals * 0.8) && distance > 2.4 * s)
                PaintAccidental(Glyph(int(Glyph::Sharp) + random.Below(3)),
                                x + i * distance - s * random.Between(0.55, 0.8), positions[i]);
            Chord chord{{positions[i]}, Glyph::FilledHead, up, 0, 1, start + lean * i};
            // Further heads go to the end away from the beams. The head that start was worked out
            // for stays the nearest to them, and the list stays sorted.
            for (int more = heads; more > 1; --more) // away from the beams
                if (const int interval = random.Chance(0.6) ? 2 : random.Whole(3, 7); up)
                    chord.positions.push_back(chord.positions.back() + interval);
                else
                    chord.positions.insert(chord.positions.begin(), chord.positions.front() - interval);
            const PaintedChord painted = PaintChord(x + i * distance, chord);
            // A stem's code is its number of flags, and PaintChord was given 0. Left as it is, a
            // beamed stem would be on record as one without flags, so it gets -1, as small stems
            // do in PaintGrace. The index is that of the stem because the chord has exactly this
            // number of heads.
            scene.things[painted.firstHead + heads].code = -1;
            stems.push_back(painted.stemX);
            all = all.Union(painted.box);
        }
        for (int beam = 0; beam < beams; ++beam) {
            const int from = beam > 0 && count > 2 && random.Chance(0.3) ? 1 : 0;
            // Beams are stacked from the tips of the stems towards the heads; half a thickness
            // puts the edge of the outermost flush with the tips.
            const double shift = (up ? 1 : -1) * (thickness / 2 + beam * step);
            // Where the beam begins, counted in notes. A stub reaches 1.1 spaces back from the
            // last stem: with three notes 2.2 spaces apart it begins at 2 - 0.5 = 1.5, halfway
            // between the last two. It takes precedence over a beam that starts at the second
            // note.
            const double stub = beam > 0 && random.Chance(0.2) ? count - 1 - 1.1 * s / distance : from;
            const Box box = Stroke({stems[0] + stub * distance - stemWidth / 2, start + lean * stub + shift},
                                   {stems.back() + stemWidth / 2, start + lean * (count - 1) + shift}, thickness);
            Add(What::Beam, 0, box);
            all = all.Union(box);
        }
        Add(What::BeamedNotes, 147, all);
        x += distance * (count - 1) + 1.3 * s;
    }

    void PaintWhole()
    {
        const std::vector<int> positions = ChosenPositions();
        PaintAccidentals(positions);
        int last = -99;
        Box all;
        for (int position : positions) {
            const bool crossed = position - last == 1;
            // Changes sides by turns as PaintChord does. Forgetting the position after a shifted
            // head brings the next one back to the usual side, even when it is only a step away.
            last = crossed ? -99 : position;
            const Box box = Put(Glyph::WholeHead, x + s + (crossed ? 1.8 * s : 0), Row(position));
            Add(What::Head, SymbolCode::WholeNote, box, position);
            all = all.Union(box);
        }
        PaintLedgers(positions, x - 0.3 * s, x + 2.3 * s);
        x += 2 * s;
        if (random.Chance(mix.dots)) {
            PaintDots(positions, x + s * random.Between(0.3, 0.7));
            x += 0.8 * s;
        }
    }

    void PaintGrace()
    {
        Chord chord;
        chord.positions = {random.Whole(0, 9)};
        chord.scale = random.Between(0.55, 0.7);
        chord.flags = random.Chance(0.8) ? 1 : 0;
        const PaintedChord painted = PaintChord(x, chord);
        Box box = painted.box;
        const bool slash = random.Chance(0.5);
        if (slash) {
            const double y = painted.stemEnd + 0.9 * s;
            box = box.Union(
                Stroke({painted.stemX - 0.6 * s, y + 0.4 * s}, {painted.stemX + 0.9 * s, y - 0.4 * s}, t * 1.2));
        }
        // Runs over what this chord has recorded and takes in its stem and flags alike. It has to
        // start at firstHead, so that the stems of earlier notes keep their codes.
        for (std::size_t i = painted.firstHead; i < scene.things.size(); ++i)
            if (scene.things[i].what == What::Stem || scene.things[i].what == What::Flags)
                scene.things[i].code = -1; // small ones are nobody's question
        // The code tells whether there is a stroke through the stem. With just one head, the stem
        // is the thing right after it.
        scene.things[Add(What::GraceNote, slash ? 2 : 1, box)].stem = painted.firstHead + 1;
        x += 1.2 * s;
    }

    void PaintTie()
    {
        const bool up = random.Chance(0.5);
        Chord chord;
        chord.positions = random.Chance(0.6) ? std::vector<int>{random.Whole(-1, 9)} : ChosenPositions();
        chord.head = random.Chance(0.4) ? Glyph::HollowHead : Glyph::FilledHead;
        chord.up = up;
        chord.flags = chord.head == Glyph::FilledHead && random.Chance(0.2) ? random.Whole(1, 2) : 0;
        const double distance = s * random.Between(2.6, 5.4);
        PaintChord(x, chord);
        if (random.Chance(mix.dots))
            PaintDots(chord.positions, x + s * random.Between(1.6, 1.9));
        const int count = int(chord.positions.size());
        const bool outside = random.Chance(0.5); // from the middle of the heads, else between them
        for (int i = 0; i < count; ++i) {
            const int position = chord.positions[i];
            // Ties in a chord bend outwards, and of an odd number the middle one goes with the
            // upper: of three, the first two lie above. The tie of a single note mostly lies on
            // the side away from the stem.
            const bool above = count > 1 ? 2 * i < count : random.Chance(0.15) ? up : !up;
            // Both ends keep the same distance from their heads, taking a head as 1.3 spaces wide.
            // Even the shortest distance of 2.6 with an edge of 1.5 leaves a tie 0.9 of a space
            // long.
            const double edge = s * (outside ? random.Between(0.5, 1) : random.Between(1.1, 1.5));
            const double y = Row(position) +
                             (above ? -1 : 1) * s * (outside ? random.Between(0.6, 0.85) : random.Between(0.15, 0.5));
            const double height = s * random.Between(0.3, 0.75);
            const Outline shape = Outline::Crescent({x + edge, y}, {x + distance + 1.3 * s - edge, y},
                                                    above ? height : -height, s * random.Between(0.1, 0.25));
            Add(What::Tie, above ? SymbolCode::TieAbove : SymbolCode::TieBelow, canvas.Fill(shape), position);
        }
        x += distance;
        // The second chord has the same notes without flags, as x already stands where it begins.
        chord.flags = 0;
        PaintChord(x, chord);
        x += 1.3 * s;
    }

    // Signs on the staff

    void PaintRest()
    {
        // Networks other than the one for rests get the quarter rest more often. Kinds 0 and 1 are
        // the bars; the others index the two tables below after taking off 2.
        const int kind = subject != NetId::RestsNet && random.Chance(0.3) ? 2 : random.Whole(0, 8);
        const int shift = random.Chance(0.8) ? 0 : 2 * random.Whole(-2, 2); // two voices
        Box box;
        if (kind <= 1) {
            const double left = x, right = x + s * random.Between(1.15, 1.7), height = s * random.Between(0.45, 0.65);
            // One bar hangs from its line and the other stands on its line, and both fill the same
            // space of the staff. They have the same code and position, so the record does not
            // tell them apart.
            const double line = Row((kind == 0 ? 2 : 4) + shift);
            box = kind == 0 ? Bar(left, line, right, line + height) : Bar(left, line - height, right, line);
            Add(What::Rest, SymbolCode::RestBar, box, 3 + shift);
        }
        else {
            const Glyph glyphsOfKinds[] = {Glyph::QuarterRest,     Glyph::EighthRest,
                                           Glyph::SixteenthRest,   Glyph::ThirtySecondRest,
                                           Glyph::SixtyFourthRest, Glyph::HundredTwentyEighthRest,
                                           Glyph::OldQuarterRest};
            const int codes[] = {SymbolCode::QuarterRest,     SymbolCode::EighthRest,
                                 SymbolCode::SixteenthRest,   SymbolCode::ThirtySecondRest,
                                 SymbolCode::SixtyFourthRest, SymbolCode::HundredTwentyEighthRest,
                                 SymbolCode::OldQuarterRest};
            Glyph glyph = glyphsOfKinds[kind - 2];
            // The old quarter rest is a mirrored eighth rest in much print, and has to be one here
            // if the design has no shape for it. The code comes from kind and not from the glyph,
            // so it still counts as a quarter rest.
            const bool mirrored = glyph == Glyph::OldQuarterRest && (!design.Find(glyph) || random.Chance(0.7));
            if (mirrored)
                glyph = Glyph::EighthRest;
            box = Put(glyph, x + 0.6 * s, Row(4 + shift), 1, false, mirrored);
            Add(What::Rest, codes[kind - 2], box, 4 + shift);
        }
        x += 1.4 * s;
        if (random.Chance(mix.dots)) {
            PaintDots({3 + shift}, x + s * random.Between(0.2, 0.5));
            x += 0.7 * s;
        }
    }

    void PaintClef()
    {
        const double scale = random.Chance(0.6) ? 1 : 0.75;
        const int kind = random.Below(10);
        const Glyph glyph = kind < 4   ? Glyph::ClefG
                            : kind < 7 ? Glyph::ClefF
                            : kind < 9 ? Glyph::ClefC
                                       : Glyph::ClefDrum;
        // The line that the clef names: G on the second line from below, F on the second from
        // above, C on any of the three inner lines. The drum clef is centred on the staff.
        const int position = glyph == Glyph::ClefG   ? 6
                             : glyph == Glyph::ClefF ? 2
                             : glyph == Glyph::ClefC ? random.Whole(1, 3) * 2
                                                     : 4;
        const Box box = Put(glyph, x + 1.4 * s * scale, Row(position), scale);
        Add(What::Clef, int(glyph), box, position);
        // Records a spot within the clef without painting anything. The spots are given as
        // fractions of the clef's box, so they follow its size: in a box from 100 to 150, 0.92
        // across is 146. The dots of an F clef are put down as repeat dots, which they resemble.
        const auto addPart = [&](What what, double across, double down) {
            const Point centre{box.left + across * box.Width(), box.top + down * box.Height()};
            Add(what, 0, Box{centre.x, centre.y, centre.x, centre.y}.Grown(0.22 * s), position);
        };
        if (glyph == Glyph::ClefF)
            addPart(What::RepeatDot, 0.92, 0.16), addPart(What::RepeatDot, 0.92, 0.46),
                addPart(What::ClefLoop, 0.2, 0.3);
        if (glyph == Glyph::ClefG)
            addPart(What::ClefLoop, 0.6, 0.17), addPart(What::ClefLoop, 0.55, 0.63), addPart(What::ClefLoop, 0.35, 0.9);
        x += 3.1 * s * scale;
    }

    void PaintKey()
    {
        // The places of the signs under a G clef, in the order in which keys add them. Adding 1
        // gives those under a C clef on the middle line and 2 those under an F clef: the first
        // flat goes from 4 to 6. The offset is drawn by chance and does not follow the clef on the
        // staff.
        const int sharps[] = {0, 3, -1, 2, 5, 1, 4}, flats[] = {4, 1, 5, 2, 6, 3, 7};
        const bool sharp = random.Chance(0.5);
        const bool cancelled = random.Chance(0.3);
        const int clef = random.Below(3), count = random.Whole(1, 7);
        // Naturals that cancel a key stand where its sharps or flats stood, so they still use one
        // of the two lists.
        const Glyph glyph = cancelled ? Glyph::Natural : sharp ? Glyph::Sharp : Glyph::Flat;
        const double gap = s * random.Between(-0.15, 0.35);
        for (int i = 0; i < count; ++i)
            x += PaintAccidental(glyph, x + 0.5 * s, (sharp ? sharps : flats)[i] + clef).Width() + gap;
        x += 0.3 * s;
    }

    /// A number of a time signature, centred.
    Box PaintNumber(int number, double centre, int position, double widthScale)
    {
        const std::string digits = std::to_string(number);
        const double height = s * random.Between(1.7, 2.2);
        double all = 0;
        std::vector<const Outline*> outlines;
        for (char digit : digits) {
            outlines.push_back(design.Digit(digit - '0'));
            all += outlines.back()->box.Width() / outlines.back()->box.Height();
        }
        const double gap = digits.size() > 1 ? 0.08 * s : 0;
        // Digits are brought to the same height, so their widths add up as proportions. At a
        // height of 20, proportions of 0.5 and 0.6 and a gap of 0.8 make 22.8, and the number
        // starts 11.4 left of the centre. The sum holds one gap, which is right for two digits.
        double left = centre - (all * height * widthScale + gap) / 2;
        Box box;
        for (const Outline* outline : outlines) {
            const double unit = height / outline->box.Height();
            const Transform place{unit * widthScale,
                                  0,
                                  0,
                                  unit,
                                  left - outline->box.left * unit * widthScale,
                                  Row(position) - outline->box.Centre().y * unit};
            box = box.Union(canvas.FillBold(*outline, place, 1.5 * design.boldness * s));
            left += outline->box.Width() * unit * widthScale + gap;
        }
        return box;
    }

    void PaintTime()
    {
        const double centre = x + s;
        // How often a sign of semicircle form comes up depends on the network; where this fails,
        // two numbers are painted.
        if (random.Chance(subject == NetId::SemicircleTimeSignNet ? 0.8
                          : subject == NetId::TimeSignNumbersNet  ? 0.1
                                                                  : 0.12)) {
            const bool cut = random.Chance(0.5);
            const bool drawn = cut && random.Chance(0.4); // cut by a stroke of any length
            const Glyph glyph = cut && !drawn ? Glyph::CutTime : Glyph::CommonTime;
            const Outline* outline = design.Find(glyph); // both are as wide; how far the stroke reaches is the font's
            // Brings the glyph to a width of about 1.74 spaces, whatever its height. One that is 2
            // spaces high and 0.58 as wide as high would be 1.16 wide and is enlarged by 1.5.
            const double scale = 1.74 / (SizeOf(glyph).height * outline->box.Width() / outline->box.Height());
            Box box = Put(glyph, centre, Row(4), scale);
            if (drawn) {
                const double reach = s * random.Between(1.15, 1.7), column = centre + s * random.Between(-0.1, 0.2);
                box = box.Union(Bar(column, Row(4) - reach, column + stemWidth, Row(4) + reach));
            }
            Add(What::TimeSign, cut ? SymbolCode::CutTime : SymbolCode::CommonTime, box, 4);
        }
        else {
            int code = random.Chance(0.55)  ? random.Whole(127, 132)
                       : random.Chance(0.4) ? random.Whole(152, 156)
                                            : random.Whole(160, 166);
            auto [top, bottom] = trevakin::TimeSignatureOfCode(code);
            // Top and bottom are drawn apart from each other, so unusual pairs occur too. The code
            // is worked out anew from the pair, or the record would name another time than the one
            // painted.
            if (subject == NetId::TimeSignNumbersNet) {
                const int tops[] = {2, 3, 4, 5, 6, 7, 8, 9, 12, 12, 10, 11, 1},
                          bottoms[] = {2, 4, 8, 4, 8, 3, 5, 6, 7, 9, 16, 1};
                top = random.Pick(tops), bottom = random.Pick(bottoms);
                code = trevakin::CodeOfTimeSignature(top, bottom);
            }
            const double narrow = random.Between(0.8, 1.3);
            const Box above = PaintNumber(top, centre, 2, narrow), below = PaintNumber(bottom, centre, 6, narrow);
            // One sign gives three things: its two numbers and, around both, the sign as a whole.
            Add(What::TimeNumber, top, above, 2);
            Add(What::TimeNumber, bottom, below, 6);
            Add(What::TimeSign, code, above.Union(below), 4);
        }
        x += 2.3 * s;
    }

    void PaintBarline()
    {
        // Up to 6 it is a single line and 7 is two thin ones. An 8 is thin, thick, thin and then
        // dots, while 9 has the dots first and then thin and thick. Both lambdas move x, so the
        // order of the calls is the order on the page.
        const int kind = random.Below(10);
        auto line = [&](double lineWidth) {
            Add(What::Barline, 0, Bar(x, Row(0), x + lineWidth, Row(8)));
            x += lineWidth + 0.45 * s;
        };
        auto dots = [&] {
            for (int position : {3, 5})
                Add(What::RepeatDot, 0, Dot(x + 0.2 * s, Row(position), s * random.Between(0.38, 0.5)), position);
            x += 0.7 * s;
        };
        if (kind == 9)
            dots();
        line(stemWidth * 1.2);
        if (kind >= 7)
            line(kind == 7 ? stemWidth * 1.2 : 0.5 * s);
        if (kind == 8)
            line(stemWidth * 1.2), dots();
        if (random.Chance(0.6))
            PaintNote();
    }

    void PaintMeasureRepeat()
    {
        // Extra room before and after, as this sign stands alone in its measure.
        x += s * random.Between(0.5, 3);
        Box box;
        if (random.Chance(0.6)) {
            box = Put(Glyph::MeasureRepeat, x + 1.1 * s, Row(4));
        }
        else {
            const double reach = s * random.Between(0.8, 1), thick = s * random.Between(0.5, 0.8);
            const double middle = x + 1.1 * s, size = s * random.Between(0.4, 0.55),
                         aside = s * random.Between(0.65, 0.85);
            box = canvas.Fill(Outline::Polygon({{middle - reach - thick / 2, Row(6)},
                                                {middle + reach - thick / 2, Row(2)},
                                                {middle + reach + thick / 2, Row(2)},
                                                {middle - reach + thick / 2, Row(6)}}));
            box = box.Union(Dot(middle - aside, Row(3), size)).Union(Dot(middle + aside, Row(5), size));
        }
        Add(What::MeasureRepeat, SymbolCode::MeasureRepeat, box, 4);
        x += s * random.Between(2.7, 5);
    }

    // Above and below the staff

    void PaintLyrics()
    {
        const double size = s * random.Between(1.8, 2.8), row = Row(8) + s * random.Between(4, 6);
        // The next syllable starts from where the last one ended. The max keeps left from going
        // back when nothing could be painted, and the step of at least 0.6 of a space ends the
        // loop.
        for (double left = s; left < width - 4 * s; left += s * random.Between(0.6, 3))
            left = std::max(left, Text(random.Pick(Syllables), left, row, size, design.text).right);
    }

    /// A free place of this size outside the staff; false when none was found.
    bool FindPlace(double placeWidth, double height, Point& centre)
    {
        // Tries some places by chance and gives up after twelve, so a crowded page just gets fewer
        // marks. centre is in level coordinates and is overwritten by failed attempts too.
        for (int attempt = 0; attempt < 12; ++attempt) {
            const bool above = random.Chance(0.5);
            centre.x = random.Between(placeWidth / 2 + 1, width - placeWidth / 2 - 1);
            centre.y = above ? random.Between(height / 2 + 1, Row(0) - height / 2 - 0.2 * s)
                             : random.Between(Row(8) + height / 2 + 0.2 * s, Row(8) + 6 * s - height / 2);
            // Things have their boxes on the page, so the comparison has to be made there. Ink
            // that was not recorded goes unnoticed, and callers should record what they paint
            // before the next search.
            const Point middle = canvas.OnPage(centre);
            const Box box =
                Box{middle.x - placeWidth / 2, middle.y - height / 2, middle.x + placeWidth / 2, middle.y + height / 2}
                    .Grown(s * random.Between(0.05, 0.4));
            if (box.top > 0 && box.bottom < canvas.Height() &&
                std::none_of(scene.things.begin(), scene.things.end(),
                             [&](const Thing& thing) { return thing.box.Touches(box); }))
                return true;
        }
        return false;
    }

    // The width is given in staff spaces, unlike that of FindPlace, which is in pixels. If no
    // place is found nothing is painted or recorded, and the caller is not told.
    void PutMark(What what, int code, Glyph glyph, double placeWidth)
    {
        Point centre;
        const double scale = random.Between(0.85, 1.1);
        if (FindPlace(placeWidth * s * scale, SizeOf(glyph).height * s * scale, centre)) {
            const GlyphSize size = SizeOf(glyph);
            // FindPlace answers the middle of the free place, but Put wants the row of the glyph's
            // reference. For a glyph 2 spaces high with its reference at the bottom, that row lies
            // about one space below the middle.
            Add(what, code, Put(glyph, centre.x, centre.y + (size.reference - 0.5) * size.height * s, scale));
        }
    }

    /// A whole mark, from the music font or, as in much old print, from a heavy italic face.
    void PaintDynamic()
    {
        constexpr const char* Marks[] = {"p",  "pp", "ppp", "pppp", "f",  "ff", "fff", "ffff", "mp",
                                         "mf", "sf", "sfz", "fp",   "fz", "sf", "mf",  "sfp",  "sffz"};
        const auto outlineOf = [&](char letter) {
            const Glyph glyph = letter == 'p'   ? Glyph::LetterP
                                : letter == 'f' ? Glyph::LetterF
                                : letter == 'm' ? Glyph::LetterM
                                : letter == 's' ? Glyph::LetterS
                                                : Glyph::LetterZ;
            // Even when the music font is meant, it may lack a letter; that one then comes from
            // the first of the italic faces.
            const Outline* own = dynamicsFont.empty() ? design.FontOutline(glyph) : nullptr;
            return own ? own
                       : CharacterOutline(dynamicsFont.empty() ? BoldItalicFonts[0] : dynamicsFont, char32_t(letter));
        };
        const std::string mark = random.Pick(Marks);
        const double smallHeight = s * random.Between(0.8, 1.25), lean = random.Between(-0.1, 0.15),
                     gap = s * random.Between(-0.1, 0.2), widen = random.Around(1, 0.1);
        const Outline& small = *outlineOf('m'); // it stands on the baseline, wherever the font has that
        // One scale for the whole mark, taken from the m. Scaling letters by their own heights
        // would make a p as tall as an f and lose their common baseline.
        const double unit = smallHeight / small.box.Height();
        double length = 0;
        for (char letter : mark)
            length += outlineOf(letter)->box.Width() * unit * widen + gap;
        Point centre;
        // Leaves half a space at either end, and enough height for letters that reach above and
        // below the m.
        if (!FindPlace(length + s, smallHeight * 2.4, centre))
            return;
        double left = centre.x - length / 2;
        const double baseline = centre.y + smallHeight / 2;
        for (size_t i = 0; i < mark.size(); ++i) {
            Outline outline = *outlineOf(mark[i]);
            if (bendsLetters)
                outline = Bent(outline, false, random);
            // The arms of an f reach over its neighbours.
            const double overhang = mark[i] == 'f' ? 0.22 * outline.box.Width() * unit : 0;
            // An f moves left over the letter before it and lets the next one move in by as much:
            // one 10 pixels wide overlaps by 2.2 on both sides. As the first letter it has nobody
            // to reach over, so only the right side counts.
            left -= i > 0 ? overhang : 0;
            const Transform place{unit * widen,
                                  -unit * lean,
                                  0,
                                  unit,
                                  left - outline.box.left * unit * widen,
                                  baseline - small.box.bottom * unit};
            const Box box = canvas.FillBold(outline, place, design.boldness * s);
            Add(What::Dynamic, trevakin::CodeOfCharacter(mark[i]), box);
            // The same line for all letters of a mark, halfway up the small ones, since the middle
            // of a box differs between a p and an m. Like the box, it is a place on the page.
            scene.things.back().row = canvas.OnPage({box.Centre().x, baseline - smallHeight / 2}).y;
            left += outline.box.Width() * unit * widen + gap - overhang;
        }
    }

    /// The end of a stem that passes a digit closely, as stems do that reach up to the height of the fingerings.
    void PaintStemBeside(Point digit, double digitWidth, double height)
    {
        const double gap = digitWidth / 2 + s * random.Between(0.05, 0.35),
                     end = digit.y + height * random.Between(-0.5, 0.5),
                     far = digit.y + (random.Chance(0.8) ? 1 : -1) * (height / 2 + s),
                     left = random.Chance(0.7) ? digit.x + gap : digit.x - gap - stemWidth;
        // Paints without asking for a free place, because closeness to the digit is the point. It
        // is recorded as a stem, which keeps later marks off it.
        Add(What::Stem, 0, Bar(left, std::min(end, far), left + stemWidth, std::max(end, far)));
    }

    /// A staff line or a slur, through a digit or close to it.
    void PaintLineAcross(Point digit, double height)
    {
        // Beyond half the height up or down the line misses the digit and merely runs close by;
        // within it, it crosses the digit.
        const double reach = s * random.Between(1, 2), y = digit.y + height * random.Between(-0.7, 0.7),
                     rise = random.Chance(0.6) ? 0 : random.Between(-0.3, 0.3) * s;
        Add(What::Slur, 0, Stroke({digit.x - reach, y - rise}, {digit.x + reach, y + rise}, t));
    }

    /// The circle of a harmonic: as wide as it is high, which a 0 never is.
    void PaintCircle()
    {
        const double height = s * random.Between(0.75, 1.3);
        Point centre;
        if (!FindPlace(height, height, centre))
            return;
        const Outline ring =
            Outline::Ring(centre, height / 2 * random.Around(1, 0.05), height / 2, s * random.Between(0.1, 0.22));
        // Recorded as an articulation and not as a character, so it is not on record as a 0.
        Add(What::Articulation, 0, canvas.Fill(ring, {}));
    }

    void PaintMark(Mark mark)
    {
        Point centre;
        switch (mark) {
        case Words: {
            const std::string word = random.Pick(Syllables);
            const double size = s * random.Between(1.7, 3);
            // The width is an estimate of half the type size per character; the word is not
            // measured.
            if (FindPlace(size * 0.5 * double(word.size()), size * 0.9, centre))
                Text(word, centre.x - size * 0.25 * double(word.size()), centre.y + 0.35 * size, size, design.text);
            break;
        }
        case Dynamics: {
            if (subject == NetId::DynamicsNet) {
                PaintDynamic();
                break;
            }
            const Glyph letters[] = {Glyph::LetterP, Glyph::LetterF, Glyph::LetterM, Glyph::LetterP,
                                     Glyph::LetterF, Glyph::LetterS, Glyph::LetterZ, Glyph::LetterR};
            const Glyph letter = random.Pick(letters);
            // Here the code is the number of the glyph, while PaintDynamic, which serves the
            // network for dynamics, records codes from CodeOfCharacter.
            PutMark(What::Dynamic, int(letter), letter, 1.5);
            break;
        }
        case Trills:
            PutMark(What::Trill, SymbolCode::Trill, Glyph::Trill, 2.4);
            // PutMark does not say whether it found a place, so the last recorded thing is looked
            // at instead.
            if (!scene.things.empty() && scene.things.back().what == What::Trill && random.Chance(0.35))
                PaintWave(scene.things.back().box);
            break;
        case Pedals:
            if (random.Chance(0.5))
                PutMark(What::Pedal, SymbolCode::PedalDown, Glyph::Pedal, 3.4);
            else
                PutMark(What::Pedal, SymbolCode::PedalRelease, Glyph::PedalStar, 1.7);
            break;
        case Fingerings: {
            if (subject == NetId::SingleDigitsNet && random.Chance(0.06)) {
                PaintCircle();
                break;
            }
            const int first = subject == NetId::SingleDigitsNet ? 0 : 1;
            const int digit = random.Chance(0.8) ? random.Whole(first, 5) : random.Below(10);
            const double height = s * random.Between(1, 1.7);
            if (!FindPlace(height * 0.8, height, centre))
                break;
            // Digits come from three sources: small ones for the digit network except in held-back
            // scenes, then the music font, then the text font. The outline is scaled to the height
            // drawn above, so the source does not affect the size.
            const Outline* outline = subject == NetId::SingleDigitsNet && !heldBack && random.Chance(0.3)
                                         ? SmallDigit(digit, random)
                                     : random.Chance(0.4) ? design.Digit(digit)
                                                          : CharacterOutline(design.text, U'0' + digit);
            const double unit = height / outline->box.Height();
            const Point middle = outline->box.Centre();
            // The character's code, as in Text, so digits in words and fingerings are recorded
            // alike.
            Add(What::Character, '0' + digit,
                canvas.Fill(*outline, {unit, 0, 0, unit, centre.x - middle.x * unit, centre.y - middle.y * unit}));
            if (subject == NetId::SingleDigitsNet && random.Chance(0.35))
                PaintStemBeside(centre, outline->box.Width() * unit, height);
            else if (subject == NetId::SingleDigitsNet && random.Chance(0.25))
                PaintLineAcross(centre, height);
            break;
        }
        case Jumps:
            if (random.Chance(0.5))
                PutMark(What::Coda, 0, Glyph::Coda, 2.4);
            else
                PutMark(What::Segno, 0, Glyph::Segno, 2.3);
            break;
        case Ornaments: {
            const Glyph kinds[] = {Glyph::Turn,    Glyph::Mordent,       Glyph::InvertedMordent, Glyph::UpBow,
                                   Glyph::DownBow, Glyph::Staccatissimo, Glyph::Accent,          Glyph::Marcato};
            const Glyph glyph = random.Pick(kinds);
            const bool ornament = glyph == Glyph::Turn || glyph == Glyph::Mordent || glyph == Glyph::InvertedMordent;
            PutMark(ornament ? What::Ornament : What::Articulation, 0, glyph, 2.2);
            break;
        }
        case Fermatas:
            PutMark(What::Fermata, 0, Glyph::Fermata, 2.6);
            break;
        case Hairpins: {
            const double length = s * random.Between(3, 8), opening = s * random.Between(0.5, 0.8);
            if (FindPlace(length, 2 * opening, centre)) {
                // A negative side puts the tip on the right, which turns the hairpin from growing
                // to fading.
                const double side = random.Chance(0.5) ? length / 2 : -length / 2;
                const Point tip{centre.x - side, centre.y};
                const Box upper = Stroke(tip, {centre.x + side, centre.y - opening}, t);
                Add(What::Hairpin, 0, upper.Union(Stroke(tip, {centre.x + side, centre.y + opening}, t)));
            }
            break;
        }
        case Brackets: {
            const double length = s * random.Between(3, 7);
            if (random.Chance(0.5)) {
                if (FindPlace(length, 1.2 * s, centre)) {
                    const double height = (random.Chance(0.5) ? 1 : -1) * s * random.Between(0.5, 0.9);
                    Add(What::Slur, 0,
                        canvas.Fill(Outline::Crescent({centre.x - length / 2, centre.y},
                                                      {centre.x + length / 2, centre.y}, height,
                                                      s * random.Between(0.12, 0.25))));
                }
            }
            else if (FindPlace(length, 1.8 * s, centre)) {
                const double left = centre.x - length / 2, right = centre.x + length / 2;
                // The bracket is recorded in four pieces, so the gap in the middle stays free for
                // the number, which Text records as a character.
                Add(What::Bracket, 0, Bar(left, centre.y, left + t, centre.y + 0.7 * s));
                Add(What::Bracket, 0, Bar(right - t, centre.y, right, centre.y + 0.7 * s));
                Add(What::Bracket, 0, Stroke({left, centre.y}, {centre.x - 0.7 * s, centre.y}, t));
                Add(What::Bracket, 0, Stroke({centre.x + 0.7 * s, centre.y}, {right, centre.y}, t));
                Text(std::string(1, char('0' + random.Whole(2, 7))), centre.x - 0.4 * s, centre.y + 0.6 * s, 1.7 * s,
                     design.text);
            }
            break;
        }
        case MarkCount:
            break;
        }
    }

    /// The wavy line after a trill.
    void PaintWave(const Box& trill)
    {
        // The box lies on the page but Stroke wants level coordinates, so the fall of the page up
        // to this column is taken off again. Left in, the slope would count twice.
        const double y = trill.Centre().y - scene.slope * trill.right, step = 0.35 * s, height = 0.2 * s;
        double left = trill.right + 0.3 * s;
        Box all;
        for (int i = random.Whole(6, 24); i > 0; --i, left += step) {
            // Strokes rise and fall by turns and are a little longer than their step, so that they
            // overlap into one line.
            const double rise = i % 2 ? height : -height;
            all = all.Union(Stroke({left, y + rise}, {left + step * 1.15, y - rise}, 0.2 * s));
        }
        Add(What::Hairpin, 0, all);
    }

    Scene& scene;
    Random& random;
    const bool heldBack;
    const Mix mix;
    const Subject subject;
    const Design design;
    // Declared after design and before width and canvas, which are made from it; moving it would
    // have them built from an unset value.
    const double s; // one staff space
    const int width;
    // Takes level coordinates and answers boxes on the tilted page. Erase is the exception: it is
    // given places on the page.
    Canvas canvas;
    double t = 1; // thickness of the staff lines
    double stemWidth = 1;
    double accidentalWidth = 1;
    std::string dynamicsFont; // empty for those of the music font
    bool bendsLetters = false;
    Transform glyphs; // the slight distortion that all glyphs of the page share
    double x = 0;     // where the next element begins
};

// The painter lives for this one statement and writes straight into the scene under construction,
// which is complete once Paint returns.
Scene::Scene(Subject subject, bool heldBack, Random& random) { ScenePainter(*this, subject, heldBack, random).Paint(); }

} // namespace vx::training
