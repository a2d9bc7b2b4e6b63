% What was misread in other people's music: a clef with an 8, triplets without their 3, chords of thirds and quarter rests
% behind barlines, a double sharp, dots under ties, and tremolos.
#(set-global-staff-size 20)
\include "common.ily"
\score { \new StaffGroup <<
  \new Staff \relative c' { \clef "treble_8" \key g \major \omit TupletNumber \omit TupletBracket
    g4 a b c | r4 d e fisis | \tuplet 3/2 4 { g8 fis e d c b } a2 | \tuplet 3/2 4 { r8 b c } d4 e2 \break
    \tuplet 6/4 { g,16 a b c d e } d4 c b | a4.~ a8 g2 | g1 | g1 \bar "|." }
  \new Staff \relative c'' { \key g \major
    <b d>8 <c e> <b d> <c e> <b d>2 | r4 <a c> <g b>2 | <c e>16 <b d> <c e> <b d> <c e>4 r2 | g2:8 a2:8 \break
    <g b>4.~ <g b>8 r2 | r4 b c d | b1 | b1 } >> }
