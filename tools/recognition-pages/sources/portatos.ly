% The dot of a portato stands between its line and the note, far from it where the pair stands outside the staff.
#(set-global-staff-size 17)
\include "common.ily"
\paper { indent = 0 ragged-bottom = ##t }
\relative c'' { \time 4/4 c4-\staccato-\tenuto g-\staccato-\tenuto a e'-\staccato-\tenuto | b2-\staccato-\tenuto f-\staccato-\tenuto |
  d'4-\staccato-\tenuto c-\tenuto a-\staccato g-\staccato-\tenuto | \bar "|." \break }
