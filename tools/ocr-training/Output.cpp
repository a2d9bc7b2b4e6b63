/*
 * Puts learned models on disk as text tables, and shows how well they read glyphs in a Markdown
 * report and in pictures. Table gathers a file in memory and Save writes it in one go, throwing
 * when that fails. The character report and the sheet of a class both go through Read, so a glyph
 * that one counts as wrong is red in the other.
 */
#include "Output.h"

#include "Recognition/ocr/DigitClassifier.h"
#include "Recognition/ocr/SVM.h"

#include <QImage>

#include <algorithm>
#include <fstream>
#include <iomanip>
#include <sstream>
#include <stdexcept>

namespace vx::training {

namespace {

constexpr int SmallestAt300Dpi = 28; // pixels for an em of 7 points
constexpr size_t WorstConfusions = 10;

void Save(const std::string& file, const std::string& text)
{
    // The flush comes before the test, so that a full disk is noticed here; the destructor of the
    // stream would swallow the error.
    if (!(std::ofstream(file) << text << std::flush))
        throw std::runtime_error("cannot write " + file);
}

void Save(const std::string& file, const QImage& picture)
{
    if (!picture.save(QString::fromStdString(file)))
        throw std::runtime_error("cannot write " + file);
}

void Draw(QImage& sheet, CPoint place, const CImage& glyph, const QColor& colour)
{
    // Sets the ink and nothing else, so the paper of a glyph leaves the sheet as it is.
    for (int y = 0; y < glyph.Height(); ++y)
        for (int x = 0; x < glyph.Width(); ++x)
            if (glyph.GetPixel(x, y))
                sheet.setPixelColor(place.x + x, place.y + y, colour);
}

class Table
{
public:
    Table(const char* contents, const std::string& remark)
    {
        // Nine significant digits are enough to get a float back unchanged from its text.
        text << "# " << contents << "\n# Made by tools/ocr-training/run.sh with " << remark << '\n'
             << std::setprecision(9);
    }

    // Takes single numbers and arrays in any mix. The fold picks the fitting Add for each argument
    // and keeps their order, so a node's row is its name, rho and then the weights, parted by
    // blanks.
    template <class... Numbers>
    void AddRow(const std::string& name, const Numbers&... numbers)
    {
        text << name;
        (Add(numbers), ...);
        text << '\n';
    }

    void SaveAs(const std::string& file) const { Save(file, text.str()); }

private:
    void Add(double number) { text << ' ' << number + 0.0; } // never -0
    template <class Number, size_t Count>
    void Add(const std::array<Number, Count>& numbers)
    {
        for (Number number : numbers)
            Add(number);
    }

