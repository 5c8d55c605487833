# Three chips a stroke.
render mesh
loop
duration 0.3
burst 3
shape ball 0.62
speed 1.4..2.6
gravity 10
life 0.4..0.7
size 0.05..0.09
spin -400..400
turn 0..360
grow 1 1 0
with BlockParticlesContainerBase kind=Hit
