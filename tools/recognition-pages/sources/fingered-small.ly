% Small fingerings of a cello, with open strings; the circles of harmonics are no 0.
#(set-global-staff-size 16)
\include "common.ily"
\paper { indent = 0 ragged-bottom = ##t }
\relative c { \clef bass \key d \major \time 4/4
  d4-0 e-1 fis-3 g-4 | a-0 b-1 cis-3 d-4 | e-1 d-0 cis-2 b\flageolet | \break
  a-0 g-3 fis-2 e-1 | d-0 fis-4 a\flageolet d-2 | cis-3 a-0 g-2 e-1 | \break
  fis-3 d-0 a'-4 fis-2 | g-3 b-1 e\flageolet cis-4 | d1-2 | \bar "|." \break }
