/*
 * Makes labelled samples by printing the outlines of fonts, scanning them and computing the
 * features of what comes out. PaintAllFaces gives each face a Painter of its own and runs them
 * side by side. The Paint methods lay out a Print, take a blob or a cut-out from its scan, drop
 * what the print has spoiled too much, and pass the rest to Add, where the Sample is made. The
 * random sources follow from the seed and the face, so the order of the draws decides what is
 * painted. At the end samples with equal features are merged.
 */
#include "Samples.h"

#include "Parallel.h"
#include "Print.h"

#include "Recognition/detection/NormalizedPictureInterface.h"
#include "Recognition/ocr/BlobLineFinder.h"

#include <map>
#include <stdexcept>

namespace vx::training {

namespace {

constexpr int TextSizes[] = {22, 28, 36, 46, 60, 80, 110}; // pixels: 7 to 26 points at 200 to 300 dpi
constexpr int FretSizes[] = {20, 24, 28, 32, 38, 46, 56};
constexpr int LowestGlyph = 7;          // rows; nothing lower is classified
constexpr int LowestDotOrDash = 12;     // rows; lower ones are known by their shape
constexpr double WholeGlyphInk = 0.9;   // a glyph that has lost more than the rest is broken
constexpr double WholeGlyphSize = 0.85; // one that is smaller or in more pieces is beyond reading
constexpr size_t MostPieces = 3;

constexpr std::u32string_view SmallLetters = U"etaoinsrhldcumfpgwybvkxjqzß", Capitals = U"ABCDEFGHIJKLMNOPQRSTUVWXYZ",
                              Figures = U"0123456789", Signs = U",'’.-–!:;?()/=#&";
constexpr std::u32string_view Accents = U"^~*+<>";

// Characters with the same label form one class: the comma and both apostrophes are sa, and the
// figure 0 shares o with the letter. The # shares sh with the sharps that PaintText adds.
const std::map<char32_t, const char*> SpecialLabels = {
    {U'0', "o"},  {U'ß', "gs"}, {U',', "sa"}, {U'\'', "sa"}, {U'’', "sa"}, {U'.', "sd"},
    {U'-', "sm"}, {U'–', "sm"}, {U'!', "se"}, {U':', "si"},  {U';', "sj"}, {U'?', "sq"},
    {U'(', "sl"}, {U')', "sr"}, {U'/', "ss"}, {U'=', "st"},  {U'#', "sh"}, {U'&', "sn"},
};

// The music font has its symbols from U+F000 on.
constexpr char32_t MusicCodes = 0xF000, Sharp = 'r', Flat = 't', FilledHead = 'M', OpenHead = 'O', FlagUp = 'F';
constexpr std::string_view LooseSymbols =
    "DMO>@FGTUdefgvsuopqQSwx";              // heads, notes, flags, rests, naturals, clefs, marks
constexpr double StaffSpace = 300.0 / 1760; // in its ems
constexpr const char* AccidentalsFonts[] = {
    "/usr/share/fonts/truetype/dejavu/DejaVuSans.ttf",
    "/usr/share/fonts/truetype/dejavu/DejaVuSerif.ttf",
    "/usr/share/fonts/truetype/freefont/FreeSans.ttf",
    "/usr/share/fonts/truetype/freefont/FreeSerif.ttf",
};

// In the order of their characters, from U+FB00 on
constexpr std::u32string_view JoinedLetters[] = {U"ff", U"fi", U"fl", U"ffi", U"ffl", U"ft"};
constexpr char32_t FirstLigature = 0xFB00;
// The first five of JoinedLetters have a character of their own in Unicode, in this order. The
// last, ft, has not, so it is put together from its letters.
constexpr size_t LigatureCount = 5;
/// Roots of chords that their flat or sharp touches, the triangle of a major seventh, and the crossed out circle of a
/// half-diminished one
constexpr const char* JoinedChordSigns[] = {"A%", "B%", "D%", "E%", "G%", "C#", "F#", "G#"};
constexpr char MajorSeventh[] = "maj7", HalfDiminished[] = "m7b5";
constexpr char32_t CrossedCircle = U'ø';

// This leaves out k, x, j, q, z and ß.
constexpr size_t CommonLetterCount = 21; // of SmallLetters, which are ordered by how common they are

bool IsIn(std::u32string_view characters, char32_t character) { return characters.find(character) != characters.npos; }

const Outline& GlyphOf(const std::string& font, char32_t character)
{
    const Outline* outline = CharacterOutline(font, character);
    // A font without the character ends the whole run: the exception passes through the worker's
    // future in InParallel to the caller.
    if (!outline)
        throw std::runtime_error(font + " lacks the character " + std::to_string(character));
    return *outline;
}

const Outline& MusicGlyph(char32_t code) { return GlyphOf(MUSIC_FONT, MusicCodes + code); }

std::string LabelOf(char32_t character, const Face& face)
{
    if (const auto special = SpecialLabels.find(character); special != SpecialLabels.end())
        return special->second;
    if (character == U'I' && !face.serifs)
        return "l";
    if (IsIn(U"COPSUVWXZ", character))
        return {char(character - U'A' + 'a')};
    return IsIn(Capitals, character) ? std::string{'_', char(character)} : std::string{char(character)};
}

/// Old-style figures, which are as high as small letters, are not learned.
bool HasLiningFigures(const Face& face)
{
    return GlyphOf(face.file, U'1').box.Height() > 0.85 * GlyphOf(face.file, U'H').box.Height();
}

/// Paints the samples of one face.
class Painter
{
public:
    // The inverted seed gives the second source other numbers than the first, which still follow
    // from the seed alone.
    Painter(const Face& face, uint32_t seed) : face(face), random(seed), chanceOfChordSigns(~seed) {}

