#pragma once

#include "Framework/Core/String.h"

#include <QTimer>

#include <memory>

namespace vx {

class AutosaveFile;
class CVexmora4Doc;

/// Counts the edits and the minutes of a document, and writes its autosave file as often as the preferences say. The
/// document owns it. The file goes with it, so only a program that ends abnormally leaves any.
class AutosaveCounter
{
public:
    explicit AutosaveCounter(CVexmora4Doc& owner);
    ~AutosaveCounter();

    void CountAction();
    void CountMinute();
    /// Takes the document as it is now. The file is written behind the user's back: see WaitForAutosaves. He hears of
    /// the first failure; later ones are silent.
    void Save();

    /// For the end of the program: a score without unsaved work needs no file.
    void SaveOrRemove();
    void RemoveFiles(); ///< When the document has been saved: an older copy must not be offered in its place.

    /// For a retrieved document. The file that it came from is deleted as soon as it has written its own.
    void TakePlaceOf(std::unique_ptr<AutosaveFile> retrievedFile);

private:
    bool IsAtRest() const; ///< Otherwise the document is in the middle of an edit, or a job runs.
    void SaveWhenAtRest();
    void Written(const CString& failure); ///< An empty text stands for none.
    void TellOfFailure(const CString& reason);

    CVexmora4Doc& document;
    int actions = 0;
    int minutes = 0;
    std::shared_ptr<AutosaveFile> file;
    std::shared_ptr<AutosaveFile> retrieved;
    QTimer minuteTimer;
    QTimer dueTimer;
    int writesToCome = 0;
    bool hasToldOfFailure = false;
    const std::shared_ptr<AutosaveCounter*> self; ///< Tasks hold it; it leads to null when the counter has gone.
};

} // namespace vx
