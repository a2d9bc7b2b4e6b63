/*
 * Holds one context for the whole process and replaces it on each call, seeding its generator and
 * the C library's rand with the same clock second.
 */
#include "Recognition/neural/RecognitionEngineContext.h"

#include <cstdlib>
#include <ctime>
#include <memory>

namespace vx::trevakin {

static std::unique_ptr<RecognitionEngineContext> theContext;

void CreateRecognitionEngineContext(const std::string& dataDirectory)
{
    const auto now = unsigned(std::time(nullptr));
    theContext =
        std::make_unique<RecognitionEngineContext>(RecognitionEngineContext{dataDirectory + "/", std::mt19937(now)});
    std::srand(now);
}

} // namespace vx::trevakin
