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
width 3.2
stretch 0.07
blocks Ground
far 400
