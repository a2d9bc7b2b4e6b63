% Flags that almost touch the next note, and stems close to their barline.
#(set-global-staff-size 19)
\include "common.ily"
\paper { indent = 0 }
\relative c'' { \omit Staff.TimeSignature \repeat unfold 2 { b4. a8 b2 | g4. f8 g2 | c4. b8 c2 | b4. a8 b2 | a4. g8 a2 | b4. c8 b2 | a4. b8 a2 | g4. a8 b2 } }
