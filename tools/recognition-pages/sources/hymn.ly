% Two staves in a bracket with words between them: the barlines cross no gap.
#(set-global-staff-size 16)
\include "common.ily"
\score { << \new ChoirStaff << \new Staff \new Voice = "voice" { \tune 11 6 1 30 } \new Lyrics \lyricsto "voice" \words \bass 12 30 >>
  \new Devnull { \lines 2 5 \everyBarline } >> }
