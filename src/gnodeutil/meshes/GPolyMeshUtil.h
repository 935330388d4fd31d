// Questions about triangle meshes.
#pragma once

#include "basalt/Codes.h"
#include "basalt/Containers.h"

class Face;
class FacetedTopology;
class GLine;
class GPolyMesh;
class GQuadTree;
class GQuadTreeTriangle;
class MeshGraph;
class Plane;

// Hears where vertical rays meet faces.
class FaceHitReporter {
 public:
  virtual ~FaceHitReporter() = default;
  // pnt has the height as z. No hit: face null, facet -1. False stops the search.
  virtual bool reportFaceHit(Face const* face, int facet, double const pnt[3], double const normal[3]) = 0;
};

// A mesh is a list of triangles, each three indices of vertices. Edge k of a triangle runs from corner k to the next.
// Output arrays are appended to.
class GPolyMeshUtil {
 public:
  // --- Borders

  // The polylines, as indices of vertices, along the edges that one triangle alone uses; closed ones end with their first
  // index. edgeFlags: a byte a triangle, in which bit k takes its edge k in whatever uses it.
  static void getBoundaries(Arr<int[3]> const& triangles, Arr<Arr<int>>& boundaries,
                            Arr<char> const* edgeFlags = nullptr);
  static void makeGraphFromMesh(Arr<int[3]> const& triangles, MeshGraph* graph);
  // False for what isn't in the graph.
  static bool isEdgeABoundaryEdge(MeshGraph const& graph, int a, int b);
  static bool isVertexABoundaryVertex(MeshGraph const& graph, int vertex);

  // --- Sections

  // The section as polylines; closed ones end with their first point. Triangles in the plane don't count.
  static void intersectWithPlane(double const (*vertices)[3], Arr<int[3]> const& triangles, Plane const& plane,
                                 Arr<Arr<double[3]>>& polylines);
  // Where the line, which has no ends here, first meets the mesh, and the normal of the triangle there. False: nowhere.
  static bool intersectWithRay(double const (*vertices)[3], Arr<int[3]> const& triangles, GLine const* line,
                               double* const pnt, double* const normal = nullptr);

  // --- Flat parts

  // Cuts the mesh into areas without a bend, each given as its loops and a normal. Across hidden edges an area may bend a
  // little. The loop with the smallest box comes first, so a hole before the outer one. False: the areas aren't complete.
  static bool getPlanarAreas(FacetedTopology const& topology, Arr<Arr<Arr<double[3]>>>& areas, Arr<double[3]>& normals);
  // Hides the edges between triangles with one normal. True: the mesh has visibility flags and keeps them.
  static bool setEdgeVisFlags(FacetedTopology& topology);

  // --- Clean-up

  // Takes triangles that are flat when seen from above off the border, until there are none.
  static void discardDegenerateBoundaryTriangles(double const (*vertices)[3], Arr<int[3]>& triangles);
  // Flags the vertices, no two of them neighbours, that lie in the plane of their neighbours and can go. How many.
  static int findInsignificantMeshVerts(GPolyMesh const* mesh, double tolerance, Arr<bool>& flags);

  // --- Heights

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
