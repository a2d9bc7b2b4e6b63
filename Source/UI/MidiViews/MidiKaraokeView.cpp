/*
 * Paints the lyrics of the tracks in time with playback, below a bouncing ball. Hints from the
 * document either mark the layout as due or bring a new play time, and both ask for a repaint. The
 * next OnDraw lays the lines out again if that is due, finds where the ball is, and then draws the
 * ball and the lines from the same play time. The options are read from the program's settings
 * whenever they are needed, so the view keeps no copy of them.
 */
#include "UI/MidiViews/MidiKaraokeView.h"

#include "App/Vexmora4App.h"
#include "App/Vexmora4Doc.h"
#include "Framework/Commands/CmdUI.h"
#include "Framework/Commands/VXQtActionManager.h"
#include "Framework/Dialogs/ColorDialog.h"
#include "Framework/GDI/DC.h"
#include "Framework/WinApi/MessageBox.h"
#include "MIDI/Midi.h"
#include "MIDI/MidiPart.h"
#include "MIDI/MidiTrack.h"
#include "MIDI/Playback/MidiPlaybackSession.h"
#include "MIDI/Playback/PlayHints.h"
#include "Resources/Commands.h"
#include "Score/ProgramSettings.h"
#include "UI/Theme/Theme.h"

#include <QPainter>
#include <QtMath>

#include <algorithm>

