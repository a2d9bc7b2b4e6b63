% Rests of four and five flags, each with such a note beside it.
#(set-global-staff-size 20)
\include "common.ily"
\paper { indent = 0 ragged-bottom = ##t }
\relative c'' { \time 2/4 r64 g a b c16 r8 g4 | r128 g a b c32 r16 r8 g4 \bar "|." }
