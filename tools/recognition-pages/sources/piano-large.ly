% Systems of two staves of 9 mm.
#(set-global-staff-size 25.5)
\include "common.ily"
\score { << \piano 6 20 \new Devnull \everyBarline >> }