    // The calls share one random source, so a new one in the middle would change the samples
    // painted after it. What should leave them as they are belongs in PaintMoreJoinedGlyphs.
    void PaintText(int newSize)
    {
        size = newSize;
        for (std::u32string_view group : {SmallLetters, Capitals, HasLiningFigures(face) ? Figures : U"", Signs})
            for (char32_t character : group)
                PaintCharacter(character, group == SmallLetters || group == Capitals);
        PaintAccidental("sf", Accidental(Flat, U'♭'));
        PaintAccidental("sh", Accidental(Sharp, U'♯'));
        for (size_t i = 0; i < LigatureCount; ++i)
            PaintJoinedLetters(i);
        PaintJoinedSign(JoinedChordSigns[0]);
        for (int i = 0; i < 4; ++i)
            PaintTouchingLetters();
        PaintHalfLetter();
        for (int i = 0; i < 2; ++i)
            PaintCrackedLetter();
        PaintAccent();
        for (int i = 0; i < 8; ++i)
            PaintMusic();
        PaintMoreJoinedGlyphs();
    }

    void PaintFrets(int newSize)
    {
        size = newSize;
        for (char32_t digit : Figures) {
            Print print(size, random);
            print.Add(GlyphOf(face.file, digit));
            AddOnLine(print, {char(digit)});
        }
        Print print(size, random);
        // Besides the ten digits, a call tries one thing that must not be read as a digit: a
        // notehead, or two figures side by side such as 12.
        if (random.Chance(0.5)) {
            print.Add(MusicGlyph(random.Chance(0.5) ? FilledHead : OpenHead), {}, 3);
            AddOnLine(print, MusicScrap);
        }
        else {
            const Outline& tens = GlyphOf(face.file, random.Chance(0.8) ? U'1' : U'2');
            print.Add(tens);
            print.Add(GlyphOf(face.file, random.Pick(Figures)), {tens.advance, 0});
            AddOnLine(print, BrokenText);
        }
    }

