#include "Framework/Windows/LambdaEventFilter.h"

namespace vx {

void LambdaEventFilter::SetHandler(QEvent::Type type, Handler handler) { handlers.emplace(type, std::move(handler)); }

bool LambdaEventFilter::eventFilter(QObject* watched, QEvent* event)
{
    const auto found = handlers.find(event->type());
    if (found == handlers.end())
        return false;
    const Handler handler = found->second; // survives a handler that deletes the filter
    return handler(watched, event);
}

} // namespace vx
