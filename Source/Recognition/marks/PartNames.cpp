/*
 * Cuts the print to the left of the systems into names, reads them and gives them to the staves of
 * the score. The ink before a system becomes blobs, the blobs become names by their height, and a
 * name is assigned to one staff or to two neighbours before it is painted into a picture of its
 * own and read. A table of instrument words then corrects the words and decides whether a reading
 * can be believed. All systems are read before a name is handed out, because a misread one may be
 * mended from the same place in another system.
 */
#include "Recognition/marks/PartNames.h"

#include "Framework/GDI/DibHeader.h"
#include "ImageEditor/Image.h"
#include "ImageEditor/ImageConversion.h"
#include "Recognition/builder/ScoreBuilder.h"
#include "Recognition/localisation/LocMgrSet.h"
#include "Recognition/ocr/Blob.h"
#include "Recognition/ocr/LineKinds.h"
#include "Recognition/ocr/MisreadLetters.h"
#include "Recognition/ocr/OcrTexts.h"
#include "Recognition/ocr/TesseractApi.h"
#include "Recognition/ocr/TextOcr.h"
#include "Recognition/page/RegionFill.h"
#include "Score/Instruments/InstrumentWords.h"
#include "Score/Measure.h"
#include "Score/Staff.h"
#include "Score/StaffNames.h"

#include <QRegularExpression>

#include <algorithm>
#include <cctype>
#include <cstdlib>
#include <functional>
#include <iterator>
#include <sstream>
#include <string>
#include <vector>

