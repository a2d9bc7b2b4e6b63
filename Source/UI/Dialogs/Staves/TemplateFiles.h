#pragma once

#include "Framework/Core/String.h"

#include <QByteArray>
#include <QString>

#include <map>
#include <optional>
#include <vector>

namespace vx {

/// Takes the text of a file of templates apart. Any white space separates its items.
class TemplateReader
{
public:
    explicit TemplateReader(QByteArray text) : text(std::move(text)) {}

    // These return nothing at the end of the text.
    std::optional<CString> ReadName(); ///< With spaces in place of its underscores.
    std::optional<int> ReadNumber();   ///< Nor for another word.
    std::optional<uint8_t> ReadByte();

private:
    QByteArray ReadWord();
    bool SkipSpace(); ///< False at the end.

    const QByteArray text;
    int next = 0;
};

/// A file in which the user keeps templates by their names.
class TemplateFile
{
public:
    explicit TemplateFile(const char* fileName);

    const QString& GetPath() const { return path; }
    std::optional<QByteArray> Read(); ///< Nothing when it is missing or cannot be read.
    /// Something in it has not been understood. It will be kept aside, not overwritten.
    void MarkDamaged() { isDamaged = true; }
    bool Write(const QByteArray& text); ///< After a failure the old file is as it was.

    static QByteArray TokenOf(const CString& name); ///< The name as one word.
    static CString AsReadBack(const CString& name);

private:
    QString path;
    bool isDamaged = false;
};

template <class Template>
std::vector<CString> NamesOf(const std::map<CString, Template>& templates)
{
    std::vector<CString> names;
    for (const auto& named : templates)
        names.push_back(named.first);
    return names;
}

} // namespace vx
