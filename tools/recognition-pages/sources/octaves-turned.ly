% Octave lines that begin right behind a barline, and below the last staff, where the hook is turned away from the notes.
#(set-global-staff-size 20)
\include "common.ily"
\score { \new PianoStaff <<
  \new Staff \relative c'' { f8 d f e a2 | \ottava #1 f'2. e4 | c4 a a2 \ottava #0 | e4. d8 e2 | \break
    e4 g e2 | \ottava #1 d'2. a4 \ottava #0 | e2. g4 | c,4. f8 g2 | \break }
  \new Staff \relative c { \clef bass a4 bes8 g bes4 a | bes4 e, f2 | bes4. a8 e2 |
    \once \override Staff.OttavaBracket.edge-height = #'(0 . -0.8) \ottava #-1 bes4. c8 d2 \ottava #0 |
    a'4 f bes r | bes8 c d d d2 | g,4 a8 c a4 d | g,4 f bes r }
>> }
