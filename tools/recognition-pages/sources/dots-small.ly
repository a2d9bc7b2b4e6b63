% In small print the dots of recent engravers have only three or four pixels.
#(set-global-staff-size 13)
\include "common.ily"
\paper { indent = 0 ragged-bottom = ##t }
\relative c'' { \time 4/4 \override Script.font-size = #-3
  c4-. d-. e-. f-. | g,8-. a-. b-. c-. e,4-. f | a'-. g c,4.-. b8-. | a1 \bar "|." \break }
