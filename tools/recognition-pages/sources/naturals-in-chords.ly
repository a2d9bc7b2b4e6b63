% The naturals of the first chord of a bar stand over each other, as those of a key or the digits of a time do.
\include "common.ily"
\paper { indent = 0 ragged-last-bottom = ##t }

\score { \new Staff { \key aes \major \time 4/4 \numericTimeSignature
  <d' f' a'>4 <es' g'> es'2 | <d' f' b'>4 <es' g'> es'2 | <e' a'>4 <f' aes'> es'2 | <e' g' b'>4 <f' aes'> es'2 | <e' g' d''>4 <f' aes'> es'2 |
  <a' d''>4 <bes' des''> es'2 | <a' c'' e''>4 <bes' des''> es'2 | <b' d''>4 <c'' es''> es'2 | <b' e''>4 <c'' es''> es'2 | \break
} }
