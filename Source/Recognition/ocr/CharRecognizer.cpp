/*
 * Reads the glyph in a box of an image and collects the symbols from left to right. RecognizeGroup
 * and RecognizeDigit have workList filled by RecognizeBox and RecognizeDigitBox, and PlaceResults
 * copies it into the results or puts one rejected symbol in its stead. A character is tried by
 * shape, then by the classifiers, then on the reference image, and at last in parts. The steps
 * share members such as picture, features and classified, which the next box overwrites. Boxes of
 * groups are in the coordinates of the reference image, while those given to the queries, and
 * those in the results, are shifted by offset.
 */
#include "Recognition/ocr/CharRecognizer.h"

#include "Recognition/ocr/Blob.h"
#include "Recognition/ocr/DigitClassifier.h"
#include "Recognition/ocr/SignShapes.h"
#include "Recognition/ocr/Umlauts.h"

#include <algorithm>
#include <cstdlib>
#include <utility>
#include <vector>

namespace vx {

namespace {

// In pixels
constexpr int LowestBox = 2, WidestBox = 350;
constexpr int SmallGlyph = 12;      // a lower one may be a dot or a dash, which need no classifier
constexpr int LowestClassified = 7; // a lower one has no shape to speak of
constexpr int NarrowestSplitBox = 15, NarrowestPart = 3;

// A dash 2 rows high therefore needs 6 columns.
constexpr int ThinDash = 2, ShortestThinDash = 3; // a shorter one is a speck

constexpr double LeastFill = 0.8; // of a dot or a dash, by the area inside its rim
constexpr double SlimmestDot = 0.8, FlattestDot = 1.2, ShortestDash = 1.5, SlimmestSplitBox = 0.5; // width to height
constexpr double BrokenGlyphInk = 0.95; // of all ink in its box; a glyph with less may have lost a piece
constexpr int MostCharactersInGroup = 6;

// NoGlyph lies below the scores of real readings and tells that nothing was placed in the results.
constexpr double Rejection = 0, WeakScore = 0.25, LeastGroupScore = 0.5, FullScore = 1, NoGlyph = -1;

// The two strings go together by position: "q" is at index 11 of the first and "?" at index 11 of
// the second. A change to one needs the same change to the other.
constexpr std::string_view SignLetters = "acdefhijlmnqrst", Signs = "',.!%#:;(-&?)/="; // "%" stands for a flat

// Marks that a stray stroke easily resembles count little, so that a glyph cut into such pieces
// fails LeastGroupScore.
double ScoreOf(const SymbolResult& result) { return result.Recognized.FindAnyOf(".-=_/") >= 0 ? WeakScore : FullScore; }

bool IsGroupAccepted(int count, double score)
{
    // A single character passes whatever its score, even a rejected one, and PlaceResults keeps
    // its details. A count of 0 depends on the score, so a box that was refused with 0 fails.
    return count == 1 || (count <= MostCharactersInGroup && score >= LeastGroupScore);
}

double Reject(SymbolResult& result)
{
    result.Recognized = RejectMark;
    result.Alternative.Clear();
    return Rejection;
}

SymbolResult Accepted(const CRect& box, const CString& text, const CString& alternative)
{
    return {box, text, alternative, SymbolGroup::Recognized};
}

CString DigitText(int digit) { return {DigitChar(digit), 1}; }

CSize SizeOf(const CPictureInterface& picture)
{
    return {picture.Right() - picture.Left() + 1, picture.Bottom() - picture.Top() + 1};
}

/// The picture's ink, less that of a rim of this width, by the area inside a rim of one pixel.
double FillOf(const CPictureInterface& picture, int rim)
{
    const auto [width, height] = SizeOf(picture);
    // Such a picture is all rim, and the area to divide by would be 0.
    if (width <= 2 || height <= 2)
        return 0;
    int ink = 0;
    for (int y = rim; y < height - rim; ++y)
        for (int x = rim; x < width - rim; ++x)
            ink += picture.GetPixel(x, y) == 1;
    // A rim of 0 counts the outer pixels too, while the area stays the inner one, so the value can
    // exceed 1: a full bar of 12 by 4 gives 48 / 20 = 2.4.
    return double(ink) / ((width - 2) * (height - 2));
}

/// A glyph with all of its rows
class WholePicture : public CPictureInterface
{
public:
    WholePicture(const CImage& image, const CRect& box, CPoint origin)
    {
        // The box gives only the size; origin says where the glyph lies in the image.
        // AttachPicture, by contrast, cuts rows off.
        SetRectangle(&image, origin.x, origin.y, box.Width(), box.Height());
    }
};

const CSVM& BuiltInTree()
{
    // Built at the first call and kept for later recognizers.
    static const CSVM tree = BuildSvmTree(BuiltInOcrModels());
    return tree;
}

} // namespace

CCharRecognizer::CCharRecognizer() : models(BuiltInOcrModels()), tree(BuiltInTree())
{
    picture.SetNormalized(false);
    // glyphFeatures works through this pointer, so attaching picture to another box is enough for
    // the next measurement.
    glyphFeatures.SetPicture(&picture);
}

void CCharRecognizer::SetReferenceImage(const CImage* image, int x, int y)
{
    // Only the pointer is kept, so the image has to outlive its use here. The offset is the place
    // of its top left corner in the coordinates of the results.
    referenceImage = image;
    offset = {x, y};
}

void CCharRecognizer::ShareReferenceImageOf(const CCharRecognizer& other)
{
    referenceImage = other.referenceImage;
    offset = other.offset;
}

double CCharRecognizer::RecognizeGroup(const CImage& image, const CRect& box, SymbolResult& result, bool allowSplit)
{
    // PlaceResults leaves its symbols in workList, so each group has to start by clearing it.
    workList.clear();
    // Dots that belong to a letter are no glyph of their own; nothing is placed for them.
    if (result.Umlaut == CBlob::UmlautDots)
        return NoGlyph;
    // Read before the recognition, which overwrites the whole of result.
    const bool hasDots = result.Umlaut > 0;
    int count = 0;
    const double score =
        RecognizeBox({image, box, {}}, result, allowSplit ? Attempt::WholeOrInParts : Attempt::Whole, count);
    result.rect = box;
    if (hasDots) {
        AddUmlautDots(result.Recognized);
        // The entry made during recognition lacks the dots, so the dotted result replaces it.
        workList = {result};
    }
    PlaceResults(IsGroupAccepted(count, score), result);
    return score;
}

double CCharRecognizer::RecognizeDigit(const CImage& image, const CRect& box, SymbolResult& result)
{
    workList.clear();
    int count = 0;
    const double score = RecognizeDigitBox({image, box, {}}, result, count);
    result.rect = box;
    PlaceResults(IsGroupAccepted(count, score), result);
    return score;
}

CString CCharRecognizer::ReadReference(const CRect& box)
{
    // The text is empty when there is no reference image or the glyph is rejected.
    const auto [result, score] = TryReference(box);
    return score > Rejection ? result.Recognized : CString();
}

SymbolResult CCharRecognizer::ReadPiece(const CRect& box)
{
    auto [piece, score] = TryReference(box);
    piece.rect.Offset(offset);
    // A rejected piece hands on the likeliest class in Alternative, translated from the
    // classifier's label into text, and has no text of its own.
    if (score == Rejection) {
        piece.Recognized = "";
        piece.Alternative = TranslateLabel(std::string_view(piece.Alternative));
    }
    return piece;
}

CString CCharRecognizer::LikeliestAt(const CRect& box)
{
    const SymbolResult result = TryReference(box).first;
    return result.IsRejected() ? TranslateLabel(std::string_view(result.Alternative)) : result.Recognized;
}

std::pair<SymbolResult, double> CCharRecognizer::TryReference(CRect box)
{
    SymbolResult result;
    if (referenceImage == nullptr)
        return {result, Rejection};
    // With an offset of (100, 50), a box that begins at column 110 begins at column 10 of the
    // image.
    box.Offset(-offset.cx, -offset.cy);
    int count = 0;
    // A trial neither turns to the reference image again nor splits the glyph. The image holds
    // more than the glyph, so the origin is the corner of the box; RecognizeGroup passes an image
    // whose glyph begins at its corner.
    const double score = RecognizeBox({*referenceImage, box, box.TopLeft()}, result, Attempt::Trial, count);
    return {result, score};
}

int CCharRecognizer::CountReferenceInk(CRect box) const
{
    box.Offset(-offset.cx, -offset.cy);
    return referenceImage == nullptr ? 0 : CountInk(*referenceImage, box);
}

CRect CCharRecognizer::InkIn(const CRect& box) const
{
    CRect ink;
    for (const CRect& piece : FindOtherInk(box, {}))
        ink.UnionWith(piece);
    // Without ink the box comes back unchanged, so callers do not get an empty one.
    return ink.IsEmpty() ? box : ink;
}

MarkAbove CCharRecognizer::MarkAboveLetter(CRect box) const
{
    box.Offset(-offset.cx, -offset.cy);
    return referenceImage == nullptr ? MarkAbove() : FindMarkAbove(*referenceImage, box);
}

Triangle CCharRecognizer::TriangleAt(CRect box) const
{
    box.Offset(-offset.cx, -offset.cy);
    return referenceImage == nullptr ? Triangle::None : FindTriangle(WholePicture(*referenceImage, box, box.TopLeft()));
}

Ring CCharRecognizer::RingAt(CRect box) const
{
    box.Offset(-offset.cx, -offset.cy);
    return referenceImage == nullptr ? Ring::None : FindRing(WholePicture(*referenceImage, box, box.TopLeft()));
}

bool CCharRecognizer::HasHoleAt(CRect box) const
{
    box.Offset(-offset.cx, -offset.cy);
    return referenceImage != nullptr && HasHole(WholePicture(*referenceImage, box, box.TopLeft()));
}

bool CCharRecognizer::IsCrossAt(CRect box) const
{
    box.Offset(-offset.cx, -offset.cy);
    return referenceImage != nullptr && IsCross(WholePicture(*referenceImage, box, box.TopLeft()));
}

std::vector<CRect> CCharRecognizer::FindOtherInk(CRect box, const std::vector<CRect>& known) const
{
    std::vector<CRect> pieces;
    box.Offset(-offset.cx, -offset.cy);
    // IntersectWith also clips the box to the image, so a box that partly lies outside still gives
    // its inner pieces.
    if (referenceImage == nullptr || !box.IntersectWith({0, 0, referenceImage->Width(), referenceImage->Height()}))
        return pieces;
    CImage ink = referenceImage->GetSubImage(box);
    // The known boxes are in shifted coordinates, so the clipped box goes back to these before
    // they are compared and wiped out.
    box.Offset(offset);
    for (CRect each : known)
        if (each.IntersectWith(box))
            SetImageBits(ink.GetImage(), each.left - box.left, each.top - box.top, each.Width(), each.Height(), false);
    for (const CBlob& blob : ExtractBlobs(ink)) {
        pieces.push_back(blob.Box());
        pieces.back().Offset(box.left, box.top);
    }
    return pieces;
}

/// The count is that of the characters that the group has given so far.
double CCharRecognizer::RecognizeBox(Glyph glyph, SymbolResult& result, Attempt attempt, int& count)
{
    // Tested on all rows, before AttachPicture cuts off those with little ink.
    const bool isPlus = IsPlus(WholePicture(glyph.image, glyph.box, glyph.origin));
    if (!isPlus && !AttachPicture(glyph))
        return Reject(result);
    if (isPlus) { // without its thinner rows it would be a dash
        // Accepted builds a new result without the ink count, so the count is carried across.
        const int ownInk = result.countBlack;
        result = Accepted(glyph.box, "+", "");
        result.countBlack = ownInk;
        if (attempt != Attempt::Trial)
            workList.push_back(result);
        ++count;
        return FullScore;
    }
    // A dot, a dash or a speck ends here; the shape test has then done the counting and listing
    // itself.
    if (const std::optional<double> score = RecognizeByShape(glyph.box, result, count))
        return *score;

    // Classification replaces the result, but RecognizeOnReference compares this count with the
    // ink in the reference image.
    const int ownInk = result.countBlack;
    result = ClassifyCharacter(glyph.box);
    // The shape tests only get a say where the classifier has given up. Alternative still holds an
    // untranslated label here, hence the "_G".
    if (result.IsRejected() && IsSharp(picture))
        result = Accepted(glyph.box, "#", "");
    if (result.IsRejected() && (result.Alternative == "_G" || result.Alternative == "c") && IsC(picture))
        result = Accepted(glyph.box, "c", "");
    result.countBlack = ownInk;
    double score = Rejection;
    if (!result.IsRejected()) {
        score = ScoreOf(result);
        if (count > 0)
            result.Group = SymbolGroup::CutPiece;
    }
    else if (attempt != Attempt::Trial && count == 0 && referenceImage != nullptr) {
        score = RecognizeOnReference(glyph.box, result);
    }

    const int width = glyph.box.Width();
    // A glyph 40 high has to be at least 20 wide to be split. Parts are split again by the same
    // rule until they are narrower than 15 columns, which ends the recursion.
    if (attempt == Attempt::WholeOrInParts && result.IsRejected() && width >= NarrowestSplitBox &&
        width >= SlimmestSplitBox * glyph.box.Height()) {
        // The parts overwrite result, so the guess for the whole glyph is put back after them.
        const CString asWhole = count == 0 ? result.Alternative : CString();
        score = SplitAndRecognize(glyph, result, count);
        if (!asWhole.IsEmpty())
            result.Alternative = asWhole;
        return score;
    }
    // A rejected character counts too, so it pulls down the mean score of its group.
    ++count;
    if (attempt != Attempt::Trial)
        workList.push_back(result);
    return score;
}

double CCharRecognizer::RecognizeOnReference(const CRect& box, SymbolResult& result)
{
    const int ink = CountInk(*referenceImage, box);
    // If the box has 100 ink pixels, a glyph with 95 is taken as whole and one with 94 gets a
    // second reading.
    if (ink * BrokenGlyphInk <= result.countBlack)
        return Rejection;
    // A failed trial has its own guess, which gives way to that of the glyph alone.
    const CString alone = result.Alternative;
    int count = 0;
    const double score = RecognizeBox({*referenceImage, box, box.TopLeft()}, result, Attempt::Trial, count);
    if (score > Rejection)
        result.Group = SymbolGroup::SecondReading;
    else
        result.Alternative = alone;
    result.countBlack = ink;
    return score;
}

/// Answers the mean score of the two parts, by their areas and the characters that they gave.
double CCharRecognizer::SplitAndRecognize(const Glyph& glyph, SymbolResult& result, int& count)
{
    const int width = glyph.box.Width();
    // Has to be found before the parts are read, since reading them attaches picture to other
    // boxes.
    int column = FindSplitColumn(picture);
    // A part of fewer than 3 columns could be no character; the cut then goes through the middle.
    if (column < NarrowestPart || width - column < NarrowestPart)
        column = width / 2;
    Glyph left = glyph, right = glyph;
    // The left part keeps its origin. That of the right one moves along with its box, so both
    // still point at the same pixels.
    left.box.right = right.box.left = glyph.box.left + column;
    right.origin.x += column;

    int leftCount = count, rightCount = count;
    const double leftScore = RecognizeBox(left, result, Attempt::WholeOrInParts, leftCount);
    const double rightScore = RecognizeBox(right, result, Attempt::WholeOrInParts, rightCount);
    count = leftCount + rightCount;
    const int leftWeight = column * leftCount, rightWeight = (width - column) * rightCount;
    // With 10 columns and one character on each side, "r" and "-" give (1 * 10 + 0.25 * 10) / 20 =
    // 0.625, which is accepted, while two dashes give 0.25. A count of 0 would make the weights 0
    // and has to be caught first.
    return count == 0 ? Rejection : (leftScore * leftWeight + rightScore * rightWeight) / (leftWeight + rightWeight);
}

double CCharRecognizer::RecognizeDigitBox(Glyph glyph, SymbolResult& result, int& count)
{
    // A box full of ink has no shape of a digit. It is refused before the shape test, which would
    // take a full bar of 20 by 5 for a dash.
    if (!AttachPicture(glyph) || picture.InkDensity() == 1)
        return Reject(result);
    if (const std::optional<double> score = RecognizeByShape(glyph.box, result, count))
        return *score;

    MeasureFeatures();
    const DigitReading reading = ClassifyDigit(models.digits, features);
    result.Recognized = DigitText(reading.digit);
    // A rejected digit still hands on the best scoring one as its alternative.
    if (reading.digit == DigitReading::None)
        result.Alternative = DigitText(reading.bestScoring);
    else
        workList.push_back(Accepted(glyph.box, result.Recognized, DigitText(reading.runnerUp)));
    return ScoreOf(result);
}

/// False for a box that no character has. Rows that are nearly empty are cut off the glyph, above and below.
bool CCharRecognizer::AttachPicture(Glyph& glyph)
{
    if (glyph.box.Height() < LowestBox || glyph.box.Width() > WidestBox)
        return false;
    picture.Attach(&glyph.image, glyph.box, glyph.origin.x, glyph.origin.y);
    const int wholeHeight = glyph.box.Height();
    // The box and the origin shrink together. A box with rows 100 to 120 and origin 0, whose
    // picture runs from row 2 to row 18, becomes 102 to 119, and lostRows is 3. Columns stay, so
    // split columns still fit.
    glyph.box.top += picture.Top() - glyph.origin.y;
    glyph.box.bottom = glyph.box.top + SizeOf(picture).cy;
    glyph.origin.y = picture.Top();
    lostRows = wholeHeight - glyph.box.Height();
    return true;
}

/// No score for a glyph that has to be classified.
std::optional<double> CCharRecognizer::RecognizeByShape(const CRect& box, SymbolResult& result, int& count)
{
    // The height is that after the cutting of AttachPicture, so that has to run first.
    if (box.Height() >= SmallGlyph)
        return std::nullopt;
    const bool isDot = box.Width() < SmallGlyph && IsDot();
    // Below 7 rows, what is neither dot nor dash is rejected here; from 7 to 11 rows it goes on to
    // the classifier.
    if (!isDot && !IsDash())
        return box.Height() < LowestClassified ? std::optional(Reject(result)) : std::nullopt;
    workList.push_back(isDot ? Accepted(box, ".", ".") : Accepted(box, "-", ""));
    result.Recognized = workList.back().Recognized;
    result.Alternative.Clear();
    ++count;
    return WeakScore;
}

bool CCharRecognizer::IsDot() const
{
    const auto [width, height] = SizeOf(picture);
    const double aspect = double(width) / height;
    // In tiny print one pixel spoils the ratio: 3 by 4 gives 0.75, but passes by the difference of
    // 1.
    const bool isRound = (aspect >= SlimmestDot && aspect <= FlattestDot) || std::abs(width - height) <= 1;
    // The ragged rim is left out. A dot of 6 by 6 needs 13 of its 16 inner pixels.
    return isRound && FillOf(picture, 1) >= LeastFill;
}

bool CCharRecognizer::IsDash() const
{
    const auto [width, height] = SizeOf(picture);
    if (height <= ThinDash) // it has no inside; a plus that has lost its stroke is none
        return width >= ShortestThinDash * height && lostRows <= 1 && picture.InkDensity() >= LeastFill;
    // Here the rim counts as ink, so a bar with uneven edges still passes: one of 12 by 4 needs
    // more than 16 black pixels.
    return width >= ShortestDash * height && FillOf(picture, 0) > LeastFill;
}

void CCharRecognizer::MeasureFeatures()
{
    int width = 0, height = 0;
    glyphFeatures.Compute();
    glyphFeatures.BuildFeatureVector(features.Size(), features, width, height);
    // Returns picture to the state set in the constructor, because IsSharp, IsC and
    // FindSplitColumn read it afterwards.
    picture.SetNormalized(false);
}

const SymbolResult& CCharRecognizer::ClassifyCharacter(const CRect& box)
{
    MeasureFeatures();
    const std::string joined = FindJoinedLetters(models, features);
    // A joined pair counts only if the features lie within the range of its class; otherwise the
    // tree decides as for a single letter.
    const bool isJoined = !joined.empty() && !IsOutsideClassRange(models, features, joined);
    const std::string label = isJoined ? joined : tree.Classify(features);
    classified.rect = box;
    if (label[0] == RejectMark || IsOutsideClassRange(models, features, label)) {
        classified.Group = label[0] == RejectMark ? SymbolGroup::Rejected : SymbolGroup::OutOfRange;
        classified.Recognized = RejectMark;
        // Holds the bare label, without the reject mark if there is one. It stays untranslated, as
        // RecognizeBox compares it with labels.
        classified.Alternative = label.substr(label[0] == RejectMark ? 1 : 0);
        // The answer refers to a member that the next call overwrites, so callers have to copy it.
        return classified;
    }
    classified.Group = SymbolGroup::Recognized;
    classified.Recognized = TranslateLabel(label);
    classified.Alternative.Clear();
    if (label != SharpSLabel)
        classified.iItalic = ClassifyItalic(models.italic, features);
    return classified;
}

void CCharRecognizer::PlaceResults(bool accept, SymbolResult& result)
{
    if (!accept) {
        workList.clear();
        // The pieces are dropped, and one rejected symbol with the box of the whole group takes
        // their place.
        result.Group = SymbolGroup::Rejected;
    }
    if (workList.empty())
        workList.push_back(result);
    for (SymbolResult& symbol : workList) {
        symbol.rect.Offset(offset);
        // A symbol goes behind those with the same left side, which keeps the results sorted as
        // JoinBrokenLetters needs them.
        const auto place = std::find_if(results.symbols.begin(), results.symbols.end(),
                                        [&](const SymbolResult& other) { return other.rect.left > symbol.rect.left; });
        results.symbols.insert(place, symbol);
    }
    // After a split, result holds the text of the last part only, which must not pass for the
    // whole group.
    if (workList.size() > 1)
        result.Recognized = RejectMark;
}

CString TranslateLabel(std::string_view label)
{
    if (label == SharpSLabel)
        return {SharpSByte, 1};
    if (label.size() == 2 && label[0] == '_')
        return {label[1], 1};
    // "sq" becomes "?", while "sb" is no sign and stays as it is, like other joined letters.
    if (label.size() == 2 && label[0] == 's' && SignLetters.find(label[1]) != SignLetters.npos)
        return {Signs[SignLetters.find(label[1])], 1};
    return std::string(label);
}

int FindSplitColumn(const CPictureInterface& picture)
{
    const int width = picture.Right() - picture.Left(), height = picture.Bottom() - picture.Top();
    const auto gapOf = [&](int x) {
        int above = 0, below = 0;
        while (above < height && picture.GetPixel(x, above) == 0)
            ++above;
        while (picture.GetPixel(x, height - 1 - below) == 0)
            ++below;
        return std::max(above, below);
    };
    // The search goes outward from the middle and takes only wider gaps, so a tie goes to the
    // column nearer the middle, and to the right one of two equally near. With a width of 40 it
    // tries columns 11 to 29.
    int best = width / 2, widestGap = gapOf(best);
    for (int distance = 1; distance < width / 4; ++distance)
        for (int x : {width / 2 + distance, width / 2 - distance})
            if (const int gap = gapOf(x); gap > widestGap) {
                widestGap = gap;
                best = x;
            }
    return best;
}

} // namespace vx
