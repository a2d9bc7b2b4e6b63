% Four staves of 5 mm in a bracket, each with barlines of its own.
#(set-global-staff-size 14)
\include "common.ily"
\score { << \new ChoirStaff << \treble 13 20 \treble 14 20 \alto 15 20 \bass 16 20 >> \new Devnull \everyBarline >> }
