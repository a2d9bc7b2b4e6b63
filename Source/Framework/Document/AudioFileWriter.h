#pragma once

#include "Framework/ShellServices.h"

namespace vx {

class CDocument;
class CProgressInterface;

/// Writes a document's sound to a file: Start, then Run on a job's worker thread, then Stop.
class CAudioFileWriter
{
public:
    virtual ~CAudioFileWriter() = default;

    /// Here the document is played, and what sounds is written. False when that cannot begin.
    virtual bool Start(CDocument* document)
    {
        Shell().StartPlayback(document);
        return true;
    }
    virtual bool Stop(CDocument* document)
    {
        Shell().StopPlayback(document);
        return true;
    }
    virtual void Run(CProgressInterface* progress) = 0;
};

} // namespace vx
