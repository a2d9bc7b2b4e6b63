% Grace notes, an ossia, a segno and a coda. The ossia is not reported: it is read only when the user asks for that.
#(set-global-staff-size 20)
\include "common.ily"
\paper { ragged-last-bottom = ##t }
\score { \new Staff = "main" {
  \acciaccatura d''8 c''4 e'' \appoggiatura a'8 g'2 \segnoMark 1 a'4 \acciaccatura f''8 e''4 \appoggiatura c''8 b'2 c''8 e'' g'' e'' c''2 \break
  e'8 g' b' g' e'2 << { c''4 d'' e'' f'' } \new Staff \with { \remove Time_signature_engraver alignAboveContext = "main" firstClef = ##f
      \magnifyStaff #3/4 \override StaffSymbol.after-line-breaking = ##f \override NoteHead.after-line-breaking = ##f } { e''4 g' d''8 c'' b'4 } >> g''2 e'' \break
  c''4 b' a' g' \codaMark 1 f'4 a' \acciaccatura b'8 c''2 d''2 c'' \bar "|." } }
