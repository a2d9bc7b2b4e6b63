% Inverted mordents with one turn more, beside short ones.
\include "common.ily"
\paper { indent = 0 ragged-bottom = ##t }
\relative c'' { c4\prallprall d\prall a\mordent g\prallprall | e2\prallprall f\prall \bar "|." }
