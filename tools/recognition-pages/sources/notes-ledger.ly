% A solo far above and far below its staff.
#(set-global-staff-size 22)
\include "common.ily"
\score { << \new Staff { \key f \major \richTune 67 13 0 12 \richTune 68 0 0 12 } \new Devnull { \lines 8 3 } >> }
