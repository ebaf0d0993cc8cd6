; Hatch patterns in inches. A pattern is "*NAME, description" and below it its families of lines:
; angle, base point x and y, offset along and across the lines, dashes and gaps.
*SOLID, Filled
45, 0,0, 0,.125
*LINE, Parallel lines
0, 0,0, 0,.125
*ANSI31, Iron, brick, stone
45, 0,0, 0,.125
*ANSI32, Steel
45, 0,0, 0,.375
45, .176776695,0, 0,.375
*ANSI33, Bronze, brass, copper
45, 0,0, 0,.25
45, .176776695,0, 0,.25, .125,-.0625
*ANSI34, Plastic, rubber
45, 0,0, 0,.75
45, .176776695,0, 0,.75
45, .353553391,0, 0,.75
45, .530330086,0, 0,.75
*ANSI35, Fire brick, refractory material
45, 0,0, 0,.25
45, .176776695,0, 0,.25, .3125,-.0625,0,-.0625
*ANSI36, Marble, slate, glass
45, 0,0, .21875,.125, .3125,-.0625,0,-.0625
*ANSI37, Lead, zinc, insulation
45, 0,0, 0,.125
135, 0,0, 0,.125
*ANSI38, Aluminium
45, 0,0, 0,.125
135, 0,0, .25,.125, .3125,-.1875
*BRICK, Bricks
0, 0,0, 0,.25
90, 0,0, 0,.5, .25,-.25
90, .25,0, 0,.5, -.25,.25
*DASH, Dashed lines
0, 0,0, .125,.125, .125,-.125
*DOTS, Dots
0, 0,0, .03125,.0625, 0,-.0625
*HONEY, Honeycomb
0, 0,0, .1875,.108253175, .125,-.25
120, 0,0, .1875,.108253175, .125,-.25
60, 0,0, .1875,.108253175, -.25,.125
*NET, Crossed lines
0, 0,0, 0,.125
90, 0,0, 0,.125
*NET3, Triangles of lines
0, 0,0, 0,.125
60, 0,0, 0,.125
120, 0,0, 0,.125
*SQUARE, Small squares
0, 0,0, 0,.125, .125,-.125
90, 0,0, 0,.125, .125,-.125
*STEEL, Pairs of lines
45, 0,0, 0,.125
45, 0,.0625, 0,.125
*ZIGZAG, Stairs
0, 0,0, .125,.125, .125,-.125
90, .125,0, .125,.125, .125,-.125
