/*
 * Renames first, so that the new file is written only once the old one has left its name.
 */
#include "Framework/IO/DamagedFile.h"

#include <QFile>

namespace vx {

bool ReplaceDamagedFile(const QString& path, const std::function<bool()>& writeNewFile)
{
    if (!QFile::exists(path))
        return writeNewFile();
    QString aside = path + QStringLiteral(".damaged");
    // Copies put aside earlier are kept: the names go on with .damaged2, .damaged3, up to a free
    // one.
    for (int number = 2; QFile::exists(aside); ++number)
        aside = path + QStringLiteral(".damaged") + QString::number(number);
    if (!QFile::rename(path, aside))
        return false;
    if (writeNewFile())
        return true;
    QFile::rename(aside, path);
    return false;
}

} // namespace vx
