#include "Recognition/marks/RehearsalMarks.h"

#include "ImageEditor/ImageConversion.h"
#include "Recognition/localisation/LocMgrSet.h"
#include "Recognition/localisation/StaffOfMark.h"
#include "Recognition/marks/DynamicSpotter.h"
#include "Recognition/ocr/LineKinds.h"
#include "Recognition/ocr/OcrTexts.h"
#include "Recognition/ocr/TypeOfWords.h"

#include <cmath>
#include <regex>

namespace vx {

namespace {

constexpr std::string_view SameInBothCases = "copsvwxz"; // but for their size, which a lone letter does not tell

// Of a letter without a frame, in spaces
constexpr double LowestLetter = 1.3, HighestLetter = 3;
constexpr double FarthestFromBarline = 0.8, FarthestBehindSignatures = 1.5; // its middle; a chord stands over its note
constexpr int FarthestFromStaff = 9;
constexpr double LeastStrokeOfOnlyMark = 0.3;

constexpr double LeastRatioOfLarge = 1.2; // to the chords in its line

constexpr int LeastPartInFrame = 500; // per mille
constexpr int LongestStep = 3;        // in the alphabet; there may be no I, and one letter may not have been read

char ToCapital(char letter)
{
    return SameInBothCases.find(letter) != SameInBothCases.npos ? char(letter & ~0x20) : letter;
}

/// What is left of a profile without the lines that bound it, and the white inside them.
Span InsideLines(const Profile& ink)
{
    Span inside{0, ink.Size()};
    for (const bool black : {true, false}) {
        const auto isPassed = [&](int i) { return !inside.IsEmpty() && (ink[i] > 0) == black; };
        while (isPassed(inside.first))
            ++inside.first;
        while (isPassed(inside.end - 1))
            --inside.end;
    }
    return inside;
}

/// What stands in a circle, without that: the letter often touches it.
ToolkitImage PictureInCircle(const CRunLengthImage& image, const CRect& circle)
{
    ToolkitImage picture = NewBilevelImage(circle.Height(), circle.Width());
    const int thickness = image.ColumnRunAt(circle.Center().x, circle.top).Length();
    const double radius = circle.Width() / 2. - thickness - 1, middle = (circle.Width() - 1) / 2.;
    for (int y = 0; y < circle.Height(); ++y)
        if (std::abs(y - middle) < radius) {
            const int half = int(std::sqrt(radius * radius - (y - middle) * (y - middle)));
            const int left = circle.left + int(middle) - half, right = circle.left + int(middle) + half + 1;
            image.ForEachBlackRunOfRow(circle.top + y, left, right, [&](const Run& run) {
                const int start = std::max(run.start, left), end = std::min(run.end, right);
                SetImageBits(picture, start - circle.left, y, end - start, 1, true);
            });
        }
    InvertImage(picture); // as the engines take it
    return picture;
}

/// Of the clef, key and time that open a staff.
int EndOfSignatures(const CLocMgrSet& set, int staff)
{
    const StaveParams& lines = set.StaffData(staff).context;
    int end = lines.record->xStart;
    for (const CLocMgr* signs :
         std::initializer_list<const CLocMgr*>{&set.clefs, &set.keySignatures, &set.timeSignatures})
        for (int i = 0; i < signs->GetCount(); ++i)
            if (const auto& sign = signs->GetAt(i); sign.staff == staff && sign.rect.left < end + lines.height)
                end = std::max(end, sign.rect.right);
    return end;
}

/// A capital that stands apart from other words.
struct LoneLetter
{
    char letter;
    int staff;
    CRect box;
};

/// Whether such a letter may be a chord, like that word.
bool IsOfOneTypeWith(const CLocMgrSet& set, const CRect& letter, const SymbolResult& chord)
{
    return IsChordName(chord.Recognized) &&
           StrokeWidth(set.UnerasedImage(), letter) < LeastRatioOfBold * StrokeWidth(set.UnerasedImage(), chord.rect) &&
           letter.Height() < LeastRatioOfLarge * chord.rect.Height();
}

/// Whether its line holds a chord with such letters. In a key without signs, the first chord stands close to the clef.
bool IsOneOfChords(const CLocMgrSet& set, const LineResult& line, const LoneLetter& mark)
{
    return mark.letter <= 'G' && std::any_of(line.begin(), line.end(), [&](const SymbolResult& word) {
               return word.rect.left > mark.box.right && IsOfOneTypeWith(set, mark.box, word);
           });
}

/// Whether it stands close above a system, in the middle over a barline or before the first note.
bool StandsLikeMark(const CLocMgrSet& set, const BarlineTable& barlines, const LineResult& line, const LoneLetter& mark)
{
    const StaveParams& lines = set.StaffData(mark.staff).context;
    const int s = lines.Space(), x = mark.box.Center().x, room = lines.LinesAt(x).OuterTop() - mark.box.bottom;
    const auto isBelow = [&](const BarlineEntry& barline) {
        return std::abs(x - barline.Rect().Center().x) <= barline.Width() / 2 + FarthestFromBarline * s;
    };
    const BarlineRow& row = barlines[mark.staff];
    const bool isAtStart =
        x > lines.record->xStart - s && x <= EndOfSignatures(set, mark.staff) + FarthestBehindSignatures * s;
    return set.SystemOfStaff(mark.staff).first == mark.staff && room > -s && room < FarthestFromStaff * s &&
           mark.box.Height() >= LowestLetter * s && mark.box.Height() <= HighestLetter * s &&
           ((isAtStart && !IsOneOfChords(set, line, mark)) ||
            (!row.empty() && std::any_of(row.begin() + 1, row.end(), isBelow)));
}

/// Where another system has the number of its bar, a letter of that size is a misread number.
bool StandsLikeNumberOfBar(const CLocMgrSet& set, const LoneLetter& mark)
{
    const auto placeOf = [&](int staff, const CRect& box) { // beside the corner of its staff
        const StaveParams& lines = set.StaffData(staff).context;
        return box.Moved({-lines.record->xStart, -lines.LinesAt(box.left).Top()});
    };
    const CRect place = placeOf(mark.staff, mark.box);
    const int s = set.StaffData(mark.staff).context.Space();
    const auto isNumberThere = [&](const SymbolResult& word) {
        const int staff = StaffOfTempo(set, word.rect)->staffIndex;
        const CRect other = placeOf(staff, word.rect);
        return staff != mark.staff && word.Recognized.LeadingRunIn("0123456789") == word.Recognized &&
               std::abs(other.Center().x - place.Center().x) <= s && std::abs(other.top - place.top) <= s / 2 &&
               std::abs(other.bottom - place.bottom) <= s / 2;
    };
    return std::any_of(set.TextLines().begin(), set.TextLines().end(),
                       [&](const LineResult& line) { return std::any_of(line.begin(), line.end(), isNumberThere); });
}

bool StandsAlone(const LineResult& line, size_t i)
{
    const CRect& box = line[i].rect;
    return (i == 0 || box.left - line[i - 1].rect.right > box.Height()) &&
           (i + 1 == line.size() || line[i + 1].rect.left - box.right > box.Height());
}

/// The capital of a mark that has been read as one word with the dynamics beside it, as in "Af"; null for other words.
const SymbolResult* LetterAmongDynamics(const CLocMgrSet& set, const SymbolResult& word)
{
    constexpr std::string_view LettersOfDynamics = "mpPf";
    const SymbolResult* mark = nullptr;
    bool hasDynamic = false;
    for (const SymbolResult& glyph : set.textEngine->SymbolResults()) {
        if (glyph.Recognized.IsEmpty() || !Encloses(word.rect, glyph.rect))
            continue;
        const char letter = glyph.Recognized[0];
        if (IsMarkOfLetter(letter) || (glyph.iItalic > 0 && LettersOfDynamics.find(letter) != LettersOfDynamics.npos))
            hasDynamic = hasDynamic || IsLetterOfDynamic(set, glyph.rect);
        else if (mark != nullptr || letter < 'A' || letter > 'Z')
            return nullptr;
        else
            mark = &glyph;
    }
    return hasDynamic ? mark : nullptr;
}

/// From the first system to the last, and from left to right.
std::vector<LoneLetter> FindLettersLikeMarks(const CLocMgrSet& set, const BarlineTable& barlines)
{
    std::vector<LoneLetter> letters;
    for (const LineResult& line : set.TextLines()) {
        if (ReadsLikeVerse(line))
            continue;
        for (size_t i = 0; i < line.size(); ++i) {
            const bool isAlone = line[i].Recognized.GetLength() == 1;
            const SymbolResult* const read = isAlone ? &line[i] : LetterAmongDynamics(set, line[i]);
            const char letter = read != nullptr ? ToCapital(read->Recognized[0]) : '\0';
            if (letter < 'A' || letter > 'Z' || (isAlone && !StandsAlone(line, i)) ||
                set.rehearsalMarks.IsCovered(RectToXYWH(read->rect), LeastPartInFrame))
                continue;
            const LoneLetter mark{letter, StaffOfTempo(set, read->rect)->staffIndex, read->rect};
            if (StandsLikeMark(set, barlines, line, mark) && !(letter <= 'G' && StandsOnChord(set, mark.box)) &&
                !StandsLikeNumberOfBar(set, mark) && !IsLetterOfDynamic(set, read->rect))
                letters.push_back(mark);
        }
    }
    std::sort(letters.begin(), letters.end(), [](const LoneLetter& a, const LoneLetter& b) {
        return std::pair(a.staff, a.box.left) < std::pair(b.staff, b.box.left);
    });
    return letters;
}

bool AreInOrder(const LoneLetter& first, const LoneLetter& second)
{
    return second.letter > first.letter && second.letter - first.letter <= LongestStep;
}

bool IsBold(const CLocMgrSet& set, const LoneLetter& mark)
{
    return StrokeWidth(set.Image(), mark.box) >= LeastStrokeOfOnlyMark * set.StaffData(mark.staff).context.Space();
}

} // namespace

bool StandsOnChord(const CLocMgrSet& set, const CRect& letter)
{
    const auto isBelow = [&](const SymbolResult& word) {
        return word.rect.top >= letter.bottom && word.rect.top < letter.bottom + letter.Height() &&
               4 * std::abs(word.rect.left - letter.left) <= letter.Width() && IsOfOneTypeWith(set, letter, word);
    };
    return std::any_of(set.TextLines().begin(), set.TextLines().end(),
                       [&](const LineResult& line) { return std::any_of(line.begin(), line.end(), isBelow); });
}

CRect TextInFrame(const CRunLengthImage& image, const CRect& frame)
{
    const int corner = frame.Width() / 4; // may be round
    const Span rows = InsideLines(image.Rows({frame.left + corner, frame.top, frame.right - corner, frame.bottom}));
    const int top = frame.top + rows.first, bottom = frame.top + rows.end;
    const Span columns = InsideLines(image.Columns({frame.left, top, frame.right, bottom}));
    return {frame.left + columns.first, top, frame.left + columns.end, bottom};
}

void ReadRehearsalMark(CLocMgrSet& set, int staff, const CRect& frame, FrameShape shape)
{
    if (!set.options.text || set.SystemOfStaff(staff).first != staff)
        return;
    CTextOcr& reader = set.ShortReader();
    if (shape == FrameShape::Circle) {
        const ToolkitImage picture = PictureInCircle(set.Image(), frame);
        reader.RecognizeBlock({&picture.Header(), nullptr, set.pageImages.resolution},
                              {0, 0, frame.Width(), frame.Height()});
    }
    else if (const CRect place = TextInFrame(set.Image(), frame); !place.IsEmpty())
        reader.RecognizeBlock(set.pageImages, place);
    std::string text;
    for (const LineResult& line : reader.LineResults())
        for (const SymbolResult& word : line)
            text += word.Recognized.ToStdString();
    static const std::regex LetterOrNumber("[A-Za-z][0-9]?|([A-Z])\\1|[0-9]{1,4}"); // such as B, B1, BB or 120
    if (!text.empty())
        text[0] = ToCapital(text[0]);
    if (std::regex_match(text, LetterOrNumber))
        set.rehearsalMarks.AddMark(staff, frame, shape, text.c_str());
}

void FindRehearsalLetters(CLocMgrSet& set, const BarlineTable& barlines)
{
    const std::vector<LoneLetter> letters = FindLettersLikeMarks(set, barlines);
    for (size_t i = 0; i < letters.size(); ++i) {
        const bool followsOne = i > 0 && AreInOrder(letters[i - 1], letters[i]),
                   leadsToOne = i + 1 < letters.size() && AreInOrder(letters[i], letters[i + 1]);
        if (followsOne || leadsToOne || (letters.size() == 1 && IsBold(set, letters[i]))) {
            set.rehearsalMarks.AddMark(letters[i].staff, letters[i].box, FrameShape::None,
                                       CString(letters[i].letter, 1));
            set.trash.AddRect(letters[i].staff, letters[i].box);
        }
    }
}

} // namespace vx
