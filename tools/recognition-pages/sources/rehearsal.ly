% Letters and numbers in frames, a letter without one, and frames that hold other words or belong to one staff only.
#(set-global-staff-size 19)
\include "common.ily"

framed = #(define-music-function (text) (markup?) #{ \mark \markup \bold \box #text #})
rounded = #(define-music-function (text) (markup?)
  #{ \mark \markup \bold \override #'((thickness . 3) (box-padding . 0.6)) \rounded-box #text #})
circled = #(define-music-function (text) (markup?) #{ \mark \markup \circle #text #})
\score { <<
  \new Staff \relative c'' {
    c4 d e f | \framed "A" g2 e | \framed "Solo" a,4 b c a | \rounded "12" g1 | \framed "I" c4 e d b | \break
    \rounded "B" c4 d e f | \framed "130" r1 | \rounded "C1" a4 b c a | \mark \markup \bold "D" g1 | \framed "E" c2 d | \break
    \circled "X" b,4. a8 b2 | g4. f8 g2 | \circled "F" b4. a8 b2 | a4. g8 a2 | \circled "P" b4. c8 b2 | a4. b8 a2 |
    \circled "M" b4. a8 b2 | g4. f8 g2 | \break
  }
  \new Staff \relative c' { \clef bass c2 g | c1^\markup \box "F" | \repeat unfold 16 { c2 g } }
>> }
