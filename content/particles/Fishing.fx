# A fizzing ring.
picture bubble bubble bubble_burst
duration 1.2
rate 50
shape ring 0.3
heading 0 0.8 0
speed 0.15..0.4
life 0.3..0.6
size 0.08..0.16

system Drops
picture drop drop_flat
duration 1.2
rate 18
shape ring 0.28
heading 0 3 0
speed 1..1.8
gravity 8
life 0.3..0.5
size 0.08..0.14
