% The C clef on the lowest line, and the one above it.
#(set-global-staff-size 18)
\include "common.ily"
\paper { indent = 0 ragged-bottom = ##t ragged-right = ##t }
\relative c' { \clef soprano \key bes \major \time 4/4 f4 g a bes | <f a>2 c'4 es | \clef treble bes4 c d c | \clef mezzosoprano c1 \bar "|." }
