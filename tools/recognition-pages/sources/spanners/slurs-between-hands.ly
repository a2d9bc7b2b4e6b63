% Slurs near the upper staff over high chords of the lower one, and one that hangs below the upper hand.
#(set-global-staff-size 20)
\include "spanners.ily"
#(set-default-paper-size "a6landscape")
\paper { ragged-last-bottom = ##t }
\score {
  \new PianoStaff \with { \override StaffGrouper.staff-staff-spacing = #'((basic-distance . 10) (minimum-distance . 10) (padding . -10)) } <<
    \new Staff { \time 3/4 d''4 e'' f'' | g'' d'' e'' | \stemUp c'4( d' f') }
    \new Staff { \time 3/4 \clef bass \stemDown \slurUp r4 <d' f' a'>( <c' e' g'>) | r <c' f' a'>( <d' g' b'>) | <c e>2. }
  >>
  \layout { indent = 0 ragged-right = ##f }
}
