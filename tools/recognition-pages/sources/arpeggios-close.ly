% Wavy lines so close to their chords, or so short, that both are easily taken for something else: dotted triads, whose
% dots stand in a column, thirds with a single wave, and whole notes.
\include "common.ily"
\paper { ragged-last-bottom = ##t }

upper = \relative c' {
  \time 6/8 \key aes \major
  <g' c es>4.\arpeggio <d f aes>\arpeggio | <f aes c f>2.\arpeggio | <g bes es>4.\arpeggio <es g c>\arpeggio | <aes c es>2. | \break
  <f aes c>4.\arpeggio <es aes c>\arpeggio | <g des' es>4. <f bes des>\arpeggio | <c es aes>2.\arpeggio | <es aes c es>4. <des f aes>4.\arpeggio | \break
  \time 4/4 <es g c>4\arpeggio <g c es>\arpeggio <aes c>2\arpeggio | <f aes des>1\arpeggio | <bes des>2\arpeggio <g bes>\arpeggio | <es aes c>1 | \break
}
lower = \relative c { \clef bass \time 6/8 \key aes \major
  <c es>4.\arpeggio <f, c' f>\arpeggio | <f aes c>2.\arpeggio | <es' g>4.\arpeggio <c es aes>\arpeggio | <aes c es>2.\arpeggio |
  <des f>4.\arpeggio <c es>\arpeggio | <bes des>\arpeggio <des f bes>\arpeggio | <aes c es aes>2.\arpeggio | <f aes>4.\arpeggio <bes des f> |
  \time 4/4 <c es g>1\arpeggio | <des f>2\arpeggio <bes des>\arpeggio | <g bes des>1\arpeggio | <aes c es>1 |
}
\score { \new PianoStaff << \new Staff \upper \new Staff \lower >> }
