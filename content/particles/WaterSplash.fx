# A crown of drops.
picture drop drop drop_flat
duration 0.15
burst 26
shape ring 0.25
heading 0 2.2 0
speed 2.2..3.6
gravity 9
life 0.5..0.8
size 0.14..0.24
grow 1 1 0.6

system Ring
picture drop_flat
duration 0.3
rate 60
shape ring 0.15
heading 0 0.4 0
speed 1.4..2
gravity 5
life 0.25..0.4
size 0.12..0.2
