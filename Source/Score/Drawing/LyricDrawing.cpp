// The verses under a staff line: syllables, and the hyphens and extenders between them.

#include "Score/Chunks/Notes/VerticalEventChunk.h"
#include "Score/Chunks/Signs/TextData.h"
#include "Score/Drawing/MarkSymbols.h"
#include "Score/Drawing/ScoreDrawContext.h"
#include "Score/Drawing/TextDataDrawer.h"
#include "Score/Layout/ETextStyleMgr.h"
#include "Score/Layout/LyricRow.h"
#include "Score/Layout/StaffLine.h"
#include "Score/Measure.h"

#include <algorithm>
#include <string>
#include <vector>

namespace vx {

namespace {

// A syllable that consists of one of these is no word: it carries a hyphen or an extender on to its note.
constexpr const char* Hyphen = "-";
constexpr const char* Extender = "_";
constexpr int32_t LeastRoomOfHyphen = 350;     // layout units; syllables that are closer read as one word without it
constexpr int32_t GapBehindExtender = 300;     // layout units, before the next syllable
constexpr int32_t MiddleOfClosingHyphen = 320; // layout units, from the last syllable of a line
constexpr int32_t SpacesBetweenHyphens = 16;   // staff spaces

/// One verse in one staff line, with a column for each event of the line.
class VerseDrawer
{
public:
    VerseDrawer(ScoreDrawContext& context, const StaffLine& line, int verse, int verseCount)
        : context(context), line(line), items(line.GetLyricItems().GetItems()), verse(verse), verseCount(verseCount)
    {}

    void Draw() const
    {
        if (SyllableAt(0).IsEmpty() && BringsHyphenAlong(line.FirstMeasure(), verse))
            DrawHyphens(XAt(0), EndOfMelisma(0));
        for (size_t column = 0; column < items.size(); ++column) {
            if (!SyllableAt(column).IsEmpty())
                DrawColumn(column);
        }
    }

private:
    const CVerticalEventChunk& EventAt(size_t column) const
    {
        return static_cast<const CVerticalEventChunk&>(items[column]->GetChunk());
    }
    LyricSyllable SyllableAt(size_t column) const { return EventAt(column).GetLyric(verse); }
    int32_t XAt(size_t column) const { return items[column]->anchor; }
    /// The editor shows what is being typed there.
    bool IsEdited(size_t column) const { return EventAt(column).GetEditedLyricLine() == verse; }

    int32_t HalfWidthAt(size_t column) const
    {
        const CString text = SyllableAt(column).text;
        if (text.IsEmpty() || text == Hyphen || text == Extender)
            return 0;
        const TextData data(text, CETextStyleMgr::LyricStyle);
        return CTextDataDrawer(data, context.GetTextStyles(), CTextDataDrawer::InLayoutUnits).GetMaxLineWidth() / 2;
    }

    void DrawColumn(size_t column) const
    {
        const LyricSyllable syllable = SyllableAt(column);
        const size_t next = NextSyllable(column);
        const bool isLast = column + 1 == items.size();
        // An extender over several notes is one line, up to the last of them or on to the next line of music.
        const bool isHeld = next == items.size() && syllable.separator != LyricSyllable::Hyphen &&
                            IsHeldBehind(line.LastMeasure(), verse);
        const bool extendsBeyondLine = isHeld || (isLast && syllable.separator == LyricSyllable::Extender);
        if (IsEdited(column)) {
            if (syllable.text == Extender || syllable.text == Hyphen)
                return;
        }
        else if (syllable.text != Extender)
            DrawText(XAt(column), syllable.text);
        else if (!extendsBeyondLine && (next == items.size() || SyllableAt(next).text != Extender))
            DrawExtender(StartOfExtender(column), std::min(XAt(column), EndOfGap(column, next) - GapBehindExtender));

        // Some files also have it in one of the syllables.
        const std::string own = syllable.text.ToStdString();
        const std::string other = next < items.size() ? SyllableAt(next).text.ToStdString() : "";
        const bool hyphenShowsAnyway =
            (!own.empty() && own.back() == *Hyphen) || (!other.empty() && other.front() == *Hyphen);
        if (syllable.separator == LyricSyllable::Hyphen && syllable.text != Extender && !hyphenShowsAnyway)
            DrawHyphen(column, next);
        if (extendsBeyondLine)
            DrawExtender(StartOfExtender(next), isHeld ? EndOfLine() - GapBehindExtender : EndOfGap(column, next));
    }