    Samples samples;

private:
    /// With a chance of their own: so they leave all other samples as they are.
    void PaintMoreJoinedGlyphs()
    {
        // A Print keeps a reference to the member random, so swapping the contents is enough to
        // make everything below draw from the other source. The swap at the end gives the first
        // source back as it was.
        std::swap(random, chanceOfChordSigns);
        for (size_t i = 1; i < std::size(JoinedChordSigns); ++i)
            PaintJoinedSign(JoinedChordSigns[i]);
        PaintTriangle();
        PaintCrossedCircle();
        for (size_t i = LigatureCount; i < std::size(JoinedLetters); ++i)
            PaintJoinedLetters(i);
        std::swap(random, chanceOfChordSigns);
    }

    void PaintCharacter(char32_t character, bool isLetter)
    {
        const std::string label = LabelOf(character, face);
        const bool isDotOrDash = label == "sd" || label == "sm"; // high enough only in very large print
        // Sizes from 22 to 110 become 112 to 200 for these two. The sample and the size check
        // below still go by the smaller number, which makes that check looser for them.
        Print print(isDotOrDash ? 90 + size : size, random);
        // Faces that are held out keep the shapes of their font here, so that reading is measured
        // on real letters.
        if (!face.heldOut && random.Chance(0.5))
            print.AddRedrawn(GlyphOf(face.file, character));
        else
            print.Add(GlyphOf(face.file, character));
        const CImage scan = print.Scan();
        const CRect box = InkBox(scan);
        if (isDotOrDash && box.Height() < LowestDotOrDash)
            return;

        // Pieces that the blob finder leaves apart are later read together from the page.
        const CBlob blob = LargestBlob(scan);
        const Box& glyph = print.Extent();
        // The ink has to reach 85 % of what the outline promises, with two columns of grace in its
        // width. At 40 pixels, a glyph 0.5 ems wide needs 0.85 x 40 x 0.5 - 2 = 15 columns.
        if (box.Height() < WholeGlyphSize * size * glyph.Height() ||
            box.Width() < WholeGlyphSize * size * glyph.Width() - 2)
            return;
        // The largest blob will do if it lacks at most one row of the height and holds 90 % of the
        // ink. Otherwise the whole box of the ink is taken, as long as it falls into no more than
        // three pieces.
        if (blob.height >= box.Height() - 1 && blob.pixelCount >= WholeGlyphInk * CountInk(scan, box))
            Add(blob.image, label, isLetter);
        else if (CImage pieces = scan.GetSubImage(box); ExtractBlobs(pieces).size() <= MostPieces)
            Add(std::make_shared<CImage>(scan.GetSubImage(box)), label, isLetter);
    }

    void PaintAccidental(const char* label, const Outline& sign)
    {
        Print print(size, random);
        // Dividing by the height of the sign makes it 0.7 to 1 em high, whichever font it comes
        // from.
        print.Add(sign, {}, random.Between(0.7, 1) / sign.box.Height());
        Add(LargestBlob(print.Scan()).image, label);
    }

    const Outline& Accidental(char32_t code, char32_t character)
    {
        return random.Chance(0.5) ? MusicGlyph(code) : GlyphOf(random.Pick(AccidentalsFonts), character);
    }

    /// As the font has them, or set so close that they touch.
    void PaintJoinedLetters(size_t index)
    {
        const std::u32string_view letters = JoinedLetters[index];
        Print print(size, random);
        const Outline* const own =
            index < LigatureCount ? CharacterOutline(face.file, FirstLigature + char32_t(index)) : nullptr;
        if (own != nullptr && random.Chance(0.7)) {
            print.Add(*own);
        }
        else {
            double x = 0;
            const double overlap = random.Between(0, 0.02);
            for (const char32_t letter : letters) {
                const Outline& glyph = GlyphOf(face.file, letter);
                // After each step x is where the ink so far ends, and the next letter's ink begins
                // a little before that. If an f ends at 0.3, a second one whose ink starts at 0.02
                // goes to 0.27 with an overlap of 0.01. Testing x as well keeps the second f of ff
                // from being taken for the first.
                x = letter == letters[0] && x == 0 ? 0 : x - glyph.box.left - overlap;
                print.Add(glyph, {x, 0});
                x += glyph.box.right;
            }
        }
        AddIfWhole(print, {letters.begin(), letters.end()});
    }

