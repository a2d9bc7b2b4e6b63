/*
 * Lays training pictures out on one grey sheet and writes it as an image file. Each variant sizes
 * the sheet first, then goes once through the samples, with a counter for each row that gives the
 * next free column; so samples may come in any order of classes. Net samples are copied pixel by
 * pixel, while glyphs of the linear classifier are scaled on the way. All of them end in Save,
 * which throws when the file can't be written.
 */
#include "Sheets.h"

#include "Canvas.h"
#include "Design.h"

#include <stdexcept>

namespace vx::training {

namespace {

constexpr int Side = trevakin::NetShape::Input;

// Copies row by row through scanLine, since QImage may pad its rows. Nothing is clipped: the
// picture has to fit into the sheet, which must have one byte per pixel.
void Paste(const std::uint8_t* pixels, int width, int height, QImage& sheet, int left, int top)
{
    for (int y = 0; y < height; ++y)
        std::copy_n(pixels + y * width, width, sheet.scanLine(top + y) + left);
}

// Draws a class code as a small picture. The number may hold digits only, as each character
// becomes an index by subtracting '0'. The fixed seed gives the same design and the same label on
// every run.
trevakin::Image Label(const std::string& number, int width)
{
    Random random(1);
    const Design design = Design::Chosen(random, true);
    Canvas canvas(width, Side, 0);
    double x = 1;
    for (char digit : number) {
        const Outline* outline = design.Digit(digit - '0');
        canvas.Fill(*outline, {15, 0, 0, 15, x, 20});
        // The advance is in units of the glyph's size, so it is scaled by the same 15 as the
        // outline.
        x += 15 * outline->advance;
    }
    return canvas.Scan({0, 0.2, true, 0.5, 0, 0, 0, 0}, random);
}

} // namespace

void Save(const QImage& image, const std::string& file)
{
    if (!image.save(QString::fromStdString(file)))
        throw std::runtime_error("cannot write " + file);
}

void SaveSheet(trevakin::NetId id, const SampleSet& samples, const std::string& file)
{
    // A cell is 3 pixels larger than a picture, which leaves a grey gap between neighbours.
    constexpr int PerClass = 40, Cell = Side + 3, Margin = 34;
    const trevakin::LearnedNet net(id);
    const int classes = net.ClassCount();
    QImage sheet(Margin + PerClass * Cell, (classes + 1) * Cell, QImage::Format_Grayscale8);
    sheet.fill(160);
    for (int i = 0; i < classes; ++i) {
        const trevakin::Image label = Label(std::to_string(net.SymbolCodeOf(i)), Margin - 2);
        Paste(label.pixels.data(), label.width, label.height, sheet, 0, i * Cell);
    }
    std::vector<int> placed(classes + 1, 0);
    for (std::size_t i = 0; i < samples.Count(); ++i) {
        // Samples without a class have a negative number and go to the extra row below the last
        // class.
        const int row = samples.classes[i] < 0 ? classes : samples.classes[i];
        // What comes after the first 40 of a row is dropped, as the sheet has no more columns.
        if (placed[row] < PerClass)
            Paste(samples.Picture(i), Side, Side, sheet, Margin + placed[row]++ * Cell, row * Cell);
    }
    Save(sheet, file);
}

void SaveExamples(trevakin::NetId id, const SampleSet& samples, const std::string& file)
{
    const int classes = trevakin::LearnedNet(id).ClassCount();
    // The width relies on equally many samples in each class and none without a class: 60 samples
    // of 12 classes give 5 columns, and a sixth in one row would lie outside the sheet.
    QImage sheet(int(samples.Count()) / classes * Side, classes * Side, QImage::Format_Grayscale8);
    std::vector<int> placed(classes, 0);
    for (std::size_t i = 0; i < samples.Count(); ++i) {
        const int row = samples.classes[i];
        Paste(samples.Picture(i), Side, Side, sheet, placed[row]++ * Side, row * Side);
    }
    Save(sheet, file);
}

void SaveExamples(const GlyphSamples& samples, const std::string& file)
{
    constexpr int Classes = LinearGlyphClassifier::Classes, side = GlyphGridSize;
    QImage sheet(int(samples.images.size()) / Classes * side, Classes * side, QImage::Format_Grayscale8);
    int placed[Classes] = {};
    for (std::size_t i = 0; i < samples.images.size(); ++i) {
        const CImage& glyph = samples.images[i];
        const int row = samples.classes[i], column = placed[row]++;
        // Each target pixel takes the nearest source pixel to the upper left, without smoothing.
        // For a glyph 32 wide and a side of 64, columns 0 and 1 read source column 0, and column
        // 63 reads 31. Set pixels become black.
        for (int y = 0; y < side; ++y)
            for (int x = 0; x < side; ++x)
                sheet.scanLine(row * side + y)[column * side + x] =
                    glyph.GetPixel(x * glyph.Width() / side, y * glyph.Height() / side) ? 0 : 255;
    }
    Save(sheet, file);
}

} // namespace vx::training
