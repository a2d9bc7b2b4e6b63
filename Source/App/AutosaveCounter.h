#pragma once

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
    bool Save(); ///< A failure is silent: the next time may do better.

    /// For a retrieved document. The file that it came from is deleted as soon as it has written its own.
    void TakePlaceOf(std::unique_ptr<AutosaveFile> retrievedFile);

private:
    void SaveWhenAtRest();
    void RemoveRetrievedFile();

    CVexmora4Doc& document;
    int actions = 0;
    int minutes = 0;
    std::unique_ptr<AutosaveFile> file;
    std::unique_ptr<AutosaveFile> retrieved;
    QTimer minuteTimer;
    QTimer dueTimer;
};

} // namespace vx
