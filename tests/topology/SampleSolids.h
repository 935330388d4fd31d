// Bodies for tests, built by hand from faces and edges.
#pragma once

#include <vector>

#include "basalt/Geometry.h"
#include "topology/faces/Face.h"
#include "topology/geometry/Geometry.h"

// Loops by the numbers of their corners: the outer one counter-clockwise seen from outside, holes clockwise.
using CornerLoops = std::vector<std::vector<int>>;

// Planar faces, tagged 1, 2, ..., and one straight edge for each pair of neighbouring corners, tagged 101, 102, ... An edge
// is stored as it runs on side 0. Every second face is flipped: its plane looks into the body.
Owner<Geometry> makePolyhedron(std::vector<XYZ> const& corners, std::vector<CornerLoops> const& faces);

// 4 x 4 x 3, with two pits in its top that look like pyramids. Their mouths meet at (2, 2, 3), where
// the corner of the second one lies off by the noise.
Owner<Geometry> makeBlockWithPits(XYZ const& noise = {});

// One face on z = 0 with (u, v) = (x, y), looking up.
Owner<Geometry> makeSheet(std::vector<std::vector<UV>> const& polygons);

// From the origin. The faces look down, up, to -y, +x, +y, -x.
Owner<Geometry> makeBox(XYZ const& size = {1, 1, 1});
// Inside out its faces look inwards.
Owner<Geometry> makeBoxBetween(XYZ const& low, XYZ const& high, bool isInsideOut = false);

// On z = 0 about the z axis: two half shells (u from 0 and from PI, v = z) with the tags 1 and 2, the bottom 3, the top 4.
Owner<Geometry> makeCylinder(double radius = 1, double height = 1);

// A quarter of a circle from (radius, 0, 0) to (0, radius, 0), between the plane z = 0 on side 0 and a cylinder about z. The
// faces have no loops.
Edge* addQuarterCircle(Geometry& geom, double radius, bool isFlipped);

// One face on a cone about the z axis with its apex at the origin, from angle 0 to 1.5 and up to height 1. At the apex its
// loop jumps in u.
Owner<Geometry> makeConeSector();

// A face of its own on part of a surface: within a counter-clockwise polygon in (u, v), or the rectangle between two corners.
// A side that is a pole gets no edge.
Owner<Geometry> makePatch(Owner<Surface> surface, std::vector<UV> corners, bool isNormalFlipped = false);
Owner<Geometry> makePatch(Owner<Surface> surface, UV const& low, UV const& high, bool isNormalFlipped = false);

// A valid closed body with that volume, to a share of it.
void expectSolid(Geometry const& geom, double volume, double tol = 1e-4);

// How the active faces hang together: for each loop the tag of its face, then those of its edges, with a minus where the
// face is on side 1.
std::vector<std::vector<int>> getLoopTags(Geometry const& geom);

// Of the part of a surface between two corners in (u, v), by a fine grid.
struct PatchMeasures {
  double area = 0;
  double volume = 0;  // between the patch and the origin, positive where Su x Sv points away from it
};
PatchMeasures measurePatch(Surface const& surface, UV const& low, UV const& high);

// Of a body whose spline faces fill rectangles in (u, v). Independent of facets, unlike what the body itself answers.
double measureVolume(Geometry const& geom);

// The i-th face in the order of its making.
inline Face* getFace(Geometry const& geom, int i) { return static_cast<Face*>(geom.m_faces[i]); }

// The points of the first loop, with the normals of the face there.
struct BoundaryPnt {
  XYZ pnt, normal;
};
std::vector<BoundaryPnt> getBoundary(Face const* face);

// Polygons in (u, v). Rectangles start at the low corner.
std::vector<UV> makeRectangle(UV const& low, UV const& high);  // counter-clockwise
std::vector<UV> makeHole(UV const& low, UV const& high);       // clockwise
// A regular polygon, counter-clockwise from angle 0.
std::vector<UV> makeCircle(int numCorners, double radius = 1, UV const& centre = {0, 0});
// The same polygon with each side cut into equal pieces.
std::vector<UV> divideSides(std::vector<UV> const& polygon, int numPieces);
