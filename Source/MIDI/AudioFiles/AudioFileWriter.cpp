/*
 * Runs a piece of work and turns a thrown CException into a false result, a message and a log
 * entry.
 */
#include "MIDI/AudioFiles/AudioFileWriter.h"

#include "Framework/Core/Exception.h"
#include "Framework/Platform/Log.h"

namespace vx {

bool CatchFileErrors(CString& failure, const std::function<bool()>& work)
{
    try {
        return work();
    }
    catch (CException* exception) {
        exception->ErrorText(failure);
        if (const auto* ofFile = DynamicDowncast<CFileException>(exception))
            failure += "\n" + ofFile->fileName;
        // Comes last, because the text and file name are taken from this object.
        exception->Discard();
        VX_LOG(Error) << failure;
        return false;
    }
}

} // namespace vx
