# Circling runes.
pick rune_0 rune_1 rune_2 rune_3
glow 0.9
loop
rate 5
shape ring 0.7
heading 0 1000 0
speed 0.05..0.25
orbit 70
life 1.6..2.6
size 0.16..0.24
grow 0 1 1 1 0
far 32
with ParticleLod lod0=64 lod1=144 lod2=255 mode0=billboard mode1=billboard mode2=vertical
