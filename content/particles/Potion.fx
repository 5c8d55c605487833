# One swirl in the potion's colour.
picture swirl_0 swirl_0 swirl_1 swirl_2
glow 0.3
duration 0.8
burst 14
rate 30
shape ring 0.25
heading 0 0.8 0
speed 0.8..1.8
drag 1
orbit 150
life 0.8..1.5
size 0.18..0.32
spin -120..120
grow 0.5 1 0.8 0
