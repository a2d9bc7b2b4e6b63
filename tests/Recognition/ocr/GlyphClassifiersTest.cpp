/*
 * Drives the glyph classifiers with models and images that are made so that the result can be
 * worked out by hand. The tests of the SVM tree alter copies of the built-in models until the
 * decisions lead to a chosen leaf, and the digit test turns wanted scores into biases. The
 * recognizer is given drawn blocks, sharps and plus signs, and its findings are read from its list
 * of symbols.
 */
#include "Recognition/ocr/CharRecognizer.h"
#include "Recognition/ocr/DigitClassifier.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <set>

namespace vx {
namespace {

TEST(SvmTree, ReachesEveryClassAndItsLeavesRejectWhatLiesOnTheBorder)
{
    std::set<std::string> texts;
    const CVector features(GlyphFeatureExtractor::FeatureCount);
    for (const auto& [leaf, trained] : BuiltInOcrModels().nodes) {
        // Labels that have a branch are inner nodes; just the leaves are classes.
        if (FindSvmBranch(leaf))
            continue;
        OcrModels models = BuiltInOcrModels();
        std::string_view node = leaf;
        // Going backwards climbs from the leaf to the root in one pass, provided that a parent
        // stands before its children in SvmBranches. A rho of -1 leads to side one and 0 to side
        // two.
        for (auto branch = SvmBranches.rbegin(); branch != SvmBranches.rend(); ++branch)
            if (branch->sideOne == node || branch->sideTwo == node) {
                models.nodes.find(branch->node)->second.rho = branch->sideOne == node ? -1 : 0;
                node = branch->node;
            }
        const CSVM tree = BuildSvmTree(models);
        // The tree was built before this change and has to see it, so models must outlive the
        // tree.
        models.nodes[leaf].rho = -1;
        EXPECT_EQ(tree.Classify(features), leaf);
        // A leaf whose value is exactly on the border rejects the glyph, which shows as a star
        // before the label.
        models.nodes[leaf].rho = 0;
        EXPECT_EQ(tree.Classify(features), "*" + leaf);
        texts.insert(TranslateLabel(leaf).ToStdString());
    }
    std::string all;
    for (const std::string& text : texts)
        all += text;
    // The set drops texts that several leaves share and sorts the rest by their bytes, which is
    // why the section sign comes last.
    EXPECT_EQ(all, "!#%&'()-./123456789:;=?ABDEFGHIJKLMNQRTYabcdefghijklmnopqrstuvwxyz\xA7");
}

TEST(SvmTree, AGlyphMayLeaveTheRangeOfItsClassOnlyALittle)
{
    OcrModels models;
    models.rangeWidths.fill(60);
    models.ranges["a"].highest.fill(10);
    CVector features(GlyphFeatureExtractor::FeatureCount);
    // Nine features that lie one above their highest value of 10 are tolerated; the tenth
    // deviation, at index 182, is too much. The last label has no range in this model and so is
    // not outside.
    for (int i = 0; i < 9; ++i)
        features.SetAt(i, 11);
    EXPECT_FALSE(IsOutsideClassRange(models, features, "a"));
    features.SetAt(182, -1);
    EXPECT_TRUE(IsOutsideClassRange(models, features, "a"));
    EXPECT_FALSE(IsOutsideClassRange(models, features, SharpSLabel));
}

TEST(DigitClassifier, TakesTheBestScoreAboveZeroIfTheProportionsFit)
{
    const auto read = [](std::array<double, 10> scores, int proportion) {
        DigitModel model;
        // A negated score as bias makes the digit score just that. Feature 0 carries the
        // proportion, which must lie from 10 to 20, or up to 99 for the digit 1.
        std::transform(scores.begin(), scores.end(), model.bias.begin(), std::negate());
        model.lowest.fill(10);
        model.highest.fill(20);
        model.highest[1] = 99;
        CVector features(GlyphFeatureExtractor::FeatureCount);
        features.SetAt(0, proportion);
        const DigitReading reading = ClassifyDigit(model, features);
        return std::string{DigitChar(reading.digit), DigitChar(reading.runnerUp), DigitChar(reading.bestScoring)};
    };
    EXPECT_EQ(read({0, -1}, 15), "___");
    EXPECT_EQ(read({0, 1, 0, 0, 0, 0, 0, 2}, 10), "717");
    // Digits 3 and 4 both score 2, and the lower one comes first.
    EXPECT_EQ(read({1, 0, 0, 2, 2}, 20), "343");
    // At 21 the 7 no longer fits, and the runner-up does not replace it although the range of the
    // 1 would allow it.
    EXPECT_EQ(read({0, 1, 0, 0, 0, 0, 0, 2}, 21), "_17");
}

TEST(CharRecognizer, KnowsDotsAndDashesByTheirShapeAndRejectsWhatHasNone)
{
    const struct
    {
        CSize size;
        const char* text;
        double score;
    } cases[] = {
        {{10, 10}, ".", 0.25}, {{30, 8}, "-", 0.25}, {{8, 6}, "*", 0}, {{20, 1}, "*", 0}, {{351, 20}, "*", 0},
    };
    for (const auto& [size, text, score] : cases) {
        CImage block(size.cx, size.cy);
        block.Fill(1);
        CCharRecognizer recognizer;
        // The offset is added to the place of the glyph: 5 and 6 become 105 and 206.
        recognizer.SetReferenceImage(nullptr, 100, 200);
        SymbolResult result;
        EXPECT_EQ(recognizer.RecognizeGroup(block, {{5, 6}, size}, result, true), score) << size.cx;
        ASSERT_EQ(recognizer.results.symbols.size(), 1u);
        const SymbolResult& placed = recognizer.results.symbols[0];
        EXPECT_STREQ(placed.Recognized, text) << size.cx;
        EXPECT_EQ(placed.IsRejected(), score == 0);
        EXPECT_EQ(placed.rect, CRect({105, 206}, size));
    }
}

/// Slim, with strokes of two widths and steep bars, as some music fonts have it
TEST(CharRecognizer, KnowsSharpsThatItWasNotTrainedOn)
{
    CImage sharp(23, 41);
    const auto fill = [&](int x, int y, int width, int height) {
        SetImageBits(sharp.GetImage(), x, y, width, height, true);
    };
    fill(5, 5, 3, 36);
    fill(16, 0, 2, 36);
    // The bars climb by a pixel every three columns, from row 15 at the left to row 8 at the right
    // for the upper one.
    for (int x = 0; x < 23; ++x)
        for (const int y : {8, 24})
            fill(x, y + 7 - x / 3, 1, 4);
    CCharRecognizer recognizer;
    SymbolResult result;
    recognizer.RecognizeGroup(sharp, {{0, 0}, CSize(23, 41)}, result, true);
    ASSERT_EQ(recognizer.results.symbols.size(), 1u);
    EXPECT_STREQ(recognizer.results.symbols[0].Recognized, "#");
}

/// Cut into two, it would be a chord of its own behind the first, and without its stroke a dash.
TEST(CharRecognizer, KnowsTheThinPlusOfAChord)
{
    // The bar is once as thick as the upright stroke and once twice as thick.
    for (const int bar : {2, 4}) {
        CImage plus(20, 20);
        SetImageBits(plus.GetImage(), 9, 0, 2, 20, true);
        SetImageBits(plus.GetImage(), 0, 8, 20, bar, true);
        CCharRecognizer recognizer;
        SymbolResult result;
        recognizer.RecognizeGroup(plus, {{0, 0}, CSize(20, 20)}, result, true);
        ASSERT_EQ(recognizer.results.symbols.size(), 1u);
        EXPECT_STREQ(recognizer.results.symbols[0].Recognized, "+");
    }
}

} // namespace
} // namespace vx
