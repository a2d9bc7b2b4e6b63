% One of each symbol that can be written into a score. Their rectangles are listed by hand in every-symbol.list.
#(set-global-staff-size 20)
\include "common.ily"

upper = { \key d \major \time 3/4 \tempo "Allegro"
  \repeat volta 2 { b'4(\mf <fis' fis''>4.\arpeggio\trill e'8) }
  \alternative {
    { \mark \markup \musicglyph "scripts.segno" \slashedGrace cis''8 \tuplet 3/2 { b'8\<~ b'^"G" b'\! } r2 }
    { g'4\cresc^\markup \italic "accel." a'\! d''~ } } \break
  \repeat percent 2 { d''2.^\markup \italic "dolce" } \compressMMRests R2.*7 \bar "|."
}
lower = { \clef bass \key d \major
  r4\sustainOn <d a>2\arpeggio\sustainOff
  \set Staff.pedalSustainStyle = #'bracket
  d4\sustainOn \clef alto cis'\sustainOff\sustainOn d'\sustainOff
  \ottava #-1 d2 e4 \ottava #0
  \clef bass d2. d2. R2.*7
}
frets = { e'2 g'4 s2.*4 R2.*7 }
\score { <<
  \new PianoStaff \with { connectArpeggios = ##t } << \new Staff \upper \new Staff \lower >>
  \new TabStaff \frets
>> }
