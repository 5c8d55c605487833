# The flame of a torch in the hand: smaller than on a wall, and it moves with the hand.
picture flame_0 flame_1 flame_2 flame_3
glow 1
loop
space local
rate 10
shape box 0.04 0.02 0.04
life 0.25..0.45
speed 0.2..0.4
size 0.12..0.17
grow 0.8 1 0.7 0.3
