#pragma once

#include "Framework/Core/String.h"

#include <memory>
#include <vector>

namespace vx {

class AutosaveFile;
class CVexmora4Doc;

/// Brings back the documents of runs that ended abnormally, one after the other. The application owns it.
class RecoveryChain
{
public:
    RecoveryChain(); ///< Claims the autosave files that are left over.
    ~RecoveryChain();

    bool HasRecoveryFiles() const { return !files.empty(); }

    /// Asks whether the user wants them. If he says no, the first is deleted, and the next start offers the others; it
    /// offers all of them when he closes the question.
    void Offer();

private:
    void RecoverNextFile();
    void PostRecoveryStep();
    static void SuggestSaving(CVexmora4Doc& document);

    std::vector<std::unique_ptr<AutosaveFile>> files;
};

} // namespace vx
