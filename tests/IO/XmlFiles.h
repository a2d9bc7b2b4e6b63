/*
 * Gives a test fixture a temporary folder of its own, in which it can write files, name them and
 * read them back; QTemporaryDir removes the folder with the fixture.
 */
#pragma once

#include "Framework/Core/String.h"

#include <QFile>
#include <QTemporaryDir>

#include <stdexcept>
#include <string>

namespace vx {

/// A folder that goes with the test.
class XmlFiles
{
public:
    CString PathOf(const char* name) const { return folder.filePath(QString::fromUtf8(name)); }

    // A second call with the same name overwrites the first file.
    CString MakeFile(const std::string& text, const char* name = "in.xml") const
    {
        QFile file(PathOf(name).ToQString());
        if (!file.open(QIODevice::WriteOnly) || file.write(text.data(), static_cast<qint64>(text.size())) < 0)
            throw std::runtime_error("A file could not be made.");
        return PathOf(name);
    }

    static std::string Contents(const CString& path)
    {
        QFile file(path.ToQString());
        return file.open(QIODevice::ReadOnly) ? file.readAll().toStdString() : std::string();
    }

private:
    QTemporaryDir folder;
};

} // namespace vx
