% The names of chords as lead sheets print them: a line for each suffix, in which each root has a bar
#(set-global-staff-size 17)
\include "common.ily"
#(define roots '("C" "C#" "D%" "D" "E%" "E" "F" "F#" "G%" "G" "G#" "A%" "A" "B%" "B"))
#(define suffixes '("" "m" "7" "m7" "Maj7" "6" "m6" "9" "m9" "dim" "dim7" "m7%5" "+" "7+" "13" "7%9" "7#5" "sus4" "7sus4" "/G"))
#(define (part character)
   (case character
     ((#\#) (markup #:raise 0.6 #:fontsize -3 #:sharp))
     ((#\%) (markup #:raise 0.3 #:fontsize -3 #:flat))
     (else (string character))))
#(define (joined text) ; letter by letter only where there is a sign
   (make-concat-markup (map part (string->list text))))
names = #(define-music-function () ()
  (make-sequential-music
    (append-map (lambda (suffix)
      (append (map (lambda (root) #{ b'1^#(joined (string-append root suffix)) #}) roots) (list #{ \break #})))
      suffixes)))
\paper { #(set-paper-size '(cons (* 290 mm) (* 420 mm))) indent = 0 }
\score { \new Staff { \override TextScript.font-name = "FreeSerif" \override TextScript.font-size = 1 \override TextScript.staff-padding = 2.5 \names } \layout { } }
