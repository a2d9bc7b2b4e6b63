/*
 * Keeps a note file for each set of converted pages and decides from it whether they may be
 * deleted. The note records path, time and size of the PDF and the TIFF file, so that a change to
 * either is noticed. While a program uses the pages, its map of notes in use holds the note open
 * under a shared lock. Removal takes an exclusive lock, which fails as long as another holder is
 * left, and then reads the note afresh before it touches a file.
 */
#include "ImageEditor/Pdf/ConvertedPages.h"

#include "Framework/Core/Paths.h"
#include "Framework/IO/Folders.h"
#include "Framework/Platform/Log.h"
#include "Framework/WinApi/Files.h"

#include <QCryptographicHash>
#include <QDataStream>
#include <QDateTime>
#include <QDir>
#include <QFile>
#include <QFileInfo>

#include <map>
#include <memory>

#include <sys/file.h>
#include <sys/stat.h>

namespace vx {

namespace {

/// By which a file is known to be the same as before.
struct FileState
{
    QString path;
    QDateTime written;
    qint64 size = 0;

    static FileState Of(const QString& path)
    {
        const QFileInfo file(path);
        return {path, file.lastModified(), file.size()};
    }

    // False for an empty path too, so a note that is missing or was emptied never passes for a
    // valid one.
    bool IsUnchanged() const
    {
        const QFileInfo file(path);
        return file.isFile() && file.lastModified() == written && file.size() == size;
    }
};

QDataStream& operator<<(QDataStream& stream, const FileState& file)
{
    return stream << file.path << file.written << file.size;
}

QDataStream& operator>>(QDataStream& stream, FileState& file)
{
    return stream >> file.path >> file.written >> file.size;
}

struct ConvertedPages
{
    FileState pdf;
    FileState tiff;
    bool areKept = false;
};

CString NotesFolder() { return AppDataFilePath("ConvertedPages"); }

QString KeyOf(const CString& path) { return FullPathName(path).ToQString(); }

// The hash makes a flat file name out of a path with separators. It must get the result of KeyOf,
// or one file would have several notes.
QString NotePathOf(const QString& tiffPath)
{
    const QByteArray name = QCryptographicHash::hash(tiffPath.toUtf8(), QCryptographicHash::Sha1).toHex();
    return QDir(NotesFolder().ToQString()).filePath(QString::fromLatin1(name));
}

/// An open note. Each program that uses the pages holds a shared lock on it, which dies with the program.
class PagesNote
{
public:
    explicit PagesNote(const QString& path) : file(path) {}

    // Waits for the lock unless LOCK_NB is given. When the note was removed meanwhile, the next
    // round creates a new one, or fails if the mode is ReadOnly or has ExistingOnly.
    bool Open(QIODevice::OpenMode mode, int lock)
    {
        while (file.open(mode | QIODevice::Unbuffered)) {
            if (flock(file.handle(), lock) != 0)
                return false;
            // Between opening and locking, the note may have been deleted. A lock on a file
            // without a name would protect nothing, since others open a new file under that name.
            if (IsStillThere())
                return true;
            file.close(); // its last user has just removed it
        }
        return false;
    }

    // Turns the shared lock into an exclusive one without waiting. The change is not atomic:
    // another program may get its turn in between, so the note must be read again afterwards.
    bool MakeExclusive() { return flock(file.handle(), LOCK_EX | LOCK_NB) == 0; }

    void Write(const ConvertedPages& pages)
    {
        // Emptying the note also drops the mark that Keep had appended, so pages converted anew
        // count as not kept.
        file.resize(0);
        file.seek(0);
        QDataStream stream(&file);
        stream << pages.pdf << pages.tiff;
    }

    void Keep()
    {
        file.seek(file.size());
        QDataStream stream(&file);
        stream << true;
    }

    // A short note is no error: QDataStream gives empty strings and false for what is missing. An
    // emptied note therefore yields an empty path.
    ConvertedPages Read()
    {
        ConvertedPages pages;
        file.seek(0);
        QDataStream stream(&file);
        stream >> pages.pdf >> pages.tiff >> pages.areKept; // the last is missing unless they are
        return pages;
    }

    /// Programs that have it open find it empty.
    void Remove()
    {
        file.resize(0);
        file.remove();
    }

private:
    bool IsStillThere() const
    {
        struct stat opened, named;
        return fstat(file.handle(), &opened) == 0 && stat(QFile::encodeName(file.fileName()), &named) == 0 &&
               opened.st_ino == named.st_ino;
    }

