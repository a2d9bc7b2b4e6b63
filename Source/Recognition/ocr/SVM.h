#pragma once

#include "Recognition/ocr/OcrModels.h"

#include <memory>

namespace vx {

// A glyph finds its class by walking down a tree of two-class decisions. An inner node has a number of two figures as
// its name, a leaf the label of its class: "1" to "9", "a" to "z", "_" and a capital, "s" and a letter that stands for
// a sign, and "gs" for the sharp s. The zero and the capitals that look like their small letters have no class.

constexpr char RejectMark = '*';
constexpr std::string_view SharpSLabel = "gs";

/// An inner node, with the nodes that follow a yes and a no.
struct SvmBranch
{
    std::string_view node, sideOne, sideTwo;
};
extern const std::array<SvmBranch, 66> SvmBranches;    ///< the root first, each node before those below it
const SvmBranch* FindSvmBranch(std::string_view node); ///< null for a leaf

/// A node with all that lies below it. The models must outlive it.
class CSVM
{
public:
    CSVM(const OcrModels& models, std::string_view node);

    /// The label of the leaf that the glyph arrives at; behind the reject mark when the leaf does not accept it.
    std::string Classify(const CVector& features) const;

private:
    bool Decide(const CVector& features) const;

    std::string name;
    const SvmModel& model;
    std::unique_ptr<CSVM> sideOne, sideTwo; // null at a leaf
};

CSVM BuildSvmTree(const OcrModels& models);

/// Above 0 for a glyph on the model's first side.
double SvmScore(const SvmModel& model, const CVector& features);

/// The letters of a glyph that has several, such as the "fi" of many fonts; empty for all others. The tree takes such a
/// glyph for a single letter, so this has to be asked first.
std::string FindJoinedLetters(const OcrModels& models, const CVector& features);

/// Whether the glyph is unlike all those that the class was learned from. The sharp s has no such limits.
bool IsOutsideClassRange(const OcrModels& models, const CVector& features, std::string_view label);

bool ClassifyItalic(const ItalicModel& model, const CVector& features);

} // namespace vx
