/*
 * Checks what reaches an output after clipping. The clipper travels from the view through the
 * viewport info to the context, GClippedOutput applies it to each primitive and hands on what is
 * left, and the recording context's log shows what arrived. A handmade half space gives results
 * that can be worked out by hand, and GNodeClipper then cuts at planes. View, clipper and viewport
 * are held by pointer, so the tests declare them before the context and keep them until the end.
 */
#include <gtest/gtest.h>

#include "VHLR/clipping/GNodeClipper.h"
#include "pictor/draw/GImage.h"
#include "pictor/draw/GRecordingContext.h"
#include "pictor/draw/GView.h"

namespace {

// Keeps x >= 0.
class HalfSpace : public ClipInterface {
 public:
  // The three cutting methods all test for x < 0, so points at x = 0 are kept.
  NodeClipStatus clipPoint(double const* p) override { return p[0] < 0 ? NodeClipOutside : NodeClipInside; }
  // Cuts in place: the end that lies outside is overwritten with the crossing, and its entry in
  // params moves along. The caller has to pass params and the three arrays.
  NodeClipStatus clipLine(double p0[3], double p1[3], double* params, Arr<double[3]>* starts, Arr<double[3]>* ends,
                          Arr<double[2]>* ranges) override {
    if (p0[0] >= 0 && p1[0] >= 0) return NodeClipInside;
    if (p0[0] < 0 && p1[0] < 0) return NodeClipOutside;
    bool const startsOutside = p0[0] < 0;
    // From x = -1 to x = 3 this is -1 / -4 = 0.25. The ends lie on different sides here, so the
    // divisor can't be zero.
    double const t = p0[0] / (p0[0] - p1[0]);
    vecLinCom(1 - t, p0, t, p1, startsOutside ? p0 : p1);
    params[startsOutside ? 0 : 1] = params[0] + (params[1] - params[0]) * t;
    starts->append(p0);
    ends->append(p1);
    ranges->append(params);
    return NodeClipClipped;
  }
  // Into one polygon, without the side that leads back to the start.
  NodeClipStatus clipPolyLine(Arr<double[3]> const& pnts, Arr<double[3]>* polygon, Arr<Arr<double[3]>>*, double const*,
                              Arr<double[2]>*, Arr<double[2]>*) override {
    // A crossing is added before the point that follows it, which keeps the corners in order. Of
    // the square below, (-1, 0) is dropped, then come the crossing (0, 0), the corners (1, 0) and
    // (1, 1), and the crossing (0, 1).
    for (int i = 0; i < pnts.size(); ++i) {
      if (i > 0 && (pnts[i - 1][0] < 0) != (pnts[i][0] < 0)) {
        double const t = pnts[i - 1][0] / (pnts[i - 1][0] - pnts[i][0]);
        vecLinCom(1 - t, pnts[i - 1], t, pnts[i], polygon->extend());
      }
      if (pnts[i][0] >= 0) polygon->append(pnts[i]);
    }
    // Outside means that nothing is left. Anything else is reported as clipped, even if no side
    // was cut.
    return polygon->empty() ? NodeClipOutside : NodeClipClipped;
  }

  // From here on nothing is cut. The methods complete the interface and report nodes as inside or
  // do nothing.
  ClipInterface* clone() const override { return nullptr; }
  NodeClipStatus clipGNode(GNode*, Arr<GNode*>*, double const*, double const*) override { return NodeClipInside; }
  NodeClipStatus clipGNode(GNode*, Arr<GNode*>*) override { return NodeClipInside; }
  NodeClipStatus clipGNodeLoop(Arr<GNode*>&, bool, double const*, double const*) override { return NodeClipInside; }
  NodeClipStatus clipGNodeLoop(Arr<GNode*>&, bool) override { return NodeClipInside; }
  NodeClipStatus clipGNodeLoop(Arr<GNode*>&, bool, Arr<Arr<GNode*>>*) override { return NodeClipInside; }
  NodeClipStatus clipPolyMesh(FacetedTopology const*, Owner<FacetedTopology>&) override { return NodeClipInside; }
  NodeClipStatus checkNodeBox(Outline const&) override { return NodeClipInside; }
  NodeClipStatus pushNodeBox(Outline const&) override { return NodeClipInside; }
  void popNodeBox() override {}
  void setClipPlanes(Arr<double[3]> const&) override {}
  Arr<double[3]> const& getClipPlanes() const override { return m_planes; }
  void pushClipPlanes(Trf const&, bool) override {}
  void transformClipPlanes(Trf const&) override {}
  void popClipPlanes() override {}
  void transformGNode(GNode*, Trf const&) override {}
  void flipGNode(GNode*) override {}
  void getGNodeEnds(GNode const*, double*, double*) override {}

