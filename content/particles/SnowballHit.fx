# Powder.
pick flake_2 puff_2 flake_0
duration 1
burst 26
shape cone 80 0.08
speed 1.2..3
drag 1.5
gravity 6
life 0.4..0.9
size 0.1..0.24
grow 1 1 0
spin -200..200
