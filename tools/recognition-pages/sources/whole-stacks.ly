% The sides of such chords, and of their accidentals, are as high as a barline.
#(set-global-staff-size 20)
\include "common.ily"
\paper { indent = 0 ragged-bottom = ##t }
{ \time 4/4 c''1 | <f' a' c'' e''>1 | <fis' ais' cis''>1 | c''1 \bar "|." }
