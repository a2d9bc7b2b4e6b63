#include "App/Vexmora4Doc.h"

#include "App/Vexmora4App.h"
#include "Framework/IO/EnfInStream.h"
#include "Framework/IO/EnfOutStream.h"
#include "Score/Score.h"
#include "UI/Dialogs/Program/SettingsPages.h"
#include "UI/ScoreView/Vexmora4View.h"

namespace vx {

namespace {

CEnfOutStream WriteSettings(const IPropertiesOwner& document)
{
    CEnfOutStream stream;
    document.WriteProperties(stream);
    return stream;
}

} // namespace

bool CVexmora4Doc::IsBusy() const { return busyCount > 0 || TheApp().isBusy; }

CVexmora4View* CVexmora4Doc::FindMainScoreView() const
{
    for (CView* view : GetViews())
        if (auto* scoreView = DynamicDowncast<CVexmora4View>(view); scoreView && !scoreView->IsImagePane())
            return scoreView;
    return nullptr;
}

bool CVexmora4Doc::ShowPreferences()
{
    if (GetPageMap()->pages.empty())
        DescribeDocumentPages(*this);
    // Not by the dialog's answer: its button for the text styles takes the values over too.
    const CEnfOutStream before = WriteSettings(*this);
    ShowPropertiesDialog(true);
    if (WriteSettings(*this).GetBytes() == before.GetBytes())
        return false;
    SetModified(true);
    return true;
}

void CVexmora4Doc::BecomeScoreDocument() { isScore = true; }

// New documents

bool CVexmora4Doc::OnNewDocument()
{
    const BusyScope busy(*this);
    if (!CDocument::OnNewDocument())
        return false;
    return NewScore();
}

bool CVexmora4Doc::NewScore()
{
    GetScore().InsertPartAt(
        0, {NextObjectId(), NextObjectId(), NextObjectId(), NextObjectId(), NextObjectId(), NextObjectId()});
    BecomeScoreDocument();
    return true;
}

bool CVexmora4Doc::InitAsCopy(const CVexmora4Doc& source, const CPart* onlyPart)
{
    const BusyScope busy(*this);
    CEnfInStream settings(WriteSettings(source));
    ReadProperties(settings);
    std::unique_ptr<CScore> copy = CScore::CloneForDocument(source.GetScore(), *this, onlyPart);
    if (!copy)
        return false;
    SetScore(std::move(copy));
    BecomeScoreDocument();
    return CDocument::OnNewDocument();
}

} // namespace vx
