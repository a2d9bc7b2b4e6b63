#pragma once

#include "Framework/Windows/Wnd.h"

#include <optional>

class QSplitter;

namespace vx {

/// Divides a frame into panes, normally views, in rows or in columns. Its widget is a QSplitter: that places the panes,
/// lets the user drag the bars between them, and keeps the panes' shares when the frame changes its size.
///
/// The frame has the splitter as a member. When its window goes, the splitter ends the panes first; views then delete
/// themselves, as they always do.
class CSplitterWnd : public CWnd
{
    VX_CREATABLE_CLASS(CSplitterWnd, CWnd)

public:
    ~CSplitterWnd() override;

    /// Two panes of the context's view class, one above the other. The upper one is closed until the user opens it.
    virtual bool Create(CWnd* frame, CSize minimumPane, CreateContext* context, uint32_t style, int id);
    /// No panes yet: CreatePaneView makes each one.
    virtual bool CreateStatic(CWnd* frame, int rows, int columns, uint32_t style, int id);
    virtual bool CreatePaneView(int row, int column, CreateContext* context);

    // The panes

    static constexpr int FirstPaneId = 0xE900;
    static constexpr int PaneId(int row, int column) { return FirstPaneId + row * 16 + column; }
    CWnd* GetPane(int row, int column) const; ///< null when there is none
    int GetRowCount() const { return rowCount; }
    int GetColumnCount() const { return columnCount; }

    virtual void DeleteView(int row, int column); ///< leaves its place empty; another pane becomes the current view
    virtual void DeleteRow(int row);              ///< those after it move up
    virtual void DeleteColumn(int column);
    void DestroyAllPanes();

    // The bar between the first two panes, in pixels from the top

    int GetFirstPaneHeight() const;
    virtual void SetSplitPosition(int y); ///< leaves the second pane at least a twentieth
    virtual void CollapseFirstPane();

    // Replaced operations

    bool CreateQtWidget(QWidget* container, CreateRecord& record) override;
    void OnDestroy() override;
    // A pane's bar reports here: the horizontal one scrolls all panes of its column, the vertical one those of its row
    void OnHorizontalScroll(uint32_t code, int position, CWnd* scrollBar) override;
    void OnVerticalScroll(uint32_t code, int position, CWnd* scrollBar) override;

protected:
    QSplitter* GetSplitter() const;

    int rowCount = 0;
    int columnCount = 0;

private:
    std::optional<CPoint> FindPaneOfBar(int direction, const CWnd* scrollBar) const; ///< its column and row
    void RenumberPane(int row, int column, int newRow, int newColumn);

    CSize minimumPane;
};

} // namespace vx
