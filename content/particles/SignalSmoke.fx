# Fat puffs that rise one block a second: their life sets the height.
picture smoke_0
loop
rate 1.4
most 60
shape box 0.3 0 0.3
life 10
speed 1
size 0.6..0.9
grow 0.4 0.8 1 1.1 1.2 1.2 0
spin -20..20
sway 0.12 0.2
far 120
