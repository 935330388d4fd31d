/*
 * Checks compareGeometries by changing a copy of a sample body and comparing it with the original.
 * A case lists its changes, which makeChanged applies in order to a new copy, so the cases can
 * share the sample bodies. The answer is checked as a flag, as lists of tags and as a region,
 * which has to be no box or a single one. The second test spoils the tags of the copy and expects
 * an error together with the widest answer, a change everywhere.
 */
#include "geomops/compare/CompareGeometries.h"

#include <gtest/gtest.h>

#include <cmath>
#include <functional>

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "geomops/compare/ChangedGeomIdInfo.h"
#include "geomops/offset/OffsetFaces.h"
#include "surfaces/SurfaceCast.h"
#include "surfaces/analytic/Plane.h"
#include "topology/SampleSolids.h"
#include "topology/copying/GeomCopyData.h"

namespace {

using Change = std::function<void(Geometry&)>;
using Tags = std::vector<int>;

Tags toTags(crs::Set<int> const& tags) { return Tags(tags.begin(), tags.end()); }

// In the order of the record.
std::vector<Tags> toLists(ChangedGeomIdInfo const& ids) {
  return {toTags(ids.m_facesOnlyInFirst), toTags(ids.m_facesOnlyInSecond), toTags(ids.m_changedFaces),
          toTags(ids.m_edgesOnlyInFirst), toTags(ids.m_edgesOnlyInSecond), toTags(ids.m_changedEdges)};
}

// The result is null when no edge has the tag. The changes below use it at once, so they must ask
// for a tag that the body has, such as 101 or 104 of the box.
Edge* findEdge(Geometry& geom, int tag) {
  for (int i = 0; i < geom.allEdgeCount(); ++i) {
    if (Edge* const edge = geom.getEdgeList()[i]; edge->getTag() == tag) return edge;
  }
  return nullptr;
}

void raise(Geometry& geom, int faceIdx) {
  EXPECT_EQ(offsetFace(&geom, 0.5, getFace(geom, faceIdx), /*bValidate=*/true, /*bMergeEquivalentEdges=*/false,
                       /*bCopyOffsetFaces=*/false),
            ERR_SUCCESS);
}

void raiseTop(Geometry& geom) { raise(geom, 1); }

void reverseEdges(Geometry& geom) {
  for (int i = 0; i < geom.allEdgeCount(); ++i) EXPECT_EQ(geom.getEdgeList()[i]->reverseParametrization(), ERR_SUCCESS);
}

// Gives the same faces other parameters.
void reparametrize(Geometry& geom, double angle) {
  // The cast takes it that the faces are planes, so this works for the box but not for the
  // cylinder.
  for (int i = 0; i < geom.m_faces.size(); ++i) {
    auto const* const plane = surfaceCast<Plane>(getFace(geom, i)->getSurface());
    // The new origin lies in the old plane, 3 along x and 2 back along y, so the surface stays the
    // same set of points while its parameters shift.
    XYZ const x = plane->getXDir(), y = plane->getYDir(), origin = plane->getOrigin() + x * 3 - y * 2;
    // Both axes turn by the same angle and stay perpendicular, so the old normal still fits them.
    // A quarter turn makes the new x the old y, and the new y the old x reversed.
    XYZ const newX = x * std::cos(angle) + y * std::sin(angle), newY = y * std::cos(angle) - x * std::sin(angle);
    Owner<Plane> replacement(new Plane(newX, newY, plane->getNorm(), origin));
    EXPECT_EQ(getFace(geom, i)->reparamPlaneUV(0, 0, &replacement), ERR_SUCCESS);
  }
}

void movePlanes(Geometry& geom) { reparametrize(geom, 0); }
void turnPlanes(Geometry& geom) { reparametrize(geom, HALF_PI); }

void divideEdge(Geometry& geom) {
  Edge* const edge = findEdge(geom, 101);
  EdgePnt middle;
  ASSERT_EQ(edge->evalUV(0.5, &middle), ERR_SUCCESS);
  Edge* pieces[2];
  // A failed assertion leaves just this function, and the test goes on with an undivided edge. The
  // pieces don't take over the tag 101, so they get tags of their own that the case can name.
  ASSERT_EQ(edge->split(0.5, middle, &geom, &pieces[0], &pieces[1], /*copyTag=*/false, /*reuseThisAsEdge1=*/false,
                        /*hist1=*/nullptr, /*hist2=*/nullptr),
            ERR_SUCCESS);
  pieces[0]->setTag(201);
  pieces[1]->setTag(202);
}

Owner<Geometry> makeChanged(Geometry const& geom, std::vector<Change> const& changes) {
  // The copy has to keep the tags of the original, since the comparison pairs faces and edges by
  // them. The case without changes would fail otherwise.
  Owner<Geometry> copy(geom.copy(GeomCopyData(/*generator=*/nullptr)));
  for (Change const& change : changes) change(*copy);
  return copy;
}

void expectOneBox(RegionOfChange const& region, Outline const& expected, double tol) {
  EXPECT_FALSE(region.isInfinite());
  // An empty expected outline stands for a region without boxes, not for one that holds an empty
  // box.
  ASSERT_EQ(region.getOutlines().size(), expected.isEmpty() ? 0 : 1);
  if (expected.isEmpty()) return;
  Outline const& box = region.getOutlines()[0];
  EXPECT_LE(vecDist(box.m_min, expected.m_min), tol);
  EXPECT_LE(vecDist(box.m_max, expected.m_max), tol);
}

}

