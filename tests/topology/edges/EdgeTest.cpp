/*
 * Checks single edges: the tags they get, what their copies keep, how points added on one face are
 * placed on the other, and how points are traced between two faces. The tests on placing points
 * build their own faces on chosen surfaces, while the rest borrow edges from sample solids. A last
 * test compares the text dumps of two equal boxes, with pointers shown and with pointers
 * suppressed.
 */
#include "topology/edges/Edge.h"

#include <gtest/gtest.h>

#include "basalt/Debug.h"
#include "basalt/diagnostics/Reports.h"
#include "history/FaceHist.h"
#include "history/HistTypes.h"
#include "history/LocalGeomGenerator.h"
#include "pictor/curves/analytic/GLine.h"
#include "surfaces/analytic/ConeSurf.h"
#include "surfaces/analytic/CylSurf.h"
#include "surfaces/analytic/Plane.h"
#include "surfaces/revolved/SurfRev.h"
#include "topology/SampleSolids.h"

namespace {

// Walks i steps along the face's loop from its first edge, so 0 gives the first edge itself and
// larger values go round the ring.
Edge* getEdge(Geometry& geom, int face, int i) {
  Edge* edge = getFace(geom, face)->getFirstLoop()->first();
  while (i-- > 0) edge = edge->next(getFace(geom, face));
  return edge;
}

Arr<EdgePnt> getPnts(Edge const& edge) {
  Arr<EdgePnt> pnts;
  edge.getEdgePnts(&pnts);
  return pnts;
}

TEST(Edge, tagsComeFromTheHistory) {
  Geometry geom{TessEpsCntrl()};
  EdgeHist const hist(SplitEdge, 7, 0, -1);
  EXPECT_EQ((new Edge(&geom, &hist, nullptr, nullptr, true, false))->getTag(), -1);  // no generator

  LocalGeomGenerator generator;
  geom.setCurGeomGenerator(&generator);
  Edge* const edge = new Edge(&geom, &hist, nullptr, nullptr, true, true);
  EXPECT_GE(edge->getTag(), 0);
  EXPECT_EQ(edge->m_edgeFlags, EF_FLIPPED | EF_ARC);
  // The tag depends on the history alone: this edge differs in both flags and still gets the same
  // one.
  EXPECT_EQ((new Edge(&geom, &hist, nullptr, nullptr, false, false))->getTag(), edge->getTag());
  // The generator was declared after geom and is destroyed before it, so geom must let go of it
  // here.
  geom.setCurGeomGenerator(nullptr);
}

TEST(Edge, copiesKeepWhatIsAskedFor) {
  Owner<Geometry> const cylinder = makeCylinder();
  Edge* const edge = getEdge(*cylinder, 0, 0);
  // A plain copy takes over flags and points, but without links it is in no loop and therefore not
  // active.
  Edge* const plain = edge->copy(cylinder.get(), nullptr, /*copyLinks=*/false, /*keepTag=*/false);
  EXPECT_EQ(plain->getTag(), -1);
  EXPECT_EQ(plain->m_edgeFlags, edge->m_edgeFlags);
  EXPECT_EQ(plain->numPnts(), edge->numPnts());
  EXPECT_FALSE(plain->isActive());
  Edge* const twin = edge->copy(cylinder.get(), nullptr, /*copyLinks=*/true, /*keepTag=*/true);
  EXPECT_EQ(twin->getTag(), edge->getTag());
  EXPECT_EQ(twin->m_next[1], edge->m_next[1]);
  EdgeHist const hist(SplitEdge, 7, 0, -1);
  // A history asks for a new tag and keepTag for the old one; the two together are refused with
  // null.
  EXPECT_EQ(edge->copy(cylinder.get(), &hist, false, /*keepTag=*/true), nullptr);
}

TEST(Edge, pointsGoOnAcrossTheSeamOfACylinder) {
  Geometry geom{TessEpsCntrl()};
  auto* const cap = new Face(nullptr, new Plane, &geom, false);
  auto* const shell =
      new Face(nullptr, new CylSurf(XYZ(1, 0, 0), XYZ(0, 1, 0), XYZ(0, 0, 1), XYZ(), 2.0), &geom, false);
  auto* const edge = new Edge(&geom, nullptr, cap, shell, false, false);
  // The angles pass TWO_PI, about 6.283, between the second and the third point.
  for (double const angle : {6.2, 6.27, 0.01, 0.05}) {
    // The cap is the plane z = 0, where (u, v) is simply (x, y); the angle on the shell has to be
    // worked out by the edge.
    double const uv[2] = {2 * std::cos(angle), 2 * std::sin(angle)};
    EXPECT_EQ(edge->addEdgePnt(0, uv, false, true, false), ERR_SUCCESS);
  }
  Arr<EdgePnt> const pnts = getPnts(*edge);
  ASSERT_EQ(pnts.size(), 4);
  // The angle must grow by about 0.023 here. Starting over at the seam would give a jump of -6.26
  // instead, and the edge would seem to run back around the cylinder.
  EXPECT_NEAR(pnts[2][1][0] - pnts[1][1][0], 0.01 + TWO_PI - 6.27, 1e-9);
  EXPECT_NEAR(pnts[3][1][0] - pnts[0][1][0], 0.05 + TWO_PI - 6.2, 1e-9);

  // So do points in space, which are first placed on side 0.
  auto* const other = new Edge(&geom, nullptr, shell, cap, false, false);
  for (double const angle : {6.2, 6.27, 0.01, 0.05})
    EXPECT_EQ(other->addEdgePnt(XYZ(2 * std::cos(angle), 2 * std::sin(angle), 0), false, true), ERR_SUCCESS);
  Arr<EdgePnt> const placed = getPnts(*other);
  ASSERT_EQ(placed.size(), 4);
  EXPECT_NEAR(placed[2][0][0] - placed[1][0][0], 0.01 + TWO_PI - 6.27, 1e-9);
  EXPECT_NEAR(placed[3][0][0] - placed[0][0][0], 0.05 + TWO_PI - 6.2, 1e-9);
}

TEST(Edge, pointsAtAnApexKeepTheirAngle) {
  // The angle is counted from x, which points along +y. The rim point (1, 0, 1) thus lies a
  // quarter turn away from angle 0, so that an angle of 0 merely filled in at the apex would be
  // noticed.
  XYZ const x(0, 1, 0), y(-1, 0, 0), axis(0, 0, 1);
  // Turning the line from the origin to (0, 1, 1) about the axis gives the same cone of 45
  // degrees.
  GLine const ruling(XYZ(), x + axis);
  for (Surface* surface : {static_cast<Surface*>(new ConeSurf(x, y, axis, XYZ(), PI / 4)),
                           static_cast<Surface*>(new SurfRev(x, y, axis, XYZ(), &ruling))}) {
    SCOPED_TRACE(surface->surfaceType());
    Geometry geom{TessEpsCntrl()};
    auto* const cone = new Face(nullptr, surface, &geom, false);
    // The plane y = 0 holds the axis of the cone.
    auto* const section = new Face(nullptr, new Plane(XYZ(1, 0, 0), XYZ(0, 0, 1), XYZ()), &geom, false);
    auto* const edge = new Edge(&geom, nullptr, section, cone, false, false);
    double const apex[2] = {0, 0}, rim[2] = {1, 1};
    // At the apex every angle means the same point in space, so the projection can't tell which to
    // use. The rim comes first, and its angle is carried over.
    EXPECT_EQ(edge->add2EdgePnts(0, rim, apex, false), ERR_SUCCESS);
    EXPECT_NEAR(edge->m_last[1][0], edge->m_first[1][0], 1e-12);
    EXPECT_NE(edge->m_last[1][0], 0);

    auto* const other = new Edge(&geom, nullptr, section, cone, false, false);
    // Here the apex comes first and there is no earlier angle to carry over. The call reports
    // this, but both points are added all the same.
    EXPECT_EQ(other->add2EdgePnts(0, apex, rim, false), ERR_SINGULAR);
    EXPECT_EQ(other->numPnts(), 2);
  }
}

TEST(Edge, facesAreTracedFromPointToPoint) {
  Owner<Geometry> const cylinder = makeCylinder();
  Edge* const edge = getEdge(*cylinder, 0, 0);
  ASSERT_TRUE(edge->is3DArc());
  Arr<EdgePnt> const before = getPnts(*edge);
  // Setting points drops the arc mark even when they are the same points, so the trace below has
  // to bring it back.
  edge->setEdgePnts(before, false);
  EXPECT_FALSE(edge->is3DArc());
  EXPECT_EQ(edge->setEdgePntsByIntersectingFaces(TessEpsCntrl(), before[0], before.back(), nullptr, true), ERR_SUCCESS);
  EXPECT_TRUE(edge->is3DArc());
  XYZ middle;
  // Only the two ends were handed over. A middle point at distance 1 from the origin shows that
  // the trace followed the circle and not the chord.
  EXPECT_EQ(edge->getEdgePntXyz(edge->numPnts() / 2, middle), ERR_SUCCESS);
  EXPECT_NEAR(vecLength(middle), 1, 1e-9);

  DbgReportCapture reports;
  // One point is too few for an edge. The refused call must change nothing, and the surviving arc
  // mark shows that, since an accepted call would have cleared it.
  edge->setEdgePnts(Arr<EdgePnt>(1), false);
  EXPECT_EQ(reports.count("Invalid input for Edge::setEdgePnts"), 1);
  EXPECT_TRUE(edge->is3DArc());
}

TEST(Edge, dumpsCanBeComparedWithoutPointers) {
  Owner<Geometry> const first = makeBox(), second = makeBox();
  DebugModes::DebugMode const* const suppress = DebugModes::find("SuppressPointersInDump");
  auto const dump = [](Geometry& geom, int verbosity) {
    AString text;
    ADumpContext context(&text);
    context.setVerbosity(verbosity);
    getFace(geom, 1)->getFirstLoop()->dump(context);
    return text.str();
  };
  // The boxes are equal but lie at different addresses, which the dumps show at this verbosity.
  EXPECT_NE(dump(*first, 3), dump(*second, 3));
  suppress->set(true);
  std::string const text = dump(*first, 3);
  EXPECT_EQ(text, dump(*second, 3));
  // The mode outlives this test, so it is switched off as soon as both dumps are taken.
  suppress->set(false);
  for (char const* part : {"pEdge = [ptr suppressed] (tag = 105) has 2 points\n", "; not an Edge): \n",
                           "Edge is NOT flipped. Visibility: 0\n", "[  1.000   0.000   1.000]\n",
                           "Face[0] has tag 2, Face[1] has tag 3"}) {
    EXPECT_NE(text.find(part), std::string::npos) << part << "\nin\n" << text;
  }
}

}
