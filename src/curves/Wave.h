// What the distance from a circle or ellipse comes to, as a function of the angle.
#pragma once

// a cos t + b sin t + c cos 2t + d sin 2t
struct Wave {
  double a, b, c, d;

  // Ascending, in a turn from 0. None for a wave that vanishes altogether.
  int findRoots(double roots[4]) const;
};
