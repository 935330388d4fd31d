// The crossings of a ray with the faces of a body, which tell whether its start lies inside.
#pragma once

#include <utility>
#include <vector>

#include "basalt/Codes.h"
#include "basalt/geometry/Outline.h"

class Face;
class GLine;

// Directions that few faces and edges of buildings run along. Where one ray can't tell, the next one may.
// The first four mirror each other: from halfway up a room, all may leave through an edge.
inline constexpr double SLANTED_RAYS[][3] = {{1, 2.1, 3.2},   {1, 2.1, -3.2},   {1, -2.1, 3.2},
                                             {1, -2.1, -3.2}, {-2.3, 1.3, 1.7}, {3.1, -1.9, -0.7}};

// A crossing counts 1 along the normal of the face, out of the body, and -1 against it.
struct RayCrossings {
  int sum = 0;
  int nearestSign = 0;
  double nearest = UNSET_DOUBLE;  // its distance from the start
};

// ERR_ON_BOUNDARY: the ray starts on the face. ERR_PARALLEL and ERR_SINGULAR: it grazes the face, or meets its boundary, and
// another ray must tell. ERR_INVALID_RESULT: a crossing at the start itself that the tolerance did not see; callers may warn of it.
Err addRayCrossings(Face const& face, GLine const& ray, double tol, RayCrossings* crossings);

// With their boxes, which most rays miss.
using BoxedFaces = std::vector<std::pair<Face const*, Outline>>;

// The sum for a ray from the point: 0 outside a closed shell. ERR_ON_BOUNDARY: the point lies on a face. After any other failure
// another ray must tell.
Err sumRayCrossings(BoxedFaces const& shell, XYZ const& pnt, XYZ direction, double tol, int* sum);
// The same for the first of some rays that tells.
Err sumRayCrossings(BoxedFaces const& shell, XYZ const& pnt, double tol, int* sum);
