#pragma once

#include "Framework/Core/String.h"

#include <functional>

namespace vx {

class CMidi;
class CProgressInterface;

/// All sound that the program renders has this rate, two sides and sixteen bits.
constexpr int AudioSampleRate = 44100;
constexpr int AudioChannelCount = 2;

/// Writes the sound of a model to a file: Start on the GUI thread, then Run on a job's worker thread, then Stop on the
/// GUI thread again.
class CAudioFileWriter
{
public:
    virtual ~CAudioFileWriter() = default;

    virtual bool Start(CMidi& midi) = 0;                ///< false when it cannot begin
    virtual bool Run(CProgressInterface& progress) = 0; ///< true when the file is complete
    virtual void Stop(CMidi&) {}

    CString failure; ///< What the system says after Run has failed, and of which file; empty when it says nothing.
};

/// Returns what the work returns. When it throws a CException, the result is false, and `failure` tells what it says.
bool CatchFileErrors(CString& failure, const std::function<bool()>& work);

} // namespace vx
