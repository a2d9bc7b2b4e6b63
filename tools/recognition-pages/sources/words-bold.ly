% Directions in a bold face: where the ink has run, the letters of some touch each other and look like small notes.
#(set-global-staff-size 17)
\include "common.ily"
\paper { indent = 0 ragged-bottom = ##t }
says = #(define-music-function (words) (markup?)
  #{ c''4^\markup \override #'(font-name . "FreeSerif Bold") \fontsize #2 #words g' e'' c'' | g'1 | #})
\score { \new Staff { \says "Instrument change" \says "changes hands with the others" \says "the high thumb"
  \says "rhythm changed" \says "nach dem Schluss" \says "through the chorus" \break
  \says "both hands together" \says "harmonics" \says "Instrument change" \says "much hushed" \says "change to flute"
  \says "Hn. change" \bar "|." } }
