#pragma once

#include "Framework/Core/String.h"
#include "Framework/IO/File.h"
#include "Framework/Windows/CmdTarget.h"

#include <cstdint>
#include <functional>
#include <map>
#include <vector>

namespace vx {

class CDocTemplate;
class CException;
class CFrameWnd;
class CView;

/// The data behind one or more views, read from and written to one file.
///
/// A document deletes itself when its last view goes, and at the end of OnCloseDocument; nobody else deletes it, except
/// the template whose attempt to open it fails. Views and template are only looked at.
class CDocument : public CCmdTarget
{
    VX_CLASS(CDocument, CCmdTarget)

public:
    CDocument();
    ~CDocument() override = 0;

    // Title, file, state
    const CString& GetTitle() const { return title; }
    virtual void SetTitle(const CString& title);
    const CString& GetPathName() const { return path; }              ///< empty until saved or opened
    virtual void SetPathName(const CString& path, bool addToRecent); ///< also the title; throws CFileException
    virtual bool IsModified() const { return modified; }
    virtual void SetModified(bool on) { modified = on; }
    CDocTemplate* GetTemplate() const { return docTemplate; }

    // Views, in the order in which they came
    void AddView(CView* view);
    void RemoveView(CView* view);
    const std::vector<CView*>& GetViews() const { return views; }
    void BringToFront() const;                                                       ///< the window of its first view
    void NotifyAllViews(CView* sender, int64_t hint = 0, CObject* object = nullptr); ///< all but the sender
    virtual void OnViewListChanged(); ///< closes the document when no view is left
    virtual void UpdateFrameTitles(); ///< numbers the frames when there are several

    // Contents; document classes override these
    virtual void ClearContents() {}
    virtual bool OnNewDocument();
    virtual bool OnOpenDocument(const CString& path); ///< reports its own failure
    virtual bool OnSaveDocument(const CString& path); ///< the framework itself saves nothing: false
    virtual void OnIdle() {}

    // Saving
    virtual bool Save(); ///< asks for a name when the file has gone or may not be written
    /// Saves under the path, or asks for one when it is empty. With replace the document takes the new name; without,
    /// it only writes a copy.
    virtual bool SaveAs(const CString& path, bool replace);
    /// Asks whether to save changes, and also what was saved here when its file is gone or another program has changed
    /// it. False when the user cancels or saving fails.
    virtual bool SaveIfModified();
    /// Tells the user why reading or writing the file failed. Without an exception, or when that has nothing to say,
    /// the text with the given number is shown, with the file's name in place of "%1".
    virtual void ReportFileError(const CString& path, const CException* error, uint32_t defaultText);

    /// Runs the work and returns its answer. Whatever it throws is reported in that way; false then.
    bool RunReportingFileErrors(const CString& path, uint32_t defaultText, const std::function<bool()>& work);

    /// Asks the user when another program has changed the file since this document was read from it or written to it.
    /// Whoever writes the document to a file asks this first, and calls RememberFile afterwards.
    bool MayWriteFile(const CString& path) const;
    void RememberFile(const CString& path); ///< as it is now

    // Closing
    virtual void OnCloseDocument(); ///< closes all its frames without asking, then deletes the document
    virtual bool CanCloseFrame(CFrameWnd* frame);
    virtual void PreCloseFrame(CFrameWnd*) {}
    virtual bool CloseIfSaved();

    // Commands
    static void RegisterCommands();
    virtual void OnSaveCommand() { Save(); }
    virtual void OnSaveAsCommand() { SaveAs(CString(), true); }
    bool RouteCommand(uint32_t id, int32_t code, CommandExtra extra, HandlerInfo* info) override;

    bool autoDelete = true; ///< off while somebody else decides when the document ends

protected:
    CString title;
    CString path;

private:
    CString ProposeFileName(bool replace) const;
    bool HasLostWhatWasSaved() const;
    bool SaveAgainIfLost();

    friend class CDocTemplate;

    CDocTemplate* docTemplate = nullptr;
    std::vector<CView*> views;
    bool modified = false;

    struct KnownFile
    {
        FileVersion version;
        CString disk;           ///< where it is mounted
        bool savedHere = false; ///< and not only opened
    };
    std::map<CString, KnownFile> knownFiles; ///< by their full paths
};

} // namespace vx
