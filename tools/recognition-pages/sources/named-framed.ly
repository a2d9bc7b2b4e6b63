% Rehearsal letters in frames, close to the names of chords and of the player.
#(set-global-staff-size 16)
\include "common.ily"
\paper { indent = 18\mm ragged-last-bottom = ##t }

\score { <<
  \new ChordNames \chordmode { a2 a:m7 d:m7 c es:7 fis:m e:7 g:7 e:m7 d:maj7 d:7 g g:maj7 f aes f:m }
  \new Staff \with { instrumentName = "Tenor Sax" } \relative c'' { \time 4/4 \numericTimeSignature
    \set Score.rehearsalMarkFormatter = #format-mark-box-alphabet
    \mark #1 d2 b | c( a4 d) | \mark \markup \box G e2 f | d f4 e | \break
    \mark \markup \box N c2 d | b c4 e | \mark \markup \box E d2 e | c d4 f | \break }
>> }
