/*
 * Reads and writes text files of templates, in which a name takes up a single word. TemplateReader
 * moves one cursor forward through the text, so its calls have to follow the order in which the
 * items were written. TemplateFile keeps a damage flag beside the path: Read sets it anew, and
 * Write goes by it to choose between a plain save and ReplaceDamagedFile.
 */
#include "UI/Dialogs/Staves/TemplateFiles.h"

#include "Framework/IO/DamagedFile.h"
#include "Framework/IO/Folders.h"

#include <QDir>
#include <QFileInfo>
#include <QSaveFile>

#include <algorithm>

namespace vx {

namespace {

bool SeparatesItems(char byte) { return byte == ' ' || (byte >= '\t' && byte <= '\r'); }

CString NameOfToken(QByteArray token) { return QString::fromUtf8(token.replace('_', ' ')); }

} // namespace

bool TemplateReader::SkipSpace()
{
    while (next < text.size() && SeparatesItems(text[next]))
        ++next;
    return next < text.size();
}

// Empty at the end of the text. ReadNumber relies on this, as toInt refuses an empty word; a word
// that is no number is used up all the same.
QByteArray TemplateReader::ReadWord()
{
    SkipSpace();
    const int start = next;
    while (next < text.size() && !SeparatesItems(text[next]))
        ++next;
    return text.mid(start, next - start);
}

std::optional<CString> TemplateReader::ReadName()
{
    return SkipSpace() ? std::optional(NameOfToken(ReadWord())) : std::nullopt;
}

std::optional<int> TemplateReader::ReadNumber()
{
    bool isNumber = false;
    const int number = ReadWord().toInt(&isNumber);
    return isNumber ? std::optional(number) : std::nullopt;
}

std::optional<uint8_t> TemplateReader::ReadByte()
{
    // The cursor moves by one byte only, so the next item may follow without a space.
    return SkipSpace() ? std::optional(uint8_t(text[next++])) : std::nullopt;
}

TemplateFile::TemplateFile(const char* fileName) : path(AppDataFilePath(fileName).ToQString()) {}

std::optional<QByteArray> TemplateFile::Read()
{
    QFile file(path);
    const bool isOpen = file.open(QIODevice::ReadOnly);
    const QByteArray text = isOpen ? file.readAll() : QByteArray();
    // A missing file also fails to open, but there is nothing in it to keep.
    isDamaged = file.exists() && file.error() != QFile::NoError;
    return isOpen ? std::optional(text) : std::nullopt;
}

bool TemplateFile::Write(const QByteArray& text)
{
    const auto write = [&] {
        QSaveFile file(path);
        return file.open(QIODevice::WriteOnly) && file.write(text) == text.size() && file.flush() && file.commit();
    };
    QFileInfo(path).dir().mkpath(QStringLiteral("."));
    if (!isDamaged)
        return write();
    isDamaged = !ReplaceDamagedFile(path, write);
    return !isDamaged;
}

QByteArray TemplateFile::TokenOf(const CString& name)
{
    QByteArray token(name);
    std::replace_if(token.begin(), token.end(), &SeparatesItems, '_');
    return token;
}

// "Flute_1" comes back as "Flute 1", since underscores are not escaped.
CString TemplateFile::AsReadBack(const CString& name) { return NameOfToken(TokenOf(name)); }

} // namespace vx
