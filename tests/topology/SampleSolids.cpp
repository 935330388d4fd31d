/*
 * Builds small bodies directly from surfaces, faces, edges and loops, and measures or lists what
 * bodies consist of. Polyhedra, boxes and sheets come down to lists of corner numbers, from which
 * one function finds the planes and the edges that faces share. The cylinder uses the same builder
 * with arcs, while the quarter circle, the cone sector and the patches create their faces and
 * edges themselves. Errors that are checked count as test failures, but the work goes on.
 */
#include "topology/SampleSolids.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <map>

#include "basalt/Vectors.h"
#include "pictor/curves/GCurve.h"
#include "surfaces/SurfaceCast.h"
#include "surfaces/analytic/ConeSurf.h"
#include "surfaces/analytic/CylSurf.h"
#include "surfaces/analytic/Plane.h"
#include "surfaces/revolved/SurfRev.h"
#include "topology/Orientation.h"
#include "topology/geometry/FaceIter.h"
#include "topology/loops/EdgeLoopIter.h"
#include "topology/validation/GeomValidationInfo.h"
#include "topology/validation/GeomValidationOptions.h"

namespace {

constexpr int FIRST_EDGE_TAG = 101;

// Collects faces and edges in one geometry and numbers them. Faces must exist before their edges,
// and edges before the loops that string them together. finish() comes last, because it gives the
// geometry away.
class SampleBuilder {
 public:
  SampleBuilder() : m_geom(new Geometry(TessEpsCntrl())) {}

  Face* addFace(Surface* surface, bool isFlipped) {
    auto* const face = new Face(/*hist=*/nullptr, surface, m_geom.get(), isFlipped);
    face->setTag(++m_numFaces);
    return face;
  }

  // Through points in space, on their way in the loop of face0.
  Edge* addEdge(Face* face0, Face* face1, std::vector<XYZ> const& pnts, bool isArc = false) {
    auto* const edge = new Edge(m_geom.get(), /*hist=*/nullptr, face0, face1, /*flip=*/false, /*is3DArc=*/false);
    edge->setTag(FIRST_EDGE_TAG + m_numEdges++);
    Arr<EdgePnt> edgePnts;
    // Each point is stored once for each side, in the parameters of that side's face. Without a
    // second face its half stays at the default UV.
    for (XYZ const& pnt : pnts) edgePnts.append({placeOn(face0, pnt), face1 ? placeOn(face1, pnt) : UV()});
    edge->setEdgePnts(edgePnts, /*updateEnvelopes=*/false);
    if (isArc) edge->m_edgeFlags |= EF_ARC;
    return edge;
  }

  static void addLoop(Face* face, std::vector<Edge*> const& edges) {
    EdgeLoop* const loop = face->addLoop(/*atFront=*/false, /*withChainEnvelopes=*/false);
    for (Edge* edge : edges) loop->append(edge, /*updateEnvelopes=*/false);
  }

  Owner<Geometry> finish() {
    // Loops and edges were added without updating envelopes, so this is done here, once all points
    // are in place.
    for (int i = 0; i < m_geom->m_faces.size(); ++i) getFace(*m_geom, i)->updateEnvelope(/*updateLoops=*/true);
    return std::move(m_geom);
  }

 private:
  static UV placeOn(Face const* face, XYZ const& pnt) {
    UV uv;
    EXPECT_EQ(face->projectPntToSurf(pnt, uv), ERR_SUCCESS);
    face->getSurface()->adjustUVForPeriodicities(uv, uv);
    return uv;
  }

  Owner<Geometry> m_geom;
  int m_numFaces = 0, m_numEdges = 0;
};

// Through the loop, looking to where it runs counter-clockwise, or the other way.
Plane* makePlane(std::vector<XYZ> const& corners, std::vector<int> const& loop, bool looksBack) {
  // Adds up the cross products of successive corners, which gives a vector square to the loop and
  // twice its area long, wherever the origin lies. The unit square from (0, 0, 0) gives 0 + 1 + 1
  // + 0 = 2 along z.
  XYZ normal;
  for (size_t i = 0; i < loop.size(); ++i) {
    XYZ term;
    vecCross(corners[loop[i]], corners[loop[(i + 1) % loop.size()]], term);
    normal = normal + term * (looksBack ? -1 : 1);
  }
  XYZ const origin = corners[loop[0]];
  // A figure of eight on z = 0 has no normal of its own.
  bool const isWorldPlane = normal.x == 0 && normal.y == 0 && normal.z >= 0 && origin.z == 0;
  return isWorldPlane ? new Plane : new Plane(normal, origin);
}

}

