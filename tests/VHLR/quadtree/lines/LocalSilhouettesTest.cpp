/*
 * Checks which edges are marked as silhouettes, by the view in one test and by a table of
 * retouched segments in the other. BoxEdge makes a line from the edge between two chosen faces of
 * a box. The first test reads IN_SILHOUETTE_STYLE from that line itself, the second from the
 * pieces it is cut into at the breaks of the table.
 */
#include "VHLR/quadtree/lines/LocalSilhouettes.h"

#include <gtest/gtest.h>

#include "VHLR/quadtree/SampleView.h"
#include "VHLR/quadtree/objects/MakeObjects.h"
#include "topology/SampleSolids.h"

namespace {

struct BoxEdge {
  Owner<Geometry> m_box = makeBox();
  Owner<FaceFaceVHLR> m_face;
  Owner<EdgeVHLR> m_line;

  // Between two of its faces.
  BoxEdge(GInstanceVHLR* record, int first, int second) {
    Face *const face = getFace(*m_box, first), *const other = getFace(*m_box, second);
    // The search ends only if the two faces share an edge, so opposite faces of the box must not
    // be passed.
    Edge* edge = face->getFirstLoop()->first();
    while (edge->getOtherFace(face) != other) edge = edge->next(face);
    m_face = createFaceFaceVHLR(record, record, face, m_box.get());
    m_line = createEdgeVHLR(record, record, m_face.get(), edge, m_box.get());
  }
};

TEST(LocalSilhouettesTest, TheViewOfTheInstanceDecides) {
  constexpr int bottom = 0, top = 1, left = 5;
  // In a parallel view the outline runs between top and left side. In perspective the box, moved
  // to x = 3, shows its left side to the eye, so the outline passes to the bottom edge of that
  // side. Each of the three flags alone keeps the line from being marked.
  struct {
    bool perspective;
    int first, second;
    uint32_t flag;
    bool isSilhouette;
  } const cases[] = {
      {false, top, left, 0, true},
      {false, bottom, left, 0, false},
      {true, bottom, left, 0, true},  // the eye sees the left side
      {true, top, left, 0, false},
      {false, top, left, LineVHLR::DONE, false},
      {false, top, left, LineVHLR::EXCLUDED, false},
      {false, top, left, LineVHLR::IN_CURRENT_STYLE, false},
  };
  for (auto const& test : cases) {
    SCOPED_TRACE(&test - cases);
    SampleView const view(test.perspective);
    GRep rep;
    Trf trf;
    trf.setToTranslation(XYZ(3, -0.5, -1000));
    Owner<GInstanceVHLR> const record = makeSampleInstance(view, rep, SiftModelDefault, trf);
    BoxEdge const edge(record.get(), test.first, test.second);
    edge.m_line->setFlag(test.flag);
    OwnerArr<LineVHLR> pieces;
    EXPECT_FALSE(edge.m_line->splitAtLocalSilhouettes(pieces));
    EXPECT_EQ(edge.m_line->hasFlag(LineVHLR::IN_SILHOUETTE_STYLE), test.isSilhouette);
  }
}

TEST(LocalSilhouettesTest, SegmentsOfARetouchedEdgeBecomePieces) {
  constexpr ElementId silhouetteStyle(7), otherStyle(8);
  RetouchTableRec rec(otherStyle);
  rec.addBreak(0.1, otherStyle);
  rec.addBreak(0.5, silhouetteStyle);
  rec.addBreak(0.75, otherStyle);

  SampleView const view;
  BoxEdge const edge(nullptr, 0, 2);
  // Only breaks from here to m_end make pieces: 0.1 lies before the start and adds none, 0.5 cuts
  // the line, and 0.75 meets the end and leaves a last piece of zero length in the style that
  // follows.
  edge.m_line->m_start = 0.25;
  edge.m_line->m_end = 0.75;
  OwnerArr<LineVHLR> pieces;
  splitAtRetouchSegments(*edge.m_line, rec, silhouetteStyle, pieces);
  struct {
    double start, end;
    bool isSilhouette;
  } const expected[] = {{0.25, 0.5, false}, {0.5, 0.75, true}, {0.75, 0.75, false}};
  ASSERT_EQ(pieces.size(), 3);
  for (int i = 0; i < 3; ++i) {
    EXPECT_EQ(pieces[i]->m_start, expected[i].start);
    EXPECT_EQ(pieces[i]->m_end, expected[i].end);
    EXPECT_EQ(pieces[i]->hasFlag(LineVHLR::IN_SILHOUETTE_STYLE), expected[i].isSilhouette);
  }
}

}
