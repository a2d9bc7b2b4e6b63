/*
 * Decides by the user's page setting whether the rhythm beside a tablature is drawn, and marks the
 * caller's flags when that setting is off.
 */
#include "Score/Drawing/TablatureRhythm.h"

#include "Framework/IO/PropertiesOwner.h"
#include "Score/Drawing/DrawFlags.h"
#include "Score/Drawing/ScoreDrawContext.h"
#include "Score/ProgramSettings.h"

namespace vx {

bool ShowsTablatureRhythm(const ScoreDrawContext& context, uint32_t& drawFlags)
{
    if (ProgramSettings().GetPageBool(app_setting::PrintTablatureNoteValues))
        return true;
    // Set even when the answer is false, so the caller's flags are changed either way.
    drawFlags |= DrawHidden;
    return !context.IsNotScreen() && (drawFlags & DrawActive) != 0;
}

} // namespace vx
