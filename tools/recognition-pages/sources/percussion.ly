% One-line staves among ordinary ones.
#(set-global-staff-size 17)
\include "common.ily"
drum = #(define-music-function (seed) (integer?) #{ \new RhythmicStaff \with { \consists Clef_engraver } { \clef percussion \tune #seed 0 0 20 } #})
\score { << \new StaffGroup << \treble 51 20 \drum 52 \drum 53 \bass 54 20 >> \new Devnull \everyBarline >> }
