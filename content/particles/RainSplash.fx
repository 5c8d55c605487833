# Where a drop has hit: a crown of tiny ones. It is set down at another place in each frame.
picture drop_flat drop
loop
rate 200
most 120
shape ring 0.03
heading 0 1.4 0
speed 0.9..1.7
gravity 10
life 0.16..0.32
size 0.07..0.13
start white.4
far 20
