#pragma once

#include <cstdint>

class QAction;

namespace vx {

class CCmdTarget;
class CString;

/// Through this an update handler sets how its command looks wherever it is shown: enabled, checked, its text.
/// Made for one refresh; only looks at the action.
class CCmdUI
{
public:
    explicit CCmdUI(uint32_t id = 0, QAction* action = nullptr) : id(id), action(action) {}
    virtual ~CCmdUI() = default;
    CCmdUI(const CCmdUI&) = delete;
    CCmdUI& operator=(const CCmdUI&) = delete;

    virtual void SetEnabled(bool on);
    virtual void SetChecked(bool on); ///< makes the command checkable first
    virtual void SetRadioState(bool on);
    virtual void SetItemText(const CString& text);

    /// Lets the target set the state through its message map. With disableIfNoHandler, a command whose update handler
    /// left "enabled" alone is enabled exactly when the target has a handler for it.
    bool QueryTargetState(CCmdTarget& target, bool disableIfNoHandler);

    uint32_t id;
    QAction* action; ///< null for an element that is no action
    bool enableChanged = false;
    bool continueRouting = false; ///< set by an update handler that leaves the decision to the next target
};

/// Only finds out whether a command is available; nothing on the screen changes.
class CTestCmdUI : public CCmdUI
{
public:
    using CCmdUI::CCmdUI;

    void SetEnabled(bool on) override;
    void SetChecked(bool) override {}
    void SetRadioState(bool) override {}
    void SetItemText(const CString&) override {}

    bool enabled = true;
};

} // namespace vx
