% A slur over a line's end looks like a tie where it leads from a flat of the key to a natural on the same line.
#(set-global-staff-size 16)
\include "common.ily"
\paper { indent = 0 ragged-bottom = ##t ragged-right = ##t }
\relative c'' { \key bes \major \time 3/4 d4 f es | es2.( | \break e2.) | f4 g2~ | \break g2. \bar "|." }
