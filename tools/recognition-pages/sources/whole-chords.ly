% Close chords of whole notes, with and without an arpeggio.
\include "common.ily"

\score { \new PianoStaff <<
  \new Staff { \time 4/4 <g' b' d'' g''>1 <d' g' b'> <e' g' c''> <a' d'' f''> \break
               <a' d'' f''>\arpeggio <g' b' d''> <e' g' c''>\arpeggio <b' d'' f''> }
  \new Staff { \clef bass <g, d b>1 <d a> <c e g c'> <d, a, f>\arpeggio
               <f, d a>\arpeggio <g, b, d> <c e g c'>\arpeggio <g b d'> }
>> }
