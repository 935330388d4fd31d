#include "VHLR/printing/GContextVhlr.h"

#include <gtest/gtest.h>

#include <random>

#include "VHLR/printing/PrintedView.h"
#include "VHLR/printing/PrintingModes.h"
#include "basalt/diagnostics/Reports.h"
#include "pictor/curves/analytic/GLine.h"
#include "pictor/draw/GGTag.h"
#include "pictor/draw/GRecordingContext.h"
#include "pictor/draw/GTreeDrawer.h"
#include "pictor/draw/GView.h"
#include "pictor/nodes/GPolyMesh.h"
#include "topology/SampleSolids.h"

namespace {

TEST(GContextVhlrTest, AFaceHidesTheMiddleOfALine) {
  uint32_t const tinted = [] {
    uint32_t color = 0;
    for (int shift = 0; shift < 24; shift += 8)
      color |= ((FACE_COLOR >> shift & 0xFF) * 127 + (LINE_COLOR >> shift & 0xFF) * 128) / 255 << shift;
    return color;
  }();
  struct Piece {
    double from, to;
    uint32_t color;
  };
  struct {
    double z;
    uint32_t transparency;
    std::vector<Piece> pieces;
  } const cases[] = {
      {0, 0, {{0, 20, LINE_COLOR}, {40, 60, LINE_COLOR}}},
      {8, 0, {{0, 60, LINE_COLOR}}},
      {0, 128, {{20, 40, tinted}, {0, 20, LINE_COLOR}, {40, 60, LINE_COLOR}}},
  };
  for (auto const& c : cases) {
    PrintedView view;
    view.addRectangle({20, -60}, {40, -40}, 5).style.faceColor |= c.transparency << 24;
    view.addLine({0, -50, c.z}, {60, -50, c.z});
    view.print();
    Arr<Rec::Entry> const lines = view.getLines(ElementId(2));
    ASSERT_EQ(lines.size(), int(c.pieces.size())) << c.z << " " << c.transparency;
    for (int i = 0; i < lines.size(); ++i) {
      Piece const& piece = c.pieces[i];
      EXPECT_EQ(lines[i].color, piece.color) << c.transparency;
      EXPECT_NEAR(lines[i].pnts.front()[0], piece.from, 1e-9);
      EXPECT_NEAR(lines[i].pnts.back()[0], piece.to, 1e-9);
      EXPECT_NEAR(lines[i].params[0], piece.from / 60, 1e-9);
      EXPECT_NEAR(lines[i].params[1], piece.to / 60, 1e-9);
    }
  }
}

}
