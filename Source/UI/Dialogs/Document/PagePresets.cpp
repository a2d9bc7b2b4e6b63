/*
 * Reads and writes the list of page formats as a version string, a count byte and the formats one
 * after another. Load keeps what ReadFile could read and tops it up with built-in formats, and it
 * notes whether an existing file was unusable. Save depends on that note to decide whether the old
 * file must be set aside first, so Load should run before it.
 */
#include "UI/Dialogs/Document/PagePresets.h"

#include "Framework/IO/DamagedFile.h"
#include "Framework/IO/EnfInStream.h"
#include "Framework/IO/EnfOutStream.h"
#include "Framework/IO/EnfVersion.h"
#include "Framework/IO/Folders.h"
#include "Score/ScoreUnits.h"

#include <QDir>
#include <QFile>
#include <QFileInfo>

#include <algorithm>

namespace vx {

namespace {

constexpr const char* FileVersion = "VER 008";
static_assert(CurrentEnfVersion == 586,
              "If PageFormat writes as before, only this number changes. Otherwise the file needs a new FileVersion.");

// Bounds what ReadFile takes into memory: 255 * 65792 = 16,776,960 bytes.
constexpr qint64 LongestFile = PagePresets::Capacity * 0x10100;

bool HasRoomForMusic(const PageFormat& format)
{
    constexpr int32_t LongestSide = 100 * UnitsPerInch;
    const auto fits = [](int32_t side, int32_t first, int32_t second) {
        // Margins may be negative, but together they must leave some of the side: 600 and 400 on a
        // side of 1000 are refused. The sum is 64 bits wide so that it cannot overflow.
        return side > 0 && side <= LongestSide && first > -side && second > -side && int64_t{first} + second < side;
    };
    return fits(format.width, format.leftMargin, format.rightMargin) &&
           fits(format.height, format.topMargin, format.bottomMargin);
}

} // namespace

QString PagePresets::GetUsersFile() { return AppDataFilePath("Pages").ToQString() + QStringLiteral("/pages.vxp"); }

void PagePresets::Load()
{
    formats.clear();
    const bool isWhole = ReadFile();
    // A missing file is no damage, but one that exists and cannot be opened counts as damaged.
    isFileDamaged = !isWhole && QFile::exists(path);
    // Presets continue at the index where reading stopped: after three good formats the first one
    // added is preset 3.
    while (!isWhole && formats.size() < PageFormat::PresetCount) {
        const int index = int(formats.size());
        formats.emplace_back().SetPreset(index);
    }
}

bool PagePresets::ReadFile()
{
    QFile file(path);
    if (!file.open(QIODevice::ReadOnly))
        return false;
    // The file has no header that would tell a stream its version.
    const QByteArray bytes = file.read(std::min(file.size(), LongestFile));
    CEnfOutStream contents;
    contents.WriteRaw(bytes.constData(), size_t(bytes.size()));
    CEnfInStream stream(contents);

    if (stream.ReadString() != FileVersion)
        return false;
    for (int count = stream.Read<uint8_t>(); count > 0; --count) {
        PageFormat format;
        format.Read(stream, false);
        // Checked before the format is added, so a half-read one never enters the list.
        if (stream.HasFailed() || !HasRoomForMusic(format))
            return false;
        formats.push_back(std::move(format));
    }
    return !stream.HasFailed();
}

bool PagePresets::Save()
{
    const CString name = path;
    CEnfOutStream stream(name);
    stream.WriteString(FileVersion);
    const size_t count = std::min(formats.size(), Capacity);
    stream.Write<uint8_t>(uint8_t(count));
    for (size_t i = 0; i < count; ++i)
        formats[i].Write(stream);

    QFileInfo(path).dir().mkpath(QStringLiteral("."));
    const auto write = [&] { return stream.SaveFile(); };
    if (!isFileDamaged)
        return write();
    // The mark is cleared only on success, so a later Save again tries to keep the damaged file.
    isFileDamaged = !ReplaceDamagedFile(path, write);
    return !isFileDamaged;
}

} // namespace vx
