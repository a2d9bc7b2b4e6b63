/*
 * Keeps text styles in a little-endian file: a header of eight bytes, then records of fixed size.
 * The constructor fills the inherited list from the user's file, or from the one beside the
 * program if there is none; Put changes the list in memory, and Save writes it out whole. Reading
 * and writing share ForEachNumber, so that the numbers keep one order. If the user's file exists
 * but cannot be read, fileIsForeign makes Save move it aside first.
 */
#include "Score/Layout/ETextStyleLib.h"

#include "Framework/IO/Folders.h"

#include <QDataStream>
#include <QDir>
#include <QFileInfo>
#include <QSaveFile>

#include <algorithm>

namespace vx {

namespace {

constexpr const char* FileName = "Vexmorax.tsl";
constexpr char Header[] = {'V', 'T', 'S', 'L', 0, 0, 0, 1};
constexpr int NameField = CETextStyleLib::LongestName + 1;
// Read asks for this many bytes before it takes a record, so it has to change together with the
// fields in ReadStyle and WriteStyle.
constexpr int RecordSize = 356;

/// Hands each number of a font to the function, in the order of the file.
template <class Font, class Function>
void ForEachNumber(Font& font, Function exchange)
{
    for (auto* number : {&font.height, &font.width, &font.escapement, &font.orientation, &font.weight})
        exchange(*number);
    for (auto* number : {&font.italic, &font.underline, &font.strikeOut, &font.characterSet, &font.outPrecision,
                         &font.clipPrecision, &font.quality, &font.pitchAndFamily})
        exchange(*number);
}

/// A text in a field of fixed size; its last byte always ends it.
CString ReadField(QDataStream& stream, int size)
{
    // Filled with zeros first, so a short read still gives text that ends.
    QByteArray field(size, 0);
    stream.readRawData(field.data(), size);
    return field.chopped(1).constData();
}

void WriteField(QDataStream& stream, const char* text, int size)
{
    stream.writeRawData(QByteArray(text).leftJustified(size, 0, true).constData(), size);
}

tagETextStyle ReadStyle(QDataStream& stream)
{
    tagETextStyle style;
    style.name = ReadField(stream, NameField);
    ForEachNumber(style.font, [&](auto& number) { stream >> number; });
    style.font.SetFaceName(ReadField(stream, sizeof style.font.faceName));
    stream >> style.colour >> style.frame;
    return style;
}

void WriteStyle(QDataStream& stream, const tagETextStyle& style)
{
    WriteField(stream, CETextStyleLib::CutName(style.name), NameField);
    ForEachNumber(style.font, [&](auto number) { stream << number; });
    WriteField(stream, style.font.faceName, sizeof style.font.faceName);
    stream << style.colour << style.frame;
}

QString FreeNameBeside(const QString& path)
{
    for (int number = 1;; ++number) {
        if (const QString name = path + QStringLiteral(".old%1").arg(number); !QFileInfo::exists(name))
            return name;
    }
}

} // namespace

CETextStyleLib::CETextStyleLib()
{
    // Drops whatever the base class put there, since this list has no standard styles.
    styles.clear();
    if (QFileInfo::exists(GetPath().ToQString()))
        fileIsForeign = !Read(GetPath());
    else
        Read(AppFolderFilePath(FileName));
}

CString CETextStyleLib::GetPath() { return AppDataFilePath(FileName); }

bool CETextStyleLib::Read(const CString& path)
{
    QFile file(path.ToQString());
    if (!file.open(QIODevice::ReadOnly) || file.read(sizeof Header) != QByteArray(Header, sizeof Header))
        return false;
    QDataStream stream(&file);
    stream.setByteOrder(QDataStream::LittleEndian);
    // Fewer bytes than a record at the end are left unread, and that does not count as failure.
    while (file.bytesAvailable() >= RecordSize && stream.status() == QDataStream::Ok)
        styles.push_back(ReadStyle(stream));
    return stream.status() == QDataStream::Ok;
}

bool CETextStyleLib::Save()
{
    const QString path = GetPath().ToQString();
    QSaveFile file(path);
    if (!QFileInfo(path).dir().mkpath(QStringLiteral(".")) || !file.open(QIODevice::WriteOnly))
        return false;
    QDataStream stream(&file);
    stream.setByteOrder(QDataStream::LittleEndian);
    stream.writeRawData(Header, sizeof Header);
    for (const tagETextStyle& style : styles)
        WriteStyle(stream, style);
    // The foreign file is moved only after the new records are written and flushed; a failure
    // before that leaves it in place. QSaveFile puts the new file under the real name at commit.
    if (stream.status() != QDataStream::Ok || !file.flush() ||
        (fileIsForeign && !QFile::rename(path, FreeNameBeside(path))))
        return false;
    fileIsForeign = false;
    return file.flush() && file.commit();
}

int CETextStyleLib::FindByName(const CString& name) const
{
    // Stored names are cut, so a longer one must be cut before it can match. Names alike in the
    // part that is kept mean the same style.
    const CString stored = CutName(name);
    const auto found =
        std::find_if(styles.begin(), styles.end(), [&](const tagETextStyle& style) { return style.name == stored; });
    return found == styles.end() ? -1 : int(found - styles.begin());
}

void CETextStyleLib::Put(const tagETextStyle& style)
{
    const int index = FindByName(style.name);
    tagETextStyle& stored = index < 0 ? styles.emplace_back() : styles[size_t(index)];
    stored = style;
    stored.name = CutName(style.name);
}

CString CETextStyleLib::CutName(const CString& name)
{
    const char* bytes = name;
    int length = std::min(name.GetLength(), LongestName);
    // Steps back while the first byte left out continues a UTF-8 character. After 62 plain bytes,
    // a character of two bytes would be split at 63, so the length becomes 62.
    while (length > 0 && (bytes[length] & 0xC0) == 0x80)
        --length;
    return CString(bytes, length);
}

} // namespace vx
