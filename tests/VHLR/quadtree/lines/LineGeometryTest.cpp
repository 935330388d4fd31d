/*
 * Checks that curves, polylines, mesh edges and face edges give the same geometry whether they are
 * evaluated at a parameter, listed as points, cut into pieces or turned into nodes. SampleLines
 * builds a set of them under one instance record, and the tests address the lines by their index
 * in it. The last test adds a draw provider to the view and follows pieces into the output group
 * of the record, where the styles of the nodes are read.
 */
#include <gtest/gtest.h>

#include "VHLR/quadtree/SampleView.h"
#include "VHLR/quadtree/lines/LinePoints.h"
#include "VHLR/quadtree/lines/SplitLines.h"
#include "VHLR/quadtree/objects/MakeObjects.h"
#include "VHLR/quadtree/run/OutputNodes.h"
#include "pictor/curves/analytic/GArc.h"
#include "pictor/curves/analytic/GLine.h"
#include "topology/SampleSolids.h"

namespace {

// Zigzags between y = 0 and y = 1 while x counts up, so a point taken from a wrong segment is off
// in x and not only in y. The caller owns the result.
GPolyLine* makePolyline(int numPnts) {
  Arr<XYZ> pnts;
  for (int i = 0; i < numPnts; ++i) pnts.append(XYZ(i, i % 2, 0));
  auto* const polyline = new GPolyLine;
  polyline->setCoord(pnts);
  return polyline;
}

TEST(LineGeometryTest, StretchesStartAndEndInsideSegments) {
  SampleView const view;
  Owner<GPolyLine> const polyline(makePolyline(5));
  Owner<GPolyLineVHLR> const line = createGPolyLineVHLR(nullptr, nullptr, nullptr, polyline.get(), nullptr);
  // Five points make four segments, so a parameter times 4 gives segment and fraction: 0.375
  // becomes 1.5, segment 1 at 0.5, and 0.8125 becomes 3.25, segment 3 at 0.25. An end of 1 stays
  // in the last segment with fraction 1 and opens no segment 4. An end of 0.5 is segment 2 at
  // fraction 0, which lists (2, 0, 0) twice, as corner and as end.
  struct {
    double t0, t1;
    int i0, i1;
    double f0, f1;
    std::vector<XYZ> pnts;
  } const cases[] = {
      {0, 1, 0, 3, 0, 1, {{0, 0, 0}, {1, 1, 0}, {2, 0, 0}, {3, 1, 0}, {4, 0, 0}}},
      {0.375, 0.5, 1, 2, 0.5, 0, {{1.5, 0.5, 0}, {2, 0, 0}, {2, 0, 0}}},
      {0.8125, 0.9375, 3, 3, 0.25, 0.75, {{3.25, 0.75, 0}, {3.75, 0.25, 0}}},
  };
  for (auto const& test : cases) {
    SCOPED_TRACE(&test - cases);
    Arr<double[3]> pnts;
    LineRange const range = getPointsInRange(*line, pnts, test.t0, test.t1);
    EXPECT_EQ(range.i0, test.i0);
    EXPECT_EQ(range.i1, test.i1);
    EXPECT_DOUBLE_EQ(range.f0, test.f0);
    EXPECT_DOUBLE_EQ(range.f1, test.f1);
    ASSERT_EQ(pnts.size(), int(test.pnts.size()));
    for (int i = 0; i < pnts.size(); ++i) EXPECT_TRUE(almostEqual(XYZ(pnts[i]), test.pnts[i])) << i;
  }
}

// One line of each kind, with the things it stands on.
struct SampleLines {
  // The order of the members matters: m_record is made from m_view and m_rep, and as members are
  // destroyed in reverse, the lines go before the face object, the geometry, the record and the
  // view they were made from.
  SampleView m_view;
  GRep m_rep;
  Owner<GInstanceVHLR> m_record;
  GArc m_arc{XYZ(0, 0, 0), XYZ(1, 0, 0), XYZ(0, 1, 0), 2};
  GLine m_line{XYZ(0, 0, 0), XYZ(3, 4, 0)};
  Owner<GPolyLine> m_polyline{makePolyline(5)};
  GPolyMesh m_mesh;
  Owner<Geometry> m_cylinder = makeCylinder();
  Owner<FaceFaceVHLR> m_face;
  // Index 0 is the arc, 1 the straight line, 2 the polyline, 3 the mesh edge, and 4 to 7 are the
  // edges of the half shell.
  OwnerArr<LineVHLR> m_lines;

