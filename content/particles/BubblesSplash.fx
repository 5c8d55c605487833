# Wobbling bubbles.
picture bubble bubble bubble bubble_burst
duration 1
burst 6
rate 14
shape box 0.5 0.3 0.5
speed 0.5..1.1
life 0.6..1.2
size 0.1..0.22
grow 0.6 1 1 1.2
sway 0.05 1.5
