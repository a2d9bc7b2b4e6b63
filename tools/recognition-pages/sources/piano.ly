% Systems of two staves of 7 mm with every kind of barline.
#(set-global-staff-size 20)
\include "common.ily"
\score { << \piano 4 30 \new Devnull { \lines 2 5 \everyBarline } >> }
