% Every time signature that is read: at the start of a line, inside it, and announced at its end.
#(set-global-staff-size 18)
\include "common.ily"
three = #(define-music-function (a b c) (fraction? fraction? fraction?) #{
  \shownTime #a s1 \shownTime #b s1*2 \shownTime #c s1 \break #})
\score { \new Staff << \tune 76 6 4 52 { \key d \major \three 4/4 2/2 3/4 \three 2/2 6/8 4/4 \numericTimeSignature
  \three 2/1 4/1 1/2 \three 2/2 3/2 4/2 \three 2/4 3/4 4/4 \three 5/4 6/4 7/4 \three 3/8 5/8 6/8 \three 7/8 9/8 12/8
  \three 4/4 3/8 2/4 \three 12/8 2/2 5/4 \three 3/4 7/8 3/2 \three 6/8 9/8 6/4 \three 9/8 4/2 3/4 \bar "|." } >> }
