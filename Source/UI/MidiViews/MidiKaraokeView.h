#pragma once

#include "UI/MidiViews/KaraokeLine.h"
#include "UI/MidiViews/MidiScrView.h"

#include <QFont>
#include <QIcon>

class QPainter;

namespace vx {

/// Shows the lyrics while the music plays: a line for each track that has any, and a ball that bounces in time. Either
/// the lines pass under the ball, or the ball wanders over them. Its options are settings of the program.
class CMidiKaraokeView : public CMidiScrView
{
    VX_CREATABLE_CLASS(CMidiKaraokeView, CMidiScrView)

public:
    CMidiKaraokeView();
    static void RegisterCommands();

    const std::vector<KaraokeLine>& GetLines() const { return lines; } ///< As they were last painted.

    void OnDocumentUpdate(CView* sender, int64_t hint, CObject* object) override;
    void OnEditEnded() override;
    void OnDraw(CDC& context) override;

private:
    void LayoutLines();
    int TurnPages(int width); ///< Returns where the ball is.
    void DrawBall(QPainter& painter, int x, int floor) const;
    void DrawLine(QPainter& painter, const KaraokeLine& line, const QRect& band, int offset, int ballX) const;

    const QIcon ball;
    QFont lyricFont;
    std::vector<KaraokeLine> lines;
    bool isLayoutDue = true;
    int32_t playTime = -1;
    int pageOffset = 0; ///< Of all lines, while the ball wanders.
};

} // namespace vx
