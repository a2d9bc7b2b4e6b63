% Tablature of six and of four lines below ordinary staves.
#(set-global-staff-size 15)
\include "common.ily"
\score { << \new StaffGroup << \treble 55 20 \new TabStaff { \tune 55 2 0 20 }
    \new TabStaff \with { stringTunings = #bass-tuning } { \tune 56 -11 0 20 } >> \new Devnull \everyBarline >> }
