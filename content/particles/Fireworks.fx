# A ball of stars in the given colour, which droop and twinkle.
picture spark
glow 1
duration 2
burst 120
most 120
shape ball 0.2
speed 7..9
drag 2.2
gravity 2.5
life 1.3..2
size 0.3..0.5
grow 1 1 0.8 0
twinkle 9
color white.4 white.4 white.3
far 160

system Flash
picture flash
glow 1
duration 0.1
burst 1
life 0.12
size 2.5
far 160
