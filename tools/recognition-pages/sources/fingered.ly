% Fingerings in thin figures that touch the staccato dots below them.
#(set-global-staff-size 20)
\include "common.ily"
\paper { indent = 0 ragged-bottom = ##t }
dot = #(define-music-function (finger note) (number? ly:music?)
  (set! (ly:music-property note 'articulations) (list
    (make-music 'ArticulationEvent 'articulation-type 'staccato 'direction 1)
    (make-music 'FingeringEvent 'digit finger 'direction 1)))
  note)
\relative c'' { \override Fingering.font-encoding = #'latin1 \override Fingering.font-name = "TeX Gyre Termes"
  \override Fingering.font-size = #-2 \override Fingering.extra-offset = #'(0 . -0.7) \override Fingering.staff-padding = #1
  \dot 1 e4 \dot 2 f \dot 3 g e-4 | \dot 1 e \dot 3 f \dot 2 g e | \dot 3 f \dot 1 g \dot 2 f e-5 | \break
  d-1 \dot 2 f \dot 1 g \dot 3 f | \dot 4 g \dot 5 f e2-3 | \dot 1 f4 b, d-2 \dot 3 f | \bar "|." \break }
