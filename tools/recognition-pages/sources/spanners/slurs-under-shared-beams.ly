% Slurs that lead up from the left hand to the right one, under and over a beam that both hands share. The usual report
% makes LilyPond draw such beams before it knows how far apart the staves are, so this one is written by hand.
\version "2.24.0"
#(set-global-staff-size 18)
#(set-default-paper-size "a5landscape")
\paper { tagline = ##f }
#(display "\n0 0 span 0 staff 0 0 0 1000 0\n") % places in thousandths of the line
#(for-each (lambda (first last) (format #t "0 0 span 0 slur 0 ~a 0 ~a 0\n" first last))
   '(82 218 365 504 651 787) '(198 334 481 620 767 904))
up = \change Staff = "up"
down = \change Staff = "down"
\score { \new PianoStaff <<
  \new Staff = "up" { \time 6/8 \stemUp f''4. g'' | a'' f'' | g''2. | e''2. }
  \new Staff = "down" { \clef bass
    \slurDown \down c16[( e g \up c' e' g')] \down d,16[( a, d \up f' a' d'')]  |
    \down g,16[( d g \up b d' f')] \down c16[( g c' \up e' g' c'')] |
    \slurUp \down c,16[( g, c \up e' g' c'')] \down f,16[( c f \up a' c'' f'')] |
    \down c2. }
>> \layout { indent = 0 } }
