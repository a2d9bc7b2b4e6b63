% One system of 24 staves of 4 mm in groups.
#(set-global-staff-size 11.5)
\include "common.ily"
four = #(define-music-function (seed) (integer?) #{
  \new StaffGroup << \treble #seed 9 \treble #(+ seed 1) 9 \alto #(+ seed 2) 9 \bass #(+ seed 3) 9 >> #})
\score { << \four 21 \four 25 \four 29 \treble 33 9 \bass 34 9 \piano 35 9 \four 37 \four 41
  \new Devnull { s1*2 \bar "||" s1*2 \bar ".|:" s1*3 \bar ":|." s1*2 \bar "|." } >> }
