#pragma once

#include "Framework/Core/Geometry.h"
#include "Framework/Core/String.h"

#include <cstdint>

namespace vx {

class CDC;
class IPropertiesOwner;
struct CGuitarChunkData;

/// Draws a chord symbol: its fret diagram, its name or both, on a page and in the controls of dialogs alike. It is
/// made for one drawing; the chord must outlive it.
class CGuitarChordChunkDrawer
{
public:
    /// The scale is that of ScoreDrawContext; the size, in percent, only counts for the diagram. The document's
    /// settings give the font of the name; without any it has its usual looks.
    CGuitarChordChunkDrawer(const CGuitarChunkData& chord, const CString& name, const IPropertiesOwner* document,
                            double scale, int size = 100);

    /// The scale at which a control shows strings so many pixels apart.
    static double ScaleForStringSpacing(double pixels);

    // As 0x00BBGGRR
    uint32_t gridColour = 0;
    uint32_t dotColour = 0;
    uint32_t nameColour = 0;

    // Where the grid lies, in device pixels
    void PlaceOn(int middleX, int bottom);
    void PlaceCentred(CPoint middle);
    void PlaceFromLeft(int firstStringX, int middleY);
    int GetStringCount() const { return strings; }
    int GetStringX(int string) const { return left + string * stringSpacing; }
    int GetFretY(int fret) const { return top + fret * fretSpacing; }

    void Draw(CDC& dc, int appearance = 0) const; ///< A setting::ChordAppearanceChoice.

    /// What stands to the right of a diagram that begins further up the neck. Empty for any other.
    static CString DescribeFirstFret(const CGuitarChunkData& chord);
    static constexpr double FirstFretTextSize = 0.8; ///< Of a small name, at the size of 100 %.

private:
    double ToPixels(int length) const;
    int LineThickness() const;
    double InkX(int string) const;
    double InkYBefore(int fret) const;
    void DrawGrid(CDC& dc) const;
    void DrawMarks(CDC& dc) const;
    void DrawBarre(CDC& dc, int fromString, int toString, int fret) const;
    void DrawFirstFret(CDC& dc) const;
    void DrawName(CDC& dc, int baseline, bool small) const;

    const CGuitarChunkData& chord;
    CString name;
    const IPropertiesOwner* document;
    double scale;
    int size;
    int strings;
    int frets;
    int stringSpacing;
    int fretSpacing;
    int left = 0; ///< Of the first string.
    int top = 0;  ///< Of the nut.
};

} // namespace vx
