# A ring of crumbs at the foot of a new block.
render mesh
duration 0.1
burst 14
shape ring 0.56
middle 0 -0.44 0
heading 0 0.5 0
speed 0.6..1.2
gravity 7
drag 1
life 0.3..0.5
size 0.06..0.11
spin -300..300
turn 0..360
grow 1 1 0
with BlockParticlesContainerBase kind=Put
