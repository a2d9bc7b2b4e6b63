% Four staves of 5.5 mm with barlines through all of them.
#(set-global-staff-size 15.5)
\include "common.ily"
\score { << \new StaffGroup << \treble 17 20 \treble 18 20 \alto 19 20 \bass 20 20 >> \new Devnull \everyBarline >> }