namespace vx {

namespace {

constexpr ImageId BallImage = 267;
constexpr int BallSize = 32;                         // pixels
constexpr int LyricHeights[] = {20, 30, 40, 50, 60}; // pixels, by the setting
constexpr int BallDivisors[] = {1, 2, 4};            // of a quarter note, by the setting
constexpr int MarginsInWidth = 10;                   // singing begins a tenth of the width from the left

template <size_t count>
int ChosenOf(const int (&values)[count], uint32_t setting)
{
    // A setting outside the table takes the nearest end: 7 gives the last height, 60.
    return values[std::clamp<int>(ProgramSettings().GetPageInt(setting), 0, count - 1)];
}

bool DoesBallWander() { return ProgramSettings().GetPageInt(app_setting::KaraokeScrolling) != 0; }
bool AreDashesShown() { return ProgramSettings().GetPageBool(app_setting::KaraokeShowDashes); }

QColor GetKaraokeColour(KaraokeColor role) { return QColorFromColorRef(GetCurrentTheme().GetConfiguredColor(role)); }

/// What has been sung fades from the ball to the left edge.
QColor GetSungColour(int centre, int ballX)
{
    const QColor from = GetKaraokeColour(KaraokeColor::Background);
    const QColor to = GetKaraokeColour(KaraokeColor::Lyric);
    // Also keeps the division below from a zero: past this point ballX is greater than centre, and
    // centre is greater than 0.
    if (centre <= 0 || centre >= ballX)
        return centre <= 0 ? from : to;
    // With the ball at 100 and a syllable centred at 25, a channel that goes from 0 to 200 becomes
    // 50.
    const auto mix = [=](int faded, int full) { return faded + (full - faded) * centre / ballX; };
    return {mix(from.red(), to.red()), mix(from.green(), to.green()), mix(from.blue(), to.blue())};
}

/// Commands of which one is chosen: the setting is how far the chosen one lies from that for 0.
CommandDefinition<CMidiKaraokeView> KaraokeChoice(int forZero, int forMost, uint32_t setting)
{
    // The range has to ascend, but the command for 0 may be at either end of it. If 0 belongs to
    // command 12 and the range goes down to 10, command 11 stores 1.
    return {{std::min(forZero, forMost), std::max(forZero, forMost)},
            [=](CMidiKaraokeView*, int command) {
                ProgramSettings().SetPageInt(setting, std::abs(command - forZero));
                TheApp().UpdateAllDocuments();
            },
            [=](CMidiKaraokeView*, CCmdUI* ui) {
                ui->SetChecked(ProgramSettings().GetPageInt(setting) == std::abs(int(ui->id) - forZero));
            }};
}

void ChooseKaraokeColour(CMidiKaraokeView*, int command)
{
    // The roles have to be numbered in the same order as the commands, starting with the
    // background.
    const auto role = static_cast<KaraokeColor>(command - commands::KaraokeBackground);
    CColorDialog dialog(GetCurrentTheme().GetConfiguredColor(role));
    if (dialog.RunModal() != answer::Ok)
        return;
    GetCurrentTheme().SetConfiguredColor(role, dialog.GetColour());
    TheApp().UpdateAllDocuments();
}

void ToggleDashes(CMidiKaraokeView*)
{
    ProgramSettings().SetPageBool(app_setting::KaraokeShowDashes, !AreDashesShown());
    TheApp().UpdateAllDocuments();
}

} // namespace

CMidiKaraokeView::CMidiKaraokeView()
    : ball(QString::fromUtf8(FindResourcePath(ResourcePathTable::Images, BallImage))),
      lyricFont(QStringLiteral("Times New Roman"))
{}

void CMidiKaraokeView::RegisterCommands()
{
    using namespace commands;
    RegisterCommandTable<CMidiKaraokeView>(
        CommandTarget::View,
        {
            KaraokeChoice(KaraokeTextSmallest, KaraokeTextLargest, app_setting::KaraokeTextSize),
            KaraokeChoice(KaraokeBallQuarter, KaraokeBallSixteenth, app_setting::KaraokeBallBeat),
            KaraokeChoice(KaraokeScrollLyrics, KaraokeScrollBall, app_setting::KaraokeScrolling),
            {{KaraokeBackground, KaraokeLyricText}, &ChooseKaraokeColour},
            {KaraokeShowDashes, &ToggleDashes, [](CMidiKaraokeView*, CCmdUI* ui) { ui->SetChecked(AreDashesShown()); }},
        });
}

// Following the document

void CMidiKaraokeView::OnEditEnded()
{
    // The lines are not built here but at the next paint, so several changes in a row cost one
    // layout.
    isLayoutDue = true;
    Invalidate();
}

void CMidiKaraokeView::OnDocumentUpdate(CView*, int64_t hint, CObject* object)
{
    // Which bars are played is settled when the music starts.
    if (hint == MidiHint::ModelChanged || hint == MidiHint::PlayStateChanged)
        return OnEditEnded();
    const auto* time = hint == MidiHint::PlayTime ? dynamic_cast<CPlayTimeHint*>(object) : nullptr;
    // The play time starts at -1, so even a first position of 0 counts as new. Negative positions
    // are passed over, and a repeated one causes no repaint.
    if (time != nullptr && time->playPosition >= 0 && time->playPosition != playTime) {
        playTime = time->playPosition;
        Invalidate();
    }
}

void CMidiKaraokeView::LayoutLines()
{
    // Set before the metrics are taken: the syllables are placed by the widths of this size.
    lyricFont.setPixelSize(ChosenOf(LyricHeights, app_setting::KaraokeTextSize));
    const QFontMetrics metrics(lyricFont, GetCanvas());
    CMidi& midi = *GetMidi();
    lines.clear();
    for (const auto& part : midi.GetParts()) {
        // The play order belongs to the part, and is kept until the last of its tracks has been
        // laid out.
        const auto order = midi.GetPlaybackSession().GetPlayOrder(part->GetIndex());
        for (const auto& track : part->GetTracks()) {
            KaraokeLine line = KaraokeLine::Build(*track, order.get(), metrics, AreDashesShown());
            if (line.HasWords())
                lines.push_back(std::move(line));
        }
    }
    // While the ball wanders, all lines are drawn with one common offset, so their syllables have
    // to agree in position. Otherwise a line has an offset of its own.
    if (DoesBallWander())
        AlignKaraokeLines(lines);
    isLayoutDue = false;
}

// Drawing

void CMidiKaraokeView::OnDraw(CDC& context)
{
    QPainter& painter = *context.GetPainter();
    const QRect area = GetCanvas()->rect();
    // Comes before the test below, so that a busy document leaves an empty background and not the
    // former picture.
    painter.fillRect(area, GetKaraokeColour(KaraokeColor::Background));
    if (GetMidiDocument() == nullptr || GetMidiDocument()->IsBusy())
        return;
    if (isLayoutDue)
        LayoutLines();

    // TurnPages needs the lines laid out, and sets the pageOffset that the loop below uses.
    const int ballX = DoesBallWander() ? TurnPages(area.width()) : area.width() / MarginsInWidth;
    painter.setFont(lyricFont);
    QRect band(0, area.height() / 3, area.width(), painter.fontMetrics().height());
    DrawBall(painter, ballX, band.top());
    for (const KaraokeLine& line : lines) {
        // Without a wandering ball, the offset puts the line's own cursor under the ball: a cursor
        // at 500 and a ball at 80 give 420.
        DrawLine(painter, line, band, DoesBallWander() ? pageOffset : line.GetCursorX(playTime) - ballX, ballX);
        band.translate(0, band.height());
    }
}

// The ball leaves a page a margin before its right edge. The first page has a margin before the first syllable.
int CMidiKaraokeView::TurnPages(int width)
{
    const int margin = width / MarginsInWidth;
    // At least 1, because it divides below and a window may have no width.
    const int page = std::max(width - margin, 1);
    // The lines may have slightly different cursors, so the ball goes by their mean. The sum is in
    // 64 bits, as many long lines could exceed an int.
    int64_t sum = 0;
    for (const KaraokeLine& line : lines)
        sum += line.GetCursorX(playTime);
    const int singing = lines.empty() ? 0 : static_cast<int>(sum / static_cast<int64_t>(lines.size()));
    // At a width of 1000 the margin is 100 and a page is 900. A cursor at 0 gives an offset of
    // -100 and the ball at 100. At 799 the ball is at 899, and at 800 the offset becomes 800 and
    // the ball starts again at 0.
    pageOffset = std::max(singing + margin, 0) / page * page - margin;
    return singing - pageOffset;
}

void CMidiKaraokeView::DrawBall(QPainter& painter, int x, int floor) const
{
    // The ticks from the floor to the highest point, at least 1 because it divides below. With a
    // division of 480 and a divisor of 2 it is 240: the ball is on the floor at 0, at the top at
    // 240 and down again at 480.
    const int rise = std::max(GetMidi()->GetDivision() / ChosenOf(BallDivisors, app_setting::KaraokeBallBeat), 1);
    // The absolute value turns the lower half of the sine into another hop. At full lift the ball
    // touches the top of the window: a floor at 200 gives a lift of 168. With less room than its
    // own size it does not rise.
    const auto lift = static_cast<int>(std::abs(std::sin(playTime * M_PI_2 / rise)) * std::max(floor - BallSize, 0));
    ball.paint(&painter, x, floor - lift - BallSize, BallSize, BallSize);
}

void CMidiKaraokeView::DrawLine(QPainter& painter, const KaraokeLine& line, const QRect& band, int offset,
                                int ballX) const
{
    const int current = line.FindSyllable(playTime);
    // A binary search, which needs the right edges of the syllables in ascending order. The loop
    // then stops at the first syllable beyond the right edge, so a long text costs no more than
    // what is visible.
    const auto firstVisible = std::partition_point(line.syllables.begin(), line.syllables.end(),
                                                   [=](const KaraokeSyllable& one) { return one.right < offset; });
    for (auto one = firstVisible; one != line.syllables.end() && one->left - offset <= band.right(); ++one) {
        const QRect room(one->left - offset, band.top(), one->right - one->left, band.height());
        const auto index = one - line.syllables.begin();
        // Syllables before the current one count as sung and fade, and those after it have the
        // plain colour.
        painter.setPen(index < current
                           ? GetSungColour(room.center().x(), ballX)
                           : GetKaraokeColour(index == current ? KaraokeColor::CurrentLyric : KaraokeColor::Lyric));
        painter.drawText(room, Qt::AlignLeft | Qt::AlignTop | Qt::TextDontClip, one->text);
    }
}

} // namespace vx