    std::ostringstream text;
};

struct Share
{
    // After four calls, three of them with true, the share prints as 75.0 %.
    void Count(bool counts) { part += counts, ++whole; }
    int part = 0, whole = 0;
};

std::ostream& operator<<(std::ostream& out, const Share& share)
{
    // A share that counted nothing prints as 0.0 %, since the divisor is at least 1.
    return out << std::fixed << std::setprecision(1) << 100.0 * share.part / std::max(1, share.whole) << " %";
}

/// Empty for a glyph that is rejected.
std::string Read(const OcrModels& models, const CSVM& tree, const Sample& sample)
{
    const CVector features = sample.Vector();
    // Joined letters have the first say, and the tree is asked when they find nothing. A label
    // from either still has to pass the range check of its class.
    const std::string joined = FindJoinedLetters(models, features);
    const std::string label = joined.empty() ? tree.Classify(features) : joined;
    return label[0] == RejectMark || IsOutsideClassRange(models, features, label) ? "" : label;
}

struct ReadingRates
{
    // For a label that is not empty, exactly one of the three shares gets a hit, while the whole
    // of each grows by one. So the three percentages add up to 100, but for rounding.
    void Count(const std::string& label, const std::string& read)
    {
        right.Count(read == label);
        wrong.Count(read != label && !read.empty());
        rejected.Count(read.empty());
    }
    Share right, wrong, rejected;
};

std::ostream& operator<<(std::ostream& out, const ReadingRates& rates)
{
    return out << rates.right << " right, " << rates.wrong << " wrong, " << rates.rejected << " rejected";
}

void ReportCharacters(const OcrModels& models, const Samples& samples, std::ostream& out)
{
    const CSVM tree = BuildSvmTree(models);
    ReadingRates all, bySlant[2];
    Share outside, music, broken, italic;
    std::map<std::string, int> confusions;
    for (const Sample& sample : samples) {
        // Of the painted text sizes this drops just 22, as 28 is not below the limit.
        if (!sample.face->heldOut || sample.size < SmallestAt300Dpi)
            continue;
        const std::string read = Read(models, tree, sample);
        // On a glyph that is no character any reading is a mistake, so these shares count whatever
        // was not rejected.
        if (!sample.IsCharacter()) {
            (sample.label == MusicScrap ? music : broken).Count(!read.empty());
            continue;
        }
        all.Count(sample.label, read);
        bySlant[sample.face->italic].Count(sample.label, read);
        // Checked against the true label and not the one that was read: it shows how often the
        // range check would reject even a right reading.
        outside.Count(IsOutsideClassRange(models, sample.Vector(), sample.label));
        if (sample.isLetter)
            italic.Count(ClassifyItalic(models.italic, sample.Vector()) == sample.face->italic);
        if (read != sample.label && !read.empty())
            ++confusions['`' + sample.label + "` as `" + read + '`'];
    }
    out << "| " << all.right.whole << " characters | " << all << " | 96 % right, at most 2 % wrong |\n"
        << "| the upright ones | " << bySlant[0] << " | |\n| the italic ones | " << bySlant[1] << " | |\n"
        << "| outside the range of their class | " << outside << " | at most 1 % |\n"
        << "| scraps of music taken for a character | " << music << " | at most 15 % |\n"
        << "| touching or broken letters taken for one | " << broken << " | |\n"
        << "| slant of a letter | " << italic << " right | 90 % |\n";

    std::vector<std::pair<std::string, int>> worst(confusions.begin(), confusions.end());
    // The entries come sorted by text from the map, and a stable sort keeps that order among equal
    // counts, so the same counts give the same list.
    std::stable_sort(worst.begin(), worst.end(), [](auto& a, auto& b) { return a.second > b.second; });
    worst.resize(std::min(worst.size(), WorstConfusions));
    out << "\nThe worst confusions, by the labels of the classes:\n\n";
    for (const auto& [confusion, count] : worst)
        out << "- " << confusion << ": " << count << '\n';
}

void ReportDigits(const DigitModel& model, const Samples& samples, std::ostream& out)
{
    ReadingRates rates;
    Share others;
    for (const Sample& sample : samples) {
        if (!sample.face->heldOut)
            continue;
        const int digit = ClassifyDigit(model, sample.Vector()).digit;
        // Labels are text, so the digit is turned into text as well: a 7 is right for the label
        // "7", and no digit becomes the empty string that counts as rejected.
        if (sample.IsCharacter())
            rates.Count(sample.label, digit == DigitReading::None ? "" : std::to_string(digit));
        else
            others.Count(digit != DigitReading::None);
    }
    out << "| " << rates.right.whole << " fret numbers | " << rates << " | 97 % right |\n"
        << "| noteheads and pairs taken for a digit | " << others << " | |\n";
}

} // namespace

void WriteTables(const OcrModels& models, const std::string& folder, const std::string& remark)
{
    Table characters("For each node of the character tree: rho, and the weight of each feature.", remark);
    for (const auto& [node, model] : models.nodes)
        characters.AddRow(node, model.rho, model.weights);
    characters.SaveAs(folder + "/characters.txt");

    Table joined("Letters that are joined to one glyph, against all others: rho, and the weight of each feature.",
                 remark);
    for (const auto& [letters, model] : models.joined)
        joined.AddRow(letters, model.rho, model.weights);
    joined.SaveAs(folder + "/joined.txt");

    Table ranges("The width of each feature's range; then for each class its lowest and its highest values.", remark);
    ranges.AddRow("widths", models.rangeWidths);
    for (const auto& [label, range] : models.ranges) {
        // Both rows bear the same name, so their order alone tells them apart: first the lowest
        // values, then the highest.
        ranges.AddRow(label, range.lowest);
        ranges.AddRow(label, range.highest);
    }
    ranges.SaveAs(folder + "/ranges.txt");

    Table italic("The model that tells italic letters from upright ones.", remark);
    italic.AddRow("scale", models.italic.scale);
    italic.AddRow("offset", models.italic.offset);
    italic.AddRow("weights", models.italic.weights);
    italic.AddRow("bias", models.italic.bias);
    italic.SaveAs(folder + "/italic.txt");

    Table digits("The digit classifier; the last ten rows are the weights of each digit.", remark);
    digits.AddRow("scale", models.digits.scale);
    digits.AddRow("offset", models.digits.offset);
    digits.AddRow("bias", models.digits.bias);
    digits.AddRow("lowest", models.digits.lowest);
    digits.AddRow("highest", models.digits.highest);
    // The rows are named by their digits, from 0 on. The heading of the table speaks of ten rows
    // and has to change along with Digits.
    for (int digit = 0; digit < DigitModel::Digits; ++digit)
        digits.AddRow(std::to_string(digit), models.digits.weights[digit]);
    digits.SaveAs(folder + "/digits.txt");
}

void WriteReport(const OcrModels& models, const Samples& characters, const Samples& digits, const std::string& file)
{
    std::ostringstream out;
    out << "# How well single glyphs are read\n\nMade by `tools/ocr-training/run.sh`, from freshly painted glyphs in "
           "the held-out faces.\n\n| | measured | aim |\n|---|---|---|\n";
    // Both reports add rows of three cells to the table opened above. The characters have to come
    // last, because their list of confusions ends the table.
    ReportDigits(models.digits, digits, out);
    ReportCharacters(models, characters, out);
    Save(file, out.str());
}

void WriteSheet(const OcrModels& models, const Samples& characters, const std::string& label, const std::string& file)
{
    constexpr int Width = 1600, Height = 1200, RowHeight = 60, Gap = 6;
    QImage sheet(Width, Height, QImage::Format_RGB32);
    sheet.fill(Qt::white);
    const CSVM tree = BuildSvmTree(models);
    CPoint place;
    for (const Sample& sample : characters) {
        const CImage& glyph = *sample.image;
        // What is higher than 54 pixels would run into the row below, and is left out.
        if (sample.label != label || glyph.Height() > RowHeight - Gap)
            continue;
        if (place.x + glyph.Width() > Width)
            place = {0, place.y + RowHeight};
        // There is room for 1200 / 60 = 20 rows; further samples are not shown.
        if (place.y >= Height)
            break;
        // For a sample that is no character the right answer is to reject it, so it is black when
        // the reading is empty.
        const bool isRight = Read(models, tree, sample) == (sample.IsCharacter() ? label : "");
        Draw(sheet, place, glyph, isRight ? Qt::black : Qt::red);
        place.x += glyph.Width() + Gap;
    }
    Save(file, sheet);
}

void WriteFretSheet(const Samples& digits, const std::string& file)
{
    constexpr int Side = 64, Margin = 4, Rows = 30;
    QImage sheet(DigitModel::Digits * Side, Rows * Side, QImage::Format_RGB32);
    sheet.fill(Qt::white);
    for (int digit = 0; digit < DigitModel::Digits; ++digit) {
        Samples own;
        std::copy_if(digits.begin(), digits.end(), std::back_inserter(own),
                     [&](const Sample& sample) { return sample.face->heldOut && sample.label[0] == DigitChar(digit); });
        // Takes thirty samples in even steps from the whole list: of 90, row 1 shows the one at
        // index 3 and row 29 that at index 87. With fewer than thirty some are repeated, and each
        // digit needs at least one.
        for (int row = 0; row < Rows; ++row)
            Draw(sheet, {digit * Side + Margin, row * Side + Margin}, *own[row * own.size() / Rows].image, Qt::black);
    }
    // The sheet holds nothing but black and white, so one bit for a pixel loses nothing.
    Save(file, sheet.convertToFormat(QImage::Format_Mono));
}

} // namespace vx::training
