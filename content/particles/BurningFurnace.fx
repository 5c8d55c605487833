# Licks at the mouth, and a little smoke.
picture flame_0 flame_1 flame_2 flame_3
glow 1
loop
rate 20
shape box 0.4 0.08 0.4
middle 0 -0.2 0
life 0.3..0.6
speed 0.3..0.6
size 0.16..0.28
grow 0.6 1 0.7 0.2
far 32

system Smoke
picture smoke_1 smoke_2
loop
rate 4
shape box 0.4 0 0.4
middle 0 0.1 0
life 1..1.6
speed 0.5..0.8
size 0.16..0.24
grow 0.6 1 1 0
sway 0.06 0.5
far 32