TEST(CompareGeometries, ChangesAreLocated) {
  Owner<Geometry> const box = makeBox(), cylinder = makeCylinder();
  // Raising the top of the unit box by 0.5 adds the space from z = 1 to z = 1.5, and just that is
  // the region. The removed half of the cylinder wall lies at y from 0 to 1.
  Outline const nowhere, aboveBox(XYZ(0, 0, 1), XYZ(1, 1, 1.5)), halfCylinder(XYZ(-1, 0, 0), XYZ(1, 1, 1));
  // The top has tag 2. The four sides change with it because they grow, and so do the four edges
  // of the top and the four uprights. The bottom, 1, and its edges 101 to 104 stay as they are.
  std::vector<Tags> const none(6), raised = {{}, {}, {2, 3, 4, 5, 6}, {}, {}, {105, 106, 107, 108, 109, 110, 111, 112}};
  std::vector<Tags> const allOfBox = {{}, {}, {1, 2, 3, 4, 5, 6},
                                      {}, {}, {101, 102, 103, 104, 105, 106, 107, 108, 109, 110, 111, 112}};
  struct Case {
    char const* name;
    Geometry const* body;
    std::vector<Change> changes;
    bool isChanged;
    std::vector<Tags> ids;
    Outline region;
  };
  // Renaming or dividing edge 101 moves no point, so the region is empty, yet it counts as a
  // change of the edge and of the faces 1 and 6 beside it. Other parameters or edges that run
  // backwards don't count at all.
  Case const cases[] = {
      {"nothing", box.get(), {}, false, none, nowhere},
      {"planes moved", box.get(), {movePlanes}, false, none, nowhere},
      {"planes turned", box.get(), {turnPlanes}, false, none, nowhere},
      {"edges stored backwards", box.get(), {reverseEdges}, false, none, nowhere},
      {"inside out",
       box.get(),
       {[](Geometry& geom) { geom.flipOrientation(); }},
       true,
       allOfBox,
       Outline(XYZ(), XYZ(1, 1, 1))},
      {"top raised", box.get(), {raiseTop}, true, raised, aboveBox},
      {"top raised, planes moved", box.get(), {raiseTop, movePlanes}, true, raised, aboveBox},
      {"top raised, planes turned", box.get(), {raiseTop, turnPlanes}, true, raised, aboveBox},
      {"edge with another tag",
       box.get(),
       {[](Geometry& geom) { findEdge(geom, 101)->setTag(201); }},
       true,
       {{}, {}, {1, 6}, {101}, {201}, {}},
       nowhere},
      {"edge in two pieces", box.get(), {divideEdge}, true, {{}, {}, {1, 6}, {101}, {201, 202}, {101}}, nowhere},
      {"top of a cylinder raised",
       cylinder.get(),
       {[](Geometry& geom) { raise(geom, 3); }},
       true,
       {{}, {}, {1, 2, 4}, {}, {}, {102, 103, 105, 106}},
       Outline(XYZ(-1, -1, 1), XYZ(1, 1, 1.5))},
      {"half of the shell gone",
       cylinder.get(),
       {[](Geometry& geom) { geom.removeFace(getFace(geom, 0), /*makeInactive=*/true); }},
       true,
       {{1}, {}, {2, 3, 4}, {}, {}, {}},
       halfCylinder},
  };
  for (Case const& c : cases) {
    SCOPED_TRACE(c.name);
    Owner<Geometry> const changed = makeChanged(*c.body, c.changes);
    TessEpsCntrl const tol;
    // Starts as the wrong answer, so that a call that leaves the flag alone is noticed.
    bool isChanged = !c.isChanged;
    RegionOfChange region;
    ChangedGeomIdInfo ids;
    ASSERT_EQ(compareGeometries(c.body, changed.get(), tol, &isChanged, &region, &ids), ERR_SUCCESS);
    EXPECT_EQ(isChanged, c.isChanged);
    EXPECT_EQ(toLists(ids), c.ids);
    // The box has flat faces and is held to the vertex tolerance. The bounds of the round cylinder
    // may be off by twice the tessellation tolerance.
    double const accuracy = c.body == box.get() ? tol.getVertexEps() : 2 * tol.getTessTol();
    expectOneBox(region, c.region, accuracy);

    // Flag and region must not depend on the order of the bodies. The ids are left out, as the
    // lists for the first and the second body would trade places.
    ASSERT_EQ(compareGeometries(changed.get(), c.body, tol, &isChanged, &region, /*changedIds=*/nullptr), ERR_SUCCESS);
    EXPECT_EQ(isChanged, c.isChanged);
    expectOneBox(region, c.region, accuracy);

    ASSERT_EQ(compareGeometries(c.body, changed.get(), tol, &isChanged, /*region=*/nullptr, /*changedIds=*/nullptr),
              ERR_SUCCESS);
    EXPECT_EQ(isChanged, c.isChanged);
  }
}

