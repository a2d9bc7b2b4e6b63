/*
 * Keeps texts that belong to the sheet, such as titles, names, feet and verses below songs, at
 * their places while edits move the bars on which they hang. A text is measured as a box on the
 * laid-out page, remembered as a distance from the left, the middle or the right plus a height,
 * and written back as a position in a measure and a pitch. Objects that remember places must be
 * built before the edit, and put back after it on fresh pages. Much of the order here follows from
 * that: a changed room above a staff counts for boxes after the next Paginate.
 */
#include "Score/Edits/PageTexts.h"

#include "Score/Chunks/Notes/VerticalEventChunk.h"
#include "Score/Chunks/Signs/BarlineChunk.h"
#include "Score/Chunks/Signs/JumpChunk.h"
#include "Score/Chunks/Signs/TextChunk.h"
#include "Score/Chunks/Spanners/LongChunkData.h"
#include "Score/Drawing/TextDataDrawer.h"
#include "Score/Edits/PlayersPart.h"
#include "Score/Edits/SelectedBars.h"
#include "Score/Edits/WordsForAll.h"
#include "Score/Layout/BarContents.h"
#include "Score/Layout/Fingerings.h"
#include "Score/Layout/LyricRow.h"
#include "Score/Layout/Movements.h"
#include "Score/Layout/PageChoice.h"
#include "Score/Layout/ScorePage.h"
#include "Score/Layout/StaffLine.h"
#include "Score/Layout/StaffSign.h"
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

#include <algorithm>
#include <cstdlib>
#include <optional>
#include <set>

