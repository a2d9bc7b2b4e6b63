/*
 * Draws a guitar chord as a grid of strings and frets with dots, circles, crosses and barres, with
 * or without its name above, or as the name alone. The constructor turns the chord's packed sizes
 * and the scale into whole pixel spacings; one of the Place functions then sets left and top, and
 * Draw uses these, so placing has to come first. Draw picks the parts by the appearance wanted.
 * They share the spacings and the line thickness, through which marks stay centred on the lines as
 * drawn.
 */
#include "Score/Drawing/GuitarChordDrawer.h"

#include "Framework/GDI/DC.h"
#include "Score/Chunks/Signs/GuitarChordChunk.h"
#include "Score/DocumentSettings.h"
#include "Score/Drawing/Ink.h"
#include "Score/Drawing/ScoreFontSet.h"
#include "Score/Layout/SignTable.h"

#include <QObject>
#include <QPainterPath>

#include <algorithm>
#include <cmath>

namespace vx {

namespace {

// In layout units, at the size of 100 %
constexpr int NutThickness = 90;
constexpr int GridLine = 30;
constexpr int DotRadius = 140;
constexpr int MarkRadius = 113; // of the circle of an open string, and of the cross of a muted one
// Measured up to the middle of the sign, whose lower edge is then 272 - 113 = 159 above the top
// line, while the nut reaches up about 75.
constexpr int MarkAboveNut = 272;
constexpr int BarreThickness = 110;

constexpr int UsualStrings = 6;
// Counts the level lines with the nut among them, so 5 lines enclose 4 rows.
constexpr int UsualFrets = 5;
constexpr int LargestSize = 1000;

/// What the diagram shows on one string.
struct StringEntry
{
    // With bits of 0x5193 the string is played at fret 3 and starts a barre at fret 1 that runs to
    // string 5, counted from 0. If both or neither of 0x10 and 0x20 are set, it is neither played
    // nor muted.
    explicit StringEntry(uint16_t bits)
        : fret(bits & 0xF), isPlayed((bits & 0x30) == 0x10), isMuted((bits & 0x30) == 0x20),
          startsBarre((bits & 0x80) != 0), barreFret(bits >> 8 & 0xF), barreEnd(bits >> 12)
    {}

