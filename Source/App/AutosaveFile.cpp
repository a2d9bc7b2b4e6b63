/*
 * Manages the names, locks and contents of autosave files, which several running programs share in
 * one folder. An AutosaveFile exists only as the result of a claim, and its open descriptor
 * carries the lock until the object is destroyed. New documents claim the next free number, while
 * a later start claims the files that nobody holds any more. Tasks that touch the files go through
 * a pool of one thread, which keeps them in order.
 */
#include "App/AutosaveFile.h"

#include "Framework/IO/Folders.h"
#include "Framework/IO/MirrorFile.h"
#include "Score/ProgramSettings.h"

#include <QDir>
#include <QThreadPool>

#include <algorithm>
#include <atomic>
#include <cerrno>
#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

namespace vx {

namespace {

constexpr uint32_t AutosaveNumbers = 10000;

bool IsPrivateFolder(const QFileInfo& folder)
{
    // TEMP may name a folder that is shared by all users, such as /tmp. It is taken only when it
    // belongs to this user and neither group nor others can write there.
    return folder.isDir() && folder.ownerId() == getuid() &&
           !(folder.permissions() & (QFile::WriteGroup | QFile::WriteOther));
}

} // namespace

CString AutosaveFolder()
{
    const QString temp = qEnvironmentVariable("TEMP");
    const CString folder = IsPrivateFolder(temp) ? CString(temp) + "/Autosave" : AppDataFilePath("Autosave");
    QDir().mkpath(folder.ToQString());
    // mkpath leaves the rights of an existing folder as they are, and those of a new one depend on
    // the umask, so they are set each time.
    chmod(folder, 0700);
    return folder + "/";
}

static QThreadPool& AutosaveThread()
{
    static QThreadPool thread;
    // With more than one thread, a removal could overtake the write that was queued before it.
    thread.setMaxThreadCount(1);
    return thread;
}

void RunOnAutosaveThread(std::function<void()> task)
{
    // As in ShareWork, the thread sanitiser sees by this counter that the thread gets a whole task.
    static std::atomic<int> handedOver = 0;
    std::function<void()> run = [task = std::move(task)] {
        handedOver.load();
        task();
    };
    ++handedOver;
    AutosaveThread().start(std::move(run));
}

void WaitForAutosaves() { AutosaveThread().waitForDone(); }

AutosaveFile::~AutosaveFile()
{
    if (lock >= 0)
        close(lock);
}

/// All claims are locks on one hidden file, each on the byte that its name hashes to: nothing is left to tidy up.
std::unique_ptr<AutosaveFile> AutosaveFile::Claim(const CString& name)
{
    const CString folder = AutosaveFolder();
    const int lockFile = open(folder + ".claims", O_RDWR | O_CREAT | O_CLOEXEC, 0600);
    std::unique_ptr<AutosaveFile> file(new AutosaveFile(folder + name, lockFile));
    struct flock range = {};
    range.l_type = F_WRLCK;
    // The byte need not exist in the file, since locks may lie beyond its end. Two names that hash
    // to the same byte shut each other out: the second one looks held and is passed over.
    range.l_start = qHash(name.ToQString());
    range.l_len = 1;
    // Where locks do not work at all, saving is still better than not.
    const bool isHeldElsewhere = fcntl(lockFile, F_OFD_SETLK, &range) != 0 && (errno == EAGAIN || errno == EACCES);
    return isHeldElsewhere ? nullptr : std::move(file);
}

std::unique_ptr<AutosaveFile> AutosaveFile::ClaimNextNumber()
{
    const auto last = uint32_t(ProgramSettings().GetInt(app_setting::LastAutosaveNumber));
    for (uint32_t step = 1; step <= AutosaveNumbers; ++step) {
        // The numbers go round: after 9999, the first step gives 10000 % 10000 = 0 and so
        // recover0000.enf.
        const auto number = int((last + step) % AutosaveNumbers);
        CString name;
        name.Format("recover%04d.enf", number);
        // The claim comes before the look at the disk, so no other program can take the name in
        // between. A file that is there already may be left over from a crash and must not be
        // overwritten; its claim ends with this pass of the loop.
        if (auto file = Claim(name); file && !QFileInfo::exists(file->path.ToQString())) {
            ProgramSettings().SetInt(app_setting::LastAutosaveNumber, number);
            return file;
        }
    }
    return nullptr;
}

/// Without those that are half written, perhaps by a running program at this moment.
static QStringList ListAutosaveFiles()
{
    // Without QDir::Hidden the list leaves out ".claims", and QDir::Files leaves out the folder
    // "Damaged".
    QStringList names = QDir(AutosaveFolder().ToQString()).entryList(QDir::Files, QDir::Name);
    names.erase(std::remove_if(names.begin(), names.end(), &CMirrorFile::IsTemporaryName), names.end());
    return names;
}

bool AutosaveFile::AnyExists() { return !ListAutosaveFiles().isEmpty(); }

std::vector<std::unique_ptr<AutosaveFile>> AutosaveFile::ClaimLeftOverFiles()
{
    std::vector<std::unique_ptr<AutosaveFile>> files;
    for (const QString& name : ListAutosaveFiles()) {
        // The owner may have deleted its file and let go of the name since the list was made, so
        // existence is checked again under the claim.
        if (auto file = Claim(name); file && QFileInfo::exists(file->path.ToQString()))
            files.push_back(std::move(file));
    }
    return files;
}

void AutosaveFile::Write(const std::vector<uint8_t>& contents) const
{
    CMirrorFile::Replace(path, contents.data(), contents.size(), nullptr, CFile::Create | CFile::Private);
}

void AutosaveFile::Remove() const { QFile::remove(path.ToQString()); }

CString AutosaveFile::MoveAside() const
{
    const QFileInfo file(path.ToQString());
    const QDir aside(file.dir().filePath(QStringLiteral("Damaged")));
    QDir().mkpath(aside.path());
    QString name = file.fileName();
    // If recover0007.enf is there already, the next names are "2 recover0007.enf" and "3
    // recover0007.enf". When the move fails, the old path is returned, as the file is still there.
    for (int number = 2; aside.exists(name); ++number)
        name = QStringLiteral("%1 %2").arg(number).arg(file.fileName());
    return QFile::rename(file.filePath(), aside.filePath(name)) ? CString(aside.filePath(name)) : path;
}

} // namespace vx
