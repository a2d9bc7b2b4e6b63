% Signs that stand close to others or far from their notes: dots beside accidentals and beside the next head, ornaments
% high above low notes, small notes without a flag, and a few fingers, whose feet are no tenutos.
#(set-global-staff-size 20)
\include "common.ily"
\paper { indent = 0 }
\relative c'' { \key bes \major \time 3/4
  g'8( f) e-. f-. d-. c-. | f8( es d) c-. bes-. a-. | f'8 es-. d-. c-. bes-. a-. | c8( b) c-. a-. e'-. d-. | \break
  { \override Script.padding = #2 } d4\prall c\prall es\mordent | bes4\mordent c\prall d\prall | \revert Script.padding
  f,,4-4 g-1 a-2 |
  \appoggiatura d4 c2 r4 | \appoggiatura bes4 a2 r4 | \break }
