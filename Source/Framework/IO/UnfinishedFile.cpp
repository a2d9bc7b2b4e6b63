/*
 * Ties a file or a flat folder to the life of an object and to a note on disk that holds its path.
 * The constructor locks the note and writes the path into it; the destructor removes the file and
 * then the note. ClearLeftOvers takes a note with a path whose lock is free as that of an ended
 * process, and removes what it names.
 */
#include "Framework/IO/UnfinishedFile.h"

#include "Framework/IO/Folders.h"
#include "Framework/Platform/Log.h"
#include "Framework/WinApi/Files.h"

#include <QDir>
#include <QFile>
#include <QFileInfo>

#include <fcntl.h>
#include <sys/file.h>
#include <unistd.h>

namespace vx {

namespace {

CString NotesFolder() { return AppDataFilePath("Unfinished"); }

/// Also what stands in a folder, but nothing below that.
void Remove(const CString& path)
{
    // A link to a folder is removed itself, and the folder it points to keeps its files.
    const QFileInfo file(path.ToQString());
    if (file.isDir() && !file.isSymLink()) {
        QDir folder(file.filePath());
        for (const QString& name : folder.entryList(QDir::Files | QDir::Hidden | QDir::System))
            folder.remove(name);
        // Takes only an empty folder, so one with subfolders stays.
        folder.rmdir(file.filePath());
    }
    else
        QFile::remove(file.filePath());
}

} // namespace

UnfinishedFile::UnfinishedFile(const CString& file) : path(file), note(MakeTempFileName(NotesFolder(), "file"))
{
    // O_CLOEXEC keeps the lock from programs started by this one, which would otherwise hold it
    // after this one has ended.
    lock = open(note, O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, 0600);
    if (lock >= 0 && (flock(lock, LOCK_EX | LOCK_NB) != 0 || write(lock, path, path.GetLength()) != path.GetLength()))
        VX_LOG(Warning) << path << " would be left behind if the program were killed now";
}

UnfinishedFile::~UnfinishedFile()
{
    // The file goes before its note: if the program is killed in between, the note still names
    // what is left.
    Remove(path);
    if (lock >= 0) {
        unlink(note);
        close(lock);
    }
}

void UnfinishedFile::ClearLeftOvers()
{
    CreateFolderPath(NotesFolder());
    const QDir notes(NotesFolder().ToQString());
    for (const QString& name : notes.entryList(QDir::Files)) {
        QFile note(notes.filePath(name));
        if (!note.open(QIODevice::ReadOnly) || flock(note.handle(), LOCK_EX | LOCK_NB) != 0)
            continue; // a running program works on its file
        const QFileInfo file(QString::fromUtf8(note.readAll()));
        if (file.filePath().isEmpty())
            continue; // another program is just making it
        if (!file.dir().exists())
            continue; // on a disk that may come back
        VX_LOG(Info) << "Removing " << file.filePath().toStdString() << ", which was never finished";
        Remove(file.filePath());
        note.remove();
    }
}

} // namespace vx