    int fret; ///< 0: open
    bool isPlayed;
    bool isMuted;
    bool startsBarre;
    int barreFret;
    int barreEnd;
};

QPainterPath Circle(QPointF middle, double radius)
{
    QPainterPath circle;
    circle.addEllipse(middle, radius, radius);
    return circle;
}

} // namespace

// A stringsAndRows of 0x65 means 6 strings and 5 lines. ToPixels reads scale and size, so these
// members have to be declared ahead of the two spacings.
CGuitarChordChunkDrawer::CGuitarChordChunkDrawer(const CGuitarChunkData& chord, const CString& name,
                                                 const IPropertiesOwner* document, double scale, int size)
    : chord(chord), name(name), document(document), scale(scale), size(std::clamp(size, 1, LargestSize)),
      strings(chord.stringsAndRows >> 4), frets(chord.stringsAndRows & 0xF),
      stringSpacing(std::max(2, qRound(ToPixels(StringSpacing)))),
      fretSpacing(std::max(2, qRound(ToPixels(FretSpacing))))
{
    if (strings == 0)
        strings = UsualStrings;
    if (frets == 0)
        frets = UsualFrets;
}

double CGuitarChordChunkDrawer::ScaleForStringSpacing(double pixels) { return pixels * 100 / StringSpacing; }

// The scale is pixels per 100 layout units and the size a percentage: 30 units at a scale of 5 and
// a size of 200 give 3 pixels.
double CGuitarChordChunkDrawer::ToPixels(int length) const { return length * scale / 100 * size / 100; }

int CGuitarChordChunkDrawer::LineThickness() const { return std::max(1, int(ToPixels(GridLine))); }

double CGuitarChordChunkDrawer::InkX(int string) const { return MiddleOfLine(GetStringX(string), LineThickness()); }

/// A finger stands halfway between its fret and the one before.
double CGuitarChordChunkDrawer::InkYBefore(int fret) const
{
    return MiddleOfLine(GetFretY(fret), LineThickness()) - fretSpacing / 2.0;
}

void CGuitarChordChunkDrawer::PlaceOn(int middleX, int bottom)
{
    left = middleX - (strings - 1) * stringSpacing / 2;
    top = bottom - (frets - 1) * fretSpacing;
}

void CGuitarChordChunkDrawer::PlaceCentred(CPoint middle)
{
    PlaceOn(middle.x, middle.y + (frets - 1) * fretSpacing / 2);
}

// Placing at x 0 is only for the top; left has to be set afterwards, as PlaceOn overwrites it.
void CGuitarChordChunkDrawer::PlaceFromLeft(int firstStringX, int middleY)
{
    PlaceCentred({0, middleY});
    left = firstStringX;
}

void CGuitarChordChunkDrawer::Draw(CDC& dc, int appearance) const
{
    if (dc.GetPainter() == nullptr)
        return;
    // Each part sets a text colour of its own, so the caller's is put back at the end.
    const ColorRef colourBefore = dc.GetTextColour();
    const bool hasDiagram = chord.stringsAndRows != 0 || chord.strings != decltype(chord.strings)();
    if (!hasDiagram && appearance == setting::FretboardOnly)
        appearance = setting::ChordNameAndFretboard; // or nothing at all would be left of it
    if (hasDiagram && (appearance == setting::ChordNameAndFretboard || appearance == setting::FretboardOnly)) {
        DrawGrid(dc);
        DrawMarks(dc);
        DrawFirstFret(dc);
    }
    if (appearance == setting::ChordNameAndFretboard)
        DrawName(dc, top - 3 * fretSpacing / 2, true);
    else if (appearance == setting::ChordNameOnly)
        DrawName(dc, GetFretY(UsualFrets - 1), false);
    dc.SetTextColour(colourBefore);
}

void CGuitarChordChunkDrawer::DrawGrid(CDC& dc) const
{
    dc.SetTextColour(gridColour);
    Ink ink(dc);
    const int line = LineThickness();
    const int from = left - line / 2;
    const int to = GetStringX(strings - 1) - line / 2 + line;
    // The nut thickens upwards from the lower edge of the top line, so the first row keeps its
    // height: with a line of 3 and a nut of 9 it runs from top - 7 to top + 2.
    const int nutBottom = top - line / 2 + line;
    ink.FillBox(from, nutBottom - std::max(2, qRound(ToPixels(NutThickness))), to, nutBottom);
    for (int fret = 1; fret < frets; ++fret)
        ink.LevelLine(from, to, GetFretY(fret), line);
    for (int string = 0; string < strings; ++string)
        ink.UprightLine(GetStringX(string), top, GetFretY(frets - 1), line);
}

void CGuitarChordChunkDrawer::DrawMarks(CDC& dc) const
{
    dc.SetTextColour(dotColour);
    Ink ink(dc);
    const double radius = ToPixels(MarkRadius);
    const double thickness = std::max(0.8, ToPixels(GridLine));
    for (int string = 0; string < strings; ++string) {
        const StringEntry entry(chord.strings[size_t(string)]);
        const QPointF aboveNut(InkX(string), top - ToPixels(MarkAboveNut));
        if (entry.isPlayed && entry.fret == 0) {
            ink.StrokePath(Circle(aboveNut, radius), thickness);
        }
        else if (entry.isPlayed && entry.fret < frets) {
            // Frets at or beyond the number of lines would lie outside the grid and are not drawn.
            ink.FillPath(Circle({InkX(string), InkYBefore(entry.fret)}, ToPixels(DotRadius)));
        }
        else if (entry.isMuted && entry.fret < frets) {
            for (const QPointF arm : {QPointF(radius, radius), QPointF(radius, -radius)})
                ink.StrokeLine({aboveNut - arm, aboveNut + arm}, thickness);
        }
        if (entry.startsBarre && entry.barreFret < frets)
            DrawBarre(dc, string, std::min(entry.barreEnd, strings - 1), entry.barreFret);
    }
}

void CGuitarChordChunkDrawer::DrawBarre(CDC& dc, int fromString, int toString, int fret) const
{
    if (fromString >= toString)
        return;
    const QPointF start(InkX(fromString), InkYBefore(fret));
    const QPointF end(InkX(toString), start.y());
    const double width = end.x() - start.x();
    // Above the nut it stays flat, to keep clear of the name.
    const double rise = fret == 0 ? fretSpacing / 2.0 : std::max(fretSpacing / 2.0, width / 4);
    // With a width of 60 and rows of 12 the control points rise max(6, 15) = 15, and the arc
    // itself three quarters of that, 11.25.
    Ink(dc).DrawBezier({start, start + QPointF(width / 3, -rise), end + QPointF(-width / 3, -rise), end},
                       std::max(1.5, ToPixels(BarreThickness)));
}

CString CGuitarChordChunkDrawer::DescribeFirstFret(const CGuitarChunkData& chord)
{
    const int firstFret = chord.GetFirstFret();
    return firstFret > 1 ? CString(QObject::tr("%1fr.").arg(firstFret)) : CString();
}

void CGuitarChordChunkDrawer::DrawFirstFret(CDC& dc) const
{
    const CString text = DescribeFirstFret(chord);
    if (text.IsEmpty())
        return;
    dc.SetTextColour(nameColour);
    ScoreFontSet fonts;
    fonts.SetDocument(document);
    // The text beside the grid grows with the diagram's size, while DrawName leaves the size out.
    fonts.SetFontScale(&dc, 0, 0, scale * size / 100 * FirstFretTextSize);
    fonts.PutTextLeft(GetStringX(strings) - stringSpacing / 2.0, GetFretY(1), ScoreFont::SmallChordNames, text);
}

void CGuitarChordChunkDrawer::DrawName(CDC& dc, int baseline, bool small) const
{
    dc.SetTextColour(nameColour);
    ScoreFontSet fonts;
    fonts.SetDocument(document);
    fonts.SetFontScale(&dc, 0, 0, scale);
    fonts.PutChordName((InkX(0) + InkX(strings - 1)) / 2, baseline, name, small);
}

} // namespace vx
