#pragma once

#include "Recognition/localisation/LocMgr.h"
#include "Recognition/localisation/StaveParams.h"

#include <array>
#include <string_view>

namespace vx {

/// The moment invariants of a glyph, in thousandths.
using MomentFeatures = std::array<int, 6>;

/// A glyph between the staves, as the managers of single symbols are asked about it.
struct MeasuredGlyph
{
    MeasuredGlyph(const StaveParams& staff, const CRect& box);

    double Width() const { return double(box.Width()) / staff.Space(); } ///< in spaces
    double Height() const { return double(box.Height()) / staff.Space(); }
    double Density() const { return box.IsEmpty() ? 0 : double(blackCount) / (box.Width() * box.Height()); }

    const StaveParams& staff;
    const CRunLengthImage& image;
    CRect box;
    MomentFeatures features{};
    int blackCount = 0;
};

/// The located glyphs of one mark, such as mf, and the test for that mark.
class CSymbol : public CLocMgr
{
public:
    static constexpr int Refused = -1;

    /// How far the glyph's features are from those of the mark; Refused when too far, or when its shape is another.
    int VerifyShape(const MeasuredGlyph& glyph) const;
    int Letters() const { return letters; } ///< a longer text at its place is no misreading of it

protected:
    CSymbol(CLocMgrSet& set, int letters, std::vector<MomentFeatures> references, int maxDistance)
        : CLocMgr(set), letters(letters), references(std::move(references)), maxDistance(maxDistance)
    {}

    virtual bool HasShape(const MeasuredGlyph& glyph) const = 0;

private:
    const int letters;
    const std::vector<MomentFeatures> references; ///< the nearest one counts
    const int maxDistance;
};

// Dynamics (DynamicSymbols.cpp)

class CDynamicSymbol : public CSymbol
{
public:
    static constexpr int ReadByLetters = 1; ///< the value of a mark that no text engine knows better

    struct Kind;
    CDynamicSymbol(CLocMgrSet& set, const Kind& kind);

    const char* Name() const;

private:
    bool HasShape(const MeasuredGlyph& glyph) const override;
    void EmitSymbol(int index, CScoreBuilder& builder, int cursor) override;

    const Kind& kind;
};

/// A manager for each mark that has a test.
struct DynamicSymbols
{
    explicit DynamicSymbols(CLocMgrSet& set);

    CDynamicSymbol* Find(std::string_view letters) const; ///< null when no mark is spelt so

    CDynamicSymbol pp, p, mp, fp, mf, f, ff, sf, sfz;
    CDynamicSymbol ppp, pppp, fff, ffff, fz, sff, sffz, sfp, rf, rfz; ///< known by their letters only
    const std::array<CDynamicSymbol*, 19> all{&pp,   &p,   &mp,   &fp, &mf,  &f,    &ff,  &sf, &sfz, &ppp,
                                              &pppp, &fff, &ffff, &fz, &sff, &sffz, &sfp, &rf, &rfz};
};

// Pedal marks (PedalSymbols.cpp)

class CPedalSymbol : public CSymbol
{
public:
    int NetworkCode() const { return networkCode; } ///< the SymbolCode with which the network must confirm a glyph

protected:
    CPedalSymbol(CLocMgrSet& set, int networkCode, int letters, const MomentFeatures& reference, int maxDistance)
        : CSymbol(set, letters, {reference}, maxDistance), networkCode(networkCode)
    {}

private:
    void EmitSymbol(int index, CScoreBuilder& builder, int cursor) override;

    const int networkCode;
};

class CPedalPed : public CPedalSymbol
{
public:
    explicit CPedalPed(CLocMgrSet& set);

    /// Whether an arc is the curve over the P, also of a sign that touches notes or is not looked for.
    bool HasCurve(const CRect& arc, int space) const;

    /// Whether what was taken for an accidental is the sign's d, which looks like a flat where the sign lies on notes.
    /// The point is the middle of the flat's bowl.
    bool EndsInFlat(CPoint bowl, int space) const;

    /// The same for what is left of the sign when the notes are erased.
    bool LeavesPiece(const CRect& piece, int space) const;

private:
    bool HasShape(const MeasuredGlyph& glyph) const override;
    bool IsSeenFrom(const CRect& middles, int space, int leastWindows) const;
};

class CPedalStar : public CPedalSymbol
{
public:
    explicit CPedalStar(CLocMgrSet& set);

private:
    bool HasShape(const MeasuredGlyph& glyph) const override;
};

} // namespace vx