    QFile file;
};

using NotesInUse = std::map<QString, std::unique_ptr<PagesNote>>; // by the path of the pages

NotesInUse& GetNotesInUse()
{
    static NotesInUse notes;
    return notes;
}

/// Empty where there is no note.
ConvertedPages ReadNoteOf(const CString& tiffPath)
{
    PagesNote note(NotePathOf(KeyOf(tiffPath)));
    return note.Open(QIODevice::ReadOnly, LOCK_SH) ? note.Read() : ConvertedPages();
}

/// For the last program that used them.
void RemovePagesOf(PagesNote& note)
{
    // Pages that are not kept go when both files are unchanged. If either has changed, the TIFF
    // file stays and only the note goes.
    const ConvertedPages pages = note.Read();
    if (pages.tiff.path.isEmpty())
        return; // removed by another program meanwhile
    if (!QFileInfo(pages.tiff.path).dir().exists())
        return; // on a disk that may come back
    if (pages.areKept && pages.tiff.IsUnchanged())
        return; // it tells whose pages they are
    if (!pages.areKept && pages.tiff.IsUnchanged() && pages.pdf.IsUnchanged())
        QFile::remove(pages.tiff.path);
    note.Remove();
}

} // namespace

void NoteConvertedPages(const CString& pdfPath, const CString& tiffPath)
{
    CreateFolderPath(NotesFolder());
    const QString key = KeyOf(tiffPath);
    // Lets go of the older note for this path first, so that no entry is left over if the new one
    // cannot be opened.
    GetNotesInUse().erase(key);
    auto note = std::make_unique<PagesNote>(NotePathOf(key));
    if (!note->Open(QIODevice::ReadWrite, LOCK_SH)) {
        VX_LOG(Warning) << tiffPath << " will be left behind";
        return;
    }
    // The TIFF file must be complete by now: a later write would change its time or size, and it
    // would count as the user's own.
    note->Write({FileState::Of(KeyOf(pdfPath)), FileState::Of(key)});
    GetNotesInUse()[key] = std::move(note);
}

void UseConvertedPages(const CString& tiffPath)
{
    const QString key = KeyOf(tiffPath);
    auto note = std::make_unique<PagesNote>(NotePathOf(key));
    // ExistingOnly keeps a file without a note from getting an empty one.
    if (GetNotesInUse().count(key) == 0 && note->Open(QIODevice::ReadWrite | QIODevice::ExistingOnly, LOCK_SH))
        GetNotesInUse()[key] = std::move(note);
}

CString PdfOfConvertedPages(const CString& tiffPath)
{
    const ConvertedPages pages = ReadNoteOf(tiffPath);
    // The PDF file itself is not checked here, so its path comes back even if it has since changed
    // or gone.
    return pages.tiff.IsUnchanged() ? CString(pages.pdf.path) : CString();
}

bool ArePagesOfPdf(const CString& tiffPath, const CString& pdfPath)
{
    const ConvertedPages pages = ReadNoteOf(tiffPath);
    return pages.tiff.IsUnchanged() && pages.pdf.IsUnchanged() && pages.pdf.path == KeyOf(pdfPath);
}

void KeepConvertedPages(const CString& tiffPath)
{
    const QString key = KeyOf(tiffPath);
    PagesNote note(NotePathOf(key));
    if (note.Open(QIODevice::ReadWrite | QIODevice::ExistingOnly, LOCK_SH) && !note.Read().areKept)
        note.Keep();
    // Gives up the lock and the entry, so that RemoveConvertedPages passes over these pages.
    GetNotesInUse().erase(key);
}

void RemoveConvertedPages()
{
    for (const auto& [tiffPath, note] : GetNotesInUse())
        if (note->MakeExclusive())
            RemovePagesOf(*note);
    GetNotesInUse().clear();
}

void RemoveLeftOverConvertedPages()
{
    const QDir notes(NotesFolder().ToQString());
    for (const QString& name : notes.entryList(QDir::Files)) {
        PagesNote note(notes.filePath(name));
        // A note in use is skipped, even one that this program holds: flock treats each opening of
        // a file as a separate holder.
        if (note.Open(QIODevice::ReadWrite | QIODevice::ExistingOnly, LOCK_EX | LOCK_NB))
            RemovePagesOf(note);
    }
}

} // namespace vx
