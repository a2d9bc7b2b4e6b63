% Every dynamic mark twice in each of three fonts, and then lyrics whose letters look like some.
% The two fonts besides LilyPond's own come from the packages fonts-noto-core and fonts-oflb-euterpe.
\include "common.ily"

#(define (in-font font kerning letters)
   (make-dynamic-script
     (markup #:normal-text #:override (cons 'font-name font) #:fontsize 5 #:override (cons 'word-space kerning)
       (make-line-markup
         (map (lambda (letter) (string (integer->char (assv-ref '((#\p . #x1D18F) (#\m . #x1D190) (#\f . #x1D191)) letter))))
              (string->list letters))))))
everyMark = #(define-music-function (make) (procedure?)
   (make-sequential-music
     (append-map (lambda (line)
                   (append (map (lambda (letters) #{ s1 -#(make letters) #}) '("pp" "p" "mp" "mf" "f" "ff" "fp")) (list #{ \break #})))
                 '(1 2))))

\score { <<
  \new Staff << \new Voice = "tune" { \tune 31 7 0 56 }
    { \everyMark #make-dynamic-script
      \everyMark #(lambda (letters) (in-font "Noto Music" -0.3 letters))
      \everyMark #(lambda (letters) (in-font "Euterpe" -1.05 letters))
      \lines 2 7 } >>
  \new Lyrics \lyricmode { \skip 1*42 \repeat unfold 2 { Fair2 puffs of pep -- per puff off my map, Pip, if Fred af -- firm } }
>> }
