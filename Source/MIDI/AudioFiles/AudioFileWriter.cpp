#include "MIDI/AudioFiles/AudioFileWriter.h"

#include "Framework/Core/Exception.h"
#include "Framework/Platform/Log.h"

namespace vx {

bool CatchFileErrors(const std::function<bool()>& work)
{
    try {
        return work();
    }
    catch (CException* exception) {
        CString reason;
        exception->ErrorText(reason);
        exception->Discard();
        VX_LOG(Error) << reason;
        return false;
    }
}

} // namespace vx