  SampleLines() : m_record(makeSampleInstance(m_view, m_rep)) {
    m_arc.boundCurve(0, HALF_PI);
    FacetedTopology& topology = *m_mesh.getFacetedTopologyForWrite();
    for (XYZ const& pnt : {XYZ(0, 0, 0), XYZ(2, 0, 0), XYZ(0, 2, 0)}) topology.addPoint(pnt);
    int const facet[3] = {0, 1, 2};
    topology.addFacet(facet);
    GInstanceVHLR* const record = m_record.get();
    m_lines.append(createGCurveVHLR(record, nullptr, &m_arc, nullptr));
    m_lines.append(createGCurveVHLR(record, nullptr, &m_line, nullptr));
    m_lines.append(createGPolyLineVHLR(record, record, nullptr, m_polyline.get(), nullptr));
    m_lines.append(createFacetEdgeVHLR(record, nullptr, 2, 1, new SharedMeshVHLR(&m_mesh)));
    // The edges of the half shell run both ways along it, and some lie on a plane too.
    Face* const shell = getFace(*m_cylinder, 0);
    m_face = createFaceFaceVHLR(record, record, shell, m_cylinder.get());
    Edge* edge = shell->getFirstLoop()->first();
    for (int i = 0; i < 4; ++i, edge = edge->next(shell))
      m_lines.append(createEdgeVHLR(record, record, m_face.get(), edge, m_cylinder.get()));
  }
};

TEST(LineGeometryTest, PiecesBecomeNodes) {
  SampleLines const samples;
  for (int i = 0; i < samples.m_lines.size(); ++i) {
    SCOPED_TRACE(i);
    LineVHLR& line = *samples.m_lines[i];
    line.getGNode()->setGStyleId(ElementId(77));
    XYZ start, end, nodeStart, nodeEnd;
    line.evaluate(0.25, start);
    line.evaluate(0.5, end);
    Owner<GNode> const node = line.makePieceNode(0.25, 0.5);
    ASSERT_TRUE(node);
    EXPECT_EQ(node->getTag(), -1);
    // Wrapped as a line of its own, the node can be evaluated at 0 and 1, which must give the
    // points at 0.25 and 0.5 of the line it came from.
    Owner<LineVHLR> const piece = createFromGCurveOrGPoly(nullptr, nullptr, node.get(), nullptr);
    piece->evaluate(0, nodeStart);
    piece->evaluate(1, nodeEnd);
    if (vecDist(nodeStart, end) < vecDist(nodeStart, start)) std::swap(nodeStart, nodeEnd);  // an edge may be turned
    EXPECT_LT(vecDist(nodeStart, start), 1e-3);
    EXPECT_LT(vecDist(nodeEnd, end), 1e-3);
    if (line.getTypeCode() == LineVHLR::TYPE_EDGE) EXPECT_EQ(node->getGStyleId(), 77);
  }
}

TEST(LineGeometryTest, PointsLieOnTheLine) {
  SampleLines const samples;
  for (int i = 0; i < samples.m_lines.size(); ++i) {
    SCOPED_TRACE(i);
    LineVHLR& line = *samples.m_lines[i];
    Arr<double[3]> pnts;
    line.getViewPoints(pnts, /*perspective=*/false);
    ASSERT_EQ(pnts.size(), line.getPointCount());
    for (int k = 0; k < pnts.size(); ++k) {
      XYZ pnt;
      // Point k of n belongs to parameter k / (n - 1), so segments take equal shares of the
      // parameter range.
      line.evaluate(double(k) / (pnts.size() - 1), pnt);
      EXPECT_LT(vecDist(pnts[k], pnt), 1e-9) << k;
    }
    Arr<double[3]> all;
    line.getPoints(all, /*perspective=*/false, /*toView=*/false);
    EXPECT_EQ(all.size(), pnts.size());
  }
}

// Silhouettes cut edges exactly on the surface, other lines cut them on their chords.
TEST(LineGeometryTest, PiecesLieOnTheLineAsItIsDrawn) {
  SampleLines const samples;
  for (int i = 0; i < samples.m_lines.size(); ++i) {
    LineVHLR& line = *samples.m_lines[i];
    // An edge drawn with two points is a single chord, so the test keeps to edges with points in
    // between, where chord and curve can differ.
    if (line.getTypeCode() != LineVHLR::TYPE_EDGE || line.getPointCount() <= 2) continue;
    SCOPED_TRACE(i);
    double const share = 1.0 / (line.getPointCount() - 1);
    // Both cuts fall inside the first and the last segment, so the number of points stays the same
    // and share is still the width of one segment in the parameters of the shortened line. There
    // 0.25 * share is a quarter of the shortened first segment, and 1 - 0.5 * share the middle of
    // the shortened last one.
    line.m_start = line.m_exactStart = 0.4 * share;
    line.m_end = line.m_exactEnd = 1 - 0.3 * share;
    line.setFlag(LineVHLR::STARTS_LINE | LineVHLR::ENDS_LINE);
    Arr<double[3]> whole, pnts;
    line.getViewPoints(whole, /*perspective=*/false);
    Arr<double> params;
    for (double const t : {0.25 * share, 0.75 * share, 1 - 0.5 * share}) params.append(t);  // of the line as cut
    OwnerArr<LineVHLR> pieces;
    makePieces(line, params, pieces, /*perspective=*/false, /*forceParametric=*/false, /*paramsArePieceLocal=*/true);
    ASSERT_EQ(pieces.size(), 4);
    auto const expectAt = [&](double const* pnt, int segment, double fraction) {
      XYZ const start(whole[segment]);
      EXPECT_LT(vecDist(pnt, start + (XYZ(whole[segment + 1]) - start) * fraction), 1e-9) << segment;
    };
    pieces[0]->getViewPoints(pnts, /*perspective=*/false);
    expectAt(pnts.front(), 0, 0);
    expectAt(pnts.back(), 0, 0.25);
    pieces[1]->getViewPoints(pnts, /*perspective=*/false);
    expectAt(pnts.front(), 0, 0.25);
    expectAt(pnts.back(), 0, 0.75);
    pieces[3]->getViewPoints(pnts, /*perspective=*/false);
    expectAt(pnts.front(), whole.size() - 2, 0.5);
    expectAt(pnts.back(), whole.size() - 2, 1);
  }
}

// Fails when asked how many points it needs, so getViewPoints has to make do with the two ends of
// the curve.
struct StubbornArc : GArc {
  using GArc::GArc;
  Err getNumTessPnts(TessellationTols const&, int*, double const*, bool) const override { return ERR_FAILURE; }
};

TEST(LineGeometryTest, CurvesWithoutPointsAreDrawnFromEndToEnd) {
  StubbornArc arc(XYZ(0, 0, 0), XYZ(1, 0, 0), XYZ(0, 1, 0), 2);
  arc.boundCurve(0, HALF_PI);
  Owner<GCurveVHLR> const line = createGCurveVHLR(nullptr, nullptr, &arc, nullptr);
  Arr<double[3]> pnts;
  line->getViewPoints(pnts, /*perspective=*/false);
  XYZ start, end;
  arc.getEnds(start, end);
  ASSERT_EQ(pnts.size(), 2);
  EXPECT_TRUE(almostEqual(XYZ(pnts[0]), start) && almostEqual(XYZ(pnts[1]), end));
}

class HiddenStyleProvider : public GDrawProvider {
 public:
  ElementId m_style;
  ElementId getHiddenLineStyleId(DBView const*, GRepHolder const&) const override { return m_style; }
  bool drawsLineType(DBView const*, GRepHolder const&, Overrides const*, int type) const override {
    return type == LT_CURVE;
  }
};

TEST(LineGeometryTest, HiddenPiecesTakeTheStyleOfHiddenLines) {
  SampleLines const samples;
  LineVHLR& line = *samples.m_lines[0];
  AuxDataVHLR& view = samples.m_view.getRecord();
  // OUTLINE is what lets the polyline pass while the view has no provider; the arc without the
  // flag is turned away. With the provider, which draws LT_CURVE alone, the arc passes and the
  // mesh edge doesn't.
  samples.m_lines[2]->setFlag(LineVHLR::OUTLINE);
  EXPECT_FALSE(line.isAcceptedByFilter());  // without a provider
  EXPECT_TRUE(samples.m_lines[2]->isAcceptedByFilter());

  RefPtr<HiddenStyleProvider> const provider = new HiddenStyleProvider;
  view.setDrawProvider(provider.get());
  EXPECT_TRUE(line.isAcceptedByFilter());
  EXPECT_FALSE(samples.m_lines[3]->isAcceptedByFilter());

  // The first piece goes out before the provider is given a style and keeps 5, the second takes 9.
  // Once the line is ENGINE_MADE, the third call adds no node to the output but restyles the
  // line's own node, hence two sub nodes and a 9 on the line itself.
  line.getGNode()->setGStyleId(ElementId(5));
  emitLinePartNode(view, line, *samples.m_record, 0, 0.5);
  provider->m_style = ElementId(9);
  emitLinePartNode(view, line, *samples.m_record, 0.5, 1);
  line.setFlag(LineVHLR::ENGINE_MADE);
  emitLinePartNode(view, line, *samples.m_record, 0, 1);
  GGroup* const output = samples.m_record->getOutputGroup();
  ASSERT_EQ(output->numSubNodes(), 2);
  EXPECT_EQ(output->getSubNode(0)->getGStyleId(), 5);
  EXPECT_EQ(output->getSubNode(1)->getGStyleId(), 9);
  EXPECT_EQ(line.getGNode()->getGStyleId(), 9);
}

}
