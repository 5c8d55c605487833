# A column of motes. Those that take the colour of the beam stand first.
picture mote
glow 1
loop
rate 14
most 260
shape ring 0.25
heading 0 1000 0
speed 6
orbit 60
life 2..4
size 0.35
grow 0.2 0.6 0.5 0
far 160
with ParticlesSettingsGo main=BeaconBeam targets=BeaconBeam secondary=Foot

system Foot
picture glint_star
glow 1
rate 8
shape ring 0.4
heading 0 1000 0
speed 0.6..1.2
orbit 120
life 0.8..1.4
size 0.16..0.26
grow 0.4 1 0
twinkle 6
far 48
