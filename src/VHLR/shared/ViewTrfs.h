// Transforms to view coordinates.
#pragma once

#include "basalt/geometry/Trf.h"

void scaleTrf(Trf& trf, double factor, bool withOrigin);  // the images of the axes, and of the origin if asked
bool haveSameViewDirection(Trf const& a, Trf const& b);   // in the model
