# A burst of light in the sky, where a lightning begins.
picture flash
glow 1
duration 0.1
burst 4
shape ball 0.6
life 0.12..0.3
size 3..5
turn 0..90
grow 1 0.7
far 300

system Sparks
picture spark
start diamond.4..white.4
glow 1
duration 0.15
burst 40
shape ball 0.2
speed 4..10
drag 1.5
gravity 8
life 0.4..0.9
size 0.25..0.45
grow 1 1 0
far 200
