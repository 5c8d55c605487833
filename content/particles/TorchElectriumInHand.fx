picture redflame_0 redflame_2 redspark
glow 1
loop
space local
rate 8
shape box 0.04 0.02 0.04
life 0.25..0.45
speed 0.2..0.4
size 0.1..0.15
grow 0.8 1 0.7 0.3
