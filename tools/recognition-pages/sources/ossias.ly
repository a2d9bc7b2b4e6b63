% An ossia above the upper and one above the lower staff of a system, and a new key behind the first. Neither is reported.
#(set-global-staff-size 20)
\include "common.ily"
\paper { ragged-last-bottom = ##t }
ossia = #(define-music-function (host) (string?) #{
  \new Staff \with { \remove Time_signature_engraver \remove Key_engraver alignAboveContext = #host firstClef = ##f \magnifyStaff #3/4
    \override StaffSymbol.after-line-breaking = ##f \override NoteHead.after-line-breaking = ##f } { e''4 g' d''8 c'' b'4 } #})
\score { <<
  \new Staff = "upper" { c''2 d'' << { c''4 d'' e'' c'' } \ossia "upper" >> g'2 a' b' c'' \key g \major d''2 b' \break
    g'2 a' b' c'' d'' b' a' b' g'1 \bar "|." }
  \new Staff = "lower" { e'2 g' a' b' g' e' g' a' \key g \major b'2 g' \break
    e'2 g' << { g'4 a' b' a' } \ossia "lower" >> b'2 g' e' g' g'1 } >> }
