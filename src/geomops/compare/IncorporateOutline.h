// Boxes that touch each other become one.
#pragma once

#include "basalt/Codes.h"
#include "basalt/Containers.h"
#include "basalt/Geometry.h"

// One box around each group of boxes that hang together, where no link may be wider than tol. The groups stand in the order
// of their first boxes. dropThin: leaves out what has no extent in some coordinate.
Err incorporateOutline(Arr<Outline2d> const* boxes, Arr<Outline2d>* merged, bool dropThin, double tol);
Err incorporateOutline(Arr<Outline> const* boxes, Arr<Outline>* merged, bool dropThin, double tol);