// Works in two passes. The first makes the faces and notes for each directed pair of corners which
// face runs that way. The second makes the edges and finds the neighbour under the reversed pair.
// So only one loop may run from one corner to another in the same direction, as a later one would
// take over the entry.
Owner<Geometry> makePolyhedron(std::vector<XYZ> const& corners, std::vector<CornerLoops> const& faces) {
  SampleBuilder builder;
  std::vector<Face*> made;
  std::map<std::pair<int, int>, Face*> faceAt;  // by the ends of its edges, as they run there
  for (CornerLoops const& loops : faces) {
    // True for the second face, the fourth and so on. The plane is turned back along with the
    // flag, so the face itself still looks out.
    bool const isFlipped = made.size() % 2 == 1;
    made.push_back(builder.addFace(makePlane(corners, loops[0], isFlipped), isFlipped));
    for (std::vector<int> const& loop : loops) {
      for (size_t i = 0; i < loop.size(); ++i) faceAt[{loop[i], loop[(i + 1) % loop.size()]}] = made.back();
    }
  }
  std::map<std::pair<int, int>, Edge*> edges;
  for (size_t f = 0; f < faces.size(); ++f) {
    for (std::vector<int> const& loop : faces[f]) {
      std::vector<Edge*> ring;
      for (size_t i = 0; i < loop.size(); ++i) {
        int const a = loop[i], b = loop[(i + 1) % loop.size()];
        // The sorted pair names the edge for both of its faces, and the reference lets the first
        // visit fill the entry. In a box {0, 3, 2, 1} makes the edge from 1 to 0, and {0, 1, 5, 4}
        // finds it again under (0, 1).
        Edge*& edge = edges[std::minmax(a, b)];
        if (!edge) {
          auto const other = faceAt.find({b, a});
          edge = builder.addEdge(made[f], other == faceAt.end() ? nullptr : other->second, {corners[a], corners[b]});
        }
        ring.push_back(edge);
      }
      SampleBuilder::addLoop(made[f], ring);
    }
  }
  return builder.finish();
}

// Without noise corners 8 and 17 are the same point, but they have numbers of their own, one for
// each pit. Noise moves only corner 17. The walls that meet there are triangles and get planes
// through the moved corner, while the top keeps the plane of its outer loop.
Owner<Geometry> makeBlockWithPits(XYZ const& noise) {
  std::vector<XYZ> const corners = {{0, 0, 0},     {4, 0, 0},     {4, 4, 0},           {0, 4, 0}, {0, 0, 3},
                                    {4, 0, 3},     {4, 4, 3},     {0, 4, 3},           {2, 2, 3}, {1, 2, 3},
                                    {1, 1, 3},     {2, 1, 3},     {3, 2, 3},           {3, 3, 3}, {2, 3, 3},
                                    {1.5, 1.5, 2}, {2.5, 2.5, 2}, XYZ(2, 2, 3) + noise};
  return makePolyhedron(corners, {{{0, 3, 2, 1}},
                                  {{0, 1, 5, 4}},
                                  {{1, 2, 6, 5}},
                                  {{2, 3, 7, 6}},
                                  {{3, 0, 4, 7}},
                                  {{4, 5, 6, 7}, {8, 11, 10, 9}, {17, 14, 13, 12}},
                                  {{8, 9, 15}},
                                  {{9, 10, 15}},
                                  {{10, 11, 15}},
                                  {{11, 8, 15}},
                                  {{17, 12, 16}},
                                  {{12, 13, 16}},
                                  {{13, 14, 16}},
                                  {{14, 17, 16}}});
}

Owner<Geometry> makeSheet(std::vector<std::vector<UV>> const& polygons) {
  std::vector<XYZ> corners;
  CornerLoops loops;
  // Each polygon gets corners of its own, even where two of them touch. The first one sets the
  // plane and must not run clockwise, or its normal would point down and the default plane would
  // not be taken.
  for (std::vector<UV> const& polygon : polygons) {
    loops.emplace_back();
    for (UV const& uv : polygon) {
      loops.back().push_back(static_cast<int>(corners.size()));
      corners.emplace_back(uv.u, uv.v, 0);
    }
  }
  return makePolyhedron(corners, {loops});
}

Owner<Geometry> makeBox(XYZ const& size) { return makeBoxBetween({0, 0, 0}, size); }

