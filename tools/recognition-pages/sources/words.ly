% A title, chord names, two verses and expressions, in a typeface that no engine was trained on (fonts-crosextra-caladea).
#(set-global-staff-size 20)
\include "common.ily"
\paper { #(define fonts (set-global-fonts #:roman "Caladea" #:sans "Caladea")) indent = 0 ragged-last-bottom = ##t
  system-system-spacing.padding = 8 markup-system-spacing.padding = 4 }
\header { title = "The Evening River" subtitle = \markup \normal-text "Grüße vom Fluß so schön" }

names = \lyricmode { C1 Am "Dm7" "G7" Em F Bb G "Cmaj7" "F/A" "Gsus4" C }
melody = \relative c'' {
  g4 a b c | c b a2 | a4 f a c | b2 g | \break
  g4 b b e | c a f2 | bes4 d c bes | b2 g | \break
  g4 b c e | c a a2 | g4 c d c | c1 \bar "||"
  \tweak self-alignment-X #RIGHT \tweak break-visibility #end-of-line-visible \mark \markup \normalsize \bold "D.C."
}
lower = \relative c { \clef bass c1 a d g, e'2_\markup \italic "cresc." e f1 bes, g c a g c }
first = \lyricmode { Down the qui -- et val -- ley road, sil -- ver wa -- ters wan -- der
  past the mill and through the fields, where the wil -- lows whis -- per
  songs of sum -- mer long a -- go, till the day is done. }
second = \lyricmode { Night will bring a fine white moon, shin -- ing on the mead -- ow,
  and my spi -- rit finds its rest, far be -- yond the moun -- tain;
  morn -- ing comes with gold -- en light, call -- ing me back home. }
\score { \new ChoirStaff <<
  \new Lyrics \with { \override VerticalAxisGroup.staff-affinity = #DOWN \override LyricText.self-alignment-X = #LEFT
    \override VerticalAxisGroup.nonstaff-relatedstaff-spacing.padding = 1 } \names
  \new Staff \new Voice = "voice" \melody
  \new Lyrics \lyricsto "voice" \first
  \new Lyrics \lyricsto "voice" \second
  \new Staff \lower >>
  \layout { \context { \Lyrics \override LyricSpace.minimum-distance = 1.2 } } }