namespace vx {

namespace {

// In layout units
constexpr int32_t OuterEdge = 25 * UnitsPerMillimetre; ///< Of a sheet, where running heads and feet stand.
// A text that is off by less than this stays untouched, so that the rounding from page units to
// positions and heights and back does not make a change that the undo list would have to keep.
constexpr int32_t Noticeable = UnitsPerMillimetre / 4;

// In staff spaces. Nearer texts belong to the music.
constexpr int LeastBelowTitle = 4; // down to the staff
constexpr int UsualRoom = 6;       // above and below a staff, where nothing else tells

/// The height of a text whose top lies there on the page.
int32_t HeightAtY(const StaffLine& staffLine, int32_t y)
{
    // On the page y grows downwards while heights grow upwards, so the difference is taken from
    // the staff line to the point. A staff space is two steps: with a staff space of 100, a point
    // 250 above the top line lies five steps above it. The product is built in 64 bits, and a
    // staff space of 0 counts as 1.
    const int64_t above = staffLine.GetSystemLine().GetStaffLineY(staffLine) - y;
    return int32_t(HeightOfTopLine(staffLine) + above * 2 * HeightOfStep / std::max(staffLine.GetStaffSpace(), 1));
}

// The text keeps its measure; its position in that measure is found anew from the shifted x. So a
// large shift can leave it before the start of the bar or behind its end, which is fine for texts
// of the page.
void MoveAside(CEditTransaction& transaction, CTextChunk& text, int32_t shift)
{
    text.SetPositionWithUndo(transaction, text.GetMeasure()->PositionOfX(text.GetLinearX() + shift));
}

// The box must come from the present layout, since the shift is the difference between it and the
// wanted left edge.
void MoveBackAside(CEditTransaction& transaction, const PlacedText& placed, int32_t left)
{
    if (std::abs(left - placed.box.left) >= Noticeable)
        MoveAside(transaction, *placed.text, left - placed.box.left);
}

// A pitch tells where the top edge of a text is, so the wanted top can be converted directly. The
// staff line must be the one at which the text hangs, or the height would be counted from the
// wrong staff.
void MoveBackInHeight(CEditTransaction& transaction, const PlacedText& placed, const StaffLine& staffLine, int32_t top)
{
    if (std::abs(top - placed.box.top) >= Noticeable)
        placed.text->SetPitchWithUndo(transaction, HeightAtY(staffLine, top));
}

/// Whether a title may hang on this bar. Behind the end of a repeat it would begin another piece, and a new line.
bool ContinuesPiece(const CSystem& bar)
{
    const CBarlineChunk& barline = *bar.GetStartBarline();
    // The comparison relies on the order of the barline kinds: those up to Single let a piece go
    // on, while later ones and any jump at the barline stop the search for a place.
    return barline.GetKind() <= CBarlineChunk::Single && barline.GetJumps().empty();
}

/// Returns the measure of a line, and the position in it, that lie so far from the left edge of the page. That may be
/// beyond the end of the measure.
MeasurePosition FindPlace(const StaffLine& staffLine, int32_t x)
{
    const SystemLine& line = staffLine.GetSystemLine();
    const auto& columns = line.GetColumns();
    // From here x counts from the start of the current bar. For a text left of the music it is
    // negative, which keeps it in the first bar at a place before its start.
    x -= line.GetPage().GetFormat().leftMargin + line.GetLeftIndent();
    size_t column = 0;
    // The walk ends at the last bar, or before one with which another piece may begin. With bars
    // of 300 and 400 and x = 350 it goes on to the second bar with x = 50; if a repeat ended
    // between them it would stay in the first one with x = 350.
    for (; column + 1 < columns.size() && x >= columns[column].bar->GetWidth() &&
           ContinuesPiece(*columns[column + 1].bar);
         ++column)
        x -= columns[column].bar->GetWidth();
    CMeasure& measure = *staffLine.GetMeasures()[column];
    return {&measure, measure.PositionOfX(x)};
}

/// Puts a text so that its top left corner lies there on the page. Returns it.
CTextChunk& PutText(CEditTransaction& transaction, const StaffLine& staffLine, const TextData& data, CPoint corner)
{
    // The place is looked up in the laid-out line, so the part must have been paginated since the
    // last change of widths or lines. The text can come to hang on any bar of the line, not just
    // the first.
    const MeasurePosition place = FindPlace(staffLine, corner.x);
    CTextChunk& text = *CTextChunk::Insert(transaction, *place.measure, place.position);
    text.SetTextDataWithUndo(transaction, data);
    text.SetPitchWithUndo(transaction, HeightAtY(staffLine, corner.y));
    return text;
}

/// Returns where a text begins that lies so far from the left (0), the middle (1) or the right (2) of the music.
int32_t FindLeft(const PageFormat& format, int32_t x, int32_t width, int side)
{
    // With a sheet of 210, margins of 20 and 10 and a text of 40 the room is 140. For x = 0 the
    // text begins at 20 on the left, at 90 in the middle, and at 160 on the right, where it ends
    // at the margin. FindPlaceInWidth is the inverse of this.
    const int32_t room = format.width - format.leftMargin - format.rightMargin - width;
    return format.leftMargin + x + room * side / 2;
}

/// A name that stood before the indented first line of a scan would begin outside other paper, and a long one may end
/// there, as its letters are wider than those in print: it begins or ends with the music.
int32_t FindLeft(const PageFormat& format, const PlaceInWidth& place, int32_t width)
{
    const int32_t left = FindLeft(format, place.x, width, place.side);
    const bool isOutside = (place.side == PlaceInWidth::Left && left < Unprinted) ||
                           (place.side == PlaceInWidth::Right && left + width > format.width - Unprinted);
    // Outside the printable width the remembered distance is given up and the side is kept. A text
    // in the middle keeps its distance in any case.
    return isOutside ? FindLeft(format, 0, width, place.side) : left;
}

/// The staff at the top or at the bottom of a scanned page has all the room up to the margin. It gets what such a staff
/// has in the other lines.
void ResetRoomAtEndsOfPages(CEditTransaction& transaction, const CPart& part)
{
    const std::vector<SystemLine*> lines = part.CollectLines();
    std::vector<int32_t> above, below;
    // Lines in the middle of pages tell the usual room: the first line of a page is no measure for
    // the room above, and the last one none for the room below.
    for (const SystemLine* line : lines) {
        if (!line->IsFirstOnPage())
            above.push_back(line->FirstStaff()->FirstMeasure().GetParam(CMeasure::SpaceAbove));
        if (!line->IsLastOnPage())
            below.push_back(line->LastStaff()->FirstMeasure().GetParam(CMeasure::SpaceBelow));
    }
    for (const SystemLine* line : lines) {
        if (line->IsFirstOnPage()) {
            StaffLine& staffLine = *line->FirstStaff();
            const int32_t usual = FindUsualRoom(above, staffLine);
            int32_t room = usual;
            // A head still has to fit between the edge and the staff, so its height above the
            // staff may exceed the usual room. The first line of the part is left out and gets the
            // usual room alone. The boxes are those of the layout before this change, as nothing
            // is paginated in between.
            for (const PlacedText& title :
                 line->IsFirstOfPart() ? std::vector<PlacedText>() : FindHead(line->GetPage()))
                room = std::max(room, line->GetStaffLineY(staffLine) - title.box.top);
            // First the whole staff line gets the usual room, then its first bar alone the larger
            // one. The other way round the first bar would lose what the title needs.
            staffLine.SetSpaceAboveWithUndo(transaction, usual);
            if (room > usual) // The other bars may begin the next line after another edit.
                staffLine.FirstMeasure().SetParamWithUndo(transaction, CMeasure::SpaceAbove, room);
        }
        if (line->IsLastOnPage())
            line->LastStaff()->SetSpaceBelowWithUndo(transaction, FindUsualRoom(below, *line->LastStaff()));
    }
    // The other bars of a line are ready to begin the next one, whose room was another until now.
    for (SystemLine* line : lines)
        line->ResetBarParamsFromNext(transaction);
}

} // namespace

// Takes the middle value, so that a few lines with very high notes do not count. Of an even number
// it is the upper one of the two: 3, 5, 9 and 11 give 9. The vector is a copy because the search
// reorders it.
int32_t FindUsualRoom(std::vector<int32_t> rooms, const StaffLine& staffLine)
{
    if (rooms.empty())
        return UsualRoom * staffLine.GetStaffSpace();
    const auto middle = rooms.begin() + std::ptrdiff_t(rooms.size() / 2);
    std::nth_element(rooms.begin(), middle, rooms.end());
    return *middle;
}

// Measures the text as it would be drawn with the present styles of the score. Whoever is about to
// scale the letters has to multiply the result, as BreakWideTexts does.
static CSize FindSize(const TextData& text, const CScore& score)
{
    const CTextDataDrawer drawer(text, score.textStyles, CTextDataDrawer::InLayoutUnits);
    return {drawer.GetMaxLineWidth(), drawer.GetHeight()};
}

/// As the first page prints the name, at the end of its headings.
static CRect FindBoxOfComposer(const CPart& part)
{
    const ScorePage& page = *part.FirstPage();
    const PageFormat& format = page.GetFormat();
    const CSize size = FindSize({part.GetScore()->composer, CETextStyleMgr::ComposerStyle}, *part.GetScore());
    // The name ends at the right margin, and its lower edge is the end of the header. It is given
    // whether or not the page shows a composer, so callers ask showComposer or the height of the
    // header first.
    return {CPoint(format.width - format.rightMargin - size.cx, format.topMargin + page.GetHeaderHeight() - size.cy),
            size};
}

/// As the first page prints the title.
static CRect FindBoxOfTitle(const CPart& part)
{
    const ScorePage& page = *part.FirstPage();
    const PageFormat& format = page.GetFormat();
    const CSize size = FindSize({part.GetScore()->title, CETextStyleMgr::TitleStyle}, *part.GetScore());
    // The title is centred on the sheet itself, while FindLeft centres between the margins. With a
    // width of 2100 and margins of 300 and 100 these middles are 1050 and 1150. A negative
    // titleOffset raises it.
    return {CPoint((format.width - size.cx) / 2, format.topMargin + part.titleOffset + page.GetTitleHeight() - size.cy),
            size};
}

/// As a pupil's name does, or the number of a song.
static bool StandsAbove(const CRect& box, const CRect& title) { return box.bottom <= (title.top + title.bottom) / 2; }

// Without a printed title its box means nothing, so nothing can stand above it then.
static bool StandsAboveTitleOfPage(const CRect& box, const CPart& part)
{
    return part.FirstPage()->GetTitleHeight() > 0 && StandsAbove(box, FindBoxOfTitle(part));
}

static LevelInHead FindLevelOnPage(const CRect& box, const CPart& part)
{
    if (StandsAboveTitleOfPage(box, part))
        return LevelInHead::AboveTitle;
    // A header higher than the title alone has a line for the composer. The title is asked first,
    // so a text above both counts as above the title.
    const bool showsComposer = part.FirstPage()->GetHeaderHeight() > part.FirstPage()->GetTitleHeight();
    return showsComposer && StandsAbove(box, FindBoxOfComposer(part)) ? LevelInHead::OverComposer
                                                                      : LevelInHead::BesideNames;
}

/// Returns how far a text under the title must rise, with the title, to keep off the names in the line below it.
static int32_t FindRiseOverNames(const CRect& text, const std::vector<CRect>& names)
{
    constexpr int32_t Gap = UnitsPerMillimetre;
    int32_t rise = 0;
    for (const CRect& name : names) {
        // Just names that lie below the text in its width, or nearer to it than the gap, can
        // demand a rise. With a gap of 40, a text that ends at 500 and a name that begins at 450
        // the rise is 90. A text that is already higher gives a negative number, which the start
        // value of 0 hides.
        if (text.left < name.right + Gap && name.left < text.right + Gap)
            rise = std::max(rise, text.bottom + Gap - name.top);
    }
    return rise;
}

/// Breaks a text at the blank nearest to its middle. Returns false when it has none.
static bool BreakIntoTwoLines(TextData& text)
{
    // A text that has several lines already is not broken again. Whenever this returns false the
    // text is unchanged, so callers may go on with it.
    if (text.lines.size() != 1)
        return false;
    const std::u32string words = text.lines.front();
    const size_t middle = words.size() / 2;
    const size_t before = words.rfind(U' ', middle), behind = words.find(U' ', middle);
    if (before == std::u32string::npos && behind == std::u32string::npos)
        return false;
    // In "Suite for two violins" the middle is at 10, with blanks at 9 and 13. The first one is
    // nearer, which gives "Suite for" and "two violins". At equal distances the later blank wins.
    const bool takesFirst =
        behind == std::u32string::npos || (before != std::u32string::npos && middle - before < behind - middle);
    const size_t blank = takesFirst ? before : behind;
    // The blank itself goes, so that the second line does not begin with it. The words were copied
    // above because this replaces the lines they came from.
    text.lines = {words.substr(0, blank), words.substr(blank + 1)};
    return true;
}

// The lines are stacked from the last one upwards, so that the last stands as low as a printer can
// reach and the order of reading is kept. A page without lines has no staff to hold them and gets
// none.
void AddToFoot(CEditTransaction& transaction, const ScorePage& page, const std::vector<TextData>& lines)
{
    const PageFormat& format = page.GetFormat();
    int32_t top = format.height - Unprinted;
    for (auto line = lines.rbegin(); line != lines.rend() && !page.GetLines().empty(); ++line) {
        TextData text = *line;
        const auto findSize = [&] { return FindSize(text, *page.GetPart().GetScore()); };
        // The size is measured again after this, since a broken line is lower in width but needs
        // more height. A text without a blank stays as wide as it was.
        if (findSize().cx > format.width - 2 * Unprinted)
            BreakIntoTwoLines(text);
        const CSize size = findSize();
        top -= size.cy;
        PutText(transaction, *FindStaffOfFoot(page), text, {FindLeft(format, 0, size.cx, 1), top});
    }
}

// The text ends where the title begins, but it does not go higher than the printer reaches. The
// title must have its final offset by now.
static void AddAboveTitle(CEditTransaction& transaction, const CPart& part, const FirstPageText& text)
{
    const ScorePage& page = *part.FirstPage();
    const CSize size = FindSize(text.text, *part.GetScore());
    PutText(
        transaction, *FindStaffOfHead(page), text.text,
        {FindLeft(page.GetFormat(), text.across, size.cx), std::max(FindBoxOfTitle(part).top - size.cy, Unprinted)});
}

// Feet are put first, then the texts under the title and beside the composer, and those above the
// title last, since their place depends on how far the title has to rise. A page without lines has
// no staff on which they could hang.
void AddToFirstPage(CEditTransaction& transaction, CPart& part, const std::vector<FirstPageText>& texts)
{
    const ScorePage& page = *part.FirstPage();
    if (page.GetLines().empty())
        return;
    std::vector<FirstPageText> head;
    std::vector<TextData> foot;
    for (const FirstPageText& text : texts) {
        if (text.place == FirstPageText::Foot)
            foot.push_back(text.text);
        else if (text.place != FirstPageText::AboveTitle)
            head.push_back(text);
    }
    AddToFoot(transaction, page, foot);
    const PageFormat& format = page.GetFormat();
    const auto sizeOf = [&](const TextData& text) { return FindSize(text, *part.GetScore()); };
    const int32_t headerEnd = format.topMargin + page.GetHeaderHeight();
    // The places serve as indices here, so their order in the enumeration matters. Texts under the
    // title are stacked downwards from the composer's line; those beside the composer shall end
    // with the header.
    int32_t tops[] = {headerEnd - ScorePage::ComposerHeight, headerEnd}; // by their places
    for (const FirstPageText& text : head) {
        // Their whole height is taken off in advance. With two names of 40 and a header that ends
        // at 500 the first begins at 420 and the second at 460.
        if (text.place != FirstPageText::UnderTitle)
            tops[text.place] -= sizeOf(text.text).cy;
    }
    std::vector<CRect> boxes, names;
    if (part.showComposer)
        names.push_back(FindBoxOfComposer(part));
    // The boxes are kept in the order of the head, so that the same index finds a text and its box
    // in the loops below. Names are collected here as well, as all must be known before a rise can
    // be found.
    for (const FirstPageText& text : head) {
        const CSize size = sizeOf(text.text);
        const int side = text.place == FirstPageText::BesideComposer ? 0 : 1;
        boxes.emplace_back(CPoint(FindLeft(format, 0, size.cx, side), tops[text.place]), size);
        tops[text.place] += size.cy;
        if (text.place == FirstPageText::BesideComposer)
            names.push_back(boxes.back());
    }
    int32_t rise = 0;
    for (size_t i = 0; i < head.size(); ++i) {
        if (head[i].place == FirstPageText::UnderTitle)
            rise = std::max(rise, FindRiseOverNames(boxes[i], names));
    }
    // The title may go up by half of the margin at most, however long the names are, so that it
    // keeps off the edge of the sheet.
    rise = std::min(rise, format.topMargin / 2);
    // The offset counts downwards, so a rise is subtracted. The texts under the title get the same
    // rise below and keep their distance from it, while the names beside the composer stay.
    if (rise > 0)
        part.SetParamWithUndo(transaction, CPart::TitleOffset, part.titleOffset - rise);
    for (size_t i = 0; i < head.size(); ++i) {
        const int32_t top = boxes[i].top - (head[i].place == FirstPageText::UnderTitle ? rise : 0);
        PutText(transaction, *FindStaffOfHead(page), head[i].text, {boxes[i].left, top});
    }
    for (const FirstPageText& text : texts) { // The title may have risen.
        if (text.place == FirstPageText::AboveTitle)
            AddAboveTitle(transaction, part, text);
    }
}

static PlaceInWidth FindPlaceInWidth(const CRect& box, const PageFormat& format)
{
    constexpr int NearMiddle = 20; // a share of the width
    // On a sheet of 2100 with margins of 200, a box from 900 to 1250 is 700 from the left margin
    // and 650 from the right one, so it lies 25 right of the middle. That is less than a twentieth
    // of the width, 105, so its place is the middle with 25. A box from 300 to 500 becomes left
    // with 100.
    const int32_t fromLeft = box.left - format.leftMargin;
    const int32_t fromRight = format.width - format.rightMargin - box.right;
    const int32_t fromMiddle = (fromLeft - fromRight) / 2;
    if (std::abs(fromMiddle) < format.width / NearMiddle)
        return {PlaceInWidth::Middle, fromMiddle};
    // A distance from the right is negative when the text ends before the margin, so that FindLeft
    // can add it for each side alike.
    return fromLeft < fromRight ? PlaceInWidth{PlaceInWidth::Left, fromLeft}
                                : PlaceInWidth{PlaceInWidth::Right, -fromRight};
}

static std::vector<PlacedText> FindHeadOfLaterPiece(const SystemLine& line);

// Makes a later piece the first one of its part: the old head goes, and title and composer of the
// piece move from texts into the fields of the score. What is neither is returned with a place, in
// the form AddToFirstPage takes. The lines must still be those of the layout before, since the
// boxes of the headings decide which is which.
std::vector<FirstPageText> GiveFirstPageTo(CEditTransaction& transaction, CPart& part, CSystem& nextPiece)
{
    for (const PlacedText& former : FindHead(*part.FirstPage()))
        former.text->DeleteWithUndo(transaction);
    const SystemLine& line = *part.FindSystemLineOfBar(nextPiece);
    const PageFormat& format = line.GetPage().GetFormat();
    const StaffLine& staffLine = *FindStaffOfHead(line);
    CString title, composer;
    std::vector<FirstPageText> others;
    const std::vector<PlacedText> headings = FindHeadOfLaterPiece(line);
    // The title is the text with the largest letters, whatever its style says. Without headings
    // this is the end of the vector, which is not touched, as the loop below does not run then.
    const auto largest =
        std::max_element(headings.begin(), headings.end(), [](const PlacedText& a, const PlacedText& b) {
            return GetPitchOfLines(*a.text, a.text->GetTextData().styleIndex) <
                   GetPitchOfLines(*b.text, b.text->GetTextData().styleIndex);
        });
    const auto isWrittenAsComposer = [](const PlacedText& placed) {
        return placed.text->GetTextData().styleIndex == CETextStyleMgr::ComposerStyle;
    };
    // When one heading has the style of a composer, no other one is taken for the composer.
    // Otherwise any text on the right half may be.
    const bool namesComposer = std::any_of(headings.begin(), headings.end(), isWrittenAsComposer);
    for (const PlacedText& placed : headings) {
        const TextData text = placed.text->GetTextData();
        const bool isInMiddle = StandsInMiddle(placed.box, line.GetPage());
        const bool mayBeComposer = isWrittenAsComposer(placed) || !namesComposer;
        // The order of these cases matters. The largest text is the title if it is centred or has
        // the style of one. What lies above its middle cannot be a composer, and the first fitting
        // name on the right becomes the composer; another one after it stays a text.
        if (placed.text == largest->text && (isInMiddle || text.styleIndex == CETextStyleMgr::TitleStyle))
            title = text.OnOneLine();
        else if (StandsAbove(placed.box, largest->box))
            others.push_back({text, FirstPageText::AboveTitle, FindPlaceInWidth(placed.box, format)});
        else if (composer.IsEmpty() && mayBeComposer && !isInMiddle && placed.box.left > format.width / 2)
            composer = text.OnOneLine();
        else
            others.push_back({text, isInMiddle ? FirstPageText::UnderTitle : FirstPageText::BesideComposer});
        // The words were copied at the start of the loop, so the text may go. Its box in the
        // vector remains good for comparisons with the others.
        placed.text->DeleteWithUndo(transaction);
    }
    const bool hasNames = std::any_of(others.begin(), others.end(), [](const FirstPageText& text) {
        return text.place != FirstPageText::AboveTitle; // There they have the margin.
    });
    // The composer's line is shown also when there is no composer but another text needs a place
    // in the header, since that line is what gives it the height.
    part.SetParamWithUndo(transaction, CPart::ShowComposer, !composer.IsEmpty() || hasNames);
    // Both fields are set even if they are empty, so that the headings of the former first piece
    // do not stay.
    transaction.Run<COpScoreTitleComposer>(*part.GetScore(), std::pair(title, composer));
    if (const CSystem* next = nextPiece.GetNextSystem()) { // It has no title to make room for.
        CMeasure& first = staffLine.FirstMeasure();
        // The first bar had a larger room for its title, while the second one has the room of a
        // plain bar. The value is taken from the same staff.
        first.SetParamWithUndo(transaction, CMeasure::SpaceAbove,
                               next->GetMeasure(first.GetStaffIndex())->GetParam(CMeasure::SpaceAbove));
    }
    return others;
}

/// Returns 0 for the left, 1 for the middle and 2 for the right.
static int FindSide(const HeadingOfPiece& heading, const PageFormat& format, int32_t width)
{
    // Titles go to the middle, and a heading whose former place is not known goes to the right,
    // where composers stand.
    if (heading.isTitle || !heading.left)
        return heading.isTitle ? 1 : 2;
    // The former place is a share of the width, so it fits paper of any size. The text itself has
    // its real width.
    const double left = *heading.left * format.width, right = left + width;
    const double near = format.width / 12.0; // A long name reaches beyond the middle of small paper.
    // A text that begins or ends near a margin hangs on one of them, and its middle tells on
    // which. This comes before the division into thirds, where a long name would fall into the
    // middle.
    if (std::abs(left - format.leftMargin) < near || std::abs(right - format.width + format.rightMargin) < near)
        return left + right < format.width ? 0 : 2;
    // The middle of the text decides by thirds of the sheet. On a width of 1200 a text from 480 to
    // 720 has its middle at 600, which gives 1.5 and so 1. The clamp holds texts that reach beyond
    // the sheet within 0 and 2.
    return static_cast<int>(std::clamp((left + right) * 3 / 2 / format.width, 0.0, 2.0));
}

void PlaceHeadingsOfPiece(CEditTransaction& transaction, CPart& part, const CSystem& firstBar,
                          const std::vector<HeadingOfPiece>& headings)
{
    const SystemLine* line = part.FindSystemLineOfBar(firstBar);
    StaffLine* const firstStaff = line == nullptr ? nullptr : FindStaffOfHead(*line);
    // The first staff is null whenever the line is, so it is asked before the line is used.
    // Headings can be placed just over a bar that begins its line.
    if (firstStaff == nullptr || &line->FirstBar() != &firstBar)
        return;
    const StaffLine& staffLine = *firstStaff;
    const PageFormat& format = line->GetPage().GetFormat();
    const int32_t staffY = line->GetStaffLineY(staffLine);
    struct Text
    {
        PlacedText placed;
        int side;
    };
    std::vector<Text> texts;
    int32_t bottom = 0; // on the page, from its top
    for (const HeadingOfPiece& heading : headings) {
        // The style comes first, because the box is measured with it and decides about side and
        // rows.
        heading.text->SetStyleWithUndo(transaction, heading.style);
        const CRect box = FindBoxOfText(staffLine, 0, *heading.text);
        texts.push_back({{heading.text, box}, FindSide(heading, format, box.Width())});
        // The lowest edge of all headings becomes the foot of the lowest row, so they are built
        // upwards from there and do not come nearer to the staff.
        bottom = std::max(bottom, box.bottom);
    }
    // Larger tops come first, which means from the staff upwards. Headings at the same height keep
    // the order in which they were given.
    std::stable_sort(texts.begin(), texts.end(),
                     [](const Text& a, const Text& b) { return a.placed.box.top > b.placed.box.top; });
    // The names stand beside each other, if they have room, and all else above them.
    constexpr int32_t Gap = UnitsPerMillimetre;
    int32_t top = bottom;
    // It is true at the start, so that the first text opens a row of its own.
    bool isOverCentred = true;
    std::vector<CRect> row;
    for (Text& text : texts) {
        const CSize size = text.placed.box.GetSize();
        const int32_t left = FindLeft(format, 0, size.cx, text.side);
        const bool hasRoom = std::none_of(row.begin(), row.end(), [&](const CRect& other) {
            return left < other.right + Gap && other.left < left + size.cx + Gap;
        });
        // A centred text, a text over a centred one, and one that touches its row begin a new row
        // on top of all before. With a bottom of 1000, two names of 40 and 50 at the sides both
        // end at 1000, and a title of 100 above them ends at 950 and begins at 850.
        if (text.side == 1 || isOverCentred || !hasRoom) {
            bottom = top;
            row.clear();
        }
        isOverCentred = text.side == 1;
        // The highest text of a row decides where the next row ends, so the top must keep the
        // least value so far.
        top = std::min(top, bottom - size.cy);
        text.placed.box = {CPoint(left, bottom - size.cy), size};
        row.push_back(text.placed.box);
    }
    int32_t rise = 0; // over high notes
    // One rise for all of them, the greatest that any needs, so that the rows keep their
    // distances. Each has to end at least four staff spaces above the notes below it.
    for (const Text& text : texts)
        rise = std::max(rise, text.placed.box.bottom + LeastBelowTitle * staffLine.GetStaffSpace() -
                                  FindEdgeOfMusic(text.placed, staffLine, false));
    for (const auto& [placed, side] : texts) {
        // The remembered box is the goal by now, so the present one is measured again. The shift
        // is the difference of the two.
        MoveAside(transaction, *placed.text, placed.box.left - FindBoxOfText(staffLine, 0, *placed.text).left);
        placed.text->SetPitchWithUndo(transaction, HeightAtY(staffLine, placed.box.top - rise));
    }
    // Counts what the highest heading needs above the staff, with one staff space over it, less
    // what there is. With the staff at 2000, the top at 1500, a rise of 50, a staff space of 70
    // and a room of 420 it lacks 200.
    const int32_t lacking = staffY - top + rise + staffLine.GetStaffSpace() - staffLine.GetSpaceAbove();
    if (lacking <= 0)
        return;
    // It comes from the room between the lines, as long as there is any.
    CSystem& bar = line->FirstBar();
    const int32_t free = bar.GetParam(CSystem::TopOffset);
    // A free room of 150 is used up when 200 are lacking, and one of 300 shrinks to 100. A
    // negative offset stays as it is. The whole lack goes into the room above the staff in either
    // case.
    bar.SetParamWithUndo(transaction, CSystem::TopOffset, free - std::clamp(free, 0, lacking));
    staffLine.FirstMeasure().SetParamWithUndo(transaction, CMeasure::SpaceAbove, staffLine.GetSpaceAbove() + lacking);
    part.Paginate(false);
}

/// Returns how far the music of a line reaches above the first line of its staff, from one place on the page to
/// another.
static int32_t FindReachOfMusic(const StaffLine& staffLine, int32_t left, int32_t right, bool withTexts = true)
{
    // These are the signs that stack above a staff up to rehearsal marks, and the marks
    // themselves. Without texts the caller compares the words on its own, as FindRiseOffMusic
    // does.
    std::vector<RecordTag> kinds = KindsInside(tags::Rehearsal);
    kinds.push_back(tags::Rehearsal);
    if (!withTexts)
        kinds.erase(std::find(kinds.begin(), kinds.end(), tags::Text));
    const SystemLine& line = staffLine.GetSystemLine();
    int32_t x = line.GetPage().GetFormat().leftMargin + line.GetLeftIndent();
    // It starts at 0, so what stays below the top line does not count, and a result of 0 means
    // that nothing rises above the staff between these places.
    int64_t reach = 0; // heights
    for (const CMeasure* measure : staffLine.GetMeasures()) {
        ForEachAtStaff(*measure, kinds, [&](const AtStaff& sign) {
            // Signs that just touch the edge of the range are left out. The x of the bar is added
            // because signs know their place within the measure.
            if (x + measure->XOfPosition(sign.from) < right && x + measure->XOfPosition(sign.to) > left)
                reach = std::max(reach, sign.extent.top - HeightOfTopLine(staffLine));
        });
        x += measure->GetSystemWidth();
    }
    // Turns heights into page units, two steps to a staff space: six steps with a staff space of
    // 80 are 240.
    return static_cast<int32_t>(reach * staffLine.GetStaffSpace() / Steps(2));
}

/// Of a scan that shows two pages side by side, only the left one has the title between its margins.
static PageFormat FindFormatOfFirstPage(const ScorePage& page)
{
    PageFormat format = page.GetFormat();
    if (FindLastLineOfLeftHalf(page) == nullptr)
        return format;
    const SystemLine& line = *page.GetLines().front();
    format.width /= 2;
    // The right margin is what remains in the left half behind the first staff. For a scan of 4000
    // with a left margin of 200 and a staff of 1600 the half is 2000 wide and the margin 200.
    format.rightMargin = format.width - format.leftMargin - line.GetLeftIndent() - line.FirstStaff()->GetWidth();
    return format;
}

// Takes the head and the foot out of the first page: the texts are deleted from the score and live
// in this object until PutBack or GiveHeadTo. The page must be laid out. The places of later
// titles are recorded as well, but those texts stay in their bars.
PageTexts::PageTexts(CEditTransaction& transaction, CPart& part)
    : paper(part.FirstPage()->GetFormat()), formatOfHead(FindFormatOfFirstPage(*part.FirstPage())),
      topMargin(paper.topMargin), ofLaterPieces(part)
{
    const ScorePage& page = *part.FirstPage();
    const PageFormat& format = formatOfHead;
    const auto take = [&](const PlacedText& placed, int32_t top, int32_t aboveStaff) {
        const CRect& box = placed.box;
        // Everything is read before the text is deleted. A text in the right half of a double scan
        // gets its place from the whole sheet, one in the left half from the format of that half.
        const Text text = {placed.text->GetTextData(),
                           FindPlaceInWidth(box, box.left < format.width ? format : page.GetFormat()),
                           top,
                           aboveStaff,
                           box.Width(),
                           box.Height(),
                           StandsBesideHeadings(placed, page)};
        placed.text->DeleteWithUndo(transaction);
        return text;
    };
    for (const PlacedText& placed : FindHead(page)) {
        const StaffLine& staffLine = *FindStaffOfHead(page);
        const CRect box = placed.box;
        const int32_t staffY = staffLine.GetSystemLine().GetStaffLineY(staffLine);
        head.push_back(take(placed, box.top, staffY - box.top));
        // The text has been deleted just before, so it does not count as music under itself. The
        // value can be negative for a text that reaches into the notes, and then this nearness is
        // kept later on.
        head.back().aboveMusic = staffY - box.bottom - FindReachOfMusic(staffLine, box.left, box.right);
        head.back().level = FindLevelOnPage(box, part);
    }
    for (const PlacedText& placed : FindFoot(page))
        foot.push_back(take(placed, format.height - placed.box.top, 0));
}

/// The left half of a scan stays its first page, also when the right one has no lines any more.
const PageFormat& PageTexts::FindFormatOfHead(const ScorePage& page) const
{
    // The paper compared here is that from before the edit. With any other paper the page has been
    // given a format of its own, and that counts.
    return page.GetFormat() == paper ? formatOfHead : page.GetFormat();
}

// Call this while the part still has its former paper, as both the size flag and the check for
// feet compare with that. Texts in the built-in styles are not broken.
void PageTexts::FitToPaper(const CPart& part, const PageFormat& format)
{
    haveOtherSize |= part.FirstPage()->GetFormat() != format;
    BreakWideTexts(part, format, 100, CETextStyleMgr::FirstOwnStyle);
}

CRect PageTexts::BoxOf(const Text& text, const PageFormat& paper) const
{
    // The top is that on the former page. Together with another format this shows where the text
    // would come to stand if nothing but the width and the side margins changed.
    return {CPoint(FindLeft(paper, text.place, text.width), text.top), CSize(text.width, text.height)};
}

// Finds names at the sides that would run into another text, or into the composer, on narrower
// paper, and gives them another place. The part must still have its former format, which shows
// whether they touched before.
void PageTexts::KeepNamesApart(const CPart& part, const PageFormat& format)
{
    const PageFormat& former = part.FirstPage()->GetFormat();
    const CRect composer = part.showComposer ? FindBoxOfComposer(part) : CRect();
    const auto reachesOther = [&](const Text& text, const Text& itself, const PageFormat& paper, int32_t gap) {
        const CRect box = BoxOf(text, paper);
        const auto touches = [&](const CRect& other) {
            return box.left < other.right + gap && other.left < box.right + gap && box.top < other.bottom &&
                   other.top < box.bottom;
        };
        // The composer moves with the right margin, so its box is shifted by the difference before
        // it is compared. When it is not shown, the box has no height.
        const int32_t aside = paper.width - paper.rightMargin - composer.right;
        return touches({composer.left + aside, composer.top, composer.right + aside, composer.bottom}) ||
               std::any_of(head.begin(), head.end(),
                           [&](const Text& other) { return &other != &itself && touches(BoxOf(other, paper)); });
    };
    constexpr int32_t Gap = UnitsPerMillimetre;
    const CRect formerTitle = part.showTitle ? FindBoxOfTitle(part) : CRect();
    // The title is measured on the former page and then centred for the new one, at the same
    // height.
    const CRect title(CPoint(FindLeft(format, 0, formerTitle.Width(), 1), formerTitle.top), formerTitle.GetSize());
    for (Text& text : head) {
        // Left alone are texts in the middle, those that overlapped on the old paper already, and
        // those that still have room on the new one.
        if (text.place.side == PlaceInWidth::Middle || reachesOther(text, text, former, 0) ||
            !reachesOther(text, text, format, Gap))
            continue;
        // They are tried in this order, and the first with room is taken. If there is no blank to
        // break at, the first two remain copies of the text, which fail the test as the text
        // itself did.
        std::vector<Text> others(3, text); // in two lines, with the first or the last at its place; over the composer
        if (BreakIntoTwoLines(others[0].data)) {
            const CSize size = FindSize(others[0].data, *part.GetScore());
            others[0].width = size.cx;
            others[0].height = size.cy;
            others[1] = others[0];
            // This one ends where the text ended before and grows upwards: with heights of 50
            // before and 100 now, a top of 300 becomes 250.
            others[1].top -= size.cy - text.height;
        }
        others[2].top = std::min(composer.top - text.height, text.top);
        const auto hasRoom = [&](const Text& other) {
            const CRect box = BoxOf(other, format);
            const bool reachesTitle = box.left < title.right + Gap && title.left < box.right + Gap &&
                                      box.top < title.bottom && title.top < box.bottom;
            // It must not leave the printable part of the sheet, unless the text stood that high
            // before.
            return box.top >= std::min(text.top, Unprinted) && !reachesTitle && !reachesOther(other, text, format, Gap);
        };
        if (const auto found = std::find_if(others.begin(), others.end(), hasRoom); found != others.end()) {
            // What the top goes up, the distance from the staff gains, as both describe the same
            // place. When none of the three has room the text stays as it was.
            found->aboveStaff += text.top - found->top;
            text = *found;
        }
    }
    // This comes last, since the breaks above have changed widths, and with them who still lacks
    // room.
    ShareLines(former, format);
}

/// Each of them keeps its share of the width, as far as its neighbours leave it that.
void PageTexts::ShareLines(const PageFormat& former, const PageFormat& format)
{
    constexpr int32_t Gap = 2 * UnitsPerMillimetre;
    const auto standsBefore = [&](const Text& a, const Text& b, const PageFormat& paper) {
        const CRect one = BoxOf(a, paper), other = BoxOf(b, paper);
        return one.right <= other.left && one.top < other.bottom && other.top < one.bottom;
    };
    // Of interest are pairs that stood one after the other in the same line and no longer do.
    // Texts that were already on top of each other are not separated.
    const auto lacksRoom = [&](const Text& a, const Text& b) {
        return standsBefore(a, b, former) && !standsBefore(a, b, format);
    };
    std::vector<Text*> crowded;
    for (Text& text : head) {
        if (std::any_of(head.begin(), head.end(),
                        [&](const Text& other) { return lacksRoom(text, other) || lacksRoom(other, text); }))
            crowded.push_back(&text);
    }
    const auto leftOf = [&](const Text* text) { return BoxOf(*text, former).left; };
    // From left to right on the former paper, which is the order that both passes below rely on.
    std::sort(crowded.begin(), crowded.end(), [&](const Text* a, const Text* b) { return leftOf(a) < leftOf(b); });
    std::vector<int32_t> lefts;
    int32_t end = format.leftMargin;
    // The first pass goes from the left and pushes. If the content shrinks from 1800 to 900, texts
    // at 0 and 900 should come to 0 and 450, but with a first one of 500 and a gap of 20 the
    // second begins at 520.
    for (const Text* text : crowded) {
        const int64_t fromMargin = leftOf(text) - former.leftMargin;
        const auto share = static_cast<int32_t>(fromMargin * format.GetContentWidth() / former.GetContentWidth());
        lefts.push_back(std::max(format.leftMargin + share, end));
        end = lefts.back() + text->width + Gap;
    }
    int32_t right = format.width - format.rightMargin;
    // The second pass goes from the right and pulls back what has left the margin. If that second
    // text is 400 wide it moves from 520 to 500, and the first one from 0 to -20. So when there is
    // too little room, the excess shows at the left.
    for (size_t i = crowded.size(); i-- > 0;) {
        const int32_t left = std::min(lefts[i], right - crowded[i]->width);
        right = left - Gap;
        crowded[i]->place = FindPlaceInWidth({CPoint(left, 0), CSize(crowded[i]->width, crowded[i]->height)}, format);
    }
}

/// What has become wider than the sheet goes on in another line, and so does a foot that no longer fits between the
/// margins of new paper. Beside a title that the page prints it has no room.
void PageTexts::BreakWideTexts(const CPart& part, const PageFormat& format, int percent, int32_t firstStyle)
{
    const int32_t sheet = format.width - 2 * Unprinted;
    const int32_t formerRoom = part.FirstPage()->GetFormat().GetContentWidth();
    for (std::vector<Text>* texts : {&head, &foot}) {
        for (Text& text : *texts) {
            // Applies to feet that fitted between the margins of the former paper, and just when
            // the letters keep their size. These must fit between the new margins too, while other
            // texts may use the whole printable width.
            const bool hadRoom = texts == &foot && percent == 100 && text.width <= formerRoom;
            // The attempt to break stands last in the condition, as it changes the text. If any
            // earlier part holds, or there is no blank, nothing has been altered.
            if (text.width <= (hadRoom ? std::min(format.GetContentWidth(), sheet) : sheet) || text.isInHeader ||
                text.data.styleIndex < firstStyle || !BreakIntoTwoLines(text.data))
                continue;
            const CSize size = FindSize(text.data, *part.GetScore());
            // The styles of the score still have their former size here, so the measured size is
            // scaled. The height of the text was scaled by ScaleLetters before, and the growth is
            // just that of the added line.
            const int32_t growth = static_cast<int32_t>(int64_t{size.cy} * percent / 100) - text.height;
            text.width = static_cast<int32_t>(int64_t{size.cx} * percent / 100);
            text.height += growth;
            // The text itself is among them, since its top equals its own top. The tops stay, and
            // a greater distance from the staff sends the staff down.
            for (Text& other : head) { // What stands above it keeps its place, and the staff moves.
                if (texts == &head && other.top <= text.top)
                    other.aboveStaff += growth;
            }
            // A copy, because the loop changes the top of the text itself, and the others must be
            // compared with the former one. In the foot tops count from below, so the text and
            // what stands above it go up and the lower edge stays.
            const int32_t top = text.top;
            for (Text& other : foot) {
                if (texts == &foot && other.top >= top)
                    other.top += growth;
            }
        }
    }
}

// Prepares the remembered texts for letters of another size, before they are put back. Header and
// foot go first because they read the former heights; just then all widths and heights are scaled,
// and what became too wide is broken. The last two steps keep the header clear of the music and of
// the names.
void PageTexts::ScaleLetters(CEditTransaction& transaction, CPart& part, int percent)
{
    const auto scaled = [&](int32_t length) { return static_cast<int32_t>(int64_t{length} * percent / 100); };
    // Built-in styles and those of headings do not follow the percentage, so their texts keep
    // width and height. They still move with their neighbours.
    const auto keepsSize = [&](const Text& text) {
        return text.data.styleIndex < CETextStyleMgr::FirstOwnStyle ||
               part.GetScore()->textStyles.IsOfHeadings(text.data.styleIndex);
    };
    const auto findHeight = [&](const Text& text) { return keepsSize(text) ? text.height : scaled(text.height); };
    ScaleNamesInHeader(findHeight, percent);
    ScaleFoot(findHeight, percent);
    // These are the heads that hang above the staff and not in the printed header. Without any the
    // extreme start values are not used.
    int32_t highest = INT32_MAX, lowest = 0;
    for (const Text& text : head) {
        if (text.isInHeader)
            continue;
        highest = std::min(highest, text.top);
        lowest = std::max(lowest, text.top);
    }
    // How much farther a text comes to stand from the highest one. For tops of 100 and 200 at 150
    // percent that is 0 and 50.
    const auto growth = [&](int32_t top) { return scaled(top - highest) - (top - highest); };
    for (Text& text : head) { // The staff keeps its distance from the lowest one.
        if (text.isInHeader)
            continue;
        // The distance from the staff is changed before the top, because growth needs the former
        // top. In the example the lowest text gains nothing, and the highest one 50, so the staff
        // goes down by what the block has grown.
        text.aboveStaff += growth(lowest) - growth(text.top);
        text.top += growth(text.top);
    }
    for (std::vector<Text>* texts : {&head, &foot}) {
        for (Text& text : *texts) {
            if (keepsSize(text))
                continue;
            text.width = scaled(text.width);
            text.height = scaled(text.height);
        }
    }
    haveOtherSize |= percent != 100;
    BreakWideTexts(part, part.FirstPage()->GetFormat(), percent);
    // Names are fitted into the header before the middle is tested against them, as a name that
    // rises may come to touch a text there.
    KeepInHeader(part);
    KeepClearOfNames(transaction, part);
}

/// Title and composer keep their size and place. So a name beside the composer stays on its line, and what stands under
/// the title or above it keeps its distance from that. Texts right above each other move together.
void PageTexts::ScaleNamesInHeader(const std::function<int32_t(const Text& text)>& findHeight, int percent)
{
    // Texts above the title form groups of their own, and so do the left, the middle and the
    // right. Within a group they are stacked, while groups do not push each other here.
    const auto groupOf = [](const Text& text) {
        return std::pair(text.level == LevelInHead::AboveTitle, text.place.side);
    };
    std::map<std::pair<bool, PlaceInWidth::Side>, std::vector<Text*>> groups;
    for (Text& text : head) {
        if (text.isInHeader)
            groups[groupOf(text)].push_back(&text);
    }
    for (auto& [group, texts] : groups) {
        const bool growsDown = !group.first && group.second == PlaceInWidth::Middle;
        // Under the title distances count downwards from the top, elsewhere upwards from the lower
        // edge, with a minus sign. So the same arithmetic serves both: the start is the edge that
        // stays, and the height is added.
        const auto distance = [&](const Text& text) { return growsDown ? text.top : -text.top - text.height; };
        std::sort(texts.begin(), texts.end(),
                  [&](const Text* a, const Text* b) { return distance(*a) < distance(*b); });
        int32_t formerEnd = 0, end = 0; // of the text before
        for (Text* text : texts) {
            const int32_t former = distance(*text), height = findHeight(*text);
            const int32_t gap = former - formerEnd;
            // A text belongs to the one before it when the gap between them is less than its own
            // height. Two names of 40 end at 500 and 455, a gap of 5. At 200 percent the first
            // takes 420 to 500, the gap becomes 10, and the second takes 330 to 410.
            const bool follows = text != texts.front() && gap < text->height;
            // The first text keeps its edge. One farther away does so as well, unless the ones
            // before have grown beyond it; then it begins where they end.
            const int32_t start = follows                 ? end + gap * percent / 100
                                  : text == texts.front() ? former
                                                          : std::max(former, end);
            formerEnd = former + text->height;
            end = start + height;
            const int32_t top = growsDown ? start : -end;
            // The staff has not moved, so what the top rises is added to the distance from it.
            text->aboveStaff += text->top - top;
            text->top = top;
        }
    }
}

/// The lowest line keeps its distance from the edge of the sheet, and no other one comes down onto it.
void PageTexts::ScaleFoot(const std::function<int32_t(const Text& text)>& findHeight, int percent)
{
    std::vector<Text*> texts;
    for (Text& text : foot)
        texts.push_back(&text);
    // From the lowest one upwards, sorted by the lower edge, which is the top less the height
    // because both count from the lower end of the sheet.
    std::sort(texts.begin(), texts.end(),
              [](const Text* a, const Text* b) { return a->top - a->height < b->top - b->height; });
    std::vector<std::pair<int32_t, int32_t>> tops; // of those below, before and after
    const int32_t lowest = texts.empty() ? 0 : texts.front()->top - texts.front()->height;
    for (Text* text : texts) {
        const int32_t former = text->top - text->height;
        // Distances from the lowest text grow with the letters. That text itself has the distance
        // 0 and keeps its edge.
        int32_t bottom = lowest + static_cast<int32_t>(int64_t{former - lowest} * percent / 100);
        for (const auto& [before, after] : tops) {
            // Texts that stood above another one, or overlapped it by no more than half their
            // height, stay above it. If one of 40 ended at 135 over a top of 140, it may overlap
            // by 5 again: at 150 percent over a lowest edge of 100 the new top is 160, so it ends
            // at 155 rather than at 152.
            if (former >= before - text->height / 2)
                bottom = std::max(bottom, after + std::min(former - before, 0));
        }
        tops.emplace_back(text->top, bottom + findHeight(*text));
        text->top = tops.back().second;
    }
}

/// What reached down into the music would belong to it from then on, and go with its bars.
void PageTexts::KeepInHeader(const CPart& part)
{
    const ScorePage& page = *part.FirstPage();
    for (const auto side : {PlaceInWidth::Left, PlaceInWidth::Right}) {
        const auto isThere = [&](const Text& text) { return text.isInHeader && text.place.side == side; };
        int32_t excess = 0;
        for (const Text& text : head) {
            // The greatest excess on one side moves all names of that side, so that they keep
            // their distances. Those in the middle are left to KeepClearOfNames, where the title
            // rises with them.
            if (isThere(text))
                excess = std::max(excess, text.top + text.height - page.GetFormat().topMargin - page.GetHeaderHeight());
        }
        for (Text& text : head) {
            if (isThere(text)) {
                text.top -= excess;
                text.aboveStaff += excess;
            }
        }
    }
}

/// What stands between the title and the composer rises with the title, and so does what stands right above that.
void PageTexts::KeepClearOfNames(CEditTransaction& transaction, CPart& part)
{
    const ScorePage& page = *part.FirstPage();
    const PageFormat& format = page.GetFormat();
    const auto boxOf = [&](const Text& text) {
        // The remembered top belongs to the former margin. The difference of the two margins
        // brings it to the present page, where the boxes of title and composer are measured.
        return CRect(CPoint(FindLeft(format, text.place, text.width), text.top + format.topMargin - topMargin),
                     CSize(text.width, text.height));
    };
    std::vector<CRect> names;
    if (part.showComposer)
        names.push_back(FindBoxOfComposer(part));
    // Names at the sides are obstacles, just as the composer. What stands above the title is not,
    // as it lies higher than the texts tested here.
    for (const Text& text : head) {
        if (text.isInHeader && text.place.side != PlaceInWidth::Middle && text.level != LevelInHead::AboveTitle)
            names.push_back(boxOf(text));
    }
    int32_t rise = 0;
    for (const Text& text : head) {
        // Two reasons to rise: a name in the line below, or a text that reaches out of the header
        // into the music.
        if (text.isInHeader && text.place.side == PlaceInWidth::Middle)
            rise = std::max({rise, FindRiseOverNames(boxOf(text), names),
                             boxOf(text).bottom - format.topMargin - page.GetHeaderHeight()});
    }
    // An offset from an earlier rise counts against the limit. With a margin of 200 and an offset
    // of -30, the title can go up by 70 more.
    rise = std::min(rise, format.topMargin / 2 + std::min(part.titleOffset, 0));
    if (rise <= 0)
        return;
    const CRect title = FindBoxOfTitle(part);
    const auto standsOverTitle = [&](const Text& text) {
        const CRect box = boxOf(text);
        return text.level == LevelInHead::AboveTitle && box.left < title.right && title.left < box.right;
    };
    // Title, middle texts and what stands right over the title move by the same amount. Texts
    // above the title but beside it have nothing under them that rises, and stay.
    part.SetParamWithUndo(transaction, CPart::TitleOffset, part.titleOffset - rise);
    for (Text& text : head) {
        if (text.isInHeader && (text.place.side == PlaceInWidth::Middle || standsOverTitle(text))) {
            text.top -= rise;
            text.aboveStaff += rise;
        }
    }
}

/// Other notes may have come under the texts, and larger ones reach farther up. Returns how much higher above the staff
/// the texts must stand therefore.
int32_t PageTexts::FindRiseOverMusic(const StaffLine& staffLine) const
{
    constexpr int32_t Gap = UnitsPerMillimetre;
    int32_t rise = 0;
    for (const Text& text : head) {
        const int32_t left = FindLeft(FindFormatOfHead(staffLine.GetSystemLine().GetPage()), text.place, text.width);
        const int32_t reach = FindReachOfMusic(staffLine, left, left + text.width);
        // The feet of a text are its distance above the staff less its height. With 300 and 60
        // they are at 240; if the notes reach 250 and a gap of 40 is wanted, it must rise by 50. A
        // text that stood nearer to the music before keeps that smaller gap. The greatest rise
        // applies to all.
        if (reach > 0 && !text.isInHeader)
            rise = std::max(rise, reach + std::min(text.aboveMusic, Gap) - text.aboveStaff + text.height);
    }
    return rise;
}

/// What stands beside a title that the page prints cannot rise. Returns how far the staff must go down instead, such as
/// for a tempo that has come under the poet's name.
int32_t PageTexts::FindRoomLackingUnderHeader(const StaffLine& staffLine) const
{
    constexpr int32_t Gap = UnitsPerMillimetre;
    const SystemLine& line = staffLine.GetSystemLine();
    const PageFormat format = FindFormatOfHead(line.GetPage());
    int32_t lacking = 0;
    for (const Text& text : head) {
        const int32_t left = FindLeft(format, text.place, text.width);
        const int32_t reach = text.isInHeader ? FindReachOfMusic(staffLine, left, left + text.width) : 0;
        // The place follows the top margin, since the page prints its title there. What is found
        // here is the overlap with the highest sign under the name, again with no more than the
        // former gap.
        const int32_t bottom = text.top + format.topMargin - topMargin + text.height;
        if (reach > 0)
            lacking =
                std::max(lacking, bottom + std::min(text.aboveMusic, Gap) + reach - line.GetStaffLineY(staffLine));
    }
    return lacking;
}

// Where those over a later piece begin, before it is laid out
constexpr int StepsOfTitle = 40, StepsOfComposer = 30;

static int32_t FindHeightAboveTitle(const CMeasure& measure, const CRect& text)
{
    const int32_t height = text.Height() + UnitsPerMillimetre;
    // The text ends one millimetre above the height at which a title begins. A pitch names the top
    // edge, so its own height is added, turned from page units into steps.
    return HeightAt(StepsOfTitle) + height * Steps(2) / std::max(measure.GetParam(CMeasure::LineSpacing), 1);
}

// Hands the head over to a bar inside the part. A text above the title goes over the title there,
// one from the header gets no height of its own and takes the default of a heading, and any other
// keeps its distance from the staff.
void PageTexts::GiveHeadTo(CEditTransaction& transaction, CMeasure& measure, TitlesOfLaterPieces& titles)
{
    const int32_t staffSpace = std::max(measure.GetParam(CMeasure::LineSpacing), 1);
    for (const Text& text : head) {
        const int32_t height = text.level == LevelInHead::AboveTitle
                                   ? FindHeightAboveTitle(measure, {0, 0, text.width, text.height})
                               : text.isInHeader ? 0
                                                 : ExtentOfLines(measure).top + text.aboveStaff * Steps(2) / staffSpace;
        titles.Add(transaction, measure, text.data, text.place, height);
    }
    // Without this PutBack would put the same texts on the first page a second time.
    head.clear();
}

void PageTexts::PutHead(CEditTransaction& transaction, StaffLine& staffLine) const
{
    const SystemLine& line = staffLine.GetSystemLine();
    const PageFormat format = FindFormatOfHead(line.GetPage());
    // The staff may be another one than the head staff of its line. Its y as a first staff tells
    // how much room it would have there, so that the lack is not judged by the staves above it.
    const int32_t spaceAbove = staffLine.FirstMeasure().GetParam(CMeasure::SpaceAbove);
    const bool isFirstStaff = &staffLine == FindStaffOfHead(line.GetPage());
    const int32_t yAsFirstStaff =
        isFirstStaff ? line.GetStaffLineY(staffLine) : line.GetContentTop() + line.GetLinePadding() + spaceAbove;
    // Rise and lack are found before the first text is put back, because the reach of the music
    // includes texts. Afterwards the head would seem to collide with itself.
    const int32_t rise = FindRiseOverMusic(staffLine);
    int32_t lacking = isFirstStaff ? FindRoomLackingUnderHeader(staffLine) : 0;
    for (const Text& text : head) {
        const int32_t left = FindLeft(format, text.place, text.width);
        const int32_t aboveStaff = text.aboveStaff + rise;
        // These are put in the loop below, when it is known how far the staff goes down.
        if (text.isInHeader && isFirstStaff)
            continue;
        int32_t top = line.GetStaffLineY(staffLine) - aboveStaff;
        // On the same margin the text stands as high as before, even if the new first line leaves
        // less room below it. With another margin the old y means nothing, and the distance from
        // the staff counts alone.
        if (isFirstStaff && format.topMargin == topMargin)
            top = std::min(top, text.top); // The new first line may leave more room.
        PutText(transaction, staffLine, text.data, {left, top});
        // Beside a title that the page prints it cannot come any higher.
        const int32_t highest = text.isInHeader ? text.top : std::min(text.top, format.topMargin);
        // The highest place a text may have on the sheet, plus its distance from the staff, gives
        // the y that the staff needs.
        lacking = std::max(lacking, highest + aboveStaff - yAsFirstStaff);
    }
    for (const Text& text : head) {
        // Texts move down with their staff, so they are put too high by just what the staff is
        // going to descend. After the next pagination they stand at their old place in the header.
        if (text.isInHeader && isFirstStaff) // The staff is about to go down.
            PutText(transaction, staffLine, text.data,
                    {FindLeft(format, text.place, text.width), text.top + format.topMargin - topMargin - lacking});
    }
    if (lacking > 0) // The other bars of the line may begin the next one after another edit.
        staffLine.FirstMeasure().SetParamWithUndo(transaction, CMeasure::SpaceAbove, spaceAbove + lacking);
}

/// The one with the largest letters
const PageTexts::Text* PageTexts::FindTitle() const
{
    // The height of a single line, so that a long subtitle in three lines does not win over a
    // title in one. With equal letters the first one is taken, and without a head the result is
    // null.
    const auto letters = [](const Text& text) {
        return text.height / std::max(static_cast<int32_t>(text.data.lines.size()), 1);
    };
    const auto title = std::max_element(head.begin(), head.end(),
                                        [&](const Text& a, const Text& b) { return letters(a) < letters(b); });
    return title == head.end() ? nullptr : &*title;
}

// Puts the head of a movement over a staff that is not at the top of the first page. Texts that
// the first movement shows already, such as the name of the work, are left out if the title itself
// is among them.
void PageTexts::PutHeadOfMovement(CEditTransaction& transaction, StaffLine& staffLine, const PageTexts& first) const
{
    const auto standsAboveFirst = [&](const Text& text) {
        return std::any_of(first.head.begin(), first.head.end(),
                           [&](const Text& other) { return HaveSameWords(other.data, text.data); });
    };
    // Decided by the title alone. When it is another work, its composer is repeated even if the
    // same name stands over the first one.
    const bool isOfSameWork = !head.empty() && standsAboveFirst(*FindTitle());
    constexpr int LeastRoom = 14, Gap = 2;             // staff spaces above the staff, and above the texts
    int32_t lowest = INT32_MAX, lowestNew = INT32_MAX; // feet above the staff
    std::vector<const Text*> texts;
    for (const Text& text : head) {
        lowest = std::min(lowest, text.aboveStaff - text.height);
        if (isOfSameWork && standsAboveFirst(text))
            continue;
        lowestNew = std::min(lowestNew, text.aboveStaff - text.height);
        texts.push_back(&text);
    }
    SystemLine& line = staffLine.GetSystemLine();
    int32_t room = LeastRoom * staffLine.GetStaffSpace();
    for (const Text* text : texts) {
        // If the lowest lines are left out, the others come down to where those stood. With the
        // lowest feet of all at 100 and those of the remaining texts at 300, a text whose top was
        // at 400 comes to 200.
        const int32_t aboveStaff = text->aboveStaff - lowestNew + lowest;
        const int32_t left = FindLeft(line.GetPage().GetFormat(), text->place, text->width);
        // All of them hang on the first bar, which tells where the piece begins. AlignHeadOfMovement moves them there.
        PutText(transaction, staffLine, text->data, {left, line.GetStaffLineY(staffLine) - aboveStaff})
            .ChangeMeasure(transaction, staffLine.FirstMeasure());
        // At least fourteen staff spaces, or as much as the highest text needs with two more above
        // it.
        room = std::max(room, aboveStaff + Gap * staffLine.GetStaffSpace());
    }
    line.ResetBarParamsFromNext(transaction);
    staffLine.FirstMeasure().SetParamWithUndo(transaction, CMeasure::SpaceAbove, room);
}

/// Calls the function with each text over the first bar of a line, but those of the score's first one unless they are
/// wanted. It returns where on the page the text begins, or nothing for one that stays.
template <class Function>
static void AlignOverLines(CEditTransaction& transaction, const CPart& part, Function findLeft,
                           bool withFirstLine = false)
{
    for (const SystemLine* line : part.CollectLines()) {
        if (line->IsFirstOfPart() && part.GetIndex() == 0 && !withFirstLine)
            continue;
        for (const PlacedText& placed : FindPlacedTexts(FindStaffOfHead(*line), IsAnyText)) {
            const CMeasure& measure = *placed.text->GetMeasure();
            // Texts on other bars of the line are not asked for: they belong to the music there.
            // The box is handed on as well, because a place at the middle or the right depends on
            // the width.
            const std::optional<int32_t> left = &measure.GetSystem() == &line->FirstBar()
                                                    ? findLeft(placed, line->GetPage().GetFormat())
                                                    : std::nullopt;
            if (left)
                MoveBackAside(transaction, placed, *left);
        }
    }
}

void PageTexts::AlignHeadOfMovement(CEditTransaction& transaction, const CPart& part) const
{
    AlignOverLines(transaction, part, [&](const PlacedText& placed, const PageFormat& format) {
        // The texts are recognised by their words, as PutHeadOfMovement has inserted new ones.
        // This head is asked before the later pieces, so its place wins when both have the same
        // words.
        const auto text = std::find_if(head.begin(), head.end(), [&](const Text& each) {
            return HaveSameWords(each.data, placed.text->GetTextData());
        });
        if (text != head.end())
            return std::optional(FindLeft(format, text->place, text->width));
        const PlaceInWidth* place = ofLaterPieces.FindPlaceOf(placed.text->GetTextData());
        return place == nullptr ? std::nullopt : std::optional(FindLeft(format, *place, placed.box.Width()));
    });
}

/// Like a name for a pupil to fill in, over the first line of a worksheet.
static bool BeginsBeforeMusic(const PlacedText& placed, const StaffLine& staffLine)
{
    constexpr int Least = 2; // staff spaces
    const SystemLine& line = staffLine.GetSystemLine();
    const int32_t distance = Least * staffLine.GetStaffSpace();
    // Both distances are needed: it begins left of the music, and it ends clear above the staff. A
    // word for players before the first note would fail the second.
    return placed.box.left < line.GetPage().GetFormat().leftMargin + line.GetLeftIndent() - distance &&
           placed.box.bottom < line.GetStaffLineY(staffLine) - distance &&
           !IsTextForAll(placed.text->GetTextData(), false); // but no tempo
}

/// Such as titles and composers. Those that were read from a page hang on the bars under them, which may soon stand in
/// other lines. There they begin with a capital letter, unlike most words for players, and name no tempo.
static std::vector<PlacedText> FindHeadOfLaterPiece(const SystemLine& line)
{
    // Nothing is a heading over a line in which no piece begins, however high it stands. Callers
    // can therefore ask for any line.
    if (!BeginsMovement(line.FirstBar()))
        return {};
    const StaffLine* staffLine = FindStaffOfHead(line);
    std::vector<PlacedText> texts = FindPlacedTexts(staffLine, [](const PlacedText& placed, const StaffLine& onStaff) {
        const TextData& words = placed.text->GetTextData();
        // Texts on the first bar are all candidates. On the other bars just those count that pass
        // for headings by their words and are no tempo.
        return placed.text->GetMeasure() == &onStaff.FirstMeasure() ||
               (IsTextForAll(words, true) && !IsTextForAll(words, false));
    });
    const auto isHeading = [&](const PlacedText& placed) {
        return StandsAtHead(placed, *staffLine) || BeginsBeforeMusic(placed, *staffLine);
    };
    // The headings that are certain come first, and the rest is judged by them. So the result is
    // not in the order of the staff, and callers that need an order sort it themselves.
    const auto others = std::stable_partition(texts.begin(), texts.end(), isHeading);
    // The top of the lowest certain heading. If there is none it stays at the least number, and
    // all the others are dropped, since each lies below that.
    int32_t lowest = INT32_MIN;
    for (auto heading = texts.begin(); heading != others; ++heading)
        lowest = std::max(lowest, heading->box.top);
    texts.erase(std::remove_if(others, texts.end(),
                               [&](const PlacedText& placed) { // A subtitle may stand between two names.
                                   return placed.box.top > lowest || IsTextForAll(placed.text->GetTextData(), false);
                               }),
                texts.end());
    return texts;
}

// Words may occur twice in the head; then the higher level counts. This relies on the order of the
// levels, with BesideNames as the lowest, which is also the answer for unknown words.
LevelInHead PageTexts::FindLevel(const TextData& words) const
{
    LevelInHead highest = LevelInHead::BesideNames;
    for (const Text& text : head)
        highest = HaveSameWords(text.data, words) ? std::max(highest, text.level) : highest;
    return highest;
}

// A name of a movement or a tempo alone does not make a title, nor do signs without a letter. One
// text that is none of these is enough.
bool BeginsWithTitle(const SystemLine& line)
{
    const std::vector<PlacedText> head = FindHeadOfLaterPiece(line);
    return std::any_of(head.begin(), head.end(), [](const PlacedText& placed) {
        const TextData& words = placed.text->GetTextData();
        return HasLetters(words) && !NamesMovement(words) && !IsTextForAll(words, false);
    });
}

/// Returns how far the title of a later piece reaches above the first staff of its line.
static int32_t FindReachOfTitle(const SystemLine& line)
{
    int32_t reach = 0;
    for (const PlacedText& placed : FindHeadOfLaterPiece(line))
        reach = std::max(reach, line.GetStaffLineY(*line.FirstStaff()) - placed.box.top);
    return reach;
}

int32_t FindRoomOfTitle(const SystemLine& line)
{
    constexpr int Gap = 2; // staff spaces
    const int32_t reach = FindReachOfTitle(line);
    // The two staff spaces are added when there is a title at all; without one the answer is 0,
    // which callers can tell from a small room.
    return reach == 0 ? 0 : reach + Gap * line.FirstStaff()->GetStaffSpace();
}

/// The same for a line at the top of its page.
static int32_t FindRoomOfTitleOnPaper(const SystemLine& line)
{
    // With a top margin that is narrower than the part a printer cannot reach, the difference is
    // added. With a margin of 100 and 150 out of reach, the title needs 50 more.
    return FindReachOfTitle(line) + std::max(Unprinted - line.GetPage().GetFormat().topMargin, 0);
}

/// Returns how far the text reaches above the room of its line: into that of the one before it on the page, or over the
/// edge of the paper. In the margin it may stand.
static int32_t FindReachOut(const PlacedText& placed, const SystemLine& line)
{
    return std::max((line.IsFirstOnPage() ? Unprinted : line.GetTop()) - placed.box.top, 0);
}

/// Returns how far the notes and signs below a title reach into it.
static int32_t FindReachOfMusicInto(const PlacedText& placed, const SystemLine& line)
{
    const StaffLine& staffLine = *FindStaffOfHead(line);
    const int32_t reach = FindReachOfMusic(staffLine, placed.box.left, placed.box.right);
    // Nothing above the staff under the title means 0, also when the text itself hangs low.
    // Otherwise it is the overlap between the lower edge of the text and the highest sign.
    return reach == 0 ? 0 : std::max(placed.box.bottom - line.GetStaffLineY(staffLine) + reach, 0);
}

// Judged by the styles of the other headings, since a later piece has no header that the page
// prints. Being above a title counts before being above a composer.
static LevelInHead FindLevelAmong(const std::vector<PlacedText>& head, const PlacedText& placed)
{
    const auto standsAbove = [&](int32_t style) {
        return std::any_of(head.begin(), head.end(), [&](const PlacedText& other) {
            return other.text->GetTextData().styleIndex == style && StandsAbove(placed.box, other.box);
        });
    };
    return standsAbove(CETextStyleMgr::TitleStyle)      ? LevelInHead::AboveTitle
           : standsAbove(CETextStyleMgr::ComposerStyle) ? LevelInHead::OverComposer
                                                        : LevelInHead::BesideNames;
}

// Must be built on laid-out pages. The entries are found by the ids of the texts, so they stay
// good when texts move to other bars.
TitlesOfLaterPieces::TitlesOfLaterPieces(const CPart& part)
{
    for (const SystemLine* line : part.CollectLines()) {
        const std::vector<PlacedText> head = FindHeadOfLaterPiece(*line);
        for (const PlacedText& placed : head) {
            Heading& heading = places[placed.text->GetId()];
            heading.place = FindPlaceInWidth(placed.box, line->GetPage().GetFormat());
            heading.words = placed.text->GetTextData();
            // It is noted which titles reached out of their room or into the music already.
            // KeepOffMusic and MakeRoom leave these as they were, so an edit elsewhere does not
            // move them.
            heading.reachesOut = FindReachOut(placed, *line) > 0;
            heading.reachesMusic = FindReachOfMusicInto(placed, *line) > 0;
            heading.wasFirstOnPage = line->IsFirstOnPage();
            heading.level = FindLevelAmong(head, placed);
        }
    }
}

// The height is a provisional one, as the bar may not be laid out yet. The title is higher than
// all other headings, so they do not cover each other until their real places are found.
CTextChunk& AddHeadingOfPiece(CEditTransaction& transaction, CMeasure& measure, const TextData& heading)
{
    CTextChunk& text = *CTextChunk::Insert(transaction, measure, 0);
    text.SetTextDataWithUndo(transaction, heading);
    text.SetPitchWithUndo(transaction,
                          HeightAt(heading.styleIndex == CETextStyleMgr::TitleStyle ? StepsOfTitle : StepsOfComposer));
    return text;
}

CTextChunk& TitlesOfLaterPieces::Add(CEditTransaction& transaction, CMeasure& measure, const TextData& heading,
                                     PlaceInWidth place, int32_t height)
{
    CTextChunk& text = AddHeadingOfPiece(transaction, measure, heading);
    // The given height can raise the heading, but not bring it below the default. So 0 stands for
    // a heading without a height of its own.
    if (height > text.GetPitch())
        text.SetPitchWithUndo(transaction, height);
    // It is noted as one that was clear of music and edge, so it will be moved when it is not. The
    // final pitch is kept for PlaceCopies.
    places[text.GetId()] = {place, heading, false, false, text.GetPitch()};
    return text;
}

// Turns title and composer that the page prints into texts over a bar, as a piece needs when it is
// no longer the first. What the part hides, or what is empty, is not written. The title goes to
// the middle and the composer to the right margin.
std::vector<CTextChunk*> TitlesOfLaterPieces::WriteOutTitle(CEditTransaction& transaction, const CPart& part,
                                                            const CSystem& bar)
{
    std::vector<CTextChunk*> texts;
    CMeasure* const shown = bar.GetFirstVisibleMeasure(); // A cover has none.
    CMeasure& measure = shown == nullptr ? *bar.GetMeasure(0) : *shown;
    const auto add = [&](const CString& words, int32_t style, PlaceInWidth::Side side) {
        texts.push_back(&Add(transaction, measure, TextData(words, style), {side, 0}));
    };
    const CScore& score = *part.GetScore();
    if (part.showTitle && !score.title.IsEmpty())
        add(score.title, CETextStyleMgr::TitleStyle, PlaceInWidth::Middle);
    if (part.showComposer && !score.composer.IsEmpty())
        add(score.composer, CETextStyleMgr::ComposerStyle, PlaceInWidth::Right);
    return texts;
}

// The original gives the place in the width, as it stands on the first page. The copy has its own
// id and hangs on a bar that need not be laid out, so its height is found from steps and not from
// a box.
void TitlesOfLaterPieces::TakeFromPage(CEditTransaction& transaction, const PlacedText& original, CTextChunk& copy)
{
    const ScorePage& page = *original.text->GetPart()->FirstPage();
    places[copy.GetId()] = {FindPlaceInWidth(original.box, page.GetFormat()), copy.GetTextData()};
    const CMeasure& measure = *copy.GetMeasure();
    if (StandsBesideHeadings(original, page)) // The title that the page prints stands higher over a staff.
        copy.SetPitchWithUndo(transaction,
                              std::max(copy.GetPitch(), StandsAboveTitleOfPage(original.box, page.GetPart())
                                                            ? FindHeightAboveTitle(measure, original.box)
                                                            : HeightAt(StepsOfComposer)));
    // Noted after the pitch has its final value, since PlaceCopies sets every matching heading to
    // this height.
    places[copy.GetId()].height = copy.GetPitch();
    // The first bar of the staff is where the piece begins, and headings are sought there.
    copy.ChangeMeasure(transaction, *measure.GetStaff().GetMeasure(0));
}

// When a piece with written headings becomes the first, they become fields of the score and are
// printed by the page. The texts above the title cannot be fields and are returned.
std::vector<FirstPageText> GivePageToNewFirstPiece(CEditTransaction& transaction, CPart& part,
                                                   const TitlesOfLaterPieces& places)
{
    CString title, composer;
    // Without a title it stays at the greatest number. Then no text lies above it, and the second
    // round deletes nothing.
    int32_t middleOfTitle = INT32_MAX;
    std::vector<FirstPageText> aboveTitle;
    const auto deleteTexts = [&](const std::function<bool(const CTextChunk&)>& isWanted) {
        for (const auto& measure : part.GetSystemManager().GetFirstSystem()->GetMeasures())
            measure->DeleteChunksIf(transaction, [&](const CMeasureChunk& chunk) {
                return chunk.tag == tags::Text && isWanted(static_cast<const CTextChunk&>(chunk));
            });
    };
    // This round has to end before the next one begins, because the title may come after other
    // texts in the bar and its middle must be known.
    deleteTexts([&](const CTextChunk& text) {
        const TextData& words = text.GetTextData();
        const bool isTitle = words.styleIndex == CETextStyleMgr::TitleStyle;
        CString* heading = isTitle ? &title : words.styleIndex == CETextStyleMgr::ComposerStyle ? &composer : nullptr;
        // The first text of each style is taken. A second composer, or a text in another style,
        // remains in the bar.
        if (heading == nullptr || !heading->IsEmpty())
            return false;
        *heading = words.OnOneLine();
        if (isTitle)
            middleOfTitle = text.GetPitch() + (ReachOfText(text).top + ReachOfText(text).bottom) / 2;
        return true;
    });
    deleteTexts([&](const CTextChunk& text) {
        const PlaceInWidth* place = places.FindPlaceOf(text.GetTextData());
        // Heights grow upwards here, so the lower edge of the text must reach the middle of the
        // title or lie above it. Texts that are not known as headings stay even if they are that
        // high.
        if (place == nullptr || text.GetPitch() + ReachOfText(text).bottom < middleOfTitle)
            return false;
        aboveTitle.push_back({text.GetTextData(), FirstPageText::AboveTitle, *place});
        return true;
    });
    part.SetParamWithUndo(transaction, CPart::ShowComposer, !composer.IsEmpty());
    transaction.Run<COpScoreTitleComposer>(*part.GetScore(), std::pair(title, composer));
    return aboveTitle;
}

const PlaceInWidth* TitlesOfLaterPieces::FindPlaceOf(const TextData& words) const
{
    // The words are compared, not the ids, so that copies are found as well. If two headings have
    // the same words the one with the lower id answers.
    const auto found = std::find_if(places.begin(), places.end(),
                                    [&](const auto& each) { return HaveSameWords(each.second.words, words); });
    return found == places.end() ? nullptr : &found->second.place;
}

const TitlesOfLaterPieces::Heading* TitlesOfLaterPieces::Find(const CTextChunk& text) const
{
    // The text itself is looked for first. A copy with another id is accepted by its words, but
    // just at the beginning of a movement, where a heading can stand; elsewhere the same words may
    // be a remark.
    if (const auto own = places.find(text.GetId()); own != places.end())
        return &own->second;
    if (!BeginsMovement(text.GetMeasure()->GetSystem()))
        return nullptr;
    const auto copied = std::find_if(places.begin(), places.end(), [&](const auto& each) {
        return HaveSameWords(each.second.words, text.GetTextData());
    });
    return copied == places.end() ? nullptr : &copied->second;
}

/// Other bars in its line may have higher notes, over which the chord names go up. All that stands there rises
/// together.
void TitlesOfLaterPieces::KeepOffMusic(CEditTransaction& transaction, const CPart& part) const
{
    constexpr int32_t Gap = UnitsPerMillimetre;
    for (const SystemLine* line : part.CollectLines()) {
        const std::vector<PlacedText> texts = FindHeadOfLaterPiece(*line);
        int32_t rise = 0;
        for (const PlacedText& placed : texts) {
            const Heading* former = Find(*placed.text);
            // Just a title that is known and that was clear of the music before can cause a rise.
            // The greatest rise goes for all texts of the line, also those that had no trouble, so
            // that they keep their distances.
            if (former != nullptr && !former->reachesMusic)
                rise = std::max(rise, FindReachOfMusicInto(placed, *line));
        }
        // One millimetre more than the overlap, so that the lowest text ends clear of the highest
        // sign.
        for (const PlacedText& placed : rise > 0 ? texts : std::vector<PlacedText>())
            MoveBackInHeight(transaction, placed, *FindStaffOfHead(*line), placed.box.top - rise - Gap);
    }
}

/// At the top of a page a title stands in the margin. Its piece may have come under another one since, or its first
/// line may have gone.
void TitlesOfLaterPieces::MakeRoom(CEditTransaction& transaction, CPart& part) const
{
    // The rooms are collected from one layout and set afterwards. A change in between would make
    // the later lines be measured against rooms that no longer hold.
    std::vector<std::pair<CMeasure*, int32_t>> rooms;
    for (const SystemLine* line : part.CollectLines()) {
        const std::vector<PlacedText> texts = FindHeadOfLaterPiece(*line);
        if (std::any_of(texts.begin(), texts.end(), [&](const PlacedText& placed) {
                // What reached out before is accepted, but only in the same situation. A title
                // that stood in the top margin and now comes under another line needs room, as
                // does one that has come to the top from below.
                const Heading* former = Find(*placed.text);
                const bool didReachOut =
                    former != nullptr && former->reachesOut && former->wasFirstOnPage == line->IsFirstOnPage();
                return former != nullptr && !didReachOut && FindReachOut(placed, *line) > 0;
            }))
            rooms.emplace_back(&line->FirstStaff()->FirstMeasure(),
                               line->IsFirstOnPage() ? FindRoomOfTitleOnPaper(*line) : FindRoomOfTitle(*line));
    }
    for (const auto& [measure, room] : rooms)
        measure->SetParamWithUndo(transaction, CMeasure::SpaceAbove, room);
    if (!rooms.empty())
        part.Paginate(false);
}

void TitlesOfLaterPieces::PutBack(CEditTransaction& transaction, CPart& part) const
{
    if (IsEmpty())
        return;
    // They are collected first, since moving a text to another bar changes the list of chunks over
    // which the loop runs.
    std::vector<std::pair<CTextChunk*, const Heading*>> texts;
    for (const auto& bar : part.GetSystemManager().GetSystems()) {
        for (const auto& measure : bar->GetMeasures()) {
            for (const auto& chunk : measure->GetChunks()) {
                auto* text = chunk->tag == tags::Text ? static_cast<CTextChunk*>(chunk.get()) : nullptr;
                if (const Heading* heading = text == nullptr ? nullptr : Find(*text))
                    texts.emplace_back(text, heading);
            }
        }
    }
    for (const auto& [text, heading] : texts) {
        // The text may hang on a bar behind the beginning of its piece. Going back to that
        // beginning finds the line over which the heading has to stand now.
        const CSystem* first = &text->GetMeasure()->GetSystem();
        while (!first->IsFirstInPart() && !BeginsMovement(*first))
            first = first->GetPrevSystem();
        const SystemLine* line = part.FindSystemLineOfBar(*first);
        const StaffLine* staffLine = line == nullptr ? nullptr : line->FindStaffLine(text->GetMeasure()->GetStaff());
        // The staff may be hidden in that line; then there is nothing over which the text could be
        // aligned.
        if (staffLine == nullptr)
            continue;
        if (!line->HasBar(text->GetMeasure()->GetSystem())) // It had another bar of the line, which has left that.
            text->MoveToMeasure(transaction, staffLine->FirstMeasure(), 0);
        // The box needs the number of the bar within its line, which is the difference of the two
        // indices. By now the bar is in this line, because of the move above.
        const auto column = static_cast<size_t>(text->GetMeasure()->GetIndex() - line->FirstBar().GetIndex());
        const CRect box = FindBoxOfText(*staffLine, column, *text);
        MoveBackAside(transaction, {text, box}, FindLeft(line->GetPage().GetFormat(), heading->place, box.Width()));
    }
    // Titles are raised over the notes first, and then the lines get the room for it. The other
    // way round the room would be found for titles that still move.
    KeepOffMusic(transaction, part);
    MakeRoom(transaction, part);
}

void KeepFeetOnPaper(CEditTransaction& transaction, const CPart& part)
{
    for (const auto& page : part.GetPages()) {
        const std::vector<PlacedText> texts = page->GetLines().empty() ? std::vector<PlacedText>() : FindFoot(*page);
        int32_t excess = 0;
        // All feet of a page go up by what the lowest one lacks, so that their lines keep their
        // distances. If nothing sticks out the loop below has nothing to do.
        for (const PlacedText& placed : texts)
            excess = std::max(excess, placed.box.bottom + Unprinted - page->GetFormat().height);
        for (const PlacedText& placed : excess > 0 ? texts : std::vector<PlacedText>())
            MoveBackInHeight(transaction, placed, *FindStaffOfFoot(*page), placed.box.top - excess);
    }
}

// Sets copies of headings to the places and heights noted by Add and TakeFromPage, once the bars
// have lines. The first line is included, since the copies may stand there.
void TitlesOfLaterPieces::PlaceCopies(CEditTransaction& transaction, CPart& part) const
{
    const auto findLeft = [&](const PlacedText& placed, const PageFormat& format) {
        const PlaceInWidth* place = FindPlaceOf(placed.text->GetTextData());
        return place == nullptr ? std::nullopt : std::optional(FindLeft(format, *place, placed.box.Width()));
    };
    AlignOverLines(transaction, part, findLeft, true);
    for (const SystemLine* line : part.CollectLines()) {
        bool haveMoved = false;
        for (const PlacedText& placed : FindHeadOfLaterPiece(*line)) {
            const auto written = std::find_if(places.begin(), places.end(), [&](const auto& each) {
                // Headings that were merely found on a page have no noted height and are left
                // where they are. Those at their height already cause no change of the room
                // either.
                return each.second.height && HaveSameWords(each.second.words, placed.text->GetTextData());
            });
            if (written == places.end() || *written->second.height == placed.text->GetPitch())
                continue;
            placed.text->SetPitchWithUndo(transaction, *written->second.height);
            haveMoved = true;
        }
        if (haveMoved)
            FindStaffOfHead(*line)->FirstMeasure().SetParamWithUndo(transaction, CMeasure::SpaceAbove,
                                                                    FindRoomOfTitle(*line));
    }
    part.Paginate(false);
}

/// Returns how far a heading must rise to keep off the music under it, and off the words there.
static int32_t FindRiseOffMusic(const StaffLine& staffLine, const CRect& heading, const std::vector<PlacedText>& others)
{
    const int32_t staffY = staffLine.GetSystemLine().GetStaffLineY(staffLine);
    // Texts are left out of the reach, as the headings themselves are among them. The other words
    // come from the caller, with their boxes.
    int32_t top = staffY - FindReachOfMusic(staffLine, heading.left, heading.right, false);
    for (const PlacedText& words : others) {
        if (words.box.left < heading.right && heading.left < words.box.right)
            top = std::min(top, words.box.top);
    }
    return std::max(heading.bottom - top, 0);
}

/// A heading that is much wider than the music goes on in another line. In the middle it may reach a little into both
/// margins.
static void BreakWideHeading(CEditTransaction& transaction, PlacedText& placed, const StaffLine& staffLine)
{
    const PageFormat& format = staffLine.GetSystemLine().GetPage().GetFormat();
    TextData words = placed.text->GetTextData();
    const int32_t content = format.GetContentWidth();
    // In the middle it may be an eighth wider than the content, as long as the sheet can hold it:
    // for a content of 1600 that is 1800. At the sides the content is the limit.
    const int32_t most = StandsInMiddle(placed.box, staffLine.GetSystemLine().GetPage())
                             ? std::max(content, std::min(content + content / 8, format.width - 2 * Unprinted))
                             : content;
    if (placed.box.Width() <= most || !BreakIntoTwoLines(words))
        return;
    const CSize size = FindSize(words, placed.text->GetMeasure()->GetScore());
    const int32_t left = FindLeft(format, 0, size.cx, FindPlaceInWidth(placed.box, format).side);
    // The lower edge stays and the new line goes on top, so the heading does not come nearer to
    // the music.
    const CRect box(CPoint(left, placed.box.bottom - size.cy), size);
    placed.text->SetTextDataWithUndo(transaction, words);
    MoveAside(transaction, *placed.text, box.left - placed.box.left);
    placed.text->SetPitchWithUndo(transaction, HeightAtY(staffLine, box.top));
    // The caller goes on with this box, so it must tell the new place although nothing has been
    // laid out since.
    placed.box = box;
}

void TitlesOfLaterPieces::KeepApart(CEditTransaction& transaction, CPart& part) const
{
    for (const SystemLine* line : part.CollectLines()) {
        std::vector<PlacedText> texts = FindHeadOfLaterPiece(*line);
        if (texts.empty())
            continue;
        // From the lowest heading upwards, since each is raised over those below it.
        std::sort(texts.begin(), texts.end(),
                  [](const PlacedText& a, const PlacedText& b) { return a.box.top > b.box.top; });
        StaffLine& staffLine = *FindStaffOfHead(*line);
        // The breaks come before all comparisons, because they change heights and widths.
        for (PlacedText& heading : texts)
            BreakWideHeading(transaction, heading, staffLine);
        std::vector<PlacedText> words = FindPlacedTexts(&staffLine, IsAnyText);
        // What remains are the words that are no headings. They stay, and the headings have to
        // give way to them.
        words.erase(std::remove_if(words.begin(), words.end(),
                                   [&](const PlacedText& each) {
                                       return std::any_of(texts.begin(), texts.end(), [&](const PlacedText& heading) {
                                           return heading.text == each.text;
                                       });
                                   }),
                    words.end());
        int32_t top = INT32_MAX, risenTop = INT32_MAX;
        for (size_t i = 0; i < texts.size(); ++i) {
            CRect& box = texts[i].box;
            top = std::min(top, box.top);
            int32_t rise = FindRiseOffMusic(staffLine, box, words);
            // The boxes of lower headings have been moved already, so a rise is passed on upwards.
            // A heading that ends at 520 over a name that begins at 500 goes up by 20, and what
            // stands over that one is then compared with its new box.
            for (size_t lower = 0; lower < i; ++lower) {
                const CRect& name = texts[lower].box;
                if (box.left < name.right && name.left < box.right)
                    rise = std::max(rise, box.bottom - name.top);
            }
            box.top -= rise;
            box.bottom -= rise;
            risenTop = std::min(risenTop, box.top);
            if (rise > 0)
                texts[i].text->SetPitchWithUndo(transaction, HeightAtY(staffLine, box.top));
        }
        // The room between the lines counts as well, but a negative offset does not make it
        // smaller.
        const int32_t room = staffLine.GetSpaceAbove() + std::max(line->FirstBar().GetParam(CSystem::TopOffset), 0);
        const int32_t lacking = line->GetStaffLineY(staffLine) - risenTop - room;
        // The room grows by what the highest heading has risen, or by what was lacking before if
        // that is more. Without a rise and without a lack the room stays, also when it is
        // generous.
        if (risenTop < top || lacking > 0)
            staffLine.FirstMeasure().SetParamWithUndo(transaction, CMeasure::SpaceAbove,
                                                      staffLine.GetSpaceAbove() + std::max(top - risenTop, lacking));
    }
    part.Paginate(false);
}

void AlignHeadings(CEditTransaction& transaction, const CPart& part, const CScore& piece)
{
    // Style and words must both match the piece, so a text that merely repeats the title in
    // another style is not moved. The title goes to the middle and the composer to the right
    // margin.
    AlignOverLines(
        transaction, part, [&](const PlacedText& placed, const PageFormat& format) -> std::optional<int32_t> {
            for (const auto& [words, style, side] : {std::tuple(piece.title, CETextStyleMgr::TitleStyle, 1),
                                                     std::tuple(piece.composer, CETextStyleMgr::ComposerStyle, 2)}) {
                if (IsHeadingOfPiece(*placed.text) && placed.text->GetTextData().styleIndex == style &&
                    HaveSameWords(placed.text->GetTextData(), TextData(words, style)))
                    return FindLeft(format, 0, placed.box.Width(), side);
            }
            return std::nullopt;
        });
}

/// The texts over the first line of a piece, but not what the page itself prints there.
static std::vector<PlacedText> FindHeadOfPiece(const SystemLine& line)
{
    if (!line.IsFirstOfPart())
        return FindHeadOfLaterPiece(line);
    return line.GetPart().showTitle ? std::vector<PlacedText>() : FindHead(line.GetPage());
}

/// Returns how much higher they must stand to keep off the notes of an ossia above their staff.
static int32_t FindRise(const SystemLine& line, const std::vector<PlacedText>& texts)
{
    const StaffLine& topmost = *line.FirstStaff();
    int32_t rise = 0;
    // When the heading hangs on the topmost staff no ossia is above it and the answer is 0.
    // Otherwise its lower edge has to stay four staff spaces above the notes of the topmost one.
    for (const PlacedText& placed : &topmost == FindStaffOfHead(line) ? std::vector<PlacedText>() : texts)
        rise = std::max(rise, placed.box.bottom + LeastBelowTitle * topmost.GetStaffSpace() -
                                  FindEdgeOfMusic(placed, topmost, false));
    return rise;
}

/// A title had its room under the ossia, where the other bars need none.
static void ReturnRoomUnderOssias(CEditTransaction& transaction, CPart& part, const std::set<const CSystem*>& firstBars)
{
    for (const SystemLine* line : part.CollectLines()) {
        const StaffLine& own = *FindStaffOfHead(*line);
        // Needed are a staff above the own one and a second bar, which tells the room of a bar
        // without a title. Other lines are passed over.
        if (firstBars.count(&line->FirstBar()) == 0 || &own == line->FirstStaff() || own.GetMeasures().size() < 2)
            continue;
        CMeasure& first = own.FirstMeasure();
        const int32_t room = own.GetMeasures()[1]->GetParam(CMeasure::SpaceAbove);
        // The room can shrink here but not grow, as the second bar may have high notes that the
        // first one has not.
        if (room < first.GetParam(CMeasure::SpaceAbove))
            first.SetParamWithUndo(transaction, CMeasure::SpaceAbove, room);
    }
    part.Paginate(false);
}

static void RaiseHeadsOverOssias(CEditTransaction& transaction, CPart& part, const std::set<const CSystem*>& firstBars)
{
    for (const SystemLine* line : part.CollectLines()) {
        if (firstBars.count(&line->FirstBar()) == 0)
            continue;
        const std::vector<PlacedText> texts = FindHeadOfPiece(*line);
        const StaffLine& own = *FindStaffOfHead(*line);
        int32_t top = INT32_MAX;
        for (const PlacedText& placed : texts)
            top = std::min(top, placed.box.top);
        // One rise for the whole head. The pitches count from the staff on which the texts hang,
        // while the room is given to the topmost staff, over which they come to stand.
        const int32_t rise = FindRise(*line, texts);
        for (const PlacedText& placed : rise > 0 ? texts : std::vector<PlacedText>())
            placed.text->SetPitchWithUndo(transaction, HeightAtY(own, placed.box.top - rise));
        CMeasure& topmost = line->FirstStaff()->FirstMeasure();
        // Compares the raised top with the beginning of the content of the line. Without texts the
        // top is the greatest number, so nothing is lacking.
        if (const int32_t lacking = line->GetContentTop() - top + rise; lacking > 0)
            topmost.SetParamWithUndo(transaction, CMeasure::SpaceAbove,
                                     topmost.GetParam(CMeasure::SpaceAbove) + lacking);
    }
    part.Paginate(false);
}

using FindLevelOfWords = std::function<LevelInHead(const TextData& words)>;

/// The names stand beside each other, and the title above them.
static void CloseUpHead(CEditTransaction& transaction, const SystemLine& line, const FindLevelOfWords& findLevel)
{
    constexpr int32_t Gap = UnitsPerMillimetre;
    const auto isTitle = [](const PlacedText& placed) {
        return placed.text->GetTextData().styleIndex == CETextStyleMgr::TitleStyle;
    };
    const auto isAbove = [&](const PlacedText& placed) {
        return findLevel(placed.text->GetTextData()) == LevelInHead::AboveTitle;
    };
    std::vector<PlacedText> texts = FindHeadOfPiece(line);
    // A head without any title or composer of a piece stays as it is, for instance one that has
    // just a line for a pupil's name.
    if (std::none_of(texts.begin(), texts.end(),
                     [](const PlacedText& placed) { return IsHeadingOfPiece(*placed.text); }))
        return;
    const auto isOverComposer = [&](const PlacedText& placed) { // as a subtitle
        return findLevel(placed.text->GetTextData()) == LevelInHead::OverComposer;
    };
    // The first one is the common lower edge on which the lowest row stands again. The second one
    // is the highest lower edge among title, composer and subtitle, and tells how high the title
    // ranks.
    int32_t lowest = INT32_MIN, overNames = INT32_MAX; // bottoms, the second one of the title and what is under it
    for (const PlacedText& placed : texts) {
        lowest = std::max(lowest, placed.box.bottom);
        if (placed.text->GetTextData().styleIndex == CETextStyleMgr::ComposerStyle || isTitle(placed) ||
            isOverComposer(placed))
            overNames = std::min(overNames, placed.box.bottom);
    }
    // Sorts so that each text is placed after all that must lie below it. Texts above the title
    // come last. Title and subtitle rank as high as the highest of the names, so the composer
    // comes before them even if he was printed higher, and the title follows its subtitle.
    const auto rank = [&](const PlacedText& placed) { // from the music upwards
        const bool mustRise = isOverComposer(placed) || isTitle(placed);
        return std::tuple(isAbove(placed), mustRise ? -overNames : -placed.box.bottom, mustRise, isTitle(placed),
                          -placed.box.bottom);
    };
    std::sort(texts.begin(), texts.end(), [&](const PlacedText& a, const PlacedText& b) { return rank(a) < rank(b); });
    StaffLine& staffLine = *FindStaffOfHead(line);
    int32_t top = INT32_MAX, newTop = INT32_MAX;
    for (size_t i = 0; i < texts.size(); ++i) {
        CRect& box = texts[i].box;
        int32_t bottom = lowest;
        for (size_t lower = 0; lower < i; ++lower) {
            const CRect& other = texts[lower].box;
            const bool arePlain = !IsHeadingOfPiece(*texts[i].text) && !IsHeadingOfPiece(*texts[lower].text);
            // A title lies above all that came before, and a text above the title over all that do
            // not. Other texts go above another one just when they share some width with it;
            // otherwise they end in the same row.
            if (isTitle(texts[i]) || (isAbove(texts[i]) && !isAbove(texts[lower])) ||
                (box.left < other.right + Gap && other.left < box.right + Gap))
                bottom = std::min(bottom, other.top - (arePlain ? Gap : 0)); // A line to fill in lies low.
        }
        // Positive when the text comes down, negative when it goes up. If the lowest row ends at
        // 950 and the composer begins at 900, a title that ended at 860 drops by 40.
        const int32_t drop = bottom - box.bottom - (isAbove(texts[i]) ? Gap : 0);
        top = std::min(top, box.top);
        // The box is updated even if the move is too small to be carried out, so that the texts
        // above are compared with the intended place.
        box = {box.left, box.top + drop, box.right, box.bottom + drop};
        newTop = std::min(newTop, box.top);
        if (std::abs(drop) >= Noticeable)
            texts[i].text->SetPitchWithUndo(transaction, HeightAtY(staffLine, box.top));
    }
    // The room shrinks by what the highest text has come down, and grows by what it has gone up.
    if (newTop != top)
        staffLine.FirstMeasure().SetParamWithUndo(transaction, CMeasure::SpaceAbove,
                                                  staffLine.GetSpaceAbove() - (newTop - top));
}

void CloseUpHeads(CEditTransaction& transaction, CPart& part, const FindLevelOfWords& findLevel)
{
    // All lines are closed up on the same layout, and the new rooms take effect in the one
    // pagination afterwards.
    for (const SystemLine* line : part.CollectLines())
        CloseUpHead(transaction, *line, findLevel);
    part.Paginate(false);
}

void TitlesOfLaterPieces::CloseUp(CEditTransaction& transaction, CPart& part) const
{
    for (const SystemLine* line : part.CollectLines()) {
        // The head of the first line is left to PageTexts, which has taken it out and put it back.
        // Words that were not recorded count as standing beside the names.
        if (!line->IsFirstOfPart())
            CloseUpHead(transaction, *line, [&](const TextData& words) {
                const auto found = std::find_if(places.begin(), places.end(), [&](const auto& each) {
                    return HaveSameWords(each.second.words, words);
                });
                return found == places.end() ? LevelInHead::BesideNames : found->second.level;
            });
    }
    part.Paginate(false);
}

void MakeRoomForHeads(CEditTransaction& transaction, CPart& part)
{
    // The first bars are remembered and not the lines, which are collected again after each
    // pagination. A bar that no longer begins its line is then passed over.
    std::set<const CSystem*> firstBars;
    for (const SystemLine* line : part.CollectLines()) {
        if (!FindHeadOfPiece(*line).empty())
            firstBars.insert(&line->FirstBar());
    }
    // The rooms under the ossias are given back and the part is paginated before the heads are
    // raised, since the rise is measured on the new layout.
    ReturnRoomUnderOssias(transaction, part, firstBars);
    RaiseHeadsOverOssias(transaction, part, firstBars);
}

void KeepHeadsOffOssias(CEditTransaction& transaction, CPart& part)
{
    std::set<const CSystem*> firstBars;
    for (const SystemLine* line : part.CollectLines()) {
        // Just later pieces whose titles touch an ossia are of interest. If there are none the
        // part is not paginated at all.
        if (BeginsMovement(line->FirstBar()) && FindRise(*line, FindHeadOfLaterPiece(*line)) > 0)
            firstBars.insert(&line->FirstBar());
    }
    if (firstBars.empty())
        return;
    ReturnRoomUnderOssias(transaction, part, firstBars);
    // With less room below the ossia its signs may have to move, and that changes the edge over
    // which the titles have to stand. So it comes before the last step.
    for (const CSystem* bar : firstBars)
        KeepSignsClear(transaction, *part.FindSystemLineOfBar(*bar));
    part.Paginate(false);
    RaiseHeadsOverOssias(transaction, part, firstBars);
}

/// The texts of the foot keep their place on the sheet, but stay clear of the music, and on what a printer can reach.
/// Returns how much lower they stand therefore.
int32_t PageTexts::FindShiftOfFoot(const PageFormat& format) const
{
    // Tops count from the lower edge of the sheet. With a highest top of 250, a bottom margin of
    // 200, a lowest edge of 130 and 100 out of reach for the printer, the feet would have to go
    // down 50 but can go 30. Without feet the result is 0.
    int32_t highest = 0, lowest = INT32_MAX;
    for (const Text& text : foot) {
        highest = std::max(highest, text.top);
        lowest = std::min(lowest, text.top - text.height);
    }
    return std::min(std::max(highest - format.bottomMargin, 0), std::max(lowest - Unprinted, 0));
}

int32_t PageTexts::FindRoomOfFoot(const PageFormat& format) const
{
    constexpr int32_t Gap = UnitsPerMillimetre;
    int32_t highest = 0;
    for (const Text& text : foot)
        highest = std::max(highest, text.top);
    // What remains in the content after that shift. In that example 20 still reach over the
    // margin, and one millimetre is added; when the shift was enough no room is needed.
    const int32_t room = highest - FindShiftOfFoot(format) - format.bottomMargin;
    return room > 0 ? room + Gap : 0;
}

/// For a text of another score.
static void BringStyle(CEditTransaction& transaction, TextData& text, const CETextStyleMgr& formerStyles, CScore& score)
{
    CETextStyleMgr styles = score.textStyles;
    // The index means something just within its own score, so the style is found or added in a
    // copy of the table of this score. The score is changed when the copy has grown, which avoids
    // an empty operation.
    text.styleIndex = styles.FindOrAddStyle(formerStyles, text.styleIndex);
    if (styles.styles.size() != score.textStyles.styles.size())
        transaction.Run<COpScoreTextStylesChange>(score, styles);
}

void PageTexts::PutFoot(CEditTransaction& transaction, const ScorePage& page, const CETextStyleMgr* formerStyles) const
{
    CScore& score = *page.GetPart().GetScore();
    const PageFormat& format = page.GetFormat();
    const int32_t shift = FindShiftOfFoot(format);
    for (const Text& text : foot) {
        // A copy, as the remembered text keeps the index of the score it came from and may be put
        // on another page again.
        TextData data = text.data;
        if (formerStyles != nullptr)
            BringStyle(transaction, data, *formerStyles, score);
        // The stored top counts from below, so it is subtracted from the height. The shift brings
        // the text nearer to the lower edge.
        PutText(transaction, *FindStaffOfFoot(page), data,
                {FindLeft(format, text.place, text.width), format.height - text.top + shift});
    }
}

// The pages are made first, as the texts need lines to hang on. The head comes next because it can
// push the staff down and the last line to another page; after another pagination the foot finds
// the line that is last now. Titles of later pieces follow on these pages.
void PageTexts::PutBack(CEditTransaction& transaction, CPart& part) const
{
    part.Paginate(false);
    if (!head.empty()) {
        PutHead(transaction, *FindStaffOfHead(*part.FirstPage()));
        part.Paginate(false);
    }
    PutFoot(transaction, *part.FirstPage());
    ofLaterPieces.PutBack(transaction, part);
    // After a change of paper or letters the titles of later pieces no longer fit each other, so
    // they are moved together and then kept off each other and the music.
    if (haveOtherSize) {
        ofLaterPieces.CloseUp(transaction, part);
        ofLaterPieces.KeepApart(transaction, part);
    }
}

// The places are recorded on paper pages, also when the user sees one long line. Later pages are
// recorded before PageTexts takes the texts out of the first one; afterwards its head and foot
// could not be found. The edit must not delete the part.
void KeepPageTexts(CEditTransaction& transaction, CPart& part, const std::function<void()>& edit)
{
    std::optional<PlacesOfTitles> ofLaterPages;
    std::optional<PageTexts> texts;
    part.VisitPaper([&] {
        ofLaterPages.emplace(part);
        texts.emplace(transaction, part);
    });
    edit();
    part.Paginate(false);
    // The later pages go first. The texts of the first page are no longer in the score then, so
    // their recorded ids match nothing, and PutBack of the texts inserts them anew.
    ofLaterPages->PutBack(transaction, part);
    texts->PutBack(transaction, part);
    // Pagination has laid out paper pages, so the long view has to be made again.
    if (part.GetScore()->GetViewMode() == CScore::LongView)
        part.Relayout();
}

void KeepFeet(CEditTransaction& transaction, CPart& part, const std::function<void()>& edit)
{
    PlacesOfTitles places;
    part.VisitPaper([&] { places = PlacesOfTitles(part); });
    // With the heads dropped just the feet return to their pages. Titles are left to move with the
    // music.
    places.DropHeads();
    edit();
    part.Paginate(false);
    places.PutBack(transaction, part);
    if (part.GetScore()->GetViewMode() == CScore::LongView)
        part.Relayout();
}

/// Calls the function with each text of a part, and with its line.
template <class Function>
static void ForEachPlacedText(CPart& part, Function function)
{
    part.VisitPaper([&] {
        for (const SystemLine* line : part.CollectLines()) {
            for (const auto& staffLine : line->GetStaffLines()) {
                for (const PlacedText& placed : FindPlacedTexts(staffLine.get(), IsAnyText))
                    function(placed, *staffLine);
            }
        }
    });
}

/// What stands over a line keeps its distance from that, and gets the room for larger letters.
static void GrowUpwards(CEditTransaction& transaction, CPart& part, const std::map<const CTextChunk*, CRect>& before)
{
    // Found in one walk over the laid-out page and applied after it, since the walk reads the
    // boxes that the changes would make stale.
    std::map<CMeasure*, std::pair<int32_t, int32_t>> highest; // by the starts of lines: the former top, and the growth
    std::vector<std::pair<CTextChunk*, int32_t>> risen;
    ForEachPlacedText(part, [&](const PlacedText& placed, const StaffLine& staffLine) {
        const auto former = before.find(placed.text);
        // Texts that were not recorded and those below the top line of their staff do not grow
        // upwards.
        if (former == before.end() || placed.box.top > staffLine.GetSystemLine().GetStaffLineY(staffLine))
            return;
        const int32_t growth = placed.box.Height() - former->second.Height();
        // The pitch is the top edge, so raising it by the growth keeps the lower edge where it
        // was. Smaller letters give a negative growth and bring the top down.
        risen.emplace_back(placed.text, growth * 2 * HeightOfStep / std::max(staffLine.GetStaffSpace(), 1));
        const std::pair own(former->second.top, growth);
        const auto [found, isNew] = highest.emplace(&staffLine.FirstMeasure(), own);
        // Pairs are compared by their first number, so the text with the highest former top
        // decides for its line: the room changes by the growth of that one, not by the sum.
        found->second = isNew ? own : std::min(found->second, own);
    });
    for (const auto& [text, heights] : risen)
        text->SetPitchWithUndo(transaction, text->GetPitch() + heights);
    for (const auto& [measure, ofTop] : highest)
        measure->SetParamWithUndo(transaction, CMeasure::SpaceAbove,
                                  std::max(measure->GetParam(CMeasure::SpaceAbove) + ofTop.second, 0));
}

/// What stands at the foot of a page grows upwards, too, and keeps off the text below it.
static void GrowFeetUpwards(CEditTransaction& transaction, const CPart& part,
                            const std::map<const CTextChunk*, CRect>& before)
{
    for (const auto& page : part.GetPages()) {
        std::vector<PlacedText> feet = FindFoot(*page);
        feet.erase(std::remove_if(feet.begin(), feet.end(),
                                  [&](const PlacedText& placed) { return before.count(placed.text) == 0; }),
                   feet.end());
        // From the lowest one upwards, by the former lower edges, as each may push the one above
        // it.
        std::sort(feet.begin(), feet.end(), [&](const PlacedText& a, const PlacedText& b) {
            return before.at(a.text).bottom > before.at(b.text).bottom;
        });
        int32_t lowest = INT32_MAX;
        for (const PlacedText& placed : feet) {
            const CRect& former = before.at(placed.text);
            const int32_t height = placed.box.Height();
            // The text keeps its lower edge unless the one below has grown into it. One that ended
            // at 900 with a height of 60 begins at 840, or at 820 if the text below now begins at
            // 880.
            const int32_t top = std::min(former.bottom, lowest) - height;
            if (height != former.Height() || top < former.top)
                MoveBackInHeight(transaction, placed, *FindStaffOfFoot(*page), top);
            // Where a text has become smaller its former top still counts, so that the texts above
            // it do not come down.
            lowest = std::min(top, former.top);
        }
    }
}

// Measures the texts of the pages, lets the edit change their size, and then restores side,
// distance and room. The edit may change text styles, but the parts must survive it, as they are
// remembered by their addresses.
void KeepSidesOfPageTexts(CEditTransaction& transaction, const CScore& score, const std::function<void()>& edit,
                          const CPart* except)
{
    std::vector<CPart*> parts;
    for (const auto& part : score.GetParts()) {
        if (part.get() != except)
            parts.push_back(part.get());
    }
    std::map<const CTextChunk*, PlaceInWidth> places;
    std::map<const CTextChunk*, CRect> boxes;
    std::map<const CPart*, PlacesOfTitles> feet;
    for (CPart* part : parts) {
        part->VisitPaper([&] { feet.emplace(part, *part).first->second.DropHeads(); });
        ForEachPlacedText(*part, [&](const PlacedText& placed, const StaffLine& staffLine) {
            // Words that belong to the music are moved with it and are not recorded.
            if (!BelongsToPage(*placed.text))
                return;
            places[placed.text] = FindPlaceInWidth(placed.box, staffLine.GetSystemLine().GetPage().GetFormat());
            boxes[placed.text] = placed.box;
        });
    }
    edit();
    const auto keepSides = [&](CPart& part) {
        ForEachPlacedText(part, [&](const PlacedText& placed, const StaffLine& staffLine) {
            const PageFormat& format = staffLine.GetSystemLine().GetPage().GetFormat();
            const auto place = places.find(placed.text);
            // A text whose size is the same has kept its place, so it is not touched.
            if (place != places.end() && boxes.at(placed.text).GetSize() != placed.box.GetSize())
                MoveBackAside(transaction, placed, FindLeft(format, place->second, placed.box.Width()));
        });
    };
    // The order counts: room is made, the pages are built, and the feet return to their pages.
    // That sets them to their former left edges, which is wrong for those with another width, so
    // they are aligned a second time at the end.
    for (CPart* part : parts) {
        keepSides(*part);
        if (!part->pageSetup.FollowsScan()) // There the music stays where it was printed.
            GrowUpwards(transaction, *part, boxes);
        part->Paginate(false);
        feet.at(part).PutBack(transaction, *part); // The line on which they hang may have left the page.
        GrowFeetUpwards(transaction, *part, boxes);
        keepSides(*part);
        if (const TitlesOfLaterPieces titles(*part); !titles.IsEmpty())
            titles.KeepApart(transaction, *part);
        if (score.GetViewMode() == CScore::LongView)
            part->Relayout();
    }
}

void ChangeTextInPlace(CEditTransaction& transaction, CTextChunk& text, const TextData& data)
{
    const CMeasure& measure = *text.GetMeasure();
    const SystemLine* line = BelongsToPage(text) ? text.GetPart()->FindSystemLineOfBar(measure.GetSystem()) : nullptr;
    const StaffLine* staffLine = line == nullptr ? nullptr : line->FindStaffLine(measure.GetStaff());
    // A text among the music, or one whose bar or staff is not shown in a line, has no place on
    // the page to keep. It just gets its words.
    if (staffLine == nullptr)
        return text.SetTextDataWithUndo(transaction, data);
    const PageFormat& format = line->GetPage().GetFormat();
    const auto findBox = [&] {
        return FindBoxOfText(*staffLine, static_cast<size_t>(measure.GetIndex() - line->FirstBar().GetIndex()), text);
    };
    // The place is taken before the words change, and the box is measured again afterwards. So a
    // text at the right margin grows to the left, and one in the middle to both sides.
    const PlaceInWidth place = FindPlaceInWidth(findBox(), format);
    text.SetTextDataWithUndo(transaction, data);
    const CRect box = findBox();
    MoveBackAside(transaction, {&text, box}, FindLeft(format, place, box.Width()));
}

// Returns false, and leaves the score as it was, when the page was not read from a scan, prints a
// header itself, has no lines, or has no room, and when the words are empty.
bool AddToReadPage(CEditTransaction& transaction, CPart& part, const TextData& heading, PlaceInWidth::Side side)
{
    constexpr int32_t Gap = 2 * UnitsPerMillimetre;
    bool isThere = false;
    part.VisitPaper([&] {
        const ScorePage& page = *part.FirstPage();
        if (part.pageSetup.pages.empty() || page.GetHeaderHeight() > 0 || page.GetLines().empty() || heading.IsEmpty())
            return;
        const PageFormat& format = page.GetFormat();
        const StaffLine& staffLine = *FindStaffOfHead(page);
        const CSize size = FindSize(heading, *part.GetScore());
        const int32_t left = FindLeft(format, 0, size.cx, side);
        const int32_t staffY = staffLine.GetSystemLine().GetStaffLineY(staffLine);
        // The lowest top at which the text still ends two millimetres above the music beneath it.
        // Together with the highest one this gives the range in which the text can stand.
        int32_t lowest = staffY - FindReachOfMusic(staffLine, left, left + size.cx) - Gap - size.cy;
        int32_t highest = Unprinted;
        for (const PlacedText& other : FindHead(page)) { // The title stands above all others, and names below it.
            // A title has to end above every other text of the head. A name has to begin below
            // what stands in the middle, while names at the other side do not limit it.
            if (side == PlaceInWidth::Middle)
                lowest = std::min(lowest, other.box.top - Gap - size.cy);
            else if (StandsInMiddle(other.box, page))
                highest = std::max(highest, other.box.bottom + Gap);
        }
        if (lowest < highest)
            return;
        // The margins of a scanned page may be wide. A title at their edge would leave no room for a name.
        const int32_t usual = std::min(format.topMargin, PageFormat().topMargin);
        // The usual margin is taken if the range allows it. With 300 as usual, 100 as the highest
        // and 250 as the lowest place the text begins at 250.
        CTextChunk& text = PutText(transaction, staffLine, heading, {left, std::clamp(usual, highest, lowest)});
        // Whether it counts as a text of the page depends on where it has come to stand. If it
        // would belong to the music it is taken back, since it would go with its bar.
        isThere = BelongsToPage(text);
        if (!isThere)
            text.DeleteWithUndo(transaction);
    });
    return isThere;
}

/// Returns the nearest measure of the same staff and page that is not selected, or null.
static CMeasure* FindHeir(const ScorePage& page, const CMeasure& going)
{
    const auto distance = [&](const CMeasure& measure) { return std::abs(measure.GetIndex() - going.GetIndex()); };
    CMeasure* heir = nullptr;
    for (const auto& line : page.GetLines()) {
        for (const CSystem* bar : line->GetBars()) {
            CMeasure& measure = *bar->GetMeasure(going.GetStaffIndex());
            // Distances are counted in bars. With two at the same distance the earlier one wins,
            // as the bars are visited in order and a later one must be nearer.
            if (!measure.IsMeasureSelected() && (heir == nullptr || distance(measure) < distance(*heir)))
                heir = &measure;
        }
    }
    return heir;
}

/// Returns the first measure that the piece keeps, or null. A bar that loses the music of some staves keeps its title;
/// see KeepSharedSigns.
static CMeasure* FindHeirInPiece(const CMeasure& going)
{
    if (!IsSelectedWholly(going.GetSystem()))
        return nullptr;
    CMeasure* heir = going.GetNextSystemMeasure();
    // Goes forward past the selected bars, but not into the next piece, which must not inherit the
    // title. If the whole piece goes the title goes with it.
    while (heir != nullptr && heir->IsMeasureSelected() && !BeginsMovement(heir->GetSystem()))
        heir = heir->GetNextSystemMeasure();
    return heir == nullptr || BeginsMovement(heir->GetSystem()) ? nullptr : heir;
}

// To be called while the selected bars are still there, since it asks which are selected. Texts on
// bars that remain stay with them, and so do those for which no heir is found.
void HandOverTextsOfLaterPages(CEditTransaction& transaction, const CPart& part)
{
    const auto handOver = [&](const PlacedText& placed, CMeasure* heir) {
        if (placed.text->GetMeasure()->IsMeasureSelected() && heir != nullptr)
            placed.text->ChangeMeasure(transaction, *heir);
    };
    for (const SystemLine* line : part.CollectLines()) {
        for (const PlacedText& placed : FindHeadOfLaterPiece(*line))
            handOver(placed, FindHeirInPiece(*placed.text->GetMeasure()));
    }
    // Starts at the second page; the head and the foot of the first one are the business of
    // PageTexts. The head of a page on which a movement begins was treated as a title above.
    for (const ScorePage* page = part.FirstPage()->NextPage(); page != nullptr; page = page->NextPage()) {
        const bool hasRunningHead = !page->GetLines().empty() && !BeginsMovement(page->GetLines().front()->FirstBar());
        for (const auto& texts : {hasRunningHead ? FindHead(*page) : std::vector<PlacedText>(), FindFoot(*page)}) {
            for (const PlacedText& placed : texts)
                handOver(placed, FindHeir(*page, *placed.text->GetMeasure()));
        }
    }
}

HeadOfLaterPiece::HeadOfLaterPiece(const CSystem& firstBar) : formerFirst(firstBar)
{
    const SystemLine* line = firstBar.GetPart().FindSystemLineOfBar(firstBar);
    // Holds the texts themselves and not copies, so they must still exist when GiveTo is called.
    for (const PlacedText& placed : line == nullptr ? std::vector<PlacedText>() : FindHeadOfLaterPiece(*line))
        texts.push_back(placed.text);
}

void HeadOfLaterPiece::GiveTo(CEditTransaction& transaction, const CSystem& newFirst) const
{
    for (CTextChunk* text : texts) {
        // A text that has been moved to another bar in the meantime stays there. The others go to
        // the same staff of the new first bar.
        if (&text->GetMeasure()->GetSystem() == &formerFirst)
            text->ChangeMeasure(transaction, *newFirst.GetMeasure(text->GetMeasure()->GetStaffIndex()));
    }
    const CSystem* model = formerFirst.GetNextSystem();
    // From the bar behind the new first one to the one before the model, the former first bar
    // included. That one had room for the title; it gets no more than the bar behind it has. The
    // new first bar itself is not changed here.
    for (const CSystem* bar = newFirst.GetNextSystem(); model != nullptr && bar != model; bar = bar->GetNextSystem()) {
        for (const auto& measure : bar->GetMeasures()) { // They have no title over them.
            const int32_t room = model->GetMeasure(measure->GetStaffIndex())->GetParam(CMeasure::SpaceAbove);
            measure->SetParamWithUndo(transaction, CMeasure::SpaceAbove,
                                      std::min(measure->GetParam(CMeasure::SpaceAbove), room));
        }
    }
}

// Remembers page, corner and size of all heads and feet, found again by the ids of the texts. The
// texts stay in the score, unlike with PageTexts, so an edit can carry them away with their bars.
PlacesOfTitles::PlacesOfTitles(const CPart& part) : ofLaterPieces(part)
{
    for (const auto& page : part.GetPages()) {
        for (const PlacedText& placed : FindHead(*page))
            heads[placed.text->GetId()] = {page->GetIndex(), placed.box.TopLeft(), placed.box.GetSize()};
        for (const PlacedText& placed : FindFoot(*page))
            feet[placed.text->GetId()] = {page->GetIndex(), placed.box.TopLeft(), placed.box.GetSize()};
    }
}

// Forgets the texts of a page that goes and moves those of later pages down by one: what was on
// page 5 is on page 4 when page 3 has gone. So several pages must be dropped from the last one on.
void PlacesOfTitles::DropPage(int page)
{
    for (std::map<int32_t, Place>* places : {&heads, &feet}) {
        for (auto place = places->begin(); place != places->end();) {
            // The number is read before it is changed, because both the shift and the decision to
            // erase refer to the former one.
            const int own = place->second.page;
            place->second.page -= own > page ? 1 : 0;
            place = own == page ? places->erase(place) : std::next(place);
        }
    }
}

// The result is the greatest number when the page has no foot, which KeepOffFeet asks for.
int32_t PlacesOfTitles::FindTopOfFoot(int page) const
{
    int32_t top = INT32_MAX;
    for (const auto& [text, place] : feet) {
        if (place.page == page)
            top = std::min(top, place.corner.y);
    }
    return top;
}

/// The line that holds a head or a foot may have gone to another page. A movement takes its title along.
void PlacesOfTitles::ReturnToPages(CEditTransaction& transaction, const CPart& part) const
{
    struct Home
    {
        const StaffLine* staffLine;
        CPoint corner;
        bool isHead;
    };
    std::map<int32_t, Home> absent; // by the ids of the texts
    const auto lookFor = [&](const std::map<int32_t, Place>& places, const StaffLine& home) {
        const auto& measures = home.GetMeasures();
        for (const auto& [id, place] : places) {
            // Titles of later pieces go with their music and are placed by ofLaterPieces, so they
            // are not called back to a page.
            if (ofLaterPieces.Have(id))
                continue;
            const auto holdsText = [text = id](const CMeasure* measure) {
                return measure->FindChunkById(text) != nullptr;
            };
            // A text is missing when its page exists and its line there does not hold it. The home
            // line is the first one of the page for heads and the last one for feet.
            if (place.page == home.GetSystemLine().GetPage().GetIndex() &&
                std::none_of(measures.begin(), measures.end(), holdsText))
                absent[id] = {&home, place.corner, &places == &heads};
        }
    };
    for (const auto& page : part.GetPages()) {
        if (page->GetLines().empty())
            continue;
        lookFor(heads, *FindStaffOfHead(*page));
        lookFor(feet, *FindStaffOfFoot(*page));
    }
    // Collected first and moved afterwards, as moving changes the lists of chunks. When nothing is
    // missing the bars are not searched.
    std::vector<CTextChunk*> strays;
    for (const auto& staff : part.GetSystemManager().GetStaves()) {
        for (const CMeasure* measure : absent.empty() ? std::vector<CMeasure*>() : staff->GetMeasures()) {
            for (const auto& chunk : measure->GetChunks()) {
                if (chunk->tag == tags::Text && absent.count(chunk->GetId()) != 0)
                    strays.push_back(static_cast<CTextChunk*>(chunk.get()));
            }
        }
    }
    for (CTextChunk* text : strays) {
        const Home& home = absent.at(text->GetId());
        const SystemLine* line = part.FindSystemLineOfBar(text->GetMeasure()->GetSystem());
        // A head that stands over the beginning of a movement now, or that names a tempo, belongs
        // to the music and remains there.
        if (home.isHead &&
            ((line != nullptr && BeginsMovement(line->FirstBar())) || IsTextForAll(text->GetTextData(), false)))
            continue;
        const MeasurePosition place = FindPlace(*home.staffLine, home.corner.x);
        text->MoveToMeasure(transaction, *place.measure, place.position);
        text->SetPitchWithUndo(transaction, HeightAtY(*home.staffLine, home.corner.y));
    }
}

// Heads are put back before the titles of later pieces, and feet last. In each round the texts
// that have left their page are fetched first, so that the function for the page finds them.
void PlacesOfTitles::PutBack(CEditTransaction& transaction, CPart& part) const
{
    const auto forEachPage = [&](auto putBack) {
        ReturnToPages(transaction, part);
        // The pages are asked for by number each time, because putting a head back may paginate
        // and change how many there are.
        for (int page = 0; page < part.GetPageCount(); ++page) {
            if (!part.GetPage(page)->GetLines().empty())
                putBack(*part.GetPage(page));
        }
    };
    forEachPage([&](const ScorePage& page) { PutHeadBack(transaction, part, *FindStaffOfHead(page)); });
    ofLaterPieces.PutBack(transaction, part);
    // The room that a title has taken may have sent the last line of its page to the next one.
    forEachPage([&](const ScorePage& page) { PutFootBack(transaction, *FindStaffOfFoot(page)); });
}

void PlacesOfTitles::PutHeadBack(CEditTransaction& transaction, CPart& part, StaffLine& staffLine) const
{
    const SystemLine& line = staffLine.GetSystemLine();
    std::vector<PlacedText> titles;
    int32_t lacking = 0;
    bool haveRoom = true; // where they were
    for (const PlacedText& placed : FindPlacedTexts(&staffLine, &IsAnyText)) {
        const auto before = heads.find(placed.text->GetId());
        if (before == heads.end())
            continue;
        const auto& [page, corner, size] = before->second;
        // The left edge is restored on any page, the height just below and just on the page from
        // which the text came.
        MoveBackAside(transaction, placed, corner.x);
        const bool isTempo = IsTextForAll(placed.text->GetTextData(), false) &&
                             !StandsInMiddle({corner, placed.box.GetSize()}, line.GetPage()); // as "1. Grave" may
        if (page != line.GetPage().GetIndex() || isTempo)
            continue;
        // How far the text would end above the staff if it stood at its old corner with its
        // present size.
        const int32_t below = line.GetStaffLineY(staffLine) - corner.y - placed.box.Height();
        const int32_t reach = FindReachOfMusic(staffLine, corner.x, corner.x + placed.box.Width(), false);
        // Enough room means four staff spaces, or more if the music reaches higher there. Texts
        // are not counted, since the heads are among them.
        const bool hasRoom = below >= std::max(LeastBelowTitle * staffLine.GetStaffSpace(), reach);
        if (!hasRoom && !placed.text->StandsInHeader())
            continue; // Names near the staff keep their distance from it.
        titles.push_back(placed);
        // If a single title lacks the room, none of them goes back to its old height, so that they
        // keep their order. They hang on the staff then and move with it.
        haveRoom &= hasRoom && placed.box.GetSize() == size; // Larger ones have made room for each other.
        // A title that has come above the printable part tells by how much the staff must go down
        // to bring it back to its old height.
        if (placed.box.top < Unprinted)
            lacking = std::max(lacking, corner.y - placed.box.top);
    }
    for (const PlacedText& title : haveRoom ? titles : std::vector<PlacedText>())
        MoveBackInHeight(transaction, title, staffLine, heads.at(title.text->GetId()).corner.y);
    if (haveRoom || lacking == 0)
        return;
    staffLine.FirstMeasure().SetParamWithUndo(transaction, CMeasure::SpaceAbove, staffLine.GetSpaceAbove() + lacking);
    part.Paginate(false);
}

void PlacesOfTitles::PutFootBack(CEditTransaction& transaction, const StaffLine& staffLine) const
{
    for (const PlacedText& placed : FindPlacedTexts(&staffLine, &IsAnyText)) {
        // The foot returns to its old height on its own page. On another one just the left edge is
        // restored, and the distance from the staff remains.
        const auto before = feet.find(placed.text->GetId());
        if (before == feet.end())
            continue;
        const auto& [page, corner, size] = before->second;
        MoveBackAside(transaction, placed, corner.x);
        if (page == staffLine.GetSystemLine().GetPage().GetIndex())
            MoveBackInHeight(transaction, placed, staffLine, corner.y);
    }
}

PlacesOfAllTitles::PlacesOfAllTitles(const CScore& score)
{
    for (const auto& part : score.GetParts())
        part->VisitPaper([&] {
            // The format is kept along with the places, as they are of no use on other paper.
            // PutBack compares the two.
            parts.push_back({part.get(), part->pageSetup.GetPageFormat(0), PlacesOfTitles(*part)});
        });
}

void PlacesOfAllTitles::PutBack(CEditTransaction& transaction) const
{
    for (const auto& [part, paper, titles] : parts) {
        // Parts without titles are passed over, too, and are not paginated.
        if (titles.IsEmpty() || part->pageSetup.GetPageFormat(0) != paper)
            continue;
        part->Paginate(false);
        titles.PutBack(transaction, *part);
        part->Relayout();
    }
}

FeetOfPages::FeetOfPages(CPart& part) : part(part)
{
    // Without valid pages, or in the long view, nothing is recorded. The titles stay empty then,
    // and Keep does nothing.
    if (part.NeedsPagination() || part.GetScore()->GetViewMode() == CScore::LongView)
        return;
    titles = PlacesOfTitles(part);
    lineCounts = CountLinesOfPages(part);
}

void FeetOfPages::Keep(CEditTransaction& transaction) const
{
    if (titles.IsEmpty())
        return;
    part.Paginate(false);
    // As long as each page has the number of lines it had, the feet hang on the same lines and
    // need no care.
    if (CountLinesOfPages(part) != lineCounts)
        titles.PutBack(transaction, part);
}

/// Returns where on the page the sung words of a line end, or its staff when nobody sings.
static int32_t FindEndOfWords(const StaffLine& staffLine)
{
    const int32_t top = staffLine.GetSystemLine().GetStaffLineY(staffLine);
    const int verseCount = staffLine.MaxLyricLineCount();
    if (verseCount == 0)
        return top + staffLine.GetHeight();
    const int64_t end = int64_t{FindClearLyricPosition(staffLine, verseCount)} + RiseOfVerses(staffLine, verseCount) -
                        HeightOfVerses(staffLine, verseCount);
    // The end of the verses is a height, below the staff a low one, and is turned into a y on the
    // page. Without sung words it is the lower edge of the staff.
    return top + static_cast<int32_t>((HeightOfTopLine(staffLine) - end) * staffLine.GetStaffSpace() / Steps(2));
}

void KeepOffFeet(CEditTransaction& transaction, CPart& part, const PlacesOfTitles& before)
{
    if (part.pageSetup.FollowsScan())
        return;
    part.Paginate(false);
    bool hasMoved = false;
    for (const auto& page : part.GetPages()) {
        const int32_t foot = before.FindTopOfFoot(page->GetIndex());
        const bool hasFoot = page->GetLines().size() > 1 && foot != INT32_MAX;
        // How far the sung words of the last line reach into the highest text of the foot. A page
        // with a single line is left as it is, as there is no line that could go.
        const int32_t reach = hasFoot ? FindEndOfWords(*FindStaffOfFoot(*page)) - foot : 0;
        if (reach <= 0)
            continue;
        hasMoved = true;
        int64_t gaps = 0;
        // The room that the lines can give up, without those that stand closer than usual already.
        for (const auto& line : page->GetLines())
            gaps += std::max(line->GetSpaceBeforeLine(), 0);
        if (gaps < reach) { // The last line goes to the next page.
            const SystemLine& last = *page->GetLines().back();
            StaffLine& staff = *last.LastStaff();
            const int32_t end = page->GetFormat().height - page->GetFormat().bottomMargin;
            // The room below the last staff is made one millimetre larger than the page can hold,
            // so that the pagination moves the line on.
            staff.SetSpaceBelowWithUndo(transaction,
                                        end + UnitsPerMillimetre - last.GetStaffLineY(staff) - staff.GetHeight());
            continue;
        }
        for (const auto& line : page->GetLines()) {
            if (const int32_t gap = line->GetSpaceBeforeLine(); gap > 0)
                line->FirstBar().SetParamWithUndo(transaction, CSystem::TopOffset,
                                                  static_cast<int32_t>(gap * (gaps - reach) / gaps));
        }
    }
    if (!hasMoved)
        return;
    part.Paginate(false);
    // Lines may have gone to other pages, so the recorded texts are put back on the new layout.
    before.PutBack(transaction, part);
}

static bool EndsSong(const SystemLine& line)
{
    const CSystem* next = line.LastBar().GetNextSystem();
    return (next == nullptr || BeginsMovement(*next)) && !line.GetStaffLines().empty();
}

/// Returns the lines with which the songs of a part end.
static std::vector<const SystemLine*> FindLastLinesOfSongs(const CPart& part)
{
    std::vector<const SystemLine*> last;
    for (const SystemLine* line : part.CollectLines()) {
        if (EndsSong(*line))
            last.push_back(line);
    }
    return last;
}

/// Returns whether it has several words and begins as a sentence does. Words for players hardly ever do, but for those
/// that tell where the music goes back.
static bool IsSentence(const TextData& text)
{
    const QString words = text.OnOneLine().ToQString().trimmed();
    // Two blanks mean at least three words. This test comes first, so there is a first letter for
    // the ones that follow.
    return words.count(u' ') >= 2 && (words.front().isUpper() || words.front().isDigit()) && !LeadsBackOrEnds(text) &&
           !IsTextForAll(text, false);
}

static bool IsSung(const SystemLine& line)
{
    const auto& staffLines = line.GetStaffLines();
    return std::any_of(staffLines.begin(), staffLines.end(),
                       [](const auto& staffLine) { return staffLine->MaxLyricLineCount() > 0; });
}

/// Further verses of a song stand below all that is sung in its last line. So do remarks, or questions for pupils, but
/// a single line right below the notes rather belongs to these.
static bool IsVerseBelow(const PlacedText& placed, int32_t endOfWords, const StaffLine& staffLine)
{
    constexpr int FarFromNotes = 6; // staff spaces
    const TextData& words = placed.text->GetTextData();
    // Several lines, or a sentence below a song, count as verses as soon as they begin below the
    // sung words. Anything else has to be six staff spaces farther down, so that a remark at the
    // notes stays with them.
    const bool standsRightBelow = words.lines.size() > 1 || (IsSung(staffLine.GetSystemLine()) && IsSentence(words));
    const int32_t top = endOfWords + (standsRightBelow ? 0 : FarFromNotes * staffLine.GetStaffSpace());
    return placed.box.top >= top && !BelongsToPage(*placed.text);
}

bool HasVersesBelow(const SystemLine& line)
{
    if (!EndsSong(line))
        return false;
    const StaffLine& staffLine = *FindStaffOfFoot(line);
    const std::vector<PlacedText> texts = FindPlacedTexts(&staffLine, IsAnyText);
    return !texts.empty() && std::any_of(texts.begin(), texts.end(), [&](const PlacedText& placed) {
        return IsVerseBelow(placed, FindEndOfWords(staffLine), staffLine);
    });
}

static void MakeRoomBelow(CEditTransaction& transaction, StaffLine& staffLine, int32_t bottom)
{
    constexpr int32_t Gap = 2 * UnitsPerMillimetre; // before the title of the next song
    const SystemLine& line = staffLine.GetSystemLine();
    const int32_t staffBottom = line.GetStaffLineY(staffLine) + staffLine.GetHeight();
    // The words shall fit between the staff and the next line, with a gap if another line follows.
    // The room is enlarged if needed, but not reduced.
    const int32_t needed = bottom + (line.IsLastOnPage() ? 0 : Gap) - staffBottom;
    staffLine.SetSpaceBelowWithUndo(transaction, std::max(staffLine.GetSpaceBelow(), needed));
}

/// Whether words that end there stand on free paper below the last line of a page, perhaps in its margin.
static bool HavePaperBelow(const SystemLine& line, int32_t bottom)
{
    // The free paper ends where the foot of the page begins, or at the printable edge. So verses
    // may use the bottom margin, and the line then needs no more room.
    int32_t end = line.GetPage().GetFormat().height - Unprinted;
    for (const PlacedText& placed : FindFoot(line.GetPage()))
        end = std::min(end, placed.box.top);
    return line.IsLastOnPage() && bottom <= end;
}

void KeepHeadingApart(CEditTransaction& transaction, const CTextChunk& text)
{
    CPart& part = *text.GetPart();
    if (part.GetScore()->GetViewMode() == CScore::LongView || part.pageSetup.FollowsScan())
        return;
    part.Paginate(false);
    // Pages are built anew first, as the boxes have to show the heading as it is now. A text that
    // is no title of a later piece changes nothing.
    if (const TitlesOfLaterPieces titles(part); titles.Have(text.GetId()))
        titles.KeepApart(transaction, part);
}

void MakeRoomForVerses(CEditTransaction& transaction, const CTextChunk& text)
{
    CPart& part = *text.GetPart();
    if (part.pageSetup.FollowsScan())
        return;
    // Stays empty until the text is found as a verse that needs room, and so tells below whether
    // anything has to be put back.
    PlacesOfTitles titles;
    part.VisitPaper([&] {
        for (const SystemLine* line : FindLastLinesOfSongs(part)) {
            StaffLine& staffLine = *FindStaffOfFoot(*line);
            const int32_t end = FindEndOfWords(staffLine);
            for (const PlacedText& placed : FindPlacedTexts(&staffLine, IsAnyText)) {
                if (placed.text != &text || !IsVerseBelow(placed, end, staffLine) ||
                    HavePaperBelow(*line, placed.box.bottom))
                    continue;
                // The places are recorded before the room changes. After that the walk ends,
                // because there is just one text to look for.
                titles = PlacesOfTitles(part);
                return MakeRoomBelow(transaction, staffLine, placed.box.bottom);
            }
        }
    });
    if (!titles.IsEmpty()) { // The line may have gone to the next page, before the title of another song.
        part.Paginate(false);
        titles.PutBack(transaction, part);
    }
    part.Relayout();
}

VersesBelowSongs::VersesBelowSongs(CEditTransaction& transaction, const CScore& score)
{
    for (const auto& part : score.GetParts())
        TakeOut(transaction, *part);
}

VersesBelowSongs::VersesBelowSongs(CEditTransaction& transaction, CPart& part) { TakeOut(transaction, part); }

void VersesBelowSongs::ForEachVerse(
    CPart& part, const std::function<void(const PlacedText& placed, Verse verse, Song& song)>& function,
    const std::function<void(Song song)>& finishSong)
{
    part.VisitPaper([&] {
        for (const SystemLine* line : FindLastLinesOfSongs(part)) {
            const StaffLine& staffLine = *FindStaffOfFoot(*line);
            const int32_t end = FindEndOfWords(staffLine);
            // Texts in the foot of the page are left out, as other classes here take care of them,
            // and they would be moved twice.
            const std::vector<PlacedText> foot = FindFoot(line->GetPage()); // It stays there; see PageTexts.
            const auto isInFoot = [&](const PlacedText& placed) {
                return std::any_of(foot.begin(), foot.end(),
                                   [&](const PlacedText& other) { return other.text == placed.text; });
            };
            Song song = {&part, {}, {}, std::max(staffLine.GetStaffSpace(), 1)};
            // The bars are listed from the last one back to the beginning of the song. FindLastBar
            // depends on this order: the first id that still exists is the last bar that is left.
            for (const CSystem* bar = &line->LastBar(); bar != nullptr; bar = bar->GetPrevSystem()) {
                song.bars.push_back(bar->GetId());
                if (BeginsMovement(*bar))
                    break;
            }
            std::vector<PlacedText> verses = FindPlacedTexts(&staffLine, IsAnyText);
            const auto staysThere = [&](const PlacedText& placed) {
                return !IsVerseBelow(placed, end, staffLine) || isInFoot(placed);
            };
            verses.erase(std::remove_if(verses.begin(), verses.end(), staysThere), verses.end());
            // The function gets copies of words, place and distance, so it may delete the text.
            // The distance counts from the end of the sung words, so that it holds when these get
            // more verses.
            for (const PlacedText& placed : verses) {
                const PlaceInWidth place = FindPlaceInWidth(placed.box, line->GetPage().GetFormat());
                function(placed, {placed.text->GetTextData(), place, placed.box.top - end, placed.text->IsSelected()},
                         song);
            }
            // A song for which the function has added no verse is not finished, so the caller gets
            // no empty ones.
            if (!song.verses.empty())
                finishSong(std::move(song));
        }
    });
}

void VersesBelowSongs::TakeOut(CEditTransaction& transaction, CPart& part)
{
    // The verse is complete before the text is deleted. From now on the words live in this object,
    // until PutBack writes them again.
    ForEachVerse(
        part,
        [&](const PlacedText& placed, Verse verse, Song& song) {
            song.verses.push_back(std::move(verse));
            placed.text->DeleteWithUndo(transaction);
        },
        [&](Song song) { songs.push_back(std::move(song)); });
}

// For copied bars: the verses are read from the selected part, and their copies are deleted, so
// that PutBack can place them under the copy. The selected part itself is not changed.
VersesBelowSongs::VersesBelowSongs(CEditTransaction& transaction, CPart& selected, CPart& copy,
                                   const std::function<CTextChunk*(const CTextChunk& original)>& findCopy)
{
    const auto findBar = [&](int32_t id) -> const CSystem& { return *selected.FindBarById(id); };
    ForEachVerse(
        selected,
        [&](const PlacedText& placed, Verse verse, Song& song) {
            if (!placed.text->GetMeasure()->IsMeasureSelected()) // but perhaps the text alone
                return;
            if (CTextChunk* text = findCopy(*placed.text))
                text->DeleteWithUndo(transaction);
            verse.isSelected = false;
            song.verses.push_back(std::move(verse));
        },
        [&](Song song) {
            // Verses belong to a whole song. If some of its bars were not copied the song is
            // dropped, though the copies of its texts have gone already.
            if (!std::all_of(song.bars.begin(), song.bars.end(),
                             [&](int32_t id) { return IsSelectedWholly(findBar(id)); }))
                return;
            // The ids of the copied bars differ from those of the originals, while their indices
            // are the same. So each id is exchanged for that of the bar with the same index.
            for (int32_t& id : song.bars)
                id = copy.GetSystemManager().GetSystem(findBar(id).GetIndex())->GetId();
            song.part = &copy;
            songs.push_back(std::move(song));
        });
}

/// Returns where a verse can stand beside those before it, or else below them.
static CRect KeepClearOf(const std::vector<CRect>& others, CRect verse, int32_t rightEnd)
{
    constexpr int32_t Gap = 5 * UnitsPerMillimetre;
    const CSize size = verse.GetSize();
    // Boxes are tried in order, and the moved verse is compared with those that follow. With a gap
    // of 50 and a right end of 1900, a verse of 700 that covers one from 200 to 900 goes to 950;
    // one of 1000 would end at 1950 and goes below.
    for (const CRect& other : others) {
        if (verse.left >= other.right || other.left >= verse.right || verse.top >= other.bottom ||
            other.top >= verse.bottom)
            continue;
        const bool fitsBeside = other.right + Gap + size.cx <= rightEnd;
        verse = fitsBeside ? CRect(CPoint(other.right + Gap, verse.top), size)
                           : CRect(CPoint(other.left, other.bottom + Gap), size);
    }
    return verse;
}

// Looks for the bars by id, as some may have been deleted since and their addresses may be gone.
// It returns null if the song has no bar left.
const CSystem* VersesBelowSongs::FindLastBar(const Song& song)
{
    std::map<int32_t, const CSystem*> present;
    for (const auto& bar : song.part->GetSystemManager().GetSystems())
        present[bar->GetId()] = bar.get();
    const auto last =
        std::find_if(song.bars.begin(), song.bars.end(), [&](int32_t id) { return present.count(id) != 0; });
    return last == song.bars.end() ? nullptr : present.at(*last);
}

// Gives copies of songs to bars that were inserted from another score at firstBar. The distance of
// the last bar from the start of the source tells which bar ends the song in the new part.
void VersesBelowSongs::AddCopies(CEditTransaction& transaction, const VersesBelowSongs& others,
                                 const CETextStyleMgr& styles, CPart& to, int firstBar)
{
    for (const Song& song : others.songs) {
        const CSystem* last = FindLastBar(song);
        if (last == nullptr)
            continue;
        Song copy = {&to, {}, song.verses, song.staffSpace};
        // Counts down, since the bars of a song are kept from the last to the first.
        for (int index = firstBar + last->GetIndex(); index >= firstBar; --index)
            copy.bars.push_back(to.GetSystemManager().GetSystem(index)->GetId());
        // The style indices come from the other score and have to be exchanged before the words
        // are drawn with the styles of this one.
        for (Verse& verse : copy.verses)
            BringStyle(transaction, verse.words, styles, *to.GetScore());
        songs.push_back(std::move(copy));
    }
}

// Takes away verses whose words occur somewhere in the part already, so that they are not written
// twice. Songs without any verse left go as well.
void VersesBelowSongs::DropRepeated(const CPart& part)
{
    if (songs.empty())
        return;
    std::vector<const TextData*> present;
    for (const auto& bar : part.GetSystemManager().GetSystems()) {
        for (const auto& measure : bar->GetMeasures()) {
            for (const auto& chunk : measure->GetChunks()) {
                if (chunk->tag == tags::Text)
                    present.push_back(&static_cast<const CTextChunk&>(*chunk).GetTextData());
            }
        }
    }
    // The texts in the part are just read here, so the pointers collected above stay good during
    // this loop.
    for (Song& song : songs) {
        const auto isPresent = [&](const Verse& verse) {
            return std::any_of(present.begin(), present.end(),
                               [&](const TextData* text) { return HaveSameWords(*text, verse.words); });
        };
        song.verses.erase(std::remove_if(song.verses.begin(), song.verses.end(), isPresent), song.verses.end());
    }
    songs.erase(std::remove_if(songs.begin(), songs.end(), [](const Song& song) { return song.verses.empty(); }),
                songs.end());
}

void VersesBelowSongs::ChangeStyles(const std::vector<int>& newIndices, int styleOfSelection)
{
    // The verses are out of the score while its styles change, so their indices have to follow
    // here. Selected ones get the style of the selection, others the new number of their own
    // style.
    for (Song& song : songs) {
        for (Verse& verse : song.verses)
            verse.words.styleIndex =
                verse.isSelected ? styleOfSelection : FindNewStyle(verse.words.styleIndex, newIndices);
    }
}

void VersesBelowSongs::PutBack(CEditTransaction& transaction) const
{
    for (const Song& song : songs) {
        const CSystem* last = FindLastBar(song);
        if (last == nullptr)
            continue;
        while (last->GetNextSystem() != nullptr && !BeginsMovement(*last->GetNextSystem())) // It has got more bars.
            last = last->GetNextSystem();
        CPart& part = *song.part;
        // Each call paginates and looks for the line again, because what is done between the two
        // calls can move the last bar to another line or page.
        const auto findStaffLine = [&]() -> StaffLine& { // The line may show more staves than before.
            part.Paginate(false);
            return *FindStaffOfFoot(*part.FindSystemLineOfBar(*last));
        };
        const auto findBoxes = [&](const StaffLine& staffLine) {
            const PageFormat& format = staffLine.GetSystemLine().GetPage().GetFormat();
            const auto scaled = [&](int64_t length) {
                // On a scan the staves may have another size now, so distances follow the staff: a
                // distance of 300 becomes 150 when the staff space has halved. Elsewhere they are
                // kept as lengths on paper.
                return static_cast<int32_t>(
                    part.pageSetup.FollowsScan() ? length * staffLine.GetStaffSpace() / song.staffSpace : length);
            };
            std::vector<CRect> boxes;
            for (const Verse& verse : song.verses) {
                const CSize size = FindSize(verse.words, *part.GetScore());
                const PlaceInWidth place = {verse.place.side, scaled(verse.place.x)};
                const CPoint corner(FindLeft(format, place, size.cx),
                                    FindEndOfWords(staffLine) + scaled(verse.distance));
                // Each verse is kept off those already placed in this list, so their order decides
                // which one has to move.
                boxes.push_back(KeepClearOf(boxes, {corner, size}, format.width - format.rightMargin));
            }
            return boxes;
        };
        // First the verses are measured on the old layout to find how much room they need. This
        // reference must not be used once KeepPageTexts has run, as the lines are made anew.
        StaffLine& narrow = findStaffLine();
        int32_t bottom = 0;
        for (const CRect& box : findBoxes(narrow))
            bottom = std::max(bottom, box.bottom);
        // That may send the line to the next page, and the foot of this one hangs on it.
        if (!part.pageSetup.FollowsScan()) // There the lines stay where they were printed.
            KeepPageTexts(transaction, part, [&] { MakeRoomBelow(transaction, narrow, bottom); });
        const StaffLine& staffLine = findStaffLine();
        // The boxes are found again on the final layout, and the verses are put there. Selection
        // is restored with them, as the texts are new ones.
        const std::vector<CRect> boxes = findBoxes(staffLine);
        for (size_t i = 0; i < boxes.size(); ++i) {
            CTextChunk& text = PutText(transaction, staffLine, song.verses[i].words, boxes[i].TopLeft());
            if (song.verses[i].isSelected)
                text.Select();
        }
        part.Relayout();
    }
}

void CentreTitles(CScoreDocument& document)
{
    CEditTransaction transaction(document, nullptr);
    for (const auto& part : document.GetScore().GetParts()) {
        const PageFormat& format = part->FirstPage()->GetFormat();
        for (const PlacedText& title : FindHead(*part->FirstPage())) {
            const int32_t sides = format.leftMargin + format.width - format.rightMargin;
            // Half the difference between the middle of the margins and that of the title. With
            // margins at 200 and 1900 and a title from 900 to 1240 the shift is -20.
            const int32_t shift = (sides - title.box.left - title.box.right) / 2;
            // A small difference is taken for inaccuracy of the print or the reading. A title that
            // is farther off is meant to stand there and is left.
            if (std::abs(shift) <= MostDifferenceFromPrint(format, title.box))
                MoveAside(transaction, *title.text, shift);
        }
    }
}

static void HangTitlesOnFirstBars(CEditTransaction& transaction, const CPart& part)
{
    for (const SystemLine* line : part.CollectLines()) {
        CMeasure& first = FindStaffOfHead(*line)->FirstMeasure();
        const int32_t left = line->GetPage().GetFormat().leftMargin + line->GetLeftIndent();
        for (const PlacedText& placed : FindHeadOfLaterPiece(*line)) {
            // The position is taken from the left edge on the page, so the title looks the same
            // and just belongs to another bar. When the line is broken elsewhere later on, it
            // stays with the beginning of its piece.
            if (placed.text->GetMeasure() != &first)
                placed.text->MoveToMeasure(transaction, first, first.PositionOfX(placed.box.left - left));
        }
    }
}

DocumentPageSetup FindPaperWithoutScan(CPart& part)
{
    // The pages must be up to date, because the lines tell whether the first page shows two pages
    // side by side.
    part.Paginate(false);
    DocumentPageSetup setup = part.pageSetup;
    if (FindLastLineOfLeftHalf(*part.FirstPage()) != nullptr) {
        // Every page of such a scan is halved, in a copy of the setup. The part itself is not
        // changed by this.
        for (PageFormat& scan : setup.pages)
            scan.width /= 2;
    }
    return setup.WithoutScan();
}

// Removes what was printed on scanned pages and makes no sense on others: running heads and feet
// of the pages behind the first. Titles are hung on the first bars before, while their places can
// still be seen.
void LeaveScannedPages(CEditTransaction& transaction, CPart& part)
{
    HangTitlesOnFirstBars(transaction, part);
    std::vector<std::vector<PlacedText>> heads;
    for (const auto& page : part.GetPages())
        heads.push_back(FindHead(*page));
    // A tempo stands that high as well, when the first line of a page has it. A running head returns.
    const auto belongsToMusic = [&](const TextData& text) {
        // Words that occur in the heads of several pages are a running head, even if they look
        // like a tempo. A tempo that one page alone has is kept.
        const auto hasIt = [&](const std::vector<PlacedText>& head) {
            return std::any_of(head.begin(), head.end(), [&](const PlacedText& placed) {
                return HaveSameWords(placed.text->GetTextData(), text);
            });
        };
        return IsTextForAll(text, false) && std::count_if(heads.begin(), heads.end(), hasIt) == 1;
    };
    // Nothing is deleted until all pages have been looked at, as the boxes and the heads collected
    // above refer to these texts.
    std::vector<CTextChunk*> going;
    for (const auto& page : part.GetPages()) {
        const std::vector<PlacedText> ofLeftHalf = FindFootOfLeftHalf(*page);
        for (const PlacedText& placed : ofLeftHalf)
            going.push_back(placed.text);
        // The first page keeps its foot unless it is the left half of a double scan. Pages without
        // lines are passed over, after the foot of their left half has been noted.
        if ((page->IsFirstPage() && ofLeftHalf.empty()) || page->GetLines().empty())
            continue;
        if (page->IsFirstPage()) { // Its left half is the first page from now on.
            for (const PlacedText& placed : FindFoot(*page))
                going.push_back(placed.text);
            // The foot of the left half is written anew at the last staff of the page, at the same
            // corner. The old texts hung on a line in the middle of the page and are deleted
            // below.
            for (const PlacedText& placed : ofLeftHalf)
                PutText(transaction, *FindStaffOfFoot(*page), placed.text->GetTextData(), placed.box.TopLeft());
            continue;
        }
        // Over the beginning of a movement the head is its title and stays. Elsewhere a text has
        // to lie wholly in the outer edge of the sheet to count as a running head.
        if (!BeginsMovement(page->GetLines().front()->FirstBar())) {
            for (const PlacedText& placed : FindHead(*page)) {
                if (placed.box.bottom <= OuterEdge && !belongsToMusic(placed.text->GetTextData()))
                    going.push_back(placed.text);
            }
        }
        for (const PlacedText& placed : FindFoot(*page))
            going.push_back(placed.text);
    }
    for (CTextChunk* text : going)
        text->DeleteWithUndo(transaction);
    // This comes after the deletion, since the room above the first line of a page is made for the
    // heads that are left.
    ResetRoomAtEndsOfPages(transaction, part);
}

} // namespace vx
