#include "geomops/shells/GeometryServices.h"

#include "topology/geometry/FaceIter.h"
#include "topology/geometry/Geometry.h"

bool geomIsEmpty(Geometry const* geom) { return ConstActiveFaceIter(geom).isDone(); }