    void PaintJoinedSign(const std::string& letters)
    {
        const bool isFlat = letters[1] == '%';
        const Outline& letter = GlyphOf(face.file, char32_t(letters[0]));
        const Outline& sign = isFlat ? Accidental(Flat, U'♭') : Accidental(Sharp, U'♯');
        const double scale = letter.box.Height() * random.Between(1, isFlat ? 1.2 : 1.4) / sign.box.Height();
        // The ink of the sign begins 0.01 to 0.05 ems before that of the letter ends, so that the
        // two can touch.
        const double x = letter.box.right - scale * sign.box.left - random.Between(0.01, 0.05);
        // The y axis points down. A flat stands on the same line as the letter, while a sharp
        // sinks by half of its extra height and so juts out equally above and below: one of 0.9
        // beside a letter of 0.7 sinks by 0.1.
        const double sink = isFlat ? 0 : (scale * sign.box.Height() - letter.box.Height()) / 2;
        Print print(size, random);
        print.Add(letter);
        print.Add(sign, {x, sink - scale * sign.box.bottom + random.Between(0, 0.02)}, scale);
        AddIfWhole(print, letters);
    }

    void PaintTriangle()
    {
        const double width = random.Between(0.55, 0.8), height = width * random.Between(0.8, 1);
        const double line = random.Between(0.03, 0.08);
        Print print(size, random);
        // A foot and two slanting sides. They overlap in the corners, so that the ink hangs
        // together as the single blob that AddIfWhole asks for.
        print.Add(Outline::Polygon({{0, 0}, {width, 0}, {width, -line}, {0, -line}}));
        print.Add(
            Outline::Polygon({{0, 0}, {line, 0}, {width / 2 + line / 2, -height}, {width / 2 - line / 2, -height}}));
        print.Add(Outline::Polygon(
            {{width - line, 0}, {width, 0}, {width / 2 + line / 2, -height}, {width / 2 - line / 2, -height}}));
        AddIfWhole(print, MajorSeventh);
    }

    /// It stands raised, smaller than letters do.
    void PaintCrossedCircle()
    {
        // A face without this character is passed over, where GlyphOf would throw.
        if (const Outline* const circle = CharacterOutline(face.file, CrossedCircle)) {
            Print print(size, random);
            print.AddRedrawn(*circle);
            AddIfWhole(print, HalfDiminished);
        }
    }

    // Shapes that were meant to touch may still come apart in the scan. So the largest blob has to
    // span more than 85 % of the width and hold 90 % of the ink; otherwise nothing is added.
    void AddIfWhole(const Print& print, const std::string& label)
    {
        const CImage scan = print.Scan();
        const CBlob blob = LargestBlob(scan);
        if (blob.width > WholeGlyphSize * size * print.Extent().Width() &&
            blob.pixelCount >= WholeGlyphInk * CountInk(scan, InkBox(scan)))
            Add(blob.image, label);
    }

    void PaintTouchingLetters()
    {
        static constexpr std::u32string_view Usual[] = {U"rn", U"ll", U"tt"};
        std::u32string pair(random.Pick(Usual));
        // Four times in five the usual pair gives way to two common letters, the first of which is
        // now and then a capital.
        if (random.Chance(0.8)) {
            pair[0] = random.Pick(random.Chance(0.2) ? Capitals : SmallLetters.substr(0, CommonLetterCount));
            pair[1] = random.Pick(SmallLetters.substr(0, CommonLetterCount));
        }
        const Outline &first = GlyphOf(face.file, pair[0]), &second = GlyphOf(face.file, pair[1]);
        Print print(size, random);
        print.Add(first);
        // Boxes of slanted letters can overlap before their ink meets, so italic ones may be
        // pushed closer together.
        print.Add(second, {first.box.right - second.box.left - random.Between(0, face.italic ? 0.1 : 0.03), 0});
        // Chance can bring up a pair with a class of its own, such as f and i. It then gets that
        // label, as the same shape must not be learned as broken too.
        AddIfWhole(print, std::find(std::begin(JoinedLetters), std::end(JoinedLetters), pair) == std::end(JoinedLetters)
                              ? BrokenText
                              : std::string(pair.begin(), pair.end()));
    }

