% A system that is split for a coda, between two whole ones.
#(set-global-staff-size 20)
\include "common.ily"
\score { << \piano 57 10 \new Devnull \lines 2 5 >> \layout { order = 1 } }
\markup \pad-around #4 \line {
  \score { << \piano 59 2 \new Devnull { s1*2 \bar "||" } >> \layout { order = 2 indent = 0 line-width = 72 ragged-right = ##f } }
  \hspace #10
  \score { << \piano 61 2 >> \layout { order = 3 indent = 0 line-width = 76 ragged-right = ##f } } }
\score { << \piano 63 10 \new Devnull { \lines 2 5 \bar "|." } >> \layout { order = 4 indent = 0 } }
