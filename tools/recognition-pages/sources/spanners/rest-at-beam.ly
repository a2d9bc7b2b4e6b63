% Rests whose hooks point at the ends of beams.
#(set-global-staff-size 18)
\include "spanners.ily"
#(set-default-paper-size "a5landscape")
\paper { line-width = 108\mm system-system-spacing.basic-distance = 10 }
\score { \new Staff { \time 2/4 c''8-. d''-. r4 | r4 g'8-. e'-. | b8-. b-. r4 | b8-. c'-. r4 | d'8-. e'-. r4 | b'8-. g'-. r4 \break
  c''8-. a'-. r4 | r4 g'8-. b'-. | g'8-. a'-. r4 | r4 b'8-. a'-. | b'8-. a'-. r4 | a'8-. f'-. r4 } \layout { indent = 0 ragged-right = ##f } }
