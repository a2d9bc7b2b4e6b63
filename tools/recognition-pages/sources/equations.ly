% Notes that are no music: in a metronome mark whose equals sign has the thick strokes of old print, and in the equation
% that says how eighths swing.
#(set-global-staff-size 20)
\include "common.ily"
\paper { indent = 0 ragged-bottom = ##t ragged-right = ##t }
thickEquals = \markup { \raise #0.05 \combine \filled-box #'(0 . 0.85) #'(0 . 0.45) #0 \raise #0.9 \filled-box #'(0 . 0.85) #'(0 . 0.45) #0 }
\relative c'' { \time 4/4 \tempo \markup { \normal-text \concat { \note { 4 } #UP \hspace #0.6 \thickEquals \hspace #0.6 "96" } }
  c4 d e c | c4^\markup { ( \rhythm { 8[ 8] } = \rhythm { \tuplet 3/2 { 4 8 } } ) } d4 e c \bar "|." }
