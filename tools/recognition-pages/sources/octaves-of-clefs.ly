% The 8 of a clef holds for that clef alone, also where the other lines or the rest of the line have one.
#(set-global-staff-size 18)
\include "common.ily"
\paper { indent = 0 ragged-bottom = ##t }
{ \time 4/4 \clef "treble_8" c'4 d' e' f' \clef treble c'' d'' e'' f'' \clef "treble_8" c'2 e' | \break
  c'4 d' e' f' \clef "bass_8" c, d, e, f, \clef "treble^8" | \break c'''4 d''' e''' f''' \clef treble | \break
  c''4 d'' e'' f'' \bar "|." }
