% Arpeggios before close chords, which make clefs, rests and sharps of them for whoever sees only a part.
\include "common.ily"
\paper { ragged-last-bottom = ##t }

upper = \relative c'' {
  <g b d>2\arpeggio <a c e>\arpeggio | <f a c>4\arpeggio r <b d g>2\arpeggio | <g c e>1\arpeggio | <a cis e>2\arpeggio r | \break
  <b dis fis>2\arpeggio r4 b | <e, g b e>2\arpeggio <f a d>\arpeggio | <c e g>\arpeggio <d f a>4\arpeggio r | <b' e gis>1\arpeggio | \break
  <a c f>2\arpeggio <g b f'>\arpeggio | <c e g>2.\arpeggio r4 | <a c e>4\arpeggio <g b d>\arpeggio <f a c>\arpeggio <e g b>\arpeggio |
  <g c e>1\arpeggio | \break
}
lower = \relative c { \clef bass
  g2 a | d g | c,1 | <a e'>2\arpeggio r | <b fis' b>2\arpeggio r | c d | <c e g>\arpeggio <d f a>\arpeggio | <e gis b>1\arpeggio |
  <f a c>2\arpeggio <g, d' b'>\arpeggio | <e' g c>2.\arpeggio r4 | a g f e | c1
}
\score { \new PianoStaff << \new Staff \upper \new Staff \lower >> }
