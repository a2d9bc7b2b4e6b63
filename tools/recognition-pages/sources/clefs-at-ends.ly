% The small C clef that announces the next line's stands where a repeat sign would have its dots.
\include "common.ily"
\paper { indent = 0 ragged-bottom = ##t }
\relative c' { c4 d e f \clef alto \bar "|." \break c d e f | \clef bass c,1 \clef alto \bar "|." \break c'1 \bar "|." }
