/*
 * Finds the directions in which the intersection of a face and a surface leaves a common point,
 * and checks which of them stay on the face. findDirs projects the point on both partners and
 * passes it on either as parameters inside the face or as a point on one of its edges. In the
 * latter case directions that lead out of the face have to be dropped, and where a curve is
 * tangent to the boundary its curvature decides. The last test turns to surfaces that touch,
 * without any face.
 */
#include "booleans/solid/FaceIntersectionDirections.h"

#include <gtest/gtest.h>

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "intersection/PntOnEdge.h"
#include "pictor/curves/Tolerances.h"
#include "pictor/curves/analytic/GArc.h"
#include "pictor/curves/analytic/GLine.h"
#include "surfaces/analytic/CylSurf.h"
#include "surfaces/analytic/Plane.h"
#include "topology/SampleProfiles.h"
#include "topology/SampleSolids.h"
#include "topology/geometry/FaceIter.h"

namespace {

TessEpsCntrl const TOLS;
XYZ const X(1, 0, 0), Y(0, 1, 0), Z(0, 0, 1);

UV project(Surface const& surface, XYZ const& pnt) {
  UV uv;
  EXPECT_EQ(surface.projectPntToSurf(pnt, uv), ERR_SUCCESS);
  return uv;
}

// The point on a boundary edge of a face.
PntOnEdge findOnBoundary(Geometry& geom, Face const* face, XYZ const& pnt) {
  for (int i = 0; i < geom.allEdgeCount(); ++i) {
    Edge* const edge = geom.getEdgeList()[i];
    PntOnEdge found(edge, 0, EdgePnt());
    double dist;
    // The projection must come before the distance is read, and a result other than zero means
    // that it failed. At a corner several edges qualify, and the first one in the list is taken.
    if (edge->getSide(face) >= 0 && !edge->projectPnt(pnt, &found.m_edgeParam, &found.m_edgePnt, &dist) && dist < 1e-9)
      return found;
  }
  ADD_FAILURE() << "no edge there";
  return PntOnEdge();
}

struct Directions {
  Err err;
  Arr<EdgePntVec> dirs;
  Arr<double[3]> spaceDirs;
  Arr<EntersFacePair> entries;
};

Directions findDirs(Face const* face, PntOnEdge const* boundaryPnt, Surface const& other, XYZ const& pnt) {
  UV const uv = project(*face->getSurface(), pnt), otherUV = project(other, pnt);
  // The face gets either parameters or a boundary point, not both; the bare surface has no
  // boundary and gets parameters only.
  FaceOrSurfPnt const sides[2] = {{face, nullptr, boundaryPnt ? nullptr : static_cast<double const*>(uv), boundaryPnt},
                                  {nullptr, &other, otherUV, nullptr}};
  Directions found;
  found.err = findFaceOrSurfIntDirs(sides, /*append=*/false, TOLS, &found.dirs, &found.spaceDirs, &found.entries,
                                    /*allowDegenerate=*/true);
  return found;
}

// On the top of a box, from the middle of it, of its edge y = 0 and from its corner at the origin.
TEST(FaceIntersectionDirectionsTest, DirectionsThatLeaveTheFaceAreDropped) {
  Owner<Geometry> const box = makeBox();
  Face const* const top = getFace(*box, 1);
  struct {
    XYZ pnt, normal;
    // A plane across x cuts the top along y, and from the edge y = 0 only the direction Y leads
    // inwards. A plane along that edge keeps both directions. At the corner the plane across X + Y
    // runs along (1, -1), which leaves the face either way.
    std::vector<XYZ> dirs;
  } const cases[] = {
      {{0.5, 0.5, 1}, X, {Y, -Y}}, {{0.5, 0, 1}, X, {Y}},  {{0.5, 0, 1}, Y, {X, -X}},
      {{0, 0, 1}, Y, {X}},         {{0, 0, 1}, X + Y, {}},
  };
  for (auto const& c : cases) {
    SCOPED_TRACE(testing::Message() << c.pnt.x << " " << c.pnt.y << " across " << c.normal.x << " " << c.normal.y);
    // Only the first point has y > 0; the others are on the border and need an edge to go with
    // them.
    bool const isInside = c.pnt.y > 0;
    PntOnEdge const boundaryPnt = isInside ? PntOnEdge() : findOnBoundary(*box, top, c.pnt);
    Directions const found = findDirs(top, isInside ? nullptr : &boundaryPnt, Plane(c.normal, c.pnt), c.pnt);
    EXPECT_EQ(found.err, ERR_SUCCESS);
    ASSERT_EQ(found.spaceDirs.size(), int(c.dirs.size()));
    for (XYZ const& dir : c.dirs) {
      bool const isFound = std::any_of(found.spaceDirs.begin(), found.spaceDirs.end(),
                                       [&](double const* other) { return vecDist(dir, other) < 1e-9; });
      EXPECT_TRUE(isFound) << dir.x << " " << dir.y;
    }
  }
}

// A circle on the top of a cylinder touches its rim. Whether it goes on inside depends on its curvature.
TEST(FaceIntersectionDirectionsTest, CurvesAlongTheBoundaryMustBendIntoTheFace) {
  Owner<Geometry> const cylinder = makeCylinder();
  Face const* const top = getFace(*cylinder, 3);
  for (XYZ const& pnt : {XYZ(0, 1, 1), XYZ(1, 0, 1)}) {  // inside an edge and where two meet
    PntOnEdge const boundaryPnt = findOnBoundary(*cylinder, top, pnt);
    // The point lies on the rim of radius 1 at height 1, so this is a unit vector from the axis.
    XYZ const outwards = pnt - Z;
    for (auto [radius, isInside] :
         {std::pair(0.5, true), std::pair(1.0, true), std::pair(1.5, false), std::pair(-1.0, false)}) {
      SCOPED_TRACE(testing::Message() << "radius " << radius << " at x = " << pnt.x);
      // The circle passes through the point with its centre on the ray to the axis. Radius 0.5
      // stays within the rim, 1 is the rim itself and counts as inside, 1.5 is flatter and runs
      // outside, and -1 has its centre beyond the rim.
      CylSurf const other(X, Y, Z, pnt - outwards * radius, std::fabs(radius));
      Directions const found = findDirs(top, &boundaryPnt, other, pnt);
      EXPECT_EQ(found.err, ERR_SUCCESS);
      // Both ways along the tangent, or neither.
      EXPECT_EQ(found.dirs.size(), isInside ? 2 : 0);
      for (EntersFaceType const* entry : found.entries) {
        EXPECT_TRUE(entry[0] == EFT_ALONG_OUT_EDGE || entry[0] == EFT_ALONG_IN_EDGE);
        // The surface is without limits, so the curve enters it in any case.
        EXPECT_EQ(entry[1], EFT_ENTERS);
      }
    }
  }
}

// A prism over the half crescent between two circles that touch at the origin, or over a plate without it.
Owner<Geometry> makeCuspPrism(bool isAround) {
  double const half[2] = {0, PI};
  OwnerArr<CurveLoop> loops;
  Owner<CurveLoop> crescent(new CurveLoop(/*open=*/false));
  // As a hole the crescent runs clockwise: back along the small arc from x = 1 to the tip, out
  // along the large one to x = 2, and straight home. On its own it is an outer loop and takes the
  // same path the other way.
  if (isAround) {
    loops.append(makePolygonLoop({{-3, -3, 0}, {3, -3, 0}, {3, 3, 0}, {-3, 3, 0}}));
    crescent->append(new GArc(X * 0.5, 0.5, X, Y, half, 21));
    crescent->append(new GArc(X, 1, -X, Y, half, 22));
    crescent->append(new GLine(X * 2, X, 23));
  } else {
    crescent->append(new GArc(X, 1, X, Y, half, 21));
    crescent->append(new GArc(X * 0.5, 0.5, -X, Y, half, 22));
    crescent->append(new GLine(X, X * 2, 23));
  }
  loops.append(std::move(crescent));
  Owner<Geometry> geom(new Geometry(TOLS));
  EXPECT_EQ(geom->extrudeCurveLoops(loops, Z, 1, -1, -1, 1, 1, ElementId(), ElementId()), ERR_SUCCESS);
  return geom;
}

// Circles through the tip with their centres on the x axis. Along the cusp they run between its edges or beside them.
TEST(FaceIntersectionDirectionsTest, ACuspHoldsWhatBendsBetweenItsEdges) {
  for (bool isAround : {false, true}) {
    Owner<Geometry> const prism = makeCuspPrism(isAround);
    Face const* cap = nullptr;
    for (ConstActiveFaceIter face(prism.get()); !face.isDone() && !cap; face.increment()) {
      // Leaves out the sides, which are parallel to the extrusion, and takes the first of the two
      // caps.
      if (face.data()->isPlanar() && !face.data()->isParallelToVec(Z)) cap = face.data();
    }
    ASSERT_TRUE(cap);
    XYZ corner;
    EXPECT_EQ(cap->getFirstLoop()->first()->getEdgePntXyz(0, corner), ERR_SUCCESS);
    // Either cap may have been found, so the height is read from one of its edges.
    XYZ const tip(0, 0, corner.z);
    PntOnEdge const boundaryPnt = findOnBoundary(*prism, cap, tip);
    for (auto [radius, isBetween] :
         {std::pair(0.3, false), std::pair(0.75, true), std::pair(1.5, false), std::pair(-1.0, false)}) {
      SCOPED_TRACE(testing::Message() << "radius " << radius << (isAround ? " around" : " inside"));
      // Passes through the tip for any radius. The edges of the crescent have radii 0.5 and 1
      // there, so 0.75 runs between them and 0.3 and 1.5 do not; -1 bends to the other side.
      CylSurf const other(X, Y, Z, X * radius, std::fabs(radius));
      Directions const found = findDirs(cap, &boundaryPnt, other, tip);
      EXPECT_EQ(found.err, ERR_SUCCESS);
      // The crescent lies at y > 0. Its own cap holds one direction if the circle runs between the
      // edges and none otherwise. In the plate the way to negative y is free for every radius, and
      // the other one is lost just where the crescent is cut out.
      EXPECT_EQ(found.dirs.size(), isAround ? (isBetween ? 1 : 2) : isBetween ? 1 : 0);
    }
  }
}

TEST(FaceIntersectionDirectionsTest, TouchingSurfacesGivePrincipalDirections) {
  XYZ const pnt(0, 1, 0);
  CylSurf const cylinder(X, Y, Z, XYZ(), 1);
  Plane const plane(Y, pnt);
  Arr<EdgePntVec> dirs;
  Arr<double[3]> spaceDirs;
  // The cylinder and the plane y = 1 touch along a line through the point. The principal
  // directions there are the axis Z and, across it, X.
  UV const uvs[2] = {project(cylinder, pnt), project(plane, pnt)};
  ASSERT_EQ(findDegenSurfIntDirs(&cylinder, uvs[0], &plane, uvs[1], TOLS, &dirs, &spaceDirs), ERR_SUCCESS);
  ASSERT_EQ(dirs.size(), 4);
  for (int i = 0; i < 4; ++i) {
    // For a unit vector across y this sum is 1 only along x or z; halfway between them it would be
    // about 1.41.
    EXPECT_NEAR(std::fabs(spaceDirs[i][0]) + std::fabs(spaceDirs[i][2]), 1, 1e-9);
    // The directions come in opposite pairs, one after the other, and the two pairs are at right
    // angles.
    if (i % 2 == 1) EXPECT_LT((XYZ(spaceDirs[i]) + XYZ(spaceDirs[i - 1])).length(), 1e-9);
  }
  EXPECT_NEAR(vecDot(spaceDirs[0], spaceDirs[2]), 0, 1e-9);

  DbgReportCapture const reports;
  // Tilted by about 5.7 degrees, which is too much to count as touching.
  Plane const tilted(XYZ(0.1, 1, 0), pnt);
  EXPECT_EQ(findDegenSurfIntDirs(&cylinder, uvs[0], &tilted, project(tilted, pnt), TOLS, &dirs, nullptr),
            ERR_BAD_ARGUMENTS);
  EXPECT_EQ(reports.count("Surfaces are not sufficiently tangential."), 1);
}

}
