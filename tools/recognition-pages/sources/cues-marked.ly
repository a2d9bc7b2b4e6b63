% Another player's notes with accidentals, flags and rests, and bars of them that hold only beams or a whole note.
\include "common.ily"
cue = #(define-music-function (music) (ly:music?) #{ \magnifyMusic #0.65 #music #})
\score { \new Staff { \clef treble
  \cue { r8 cis''8 r4 bes'8 r a'4 } | a'4 g'8 f' e'2 | \cue { f'16 gis' a' b' c''8 d'' e'' d'' c'' b' } | g'4 a' b' c'' | \break
  \cue { d''4. es''8 r16 f''16 e''8 r4 } | c''2 b'4 a' | \cue { g'1 } | c'4 d' e' f' \bar "|." } }