TEST(CompareGeometries, TagsMustBeSetAndUnique) {
  Owner<Geometry> const box = makeBox();
  struct Case {
    char const* warning;
    Change change;
  };
  // The face at index 3 has tag 4 and the one at index 0 has tag 1, so giving the former tag 1
  // makes a duplicate.
  Case const cases[] = {
      {"Unset face tag.", [](Geometry& geom) { getFace(geom, 3)->setTag(-1); }},
      {"Duplicate face tags.", [](Geometry& geom) { getFace(geom, 3)->setTag(1); }},
      {"Unset edge tag.", [](Geometry& geom) { findEdge(geom, 104)->setTag(-1); }},
      {"Duplicate edge tags.", [](Geometry& geom) { findEdge(geom, 104)->setTag(101); }},
  };
  for (Case const& c : cases) {
    SCOPED_TRACE(c.warning);
    DbgReportCapture const reports;
    bool isChanged = false;
    RegionOfChange region;
    // The changed copy is a temporary that lives until the end of the whole expression, which is
    // long enough for the call.
    EXPECT_EQ(compareGeometries(box.get(), makeChanged(*box, {c.change}).get(), TessEpsCntrl(), &isChanged, &region,
                                /*changedIds=*/nullptr),
              ERR_BAD_ARGUMENTS);
    EXPECT_EQ(reports.count(c.warning), 1);
    // On failure the caller is told that everything may have changed, so one that overlooks the
    // error doesn't take the bodies for equal.
    EXPECT_TRUE(isChanged);
    EXPECT_TRUE(region.isInfinite());
  }
}
