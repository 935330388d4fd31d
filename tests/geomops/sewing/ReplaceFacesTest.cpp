#include "geomops/sewing/ReplaceFaces.h"

#include <gtest/gtest.h>

#include "basalt/diagnostics/Reports.h"
#include "geomops/sewing/SampleSewing.h"
#include "topology/loops/EdgeLoopIter.h"

namespace {

// Each edge of the box's top with the one above it on a new face at z = 3.
struct TopReplacement {
  TopReplacement() : m_newFaces(makeHighSquare({0, 0}, {2, 2})) {
    Face* const newFace = getFace(*m_newFaces, 0);
    for (ConstEdgeLoopIter above(newFace); !above.isDone(); above.increment()) {
      for (ConstEdgeLoopIter it(*m_box.m_top.begin()); !it.isDone(); it.increment()) {
        XYZ const gap = getMiddle(*above.data()) - getMiddle(*it.data());
        if (almostEqual(gap, XYZ(0, 0, 2))) {
          m_attachments[it.data()->getTag()].append({const_cast<Edge*>(above.data()), newFace});
        }
      }
    }
    EXPECT_EQ(m_attachments.size(), 4u);
  }

  static XYZ getMiddle(Edge const& edge) {
    XYZ middle;
    EXPECT_EQ(edge.evalxyz(0.5, middle, nullptr, nullptr), ERR_SUCCESS);
    return middle;
  }

  Err replace() { return replaceFaces(m_box.m_geom.get(), &m_box.m_top, m_newFaces.get(), m_attachments); }

  Owner<Geometry> m_newFaces;
  BodyToSew m_box;
  crs::Map<int, Arr<EdgeOnFace>> m_attachments;
};

}

TEST(ReplaceFaces, attachesAReadyMadeTop) {
  TopReplacement top;
  ASSERT_EQ(top.replace(), ERR_SUCCESS);
  EXPECT_EQ(top.m_box.m_geom->getNumActiveFaces(), 6);
  EXPECT_EQ(top.m_box.getNumActiveEdges(), 12);
  expectSolid(*top.m_box.m_geom, 12);
}

TEST(ReplaceFaces, refusesAnIncompleteMap) {
  TopReplacement top;
  top.m_attachments.erase(top.m_attachments.begin());
  auto const before = getLoopTags(*top.m_box.m_geom);
  DbgReportCapture const reports;
  EXPECT_EQ(top.replace(), ERR_BAD_ARGUMENTS);
  EXPECT_EQ(reports.count("A boundary edge of the set of faces to be replaced is not included in the attachment map."),
            1);
  EXPECT_EQ(getLoopTags(*top.m_box.m_geom), before);
}
