% A short trill, fingers beside an accidental, and chords whose two heads are the same note.
\include "common.ily"
\paper { indent = 0 ragged-last-bottom = ##t }

\score { \new Staff \relative c'' { \time 6/8
  e4.\startTrillSpan a8\stopTrillSpan g e | a,-1 b-2 cis-3 d-4 e-0 fis-1 | <cis cis>4. <fis, fis> \bar "|."
} }
