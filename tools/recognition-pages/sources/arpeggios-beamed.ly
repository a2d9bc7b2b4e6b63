% Wavy lines between the notes of a beam, and beside chords with accidentals.
\include "common.ily"
\paper { indent = 0 ragged-last-bottom = ##t }

\score { \new Staff { \key g \major \time 6/8
  <a c' e'>4\arpeggio <a c' e' g'>8\arpeggio fis'4. | a'2. | d'8 <d' fis' b'>\arpeggio <c' fis' b' d'' fis''>\arpeggio <e' g' b'>4.\arpeggio |
  <gis c' fis' b'>4\arpeggio <d' fis' a' c''>8\arpeggio <c' e' g' c''>4.\arpeggio | <e' g' c''>\arpeggio <b d' f' a'>\arpeggio | \break
  fis'4. <e' g' c''>\arpeggio | e' <a c' e' g'>\arpeggio | <c' e' g' c'' e''>8\arpeggio e' d'' <d' g' b' d''>4.\arpeggio |
  <c' e' a'>4.\arpeggio d' | g' a' | \break
  <d' fis' b' d'' fis''>8\arpeggio <b d' fis'>\arpeggio <c' e' g' b' d''>\arpeggio <d' g' b' e'' g''>4.\arpeggio |
  <b des' g'>4\arpeggio <a c' e' g'>8\arpeggio <g b d'>4.\arpeggio | <b d' g' c'' e''>8\arpeggio <d' fis' b'>\arpeggio <e' g' c''>\arpeggio <a ces' e'>4.\arpeggio |
  <a c' e' a' d''>4.\arpeggio <c' fis' b' d''>\arpeggio | <d' fis' ais' d'' g''>\arpeggio <d' fis' aes' d'' fis''>\arpeggio | a'8 d'' fis' b'4. | \break
} }
