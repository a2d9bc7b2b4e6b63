% An r before the f, beside the letters that look like it.
\include "common.ily"
#(set-global-staff-size 18)

rf = #(make-dynamic-script "rf")
\score { \new Staff \relative c'' {
  g4\rf a b c | d2\rfz c4 b | a4\sf g a b | c2\mf b | \break
  g4\f a b\rf c | d2\sfz c4\rf b | a4\ff g a b | c2\rfz b | \break
} }
