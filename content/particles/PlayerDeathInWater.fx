# The small spirit of PlayerDeath, with bubbles.
glow 0.6
duration 0.1
burst 1
speed 0.5
life 3
size 0.9
grow 0 1 1 1 1 1 0
sway 0.1 0.5
delay 0.25

system Bubbles
picture bubble bubble bubble bubble_burst
duration 1.5
burst 18
rate 14
shape ball 0.3
speed 0.3..0.8
gravity -1.2
drag 1
life 0.8..1.6
size 0.12..0.3
sway 0.06 1.2
