#include "App/RecoveryChain.h"

#include "App/AutosaveCounter.h"
#include "App/AutosaveFile.h"
#include "App/Vexmora4App.h"
#include "App/Vexmora4Doc.h"
#include "Framework/Core/FrameworkState.h"
#include "Framework/Core/StringTable.h"
#include "Framework/Threads/GuiTasks.h"
#include "Framework/WinApi/MessageBox.h"
#include "Resources/ResourceTables.h"

namespace vx {

namespace {

constexpr TextId RetrieveQuestion = 36;
constexpr TextId SaveRetrievedQuestion = 50036;

} // namespace

RecoveryChain::RecoveryChain() : files(AutosaveFile::ClaimLeftOverFiles()) {}
RecoveryChain::~RecoveryChain() = default;

void RecoveryChain::Offer()
{
    CString question;
    question.Format(StringTableText(RetrieveQuestion), static_cast<const char*>(TheApp().GetName()));
    if (MessageBoxText(question, box::YesNo) == answer::Yes)
        return PostRecoveryStep();
    files.front()->Remove();
    files.clear();
}

void RecoveryChain::PostRecoveryStep()
{
    if (HasRecoveryFiles())
        PostTask([this] { RecoverNextFile(); });
}

void RecoveryChain::RecoverNextFile()
{
    std::unique_ptr<AutosaveFile> file = std::move(files.front());
    files.erase(files.begin());
    const auto retrieve = [&file](CVexmora4Doc& document) { return document.Retrieve(file->GetPath()); };
    auto* document = static_cast<CVexmora4Doc*>(TheApp().NewDocument(window_kind::Score, retrieve));
    if (document != nullptr) {
        document->GetAutosave().TakePlaceOf(std::move(file));
        SuggestSaving(*document);
    }
    else
        file->MoveAside();
    PostRecoveryStep();
}

void RecoveryChain::SuggestSaving(CVexmora4Doc& document)
{
    if (MessageBoxText(StringTableText(SaveRetrievedQuestion), box::YesNo) == answer::Yes)
        document.OnFileSaveAs();
}

} // namespace vx
