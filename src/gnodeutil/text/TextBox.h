// The frame around a text.
#pragma once

#include "basalt/Geometry.h"

class Geometry;

// Four sides of the offset's length around the corners (bottom left, top left, top right, bottom right), two such walls
// through the middle, and the front and the back. Faces that can't be made are left out.
void addTextBoxFaces(Geometry* geom, XYZ const (&corners)[4], XYZ const& offset);
