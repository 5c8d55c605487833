# Red sparks.
picture redflame_0 redflame_2 redspark
glow 1
loop
rate 6
shape box 0.06 0.04 0.06
life 0.4..0.7
speed 0.2..0.4
size 0.16..0.22
grow 0.6 1 0.6 0.3
far 40
with ParticleLod lod0=100 lod1=196 lod2=255 mode0=billboard mode1=billboard mode2=vertical

system Sparks
picture redspark
glow 1
loop
rate 3
shape ball 0.08
life 0.5..0.9
speed 0.3..0.6
gravity 1.2
size 0.14..0.22
grow 1 1 0
far 24
