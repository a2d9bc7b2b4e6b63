% Single staves of 4 mm.
#(set-global-staff-size 11.5)
\include "common.ily"
\score { << \treble 2 100 \new Devnull { \everyBarline \lines 6 10 \everyBarline } >> }
