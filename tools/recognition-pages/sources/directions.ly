% What stands around a melody in letters and digits, and holds shapes like those of notes and their marks.
\include "common.ily"
\paper { ragged-last-bottom = ##t }

melody = \relative c'' {
  \tempo 4 = 120 c4 d e f | g2_\markup \italic "rit." e | a,4 b c a | g2 g_\markup \italic "Fine" | \break
  \tempo 2 = 60 \mark \markup \box "A" c4 d e f | g2_\markup \italic "a tempo" e | \mark \markup \box "D" a,4 b c a | g1 | \break
  \tempo "Allegro" 4. = 88 c4-1 d-2 e-1 f-2 | g2-2 e-2 | a,4-3 b-2 c-1 a-3 | g2-1 g-3_\markup \italic "D.C. al Fine" | \break
  \tempo 8 = 96 f'4 d a2 | \tempo 2. = 54 a'2 f | \mark \markup \box "E" \tempo 4 = 72 a,4 b c a | g1 | \break
}
\score { <<
  \new ChordNames \chordmode { s1*4 a2 a:7 a1:m d2 a g1 | s1*4 }
  \new Staff \melody
>> }
