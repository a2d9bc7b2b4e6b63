#pragma once

namespace vx {

class CPictureInterface;

// The signs of chord symbols that look like each other, or like letters, and are told apart by their strokes. Each test
// is shown the pixels of one glyph.

bool IsSharp(const CPictureInterface& picture);
bool IsPlus(const CPictureInterface& picture);
/// Likewise, however slanted or bent it has been written.
bool IsCross(const CPictureInterface& picture);
/// Whether ink surrounds some white.
bool HasHole(const CPictureInterface& picture);
/// Of a glyph that may be a "C" or a "G": whether it lacks the bar.
bool IsC(const CPictureInterface& picture);

/// That of a major seventh, which looks much like an "A"
enum class Triangle
{
    None, ///< it has the bar of an "A"
    Whole,
    Doubtful, ///< neither the bar nor the base
};

Triangle FindTriangle(const CPictureInterface& picture);
/// A small circle, which a stroke turns into another chord
enum class Ring
{
    None,
    Open,     ///< of a diminished chord
    Uneven,   ///< likewise, but worn: if a reader has seen something else there, it may be right
    Crossed,  ///< of a half-diminished one
    Doubtful, ///< too worn to tell whether it had a stroke
};

Ring FindRing(const CPictureInterface& picture);

} // namespace vx
