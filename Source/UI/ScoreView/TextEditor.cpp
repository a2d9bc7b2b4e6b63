/*
 * Edits a private copy of a text, turning keys, clicks and clipboard text into changes of its
 * lines, caret and selection. Each change of the characters runs through Type, which replaces the
 * selection and hands the new place to MoveCaret. That clamps the caret and calls Refresh, which
 * measures the text, moves the box, restarts the blinking and reports the area to repaint. The
 * selection is what lies between selectionStart and the caret, so equal places mean that there is
 * none.
 */
#include "UI/ScoreView/TextEditor.h"

#include "Framework/GDI/Brush.h"
#include "Framework/GDI/DC.h"
#include "Framework/GDI/Pen.h"
#include "Framework/Platform/Clipboard.h"
#include "Framework/Windows/VirtualKeys.h"
#include "Score/Layout/ETextStyleMgr.h"

#include <QStringList>

#include <algorithm>

namespace vx {

namespace {

constexpr int BlinkMilliseconds = 500;
constexpr int RoomBehindText = 5; // pixels, in which a click still means the text
constexpr ColorRef SelectionColour = 0xAAAAAA;

bool IsControl(char32_t character) { return character < U' ' || character == 0x7F; }

std::pair<int, int> OrderOf(CTextEditor::Place place) { return {place.line, place.column}; }

} // namespace

CTextEditor::CTextEditor(const TextData& text, CPoint anchor, const CETextStyleMgr& styles, double scale,
                         std::function<void(const CRect&)> repaint)
    : text(text), anchor(anchor), styles(styles), scale(scale), repaint(std::move(repaint))
{
    // There is always at least one line. Without it LastLine would be -1 and the clamping would
    // have no valid range.
    if (this->text.lines.empty())
        this->text.lines.emplace_back();
    // The connection ends with the timer, which is a member, so the captured pointer cannot
    // outlive the editor.
    QObject::connect(&blinkTimer, &QTimer::timeout, [this] {
        caretShows = !caretShows;
        this->repaint(painted);
    });
    Refresh();
}

// The painted area is larger than the box, so overhanging ink goes too. The callback must still be
// usable at this point.
CTextEditor::~CTextEditor() { repaint(painted); }

void CTextEditor::SetStyle(int styleIndex)
{
    // Choosing the same style again is no modification, but the text is still measured anew.
    modified |= styleIndex != text.styleIndex;
    text.styleIndex = styleIndex;
    Refresh();
}

void CTextEditor::MoveTo(CPoint newAnchor, double newScale)
{
    anchor = newAnchor;
    scale = newScale;
    Refresh();
}

// Places

CTextEditor::Place CTextEditor::Clamped(Place place) const
{
    // The line comes first because it sets the limit for the column: column 9 on a line of four
    // characters becomes 4.
    const int line = std::clamp(place.line, 0, LastLine());
    return {std::clamp(place.column, 0, LengthOf(line)), line};
}

CTextEditor::Place CTextEditor::Before(Place place) const
{
    const bool wraps = place.column == 0 && place.line > 0;
    return wraps ? Place{LengthOf(place.line - 1), place.line - 1} : Clamped({place.column - 1, place.line});
}

CTextEditor::Place CTextEditor::After(Place place) const
{
    const bool wraps = place.column == LengthOf(place.line) && place.line < LastLine();
    return wraps ? Place{0, place.line + 1} : Clamped({place.column + 1, place.line});
}

CTextEditor::Place CTextEditor::PlaceAt(CPoint point) const
{
    return CTextDataDrawer(text, styles, scale).HitTest(point.x - box.left, point.y - box.top);
}

bool CTextEditor::IsCaretAtStart() const { return caret.line == 0 && caret.column == 0; }

bool CTextEditor::IsCaretAtEnd() const { return caret.line == LastLine() && caret.column == LengthOf(caret.line); }

bool CTextEditor::HasSelection() const { return OrderOf(selectionStart) != OrderOf(caret); }

std::pair<CTextEditor::Place, CTextEditor::Place> CTextEditor::GetSelection() const
{
    return OrderOf(selectionStart) < OrderOf(caret) ? std::pair(selectionStart, caret)
                                                    : std::pair(caret, selectionStart);
}

CString CTextEditor::GetSelectedText() const
{
    const auto [start, end] = GetSelection();
    QStringList lines;
    for (int line = start.line; line <= end.line; ++line) {
        const int from = line == start.line ? start.column : 0;
        // Lines between the first and the last are taken whole.
        const int to = line == end.line ? end.column : LengthOf(line);
        lines << QString::fromStdU32String(text.GetLine(line).substr(size_t(from), size_t(to - from)));
    }
    return lines.join(u'\n');
}

// Changes

void CTextEditor::MoveCaret(Place place, bool extendSelection)
{
    caret = Clamped(place);
    if (!extendSelection)
        selectionStart = caret;
    Refresh();
}

void CTextEditor::Type(const std::u32string& characters)
{
    const auto [start, end] = GetSelection();
    // The tail is split off first, as cutting at the start would lose it when both ends share a
    // line. With "abcd" and "efgh" selected from "c" to "e", the lines become "abcd", "e", "fgh",
    // then "ab", "fgh", and at last "abfgh". An empty selection is split and joined again
    // unchanged.
    text.SplitLine(end.column, end.line);
    text.lines[size_t(start.line)].resize(size_t(start.column));
    text.lines.erase(text.lines.begin() + start.line + 1, text.lines.begin() + end.line + 1);
    text.JoinWithNext(start.line);

    Place place = start;
    // Other control characters are dropped, so a carriage return with a line feed makes a single
    // break.
    for (const char32_t character : characters) {
        if (character == U'\n') {
            text.SplitLine(place.column, place.line);
            place = {0, place.line + 1};
        }
        else if (character == U'\t' || !IsControl(character)) { // A tab between pasted words parts them as a blank.
            text.InsertChar(place.column++, place.line, character == U'\t' ? U' ' : character);
        }
    }
    modified = true;
    MoveCaret(place, false);
}

void CTextEditor::DeleteSelectionOr(Place otherEnd)
{
    // Selecting up to the other end lets Type erase it. At column 0, Before lies on the previous
    // line, so Backspace joins the two lines.
    if (!HasSelection())
        selectionStart = otherEnd;
    Type({});
}

// The keyboard

void CTextEditor::OnKey(uint32_t virtualKey, bool shift)
{
    switch (virtualKey) {
    case VirtualKeyBack:
        return DeleteSelectionOr(Before(caret));
    case VirtualKeyDelete:
        return DeleteSelectionOr(After(caret));
    case VirtualKeyReturn:
        return Type(U"\n");
    case VirtualKeyLeft:
        return MoveCaret(Before(caret), shift);
    case VirtualKeyRight:
        return MoveCaret(After(caret), shift);
    case VirtualKeyUp:
        // The column is kept as a count of characters, not as a distance in pixels. MoveCaret
        // clamps a line beyond the first or last.
        return MoveCaret({caret.column, caret.line - 1}, shift);
    case VirtualKeyDown:
        return MoveCaret({caret.column, caret.line + 1}, shift);
    case VirtualKeyHome:
        return MoveCaret({0, caret.line}, shift);
    case VirtualKeyEnd:
        return MoveCaret({LengthOf(caret.line), caret.line}, shift);
    case VirtualKeyPageUp:
        return MoveCaret({caret.column, 0}, shift);
    case VirtualKeyPageDown:
        return MoveCaret({caret.column, LastLine()}, shift);
    }
}

bool CTextEditor::InsertChar(char32_t character)
{
    if (IsControl(character))
        return false;
    Type({character});
    return true;
}

void CTextEditor::SelectAll()
{
    // Set directly, as MoveCaret leaves this end alone when it extends.
    selectionStart = {0, 0};
    MoveCaret({LengthOf(LastLine()), LastLine()}, true);
}

void CTextEditor::Cut()
{
    Copy();
    if (HasSelection())
        Type({});
}

void CTextEditor::Copy() const
{
    if (HasSelection())
        ClipboardPutText(GetSelectedText().ToQString());
}

void CTextEditor::Paste()
{
    if (const std::optional<QString> pasted = ClipboardTakeText(); pasted && !pasted->isEmpty())
        Type(pasted->toStdU32String());
}

// The mouse

bool CTextEditor::MouseDown(CPoint point, bool startSelection)
{
    if (!box.Contains(point))
        return false;
    MoveCaret(PlaceAt(point), !startSelection);
    return true;
}

void CTextEditor::MouseMove(CPoint point, bool buttonHeld)
{
    // Outside the box a drag changes nothing, and the selection stays as it was.
    if (buttonHeld)
        MouseDown(point, false);
}

// Showing it

void CTextEditor::Refresh()
{
    const CTextDataDrawer drawer(text, styles, scale);
    const int width = drawer.GetMaxLineWidth();
    // A lyric grows to both sides: with the anchor at 200 and a width of 80 it begins at 160.
    const int left = text.styleIndex == CETextStyleMgr::LyricStyle ? anchor.x - width / 2 : anchor.x;
    box = {CPoint(left, anchor.y), CSize(width + RoomBehindText, drawer.GetHeight())};

    // Slanted letters, accents and the style's frame reach beyond the box.
    const int overhang = drawer.GetLinePitch() / 2 + int(11 * scale) + 2;
    // The old area joins the new one, so that nothing remains on the page when the text shrinks or
    // moves.
    CRect changed = std::exchange(painted, box);
    painted.Grow(overhang, overhang);
    changed.UnionWith(painted);

    // The caret shows at once after each change, and the interval starts afresh, so it does not
    // vanish while the user types.
    caretShows = true;
    blinkTimer.start(BlinkMilliseconds);
    repaint(changed);
}

void CTextEditor::Draw(CDC& dc, bool withCaret) const
{
    CTextDataDrawer drawer(dc, text, styles, scale);
    if (HasSelection()) {
        CPen pen(PenSolid, 0, SelectionColour);
        CBrush brush(SelectionColour);
        // The former tools are put back before the local pen and brush are destroyed.
        CPen* const penBefore = dc.SelectPen(&pen);
        CBrush* const brushBefore = dc.SelectBrush(&brush);
        const auto [start, end] = GetSelection();
        drawer.DrawSelection(box.left, box.top, start, end);
        dc.SelectPen(penBefore);
        dc.SelectBrush(brushBefore);
    }
    const ColorRef colourBefore = dc.SetTextColour(styles.GetStyle(text.styleIndex).colour);
    // The text follows the selection, whose fill would otherwise cover the letters.
    drawer.Draw(box.left, box.top);
    dc.SetTextColour(colourBefore);
    if (withCaret && caretShows)
        drawer.DrawCaret(box.left, box.top, caret);
}

} // namespace vx
