# Shell and yolk.
pick shell_0 shell_1
duration 1
burst 16
shape cone 75 0.08
speed 1.2..3
gravity 8
life 0.5..0.9
size 0.12..0.22
grow 1 1 0
spin -300..300
turn 0..360

system Yolk
picture yolk
duration 0.1
burst 8
shape cone 60 0.05
speed 0.9..2.2
gravity 7
life 0.5..0.8
size 0.14..0.24
grow 1 1 0
