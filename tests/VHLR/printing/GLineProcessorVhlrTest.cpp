/*
 * Feeds hand-made line pieces to a GLineProcessorVhlr and compares the polylines that reach the
 * sample host with expected x values. Each test builds the stage on the context of its own
 * SamplePrint, hands over batches through flushPieces, calls postDrawViewport and then reads the
 * polylines. The pieces lie on the x axis, so x values are enough to describe a result.
 */
#include "VHLR/printing/GLineProcessorVhlr.h"

#include <gtest/gtest.h>

#include "VHLR/printing/SamplePrint.h"

namespace {

// The parameters are x / 10.
struct Piece {
  double m_from, m_to;
  int m_numTransparent = 0;
  uint32_t m_color = 0xFF;
};

void flushPieces(GLineProcessorVhlr& stage, GLineAttrVhlr* attr, std::vector<Piece> const& pieces) {
  OwnerArr<GLineVhlr> lines;
  for (Piece const& piece : pieces) {
    Owner<GLineVhlr> line(
        new GLineVhlr(attr, XYZ(piece.m_from, 0, 0), XYZ(piece.m_to, 0, 0), piece.m_from / 10, piece.m_to / 10));
    line->m_numTransparent = piece.m_numTransparent;
    line->m_color = piece.m_color;
    lines.append(std::move(line));
  }
  stage.flushLines(lines);
}

TEST(GLineProcessorVhlrTest, VisiblePiecesOfOneLineAreJoined) {
  using Xs = std::vector<std::vector<double>>;
  struct {
    char const* what;
    GLineTypeVhlr type;
    std::vector<Piece> pieces;
    // Compared exactly and in drawing order. The gap of 2e-8 in x, which is 2e-9 in the parameter,
    // must keep two pieces apart, while a difference in the top byte of the colour alone must not.
    Xs expected;
  } const cases[] = {
      {"touching, in any order", VhlrLineFaceFilling, {{4, 6}, {0, 2}, {2, 4}}, {{0, 6}}},
      {"apart", VhlrLineFaceFilling, {{0, 2}, {2 + 2e-8, 4}}, {{0, 2}, {2 + 2e-8, 4}}},
      {"one in another", VhlrLineFaceFilling, {{0, 8}, {2, 4}, {8, 9}}, {{0, 9}}},
      {"backwards", VhlrLineFaceFilling, {{6, 2}}, {{2, 6}}},
      {"the most covered first", VhlrLineFaceFilling, {{0, 2}, {2, 4, 1}, {4, 6, 2}}, {{4, 6}, {2, 4}, {0, 2}}},
      {"other colours", VhlrLineEdge, {{0, 2}, {2, 4, 0, 0xEE}}, {{0, 2}, {2, 4}}},
      {"other transparencies", VhlrLineEdge, {{0, 2, 0, 0x800000FF}, {2, 4}}, {{0, 4}}},
  };
  for (auto const& c : cases) {
    SamplePrint print;
    GLineProcessorVhlr stage(&print.m_context);
    RefPtr<GLineAttrVhlr> const attr = makeLineAttr(makeElementAttr().get(), c.type);
    flushPieces(stage, attr.get(), c.pieces);
    stage.postDrawViewport();
    EXPECT_EQ(getXs(print.getPolylines()), c.expected) << c.what;
  }
}

// Three segments of one curve, which come one after the other, and one of another curve.
TEST(GLineProcessorVhlrTest, SegmentsOfACurveBecomeAPolyline) {
  SamplePrint print;
  GLineProcessorVhlr stage(&print.m_context);
  RefPtr<GElementAttrVhlr> const element = makeElementAttr();
  RefPtr<GLineAttrVhlr> const curve = makeLineAttr(element.get(), VhlrLineCurve),
                              other = makeLineAttr(element.get(), VhlrLineCurve),
                              filling = makeLineAttr(element.get(), VhlrLineFaceFilling);
  // Both curves have the same element and type and meet at x = 25, so the number has to keep them
  // apart.
  other->m_entityNumber = 1;
  // The last segment comes first and each has its own batch, so the stage has to hold pieces
  // across calls of flushLines.
  flushPieces(stage, curve.get(), {{20, 25}});
  flushPieces(stage, curve.get(), {{0, 10}});
  flushPieces(stage, curve.get(), {{10, 20}});
  flushPieces(stage, other.get(), {{25, 30}});
  flushPieces(stage, filling.get(), {{40, 50}});
  stage.postDrawViewport();

  std::vector<SamplePrint::Polyline> const drawn = print.getPolylines();
  // The filling is drawn first although it was flushed last. The assertion also guards the
  // indexing below.
  ASSERT_EQ(getXs(drawn), (std::vector<std::vector<double>>{{40, 50}, {0, 10, 20, 25}, {25, 30}}));
  EXPECT_EQ(drawn[0].m_params[0], 0);  // of single segments the host gets no curve parameters
  EXPECT_EQ(drawn[0].m_params[1], 1);
  EXPECT_EQ(drawn[1].m_params[0], 0);
  // The end at x = 25 has the parameter 25 / 10.
  EXPECT_EQ(drawn[1].m_params[1], 2.5);
}

}
