/*
 * Replaces faces of a box by ready-made ones, given a map from the tag of each boundary edge to
 * the new edges that take its place. The map is built by geometry: a new edge belongs to the old
 * one whose distance from its middle is exactly 2. The results are judged by counts of active
 * faces and edges and by the volume, a refusal by unchanged loops and one report.
 */
#include "geomops/sewing/ReplaceFaces.h"

#include <gtest/gtest.h>

#include "basalt/diagnostics/Reports.h"
#include "geomops/sewing/SampleSewing.h"
#include "topology/loops/EdgeLoopIter.h"

namespace {

// A new top at z = 3 for the box, whose edges are attached to those right below them. The front one may come in two pieces.
struct TopReplacement {
  explicit TopReplacement(bool isFrontDivided = false)
      : m_newFaces(isFrontDivided
                       ? makeTargets({{0, 0, 3}, {1, 0, 3}, {2, 0, 3}, {2, 2, 3}, {0, 2, 3}}, {{0, 1, 2, 3, 4}})
                       : makeHighSquare({0, 0}, {2, 2})) {
    m_attachments = attach(*m_newFaces, *m_box.m_top.begin());
  }

  static crs::Map<int, Arr<EdgeOnFace>> attach(Geometry const& newFaces, Face const* oldFace) {
    crs::Map<int, Arr<EdgeOnFace>> attachments;
    Face* const newFace = getFace(newFaces, 0);
    for (EdgeLoopIter above(newFace); !above.isDone(); above.increment()) {
      for (ConstEdgeLoopIter below(oldFace); !below.isDone(); below.increment()) {
        // One old edge may collect several new ones, in the order of the new loop. With a divided
        // front both pieces end up under the same tag.
        if (isRightAbove(*above.data(), *below.data())) {
          attachments[below.data()->getTag()].append({above.data(), newFace});
        }
      }
    }
    // All four sides of the old face need an entry, or replaceFaces refuses the map.
    EXPECT_EQ(attachments.size(), 4u);
    return attachments;
  }

  static bool isRightAbove(Edge const& above, Edge const& below) {
    XYZ middle;
    double t, dist;
    EdgePnt pnt;
    EXPECT_EQ(above.evalxyz(0.5, middle, nullptr, nullptr), ERR_SUCCESS);
    EXPECT_EQ(below.projectPnt(middle, &t, &pnt, &dist), ERR_SUCCESS);
    // The ends of the box and their replacements are 2 apart, from z = 1 to 3 or from 0 to -2. The
    // middle (1, 0, 3) is 2 from the front edge but 2.24 from the edges beside it.
    return almostEqual(dist, 2);
  }

  Err replace() { return replaceFaces(m_box.m_geom.get(), &m_box.m_top, m_newFaces.get(), m_attachments); }

  Owner<Geometry> m_newFaces;
  BodyToSew m_box;
  crs::Map<int, Arr<EdgeOnFace>> m_attachments;
};

}

TEST(ReplaceFaces, attachesAReadyMadeTop) {
  for (bool const isFrontDivided : {false, true}) {
    SCOPED_TRACE(isFrontDivided);
    TopReplacement top(isFrontDivided);
    ASSERT_EQ(top.replace(), ERR_SUCCESS);
    EXPECT_EQ(top.m_box.m_geom->getNumActiveFaces(), 6);
    // Four edges below, four upright and four above; a divided front adds one.
    EXPECT_EQ(top.m_box.getNumActiveEdges(), isFrontDivided ? 13 : 12);
    expectSolid(*top.m_box.m_geom, 12);
  }
}

TEST(ReplaceFaces, replacesBothEndsInTurn) {
  BodyToSew box;
  Owner<Geometry> const high = makeHighSquare({0, 0}, {2, 2});
  Owner<Geometry> const low = makeTargets({{0, 0, -2}, {0, 2, -2}, {2, 2, -2}, {2, 0, -2}}, {{0, 1, 2, 3}});
  Arr<crs::Set<Face*>> faceSets;
  Arr<Geometry*> newFaces;
  Arr<crs::Map<int, Arr<EdgeOnFace>>> attachments;
  // Both maps are made before anything is replaced, while the box still has both old ends. The
  // solid then reaches from z = -2 to 3, which gives 4 * 5 = 20.
  for (int const end : {1, 0}) {
    faceSets.append({getFace(*box.m_geom, end)});
    newFaces.append(end == 1 ? high.get() : low.get());
    attachments.append(TopReplacement::attach(*newFaces.back(), getFace(*box.m_geom, end)));
  }
  ASSERT_EQ(replaceFaces(box.m_geom.get(), faceSets, newFaces, attachments), ERR_SUCCESS);
  EXPECT_EQ(box.m_geom->getNumActiveFaces(), 6);
  EXPECT_EQ(box.getNumActiveEdges(), 12);
  expectSolid(*box.m_geom, 20);
}

TEST(ReplaceFaces, refusesAnIncompleteMap) {
  TopReplacement top;
  // Any one of the four entries will do, as each side of the top is a boundary edge.
  top.m_attachments.erase(top.m_attachments.begin());
  auto const before = getLoopTags(*top.m_box.m_geom);
  DbgReportCapture const reports;
  EXPECT_EQ(top.replace(), ERR_BAD_ARGUMENTS);
  EXPECT_EQ(reports.count("A boundary edge of the set of faces to be replaced is not included in the attachment map."),
            1);
  EXPECT_EQ(getLoopTags(*top.m_box.m_geom), before);
}
