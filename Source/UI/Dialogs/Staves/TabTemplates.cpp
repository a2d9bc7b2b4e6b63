/*
 * Merges two sources of named tunings into one table: the built-in resource is read first, then
 * the user's file, whose entries overwrite those of the same name. Save loads afresh, changes one
 * entry, writes only the user's part and loads again, so the table matches the file.
 */
#include "UI/Dialogs/Staves/TabTemplates.h"

#include <QFile>

/// Outside all namespaces, because the macro declares a global function.
static void RegisterBuiltInTunings() { Q_INIT_RESOURCE(Tunings); }

namespace vx {

void TabTemplates::Load()
{
    tunings.clear();
    RegisterBuiltInTunings();
    if (QFile builtIn(QStringLiteral(":/tab_templates.dat")); builtIn.open(QIODevice::ReadOnly))
        ReadTabTemplates(TemplateReader(builtIn.readAll()), true);
    if (const std::optional<QByteArray> text = file.Read(); text && !ReadTabTemplates(TemplateReader(*text), false))
        file.MarkDamaged();
}

// A missing number ends the reading at once, but tunings read before it stay. An entry with bad
// values is still read to its end, so that the next name is found.
bool TabTemplates::ReadTabTemplates(TemplateReader reader, bool areBuiltIn)
{
    bool isWhole = true;
    while (const std::optional<CString> name = reader.ReadName()) {
        const std::optional<int> count = reader.ReadNumber();
        if (!count)
            return false;
        bool isUsable = !name->IsEmpty() && *count >= 1 && *count <= MostStrings;
        TabTuning pitches;
        for (int string = 0; string < *count; ++string) {
            const std::optional<int> pitch = reader.ReadNumber();
            if (!pitch)
                return false;
            isUsable = isUsable && *pitch >= 0 && *pitch <= HighestPitch;
            // A pitch of 300 would wrap to 44 here, but isUsable is false by then and the tuning
            // is dropped.
            pitches.push_back(uint8_t(*pitch));
        }
        if (isUsable)
            tunings[*name] = {pitches, areBuiltIn};
        isWhole = isWhole && isUsable;
    }
    return isWhole;
}

bool TabTemplates::WriteTabTemplates()
{
    QByteArray text;
    for (const auto& [name, tuning] : tunings) {
        if (tuning.isBuiltIn)
            continue;
        text += TemplateFile::TokenOf(name) + ' ' + QByteArray::number(int(tuning.pitches.size()));
        for (const uint8_t pitch : tuning.pitches)
            text += ' ' + QByteArray::number(pitch);
        text += '\n';
    }
    return file.Write(text);
}

bool TabTemplates::Save(const CString& name, const TabTuning& tuning)
{
    Load();
    // isBuiltIn defaults to false, so a tuning saved under a built-in name is written to the
    // user's file too.
    tunings[TemplateFile::AsReadBack(name)] = {tuning};
    const bool saved = WriteTabTemplates();
    Load();
    return saved;
}

CString TabTemplates::FindNameOf(const TabTuning& tuning) const
{
    for (const auto& [name, stored] : tunings) {
        if (stored.pitches == tuning)
            return name;
    }
    return {};
}

} // namespace vx
