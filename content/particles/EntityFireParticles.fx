# Tongues that rise from a body. Its size, speed and life are those of the body.
picture flame_0 flame_1 flame_2 flame_3
glow 1
loop
rate 34
shape box 0.6 0.8 0.6
life 0.75
speed 1.5
size 1
grow 0.4 0.75 0.6 0.2
far 48
