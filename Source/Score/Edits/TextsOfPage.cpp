#include "Score/Edits/TextsOfPage.h"

#include "Score/Chunks/Notes/VerticalEventChunk.h"
#include "Score/Chunks/Signs/TextChunk.h"
#include "Score/Chunks/Spanners/LongChunkData.h"
#include "Score/Drawing/TextDataDrawer.h"
#include "Score/Edits/WordsForAll.h"
#include "Score/Layout/Fingerings.h"
#include "Score/Layout/Movements.h"
#include "Score/Layout/ScorePage.h"
#include "Score/Layout/StaffLine.h"
#include "Score/Layout/SystemLine.h"
#include "Score/Measure.h"
#include "Score/Operations/EditTransaction.h"
#include "Score/Operations/ScoreOperations.h"
#include "Score/Part.h"
#include "Score/Score.h"
#include "Score/ScoreDocument.h"
#include "Score/Staff.h"
#include "Score/System.h"
#include "Score/SystemManager.h"

#include <QRegularExpression>
#include <algorithm>
#include <cstdlib>
#include <optional>

namespace vx {

namespace {

// In layout units
constexpr int32_t OuterEdge = 25 * UnitsPerMillimetre; ///< Of a sheet, where running heads and feet stand.

// In staff spaces. Nearer texts belong to the music.
constexpr int LeastAboveStaff = 6;
constexpr int LeastBelowStaff = 4;
constexpr int LeastAbovePublisher = 2;
constexpr int LeastAboveFoot = 1; // in the middle of the lower edge of a scan

/// The composer and the author of the words stand at the ends of the first line, often as near to it as a tempo.
bool IsNameAtEndOfLine(const PlacedText& placed, const StaffLine& staffLine)
{
    const SystemLine& line = staffLine.GetSystemLine();
    const PageFormat& format = line.GetPage().GetFormat();
    const int32_t near = MostDifferenceFromPrint(format, placed.box);
    return placed.box.bottom <= line.GetStaffLineY(staffLine) &&
           (placed.box.left <= format.leftMargin + line.GetLeftIndent() + near ||
            placed.box.right >= format.width - format.rightMargin - near) &&
           NamesPeopleOrWork(placed.text->GetTextData());
}

bool BeginsMusic(const SystemLine& line) { return line.IsFirstOfPart() || BeginsMovement(line.FirstBar()); }

bool MayHaveTitle(const SystemLine& line) { return BeginsMusic(line) || line.GetPart().pageSetup.FollowsScan(); }

constexpr int32_t HighestDirection = HeightAt(32);

/// Where no notes reach far up, some print sets the title right above the staff. Its size and its place tell it.
bool IsTitleCloseToStaff(const PlacedText& placed, const StaffLine& staffLine)
{
    constexpr double SmallestTitle = 1.3; // by ordinary words
    const SystemLine& line = staffLine.GetSystemLine();
    const CTextChunk& text = *placed.text;
    return BeginsMusic(line) && (placed.box.top + placed.box.bottom) / 2 < line.GetStaffLineY(staffLine) &&
           StandsInMiddle(placed.box, line.GetPage()) &&
           GetPitchOfLines(text, text.GetTextData().styleIndex) >=
               SmallestTitle * GetPitchOfLines(text, CETextStyleMgr::DefaultStyle);
}

/// "Not fast", "Intro" and "I." begin over the first note or the metre, in letters like those of other words. They
/// belong to the music, though high notes may push them as far up as titles stand.
bool IsDirectionAtStart(const CTextChunk& text, const SystemLine& line)
{
    constexpr double TallestLetters = 3.5, RoomOfMetre = 5, WidthOfNote = 2; // staff spaces
    const CMeasure& measure = *text.GetMeasure();
    const CMeasureChunk* note = measure.FindChunkByTag(tags::VerticalEvent);
    if (!BeginsMusic(line) || &measure.GetSystem() != &line.FirstBar() || note == nullptr ||
        text.GetPitch() > HighestDirection)
        return false;
    const double space = measure.GetParam(CMeasure::LineSpacing);
    const double behindNote = (text.GetLinearX() - note->GetLinearX()) / space;
    return behindNote >= -RoomOfMetre && behindNote <= WidthOfNote &&
           GetPitchOfLines(text, text.GetTextData().styleIndex) <= TallestLetters * space &&
           (IsTextForAll(text.GetTextData(), true) || IsNumberOfMovement(text.GetTextData())) &&
           !NamesPeopleOrWork(text.GetTextData());
}

/// Returns whether the text stands under the title and the names that the program puts over the first line. High notes
/// push directions as far up as titles stand elsewhere.
bool StandsUnderHeadings(const CRect& box, const SystemLine& line)
{
    const ScorePage& page = line.GetPage();
    const int32_t end = page.GetFormat().topMargin + page.GetHeaderHeight();
    return page.GetHeaderHeight() > 0 && line.IsFirstOnPage() && !line.GetPart().pageSetup.FollowsScan() &&
           (box.top + box.bottom) / 2 > end;
}

/// Where the program lays out the pages, the music has all the room between their margins, and high notes push its
/// words far up. On a scan running heads and feet come nearer to it. A lower margin may have no room for the foot,
/// which then stands as low as it can be printed.
bool StandsInMargin(const CRect& box, const ScorePage& page)
{
    constexpr int32_t Tolerance = UnitsPerMillimetre / 10; // The heights of texts are rounded.
    const PageFormat& format = page.GetFormat();
    const int32_t foot = std::max(format.bottomMargin, Unprinted + box.Height());
    return box.bottom <= format.topMargin + Tolerance || box.top >= format.height - foot - Tolerance;
}

/// Of the numbers over a line, as those of a tempo, only the highest may be that of the page.
bool IsNumberUnderOther(const CTextChunk& text, const StaffLine& staffLine)
{
    const auto isHigher = [&](const auto& chunk) {
        return chunk->tag == tags::Text && !chunk->IsHidden() && chunk->GetPitch() > text.GetPitch() &&
               !HasLetters(static_cast<const CTextChunk&>(*chunk).GetTextData());
    };
    const auto holdsHigher = [&](const CMeasure* measure) {
        return std::any_of(measure->GetChunks().begin(), measure->GetChunks().end(), isHigher);
    };
    const auto& measures = staffLine.GetMeasures();
    return !HasLetters(text.GetTextData()) && std::any_of(measures.begin(), measures.end(), holdsHigher);
}

/// The fingerings and the words of notes that reach far up or down stand as far from the staff as running heads and
/// feet do. Titles and feet begin with a capital letter, unlike most words for one player.
bool BelongsToNotes(const PlacedText& placed, const StaffLine& staffLine, bool below)
{
    const CTextChunk& text = *placed.text;
    if (!below && IsNumberUnderOther(text, staffLine))
        return true;
    if (const CVerticalEventChunk* event = FindFingeredEvent(text))
        return StandsBelow(text, *event) == below;
    const TextData& data = text.GetTextData();
    if (!HasLetters(data) || NamesPeopleOrWork(data) || NamesPublisher(data) ||
        ((below || BeginsMusic(staffLine.GetSystemLine())) && IsTextForAll(data, true)))
        return false;
    const int32_t edge = FindEdgeOfMusic(placed, staffLine, below);
    const int32_t distance = below ? placed.box.top - edge : edge - placed.box.top;
    return distance < (below ? LeastBelowStaff : LeastAboveStaff) * staffLine.GetStaffSpace();
}

/// The music of a full page may come very near to its foot. Words for players hardly ever stand in the middle there.
bool StandsInMiddleOfLowerEdge(const CRect& box, const ScorePage& page)
{
    constexpr int32_t LowestLine = 12 * UnitsPerMillimetre;
    return page.GetPart().pageSetup.FollowsScan() && StandsInMiddle(box, page) &&
           box.top >= page.GetFormat().height - LowestLine;
}

bool StandsBelowMusic(const PlacedText& placed, const StaffLine& staffLine)
{
    const SystemLine& line = staffLine.GetSystemLine();
    const int32_t below = placed.box.top - line.GetStaffLineY(staffLine) - staffLine.GetHeight();
    const int least = StandsInMiddleOfLowerEdge(placed.box, line.GetPage()) ? LeastAboveFoot
                      : NamesPublisher(placed.text->GetTextData())          ? LeastAbovePublisher
                                                                            : LeastBelowStaff;
    return below >= least * staffLine.GetStaffSpace() && !BelongsToNotes(placed, staffLine, true);
}

/// Whether words stand as low under the other lines of the page. So do the later verses of a song.
bool StandsLikeVerse(const CTextChunk& text, const ScorePage& page)
{
    constexpr int32_t Tolerance = 2 * HeightOfStep;
    const CMeasure& own = *text.GetMeasure();
    const auto standsAsLow = [&](const auto& chunk) {
        return chunk->tag == tags::Text && !chunk->IsHidden() && chunk->GetPitch() <= text.GetPitch() + Tolerance;
    };
    const auto& lines = page.GetLines();
    return HasLetters(text.GetTextData()) && std::any_of(lines.begin(), std::prev(lines.end()), [&](const auto& line) {
               const std::vector<CSystem*> bars = line->GetBars();
               return std::any_of(bars.begin(), bars.end(), [&](const CSystem* bar) {
                   const auto& chunks = bar->GetMeasure(own.GetStaffIndex())->GetChunks();
                   return std::any_of(chunks.begin(), chunks.end(), standsAsLow);
               });
           });
}

/// Further verses stand below the last line of a song, which may end its page. A copyright of several lines stands in
/// the middle, or names the publisher.
bool IsFurtherVerse(const PlacedText& placed, const ScorePage& page)
{
    const TextData& words = placed.text->GetTextData();
    const CSystem* next = page.GetLines().back()->LastBar().GetNextSystem();
    return words.lines.size() > 1 && (next == nullptr || BeginsMovement(*next)) && !NamesPublisher(words) &&
           !StandsInMiddle(placed.box, page);
}

/// Right below a title that is written over the music, its second line may come as near to the staff as a tempo does.
void AddSubtitle(std::vector<PlacedText>& head, const ScorePage& page)
{
    const auto title = std::find_if(head.begin(), head.end(), [](const PlacedText& placed) {
        return placed.text->GetTextData().styleIndex == CETextStyleMgr::TitleStyle;
    });
    if (title == head.end())
        return;
    const CRect box = title->box;
    for (const PlacedText& other : FindPlacedTexts(FindStaffOfHead(page), IsAnyText)) {
        const bool isNew =
            std::none_of(head.begin(), head.end(), [&](const PlacedText& known) { return known.text == other.text; });
        if (isNew && std::abs(other.box.top - box.bottom) < other.box.Height() / 2 && StandsInMiddle(other.box, page) &&
            HasLetters(other.text->GetTextData()) && !IsTextForAll(other.text->GetTextData(), false))
            head.push_back(other);
    }
}

bool BeginsNumberedVerse(const TextData& text)
{
    static const QRegularExpression number(QStringLiteral("^\\s*\\d+\\.\\s*\\p{L}+(\\P{L}+\\p{L}+){2}"));
    return number.match(text.OnOneLine().ToQString()).hasMatch();
}

/// A source or a note of the editor, below the last line and at its side. Copyrights stand in the middle.
bool IsRemark(const PlacedText& placed, const ScorePage& page)
{
    const QString words = placed.text->GetTextData().OnOneLine().ToQString().trimmed();
    return words.count(QLatin1Char(' ')) >= 3 && !StandsInMiddle(placed.box, page);
}

/// On a scan each line of a further verse is a text of its own, and the lowest ones stand where feet do elsewhere.
void LeaveOutVersesAndRemarks(std::vector<PlacedText>& foot, const ScorePage& page)
{
    const CSystem* next = page.GetLines().back()->LastBar().GetNextSystem();
    if (foot.empty() || (next != nullptr && !BeginsMovement(*next)))
        return;
    std::vector<PlacedText> verses = FindPlacedTexts(FindStaffOfFoot(page), StandsBelowMusic);
    const auto isInFoot = [&](const PlacedText& placed) {
        return std::any_of(foot.begin(), foot.end(),
                           [&](const PlacedText& other) { return other.text == placed.text; });
    };
    verses.erase(std::remove_if(verses.begin(), verses.end(), isInFoot), verses.end());
    const auto isNextBelow = [](const PlacedText& lower, const PlacedText& upper) {
        const int32_t height = upper.box.Height(), near = 2 * height; // Verses have some room between them.
        return HasLetters(upper.text->GetTextData()) && std::abs(height - lower.box.Height()) <= height / 5 &&
               upper.box.top < lower.box.top && lower.box.top <= upper.box.top + near &&
               std::abs(upper.box.left - lower.box.left) <= near;
    };
    std::sort(foot.begin(), foot.end(), [](const auto& a, const auto& b) { return a.box.top < b.box.top; });
    const auto isVerse = [&](const PlacedText& placed) {
        const TextData& words = placed.text->GetTextData();
        const bool goesOn = std::any_of(verses.begin(), verses.end(),
                                        [&](const PlacedText& verse) { return isNextBelow(placed, verse); });
        if (!HasLetters(words) || NamesPublisher(words) ||
            (!goesOn && !BeginsNumberedVerse(words) && !IsRemark(placed, page)))
            return false;
        verses.push_back(placed);
        return true;
    };
    std::vector<PlacedText> left;
    std::copy_if(foot.begin(), foot.end(), std::back_inserter(left),
                 [&](const auto& placed) { return !isVerse(placed); });
    foot = std::move(left);
}

/// A foot of several lines is one block. On a low page the music may come so near to the upper ones that these seem to
/// belong to it.
void AddLinesAbove(std::vector<PlacedText>& foot, const ScorePage& page)
{
    const std::vector<PlacedText> others = FindPlacedTexts(FindStaffOfFoot(page), IsAnyText);
    const auto isNextAbove = [](const PlacedText& upper, const PlacedText& lower) {
        return upper.text->GetTextData().styleIndex == lower.text->GetTextData().styleIndex &&
               upper.box.top < lower.box.top && std::abs(upper.box.bottom - lower.box.top) < lower.box.Height() / 4 &&
               upper.box.left < lower.box.right && lower.box.left < upper.box.right;
    };
    for (size_t i = 0; i < foot.size(); ++i) {
        for (const PlacedText& other : others) {
            const bool isNew = std::none_of(foot.begin(), foot.end(),
                                            [&](const PlacedText& known) { return known.text == other.text; });
            if (isNew && isNextAbove(other, foot[i]))
                foot.push_back(other);
        }
    }
}

} // namespace

int64_t HeightOfTopLine(const StaffLine& staffLine)
{
    return HeightFromOwnStaff + int64_t{staffLine.GetTopPosition()} * HeightOfStep;
}

/// A text that was dragged with Shift may count its height from the staff above or below its own.
static const StaffLine& FindStaffOfHeight(const StaffLine& staffLine, int32_t height)
{
    const auto& staffLines = staffLine.GetSystemLine().GetStaffLines();
    const auto own = static_cast<size_t>(staffLine.GetSystemLine().IndexOfStaffLine(staffLine));
    const int32_t from = height & HeightFlags;
    const size_t index = from == HeightFromStaffAbove ? own - 1 : from == HeightFromStaffBelow ? own + 1 : own;
    return index < staffLines.size() ? *staffLines[index] : staffLine;
}

CRect FindBoxOfText(const StaffLine& staffLine, size_t column, const CTextChunk& text)
{
    const SystemLine& line = staffLine.GetSystemLine();
    int32_t left = line.GetPage().GetFormat().leftMargin + line.GetLeftIndent() + text.GetLinearX();
    for (size_t before = 0; before < column; ++before)
        left += line.GetColumns()[before].bar->GetWidth();
    const StaffLine& from = FindStaffOfHeight(staffLine, text.GetPitch());
    const int32_t height = (text.GetPitch() & ~HeightFlags) | HeightFromOwnStaff;
    const int64_t above = height - HeightOfTopLine(from);
    const auto top = int32_t(line.GetStaffLineY(from) - above * from.GetStaffSpace() / HeightOfStep / 2);
    const CTextDataDrawer drawer(text.GetTextData(), text.GetMeasure()->GetScore().textStyles,
                                 CTextDataDrawer::InLayoutUnits);
    return {CPoint(left, top), CSize(drawer.GetMaxLineWidth(), drawer.GetHeight())};
}

/// How far the end or the middle of a recognised text may lie from where it was in print. Wide ones differ more.
int32_t MostDifferenceFromPrint(const PageFormat& format, const CRect& box)
{
    return format.width / 40 + box.Width() / 8;
}

/// In layout units, from one line of words to the next.
double GetPitchOfLines(const CTextChunk& text, int style)
{
    return CTextDataDrawer::GetLinePitch(text.GetMeasure()->GetScore().textStyles.GetStyle(style),
                                         CTextDataDrawer::InLayoutUnits);
}

/// Returns where on the page the chords end that a text stands over or under, or the staff, which may reach farther.
int32_t FindEdgeOfMusic(const PlacedText& placed, const StaffLine& staffLine, bool below)
{
    const SystemLine& line = staffLine.GetSystemLine();
    const int32_t space = staffLine.GetStaffSpace();
    const int32_t top = line.GetStaffLineY(staffLine);
    int32_t edge = below ? top + staffLine.GetHeight() : top;
    int32_t left = line.GetPage().GetFormat().leftMargin + line.GetLeftIndent();
    for (const CMeasure* measure : staffLine.GetMeasures()) {
        for (const CVerticalEventChunk* event : measure->CollectVerticalEvents()) {
            const int32_t x = left + event->GetLinearX();
            if (event->CollectStems().empty() || x < placed.box.left - space || x > placed.box.right + space)
                continue;
            const int64_t above = FindEdge(*event, below) - HeightOfTopLine(staffLine);
            const auto y = static_cast<int32_t>(top - above * space / HeightOfStep / 2);
            edge = below ? std::max(edge, y) : std::min(edge, y);
        }
        left += measure->GetSystem().GetWidth();
    }
    return edge;
}

bool StandsAtHead(const PlacedText& placed, const StaffLine& staffLine)
{
    const SystemLine& line = staffLine.GetSystemLine();
    if (IsDirectionAtStart(*placed.text, line)) // Where the first line has little room above it, it reaches the names.
        return false;
    if (StandsBesideHeadings(placed, line.GetPage()))
        return true;
    const int32_t above = line.GetStaffLineY(staffLine) - placed.box.top;
    const bool isFarUp = line.GetPart().pageSetup.FollowsScan()
                             ? placed.box.bottom <= OuterEdge && above >= LeastAboveStaff * staffLine.GetStaffSpace()
                             : above > 0 && StandsInMargin(placed.box, line.GetPage());
    const bool isUnderHeadings = StandsUnderHeadings(placed.box, line);
    const bool standsThere = (MayHaveTitle(line) && placed.text->StandsInHeader() && !isUnderHeadings) ||
                             (!isUnderHeadings && IsTitleCloseToStaff(placed, staffLine)) ||
                             (BeginsMusic(line) && IsNameAtEndOfLine(placed, staffLine)) || isFarUp;
    return standsThere && !BelongsToNotes(placed, staffLine, false);
}

bool IsAnyText(const PlacedText&, const StaffLine&) { return true; }

std::vector<PlacedText> FindPlacedTexts(const StaffLine* staffLine,
                                        bool (*belongs)(const PlacedText&, const StaffLine&))
{
    std::vector<PlacedText> found;
    for (size_t column = 0; staffLine != nullptr && column < staffLine->GetMeasures().size(); ++column) {
        for (const auto& chunk : staffLine->GetMeasures()[column]->GetChunks()) {
            if (chunk->tag != tags::Text || chunk->IsHidden())
                continue;
            auto& text = static_cast<CTextChunk&>(*chunk);
            const PlacedText placed = {&text, FindBoxOfText(*staffLine, column, text)};
            if (belongs(placed, *staffLine))
                found.push_back(placed);
        }
    }
    return found;
}

/// The staff at which titles stand: an ossia above it comes and goes without them.
StaffLine* FindStaffOfHead(const SystemLine& line)
{
    const auto& staffLines = line.GetStaffLines();
    const auto found =
        std::find_if(staffLines.begin(), staffLines.end(), [](const auto& staffLine) { return !staffLine->IsOssia(); });
    return found == staffLines.end() ? line.FirstStaff() : found->get();
}

StaffLine* FindStaffOfHead(const ScorePage& page) { return FindStaffOfHead(*page.GetLines().front()); }

StaffLine* FindStaffOfFoot(const SystemLine& line)
{
    const int count = line.NormalStaffCount();
    return count == 0 ? line.LastStaff() : line.NormalStaffLine(count - 1);
}

StaffLine* FindStaffOfFoot(const ScorePage& page) { return FindStaffOfFoot(*page.GetLines().back()); }

std::vector<PlacedText> FindHead(const ScorePage& page)
{
    if (page.GetLines().empty())
        return {};
    std::vector<PlacedText> head = FindPlacedTexts(FindStaffOfHead(page), StandsAtHead);
    AddSubtitle(head, page);
    return head;
}

std::vector<PlacedText> FindTextsOfFirstStaff(const ScorePage& page)
{
    return page.GetLines().empty() ? std::vector<PlacedText>() : FindPlacedTexts(FindStaffOfHead(page), IsAnyText);
}

std::vector<PlacedText> FindFoot(const ScorePage& page)
{
    if (page.GetLines().empty())
        return {};
    std::vector<PlacedText> texts = FindPlacedTexts(FindStaffOfFoot(page), StandsBelowMusic);
    // Some print leaves much room below. There the publisher tells where the foot begins.
    int32_t top = INT32_MAX;
    for (const PlacedText& placed : texts) {
        if (NamesPublisher(placed.text->GetTextData()))
            top = std::min(top, placed.box.top - placed.box.Height() / 2);
    }
    const bool isScan = page.GetPart().pageSetup.FollowsScan();
    const int32_t edge = page.GetFormat().height - OuterEdge;
    const auto belongsToMusic = [&](const PlacedText& placed) {
        const bool standsAtEdge = isScan ? placed.box.top >= edge : StandsInMargin(placed.box, page);
        return placed.box.top < top &&
               (!standsAtEdge || StandsLikeVerse(*placed.text, page) || (!isScan && IsFurtherVerse(placed, page)));
    };
    texts.erase(std::remove_if(texts.begin(), texts.end(), belongsToMusic), texts.end());
    if (isScan)
        LeaveOutVersesAndRemarks(texts, page);
    else
        AddLinesAbove(texts, page);
    return texts;
}

const SystemLine* FindLastLineOfLeftHalf(const ScorePage& page)
{
    const auto& lines = page.GetLines();
    const auto isInNextHalf = [](const auto& line, const auto& next) {
        const StaffLine& first = *line->FirstStaff(); // The halves of a line that was cut stand at one height.
        return next->GetStaffLineY(*next->FirstStaff()) + first.GetHeight() < line->GetStaffLineY(first);
    };
    const auto last = std::adjacent_find(lines.begin(), lines.end(), isInNextHalf);
    return last == lines.end() || !page.GetPart().pageSetup.FollowsScan() ? nullptr : last->get();
}

std::vector<PlacedText> FindFootOfLeftHalf(const ScorePage& page)
{
    const SystemLine* last = FindLastLineOfLeftHalf(page);
    std::vector<PlacedText> texts;
    if (last != nullptr)
        texts = FindPlacedTexts(FindStaffOfFoot(*last), StandsBelowMusic);
    const int32_t edge = page.GetFormat().height - OuterEdge;
    texts.erase(
        std::remove_if(texts.begin(), texts.end(), [&](const PlacedText& placed) { return placed.box.top < edge; }),
        texts.end());
    return texts;
}

bool StandsBesideHeadings(const PlacedText& placed, const ScorePage& page)
{
    constexpr int32_t Tolerance = UnitsPerMillimetre / 10; // The music begins right below.
    return page.GetHeaderHeight() != 0 &&
           placed.box.bottom <= page.GetFormat().topMargin + page.GetHeaderHeight() + Tolerance;
}

bool StandsInMiddle(const CRect& box, const ScorePage& page)
{
    return std::abs(box.left + box.right - page.GetSize().cx) < page.GetSize().cx / 10;
}

PrintedHeadings FindPrintedHeadings(const CPart& part)
{
    const ScorePage& page = *part.FirstPage();
    const int32_t middle = page.GetSize().cx / 2;
    const auto letterHeight = [](const CTextChunk& text) {
        return GetPitchOfLines(text, text.GetTextData().styleIndex);
    };
    const auto isHigher = [](const CTextChunk& text, const CTextChunk* other) {
        return other == nullptr || text.GetPitch() > other->GetPitch();
    };
    PrintedHeadings found;
    for (const auto& [text, box] : FindHead(page)) {
        if (StandsInMiddle(box, page)) {
            const double larger = found.title == nullptr ? 1 : letterHeight(*text) - letterHeight(*found.title);
            if (larger > 0 || (larger == 0 && isHigher(*text, found.title)))
                found.title = text;
        }
        else if (box.left > middle && box.right > middle * 3 / 2 && isHigher(*text, found.composer))
            found.composer = text;
        else if (box.right < middle && NamesPeopleOrWork(text->GetTextData()) && !NamesPlayer(text->GetTextData()) &&
                 isHigher(*text, found.author))
            found.author = text;
    }
    return found;
}

bool BelongsToPage(const CTextChunk& text)
{
    const CMeasure& measure = *text.GetMeasure();
    const CPart& part = measure.GetStaff().GetPart();
    const SystemLine* line = part.NeedsPagination() ? nullptr : part.FindSystemLineOfBar(measure.GetSystem());
    if (line == nullptr)
        return text.StandsInHeader();
    // High notes may push a direction as far up as titles stand.
    const bool standsInHeader = MayHaveTitle(*line) ? text.StandsInHeader() : text.GetPitch() > HighestDirection;
    const StaffLine* staffLine = line->FindStaffLine(measure.GetStaff());
    if (standsInHeader && staffLine == FindStaffOfHead(*line)) {
        const auto column = static_cast<size_t>(measure.GetIndex() - line->FirstBar().GetIndex());
        const PlacedText placed = {const_cast<CTextChunk*>(&text), FindBoxOfText(*staffLine, column, text)};
        return !IsDirectionAtStart(text, *line) && !BelongsToNotes(placed, *staffLine, false) &&
               (NamesPeopleOrWork(text.GetTextData()) || !StandsUnderHeadings(placed.box, *line));
    }
    const auto stands = [&](const std::vector<PlacedText>& texts) {
        return std::any_of(texts.begin(), texts.end(), [&](const PlacedText& placed) { return placed.text == &text; });
    };
    const bool isTempo = !line->GetPage().IsFirstPage() && IsTextForAll(text.GetTextData(), false);
    return (line->IsFirstOnPage() && !isTempo && stands(FindHead(line->GetPage()))) ||
           (line->IsLastOnPage() && stands(FindFoot(line->GetPage())));
}

} // namespace vx
