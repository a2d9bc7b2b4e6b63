% Chords close behind the numbers of endings, and letters that look like marks of the notes below or above them: the A
% like a strong accent, the G like a tenuto, the full stops of "D.C." like a staccato. A note's dot lies under a flat.
#(set-global-staff-size 20)
\include "common.ily"
\paper { indent = 0 ragged-bottom = ##t }
tune = \relative c'' { \key g \major \time 2/4
  \repeat volta 2 { g4 fis | b4. a8 | d4. e8 } \alternative { { b4 r } { e4. c8 } } | d4 b | \break
  \repeat volta 2 { c8 a fis4 | b2 } \alternative { { g8 b d4 } { d2 } } | a4 e | d' c | \break
  d'4. c8 | a4 g | a,4 cis | b a | e2_\markup \translate #'(-2.6 . 0) \italic "D.C. al Fine" | \bar "|." \break }
\score { << \new ChordNames { \set chordChanges = ##f
  \chordmode { g2 | s | s | s | a:m | s | s | a:m | a | a:m | g | bes:m | bes:m | a | a | g | s } } \new Staff \tune >> \layout { } }
