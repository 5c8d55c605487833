# Three chips a stroke.
render mesh
duration 0.15
burst 3
shape ball 0.52
speed 0.8..1.8
gravity 10
life 0.35..0.6
size 0.07..0.12
spin -400..400
turn 0..360
grow 1 1 0
with BlockParticlesContainerBase type=Hit
