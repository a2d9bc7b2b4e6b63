/*
 * Finds the signs and lines beside a staff and measures the room they take, as a vertical reach
 * from their height and a list of stretches in bars. CollectSigns passes a staff's chunks and
 * spanners to StaffSign::Find, which filters them and builds the objects. These point into the
 * score, so they must not outlive it, and SetHeight changes it. Widths are measured in layout
 * units and turned into positions by StaffObstacles. FindExcess tells how much earlier a mark
 * begins so that it keeps off the margin, and ShownText breaks a text that no shift could fit in.
 */
#include "Score/Layout/StaffSign.h"

#include "Score/Chunks/Signs/GuitarChordChunk.h"
#include "Score/Chunks/Signs/TempoMarkChunk.h"
#include "Score/Chunks/Signs/TempoSymbolChunk.h"
#include "Score/Chunks/Signs/TextChunk.h"
#include "Score/Chunks/SimpleMeasureChunk.h"
#include "Score/Chunks/Spanners/HairpinChunkData.h"
#include "Score/Chunks/Spanners/LongPedalChunkData.h"
#include "Score/Chunks/Spanners/TupletChunkData.h"
#include "Score/DocumentSettings.h"
#include "Score/Drawing/ScoreFontSet.h"
#include "Score/Drawing/TextDataDrawer.h"
#include "Score/Edits/PageTexts.h"
#include "Score/Edits/WordsForAll.h"
#include "Score/Layout/ETextStyleMgr.h"
#include "Score/Layout/Fingerings.h"
#include "Score/Layout/ScorePage.h"
#include "Score/Layout/SignTable.h"
#include "Score/Layout/StaffLine.h"
#include "Score/Layout/StaffObstacles.h"
#include "Score/Layout/SystemLine.h"
#include "Score/Measure.h"
#include "Score/Part.h"
#include "Score/Score.h"
#include "Score/ScoreDocument.h"
#include "Score/Staff.h"
#include "Score/System.h"

#include <algorithm>
#include <cstdlib>
#include <iterator>

namespace vx {

namespace {

constexpr double GapBehindWord = 1.5; // staff spaces, before its metronome mark

/// Of those with a height of their own.
bool StandsBesideStaff(RecordTag tag)
{
    return std::any_of(std::begin(SignTable), std::end(SignTable), [&](const Sign& sign) { return sign.tag == tag; });
}

/// Titles belong to the page, and fingerings to their notes.
bool IsLoose(const CTextChunk& text)
{
    return text.tag == tags::Rehearsal || (!BelongsToPage(text) && FindFingeredEvent(text) == nullptr);
}

// One staff space is Steps(2) high, so a length of half the line spacing comes out as half of
// Steps(2).
int32_t AsHeight(const CMeasure& measure, int32_t length) { return length * Steps(2) / measure.GetRowLineSpacing(); }

/// The letters of a text, with their frame if they have one.
struct TextBox
{
    explicit TextBox(const CTextChunk& text)
    {
        constexpr int32_t RoomOfFrame = 700; // layout units on each side
        const CMeasure& measure = *text.GetMeasure();
        const CETextStyleMgr& styles = measure.GetScore().textStyles;
        const ShownText shown(text);
        const CTextDataDrawer drawer(shown.text, styles, CTextDataDrawer::InLayoutUnits);
        const bool isFramed = (styles.GetStyle(text.GetTextData().styleIndex).frame & tagETextStyle::Framed) != 0;
        const int32_t frame = isFramed ? RoomOfFrame : 0;
        // The height of a line has some room around the letters.
        const int32_t room = isFramed ? 0 : AsHeight(measure, drawer.GetLinePitch()) / 5;
        // ShownText may have raised a broken text; rise carries that into a reach that counts from
        // the stored pitch. Letters hang down from their height: one unframed line with a line
        // pitch and a drawn height of 100, in heights, and no rise has a room of 20 and reaches
        // from -20 to -80.
        const int32_t rise = shown.height - text.GetPitch();
        reach = {rise + AsHeight(measure, frame) - room, rise + room - AsHeight(measure, drawer.GetHeight() + frame)};
        right = drawer.GetMaxLineWidth() + frame;
    }

