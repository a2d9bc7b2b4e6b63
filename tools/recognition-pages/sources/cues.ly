% Another player's notes in small print, before the player's own.
\include "common.ily"
cue = #(define-music-function (music) (ly:music?) #{ \magnifyMusic #0.65 #music #})
\score { \new Staff { \clef bass
  \cue { c8 a, e d g,4 c } c8 a, d b, c2 | \cue { b,4 a,8 g, a,4 b, } e4 c8 d g4 e | \break
  \cue { d8 e f g e4 d } \acciaccatura e8 d4 c8 e c2 | \cue { g,8 b, d b, c2 } g4 e c2 \bar "|." } }
