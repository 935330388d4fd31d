// Where a point lies relative to a region or a surface.
#pragma once

enum PntWithinState : int {
  PNT_OUTSIDE = 0,  // for a plane: the side its normal points to
  PNT_INSIDE = 1,
  PNT_ON_BOUNDARY = 2
};