Owner<Geometry> makeBoxBetween(XYZ const& low, XYZ const& high, bool isInsideOut) {
  std::vector<XYZ> corners;
  // Corners 0 to 3 go round the bottom and 4 to 7 round the top, with i + 4 right above i.
  for (double z : {low.z, high.z}) {
    for (UV const& xy : makeRectangle({low.x, low.y}, {high.x, high.y})) corners.emplace_back(xy.u, xy.v, z);
  }
  std::vector<CornerLoops> faces = {{{0, 3, 2, 1}}, {{4, 5, 6, 7}}, {{0, 1, 5, 4}},
                                    {{1, 2, 6, 5}}, {{2, 3, 7, 6}}, {{3, 0, 4, 7}}};
  if (isInsideOut) {
    for (CornerLoops& loops : faces) std::reverse(loops[0].begin(), loops[0].end());
  }
  return makePolyhedron(corners, faces);
}

std::vector<UV> makeRectangle(UV const& low, UV const& high) { return {low, {high.u, low.v}, high, {low.u, high.v}}; }
std::vector<UV> makeHole(UV const& low, UV const& high) { return {low, {low.u, high.v}, high, {high.u, low.v}}; }

std::vector<UV> makeCircle(int numCorners, double radius, UV const& centre) {
  std::vector<UV> corners;
  for (int i = 0; i < numCorners; ++i) {
    double const angle = TWO_PI * i / numCorners;
    corners.emplace_back(centre.u + radius * std::cos(angle), centre.v + radius * std::sin(angle));
  }
  return corners;
}

std::vector<UV> divideSides(std::vector<UV> const& polygon, int numPieces) {
  std::vector<UV> divided;
  for (size_t i = 0; i < polygon.size(); ++i) {
    UV const start = polygon[i], side = polygon[(i + 1) % polygon.size()] - start;
    // Each side gives its start and the cuts but not its end, which the next side adds. A
    // rectangle cut into 3 pieces a side gives 4 * 3 = 12 corners.
    for (int k = 0; k < numPieces; ++k) divided.push_back(start + side * (double(k) / numPieces));
  }
  return divided;
}

Owner<Geometry> makeCylinder(double radius, double height) {
  XYZ const x(1, 0, 0), y(0, 1, 0), z(0, 0, 1), origin(0, 0, 0);
  SampleBuilder builder;
  Face* shells[2];
  for (int half : {0, 1}) {
    auto* const surface = new CylSurf(x, y, z, origin, radius);
    double const low[2] = {half * PI, 0}, high[2] = {(half + 1) * PI, height};
    // Tells which half of the turn the shell covers, 0 to PI or PI to TWO_PI, before edges are
    // placed on it.
    surface->setEnvelope(Envelope(low, high));
    shells[half] = builder.addFace(surface, /*isFlipped=*/false);
  }
  Face* const bottom = builder.addFace(new Plane, /*isFlipped=*/true);
  Face* const top = builder.addFace(new Plane(x, y, XYZ(0, 0, height)), /*isFlipped=*/false);

  auto const onShell = [=](double angle, double z) {
    return XYZ(radius * std::cos(angle), radius * std::sin(angle), z);
  };
  Edge *below[2], *above[2], *upright[2];
  for (int half : {0, 1}) {
    std::vector<XYZ> lower, upper;
    // Coarser than the arcs that the module makes: what only touches them may go unseen.
    for (int i = 0; i <= 18; ++i) {
      lower.push_back(onShell((half + i / 18.0) * PI, 0));
      upper.push_back(onShell((half + i / 18.0) * PI, height));
    }
    below[half] = builder.addEdge(shells[half], bottom, lower, /*isArc=*/true);
    above[half] = builder.addEdge(top, shells[half], upper, /*isArc=*/true);
    // Stands where this half ends: upright[0] at PI and upright[1] at TWO_PI, which is also where
    // the first half starts.
    upright[half] = builder.addEdge(shells[half], shells[1 - half], {lower.back(), upper.back()});
  }
  for (int half : {0, 1}) {
    // Along the lower arc, up at its end, back along the upper arc and down at its start, where
    // the other half's upright stands.
    SampleBuilder::addLoop(shells[half], {below[half], upright[half], above[half], upright[1 - half]});
  }
  // The bottom is on side 1 and passes its arcs backwards, so the second half comes first: from
  // TWO_PI to PI, then on to 0.
  SampleBuilder::addLoop(bottom, {below[1], below[0]});
  SampleBuilder::addLoop(top, {above[0], above[1]});
  return builder.finish();
}

