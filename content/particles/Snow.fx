# Tumbling flakes.
pick flake_0 flake_1 flake_2
loop
most 3500
shape box 78 0 78
heading 0 -1 0
speed 7
life 18
size 0.1..0.5
spin -90..90
turn 0..360
sway 0.5 0.25
blocks Ground
far 400