namespace vx {

namespace {

// In spaces
constexpr double TallestLetter = 3, WidestLetters = 6 /* that touch */, LowestLetter = 0.3, WidestGapOfLines = 1.5,
                 RoomBesideStaff = 0.3, RoomOfSeveralLines = 3;

// Used for two counts: the letters of a word in FindInstrumentWord, and the pieces of ink of a
// whole name in ReadName, where a full stop is a piece too.
constexpr size_t LongestAbbreviation = 4; // letters

/// What hangs together before a system, line by line.
struct PrintedName
{
    CRect box;
    // Each keeps its own picture, from which ReadName paints the name again without the ink around
    // it.
    std::vector<CBlob> letters;
    StaffRange staves{}; ///< counted from the top of the system
    std::string text{};
};

/// The ink before a system that may be letters, without its braces and brackets.
std::vector<PrintedName> FindNames(const CLocMgrSet& set, const StaffRange& system)
{
    const StaveParams &top = set.StaffData(system.first).context, &bottom = set.StaffData(system.end - 1).context;
    const int s = top.Space();
    // The leftmost start of all staves bounds the margin, or the lines of a staff that begins
    // further left would get into the picture as ink.
    int start = top.record->xStart;
    for (int staff = system.first; staff < system.end; ++staff)
        start = std::min(start, set.StaffData(staff).context.record->xStart);
    const int topLine = top.record->First().Top(), room = int(RoomOfSeveralLines * s);
    const CRect paper =
        set.Staves().PaperOf(*top.record, CRect(0, 0, set.UnerasedImage().Width(), set.UnerasedImage().Height()));
    const CRect margin(paper.left, std::max(0, topLine - room), start - int(RoomBesideStaff * s),
                       std::min(paper.bottom, bottom.record->First().Bottom() + room));
    // A system that begins at the edge of the paper leaves no margin, and so has no names.
    if (margin.IsEmpty())
        return {};
    CImage ink = GlyphImage(set.UnerasedImage(), margin);
    std::vector<CBlob> letters = ExtractBlobs(ink);
    // With a space of 20 pixels, ink higher than 60 or wider than 120 is dropped, and so is what
    // touches the left edge of the cut. This must come before the grouping: a brace as high as the
    // system would join all names beside it into one.
    const auto isNoLetter = [&](const CBlob& blob) {
        const bool isNumberOfBar = margin.top + blob.Bottom() <= topLine && blob.Right() > start - s;
        return isNumberOfBar || blob.height > TallestLetter * s || blob.width > WidestLetters * s || IsTinyBlob(blob) ||
               blob.x == 0;
    };
    letters.erase(std::remove_if(letters.begin(), letters.end(), isNoLetter), letters.end());
    // The grouping below is a single pass that compares a letter with the last name alone, so the
    // letters must come from the top down.
    std::sort(letters.begin(), letters.end(), [](const CBlob& a, const CBlob& b) { return a.y < b.y; });

    std::vector<PrintedName> names;
    for (CBlob& letter : letters) {
        // The blobs were measured in the cut-out margin, but StavesOfName compares heights with
        // the staves of the page.
        letter.y += margin.top;
        // The gap is measured from the lowest ink of the name so far. With a space of 20 pixels,
        // 30 or less still continues it, so a name printed in several close lines stays one.
        if (names.empty() || letter.y - names.back().box.bottom > WidestGapOfLines * s)
            names.push_back({letter.Box(), {}});
        names.back().box.UnionWith(letter.Box());
        names.back().letters.push_back(std::move(letter));
    }
    // Judged by the whole name and not by its letters, so that a full stop beside letters stays,
    // while a dot that stands alone goes.
    const auto isSpeck = [&](const PrintedName& name) { return name.box.Height() < LowestLetter * s; };
    names.erase(std::remove_if(names.begin(), names.end(), isSpeck), names.end());
    return names;
}

// The usual form decides, not the printed one. The cast keeps isdigit defined for bytes above 127.
bool IsNumber(const InstrumentWord& word) { return std::isdigit(uint8_t(word.usual[0])) != 0; }

bool IsInstrumentWord(std::string_view word)
{
    return std::any_of(std::begin(InstrumentWords), std::end(InstrumentWords),
                       [&](const InstrumentWord& each) { return word == each.printed; });
}

/// Numbers stand only behind what they count, and those of one stroke are as they were read.
const InstrumentWord* FindInstrumentWord(std::string_view word, bool mayBeNumber)
{
    // A long word may differ by a quarter per letter, up to 2 in all; one of up to four letters
    // has no more than the price of another case.
    constexpr double MostPerLetter = 0.25, Most = 2;
    const bool isShort = word.size() <= LongestAbbreviation;
    // Another letter makes another instrument of an abbreviation, but "Vl" and "Fl" have a bare stroke.
    const InstrumentWord* const meant =
        FindMeant(word, InstrumentWords, MostPerLetter, isShort ? PriceOfOtherCase : Most,
                  [](const InstrumentWord& each) { return std::string_view(each.printed); });
    // A numeral is refused where no number may stand. One of a single character is refused
    // everywhere, and CorrectWord then leaves the word as it was read.
    const bool isNumber = isShort && meant != nullptr && IsNumber(*meant);
    return isNumber && (!mayBeNumber || std::string_view(meant->printed).size() == 1) ? nullptr : meant;
}

/// "S.", "A. 2" or "T II"
bool IsVoiceOfChoir(std::string_view name, std::string_view letters = "SATB")
{
    // Behind the first letter there may be nothing but stops, spaces and numerals: "A. 2" passes,
    // "Alto" fails at its "l". A single letter passes, since the search then begins at the end and
    // finds nothing.
    return !name.empty() && letters.find(name[0]) != name.npos && name.find_first_not_of(". 1234IV", 1) == name.npos;
}

/// Beside an alto or a bass, "C." and "Q." are the canto and the quinto of a madrigal.
bool IsVoiceOfMadrigal(std::string_view name, const std::vector<PrintedName>& others)
{
    // The name may itself be among the others, but it cannot vouch for itself, because "C" and "Q"
    // are not in "SATB".
    return IsVoiceOfChoir(name, "CQ") && std::any_of(others.begin(), others.end(), [](const PrintedName& other) {
               return IsVoiceOfChoir(other.text);
           });
}

/// What was most likely printed. The text before a word tells whether it counts players.
std::string CorrectWord(std::string word, const std::string& before)
{
    const bool isPitch = before.size() >= 2 && before.compare(before.size() - 2, 2, "in") == 0;
    // Of the text before, the first word is looked up without its punctuation, so a number may
    // also follow at some distance, behind further words.
    const bool mayBeNumber = !isPitch && (before.empty() || IsVoiceOfChoir(before) ||
                                          IsInstrumentWord(WithoutPunctuation(before.substr(0, before.find(' ')))));
    // Must come before the lookup, which never returns a numeral of one character. At the start of
    // a name there is nothing to count, and the stroke stays as read.
    if ((word == "l" || word == "|") && !before.empty())
        return "1";
    for (char& letter : word)
        if (letter == '%') // as a flat is read in the name of a chord
            letter = 'b';
    // A view into the word itself, taken after the loop has changed its letters. Its distance from
    // the start tells below where to put the correction, so the punctuation around it survives.
    const std::string_view letters = WithoutPunctuation(word);
    const InstrumentWord* const meant = FindInstrumentWord(letters, mayBeNumber);
    return meant == nullptr ? word : word.replace(letters.data() - word.data(), letters.size(), meant->printed);
}

std::string JoinWords(const std::vector<LineResult>& lines)
{
    // The torn words are joined first, because the correction would otherwise take the pieces for
    // words of their own.
    std::vector<std::string> words;
    for (const LineResult& line : lines)
        for (const SymbolResult& result : line) {
            const std::string word = result.Recognized.ToStdString();
            const bool isTornOff = !words.empty() && !word.empty() && std::islower(uint8_t(word[0])) &&
                                   IsInstrumentWord(WithoutPunctuation(words.back() + word)); // "C or."
            if (isTornOff)
                words.back() += word;
            else
                words.push_back(word);
        }
    // Goes from left to right, so that CorrectWord sees the text before a word as already
    // corrected.
    std::string text;
    for (const std::string& word : words)
        text += (text.empty() ? "" : " ") + CorrectWord(word, text);
    // Only their size tells these from capitals, and there is nothing to compare it with.
    if (!text.empty() && std::string_view("cosvwxz").find(text[0]) != std::string_view::npos)
        text[0] = char(std::toupper(text[0]));
    return text;
}

bool IsEachWord(const std::string& text, const std::function<bool(const std::string&)>& test)
{
    // A text without words passes any test. The empty braces become the iterator that marks the
    // end of the stream.
    std::istringstream words(text);
    return std::all_of(std::istream_iterator<std::string>(words), {}, test);
}

/// Whether it has an instrument, and nothing that may have been misread.
bool IsOfInstrument(const std::string& text)
{
    // Longer words must be in the table. Shorter ones pass unchecked, as "III", "in" or "B" do,
    // but they do not make an instrument by themselves.
    constexpr size_t LongestNumber = 3;
    const auto isWord = [](const std::string& word) { return IsInstrumentWord(WithoutPunctuation(word)); };
    // The negated test asks for at least one word of the table. It also turns down an empty text,
    // for which IsEachWord is true.
    return text.find_first_of("*@^$~_()") == text.npos && !IsEachWord(text, std::not_fn(isWord)) &&
           IsEachWord(text, [&](const std::string& word) {
               return WithoutPunctuation(word).size() <= LongestNumber || isWord(word);
           });
}

/// Such as that of a singer's role, or "Synth Bass 1, Staff-3". Specks and worn print read otherwise.
bool IsLikeName(const std::string& text)
{
    // A capital may only begin a word: "Tenor" and "Staff-3" match, "TeNor" does not. Punctuation
    // around a word is allowed, and a number may stand alone, though not at the start of the text.
    static const QRegularExpression word(QStringLiteral("^\\W*(\\p{L}[\\p{Ll}\\p{M}]*(-[0-9]+)?|[0-9]+)\\W*$"),
                                         QRegularExpression::UseUnicodePropertiesOption);
    return std::isdigit(uint8_t(text[0])) == 0 && IsEachWord(text, [](const std::string& each) {
               return word.match(QString::fromStdString(each)).hasMatch();
           });
}

/// Our own engine reads nearly all names, and the library what it does not understand. Empty for what is no name.
std::string ReadName(const CLocMgrSet& set, const PrintedName& name)
{
    // White on all sides, so that no letter touches the edge of the picture.
    constexpr int Frame = 10; // pixels
    CImage picture(name.box.Width() + 2 * Frame, name.box.Height() + 2 * Frame);
    // Paints the letters of this name alone; braces, numbers of bars and other names that reach
    // into its box are left out.
    for (const CBlob& letter : name.letters)
        for (int y = 0; y < letter.height; ++y)
            for (int x = 0; x < letter.width; ++x)
                if (letter.image->GetPixel(x, y))
                    picture.SetPixel(letter.x - name.box.left + Frame + x, letter.y - name.box.top + Frame + y, 1);
    InvertImage(picture.GetImage()); // as the engines take it
    // Points into the picture, which must therefore outlive both readings.
    const OcrPageImages page{&picture.GetImage().Header(), nullptr, set.pageImages.resolution};
    const CRect whole(0, 0, picture.Width(), picture.Height());

    CTextOcr& reader = set.ShortReader();
    reader.RecognizeBlock(page, whole);
    const std::string own = JoinWords(reader.LineResults());
    // A reading with an instrument needs no second opinion, and up to four pieces of ink are not
    // given to the library either. Such a short reading is dropped if it has one of the marks in
    // it.
    if (IsOfInstrument(own) || name.letters.size() <= LongestAbbreviation)
        return own.find_first_of(OcrMarks) == own.npos ? own : std::string();
    tesseract_ocr::RecognitionAPI library(TesseractDataPath(), true, tesseract_ocr::LanguageOfDictionary());
    library.SetPageSegMode(tesseract_ocr::PageSegMode::Block);
    library.SetImage(page, whole);
    OcrResults opinion;
    library.RecognizeInto(opinion);
    opinion.CompleteLines();
    library.Clear();
    const std::string other = JoinWords(opinion.lines);
    // The library goes first here, since our own reading has already failed to show an instrument.
    // Ours still counts if it looks like a name.
    return IsOfInstrument(other) || IsLikeName(other) ? other : IsLikeName(own) ? own : std::string();
}

/// Whether it has a word, and not only the number of a player, and no more than scraps.
bool SaysWhoPlays(const std::string& name)
{
    const std::string_view letters = WithoutPunctuation(name);
    return HasWord(name) || IsVoiceOfChoir(name) ||
           std::any_of(std::begin(InstrumentWords), std::end(InstrumentWords), [&](const InstrumentWord& each) {
               // An entry with a usual form of one or two characters names nobody by itself, so a
               // lone "II" is not enough. For the others the part before the first stop or space
               // is compared, as "Fl" of "Fl. 1".
               const bool isNumberOrPitch = std::string_view(each.usual).size() <= 2;
               return !isNumberOrPitch && letters.substr(0, letters.find_first_of(". ")) == each.printed;
           });
}

/// The staff in whose middle a name stands, or the two on both sides of it.
StaffRange StavesOfName(const CLocMgrSet& set, const StaffRange& system, const PrintedName& name)
{
    const auto middleOf = [&](int staff) {
        const StaffSegment& lines = set.StaffData(staff).context.record->First();
        return (lines.Top() + lines.Bottom()) / 2;
    };
    const int y = name.box.Center().y;
    StaffRange nearest{system.first, system.first + 1};
    int least = std::abs(y - middleOf(system.first));
    // Tries each staff alone and then with the next. With middles at 100 and 300, a name at 140 is
    // 40 from the first and 60 from the pair, and goes to the first; at 190 it is 10 from the
    // pair, and goes to both. On a tie, as at 150, the earlier candidate stays.
    for (int staff = system.first; staff < system.end; ++staff)
        for (int end = staff + 1; end <= std::min(staff + 2, system.end); ++end)
            if (const int distance = std::abs(y - (middleOf(staff) + middleOf(end - 1)) / 2); distance < least)
                least = distance, nearest = {staff, end};
    return nearest;
}

/// The names of one system
struct NamedSystem
{
    // Counted over all staves, unlike those of its names.
    StaffRange staves;
    std::vector<PrintedName> names;
};

/// What says the same on each line is equally wide there. Where one is misread, the others know the instrument.
void CorrectByOtherLines(std::vector<NamedSystem>& systems, int space)
{
    constexpr double MostOfWidth = 0.3 /* spaces */, MostPerLetter = 0.5;
    for (NamedSystem& system : systems)
        for (PrintedName& name : system.names) {
            // Names without text are not filled in, and those with an instrument are taken as
            // read.
            if (name.text.empty() || IsOfInstrument(name.text))
                continue;
            const auto isSame = [&](const PrintedName& other) {
                // The allowance grows with the believed text: a name of six letters may differ by
                // 3. The staves can be compared because they count from the top of their systems.
                const double most = MostPerLetter * double(other.text.size());
                return other.staves.first == name.staves.first && other.staves.end == name.staves.end &&
                       std::abs(other.box.Width() - name.box.Width()) <= MostOfWidth * space &&
                       IsOfInstrument(other.text) && PriceOfReading(name.text, other.text, most) <= most;
            };
            for (const NamedSystem& line : systems)
                if (line.staves.Count() == system.staves.Count())
                    if (const auto same = std::find_if(line.names.begin(), line.names.end(), isSame);
                        same != line.names.end())
                        name.text = same->text;
        }
}

} // namespace

void ReadPartNames(const CLocMgrSet& set, CScoreBuilder& builder)
{
    constexpr int Cursor = 0;
    if (!set.options.text || set.StaffCount() == 0)
        return;
    std::vector<NamedSystem> systems;
    // The next system begins where the last one ended. The body has always added one before this
    // is evaluated.
    for (int first = 0; first < set.StaffCount(); first = systems.back().staves.end) {
        const StaffRange staves = set.SystemOfStaff(first);
        systems.push_back({staves, FindNames(set, staves)});
        for (PrintedName& name : systems.back().names) {
            const StaffRange named = StavesOfName(set, staves, name);
            // In a system of staves 4 to 7, a name between 5 and 6 gets the range from 1 to 3, its
            // end excluded.
            name.staves = {named.first - first, named.end - first};
            name.text = ReadName(set, name);
        }
    }
    // Needs the readings of all systems, and must be done before the names are given out below.
    CorrectByOtherLines(systems, set.StaffData(0).context.Space());

    // Goes in the order of the staves, so that a staff learns the name from its first system
    // before the shorter ones of later systems.
    for (const NamedSystem& system : systems) {
        std::vector<std::string> ofStaves(system.staves.Count()), ofGroups(system.staves.Count());
        // Names of one staff and of two are kept apart, as a staff may have both; they are joined
        // below.
        for (const PrintedName& name : system.names)
            for (int staff = name.staves.first; staff < name.staves.end; ++staff)
                (name.staves.Count() == 1 ? ofStaves : ofGroups)[staff] = name.text;
        for (int staff = 0; staff < system.staves.Count(); ++staff) {
            const std::string &own = ofStaves[staff], &ofGroup = ofGroups[staff];
            const std::string name = ofGroup + (own.empty() || ofGroup.empty() ? "" : " ") + own;
            // The joined name is tested, so a bare "I" passes once the name of its group stands
            // before it. A staff that the cursor cannot reach is passed over.
            if ((SaysWhoPlays(name) || IsVoiceOfMadrigal(name, system.names)) &&
                builder.SetCursorToStaff(Cursor, system.staves.first + staff))
                if (const CScoreBuilder::Place place =
                        builder.MeasureAt(Cursor, builder.CursorSystem(Cursor).rect.left))
                    LearnPrintedName(place.measure->GetStaff(), name);
        }
    }
}

} // namespace vx
