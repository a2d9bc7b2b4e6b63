% Dots and short lines that stand closely at the ends of stems.
#(set-global-staff-size 18)
\include "common.ily"
\paper { indent = 0 ragged-bottom = ##t }
<< \relative c'' { \time 4/4 c4^. e^- d^. f^- | g2^- e^. | d4^- f^. e2^- | \break c4^. d^. f^- e^. | g2^. f^- | e1 \bar "|." \break }
  \\ \relative c' { g'4_- e_. f_- d_. | e2_. g_- | f4_. d_- e2_. | \break g4_- f_- d_. e_- | f2_- d_. | c1 \break } >>
