// Questions about triangle meshes.
#pragma once

#include "basalt/Codes.h"
#include "basalt/Containers.h"

class Face;
class GQuadTree;
class GQuadTreeTriangle;

// Hears where vertical rays meet faces.
class FaceHitReporter {
 public:
  virtual ~FaceHitReporter() = default;
  // pnt has the height as z. No hit: face null, facet -1. False stops the search.
  virtual bool reportFaceHit(Face const* face, int facet, double const pnt[3], double const normal[3]) = 0;
};

class GPolyMeshUtil {
 public:
  // Sends a ray from each point of a square grid over the floor, up or down, and reports the farthest face that it meets
  // beyond the default height; that height where there is none.
  static Err roomHeightsAtGrid(Face const* floor, double spacing, Arr<Face const*> const& facesToHit, bool downward,
                               double defaultHeight, FaceHitReporter* reporter);

  // The anticlockwise triangle over or under a point of the plane, and the weights of its corners there.
  static bool getBarycentricCoords(double const* const pnt, GQuadTree const* tree, GQuadTreeTriangle** triangle,
                                   double* coords);
  // The point of such a triangle over or under a point of the plane. False when there is none.
  static bool evaluateWithProjectiveInterpolant(double const* const pnt, GQuadTree const* tree, double* const out);
};
