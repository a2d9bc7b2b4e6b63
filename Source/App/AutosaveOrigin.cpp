/*
 * Stores beside an autosaved score which document it came from, and reads that back without
 * loading the score. Write appends one record with four fields; Read takes only the tail of the
 * file, finds the record there and reads the fields in the same order. WasSavedAfter then compares
 * the document's own file with the autosave.
 */
#include "App/AutosaveOrigin.h"

#include "Framework/IO/EnfInStream.h"
#include "Framework/IO/EnfOutStream.h"
#include "Score/Files/RecordTags.h"

#include <QDateTime>
#include <QFile>
#include <QFileInfo>
#include <QtEndian>

#include <algorithm>

namespace vx {

namespace {

constexpr RecordTag OriginTag = MakeTag("orig");
constexpr int LongestRecord = 0xFFFF;
constexpr int LengthOffset = 4; // behind the tag

/// The last record of a file, when it is the origin's: its length then reaches exactly to the end.
QByteArray FindRecord(const QByteArray& end)
{
    // The letters "orig" may also occur in a path or title, so the search goes backwards until the
    // length fits. In a tail of 1000 bytes, a find at 960 counts only if its length field says 40,
    // with tag and length included. At position 0 the search must stop, because lastIndexOf takes
    // -1 as the last character.
    for (int at = end.lastIndexOf("orig"); at >= 0; at = at > 0 ? end.lastIndexOf("orig", at - 1) : -1) {
        const int size = end.size() - at;
        if (size >= LengthOffset + int(sizeof(uint16_t)) &&
            qFromBigEndian<uint16_t>(end.constData() + at + LengthOffset) == size)
            return end.mid(at);
    }
    return {};
}

} // namespace

void AutosaveOrigin::Write(CEnfOutStream& score) const
{
    score.BeginRecord(OriginTag, 0);
    score.WriteString(path);
    score.WriteString(title);
    score.Write<bool>(isProposed);
    score.WriteString(playersTitle);
    score.EndRecord();
}

AutosaveOrigin AutosaveOrigin::Read(const CString& autosavePath)
{
    QFile file(autosavePath.ToQString());
    // The length has 16 bits, so a record that ends the file begins within its last 65535 bytes. A
    // shorter file is read from its start.
    if (!file.open(QIODevice::ReadOnly) || !file.seek(std::max<qint64>(file.size() - LongestRecord, 0)))
        return {};
    const QByteArray record = FindRecord(file.readAll());
    CEnfOutStream copy;
    copy.WriteRaw(record.constData(), size_t(record.size()));
    CEnfInStream stream(copy);
    CEnfInStream::Record head;
    AutosaveOrigin origin;
    if (stream.BeginRecord(head)) {
        origin.path = stream.ReadString();
        origin.title = stream.ReadString();
        origin.isProposed = stream.Read<bool>(); // earlier versions end before this or the next one
        origin.playersTitle = stream.ReadString();
    }
    return origin;
}

bool AutosaveOrigin::WasSavedAfter(const CString& autosavePath) const
{
    const QFileInfo own(path.ToQString());
    return !path.IsEmpty() && !isProposed && own.exists() &&
           own.lastModified() > QFileInfo(autosavePath.ToQString()).lastModified();
}

} // namespace vx