    Extent reach;
    int32_t right; ///< in layout units
};

} // namespace

// This changes a copy of the table's row. A pedal's hook height replaces the value there, even by
// a smaller one, whereas a hairpin keeps at least the row's above, on both sides.
Sign SignOf(const CLongChunkData& line)
{
    Sign sign = SignOf(line.tag);
    if (line.tag == tags::PedalLine)
        sign.above = line.GetProperty(CLongPedalChunkData::HookHeight);
    if (line.tag == tags::Hairpin)
        sign.above = sign.below = std::max(sign.above, line.GetProperty(CHairpinChunkData::Opening));
    return sign;
}

Extent ExtentOfTuplet(const CTupletChunkData& tuplet)
{
    // The braces matter: this overload of minmax returns values, while the one with two arguments
    // returns references, which would dangle after temporaries.
    const auto [lower, upper] =
        std::minmax({CompleteHeight(tuplet.GetStartHeight()), CompleteHeight(tuplet.GetEndHeight())});
    const int32_t reach = SignOf(tags::Tuplet).above;
    // With ends at 20 and 26 and a reach of 5, a bracket above takes 31 to 20, and one below 26 to
    // 15.
    return tuplet.IsBelow() ? Extent{upper, lower - reach} : Extent{upper + reach, lower};
}

int32_t HalfWidthOfNumber(const CTupletChunkData& tuplet, const CMeasure& measure)
{
    // One staff space per character and one to spare: a single digit counts as two wide and
    // reaches one to either side.
    const int32_t width = (tuplet.GetText().GetLength() + 1) * measure.GetRowLineSpacing();
    return StaffObstacles::AsPositions(measure, width) / 2;
}

Extent ReachOfText(const CTextChunk& text) { return TextBox(text).reach; }

int32_t RightOfText(const CTextChunk& text) { return text.GetLinearX() + TextBox(text).right; }

// An appearance with neither name nor diagram leaves both sizes at 0. With both, the heights add
// up and the wider of the two sets the width.
ChordSymbolSize::ChordSymbolSize(const CGuitarChordChunk& symbol)
{
    constexpr int32_t LargestPercent = 1000; // A damaged file may hold any size.
    constexpr int32_t LetterWidth = 430;
    constexpr int32_t RoomOfName = 1100;
    constexpr int32_t RoomOfMarks = 130; // over the strings
    constexpr int32_t UsualRows = 5;     // Without a diagram the name stands as high as those beside it.
    const CScoreDocument& document = symbol.GetMeasure()->GetScore().GetDocument();
    const auto sized = [&](int32_t length, uint32_t percentSetting) {
        return length * std::clamp(document.GetPageInt(percentSetting), 0, LargestPercent) / 100;
    };
    const CGuitarChunkData& chord = symbol.GetChord();
    const int32_t shown = symbol.GetAppearanceInForce();
    if (shown == setting::ChordNameAndFretboard || shown == setting::FretboardOnly) {
        width = sized(static_cast<int32_t>(chord.GetStringCount() + 1) * StringSpacing, setting::ChordScale);
        height = sized((chord.GetRowCount() > 0 ? chord.GetRowCount() : UsualRows) * FretSpacing + RoomOfMarks,
                       setting::ChordScale);
    }
    if (shown == setting::ChordNameAndFretboard || shown == setting::ChordNameOnly) {
        width =
            std::max(width, sized(symbol.BuildDocumentChordName().GetLength() * LetterWidth, setting::ChordNameSize));
        height += sized(RoomOfName, setting::ChordNameSize);
    }
}

// Of the symbols less than two staff spaces away to either side, this takes the highest that is at
// least Steps(2) lower, so in a stack of three the top one finds the middle one. The symbol itself
// drops out, its distance being 0.
CGuitarChordChunk* FindSymbolUnder(const CGuitarChordChunk& symbol)
{
    constexpr int32_t LeastWay = Steps(2);
    const int32_t nearby = 2 * symbol.GetMeasure()->GetParam(CMeasure::LineSpacing);
    CGuitarChordChunk* highest = nullptr;
    for (const auto& chunk : symbol.GetMeasure()->GetChunks()) {
        if (chunk->tag == tags::GuitarChord && !chunk->IsHidden() &&
            std::abs(chunk->GetLinearX() - symbol.GetLinearX()) < nearby &&
            symbol.GetPitch() - chunk->GetPitch() >= LeastWay &&
            (highest == nullptr || chunk->GetPitch() > highest->GetPitch()))
            highest = static_cast<CGuitarChordChunk*>(chunk.get());
    }
    return highest;
}

StaffSign::StaffSign(CMeasureSimplePosChunk& mark) : mark(&mark)
{
    const CMeasure& measure = *mark.GetMeasure();
    if (mark.tag == tags::GuitarChord) {
        const ChordSymbolSize size(static_cast<const CGuitarChordChunk&>(mark));
        const int32_t half = StaffObstacles::AsPositions(measure, size.width / 2);
        reach = {AsHeight(measure, size.height), 0};
        AddStretch(measure, mark.GetPosition() - half, mark.GetPosition() + half);
        return;
    }
    const auto* text = dynamic_cast<const CTextChunk*>(&mark);
    if (text == nullptr) {
        const Sign& sign = SignOf(mark.tag);
        reach = {sign.above, -sign.below};
        auto [from, to] = StaffObstacles::ReachOf(mark, sign);
        const auto* tempo = mark.tag == tags::TempoMark ? static_cast<const CTempoMarkChunk*>(&mark) : nullptr;
        if (const CTempoSymbolChunk* word = tempo == nullptr ? nullptr : FindWordBeside(*tempo)) {
            // The mark is printed behind its word, so this shift has to come before the excess is
            // measured from its end.
            const int32_t room = StaffObstacles::AsPositions(measure, RoomOfWord(*word, measure.GetRowLineSpacing()));
            from += room;
            to += room;
        }
        const int32_t excess = StaffObstacles::AsPositions(measure, FindExcess(mark, measure.XOfPosition(to)));
        AddStretch(measure, from - excess, to - excess);
        if (excess > 0)
            AddBarsBefore(measure, from - excess);
        return;
    }
    const TextBox box(*text);
    reach = box.reach;
    const int32_t head = measure.GetLayoutClearance();
    // Fingers of neighbouring notes stand side by side. Words keep clear of the ledger line of the note behind them.
    const bool isFingering = FindFingeredEvent(*text) != nullptr;
    const int32_t excess = StaffObstacles::AsPositions(measure, FindExcess(mark, mark.GetLinearX() + box.right));
    const int32_t from = mark.GetPosition() - excess;
    AddStretch(measure, from - (isFingering ? 0 : head),
               from + StaffObstacles::AsPositions(measure, box.right) + (isFingering ? 0 : head / 2));
    if (excess > 0)
        AddBarsBefore(measure, from);
}

StaffSign::StaffSign(CLongChunkData& line) : line(&line)
{
    const Sign sign = SignOf(line);
    reach = {sign.above, -sign.below};
    StaffObstacles::ForEachStretch(line, [&](const CMeasure& measure, int32_t from, int32_t to) {
        stretches.push_back({&measure, from, to});
    });
}

/// A word may go on over the notes of the next bars, and over the accidental before them.
void StaffSign::AddStretch(const CMeasure& measure, int32_t from, int32_t to)
{
    stretches.push_back({&measure, from, to});
    int32_t right = measure.XOfPosition(to) - measure.XOfPosition(MeasureWidth);
    for (const CMeasure* next = measure.GetNextSystemMeasure();
         next != nullptr && !next->GetSystem().OpensLine() && right > next->GetContentLeft();
         next = next->GetNextSystemMeasure()) {
        // Starting at -MeasureWidth takes in what stands before the first position. If 500 units
        // stick out and the next bar is 400 wide with its content at 100, the range ends 400 units
        // into that content, and 100 are left for the bar after it.
        stretches.push_back({next, -MeasureWidth, StaffObstacles::AsPositions(*next, right - next->GetContentLeft())});
        right -= next->GetSystemWidth();
    }
}

/// One that would run into the margin begins earlier.
void StaffSign::AddBarsBefore(const CMeasure& measure, int32_t from)
{
    int32_t left = measure.XOfPosition(from);
    const CMeasure* bar = &measure; // The first one of a part may not have been laid out yet.
    // The tests for the start of the line and of the part come before GetPrevSystemMeasure, whose
    // result is used without a null check.
    while (left < 0 && !bar->GetSystem().OpensLine() && !bar->GetSystem().IsFirstInPart()) {
        bar = bar->GetPrevSystemMeasure();
        left += bar->GetSystemWidth();
        // From -300, a previous bar of 200 brings left to -100 and the walk goes on; another of
        // 500 brings it to 400 and ends it. The range runs to twice MeasureWidth to take in what
        // stands behind the bar's last position.
        stretches.push_back({bar, bar->PositionOfX(left), 2 * MeasureWidth});
    }
}

// The tag is tested first, as the cast at the end relies on the tags of SignTable belonging to
// chunks of that class. A text must also be loose, which is not asked of other signs.
std::optional<StaffSign> StaffSign::Find(CMeasureChunk& chunk)
{
    if (!StandsBesideStaff(chunk.tag) || chunk.IsHidden() || !IsOwnHeight(chunk.GetPitch()) || !chunk.CountsWithNotes())
        return std::nullopt;
    const auto* text = dynamic_cast<const CTextChunk*>(&chunk);
    return text == nullptr || IsLoose(*text) ? std::optional(StaffSign(static_cast<CMeasureSimplePosChunk&>(chunk)))
                                             : std::nullopt;
}

std::optional<StaffSign> StaffSign::Find(CLongChunkData& line)
{
    const bool isShown = StandsBesideStaff(line.tag) && line.IsMeasureAnchored() && !line.IsHidden() &&
                         !line.GetPieces().empty() && IsOwnHeight(line.GetBasePitch());
    return isShown ? std::optional(StaffSign(line)) : std::nullopt;
}

// The constructors set exactly one of mark and line, and the methods below tell the two kinds
// apart by that.
const CScoreObject& StaffSign::GetObject() const
{
    return mark != nullptr ? static_cast<const CScoreObject&>(*mark) : *line;
}

int32_t StaffSign::GetHeight() const { return mark != nullptr ? mark->GetPitch() : line->GetBasePitch(); }

void StaffSign::SetHeight(int32_t height)
{
    if (mark != nullptr)
        mark->SetPitch(height);
    else
        line->SetBasePitch(height);
}

bool StaffSign::IsName() const
{
    const auto* text = dynamic_cast<const CTextChunk*>(mark);
    return text != nullptr && NamesPeopleOrWork(text->GetTextData());
}

// Compares the staff with the largest visible one that is neither ossia nor tablature. With an own
// staff space of 100, another of 140 gives 1.4, one of 104 leaves the size at 1, and one of 200 is
// cut to 1.5. A tablature itself gets 1.
double FindSizeOfTempo(const CMeasure& measure)
{
    constexpr double Noticeable = 1.05, Largest = 1.5;
    const double own = std::max(measure.GetRowLineSpacing(), 1);
    double size = 1;
    for (const auto& other : measure.GetSystem().GetMeasures()) {
        const CStaff& staff = other->GetStaff();
        if (other->IsVisible() && !staff.IsOssia() && !staff.IsTablature())
            size = std::max(size, other->GetRowLineSpacing() / own);
    }
    return measure.GetStaff().IsTablature() || size < Noticeable ? 1 : std::min(size, Largest);
}

/// Words are as large as suits most staves, also over one that is much smaller.
static double FindLeastSizeOfWords(const CMeasure& measure)
{
    // Ossias and tablatures count here, unlike in FindSizeOfTempo. The result may be below 1, but
    // WidthOfWord takes the larger of the two sizes, and the other is at least 1.
    std::vector<int32_t> staffSpaces;
    for (const auto& other : measure.GetSystem().GetMeasures()) {
        if (other->IsVisible())
            staffSpaces.push_back(other->GetRowLineSpacing());
    }
    return FindTypicalStaffSpace(staffSpaces) / static_cast<double>(std::max(measure.GetRowLineSpacing(), 1));
}

int32_t WidthOfWord(const CTempoSymbolChunk& word, int32_t staffSpace)
{
    const CMeasure& measure = *word.GetMeasure();
    return static_cast<int32_t>(
        staffSpace * std::max(FindSizeOfTempo(measure), FindLeastSizeOfWords(measure)) *
        ScoreFontSet::MeasureTempoWord(measure.GetScore().GetDocument(), word.GetKind(), word.GetName()));
}

int32_t RoomOfWord(const CTempoSymbolChunk& word, int32_t staffSpace)
{
    return WidthOfWord(word, staffSpace) + static_cast<int32_t>(GapBehindWord * staffSpace);
}

// The first visible word within a hundredth of MeasureWidth decides, and none after it is looked
// at. If the mark behind that word would run past its line, the answer is null and the mark is not
// moved behind the word.
CTempoSymbolChunk* FindWordBeside(const CTempoMarkChunk& mark)
{
    constexpr int32_t Near = MeasureWidth / 100;
    const int32_t space = mark.GetMeasure()->GetRowLineSpacing();
    for (const auto& chunk : mark.GetMeasure()->GetChunks()) {
        if (chunk->tag != tags::TempoSymbol || chunk->IsHidden() ||
            std::abs(chunk->GetPosition() - mark.GetPosition()) > Near)
            continue;
        auto* word = static_cast<CTempoSymbolChunk*>(chunk.get());
        const int32_t right = mark.GetLinearX() + RoomOfWord(*word, space) + SignOf(tags::TempoMark).width * space;
        return FindExcess(mark, right) > 0 ? nullptr : word;
    }
    return nullptr;
}

/// Returns how far a text may reach beyond the line of a bar: up to the margin of the page where the line is short, and
/// close to the edge of the paper when the user has put it behind the line.
static int32_t FindPaperBehindLine(const CSystem& bar, bool isBehindLine)
{
    const SystemLine* line = bar.GetPart().FindSystemLineOfBar(bar);
    if (line == nullptr)
        return 0;
    const PageFormat& page = line->GetPage().GetFormat();
    const int32_t lineEnd = page.leftMargin + line->GetLeftIndent() + line->GetBarAreaWidth();
    return std::max(page.width - (isBehindLine ? Unprinted : page.rightMargin) - lineEnd, 0);
}

/// Returns where the line of a mark begins and ends, from the start of its bar.
static std::pair<int32_t, int32_t> FindEndsOfLine(const CMeasureChunk& mark)
{
    const CSystem& bar = mark.GetMeasure()->GetSystem();
    // Bars of 300, 400 and 500 on one line, with the mark in the second, give a start of -300 and
    // an end of 900.
    int32_t start = 0;
    for (const CSystem* first = &bar; !first->OpensLine() && first->GetPrevSystem() != nullptr;
         first = first->GetPrevSystem())
        start -= first->GetPrevSystem()->GetWidth();
    int32_t end = mark.GetMeasure()->GetSystemWidth();
    for (const CSystem* next = bar.GetNextSystem(); next != nullptr && !next->OpensLine(); next = next->GetNextSystem())
        end += next->GetWidth();
    return {start, end};
}

// Returns the overrun, but no more than the way back to the start of the line. With a line from
// -300 to 900 and a mark at 50, an end at 1000 gives 100, while one at 1400 overruns by 500 and
// gives 350.
int32_t FindExcess(const CMeasureChunk& mark, int32_t right)
{
    const bool isText = mark.tag == tags::Text || mark.tag == StartMarkerTag(tags::Accelerando);
    const bool mayMove =
        isText || mark.tag == tags::TempoMark || mark.tag == tags::TempoSymbol || mark.tag == tags::Expression;
    const CMeasure& measure = *mark.GetMeasure();
    if (!mayMove || right <= measure.GetSystemWidth() || measure.GetStaff().GetPart().pageSetup.FollowsScan())
        return 0;
    const auto [start, end] = FindEndsOfLine(mark);
    int32_t room = end;
    // Texts and the words of an accelerando may use the paper behind the line; the other marks
    // that can move have to end with the line itself.
    if (isText && right > room)
        room += FindPaperBehindLine(measure.GetSystem(), mark.GetLinearX() >= room);
    const bool isTitle = mark.tag == tags::Text && right > room && BelongsToPage(static_cast<const CTextChunk&>(mark));
    if (isTitle || right <= room)
        return 0;
    const int32_t roomBefore = std::max(mark.GetLinearX() - start, 0); // which a single long word may exceed
    return std::min(right - room, roomBefore);
}

namespace {

/// A line of a text, as it can be broken at its blanks.
class BreakableLine
{
public:
    BreakableLine(const CTextDataDrawer& drawer, const TextData& text, int index) : letters(text.GetLine(index))
    {
        const auto xOf = [&](size_t column) { return drawer.MeasurePrefix(index, static_cast<int>(column)); };
        // Runs up to and including the size, so an empty line still gives one empty word and words
        // is never empty. Two blanks in a row give an empty word between them.
        for (size_t start = 0; start <= letters.size(); start = words.back().end + 1) {
            const size_t end = std::min(letters.find(U' ', start), letters.size());
            words.push_back({start, end, xOf(start), xOf(end)});
        }
    }