    void PaintHalfLetter()
    {
        Print print(size, random);
        print.Add(GlyphOf(face.file, random.Pick(std::u32string_view(U"aegswxzABEKMNRSW"))));
        const CImage scan = print.Scan();
        // One side of the box moves to the middle of the ink, which leaves the left or the right
        // half.
        CRect half = InkBox(scan);
        (random.Chance(0.5) ? half.left : half.right) = half.Center().x;
        if (!half.IsEmpty())
            Add(std::make_shared<CImage>(scan.GetSubImage(half)), BrokenText);
    }

    /// Its pieces have to be rejected, so that they are tried together.
    void PaintCrackedLetter()
    {
        Print print(size, random);
        print.Add(GlyphOf(face.file, random.Pick(std::u32string_view(U"mnuadoe"))));
        CImage scan = print.Scan();
        const CRect box = InkBox(scan);
        // Clears one column over the full height, somewhere in the middle third or so of the
        // letter.
        SetImageBits(scan.GetImage(), box.left + int(box.Width() * random.Between(0.35, 0.65)), 0, 1, scan.Height(),
                     false);
        // Of a letter 30 wide and 20 high, this keeps pieces of more than 10 rows and fewer than
        // 20 columns. A wider one has hardly been parted by the crack, and a lower one is a mere
        // splinter.
        for (const CBlob& piece : ExtractBlobs(scan))
            if (2 * piece.height > box.Height() && 3 * piece.width < 2 * box.Width())
                Add(piece.image, BrokenText);
    }

    void PaintAccent()
    {
        Print print(size, random);
        print.Add(GlyphOf(face.file, random.Pick(Accents)));
        // Accents have no class of their own here, so they are labelled as something to reject.
        Add(LargestBlob(print.Scan()).image, BrokenText);
    }

    /// What stands between the staves without touching them.
    void PaintMusic()
    {
        const double s = StaffSpace, thickness = s * random.Between(0.09, 0.16);
        // Dividing by the staff space makes that space 13 to 26 pixels high, which is an em of
        // about 76 to 153 pixels.
        Print print(random.Between(13, 26) / s, random);
        // The four built shapes come up once in ten each, and the remaining six in ten are loose
        // symbols from the font.
        switch (random.Below(10)) {
        case 0: { // a slur
            const double length = s * random.Between(2, 12), rise = length * random.Between(-0.3, 0.3);
            const double side = random.Chance(0.5) ? 1 : -1, height = side * s * random.Between(0.4, 1.4);
            print.Add(Outline::Crescent({0, 0}, {length, rise}, height, 2 * thickness));
            break;
        }
        case 1: { // a beam with its stems
            const double length = s * random.Between(1.2, 6), rise = length * random.Between(-0.2, 0.2);
            const double stem = s * random.Between(-3, 3);
            print.Add(Outline::Polygon({{0, 0}, {length, rise}, {length, rise + s / 2}, {0, s / 2}}));
            print.AddBar({0, 0, thickness, stem});
            print.AddBar({length - thickness, rise, length, stem});
            break;
        }
        case 2: { // a piece of a barline with the stumps of staff lines
            const int lines = random.Whole(2, 5);
            const double reach = s * random.Between(0.4, 2), left = random.Chance(0.5) ? -reach : 0;
            print.AddBar({0, 0, 1.5 * thickness, (lines - 1) * s});
            for (int line = 0; line < lines; ++line)
                print.AddBar({left, line * s, reach, line * s + thickness});
            break;
        }
        case 3: { // a note on a ledger line
            const Outline& head = MusicGlyph(random.Chance(0.6) ? FilledHead : OpenHead);
            // The stem overlaps the right edge of the head by its own thickness and is three and a
            // half spaces long, as is usual in print.
            const double y = head.box.Centre().y, stem = head.box.right - thickness;
            print.Add(head);
            print.AddBar({head.box.left - s / 3, y - thickness, head.box.right + s / 3, y + thickness});
            print.AddBar({stem, y - 3.5 * s, stem + thickness, y});
            if (random.Chance(0.4))
                print.Add(MusicGlyph(FlagUp), {stem, y - 3.5 * s - MusicGlyph(FlagUp).box.top});
            break;
        }
        default:
            print.Add(MusicGlyph(random.Pick(LooseSymbols)));
        }
        const CBlob scrap = LargestBlob(print.Scan());
        Add(scrap.image, MusicScrap);

        // What is wide and rejected is cut up and tried again.
        if (const int width = random.Whole(8, 30); scrap.width >= 2 * width) {
            // The scrap is at least twice as wide as the slice, so there is room to choose: 20
            // columns out of 50 start somewhere in the first 30.
            const int left = random.Below(scrap.width - width);
            Add(std::make_shared<CImage>(scrap.image->GetSubImage({left, 0, left + width, scrap.height})), MusicScrap);
        }
    }