Edge* addQuarterCircle(Geometry& geom, double radius, bool isFlipped) {
  auto* const cylinder = new CylSurf(XYZ(1, 0, 0), XYZ(0, 1, 0), XYZ(0, 0, 1), XYZ(), radius);
  auto* const plate = new Face(/*hist=*/nullptr, new Plane, &geom, /*normalFlipped=*/false);
  auto* const shell = new Face(/*hist=*/nullptr, cylinder, &geom, /*normalFlipped=*/false);
  auto* const edge = new Edge(&geom, /*hist=*/nullptr, plate, shell, isFlipped, /*is3DArc=*/false);
  // Each end is given on both faces: (radius, 0) on the plane and angle 0 at height 0 on the
  // cylinder are one point in space.
  EdgePnt const start(UV(radius, 0), UV(0, 0)), end(UV(0, radius), UV(HALF_PI, 0));
  EXPECT_EQ(edge->setEdgePntsByIntersectingFaces(TessEpsCntrl(), start, end, /*hints=*/nullptr,
                                                 /*updateEnvelopes=*/false),
            ERR_SUCCESS);
  return edge;
}

// Sums over 60 x 60 cells, each taken at its middle, which keeps the samples off a pole on the
// border. A cell adds the length of Su x Sv to the area and a third of its dot product with the
// point to the volume, both times the cell's size in (u, v). A unit square at z = 2 with Su x Sv =
// (0, 0, 1) gives area 1 and volume 2 / 3.
PatchMeasures measurePatch(Surface const& surface, UV const& low, UV const& high) {
  constexpr int NUM_STEPS = 60;
  UV const step = (high - low) * (1.0 / NUM_STEPS);
  PatchMeasures sum;
  for (int i = 0; i < NUM_STEPS * NUM_STEPS; ++i) {
    XYZ pnt, cross;
    double derivs[2][3];
    surface.evaluate(low + UV(step.u * (i % NUM_STEPS + 0.5), step.v * (i / NUM_STEPS + 0.5)), pnt, derivs);
    vecCross(derivs[0], derivs[1], cross);
    sum.area += cross.length() * step.u * step.v;
    sum.volume += vecDot(pnt, cross) * step.u * step.v / 3;
  }
  return sum;
}

Owner<Geometry> makeConeSector() {
  Owner<Geometry> geom(new Geometry(TessEpsCntrl()));
  auto* const surface = new ConeSurf(XYZ(1, 0, 0), XYZ(0, 1, 0), XYZ(0, 0, 1), XYZ(), PI / 4);
  auto* const face = new Face(/*hist=*/nullptr, surface, geom.get(), /*flip=*/false);
  EdgeLoop* const loop = face->addLoop(/*atFront=*/false, /*withChainEnvelopes=*/false);
  // The side from (1.5, 0) back to (0, 0) lies wholly at the apex and gets no edge, so three edges
  // serve four corners.
  UV const corners[] = {{0, 0}, {0, 1}, {1.5, 1}, {1.5, 0}};
  for (int i = 0; i < 3; ++i) {
    auto* const edge = new Edge(geom.get(), /*hist=*/nullptr, face, nullptr, /*flip=*/false, /*is3DArc=*/false);
    EXPECT_EQ(edge->add2EdgePnts(0, corners[i], corners[i + 1], /*updateEnvelopes=*/false), ERR_SUCCESS);
    loop->append(edge, /*updateEnvelopes=*/false);
  }
  return geom;
}

static bool isPole(Face const& face, UV const& a, UV const& b) {
  XYZ pnts[2];
  face.evaluate(a, pnts[0]);
  face.evaluate(b, pnts[1]);
  return almostEqual(pnts[0], pnts[1]);
}

Owner<Geometry> makePatch(Owner<Surface> surface, UV const& low, UV const& high, bool isNormalFlipped) {
  return makePatch(std::move(surface), makeRectangle(low, high), isNormalFlipped);
}

