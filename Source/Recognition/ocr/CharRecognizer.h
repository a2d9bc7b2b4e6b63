#pragma once

#include "Recognition/detection/NormalizedPictureInterface.h"
#include "Recognition/ocr/MarksAbove.h"
#include "Recognition/ocr/OcrResults.h"
#include "Recognition/ocr/SVM.h"
#include "Recognition/ocr/SignShapes.h"

#include <optional>
#include <utility>

namespace vx {

/// Turns boxes of ink into characters, for one text engine. In all its images ink is set.
///
/// A reading answers a score: 1 for a character, 0.25 for a dot, dash or stroke, which anything may look like, and 0
/// for a rejection.
class CCharRecognizer
{
public:
    CCharRecognizer();
    CCharRecognizer(const CCharRecognizer&) = delete;
    CCharRecognizer& operator=(const CCharRecognizer&) = delete;

    /// The image in which the boxes lie from now on, and where it lies on the page. It may show ink that a glyph has
    /// lost, and stays the caller's.
    void SetReferenceImage(const CImage* image, int x, int y);
    void ShareReferenceImageOf(const CCharRecognizer& other);

    /// Reads the glyph that fills the image as one or more characters, and adds them to the results. The caller gives
    /// the result the glyph's ink and umlaut; it comes back as the character, or as "*" when there were several.
    double RecognizeGroup(const CImage& image, const CRect& box, SymbolResult& result, bool allowSplit);
    /// Likewise as one digit.
    double RecognizeDigit(const CImage& image, const CRect& box, SymbolResult& result);

    // A second look at the reference image, by boxes of the page
    CString ReadReference(const CRect& box); ///< as one character; empty when it is rejected
    /// Likewise, with the rows that it fills. When it is rejected, the Alternative is the one that it is most like.
    SymbolResult ReadPiece(const CRect& box);
    CString LikeliestAt(const CRect& box); ///< the character that it is most like, even if that is rejected
    int CountReferenceInk(CRect box) const;
    CRect InkIn(const CRect& box) const; ///< the box that it fills, or that one if there is none
    MarkAbove MarkAboveLetter(CRect box) const;
    Triangle TriangleAt(CRect box) const; ///< that of what looks like an "A"
    Ring RingAt(CRect box) const;
    bool HasHoleAt(CRect box) const; ///< as a 6 or a 9 has
    bool IsCrossAt(CRect box) const; ///< one stroke and one bar, as a plus, and no sharp
    /// The pieces of ink in a box that lie outside those others.
    std::vector<CRect> FindOtherInk(CRect box, const std::vector<CRect>& known) const;

    OcrResults results; ///< in pixels of the page; the symbols come in ordered by their left edges

private:
    /// A box of the reference image, and where its top left corner is in the image that shows it.
    struct Glyph
    {
        const CImage& image;
        CRect box;
        CPoint origin;
    };
    enum class Attempt
    {
        Trial, // nothing is noted in the work list
        Whole,
        WholeOrInParts,
    };

    std::pair<SymbolResult, double> TryReference(CRect box); ///< with its score
    double RecognizeBox(Glyph glyph, SymbolResult& result, Attempt attempt, int& count);
    double RecognizeOnReference(const CRect& box, SymbolResult& result);
    double SplitAndRecognize(const Glyph& glyph, SymbolResult& result, int& count);
    double RecognizeDigitBox(Glyph glyph, SymbolResult& result, int& count);
    bool AttachPicture(Glyph& glyph);
    std::optional<double> RecognizeByShape(const CRect& box, SymbolResult& result, int& count);
    bool IsDot() const;
    bool IsDash() const;
    void MeasureFeatures();
    const SymbolResult& ClassifyCharacter(const CRect& box);
    void PlaceResults(bool accept, SymbolResult& result);

    const OcrModels& models;
    const CSVM& tree;
    CNormalizedPictureInterface picture; // shows the glyph's own pixels, except while it is measured
    int lostRows = 0;                    // nearly empty ones, which have been cut off the glyph
    GlyphFeatureExtractor glyphFeatures;
    CVector features{GlyphFeatureExtractor::FeatureCount};
    SymbolResult classified; // a glyph whose slant is not asked for keeps that of the one before
    SymbolList workList;     // the characters of the present group
    const CImage* referenceImage = nullptr;
    CSize offset;
};

/// The character that a label of the tree stands for.
CString TranslateLabel(std::string_view label);

/// Where two glyphs that touch are best cut apart: the column near the middle that is white furthest in from the top or
/// the bottom.
int FindSplitColumn(const CPictureInterface& picture);

} // namespace vx