    /// The box is a little off, as those of the tablature reader are.
    void AddOnLine(Print& print, const std::string& label)
    {
        // A copy, because Extent returns a reference and the bars added below would widen the box
        // behind it.
        const Box glyph = print.Extent();
        if (random.Chance(0.6)) {
            // The line is at least one pixel thick and at most a tenth of the size, up to four: 1
            // to 2 pixels at size 20. Pixel turns this into ems.
            const double half = print.Pixel() * random.Between(1, std::min(4.0, size / 10.0)) / 2;
            const double y = glyph.Centre().y + glyph.Height() * random.Between(-0.06, 0.06);
            // Without a gap the two bars meet and the line runs through the glyph. Otherwise they
            // stop at its sides or up to 0.12 ems away.
            const double gap = random.Chance(0.5) ? glyph.Width() / 2 + random.Between(0, 0.12) : 0;
            print.AddBar({glyph.left - 0.5, y - half, glyph.Centre().x - gap, y + half});
            print.AddBar({glyph.Centre().x + gap, y - half, glyph.right + 0.5, y + half});
        }
        const int most = random.Whole(0, 3);
        // Asked for after the bars are in, since they widen the extent and with it shift the place
        // of the glyph in the scan. The sides then move outwards by at most 3 pixels, less than
        // the margin of 8 that Print leaves.
        CRect box = print.InScan(glyph);
        for (int32_t* side : {&box.left, &box.top})
            *side -= random.Whole(0, most);
        for (int32_t* side : {&box.right, &box.bottom})
            *side += random.Whole(0, most);
        Add(std::make_shared<CImage>(print.Scan().GetSubImage(box)), label);
    }

    static CBlob LargestBlob(const CImage& scan)
    {
        BlobLineFinder finder;
        finder.SetImage(scan.GetSubImage({}));
        finder.Run();
        CBlob largest;
        // Among blobs of equal ink the first one found stays.
        for (const BlobLine& line : finder.Lines())
            for (const CBlob& blob : line)
                if (blob.pixelCount > largest.pixelCount)
                    largest = blob;
        return largest;
    }

    void Add(const std::shared_ptr<const CImage>& image, const std::string& label, bool isLetter = false)
    {
        // A scan in which LargestBlob found nothing has no image to offer.
        if (!image)
            return;
        picture.Attach(image.get(), {0, 0, image->Width(), image->Height()}, 0, 0);
        // Both rows belong to the picture, hence the 1. What is too low is dropped silently, so a
        // Paint method may well add nothing.
        if (picture.Bottom() - picture.Top() + 1 < LowestGlyph)
            return;
        extractor.SetPicture(&picture);
        extractor.Compute();
        CVector features(GlyphFeatureExtractor::FeatureCount);
        int width = 0, height = 0;
        extractor.BuildFeatureVector(features.Size(), features, width, height);

        // The sample points to the face and does not copy it, so the list of faces has to outlive
        // the samples.
        Sample& sample = samples.emplace_back(Sample{{}, label, &face, size, isLetter, image});
        for (int i = 0; i < features.Size(); ++i)
            sample.features[i] = int16_t(features.GetAt(i));
    }

