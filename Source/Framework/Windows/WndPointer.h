#pragma once

#include <memory>

namespace vx {

class CWnd;

/// Looks at a window and becomes null when the window dies: for whoever comes back to it later.
class WndPointer
{
public:
    WndPointer() = default;
    WndPointer(CWnd* window);

    CWnd* Get() const { return cell ? *cell : nullptr; }
    CWnd* operator->() const { return Get(); }
    explicit operator bool() const { return Get() != nullptr; }

private:
    std::shared_ptr<CWnd*> cell; ///< shared with the window, which empties it
};

} // namespace vx
