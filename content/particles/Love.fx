# Hearts that sway upwards.
picture heart
glow 0.4
loop
rate 2.4
shape box 0.5 0.1 0.5
speed 0.4..0.7
life 1.2..1.8
size 0.2..0.3
grow 0.3 1.1 1 1 0
sway 0.12 0.7
far 40
