# A spiral of gold stars.
picture glint_star
glow 1
duration 1.3
rate 46
shape ring 0.55
heading 0 1000 0
speed 1..1.3
orbit 260
life 0.9..1.5
size 0.2..0.34
grow 0.3 1 1 0
twinkle 7
