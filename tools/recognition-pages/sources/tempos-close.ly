% Metronome marks that a letter in its frame touches, or that stand above each other, and a tempo whose first letter
% stands close above the time.
\include "common.ily"
#(set-global-staff-size 17)

circled = #(define-music-function (text) (markup?) #{ \mark \markup \circle #text #})
boxed = #(define-music-function (text) (markup?) #{ \mark \markup \box #text #})
\score { \new Staff \relative c { \clef bass \key es \major \time 3/4
  \tempo "Lento" 4 = 48 g'8 es as,4 d | \tempo "Con moto" 4 = 108 c2. | \boxed "C" \tempo 4 = 92 bes4 r c | \break
  \circled "6" \tempo 4. = 96 c d g | \tempo 4 = 112-120 f2 bes4 | \circled "7" \tempo "Vivace" 4 = 168 bes, d f | \break
  \boxed "B" \tempo 8 = 144 d2. | c2. | \circled "8" \tempo 2. = 40 bes2. | \break
  c2. | \tempo "Adagio molto" 8 = 78 es'4 d2 | \boxed "K" \tempo 4. = 89 a16 g a bes bes4. f8 |
  \repeat unfold 4 { bes8 c16 d es8 d c16 bes a g } | \break
} }
