# A flash, a ring of cream and soot puffs, sparks.
picture flash
glow 1
duration 0.1
burst 3
shape ball 0.5
life 0.15..0.25
size 2..3
turn 0..90
grow 0.6 1 0.9
far 90

system Cream
picture cream_0 cream_0 cream_1 puff_2
duration 0.1
burst 20
shape ball 0.3
speed 3..6
drag 3
life 0.6..1.2
size 0.6..1.1
grow 0.5 1 1 0
far 90

system Soot
picture soot_0 soot_0 soot_1 soot_2
delay 0.08
duration 0.1
burst 18
shape ring 0.4
heading 0 0.6 0
speed 2..5
drag 2.5
life 1..2
size 0.6..1.2
grow 0.5 1 1 0
gravity -0.8
far 90

system Sparks
picture ember
glow 1
duration 0.1
burst 26
shape ball 0.2
heading 0 1 0
speed 5..11
drag 1
gravity 9
life 0.5..1.1
size 0.2..0.4
grow 1 1 0
far 60
