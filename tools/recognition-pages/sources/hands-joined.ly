% Chords that two staves share: between the staves, their heads belong to the nearer one.
#(set-global-staff-size 20)
\include "common.ily"
#(set! hidden? (lambda (grob) #f))
\paper { ragged-last-bottom = ##t }
\score { \new PianoStaff \with { \consists Span_stem_engraver \override StaffGrouper.staff-staff-spacing.basic-distance = 11 } <<
  \new Staff { e'4 <e' g'> <f' a'> e' | g'' f'' e'' d'' | <e' c''> <f' b'> <e' g'> <d' f'> | <e' g'> e' <g' b'> e' }
  \new Staff { \clef bass \stemUp \crossStaff { c'4 <a c'> <b d'> <c' e'> } | c e g e | \crossStaff { <g c'> <g b> <c' e'> <b d'> | <a e'> <c' e'> <b e'> <g c'> } } >> }
