#include "Framework/Windows/Wnd.h"

#include <benchmark/benchmark.h>

using namespace vx;

namespace {

struct Window : CWnd
{
    void OnVerticalScroll(uint32_t, int, CWnd*) override {}
};

/// A message that comes often; at most 50 ns.
void DispatchMessage(benchmark::State& state)
{
    Window window;
    intptr_t result = 0;
    for (auto _ : state) {
        window.DispatchMessage(msg::VerticalScroll, 1, 0, &result);
        window.DispatchMessage(msg::User, 1, 2, &result); // nobody handles it
        benchmark::DoNotOptimize(result);
    }
    state.SetItemsProcessed(2 * state.iterations());
}
BENCHMARK(DispatchMessage);

} // namespace
