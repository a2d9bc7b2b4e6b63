% Beams of three and four lines: on one staff, with stems on both sides, and between two staves.
#(set-global-staff-size 20)
\include "common.ily"

% No staff is hidden, and asking would fix the stems before the distance of the staves is known.
#(set! hidden? (lambda (grob) #f))
up = \change Staff = "upper"
down = \change Staff = "lower"
music = { \time 2/4 \override Beam.auto-knee-gap = 2
  c''64[ d'' e'' f''] g'[ a' b' g'] e''32[ d'' c'' b'] g64[ e''' a d'''] b32[ c'''] e'8 | \break
  \down c64[ g \up e' c''] \down e[ \up g' \down g \up c''] r8 c''64[ e' \down g c] d32[ \up a'] g'32[ \down e \up b' \down f] | \break
}
\paper { ragged-last-bottom = ##t }
\score { \new PianoStaff \with { \override StaffGrouper.staff-staff-spacing.basic-distance = 12 }
  << \new Staff = "upper" \music \new Staff = "lower" { \clef bass s4*4 } >> }
