# A dancing flame, and a rare wisp of smoke.
picture flame_0 flame_1 flame_2 flame_3
glow 1
loop
rate 9
shape box 0.06 0.04 0.06
life 0.4..0.7
speed 0.25..0.5
size 0.2..0.28
grow 0.7 1 0.8 0.4
sway 0.02 2
far 40
with ParticleLod lod0=100 lod1=196 lod2=255 mode0=billboard mode1=billboard mode2=vertical

system Wisp
picture soot_2
loop
rate 0.6
life 1.2..1.8
speed 0.5..0.7
size 0.16..0.22
grow 0.5 1 1 0
sway 0.08 0.6
far 24
