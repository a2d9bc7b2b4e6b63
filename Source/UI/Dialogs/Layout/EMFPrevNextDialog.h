#pragma once

#include "Framework/Dialogs/Dialog.h"

#include <vector>

class QGridLayout;

namespace vx {

class CSystem;
class ScoreContext;

/// A dialog about the current line of a score window, with buttons that step to the line, page or part before or
/// after it. The window follows, and singles the line out.
class CEMFPrevNextDialog : public CDialog
{
    Q_OBJECT
    VX_CLASS(CEMFPrevNextDialog, CDialog)

public:
    explicit CEMFPrevNextDialog(ScoreContext& context);
    ~CEMFPrevNextDialog() override;

    void OnInitDialog() override;

protected:
    void AddNavigation(QGridLayout& place);
    void EnableNavigation(); ///< Call it again when lines or pages may have come or gone.

    void ShowEditedLine(const CSystem& bar); ///< Lays the part out anew, and stays with the line that has this bar.

    virtual bool CanLeaveCurrent();  ///< Applies or drops pending changes, as the user says or has said once for all.
    virtual bool ApplyChanges() = 0; ///< False when they cannot be applied; the user has been told.
    virtual void StepToLine(bool forward);
    virtual void OnCurrentChanged() = 0; ///< Also for the first line.

    ScoreContext& context;
    bool m_bChangesPending = false;

private:
    std::vector<std::function<void()>> enableButtons;
};

} // namespace vx
