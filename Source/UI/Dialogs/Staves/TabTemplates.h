#pragma once

#include "UI/Dialogs/Staves/TemplateFiles.h"

namespace vx {

/// The MIDI keys of the open strings, as they are written, from the top line of the tablature down.
using TabTuning = std::vector<uint8_t>;

struct TabTemplate
{
    TabTuning pitches;
    bool isBuiltIn = false;
};

/// The tunings that come with the program, and those that the user has saved, which replace any of the same name.
/// Both files have a line for each: its name, the number of strings, and their pitches.
class TabTemplates
{
public:
    static constexpr int MostStrings = 20;
    static constexpr int HighestPitch = 127;

    void Load();
    /// Adds or replaces a tuning in the user's file as that is by now. False when it could not be written.
    bool Save(const CString& name, const TabTuning& tuning);

    const std::map<CString, TabTemplate>& GetTunings() const { return tunings; }
    CString FindNameOf(const TabTuning& tuning) const; ///< The first by name; empty when there is none.
    const QString& GetPath() const { return file.GetPath(); }

private:
    bool ReadTabTemplates(TemplateReader reader, bool areBuiltIn); ///< False when not all of it could be used.
    bool WriteTabTemplates();

    TemplateFile file{"tab_templates.dat"};
    std::map<CString, TabTemplate> tunings;
};

} // namespace vx
