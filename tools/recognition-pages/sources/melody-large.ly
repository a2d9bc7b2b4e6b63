% Single staves of 9 mm.
#(set-global-staff-size 25.5)
\include "common.ily"
\score { << \bass 3 40 \new Devnull { \everyBarline \everyBarline } >> }
