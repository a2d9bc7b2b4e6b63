#pragma once

#include "Framework/Windows/SplitterWnd.h"

#include <QList>

namespace vx {

class CVexmora4View;

/// The two panes of a score window: the scanned pages above the score, or to the right of it.
class CEMFSplitter : public CSplitterWnd
{
    VX_CREATABLE_CLASS(CEMFSplitter, CSplitterWnd)

public:
    enum class SplitMode
    {
        Horizontal, ///< One above the other.
        Vertical,
        Overlay ///< The scanned pages lie behind the score, which has all the room at first.
    };
    enum class Panes
    {
        Both,
        ImageOnly,
        ScoreOnly
    };

    bool CreatePanes(CWnd& frame, CreateContext* context); ///< At first only the score has room.

    // Null while the panes are made or ended
    CVexmora4View* GetImagePane() const;
    CVexmora4View* GetScorePane() const;

    SplitMode GetSplitMode() const { return splitMode; }
    void SetSplitMode(SplitMode newMode);

    Panes GetVisiblePanes() const;
    void ShowPanes(Panes panes); ///< Both get half of the room.

    QList<int> GetPaneSizes() const;
    void SetPaneSizes(const QList<int>& sizes);      ///< They share the room in these proportions.
    void SetSplitPosition(int imageExtent) override; ///< In pixels. Leaves the score at least a twentieth.
    void CollapseFirstPane() override { ShowPanes(Panes::ScoreOnly); }

private:
    bool StandSideBySide() const;
    void Arrange(bool sideBySide);
    void SetImageShare(float share);

    SplitMode splitMode = SplitMode::Horizontal;
    WndPointer imagePane;
    WndPointer scorePane;
};

} // namespace vx
