% Single staves of 7 mm with every kind of barline; the first line is indented.
#(set-global-staff-size 20)
\include "common.ily"
\score { << \treble 1 60 \new Devnull { \everyBarline \everyBarline \everyBarline } >> \layout { indent = 30 } }
