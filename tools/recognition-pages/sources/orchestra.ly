% One system of 24 staves of 4 mm in groups.
#(set-global-staff-size 11.5)
\include "common.ily"
four = #(define-music-function (seed) (integer?) #{
  \new StaffGroup << \treble #seed 6 \treble #(+ seed 1) 6 \alto #(+ seed 2) 6 \bass #(+ seed 3) 6 >> #})
\score { << \four 21 \four 25 \four 29 \treble 33 6 \bass 34 6 \piano 35 6 \four 37 \four 41
  \new Devnull { s1*2 \bar "||" s1 \bar ".|:" s1*2 \bar ":|." s1 \bar "|." } >> }
