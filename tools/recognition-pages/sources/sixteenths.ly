% The numbers of such metres make thick lines beside the barline.
#(set-global-staff-size 20)
\include "common.ily"
\paper { indent = 0 ragged-bottom = ##t }
\relative c'' { \time 6/16 c8. d | \time 3/16 c8. | \time 9/16 c8. d e | \time 12/16 c4. d | \time 3/8 c4. \bar "|." }
