% Trills whose wavy lines touch their letters; the second one lasts for two bars, the last one goes on in the next line.
\include "common.ily"
\paper { indent = 0 ragged-bottom = ##t }
\relative c'' { c2\startTrillSpan d4\stopTrillSpan g\trill | a,1\startTrillSpan | b | c\stopTrillSpan |
  \override TrillSpanner.bound-details.left-broken.text = ##f
  c2 e\startTrillSpan | \break f1 | e2\stopTrillSpan c \bar "|." }
