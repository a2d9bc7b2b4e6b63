#include "Framework/Windows/Wnd.h"

#include <benchmark/benchmark.h>

using namespace vx;

namespace {

struct Window : CWnd
{
    intptr_t OnActivateTopLevel(uintptr_t, intptr_t) override { return 1; }
};

/// A message that comes often; at most 50 ns.
void DispatchMessage(benchmark::State& state)
{
    Window window;
    intptr_t result = 0;
    for (auto _ : state) {
        window.DispatchMessage(msg::ActivateTopLevel, 1, 2, &result);
        window.DispatchMessage(msg::User, 1, 2, &result); // nobody handles it
        benchmark::DoNotOptimize(result);
    }
    state.SetItemsProcessed(2 * state.iterations());
}
BENCHMARK(DispatchMessage);

} // namespace