    /// As few pieces as it takes, of about the same length: so they begin near their note. A longer word stays whole.
    std::vector<std::u32string> Break(int32_t room) const
    {
        std::vector<std::u32string> pieces = BreakAt(room);
        // Narrows the width by about a twentieth of the room until more pieces would be needed.
        // Leaving blanks aside, four words of 300 in a room of 1000 first break into 900 and 300;
        // at 898 they become 600 and 600, and below 600 the count grows, which ends the loop. The
        // added 1 keeps the width shrinking when the room is below 20.
        for (int32_t width = room; pieces.size() > 1 && width > 0;) {
            width -= room / 20 + 1;
            std::vector<std::u32string> narrower = BreakAt(width);
            if (narrower.size() > pieces.size())
                break;
            pieces = std::move(narrower);
        }
        return pieces;
    }

private:
    struct Word
    {
        size_t start;
        size_t end;
        int32_t left;
        int32_t right;
    };

    std::vector<std::u32string> BreakAt(int32_t width) const
    {
        std::vector<std::u32string> pieces;
        for (size_t first = 0, next = 0; first < words.size(); first = next) {
            // The first word is taken whatever its width; otherwise one that is too long would
            // keep the outer loop from advancing.
            while (next < words.size() && (next == first || words[next].right - words[first].left <= width))
                ++next;
            pieces.push_back(letters.substr(words[first].start, words[next - 1].end - words[first].start));
        }
        return pieces;
    }