    void DrawHyphen(size_t column, size_t next) const
    {
        const int32_t start = StartOfGap(column), end = EndOfGap(column, next);
        const bool isLast = next == items.size();                                  // It may be sung on several notes.
        const bool nextBegins = next < items.size() && SyllableAt(next).IsEmpty(); // It may become a long one.
        const int32_t middle = (start + end) / 2, closing = start + MiddleOfClosingHyphen;
        if (isLast && column + 1 < items.size() && HoldsNotes(EventAt(column + 1)))
            DrawHyphens(start, EndOfMelisma(column));
        else if (isLast || nextBegins)
            DrawText(isLast ? std::max(middle, closing) : std::min(middle, closing), Hyphen);
        else if (end - start > LeastRoomOfHyphen)
            DrawHyphens(start, end);
    }

    /// A long word has a hyphen now and then.
    void DrawHyphens(int32_t from, int32_t to) const
    {
        const int32_t distance = SpacesBetweenHyphens * line.GetStaffSpace();
        const int32_t count = std::max((to - from + distance / 2) / distance, 1);
        for (int32_t i = 0; i < count; ++i)
            DrawText(from + (to - from) * (2 * i + 1) / (2 * count), Hyphen);
    }

    /// Returns up to where a syllable is sung: the next one, a rest, or the end of the line.
    int32_t EndOfMelisma(size_t column) const
    {
        const size_t next = NextSyllable(column);
        while (++column < next) {
            if (!HoldsNotes(EventAt(column)))
                return XAt(column);
        }
        return next < items.size() ? EndOfGap(column, next) : EndOfLine();
    }

    int32_t EndOfLine() const { return line.LastMeasure().GetDrawnX() + line.LastMeasure().GetSystemWidth(); }

    /// Returns the next column that has a syllable or is just getting one, or the end.
    size_t NextSyllable(size_t column) const
    {
        do
            ++column;
        while (column < items.size() && SyllableAt(column).IsEmpty() && !IsEdited(column));
        return column;
    }

    // The room behind a column: up to the next syllable, or half of the way to the end of the bar. Empty ones may
    // follow.
    int32_t StartOfGap(size_t column) const { return XAt(column) + HalfWidthAt(column); }
    int32_t EndOfGap(size_t column, size_t next) const
    {
        if (next < items.size())
            return XAt(next) - HalfWidthAt(next);
        const CMeasure& measure = *EventAt(column).GetMeasure();
        return (XAt(column) + measure.GetDrawnX() + measure.GetSystemWidth()) / 2;
    }

    /// It begins behind the last syllable before it. One that comes from the line before begins ahead of the notes.
    int32_t StartOfExtender(size_t column) const
    {
        for (size_t before = column; before-- > 0;) {
            if (!SyllableAt(before).IsEmpty() && SyllableAt(before).text != Extender)
                return StartOfGap(before);
        }
        return XAt(0) / 2;
    }

    void DrawText(int32_t x, const CString& text) const
    {
        DrawLyricSyllable(context, x, line.GetLyricPosition(), verse, verseCount, text);
    }
    void DrawExtender(int32_t from, int32_t to) const
    {
        DrawLyricExtender(context, from, to, line.GetLyricPosition(), verse, verseCount, Extender, false);
    }

    ScoreDrawContext& context;
    const StaffLine& line;
    const std::vector<HitItem*>& items;
    const int verse;
    const int verseCount; ///< Each verse raises all of them by an eighth of their height.
};

} // namespace

void StaffLine::DrawLyricItems(ScoreDrawContext& context) const
{
    const int verseCount = lyricItems.GetItems().empty() ? 0 : MaxLyricLineCount();
    if (verseCount == 0)
        return;
    MakeCurrent(context);
    for (int verse = 0; verse < verseCount; ++verse)
        VerseDrawer(context, *this, verse, verseCount).Draw();
}

void CVerticalEventChunk::AddLyricsPaintItem(PaintItemList& handles)
{
    const StaffLine& line = handles.GetStaffLine();
    if (line.HasLyricLines())
        handles.Add(0, line.GetLyricPosition(), PaintItem::Vertically, *this, PaintItem::LyricsHandle);
}

} // namespace vx
