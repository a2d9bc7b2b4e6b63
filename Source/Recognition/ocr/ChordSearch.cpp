/*
 * Chooses among the possible readings of neighbouring glyphs those that together spell a chord at
 * the lowest price. A depth-first search strings parts together and keeps the best name and the
 * cheapest one of another chord, whose price limits all further attempts. FindPartsOfName then
 * returns the parts of the best name, or the cheapest parts if there is none, and marks as unread
 * what a close rival has differently.
 */
#include "Recognition/ocr/ChordSearch.h"

#include "Recognition/ocr/ChordSuffix.h"
#include "Score/Chunks/Signs/GuitarChunkData.h"

#include <algorithm>
#include <utility>

namespace vx {

namespace {

constexpr double MostOfName = 1; // all of its parts together

struct Name
{
    std::vector<ChordPart> parts;
    std::string text;
    // An empty best or rival thus acts as the upper limit: parts that add up to 1 or more are
    // never tried as a name.
    double price = MostOfName;
    CGuitarChunkData chord;
};

/// Tries all names, but gives each up when it costs more than the second-best one so far.
class ChordSearch
{
public:
    explicit ChordSearch(const std::vector<std::vector<ChordPart>>& partsAt) : partsAt(partsAt) {}

    /// Whether so many glyphs make a name.
    bool FindNameOf(size_t glyphs)
    {
        // After a failure best and rival are still empty, so a second call with fewer glyphs
        // starts afresh.
        end = glyphs;
        Name nothing;
        nothing.price = 0;
        GoOn(nothing, 0);
        return !best.parts.empty();
    }

    Name best, rival; // another chord

private:
    void GoOn(const Name& start, size_t glyph)
    {
        if (glyph == end) {
            Keep(start);
            return;
        }
        // Each part has to end behind the glyph where it begins, or a free one would be tried
        // forever.
        for (const ChordPart& part : partsAt[glyph])
            if (part.end <= end && start.price + part.price < rival.price) {
                Name name = start;
                name.parts.push_back(part);
                name.text += part.text.ToStdString();
                name.price += part.price;
                GoOn(name, part.end);
            }
    }

    void Keep(Name name)
    {
        if (!ReadChordName(name.text, name.chord))
            return;
        // Different spellings may give one chord, as "Cmi7" and "Cm7" do; they are no rivals.
        const bool isSame = !best.parts.empty() && name.chord == best.chord;
        if (name.price < best.price)
            isSame ? best = std::move(name) : rival = std::exchange(best, std::move(name));
        else if (!isSame)
            rival = std::move(name);
    }

    const std::vector<std::vector<ChordPart>>& partsAt;
    size_t end = 0;
};

bool MayBe(const std::vector<ChordPart>& parts, char sign)
{
    return std::any_of(parts.begin(), parts.end(), [=](const ChordPart& part) { return part.text[0] == sign; });
}

} // namespace

std::vector<ChordPart> FindPartsOfName(const std::vector<std::vector<ChordPart>>& partsAt, std::vector<CString>* rivals)
{
    ChordSearch search(partsAt);
    const size_t all = partsAt.size();
    // "C13" is a name with its 3 and keeps it; "C3" is none, so "C" is tried alone.
    if (!search.FindNameOf(all) && all > 1 && partsAt.back().front().text == "3")
        search.FindNameOf(all - 1);

    std::vector<ChordPart> parts = search.best.parts;
    // Each step jumps to the end of the part just taken, which may span several glyphs.
    for (size_t glyph = 0; search.best.parts.empty() && glyph < partsAt.size(); glyph = parts.back().end)
        parts.push_back(partsAt[glyph].front());
    if (search.best.parts.empty() && parts.size() > 1 && MayBe(partsAt[parts[0].end], '%') &&
        MayBe(partsAt[parts[0].end], '#'))
        parts[1].text = UnreadPart;
    // With the best at 0.05, a rival at 0.12 casts doubt on it and one at 0.16 does not.
    if (!search.rival.parts.empty() && search.rival.price < search.best.price + PriceOfDoubt) {
        if (rivals != nullptr)
            rivals->insert(rivals->end(), {search.best.text, search.rival.text});
        for (ChordPart& part : parts) {
            const auto isSame = [&](const ChordPart& other) {
                return other.box == part.box && other.text == part.text;
            };
            if (std::none_of(search.rival.parts.begin(), search.rival.parts.end(), isSame))
                part.text = UnreadPart;
        }
    }
    return parts;
}

} // namespace vx
