% Accents of both hands between their staves, and jumps that are written under the first note of a bar.
\include "common.ily"
\paper { ragged-last-bottom = ##t }

upper = \relative c'' {
  f,4_> a_> d_> f^> | d,4_> f_> a2_> | g8_> a b_> c d2 | e1^>_\markup \italic "Fine" | \break
  <f, a>4_> <e g>_> a2 | c'4^> b^> a_> g_> | d2_> f_> | c1_>_\markup \italic "D.C. al Fine" | \break
  \fixed c' { <a c' e'>2. r4 | <b d'>4 r <c' e'>2 | <d' f'>4 <b d'> <c' f'>2 | <c' e'>1 | \break }
}
lower = \relative c { \clef bass
  f4^> e^> d2 | d2^> f^> | b,4_> d^> g^> f | c1 |
  a'4^> g^> e2^> | f8^> a c^> a f2 | d^> b'^> | c,1_> |
  \fixed c { <a, e c'>2.^> r4 | <g b d'>4^> r <g c' e'>2^> | <b d' f'>4^> <g b d'>^> <a c' f'>2^> | c1 | }
}
\score { \new PianoStaff << \new Staff \upper \new Staff \lower >> }
