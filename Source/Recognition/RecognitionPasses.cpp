// The passes that find the symbols of a page whose staves and bars are known, in their order.

#include "Framework/Dialogs/ProgressInterface.h"
#include "Recognition/PageRecognizer.h"

#include <QScopeGuard>

namespace vx {

bool CPageRecognizer::RecognizePage(const RecogPageRequest&, CProgressInterface& progress)
{
    struct Pass
    {
        const char* name;
        std::function<void()> run;
    };
    const Pass passes[] = {
        {"geometry", [&] { symbols.SetUpStaffGeometry(); }},
        {"barlines", [&] { symbols.barlines.Complete(); }},
    };

    progress.PushProgressRange(int(std::size(passes)));
    const auto closeRange = qScopeGuard([&] { progress.PopProgressRange(); });
    for (const Pass& pass : passes) {
        if (progress.IsProgressCancelled())
            return false;
        pass.run();
        PassDone(pass.name);
        progress.AdvanceProgress(1);
    }
    return true;
}

} // namespace vx
