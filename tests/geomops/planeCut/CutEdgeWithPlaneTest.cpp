/*
 * Cuts single edges on a flat sheet with a plane and compares what is left of them. getPieces
 * builds the edge, cuts it and writes the resulting EdgeRec as text, so that pieces, cut points
 * and flags are all checked by one comparison of strings. The order in which it appends them is
 * therefore part of the expected values.
 */
#include "geomops/planeCut/CutEdgeWithPlane.h"

#include <gtest/gtest.h>

#include "basalt/Vectors.h"
#include "geomops/planeCut/SamplePlaneCut.h"
#include "topology/SampleRevolutions.h"
#include "topology/SampleSolids.h"

namespace {

// One edge on side 0 of a sheet, through points of z = 0.
struct SampleSheetEdge {
  // The edge borders a face on side 0 alone, so its points have no uv for side 1.
  explicit SampleSheetEdge(std::vector<UV> const& points) : m_sheet(makeSheet({makeRectangle({0, 0}, {4, 4})})) {
    m_edge = new Edge(m_sheet.get(), nullptr, ::getFace(*m_sheet, 0), nullptr, /*flip=*/false, /*is3DArc=*/false);
    Arr<EdgePnt> pnts;
    for (UV const& point : points) pnts.append(EdgePnt(point, nullptr));
    m_edge->setEdgePnts(pnts, /*updateEnvelopes=*/false);
  }
  Owner<Geometry> m_sheet;
  Edge* m_edge;
};

// The pieces of an edge below the line v = 1, by the u of their ends, each end marked with * where it is a cut point.
std::string getPieces(std::vector<UV> const& points, bool useVertexTol = true) {
  SampleSheetEdge const sample(points);
  // This plane meets the sheet in the line v = 1, and the part with the smaller v is kept.
  SamplePlaneCut cut(*sample.m_sheet, {0, 1, 0}, {0, 1, 0});
  EdgeRec rec;
  cutEdgeWithPlane(sample.m_edge, &rec, &cut.m_ctx, useVertexTol);
  std::string text;
  if (rec.m_inCutPlane) text += "in plane ";
  if (rec.m_pNewEdge) text += "whole ";
  Arr<Edge*> pieces;
  // An edge kept whole is collected here as well, so its ends follow the word "whole".
  rec.collectNewEdges(&pieces);
  for (Edge* piece : pieces) {
    for (int end : {0, 1}) {
      char number[20];
      std::snprintf(number, sizeof number, "%.2f", piece->getPnt(end == 0 ? 0 : piece->numPnts() - 1)[0][0]);
      text += number;
      // The index is negative for an end that is no cut point.
      text += rec.m_cutPoints.find(CutPoint(piece, end)) >= 0 ? "* " : " ";
    }
  }
  if (rec.m_startOnCutPlane) text += "start ";
  if (rec.m_endOnCutPlane) text += "end ";
  return text;
}

}

TEST(CutEdgeWithPlane, KeepsWhatLiesBelow) {
  struct Case {
    char const* name;
    std::vector<UV> points;
    char const* pieces;
  };
  std::vector<UV> hill, valley;
  // Both curves cross v = 1 where 2 * x * x = 1, at x = 0.707. Between the neighbouring samples
  // 0.625 and 0.75 a straight chord would cross at 0.70, so the expected 0.71 needs a cut on the
  // curve itself.
  for (int i = 0; i <= 16; ++i) {
    double const x = i / 8.0 - 1;
    hill.push_back({x, 2 - 2 * x * x});
    valley.push_back({x, 2 * x * x});
  }
  std::vector<UV> touching = hill;
  // The top now just reaches v = 1, at the sample x = 0, which must not split the edge.
  for (UV& point : touching) point.v -= 1;
  Case const cases[] = {
      {"below", {{0, 0}, {3, 0.5}}, "whole 0.00 3.00 "},
      {"above", {{0, 2}, {3, 1.5}}, ""},
      {"in the plane", {{0, 1}, {3, 1}}, "in plane "},
      {"upwards", {{0, 0}, {2, 2}}, "0.00 1.00* "},
      {"downwards", {{0, 2}, {2, 0}}, "1.00* 2.00 "},
      {"from the plane down", {{0, 1}, {3, 0}}, "0.00* 3.00 start "},
      {"up to the plane", {{0, 0}, {3, 1}}, "0.00 3.00* end "},
      {"from the plane up", {{0, 1}, {3, 2}}, ""},
      {"over a hill", hill, "-1.00 -0.71* 0.71* 1.00 "},
      {"through a valley", valley, "-0.71* 0.71* "},
      {"touching from below", touching, "whole -1.00 1.00 "},
  };
  for (Case const& c : cases) {
    EXPECT_EQ(getPieces(c.points), c.pieces) << c.name;
    EXPECT_EQ(getPieces(c.points, /*useVertexTol=*/false), c.pieces) << c.name << " without tolerance";
  }
}
