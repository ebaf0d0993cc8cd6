; Hatch patterns in millimetres. A pattern is "*NAME, description" and below it its families of lines:
; angle, base point x and y, offset along and across the lines, dashes and gaps.
*SOLID, Filled
45, 0,0, 0,3.175
*LINE, Parallel lines
0, 0,0, 0,3.175
*ANSI31, Iron, brick, stone
45, 0,0, 0,3.175
*ANSI32, Steel
45, 0,0, 0,9.525
45, 4.4901281,0, 0,9.525
*ANSI33, Bronze, brass, copper
45, 0,0, 0,6.35
45, 4.4901281,0, 0,6.35, 3.175,-1.5875
*ANSI34, Plastic, rubber
45, 0,0, 0,19.05
45, 4.4901281,0, 0,19.05
45, 8.9802561,0, 0,19.05
45, 13.470384,0, 0,19.05
*ANSI35, Fire brick, refractory material
45, 0,0, 0,6.35
45, 4.4901281,0, 0,6.35, 7.9375,-1.5875,0,-1.5875
*ANSI36, Marble, slate, glass
45, 0,0, 5.55625,3.175, 7.9375,-1.5875,0,-1.5875
*ANSI37, Lead, zinc, insulation
45, 0,0, 0,3.175
135, 0,0, 0,3.175
*ANSI38, Aluminium
45, 0,0, 0,3.175
135, 0,0, 6.35,3.175, 7.9375,-4.7625
*BRICK, Bricks
0, 0,0, 0,6.35
90, 0,0, 0,12.7, 6.35,-6.35
90, 6.35,0, 0,12.7, -6.35,6.35
*DASH, Dashed lines
0, 0,0, 3.175,3.175, 3.175,-3.175
*DOTS, Dots
0, 0,0, 0.79375,1.5875, 0,-1.5875
*HONEY, Honeycomb
0, 0,0, 4.7625,2.7496306, 3.175,-6.35
120, 0,0, 4.7625,2.7496306, 3.175,-6.35
60, 0,0, 4.7625,2.7496306, -6.35,3.175
*NET, Crossed lines
0, 0,0, 0,3.175
90, 0,0, 0,3.175
*NET3, Triangles of lines
0, 0,0, 0,3.175
60, 0,0, 0,3.175
120, 0,0, 0,3.175
*SQUARE, Small squares
0, 0,0, 0,3.175, 3.175,-3.175
90, 0,0, 0,3.175, 3.175,-3.175
*STEEL, Pairs of lines
45, 0,0, 0,3.175
45, 0,1.5875, 0,3.175
*ZIGZAG, Stairs
0, 0,0, 3.175,3.175, 3.175,-3.175
90, 3.175,0, 3.175,3.175, 3.175,-3.175