Owner<Geometry> makePatch(Owner<Surface> surface, std::vector<UV> corners, bool isNormalFlipped) {
  constexpr int NUM_SEGMENTS = 16;
  Owner<Geometry> geom(new Geometry(TessEpsCntrl()));
  auto* const face = new Face(/*hist=*/nullptr, surface.release(), geom.get(), isNormalFlipped);
  for (UV const& corner : corners) face->updateEnvelopeForPnt(corner);
  // The corners come counter-clockwise in (u, v) and are turned round if the face needs its outer
  // loop the other way.
  if (!isOuterLoopCCWInParameters(face)) std::reverse(corners.begin(), corners.end());
  auto const* const surfRev = surfaceCast<SurfRev>(face->getSurface());
  bool const isAxial = surfRev || face->surfaceType() == SURF_TYPE_CYLSURF || face->surfaceType() == SURF_TYPE_CONESURF;
  EdgeLoop* const loop = face->addLoop(/*atFront=*/false, /*withChainEnvelopes=*/false);
  for (size_t i = 0; i < corners.size(); ++i) {
    UV const start = corners[i], side = corners[(i + 1) % corners.size()] - start;
    // The middle of the side is tested and not its end, since a full turn also ends where it
    // starts without being a pole.
    if (isPole(*face, start, start + side * 0.5)) continue;
    Arr<EdgePnt> pnts;
    for (int j = 0; j <= NUM_SEGMENTS; ++j) pnts.append(EdgePnt(start + side * (double(j) / NUM_SEGMENTS), nullptr));
    auto* const edge = new Edge(geom.get(), /*hist=*/nullptr, face, nullptr, /*flip=*/false, /*is3DArc=*/false);
    edge->setEdgePnts(pnts, /*updateEnvelopes=*/false);
    bool const isMeridian = side.u == 0;
    // A side of constant u is an arc only if the turned profile is one, a side of constant v if
    // the surface has an axis. The exact test for 0 suits corners that repeat the same number, as
    // those of makeRectangle() do.
    edge->set3DArc(isMeridian ? surfRev && surfRev->getProfileCurveType() == GCT_ARC : isAxial && side.v == 0);
    loop->append(edge, /*updateEnvelopes=*/false);
  }
  face->updateEnvelope(/*updateLoops=*/true);
  return geom;
}

// Adds up signed shares of the faces, which make the volume of a closed body. A spline face is
// measured over its whole envelope, in 4 x 4 patches of 60 x 60 cells each, which is why it has to
// fill that rectangle.
double measureVolume(Geometry const& geom) {
  constexpr int NUM_PATCHES = 4;
  double sum = 0;
  for (ConstActiveFaceIter it(&geom); !it.isDone(); it.increment()) {
    Face const& face = *it.data();
    double share = 0;
    if (face.surfaceType() != SURF_TYPE_HERMITESURF) {
      EXPECT_EQ(face.integrateVolume2Form(/*point=*/nullptr, &share), ERR_SUCCESS);
      sum += share;
      continue;
    }
    double corners[2][2] = {};
    EXPECT_EQ(face.getEnvelopeCorners(corners), ERR_SUCCESS);
    UV const low(corners[0]), size = UV(corners[1]) - low;
    for (int i = 0; i < NUM_PATCHES * NUM_PATCHES; ++i) {
      UV const step = size * (1.0 / NUM_PATCHES);
      UV const start = low + UV(step.u * (i % NUM_PATCHES), step.v * (i / NUM_PATCHES));
      share += measurePatch(*face.getSurface(), start, start + step).volume;
    }
    // measurePatch() takes its sign from the surface, so a face that looks the other way has its
    // share negated.
    sum += isFaceAgainstParameters(&face) ? -share : share;
  }
  return sum;
}

std::vector<BoundaryPnt> getBoundary(Face const* face) {
  std::vector<BoundaryPnt> boundary;
  for (GEdgeLoopPntIter it(*face->getFirstLoop()); !it.isDone(); it.increment()) {
    BoundaryPnt& made = boundary.emplace_back();
    face->evaluate(it.getUV(), made.pnt, nullptr, nullptr, made.normal);
  }
  return boundary;
}

void expectSolid(Geometry const& geom, double volume, double tol) {
  GeomValidationInfo info;
  EXPECT_TRUE(geom.validate(GVT_SOLID, &info)) << "problem " << info.getGeomValidationInfoType();
  double found = 0;
  EXPECT_EQ(geom.computeVolume(&found, /*allowOpen=*/false), ERR_SUCCESS);
  // The tolerance is relative: 1e-4 of a volume of 28 allows 0.0028. The expected volume has to be
  // positive for this.
  EXPECT_NEAR(found, volume, tol * volume);
}

std::vector<std::vector<int>> getLoopTags(Geometry const& geom) {
  std::vector<std::vector<int>> loops;
  for (ConstActiveFaceIter face(&geom); !face.isDone(); face.increment()) {
    for (EdgeLoop const* loop = face.data()->getFirstLoop(); loop; loop = loop->nextLoop()) {
      loops.push_back({face.data()->getTag()});
      for (ConstEdgeLoopIter edge(loop); !edge.isDone(); edge.increment()) {
        // The third face of makeBox() gives {3, -104, 109, -105, 110}: the two faces before it
        // made the edges 104 and 105, so it is on their side 1.
        int const side = edge.data()->getSide(face.data());
        loops.back().push_back(side == 0 ? edge.data()->getTag() : -edge.data()->getTag());
      }
    }
  }
  return loops;
}
