% Beams with stems on both sides, within a staff and between two, and chords that two staves share.
#(set-global-staff-size 20)
\include "common.ily"
% No staff is hidden, and asking would fix the stems before the distance of the staves is known.
#(set! hidden? (lambda (grob) #f))
up = \change Staff = "upper"
down = \change Staff = "lower"
\paper { ragged-last-bottom = ##t }
\score { \new PianoStaff \with { \consists Span_stem_engraver \override StaffGrouper.staff-staff-spacing.basic-distance = 12 } <<
  \new Staff = "upper" { s1 s1 \break \stemDown \crossStaff <f' a'>4 \stemUp <g' b'>4 <e' g'>2 \stemNeutral
    \override Beam.auto-knee-gap = 2 a16[ c''' b d'''] c'8[ d'''] g32[ c''' a d''' b e''' c' f'''] g'4 }
  \new Staff = "lower" { \clef bass
    c16[ e \up g' c''] \down d[ \up a' \down f \up b'] \down c8[ \up e'] \down g,32[ b, d f \up g' b' d'' f'']
    \down \stemUp e16[ \up \stemDown g' b' d''] \stemNeutral \down e8[ g \up e' g'] \down c4
    \stemDown <d f>4 \stemUp \crossStaff { <c e>4 <c g>2 } \stemNeutral c1 } >> }
