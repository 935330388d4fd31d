/*
 * Checks how crop planes shorten or remove lines. For each row of a table the planes go into the
 * record of a fresh view, computeClipDists runs on them, and only then does clipByCropPlanes cut
 * two sample lines in place. The x coordinates of the starts and ends that are left, and the
 * returned flag, are compared with the row.
 */
#include "VHLR/quadtree/lines/CropClipping.h"

#include <gtest/gtest.h>

#include "VHLR/quadtree/SampleView.h"
#include "VHLR/quadtree/lines/SplitLines.h"
#include "VHLR/quadtree/objects/MakeObjects.h"
#include "pictor/curves/analytic/GLine.h"

namespace {

struct Plane {
  XYZ pnt, normal;
};

// Lines from x = -2 to 2 at y = 0, 1, 2, ... in front of the eye.
struct SampleLines {
  OwnerArr<GLine> m_curves;
  OwnerArr<LineVHLR> m_lines;
  Outline m_box;

  SampleLines(int count, bool perspective) {
    for (int i = 0; i < count; ++i) {
      m_curves.append(new GLine(XYZ(-2, i, -2000), XYZ(2, i, -2000)));
      m_lines.append(createGCurveVHLR(nullptr, nullptr, m_curves[i], nullptr));
      // The box of a line has to be computed before it is added to m_box, which the clipping gets
      // along with the lines.
      updateLineViewBox(*m_lines[i], perspective);
      m_box.add(m_lines[i]->m_viewBox);
    }
  }
  // Where the lines start and end, one after the other.
  std::vector<double> getEnds() const {
    std::vector<double> ends;
    for (int i = 0; i < m_lines.size(); ++i) {
      Arr<double[3]> pnts;
      m_lines[i]->getViewPoints(pnts, /*perspective=*/false);
      ends.insert(ends.end(), {pnts.front()[0], pnts.back()[0]});
    }
    return ends;
  }
};

TEST(CropClippingTest, WhatLiesInsideTheCropRegionStays) {
  // A plane keeps the side its normal points to: left keeps x >= -1, right keeps x <= 1, above
  // drops the line at y = 0 but not the one at y = 1, and far lies beyond both lines, so nothing
  // is left.
  Plane const left = {{-1, 0, 0}, {5, 0, 0}}, right = {{1, 0, 0}, {-1, 0, 0}}, above = {{0, 0.5, 0}, {0, 1, 0}},
              far = {{0, 100, 0}, {0, 1, 0}};
  struct {
    std::vector<Plane> planes;
    bool perspective, detailLayer;
    std::vector<double> ends;
  } const cases[] = {
      {{}, false, false, {-2, 2, -2, 2}},
      {{left, right}, false, false, {-1, 1, -1, 1}},
      {{left, right}, true, false, {-1, 1, -1, 1}},
      {{above}, false, false, {-2, 2}},
      {{left, far}, false, false, {}},
      {{left}, false, true, {-2, 2, -2, 2}},  // a single plane is that of the view's depth
      {{left, right}, false, true, {-1, 1, -1, 1}},
      {{left}, true, true, {-1, 2, -1, 2}},
  };
  for (auto const& test : cases) {
    SCOPED_TRACE(&test - cases);
    SampleView const view(test.perspective);
    for (Plane const& plane : test.planes) {
      view.getRecord().getCropPlanesFW().append(plane.pnt);
      view.getRecord().getCropPlanesFW().append(plane.normal);
    }
    view.getRecord().computeClipDists(Trf());
    SampleLines sample(2, test.perspective);
    // False only if both lines keep their full span, as with no planes or with a lone plane in a
    // parallel detail layer.
    bool const changes = test.ends != std::vector<double>{-2, 2, -2, 2};
    EXPECT_EQ(clipByCropPlanes(view.getRecord(), test.detailLayer, sample.m_box, sample.m_lines, nullptr), changes);
    std::vector<double> const ends = sample.getEnds();
    ASSERT_EQ(ends.size(), test.ends.size());
    for (size_t i = 0; i < ends.size(); ++i) EXPECT_NEAR(ends[i], test.ends[i], 1e-9);
  }
}

}