    // Held by reference, so the string that GetLine returned must outlive this object.
    const std::u32string& letters;
    std::vector<Word> words;
};

} // namespace

ShownText::ShownText(const CTextChunk& chunk) : text(chunk.GetTextData()), height(chunk.GetPitch())
{
    const CMeasure& measure = *chunk.GetMeasure();
    const CTextDataDrawer drawer(chunk.GetTextData(), measure.GetScore().textStyles, CTextDataDrawer::InLayoutUnits);
    const int32_t width = drawer.GetMaxLineWidth();
    if (chunk.tag != tags::Text || width <= measure.GetSystemWidth() || !HasLetters(text) ||
        measure.GetStaff().GetPart().pageSetup.FollowsScan())
        return;
    const auto [start, end] = FindEndsOfLine(chunk);
    // What lies before the mark counts as room too, because FindExcess can move the text back as
    // far as the start of the line.
    const int32_t room = end + FindPaperBehindLine(measure.GetSystem(), chunk.GetLinearX() >= end) - start;
    if (width <= room || BelongsToPage(chunk))
        return;
    text.lines.clear();
    const auto lineCount = static_cast<int>(chunk.GetTextData().lines.size());
    // The lines are read from the chunk, as those of the copy have just been cleared. Breaks
    // already in the text are kept, since its lines are broken one by one.
    for (int line = 0; line < lineCount; ++line) {
        for (std::u32string& piece : BreakableLine(drawer, chunk.GetTextData(), line).Break(room))
            text.lines.push_back(std::move(piece));
    }
    // Over the staff the text goes up by one line pitch for each line added: one line broken into
    // three rises by two, so the last stays where the single one stood. Below, the height stays
    // and the text grows downwards.
    if (IsOwnHeight(height) && height >= HeightAt(4))
        height += AsHeight(measure, drawer.GetLinePitch()) * (static_cast<int32_t>(text.lines.size()) - lineCount);
}

// Marks come first, in the order of the bars, and the spanners after them.
std::vector<StaffSign> CollectSigns(const CStaff& staff)
{
    std::vector<StaffSign> signs;
    for (const CMeasure* measure : staff.GetMeasures()) {
        if (measure->HoldsOnlyVerticalEvents())
            continue;
        for (const auto& chunk : measure->GetChunks()) {
            if (std::optional<StaffSign> sign = StaffSign::Find(*chunk))
                signs.push_back(*std::move(sign));
        }
    }
    for (const auto& spanner : staff.GetSpanners()) {
        if (std::optional<StaffSign> sign = StaffSign::Find(*spanner))
            signs.push_back(*std::move(sign));
    }
    return signs;
}

} // namespace vx
