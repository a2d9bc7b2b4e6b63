% The sides of such chords, and the stems of their accidentals, are as high as a barline.
#(set-global-staff-size 20)
\include "common.ily"
\paper { indent = 0 ragged-bottom = ##t }
{ \time 4/4 c''1 | <f' a' c'' e''>1 | <fis' ais' cis''>1 | <cis'' e'' gis'' bis''>1 | <ces' ees' ges' bes'>1 | <dis' fisis' ais'>1 \bar "|." }
