% Every key with a time signature behind it, and a letter in a frame close above both.
#(set-global-staff-size 18)
\include "common.ily"
line = #(define-music-function (fifths letter time) (integer? string? fraction?) #{
  \key #(ly:make-pitch 0 (modulo (* 4 fifths) 7) (/ (floor (/ (+ fifths 1) 7)) 2)) \major
  \shownTime #time \mark \markup \bold \box #letter s1*4 \break #})
\score { \new Staff \with { printKeyCancellation = ##f explicitKeySignatureVisibility = #begin-of-line-visible
                            \override TimeSignature.break-visibility = #begin-of-line-visible } << \tune 64 6 0 60 {
  \numericTimeSignature
  \line -7 "A" 2/4 \line 1 "N" 6/8 \line -1 "12" 4/4 \line 4 "Z" 2/2 \line -3 "AA" 3/4 \line 2 "M" 9/8 \line 0 "I" 5/4
  \line 7 "K" 7/8 \line -2 "C" 3/8 \line 3 "H" 2/4 \line -6 "5" 12/8 \line 5 "R" 3/2 \line -4 "Q" 6/4 \line 6 "W" 4/4
  \line -5 "E" 3/4 } >> }
