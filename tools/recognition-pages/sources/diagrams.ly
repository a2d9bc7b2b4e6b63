% Chord diagrams with their names, rests of several bars, and a pedal line.
#(set-global-staff-size 20)
\include "common.ily"
\paper { ragged-last-bottom = ##t system-system-spacing.padding = 8 indent = 0 }

diagram = #(define-music-function (name frets) (string? string?) #{
  ^\markup \center-column { #name \override #'(size . 1.1) \fret-diagram-terse #frets } #})
\score { \new Staff \relative c'' {
  \override TextScript.staff-padding = 1.5 \override MultiMeasureRest.expand-limit = 1 \compressEmptyMeasures
  g2\diagram "C" "x;3;2;o;1;o;" a | b\diagram "G" "3;2;o;o;o;3;" g | a\diagram "Am" "x;o;2;2;1;o;" b |
  a\diagram "F" "1-(;3;3;2;1;1-);" f | fis\diagram "D7" "x;x;o;2;1;2;" a | g\diagram "E" "o;2;2;1;o;o;" b | \break
  c1 | R1*2 | b1 | R1*7 | a1 | R1*16 | \break
  \set Staff.pedalSustainStyle = #'bracket
  c4 b a b | c\sustainOn d e d | c\sustainOff\sustainOn b c d | e\sustainOff\sustainOn d c b | c2\sustainOff c \bar "|."
} }
