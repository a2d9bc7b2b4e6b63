% Chord names with the signs of the music font, letters that are joined, short directions, and a last word by itself.
#(set-global-staff-size 20)
\include "common.ily"
\paper { indent = 0 ragged-last-bottom = ##t ragged-last = ##f }
\header { title = "The Cliffs of Fluffy Fields" composer = "Arr. J. Griffiths" }

names = \chordmode { bes2 es:7 fis:m as:maj7 | cis1:m7 | es1/g | \break f1 | des2 bes:m7 | g1:7.9- | c1 | \break f1 }
melody = \relative c'' {
  g4^\markup \bold "Andante con moto" a b c | c b a b | c b a2 | a4 f a c | \break
  g4 b b e | c^\markup \italic "L.H." a f f | bes4 d c^\markup \italic "molto rit." bes | b4 c d c | \break
  c1 \bar "|."
}
first = \lyricmode { Off to the fif -- ty of -- fi -- cers' af -- fairs, flow -- ers and
  fluf -- fy white flocks on the cliff, auld lang syne, we'll be safe -- ly back a -- gain at home. }
\score { <<
  \new ChordNames { \set majorSevenSymbol = \markup "maj7" \names }
  \new Staff \new Voice = "voice" \melody
  \new Lyrics \lyricsto "voice" \first >>
  \layout { \context { \Lyrics \override LyricSpace.minimum-distance = 1.2 } } }
