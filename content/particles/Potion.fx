# A splash of swirls in the potion's colour, as wide as it reaches.
picture swirl_0 swirl_0 swirl_1 swirl_2
glow 0.3
duration 0.8
burst 36
rate 30
shape ball 0.5
heading 0 0.4 0
speed 1..3
drag 2
orbit 90
life 0.8..1.6
size 0.2..0.42
spin -120..120
grow 0.5 1 0.8 0
