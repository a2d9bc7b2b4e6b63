#pragma once

#include "Score/Instruments/DrumSetMap.h"
#include "UI/Dialogs/Staves/TemplateFiles.h"

namespace vx {

/// The percussion maps that the user has saved. Until there is a file, there is one: the usual map.
///
/// The file has three numbers (its version, 5 and 25), and then for each map its name and its 125 keys, each of them a
/// single byte.
class DrumSetTemplates
{
public:
    // The keys of General MIDI's percussion
    static constexpr int FirstKey = 35;
    static constexpr int LastKey = 81;

    void Load();
    /// Adds or replaces a map in the file as that is by now. False when it could not be written.
    bool Save(const CString& name, const DrumSetMap& map);

    const std::map<CString, DrumSetMap>& GetMaps() const { return maps; }
    CString FindNameOf(const DrumSetMap& map) const; ///< The first by name; empty when there is none.
    const QString& GetPath() const { return file.GetPath(); }

private:
    bool ReadDrumSetTemplates(TemplateReader reader);
    DrumSetMap ReadMap(TemplateReader& reader);
    bool WriteDrumSetTemplates();

    TemplateFile file{"drumset_templates.dat"};
    std::map<CString, DrumSetMap> maps;
};

} // namespace vx