    const Face& face;
    Random random, chanceOfChordSigns;
    int size = 0;
    CNormalizedPictureInterface picture;
    GlyphFeatureExtractor extractor;
};

/// Of samples with the same features one stays: the one with the commonest label.
void RemoveDoubles(Samples& samples)
{
    // A single small letter ranks by its place in SmallLetters: e is 0, t is 1. Other labels get
    // npos, the largest value, and so lose to such a letter. On a tie the earlier sample stays.
    const auto rarity = [](const Sample& sample) {
        return sample.label.size() == 1 ? SmallLetters.find(sample.label[0]) : SmallLetters.npos;
    };
    // Maps features to an index in kept. The size before the push is the index that a new sample
    // is about to get, and a commoner one later takes over the same place.
    std::map<decltype(Sample::features), size_t> places;
    Samples kept;
    for (Sample& sample : samples) {
        const auto [known, isNew] = places.try_emplace(sample.features, kept.size());
        if (isNew)
            kept.push_back(std::move(sample));
        else if (rarity(sample) < rarity(kept[known->second]))
            kept[known->second] = std::move(sample);
    }
    samples = std::move(kept);
}

/// Each face has its own chance, so that the number of threads does not matter.
template <class Paint>
Samples PaintAllFaces(int rounds, uint32_t seed, Paint paint)
{
    Samples all;
    for (Samples& samples : InParallel(TextFaces().size(), [&](size_t index) {
             const Face& face = TextFaces()[index];
             // Seed 1 gives the faces 1000, 1001 and so on, seed 2 starts at 2000. The two do not
             // meet as long as there are no more than a thousand faces.
             Painter painter(face, seed * 1000 + uint32_t(index));
             // The weight multiplies the rounds: with 4 rounds a face of weight 2 is painted 8
             // times.
             for (int round = 0; round < rounds * face.weight; ++round)
                 paint(painter, face);
             return std::move(painter.samples);
         }))
        std::move(samples.begin(), samples.end(), std::back_inserter(all));
    // Done once for all faces, as two of them can yield the same features. Which double stays
    // depends on the order, and InParallel returns the results in the order of the faces,
    // whichever worker ends first.
    RemoveDoubles(all);
    return all;
}

} // namespace

bool Sample::IsJoined() const
{
    return label == MajorSeventh || label == HalfDiminished ||
           std::find(std::begin(JoinedChordSigns), std::end(JoinedChordSigns), label) != std::end(JoinedChordSigns) ||
           std::any_of(std::begin(JoinedLetters), std::end(JoinedLetters), [&](auto letters) {
               // The label has narrow characters and the letters wide ones, so they are compared
               // one by one, lengths included. This works because these letters are plain ASCII.
               return std::equal(label.begin(), label.end(), letters.begin(), letters.end());
           });
}

CVector Sample::Vector() const
{
    CVector vector(int(features.size()));
    for (int i = 0; i < vector.Size(); ++i)
        vector.SetAt(i, features[i]);
    return vector;
}

Samples PaintCharacters(int rounds, uint32_t seed, bool onlyHeldOut)
{
    // Faces that are left out still take up their index, so a held-out face has the same seed and
    // is painted alike with onlyHeldOut or without.
    return PaintAllFaces(rounds, seed, [&](Painter& painter, const Face& face) {
        if (face.heldOut || !onlyHeldOut)
            for (int size : TextSizes)
                painter.PaintText(size);
    });
}

Samples PaintDigits(int rounds, uint32_t seed)
{
    return PaintAllFaces(rounds, seed, [](Painter& painter, const Face& face) {
        if (!face.italic && HasLiningFigures(face))
            for (int size : FretSizes)
                painter.PaintFrets(size);
    });
}

} // namespace vx::training
