/*
 * Draws what a recognition pass has found over a picture of the page. PaintPass looks the pass's
 * name up in Painters, turns the page's bits into white and grey pixels, and hands a QPainter on
 * that picture to the function it found. These functions read the recogniser's tables and draw
 * mostly through Mark and Label. Some build on others: PaintSymbols runs PaintSignatures and
 * PaintNotes, and PaintNotes runs PaintStems, so what is painted later lies on top.
 */
#include "Painting.h"

#include "ImageEditor/BitRow.h"
#include "ImageEditor/ToolkitImage.h"
#include "NoteReading.h"

#include <QPainter>

#include <map>

namespace vx {

namespace {

// The colour is a copy, so its alpha can be changed here. At 110 of 255 the fill covers a little
// under half, so the page stays visible beneath it and overlapping marks mix.
void Mark(QPainter& painter, const CRect& rect, QColor colour)
{
    colour.setAlpha(110);
    painter.fillRect(rect.ToQRect(), colour);
}

// In Qt, x and y give the left end of the text's baseline, so the letters stand above y. Callers
// that want text below something must therefore add roughly the height of the font. The pen stays
// changed afterwards, so code that draws lines has to set its own.
void Label(QPainter& painter, int x, int y, const std::string& text, const QColor& colour)
{
    painter.setPen(colour);
    painter.drawText(x, y, QString::fromStdString(text));
}

/// The lines in red, and each system's number at its start.
void PaintStaves(QPainter& painter, const CPageRecognizer& recognizer)
{
    const StaffTable& table = recognizer.Staves();
    painter.setPen(QPen(Qt::red, 2));
    // Each staff line is drawn as a chain from one segment's point to the next, so k starts at 1
    // and a staff with a single segment gets no line.
    for (const StaffRecord& staff : table.staves)
        for (int k = 1; k < staff.segmentCount; ++k)
            for (int i = 0; i < staff.LineCount(); ++i) {
                const StaffSegment &from = staff.segments[k - 1], &to = staff.segments[k];
                painter.drawLine(from.x, from.lineY[i], to.x, to.lineY[i]);
            }
    // The end of a range is one past its last staff: for first 2 and end 5, the blue strip runs
    // from the top of staff 2 to the bottom of staff 4. It is 6 pixels wide and ends where the
    // first staff starts.
    for (const StaffRange& system : table.Systems()) {
        const StaffRecord &first = table[system.first], &last = table[system.end - 1];
        Mark(painter, {first.xStart - 6, first.First().OuterTop(), first.xStart, last.First().OuterBottom()}, Qt::blue);
    }
}

/// Thin lines blue, thick ones red, those with repeat dots green; strokes in the gaps orange.
void PaintStrokes(QPainter& painter, const CPageRecognizer& recognizer)
{
    for (const BarlineRow& row : recognizer.Barlines().inGaps)
        for (const BarlineEntry& stroke : row)
            Mark(painter, {stroke.x0 - 3, stroke.y0, stroke.x1 + 3, stroke.y1}, QColor(255, 140, 0));
    // Strokes are widened by 2 pixels on both sides, so that even a very thin one shows. The dots
    // are tested before the thickness, so a thick stroke with dots comes out green, not red.
    for (const BarlineRow& row : recognizer.Barlines().onStaves)
        for (const BarlineEntry& stroke : row)
            Mark(painter, {stroke.x0 - 2, stroke.y0, stroke.x1 + 2, stroke.y1},
                 stroke.Is(StrokeKind::DotsBefore | StrokeKind::DotsAfter) ? Qt::darkGreen
                 : stroke.Is(StrokeKind::Thick)                            ? Qt::red
                                                                           : Qt::blue);
}

/// Each barline with its style; beside the gaps, what joins the staves there.
void PaintBarlines(QPainter& painter, const CPageRecognizer& recognizer)
{
    // Indexed by a barline's value, which must lie between 0 and 6. Values 0 and 1 give an empty
    // label; 2 gives "double" and 4 gives "start".
    const char* const styleNames[] = {"", "", "double", "final", "start", "end", "end+start"};
    const StaffTable& table = recognizer.Staves();
    const CLocMgrBarline& barlines = recognizer.Symbols().barlines;
    for (int i = 0; i < barlines.GetCount(); ++i) {
        const CLocMgrBarline::Record& barline = barlines.BarlineAt(i);
        // The label's place is counted from the first point of the barline's staff, so start.x is
        // added to rect.left. A markerOnly record is marked with its rectangle as it stands and
        // gets no style name.
        const StaffSegment& start = table[barline.staff].First();
        if (barline.markerOnly)
            Mark(painter, barline.rect, Qt::blue);
        else
            Label(painter, start.x + barline.rect.left - 40, start.OuterTop() - 20, styleNames[barline.value], Qt::red);
    }
    for (const CLocMgrBarline::TSystemBarline& barline : barlines.SystemBarlines())
        Mark(painter, RectFromXYWH(barline.bounds), Qt::magenta);
    for (const StaffRecord& staff : table.staves) {
        // Tests only the Below bit, so a link is written at the staff that has its partner beneath
        // it. The words are strung together: with the bit in marginShapeLinks and linkFlags the
        // label is "brace joined", and without it anywhere it is empty.
        const auto word = [](int links, const char* text) { return std::string(links & StaffLink::Below ? text : ""); };
        Label(painter, staff.xStart + 20, staff.First().OuterBottom() + 60,
              word(staff.marginShapeLinks, "brace ") + word(staff.gapLineLinks, "bracket ") +
                  word(staff.linkFlags, "joined"),
              Qt::darkGreen);
    }
}

/// Clefs green, times orange, sharps and flats blue, the naturals of a cancellation red, wavy lines yellow.
void PaintSignatures(QPainter& painter, const CPageRecognizer& recognizer)
{
    const CLocMgrSet& set = recognizer.Symbols();
    for (int i = 0; i < set.clefs.GetCount(); ++i)
        Mark(painter, set.clefs.GetAt(i).rect, Qt::green);
    for (int i = 0; i < set.timeSignatures.GetCount(); ++i)
        for (const CRect& element : set.timeSignatures.EntryAt(i).elements)
            Mark(painter, element, QColor(255, 140, 0));
    for (int i = 0; i < set.keySignatures.GetCount(); ++i) {
        for (const CRect& accidental : set.keySignatures.EntryAt(i).accidentals)
            Mark(painter, accidental, Qt::blue);
        for (const CRect& natural : set.keySignatures.EntryAt(i).naturals)
            Mark(painter, natural, Qt::red);
    }
    for (const Rect16& line : set.arpeggios.Rects())
        Mark(painter, line, Qt::yellow);
}

/// Strokes blue, what has been traced from their ends orange, the beams made of that green.
void PaintStems(QPainter& painter, const CPageRecognizer& recognizer)
{
    const auto line = [&](const BeamLine& beam, const QColor& colour) {
        painter.setPen(QPen(colour, 2));
        painter.drawLine(beam.x1, beam.y1, beam.x2, beam.y2);
    };
    const CLocMgrSet& set = recognizer.Symbols();
    for (int staff = 0; staff < set.StaffCount(); ++staff)
        for (const CLocStem& stem : set.StaffData(staff).stems) {
            painter.fillRect(stem.stemRect.ToQRect(), Qt::blue);
            // Traces are shown only as long as the page has no beams at all. Once there are some,
            // the beams drawn below take their place, so the same painter serves passes before and
            // after beams are made. Traces that are not valid are left out.
            for (const BeamLine& trace : stem.segments)
                if (trace.valid && set.beams.GetBeamCount() == 0)
                    line(trace, QColor(255, 140, 0));
        }
    for (const CLocBeamPage& beam : set.beams.Beams())
        line(beam, Qt::darkGreen);
}

/// Filled heads red, hollow ones green, sharps blue, flats teal, naturals olive, dots and marks magenta, grace notes
/// cyan, jump signs yellow. The value of a stem stands at its free end, red on every other staff.
void PaintNotes(QPainter& painter, const CPageRecognizer& recognizer)
{
    PaintStems(painter, recognizer);
    const CLocMgrSet& set = recognizer.Symbols();
    for (int staff = 0; staff < set.StaffCount(); ++staff)
        for (const CLocStem& stem : set.StaffData(staff).stems) {
            for (const CLocNote& note : stem.notes) {
                Mark(painter, note.headRect, note.filled ? Qt::red : Qt::green);
                // Natural has to be tested first; of the other codes, those below Sharp count as
                // flats and the rest as sharps.
                Mark(painter, note.accRect,
                     note.accidental == AccidentalCode::Natural ? Qt::darkYellow
                     : note.accidental < AccidentalCode::Sharp  ? Qt::darkCyan
                                                                : Qt::blue);
                Mark(painter, note.dotsRect, Qt::magenta);
            }
            // Bit n of marks belongs to markRects[n]; with marks equal to 5, rectangles 0 and 2
            // are painted. Rectangles whose bit is clear are not read.
            for (int bit = 0; bit < CLocStem::MarkKinds; ++bit)
                if (stem.marks >> bit & 1)
                    Mark(painter, stem.markRects[bit], Qt::magenta);
            // The number is 1 << (code - 2), so code 2 gives 1, code 4 gives 4 and code 5 gives 8;
            // the code must not be below 2. Under a stem that points down the baseline is 28
            // pixels lower, to leave room for the height of the text. The alternating colours keep
            // the numbers of neighbouring staves apart.
            if (!stem.notes.IsEmpty())
                Label(painter, stem.stemRect.left - 10,
                      stem.pointsDown ? stem.stemRect.bottom + 28 : stem.stemRect.top - 4,
                      std::to_string(1 << (stem.DurationCode(stem.FreeEnd()) - 2)),
                      staff % 2 ? Qt::darkRed : Qt::black);
        }
    for (int i = 0; i < set.jumps.GetCount(); ++i)
        Mark(painter, set.jumps.GetAt(i).rect, Qt::yellow);
    for (int i = 0; i < set.graceNotes.GetCount(); ++i)
        Mark(painter, set.graceNotes.GetAt(i).rect, Qt::cyan);
}

/// The notes, and in yellow with its name whatever else has been found among them.
void PaintSymbols(QPainter& painter, const CPageRecognizer& recognizer)
{
    // These come first, so that the yellow marks and names lie over the notes and signatures.
    PaintSignatures(painter, recognizer);
    PaintNotes(painter, recognizer);
    const CLocMgrSet& set = recognizer.Symbols();
    const auto paint = [&](const CRect& rect, const std::string& name) {
        Mark(painter, rect, QColor(255, 200, 0));
        Label(painter, rect.right, rect.bottom + 20, name, Qt::darkMagenta);
    };
    // A rest is named by its distance from RestKind::Whole: the whole rest is "r1" and the kind
    // three steps on is "r8". Anything below Whole is raised to 0, as a negative shift is
    // undefined, and so reads "r1" too.
    for (int i = 0; i < set.rests.GetCount(); ++i)
        paint(set.rests.GetAt(i).rect,
              "r" + std::to_string(1 << std::max(0, set.rests.GetAt(i).value - RestKind::Whole)));
    for (const NamedSymbol& symbol : OtherSymbols(set))
        paint(symbol.rect, symbol.name);
}

/// Arcs from their ends to their apex: red when they were traced from it, green when they were looked for between two
/// heads. Hairpins blue, endings orange, tuplets magenta, or grey while they are not used.
void PaintLongSymbols(QPainter& painter, const CPageRecognizer& recognizer)
{
    const CLongSymbolRecognizer& found = recognizer.Symbols().longSymbols;
    for (const CArcheInfo& arc : found.Arcs()) {
        // A hairpin is shown by its rectangle alone; the line through the apex below is for arcs.
        if (arc.IsHairpin()) {
            Mark(painter, arc.apexRect, Qt::blue);
            continue;
        }
        painter.setPen(QPen(arc.betweenNotes ? Qt::darkGreen : Qt::red, 2));
        // The apex is drawn as a level stroke at half the height of its rectangle. With a
        // rectangle from x 100 to 140 and its centre at y 52, the line goes from the start to
        // (100, 52), on to (140, 52) and then to the end. Small circles show where the ends were
        // put.
        const int y = arc.apexRect.Center().y;
        const QPoint points[] = {
            arc.start.ToQPoint(), {arc.apexRect.left, y}, {arc.apexRect.right, y}, arc.end.ToQPoint()};
        painter.drawPolyline(points, int(std::size(points)));
        painter.drawEllipse(points[0], 4, 4);
        painter.drawEllipse(points[3], 4, 4);
    }
    // The label is the bit mask itself, not a list of endings: bits 0 and 1 together read "bits
    // 3".
    for (const CEnding& ending : found.Endings()) {
        Mark(painter, ending.rect, QColor(255, 140, 0));
        Label(painter, ending.rect.left, ending.rect.top, "bits " + std::to_string(ending.numbers), Qt::red);
    }
    // Counted by index because IsUsableTuplet asks for it. An unusable tuplet is marked in grey
    // but gets no number.
    for (size_t i = 0; i < found.Tuplets().size(); ++i) {
        const CTuplet& tuplet = found.Tuplets()[i];
        Mark(painter, tuplet.total, found.IsUsableTuplet(i) ? Qt::magenta : Qt::gray);
        if (found.IsUsableTuplet(i))
            Label(painter, tuplet.total.left, tuplet.total.top, std::to_string(tuplet.number), Qt::darkMagenta);
    }
}

/// What is left of the page, in black.
void PaintErased(QPainter& painter, const CPageRecognizer& recognizer)
{
    // The runs are painted over the page, whose ink is already grey. Ink that has been erased
    // therefore stays grey, and only what remains turns black.
    const CRunLengthImage& runs = recognizer.Symbols().eraser.Runs();
    for (int y = 0; y < runs.Height(); ++y)
        runs.ForEachBlackRunOfRow(y, 0, runs.Width(),
                                  [&](const Run& run) { painter.fillRect(run.start, y, run.Length(), 1, Qt::black); });
}

// The keys must match the names of the passes letter for letter, since a name not found here
// yields no picture. Several passes share a painter, which shows whatever the tables hold by then.
const std::map<std::string, void (*)(QPainter&, const CPageRecognizer&)> Painters = {
    {"staves", PaintStaves},         {"strokes", PaintStrokes},
    {"clefs", PaintSignatures},      {"times", PaintSignatures},
    {"signatures", PaintSignatures}, {"keys", PaintSignatures},
    {"barlines", PaintBarlines},     {"beam traces", PaintStems},
    {"heads", PaintNotes},           {"grace notes", PaintNotes},
    {"notes", PaintNotes},           {"erasing", PaintErased},
    {"leftovers", PaintSymbols},     {"long symbols", PaintLongSymbols},
};

} // namespace

// The picture shows the recogniser's tables as they stand at the time of the call, so call it
// before a later pass changes them.
QImage PaintPass(const std::string& pass, const CPageRecognizer& recognizer, const ToolkitImage& page)
{
    const auto paint = Painters.find(pass);
    if (paint == Painters.end())
        return {};
    // This format has 32 bits for each pixel, which is what allows a scan line to be written as an
    // array of QRgb below.
    QImage picture(ImageWidth(page), ImageHeight(page), QImage::Format_RGB32);
    for (int y = 0; y < picture.height(); ++y) {
        const uint8_t* bits = ImageRow(page, y);
        QRgb* row = reinterpret_cast<QRgb*>(picture.scanLine(y));
        // A set bit is paper and becomes white. Ink becomes a middle grey, so that colours and
        // black drawn on it can still be told from it.
        for (int x = 0, width = picture.width(); x < width; ++x)
            row[x] = GetBit(bits, x) ? 0xFFFFFFFF : 0xFF909090;
    }
    QPainter painter(&picture);
    QFont font = painter.font();
    // Set in pixels, not points, so that the text fits the fixed pixel offsets of the labels
    // whatever the resolution of the picture.
    font.setPixelSize(26);
    painter.setFont(font);
    paint->second(painter, recognizer);
    return picture;
}

} // namespace vx
