# 16 crumbs that tumble and land, and before them the block, which shrinks. Mesh and material are those of the block.
render mesh
duration 0.1
burst 7
shape box 0.7 0.7 0.7
speed 1.2..2.6
gravity 11
life 0.5..0.9
size 0.09..0.15
spin -500..500
turn 0..360
grow 1 1 1 0
with BlockParticlesContainerDig

system Landing
render mesh
duration 0.1
burst 9
shape box 0.6 0.6 0.6
speed 0.8..2
gravity 12
life 1..1.8
size 0.1..0.17
spin -400..400
turn 0..360
grow 1 1 1 1 1 0

system Shrinking
render mesh
duration 0.1
burst 1
life 0.2
size 0.98
grow 1 0.15
