#pragma once

namespace vx {

class ScoreContext;
class ScoreRuler;

// The markers on the rulers of a view. Positions are layout units from the corner of the page.

void UpdateRulerMarkers(const ScoreContext& context, ScoreRuler& vertical, ScoreRuler& horizontal);
void ApplyRulerDrag(ScoreContext& context, int markerId, int position);

} // namespace vx
