# A small spirit that waves, out of a puff. Its picture is that of a boy or a girl.
glow 0.6
duration 0.1
burst 1
speed 0.5
life 3
size 0.9
grow 0 1 1 1 1 1 0
sway 0.1 0.5
delay 0.25

system Puff
picture puff_0 puff_0 puff_1 puff_2
duration 0.1
burst 22
shape ball 0.2
speed 0.8..2.2
drag 2
gravity -0.6
life 0.7..1.4
size 0.35..0.6
grow 0.4 1 1 0
