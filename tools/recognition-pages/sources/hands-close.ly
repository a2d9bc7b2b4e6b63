% Notes of the left hand close above their staff, below low ones of the right hand: their beam tells whose they are.
\include "common.ily"
\paper { ragged-last-bottom = ##t }

upper = << { \stemUp
    <as' c''>4 g'' <as' c''> as' | <c'' es''>4. <des'' f''>8 des''4 <es'' g''> | <b' dis''>2 b'4 dis'' | c''4 <as' c''> g'' as' | \break
    <c'' es''>4. <des'' f''>8 des''4 <es'' g''> | <as' c''>4 g'' <as' c''> as' | <b' dis''>2 b'4 dis'' | c''1 | \break }
  \\ { bes4 des'8 g c'2 | des'4. <as es'>8 g4 c' | <gis b>2 dis'4 e' | f'8 c' d'4 c'2 | des'4. <as es'>8 g4 c' | bes4 des'8 g c'2 | c'2 dis'4 e' | c'1 } >>
lower = { \clef bass
  <dis g ais>4. <g, c>8 <f, as des>4 <bes, d f> | \stemUp bes8. <cis f>16 cis4 <cis fis>4. <des as>8 | e8. a16 e4 fis4. <b fis'>8 | b8 <dis fes> <des fes>4 a8 d f4 |
  bes8. <cis f>16 cis4 g8. f16 e4 | b8 e f,4 bes8. g16 fis4 | e8. a16 bes8 d fis4. <b fis'>8 | c1 }
\score { \new PianoStaff \with { \override StaffGrouper.staff-staff-spacing = #'((basic-distance . 10.6) (minimum-distance . 10.6) (padding . 0)) }
  << \new Staff \upper \new Staff \lower >> }
