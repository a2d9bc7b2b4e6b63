% Ties over notes of a second voice, whose beams lead into the staff of the other hand. The usual report makes LilyPond
% draw such beams before it knows how far apart the staves are, so this one is written by hand.
\version "2.24.0"
#(set-global-staff-size 18)
#(set-default-paper-size "a6landscape")
\paper { tagline = ##f }
#(display "\n0 0 span 0 staff 0 0 0 1000 0\n") % places in thousandths of the line
#(for-each (lambda (first last step) (format #t "0 0 span 0 tie 0 ~a 0 ~a ~a\n" first last step))
   '(304 485 691) '(434 638 822) '(3 2 1))
toBass = { \change Staff = "lower" \stemUp }
toTreble = { \change Staff = "upper" \stemDown }
\score { \new PianoStaff <<
  \new Staff = "upper" << \key bes \major \time 2/4 \mergeDifferentlyDottedOn \mergeDifferentlyHeadedOn
    \new Voice { \voiceOne r16 es''8.~ es''16[ d''8.]~ | d''16[ c''8.]~ c''16[ bes'8.] | }
    \new Voice { \voiceTwo s16 es''16[ g' \toBass g] \toTreble s16 d''16[ f' \toBass f]
      \toTreble s16 c''16[ es' \toBass es] \toTreble s16 bes'16[ d' \toBass d] | } >>
  \new Staff = "lower" { \clef bass \key bes \major \stemDown c4 d | es, f, } >> \layout { indent = 0 } }
