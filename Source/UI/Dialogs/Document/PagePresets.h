#pragma once

#include "Score/Layout/PageFormat.h"

#include <QString>

#include <vector>

namespace vx {

/// The named page formats from which the user chooses, the built-in ones first. They are kept in one file for all
/// documents.
class PagePresets
{
public:
    static constexpr size_t Capacity = 255; ///< The file counts them in one byte.

    explicit PagePresets(QString filePath = GetUsersFile()) : path(std::move(filePath)) {}
    static QString GetUsersFile();

    std::vector<PageFormat> formats;

    /// Takes what is whole in the file. The built-in formats stand in for what is missing.
    void Load();
    /// Returns false when the file could not be replaced; it is then as it was. A file that Load found damaged is kept
    /// under another name.
    bool Save();

private:
    bool ReadFile();

    QString path;
    bool isFileDamaged = false;
};

} // namespace vx
