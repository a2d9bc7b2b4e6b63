% Trills whose wavy lines touch their letters; the second one lasts for two bars.
\include "common.ily"
\paper { indent = 0 ragged-bottom = ##t }
\relative c'' { c2\startTrillSpan d4\stopTrillSpan g\trill | a,1\startTrillSpan | b | c\stopTrillSpan \bar "|." }
