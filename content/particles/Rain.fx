# Long thin streaks, several on one picture, or one would need far more of them.
picture rain
blend clear
render stretched
loop
most 3500
shape box 78 0 78
heading 0 -1 0
speed 20
life 6.5
size 1..1.2
start lapis.0:5d
width 3.8
stretch 0.065
glow 0.6
blocks Ground
far 400
