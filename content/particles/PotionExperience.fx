# A splash of green and gold.
picture glint_star
glow 0.8
duration 0.8
burst 8
rate 16
shape ring 0.25
heading 0 1 0
speed 1..2
drag 1
orbit 150
life 0.8..1.4
size 0.2..0.32
grow 0.5 1 0.8 0
twinkle 6

system Green
picture swirl_0 swirl_1 swirl_2
start emerald.3..emerald.4
glow 0.5
duration 0.8
burst 8
rate 18
shape ring 0.3
heading 0 0.8 0
speed 0.8..1.6
drag 1
orbit 150
life 0.8..1.5
size 0.18..0.3
spin -120..120
grow 0.5 1 0.8 0