 private:
  // Stays empty and gives getClipPlanes something to refer to.
  Arr<double[3]> m_planes;
};

TEST(GClippedOutputTest, WhatIsLeftKeepsItsParametersAndItsShape) {
  HalfSpace halfSpace;
  GView view;
  view.setClipper(&halfSpace);
  GContextViewportInfo viewport;
  viewport.view = &view;
  GRecordingContext context;
  context.setViewportInfo(&viewport);
  GClippedOutput clipped(&context, context.output());

  double const params[2] = {0, 1};
  // The first quarter of this line lies outside, so what is left must begin at parameter 0.25. The
  // next line and the point lie outside altogether and must leave no entry in the log.
  clipped.drawLine(XYZ(-1, 0, 0), XYZ(3, 0, 0), params);
  clipped.drawLine(XYZ(-1, 0, 0), XYZ(-3, 0, 0), params);
  clipped.drawPoint(XYZ(-1, 0, 0));
  Arr<double[3]> square;
  for (XYZ const& pnt : {XYZ(-1, 0, 0), XYZ(1, 0, 0), XYZ(1, 1, 0), XYZ(-1, 1, 0)}) square.append(pnt);
  clipped.drawPolyline(square, params, GOutput::g_params, /*filled=*/true);
  Arr<double[3]> turned;  // begins on the side that is kept, where the way back to the start is cut
  for (int i = 0; i < 4; ++i) turned.append(square[(i + 2) % 4]);
  Arr<int> counts;
  counts.append(4);
  clipped.drawRegion(counts, turned);

  ASSERT_EQ(context.log().size(), 3);
  EXPECT_EQ(context.log()[0].params[0], 0.25);
  EXPECT_TRUE(vecAlmostEqual(context.log()[0].pnts[0], XYZ()));
  // Entry 1 is the filled polyline and entry 2 the region. Both must remain one polygon of four
  // corners, whichever corner they begin with.
  for (int i : {1, 2}) {
    Arr<double[3]> const& pnts = context.log()[i].pnts;
    ASSERT_EQ(pnts.size(), 4);
    double area = 0;
    // The sum of cross products is twice the signed area, so 1 stands for the right half of the
    // square with its corners still counterclockwise.
    for (int k = 0; k < 4; ++k) area += pnts[k][0] * pnts[(k + 1) % 4][1] - pnts[k][1] * pnts[(k + 1) % 4][0];
    EXPECT_DOUBLE_EQ(area / 2, 1);
  }
}

TEST(GClippedOutputTest, PolylinesAndMeshesAreCutAtPlanes) {
  Arr<double[3]> planes, pnts;
  // Pairs of a point and a normal that looks to the kept side, here 1 <= x <= 3.
  for (XYZ const& entry : {XYZ(1, 0, 0), XYZ(1, 0, 0), XYZ(3, 0, 0), XYZ(-1, 0, 0)}) planes.append(entry);
  GNodeClipper clipper(planes);
  GView view;
  view.setClipper(&clipper);
  GContextViewportInfo viewport;
  viewport.view = &view;
  GRecordingContext context;
  context.setViewportInfo(&viewport);
  GClippedOutput clipped(&context, context.output());

  for (XYZ const& pnt : {XYZ(0, 0, 0), XYZ(4, 0, 0), XYZ(4, 1, 0), XYZ(0, 1, 0)}) pnts.append(pnt);
  double const params[2] = {0, 3};
  clipped.drawPolyline(pnts, params, GOutput::g_params, /*filled=*/false);
  // An unfilled polyline falls apart: each long side leaves a piece of length 2, and the side at x
  // = 4 lies outside.
  ASSERT_EQ(context.log().size(), 2);
  for (auto const& entry : context.log()) EXPECT_DOUBLE_EQ(vecDist(entry.pnts[0], entry.pnts[1]), 2);

  FacetedTopology mesh;
  for (auto const& pnt : pnts) mesh.addPoint(pnt);
  int const facets[2][3] = {{0, 1, 2}, {0, 2, 3}};
  for (auto const& facet : facets) mesh.addFacet(facet);
  clipped.drawPolymesh(&mesh);
  // The mesh adds a single entry, and its points must reach exactly to both planes.
  ASSERT_EQ(context.log().size(), 3);
  Outline box;
  for (auto const& pnt : context.log()[2].pnts) box.addPoint(pnt);
  EXPECT_DOUBLE_EQ(box.m_min[0], 1);
  EXPECT_DOUBLE_EQ(box.m_max[0], 3);

  context.clear();
  clipped.drawTriangle(XYZ(0, 0, 0), XYZ(4, 0, 0), XYZ(4, 1, 0));
  // The slanted side has the height x / 4, so the area between 1 and 3 is (9 - 1) / 8 = 1. What is
  // left has four corners and must arrive as triangles. Their signed areas add up to 1 only if
  // they cover it once and keep its orientation.
  double area = 0;
  for (auto const& entry : context.log()) {
    ASSERT_EQ(entry.pnts.size(), 3);
    XYZ const a = XYZ(entry.pnts[1]) - XYZ(entry.pnts[0]), b = XYZ(entry.pnts[2]) - XYZ(entry.pnts[0]);
    area += (a.x * b.y - a.y * b.x) / 2;
  }
  EXPECT_DOUBLE_EQ(area, 1);
  context.clear();
  // The bitmap at x = 0 lies in front of the first plane and is dropped.
  for (double const x : {0., 2.}) {
    GBitmap const bitmap(XYZ(x, 0, 0));
    clipped.drawBitmap({&bitmap});
  }
  ASSERT_EQ(context.log().size(), 1);
  EXPECT_EQ(context.log()[0].pnts[0][0], 2);
}

TEST(GClippedOutputTest, BoxesAndCloudsAreDrawnWholeOrNotAtAll) {
  // Takes the place of the context's own output, since all that matters is how many calls get
  // through.
  class Counter : public GOutput {
   public:
    int m_numBoxes = 0, m_numClouds = 0;
    void drawOutline(Outline const&) override { ++m_numBoxes; }
    void drawPointCloud(GContextPointCloudDrawInfo const&) override { ++m_numClouds; }
  } counter;
  Arr<double[3]> plane;
  for (XYZ const& entry : {XYZ(1, 0, 0), XYZ(1, 0, 0)}) plane.append(entry);
  GNodeClipper clipper(plane);
  GView view;
  view.setClipper(&clipper);
  GContextViewportInfo viewport;
  viewport.view = &view;
  GRecordingContext context;
  context.setViewportInfo(&viewport);
  GClippedOutput clipped(&context, &counter);
  // With the plane at x = 1 the first box ends at 0 and is left out, the second straddles the
  // plane and is drawn uncut, and the third lies inside. Each cloud holds two corners of its box
  // and must fare the same way.
  for (double const x : {-1., 0.5, 2.}) {
    Outline const box(XYZ(x, 0, 0), XYZ(x + 1, 1, 1));
    GPointCloud cloud;
    for (auto const& corner : {box.m_min, box.m_max}) cloud.m_pnts.append(corner);
    clipped.drawOutline(box);
    clipped.drawPointCloud({&cloud});
  }
  EXPECT_EQ(counter.m_numBoxes, 2);
  EXPECT_EQ(counter.m_numClouds, 2);
}

}
