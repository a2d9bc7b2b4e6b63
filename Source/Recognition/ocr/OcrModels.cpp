/*
 * Parses the built-in text tables into one OcrModels on the first request. Each table is walked
 * once from front to back: NextRow selects a row and strips its name, then Read takes numbers off
 * its front. Rows without a looked-up name are told apart by their order alone.
 */
#include "Recognition/ocr/OcrModels.h"

#include "Recognition/neural/TrainedTables.h"

#include <algorithm>
#include <charconv>
#include <stdexcept>

namespace vx {

namespace {

/// A built-in text with a row to a line: its name, then its numbers. A line that begins with "#" is a remark.
class TableText
{
public:
    explicit TableText(std::string_view name) : name(name)
    {
        const TrainedTable table = FindTrainedTable(name);
        rest = {static_cast<const char*>(table.values), table.size};
    }

    /// Goes to the next row and returns its name; empty at the end.
    std::string NextRow()
    {
        // A blank row also yields an empty name, so it ends the loops of the callers just as the
        // end of the text does.
        do {
            row = rest.substr(0, rest.find('\n'));
            rest.remove_prefix(std::min(rest.size(), row.size() + 1));
        } while (!row.empty() && row[0] == '#');
        const std::string rowName(row.substr(0, row.find(' ')));
        row.remove_prefix(rowName.size());
        return rowName;
    }

    template <class Number>
    void Read(Number& number)
    {
        const char* const end = row.data() + row.size();
        // from_chars skips no blanks, so exactly one separator is stepped over: " 12 7" gives 12
        // and leaves " 7". A row that is too short throws, while surplus numbers go unnoticed.
        const auto [next, error] = std::from_chars(std::min(row.data() + 1, end), end, number);
        if (error != std::errc())
            throw std::runtime_error("the text recognition table \"" + name + "\" is damaged");
        row.remove_prefix(next - row.data());
    }

    template <class Number, size_t Count>
    void Read(std::array<Number, Count>& numbers)
    {
        for (Number& number : numbers)
            Read(number);
    }

    template <class... Rows>
    void ReadRows(Rows&... rows)
    {
        ((NextRow(), Read(rows)), ...);
    }

private:
    const std::string name;
    std::string_view rest, row;
};

std::map<std::string, SvmModel, std::less<>> ReadSvmModels(std::string_view table)
{
    std::map<std::string, SvmModel, std::less<>> models;
    TableText text(table);
    for (std::string name; !(name = text.NextRow()).empty();) {
        text.Read(models[name].rho);
        text.Read(models[name].weights);
    }
    return models;
}

OcrModels ReadModels()
{
    OcrModels models;
    models.nodes = ReadSvmModels("characters");
    models.joined = ReadSvmModels("joined");

    TableText ranges("ranges");
    ranges.ReadRows(models.rangeWidths);
    // Each class takes two rows: the first gives the label and the lowest values, the next the
    // highest, its own name ignored.
    for (std::string label; !(label = ranges.NextRow()).empty();) {
        ranges.Read(models.ranges[label].lowest);
        ranges.ReadRows(models.ranges[label].highest);
    }

    ItalicModel& italic = models.italic;
    TableText("italic").ReadRows(italic.scale, italic.offset, italic.weights, italic.bias);

    DigitModel& digit = models.digits;
    TableText digits("digits");
    digits.ReadRows(digit.scale, digit.offset, digit.bias, digit.lowest, digit.highest);
    for (auto& weights : digit.weights)
        digits.ReadRows(weights);
    return models;
}

} // namespace

const OcrModels& BuiltInOcrModels()
{
    // Initialised once even when threads race; if reading throws, the next call tries again.
    static const OcrModels models = ReadModels();
    return models;
}

} // namespace vx
